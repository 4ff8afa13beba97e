// The twenty kinds of constraints, by handles and by shapes.

#include "sketch/adapter/OCDPKSolver.h"

#include <algorithm>
#include <array>
#include <tuple>

// Passes the solver's answer on and notes a zero as Refused. Any other handle leaves status_
// alone, so a Refused from an earlier call outlives a later success until something else sets it.
DPKHandle OCDPKSolver::Created(DPKHandle object) {
    if (!object) status_ = AdapterStatus::Refused;
    return object;
}

// Adds the shapes from left to right; one that the solver can't take ends it.
template <class Create, class... Shapes>
DPKHandle OCDPKSolver::CreateByShapes(const Create& create, const Shapes&... shapes) {
    // One slot for each shape, all zero at first. The length follows from the call, so a lambda
    // with another number of parameters doesn't compile.
    std::array<DPKHandle, sizeof...(Shapes)> handles{};
    // Each operand of the fold below reads and raises this. That is well defined because &&
    // finishes its left side before it starts the right one.
    std::size_t added = 0;
    // An assignment yields the stored handle, so a zero counts as false and stops the fold. With
    // three shapes of which the second isn't taken, handles ends as {first, 0, 0}, AddShape isn't
    // called for the third, and complete is false.
    const bool complete = ((handles[added++] = AddShape(shapes)) && ...);
    // Without a full set the solver isn't asked, and Refused isn't noted here. Shapes added before
    // the failing one aren't taken out again.
    return complete ? std::apply(create, handles) : 0;
}

