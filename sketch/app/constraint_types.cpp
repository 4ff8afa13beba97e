/*
 * Holds the table of constraint types and decides which shapes each of them takes. A shape is
 * first reduced to an ArgumentKind, then the kinds of a selection are compared with the patterns
 * of a type. Each row also carries a SolverCall, which hides the differing signatures of the
 * solver's methods behind one call with a value and an array of handles. The table is built once
 * and doesn't change, so pointers and references to its rows stay valid.
 */
#include "sketch/app/constraint_types.h"

#include "desktop/Texts.h"
#include "sketch/adapter/shapes.h"

#include <algorithm>

namespace {

bool IsAmong(ArgumentKind kind, ArgumentKind a, ArgumentKind b) { return kind == a || kind == b; }

// Works in both directions, so either side may be the wide kind. Ellipse matches CircleOrEllipse
// and Spline matches FreeCurve, but Circle doesn't match Ellipse, nor CircleOrEllipse FreeCurve.
bool KindsMatch(ArgumentKind a, ArgumentKind b) {
    using enum ArgumentKind;
    return a == b || (a == CircleOrEllipse && IsAmong(b, Circle, Ellipse)) ||
           (b == CircleOrEllipse && IsAmong(a, Circle, Ellipse)) || (a == FreeCurve && IsAmong(b, Conic, Spline)) ||
           (b == FreeCurve && IsAmong(a, Conic, Spline));
}

} // namespace

// The type of the method pointer picks the constructor, and with it the number of arguments. The
// array must hold at least that many handles; the value is ignored here.
SolverCall::SolverCall(DPKHandle (Solver::*make)(DPKHandle))
    : argumentCount(1), create([make](Solver& solver, double, const DPKHandle* a) { return (solver.*make)(a[0]); }) {}

SolverCall::SolverCall(DPKHandle (Solver::*make)(DPKHandle, DPKHandle))
    : argumentCount(2),
      create([make](Solver& solver, double, const DPKHandle* a) { return (solver.*make)(a[0], a[1]); }) {}

// The solver wants the third argument first. For a midpoint between two lines the patterns say
// Line, Line, Point, and the call passes the point, then the lines; for a symmetry the axis goes
// ahead in the same way.
SolverCall::SolverCall(DPKHandle (Solver::*make)(DPKHandle, DPKHandle, DPKHandle))
    : argumentCount(3),
      create([make](Solver& solver, double, const DPKHandle* a) { return (solver.*make)(a[2], a[0], a[1]); }) {}

// No pattern has four kinds. Accepts checks such arguments as two pairs, the first two and the
// last two.
SolverCall::SolverCall(DPKHandle (Solver::*make)(DPKHandle, DPKHandle, DPKHandle, DPKHandle))
    : argumentCount(4),
      create([make](Solver& solver, double, const DPKHandle* a) { return (solver.*make)(a[0], a[1], a[2], a[3]); }) {}

// A leading double in the signature is what makes a constraint one with a value.
SolverCall::SolverCall(DPKHandle (Solver::*make)(double, DPKHandle))
    : argumentCount(1),
      hasValue(true),
      create([make](Solver& solver, double value, const DPKHandle* a) { return (solver.*make)(value, a[0]); }) {}

SolverCall::SolverCall(DPKHandle (Solver::*make)(double, DPKHandle, DPKHandle))
    : argumentCount(2),
      hasValue(true),
      create([make](Solver& solver, double value, const DPKHandle* a) { return (solver.*make)(value, a[0], a[1]); }) {}

ArgumentKind GetArgumentKind(const TopoDS_Shape& shape, const TopoDS_Face& face) {
    // Has to come first, as a null shape has no type to ask for. None stands in no pattern of the
    // table, so such a shape is refused wherever there are patterns.
    if (shape.IsNull()) return ArgumentKind::None;
    if (shape.ShapeType() == TopAbs_VERTEX) return ArgumentKind::Point;
    if (shape.ShapeType() != TopAbs_EDGE) return ArgumentKind::None;
    switch (GetEdgeCurveType(shape, face)) {
    case GeomAbs_Line:
        return ArgumentKind::Line;
    case GeomAbs_Circle:
        return ArgumentKind::Circle;
    case GeomAbs_Ellipse:
        return ArgumentKind::Ellipse;
    // The wide kinds CircleOrEllipse and FreeCurve are never answered here; they serve the
    // patterns only.
    case GeomAbs_Hyperbola:
    case GeomAbs_Parabola:
        return ArgumentKind::Conic;
    case GeomAbs_BSplineCurve:
        return ArgumentKind::Spline;
    default:
        return ArgumentKind::None;
    }
}

