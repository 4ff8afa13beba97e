/*
 * Turns mouse moves and clicks into the previews and fixed values from which sketch objects are
 * created. MouseMove passes the position to the Preview of the current step, which either rejects
 * it and keeps the old picture or stores its values and redraws. Click passes control to NextStep,
 * which returns true when the tool is done or moves on by Advance. Later steps read what earlier
 * ones stored, so the steps can't be taken out of order. The spline tools stand apart: one gathers
 * a growing list of points, the other places a point on an existing curve.
 */
#include "sketch/app/creation_tools.h"

#include <ElCLib.hxx>
#include <Geom2d_Hyperbola.hxx>
#include <Geom2d_Parabola.hxx>
#include <TDataStd_Real.hxx>

#include <algorithm>

namespace {

// Asymptotes have no end, so the preview cuts them at this distance from the centre.
constexpr double asymptoteLength = 1000;

double AngleOf(const gp_XY& vector) { return std::atan2(vector.Y(), vector.X()); }

gp_XY Along(double angle, double length) { return {length * std::cos(angle), length * std::sin(angle)}; }

} // namespace

bool CDPKTestDraggingVertex::MouseMove(double x, double y) {
    ClearPreview();
    AddPreview(MakeVertex({x, y}, face_));
    return true;
}

// Line and segment ---------------------------------------------------------------------------------------------------

bool CDPKTestDraggingLine::MouseMove(double x, double y) {
    const gp_Pnt2d mouse(x, y);
    if (step_ > 0) {
        // A rejected move leaves previewMade_ as it was. After one good move, a click therefore
        // still takes the last accepted shape, even if the mouse has since gone to a place that
        // gives none.
        if (!Preview(mouse)) return false;
        previewMade_ = true;
        return true;
    }
    // Until the first click the first point follows the mouse, which is why Click needs no
    // coordinates.
    first_ = mouse;
    ClearPreview();
    AddPreview(MakeVertex(mouse, face_));
    return true;
}

// The first click fixes first_. step_ must be raised before MouseMove is called, or that call
// would shift first_ instead of drawing the next preview. The made-up move shows a shape at once,
// but it is not the user's, so previewMade_ is cleared again.
bool CDPKTestDraggingLine::Click() {
    if (step_ > 0) return NextStep();
    step_ = 1;
    MouseMove(first_.X() + FirstOffset(), first_.Y());
    previewMade_ = false;
    return false;
}

bool CDPKTestDraggingLine::Advance() {
    ++step_;
    // The new step needs a move of its own before NextStep can rely on previewMade_.
    previewMade_ = false;
    return false;
}

bool CDPKTestDraggingLine::Preview(const gp_Pnt2d& mouse) {
    // Tested before anything is cleared, so a rejected move keeps the old preview. It also keeps a
    // zero vector from gp_Dir2d, which throws on one.
    if (mouse.Distance(first_) < samePlace) return false;
    ClearPreview();
    AddPreview(MakeLineEdge(first_, gp_Dir2d(mouse.XY() - first_.XY()), face_));
    AddPreview(MakeVertex(first_, face_), true);
    return true;
}

bool CDPKTestDraggingSegment::Preview(const gp_Pnt2d& mouse) {
    if (mouse.Distance(first_) <= samePlace) return false;
    ClearPreview();
    AddPreview(MakeSegmentEdge(first_, mouse, face_));
    return true;
}

// Circle and circular arc --------------------------------------------------------------------------------------------

bool CDPKTestDraggingCircle::Preview(const gp_Pnt2d& mouse) {
    const double radius = mouse.Distance(first_);
    if (radius <= samePlace) return false;
    // Stored only once the radius is accepted. The circular arc builds its second step on these
    // two values.
    radius_ = radius;
    radiusPoint_ = mouse;
    ClearPreview();
    AddPreview(MakeCircleEdge(first_, radius, 0, 2 * pi, face_));
    AddPreview(MakeVertex(first_, face_), true);
    return true;
}

bool ArcSweep::Update(const gp_Pnt2d& centre, const gp_Pnt2d& mouse) {
    if (mouse.Distance(centre) < samePlace) return false;
    const double angle = AngleOf(mouse.XY() - centre.XY());
    // The remainder takes the shorter way round from the last end, between -pi and pi, so the
    // sweep grows past half a turn without a jump. With first_ 0, sweep_ 3 and the mouse at angle
    // -3, the difference of -6 becomes 0.28 and the sweep 3.28.
    sweep_ += std::remainder(angle - (first_ + sweep_), 2 * pi);
    // The sweep is already updated here, so passing over the start angle counts even though that
    // position is rejected.
    return AnglesDiffer(angle, first_);
}

