// Long random sessions: objects of every kind come and go, values change, things are dragged and solved in between.
// Nothing may crash or leak, numbers stay finite, and a solve never claims more than the geometry shows.

#include "solver/api/tests/support/Sketch.h"

#include <cstdlib>
#include <iterator>
#include <random>

namespace {

// Puts one solver context through a random series of edits. Run draws one weighted action per
// step, and the actions pass handles drawn by Any and AnyGeometry to the solver, so calls that
// make no sense are part of a session and their results go unchecked. The checks come after Drag
// and Solve: CheckNumbers looks for values that are not finite, and Solve measures distances too.
// The ranges of some draws follow the object counts, so a seed repeats a session only while the
// solver answers alike.
class Session {
public:
    explicit Session(unsigned seed) : random_(seed) {}
    ~Session() { DPKRemoveContext(context_); }

    void Run(int steps) {
        using Action = void (Session::*)();
        // The weights sum to 100, to match Below(100); with a smaller sum some steps would do
        // nothing. A choice of 55 falls to 45, 5 and 3, then to -7, which picks Edit.
        static constexpr struct {
            int weight;
            Action action;
        } actions[] = {{10, &Session::AddGeometry}, {40, &Session::AddConstraint}, {2, &Session::Remove},
                       {10, &Session::Edit},        {5, &Session::EditRigidSet},   {10, &Session::Drag},
                       {23, &Session::Solve}};
        for (int step = 0; step < steps && !testing::Test::HasFailure(); ++step) {
            int choice = Below(100);
            for (const auto& [weight, action] : actions)
                if ((choice -= weight) < 0) {
                    (this->*action)();
                    break;
                }
        }
    }

private:
    int Below(int n) { return std::uniform_int_distribution<int>(0, n - 1)(random_); }
    double Real(double size) { return std::uniform_real_distribution<double>(-size, size)(random_); }
    // Mostly an object, sometimes nothing.
    DPKHandle Any() { return static_cast<DPKHandle>(Below(DPKGetObjectCount(context_, DPK_ANY_OBJECT, 0) + 3)); }

    DPKHandle Create(int32_t kind, const std::vector<double>& reals, const std::vector<DPKHandle>& references,
                     const std::vector<int32_t>& integers = {}) {
        return DPKCreateObject(context_, kind, 0, int32_t(reals.size()), reals.data(), int32_t(references.size()),
                               references.data(), int32_t(integers.size()), integers.data());
    }

    void AddGeometry() {
        switch (Below(7)) {
        case 0:
        case 1:
            Create(DPK_POINT, {Real(9), Real(9)}, {});
            break;
        case 2:
            Create(DPK_LINE, {Real(9), Real(9), Real(1), Real(1)}, {});
            break;
        case 3:
            Create(DPK_CIRCLE, {Real(9), Real(9), 0.1 + std::abs(Real(3))}, {});
            break;
        case 4:
            // The last two numbers lie from 2 to 4 and from 1 to 2, so the first of them is never
            // the smaller one.
            Create(DPK_ELLIPSE, {Real(9), Real(9), Real(1), Real(1), 3 + Real(1), 1.5 + Real(0.5)}, {});
            break;
        case 5:
            Create(DPK_RIGID_SET, {}, {Any(), Any(), Any()});
            break;
        default:
            AddPolyline();
            break;
        }
    }

    void AddPolyline() {
        std::vector<DPKHandle> parts;
        const int points = 2 + Below(3);
        for (int i = 0; i < points; ++i) parts.push_back(Create(DPK_POINT, {Real(9), Real(9)}, {}));
        // Points fill the first places and segments go behind them, so parts[i] still names a
        // point while the list grows. Three points give p0, p1, p2, then the segments p0-p1 and
        // p1-p2, which share p1.
        for (int i = 0; i + 1 < points; ++i) parts.push_back(Create(DPK_SEGMENT, {}, {parts[i], parts[i + 1]}, {0}));
        if (Below(4)) Create(DPK_POLYLINE, {}, parts, {0});
    }

