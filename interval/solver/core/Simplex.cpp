/*
 * Decides in whole numbers whether all quantities fit their limits, moving and exchanging them
 * until none is outside or one equation refutes it. `ask` clamps the values, lets `findOutside`
 * and `helper` choose, has `exchange` rewrite the equations, and may end with the test for
 * fractions in `settleFixed`. The steps rely on two rules: an own quantity has a factor above 0 in
 * its equation and 0 in the others, and `value` is minus the sum of the other terms. An own
 * quantity's entry in `values` may be out of date.
 */
#include "interval/solver/core/Simplex.h"
#include <algorithm>
#include <numeric>
#include <utility>

namespace interval {

namespace {
// Up to 300 exchanges a question takes the farthest quantity, then the first one, which can't
// circle; after 1000 it ends as "unknown".
constexpr int mostExchanges = 1000, hastyExchanges = 300;
} // namespace

Simplex::Simplex(int variables, const std::vector<std::vector<Summand>>& sums) {
    const std::size_t count = variables + sums.size();
    values.resize(count);
    for (const std::vector<Summand>& sum : sums) {
        const int own = variables + static_cast<int>(equations.size());
        // The sum moves to the other side: s = 2x + 3y becomes s - 2x - 3y = 0. As all values
        // start at 0, `value` 0 fits. A variable may stand only once in a sum, since a second
        // factor would replace the first.
        equations.push_back({std::vector<Value>(count), own, 1});
        equations.back().factors[own] = 1;
        for (const auto [factor, variable] : sum) {
            equations.back().factors[variable] = -factor;
            // Joined bits are never below the largest factor and stay under the same power of two:
            // 5 and 2 give 7.
            equations.back().size |= std::abs(factor);
        }
    }
}

// All but the own ones, which follow.
void Simplex::moveWithin(const std::vector<Span>& limits) {
    for (std::size_t i = 0; i < values.size(); ++i) {
        // Needs low <= high for each quantity, or the clamp is undefined.
        const Value value = std::clamp(values[i], limits[i].low, limits[i].high);
        if (value == values[i]) continue;
        // A term that grows lowers `value` by as much. The equation that owns this quantity is
        // passed over: its `value` doesn't depend on the entry.
        for (Equation& equation : equations)
            if (equation.own != static_cast<int>(i))
                equation.value -= __int128{equation.factors[i]} * (value - values[i]);
        values[i] = value;
    }
}

Simplex::Answer Simplex::ask(const std::vector<Span>& limits, bool whole) {
    moveWithin(limits);
    for (int exchanges = 0; exchanges < mostExchanges; ++exchanges) {
        Equation* outside = findOutside(limits, exchanges < hastyExchanges);
        if (!outside) return whole ? settleFixed(limits) : Answer::possible;
        const auto [low, high] = limits[outside->own];
        // `value` is the own quantity times its factor, so the limit is multiplied too; dividing
        // could round.
        const bool mustRise = outside->value < __int128{outside->factors[outside->own]} * low;
        const int entering = helper(*outside, limits, mustRise ? 1 : -1);
        if (entering < 0) {
            // No other term can get smaller, so the sum is above 0 everywhere within the limits.
            // With s - x - y = 0, x and y at most 3 and s at least 7, it is at least 7 - 3 - 3 =
            // 1. For a quantity that is too high the signs turn, so that it is again "more than
            // 0".
            combination = outside->factors;
            if (!mustRise)
                for (Value& factor : combination) factor = -factor;
            return Answer::impossible;
        }
        // The entering quantity takes up the whole difference and may land outside its own limits;
        // a later round then finds it.
        if (!exchange(*outside, entering, mustRise ? low : high)) return Answer::unknown;
    }
    return Answer::unknown;
}

// Its own quantity lies outside its limits. The farthest one soon leads to an answer; the first one, together with the
// first that helps, never runs in a circle.
Simplex::Equation* Simplex::findOutside(const std::vector<Span>& limits, bool farthest) {
    Equation* found = nullptr;
    double most = 0;
    for (Equation& equation : equations) {
        // The first one means the lowest quantity number, not the first equation.
        if (!farthest && found && equation.own > found->own) continue;
        const __int128 factor = equation.factors[equation.own];
        const auto [low, high] = limits[equation.own];
        const __int128 distance = std::max(factor * low - equation.value, equation.value - factor * high);
        if (distance <= 0) continue;
        // Distances are in multiples of each equation's factor and compare only after division.
        // Rounding affects the choice alone; whether one is outside was decided exactly.
        const double way = static_cast<double>(distance) / static_cast<double>(factor);
        if (farthest && way <= most) continue;
        most = way;
        found = &equation;
    }
    steps += static_cast<long>(equations.size());
    return found;
}

std::vector<Value> Simplex::point() const {
    std::vector<Value> all = values;
    for (const Equation& equation : equations) {
        const __int128 value = equation.value, factor = equation.factors[equation.own];
        // One own quantity with a fraction is enough to give no point at all.
        if (value % factor != 0) return {};
        all[equation.own] = static_cast<Value>(value / factor);
    }
    return all;
}

// Each fixed quantity leaves its equation to an open one. What then stands in an equation is all that there is to
// choose.
Simplex::Answer Simplex::settleFixed(const std::vector<Span>& limits) {
    const auto isFixed = [&](std::size_t i) { return limits[i].low == limits[i].high; };
    for (Equation& equation : equations) {
        if (!isFixed(equation.own)) continue;
        std::size_t open = 0;
        while (open < values.size() && (equation.factors[open] == 0 || isFixed(open))) ++open;
        if (open == values.size()) continue;
        // All are within their limits by now, so a fixed own quantity already stands at this
        // value: the exchange rewrites the equations but leaves the point where it is.
        if (!exchange(equation, static_cast<int>(open), limits[equation.own].low)) return Answer::unknown;
    }
    const auto divisible = [&](Equation& equation) { return isDivisible(equation, limits); };
    return std::all_of(equations.begin(), equations.end(), divisible) ? Answer::possible : Answer::indivisible;
}

bool Simplex::isDivisible(Equation& equation, const std::vector<Span>& limits) {
    const Value factor = equation.factors[equation.own];
    if (factor == 1 || equation.value % factor == 0) return true; // as it stands
    reduce(equation);
    const auto isFixed = [&](std::size_t i) { return limits[i].low == limits[i].high; };
    // The open terms add up to a multiple of their common divisor. A fixed own quantity starts it
    // at 0, because gcd(0, n) is n.
    Value divisor = isFixed(equation.own) ? 0 : equation.factors[equation.own];
    for (std::size_t i = 0; i < values.size() && divisor != 1; ++i)
        if (equation.factors[i] != 0 && !isFixed(i)) divisor = std::gcd(divisor, equation.factors[i]);
    // With divisor 1 nothing is refuted, which doesn't promise a whole point: `point` may still
    // come out empty.
    if (divisor < 2) return true;
    __int128 rest = 0;
    for (std::size_t i = 0; i < values.size(); ++i)
        if (isFixed(i)) rest += __int128{equation.factors[i]} * limits[i].low;
    // The fixed terms must cancel that multiple. In 2x + 4y - s = 0 with s fixed at 5, the rest -5
    // isn't divisible by 2, so no whole x and y will do.
    if (rest % divisor == 0) return true;
    combination = equation.factors;
    // Drops all open quantities, and those fixed ones that add only multiples of the divisor; in
    // the example just -1 for s remains.
    for (Value& factor : combination)
        if (factor % divisor == 0) factor = 0;
    return false;
}

// Which other quantity can move so that the own one rises (or falls)?
int Simplex::helper(const Equation& equation, const std::vector<Span>& limits, int direction) const {
    for (std::size_t i = 0; i < values.size(); ++i) {
        const Value factor = equation.factors[i] * direction;
        if (factor == 0 || static_cast<int>(i) == equation.own) continue;
        // The terms add up to 0, so the own quantity rises when a term with a positive factor
        // falls or one with a negative factor rises.
        if (factor > 0 ? values[i] > limits[i].low : values[i] < limits[i].high) return static_cast<int>(i);
    }
    return -1;
}

// The equation gets another own quantity, which leaves all others; the former one stands at the value given. False: the
// numbers grow too large.
bool Simplex::exchange(Equation& equation, int entering, Value leavesAt) {
    // Below 2^24 each product is under 2^48 and a difference of two under 2^49.
    constexpr Value small = Value{1} << 24; // products of two stay below largestFactor
    const Value entered = values[entering];
    reduce(equation);
    changeOwn(equation, entering, leavesAt);
    // Collected after `changeOwn`, once for all the eliminations that follow.
    present.clear();
    for (std::size_t i = 0; i < values.size(); ++i)
        if (equation.factors[i] != 0) present.push_back(static_cast<int>(i));
    for (Equation& other : equations) {
        if (&other == &equation || other.factors[entering] == 0) continue;
        if (equation.size < small && other.size < small)
            eliminate(equation, entered, other);
        else if (!eliminateLarge(equation, other))
            return false;
    }
    return true;
}

void Simplex::changeOwn(Equation& equation, int entering, Value leavesAt) {
    // Takes the entering term out of `value` and puts the leaving one in. For s - x - y = 0 at
    // zero, with s leaving at 5 and x entering: 0 + 0 - 5 = -5, and turning the signs gives x = 5.
    equation.value += __int128{equation.factors[entering]} * values[entering];
    equation.value -= __int128{equation.factors[equation.own]} * leavesAt;
    values[equation.own] = leavesAt;
    equation.own = entering;
    // Keeps the own factor above 0, on which the comparisons with limits depend.
    if (equation.factors[entering] > 0) return;
    for (Value& factor : equation.factors) factor = -factor;
    equation.value = -equation.value;
}

// What the equation owns, which stood at that value, leaves the other one: a * other - b * equation doesn't contain it.
void Simplex::eliminate(const Equation& equation, Value entered, Equation& other) {
    using Wrapping = unsigned __int128; // the difference fits, even where its parts don't
    constexpr Value roomy = Value{1} << 20;
    const Value factor = equation.factors[equation.own], otherFactor = other.factors[equation.own];
    const Value common = std::gcd(factor, otherFactor);
    const Value a = factor / common, b = otherFactor / common;
    // Without the entering term, which the subtraction cancels. It needs the value from before the
    // exchange, since `other.value` was computed with that.
    const __int128 rest = other.value + __int128{otherFactor} * entered;
    other.value = static_cast<__int128>(Wrapping(rest) * Wrapping(a) - Wrapping(equation.value) * Wrapping(b));
    // Otherwise only the factors in `present` change, and `size` just gains bits: it may be too
    // high, never too low.
    if (a != 1) {
        other.size = 0;
        for (Value& each : other.factors) other.size |= std::abs(each *= a);
        steps += static_cast<long>(values.size());
    }
    for (const int i : present) other.size |= std::abs(other.factors[i] -= equation.factors[i] * b);
    steps += static_cast<long>(present.size());
    if (other.size > roomy) reduce(other);
}

// The same with large factors. False: they grow too large.
bool Simplex::eliminateLarge(const Equation& equation, Equation& other) {
    const Value common = std::gcd(equation.factors[equation.own], other.factors[equation.own]);
    const __int128 a = equation.factors[equation.own] / common, b = other.factors[equation.own] / common;
    std::vector<__int128> sums(values.size());
    __int128 divisor = 0, size = 0;
    for (std::size_t i = 0; i < values.size(); ++i) {
        sums[i] = other.factors[i] * a - equation.factors[i] * b;
        size |= sums[i] < 0 ? -sums[i] : sums[i];
    }
    steps += static_cast<long>(values.size());
    // The divisor is 1 for certain once the own factor is 1, so the search is skipped; it then
    // stays 0, and nothing is divided.
    for (std::size_t i = 0; i < values.size() && divisor != 1 && sums[other.own] != 1; ++i)
        for (__int128 rest = sums[i] < 0 ? -sums[i] : sums[i]; rest != 0;) {
            const __int128 next = divisor % rest;
            divisor = std::exchange(rest, next);
        }
    if (divisor > 1) size /= divisor;
    if (size > largestFactor) return false;
    // Computed afresh from the new factors, as `values` already holds the leaving quantity's new
    // place.
    other.value = 0;
    for (std::size_t i = 0; i < values.size(); ++i) {
        other.factors[i] = static_cast<Value>(divisor > 1 ? sums[i] / divisor : sums[i]);
        if (static_cast<int>(i) != other.own) other.value -= __int128{other.factors[i]} * values[i];
    }
    other.size = static_cast<Value>(size);
    return true;
}

// Divides by what all factors have in common.
void Simplex::reduce(Equation& equation) {
    Value divisor = equation.factors[equation.own];
    for (std::size_t i = 0; i < values.size() && divisor != 1; ++i)
        if (equation.factors[i] != 0) divisor = std::gcd(divisor, equation.factors[i]);
    if (divisor == 1) return;
    equation.size = 0;
    for (Value& factor : equation.factors)
        if (factor != 0) equation.size |= std::abs(factor /= divisor);
    // Leaves no remainder, because `value` is a sum of factors times whole values.
    equation.value /= divisor;
}

} // namespace interval
