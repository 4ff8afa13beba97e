/*
 * Translates calls about sketch shapes into calls on a solver context, and keeps the two sides
 * matched. The constraint calls defined here go through one template, which turns shapes into
 * handles with AddShape and then calls the solver's function with the context in front. One table
 * leads from a handle to its shape, end points and curve, another from a shape back to its
 * handles, so a change to one has to reach the other. Objects that moved and objects that changed
 * are noted in separate sets, and the changed ones are walked with a cursor. A zero handle stands
 * for failure or for the end of a walk.
 */
#pragma once
// The one implementation of DPK_SolverEx.
//
// A segment is a line, two points and their incidences in the solver; an arc is a circle or ellipse with its points.
// How far the edge reaches along its curve isn't given to the solver: it follows from the solved points.
//
// After a solve every object that moved gets a new shape. An edge is built anew between the places of its end points,
// so it is also due when only one of these moved. Edges that share a vertex go on sharing it.
//
// OCDPKSolver.cpp hands objects over; solving.cpp, read_back.cpp, questions.cpp and exchange_files.cpp do the rest.

#include "sketch/adapter/DPK_SolverEx.h"
#include "sketch/adapter/OCDPKCurve.h"

#include <TopTools_ShapeMapHasher.hxx>
#include <gp_Ax2.hxx>

#include <map>
#include <memory>
#include <set>
#include <tuple>
#include <unordered_map>
#include <vector>

class OCDPKSolver : public DPK_SolverEx {
public:
    explicit OCDPKSolver(const TopoDS_Face& face);
    // Copying would leave two objects with one context_, and LoadFromFile removes the context that
    // it replaces. A copied changedCursor_ would also point into the other object's set.
    OCDPKSolver(const OCDPKSolver&) = delete;
    OCDPKSolver& operator=(const OCDPKSolver&) = delete;

    int RemoveObject(DPKHandle object) override;
    DPKHandle AddShape(const TopoDS_Shape& shape) override;
    DPKHandle CreateRigidSet() override;
    int UpdateObject(DPKHandle object, const TopoDS_Shape& shape) override;

