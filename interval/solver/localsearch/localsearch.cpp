#include "interval/solver/localsearch/ProjectSearch.h"
#include "interval/solver/localsearch/ShopSearch.h"
#include "interval/solver/smallplans/SmallPlanSearch.h"

namespace interval {

std::unique_ptr<LocalSearch> makeLocalSearch(Core& core, Variable objective) {
    if (std::optional<SmallPlan> plan = SmallPlan::read(core, objective))
        return std::make_unique<SmallPlanSearch>(std::move(*plan), objective);
    std::optional<Network> network = Network::read(core, objective);
    if (!network || core.stopped()) return nullptr;
    if (ShopSearch::knows(*network)) return std::make_unique<ShopSearch>(std::move(*network));
    return std::make_unique<ProjectSearch>(std::move(*network));
}

} // namespace interval
