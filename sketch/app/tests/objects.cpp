// Constraints, rigid sets, splines, deleting and shaking.

#include "sketch/app/tests/support/SketchTest.h"

#include <BRepBuilderAPI_MakeFace.hxx>

#include <algorithm>

namespace {

// Draws small sketches in a document, ties them with constraints, sets or splines, then edits,
// drags, shakes or deletes something and reads the outcome back from the labels. The selection is
// shared state: deleting, shaking and set commands work on whatever Select left last. In
// incremental mode a new constraint takes effect at once, otherwise places and marks are settled
// by Calculate, so most checks come after it. Messages gather in boxes->said, and an empty list
// means that nothing was complained about. Loops that draw afresh for several modes start with
// OnNewDocument, because the fixture's document lives through the whole test.
class Objects : public SketchTest {
protected:
    // Read anew at every call, so the result reflects deletions and undo. It holds constraints and
    // sets beside the drawn shapes, which is why counts of it include all three.
    std::vector<TDF_Label> All() const { return CollectChildLabels(document->GetSketchLabel()); }
    TDF_Label AddPoint(double x, double y) { return Add(MakeVertex({x, y}, Face(*document))); }
    // Replaces the current selection and leaves the members selected. The null label asks for a
    // new set rather than an addition to an existing one, and the result relies on the new set
    // being the last child of the sketch.
    TDF_Label AddSet(const std::vector<TDF_Label>& members) {
        Select(members);
        document->AddSelectionToRigidSet({});
        return All().back();
    }
};

TEST_F(Objects, EveryKindIsSolvedSavedAndOpened) {
    FillSketch();
    document->Calculate();
    ASSERT_TRUE(boxes->said.isEmpty()) << boxes->said.join("\n").toStdString();
    for (const TDF_Label& label : All()) {
        const bool isConstraint = !GetLabelConstraint(label).IsNull();
        // Reads as an implication: shapes and sets pass untested, constraints must carry the mark
        // for a constraint that holds.
        EXPECT_TRUE(!isConstraint || GetLabelInteger(label) == ConstraintHolds);
    }
    const QStringList solved = Outline(*document);
    ASSERT_TRUE(document->DoSave(Path("all.dpk")));
    CDPKTestDoc opened;
    ASSERT_TRUE(opened.OnOpenDocument(Path("all.dpk")));
    // Opening must not change the sketch by itself. The outline below then compares the reopened
    // sketch with the solved one, so a loss in saving or in reading shows up there.
    EXPECT_FALSE(opened.IsModified()) << "nothing to repair";
    EXPECT_EQ(Outline(opened), solved);
    // Asking for incremental mode doesn't guarantee it, so the answer is read back. The messages
    // are printed on failure because they tell what stood in the way.
    opened.SetIncremental(true);
    EXPECT_TRUE(opened.IsIncremental()) << boxes->said.join("\n").toStdString();
}

// Seven labels are drawn: two segments, four constraints and the set. Deleting the first segment
// also takes its length, the parallel and the distance to the other segment, which leaves 7 - 4 =
// 3. One Undo has to restore all of it, in the sketch as well as in the solver.
TEST_F(Objects, DeletingASegmentTakesWhatHangsOnItAndIsOneStep) {
    const TDF_Label segment = AddSegment({0, 0}, {3, 4}), other = AddSegment({10, 0}, {13, 4});
    Constrain(TDataXtd_DISTANCE, {Part(segment, 0), Part(segment, 1)}, 5);
    Constrain(TDataXtd_PARALLEL, {segment, other});
    Constrain(TDataXtd_DISTANCE, {Part(segment, 1), Part(other, 0)}, 8);
    Constrain(TDataXtd_DISTANCE, {Part(other, 0), Part(other, 1)}, 5);
    const TDF_Label set = AddSet({segment, other});
    document->SetIncremental(true);
    const QStringList before = Outline(*document);
    DPK_SolverEx& solver = document->GetSolver()->GetAdapter();
    // Counted before the deletion. A segment is three objects to the solver, itself and its two
    // ends, hence the difference of 3 further down.
    const int objects = solver.GetGeometryCount();

    Select({segment});
    ASSERT_TRUE(document->CanDeleteSelection());
    document->DeleteSelection();
    EXPECT_EQ(All().size(), 3u) << "the other segment, its length and the set";
    EXPECT_EQ(CollectChildLabels(set).size(), 3u) << "the other segment with its ends";
    EXPECT_EQ(solver.GetGeometryCount(), objects - 3);
    // The set had six members in the solver, two segments with two ends each. The solver's copy
    // must shrink along with the labels, or it would go on holding objects that are gone.
    EXPECT_EQ(solver.GetRigidSetSize(document->GetSolver()->HandleOf(set)), 3);
    document->Undo();
    EXPECT_EQ(Outline(*document), before);
    EXPECT_EQ(document->GetSolver()->GetAdapter().GetGeometryCount(), objects);

    // The end of a segment can't be deleted on its own, since the segment needs it. Selected along
    // with another object it is passed over and doesn't block the deletion, so the other segment
    // keeps both ends.
    Select({Part(other, 0)});
    EXPECT_FALSE(document->CanDeleteSelection());
    Select({segment, Part(other, 0)}); // as a rectangle around the segment takes them
    ASSERT_TRUE(document->CanDeleteSelection());
    document->DeleteSelection();
    EXPECT_EQ(CollectChildLabels(other).size(), 2u);
    EXPECT_EQ(All().size(), 3u);
}

// A major radius must not be smaller than the minor one. Starting from 5 and 3, a major radius of
// 2 pulls the minor down to 2, and a minor radius of 7 pushes the major up to 7. Both cases
// therefore end as an ellipse with equal radii, and the constraint holds instead of failing or
// swapping the axes.
TEST_F(Objects, AnEllipsesGivenRadiusStaysOnItsAxis) {
    for (const auto& [code, given] : {std::pair(TDataXtd_MAJOR_RADIUS, 2.0), std::pair(TDataXtd_MINOR_RADIUS, 7.0)}) {
        const TDF_Label ellipse = Add(MakeEllipseArcEdge({0, 0}, 5, 3, 0.2, 0, 2 * pi, Face(*document)), false);
        const TDF_Label radius = Constrain(code, {ellipse}, given);
        document->Calculate();
        const gp_Elips2d solved = GetEdgeCurve(GetLabelShape(ellipse), Face(*document)).Adaptor().Ellipse();
        EXPECT_NEAR(solved.MajorRadius(), given, 1e-6);
        EXPECT_NEAR(solved.MinorRadius(), given, 1e-6);
        EXPECT_EQ(GetLabelInteger(radius), ConstraintHolds);
    }
}

// Other programs may have written it so.
TEST_F(Objects, WhatTheSolverRefusesIsMarked) {
    const TDF_Label a = AddPoint(0, 0), b = AddPoint(5, 0);
    // One value is beyond what the solver takes, the other is sound. The refused one must be
    // marked without spoiling the solve for its neighbour, which still moves the points from 5 to
    // 7 apart.
    const TDF_Label absurd = Constrain(TDataXtd_DISTANCE, {a, b}, 1e300),
                    sound = Constrain(horizontalDistanceCode, {a, b}, 7);
    document->Calculate();
    EXPECT_EQ(GetLabelInteger(absurd), ConstraintFaulty);
    EXPECT_EQ(GetLabelInteger(sound), ConstraintHolds);
    // The constraint governs the horizontal distance alone. The full distance is 7 as well because
    // nothing gives the points a reason to leave their common height.
    EXPECT_NEAR(At(a).Distance(At(b)), 7, 1e-6);
}

TEST_F(Objects, ASetNeverHoldsItself) {
    const TDF_Label a = AddPoint(0, 0), b = AddPoint(5, 0);
    // Two separate sets to begin with. The first addition nests one in the other and is allowed;
    // the second would close a circle and the third would put a set into itself, so both must
    // leave the outer set without a membership.
    const TDF_Label inner = AddSet({a}), outer = AddSet({b});
    Select({inner});
    document->AddSelectionToRigidSet(outer);
    // A membership is an entry below the set that holds the object, so its father tells which set
    // that is.
    EXPECT_EQ(document->FindMembership(inner).Father(), outer);
    Select({outer});
    document->AddSelectionToRigidSet(inner);
    EXPECT_TRUE(document->FindMembership(outer).IsNull());
    document->AddSelectionToRigidSet(outer);
    EXPECT_TRUE(document->FindMembership(outer).IsNull());
    // Incremental mode has to take the nested sets, which shows that the refused additions left
    // nothing behind that the solver can't load.
    document->SetIncremental(true);
    EXPECT_TRUE(document->IsIncremental());
}

// A rectangle around a part takes its constraints as well.
TEST_F(Objects, ASetPassesOverSelectedConstraints) {
    const TDF_Label segment = AddSegment({0, 0}, {4, 0}), length = Constrain(TDataXtd_FIX, {segment});
    // A constraint by itself is nothing a set could take, so the command is unavailable. As soon
    // as a shape is selected too, the command is available and acts on the shape alone.
    Select({length});
    EXPECT_FALSE(document->CanAddToRigidSet());
    Select({segment, length});
    ASSERT_TRUE(document->CanAddToRigidSet());
    document->AddSelectionToRigidSet({});
    EXPECT_FALSE(document->FindMembership(segment).IsNull());
    EXPECT_TRUE(document->FindMembership(length).IsNull());
    Select({segment, length});
    // Removing follows the same rule as adding: the selected constraint, which isn't a member,
    // must not block the removal of the segment.
    ASSERT_TRUE(document->CanRemoveFromRigidSet());
    document->RemoveSelectionFromRigidSet();
    EXPECT_TRUE(document->FindMembership(segment).IsNull());
}

// Follows one spline through edits, insertions, a constraint, deletions and undo. After the steps
// that change its shape, the curve must still run through its points. It may lose points until two
// are left, since a curve needs that many.
TEST_F(Objects, SplinesFollowTheirPointsAndKeepTwo) {
    const TDF_Label spline = AddSpline({{0, 0}, {0, 0}, {2, 3}, {5, 1}, {8, 4}});
    ASSERT_EQ(CollectChildLabels(spline).size(), 4u) << "the repeated point was ignored";
    // Projects each point onto the curve and measures how far the nearest place on it is. The
    // labels are read again at each call, so inserted and deleted points are taken into account.
    const auto passes = [&] {
        const EdgeCurve curve = GetEdgeCurve(GetLabelShape(spline), Face(*document));
        for (const TDF_Label& point : CollectChildLabels(spline))
            if (curve.curve->Value(ProjectPointOnCurve(At(point), curve.curve)).Distance(At(point)) > 1e-5)
                return false;
        return true;
    };
    EXPECT_TRUE(passes());
    // EditVertex returns 0 when the edit was made and an error code otherwise, so the result has
    // to be checked along with the place.
    EXPECT_EQ(document->EditVertex(Part(spline, 1), {2, 5}, "second"), 0);
    EXPECT_LT(At(Part(spline, 1)).Distance({2, 5}), 1e-9);
    EXPECT_TRUE(passes());
    // The place of the first point is already taken. Two neighbouring points in one place are
    // refused, and the point must stay at (2, 5) rather than move halfway.
    EXPECT_EQ(document->EditVertex(Part(spline, 1), {0, 0}, "second"), IncorrectValue);
    EXPECT_LT(At(Part(spline, 1)).Distance({2, 5}), 1e-9);

    // A point goes between its neighbours, in both ways of solving, and whatever is edited before the click.
    for (const bool incremental : {false, true}) {
        document->SetIncremental(incremental);
        Select({spline});
        ASSERT_TRUE(document->CanInsertPointIntoSpline());
        const std::size_t count = CollectChildLabels(spline).size();
        document->StartInsertingPoint();
        // Edits the spline between the start of the insertion and the click. The height is 6 in
        // the first round and 5 in the second, so that the edit is a real change both times.
        // DragMove and DragEnd together make the click that places the new point.
        EXPECT_EQ(document->EditVertex(Part(spline, 3), {8.0, incremental ? 5.0 : 6.0}, "last"), 0);
        document->DragMove(3.5, 3);
        document->DragEnd();
        ASSERT_EQ(CollectChildLabels(spline).size(), count + 1);
        EXPECT_TRUE(passes());
        // The points come in the order in which the curve passes them. X grows from 0 over 2 and 5
        // to 8, and the new point belongs between 2 and 5, so a point put at the wrong place in
        // the sequence breaks the sorting.
        const auto points = GetSplinePoints(spline, document->GetSketchFace());
        EXPECT_TRUE(std::is_sorted(points.begin(), points.end(),
                                   [](const auto& a, const auto& b) { return a.point.X() < b.point.X(); }));
    }
    // Pulls the first two points from about 5.4 to 7 apart. The document must stay incremental
    // through this, and the curve has to follow the points that the solver moved.
    Constrain(TDataXtd_DISTANCE, {Part(spline, 0), Part(spline, 1)}, 7);
    EXPECT_TRUE(document->IsIncremental()) << boxes->said.join("\n").toStdString();
    EXPECT_TRUE(passes());

    const std::vector<TDF_Label> points = CollectChildLabels(spline);
    // Everything but the first point: one would remain, so deletion is refused. Leaving out two
    // points instead makes it possible, and 6 - 4 = 2 remain.
    Select({points.begin() + 1, points.end()});
    EXPECT_FALSE(document->CanDeleteSelection());
    Select({points.begin() + 2, points.end()});
    ASSERT_TRUE(document->CanDeleteSelection());
    document->DeleteSelection();
    EXPECT_EQ(CollectChildLabels(spline).size(), 2u);
    EXPECT_TRUE(passes());
    document->Undo();
    EXPECT_EQ(CollectChildLabels(spline).size(), points.size());
    EXPECT_TRUE(passes());

    const TDF_Label next = AddSegment({8, 4}, {12, 4});
    Select({next, points.back()}); // as a rectangle around the segment takes them
    document->DeleteSelection();
    // The label of the deleted segment can still be asked and answers with a null shape. The point
    // of the spline that was selected with it must survive, although this spline has enough points
    // to spare one.
    EXPECT_TRUE(GetLabelShape(next).IsNull());
    EXPECT_EQ(CollectChildLabels(spline).size(), points.size());
}

// Both constraints together ask all three points of the spline to be in one place, where no curve
// could be drawn through them. The test doesn't demand a particular shape, just that the saved
// result can be opened again.
TEST_F(Objects, ASplineSurvivesPointsThatAreToMeet) {
    const TDF_Label spline = AddSpline({{0, 0}, {5, 1}, {7, 4}});
    Constrain(TDataXtd_COINCIDENT, {Part(spline, 0), Part(spline, 1)});
    Constrain(TDataXtd_COINCIDENT, {Part(spline, 1), Part(spline, 2)});
    document->Calculate();
    ASSERT_TRUE(document->DoSave(Path("spline.dpk")));
    CDPKTestDoc opened;
    EXPECT_TRUE(opened.OnOpenDocument(Path("spline.dpk"))) << boxes->said.join("\n").toStdString();
}

TEST_F(Objects, ASplineIsntFinishedBeforeItsFirstPoint) {
    document->FindRunner(CreateSpline)->run(CreateSpline);
    document->DragMove(0, 0);
    // Finishing with no point placed must neither create anything nor end the command. The two
    // clicks that follow still reach it, and the second finish makes one spline of them.
    document->FindRunner(FinishSpline)->run(FinishSpline);
    for (const gp_Pnt2d& point : {gp_Pnt2d(0, 0), gp_Pnt2d(2, 3)}) {
        document->DragMove(point.X(), point.Y());
        document->DragEnd();
    }
    document->FindRunner(FinishSpline)->run(FinishSpline);
    ASSERT_EQ(CollectChildLabels(document->GetSketchLabel()).size(), 1u);
    EXPECT_TRUE(IsSplineEdge(GetLabelShape(Part(document->GetSketchLabel(), 0)), Face(*document)));
}

// The set holds a segment, a point and an arc, but the point isn't selected and the arc only by
// one end. The whole set has to move as one rigid body nevertheless. The spline lies outside the
// set and is shaken along to show that it doesn't disturb this.
TEST_F(Objects, ShakingKeepsTheDistancesWithinASet) {
    const TDF_Label segment = AddSegment({0, 0}, {3, 4}), point = AddPoint(10, 0);
    const TDF_Label arc = Add(MakeCircleEdge({5, 5}, 2, 1, 3, Face(*document)));
    const TDF_Label spline = AddSpline({{20, 0}, {22, 3}, {25, 1}});
    AddSet({segment, point, arc});
    const auto places = [&] {
        return std::vector<gp_Pnt2d>{At(Part(segment, 0)), At(Part(segment, 1)), At(point), At(Part(arc, 0)),
                                     At(Part(arc, 1))};
    };
    // Nineteen seeds give nineteen repeatable shakes, each starting from the result of the last.
    // The places are taken anew in every round, so rounding doesn't add up against the narrow
    // tolerance.
    for (unsigned seed = 1; seed < 20; ++seed) {
        const std::vector<gp_Pnt2d> before = places();
        Select({segment, Part(arc, 0), spline});
        document->Shake({1, 10, 2}, seed);
        const std::vector<gp_Pnt2d> after = places();
        // Guards against a shake that does nothing, for which the comparison of distances would
        // succeed without proving anything.
        EXPECT_GT(before[0].Distance(after[0]) + before[1].Distance(after[1]), 0.01);
        // Compares all ten pairs of the five places, with k below i so that no pair is met twice.
        for (std::size_t i = 0; i < before.size(); ++i)
            for (std::size_t k = 0; k < i; ++k)
                ASSERT_NEAR(before[i].Distance(before[k]), after[i].Distance(after[k]), 1e-9);
        // Places 3 and 4 are the ends of the arc. Its curve is stored apart from them and must
        // have been moved by the same amount, or the arc would come loose from its ends.
        const EdgeCurve moved = GetEdgeCurve(GetLabelShape(arc), Face(*document));
        EXPECT_LT(moved.curve->Value(moved.first).Distance(after[3]), 1e-9);
        EXPECT_LT(moved.curve->Value(moved.last).Distance(after[4]), 1e-9);
    }
    // A fixed object and its set stay.
    Constrain(TDataXtd_FIX, {point});
    const std::vector<gp_Pnt2d> before = places();
    // The fixed point isn't selected here, the segment is. As both are in one set, the fixed point
    // must hold the segment too.
    Select({segment});
    document->Shake({1, 10, 2}, 5);
    EXPECT_LT(before[0].Distance(places()[0]), 1e-12);
}

// Shaking changes the sketch while the incremental solver holds the segment from before. The next
// constraint must work from the shaken places. The count of objects shows that the segment was
// brought up to date and not loaded a second time, and the distance goes from its old length to 9.
TEST_F(Objects, ConstraintsFindWhatWasShakenBehindTheSolversBack) {
    const TDF_Label segment = AddSegment({0, 0}, {3, 4});
    document->SetIncremental(true);
    Select({segment});
    document->Shake({1, 10, 2}, 3);
    const int objects = document->GetSolver()->GetAdapter().GetGeometryCount();
    Constrain(TDataXtd_DISTANCE, {Part(segment, 0), Part(segment, 1)}, 9);
    EXPECT_EQ(document->GetSolver()->GetAdapter().GetGeometryCount(), objects);
    EXPECT_NEAR(At(Part(segment, 0)).Distance(At(Part(segment, 1))), 9, 1e-5);
}

TEST_F(Objects, AnArcWhoseEndsMeetKeepsBothWhenShakenAndEdited) {
    const TopoDS_Face& face = Face(*document);
    for (const bool isCircular : {true, false}) {
        // Makes the circle or the ellipse with the same parameters, so both kinds go through the
        // same steps. The ellipse is centred at (20, 0), away from the circle.
        const auto make = [&](double radius, double first, double last) {
            return isCircular ? MakeCircleEdge({0, 0}, radius, first, last, face)
                              : MakeEllipseArcEdge({20, 0}, radius, 3, 0.2, first, last, face);
        };
        const TDF_Label arc = Add(make(5, 0.3, 4.5));
        // The arc runs from 0.3 to 4.5, less than a full turn, so this constraint has to pull its
        // ends together.
        const TDF_Label tie = Constrain(TDataXtd_COINCIDENT, {Part(arc, 0), Part(arc, 1)});
        const auto check = [&] {
            EXPECT_LT(At(Part(arc, 0)).Distance(At(Part(arc, 1))), 1e-6);
            // The ends share a place but must remain two vertices. Merged into one, they couldn't
            // be drawn apart once the constraint is gone, as the end of the loop demands.
            EXPECT_FALSE(GetLabelShape(Part(arc, 0)).IsSame(GetLabelShape(Part(arc, 1))));
        };
        document->Calculate();
        Select({arc});
        document->Shake({1, 10, 2}, 3);
        check();
        const EdgeCurve shaken = GetEdgeCurve(GetLabelShape(arc), face);
        // Takes the range from the shaken arc and changes just the radius from 5 to 6, so the new
        // shape starts out with its ends about where they met.
        document->EditShape(arc, make(6, shaken.first, shaken.last), "Arc");
        check();
        Select({tie});
        document->DeleteSelection();
        Constrain(TDataXtd_DISTANCE, {Part(arc, 0), Part(arc, 1)}, 2);
        document->Calculate();
        EXPECT_NEAR(At(Part(arc, 0)).Distance(At(Part(arc, 1))), 2, 1e-5) << "it opens again";
    }
}

TEST_F(Objects, MarksOfAConflictGoWithItsCause) {
    const TDF_Label a = AddPoint(0, 0), b = AddPoint(3, 0), c = AddPoint(1, 2);
    // Three points with mutual distances of 3 form a triangle that can be solved. The later
    // distance of 5 between the first two contradicts the 3 that is already there.
    for (const auto& pair : {std::pair(a, b), std::pair(b, c), std::pair(a, c)})
        Constrain(TDataXtd_DISTANCE, {pair.first, pair.second}, 3);
    document->Calculate();
    const QStringList before = Outline(*document);
    Select({Constrain(TDataXtd_DISTANCE, {a, b}, 5)});
    document->Calculate();
    // One message for the whole conflict, naming the two distances between the same points. The
    // other two sides of the triangle aren't to blame and must not be listed at its end.
    ASSERT_EQ(boxes->said.size(), 1);
    EXPECT_TRUE(boxes->said[0].startsWith("Solution not found"));
    EXPECT_TRUE(boxes->said[0].endsWith("\nDistance 5: Shape1, Shape2\nDistance 3: Shape1, Shape2"))
        << boxes->said[0].toStdString();
    // Makes sure that the outline shows the conflict at all. Otherwise its return to the former
    // text after Undo would say nothing about the marks.
    EXPECT_TRUE(Outline(*document).join("").contains("#3"));
    document->Undo();
    EXPECT_EQ(Outline(*document), before);

    ASSERT_TRUE(document->DoSave(Path("conflict.dpk")));
    // Brings the conflict back after the sound state was saved. Reload must drop both the
    // constraint and its marks and give the state in the file.
    document->Redo();
    document->Calculate();
    ASSERT_TRUE(document->Reload());
    EXPECT_EQ(Outline(*document), before);
}

TEST_F(Objects, AnImpossibleValueIsMarkedUntilItIsTakenBack) {
    const TDF_Label a = AddPoint(0, 0), b = AddPoint(3, 0), c = AddPoint(1, 2), d = AddPoint(9, 9);
    Constrain(TDataXtd_FIX, {a});
    // The triangle has two other sides of 3, so this one can be at most 3 + 3 = 6. The value 10
    // used below can't be reached, whatever moves.
    const TDF_Label side = Constrain(TDataXtd_DISTANCE, {a, b}, 3);
    for (const auto& pair : {std::pair(b, c), std::pair(a, c), std::pair(c, d)})
        Constrain(TDataXtd_DISTANCE, {pair.first, pair.second}, 3);
    Select({c, d}); // nobody judges what a set holds anyway
    document->AddSelectionToRigidSet({});
    document->Calculate();
    // Collects the faulty constraints in the order of the sketch. Comparing the whole list shows
    // that the impossible side is marked and also that no other constraint is.
    const auto marked = [&] {
        std::vector<TDF_Label> labels;
        for (const TDF_Label& label : CollectChildLabels(document->GetSketchLabel()))
            if (!GetLabelConstraint(label).IsNull() && GetLabelInteger(label) == ConstraintFaulty)
                labels.push_back(label);
        return labels;
    };
    EXPECT_TRUE(marked().empty());
    const CDPKTestConstrProp& distance = *FindConstraintType(TDataXtd_DISTANCE);
    for (const bool incremental : {false, true}) {
        document->SetIncremental(incremental);
        // The shapes are fetched from the labels for every edit, because solving may have replaced
        // them since.
        document->EditConstraint(side, distance, 10, {{GetLabelShape(a), "a"}, {GetLabelShape(b), "b"}});
        document->Calculate();
        EXPECT_EQ(marked(), std::vector{side});
        document->EditConstraint(side, distance, 3, {{GetLabelShape(a), "a"}, {GetLabelShape(b), "b"}});
        document->Calculate();
        EXPECT_TRUE(marked().empty());
    }
}

TEST_F(Objects, SurplusDimensionsAreMarkedAgainByRedo) {
    const TDF_Label a = AddPoint(0, 0), b = AddPoint(3, 0);
    Constrain(TDataXtd_DISTANCE, {a, b}, 3);
    const TDF_Label second = Constrain(TDataXtd_DISTANCE, {a, b}, 4);
    document->Calculate();
    EXPECT_EQ(GetLabelInteger(second), ConstraintFaulty) << "in conflict";
    // With 3 the second distance no longer contradicts the first but repeats it. Both a conflict
    // and a surplus end in the same mark.
    document->EditConstraint(second, *FindConstraintType(TDataXtd_DISTANCE), 3,
                             {{GetLabelShape(a), "a"}, {GetLabelShape(b), "b"}});
    document->Calculate();
    EXPECT_EQ(GetLabelInteger(second), ConstraintFaulty) << "surplus";
    document->Undo();
    EXPECT_EQ(GetLabelInteger(second), ConstraintHolds);
    // No Calculate follows, so the mark has to come back through Redo itself.
    document->Redo();
    EXPECT_EQ(GetLabelInteger(second), ConstraintFaulty);
}

// A linkage that can still move.
TEST_F(Objects, ADimensionsOldValueBringsTheOldDrawingBack) {
    const TDF_Label a = AddPoint(0, 0), b = AddPoint(3, 4), c = AddPoint(9, 7), d = AddPoint(12, 3);
    Constrain(TDataXtd_FIX, {a});
    Constrain(TDataXtd_FIX, {d});
    const TDF_Label crank = Constrain(TDataXtd_DISTANCE, {a, b}, 5);
    Constrain(TDataXtd_DISTANCE, {b, c}, std::sqrt(45));
    Constrain(TDataXtd_DISTANCE, {c, d}, 5);
    const auto change = [&](double length) {
        document->EditConstraint(crank, *FindConstraintType(TDataXtd_DISTANCE), length,
                                 {{GetLabelShape(a), "a"}, {GetLabelShape(b), "b"}});
        document->Calculate();
        EXPECT_NEAR(At(a).Distance(At(b)), length, 1e-6);
    };
    change(8);
    change(5);
    EXPECT_LT(At(b).Distance({3, 4}), 1e-6);
    EXPECT_LT(At(c).Distance({9, 7}), 1e-6);
    // Clears the flag first, so that it shows what the next solve does. A solve that finds
    // everything in place must not mark the document as changed.
    document->SetModified(false);
    document->Calculate();
    EXPECT_FALSE(document->IsModified()) << "by a solve that has nothing to do";

    change(8);
    // The new place is about 4.9 from the last point, close to the required 5, so it can nearly be
    // kept. An edit made in between counts for more than the remembered drawing, and the point
    // must not return to (9, 7).
    document->EditVertex(c, {14, 7.5}, "c");
    change(5);
    EXPECT_GT(At(c).Distance({9, 7}), 0.1) << "what was moved meanwhile stays about there";
}

// Typed or dropped there, at once or when the sketch is solved.
TEST_F(Objects, ACornerStaysWhereItIsPutAndTheRestFollows) {
    for (const bool isIncremental : {false, true})
        for (const bool isTyped : {false, true}) {
            SCOPED_TRACE(isIncremental * 2 + isTyped);
            // The sides of the last round would still be there, and the count and places below
            // would mix with them.
            ASSERT_TRUE(document->OnNewDocument());
            const std::vector<TDF_Label> sides = AddRectangle();
            Constrain(TDataXtd_FIX, {Part(sides[0], 0)});
            document->Calculate();
            document->SetIncremental(isIncremental);

            const gp_Pnt2d place(14, 7);
            if (isTyped) {
                document->EditVertex(Part(sides[1], 1), place, "corner");
            } else {
                document->DragBegin(Part(sides[1], 1), 10, 5);
                document->DragMove(place.X(), place.Y());
                document->DragEnd();
            }
            document->Calculate();
            // The rectangle is 10 by 5 with a fixed corner at (0, 0). Its sides stay level and
            // upright, so moving the opposite corner to (14, 7) takes one neighbour to x = 14 and
            // the other to y = 7.
            const gp_Pnt2d expected[] = {{0, 0}, {14, 0}, place, {0, 7}};
            for (int i = 0; i < 4; ++i) EXPECT_LT(At(Part(sides[i], 0)).Distance(expected[i]), 1e-6) << i;

            // Out of reach: the fixed corner and the lengths hold.
            Constrain(TDataXtd_DISTANCE, {Part(sides[0], 0), Part(sides[0], 1)}, 14);
            // The length of 14 and the fixed corner allow no place at x = 30, so the corner has to
            // give way and not the constraint.
            document->EditVertex(Part(sides[0], 1), {30, 0}, "corner");
            document->Calculate();
            EXPECT_NEAR(At(Part(sides[0], 0)).Distance(At(Part(sides[0], 1))), 14, 1e-6);
            document->EditVertex(Part(sides[1], 1), {20, 9}, "corner");
            document->Calculate();
            // The width holds x at 14 while the height is free. Of the wish (20, 9) the 9 can be
            // met in full, which makes (14, 9) the nearest place.
            EXPECT_LT(At(Part(sides[1], 1)).Distance({14, 9}), 1e-3) << "as near as it can";
            EXPECT_TRUE(boxes->said.empty());
        }
}

// Sides of about 2, 70.5 and 72 make a rigid triangle that can just turn about its fixed corner.
// Pointing the short side at (5, 3) would turn it by about 31 degrees and swing the far corner by
// more than 38. Missing the wish by a little is preferred, so the far corner may move less than 1.
TEST_F(Objects, NothingJumpsForACornerThatCantGetThere) {
    const gp_Pnt2d corners[] = {{0, 0}, {2, 0}, {60, 40}};
    std::vector<TDF_Label> sides;
    for (int i = 0; i < 3; ++i) {
        const gp_Pnt2d &first = corners[i], &last = corners[(i + 1) % 3];
        sides.push_back(AddSegment(first, last));
        Constrain(TDataXtd_DISTANCE, {Part(sides[i], 0), Part(sides[i], 1)}, first.Distance(last));
    }
    // A loop of its own, since each side is tied to the next one and the last to the first: all
    // must exist before.
    for (int i = 0; i < 3; ++i) Constrain(TDataXtd_COINCIDENT, {Part(sides[i], 1), Part(sides[(i + 1) % 3], 0)});
    Constrain(TDataXtd_FIX, {Part(sides[0], 0)});
    document->EditVertex(Part(sides[0], 1), {5, 3}, "corner");
    document->Calculate();
    EXPECT_LT(At(Part(sides[1], 1)).Distance(corners[2]), 1) << "a short side would turn the long ones far";
}

TEST_F(Objects, AHoleStaysWhereItIsWhenACornerOrASideIsDroppedBeyondIt) {
    for (const bool isIncremental : {false, true})
        for (const bool isWholeSide : {false, true}) {
            SCOPED_TRACE(testing::Message() << isIncremental << isWholeSide);
            ASSERT_TRUE(document->OnNewDocument());
            const std::vector<TDF_Label> sides = AddRectangle();
            const TDF_Label hole = Add(MakeCircleEdge({3, 3}, 0.5, 0, 2 * pi, Face(*document)), false);
            Constrain(TDataXtd_FIX, {Part(sides[0], 0)});
            Constrain(TDataXtd_DISTANCE, {Part(sides[1], 0), Part(sides[1], 1)}, 5);
            // The gap is measured from the circle: its top is at 3 + 0.5 = 3.5 and the side at 5.
            // A gap of 1.5 would also fit on the other side of the hole, which is what the drop
            // below tempts the solver to.
            Constrain(TDataXtd_DISTANCE, {hole, sides[2]}, 1.5);
            document->Calculate();
            document->SetIncremental(isIncremental);
            const gp_Pnt2d before = *FindCentre(GetLabelShape(hole), Face(*document));
            document->DragBegin(isWholeSide ? sides[2] : Part(sides[2], 0), 10, 5);
            // Far below the hole and the fixed bottom side. The height of 5 allows no such place,
            // so the side must return to y = 5 instead of turning the rectangle over.
            document->DragMove(4, -6);
            document->DragEnd();
            document->Calculate();
            EXPECT_NEAR(before.Distance(*FindCentre(GetLabelShape(hole), Face(*document))), 0, 1e-6);
            EXPECT_NEAR(At(Part(sides[2], 0)).Y(), 5, 1e-6);
            if (!isWholeSide) {
                EXPECT_NEAR(At(Part(sides[2], 0)).X(), 4, 1e-6) << "as near as its side lets it";
            }
        }
}

TEST_F(Objects, ASideCanBeDroppedWhereItsOtherEndWas) {
    const gp_Pnt2d corners[] = {{0, 0}, {10, 1}, {11, 7}, {-1, 5}};
    std::vector<TDF_Label> sides;
    for (int i = 0; i < 4; ++i) sides.push_back(AddSegment(corners[i], corners[(i + 1) % 4]));
    for (int i = 0; i < 4; ++i) Constrain(TDataXtd_COINCIDENT, {Part(sides[i], 1), Part(sides[(i + 1) % 4], 0)});
    const TDF_Label hole = Add(MakeCircleEdge({3, 3}, 0.5, 0, 2 * pi, Face(*document)), false);
    Constrain(TDataXtd_DISTANCE, {hole, sides[2]}, 1.5);
    document->Calculate();
    document->DragBegin(sides[2], 11, 7);
    // Shifts the side by (12, 2). Its first end goes from (11, 7) to (23, 9) and its second from
    // (-1, 5) to (11, 7), exactly where the first was. The neighbours must follow the end they are
    // tied to, not the one that now lies in their old place.
    document->DragMove(23, 9);
    document->DragEnd();
    document->Calculate();
    EXPECT_LT(At(Part(sides[2], 0)).Distance({23, 9}), 1e-6);
    EXPECT_LT(At(Part(sides[2], 1)).Distance(corners[2]), 1e-6);
}

// The segment touches the parabola at (0, 0), and both are moved by (8, 5) in one drag. They still
// touch afterwards, so the solve has nothing to correct and must leave the outline as it was
// dropped.
TEST_F(Objects, WhatIsDroppedTogetherStaysTogether) {
    const gp_Parab2d curve = MakeParabola2d({0, 1}, {0, 0});
    const TDF_Label parabola = Add(MakeParabolaEdge(curve, -6, 6, Face(*document)), false);
    const TDF_Label tangent = AddSegment({-3, 0}, {3, 0});
    Constrain(TDataXtd_TANGENT, {tangent, parabola});
    document->Calculate();
    Select({tangent, parabola});
    document->DragBegin(tangent, 0, 0);
    document->DragMove(8, 5);
    document->DragEnd();
    const QStringList dropped = Outline(*document);
    document->Calculate();
    EXPECT_EQ(Outline(*document), dropped);
}

TEST_F(Objects, WhatNeedntFollowACornerStays) {
    for (const bool isIncremental : {false, true})
        for (const gp_Pnt2d& place : {gp_Pnt2d(14, -3), gp_Pnt2d(10, 10)}) { // also onto another corner
            ASSERT_TRUE(document->OnNewDocument());
            const TDF_Label a = AddSegment({0, 0}, {10, 0}), b = AddSegment({10, 0}, {10, 10});
            const TDF_Label c = AddSegment({10, 10}, {0, 0});
            Constrain(TDataXtd_COINCIDENT, {Part(a, 1), Part(b, 0)});
            Constrain(TDataXtd_COINCIDENT, {Part(b, 1), Part(c, 0)});
            Constrain(TDataXtd_COINCIDENT, {Part(c, 1), Part(a, 0)});
            document->Calculate();
            document->SetIncremental(isIncremental);
            // The triangle has no lengths and no fixed point, so the solver is free to move any
            // corner. It should let the second segment's start follow and leave the other two
            // corners alone.
            document->EditVertex(Part(a, 1), place, "corner");
            document->Calculate();
            EXPECT_TRUE(boxes->said.empty());
            // Dropped on (10, 10), the second segment would shrink to nothing if its start
            // followed. For this place the test asks for no message and makes no claim about the
            // drawing.
            if (place.X() == 10) continue;
            EXPECT_LT(At(Part(b, 0)).Distance(place), 1e-6);
            EXPECT_LT(At(Part(a, 0)).Distance({0, 0}) + At(Part(c, 0)).Distance({10, 10}), 1e-6) << isIncremental;
        }
}

TEST_F(Objects, CornersWaitForTheSolveWhereTheyWerePut) {
    const gp_Pnt2d corners[] = {{0, 0}, {10, 1}, {11, 7}, {-1, 5}}, right(12, -2), top(14, 8);
    std::vector<TDF_Label> sides;
    for (int i = 0; i < 4; ++i) sides.push_back(AddSegment(corners[i], corners[(i + 1) % 4]));
    for (int i = 0; i < 4; ++i) Constrain(TDataXtd_COINCIDENT, {Part(sides[i], 1), Part(sides[(i + 1) % 4], 0)});
    Constrain(TDataXtd_FIX, {Part(sides[0], 0)});
    // Solves first and then compares the start of each side, which gives the four corners in
    // order.
    const auto expect = [&](const char* when, const std::vector<gp_Pnt2d>& places) {
        document->Calculate();
        for (int i = 0; i < 4; ++i) EXPECT_LT(At(Part(sides[i], 0)).Distance(places[i]), 1e-6) << when << i;
    };
    document->EditVertex(Part(sides[0], 1), right, "right");
    document->EditVertex(Part(sides[2], 0), top, "top"); // the side between hangs on both
    expect("both", {corners[0], right, top, corners[3]});
    // Takes back the solve but not the second edit, because a solve that moves something is a step
    // of its own. Solving again must give the same places, so the wishes for both corners have to
    // survive the Undo.
    document->Undo();
    expect("again", {corners[0], right, top, corners[3]});
    // Two steps this time: the solve, then the edit of the top corner. The wish for that corner
    // must go with its edit, while the one for the right corner stays in force.
    document->Undo();
    document->Undo();
    expect("the first alone", {corners[0], right, corners[2], corners[3]});
    // This end is tied to the fixed corner. The wish can't be granted and must not move the fixed
    // point or the other corners.
    document->EditVertex(Part(sides[3], 1), {-3, -2}, "fixed");
    expect("a fixed one", {corners[0], right, corners[2], corners[3]});
    document->EditVertex(Part(sides[0], 1), corners[1], "back");
    document->Undo();
    // A solve that opened a step here would discard what Redo needs.
    document->Calculate(); // changes nothing: Redo is still there
    document->Redo();
    expect("redone", {corners[0], corners[1], corners[2], corners[3]});
}

TEST_F(Objects, WhatIsMovedOnAfterwardsIsntFetchedBack) {
    const TDF_Label a = AddSegment({0, 0}, {10, 0}), b = AddSegment({10, 0}, {10, 10});
    Constrain(TDataXtd_COINCIDENT, {Part(a, 1), Part(b, 0)});
    const auto drag = [&](const TDF_Label& label, const gp_Pnt2d& from, const gp_Pnt2d& to) {
        document->DragBegin(label, from.X(), from.Y());
        document->DragMove(to.X(), to.Y());
        document->DragEnd();
    };
    drag(Part(a, 1), {10, 0}, {12, 1});
    Select({a, b});
    // Carries both segments on by 50 before any solve. The place (12, 1) remembered from the first
    // drag is out of date by then; if it still counted, the corner would be pulled back to x = 12
    // instead of staying near 60.
    drag(a, {12, 1}, {62, 1});
    document->Calculate();
    EXPECT_GT(At(Part(a, 1)).X(), 59);
}

TEST_F(Objects, SeveralSidesStayWhereTheyAreDropped) {
    for (const bool isIncremental : {false, true}) {
        ASSERT_TRUE(document->OnNewDocument());
        const std::vector<TDF_Label> sides = AddRectangle();
        document->SetIncremental(isIncremental);
        Select({sides[0], sides[1]});
        document->DragBegin(sides[0], 2, 0);
        document->DragMove(7, 1);
        document->DragEnd();
        document->Calculate();
        // The drag is a shift by (5, 1). Three corners belong to the two selected sides; the
        // fourth, (0, 5), doesn't, and gets to (5, 6) because its sides stay level and upright.
        const gp_Pnt2d corners[] = {{5, 1}, {15, 1}, {15, 6}, {5, 6}};
        for (int i = 0; i < 4; ++i) EXPECT_LT(At(Part(sides[i], 0)).Distance(corners[i]), 1e-6) << isIncremental << i;
    }
}

// A closed outline of 50 sides, each about 18.8 long, with some angles of 7.2 degrees between
// neighbours. Half of it is dropped elsewhere, and the other half has to bend to meet it while the
// lengths hold. It shows that exact placing also works with many unknowns.
TEST_F(Objects, ManySidesStayWhereTheyAreDropped) {
    constexpr int count = 50;
    const auto corner = [](int i) {
        const double angle = 2 * pi * i / count;
        return gp_Pnt2d(150 * std::cos(angle), 150 * std::sin(angle));
    };
    std::vector<TDF_Label> sides;
    for (int i = 0; i < count; ++i) {
        sides.push_back(AddSegment(corner(i), corner(i + 1)));
        Constrain(TDataXtd_DISTANCE, {Part(sides[i], 0), Part(sides[i], 1)}, corner(i).Distance(corner(i + 1)));
        if (i % 3 == 2) Constrain(TDataXtd_ANGLE, {sides[i - 1], sides[i]}, 2 * pi / count);
    }
    for (int i = 0; i < count; ++i)
        Constrain(TDataXtd_COINCIDENT, {Part(sides[i], 1), Part(sides[(i + 1) % count], 0)});
    document->Calculate();
    const int dropped = count / 2;
    Select({sides.begin(), sides.begin() + dropped});
    // The drag starts away from the side, which doesn't matter here: what counts is the difference
    // to the next place, a shift by (3, 20).
    document->DragBegin(sides[0], 0, 0);
    document->DragMove(3, 20);
    document->DragEnd();
    document->Calculate();
    for (int i = 0; i < dropped; ++i)
        EXPECT_LT(At(Part(sides[i], 0)).Distance(corner(i).XY() + gp_XY(3, 20)), 1e-6) << i;
}

// A slot: its ends are where the arc was put, so its sides stay level and the other arc follows.
TEST_F(Objects, AnArcStaysWhereItIsDropped) {
    for (const bool isIncremental : {false, true}) {
        SCOPED_TRACE(isIncremental);
        ASSERT_TRUE(document->OnNewDocument());
        const TDF_Label left = Add(MakeCircleEdge({0, 0}, 2, pi / 2, 3 * pi / 2, Face(*document)));
        const TDF_Label right = Add(MakeCircleEdge({10, 0}, 2, -pi / 2, pi / 2, Face(*document)));
        const TDF_Label top = AddSegment({10, 2}, {0, 2}), bottom = AddSegment({0, -2}, {10, -2});
        // Goes round the slot so that the end of one piece is the start of the next, for example
        // the left arc's end (0, -2) and the bottom's start. The loop below depends on this order.
        const TDF_Label around[] = {left, bottom, right, top};
        for (int i = 0; i < 4; ++i) {
            const TDF_Label &each = around[i], &next = around[(i + 1) % 4];
            Constrain(TDataXtd_COINCIDENT, {Part(each, 1), Part(next, 0)});
            Constrain(TDataXtd_TANGENT, {each, next});
        }
        document->Calculate();
        document->SetIncremental(isIncremental);
        document->DragBegin(right, 12, 0);
        // Shifts the arc by (2, 7), so its centre gets from (10, 0) to (12, 7). The left arc
        // follows in height to (0, 7) but keeps its x, as the sides can grow longer. No constraint
        // sets the radii, yet both must remain 2.
        document->DragMove(14, 7);
        document->DragEnd();
        document->Calculate();
        const auto circleOf = [&](const TDF_Label& arc) {
            return GetEdgeCurve(GetLabelShape(arc), Face(*document)).Adaptor().Circle();
        };
        EXPECT_LT(circleOf(right).Location().Distance({12, 7}), 1e-6);
        EXPECT_NEAR(circleOf(right).Radius(), 2, 1e-6);
        EXPECT_LT(circleOf(left).Location().Distance({0, 7}), 1e-6);
        EXPECT_NEAR(circleOf(left).Radius(), 2, 1e-6);
    }
}

// Typed or dropped there.
TEST_F(Objects, ACircleKeepsItsSizeWhereItIsPut) {
    for (const bool isIncremental : {false, true})
        for (const bool isTyped : {false, true}) {
            SCOPED_TRACE(testing::Message() << isIncremental << isTyped);
            ASSERT_TRUE(document->OnNewDocument());
            const auto makeCircle = [&](double x, double y) {
                return MakeCircleEdge({x, y}, 5, 0, 2 * pi, Face(*document));
            };
            const TDF_Label circle = Add(makeCircle(0, 0), false), line = AddSegment({-10, 5}, {10, 5});
            // Keeps the line level, so that it can follow the circle by changing its height alone.
            Constrain(horizontalCode, {line});
            Constrain(TDataXtd_TANGENT, {circle, line});
            document->Calculate();
            document->SetIncremental(isIncremental);
            if (isTyped) {
                document->EditShape(circle, makeCircle(1, 4), "circle");
            } else {
                document->DragBegin(circle, 5, 0);
                document->DragMove(6, 4);
                document->DragEnd();
            }
            document->Calculate();
            const gp_Circ2d solved = GetEdgeCurve(GetLabelShape(circle), Face(*document)).Adaptor().Circle();
            // With its centre at (1, 4) the circle would also touch the old line at y = 5 with a
            // radius of 1. No constraint forbids that, but the size is to be kept, so the line
            // moves to 4 + 5 = 9.
            EXPECT_LT(solved.Location().Distance({1, 4}), 1e-6);
            EXPECT_NEAR(solved.Radius(), 5, 1e-6);
            EXPECT_NEAR(At(Part(line, 0)).Y(), 9, 1e-6) << "it follows";
        }
}

// A gasket's outline: two ends of one size, a straight side and a flat arc. The end of an arc leaves it with another
// centre and radius, from which the solver would find the others far away.
TEST_F(Objects, NothingJumpsForTheEndOfAnArc) {
    const TopoDS_Face& face = Face(*document);
    const TDF_Label left = Add(MakeCircleEdge({-30, 0}, 10, 1.6, 4.4, face)),
                    right = Add(MakeCircleEdge({30, 1}, 10.4, -1.3, 1.55, face)),
                    flat = Add(MakeCircleEdge({0, 60}, 78, 1.5 * pi - 0.42, 1.5 * pi + 0.44, face)),
                    side = AddSegment({-30, 10.3}, {30.4, 11});
    Constrain(TDataXtd_COINCIDENT, {Part(left, 0), Part(side, 0)});
    Constrain(TDataXtd_COINCIDENT, {Part(right, 1), Part(side, 1)});
    Constrain(TDataXtd_COINCIDENT, {Part(left, 1), Part(flat, 0)});
    Constrain(TDataXtd_COINCIDENT, {Part(right, 0), Part(flat, 1)});
    for (const TDF_Label& end : {left, right})
        for (const TDF_Label& next : {side, flat}) Constrain(TDataXtd_TANGENT, {next, end});
    Constrain(TDataXtd_EQUAL_RADIUS, {left, right});
    Constrain(horizontalCode, {side});
    Constrain(TDataXtd_RADIUS, {left}, 10);
    // The pieces are drawn a little apart and with radii of 10 and 10.4. Solving first closes the
    // outline, so the movements measured below come from the drags alone.
    document->Calculate();

    const TDF_Label dropped = Part(right, 1), corners[] = {Part(left, 0), Part(left, 1), Part(right, 0), dropped};
    // Four short moves at right angles that add up to zero, so the end is pulled in all directions
    // and finishes about where it began.
    for (const gp_XY& way : {gp_XY(1, 0.3), gp_XY(-0.3, 1), gp_XY(-1, -0.3), gp_XY(0.3, -1)}) {
        std::vector<gp_Pnt2d> before;
        for (const TDF_Label& corner : corners) before.push_back(At(corner));
        const gp_Pnt2d place = At(dropped).XY() + way;
        document->DragBegin(dropped, At(dropped).X(), At(dropped).Y());
        document->DragMove(place.X(), place.Y());
        document->DragEnd();
        document->Calculate();
        EXPECT_LT(At(dropped).Distance(place), 1e-6);
        // The step is about 1.04 long, so no corner may go further than about 2.1. The limit is
        // relative to the places before this drag, not to the first drawing.
        for (std::size_t i = 0; i < std::size(corners); ++i)
            EXPECT_LT(At(corners[i]).Distance(before[i]), 2 * way.Modulus()) << "corner " << i;
    }
    EXPECT_TRUE(boxes->said.isEmpty()) << boxes->said.join("\n").toStdString();
}

TEST_F(Objects, EndsOfArcsMoveAlone) {
    const TopoDS_Face& face = Face(*document);
    for (const TopoDS_Edge& edge :
         {MakeCircleEdge({0, 0}, 5, 0.5, 2, face), MakeEllipseEdge({0, 0}, 5, 3, 0, -0.3, 0.8, face)}) {
        const TDF_Label arc = Add(edge);
        const gp_Pnt2d kept = At(Part(arc, 1));
        // The place is unchanged, so just the name may change. The centre must remain at (0, 0),
        // since working out the arc anew could give another curve through the same ends.
        EXPECT_EQ(document->EditVertex(Part(arc, 0), At(Part(arc, 0)), "renamed"), 0);
        EXPECT_EQ(GetLabelName(Part(arc, 0)), "renamed");
        EXPECT_LT(CurveLocation(GetEdgeCurve(GetLabelShape(arc), face).Adaptor()).Distance({0, 0}), 1e-9);
        // Far off the present curve, so the arc needs another shape to reach it. The other end
        // must stay where it was.
        EXPECT_EQ(document->EditVertex(Part(arc, 0), {-15, 8}, "end"), 0);
        EXPECT_LT(At(Part(arc, 0)).Distance({-15, 8}), 1e-6);
        EXPECT_LT(At(Part(arc, 1)).Distance(kept), 1e-6);
        // An arc whose ends are in one place is refused when it comes from an edit of one end.
        EXPECT_EQ(document->EditVertex(Part(arc, 0), At(Part(arc, 1)), "end"), IncorrectValue);
    }
}

// Checks which shapes a type accepts, without a document or a solver. Number, kind and order of
// the shapes all count: a symmetry takes two shapes of one kind and then a segment as its axis,
// and an equal distance takes two pairs.
TEST(ConstraintTypes, AcceptWhatTheirPatternsSay) {
    const TopoDS_Face face = BRepBuilderAPI_MakeFace(gp_Pln(0, 0, 1, 0));
    const TopoDS_Shape point = MakeVertex({0, 0}, face), segment = MakeSegmentEdge({0, 0}, {1, 1}, face);
    const TopoDS_Shape circle = MakeCircleEdge({0, 0}, 1, 0, 2 * pi, face);
    const TopoDS_Shape ellipse = MakeEllipseArcEdge({0, 0}, 2, 1, 0, 0, 2 * pi, face);
    const TopoDS_Shape parabola = MakeParabolaEdgeByFocus({1, 0}, {0, 0}, -1, 1, face);
    const TopoDS_Shape spline = MakeSplineEdge({{0, 0}, {1, 2}, {3, 3}}, face);
    struct Case {
        int code;
        std::vector<TopoDS_Shape> shapes;
        bool accepted;
    };
    const Case cases[] = {
        {TDataXtd_FIX, {spline}, true},
        {TDataXtd_DISTANCE, {circle, point}, true},
        {TDataXtd_DISTANCE, {point, ellipse}, false},
        {TDataXtd_TANGENT, {segment, spline}, true},
        {TDataXtd_TANGENT, {parabola, ellipse}, true},
        {TDataXtd_TANGENT, {segment, segment}, false},
        {TDataXtd_SYMMETRY, {segment, segment, circle}, false},
        {TDataXtd_SYMMETRY, {segment, segment, segment}, true},
        {TDataXtd_SYMMETRY, {segment, point, segment}, false},
        {TDataXtd_EQUAL_DISTANCE, {point, segment, circle, point}, true},
        {TDataXtd_EQUAL_DISTANCE, {point, segment, circle, segment}, false},
        {TDataXtd_RADIUS, {ellipse}, false},
        {TDataXtd_RADIUS, {circle, circle, circle}, false},
    };
    for (const Case& each : cases)
        EXPECT_EQ(FindConstraintType(each.code)->Accepts(face, each.shapes), each.accepted) << each.code;
    EXPECT_EQ(ConstraintTypeIndex(TDataXtd_FIX), 0);
    // An unknown code gives index 0, which is also the index of the first type. The result alone
    // therefore can't tell whether a code was found.
    EXPECT_EQ(ConstraintTypeIndex(99), 0);
}

} // namespace
