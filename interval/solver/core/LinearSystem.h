#pragma once
#include "interval/solver/core/Inequality.h"
#include "interval/solver/core/RoundedSimplex.h"
#include "interval/solver/core/Simplex.h"

// Sums and precedences taken together.
//
// Bounds look at one sum at a time. Where x + y < z + u, z < x and u < y hold, each pushes the next by a unit, and so
// on; a search that decides on times refutes one moment after the other. Added up, they are impossible at once: the
// simplex method finds what to add. Reasons name the conditions of what was added, and of the bounds only those that
// don't cancel out.
//
// Whoever asks about the same rows again and again is answered in whole numbers, from where the last question ended. A
// single question is answered many times sooner in doubles; what they refute is checked without rounding.
namespace interval {

class LinearSystem {
public:
    enum class Numbers { whole, rounded };
    explicit LinearSystem(const std::vector<Inequality>& rows, Numbers numbers = Numbers::whole);

    long work() const { return steps; }

    // False: they can't hold together.
    bool check(Core& core);
    // After that: variables and whole values with which they do. None: only fractions were found.
    std::vector<std::pair<Variable, Value>> solution() const;
    // Moves the side as far as they push it together.
    bool raise(Core& core, Side side);
    // At a solution: the same with the lowest value of this variable that leaves all conditions as they are. None: it
    // is the lowest, or wasn't found.
    std::vector<std::pair<Variable, Value>> improved(const Core& core, Variable objective);

private:
    struct Limit {
        Value value;
        Literals conditions;
    };
    struct Sum { // within the last limit on each side whose conditions hold
        std::vector<Limit> lows, highs;
        const Limit* low = nullptr;
        const Limit* high = nullptr;
    };

    std::vector<Variable> variables;
    std::vector<Sum> sums;
    std::vector<Simplex::Span> limits; // of the variables, then of the sums
    std::vector<Value> proof;          // of the last contradiction: factors by quantity, as those of Simplex
    // One of them. None: they are too many, or the numbers grew too large.
    std::optional<Simplex> simplex;
    std::optional<RoundedSimplex> rounded;
    long steps = 0;

    bool readLimits(const Core& core, Literals& because);
    Simplex::Answer ask();
    Simplex::Answer askRounded();
    bool isProof() const;
    bool failIndivisible(Core& core) const;
    __int128 spare() const;
    Literals reason(const Core& core, int skipped, Value& further) const;
};

} // namespace interval
