/*
 * Records how real variables come from other sums, and uses that to settle comparisons and floors
 * once the whole variables beneath are fixed. define() and defineBy() fill the table; settleZero()
 * and settleFloor() unfold a sum through it into a list of steps and post a statement that watches
 * the whole variables. The unfolding reads the table at that moment, so definitions have to be
 * recorded before the sums that rely on them are settled.
 */
#include "interval/solver/model/Formulas.h"
#include "interval/solver/model/sums.h"
#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

namespace interval {

using boxarith::Operation;
using boxarith::Reals;

// A sum with all that it is made of, down to whole variables, in the order in which it is worked out.
class Formulas::Formula {
public:
    // None: a real variable takes part that nothing defines, or it's longer than it's worth.
    static std::optional<Formula> of(const Formulas& formulas, const RealTerms& sum) {
        Formula result(formulas);
        // The sum's own step stays outside the list until append() has placed the steps it needs.
        // It so ends up last, where value() picks up the result.
        Step last{Operation::plus, {}};
        if (!result.append(sum, last)) return {};
        result.steps.push_back(std::move(last));
        return result;
    }

    std::vector<Variable> wholes() const {
        std::vector<Variable> result;
        for (const Step& step : steps)
            if (step.operands.empty()) result.push_back(step.whole);
        return result;
    }

    // Empty: it has none.
    Reals value(const Core& core) const {
        std::vector<Reals> values;
        for (const Step& step : steps) {
            // A step refers only to earlier ones, so the values it needs are already there. An
            // empty value ends the work, as nothing built on it could have a value.
            values.push_back(valueOf(core, step, values));
            if (values.back().empty()) return Reals::nothing();
        }
        return values.back();
    }

private:
    struct Sum {
        Reals constant;
        std::vector<std::pair<Reals, int>> parts; // factors and steps
    };
    struct Step {
        Operation operation = Operation::plus;
        std::vector<Sum> operands;
        Variable whole = 0; // where there are no operands
    };
    static constexpr std::size_t mostSteps = 100;

    const Formulas* formulas;
    std::unordered_map<Variable, int> places; // steps by variable; none: it is still being looked at
    std::vector<Step> steps;
    static constexpr int none = -1;

    explicit Formula(const Formulas& formulas) : formulas(&formulas) {}

    static Reals around(Reals number, double rounding) { return plus(number, {-rounding, rounding}); }

    bool append(const RealTerms& all, Step& step) {
        // Tested before the copy and normalise(), so that an overlong sum costs next to nothing.
        if (all.parts.size() > mostSteps) return false;
        RealTerms terms = all;
        normalise(formulas->core, terms);
        Sum sum{around(terms.constant, terms.rounding), {}};
        for (const RealPart& part : terms.parts) {
            const int place = placeOf(variableOf(part.place.term.side), part.place.whole);
            if (place == none) return false;
            // The factor is widened by its own rounding, as the constant is above, so the result's
            // width shows all that isn't known exactly.
            sum.parts.emplace_back(around(part.factor, roundingOf(part.factor.low)), place);
        }
        step.operands.push_back(std::move(sum));
        return true;
    }

    int placeOf(Variable x, bool isWhole) {
        // The entry is made before the definition is followed. A variable that leads back to
        // itself then finds none and gives up instead of recursing without end, and one that
        // occurs twice shares a single step.
        if (const auto [known, isNew] = places.try_emplace(x, none); !isNew) return known->second;
        if (places.size() > mostSteps) return none;
        Step step{Operation::plus, {}, x};
        if (!isWhole) {
            const auto definition = formulas->definitions.find(x);
            if (definition == formulas->definitions.end()) return none;
            step.operation = definition->second.operation;
            for (const RealTerms& operand : definition->second.operands)
                if (!append(operand, step)) return none;
        }
        steps.push_back(std::move(step));
        // Looked up anew, since the recursive calls may have grown the map and made the earlier
        // iterator invalid.
        return places[x] = static_cast<int>(steps.size()) - 1;
    }

