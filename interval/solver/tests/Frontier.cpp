/*
 * Checks Frontier::anyOf against a plain scan of all earlier entries, for random costs and times
 * from a fixed seed. Each new beginning is first looked up, then added under its index, and the
 * indices reported must be just those of beginnings no worse in cost and in every time.
 */
#include "interval/solver/smallplans/Frontier.h"
#include <gtest/gtest.h>
#include <random>

namespace interval {
namespace {

struct Beginning {
    Value cost;
    std::vector<int> times;

    std::vector<Times> inWords() const {
        std::vector<Times> words((times.size() + timesInWord - 1) / timesInWord);
        for (std::size_t i = 0; i < times.size(); ++i)
            words[i / timesInWord] |= static_cast<Times>(times[i]) << i % timesInWord * bitsOfTime;
        return words;
    }
    bool isAsGoodAs(const Beginning& other) const {
        for (std::size_t i = 0; i < times.size(); ++i)
            if (times[i] > other.times[i]) return false;
        return cost <= other.cost;
    }
};

// Each is asked for before it is added, so all sizes occur.
TEST(Frontier, FindsAllThatAreAsGood) {
    std::mt19937 random(7);
    // Values up to 3 bring many ties: with one time only 4 * 4 = 16 different beginnings exist
    // among 400, and equal ones must be reported too.
    for (const std::size_t times : {1, 4, 7})
        for (const unsigned highest : {3u, 30'000u}) {
            Frontier frontier;
            std::vector<Beginning> all;
            for (int i = 0; i < 400; ++i) {
                Beginning own{static_cast<Value>(random() % (highest + 1)), {}};
                while (own.times.size() < times) own.times.push_back(static_cast<int>(random() % (highest + 1)));
                std::vector<int> found, expected;
                // The callback returns false so that it sees all matches, not just the first.
                frontier.anyOf(own.cost, own.inWords(), [&](int other) {
                    found.push_back(other);
                    return false;
                });
                for (int other = 0; other < i; ++other)
                    if (all[other].isAsGoodAs(own)) expected.push_back(other);
                std::sort(found.begin(), found.end());
                ASSERT_EQ(found, expected) << times << " times up to " << highest;
                frontier.add(own.cost, own.inWords(), i);
                all.push_back(std::move(own));
            }
        }
}

} // namespace
} // namespace interval
