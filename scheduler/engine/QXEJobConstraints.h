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
    // One that lacks a job, or has a relation that doesn't exist, says nothing.
    bool isComplete() const { return first_ && second_ && relation_ >= rtLessEqual && relation_ <= rtEqual; }

    QXEJob *first_, *second_;
    JobSlotsPair ends_;
    RelationType relation_;
    int lag_;
};

// Keeps something of all jobs of a pool apart: by one no-overlap statement, which may also be one choice of several.
// Elsewhere in another constraint it is a formula over all pairs.
class QXEConstraintJobs : public QXEConstraint {
public:
    QXEConstraintJobs(const QXEJobPool* jobs, QXEScheduler* scheduler);

    using QXEConstraint::Relink;
    void Relink(QXEVariable*, QXEVariable*) override {}
    bool Release(const QXEJob* job) override; // the others stay
    unsigned Choice(unsigned model) override;
    void Reset() override;

protected:
    std::vector<QXEJob*> jobs_;

    bool Holds() const; // as far as the model's current values tell
    unsigned Build(unsigned model) override;
    virtual uir_task TaskOf(const QXEJob& job, unsigned model) const = 0;
    virtual unsigned Differ(const QXEJob& a, const QXEJob& b, unsigned model) const = 0; // as a node

private:
    unsigned choice_ = 0; // true: it has to hold

    unsigned KeepApart(unsigned model, unsigned condition) const;
};

class QXEConstraintUnsimultJobs : public QXEConstraintJobs, public virtual IQXEConstraintUnsimultJobs {
public:
    using QXEConstraintJobs::QXEConstraintJobs;

    QXEConstraint* Clone() const override { return new QXEConstraintUnsimultJobs(*this); }
    void AddTo(PlanBuilder& plan) const override;

protected:
    unsigned Build(unsigned model) override;
    uir_task TaskOf(const QXEJob& job, unsigned) const override { return job.Task(); }
    unsigned Differ(const QXEJob& a, const QXEJob& b, unsigned model) const override;
};

// Different starts are unit tasks that don't overlap.
class QXEConstraintConveyorJobs : public QXEConstraintJobs, public virtual IQXEConstraintConveyorJobs {
public:
    using QXEConstraintJobs::QXEConstraintJobs;

    QXEConstraint* Clone() const override { return new QXEConstraintConveyorJobs(*this); }
    void AddTo(PlanBuilder& plan) const override;

protected:
    uir_task TaskOf(const QXEJob& job, unsigned model) const override;
    unsigned Differ(const QXEJob& a, const QXEJob& b, unsigned model) const override;
};
