/*
 * Fits the core to the box of values read from the table, runs the rules on it and writes the
 * narrowed bounds back. `narrow` keeps the levels of the core that the box still allows, so a
 * further run builds on earlier ones. A contradiction shows in `contradicted`, not in what `run`
 * returns, and leaves the table as it was.
 */
#include "interval/solver/core/reals.h"
#include "interval/solver/search/Method.h"
#include <algorithm>

namespace interval {

bool Method::narrow(Core& core, const std::vector<Given>& box) {
    constexpr int patience = 10; // runs while bounds creep
    if (!core.consistent() || std::any_of(box.begin(), box.end(), [](const Given& g) { return g.low > g.high; }))
        return false;
    core.enter(nullptr);
    // What holds around the box holds in it: only levels that are narrower somewhere have to go.
    const auto narrower = [&core](const Given& g) {
        return core.low(g.variable) > g.low || core.high(g.variable) < g.high;
    };
    while (core.level() > 0 && std::any_of(box.begin(), box.end(), narrower)) core.backTo(core.level() - 1);

    Literals bounds;
    for (const Given& g : box) {
        if (g.low > core.low(g.variable)) bounds.push_back(atLeast(g.variable, g.low));
        if (g.high < core.high(g.variable)) bounds.push_back(atMost(g.variable, g.high));
    }
    // Taken before the box is assumed: after a contradiction the core ends no higher than here.
    // With nothing assumed it goes one lower, from 3 to 2, say, while 0 stays 0.
    const int level = core.level();
    bool possible = bounds.empty() || core.assume(bounds);
    const auto isPoint = [&] { // then somebody wants to know whether it is a solution
        const auto isKnown = [&](const Given& g) {
            return core.fixed(g.variable) || core.kind(g.variable) == Kind::real;
        };
        return std::all_of(box.begin(), box.end(), isKnown);
    };
    // The rules run at least once, even for an empty box. Creeping bounds end this after ten runs,
    // but a point goes on until the core rests or is stopped.
    for (int i = 0; possible && (i == 0 || (!core.resting() && !core.stopping() && (i < patience || isPoint()))); ++i)
        possible = core.propagate();
    // An earlier run may have stopped too soon to see the contradiction: then its level goes, too.
    if (!possible) core.backTo(std::clamp(core.level() - 1, 0, level));
    if (core.level() == 0) core.settleRoot();
    return possible;
}

int Propagation::init() {
    contradicted = false;
    Problem* problem = findProblem(model);
    return problem && problem->core() ? 0 : 1;
}

int Propagation::run() {
    const boxarith::NearestRounding rounding;
    Problem* problem = findProblem(model);
    Core* core = problem ? problem->core() : nullptr;
    if (!core) return 1;
    core->resume();
    std::vector<Given> box;
    problem->read(box);
    contradicted = !narrow(*core, box);
    hasSettled = core->resting();
    if (!contradicted) problem->store();
    return 0;
}

void Propagation::restart() {
    Problem* problem = findProblem(model);
    Core* core = problem ? problem->core() : nullptr;
    if (!core) return;
    std::vector<Given> box;
    problem->read(box);
    std::erase_if(box, [](const Given& given) { return !given.written; });
    if (std::any_of(box.begin(), box.end(), [](const Given& g) { return g.low > g.high; })) return; // `run` will tell
    Literals written;
    for (const Given& given : box) {
        written.push_back(atLeast(given.variable, given.low));
        written.push_back(atMost(given.variable, given.high));
    }
    core->enter(nullptr);
    // Levels only narrow: without going back to the root first, `store` would write bounds that
    // earlier runs derived.
    core->backTo(0);
    if (core->assume(written)) problem->store();
    core->backTo(0);
}

} // namespace interval
