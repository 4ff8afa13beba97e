/*
 * Turns checked statements into nodes of the solver's model. The constructor creates a variable
 * for each one declared, and Build goes through the terms in order, making each node from those of
 * earlier terms, and then requires the ones that are statements. Pool usages, resources and jobs
 * are kept by number and looked up only while building, so that a deleted one gives a neutral node
 * instead of a dangling pointer.
 */
#include "scheduler/engine/plandef/PDConstraint.h"

#include "scheduler/engine/QXEScheduler.h"
#include "scheduler/engine/nodes.h"
#include "scheduler/engine/plan/PlanBuilder.h"
#include "scheduler/engine/plandef/PDScanner.h"

namespace {

QXEVariable* create(const PDVariable& declared, QXEScheduler* scheduler) {
    const char* name = declared.name.c_str();
    switch (declared.type) {
    case ptBool:
        return new QXEBoolVariable(name, scheduler);
    case ptInt:
        return new QXEIntVariable(name, scheduler);
    case ptReal:
        return new QXERealVariable(name, scheduler);
    default:
        break;
    }
    auto* set = new QXESetVariable(name, scheduler);
    if (declared.elements) {
        set->AddValues(1, 0); // it may hold nothing
        for (const boxarith::int_ival& run : declared.elements->runs) set->AddValues(run.low, run.high);
    }
    return set;
}

} // namespace

PDConstraint::PDConstraint(PDStatements statements, QXEScheduler* scheduler)
    : QXEConstraint(scheduler), statements_(std::move(statements)) {
    // With the room reserved, push_back can't fail and lose a variable that was just created.
    variables_.reserve(statements_.variables.size());
    try {
        for (const PDVariable& declared : statements_.variables) {
            variables_.push_back(create(declared, scheduler));
            variables_.back()->SetSolverName(""); // texts in the solver's notation don't know it
        }
    } catch (...) {
        // When a constructor throws, its destructor doesn't run, so the variables made so far have
        // to be deleted here.
        while (!variables_.empty()) {
            delete variables_.back();
            variables_.pop_back();
        }
        throw;
    }
}

void PDConstraint::Relink(QXEVariable* from, QXEVariable* to) {
    // The terms point straight at variables from outside, so each has to be redirected when its
    // variable is replaced.
    for (PDTerm& term : statements_.terms)
        if (term.kind == PDTerm::variable && term.variableObject == from) term.variableObject = to;
}

void PDConstraint::AddTo(PlanBuilder& plan) const {
    for (const PDTerm& term : statements_.terms)
        if (term.kind == PDTerm::variable) plan.Name(term.variableObject);
}

// States all of them itself, so that there is nothing left to state.
unsigned PDConstraint::Build(unsigned model) {
    std::vector<unsigned> nodes;
    nodes.reserve(statements_.terms.size());
    // The node of a term has the same index as the term, so a term may refer only to earlier ones.
    // For x + 2 <= 5 the terms are x, 2, their sum, 5 and the comparison, and index 4 is required.
    for (const PDTerm& term : statements_.terms) nodes.push_back(Node(model, term, nodes));
    for (const int term : statements_.required) Nodes{model}.require(nodes[std::size_t(term)]);
    return 0;
}

unsigned PDConstraint::Node(unsigned model, const PDTerm& term, const std::vector<unsigned>& built) const {
    const Nodes nodes{model};
    switch (term.kind) {
    case PDTerm::whole:
        return nodes.number(term.a);
    case PDTerm::real:
        return nodes.real(term.number);
    case PDTerm::truth:
        return nodes.truth(term.a != 0);
    case PDTerm::variable:
        return term.variableObject->GetVarHandle();
    case PDTerm::declared:
        return variables_[std::size_t(term.a)]->GetVarHandle();
    case PDTerm::chosen:
    case PDTerm::idle:
        return ChosenNode(model, term);
    case PDTerm::consumption:
    case PDTerm::consumptionPerTime:
        return ConsumptionNode(model, term);
    case PDTerm::operation:
        break;
    }
    const unsigned a = built[std::size_t(term.a)];
    // A negative second operand marks an operation with only one.
    return term.b < 0 ? uir_create_unary_op(model, term.code, a)
                      : nodes.apply(term.code, a, built[std::size_t(term.b)]);
}

template <class Object>
Object* PDConstraint::Find(int number) const {
    // Null if the number belongs to nothing or to an object of another class; callers have to
    // check.
    return dynamic_cast<Object*>(GetScheduler()->Find(unsigned(number)));
}

// A usage that was deleted has no resource.
unsigned PDConstraint::ChosenNode(unsigned model, const PDTerm& term) const {
    const Nodes nodes{model};
    auto* usage = Find<QXEPoolUsage>(term.a);
    if (term.kind == PDTerm::chosen) {
        const auto* resource = Find<QXEResource>(term.b);
        const unsigned node = usage && resource ? usage->ChosenNode(model, resource) : 0;
        // Node 0 means that there is none. Whoever is gone, or can't be chosen here, counts as not
        // chosen.
        return node ? node : nodes.truth(false);
    }
    unsigned none = 0;
    // Idle means that each choice is 0: with two units, both have to be. A usage that is gone or
    // has no choices counts as idle.
    if (usage)
        for (const QXEIntVariable* choice : usage->GetVariables())
            none = nodes.join(op_and, none, nodes.apply(op_equal, choice->GetVarHandle(), nodes.number(0)));
    return none ? none : nodes.truth(true);
}

// Of usages that generation makes, too. Who was deleted takes nothing.
unsigned PDConstraint::ConsumptionNode(unsigned model, const PDTerm& term) const {
    const Nodes nodes{model};
    const auto* job = Find<QXEJob>(term.a);
    const auto* stock = Find<QXEQuantityResource>(term.b);
    const bool perTime = term.kind == PDTerm::consumptionPerTime;
    unsigned sum = 0;
    if (job && stock)
        for (const QXEQuantityResourceUsage* usage : stock->GetUsages()) {
            if (usage->GetJob() != job || (perTime && usage->GetType() != consumedPerTime)) continue;
            const unsigned amount = usage->AmountNode(model, perTime), used = usage->UsedNode(model);
            // A usage without a node for being used counts in full; otherwise the product makes it
            // nothing while unused. Amounts 3 and 5, the second with such a node u, give 3 + u *
            // 5.
            sum = nodes.join(op_plus, sum, used ? nodes.apply(op_times, used, amount) : amount);
        }
    // If no usage matched, the sum is a node for the number 0, as 0 itself would be no node.
    return sum ? sum : nodes.number(0);
}
