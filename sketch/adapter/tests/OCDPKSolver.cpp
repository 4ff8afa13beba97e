// Shapes handed to the solver and back.

#include "sketch/adapter/DPK_SolverEx.h"
#include "sketch/adapter/shapes.h"

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRep_Tool.hxx>
#include <TopoDS.hxx>
#include <gtest/gtest.h>

namespace {

// gtest builds a new fixture for each test, so handles and counts start afresh and no test sees
// the objects of another. The face is declared before the solver because members are initialised
// in that order and the solver is created from it.
struct Sketch : testing::Test {
    TopoDS_Face face = BRepBuilderAPI_MakeFace(gp_Pln(0, 0, 1, 0));
    // The deleter travels with the pointer, so whatever OCDPKCreateSolver returned goes back
    // through OCDPKDeleteSolver, also when a test calls reset.
    std::unique_ptr<DPK_SolverEx, void (*)(DPK_SolverEx*)> solver{OCDPKCreateSolver(face), OCDPKDeleteSolver};

    static TopoDS_Shape End(const TopoDS_Shape& edge, int index) { return CollectVertices(edge).at(index); }
    gp_Pnt2d At(const TopoDS_Shape& vertex) const { return GetVertexPoint(vertex, GetFacePlane(face)); }
    // The result of FindShape is dereferenced at once, so the handle has to be one that still has
    // a shape. Ask again after a solve: the copy returned here doesn't follow the object.
    TopoDS_Shape ShapeOf(DPKHandle object) const { return *solver->FindShape(object); }
    // The edge runs between the vertices that its points have now, in their old order.
    void ExpectJoined(DPKHandle edge, DPKHandle first, DPKHandle last) const {
        // IsSame asks for the very same vertex, with orientation left aside; another vertex at an
        // equal place would fail.
        EXPECT_TRUE(End(ShapeOf(edge), 0).IsSame(ShapeOf(first)));
        EXPECT_TRUE(End(ShapeOf(edge), 1).IsSame(ShapeOf(last)));
        const EdgeCurve curve = GetEdgeCurve(ShapeOf(edge), face);
        // Shared vertices alone would pass with a stale curve, so the curve's own ends are
        // measured against them too.
        EXPECT_LT(curve.curve->Value(curve.first).Distance(At(ShapeOf(first))), 1e-5);
        EXPECT_LT(curve.curve->Value(curve.last).Distance(At(ShapeOf(last))), 1e-5);
    }
};

// A bounded line or arc brings its two end points with it, hence three geometries and two
// constraints. Closed curves count as one object, and so do the hyperbola, parabola and spline
// here, although they are drawn with ends.
TEST_F(Sketch, EachKindOfEdgeBecomesItsObjectsOnce) {
    struct Case {
        const char* name;
        TopoDS_Shape shape;
        // How much the solver's counts grow by adding the shape, not totals: all cases go into the
        // same solver.
        int geometries, constraints;
    };
    // Focus 5 and apex 3 from the centre give radii 3 and 4, as 5² - 3² = 4².
    const gp_Hypr2d hyperbola = MakeHyperbola2d({5, 0}, {0, 0}, {3, 0});
    const Case cases[] = {
        {"segment", MakeSegmentEdge({0, 0}, {3, 4}, face), 3, 2},
        {"line", MakeLineEdge({0, 0}, gp_Dir2d(1, 1), face), 1, 0},
        {"circle", MakeCircleEdge({1, 2}, 3, 0, 2 * pi, face), 1, 0},
        {"arc", MakeCircleEdge({1, 2}, 3, 0, 2, face), 3, 2},
        {"ellipse", MakeEllipseArcEdge({1, 2}, 3, 2, 0.3, 0, 2 * pi, face), 1, 0},
        {"elliptic arc", MakeEllipseEdge({1, 2}, 3, 2, 0.3, 1, 2, face), 3, 2},
        {"hyperbola", MakeHyperbolaEdge(hyperbola, -1, 1, face), 1, 0},
        {"parabola", MakeParabolaEdgeByFocus({1, 0}, {0, 0}, -3, 3, face), 1, 0},
        {"spline", MakeSplineEdge({{0, 0}, {1, 2}, {3, 1}, {5, 5}}, face), 1, 0},
        {"point", MakeVertex({3, 3}, face), 1, 0},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.name);
        const int geometries = solver->GetGeometryCount(), constraints = solver->GetConstraintCount();
        const DPKHandle handle = solver->AddShape(each.shape);
        EXPECT_NE(handle, 0u);
        // The counts are compared only after this second call, so a shape that was taken twice
        // would show there as well as in the handle.
        EXPECT_EQ(solver->AddShape(each.shape), handle);
        EXPECT_EQ(solver->GetGeometryCount() - geometries, each.geometries);
        EXPECT_EQ(solver->GetConstraintCount() - constraints, each.constraints);
    }
    // A face is neither an edge nor a vertex: the answer is the null handle, and the status tells
    // why.
    EXPECT_EQ(solver->AddShape(face), 0u);
    EXPECT_EQ(solver->GetStatus(), AdapterStatus::UnknownShape);
}

