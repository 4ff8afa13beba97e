#pragma once

#include "solver/foundation/ValueVector.h"

// Values kept in ascending order; equal ones stay in the order in which they came.
template <class T>
class SVectorImp : public ValueVector<T> {
public:
    explicit SVectorImp(unsigned capacity = 0, unsigned growStep = 5) : ValueVector<T>(capacity, growStep) {}

    int insert(const T& item) {
        auto at = std::upper_bound(this->begin(), this->end(), item);
        return this->insertAt(item, static_cast<unsigned>(at - this->begin()));
    }

    // Inserts the value unless it is there; 0 only when there is no room.
    int insertUnique(const T& item) { return find(item) < this->count_ ? 1 : insert(item); }

    int remove(const T& item) { return this->removeRange(find(item), 1); }

    // Some item equal to the key, and the first of them.
    unsigned find(const T& key) const { return sortedFind(*this, key, std::less<T>(), std::equal_to<T>()); }
    unsigned findFirstEqual(const T& key) const { return find(key); }

    // The last item not above the key and the first one not below it; toFirst: the first of several equal ones.
    unsigned findFloor(const T& key, int toFirst = 0) const {
        return sortedFloor(*this, key, std::less<T>(), toFirst != 0);
    }
    unsigned findCeiling(const T& key, int /*toFirst*/ = 0) const { return sortedCeiling(*this, key, std::less<T>()); }
};
