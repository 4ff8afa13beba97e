#pragma once
#include "interval/solver/model/BoxedPolynomial.h"

// A polynomial of which at most two variables are open, x and y: its factors of x^i * y^j. For each x the whole y on it
// follow by division, or from a square equation.
namespace interval::products {

template <class Number>
class Curve {
public:
    int x, y; // places; x may be -1: none
    int degreeOfX = 0, degreeOfY = 0;

    Curve(const BoxedPolynomial<Number>& polynomial, const Box<Number>& box, const Places& open);

    void swap();
    bool isPlainLine() const; // y = x + c, or such
    // a*x*x = b*y*y, or with higher even powers, only holds for zeros unless a*b is a square.
    bool isOfUnequalSquares(Number value) const;

    bool isSolvable() const { return degreeOfY <= 2; }
    // The first and the last y of the span that give a value within the limits at that x.
    Span<Number> solveAt(Number x, Span<Number> limits, Span<Number> ys) const;
    // Of all numbers that this computes.
    double sizeAt(Number x, Span<Number> ys) const;

private:
    Number factors[mostFactors + 1][mostFactors + 1]{};
};

} // namespace interval::products
