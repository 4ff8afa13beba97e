/*
 * Keeps one whole-number simplex for the life of the object and asks it about changing limits.
 * raise() and improved() both fix one variable at a value, ask, and use what the proof has to
 * spare to skip further values that it refutes as well. Both need readLimits() first, which also
 * settles the limits of the sums.
 */
#include "interval/solver/core/LinearSystem.h"
#include <algorithm>

namespace interval {

LinearSystem::LinearSystem(const std::vector<Inequality>& rows)
    : LinearRows(rows), simplex(static_cast<int>(variables.size()), parts) {}

Simplex::Answer LinearSystem::ask() {
    using Answer = Simplex::Answer;
    if (variables.empty()) return Answer::unknown;
    const Answer answer = simplex.ask(limits);
    // Once cleared, the object answers unknown to each later question.
    if (answer == Answer::unknown) clear(); // the numbers grew too large
    if (answer == Answer::unknown || answer == Answer::possible) return answer;
    proof = simplex.proof();
    return answer == Answer::indivisible || isProof() ? answer : Answer::unknown;
}

std::vector<std::pair<Variable, Value>> LinearSystem::solution() const {
    std::vector<std::pair<Variable, Value>> values;
    const std::vector<Value> point = simplex.point();
    for (std::size_t i = 0; !point.empty() && i < variables.size(); ++i) values.emplace_back(variables[i], point[i]);
    return values;
}

bool LinearSystem::raise(Core& core, Side side) {
    constexpr int mostSteps = 20;
    const auto place = std::find(variables.begin(), variables.end(), variableOf(side)) - variables.begin();
    Literals because;
    if (place == static_cast<std::ptrdiff_t>(variables.size())) return true;
    if (!readLimits(core, because)) return core.fail(because);
    for (int step = 0; step < mostSteps; ++step) { // could it stay where it is?
        const Value now = core.bound(side);
        // The bound of a high side is the negated upper bound, hence -now.
        limits[place] = side & 1 ? Simplex::Span{-now, -now} : Simplex::Span{now, now};
        if (ask() != Simplex::Answer::impossible) return true;
        Value further = 0;
        because = reason(core, static_cast<int>(place), further);
        const Value factor = proof[place];
        // A low side can only rise if the proof leans on x <= now, which takes a negative factor;
        // for a high side the signs turn. Otherwise the bounds as they are already contradict each
        // other.
        if (side & 1 ? factor <= 0 : factor >= 0) { // that it doesn't move isn't even needed
            if (factor != 0) because.push_back({side, now - further});
            return core.fail(because);
        }
        // With x at 3, y >= 5 and y <= x, the total is 5 - 3 = 2, so 1 is spare and x rises to 3 +
        // 1 + 1 = 5 at once.
        if (!core.set({side, now + further + 1}, because)) return false;
    }
    return true;
}

std::vector<std::pair<Variable, Value>> LinearSystem::improved(const Core& core, Variable objective) {
    constexpr int mostSteps = 50;
    const auto place = std::find(variables.begin(), variables.end(), objective) - variables.begin();
    Literals because;
    if (place == static_cast<std::ptrdiff_t>(variables.size()) || !readLimits(core, because)) return {};
    // Bounds set since the root are dropped, while the sums keep the limits whose conditions hold
    // now.
    for (std::size_t i = 0; i < variables.size(); ++i)
        limits[i] = {core.rootBound(lowSide(variables[i])), -core.rootBound(highSide(variables[i]))};
    Value lowest = limits[place].low;
    for (int step = 0; step < mostSteps && lowest < core.low(objective); ++step) {
        limits[place] = {lowest, lowest};
        const Simplex::Answer answer = ask();
        if (answer == Simplex::Answer::possible) return solution();
        if (answer != Simplex::Answer::impossible) return {};
        const Value factor = proof[place];
        // Without a negative factor the refutation doesn't rest on the objective being so low, so
        // raising it can't help.
        if (factor >= 0) return {};
        // With 5 spare and factor -2, the next two values are refuted too: 4 goes to 7.
        lowest += static_cast<Value>(std::min<__int128>(spare() / -factor, valueLimit)) + 1;
    }
    return {};
}

} // namespace interval
