#pragma once
#include "interval/solver/core/Inequality.h"

// factor * side + factor * side + ... <= limit, all factors positive, whenever the condition holds.
//
// Guarantees bounds consistency: each part moves to the last value that the lows of the others leave it, and the
// condition fails when even all lows are too much. Costs one pass over the parts a run. The explanation takes the
// others' bounds and spends what is to spare on weakening them, first parts first.
namespace interval {

class Sum final : public InequalityStatement {
public:
    Sum(std::vector<SidePart> parts, Value limit, Literal condition, bool wide);

    bool propagate(Core& core) override;
    void explain(const Core& core, Literal needed, int before, int note, Literals& because) const override;
    std::optional<Inequality> inequalityOf(const Core& core, Side moved, int position, int note) const override;
    void addPlanes(const Core& core, std::vector<Plane>& planes) const override;

    Inequality inequality() const;
    const std::vector<SidePart>& summands() const { return parts; }
    Value upperLimit() const { return limit; }
    Literal onlyIf() const { return condition; }

private:
    using Wide = __int128;
    static constexpr int conditionFails = -1; // the note that is no part's place

    std::vector<SidePart> parts;
    Value limit;
    Literal condition;
    bool wide; // products or sums may leave 64 bits

    template <class Number>
    bool narrow(Core& core);
    void addBounds(const Core& core, int skipped, int before, Wide spare, Literals& because) const;
};

} // namespace interval
