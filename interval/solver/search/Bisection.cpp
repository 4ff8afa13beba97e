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
    if (chosen.empty())
        for (const Given& given : root) asked.push_back(given.variable);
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
            problem.store();
            problem.read(box);
            open.push_back({box, ~half});
        }
    }
    next = -1;
    upperFirst = false;
    if (half.exists())
        for (Given& given : box) {
            if (given.variable != variableOf(half.side)) continue;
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
    const bool solved =
        core.resting() && std::all_of(asked.begin(), asked.end(), [&](Variable x) { return exact(core, x); });
    if (!solved) return bisect_choice;
    leaveBranch = true;
    return bisect_solution;
}

Literal Bisection::firstHalf(const Core& core) const {
    Variable x = next >= 0 && !exact(core, next) ? next : -1;
    for (std::size_t i = 0; x < 0 && i < asked.size(); ++i)
        if (!exact(core, asked[i])) x = asked[i];
    if (x < 0) return noLiteral;
    const Value low = core.low(x), high = core.high(x);
    const Value middle = core.kind(x) == Kind::real ? middleCell(low, high) : low + (high - low) / 2;
    return upperFirst ? atLeast(x, middle + 1) : atMost(x, middle);
}

} // namespace interval
