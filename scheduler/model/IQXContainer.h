#pragma once

#include "scheduler/model/forward.h"

#include <iterator>

// A walk over a container by position. It looks at the container anew for every element, so it stays sound when the
// container changes under it, and other look-ups in the same container do not disturb it.
template <class C, class I>
class IQXContainerWalk {
public:
    using value_type = I;
    using difference_type = std::ptrdiff_t;

    IQXContainerWalk() = default;
    explicit IQXContainerWalk(C& container) : container(&container) {}

    I& operator*() const { return *container->getAt(position); }
    IQXContainerWalk& operator++() {
        ++position;
        return *this;
    }
    void operator++(int) { ++position; }
    bool operator==(std::default_sentinel_t) const { return position >= container->getCount(); }

private:
    C* container = nullptr;
    int position = 0;
};

// How a model object shows its children: in the order in which they were added. Works in a range-based for.
template <class I>
class IQXContainer {
public:
    virtual ~IQXContainer() = default;

    virtual int getCount() const = 0;

    // Null when the index is not one of 0 to count - 1.
    virtual const I* getAt(int index) const = 0;
    virtual I* getAt(int index) = 0;

    // Empties the container; with true every element is deleted first.
    virtual void clear(bool deleteElements) = 0;

    auto begin() const { return IQXContainerWalk<const IQXContainer, const I>(*this); }
    auto begin() { return IQXContainerWalk<IQXContainer, I>(*this); }
    std::default_sentinel_t end() const { return {}; }
};

// A container of model objects, which are found by identifier. Every answer is null when there is no such element;
// of several with one identifier the first is meant.
template <class I>
class IQXObjectContainer : public virtual IQXContainer<I> {
public:
    virtual const I* find(const TUid& id) const = 0;
    virtual I* find(const TUid& id) = 0;

    virtual const I* locate(const TUid& id) const = 0;
    virtual I* locate(const TUid& id) = 0;

    // The element just before, or just after, the one with the identifier.
    virtual const I* getPrev(const TUid& id) const = 0;
    virtual I* getPrev(const TUid& id) = 0;
    virtual const I* getNext(const TUid& id) const = 0;
    virtual I* getNext(const TUid& id) = 0;
};