// The handle overloads share this form: context_ goes first, the arguments follow in the order
// they came, and Created looks at the result.
DPKHandle OCDPKSolver::CreateFixation(DPKHandle object) { return Created(DPKCreateFixation(context_, object)); }
DPKHandle OCDPKSolver::CreateFixation(const TopoDS_Shape& object) {
    // The parameter of the lambda is a handle, so the call picks the overload above and not this
    // one again. Going through it leaves the noting of a refusal to one place.
    return CreateByShapes([&](DPKHandle a) { return CreateFixation(a); }, object);
}
DPKHandle OCDPKSolver::CreateDistance(double value, DPKHandle first, DPKHandle second) {
    return Created(DPKCreateDistance(context_, value, first, second));
}
DPKHandle OCDPKSolver::CreateDistance(double value, const TopoDS_Shape& first, const TopoDS_Shape& second) {
    // The value is captured and stays out of the array, which holds handles alone. For a distance
    // of 10 the lambda is called with two handles and passes on 10 and both of them.
    return CreateByShapes([&](DPKHandle a, DPKHandle b) { return CreateDistance(value, a, b); }, first, second);
}
DPKHandle OCDPKSolver::CreateIncidence(DPKHandle first, DPKHandle second) {
    return Created(DPKCreateIncidence(context_, first, second));
}
DPKHandle OCDPKSolver::CreateIncidence(const TopoDS_Shape& first, const TopoDS_Shape& second) {
    return CreateByShapes([&](DPKHandle a, DPKHandle b) { return CreateIncidence(a, b); }, first, second);
}
DPKHandle OCDPKSolver::CreateAngleOX(double value, DPKHandle line) {
    return Created(DPKCreateAngleOX(context_, value, line));
}
DPKHandle OCDPKSolver::CreateAngleOX(double value, const TopoDS_Shape& line) {
    // With one shape the fold has one operand, and complete just tells whether AddShape took it.
    return CreateByShapes([&](DPKHandle a) { return CreateAngleOX(value, a); }, line);
}
DPKHandle OCDPKSolver::CreateHorizontality(DPKHandle object) {
    return Created(DPKCreateHorizontality(context_, object));
}
DPKHandle OCDPKSolver::CreateHorizontality(const TopoDS_Shape& object) {
    return CreateByShapes([&](DPKHandle a) { return CreateHorizontality(a); }, object);
}
DPKHandle OCDPKSolver::CreateVerticality(DPKHandle object) { return Created(DPKCreateVerticality(context_, object)); }
DPKHandle OCDPKSolver::CreateVerticality(const TopoDS_Shape& object) {
    return CreateByShapes([&](DPKHandle a) { return CreateVerticality(a); }, object);
}
DPKHandle OCDPKSolver::CreateAngle(double value, DPKHandle first, DPKHandle second) {
    return Created(DPKCreateAngle(context_, value, first, second));
}
DPKHandle OCDPKSolver::CreateAngle(double value, const TopoDS_Shape& first, const TopoDS_Shape& second) {
    // The handles reach the lambda in the order of the shapes, so the first shape stays the first
    // side of the angle.
    return CreateByShapes([&](DPKHandle a, DPKHandle b) { return CreateAngle(value, a, b); }, first, second);
}
DPKHandle OCDPKSolver::CreatePerpendicularity(DPKHandle first, DPKHandle second) {
    return Created(DPKCreatePerpendicularity(context_, first, second));
}
DPKHandle OCDPKSolver::CreatePerpendicularity(const TopoDS_Shape& first, const TopoDS_Shape& second) {
    return CreateByShapes([&](DPKHandle a, DPKHandle b) { return CreatePerpendicularity(a, b); }, first, second);
}
DPKHandle OCDPKSolver::CreateParallelity(DPKHandle first, DPKHandle second) {
    return Created(DPKCreateParallelity(context_, first, second));
}
DPKHandle OCDPKSolver::CreateParallelity(const TopoDS_Shape& first, const TopoDS_Shape& second) {
    return CreateByShapes([&](DPKHandle a, DPKHandle b) { return CreateParallelity(a, b); }, first, second);
}
DPKHandle OCDPKSolver::CreateTangency(DPKHandle first, DPKHandle second) {
    return Created(DPKCreateTangency(context_, first, second));
}
DPKHandle OCDPKSolver::CreateTangency(const TopoDS_Shape& first, const TopoDS_Shape& second) {
    return CreateByShapes([&](DPKHandle a, DPKHandle b) { return CreateTangency(a, b); }, first, second);
}
DPKHandle OCDPKSolver::CreateConcentric(DPKHandle first, DPKHandle second) {
    return Created(DPKCreateConcentric(context_, first, second));
}
DPKHandle OCDPKSolver::CreateConcentric(const TopoDS_Shape& first, const TopoDS_Shape& second) {
    return CreateByShapes([&](DPKHandle a, DPKHandle b) { return CreateConcentric(a, b); }, first, second);
}
DPKHandle OCDPKSolver::CreateMidPoint(DPKHandle middle, DPKHandle first, DPKHandle second) {
    // The middle has to be the solver's first reference: GetConstraintInfo counts on finding it
    // there.
    return Created(DPKCreateMidPoint(context_, middle, first, second));
}
DPKHandle OCDPKSolver::CreateMidPoint(const TopoDS_Shape& middle, const TopoDS_Shape& first,
                                      const TopoDS_Shape& second) {
    // The middle is also added first. If AddShape doesn't take it, the two others aren't added.
    return CreateByShapes([&](DPKHandle a, DPKHandle b, DPKHandle c) { return CreateMidPoint(a, b, c); }, middle, first,
                          second);
}
DPKHandle OCDPKSolver::CreateSymmetric(DPKHandle axis, DPKHandle first, DPKHandle second) {
    // The axis takes the first place, and GetConstraintInfo moves it behind the two objects as it
    // does a mid point.
    return Created(DPKCreateSymmetric(context_, axis, first, second));
}
DPKHandle OCDPKSolver::CreateSymmetric(const TopoDS_Shape& axis, const TopoDS_Shape& first,
                                       const TopoDS_Shape& second) {
    return CreateByShapes([&](DPKHandle a, DPKHandle b, DPKHandle c) { return CreateSymmetric(a, b, c); }, axis, first,
                          second);
}
DPKHandle OCDPKSolver::CreateEqualDistance(DPKHandle first, DPKHandle second, DPKHandle third, DPKHandle fourth) {
    return Created(DPKCreateEqualDistance(context_, first, second, third, fourth));
}
DPKHandle OCDPKSolver::CreateEqualDistance(const TopoDS_Shape& first, const TopoDS_Shape& second,
                                           const TopoDS_Shape& third, const TopoDS_Shape& fourth) {
    // A failure at the third shape leaves the first two in the solver, the fourth not added and no
    // constraint.
    return CreateByShapes(
        [&](DPKHandle a, DPKHandle b, DPKHandle c, DPKHandle d) { return CreateEqualDistance(a, b, c, d); }, first,
        second, third, fourth);
}
DPKHandle OCDPKSolver::CreateRadius(double value, DPKHandle circle) {
    // What kind of object the handle stands for isn't checked here; a zero from the solver is what
    // becomes Refused.
    return Created(DPKCreateRadius(context_, value, circle));
}
DPKHandle OCDPKSolver::CreateRadius(double value, const TopoDS_Shape& circle) {
    return CreateByShapes([&](DPKHandle a) { return CreateRadius(value, a); }, circle);
}
DPKHandle OCDPKSolver::CreateEqualRadius(DPKHandle first, DPKHandle second) {
    return Created(DPKCreateEqualRadius(context_, first, second));
}
DPKHandle OCDPKSolver::CreateEqualRadius(const TopoDS_Shape& first, const TopoDS_Shape& second) {
    return CreateByShapes([&](DPKHandle a, DPKHandle b) { return CreateEqualRadius(a, b); }, first, second);
}
DPKHandle OCDPKSolver::CreateMajorRadius(double value, DPKHandle ellipse) {
    // This value isn't compared with the minor radius on the way. Each of the two goes to the
    // solver by itself.
    return Created(DPKCreateMajorRadius(context_, value, ellipse));
}
DPKHandle OCDPKSolver::CreateMajorRadius(double value, const TopoDS_Shape& ellipse) {
    return CreateByShapes([&](DPKHandle a) { return CreateMajorRadius(value, a); }, ellipse);
}
DPKHandle OCDPKSolver::CreateMinorRadius(double value, DPKHandle ellipse) {
    return Created(DPKCreateMinorRadius(context_, value, ellipse));
}
DPKHandle OCDPKSolver::CreateMinorRadius(double value, const TopoDS_Shape& ellipse) {
    return CreateByShapes([&](DPKHandle a) { return CreateMinorRadius(value, a); }, ellipse);
}
DPKHandle OCDPKSolver::CreateHorizontalDistance(double value, DPKHandle first, DPKHandle second) {
    // The value keeps its sign and the handles keep their order.
    return Created(DPKCreateHorizontalDistance(context_, value, first, second));
}
DPKHandle OCDPKSolver::CreateHorizontalDistance(double value, const TopoDS_Shape& first, const TopoDS_Shape& second) {
    return CreateByShapes([&](DPKHandle a, DPKHandle b) { return CreateHorizontalDistance(value, a, b); }, first,
                          second);
}
DPKHandle OCDPKSolver::CreateVerticalDistance(double value, DPKHandle first, DPKHandle second) {
    return Created(DPKCreateVerticalDistance(context_, value, first, second));
}
DPKHandle OCDPKSolver::CreateVerticalDistance(double value, const TopoDS_Shape& first, const TopoDS_Shape& second) {
    return CreateByShapes([&](DPKHandle a, DPKHandle b) { return CreateVerticalDistance(value, a, b); }, first, second);
}

