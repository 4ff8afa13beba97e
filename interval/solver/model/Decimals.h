#pragma once
#include "interval/solver/model/JoinedProducts.h"
#include "interval/solver/model/Operand.h"
#include <optional>
#include <unordered_map>

// Decimals among whole numbers. x / 4 + 1.5 * y <= 7.5 is x + 6 * y <= 30: exact, and solved as fast. So reals that are
// sums of whole variables keep their common denominator in view.
namespace interval {

// The decimal or simple fraction that a number stands for after so much rounding; else the number itself.
boxarith::Reals meantBy(boxarith::Reals number, double rounding);

class Decimals {
public:
    Decimals(const Core& core, const JoinedProducts& products) : core(core), products(products) {}

    // After r = x / 4 + y + 1.5, all that is said about r is about x and y.
    void remember(const RealTerms& zero);
    // The same sum with those in place of such reals.
    RealTerms inWhole(RealTerms sum) const;

    struct Scaled { // sum / scale
        WholeSum sum;
        Value scale;
    };
    // The variables' part of the sum; none when a real variable takes part.
    std::optional<Scaled> scaledParts(const RealTerms& sum) const;
    // All of the sum.
    std::optional<Scaled> scaled(const RealTerms& sum) const;
    // sum <= 0, sum < 0 or sum = 0 in whole numbers, as one that is compared with 0 by <= or =. Nothing when it takes
    // reals.
    std::optional<WholeSum> wholeSum(const RealTerms& sum, RealSum::Relation relation) const;

    // The sum times a number, all of it in whole factors, real variables as they are. None: it isn't made of short
    // decimals.
    std::optional<WholeSum> inWholeFactors(const RealTerms& sum) const;

    // Whole variables end at that limit, but reals go on.
    static bool isWithinLimits(boxarith::Ints box) { return box.low > -valueLimit && box.high < valueLimit; }

private:
    const Core& core;
    const JoinedProducts& products;
    std::unordered_map<Variable, RealTerms> wholeReals; // real variables that are sums of whole ones
};

} // namespace interval