bool CDPKTestDraggingCircularArc::Preview(const gp_Pnt2d& mouse) {
    if (step_ == 1) return CDPKTestDraggingCircle::Preview(mouse);
    if (!sweep_.Update(first_, mouse)) return false;
    ClearPreview();
    AddPreview(MakeCircleEdge(first_, radius_, sweep_.GetFirst(), sweep_.GetLast(), face_));
    AddPreview(MakeVertex(first_, face_), true);
    AddPreview(MakeSegmentEdge(first_, radiusPoint_, face_), true);
    // The mouse may be off the circle, so only its direction is used, at the length of the radius.
    const gp_XY towardsMouse = Along(AngleOf(mouse.XY() - first_.XY()), radius_);
    AddPreview(MakeSegmentEdge(first_, first_.XY() + towardsMouse, face_), true);
    return true;
}

bool CDPKTestDraggingCircularArc::NextStep() {
    if (!previewMade_ || step_ == 2) return previewMade_;
    // The arc begins where the mouse fixed the radius, so the start angle has to be set before the
    // first preview of step 2.
    sweep_.Start(AngleOf(radiusPoint_.XY() - first_.XY()));
    return Advance();
}

// Ellipse and elliptic arc -------------------------------------------------------------------------------------------

bool CDPKTestDraggingEllipse::Preview(const gp_Pnt2d& mouse) {
    return step_ == 1 ? PreviewAxis(mouse) : PreviewEllipse(mouse);
}

bool CDPKTestDraggingEllipse::PreviewAxis(const gp_Pnt2d& mouse) {
    const double length = mouse.Distance(first_);
    // The provisional ellipse has half of this length as its minor radius, which thus stays at
    // least samePlace.
    if (length < 2 * samePlace) return false;
    firstAxis_ = length;
    firstAngle_ = AngleOf(mouse.XY() - first_.XY());
    ClearPreview();
    AddPreview(MakeEllipseArcEdge(first_, length, length / 2, firstAngle_, 0, 2 * pi, face_));
    AddPreview(MakeVertex(first_, face_), true);
    const gp_XY axis = Along(firstAngle_, length);
    AddPreview(MakeSegmentEdge(first_.XY() - axis, first_.XY() + axis, face_), true);
    return true;
}

// The ellipse on the first axis through the mouse.
bool CDPKTestDraggingEllipse::PreviewEllipse(const gp_Pnt2d& mouse) {
    const gp_XY spoke = mouse.XY() - first_.XY();
    // The mouse in the frame of the first axis: x along it, y across it.
    const double x = spoke.Dot(Along(firstAngle_, 1)), y = spoke.Dot(Along(firstAngle_ + pi / 2, 1));
    // At or beyond the ends of the first axis no ellipse passes through the mouse: the root below
    // would be zero or of a negative number.
    if (std::abs(x) > firstAxis_ || std::abs(std::abs(x) - firstAxis_) < samePlace) return false;
    // Solves x²/a² + y²/b² = 1 for b. With a first axis of 5 and the mouse at (3, 2), the root is
    // 0.8 and the other radius 2.5.
    const double other = std::abs(y) / std::sqrt(1 - x * x / (firstAxis_ * firstAxis_));
    if (other < samePlace) return false;

    // The second radius may turn out longer than the first. The two then change roles and the axis
    // turns by a quarter: a first axis of 5 with another radius of 10 gives major 10, minor 5.
    major_ = std::max(firstAxis_, other);
    minor_ = std::min(firstAxis_, other);
    axisAngle_ = other > firstAxis_ ? firstAngle_ + pi / 2 : firstAngle_;
    lastMouse_ = mouse;
    ClearPreview();
    AddPreview(MakeEllipseArcEdge(first_, major_, minor_, axisAngle_, 0, 2 * pi, face_));
    AddPreview(MakeVertex(first_, face_), true);
    const gp_XY major = Along(axisAngle_, major_), minor = Along(axisAngle_ + pi / 2, minor_);
    AddPreview(MakeSegmentEdge(first_.XY() - major, first_.XY() + major, face_), true);
    AddPreview(MakeSegmentEdge(first_.XY() - minor, first_.XY() + minor, face_), true);
    // The distance from centre to focus: radii of 5 and 3 give 4. The lines from both foci to the
    // mouse add up to twice the major radius, as the mouse lies on the ellipse.
    const gp_XY toFocus = Along(axisAngle_, std::sqrt(major_ * major_ - minor_ * minor_));
    for (const gp_Pnt2d focus : {gp_Pnt2d(first_.XY() + toFocus), gp_Pnt2d(first_.XY() - toFocus)}) {
        AddPreview(MakeVertex(focus, face_), true);
        AddPreview(MakeSegmentEdge(focus, mouse, face_), true);
    }
    return true;
}

