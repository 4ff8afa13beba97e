#pragma once
#include "interval/solver/model/Operand.h"
#include <unordered_map>

// What variables are always equal to: the finish of a job is its start and its duration, and one variable follows from
// others wherever a model states such an equality. Put into a product, that shows what cancels out.
namespace interval {

class Substitution {
public:
    // Reads the equalities of up to a few variables from the core.
    explicit Substitution(const Core& core);

    // Puts in what the sum's variables are equal to. False: nothing changed, or it became too long.
    bool apply(WholeSum& sum) const;

private:
    std::unordered_map<Variable, WholeSum> values; // sums of others; none leads back to itself

    void add(const Core& core, WholeSum equality);
    bool resolve(WholeSum& linear) const;
};

} // namespace interval
