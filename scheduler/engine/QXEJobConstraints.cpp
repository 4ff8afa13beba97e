/*
 * Turns relations between jobs into nodes for the solver's model and into entries for the plan. An
 * order compares one end of each of two jobs, the first shifted by a lag. The pool constraints
 * keep jobs, or just their starts, from coinciding: by a no-overlap statement where they stand
 * alone or are one choice of several, and by a formula over pairs inside another constraint. For
 * such a part, Holds reads the node that Choice left, so it is false until Choice has made one and
 * the solver has set it to true.
 */
#include "scheduler/engine/QXEJobConstraints.h"
#include "scheduler/engine/QXEScheduler.h"
#include "scheduler/engine/nodes.h"
#include "scheduler/engine/plan/PlanBuilder.h"

// ---- orders

QXEConstraintJobOrder::QXEConstraintJobOrder(QXEJob* first, QXEJob* second, JobSlotsPair ends, RelationType relation,
                                             int lag, QXEScheduler* scheduler)
    : QXEConstraint(scheduler), first_(first), second_(second), ends_(ends), relation_(relation), lag_(lag) {}

// A finish-start order with rtLessEqual and lag 5 becomes finish(first) + 5 <= start(second). An
// incomplete order gives 0, which stands for no node.
unsigned QXEConstraintJobOrder::Build(unsigned model) {
    if (!isComplete()) return 0;
    const Nodes nodes{model};
    const QXEVariable* left =
        ends_ == jspStartStart || ends_ == jspStartFinish ? first_->GetStart() : first_->GetFinish();
    const QXEVariable* right =
        ends_ == jspStartStart || ends_ == jspFinishStart ? second_->GetStart() : second_->GetFinish();
    const unsigned moved =
        lag_ == 0 ? left->GetVarHandle() : nodes.apply(op_plus, left->GetVarHandle(), nodes.number(lag_));
    // Indexed by relation_, so the operators have to stand in the order of the enumeration.
    // isComplete has already turned away values outside it.
    constexpr unsigned operations[] = {op_less_equal, op_greater_equal, op_less, op_greater, op_equal};
    return nodes.apply(operations[relation_], moved, right->GetVarHandle());
}

void QXEConstraintJobOrder::AddTo(PlanBuilder& plan) const {
    if (!isComplete()) return;
    // A part need not hold by itself, so the plan must not take it as an order. It just names the
    // two starts.
    if (IsPart()) {
        for (const QXEJob* job : {first_, second_}) plan.Name(job->GetStart());
        return;
    }
    const PlanBuilder::End first{first_, ends_ == jspFinishStart || ends_ == jspFinishFinish};
    const PlanBuilder::Time lag = lag_;
    const PlanBuilder::End second{second_, ends_ == jspStartFinish || ends_ == jspFinishFinish};
    switch (relation_) {
    case rtLessEqual:
        return plan.AddOrder(first, lag, second);
    case rtLess:
        return plan.AddOrder(first, lag, second, true);
    case rtGreaterEqual:
        // The plan knows orders in one direction, so the sides change places: first + 3 >= second
        // is the same as second - 3 <= first.
        return plan.AddOrder(second, -lag, first);
    case rtGreater:
        return plan.AddOrder(second, -lag, first, true);
    case rtEqual:
        return plan.AddDistance(first, lag, second);
    }
}

// ---- all jobs of a pool

QXEConstraintJobs::QXEConstraintJobs(const QXEJobPool* jobs, QXEScheduler* scheduler)
    : QXEConstraint(scheduler), jobs_(jobs ? jobs->GetJobs() : std::vector<QXEJob*>{}) {}

// Unlike an order, which can't do without either job, this goes on with the jobs that remain,
// hence false. With fewer than two left, Build has nothing to state.
bool QXEConstraintJobs::Release(const QXEJob* job) {
    std::erase(jobs_, job);
    return false;
}

void QXEConstraintJobs::Reset() {
    QXEConstraint::Reset();
    // The node belongs to the model that is given up; kept, it would make Holds look up a stale
    // handle in the next one.
    choice_ = 0;
}

// Every task gets the same condition, so the tasks count together or not at all. Condition 0 means
// that they count in any case.
unsigned QXEConstraintJobs::KeepApart(unsigned model, unsigned condition) const {
    std::vector<uir_task> tasks;
    for (const QXEJob* job : jobs_) {
        tasks.push_back(TaskOf(*job, model));
        tasks.back().used = condition;
    }
    return uir_create_no_overlap(model, tasks.data(), tasks.size());
}

