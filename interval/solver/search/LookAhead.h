#pragma once
#include "interval/solver/core/Activity.h"
#include "interval/solver/core/Core.h"
#include <array>
#include <optional>

// Near the root each decision shapes thousands of conflicts. There the orders that conflicts meet most are tried before
// one of them is decided: both sides of each are followed to the end.
//   - If one can't be, that is learnt at once: such a fact spans few decisions, and helps everywhere below.
//   - Else the order whose two sides move most bounds is decided, to the side that moves more: so little is left to
//     search on either.
// In long proofs of shops this saves a quarter of the conflicts; a trial takes a fraction of the time of one.
//
// The search comes back to the same place after each fact that it learnt below. What a trial showed is kept meanwhile,
// but not for long: as facts are added, sides become impossible.
namespace interval {

class LookAhead {
public:
    static constexpr std::size_t deepest = 5; // decisions: below, a dead end is near anyway

    LookAhead(Core& core, const Activity& activity) : core(core), activity(activity) {}

    // The order to decide next after these decisions; noLiteral: none is known. Nothing at all when one side can't be:
    // the core then stands in that contradiction, one level deeper.
    std::optional<Literal> choose(std::span<const Literal> decisions, long conflictNumber);

private:
    struct Trial {
        Variable order;
        long conflict; // when it was made
        int moves[2];  // that followed when the order fails, and when it holds
    };
    struct Place {
        std::vector<Literal> decisions; // that lead here
        std::vector<Trial> trials;
    };

    Core& core;
    const Activity& activity;
    std::array<Place, deepest> places; // the last one after so many decisions
    std::vector<Variable> candidates;

    bool run(Trial& trial);
};

} // namespace interval
