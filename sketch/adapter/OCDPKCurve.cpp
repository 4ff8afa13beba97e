/*
 * Answers the solver's questions about hyperbolas, parabolas and splines, and carries these curves
 * between edges, solver frames and bytes. FromEdge and FromData build the object; a conic keeps
 * its shape in a frame of its own with the placement beside it, while a spline keeps its shape in
 * sketch coordinates. AnswerCurveRequest finds the object through the solver's user data, then
 * evaluates, resets or saves it. MakeEdge goes the other way and builds an edge from what the
 * solver holds now. Loaded curves wait in a per-thread list until TakeLoadedCurves collects them.
 */
#include "sketch/adapter/OCDPKCurve.h"

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <Geom2d_Hyperbola.hxx>
#include <Geom2d_Parabola.hxx>
#include <GeomLib.hxx>
#include <Geom_Curve.hxx>
#include <Standard_Failure.hxx>

#include <algorithm>
#include <cstring>
#include <utility>

namespace {

// The data that a file keeps with a curve, little-endian like the whole file.
enum class DataType : int32_t { Parabola = 1, Hyperbola = 4, Spline = 5 };
constexpr std::size_t conicSize = 48;
// A spline has its point count at byte 24, where a conic has its length, and its handles follow
// from byte 28. The type in the first four bytes decides which of the two layouts applies.
constexpr std::size_t splineHeaderSize = 28;
enum Offset : std::size_t { First = 8, Last = 16, Length = 24, Eccentricity = 32, Flag = 40, PointCount = 24 };

template <class T>
void Put(std::vector<std::byte>& data, std::size_t offset, T value) {
    std::memcpy(data.data() + offset, &value, sizeof value);
}

template <class T>
T Get(std::span<const std::byte> data, std::size_t offset) {
    T value;
    std::memcpy(&value, data.data() + offset, sizeof value);
    return value;
}

void StartData(std::vector<std::byte>& data, std::size_t size, DataType type, double first, double last) {
    // Zeroing the whole block clears what an earlier save left in the reused vector, so gaps and
    // fields that a kind doesn't write, such as a parabola's eccentricity, are zero.
    data.assign(size, std::byte{0});
    Put(data, 0, static_cast<int32_t>(type));
    Put(data, Offset::First, first);
    Put(data, Offset::Last, last);
}

// From sketch coordinates into the frame.
gp_Trsf2d IntoFrame(const gp_Pnt2d& location, const gp_Dir2d& direction) {
    gp_Trsf2d motion;
    // Carries location to the origin and direction onto the x axis. With location (10, 5) and
    // direction (0, 1), the point (10, 7) becomes (2, 0); the inverse brings it back.
    motion.SetTransformation(gp_Ax2d(location, direction));
    return motion;
}

bool IsUsable(const gp_Pnt2d& point) {
    return std::isfinite(point.X()) && std::isfinite(point.Y()) && IsUsableValue(point.X()) && IsUsableValue(point.Y());
}

} // namespace

std::unique_ptr<OCDPKCurve> OCDPKCurve::FromEdge(const EdgeCurve& edge) {
    switch (edge.GetType()) {
    case GeomAbs_Hyperbola:
        return std::make_unique<OCDPKHyperbola>(edge);
    case GeomAbs_Parabola:
        return std::make_unique<OCDPKParabola>(edge);
    case GeomAbs_BSplineCurve:
        return std::make_unique<OCDPKSpline>(edge);
    default:
        return nullptr;
    }
}

