/*
 * Keeps the handle table and a parallel vector of records in step, so that counting and searching
 * read only kinds and states and never touch an object. Add and Set both end in enter, which tells
 * the object its handle, fills its record and raises the counter of its kind; Remove undoes the
 * record and the counter. A record of kind 0 is a gap, which the searches pass over.
 */
#include "solver/api/DPKObjectTable.h"

#include "solver/api/DPKExtGeoObject.h"

namespace {

bool IsFamily(int32_t filter) {
    return filter == DPK_ANY_OBJECT || filter == DPK_ANY_GEOMETRY || filter == DPK_ANY_CONSTRAINT;
}

bool PassesFilter(int32_t kind, int32_t filter) {
    switch (filter) {
    case DPK_ANY_OBJECT:
        return true;
    case DPK_ANY_GEOMETRY:
        return DPKIsGeometryKind(kind);
    case DPK_ANY_CONSTRAINT:
        return DPKIsConstraintKind(kind);
    default:
        return kind == filter;
    }
}

} // namespace

void DPKObjectTable::Set(DPKHandle handle, DPKExtObject& object) {
    objects_.Set(handle, &object);
    enter(handle, object);
}

void DPKObjectTable::enter(DPKHandle handle, DPKExtObject& object) {
    object.SetHandle(handle);
    // Handles that are skipped get records of kind 0: entering 7 into a fresh table makes eight
    // records, and 1 to 6 stay gaps.
    if (handle >= records_.size()) records_.resize(handle + std::size_t{1});
    records_[handle].kind = object.GetKind();
    ++counts_[counterOf(object.GetKind())];
}

void DPKObjectTable::Remove(DPKHandle handle) {
    // The kind comes from the record, so the counter has to go down before the record is cleared.
    --counts_[counterOf(KindOf(handle))];
    records_[handle] = {};
    objects_.Remove(handle);
}

DPKExtGeoObject* DPKObjectTable::GetGeometry(DPKHandle handle) const {
    return DPKIsGeometryKind(KindOf(handle)) ? static_cast<DPKExtGeoObject*>(Get(handle)) : nullptr;
}

bool DPKObjectTable::matches(DPKHandle handle, int32_t filter, uint32_t mask) const {
    const int32_t kind = KindOf(handle);
    return kind != 0 && PassesFilter(kind, filter) && (records_[handle].state & mask) == mask;
}

int DPKObjectTable::Count(int32_t filter, uint32_t mask) const {
    int count = 0;
    for (DPKHandle handle = 1; handle < End(); ++handle) count += matches(handle, filter, mask);
    return count;
}

DPKHandle DPKObjectTable::First(int32_t filter, uint32_t mask) const {
    // The counter spares a scan for a single kind that has no objects. Families have no counter of
    // their own, so they are always searched.
    return !IsFamily(filter) && CountOfKind(filter) == 0 ? 0 : findFrom(1, filter, mask);
}

DPKHandle DPKObjectTable::Next(int32_t filter, uint32_t mask, DPKHandle previous) const {
    // The walk ends with 0 once the previous object is gone or has lost a bit of the mask.
    return matches(previous, filter, mask) ? findFrom(previous + 1, filter, mask) : 0;
}

DPKHandle DPKObjectTable::findFrom(DPKHandle handle, int32_t filter, uint32_t mask) const {
    for (; handle < End(); ++handle)
        if (matches(handle, filter, mask)) return handle;
    return 0;
}
