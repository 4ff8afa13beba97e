/*
 * Makes an ellipse or curve touch a line, a circle or another such shape. The parts are built
 * around a meeting point, which is either a joint that both shapes share or a point of the
 * constraint's own, and around a line through it: the common tangent, or with a circle the normal
 * through its centre. ChooseJoint picks the joint and rebuilds the parts when it changes. Starting
 * values come from the stored contact if that still holds, else from a search, and touchAt moves
 * contacts, point and lines there. When whole shapes still cross after a solve, InitForRetry
 * searches again and may change their sizes.
 */
#include "solver/api/DPKExtShapeTangency.h"

#include "solver/api/shared_points.h"
#include "solver/core/DPKIntLinesAngle.h"
#include "solver/core/DPKIntPointLineDistance.h"
#include "solver/core/DPKIntPointsDistance.h"
#include "solver/core/DPKIntPresolve.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

// Having a radius variable is what tells a circle from a line here. A point 3 away from the centre
// of a circle with radius 5 has a gap of 2.
double GapBetween(const Geo2DPoint& point, const DPKExtGeoObject& lineOrCircle) {
    if (!lineOrCircle.GetRadiusVariable())
        return std::abs(Geo2DPointLineDistance(&point, &lineOrCircle.GetIntLine()->Place()));
    const Geo2DPoint& centre = lineOrCircle.GetIntPoint()->Representative()->Place();
    return std::abs(Geo2DPointsDistance(&point, &centre) - lineOrCircle.GetRadiusVariable()->Value());
}

// How it runs beside the point, in either sense.
Geo2DPoint DirectionBeside(const Geo2DPoint& point, const DPKExtGeoObject& lineOrCircle) {
    if (!lineOrCircle.GetRadiusVariable()) {
        const Geo2DLine& line = lineOrCircle.GetIntLine()->Place();
        return {-line.sin, line.cos};
    }
    const Geo2DPoint way = point - lineOrCircle.GetIntPoint()->Representative()->Place();
    // The way from the centre, turned a quarter, runs along the circle. Its length isn't 1;
    // findMeeting divides by it.
    return {-way.y, way.x};
}

DPKOval OvalOf(const DPKExtGeoObject& shape) {
    // A circle is an oval with its radius, parameter 2, on both axes. The direction and parameters
    // 4 and 5 replace these values for the other shapes.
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
    // With a single contact, the partner is whichever argument the contact doesn't belong to, as
    // the references may come in either order.
    return Argument(0) == &contact(0).Shape() ? Argument(1) : Argument(0);
}

bool DPKExtShapeTangency::build() {
    if (GetParamCount() == 0 || GetRef(0) == GetRef(1)) return false;
    const DPKExtGeoObject* other = partner();
    if (GetParamCount() == 1 && !other) return false;
    std::vector<DPKCurveDirection*> drawnThroughJoint(GetParamCount());
    // drawnThroughJoint keeps pointers into this vector, so it must not reallocate while the loop
    // adds to it.
    directions_.reserve(GetParamCount());
    for (int i = 0; i < GetParamCount(); ++i) {
        // A curve whose direction at the joint can be had directly needs no contact unknowns;
        // tieDirection deals with it later.
        if (DPKCurveDirection direction(context_, contact(i), joint_); direction.IsThere()) {
            drawnThroughJoint[i] = &directions_.emplace_back(std::move(direction));
            continue;
        }
        DPKShapeContact::Model model = contact(i).Build(true, joint_ != nullptr);
        for (auto& variable : model.variables) Own(std::move(variable));
        for (auto& equation : model.equations) Own(std::move(equation));
    }
    point_ = joint_ ? nullptr : Own(std::make_unique<DPKIntPoint>(&context_));
    DPKIntPoint* meeting = joint_ ? joint_ : point_;
    const bool isStraight = other && !other->GetRadiusVariable(), isAcross = other && !isStraight;
    // A straight partner lends its own line as the tangent. Otherwise the line is an auxiliary
    // one, which takes its place from touchAt.
    line_ = isStraight ? other->GetIntLine() : Own(std::make_unique<DPKIntLine>(&context_));
    if (!line_) return false;

    // With a joint and a straight partner nothing is added, since the joint is one of the points
    // the two have in common.
    if (!joint_ || !isStraight) Own(std::make_unique<DPKIntPointLineDistance>(meeting, line_, 0.0));
    for (int i = 0; i < GetParamCount(); ++i) {
        if (drawnThroughJoint[i]) {
            tieDirection(*drawnThroughJoint[i], isAcross);
            continue;
        }
        // A joint is on the shape by other means, so the contact just has to find the place beside
        // it. The constraint's own point has nothing else to hold it and is tied in both
        // coordinates.
        joint_ ? tieBeside(contact(i), joint_) : tie(contact(i), point_);
        tieLine(contact(i), line_, isAcross);
    }
    // The normal of a circle passes through its centre. Without a joint, the meeting point must
    // also be kept at the radius from there.
    if (isAcross) Own(std::make_unique<DPKIntPointLineDistance>(other->GetIntPoint(), line_, 0.0));
    if (isAcross && !joint_)
        Own(std::make_unique<DPKIntPointsDistance>(other->GetIntPoint(), point_, other->GetRadiusVariable()));
    return true;
}

