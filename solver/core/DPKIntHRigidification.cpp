/*
 * Solves a cluster through a smaller one, in which frozen members are joined into bodies and only
 * constraints and equations that touch something free remain. The constructor measures once what
 * is missed. Each Run chooses the free members, fills a temporary cluster, solves it and copies
 * the result into the cluster's records. The misses found at the start are also the scale by which
 * isStretched refuses a solution that moves things too far. The neighbourhood in near_ is kept and
 * widened from one Run to the next, while chosen_ starts afresh.
 */
#include "solver/core/DPKIntHRigidification.h"

#include "solver/core/DPKClusterProblem.h"
#include "solver/core/DPKIntLine.h"
#include "solver/core/DPKIntModel.h"

#include <algorithm>

namespace {

// The reduced problem has to be this much smaller to be worth a try.
constexpr double worthwhileShare = 0.2;
constexpr int smallProblem = 200; // constraints; to move little is worth a try then, whatever it takes

} // namespace

DPKIntHRigidification::DPKIntHRigidification(DPKCluster& cluster) : cluster_(cluster), ties_(cluster) {
    cluster.StoreCurrentValues();
    // Has to come before findTies, which counts a constraint as violated when it carries one of
    // these changing variables.
    findChanges();
    isHopeless_ = !findTies();
    // ties_ is left unfinished and unknowns_ empty then, so IsHopeless has to be asked before Run.
    if (isHopeless_) return;
    // A pass of its own: lengthOfMiss in the next loop subtracts what the largest turn explains,
    // so that has to be final by then.
    for (const DPKIntTies::Tie& tie : ties_.All())
        if (tie.isViolated && tie.constraint->GetKind() == DPKIntKindLinesAngle)
            largestTurn_ = std::max(largestTurn_, tie.constraint->Residual(cluster_));
    for (const DPKIntTies::Tie& tie : ties_.All())
        if (tie.isViolated) largestMiss_ = std::max(largestMiss_, lengthOfMiss(*tie.constraint));
    findUnknowns();
}

int DPKIntHRigidification::Run(Free free, int rings) {
    // Both are asked, since an equation can be off though none of its variables occurs in a
    // constraint.
    if (violated_ == 0 && changes_.All().empty()) return DPKDone;
    const DPKIntFreedom* freedom = choose(free, rings);
    if (!freedom) return DPKFailed;
    DPKClusterTree tree(cluster_.Context());
    DPKCluster& reduced = *tree.NewCluster();
    fillReduced(reduced, *freedom, free == Free::Near);
    // What is frozen counts as known for so long.
    for (DPKIntVariable* variable : unknowns_) variable->SetCurrentActive(!freedom->Changes().Holds(*variable));
    const int result = solve(reduced, free == Free::Near);
    // Needed after failure too: DPKIntChanges passes over active variables, so with these marks
    // left a later Grow would miss unknowns that change.
    for (DPKIntVariable* variable : unknowns_) variable->SetCurrentActive(0);
    return result;
}

// --- what is violated ------------------------------------------------------------------------------------------------

void DPKIntHRigidification::findChanges() {
    for (const DPKIntEngConstraint* equation : cluster_.EngConstraints()) {
        if (!cluster_.Heeds(*equation)) continue;
        const double missed = equation->Residual(cluster_);
        if (missed <= equation->Tolerance()) continue;
        changes_.Add(*equation);
        largestMiss_ = std::max(largestMiss_, missed);
    }
}

// False when so many constraints are violated that freezing can't pay.
bool DPKIntHRigidification::findTies() {
    const int count = static_cast<int>(cluster_.GeoConstraints().size());
    // With 150 constraints the limit is 150 and can't be exceeded. With 1000 it is 200, and the
    // 201st violated one ends the search.
    const double bearable = count <= smallProblem ? count : worthwhileShare * count;
    for (DPKIntConstraint* constraint : cluster_.GeoConstraints()) {
        if (!cluster_.Heeds(*constraint)) continue;
        const bool isViolated = changes_.Touch(*constraint) || !constraint->CheckTolerance(cluster_);
        violated_ += isViolated;
        if (violated_ > bearable || !ties_.Add(*constraint, isViolated)) return false;
    }
    ties_.Finish();
    return true;
}

// Each is marked as known while the others are looked for.
void DPKIntHRigidification::findUnknowns() {
    const auto collect = [this](const DPKIntGenericConstraint& constraint) {
        for (int i = 0; i < constraint.VariableCount(); ++i) {
            DPKIntVariable* variable = constraint.Variable(i);
            // Known already, or collected before. What is known for another reason stays out of
            // unknowns_, so the resets here and in Run don't touch its state.
            if (variable->IsActive()) continue;
            variable->SetCurrentActive(1);
            unknowns_.push_back(variable);
        }
    };
    for (const DPKIntTies::Tie& tie : ties_.All()) collect(*tie.constraint);
    for (const DPKIntEngConstraint* equation : cluster_.EngConstraints())
        if (cluster_.Heeds(*equation)) collect(*equation);
    for (DPKIntVariable* variable : unknowns_) variable->SetCurrentActive(0);
}

