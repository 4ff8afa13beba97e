/*
 * Turns comparisons, arithmetic and logical combinations into nodes of the solver's model. Each
 * constraint enters itself in its scheduler's list; Generate asks SetNode for the node, which
 * Build makes from the handles of the variables, and adds it to the main system. Parts of a
 * combination stand in the same list but are reached through the combination, whose Join fetches
 * their nodes. A node of 0 means that there is nothing to state.
 */
#include "scheduler/engine/QXEConstraint.h"
#include "scheduler/engine/QXEScheduler.h"

namespace {

void replace(QXEVariable*& place, const QXEVariable* from, QXEVariable* to) {
    if (place && place == from) place = to;
}

} // namespace

QXEConstraint::QXEConstraint(QXEScheduler* scheduler) : QXEObject(scheduler) {
    if (scheduler) scheduler->constraints.push_back(this);
}

// The copy stays a part if the original was one, but starts without a node, so it builds its own
// from the variables it is relinked to.
QXEConstraint::QXEConstraint(const QXEConstraint& other) : QXEObject(other), part_(other.part_) {
    if (GetScheduler()) GetScheduler()->constraints.push_back(this);
}

QXEConstraint::~QXEConstraint() {
    if (Detaches()) RemoveLast(GetScheduler()->constraints, this);
}

void QXEConstraint::Relink(QXEStruct& from, QXEStruct& to) {
    // Slots are paired by position, not by name; those beyond the shorter list stay as they are.
    const std::size_t count = std::min(from.GetSlots().size(), to.GetSlots().size());
    for (std::size_t i = 0; i < count; ++i) Relink(from.GetSlots()[i], to.GetSlots()[i]);
}

void QXEConstraint::Generate(unsigned model) {
    if (part_) return;
    if (const unsigned node = SetNode(model)) uir_add_arg(model, uir_get_main_system(model), node);
}

unsigned QXEConstraint::SetNode(unsigned model) {
    // The node is kept whatever model is passed later, so Reset has to come before generating into
    // another one. A result of 0 isn't remembered, and Build runs again.
    if (!node_) node_ = Build(model);
    return node_;
}

// ---- comparisons

void QXEComparison::Relink(QXEVariable* from, QXEVariable* to) {
    replace(left_, from, to);
    replace(right_, from, to);
}

unsigned QXEComparison::Build(unsigned model) {
    if (!left_ || !right_) return 0;
    return uir_create_binary_op(model, unsigned(code_), left_->GetVarHandle(), right_->GetVarHandle());
}

// ---- expressions

void QXEArithmExpr::Relink(QXEVariable* from, QXEVariable* to) {
    replace(result_, from, to);
    replace(left_, from, to);
    replace(right_, from, to);
}

QXEComparison* QXEArithmExpr::ToComparison() {
    // The members are read before the deletion. The result variable is dropped, and a combination
    // that already held this expression would keep a dangling pointer.
    auto* comparison = new QXEComparison(left_, code_, right_, GetScheduler());
    delete this;
    return comparison;
}

unsigned QXEArithmExpr::Build(unsigned model) {
    if (!left_ || !result_) return 0;
    const unsigned code = unsigned(code_), left = left_->GetVarHandle();
    const unsigned value = right_ ? uir_create_binary_op(model, code, left, right_->GetVarHandle())
                                  : uir_create_unary_op(model, code, left);
    return uir_create_binary_op(model, op_equal, value, result_->GetVarHandle());
}

// ---- combinations

QXEBoolConstraint::QXEBoolConstraint(QXEConstraint* first, int code, QXEConstraint* second, QXEScheduler* scheduler)
    : QXEConstraint(scheduler), first_(first), second_(second), code_(code) {
    // Marking the parts keeps Generate from stating them alone: in "a or b", neither a nor b has
    // to hold.
    if (first_) first_->MakePart();
    if (second_) second_->MakePart();
}

QXEBoolConstraint::QXEBoolConstraint(const QXEBoolConstraint& other)
    : QXEConstraint(other),
      first_(other.first_ ? other.first_->Clone() : nullptr),
      second_(other.second_ ? other.second_->Clone() : nullptr),
      code_(other.code_) {}

void QXEBoolConstraint::Relink(QXEVariable* from, QXEVariable* to) {
    if (first_) first_->Relink(from, to);
    if (second_) second_->Relink(from, to);
}

bool QXEBoolConstraint::Release(const QXEJob* job) {
    // Both calls are made before the results are joined, so the second part hears of the job even
    // when the first answers true.
    const bool first = first_ && first_->Release(job), second = second_ && second_->Release(job);
    return first || second;
}

unsigned QXEBoolConstraint::Join(unsigned model, bool isChoice) {
    // A choice node may be false although its constraint holds. That does no harm under "and",
    // "or" or to the right of an implication. To the left it would: if a holds but its node is
    // false, "a -> b" no longer enforces b. So that side, and the operand of a negation, get exact
    // nodes.
    const bool isList = isChoice && (code_ == op_and || code_ == op_or);
    const auto nodeOf = [model](QXEConstraint* part, bool isChosen) {
        return isChosen ? part->Choice(model) : part->SetNode(model);
    };
    const unsigned first = first_ ? nodeOf(first_, isList) : 0;
    if (!second_) return first ? uir_create_unary_op(model, unsigned(code_), first) : 0;
    const unsigned second = nodeOf(second_, isList || (isChoice && code_ == op_implies));
    return first && second ? uir_create_binary_op(model, unsigned(code_), first, second) : 0;
}

// ---- factories

IQXEArithmExpr& IQXEArithmExpr::create(IQXEVariable* result, IQXEVariable* left, int code, IQXEVariable* right,
                                       IQXEScheduler* scheduler) {
    return *new QXEArithmExpr(Unwrap<QXEVariable>(result), Unwrap<QXEVariable>(left), code, Unwrap<QXEVariable>(right),
                              Unwrap<QXEScheduler>(scheduler));
}

IQXEComparison& IQXEComparison::create(IQXEVariable* left, int code, IQXEVariable* right, IQXEScheduler* scheduler) {
    return *new QXEComparison(Unwrap<QXEVariable>(left), code, Unwrap<QXEVariable>(right),
                              Unwrap<QXEScheduler>(scheduler));
}

IQXEBoolConstraint& IQXEBoolConstraint::create(IQXEConstraint* first, int code, IQXEConstraint* second,
                                               IQXEScheduler* scheduler) {
    // From here on both constraints count only within this one; to have one of them hold by itself
    // as well, create it a second time.
    return *new QXEBoolConstraint(Unwrap<QXEConstraint>(first), code, Unwrap<QXEConstraint>(second),
                                  Unwrap<QXEScheduler>(scheduler));
}
