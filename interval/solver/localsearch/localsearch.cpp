#include "interval/solver/search/LocalSearch.h"

namespace interval {

std::unique_ptr<LocalSearch> makeLocalSearch(const Core&, Variable) { return nullptr; }

} // namespace interval
