// What the panes of a project window share: rows, selection, room and menus.

#include "scheduler/ui/tests/support/Multiview.h"
#include "scheduler/ui/views/QXUIQDiagramView.h"

#include <QSplitter>

// Finds the selected row in screenshots of both panes and compares its top edge in the frame's
// coordinates, because the two panes need not begin at the same height.
TEST_F(Multiview, RowsOfTableAndChartAreOneLine) {
    for (int i = 0; i < 40; ++i) addTimed("Job", iint(i), iint(i + 2), iint(2));
    project->getMainJob().getSlots().getAt(finishSlot)->setValue(TIValue(iint(0)));
    settle();
    frame->setTimePosition(200); // beside all bars
    // With the main job there are 41 rows, so 100 asks for more scrolling than there is. The row
    // to select is therefore counted from getTop(), not from the requested number.
    for (const int scrolled : {0, 17, 100}) {
        frame->setTopRow(JobsRow, scrolled);
        const int row = frame->getRows(JobsRow).getTop() + 2;
        frame->selectRow(JobsRow, row);
        // The search below looks for the palette's highlight colour, which depends on the state of
        // the widget, so the table gets the focus before it is grabbed.
        table().setFocus();
        const QImage left = table().grab().toImage(), right = chart().grab().toImage();
        const QColor selected = table().palette().color(QPalette::Highlight);
        int leftTop = 0, rightTop = 0;
        while (leftTop < left.height() && left.pixelColor(left.width() - 30, leftTop) != selected) ++leftTop;
        const int emptyX = right.width() / 2;
        // A grid line differs from the background as well, but has another colour three pixels
        // further down. The fill of a selected row still has the same one there.
        const auto isFilled = [&](int y) { // and no line of the grid
            const QColor colour = right.pixelColor(emptyX, y);
            return colour != background && right.pixelColor(emptyX, y + 3) == colour;
        };
        // The search begins below the ruler, whose colours would otherwise count as a filled row.
        rightTop = chart().getBody().top();
        while (rightTop + 3 < right.height() && !isFilled(rightTop)) ++rightTop;
        // Without this, a highlight that isn't found would leave leftTop at the image's height,
        // and the comparison would be about nothing.
        ASSERT_LT(leftTop, left.height());
        EXPECT_EQ(table().mapTo(frame, QPoint(0, leftTop)).y(), chart().mapTo(frame, QPoint(0, rightTop)).y());
        EXPECT_EQ(table().getBody().bottom(), chart().getBody().bottom());
    }
}

