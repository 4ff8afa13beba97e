/*
 * Turns tangency into equations over internal variables and picks, mostly from the drawing, which
 * of the possible contacts they describe. For a circle and a line, the signed offset of the centre
 * equals the radius times a given sign. For two circles, the distance of the centres is a signed
 * sum of the radii; with a shared point, a line through that point and both centres takes the
 * place of this sum. Translate builds the model and chooses the signs, which can be chosen again
 * later without a rebuild. IsSatisfied looks only at the outer parameters.
 */
#include "solver/api/DPKExtCircleTangency.h"

#include "solver/api/DPKExtGeoObject.h"
#include "solver/api/shared_points.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int Radius = 2; // parameter of a circle

void Change(DPKIntVariable& variable, double value) {
    // An unchanged value sends no notice, so choosing the same side or contact again disturbs
    // nothing.
    if (variable.Value() == value) return;
    variable.SetValue(value);
    variable.NotifyChanged();
}

// As a constraint gives it, else as drawn. A rigid set keeps it, whatever is given, and so do others where that is
// surplus.
double GivenRadius(const DPKExtGeoObject& circle) {
    const auto& constraints = circle.GetConstraints();
    const auto given = std::find_if(constraints.begin(), constraints.end(), [](const DPKExtConstraint* c) {
        return c->GetKind() == DPK_GIVEN_RADIUS && !c->GetCommonRigidSet() && !c->IsLeftToRigidSet();
    });
    return given == constraints.end() ? circle.GetParam(Radius) : (*given)->GetParam(0);
}

double CentreDistance(const DPKExtGeoObject& a, const DPKExtGeoObject& b) {
    return std::hypot(a.GetParam(0) - b.GetParam(0), a.GetParam(1) - b.GetParam(1));
}

} // namespace

// --- circle and line -------------------------------------------------------------------------------------------------

DPKExtCircleLineTangency::DPKExtCircleLineTangency(DPKExtContext& context, const DPKObjectData& data)
    : DPKExtConstraint(context, data), side_(data.integers.empty() ? int32_t{AsDrawn} : data.integers.front()) {}

int DPKExtCircleLineTangency::Translate() {
    const DPKExtGeoObject& circle = *ArgumentOfKind(DPK_CIRCLE);
    const DPKExtGeoObject& line = Argument(0) == &circle ? *Argument(1) : *Argument(0);
    DPKIntVariable* radius = circle.GetRadiusVariable();

    // Each term is a coefficient and the indices of its factors: 0 is the offset, 1 the radius,
    // and 2, past the two variables, the given sign that take sets.
    static const DPKEquationForm form = DPKSumForm({{1, 0}, {-1, 1, 2}}); // offset = radius * given sign
    Enter(offset_.emplace(&context_, 0.0, false));
    Enter(distance_.emplace(circle.GetIntPoint(), line.GetIntLine(), offset_.get()));
    Enter(equation_.emplace(&context_, std::vector{offset_.get(), radius}, form, 1));
    // Has to follow the three parts above, since take writes to both equation_ and offset_.
    chooseSide();
    return RegisterOwned();
}

int DPKExtCircleLineTangency::InitFromGeometry() {
    chooseSide();
    return DPKDone;
}

void DPKExtCircleLineTangency::chooseSide() {
    // A centre drawn exactly on the line has offset 0 and counts as right.
    const bool isLeft = side_ == AsDrawn ? drawnOffset() > 0 : side_ == Left;
    take(isLeft ? 1 : -1);
}

