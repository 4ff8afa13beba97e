// The external objects of a context by handle.
//
// A large drawing doesn't fit into the processor's cache. So what is asked of all objects lies in records side by side,
// and a visit to the objects of one family touches no others.
#pragma once

#include "solver/api/DPKPublicAPI.h"
#include "solver/api/DPKSlotTable.h"

#include <array>
#include <type_traits>
#include <vector>

class DPKExtConstraint;
class DPKExtGeoObject;
class DPKExtObject;
class DPKExtRigidSet;

inline bool DPKIsGeometryKind(int32_t kind) { return kind >= DPK_POINT && kind <= DPK_POLYLINE; }
inline bool DPKIsConstraintKind(int32_t kind) { return kind > DPK_ANY_CONSTRAINT && kind <= DPK_CURVE_DEPENDENCY; }

class DPKObjectTable {
public:
    struct Record {
        int32_t kind = 0;
        uint32_t state = 0;
        uint32_t number = 0;       // counts objects as they came
        uint32_t surplusState = 0; // of a constraint that follows from others, or from which others do
        bool isMoved = false;      // geometry that the next write-back reports as changed, whatever it finds
        bool joinsPoints = false;  // a constraint that makes points one
    };

    // Enters the object under the lowest free handle, which it learns.
    void Add(DPKExtObject& object) { enter(objects_.Add(&object), object); }
    // The same under a free handle of the caller's choice.
    void Set(DPKHandle handle, DPKExtObject& object);
    void Remove(DPKHandle handle);

    DPKExtObject* Get(DPKHandle handle) const { return objects_.Get(handle); }
    DPKExtGeoObject* GetGeometry(DPKHandle handle) const; // null for constraints, too
    int32_t KindOf(DPKHandle handle) const { return handle < records_.size() ? records_[handle].kind : 0; }
    Record& RecordOf(DPKHandle handle) { return records_[handle]; }
    const Record& RecordOf(DPKHandle handle) const { return records_[handle]; }
    // One more than the highest handle that was ever given.
    DPKHandle End() const { return static_cast<DPKHandle>(records_.size()); }
    int CountOfKind(int32_t kind) const { return counts_[counterOf(kind)]; }

    // An object matches when it is of the kind, or of the family that the filter stands for, and its state holds every
    // bit of the mask.
    int Count(int32_t filter, uint32_t mask) const;
    DPKHandle First(int32_t filter, uint32_t mask) const;
    DPKHandle Next(int32_t filter, uint32_t mask, DPKHandle previous) const;

    // Visits all objects, geometry, constraints or rigid sets in the order of their handles. The class has to be known.
    template <typename Object, typename Visit>
    void ForEach(Visit visit) const;

private:
    void enter(DPKHandle handle, DPKExtObject& object);
    bool matches(DPKHandle handle, int32_t filter, uint32_t mask) const;
    DPKHandle findFrom(DPKHandle handle, int32_t filter, uint32_t mask) const;
    // For no kind, a counter that is never used.
    static std::size_t counterOf(int32_t kind) {
        if (DPKIsGeometryKind(kind)) return static_cast<std::size_t>(kind);
        return DPKIsConstraintKind(kind) ? static_cast<std::size_t>(DPK_POLYLINE + kind - DPK_ANY_CONSTRAINT) : 0;
    }

    DPKSlotTable<DPKExtObject> objects_;
    std::vector<Record> records_{1};
    std::array<int, 48> counts_{}; // by kind
};

// Each object is asked for some steps before its turn, so that the processor has fetched it by then.
template <typename Object, typename Visit>
void DPKObjectTable::ForEach(Visit visit) const {
    const auto isWanted = [this](DPKHandle handle) {
        const int32_t kind = records_[handle].kind;
        if constexpr (std::is_same_v<Object, DPKExtObject>)
            return kind != 0;
        else if constexpr (std::is_same_v<Object, DPKExtConstraint>)
            return kind > DPK_ANY_CONSTRAINT;
        else if constexpr (std::is_same_v<Object, DPKExtRigidSet>)
            return kind == DPK_RIGID_SET;
        else
            return DPKIsGeometryKind(kind);
    };
    static_assert(std::is_same_v<Object, DPKExtObject> || std::is_same_v<Object, DPKExtConstraint> ||
                  std::is_same_v<Object, DPKExtRigidSet> || std::is_same_v<Object, DPKExtGeoObject>);
    constexpr DPKHandle ahead = 12;
    constexpr int lineSize = 64, lines = 6;
    if (std::is_same_v<Object, DPKExtRigidSet> && CountOfKind(DPK_RIGID_SET) == 0) return;
    for (DPKHandle handle = 1; handle < records_.size(); ++handle) {
        if (handle + ahead < records_.size() && isWanted(handle + ahead)) {
            const char* next = reinterpret_cast<const char*>(objects_.Get(handle + ahead));
            for (int i = 0; i < lines; ++i) __builtin_prefetch(next + i * lineSize);
        }
        if (isWanted(handle)) visit(static_cast<Object&>(*objects_.Get(handle)));
    }
}
