#pragma once
#include "interval/solver/model/Operand.h"

// What a model says is looked at once more when all of it is there and bounds have moved: then it can be said in fewer
// variables, with smaller factors, or as products that have something in common.
namespace interval {

class JoinedProducts;
class Rules;
class Substitution;

class SecondLook {
public:
    SecondLook(Core& core, Rules& rules, JoinedProducts& products) : core(core), rules(rules), products(products) {}

    // What may be worth it: sum <= 0 whenever the condition holds, and sum = 0.
    void noteLimit(const WholeSum& sum, Literal condition);
    void noteZero(const WholeSum& zero);

    void run();

private:
    struct Limit {
        WholeSum sum;
        Literal condition;
    };

    Core& core;
    Rules& rules;
    JoinedProducts& products;
    std::vector<Limit> limits;            // those of several variables, up to some number
    std::vector<WholeSum> zeros;          // linear ones with factors
    std::vector<WholeSum> withRemainders; // these are zero, too

    void settleExtremes();
    void shortenLimits(const Substitution& known);
    void postAsWhole(const WholeSum& sum, Variable value, bool isImplied);
    void postValue(WholeSum sum, Variable value, bool isImplied);
    void postSubstituted(WholeSum sum, Variable value, const Substitution& known);
    void postFactored(const WholeSum& sum, Variable value);
    void postGrouped(const WholeSum& zero);
    void postLinear(const WholeSum& sum, Variable value);
    void noteRemainders(WholeSum sum, Value value, const Substitution& known);
    void tieSign(const WholeSum& sum, Variable value);
};

} // namespace interval
