#pragma once

#include "solver/api/DPKExtConstraint.h"
#include "solver/api/DPKExtRigidSet.h"

#include <type_traits>

template <typename Object, typename Visit>
void DPKExtContext::forEachObject(Visit visit) const {
    for (DPKHandle handle = 1; handle < objects_.End(); ++handle) {
        DPKExtObject* object = objects_.Get(handle);
        if (!object) continue;
        if constexpr (std::is_same_v<Object, DPKExtObject>)
            visit(*object);
        else if constexpr (std::is_same_v<Object, DPKExtGeoObject>)
            object->IsGeometry() ? visit(static_cast<Object&>(*object)) : void();
        else if constexpr (std::is_same_v<Object, DPKExtConstraint>)
            object->IsConstraint() ? visit(static_cast<Object&>(*object)) : void();
        else if constexpr (std::is_same_v<Object, DPKExtRigidSet>)
            object->GetKind() == DPK_RIGID_SET ? visit(static_cast<Object&>(*object)) : void();
    }
}