std::unique_ptr<OCDPKCurve> OCDPKCurve::FromData(DPKContext context, DPKHandle handle,
                                                 std::span<const std::byte> data) {
    if (data.size() < conicSize) return nullptr;
    EdgeCurve edge;
    edge.first = Get<double>(data, Offset::First);
    edge.last = Get<double>(data, Offset::Last);
    const double length = Get<double>(data, Offset::Length);
    if (!std::isfinite(edge.first) || !std::isfinite(edge.last) || !std::isfinite(length) || length <= 0)
        return nullptr;

    std::unique_ptr<OCDPKCurve> curve;
    switch (static_cast<DataType>(Get<int32_t>(data, 0))) {
    case DataType::Parabola:
        edge.curve = new Geom2d_Parabola(gp::OX2d(), length);
        curve = std::make_unique<OCDPKParabola>(edge);
        break;
    case DataType::Hyperbola: {
        const double eccentricity = Get<double>(data, Offset::Eccentricity);
        if (!std::isfinite(eccentricity) || eccentricity < 1) return nullptr;
        const double major = length / eccentricity;
        // GetData stores hypot(major, minor) and the eccentricity, so radii 3 and 4 are kept as 5
        // and 5/3; here 5 / (5/3) gives 3 again and sqrt(25 - 9) gives 4. Near an eccentricity of
        // 1 rounding can push the difference below zero, which max turns into 0 before the root.
        const double minor = std::sqrt(std::max(0.0, length * length - major * major));
        edge.curve = new Geom2d_Hyperbola(gp::OX2d(), major, minor);
        curve = std::make_unique<OCDPKHyperbola>(edge);
        break;
    }
    default:
        return nullptr;
    }
    // Finite parameters can still give infinite points: a hyperbola grows with cosh and sinh,
    // which overflow a double a little above 710. Such a range makes no curve.
    if (!IsUsable(edge.curve->Value(edge.first)) || !IsUsable(edge.curve->Value(edge.last))) return nullptr;
    // Has to follow the construction, where Take set the frame to the origin. The real placement
    // lives in the solver's object, not in the bytes.
    curve->ReadFrame(context, handle);
    return curve;
}

void OCDPKCurve::ReadFrame(DPKContext context, DPKHandle handle) {
    location_ = {DPKGetObjectParam(context, handle, 0), DPKGetObjectParam(context, handle, 1)};
    // gp_Dir2d scales the pair to unit length and throws on a zero vector; during a load,
    // AnswerCurveRequest turns that into a refusal.
    direction_ = gp_Dir2d(DPKGetObjectParam(context, handle, 2), DPKGetObjectParam(context, handle, 3));
}

// Conics -------------------------------------------------------------------------------------------------------------

void OCDPKConic::Take(const EdgeCurve& edge) {
    first_ = edge.first;
    last_ = edge.last;
    const Handle(Geom2d_Conic) conic = Handle(Geom2d_Conic)::DownCast(edge.curve);
    location_ = conic->Location();
    direction_ = conic->XAxis().Direction();
    // Transformed returns a copy, so the edge's own curve stays where it is. The motion is rigid
    // and leaves parameters alone, so first_ and last_ still fit.
    evaluation_ = Handle(Geom2d_Curve)::DownCast(conic->Transformed(IntoFrame(location_, direction_)));
}

bool OCDPKConic::UpdateFromCurve(DPKContext context, DPKHandle handle, const EdgeCurve& edge) {
    if (edge.GetType() != Geom2dAdaptor_Curve(evaluation_).GetType()) return false;
    // Take overwrites the frame, so the old one is saved to find out which parameters to send. A
    // shift within the tolerance isn't sent, which spares the solver rounding noise.
    const gp_Pnt2d oldLocation = location_;
    const gp_Dir2d oldDirection = direction_;
    Take(edge);
    if (location_.Distance(oldLocation) > samePlace) {
        DPKModifyObjectParamValue(context, handle, 0, location_.X());
        DPKModifyObjectParamValue(context, handle, 1, location_.Y());
    }
    if (std::abs(oldDirection.Angle(direction_)) > 1e-12) {
        DPKModifyObjectParamValue(context, handle, 2, direction_.X());
        DPKModifyObjectParamValue(context, handle, 3, direction_.Y());
    }
    return true;
}