// What an angle misses counts by how far it moves things in a figure of this size. The foot of one line on another may
// lie far beyond both: what it misses is less by what they turn there.
double DPKIntHRigidification::lengthOfMiss(const DPKIntConstraint& constraint) {
    const double missed = constraint.Residual(cluster_);
    const DPKIntGeoObject& object = *constraint.GeoObject(0);
    // An angle of 0.01 missed by an object with an extent of 300 counts as a length of 3.
    if (constraint.GetKind() == DPKIntKindLinesAngle) return missed * extents().Of(object);
    if (constraint.GetKind() != DPKIntKindPointLineDistance || !object.IsAuxiliary()) return missed;
    const Geo2DPoint place = static_cast<const DPKIntLine*>(constraint.GeoObject(1))->DrawnAt();
    // If the foot misses 12 and lies 100 from where the line is drawn, a largest turn of 0.1
    // explains 10 of it and 2 remain. When the turn explains more than is missed, the result is 0.
    return std::max(missed - largestTurn_ * Geo2DPointsDistance(&object.Values().point, &place), 0.0);
}

const DPKIntExtents& DPKIntHRigidification::extents() {
    // Built at first use, which comes after findTies has finished ties_, and kept for later tries.
    if (!extents_) extents_.emplace(ties_);
    return *extents_;
}

// --- what is free ----------------------------------------------------------------------------------------------------

// Null when that doesn't pay.
const DPKIntFreedom* DPKIntHRigidification::choose(Free free, int rings) {
    const int count = static_cast<int>(ties_.All().size());
    const int most = static_cast<int>(worthwhileShare * count);
    // With 100 constraints Near may touch all of them, while Cover and All are held to 20.
    if (free == Free::Near) return chooseNear(rings, count <= smallProblem ? count : most);
    // Cover and All give every violated constraint a free end, so the count couldn't come out
    // lower than this. Asking first saves the choice.
    if (violated_ > most) return nullptr;
    // Starts from the changes that equations ask for, without those that Grow has added to near_.
    chosen_.emplace(ties_, changes_);
    free == Free::Cover ? chosen_->FreeCover() : chosen_->FreeAll();
    return chosen_->FreeTieCount() <= most ? &*chosen_ : nullptr;
}

const DPKIntFreedom* DPKIntHRigidification::chooseNear(int rings, int most) {
    // A line that turns between neighbours that don't move pushes its ends far along them.
    const auto isTurned = [](const DPKIntTies::Tie& tie) {
        return tie.isViolated && tie.constraint->GetKind() == DPKIntKindLinesAngle;
    };
    if (rings == 0 && std::any_of(ties_.All().begin(), ties_.All().end(), isTurned)) return nullptr;
    if (!near_) near_.emplace(ties_, changes_);
    // rings_ starts at -1, so a first call with 0 grows once, and a call with 1 after it grows
    // once more. The count never falls: once it exceeds `most`, every later call with that limit
    // gives null as well.
    for (; rings_ < rings && near_->FreeTieCount() <= most; ++rings_) near_->Grow(most);
    return near_->FreeTieCount() <= most ? &*near_ : nullptr;
}

// --- the reduced problem ---------------------------------------------------------------------------------------------

void DPKIntHRigidification::fillReduced(DPKCluster& reduced, const DPKIntFreedom& freedom, bool doesRestStay) const {
    addMembers(reduced, joinFrozen(freedom, doesRestStay));
    // A constraint between two frozen members can be left out: joinFrozen has put both into one
    // group, so they can't move against each other.
    for (const DPKIntTies::Tie& tie : ties_.All())
        if (freedom.IsFree(tie)) reduced.AddConstraint(tie.constraint);
    // Equations without a changing unknown are left out, as everything they speak of keeps its
    // value.
    for (DPKIntEngConstraint* equation : cluster_.EngConstraints())
        if (cluster_.Heeds(*equation) && freedom.Changes().Touch(*equation)) reduced.AddEngConstraint(equation);
}

// Members that are joined by constraints which hold, and are free on neither side, form a group.
DPKGroups DPKIntHRigidification::joinFrozen(const DPKIntFreedom& freedom, bool doesRestStay) const {
    DPKGroups groups(ties_.MemberCount());
    for (const DPKIntTies::Tie& tie : ties_.All())
        if (!freedom.IsFree(tie)) groups.Join(tie.first, tie.second);
    if (!doesRestStay) return groups;
    // Chains every frozen member to the one before, so that all end up in one group, with the
    // frame if there is one. With members 0 to 4, frame 2 and member 1 free, the joins are 2-0,
    // 0-2, 2-3 and 3-4.
    for (int member = 0, held = ties_.Frame(); member < ties_.MemberCount(); ++member) {
        if (freedom.IsFree(member)) continue;
        if (held >= 0) groups.Join(held, member);
        held = member;
    }
    return groups;
}

