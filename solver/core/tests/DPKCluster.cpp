/*
 * Solves small drawings through a cluster and compares the places and lengths that come out with
 * known ones. Most tests build their points and lines with the fixture, which puts them into the
 * root cluster, tie them with constraints and call solve(). The axes and the origin form a rigid
 * subcluster that serves as the fixed ground. The last test works on the model itself and follows
 * how incidences merge points and part them again.
 */
#include "solver/core/DPKCluster.h"

#include "solver/core/DPKIntIncidencePointPoint.h"
#include "solver/core/DPKIntLinesAngle.h"
#include "solver/core/DPKIntModel.h"
#include "solver/core/DPKIntPointLineDistance.h"
#include "solver/core/DPKIntPointsDistance.h"

#include <gtest/gtest.h>

#include <cmath>
#include <deque>

namespace {

// A model whose frame (both axes and the origin) is a rigid set, with everything else loose in the root.
class Cluster : public testing::Test {
protected:
    Cluster() : tree(&model), root(tree.NewCluster()), frame(tree.NewCluster(DPKClusterRigidSet)) {
        for (DPKIntGeoObject* object : std::initializer_list<DPKIntGeoObject*>{&xAxis, &yAxis, &origin})
            frame->AddMember(object);
        // The frame has to be the root's first subcluster, because solve() and the dragging test
        // read its motion at index 0. Sets that a test adds come after it.
        root->AddMember(frame);
        model.SetFramePoint(&origin);
    }

    DPKIntPoint* point(double x, double y) {
        points.emplace_back(&model, Geo2DPoint{x, y});
        root->AddMember(&points.back());
        return &points.back();
    }
    DPKIntLine* line(double angle, double distance) {
        lines.emplace_back(&model, normalForm(angle, distance));
        root->AddMember(&lines.back());
        return &lines.back();
    }
    // The angle is that of the normal, not of the line itself: Pi / 2 with distance 0 gives y = 0,
    // the x axis.
    static Geo2DLine normalForm(double angle, double distance) {
        Geo2DLine line;
        line.cos = std::cos(angle);
        line.sin = std::sin(angle);
        line.d = distance;
        return line;
    }

    template <class Constraint, class... Arguments>
    Constraint* hold(DPKCluster* cluster, Arguments... arguments) {
        auto constraint = std::make_unique<Constraint>(arguments...);
        Constraint* result = constraint.get();
        // The cluster gets a bare pointer; the fixture's list owns the constraint and keeps it for
        // the whole test.
        cluster->AddConstraint(result);
        constraints.push_back(std::move(constraint));
        return result;
    }
    DPKIntVariable* value(double number) { return &variables.emplace_back(&model, number, true); }
    DPKIntPointsDistance* distance(DPKIntPoint* a, DPKIntPoint* b, double length) {
        return hold<DPKIntPointsDistance>(root, a, b, value(length));
    }
    // Takes a member of the root and makes it rigid with the axes, so it keeps its coordinates
    // while the rest is solved.
    void fix(DPKIntPoint* point) {
        root->RemoveMember(point);
        frame->AddMember(point);
    }

    // As the pipeline does it: solve, then bring the frame of the drawing back to where it was.
    int solve() {
        model.ClearPending(~0u);
        const int result = root->Solve();
        // Solving may move the frame as well. Applying the inverse of its motion to all members
        // puts the axes back, so tests can expect absolute coordinates. After a failure there is
        // no solution to carry back.
        if (result == DPKDone) root->UpdateMembers(Geo2DInverseMotion(&root->SubclusterValues(0)));
        return result;
    }
    // Needs a constraint that has a variable, as those from distance() do.
    void change(DPKIntConstraint* constraint, double to) {
        constraint->SetValue(to);
        constraint->Variable(0)->NotifyChanged();
    }

    static void expectAt(const DPKIntPoint* point, double x, double y) {
        EXPECT_NEAR(point->Place().x, x, 1e-8);
        EXPECT_NEAR(point->Place().y, y, 1e-8);
    }
    static double length(const DPKIntPoint* a, const DPKIntPoint* b) {
        return Geo2DPointsDistance(&a->Place(), &b->Place());
    }

