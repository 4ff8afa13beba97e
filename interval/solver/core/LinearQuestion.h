#pragma once
#include "interval/solver/core/LinearRows.h"

// Rows that are asked about once. Doubles answer that many times sooner than whole numbers; what they refute is checked
// without rounding.
namespace interval {

class LinearQuestion final : public LinearRows {
public:
    explicit LinearQuestion(const std::vector<Inequality>& rows) : LinearRows(rows) {}

    std::vector<std::pair<Variable, Value>> solution() const override;
    long work() const override { return steps; }

private:
    std::vector<double> point; // none: there is none, or it wasn't found
    long steps = 0;

    Simplex::Answer ask() override;
};

} // namespace interval
