#pragma once
#include "interval/solver/core/Core.h"
#include <optional>
#include <utility>

// Sum of factor * variable <= limit. Two such rows add up: where bounds creep, that shows what can't hold together.
namespace interval {

struct Inequality {
    std::vector<Summand> parts; // each variable once, no factor 0
    __int128 limit = 0;
    Literals conditions; // it holds as long as these do

    Value factorOf(Variable x) const {
        for (const Summand& part : parts)
            if (part.variable == x) return part.factor;
        return 0;
    }
};

// from + lag <= to
inline Inequality inOrder(Side from, Value lag, Side to, Literals conditions) {
    const auto part = [](Side side, Value sign) { return Summand{side & 1 ? -sign : sign, variableOf(side)}; };
    return {{part(from, 1), part(to, -1)}, -lag, std::move(conditions)};
}

// A statement that moves bounds as such a sum does, always or while some variables are fixed.
class InequalityStatement : public Statement {
public:
    // The one that moved the side at that position of the trail.
    virtual std::optional<Inequality> inequalityOf(const Core& core, Side moved, int position, int note) const = 0;
};

} // namespace interval