// Each group is a body.
void DPKIntHRigidification::addMembers(DPKCluster& reduced, const DPKGroups& groups) const {
    std::vector<int> sizes(groups.Count());
    for (int member = 0; member < groups.Count(); ++member) ++sizes[groups.Find(member)];
    std::vector<DPKCluster*> bodies(groups.Count());
    for (int member = 0; member < groups.Count(); ++member) {
        const int group = groups.Find(member);
        // A member alone in its group needs no body and goes straight into the reduced cluster. If
        // 0, 1 and 3 are joined, they share one body, and 2 and 4 stand by themselves.
        if (sizes[group] > 1 && !bodies[group]) {
            bodies[group] = reduced.Tree()->NewCluster(DPKClusterRigidSet);
            reduced.AddMember(bodies[group]);
        }
        (bodies[group] ? *bodies[group] : reduced).AddMember(ties_.Member(member));
    }
    // Waits for the end of the loop, because only then does each body have all its members.
    for (DPKCluster* body : reduced.Subclusters()) body->Solve();
}

int DPKIntHRigidification::solve(DPKCluster& reduced, bool isNear) {
    DPKClusterProblem problem(reduced);
    const int result = isNear ? problem.SolveBriefly() : problem.Solve();
    // A stop by the user is passed on as it is, so that the caller can tell it from a try that
    // failed.
    if (result != DPKDone) return result == DPKStopped ? result : DPKFailed;
    taken_.clear();
    // Noted before the solution is taken: isStretched compares with these values, and TakeBack
    // restores them.
    for (DPKIntVariable* variable : problem.Variables()) taken_.push_back({variable, variable->Value()});
    problem.TakeSolution();
    // Has to come before isStretched, which reads the new places from the cluster's records.
    takeSolution(reduced);
    if (!isStretched()) return DPKDone;
    TakeBack();
    return DPKFailed;
}

void DPKIntHRigidification::takeSolution(const DPKCluster& reduced) {
    // The records stand in the order of the objects, so the index has to advance with every one.
    // The same goes for the subclusters below, of which only the motion is kept.
    for (int i = 0; const DPKIntGeoObject* object : cluster_.GeoObjects())
        reduced.GetObjectValues(object, &cluster_.GeoObjectValues(i++));
    for (int i = 0; const DPKCluster* part : cluster_.Subclusters()) {
        DPKValues values;
        reduced.GetObjectValues(part, &values);
        cluster_.SubclusterValues(i++) = values.motion;
    }
}

void DPKIntHRigidification::TakeBack() {
    for (const auto& [variable, before] : taken_) variable->SetValue(before);
}

// --- whether it is near ----------------------------------------------------------------------------------------------

bool DPKIntHRigidification::goesTooFar(double way) const {
    constexpr double most = 2;
    // If the largest miss is 5, a way of 10 still passes and 10.1 doesn't. If nothing is missed,
    // any movement is too far.
    return way > most * largestMiss_;
}

bool DPKIntHRigidification::isStretched() {
    const auto isLengthOff = [this](const Taken& taken) {
        // Only lengths are compared, since the limit is a length and says nothing about other
        // kinds of variables.
        return taken.variable->IsLength() && goesTooFar(std::abs(taken.variable->Value() - taken.before));
    };
    const auto hasFarOff = [this](const DPKCluster* cluster) {
        return std::any_of(cluster->GeoObjects().begin(), cluster->GeoObjects().end(),
                           [this](const DPKIntGeoObject* object) { return isFarOff(*object); });
    };
    return std::any_of(taken_.begin(), taken_.end(), isLengthOff) || hasFarOff(&cluster_) ||
           std::any_of(cluster_.Subclusters().begin(), cluster_.Subclusters().end(), hasFarOff);
}

bool DPKIntHRigidification::isFarOff(const DPKIntGeoObject& object) {
    DPKValues now;
    // An object for which the cluster has no values can't be judged and doesn't count as far off.
    if (!cluster_.GetObjectValues(&object, &now)) return false;
    if (object.GetKind() == DPKIntKindPoint) return goesTooFar(Geo2DPointsDistance(&now.point, &object.Values().point));
    // A line is judged by its turn alone. The object's own values still hold the place from before
    // the solution.
    const double turn = std::abs(Geo2DDirectionsAngle(&now.line, &object.Values().line));
    return turn > cluster_.Context()->AngularTolerance() &&
           goesTooFar(turn * std::max(extents().Of(object), extents().OfLines()));
}
