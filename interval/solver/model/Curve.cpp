/*
 * Turns a polynomial with one or two open variables into a table of factors by the powers of x and
 * y, and answers questions about its whole points from that table. The constructor works the known
 * variables into the factors, so solveAt() at one x has only an equation in y left.
 */
#include "interval/solver/model/Curve.h"

namespace interval::products {

template <class Number>
Curve<Number>::Curve(const BoxedPolynomial<Number>& polynomial, const Box<Number>& box, const Places& open)
    : x(open.count > 1 ? open.places[1] : -1), y(open.places[0]) {
    factors[0][0] = polynomial.constantPart();
    for (const Monomial<Number>& monomial : polynomial.parts()) {
        const Monomial<Number> rest = monomial.within(box);
        // Monomials may meet in one cell: x*y and x*y*z with z = 2 make 3*x*y. Without an x, its
        // place -1 matches nothing and all goes to row 0.
        factors[rest.exponentOf(x)][rest.exponentOf(y)] += rest.factor;
    }
    for (int i = 0; i <= mostFactors; ++i)
        for (int j = 0; j <= mostFactors; ++j)
            if (factors[i][j] != 0) {
                degreeOfX = std::max(degreeOfX, i);
                degreeOfY = std::max(degreeOfY, j);
            }
}

template <class Number>
void Curve<Number>::swap() {
    std::swap(x, y);
    std::swap(degreeOfX, degreeOfY);
    for (int i = 0; i <= mostFactors; ++i)
        for (int j = 0; j < i; ++j) std::swap(factors[i][j], factors[j][i]);
}

template <class Number>
bool Curve<Number>::isPlainLine() const {
    const auto isOne = [](Number factor) { return factor == 1 || factor == -1; };
    return degreeOfX == 1 && degreeOfY == 1 && factors[1][1] == 0 && (isOne(factors[1][0]) || isOne(factors[0][1]));
}

template <class Number>
bool Curve<Number>::isOfUnequalSquares(Number value) const {
    Number a = 0, b = 0;
    for (int i = 0; i <= mostFactors; ++i)
        for (int j = 0; j <= mostFactors; ++j) {
            // The constant must equal the value, which leaves one even power of x and one of y
            // that add up to 0.
            if (factors[i][j] == (i + j == 0 ? value : 0)) continue;
            Number& factor = i > 0 ? a : b;
            if ((i > 0) == (j > 0) || i % 2 == 1 || j % 2 == 1 || factor != 0) return false;
            factor = factors[i][j];
        }
    if (a == 0 || b == 0) return false;
    // 2*x*x - 8*y*y is reduced to 1 and 4, both squares, so x = 2*y solves it; 2*x*x - 3*y*y has
    // only zeros.
    const Number common = commonDivisor(a, b);
    return (a < 0) == (b < 0) || !isSquare<Number>((a < 0 ? -a : a) / common) ||
           !isSquare<Number>((b < 0 ? -b : b) / common);
}

template <class Number>
Span<Number> Curve<Number>::solveAt(Number x, Span<Number> limits, Span<Number> ys) const {
    Number sums[3]{}; // factors of y^j
    // Needs isSolvable(), as there are just three sums. x*y + 2*x + 3 at x = 4 leaves 4*y + 11.
    for (int j = 0; j <= degreeOfY; ++j)
        for (int i = degreeOfX; i >= 0; --i) sums[j] = sums[j] * x + factors[i][j];
    return solve(sums[2], sums[1], sums[0], limits, ys);
}

template <class Number>
double Curve<Number>::sizeAt(Number x, Span<Number> ys) const {
    const auto size = [](Number number) { return std::fabs(static_cast<double>(number)); };
    // At least 1, so that factors of y count even where y is 0.
    const double largestY = std::max({1.0, size(ys.low), size(ys.high)});
    double total = 0;
    for (int j = degreeOfY; j >= 0; --j) {
        double sum = 0;
        for (int i = degreeOfX; i >= 0; --i) sum = sum * size(x) + size(factors[i][j]);
        total = total * largestY + sum;
    }
    return total;
}

template class Curve<Value>;
template class Curve<__int128>;

} // namespace interval::products
