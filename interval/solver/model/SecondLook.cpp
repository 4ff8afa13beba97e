#include "interval/solver/model/SecondLook.h"
#include "interval/solver/model/JoinedProducts.h"
#include "interval/solver/model/Polynomial.h"
#include "interval/solver/model/Rules.h"
#include "interval/solver/model/Substitution.h"
#include "interval/solver/model/remainders.h"
#include "interval/solver/model/sums.h"
#include "interval/solver/statements/Largest.h"
#include <algorithm>
#include <map>
#include <set>
#include <utility>

namespace interval {

constexpr std::size_t mostLimits = 200; // large plans have thousands, and few that could be shorter

// Start and duration in one sum mean the finish: as precedences, such sums tell much more.
void SecondLook::noteLimit(const WholeSum& sum, Literal condition) {
    if (sum.parts.size() > 2 && limits.size() <= mostLimits) limits.push_back({sum, condition});
}

// 2*x = 2*y + 1 has no solution, but the core only sees bounds. So what has factors is looked at as a whole.
void SecondLook::noteZero(const WholeSum& zero) {
    const auto hasFactor = [](const Summand& part) { return std::abs(part.factor) > 1; };
    const auto isBoolean = [this](const Summand& part) { return core.kind(part.variable) == Kind::boolean; };
    if (zero.products.empty() && std::any_of(zero.parts.begin(), zero.parts.end(), hasFactor) &&
        std::none_of(zero.parts.begin(), zero.parts.end(), isBoolean))
        zeros.push_back(zero);
}

void SecondLook::settleExtremes() {
    constexpr int mostVariables = 2000; // in large plans it takes longer than it helps
    std::optional<Substitution> known;
    if (core.variableCount() <= mostVariables) known.emplace(core);
    const auto neverAbove = [&](Term a, Term b) { // a finish is its start and a duration
        if (!known) return false;
        WholeSum difference = sumOf(b);
        add(difference, sumOf(a), true);
        known->shorten(difference);
        return rangeOf(core, difference).low >= 0;
    };
    for (std::size_t i = 0; i < core.statements().size(); ++i)
        if (const auto* extreme = dynamic_cast<const Largest*>(core.statements()[i].get()))
            extreme->settle(core, neverAbove);
}

void SecondLook::shortenLimits(const Substitution& known) {
    for (auto& [sum, condition] : std::exchange(limits, {})) {
        normalise(core, sum);
        if (known.shorten(sum)) rules.requireAtMostZero(std::move(sum), condition);
    }
}

// What bounds alone don't tell of value = sum: products, and which multiples are possible.
void SecondLook::postAsWhole(const WholeSum& sum, Variable value, bool isImplied) {
    const auto isPlain = [](const Summand& part) { return std::abs(part.factor) == 1; };
    const bool saysMore = !sum.products.empty() || !std::all_of(sum.parts.begin(), sum.parts.end(), isPlain);
    if (saysMore && isPolynomial(sum)) postPolynomial(core, sum, value, isImplied);
}

void SecondLook::postValue(WholeSum sum, Variable value, bool isImplied) {
    normalise(core, sum);
    const boxarith::Ints box = rangeOf(core, sum);
    const bool fits = box.low > -valueLimit && box.high < valueLimit; // else the value only counts as that limit
    if (sum.products.empty() && fits) {
        WholeSum difference = sum;
        difference.parts.push_back({-1, value});
        rules.requireZero(std::move(difference), noLiteral);
    }
    postAsWhole(sum, value, isImplied);
}

// The same in other variables, if something may cancel out then.
void SecondLook::postSubstituted(WholeSum sum, Variable value, const Substitution& known) {
    normalise(core, sum);
    if (known.apply(sum)) postValue(std::move(sum), value, true);
}

// x*y - x*z + r is x*d + r, and what the difference may be says more than both products.
void SecondLook::postFactored(const WholeSum& sum, Variable value) {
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
        normalise(core, quotient);
        if (!quotient.products.empty() || quotient.parts.size() < 2) continue;
        const Term difference = rules.termOf(std::move(quotient));
        rest.products.push_back({difference.side & 1 ? -1 : 1, {x, variableOf(difference.side)}});
        rest.parts.push_back({difference.offset, x});
        normalise(core, rest);
        postAsWhole(rest, value, true);
    }
}

