#pragma once
#include "interval/solver/core/Inequality.h"
#include "interval/solver/core/Simplex.h"

// Sums and precedences taken together.
//
// Bounds look at one sum at a time. Where x + y < z + u, z < x and u < y hold, each pushes the next by a unit, and so
// on; a search that decides on times refutes one moment after the other. Added up, they are impossible at once: the
// simplex method finds what to add. Reasons name the conditions of what was added, and of the bounds only those that
// don't cancel out.
//
// Who asks about the same rows again and again has a LinearSystem; a LinearQuestion is asked once.
namespace interval {

class LinearRows {
public:
    virtual ~LinearRows() = default;

    // False: they can't hold together.
    bool check(Core& core);
    // After that: variables and whole values with which they do. None: only fractions were found.
    virtual std::vector<std::pair<Variable, Value>> solution() const = 0;
    virtual long work() const = 0;

protected:
    explicit LinearRows(const std::vector<Inequality>& rows); // too many of them say nothing

    std::vector<Variable> variables;
    std::vector<std::vector<Summand>> parts; // of each sum: places in `variables`
    std::vector<Simplex::Span> limits;       // of the variables, then of the sums
    std::vector<Value> proof;                // of the last contradiction: factors by quantity, as those of Simplex

    void clear(); // from now on they say nothing
    bool readLimits(const Core& core, Literals& because);
    virtual Simplex::Answer ask() = 0; // within the limits
    bool isProof() const;
    __int128 spare() const;
    Literals reason(const Core& core, int skipped, Value& further) const;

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
    std::vector<Sum> sums;

    bool failIndivisible(Core& core) const;
};

} // namespace interval
