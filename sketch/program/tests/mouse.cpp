// Picking, selecting, dragging and drawing with the mouse.

#include "sketch/app/commands.h"
#include "sketch/program/tests/support/ProgramTest.h"

#include <QLabel>
#include <QMenu>
#include <QMouseEvent>
#include <QStatusBar>
#include <QTimer>
#include <QToolButton>

#include <array>

namespace {

// Drives the sketch's view with presses, moves, releases and keys at sketch coordinates, and
// checks what is selected, lit, drawn, dragged or shown. SetUp gives each test two horizontal
// segments, a and b, as objects 0 and 1, so that what a test adds begins at Object(2). Tests read
// the outcome from the selection, from the view's context and mapping, and from the shapes at the
// labels. Commands such as IncrementalSolving or SnapToPoint are switches, so the order in which a
// test gives them counts.
class Mouse : public ProgramTest {
protected:
    void SetUp() override {
        ProgramTest::SetUp();
        const TopoDS_Face& face = Sketch().GetSketchFace();
        // Both run from left to right, so Part(a, 0) is the end at (-20, -10) and Part(a, 1) the
        // one at (20, -10); many tests rely on it.
        a = Add(MakeSegmentEdge({-20, -10}, {20, -10}, face));
        b = Add(MakeSegmentEdge({-20, 10}, {20, 10}, face));
    }
    // The picture of the view, but for what lights up below the pointer.
    static int PreviewCount() { return static_cast<int>(View().GetContext().GetTemporaries().size()); }

