/*
 * Keeps x op y = z in step with its bounds, together with the truth that x op y has a value.
 * Propagation reads the bounds of now, first settles that truth as far as they allow, and narrows
 * the three places once it holds. An explanation runs the same computation again on weaker bounds;
 * for that, narrowing and the test for a value take the bounds as a function instead of reading
 * the core.
 */
#include "interval/solver/model/Relation.h"
#include <algorithm>
#include <utility>

namespace interval {

using boxarith::Ints;
using boxarith::Operation;
using boxarith::Reals;

namespace {
constexpr int findsValue = 0, findsDefinition = 1; // notes: what was found
constexpr int mostHalves = 4;                      // finer ones cost more than they tell

// Zero, or what is left of the gap next to it when that was multiplied.
bool isNearZero(const Core& core, const Place& place) {
    static const Value near = cellOf(0x1p-200);
    return !place.whole && core.low(place.term) >= -near && core.high(place.term) <= near;
}
} // namespace

// One real place, or an operation that leaves the whole numbers, is enough to have the entire
// relation computed in doubles.
Relation::Relation(Operation operation, Place x, Place y, Place z, Literal defined)
    : operation(operation),
      x(x),
      y(y),
      z(z),
      defined(defined),
      whole(x.whole && y.whole && z.whole && boxarith::keeps_whole(operation)) {}

void Relation::post(Core& core, Operation operation, Place x, Place y, Place z, Literal defined) {
    std::unique_ptr<Relation> relation(new Relation(operation, x, y, z, defined));
    std::vector<Side> watched;
    // Narrowing reads both ends of each place, so both sides are watched; a variable that stands
    // at two places, as in x * x, is entered once.
    for (const Place& place : {x, y, z})
        for (const Side side : {place.term.side, opposite(place.term.side)})
            if (variableOf(side) != 0 && std::find(watched.begin(), watched.end(), side) == watched.end())
                watched.push_back(side);
    if (variableOf(defined.side) != 0) watched.insert(watched.end(), {defined.side, opposite(defined.side)});
    core.post(std::move(relation), watched);
}

template <class BoundOf>
Relation::Boxes Relation::narrowed(BoundOf bound) const {
    if (whole) {
        Boxes boxes{wholeBox(x, bound), wholeBox(y, bound), wholeBox(z, bound), true};
        boxes.possible = boxarith::narrow(operation, boxes.x, boxes.y, boxes.z);
        return boxes;
    }
    Reals a = realBox(x, bound), b = realBox(y, bound), c = realBox(z, bound);
    if (!boxarith::narrow(operation, a, b, c)) return {{}, {}, {}, false};
    // Where an end has not moved its cell hasn't either, though the cell's own end may be wider.
    const auto left = [&](const Place& place, Reals box) {
        return wholeBox(place, bound).shared(numbersIn(place, box));
    };
    const Boxes boxes{left(x, a), left(y, b), left(z, c), true};
    // The part shared with the old box can be empty though narrow still saw a solution, so it is
    // checked again.
    return {boxes.x, boxes.y, boxes.z, !boxes.x.empty() && !boxes.y.empty() && !boxes.z.empty()};
}

template <class BoundOf>
bool Relation::alwaysDefined(BoundOf bound) const {
    if (whole) return boxarith::always_defined(operation, wholeBox(x, bound), wholeBox(y, bound));
    return boxarith::always_defined(operation, realBox(x, bound), realBox(y, bound));
}

bool Relation::propagate(Core& core) {
    const auto now = [&](Side side) { return core.bound(side); };
    // Comes before the test for false: if the relation is stated to have no value but has one for
    // all x and y left, setting the literal fails, and that is the contradiction.
    if (!core.isTrue(defined) && alwaysDefined(now) && !core.set(defined, *this, findsDefinition)) return false;
    if (core.isFalse(defined)) return true;
    // Beside a divisor of zero any number would do as 0 / 0: y * y / y = 5 would hold for y = 0.
    if (operation == Operation::divide && isNearZero(core, y)) return core.set(~defined, *this, findsValue);
    const Boxes boxes = narrowed(now);
    if (!boxes.possible) return core.set(~defined, *this, findsValue);
    if (!core.isTrue(defined)) return true;
    return core.set(atLeast(x, boxes.x), *this) && core.set(atMost(x, boxes.x), *this) &&
           core.set(atLeast(y, boxes.y), *this) && core.set(atMost(y, boxes.y), *this) &&
           core.set(atLeast(z, boxes.z), *this) && core.set(atMost(z, boxes.z), *this);
}

// On either side a greater bound is the stronger one, so a box that gives more than was needed
// will do as well. An impossible box implies anything, which covers ~defined.
bool Relation::implies(const Boxes& boxes, Literal needed) const {
    if (!boxes.possible) return true;
    for (const auto& [place, box] : {std::pair{&x, &boxes.x}, std::pair{&y, &boxes.y}, std::pair{&z, &boxes.z}}) {
        const Literal low = atLeast(*place, *box), high = atMost(*place, *box);
        if (low.side == needed.side && low.bound >= needed.bound) return true;
        if (high.side == needed.side && high.bound >= needed.bound) return true;
    }
    return false;
}

void Relation::explain(const Core& core, Literal needed, int before, int note, Literals& because) const {
    // The bounds that count, at that time; one after the other goes back as far as that does no harm: to its root
    // value, or by halves. What is learnt from it holds for many values then.
    Literals bounds;
    for (const Place& place : {x, y, z})
        for (const Side side : {place.term.side, opposite(place.term.side)}) {
            const bool known = std::any_of(bounds.begin(), bounds.end(), [&](Literal l) { return l.side == side; });
            const Value bound = core.boundBefore(side, before);
            if (!known && bound > core.rootBound(side)) bounds.push_back({side, bound});
        }
    const auto bound = [&](Side side) {
        for (const Literal l : bounds)
            if (l.side == side) return l.bound;
        return core.rootBound(side);
    };
    const auto follows = [&] {
        if (note == findsDefinition) return alwaysDefined(bound);
        return implies(narrowed(bound), needed);
    };
    // If the finding doesn't follow again, say because a divisor near zero was refused without
    // narrowing, all bounds stay as they were. Otherwise each is weakened with the earlier ones
    // already weak, so that together they still suffice.
    if (follows())
        for (Literal& l : bounds) {
            Value tooWeak = core.rootBound(l.side), enough = std::exchange(l.bound, tooWeak);
            if (follows()) continue;
            // With a root value of 0, a bound of 100 and 60 needed, it tries 50, 75, 62 and 56 and
            // keeps 62, the weakest that was seen to do.
            for (int halves = 0; halves < mostHalves && tooWeak + 1 < enough; ++halves) {
                l.bound = tooWeak + (enough - tooWeak) / 2;
                (follows() ? enough : tooWeak) = l.bound;
            }
            l.bound = enough;
        }
    for (const Literal l : bounds)
        if (l.bound > core.rootBound(l.side)) because.push_back(l);
    // A value follows only where the relation is defined, so that is part of the reason; ~defined
    // can't rest on its own opposite.
    const bool given = note == findsValue && needed != ~defined;
    if (given && defined.bound > core.rootBound(defined.side)) because.push_back(defined);
}

} // namespace interval
