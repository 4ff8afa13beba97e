/*
 * Turns linear equalities that the core knows into replacements, and rewrites sums with them. The
 * constructor takes the equalities shortest first and solves them one by one into two tables and a
 * list of triples. Then apply() multiplies products out over the values table, while shorten()
 * puts in the twins and adds or subtracts triples, which are 0 and so leave a sum's value alone.
 * Both replace variables through resolve() and work on copies, so a sum that cannot be rewritten
 * stays as it was.
 */
#include "interval/solver/model/Substitution.h"
#include "interval/solver/core/AllSums.h"
#include <algorithm>

namespace interval {

namespace {

constexpr std::size_t mostParts = 4, mostProducts = 96;

// False: beyond the factors that products may have.
bool multiply(Value& factor, Value by) {
    // Taken in 128 bits, so that the product cannot overflow before it is checked. The factor is
    // overwritten even when the answer is false.
    const __int128 result = __int128{factor} * by;
    factor = static_cast<Value>(result);
    return result <= largestFactor && result >= -largestFactor;
}

// Sorts and joins them.
void tidy(std::vector<Summand>& parts) {
    // Sorting brings equal variables together, so one pass can add up their factors: 2x + y - 2x
    // becomes y.
    std::sort(parts.begin(), parts.end(), [](const Summand& a, const Summand& b) { return a.variable < b.variable; });
    std::vector<Summand> joined;
    for (const Summand& part : parts) {
        if (joined.empty() || joined.back().variable != part.variable) joined.push_back({0, part.variable});
        joined.back().factor += part.factor;
    }
    std::erase_if(joined, [](const Summand& part) { return part.factor == 0; });
    parts = std::move(joined);
}

// The shorter come first: times at fixed distances from each other shorten the longer ones.
std::vector<WholeSum> equalitiesOf(const Core& core) {
    std::vector<WholeSum> equalities;
    for (const auto& [parts, total] : knownSumsOf(core)) {
        if (parts.size() > mostParts || std::abs(total) > largestFactor) continue;
        // The total changes sides so that the equality is a sum of 0: x + y = 5 becomes x + y - 5.
        equalities.push_back({{}, -total});
        for (const auto& [x, factor] : parts) equalities.back().parts.push_back({factor, x});
    }
    const auto isShorter = [](const WholeSum& a, const WholeSum& b) { return a.parts.size() < b.parts.size(); };
    std::stable_sort(equalities.begin(), equalities.end(), isShorter);
    return equalities;
}

} // namespace

Substitution::Substitution(const Core& core) {
    const std::vector<WholeSum> equalities = equalitiesOf(core);
    // The twins have to be complete before the next loop resolves the triples with them.
    for (const WholeSum& equality : equalities)
        if (equality.parts.size() == 2) add(core, equality, twins);
    for (const WholeSum& equality : equalities) {
        add(core, equality, values);
        WholeSum triple = equality;
        if (resolve(triple, twins) && triple.parts.size() == 3) triples.push_back(std::move(triple));
    }
}

// The widest variable follows from the others.
void Substitution::add(const Core& core, WholeSum equality, Values& values) {
    const auto isBoolean = [&](const Summand& part) { return core.kind(part.variable) == Kind::boolean; };
    // Resolving first keeps circles out of the table: what remains names no variable that has a
    // value already, so the new value cannot lead back to one.
    if (!resolve(equality, values) || std::any_of(equality.parts.begin(), equality.parts.end(), isBoolean)) return;
    const auto width = [&](const Summand& part) {
        return std::abs(part.factor) == 1 ? core.high(part.variable) - core.low(part.variable) : -1;
    };
    const auto widest = std::max_element(equality.parts.begin(), equality.parts.end(),
                                         [&](const Summand& a, const Summand& b) { return width(a) < width(b); });
    if (widest == equality.parts.end() || std::abs(widest->factor) != 1) return;
    const auto [factor, variable] = *widest;
    equality.parts.erase(widest);
    // For a factor of 1 or -1, dividing is the same as multiplying. If x is the widest in x - y -
    // 3 = 0, the factor of y becomes -1 * -1 = 1 and the constant -3 * -1 = 3, which says x = y +
    // 3.
    for (Summand& part : equality.parts) part.factor *= -factor;
    equality.constant *= -factor;
    values.emplace(variable, std::move(equality));
}

// After false the sum is half replaced, so callers pass a copy or overwrite it. A value may name a
// variable that got its own value later, hence the new search after each replacement; it ends
// because no value leads back to itself.
bool Substitution::resolve(WholeSum& linear, const Values& values) {
    const auto isKnown = [&](const Summand& part) { return values.count(part.variable) > 0; };
    for (;;) {
        const auto place = std::find_if(linear.parts.begin(), linear.parts.end(), isKnown);
        if (place == linear.parts.end()) return true;
        const auto [factor, variable] = *place;
        linear.parts.erase(place);
        const WholeSum& value = values.at(variable);
        for (Summand part : value.parts) {
            if (!multiply(part.factor, factor)) return false;
            linear.parts.push_back(part);
        }
        Value constant = value.constant;
        if (!multiply(constant, factor)) return false;
        linear.constant += constant;
        tidy(linear.parts);
        if (linear.parts.size() > mostParts) return false;
    }
}

bool Substitution::shorten(WholeSum& linear) const {
    WholeSum shortest = linear;
    if (!resolve(shortest, twins)) return false;
    const auto isIn = [&](const Summand& part) {
        const auto isSame = [&](const Summand& other) { return other.variable == part.variable; };
        return std::any_of(shortest.parts.begin(), shortest.parts.end(), isSame);
    };
    for (bool changed = true; changed;) {
        changed = false;
        for (const WholeSum& triple : triples) {
            if (std::count_if(triple.parts.begin(), triple.parts.end(), isIn) < 2) continue; // it brings one more
            for (const Value sign : {1, -1}) {
                WholeSum sum = shortest;
                // With the triple finish - start - duration = 0, adding it to start + duration
                // leaves finish, one part instead of two.
                for (const Summand& part : triple.parts) sum.parts.push_back({sign * part.factor, part.variable});
                tidy(sum.parts);
                // Taking nothing but strictly shorter sums is what makes the outer loop end.
                if (sum.parts.size() >= shortest.parts.size()) continue;
                sum.constant += sign * triple.constant;
                shortest = std::move(sum);
                changed = true;
            }
        }
    }
    if (shortest.parts.size() >= linear.parts.size()) return false;
    linear = std::move(shortest);
    return true;
}

std::vector<WholeSum> Substitution::equalities() const {
    std::vector<WholeSum> zeros;
    const auto hasFactor = [](const Summand& part) { return std::abs(part.factor) > 1; };
    for (const auto& [variable, value] : values) {
        if (std::none_of(value.parts.begin(), value.parts.end(), hasFactor)) continue;
        zeros.push_back(value);
        zeros.back().parts.push_back({-1, variable});
    }
    return zeros;
}

bool Substitution::apply(WholeSum& sum) const {
    std::vector<Product> all = sum.products, result;
    for (const Summand& part : sum.parts) all.push_back({part.factor, {part.variable}});
    bool changed = false;
    for (const Product& product : all) {
        // Grows by one variable at a time. With f = s + d, the product f * f becomes s * f and d *
        // f, then s * s, s * d, d * s and d * d.
        std::vector<Product> expanded{{product.factor}};
        for (std::size_t i = 0; i < product.variables.size() && product.variables[i] != 0; ++i) {
            const Variable x = product.variables[i];
            WholeSum value{{{1, x}}};
            // A value that grows too long does not spoil the whole sum: the variable just stands
            // for itself.
            if (!resolve(value, values)) value = {{{1, x}}};
            changed = changed || value.parts.size() != 1 || value.parts[0].variable != x;
            std::vector<Product> longer;
            const auto add = [&](Product factors, Value factor, Variable variable) {
                factors.variables[i] = variable;
                longer.push_back(factors);
                return multiply(longer.back().factor, factor);
            };
            for (const Product& factors : expanded) {
                for (const Summand& part : value.parts)
                    if (!add(factors, part.factor, part.variable)) return false;
                if (value.constant != 0 && !add(factors, value.constant, 0)) return false;
            }
            expanded = std::move(longer);
        }
        result.insert(result.end(), expanded.begin(), expanded.end());
        if (result.size() > mostProducts) return false;
    }
    if (!changed) return false;
    // The sum is first touched here, so it is still whole after each false above.
    sum.products = std::move(result);
    sum.parts.clear();
    return true;
}

} // namespace interval
