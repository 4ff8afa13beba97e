/*
 * Declares goals over one variable each, all brought to the same form: Generate answers a handle
 * to be minimised, or 0 when there is no variable.
 */
#pragma once

#include "scheduler/engine/IQXEGoal.h"
#include "scheduler/engine/QXEVariable.h"

class QXEJob;

class QXEGoal : public QXEObject, public virtual IQXEGoal {
public:
    QXEGoal(QXEVariable* variable, QXEScheduler* scheduler);
    ~QXEGoal() override;

    QXEVariable* GetVariable() const { return variable_; }
    virtual unsigned Generate(unsigned model) = 0; // the handle of what is to be made small

private:
    // May be null, as for the duration of a missing job, so each Generate checks it before use.
    QXEVariable* variable_;
};

class QXEMinimize : public QXEGoal, public virtual IQXEMinimize {
public:
    using QXEGoal::QXEGoal;
    unsigned Generate(unsigned model) override;
};

class QXEMinimizeJobDuration : public QXEMinimize, public virtual IQXEMinimizeJobDuration {
public:
    QXEMinimizeJobDuration(QXEJob* job, QXEScheduler* scheduler);
};

// Minimises the negated value.
class QXEMaximize : public QXEGoal, public virtual IQXEMaximize {
public:
    using QXEGoal::QXEGoal;
    unsigned Generate(unsigned model) override;
};
