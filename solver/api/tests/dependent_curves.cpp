// Curves that the application draws through control points.
#include "solver/api/tests/support/Sketch.h"

#include <map>

namespace {

// An arch over two points: from the first to the second, 1 high for each 4 of width.
std::map<DPKHandle, std::pair<DPKHandle, DPKHandle>> controls;

// The points' present coordinates are read through the context on each request, so the curve
// changes as they move. Its values are in its own frame: x along the way from a to b, y to the
// left of it.
int32_t Answer(DPKContext context, DPKHandle curve, int32_t request, void* data) {
    // at() throws for a curve without an entry, so Arch has to note the points before anything
    // asks about the curve.
    const auto [a, b] = controls.at(curve);
    const double dx = DPKGetObjectParam(context, b, 0) - DPKGetObjectParam(context, a, 0);
    const double dy = DPKGetObjectParam(context, b, 1) - DPKGetObjectParam(context, a, 1);
    const double width = std::hypot(dx, dy);
    // Points this close give no usable direction, and at width 0 the divisions below would have no
    // result. Refusing here is what leaves no curve when one point is dragged onto the other.
    if (width < 1e-3) return 1;
    if (request == DPK_REQUEST_RANGE) {
        *static_cast<DPKRangeRequest*>(data) = {0, 1, 1};
        return 0;
    }
    if (request == DPK_REQUEST_RESET) {
        auto* reset = static_cast<DPKResetRequest*>(data);
        reset->point[0] = DPKGetObjectParam(context, a, 0);
        reset->point[1] = DPKGetObjectParam(context, a, 1);
        reset->direction[0] = dx / width;
        reset->direction[1] = dy / width;
        return 0;
    }
    // Single values are refused, so whoever needs one has to fall back to asking for all.
    if (request != DPK_REQUEST_CURVE_ALL) return 1;
    const double t = static_cast<DPKCurveRequest*>(data)->parameter;
    // The point and its first three derivatives by t. For width 4 and t = 0.5 these are (2, 1),
    // (4, 0), (0, -8) and (0, 0). The slope is 1 at the start and -1 at the end.
    const double values[] = {width * t, width * t * (1 - t), width, width * (1 - 2 * t), 0, -2 * width, 0, 0};
    std::copy(std::begin(values), std::end(values), static_cast<DPKCurveRequest*>(data)->values);
    return 0;
}

class DependentCurves : public Sketch {
protected:
    DependentCurves() {
        // The base's context is replaced by one that has the callback. The map outlives each test,
        // so old entries are dropped before handles of the new context are entered.
        DPKRemoveContext(context);
        context = DPKCreateContextWithCallback(1e-6, 1e-6, Answer);
        controls.clear();
    }

