// A list of pointers or other plain items that mostly stays short: the first few lie in the list itself, so that an
// object and its lists are one block of memory. A large drawing has tens of thousands of them.
#pragma once

#include <algorithm>
#include <cstdint>
#include <type_traits>

template <class Item, unsigned Inline>
class DPKShortList {
    static_assert(std::is_trivially_copyable_v<Item>);

public:
    DPKShortList() {}
    ~DPKShortList() {
        if (capacity_ > Inline) delete[] heap_;
    }
    DPKShortList(const DPKShortList&) = delete;
    DPKShortList& operator=(const DPKShortList&) = delete;

    uint32_t size() const { return size_; }
    bool empty() const { return size_ == 0; }
    Item* begin() { return capacity_ > Inline ? heap_ : inline_; }
    const Item* begin() const { return capacity_ > Inline ? heap_ : inline_; }
    Item* end() { return begin() + size_; }
    const Item* end() const { return begin() + size_; }
    const Item& operator[](uint32_t index) const { return begin()[index]; }
    const Item& back() const { return end()[-1]; }

    void push_back(Item item) {
        if (size_ == capacity_) grow(2 * capacity_);
        begin()[size_++] = item;
    }
    template <class Iterator>
    void assign(Iterator first, Iterator last) {
        size_ = 0;
        const auto count = static_cast<uint32_t>(last - first);
        if (count > capacity_) grow(count);
        std::copy(first, last, begin());
        size_ = count;
    }
    void clear() { size_ = 0; }
    void erase(Item* at) {
        std::copy(at + 1, end(), at);
        --size_;
    }
    // Takes one of several equal items out, the youngest: what was built last is mostly taken down first. False when
    // there is none.
    bool remove(const Item& item) {
        for (Item* at = end(); at != begin();) {
            if (*--at != item) continue;
            erase(at);
            return true;
        }
        return false;
    }

private:
    void grow(uint32_t capacity) {
        Item* larger = new Item[capacity];
        std::copy(begin(), end(), larger);
        if (capacity_ > Inline) delete[] heap_;
        heap_ = larger;
        capacity_ = capacity;
    }

    union {
        Item inline_[Inline];
        Item* heap_;
    };
    uint32_t size_ = 0;
    uint32_t capacity_ = Inline;
};
