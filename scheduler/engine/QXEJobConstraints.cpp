#include "scheduler/engine/QXEJobConstraints.h"
#include "scheduler/engine/QXEScheduler.h"
#include "scheduler/engine/nodes.h"
#include "scheduler/engine/plan/PlanBuilder.h"

// ---- orders

QXEConstraintJobOrder::QXEConstraintJobOrder(QXEJob* first, QXEJob* second, JobSlotsPair ends, RelationType relation,
                                             int lag, QXEScheduler* scheduler)
    : QXEConstraint(scheduler), first_(first), second_(second), ends_(ends), relation_(relation), lag_(lag) {}

unsigned QXEConstraintJobOrder::Build(unsigned model) {
    const Nodes nodes{model};
    const QXEVariable* left =
        ends_ == jspStartStart || ends_ == jspStartFinish ? first_->GetStart() : first_->GetFinish();
    const QXEVariable* right =
        ends_ == jspStartStart || ends_ == jspFinishStart ? second_->GetStart() : second_->GetFinish();
    const unsigned moved =
        lag_ == 0 ? left->GetVarHandle() : nodes.apply(op_plus, left->GetVarHandle(), nodes.number(lag_));
    constexpr unsigned operations[] = {op_less_equal, op_greater_equal, op_less, op_greater, op_equal};
    return nodes.apply(operations[relation_], moved, right->GetVarHandle());
}

void QXEConstraintJobOrder::AddTo(PlanBuilder& plan) const {
    if (IsPart()) return;
    const PlanBuilder::End first{first_, ends_ == jspFinishStart || ends_ == jspFinishFinish};
    const PlanBuilder::Time lag = lag_;
    const PlanBuilder::End second{second_, ends_ == jspStartFinish || ends_ == jspFinishFinish};
    switch (relation_) {
    case rtLessEqual:
        return plan.AddOrder(first, lag, second);
    case rtLess:
        return plan.AddOrder(first, lag, second, true);
    case rtGreaterEqual:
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

bool QXEConstraintJobs::Release(const QXEJob* job) {
    std::erase(jobs_, job);
    return false;
}

unsigned QXEConstraintJobs::NothingToKeepApart(unsigned model) const { return IsPart() ? Nodes{model}.truth(true) : 0; }

// ---- unsimultaneous jobs

void QXEConstraintUnsimultJobs::AddTo(PlanBuilder& plan) const {
    if (!IsPart()) plan.KeepApart(jobs_);
}

unsigned QXEConstraintUnsimultJobs::Build(unsigned model) {
    if (jobs_.size() < 2) return NothingToKeepApart(model);
    if (!IsPart()) {
        std::vector<uir_task> tasks;
        for (const QXEJob* job : jobs_) tasks.push_back(job->Task());
        GetScheduler()->AddMachine([this] {
            TaskOrders::Machine machine;
            for (const QXEJob* job : jobs_) machine.push_back({job->Task(), true, {}, 0});
            return machine;
        });
        return uir_create_no_overlap(model, tasks.data(), tasks.size());
    }
    const Nodes nodes{model};
    const auto before = [&](const QXEJob* a, const QXEJob* b) {
        return nodes.apply(op_less_equal, a->GetFinish()->GetVarHandle(), b->GetStart()->GetVarHandle());
    };
    unsigned all = 0;
    for (std::size_t i = 0; i < jobs_.size(); ++i)
        for (std::size_t j = i + 1; j < jobs_.size(); ++j)
            all = nodes.join(op_and, all, nodes.apply(op_or, before(jobs_[i], jobs_[j]), before(jobs_[j], jobs_[i])));
    return all;
}

// ---- conveyor jobs

void QXEConstraintConveyorJobs::AddTo(PlanBuilder& plan) const {
    if (!IsPart()) plan.KeepStartsDifferent(jobs_);
}

unsigned QXEConstraintConveyorJobs::Build(unsigned model) {
    if (jobs_.size() < 2) return NothingToKeepApart(model);
    const Nodes nodes{model};
    if (!IsPart()) {
        std::vector<uir_task> tasks;
        const unsigned one = nodes.number(1);
        for (const QXEJob* job : jobs_) {
            const unsigned start = job->GetStart()->GetVarHandle();
            tasks.push_back({start, one, nodes.apply(op_plus, start, one), 0, 0});
        }
        return uir_create_no_overlap(model, tasks.data(), tasks.size());
    }
    unsigned all = 0;
    for (std::size_t i = 0; i < jobs_.size(); ++i)
        for (std::size_t j = i + 1; j < jobs_.size(); ++j)
            all = nodes.join(
                op_and, all,
                nodes.apply(op_not_equal, jobs_[i]->GetStart()->GetVarHandle(), jobs_[j]->GetStart()->GetVarHandle()));
    return all;
}

// ---- factories

IQXEConstraintJobOrder& IQXEConstraintJobOrder::create(IQXEJob* first, IQXEJob* second, JobSlotsPair ends,
                                                       RelationType relation, int lag, IQXEScheduler* scheduler) {
    return *new QXEConstraintJobOrder(Unwrap<QXEJob>(first), Unwrap<QXEJob>(second), ends, relation, lag,
                                      Unwrap<QXEScheduler>(scheduler));
}

IQXEConstraintUnsimultJobs& IQXEConstraintUnsimultJobs::create(IQXEJobPool* jobs, IQXEScheduler* scheduler) {
    return *new QXEConstraintUnsimultJobs(Unwrap<QXEJobPool>(jobs), Unwrap<QXEScheduler>(scheduler));
}

IQXEConstraintConveyorJobs& IQXEConstraintConveyorJobs::create(IQXEJobPool* jobs, IQXEScheduler* scheduler) {
    return *new QXEConstraintConveyorJobs(Unwrap<QXEJobPool>(jobs), Unwrap<QXEScheduler>(scheduler));
}
