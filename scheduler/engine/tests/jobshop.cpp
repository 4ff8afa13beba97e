/*
 * Checks the job shop search against brute force. A seeded Shop draws a random small problem,
 * lists its feasible schedules by trying one start vector after another, and hands the same
 * problem to the search through load. The main test then compares the two lists, the shortest
 * length and the earliest starts. A second test closes the start window of a job by hand and
 * expects the search to come back empty.
 */
#include "scheduler/engine/jobshop/QxConsum.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace {

// A small shop and all its schedules, by trying every start.
struct Shop {
    // Jobs finish by 9 at the latest, here and in the search. With at most 4 jobs and durations
    // from 1, that leaves no more than 9^4 = 6561 start vectors to try.
    static constexpr int horizon = 9;
    std::vector<int> durations;
    std::vector<std::vector<int>> machines;
    std::vector<std::array<int, 3>> precedences; // from, to, lag
    std::vector<int> amounts;
    int capacity = 0;
    std::vector<double> taken; // at the start
    std::vector<std::pair<int, double>> stock;

    explicit Shop(unsigned seed) {
        std::mt19937 random(seed);
        // Both ends are included: pick(-2, 1) takes a remainder by 4 and gives -2, -1, 0 or 1.
        const auto pick = [&](int low, int high) { return low + int(random() % unsigned(high - low + 1)); };
        const int count = pick(2, 4);
        for (int i = 0; i < count; ++i) {
            durations.push_back(pick(1, 3));
            amounts.push_back(pick(0, 2));
            taken.push_back(pick(0, 3) / 10.0);
        }
        for (int m = pick(0, 2); m > 0; --m) {
            machines.emplace_back();
            for (int i = 0; i < count; ++i)
                if (pick(0, 2)) machines.back().push_back(i);
        }
        for (int i = pick(0, 2); i > 0; --i) {
            const int from = pick(0, count - 1);
            // A step of 1 to count - 1 keeps a job from preceding itself: of 3 jobs, from 2 and
            // step 2 give (2 + 2) % 3 = 1. Two precedences may still form a cycle.
            precedences.push_back({from, (from + pick(1, count - 1)) % count, pick(-2, 1)});
        }
        capacity = pick(2, 3);
        // The later amount is a new total, not an addition. Four jobs take at most 4 * 0.3 = 1.2,
        // so from then on the stock limits nobody.
        stock = {{0, pick(0, 8) / 10.0}, {pick(1, 5), 1.2}};
    }

    bool holds(const std::vector<int>& start) const {
        const auto finish = [&](int i) { return start[i] + durations[i]; };
        for (const auto& machine : machines)
            for (std::size_t a = 0; a < machine.size(); ++a)
                for (std::size_t b = a + 1; b < machine.size(); ++b)
                    if (finish(machine[a]) > start[machine[b]] && finish(machine[b]) > start[machine[a]]) return false;
        for (const auto& [from, to, lag] : precedences)
            if (start[to] < finish(from) + lag) return false;
        // Starts and durations are whole, so nothing changes between two whole times.
        for (int t = 0; t < horizon; ++t) {
            int working = 0;
            double gone = 0, given = 0;
            for (std::size_t i = 0; i < start.size(); ++i) {
                if (start[i] <= t && t < finish(int(i))) working += amounts[i];
                if (start[i] <= t) gone += taken[i];
            }
            // The last entry already in force wins, which needs ascending times.
            for (auto [time, quantity] : stock)
                if (time <= t) given = quantity;
            // Sums of tenths are inexact in doubles; without the margin, taking just 1.2 could be
            // refused.
            if (working > capacity || gone > given + 1e-9) return false;
        }
        return true;
    }

