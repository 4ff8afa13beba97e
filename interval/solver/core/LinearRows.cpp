/*
 * Merges rows over the same variables into sums with a lower and an upper limit, and turns the
 * answer of a simplex about them into a conflict for the core. The order in check() matters:
 * readLimits() picks the limits that hold now, ask() of the derived class fills `proof`, and
 * reason() reads both. A proof of impossibility gives each quantity, variables first and then
 * sums, a whole factor such that the weighted total is zero by definition. If the limits force
 * that total above zero, they can't hold together.
 */
#include "interval/solver/core/LinearRows.h"
#include <algorithm>
#include <map>

namespace interval {

// Sums that only differ in their limit, or in all signs, are one.
LinearRows::LinearRows(const std::vector<Inequality>& rows) {
    constexpr std::size_t largest = 200, mostWork = largest * largest / 2; // a step of a question costs that much
    std::map<std::vector<Value>, std::size_t> known;
    std::map<Variable, int> places;
    for (Inequality row : rows) {
        const auto isLarge = [](const Summand& part) { return std::abs(part.factor) > Simplex::largestFactor; };
        if (row.parts.empty() || std::any_of(row.parts.begin(), row.parts.end(), isLarge)) continue;
        // The limit has 128 bits; past this check it fits a Value, also with its sign turned.
        if (row.limit > valueLimit || row.limit < -valueLimit) continue;
        const auto byVariable = [](const Summand& a, const Summand& b) { return a.variable < b.variable; };
        std::sort(row.parts.begin(), row.parts.end(), byVariable);
        // The first factor is made positive, so x - y <= 3 and y - x <= -1 share a key: the second
        // becomes x - y >= 1, a lower limit.
        const Value sign = row.parts[0].factor < 0 ? -1 : 1;
        std::vector<Value> key;
        for (Summand& part : row.parts) {
            part.factor *= sign;
            key.insert(key.end(), {part.factor, part.variable});
        }
        const auto [place, isNew] = known.try_emplace(std::move(key), sums.size());
        if (isNew) {
            for (Summand& part : row.parts) {
                const auto [variable, isFirst] = places.try_emplace(part.variable, static_cast<int>(variables.size()));
                if (isFirst) variables.push_back(part.variable);
                part.variable = variable->second;
            }
            parts.push_back(std::move(row.parts));
            sums.emplace_back();
        }
        Sum& sum = sums[place->second];
        (sign > 0 ? sum.highs : sum.lows).push_back({sign * static_cast<Value>(row.limit), std::move(row.conditions)});
    }
    limits.resize(variables.size() + sums.size());
    // 300 quantities with 100 sums cost 30000 and are given up; with 50 sums they cost 15000 and
    // are kept.
    if (limits.size() > largest && limits.size() * sums.size() > mostWork) clear();
}

void LinearRows::clear() {
    variables.clear();
    parts.clear();
    limits.clear();
    sums.clear();
}

// False: two limits of one sum leave nothing.
bool LinearRows::readLimits(const Core& core, Literals& because) {
    const auto holds = [&](const Limit& limit) {
        return std::all_of(limit.conditions.begin(), limit.conditions.end(), [&](Literal l) { return core.isTrue(l); });
    };
    for (std::size_t i = 0; i < variables.size(); ++i) limits[i] = {core.low(variables[i]), core.high(variables[i])};
    for (std::size_t i = 0; i < sums.size(); ++i) {
        Sum& sum = sums[i];
        sum.low = sum.high = nullptr;
        for (const Limit& limit : sum.lows)
            if ((!sum.low || limit.value > sum.low->value) && holds(limit)) sum.low = &limit;
        for (const Limit& limit : sum.highs)
            if ((!sum.high || limit.value < sum.high->value) && holds(limit)) sum.high = &limit;
        Simplex::Span& span = limits[variables.size() + i];
        span = {sum.low ? sum.low->value : -valueLimit, sum.high ? sum.high->value : valueLimit};
        // An absent limit is the widest value a limit may have, so a crossing means that both
        // pointers are set.
        if (span.low <= span.high) continue;
        because = sum.low->conditions;
        because.insert(because.end(), sum.high->conditions.begin(), sum.high->conditions.end());
        return false;
    }
    return true;
}

// Sums without a limit may go beyond all others.
bool LinearRows::isProof() const {
    for (std::size_t i = 0; i < sums.size(); ++i) {
        // Only the side that the sign picks must exist: a positive factor uses the lower limit, a
        // negative one the upper.
        const Value factor = proof[variables.size() + i];
        if ((factor > 0 && !sums[i].low) || (factor < 0 && !sums[i].high)) return false;
    }
    return spare() >= 0;
}

bool LinearRows::check(Core& core) {
    Literals because;
    Value further = 0;
    if (!readLimits(core, because)) return core.fail(because);
    const Simplex::Answer answer = ask();
    if (answer == Simplex::Answer::indivisible) return failIndivisible(core);
    // Unknown counts as no conflict, so true doesn't promise a solution.
    return answer != Simplex::Answer::impossible || core.fail(reason(core, -1, further));
}

// Always false.
bool LinearRows::failIndivisible(Core& core) const {
    Literals because;
    for (std::size_t i = 0; i < proof.size(); ++i) {
        if (proof[i] == 0) continue;
        if (i < variables.size()) {
            // There is no spare to share out here, so both sides go in unweakened, unless they are
            // no tighter than at the root.
            for (const Side side : {lowSide(variables[i]), highSide(variables[i])})
                if (core.bound(side) > core.rootBound(side)) because.push_back({side, core.bound(side)});
            continue;
        }
        const Sum& sum = sums[i - variables.size()];
        for (const Limit* limit : {sum.low, sum.high})
            because.insert(because.end(), limit->conditions.begin(), limit->conditions.end());
    }
    return core.fail(because);
}

// By how much the last proof is more than needed.
__int128 LinearRows::spare() const {
    // Starts at -1 because a whole total of 1 is enough to contradict zero. With x >= 5, y <= 2
    // and x - y <= 0, the factors 1, -1, -1 give 5 - 2 - 0 - 1 = 2.
    __int128 spare = -1;
    for (std::size_t i = 0; i < proof.size(); ++i)
        spare += __int128{proof[i]} * (proof[i] > 0 ? limits[i].low : limits[i].high);
    return spare;
}

// Of the last proof. What it has to spare weakens the bounds: first that of the variable left out, which may move
// so much further.
Literals LinearRows::reason(const Core& core, int skipped, Value& further) const {
    __int128 spare = this->spare();
    Literals because;
    for (std::size_t i = 0; i < sums.size(); ++i) {
        const Value factor = proof[variables.size() + i];
        if (factor == 0) continue;
        // isProof() has made sure that this limit exists.
        const Literals& conditions = (factor > 0 ? sums[i].low : sums[i].high)->conditions;
        because.insert(because.end(), conditions.begin(), conditions.end());
    }
    // Lowering a bound by one costs |factor| of the spare, so 5 spare at factor 2 allow 2 and
    // leave 1. The spare must not be negative here.
    const auto weaken = [&spare](Value factor, Value most) {
        const Value fall = static_cast<Value>(std::min<__int128>(spare / std::abs(factor), most));
        spare -= __int128{fall} * std::abs(factor);
        return fall;
    };
    if (skipped >= 0 && proof[skipped] != 0) further = weaken(proof[skipped], valueLimit);
    for (int i = 0; i < static_cast<int>(variables.size()); ++i) {
        if (proof[i] == 0 || i == skipped) continue;
        const Side side = proof[i] > 0 ? lowSide(variables[i]) : highSide(variables[i]);
        const Value bound = core.bound(side), root = core.rootBound(side);
        // Each variable takes what it can before the next one. In the example of spare(), with x
        // at 0 in the root, x >= 5 weakens to x >= 3 and nothing is left for y <= 2.
        const Value fall = weaken(proof[i], bound - root);
        if (bound - fall > root) because.push_back({side, bound - fall});
    }
    return because;
}

} // namespace interval