bool CDPKTestConstrArgs::Matches(const CDPKTestConstrArgs& other) const {
    if (count != other.count) return false;
    const auto pair = [&](int first, int second) {
        return KindsMatch(kinds[0], other.kinds[first]) && KindsMatch(kinds[1], other.kinds[second]);
    };
    if (count == 1) return KindsMatch(kinds[0], other.kinds[0]);
    // The first two may come in either order, the third has its fixed place. Line, Point fits the
    // pattern Point, Line, but Line, Point, Point doesn't fit Point, Point, Line.
    return (pair(0, 1) || pair(1, 0)) && (count == 2 || KindsMatch(kinds[2], other.kinds[2]));
}

QString CDPKTestConstrProp::GetName() const { return desktop::GetText(nameText); }

bool CDPKTestConstrProp::Accepts(const TopoDS_Face& face, std::span<const TopoDS_Shape> shapes) const {
    // A type without patterns takes anything, even an empty selection.
    if (patterns.empty()) return true;
    // The pairs are checked independently and may fit different patterns: two points and two lines
    // pass for an equal distance. Each half has two shapes, so the recursion ends there.
    if (shapes.size() == 4) return Accepts(face, shapes.first(2)) && Accepts(face, shapes.last(2));
    if (shapes.empty() || shapes.size() > 3) return false;
    CDPKTestConstrArgs given(GetArgumentKind(shapes[0], face));
    // Matches compares counts first, so this number must be that of the shapes given, not of the
    // slots in kinds.
    given.count = static_cast<int>(shapes.size());
    for (int i = 1; i < given.count; ++i) given.kinds[i] = GetArgumentKind(shapes[i], face);
    return std::any_of(patterns.begin(), patterns.end(), [&](const auto& pattern) { return pattern.Matches(given); });
}

