#pragma once
#include "interval/solver/core/Core.h"
#include <optional>

// Can some sums lie within their limits, all at the same time? The simplex method, in whole numbers: no rounding.
//
// Each sum is a quantity of its own beside the variables. The sums are written as equations, "this combination of
// quantities is 0", and each equation gives the value of one quantity, its own; all others stand at a value within
// their limits. Where an own one lies outside, it takes the place of another that has room to make up for it. When none
// has, that equation is the proof: what it adds up to 0 is never 0 within the limits.
//
// The equations say the same whatever the limits are: so the next question begins where this one ended. Few quantities
// stand in each, and an exchange looks only at those.
namespace interval {

class Simplex {
public:
    struct Span {
        Value low, high;
    };
    enum class Answer {
        possible,
        impossible,
        indivisible, // only between whole numbers
        unknown      // the numbers grew too large
    };

    // Sums of factors times values stay within 128 bits.
    static constexpr Value largestFactor = (Value{1} << 50) - 1;

    // Quantities: first the variables, then the sums over them.
    Simplex(int variables, const std::vector<std::vector<Summand>>& sums);

    // `whole`: fractions won't do, as far as that is seen easily.
    Answer ask(const std::vector<Span>& limits, bool whole = true);
    // Factors by quantity. After "impossible": this combination is 0, but within the limits it is always more. After
    // "indivisible": what is left of it beside these fixed quantities is a multiple of a number that they aren't.
    const std::vector<Value>& proof() const { return combination; }
    // After "possible": a point where all lie within their limits, by quantity. Empty: it has fractions.
    std::vector<Value> point() const;
    long work() const { return steps; }

private:
    struct Equation {
        std::vector<Value> factors; // by quantity; of its own one above 0
        int own;
        Value size;         // no factor is larger
        __int128 value = 0; // of its own quantity, times its factor
    };

    std::vector<Equation> equations;
    std::vector<Value> values; // by quantity; those that are no equation's own count
    std::vector<int> present;  // quantities of the equation that is taken from the others
    std::vector<Value> combination;
    long steps = 0;

    void moveWithin(const std::vector<Span>& limits);
    Equation* findOutside(const std::vector<Span>& limits, bool farthest);
    int helper(const Equation& equation, const std::vector<Span>& limits, int direction) const;
    Answer settleFixed(const std::vector<Span>& limits);
    bool isDivisible(Equation& equation, const std::vector<Span>& limits);
    bool exchange(Equation& equation, int entering, Value leavesAt);
    void changeOwn(Equation& equation, int entering, Value leavesAt);
    void eliminate(const Equation& equation, Value entered, Equation& other);
    bool eliminateLarge(const Equation& equation, Equation& other);
    void reduce(Equation& equation);
};

} // namespace interval
