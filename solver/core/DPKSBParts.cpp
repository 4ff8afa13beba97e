/*
 * Places the members of a cluster from an assembly of rigid parts and keeps that assembly between
 * solves. Place lets the presolve find the values that come from equations, hands them to the
 * assembly, solves it, writes the result to the cluster and then checks the surplus constraints
 * there. Prepare and Move go on from the last result and fall back on Place where the cluster no
 * longer agrees with it. The figure numbers constraints as the assembly does, and that number
 * links a changed constraint to its value.
 */
#include "solver/core/DPKSBParts.h"

#include "solver/core/DPKIntModel.h"
#include "solver/core/DPKIntPoint.h"

#include <algorithm>
#include <utility>

double DPKSBParts::NegligibleDeviation(const DPKCluster& cluster) {
    return 1e-2 * cluster.Context()->LinearTolerance();
}

// figure_ must stay declared before assembly_, whose initialiser takes the contents out of the
// member, not out of the parameter that has been moved from. The numbering of figure_ is still
// used after that.
DPKSBParts::DPKSBParts(DPKCluster& cluster, std::unique_ptr<DPKIntPresolve> presolve, DPKSBFigure figure)
    : presolve_(std::move(presolve)),
      figure_(std::move(figure)),
      assembly_(figure_.TakeFigure(), NegligibleDeviation(cluster),
                {.cutHinges = cluster.Context()->Options().geoComponenting,
                 .closedForms = cluster.Context()->Options().vDecomposition}) {
    setSurplusAside();
    if (assembly_.MaySurplusHide() || !presolve_->Surplus().empty() || presolve_->IsAnyIdle())
        cluster.Context()->SetSurplusMayHide(true);
}

// They are left out, and checked against the solution.
void DPKSBParts::setSurplusAside() {
    for (int i = 0; i < figure_.ConstraintCount(); ++i) {
        if (!assembly_.IsSurplus(i)) continue;
        figure_.Constraint(i)->SetEnabled(true);
        surplus_.push_back(figure_.Constraint(i));
    }
}

// An equation is just noted, for the presolve to solve in the next Place, while a geometric
// constraint passes its value on at once. An object without a number in the figure changes no
// value here but still clears isAsBuilt_, so the next solve reads the drawing again.
void DPKSBParts::Changed(DPKCluster& cluster, DPKIntObject& object) {
    isAsBuilt_ = false;
    if (object.GetKind() == DPKIntKindEquation) return presolve_->NoteChanged(cluster.EngConstraintIndexOf(&object));
    const int place = cluster.GeoConstraintIndexOf(&object);
    const int number = place < 0 ? -1 : figure_.NumberOfConstraint(place);
    if (number >= 0) assembly_.SetValue(number, figure_.ValueOf(number));
}

// A false result doesn't stop the hand-over: changed variables still reach the assembly, and Place
// answers DPKNoRealSolution after solving.
bool DPKSBParts::readValues(const DPKCluster& cluster) {
    const bool hasValues = presolve_->Solve(cluster);
    for (const DPKIntVariable* variable : presolve_->Changed())
        for (DPKIntConstraint* constraint : variable->Constraints()) {
            const int place = cluster.GeoConstraintIndexOf(constraint);
            if (place < 0)
                constraint->NotifyChanged(); // clusters that are solved after this one
            else if (const int number = figure_.NumberOfConstraint(place); number >= 0)
                assembly_.SetValue(number, figure_.ValueOf(number));
        }
    return hasValues;
}

// The values of the rigid sets are those of the drawing now. Where one has been moved, the assembly starts anew.
int DPKSBParts::Prepare(DPKCluster& cluster) {
    // A drag step that the drawing didn't take is undone first, as BodyMotion below would
    // otherwise tell where that step left the rigid sets.
    if (dragging_ && !isSolutionDrawn(cluster)) dragging_->Undo();
    for (int i = 0; i < static_cast<int>(bodyFrames_.size()); ++i) {
        const Geo2DMotion moved = assembly_.BodyMotion(i);
        if (moved.tx != 0 || moved.ty != 0 || moved.sin != 0) return Place(cluster);
    }
    return DPKDone;
}

