#pragma once
#include "interval/solver/core/Inequality.h"

// Many sums that push each other, taken together.
//
// Each side was moved by one sum, in which others count that move as well. With the right weights all these moves
// cancel out when the sums are added up: equations as many as sides, solved in doubles. What is added up then are whole
// numbers, so it always holds, though next to nothing may be left of what should cancel out. No circle is too long for
// this, nor do the numbers grow; but it takes the sum that moved a side last for all that pushes it.
namespace interval {

class BalancedSums {
public:
    // rows[i] moved sides[i]; one without parts: something else did.
    BalancedSums(Core& core, const std::vector<Side>& sides, const std::vector<Inequality>& rows);

    // Moves all of them as far as they push each other. False: they can't hold together.
    bool raise() const;

private:
    Core& core;
    const std::vector<Side>& sides;
    const std::vector<Inequality>& rows;
    // Gaussian elimination of the equations: the factors above and below the diagonal, and the order of the rows. None:
    // the numbers are too large, or the search has been stopped.
    std::vector<std::vector<double>> factors;
    std::vector<std::size_t> order;

    void fill();
    void eliminate();
    std::vector<double> solve(std::size_t place) const;
    std::vector<Value> weightsFor(std::size_t place) const;
    bool raise(std::size_t place) const;
};

} // namespace interval
