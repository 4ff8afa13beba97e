// Edits between solves: dragging objects and changing single values.

#include "solver/api/DPKExtConstraint.h"
#include "solver/api/DPKExtContext.h"
#include "solver/api/DPKExtGeoObject.h"
#include "solver/core/DPKCluster.h"

#include <algorithm>
#include <cmath>

int DPKExtContext::ModifyParam(DPKHandle handle, uint32_t index, double value) {
    DPKExtObject* object = GetObject(handle);
    if (!object) return DPK_INVALID_HANDLE;
    if (!std::isfinite(value)) return DPK_REFUSED;
    const int refused = object->SetParam(static_cast<int>(index), value);
    if (object->IsGeometry()) noteEdited(static_cast<DPKExtGeoObject&>(*object));
    if (!refused) SetPending(DPKPending::Values);
    return refused;
}

int DPKExtContext::ObjectModified(DPKHandle handle) {
    DPKExtObject* object = GetObject(handle);
    if (!object) return DPK_INVALID_HANDLE;
    if (object->GetKind() == DPK_CURVE) noteEdited(static_cast<DPKExtGeoObject&>(*object));
    SetPending(DPKPending::Values);
    return DPK_OK;
}

void DPKExtContext::noteEdited(DPKExtGeoObject& object) {
    isGeometryEdited_ = true;
    for (DPKExtConstraint* constraint : object.GetConstraints())
        if (!constraint->IsEdited()) {
            constraint->SetEdited(true);
            edited_.push_back(constraint);
        }
}

int DPKExtContext::MoveObjects(std::span<const DPKHandle> handles, double dx, double dy) {
    if (Pending() || !Status() || !root_) return DPK_REFUSED;
    if (handles.empty()) return DPK_OK;
    std::vector<DPKIntGeoObject*> moved;
    for (const DPKHandle handle : handles)
        if (const DPKExtGeoObject* object = GetGeoObject(handle))
            for (int i = 0; i < object->GetIntObjectCount(); ++i) moved.push_back(object->GetIntObject(i, true));

    ClearAborted();
    saveParams();
    if (const int result = root_->MoveObjects(moved, Geo2DMotion{dx, dy, 1, 0})) return result;
    forgetChanges();
    place();
    writeBack();
    return DPK_OK;
}
