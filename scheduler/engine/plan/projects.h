#pragma once

#include "scheduler/engine/plan/ProjectPlan.h"

// The number of its project for each block. Separate projects have nothing to do with each other but that the same
// people work on them, as the houses that a firm builds. What only holds them together, as the firm's year, doesn't
// count.
std::vector<int> FindProjects(const ProjectPlan& plan);