TopoDS_Edge OCDPKConic::MakeEdge(DPKContext context, DPKHandle handle, const TopoDS_Face& face) {
    ReadFrame(context, handle);
    // Just the copy goes out to sketch coordinates. If evaluation_ itself moved, the next
    // evaluation or MakeEdge would apply the placement twice.
    const Handle(Geom2d_Curve) placed =
        Handle(Geom2d_Curve)::DownCast(evaluation_->Transformed(IntoFrame(location_, direction_).Inverted()));
    const Geom2dAdaptor_Curve conic(placed);
    return conic.GetType() == GeomAbs_Hyperbola ? MakeHyperbolaEdge(conic.Hyperbola(), first_, last_, face)
                                                : MakeParabolaEdge(conic.Parabola(), first_, last_, face);
}

const std::vector<std::byte>& OCDPKHyperbola::GetData() {
    const auto hyperbola = Handle(Geom2d_Hyperbola)::DownCast(evaluation_);
    StartData(data_, conicSize, DataType::Hyperbola, first_, last_);
    Put(data_, Offset::Length, std::hypot(hyperbola->MajorRadius(), hyperbola->MinorRadius()));
    Put(data_, Offset::Eccentricity, hyperbola->Eccentricity());
    Put(data_, Offset::Flag, int32_t{1});
    return data_;
}

const std::vector<std::byte>& OCDPKParabola::GetData() {
    StartData(data_, conicSize, DataType::Parabola, first_, last_);
    Put(data_, Offset::Length, Handle(Geom2d_Parabola)::DownCast(evaluation_)->Focal());
    Put(data_, Offset::Flag, int32_t{1});
    return data_;
}

// Splines ------------------------------------------------------------------------------------------------------------

void OCDPKSpline::Take(const EdgeCurve& edge) {
    first_ = edge.first;
    last_ = edge.last;
    // No motion here, unlike the conics: location_ and direction_ keep their defaults, the origin
    // and the x axis, so frame and sketch coordinates agree.
    evaluation_ = edge.curve;
}

bool OCDPKSpline::UpdateFromCurve(DPKContext, DPKHandle, const EdgeCurve& edge) {
    if (edge.GetType() != GeomAbs_BSplineCurve) return false;
    Take(edge);
    return true;
}

// The solver may have moved the frame together with the points since it last asked for a reset; until it asks again, it
// goes on with the curve that it knows.
TopoDS_Edge OCDPKSpline::MakeEdge(DPKContext context, DPKHandle handle, const TopoDS_Face& face) {
    if (const Handle(Geom2d_Curve) curve = MakeThroughPoints(context); !curve.IsNull())
        return MakeEdgeFromCurve(curve, face);
    ReadFrame(context, handle);
    const gp_Trsf2d motion = IntoFrame(location_, direction_).Inverted();
    return MakeEdgeFromCurve(Handle(Geom2d_Curve)::DownCast(evaluation_->Transformed(motion)), face);
}

const std::vector<std::byte>& OCDPKSpline::GetData() {
    StartData(data_, splineHeaderSize + sizeof(DPKHandle) * points_.size(), DataType::Spline, first_, last_);
    Put(data_, Offset::PointCount, static_cast<int32_t>(points_.size()));
    std::memcpy(data_.data() + splineHeaderSize, points_.data(), sizeof(DPKHandle) * points_.size());
    return data_;
}

Handle(Geom2d_Curve) OCDPKSpline::MakeThroughPoints(DPKContext context) const {
    if (points_.size() < 2) return {};
    std::vector<gp_Pnt2d> places;
    for (const DPKHandle point : points_)
        places.emplace_back(DPKGetObjectParam(context, point, 0), DPKGetObjectParam(context, point, 1));
    return MakeBSplineThroughPoints(places);
}

void OCDPKSpline::RebuildFromControlPoints(DPKContext context) {
    const Handle(Geom2d_Curve) curve = MakeThroughPoints(context);
    if (curve.IsNull()) return;
    // Assigned after the build has succeeded: if that throws, the old curve and range still belong
    // together. The range is read anew because the new curve brings its own parameters.
    evaluation_ = curve;
    first_ = evaluation_->FirstParameter();
    last_ = evaluation_->LastParameter();
}

// Requests -----------------------------------------------------------------------------------------------------------

