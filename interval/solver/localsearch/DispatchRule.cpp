/*
 * Lists all moments of a network so that each comes after those it is linked behind. A moment
 * arrives when its last open link closes: without a machine it goes on a common stack, otherwise
 * to its machine's ready list. The stack is emptied before a machine chooses, since finishing
 * those moments may bring more competitors. The links must form no circle, or its moments would
 * never arrive.
 */
#include "interval/solver/localsearch/DispatchRule.h"
#include <algorithm>

namespace interval {

DispatchRule::DispatchRule(const Network& network) : network(network) {}

std::vector<int> DispatchRule::order(int noise, Random& random) {
    begin();
    while (static_cast<int>(done.size()) < network.size()) {
        if (ready.empty()) {
            runNext(noise, random);
            continue;
        }
        const int moment = ready.back();
        ready.pop_back();
        finish(moment);
    }
    return std::move(done);
}

void DispatchRule::begin() {
    machines.assign(network.capacities.size(), {});
    start = network.release;
    open.resize(network.size());
    done.clear();
    for (int i = 0; i < network.size(); ++i) open[i] = static_cast<int>(network.before(i).size());
    for (int i = 0; i < network.size(); ++i)
        if (open[i] == 0) arrive(i);
}

DispatchRule::Machine* DispatchRule::machineOf(int moment) {
    const auto uses = network.uses(moment);
    return uses.empty() ? nullptr : &machines[uses[0].resource];
}

Value DispatchRule::endOn(const Machine& machine, int task) const {
    return std::max(start[task], machine.freeFrom) + network.uses(task)[0].duration;
}

void DispatchRule::arrive(int moment) {
    Machine* machine = machineOf(moment);
    if (!machine) return ready.push_back(moment);
    machine->ready.push_back(moment);
    // The start is final here, as no link is open any more, so this end changes only when the
    // machine runs something else.
    machine->firstEnd = std::min(machine->firstEnd, endOn(*machine, moment));
}

void DispatchRule::finish(int moment) {
    done.push_back(moment);
    for (const Network::Link& link : network.after(moment)) {
        start[link.moment] = std::max(start[link.moment], start[moment] + link.lag);
        if (--open[link.moment] == 0) arrive(link.moment);
    }
}

void DispatchRule::runNext(int noise, Random& random) {
    Machine& machine = *std::min_element(machines.begin(), machines.end(),
                                         [](const Machine& a, const Machine& b) { return a.firstEnd < b.firstEnd; });
    const int next = choose(machine, noise, random), task = machine.ready[next];
    machine.ready[next] = machine.ready.back();
    machine.ready.pop_back();
    machine.freeFrom = endOn(machine, task);
    start[task] = machine.freeFrom - network.uses(task)[0].duration;
    // freeFrom has moved, so the ends of all that wait are stale. A machine with nothing ready
    // keeps valueLimit and isn't picked while another has work.
    machine.firstEnd = valueLimit;
    for (int other : machine.ready) machine.firstEnd = std::min(machine.firstEnd, endOn(machine, other));
    finish(task);
}

// Its place among the ready ones.
int DispatchRule::choose(const Machine& machine, int noise, Random& random) const {
    int chosen = 0;
    double longest = -1;
    for (std::size_t i = 0; i < machine.ready.size(); ++i) {
        const int task = machine.ready[i];
        const bool competes = std::max(start[task], machine.freeFrom) < machine.firstEnd;
        // With a first end of 9, a task that can start at 8 competes, one at 9 doesn't. A task of
        // length 0 starts at its own end and would fail this test even when alone.
        if (!competes && network.uses(task)[0].duration > 0) continue;
        const double way = static_cast<double>(std::max<Value>(network.tails[task], 0));
        // Noise 20 and a draw of 50 make a way of 100 seem 110.
        const double seeming = way * (1 + noise * random.below(100) / 10000.0);
        if (seeming <= longest) continue;
        longest = seeming;
        chosen = static_cast<int>(i);
    }
    return chosen;
}

} // namespace interval