    // A handle goes to the solver as it is, so it must belong to the present context. Zero isn't
    // caught on the way: the solver gets it, and its answer decides.
    DPKHandle CreateFixation(DPKHandle object) override { return Create(DPKCreateFixation, object); }
    // The shape goes through AddShape first. What that adds stays in the solver even when the
    // constraint is then refused.
    DPKHandle CreateFixation(const TopoDS_Shape& object) override { return Create(DPKCreateFixation, object); }
    // Create keeps the order of its arguments, so the value has to stand before the handles here
    // too. A distance of 5 between handles 7 and 9 becomes DPKCreateDistance(context_, 5, 7, 9).
    DPKHandle CreateDistance(double value, DPKHandle first, DPKHandle second) override {
        return Create(DPKCreateDistance, value, first, second);
    }
    DPKHandle CreateDistance(double value, const TopoDS_Shape& first, const TopoDS_Shape& second) override {
        return Create(DPKCreateDistance, value, first, second);
    }
    DPKHandle CreateIncidence(DPKHandle first, DPKHandle second) override {
        return Create(DPKCreateIncidence, first, second);
    }
    DPKHandle CreateIncidence(const TopoDS_Shape& first, const TopoDS_Shape& second) override {
        return Create(DPKCreateIncidence, first, second);
    }
    DPKHandle CreateAngleOX(double value, DPKHandle line) override { return Create(DPKCreateAngleOX, value, line); }
    DPKHandle CreateAngleOX(double value, const TopoDS_Shape& line) override {
        return Create(DPKCreateAngleOX, value, line);
    }
    DPKHandle CreateHorizontality(DPKHandle object) override { return Create(DPKCreateHorizontality, object); }
    DPKHandle CreateHorizontality(const TopoDS_Shape& object) override {
        return Create(DPKCreateHorizontality, object);
    }
    DPKHandle CreateVerticality(DPKHandle object) override { return Create(DPKCreateVerticality, object); }
    DPKHandle CreateVerticality(const TopoDS_Shape& object) override { return Create(DPKCreateVerticality, object); }
    DPKHandle CreateAngle(double value, DPKHandle first, DPKHandle second) override {
        return Create(DPKCreateAngle, value, first, second);
    }
    DPKHandle CreateAngle(double value, const TopoDS_Shape& first, const TopoDS_Shape& second) override {
        return Create(DPKCreateAngle, value, first, second);
    }
    DPKHandle CreatePerpendicularity(DPKHandle first, DPKHandle second) override {
        return Create(DPKCreatePerpendicularity, first, second);
    }
    DPKHandle CreatePerpendicularity(const TopoDS_Shape& first, const TopoDS_Shape& second) override {
        return Create(DPKCreatePerpendicularity, first, second);
    }
    DPKHandle CreateParallelity(DPKHandle first, DPKHandle second) override {
        return Create(DPKCreateParallelity, first, second);
    }
    DPKHandle CreateParallelity(const TopoDS_Shape& first, const TopoDS_Shape& second) override {
        return Create(DPKCreateParallelity, first, second);
    }
    DPKHandle CreateTangency(DPKHandle first, DPKHandle second) override {
        return Create(DPKCreateTangency, first, second);
    }
    DPKHandle CreateTangency(const TopoDS_Shape& first, const TopoDS_Shape& second) override {
        return Create(DPKCreateTangency, first, second);
    }
    DPKHandle CreateConcentric(DPKHandle first, DPKHandle second) override {
        return Create(DPKCreateConcentric, first, second);
    }
    DPKHandle CreateConcentric(const TopoDS_Shape& first, const TopoDS_Shape& second) override {
        return Create(DPKCreateConcentric, first, second);
    }
    // The middle goes first, but GetConstraintInfo hands it back third. Whoever recreates a
    // constraint from that answer must put it in front again.
    DPKHandle CreateMidPoint(DPKHandle middle, DPKHandle first, DPKHandle second) override {
        return Create(DPKCreateMidPoint, middle, first, second);
    }
    DPKHandle CreateMidPoint(const TopoDS_Shape& middle, const TopoDS_Shape& first,
                             const TopoDS_Shape& second) override {
        return Create(DPKCreateMidPoint, middle, first, second);
    }
    // As with the mid point, the order differs from the answer of GetConstraintInfo: axis, first,
    // second comes back as first, second, axis.
    DPKHandle CreateSymmetric(DPKHandle axis, DPKHandle first, DPKHandle second) override {
        return Create(DPKCreateSymmetric, axis, first, second);
    }
    DPKHandle CreateSymmetric(const TopoDS_Shape& axis, const TopoDS_Shape& first,
                              const TopoDS_Shape& second) override {
        return Create(DPKCreateSymmetric, axis, first, second);
    }
    // The one constraint here with four objects; it is why GetConstraintInfo has four outputs.
    DPKHandle CreateEqualDistance(DPKHandle first, DPKHandle second, DPKHandle third, DPKHandle fourth) override {
        return Create(DPKCreateEqualDistance, first, second, third, fourth);
    }
    DPKHandle CreateEqualDistance(const TopoDS_Shape& first, const TopoDS_Shape& second, const TopoDS_Shape& third,
                                  const TopoDS_Shape& fourth) override {
        return Create(DPKCreateEqualDistance, first, second, third, fourth);
    }
    DPKHandle CreateRadius(double value, DPKHandle circle) override { return Create(DPKCreateRadius, value, circle); }
    DPKHandle CreateRadius(double value, const TopoDS_Shape& circle) override {
        return Create(DPKCreateRadius, value, circle);
    }
    DPKHandle CreateEqualRadius(DPKHandle first, DPKHandle second) override {
        return Create(DPKCreateEqualRadius, first, second);
    }
    DPKHandle CreateEqualRadius(const TopoDS_Shape& first, const TopoDS_Shape& second) override {
        return Create(DPKCreateEqualRadius, first, second);
    }
    DPKHandle CreateMajorRadius(double value, DPKHandle ellipse) override {
        return Create(DPKCreateMajorRadius, value, ellipse);
    }
    DPKHandle CreateMajorRadius(double value, const TopoDS_Shape& ellipse) override {
        return Create(DPKCreateMajorRadius, value, ellipse);
    }
    DPKHandle CreateMinorRadius(double value, DPKHandle ellipse) override {
        return Create(DPKCreateMinorRadius, value, ellipse);
    }
    DPKHandle CreateMinorRadius(double value, const TopoDS_Shape& ellipse) override {
        return Create(DPKCreateMinorRadius, value, ellipse);
    }
    DPKHandle CreateHorizontalDistance(double value, DPKHandle first, DPKHandle second) override {
        return Create(DPKCreateHorizontalDistance, value, first, second);
    }
    DPKHandle CreateHorizontalDistance(double value, const TopoDS_Shape& first, const TopoDS_Shape& second) override {
        return Create(DPKCreateHorizontalDistance, value, first, second);
    }
    DPKHandle CreateVerticalDistance(double value, DPKHandle first, DPKHandle second) override {
        return Create(DPKCreateVerticalDistance, value, first, second);
    }
    DPKHandle CreateVerticalDistance(double value, const TopoDS_Shape& first, const TopoDS_Shape& second) override {
        return Create(DPKCreateVerticalDistance, value, first, second);
    }

