// The outline: its lines, their selection and its keys.

#include "sketch/app/commands.h"
#include "sketch/program/icons.h"
#include "sketch/program/tests/support/ProgramTest.h"

#include <QDialog>
#include <QScrollBar>
#include <QToolTip>

namespace {

// Drives the outline with simulated clicks and keys and checks what the sketch then has selected,
// and clicks in the view to check what the outline then shows. The sketch's selection is the state
// both sides share, so most tests change it on one side and read it on the other. Objects are
// added first, then their lines are looked up by label, because line numbers shift as branches
// open and close. Where scrolling, painting or tips lag behind a change, a test settles or waits
// before it looks.
class OutlineTest : public ProgramTest {
protected:
    // The height comes from the line's rectangle, while x is half its width counted from the
    // viewport's left edge. The line must be showing: LineOf gives -1 for one inside a closed
    // branch.
    static void ClickLine(int line, Qt::KeyboardModifiers modifiers = {}) {
        const QRect place = Outline().GetLineRect(line);
        QTest::mouseClick(Outline().viewport(), Qt::LeftButton, modifiers,
                          QPoint(place.width() / 2, place.center().y()));
    }
};

TEST_F(OutlineTest, TheOutlineAndTheViewSelectTogether) {
    const TDF_Label segment = Add(MakeSegmentEdge({0, 0}, {10, 0}, Face()));
    const TDF_Label point = Add(MakeVertex({0, 10}, Face()));
    EXPECT_EQ(Outline().GetText(LineOf(segment)), "Shape1: Segment (0.000000, 0.000000), (10.000000, 0.000000)");
    ClickLine(LineOf(segment));
    EXPECT_TRUE(IsLit(segment));
    EXPECT_EQ(Sketch().GetSelection().size(), 1u);
    // Control adds to the selection, so the segment has to stay lit beside the point.
    ClickLine(LineOf(point), Qt::ControlModifier);
    EXPECT_TRUE(IsLit(segment) && IsLit(point));

    // Its line is below a closed branch.
    const TDF_Label end = Part(segment, 1);
    // (10, 0) is the segment's second end, so the click takes that part and not the whole segment.
    Click(10, 0);
    EXPECT_TRUE(IsLit(end));
    EXPECT_EQ(LineOf(end), -1);
    // A click in the box opens the branch. The end was selected while it had no line, and its new
    // line has to show that at once.
    QTest::mouseClick(Outline().viewport(), Qt::LeftButton, {}, Outline().GetBoxRect(LineOf(segment)).center());
    ASSERT_GE(LineOf(end), 0);
    EXPECT_TRUE(Sketch().IsLabelSelected(end));
    const QImage picture = Outline().viewport()->grab().toImage();
    const QRect line = Outline().GetLineRect(LineOf(end));
    // Pixel 8 lies near the left edge, so the highlight has to reach that far and not just lie
    // behind the text.
    EXPECT_EQ(picture.pixelColor(8, line.center().y()), Outline().palette().highlight().color());
}

TEST_F(OutlineTest, TheOutlineShowsWhatIsSelectedInTheView) {
    std::vector<TDF_Label> points;
    // Rows of 20 points, 0.5 apart, with 2 between rows. Number 98 has 98 % 20 = 18 and 98 / 20 =
    // 4, which puts it at (9, 8), where the click goes.
    for (int i = 0; i < 100; ++i) points.push_back(Add(MakeVertex({0.5 * (i % 20), 2.0 * (i / 20)}, Face())));
    Settle();
    Click(9, 8);
    ASSERT_TRUE(Sketch().IsLabelSelected(points[98]));
    Settle();
    EXPECT_TRUE(Outline().viewport()->rect().contains(Outline().GetLineRect(LineOf(points[98]))));
    // Up starts from the line selected through the view, so 98 leads to 97 although the outline
    // itself was never clicked.
    QTest::keyClick(&Outline(), Qt::Key_Up);
    EXPECT_TRUE(Sketch().IsLabelSelected(points[97])) << "the keys go on from there";
}

TEST_F(OutlineTest, KeysWalkTheOutline) {
    const TDF_Label segment = Add(MakeSegmentEdge({0, 0}, {10, 0}, Face()));
    ClickLine(LineOf(segment));
    Outline().setFocus();
    // The first Right only opens the branch, the second goes down to the first part. Left then
    // goes back up to the segment without closing it, which is why Minus still has something to
    // close.
    QTest::keyClick(&Outline(), Qt::Key_Right);
    EXPECT_EQ(LineOf(Part(segment, 0)), LineOf(segment) + 1);
    QTest::keyClick(&Outline(), Qt::Key_Right);
    EXPECT_TRUE(Sketch().IsLabelSelected(Part(segment, 0)));
    QTest::keyClick(&Outline(), Qt::Key_Left);
    EXPECT_TRUE(Sketch().IsLabelSelected(segment));
    QTest::keyClick(&Outline(), Qt::Key_Minus, Qt::KeypadModifier);
    EXPECT_EQ(LineOf(Part(segment, 0)), -1);
    QTest::keyClick(&Outline(), Qt::Key_Plus, Qt::KeypadModifier);
    EXPECT_GE(LineOf(Part(segment, 0)), 0);
    QTest::keyClick(&Outline(), Qt::Key_Delete);
    EXPECT_EQ(CountObjects(), 0u);
    // Two lines remain when the sketch has no objects, so an empty outline isn't one with no
    // lines.
    EXPECT_EQ(Outline().GetLines().size(), 2u);
    QTest::keyClick(&Outline(), Qt::Key_Z, Qt::ControlModifier);
    EXPECT_GE(LineOf(segment), 0);
    EXPECT_GE(LineOf(Part(segment, 0)), 0) << "what was open is open again";
    ClickLine(LineOf(segment));
    QString opened;
    // Set up before Return is sent, so that the dialog is answered while it is open and its title
    // is known when the key has been dealt with.
    InDialog([&](QDialog& dialog) {
        opened = dialog.windowTitle();
        dialog.reject();
    });
    QTest::keyClick(&Outline(), Qt::Key_Return);
    EXPECT_EQ(opened, "Segment Properties");
}

TEST_F(OutlineTest, KeysSelectLinesThatLieApart) {
    std::vector<TDF_Label> points;
    for (int i = 0; i < 5; ++i) points.push_back(Add(MakeVertex({3.0 * i, 0}, Face())));
    ClickLine(LineOf(points[0]));
    Outline().setFocus();
    // With Control, Down moves on without selecting and Space switches the line it has reached.
    // From 0, two steps lead to 2, which is added, and two more to 4, which is added too.
    for (const int key : {Qt::Key_Down, Qt::Key_Down, Qt::Key_Space, Qt::Key_Down, Qt::Key_Down, Qt::Key_Space})
        QTest::keyClick(&Outline(), Qt::Key(key), Qt::ControlModifier);
    EXPECT_EQ(Sketch().GetSelection(), std::vector({points[0], points[2], points[4]}));
    QTest::keyClick(&Outline(), Qt::Key_Space, Qt::ControlModifier);
    EXPECT_EQ(Sketch().GetSelection(), std::vector({points[0], points[2]}));
    QTest::keyClick(&Outline(), Qt::Key_Space);
    EXPECT_EQ(Sketch().GetSelection(), std::vector({points[4]}));
}

TEST_F(OutlineTest, LettersFindALine) {
    const std::vector<TDF_Label> points{Add(MakeVertex({0, 0}, Face())), Add(MakeVertex({5, 0}, Face())),
                                        Add(MakeVertex({9, 0}, Face()))};
    // The place stays as it was and only the name changes. Point 0 keeps its own name, by which
    // "shape1" finds it.
    Sketch().EditVertex(points[1], {5, 0}, "Upper hole");
    Sketch().EditVertex(points[2], {9, 0}, "Upper edge");
    Outline().setFocus();
    // Case doesn't matter. Both new names begin with "Upper ", so only the seventh character tells
    // them apart, and the space before it must count as typed text and not select a line.
    for (const auto& [typed, found] : {std::pair("u", points[1]), std::pair("uu", points[1]),
                                       std::pair("upper e", points[2]), std::pair("shape1", points[0])}) {
        QTest::keyClicks(&Outline(), typed);
        EXPECT_EQ(Sketch().GetSelection(), std::vector({found})) << typed;
        // Letters typed within the interval belong to one search. Without this pause the next text
        // would be added to the last one.
        QTest::qWait(QApplication::keyboardInputInterval() + 50);
    }
}

TEST_F(OutlineTest, KeysOfTheOutlineMeanWhatIsSelectedInTheSketch) {
    const TDF_Label a = Add(MakeSegmentEdge({0, 0}, {10, 0}, Face())),
                    b = Add(MakeSegmentEdge({0, 9}, {10, 9}, Face()));
    ClickLine(LineOf(a));
    Click(5, 9);
    Outline().setFocus();
    // Segment a was clicked in the outline, but b was selected later in the view. Right has to
    // open b and leave a closed.
    QTest::keyClick(&Outline(), Qt::Key_Right);
    EXPECT_GE(LineOf(Part(b, 0)), 0);
    EXPECT_EQ(LineOf(Part(a, 0)), -1);
    // Shift adds a to b, and with two lines selected there is no single one to open.
    Click(5, 0, Qt::ShiftModifier);
    Outline().setFocus();
    EXPECT_FALSE(App().Query(ExpandOrGoDown).enabled) << "which of both?";
}

TEST_F(OutlineTest, TheOutlineScrollsAsFarAsItsLinesGo) {
    std::vector<TDF_Label> ellipses;
    // The long axis grows from 5 to 64, and sixty lines are more than the window holds, so both
    // scroll bars get a range.
    for (int i = 0; i < 60; ++i)
        ellipses.push_back(Add(MakeEllipseArcEdge({0, 0}, 5 + i, 3, 0, 0, 2 * pi, Face()), false));
    // Makes a condition that qWaitFor can ask again and again, as the ranges may follow the lines
    // with a delay. Both bars have to agree with it.
    const auto scrolls = [](bool on) {
        return [on] {
            return (Outline().horizontalScrollBar()->maximum() > 0) == on &&
                   (Outline().verticalScrollBar()->maximum() > 0) == on;
        };
    };
    EXPECT_TRUE(QTest::qWaitFor(scrolls(true)));

    Outline().verticalScrollBar()->setValue(200);
    // The new line and the smaller window come without a pause between them, so the outline meets
    // both changes together and must still keep its place.
    Add(MakeVertex({0, 0}, Face()));
    Main().resize(Main().width(), Main().height() - 20);
    Settle();
    EXPECT_EQ(Outline().verticalScrollBar()->value(), 200) << "also where the window changes with the sketch";

    for (const TDF_Label& ellipse : ellipses) Sketch().SelectLabel(ellipse);
    Do(DeleteSelected);
    EXPECT_TRUE(QTest::qWaitFor(scrolls(false)));
}

// What its widest line needs is told a moment after it was painted.
TEST_F(OutlineTest, ASketchClosesWhileTheOutlineIsPainted) {
    Add(MakeVertex({0, 0}, Face()));
    // A QPointer becomes null when its object is destroyed, so it can be asked after the close,
    // when a plain pointer would dangle.
    const QPointer<OutlineList> outline = &Outline();
    outline->NoteChange();
    // repaint() paints at once, before any event is handled, so whatever the painting leaves for
    // later is still waiting when the document closes.
    outline->viewport()->repaint();
    outline->NoteChange();
    App().CloseAllDocuments();
    Settle();
    EXPECT_FALSE(outline);
}

TEST_F(OutlineTest, TheOutlineMarksWhatIsInConflict) {
    const TDF_Label a = Add(MakeVertex({0, 0}, Face())), b = Add(MakeVertex({3, 0}, Face()));
    // The points are 3 apart, so the first distance holds and the second, 5, contradicts it. That
    // only shows once the sketch has been calculated.
    const TDF_Label holds = Constrain(TDataXtd_DISTANCE, {a, b}, 3), other = Constrain(TDataXtd_DISTANCE, {a, b}, 5);
    const auto kind = [](const TDF_Label& constraint) { return DescribeLine(Sketch(), constraint).kind; };
    EXPECT_EQ(kind(other), OutlineKind::Constraint);
    Do(CalculateCommand);
    EXPECT_EQ(kind(other), OutlineKind::FaultyConstraint);
    // The event is sent directly, so no hovering time is needed. The text is read before hiding,
    // since QToolTip::text() tells only of a tip that is showing.
    const auto askWhy = [](QWidget& widget, const QPoint& place) {
        QHelpEvent event(QEvent::ToolTip, place, widget.mapToGlobal(place));
        QCoreApplication::sendEvent(&widget, &event);
        const QString answer = QToolTip::text();
        QToolTip::hideText();
        return answer;
    };
    const QString reason = "Shape1: Point\nShape2: Point\nSurplus, or in conflict with others";
    EXPECT_EQ(askWhy(*Outline().viewport(), Outline().GetLineRect(LineOf(other)).center()), reason);
    Move(1.5, 1.35); // both dimension lines
    // Two dimension lines meet here, so other text may come before the reason and only the end is
    // compared.
    EXPECT_TRUE(askWhy(View(), Pixel(1.5, 1.35).toPoint()).endsWith('\n' + reason));
    Sketch().SelectLabel(other);
    Do(DeleteSelected);
    Do(CalculateCommand);
    EXPECT_EQ(kind(holds), OutlineKind::Constraint);
}

TEST_F(OutlineTest, TipsTellLengthsAndDegrees) {
    const TDF_Label a = Add(MakeSegmentEdge({0, 0}, {3, 4}, Face())), b = Add(MakeSegmentEdge({0, 0}, {5, 0}, Face()));
    Sketch().SelectLabel(a);
    Sketch().AddSelectionToRigidSet({});
    // The sides 3 and 4 give the length 5. mid(1) drops the heading, which differs between the
    // segment and the set's member.
    for (const TDF_Label& shown : {a, Part(Object(2), 0)})
        EXPECT_EQ(DescribeWhole(Sketch(), shown).mid(1), QStringList("Length: 5")) << "also as a member of a set";
    // pi / 6 is 30°, while the segments are drawn about 53° apart, so the tip gives the
    // constraint's value and not a measured one.
    const TDF_Label angle = Constrain(TDataXtd_ANGLE, {a, b}, pi / 6);
    EXPECT_EQ(DescribeWhole(Sketch(), angle).mid(1), QStringList({"30°", "Shape1: Segment", "Shape2: Segment"}));
}

// Its accent would be lost on the colour of the selection.
TEST_F(OutlineTest, IconsOfSelectedLinesAreComplete) {
    const QImage icon = KindIcon(OutlineKind::Segment).pixmap(QSize(18, 18), QIcon::Selected).toImage();
    const QColor dot = icon.pixelColor(4, 14), line = icon.pixelColor(8, 9);
    EXPECT_EQ(dot.alpha(), 255) << "the dot at its end";
    // Three steps of lightness are needed: the dot stands out from the highlight by more than 30,
    // and the line from the dot by as much again.
    EXPECT_GT(dot.lightness(), App().palette().color(QPalette::Highlight).lightness() + 30);
    EXPECT_GT(line.lightness(), dot.lightness() + 30);
}

} // namespace
