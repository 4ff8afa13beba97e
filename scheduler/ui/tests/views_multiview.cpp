// Tables, charts and the resource diagram, by real events and by pixels at places that follow from the model.

#include "scheduler/ui/dialogs/valueRows.h"
#include "scheduler/ui/tests/support/DialogUser.h"
#include "scheduler/ui/views/PaneGrid.h"
#include "scheduler/ui/views/QXUIChartsView.h"
#include "scheduler/ui/views/QXUIInPlaceEdit.h"
#include "scheduler/ui/views/QXUIMultiViewFrm.h"
#include "scheduler/ui/views/QXUIQDiagramView.h"
#include "scheduler/ui/views/QXUITableView.h"
#include "scheduler/ui/views/cellValue.h"

#include <QContextMenuEvent>
#include <QHeaderView>
#include <QMenu>
#include <QMouseEvent>
#include <QPainter>
#include <QPrinter>
#include <QSplitter>

namespace {

const QColor barBody(128, 128, 255), barBand(0, 0, 255), background(255, 255, 255);

class Multiview : public Program {
protected:
    void SetUp() override {
        Program::SetUp();
        session = &newProject();
        project = session->getProject();
        frame = static_cast<QXUIMultiViewFrm*>(session->GetFrames().front());
        frame->showMaximized();
        settle();
    }
    void TearDown() override {
        boxes->answers.assign(4, desktop::BoxAnswer::No);
        Program::TearDown();
    }

    IQXJob& addTimed(const char* name, TIInt start, TIInt finish, TIInt duration) {
        IQXJob& job = addJob(*session, name, 0);
        for (const auto& [slot, value] : {std::pair(2, duration), {0, start}, {1, finish}})
            job.getSlots().getAt(slot)->setValue(TIValue(value));
        return job;
    }
    // 23 a day, seven days a week.
    bool countHours() {
        QXUICalendar calendar;
        calendar.workingDays.fill(true);
        calendar.workingHours = {{0, 23 * 60}};
        calendar.touch();
        return calendar.OnSaveDocument(file("always.cld")) &&
               session->setCalendarUsage({true, file("always.cld"), plainDate({2026, 1, 5}), tuHour, 5});
    }
    template <class View>
    View& pane(PaneKind kind) {
        for (desktop::View* view : frame->GetViews())
            if (auto* found = dynamic_cast<View*>(view); found && found->getPaneKind() == kind) return *found;
        throw std::runtime_error("no such pane");
    }
    QXUITableView& table(PaneKind kind = JobsRow) { return pane<QXUITableView>(kind); }
    QXUIChartsView& chart(PaneKind kind = JobsRow) { return pane<QXUIChartsView>(kind); }
    int rowOf(const IQXObject& object, PaneKind kind = JobsRow) {
        frame->bringUpToDate();
        const RowList& rows = frame->getRows(kind);
        for (int row = 0; row < rows.getCount(); ++row)
            if (rows.getObject(row) == &object) return row;
        return -1;
    }
    // The middle of that time's cell, at a share of the row's height.
    QPoint at(int row, double time, double height = 0.5, PaneKind kind = JobsRow) {
        const RowList& rows = frame->getRows(kind);
        return {int((time - double(frame->getAxis().position) + 0.5) * frame->getAxis().cellWidth),
                chart(kind).getBody().top() + int((row - rows.getTop() + height) * frame->getRowHeight())};
    }
    static QColor pixel(QWidget& widget, const QPoint& place) { return widget.grab().toImage().pixelColor(place); }
    static void move(QWidget& widget, const QPoint& to, Qt::MouseButtons buttons = Qt::NoButton) {
        QMouseEvent event(QEvent::MouseMove, to, widget.mapToGlobal(to), Qt::NoButton, buttons, Qt::NoModifier);
        QApplication::sendEvent(&widget, &event);
    }
    void drag(QWidget& widget, const QPoint& from, const QPoint& to, bool drop = true) {
        move(widget, from);
        QTest::mousePress(&widget, Qt::LeftButton, {}, from);
        move(widget, (from + to) / 2, Qt::LeftButton);
        move(widget, to, Qt::LeftButton);
        if (drop) QTest::mouseRelease(&widget, Qt::LeftButton, {}, to);
    }
    static std::string text(const IQXJob& job, int slot) {
        return job.getSlots().getAt(slot)->getValue().asString().str();
    }
    // The entries of the menu that a right click there opens
    static QStringList menuAt(QWidget& widget, const QPoint& place) {
        QStringList entries;
        QTimer::singleShot(0, [&] {
            auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
            if (!menu) return;
            for (const QAction* action : menu->actions())
                if (action->isEnabled()) entries << action->text();
            menu->close();
        });
        QTest::mouseClick(&widget, Qt::RightButton, {}, place);
        QContextMenuEvent event(QContextMenuEvent::Mouse, place, widget.mapToGlobal(place));
        QApplication::sendEvent(&widget, &event);
        return entries;
    }
    QLineEdit* editor() {
        for (auto* found : table().findChildren<QLineEdit*>())
            if (found->isVisible()) return found;
        return nullptr;
    }

    QXUISession* session = nullptr;
    IQXProject* project = nullptr;
    QXUIMultiViewFrm* frame = nullptr;
};

} // namespace

TEST_F(Multiview, BarsStandWhereTheTimesSay) {
    IQXJob& exact = addTimed("Exact", iint(4), iint(7), iint(3));
    IQXJob& open = addTimed("Open", iint(5, 9), iint(12, 16), iint(7));
    IQXJob& mark = addTimed("Milestone", iint(6), iint(6), iint(0));
    settle();
    const int first = rowOf(exact), second = rowOf(open), third = rowOf(mark);

    const QImage image = chart().grab().toImage();
    const auto colour = [&](int row, double time, double height = 0.5) {
        return image.pixelColor(at(row, time, height));
    };
    EXPECT_EQ(colour(first, 3), background);
    EXPECT_EQ(colour(first, 4), barBody);
    EXPECT_EQ(colour(first, 6), barBody);
    EXPECT_EQ(colour(first, 7), background);

    // Possible starts lie above, possible finishes below.
    EXPECT_EQ(colour(second, 4), background);
    EXPECT_EQ(colour(second, 5, 0.3), barBand);
    EXPECT_EQ(colour(second, 8, 0.3), barBand);
    EXPECT_EQ(colour(second, 9, 0.3), barBody);
    EXPECT_EQ(colour(second, 11, 0.8), barBody);
    EXPECT_EQ(colour(second, 12, 0.8), barBand);
    EXPECT_EQ(colour(second, 15, 0.8), barBand);
    EXPECT_EQ(colour(second, 16, 0.8), background);

    const int cell = frame->getAxis().cellWidth;
    EXPECT_EQ(image.pixelColor(at(third, 6) - QPoint(cell / 2, 0)), barBand);
    EXPECT_EQ(colour(third, 6), background) << "a milestone is three pixels wide";
}

