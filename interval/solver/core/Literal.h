#pragma once
#include <cstdint>
#include <vector>

// The words in which everything inside the solver speaks: variables, their two sides, and literals over bounds.
//
// All variables are integers of 64 bits; booleans are 0 or 1, reals are numbered cells (reals.h). A variable x has
// two sides: side 2x carries low(x), side 2x+1 carries low(-x), which is -high(x). So every rule is written once, for
// lower bounds, and holds for upper bounds on the opposite side.
//
// A literal (side, b) says "low(side) >= b". Its opposite is (opposite side, 1 - b). No table of literals exists.
namespace interval {

using Value = std::int64_t;
using Variable = std::int32_t;
using Side = std::int32_t;

// Every bound lies within [-valueLimit, valueLimit], so sums and differences of two never overflow.
inline constexpr Value valueLimit = (Value{1} << 62) - 1;

constexpr Side lowSide(Variable x) { return 2 * x; }
constexpr Side highSide(Variable x) { return 2 * x + 1; }
constexpr Side opposite(Side side) { return side ^ 1; }
constexpr Variable variableOf(Side side) { return side >> 1; }

struct Literal {
    Side side = -1;
    Value bound = 0;

    constexpr bool exists() const { return side >= 0; }
    constexpr Literal operator~() const { return {opposite(side), 1 - bound}; }
    constexpr bool operator==(const Literal&) const = default;
};
using Literals = std::vector<Literal>;

inline constexpr Literal noLiteral{};
constexpr Literal atLeast(Variable x, Value v) { return {lowSide(x), v}; }
constexpr Literal atMost(Variable x, Value v) { return {highSide(x), -v}; }
constexpr Literal holds(Variable boolean) { return {lowSide(boolean), 1}; }
constexpr Literal fails(Variable boolean) { return {highSide(boolean), 0}; }
inline Literals opposites(Literals all) { // one of them holds, unless all of those do
    for (Literal& l : all) l = ~l;
    return all;
}

// x + offset or -x + offset: starts, ends and constants in one form. A constant is a shift of the variable `zero`.
struct Term {
    Side side = 0;
    Value offset = 0;

    constexpr Term operator+(Value d) const { return {side, offset + d}; }
    constexpr Term operator-() const { return {opposite(side), -offset}; }
    constexpr bool operator==(const Term&) const = default;
};
constexpr Term term(Variable x) { return {lowSide(x), 0}; }
constexpr Literal atLeast(Term t, Value v) { return {t.side, v - t.offset}; }
constexpr Literal atMost(Term t, Value v) { return {opposite(t.side), t.offset - v}; }

} // namespace interval
