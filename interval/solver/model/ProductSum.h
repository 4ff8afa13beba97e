#pragma once
#include "interval/solver/core/Inequality.h"
#include "interval/solver/model/Curve.h"

// What a polynomial (Polynomial.h) does as a statement, in numbers that are wide enough for all that is computed: 64
// bits are several times faster than 128.
//
// It narrows in this order: the value by the polynomial's extremes; each variable from both ends, as far as the sum
// needs it to come back within its limits; then what is left by its multiples, or, once two variables are open, along
// their curve.
namespace interval::products {

template <class Number>
class ProductSum {
public:
    ProductSum(const WholeSum& sum, Variable value);

    bool propagate(Core& core, const Statement& by);
    void explain(const Core& core, Literal needed, int before, Literals& because) const;
    std::optional<Inequality> inequalityOf(const Core& core, Side moved, int position) const;

private:
    static constexpr Number beyond = BoxedPolynomial<Number>::beyond;

    std::vector<Variable> variables; // by place
    BoxedPolynomial<Number> polynomial;
    Variable value;

    template <class BoundOf>
    Box<Number> boxOf(BoundOf bound) const;
    template <class BoundOf>
    Span<Number> wanted(BoundOf bound) const;

    bool shave(Core& core, Box<Number>& box, int place, int end, bool creeps, const Statement& by) const;
    bool keepMultiples(Core& core, const Box<Number>& box) const;
    bool round(Core& core, Variable x, Number rest, Number step, const Literals& known) const;
    bool settle(Core& core, const Box<Number>& box, const Places& open, const Statement& by) const;
    bool mayBeZeros(Core& core, const Box<Number>& box, const Places& open) const;
    template <class HasSolution>
    bool failAround(Core& core, const Box<Number>& box, const Curve<Number>& curve, HasSolution hasSolution) const;

    Literals whyFixed(const Core& core, const Box<Number>& box) const;
    Literals reason(const Core& core) const;
};

} // namespace interval::products