    DPKHandle CreateCurveDependency(DPKHandle curve, DPKHandle point) override;
    int RemoveDependencies(DPKHandle curve) override;
    int AddToRigidSet(DPKHandle set, DPKHandle object) override;
    int RemoveFromRigidSet(DPKHandle set, DPKHandle object) override;

    int GetGeometryCount() override;
    // A walk over the geometry ends with 0, which LoadFromFile relies on. Its place is kept in the
    // solver, with one cursor for each kind of object, so walks over the same kind can't be
    // nested.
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
    // Tells how the last operation that set it went. A constraint that is created without trouble
    // leaves it alone, so the returned handle, not this, shows whether a Create call succeeded.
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

    // The callback and its data are also kept in members, because a context that LoadFromFile
    // brings in has to be given them anew.
    DPKAbortCallback SetAbortCallback(DPKAbortCallback callback, void* userData) override;
    int SaveToFile(const char* path) override;
    int LoadFromFile(const char* path) override;

    // After the operations that callers built elsewhere know.
    virtual ~OCDPKSolver();

private:
    // What the adapter knows of one object beyond the solver's own values. The unique_ptr makes it
    // movable but not copyable.
    struct Record {
        TopoDS_Shape shape;
        std::vector<DPKHandle> ends;  // of a segment or arc: its points, in the order of its vertices
        std::vector<DPKHandle> users; // of a point: edges that end there, splines that pass through it
        // The solver holds the address of this curve as the object's user data. Moving the pointer
        // into a record keeps that address good; replacing the curve by a copy wouldn't.
        std::unique_ptr<OCDPKCurve> curve;
    };
    // Hash and equality of handles_ in one type. IsSame ignores orientation, so an edge and its
    // reversed copy lead to the same handles.
    struct SameShape {
        std::size_t operator()(const TopoDS_Shape& shape) const {
            // The hash must ignore orientation as well, or equal shapes would land in different
            // buckets. It is made from the underlying shape and its location, and is positive, so
            // the cast loses nothing.
            return static_cast<std::size_t>(TopTools_ShapeMapHasher::HashCode(shape, IntegerLast()));
        }
        bool operator()(const TopoDS_Shape& a, const TopoDS_Shape& b) const { return a.IsSame(b); }
    };
    // An entry of dependencies_, which is keyed by the point: the curve that depends on it and the
    // object that stands for this in the solver.
    struct Dependency {
        DPKHandle curve;
        DPKHandle object; // the solver's
    };
    // Nested so that its definition can use Record and the other private members.
    class Rebuild;

