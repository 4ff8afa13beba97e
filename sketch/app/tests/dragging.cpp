// Shapes follow the mouse, alone, together, and through the solver.

#include "sketch/app/tests/support/SketchTest.h"

#include <QTest>
#include <QTimer>

namespace {

// Plays the mouse with DragBegin, DragMove and DragEnd, and checks where shapes end up. The first
// tests drag without the solver, where the selection, rigid sets and a spline's own points decide
// what moves. Later ones set constraints, then switch on incremental mode and run
// MoveUnderconstrained, in that order, so that the solver answers each move. Places are read back
// from the labels, and SplineGap tells how far a spline is from its points. They also cover drags
// that are broken off, saved halfway or pulled out of reach.
class Dragging : public SketchTest {
protected:
    TDF_Label AddPoint(double x, double y) { return Add(MakeVertex({x, y}, Face(*document))); }
    void Drag(const TDF_Label& label, const gp_Pnt2d& from, const gp_Pnt2d& to) {
        document->DragBegin(label, from.X(), from.Y());
        ASSERT_TRUE(document->HasTools());
        // Goes there in three moves, the last of them to the goal itself. Places in between matter
        // where a move can't be followed, since the shape then stays where the move before had put
        // it.
        for (const double part : {0.3, 0.7, 1.0}) {
            const gp_XY place = from.XY() + part * (to.XY() - from.XY());
            document->DragMove(place.X(), place.Y());
        }
        document->DragEnd();
        EXPECT_FALSE(document->HasTools());
    }
};

TEST_F(Dragging, WhatMovesDependsOnWhatIsPressedAndSelected) {
    const TDF_Label segment = AddSegment({0, 0}, {4, 0}), point = AddPoint(10, 10);
    const TDF_Label first = Part(segment, 0), last = Part(segment, 1);
    Drag(last, {4, 0}, {5, 3});
    EXPECT_LT(At(first).Distance({0, 0}) + At(last).Distance({5, 3}), 1e-9) << "one end alone";
    // Pressed beside the segment, which must not jump to the pointer but shift by the way of the
    // hand: (3, 3) - (2, 1) = (1, 2) for both ends.
    Drag(segment, {2, 1}, {3, 3});
    EXPECT_LT(At(first).Distance({1, 2}) + At(last).Distance({6, 5}), 1e-9) << "the whole segment";

    Select({first, last});
    // Pressing one selected end takes the other along, by (-1, -2).
    Drag(first, {1, 2}, {0, 0});
    EXPECT_LT(At(first).Distance({0, 0}) + At(last).Distance({5, 3}), 1e-9) << "both ends";
    Select({last, point});
    // The selected end goes with the point by (1, 1), while the end that isn't selected stays at
    // (0, 0).
    Drag(point, {10, 10}, {11, 11});
    EXPECT_LT(At(first).Distance({0, 0}) + At(last).Distance({6, 4}) + At(point).Distance({11, 11}), 1e-9);

    Select({segment, point});
    document->AddSelectionToRigidSet({});
    // With nothing selected, only the set can make the other end and the point follow.
    document->ClearSelection();
    Drag(last, {6, 4}, {7, 4});
    EXPECT_LT(At(first).Distance({1, 0}) + At(last).Distance({7, 4}) + At(point).Distance({12, 11}), 1e-9) << "the set";
    document->Undo();
    EXPECT_LT(At(first).Distance({0, 0}) + At(point).Distance({11, 11}), 1e-9);
}

TEST_F(Dragging, SplinesMoveWithTheirPoints) {
    const TDF_Label spline = AddSpline({{0, 0}, {2, 3}, {5, 1}});
    // Adds up how far each point lies from the nearest place on the curve. The curve is fetched
    // again on each call, as a drag replaces the shape.
    const auto passes = [&] {
        const EdgeCurve curve = GetEdgeCurve(GetLabelShape(spline), Face(*document));
        double gap = 0;
        for (const TDF_Label& point : CollectChildLabels(spline))
            gap += curve.curve->Value(ProjectPointOnCurve(At(point), curve.curve)).Distance(At(point));
        return gap < 1e-5;
    };
    Drag(spline, {0, 0}, {1, 1});
    EXPECT_LT(At(Part(spline, 2)).Distance({6, 2}), 1e-9);
    EXPECT_TRUE(passes());
    // Starts at (3, 4), where the drag of the whole spline has left the point from (2, 3).
    Drag(Part(spline, 1), {3, 4}, {3, 8});
    EXPECT_LT(At(Part(spline, 1)).Distance({3, 8}), 1e-9);
    EXPECT_TRUE(passes());
    // Calculate lets go of it first.
    Constrain(TDataXtd_DISTANCE, {Part(spline, 0), Part(spline, 1)}, 5);
    document->DragBegin(spline, 1, 1);
    document->DragMove(2, 2);
    document->Calculate();
    // The drag is over by now, so this move and the release after it must not disturb the solved
    // spline.
    document->DragMove(3, 3);
    document->DragEnd();
    EXPECT_TRUE(passes());
}

TEST_F(Dragging, APointStaysWithItsSplineWhereThatCantFollow) {
    const TDF_Label spline = AddSpline({{0, 0}, {10, 10}, {20, 0}});
    // The moves go to (3, 3), (7, 7) and (10, 10). The last would put two neighbouring points in
    // one place, through which no spline can be laid, so the point has to remain at (7, 7).
    Drag(Part(spline, 0), {0, 0}, {10, 10});
    EXPECT_LT(At(Part(spline, 0)).Distance({7, 7}), 1e-9) << "the last place before its neighbour";
    EXPECT_LT(SplineGap(spline), 1e-9);
}

TEST_F(Dragging, EscapeLeavesEverythingInItsPlace) {
    const TDF_Label segment = AddSegment({0, 0}, {4, 0});
    ASSERT_TRUE(document->DoSave(Path("segment.dpk")));
    const QStringList before = Outline(*document);
    // First without the solver, then with it; both ways must leave no trace of the drag.
    for (const bool constrained : {false, true}) {
        if (constrained) {
            document->SetIncremental(true);
            document->FindRunner(MoveUnderconstrained)->run(MoveUnderconstrained);
        }
        Select({segment});
        document->DragBegin(Part(segment, 1), 4, 0);
        document->DragMove(6, 6);
        // Breaks off the drag after a move, when the end is already away from its place.
        document->StopTools();
        EXPECT_TRUE(document->IsLabelSelected(segment)) << "ready for another try";
        EXPECT_FALSE(document->HasTools());
        EXPECT_FALSE(document->HasOpenCommand());
        EXPECT_FALSE(document->IsModified());
        EXPECT_EQ(Outline(*document), before);
    }
    // The solver has the old places, too.
    document->DragBegin(Part(segment, 1), 4, 0);
    document->DragMove(4, 3);
    document->DragEnd();
    EXPECT_LT(At(Part(segment, 1)).Distance({4, 3}), 1e-5);
}

TEST_F(Dragging, UnderConstraintsTheyHoldAtEveryStepAndOneUndoReturnsAll) {
    const TDF_Label segment = AddSegment({0, 0}, {4, 0}), next = AddSegment({4, 0}, {8, 0});
    Constrain(TDataXtd_FIX, {Part(segment, 0)});
    Constrain(TDataXtd_DISTANCE, {Part(segment, 0), Part(segment, 1)}, 4);
    Constrain(TDataXtd_COINCIDENT, {Part(segment, 1), Part(next, 0)});
    Constrain(TDataXtd_DISTANCE, {Part(next, 0), Part(next, 1)}, 4);
    document->SetIncremental(true);
    document->FindRunner(MoveUnderconstrained)->run(MoveUnderconstrained);
    const QStringList before = Outline(*document);

    document->DragBegin(Part(next, 1), 8, 0);
    for (int step = 1; step <= 20; ++step) {
        // The hand goes in a straight line from (8, 0) to (4, 4), which stays within the reach of
        // 8 of the two bars, so both lengths can hold throughout.
        document->DragMove(8 - 0.2 * step, 0.2 * step);
        EXPECT_NEAR(At(Part(segment, 0)).Distance(At(Part(segment, 1))), 4, 1e-5);
        EXPECT_NEAR(At(Part(next, 0)).Distance(At(Part(next, 1))), 4, 1e-5);
        EXPECT_LT(At(Part(segment, 1)).Distance(At(Part(next, 0))), 1e-5);
    }
    // A release during a step ends the drag under the hand.
    QTimer::singleShot(0, [&] {
        document->DragMove(3, 5);
        document->DragEnd();
    });
    document->DragMove(3.5, 4.5);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !document->HasTools(); }))
        << "at the latest after a step too short for it";
    // The place of the release wins, not the (3.5, 4.5) of the move that it interrupted.
    EXPECT_LT(At(Part(next, 1)).Distance({3, 5}), 1e-4);
    // However many moves a drag had, it is one step of the history.
    document->Undo();
    EXPECT_EQ(Outline(*document), before);
    document->Redo();
    EXPECT_LT(At(Part(next, 1)).Distance({3, 5}), 1e-4);
}

