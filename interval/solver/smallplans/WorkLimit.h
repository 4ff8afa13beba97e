#pragma once
#include "interval/solver/smallplans/SmallPlan.h"

// What people can do at a time in a small plan: all that has a price there is the time of such a limit.
namespace interval {

// Of these people, so many can work at a time, each by himself; or so many groups. Where some are left over then, the
// single times don't tell it.
struct WorkLimit {
    SmallPlan::Kinds kinds;
    int people, together;
    int hold = 0; // for so many steps from the start on; 0: up to the finish

    int count() const { return people / together; }
    int heldFor(int duration) const { return hold == 0 ? duration : std::min(hold, duration); }

    static std::vector<WorkLimit> allOf(const SmallPlan& plan);
    // How much of each limit a crew takes.
    static std::vector<Need> usesOf(const std::vector<WorkLimit>& limits, const std::vector<Need>& crew);
};

} // namespace interval
