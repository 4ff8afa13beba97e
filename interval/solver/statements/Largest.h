#pragma once
#include "interval/solver/core/Core.h"
#include <functional>

// largest = the largest of some terms, whole numbers or reals alike; the smallest is the largest of the negations.
//
// That it is no less than each term are precedences of the core. This statement adds the rest: it is no more than the
// highest, and when a single term can still reach it, that term does. Costs a pass over the terms when one of their
// upper bounds falls. Explained by the upper bounds of the terms, weakened to what was needed.
//
// Bounds alone would refute "x isn't the larger one of x and y, and neither is y" value by value. So for a tree search
// each term gets a boolean for being the largest: then the precedences tell at once.
namespace interval {

class Largest final : public Statement {
public:
    static void post(Core& core, std::vector<Term> terms, Term largest);

    const std::vector<Term>& members() const { return terms; }
    Term result() const { return largest; }

    // At the root: when a single term can still reach it, both are equal for good. Then they count as one elsewhere.
    // A term that is never above another one isn't needed.
    using NeverAbove = std::function<bool(Term, Term)>;
    bool settle(Core& core, const NeverAbove& neverAbove) const;

    bool propagate(Core& core) override;
    void explain(const Core& core, Literal needed, int before, int note, Literals& because) const override;
    bool prepareTree(Core& core) override;
    std::vector<Push> pushesOf(const Core& core, int before, int note, Literals& conditions) const override;
    Literal branch(const Core& core, const std::vector<Value>* best) const override;

private:
    Largest(std::vector<Term> terms, Term largest) : terms(std::move(terms)), largest(largest) {}

    std::vector<Term> terms;
    Term largest;
    Literals isLargest; // by term, once a tree search has begun
};

} // namespace interval
