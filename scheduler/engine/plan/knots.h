#pragma once

#include "scheduler/engine/plan/ProjectPlan.h"

// Finds the plan's knots, and moves each together in the order of the blocks.
void FindKnots(ProjectPlan& plan);