bool CDPKTestDraggingEllipse::NextStep() {
    if (!previewMade_ || step_ == 2) return previewMade_;
    return Advance();
}

bool CDPKTestDraggingEllipticArc::Preview(const gp_Pnt2d& mouse) {
    if (step_ < 3) return CDPKTestDraggingEllipse::Preview(mouse);
    if (!sweep_.Update(first_, mouse)) return false;
    ClearPreview();
    // The sweep is measured from the sketch's x direction, the edge's angles from the major axis,
    // hence the subtraction.
    AddPreview(MakeEllipseEdge(first_, major_, minor_, axisAngle_, sweep_.GetFirst() - axisAngle_,
                               sweep_.GetLast() - axisAngle_, face_));
    AddPreview(MakeVertex(first_, face_), true);
    AddPreview(MakeSegmentEdge(first_, lastMouse_, face_), true);
    const double polar = AngleOf(mouse.XY() - first_.XY()) - axisAngle_;
    // The radius of the ellipse in the mouse's direction, so that the line ends on the curve. With
    // radii 5 and 3 it is 5 along the major axis and 3 across it.
    const double length = major_ * minor_ / std::hypot(minor_ * std::cos(polar), major_ * std::sin(polar));
    AddPreview(MakeSegmentEdge(first_, first_.XY() + Along(polar + axisAngle_, length), face_), true);
    return true;
}

bool CDPKTestDraggingEllipticArc::NextStep() {
    // Only step 1 goes to the base class, which would take a click in step 2 as the end of the
    // tool.
    if (step_ == 1) return CDPKTestDraggingEllipse::NextStep();
    if (!previewMade_ || step_ == 3) return previewMade_;
    sweep_.Start(AngleOf(lastMouse_.XY() - first_.XY()));
    return Advance();
}

// Parabola and hyperbola ---------------------------------------------------------------------------------------------

bool CDPKTestDraggingParabola::Preview(const gp_Pnt2d& mouse) {
    if (step_ == 1) {
        // In step 1 the mouse is the apex and first_ the focus. The two must not coincide.
        if (mouse.Distance(first_) < 1e-6) return false;
        apex_ = mouse;
    } else {
        // Steps 2 and 3 each set one end as a parameter on the parabola. An end not yet set keeps
        // its initial value, so a long piece is shown meanwhile.
        double& end = step_ == 2 ? from_ : to_;
        end = ProjectPointOnCurve(mouse, new Geom2d_Parabola(parabola_));
    }
    ClearPreview();
    AddPreview(MakeParabolaEdgeByFocus(first_, apex_, from_, to_, face_));
    AddPreview(MakeVertex(first_, face_), true);
    AddPreview(MakeSegmentEdge(first_, apex_, face_), true);
    return true;
}

bool CDPKTestDraggingParabola::NextStep() {
    if (step_ == 3) return true;
    // Has to be fixed before step 2, whose preview projects the mouse on it. previewMade_ isn't
    // asked, so a click without a move takes the values as they stand, here the apex from the
    // made-up move.
    if (step_ == 1) parabola_ = MakeParabola2d(first_, apex_);
    return Advance();
}

bool CDPKTestDraggingHyperbola::Preview(const gp_Pnt2d& mouse) {
    if (step_ == 1) {
        if (mouse.Distance(first_) < 2 * samePlace) return false;
        centre_ = mouse;
        // Provisional, halfway between centre and focus, until step 2 moves it.
        apex_ = (centre_.XY() + first_.XY()) / 2;
    } else if (step_ == 2) {
        const std::optional<gp_Pnt2d> apex = ApexUnder(mouse);
        if (!apex) return false;
        apex_ = *apex;
    } else {
        double& end = step_ == 3 ? from_ : to_;
        end = ProjectPointOnCurve(mouse, new Geom2d_Hyperbola(hyperbola_));
    }
    ShowHyperbola();
    return true;
}

// Between centre and focus.
std::optional<gp_Pnt2d> CDPKTestDraggingHyperbola::ApexUnder(const gp_Pnt2d& mouse) const {
    const gp_Ax2d axis = MakeAxis2d(centre_, first_);
    const double along = (mouse.XY() - centre_.XY()).Dot(axis.Direction().XY());
    const double focus = centre_.Distance(first_);
    // An apex at the centre would leave no major radius, one at the focus no minor radius. With
    // the focus at distance 10, a mouse at 4 along the axis and 7 beside it puts the apex at 4.
    if (along < samePlace || along > focus || focus - along < samePlace) return {};
    return gp_Pnt2d(centre_.XY() + axis.Direction().XY() * along);
}

