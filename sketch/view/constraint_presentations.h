/*
 * Declares a factory and the constraint symbols it chooses from, each of which fills a dimension
 * box in its own Draw. Most inherit the constructor taking document, shapes and value, so the
 * factory can make them alike; those that need a letter, a parameter or an orientation have their
 * own. Angle and perpendicular share one Draw in a common base, which finds out how the two edges
 * lie and leaves the drawing to virtual steps.
 */
#pragma once
// The symbols of constraints.

#include "sketch/view/CDPKTestAISShape.h"

#include <TDF_Label.hxx>

#include <memory>

// Null for a constraint without a symbol.
std::unique_ptr<CDPKTestAISShape> MakeConstraintPresentation(const TDF_Label& constraint, const CDPKTestDoc& document);

// Between directions -------------------------------------------------------------------------------------------------

struct AxisLine;

// Of two edges: at the crossing of their lines, or between them where they don't cross close by.
class CDPKTestAISAngleBase : public CDPKTestAISConstraint {
public:
    using CDPKTestAISConstraint::CDPKTestAISConstraint;

protected:
    // What the base has worked out for edges without a usable crossing. After DrawApart, the base
    // itself adds lines from place to both middles, so overrides needn't.
    struct Apart {
        gp_XY from, to; // the way between the edges
        gp_XY place;    // of the symbol on it
        // Of the two edges; endless ones are cut to a finite piece before.
        gp_XY middle1, middle2;
        gp_XY textFrom;
        // True when the way leads from one edge to the other, false when both lie on the same line
        // and the symbol stands beside it.
        bool across;
    };
    // False: the edges lie too far from there.
    virtual bool DrawAtIntersection(CDPKTestGraphic2dDimensionBox& box, const gp_XY& corner, const AxisLine& a,
                                    const AxisLine& b) const = 0;
    // Asked only when the edges overlap. The answer becomes the end of the way, and the symbol is
    // set off from it to the left of the first edge.
    virtual gp_XY OverlapAnchor(const gp_XY& leftmost, const gp_XY& middle) const = 0;
    virtual void DrawApart(CDPKTestGraphic2dDimensionBox& box, const Apart& apart) const = 0;

private:
    // Tries DrawAtIntersection first where the lines have a crossing point, and falls back to
    // DrawApart when there is none or the override returns false.
    void Draw(CDPKTestGraphic2dDimensionBox& box) const override;
};

// Shows the value with an arc at the crossing, or with two arrow heads between edges that lie
// apart.
class CDPKTestAISAngle : public CDPKTestAISAngleBase {
public:
    using CDPKTestAISAngleBase::CDPKTestAISAngleBase;

private:
    bool DrawAtIntersection(CDPKTestGraphic2dDimensionBox& box, const gp_XY& corner, const AxisLine& a,
                            const AxisLine& b) const override;
    // Needs no middle: for edges on one line the symbol stands by the leftmost end.
    gp_XY OverlapAnchor(const gp_XY& leftmost, const gp_XY&) const override { return leftmost; }
    void DrawApart(CDPKTestGraphic2dDimensionBox& box, const Apart& apart) const override;
};

// Shows a small right angle and no value. Unlike the angle, it can refuse the crossing and is then
// drawn apart.
class CDPKTestAISPerpendicular : public CDPKTestAISAngleBase {
public:
    using CDPKTestAISAngleBase::CDPKTestAISAngleBase;

private:
    bool DrawAtIntersection(CDPKTestGraphic2dDimensionBox& box, const gp_XY& corner, const AxisLine& a,
                            const AxisLine& b) const override;
    gp_XY OverlapAnchor(const gp_XY&, const gp_XY& middle) const override { return middle; }
    void DrawApart(CDPKTestGraphic2dDimensionBox& box, const Apart& apart) const override;
};

// Takes a single edge, whose angle is measured from the x axis. It has no second edge, so it
// doesn't share the base above.
class CDPKTestAISAngleOX : public CDPKTestAISConstraint {
public:
    using CDPKTestAISConstraint::CDPKTestAISConstraint;

private:
    void Draw(CDPKTestGraphic2dDimensionBox& box) const override;
    // For edges or values that are level, where an arc would have no opening to show.
    void DrawOnParallel(CDPKTestGraphic2dDimensionBox& box, const AxisLine& line) const;
};

