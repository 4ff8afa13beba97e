#include "solver/api/DPKExtShapeTangency.h"

#include "solver/core/DPKIntPointLineDistance.h"
#include "solver/core/DPKIntPointsDistance.h"
#include "solver/core/DPKIntPresolve.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

// Those that constraints put on the object, that it ends in, or that it is drawn through.
std::vector<DPKIntPoint*> PointsOn(const DPKExtContext& context, const DPKExtGeoObject& object) {
    std::vector<DPKIntPoint*> points;
    const auto take = [&](const DPKExtObject& referrer) {
        for (int i = 0; i < referrer.GetRefCount(); ++i)
            if (const DPKExtGeoObject* point = context.GetGeoObject(referrer.GetRef(i));
                point && point->GetKind() == DPK_POINT)
                points.push_back(point->GetIntPoint()->Representative());
    };
    if (object.GetKind() == DPK_SEGMENT) take(object);
    for (const DPKExtConstraint* constraint : object.GetConstraints())
        if (constraint->GetKind() == DPK_INCIDENCE || constraint->GetKind() == DPK_CURVE_DEPENDENCY) take(*constraint);
    return points;
}

DPKOval OvalOf(const DPKExtGeoObject& shape) {
    DPKOval oval{shape.GetParam(0), shape.GetParam(1), 1, 0, shape.GetParam(2), shape.GetParam(2)};
    if (shape.GetKind() == DPK_CIRCLE) return oval;
    shape.GetDirection(oval.dx, oval.dy);
    oval.first = shape.GetParam(4);
    oval.second = shape.GetParam(5);
    return oval;
}

// Those that neither a constraint nor a rigid set gives.
std::vector<DPKIntVariable*> FreeSizesOf(const DPKExtGeoObject& shape) {
    std::vector<DPKIntVariable*> sizes;
    for (DPKIntVariable* size : shape.GetSizeVariables())
        if (!size->StateFlags() && size->CurrentActive() != DPKIntPresolve::Found) sizes.push_back(size);
    return sizes;
}

} // namespace

DPKExtGeoObject* DPKExtShapeTangency::partner() const {
    if (GetParamCount() == 2) return nullptr;
    return Argument(0) == &contact(0).Shape() ? Argument(1) : Argument(0);
}

bool DPKExtShapeTangency::build() {
    if (GetParamCount() == 0 || GetRef(0) == GetRef(1)) return false;
    const DPKExtGeoObject* other = partner();
    if (GetParamCount() == 1 && !other) return false;
    for (int i = 0; i < GetParamCount(); ++i) {
        DPKShapeContact::Model model = contact(i).Build(true);
        for (auto& variable : model.variables) Own(std::move(variable));
        for (auto& equation : model.equations) Own(std::move(equation));
    }
    point_ = Own(std::make_unique<DPKIntPoint>(&context_));
    const bool isStraight = other && !other->GetRadiusVariable();
    line_ = isStraight ? other->GetIntLine() : Own(std::make_unique<DPKIntLine>(&context_));
    if (!line_) return false;

    Own(std::make_unique<DPKIntPointLineDistance>(point_, line_, 0.0));
    for (int i = 0; i < GetParamCount(); ++i) {
        tie(contact(i), point_);
        tieLine(contact(i), line_, other && !isStraight);
    }
    if (other && !isStraight) {
        Own(std::make_unique<DPKIntPointLineDistance>(other->GetIntPoint(), line_, 0.0));
        Own(std::make_unique<DPKIntPointsDistance>(other->GetIntPoint(), point_, other->GetRadiusVariable()));
    }
    return true;
}

DPKFoundContact DPKExtShapeTangency::storedContact() {
    return {contact(0).Parameter(), partner() ? 0 : contact(1).Parameter()};
}

// Shapes that have a point in common touch there, even if they would come to it more easily elsewhere.
std::optional<DPKFoundContact> DPKExtShapeTangency::findJoint() const {
    const std::vector<DPKIntPoint*> points = PointsOn(context_, *Argument(0)),
                                    others = PointsOn(context_, *Argument(1));
    std::optional<DPKFoundContact> joint;
    // Points that a curve is drawn through may lie beside it, those that an incidence puts there may not do so yet.
    const DPKShapeContact::Range range = contact(0).GetRange();
    const Geo2DPoint start = DPKPlaceOf(contact(0), range.first).point;
    const Geo2DPoint middle = DPKPlaceOf(contact(0), (range.first + range.last) / 2).point;
    double leastGap = 0.1 * Geo2DPointsDistance(&start, &middle);
    for (const DPKIntPoint* point : points) {
        if (std::find(others.begin(), others.end(), point) == others.end()) continue;
        DPKContactPartner partner;
        partner.centre = point->Place();
        DPKFoundContact found{DPKFindContact(contact(0), partner).first, 0, false};
        const DPKContactPlace place = DPKPlaceOf(contact(0), found.first);
        double gap = Geo2DPointsDistance(&place.point, &partner.centre);
        if (GetParamCount() == 2) {
            found.second = DPKFindContact(contact(1), partner).first;
            const DPKContactPlace second = DPKPlaceOf(contact(1), found.second);
            gap = std::max(gap, Geo2DPointsDistance(&second.point, &partner.centre));
        }
        if (!(gap < leastGap)) continue;
        leastGap = gap;
        joint = found;
    }
    return joint;
}

