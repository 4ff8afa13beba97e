#include "solver/api/DPKRoads.h"

#include "solver/api/DPKArcs.h"
#include "solver/api/DPKExtConstraint.h"
#include "solver/api/DPKExtGeoObject.h"
#include "solver/api/DPKSolving.h"
#include "solver/api/DPKWriteBack.h"
#include "solver/api/vanished_sides.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <utility>

namespace {
constexpr double farAway = 100; // by the size of the drawing
} // namespace

DPKRoads::DPKRoads(DPKExtContext& context, DPKSolving& solving, int solveMode)
    : context_(context),
      objects_(context.Objects()),
      solving_(solving),
      writeBack_(solving.WriteBack()),
      solveMode_(solveMode) {}

int DPKRoads::ApplyChanges() {
    context_.ClearAborted();
    if (context_.PollAbort()) return DPKStopped;
    if (!context_.Pending()) return DPKDone;
    const bool didAllHold = solving_.DidAllHold(), wasSolved = didAllHold && !context_.IsStructureChanged();
    if (context_.IsStructureChanged()) size_ = 0;
    // What equations gave for values that failed says nothing about the drawing; nor does what stood in for an answer.
    if ((context_.Status() & DPKStatus::Violated) || (context_.Fallback() & DPKFallback::Unanswered))
        context_.SetPending(DPKPending::Structure);
    context_.BeginStep();
    context_.ClearFallback(~0u);
    solving_.Begin();
    solving_.Arcs().Begin();
    context_.Drag().LetGoOfAll();
    int result = walkUntilAllHolds();
    // Lines that are parallel but for a rounding cross somewhere, too. Only what all constraints lead to at once is
    // meant.
    if (wasSolved && result == DPKDone && doesAllHold() && isSolutionFar()) {
        solving_.Restart();
        result = walk(DPKRoad::Whole);
    }
    // What was never solved may as well be drawn inside out.
    if (didAllHold && result == DPKDone && doesAllHold()) result = keepArcsOpen();
    // One that was stopped early has left the status of the solve before.
    const bool holds = result != DPKStopped && doesAllHold();
    if (result == DPKDone && !holds &&
        ((wasSolved && isAnyMovedInVain()) || isAnyOutOfSight() || DPKIsAnySideGone(context_))) {
        solving_.ReturnToDrawing();
        writeBack_.Write(true);
    }
    solving_.End(holds);
    return result;
}

bool DPKRoads::doesAllHold() const { return context_.Status() & DPKStatus::Satisfied; }

int DPKRoads::walkUntilAllHolds() {
    int result = DPKDone;
    bool isFirst = true;
    DPKRoad beforeContacts = DPKRoad::RigidParts;
    for (const DPKRoad road :
         {DPKRoad::RigidParts, DPKRoad::OtherSides, DPKRoad::Whole, DPKRoad::OtherContacts, DPKRoad::WithoutSurplus}) {
        if (!isOpen(road)) continue;
        if (!std::exchange(isFirst, false)) solving_.Restart();
        result = walk(road);
        // A model that contradicts itself does so on every road.
        if (result == DPKRejected) return DPKDone;
        if (result == DPKStopped || (result == DPKDone && doesAllHold())) return result;
        if (road < DPKRoad::OtherContacts) beforeContacts = road;
    }
    // Other contacts in vain leave the drawing as it was: the road before has gained more.
    return result == DPKDone && lastRoad_ == DPKRoad::OtherContacts ? walk(beforeContacts) : result;
}

// Where arcs were turned inside out, all others had better give way, or circles touch from the other side; but if they
// can't, the constraints count.
int DPKRoads::keepArcsOpen() {
    std::vector<DPKIntDrag::Opening> turned = solving_.Arcs().FindTurned();
    if (turned.empty()) return DPKDone;
    const DPKRoad road = lastRoad_;
    int result = DPKDone;
    while (result == DPKDone && doesAllHold() && context_.Drag().KeepOpen(turned)) {
        solving_.Restart();
        result = walk(DPKRoad::Whole);
        if (result == DPKDone && !doesAllHold() && isOpen(DPKRoad::OtherSides)) {
            solving_.Restart();
            result = walk(DPKRoad::OtherSides);
        }
        turned = solving_.Arcs().FindTurned();
    }
    if (result == DPKStopped || doesAllHold()) return result;
    context_.Drag().LetGoOfAll();
    solving_.Restart();
    return walk(road);
}

