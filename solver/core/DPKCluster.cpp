/*
 * Solves a cluster, finds where its objects lie and drags them. Solve goes by way of solveOnce,
 * which normally does the parts first, then asks the block, then falls back on the numeric
 * attempts, whose result has to pass the check of the cluster's own constraints. The results are
 * kept as records beside the member lists, in the same order, so the records must be allocated and
 * filled before anything reads them by index. The flags solved_ and failed_ hold an outcome until
 * a change clears it; found_ remembers which variables the cluster made known, so that they can be
 * released before the next attempt.
 */
#include "solver/core/DPKCluster.h"

#include "solver/core/DPKClusterDrag.h"
#include "solver/core/DPKClusterFrame.h"
#include "solver/core/DPKClusterProblem.h"
#include "solver/core/DPKIntHRigidification.h"
#include "solver/core/DPKIntLine.h"
#include "solver/core/DPKIntModel.h"
#include "solver/core/visit_ahead.h"

#include <algorithm>
#include <optional>
#include <utility>

// --- solving blocks -------------------------------------------------------------------------------------------------

int DPKStaticBuffer::Prepare(DPKCluster&) { return DPKDone; }
// DPKStopped without an abort means that the block has no answer of its own:
// DPKCluster::MoveObjects then goes on with the general drag.
int DPKStaticBuffer::Move(DPKCluster&, std::span<DPKIntGeoObject* const>, const Geo2DMotion&) { return DPKStopped; }
void DPKStaticBuffer::Changed(DPKCluster&, DPKIntObject&) {}

// --- members --------------------------------------------------------------------------------------------------------

DPKCluster::DPKCluster(DPKIntModel* context, DPKClusterState state, DPKClusterTree* tree)
    : DPKIntGeoObject(context), tree_(tree), state_(state) {}

// Defined here because the header only declares DPKClusterDrag, and deleting dragging_ needs the
// complete type.
DPKCluster::~DPKCluster() = default;

// Adds no record: a new member has none until AllocateBuffers makes room for it and a solve or
// StoreCurrentValues fills it. A member that was there already changes nothing, so the cluster
// stays solved.
bool DPKCluster::AddMember(DPKIntGeoObject* object) {
    return changed(object->GetKind() == DPKIntKindCluster ? subclusters_.Add(static_cast<DPKCluster*>(object))
                                                          : geoObjects_.Add(object));
}

bool DPKCluster::RemoveMember(DPKIntGeoObject* object) {
    return changed(object->GetKind() == DPKIntKindCluster ? subclusters_.Remove(static_cast<DPKCluster*>(object))
                                                          : geoObjects_.Remove(object));
}

void DPKCluster::ReserveFor(const DPKCluster& other) {
    geoObjects_.Reserve(other.GeoObjects().size());
    constraints_.Reserve(other.GeoConstraints().size());
    engConstraints_.Reserve(other.EngConstraints().size());
}

// Each Replace has to take this cluster out of the holder's list and so lower ClusterCount(); the
// loop always works on holder 0 and ends only by that.
void DPKCluster::ReplaceBy(DPKCluster* cluster) {
    while (ClusterCount() > 0) Cluster(0)->subclusters_.Replace(this, cluster);
}

// For a point in part A, where A is in this cluster, the point itself is no member; the search
// goes on with A, which is one, and answers A. With several ways up, the first that leads here
// wins.
const DPKIntGeoObject* DPKCluster::MemberHolding(const DPKIntGeoObject* object) const {
    if (HasMember(object)) return object;
    // Upwards from the object: trees are shallow, clusters may be large.
    for (int i = 0; i < object->ClusterCount(); ++i)
        if (object->Cluster(i) != this)
            if (const DPKIntGeoObject* holder = MemberHolding(object->Cluster(i))) return holder;
    return nullptr;
}