// Rows are looked up through rowOf() after each change, because usages that open or jobs that go
// shift the rows below them.
TEST_F(Multiview, OpenRowsAndSelectionOutliveHiddenPanesAndChanges) {
    IQXResource& lathe = project->createResource(nullptr);
    IQXJob& cut = addTimed("Cut", iint(0), iint(3), iint(3));
    IQXJob& drill = addTimed("Drill", iint(3), iint(5), iint(2));
    IQXJob& paint = addTimed("Paint", iint(5), iint(6), iint(1));
    cut.attachResource(lathe, true, nullptr, nullptr);
    settle();

    const QRect cell = table().getCellRect(rowOf(cut), 0);
    // Six pixels from the left edge of the first column is where a click opens the row, rather
    // than just selecting it.
    QTest::mouseClick(&table(), Qt::LeftButton, {}, {cell.left() + 6, cell.center().y()});
    const int withUsage = frame->getRows(JobsRow).getCount();
    EXPECT_EQ(withUsage, 5) << "main job, three jobs, one usage";
    // The row under Cut is its usage, and time 1 lies within Cut's 0 to 3.
    EXPECT_EQ(pixel(chart(), at(rowOf(cut) + 1, 1)), QColor(0, 0, 255)) << "the chart shows when the lathe is used";

    frame->selectRow(JobsRow, rowOf(drill));
    // Each command comes twice, so a pane that is hidden by the first is back after the second.
    // The number of rows is checked in both states.
    for (const int command : {cmdJobsTable, cmdJobsTable, cmdGanttChart, cmdGanttChart}) {
        ASSERT_TRUE(app().Execute(command));
        settle();
        EXPECT_EQ(frame->getRows(JobsRow).getCount(), withUsage);
    }
    addTimed("Later", iint(9), iint(10), iint(1));
    cut.attachResource(project->createResource(nullptr), true, nullptr, nullptr);
    settle();
    // One row is the new job. The other is the second usage of Cut, which shows at once because
    // Cut is still open: 5 + 2 = 7.
    EXPECT_EQ(frame->getRows(JobsRow).getCount(), withUsage + 2);
    // The new usage stands above Drill and pushes it down by one, so a selection kept as a mere
    // row number would now be at the wrong row.
    EXPECT_EQ(rowOf(drill), frame->getRows(JobsRow).getSelected());

    // The command goes to the pane with the focus, which has to be the one where Drill is
    // selected.
    table().setFocus();
    ASSERT_TRUE(app().Execute(cmdDelete));
    settle();
    // The selection passes to the job that followed the deleted one, so drill must not be used
    // from here on.
    EXPECT_EQ(rowOf(paint), frame->getRows(JobsRow).getSelected());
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
    // The usages stand below the job in the order in which they were attached: the resource, the
    // pool, then the quantity.
    for (int below = 1; below <= 3; ++below) {
        const int row = rowOf(job) + below;
        // The casts give both panes one type, without which the braced list has no element type.
        for (QWidget* pane : {static_cast<QWidget*>(&table()), static_cast<QWidget*>(&chart())}) {
            // The height comes from the table for both panes, which works because their rows are
            // at the same level.
            const QStringList entries = menuAt(*pane, {20, table().getCellRect(row, 0).center().y()});
            EXPECT_TRUE(entries.contains("&Dismiss") && entries.contains("&Resource Properties"))
                << below << ": " << entries.join('|').toStdString();
            // Only the third row uses a quantity, and so has a consumer whose properties can be
            // shown.
            EXPECT_EQ(entries.contains("&Consumer Properties"), below == 3);
        }
    }
}

TEST_F(Multiview, RoomGoesWhereItIsNeededUntilTheUserDecides) {
    // Together with the main job these are 15 rows, the number that has to fit below.
    for (int i = 0; i < 14; ++i) addTimed("Job", iint(2), iint(6), iint(4));
    project->createResource(nullptr);
    settle();
    EXPECT_GE(table().getRowsPerPage(), 15) << "the resources and the diagram have room to spare";
    IQXDiscrete& workers = project->createDiscrete(nullptr);
    settle();
    // The diagram now has something to show, but may not take its room from rows that need theirs.
    EXPECT_GE(table().getRowsPerPage(), 15);
    auto& diagram = pane<QXUIQDiagramView>(DiagramRow);
    EXPECT_EQ(diagram.getSelectedObject(), &workers) << "the diagram isn't blank before somebody selects";
    EXPECT_GT(diagram.height(), 150);

    auto* rows = dynamic_cast<QSplitter*>(frame->widget());
    // A splitter's handle 0 is hidden, so handle 1 is the one between the upper two rows.
    const int before = rows->handle(1)->y();
    const QPoint grip = rows->handle(1)->rect().center();
    drag(*rows->handle(1), grip, grip - QPoint(0, 100));
    // The position is read back instead of calculated, since minimum sizes may stop the drag
    // before its full 100 pixels.
    const int chosen = rows->handle(1)->y();
    ASSERT_LT(chosen, before);
    // A sixteenth row would be a reason to give the table more room, but the position that was
    // dragged has to stay.
    addTimed("Job", iint(2), iint(6), iint(4));
    settle();
    EXPECT_EQ(rows->handle(1)->y(), chosen);
}

