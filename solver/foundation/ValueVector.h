#pragma once

#include "solver/foundation/VectorStorage.h"

// The common part of CVectorImp and SVectorImp: slots that hold the items themselves. Functions given to the
// walks are called with the address of an item and the user's data.
template <class T>
class ValueVector : public VectorStorage<T> {
public:
    using VectorStorage<T>::VectorStorage;

    int removeRange(unsigned from, unsigned n) {
        if (from >= this->capacity()) return 0;
        if (from < this->count_) this->closeGap(from, n);
        return 1;
    }

    void clear() { this->count_ = 0; }

    template <class F>
    void forEach(F function, void* data, unsigned from, unsigned to) {
        for (unsigned i = from; i < to; ++i) function(&this->slots_[i], data);
    }
    template <class F>
    void forEachAll(F function, void* data = nullptr) {
        forEach(function, data, 0, this->count_);
    }

    template <class F>
    T* firstThat(F predicate, void* data, unsigned from, unsigned to) {
        for (unsigned i = from; i < to; ++i)
            if (predicate(&this->slots_[i], data)) return &this->slots_[i];
        return nullptr;
    }
    template <class F>
    T* firstThatAll(F predicate, void* data = nullptr) {
        return firstThat(predicate, data, 0, this->count_);
    }

    template <class F>
    T* lastThat(F predicate, void* data, unsigned from, unsigned to) {
        for (unsigned i = to; i > from; --i)
            if (predicate(&this->slots_[i - 1], data)) return &this->slots_[i - 1];
        return nullptr;
    }
    template <class F>
    T* lastThatAll(F predicate, void* data = nullptr) {
        return lastThat(predicate, data, 0, this->count_);
    }
};
