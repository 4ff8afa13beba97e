/*
 * Converts truth values, integers, reals and their intervals into each other, into readable text
 * and into hexadecimal text, and back. The format supplies the infinities, the precision and the
 * rounding, so a value should be read and written with the same one. Decimal text of integers and
 * reals is parsed by s2ir alone, and the narrower readers reduce its interval. Decimal writing may
 * round, whereas the hexadecimal forms of integers and reals keep every bit. The validity checks
 * post an error and return false, while check() silently moves a number into range.
 */
#include "scheduler/base/intervals.h"

#include "scheduler/base/TError.h"
#include "scheduler/base/TIValueFormat.h"
#include "scheduler/base/text.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <locale.h>

TIInt ib2ii(TIBool value) {
    switch (value) {
    case ibFalse:
        return iint(0);
    case ibUndefined:
        return iint(0, 1);
    // Everything but false and undefined counts as true, the contradiction included.
    default:
        return iint(1);
    }
}

TIReal ib2ir(TIBool value) {
    const TIInt bounds = ib2ii(value);
    return ireal(bounds.lo, bounds.hi);
}

double i2r(int value, const TIValueFormat* format) {
    const TIValueFormat& f = formatOr(format);
    // The two infinities are ordinary numbers of different size, so they are exchanged for each
    // other rather than converted.
    return value == -f.intInfinity ? -f.realInfinity : value == f.intInfinity ? f.realInfinity : value;
}

// The rounding argument is ignored: the cast cuts toward zero, 2.7 to 2 and -2.7 to -2.
int r2i(const double& value, const TIValueFormat* format, TIValueRound) {
    const TIValueFormat& f = formatOr(format);
    // NaN must go first: it fails every comparison below, and casting it to int is undefined.
    if (std::isnan(value)) return 0;
    // Values at or beyond an infinity end here, which keeps the final cast within the range of an
    // int.
    if (value <= -f.intInfinity || value == -f.realInfinity) return -f.intInfinity;
    if (value >= f.intInfinity || value == f.realInfinity) return f.intInfinity;
    return int(value);
}

TIReal i2ir(int value, const TIValueFormat* format) { return ireal(i2r(value, format)); }
TIInt r2ii(const double& value, const TIValueFormat* format) { return iint(r2i(value, format)); }
// An interval without any restriction has no useful lower bound and gives 0; any other is
// represented by its lower bound.
int ii2i(const TIInt& value, const TIValueFormat* format) { return isEmpty(value, format) ? 0 : value.lo; }
double ir2r(const TIReal& value, const TIValueFormat* format) { return isEmpty(value, format) ? 0 : value.lo; }

TIReal ii2ir(const TIInt& value, const TIValueFormat* format) {
    return ireal(i2r(value.lo, format), i2r(value.hi, format));
}

TIInt ir2ii(const TIReal& value, const TIValueFormat* format) {
    return iint(r2i(value.lo, format), r2i(value.hi, format));
}

bool isEqual(const double& a, const double& b, const TIValueFormat* format) {
    // The comparison is strict: a difference of exactly the precision is already unequal. NaN
    // equals nothing, itself included.
    return std::abs(a - b) < formatOr(format).getAbsolutePrecision();
}

bool isEqual(const TIReal& a, const TIReal& b, const TIValueFormat* format) {
    return isEqual(a.lo, b.lo, format) && isEqual(a.hi, b.hi, format);
}

// Empty means that nothing is known: the interval spans everything from minus to plus infinity. It
// does not mean an interval without values.
bool isEmpty(const TIInt& value, const TIValueFormat* format) {
    const int infinity = formatOr(format).intInfinity;
    return value.lo == -infinity && value.hi == infinity;
}

bool isEmpty(const TIReal& value, const TIValueFormat* format) {
    const double infinity = formatOr(format).realInfinity;
    return isEqual(value, ireal(-infinity, infinity), format);
}

bool isExact(const TIReal& value, const TIValueFormat* format) {
    const TIValueFormat& f = formatOr(format);
    const double width = std::abs(value.hi - value.lo);
    if (width < f.getAbsolutePrecision()) return true;
    // The larger bound scales the tolerance. With a precision of 0.001, 1000 to 1000.5 is 0.5
    // wide, more than 0.001 but less than 0.001 * 1000.5, so it is exact only under
    // scaledAbsolute.
    const double magnitude = std::abs(value.lo <= value.hi ? value.hi : value.lo);
    return f.scaledAbsolute && width < f.getAbsolutePrecision() * magnitude;
}

