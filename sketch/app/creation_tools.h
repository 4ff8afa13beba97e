#pragma once
// Tools that create: each click fixes one point or parameter while the preview follows the mouse. A click that needs a
// moved mouse does nothing without a move.

#include "sketch/adapter/shapes.h"
#include "sketch/app/CDPKTestDraggingShape.h"
#include "sketch/app/spline_points.h"
#include "sketch/app/texts.h"

#include <algorithm>
#include <optional>

class CDPKTestDraggingVertex : public CDPKTestDraggingShape {
public:
    using CDPKTestDraggingShape::CDPKTestDraggingShape;
    bool MouseMove(double x, double y) override;
    bool Click() override { return true; }
    int GetPromptId() const override { return PointPrompt; }
};

class CDPKTestDraggingLine : public CDPKTestDraggingShape {
public:
    using CDPKTestDraggingShape::CDPKTestDraggingShape;
    bool MouseMove(double x, double y) override;
    bool Click() override;
    int GetPromptId() const override { return LinePrompts + step_; }

protected:
    // Preview and click from the first fixed point on.
    virtual bool Preview(const gp_Pnt2d& mouse);
    virtual bool NextStep() { return previewMade_; }
    bool Advance(); // to the next step; false, as the tool goes on
    // Where the mouse is taken to be right after the first click.
    virtual double FirstOffset() const { return 2 * samePlace; }

    int step_ = 0;
    bool previewMade_ = false;
    gp_Pnt2d first_;
};

class CDPKTestDraggingSegment : public CDPKTestDraggingLine {
public:
    using CDPKTestDraggingLine::CDPKTestDraggingLine;
    int GetPromptId() const override { return SegmentPrompts + step_; }
    bool CreatesEndVertices() const override { return true; }

protected:
    bool Preview(const gp_Pnt2d& mouse) override;
};

class CDPKTestDraggingCircle : public CDPKTestDraggingLine {
public:
    using CDPKTestDraggingLine::CDPKTestDraggingLine;
    int GetPromptId() const override { return CirclePrompts + step_; }

protected:
    bool Preview(const gp_Pnt2d& mouse) override;

    double radius_ = 0;
    gp_Pnt2d radiusPoint_;
};

// Follows the mouse around a centre. However far it goes at once, it passes the centre on the side of its straight way.
class ArcSweep {
public:
    void Start(double angle) { first_ = angle; }
    // False: the mouse shows no new end.
    bool Update(const gp_Pnt2d& centre, const gp_Pnt2d& mouse);
    // Counter-clockwise from one to the other, less than a turn.
    double GetFirst() const { return sweep_ < 0 ? GetEnd() : first_; }
    double GetLast() const { return sweep_ < 0 ? first_ : GetEnd(); }

private:
    double GetEnd() const { return first_ + std::fmod(sweep_, 2 * pi); }

    double first_ = 0;
    double sweep_ = 0; // so far, also several turns; clockwise is negative
};

class CDPKTestDraggingCircularArc : public CDPKTestDraggingCircle {
public:
    using CDPKTestDraggingCircle::CDPKTestDraggingCircle;
    int GetPromptId() const override { return CircularArcPrompts + step_; }
    bool CreatesEndVertices() const override { return true; }

protected:
    bool Preview(const gp_Pnt2d& mouse) override;
    bool NextStep() override;

private:
    ArcSweep sweep_;
};

class CDPKTestDraggingEllipse : public CDPKTestDraggingLine {
public:
    using CDPKTestDraggingLine::CDPKTestDraggingLine;
    int GetPromptId() const override { return EllipsePrompts + step_; }

protected:
    bool Preview(const gp_Pnt2d& mouse) override;
    bool NextStep() override;

    double major_ = 0;
    double minor_ = 0;
    double axisAngle_ = 0;
    gp_Pnt2d lastMouse_;

private:
    bool PreviewAxis(const gp_Pnt2d& mouse);
    bool PreviewEllipse(const gp_Pnt2d& mouse);

    double firstAxis_ = 0;
    double firstAngle_ = 0;
};

class CDPKTestDraggingEllipticArc : public CDPKTestDraggingEllipse {
public:
    using CDPKTestDraggingEllipse::CDPKTestDraggingEllipse;
    int GetPromptId() const override { return EllipsePrompts + step_ + (step_ >= 2); }
    bool CreatesEndVertices() const override { return true; }

protected:
    bool Preview(const gp_Pnt2d& mouse) override;
    bool NextStep() override;

private:
    ArcSweep sweep_;
};

class CDPKTestDraggingParabola : public CDPKTestDraggingLine {
public:
    using CDPKTestDraggingLine::CDPKTestDraggingLine;
    int GetPromptId() const override { return ParabolaPrompts + step_; }

protected:
    bool Preview(const gp_Pnt2d& mouse) override;
    bool NextStep() override;
    double FirstOffset() const override { return 1.0; }

private:
    gp_Pnt2d apex_;
    gp_Parab2d parabola_;
    double from_ = -100;
    double to_ = 100;
};

class CDPKTestDraggingHyperbola : public CDPKTestDraggingLine {
public:
    using CDPKTestDraggingLine::CDPKTestDraggingLine;
    int GetPromptId() const override { return HyperbolaPrompts + step_; }

protected:
    bool Preview(const gp_Pnt2d& mouse) override;
    bool NextStep() override;

private:
    std::optional<gp_Pnt2d> ApexUnder(const gp_Pnt2d& mouse) const;
    void ShowHyperbola();

    gp_Pnt2d centre_;
    gp_Pnt2d apex_;
    gp_Hypr2d hyperbola_;
    double from_ = -5;
    double to_ = 5;
};

// Points are added until Finish. A point on the place of its neighbour is ignored together with its click.
class CDPKTestDraggingSpline : public CDPKTestDraggingShape {
public:
    using CDPKTestDraggingShape::CDPKTestDraggingShape;
    bool MouseMove(double x, double y) override;
    bool Click() override;
    int GetPromptId() const override { return SplinePrompts + std::min(int(counter_), 3) - 1; }
    void ContextCommand(const TDF_Label& created, int index) override;
    // Drops the point that follows the mouse; the document then takes the result as after a click.
    void Finish();

protected:
    bool ShowSpline(const std::vector<gp_Pnt2d>& points);

    std::vector<gp_Pnt2d> points_;

private:
    std::size_t counter_ = 1;
    bool finished_ = false;
};

class CDPKTestDraggingPointIntoSpline : public CDPKTestDraggingShape {
public:
    CDPKTestDraggingPointIntoSpline(const TDF_Label& spline, const TopoDS_Shape& edge,
                                    const std::vector<CDPKTestWeightedPoint>& points, const TopoDS_Face& face);
    bool MouseMove(double x, double y) override;
    bool Click() override { return true; }
    int GetPromptId() const override { return PointPrompt; }
    void ContextCommand(const TDF_Label& created, int index) override;

private:
    Handle(Geom2d_Curve) curve_;
    std::vector<double> parameters_; // of the spline's points
    std::vector<double> keys_;
    double current_ = 0;
};
