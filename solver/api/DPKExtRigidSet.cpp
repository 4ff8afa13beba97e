/*
 * Makes a group of objects, nested sets included, move as one body. Translate builds a frame of
 * two axis-parallel lines and their crossing point, and tells the members that they joined. For a
 * solve, BuildCluster gathers the frame, the internal objects of all members and their sizes;
 * state flags mark what is already held, so that an object shared with another set is tied to the
 * frame by constraints instead of being held twice. ForgetCluster clears those marks afterwards.
 */
#include "solver/api/DPKExtRigidSet.h"

#include "solver/api/DPKExtCurve.h"
#include "solver/api/rigid_motion_check.h"
#include "solver/core/DPKCluster.h"
#include "solver/core/DPKClusterTree.h"
#include "solver/core/DPKIntLinesAngle.h"
#include "solver/core/DPKIntPointLineDistance.h"

#include <algorithm>

DPKExtRigidSet::DPKExtRigidSet(DPKExtContext& context, const DPKObjectData& data)
    : DPKExtGeoObject(context, DPK_RIGID_SET, nullptr) {
    // A handle given twice is kept once, so that a member joins and leaves the set only once.
    for (const DPKHandle member : data.references)
        if (!HasMember(member)) members_.push_back(member);
}

DPKExtRigidSet::~DPKExtRigidSet() = default;

int DPKExtRigidSet::Translate() {
    const Geo2DPoint origin = chooseOrigin();
    // The lines cross at the origin: for (3, 2), the first is y = 2 with normal (0, 1) and the
    // second x = 3 with normal (1, 0).
    frameLineX_ = std::make_unique<DPKIntLine>(&context_, Geo2DLine{{0, 1}, origin.y});
    frameLineY_ = std::make_unique<DPKIntLine>(&context_, Geo2DLine{{1, 0}, origin.x});
    framePoint_ = std::make_unique<DPKIntPoint>(&context_, origin);
    for (DPKIntGeoObject* object : frame()) {
        object->SetAuxiliary();
        context_.AddIntGeoObject(object);
    }

    int result = DPKDone;
    for (const DPKHandle handle : members_) {
        DPKExtGeoObject* member = context_.GetGeoObject(handle);
        // A dependent curve makes the set fail, but the loop goes on: ReleaseInternal makes every
        // member leave, so every one must have joined.
        if (member->GetKind() == DPK_CURVE && static_cast<DPKExtCurve*>(member)->IsDependent()) result = DPKFailed;
        member->JoinRigidSet(*this);
    }
    return result;
}

std::array<DPKIntGeoObject*, 3> DPKExtRigidSet::frame() const {
    return {frameLineX_.get(), frameLineY_.get(), framePoint_.get()};
}

// Any place will do for the frame, but the set turns about the middle of all it holds: so one of its points.
Geo2DPoint DPKExtRigidSet::chooseOrigin() const {
    for (const DPKExtGeoObject* member : CollectMembers())
        for (int i = 0; i < member->GetIntObjectCount(); ++i)
            if (const DPKIntGeoObject* object = member->GetIntObject(i, false); object->GetKind() == DPKIntKindPoint)
                return member->GetIntPlace(i).point;
    // Without a point among the members, the frame sits at (0, 0).
    return {};
}

void DPKExtRigidSet::ReleaseInternal() {
    for (const DPKHandle handle : members_) context_.GetGeoObject(handle)->LeaveRigidSet(*this);
    members_.clear();
    for (DPKIntGeoObject* object : frame()) context_.RemoveIntGeoObject(object);
}

DPKHandle DPKExtRigidSet::GetRef(int index) const { return index >= 0 && index < GetRefCount() ? members_[index] : 0; }

void DPKExtRigidSet::MoveBy(double dx, double dy) {
    for (const DPKHandle handle : members_) context_.GetGeoObject(handle)->MoveBy(dx, dy);
}

void DPKExtRigidSet::RotateAbout(double x, double y, double angle) {
    for (const DPKHandle handle : members_) context_.GetGeoObject(handle)->RotateAbout(x, y, angle);
}

bool DPKExtRigidSet::HasMember(DPKHandle handle) const {
    return std::find(members_.begin(), members_.end(), handle) != members_.end();
}

void DPKExtRigidSet::AddMember(DPKExtGeoObject& object) {
    members_.push_back(object.GetHandle());
    object.JoinRigidSet(*this);
}

bool DPKExtRigidSet::RemoveMember(DPKExtGeoObject& object) {
    const auto found = std::find(members_.rbegin(), members_.rend(), object.GetHandle());
    if (found == members_.rend()) return false;
    // A reverse iterator's base is one place behind its element, so it is advanced by one first to
    // erase the element found.
    members_.erase(std::next(found).base());
    object.LeaveRigidSet(*this);
    return true;
}