// With 5 points and lines, an object inside the third sub-cluster (index 2) gets 5 + 2 = 7.
int DPKCluster::MemberIndex(const DPKIntGeoObject* object) const {
    if (const int index = geoObjects_.IndexOf(object); index >= 0) return index;
    const int part = SubclusterIndexOf(MemberHolding(object));
    return part < 0 ? part : static_cast<int>(GeoObjects().size()) + part;
}

// --- where things lie -----------------------------------------------------------------------------------------------

bool DPKCluster::GetObjectValues(const DPKIntGeoObject* object, DPKValues* values) const {
    // Direct members come first, since their records are already in this frame. On false, `values`
    // is left untouched.
    if (const int index = geoObjects_.IndexOf(object); index >= 0) {
        if (index >= static_cast<int>(geoObjectValues_.size())) return false; // not solved yet
        *values = geoObjectValues_[index];
        return true;
    }
    if (const int index = subclusters_.IndexOf(object); index >= 0) {
        if (index >= static_cast<int>(subclusterValues_.size())) return false;
        *values = subclusterValues_[index];
        return true;
    }
    // Otherwise the place is put together from two: where the holder lies here, found by the same
    // search, and where the object lies in the holder. A holder that can't be placed here is
    // passed over, but once one can, a missing record in it ends the search.
    for (int i = 0; i < object->ClusterCount(); ++i) {
        const DPKCluster* holder = object->Cluster(i);
        DPKValues placement;
        if (holder == this || !GetObjectValues(holder, &placement)) continue;
        if (!holder->GetObjectValues(object, values)) return false;
        object->Transform(values, placement.motion);
        return true;
    }
    return false;
}

// Calls visit(object, where it lies in the frame of `cluster`, moved by `placement`) for every point and line.
template <class Visit>
static void visitObjects(const DPKCluster& cluster, const Geo2DMotion& placement, const Visit& visit) {
    // The counter pairs each object with its record, so the objects have to be visited in list
    // order, each once.
    DPKVisitAhead(cluster.GeoObjects(), [&, i = 0](DPKIntGeoObject* object) mutable {
        DPKValues values = cluster.GeoObjectValues(i++);
        object->Transform(&values, placement);
        visit(*object, values);
    });
    const auto& parts = cluster.Subclusters();
    for (int i = 0; i < static_cast<int>(parts.size()); ++i) {
        // The part's own motion comes first and `placement` after it, which carries the part's
        // frame into this one and from there to the target. The other way round, turned parts
        // would land in the wrong place.
        Geo2DMotion motion = cluster.SubclusterValues(i);
        Geo2DComposeMotion(&motion, &placement);
        visitObjects(*parts[i], motion, visit);
    }
}

Geo2DMotion DPKCluster::GetReferenceFrame() const {
    // What holds the frame of the drawing lies by that, however its points have moved.
    DPKValues drawing;
    // The records give the motion from the frame cluster's frame into this one; its inverse is the
    // way from here into the drawing. Without such a cluster in this tree, the fit below decides.
    const DPKCluster* frameCluster = Context()->GetFrameCluster();
    if (frameCluster && frameCluster != this && GetObjectValues(frameCluster, &drawing))
        return Geo2DInverseMotion(&drawing.motion);
    // Points that aren't drawn may change places with others. One of them tells where it lies if there is no other.
    DPKClusterFrame frame;
    std::optional<std::pair<Geo2DPoint, Geo2DPoint>> helper; // here and in the drawing
    visitObjects(*this, Geo2DMotion{}, [&](const DPKIntGeoObject& object, const DPKValues& values) {
        if (object.GetKind() == DPKIntKindLine)
            frame.AddLine(values.line, object.Values().line, static_cast<const DPKIntLine&>(object).Reach());
        else if (!object.IsAuxiliary())
            frame.AddPoint(values.point, object.Values().point);
        else if (!helper)
            helper.emplace(values.point, object.Values().point);
    });
    // Lines alone may leave the place along them open, so the first auxiliary point steps in, but
    // only when no drawn point was added.
    if (helper && !frame.HasPoints()) frame.AddPoint(helper->first, helper->second);
    return frame.Motion();
}

