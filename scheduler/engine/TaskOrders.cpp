#include "scheduler/engine/TaskOrders.h"
#include "scheduler/engine/Method.h"
#include "scheduler/engine/nodes.h"

namespace {

bool isOpen(unsigned model, const uir_task& a, const uir_task& b) {
    return RangeOf(model, a.finish).high > RangeOf(model, b.start).low &&
           RangeOf(model, b.finish).high > RangeOf(model, a.start).low;
}

// A boolean that tells which of the two comes first.
unsigned makeOrder(unsigned model, const uir_task& a, const uir_task& b) {
    const Nodes nodes{model};
    const unsigned aFirst = nodes.variable(kind_boolean);
    const auto mayBeEmpty = [model](const uir_task& task) { return RangeOf(model, task.duration).low <= 0; };
    if (!a.used && !b.used && (!mayBeEmpty(a) || !mayBeEmpty(b))) {
        const unsigned bFirst = uir_create_unary_op(model, op_not, aFirst);
        nodes.require(uir_create_precedence(model, a.finish, 0, b.start, aFirst));
        nodes.require(uir_create_precedence(model, b.finish, 0, a.start, bFirst));
        return aFirst;
    }
    const unsigned ab = nodes.apply(op_less_equal, a.finish, b.start),
                   ba = nodes.apply(op_less_equal, b.finish, a.start);
    const unsigned either = nodes.apply(op_and, ab, ba);
    unsigned apart = 0; // tasks that don't take part have one order only
    for (const unsigned used : {a.used, b.used})
        if (used) apart = nodes.join(op_or, apart, uir_create_unary_op(model, op_not, used));
    nodes.require(nodes.join(op_or, apart, nodes.apply(op_implies, aFirst, ab)));
    nodes.require(nodes.apply(op_or, aFirst, ba));
    // So have empty ones at the same moment.
    nodes.require(nodes.apply(op_implies, apart ? nodes.apply(op_or, apart, either) : either, aFirst));
    return aFirst;
}

} // namespace

std::optional<std::vector<unsigned>> TaskOrders::Make(unsigned model, const std::function<bool()>& stops) const {
    std::vector<unsigned> orders;
    for (const auto& find : machines_)
        for (const std::vector<uir_task>& machine : find())
            for (std::size_t i = 0; i < machine.size(); ++i) {
                if (stops()) return {};
                for (std::size_t j = i + 1; j < machine.size(); ++j)
                    if (isOpen(model, machine[i], machine[j]))
                        orders.push_back(makeOrder(model, machine[i], machine[j]));
            }
    return orders;
}