DPKFoundContact DPKExtShapeTangency::searchContact() {
    if (const auto joint = findJoint()) return *joint;
    DPKIsWellPlaced isClear;
    if (areWhole()) isClear = [this](double dx, double dy) { return !doCross(dx, dy); };
    const DPKExtGeoObject* other = partner();
    if (!other) return DPKFindContact(contact(0), contact(1), isClear);
    DPKContactPartner partner;
    partner.isLine = !other->GetRadiusVariable();
    if (partner.isLine) {
        partner.line = line_->Place();
    } else {
        partner.centre = other->GetIntPoint()->Representative()->Place();
        partner.radius = other->GetRadiusVariable()->Value();
    }
    return DPKFindContact(contact(0), partner, isClear);
}

void DPKExtShapeTangency::findContact(bool isInPlace) {
    const DPKExtGeoObject* other = partner();
    const DPKFoundContact found = isInPlace ? storedContact() : searchContact();
    contact(0).MoveTo(found.first);
    if (!other) contact(1).MoveTo(found.second);
    for (int i = 0; i < GetParamCount(); ++i) contact(i).PreferToStay(!found.isNearest);

    const DPKContactPlace place = DPKPlaceOf(contact(0), found.first);
    point_->SetValues(place.point);
    point_->NotifyChanged();
    if (other && !other->GetRadiusVariable()) return; // the line is there
    // Along the shape, or for a circle across it.
    double dx = place.dx, dy = place.dy;
    if (other) {
        dx = -place.dy;
        dy = place.dx;
    }
    const double length = std::hypot(dx, dy);
    if (!(length > 0)) return;
    const Geo2DDirection normal{-dy / length, dx / length};
    line_->SetValues(Geo2DLine{normal, normal.cos * place.point.x + normal.sin * place.point.y});
    line_->NotifyChanged();
}

bool DPKExtShapeTangency::areWhole() const {
    const auto isWhole = [this](int index) {
        const DPKExtGeoObject& shape = *Argument(index);
        if (shape.GetKind() != DPK_CIRCLE && shape.GetKind() != DPK_ELLIPSE) return false;
        return std::none_of(shape.GetConstraints().begin(), shape.GetConstraints().end(),
                            [](const DPKExtConstraint* c) { return c->GetKind() == DPK_INCIDENCE; });
    };
    for (int i = 0; i < GetParamCount(); ++i)
        if (!contact(i).IsFree()) return false;
    return isWhole(0) && isWhole(1);
}

bool DPKExtShapeTangency::doCross(double dx, double dy) const {
    if (!areWhole()) return false;
    // The first contact's shape stays, the other is shifted.
    const int first = Argument(0) == &contact(0).Shape() ? 0 : 1;
    DPKOval other = OvalOf(*Argument(1 - first));
    other.x += dx;
    other.y += dy;
    return DPKDoCross(OvalOf(*Argument(first)), other);
}

// Where no shift parts them, their sizes have to give way, which the solver wouldn't do by itself: it begins with sizes
// that fit.
int DPKExtShapeTangency::InitForRetry() {
    if (doCross() && !searchContact().isWellPlaced) fitSizes();
    return InitFromGeometry();
}

// One of the shapes that may do so takes the size at which they touch.
void DPKExtShapeTangency::fitSizes() {
    const int first = Argument(0) == &contact(0).Shape() ? 0 : 1;
    for (const int fitted : {1 - first, first}) {
        const std::vector<DPKIntVariable*> sizes = FreeSizesOf(*Argument(fitted));
        if (sizes.empty()) continue;
        const double growth = DPKReachThrough(OvalOf(*Argument(1 - fitted)), OvalOf(*Argument(fitted)));
        for (DPKIntVariable* size : sizes) {
            size->SetValue((1 + growth) * size->Value());
            size->NotifyChanged();
        }
        return;
    }
}

bool DPKExtShapeTangency::holds(double linearTolerance, double angularTolerance) const {
    const DPKExtGeoObject* other = partner();
    if (other && other->GetKind() == DPK_SEGMENT) return true;
    if (doCross()) return false;
    const Touch touch = touchOf(contact(0));
    double gap, turn; // between the two at the contact
    if (!other) {
        const Touch second = touchOf(contact(1));
        gap = Geo2DPointsDistance(&touch.point, &second.point);
        turn = touch.dx * second.dy - touch.dy * second.dx;
    } else if (other->GetKind() == DPK_LINE) {
        double dx, dy;
        other->GetDirection(dx, dy);
        gap = (touch.point.y - other->GetParam(1)) * dx - (touch.point.x - other->GetParam(0)) * dy;
        turn = dx * touch.dy - dy * touch.dx;
    } else {
        const double x = touch.point.x - other->GetParam(0), y = touch.point.y - other->GetParam(1);
        const double distance = std::hypot(x, y);
        gap = distance - other->GetParam(2);
        turn = (x * touch.dx + y * touch.dy) / (distance >= linearTolerance ? distance : 1);
    }
    return std::abs(gap) <= linearTolerance && std::abs(turn) <= angularTolerance;
}