TEST_F(Multiview, RowsOfTableAndChartAreOneLine) {
    for (int i = 0; i < 40; ++i) addTimed("Job", iint(i), iint(i + 2), iint(2));
    project->getMainJob().getSlots().getAt(finishSlot)->setValue(TIValue(iint(0)));
    settle();
    frame->setTimePosition(200); // beside all bars
    for (const int scrolled : {0, 17, 100}) {
        frame->setTopRow(JobsRow, scrolled);
        const int row = frame->getRows(JobsRow).getTop() + 2;
        frame->selectRow(JobsRow, row);
        table().setFocus();
        const QImage left = table().grab().toImage(), right = chart().grab().toImage();
        const QColor selected = table().palette().color(QPalette::Highlight);
        int leftTop = 0, rightTop = 0;
        while (leftTop < left.height() && left.pixelColor(left.width() - 30, leftTop) != selected) ++leftTop;
        const int emptyX = right.width() / 2;
        const auto isFilled = [&](int y) { // and no line of the grid
            const QColor colour = right.pixelColor(emptyX, y);
            return colour != background && right.pixelColor(emptyX, y + 3) == colour;
        };
        rightTop = chart().getBody().top();
        while (rightTop + 3 < right.height() && !isFilled(rightTop)) ++rightTop;
        ASSERT_LT(leftTop, left.height());
        EXPECT_EQ(table().mapTo(frame, QPoint(0, leftTop)).y(), chart().mapTo(frame, QPoint(0, rightTop)).y());
        EXPECT_EQ(table().getBody().bottom(), chart().getBody().bottom());
    }
}

TEST_F(Multiview, OpenRowsAndSelectionOutliveHiddenPanesAndChanges) {
    IQXResource& lathe = project->createResource(nullptr);
    IQXJob& cut = addTimed("Cut", iint(0), iint(3), iint(3));
    IQXJob& drill = addTimed("Drill", iint(3), iint(5), iint(2));
    IQXJob& paint = addTimed("Paint", iint(5), iint(6), iint(1));
    cut.attachResource(lathe, true, nullptr, nullptr);
    settle();

    const QRect cell = table().getCellRect(rowOf(cut), 0);
    QTest::mouseClick(&table(), Qt::LeftButton, {}, {cell.left() + 6, cell.center().y()});
    const int withUsage = frame->getRows(JobsRow).getCount();
    EXPECT_EQ(withUsage, 5) << "main job, three jobs, one usage";
    EXPECT_EQ(pixel(chart(), at(rowOf(cut) + 1, 1)), QColor(0, 0, 255)) << "the chart shows when the lathe is used";

    frame->selectRow(JobsRow, rowOf(drill));
    for (const int command : {cmdJobsTable, cmdJobsTable, cmdGanttChart, cmdGanttChart}) {
        ASSERT_TRUE(app().Execute(command));
        settle();
        EXPECT_EQ(frame->getRows(JobsRow).getCount(), withUsage);
    }
    addTimed("Later", iint(9), iint(10), iint(1));
    cut.attachResource(project->createResource(nullptr), true, nullptr, nullptr);
    settle();
    EXPECT_EQ(frame->getRows(JobsRow).getCount(), withUsage + 2);
    EXPECT_EQ(rowOf(drill), frame->getRows(JobsRow).getSelected());

    table().setFocus();
    ASSERT_TRUE(app().Execute(cmdDelete));
    settle();
    EXPECT_EQ(rowOf(paint), frame->getRows(JobsRow).getSelected());
}

TEST_F(Multiview, CellsAreEditedInPlace) {
    IQXJob& first = addTimed("First", iint(0, 9), iint(0, 20), iint(3));
    IQXJob& last = addTimed("Last", iint(0, 9), iint(0, 20), iint(3));
    settle();
    table().setFocus();
    frame->selectRow(JobsRow, rowOf(last));
    QTest::keyClick(&table(), Qt::Key_F2);
    ASSERT_NE(editor(), nullptr);
    session->SetModified(false);
    EXPECT_FALSE(app().Query(cmdSaveProject).enabled);
    QTest::keyClicks(editor(), "Renamed");
    EXPECT_TRUE(app().Query(cmdSaveProject).enabled);
    QTest::keyClick(editor(), Qt::Key_Tab);
    EXPECT_EQ(last.getName(), "Renamed");

    ASSERT_NE(editor(), nullptr) << "Tab goes on with the start";
    QTest::keyClicks(editor(), "2 - 5");
    QTest::keyClick(editor(), Qt::Key_Tab);
    EXPECT_EQ(last.getSlots().getAt(startSlot)->getValue().asIInt().hi, 5);

    // A bad text keeps the editor and is reported once, whatever takes the focus.
    QTest::keyClicks(editor(), "7 - 3");
    boxes->said.clear();
    QTest::keyClick(editor(), Qt::Key_Return);
    settle();
    ASSERT_NE(editor(), nullptr);
    EXPECT_EQ(editor()->selectedText(), "7 - 3") << "whoever types on replaces it";
    EXPECT_EQ(boxes->said, QStringList(desktop::GetText(txReversedBounds)));
    // It stays at its own cell when another row is selected and the window changes.
    QTest::mouseClick(&chart(), Qt::LeftButton, {}, at(rowOf(first), 1));
    EXPECT_EQ(frame->getRows(JobsRow).getSelected(), rowOf(first));
    frame->getGrid().layoutRow(JobsRow);
    ASSERT_NE(editor(), nullptr);
    EXPECT_TRUE(table().getCellRect(rowOf(last), 2).contains(editor()->geometry().center()));
    QTest::keyClick(editor(), Qt::Key_Escape);
    settle();
    EXPECT_EQ(editor(), nullptr);
    EXPECT_EQ(last.getSlots().getAt(finishSlot)->getValue().asIInt().hi, 20);

    // Over the end of the last row to the first
    table().edit(rowOf(last), 3);
    QTest::keyClick(editor(), Qt::Key_Tab);
    EXPECT_EQ(editor()->text(), toQString(project->getMainJob().getName()));
    QTest::keyClick(editor(), Qt::Key_Backtab);
    EXPECT_EQ(editor()->text(), "3");

    // A command takes what is typed with it.
    table().edit(rowOf(first), 0);
    QTest::keyClicks(editor(), "Now");
    withDialog([&] { QTest::keyClick(editor(), Qt::Key_Return, Qt::AltModifier); },
               [](QDialog& dialog) { EXPECT_EQ(shownIn(dialog).front(), "Now"); });

    // A long name is kept whole, and an editor doesn't outlive its object.
    first.setName(toDstring(QString(400, 'x')));
    table().edit(rowOf(first), 0);
    EXPECT_EQ(editor()->text().size(), 400);
    EXPECT_LT(table().getCellRect(rowOf(first), 1).left(), table().width()) << "and leaves values in sight";
    project->destroyJob(first);
    settle();
    EXPECT_EQ(editor(), nullptr);
}

