#pragma once
#include "interval/solver/core/Core.h"
#include "interval/solver/model/KeyTable.h"

// "All of these", "one of these" and "both alike", each as one literal that is true exactly when it holds. What was
// asked before is not made twice.
//
// `wanted` becomes the answer where that saves a new boolean; the caller makes both equal.
namespace interval {

inline constexpr Literal always{lowSide(0), 0}; // the number 0 is at least 0
inline constexpr Literal never = ~always;

class Truths {
public:
    explicit Truths(Core& core) : core(core) {}

    Literal all(Literals literals, Literal wanted = noLiteral);
    Literal any(Literals literals, Literal wanted = noLiteral);
    Literal same(Literal a, Literal b);

    // Whenever the condition holds; noLiteral: always.
    void require(Literal truth, Literal condition);

private:
    Core& core;
    KeyTable<Literal> conjunctions, equalities;
};

} // namespace interval