void DPKExtShapeTangency::tieDirection(DPKCurveDirection& direction, bool isAcross) {
    // Two curves drawn through the same joint share this line, so it is made once. It stands at
    // right angles to line_ in the joint.
    if (!beside_) {
        beside_ = Own(std::make_unique<DPKIntLine>(&context_));
        Own(std::make_unique<DPKIntLinesAngle>(line_, beside_, Geo2DPi / 2));
        Own(std::make_unique<DPKIntPointLineDistance>(joint_, beside_, 0.0));
    }
    // With a circle, line_ is the normal and beside_ the tangent, so the two change places.
    DPKCurveDirection::Model model = isAcross ? direction.Build(beside_, line_) : direction.Build(line_, beside_);
    for (auto& variable : model.variables) Own(std::move(variable));
    for (auto& distance : model.distances) Own(std::move(distance));
    Own(std::move(model.equation));
}

// --- joints ----------------------------------------------------------------------------------------------------------

void DPKExtShapeTangency::rebuild(DPKIntPoint* joint) {
    ReleaseInternal();
    ForgetParts();
    // The base class doesn't know these members, and they refer to the parts just dropped. The new
    // joint has to be set before Translate, because build reads it.
    directions_.clear();
    beside_ = nullptr;
    joint_ = joint;
    Translate();
}

void DPKExtShapeTangency::ChooseJoint() {
    std::vector<DPKIntPoint*> shared;
    // A contact that isn't free rules out a joint: the list stays empty, and a present joint is
    // given up below.
    if (areFree()) shared = DPKFindSharedPoints(context_, *Argument(0), *Argument(1));
    // A joint that is still shared is kept without weighing it against others, so the model isn't
    // rebuilt needlessly.
    if (joint_ && std::find(shared.begin(), shared.end(), joint_) != shared.end()) return;
    std::erase_if(shared, [this](const DPKIntPoint* point) {
        return !liesOn(*point, 0) || (GetParamCount() == 2 && !liesOn(*point, 1));
    });
    const bool isElsewhere = !shared.empty() && isInPlace() && !touchesIn(shared);
    // Who makes two shapes touch once more means their other joint.
    const auto isTaken = [taken = jointsOfTwins()](const DPKIntPoint* point) {
        return std::ranges::find(taken, point->Representative()) != taken.end();
    };
    // Points taken by twins are passed over while another is left. When all of them are taken they
    // stay in the running.
    if (!std::ranges::all_of(shared, isTaken)) std::erase_if(shared, isTaken);
    const Meeting meeting = findMeeting(shared);
    // Shapes that meet in the point at a clear angle cross there. If they already touch properly
    // somewhere else, that contact is kept and no joint is used.
    const bool doCross = meeting.gap <= context_.LinearTolerance() && meeting.bend > context_.AngularTolerance();
    DPKIntPoint* joint = isElsewhere && doCross ? nullptr : meeting.point;
    if (joint != joint_) rebuild(joint);
}

