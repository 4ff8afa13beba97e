/*
 * Looks for something better than `best` with one search after the other: the present one until
 * its bound reaches `best`, then one for each case that may still hold something better.
 */
#include "interval/solver/smallplans/StockCases.h"

namespace interval {

bool StockCases::improve(Core& core, Value best, long& work, std::vector<std::pair<Variable, Value>>& found) {
    while (present && proven < best && work > 0 && !core.stopped()) {
        if (present->improve(core, best, work, found)) return true;
        if (present->bound() < best) return false;
        if (!beginNext(core, best)) proven = best;
    }
    return false;
}

// False: nothing better is left.
bool StockCases::beginNext(Core& core, Value best) {
    for (; !left.empty(); left.pop_back()) {
        Literals own = within;
        own.insert(own.end(), left.back().begin(), left.back().end());
        const bool isPossible = core.assume(own) && core.propagate() && core.low(objective) < best;
        core.backTo(0);
        if (core.stopping()) return true;
        if (!isPossible) continue;
        // If the core was stopping, the case is still in `left` for the next call.
        left.pop_back();
        present = make(core, own, best);
        if (present) return true;
        // Where a case gets no search, one over all of `within` replaces those left.
        left.clear();
        present = make(core, within, best);
        return true;
    }
    return false;
}

} // namespace interval