void CDPKTestDraggingHyperbola::ShowHyperbola() {
    const gp_Hypr2d hyperbola = MakeHyperbola2d(first_, centre_, apex_);
    ClearPreview();
    AddPreview(MakeHyperbolaEdge(hyperbola, from_, to_, face_));
    AddPreview(MakeVertex(first_, face_), true);
    AddPreview(MakeVertex(centre_, face_), true);
    AddPreview(MakeSegmentEdge(first_, centre_, face_), true);
    const double axis = AngleOf(first_.XY() - centre_.XY());
    // Asymptotes rise by minor over major radius: 4 over 3 is about 53 degrees to either side of
    // the axis.
    const double slope = std::atan2(hyperbola.MinorRadius(), hyperbola.MajorRadius());
    for (const double angle : {axis + slope, axis - slope})
        AddPreview(MakeSegmentEdge(centre_, centre_.XY() + Along(angle, asymptoteLength), face_), true);
}

bool CDPKTestDraggingHyperbola::NextStep() {
    if (step_ == 4) return true;
    if (step_ == 1 && !previewMade_) return false; // there is no centre yet
    // Steps 3 and 4 project the mouse on this curve, so it is fixed as the apex is.
    if (step_ == 2) hyperbola_ = MakeHyperbola2d(first_, centre_, apex_);
    return Advance();
}

// Spline -------------------------------------------------------------------------------------------------------------

bool CDPKTestDraggingSpline::MouseMove(double x, double y) {
    const gp_Pnt2d mouse(x, y);
    // The first counter_ - 1 points are fixed, and one more may follow the mouse. It is dropped
    // here and added anew: with counter_ 3, two points stay.
    points_.resize(std::min(points_.size(), counter_ - 1));
    if (points_.empty() || points_.back().Distance(mouse) >= samePlace) points_.push_back(mouse);
    return ShowSpline(points_);
}

bool CDPKTestDraggingSpline::ShowSpline(const std::vector<gp_Pnt2d>& points) {
    const TopoDS_Shape spline = MakeSplineThrough(points, face_);
    // No curve is expected from fewer than two points, so these are shown as vertices alone.
    if (spline.IsNull() && points.size() > 1) return false;
    ClearPreview();
    if (!spline.IsNull()) AddPreview(spline);
    for (const gp_Pnt2d& point : points) AddPreview(MakeVertex(point, face_));
    return true;
}

bool CDPKTestDraggingSpline::Click() {
    // The sizes agree only if the moving point was added. A second click without a move, or one on
    // the last fixed point, thus changes nothing.
    if (points_.size() == counter_) ++counter_;
    return finished_;
}

void CDPKTestDraggingSpline::Finish() {
    if (points_.size() == counter_) points_.pop_back();
    ShowSpline(points_);
    finished_ = !points_.empty(); // or the next click would leave a single point
}

void CDPKTestDraggingSpline::ContextCommand(const TDF_Label& created, int index) {
    // The gaps between keys leave room for points inserted later, which take the mean of their
    // neighbours' keys.
    if (index > 0) TDataStd_Real::Set(created, splineKeyStep * index);
}

CDPKTestDraggingPointIntoSpline::CDPKTestDraggingPointIntoSpline(const TDF_Label& spline, const TopoDS_Shape& edge,
                                                                 const std::vector<CDPKTestWeightedPoint>& points,
                                                                 const TopoDS_Face& face)
    : CDPKTestDraggingShape(spline, face), curve_(GetEdgeCurve(edge, face).curve) {
    // Both lists run in parallel. ContextCommand relies on the points coming in their order along
    // the curve.
    for (const CDPKTestWeightedPoint& point : points) {
        parameters_.push_back(ProjectPointOnCurve(point.point, curve_));
        keys_.push_back(point.key);
    }
}

bool CDPKTestDraggingPointIntoSpline::MouseMove(double x, double y) {
    current_ = ProjectPointOnCurve({x, y}, curve_);
    ClearPreview();
    AddPreview(MakeVertex(curve_->Value(current_), face_));
    return true;
}

void CDPKTestDraggingPointIntoSpline::ContextCommand(const TDF_Label& created, int index) {
    if (index != 0 || keys_.empty()) return;
    // Finds the first point beyond the new one, starting at 1 so that a point before it exists.
    // With parameters 0, 0.5, 1 and keys 10, 20, 30, a new point at 0.7 gets key 25. Past the last
    // point it gets the last key plus one step.
    std::size_t behind = 1;
    while (behind < keys_.size() && parameters_[behind] < current_) ++behind;
    TDataStd_Real::Set(created,
                       behind < keys_.size() ? (keys_[behind - 1] + keys_[behind]) / 2 : keys_.back() + splineKeyStep);
}
