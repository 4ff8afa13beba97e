// An interval of whole or real numbers, and the operations of models on such intervals.
//
// Forward, `apply` encloses every value that an operation can take. Backward, `narrow` takes a relation x op y = z
// and cuts from each of the three what the other two exclude. Nothing possible is ever lost: real bounds are rounded
// outward, but a result that a double holds exactly stays exact, so 1.5 * 2 is the point 3 and not a small interval
// around it. On three single numbers `narrow` decides whether the relation holds.
//
// An operation without a value (1/0, 0/0, the root of -1) has an empty result, and its relation holds for no z. Whole
// numbers beyond `largest_whole` count as that one, so that comparisons with them stay right.
#pragma once

#include <algorithm>
#include <cstdint>

namespace boxarith {

// The numbers are the codes that models use. Those from `absolute` on are functions with a name.
enum class Operation : std::uint32_t {
    plus = 4,
    times = 5,
    divide = 6,
    minus = 7,
    power = 8,
    positive = 30,
    minimum = 38,
    maximum = 39,
    absolute = 64,
    modulo,
    floor,
    ceil,
    sqrt,
    exp,
    log,
    sin,
    cos,
    tan,
    asin,
    acos,
    atan,
};

template <class Number>
struct Box {
    Number low;
    Number high;

    bool empty() const { return low > high; }
    bool fixed() const { return low == high; }
    bool contains(Number value) const { return low <= value && value <= high; }
    bool operator==(const Box&) const = default;

    Box shared(const Box& other) const { return {std::max(low, other.low), std::min(high, other.high)}; }
    Box hull(const Box& other) const {
        if (empty()) return other;
        if (other.empty()) return *this;
        return {std::min(low, other.low), std::max(high, other.high)};
    }
    static Box nothing() { return {1, 0}; }
};

using Ints = Box<std::int64_t>;
using Reals = Box<double>;

// Results of whole-number operations lie within plus or minus this; sums of two of them still fit 64 bits.
inline constexpr std::int64_t largest_whole = (std::int64_t{1} << 62) - 1;

// Whether the operation takes whole numbers to a whole number. The others know real numbers only.
bool keeps_whole(Operation operation);

// All values of x op y; operations with one operand ignore y. Empty when it has no value for any x and y.
Ints apply(Operation operation, Ints x, Ints y);
Reals apply(Operation operation, Reals x, Reals y);

// Narrows x, y and z by x op y = z. False when nothing is left; the boxes are then of no use.
bool narrow(Operation operation, Ints& x, Ints& y, Ints& z);
bool narrow(Operation operation, Reals& x, Reals& y, Reals& z);

// Whether x op y has a value for every x and y of the boxes.
bool always_defined(Operation operation, Ints x, Ints y);
bool always_defined(Operation operation, Reals x, Reals y);

// The smallest real interval around whole numbers, and the whole numbers within a real one.
Reals to_reals(Ints whole);
Ints to_ints(Reals real);

// Arithmetic here counts on rounding to nearest. Stands at the entry of everything that computes and puts the
// caller's mode back at the end.
class NearestRounding {
public:
    NearestRounding();
    ~NearestRounding();
    NearestRounding(const NearestRounding&) = delete;
    NearestRounding& operator=(const NearestRounding&) = delete;

private:
    int callers;
};

} // namespace boxarith
