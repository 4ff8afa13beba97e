#include "scheduler/engine/QXEJobConstraints.h"
#include "scheduler/engine/QXEScheduler.h"
#include "scheduler/engine/nodes.h"

// ---- orders

QXEConstraintJobOrder::QXEConstraintJobOrder(QXEJob* first, QXEJob* second, JobSlotsPair ends, RelationType relation,
                                             int lag, QXEScheduler* scheduler)
    : QXEConstraint(scheduler),
      left_(ends == jspStartStart || ends == jspStartFinish ? first->GetStart() : first->GetFinish()),
      right_(ends == jspStartStart || ends == jspFinishStart ? second->GetStart() : second->GetFinish()),
      relation_(relation),
      lag_(lag) {}

void QXEConstraintJobOrder::Relink(QXEVariable* from, QXEVariable* to) {
    if (left_ == from) left_ = to;
    if (right_ == from) right_ = to;
}

unsigned QXEConstraintJobOrder::Build(unsigned model) {
    const Nodes nodes{model};
    const unsigned left =
        lag_ == 0 ? left_->GetVarHandle() : nodes.apply(op_plus, left_->GetVarHandle(), nodes.number(lag_));
    constexpr unsigned operations[] = {op_less_equal, op_greater_equal, op_less, op_greater, op_equal};
    return nodes.apply(operations[relation_], left, right_->GetVarHandle());
}

// ---- unsimultaneous jobs

QXEConstraintUnsimultJobs::QXEConstraintUnsimultJobs(const QXEJobPool* jobs, QXEScheduler* scheduler)
    : QXEConstraint(scheduler), jobs_(jobs ? jobs->GetJobs() : std::vector<QXEJob*>{}) {}

unsigned QXEConstraintUnsimultJobs::Build(unsigned model) {
    if (jobs_.size() < 2) return 0;
    if (!IsPart()) {
        std::vector<uir_task> tasks;
        for (const QXEJob* job : jobs_) tasks.push_back(job->Task());
        GetScheduler()->AddMachine(tasks);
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

QXEConstraintConveyorJobs::QXEConstraintConveyorJobs(const QXEJobPool* jobs, QXEScheduler* scheduler)
    : QXEConstraint(scheduler), jobs_(jobs ? jobs->GetJobs() : std::vector<QXEJob*>{}) {}

unsigned QXEConstraintConveyorJobs::Build(unsigned model) {
    if (jobs_.size() < 2) return 0;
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
