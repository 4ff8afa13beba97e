#include "solver/foundation/DPKEPDragStep.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {
constexpr double MostJump = 3;        // of a step that begins elsewhere, by the way of the hand
constexpr double MostFollowing = 3.5; // of what goes on moving after a hand that it can't reach, by the same way
constexpr double MostLeap = 4.5;      // of what catches up with it or is brought home, by the same way
constexpr double Shorter = 0.8;       // the part of that to which a leap is shortened
constexpr int MostShorter = 3;        // how often
constexpr double Visible = 0.01;      // of progress, by the way of the hand or the size of the figure
} // namespace

DPKEPDragStep::DPKEPDragStep(DPKEPDragging& dragging, const DPKEPDragMemory& memory, DPKEPDragging::Aim aim,
                             const Values& drawn)
    : dragging_(dragging),
      memory_(memory),
      aim_(aim),
      drawn_(drawn),
      start_(drawn),
      found_(drawn),
      handWay_(memory.HandWay()),
      isHome_(memory.IsHome(dragging.Precision())) {}

DPKEPDragStep::Result DPKEPDragStep::Run() {
    const Values* known = memory_.Recall();
    if (known && dragging_.WayBetween(*known, drawn_) <= MostJump * handWay_)
        if (const Result result = solveFrom(dragging_.Fitted(*known, drawn_), MostFollowing);
            result != DPKEPFront::NotConverged)
            return result;
    const Result result = followHand();
    return result == DPKEPFront::Solved ? comeHome() : result;
}

DPKEPDragStep::Result DPKEPDragStep::solveFrom(const Values& values, double mostFollowing) {
    start_ = values;
    DPKEPObjectiveSolver& solver = dragging_.Solver();
    solver.SetMostWay(mostFollowing * handWay_);
    solver.SetLeastGain(Visible * std::min(handWay_, dragging_.SizeOf(values)));
    solver.LetPointsRest(values == drawn_); // who comes home may move all
    const Result result = dragging_.Solve(values, aim_);
    std::ranges::copy(dragging_.Found(), found_.begin());
    return result;
}

// Where what is held was left behind and can come along again, it catches up with the hand, but not at once.
DPKEPDragStep::Result DPKEPDragStep::followHand() {
    const Result result = solveFrom(drawn_, MostFollowing);
    const double mostLeap = MostLeap * handWay_;
    if (result != DPKEPFront::Solved || isHome_ || wayGone() <= mostLeap) return result;

    constexpr double catchingUp = 1.5; // by the way of the hand
    DPKEPTargets& targets = dragging_.Targets();
    const DPKEPTargets::Way way = targets.WayFrom(drawn_);
    const double leastShare = catchingUp * handWay_ / way.Length();
    Values found = found_;
    Result shorter = DPKEPFront::Solved;
    double share = 1;
    for (int tries = 0; tries < MostShorter && share > leastShare && wayGone() > mostLeap; ++tries) {
        share = std::max(share * Shorter * mostLeap / wayGone(), leastShare);
        targets.AimAt(way, share);
        shorter = solveFrom(drawn_, MostFollowing);
        if (shorter != DPKEPFront::Solved) break;
        found = found_;
    }
    targets.AimAt(way, 1);
    if (shorter == DPKEPFront::Aborted) return shorter;
    if (shorter == DPKEPFront::NotConverged) found_ = found;
    return DPKEPFront::Solved;
}

// What is held has the hand to follow, not the way home. The others may have folded to the other side where they were
// taut: the sooner they are brought back, the less they leap.
bool DPKEPDragStep::lagsBehind(const Values& there) const {
    if (dragging_.IsLarge()) return false;
    Values others = found_;
    for (const auto& target : dragging_.Targets()) others[target->Variable()] = there[target->Variable()];
    return dragging_.WayBetween(others, there) > handWay_;
}

// After the hand was followed. Where coming home leads to nothing better, that remains.
DPKEPDragStep::Result DPKEPDragStep::comeHome() {
    Values there = memory_.Homewards(drawn_);
    if (there.empty() || !(isHome_ || lagsBehind(there))) return DPKEPFront::Solved;
    const Values found = found_;
    const double missing = missingWay();

    there = dragging_.Fitted(std::move(there), drawn_);
    double share = 1;
    if (const double part = MostFollowing * handWay_ / dragging_.WayBetween(there, drawn_); !isHome_ && part < 1)
        share = std::max(part, memory_.ShareOfWayHome());
    const double mostLeap = isHome_ ? HUGE_VAL : std::max(MostLeap * handWay_, wayGone());
    bool leaps = true;
    for (int tries = 0; leaps && tries < MostShorter; ++tries) {
        Values nearer = there;
        for (std::size_t i = 0; share < 1 && i < nearer.size(); ++i) nearer[i] = std::lerp(drawn_[i], there[i], share);
        constexpr double hardly = 0.3; // it would go back to where it comes from
        const Result result = solveFrom(nearer, hardly);
        if (result == DPKEPFront::Aborted) return result;
        if (result == DPKEPFront::NotConverged) break;
        leaps = wayGone() > mostLeap;
        share *= Shorter * mostLeap / wayGone();
    }
    if (leaps || leavesHand(found, missing, there)) {
        start_ = drawn_;
        found_ = found;
    }
    return DPKEPFront::Solved;
}

// What is held stays with the hand, unless others would be late: by the way of the hand from home, and by where they
// were when it first was as far away.
bool DPKEPDragStep::leavesHand(const Values& found, double missing, const Values& there) const {
    constexpr double late = 1.5;
    const Values& home = memory_.Home();
    const double left = dragging_.WayBetween(home, found);
    if (left > std::max(late * memory_.WayFromHome(), dragging_.WayBetween(home, there))) return false;
    constexpr double behind = 3; // by the way of the hand, where it wasn't reached anyway
    const bool wasReached = missing <= dragging_.Precision();
    return missingWay() > (wasReached ? dragging_.Precision() : missing + behind * handWay_);
}
