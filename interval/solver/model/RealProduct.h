#pragma once
#include "interval/solver/model/Operand.h"
#include <functional>

namespace interval {

// A sum compared with 0, whenever all conditions hold; its variables may be real.
struct RealRow {
    WholeSum sum;
    RealSum::Relation relation;
    Literals conditions;
};

// x * y = z among reals and whole numbers, as sums see it; quotients, squares and roots are such products, too.
//
// (x - a) * (y - b) has a known sign on each side of a and b, and says so as a sum of x, y and z. So four sums enclose
// z where x and y lie within limits, and four times as closely where these are half as wide. Squares also keep to (x -
// a) * (x - a) >= 0, whatever a is.
class RealProduct {
public:
    using Point = std::function<double(Variable)>;

    Place x, y, z; // z may be a number

    // How much more than z the product is there; 0: nearly nothing.
    double missingAt(const Point& point) const;
    // Those of the sums that the point breaks, with constants below 2 ^ (2 * bits).
    std::vector<RealRow> rowsAgainst(const Core& core, const Point& point, int bits) const;
    // Divides what x or y may be, so that the sums come closer; noLiteral: both are known.
    Literal split(const Core& core, const Point& point) const;
};

} // namespace interval
