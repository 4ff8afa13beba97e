/*
 * Builds the equations that keep two objects mirrored in an axis, and checks a drawing against the
 * same rule. Translate first refuses pairs that can't match, then adds auxiliary points, lines,
 * variables and constraints, has InitFromGeometry place them from the drawing and registers them
 * last. IsSatisfied works from the objects' own parameters and asks the internal model only where
 * the axis was drawn.
 */
#include "solver/api/DPKExtSymmetric.h"

#include "solver/api/DPKExtGeoObject.h"
#include "solver/api/DPKShapeContact.h"
#include "solver/core/DPKIntLinesAngle.h"
#include "solver/core/DPKIntPointLineDistance.h"

#include <algorithm>
#include <cmath>

namespace {

// The point's mirror image in a line.
Geo2DPoint mirrored(const Geo2DPoint& point, const Geo2DLine& axis) {
    // The distance is signed, so a point on either side lands on the other. With the axis x = 1 as
    // normal (1, 0) and the point (4, 2), off is 2 * 3 = 6 and the image (-2, 2).
    const double off = 2 * Geo2DPointLineDistance(&point, &axis);
    return {point.x - off * axis.cos, point.y - off * axis.sin};
}

Geo2DPoint placeOf(const DPKExtGeoObject& object) { return {object.GetParam(0), object.GetParam(1)}; }

// As the application sees it.
Geo2DLine lineOf(const DPKExtGeoObject& object) {
    double dx, dy;
    object.GetDirection(dx, dy);
    // The normal is the direction turned left by a quarter, and the offset is its product with the
    // object's place: through (2, 3) along (1, 0), the normal is (0, 1) and the offset 3.
    return Geo2DLine{{-dy, dx}, dx * object.GetParam(1) - dy * object.GetParam(0)};
}

} // namespace

DPKIntLine* DPKExtSymmetric::axis() const { return Argument(0)->GetIntLine(); }
int32_t DPKExtSymmetric::mirroredKind() const { return context_.GetObjectKind(GetRef(1)); }

int DPKExtSymmetric::Translate() {
    const DPKExtGeoObject &first = *Argument(1), &second = *Argument(2);
    // The axis can't be one of the pair, but both may be the same object. A circle's centre then
    // has an offset opposite to itself and so lies on the axis.
    if (first.GetKind() != second.GetKind() || GetRef(1) == GetRef(0) || GetRef(2) == GetRef(0)) return DPKFailed;
    if (first.GetKind() == DPK_LINE) {
        feet_[0] = pointOn(first.GetIntLine());
        feet_[1] = pointOn(second.GetIntLine());
        mirrorPoints(feet_[0], feet_[1]);
    } else {
        mirrorPoints(first.GetIntPoint(), second.GetIntPoint());
    }
    if (first.GetIntLine()) mirrorDirections(first.GetIntLine(), second.GetIntLine());

    const auto sizes = first.GetSizeVariables(), others = second.GetSizeVariables();
    for (std::size_t i = 0; i < sizes.size() && &first != &second; ++i) {
        const bool areGiven = sizes[i]->DefaultActive() && others[i]->DefaultActive();
        // No equation can bring two given sizes together: radii 5 and 7 fail here.
        if (areGiven && std::abs(sizes[i]->Value() - others[i]->Value()) > context_.LinearTolerance()) return DPKFailed;
        Own(std::make_unique<DPKIntEngConstraint>(&context_, std::vector{sizes[i], others[i]}, DPKEqualForm()));
    }
    InitFromGeometry();
    return RegisterOwned();
}

void DPKExtSymmetric::mirrorPoints(DPKIntPoint* first, DPKIntPoint* second) {
    across_ = Own(std::make_unique<DPKIntLine>(&context_));
    DPKIntVariable* offsets[2];
    for (int i = 0; i < 2; ++i) {
        DPKIntPoint* point = i == 0 ? first : second;
        offsets[i] = Own(std::make_unique<DPKIntVariable>(&context_, 0.0, false));
        measures_.push_back(Own(std::make_unique<DPKIntPointLineDistance>(point, axis(), offsets[i])));
        Own(std::make_unique<DPKIntPointLineDistance>(point, across_, 0.0));
    }
    Own(std::make_unique<DPKIntLinesAngle>(axis(), across_, Geo2DPi / 2));
    // The offsets are signed and add up to 0, so 3 on one side goes with -3 on the other.
    Own(DPKMakeEquation(context_, {offsets[0], offsets[1]}, {{1, 0}, {1, 1}}));
}

