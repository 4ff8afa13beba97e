#pragma once
#include "interval/solver/core/Literal.h"
#include <memory_resource>
#include <unordered_map>
#include <vector>

// What was made of some numbers, to be found again by them. There may be hundreds of thousands: their memory goes in
// one step.
namespace interval {

using Key = std::pmr::vector<Value>;

template <class Made>
class KeyTable {
public:
    // Null: not there yet.
    const Made* find(const Key& key) const {
        const auto found = table.find(key);
        return found == table.end() ? nullptr : &found->second;
    }
    Made& operator[](Key key) { return table[std::move(key)]; }

private:
    struct Hash {
        std::size_t operator()(const Key& key) const {
            std::uint64_t hash = 0;
            for (const Value v : key) {
                hash = (hash ^ static_cast<std::uint64_t>(v)) * 0x9E3779B97F4A7C15ull;
                hash ^= hash >> 29;
            }
            return hash;
        }
    };

    std::pmr::monotonic_buffer_resource memory;
    std::pmr::unordered_map<Key, Made, Hash> table{&memory};
};

} // namespace interval
