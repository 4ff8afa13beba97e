#pragma once

#include "solver/foundation/VectorStorage.h"

// The common part of ICVectorImp and ISVectorImp: slots that hold pointers to items. The vector owns no item:
// items are deleted only by the operations that are told to. A null slot is empty, and walks pass over it.
// Functions given to the walks are called with an item and the user's data.
template <class T>
class PointerVector : public VectorStorage<T*> {
public:
    using VectorStorage<T*>::VectorStorage;

    // The place of this very item.
    unsigned indexOf(const T* item) const {
        auto at = std::find(this->begin(), this->end(), item);
        return at == this->end() ? this->absent() : static_cast<unsigned>(at - this->begin());
    }

    int removePtr(T* item, int deleteItem = 0) { return removeRange(indexOf(item), 1, deleteItem); }

    int removeRange(unsigned from, unsigned n, int deleteItems = 0) {
        if (from >= this->capacity()) return 0;
        unsigned to = from + std::min(n, this->capacity() - from);
        if (deleteItems) deleteRange(from, to);
        if (from < this->count_) {
            n = this->closeGap(from, n);
            from = this->count_;
            to = from + n;
        }
        nullRange(from, to);
        return 1;
    }

    // Empties the slots [start, end) and forgets how many there were: items outside the range stay in their slots,
    // and append() steps over them.
    void clearRange(int deleteItems, unsigned end, unsigned start) {
        end = std::min(end, this->capacity());
        if (deleteItems) deleteRange(start, end);
        nullRange(start, end);
        this->count_ = 0;
    }
    void clear(int deleteItems = 0) { clearRange(deleteItems, this->capacity(), 0); }

    void nullRange(unsigned from, unsigned to) {
        to = std::min(to, this->capacity());
        for (unsigned i = from; i < to; ++i) this->slots_[i] = nullptr;
    }

    template <class F>
    void forEach(F function, void* data, unsigned from, unsigned to) const {
        for (unsigned i = from; i < to; ++i)
            if (this->slots_[i]) function(this->slots_[i], data);
    }
    template <class F>
    void forEachAll(F function, void* data = nullptr) const {
        forEach(function, data, 0, this->count_);
    }

    template <class F>
    T* firstThat(F predicate, void* data, unsigned from, unsigned to) const {
        for (unsigned i = from; i < to; ++i)
            if (this->slots_[i] && predicate(this->slots_[i], data)) return this->slots_[i];
        return nullptr;
    }
    template <class F>
    T* firstThatAll(F predicate, void* data = nullptr) const {
        return firstThat(predicate, data, 0, this->count_);
    }

    template <class F>
    T* lastThat(F predicate, void* data, unsigned from, unsigned to) const {
        for (unsigned i = to; i > from; --i)
            if (this->slots_[i - 1] && predicate(this->slots_[i - 1], data)) return this->slots_[i - 1];
        return nullptr;
    }
    template <class F>
    T* lastThatAll(F predicate, void* data = nullptr) const {
        return lastThat(predicate, data, 0, this->count_);
    }

private:
    void deleteRange(unsigned from, unsigned to) {
        static_assert(sizeof(T) > 0, "include the item's header where items are deleted");
        for (unsigned i = from; i < to; ++i) {
            T* item = this->slots_[i];
            this->slots_[i] = nullptr; // a destructor that looks into the vector no longer meets the item
            delete item;
        }
    }
};

// Goes through the items of a pointer vector: for (VectorIterator i(items); i.more();) use(i.next());
template <class Vector>
class VectorIterator {
public:
    explicit VectorIterator(const Vector& items) : items_(items) { skipEmpty(); }
    bool more() const { return at_ < items_.length(); }
    auto* next() {
        auto* item = items_[at_++];
        skipEmpty();
        return item;
    }

private:
    void skipEmpty() {
        while (more() && !items_[at_]) ++at_;
    }
    const Vector& items_;
    unsigned at_ = 0;
};