// A part's motion is worked out from the part's own records, so these must be filled before the
// cluster that holds it is stored. PrepareSolve keeps that order by going through the parts first.
void DPKCluster::StoreCurrentValues() {
    AllocateBuffers();
    for (int i = 0; const DPKIntGeoObject* object : GeoObjects()) geoObjectValues_[i++] = object->Values();
    for (int i = 0; const DPKCluster* part : Subclusters()) subclusterValues_[i++] = part->GetReferenceFrame();
}

void DPKCluster::UpdateMembers(const Geo2DMotion& placement) const {
    visitObjects(*this, placement, [](DPKIntGeoObject& object, const DPKValues& values) { object.SetValues(values); });
}

void DPKCluster::VisitMembers(const Geo2DMotion& placement, const PlaceVisitor& visit) const {
    visitObjects(*this, placement, visit);
}

// Resizing keeps the records that are there, so a later attempt can start from them.
void DPKCluster::AllocateBuffers() {
    geoObjectValues_.resize(GeoObjects().size());
    subclusterValues_.resize(Subclusters().size());
}

// --- solving --------------------------------------------------------------------------------------------------------

int DPKCluster::Solve() {
    // A failure is remembered like a success: asking again costs nothing and answers the same
    // until NotifyChanged or PrepareSolve clears it. Other answers, such as DPKStopped, set
    // neither flag, so the next call tries again.
    if (failed_) return DPKNotSolved;
    if (solved_) return DPKDone;
    dragging_.reset();
    int result = solveOnce();
    // What the clustering left out as redundant may have been needed after all.
    if (result == DPKNotSolved && !block_ && switchConstraintsOn()) result = solveOnce();
    if (result == DPKDone) solved_ = true;
    if (result == DPKNotSolved) failed_ = true;
    return result;
}

int DPKCluster::solveOnce() {
    AllocateBuffers();
    // A part that is DPKNotSolved doesn't end the work here, but its result is kept and returned
    // at the end: a whole that fits together around a failed part still answers DPKNotSolved.
    const int partsResult =
        state_ == DPKClusterDependencies ? DPKDone : solveParts(); // there the block knows the order
    if (partsResult != DPKDone && partsResult != DPKNotSolved) return partsResult;
    // Variables found by the last attempt must be unknown again, or this one would take their old
    // values as given.
    forgetFound();

    int result = DPKStopped;
    if (block_) {
        result = block_->Place(*this);
        if (result == DPKDone) return partsResult; // it answers for its constraints
        // DPKStopped has two meanings here. After an abort it ends the solve; otherwise the block
        // had no answer and the numeric way below takes over.
        if (result == DPKStopped && Context()->IsAborted()) return result;
    } else if (state_ == DPKClusterRigidSet) {
        StoreCurrentValues();
        return DPKDone;
    }
    if (result == DPKStopped) result = solveNumerically();
    if (result == DPKNoRealSolution) {
        Context()->SetStatusBits(DPKStatus::NoRealSolution);
        result = DPKNotSolved;
    }
    if (result != DPKDone) return result;

    // The check comes before measuring, because it lets constraints of a rigid part pass whose
    // variables aren't active yet: their values are taken from the result only afterwards.
    if (!checkOwnConstraints()) return DPKNotSolved;
    if (state_ == DPKClusterRigid) measureUnknowns();
    return partsResult;
}

// One that fails doesn't keep the others from being solved.
int DPKCluster::solveParts() {
    int result = DPKDone;
    for (DPKCluster* part : Subclusters()) {
        const int partResult = part->Solve();
        if (partResult != DPKDone && partResult != DPKNotSolved) return partResult;
        if (partResult == DPKNotSolved) result = partResult;
    }
    return result;
}