    std::vector<std::vector<int>> schedules() const {
        std::vector<std::vector<int>> all;
        std::vector<int> start(durations.size());
        for (;;) {
            if (holds(start)) all.push_back(start);
            // Counts like an odometer with the first job fastest. A job of duration 3 at start 6
            // would move to 7 and end at 10, beyond the horizon, so it returns to 0 and the next
            // job moves on. When the last one wraps, all are tried.
            std::size_t i = 0;
            while (i < start.size() && ++start[i] + durations[i] > horizon) start[i++] = 0;
            if (i == start.size()) return all;
        }
    }

    int lengthOf(const std::vector<int>& start) const {
        int length = 0;
        for (std::size_t i = 0; i < start.size(); ++i) length = std::max(length, start[i] + durations[i]);
        return length;
    }

    void load(JobShop& shop) const {
        for (const auto& machine : machines) shop.AddMachine(int(machine.size()), machine.data());
        for (const auto& [from, to, lag] : precedences) shop.AddPrecedence(from, to, lag);
        std::vector<int> jobs, times;
        std::vector<double> quantities;
        for (std::size_t i = 0; i < durations.size(); ++i) jobs.push_back(int(i));
        for (auto [time, quantity] : stock) {
            times.push_back(time);
            quantities.push_back(quantity);
        }
        shop.AddCumulative(int(jobs.size()), jobs.data(), amounts.data(), capacity);
        shop.AddProfile(int(jobs.size()), jobs.data(), taken.data(), nullptr, nullptr, int(times.size()), times.data(),
                        quantities.data());
        shop.SetHorizon(horizon);
        shop.Start();
    }
};

TEST(JobShop, AgreesWithAllSchedules) {
    for (unsigned seed = 0; seed < 300; ++seed) {
        SCOPED_TRACE(seed);
        const Shop shop(seed);
        const auto expected = shop.schedules();
        // Keeps the comparison short; such seeds are not tested at all.
        if (expected.size() > 2000) continue;
        QxConsum search(int(shop.durations.size()), shop.durations.data());
        shop.load(search);
        ASSERT_EQ(search.GetStarts(), nullptr);

        std::vector<std::vector<int>> found;
        while (search.NextSolution() == JobShop::found)
            found.push_back({search.GetStarts(), search.GetStarts() + shop.durations.size()});
        // The two sides list in different orders. Sorting keeps duplicates, so a schedule that is
        // found twice fails too.
        std::sort(found.begin(), found.end());
        auto all = expected;
        std::sort(all.begin(), all.end());
        ASSERT_EQ(found, all);
        if (expected.empty()) {
            ASSERT_EQ(search.Optimise(), JobShop::none);
            continue;
        }

        int shortest = Shop::horizon;
        std::vector<int> earliest = expected[0];
        for (const auto& start : expected) {
            shortest = std::min(shortest, shop.lengthOf(start));
            for (std::size_t i = 0; i < start.size(); ++i) earliest[i] = std::min(earliest[i], start[i]);
        }
        ASSERT_EQ(search.Optimise(), JobShop::found);
        ASSERT_EQ(search.GetMakespan(), shortest);
        // The refined starts are checked as lower bounds: no schedule may start a job before them,
        // but they need not be reached.
        const int* refined = search.RefineStarts();
        for (std::size_t i = 0; i < earliest.size(); ++i) ASSERT_LE(refined[i], earliest[i]);

        // One less than the shortest length must leave nothing, which also proves the optimum from
        // below.
        search.SetHorizon(shortest - 1);
        ASSERT_EQ(search.NextSolution(), JobShop::none);
    }
}

TEST(JobShop, RefusesWindowsThatClose) {
    // Job 0 may start from 4 on, but no later than 3. The second call reports this, and the search
    // must agree.
    const int durations[] = {2, 3};
    QxConsum shop(2, durations);
    EXPECT_EQ(shop.SetEarliestStart(0, 4), 0);
    EXPECT_NE(shop.SetLatestStart(0, 3), 0);
    shop.Start();
    EXPECT_EQ(shop.NextSolution(), JobShop::none);
}

} // namespace
