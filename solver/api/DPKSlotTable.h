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
        while (!free_.empty()) {
            const uint32_t number = free_.top();
            free_.pop();
            if (number < slots_.size() && !slots_[number]) {
                slots_[number] = object;
                return number;
            }
        }
        slots_.push_back(object);
        return static_cast<uint32_t>(slots_.size() - 1);
    }

    // Enters the object under a number of the caller's choice, which must be free.
    void Set(uint32_t number, T* object) {
        for (auto skipped = static_cast<uint32_t>(slots_.size()); skipped < number; ++skipped)
            free_.push(skipped);
        if (number >= slots_.size())
            slots_.resize(number + std::size_t{1}, nullptr);
        slots_[number] = object;
    }

    void Remove(uint32_t number) {
        if (!Get(number))
            return;
        slots_[number] = nullptr;
        free_.push(number);
    }

    T* Get(uint32_t number) const { return number < slots_.size() ? slots_[number] : nullptr; }
    // One more than the highest number that was ever given.
    uint32_t End() const { return static_cast<uint32_t>(slots_.size()); }

private:
    std::vector<T*> slots_{nullptr};
    std::priority_queue<uint32_t, std::vector<uint32_t>, std::greater<>> free_; // may name slots taken by Set since
};
