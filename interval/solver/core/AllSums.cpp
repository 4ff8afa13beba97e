/*
 * Asks whether the orders and linear sums can hold together within the core's current bounds, each
 * row saying that its weighted parts are at most its limit. read collects the rows into one system
 * and, where work rows exist, into a second, larger one. hold checks these in turn, then adds the
 * rows that apply at present, and keeps the solution. Separately, knownSumsOf finds the sums that
 * unconditional rows fix to one value.
 */
#include "interval/solver/core/AllSums.h"
#include "interval/solver/core/LinearQuestion.h"
#include "interval/solver/core/Sum.h"
#include <algorithm>

namespace interval {

namespace {

// What sums weigh, and with each variable those that always lie at the same distance: the start for the finish.
std::vector<Summand> weightsOf(const Inequality& sum, const std::vector<Inequality>& orders) {
    std::vector<Summand> weights = sum.parts;
    for (const Summand& part : sum.parts)
        for (const Inequality& order : orders) {
            // A factor of 0 means that the order is not about this variable. Orders with
            // conditions do not hold everywhere, so they fix no distance.
            const Value factor = order.factorOf(part.variable);
            if (factor == 0 || !order.conditions.empty()) continue;
            // The comparison serves as an index: if part 0 is this variable, it picks part 1, and
            // otherwise part 0.
            const Variable other = order.parts[order.parts[0].variable == part.variable].variable;
            // Two opposite rows fix a distance: f - s <= 5 and s - f <= -5 together say f - s = 5.
            const auto isReverse = [&](const Inequality& back) {
                return back.conditions.empty() && back.limit == -order.limit &&
                       back.factorOf(part.variable) == -factor && back.factorOf(other) == factor;
            };
            const auto isOther = [&](const Summand& weight) { return weight.variable == other; };
            // The other variable gets the same factor, and is added once even if several orders
            // lead to it.
            if (std::any_of(orders.begin(), orders.end(), isReverse) &&
                std::none_of(weights.begin(), weights.end(), isOther))
                weights.push_back({part.factor, other});
        }
    return weights;
}

// For all sums that weigh several variables: costs that grow the later something is done.
std::vector<Inequality> workOf(const Core& core, const std::vector<Inequality>& rows, std::size_t firstSum) {
    constexpr std::size_t fewest = 3;
    // Relies on the layout that read makes: orders first, and sums from firstSum on.
    const std::vector<Inequality> orders(rows.begin(), rows.begin() + static_cast<std::ptrdiff_t>(firstSum));
    std::vector<Inequality> work;
    for (std::size_t i = firstSum; i < rows.size(); ++i) {
        // Sums of up to three parts are passed over; four is the least that gets work rows.
        if (rows[i].parts.size() <= fewest) continue;
        const std::vector<Summand> weights = weightsOf(rows[i], orders);
        for (const auto& statement : core.statements()) statement->addWork(core, weights, work);
    }
    return work;
}

} // namespace

std::vector<Inequality> ordersOf(const Core& core) {
    std::vector<Inequality> rows;
    for (std::size_t i = 0; i < core.precedences().size(); i += 2) { // each stands there for both directions
        const auto& [from, to, lag, condition] = core.precedences()[i];
        if (core.kind(variableOf(from)) != Kind::real)
            rows.push_back(inOrder(from, lag, to, condition.exists() ? Literals{condition} : Literals{}));
    }
    for (const auto& statement : core.statements()) statement->addOrders(rows);
    return rows;
}

std::vector<Inequality> sumsOf(const Core& core) {
    std::vector<Inequality> rows;
    for (const auto& statement : core.statements())
        if (const auto* sum = dynamic_cast<const Sum*>(statement.get())) rows.push_back(sum->inequality());
    return rows;
}

std::map<Weighted, Value> knownSumsOf(const Core& core) {
    struct Span {
        Value low = -valueLimit, high = valueLimit;
    };
    // Opposite rows must meet under one key, so parts are sorted by variable and the first factor
    // is made positive. x - y <= 5 sets high to 5; y - x <= -5 is turned into x - y >= 5 and sets
    // low to 5, so the sum is known to be 5.
    std::map<Weighted, Span> spans;
    const auto add = [&](const Inequality& row) {
        Weighted parts;
        for (const auto& [factor, x] : row.parts) parts.push_back({x, factor});
        std::sort(parts.begin(), parts.end());
        const auto limit = static_cast<Value>(row.limit);
        // Needs a row with at least one part.
        const bool isNegative = parts[0].second < 0;
        if (isNegative)
            for (auto& [x, factor] : parts) factor = -factor;
        auto& [low, high] = spans[parts];
        if (isNegative)
            low = std::max(low, -limit);
        else
            high = std::min(high, limit);
    };
    // Goes through both directions, unlike ordersOf, because a single one gives just one end of
    // the span. Repeated rows do no harm to a maximum or minimum.
    for (const auto& [from, to, lag, condition] : core.precedences())
        if (!condition.exists()) add(inOrder(from, lag, to, {}));
    for (const Inequality& row : sumsOf(core))
        if (row.conditions.empty()) add(row);
    std::map<Weighted, Value> known;
    for (const auto& [parts, span] : spans)
        if (span.low == span.high) known[parts] = span.low;
    return known;
}

// False means that the rows contradict each other within the bounds. True may also mean that the
// check was left out: during a pause, with more than 1000 rules, or where there are just orders.
// creeping overrides the first and the last of these.
bool AllSums::hold(Core& core, bool creeping) {
    constexpr int mostRules = 1000;
    constexpr long longestPause = 64;
    if (core.returns() < nextReturn && !creeping) return true;
    const int rulesNow = static_cast<int>(core.precedences().size() + core.statements().size()) + core.orderCount();
    if (rulesNow > mostRules) return true;
    // The rows are read again when the number of rules changes, so a rule replaced by another
    // would go unnoticed.
    if (!system || rules != rulesNow) {
        read(core);
        rules = rulesNow;
    }
    // These rows depend on the current state and are gathered anew for each check.
    std::vector<Inequality> present;
    for (const auto& statement : core.statements()) statement->addPresentRows(core, present);
    if (areOrders && present.empty() && !creeping) return true;
    // The larger system is tried only after the smaller one has found no contradiction.
    bool possible = system->check(core) && (!withWork || withWork->check(core));
    solution = possible ? system->solution() : decltype(solution){};
    if (possible && !present.empty()) possible = holdAtPresent(core, std::move(present));
    // Each success lengthens the pause: 1, 3, 7, 15, 31, 63, then 64. A contradiction sets it back
    // to 0, so the next call checks again.
    pause = possible ? std::min(2 * pause + 1, longestPause) : 0;
    nextReturn = core.returns() + pause;
    return possible;
}

bool AllSums::holdAtPresent(Core& core, std::vector<Inequality> present) {
    const auto isTrue = [&core](Literal l) { return core.isTrue(l); };
    // Of the conditional rows, those whose conditions are all true now take part; rows without
    // conditions pass as well.
    std::copy_if(rows.begin(), rows.end(), std::back_inserter(present), [&](const Inequality& row) {
        return std::all_of(row.conditions.begin(), row.conditions.end(), isTrue);
    });
    LinearQuestion all(present);
    const bool possible = all.check(core);
    // Replaces the solution that hold took from the system, as this one also respects the present
    // rows.
    solution = all.solution();
    // The question ends with this call, so its work is added to the running total here.
    earlierWork += all.work();
    return possible;
}

void AllSums::read(const Core& core) {
    // Comes first, before the old systems are replaced below.
    earlierWork = work();
    rows = ordersOf(core);
    const std::size_t orders = rows.size();
    std::vector<Inequality> others = sumsOf(core);
    std::move(others.begin(), others.end(), std::back_inserter(rows));
    // True if there was no sum to add; hold then has little to do unless rows are present.
    areOrders = rows.size() == orders;
    system = std::make_unique<LinearSystem>(rows);
    std::vector<Inequality> work = workOf(core, rows, orders);
    // An empty pointer tells hold that there is no second system, so an old one must not survive.
    withWork.reset();
    if (!work.empty()) {
        work.insert(work.end(), rows.begin(), rows.end());
        withWork = std::make_unique<LinearSystem>(work);
    }
}

} // namespace interval