unsigned QXEConstraintJobs::Choice(unsigned model) {
    if (jobs_.size() < 2) return SetNode(model);
    const Nodes nodes{model};
    choice_ = nodes.variable(kind_boolean);
    // The statement itself is required at once, but its tasks count just when choice_ is true. A
    // false choice_ therefore demands nothing; it does not say that jobs overlap.
    nodes.require(KeepApart(model, choice_));
    return choice_;
}

bool QXEConstraintJobs::Holds() const {
    if (!IsPart()) return true;
    return choice_ && uir_addr_get_bool(uir_get_value(GetScheduler()->GetUir(), choice_)) == 1;
}

unsigned QXEConstraintJobs::Build(unsigned model) {
    const Nodes nodes{model};
    // A surrounding formula needs a node even here, so a part becomes plain truth.
    if (jobs_.size() < 2) return IsPart() ? nodes.truth(true) : 0; // there is nothing to keep apart
    if (!IsPart()) return KeepApart(model, 0);
    // Starts as 0, no node, and join takes it from there. Four jobs give six pairs.
    unsigned all = 0;
    for (std::size_t i = 0; i < jobs_.size(); ++i)
        for (std::size_t j = i + 1; j < jobs_.size(); ++j)
            all = nodes.join(op_and, all, Differ(*jobs_[i], *jobs_[j], model));
    return all;
}

// ---- unsimultaneous jobs

void QXEConstraintUnsimultJobs::AddTo(PlanBuilder& plan) const {
    if (Holds()) plan.KeepApart(jobs_);
}

unsigned QXEConstraintUnsimultJobs::Build(unsigned model) {
    if (!IsPart() && jobs_.size() > 1) {
        // The function reads jobs_ when it is called, not now, so the constraint has to be alive
        // then.
        GetScheduler()->AddMachine([this] {
            TaskOrders::Machine machine;
            for (const QXEJob* job : jobs_) machine.push_back({job->Task(), true, {}, 0});
            return machine;
        });
        // The same rule seen as work: each job needs 1 of a capacity of 1.
        std::vector<std::pair<const QXEJob*, int>> needs;
        for (const QXEJob* job : jobs_) needs.push_back({job, 1});
        LimitWork(model, needs, 1);
    }
    return QXEConstraintJobs::Build(model);
}

unsigned QXEConstraintUnsimultJobs::Differ(const QXEJob& a, const QXEJob& b, unsigned model) const {
    const Nodes nodes{model};
    // Less or equal lets jobs touch: one from 0 to 5 and one from 5 to 8 don't conflict.
    const auto before = [&](const QXEJob& first, const QXEJob& second) {
        return nodes.apply(op_less_equal, first.GetFinish()->GetVarHandle(), second.GetStart()->GetVarHandle());
    };
    return nodes.apply(op_or, before(a, b), before(b, a));
}

// ---- conveyor jobs

void QXEConstraintConveyorJobs::AddTo(PlanBuilder& plan) const {
    if (Holds()) plan.KeepStartsDifferent(jobs_);
}

uir_task QXEConstraintConveyorJobs::TaskOf(const QXEJob& job, unsigned model) const {
    const Nodes nodes{model};
    // Starts at 4 and 5 give the tasks 4 to 5 and 5 to 6, which only touch; two starts at 4 would
    // overlap. How long the jobs last plays no part.
    const unsigned start = job.GetStart()->GetVarHandle(), one = nodes.number(1);
    return {start, one, nodes.apply(op_plus, start, one), 0, 0};
}

unsigned QXEConstraintConveyorJobs::Differ(const QXEJob& a, const QXEJob& b, unsigned model) const {
    return Nodes{model}.apply(op_not_equal, a.GetStart()->GetVarHandle(), b.GetStart()->GetVarHandle());
}

// ---- factories

IQXEConstraintJobOrder& IQXEConstraintJobOrder::create(IQXEJob* first, IQXEJob* second, JobSlotsPair ends,
                                                       RelationType relation, int lag, IQXEScheduler* scheduler) {
    // The scheduler's register owns the new object and deletes it in the end, so the reference is
    // not the caller's to delete.
    return *new QXEConstraintJobOrder(Unwrap<QXEJob>(first), Unwrap<QXEJob>(second), ends, relation, lag,
                                      Unwrap<QXEScheduler>(scheduler));
}

IQXEConstraintUnsimultJobs& IQXEConstraintUnsimultJobs::create(IQXEJobPool* jobs, IQXEScheduler* scheduler) {
    return *new QXEConstraintUnsimultJobs(Unwrap<QXEJobPool>(jobs), Unwrap<QXEScheduler>(scheduler));
}

IQXEConstraintConveyorJobs& IQXEConstraintConveyorJobs::create(IQXEJobPool* jobs, IQXEScheduler* scheduler) {
    return *new QXEConstraintConveyorJobs(Unwrap<QXEJobPool>(jobs), Unwrap<QXEScheduler>(scheduler));
}