bool DPKExtRigidSet::Contains(const DPKExtRigidSet& set) const {
    // Climbs from the given set through the sets that hold it, rather than searching down from
    // this one. A set counts as containing itself. The climb ends only if no set is nested in
    // itself.
    std::vector<const DPKExtGeoObject*> climbing{&set};
    while (!climbing.empty()) {
        const DPKExtGeoObject* object = climbing.back();
        climbing.pop_back();
        if (object == this) return true;
        climbing.insert(climbing.end(), object->GetRigidSets().begin(), object->GetRigidSets().end());
    }
    return false;
}

std::vector<DPKExtGeoObject*> DPKExtRigidSet::CollectMembers() const {
    std::vector<DPKExtGeoObject*> members;
    // Nested sets are opened and not listed themselves. An object that belongs to two of them is
    // listed twice, which hold copes with.
    std::vector<const DPKExtRigidSet*> open{this};
    while (!open.empty()) {
        const DPKExtRigidSet* set = open.back();
        open.pop_back();
        for (const DPKHandle handle : set->members_) {
            DPKExtGeoObject* member = context_.GetGeoObject(handle);
            if (member->GetKind() == DPK_RIGID_SET)
                open.push_back(static_cast<DPKExtRigidSet*>(member));
            else
                members.push_back(member);
        }
    }
    return members;
}

DPKCluster* DPKExtRigidSet::BuildCluster(DPKClusterTree& tree) {
    cluster_ = tree.NewCluster(DPKClusterRigidSet);
    for (DPKIntGeoObject* object : frame()) {
        cluster_->AddMember(object);
        // The frame is marked as held before any member is, because tie measures from it.
        object->SetStateFlags(1);
    }
    for (DPKExtGeoObject* member : CollectMembers()) {
        for (int i = 0; i < member->GetIntObjectCount(); ++i) hold(*member, i);
        // Sizes such as radii are frozen too; otherwise a member could change its shape within the
        // rigid body.
        for (DPKIntVariable* size : member->GetSizeVariables()) {
            size->SetCurrentActive(1);
            size->SetStateFlags(1);
        }
    }
    cluster_->Solve();
    return cluster_;
}

// A merged point is held where this member has it: whatever it was merged with comes here.
void DPKExtRigidSet::hold(DPKExtGeoObject& member, int index) {
    DPKIntGeoObject* object = member.GetIntObject(index, true);
    // This test has to come before the flag test. An object met a second time, through a merge or
    // a nested set, also has its flag set, and would be tied to the frame although this cluster
    // holds it.
    if (cluster_->HasMember(object)) return;
    if (object->StateFlags()) return tie(member, index);
    // The place comes from the member's own parameters, and is set before the object is marked and
    // joins the cluster.
    object->SetValues(member.GetIntPlace(index));
    object->SetStateFlags(1);
    cluster_->AddMember(object);
}

// What another set holds is tied to this set's frame, where the member's own parameters put it.
void DPKExtRigidSet::tie(const DPKExtGeoObject& member, int index) {
    DPKIntGeoObject* object = member.GetIntObject(index, true);
    const DPKValues place = member.GetIntPlace(index);
    const auto distanceOf = [](const Geo2DPoint& point, const Geo2DLine& line) {
        return Geo2DPointLineDistance(&point, &line);
    };
    if (object->GetKind() == DPKIntKindPoint) {
        auto* point = static_cast<DPKIntPoint*>(object);
        // Two distances fix a point: with the frame at (3, 2), the point (5, 6) lies 2 from the
        // line x = 3 and 4 from the line y = 2.
        for (DPKIntLine* axis : {frameLineY_.get(), frameLineX_.get()})
            context_.AddAuxIntConstraint(
                std::make_unique<DPKIntPointLineDistance>(point, axis, distanceOf(place.point, axis->Place())));
    } else {
        auto* line = static_cast<DPKIntLine*>(object);
        // A line needs its angle to the frame's first line and its distance from the frame point;
        // the angle alone would let it slide sideways.
        context_.AddAuxIntConstraint(std::make_unique<DPKIntLinesAngle>(
            line, frameLineX_.get(), Geo2DDirectionsAngle(&place.line, &frameLineX_->Place())));
        context_.AddAuxIntConstraint(std::make_unique<DPKIntPointLineDistance>(
            framePoint_.get(), line, distanceOf(framePoint_->Place(), place.line)));
    }
}

void DPKExtRigidSet::ForgetCluster() {
    // Reads the cluster's objects, so the cluster must still exist; without one there is nothing
    // to clear. Flags left set would make the next BuildCluster take this set's objects for ones
    // held elsewhere, and tie them.
    if (cluster_)
        for (DPKIntGeoObject* object : cluster_->GeoObjects()) object->SetStateFlags(0);
    cluster_ = nullptr;
}

bool DPKExtRigidSet::CheckRigidity(double linearTolerance, double angularTolerance) const {
    std::vector<const DPKExtGeoObject*> members;
    // Direct members only: a nested set is passed on as one object, not opened as in
    // CollectMembers.
    for (const DPKHandle handle : members_) members.push_back(context_.GetGeoObject(handle));
    return DPKMovedRigidly(members, linearTolerance, angularTolerance);
}
