#pragma once

#include "solver/foundation/PointerVector.h"

// Pointers kept in ascending order of the items; those of equal rank stay in the order in which they came. `Items`
// gives order and equality: ItemsByValue (the items' own < and ==), ItemsByKey<&Class::member>, or a struct of the
// owner's with static less(a, b) and equal(a, b). Never sort by address: results would differ from run to run.
template <class T, class Items = ItemsByValue>
class ISVectorImp : public PointerVector<T> {
public:
    explicit ISVectorImp(unsigned capacity = 0, unsigned growStep = 5) : PointerVector<T>(capacity, growStep) {}

    int insert(T* item) {
        auto at = std::upper_bound(this->begin(), this->end(), item, less);
        return this->insertAt(item, static_cast<unsigned>(at - this->begin()));
    }

    // Inserts the item unless an equal one is there; 0 only when there is no room.
    int insertUnique(T* item) { return find(item) < this->count_ ? 1 : insert(item); }

    int remove(T* item, int deleteItem = 0) { return this->removeRange(find(item), 1, deleteItem); }

    // The first item equal to the given one.
    unsigned find(T* key) const { return sortedFind(*this, key, less, equal); }
    unsigned findFirstEqual(T* key) const { return find(key); }

    // The last item not above the key and the first one not below it; toFirst: the first of several of equal rank.
    unsigned findFloor(T* key, int toFirst = 0) const { return sortedFloor(*this, key, less, toFirst != 0); }
    unsigned findCeiling(T* key, int /*toFirst*/ = 0) const { return sortedCeiling(*this, key, less); }

private:
    static bool less(const T* a, const T* b) { return Items::less(*a, *b); }
    static bool equal(const T* a, const T* b) { return Items::equal(*a, *b); }
};

template <class T, class Items = ItemsByValue>
using ISVectorIteratorImp = VectorIterator<ISVectorImp<T, Items>>;
