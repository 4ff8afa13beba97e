#pragma once
#include "interval/solver/model/Decimals.h"
#include "interval/solver/model/Formulas.h"
#include "interval/solver/model/JoinedProducts.h"
#include "interval/solver/model/KeyTable.h"
#include "interval/solver/model/RealSystem.h"
#include "interval/solver/model/SecondLook.h"
#include "interval/solver/model/Truths.h"
#include <map>

// Brings sums and comparisons of them into a core, each in the form that propagates best: a bound, a clause, a
// precedence, a linear sum, and only then a statement of its own. What was asked before is not made twice.
namespace interval {

class Rules {
public:
    explicit Rules(Core& core) : truths(core), formulas(core), core(core) {}

    Truths truths;
    Formulas formulas;

    // ---- values
    WholeSum whole(Operand operand);
    RealTerms real(Operand operand);
    // As one variable.
    Term termOf(WholeSum sum);
    // The one that a real variable is a share of, beside a constant. It grows with it; -1: there is none.
    Variable wholeOf(Variable real);
    Place placeOf(RealTerms sum);

    // ---- comparisons as truths. `wanted` becomes the answer where that saves a new boolean; the caller makes both
    // equal.
    Literal compare(std::uint32_t code, Operand a, Operand b, Literal wanted = noLiteral);
    Literal atMostZero(WholeSum sum, Literal wanted = noLiteral);
    // A real is in a set when it lies within a run of it.
    Literal isIn(const Operand& x, const boxarith::set& elements);

    // ---- requirements, whenever the condition holds; noLiteral: always
    void requireComparison(std::uint32_t code, Operand a, Operand b, Literal condition);
    void requireIn(const Operand& x, const boxarith::set& elements, Literal condition);
    void requireZero(WholeSum sum, Literal condition);
    void requireAtMostZero(WholeSum sum, Literal condition);
    void requireZero(RealTerms sum, Literal condition) {
        requireAtMostZero(std::move(sum), RealSum::Relation::equal, condition);
    }

    // What sums of reals should know of the largest of some, and of products.
    void noteLargest(const std::vector<Term>& reals, Term largest);
    void noteProduct(const RealProduct& product);

    // Once all is stated.
    void finish() {
        countValues();
        secondLook.run();
        RealSystem::post(core, std::move(realRows), realProducts);
    }

    const Decimals& decimals() const { return wholeDecimals; }
    WholeSum opened(Term t) const { return products.opened(t); } // the products that it stands for
    // A whole value as a part of itself.
    RealTerms divided(Operand whole, Value scale);

private:
    void join(WholeSum& sum);
    void joinWhole(RealTerms& sum);
    WholeSum multiplesAsOne(WholeSum sum);
    void limit(WholeSum sum, Literal condition);
    void countValues();
    Literal atMostZero(RealTerms sum, Literal wanted);
    Literal boundLiteral(const RealPart& part, boxarith::Reals constant) const;
    void requireAtMostZero(RealTerms sum, RealSum::Relation relation, Literal condition);
    void requireBound(RealTerms sum, RealSum::Relation relation, Literal condition);
    void noteRow(RealTerms sum, RealSum::Relation relation, Literal condition);
    bool requireOrder(const RealTerms& sum, RealSum::Relation relation, Literal condition); // true: that is all

    Core& core;
    JoinedProducts products{core};
    Decimals wholeDecimals{core, products};
    SecondLook secondLook{core, *this, products};
    KeyTable<Variable> sums, bounds; // variables for sums, and booleans for bounds
    KeyTable<Literal> comparisons, realComparisons;
    std::map<Variable, std::map<Value, Literal>> equalities; // of variables and numbers
    std::vector<RealRow> realRows;
    std::vector<RealProduct> realProducts;
};

} // namespace interval
