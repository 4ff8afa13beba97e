#pragma once
#include "interval/solver/smallplans/InTime.h"
#include "interval/solver/smallplans/LongSchedules.h"
#include "interval/solver/smallplans/Placements.h"
#include <optional>

// Finds the shortest schedule of a long plan: all that it costs is when one end comes, as that of the project or of a
// phase.
//
// Tasks are placed one after the other, in the order of their starts, each as soon as it can start. All orders are
// tried, depth first, as long as the people can be over with the rest in time (InTime).
namespace interval {

class TightSchedules final : public LongSchedules {
public:
    static bool suits(const SmallPlan& plan); // a long one
    explicit TightSchedules(const SmallPlan& plan);

    bool run(Core& core, Value below, long& work) override;
    Value leastCost() const override { return levels.empty() ? limit : 0; }

private:
    using Beginning = Placements::Beginning;
    using Step = Placements::Step;
    struct Level {
        Beginning beginning;
        std::vector<Step> next; // the soonest one comes last
    };

    const int costlyEnd;
    const Placements placements;
    std::vector<StartCosts> costsOfEnds;

    std::vector<SmallPlan::Window> windows; // by time, if all is to be over soon enough
    Staff::Tasks urgent = 0;                // which have to be over then
    std::optional<InTime> inTime;
    std::vector<Level> levels; // one for each task more

    void hurry();
    bool isPossible(const Beginning& beginning);
    void goOnFrom(const Beginning& beginning);
    void finish(const Beginning& beginning);
};

} // namespace interval