int DPKCluster::solveNumerically() {
    // Only DPKFailed leads on to the full problem; success and DPKStopped are both final.
    if (const int result = solvePartially(); result != DPKFailed) return result;
    DPKClusterProblem problem(*this);
    const int result = problem.Solve();
    // The request is cleared as it is answered, and the solution isn't taken. DPKFailed then
    // passes up through Solve without marking the cluster as failed, so it can be solved again.
    if (Context()->Fallback() & DPKFallback::Request) {
        Context()->ClearFallback(DPKFallback::Request);
        return DPKFailed;
    }
    if (result == DPKStopped) return result;
    problem.TakeSolution(); // or what comes nearest
    if (result == DPKDone) {
        makeKnown(problem.Variables());
    } else {
        // The nearest result stays in the records although the solve failed. If some part was
        // solved by a block of its own, the context is also told that another construction may
        // help.
        Context()->SetStatusBits(DPKStatus::Violated | DPKStatus::NotConverged);
        // Parts that were solved for themselves may fit together only in another shape: the whole can tell.
        const auto isSolvedPart = [](const DPKCluster* part) { return part->Block() != nullptr; };
        if (std::any_of(Subclusters().begin(), Subclusters().end(), isSolvedPart))
            Context()->SetFallback(DPKFallback::Construction);
    }
    return result;
}

// Tries to leave most of a large cluster as it is. DPKFailed when that isn't possible.
int DPKCluster::solvePartially() {
    // Counts both kinds of constraints: 6 geometric and 3 others make 9 and go straight to the
    // full problem, while 10 are enough to try.
    constexpr std::size_t largeEnough = 10;
    if (GeoConstraints().size() + EngConstraints().size() < largeEnough) return DPKFailed;
    const DPKSolveOptions& options = Context()->Options();
    using Free = DPKIntHRigidification::Free;
    struct Attempt {
        Free free;
        int rings;
        bool isWanted;
    };
    DPKIntHRigidification rigidification(*this);
    if (rigidification.IsHopeless()) return DPKFailed;
    // The attempts go on from one to the next until one holds. The first four depend on
    // strictRigidParts, the last on weakRigidParts; with both off, none is run and the answer is
    // DPKFailed.
    for (const auto& [free, rings, isWanted] : {Attempt{Free::Near, 0, options.strictRigidParts},
                                                {Free::Near, 1, options.strictRigidParts},
                                                {Free::Near, 3, options.strictRigidParts},
                                                {Free::Cover, 0, options.strictRigidParts},
                                                {Free::All, 0, options.weakRigidParts}}) {
        if (!isWanted) continue;
        const int result = rigidification.Run(free, rings);
        if (result == DPKStopped) return result;
        if (result != DPKDone) continue;
        // The variables have to be active before the check, since a rigid part would otherwise let
        // their constraints pass unchecked. If the check fails, both the variables and the
        // geometry are taken back, so that the next attempt doesn't build on a bad result.
        makeKnown(rigidification.Variables());
        if (checkOwnConstraints()) return DPKDone;
        forgetFound();
        rigidification.TakeBack();
    }
    return DPKFailed;
}

void DPKCluster::makeKnown(const std::vector<DPKIntVariable*>& variables) {
    found_ = variables;
    for (DPKIntVariable* variable : found_) variable->SetCurrentActive(1);
}

// A constraint whose IsEnabled() is true is left out of the solve; the flag works that way round
// here and in switchConstraintsOn. In a rigid part, one without active variables counts only with
// agClustering.
bool DPKCluster::Heeds(const DPKIntGenericConstraint& constraint) const {
    return !constraint.IsEnabled() &&
           (state_ != DPKClusterRigid || Context()->Options().agClustering || constraint.AreVariablesActive());
}

// Values that nobody gave follow from the rigid part.
void DPKCluster::measureUnknowns() {
    // Measured variables join found_, so forgetFound releases them with the solved ones.
    // Constraints whose variables are active already keep their values.
    for (DPKIntConstraint* constraint : GeoConstraints()) {
        if (constraint->AreVariablesActive() || !constraint->UpdateVariables(*this)) continue;
        for (int i = 0; i < constraint->VariableCount(); ++i) found_.push_back(constraint->Variable(i));
    }
}

