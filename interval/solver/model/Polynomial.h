#pragma once
#include "interval/solver/model/Operand.h"

// value = a sum of products of whole variables, such as x*y - 3*z*z + z.
//
// Taken as a whole it says much more than one product after the other: what occurs twice counts once. Where the sum
// only rises or only falls with a variable, its extremes lie at that variable's ends, and the others are looked at
// there; so bounds move in large steps. Multiples that the sum consists of leave only every so many values. Of two
// variables that are left, one is tried value by value, and the other follows by division: that finds the whole
// numbers on a curve, and tells when there are none.
//
// Sums may have up to 128 bits. A value beyond `valueLimit` counts as that limit: comparisons with it stay right.
namespace interval {

// How far it may lie from zero, each part taken by itself. Polynomials take up to 2^180.
double sizeOf(const Core& core, const WholeSum& sum);
// Whether it has few enough variables.
bool isPolynomial(const WholeSum& sum);
// Each product stands there once, and all variables are open. Implied: another one says the same in other variables.
void postPolynomial(Core& core, const WholeSum& sum, Variable value, bool isImplied = false);

} // namespace interval
