/*
 * Asks a floating-point simplex whether the rows can hold together, and takes its no only once a
 * whole-number proof passes isProof(). The sums are moved into that simplex, so an object is good
 * for one question.
 */
#include "interval/solver/core/LinearQuestion.h"
#include "interval/solver/core/RoundedSimplex.h"
#include <cmath>

namespace interval {

Simplex::Answer LinearQuestion::ask() {
    std::vector<RoundedSimplex::Span> spans;
    for (const auto& [low, high] : limits) spans.push_back({RoundedSimplex::endAt(low), RoundedSimplex::endAt(high)});
    RoundedSimplex simplex(static_cast<int>(variables.size()), std::move(parts));
    const bool isPossible = simplex.ask(std::move(spans));
    steps = simplex.work();
    if (isPossible) {
        point = simplex.point();
        return Simplex::Answer::possible;
    }
    constexpr int few = 20, more = 40, many = 56;
    // The proof's factors are rounded to so many binary places. Where few lose the contradiction,
    // more may keep it.
    for (const int places : {few, more, many}) {
        proof = simplex.proof(places);
        if (isProof()) return Simplex::Answer::impossible;
    }
    return Simplex::Answer::unknown;
}

std::vector<std::pair<Variable, Value>> LinearQuestion::solution() const {
    constexpr double close = 1e-6; // to a whole number: there
    if (point.empty()) return {};
    std::vector<std::pair<Variable, Value>> values;
    for (std::size_t i = 0; i < variables.size(); ++i) {
        values.emplace_back(variables[i], std::llround(point[i]));
        // One fraction is enough to drop all values: 2.5 makes the answer empty, while 2.9999999
        // counts as 3.
        if (std::fabs(point[i] - std::round(point[i])) > close) return {};
    }
    return values;
}

} // namespace interval
