#pragma once

#include <algorithm>
#include <exception>
#include <functional>
#include <type_traits>
#include <vector>

// What the four vector templates share: an array of slots that grows by whole steps, the first count() of them in
// use. The slots lie in a std::vector whose size is the capacity, so growing costs amortised constant time however
// small the step is. A step of 0 makes a vector of fixed size.
//
// Searches answer the index of an item, or absent() (one more than the capacity) when there is none: test
// `index < vector.length()`.
//
//   CVectorImp<T>    values in the order they came          SVectorImp<T>    values kept sorted
//   ICVectorImp<T>   pointers in the order they came        ISVectorImp<T>   pointers kept sorted by a key of the item
template <class Slot>
class VectorStorage {
    static_assert(!std::is_same_v<Slot, bool>, "std::vector<bool> has no references to its items: use char");

public:
    VectorStorage(unsigned capacity, unsigned growStep) : growStep_(growStep) { valid_ = resize(capacity); }

    int isValid() const { return valid_; }
    int isAllocated() const { return valid_; }
    unsigned capacity() const { return static_cast<unsigned>(slots_.size()); }
    unsigned count() const { return count_; }
    unsigned length() const { return count_; }
    unsigned growStep() const { return growStep_; }
    int isEmpty() const { return count_ == 0; }
    unsigned absent() const { return capacity() + 1; }

    Slot& operator[](unsigned index) { return slots_[index]; }
    const Slot& operator[](unsigned index) const { return slots_[index]; }

    Slot* begin() { return slots_.data(); }
    Slot* end() { return slots_.data() + count_; }
    const Slot* begin() const { return slots_.data(); }
    const Slot* end() const { return slots_.data() + count_; }

    // The next multiple of the grow step.
    unsigned roundUpToStep(unsigned n) const {
        return growStep_ == 0 || n % growStep_ == 0 ? n : (n / growStep_ + 1) * growStep_;
    }

    // Makes room for at least `wanted` slots; answers 0 and changes nothing when the vector may not or cannot grow.
    int grow(unsigned wanted) {
        if (wanted <= capacity() || growStep_ == 0) return 0;
        return resize(capacity() + roundUpToStep(wanted - capacity()));
    }

    // Puts the item at the index and moves the later ones up. An index beyond the end leaves empty slots between.
    int insertAt(const Slot& given, unsigned index) {
        Slot item = given; // the given one may lie in this very array
        if (index >= capacity() && !grow(index + 1)) return 0;
        if (count_ == capacity() && !grow(capacity() + 1)) return 0;
        count_ = std::max(count_, index);
        std::move_backward(begin() + index, end(), end() + 1);
        slots_[index] = std::move(item);
        ++count_;
        return 1;
    }

protected:
    // Takes out up to n items from the index on; answers how many.
    unsigned closeGap(unsigned from, unsigned n) {
        n = std::min(n, count_ - from);
        std::move(begin() + from + n, end(), begin() + from);
        count_ -= n;
        return n;
    }

    std::vector<Slot> slots_;
    unsigned count_ = 0;

private:
    int resize(unsigned capacity) {
        try {
            slots_.resize(capacity);
            return 1;
        } catch (const std::exception&) { // out of memory, or longer than any vector can be
            return 0;
        }
    }

    unsigned growStep_;
    int valid_ = 0;
};

// How a vector of pointers compares its items.
struct ItemsByIdentity {
    template <class T>
    static bool equal(const T& a, const T& b) {
        return &a == &b;
    }
};

struct ItemsByValue {
    template <class T>
    static bool equal(const T& a, const T& b) {
        return a == b;
    }
    template <class T>
    static bool less(const T& a, const T& b) {
        return a < b;
    }
};

// Sorted by a member of the item (a field or a const function), for example ItemsByKey<&DPKIntObject::Index>.
// Two items are equal only when they are the same object.
template <auto Key>
struct ItemsByKey : ItemsByIdentity {
    template <class T>
    static bool less(const T& a, const T& b) {
        return std::invoke(Key, a) < std::invoke(Key, b);
    }
};

// The searches of the two sorted families. `less` orders a slot and a key; `equal` tells whether they are equal.
// All are binary; equal items stand side by side.
template <class Slot, class Less, class Equal>
unsigned sortedFind(const VectorStorage<Slot>& items, const Slot& key, Less less, Equal equal) {
    auto at = std::lower_bound(items.begin(), items.end(), key, less);
    for (; at != items.end() && !less(key, *at); ++at)
        if (equal(*at, key)) return static_cast<unsigned>(at - items.begin());
    return items.absent();
}

template <class Slot, class Less>
unsigned sortedFloor(const VectorStorage<Slot>& items, const Slot& key, Less less, bool toFirst) {
    auto at = std::upper_bound(items.begin(), items.end(), key, less);
    if (at == items.begin()) return items.absent();
    --at;
    if (toFirst) at = std::lower_bound(items.begin(), at, *at, less);
    return static_cast<unsigned>(at - items.begin());
}

template <class Slot, class Less>
unsigned sortedCeiling(const VectorStorage<Slot>& items, const Slot& key, Less less) {
    auto at = std::lower_bound(items.begin(), items.end(), key, less);
    return at == items.end() ? items.absent() : static_cast<unsigned>(at - items.begin());
}
