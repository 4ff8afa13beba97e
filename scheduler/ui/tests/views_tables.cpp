// Tables: columns, and values that are edited in place.

#include "scheduler/ui/dialogs/valueRows.h"
#include "scheduler/ui/tests/support/Multiview.h"
#include "scheduler/ui/views/QXUIInPlaceEdit.h"
#include "scheduler/ui/views/cellValue.h"

#include <QHeaderView>

// The columns are name, start, finish and duration, numbered from 0. The steps build on each
// other, since each Tab leaves the editor at the cell that the next one types into.
TEST_F(Multiview, CellsAreEditedInPlace) {
    IQXJob& first = addTimed("First", iint(0, 9), iint(0, 20), iint(3));
    IQXJob& last = addTimed("Last", iint(0, 9), iint(0, 20), iint(3));
    settle();
    table().setFocus();
    frame->selectRow(JobsRow, rowOf(last));
    QTest::keyClick(&table(), Qt::Key_F2);
    ASSERT_NE(editor(), nullptr);
    // Clearing the flag shows that typing alone makes the project worth saving, before the text
    // has been stored.
    session->SetModified(false);
    EXPECT_FALSE(app().Query(cmdSaveProject).enabled);
    QTest::keyClicks(editor(), "Renamed");
    EXPECT_TRUE(app().Query(cmdSaveProject).enabled);
    QTest::keyClick(editor(), Qt::Key_Tab);
    EXPECT_EQ(last.getName(), "Renamed");

    ASSERT_NE(editor(), nullptr) << "Tab goes on with the start";
    QTest::keyClicks(editor(), "2 - 5");
    QTest::keyClick(editor(), Qt::Key_Tab);
    // Tab has stored the start and moved on to the finish, which the next text is meant for.
    EXPECT_EQ(last.getSlots().getAt(startSlot)->getValue().asIInt().hi, 5);

    // A bad text keeps the editor and is reported once, whatever takes the focus.
    QTest::keyClicks(editor(), "7 - 3");
    // Emptied first, so that the comparison below also proves that there was just one message.
    boxes->said.clear();
    QTest::keyClick(editor(), Qt::Key_Return);
    settle();
    ASSERT_NE(editor(), nullptr);
    EXPECT_EQ(editor()->selectedText(), "7 - 3") << "whoever types on replaces it";
    EXPECT_EQ(boxes->said, QStringList(desktop::GetText(txReversedBounds)));
    // It stays at its own cell when another row is selected and the window changes.
    QTest::mouseClick(&chart(), Qt::LeftButton, {}, at(rowOf(first), 1));
    EXPECT_EQ(frame->getRows(JobsRow).getSelected(), rowOf(first));
    // Laying out the panes again must not carry the editor to the row that is now selected. It
    // belongs to column 2 of Last.
    frame->getGrid().layoutRow(JobsRow);
    ASSERT_NE(editor(), nullptr);
    EXPECT_TRUE(table().getCellRect(rowOf(last), 2).contains(editor()->geometry().center()));
    QTest::keyClick(editor(), Qt::Key_Escape);
    settle();
    EXPECT_EQ(editor(), nullptr);
    // Escape drops the bad text, so the finish keeps the upper bound that it was created with.
    EXPECT_EQ(last.getSlots().getAt(finishSlot)->getValue().asIInt().hi, 20);

    // Over the end of the last row to the first
    table().edit(rowOf(last), 3);
    QTest::keyClick(editor(), Qt::Key_Tab);
    // Row 0 is the main job, and Tab enters it at its first column. Backtab then returns to the
    // duration of Last.
    EXPECT_EQ(editor()->text(), toQString(project->getMainJob().getName()));
    QTest::keyClick(editor(), Qt::Key_Backtab);
    EXPECT_EQ(editor()->text(), "3");

    // A command takes what is typed with it.
    table().edit(rowOf(first), 0);
    QTest::keyClicks(editor(), "Now");
    // Alt+Return opens the properties while the editor is still open. The dialog shows "Now"
    // because the text is stored before the command runs.
    withDialog([&] { QTest::keyClick(editor(), Qt::Key_Return, Qt::AltModifier); },
               [](QDialog& dialog) { EXPECT_EQ(shownIn(dialog).front(), "Now"); });

    // A long name is kept whole, and an editor doesn't outlive its object.
    first.setName(toDstring(QString(400, 'x')));
    table().edit(rowOf(first), 0);
    // The editor has to hold all 400 characters, as a shortened text would be stored as the new
    // name.
    EXPECT_EQ(editor()->text().size(), 400);
    // The name's column is limited, or 400 characters would push the other columns out of the
    // table.
    EXPECT_LT(table().getCellRect(rowOf(first), 1).left(), table().width()) << "and leaves values in sight";
    project->destroyJob(first);
    settle();
    // The job goes while it is being edited, and the editor with it. After this, first must not be
    // used.
    EXPECT_EQ(editor(), nullptr);
}