// Three bars on a fixed joint: the end is drawn along a bend, let go, and taken again.
TEST_F(Dragging, ASecondDragComesBackToWhereItBegan) {
    std::vector<TDF_Label> bars;
    gp_Pnt2d end(0, 0);
    for (int i = 0; i < 3; ++i) {
        // Gives the bars slightly different directions, about 0.43, 0.84 and 0.85 radians. They
        // are laid end to end and 10 long from the start, so the constraints already hold.
        const double way = 0.9 * std::sin(0.7 * i + 0.5);
        const gp_Pnt2d begin = end;
        end.SetCoord(begin.X() + 10 * std::cos(way), begin.Y() + 10 * std::sin(way));
        const TDF_Label bar = AddSegment(begin, end);
        if (bars.empty())
            Constrain(TDataXtd_FIX, {Part(bar, 0)});
        else
            Constrain(TDataXtd_COINCIDENT, {Part(bars.back(), 1), Part(bar, 0)});
        Constrain(TDataXtd_DISTANCE, {Part(bar, 0), Part(bar, 1)}, 10);
        bars.push_back(bar);
    }
    document->SetIncremental(true);
    document->FindRunner(MoveUnderconstrained)->run(MoveUnderconstrained);

    const TDF_Label hand = Part(bars.back(), 1);
    document->DragBegin(hand, end.X(), end.Y());
    // Steps of length 1 whose direction turns by 0.3 each time, 5.7 radians in the end, so the
    // hand draws most of a loop.
    for (int step = 0; step < 20; ++step) {
        end.SetCoord(end.X() - std::cos(0.3 * step), end.Y() - std::sin(0.3 * step));
        document->DragMove(end.X(), end.Y());
    }
    document->DragEnd();

    std::vector<gp_Pnt2d> home;
    for (const TDF_Label& bar : bars) home.push_back(At(Part(bar, 1)));
    document->DragBegin(hand, home.back().X(), home.back().Y());
    // Out to (1, 0.5) from the start and back through the same places, ending where the drag
    // began.
    for (const int step : {1, 2, 3, 4, 5, 4, 3, 2, 1, 0})
        document->DragMove(home.back().X() + 0.2 * step, home.back().Y() + 0.1 * step);
    document->DragEnd();
    // The hand alone would prove little: three bars can reach the same end in many ways, so the
    // joints between them must be back as well.
    for (std::size_t i = 0; i < bars.size(); ++i) EXPECT_LT(At(Part(bars[i], 1)).Distance(home[i]), 1e-4) << i;
}

