#pragma once
// The one implementation of DPK_SolverEx.
//
// A segment is a line, two points and their incidences in the solver; an arc is a circle or ellipse with its points.
// How far the edge reaches along its curve isn't given to the solver: it follows from the solved points.
//
// After a solve every object that moved gets a new shape. An edge is built anew between the places of its end points,
// so it is also due when only one of these moved. Edges that share a vertex go on sharing it.

#include "sketch/adapter/DPK_SolverEx.h"
#include "sketch/adapter/OCDPKCurve.h"

#include <TopTools_ShapeMapHasher.hxx>
#include <gp_Ax2.hxx>

#include <map>
#include <memory>
#include <set>
#include <unordered_map>
#include <vector>

class OCDPKSolver : public DPK_SolverEx {
public:
    explicit OCDPKSolver(const TopoDS_Face& face);
    OCDPKSolver(const OCDPKSolver&) = delete;
    OCDPKSolver& operator=(const OCDPKSolver&) = delete;

    int RemoveObject(DPKHandle object) override;
    DPKHandle AddShape(const TopoDS_Shape& shape) override;
    DPKHandle CreateRigidSet() override;
    int UpdateObject(DPKHandle object, const TopoDS_Shape& shape) override;

    DPKHandle CreateFixation(DPKHandle object) override;
    DPKHandle CreateFixation(const TopoDS_Shape& object) override;
    DPKHandle CreateDistance(double value, DPKHandle first, DPKHandle second) override;
    DPKHandle CreateDistance(double value, const TopoDS_Shape& first, const TopoDS_Shape& second) override;
    DPKHandle CreateIncidence(DPKHandle first, DPKHandle second) override;
    DPKHandle CreateIncidence(const TopoDS_Shape& first, const TopoDS_Shape& second) override;
    DPKHandle CreateAngleOX(double value, DPKHandle line) override;
    DPKHandle CreateAngleOX(double value, const TopoDS_Shape& line) override;
    DPKHandle CreateHorizontality(DPKHandle object) override;
    DPKHandle CreateHorizontality(const TopoDS_Shape& object) override;
    DPKHandle CreateVerticality(DPKHandle object) override;
    DPKHandle CreateVerticality(const TopoDS_Shape& object) override;
    DPKHandle CreateAngle(double value, DPKHandle first, DPKHandle second) override;
    DPKHandle CreateAngle(double value, const TopoDS_Shape& first, const TopoDS_Shape& second) override;
    DPKHandle CreatePerpendicularity(DPKHandle first, DPKHandle second) override;
    DPKHandle CreatePerpendicularity(const TopoDS_Shape& first, const TopoDS_Shape& second) override;
    DPKHandle CreateParallelity(DPKHandle first, DPKHandle second) override;
    DPKHandle CreateParallelity(const TopoDS_Shape& first, const TopoDS_Shape& second) override;
    DPKHandle CreateTangency(DPKHandle first, DPKHandle second) override;
    DPKHandle CreateTangency(const TopoDS_Shape& first, const TopoDS_Shape& second) override;
    DPKHandle CreateConcentric(DPKHandle first, DPKHandle second) override;
    DPKHandle CreateConcentric(const TopoDS_Shape& first, const TopoDS_Shape& second) override;
    DPKHandle CreateMidPoint(DPKHandle middle, DPKHandle first, DPKHandle second) override;
    DPKHandle CreateMidPoint(const TopoDS_Shape& middle, const TopoDS_Shape& first,
                             const TopoDS_Shape& second) override;
    DPKHandle CreateSymmetric(DPKHandle axis, DPKHandle first, DPKHandle second) override;
    DPKHandle CreateSymmetric(const TopoDS_Shape& axis, const TopoDS_Shape& first, const TopoDS_Shape& second) override;
    DPKHandle CreateEqualDistance(DPKHandle first, DPKHandle second, DPKHandle third, DPKHandle fourth) override;
    DPKHandle CreateEqualDistance(const TopoDS_Shape& first, const TopoDS_Shape& second, const TopoDS_Shape& third,
                                  const TopoDS_Shape& fourth) override;
    DPKHandle CreateRadius(double value, DPKHandle circle) override;
    DPKHandle CreateRadius(double value, const TopoDS_Shape& circle) override;
    DPKHandle CreateEqualRadius(DPKHandle first, DPKHandle second) override;
    DPKHandle CreateEqualRadius(const TopoDS_Shape& first, const TopoDS_Shape& second) override;
    DPKHandle CreateMajorRadius(double value, DPKHandle ellipse) override;
    DPKHandle CreateMajorRadius(double value, const TopoDS_Shape& ellipse) override;
    DPKHandle CreateMinorRadius(double value, DPKHandle ellipse) override;
    DPKHandle CreateMinorRadius(double value, const TopoDS_Shape& ellipse) override;
    DPKHandle CreateHorizontalDistance(double value, DPKHandle first, DPKHandle second) override;
    DPKHandle CreateHorizontalDistance(double value, const TopoDS_Shape& first, const TopoDS_Shape& second) override;
    DPKHandle CreateVerticalDistance(double value, DPKHandle first, DPKHandle second) override;
    DPKHandle CreateVerticalDistance(double value, const TopoDS_Shape& first, const TopoDS_Shape& second) override;

