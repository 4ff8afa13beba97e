#pragma once

#include "scheduler/engine/plan/PlanProof.h"
#include "scheduler/engine/plan/PlanSearch.h"

#include <memory>
#include <optional>

// Plans in steps, so that there is a schedule at once and the best one soon: a list schedule comes first; then breeding
// better ones and proving how short the plan can be take turns, until the two meet. Each turn is longer than the last,
// so neither can keep the other waiting for long. Turns are counted in work: equal plans get equal schedules.
class Ladder {
public:
    using Time = ProjectPlan::Time;
    enum class Answer { proven, open, stopped };

    Ladder(const ProjectPlan& plan, Time leastLength, std::function<bool()> stops); // as far as the whole model knows

    // A first schedule, or a better one. None: there can't be any; open: none was found that keeps all times.
    enum class First { found, none, open };
    First FindNext(unsigned work); // in units of 10 microseconds
    // To the shortest schedule, or to where this plan's own bound and schedules get no closer to each other (open).
    Answer Climb();
    bool Improve(unsigned work); // in units of 10 microseconds; true: the schedule is shorter
    bool GoOn(unsigned work);    // the same beside a longer search: for an ever smaller share while nothing comes of it

    // Breeds for so much work, and answers all good schedules: where something else refuses the best, another may do.
    const std::vector<PlanSchedule>& FindOthers(unsigned work);

    // The proof's last schedule, once. It names nobody, but keeps to longest phases where list schedules are too late.
    std::optional<PlanSchedule> TakeDraft();

    const PlanSchedule& Best() const { return search_.Best(); }
    Time Bound() const { return std::max(bound_, proof_ ? proof_->Bound() : 0); } // no schedule is shorter

private:
    const ProjectPlan& plan_;
    const std::function<bool()> stops_;
    PlanSearch search_;
    const Workload workload_;
    const Time bound_;
    std::unique_ptr<PlanProof> proof_;
    std::size_t fitting_ = 0; // groups of the workload: what they do fits in between its dates
    bool hasDraft_ = false;
    double share_ = 1; // that `GoOn` takes

    bool IsProven() const { return search_.HasSchedule() && Best().length <= Bound(); }
    bool IsTooMuch(); // for somebody between two dates
    bool Breed(unsigned work);
    bool Prove(unsigned work);
};
