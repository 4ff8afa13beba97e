#include "solver/api/DPKExtGeoObject.h"

#include "solver/api/DPKExtConstraint.h"
#include "solver/api/DPKExtRigidSet.h"
#include "solver/core/DPKIntGeoObject.h"

#include <algorithm>

namespace {

// Takes one of several equal items out; true when there was one.
template <typename T>
void RemoveOne(std::vector<T*>& items, T* item) {
    // The youngest first: objects are mostly taken apart in the reverse order of their making.
    const auto found = std::find(items.rbegin(), items.rend(), item);
    if (found != items.rend()) items.erase(std::next(found).base());
}

} // namespace

bool DPKExtGeoObject::GetDirection(double& dx, double& dy) const {
    dx = 1;
    dy = 0;
    return false;
}

void DPKExtGeoObject::GetMotion(Geo2DMotion& motion) { motion = {}; }

void DPKExtGeoObject::DetachConstraint(DPKExtConstraint& constraint) { RemoveOne(constraints_, &constraint); }

DPKConstraintModel& DPKExtGeoObject::GetConstraintModel(int index) const { return *constraints_[index]; }

void DPKExtGeoObject::DetachDependent(DPKExtGeoObject& object) { RemoveOne(dependents_, &object); }

void DPKExtGeoObject::LeaveRigidSet(DPKExtRigidSet& set) { RemoveOne(rigidSets_, &set); }

void DPKExtGeoObject::CollectOutermostRigidSets(std::vector<DPKExtRigidSet*>& sets) {
    std::vector<DPKExtGeoObject*> climbing{this};
    while (!climbing.empty()) {
        DPKExtGeoObject* object = climbing.back();
        climbing.pop_back();
        for (DPKExtRigidSet* set : object->rigidSets_) {
            if (!set->GetRigidSets().empty())
                climbing.push_back(set);
            else if (std::find(sets.begin(), sets.end(), set) == sets.end())
                sets.push_back(set);
        }
    }
}

void DPKExtGeoObject::PlaceIntObjects() {
    for (int i = 0; i < GetIntObjectCount(); ++i) {
        DPKIntGeoObject* object = GetIntObject(i, true);
        object->SetValues(GetIntPlace(i));
        object->NotifyChanged();
    }
}