bool DPKRoads::isOpen(DPKRoad road) {
    switch (road) {
    case DPKRoad::RigidParts:
        return solveMode_ & FirstPass;
    case DPKRoad::OtherSides:
        return (solveMode_ & FirstPass) && !collectSided().empty();
    case DPKRoad::Whole:
        return (solveMode_ & SecondPass) || context_.Options().retryFailed ||
               (context_.Fallback() & DPKFallback::Construction);
    case DPKRoad::OtherContacts:
        return (solveMode_ & FirstPass) && std::ranges::any_of(collectBesideMisses(), [](const auto* constraint) {
                   return constraint->HasOtherContact();
               });
    case DPKRoad::WithoutSurplus:
        return !solving_.FindSurplus().empty();
    }
    return false;
}

int DPKRoads::walk(DPKRoad road) {
    // From there on, the clusters of one road serve no other.
    if (road != lastRoad_ && std::max(road, lastRoad_) >= DPKRoad::Whole)
        context_.SetPending(DPKPending::Structure | DPKPending::Values);
    lastRoad_ = road;
    ++walked_[static_cast<std::size_t>(road)];
    writeBack_.SetSurplusLeftOut(road == DPKRoad::WithoutSurplus);
    switch (road) {
    case DPKRoad::OtherSides:
        return changeSides({});
    case DPKRoad::OtherContacts:
        return changeContacts();
    case DPKRoad::WithoutSurplus:
        return solveWithoutSurplus();
    default:
        return solving_.Try(road == DPKRoad::RigidParts, {});
    }
}

// --- other sides -----------------------------------------------------------------------------------------------------

DPKRoads::Constraints DPKRoads::collectSided() const {
    Constraints sided;
    objects_.ForEach<DPKExtConstraint>([&](DPKExtConstraint& constraint) {
        if (constraint.KeepsSide() && !constraint.IsLeftToRigidSet()) sided.push_back(&constraint);
    });
    return sided;
}

// A circle touches a line on the side where it was drawn, and equal distances keep their signs. Where that can't be,
// the rest is solved without such constraints first: they begin on the side where it leads. What is new, or has another
// value, leads as well if it can.
int DPKRoads::changeSides(const Constraints& leftOut) {
    const Constraints sided = collectSided();
    Constraints holding = sided;
    std::erase_if(holding, [this](auto* constraint) {
        return !constraint->IsSatisfied(context_.LinearTolerance(), context_.AngularTolerance());
    });
    if (!holding.empty() && holding.size() < sided.size()) {
        const int result = changeSides(holding, leftOut);
        if (result != DPKDone || doesAllHold()) return result;
        solving_.Restart();
    }
    return changeSides(sided, leftOut);
}

// What touches from outside may have to do so from within, or a circle from the other side of a line: one after the
// other goes over, beginning from the drawing.
int DPKRoads::changeContacts() {
    int triesLeft = 6; // each takes as long as a first solve
    for (DPKExtConstraint* tangency : collectBesideMisses()) {
        if (!tangency->HasOtherContact()) continue;
        tangency->TakeOtherContact();
        const int result = solving_.Try(true, {}, false);
        if (result == DPKDone && doesAllHold()) return result;
        solving_.Restart(); // with all contacts as drawn
        if (result != DPKDone || --triesLeft == 0) return result;
    }
    return DPKDone;
}

// Those with sides that miss, and that share an object with what misses.
DPKRoads::Constraints DPKRoads::collectBesideMisses() const {
    std::set<DPKHandle> involved;
    objects_.ForEach<DPKExtConstraint>([&](DPKExtConstraint& constraint) {
        if (constraint.IsLeftToRigidSet() ||
            constraint.IsSatisfied(context_.LinearTolerance(), context_.AngularTolerance()))
            return;
        for (int i = 0; i < constraint.GetRefCount(); ++i) involved.insert(constraint.GetRef(i));
    });
    Constraints beside = collectSided();
    std::erase_if(beside, [&](const DPKExtConstraint* constraint) {
        for (int i = 0; i < constraint->GetRefCount(); ++i)
            if (involved.contains(constraint->GetRef(i))) return false;
        return true;
    });
    return beside;
}