// How far the circle lies to the left of the line. An arc that ends on the line does so as seen from that end. There
// its centre may be drawn on the wrong side, or its other end, but hardly the middle between them.
double DPKExtCircleLineTangency::drawnOffset() const {
    const DPKExtGeoObject& circle = *ArgumentOfKind(DPK_CIRCLE);
    const DPKExtGeoObject& line = Argument(0) == &circle ? *Argument(1) : *Argument(0);
    const auto offsetOf = [&line](const Geo2DPoint& place) {
        return Geo2DPointLineDistance(&place, &line.GetIntLine()->Place());
    };
    const double centre = offsetOf({circle.GetParam(0), circle.GetParam(1)});
    const std::vector<DPKIntPoint*> ends = DPKFindSharedPoints(context_, circle, line);
    if (ends.empty()) return centre;
    const double end = offsetOf(ends.front()->Representative()->Place());
    double offset = 0;
    // Each point adds the offset of the middle between it and the centre, seen from the shared
    // end. With the centre at 1, the shared end at 0 and the other end at -4, the two ends add 0.5
    // and -1.5. The sum of -1 says right, although the centre is drawn on the left. Only the sign
    // is used, so the sum isn't divided.
    for (const DPKIntPoint* point : DPKFindPointsOn(context_, circle))
        offset += (centre + offsetOf(point->Representative()->Place())) / 2 - end;
    return offset;
}

void DPKExtCircleLineTangency::take(double sign) {
    equation_->Give(sign);
    // Starts the offset where the equation already holds for the drawn radius: radius 5 on the
    // right gives -5.
    Change(*offset_, sign * ArgumentOfKind(DPK_CIRCLE)->GetParam(Radius));
}

int DPKExtCircleLineTangency::SetInt(int index, int32_t side) {
    if (index != 0 || side < AsDrawn || side > Right) return DPK_REFUSED;
    side_ = side;
    // Before Translate there is no equation to give the sign to; Translate then chooses the side
    // itself.
    if (IsTranslated()) chooseSide();
    return DPK_OK;
}

bool DPKExtCircleLineTangency::IsSatisfied(double linearTolerance, double) {
    const DPKExtGeoObject &circle = *ArgumentOfKind(DPK_CIRCLE), *line = ArgumentOfKind(DPK_LINE);
    // A segment has no parameters of its own to compare here; DoSegmentsHold judges it by its
    // internal line.
    if (!line) return true;
    double dx, dy;
    line->GetDirection(dx, dy);
    const double offset = (circle.GetParam(1) - line->GetParam(1)) * dx - (circle.GetParam(0) - line->GetParam(0)) * dy;
    // The side isn't judged: with radius 5, offsets of 5 and -5 both hold.
    return std::abs(std::abs(offset) - circle.GetParam(Radius)) <= linearTolerance;
}

// --- two circles -----------------------------------------------------------------------------------------------------

int DPKExtTwoCirclesTangency::Translate() {
    const DPKExtGeoObject &first = *Argument(0), &second = *Argument(1);
    if (&first == &second) return DPKFailed;
    // rebuild sets joint_ before it calls this. Three distances of 0 then hold the joint and both
    // centres on one line, and no radius enters the model.
    if (joint_) {
        Enter(&joint_->throughCentres);
        for (DPKIntPointLineDistance& distance : joint_->distances) Enter(&distance);
        drawThroughCentres();
        return RegisterOwned();
    }
    DPKIntVariable *r1 = first.GetRadiusVariable(), *r2 = second.GetRadiusVariable();
    static const DPKEquationForm form = DPKSumForm({{1, 0}, {-1, 1, 2}, {-1, 3, 4}}); // distance = r1*sign1 + r2*sign2
    for (auto& sign : signs_) Enter(sign.emplace(&context_, 1.0, true));
    Enter(distance_.emplace(&context_, 0.0, false))->SetNonNegative(true);
    // Needs both signs and distance_, all of which take reads or writes.
    chooseContact();
    Enter(centres_.emplace(first.GetIntPoint(), second.GetIntPoint(), distance_.get()));
    Enter(equation_.emplace(&context_, std::vector{distance_.get(), r1, signs_[0].get(), r2, signs_[1].get()}, form));
    // Radii may be given only after this constraint.
    context_.RefreshBeforeSolve(*this);
    return RegisterOwned();
}

