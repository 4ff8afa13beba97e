#pragma once
#include "interval/solver/core/Core.h"

// Where times are multiplied.
//
// Of all seconds of a week few satisfy x*y = u*v, and a search that halves its way to some second finds one point after
// the other that is wrong by a little. Most solutions lie where the factors have many divisors: at whole days and
// hours, as people plan. So the factors take the roundest values that are left to them, those with the fewest left
// first; the last ones follow.
namespace interval {

class RoundFactors {
public:
    void read(const Core& core); // all that its statements multiply
    bool empty() const { return factors.empty(); }
    // The next step towards such values. None: all factors are known.
    Literal choose(const Core& core) const;

private:
    std::vector<Variable> factors;
};

} // namespace interval