int DPKRoads::changeSides(const Constraints& sided, const Constraints& leftOut) {
    Constraints without = leftOut;
    without.insert(without.end(), sided.begin(), sided.end());
    const bool inParts = context_.Drag().Openings().empty(); // these don't see how open arcs are
    int result = solving_.Try(inParts, without);
    context_.SetPending(DPKPending::Structure | DPKPending::Values);
    if (result == DPKDone) {
        if (doesAllHold())
            for (DPKExtConstraint* constraint : sided) constraint->InitForRetry();
        else
            writeBack_.Restore();
        result = solving_.Try(inParts, leftOut, false);
    }
    if (result == DPKStopped) {
        writeBack_.Restore();
        context_.ClearStatusBits(DPKSolving::StatusBits);
    } else if (!doesAllHold()) {
        for (DPKExtConstraint* constraint : sided) constraint->InitFromGeometry(); // what stayed as drawn has its sides
    }
    return result;
}

// --- without surplus constraints -------------------------------------------------------------------------------------

// A surplus constraint that contradicts the others is told, and they hold.
int DPKRoads::solveWithoutSurplus() {
    const Constraints surplus = solving_.FindSurplus();
    // A radius that is left out doesn't say how circles touch.
    for (DPKExtConstraint* constraint : collectSided()) solving_.RefreshBeforeSolve(*constraint);
    const int result = solving_.Try(true, surplus);
    if (result != DPKDone || doOthersHold() || collectSided().empty()) return result;
    solving_.Restart();
    return changeSides(surplus);
}

bool DPKRoads::doOthersHold() const {
    bool allHold = true;
    objects_.ForEach<DPKExtConstraint>([&](const DPKExtConstraint& constraint) {
        allHold &= constraint.IsLeftToRigidSet() || (constraint.GetState() & DPK_STATE_SATISFIED);
    });
    return allHold;
}

// --- solutions that are none -----------------------------------------------------------------------------------------

// Some solutions fulfil equations only, as with a radius below 0. Then something was moved and misses all the same.
bool DPKRoads::isAnyMovedInVain() const {
    bool isAny = false;
    objects_.ForEach<DPKExtConstraint>([&](const DPKExtConstraint& constraint) {
        if (constraint.GetState() & (DPK_STATE_SATISFIED | DPK_STATE_ABSORBED)) return;
        for (int i = 0; i < constraint.GetRefCount(); ++i)
            isAny |= (objects_.RecordOf(constraint.GetRef(i)).state & DPK_STATE_CHANGED) != 0;
    });
    return isAny;
}

// What contradicts itself may come ever nearer to holding the farther it goes; and what an application answers about
// its curves may lead to no place at all.
bool DPKRoads::isAnyOutOfSight() const {
    double way = 0;
    bool areNumbers = true;
    objects_.ForEach<DPKExtGeoObject>([&](const DPKExtGeoObject& object) {
        if (object.GetParamCount() < 2) return;
        for (int i = 0; i < object.GetParamCount(); ++i) areNumbers &= std::isfinite(object.GetParam(i));
        way = std::max(way, std::hypot(object.GetParam(0) - object.GetSavedParam(0),
                                       object.GetParam(1) - object.GetSavedParam(1)));
    });
    const double size = sizeDrawn();
    return !areNumbers || (size > context_.LinearTolerance() && way > farAway * size);
}

// An edit is much quicker than a look at the whole drawing. So that is only measured when something goes far by the
// size that it had the last time. A new value may be larger than all that is drawn.
bool DPKRoads::isSolutionFar() {
    if (context_.FarthestWay() <= farAway * size_) return false;
    size_ = sizeDrawn();
    objects_.ForEach<DPKExtConstraint>([this](const DPKExtConstraint& constraint) {
        if (constraint.GetParamCount() > 0) size_ = std::max(size_, std::fabs(constraint.GetParam(0)));
    });
    return context_.FarthestWay() > farAway * size_;
}

// From the first object, when the solve began.
double DPKRoads::sizeDrawn() const {
    const DPKExtGeoObject* first = nullptr;
    double size = 0;
    objects_.ForEach<DPKExtGeoObject>([&](const DPKExtGeoObject& object) {
        if (object.GetParamCount() < 2) return;
        if (!first) first = &object;
        size = std::max(size, std::hypot(object.GetSavedParam(0) - first->GetSavedParam(0),
                                         object.GetSavedParam(1) - first->GetSavedParam(1)));
        if (object.GetKind() == DPK_CIRCLE) size = std::max(size, std::fabs(object.GetSavedParam(2)));
    });
    return size;
}
