#include "interval/solver/model/RealSum.h"
#include <limits>

namespace interval {

using boxarith::Ints;
using boxarith::Operation;
using boxarith::Reals;

namespace {

// Notes: four times the part that moved (or their number: none), and which ends of the other parts that comes from.
enum Ends { lows, highs, allEnds };
constexpr int ends = 4;

Reals plus(Reals a, Reals b) { return boxarith::apply(Operation::plus, a, b); }

// The side whose bound gives the low (or high) end of factor * place.
Side sideOf(const RealPart& part, bool low) {
    const bool rises = part.factor.low >= 0;
    return rises == low ? part.place.term.side : opposite(part.place.term.side);
}

} // namespace

RealSum::RealSum(std::vector<RealPart> parts, Reals constant, Relation relation, Literal condition)
    : parts(std::move(parts)), constant(constant), relation(relation), condition(condition) {
    values.resize(this->parts.size());
    after.resize(this->parts.size());
}

void RealSum::post(Core& core, std::vector<RealPart> parts, Reals constant, Relation relation, Literal condition) {
    std::vector<Side> watched;
    for (const RealPart& part : parts) {
        const bool bothEnds = relation == Relation::equal || part.factor.contains(0);
        watched.push_back(sideOf(part, true));
        if (bothEnds) watched.push_back(sideOf(part, false));
    }
    if (condition.exists()) watched.push_back(condition.side);
    core.post(std::unique_ptr<Statement>(new RealSum(std::move(parts), constant, relation, condition)), watched);
}

bool RealSum::propagate(Core& core) {
    if (condition.exists() && core.isFalse(condition)) return true;
    const int count = static_cast<int>(parts.size());
    const auto bound = [&](Side side) { return core.bound(side); };
    Reals sum{0, 0};
    for (int i = count - 1; i >= 0; --i) {
        after[i] = sum;
        values[i] = boxarith::apply(Operation::times, parts[i].factor, realBox(parts[i].place, bound));
        sum = plus(sum, values[i]);
    }
    sum = plus(sum, constant);

    const Literal refuted = condition.exists() ? ~condition : ~Literal{lowSide(0), 0};
    if (sum.low > 0 || (relation == Relation::below && sum.low == 0))
        return core.set(refuted, *this, ends * count + lows);
    if (relation == Relation::equal && sum.high < 0) return core.set(refuted, *this, ends * count + highs);
    if (condition.exists() && !core.isTrue(condition)) return true;

    constexpr double infinite = std::numeric_limits<double>::infinity();
    Reals before = constant;
    for (int i = 0; i < count; ++i) {
        const Reals others = plus(before, after[i]);
        Reals room{relation == Relation::equal ? -others.high : -infinite, -others.low};
        before = plus(before, values[i]);
        if (room.low <= values[i].low && room.high >= values[i].high) continue;

        const Place& place = parts[i].place;
        Reals factor = parts[i].factor, box = realBox(place, bound);
        const bool rises = factor.low >= 0;
        if (!boxarith::narrow(Operation::times, factor, box, room))
            return core.set(refuted, *this, ends * count + allEnds);
        const Ints left = numbersIn(place, box);
        if (!core.set(atLeast(place, left), *this, ends * i + (rises ? highs : lows))) return false;
        if (!core.set(atMost(place, left), *this, ends * i + (rises ? lows : highs))) return false;
    }
    return true;
}

void RealSum::explain(const Core& core, Literal, int before, int note, Literals& because) const {
    const auto add = [&](Side side) {
        const Value bound = core.boundBefore(side, before);
        if (bound > core.rootBound(side)) because.push_back({side, bound});
    };
    for (int i = 0; i < static_cast<int>(parts.size()); ++i) {
        if (i == note / ends) continue;
        const bool both = note % ends == allEnds || parts[i].factor.contains(0);
        if (both || note % ends == lows) add(sideOf(parts[i], true));
        if (both || note % ends == highs) add(sideOf(parts[i], false));
    }
    const bool moved = note / ends < static_cast<int>(parts.size());
    if (moved && condition.exists() && condition.bound > core.rootBound(condition.side)) because.push_back(condition);
}

} // namespace interval
