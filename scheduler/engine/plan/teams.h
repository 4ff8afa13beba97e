#pragma once

#include "scheduler/engine/plan/ProjectPlan.h"

#include <unordered_map>

class QXEJob;
class QXEObject;

// Where a job has a volume of work, its duration depends on the powers of those who do it. Each choice from its pools
// that does the work in whole units of time is a team, whose stretch here is the whole duration. None: the duration
// doesn't depend on the choice, or there are too many choices.
//
// The shortest and the longest duration become those of the teams. `people` numbers the resources, `choices` the first
// choice of each usage of a pool.
std::vector<ProjectPlan::Team> FindTeams(const QXEJob& job, ProjectPlan::Time& shortest, ProjectPlan::Time& longest,
                                         const std::unordered_map<const QXEObject*, int>& people,
                                         const std::unordered_map<const QXEObject*, int>& choices);
