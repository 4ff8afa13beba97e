#pragma once

#include "scheduler/base/TILArray.h"

// Three-way comparisons for sorted arrays: by the elements' own order, and by their running numbers.
template <class T>
struct Compare {
    int operator()(const T& a, const T& b) const { return a == b ? 0 : a < b ? -1 : 1; }
};

template <class T>
struct TIndexCompare {
    int operator()(const T& a, const T& b) const {
        return a.getIndex() == b.getIndex() ? 0 : a.getIndex() < b.getIndex() ? -1 : 1;
    }
};

// An owning list that a binary search keeps in the order of a comparison.
template <class T>
class TILOArray : public TILArray<T> {
public:
    struct Place {
        int index; // of an equal element, else where the element belongs
        bool found;
    };

    template <class Order = Compare<T>>
    Place locate(const T& item, Order compare = {}) const {
        int low = 0;
        for (int n = this->getCount(); n > 0;) {
            const int middle = low + n / 2;
            const int order = compare(item, *this->items_[middle]);
            if (order == 0) return {middle, true};
            if (order > 0) {
                n -= middle + 1 - low;
                low = middle + 1;
            } else {
                n = middle - low;
            }
        }
        return {low, false};
    }

    // Equal elements stand side by side; a new one goes where the search ends.
    void insertSorted(T* item) { this->insert(locate(*item).index, item); }

    template <class Order>
    void sort(Order compare) {
        std::stable_sort(this->items_.begin(), this->items_.end(),
                         [&](const T* a, const T* b) { return compare(*a, *b) < 0; });
    }
};