// Of the other tangencies between the same shapes.
std::vector<const DPKIntPoint*> DPKExtShapeTangency::jointsOfTwins() const {
    std::vector<const DPKIntPoint*> joints;
    // These constraints all refer to the first shape, so a twin is one that has the second shape
    // as either of its references. Representatives are compared because different points may stand
    // for the same place.
    for (const DPKExtConstraint* other : Argument(0)->GetConstraints())
        if (other != this && other->GetKind() == DPK_TANGENCY && other->Joint() &&
            (other->GetRef(0) == GetRef(1) || other->GetRef(1) == GetRef(1)))
            joints.push_back(other->Joint()->Representative());
    return joints;
}

// Points that a curve is made from may also pull at it from beside.
bool DPKExtShapeTangency::liesOn(const DPKIntPoint& point, int index) const {
    // A point put on the shape by the model needs no measuring. For others, the distance to the
    // nearest place on the curve decides.
    if (DPKIsPutOn(context_, point, contact(index).Shape())) return true;
    const Geo2DPoint nearest = DPKPlaceOf(contact(index), DPKParameterBeside(contact(index), point)).point;
    const Geo2DPoint place = DPKPlaceBeside(contact(index), point);
    return Geo2DPointsDistance(&nearest, &place) <= context_.LinearTolerance();
}

// Whether the stored place is that of one of the points.
bool DPKExtShapeTangency::touchesIn(const std::vector<DPKIntPoint*>& points) const {
    constexpr double nearBy = 0.01;
    const Geo2DPoint touched = DPKPlaceOf(contact(0), contact(0).Parameter()).point;
    return std::ranges::any_of(points, [&](const DPKIntPoint* point) {
        return Geo2DPointsDistance(&touched, &point->Representative()->Place()) <= nearBy;
    });
}

DPKExtShapeTangency::Meeting DPKExtShapeTangency::findMeeting(const std::vector<DPKIntPoint*>& points) const {
    Meeting best;
    for (DPKIntPoint* point : points) {
        Meeting meeting{point, {}, 0, 0};
        DPKContactPartner partner;
        partner.centre = point->Representative()->Place();
        const auto findBeside = [&](int index, double& found) {
            // The point takes the place of the partner's centre, so the search yields the contact
            // on the shape that belongs to it.
            found = DPKFindContact(contact(index), partner).first;
            const DPKContactPlace place = DPKPlaceOf(contact(index), found);
            meeting.gap = std::max(meeting.gap, Geo2DPointsDistance(&place.point, &partner.centre));
            return Geo2DPoint{place.dx, place.dy};
        };
        const Geo2DPoint first = findBeside(0, meeting.contact.first);
        Geo2DPoint second;
        if (const DPKExtGeoObject* other = this->partner()) {
            second = DirectionBeside(partner.centre, *other);
            meeting.gap = std::max(meeting.gap, GapBetween(partner.centre, *other));
        } else {
            second = findBeside(1, meeting.contact.second);
        }
        // Dividing by both lengths leaves the sine of the angle between the shapes, in either
        // sense: (1, 0) and (1, 1) give about 0.71, parallel directions 0.
        meeting.bend = std::abs(first.x * second.y - first.y * second.x) /
                       (std::hypot(first.x, first.y) * std::hypot(second.x, second.y));
        // Gaps within tolerance are raised to the tolerance and so count as equal, which lets the
        // smaller bend decide between points that lie on both shapes. On a full tie the earlier
        // point stays.
        const auto rank = [&](const Meeting& each) {
            return std::pair(std::max(each.gap, context_.LinearTolerance()), each.bend);
        };
        if (!best.point || rank(meeting) < rank(best)) best = meeting;
    }
    return best;
}

// --- the place of contact --------------------------------------------------------------------------------------------

// Shapes with two joints may already touch in the other one.
void DPKExtShapeTangency::findContact(bool isInPlace) {
    // With a joint, a stored contact that holds isn't enough; it must also be the one in the
    // joint.
    touchAt(isInPlace && (!joint_ || touchesIn({joint_})) ? storedContact() : searchContact());
}