// Turns the solver's numbering, parameters and references into the caller's form. It gives 1 when
// all outputs are set, and 0 with the outputs untouched when the handle isn't a constraint.
int OCDPKSolver::GetConstraintInfo(DPKHandle constraint, DPKTestConstraintKind& kind, double& value, DPKHandle& first,
                                   DPKHandle& second, DPKHandle& third, DPKHandle& fourth) {
    using Kind = DPKTestConstraintKind;
    // By the solver's kinds, from fixation on.
    static constexpr Kind kinds[] = {Kind::Fix,
                                     Kind::Coincidence,
                                     Kind::Distance,
                                     Kind::Angle,
                                     Kind::AngleOX,
                                     Kind::Tangency,
                                     Kind::Horizontal,
                                     Kind::Vertical,
                                     Kind::Perpendicular,
                                     Kind::Parallel,
                                     Kind::Concentric,
                                     Kind::MidPoint,
                                     Kind::Symmetry,
                                     Kind::EqualDistance,
                                     Kind::Radius,
                                     Kind::MajorRadius,
                                     Kind::MinorRadius,
                                     Kind::EqualRadii,
                                     Kind::HorizontalDistance,
                                     Kind::VerticalDistance};
    // Must come before the table is read: the type of a point or a line would give an index
    // outside it.
    if (!IsConstraint(constraint)) return 0;
    // The position in the table is the distance from DPK_FIXATION, so its order must follow the
    // solver's numbering without gaps. DPK_FIXATION itself gives 0 and Fix, and the type two above
    // it gives Distance.
    kind = kinds[DPKGetObjectType(context_, constraint) - DPK_FIXATION];
    // A constraint without parameters gives 0. A value of 0 may therefore be real or absent, and
    // the caller has to go by kind.
    value = DPKGetObjectParamCount(context_, constraint) > 0 ? DPKGetObjectParam(context_, constraint, 0) : 0;

    // Zero at first, so outputs beyond the constraint's own references come back as 0. A
    // constraint with two references gives 0 for third and fourth.
    std::array<DPKHandle, 4> arguments{};
    // The cap keeps the loop inside the array should the solver have more than four references.
    const int count = std::min(4, DPKGetObjectRefCount(context_, constraint));
    for (int i = 0; i < count; ++i) arguments[i] = DPKGetObjectRef(context_, constraint, i);
    // The solver has the mid point or the axis first.
    if (kind == Kind::MidPoint || kind == Kind::Symmetry)
        std::rotate(arguments.begin(), arguments.begin() + 1, arguments.begin() + 3);
    // For a mid point the array went from {middle, first, second, 0} to {first, second, middle,
    // 0}. The turn takes in just three places, so the fourth stays 0.
    first = arguments[0];
    second = arguments[1];
    third = arguments[2];
    fourth = arguments[3];
    return 1;
}
