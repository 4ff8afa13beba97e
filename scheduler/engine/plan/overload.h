#pragma once

#include "scheduler/engine/plan/Workload.h"

// Between two moments, the group has more to do than it can: what must begin and end there takes longer than there is
// time. Then no schedule keeps all times. Costs n log n for n tasks.
bool IsOverloaded(const ProjectPlan& plan, const Workload::Group& group);
