/*
 * Adds, scales, multiplies and simplifies sums made of factor * variable, products of variables
 * and a constant, and bounds them by the domains in a Core. Adding only appends, so like parts may
 * stand side by side until normalise sorts and joins them; expand and reduced end with that step
 * themselves. A Product keeps its variables in slots where 0 means none. rangeOf and expand stop
 * at the first 0, so used slots must come first, which normalise ensures by sorting downwards.
 * Whole numbers are computed or checked in 128 bits before they go back into a Value.
 */
#include "interval/solver/model/sums.h"
#include "interval/boxarith/relations.h"
#include "interval/solver/model/Decimals.h"
#include "interval/solver/model/Polynomial.h"
#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <numeric>
#include <utility>

namespace interval {

using boxarith::Ints;
using boxarith::Reals;
using boxarith::relations::negated;
using Wide = __int128;

static double widthOf(Reals x) { return x.high - x.low; }
static double largestIn(Reals x) { return std::max(std::fabs(x.low), std::fabs(x.high)); }

void add(WholeSum& sum, WholeSum other, bool negative) {
    // other is a copy, so its parts can be negated in place. Its constant and products are still
    // untouched here and get their sign where they are added below.
    if (negative)
        for (Summand& part : other.parts) part.factor = -part.factor;
    sum.constant = limited(Wide{sum.constant} + (negative ? -other.constant : other.constant));
    if (sum.parts.empty())
        sum.parts = std::move(other.parts);
    else
        sum.parts.insert(sum.parts.end(), other.parts.begin(), other.parts.end());
    for (Product& product : other.products)
        sum.products.push_back({negative ? -product.factor : product.factor, product.variables});
}

void add(RealTerms& sum, RealTerms other, bool negative) {
    if (negative) other.negate();
    // The constants are joined before the roundings, because the rounding of the new constant is
    // measured at its final value. The test for two roundings above zero must also come before
    // sum.rounding changes.
    sum.constant = plus(sum.constant, other.constant);
    // The sum of two decimals is rounded, too: it never counts as one that was typed.
    if (sum.rounding > 0 && other.rounding > 0) sum.rounding += roundingOf(sum.constant.low);
    sum.rounding += other.rounding;
    if (sum.parts.empty())
        sum.parts = std::move(other.parts);
    else
        sum.parts.insert(sum.parts.end(), other.parts.begin(), other.parts.end());
}

bool scale(WholeSum& sum, Value factor) {
    // Compares with both ends, so the sign of factor doesn't matter. Everything is tested before
    // anything is multiplied: a failure halfway would otherwise leave a sum that is partly scaled.
    const auto fits = [&](Value v, Value largest = valueLimit) {
        return Wide{v} * factor <= largest && Wide{v} * factor >= -largest;
    };
    if (!fits(sum.constant)) return false;
    for (const Summand& part : sum.parts)
        if (!fits(part.factor)) return false;
    for (const Product& product : sum.products)
        if (!fits(product.factor, largestFactor)) return false;
    for (Summand& part : sum.parts) part.factor *= factor;
    for (Product& product : sum.products) product.factor *= factor;
    sum.constant *= factor;
    return true;
}

Ints rangeOf(const Core& core, const WholeSum& sum) {
    Wide low = sum.constant, high = sum.constant;
    for (const Summand& part : sum.parts) {
        // A negative factor swaps the ends: -2 * x for x in 1..3 gives a = -2 and b = -6, hence
        // -6..-2.
        const Wide a = Wide{part.factor} * core.low(part.variable), b = Wide{part.factor} * core.high(part.variable);
        low += std::min(a, b);
        high += std::max(a, b);
    }
    bool endless[2]{};
    for (const Product& product : sum.products) {
        constexpr Wide far = Wide{1} << 64;
        // Interval multiplication, one variable at a time: the extremes lie among the four
        // products of the ends. A factor of -2 with x in -3..5 gives 6 and -10, hence -10..6. A
        // variable that occurs twice counts as two independent ones, so x*x for x in -3..3 yields
        // -9..9: a valid range, but not the tightest.
        Wide least = product.factor, most = product.factor;
        for (const Variable x : product.variables) {
            if (x == 0) break;
            const Wide a = core.low(x), b = core.high(x);
            const auto [next, last] = std::minmax({least * a, least * b, most * a, most * b});
            // Held within 2^64 so that multiplying by the next 64-bit bound still has room in 128
            // bits. A later variable that is 0 brings even such an end back to 0, which is why
            // endless is decided only after the loop.
            least = std::max(next, -far);
            most = std::min(last, far);
        }
        endless[0] |= least == -far;
        endless[1] |= most == far;
        low += least;
        high += most;
    }
    // An end that was cut off at 2^64 is no real sum any more, and other parts could pull it back
    // to a believable number. It is therefore replaced by the limit itself.
    return {endless[0] ? -valueLimit : limited(low), endless[1] ? valueLimit : limited(high)};
}

WholeSum negative(WholeSum sum) {
    WholeSum result;
    add(result, std::move(sum), true);
    return result;
}

RealTerms termsOf(Place place) {
    // Without a variable the place is a plain number: its side counts as 0, and realBox turns what
    // remains into the constant.
    if (variableOf(place.term.side) == 0) {
        const auto number = [&](Side) { return Value{0}; };
        return {{}, realBox(place, number)};
    }
    return {{{{1, 1}, place}}, {0, 0}};
}

// ---- one form for each

// Known, but too large for the constant of a sum.
static bool isBeyond(const Core& core, const Product& product) {
    // Computed as a double, since several large factors could exceed even 128 bits. A single
    // variable that is still open makes the answer false, whatever the size.
    double size = std::fabs(static_cast<double>(product.factor));
    for (const Variable x : product.variables) {
        if (!core.fixed(x)) return false;
        if (x != 0) size *= std::fabs(static_cast<double>(core.low(x)));
    }
    return size > static_cast<double>(valueLimit);
}

static void normaliseProducts(const Core& core, WholeSum& sum) {
    std::vector<Product> products;
    for (Product product : std::exchange(sum.products, {})) {
        // Such a product stays whole, with its variables, though all of them are known. Folding it
        // into the constant would cut its value off at the limit.
        if (isBeyond(core, product)) {
            std::sort(product.variables.begin(), product.variables.end(), std::greater<>());
            products.push_back(product);
            continue;
        }
        // Known variables move into the factor as long as it stays within largestFactor; one that
        // doesn't fit remains a variable. With x known to be 4, 3*x*y becomes 12*y: the slot of x
        // turns 0, the sort moves it to the end, and the empty second slot shows that this is now
        // a simple part.
        for (Variable& x : product.variables) {
            if (x == 0 || !core.fixed(x)) continue;
            const Wide factor = Wide{product.factor} * core.low(x);
            if (factor > largestFactor || factor < -largestFactor) continue;
            product.factor = static_cast<Value>(factor);
            x = 0;
        }
        std::sort(product.variables.begin(), product.variables.end(), std::greater<>());
        if (product.variables[0] == 0)
            sum.constant = limited(Wide{sum.constant} + product.factor);
        else if (product.variables[1] == 0)
            sum.parts.push_back({product.factor, product.variables[0]});
        else
            products.push_back(product);
    }
    std::sort(products.begin(), products.end(),
              [](const Product& a, const Product& b) { return a.variables < b.variables; });
    for (std::size_t i = 0; i < products.size();) {
        Product joined = products[i];
        for (++i; i < products.size() && products[i].variables == joined.variables; ++i)
            joined.factor = limited(Wide{joined.factor} + products[i].factor);
        if (joined.factor != 0) sum.products.push_back(joined);
    }
}

void normalise(const Core& core, WholeSum& sum) {
    // Products come first, because those with one open variable left are appended to sum.parts and
    // must be sorted and joined with the rest.
    if (!sum.products.empty()) normaliseProducts(core, sum);
    std::sort(sum.parts.begin(), sum.parts.end(),
              [](const Summand& a, const Summand& b) { return a.variable < b.variable; });
    // Joined parts are written back into the same vector. kept never passes the groups already
    // read, so no unread part is overwritten. Parts that cancel out, as in 2*x + 3*x - 5*x,
    // vanish.
    std::size_t kept = 0;
    for (std::size_t i = 0; i < sum.parts.size();) {
        Summand joined{0, sum.parts[i].variable};
        for (; i < sum.parts.size() && sum.parts[i].variable == joined.variable; ++i)
            joined.factor = limited(Wide{joined.factor} + sum.parts[i].factor);
        if (core.fixed(joined.variable))
            sum.constant = limited(sum.constant + Wide{joined.factor} * core.low(joined.variable));
        else if (joined.factor != 0)
            sum.parts[kept++] = joined;
    }
    sum.parts.resize(kept);
}

// A whole variable at its limit may lie far beyond it: it is no number.
void normalise(const Core& core, RealTerms& sum) {
    for (RealPart& part : sum.parts) {
        const Place place =
            std::exchange(part.place, {interval::term(variableOf(part.place.term.side)), part.place.whole});
        // The offset is multiplied by the factor before its sign may change below. With a factor
        // of 2, the place -x + 5 adds 10 to the constant and leaves -2 * x.
        if (place.term.offset != 0) {
            const Reals offset = boxarith::to_reals({place.term.offset, place.term.offset});
            sum.constant = plus(sum.constant, times(part.factor, offset));
        }
        if (place.term.side & 1) part.factor = negated(part.factor);
    }
    // Stable, so that like parts are added in the order they came: sums of doubles may depend on
    // it.
    std::stable_sort(sum.parts.begin(), sum.parts.end(),
                     [](const RealPart& a, const RealPart& b) { return a.place.term.side < b.place.term.side; });
    std::size_t kept = 0;
    for (std::size_t i = 0; i < sum.parts.size();) {
        RealPart joined = sum.parts[i];
        // The largest factor that went in tells how much was cancelled. What is left is judged
        // against it, not against its own size.
        double largest = largestIn(joined.factor);
        for (++i; i < sum.parts.size() && sum.parts[i].place.term == joined.place.term; ++i) {
            joined.factor = plus(joined.factor, sum.parts[i].factor);
            largest = std::max(largest, largestIn(sum.parts[i].factor));
        }
        if (largestIn(joined.factor) <= decimalDoubt * largest) continue; // 3 * x / 3 - x is 0
        if (largestIn(joined.factor) < largest) // 5.4 - 5.3 is 0.1, though their doubles say 0.10000000000000053
            joined.factor = meantBy(joined.factor, decimalDoubt * largest);
        const Reals factor = joined.factor;
        const bool isBeyond = joined.place.whole && std::abs(core.low(joined.place.term)) >= valueLimit;
        if (!core.fixed(joined.place.term) || isBeyond) {
            sum.parts[kept++] = joined;
            continue;
        }
        const Reals value = realBox(joined.place, [&](Side side) { return core.bound(side); });
        sum.constant = plus(sum.constant, times(factor, value));
        // Two errors add up: that of the value, multiplied by the factor, and the width of the
        // factor, multiplied by the value.
        if (value.fixed())
            sum.rounding += roundingOf(value.low) * std::fabs(factor.high) + widthOf(factor) * std::fabs(value.low);
    }
    sum.parts.resize(kept);
}

// ---- products of sums

std::optional<WholeSum> expand(const Core& core, const WholeSum& x, const WholeSum& y) {
    constexpr std::size_t most = 24;
    constexpr double largest = 0x1p180;
    // Turns everything into products, the constant into one without variables, so that one double
    // loop multiplies all. (x + 2) * (y - 3) becomes x*y - 3*x + 2*y - 6. A sum that is 0 yields
    // no products, and so the result is 0.
    const auto all = [](const WholeSum& sum) {
        std::vector<Product> products = sum.products;
        for (const Summand& part : sum.parts) products.push_back({part.factor, {part.variable}});
        if (sum.constant != 0) products.push_back({sum.constant});
        return products;
    };
    const std::vector<Product> xs = all(x), ys = all(y);
    if (xs.size() * ys.size() > most) return {};
    WholeSum result;
    for (const Product& a : xs)
        for (const Product& b : ys) {
            const Wide factor = Wide{a.factor} * b.factor;
            const auto used = [](const Product& p) {
                return std::find(p.variables.begin(), p.variables.end(), 0) - p.variables.begin();
            };
            if (used(a) + used(b) > mostFactors || factor > largestFactor || factor < -largestFactor) return {};
            Product product{static_cast<Value>(factor), a.variables};
            std::copy_n(b.variables.begin(), used(b), product.variables.begin() + used(a));
            result.products.push_back(product);
        }
    normalise(core, result);
    // Measured only now, after like products have been joined and may have cancelled each other.
    if (sizeOf(core, result) > largest) return {};
    return result;
}

std::optional<WholeSum> reduced(const Core& core, const WholeSum& sum) {
    struct Part {
        Value factor;
        std::map<Variable, int> powers;
    };
    // Needs at least one part or product, since parts[0] is read below. The constant isn't looked
    // at, so the sign is kept only for sums whose constant is 0.
    std::vector<Part> parts;
    for (const Summand& part : sum.parts) parts.push_back({part.factor, {{part.variable, 1}}});
    for (const Product& product : sum.products) {
        parts.push_back({product.factor, {}});
        for (const Variable x : product.variables)
            if (x != 0) ++parts.back().powers[x];
    }
    bool changed = false;
    // Loops over a copy, because the powers are lowered meanwhile. Only variables of the first
    // part can be shared by all; where another part lacks x, powers[x] creates a 0 and shared
    // becomes 0. Dividing by x keeps the sign only if x is above zero.
    for (const auto& [x, exponent] : std::map(parts[0].powers)) {
        int shared = exponent;
        for (Part& part : parts) shared = std::min(shared, part.powers[x]);
        if (shared == 0 || core.low(x) <= 0) continue;
        for (Part& part : parts) part.powers[x] -= shared;
        changed = true;
    }
    // For a and b not below zero, a^n - b^n has the sign of a - b. The gcd of all exponents is
    // that n: x*x - y*y gives 2, and x - y remains. One variable that may be negative sets power
    // to 1, and no later gcd raises it again.
    if (parts.size() == 2 && parts[0].factor == -parts[1].factor) {
        int power = 0;
        for (const Part& part : parts)
            for (const auto& [x, exponent] : part.powers) power = core.low(x) < 0 ? 1 : std::gcd(power, exponent);
        // power is 0 if no exponent is left, hence the divisor of at least 1.
        for (Part& part : parts)
            for (auto& [x, exponent] : part.powers) exponent /= std::max(power, 1);
        changed |= power > 1;
    }
    if (!changed) return {};
    WholeSum result;
    for (const Part& part : parts) {
        result.products.push_back({part.factor});
        auto place = result.products.back().variables.begin();
        for (const auto& [x, exponent] : part.powers) place = std::fill_n(place, exponent, x);
    }
    normalise(core, result);
    return result;
}

} // namespace interval
