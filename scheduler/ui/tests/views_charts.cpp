// Charts and the resource diagram, by pixels at places that follow from the model.

#include "scheduler/ui/tests/support/Multiview.h"
#include "scheduler/ui/views/QXUIQDiagramView.h"

TEST_F(Multiview, BarsStandWhereTheTimesSay) {
    // Starts and finishes with one value each give a solid bar. The finish is the first moment
    // after it: 4 to 7 fills cells 4, 5 and 6.
    IQXJob& exact = addTimed("Exact", iint(4), iint(7), iint(3));
    // Above, a band covers the possible starts in cells 5 to 8 and the bar goes on from 9. Below,
    // the bar runs through cell 11 and a band covers the possible finishes in 12 to 15.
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
    // at() points to the middle of a cell. Half a cell to the left is the moment 6 itself, where
    // the milestone stands.
    EXPECT_EQ(image.pixelColor(at(third, 6) - QPoint(cell / 2, 0)), barBand);
    EXPECT_EQ(colour(third, 6), background) << "a milestone is three pixels wide";
}

TEST_F(Multiview, DraggedBarsStopAtTheirLimits) {
    IQXJob& job = addTimed("Job", iint(4, 8), iint(10, 20), iint(2, 16));
    settle();
    const int row = rowOf(job);

    // The band of starts keeps its width and stops at the origin.
    drag(chart(), at(row, 6, 0.3), at(row, 6, 0.3) - QPoint(9 * frame->getAxis().cellWidth, 0));
    // Nine cells to the left would put the starts at -5 to -1. They stop at 0 and keep their width
    // of 4.
    EXPECT_EQ(text(job, 0), "0 - 4");

    // Escape, and losing the mouse, change nothing.
    chart().setFocus();
    const std::string before = TQXDump::of(*project);
    // Not released yet, as the last argument says, so that Escape comes in the middle of the drag.
    // The release after it must find nothing to finish.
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
    // Already so after the first drag: with starts of 0 to 4 it is 10 - 4 = 6 to 20 - 0 = 20.
    // Moving both limits by 3 leaves the differences alone.
    EXPECT_EQ(text(job, 2), "6 - 20") << "longer by its earlier start, not by moving";

    // Limits that contradict each other end all the same.
    IQXJob& odd = addTimed("Odd", iint(10, 12), iint(1, 5), iint(1));
    settle();
    // It starts at 10 at the earliest but finishes by 5. Nothing is expected of the values, the
    // drag just has to return.
    drag(chart(), at(rowOf(odd), 10, 0.5), at(rowOf(odd), 2, 0.5));
}

