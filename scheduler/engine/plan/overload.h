#pragma once

#include "scheduler/engine/plan/Workload.h"

// Between two moments, the group has more to do than it can: what must be done there takes longer than there is time,
// or it can't be shared out, as five jobs of three hours can't between two people with eight hours each. Then no
// schedule keeps all times. Costs n log n for n tasks, and a little more for so many of the times that all cost no more
// than some 10,000 tasks.
bool IsOverloaded(const ProjectPlan& plan, const Workload::Group& group);