TEST_F(Dragging, ASaveTakesWhatTheHandStillHolds) {
    const TDF_Label segment = AddSegment({0, 0}, {4, 0});
    document->SetIncremental(true);
    document->FindRunner(MoveUnderconstrained)->run(MoveUnderconstrained);
    document->DragBegin(Part(segment, 1), 4, 0);
    document->DragMove(4, 3);
    // Saving ends the drag and keeps the place reached so far, as if the hand had let go, and the
    // result counts as saved.
    ASSERT_TRUE(document->DoSave(Path("held.dpk")));
    EXPECT_FALSE(document->HasTools());
    EXPECT_LT(At(Part(segment, 1)).Distance({4, 3}), 1e-5);
    EXPECT_FALSE(document->IsModified());
}

TEST_F(Dragging, APointOutOfReachPointsAtTheHand) {
    const TDF_Label segment = AddSegment({0, 0}, {4, 0});
    Constrain(TDataXtd_FIX, {Part(segment, 0)});
    Constrain(TDataXtd_DISTANCE, {Part(segment, 0), Part(segment, 1)}, 4);
    document->SetIncremental(true);
    document->FindRunner(MoveUnderconstrained)->run(MoveUnderconstrained);
    document->DragBegin(Part(segment, 1), 4, 0);
    // Each of these places is farther from the origin than the bar's 4: the nearest, (5, 3), is
    // 5.83 away.
    for (const gp_XY& hand : {gp_XY(5, 3), gp_XY(20, 20), gp_XY(2, 30), gp_XY(-10, 10)}) {
        document->DragMove(hand.X(), hand.Y());
        const gp_XY end = At(Part(segment, 1)).XY();
        EXPECT_NEAR(end.Modulus(), 4, 1e-5);
        // Compares two directions of length 1; 0.02 is a little more than one degree. For the hand
        // at (20, 20), the end should be near (2.83, 2.83).
        EXPECT_LT((end / 4 - hand / hand.Modulus()).Modulus(), 0.02);
    }
    document->DragEnd();
}

