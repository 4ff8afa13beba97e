#pragma once
#include "interval/solver/model/Operand.h"

// A square is never 2 more than a multiple of 3, nor 2 or 3 more than one of 4. So x*x - 7*y*y = 3 has no solution,
// however far one looks: remainders tell at once. Several equalities tell more: with x*y = 2*z + 1 and 3*x = 8*u, x
// would have to be odd and even.
namespace interval {

// Whether the polynomial has such a value, as far as its remainders by some small numbers tell.
bool remaindersAllow(const Core& core, const WholeSum& polynomial, Value value);

// The same for all of these at once, if each of them is zero. Bounds move to the next value that has a possible
// remainder.
bool roundByRemainders(Core& core, std::vector<WholeSum> zeros);

} // namespace interval