// The drawn length is 5, from the sides 3 and 4, so the first constraint agrees with the drawing.
// The values after it stretch the segment, shrink it and stretch it again, with each solve
// starting from the last result.
TEST_F(Sketch, ASegmentFollowsItsLengthFromTheFixedEnd) {
    const TopoDS_Edge segment = MakeSegmentEdge({1, 1}, {4, 5}, face);
    const DPKHandle edge = solver->AddShape(segment);
    // The ends came in with the segment, so these calls only look up their handles.
    const DPKHandle first = solver->AddShape(End(segment, 0)), last = solver->AddShape(End(segment, 1));
    solver->CreateFixation(first);
    const DPKHandle length = solver->CreateDistance(5, first, last);
    for (const double value : {10.0, 2.0, 7.0}) {
        solver->SetConstraintValue(length, value);
        ASSERT_TRUE(solver->Solve());
        ExpectJoined(edge, first, last);
        EXPECT_LT(At(ShapeOf(first)).Distance({1, 1}), 1e-6);
        EXPECT_NEAR(At(ShapeOf(last)).Distance({1, 1}), value, 1e-5);
        EXPECT_GT(solver->GetChangedCount(), 0);
        // Cleared so that the count in the next round speaks for that round alone.
        solver->ClearChanged();
    }
}

// The distance grows from 10 to 12, which puts the line at y = 62. Any point along it would
// satisfy the constraint; the location has to stay at x = 100, the place where it was drawn, and
// not slide towards the fixed line's 90.
TEST_F(Sketch, ALineStaysBesideItsDrawing) {
    const DPKHandle fixed = solver->AddShape(MakeLineEdge({90, 50}, gp_Dir2d(1, 0), face));
    const DPKHandle line = solver->AddShape(MakeLineEdge({100, 60}, gp_Dir2d(1, 0), face));
    solver->CreateFixation(fixed);
    solver->CreateDistance(12, fixed, line);
    ASSERT_TRUE(solver->Solve());
    EXPECT_LT(GetEdgeCurve(ShapeOf(line), face).Adaptor().Line().Location().Distance({100, 62}), 1e-5);
}

// Its place is the same, only its direction isn't.
TEST_F(Sketch, ALineThatIsTurnedBackLiesWhereItWasDrawn) {
    const TopoDS_Edge drawn = MakeLineEdge({100, 60}, gp_Dir2d(1, 0), face);
    const DPKHandle line = solver->AddShape(drawn);
    const DPKHandle angle = solver->CreateAngleOX(0.5, line);
    ASSERT_TRUE(solver->Solve());
    // The solved line is tilted by 0.5, and the drawn edge is handed in over it. The angle is set
    // to 0 before the next solve, so value and drawing agree again by then.
    solver->UpdateObject(line, drawn);
    solver->SetConstraintValue(angle, 0);
    ASSERT_TRUE(solver->Solve());
    EXPECT_LT(GetEdgeCurve(ShapeOf(line), face).Adaptor().Line().Location().Distance({100, 60}), 1e-5);
}

