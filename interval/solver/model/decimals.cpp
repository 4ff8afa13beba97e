// Decimals among whole numbers. x / 4 + 1.5 * y <= 7.5 is x + 6 * y <= 30: exact, and solved as fast. So reals that are
// sums of whole variables keep their common denominator in view.
#include "interval/solver/model/Rules.h"
#include <cmath>
#include <numeric>
#include <utility>

namespace interval {

using boxarith::Operation;
using boxarith::Reals;

namespace {

Reals product(Reals a, Reals b) { return boxarith::apply(Operation::times, a, b); }

struct Fraction {
    Value numerator, denominator;
};

// Whole variables end at that limit, but reals go on.
bool isWithinLimits(boxarith::Ints box) { return box.low > -valueLimit && box.high < valueLimit; }

// The simplest one that the number may stand for.
std::optional<Fraction> fractionOf(Reals number) {
    constexpr double largest = 1e6;
    const double middle = (number.low + number.high) / 2, size = std::fabs(middle);
    if (!(size < 1e12) || number.high - number.low > 2 * decimalDoubt * size) return {};
    // Continued fractions come nearer and nearer.
    double rest = size, before = 0, denominator = 1;
    for (;;) {
        const double numerator = std::round(size * denominator);
        if (std::fabs(size - numerator / denominator) <= decimalDoubt * size)
            return Fraction{static_cast<Value>(middle < 0 ? -numerator : numerator), static_cast<Value>(denominator)};
        rest = 1 / (rest - std::floor(rest));
        before = std::exchange(denominator, std::floor(rest) * denominator + before);
        if (!(denominator <= largest)) return {};
    }
}

} // namespace

// After r = x / 4 + y + 1.5, all that is said about r is about x and y.
void Rules::rememberWhole(const RealTerms& zero) {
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
RealTerms Rules::inWhole(const RealTerms& sum) const {
    RealTerms result{{}, sum.constant, sum.rounding};
    for (const RealPart& part : sum.parts) {
        const auto known = wholeReals.find(variableOf(part.place.term.side));
        if (known == wholeReals.end()) {
            result.parts.push_back(part);
            continue;
        }
        RealTerms value = known->second;
        if (part.place.term.side & 1) value.negate();
        for (RealPart& whole : value.parts) whole.factor = product(whole.factor, part.factor);
        value.constant = product(value.constant, part.factor);
        value.rounding *= std::fabs(part.factor.high);
        add(result, std::move(value), false);
    }
    normalise(result);
    return result;
}

// The variables' part of the sum, times a number; none when a real variable takes part.
std::optional<Rules::Scaled> Rules::scaledParts(const RealTerms& sum) const {
    constexpr Value mostScale = 1'000'000'000;
    std::vector<Fraction> factors;
    Scaled result{{}, 1};
    for (const RealPart& part : sum.parts) {
        const std::optional<Fraction> factor = part.place.whole ? fractionOf(part.factor) : std::nullopt;
        if (!factor) return {};
        factors.push_back(*factor);
        result.scale = std::lcm(result.scale, factor->denominator);
        if (result.scale > mostScale) return {};
    }
    for (std::size_t i = 0; i < factors.size(); ++i) {
        const __int128 factor = __int128{factors[i].numerator} * (result.scale / factors[i].denominator);
        if (factor > largestFactor || factor < -largestFactor) return {};
        WholeSum part = openedProducts(sum.parts[i].place.term);
        if (!scale(part, static_cast<Value>(factor))) return {};
        add(result.sum, std::move(part), false);
    }
    return result;
}

// sum <= 0, sum < 0 or sum = 0 in whole numbers, as one that is compared with 0 by <= or =. Nothing when it takes
// reals.
std::optional<WholeSum> Rules::wholeSum(const RealTerms& sum, RealSum::Relation relation) const {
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

// In r = 0.2 * x + 0.3 * y + 1, the part of x and y becomes a whole variable, a tenth of which it is: what else is
// known of such sums reaches r, and bounds of r reach them, where all would creep from unit to unit.
void Rules::joinWhole(RealTerms& sum) {
    RealTerms whole;
    std::vector<RealPart> others;
    for (const RealPart& part : sum.parts) (part.place.whole ? whole.parts : others).push_back(part);
    if (whole.parts.size() < 2 || others.empty()) return;
    std::optional<Scaled> scaled = scaledParts(whole);
    if (!scaled || !isWithinLimits(range(scaled->sum))) return;
    sum.parts = divided(sumOf(termOf(std::move(scaled->sum))), scaled->scale).parts;
    sum.parts.insert(sum.parts.end(), others.begin(), others.end());
}

// All of the sum as a whole number, divided by another one.
std::optional<Rules::Scaled> Rules::scaledSum(const Operand& operand) {
    const RealTerms sum = inWhole(real(operand));
    // The constant is a part like the others: that of the number 1.
    const std::optional<Fraction> constant = fractionOf(sum.constant);
    std::optional<Scaled> scaled = constant ? scaledParts(sum) : std::nullopt;
    if (!scaled) return {};
    const Value scale = std::lcm(scaled->scale, constant->denominator);
    if (scale > largestFactor || !this->scale(scaled->sum, scale / scaled->scale)) return {};
    const __int128 whole = scaled->sum.constant + __int128{constant->numerator} * (scale / constant->denominator);
    if (limited(whole) != whole) return {};
    scaled->sum.constant = static_cast<Value>(whole);
    scaled->scale = scale;
    return isWithinLimits(range(scaled->sum)) ? scaled : std::nullopt;
}

// All of them times the same number.
std::optional<std::vector<Operand>> Rules::scaledAlike(const std::vector<Operand>& operands, Value& scale) {
    std::vector<Scaled> all;
    for (const Operand& operand : operands) {
        const std::optional<Scaled> scaled = scaledSum(operand);
        if (!scaled) return {};
        const __int128 common = __int128{scale} * (scaled->scale / std::gcd(scale, scaled->scale));
        if (common > largestFactor) return {};
        scale = static_cast<Value>(common);
        all.push_back(*scaled);
    }
    std::vector<Operand> result;
    for (Scaled& scaled : all) {
        if (!this->scale(scaled.sum, scale / scaled.scale)) return {};
        result.emplace_back(std::move(scaled.sum));
    }
    return result;
}

// x * y, |x|, or x ^ y for y = 2, 3 ...; none when reals take part.
std::optional<RealTerms> Rules::wholeResult(Operation operation, const RealTerms& x, const RealTerms& y,
                                            Literals* defined) {
    const std::optional<Scaled> a = scaledSum(x), b = a ? scaledSum(y) : std::nullopt;
    if (!b) return {};
    double scale = static_cast<double>(a->scale) * static_cast<double>(b->scale);
    if (operation == Operation::power) {
        if (!y.parts.empty() || b->scale != 1 || b->sum.constant < 2 || b->sum.constant > mostFactors) return {};
        scale = std::pow(static_cast<double>(a->scale), static_cast<double>(b->sum.constant));
    }
    if (scale > static_cast<double>(largestFactor) ||
        !isWithinLimits(boxarith::apply(operation, range(a->sum), range(b->sum))))
        return {};
    return divided(applyWhole(operation, a->sum, b->sum, nullptr, defined), static_cast<Value>(scale));
}

RealTerms Rules::divided(Operand whole, Value scale) {
    RealTerms result = real(std::move(whole));
    const auto by = [scale](Reals number) {
        const auto divisor = static_cast<double>(scale);
        return boxarith::apply(Operation::divide, number, {divisor, divisor});
    };
    for (RealPart& part : result.parts) part.factor = by(part.factor);
    result.constant = by(result.constant);
    return result;
}

} // namespace interval
