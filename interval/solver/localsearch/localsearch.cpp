/*
 * Picks the search for an objective: the one for small plans is asked first, then the model is
 * read as a network for one of two others.
 */
#include "interval/solver/localsearch/ProjectSearch.h"
#include "interval/solver/localsearch/ShopSearch.h"
#include "interval/solver/smallplans/SmallPlanSearch.h"

namespace interval {

std::unique_ptr<LocalSearch> makeLocalSearch(Core& core, Variable objective, const Literals& within, Value best) {
    if (auto search = SmallPlanSearch::make(core, objective, within, best)) return search;
    // Only the search for small plans is given these literals; the others aren't told of them.
    if (!within.empty()) return nullptr;
    std::optional<Network> network = Network::read(core, objective);
    if (!network || core.stopped()) return nullptr;
    if (ShopSearch::knows(*network)) return std::make_unique<ShopSearch>(std::move(*network));
    return std::make_unique<ProjectSearch>(std::move(*network));
}

} // namespace interval
