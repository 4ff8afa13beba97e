/*
 * Tests a sum with interval factors against 0 and narrows its parts, leaving a note with each
 * change from which it can be explained later. The sides that post watches are those whose change
 * can matter to the relation. A run of propagate adds up from the back first, so that on the way
 * forward it has the sum of the others without subtracting; values and after serve that run alone.
 * Instead of them, explain reads the bounds from before the change and relaxes them as far as
 * spareBounds allows.
 */
#include "interval/solver/model/RealSum.h"
#include <algorithm>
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
    // With factor -2 and x from 1 to 5 the low end, -10, comes from the high side of x. A factor
    // that has 0 inside counts as falling here, though either side may give the end: callers must
    // take both sides then.
    const bool rises = part.factor.low >= 0;
    return rises == low ? part.place.term.side : opposite(part.place.term.side);
}

double largestIn(Reals factor) { return std::max(std::fabs(factor.low), std::fabs(factor.high)); }
double smallestIn(Reals factor) { return std::min(std::fabs(factor.low), std::fabs(factor.high)); }

// The least that the place, or its negative, can be.
double numberAt(const Place& place, Side side, Value bound) {
    if (!place.whole) return cellLow(bound);
    // The opposite side holds a bound of the negative, so the offset changes its sign: x <= 5 with
    // offset 3 is -5 - 3 = -8.
    return static_cast<double>(bound + (side == place.term.side ? place.term.offset : -place.term.offset));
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
        // A sum that is to be at most 0 or below it gets tighter only as its low end rises; an
        // equation needs both ends.
        const bool bothEnds = relation == Relation::equal || part.factor.contains(0);
        watched.push_back(sideOf(part, true));
        if (bothEnds) watched.push_back(sideOf(part, false));
    }
    if (condition.exists()) watched.push_back(condition.side);
    core.post(std::unique_ptr<Statement>(new RealSum(std::move(parts), constant, relation, condition)), watched);
}

RealSum::DoubtfulSum RealSum::DoubtfulSum::of(Reals part) {
    // The doubt goes by the size of each part, not of the sum: 1000 - 1000 is 0, but keeps the
    // doubt of both thousands.
    return {part, doubt * std::fabs(part.low), doubt * std::fabs(part.high)};
}

RealSum::DoubtfulSum RealSum::DoubtfulSum::operator+(const DoubtfulSum& other) const {
    return {plus(sum, other.sum), lowMiss + other.lowMiss, highMiss + other.highMiss};
}

bool RealSum::isDefinition(const Core& core) const {
    const auto valueOf = [&](const RealPart& part) {
        return boxarith::apply(Operation::times, part.factor,
                               realBox(part.place, [&](Side side) { return core.bound(side); }));
    };
    const auto isGiven = [&](const RealPart& part) {
        return !part.place.whole && core.isFollowing(variableOf(part.place.term.side));
    };
    const auto hasRoom = [&](const RealPart& given) {
        Reals others = constant;
        for (const RealPart& part : parts)
            if (&part != &given) others = plus(others, valueOf(part));
        const Reals own = valueOf(given);
        // Whatever the others come to, this part can balance it: if they range from -3 to -2, it
        // has to reach from 2 to 3.
        return own.low <= -others.high && own.high >= -others.low;
    };
    return relation == Relation::equal && !condition.exists() && std::any_of(parts.begin(), parts.end(), isGiven) &&
           std::all_of(parts.begin(), parts.end(), [&](const auto& part) { return !isGiven(part) || hasRoom(part); });
}