    // Calls the solver's function with these handles or shapes, a value before them. Shapes are added from left to
    // right; one that the solver can't take ends it.
    template <class Function, class... Arguments>
    DPKHandle Create(Function function, const Arguments&... arguments) {
        // Shared by the calls of take below: once a shape has failed, the later ones aren't added.
        bool areTaken = true;
        // Only an argument whose static type is exactly TopoDS_Shape is added. A TopoDS_Edge would
        // pass through unchanged, so callers hand over references to the base type, as the
        // overloads above do.
        const auto take = [&]<class T>(const T& argument) {
            if constexpr (std::is_same_v<T, TopoDS_Shape>) {
                // After a failure this gives 0 without calling AddShape, and the next line then
                // keeps areTaken false.
                const DPKHandle object = areTaken ? AddShape(argument) : 0;
                areTaken = object != 0;
                return object;
            } else {
                return argument;
            }
        };
        // The braces matter: they evaluate their elements from left to right, whereas the
        // arguments of an ordinary function call have no fixed order. The shapes could then be
        // added in another order, and the stop at the first failure would be lost.
        const std::tuple taken{context_, take(arguments)...};
        // Has to come before the call, as the tuple holds a zero handle now. The status isn't
        // touched, and shapes added before the failing one stay.
        if (!areTaken) return 0;
        // Unpacks the tuple into the parameters, so one template serves functions with one to four
        // handles, with or without a value.
        const DPKHandle created = std::apply(function, taken);
        if (!created) status_ = AdapterStatus::Refused;
        return created;
    }

    // Null for an object without a record, which can happen: a loaded object whose values make no
    // shape may have none.
    Record* Find(DPKHandle object);
    DPKHandle FindHandle(const TopoDS_Shape& shape) const;
    // For a loaded object with a curve, the record is there already when this is called, and holds
    // that curve.
    void AddRecord(DPKHandle object, const TopoDS_Shape& shape);
    void ReplaceShape(DPKHandle object, Record& record, const TopoDS_Shape& shape);
    void ForgetShape(DPKHandle object, const TopoDS_Shape& shape);
    DPKHandle AddEdge(const TopoDS_Shape& edge);
    void AttachEnds(DPKHandle edge);
    void AddLoadedShape(DPKHandle object);
    // May throw Standard_Failure or give a null shape; AddLoadedShape deals with both.
    TopoDS_Shape MakeLoadedShape(DPKHandle object);
    int UpdateEdge(DPKHandle object, const EdgeCurve& old, const EdgeCurve& now);

    bool Take(int result, uint32_t state);
    int SetParams(DPKHandle object, uint32_t index, std::initializer_list<double> values);
    int ApplyChanges();
    int Finish(int result);
    bool OrderRadii();
    bool IsUpToDate() const;
    bool SolvePending();
    void NoteMoved();
    int ReadBack();
    // In the coordinates of the sketch plane. For lines, circles and ellipses it is their
    // location, and MakeLoadedShape reads their further values from index 2 on.
    gp_Pnt2d Place(DPKHandle object) const;

    TopoDS_Face face_;
    gp_Pln plane_;
    // LoadFromFile puts another context here, after which handles from before mean nothing.
    DPKContext context_;
    AdapterStatus status_ = AdapterStatus::Solved;
    bool hasEdits_ = false; // of values and rigid sets, since the last solve
    DPKAbortCallback abortCallback_ = nullptr;
    void* abortData_ = nullptr;

    // A Record* stays good while other records are added, since the map doesn't move its elements,
    // but not after its own record is erased or the map is cleared.
    std::unordered_map<DPKHandle, Record> records_;
    // The way back from a shape, with room for several handles to one shape. The shape is the key,
    // so an object that gets a new one needs a new entry.
    std::unordered_multimap<TopoDS_Shape, DPKHandle, SameShape, SameShape> handles_;
    // One point can have several entries, one for each curve that depends on it.
    std::multimap<DPKHandle, Dependency> dependencies_; // by point
    std::set<DPKHandle> moved_;                         // the solver has them elsewhere than their shapes
    // Must be declared before changedCursor_, which is initialised from its end().
    std::set<DPKHandle> changed_;

    // Inserting into the set leaves this valid, but erasing the element it stands on doesn't.
    std::set<DPKHandle>::const_iterator changedCursor_ = changed_.end();
    // This cursor and the next two hold handles, with 0 for no object.
    DPKHandle geometryCursor_ = 0;
    DPKHandle constraintCursor_ = 0;
    DPKHandle rigidSetCursor_ = 0;
};
