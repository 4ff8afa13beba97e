// One of the lists of a cluster: keeps the order in which items came, and adds, finds and removes them in constant time
// by the place that each item notes for itself. Gaps are closed when somebody looks at the list.
#pragma once

#include "solver/core/DPKIntObject.h"

template <class Item>
class DPKMemberList final : public DPKMemberListBase {
public:
    using DPKMemberListBase::DPKMemberListBase;
    ~DPKMemberList() { Clear(); }

    bool Add(Item* item) {
        if (Holds(item)) return false;
        enter(item, static_cast<int>(items_.size()));
        items_.push_back(item);
        return true;
    }

    void Reserve(std::size_t count) { items_.reserve(count); }

    bool Remove(Item* item) {
        const int slot = slotOf(item);
        if (slot < 0) return false;
        leave(item);
        Forget(slot);
        return true;
    }

    // The new item takes the place of the old one.
    void Replace(Item* old, Item* item) {
        const int slot = slotOf(old);
        leave(old);
        enter(item, slot);
        items_[slot] = item;
    }

    void Clear() {
        for (Item* item : items_)
            if (item) leave(item);
        items_.clear();
        hasGaps_ = false;
    }

    bool Holds(const DPKIntObject* item) const { return slotOf(item) >= 0; }

    // The item's place in Items(), -1 when the list doesn't hold it.
    int IndexOf(const DPKIntObject* item) const {
        if (hasGaps_) closeGaps();
        return slotOf(item);
    }

    const std::vector<Item*>& Items() const {
        if (hasGaps_) closeGaps();
        return items_;
    }

private:
    void Forget(int slot) override {
        items_[slot] = nullptr;
        hasGaps_ = true;
    }

    void closeGaps() const {
        int slot = 0;
        for (Item* item : items_) {
            if (!item) continue;
            move(item, slot);
            items_[slot++] = item;
        }
        items_.resize(slot);
        hasGaps_ = false;
    }

    mutable std::vector<Item*> items_;
    mutable bool hasGaps_ = false;
};
