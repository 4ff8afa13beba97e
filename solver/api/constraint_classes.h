#pragma once
// Which class realises a constraint: by its kind and the kinds of the objects it refers to.

#include "solver/api/DPKExtConstraint.h"

#include <memory>
#include <span>

// Sets of geometry kinds.
namespace DPKKinds {
constexpr uint32_t Of(int32_t kind) { return uint32_t{1} << kind; }
inline constexpr uint32_t Point = Of(DPK_POINT);
inline constexpr uint32_t Line = Of(DPK_LINE);
inline constexpr uint32_t Circle = Of(DPK_CIRCLE);
inline constexpr uint32_t Ellipse = Of(DPK_ELLIPSE);
inline constexpr uint32_t Curve = Of(DPK_CURVE);
inline constexpr uint32_t Segment = Of(DPK_SEGMENT);
inline constexpr uint32_t Straight = Line | Segment;
inline constexpr uint32_t Any = ~uint32_t{0}; // the class itself refuses what doesn't fit
} // namespace DPKKinds

struct DPKConstraintClass {
    int32_t kind;
    // Kinds of the first objects; 0 where the constraint has no such object. The first two may come in either order,
    // the class always gets them as they were given.
    uint32_t first;
    uint32_t second;
    uint32_t third;
    std::unique_ptr<DPKExtConstraint> (*create)(DPKExtContext& context, const DPKObjectData& data);
};

// The first class that fits is taken.
std::span<const DPKConstraintClass> DPKConstraintClasses();
