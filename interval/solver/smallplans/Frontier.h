#pragma once
#include "interval/solver/core/Core.h"
#include <algorithm>
#include <vector>

namespace interval {

// Times in words, so that four are compared at once.
using Times = std::uint64_t;
constexpr int timesInWord = 4, bitsOfTime = 16;
constexpr Times highestBits = 0x8000'8000'8000'8000; // of each; no time has it

constexpr bool areNoLater(Times a, Times b) { return (((b | highestBits) - a) & highestBits) == highestBits; }

// Finds among many ways to begin a plan those that may be as good as another one: these cost no more, and no time of
// theirs is later.
//
// They are halved again and again, by cost and by the time that differs most. Each part knows its least cost and times,
// so most parts are passed over at one glance (a k-d tree, as J. L. Bentley made it).
class Frontier {
public:
    void add(Value cost, const std::vector<Times>& times, int number); // always as many times

    // Whether it holds for the number of any that may be as good as this.
    template <class Holds>
    bool anyOf(Value cost, const std::vector<Times>& times, const Holds& holds) {
        if (numbers.size() - sorted > sorted / 4 + fewest) sort();
        return anyIn(sorted, numbers.size(), cost, times.data(), holds) ||
               (sorted > 0 && anyIn({1, 0, sorted}, cost, times.data(), holds));
    }

private:
    static constexpr std::size_t fewest = 8; // that are parted
    struct Keys {
        std::vector<Value> costs;
        std::vector<Times> times; // so many words for each
    };
    struct Part { // its halves have the numbers 2 n and 2 n + 1
        std::size_t number, begin, end;

        bool isSmall() const { return end - begin <= fewest; }
        std::size_t middle() const { return (begin + end) / 2; }
        Part firstHalf() const { return {2 * number, begin, middle()}; }
        Part secondHalf() const { return {2 * number + 1, middle(), end}; }
    };
    std::size_t words = 0;
    Keys own, least; // of each, and of each part
    std::vector<int> numbers;
    std::size_t sorted = 0; // so many, from the first one on

    bool mayBeAsGood(const Keys& keys, std::size_t i, Value cost, const Times* times) const {
        if (keys.costs[i] > cost) return false;
        const Times* here = &keys.times[i * words];
        for (std::size_t word = 0; word < words; ++word)
            if (!areNoLater(here[word], times[word])) return false;
        return true;
    }
    template <class Holds>
    bool anyIn(std::size_t begin, std::size_t end, Value cost, const Times* times, const Holds& holds) const {
        for (std::size_t i = begin; i < end; ++i)
            if (mayBeAsGood(own, i, cost, times) && holds(numbers[i])) return true;
        return false;
    }
    template <class Holds>
    bool anyIn(Part part, Value cost, const Times* times, const Holds& holds) const {
        if (!mayBeAsGood(least, part.number, cost, times)) return false;
        if (part.isSmall()) return anyIn(part.begin, part.end, cost, times, holds);
        return anyIn(part.firstHalf(), cost, times, holds) || anyIn(part.secondHalf(), cost, times, holds);
    }
    void sort();
    void sort(std::vector<int>& order, Part part, bool byCost);
    int widestTime(const int* begin, const int* end) const;
};

} // namespace interval