const std::vector<CDPKTestConstrProp>& GetConstraintTypes() {
    using enum ArgumentKind;
    using Patterns = std::vector<CDPKTestConstrArgs>;
    static const Patterns any;
    static const Patterns points = {{Point, Point}};
    static const Patterns distances = {{Point, Point}, {Point, Line},  {Point, Circle},
                                       {Line, Line},   {Line, Circle}, {Circle, Circle}};
    // The pairs of distances without Line and Circle.
    static const Patterns comparable = {{Point, Point}, {Point, Line}, {Point, Circle}, {Line, Line}, {Circle, Circle}};
    static const Patterns meeting = {{Point, Point},     {Point, Line}, {Point, CircleOrEllipse},
                                     {Point, FreeCurve}, {Line, Line},  {Circle, Circle}};
    static const Patterns centred = {{Point, Point}, {Point, CircleOrEllipse}, {CircleOrEllipse, CircleOrEllipse}};
    // Order doesn't matter to Matches, so each pair is listed in one order only.
    static const Patterns touching = {{Line, CircleOrEllipse},
                                      {Line, FreeCurve},
                                      {CircleOrEllipse, CircleOrEllipse},
                                      {CircleOrEllipse, FreeCurve},
                                      {FreeCurve, FreeCurve}};
    // Circles are missing here and in directed, as they have no direction.
    static const Patterns directions = {{Line, Line},       {Line, Ellipse},  {Line, Conic},
                                        {Ellipse, Ellipse}, {Ellipse, Conic}, {Conic, Conic}};
    // Three patterns of one argument each. One pattern of three needs inner braces, as in middles
    // below.
    static const Patterns directed = {Line, Ellipse, Conic};
    static const Patterns middles = {{Point, Point, Point}, {Line, Line, Point}};
    // What is mirrored must be of one kind on both sides, and the axis comes last.
    static const Patterns mirrored = {
        {Point, Point, Line}, {Line, Line, Line}, {Circle, Circle, Line}, {Ellipse, Ellipse, Line}};
    static const Patterns circle = {Circle}, circles = {{Circle, Circle}}, ellipse = {Ellipse};

    using Kind = DPKTestConstraintKind;
    using Solver = DPK_SolverEx;
    // The method pointer at the start of a row becomes its SolverCall, so the argument count and
    // the need for a value follow from the solver's signature and aren't repeated. The position of
    // a row is what ConstraintTypeIndex answers, so inserting one shifts the indices of those
    // after it.
    static const std::vector<CDPKTestConstrProp> types = {
        {&Solver::CreateFixation, "DPKCreateFixation", Kind::Fix, TDataXtd_FIX, 140, "&Fixation", any},
        {&Solver::CreateDistance, "DPKCreateDistance", Kind::Distance, TDataXtd_DISTANCE, 141, "&Distance", distances},
        {&Solver::CreateIncidence, "DPKCreateIncidence", Kind::Coincidence, TDataXtd_COINCIDENT, 142, "Co&incident",
         meeting},
        {&Solver::CreateConcentric, "DPKCreateConcentric", Kind::Concentric, TDataXtd_CONCENTRIC, 151, "&Concentric",
         centred},
        {&Solver::CreateAngle, "DPKCreateAngle", Kind::Angle, TDataXtd_ANGLE, 143, "&Angle", directions},
        {&Solver::CreatePerpendicularity, "DPKCreatePerpendicularity", Kind::Perpendicular, TDataXtd_PERPENDICULAR, 144,
         "&Perpendicular", directions},
        {&Solver::CreateParallelity, "DPKCreateParallelity", Kind::Parallel, TDataXtd_PARALLEL, 145, "Para&llel",
         directions},
        {&Solver::CreateTangency, "DPKCreateTangency", Kind::Tangency, TDataXtd_TANGENT, 146, "&Tangent", touching},
        {&Solver::CreateEqualDistance, "DPKCreateEqualDistance", Kind::EqualDistance, TDataXtd_EQUAL_DISTANCE, 155,
         "&Equal distance", comparable},
        {&Solver::CreateMidPoint, "DPKCreateMidPoint", Kind::MidPoint, TDataXtd_MIDPOINT, 154, "&Midpoint", middles},
        {&Solver::CreateSymmetric, "DPKCreateSymmetric", Kind::Symmetry, TDataXtd_SYMMETRY, 153, "&Symmetry", mirrored},
        {&Solver::CreateRadius, "DPKCreateRadius", Kind::Radius, TDataXtd_RADIUS, 147, "Radi&us", circle},
        {&Solver::CreateMinorRadius, "DPKCreateMinorRadius", Kind::MinorRadius, TDataXtd_MINOR_RADIUS, 149,
         "Mi&nor Radius", ellipse},
        {&Solver::CreateMajorRadius, "DPKCreateMajorRadius", Kind::MajorRadius, TDataXtd_MAJOR_RADIUS, 150,
         "Ma&jor Radius", ellipse},
        {&Solver::CreateEqualRadius, "DPKCreateEqualRadius", Kind::EqualRadii, TDataXtd_EQUAL_RADIUS, 220,
         "E&qual radii", circles},
        {&Solver::CreateAngleOX, "DPKCreateAngleOX", Kind::AngleOX, angleOXCode, 224, "Angle O&X", directed},
        {&Solver::CreateVerticality, "DPKCreateVerticality", Kind::Vertical, verticalCode, 225, "&Vertical", directed},
        {&Solver::CreateHorizontality, "DPKCreateHorizontality", Kind::Horizontal, horizontalCode, 226, "&Horizontal",
         directed},
        {&Solver::CreateVerticalDistance, "DPKCreateVerticalDistance", Kind::VerticalDistance, verticalDistanceCode,
         227, "Ve&rtical distance", points},
        {&Solver::CreateHorizontalDistance, "DPKCreateHorizontalDistance", Kind::HorizontalDistance,
         horizontalDistanceCode, 228, "Hori&zontal distance", points},
    };
    return types;
}

// Null for a code without a row, so callers with codes from elsewhere have to check.
const CDPKTestConstrProp* FindConstraintType(int code) {
    const std::vector<CDPKTestConstrProp>& types = GetConstraintTypes();
    const auto found = std::find_if(types.begin(), types.end(), [&](const auto& type) { return type.code == code; });
    return found == types.end() ? nullptr : &*found;
}

int ConstraintTypeIndex(int code) {
    const CDPKTestConstrProp* type = FindConstraintType(code);
    // Rows lie side by side in the vector, so the difference of pointers is the index:
    // TDataXtd_DISTANCE gives 1. An unknown code gives 0, which is also the index of the fixation.
    return type ? static_cast<int>(type - GetConstraintTypes().data()) : 0;
}

// For kinds that have a row in the table, as there is no answer for a missing one.
const CDPKTestConstrProp& GetConstraintType(DPKTestConstraintKind kind) {
    const std::vector<CDPKTestConstrProp>& types = GetConstraintTypes();
    return *std::find_if(types.begin(), types.end(), [&](const auto& type) { return type.kind == kind; });
}
