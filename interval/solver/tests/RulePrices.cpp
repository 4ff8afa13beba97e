/*
 * Checks the bound and the best cost that RulePrices reaches against brute force, on random plans
 * of three tasks on one machine whose times are tied by a product or a sum. TiedWishes lists every
 * possible schedule when it is made, and posts the same plan to a Core. The test reads a SmallPlan
 * from that core while a limit on the cost is assumed, builds the prices from it and goes back to
 * the root. Then improve and avoid take turns, and avoid gets a callback that answers from the
 * list.
 */
#include "interval/solver/smallplans/RulePrices.h"
#include "interval/solver/model/Polynomial.h"
#include "interval/solver/statements/tasks.h"
#include <array>
#include <gtest/gtest.h>
#include <random>

namespace interval {
namespace {

constexpr int count = 3;
constexpr Value horizon = 40, unit = 6; // of durations and dates: between them lie the best solutions

using Times = std::array<Value, count + 1>; // starts, and how long the first one lasts

// One machine does all these tasks. Each has a date at which it wants to start, and a rule ties them. The first one may
// take longer.
class TiedWishes {
public:
    explicit TiedWishes(unsigned seed) : rule(static_cast<Rule>(seed % 4)) {
        std::mt19937 random(seed);
        for (int i = 0; i < count; ++i) {
            durations[i] = unit * (1 + random() % 2);
            dates[i] = unit * (random() % 6);
            weights[i] = 1 + random() % 5;
        }
        factor = 5 + random() % 20;
        // Only the length rule lets the first task stretch, by up to one unit: a duration of 6
        // then gives the lengths 6 to 12. Otherwise the loop below meets a single length.
        longest = durations[0] + (rule == Rule::length ? unit : 0);
        for (Value x = 0; x <= horizon; ++x)
            for (Value y = 0; y <= horizon; ++y)
                for (Value z = 0; z <= horizon; ++z)
                    for (Value length = durations[0]; length <= longest; ++length)
                        if (isPossible({x, y, z, length})) all.push_back({x, y, z, length});
    }

    Value costOf(const Times& times) const {
        Value cost = 0;
        for (int i = 0; i < count; ++i) cost += weights[i] * std::abs(times[i] - dates[i]);
        return cost;
    }

