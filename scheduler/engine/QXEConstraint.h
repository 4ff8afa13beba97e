#pragma once

#include "scheduler/engine/IQXEConstraint.h"
#include "scheduler/engine/QXEVariable.h"

#include <vector>

class PlanBuilder;
class QXEJob;
class QXEStruct;

// A constraint is one statement of the solver's model. Generate states it; as a part of another constraint it only
// gives its node, and never holds by itself.
class QXEConstraint : public QXEObject, public virtual IQXEConstraint {
public:
    explicit QXEConstraint(QXEScheduler* scheduler);
    QXEConstraint(const QXEConstraint& other);
    ~QXEConstraint() override;

    virtual QXEConstraint* Clone() const = 0;

    // Puts one variable, or the slots of one structure, in the place of another's.
    virtual void Relink(QXEVariable* from, QXEVariable* to) = 0;
    void Relink(QXEStruct& from, QXEStruct& to);

    bool IsPart() const { return part_; }
    void MakePart() { part_ = true; }

    virtual bool Release(const QXEJob*) { return false; } // a job goes; true: the constraint means nothing without it
    virtual void AddTo(PlanBuilder&) const {}             // what a plan knows of it

    void Generate(unsigned model);
    unsigned SetNode(unsigned model); // 0: nothing to state
    // A node to choose among others: what it stands for only has to hold when it is true. That can be stated more
    // simply than what is true exactly when the constraint holds.
    virtual unsigned Choice(unsigned model) { return SetNode(model); }
    void Reset() override { node_ = 0; }

protected:
    virtual unsigned Build(unsigned model) = 0;

private:
    bool part_ = false;
    unsigned node_ = 0;
};

class QXEComparison : public QXEConstraint, public virtual IQXEComparison {
public:
    QXEComparison(QXEVariable* left, int code, QXEVariable* right, QXEScheduler* scheduler)
        : QXEConstraint(scheduler), left_(left), right_(right), code_(code) {}

    QXEConstraint* Clone() const override { return new QXEComparison(*this); }
    using QXEConstraint::Relink;
    void Relink(QXEVariable* from, QXEVariable* to) override;

protected:
    unsigned Build(unsigned model) override;

private:
    QXEVariable *left_, *right_;
    int code_;
};

// `code` may also be the handle of a function of the solver (uir_parse_get_intrinsic_func).
class QXEArithmExpr : public QXEConstraint, public virtual IQXEArithmExpr {
public:
    QXEArithmExpr(QXEVariable* result, QXEVariable* left, int code, QXEVariable* right, QXEScheduler* scheduler)
        : QXEConstraint(scheduler), result_(result), left_(left), right_(right), code_(code) {}

    QXEConstraint* Clone() const override { return new QXEArithmExpr(*this); }
    using QXEConstraint::Relink;
    void Relink(QXEVariable* from, QXEVariable* to) override;

    // The comparison `left code right`, in place of this expression, which is deleted.
    QXEComparison* ToComparison();

protected:
    unsigned Build(unsigned model) override;

private:
    QXEVariable *result_, *left_, *right_;
    int code_;
};

class QXEBoolConstraint : public QXEConstraint, public virtual IQXEBoolConstraint {
public:
    QXEBoolConstraint(QXEConstraint* first, int code, QXEConstraint* second, QXEScheduler* scheduler);
    QXEBoolConstraint(const QXEBoolConstraint& other); // with parts of its own

    QXEConstraint* Clone() const override { return new QXEBoolConstraint(*this); }
    using QXEConstraint::Relink;
    void Relink(QXEVariable* from, QXEVariable* to) override;
    bool Release(const QXEJob* job) override;
    unsigned Choice(unsigned model) override { return Join(model, true); }

protected:
    unsigned Build(unsigned model) override { return Join(model, !IsPart()); }

private:
    QXEConstraint *first_, *second_;
    int code_;

    unsigned Join(unsigned model, bool isChoice);
};
