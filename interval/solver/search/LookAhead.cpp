/*
 * Ranks orders by trial on the live core: both sides of each candidate are decided, propagated and
 * taken back in turn. Results are kept by depth, so a call needs fewer than `deepest` decisions.
 * Unless a side fails, the core ends at the level where it began.
 */
#include "interval/solver/search/LookAhead.h"
#include <algorithm>

namespace interval {

std::optional<Literal> LookAhead::choose(std::span<const Literal> decisions, long conflictNumber) {
    constexpr std::size_t candidateCount = 10;
    constexpr long lasts = 30; // conflicts

    Place& place = places[decisions.size()];
    if (!std::equal(decisions.begin(), decisions.end(), place.decisions.begin(), place.decisions.end())) {
        place.decisions.assign(decisions.begin(), decisions.end());
        place.trials.clear();
    }
    std::erase_if(place.trials, [&](const Trial& trial) { return conflictNumber - trial.conflict >= lasts; });

    Literal best = noLiteral;
    double most = -1;
    activity.topOrders(candidateCount, candidates);
    for (Variable order : candidates) {
        auto trial = std::find_if(place.trials.begin(), place.trials.end(),
                                  [order](const Trial& trial) { return trial.order == order; });
        if (trial == place.trials.end()) {
            trial = place.trials.insert(trial, {order, conflictNumber, {}});
            if (!run(*trial)) {
                // Kept half filled, this entry would pass for a finished trial at the next call.
                place.trials.erase(trial);
                return {};
            }
        }
        const auto [ifFails, ifHolds] = trial->moves;
        // The product favours orders that move much on both sides: 12 and 12 give 144 and beat 3
        // and 40 with 120. Between equals the earlier candidate stays.
        const double worth = static_cast<double>(ifFails) * ifHolds;
        if (worth <= most) continue;
        most = worth;
        best = ifHolds > ifFails ? holds(order) : fails(order);
    }
    return best;
}

// False: one side can't be.
bool LookAhead::run(Trial& trial) {
    const int level = core.level(), before = core.position();
    for (bool side : {false, true}) {
        core.decide(side ? holds(trial.order) : fails(trial.order));
        if (!core.propagate()) return false;
        trial.moves[side] = core.position() - before;
        core.backTo(level);
    }
    return true;
}

} // namespace interval