// 8*x - 8*y + z = 0 is 8*d + z = 0, where few differences are possible.
void SecondLook::postGrouped(const WholeSum& zero) {
    std::map<Value, WholeSum> groups; // by the size of their factors
    for (const auto& [factor, x] : zero.parts) groups[std::abs(factor)].parts.push_back({factor < 0 ? -1 : 1, x});
    if (groups.size() < 2 || groups.size() == zero.parts.size()) return;
    WholeSum grouped{{}, zero.constant};
    for (auto& [size, group] : groups) {
        if (size > 1) group = sumOf(rules.termOf(std::move(group)));
        if (!scale(group, size)) return;
        add(grouped, std::move(group), false);
    }
    rules.requireZero(std::move(grouped), noLiteral);
}

// The same as a linear sum of its products, each a variable of its own.
void SecondLook::postLinear(const WholeSum& sum, Variable value) {
    if (sum.products.size() + sum.parts.size() < 2 && sum.products[0].factor == 1) return;
    const boxarith::Ints box = rangeOf(core, sum);
    if (box.low <= -valueLimit || box.high >= valueLimit) return;
    WholeSum linear{sum.parts, sum.constant};
    linear.parts.push_back({-1, value});
    for (const Product& product : sum.products) {
        const Term one = rules.termOf({{}, 0, {{1, product.variables}}});
        const boxarith::Ints span{core.low(one), core.high(one)};
        if (span.low <= -valueLimit || span.high >= valueLimit) return;
        WholeSum part = sumOf(one);
        if (!scale(part, product.factor)) return;
        add(linear, std::move(part), false);
    }
    rules.requireZero(std::move(linear), noLiteral);
}

// What one equality leaves for a variable may be too much for the next one, in the fewest variables that they share.
void SecondLook::noteRemainders(WholeSum sum, Value value, const Substitution& known) {
    constexpr std::size_t most = 100;
    if (std::abs(value) >= valueLimit || withRemainders.size() == most) return; // it may lie beyond
    sum.constant = limited(__int128{sum.constant} - value);
    known.apply(sum);
    normalise(core, sum);
    withRemainders.push_back(std::move(sum));
}

// A simpler sum that is below, at or above zero when the value is.
void SecondLook::tieSign(const WholeSum& sum, Variable value) {
    std::optional<WholeSum> sign = reduced(core, sum);
    if (!sign) return;
    WholeSum opposite = negative(*sign);
    Truths& truths = rules.truths;
    truths.require(truths.same(rules.atMostZero(std::move(*sign)), atMost(value, 0)), noLiteral);
    truths.require(truths.same(rules.atMostZero(std::move(opposite)), atLeast(value, 0)), noLiteral);
}

void SecondLook::run() {
    if (limits.size() > mostLimits) limits.clear();
    if ((!products.hasNew() && zeros.empty() && limits.empty()) || !core.propagate()) return;
    settleExtremes();
    const Substitution known(core);
    const std::size_t before = core.statements().size();
    shortenLimits(known);
    for (WholeSum& zero : std::exchange(zeros, {})) {
        noteRemainders(zero, 0, known);
        postSubstituted(zero, 0, known);
        normalise(core, zero);
        postAsWhole(zero, 0, false);
        postGrouped(zero);
    }
    for (const WholeSum& zero : known.equalities()) postGrouped(zero);
    for (std::size_t i = before; i < core.statements().size(); ++i) core.statements()[i]->isImplied = true;
    while (products.hasNew()) // signs may bring new ones
        for (auto& [sum, value] : products.takeNew()) {
            if (core.fixed(value)) noteRemainders(sum, core.low(value), known);
            tieSign(sum, value);
            postSubstituted(sum, value, known);
            postFactored(sum, value);
            if (!sum.products.empty()) postLinear(sum, value);
            postValue(std::move(sum), value, false);
        }
    if (!roundByRemainders(core, std::exchange(withRemainders, {}))) core.addClause({});
}

} // namespace interval
