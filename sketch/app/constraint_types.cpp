#include "sketch/app/constraint_types.h"

#include "desktop/Texts.h"
#include "sketch/adapter/shapes.h"

#include <algorithm>

namespace {

bool IsAmong(ArgumentKind kind, ArgumentKind a, ArgumentKind b) { return kind == a || kind == b; }

bool KindsMatch(ArgumentKind a, ArgumentKind b) {
    using enum ArgumentKind;
    return a == b || (a == CircleOrEllipse && IsAmong(b, Circle, Ellipse)) ||
           (b == CircleOrEllipse && IsAmong(a, Circle, Ellipse)) || (a == FreeCurve && IsAmong(b, Conic, Spline)) ||
           (b == FreeCurve && IsAmong(a, Conic, Spline));
}

} // namespace

ArgumentKind GetArgumentKind(const TopoDS_Shape& shape, const TopoDS_Face& face) {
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
    return (pair(0, 1) || pair(1, 0)) && (count == 2 || KindsMatch(kinds[2], other.kinds[2]));
}

QString CDPKTestConstrProp::GetName() const { return desktop::GetText(nameText); }

bool CDPKTestConstrProp::Accepts(const TopoDS_Face& face, std::span<const TopoDS_Shape> shapes) const {
    if (patterns.empty()) return true;
    if (shapes.size() == 4) return Accepts(face, shapes.first(2)) && Accepts(face, shapes.last(2));
    if (shapes.empty() || shapes.size() > 3) return false;
    CDPKTestConstrArgs given(GetArgumentKind(shapes[0], face));
    given.count = static_cast<int>(shapes.size());
    for (int i = 1; i < given.count; ++i) given.kinds[i] = GetArgumentKind(shapes[i], face);
    return std::any_of(patterns.begin(), patterns.end(), [&](const auto& pattern) { return pattern.Matches(given); });
}

const std::vector<CDPKTestConstrProp>& GetConstraintTypes() {
    using enum ArgumentKind;
    static const std::vector<CDPKTestConstrArgs> directions = {{Line, Line},       {Line, Ellipse},  {Line, Conic},
                                                               {Ellipse, Ellipse}, {Ellipse, Conic}, {Conic, Conic}};
    static const std::vector<CDPKTestConstrArgs> directed = {Line, Ellipse, Conic};
    static const std::vector<CDPKTestConstrProp> types = {
        {140, TDataXtd_FIX, 1, false, {}},
        {141,
         TDataXtd_DISTANCE,
         2,
         true,
         {{Point, Point}, {Point, Line}, {Point, Circle}, {Line, Line}, {Line, Circle}, {Circle, Circle}}},
        {142,
         TDataXtd_COINCIDENT,
         2,
         false,
         {{Point, Point}, {Point, Line}, {Point, CircleOrEllipse}, {Point, FreeCurve}, {Line, Line}, {Circle, Circle}}},
        {151,
         TDataXtd_CONCENTRIC,
         2,
         false,
         {{Point, Point}, {Point, CircleOrEllipse}, {CircleOrEllipse, CircleOrEllipse}}},
        {143, TDataXtd_ANGLE, 2, true, directions},
        {144, TDataXtd_PERPENDICULAR, 2, false, directions},
        {145, TDataXtd_PARALLEL, 2, false, directions},
        {146,
         TDataXtd_TANGENT,
         2,
         false,
         {{Line, CircleOrEllipse},
          {Line, FreeCurve},
          {CircleOrEllipse, CircleOrEllipse},
          {CircleOrEllipse, FreeCurve},
          {FreeCurve, FreeCurve}}},
        {155,
         TDataXtd_EQUAL_DISTANCE,
         4,
         false,
         {{Point, Point}, {Point, Line}, {Point, Circle}, {Line, Line}, {Circle, Circle}}},
        {154, TDataXtd_MIDPOINT, 3, false, {{Point, Point, Point}, {Line, Line, Point}}},
        {153,
         TDataXtd_SYMMETRY,
         3,
         false,
         {{Point, Point, Line}, {Line, Line, Line}, {Circle, Circle, Line}, {Ellipse, Ellipse, Line}}},
        {147, TDataXtd_RADIUS, 1, true, {Circle}},
        {149, TDataXtd_MINOR_RADIUS, 1, true, {Ellipse}},
        {150, TDataXtd_MAJOR_RADIUS, 1, true, {Ellipse}},
        {220, TDataXtd_EQUAL_RADIUS, 2, false, {{Circle, Circle}}},
        {224, angleOXCode, 1, true, directed},
        {225, verticalCode, 1, false, directed},
        {226, horizontalCode, 1, false, directed},
        {227, verticalDistanceCode, 2, true, {{Point, Point}}},
        {228, horizontalDistanceCode, 2, true, {{Point, Point}}},
    };
    return types;
}

const CDPKTestConstrProp* FindConstraintType(int code) {
    const std::vector<CDPKTestConstrProp>& types = GetConstraintTypes();
    const auto found = std::find_if(types.begin(), types.end(), [&](const auto& type) { return type.code == code; });
    return found == types.end() ? nullptr : &*found;
}

int ConstraintTypeIndex(int code) {
    const CDPKTestConstrProp* type = FindConstraintType(code);
    return type ? static_cast<int>(type - GetConstraintTypes().data()) : 0;
}
