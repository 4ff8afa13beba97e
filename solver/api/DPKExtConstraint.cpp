/*
 * Carries what constraints have in common: the handles of their arguments, the parts of their
 * internal model and their relation to rigid sets. Parts noted with Enter go into the model in
 * that order through RegisterOwned and come out in reverse through ReleaseInternal. ForgetParts
 * then clears the way for another model. Arguments are looked up in the context by handle on each
 * use.
 */
#include "solver/api/DPKExtConstraint.h"

#include "solver/api/DPKExtPoint.h"
#include "solver/api/DPKExtRigidSet.h"
#include "solver/api/DPKExtSegment.h"
#include "solver/core/DPKIntIncidencePointPoint.h"

#include <algorithm>
#include <cmath>

namespace {

// The application can tell objects it never set data for.
void* const NoUserData = reinterpret_cast<void*>(-1);

} // namespace

DPKExtConstraint::DPKExtConstraint(DPKExtContext& context, const DPKObjectData& data)
    : DPKExtObject(context, data.kind, NoUserData) {
    references_.assign(data.references.begin(), data.references.end());
}

DPKExtConstraint::~DPKExtConstraint() = default;

void DPKExtConstraint::ReleaseInternal() {
    // Backwards, because later parts speak of earlier ones. The unsigned i is tested before it is
    // lowered, so an empty list ends the loop at once.
    for (uint32_t i = parts_.size(); i-- > 0;) {
        context_.RemoveIntObject(parts_[i]);
        parts_[i]->Unlink();
    }
}

bool DPKExtConstraint::AreIncidencesSurplus() const {
    // Also true when there are no incidences.
    return std::all_of(incidences_.begin(), incidences_.end(), [](const auto* i) { return i->IsSurplus(); });
}

void DPKExtConstraint::LeaveToRigidSet(bool left) {
    leftToRigidSet_ = left;
    // This list also has constraints that are shared and so aren't among the parts; own ones get
    // the same flag twice, which changes nothing.
    for (DPKIntGenericConstraint* constraint : intConstraints_) constraint->SetStateFlags(left);
    for (DPKIntObject* part : parts_) part->SetStateFlags(left);
    if (left)
        for (DPKIntIncidencePointPoint* incidence : incidences_) incidence->Suspend();
}

bool DPKExtConstraint::IsInRigidSet(const DPKExtRigidSet& set) const {
    return std::all_of(references_.begin(), references_.end(), [&](DPKHandle handle) {
        const DPKExtGeoObject* object = context_.GetGeoObject(handle);
        if (!object) return false;
        const std::vector<DPKExtRigidSet*> sets = object->CollectOutermostRigidSets();
        return std::find(sets.begin(), sets.end(), &set) != sets.end();
    });
}

DPKExtRigidSet* DPKExtConstraint::GetCommonRigidSet() const {
    const DPKExtGeoObject* first = references_.empty() ? nullptr : context_.GetGeoObject(references_[0]);
    // Without references IsInRigidSet would hold for any set, so that case has to end here.
    if (!first) return nullptr;
    const std::vector<DPKExtRigidSet*> sets = first->CollectOutermostRigidSets();
    // A common set must be among those of the first object, so no others need to be tried.
    const auto common = std::find_if(sets.begin(), sets.end(), [this](auto* set) { return IsInRigidSet(*set); });
    return common == sets.end() ? nullptr : *common;
}

DPKExtGeoObject* DPKExtConstraint::Argument(int index) const { return context_.GetGeoObject(GetRef(index)); }

DPKExtGeoObject* DPKExtConstraint::ArgumentOfKind(int32_t kind) const {
    const auto found = std::find_if(references_.begin(), references_.end(),
                                    [&](DPKHandle handle) { return context_.GetObjectKind(handle) == kind; });
    return found == references_.end() ? nullptr : context_.GetGeoObject(*found);
}

// One without length has no direction that anything could be said of.
bool DPKExtConstraint::DoSegmentsHold() const {
    bool isAny = false;
    for (const DPKHandle handle : references_) {
        if (context_.GetObjectKind(handle) != DPK_SEGMENT) continue;
        isAny = true;
        const auto& segment = static_cast<const DPKExtSegment&>(*context_.GetObject(handle));
        const DPKExtPoint &start = segment.GetEndPoint(0), &end = segment.GetEndPoint(1);
        if (std::hypot(end.GetX() - start.GetX(), end.GetY() - start.GetY()) <= context_.LinearTolerance())
            return false;
    }
    // Constraints without a segment pass without a look at their internal constraints.
    return !isAny || std::all_of(intConstraints_.begin(), intConstraints_.end(),
                                 [](const DPKIntGenericConstraint* constraint) { return constraint->HoldsAsDrawn(); });
}

int DPKExtConstraint::RegisterOwned() {
    // Set before the parts go in, so it stays true even when one is refused.
    translated_ = true;
    for (DPKIntObject* part : parts_)
        if (const int refused = context_.AddIntObject(part)) return refused;
    return DPKDone;
}

void DPKExtConstraint::ForgetParts() {
    // Empties the lists only; the objects belong to the derived class.
    intConstraints_.clear();
    parts_.clear();
}

// Constraints go before what they speak of.
DPKExtCompoundConstraint::~DPKExtCompoundConstraint() {
    while (!own_.empty()) own_.pop_back();
}

void DPKExtCompoundConstraint::ForgetParts() {
    // First the lists, so that they never point to parts already destroyed.
    DPKExtConstraint::ForgetParts();
    while (!own_.empty()) own_.pop_back();
}
