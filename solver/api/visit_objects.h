#pragma once

#include "solver/api/DPKExtConstraint.h"
#include "solver/api/DPKExtRigidSet.h"

#include <type_traits>

// Only the objects of the class are touched: a large drawing doesn't fit into the processor's cache.
template <typename Object, typename Visit>
void DPKExtContext::forEachObject(Visit visit) const {
    const auto isWanted = [](Category category) {
        if constexpr (std::is_same_v<Object, DPKExtConstraint>)
            return category == Category::Constraint;
        else if constexpr (std::is_same_v<Object, DPKExtRigidSet>)
            return category == Category::RigidSet;
        else
            return category == Category::RigidSet || category == Category::Geometry;
    };
    static_assert(std::is_same_v<Object, DPKExtConstraint> || std::is_same_v<Object, DPKExtRigidSet> ||
                  std::is_same_v<Object, DPKExtGeoObject>);
    for (DPKHandle handle = 1; handle < categories_.size(); ++handle)
        if (isWanted(categories_[handle])) visit(static_cast<Object&>(*objects_.Get(handle)));
}