    static Reals valueOf(const Core& core, const Step& step, const std::vector<Reals>& values) {
        if (step.operands.empty())
            return realBox({interval::term(step.whole), true}, [&](Side side) { return core.bound(side); });
        const auto valueOfSum = [&](const Sum& sum) {
            Reals result = sum.constant;
            for (const auto& [factor, place] : sum.parts) result = plus(result, times(factor, values[place]));
            return result;
        };
        Reals result = valueOfSum(step.operands[0]);
        // An operation over a single sum gets 0 as its second operand; for plus that leaves the
        // sum as it is.
        if (step.operands.size() == 1) return boxarith::apply(step.operation, result, {0, 0});
        // Further operands are applied from the left: a, b, c give (a op b) op c.
        for (std::size_t i = 1; i < step.operands.size(); ++i)
            result = boxarith::apply(step.operation, result, valueOfSum(step.operands[i]));
        return result;
    }
};

// Costs a look at one variable until all are known, then the formula's operations. Explained by those variables.
class Formulas::Tie final : public Statement {
public:
    static void post(Core& core, std::optional<Formula> formula, Literal atMostZero, Term floor) {
        if (!formula) return;
        std::unique_ptr<Tie> tie(new Tie(std::move(*formula), atMostZero, floor));
        std::vector<Side> watched;
        for (const Variable x : tie->wholes) watched.insert(watched.end(), {lowSide(x), highSide(x)});
        core.post(std::move(tie), watched);
    }

    bool propagate(Core& core) override {
        for (const Variable x : wholes)
            if (!core.fixed(x)) return true;
        const Reals value = formula.value(core);
        constexpr double clear = 1e-6; // what knows less of itself was divided by nearly nothing
        const double size = std::min(std::fabs(value.low), std::fabs(value.high));
        // The width must be small against the value: 1000 to 1000.0005 passes, as 0.0005 is below
        // 0.001001, while -1 to 1 does not. The comparison is negated so that a width that is NaN
        // also leaves the matter open.
        if (value.empty() || !(value.high - value.low < clear * (1 + size))) return true;
        if (!atMostZero.exists())
            return core.set(atLeast(floor, boxarith::to_ints(value).high), *this);
        // Only a value surely above 0 leaves the literal alone. A range such as -1e-12 to 1e-12
        // may be 0, so the literal is set.
        return value.low > 0 || core.set(atMostZero, *this);
    }

private:
    Tie(Formula all, Literal atMostZero, Term floor)
        : formula(std::move(all)), wholes(formula.wholes()), atMostZero(atMostZero), floor(floor) {}

    Formula formula;
    std::vector<Variable> wholes;
    Literal atMostZero; // noLiteral: it is about the floor
    Term floor;
};

void Formulas::define(const Place& result, Operation operation, std::vector<RealTerms> operands) {
    if (!result.whole && result.term.side == lowSide(variableOf(result.term.side)))
        definitions.insert_or_assign(variableOf(result.term.side), Definition{operation, std::move(operands)});
}

void Formulas::defineBy(const RealTerms& zero) {
    const auto isOpen = [this](const RealPart& part) {
        // With a factor of 1 or -1 the variable can be isolated without a division, which would
        // bring in rounding.
        return !part.place.whole && part.factor.fixed() && std::fabs(part.factor.low) == 1 &&
               !definitions.contains(variableOf(part.place.term.side));
    };
    const auto newest = std::find_if(zero.parts.rbegin(), zero.parts.rend(), isOpen);
    if (newest == zero.parts.rend()) return;
    RealTerms rest = zero;
    // Turns the reverse iterator into a forward index: for the last of three parts it is 3 - 0 - 1
    // = 2.
    rest.parts.erase(rest.parts.begin() + (zero.parts.rend() - newest - 1));
    // r + rest = 0 means r = -rest, while -r + rest = 0 already gives r = rest. So r - 2 * x = 0
    // leaves -2 * x, which is negated to 2 * x.
    if (newest->factor.low > 0) rest.negate();
    define(newest->place, Operation::plus, {std::move(rest)});
}

void Formulas::settleZero(const RealTerms& sum, Literal atMostZero) {
    const auto isReal = [](const RealPart& part) { return !part.place.whole; };
    if (std::none_of(sum.parts.begin(), sum.parts.end(), isReal)) return; // rules for whole variables see to it
    Tie::post(core, Formula::of(*this, sum), atMostZero, {});
}

void Formulas::settleFloor(const RealTerms& x, Term floor) { Tie::post(core, Formula::of(*this, x), noLiteral, floor); }

} // namespace interval