namespace {

// Messages of the module "ITYPES".
enum class Fault { Reversed = 1, IntegerTooSmall, IntegerTooLarge, RealTooSmall, RealTooLarge };

// Returns false so that a check can post and fail in one expression. The order of Fault gives the
// message number, so a new fault belongs at its end.
bool post(Fault fault) {
    setLastError("ITYPES", int(fault));
    return false;
}

} // namespace

bool isValid(int value, const TIValueFormat* format) {
    const int infinity = formatOr(format).intInfinity;
    if (value < -infinity) return post(Fault::IntegerTooSmall);
    if (value > infinity) return post(Fault::IntegerTooLarge);
    return true;
}

bool isValid(const TIInt& value, const TIValueFormat* format) {
    // Stops at the first fault, so the posted error is that of the lower bound when both are out
    // of range.
    if (!isValid(value.lo, format) || !isValid(value.hi, format)) return false;
    return value.lo <= value.hi || post(Fault::Reversed);
}

bool isValid(const double& value, const TIValueFormat* format) {
    const TIValueFormat& f = formatOr(format);
    // One precision of slack lets an infinity pass that was slightly changed by arithmetic.
    const double limit = f.realInfinity + f.getAbsolutePrecision();
    // Written as a negation so that NaN, which fails every comparison, is refused too.
    if (!(value >= -limit)) return post(Fault::RealTooSmall);
    if (value > limit) return post(Fault::RealTooLarge);
    return true;
}

bool isValid(const TIReal& value, const TIValueFormat* format) {
    if (!isValid(value.lo, format) || !isValid(value.hi, format)) return false;
    return value.lo <= value.hi || post(Fault::Reversed);
}

void check(int& value, const TIValueFormat* format) {
    const int infinity = formatOr(format).intInfinity;
    // Unlike isValid, this leaves the last error alone.
    value = std::clamp(value, -infinity, infinity);
}

void check(double& value, const TIValueFormat* format) {
    const double infinity = formatOr(format).realInfinity;
    value = std::clamp(value, -infinity, infinity);
}

namespace {

// Rounds to a multiple of the step. A number that is one already, but for the last bits of the division, stays:
// 0.3 rounded down to tenths is 0.3.
double roundTo(double x, double step, TIValueRound round) {
    const double steps = x / step;
    // Halves go up, also below zero: 2.5 becomes 3 and -2.5 becomes -2.
    const double nearest = std::floor(steps + 0.5);
    // 0.3 / 0.1 comes out just below 3, and floor alone would make 0.2 of it. The gap to 3 is
    // within the noise, so 3 steps are taken. The noise grows with the quotient, as its rounding
    // error does.
    const double noise = 8 * std::numeric_limits<double>::epsilon() * std::abs(steps);
    if (round != vrNearest && round != vrUp && round != vrDown) return x;
    if (round == vrNearest || std::abs(steps - nearest) <= noise) return nearest * step;
    return (round == vrUp ? std::ceil(steps) : std::floor(steps)) * step;
}

// The power of ten that leaves a number the significant digits of the precision.
double decimalStep(double x, double precision) {
    // With a precision of 0.001, 123456 gives 123.456, whose logarithm 2.09 is cut to 2: the step
    // is 100. Zero has no logarithm; any step other than zero leaves it zero, so 10 serves.
    return x == 0 ? 10 : std::pow(10.0, std::trunc(std::log10(std::abs(x) * precision)));
}

} // namespace

dstring b2s(bool value, const TIValueFormat*) { return value ? "true" : "false"; }

dstring ib2s(TIBool value, const TIValueFormat*) {
    switch (value) {
    case ibFalse:
        return "false";
    case ibTrue:
        return "true";
    case ibUndefined:
        return "undef";
    default:
        return "contr";
    }
}