TEST_F(Sketch, EdgesThatShareAVertexGoOnSharingIt) {
    const TopoDS_Vertex a = MakeVertex({0, 0}, face), b = MakeVertex({5, 0}, face), c = MakeVertex({5, 5}, face);
    const TopoDS_Edge ab = BRepBuilderAPI_MakeEdge(a, b), bc = BRepBuilderAPI_MakeEdge(b, c);
    const DPKHandle first = solver->AddShape(ab), second = solver->AddShape(bc);
    // Two lines and three points. Were b taken once for each edge, there would be six geometries.
    EXPECT_EQ(solver->GetGeometryCount(), 5);
    EXPECT_EQ(solver->GetConstraintCount(), 4);

    const DPKHandle start = solver->AddShape(a), shared = solver->AddShape(b), end = solver->AddShape(c);
    EXPECT_EQ(solver->GetGeometryCount(), 5);
    for (const gp_Pnt2d to : {gp_Pnt2d(6, 1), gp_Pnt2d(4, -1)}) {
        // No Solve comes before the first drag: MovePointTo solves what is pending itself. The
        // target is a place, which it turns into a shift from where the point is now, so the
        // second step is (-2, -2), from (6, 1) to (4, -1).
        ASSERT_TRUE(solver->MovePointTo(shared, to.X(), to.Y()));
        EXPECT_LT(At(ShapeOf(shared)).Distance(to), 1e-6);
        ExpectJoined(first, start, shared);
        ExpectJoined(second, shared, end);
    }
}

TEST_F(Sketch, ArcsOfCirclesAndEllipsesFollowTheirEnds) {
    for (const bool circular : {true, false}) {
        SCOPED_TRACE(circular ? "circle" : "ellipse");
        const TopoDS_Edge arc =
            circular ? MakeCircleEdge({0, 0}, 5, 0.5, 2.5, face) : MakeEllipseEdge({0, 0}, 5, 3, 0.2, 0.5, 2.5, face);
        const DPKHandle edge = solver->AddShape(arc);
        const DPKHandle first = solver->AddShape(End(arc, 0)), last = solver->AddShape(End(arc, 1));
        // Taken from the vertex as it is now, so the same pull serves both arcs.
        const gp_Pnt2d target(At(ShapeOf(first)).XY() + gp_XY(1, 0.5));
        ASSERT_TRUE(solver->MovePointTo(first, target.X(), target.Y()));
        ExpectJoined(edge, first, last);
        const EdgeCurve moved = GetEdgeCurve(ShapeOf(edge), face);
        // The circular arc spans 2 at first. The limits rule out an arc that has collapsed and one
        // that has flipped to the other side of its circle, which would span about 2π - 2 = 4.28.
        EXPECT_GT(moved.last - moved.first, 0.5);
        EXPECT_LT(moved.last - moved.first, 4);
    }
}

// Drives the dragged ellipse past the point where its axes would swap. With the major radius 5
// given, a pull to y = 15.5 asks for 5.5 on the short axis; OrderRadii then sets the free radius
// to the given one and has the solver run again. With the minor radius 3 given, the same happens
// from the other side once the long axis is pushed below 3.
TEST_F(Sketch, ADraggedEllipseKeepsItsGivenRadiusOnItsAxis) {
    const TopoDS_Edge drawn = MakeEllipseArcEdge({20, 10}, 5, 3, 0, 0, 2 * pi, face);
    for (const bool isMajorGiven : {true, false}) {
        SCOPED_TRACE(isMajorGiven ? "the short axis is pulled out" : "the long axis is pushed in");
        // The same drawn edge is used in both rounds, so a new solver keeps the first round's
        // constraints and dragged shape out of the second.
        solver.reset(OCDPKCreateSolver(face));
        const DPKHandle ellipse = solver->AddShape(drawn), centre = solver->AddShape(MakeVertex({20, 10}, face));
        // The end of the axis that is left free: 10 + 3 on the short one, 20 + 5 on the long one.
        const gp_Pnt2d start = isMajorGiven ? gp_Pnt2d(20, 13) : gp_Pnt2d(25, 10);
        const DPKHandle point = solver->AddShape(MakeVertex(start, face));
        solver->CreateFixation(centre);
        solver->CreateConcentric(centre, ellipse);
        solver->CreateIncidence(point, ellipse);
        isMajorGiven ? solver->CreateMajorRadius(5, ellipse) : solver->CreateMinorRadius(3, ellipse);
        // Reads the ellipse anew at each call, since a drag gives the object another shape.
        const auto expectGiven = [&] {
            const gp_Elips2d now = GetEdgeCurve(ShapeOf(ellipse), face).Adaptor().Ellipse();
            EXPECT_NEAR(isMajorGiven ? now.MajorRadius() : now.MinorRadius(), isMajorGiven ? 5 : 3, 1e-5);
        };
        ASSERT_TRUE(solver->Solve());
        for (double way = 0.5; way < 4; way += 0.5) {
            const gp_Pnt2d to = isMajorGiven ? gp_Pnt2d(20, 13 + way) : gp_Pnt2d(25 - way, 10);
            ASSERT_TRUE(solver->MovePointTo(point, to.X(), to.Y()));
            expectGiven();
        }
        // The place reached, not the last target: no point of an ellipse with major radius 5 is
        // 6.5 from its centre, and none with minor radius 3 is only 1.5 from it. Solving once more
        // must leave the point there.
        const gp_Pnt2d dropped = At(ShapeOf(point));
        ASSERT_TRUE(solver->Solve());
        EXPECT_LT(At(ShapeOf(point)).Distance(dropped), 1e-5);
        expectGiven();
    }
}

