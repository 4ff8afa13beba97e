#pragma once
#include <cstdint>

namespace interval {

// Fast numbers for choices that only have to be various; the same on every machine (G. Marsaglia's xorshift).
class Random {
public:
    std::uint64_t next() {
        state ^= state << 13;
        state ^= state >> 7;
        state ^= state << 17;
        return state;
    }
    // 0 .. count - 1
    int below(int count) { return static_cast<int>((next() >> 32) * static_cast<std::uint64_t>(count) >> 32); }
    bool oneIn(int count) { return below(count) == 0; }

private:
    std::uint64_t state = 0x2545F4914F6CDD1D;
};

} // namespace interval