// A wheel at the end of a crank is pulled farther than the crank reaches.
TEST_F(Dragging, ACircleComesHomeWithThePointer) {
    const TDF_Label crank = AddSegment({0, 0}, {6, 8});
    const TDF_Label wheel = Add(MakeCircleEdge({6, 8}, 2, 0, 2 * pi, Face(*document)), false);
    Constrain(TDataXtd_FIX, {Part(crank, 0)});
    Constrain(TDataXtd_DISTANCE, {Part(crank, 0), Part(crank, 1)}, 10);
    Constrain(TDataXtd_CONCENTRIC, {Part(crank, 1), wheel});
    document->SetIncremental(true);
    document->FindRunner(MoveUnderconstrained)->run(MoveUnderconstrained);
    document->DragBegin(wheel, 8, 8);
    // The pointer runs from x = 8 to 38 at step 30 and back to 8. The crank is 10 long, so for
    // most of the way the wheel can't follow, and what it missed must not remain as an offset at
    // the end.
    for (int step = 1; step <= 60; ++step) document->DragMove(8 + (step < 30 ? step : 60 - step), 8);
    document->DragEnd();
    EXPECT_LT(At(Part(crank, 1)).Distance({6, 8}), 1e-4);
}

TEST_F(Dragging, ASplineKeepsToItsPointsWhenWhatTouchesItIsDragged) {
    const TDF_Label spline = AddSpline({{-43, 25}, {-26, 30}, {-9, 27}, {13, 31}, {30, 22}, {35, 3}});
    const TDF_Label ellipse = Add(MakeEllipseArcEdge({-9, 3}, 22, 11, 0, 0, 2 * pi, Face(*document)), false);
    Constrain(TDataXtd_TANGENT, {spline, ellipse});
    // With both radii and the angle held, the ellipse can only shift, so it can't escape the drag
    // by changing its form.
    Constrain(TDataXtd_MINOR_RADIUS, {ellipse}, 11);
    Constrain(TDataXtd_MAJOR_RADIUS, {ellipse}, 22);
    Constrain(angleOXCode, {ellipse}, 0);
    document->SetIncremental(true);
    document->FindRunner(MoveUnderconstrained)->run(MoveUnderconstrained);
    EXPECT_LT(SplineGap(spline), 1e-5);
    // Read after the solver has run, since making the two curves touch may have moved the ellipse
    // from (-9, 3).
    const gp_Pnt2d centre = GetEdgeCurve(GetLabelShape(ellipse), Face(*document)).Adaptor().Ellipse().Location();
    Drag(ellipse, centre, centre.XY() + gp_XY(18, -8));
    EXPECT_LT(SplineGap(spline), 1e-5);
}