TEST_F(Multiview, LettersFindARow) {
    // The interval belongs to the whole application, so it is put back at the end, or later tests
    // would search with an endless one.
    const int interval = QApplication::keyboardInputInterval();
    IQXJob *saw = &addJob(*session, "Saw", 1), *sand = &addJob(*session, "Sand", 1), *oil = &addJob(*session, "Oil", 1);
    settle();
    // Types the keys and returns the object that is selected afterwards. A letter within the pause
    // continues the search, a later one begins a new one.
    const auto type = [&](const char* keys, int pause) {
        QApplication::setKeyboardInputInterval(pause);
        QTest::keyClicks(&table(), keys);
        return frame->getRows(JobsRow).getObject(frame->getRows(JobsRow).getSelected());
    };
    constexpr int endless = 1000000;
    EXPECT_EQ(type("san", endless), sand);
    // Waiting 5 ms exceeds the pause of 1 ms that the next call sets, so "o" isn't added to "san".
    QTest::qWait(5);
    EXPECT_EQ(type("o", 1), oil);
    QTest::qWait(5);
    EXPECT_EQ(type("s", 1), saw) << "from the top again";
    // The same letter again, without a pause, goes from Saw to Sand instead of looking for a name
    // that begins with "ss".
    EXPECT_EQ(type("s", endless), sand) << "the next one";
    // A search without a result leaves the selection where it was.
    EXPECT_EQ(type("x", endless), sand) << "there is none";
    QApplication::setKeyboardInputInterval(interval);
}

TEST_F(Multiview, PlusAndMinusOpenAndCloseRows) {
    IQXResource& lathe = project->createResource(nullptr);
    IQXJob& job = addTimed("Job", iint(2), iint(6), iint(4));
    job.attachResource(lathe, true, nullptr, nullptr);
    IQXJob& last = addTimed("Last", iint(2), iint(6), iint(4));
    settle();
    // Measured while Job is closed. Its single usage moves Last down by one when it opens, and
    // back when it closes.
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
    // More rows than the window shows, so the last job is at the lower edge when it is selected
    // and its two usages would open out of sight.
    for (int i = 0; i < 60; ++i) last = &project->createJob(nullptr);
    last->attachResource(project->createResource(nullptr), true, nullptr, nullptr);
    last->attachResource(project->createResource(nullptr), true, nullptr, nullptr);
    settle();
    const int row = rowOf(*last);
    frame->selectRow(JobsRow, row);
    frame->openRow(JobsRow, row);
    settle();
    // The row itself is checked too, as scrolling to its usages may not push it out at the top.
    for (const int shown : {row, row + 1, row + 2})
        EXPECT_TRUE(table().getBody().contains(table().getCellRect(shown, 0).center())) << shown - row;
}

TEST_F(Multiview, WhatSomebodyAddsIsSelected) {
    for (int i = 0; i < 60; ++i) project->createJob(nullptr);
    // The command opens a dialog, in which the second function types the name and confirms it with
    // Return. The result is settled before anything is checked.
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
    // Assigning needs a job as well as a resource, so selecting Torch may not have cost Weld its
    // selection.
    EXPECT_TRUE(app().Query(cmdAssignResource).enabled) << "to the new job";

    tree().setFocus();
    add(cmdAddJob, "Polish");
    EXPECT_EQ(tree().currentItem()->text(0), "Polish") << "where somebody works in the tree";

    // A schedule's window doesn't show what is new.
    for (const bool inTree : {false, true}) {
        // The focus starts in another table, so that finding it in the jobs table below shows that
        // adding the job has moved it there.
        table(ResourcesRow).setFocus();
        session->openMultiview(&project->createSolution(false));
        settle();
        if (inTree) tree().setFocus();
        add(cmdAddJob, inTree ? "Paint" : "Grind");
        // The variable frame still means the project's window here, although the schedule's window
        // was opened last. The project's window has to come to the front, where the new job can be
        // seen.
        EXPECT_EQ(app().getActiveFrame(), frame);
        EXPECT_TRUE(inTree ? tree().hasFocus() : table().hasFocus());
    }
}

