#pragma once

#include <cstddef>
#include <utility>
#include <vector>

// A list that can go back to how it was at one moment. Only what changes since then is copied.
template <class Entry>
class Undoable {
public:
    std::size_t size() const { return entries_.size(); }
    const Entry& operator[](int i) const { return entries_[i]; }

    Entry& Change(int i) {
        if (isNoting_ && notedAt_[i] != moment_) {
            notedAt_[i] = moment_;
            old_.push_back({i, entries_[i]});
        }
        return entries_[i];
    }
    // For changes that are never undone.
    std::vector<Entry>& Reset(std::size_t size) {
        entries_.resize(size);
        notedAt_.assign(size, 0);
        Note(false);
        moment_ = 0;
        return entries_;
    }

    void Note(bool changes) { // from now on, or no longer
        isNoting_ = changes;
        ++moment_;
        old_.clear();
    }
    void GoBack() {
        for (auto& [i, entry] : old_) entries_[i] = std::move(entry);
        Note(true);
    }

private:
    std::vector<Entry> entries_;
    std::vector<int> notedAt_;
    std::vector<std::pair<int, Entry>> old_;
    int moment_ = 0;
    bool isNoting_ = false;
};