// Whether the drawing has taken the last step.
bool DPKSBParts::isSolutionDrawn(const DPKCluster& cluster) const {
    const auto isThere = [&](const DPKIntGeoObject& object, const DPKPlace& place) {
        // Lines are compared by their normal form, so a reversed normal counts as off: (1, 0, 5)
        // and (-1, 0, -5) are the same line, yet differ by about 10.2.
        const DPKPlace& drawn = object.Values().place;
        const double off = object.GetKind() == DPKIntKindPoint
                               ? Geo2DPointsDistance(&drawn.point, &place.point)
                               : std::hypot(drawn.line.cos - place.line.cos, drawn.line.sin - place.line.sin,
                                            drawn.line.d - place.line.d);
        return off <= cluster.Context()->Precision();
    };
    // The assembly numbers its first objects in the order of the cluster's, which writePlaces
    // relies on as well.
    for (int i = 0; const DPKIntGeoObject* object : cluster.GeoObjects())
        if (!isThere(*object, assembly_.Place(i++))) return false;
    return true;
}

int DPKSBParts::Place(DPKCluster& cluster) {
    if (cluster.Context()->PollAbort()) return DPKStopped;
    const bool hasValues = readValues(cluster);
    bodyFrames_.clear();
    // Kept from before the solve: writePlaces composes these with the motions of the rigid sets
    // and may run several times in one Place, each time from the same start.
    for (const DPKCluster* body : cluster.Subclusters()) bodyFrames_.push_back(body->GetReferenceFrame());

    dragging_.reset();
    DPKGCAssembly::Result result =
        std::exchange(isAsBuilt_, false) ? assembly_.SolveAsBuilt() : assembly_.Solve(figure_.ReadDrawing());
    writePlaces(cluster);
    // Holds the result by reference, so each call judges the latest solve. The surplus is checked
    // on the places in the cluster, so they have to be written before.
    const auto allHold = [&] { return result == DPKGCAssembly::Solved && doSurplusHold(cluster); };
    if (!allHold()) {
        if (cluster.Context()->PollAbort()) return DPKStopped;
        // Parts that were put together one after the other may miss the figure that is meant. From the solution of all
        // constraints at once, if there is one, they find it.
        const std::vector<DPKPlace> drawn = figure_.ReadDrawing();
        result = solveTogether(cluster, drawn);
        if (!allHold()) {
            // Puts the assembly and the cluster back to what the drawing alone leads to, since
            // solveTogether may have changed both. The answer below comes from this solve.
            result = assembly_.Solve(drawn);
            writePlaces(cluster);
        }
    }
    // The surplus doesn't count here: where just a surplus constraint is missed, Place answers
    // DPKNotSolved, but isSolved_ stays true for Move.
    isSolved_ = hasValues && result == DPKGCAssembly::Solved;
    if (!hasValues || result == DPKGCAssembly::Impossible) return DPKNoRealSolution;
    if (result == DPKGCAssembly::NotConverged) return DPKStopped;
    return doSurplusHold(cluster) ? DPKDone : DPKNotSolved;
}

DPKGCAssembly::Result DPKSBParts::solveTogether(DPKCluster& cluster, const std::vector<DPKPlace>& drawn) {
    if (!together_)
        together_ = std::make_unique<DPKGCAssembly>(DPKSBFigure(cluster).TakeFigure(), NegligibleDeviation(cluster),
                                                    DPKGCAssembly::Options{.cutHinges = false, .findParts = false});
    // The values are passed on afresh each time, because Changed and readValues tell assembly_
    // alone.
    for (int i = 0; i < figure_.ConstraintCount(); ++i) together_->SetValue(i, figure_.ValueOf(i));
    if (together_->Solve(drawn) != DPKGCAssembly::Solved) return DPKGCAssembly::NotConverged;
    const DPKGCAssembly::Result result = assembly_.Solve(together_->Places());
    writePlaces(cluster);
    return result;
}

// All others were solved for.
bool DPKSBParts::doSurplusHold(const DPKCluster& cluster) const {
    return std::all_of(surplus_.begin(), surplus_.end(),
                       [&](const DPKIntConstraint* constraint) { return constraint->CheckTolerance(cluster); }) &&
           std::all_of(presolve_->Surplus().begin(), presolve_->Surplus().end(),
                       [&](const DPKIntEngConstraint* equation) { return equation->CheckTolerance(cluster); });
}

