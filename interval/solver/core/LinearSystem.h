#pragma once
#include "interval/solver/core/LinearRows.h"

// Rows that are asked about again and again: in whole numbers, from where the last question ended.
namespace interval {

class LinearSystem final : public LinearRows {
public:
    explicit LinearSystem(const std::vector<Inequality>& rows);

    std::vector<std::pair<Variable, Value>> solution() const override;
    long work() const override { return simplex.work(); }

    // Moves the side as far as they push it together.
    bool raise(Core& core, Side side);
    // At a solution: the same with the lowest value of this variable that leaves all conditions as they are. None: it
    // is the lowest, or wasn't found.
    std::vector<std::pair<Variable, Value>> improved(const Core& core, Variable objective);

private:
    Simplex simplex;

    Simplex::Answer ask() override;
};

} // namespace interval