    DPKHandle CreateCurveDependency(DPKHandle curve, DPKHandle point) override;
    int RemoveDependencies(DPKHandle curve) override;
    int AddToRigidSet(DPKHandle set, DPKHandle object) override;
    int RemoveFromRigidSet(DPKHandle set, DPKHandle object) override;

    int GetGeometryCount() override;
    DPKHandle GetFirstGeometry() override;
    DPKHandle GetNextGeometry() override;
    int GetConstraintCount() override;
    DPKHandle GetFirstConstraint() override;
    DPKHandle GetNextConstraint() override;
    int GetObjectFlag(DPKHandle object) override;
    bool IsMissed(DPKHandle constraint) override;
    int GetRigidSetCount() override;
    DPKHandle GetFirstRigidSet() override;
    DPKHandle GetNextRigidSet() override;
    const TopoDS_Shape* FindShape(DPKHandle geometry) override;
    int GetConstraintInfo(DPKHandle constraint, DPKTestConstraintKind& kind, double& value, DPKHandle& first,
                          DPKHandle& second, DPKHandle& third, DPKHandle& fourth) override;
    int GetRigidSetSize(DPKHandle set) override;
    DPKHandle GetRigidSetMember(DPKHandle set, int index) override;
    bool IsGeometry(DPKHandle object) override;
    bool IsConstraint(DPKHandle object) override;
    bool IsRigidSet(DPKHandle object) override;

    int Solve() override;
    int MoveObjects(int count, const DPKHandle* objects, double dx, double dy) override;
    AdapterStatus GetStatus() override { return status_; }
    int MovePointTo(DPKHandle point, double x, double y) override;

    int SetLocation(DPKHandle object, double x, double y) override;
    int SetDirection(DPKHandle object, double x, double y) override;
    int SetRadius(DPKHandle circle, double radius) override;
    int SetMajorRadius(DPKHandle ellipse, double radius) override;
    int SetMinorRadius(DPKHandle ellipse, double radius) override;
    int SetConstraintValue(DPKHandle constraint, double value) override;

    int GetChangedCount() override;
    DPKHandle GetFirstChanged() override;
    DPKHandle GetNextChanged() override;
    bool HasMoreChanged() override;
    void ClearChanged() override;

    DPKAbortCallback SetAbortCallback(DPKAbortCallback callback, void* userData) override;
    int SaveToFile(const char* path) override;
    int LoadFromFile(const char* path) override;

    // After the operations that callers built elsewhere know.
    virtual ~OCDPKSolver();

private:
    struct Record {
        TopoDS_Shape shape;
        std::vector<DPKHandle> ends;  // of a segment or arc: its points, in the order of its vertices
        std::vector<DPKHandle> users; // of a point: edges that end there, splines that pass through it
        std::unique_ptr<OCDPKCurve> curve;
    };
    struct SameShape {
        std::size_t operator()(const TopoDS_Shape& shape) const {
            return static_cast<std::size_t>(TopTools_ShapeMapHasher::HashCode(shape, IntegerLast()));
        }
        bool operator()(const TopoDS_Shape& a, const TopoDS_Shape& b) const { return a.IsSame(b); }
    };
    struct Dependency {
        DPKHandle curve;
        DPKHandle object; // the solver's
    };
    class Rebuild;

    DPKHandle Created(DPKHandle object);
    template <class Create, class... Shapes>
    DPKHandle CreateByShapes(const Create& create, const Shapes&... shapes);

    Record* Find(DPKHandle object);
    DPKHandle FindHandle(const TopoDS_Shape& shape) const;
    void AddRecord(DPKHandle object, const TopoDS_Shape& shape);
    void ReplaceShape(DPKHandle object, Record& record, const TopoDS_Shape& shape);
    void ForgetShape(DPKHandle object, const TopoDS_Shape& shape);
    DPKHandle AddEdge(const TopoDS_Shape& edge);
    void AttachEnds(DPKHandle edge);
    void AddLoadedShape(DPKHandle object);
    TopoDS_Shape MakeLoadedShape(DPKHandle object);
    int UpdateEdge(DPKHandle object, const EdgeCurve& old, const EdgeCurve& now);

    bool Take(int result, uint32_t state);
    int SetParams(DPKHandle object, uint32_t index, std::initializer_list<double> values);
    bool OrderRadii();
    bool SolvePending();
    void NoteMoved();
    int ReadBack();
    gp_Pnt2d Place(DPKHandle object) const;

    TopoDS_Face face_;
    gp_Pln plane_;
    DPKContext context_;
    AdapterStatus status_ = AdapterStatus::Solved;
    DPKAbortCallback abortCallback_ = nullptr;
    void* abortData_ = nullptr;

    std::unordered_map<DPKHandle, Record> records_;
    std::unordered_multimap<TopoDS_Shape, DPKHandle, SameShape, SameShape> handles_;
    std::multimap<DPKHandle, Dependency> dependencies_; // by point
    std::set<DPKHandle> moved_;                         // the solver has them elsewhere than their shapes
    std::set<DPKHandle> changed_;

    std::set<DPKHandle>::const_iterator changedCursor_ = changed_.end();
    DPKHandle geometryCursor_ = 0;
    DPKHandle constraintCursor_ = 0;
    DPKHandle rigidSetCursor_ = 0;
};