    // Mostly one that makes sense, sometimes with any number of any arguments.
    void AddConstraint() {
        struct Shape {
            int32_t kind;
            int reals, references;
        };
        // DPK_DISTANCE stands here twice, which gives it 2 chances in 21; it is the kind that
        // Solve measures.
        static constexpr Shape shapes[] = {
            {DPK_FIXATION, 0, 1},
            {DPK_INCIDENCE, 0, 2},
            {DPK_DISTANCE, 1, 2},
            {DPK_ANGLE, 1, 2},
            {DPK_ANGLE_OX, 1, 1},
            {DPK_TANGENCY, 0, 2},
            {DPK_HORIZONTALITY, 0, 1},
            {DPK_VERTICALITY, 0, 1},
            {DPK_PERPENDICULARITY, 0, 2},
            {DPK_PARALLELITY, 0, 2},
            {DPK_CONCENTRIC, 0, 2},
            {DPK_MID_POINT, 0, 3},
            {DPK_SYMMETRIC, 0, 3},
            {DPK_EQUAL_DISTANCE, 0, 4},
            {DPK_GIVEN_RADIUS, 1, 1},
            {DPK_GIVEN_MAJOR_RADIUS, 1, 1},
            {DPK_GIVEN_MINOR_RADIUS, 1, 1},
            {DPK_EQUAL_RADIUS, 0, 2},
            {DPK_HORIZONTAL_DISTANCE, 1, 2},
            {DPK_VERTICAL_DISTANCE, 1, 2},
            {DPK_DISTANCE, 1, 2},
        };
        Shape shape = shapes[Below(std::size(shapes))];
        // Just the number of references changes, to 0 up to 4, which may happen to be the right
        // one; the reals stay as the kind wants them.
        if (Below(10) == 0) shape.references = Below(5);
        std::vector<double> reals(shape.reals, std::abs(Real(4)));
        std::vector<DPKHandle> references;
        for (int i = 0; i < shape.references; ++i) references.push_back(AnyGeometry());
        Create(shape.kind, reals, references);
    }

    // Walks 0 to count steps from the first object. With three objects, two steps reach the last
    // and a third runs off the end to 0, so a constraint sometimes gets no object.
    DPKHandle AnyGeometry() {
        DPKHandle found = DPKGetFirstObject(context_, DPK_ANY_GEOMETRY, 0);
        for (int i = Below(DPKGetObjectCount(context_, DPK_ANY_GEOMETRY, 0) + 1); i > 0; --i)
            found = DPKGetNextObject(context_, DPK_ANY_GEOMETRY, 0, found);
        return found;
    }

    void Remove() { DPKRemoveObject(context_, Any()); }

    void Edit() {
        const DPKHandle object = Any();
        const int params = DPKGetObjectParamCount(context_, object);
        // Below(0) would ask for a range that ends before it starts. The new value may be
        // negative, even for a radius.
        if (params > 0) DPKModifyObjectParamValue(context_, object, static_cast<uint32_t>(Below(params)), Real(6));
    }

    void EditRigidSet() {
        const DPKHandle members[] = {Any(), Any()};
        if (Below(2))
            DPKAddObjectsToRigidSet(context_, Any(), 2, members);
        else
            DPKRemoveObjectsFromRigidSet(context_, Any(), 2, members);
    }

    void Drag() {
        const DPKHandle moved[] = {Any(), Any()};
        DPKMoveObjects(context_, 2, moved, Real(2), Real(2));
        CheckNumbers();
    }

    void Solve() {
        DPKApplyChanges(context_);
        CheckNumbers();
        // A solve may fail, since random constraints can contradict each other; only a claim of
        // success is tested further.
        if (!(DPKGetStatus(context_) & DPK_STATUS_SATISFIED)) return;
        for (DPKHandle c = DPKGetFirstObject(context_, DPK_DISTANCE, DPK_STATE_SATISFIED); c;
             c = DPKGetNextObject(context_, DPK_DISTANCE, DPK_STATE_SATISFIED, c)) {
            const DPKHandle a = DPKGetObjectRef(context_, c, 0), b = DPKGetObjectRef(context_, c, 1);
            if (DPKGetObjectType(context_, a) != DPK_POINT || DPKGetObjectType(context_, b) != DPK_POINT) continue;
            const double distance = std::hypot(DPKGetObjectParam(context_, a, 0) - DPKGetObjectParam(context_, b, 0),
                                               DPKGetObjectParam(context_, a, 1) - DPKGetObjectParam(context_, b, 1));
            // Slightly more than the 1e-6 that the context was made with. The wanted value is read
            // back from the constraint, as Edit may have changed it.
            EXPECT_NEAR(distance, DPKGetObjectParam(context_, c, 0), 1.1e-6);
        }
    }

    void CheckNumbers() {
        for (DPKHandle object = DPKGetFirstObject(context_, DPK_ANY_GEOMETRY, 0); object;
             object = DPKGetNextObject(context_, DPK_ANY_GEOMETRY, 0, object))
            for (int i = 0; i < DPKGetObjectParamCount(context_, object); ++i)
                EXPECT_TRUE(std::isfinite(DPKGetObjectParam(context_, object, static_cast<uint32_t>(i))))
                    << "kind " << DPKGetObjectType(context_, object) << ", parameter " << i;
    }

    std::mt19937 random_;
    DPKContext context_ = DPKCreateContext(1e-6, 1e-6);
};

// SESSIONS=1000 for a long run.
TEST(RandomEdits, SessionsStaySound) {
    const char* sessions = std::getenv("SESSIONS");
    const unsigned count = sessions ? unsigned(std::atoi(sessions)) : 30;
    for (unsigned seed = 0; seed < count; ++seed) {
        SCOPED_TRACE(seed);
        // The session is a temporary: its context is removed at the end of this statement, before
        // the next seed starts.
        Session(seed).Run(400);
        // Run stops as soon as the test has a failure, so further sessions would do nothing.
        if (HasFailure()) break;
    }
}

} // namespace
