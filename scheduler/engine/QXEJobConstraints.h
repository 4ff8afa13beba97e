#pragma once

#include "scheduler/engine/QXEConstraint.h"
#include "scheduler/engine/QXEJob.h"

// Constraints between jobs. They hold the jobs as they were when the constraint was made.
class QXEConstraintJobOrder : public QXEConstraint, public virtual IQXEConstraintJobOrder {
public:
    QXEConstraintJobOrder(QXEJob* first, QXEJob* second, JobSlotsPair ends, RelationType relation, int lag,
                          QXEScheduler* scheduler);

    QXEConstraint* Clone() const override { return new QXEConstraintJobOrder(*this); }
    using QXEConstraint::Relink;
    void Relink(QXEVariable*, QXEVariable*) override {}
    bool Release(const QXEJob* job) override { return job == first_ || job == second_; }
    void AddTo(PlanBuilder& plan) const override;

protected:
    unsigned Build(unsigned model) override;

private:
    QXEJob *first_, *second_;
    JobSlotsPair ends_;
    RelationType relation_;
    int lag_;
};

// On all jobs of a pool.
class QXEConstraintJobs : public QXEConstraint {
public:
    QXEConstraintJobs(const QXEJobPool* jobs, QXEScheduler* scheduler);

    using QXEConstraint::Relink;
    void Relink(QXEVariable*, QXEVariable*) override {}
    bool Release(const QXEJob* job) override; // the others stay

protected:
    std::vector<QXEJob*> jobs_;

    unsigned NothingToKeepApart(unsigned model) const; // with fewer than two jobs it always holds
};

// One no-overlap statement for all jobs; as a part of another constraint a formula over all pairs.
class QXEConstraintUnsimultJobs : public QXEConstraintJobs, public virtual IQXEConstraintUnsimultJobs {
public:
    using QXEConstraintJobs::QXEConstraintJobs;

    QXEConstraint* Clone() const override { return new QXEConstraintUnsimultJobs(*this); }
    void AddTo(PlanBuilder& plan) const override;

protected:
    unsigned Build(unsigned model) override;
};

// Different starts are unit tasks that don't overlap.
class QXEConstraintConveyorJobs : public QXEConstraintJobs, public virtual IQXEConstraintConveyorJobs {
public:
    using QXEConstraintJobs::QXEConstraintJobs;

    QXEConstraint* Clone() const override { return new QXEConstraintConveyorJobs(*this); }
    void AddTo(PlanBuilder& plan) const override;

protected:
    unsigned Build(unsigned model) override;
};
