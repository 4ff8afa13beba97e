#pragma once

#include "solver/api/DPKExtConstraint.h"
#include "solver/api/DPKExtRigidSet.h"

#include <type_traits>

// Only the objects of the class are touched: a large drawing doesn't fit into the processor's cache. For the same
// reason each is asked for some steps before its turn.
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
    constexpr DPKHandle ahead = 12;
    constexpr int lineSize = 64, lines = 4;
    for (DPKHandle handle = 1; handle < categories_.size(); ++handle) {
        if (handle + ahead < categories_.size() && isWanted(categories_[handle + ahead]))
            for (int i = 0; i < lines; ++i)
                __builtin_prefetch(reinterpret_cast<const char*>(objects_.Get(handle + ahead)) + i * lineSize);
        if (isWanted(categories_[handle])) visit(static_cast<Object&>(*objects_.Get(handle)));
    }
}
