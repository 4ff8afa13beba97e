#pragma once
#include "interval/solver/statements/statements.h"

// Two usages of a pool: if both chose the same resource, their tasks don't overlap. A choice of 0 is none.
//
// Once the choices are equal, an order that no longer fits moves the tasks as on a machine. While the tasks surely
// overlap, a choice that is known is taken from the other one's range where it lies at its end. Costs a few
// comparisons; each finding is explained by the bounds in it.
namespace interval {

class SameResource final : public Statement {
public:
    struct Usage {
        Task task;
        Term choice;
    };

    SameResource(const Usage& a, const Usage& b) : usages{a, b} { rank = Rank::orders; }

    bool propagate(Core& core) override;
    Literal branch(const Core& core, const std::vector<Value>* best) const override;

private:
    const Usage usages[2];

    static bool fits(const Core& core, const Task& first, const Task& second) {
        return core.low(first.finish) <= core.high(second.start);
    }
    bool follow(Core& core, const Task& first, const Task& second, const Literals& same) const;
    bool chooseAnother(Core& core, const Usage& known, const Usage& other) const;
};

} // namespace interval