// Four bars in a ring can lean in many ways.
TEST_F(Sketch, AnOldValueBringsTheOldDrawingBackBesideASpline) {
    const std::vector<gp_Pnt2d> corners{{0, 0}, {10, 0}, {16, 8}, {3, 9}};
    std::vector<DPKHandle> points, bars;
    for (const gp_Pnt2d& corner : corners) points.push_back(solver->AddShape(MakeVertex(corner, face)));
    // The index wraps, so the last bar runs from the fourth corner back to the first and closes
    // the ring.
    for (int i = 0; i < 4; ++i)
        bars.push_back(
            solver->CreateDistance(corners[i].Distance(corners[(i + 1) % 4]), points[i], points[(i + 1) % 4]));
    solver->CreateFixation(points[0]);
    // The spline passes through three of the corners, and its dependencies make it follow them
    // while the bars move.
    const DPKHandle spline = solver->AddShape(MakeSplineEdge({corners[1], corners[2], corners[3]}, face));
    for (int i = 1; i < 4; ++i) solver->CreateCurveDependency(spline, points[i]);
    ASSERT_TRUE(solver->Solve());
    // The second bar goes from 10 to 14 and back to 10. One fixed corner leaves the ring free to
    // turn and to lean, so satisfied lengths alone don't prove that the old corners return; the
    // last loop compares the places.
    for (const double length : {14.0, corners[1].Distance(corners[2])}) {
        solver->SetConstraintValue(bars[1], length);
        ASSERT_TRUE(solver->Solve());
        const EdgeCurve curve = GetEdgeCurve(ShapeOf(spline), face);
        EXPECT_LT(curve.curve->Value(curve.last).Distance(At(ShapeOf(points[3]))), 1e-6);
    }
    for (int i = 0; i < 4; ++i) EXPECT_LT(At(ShapeOf(points[i])).Distance(corners[i]), 1e-6);
}

// The arc spans 6 of 2π, and making its ends coincide closes the gap. Equal ends could be read as
// an arc of no length just as well, so the span has to come out as a full turn.
TEST_F(Sketch, AnArcWhoseEndsMeetIsAlmostACircle) {
    const TopoDS_Edge arc = MakeCircleEdge({0, 0}, 5, 0, 6, face);
    const DPKHandle edge = solver->AddShape(arc);
    const DPKHandle first = solver->AddShape(End(arc, 0)), last = solver->AddShape(End(arc, 1));
    solver->CreateFixation(first);
    solver->CreateIncidence(first, last);
    ASSERT_TRUE(solver->Solve());
    const EdgeCurve closed = GetEdgeCurve(ShapeOf(edge), face);
    EXPECT_NEAR(closed.last - closed.first, 2 * pi, 1e-6);
}