// Clears the flag that keeps constraints out and answers whether any had it set. If none had, a
// second attempt would meet the same constraints, and Solve doesn't make one.
bool DPKCluster::switchConstraintsOn() {
    bool any = false;
    const auto switchOn = [&any](DPKIntGenericConstraint* constraint) {
        any |= constraint->IsEnabled();
        constraint->SetEnabled(false);
    };
    std::for_each(GeoConstraints().begin(), GeoConstraints().end(), switchOn);
    std::for_each(EngConstraints().begin(), EngConstraints().end(), switchOn);
    if (any) block_.reset();
    return any;
}

// Moving a part as a whole breaks none of its constraints, so each is checked where it is solved.
bool DPKCluster::checkOwnConstraints() const {
    const auto holds = [this](const DPKIntGenericConstraint* constraint) {
        const bool follows = state_ == DPKClusterRigid && !constraint->AreVariablesActive();
        return follows || constraint->CheckTolerance(*this);
    };
    return std::all_of(GeoConstraints().begin(), GeoConstraints().end(), holds) &&
           std::all_of(EngConstraints().begin(), EngConstraints().end(), holds);
}

void DPKCluster::PrepareSolve() {
    dragging_.reset();
    // Parts first: StoreCurrentValues asks each for its reference frame, which is fitted from the
    // part's own records.
    for (DPKCluster* part : Subclusters()) part->PrepareSolve();
    StoreCurrentValues();
    if (block_) block_->Prepare(*this);
    if (state_ == DPKClusterRigid) measureUnknowns();
    solved_ = true;
    failed_ = false;
}

// --- changes --------------------------------------------------------------------------------------------------------

void DPKCluster::NotifyChanged() {
    // The drag is dropped even when the cluster wasn't solved, because it was set up for the state
    // before the change.
    dragging_.reset();
    if (!solved_ && !failed_) return; // then those that hold it aren't solved either
    solved_ = failed_ = false;
    forgetFound();
    DPKIntGeoObject::NotifyChanged();
}

void DPKCluster::MemberChanged(DPKIntObject& object) {
    if (Context()->IsStructureChanged()) return; // another tree takes the place of this one
    // The block is told before NotifyChanged and whether or not the cluster was solved, as
    // NotifyChanged may return early.
    if (block_) block_->Changed(*this, object);
    NotifyChanged();
}

// Only variables still at 1 are reset: one that has been given another state since keeps it. The
// list is emptied first, and a variable listed twice is reset once.
void DPKCluster::forgetFound() {
    for (DPKIntVariable* variable : std::exchange(found_, {}))
        if (variable->CurrentActive() == 1) variable->SetCurrentActive(0);
}

// --- dragging -------------------------------------------------------------------------------------------------------

int DPKCluster::MoveObjects(std::span<DPKIntGeoObject* const> objects, const Geo2DMotion& motion) {
    if (objects.empty()) return DPKDone;
    isDragAlone_ = false;
    if (block_) {
        const int result = block_->Move(*this, objects, motion);
        if (result != DPKStopped || Context()->IsAborted()) return result;
    }
    // Parts that aren't rigid move on their own.
    std::vector<DPKIntGeoObject*> here(objects.begin(), objects.end());
    // Only root parts with a block move by themselves. The partition puts their objects at the end
    // of the list, from where they are handed over; a part that holds none gets an empty list and
    // answers DPKDone at once. Any other answer ends the move, with earlier parts already moved.
    for (DPKCluster* part : Subclusters()) {
        if (!part->block_ || part->state_ != DPKClusterRoot) continue;
        const auto inside = std::stable_partition(
            here.begin(), here.end(), [&](const DPKIntGeoObject* object) { return MemberHolding(object) != part; });
        const std::vector<DPKIntGeoObject*> moved(inside, here.end());
        here.erase(inside, here.end());
        if (const int result = part->MoveObjects(moved, motion)) return result;
    }
    if (here.empty()) return DPKDone;

    std::vector<DPKValues> targets;
    for (const DPKIntGeoObject* object : here) targets.push_back(Context()->Drag().TargetOf(*object, motion));
    // A drag of the same objects goes on with the problem set up before, so its steps don't each
    // pay for building one. Other objects need a new one, and the old one goes first.
    if (!dragging_ || !dragging_->IsFor(here)) {
        dragging_.reset();
        forgetFound(); // what the solve found may change again
        dragging_ = std::make_unique<DPKClusterDrag>(*this, here);
        makeKnown(dragging_->Variables());
    }
    // True only if no object went to a part: of 3 objects with one in a part, 2 remain here, and
    // Drag() answers null.
    isDragAlone_ = here.size() == objects.size();
    return dragging_->MoveTo(targets);
}