TEST_F(Multiview, AClickOnTheSelectedRowEditsUnlessSomethingElseFollows) {
    IQXJob& job = addTimed("Job", iint(1), iint(4), iint(3));
    settle();
    const int interval = QApplication::doubleClickInterval();
    QApplication::setDoubleClickInterval(1);
    const auto clickAnd = [&](const std::function<void()>& goOn, int patience = 20) {
        frame->selectRow(JobsRow, rowOf(job));
        QTest::mouseClick(&table(), Qt::LeftButton, {}, table().getCellRect(rowOf(job), 0).center());
        goOn();
        const bool edits = QTest::qWaitFor([&] { return editor() != nullptr; }, patience);
        if (edits) QTest::keyClick(editor(), Qt::Key_Escape);
        return edits;
    };
    tree().setFocus();
    EXPECT_FALSE(clickAnd([] {})) << "it leads to the table";
    EXPECT_TRUE(clickAnd([] {}, 10'000));
    EXPECT_FALSE(clickAnd([&] { QTest::keyClick(&table(), Qt::Key_Up); }));
    EXPECT_FALSE(clickAnd([&] {
        withDialog([&] { QTest::keyClick(&table(), Qt::Key_Return, Qt::AltModifier); },
                   [](QDialog&) { QTest::qWait(20); });
    })) << "below the dialog";
    QApplication::setDoubleClickInterval(interval);
}

TEST_F(Multiview, ADoubleClickLeadsToTheValueThatItMeans) {
    IQXJob& job = addTimed("Saw", iint(0, 9), iint(0, 99), iint(8));
    settle();
    const QPoint duration = table().getCellRect(rowOf(job), 3).center();
    withDialog([&] { QTest::mouseDClick(&table(), Qt::LeftButton, {}, duration); }, [](QDialog&) { press("12\r"); });
    EXPECT_EQ(text(job, durationSlot), "12");

    // A date for its finish is the one on which it is due, unless it stands fast.
    const QPoint finish = table().getCellRect(rowOf(job), 2).center();
    for (const TIInt wanted : {TIInt{0, 50}, {50, 50}}) {
        withDialog([&] { QTest::mouseDClick(&table(), Qt::LeftButton, {}, finish); }, [](QDialog&) { press("50\r"); });
        const TIInt found = job.getSlots().getAt(finishSlot)->getValue().asIInt();
        EXPECT_TRUE(found.lo == wanted.lo && found.hi == wanted.hi) << found.lo << ' ' << found.hi;
        job.getSlots().getAt(finishSlot)->setValue(TIValue(iint(40)));
    }
}

TEST_F(Multiview, OnlyTheEndThatWasTypedChanges) {
    IQXVariable& speed = project->createVariable(vkPower, vtIntervalReal);
    session->getSession()->getFormat().setAbsoluteDigits(2);
    struct Case {
        const char* typed;
        TIReal after;
    };
    const TIReal exact{0.123456, 7.654321};
    for (const Case& each : std::initializer_list<Case>{{"0.12 - 9", {exact.lo, 9}},
                                                        {"0.5 - 7.66", {0.5, exact.hi}},
                                                        {"0.12 - 7.66", exact},
                                                        {"0.12", {0.12, 0.12}}}) {
        speed.setValue(TIValue(exact));
        ASSERT_EQ(session->getTime().getValueText(speed, nullptr), "0.12 - 7.66");
        EXPECT_TRUE(storeCellText(speed, each.typed, session->getTime()));
        EXPECT_EQ(speed.getValue().asIReal().lo, each.after.lo) << each.typed;
        EXPECT_EQ(speed.getValue().asIReal().hi, each.after.hi) << each.typed;
    }
}

TEST_F(Multiview, IntervalsMayBeTypedWithoutBlanks) {
    IQXSlot& start = *addTimed("Job", iint(1), iint(20), iint(3)).getSlots().getAt(startSlot);
    const int infinity = session->getTime().getIntInf();
    const std::pair<const char*, TIInt> cases[] = {
        {"0-INF", {0, infinity}}, {"5 -inf", {5, infinity}}, {"-INF-7", {-infinity, 7}}, {"-9--2", {-9, -2}}};
    for (const auto& [typed, after] : cases) {
        EXPECT_TRUE(storeCellText(start, typed, session->getTime())) << typed;
        EXPECT_TRUE(start.getValue() == TIValue(after)) << typed;
    }
}

TEST_F(Multiview, ADecimalCommaCountsWhereTheLanguageHasOne) {
    const QLocale before;
    QLocale::setDefault(QLocale(QLocale::German));
    IQXVariable& amount = project->createVariable(vkCommon, vtIntervalReal);
    IQXVariable& price = project->createVariable(vkCommon, vtReal);
    EXPECT_TRUE(storeCellText(amount, "1,5 - 2.5", session->getTime()));
    EXPECT_TRUE(amount.getValue() == TIValue(ireal(1.5, 2.5)));
    EXPECT_TRUE(storeCellText(price, "0,75", session->getTime()));
    EXPECT_EQ(price.getValue().asReal(), 0.75);
    EXPECT_EQ(parseNumber("-2,5", false, 1e19, true).value, -2.5);
    EXPECT_FALSE(parseNumber("2,5", true, 1e9, true).valid);
    QLocale::setDefault(before);
}

TEST_F(Multiview, ABadTextKeepsItsWindowAndIsReportedOnce) {
    const IQXJob& job = addTimed("Job", iint(0, 9), iint(0, 20), iint(3));
    settle();
    table().edit(rowOf(job), 1);
    QTest::keyClicks(editor(), "9 - 2");
    frame->close();
    settle();
    EXPECT_EQ(boxes->said, QStringList(desktop::GetText(txReversedBounds)));
    ASSERT_NE(editor(), nullptr);
    EXPECT_FALSE(app().SaveAllModified()) << "the program stays open, too";
    EXPECT_EQ(boxes->said.size(), 2) << "and asks nothing";
    ASSERT_NE(editor(), nullptr);
    app().closeWorkspace(); // without a question
    settle();
    EXPECT_EQ(boxes->said.size(), 2);
}

TEST_F(Multiview, ColumnsFollowTheirValuesUnlessTheUserHasChosen) {
    IQXJob& job = addTimed("Job", iint(1), iint(2), iint(1));
    settle();
    auto& header = *table().findChild<QHeaderView*>();
    const auto fits = [&](int column) {
        const QString text = table().getCellText(rowOf(job), column);
        return table().fontMetrics().horizontalAdvance(text) < table().getCellRect(rowOf(job), column).width();
    };
    const int narrow = header.sectionSize(1);
    job.getSlots().getAt(startSlot)->setValue(TIValue(iint(100'000'000, 200'000'000)));
    settle();
    EXPECT_TRUE(fits(1));
    job.getSlots().getAt(startSlot)->setValue(TIValue(iint(1)));
    settle();
    EXPECT_EQ(header.sectionSize(1), narrow);

    header.resizeSection(2, 200);
    job.getSlots().getAt(finishSlot)->setValue(TIValue(iint(100'000'000, 200'000'000)));
    addTimed("Other", iint(1), iint(2), iint(1));
    settle();
    EXPECT_EQ(header.sectionSize(2), 200);
}

TEST_F(Multiview, UsagesHaveAMenuOfTheirOwn) {
    IQXJob& job = addTimed("Job", iint(1), iint(2), iint(1));
    IQXResource& lathe = project->createResource(nullptr);
    IQXResourcePool& pool = project->createResourcePool();
    IQXQuantity& steel = project->createQuantity(nullptr);
    job.attachResource(lathe, true, nullptr, nullptr);
    job.attachResource(pool, 1, true, false, nullptr, nullptr);
    job.attachQuantity(steel, *steel.getSlots().getAt(0), ctPerTime);
    settle();
    frame->openRow(JobsRow, rowOf(job));
    for (int below = 1; below <= 3; ++below) {
        const int row = rowOf(job) + below;
        for (QWidget* pane : {static_cast<QWidget*>(&table()), static_cast<QWidget*>(&chart())}) {
            const QStringList entries = menuAt(*pane, {20, table().getCellRect(row, 0).center().y()});
            EXPECT_TRUE(entries.contains("&Dismiss") && entries.contains("&Resource Properties"))
                << below << ": " << entries.join('|').toStdString();
            EXPECT_EQ(entries.contains("&Consumer Properties"), below == 3);
        }
    }
}

TEST_F(Multiview, AnEditorCanBeLeftAfterAFailure) {
    int ended = 0;
    auto* failing = new QXUIInPlaceEdit(
        "old", QRect(0, 0, 90, 20),
        {[](const QString&) -> bool { throw std::runtime_error("no room"); }, [&](QXUIInPlaceEdit::End) { ++ended; }},
        &table());
    QTest::keyClicks(failing, "new");
    table().setFocus(); // takes the text over by itself, which fails
    EXPECT_TRUE(failing->hasFocus());
    EXPECT_TRUE(boxes->said.back().contains("no room"));
    EXPECT_EQ(ended, 0);
    QTest::keyClick(failing, Qt::Key_Escape);
    EXPECT_EQ(ended, 1);
}

TEST_F(Multiview, ColumnsAreTheSlotsOfAllRows) {
    IQXClass& own = project->createClass(project->getMainJob().getBaseClass());
    own.addSlot(vkCommon, vtInteger).setName("Cost");
    IQXJob &plain = addTimed("Plain", iint(1), iint(2), iint(1)), &priced = project->createJob(&own);
    priced.getSlots().getAt(3)->setValue(TIValue(7));
    settle();
    session->openMultiview(); // a window that finds the jobs there
    frame = static_cast<QXUIMultiViewFrm*>(session->GetFrames().back());
    settle();
    ASSERT_EQ(table().getColumnCount(), 5);
    EXPECT_EQ(table().getCellText(rowOf(plain), 1), "1");
    EXPECT_EQ(table().getCellText(rowOf(plain), 4), "");
    EXPECT_EQ(table().getCellText(rowOf(priced), 4), "7");
    for (int i = 0; i < 30; ++i) own.addSlot(vkCommon, vtInteger);
    settle();
    EXPECT_EQ(table().getColumnCount(), 35);
    EXPECT_TRUE(table().needsHorizontalBar());
    EXPECT_LT(table().getBody().bottom(), table().height() - 5) << "the bar has its place at once";
    EXPECT_EQ(table().getBody().bottom(), chart().getBody().bottom());
    project->destroyJob(priced);
    settle();
    EXPECT_EQ(table().getColumnCount(), 4) << "nobody's columns go";
}

TEST_F(Multiview, DraggedBarsStopAtTheirLimits) {
    IQXJob& job = addTimed("Job", iint(4, 8), iint(10, 20), iint(2, 16));
    settle();
    const int row = rowOf(job);

    // The band of starts keeps its width and stops at the origin.
    drag(chart(), at(row, 6, 0.3), at(row, 6, 0.3) - QPoint(9 * frame->getAxis().cellWidth, 0));
    EXPECT_EQ(text(job, 0), "0 - 4");

    // Escape, and losing the mouse, change nothing.
    chart().setFocus();
    const std::string before = TQXDump::of(*project);
    drag(chart(), at(row, 2, 0.3), at(row, 4, 0.3), false);
    QTest::keyClick(&chart(), Qt::Key_Escape);
    QTest::mouseRelease(&chart(), Qt::LeftButton, {}, at(row, 4, 0.3));
    drag(chart(), at(row, 2, 0.3), at(row, 4, 0.3), false);
    table().setFocus();
    QTest::mouseRelease(&chart(), Qt::LeftButton, {}, at(row, 4, 0.3));
    EXPECT_EQ(TQXDump::of(*project), before);

    // A whole job moves with everything that it may be.
    drag(chart(), at(row, 7, 0.5), at(row, 10, 0.5));
    EXPECT_EQ(text(job, 0), "3 - 7");
    EXPECT_EQ(text(job, 1), "13 - 23");
    EXPECT_EQ(text(job, 2), "6 - 20") << "longer by its earlier start, not by moving";

    // Limits that contradict each other end all the same.
    IQXJob& odd = addTimed("Odd", iint(10, 12), iint(1, 5), iint(1));
    settle();
    drag(chart(), at(rowOf(odd), 10, 0.5), at(rowOf(odd), 2, 0.5));
}

TEST_F(Multiview, AJobThatMovesLastsAsLongAsBefore) {
    const int open = session->getSession()->getIntInf();
    const auto isValue = [](const IQXJob& job, int slot, TIInt wanted) {
        const TIInt value = job.getSlots().getAt(slot)->getValue().asIInt();
        return value.lo == wanted.lo && value.hi == wanted.hi;
    };
    for (const auto& [start, finish, later] : {std::tuple(iint(8), TIInt{0, open}, TIInt{0, open}),
                                               {iint(8, 20), {0, open}, {0, open}},
                                               {iint(8), {0, 40}, {0, 45}}}) {
        IQXJob& job = addTimed("Job", start, finish, iint(3));
        settle();
        drag(chart(), at(rowOf(job), 9), at(rowOf(job), 14));
        EXPECT_TRUE(isValue(job, startSlot, {start.lo + 5, start.hi + 5})) << text(job, startSlot);
        EXPECT_TRUE(isValue(job, finishSlot, later)) << text(job, finishSlot);
        EXPECT_EQ(text(job, durationSlot), "3");
    }

    // One that fills its bar is stretched at both ends.
    IQXJob& job = addTimed("Job", iint(8), {0, open}, iint(3));
    settle();
    drag(chart(), at(rowOf(job), 10.5), at(rowOf(job), 12.5));
    EXPECT_EQ(text(job, durationSlot), "5");
    drag(chart(), at(rowOf(job), 7.5), at(rowOf(job), 8.5));
    EXPECT_EQ(text(job, startSlot), "9");
    EXPECT_EQ(text(job, durationSlot), "4");
    EXPECT_TRUE(isValue(job, finishSlot, {0, open})) << text(job, finishSlot);
}

TEST_F(Multiview, RoomGoesWhereItIsNeededUntilTheUserDecides) {
    for (int i = 0; i < 14; ++i) addTimed("Job", iint(2), iint(6), iint(4));
    project->createResource(nullptr);
    settle();
    EXPECT_GE(table().getRowsPerPage(), 15) << "the resources and the diagram have room to spare";
    IQXDiscrete& workers = project->createDiscrete(nullptr);
    settle();
    EXPECT_GE(table().getRowsPerPage(), 15);
    auto& diagram = pane<QXUIQDiagramView>(DiagramRow);
    EXPECT_EQ(diagram.getSelectedObject(), &workers) << "the diagram isn't blank before somebody selects";
    EXPECT_GT(diagram.height(), 150);

    auto* rows = dynamic_cast<QSplitter*>(frame->widget());
    const int before = rows->handle(1)->y();
    const QPoint grip = rows->handle(1)->rect().center();
    drag(*rows->handle(1), grip, grip - QPoint(0, 100));
    const int chosen = rows->handle(1)->y();
    ASSERT_LT(chosen, before);
    addTimed("Job", iint(2), iint(6), iint(4));
    settle();
    EXPECT_EQ(rows->handle(1)->y(), chosen);
}

TEST_F(Multiview, TheDiagramFollowsSelectionAndUse) {
    IQXDiscrete& workers = project->createDiscrete(nullptr);
    workers.getSlots().getAt(0)->setValue(TIValue(iint(4)));
    IQXDiscrete& trucks = project->createDiscrete(nullptr);
    trucks.getSlots().getAt(0)->setValue(TIValue(TIInt{0, session->getTime().getIntInf()}));
    IQXJob& job = addTimed("Job", iint(2), iint(6), iint(4));
    job.attachDiscrete(workers, TIValue(iint(1, 3)));
    settle();
    QTest::mouseClick(&table(ResourcesRow), Qt::LeftButton, {},
                      table(ResourcesRow).getCellRect(rowOf(workers, ResourcesRow), 0).center());

    auto& diagram = pane<QXUIQDiagramView>(DiagramRow);
    const auto colour = [&](int time, int amount) {
        const AmountScale scale = AmountScale::of(workers, nullptr, *session, diagram.getBody());
        return pixel(diagram, {at(0, time).x(), (scale.yOf(amount) + scale.yOf(amount + 1)) / 2});
    };
    EXPECT_EQ(colour(3, 0), background) << "one is used for certain";
    EXPECT_EQ(colour(3, 1), barBody);
    EXPECT_EQ(colour(3, 2), barBody);
    EXPECT_EQ(colour(3, 3), background);
    EXPECT_EQ(colour(8, 1), background);

    job.getSlots().getAt(startSlot)->setValue(TIValue(iint(7)));
    job.getSlots().getAt(finishSlot)->setValue(TIValue(iint(11)));
    settle();
    EXPECT_EQ(colour(3, 1), background);
    EXPECT_EQ(colour(8, 1), barBody);

    QTest::keyClick(&table(ResourcesRow), Qt::Key_Down);
    EXPECT_EQ(diagram.getSelectedObject(), &trucks);
    const AmountScale open = AmountScale::of(trucks, nullptr, *session, diagram.getBody());
    EXPECT_EQ(open.upper, 1) << "an infinite capacity doesn't flatten the diagram";
}

TEST_F(Multiview, LettersFindARow) {
    const int interval = QApplication::keyboardInputInterval();
    IQXJob *saw = &addJob(*session, "Saw", 1), *sand = &addJob(*session, "Sand", 1), *oil = &addJob(*session, "Oil", 1);
    settle();
    const auto type = [&](const char* keys, int pause) {
        QApplication::setKeyboardInputInterval(pause);
        QTest::keyClicks(&table(), keys);
        return frame->getRows(JobsRow).getObject(frame->getRows(JobsRow).getSelected());
    };
    constexpr int endless = 1000000;
    EXPECT_EQ(type("san", endless), sand);
    QTest::qWait(5);
    EXPECT_EQ(type("o", 1), oil);
    QTest::qWait(5);
    EXPECT_EQ(type("s", 1), saw) << "from the top again";
    EXPECT_EQ(type("s", endless), sand) << "the next one";
    EXPECT_EQ(type("x", endless), sand) << "there is none";
    QApplication::setKeyboardInputInterval(interval);
}

TEST_F(Multiview, PlusAndMinusOpenAndCloseRows) {
    IQXResource& lathe = project->createResource(nullptr);
    IQXJob& job = addTimed("Job", iint(2), iint(6), iint(4));
    job.attachResource(lathe, true, nullptr, nullptr);
    IQXJob& last = addTimed("Last", iint(2), iint(6), iint(4));
    settle();
    const int below = rowOf(last);
    QTest::mouseClick(&table(), Qt::LeftButton, {}, table().getCellRect(rowOf(job), 0).center());
    for (const int opened : {1, 0}) {
        QTest::keyClick(&table(), opened ? Qt::Key_Plus : Qt::Key_Minus, Qt::KeypadModifier);
        settle();
        EXPECT_EQ(rowOf(last), below + opened);
    }
}

TEST_F(Multiview, WhatARowOpensComesIntoSight) {
    IQXJob* last = nullptr;
    for (int i = 0; i < 60; ++i) last = &project->createJob(nullptr);
    last->attachResource(project->createResource(nullptr), true, nullptr, nullptr);
    last->attachResource(project->createResource(nullptr), true, nullptr, nullptr);
    settle();
    const int row = rowOf(*last);
    frame->selectRow(JobsRow, row);
    frame->openRow(JobsRow, row);
    settle();
    for (const int shown : {row, row + 1, row + 2})
        EXPECT_TRUE(table().getBody().contains(table().getCellRect(shown, 0).center())) << shown - row;
}

TEST_F(Multiview, WhatSomebodyAddsIsSelected) {
    for (int i = 0; i < 60; ++i) project->createJob(nullptr);
    const auto add = [&](int command, const char* name) {
        withDialog([&] { app().Execute(command); }, [&](QDialog&) { press(QString::fromLatin1(name) + '\r'); });
        settle();
    };
    table().setFocus();
    add(cmdAddJob, "Weld");
    const int row = rowOf(*project->findJob("Weld"));
    EXPECT_EQ(frame->getRows(JobsRow).getSelected(), row);
    EXPECT_TRUE(table().getBody().contains(table().getCellRect(row, 0).center())) << "and in sight";
    add(cmdAddResource, "Torch");
    EXPECT_TRUE(app().Query(cmdAssignResource).enabled) << "to the new job";

    tree().setFocus();
    add(cmdAddJob, "Polish");
    EXPECT_EQ(tree().currentItem()->text(0), "Polish") << "where somebody works in the tree";

    // A schedule's window doesn't show what is new.
    for (const bool inTree : {false, true}) {
        table(ResourcesRow).setFocus();
        session->openMultiview(&project->createSolution(false));
        settle();
        if (inTree) tree().setFocus();
        add(cmdAddJob, inTree ? "Paint" : "Grind");
        EXPECT_EQ(app().getActiveFrame(), frame);
        EXPECT_TRUE(inTree ? tree().hasFocus() : table().hasFocus());
    }
}

TEST_F(Multiview, TipsTellTheState) {
    IQXResource& lathe = project->createResource(nullptr);
    IQXJob& job = addTimed("Job", iint(2), iint(6), iint(4));
    job.attachResource(lathe, true, nullptr, nullptr);
    settle();
    const int row = rowOf(lathe, ResourcesRow);
    const QXUIChartsView& resources = chart(ResourcesRow);
    EXPECT_EQ(resources.getTip(row, at(0, 0).x()), "Unused");
    EXPECT_EQ(resources.getTip(row, at(0, 2).x()), "Used");
    EXPECT_EQ(resources.getTip(row, at(0, 6).x()), "Unused");
    EXPECT_EQ(resources.getTip(row, at(0, 9).x()), "Unused");
    EXPECT_EQ(resources.getTip(99, 0), "Empty line");
    EXPECT_EQ(chart().getTip(rowOf(job), 0), "Start: 2; Finish: 6; Duration: 4; ");
}

TEST_F(Multiview, ASchedulesWindowComparesAndChangesNothing) {
    IQXJob& job = addTimed("Job", iint(0, 10), iint(4, 14), iint(4));
    IQXSolution& solution = project->createSolution(false);
    solution.createValues();
    solution.createUsages();
    solution.findObject(*job.getSlots().getAt(startSlot))->asIInt(iint(3));
    solution.findObject(*job.getSlots().getAt(finishSlot))->asIInt(iint(7));
    settle();
    session->openMultiview(&solution);
    frame = static_cast<QXUIMultiViewFrm*>(session->GetFrames().back());
    frame->showMaximized();
    settle();

    const int row = rowOf(job);
    EXPECT_EQ(pixel(chart(), at(row, 4)), barBody);
    EXPECT_EQ(pixel(chart(), at(row, 8, 0.5)), QColor(195, 195, 255)) << "the project's own bar behind it";
    ASSERT_TRUE(app().Execute(cmdComparison));
    EXPECT_EQ(pixel(chart(), at(row, 8, 0.5)), background);

    const std::string before = TQXDump::of(*project);
    drag(chart(), at(row, 4), at(row, 8));
    frame->selectRow(JobsRow, row);
    QTest::keyClick(&table(), Qt::Key_F2);
    EXPECT_EQ(editor(), nullptr);
    EXPECT_FALSE(app().Query(cmdDelete).enabled);
    EXPECT_TRUE(app().Query(cmdProperties).enabled);
    EXPECT_EQ(TQXDump::of(*project), before);

    const std::size_t windows = session->GetFrames().size();
    project->destroySolution(solution);
    settle();
    EXPECT_EQ(session->GetFrames().size(), windows - 1);
}

TEST_F(Multiview, ChartsScrollTogether) {
    const int row = 1;
    addTimed("Far", iint(500), iint(600), iint(100));
    project->getMainJob().getSlots().getAt(finishSlot)->setValue(TIValue(iint(0, 600)));
    settle();
    chart(ResourcesRow).setFocus();
    QTest::keyClick(&chart(ResourcesRow), Qt::Key_Right);
    QTest::keyClick(&chart(ResourcesRow), Qt::Key_Right);
    QTest::keyClick(&chart(ResourcesRow), Qt::Key_Left);
    EXPECT_EQ(frame->getAxis().position, 1);
    QTest::keyClick(&chart(ResourcesRow), Qt::Key_Tab);
    EXPECT_EQ(frame->GetActiveView(), &pane<QXUIQDiagramView>(DiagramRow)) << "one pane after the other";
    frame->setTimePosition(495);
    EXPECT_EQ(pixel(chart(), at(row, 499)), background);
    EXPECT_EQ(pixel(chart(), at(row, 500)), barBody);

    // The dot of a bar that is out of sight leads there.
    frame->setTimePosition(0);
    QTest::mouseClick(&chart(), Qt::LeftButton, {}, {chart().getBody().width() / 2, at(row, 0).y()});
    EXPECT_EQ(frame->getAxis().position, 0);
    QTest::mouseClick(&chart(), Qt::LeftButton, {}, {chart().getBody().width() - 3, at(row, 0).y()});
    EXPECT_EQ(frame->getAxis().position, 499);
}

TEST_F(Multiview, DraggingPastTheEdgeScrolls) {
    IQXJob& job = addTimed("Job", iint(4), iint(7), iint(3));
    settle();
    const int row = rowOf(job);
    drag(chart(), at(row, 5), {chart().width() + 5, at(row, 5).y()}, false);
    EXPECT_TRUE(QTest::qWaitFor([&] { return frame->getAxis().position >= 3; }, 2000));
    QTest::mouseRelease(&chart(), Qt::LeftButton, {}, {chart().width() + 5, at(row, 5).y()});
    const std::int64_t position = frame->getAxis().position;
    EXPECT_GE(job.getSlots().getAt(startSlot)->getValue().asIInt().lo,
              position + chart().width() / frame->getAxis().cellWidth - 3);
    EXPECT_EQ(text(job, 2), "3");
    QTest::qWait(200);
    EXPECT_EQ(frame->getAxis().position, position);
}

// Days from a Monday on; the Wednesday is off.
TEST_F(Multiview, CalendarsLeaveOutFreeDays) {
    const QDate monday(2026, 1, 5);
    QXUICalendar calendar;
    calendar.workingDays = {true, true, true, true, true, false, false};
    calendar.workingHours = {{8 * 60, 17 * 60}};
    calendar.exceptions = {{monday.addDays(2), QXUIExceptionDate::DayOff, false, {}}};
    calendar.touch();
    ASSERT_TRUE(calendar.OnSaveDocument(file("week.cld")));
    ASSERT_TRUE(session->setCalendarUsage({true, file("week.cld"), plainDate(monday), tuDay, 5}));
    IQXJob& job = addTimed("Job", iint(0), iint(3), iint(3));
    IQXDiscrete& workers = project->createDiscrete(nullptr);
    workers.getSlots().getAt(0)->setValue(TIValue(iint(2)));
    addTimed("Dig", iint(0), iint(2), iint(2)).attachDiscrete(workers, TIValue(iint(1)));
    addTimed("Fill", iint(2), iint(3), iint(1)).attachDiscrete(workers, TIValue(iint(2)));
    settle();

    const auto& diagram = pane<QXUIQDiagramView>(DiagramRow);
    const AmountScale scale = AmountScale::of(workers, nullptr, *session, diagram.getBody());
    const auto hasLine = [&, image = pane<QXUIQDiagramView>(DiagramRow).grab().toImage()](double day, double amount) {
        const int y = scale.yOf(0) - int(amount * scale.pixelsPerUnit());
        return image.pixelColor(int(day * frame->getAxis().cellWidth), y) == barBand;
    };
    EXPECT_TRUE(hasLine(1.5, 1));
    EXPECT_TRUE(hasLine(2, 0.5)) << "down for Wednesday";
    EXPECT_TRUE(hasLine(2.5, 0));
    EXPECT_TRUE(hasLine(3, 1.5)) << "up again";
    EXPECT_FALSE(hasLine(2.5, 1));

    const int row = rowOf(job);
    const auto isBar = [&](int day) { return pixel(chart(), at(row, day)) == barBody; };
    EXPECT_TRUE(isBar(0));
    EXPECT_TRUE(isBar(3)) << "Monday, Tuesday and Thursday";
    EXPECT_FALSE(isBar(4));
    const int cell = frame->getAxis().cellWidth, ruler = chart().getBody().top() - 3;
    EXPECT_EQ(pixel(chart(), {cell + 2, ruler}), QColor(255, 255, 128));
    EXPECT_EQ(pixel(chart(), {2 * cell + 2, ruler}), QColor(255, 95, 64));
    EXPECT_EQ(pixel(chart(), {6 * cell + 2, ruler}), QColor(255, 95, 64)) << "Sunday";

    // Dropped on Sunday, it begins on Monday and lasts as long as before; the outline says so.
    drag(chart(), at(row, 1), at(row, 7), false);
    const QColor beside = pixel(chart(), at(row, 5));
    EXPECT_EQ(pixel(chart(), at(row, 6)), beside);
    for (const int day : {7, 8, 9}) EXPECT_NE(pixel(chart(), at(row, day)), beside);
    QTest::mouseRelease(&chart(), Qt::LeftButton, {}, at(row, 7));
    EXPECT_EQ(text(job, 0), "4");
    EXPECT_EQ(text(job, 1), "7");
    EXPECT_EQ(text(job, 2), "3");
}

TEST_F(Multiview, BarsBeginBetweenTheHoursWhereWorkDoes) {
    QXUICalendar calendar;
    calendar.workingDays.fill(true);
    calendar.workingHours = {{8 * 60, 12 * 60}, {12 * 60 + 30, 17 * 60 + 30}};
    ASSERT_TRUE(calendar.OnSaveDocument(file("halves.cld")));
    ASSERT_TRUE(session->setCalendarUsage({true, file("halves.cld"), plainDate({2026, 1, 5}), tuHour, 5}));
    IQXJob& job = addTimed("Job", iint(4), iint(6), iint(2));
    settle();
    const int row = rowOf(job), cell = frame->getAxis().cellWidth;
    const auto isBar = [&](double hours) { // since eight o'clock
        return pixel(chart(), {int(hours * cell), at(row, 0).y()}) == barBody;
    };
    EXPECT_FALSE(isBar(4.2));
    EXPECT_TRUE(isBar(4.8)) << "half past twelve";
    EXPECT_TRUE(isBar(6.2));
    EXPECT_FALSE(isBar(6.8));

    drag(chart(), {5 * cell, at(row, 0).y()}, {6 * cell + cell / 2, at(row, 0).y()});
    EXPECT_EQ(text(job, 0), "5") << "by whole hours";
    EXPECT_EQ(text(job, 1), "7");

    frame->scrollCells(30);
    calendar.workingHours = {{8 * 60, 17 * 60}};
    calendar.touch();
    ASSERT_TRUE(calendar.OnSaveDocument(file("halves.cld")));
    session->reloadCalendar();
    settle();
    EXPECT_EQ(frame->getAxis().position, 30) << "another calendar scrolls nothing away";
}

TEST_F(Multiview, MenusOfferWhatSuitsTheRow) {
    IQXJob& job = addTimed("Job", iint(4), iint(7), iint(3));
    IQXResource& lathe = project->createResource(nullptr);
    settle();
    const int row = rowOf(job);
    const QStringList onJob = menuAt(chart(), at(row, 1));
    EXPECT_EQ(frame->getRows(JobsRow).getSelected(), row);
    EXPECT_TRUE(onJob.contains("Assign &Resource...")) << onJob.join('|').toStdString();
    EXPECT_TRUE(onJob.contains("&Delete"));
    EXPECT_EQ(menuAt(table(), table().getCellRect(row + 5, 0).center()), QStringList("Add &Job..."));
    EXPECT_FALSE(menuAt(table(), table().getCellRect(0, 0).center()).contains("&Delete")) << "the main job stays";
    const QPoint resource = table(ResourcesRow).getCellRect(rowOf(lathe, ResourcesRow), 0).center();
    const QStringList onResource = menuAt(table(ResourcesRow), resource);
    EXPECT_TRUE(onResource.contains("&Involve...")) << onResource.join('|').toStdString();
    EXPECT_TRUE(menuAt(chart(), {30, 5}).isEmpty()) << "without a calendar the ruler has no units";
}

// Whoever types fast is ahead of the window, which would go while its own dialog is open.
TEST_F(Multiview, AWindowTakesNoCommandsOnceItsScheduleIsGone) {
    ASSERT_TRUE(countHours());
    IQXSolution& solution = project->createSolution(false);
    session->openMultiview(&solution);
    settle();
    ASSERT_TRUE(app().Query(cmdTimescale).enabled);
    project->destroySolution(solution);
    QTimer::singleShot(100, [] {
        if (auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget())) dialog->accept();
    });
    EXPECT_FALSE(app().Execute(cmdTimescale));
}

TEST_F(Multiview, TheTimescaleCanBeCoarser) {
    ASSERT_TRUE(countHours());
    IQXJob& job = addTimed("Job", iint(2 * 23), iint(4 * 23), iint(2 * 23));
    settle();
    EXPECT_EQ(frame->getAxis().unitsPerCell, 1);
    withDialog([&] { return app().Execute(cmdTimescale); },
               [](QDialog& dialog) {
                   for (QComboBox* box : dialog.findChildren<QComboBox*>())
                       if (box->count() == 2) box->setCurrentText("Day");
                   for (QComboBox* box : dialog.findChildren<QComboBox*>())
                       if (box->count() > 2) box->setCurrentText("Month");
                   dialog.accept();
               });
    settle();
    ASSERT_EQ(frame->getAxis().unitsPerCell, 24);
    const int row = rowOf(job);
    EXPECT_EQ(pixel(chart(), at(row, 1)), background);
    EXPECT_EQ(pixel(chart(), at(row, 2)), barBody);
    EXPECT_EQ(pixel(chart(), at(row, 4)), background);
    // Half of a day is half of a cell.
    IQXJob& half = addTimed("Half", iint(0), iint(12), iint(12));
    settle();
    const int cell = frame->getAxis().cellWidth, y = at(rowOf(half), 0).y();
    EXPECT_EQ(pixel(chart(), {cell / 4, y}), barBody);
    EXPECT_EQ(pixel(chart(), {cell * 3 / 4, y}), background);

    // A window shows a long plan in days from the beginning.
    project->getMainJob().getSlots().getAt(finishSlot)->setValue(TIValue(iint(60 * 23)));
    session->openMultiview();
    settle();
    const auto* another = static_cast<QXUIMultiViewFrm*>(session->GetFrames().back());
    ASSERT_NE(another, frame);
    EXPECT_EQ(another->getAxis().unitsPerCell, 24);
}

TEST_F(Multiview, WindowsOpenedTogetherShowAPlanInTheSameUnits) {
    ASSERT_TRUE(countHours());
    frame->showMaximized();
    settle();
    const int shown = frame->getAxis().visibleCells;
    project->getMainJob().getSlots().getAt(finishSlot)->setValue(TIValue(iint(3 * shown)));
    for (int i = 0; i < 2; ++i) session->openMultiview();
    settle();
    const auto frames = session->GetFrames();
    for (std::size_t i = frames.size() - 2; i < frames.size(); ++i) {
        auto& opened = static_cast<QXUIMultiViewFrm&>(*frames[i]);
        opened.Activate();
        settle();
        EXPECT_EQ(opened.getAxis().unitsPerCell, 1) << i;
    }
}

// However the pages are cut, each job's time stands on paper once.
TEST_F(Multiview, TheWholePlanIsPrinted) {
    constexpr int count = 90, length = 3, late = 10; // jobs that have been moved beyond the plan's end
    for (int i = 0; i < count; ++i)
        addTimed(("Step" + std::to_string(i)).c_str(), iint(i * length), iint((i + 1) * length), iint(length));
    project->getMainJob().getSlots().getAt(finishSlot)->setValue(TIValue(iint((count - late) * length)));
    frame->selectRow(JobsRow, 2);
    frame->setTimePosition(7);
    settle();
    const QImage before = frame->grab().toImage();

    QPrinter printer;
    printer.setOutputFileName(file("plan.pdf"));
    printer.setResolution(200);
    ASSERT_TRUE(table().IsPrintable());
    const int pages = chart().GetPageCount(printer);
    EXPECT_GT(pages, 3);
    double bars = 0, scale = 0;
    for (int number = 1; number <= pages; ++number) {
        QImage page(printer.pageRect(QPrinter::DevicePixel).size().toSize(), QImage::Format_RGB32);
        page.fill(Qt::white);
        QPainter painter(&page);
        chart().OnPrint(painter, printer, number);
        painter.end();
        int ruler = 0;
        for (int y = 0; y < page.height(); ++y) {
            const auto* line = reinterpret_cast<const QRgb*>(page.constScanLine(y));
            const auto countOf = [&](const QColor& colour) {
                return std::count(line, line + page.width(), colour.rgb());
            };
            bars += double(countOf(barBody));
            ruler += countOf({255, 255, 128}) > 0;
        }
        scale = double(ruler) / frame->getScale().getRulerHeight();
    }
    const double cell = frame->getAxis().cellWidth * scale, height = (frame->getRowHeight() - 5) * scale;
    const double expected = (2 * count - late) * length * cell * height; // the jobs, and the project above them
    EXPECT_NEAR(bars / expected, 1, 0.04);
    EXPECT_TRUE(frame->grab().toImage() == before) << "the window stays as it is";
}

TEST_F(Multiview, APlanWithItsEndFarAwayCanBePrinted) {
    addTimed("Warranty", iint(0), iint(2'000'000'000), iint(2'000'000'000));
    project->getMainJob().getSlots().getAt(finishSlot)->setValue(TIValue(iint(2'000'000'000)));
    settle();
    QPrinter printer;
    printer.setOutputFileName(file("plan.pdf"));
    EXPECT_EQ(chart().GetPageCount(printer), 1);
    QPainter painter(&printer);
    chart().OnPrint(painter, printer, 1);
}

TEST_F(Multiview, LongerPlansTakeNoFewerPages) {
    QPrinter printer;
    printer.setOutputFileName(file("plan.pdf"));
    printer.setResolution(1200);
    for (int end = 10, before = 1; end < 300; ++end) {
        project->getMainJob().getSlots().getAt(finishSlot)->setValue(TIValue(iint(end)));
        const int pages = chart().GetPageCount(printer);
        EXPECT_GE(pages, before) << "an hour alone on a page, until " << end;
        before = pages;
    }
}

TEST_F(Multiview, AfterPrintingAWideChartScrollsNoFurther) {
    project->getMainJob().getSlots().getAt(finishSlot)->setValue(TIValue(iint(350)));
    settle();
    frame->setAxisWidth(3000); // more than a page takes
    const std::int64_t range = frame->getAxis().range;
    QPrinter printer;
    printer.setOutputFileName(file("plan.pdf"));
    QPainter painter(&printer);
    chart().OnPrint(painter, printer, chart().GetPageCount(printer));
    EXPECT_EQ(frame->getAxis().range, range);
}
