#pragma once
#include "interval/solver/model/Operand.h"
#include <optional>

// Arithmetic of the sums that expressions become (Operand.h).
namespace interval {

void add(WholeSum& sum, WholeSum other, bool negative = false);
void add(RealTerms& sum, RealTerms other, bool negative = false);
bool scale(WholeSum& sum, Value factor); // false: beyond the range of numbers, nothing changed
WholeSum negative(WholeSum sum);
inline bool isNumber(const WholeSum& sum) { return sum.parts.empty() && sum.products.empty(); }

boxarith::Ints rangeOf(const Core& core, const WholeSum& sum);

// Sorts the parts, joins those that are alike, and counts what is fixed for good as a number.
void normalise(const Core& core, WholeSum& sum);
// The same, and every part becomes factor * variable.
void normalise(const Core& core, RealTerms& sum);

// x * y, as long as that is a short sum, and not beyond all measure.
std::optional<WholeSum> expand(const Core& core, const WholeSum& x, const WholeSum& y);
// Another sum with the same sign: a factor above zero that all parts share doesn't count, nor does a power that two of
// them are raised to. x*x*z - y*y*z has the sign of x - y. None: there is no such.
std::optional<WholeSum> reduced(const Core& core, const WholeSum& sum);

inline bool isOne(boxarith::Reals factor) { return factor == boxarith::Reals{1, 1}; }
inline boxarith::Reals plus(boxarith::Reals a, boxarith::Reals b) {
    return boxarith::apply(boxarith::Operation::plus, a, b);
}
inline boxarith::Reals times(boxarith::Reals a, boxarith::Reals b) {
    return boxarith::apply(boxarith::Operation::times, a, b);
}
RealTerms termsOf(Place place);

} // namespace interval