TEST_F(Multiview, ASchedulesWindowComparesAndChangesNothing) {
    // The project leaves the start between 0 and 10 and the finish between 4 and 14, while the
    // schedule fixes them at 3 and 7. Time 4 is thus in both bars, and time 8 in the project's
    // alone.
    IQXJob& job = addTimed("Job", iint(0, 10), iint(4, 14), iint(4));
    IQXSolution& solution = project->createSolution(false);
    solution.createValues();
    solution.createUsages();
    solution.findObject(*job.getSlots().getAt(startSlot))->asIInt(iint(3));
    solution.findObject(*job.getSlots().getAt(finishSlot))->asIInt(iint(7));
    settle();
    session->openMultiview(&solution);
    // The new window is the last in the list. From here on, the checks go to it instead of the
    // project's window.
    frame = static_cast<QXUIMultiViewFrm*>(session->GetFrames().back());
    frame->showMaximized();
    settle();

    const int row = rowOf(job);
    EXPECT_EQ(pixel(chart(), at(row, 4)), barBody);
    EXPECT_EQ(pixel(chart(), at(row, 8, 0.5)), QColor(195, 195, 255)) << "the project's own bar behind it";
    ASSERT_TRUE(app().Execute(cmdComparison));
    // The command has switched the comparison off, so nothing is left at time 8.
    EXPECT_EQ(pixel(chart(), at(row, 8, 0.5)), background);

    // A dump of the whole project also shows changes that no single check below would look for.
    const std::string before = TQXDump::of(*project);
    // Dragging the bar and pressing F2 are two ways to change a job in the project's own window.
    drag(chart(), at(row, 4), at(row, 8));
    frame->selectRow(JobsRow, row);
    QTest::keyClick(&table(), Qt::Key_F2);
    EXPECT_EQ(editor(), nullptr);
    EXPECT_FALSE(app().Query(cmdDelete).enabled);
    EXPECT_TRUE(app().Query(cmdProperties).enabled);
    EXPECT_EQ(TQXDump::of(*project), before);

    const std::size_t windows = session->GetFrames().size();
    project->destroySolution(solution);
    // The schedule takes its window along, which is the one that frame points to, so frame is of
    // no use after this.
    settle();
    EXPECT_EQ(session->GetFrames().size(), windows - 1);
}

TEST_F(Multiview, MenusOfferWhatSuitsTheRow) {
    IQXJob& job = addTimed("Job", iint(4), iint(7), iint(3));
    IQXResource& lathe = project->createResource(nullptr);
    settle();
    const int row = rowOf(job);
    const QStringList onJob = menuAt(chart(), at(row, 1));
    // Opening the menu in the chart also selects the row, so its commands apply to the job under
    // the mouse.
    EXPECT_EQ(frame->getRows(JobsRow).getSelected(), row);
    EXPECT_TRUE(onJob.contains("Assign &Resource...")) << onJob.join('|').toStdString();
    EXPECT_TRUE(onJob.contains("&Delete"));
    // Five rows further down there is no job, so nothing is offered that would need one.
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
    // Makes sure that the later refusal comes from the lost schedule and not from a command that
    // was disabled anyway.
    ASSERT_TRUE(app().Query(cmdTimescale).enabled);
    // There is deliberately no settle() after this: the command has to arrive while the window is
    // still there and its schedule is not.
    project->destroySolution(solution);
    // If the command did open its dialog, Execute() would wait in it for good. The timer closes
    // it, so the test fails instead of hanging.
    QTimer::singleShot(100, [] {
        if (auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget())) dialog->accept();
    });
    EXPECT_FALSE(app().Execute(cmdTimescale));
}
