#pragma once
// Tools that drag an existing shape without the solver. The mouse button's release finishes them at once.

#include "sketch/adapter/arc_refits.h"
#include "sketch/app/creation_tools.h"

class CDPKTestDoc;

// Moves a shape with its ends.
class CDPKTestMovingShape : public CDPKTestDraggingShape {
public:
    CDPKTestMovingShape(const TDF_Label& sketch, const TopoDS_Shape& shape, double x, double y,
                        const TopoDS_Face& face);
    bool MouseMove(double x, double y) override;
    bool Click() override { return true; }
    int GetPromptId() const override { return ReleasePrompt; }
    TopoDS_Shape GetMovedShape() const override { return shape_; }
    std::vector<TopoDS_Shape> GetPreviewShapes() const override { return parts_; }
    gp_XY GetDragPoint(double x, double y) const override { return gp_XY(x, y) - grab_.XY(); }

protected:
    gp_Pnt2d grab_;
    TopoDS_Shape shape_;
    std::vector<TopoDS_Shape> parts_;
};

class CDPKTestMovingSpline : public CDPKTestMovingShape {
public:
    CDPKTestMovingSpline(const TDF_Label& sketch, const TopoDS_Shape& shape, double x, double y,
                         const TopoDS_Face& face);
    void AddPoint(const gp_Pnt2d& point) { points_.push_back(point); }
    bool MouseMove(double x, double y) override;

private:
    std::vector<gp_Pnt2d> points_;
};

// A free point that follows the mouse.
class CDPKTestMovingVertex : public CDPKTestMovingShape {
public:
    using CDPKTestMovingShape::CDPKTestMovingShape;
    bool MouseMove(double x, double y) override;
};

// One end of an edge. Absolute: it goes to the mouse, else by as much as the mouse went.
class CDPKTestMovingVertexOnSegment : public CDPKTestMovingShape {
public:
    CDPKTestMovingVertexOnSegment(const TDF_Label& sketch, const TopoDS_Shape& edge, double x, double y,
                                  const ArcEnds& ends, int moving, bool absolute, const TopoDS_Face& face);
    bool MouseMove(double x, double y) override;

protected:
    // Shows the edge through these ends; false leaves the preview as it was.
    virtual bool RebuildEdge(const ArcEnds& ends);
    int Fixed() const { return 1 - moving_; }

    ArcEnds ends_;
    int moving_;
    bool absolute_;
};

// An end of an arc; the edge is refitted to its conic.
template <class Conic>
class MovingVertexOnConic : public CDPKTestMovingVertexOnSegment {
public:
    MovingVertexOnConic(const TDF_Label& sketch, const TopoDS_Shape& edge, const Conic& conic, double x, double y,
                        const ArcEnds& ends, int moving, bool absolute, const TopoDS_Face& face)
        : CDPKTestMovingVertexOnSegment(sketch, edge, x, y, ends, moving, absolute, face), conic_(conic) {}

protected:
    bool RebuildEdge(const ArcEnds& ends) override;

private:
    Conic conic_;
};
using CDPKTestMovingVertexOnCircArc = MovingVertexOnConic<gp_Circ2d>;
using CDPKTestMovingVertexOnElArc = MovingVertexOnConic<gp_Elips2d>;
using CDPKTestMovingVertexOnHyperbola = MovingVertexOnConic<gp_Hypr2d>;
using CDPKTestMovingVertexOnParabola = MovingVertexOnConic<gp_Parab2d>;

template <>
bool CDPKTestMovingVertexOnCircArc::RebuildEdge(const ArcEnds& ends);
template <>
bool CDPKTestMovingVertexOnElArc::RebuildEdge(const ArcEnds& ends);
template <>
bool CDPKTestMovingVertexOnHyperbola::RebuildEdge(const ArcEnds& ends);
template <>
bool CDPKTestMovingVertexOnParabola::RebuildEdge(const ArcEnds& ends);

// For an edge with two ends; null for a curve of which an end can't be moved alone.
std::unique_ptr<CDPKTestDraggingShape> MakeEndTool(const TDF_Label& sketch, const TopoDS_Shape& edge, double x,
                                                   double y, const ArcEnds& ends, int moving, bool absolute,
                                                   const TopoDS_Face& face);

// Points of a spline.
class CDPKTestMovingVertexOnSpline : public CDPKTestDraggingSpline {
public:
    CDPKTestMovingVertexOnSpline(const TDF_Label& sketch, const TopoDS_Shape& spline, double x, double y,
                                 const std::vector<gp_Pnt2d>& points, const std::vector<int>& moving, bool absolute,
                                 const TopoDS_Face& face);
    bool MouseMove(double x, double y) override;
    bool Click() override { return true; }
    TopoDS_Shape GetMovedShape() const override { return shape_; }

private:
    std::vector<int> moving_;
    bool absolute_;
    gp_Pnt2d grab_;
    TopoDS_Shape shape_;
};

// Stands behind a tool that adds a point to a spline, and rebuilds the spline through all its points.
class CDPKTestRebuildingSpline : public CDPKTestMovingShape {
public:
    CDPKTestRebuildingSpline(const TDF_Label& sketch, const TDF_Label& spline, const TopoDS_Shape& shape,
                             CDPKTestDoc& document);
    bool MouseMove(double, double) override { return false; }
    bool Click() override;
    bool IsRebuildingSpline() const override { return true; }

private:
    TDF_Label spline_;
    CDPKTestDoc& document_;
};
