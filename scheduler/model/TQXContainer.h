#pragma once

#include "scheduler/model/IQXContainer.h"

#include <algorithm>
#include <vector>

// A plain list behind IQXContainer, for elements that nobody looks up by identifier. It owns its elements unless told
// otherwise: then it deletes them at its end and copies them when it is copied.
template <class I, class T>
class TQXContainer : public virtual IQXContainer<I> {
public:
    explicit TQXContainer(bool owning = true) : owning(owning) {}
    TQXContainer(const TQXContainer& other) : IQXContainer<I>(), owning(other.owning) { take(other); }
    TQXContainer& operator=(const TQXContainer& other) {
        if (this == &other) return *this;
        clear(owning);
        owning = other.owning;
        take(other);
        return *this;
    }
    ~TQXContainer() override { clear(owning); }

    int getCount() const override { return static_cast<int>(items.size()); }
    const I* getAt(int index) const override { return at(index); }
    I* getAt(int index) override { return at(index); }
    void clear(bool deleteElements) override {
        std::vector<T*> gone;
        gone.swap(items);
        if (!deleteElements) return;
        for (T* item : gone) delete item;
    }

    T* at(int index) const { return index >= 0 && index < getCount() ? items[index] : nullptr; }
    T& append(T* item) {
        items.push_back(item);
        return *item;
    }

    // The position of that very element, -1 when it is not here.
    int indexOf(const I* item) const {
        for (int i = 0; i < getCount(); ++i)
            if (static_cast<const I*>(items[i]) == item) return i;
        return -1;
    }

    // Takes the element out; the caller deletes it when it is to go.
    T* remove(int index) {
        T* item = items[index];
        items.erase(items.begin() + index);
        return item;
    }

private:
    void take(const TQXContainer& other) {
        items.reserve(other.items.size());
        for (T* item : other.items) items.push_back(other.owning ? copyOf(*item) : item);
    }

    // Elements of derived classes say themselves how they are copied.
    static T* copyOf(const T& item) {
        if constexpr (requires { item.clone(); })
            return item.clone();
        else
            return new T(item);
    }

    std::vector<T*> items;
    bool owning;
};
