// Products of whole numbers. While a model is unfolded they are kept as they stand, in sums that are put together, so
// that what cancels out is gone; each sum with products then becomes one variable, and its rule comes at the end.
#include "interval/solver/model/Largest.h"
#include "interval/solver/model/Polynomial.h"
#include "interval/solver/model/Rules.h"
#include "interval/solver/model/Substitution.h"
#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <numeric>
#include <set>
#include <utility>

namespace interval {

using Wide = __int128;

// Known, but too large for the constant of a sum.
bool Rules::isBeyond(const Product& product) const {
    double size = std::fabs(static_cast<double>(product.factor));
    for (const Variable x : product.variables) {
        if (!core.fixed(x)) return false;
        if (x != 0) size *= std::fabs(static_cast<double>(core.low(x)));
    }
    return size > static_cast<double>(valueLimit);
}

void Rules::normaliseProducts(WholeSum& sum) const {
    std::vector<Product> products;
    for (Product product : std::exchange(sum.products, {})) {
        if (isBeyond(product)) {
            std::sort(product.variables.begin(), product.variables.end(), std::greater<>());
            products.push_back(product);
            continue;
        }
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

// Another sum with the same sign: a factor above zero that all parts share doesn't count, nor does a power that two of
// them are raised to. x*x*z - y*y*z has the sign of x - y. None: there is no such.
std::optional<WholeSum> Rules::reduced(const WholeSum& sum) const {
    struct Part {
        Value factor;
        std::map<Variable, int> powers;
    };
    std::vector<Part> parts;
    for (const Summand& part : sum.parts) parts.push_back({part.factor, {{part.variable, 1}}});
    for (const Product& product : sum.products) {
        parts.push_back({product.factor, {}});
        for (const Variable x : product.variables)
            if (x != 0) ++parts.back().powers[x];
    }
    bool changed = false;
    for (const auto& [x, exponent] : std::map(parts[0].powers)) {
        int shared = exponent;
        for (Part& part : parts) shared = std::min(shared, part.powers[x]);
        if (shared == 0 || core.low(x) <= 0) continue;
        for (Part& part : parts) part.powers[x] -= shared;
        changed = true;
    }
    if (parts.size() == 2 && parts[0].factor == -parts[1].factor) {
        int power = 0;
        for (const Part& part : parts)
            for (const auto& [x, exponent] : part.powers) power = core.low(x) < 0 ? 1 : std::gcd(power, exponent);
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
    normalise(result);
    return result;
}

// x * y, as long as that is a short sum, and not beyond all measure.
std::optional<WholeSum> Rules::expand(const WholeSum& x, const WholeSum& y) const {
    constexpr std::size_t most = 24;
    constexpr double largest = 0x1p180;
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
    normalise(result);
    if (sizeOf(core, result) > largest) return {};
    return result;
}

// The factors of products are single variables: what a difference of times may be says more than both times.
WholeSum Rules::factorOf(WholeSum sum) {
    if (sum.parts.size() < 2) return sum;
    WholeSum linear{std::move(sum.parts), std::exchange(sum.constant, 0)};
    sum.parts.clear();
    add(sum, sumOf(termOf(std::move(linear))), false);
    return sum;
}

// One variable for all that has products in it.
void Rules::join(WholeSum& sum) {
    if (sum.products.empty()) return;
    while (!isPolynomial(sum)) { // a part of it first
        WholeSum part;
        if (sum.products.size() > 1) {
            const auto middle = sum.products.begin() + static_cast<std::ptrdiff_t>(sum.products.size() / 2);
            part.products.assign(middle, sum.products.end());
            sum.products.erase(middle, sum.products.end());
        } else {
            std::swap(part.parts, sum.parts);
        }
        add(sum, sumOf(termOf(std::move(part))), false);
    }
    const Value constant = std::exchange(sum.constant, 0);
    const bool turned = sum.products[0].factor < 0; // the negative of a known one has no variable of its own
    if (turned) {
        WholeSum opposite;
        add(opposite, std::move(sum), true);
        sum = std::move(opposite);
    }
    Key key;
    for (const Product& product : sum.products) {
        key.push_back(product.factor);
        key.insert(key.end(), product.variables.begin(), product.variables.end());
    }
    for (const Summand& part : sum.parts) key.insert(key.end(), {part.factor, part.variable});
    auto known = polynomials.find(key);
    if (known == polynomials.end()) {
        const boxarith::Ints box = range(sum);
        const Variable value = core.newVariable(box.low, box.high);
        joined.emplace(value, sum);
        pending.push_back({std::move(sum), value});
        known = polynomials.emplace(std::move(key), value).first;
    }
    sum = {{{turned ? -1 : 1, known->second}}, constant};
}

// What `join` made of products is taken apart again: in another sum more of it may cancel out.
WholeSum Rules::openedProducts(Term t) const {
    const auto known = joined.find(variableOf(t.side));
    if (known == joined.end()) return sumOf(t);
    WholeSum sum{{}, t.offset};
    add(sum, known->second, t.side & 1);
    return sum;
}

// 2*x = 2*y + 1 has no solution, but the core only sees bounds. So what has factors is looked at once more in the end.
void Rules::keepFactors(const WholeSum& zero) {
    const auto hasFactor = [](const Summand& part) { return std::abs(part.factor) > 1; };
    const auto isBoolean = [this](const Summand& part) { return core.kind(part.variable) == Kind::boolean; };
    if (zero.products.empty() && std::any_of(zero.parts.begin(), zero.parts.end(), hasFactor) &&
        std::none_of(zero.parts.begin(), zero.parts.end(), isBoolean))
        zeros.push_back(zero);
}

// The same for 2*x = 3*y + 1 where it may hold or not: as the value of one variable it is looked at always.
WholeSum Rules::multiplesAsOne(WholeSum sum) {
    Value divisor = 0;
    for (const Summand& part : sum.parts) divisor = std::gcd(divisor, part.factor);
    const auto isPlain = [&](const Summand& part) { return std::abs(part.factor) == divisor; };
    const bool hasPlain = std::any_of(sum.parts.begin(), sum.parts.end(), isPlain);
    return sum.parts.empty() || !sum.products.empty() || hasPlain ? sum : sumOf(termOf(std::move(sum)));
}

constexpr std::size_t mostLimits = 200; // large plans have thousands, and few that could be shorter

// Start and duration in one sum mean the finish: as precedences, such sums tell much more. That shows in the end, too.
void Rules::limit(WholeSum sum, Literal condition) {
    if (sum.parts.size() > 2 && limits.size() <= mostLimits) limits.push_back({sum, condition});
    core.addSum(std::move(sum.parts), -sum.constant, condition);
}

void Rules::settleExtremes() {
    constexpr int mostVariables = 2000; // in large plans it takes longer than it helps
    std::optional<Substitution> known;
    if (core.variableCount() <= mostVariables) known.emplace(core);
    const auto neverAbove = [&](Term a, Term b) { // a finish is its start and a duration
        if (!known) return false;
        WholeSum difference = sumOf(b);
        add(difference, sumOf(a), true);
        known->shorten(difference);
        return range(difference).low >= 0;
    };
    for (std::size_t i = 0; i < core.statements().size(); ++i)
        if (const auto* extreme = dynamic_cast<const Largest*>(core.statements()[i].get()))
            extreme->settle(core, neverAbove);
}

void Rules::shortenLimits(const Substitution& known) {
    for (auto& [sum, condition] : std::exchange(limits, {})) {
        normalise(sum);
        if (known.shorten(sum)) requireAtMostZero(std::move(sum), condition);
    }
}

// What bounds alone don't tell of value = sum: products, and which multiples are possible.
void Rules::postAsWhole(const WholeSum& sum, Variable value, bool isImplied) {
    const auto isPlain = [](const Summand& part) { return std::abs(part.factor) == 1; };
    const bool saysMore = !sum.products.empty() || !std::all_of(sum.parts.begin(), sum.parts.end(), isPlain);
    if (saysMore && isPolynomial(sum)) postPolynomial(core, sum, value, isImplied);
}

void Rules::postValue(WholeSum sum, Variable value, bool isImplied) {
    normalise(sum);
    const boxarith::Ints box = range(sum);
    const bool fits = box.low > -valueLimit && box.high < valueLimit; // else the value only counts as that limit
    if (sum.products.empty() && fits) {
        WholeSum difference = sum;
        difference.parts.push_back({-1, value});
        requireZero(std::move(difference), noLiteral);
    }
    postAsWhole(sum, value, isImplied);
}

// The same in other variables, if something may cancel out then.
void Rules::postSubstituted(WholeSum sum, Variable value, const Substitution& known) {
    normalise(sum);
    if (known.apply(sum)) postValue(std::move(sum), value, true);
}

// x*y - x*z + r is x*d + r, and what the difference may be says more than both products.
void Rules::postFactored(const WholeSum& sum, Variable value) {
    std::set<Variable> factors;
    for (const Product& product : sum.products) factors.insert(product.variables.begin(), product.variables.end());
    factors.erase(0);
    for (const Variable x : factors) { // the sum is x * quotient + rest
        WholeSum quotient, rest{{}, sum.constant};
        for (Product product : sum.products) {
            const auto place = std::find(product.variables.begin(), product.variables.end(), x);
            const bool isMultiple = place != product.variables.end();
            if (isMultiple) *place = 0;
            (isMultiple ? quotient : rest).products.push_back(product);
        }
        for (const Summand& part : sum.parts)
            if (part.variable == x)
                quotient.constant += part.factor;
            else
                rest.parts.push_back(part);
        normalise(quotient);
        if (!quotient.products.empty() || quotient.parts.size() < 2) continue;
        const Term difference = termOf(std::move(quotient));
        rest.products.push_back({difference.side & 1 ? -1 : 1, {x, variableOf(difference.side)}});
        rest.parts.push_back({difference.offset, x});
        normalise(rest);
        postAsWhole(rest, value, true);
    }
}

// 8*x - 8*y + z = 0 is 8*d + z = 0, where few differences are possible.
void Rules::postGrouped(const WholeSum& zero) {
    std::map<Value, WholeSum> groups; // by the size of their factors
    for (const auto& [factor, x] : zero.parts) groups[std::abs(factor)].parts.push_back({factor < 0 ? -1 : 1, x});
    if (groups.size() < 2 || groups.size() == zero.parts.size()) return;
    WholeSum grouped{{}, zero.constant};
    for (auto& [size, group] : groups) {
        if (size > 1) group = sumOf(termOf(std::move(group)));
        if (!scale(group, size)) return;
        add(grouped, std::move(group), false);
    }
    requireZero(std::move(grouped), noLiteral);
}

// The same as a linear sum of its products, each a variable of its own.
void Rules::postLinear(const WholeSum& sum, Variable value) {
    if (sum.products.size() + sum.parts.size() < 2 && sum.products[0].factor == 1) return;
    const boxarith::Ints box = range(sum);
    if (box.low <= -valueLimit || box.high >= valueLimit) return;
    WholeSum linear{sum.parts, sum.constant};
    linear.parts.push_back({-1, value});
    for (const Product& product : sum.products) {
        const Term one = termOf({{}, 0, {{1, product.variables}}});
        const boxarith::Ints span{core.low(one), core.high(one)};
        if (span.low <= -valueLimit || span.high >= valueLimit) return;
        WholeSum part = sumOf(one);
        if (!scale(part, product.factor)) return;
        add(linear, std::move(part), false);
    }
    requireZero(std::move(linear), noLiteral);
}

// A simpler sum that is below, at or above zero when the value is.
void Rules::tieSign(const WholeSum& sum, Variable value) {
    std::optional<WholeSum> sign = reduced(sum);
    if (!sign) return;
    WholeSum opposite;
    add(opposite, *sign, true);
    require(same(atMostZero(std::move(*sign), noLiteral), atMost(value, 0)), noLiteral);
    require(same(atMostZero(std::move(opposite), noLiteral), atLeast(value, 0)), noLiteral);
}

// By then the rest of the model has narrowed much of what they are about.
void Rules::finish() {
    if (limits.size() > mostLimits) limits.clear();
    if ((pending.empty() && zeros.empty() && limits.empty()) || !core.propagate()) return;
    settleExtremes();
    const Substitution known(core);
    shortenLimits(known);
    for (WholeSum& zero : std::exchange(zeros, {})) {
        postSubstituted(zero, 0, known);
        normalise(zero);
        postAsWhole(zero, 0, false);
        postGrouped(zero);
    }
    for (const WholeSum& zero : known.equalities()) postGrouped(zero);
    while (!pending.empty()) // signs may bring new ones
        for (auto& [sum, value] : std::exchange(pending, {})) {
            tieSign(sum, value);
            postSubstituted(sum, value, known);
            postFactored(sum, value);
            if (!sum.products.empty()) postLinear(sum, value);
            postValue(std::move(sum), value, false);
        }
}

} // namespace interval
