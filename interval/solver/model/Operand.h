#pragma once
#include "interval/boxarith/boxarith.h"
#include "interval/solver/model/Model.h"
#include "interval/solver/model/RealSum.h"
#include <algorithm>
#include <array>
#include <limits>
#include <memory>

// What an expression becomes while a model is unfolded: as long as it can, a sum over variables of the core.
namespace interval {

// factor * x * y ..., its variables in falling order, 0: none.
inline constexpr int mostFactors = 4;
inline constexpr Value largestFactor = Value{1} << 40; // what is larger stands apart, as a variable
struct Product {
    Value factor;
    std::array<Variable, mostFactors> variables{};
};

struct WholeSum {
    std::vector<Summand> parts;
    Value constant = 0;
    std::vector<Product> products{};
};

inline WholeSum sumOf(Term t) {
    if (variableOf(t.side) == 0) return {{}, t.offset};
    return {{{t.side & 1 ? -1 : 1, variableOf(t.side)}}, t.offset};
}

// What counts of sums beyond 64 bits is that they don't wrap around.
inline Value limited(__int128 value) {
    return static_cast<Value>(std::clamp<__int128>(value, -valueLimit, valueLimit));
}

// How far, as a share of it, a number may lie from what a few decimals mean.
inline constexpr double decimalDoubt = 4 * std::numeric_limits<double>::epsilon();
struct RealTerms {
    std::vector<RealPart> parts;
    boxarith::Reals constant{0, 0};
    double rounding = 0; // how far the doubles in the constant may lie from the decimals that were meant

    void negate() {
        for (RealPart& part : parts) part.factor = {-part.factor.high, -part.factor.low};
        constant = {-constant.high, -constant.low};
    }
};

struct Operand {
    Type type = Type::statement;
    Literal truth;
    WholeSum whole;
    RealTerms real;
    std::shared_ptr<const boxarith::set> elements;

    Operand() = default;
    Operand(Literal truth) : type(Type::boolean), truth(truth) {}
    Operand(WholeSum sum) : type(Type::whole), whole(std::move(sum)) {}
    Operand(RealTerms sum) : type(Type::real), real(std::move(sum)) {}
    Operand(std::shared_ptr<const boxarith::set> elements) : type(Type::set), elements(std::move(elements)) {}
};

} // namespace interval
