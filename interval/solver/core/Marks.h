#pragma once
#include <bit>
#include <cstdint>
#include <vector>

// A set of numbers that is walked downwards: 64 at a step where it has gaps.
namespace interval {

class Marks {
public:
    void reach(int size) {
        if (words.size() <= static_cast<std::size_t>(size / wordBits)) words.resize(size / wordBits + 1);
    }
    void set(int i) { words[i / wordBits] |= bit(i); }
    void clear(int i) { words[i / wordBits] &= ~bit(i); }

    int lastBefore(int end) const { // -1: there is none
        int w = end / wordBits;
        Word bits = words[w] & (bit(end) - 1);
        while (bits == 0) {
            if (--w < 0) return -1;
            bits = words[w];
        }
        return w * wordBits + wordBits - 1 - std::countl_zero(bits);
    }

private:
    using Word = std::uint64_t;
    static constexpr int wordBits = 64;
    static constexpr Word bit(int i) { return Word{1} << (i % wordBits); }

    std::vector<Word> words;
};

} // namespace interval
