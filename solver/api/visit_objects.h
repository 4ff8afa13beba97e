#pragma once

#include "solver/api/DPKExtConstraint.h"
#include "solver/api/DPKExtRigidSet.h"

#include <type_traits>

// Only the objects of the class are touched: a large drawing doesn't fit into the processor's cache. For the same
// reason each is asked for some steps before its turn.
template <typename Object, typename Visit>
void DPKExtContext::forEachObject(Visit visit) const {
    const auto isWanted = [this](DPKHandle handle) {
        const int32_t kind = records_[handle].kind;
        if constexpr (std::is_same_v<Object, DPKExtObject>)
            return kind != 0;
        else if constexpr (std::is_same_v<Object, DPKExtConstraint>)
            return kind > DPK_ANY_CONSTRAINT;
        else if constexpr (std::is_same_v<Object, DPKExtRigidSet>)
            return kind == DPK_RIGID_SET;
        else
            return kind >= DPK_POINT && kind <= DPK_POLYLINE;
    };
    static_assert(std::is_same_v<Object, DPKExtObject> || std::is_same_v<Object, DPKExtConstraint> ||
                  std::is_same_v<Object, DPKExtRigidSet> || std::is_same_v<Object, DPKExtGeoObject>);
    constexpr DPKHandle ahead = 12;
    constexpr int lineSize = 64, lines = 6;
    if (std::is_same_v<Object, DPKExtRigidSet> && counts_[DPK_RIGID_SET] == 0) return;
    for (DPKHandle handle = 1; handle < records_.size(); ++handle) {
        if (handle + ahead < records_.size() && isWanted(handle + ahead)) {
            const char* next = reinterpret_cast<const char*>(objects_.Get(handle + ahead));
            for (int i = 0; i < lines; ++i) __builtin_prefetch(next + i * lineSize);
        }
        if (isWanted(handle)) visit(static_cast<Object&>(*objects_.Get(handle)));
    }
}
