#include "interval/solver/core/Simplex.h"
#include <algorithm>
#include <numeric>
#include <utility>

namespace interval {

namespace {
constexpr int mostExchanges = 1000;
} // namespace

Simplex::Simplex(int variables, const std::vector<std::vector<Summand>>& sums) {
    const std::size_t count = variables + sums.size();
    values.resize(count);
    for (const std::vector<Summand>& sum : sums) {
        const int own = variables + static_cast<int>(equations.size());
        equations.push_back({std::vector<Value>(count), own, 1});
        equations.back().factors[own] = 1;
        for (const auto [factor, variable] : sum) {
            equations.back().factors[variable] = -factor;
            equations.back().size |= std::abs(factor);
        }
    }
}

// Of the own quantity, times its factor.
__int128 Simplex::valueOf(const Equation& equation) const {
    __int128 sum = 0;
    for (std::size_t i = 0; i < values.size(); ++i)
        if (equation.factors[i] != 0 && static_cast<int>(i) != equation.own)
            sum -= __int128{equation.factors[i]} * values[i];
    return sum;
}

Simplex::Answer Simplex::ask(const std::vector<Span>& limits) {
    for (std::size_t i = 0; i < values.size(); ++i) values[i] = std::clamp(values[i], limits[i].low, limits[i].high);
    for (int exchanges = 0; exchanges < mostExchanges; ++exchanges) {
        // The first one outside, and the first that helps: so it never runs in a circle.
        Equation* outside = nullptr;
        int direction = 0;
        for (Equation& equation : equations) {
            if (outside && equation.own > outside->own) continue;
            const __int128 value = valueOf(equation), factor = equation.factors[equation.own];
            const auto [low, high] = limits[equation.own];
            if (value >= factor * low && value <= factor * high) continue;
            outside = &equation;
            direction = value < factor * low ? 1 : -1;
        }
        steps += static_cast<long>(equations.size() * values.size());
        if (!outside) return settleFixed(limits);
        const int own = outside->own, entering = helper(*outside, values, limits, direction);
        if (entering < 0) {
            combination = outside->factors;
            if (direction < 0)
                for (Value& factor : combination) factor = -factor;
            return Answer::impossible;
        }
        if (!exchange(*outside, entering)) return Answer::unknown;
        values[own] = direction > 0 ? limits[own].low : limits[own].high;
    }
    return Answer::unknown;
}

std::vector<Value> Simplex::point() const {
    std::vector<Value> all = values;
    for (const Equation& equation : equations) {
        const __int128 value = valueOf(equation), factor = equation.factors[equation.own];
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
        values[equation.own] = limits[equation.own].low;
        if (!exchange(equation, static_cast<int>(open))) return Answer::unknown;
    }
    const auto divisible = [&](const Equation& equation) { return isDivisible(equation, limits); };
    return std::all_of(equations.begin(), equations.end(), divisible) ? Answer::possible : Answer::indivisible;
}

bool Simplex::isDivisible(const Equation& equation, const std::vector<Span>& limits) {
    const auto isFixed = [&](std::size_t i) { return limits[i].low == limits[i].high; };
    Value divisor = 0;
    for (std::size_t i = 0; i < values.size() && divisor != 1; ++i)
        if (equation.factors[i] != 0 && !isFixed(i)) divisor = std::gcd(divisor, equation.factors[i]);
    if (divisor < 2) return true;
    __int128 rest = 0;
    for (std::size_t i = 0; i < values.size(); ++i)
        if (isFixed(i)) rest += __int128{equation.factors[i]} * limits[i].low;
    if (rest % divisor == 0) return true;
    combination = equation.factors;
    for (Value& factor : combination)
        if (factor % divisor == 0) factor = 0;
    return false;
}

// Which other quantity can move so that the own one rises (or falls)?
int Simplex::helper(const Equation& equation, const std::vector<Value>& values, const std::vector<Span>& limits,
                    int direction) {
    for (std::size_t i = 0; i < values.size(); ++i) {
        const Value factor = equation.factors[i] * direction;
        if (factor == 0 || static_cast<int>(i) == equation.own) continue;
        if (factor > 0 ? values[i] > limits[i].low : values[i] < limits[i].high) return static_cast<int>(i);
    }
    return -1;
}

// The equation gets another own quantity, which leaves all others.
bool Simplex::exchange(Equation& equation, int entering) {
    constexpr Value small = Value{1} << 30; // products of two, and their sums, have 64 bits
    if (equation.factors[entering] < 0)
        for (Value& factor : equation.factors) factor = -factor;
    equation.own = entering;
    return std::all_of(equations.begin(), equations.end(), [&](Equation& other) {
        if (&other == &equation || other.factors[entering] == 0) return true;
        return equation.size < small && other.size < small ? eliminate<Value>(equation, entering, other)
                                                           : eliminate<__int128>(equation, entering, other);
    });
}

// False: the numbers grow too large.
template <class Number>
bool Simplex::eliminate(const Equation& equation, int quantity, Equation& other) {
    const Value common = std::gcd(equation.factors[quantity], other.factors[quantity]);
    const Number a = equation.factors[quantity] / common, b = other.factors[quantity] / common;
    std::vector<Number> sums(values.size());
    Number divisor = 0, size = 0;
    for (std::size_t i = 0; i < values.size(); ++i) {
        sums[i] = other.factors[i] * a - equation.factors[i] * b;
        size |= sums[i] < 0 ? -sums[i] : sums[i];
    }
    steps += static_cast<long>(values.size());
    for (std::size_t i = 0; i < values.size() && divisor != 1 && sums[other.own] != 1; ++i)
        for (Number rest = sums[i] < 0 ? -sums[i] : sums[i]; rest != 0;) {
            const Number next = divisor % rest;
            divisor = std::exchange(rest, next);
        }
    if (divisor > 1) size /= divisor;
    if (size > largestFactor) return false;
    for (std::size_t i = 0; i < values.size(); ++i)
        other.factors[i] = static_cast<Value>(divisor > 1 ? sums[i] / divisor : sums[i]);
    other.size = static_cast<Value>(size);
    return true;
}

} // namespace interval
