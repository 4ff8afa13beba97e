#pragma once

#include "scheduler/engine/IQXEVariable.h"

class IQXEJob;
class IQXEJobPool;

// A statement that every solution keeps. `code` is an operation of the solver (interval/solver/solver.h).
class IQXEConstraint : public virtual IQXEObject {};

// left code right = result; without a right operand: code left = result.
class IQXEArithmExpr : public virtual IQXEConstraint {
public:
    static IQXEArithmExpr& create(IQXEVariable* result, IQXEVariable* left, int code, IQXEVariable* right,
                                  IQXEScheduler* scheduler);
};

class IQXEComparison : public virtual IQXEConstraint {
public:
    static IQXEComparison& create(IQXEVariable* left, int code, IQXEVariable* right, IQXEScheduler* scheduler);
};

// Combines one or two constraints, which then hold only as parts of the combination.
class IQXEBoolConstraint : public virtual IQXEConstraint {
public:
    static IQXEBoolConstraint& create(IQXEConstraint* first, int code, IQXEConstraint* second,
                                      IQXEScheduler* scheduler);
};

// The chosen ends of the first and the second job.
enum JobSlotsPair : int { jspStartStart = 0, jspStartFinish = 1, jspFinishStart = 2, jspFinishFinish = 3 };
enum RelationType : int { rtLessEqual = 0, rtGreaterEqual = 1, rtLess = 2, rtGreater = 3, rtEqual = 4 };

// (end of the first job + lag) relation (end of the second job).
class IQXEConstraintJobOrder : public virtual IQXEConstraint {
public:
    static IQXEConstraintJobOrder& create(IQXEJob* first, IQXEJob* second, JobSlotsPair ends, RelationType relation,
                                          int lag, IQXEScheduler* scheduler);
};

// No two jobs of the pool run at the same time.
class IQXEConstraintUnsimultJobs : public virtual IQXEConstraint {
public:
    static IQXEConstraintUnsimultJobs& create(IQXEJobPool* jobs, IQXEScheduler* scheduler);
};

// No two jobs of the pool start at the same time.
class IQXEConstraintConveyorJobs : public virtual IQXEConstraint {
public:
    static IQXEConstraintConveyorJobs& create(IQXEJobPool* jobs, IQXEScheduler* scheduler);
};