// --- as a rigid body in the problem of its holder -------------------------------------------------------------------

void DPKCluster::Transform(DPKValues* values, const Geo2DMotion& motion) const {
    Geo2DComposeMotion(&values->motion, &motion);
}

// The middle is known in the drawing, but the body needs it in the cluster's own frame, hence the
// inverse of the start motion. A fixed cluster can't move and is not added as a body.
void DPKCluster::DeclareVariables(DPKNumericProblem* problem, const DPKValues& start, bool fixed) {
    declare(problem, start, fixed);
    if (fixed) return;
    const Geo2DPoint middle = Geo2DMoved(drawnMiddle(), Geo2DInverseMotion(&start.motion));
    problem->AddBody(ProblemIndices(), middle.x, middle.y);
}

// Of its points in the drawing or, without any, of where its lines were drawn. Points that aren't drawn don't count.
Geo2DPoint DPKCluster::drawnMiddle() const {
    struct Sum {
        double x = 0, y = 0, count = 0;
        void Add(const Geo2DPoint& point) { x += point.x, y += point.y, ++count; }
    } points, lines, helpers;
    // Walks the whole tree with a list of its own instead of recursion. A point shared by two
    // parts is met in both and counts twice.
    std::vector<const DPKCluster*> open{this};
    while (!open.empty()) {
        const DPKCluster* cluster = open.back();
        open.pop_back();
        for (const DPKIntGeoObject* object : cluster->GeoObjects())
            if (object->GetKind() == DPKIntKindPoint)
                (object->IsAuxiliary() ? helpers : points).Add(object->Values().point);
            else
                lines.Add(static_cast<const DPKIntLine*>(object)->DrawnAt());
        open.insert(open.end(), cluster->Subclusters().begin(), cluster->Subclusters().end());
    }
    // Auxiliary points are the last resort, for a cluster with neither drawn points nor lines.
    // Points at (0, 0) and (4, 2) give (2, 1); an empty cluster gives the default point.
    const Sum& sum = points.count > 0 ? points : lines.count > 0 ? lines : helpers;
    return sum.count > 0 ? Geo2DPoint{sum.x / sum.count, sum.y / sum.count} : Geo2DPoint{};
}

void DPKCluster::SetStartValues(DPKNumericProblem* problem, const DPKValues& start) const {
    // The order tx, ty, sin, cos is the order of the four indices; ProblemIndices and
    // GetProblemValues have to keep to it.
    setStart(problem, {start.motion.tx, start.motion.ty, start.motion.sin, start.motion.cos});
}

void DPKCluster::AddToProblem(DPKNumericProblem*, const DPKValues&, const DPKCluster&) const {}

DPKValues DPKCluster::GetProblemValues(const DPKNumericProblem& problem) const {
    // The motion takes cos before sin, the variables the other way round, so index 3 is read
    // before index 2. The two are separate unknowns and meet sin² + cos² = 1 only roughly, so the
    // motion is normalised before use.
    Geo2DMotion motion{problem.Solution(firstIndex_), problem.Solution(firstIndex_ + 1),
                       problem.Solution(firstIndex_ + 3), problem.Solution(firstIndex_ + 2)};
    Geo2DNormaliseMotion(&motion);
    return motion;
}