dstring i2s(int value, const TIValueFormat* format, TIValueRound round) {
    const TIValueFormat& f = formatOr(format);
    if (value == -f.intInfinity) return f.minusInfinityText;
    if (value == f.intInfinity) return f.plusInfinityText;
    const double precision = f.getRelativePrecision();
    // Up to 1 / precision a number has no digits to lose and is written in full. The cast to
    // double comes before abs because the smallest int has no positive counterpart.
    if (f.getRelativeDigits() == -1 || std::abs(double(value)) <= 1 / precision) return dstring(value);
    // At a precision of 0.001, 123456 becomes 123400 rounded down and 123500 rounded up.
    return dstring(long(roundTo(value, decimalStep(value, precision), round))); // may exceed an int
}

dstring r2s(double value, const TIValueFormat* format, TIValueRound round) {
    const TIValueFormat& f = formatOr(format);
    // Anything beyond an infinity is written as that infinity, not as a number.
    if (value <= -f.realInfinity) return f.minusInfinityText;
    if (value >= f.realInfinity) return f.plusInfinityText;
    if (f.getAbsoluteDigits() != -1) {
        const double precision = f.getAbsolutePrecision();
        // Under scaledAbsolute the requested direction is not used: the value goes to the nearest
        // multiple of the precision and then to the nearest decimal step of its own size.
        value = roundTo(value, precision, f.scaledAbsolute ? vrNearest : round);
        if (f.scaledAbsolute) value = roundTo(value, decimalStep(value, precision), vrNearest);
    }
    // Comes last and works on the result above, so when both kinds of digits are set, the coarser
    // rounding decides.
    if (f.getRelativeDigits() != -1) value = roundTo(value, decimalStep(value, f.getRelativePrecision()), round);
    value += 0.0; // no "-0"

    char text[64];
    // This limit also hides the last bits left by the multiplication in roundTo, such as
    // 0.30000000000000004. Even 40 digits with sign, point, leading zeros and exponent fit into
    // the buffer, so to_chars can't run out of room.
    const int digits = std::clamp(f.digits + 1, 1, 40);
    *std::to_chars(text, text + sizeof text - 1, value, std::chars_format::general, digits).ptr = 0;
    return text;
}

namespace {

template <class Interval, class Write>
dstring writeInterval(const Interval& value, bool isExact, const TIValueFormat* format, TIValueBound bound,
                      Write write) {
    // An exact interval is written as one number, whichever bound was asked for.
    if (isExact) return write(value.lo, format, vrNearest);
    if (bound == vbLower) return write(value.lo, format, vrDown);
    if (bound == vbUpper) return write(value.hi, format, vrUp);
    if (bound != vbBoth) return {};
    const TIValueFormat& f = formatOr(format);
    // The lower bound is rounded down and the upper one up, so the text covers the interval: 1.24
    // to 1.31 in tenths gives 1.2 and 1.4.
    const dstring both = write(value.lo, format, vrDown) + f.separator + write(value.hi, format, vrUp);
    return f.brackets ? "[" + both + "]" : both;
}

} // namespace

dstring ii2s(const TIInt& value, const TIValueFormat* format, TIValueBound bound) {
    // Integer bounds must match exactly; the precision plays no part here as it does for reals.
    return writeInterval(value, value.lo == value.hi, format, bound, i2s);
}

dstring ir2s(const TIReal& value, const TIValueFormat* format, TIValueBound bound) {
    return writeInterval(value, isExact(value, format), format, bound, r2s);
}

namespace {

constexpr const char* whiteSpace = " \t\n\v\f\r";

// Reads a decimal number behind white space and moves p behind it. Words such as "inf" and "nan" are no numbers.
bool scanReal(const char*& p, double& value) {
    // strtod follows the program's locale, where the decimal point may be a comma. This locale is
    // created once, at the first call, and kept.
    static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
    const auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
    const char* start = p + std::strspn(p, whiteSpace);
    const char* digits = start + (*start == '+' || *start == '-');
    // Looks at the character behind an optional sign and point: "-.5" passes, "-" and "." don't.
    // On failure neither p nor value has changed, which s2ir relies on.
    if (!isDigit(digits[*digits == '.'])) return false;
    const bool isHexadecimal = digits[0] == '0' && (digits[1] == 'x' || digits[1] == 'X');
    char* end;
    // strtod would take 0x10 as sixteen. Here only the 0 is read, and p stops at the x.
    value = isHexadecimal ? 0 : strtod_l(start, &end, plain);
    p = isHexadecimal ? digits + 1 : end;
    return true;
}

} // namespace