TEST_F(Multiview, AClickOnTheSelectedRowEditsUnlessSomethingElseFollows) {
    IQXJob& job = addTimed("Job", iint(1), iint(4), iint(3));
    settle();
    const int interval = QApplication::doubleClickInterval();
    // Editing waits until a click can no longer become a double click, so a short interval keeps
    // the test quick. It is valid for the whole application and put back at the end.
    QApplication::setDoubleClickInterval(1);
    // Clicks the row that is already selected, does what follows, and tells whether an editor
    // opened. An editor is closed again, so that the next call starts without one.
    const auto clickAnd = [&](const std::function<void()>& goOn, int patience = 20) {
        frame->selectRow(JobsRow, rowOf(job));
        QTest::mouseClick(&table(), Qt::LeftButton, {}, table().getCellRect(rowOf(job), 0).center());
        goOn();
        // The wait ends as soon as there is an editor. A long patience therefore costs nothing
        // where one is expected, and 20 ms suffice where none should come.
        const bool edits = QTest::qWaitFor([&] { return editor() != nullptr; }, patience);
        if (edits) QTest::keyClick(editor(), Qt::Key_Escape);
        return edits;
    };
    tree().setFocus();
    EXPECT_FALSE(clickAnd([] {})) << "it leads to the table";
    // The previous click has brought the focus to the table, so the same click now edits. These
    // two calls can't change places.
    EXPECT_TRUE(clickAnd([] {}, 10'000));
    // The key moves the selection before the interval is over, which cancels the editing.
    EXPECT_FALSE(clickAnd([&] { QTest::keyClick(&table(), Qt::Key_Up); }));
    EXPECT_FALSE(clickAnd([&] {
        // The dialog stays open for 20 ms, much longer than the interval, so an editor that was
        // still due would appear while it is open.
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
    // At first the finish is 0 to 99, and 50 replaces just the upper bound: 0 to 50. Before the
    // second round it is set to exactly 40, and 50 then replaces both.
    for (const TIInt wanted : {TIInt{0, 50}, {50, 50}}) {
        withDialog([&] { QTest::mouseDClick(&table(), Qt::LeftButton, {}, finish); }, [](QDialog&) { press("50\r"); });
        const TIInt found = job.getSlots().getAt(finishSlot)->getValue().asIInt();
        EXPECT_TRUE(found.lo == wanted.lo && found.hi == wanted.hi) << found.lo << ' ' << found.hi;
        job.getSlots().getAt(finishSlot)->setValue(TIValue(iint(40)));
    }
}

TEST_F(Multiview, OnlyTheEndThatWasTypedChanges) {
    IQXVariable& speed = project->createVariable(vkPower, vtIntervalReal);
    // With two digits the bounds are shown rounded outwards: 0.123456 as 0.12 and 7.654321 as
    // 7.66. Storing the shown text would lose the exact values.
    session->getSession()->getFormat().setAbsoluteDigits(2);
    struct Case {
        const char* typed;
        TIReal after;
    };
    const TIReal exact{0.123456, 7.654321};
    // An end whose text is as shown keeps its exact value, as 7.66 does in the second case. A
    // single number sets both ends, so the last case really stores 0.12.
    for (const Case& each : std::initializer_list<Case>{{"0.12 - 9", {exact.lo, 9}},
                                                        {"0.5 - 7.66", {0.5, exact.hi}},
                                                        {"0.12 - 7.66", exact},
                                                        {"0.12", {0.12, 0.12}}}) {
        // Each case starts from the exact value again, since the one before has changed it.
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
    // A minus is either a sign or the separator. In "-9--2" the first and third are signs and the
    // second separates, while in "5 -inf" it separates, which leads to plus infinity.
    const std::pair<const char*, TIInt> cases[] = {
        {"0-INF", {0, infinity}}, {"5 -inf", {5, infinity}}, {"-INF-7", {-infinity, 7}}, {"-9--2", {-9, -2}}};
    for (const auto& [typed, after] : cases) {
        EXPECT_TRUE(storeCellText(start, typed, session->getTime())) << typed;
        EXPECT_TRUE(start.getValue() == TIValue(after)) << typed;
    }
}

TEST_F(Multiview, ADecimalCommaCountsWhereTheLanguageHasOne) {
    // Keeps the present default, which is valid for the whole program, to put it back at the end.
    // Otherwise later tests would read numbers the German way.
    const QLocale before;
    QLocale::setDefault(QLocale(QLocale::German));
    IQXVariable& amount = project->createVariable(vkCommon, vtIntervalReal);
    IQXVariable& price = project->createVariable(vkCommon, vtReal);
    // The point still counts beside the comma, even within one interval.
    EXPECT_TRUE(storeCellText(amount, "1,5 - 2.5", session->getTime()));
    EXPECT_TRUE(amount.getValue() == TIValue(ireal(1.5, 2.5)));
    EXPECT_TRUE(storeCellText(price, "0,75", session->getTime()));
    EXPECT_EQ(price.getValue().asReal(), 0.75);
    EXPECT_EQ(parseNumber("-2,5", false, 1e19, true).value, -2.5);
    // The comma is known here as well, but this call doesn't accept a fraction.
    EXPECT_FALSE(parseNumber("2,5", true, 1e9, true).valid);
    QLocale::setDefault(before);
}

TEST_F(Multiview, ABadTextKeepsItsWindowAndIsReportedOnce) {
    const IQXJob& job = addTimed("Job", iint(0, 9), iint(0, 20), iint(3));
    settle();
    table().edit(rowOf(job), 1);
    QTest::keyClicks(editor(), "9 - 2");
    // Closing first tries to store the text. As this fails, the window stays, with its editor.
    frame->close();
    settle();
    EXPECT_EQ(boxes->said, QStringList(desktop::GetText(txReversedBounds)));
    ASSERT_NE(editor(), nullptr);
    // Saving meets the same bad text and reports it a second time, but doesn't go on to its own
    // question.
    EXPECT_FALSE(app().SaveAllModified()) << "the program stays open, too";
    EXPECT_EQ(boxes->said.size(), 2) << "and asks nothing";
    ASSERT_NE(editor(), nullptr);
    app().closeWorkspace(); // without a question
    settle();
    // Closing without a question drops the text silently. The window is gone by now, so frame and
    // job must not be used.
    EXPECT_EQ(boxes->said.size(), 2);
}

TEST_F(Multiview, ColumnsFollowTheirValuesUnlessTheUserHasChosen) {
    IQXJob& job = addTimed("Job", iint(1), iint(2), iint(1));
    settle();
    auto& header = *table().findChild<QHeaderView*>();
    // Compares the width of the text as it is shown now with the cell's, so it has to be called
    // after settle().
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
    // The column also shrinks with its value, back to exactly the width that it had before.
    EXPECT_EQ(header.sectionSize(1), narrow);

    // A width set at the header counts as the user's choice. Neither a longer value nor another
    // row may change it after that.
    header.resizeSection(2, 200);
    job.getSlots().getAt(finishSlot)->setValue(TIValue(iint(100'000'000, 200'000'000)));
    addTimed("Other", iint(1), iint(2), iint(1));
    settle();
    EXPECT_EQ(header.sectionSize(2), 200);
}

TEST_F(Multiview, TheEdgeOfAColumnStaysUnderTheMouse) {
    addTimed("Job", iint(1), iint(2), iint(1));
    auto& header = *table().findChild<QHeaderView*>();
    const auto check = [&] {
        settle();
        // Once wider and once narrower. Each round starts at the edge's present place, which the
        // round before has moved.
        for (const int way : {30, -20}) {
            // The edge that belongs to column 1 is the last pixel before column 2 begins.
            const QPoint edge(header.sectionViewportPosition(2) - 1, header.height() / 2), there = edge + QPoint(way, 0);
            drag(*header.viewport(), edge, there);
            EXPECT_EQ(header.sectionViewportPosition(2) - 1, there.x());
            // A new job makes the window lay out its columns again, which must not move the edge
            // after the drag.
            project->createJob(nullptr);
            settle();
            EXPECT_EQ(header.sectionViewportPosition(2) - 1, there.x()) << "later";
        }
    };
    check();
    project->createQuantity(nullptr); // whose columns need more room than these
    check();
}

TEST_F(Multiview, LongNamesAreToldApartByTheirEnds) {
    // The names share 200 characters, more than the column shows. If they were cut off at the end,
    // both cells would look the same.
    const std::string begin(200, 'x');
    const IQXJob &ground = addTimed((begin + "_ground").c_str(), iint(1), iint(2), iint(1)),
                 &first = addTimed((begin + "_first").c_str(), iint(1), iint(2), iint(1));
    settle();
    const auto shown = [&](const IQXJob& job) { return table().grab(table().getCellRect(rowOf(job), 0)).toImage(); };
    EXPECT_NE(shown(ground), shown(first));
}

TEST_F(Multiview, AnEditorCanBeLeftAfterAFailure) {
    int ended = 0;
    // The editor is built without a cell, so that its first function can fail with an exception.
    // The second counts how often it ends. The table is its parent and owns it.
    auto* failing = new QXUIInPlaceEdit(
        "old", QRect(0, 0, 90, 20),
        {[](const QString&) -> bool { throw std::runtime_error("no room"); }, [&](QXUIInPlaceEdit::End) { ++ended; }},
        &table());
    QTest::keyClicks(failing, "new");
    table().setFocus(); // takes the text over by itself, which fails
    // The editor takes the focus back, so the text isn't lost and can be corrected or dropped.
    EXPECT_TRUE(failing->hasFocus());
    EXPECT_TRUE(boxes->said.back().contains("no room"));
    EXPECT_EQ(ended, 0);
    QTest::keyClick(failing, Qt::Key_Escape);
    // Escape doesn't store anything, so it gets out even though storing fails, and the end is
    // reported once.
    EXPECT_EQ(ended, 1);
}

TEST_F(Multiview, ColumnsAreTheSlotsOfAllRows) {
    IQXClass& own = project->createClass(project->getMainJob().getBaseClass());
    own.addSlot(vkCommon, vtInteger).setName("Cost");
    IQXJob &plain = addTimed("Plain", iint(1), iint(2), iint(1)), &priced = project->createJob(&own);
    // The inherited slots are start, finish and duration at 0 to 2, so Cost is at 3. In the table
    // it is one further, as column 0 is the name.
    priced.getSlots().getAt(3)->setValue(TIValue(7));
    settle();
    session->openMultiview(); // a window that finds the jobs there
    frame = static_cast<QXUIMultiViewFrm*>(session->GetFrames().back());
    settle();
    // The name, three inherited slots and Cost, although just one of the jobs has the last.
    ASSERT_EQ(table().getColumnCount(), 5);
    EXPECT_EQ(table().getCellText(rowOf(plain), 1), "1");
    // Plain has no such slot, so its cell stays empty instead of showing a 0.
    EXPECT_EQ(table().getCellText(rowOf(plain), 4), "");
    EXPECT_EQ(table().getCellText(rowOf(priced), 4), "7");
    for (int i = 0; i < 30; ++i) own.addSlot(vkCommon, vtInteger);
    settle();
    // Slots that are added to the class later reach the open window too: 5 + 30 = 35.
    EXPECT_EQ(table().getColumnCount(), 35);
    EXPECT_TRUE(table().needsHorizontalBar());
    EXPECT_LT(table().getBody().bottom(), table().height() - 5) << "the bar has its place at once";
    // The chart ends at the same height although the bar is the table's, or the two would show
    // different numbers of rows.
    EXPECT_EQ(table().getBody().bottom(), chart().getBody().bottom());
    project->destroyJob(priced);
    settle();
    // Priced was the only job of its class, so the 31 columns of that class go and the name and
    // three slots remain.
    EXPECT_EQ(table().getColumnCount(), 4) << "nobody's columns go";
}
