#pragma once

#include "solver/api/DPKCurveDirection.h"
#include "solver/api/DPKExtShapeConstraint.h"
#include "solver/api/contact_search.h"

#include <limits>
#include <vector>

// An ellipse or a curve touches a line, a segment, a circle, or another ellipse or curve.
//
// Inside, the two meet in an auxiliary point. Two curved shapes also have an auxiliary line there that touches both; a
// circle has one through its centre, at right angles to the shape, and its radius is the way to the point. Where a
// point of the drawing lies on both, the lines go through this joint instead, and only the directions are left to be
// equal. Where the application draws a curve through the joint, its points say the direction (DPKCurveDirection).
class DPKExtShapeTangency final : public DPKExtShapeConstraint {
public:
    using DPKExtShapeConstraint::DPKExtShapeConstraint;

    int InitForRetry() override;
    DPKIntPoint* Joint() const override { return joint_; }
    void ChooseJoint() override;
    void LeaveJoint() override { rebuild(nullptr); }

private:
    bool build() override;
    void findContact(bool isInPlace) override;
    bool holds(double linearTolerance, double angularTolerance) const override;

    void rebuild(DPKIntPoint* joint);
    void tieDirection(DPKCurveDirection& direction, bool isAcross);

    // A point, the places beside it on both shapes, how far the farther one is, and the sine of the angle between them
    // there. The best is the nearest to both; of those that lie on both, where they touch already or nearly do.
    struct Meeting {
        DPKIntPoint* point = nullptr;
        DPKFoundContact contact;
        double gap = std::numeric_limits<double>::infinity(), bend = 1;
    };
    Meeting findMeeting(const std::vector<DPKIntPoint*>& points) const;
    bool liesOn(const DPKIntPoint& point, int contact) const;
    std::vector<const DPKIntPoint*> jointsOfTwins() const;
    bool touchesIn(const std::vector<DPKIntPoint*>& points) const;

    DPKFoundContact storedContact() const;
    DPKFoundContact searchContact() const;
    DPKFoundContact findClear() const;
    DPKFoundContact findNearest(const DPKIsWellPlaced& isWellPlaced, bool changesSide = false) const;
    // Lets the shapes touch there.
    void touchAt(const DPKFoundContact& found);
    Geo2DPoint placeOnCircle(const Geo2DPoint& touched, const Geo2DDirection& along, bool changesSide) const;
    void putPoint(const Geo2DPoint& place);
    void moveContact(int contact, double parameter);
    void putLine(DPKIntLine& line, const Geo2DDirection& normal, const Geo2DPoint& place) const;
    bool isLineInJoint() const;
    void putLinesInJoint();
    double extent() const; // of the first contact's shape
    // The argument that is neither ellipse nor curve; null when both are.
    DPKExtGeoObject* partner() const;

    // Whole circles and ellipses that touch don't cross elsewhere. With points on them, they may be arcs of which only
    // a part counts, and a place that was given counts before all.
    bool doCross(double dx = 0, double dy = 0) const;
    bool areWhole() const;
    bool areFree() const;
    struct Fit {
        std::vector<DPKIntVariable*> sizes;
        double growth = 0; // as a part of each
        double way = 0;    // of the largest
    };
    Fit findFit() const;
    void takeFittingSizes();

    DPKIntPoint* joint_ = nullptr;
    DPKIntPoint* point_ = nullptr; // null at a joint
    DPKIntLine* line_ = nullptr;
    DPKIntLine* beside_ = nullptr; // at right angles to it, for directions
    std::vector<DPKCurveDirection> directions_;
};
