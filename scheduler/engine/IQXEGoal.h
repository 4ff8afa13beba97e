#pragma once

#include "scheduler/engine/IQXEVariable.h"

class IQXEJob;

// What the best schedule is. The first goal decides; each further one chooses among the best of those before it.
class IQXEGoal : public virtual IQXEObject {};

class IQXEMinimize : public virtual IQXEGoal {
public:
    static IQXEMinimize& create(IQXEVariable* variable, IQXEScheduler* scheduler);
};

class IQXEMaximize : public virtual IQXEGoal {
public:
    static IQXEMaximize& create(IQXEVariable* variable, IQXEScheduler* scheduler);
};

class IQXEMinimizeJobDuration : public virtual IQXEMinimize {
public:
    static IQXEMinimizeJobDuration& create(IQXEJob* job, IQXEScheduler* scheduler);
};