bool RealSum::propagate(Core& core) {
    if (condition.exists() && core.isFalse(condition)) return true;
    const int count = static_cast<int>(parts.size());
    const auto bound = [&](Side side) { return core.bound(side); };
    DoubtfulSum all;
    for (int i = count - 1; i >= 0; --i) {
        // Stored before part i is added, so it covers only the parts behind i.
        after[i] = all;
        values[i] = boxarith::apply(Operation::times, parts[i].factor, realBox(parts[i].place, bound));
        all = all + DoubtfulSum::of(values[i]);
    }
    all = all + DoubtfulSum::of(constant);

    // Without a condition this is the opposite of a bound that the constant variable 0 has anyway,
    // so setting it is a conflict.
    const Literal refuted = condition.exists() ? ~condition : ~Literal{lowSide(0), 0};
    const auto& [sum, lowMiss, highMiss] = all;
    if (relation == Relation::below ? sum.low >= 0 : sum.low - lowMiss > 0)
        return core.set(refuted, *this, ends * count + lows);
    if (relation == Relation::equal && sum.high + highMiss < 0) return core.set(refuted, *this, ends * count + highs);
    // While the condition is open, the sum may refute it but must not narrow any part.
    if (condition.exists() && !core.isTrue(condition)) return true;

    constexpr double infinite = std::numeric_limits<double>::infinity();
    DoubtfulSum before = DoubtfulSum::of(constant);
    for (int i = 0; i < count; ++i) {
        // The old value of part i is added even if the part is narrowed below, so later parts
        // profit from that only in another run.
        const auto [others, theirLowMiss, theirHighMiss] = before + after[i];
        before = before + DoubtfulSum::of(values[i]);
        // For x + y - 10 <= 0 with y from 3 to 5 the others are -7 to -5, which leaves x at most
        // 7. Only an equation gives a lower limit as well.
        Reals room{relation == Relation::equal ? -others.high : -infinite, -others.low};
        // "Below" gives up a little room to stay clear of 0, while whole numbers get a little
        // more, lest rounding drop one that fits. A real part that misses its room does so only
        // within the doubt, as the sum would have been refuted above; the room is then moved to
        // touch it.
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
        // The lower limit of the room comes from the high ends of the others, the upper one from
        // their low ends; a negative factor swaps which bound of the place that moves. The note
        // names the ends used: 9 is part 2 by highs.
        if (!core.set(atLeast(place, left), *this, ends * i + (rises ? highs : lows))) return false;
        if (!core.set(atMost(place, left), *this, ends * i + (rises ? lows : highs))) return false;
    }
    return true;
}

// By the bounds of the others. Where these say more than is needed, each falls back by its share: what is learnt from
// it holds for many values then.
void RealSum::explain(const Core& core, Literal needed, int before, int note, Literals& because) const {
    const int count = static_cast<int>(parts.size()), moved = note / ends;
    // Where both ends of a part are needed, this is 0, so the one share per part isn't spent
    // twice.
    double spare = spareBounds(core, needed, before, note);
    int left = count - (moved < count);
    for (int i = 0; i < count; ++i) {
        if (i == moved) continue;
        const RealPart& part = parts[i];
        // What a part can't use passes on. With 6 to spare and whole parts with factors 2 and 1,
        // the first may fall by 1.5, falls by 1 and uses 2; the second may then fall by 4.
        const double share = spare / left-- / largestIn(part.factor);
        for (const int end : {lows, highs}) {
            if (note % ends != end && note % ends != allEnds && !part.factor.contains(0)) continue;
            const Side side = sideOf(part, end == lows);
            const Value bound = core.boundBefore(side, before), root = core.rootBound(side);
            if (bound <= root) continue;
            const Value enough = part.place.whole ? bound - static_cast<Value>(std::min(share, 0x1p60))
                                 : share > 0      ? cellOf(cellLow(bound) - share)
                                                  : bound;
            const Literal reason{side, std::max(enough, root)};
            spare -=
                largestIn(part.factor) * (numberAt(part.place, side, bound) - numberAt(part.place, side, reason.bound));
            if (reason.bound > root) because.push_back(reason);
        }
    }
    // Parts move only while the condition is true, so it belongs to the reason. When the condition
    // itself is refuted, it doesn't.
    if (moved < count && condition.exists() && condition.bound > core.rootBound(condition.side))
        because.push_back(condition);
}

// How far the sum of these ends may fall and still imply what is needed.
double RealSum::spareBounds(const Core& core, Literal needed, int before, int note) const {
    const int end = note % ends;
    if (end == allEnds) return 0;
    double sum = end == lows ? constant.low : -constant.high, size = std::fabs(sum);
    for (int i = 0; i < static_cast<int>(parts.size()); ++i) {
        const RealPart& part = parts[i];
        if (part.factor.contains(0)) return 0;
        const Side side = sideOf(part, end == lows);
        // The part that moved enters with the contrary of what is needed: the others suffice as
        // long as the sum then stays above 0. For x + y - 10 <= 0, y >= 5 and x <= 7 needed, x >=
        // 8 gives 8 + 5 - 10 = 3 to spare; less the doubt, y may fall by 2, and y >= 3 is enough.
        const Value bound = i == note / ends ? (~needed).bound : core.boundBefore(side, before);
        const double number = numberAt(part.place, side, bound);
        // The factor that makes the share least, so that the spare isn't overrated.
        const double share = number * (number > 0 ? smallestIn(part.factor) : largestIn(part.factor));
        sum += share;
        size += std::fabs(share);
    }
    return std::isfinite(size) ? std::max(sum - 4 * doubt * size, 0.0) : 0;
}

} // namespace interval
