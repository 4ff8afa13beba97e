#pragma once
#include "interval/solver/core/Core.h"

namespace interval {

// Nothing is left to decide about this variable: it has one value, a real one up to the accuracy. A real that nothing
// bounds and no rule mentions stays open.
bool isExact(const Core& core, Variable x, double accuracy);
// Whether the results of terms, all reals from this variable on, are known where their arguments are exact: 1/x isn't
// when x lies around 0. Then the box holds no solution for sure yet.
bool resultsKnown(const Core& core, Variable firstResult, double accuracy);

} // namespace interval