TEST_F(Sketch, ConicsAndSplinesFollow) {
    const DPKHandle hyperbola =
        solver->AddShape(MakeHyperbolaEdge(MakeHyperbola2d({5, 0}, {0, 0}, {3, 0}), -1, 1, face));
    const DPKHandle parabola = solver->AddShape(MakeParabolaEdgeByFocus({11, 10}, {10, 10}, -4, 4, face));
    const DPKHandle line = solver->AddShape(MakeLineEdge({7, 0}, gp_Dir2d(0.1, 1), face));
    // With the line held in place, the tangency has to be met by the parabola.
    solver->CreateFixation(line);
    ASSERT_NE(solver->CreateTangency(parabola, line), 0u);
    solver->CreateAngleOX(pi / 2, hyperbola);
    ASSERT_TRUE(solver->Solve());

    const gp_Hypr2d turned = GetEdgeCurve(ShapeOf(hyperbola), face).Adaptor().Hyperbola();
    // Turning must not alter the shape: the radii are still 3 and 4, within a much closer limit
    // than the direction.
    EXPECT_NEAR(turned.MajorRadius(), 3, 1e-9);
    EXPECT_NEAR(turned.MinorRadius(), 4, 1e-9);
    // The axis may point up or down, as both satisfy a right angle to OX.
    EXPECT_NEAR(std::abs(turned.XAxis().Direction().Y()), 1, 1e-6);

    const gp_Parab2d moved = GetEdgeCurve(ShapeOf(parabola), face).Adaptor().Parabola();
    EXPECT_NEAR(moved.Focal(), 1, 1e-9);
    // A tangent of a parabola meets the apex' tangent under the focus: the foot of the focus on it.
    const gp_Lin2d tangent(gp_Pnt2d(7, 0), gp_Dir2d(0.1, 1));
    const gp_Pnt2d focus = moved.Focus();
    const gp_XY along = tangent.Direction().XY();
    // The direction has unit length, so the dot product is the distance along the tangent to the
    // foot.
    const gp_XY foot = tangent.Location().XY() + along * (focus.XY() - tangent.Location().XY()).Dot(along);
    // The apex' tangent stands square to the mirror axis, so a foot on it has no component along
    // that axis as seen from the apex.
    EXPECT_NEAR((foot - moved.Location().XY()).Dot(moved.MirrorAxis().Direction().XY()), 0, 1e-5);

    const std::vector<gp_Pnt2d> places = {{20, 0}, {22, 3}, {25, 1}, {28, 4}};
    const DPKHandle spline = solver->AddShape(MakeSplineEdge(places, face));
    std::vector<DPKHandle> points;
    for (const gp_Pnt2d& place : places) {
        points.push_back(solver->AddShape(MakeVertex(place, face)));
        EXPECT_NE(solver->CreateCurveDependency(spline, points.back()), 0u);
    }
    // The first two points are √13, about 3.6, apart, so the spline has to change its form and
    // can't just be shifted.
    solver->CreateDistance(6, points[0], points[1]);
    ASSERT_TRUE(solver->Solve());
    for (const DPKHandle point : points) {
        const EdgeCurve curve = GetEdgeCurve(ShapeOf(spline), face);
        const gp_Pnt2d place = At(ShapeOf(point));
        // The parameters of the inner points aren't known after the refit, so the nearest place on
        // the curve is measured.
        EXPECT_LT(curve.curve->Value(ProjectPointOnCurve(place, curve.curve)).Distance(place), 1e-5);
    }
    // One dependent point goes while the spline still depends on it and on the others; the
    // remaining dependencies are then removed together.
    EXPECT_TRUE(solver->RemoveObject(points[1]));
    EXPECT_TRUE(solver->RemoveDependencies(spline));
}

TEST_F(Sketch, AnEdgeThatLosesAnEndIsAllOfItsCurve) {
    const TopoDS_Edge segment = MakeSegmentEdge({0, 0}, {3, 4}, face), arc = MakeCircleEdge({9, 9}, 3, 0, 2, face);
    const DPKHandle line = solver->AddShape(segment), circle = solver->AddShape(arc);
    // AddShape finds the handle of the end that came with the edge. Only one of the two ends is
    // removed, which is enough to unbound the curve.
    for (const TopoDS_Edge& edge : {segment, arc}) EXPECT_TRUE(solver->RemoveObject(solver->AddShape(End(edge, 1))));
    // These edits mark both objects as moved, so the solve that follows has new shapes to make for
    // them.
    solver->SetLocation(line, 1, 0);
    solver->SetRadius(circle, 4);
    ASSERT_TRUE(solver->Solve());
    for (const DPKHandle edge : {line, circle}) {
        const EdgeCurve curve = GetEdgeCurve(ShapeOf(edge), face);
        // One limit serves both: a full circle spans 2π = 6.28 where the arc had 2, and the
        // segment was only 5 long.
        EXPECT_GT(curve.last - curve.first, 6) << "a whole turn, and no end of the line";
    }
}

