#pragma once

#include <cstdint>
#include <functional>
#include <queue>
#include <utility>
#include <vector>

// Objects by number. Number 0 names nothing; a new object gets the lowest free number, so that numbers stay dense and
// the same calls always give the same numbers. Looking up is one index, taking and giving back cost O(log free).
template <typename T>
class DPKSlotTable {
public:
    // Enters the object under the lowest free number and returns that.
    uint32_t Add(T* object) {
        const uint32_t number = TakeFree();
        if (number == End())
            slots_.push_back(object);
        else
            slots_[number] = object;
        return number;
    }

    // Enters the object under a number of the caller's choice, which must be free.
    void Set(uint32_t number, T* object) {
        if (number >= End()) slots_.resize(number + std::size_t{1}, nullptr);
        slots_[number] = object;
    }

    void Remove(uint32_t number) {
        if (!Get(number)) return;
        slots_[number] = nullptr;
        if (number < untouched_) freed_.push(number);
    }

    T* Get(uint32_t number) const { return number < End() ? slots_[number] : nullptr; }
    // One more than the highest number that was ever given.
    uint32_t End() const { return static_cast<uint32_t>(slots_.size()); }

private:
    uint32_t TakeFree() {
        while (!freed_.empty()) {
            const uint32_t number = freed_.top();
            freed_.pop();
            if (!slots_[number]) // Set may have taken it since
                return number;
        }
        while (untouched_ < End() && slots_[untouched_]) ++untouched_;
        return untouched_++;
    }

    std::vector<T*> slots_{nullptr};
    uint32_t untouched_ = 1; // free numbers below it are all in freed_
    std::priority_queue<uint32_t, std::vector<uint32_t>, std::greater<>> freed_;
};
