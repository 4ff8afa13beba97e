#pragma once
#include "interval/solver/model/Place.h"

// factor * x + factor * x + ... + constant compared with zero, whenever a condition holds; some x real, factors and
// constant intervals of doubles.
//
// Each part moves to what the others leave it, all sums rounded outward. Two passes over the parts a run. Explained by
// the bounds of the others on the side that counts.
//
// Decimals and thirds stand for what they say: a sum that misses 0 by no more than the rounding of its parts is 0, and
// "below" keeps that far away from it.
namespace interval {

struct RealPart {
    boxarith::Reals factor;
    Place place;
};

class RealSum final : public Statement {
public:
    enum class Relation { atMost, below, equal };

    // Each variable stands in one part only.
    static void post(Core& core, std::vector<RealPart> parts, boxarith::Reals constant, Relation relation,
                     Literal condition);

    bool propagate(Core& core) override;
    void explain(const Core& core, Literal needed, int before, int note, Literals& because) const override;
    bool isDefinition(const Core& core) const override;

private:
    RealSum(std::vector<RealPart> parts, boxarith::Reals constant, Relation relation, Literal condition);

    double spareBounds(const Core& core, Literal needed, int before, int note) const;

    std::vector<RealPart> parts;
    boxarith::Reals constant;
    Relation relation;
    Literal condition;
    struct DoubtfulSum {
        boxarith::Reals sum{0, 0};
        double lowMiss = 0, highMiss = 0; // how far its ends may lie from what the doubles stand for

        static DoubtfulSum of(boxarith::Reals part);
        DoubtfulSum operator+(const DoubtfulSum& other) const;
    };
    std::vector<boxarith::Reals> values; // of each part, in the last run
    std::vector<DoubtfulSum> after;      // of the parts behind it
};

} // namespace interval
