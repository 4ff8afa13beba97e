#pragma once

#include "scheduler/engine/plan/Dice.h"
#include "scheduler/engine/plan/ProjectPlan.h"

#include <tuple>

// When each block of a plan begins, and who does it.
struct PlanSchedule {
    using Time = ProjectPlan::Time;
    // Who comes first where several could do something: who has least to do that nobody else can, who has waited least,
    // or both. `inTime`: as ownWork, but nobody takes so much else that they couldn't be done with it when the plan
    // should be over.
    enum class Preference { ownWork, waiting, both, inTime };
    static constexpr int preferences = 4;
    static Preference AnyPreference(Dice& dice) { return Preference(dice.Below(preferences)); }

    Time lateness = ProjectPlan::never; // all that blocks are behind their latest starts
    double loss = 0;                    // of the goal
    Time length = ProjectPlan::never;
    Time excess = ProjectPlan::never;    // what is done behind the length that is aimed at
    std::vector<Time> starts, stretches; // by block
    std::vector<int> choices;            // places in the groups, from 1; 0: nobody
    Preference preference = Preference::ownWork;

    bool IsBetterThan(const PlanSchedule& other) const {
        return std::tie(lateness, loss, length, excess) <
               std::tie(other.lateness, other.loss, other.length, other.excess);
    }
};