void DPKSBParts::writePlaces(DPKCluster& cluster) const {
    for (int i = 0; i < static_cast<int>(cluster.GeoObjects().size()); ++i)
        cluster.GeoObjectValues(i) = assembly_.Place(i);
    for (int i = 0; i < static_cast<int>(bodyFrames_.size()); ++i) {
        // A copy, as composing overwrites its first argument. The frame comes first, then the
        // motion: a frame at (3, 0) under a quarter turn with the shift (1, 0) ends at (1, 3).
        Geo2DMotion frame = bodyFrames_[i];
        const Geo2DMotion moved = assembly_.BodyMotion(i);
        cluster.SubclusterValues(i) = *Geo2DComposeMotion(&frame, &moved);
    }
}

std::vector<DPKGCDragging::Opening> DPKSBParts::openingsOf(const DPKIntDrag& drag) const {
    std::vector<DPKGCDragging::Opening> openings;
    // The least of the three numbers is negative as soon as one object lies outside the figure,
    // and the opening is then left out.
    for (const auto& [centre, from, to, least, size] : drag.Openings())
        if (const int numbers[] = {figure_.NumberOf(centre), figure_.NumberOf(from), figure_.NumberOf(to)};
            std::ranges::min(numbers) >= 0)
            openings.push_back({numbers[0], numbers[1], numbers[2], least, size});
    return openings;
}

int DPKSBParts::Move(DPKCluster& cluster, std::span<DPKIntGeoObject* const> objects, const Geo2DMotion& motion) {
    if (!isSolved_) return DPKStopped;
    std::vector<int> moved;
    std::vector<DPKPlace> targets;
    for (const DPKIntGeoObject* object : objects) {
        const int number = figure_.NumberOf(object);
        if (number < 0) return DPKStopped;
        moved.push_back(number);
        targets.push_back(cluster.Context()->Drag().TargetOf(*object, motion).place);
    }
    DPKIntModel* context = cluster.Context();
    if (std::exchange(dragNumber_, context->Drag().Number()) != context->Drag().Number()) dragging_.reset();
    // The drag before may have held what isn't part of the figure, and gone on without it; and what a refused step
    // tried may have been solved elsewhere.
    if (!dragging_ && !isSolutionDrawn(cluster) && Place(cluster) != DPKDone) return DPKStopped;
    const uint64_t openingsNumber = context->Drag().OpeningsNumber();
    const bool areOpeningsKnown = std::exchange(openingsNumber_, openingsNumber) == openingsNumber;
    const auto reachFor = [&](int reach) {
        // The earlier dragging is held here until the new one has been built with it and has gone
        // on from it. On the first step there is none.
        const std::unique_ptr<DPKGCDragging> earlier = std::move(dragging_);
        dragging_ = std::make_unique<DPKGCDragging>(
            assembly_, moved, openingsOf(context->Drag()), reach, context->Precision(),
            [](void* user) -> int { return static_cast<DPKIntModel*>(user)->PollAbort(); }, context, earlier.get());
        context->Drag().Remember(cluster, static_cast<std::size_t>(reach), moved, dragging_->Problem());
        if (earlier) dragging_->GoOnFrom(*earlier);
    };
    // What has moved in this drag goes on doing so, or it would never come home.
    if (!dragging_ || !areOpeningsKnown || !dragging_->IsFor(moved)) reachFor(dragging_ ? dragging_->Reach() : 1);
    DPKNumericProblem::Result result = dragging_->Move(targets);
    // The reach doubles, 1, 2, 4, 8, until the step converges or the whole figure is reached. A
    // step that fails in another way isn't tried again.
    while (result == DPKNumericProblem::NotConverged && !dragging_->ReachesAll()) {
        reachFor(2 * dragging_->Reach());
        result = dragging_->Move(targets);
    }
    if (result == DPKNumericProblem::Aborted) return DPKStopped;
    if (result != DPKNumericProblem::Solved) return DPKNotSolved;
    writePlaces(cluster);
    return DPKDone;
}
