#include "scheduler/engine/plan/Ladder.h"
#include "scheduler/engine/plan/overload.h"

#include <algorithm>

namespace {

// In units of 10 microseconds.
constexpr double firstTurn = 300, longestTurn = 50'000, growth = 1.3;
constexpr int mostJobs = 3000; // for a proof
constexpr int manyJobs = 200;  // of these it hardly ever proves more than their workload does
constexpr long steps = 1000;   // a unit, for breeding

// Without a gain, until something else is worth trying: the larger the plan, the longer each schedule takes, and the
// less anything else will find.
double patienceFor(int jobs) { return double(jobs) * std::max(30, jobs); }

} // namespace

Ladder::Ladder(const ProjectPlan& plan, Time leastLength, std::function<bool()> stops)
    : plan_(plan),
      stops_(stops),
      search_(plan, stops),
      workload_(plan),
      bound_(std::max(leastLength, workload_.LeastLength())) {}

Ladder::First Ladder::FindNext(unsigned work) {
    if (!search_.HasSchedule()) {
        if (search_.FindFirst(Bound())) return First::found;
        if (IsTooMuch()) return First::none;
    }
    if (Breed(work)) return First::found;
    const bool isDone = Prove(plan_.jobs > manyJobs ? work / 10 : work);
    if (isDone && proof_ && proof_->Starts().empty() && !search_.HasSchedule()) return First::none;
    return Breed(work) ? First::found : First::open;
}

// Each group is looked at once.
bool Ladder::IsTooMuch() {
    for (; fitting_ < workload_.Groups().size() && !stops_(); ++fitting_)
        if (IsOverloaded(plan_, workload_.Groups()[fitting_])) return true;
    return false;
}

// Any schedule that is in time will do, and then each shorter one.
bool Ladder::Breed(unsigned work) {
    if (search_.HasSchedule()) return GoOn(work);
    search_.Improve(long(work) * steps, ProjectPlan::never);
    return search_.HasSchedule();
}

bool Ladder::Improve(unsigned work) { return search_.Improve(long(work) * steps, Bound()); }

bool Ladder::GoOn(unsigned work) {
    constexpr double falls = 0.7;
    const double least = plan_.jobs > manyJobs ? 1 : 0.1;
    const bool isShorter = Improve(unsigned(work * share_));
    share_ = isShorter ? 1 : std::max(least, falls * share_);
    return isShorter;
}

const std::vector<PlanSchedule>& Ladder::FindOthers(unsigned work) {
    search_.Improve(long(work) * steps, 0);
    return search_.Population();
}

// True: no more will come of it.
bool Ladder::Prove(unsigned work) {
    if (plan_.jobs > mostJobs) return true;
    if (!proof_) proof_ = std::make_unique<PlanProof>(plan_, workload_, stops_);
    const std::vector<Time> before = proof_->Starts();
    const bool done = proof_->Run(work, Best());
    if (proof_->Starts() == before) return done;
    search_.Take(proof_->Starts());
    hasDraft_ = true;
    return done;
}

std::optional<PlanSchedule> Ladder::TakeDraft() {
    if (!std::exchange(hasDraft_, false)) return {};
    PlanSchedule draft;
    draft.starts = proof_->Starts();
    return draft;
}

// The proof finds schedules as well, and where nobody has to be chosen and nothing is delivered, it needs no help:
// there breeding begins when the proof turns out to be long.
Ladder::Answer Ladder::Climb() {
    const bool isShop = plan_.choices.empty() && plan_.stocks.empty() && plan_.holds.empty();
    const double leastShare = isShop ? 0.1 : plan_.jobs > manyJobs ? 1.5 : 0.4, leastPatience = patienceFor(plan_.jobs);
    double turn = firstTurn, share = isShop ? leastShare : 1, spent = 0, spentAtGain = 0;
    bool isDone = !IsProven() && isShop && Prove(unsigned(longestTurn));
    while (!IsProven()) {
        if (stops_()) return Answer::stopped;
        const double work = isDone ? turn : turn * share;
        share = std::max(leastShare, share * 0.7);
        spent += work;
        if (Improve(unsigned(work))) {
            spentAtGain = spent;
            share = 1;
        }
        if (IsProven()) break;
        if (!isDone) {
            isDone = Prove(unsigned(turn));
            spent += turn;
        }
        if (isDone && spent - spentAtGain > std::max(leastPatience, 2 * spentAtGain)) return Answer::open;
        turn = std::min(turn * growth, longestTurn);
    }
    return Answer::proven;
}