DPKFoundContact DPKExtShapeTangency::storedContact() const {
    return {contact(0).Parameter(), partner() ? 0 : contact(1).Parameter()};
}

// Shapes that have a point in common touch there, even if they would come to it more easily elsewhere; unless it only
// pulls at a curve from some way off.
DPKFoundContact DPKExtShapeTangency::searchContact() const {
    if (joint_) return findMeeting({joint_}).contact;
    const Meeting source = findMeeting(DPKFindSharedPoints(context_, *Argument(0), *Argument(1)));
    // For an extent of 50, a shared point is used when it lies less than 5 from both shapes.
    if (source.point && source.gap < 0.1 * extent()) return source.contact;
    return areWhole() ? findClear() : findNearest(nullptr);
}

// Where whole shapes touch without crossing elsewhere.
DPKFoundContact DPKExtShapeTangency::findClear() const {
    const DPKIsWellPlaced isClear = [this](double dx, double dy) { return !doCross(dx, dy); };
    const DPKFoundContact first = findNearest(isClear);
    if (first.isNearest && first.isWellPlaced) return first;
    // A circle that is too large for the ellipse may also go out of it. But sizes give way where that takes less.
    DPKFoundContact found = first.isWellPlaced || !partner() ? first : findNearest(isClear, true);
    // Sizes give way when that moves less than shifting the shape, or when no clear place was
    // found. Clearing isWellPlaced tells InitForRetry to change them.
    if (const Fit fit = findFit(); !fit.sizes.empty() && (fit.way < found.way || !found.isWellPlaced)) {
        found = first.isNearest ? first : findNearest(nullptr);
        found.isWellPlaced = false;
    }
    return found;
}

DPKFoundContact DPKExtShapeTangency::findNearest(const DPKIsWellPlaced& isWellPlaced, bool changesSide) const {
    const DPKExtGeoObject* other = partner();
    // Between two contacts the side plays no part, as there is no circle to leave.
    if (!other) return DPKFindContact(contact(0), contact(1), isWellPlaced);
    DPKContactPartner partner;
    partner.isLine = !other->GetRadiusVariable();
    partner.changesSide = changesSide;
    if (partner.isLine) {
        partner.line = line_->Place();
    } else {
        partner.centre = other->GetIntPoint()->Representative()->Place();
        partner.radius = other->GetRadiusVariable()->Value();
    }
    return DPKFindContact(contact(0), partner, isWellPlaced);
}

double DPKExtShapeTangency::extent() const {
    const DPKShapeContact::Range range = contact(0).GetRange();
    const Geo2DPoint start = DPKPlaceOf(contact(0), range.first).point;
    // The middle of the range is used because start and end of a closed shape coincide and would
    // give 0.
    const Geo2DPoint middle = DPKPlaceOf(contact(0), (range.first + range.last) / 2).point;
    return Geo2DPointsDistance(&start, &middle);
}

void DPKExtShapeTangency::touchAt(const DPKFoundContact& found) {
    const DPKExtGeoObject* other = partner();
    moveContact(0, found.first);
    // The second parameter has a meaning just when there are two contacts.
    if (!other) moveContact(1, found.second);

    const DPKContactPlace place = DPKPlaceOf(contact(0), found.first);
    const double speed = std::hypot(place.dx, place.dy);
    // Where the derivative vanishes there is no direction to take, so the x axis stands in.
    const Geo2DDirection along = speed > 0 ? Geo2DDirection{place.dx / speed, place.dy / speed} : Geo2DDirection{1, 0};
    if (other && other->GetRadiusVariable()) {
        // The tangent direction serves as the normal of line_, which makes line_ the radius
        // through the meeting point.
        const Geo2DPoint meeting = placeOnCircle(place.point, along, found.changesSide);
        putPoint(meeting);
        putLine(*line_, along, meeting);
    } else {
        putPoint(place.point);
        // A straight partner's line belongs to that partner and is left where it is. Otherwise
        // line_ becomes the tangent, its normal being the contact's direction turned a quarter.
        if (!other && !isLineInJoint()) putLine(*line_, {-along.sin, along.cos}, place.point);
    }
    // beside_ is placed from line_, and the directions follow both, so the order matters.
    if (beside_) putLinesInJoint();
    for (DPKCurveDirection& direction : directions_) direction.Follow();
}