TEST_F(Dragging, ASplineGoesOnSmoothlyFromBothNeighbours) {
    const TDF_Label base = AddSegment({-20, 0}, {0, 0});
    const TDF_Label spline = AddSpline({{1, 1}, {5, 2}, {10, 5}, {15, 9}});
    const TDF_Label arc = Add(MakeCircleEdge({20, 5}, 6, 0.5, 2.5, Face(*document)));
    Constrain(TDataXtd_FIX, {base});
    // The end of the segment meets the first point of the spline, and the end of the arc meets its
    // last. Coincidence and tangency together make the passage smooth.
    for (const auto& [neighbour, end, point] : {std::tuple(base, 1, 0), std::tuple(arc, 1, 3)}) {
        Constrain(TDataXtd_COINCIDENT, {Part(neighbour, end), Part(spline, point)});
        Constrain(TDataXtd_TANGENT, {spline, neighbour});
    }
    document->SetIncremental(true);
    ASSERT_EQ(boxes->said, QStringList());
    document->FindRunner(MoveUnderconstrained)->run(MoveUnderconstrained);
    // The direction of the edge, with length 1, at the place on its curve nearest to the point.
    const auto directionAt = [&](const TDF_Label& edge, const TDF_Label& point) {
        const EdgeCurve curve = GetEdgeCurve(GetLabelShape(edge), Face(*document));
        gp_Pnt2d place;
        gp_Vec2d direction;
        curve.curve->D1(ProjectPointOnCurve(At(point), curve.curve), place, direction);
        return direction.Normalized();
    };
    // For directions of length 1 the cross product is the sine of the angle between them. Its
    // absolute value is 0 for parallel curves even if they run opposite ways, as a spline and its
    // neighbour may.
    const auto bend = [&](const TDF_Label& neighbour, const TDF_Label& point) {
        return std::abs(directionAt(spline, point).Crossed(directionAt(neighbour, point)));
    };
    // Points 1 and 2 lie within the spline, and 3 is the joint with the arc, which has to come
    // along.
    for (const int dragged : {1, 2, 3}) {
        const TDF_Label point = Part(spline, dragged);
        const gp_Pnt2d from = At(point), to = from.XY() + gp_XY(0.5, 1);
        Drag(point, from, to);
        EXPECT_LT(At(point).Distance(to), 0.05) << dragged;
        EXPECT_LT(bend(base, Part(spline, 0)) + bend(arc, Part(spline, 3)), 1e-5) << dragged;
    }
}

TEST_F(Dragging, ARoundOutlineOfSplinesAndArcsGoesWithTheHand) {
    // The four pieces follow one another around the outline, each beginning near the end of the
    // one before. The gaps, such as that from (9, -11) to the start of the arc, are left to the
    // solver.
    const TDF_Label pieces[] = {Add(MakeCircleEdge({0, -2}, 14, -0.4, 0.9, Face(*document))),
                                AddSpline({{9, 9}, {3, 14}, {-4, 13}, {-10, 8}}), AddSegment({-10, 8}, {-12, -7}),
                                AddSpline({{-12, -7}, {-5, -13}, {3, -14}, {9, -11}})};
    std::vector<TDF_Label> points;
    for (int i = 0; i < 4; ++i) {
        const std::vector<TDF_Label> ends = CollectChildLabels(pieces[i]);
        points.insert(points.end(), ends.begin(), ends.end());
        // The index wraps around, so the last piece is joined to the first and the outline closes.
        Constrain(TDataXtd_COINCIDENT, {ends.back(), Part(pieces[(i + 1) % 4], 0)});
        Constrain(TDataXtd_TANGENT, {pieces[i], pieces[(i + 1) % 4]});
    }
    document->SetIncremental(true);
    document->FindRunner(MoveUnderconstrained)->run(MoveUnderconstrained);
    // The list holds 2 points of the arc, 4 of a spline, 2 of the segment and 4 of the other
    // spline. So 1 is an end of the arc, 3 and 10 lie within the splines, and 6 is the start of
    // the segment.
    for (const std::size_t dragged : {1, 3, 6, 10}) {
        gp_XY hand = At(points[dragged]).XY();
        document->DragBegin(points[dragged], hand.X(), hand.Y());
        for (int step = 0; step < 12; ++step) {
            std::vector<gp_Pnt2d> before;
            for (const TDF_Label& point : points) before.push_back(At(point));
            hand += gp_XY(0.15, 0.1);
            document->DragMove(hand.X(), hand.Y());
            EXPECT_LT(At(points[dragged]).Distance(hand), 1e-3);
            // The hand moves about 0.18 at a time. A point that moves more than 0.4 has jumped to
            // another solution instead of following.
            for (std::size_t i = 0; i < points.size(); ++i) ASSERT_LT(At(points[i]).Distance(before[i]), 0.4) << i;
        }
        document->DragEnd();
    }
}

