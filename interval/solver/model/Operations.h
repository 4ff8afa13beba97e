#pragma once
#include "interval/solver/model/Rules.h"

// Brings operations over sums into a core, such as products, quotients, extremes and elements of arrays: as sums or
// truths where that is possible, else as a statement with a new value. What was asked before is not made twice.
//
// The result is a new value, or `wanted` when there is one and it can be that.
namespace interval {

class Operations {
public:
    Operations(Core& core, Rules& rules) : core(core), rules(rules) {}

    // x op y. `defined` gets the literal that says whether it has a value at all; null: it must have one.
    Operand apply(boxarith::Operation operation, Operand x, Operand y, const Operand* wanted, Literals* defined);
    // The largest or smallest of several, at least one.
    Operand extreme(std::vector<Operand> operands, bool largest, const Operand* wanted);
    Operand element(std::vector<Term> elements, Type type, Term index, const Operand* wanted);

private:
    bool isBit(Term term) const;
    bool isBit(const WholeSum& sum) const;
    WholeSum factorOf(WholeSum sum);
    void leaveUndefined(Literals* defined);
    std::optional<WholeSum> multiply(boxarith::Operation operation, WholeSum& x, WholeSum& y);
    std::optional<Term> recall(const Key& key, Literals* defined);
    Operand applyWhole(boxarith::Operation operation, WholeSum x, WholeSum y, const Operand* wanted, Literals* defined);
    Term divide(Term x, Value divisor, Term remainder);
    void takeIf(Term bit, const Operand& result, const Operand& value);
    void addUp(Term x, const Operand& product, Place y);
    std::optional<WholeSum> floorOf(const RealTerms& x);
    std::optional<WholeSum> ceilOf(RealTerms x);
    RealTerms quotientOf(RealTerms x, boxarith::Reals divisor, const Operand* wanted);
    Operand applyReal(boxarith::Operation operation, RealTerms x, RealTerms y, const Operand* wanted,
                      Literals* defined);
    void settleDomain(boxarith::Operation operation, Place a, Place b, Literal has);
    void noteProduct(boxarith::Operation operation, Place x, Place y, Place z);
    Operand relate(boxarith::Operation operation, Place a, Place b, const Operand* wanted, Literals* defined);
    std::optional<std::vector<Operand>> scaledAlike(const std::vector<Operand>& operands, Value& scale);
    std::optional<RealTerms> wholeResult(boxarith::Operation operation, const RealTerms& x, const RealTerms& y,
                                         Literals* defined);
    Term resultTerm(boxarith::Ints range, const Operand* wanted);
    Place resultPlace(boxarith::Reals range, const Operand* wanted);
    Place realPlace(Place place);

    struct Result {
        Term term;
        Literal has = always; // a value at all
    };

    Core& core;
    Rules& rules;
    KeyTable<Result> results;
    KeyTable<Term> extremes, reals;
    int steps = 0; // of products that are added up
};

} // namespace interval