bool s2b(const dstring& text) { return leadingInt(text) != 0; }
TIBool s2ib(const dstring& text) { return TIBool(leadingInt(text)); }
// Goes through the real interval: "2.7" gives 2, "[3,5]" gives 3, and text without a number gives
// 0 by way of the empty interval. A double holds every int exactly, so the detour loses nothing.
int s2i(const dstring& text, const TIValueFormat* format) { return ii2i(s2ii(text, format), format); }
TIInt s2ii(const dstring& text, const TIValueFormat* format) { return ir2ii(s2ir(text, format), format); }
double s2r(const dstring& text, const TIValueFormat* format) { return ir2r(s2ir(text, format), format); }

TIReal s2ir(const dstring& text, const TIValueFormat* format) {
    const double infinity = formatOr(format).realInfinity;
    // Starts unbounded, so a bound that can't be read stays infinite: "[2" runs from 2 to plus
    // infinity, and text without a number gives the empty interval.
    TIReal result = ireal(-infinity, infinity);
    const char* p = text.view().data();
    // The bracket counts only as the very first character. Without it a single number gives both
    // bounds.
    if (*p != '[') {
        if (scanReal(p, result.lo)) result.hi = result.lo;
        return result;
    }
    // If the lower bound can't be read, the upper one isn't tried and the whole range is returned.
    if (!scanReal(++p, result.lo)) return result;
    p += std::strspn(p, whiteSpace);
    // Only a comma parts the bounds, whatever separator the format writes. The closing bracket is
    // not looked for.
    if (*p == ',') scanReal(++p, result.hi);
    return result;
}

namespace {

dstring hexadecimal(std::uint32_t value) {
    // Eight digits and the terminator. The width is fixed with leading zeros because h2r finds the
    // second half by its position.
    char digits[9];
    std::snprintf(digits, sizeof digits, "%08X", unsigned(value));
    return digits;
}

// Two words parted by white space.
template <class Interval, class Read>
Interval readWords(const dstring& text, Read read) {
    dstring::token word;
    Interval result{};
    // getToken continues from the position kept in word, so the second call finds the second word.
    // A missing word leaves its bound as initialized.
    if (text.getToken(word, whiteSpace)) result.lo = read(word.value);
    if (text.getToken(word, whiteSpace)) result.hi = read(word.value);
    return result;
}

} // namespace

dstring b2h(bool value) { return value ? "1" : "0"; }
// One digit gets a leading zero, so 1 is written as 01.
dstring ib2h(TIBool value) { return (value >= 0 && value < 10 ? "0" : "") + dstring(int(value)); }
dstring i2h(int value) { return hexadecimal(std::uint32_t(value)); }
dstring ii2h(const TIInt& value) { return i2h(value.lo) + " " + i2h(value.hi); }
dstring r2h(const double& value) {
    // Takes the bit pattern, high half first: 1.0 is written as 3FF0000000000000. Reading it back
    // gives the same double, without the rounding of r2s.
    const auto bits = std::bit_cast<std::uint64_t>(value);
    return hexadecimal(std::uint32_t(bits >> 32)) + hexadecimal(std::uint32_t(bits));
}
dstring ir2h(const TIReal& value) { return r2h(value.lo) + " " + r2h(value.hi); }

bool h2b(const dstring& text) { return s2b(text); }
TIBool h2ib(const dstring& text) { return s2ib(text); }
// FFFFFFFF, as i2h writes -1, becomes -1 again in the cast to int.
int h2i(const dstring& text) { return int(x2l(text.str())); }
TIInt h2ii(const dstring& text) { return readWords<TIInt>(text, h2i); }
double h2r(const dstring& text) {
    const std::uint64_t high = x2l(text.str());
    // r2h writes each half as exactly eight digits, so the low one starts at character 8. Both are
    // held in 64 bits so that the shift below keeps the high half.
    const std::uint64_t low = x2l(text.subString(8).str());
    return std::bit_cast<double>(high << 32 | low);
}
TIReal h2ir(const dstring& text) { return readWords<TIReal>(text, h2r); }
