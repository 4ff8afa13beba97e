#pragma once
// The constraints of one kind that a sketch has. A second one on the same objects says nothing new.

#include "sketch/app/CDPKTestDoc.h"

#include <set>

class ExistingConstraints {
public:
    // The edited one may keep its objects, even where an older sketch has it twice.
    ExistingConstraints(const CDPKTestDoc& sketch, const CDPKTestConstrProp& type, const TDF_Label& edited = {});
    bool Tie(const std::vector<TopoDS_Shape>& objects) const { return objects_.contains(KeyOf(objects)); }

private:
    using Key = std::vector<const void*>;
    Key KeyOf(const std::vector<TopoDS_Shape>& objects) const;

    const CDPKTestConstrProp& type_;
    std::set<Key> objects_;
};
