// Rows of different length, one behind the other in one piece of memory: the equations of each unknown, and the like.
#pragma once

#include <algorithm>
#include <span>
#include <vector>

class DPKLists {
public:
    int Count() const { return static_cast<int>(starts_.size()) - 1; }
    std::span<const int> operator[](int row) const {
        return {items_.data() + starts_[row], items_.data() + starts_[row + 1]};
    }
    void Clear() {
        items_.clear();
        starts_.assign(1, 0);
    }
    std::vector<int>& Open() { return items_; } // append the next row's items, then Close()
    void Close() { starts_.push_back(static_cast<int>(items_.size())); }
    void SortRows() {
        for (int row = 0; row < Count(); ++row)
            std::sort(items_.begin() + starts_[row], items_.begin() + starts_[row + 1]);
    }

    // So many rows: row i lists the rows of `other` that hold i.
    void Transpose(const DPKLists& other, int rows) {
        Fill(rows, [&other](auto add) {
            for (int row = 0; row < other.Count(); ++row)
                for (int i : other[row]) add(i, row);
        });
    }
    // So many rows: row i lists the places in `rowOf` that hold i; -1 is in none.
    void Sort(const std::vector<int>& rowOf, int rows) {
        Fill(rows, [&rowOf](auto add) {
            for (int place = 0; place < static_cast<int>(rowOf.size()); ++place)
                if (rowOf[place] >= 0) add(rowOf[place], place);
        });
    }

private:
    // Twice the same items, each with its row: first they are counted.
    template <class ForEach>
    void Fill(int rows, ForEach forEach) {
        starts_.assign(rows + 1, 0);
        forEach([this](int row, int) { ++starts_[row + 1]; });
        for (int i = 0; i < rows; ++i) starts_[i + 1] += starts_[i];
        std::vector<int> next(starts_.begin(), starts_.end() - 1);
        items_.resize(starts_.back());
        forEach([this, &next](int row, int item) { items_[next[row]++] = item; });
    }

    std::vector<int> items_, starts_{0};
};