    DPKHandle Arch(DPKHandle a, DPKHandle b) {
        const double origin[] = {X(a), Y(a)}, direction[] = {X(b) - X(a), Y(b) - Y(a)};
        const DPKHandle arch = DPKCreateCurve(context, origin, direction);
        controls[arch] = {a, b};
        const DPKHandle points[] = {a, b};
        EXPECT_NE(DPKCreateCurveDependency(context, arch, 2, points), 0u);
        return arch;
    }
    // From a place to the nearest on the arch over the two points.
    double GapToArch(DPKHandle place, DPKHandle a, DPKHandle b) const {
        // Neighbouring samples on an arch of width 4 are less than 6e-5 apart, so for a place 1
        // away the result is too large by less than 1e-9, far below the tolerance of the tests.
        constexpr int steps = 100000;
        const double dx = X(b) - X(a), dy = Y(b) - Y(a);
        double least = INFINITY;
        for (int i = 0; i <= steps; ++i) {
            const double t = static_cast<double>(i) / steps, height = t * (1 - t);
            least = std::min(
                least, std::hypot(X(a) + t * dx - height * dy - X(place), Y(a) + t * dy + height * dx - Y(place)));
        }
        return least;
    }
    // How far a point is from the arch over the two points as they lie now.
    double OffArch(DPKHandle point, DPKHandle a, DPKHandle b) const {
        const double dx = X(b) - X(a), dy = Y(b) - Y(a), width = std::hypot(dx, dy);
        // t is the share of the chord passed at the point's foot. The result is signed and
        // measured square to the chord, so it can exceed the nearest distance. For (2, 1) over (0,
        // 0) and (4, 0), t is 0.5 and the result 1 - 4 * 0.25 = 0.
        const double t = ((X(point) - X(a)) * dx + (Y(point) - Y(a)) * dy) / (width * width);
        return ((Y(point) - Y(a)) * dx - (X(point) - X(a)) * dy) / width - width * t * (1 - t);
    }
};

TEST_F(DependentCurves, LeaveAMemberOfARigidSetFollowingTheMouse) {
    // This arch has no tie to the rest, and its being there must not change how the member is
    // dragged. The hand leads away from the line, so the line has to come along.
    Arch(Point(9, 9), Point(12, 9));
    const DPKHandle member = Point(3, 4), line = Line(0, 0, 0.6, 0.8);
    DPKCreateIncidence(context, member, line);
    RigidSet({member});
    ExpectSolved();
    for (int step = 1; step <= 5; ++step) {
        EXPECT_EQ(Drag(member, 0.3, -0.2), DPK_OK);
        ExpectAt(member, 3 + 0.3 * step, 4 - 0.2 * step);
        EXPECT_NEAR(Offset(member, line), 0, 2e-6);
    }
}

TEST_F(DependentCurves, FollowTheirPointsBeforeAnythingTouchesThem) {
    // The distance moves b to (4, 0), and with it the arch. onArch has to land on that arch and
    // not on the one first drawn over (3.7, 0.2).
    const DPKHandle a = FixedPoint(0, 0), b = Point(3.7, 0.2), onArch = Point(2, 3);
    const DPKHandle arch = Arch(a, b);
    DPKCreateIncidence(context, onArch, arch);
    const DPKHandle width = DPKCreateDistance(context, 4, a, b);
    DPKCreateVerticalDistance(context, 0, a, b);
    ExpectSolved();
    ExpectAt(b, 4, 0);
    EXPECT_NEAR(OffArch(onArch, a, b), 0, 3e-6);
    EXPECT_NEAR(X(arch), 0, 1e-6);

    Edit(width, 0, 8);
    ExpectSolved();
    ExpectAt(b, 8, 0);
    EXPECT_NEAR(OffArch(onArch, a, b), 0, 3e-6);
}

TEST_F(DependentCurves, LoosePointsMoveWithTheirCurve) {
    // The anchor is fixed 1 above the top of the arch. The arch lies where its points put it, so a
    // and b have to move, staying 4 apart.
    const DPKHandle a = Point(0, 0), b = Point(4, 0), anchor = FixedPoint(2, 2);
    DPKCreateDistance(context, 4, a, b);
    DPKCreateIncidence(context, anchor, Arch(a, b));
    ExpectSolved();
    ExpectAt(anchor, 2, 2);
    EXPECT_NEAR(Distance(a, b), 4, 2e-6);
    EXPECT_NEAR(OffArch(anchor, a, b), 0, 3e-6);
}

TEST_F(DependentCurves, GoAlongWhenTheirPointsAreDragged) {
    const DPKHandle a = FixedPoint(0, 0), b = Point(4, 0), onArch = Point(2, 1), far = Point(20, 0);
    const DPKHandle arch = Arch(a, b);
    DPKCreateDistance(context, 4, a, b);
    DPKCreateIncidence(context, onArch, arch);
    ExpectSolved();
    EXPECT_EQ(Drag(far, 1, 2), DPK_OK);
    ExpectAt(far, 21, 2);
    ExpectAt(b, 4, 0);
    // b is held 4 away from the fixed a, so it goes round a and can't quite reach the hand. The
    // drag counts as done all the same.
    for (int step = 0; step < 10; ++step) {
        EXPECT_EQ(Drag(b, -0.1, 0.3), DPK_OK);
        EXPECT_NEAR(Distance(a, b), 4, 2e-6);
        EXPECT_NEAR(OffArch(onArch, a, b), 0, 3e-6);
        EXPECT_NEAR(Y(arch), 0, 1e-6);
        EXPECT_NEAR(Param(arch, 3), Y(b) / 4, 1e-6) << "it points at b";
    }
    EXPECT_GT(Y(b), 2.5);
    // Held by a point that is dragged along the curve, nothing else moves.
    const double x = X(b), y = Y(b);
    EXPECT_EQ(Drag(onArch, 0.1, 0.1), DPK_OK);
    EXPECT_NEAR(OffArch(onArch, a, b), 0, 3e-6);
    ExpectAt(b, x, y);
}

TEST_F(DependentCurves, LoosePointsAndTheirCurveAreDraggedTogether) {
    const DPKHandle a = Point(0, 0), b = Point(4, 0);
    const DPKHandle all[] = {a, b, Arch(a, b)};
    ExpectSolved();
    for (int step = 1; step <= 3; ++step) {
        // The arch is in the call and also follows its points. It must end up moved by (1, 2) per
        // step, not by twice that.
        EXPECT_EQ(DPKMoveObjects(context, 3, all, 1, 2), DPK_OK);
        for (const DPKHandle object : {a, all[2]}) ExpectAt(object, step, 2 * step);
        ExpectAt(b, 4 + step, 2 * step);
    }
}

TEST_F(DependentCurves, DragThatLeavesNoCurveChangesNothing) {
    const DPKHandle a = FixedPoint(0, 0), b = Point(4, 0), onArch = Point(2, 1);
    DPKCreateIncidence(context, onArch, Arch(a, b));
    ExpectSolved();
    // b would land on a, where Answer refuses every request. Both points must be back where they
    // were, and the next drag must work as if this one hadn't been tried.
    EXPECT_NE(Drag(b, -4, 0), DPK_OK);
    ExpectAt(b, 4, 0);
    ExpectAt(onArch, 2, 1);
    EXPECT_EQ(Drag(b, 1, 0), DPK_OK);
    ExpectAt(b, 5, 0);
    EXPECT_NEAR(OffArch(onArch, a, b), 0, 3e-6);
}

TEST_F(DependentCurves, StayWhenSomethingElseIsSolved) {
    const DPKHandle a = Point(0, 0), b = Point(4, 0), anchor = FixedPoint(2, 5), p = Point(20, 0), q = Point(25, 0);
    DPKCreateDistance(context, 4, a, b);
    DPKCreateIncidence(context, anchor, Arch(a, b));
    const DPKHandle length = DPKCreateDistance(context, 5, p, q);
    ExpectSolved();
    // Noted after the first solve, which has already brought the arch to the anchor. The edit
    // concerns p and q alone, so a must not move again.
    const double x = X(a), y = Y(a);
    Edit(length, 0, 7);
    ExpectSolved();
    EXPECT_NEAR(Distance(p, q), 7, 2e-6);
    ExpectAt(a, x, y);
    EXPECT_NEAR(OffArch(anchor, a, b), 0, 3e-6);
}

// The arch leaves its points at half a right angle.
TEST_F(DependentCurves, GoOnSmoothlyFromOneOfTheirPoints) {
    for (const int32_t kind : {DPK_LINE, DPK_CIRCLE, DPK_CURVE}) {
        SCOPED_TRACE(kind);
        const DPKHandle a = Point(0, 0), b = Point(4, 0), before = Point(-5, 1);
        const DPKHandle shape = kind == DPK_LINE     ? Line(0, 0.2, 1, 0.1)
                                : kind == DPK_CIRCLE ? Circle(-1, 2, 2)
                                                     : Arch(before, a);
        DPKCreateTangency(context, shape, Arch(a, b));
        if (kind != DPK_CURVE) DPKCreateIncidence(context, a, shape);
        if (kind == DPK_LINE) DPKCreateHorizontality(context, shape);
        // The angle between the two directions in a. An arch leaves its first point 45 degrees to
        // the left of its chord and arrives at its second 45 degrees to the right. The sine
        // ignores half turns, so it doesn't matter which way a shape runs.
        const auto bend = [&] {
            double angle = std::atan2(Param(shape, 3), Param(shape, 2));
            if (kind == DPK_CIRCLE) angle = std::atan2(X(a) - X(shape), Y(shape) - Y(a));
            if (kind == DPK_CURVE) angle = std::atan2(Y(a) - Y(before), X(a) - X(before)) - M_PI / 4;
            return std::abs(std::sin(std::atan2(Y(b) - Y(a), X(b) - X(a)) + M_PI / 4 - angle));
        };
        ExpectSolved();
        EXPECT_LT(bend(), 1e-6);
        const double x = X(b), y = Y(b);
        for (int step = 1; step <= 10; ++step) {
            ASSERT_EQ(Drag(b, 0.1, 0.1), DPK_OK);
            ExpectAt(b, x + 0.1 * step, y + 0.1 * step);
            EXPECT_LT(bend(), 1e-6);
        }
    }
}

// However sharp the corner, the points beside it go around it and don't run into it.
TEST_F(DependentCurves, KeepTheirSizeWhereTheyBecomeSmooth) {
    for (int turn = -85; turn <= 85; turn += 10) {
        SCOPED_TRACE(turn);
        const DPKHandle a = FixedPoint(0, 0), b = Point(4, 0);
        // The arch over (4, 0) leaves a at 45 degrees, so turn is the corner that has to vanish.
        // The line keeps its angle and a is fixed, so b must give, until it is seen from a in the
        // direction turn.
        const double angle = M_PI / 4 + turn * M_PI / 180;
        const DPKHandle line = Line(0, 0, std::cos(angle), std::sin(angle));
        DPKCreateIncidence(context, a, line);
        DPKCreateAngleOX(context, angle, line);
        DPKCreateTangency(context, line, Arch(a, b));
        ExpectSolved();
        EXPECT_NEAR(std::sin(std::atan2(Y(b), X(b)) + M_PI / 4 - angle), 0, 1e-6);
        // Moving b straight to the nearest place in its new direction would shrink the arch, at 85
        // degrees to 4 * cos(85°) = 0.35. Going around a keeps the width near 4.
        EXPECT_NEAR(Distance(a, b), 4, 1);
        for (const DPKHandle object : {a, b, line}) DPKRemoveObject(context, object);
    }
}

// An outline of two curves has two corners. The second tangency makes the second one smooth, a third has nothing to do.
TEST_F(DependentCurves, TouchInEachOfTheirPoints) {
    const DPKHandle a = Point(0, 0), b = Point(4, 0.3), below = Ellipse(2, -0.4, 1, 0.1, 2.5, 1.2);
    for (const DPKHandle point : {a, b}) DPKCreateIncidence(context, point, below);
    const DPKHandle arch = Arch(a, b);
    const auto bendAt = [&](DPKHandle point, double way) { // the arch runs by so much to the left of the way to b
        const double dx = Param(below, 2), dy = Param(below, 3), x = X(point) - X(below), y = Y(point) - Y(below);
        // Dividing by the squared radii gives the gradient of the ellipse's equation, which is
        // normal to the ellipse. The cosine below is 0 where the arch runs square to that normal,
        // so where the two touch.
        const double along = (x * dx + y * dy) / std::pow(Param(below, 4), 2);
        const double across = (y * dx - x * dy) / std::pow(Param(below, 5), 2);
        const double normal = std::atan2(along * dy + across * dx, along * dx - across * dy);
        return std::abs(std::cos(std::atan2(Y(b) - Y(a), X(b) - X(a)) + way - normal));
    };
    for (int tangencies = 1; tangencies <= 3; ++tangencies) {
        SCOPED_TRACE(tangencies);
        DPKCreateTangency(context, below, arch);
        ExpectSolved();
        const double bends[] = {bendAt(a, M_PI / 4), bendAt(b, -M_PI / 4)};
        EXPECT_LT(std::min(bends[0], bends[1]), 1e-6);
        // Which corner gets smooth first is left open: the smaller bend must vanish from the first
        // tangency on, the larger one from the second on and not before.
        EXPECT_EQ(std::max(bends[0], bends[1]) < 1e-6, tangencies > 1);
    }
}

TEST_F(DependentCurves, StayAsTheyWereSolvedWhenDrawnAnew) {
    for (const int tangencies : {1, 2}) {
        // Both points, then the ellipse's six parameters in the order in which Param counts them.
        // The first round puts the solved values here, and the second draws from them and must
        // stay within 1e-5.
        std::vector<double> places{0, 0, 4, 0.3, 2, -0.4, 1, 0.1, 2.5, 1.2};
        for (const bool isAgain : {false, true}) {
            SCOPED_TRACE(testing::Message() << tangencies << (isAgain ? " again" : ""));
            const DPKHandle a = Point(places[0], places[1]), b = Point(places[2], places[3]);
            const DPKHandle below = Ellipse(places[4], places[5], places[6], places[7], places[8], places[9]);
            for (const DPKHandle point : {a, b}) DPKCreateIncidence(context, point, below);
            const DPKHandle arch = Arch(a, b);
            for (int i = 0; i < tangencies; ++i) DPKCreateTangency(context, below, arch);
            ExpectSolved();
            std::vector<double> solved{X(a), Y(a), X(b), Y(b)};
            for (int i = 0; i < 6; ++i) solved.push_back(Param(below, i));
            for (std::size_t i = 0; isAgain && i < solved.size(); ++i) EXPECT_NEAR(solved[i], places[i], 1e-5);
            places = solved;
            for (const DPKHandle object : {arch, a, b, below}) DPKRemoveObject(context, object);
        }
    }
}

TEST_F(DependentCurves, TouchInTheirPointWhateverPlaceIsGiven) {
    const DPKHandle a = Point(0, 0), line = Line(0, 0, 1, 0.9);
    DPKCreateIncidence(context, a, line);
    const DPKHandle tangency = DPKCreateTangency(context, line, Arch(a, Point(4, 0)));
    ExpectSolved();
    // The given place is accepted but not kept. The point a lies on both shapes and is where the
    // arch has t = 0, so the contact returns from 0.3 to 0.
    EXPECT_EQ(Edit(tangency, 0, 0.3), DPK_OK);
    ExpectSolved();
    EXPECT_NEAR(Param(tangency, 0), 0, 1e-6);
}

TEST_F(DependentCurves, CircleOfDependenciesIsRejectedAndChangesNothing) {
    const DPKHandle a = Point(0, 0), b = Point(4, 0);
    const DPKHandle arch = Arch(a, b);
    // Now a would lie on a curve that itself follows from a. The solve is turned down as a whole:
    // the distance of 7 isn't applied either.
    DPKCreateIncidence(context, a, arch);
    DPKCreateDistance(context, 7, a, b);
    EXPECT_EQ(Solve(), uint32_t{DPK_STATUS_REJECTED});
    ExpectAt(a, 0, 0);
    ExpectAt(b, 4, 0);
}

// Stopped at its first question, its second, and so on, until a solve runs through.
TEST_F(DependentCurves, StayWhereTheyAreWheneverASolveIsStopped) {
    const DPKHandle a = FixedPoint(0, 0), b = Point(3.7, 0.2), onArch = Point(2, 3);
    const DPKHandle arch = Arch(a, b);
    DPKCreateIncidence(context, onArch, arch);
    DPKCreateDistance(context, 4, a, b);
    // Rigid parts that wait for a radius.
    const DPKHandle circle = Circle(2, 8, 1);
    for (const double x : {-4, 4}) {
        const DPKHandle corners[] = {Point(x, 8.1), Point(x + 2, 8), Point(x, 10)};
        for (int i = 0; i < 3; ++i) DPKCreateDistance(context, 2.5, corners[i], corners[(i + 1) % 3]);
        for (int i = 0; i < 2; ++i) DPKCreateIncidence(context, corners[i], circle);
    }
    int questions = 0;
    // Says stop once the count is used up: from 2, two questions pass and the third one stops the
    // solve.
    const auto ask = [](void* left) -> int32_t { return --*static_cast<int*>(left) < 0; };
    DPKSetAbortCallback(context, ask, &questions);
    int stops = 0;
    // The count is set anew before each attempt, to one more than the last time, so each stop
    // comes a question later. The tolerance of 0 asks for the very coordinates drawn, without a
    // trace of the stopped solve.
    for (; questions = stops, DPKApplyChanges(context) == DPK_STOPPED; ++stops) {
        ExpectAt(b, 3.7, 0.2, 0);
        ExpectAt(onArch, 2, 3, 0);
    }
    EXPECT_GT(stops, 3);
    EXPECT_EQ(DPKGetStatus(context), uint32_t{DPK_STATUS_SATISFIED});
    EXPECT_NEAR(OffArch(onArch, a, b), 0, 3e-6);
}

// The set goes to the curve with its circle, and the curve changes with the set's point.
TEST_F(DependentCurves, RigidSetMayHoldSomeOfTheirPointsAndWhatTouchesThem) {
    const DPKHandle a = Point(0, 0), b = Point(4, 0), circle = Circle(2, 3, 1);
    DPKCreateTangency(context, circle, Arch(a, b));
    RigidSet({a, circle});
    const auto expectTouch = [&] {
        // The rigid set must keep a and the circle's centre as far apart as they were drawn, from
        // (0, 0) to (2, 3).
        EXPECT_NEAR(Distance(a, circle), std::hypot(2, 3), 2e-6);
        EXPECT_NEAR(GapToArch(circle, a, b), Param(circle, 2), 3e-6);
    };
    ExpectSolved();
    expectTouch();
    ExpectAt(b, 4, 0);
    const double height = Y(circle);
    for (int step = 0; step < 5; ++step) {
        EXPECT_EQ(Drag(b, 0.1, 0.2), DPK_OK);
        ExpectAt(b, 4.1 + 0.1 * step, 0.2 + 0.2 * step);
        expectTouch();
    }
    EXPECT_GT(Y(circle), height);
    for (int step = 0; step < 5; ++step) {
        EXPECT_EQ(Drag(circle, 0.1, 0.1), DPK_OK);
        expectTouch();
    }
}

} // namespace
