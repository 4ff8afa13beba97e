#pragma once
// Curves that the solver doesn't know itself: hyperbolas, parabolas and splines.
//
// The solver places such a curve by a location and a direction and asks the application for points and derivatives in
// the curve's own frame. One object of this family stands behind each of these solver objects, as its user data, and
// answers.
//
// A spline is defined by solver points instead: its frame stays at the origin, and its shape follows the points.

#include "sketch/adapter/shapes.h"
#include "solver/api/DPKPublicAPI.h"

#include <Geom2d_Conic.hxx>

#include <cstddef>
#include <memory>
#include <span>
#include <vector>

class OCDPKCurve {
public:
    virtual ~OCDPKCurve() = default;
    OCDPKCurve(const OCDPKCurve&) = delete;
    OCDPKCurve& operator=(const OCDPKCurve&) = delete;

    // The curve of an edge; null for kinds that the solver knows itself or that can't be given to it.
    static std::unique_ptr<OCDPKCurve> FromEdge(const EdgeCurve& edge);
    // Out of the data that a file keeps with its object; null when it makes no curve.
    static std::unique_ptr<OCDPKCurve> FromData(DPKContext context, DPKHandle handle, std::span<const std::byte> data);

    // Takes an edited edge over and tells the solver what moved. False: a curve of another kind.
    virtual bool UpdateFromCurve(DPKContext context, DPKHandle handle, const EdgeCurve& edge) = 0;
    // The edge where the solver wants the curve now.
    virtual TopoDS_Edge MakeEdge(DPKContext context, DPKHandle handle, const TopoDS_Face& face) = 0;
    // Valid until the next call.
    virtual const std::vector<std::byte>& GetData() = 0;

    virtual void AddControlPoint(DPKHandle) {}
    virtual void RemoveControlPoint(DPKHandle) {}
    virtual void ClearControlPoints() {}
    virtual void RebuildFromControlPoints(DPKContext) {}

    const gp_Pnt2d& GetLocation() const { return location_; }
    const gp_Dir2d& GetDirection() const { return direction_; }
    double GetFirst() const { return first_; }
    double GetLast() const { return last_; }
    const Handle(Geom2d_Curve) & GetEvaluationCurve() const { return evaluation_; }

protected:
    OCDPKCurve() = default;
    // Where the solver has the curve.
    void ReadFrame(DPKContext context, DPKHandle handle);

    double first_ = 0;
    double last_ = 0;
    gp_Pnt2d location_;
    gp_Dir2d direction_;
    Handle(Geom2d_Curve) evaluation_; // in the curve's own frame
    std::vector<std::byte> data_;
};

// What hyperbolas and parabolas share: a conic with its centre or apex at the origin of its frame and its axis along x.
class OCDPKConic : public OCDPKCurve {
public:
    bool UpdateFromCurve(DPKContext context, DPKHandle handle, const EdgeCurve& edge) override;
    TopoDS_Edge MakeEdge(DPKContext context, DPKHandle handle, const TopoDS_Face& face) override;

protected:
    void Take(const EdgeCurve& edge);
};

class OCDPKHyperbola : public OCDPKConic {
public:
    explicit OCDPKHyperbola(const EdgeCurve& edge) { Take(edge); }
    const std::vector<std::byte>& GetData() override;
};

class OCDPKParabola : public OCDPKConic {
public:
    explicit OCDPKParabola(const EdgeCurve& edge) { Take(edge); }
    const std::vector<std::byte>& GetData() override;
};

class OCDPKSpline : public OCDPKCurve {
public:
    explicit OCDPKSpline(const EdgeCurve& edge) { Take(edge); }
    bool UpdateFromCurve(DPKContext context, DPKHandle handle, const EdgeCurve& edge) override;
    TopoDS_Edge MakeEdge(DPKContext context, DPKHandle handle, const TopoDS_Face& face) override;
    const std::vector<std::byte>& GetData() override;

    void AddControlPoint(DPKHandle point) override { points_.push_back(point); }
    void RemoveControlPoint(DPKHandle point) override { std::erase(points_, point); }
    void ClearControlPoints() override { points_.clear(); }
    // With fewer than two points the curve stays.
    void RebuildFromControlPoints(DPKContext context) override;

private:
    void Take(const EdgeCurve& edge);
    Handle(Geom2d_Curve) MakeThroughPoints(DPKContext context) const; // null with fewer than two

    std::vector<DPKHandle> points_;
};

// Answers the solver's questions about its curves. Curves that a file brings are kept for the caller of
// TakeLoadedCurves on the same thread.
int32_t AnswerCurveRequest(DPKContext context, DPKHandle handle, int32_t request, void* data);
std::vector<std::unique_ptr<OCDPKCurve>> TakeLoadedCurves();
