#pragma once
// The solver as the sketch program sees it: it takes the vertices and edges of a sketch face, holds the constraints
// between them, solves or drags, and gives new shapes for what moved.
//
//     DPK_SolverEx* solver = OCDPKCreateSolver(face);
//     const DPKHandle segment = solver->AddShape(edge);
//     solver->CreateHorizontality(segment);
//     if (solver->Solve())
//         for (DPKHandle moved = solver->GetFirstChanged(); solver->HasMoreChanged(); moved = solver->GetNextChanged())
//             ... solver->FindShape(moved) ...
//     solver->ClearChanged();
//     OCDPKDeleteSolver(solver);
//
// Operations with an int result answer 0 when they failed; GetStatus then says why. Handle 0 is none.

#include "solver/api/DPKPublicAPI.h"

#include <TopoDS_Face.hxx>
#include <TopoDS_Shape.hxx>

// How the last operation that sets a status ended.
enum class AdapterStatus : int {
    Solved = 0,
    Refused = 1,         // a handle of another kind, or the solver refused the object
    UnknownShape = 2,    // neither vertex nor edge, or a kind of curve the solver isn't given
    UnusableValue = 3,   // a solved value is infinite
    Stopped = 5,         // by the abort callback
    NotSatisfied = 6,    // solved, but some constraint doesn't hold
    EdgeNotBuilt = 9,    // the solved places give no edge
    InvalidRequest = 10, // the solver didn't understand its model
};

// The kinds of constraints as the sketch program numbers them.
enum class DPKTestConstraintKind : int {
    Radius = 0,
    MinorRadius = 1,
    MajorRadius = 2,
    Tangency = 3,
    Parallel = 4,
    Perpendicular = 5,
    Concentric = 6,
    Coincidence = 7,
    Distance = 8,
    Angle = 9,
    EqualRadii = 10,
    Symmetry = 11,
    MidPoint = 12,
    EqualDistance = 13,
    Fix = 14,
    Vertical = 15,
    Horizontal = 16,
    AngleOX = 17,
    VerticalDistance = 18,
    HorizontalDistance = 19,
};

class DPK_Solver {
protected:
    ~DPK_Solver() = default;
};

// The operations stand in the order in which separately built callers expect them.
class DPK_SolverEx : public DPK_Solver {
public:
    virtual int RemoveObject(DPKHandle object) = 0;
    // The handle it already has, or a new one. The ends of a segment or arc become points that lie on it.
    virtual DPKHandle AddShape(const TopoDS_Shape& shape) = 0;
    virtual DPKHandle CreateRigidSet() = 0;
    // The shape was edited outside: sends the solver what differs. 1: something did.
    virtual int UpdateObject(DPKHandle object, const TopoDS_Shape& shape) = 0;

    // Constraints: by handles, and by shapes that are added where they are new.
    virtual DPKHandle CreateFixation(DPKHandle object) = 0;
    virtual DPKHandle CreateFixation(const TopoDS_Shape& object) = 0;
    virtual DPKHandle CreateDistance(double value, DPKHandle first, DPKHandle second) = 0;
    virtual DPKHandle CreateDistance(double value, const TopoDS_Shape& first, const TopoDS_Shape& second) = 0;
    virtual DPKHandle CreateIncidence(DPKHandle first, DPKHandle second) = 0;
    virtual DPKHandle CreateIncidence(const TopoDS_Shape& first, const TopoDS_Shape& second) = 0;
    virtual DPKHandle CreateAngleOX(double value, DPKHandle line) = 0;
    virtual DPKHandle CreateAngleOX(double value, const TopoDS_Shape& line) = 0;
    virtual DPKHandle CreateHorizontality(DPKHandle object) = 0;
    virtual DPKHandle CreateHorizontality(const TopoDS_Shape& object) = 0;
    virtual DPKHandle CreateVerticality(DPKHandle object) = 0;
    virtual DPKHandle CreateVerticality(const TopoDS_Shape& object) = 0;
    virtual DPKHandle CreateAngle(double value, DPKHandle first, DPKHandle second) = 0;
    virtual DPKHandle CreateAngle(double value, const TopoDS_Shape& first, const TopoDS_Shape& second) = 0;
    virtual DPKHandle CreatePerpendicularity(DPKHandle first, DPKHandle second) = 0;
    virtual DPKHandle CreatePerpendicularity(const TopoDS_Shape& first, const TopoDS_Shape& second) = 0;
    virtual DPKHandle CreateParallelity(DPKHandle first, DPKHandle second) = 0;
    virtual DPKHandle CreateParallelity(const TopoDS_Shape& first, const TopoDS_Shape& second) = 0;
    virtual DPKHandle CreateTangency(DPKHandle first, DPKHandle second) = 0;
    virtual DPKHandle CreateTangency(const TopoDS_Shape& first, const TopoDS_Shape& second) = 0;
    virtual DPKHandle CreateConcentric(DPKHandle first, DPKHandle second) = 0;
    virtual DPKHandle CreateConcentric(const TopoDS_Shape& first, const TopoDS_Shape& second) = 0;
    virtual DPKHandle CreateMidPoint(DPKHandle middle, DPKHandle first, DPKHandle second) = 0;
    virtual DPKHandle CreateMidPoint(const TopoDS_Shape& middle, const TopoDS_Shape& first,
                                     const TopoDS_Shape& second) = 0;
    virtual DPKHandle CreateSymmetric(DPKHandle axis, DPKHandle first, DPKHandle second) = 0;
    virtual DPKHandle CreateSymmetric(const TopoDS_Shape& axis, const TopoDS_Shape& first,
                                      const TopoDS_Shape& second) = 0;
    virtual DPKHandle CreateEqualDistance(DPKHandle first, DPKHandle second, DPKHandle third, DPKHandle fourth) = 0;
    virtual DPKHandle CreateEqualDistance(const TopoDS_Shape& first, const TopoDS_Shape& second,
                                          const TopoDS_Shape& third, const TopoDS_Shape& fourth) = 0;
    virtual DPKHandle CreateRadius(double value, DPKHandle circle) = 0;
    virtual DPKHandle CreateRadius(double value, const TopoDS_Shape& circle) = 0;
    virtual DPKHandle CreateEqualRadius(DPKHandle first, DPKHandle second) = 0;
    virtual DPKHandle CreateEqualRadius(const TopoDS_Shape& first, const TopoDS_Shape& second) = 0;
    virtual DPKHandle CreateMajorRadius(double value, DPKHandle ellipse) = 0;
    virtual DPKHandle CreateMajorRadius(double value, const TopoDS_Shape& ellipse) = 0;
    virtual DPKHandle CreateMinorRadius(double value, DPKHandle ellipse) = 0;
    virtual DPKHandle CreateMinorRadius(double value, const TopoDS_Shape& ellipse) = 0;
    virtual DPKHandle CreateHorizontalDistance(double value, DPKHandle first, DPKHandle second) = 0;
    virtual DPKHandle CreateHorizontalDistance(double value, const TopoDS_Shape& first, const TopoDS_Shape& second) = 0;
    virtual DPKHandle CreateVerticalDistance(double value, DPKHandle first, DPKHandle second) = 0;
    virtual DPKHandle CreateVerticalDistance(double value, const TopoDS_Shape& first, const TopoDS_Shape& second) = 0;

