// Menus, bars and pictures.

#include "sketch/app/commands.h"
#include "sketch/program/CDPKTestConstrDlgBar.h"
#include "sketch/program/measured_values.h"
#include "sketch/program/tests/support/ProgramTest.h"

#include <QListWidget>
#include <QMenuBar>
#include <QPushButton>
#include <QRadioButton>
#include <QToolBar>
#include <QToolButton>

namespace {

class Windows : public ProgramTest {
protected:
    // Texts are compared without ampersands, because the bar has these only while it holds the
    // focus. A name that no button bears throws instead of giving a null button.
    static QRadioButton& QuickKind(const QString& name) {
        for (QRadioButton* button : Main().GetQuickConstraints()->findChildren<QRadioButton*>())
            if (button->text().remove('&') == name) return *button;
        throw std::logic_error(name.toStdString());
    }
};

// Disabled items have none.
TEST_F(Windows, EveryLetterMeansOneItemOfItsMenu) {
    // Clicks at (0, 0), (5, 25) and (10, 0) make a spline; selecting it below enables items that
    // need a selection, so their letters are checked too.
    Do(CreateSpline);
    for (const double x : {0, 5, 10}) Click(x, x * (10 - x));
    Do(CreateSpline);
    Sketch().SelectLabel(Object(0));
    for (int i = 0; i < 10; ++i) App().GetProfile().AddRecentFile(QString::number(i));
    // Each menu gets a list of its own, so a submenu may use a letter of its parent again.
    const auto check = [](const auto& self, const QList<QAction*>& actions) -> void {
        QStringList letters;
        for (const QAction* action : actions) {
            if (QMenu* menu = action->menu()) {
                // No menu really opens here, so whatever updates the items on opening is started
                // by hand before the actions are read.
                emit menu->aboutToShow();
                self(self, menu->actions());
            }
            const QKeySequence letter = QKeySequence::mnemonic(action->text());
            // Otherwise two items without a letter would clash as equal empty strings.
            if (letter.isEmpty()) continue;
            EXPECT_FALSE(letters.contains(letter.toString())) << action->text().toStdString();
            letters << letter.toString();
        }
    };
    check(check, Main().menuBar()->actions());
}

TEST_F(Windows, ASegmentIsMeasuredByOneClick) {
    // 6 across and 8 down make a length of 10; the click at (3, 4) hits the middle.
    Add(MakeSegmentEdge({0, 8}, {6, 0}, Face()));
    Do(ShowQuickConstraints);
    Click(3, 4);
    Main().GetQuickConstraints()->Refresh();
    const std::pair<const char*, double> lengths[] = {
        {"Distance", 10}, {"Horizontal distance", 6}, {"Vertical distance", 8}};
    for (const auto& [kind, length] : lengths) {
        QuickKind(kind).click();
        Main().GetQuickConstraints()->findChild<QPushButton*>()->click();
        // The newest object is the last one, and a missing value counts as 0, which is near none
        // of the lengths.
        EXPECT_NEAR(GetLabelReal(Object(CountObjects() - 1)).value_or(0), length, 1e-9) << kind;
    }
    EXPECT_EQ(CountObjects(), 4u);
}

TEST_F(Windows, QuickConstraintsHoldTheSketchAsItIs) {
    Add(MakeVertex({1, 2}, Face()));
    Add(MakeVertex({5, 9}, Face()));
    Do(ShowQuickConstraints);
    CDPKTestConstrDlgBar& bar = *Main().GetQuickConstraints();
    auto* list = bar.findChild<QListWidget*>();
    auto* create = bar.findChild<QPushButton*>();
    Click(1, 2);
    Click(5, 9, Qt::ShiftModifier);
    bar.Refresh();
    EXPECT_EQ(list->count(), 2);
    Sketch().EditVertex(Object(0), {1, 2}, "Hole");
    EXPECT_TRUE(QTest::qWaitFor([&] { return list->item(0)->text() == "Hole: Point"; }));
    EXPECT_TRUE(QuickKind("Distance").isEnabled());
    EXPECT_FALSE(QuickKind("Radius").isEnabled());
    EXPECT_FALSE(create->isEnabled());
    QuickKind("Horizontal distance").click();
    create->setFocus();
    create->click();
    EXPECT_EQ(GetLabelReal(Object(2)), 4);
    EXPECT_TRUE(View().hasFocus()) << "the next keys are meant for the sketch";
    Do(desktop::EditUndo);
    Click(1, 2);
    Click(5, 9, Qt::ShiftModifier);
    bar.Refresh();
    // Qt delivers a double click as press, release, double-click and release. Only the first pair
    // may create something, which leaves two points and one constraint.
    QTest::mouseClick(create, Qt::LeftButton);
    QTest::mouseDClick(create, Qt::LeftButton);
    QTest::mouseRelease(create, Qt::LeftButton);
    EXPECT_EQ(CountObjects(), 3u) << "a double click means one";
    // One point alone has no horizontal distance, so the choice is lifted; with the next pair it
    // has to come back by itself.
    Click(1, 2);
    bar.Refresh();
    EXPECT_FALSE(QuickKind("Horizontal distance").isChecked() || create->isEnabled());
    Click(5, 9, Qt::ShiftModifier);
    bar.Refresh();
    EXPECT_TRUE(QuickKind("Horizontal distance").isChecked()) << "the next pair of many";

    // The other way round, the distance is negative.
    list->setCurrentRow(1);
    list->setFocus();
    bar.findChildren<QToolButton*>().front()->click();
    create->click();
    // The button has put the second point first, so the distance runs from x = 5 to x = 1.
    EXPECT_EQ(GetLabelReal(Object(3)), -4);

    // Keys in the list don't reach the sketch.
    list->setFocus();
    QTest::keyClick(list, Qt::Key_Delete);
    EXPECT_EQ(CountObjects(), 4u);
    EXPECT_TRUE(App().Query(CreateSegment).enabled) << "the tool bars go on working from there";
    QTest::keyClick(list, Qt::Key_Escape);
    EXPECT_FALSE(bar.isAncestorOf(QApplication::focusWidget()));
    EXPECT_EQ(Sketch().GetSelection().size(), 2u) << "Escape only leaves the bar";

    // The bar follows the sketch in front: the new one has nothing selected, and closing it brings
    // back the first with both points still selected.
    Do(desktop::FileNew);
    Settle();
    EXPECT_TRUE(list->isEnabled());
    EXPECT_EQ(list->count(), 0);
    Frame().close();
    Settle();
    EXPECT_EQ(list->count(), 2) << "the other sketch is in front again";
}

TEST_F(Windows, NothingIsTiedTwiceInTheSameWay) {
    // Objects 0 to 3 are the segments and 4 is the spline. Constraints come after them, so these
    // numbers hold for every row.
    for (const double x : {0, 10, 20, 30}) Add(MakeSegmentEdge({x, 0}, {x + 8, 1}, Face()));
    Do(CreateSpline);
    for (const double x : {0, 5, 10}) Click(x, x * (10 - x));
    Do(CreateSpline);
    Do(ShowQuickConstraints);
    // The rows build on each other, so their order matters: Horizontal on 0, 1 and 2 makes only
    // two, as 0 has its own already. Parallel ignores the order of its objects. Symmetry lets the
    // first two change places, but not the third. Equal distance compares the first pair with the
    // second, so {3, 2, 0, 1} is a repetition and {0, 2, 1, 3} is not.
    struct {
        const char* kind;
        std::vector<int> objects;
        std::size_t made;
    } presses[] = {{"Horizontal", {0}, 1},
                   {"Horizontal", {0, 1, 2}, 2},
                   {"Parallel", {0, 1}, 1},
                   {"Parallel", {1, 0}, 0},
                   {"Parallel", {1, 2}, 1},
                   {"Fixation", {4}, 3}, // by its points
                   {"Fixation", {4}, 0},
                   {"Symmetry", {0, 1, 2}, 1},
                   {"Symmetry", {1, 0, 2}, 0},
                   {"Symmetry", {0, 2, 1}, 1},
                   {"Equal distance", {0, 1, 2, 3}, 1},
                   {"Equal distance", {3, 2, 0, 1}, 0},
                   {"Equal distance", {0, 2, 1, 3}, 1}};
    for (const auto& [kind, objects, made] : presses) {
        Sketch().ClearSelection();
        for (const int object : objects) Sketch().SelectLabel(Object(object));
        Main().GetQuickConstraints()->Refresh();
        const std::size_t before = CountObjects();
        QuickKind(kind).click();
        Main().GetQuickConstraints()->findChild<QPushButton*>()->click();
        EXPECT_EQ(CountObjects(), before + made) << kind << ' ' << objects.front();
    }
}

TEST_F(Windows, UndoTakesAllConstraintsOfOnePressBack) {
    Do(ShowQuickConstraints);
    Do(IncrementalSolving);
    // The second round keeps the three circles of the first and adds 27 more beside them.
    for (const int circles : {3, 30}) {
        while (CountObjects() < static_cast<std::size_t>(circles))
            Add(MakeCircleEdge({3.0 * CountObjects(), 0}, 1, 0, 2 * pi, Face()), false);
        for (int i = 0; i < circles; ++i) Sketch().SelectLabel(Object(i));
        Main().GetQuickConstraints()->Refresh();
        QuickKind("Radius").click();
        Main().GetQuickConstraints()->findChild<QPushButton*>()->click();
        EXPECT_EQ(CountObjects(), 2u * circles);
        Do(desktop::EditUndo);
        // Of six objects one Undo leaves five, of sixty it leaves thirty: the large press goes
        // back as a whole.
        EXPECT_EQ(CountObjects(), circles == 3 ? 5u : 30u) << "one by one, as long as Undo goes back so far";
        while (CountObjects() > static_cast<std::size_t>(circles)) ASSERT_TRUE(Do(desktop::EditUndo));
    }
}

TEST_F(Windows, ASketchThatOpensAloneGetsAllTheRoom) {
    Frame().close();
    Settle();
    ASSERT_TRUE(Main().GetFrames().empty());
    Do(desktop::FileNew);
    EXPECT_TRUE(Frame().isMaximized());
}

TEST_F(Windows, ParallelsAreMeasuredHoweverExactTheyAre) {
    // Even a slant of 1e-9 over a height of 10 has to count as parallel and give 7.
    for (const double slant : {0.0, 1e-12, 1e-9}) {
        const std::vector<TopoDS_Shape> sides{MakeSegmentEdge({0, 0}, {slant, 10}, Face()),
                                              MakeSegmentEdge({-7, 0}, {-7, 10}, Face())};
        EXPECT_NEAR(MeasureValue(*FindConstraintType(TDataXtd_DISTANCE), sides, Sketch()), 7, 1e-6);
    }
    const auto distance = [&](const TopoDS_Shape& a, const TopoDS_Shape& b) {
        return MeasureValue(*FindConstraintType(TDataXtd_DISTANCE), {a, b}, Sketch());
    };
    const TopoDS_Shape side = MakeSegmentEdge({0, 0}, {0, 10}, Face()),
                       drawn = MakeSegmentEdge({-7, 0}, {-8, 10}, Face());
    // The middle of the drawn side is at x = -7.5.
    EXPECT_NEAR(distance(side, drawn), 7.5, 1e-9) << "drawn by hand";
    // Square to the slanted line, the middle of the upright one is 7.5 / sqrt(1.01) away, about
    // 7.46, which the tolerance of 0.1 admits.
    EXPECT_NEAR(std::abs(distance(drawn, side)), 7.5, 0.1);
    EXPECT_EQ(distance(side, MakeSegmentEdge({-7, 0}, {7, 10}, Face())), 0) << "they meet";

    const TopoDS_Shape level = MakeSegmentEdge({0, 0}, {10, -1e-8}, Face());
    EXPECT_EQ(MeasureValue(*FindConstraintType(angleOXCode), {level}, Sketch()), 0) << "and shown as 0";
}

TEST_F(Windows, CreateConstraintStaysInSightHoweverLowTheWindow) {
    Do(ShowQuickConstraints);
    for (const int height : {400, 1500}) {
        Main().resize(1000, height);
        Settle();
        const auto* button = Main().GetQuickConstraints()->findChild<QPushButton*>();
        // The visible region leaves out what parents clip, so it equals the whole rectangle only
        // if no edge of the button is cut off.
        EXPECT_EQ(button->visibleRegion().boundingRect(), button->rect()) << height;
    }
}

TEST_F(Windows, MenuKeysBelongToTheBarOnlyWithTheFocusThere) {
    Do(ShowQuickConstraints);
    auto* radio = Main().GetQuickConstraints()->findChild<QRadioButton*>();
    // An ampersand makes Alt and the letter after it a shortcut of the button, which would compete
    // with the menu of that letter while the sketch has the focus.
    EXPECT_EQ(radio->text(), "Fixation");
    Main().GetQuickConstraints()->findChild<QListWidget*>()->setFocus();
    EXPECT_EQ(radio->text(), "&Fixation");
    View().setFocus();
    EXPECT_EQ(radio->text(), "Fixation");
}

TEST_F(Windows, PicturesAreWrittenInEveryFormat) {
    FillGallery();
    const QImage shown = View().grab().toImage().convertToFormat(QImage::Format_RGB32);
    for (const char* name : {"sketch.bmp", "sketch.gif"}) {
        boxes->files = {folder.filePath(name)};
        Do(SavePicture);
        const QImage read = QImage(boxes->files.back()).convertToFormat(QImage::Format_RGB32);
        ASSERT_EQ(read.size(), shown.size()) << name;
        // A GIF has 256 colours.
        int differing = 0;
        for (int y = 0; y < read.height(); ++y)
            for (int x = 0; x < read.width(); ++x)
                if (std::abs(qGreen(read.pixel(x, y)) - qGreen(shown.pixel(x, y))) > 40) ++differing;
        // Fewer than one pixel in a thousand may be off by more than 40 in green: of 800 x 600, at
        // most 479.
        EXPECT_LT(differing, read.width() * read.height() / 1000) << name;
    }
    boxes->files = {folder.filePath("sketch.xwd")};
    Do(SavePicture);
    QFile dump(boxes->files.back());
    ASSERT_TRUE(dump.open(QIODevice::ReadOnly));
    // Four bytes for each pixel, so 800 x 600 would give 1920107. 4LL comes first to make the
    // whole product 64 bits wide.
    EXPECT_EQ(dump.size(), 107 + 4LL * shown.width() * shown.height());
}

TEST_F(Windows, ToolBarsDontFlickerWithADialog) {
    Sketch().SelectLabel(Add(MakeVertex({0, 0}, Face())));
    const auto enabled = [] {
        QStringList texts;
        for (const QToolBar* bar : Main().findChildren<QToolBar*>())
            for (const QAction* action : bar->actions())
                if (action->isEnabled()) texts << action->text();
        return texts;
    };
    EXPECT_TRUE(QTest::qWaitFor([&] { return enabled().contains("Delete"); }));
    const QStringList before = enabled();
    // This has to come before ShowProperties, whose dialog the lambda examines and then closes.
    InDialog([&](QDialog& dialog) {
        QTest::keyClick(&dialog, Qt::Key_Tab);
        // The tool bars follow changes with a delay, so comparing at once would prove nothing.
        QTest::qWait(100);
        EXPECT_EQ(enabled(), before);
        dialog.reject();
    });
    Do(ShowProperties);
    Do(DeleteSelected);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !enabled().contains("Delete"); }));
}

TEST_F(Windows, BarsStandWhereTheyWereYesterday) {
    // The first round leaves the constraints bar on and the 2D tool bar off, the second the
    // reverse. A bar that merely started in its default state would fail one of them.
    for (const bool isShown : {true, false}) {
        Do(ShowQuickConstraints);
        Do(Show2DToolBar);
        Settle();
        Main().close();
        App().Start();
        EXPECT_EQ(App().Query(ShowQuickConstraints).checked, isShown);
        EXPECT_EQ(App().Query(Show2DToolBar).checked, !isShown);
    }
}

TEST_F(Windows, BarsShowAndHide) {
    for (const int bar : {int(Show2DToolBar), int(desktop::ViewToolBar), int(desktop::ViewStatusBar)}) {
        EXPECT_TRUE(App().Query(bar).checked);
        Do(bar);
        EXPECT_FALSE(App().Query(bar).checked);
        Do(bar);
        EXPECT_TRUE(App().Query(bar).checked);
    }
}

} // namespace
