/*
 * Finds solutions by halving the domain of one variable after the other, depth first. init() reads
 * the root box and the asked variables, and run() repeats step() until there is a solution,
 * nothing is left or it is told to stop. A step narrows the box to one half and keeps the other on
 * the stack `open`; leaveBranch makes the next step take up the latest of those instead. It is set
 * by a contradiction and by a solution, so that calling run() again looks for the next one.
 */
#include "interval/solver/core/reals.h"
#include "interval/solver/search/Method.h"
#include <algorithm>

namespace interval {

void Bisection::setParameter(unsigned parameter, const void* value) {
    if (parameter == param_variable) chosen.push_back(*static_cast<const unsigned*>(value));
}

void Bisection::setAttribute(unsigned attribute, int value) {
    switch (attribute) {
    case attr_stepwise:
        stepwise = value != 0;
        break;
    case attr_next: {
        Problem* problem = findProblem(model);
        next = problem ? problem->variableOf(static_cast<unsigned>(value)) : -1;
        break;
    }
    case attr_order:
        upperFirst = value == 2;
        break;
    case attr_fail:
        leaveBranch = value != 0;
        break;
    }
}

int Bisection::init() {
    Problem* problem = findProblem(model);
    Core* core = problem ? problem->core() : nullptr;
    if (!core) return bisect_refused;
    root.clear();
    problem->read(root);
    asked.clear();
    for (unsigned handle : chosen)
        if (const Variable x = problem->variableOf(handle); x >= 0) asked.push_back(x);
    firstResult = 1;
    for (const Given& given : root) {
        // One past the highest variable of the box: if the last one given is 4, this becomes 5.
        firstResult = std::max(firstResult, given.variable + 1);
        if (chosen.empty()) asked.push_back(given.variable);
    }
    restart();
    return 0;
}

void Bisection::restart() {
    open.clear();
    leaveBranch = contradicted = false;
    next = -1;
    Problem* problem = findProblem(model);
    Core* core = problem ? problem->core() : nullptr;
    if (core && narrow(*core, root)) problem->store();
}

int Bisection::run() {
    const boxarith::NearestRounding rounding;
    Problem* problem = findProblem(model);
    Core* core = problem ? problem->core() : nullptr;
    if (!core) return bisect_finished;
    core->resume();
    int answer = bisect_choice;
    do answer = step(*problem, *core);
    while (answer == bisect_choice && !stepwise && !core->stopping());
    return answer;
}

int Bisection::step(Problem& problem, Core& core) {
    std::vector<Given> box;
    Literal half;
    if (std::exchange(leaveBranch, false)) {
        if (open.empty()) return bisect_finished;
        box = std::move(open.back().box);
        half = open.back().otherHalf;
        open.pop_back();
    } else {
        problem.read(box);
        if (narrow(core, box)) half = firstHalf(core);
        if (half.exists()) {
            // Stored and read again, so that the half left for later starts from the narrowed box
            // and has less to do.
            problem.store();
            problem.read(box);
            open.push_back({box, ~half});
        }
    }
    // Both are wishes for a single step; afterwards firstHalf chooses by its own order again.
    next = -1;
    upperFirst = false;
    if (half.exists())
        for (Given& given : box) {
            if (given.variable != variableOf(half.side)) continue;
            // Odd sides are upper bounds in negated form: a bound of -7 means at most 7.
            if (half.side & 1)
                given.high = std::min(given.high, -half.bound);
            else
                given.low = std::max(given.low, half.bound);
        }
    contradicted = !narrow(core, box);
    if (contradicted) {
        leaveBranch = true;
        return bisect_choice;
    }
    problem.store();
    // Exact values are no solution yet while the core still has something to propagate.
    if (!core.resting() || !std::all_of(asked.begin(), asked.end(), [&](Variable x) { return exact(core, x); }))
        return bisect_choice;
    if (chosen.empty() && !resultsKnown(core, firstResult, accuracy())) {
        // All asked variables are exact, but a result is still open: go on as long as something
        // can be halved.
        if (firstHalf(core).exists()) return bisect_choice;
        contradicted = leaveBranch = true; // a term has no value here
        return bisect_choice;
    }
    leaveBranch = true;
    return bisect_solution;
}

// Whole numbers in their order, then the widest of the reals: halving one down to a point would take all others slice
// by slice.
Literal Bisection::firstHalf(const Core& core) const {
    const auto width = [&core](Variable x) { return cellHigh(core.high(x)) - cellLow(core.low(x)); };
    Variable x = next >= 0 && !exact(core, next) ? next : -1;
    for (std::size_t i = 0; x < 0 && i < asked.size(); ++i)
        if (core.kind(asked[i]) != Kind::real && !exact(core, asked[i])) x = asked[i];
    if (x < 0)
        for (Variable real : asked)
            if (!exact(core, real) && (x < 0 || width(real) > width(x))) x = real;
    // Here a real counts as divisible if a cell lies strictly between its bounds, even though it
    // is exact by the accuracy asked for.
    if (x < 0 && chosen.empty() && !resultsKnown(core, firstResult, accuracy())) // exact arguments leave a result open
        for (Variable real : asked)
            if (core.low(real) + 1 < core.high(real) && core.mentioned(real) && (x < 0 || width(real) > width(x)))
                x = real;
    if (x < 0) return noLiteral;
    const Value low = core.low(x), high = core.high(x);
    if (core.kind(x) != Kind::real) {
        // For 0..5 the middle is 2, and the halves are 0..2 and 3..5: none is empty, and no value
        // is in both.
        const Value middle = low + (high - low) / 2;
        return upperFirst ? atLeast(x, middle + 1) : atMost(x, middle);
    }
    const Value middle = middleCell(low, high);
    return upperFirst || isInfinite(low) ? atLeast(x, middle + 1) : atMost(x, middle);
}

} // namespace interval
