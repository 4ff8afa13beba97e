/*
 * Numbers doubles by their bit patterns: among positive doubles the next pattern up is the next
 * double, so counting patterns keeps their order. Only magnitudes are converted; the sign is put
 * back afterwards, and low and high ends change places with it. The search helpers split intervals
 * on these numbers.
 */
#include "interval/solver/core/reals.h"
#include "interval/boxarith/boxarith.h"
#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>

namespace interval {

namespace {
constexpr double smallest = 0x1p-255;
constexpr double infinite = boxarith::first_infinite_real;
constexpr Value smallestBits = std::bit_cast<Value>(smallest);
constexpr Value lastCell = 2 * (std::bit_cast<Value>(infinite) - smallestBits) + 1; // the gap below `infinite`

double numberOf(Value evenCell) { return std::bit_cast<double>(evenCell / 2 - 1 + smallestBits); }

double lowOfPositive(Value cell) {
    if (cell > lastCell) return infinite;
    return cell < 2 ? 0 : numberOf(cell & ~Value{1});
}

double highOfPositive(Value cell) {
    if (cell > lastCell) return std::numeric_limits<double>::infinity();
    // An odd cell ends at the next even one: cell 1 reaches from 0 to cell 2, which is 2^-255.
    return cell == 0 ? 0 : numberOf(cell + (cell & 1));
}
} // namespace

Value cellOf(double number) {
    const double size = std::fabs(number);
    if (size == 0) return 0;
    Value cell = 1;
    if (size >= infinite)
        cell = realInfinity;
    else if (size >= smallest)
        cell = 2 * (std::bit_cast<Value>(size) - smallestBits + 1);
    return number < 0 ? -cell : cell;
}

double cellLow(Value cell) { return cell >= 0 ? lowOfPositive(cell) : -highOfPositive(-cell); }

double cellHigh(Value cell) { return cell >= 0 ? highOfPositive(cell) : -lowOfPositive(-cell); }

bool isInfinite(Value cell) { return cell > lastCell || cell < -lastCell; }

double roundingOf(double number) {
    constexpr int fewDigits = 20; // behind the binary point: whoever means more types many decimals
    constexpr int whole = 43; // digits before it leave a double too few behind to tell decimals from others
    int size = 0;
    std::frexp(number, &size);
    // 0.75 becomes whole and counts as exact; 0.1 gives 104857.6 and so gets a tolerance.
    const double shifted = std::ldexp(number, std::clamp(whole - size, 0, fewDigits));
    return shifted == std::trunc(shifted) ? 0 : std::fabs(number) * std::numeric_limits<double>::epsilon();
}

bool upperHalfFirst(Value low, Value high) { return low < 0 && -low >= high; }

Value middleCell(Value low, Value high) {
    // Cut right at the edge, one half holds nothing but infinite cells. From minus to plus
    // infinity neither line applies, and the scale gives 0.
    if (isInfinite(low) && !isInfinite(high)) return -lastCell - 1;
    if (isInfinite(high) && !isInfinite(low)) return lastCell;
    // The scale runs straight up to some thousands and like the logarithm beyond.
    constexpr double straight = 1e3;
    const auto scaled = [](double x) { return std::asinh(std::clamp(x, -infinite, infinite) / straight); };
    const double middle = std::sinh((scaled(cellLow(low)) + scaled(cellHigh(high))) / 2) * straight;
    // The cut belongs to the lower half, so high - 1 keeps the upper one from being empty; low
    // must be below high.
    return std::clamp(cellOf(middle), low, high - 1);
}

} // namespace interval
