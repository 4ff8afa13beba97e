/*
 * Looks for cheap solutions and a lower bound in turns. At first a plan without slack is searched,
 * within a work limit of its own. Then `cheapestMixture` finds the best shares of the schedules
 * known so far and a price for each ration, and a plan with these prices is searched to its end.
 * Its cheapest schedule raises the bound and joins the others, so that the next prices differ.
 * Objectives of the plan lie `reached` above those of the core, hence it is added on the way in
 * and taken off on the way out.
 */
#include "interval/solver/smallplans/StockPrices.h"
#include <cmath>
#include <numeric>

namespace interval {

static constexpr double rounding = 1e-6;
static constexpr Value tooHigh = TimePrices::impossible / TimePrices::fractions >> 6; // cost of a schedule

StockPrices::StockPrices(const SmallPlan& plan, Value reached)
    : plan(plan), reached(reached), withoutSlack(std::make_unique<Variant>(plan.withoutSlack())) {}

bool StockPrices::improve(Core& core, Value best, long& work, Values& found) {
    if (withoutSlack && findAtSteps(core, best, work)) {
        found = plan.valuesOf(withoutSlack->starts, withoutSlack->ways);
        return true;
    }
    while (work > 0 && !isBest && proven < best && !core.stopped()) {
        if (priced) {
            findPriced(core, best, work);
            continue;
        }
        const Value dearest = plan.objectiveOf(plan.highestCost() + 1); // or prices could be higher than any cost
        Mixture mixture = cheapestMixture(std::min(best + reached, dearest));
        // The bound is a whole number. If the mixture lies less than 1 above it, no further prices
        // can raise it.
        isBest = mixture.objective - static_cast<double>(reached) < static_cast<double>(proven + 1);
        if (isBest) break;
        prices = mixture.prices;
        SmallPlan withPrices = plan.priced(prices);
        isBest = withPrices.highestCost() > tooHigh;
        if (isBest) break;
        priced = std::make_unique<Variant>(std::move(withPrices));
        // The priced plan is ready by now, so that the next call goes on with it if the mixture is
        // no solution after all.
        if (!isWhole(mixture)) continue;
        found = valuesOf(mixture);
        return true;
    }
    return false;
}

bool StockPrices::findAtSteps(Core& core, Value best, long& work) {
    const long before = work;
    const bool isFound = withoutSlack->find(core, best + reached, work);
    // What this search used is also charged to its own limit. It is given up when that is spent or
    // nothing better is left at steps.
    left -= before - work;
    if (!isFound && (left <= 0 || withoutSlack->isDone(best + reached))) withoutSlack.reset();
    return isFound;
}

// The cheapest schedule with these prices is a bound, and joins the others.
void StockPrices::findPriced(Core& core, Value best, long& work) {
    // A schedule found here is only the cheapest so far. It says nothing about a bound until the
    // search is done, so the loop in `improve` comes back with what work is left.
    if (priced->find(core, best + reached, work) || !priced->isDone(best + reached)) return;
    const auto& [own, rounds, cheapest, starts, ways] = *priced;
    proven = std::max(proven, own.objectiveOf(priced->most(best + reached) + 1) - reached);
    if (proven >= best) return;
    std::vector<double> lacks = lacksOf(starts, ways);
    // The schedule is kept with its objective without prices, as the prices change. If it takes
    // 1.25 of a ration with a price of 40, it lacks 0.25 and paid 10, which is taken off again.
    const double paid = std::inner_product(prices.begin(), prices.end(), lacks.begin(), 0.0);
    const double objective = std::round(static_cast<double>(own.objectiveOf(cheapest)) - paid);
    schedules.push_back({starts, ways, objective, std::move(lacks)});
    priced.reset();
}

bool StockPrices::Variant::find(Core& core, Value best, long& work) {
    if (!rounds.find(core, most(best), plan.costOf(best), work)) return false;
    cheapest = rounds.cost();
    starts = rounds.starts();
    ways = rounds.ways();
    return true;
}

// ---- schedules

bool StockPrices::add(const std::vector<int>& starts, const std::vector<int>& ways, Value cost) {
    std::vector<double> lacks = lacksOf(starts, ways);
    if (std::all_of(lacks.begin(), lacks.end(), [](double lack) { return lack < rounding; })) return false;
    schedules.push_back({starts, ways, static_cast<double>(plan.objectiveOf(cost)), std::move(lacks)});
    return true;
}

std::vector<double> StockPrices::lacksOf(const std::vector<int>& starts, const std::vector<int>& ways) const {
    std::vector<double> lacks;
    for (const Ration& ration : plan.rations) {
        // From -1 for all that there is: parts of 0.5, 0.4 and 0.3 give 0.2, which is too much,
        // while 0.5 and 0.3 give -0.2, which is left over.
        double sum = -1;
        for (int i = 0; i < plan.size(); ++i)
            sum += ration.partTakenBy(i, starts[i], plan.tasks[i].ways[ways[i]].duration);
        lacks.push_back(sum);
    }
    return lacks;
}

// ---- mixtures

// The simplex method. The columns are shares: of each schedule, of none at all, which costs `most`, and what is left of
// each ration. The rows say that no ration is exceeded, and that the shares are 1 together; the last one, what a share
// more of each column costs.
StockPrices::Mixture StockPrices::cheapestMixture(Value most) const {
    constexpr int mostSteps = 1000;
    const std::size_t rations = plan.rations.size(), none = schedules.size(), left = none + 1, sum = left + rations;
    // The last entry of a row is its right side. For rations it is 0, as the lacks already count
    // what there is.
    std::vector<std::vector<double>> rows(rations + 2, std::vector<double>(sum + 1));
    // It begins with `none` at a share of 1 and nothing taken, which is allowed whatever the
    // schedules are. Without schedules it stays so, and the prices are 0.
    std::vector<std::size_t> own(rations + 1, none); // column of each row
    for (std::size_t i = 0; i < rations; ++i) {
        for (std::size_t k = 0; k < schedules.size(); ++k) rows[i][k] = schedules[k].lacks[i];
        rows[i][left + i] = 1;
        own[i] = left + i;
    }
    std::fill(rows[rations].begin(), rows[rations].begin() + static_cast<std::ptrdiff_t>(left), 1);
    rows[rations][sum] = 1;
    std::vector<double>& costs = rows.back();
    for (std::size_t k = 0; k < schedules.size(); ++k) costs[k] = schedules[k].objective - static_cast<double>(most);
    for (int step = 0; step < mostSteps; ++step) {
        const auto isCheaper = [](double cost) { return cost < -rounding; };
        // The first column that saves something, not the best one, and among equal rows the one
        // whose own column comes first (Bland's rule). With right sides of 0 many steps change
        // nothing, and other choices could go round in a circle.
        const std::size_t next = std::find_if(costs.begin(), costs.end() - 1, isCheaper) - costs.begin();
        if (next == sum) break;
        std::size_t leaving = rows.size();
        for (std::size_t i = 0; i < own.size(); ++i) {
            if (rows[i][next] < rounding) continue;
            const auto room = [&](std::size_t row) { return std::pair(rows[row][sum] / rows[row][next], own[row]); };
            if (leaving == rows.size() || room(i) < room(leaving)) leaving = i;
        }
        if (leaving == rows.size()) break;
        own[leaving] = next;
        // Copied, as dividing the row changes this entry, too. The row of costs is treated like
        // the others below.
        const double factor = rows[leaving][next];
        for (double& entry : rows[leaving]) entry /= factor;
        for (std::size_t i = 0; i < rows.size(); ++i) {
            const double times = rows[i][next];
            for (std::size_t k = 0; i != leaving && times != 0 && k <= sum; ++k) rows[i][k] -= times * rows[leaving][k];
        }
    }
    // The right side of the costs has grown by what was saved: with `most` 100 and a schedule for
    // 80 that lacks nothing, it is 20, and the objective is 80.
    Mixture mixture{static_cast<double>(most) - costs[sum], std::vector<double>(schedules.size()), {}};
    for (std::size_t i = 0; i < own.size(); ++i)
        if (own[i] < none) mixture.shares[own[i]] = rows[i][sum];
    // What it would cost to leave some of a ration unused is its price. Rounding may have put it a
    // little below 0.
    for (std::size_t i = 0; i < rations; ++i) mixture.prices.push_back(std::max(costs[left + i], 0.0));
    return mixture;
}

bool StockPrices::isWhole(const Mixture& mixture) {
    return std::accumulate(mixture.shares.begin(), mixture.shares.end(), 0.0) > 1 - rounding;
}

// Times between those of the schedules, and who does it in the one with the largest share.
StockPrices::Values StockPrices::valuesOf(const Mixture& mixture) const {
    // With shares of 0.75 and 0.25, a task that starts at 100 and at 140 gets 110.
    std::vector<double> times(plan.size());
    for (std::size_t k = 0; k < schedules.size(); ++k)
        for (int i = 0; i < plan.size(); ++i)
            times[i] += mixture.shares[k] * static_cast<double>(plan.timeAt(schedules[k].starts[i]));
    const auto largest = std::max_element(mixture.shares.begin(), mixture.shares.end()) - mixture.shares.begin();
    std::vector<Value> starts;
    for (const double time : times) starts.push_back(std::llround(time));
    return plan.valuesAt(starts, schedules[largest].ways);
}

} // namespace interval