void DPKExtShapeTangency::moveContact(int index, double parameter) {
    // A contact replaced by a curve direction has no unknowns to move, and storing the parameter
    // is all there is to do.
    if (!contact(index).HasUnknowns()) return contact(index).StoreParameter(parameter);
    contact(index).MoveTo(parameter);
    contact(index).PreferToStay(!joint_);
}

// Two curves that are drawn through the joint turn towards a line that was solved with both.
bool DPKExtShapeTangency::isLineInJoint() const {
    if (directions_.empty() || directions_.front().IsNew()) return false;
    return std::abs(Geo2DPointLineDistance(&joint_->Representative()->Place(), &line_->Place())) <
           context_.LinearTolerance();
}

// A circle says for itself how it runs there.
void DPKExtShapeTangency::putLinesInJoint() {
    const Geo2DPoint& place = joint_->Representative()->Place();
    if (const DPKExtGeoObject* other = partner(); other && other->GetRadiusVariable()) {
        const Geo2DPoint way = place - other->GetIntPoint()->Representative()->Place();
        const double length = std::hypot(way.x, way.y);
        // This normal is at right angles to the radius, so line_ runs through both centre and
        // joint. With the joint at (3, 4) from the centre it is (0.8, -0.6). A joint in the centre
        // leaves the line as it was.
        if (length > 0) putLine(*line_, {way.y / length, -way.x / length}, place);
    }
    const Geo2DLine& line = line_->Place();
    putLine(*beside_, {-line.sin, line.cos}, place);
}

// Near the centre, the distance from there doesn't tell which way to go.
Geo2DPoint DPKExtShapeTangency::placeOnCircle(const Geo2DPoint& touched, const Geo2DDirection& along,
                                              bool changesSide) const {
    const Geo2DPoint& centre = partner()->GetIntPoint()->Representative()->Place();
    const double radius = partner()->GetRadiusVariable()->Value();
    const Geo2DDirection across{-along.sin, along.cos};
    const Geo2DPoint way = touched - centre;
    // For centre (0, 0), radius 5, a touched place (1, -4) and along (1, 0), the product is -4, so
    // the point becomes (0, -5); with changesSide it is (0, 5).
    const bool isRight = (way.x * across.cos + way.y * across.sin < 0) != changesSide;
    const double side = isRight ? -radius : radius;
    return {centre.x + side * across.cos, centre.y + side * across.sin};
}

void DPKExtShapeTangency::putPoint(const Geo2DPoint& place) {
    // In a joint there is no point of the constraint's own to place.
    if (!point_) return;
    point_->SetValues(place);
    point_->NotifyChanged();
}

// What was solved with it stays solved when it is there already.
void DPKExtShapeTangency::putLine(DPKIntLine& line, const Geo2DDirection& normal, const Geo2DPoint& place) const {
    const Geo2DLine before = line.Place();
    // This is the sine of the angle between the normals, so a line with the reversed normal counts
    // as being there too.
    const double turn = before.cos * normal.sin - before.sin * normal.cos;
    const bool wasThere = std::abs(turn) < 10 * context_.AngularTolerance() &&
                          std::abs(Geo2DPointLineDistance(&place, &before)) < 10 * context_.LinearTolerance();
    line.SetValues(Geo2DLine{normal, normal.cos * place.x + normal.sin * place.y});
    // The values are set in any case; only the notice is left out, and only if directions through
    // a joint are in use.
    if (!wasThere || directions_.empty()) line.NotifyChanged();
}

// --- shapes that would cross -----------------------------------------------------------------------------------------

