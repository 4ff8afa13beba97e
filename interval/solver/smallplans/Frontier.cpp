/*
 * Keeps the costs and packed times of many beginnings so that those no dearer and no later than a
 * given one are found quickly. New entries gather unsorted at the end and are looked through one
 * by one; once anyOf finds too many of them, sort builds the tree anew over all. Only then do
 * entries change their positions, and their numbers move along.
 */
#include "interval/solver/smallplans/Frontier.h"
#include <bit>
#include <numeric>

namespace interval {

namespace {
int timeIn(const Times* times, int number) {
    return static_cast<int>(times[number / timesInWord] >> number % timesInWord * bitsOfTime & 0xffff);
}

Times earliestOf(Times a, Times b) {
    // Setting the highest bit of b keeps a borrow from reaching the next time. For 3 and 5, 0x8005
    // - 3 keeps the bit, so a is taken; for 5 and 3, 0x8003 - 5 = 0x7ffe loses it. The next line
    // widens each bit left to a full 0xffff.
    const Times highest = ((b | highestBits) - a) & highestBits; // where a is no later
    const Times all = highest | (highest - (highest >> (bitsOfTime - 1)));
    return (a & all) | (b & ~all);
}
} // namespace

void Frontier::add(Value cost, const std::vector<Times>& times, int number) {
    words = times.size();
    own.costs.push_back(cost);
    own.times.insert(own.times.end(), times.begin(), times.end());
    numbers.push_back(number);
}

void Frontier::sort() {
    sorted = numbers.size();
    // For 20 entries this is 2 * 32 / 8 = 8: parts of 20, 10 and 5 have the numbers 1 to 7. It
    // must be done before the recursion, which holds references into these vectors.
    least.costs.resize(2 * std::bit_ceil(sorted) / fewest); // parts have lower numbers
    least.times.resize(least.costs.size() * words);
    std::vector<int> order(sorted);
    std::iota(order.begin(), order.end(), 0);
    sort(order, {1, 0, sorted}, true);
    const Keys before = own;
    const std::vector<int> numbersBefore = numbers;
    for (std::size_t i = 0; i < sorted; ++i) {
        own.costs[i] = before.costs[order[i]];
        std::copy_n(&before.times[order[i] * words], words, &own.times[i * words]);
        numbers[i] = numbersBefore[order[i]];
    }
}

void Frontier::sort(std::vector<int>& order, Part part, bool byCost) {
    int* const begin = order.data() + part.begin;
    int* const end = order.data() + part.end;
    Value& cost = least.costs[part.number];
    Times* const times = &least.times[part.number * words];
    const auto lower = [&](const Keys& keys, std::size_t i) {
        cost = std::min(cost, keys.costs[i]);
        for (std::size_t word = 0; word < words; ++word)
            times[word] = earliestOf(times[word], keys.times[i * words + word]);
    };
    cost = own.costs[*begin];
    std::copy_n(&own.times[*begin * words], words, times);
    if (part.isSmall()) {
        for (const int* i = begin + 1; i < end; ++i) lower(own, *i);
        return;
    }
    const int widest = byCost ? 0 : widestTime(begin, end);
    std::nth_element(begin, order.data() + part.middle(), end, [&](int a, int b) {
        if (byCost) return own.costs[a] < own.costs[b];
        return timeIn(&own.times[a * words], widest) < timeIn(&own.times[b * words], widest);
    });
    // A half has to be finished before its least values are taken over; until then the part knows
    // only those of one entry.
    for (const Part half : {part.firstHalf(), part.secondHalf()}) {
        sort(order, half, !byCost);
        lower(least, half.number);
    }
}

// A few of them tell.
int Frontier::widestTime(const int* begin, const int* end) const {
    // For 100 entries the stride is 7, so 15 are looked at. A poor choice costs speed only, not
    // correctness.
    const std::ptrdiff_t stride = (end - begin) / 16 + 1;
    int widest = 0, width = -1;
    for (int time = 0; time < static_cast<int>(words) * timesInWord; ++time) {
        int low = 1 << bitsOfTime, high = 0;
        for (const int* i = begin; i < end; i += stride) {
            const int here = timeIn(&own.times[*i * words], time);
            low = std::min(low, here);
            high = std::max(high, here);
        }
        if (high - low <= width) continue;
        width = high - low;
        widest = time;
    }
    return widest;
}

} // namespace interval
