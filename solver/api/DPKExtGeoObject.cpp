/*
 * Gives geometry its defaults and answers which rigid sets hold it. Membership is searched in two
 * directions: IsInRigidSet goes down to the dependents, CollectOutermostRigidSets climbs through
 * the sets that hold other sets. PlaceIntObjects carries changed parameters over to the internal
 * objects.
 */
#include "solver/api/DPKExtGeoObject.h"

#include "solver/api/DPKExtConstraint.h"
#include "solver/api/DPKExtRigidSet.h"
#include "solver/core/DPKIntPoint.h"

#include <algorithm>

bool DPKExtGeoObject::GetDirection(double& dx, double& dy) const {
    dx = 1;
    dy = 0;
    return false;
}

void DPKExtGeoObject::GetMotion(Geo2DMotion& motion) { motion = {}; }
void DPKExtGeoObject::SetMoved() { context_.Objects().RecordOf(GetHandle()).isMoved = true; }

DPKConstraintModel& DPKExtGeoObject::GetConstraintModel(int index) const { return *constraints_[index]; }

bool DPKExtGeoObject::IsInRigidSet() const {
    const DPKIntPoint* point = GetIntPoint();
    return !rigidSets_.empty() || (point && point->Representative()->StateFlags()) ||
           std::ranges::any_of(dependents_, [](const DPKExtGeoObject* object) { return object->IsInRigidSet(); });
}

std::vector<DPKExtRigidSet*> DPKExtGeoObject::CollectOutermostRigidSets() const {
    std::vector<DPKExtRigidSet*> sets;
    if (rigidSets_.empty()) return sets;
    // Sets are geometry too and can lie in sets, so the climb goes on until one has no holder. An
    // object in A and B, both in C, gives C once. Sets must not hold each other in a circle, or
    // the climb would never end.
    std::vector<const DPKExtGeoObject*> climbing{this};
    while (!climbing.empty()) {
        const DPKExtGeoObject* object = climbing.back();
        climbing.pop_back();
        for (DPKExtRigidSet* set : object->rigidSets_) {
            if (!set->GetRigidSets().empty())
                climbing.push_back(set);
            else if (std::find(sets.begin(), sets.end(), set) == sets.end())
                sets.push_back(set);
        }
    }
    return sets;
}

void DPKExtGeoObject::PlaceIntObjects() {
    for (int i = 0; i < GetIntObjectCount(); ++i) {
        // Resolved, so that a merged point is moved through its representative. The values are set
        // before the notice goes out.
        DPKIntGeoObject* object = GetIntObject(i, true);
        object->SetValues(GetIntPlace(i));
        object->NotifyChanged();
    }
}