    // Ties a spline to the points through which it passes, one call for each in their order.
    virtual DPKHandle CreateCurveDependency(DPKHandle curve, DPKHandle point) = 0;
    virtual int RemoveDependencies(DPKHandle curve) = 0;

    virtual int AddToRigidSet(DPKHandle set, DPKHandle object) = 0;
    virtual int RemoveFromRigidSet(DPKHandle set, DPKHandle object) = 0;

    virtual int GetGeometryCount() = 0;
    virtual DPKHandle GetFirstGeometry() = 0;
    virtual DPKHandle GetNextGeometry() = 0;
    virtual int GetConstraintCount() = 0;
    virtual DPKHandle GetFirstConstraint() = 0;
    virtual DPKHandle GetNextConstraint() = 0;
    // 1 marks a constraint that is surplus or in conflict.
    virtual int GetObjectFlag(DPKHandle object) = 0;
    // The last solve found no solution, and it is this constraint that doesn't hold.
    virtual bool IsMissed(DPKHandle constraint) = 0;
    virtual int GetRigidSetCount() = 0;
    virtual DPKHandle GetFirstRigidSet() = 0;
    virtual DPKHandle GetNextRigidSet() = 0;
    // Null for what has no shape. Stays valid until the object's shape changes.
    virtual const TopoDS_Shape* FindShape(DPKHandle geometry) = 0;
    // Missing arguments are 0. A mid point and the axis of a symmetry stand third.
    virtual int GetConstraintInfo(DPKHandle constraint, DPKTestConstraintKind& kind, double& value, DPKHandle& first,
                                  DPKHandle& second, DPKHandle& third, DPKHandle& fourth) = 0;
    virtual int GetRigidSetSize(DPKHandle set) = 0;
    virtual DPKHandle GetRigidSetMember(DPKHandle set, int index) = 0;
    virtual bool IsGeometry(DPKHandle object) = 0;
    virtual bool IsConstraint(DPKHandle object) = 0;
    virtual bool IsRigidSet(DPKHandle object) = 0;

    virtual int Solve() = 0;
    virtual int MoveObjects(int count, const DPKHandle* objects, double dx, double dy) = 0;
    virtual AdapterStatus GetStatus() = 0;
    virtual int MovePointTo(DPKHandle point, double x, double y) = 0;

    // Values for the next solve.
    virtual int SetLocation(DPKHandle object, double x, double y) = 0;
    virtual int SetDirection(DPKHandle object, double x, double y) = 0;
    virtual int SetRadius(DPKHandle circle, double radius) = 0;
    virtual int SetMajorRadius(DPKHandle ellipse, double radius) = 0;
    virtual int SetMinorRadius(DPKHandle ellipse, double radius) = 0;
    virtual int SetConstraintValue(DPKHandle constraint, double value) = 0;

    // Objects whose shapes were replaced since ClearChanged.
    virtual int GetChangedCount() = 0;
    virtual DPKHandle GetFirstChanged() = 0;
    virtual DPKHandle GetNextChanged() = 0;
    virtual bool HasMoreChanged() = 0;
    virtual void ClearChanged() = 0;

    // Asked during a solve; a non-zero answer stops it. Answers the previous callback.
    virtual DPKAbortCallback SetAbortCallback(DPKAbortCallback callback, void* userData) = 0;

    virtual int SaveToFile(const char* path) = 0;
    // Replaces everything. Lines come back infinite, circles and ellipses full, with their ends as points of their own.
    virtual int LoadFromFile(const char* path) = 0;

protected:
    ~DPK_SolverEx() = default;
};

// The face is plane; everything given to the solver lies on it.
DPK_SolverEx* OCDPKCreateSolver(const TopoDS_Face& face);
void OCDPKDeleteSolver(DPK_SolverEx* solver);