    TDF_Label a, b;
};

TEST_F(Mouse, SelectedThingsStayLit) {
    Click(5, -10);
    Click(5, 10, Qt::ShiftModifier);
    Move(0, 0);
    EXPECT_TRUE(IsLit(a) && IsLit(b));
    EXPECT_TRUE(View().GetContext().GetDetected().empty());
    Click(0, 0);
    EXPECT_FALSE(IsLit(a) || IsLit(b));
    EXPECT_TRUE(Sketch().GetSelection().empty());
    // The rectangle from (-25, -15) to (25, 4) holds the whole of a and stops short of b at y =
    // 10.
    Drag(-25, -15, 25, 4);
    EXPECT_TRUE(IsLit(a));
    EXPECT_TRUE(View().GetContext().GetDetected().empty()); // or it would stay lit without the selection
    QTest::keyClick(&View(), Qt::Key_Escape);
    EXPECT_FALSE(IsLit(a));
    Click(5, -10);
    Click(5, 10, Qt::ControlModifier);
    EXPECT_EQ(Sketch().GetSelection().size(), 2u);
    Click(5, -10);
    EXPECT_EQ(Sketch().GetSelection(), std::vector{a});
}

TEST_F(Mouse, PointsOnOneSpotAreSelectedOneAfterTheOther) {
    const TDF_Label c = Add(MakeSegmentEdge({20, -10}, {20, 0}, Sketch().GetSketchFace()));
    Click(20, -10);
    // The end of a and the start of c share this spot. With Ctrl the second click takes the point
    // not yet selected and does not unselect the first.
    Click(20, -10, Qt::ControlModifier);
    EXPECT_TRUE(IsLit(Part(a, 1)) && IsLit(Part(c, 0)));
    EXPECT_EQ(Sketch().GetSelection().size(), 2u);
    Click(20, -10);
    EXPECT_EQ(Sketch().GetSelection().size(), 1u);
}

// Click, click with Shift, constrain, and again: each pair goes on where the last one ended.
TEST_F(Mouse, ManyEndsOnOneSpotAreTiedInAChain) {
    std::vector<TDF_Label> ends;
    for (const double x : {-10.0, 0.0, 5.0, 10.0})
        ends.push_back(Part(Add(MakeSegmentEdge({x, 0}, {0, 30}, Sketch().GetSketchFace())), 1));
    // The picks go from the newest end to the oldest: 3 and 2, then 2 and 1, then 1 and 0. A plain
    // click after a pair keeps the end picked last, which starts the next pair.
    for (std::size_t i = ends.size() - 1; i > 0; --i) {
        Click(0, 30);
        Click(0, 30, Qt::ShiftModifier);
        EXPECT_EQ(Sketch().GetSelection(), (std::vector{ends[i], ends[i - 1]}));
    }
}

TEST_F(Mouse, TheEndOfTheSelectedSegmentIsDragged) {
    const TDF_Label above = Add(MakeSegmentEdge({20, -10}, {20, 0}, Sketch().GetSketchFace()));
    Click(5, -10);
    // Both segments have an end here and no constraint ties them. As a is selected, its end is the
    // one that moves, although the other segment was drawn later.
    Drag(20, -10, 25, -5);
    EXPECT_LT(At(Part(a, 1)).Distance({25, -5}), 0.1);
    EXPECT_LT(At(Part(above, 0)).Distance({20, -10}), 1e-9);
}

TEST_F(Mouse, OfTwoDimensionsTheOneOnTopIsMeant) {
    // Both measure the same two points, so their lines coincide, and the one added last lies on
    // top.
    const TDF_Label below = Constrain(TDataXtd_DISTANCE, {Part(a, 0), Part(a, 1)}, 40);
    const TDF_Label above = Constrain(TDataXtd_DISTANCE, {Part(a, 0), Part(a, 1)}, 30);
    const gp_XY both(9, -8.65); // their lines, one on the other
    Click(both.X(), both.Y());
    EXPECT_EQ(Sketch().GetSelection(), std::vector{above});
    // What is selected is drawn over the others.
    Sketch().ClearSelection();
    Sketch().SelectLabel(below);
    Click(both.X(), both.Y());
    EXPECT_EQ(Sketch().GetSelection(), std::vector{below});
    Do(DeleteSelected);
    EXPECT_TRUE(GetLabelConstraint(below).IsNull());
    EXPECT_FALSE(GetLabelConstraint(above).IsNull());
}

TEST_F(Mouse, AShapeIsDraggedAlsoBelowTheArrowOfItsDimension) {
    const TDF_Label circle = Add(MakeCircleEdge({0, 0}, 5, 0, 2 * pi, Sketch().GetSketchFace()), false);
    const TDF_Label radius = Constrain(TDataXtd_RADIUS, {circle}, 5);
    Click(5, 0);
    EXPECT_EQ(Sketch().GetSelection(), std::vector{radius});
    // The dimension takes a click, but a drag goes to the circle: from (5, 0) to (9, 3) is a shift
    // by (4, 3), which takes the centre from the origin to there.
    Drag(5, 0, 9, 3);
    EXPECT_LT(CurveLocation(GetEdgeCurve(GetLabelShape(circle), Sketch().GetSketchFace()).Adaptor()).Distance({4, 3}),
              0.1);
}

TEST_F(Mouse, WhoCollectsShapesGetsThemBelowTheArrowsOfDimensions) {
    const TDF_Label circle = Add(MakeCircleEdge({0, 0}, 5, 0, 2 * pi, Sketch().GetSketchFace()), false);
    Constrain(TDataXtd_RADIUS, {circle}, 5);
    Click(5, 10);
    // A plain click here would take the radius; with a shape selected and Shift held, the circle
    // below it is meant.
    Click(5, 0, Qt::ShiftModifier);
    EXPECT_EQ(Sketch().GetSelection(), (std::vector{b, circle}));
}

TEST_F(Mouse, WhatIsInSightStaysSoWhileTheWindowChanges) {
    Do(FitAll);
    const ViewMapping& view = View().GetMapping();
    const gp_XY corner(-20, -10), before = view.ToWindow(corner);
    const QSize size = View().size();
    for (const QSize& narrow : {QSize(size.width() / 2, size.height()), QSize(size.width(), size.height() / 3)}) {
        View().resize(narrow);
        EXPECT_TRUE(view.VisiblePart().Contains(corner) && view.VisiblePart().Contains(-corner));
    }
    View().resize(size);
    // Back at the old size the corner must be on its old pixel: narrowing the window twice must
    // leave no lasting zoom or shift.
    EXPECT_LT((view.ToWindow(corner) - before).Modulus(), 1e-6);
}

TEST_F(Mouse, APressPicksAtItsOwnPlace) {
    Move(5, -10);
    Do(FitAll); // everything lies elsewhere now, and no move tells of it
    // The last move was over a, so a pick kept from it would select the wrong segment.
    Press(5, 10);
    Release(5, 10);
    EXPECT_EQ(Sketch().GetSelection(), std::vector{b});
}

TEST_F(Mouse, AShakyClickIsNoDrag) {
    const QPointF from = Pixel(5, -10);
    // Four pixels still make a click, ten make a drag. The ten come last, as they leave a
    // somewhere else.
    for (const int way : {4, 10}) {
        Sketch().ClearSelection();
        Send(QEvent::MouseButtonPress, from, Qt::LeftButton, {});
        const QPointF to = from + QPointF(0, way);
        QMouseEvent move(QEvent::MouseMove, to, View().mapToGlobal(to), Qt::NoButton, Qt::LeftButton, Qt::NoModifier);
        QCoreApplication::sendEvent(&View(), &move);
        EXPECT_EQ(Sketch().HasTools(), way == 10);
        Send(QEvent::MouseButtonRelease, to, Qt::LeftButton, {});
        EXPECT_EQ(IsLit(a), way == 4);
        EXPECT_EQ(At(Part(a, 0)).Y() == -10, way == 4);
    }
}

TEST_F(Mouse, NoSymbolStaysBehindWhatIsDragged) {
    const TDF_Label length = Constrain(TDataXtd_DISTANCE, {Part(a, 0), Part(a, 1)}, 40);
    const TDF_Label apart = Constrain(TDataXtd_PARALLEL, {a, b}), other = Constrain(horizontalCode, {b});
    // Gives a letter for each symbol whose box is not empty, that is, for those drawn at the
    // moment: l and a hang on the dragged segment and must vanish, o belongs to b and must stay.
    const auto shown = [&] {
        QString letters;
        for (const auto& [label, letter] : {std::pair(length, 'l'), std::pair(apart, 'a'), std::pair(other, 'o')})
            if (!View().GetContext().FindLabel(label)->GetBox().GetBounds().IsEmpty()) letters += letter;
        return letters.toStdString();
    };
    const auto dragHalfway = [&](double x) {
        Press(x, -10);
        Move(x + 1, -5);
        EXPECT_EQ(shown(), "o");
    };
    dragHalfway(5);
    Release(6, -5);
    EXPECT_EQ(shown(), "lao");
    Do(desktop::EditUndo);
    dragHalfway(20);
    QTest::keyClick(&View(), Qt::Key_Escape);
    EXPECT_EQ(shown(), "lao");
    Release(21, -5);
}

// The hand still holds the button, and may go on for a while.
TEST_F(Mouse, AfterEscapeTheRestOfADragMeansNothing) {
    Do(IncrementalSolving);
    for (const bool bySolver : {false, true}) {
        if (bySolver) Do(MoveUnderconstrained);
        Press(20, -10);
        Move(24, -6);
        QTest::keyClick(&View(), Qt::Key_Escape);
        // A rectangle from the press to here would reach over b, so an empty selection shows that
        // the rest of the drag did not turn into one.
        Move(-25, 15);
        Release(-25, 15);
        EXPECT_TRUE(Sketch().GetSelection().empty());
        EXPECT_LT(At(Part(a, 1)).Distance({20, -10}), 1e-9);
        Click(5, -10);
        EXPECT_TRUE(IsLit(a)) << "the next press counts again";
        Sketch().ClearSelection();
    }
}

TEST_F(Mouse, ARectangleTakesWhatLiesInside) {
    const TDF_Label circle = Add(MakeCircleEdge({0, 0}, 5, 0, 2 * pi, Sketch().GetSketchFace()), false);
    // The circle reaches x = 5 and sticks out at 4, yet counts; a segment needs both ends inside,
    // and a ends at x = 20.
    Drag(-25, -15, 4, 4);
    EXPECT_TRUE(IsLit(circle)) << "a part of it is enough";
    EXPECT_TRUE(IsLit(Part(a, 0)));
    EXPECT_FALSE(IsLit(a)) << "one end is outside";
    Drag(-25, -15, 25, 4);
    EXPECT_TRUE(IsLit(a));
    EXPECT_FALSE(IsLit(b));
    // A quarter from -90 to 0 degrees about (20, 15): it starts at (20, 10), on the end of b, and
    // ends at (25, 15), outside the rectangle below.
    const TDF_Label arc = Add(MakeCircleEdge({20, 15}, 5, -pi / 2, 0, Sketch().GetSketchFace()));
    Drag(15, 5, 22, 13);
    EXPECT_TRUE(IsLit(Part(arc, 0)) && IsLit(Part(b, 1))) << "what meets in a rounded corner, to be joined";
    EXPECT_FALSE(IsLit(arc));

    // Without dragging, a press on a shape begins a rectangle, too.
    Do(AllowDragElements);
    Drag(5, 10, -25, -15);
    EXPECT_LT(At(Part(b, 0)).Distance({-20, 10}), 1e-9);
    EXPECT_TRUE(IsLit(circle));
    Do(AllowDragElements);
}

TEST_F(Mouse, ClicksWithoutAMoveDontFinishADrawing) {
    Do(CreateSegment);
    Move(0, 0);
    // Both clicks fall on one spot; taking the second as the end would make a segment without
    // length.
    Press(0, 0);
    Release(0, 0);
    // The second click of two fast ones arrives as a double click.
    Send(QEvent::MouseButtonDblClick, Pixel(0, 0), Qt::LeftButton, {});
    Release(0, 0);
    EXPECT_TRUE(Sketch().HasTools());
    EXPECT_FALSE(QApplication::activeModalWidget());
    Move(4, 3);
    EXPECT_GT(PreviewCount(), 0);
    Send(QEvent::MouseButtonDblClick, Pixel(4, 3), Qt::LeftButton, {});
    Release(4, 3);
    EXPECT_FALSE(Sketch().HasTools());
    EXPECT_EQ(CountObjects(), 3u);
    Settle();
    EXPECT_FALSE(QApplication::activeModalWidget());

    // A double click that places the last point asks for nothing else.
    Do(CreatePoint);
    Move(8, 8);
    Press(8, 8);
    Release(8, 8);
    Send(QEvent::MouseButtonDblClick, Pixel(8, 8), Qt::LeftButton, {});
    bool asked = false;
    // A dialog would hold up the code below in its own event loop. The timer still fires there,
    // closes the dialog and so lets the test go on to its check.
    QTimer::singleShot(20, &Main(), [&] {
        if (QWidget* dialog = QApplication::activeModalWidget()) asked = dialog->close();
    });
    Release(8, 8);
    Settle();
    EXPECT_FALSE(asked);
}

TEST_F(Mouse, ADoubleClickShowsPropertiesAndSoDoesEnter) {
    const auto titleAfter = [](const std::function<void()>& open) {
        QString title;
        // Set up before open runs, because a modal dialog holds up whoever opened it until it is
        // closed.
        InDialog([&](QDialog& dialog) {
            title = dialog.windowTitle();
            dialog.reject();
        });
        open();
        Settle();
        return title;
    };
    Click(5, -10);
    EXPECT_EQ(titleAfter([] {
                  Send(QEvent::MouseButtonDblClick, Pixel(5, -10), Qt::LeftButton, {});
                  Release(5, -10);
              }),
              "Segment Properties");
    const auto pressEnter = [] { QTest::keyClick(&View(), Qt::Key_Enter, Qt::KeypadModifier); };
    EXPECT_EQ(titleAfter(pressEnter), "Segment Properties");

    // Not while it is dragged
    Press(5, -10);
    Move(6, -9);
    pressEnter();
    EXPECT_FALSE(QApplication::activeModalWidget());
    EXPECT_TRUE(Sketch().HasTools());
    Release(6, -9);
}

TEST_F(Mouse, ARightClickOnlyOpensTheMenu) {
    const auto menuAfter = [](const std::function<void()>& open) {
        QStringList items;
        // An open menu holds up the code that opened it, so the reading is put on a timer
        // beforehand. Items lose the & of their shortcut letter and what follows the tab, so that
        // plain names remain.
        QTimer::singleShot(20, &App(), [&] {
            auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
            ASSERT_TRUE(menu);
            for (const QAction* action : menu->actions())
                if (action->isEnabled() && !action->isSeparator())
                    items << action->text().remove('&').section('\t', 0, 0);
            menu->close();
        });
        open();
        return items;
    };
    const auto menuAt = [&](double x, double y) {
        return menuAfter([=] {
            Send(QEvent::MouseButtonPress, Pixel(x, y), Qt::RightButton, {});
            Send(QEvent::MouseButtonRelease, Pixel(x, y), Qt::RightButton, {});
        });
    };
    EXPECT_EQ(menuAt(5, -10), QStringList({"Delete", "Properties"}));
    EXPECT_TRUE(IsLit(a));
    EXPECT_EQ(menuAfter([] { QTest::keyClick(&View(), Qt::Key_F10, Qt::ShiftModifier); }),
              QStringList({"Delete", "Properties"}));
    Do(CreateSpline);
    Click(-5, 0);
    Click(0, 3);
    Move(5, 0);
    // While a tool runs, the right button offers to finish it and must not add a point: two
    // clicks, two points.
    EXPECT_EQ(menuAt(5, 0), QStringList("Finish spline creation"));
    QTest::keyClick(&View(), Qt::Key_Return);
    ASSERT_EQ(CountObjects(), 3u);
    EXPECT_EQ(CollectChildLabels(Object(2)).size(), 2u) << "the click set no point";
}

// The button is pressed while the solver works.
TEST_F(Mouse, StopWorksAtOnceInALongCalculation) {
    TDF_Label last;
    // Each turn ties an ellipse to its circle, and from the second on the circle to the ellipse
    // before: 400 + 399 = 799 tangencies in one chain, to keep the solver busy for a while.
    for (int i = 0; i < 400; ++i) {
        const TopoDS_Face& face = Sketch().GetSketchFace();
        const TDF_Label circle = Add(MakeCircleEdge({5.0 * i, i % 7 * 1.0}, 2, 0, 2 * pi, face), false);
        const TDF_Label ellipse =
            Add(MakeEllipseArcEdge({5.0 * i, 10 + i % 5 * 1.0}, 3, 2, 0.1 * i, 0, 2 * pi, face), false);
        Constrain(TDataXtd_TANGENT, {circle, ellipse});
        if (!last.IsNull()) Constrain(TDataXtd_TANGENT, {last, circle});
        last = ellipse;
    }
    Settle();
    // Kept to compare with IsSame, which asks for the very same underlying shape: a stopped
    // calculation must not put even an equal one in its place.
    const TopoDS_Shape before = GetLabelShape(last);
    QToolButton* stop = nullptr;
    for (QToolButton* button : Main().findChildren<QToolButton*>())
        if (button->defaultAction() && button->defaultAction()->data() == int(StopSolving)) stop = button;
    ASSERT_TRUE(stop);
    EXPECT_FALSE(stop->isEnabled());
    bool wasStopped = false;
    QTimer watch;
    // The timer can fire during the calculation because events are handled while the solver works.
    // It clicks only when there is something to stop.
    QObject::connect(&watch, &QTimer::timeout, [&] {
        if (!Sketch().IsBusy() || !stop->isEnabled()) return;
        wasStopped = true;
        QTest::mouseClick(stop, Qt::LeftButton);
    });
    watch.start(5);
    Do(CalculateCommand);
    // A fast machine may be done before the button lights up.
    EXPECT_TRUE(!wasStopped || GetLabelShape(last).IsSame(before));
    EXPECT_TRUE(boxes->said.empty()) << boxes->said.join("\n").toStdString();
}

TEST_F(Mouse, ADragThroughTheSolverLeavesCommandsAsTheyAre) {
    Constrain(TDataXtd_DISTANCE, {Part(a, 0), Part(a, 1)}, 40);
    Do(IncrementalSolving);
    Do(MoveUnderconstrained);
    Press(20, -10);
    // Thirty small steps lead to (23, -4). After each of them the solver must have finished, or
    // drawing commands would be greyed out between moves.
    for (int step = 1; step <= 30; ++step) {
        Move(20 + 0.1 * step, -10 + 0.2 * step);
        EXPECT_TRUE(App().Query(CreateSegment).enabled) << "the hand rests, and so does the solver";
        EXPECT_FALSE(App().Query(StopSolving).enabled);
    }

    // A command with the button held finds what was dragged where it is.
    const gp_Pnt2d end = At(Part(a, 1));
    EXPECT_GT(end.Y(), -9);
    // Undo during the drag ends it and takes it back whole; the release that follows must not
    // bring any of it back.
    Do(desktop::EditUndo);
    EXPECT_FALSE(Sketch().HasTools());
    EXPECT_LT(At(Part(a, 1)).Distance({20, -10}), 1e-6);
    Release(24, -4);
    EXPECT_LT(At(Part(a, 1)).Distance({20, -10}), 1e-6);
}

TEST_F(Mouse, AnotherWindowEndsADrawingAndAMessageDoesNot) {
    CSplittedChildFrame& first = Frame();
    Do(CreateSegment);
    Click(0, 0);
    Move(4, 3);
    desktop::ShowBox("A message");
    // A message box takes the focus from the main window and gives it back; these two events stand
    // for that, and the preview must survive them.
    QEvent away(QEvent::WindowDeactivate), back(QEvent::WindowActivate);
    QCoreApplication::sendEvent(&Main(), &away);
    QCoreApplication::sendEvent(&Main(), &back);
    EXPECT_GT(PreviewCount(), 0);

    Do(desktop::FileNew);
    Settle();
    ASSERT_NE(&Frame(), &first);
    // Frame() gives the new window by now, hence the reference to the first one: there the preview
    // and the tool must be gone.
    EXPECT_TRUE(first.Get2DView()->GetContext().GetTemporaries().empty());
    EXPECT_FALSE(static_cast<CDPKTestDoc*>(first.GetDocument())->HasTools());
}

TEST_F(Mouse, WhatIsHalfDrawnOutlivesASaveAndIsUndoneAlone) {
    Do(CreateSpline);
    Click(-5, 0);
    Click(0, 3);
    Move(5, 0);
    ASSERT_TRUE(Sketch().DoSave(folder.filePath("half.dpk")));
    // The tool must still know its first two points after the save, so this click makes the third.
    Click(5, 0);
    Do(FinishSpline);
    ASSERT_EQ(CountObjects(), 3u);
    EXPECT_EQ(CollectChildLabels(Object(2)).size(), 3u);

    Do(CreateSegment);
    Click(-5, -5);
    Move(0, 0);
    // The first undo drops just the unfinished segment, the second takes away the spline, which is
    // one step however many points it has.
    Do(desktop::EditUndo);
    EXPECT_FALSE(Sketch().HasTools());
    EXPECT_EQ(CountObjects(), 3u) << "the spline stays";
    Do(desktop::EditUndo);
    EXPECT_EQ(CountObjects(), 2u);
}

// The button comes up over the message, and the sketch hears nothing of it.
TEST_F(Mouse, WhatWasDraggedStaysBehindAMessage) {
    Press(20, -10);
    Move(24, -6);
    // Moves go out without a button from now on, as when the release went to another window. The
    // drag must end at its last place with the button down, not at (0, 0).
    held = {};
    Move(0, 0);
    EXPECT_FALSE(Sketch().HasTools());
    EXPECT_LT(At(Part(a, 1)).Distance({24, -6}), 1e-6);
}

TEST_F(Mouse, TheStatusBarTellsWhatIsNext) {
    const auto prompt = [](const char* text = "Ready") {
        for (const QLabel* label : Main().statusBar()->findChildren<QLabel*>())
            if (label->text() == text) return true;
        return false;
    };
    EXPECT_TRUE(prompt());
    Do(CreateCircle);
    EXPECT_FALSE(prompt());
    QTest::keyClick(&View(), Qt::Key_Escape);
    EXPECT_TRUE(prompt());
    Do(CreatePoint);
    Click(0, 0);
    EXPECT_TRUE(prompt());
    EXPECT_EQ(CountObjects(), 3u);
    Constrain(TDataXtd_DISTANCE, {Object(0), Object(1)}, 5);
    EXPECT_TRUE(prompt("Press F5 to make the constraints hold"));
    Do(IncrementalSolving);
    Do(desktop::EditUndo);
    EXPECT_TRUE(prompt()) << "the solver follows every edit";
    Do(IncrementalSolving);
    EXPECT_TRUE(prompt("Press F5 to make the constraints hold"));
    Do(CalculateCommand);
    EXPECT_TRUE(prompt());
    Constrain(TDataXtd_DISTANCE, {Object(0), Object(1)}, 5);
    Do(CalculateCommand);
    EXPECT_TRUE(prompt("Red constraints repeat or contradict others: change or delete one"));
    Do(desktop::EditUndo);
    EXPECT_TRUE(prompt("Press F5 to make the constraints hold"));
    Do(desktop::EditUndo);
    EXPECT_TRUE(prompt());
    Constrain(TDataXtd_DISTANCE, {Object(0), Object(1)}, 7);
    // The distances 5 and 7 between the same two segments cannot both hold. Their labels are taken
    // now, and both are deleted further down.
    const std::array contradiction{Object(3), Object(4)};
    Constrain(TDataXtd_DISTANCE, {Object(0), Object(2)}, 3);
    Do(CalculateCommand);
    EXPECT_TRUE(prompt("Red constraints repeat or contradict others: change or delete one"));
    for (const double x : {-20, 20}) Add(MakeVertex({x, -15}, Face()));
    Do(desktop::EditUndo);
    EXPECT_TRUE(prompt("Press F5 to make the constraints hold")) << "the marks are gone, what failed is still there";
    Do(CalculateCommand);
    Sketch().ClearSelection();
    for (const TDF_Label& distance : contradiction) Sketch().SelectLabel(distance);
    Do(DeleteSelected);
    EXPECT_TRUE(prompt("Press F5 to make the constraints hold")) << "nothing red is left";
    for (int i = 0; i < 4; ++i) Do(desktop::EditUndo);
    // Solving may have moved a, so the drag starts at its present height.
    Drag(0, At(Part(a, 0)).Y(), 5, -15);
    EXPECT_FALSE(prompt()) << "the other segment has stayed behind";
}

TEST_F(Mouse, ZoomsAndPans) {
    const ViewMapping& view = View().GetMapping();
    const double size = view.GetSize();
    Drag(0, 0, 10, 0, Qt::ControlModifier);
    EXPECT_LT(view.GetSize(), size) << "to the right enlarges";
    EXPECT_TRUE(Sketch().GetSelection().empty());

    Do(ZoomWindow);
    // The rectangle is centred on the origin, so the view must be too; it may show more than the
    // rectangle, as the window has its own proportions.
    Drag(-20, -12, 20, 12);
    EXPECT_LT(std::abs(view.GetCentre().X()) + std::abs(view.GetCentre().Y()), 0.2);
    EXPECT_TRUE(view.VisiblePart().Contains({19.5, 11.5}));

    Do(DynamicPanning);
    EXPECT_TRUE(App().Query(DynamicPanning).enabled) << "a second press ends it";
    const gp_XY before = view.GetCentre();
    Drag(0, 0, 5, 0);
    EXPECT_LT(view.GetCentre().X(), before.X() - 3);

    const double zoomed = view.GetSize();
    Do(GlobalPanning);
    Click(20, 10);
    EXPECT_DOUBLE_EQ(view.GetSize(), zoomed);
    EXPECT_LT((view.GetCentre() - gp_XY(20, 10)).Modulus(), 0.2);
}

// Their symbols lead to the centre of the arc, and all around it.
TEST_F(Mouse, AFlatArcAndItsTangentFillTheWindow) {
    // An arc of 0.01 radians at radius 1000 is about 10 long and rises by 1000 * (1 - cos 0.01) =
    // 0.05, so its far end is near (-10, 0.05). The window must not open up to a centre 1000 away.
    const TDF_Label arc = Add(MakeCircleEdge({0, 1000}, 1000, 1.5 * pi - 0.01, 1.5 * pi, Face()));
    Constrain(TDataXtd_TANGENT, {Add(MakeSegmentEdge({0, 0}, {10, 0}, Face())), arc});
    Constrain(TDataXtd_RADIUS, {arc}, 1000);
    Do(FitAll);
    EXPECT_TRUE(View().GetMapping().VisiblePart().Contains({-10, 0.05}));
    EXPECT_LT(View().GetMapping().VisiblePart().Width(), 100);
}

// Its arrow comes from a centre far away.
TEST_F(Mouse, ARadiusBesideThePartIsInSight) {
    // The arc crosses the x axis at -80 + 100 = 20. Some of the arrow must show, out to x = -30 at
    // least, but not its whole way to the centre.
    Constrain(TDataXtd_RADIUS, {Add(MakeCircleEdge({-80, 0}, 100, -0.1, 0.1, Face()))}, 100);
    Do(FitAll);
    const Bounds inSight = View().GetMapping().VisiblePart();
    EXPECT_TRUE(inSight.Contains({-30, 0}));
    EXPECT_FALSE(inSight.Contains({-80, 0}));
}

TEST_F(Mouse, ThePointerTellsWhatAPressDoes) {
    const auto shape = [] { return View().cursor().shape(); };
    Do(CreateSegment);
    Click(-5, 0);
    EXPECT_EQ(shape(), Qt::CrossCursor);
    Do(DynamicZooming);
    EXPECT_EQ(shape(), Qt::SizeVerCursor);
    Drag(0, 0, 0, 1);
    EXPECT_EQ(shape(), Qt::CrossCursor) << "the segment goes on";
    Click(5, 3);
    EXPECT_EQ(shape(), Qt::ArrowCursor);
    Press(5, 10);
    Move(6, 12);
    EXPECT_EQ(shape(), Qt::ArrowCursor) << "a drag draws nothing";
    Release(6, 12);
}

TEST_F(Mouse, EscapeAndDrawingEndAZoomOrAPan) {
    const ViewMapping& view = View().GetMapping();
    const double size = view.GetSize();
    for (const int mode : {ZoomWindow, DynamicZooming, DynamicPanning, GlobalPanning})
        for (const int end : {int(StopToolsCommand), int(CreatePoint)}) {
            Do(mode);
            ASSERT_TRUE(Do(end));
            // Counted anew each time, since the points drawn in earlier rounds stay.
            const std::size_t before = CountObjects();
            Press(-5, -5);
            Move(5, 5);
            Release(5, 5);
            EXPECT_EQ(view.GetSize(), size);
            EXPECT_LT(view.GetCentre().Modulus(), 1e-9);
            EXPECT_EQ(CountObjects() - before, end == CreatePoint ? 1u : 0u);
        }
}

TEST_F(Mouse, EscapeGivesUpARectangle) {
    Click(5, 10);
    Press(-25, -15);
    Move(25, 5);
    // The rectangle up to here holds a; after Escape neither a nor what the pointer passes later
    // may join or replace b.
    ASSERT_TRUE(Do(StopToolsCommand));
    Move(25, 15);
    Release(25, 15);
    EXPECT_EQ(Sketch().GetSelection(), std::vector{b});
}

TEST_F(Mouse, DrawsOnTheGrid) {
    Do(RectangularGridLines);
    Do(SnapToPoint);
    Do(CreateSegment);
    Click(0.3, 0.2);
    Click(7.8, 3.1);
    const TDF_Label drawn = Object(2);
    EXPECT_LT(At(Part(drawn, 0)).Distance({0, 0}) + At(Part(drawn, 1)).Distance({8, 3}), 1e-9);
    // Both places are rounded to the grid first: (4, 1.5) counts as (4, 2) and (5.2, 4.3) as (5,
    // 4), which gives a shift by (1, 2).
    Drag(4, 1.5, 5.2, 4.3);
    EXPECT_LT(At(Part(drawn, 0)).Distance({1, 2}) + At(Part(drawn, 1)).Distance({9, 5}), 1e-9)
        << "from grid point to grid point, wherever it was taken";
    Do(SnapToPoint);
}

// However far the pointer goes at once, and also past half a turn.
TEST_F(Mouse, AnArcFollowsTheSweepOfAFastMouse) {
    struct Case {
        std::vector<double> angles; // degrees, where the mouse is seen
        double sweep;
    };
    // No jump between two places is half a turn or more: 0, 60, 170, 300 are steps of 60, 110 and
    // 130 degrees. So adding up the shorter ways gives the sweep, and the last case swings back
    // through 0 to -60.
    const Case cases[] = {{{60, 170, 300}, 300}, {{170, 340}, 340}, {{-170, -300}, -300}, {{100, 200, 100, -60}, -60}};
    for (const int command : {int(CreateCircularArc), int(CreateEllipticArc)}) {
        for (const Case& each : cases) {
            const bool isCircular = command == CreateCircularArc;
            const auto at = [&](double degrees) { // on the circle
                // For the ellipse, (9, 0) sets the long axis first, so the arc starts a quarter
                // further on, at (0, 6).
                const double angle = (degrees + (isCircular ? 0 : 90)) * pi / 180;
                return gp_XY(6 * std::cos(angle), 6 * std::sin(angle));
            };
            Do(command);
            Click(0, 0);
            if (!isCircular) Click(9, 0);
            Click(at(0).X(), at(0).Y());
            for (const double degrees : each.angles) Move(at(degrees).X(), at(degrees).Y());
            Click(at(each.sweep).X(), at(each.sweep).Y());
            const EdgeCurve arc = GetEdgeCurve(GetLabelShape(Object(CountObjects() - 1)), Sketch().GetSketchFace());
            const gp_XY middle = arc.curve->Value((arc.first + arc.last) / 2).XY();
            // A positive product puts the middle of the arc on the side of half the sweep. For 300
            // the middle should lie at 150 degrees; the short way round, -60, would put it at -30,
            // just opposite.
            EXPECT_GT(middle * at(each.sweep / 2), 0) << each.sweep;
        }
    }
}

TEST_F(Mouse, AnEllipticArcKeepsItsFormWhileItsEndIsDragged) {
    Do(CreateEllipticArc);
    for (const gp_XY& place : {gp_XY(0, 0), gp_XY(9, 0), gp_XY(0, 5), gp_XY(-7, 1)}) Click(place.X(), place.Y());
    const TDF_Label arc = Object(2);
    const auto ellipse = [&] { return GetEdgeCurve(GetLabelShape(arc), Sketch().GetSketchFace()).Adaptor().Ellipse(); };
    const gp_Elips2d before = ellipse();
    const gp_Pnt2d end = At(Part(arc, 1)), to(end.X() + 1, end.Y() - 1);
    Drag(end.X(), end.Y(), to.X(), to.Y());
    EXPECT_LT(At(Part(arc, 1)).Distance(to), 1e-6);
    // The centre may shift somewhat to let the end reach its new place; direction and both radii
    // may not change.
    EXPECT_LT(ellipse().Location().Distance(before.Location()), 2);
    EXPECT_LT(std::abs(ellipse().XAxis().Direction().Angle(before.XAxis().Direction())), 1e-9);
    EXPECT_NEAR(ellipse().MajorRadius(), before.MajorRadius(), 1e-9);
    EXPECT_NEAR(ellipse().MinorRadius(), before.MinorRadius(), 1e-9);
}

// Every tool, click by click.
TEST_F(Mouse, EveryToolDrawsItsShape) {
    struct Case {
        int command;
        std::vector<gp_XY> clicks;
        const char* kind;
    };
    const Case cases[] = {
        {CreatePoint, {{1, 1}}, "Point"},
        {CreateSegment, {{0, 0}, {9, 4}}, "Segment"},
        {CreateLine, {{0, 0}, {9, 4}}, "Line"},
        {CreateCircle, {{0, 0}, {6, 0}}, "Circle"},
        {CreateCircularArc, {{0, 0}, {6, 0}, {0, 6}}, "Circular arc"},
        {CreateEllipse, {{0, 0}, {8, 0}, {0, 5}}, "Ellipse"},
        {CreateEllipticArc, {{0, 0}, {8, 0}, {0, 5}, {-6, 0}}, "Elliptic arc"},
        {CreateParabola, {{0, 0}, {-2, 0}, {4, 6}, {4, -6}}, "Parabola"},
        {CreateHyperbola, {{0, 0}, {-8, 0}, {-3, 0}, {4, 6}, {4, -6}}, "Hyperbola"},
        {CreateSpline, {{0, 0}, {4, 5}, {9, 2}}, "Spline"},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.kind);
        const std::size_t before = CountObjects();
        ASSERT_TRUE(Do(each.command));
        for (const Case& other : cases)
            EXPECT_EQ(App().Query(other.command).checked, &other == &each) << "the button of this tool looks pressed";
        for (const gp_XY& place : each.clicks) Click(place.X(), place.Y());
        // A spline takes any number of points, so it does not end by itself; the same command
        // given again finishes it.
        if (each.command == CreateSpline) Do(CreateSpline);
        EXPECT_FALSE(Sketch().HasTools());
        ASSERT_EQ(CountObjects(), before + 1);
        const TDF_Label drawn = Object(before);
        EXPECT_TRUE(Sketch().DescribeLabel(drawn).endsWith(each.kind));
        EXPECT_TRUE(View().GetContext().FindLabel(drawn));
    }
    EXPECT_TRUE(boxes->said.empty()) << boxes->said.join("\n").toStdString();
}

} // namespace