// Puts its mark into the gap between two edges, or beside them when they lie on one line.
class CDPKTestAISParallel : public CDPKTestAISConstraint {
public:
    using CDPKTestAISConstraint::CDPKTestAISConstraint;

private:
    void Draw(CDPKTestGraphic2dDimensionBox& box) const override;
};

class CDPKTestAISHorzVert : public CDPKTestAISConstraint {
public:
    // Passes 0 as the value, since the symbol shows only its letter.
    CDPKTestAISHorzVert(char letter, const CDPKTestDoc& document, std::vector<TopoDS_Shape> shapes)
        : CDPKTestAISConstraint(document, std::move(shapes), 0), letter_(letter) {}

private:
    void Draw(CDPKTestGraphic2dDimensionBox& box) const override;
    // 'H' or 'V', drawn as it is; Draw doesn't check the direction of the edge against it.
    char letter_;
};

// At points ----------------------------------------------------------------------------------------------------------

class CDPKTestAISConcentric : public CDPKTestAISConstraint {
public:
    using CDPKTestAISConstraint::CDPKTestAISConstraint;

private:
    void Draw(CDPKTestGraphic2dDimensionBox& box) const override;
};

class CDPKTestAISFix : public CDPKTestAISConstraint {
public:
    using CDPKTestAISConstraint::CDPKTestAISConstraint;

private:
    void Draw(CDPKTestGraphic2dDimensionBox& box) const override;
};

class CDPKTestAISIncidence : public CDPKTestAISConstraint {
public:
    using CDPKTestAISConstraint::CDPKTestAISConstraint;

private:
    void Draw(CDPKTestGraphic2dDimensionBox& box) const override;
};

class CDPKTestAISMidPoint : public CDPKTestAISConstraint {
public:
    using CDPKTestAISConstraint::CDPKTestAISConstraint;

private:
    void Draw(CDPKTestGraphic2dDimensionBox& box) const override;
};

// Serves circles as well as both radii of an ellipse; letter and parameter tell them apart.
class CDPKTestAISRadius : public CDPKTestAISConstraint {
public:
    // The radius ends at this parameter of the curve.
    CDPKTestAISRadius(char letter, double parameter, const CDPKTestDoc& document, std::vector<TopoDS_Shape> shapes,
                      double value)
        : CDPKTestAISConstraint(document, std::move(shapes), value), letter_(letter), parameter_(parameter) {}

private:
    void Draw(CDPKTestGraphic2dDimensionBox& box) const override;
    char letter_;
    // 0 for the radius and the major radius, pi / 2 for the minor one.
    double parameter_;
};

// Between objects ----------------------------------------------------------------------------------------------------

class CDPKTestAISDistance : public CDPKTestAISConstraint {
public:
    using CDPKTestAISConstraint::CDPKTestAISConstraint;

private:
    void Draw(CDPKTestGraphic2dDimensionBox& box) const override;
};

class CDPKTestAISHVDistance : public CDPKTestAISConstraint {
public:
    CDPKTestAISHVDistance(bool isVertical, const CDPKTestDoc& document, std::vector<TopoDS_Shape> shapes, double value)
        : CDPKTestAISConstraint(document, std::move(shapes), value), isVertical_(isVertical) {}

private:
    void Draw(CDPKTestGraphic2dDimensionBox& box) const override;
    // Set by the factory from the constraint's code, not from how the objects lie.
    bool isVertical_;
};

class CDPKTestAISEqualDistance : public CDPKTestAISConstraint {
public:
    using CDPKTestAISConstraint::CDPKTestAISConstraint;

private:
    void Draw(CDPKTestGraphic2dDimensionBox& box) const override;
};

class CDPKTestAISEqualRadii : public CDPKTestAISConstraint {
public:
    using CDPKTestAISConstraint::CDPKTestAISConstraint;

private:
    void Draw(CDPKTestGraphic2dDimensionBox& box) const override;
};

class CDPKTestAISSymmetric : public CDPKTestAISConstraint {
public:
    using CDPKTestAISConstraint::CDPKTestAISConstraint;

private:
    void Draw(CDPKTestGraphic2dDimensionBox& box) const override;
};

class CDPKTestAISTangent : public CDPKTestAISConstraint {
public:
    using CDPKTestAISConstraint::CDPKTestAISConstraint;

private:
    void Draw(CDPKTestGraphic2dDimensionBox& box) const override;
};