int DPKExtTwoCirclesTangency::InitFromGeometry() {
    joint_ ? drawThroughCentres() : chooseContact();
    return DPKDone;
}

void DPKExtTwoCirclesTangency::ChooseJoint() {
    const std::vector<DPKIntPoint*> shared = DPKFindSharedPoints(context_, *Argument(0), *Argument(1));
    DPKIntPoint* joint = shared.empty() ? nullptr : shared.front();
    // A rebuild replaces the internal parts, so it is kept for a joint that has really changed.
    if (joint != Joint()) rebuild(joint);
}

void DPKExtTwoCirclesTangency::rebuild(DPKIntPoint* joint) {
    // The order matters: ReleaseInternal still walks the list of parts that ForgetParts empties,
    // and the equation and the centre distance go before the variables they refer to.
    ReleaseInternal();
    ForgetParts();
    equation_.reset();
    centres_.reset();
    joint_.reset();
    if (joint)
        joint_ = std::make_unique<AtJoint>(context_, joint, Argument(0)->GetIntPoint(), Argument(1)->GetIntPoint());
    Translate();
}

// Through the centre that is farther from the joint: the other may lie near it, and says little about the direction.
void DPKExtTwoCirclesTangency::drawThroughCentres() {
    const Geo2DPoint& joint = joint_->point->Representative()->Place();
    Geo2DPoint way{};
    for (const int i : {0, 1}) {
        const Geo2DPoint other = Argument(i)->GetIntPoint()->Representative()->Place() - joint;
        if (std::hypot(other.x, other.y) > std::hypot(way.x, way.y)) way = other;
    }
    const double length = std::hypot(way.x, way.y);
    // The normal is the way turned by a quarter: (3, 4) has length 5 and gives (-0.8, 0.6). When
    // both centres lie on the joint there is no way to turn, and the line is laid horizontally.
    const Geo2DDirection normal = length > 0 ? Geo2DDirection{-way.y / length, way.x / length} : Geo2DDirection{0, 1};
    joint_->throughCentres.SetValues(Geo2DLine{normal, normal.cos * joint.x + normal.sin * joint.y});
    joint_->throughCentres.NotifyChanged();
}

// One circle lies within the other when it holds the other's centre.
void DPKExtTwoCirclesTangency::chooseContact() {
    const double distance = CentreDistance(*Argument(0), *Argument(1));
    take(GivenRadius(*Argument(0)) >= distance || GivenRadius(*Argument(1)) >= distance);
}

void DPKExtTwoCirclesTangency::take(bool isWithin) {
    const double r1 = GivenRadius(*Argument(0)), r2 = GivenRadius(*Argument(1));
    // At most one sign is negative, that of the smaller circle, or of the first when they are
    // equal. Radii 5 and 2 give 5 - 2 = 3 for the distance within and 5 + 2 = 7 outside.
    Change(*signs_[0], isWithin && r2 >= r1 ? -1 : 1);
    Change(*signs_[1], isWithin && r2 < r1 ? -1 : 1);
    // That of circles with one centre is known to be 0.
    if (!distance_->DefaultActive()) Change(*distance_, signs_[0]->Value() * r1 + signs_[1]->Value() * r2);
}

bool DPKExtTwoCirclesTangency::IsSatisfied(double linearTolerance, double) {
    const double r1 = Argument(0)->GetParam(Radius), r2 = Argument(1)->GetParam(Radius);
    const double distance = CentreDistance(*Argument(0), *Argument(1));
    // Judged as drawn, whatever the signs say. Radii 5 and 2 leave no gap at distance 7, nor at
    // distance 3, where the larger circle holds the other's centre and |5 - 2| - 3 is 0.
    const double gap = distance >= r1 && distance >= r2 ? distance - r1 - r2 : std::abs(r1 - r2) - distance;
    return std::abs(gap) <= linearTolerance;
}
