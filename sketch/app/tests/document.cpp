// The road of a sketch: draw, constrain, solve, undo, save, open.

#include "sketch/app/tests/support/SketchTest.h"

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <QDir>
#include <QFile>

namespace {

// Takes sketches through drawing, constraining, solving, undo, saving and opening, and checks that
// nothing is lost on the way. Edits go to the fixture's document, while a second document opens
// the saved file, so that it shows what was really written. States are mostly compared as the text
// lines of Outline, and single places through At. Several tests also switch on incremental
// solving, where the document keeps a solver between edits and has to bring it along through undo
// and redo.
class Road : public SketchTest {};

TEST_F(Road, ADrawnSegmentIsSolvedUndoneSavedAndOpened) {
    document->FindRunner(CreateSegment)->run(CreateSegment);
    // A move followed by DragEnd sets one end of the segment. The second DragEnd has no move
    // before it, so it must not set the other end in the same place.
    document->DragMove(1, 1);
    document->DragEnd();
    document->DragEnd(); // without a move it isn't finished
    EXPECT_TRUE(document->HasTools());
    document->DragMove(4, 5);
    document->DragEnd();
    EXPECT_FALSE(document->HasTools());
    ASSERT_EQ(CollectChildLabels(document->GetSketchLabel()).size(), 1u);

    const TDF_Label segment = CollectChildLabels(document->GetSketchLabel()).front();
    const TDF_Label first = Part(segment, 0), last = Part(segment, 1);
    Constrain(TDataXtd_FIX, {first});
    // The ends are 5 apart as drawn, from (1, 1) to (4, 5), and the first is fixed, so the solver
    // has to push the last one away.
    Constrain(TDataXtd_DISTANCE, {first, last}, 10);
    document->Calculate();
    EXPECT_TRUE(boxes->said.empty()) << boxes->said.join("\n").toStdString();
    EXPECT_LT(At(first).Distance({1, 1}), 1e-6);
    EXPECT_NEAR(At(first).Distance(At(last)), 10, 1e-5);
    const QStringList solved = Outline(*document);

    // Solving is a step of its own: one Undo brings the end back to where it was drawn, and one
    // Redo restores the whole solved outline.
    document->Undo();
    EXPECT_LT(At(last).Distance({4, 5}), 1e-9);
    document->Redo();
    EXPECT_EQ(Outline(*document), solved);

    ASSERT_TRUE(document->DoSave(Path("road.dpk")));
    EXPECT_FALSE(document->IsModified());
    CDPKTestDoc opened;
    ASSERT_TRUE(opened.OnOpenDocument(Path("road.dpk"))) << boxes->said.join("\n").toStdString();
    EXPECT_EQ(Outline(opened), solved);
    // Solving what is solved already must not shift anything that Outline shows.
    opened.Calculate();
    EXPECT_EQ(Outline(opened), solved);
}

TEST_F(Road, ASegmentKeepsItsEndsWhateverHappensToIt) {
    const TDF_Label segment = AddSegment({0, 0}, {3, 4});
    const TDF_Label first = Part(segment, 0), last = Part(segment, 1);
    // Switching incremental mode on gives a solver to look into, and switching it off again lets
    // the next edit run without one. The name of the stage goes into the messages of failed
    // checks.
    const auto expectJoined = [](CDPKTestDoc& each, const char* when) {
        SCOPED_TRACE(when);
        each.SetIncremental(true);
        ASSERT_TRUE(each.IsIncremental());
        // The line and its two end points.
        EXPECT_EQ(each.GetSolver()->GetAdapter().GetGeometryCount(), 3);
        // Takes away the constraints that have labels, which are the sketch's children less the
        // segment. What remains are the two that tie the ends to the line. With the distance there
        // are 2 children, so the solver must hold 3: 3 - 2 + 1 = 2.
        EXPECT_EQ(each.GetSolver()->GetAdapter().GetConstraintCount() -
                      CollectChildLabels(each.GetSketchLabel()).size() + 1,
                  2);
        each.SetIncremental(false);
    };
    expectJoined(*document, "drawn");
    EXPECT_EQ(document->EditVertex(last, {6, 8}, "end"), 0);
    expectJoined(*document, "edited");
    Constrain(TDataXtd_DISTANCE, {first, last}, 5);
    document->Calculate();
    EXPECT_NEAR(At(first).Distance(At(last)), 5, 1e-5);
    expectJoined(*document, "solved");
    document->Undo();
    expectJoined(*document, "undone");
    document->Redo();
    ASSERT_TRUE(document->DoSave(Path("segment.dpk")));
    CDPKTestDoc opened;
    ASSERT_TRUE(opened.OnOpenDocument(Path("segment.dpk")));
    expectJoined(opened, "opened");
}

TEST_F(Road, SegmentsThatShareAVertexStayTogether) {
    const TopoDS_Face& face = Face(*document);
    // Both edges are built on the same vertex b, so they hold together by their shape, without a
    // coincidence constraint.
    const TopoDS_Vertex a = MakeVertex({0, 0}, face), b = MakeVertex({5, 0}, face), c = MakeVertex({5, 5}, face);
    const TDF_Label ab = Add(BRepBuilderAPI_MakeEdge(a, b).Edge()), bc = Add(BRepBuilderAPI_MakeEdge(b, c).Edge());
    Constrain(TDataXtd_FIX, {Part(ab, 0)});
    // The edge is 5 long at first, so it is stretched once and shortened once. The distance is
    // deleted after each round, as 7 and 3 can't hold together.
    for (const double length : {7.0, 3.0}) {
        const TDF_Label distance = Constrain(TDataXtd_DISTANCE, {Part(ab, 0), Part(ab, 1)}, length);
        document->Calculate();
        EXPECT_NEAR(At(Part(ab, 0)).Distance(At(Part(ab, 1))), length, 1e-5);
        EXPECT_LT(At(Part(ab, 1)).Distance(At(Part(bc, 0))), 1e-9);
        document->DeleteLabel(distance, true);
    }
    document->SetIncremental(true);
    document->FindRunner(MoveUnderconstrained)->run(MoveUnderconstrained);
    document->DragBegin(Part(bc, 0), At(Part(bc, 0)).X(), At(Part(bc, 0)).Y());
    document->DragMove(2, 2);
    document->DragEnd();
    // The sum of two distances is small only if both are, so this checks both labels of the shared
    // vertex at once.
    EXPECT_LT(At(Part(ab, 1)).Distance({2, 2}) + At(Part(bc, 0)).Distance({2, 2}), 1e-5);
    // The curve of the second edge must begin at the new place too, not just the vertex on its
    // label.
    const EdgeCurve second = GetEdgeCurve(GetLabelShape(bc), face);
    EXPECT_LT(second.curve->Value(second.first).Distance({2, 2}), 1e-5);
    // The vertex stays as long as one of them has it, and what was asked of it.
    Constrain(TDataXtd_DISTANCE, {Part(bc, 0), Part(bc, 1)}, 6);
    Select({ab});
    document->DeleteSelection();
    // Tears the far end away, which the distance of 6 must answer. That constraint was set on the
    // shared vertex and has to outlive the deletion of ab.
    document->EditVertex(Part(bc, 1), {20, 20}, "moved");
    EXPECT_TRUE(document->IsIncremental()) << boxes->said.join("\n").toStdString();
    EXPECT_NEAR(At(Part(bc, 0)).Distance(At(Part(bc, 1))), 6, 1e-5);
    Select({bc});
    document->DeleteSelection();
    // The constraints go together with the last shape they refer to.
    EXPECT_TRUE(CollectChildLabels(document->GetSketchLabel()).empty());
}

// Its line goes on pointing the same way, so that what lies on its left stays there.
TEST_F(Road, ASegmentWhoseEndsChangePlacesHoldsWhenSolvedAgain) {
    // The segment points along +x, and the point at y = 5 lies on its left. The signed distance of
    // -3 then carries the last end across the first, to (-3, 0). A line that turned with its ends
    // would have its left side below, and the distance of 5 would draw the point to y = -5.
    const TDF_Label segment = AddSegment({0, 0}, {3, 0}), point = Add(MakeVertex({1, 5}, Face(*document)));
    Constrain(TDataXtd_FIX, {Part(segment, 0)});
    Constrain(horizontalCode, {segment});
    Constrain(TDataXtd_DISTANCE, {point, segment}, 5);
    Constrain(horizontalDistanceCode, {Part(segment, 0), Part(segment, 1)}, -3);
    for (int i = 0; i < 3; ++i) {
        document->Calculate();
        EXPECT_LT(At(Part(segment, 1)).Distance({-3, 0}), 1e-5);
        EXPECT_NEAR(At(point).Y(), 5, 1e-5);
        // Disturbs the solved sketch after the second round, so that the third has to find the
        // same solution from another start.
        if (i == 1) document->EditVertex(Part(segment, 1), {-4, 1}, "end");
    }
    ASSERT_TRUE(document->DoSave(Path("turned.dpk")));
    CDPKTestDoc opened;
    ASSERT_TRUE(opened.OnOpenDocument(Path("turned.dpk")));
    opened.Calculate();
    EXPECT_FALSE(opened.IsModified()) << "nothing moves";
}

TEST_F(Road, TwentyOfTwentyFiveEditsAreUndone) {
    const TDF_Label segment = AddSegment({0, 0}, {1, 0});
    const TDF_Label circle = Add(MakeCircleEdge({3, 3}, 1, 0, 2 * pi, Face(*document)));
    // outlines[i] is the state after i edits, with the drawn sketch at 0.
    std::vector<QStringList> outlines{Outline(*document)};
    for (int i = 1; i <= 25; ++i) {
        // Every third edit gives the circle the radius i; the others move the two ends in turn, so
        // that neighbouring states differ.
        if (i % 3 == 0)
            EXPECT_EQ(document->EditShape(circle, MakeCircleEdge({3, 3}, i, 0, 2 * pi, Face(*document)), "Circle"), 0);
        else
            EXPECT_EQ(document->EditVertex(Part(segment, i % 2), gp_Pnt2d(i, 2 * i), "End"), 0);
        outlines.push_back(Outline(*document));
    }
    // Twenty steps back from state 25 end at state 5. The first five edits, and the drawing before
    // them, can't be undone any more.
    for (int i = 24; i >= 5; --i) {
        ASSERT_TRUE(document->CanUndo());
        document->Undo();
        EXPECT_EQ(Outline(*document), outlines[i]);
    }
    EXPECT_FALSE(document->CanUndo());
    // Saving in the middle of the history must leave the steps ahead in place, since Redo goes
    // through them below.
    ASSERT_TRUE(document->DoSave(Path("edits.dpk")));
    CDPKTestDoc opened;
    ASSERT_TRUE(opened.OnOpenDocument(Path("edits.dpk")));
    EXPECT_EQ(Outline(opened), outlines[5]);
    while (document->CanRedo()) document->Redo();
    EXPECT_EQ(Outline(*document), outlines.back());
    // The file holds state 5, while the document is at state 25 again.
    EXPECT_TRUE(document->IsModified());
}

TEST_F(Road, OnlyTheSavedStateCountsAsSaved) {
    const TDF_Label point = Add(MakeVertex({0, 0}, Face(*document)));
    const auto moveTo = [&](double x) { EXPECT_EQ(document->EditVertex(point, {x, 0}, "Point"), 0); };
    moveTo(1);
    ASSERT_TRUE(document->DoSave(Path("point.dpk")));
    moveTo(2);
    // Comes back to the saved x = 1, so there is nothing left to save.
    document->Undo();
    EXPECT_FALSE(document->IsModified());
    // Another edit in the place of the saved one.
    document->Undo();
    EXPECT_TRUE(document->IsModified());
    moveTo(3);
    moveTo(4);
    // Ends at x = 3, as many steps from the beginning as the saved x = 1 was. Comparing the number
    // of steps alone would take it for the saved state.
    document->Undo();
    EXPECT_TRUE(document->IsModified());
}

TEST_F(Road, IncrementalSolvingBeginsEmptyAndFollowsEveryEdit) {
    document->SetIncremental(true);
    EXPECT_TRUE(document->IsIncremental());
    document->FindRunner(CreateSegment)->run(CreateSegment);
    for (const gp_Pnt2d& point : {gp_Pnt2d(0, 0), gp_Pnt2d(3, 1)}) {
        document->DragMove(point.X(), point.Y());
        document->DragEnd();
    }
    const TDF_Label segment = CollectChildLabels(document->GetSketchLabel()).front();
    Constrain(horizontalCode, {segment});
    EXPECT_NEAR(At(Part(segment, 0)).Y(), At(Part(segment, 1)).Y(), 1e-6);
    const TDF_Label length = Constrain(TDataXtd_DISTANCE, {Part(segment, 0), Part(segment, 1)}, 7);
    const QStringList before = Outline(*document);
    // Pairs the present shape of an end with the name that the constraint's own child carries for
    // it, so that the edit changes the value and nothing else. The shape is read at the call,
    // because solving replaces it.
    const auto argument = [&](int end) {
        return ConstraintArgument{GetLabelShape(Part(segment, end)), GetLabelName(Part(length, end))};
    };
    document->EditConstraint(length, *FindConstraintType(TDataXtd_DISTANCE), 9, {argument(0), argument(1)});
    EXPECT_NEAR(At(Part(segment, 0)).Distance(At(Part(segment, 1))), 9, 1e-5);
    // Undo takes the edit back with what the solver made of it, and leaves Redo possible.
    document->Undo();
    EXPECT_EQ(Outline(*document), before);
    EXPECT_TRUE(document->IsIncremental());
    document->Redo();
    EXPECT_NEAR(At(Part(segment, 0)).Distance(At(Part(segment, 1))), 9, 1e-5);
    // Moving one end away breaks the distance of 9 until the solver, still running, has restored
    // it.
    document->EditVertex(Part(segment, 0), {20, 20}, "moved");
    EXPECT_TRUE(document->IsIncremental());
    EXPECT_NEAR(At(Part(segment, 0)).Distance(At(Part(segment, 1))), 9, 1e-5);

    // What can't hold ends it, and the edit stays.
    Constrain(TDataXtd_DISTANCE, {Part(segment, 0), Part(segment, 1)}, 3);
    EXPECT_FALSE(document->IsIncremental());
    ASSERT_EQ(boxes->said.size(), 1);
    EXPECT_TRUE(boxes->said[0].startsWith("Solution not found. \nSwitched to non-incremental mode"));
    // With the contradicting 3 gone, the 9 can hold again, and the mode comes back with the Undo.
    document->Undo();
    EXPECT_TRUE(document->IsIncremental()) << "or the next drag would tear the sketch apart";
    document->Redo();
    EXPECT_FALSE(document->IsIncremental()) << "it can't be solved now, either";
    document->Undo();
    EXPECT_TRUE(document->IsIncremental());
}

TEST_F(Road, AFailedSaveLeavesTheOldFile) {
    AddSegment({0, 0}, {1, 0});
    ASSERT_TRUE(document->DoSave(Path("plan.dpk")));
    CDPKTestDoc opened;
    ASSERT_TRUE(opened.OnOpenDocument(Path("plan.dpk")));
    EXPECT_EQ(Outline(opened), Outline(*document));

    AddSegment({0, 0}, {0, 1});
    // The folder doesn't exist, so nothing can be written there.
    EXPECT_FALSE(document->DoSave(Path("missing/plan.dpk")));
    EXPECT_TRUE(boxes->said.back().contains("can't be saved"));
    EXPECT_TRUE(document->IsModified());

    // Reload brings the file's state back.
    ASSERT_TRUE(document->Reload());
    EXPECT_EQ(Outline(*document), Outline(opened));
    EXPECT_FALSE(document->IsModified());
    // A file that can't be read leaves the sketch alone.
    AddSegment({0, 0}, {0, 1});
    const QStringList before = Outline(*document);
    // Cuts the document's own file to 100 bytes, while the sketch in memory has a segment that no
    // file holds.
    QFile::resize(document->GetPathName(), 100);
    EXPECT_FALSE(document->Reload());
    EXPECT_EQ(Outline(*document), before);
}

TEST_F(Road, NamesKeepTheirAccents) {
    const TDF_Label point = Add(MakeVertex({1, 2}, Face(*document)));
    // Latin, Cyrillic and Chinese letters together fit in no single 8-bit code page. The file name
    // below has an accent as well.
    const QString name = QString::fromUtf8("Mitte äöü Ж 中");
    document->EditVertex(point, {1, 2}, name);
    ASSERT_TRUE(document->DoSave(Path("Übung.dpk")));
    CDPKTestDoc opened;
    ASSERT_TRUE(opened.OnOpenDocument(Path("Übung.dpk")));
    EXPECT_EQ(GetLabelName(CollectChildLabels(opened.GetSketchLabel()).front()), name);
}

} // namespace