// It turns much at its corners at first.
TEST_F(Dragging, AnOutlineOfSegmentsAndSplinesBecomesSmooth) {
    const TDF_Label pieces[] = {AddSegment({12, -2}, {1, 13}), AddSpline({{1, 13}, {-8, 12}, {-13, 4}, {-18, -2}}),
                                AddSegment({-18, -2}, {2, -15}), AddSpline({{2, -15}, {6, -11}, {10, -8}, {12, -2}})};
    for (int i = 0; i < 4; ++i) {
        const TDF_Label& next = pieces[(i + 1) % 4];
        Constrain(TDataXtd_COINCIDENT, {CollectChildLabels(pieces[i]).back(), Part(next, 0)});
        Constrain(TDataXtd_TANGENT, {pieces[i], next});
    }
    document->Calculate();
    EXPECT_EQ(boxes->said, QStringList());
    // Drawing the points together would be a cheap way to smooth the corners. The nearest
    // neighbours are 5 apart at first, (6, -11) and (10, -8), so 3 leaves room for an honest
    // change.
    for (const TDF_Label& spline : {pieces[1], pieces[3]}) // its points don't run together
        for (int i = 1; i < 4; ++i) EXPECT_GT(At(Part(spline, i)).Distance(At(Part(spline, i - 1))), 3);
}

TEST_F(Dragging, WhatTouchesASplineCanShareItsRigidSet) {
    const TDF_Label spline = AddSpline({{0, 0}, {10, 15}, {25, -2}, {40, 15}});
    const TDF_Label other = AddSpline({{0, 30}, {10, 18}, {25, 20}, {40, 45}}), point = AddPoint(30, 5);
    const TDF_Label circle = Add(MakeCircleEdge({-5, 10}, 3, 0, 2 * pi, Face(*document)), false);
    Constrain(TDataXtd_COINCIDENT, {point, spline});
    Constrain(TDataXtd_TANGENT, {circle, spline});
    Constrain(TDataXtd_TANGENT, {other, spline});
    // The shapes must touch before they are bound together, because afterwards they can't move
    // against each other.
    document->Calculate();
    Select({spline, other, point, circle});
    document->AddSelectionToRigidSet({});
    // The constraints between members now ask for nothing that the set doesn't hold already, and
    // this must not be reported as a contradiction.
    document->Calculate();
    EXPECT_EQ(boxes->said, QStringList());
    document->SetIncremental(true);
    document->FindRunner(MoveUnderconstrained)->run(MoveUnderconstrained);
    const gp_Pnt2d end = At(Part(other, 3));
    // The press isn't on the circle; just the difference of (7, 5) counts, and the whole set has
    // to shift by it.
    Drag(circle, {0, 0}, {7, 5});
    EXPECT_LT(At(Part(other, 3)).Distance(end.XY() + gp_XY(7, 5)), 1e-6);
    EXPECT_LT(SplineGap(other), 1e-5);
}

} // namespace
