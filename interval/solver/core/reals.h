#pragma once
#include "interval/solver/core/Literal.h"

// Reals as integers. Every real number lies in exactly one cell, and the cells are numbered in order: an even number
// is one double, the odd number behind it the open gap up to the next double. So "x >= v", "x > v" and their
// opposites are exact literals, a fixed 2.5 stays 2.5, and a result that no double can show lies in its gap: nothing
// is lost. The numbers are symmetric, cellOf(-x) == -cellOf(x), as the two sides of a variable need it.
//
// Magnitudes below 2^-255 share the gap next to zero; those of 2^255 and more count as infinite.
namespace interval {

inline constexpr Value realInfinity = valueLimit;

Value cellOf(
    double number); // the cell that holds it, so x >= v is atLeast(x, cellOf(v)) and x <= v atMost(x, cellOf(v))
double cellLow(Value cell);  // the largest double that is not above the cell's numbers
double cellHigh(Value cell); // the smallest double that is not below them

bool isInfinite(Value cell);

// How far a decimal may lie from the double that stands for it. 0 for numbers like 0.75, which doubles hold exactly.
double roundingOf(double number);

// A cell in [low, high) to halve the interval behind: by distance near zero, by magnitude far from it. What is infinite
// splits off in one step.
Value middleCell(Value low, Value high);
// Whether a search tries the upper of these halves first: the one nearer to zero.
bool upperHalfFirst(Value low, Value high);

} // namespace interval