// With the turns a and b from the axis: b = -a, or b = pi - a when the lines point opposite ways.
void DPKExtSymmetric::mirrorDirections(DPKIntLine* first, DPKIntLine* second) {
    // Made as a given value, unlike the cosines and sines; InitFromGeometry chooses it from the
    // drawing.
    sense_ = Own(std::make_unique<DPKIntVariable>(&context_, 1.0, true));
    DPKIntVariable *cosines[2], *sines[2];
    for (int i = 0; i < 2; ++i) {
        cosines[i] = Own(std::make_unique<DPKIntVariable>(&context_, 0.0, false));
        sines[i] = Own(std::make_unique<DPKIntVariable>(&context_, 0.0, false));
        measures_.push_back(
            Own(std::make_unique<DPKIntLinesAngle>(axis(), i == 0 ? first : second, cosines[i], sines[i])));
    }
    // For a = 30 degrees, sense 1 gives b = -30. Sense -1 makes the cosines opposite and the sines
    // equal, so b = 150.
    Own(DPKMakeEquation(context_, {cosines[0], cosines[1], sense_}, {{1, 0}, {-1, 1, 2}}));
    Own(DPKMakeEquation(context_, {sines[0], sines[1], sense_}, {{1, 0}, {1, 1, 2}}));
}

DPKIntPoint* DPKExtSymmetric::pointOn(DPKIntLine* line) {
    DPKIntPoint* point = Own(std::make_unique<DPKIntPoint>(&context_));
    point->SetAuxiliary();
    Own(std::make_unique<DPKIntPointLineDistance>(point, line, 0.0));
    return point;
}

// Near where the axis was drawn, so that the figure solves alike wherever it lies.
Geo2DPoint DPKExtSymmetric::footOnFirst(const Geo2DLine& line) const {
    const Geo2DPoint near = axis()->DrawnAt();
    const double off = Geo2DPointLineDistance(&near, &line);
    return {near.x - off * line.cos, near.y - off * line.sin};
}

int DPKExtSymmetric::InitFromGeometry() {
    const Geo2DLine& axisPlace = axis()->Place();
    if (feet_[0]) {
        const Geo2DPoint foot = footOnFirst(Argument(1)->GetIntLine()->Place());
        feet_[0]->SetValues(foot);
        feet_[1]->SetValues(mirrored(foot, axisPlace));
        for (DPKIntPoint* point : feet_) point->NotifyChanged();
    }
    const DPKIntPoint* first = feet_[0] ? feet_[0] : Argument(1)->GetIntPoint()->Representative();
    const Geo2DDirection normal{-axisPlace.sin, axisPlace.cos};
    // The axis's normal turned by a quarter, as the angle of pi / 2 in mirrorPoints asks, and
    // through the first point.
    across_->SetValues(Geo2DLine{normal, normal.cos * first->Place().x + normal.sin * first->Place().y});
    across_->NotifyChanged();

    if (sense_) {
        const Geo2DLine &a = Argument(1)->GetIntLine()->Place(), &b = Argument(2)->GetIntLine()->Place();
        // Mirrored directions add up to 0 or to pi. A rough drawing takes the nearer: 30 and 100
        // degrees make 130, so the sense is -1.
        const double turns = Geo2DDirectionsAngle(&axisPlace, &a) + Geo2DDirectionsAngle(&axisPlace, &b);
        sense_->SetValue(std::cos(turns) >= 0 ? 1 : -1);
        sense_->NotifyChanged();
    }
    // Last, because the offsets of mirrored lines are measured from the feet placed above.
    for (DPKIntConstraint* measure : measures_) measure->TakeDrawnValue();
    return DPKDone;
}

// The line between two mirrored places is judged by its direction, like every angle: an axis that is upright only to
// within its tolerance doesn't break the symmetry of a wide figure.
bool DPKExtSymmetric::IsSatisfied(double linearTolerance, double angularTolerance) {
    const DPKExtGeoObject &first = *Argument(1), &second = *Argument(2);
    const Geo2DLine axis = lineOf(*Argument(0));
    if (mirroredKind() == DPK_LINE || mirroredKind() == DPK_ELLIPSE) {
        const Geo2DLine a = lineOf(first), b = lineOf(second);
        const double turns = Geo2DDirectionsAngle(&axis, &a) + Geo2DDirectionsAngle(&axis, &b);
        // The remainder by pi accepts both senses, whichever way the lines point.
        if (std::abs(std::remainder(turns, Geo2DPi)) > angularTolerance) return false;
        if (mirroredKind() == DPK_LINE) {
            // The directions agree by now, so one mirrored point is enough to compare the lines.
            const Geo2DPoint image = mirrored(footOnFirst(a), axis);
            return std::abs(Geo2DPointLineDistance(&image, &b)) <= linearTolerance;
        }
    }
    // An ellipse's sizes come after its place and direction, other sizes right after the place. A
    // point has none.
    for (int size = mirroredKind() == DPK_ELLIPSE ? 4 : 2; size < first.GetParamCount(); ++size)
        if (std::abs(first.GetParam(size) - second.GetParam(size)) > linearTolerance) return false;
    const Geo2DPoint a = placeOf(first), b = placeOf(second);
    const double offA = Geo2DPointLineDistance(&a, &axis), offB = Geo2DPointLineDistance(&b, &axis);
    // How far the second place is shifted along the axis. For places 1000 apart and an angular
    // tolerance of 0.001, a shift of 1 still passes.
    const double along = (b.x - a.x) * axis.sin - (b.y - a.y) * axis.cos;
    return std::abs(offA + offB) <= linearTolerance &&
           std::abs(along) <= std::max(linearTolerance, angularTolerance * std::abs(offA - offB));
}