bool DPKExtShapeTangency::areWhole() const {
    const auto isWhole = [this](int index) {
        const DPKExtGeoObject& shape = *Argument(index);
        if (shape.GetKind() != DPK_CIRCLE && shape.GetKind() != DPK_ELLIPSE) return false;
        // An incidence marks a shape of which perhaps just a part is drawn or used, so whether the
        // full ovals cross says nothing about it.
        return std::none_of(shape.GetConstraints().begin(), shape.GetConstraints().end(),
                            [](const DPKExtConstraint* c) { return c->GetKind() == DPK_INCIDENCE; });
    };
    return areFree() && isWhole(0) && isWhole(1);
}

bool DPKExtShapeTangency::areFree() const {
    for (int i = 0; i < GetParamCount(); ++i)
        if (!contact(i).IsFree()) return false;
    return true;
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
    // If the shapes don't cross, an ordinary start from the drawing is enough.
    if (!doCross()) return InitFromGeometry();
    context_.NoteMiss(*contact(0).Shape().GetIntPoint());
    DPKFoundContact found = searchContact();
    if (!found.isWellPlaced) {
        takeFittingSizes();
        // The earlier contact belonged to the old sizes, so it is searched again with the new
        // ones.
        found = findNearest(nullptr);
    }
    touchAt(found);
    return followContact();
}

void DPKExtShapeTangency::takeFittingSizes() {
    const Fit fit = findFit();
    for (DPKIntVariable* size : fit.sizes) {
        // One factor for all sizes keeps the form: a growth of -0.2 turns 10 and 5 into 8 and 4.
        size->SetValue((1 + fit.growth) * size->Value());
        size->NotifyChanged();
    }
}

// One of the shapes that may do so takes the size at which they touch.
DPKExtShapeTangency::Fit DPKExtShapeTangency::findFit() const {
    const int first = Argument(0) == &contact(0).Shape() ? 0 : 1;
    // The shape without the first contact is tried before the one that has it.
    for (const int fitted : {1 - first, first}) {
        Fit fit{FreeSizesOf(*Argument(fitted))};
        if (fit.sizes.size() < Argument(fitted)->GetSizeVariables().size()) continue; // it couldn't keep its form
        const DPKOval oval = OvalOf(*Argument(fitted));
        fit.growth = DPKReachThrough(OvalOf(*Argument(1 - fitted)), oval);
        // The change of the larger radius is comparable with the way of a shift: a growth of -0.2
        // on radii 10 and 5 makes 2.
        fit.way = std::abs(fit.growth) * std::max(oval.first, oval.second);
        return fit;
    }
    return {};
}

bool DPKExtShapeTangency::holds(double linearTolerance, double angularTolerance) const {
    const DPKExtGeoObject* other = partner();
    if (other && other->GetKind() == DPK_SEGMENT) return true;
    // Touching at the contact isn't enough for whole shapes, which may still cross elsewhere.
    if (doCross()) return false;
    const Touch touch = touchOf(contact(0));
    double gap, turn; // between the two at the contact
    if (!other) {
        const Touch second = touchOf(contact(1));
        gap = Geo2DPointsDistance(&touch.point, &second.point);
        // The directions have length 1, so the product is the sine of the angle, close to the
        // angle itself when small. Opposite directions give 0 as well.
        turn = touch.dx * second.dy - touch.dy * second.dx;
    } else if (other->GetKind() == DPK_LINE) {
        double dx, dy;
        other->GetDirection(dx, dy);
        // Signed distance from the line, through the product with its unit direction; the sign is
        // dropped at the end.
        gap = (touch.point.y - other->GetParam(1)) * dx - (touch.point.x - other->GetParam(0)) * dy;
        turn = dx * touch.dy - dy * touch.dx;
    } else {
        const double x = touch.point.x - other->GetParam(0), y = touch.point.y - other->GetParam(1);
        const double distance = std::hypot(x, y);
        gap = distance - other->GetParam(2);
        // A tangent is at right angles to the radius. For centre (0, 0), radius 5, touch (3, 4)
        // and direction (0.8, -0.6), both gap and turn are 0. Close to the centre the division is
        // left out.
        turn = (x * touch.dx + y * touch.dy) / (distance >= linearTolerance ? distance : 1);
    }
    return std::abs(gap) <= linearTolerance && std::abs(turn) <= angularTolerance;
}
