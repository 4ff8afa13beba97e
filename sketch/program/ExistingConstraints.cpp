#include "sketch/program/ExistingConstraints.h"

#include <algorithm>

static std::vector<TopoDS_Shape> GetObjects(const TDF_Label& constraint) {
    std::vector<TopoDS_Shape> objects;
    for (const TDF_Label& copy : CollectChildLabels(constraint)) objects.push_back(GetLabelShape(copy));
    return objects;
}

ExistingConstraints::ExistingConstraints(const CDPKTestDoc& sketch, const CDPKTestConstrProp& type,
                                         const TDF_Label& edited)
    : type_(type) {
    const auto isFixed = [&](const TDF_Label& point) { return IsFixed(sketch.GetSketchLabel(), point); };
    for (const TDF_Label& label : CollectChildLabels(sketch.GetSketchLabel())) {
        const Handle(TDataXtd_Constraint) constraint = GetLabelConstraint(label);
        if (!constraint.IsNull() && constraint->GetType() == type.code) {
            objects_.insert(KeyOf(GetObjects(label)));
        } else if (type.code == TDataXtd_FIX && IsSplineEdge(GetLabelShape(label), sketch.GetSketchFace()) &&
                   std::ranges::all_of(CollectChildLabels(label), isFixed)) {
            objects_.insert(KeyOf({GetLabelShape(label)})); // by its points
        }
    }
    if (!edited.IsNull() && GetLabelConstraint(edited)->GetType() == type.code)
        objects_.erase(KeyOf(GetObjects(edited)));
}

// The sign of a value depends on the order. Otherwise the first two may change places, and of four the last two, and
// both pairs. A third one has a part of its own.
ExistingConstraints::Key ExistingConstraints::KeyOf(const std::vector<TopoDS_Shape>& objects) const {
    Key key;
    for (const TopoDS_Shape& object : objects) key.push_back(object.TShape().get());
    if (type_.hasValue || key.size() < 2) return key;
    std::sort(key.begin(), key.begin() + 2);
    if (key.size() < 4) return key;
    std::sort(key.begin() + 2, key.end());
    if (key[2] < key[0]) std::swap_ranges(key.begin(), key.begin() + 2, key.begin() + 2);
    return key;
}
