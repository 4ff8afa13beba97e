#pragma once
#include "interval/solver/core/Inequality.h"
#include "interval/solver/core/Simplex.h"

// Sums and precedences taken together.
//
// Bounds look at one sum at a time. Where x + y < z + u, z < x and u < y hold, each pushes the next by a unit, and so
// on; a search that decides on times refutes one moment after the other. Added up, they are impossible at once: the
// simplex method finds what to add. Reasons name the conditions of what was added, and of the bounds only those that
// don't cancel out.
namespace interval {

class LinearSystem {
public:
    explicit LinearSystem(const std::vector<Inequality>& rows);

    long work() const { return simplex ? simplex->work() : 0; }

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
    std::optional<Simplex> simplex;    // none: they are too many, or the numbers grew too large

    bool readLimits(const Core& core, Literals& because);
    Simplex::Answer ask();
    bool failIndivisible(Core& core) const;
    __int128 spare() const;
    Literals reason(const Core& core, int skipped, Value& further) const;
};

} // namespace interval
