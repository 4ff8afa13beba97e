/*
 * Builds small drawings in a fixture, runs the dependency analysis and the solver on them, and
 * checks where points and curves end up. Points and curves join one input cluster beside a rigid
 * frame, and a curve gets one dependency per control point. The first solve analyses that cluster
 * and keeps the root it yields; a later one reuses this root with changed values. After both, the
 * result is moved back so that the frame stands where it was.
 */
#include "solver/core/DPKConstraintModel.h"
#include "solver/core/DPKGeometryModel.h"
#include "solver/core/DPKIntDependencyAnalyzer.h"

#include "solver/core/DPKIntPointLineDistance.h"
#include "solver/core/DPKIntPointsDistance.h"

#include <gtest/gtest.h>

#include <cmath>
#include <deque>

namespace {

// An external point, or a "curve" whose frame the application puts 1 above the middle of its control points.
class Geometry : public DPKGeometryModel, public DPKConstraintModel {
public:
    Geometry(DPKIntModel* model, double x, double y) : point(model, Geo2DPoint{x, y}), axis(model) {
        axis.SetValues(Geo2DLine{{0, 1}, y});
    }

    int GetIntObjectCount() const override { return controls.empty() ? 1 : 2; }
    DPKIntGeoObject* GetIntObject(int index, bool) const override {
        return index == 0 ? static_cast<DPKIntGeoObject*>(&point) : &axis;
    }
    // The exchange stores the new place and hands back the old one: a point going from x = 0 to x
    // = 3 gives a difference of -3 and so true. Moves up to 1e-9 count as none.
    bool UpdateFromSolution(double, double) override {
        const Geo2DPoint place = point.Place();
        return std::hypot(std::exchange(x, place.x) - place.x, std::exchange(y, place.y) - place.y) > 1e-9;
    }
    // Starts from a shift of 1 upwards without rotation and adds the mean of the controls: (0, 0)
    // and (4, 0) give (2, 1). It reads their x and y, not their internal points, so
    // UpdateFromSolution must have run on them first.
    void GetMotion(Geo2DMotion& motion) override {
        motion = {0, 1, 1, 0};
        for (const Geometry* control : controls) {
            motion.tx += control->x / static_cast<double>(controls.size());
            motion.ty += control->y / static_cast<double>(controls.size());
        }
        point.SetValues(Geo2DPoint{motion.tx, motion.ty});
        axis.SetValues(Geo2DLine{{0, 1}, motion.ty});
    }
    void SetMoved() override {}
    int GetConstraintCount() const override { return 1; }
    DPKConstraintModel& GetConstraintModel(int) const override { return const_cast<Geometry&>(*this); }

    void AddIntConstraint(DPKIntGenericConstraint*) override {}
    void RemoveIntConstraint(DPKIntGenericConstraint*) override {}
    void AddIncidence(DPKIntIncidencePointPoint*) override {}
    void RemoveIncidence(DPKIntIncidencePointPoint*) override {}
    int InitFromGeometry() override {
        // Keeps the place that the neighbour has at this moment, so that a test can tell whether
        // it was already final.
        if (neighbour) seen = neighbour->point.Place();
        return DPKDone;
    }

    mutable DPKIntPoint point;
    mutable DPKIntLine axis;
    std::vector<Geometry*> controls;
    const Geometry* neighbour = nullptr; // that its constraint looks at
    Geo2DPoint seen{};
    double x = 0, y = 0;
};

class Dependencies : public testing::Test {
protected:
    Dependencies() : tree(&model), input(tree.NewCluster()), frame(tree.NewCluster(DPKClusterRigidSet)) {
        model.SetFramePoint(&origin);
        model.SetFrameCluster(frame);
        frame->AddMember(&xAxis);
        frame->AddMember(&origin);
        input->AddMember(frame);
    }

    Geometry* point(double x, double y) {
        Geometry* geometry = &geometries.emplace_back(&model, x, y);
        // The constructor sets only the internal objects; this copies the place into x and y,
        // which are 0 until then.
        geometry->UpdateFromSolution(0, 0);
        input->AddMember(&geometry->point);
        return geometry;
    }
    Geometry* curve(std::vector<Geometry*> controls) {
        Geometry* geometry = point(0, 0);
        input->AddMember(&geometry->axis);
        for (Geometry* control : controls)
            input->AddDependency(&dependencies.emplace_back(&control->point, &geometry->point, control, geometry));
        geometry->controls = std::move(controls);
        return geometry;
    }
    void distance(Geometry* a, Geometry* b, double length) {
        variables.emplace_back(&model, length, true);
        constraints.push_back(std::make_unique<DPKIntPointsDistance>(&a->point, &b->point, &variables.back()));
        input->AddConstraint(constraints.back().get());
    }
    void height(Geometry* a, double y) {
        constraints.push_back(std::make_unique<DPKIntPointLineDistance>(&a->point, &xAxis, y));
        input->AddConstraint(constraints.back().get());
    }

