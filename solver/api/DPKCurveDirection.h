#pragma once
// How a curve runs through one of the points that the application draws it through, its joint with another shape.
//
// Such a curve can be solved only after its points, and these not before what is joined to them. So nothing there asks
// for the curve itself. The turn between it and its tangent is followed by the places of the points instead, by the
// first derivatives: that makes a linear equation between their distances from the tangent and from the line across.
// The turn is that of the application's curve. For the derivatives it is taken for the polynomial through the nearest
// points whose parameter is the way from point to point. What they leave, the next round of solving finds.

#include "solver/api/DPKShapeContact.h"
#include "solver/core/DPKIntPointLineDistance.h"

#include <array>

class DPKCurveDirection {
public:
    DPKCurveDirection(DPKExtContext& context, const DPKShapeContact& curve, const DPKIntPoint* joint);
    // Whether there is a joint, and the curve is drawn through it.
    bool IsThere() const { return !neighbours_.empty(); }

    // For whoever owns them. The lines pass the joint.
    struct Model {
        std::vector<std::unique_ptr<DPKIntVariable>> variables;
        std::vector<std::unique_ptr<DPKIntConstraint>> distances;
        std::unique_ptr<DPKIntEngConstraint> equation;
    };
    Model Build(DPKIntLine* tangent, DPKIntLine* across);
    // To where the drawing has the points and the lines. What was solved well enough stays.
    void Follow();
    bool IsNew() const { return neighbours_.front().slopes[0]->Value() == 0; } // it hasn't followed anything yet

private:
    struct Neighbour {
        DPKIntPoint* point;
        double parameter;                        // along the curve, from the joint
        std::array<DPKIntVariable*, 2> slopes{}; // by the distance from the tangent, and from the line across
    };
    using Distances = std::array<double, 2>; // from the tangent, and from the line across
    using Places = std::vector<Distances>;   // of each neighbour
    Places slopesAt(Places places) const;
    Distances directionBy(const Places& places) const;

    DPKExtContext& context_;
    const DPKShapeContact& curve_;
    const DPKIntPoint* joint_;
    std::vector<Neighbour> neighbours_; // in the order of the curve
    DPKIntLine* tangent_ = nullptr;
    DPKIntLine* across_ = nullptr;
    DPKIntEngConstraint* equation_ = nullptr;
};

// The place of a point on a curve. Where the curve is drawn through it, that is where it was drawn, though it may be
// about to meet another point.
double DPKParameterBeside(const DPKShapeContact& shape, const DPKIntPoint& point);
Geo2DPoint DPKPlaceBeside(const DPKShapeContact& shape, const DPKIntPoint& point);
