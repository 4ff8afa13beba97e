#include "interval/solver/model/RealSum.h"
#include <cmath>
#include <limits>

namespace interval {

using boxarith::Ints;
using boxarith::Operation;
using boxarith::Reals;

namespace {

// Notes: four times the part that moved (or their number: none), and which ends of the other parts that comes from.
enum Ends { lows, highs, allEnds };
constexpr int ends = 4;

// Doubles only come near decimals and thirds: so much of the sizes of its parts a sum may miss 0 that ought to be 0.
constexpr double doubt = 8 * std::numeric_limits<double>::epsilon();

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

RealSum::DoubtfulSum RealSum::DoubtfulSum::of(Reals part) {
    return {part, doubt * std::fabs(part.low), doubt * std::fabs(part.high)};
}

RealSum::DoubtfulSum RealSum::DoubtfulSum::operator+(const DoubtfulSum& other) const {
    return {plus(sum, other.sum), lowMiss + other.lowMiss, highMiss + other.highMiss};
}

bool RealSum::propagate(Core& core) {
    if (condition.exists() && core.isFalse(condition)) return true;
    const int count = static_cast<int>(parts.size());
    const auto bound = [&](Side side) { return core.bound(side); };
    DoubtfulSum all;
    for (int i = count - 1; i >= 0; --i) {
        after[i] = all;
        values[i] = boxarith::apply(Operation::times, parts[i].factor, realBox(parts[i].place, bound));
        all = all + DoubtfulSum::of(values[i]);
    }
    all = all + DoubtfulSum::of(constant);

    const Literal refuted = condition.exists() ? ~condition : ~Literal{lowSide(0), 0};
    const auto& [sum, lowMiss, highMiss] = all;
    if (relation == Relation::below ? sum.low >= 0 : sum.low - lowMiss > 0)
        return core.set(refuted, *this, ends * count + lows);
    if (relation == Relation::equal && sum.high + highMiss < 0) return core.set(refuted, *this, ends * count + highs);
    if (condition.exists() && !core.isTrue(condition)) return true;

    constexpr double infinite = std::numeric_limits<double>::infinity();
    DoubtfulSum before = DoubtfulSum::of(constant);
    for (int i = 0; i < count; ++i) {
        const auto [others, theirLowMiss, theirHighMiss] = before + after[i];
        before = before + DoubtfulSum::of(values[i]);
        Reals room{relation == Relation::equal ? -others.high : -infinite, -others.low};
        if (relation == Relation::below && room.high < infinite)
            room.high -= 2 * (theirLowMiss + doubt * std::fabs(room.high));
        else if (parts[i].place.whole) // 0.1 * 11 fits into 10.5 - 9.4
            room = {room.low - theirHighMiss - doubt * std::fabs(room.low),
                    room.high + theirLowMiss + doubt * std::fabs(room.high)};
        else if (room.high < values[i].low) // they just fit
            room.high = values[i].low;
        else if (room.low > values[i].high)
            room.low = values[i].high;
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
