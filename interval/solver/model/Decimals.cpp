#include "interval/solver/model/Decimals.h"
#include "interval/solver/model/sums.h"
#include <cmath>
#include <numeric>
#include <utility>

namespace interval {

using boxarith::Reals;

namespace {

struct Fraction {
    Value numerator, denominator;
};

// The simplest one that the number may stand for, which was rounded so much on the way.
std::optional<Fraction> fractionOf(Reals number, double rounding = 0) {
    constexpr double largest = 1e6;
    const double middle = (number.low + number.high) / 2, size = std::fabs(middle);
    const double doubt = decimalDoubt * size + rounding;
    if (!(size < 1e12) || number.high - number.low > 2 * doubt) return {};
    // Continued fractions come nearer and nearer.
    double rest = size, before = 0, denominator = 1;
    for (;;) {
        const double numerator = std::round(size * denominator);
        if (std::fabs(size - numerator / denominator) <= doubt)
            return Fraction{static_cast<Value>(middle < 0 ? -numerator : numerator), static_cast<Value>(denominator)};
        rest = 1 / (rest - std::floor(rest));
        before = std::exchange(denominator, std::floor(rest) * denominator + before);
        if (!(denominator <= largest)) return {};
    }
}

// Another fraction may lie as near to the same double: the more digits, the sooner. Decimals are so few that they may
// have more of them.
bool isSure(const std::optional<Fraction>& fraction) {
    constexpr Value finest = 1'000'000;
    constexpr double most = 1e10, mostOfDecimal = 1e14;
    if (!fraction) return false;
    const bool isDecimal = finest % fraction->denominator == 0;
    return std::fabs(static_cast<double>(fraction->numerator)) * static_cast<double>(fraction->denominator) <=
           (isDecimal ? mostOfDecimal : most);
}

// All of them times their common denominator.
struct WholeFactors {
    std::vector<Value> factors;
    Value scale = 1;
};
std::optional<WholeFactors> wholeFactors(const std::vector<std::optional<Fraction>>& fractions) {
    constexpr Value mostScale = 1'000'000'000;
    WholeFactors result;
    for (const std::optional<Fraction>& fraction : fractions) {
        if (!fraction) return {};
        result.scale = std::lcm(result.scale, fraction->denominator);
        if (result.scale > mostScale) return {};
    }
    for (const std::optional<Fraction>& fraction : fractions) {
        const __int128 factor = __int128{fraction->numerator} * (result.scale / fraction->denominator);
        if (factor > largestFactor || factor < -largestFactor) return {};
        result.factors.push_back(static_cast<Value>(factor));
    }
    return result;
}

} // namespace

Reals meantBy(Reals number, double rounding) {
    const std::optional<Fraction> fraction = fractionOf(number, rounding);
    if (!isSure(fraction)) return number;
    const double value = static_cast<double>(fraction->numerator) / static_cast<double>(fraction->denominator);
    return {value, value};
}

// After r = x / 4 + y + 1.5, all that is said about r is about x and y.
void Decimals::remember(const RealTerms& zero) {
    const auto isReal = [](const RealPart& part) { return !part.place.whole; };
    const auto real = std::find_if(zero.parts.begin(), zero.parts.end(), isReal);
    if (real == zero.parts.end() || std::fabs(real->factor.low) != 1 || !real->factor.fixed()) return;
    RealTerms value = zero;
    value.parts.erase(value.parts.begin() + (real - zero.parts.begin()));
    if (!scaledParts(value)) return;
    if (real->factor.low > 0) value.negate();
    wholeReals.emplace(variableOf(real->place.term.side), std::move(value));
}

// The same sum with those in place of such reals.
RealTerms Decimals::inWhole(RealTerms sum) const {
    normalise(core, sum); // x - x is 0, whatever is known of x
    RealTerms result{{}, sum.constant, sum.rounding};
    for (const RealPart& part : sum.parts) {
        const auto known = wholeReals.find(variableOf(part.place.term.side));
        if (known == wholeReals.end()) {
            result.parts.push_back(part);
            continue;
        }
        RealTerms value = known->second;
        if (part.place.term.side & 1) value.negate();
        for (RealPart& whole : value.parts) whole.factor = times(whole.factor, part.factor);
        value.rounding =
            value.rounding * std::fabs(part.factor.high) + roundingOf(part.factor.low) * std::fabs(value.constant.low);
        value.constant = times(value.constant, part.factor);
        add(result, std::move(value), false);
    }
    normalise(core, result);
    return result;
}

// The variables' part of the sum, times a number; none when a real variable takes part.
std::optional<Decimals::Scaled> Decimals::scaledParts(const RealTerms& sum) const {
    std::vector<std::optional<Fraction>> fractions;
    for (const RealPart& part : sum.parts)
        fractions.push_back(part.place.whole ? fractionOf(part.factor) : std::nullopt);
    const std::optional<WholeFactors> whole = wholeFactors(fractions);
    if (!whole) return {};
    Scaled result{{}, whole->scale};
    for (std::size_t i = 0; i < sum.parts.size(); ++i) {
        WholeSum part = products.opened(sum.parts[i].place.term);
        if (!scale(part, whole->factors[i])) return {};
        add(result.sum, std::move(part), false);
    }
    return result;
}

// The constant is a part like the others: that of the number 1.
std::optional<WholeSum> Decimals::inWholeFactors(const RealTerms& sum) const {
    std::vector<std::optional<Fraction>> fractions{fractionOf(sum.constant, sum.rounding)};
    for (const RealPart& part : sum.parts) fractions.push_back(fractionOf(part.factor));
    if (!std::all_of(fractions.begin(), fractions.end(), isSure)) return {};
    const std::optional<WholeFactors> whole = wholeFactors(fractions);
    if (!whole) return {};
    WholeSum result{{}, whole->factors[0]};
    for (std::size_t i = 0; i < sum.parts.size(); ++i)
        result.parts.push_back({whole->factors[i + 1], variableOf(sum.parts[i].place.term.side)});
    return result;
}

// sum <= 0, sum < 0 or sum = 0 in whole numbers, as one that is compared with 0 by <= or =. Nothing when it takes
// reals.
std::optional<WholeSum> Decimals::wholeSum(const RealTerms& sum, RealSum::Relation relation) const {
    if (sum.parts.size() < 2) return {};
    std::optional<Scaled> scaled = scaledParts(sum);
    if (!scaled) return {};
    const double scale = static_cast<double>(scaled->scale);
    const double constant = (sum.constant.low + sum.constant.high) / 2 * scale, nearest = std::round(constant);
    const double rounding = (sum.rounding + decimalDoubt * std::fabs(sum.constant.high)) * scale;
    if (!(std::fabs(constant) < 0x1p50) || rounding > 0.01) return {};
    const bool isWhole = std::fabs(constant - nearest) <= rounding;
    if (relation == RealSum::Relation::equal && !isWhole) return WholeSum{{}, 1}; // which is never 0
    const double least = isWhole ? nearest : std::ceil(constant);
    scaled->sum.constant += static_cast<Value>(least) + (isWhole && relation == RealSum::Relation::below);
    return std::move(scaled->sum);
}

// All of the sum as a whole number, divided by another one.
std::optional<Decimals::Scaled> Decimals::scaled(const RealTerms& given) const {
    const RealTerms sum = inWhole(given);
    // The constant is a part like the others: that of the number 1.
    const std::optional<Fraction> constant = fractionOf(sum.constant, sum.rounding);
    std::optional<Scaled> scaled = constant ? scaledParts(sum) : std::nullopt;
    if (!scaled) return {};
    const Value scale = std::lcm(scaled->scale, constant->denominator);
    if (scale > largestFactor || !interval::scale(scaled->sum, scale / scaled->scale)) return {};
    const __int128 whole = scaled->sum.constant + __int128{constant->numerator} * (scale / constant->denominator);
    if (limited(whole) != whole) return {};
    scaled->sum.constant = static_cast<Value>(whole);
    scaled->scale = scale;
    return isWithinLimits(rangeOf(core, scaled->sum)) ? scaled : std::nullopt;
}

} // namespace interval