TEST_F(Multiview, AJobThatMovesLastsAsLongAsBefore) {
    const int open = session->getSession()->getIntInf();
    const auto isValue = [](const IQXJob& job, int slot, TIInt wanted) {
        const TIInt value = job.getSlots().getAt(slot)->getValue().asIInt();
        return value.lo == wanted.lo && value.hi == wanted.hi;
    };
    // A start, a finish and the finish expected after a move by five cells. A lower limit of 0 and
    // an infinite upper limit stay as they are, but 40 becomes 45.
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
    // As at() adds half a cell, 10.5 is the right end at 11. Pulled to 13, the job lasts 13 - 8 =
    // 5.
    drag(chart(), at(rowOf(job), 10.5), at(rowOf(job), 12.5));
    EXPECT_EQ(text(job, durationSlot), "5");
    // The left end goes from 8 to 9 while the right one stays at 13, which leaves 4.
    drag(chart(), at(rowOf(job), 7.5), at(rowOf(job), 8.5));
    EXPECT_EQ(text(job, startSlot), "9");
    EXPECT_EQ(text(job, durationSlot), "4");
    EXPECT_TRUE(isValue(job, finishSlot, {0, open})) << text(job, finishSlot);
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
        // Worked out anew for each sample, since the model changes in between. The point lies
        // halfway between two amounts, so amount 1 tests the strip from 1 to 2.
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
    // No job uses the trucks and their capacity is infinite, so neither gives a height and the
    // scale ends at 1.
    const AmountScale open = AmountScale::of(trucks, nullptr, *session, diagram.getBody());
    EXPECT_EQ(open.upper, 1) << "an infinite capacity doesn't flatten the diagram";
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

TEST_F(Multiview, ChartsScrollTogether) {
    const int row = 1;
    addTimed("Far", iint(500), iint(600), iint(100));
    project->getMainJob().getSlots().getAt(finishSlot)->setValue(TIValue(iint(0, 600)));
    settle();
    chart(ResourcesRow).setFocus();
    QTest::keyClick(&chart(ResourcesRow), Qt::Key_Right);
    QTest::keyClick(&chart(ResourcesRow), Qt::Key_Right);
    QTest::keyClick(&chart(ResourcesRow), Qt::Key_Left);
    // Two steps right and one left. The keys go to the chart of resources, but the position
    // belongs to the frame and holds for the other chart too.
    EXPECT_EQ(frame->getAxis().position, 1);
    QTest::keyClick(&chart(ResourcesRow), Qt::Key_Tab);
    EXPECT_EQ(frame->GetActiveView(), &pane<QXUIQDiagramView>(DiagramRow)) << "one pane after the other";
    frame->setTimePosition(495);
    EXPECT_EQ(pixel(chart(), at(row, 499)), background);
    EXPECT_EQ(pixel(chart(), at(row, 500)), barBody);

    // The dot of a bar that is out of sight leads there.
    frame->setTimePosition(0);
    // A click in the middle of the empty line does nothing; the dot is at the edge on the side of
    // the bar.
    QTest::mouseClick(&chart(), Qt::LeftButton, {}, {chart().getBody().width() / 2, at(row, 0).y()});
    EXPECT_EQ(frame->getAxis().position, 0);
    QTest::mouseClick(&chart(), Qt::LeftButton, {}, {chart().getBody().width() - 3, at(row, 0).y()});
    // One cell before the start at 500, so the bar's beginning is in sight.
    EXPECT_EQ(frame->getAxis().position, 499);
}

TEST_F(Multiview, DraggingPastTheEdgeScrolls) {
    IQXJob& job = addTimed("Job", iint(4), iint(7), iint(3));
    settle();
    const int row = rowOf(job);
    // Held five pixels past the right edge without a release, the chart goes on scrolling by
    // itself, so the test waits for the position.
    drag(chart(), at(row, 5), {chart().width() + 5, at(row, 5).y()}, false);
    EXPECT_TRUE(QTest::qWaitFor([&] { return frame->getAxis().position >= 3; }, 2000));
    QTest::mouseRelease(&chart(), Qt::LeftButton, {}, {chart().width() + 5, at(row, 5).y()});
    const std::int64_t position = frame->getAxis().position;
    // The bar has kept up with the pointer. It was grabbed one cell after its start, and the 3
    // leaves room for that. With 20 cells in sight at position 3, the start must be at least 20.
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
    // The session gets the calendar by its path, so it is saved first. From here on times count
    // working days: Monday 0, Tuesday 1, Thursday 2, Friday 3 and the next Monday 4.
    ASSERT_TRUE(session->setCalendarUsage({true, file("week.cld"), plainDate(monday), tuDay, 5}));
    IQXJob& job = addTimed("Job", iint(0), iint(3), iint(3));
    IQXDiscrete& workers = project->createDiscrete(nullptr);
    workers.getSlots().getAt(0)->setValue(TIValue(iint(2)));
    addTimed("Dig", iint(0), iint(2), iint(2)).attachDiscrete(workers, TIValue(iint(1)));
    addTimed("Fill", iint(2), iint(3), iint(1)).attachDiscrete(workers, TIValue(iint(2)));
    settle();

    const auto& diagram = pane<QXUIQDiagramView>(DiagramRow);
    const AmountScale scale = AmountScale::of(workers, nullptr, *session, diagram.getBody());
    // The picture is taken once, when the lambda is made. Days are measured from the left edge of
    // a cell, so 2 is the line between Tuesday and Wednesday.
    const auto hasLine = [&, image = pane<QXUIQDiagramView>(DiagramRow).grab().toImage()](double day, double amount) {
        const int y = scale.yOf(0) - int(amount * scale.pixelsPerUnit());
        return image.pixelColor(int(day * frame->getAxis().cellWidth), y) == barBand;
    };
    // Dig keeps one worker busy on Monday and Tuesday, Fill two on Thursday. The outline goes 1,
    // 0, 2, and the halves sample its upright parts: 0.5 on the way down and 1.5 on the way up.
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
    // Saturday, where no outline is drawn. Sunday must look the same, and the outline covers the
    // three days from Monday on.
    const QColor beside = pixel(chart(), at(row, 5));
    EXPECT_EQ(pixel(chart(), at(row, 6)), beside);
    for (const int day : {7, 8, 9}) EXPECT_NE(pixel(chart(), at(row, day)), beside);
    QTest::mouseRelease(&chart(), Qt::LeftButton, {}, at(row, 7));
    // Calendar day 7 is working day 4, because one Wednesday and a weekend are left out. Three
    // working days later it finishes at 7.
    EXPECT_EQ(text(job, 0), "4");
    EXPECT_EQ(text(job, 1), "7");
    EXPECT_EQ(text(job, 2), "3");
}

TEST_F(Multiview, BarsBeginBetweenTheHoursWhereWorkDoes) {
    QXUICalendar calendar;
    calendar.workingDays.fill(true);
    // Nine hours of work a day, in minutes since midnight, with a break of half an hour at noon.
    calendar.workingHours = {{8 * 60, 12 * 60}, {12 * 60 + 30, 17 * 60 + 30}};
    ASSERT_TRUE(calendar.OnSaveDocument(file("halves.cld")));
    ASSERT_TRUE(session->setCalendarUsage({true, file("halves.cld"), plainDate({2026, 1, 5}), tuHour, 5}));
    // Four hours fill the morning, so the job begins after the break, 4.5 hours past eight, and
    // ends at 6.5.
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

    // One and a half cells to the right count as one hour.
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

TEST_F(Multiview, TheTimescaleCanBeCoarser) {
    ASSERT_TRUE(countHours());
    // A working day has 23 hours here, so this runs from the start of day 2 to the start of day 4.
    IQXJob& job = addTimed("Job", iint(2 * 23), iint(4 * 23), iint(2 * 23));
    settle();
    EXPECT_EQ(frame->getAxis().unitsPerCell, 1);
    withDialog([&] { return app().Execute(cmdTimescale); },
               [](QDialog& dialog) {
                   // The boxes are told apart by their number of entries, so another box in the
                   // dialog would be set as well.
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
    // The plan may now take 60 * 23 = 1380 hours. The units are chosen for a window as it opens,
    // so a new one is needed.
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
    // Three times what the maximised window shows still isn't enough for coarser units.
    project->getMainJob().getSlots().getAt(finishSlot)->setValue(TIValue(iint(3 * shown)));
    // Opened without settle() in between, so the second is asked for before events of the first
    // are handled.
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
