/*
 * Adds at the end and looks values up by a linear search over the base class's storage.
 */
#pragma once

#include "solver/foundation/ValueVector.h"

// Values in the order in which they were added.
template <class T>
class CVectorImp : public ValueVector<T> {
public:
    explicit CVectorImp(unsigned capacity = 0, unsigned growStep = 5) : ValueVector<T>(capacity, growStep) {}

    int append(const T& item) { return this->insertAt(item, this->count_); }

    // Gives the first match, so 5 in {5, 7, 5} is at 0, and absent() if there is none.
    unsigned find(const T& item) const {
        auto at = std::find(this->begin(), this->end(), item);
        return at == this->end() ? this->absent() : static_cast<unsigned>(at - this->begin());
    }

    int remove(const T& item) { return this->removeRange(find(item), 1); }
};
