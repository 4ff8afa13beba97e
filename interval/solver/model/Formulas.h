#pragma once
#include "interval/solver/model/Operand.h"
#include <unordered_map>

// Reals that whole variables decide. No double tells whether sqrt(x) * sqrt(x) = 3 holds for x = 3. So once x is known,
// the formula is worked out with all its rounding, and what can't be told from equal is equal. Comparisons then agree
// wherever they stand: just one of a < b, a = b and a > b holds.
namespace interval {

class Formulas {
public:
    explicit Formulas(Core& core) : core(core) {}

    // The place is the result of this operation over such sums; of a single one, plus is that sum.
    void define(const Place& result, boxarith::Operation operation, std::vector<RealTerms> operands);
    // sum = 0 defines one of its real variables, as long as nothing else does.
    void defineBy(const RealTerms& zero);

    // As soon as whole variables decide the sum: where it may be 0, the literal holds.
    void settleZero(const RealTerms& sum, Literal atMostZero);
    // The same for floor = floor(x): next to a whole number x is that number.
    void settleFloor(const RealTerms& x, Term floor);

private:
    struct Definition {
        boxarith::Operation operation;
        std::vector<RealTerms> operands;
    };
    class Formula;
    class Tie;

    Core& core;
    std::unordered_map<Variable, Definition> definitions;
};

} // namespace interval
