#pragma once
#include "interval/solver/model/Place.h"

// x op y = z for any operation of boxarith, on whole numbers or reals, and whether x op y has a value at all.
//
// While `defined` is open the statement only watches: no value left means false, a value for all of x and y means
// true. Once it holds, x, y and z narrow each other as boxarith::narrow does; on single numbers that decides. Costs a
// few multiplications or one call of a function. It explains itself by trying: each bound that the finding can do
// without is left out.
namespace interval {

class Relation final : public Statement {
public:
    // Posts the relation; operations with one operand ignore y.
    static void post(Core& core, boxarith::Operation operation, Place x, Place y, Place z, Literal defined);

    bool propagate(Core& core) override;
    void explain(const Core& core, Literal needed, int before, int note, Literals& because) const override;

private:
    struct Boxes {
        boxarith::Ints x, y, z; // as the core numbers them
        bool possible;
    };

    Relation(boxarith::Operation operation, Place x, Place y, Place z, Literal defined);

    template <class BoundOf>
    Boxes narrowed(BoundOf bound) const;
    template <class BoundOf>
    bool alwaysDefined(BoundOf bound) const;
    bool implies(const Boxes& boxes, Literal needed) const;

    boxarith::Operation operation;
    Place x, y, z;
    Literal defined;
    bool whole;
};

} // namespace interval