    // Members are built in this order and destroyed in reverse: the model outlives what points to
    // it, and the constraints go before the objects and variables they refer to.
    DPKIntModel model{1e-6, 1e-6};
    DPKIntLine xAxis{&model, normalForm(Geo2DPi / 2, 0)};
    DPKIntLine yAxis{&model, normalForm(0, 0)};
    DPKIntPoint origin{&model};
    // Deques, because pointers to their elements are handed out: growing at the end leaves the
    // elements where they are, which a vector would not.
    std::deque<DPKIntVariable> variables;
    std::deque<DPKIntPoint> points;
    std::deque<DPKIntLine> lines;
    std::vector<std::unique_ptr<DPKIntConstraint>> constraints;
    DPKClusterTree tree;
    DPKCluster* root;
    DPKCluster* frame;
};

TEST_F(Cluster, TriangleKeepsTheSideItWasDrawnOn) {
    for (const double side : {1.0, -1.0}) {
        // Sides 3, 4 and 5 with b on the x axis allow c at (0, 3) and at (0, -3); the sketched 2.8
        // * side decides. The first triangle is still in the root when the second is solved.
        DPKIntPoint *a = point(0, 0), *b = point(4.2, 0.1), *c = point(0.1, 2.8 * side);
        fix(a);
        distance(a, b, 4);
        distance(a, c, 3);
        distance(b, c, 5);
        hold<DPKIntPointLineDistance>(root, b, &xAxis, 0.0);
        ASSERT_EQ(solve(), DPKDone);
        expectAt(a, 0, 0);
        expectAt(b, 4, 0);
        expectAt(c, 0, 3 * side);
    }
}

TEST_F(Cluster, ImpossibleValueFailsAndAPossibleOneSolvesAgain) {
    DPKIntPoint *a = point(0, 0), *b = point(4, 0), *c = point(2, 2);
    fix(a);
    DPKIntConstraint* longSide = distance(a, b, 10);
    distance(a, c, 3);
    distance(b, c, 4);
    EXPECT_EQ(solve(), DPKNotSolved);
    // Asked again without any change, it has to fail again: a failed attempt must not count as
    // done. The sides 3 and 4 reach 7 at most, so 10 can't close.
    EXPECT_EQ(solve(), DPKNotSolved);
    change(longSide, 5);
    ASSERT_EQ(solve(), DPKDone);
    EXPECT_NEAR(length(a, b), 5, 1e-8);
    EXPECT_NEAR(length(b, c), 4, 1e-8);
}

TEST_F(Cluster, RigidSetMovesAsAWhole) {
    DPKCluster* set = tree.NewCluster(DPKClusterRigidSet);
    root->AddMember(set);
    DPKIntPoint *p = point(10, 0), *q = point(12, 1), *anchor = point(0, 0);
    for (DPKIntPoint* member : {p, q}) {
        root->RemoveMember(member);
        set->AddMember(member);
    }
    fix(anchor);
    distance(anchor, p, 5);
    hold<DPKIntPointLineDistance>(root, q, &xAxis, 3.0);
    const double before = length(p, q);
    ASSERT_EQ(solve(), DPKDone);
    // This bound is tighter than the others since the length isn't solved for: one motion carries
    // both points.
    EXPECT_NEAR(length(p, q), before, 1e-9);
    EXPECT_NEAR(length(anchor, p), 5, 1e-8);
    EXPECT_NEAR(q->Place().y, 3, 1e-8);
}

TEST_F(Cluster, AngleIsSigned) {
    DPKIntLine* turned = line(0.3, 2);
    hold<DPKIntLinesAngle>(root, &yAxis, turned, Geo2DPi / 3);
    ASSERT_EQ(solve(), DPKDone);
    EXPECT_NEAR(turned->Place().cos, 0.5, 1e-9);
    // The cosine is the same for a turn of Pi / 3 either way; the sign of the sine tells them
    // apart.
    EXPECT_NEAR(turned->Place().sin, std::sqrt(3) / 2, 1e-9);
}

TEST_F(Cluster, DraggedPointStopsAtTheEndOfItsBar) {
    DPKIntPoint *a = point(0, 0), *b = point(5, 0), *loose = point(1, 1);
    fix(a);
    distance(a, b, 5);
    ASSERT_EQ(solve(), DPKDone);
    const auto drag = [this](DPKIntGeoObject* object, double dx, double dy) {
        Geo2DMotion motion;
        motion.tx = dx, motion.ty = dy;
        EXPECT_EQ(root->MoveObjects({{object}}, motion), DPKDone);
        root->UpdateMembers(Geo2DInverseMotion(&root->SubclusterValues(0)));
    };
    drag(loose, 3, 4);
    expectAt(loose, 4, 5);
    drag(b, -1, 3); // towards (4, 3), which the bar reaches
    expectAt(b, 4, 3);
    // From (4, 3) this asks for (8, 6), which is 10 from a. The nearest point at distance 5 is (4,
    // 3), where b already is.
    drag(b, 4, 3); // out of reach
    expectAt(b, 4, 3);
}

// Bars along two rails, loosely joined, so that much can move: an edited bar must not drag the others along.
TEST_F(Cluster, EditLeavesTheRestOfALooseFigureAlone) {
    std::vector<DPKIntPoint*> chain;
    for (int i = 0; i < 20; ++i) chain.push_back(point(i, 0.3 * (i % 2)));
    std::vector<DPKIntConstraint*> bars;
    // The lengths are those drawn, so the first solution has nothing to move, and what moves later
    // comes from the edit alone.
    for (int i = 1; i < 20; ++i) bars.push_back(distance(chain[i - 1], chain[i], std::hypot(1, 0.3)));
    ASSERT_EQ(solve(), DPKDone);
    change(bars.back(), 2);
    ASSERT_EQ(solve(), DPKDone);
    EXPECT_NEAR(length(chain[18], chain[19]), 2, 1e-8);
    int moved = 0;
    for (int i = 0; i < 20; ++i)
        moved += std::hypot(chain[i]->Place().x - i, chain[i]->Place().y - 0.3 * (i % 2)) > 1e-9;
    // Two are allowed because the edited bar may shift either of its ends, or both.
    EXPECT_LE(moved, 2);
}

TEST_F(Cluster, PointsStayTogetherWhileAnyIncidenceJoinsThem) {
    DPKIntPoint p(&model), q(&model), r(&model);
    for (DPKIntPoint* point : {&p, &q, &r}) model.AddIntGeoObject(point);
    DPKIntVariable length(&model, 7, false);
    DPKIntPointsDistance pr(&p, &r, &length);
    model.AddIntConstraint(&pr);

    auto pq = std::make_unique<DPKIntIncidencePointPoint>(&model, &p, &q);
    auto qr = std::make_unique<DPKIntIncidencePointPoint>(&model, &q, &r);
    auto rp = std::make_unique<DPKIntIncidencePointPoint>(&model, &r, &p);
    for (const auto& incidence : {pq.get(), qr.get(), rp.get()}) EXPECT_EQ(incidence->Apply(), DPKDone);
    EXPECT_EQ(model.ModelCluster()->GeoObjects().size(), 1u);
    EXPECT_TRUE(model.ModelCluster()->GeoConstraints().empty());
    EXPECT_EQ(length.Value(), 0);

    // With pq gone, q and r are still joined, and so are r and p, which keeps all three together.
    // Once rp goes too, p stands alone and its distance from r returns to the cluster.
    pq.reset();
    EXPECT_EQ(p.Representative(), q.Representative());
    EXPECT_EQ(p.Representative(), r.Representative());
    rp.reset();
    EXPECT_NE(p.Representative(), q.Representative());
    EXPECT_EQ(q.Representative(), r.Representative());
    EXPECT_EQ(model.ModelCluster()->GeoObjects().size(), 2u);
    EXPECT_EQ(model.ModelCluster()->GeoConstraints().size(), 1u);
    EXPECT_FALSE(length.IsActive());
}

} // namespace
