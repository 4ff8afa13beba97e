#pragma once

#include "solver/foundation/PointerVector.h"

// Pointers in the order in which they were added. `Items` tells find() and remove() when two items are equal:
// ItemsByIdentity, ItemsByValue (the items' own ==), or a struct of the owner's with a static equal(a, b).
template <class T, class Items = ItemsByIdentity>
class ICVectorImp : public PointerVector<T> {
public:
    explicit ICVectorImp(unsigned capacity = 0, unsigned growStep = 5) : PointerVector<T>(capacity, growStep) {}

    int append(T* item) {
        while (this->count_ < this->capacity() && this->slots_[this->count_]) ++this->count_;
        return this->insertAt(item, this->count_);
    }

    unsigned find(const T* item) const {
        if (!item) return this->absent();
        for (unsigned i = 0; i < this->count_; ++i)
            if (this->slots_[i] && Items::equal(*this->slots_[i], *item)) return i;
        return this->absent();
    }

    int remove(T* item, int deleteItem = 0) { return this->removeRange(find(item), 1, deleteItem); }
};

template <class T, class Items = ItemsByIdentity>
using ICVectorIteratorImp = VectorIterator<ICVectorImp<T, Items>>;
