#pragma once
#include "interval/solver/core/Core.h"

// element = elements[index], counted from 0, of whole numbers or of reals.
//
// Indexes whose element can't be the one in question fall away at both ends; the result stays within what the
// remaining elements span; the last index left makes both equal. Costs a pass over the elements that the index leaves.
// Explained by all bounds that it looks at.
namespace interval {

class Element final : public Statement {
public:
    static void post(Core& core, std::vector<Term> elements, Term index, Term element);

    bool propagate(Core& core) override;

private:
    Element(std::vector<Term> elements, Term index, Term element)
        : elements(std::move(elements)), index(index), element(element) {}

    std::vector<Term> elements;
    Term index, element;
};

} // namespace interval