TEST_F(Sketch, ConstraintsTellWhatTheyAre) {
    const TopoDS_Vertex p = MakeVertex({0, 1}, face), q = MakeVertex({0, -2}, face);
    const TopoDS_Edge axis = MakeLineEdge({0, 0}, gp_Dir2d(1, 0), face);
    // The points aren't symmetric about the axis and nothing is solved: the description has to
    // come from the constraint itself. The axis is passed first but told third, after the two
    // points.
    const DPKHandle constraint = solver->CreateSymmetric(axis, p, q);
    DPKTestConstraintKind kind;
    double value;
    DPKHandle first, second, third, fourth;
    ASSERT_TRUE(solver->GetConstraintInfo(constraint, kind, value, first, second, third, fourth));
    EXPECT_EQ(kind, DPKTestConstraintKind::Symmetry);
    EXPECT_EQ(first, solver->AddShape(p));
    EXPECT_EQ(second, solver->AddShape(q));
    EXPECT_EQ(third, solver->AddShape(axis));
    EXPECT_EQ(fourth, 0u);
    // The handle of a point is no constraint, so there is nothing to tell.
    EXPECT_FALSE(solver->GetConstraintInfo(first, kind, value, first, second, third, fourth));
}

// Sides of 2 and 2 can't span 5, so the three distances contradict each other until the last is
// removed.
TEST_F(Sketch, AFailedSolveKeepsTheShapesUntilOneSucceeds) {
    const DPKHandle a = solver->AddShape(MakeVertex({0, 0}, face)), b = solver->AddShape(MakeVertex({3, 0}, face));
    const DPKHandle c = solver->AddShape(MakeVertex({1, 1}, face));
    solver->CreateDistance(2, a, c);
    solver->CreateDistance(2, b, c);
    const DPKHandle wrong = solver->CreateDistance(5, a, b);
    EXPECT_FALSE(solver->Solve());
    EXPECT_EQ(solver->GetStatus(), AdapterStatus::NotSatisfied);
    // Solve reads shapes back only when the status is Solved, so a failed one reports no changes.
    EXPECT_EQ(solver->GetChangedCount(), 0);

    // Both coordinates are taken though the last solve failed.
    solver->SetLocation(b, 4, 7);
    // Fixed at its new place, b makes the other two points come to it: a lies about 8 away, while
    // the distances allow at most 4.
    solver->CreateFixation(b);
    solver->RemoveObject(wrong);
    ASSERT_TRUE(solver->Solve());
    EXPECT_LT(At(ShapeOf(b)).Distance({4, 7}), 1e-9);
    EXPECT_NEAR(At(ShapeOf(b)).Distance(At(ShapeOf(c))), 2, 1e-5);
}

TEST_F(Sketch, EditsOutsideReachTheSolver) {
    const DPKHandle circle = solver->AddShape(MakeCircleEdge({0, 0}, 2, 0, 2 * pi, face));
    // False has two meanings here: a shift of 1e-8 is too small to count as a change, while a
    // segment offered for a circle is refused, and only then is the status checked for
    // UnknownShape.
    EXPECT_FALSE(solver->UpdateObject(circle, MakeCircleEdge({1e-8, 0}, 2, 0, 2 * pi, face)));
    EXPECT_TRUE(solver->UpdateObject(circle, MakeCircleEdge({1, 0}, 3, 0, 2 * pi, face)));
    EXPECT_FALSE(solver->UpdateObject(circle, MakeSegmentEdge({0, 0}, {1, 1}, face)));
    EXPECT_EQ(solver->GetStatus(), AdapterStatus::UnknownShape);
    solver->UpdateObject(circle, MakeCircleEdge({1, 0}, 3, 0, 2 * pi, face));
    const DPKHandle point = solver->AddShape(MakeVertex({9, 0}, face));
    solver->CreateFixation(circle);
    solver->CreateIncidence(point, circle);
    ASSERT_TRUE(solver->Solve());
    // The solver has the edited circle, so the point that was 8 from its centre ends 3 from it.
    EXPECT_NEAR(At(ShapeOf(point)).Distance({1, 0}), 3, 1e-5);
}

} // namespace