    int solve() {
        model.ClearPending(~0u);
        DPKIntDependencyAnalyzer analysis(input);
        // A nonzero result leaves root as it was, so solveAgain() may be called by itself only
        // after an analysis that succeeded.
        if (const int result = analysis.Run()) return result;
        root = analysis.Result();
        return solveAgain();
    }
    int solveAgain() {
        const int result = root->Solve();
        DPKValues placement;
        // The solved root may have the frame in another place. The inverse of the frame's motion
        // brings everything back: a frame shifted by (3, 1) makes all members move by (-3, -1).
        EXPECT_TRUE(root->GetObjectValues(frame, &placement));
        root->UpdateMembers(Geo2DInverseMotion(&placement.motion));
        return result;
    }
    static void expectAt(const Geometry* geometry, double x, double y) {
        EXPECT_NEAR(geometry->point.Place().x, x, 1e-7);
        EXPECT_NEAR(geometry->point.Place().y, y, 1e-7);
    }

    // Stands before the members that are built with its address, so it is constructed first and
    // destroyed after them.
    DPKIntModel model{1e-6, 1e-6};
    DPKIntLine xAxis{&model, Geo2DLine{{0, 1}, 0}};
    DPKIntPoint origin{&model};
    // A deque leaves its elements in place when more are added at the end, which the pointers
    // given to clusters, dependencies and constraints rely on.
    std::deque<Geometry> geometries;
    std::deque<DPKIntVariable> variables;
    std::deque<DPKIntDependency> dependencies;
    std::vector<std::unique_ptr<DPKIntConstraint>> constraints;
    DPKClusterTree tree;
    DPKCluster* input;
    DPKCluster* frame;
    DPKCluster* root = nullptr;
};

// The curve is made before anything that it depends on is solved, and a point hangs on it.
TEST_F(Dependencies, CurveFollowsItsSolvedControlPoints) {
    Geometry *a = point(0, 0.2), *b = point(4, 0.1), *onCurve = point(9, 9);
    Geometry* spline = curve({a, b});
    height(a, 0);
    height(b, 0);
    distance(a, b, 6);
    distance(spline, onCurve, 2);
    ASSERT_EQ(solve(), DPKDone);
    const double middle = (a->point.Place().x + b->point.Place().x) / 2;
    EXPECT_NEAR(std::abs(a->point.Place().x - b->point.Place().x), 6, 1e-7);
    expectAt(spline, middle, 1);
    EXPECT_NEAR(Geo2DPointsDistance(&spline->point.Place(), &onCurve->point.Place()), 2, 1e-7);

    // The casts hold because the two heights were added before the distances. With both control
    // points at 3 the curve has to come to 3 + 1 = 4.
    static_cast<DPKIntPointLineDistance*>(constraints[0].get())->SetValue(3);
    static_cast<DPKIntPointLineDistance*>(constraints[1].get())->SetValue(3);
    constraints[0]->NotifyChanged();
    constraints[1]->NotifyChanged();
    ASSERT_EQ(solveAgain(), DPKDone);
    EXPECT_NEAR(spline->point.Place().y, 4, 1e-7);
}

// Nothing holds the control points, so a curve that is tied to the frame takes them along.
TEST_F(Dependencies, LooseControlPointsMoveWithTheirCurve) {
    Geometry *a = point(0, 0), *b = point(4, 0);
    Geometry* spline = curve({a, b});
    distance(a, b, 4);
    // The curve stands 1 above the mean of its control points, so that mean has to rise to 4.
    // Nothing fixes x, hence the checks below measure from where a ends up.
    height(spline, 5);
    ASSERT_EQ(solve(), DPKDone);
    EXPECT_NEAR(spline->point.Place().y, 5, 1e-7);
    expectAt(a, a->point.Place().x, 4);
    expectAt(b, a->point.Place().x + 4, 4);
}

TEST_F(Dependencies, CurvesAreDrawnBeforeConstraintsLookAtThem) {
    Geometry *a = point(0, 1), *b = point(4, 1);
    Geometry* spline = curve({a, b});
    Geometry* c = point(8, 1);
    // The neighbour is made after the curve that looks at it, so the order of creation alone would
    // not have it drawn in time.
    spline->neighbour = curve({b, c});
    for (Geometry* control : {a, b, c}) height(control, 3);
    ASSERT_EQ(solve(), DPKDone);
    expectAt(spline->neighbour, spline->seen.x, spline->seen.y);
    EXPECT_NEAR(spline->seen.y, 4, 1e-7);
}

TEST_F(Dependencies, CurveThatDependsOnItselfIsRejected) {
    Geometry *a = point(0, 0), *b = point(4, 0);
    Geometry* spline = curve({a, b});
    EXPECT_EQ(DPKIntDependencyAnalyzer(input).Run(), DPKDone);
    // Ties a control point to the curve that is computed from it, which closes a circle. Without
    // this distance the same input was accepted just above.
    distance(a, spline, 3);
    EXPECT_EQ(DPKIntDependencyAnalyzer(input).Run(), DPKRejected);
}

} // namespace
