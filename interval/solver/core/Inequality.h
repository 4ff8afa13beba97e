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
    const Variable x = variableOf(from), y = variableOf(to);
    const Value ofX = from & 1 ? -1 : 1, ofY = to & 1 ? 1 : -1;
    if (x != y) return {{{ofX, x}, {ofY, y}}, -lag, std::move(conditions)};
    Inequality row{{}, -lag, std::move(conditions)};
    if (ofX == ofY) row.parts.push_back({2 * ofX, x}); // else they always lie so far apart
    return row;
}

// A statement that moves bounds as such a sum does, always or while some variables are fixed.
class InequalityStatement : public Statement {
public:
    // The one that moved the side at that position of the trail.
    virtual std::optional<Inequality> inequalityOf(const Core& core, Side moved, int position, int note) const = 0;
};

} // namespace interval