    void post(Core& core) {
        cost = core.newVariable(0, 10'000);
        std::vector<Summand> sum{{-1, cost}};
        std::vector<Task> tasks;
        for (int i = 0; i < count; ++i) {
            own[i] = core.newVariable(0, horizon);
            const Variable distance = core.newVariable(0, horizon);
            tasks.push_back({term(own[i]), term(own[i]) + durations[i], core.constant(durations[i])});
            // Two one-sided sums keep the distance at or above |start - date|. With date 12 and
            // start 9 they say 9 - d <= 12 and -9 - d <= -12, so d is at least 3. Nothing but a
            // low cost pulls it down.
            core.addSum({{1, own[i]}, {-1, distance}}, dates[i]);
            core.addSum({{-1, own[i]}, {-1, distance}}, -dates[i]);
            sum.push_back({weights[i], distance});
        }
        if (rule == Rule::length) {
            own[count] = core.newVariable(durations[0], longest);
            finish = core.newVariable(0, horizon + longest);
            core.addSum({{1, own[0]}, {1, own[count]}, {-1, finish}}, 0);
            core.addSum({{-1, own[0]}, {-1, own[count]}, {1, finish}}, 0);
            tasks[0] = {term(own[0]), term(finish), term(own[count])};
        }
        postNoOverlap(core, tasks);
        core.addSum(sum, 0);
        const auto [x, y, z, length] = own;
        if (rule == Rule::share) {
            core.addSum({{3, x}, {-2, y}}, factor);
            core.addSum({{-3, x}, {2, y}}, -factor);
            return;
        }
        const bool isLeast = rule != Rule::mostProduct;
        // This is the product minus factor * z, and its domain alone makes the rule: at least 0,
        // or at most 0 for mostProduct. Starts up to 40 keep the product within 1600 and factor *
        // z within 960, so 100'000 cuts nothing off.
        const Variable value = core.newVariable(isLeast ? 0 : -100'000, isLeast ? 100'000 : 0);
        postPolynomial(core, {{{-factor, z}}, 0, {{1, {rule == Rule::length ? length : y, x}}}}, value);
    }

    // The best of all within these bounds.
    Value leastWithin(const Literals& bounds) const {
        // Bounds on other variables than the starts, the length and the finish are passed over, so
        // the result may be too low for the bounds, but not too high. It stays valueLimit if no
        // schedule fits.
        Value least = valueLimit;
        for (const Times& times : all) {
            const auto holds = [&](Literal l) {
                const auto place = std::find(own.begin(), own.end(), variableOf(l.side)) - own.begin();
                if (place > count && variableOf(l.side) != finish) return true;
                const Value value = place > count ? times[0] + times[count] : times[place];
                return (l.side & 1 ? -value : value) >= l.bound;
            };
            if (std::all_of(bounds.begin(), bounds.end(), holds)) least = std::min(least, costOf(times));
        }
        return least;
    }

    Variable cost = -1;

private:
    enum class Rule { leastProduct, mostProduct, share, length } rule;
    std::array<Value, count> durations{}, dates{}, weights{};
    Value factor, longest;
    std::array<Variable, count + 1> own{-1, -1, -1, -1};
    Variable finish = -1; // of the first one, if it is open
    std::vector<Times> all;

    bool isPossible(const Times& times) const {
        const auto over = [&](int i) { return times[i] + (i == 0 ? times[count] : durations[i]); };
        for (int i = 0; i < count; ++i)
            for (int j = 0; j < i; ++j)
                if (times[i] < over(j) && times[j] < over(i)) return false;
        const auto [x, y, z, length] = times;
        if (rule == Rule::share) return 3 * x - 2 * y == factor;
        if (rule == Rule::length) return x * length >= factor * z;
        return rule == Rule::leastProduct ? x * y >= factor * z : x * y <= factor * z;
    }
};

// Parts and prices lose no best solution, and prove that there is none better.
TEST(RulePrices, FindTheBestSolutionBetweenSteps) {
    constexpr unsigned plans = 200;
    int between = 0;
    for (unsigned seed = 1; seed <= plans; ++seed) {
        TiedWishes wishes(seed);
        const Value least = wishes.leastWithin({});
        if (least == valueLimit) continue;
        Core core;
        wishes.post(core);
        Value best = least + 100;
        const Literals within{atMost(wishes.cost, best - 1)};
        ASSERT_TRUE(core.assume(within) && core.propagate()) << "seed " << seed;
        const std::optional<SmallPlan> plan =
            SmallPlan::read(core, {{1, lowSide(wishes.cost)}}, {.all = true, .exceptions = true, .rules = true});
        ASSERT_TRUE(plan && RulePrices::suits(core, *plan)) << "seed " << seed;
        RulePrices prices(core, *plan, wishes.cost, 0, within);
        core.backTo(0);
        const auto exhaust = [&](const Literals& bounds, bool) {
            // Once best has taken in the least cost of this region, no schedule within the bounds
            // costs best - 1 or less. So the bounds and that limit may be refused together.
            best = std::min(best, wishes.leastWithin(bounds));
            Literals refusal = bounds;
            refusal.push_back(atMost(wishes.cost, best - 1));
            return refusal;
        };
        RulePrices::Values found;
        while (!prices.wantsTree()) {
            long work = 1'000'000;
            if (prices.improve(core, best, work, found)) prices.avoid(exhaust);
            ASSERT_LE(prices.bound(), least) << "seed " << seed;
        }
        EXPECT_EQ(best, least) << "seed " << seed;
        EXPECT_EQ(prices.bound(), least) << "seed " << seed;
        // Weighted distances between multiples of 6 add up to a multiple of 6. Any other least
        // cost, such as 15, proves that a start lies between the steps.
        between += least % unit != 0;
    }
    EXPECT_GT(between, 20);
}

} // namespace
} // namespace interval
