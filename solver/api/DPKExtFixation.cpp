/*
 * Fixes an object without an equation: Translate makes it a member of the default rigid set,
 * together with the ends if it is a segment, and ReleaseInternal takes them out again. fixed_
 * remembers whether the object joined, so a refused fixation removes nothing. IsSatisfied doesn't
 * ask the set but compares the parameters with the saved ones.
 */
#include "solver/api/DPKExtFixation.h"

#include "solver/api/DPKExtGeoObject.h"
#include "solver/api/DPKExtRigidSet.h"

#include <cmath>

int DPKExtFixation::Translate() {
    const int refused = context_.AddRigidSetMember(context_.DefaultRigidSet(), GetRef(0));
    fixed_ = !refused;
    if (fixed_)
        for (const DPKHandle end : ends()) context_.AddRigidSetMember(context_.DefaultRigidSet(), end);
    return refused;
}

void DPKExtFixation::ReleaseInternal() {
    if (!fixed_) return;
    context_.RemoveRigidSetMember(context_.DefaultRigidSet(), GetRef(0));
    for (const DPKHandle end : ends()) context_.RemoveRigidSetMember(context_.DefaultRigidSet(), end);
}

// A segment lies where its ends do.
std::vector<DPKHandle> DPKExtFixation::ends() const {
    const DPKExtGeoObject* object = Argument(0);
    if (!object || object->GetKind() != DPK_SEGMENT) return {};
    return {object->GetRef(0), object->GetRef(1)};
}

bool DPKExtFixation::IsSatisfied(double linearTolerance, double angularTolerance) {
    const DPKExtGeoObject* object = Argument(0);
    if (!object) return false;
    const int params = object->GetParamCount();
    if (params == 0) return true;

    const auto moved = [object](int index) { return object->GetParam(index) - object->GetSavedParam(index); };
    const double dx = moved(0), dy = moved(1);
    double ux, uy;
    if (object->GetDirection(ux, uy)) {
        const double sx = object->GetSavedParam(2), sy = object->GetSavedParam(3);
        // Cross and dot product give the signed turn from the saved direction without a jump at
        // 180 degrees: from 179 to -179 degrees is a turn of 2.
        if (std::abs(std::atan2(sx * uy - sy * ux, sx * ux + sy * uy)) > angularTolerance) return false;
    }
    // Sliding along itself leaves a line where it is: with direction (1, 0), a shift of (5, 0.1)
    // counts as 0.1.
    if (object->GetKind() == DPK_LINE) return std::abs(dy * ux - dx * uy) <= linearTolerance;
    // An ellipse's radii come after its direction. Points and curves have no parameters from 4 on,
    // so the loop does nothing for them.
    const int firstRadius = object->GetKind() == DPK_CIRCLE ? 2 : 4;
    for (int i = firstRadius; i < params; ++i)
        if (std::abs(moved(i)) > linearTolerance) return false;
    return std::hypot(dx, dy) <= linearTolerance;
}