namespace {

// Owns loaded curves until they are collected, while the solver already has raw pointers to them.
// Growth of the vector moves the unique_ptrs but not the curves.
thread_local std::vector<std::unique_ptr<OCDPKCurve>> loadedCurves;

void Evaluate(const Geom2d_Curve& curve, int32_t request, const DPKCurveRequest& question) {
    gp_Pnt2d point;
    gp_Vec2d derivatives[3];
    if (request == DPK_REQUEST_CURVE_ALL) {
        curve.D3(question.parameter, point, derivatives[0], derivatives[1], derivatives[2]);
        double* value = question.values;
        *value++ = point.X();
        *value++ = point.Y();
        for (const gp_Vec2d& derivative : derivatives) {
            *value++ = derivative.X();
            *value++ = derivative.Y();
        }
        return;
    }
    // Single values come in pairs: places 0 and 1 are the point's x and y, 2 and 3 those of the
    // first derivative. Place 5 gives order 2 and Coord(2), the y of the second derivative. Order
    // 0 goes through Value because DN accepts orders from 1 upwards.
    const int place = request - DPK_REQUEST_CURVE_FIRST;
    const int order = place / 2;
    const gp_XY pair = order == 0 ? curve.Value(question.parameter).XY() : curve.DN(question.parameter, order).XY();
    *question.values = pair.Coord(1 + place % 2);
}

int32_t Save(OCDPKCurve& curve, DPKDataRequest& question) {
    const std::vector<std::byte>& data = curve.GetData();
    question.length = static_cast<int32_t>(data.size());
    question.bytes = data.data();
    return 0;
}

int32_t Load(DPKContext context, DPKHandle handle, DPKDataRequest& question) {
    // Cleared first so that a refusal or an exception leaves no old pointer behind.
    question.userData = nullptr;
    if (!question.bytes || question.length < 0) return 1;
    auto curve = OCDPKCurve::FromData(
        context, handle, {static_cast<const std::byte*>(question.bytes), static_cast<std::size_t>(question.length)});
    if (!curve) return 1;
    question.userData = curve.get();
    loadedCurves.push_back(std::move(curve));
    return 0;
}

int32_t Answer(DPKContext context, DPKHandle handle, int32_t request, void* data) {
    if (DPKGetObjectType(context, handle) != DPK_CURVE) return 1;
    if (request == DPK_REQUEST_LOAD_DATA) return Load(context, handle, *static_cast<DPKDataRequest*>(data));
    auto* curve = static_cast<OCDPKCurve*>(DPKGetObjectUserData(context, handle));
    if (!curve) return 1;

    if (request >= DPK_REQUEST_CURVE_ALL && request <= DPK_REQUEST_CURVE_LAST) {
        Evaluate(*curve->GetEvaluationCurve(), request, *static_cast<DPKCurveRequest*>(data));
        return 0;
    }
    switch (request) {
    case DPK_REQUEST_RANGE:
        *static_cast<DPKRangeRequest*>(data) = {curve->GetFirst(), curve->GetLast(), 1};
        return 0;
    case DPK_REQUEST_RESET: {
        // A spline's points are in sketch coordinates, and so is the curve rebuilt through them.
        // Its frame therefore goes back to the origin and the x axis; keeping a moved one would
        // shift the spline twice.
        curve->RebuildFromControlPoints(context);
        const auto& frame = *static_cast<DPKResetRequest*>(data);
        frame.point[0] = frame.point[1] = frame.direction[1] = 0;
        frame.direction[0] = 1;
        return 0;
    }
    case DPK_REQUEST_SAVE_DATA:
        return Save(*curve, *static_cast<DPKDataRequest*>(data));
    default:
        return 1;
    }
}

} // namespace

int32_t AnswerCurveRequest(DPKContext context, DPKHandle handle, int32_t request, void* data) {
    try {
        return Answer(context, handle, request, data);
    } catch (const Standard_Failure&) {
        return 1; // a curve through points that allow none
    }
}

std::vector<std::unique_ptr<OCDPKCurve>> TakeLoadedCurves() { return std::exchange(loadedCurves, {}); }
