// Typed texts and dates become values, and what nobody touched keeps its last bit.

#include "scheduler/model/TQXUid.h"
#include "scheduler/ui/dialogs/DateField.h"
#include "scheduler/ui/dialogs/editors.h"
#include "scheduler/ui/session/editing.h"
#include "scheduler/ui/tests/support/DialogUser.h"

#include <QLabel>

#include <algorithm>

// Each refusal has the id of the text the user gets to see, so a row of the table below names both
// the outcome and the message. Zero is left for accepted input.
enum Refusal { lowAboveHigh = txReversedBounds, incorrectValue = txIncorrectValue, valueMissing = txValueMissing };

TEST_F(Program, TypedTextsBecomeValues) {
    QXUISession& session = newProject();
    // An integer interval and a real one have different numbers for infinity, so the rows need
    // both.
    const double whole = session.getTime().getIntInf(), real = session.getTime().getRealInf();
    const TIValue open(TIInt{0, int(whole)}), slot(iint(1, 9)), amount(ireal(0.123456, 7)), count(5), price(2.5);
    struct Case {
        TIValue before;
        const char* keys; // Tab leads from the lower to the upper bound
        // Stays empty in the rows with a refusal, because there the value from before is what must
        // be found.
        TIReal after;
        int refusal = 0;
    };
    // A bound nobody touched follows only while it is infinite: "8" turns [0, INF] into [8, 8],
    // but "10" on [1, 9] meets the finite 9 and is refused. A "~" leaves its field without a
    // value: beside a finite bound it takes that number, beside an infinite one or another "~" the
    // interval is infinite both ways, and a plain count is refused as missing. A word may follow
    // the number, so "12 days" is 12 here.
    const Case cases[] = {
        {open, "8", {8, 8}},
        {open, "0", {0, 0}}, // though that stood there
        {open, "0\tINF", {0, whole}},
        {open, "8\tINF", {8, whole}},
        {open, "\t8", {0, 8}},
        {slot, "5\t~", {5, 5}},
        {slot, "~\t7", {7, 7}},
        {slot, "~\t~", {-whole, whole}},
        {slot, "-INF\t~", {-whole, whole}},
        {slot, "- inf\t3", {-whole, 3}},
        {slot, "2\tINF", {2, whole}},
        {slot, "000\t12 days", {0, 12}},
        {slot, "10\t3", {}, lowAboveHigh},
        {slot, "10", {}, lowAboveHigh}, // above the bound that was there
        {slot, "abc", {}, incorrectValue},
        {slot, "1.5", {}, incorrectValue},
        {slot, "1,5", {}, incorrectValue},
        {slot, "1 000", {}, incorrectValue},
        {slot, "2147483648", {}, incorrectValue},
        {slot, "2147483647", {}, incorrectValue}, // would read as infinite
        {slot, "-2147483648", {}, incorrectValue},
        {slot, "00000000000000000005", {}, incorrectValue},
        {amount, "\t8", {0.123456, 8}},
        {amount, "1e-3\t0.5", {0.001, 0.5}},
        {amount, "-INF\tinf", {-real, real}},
        {amount, "1,5", {}, incorrectValue},
        {amount, "0.0\t0 kg", {0, 0}},
        {amount, "nan", {}, incorrectValue},
        {amount, "1e400", {}, incorrectValue},
        {count, "-3", {-3, -3}},
        {count, "INF", {}, incorrectValue},
        {count, "2147483647", {}, incorrectValue},
        {count, "~", {}, valueMissing},
        {price, "00", {0, 0}},
        {price, "INF", {}, incorrectValue},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.keys);
        // A fresh variable of the type of the value before, so that no row sees what an earlier
        // one left.
        IQXVariable& variable = session.getProject()->createVariable(vkCommon, TQXVariableType(each.before.getType()));
        variable.setValue(each.before);
        // The messages are counted per row further down, so those of the row before have to go.
        boxes->said.clear();
        // The first function opens the dialog and its result comes back from withDialog; the
        // second acts as the user meanwhile. The "\r" added to the keys is the Enter that
        // confirms.
        const bool accepted = withDialog([&] { return runVariableValue(variable, session, nullptr, false); },
                                         [&](QDialog&) { press(QLatin1String(each.keys) + "\r"); });
        EXPECT_EQ(accepted, each.refusal == 0);
        // A refusal must leave the variable as it was. As a real interval, a plain number such as
        // the count 5 is compared as [5, 5].
        const TIReal wanted = accepted ? each.after : each.before.asIReal();
        const TIReal found = variable.getValue().asIReal();
        // Finite bounds are compared with == and no tolerance: the 0.123456 that "\t8" leaves
        // alone would fail if it were rounded on its way through the field. The sign of the
        // product keeps -INF and INF apart.
        const auto sameBound = [&](double a, double b) { return a == b || (std::abs(a) >= whole && a * b > 0); };
        EXPECT_TRUE(sameBound(found.lo, wanted.lo) && sameBound(found.hi, wanted.hi)) << found.lo << " " << found.hi;
        // Exactly one message for a refusal and none otherwise. It has to be an ASSERT, since the
        // first message is read below.
        ASSERT_EQ(boxes->said.size(), accepted ? 0 : 1);
        if (accepted) continue;
        // Only the beginning is compared, so the message may go on with details.
        EXPECT_TRUE(boxes->said[0].startsWith(desktop::GetText(each.refusal)));
    }
}

TEST_F(Program, TimesAreDatesOfTheCalendar) {
    QXUICalendar calendar;
    calendar.workingDays = {true, true, true, true, true, false, false};
    // Minutes since midnight. Nine working hours a day are the base of all numbers below: counted
    // from Monday at eight, Monday's end is 9, Tuesday at ten is 11 and Tuesday's end is 18.
    calendar.workingHours = {{8 * 60, 17 * 60}};
    // The session gets the calendar by its file name, so it has to be saved before it is used.
    ASSERT_TRUE(calendar.OnSaveDocument(file("office.cld")));
    QXUISession& session = newProject();
    const QDateTime monday = plainDate({2024, 3, 4});
    session.setCalendarUsage({true, file("office.cld"), monday, tuHour, 5});
    ASSERT_TRUE(session.getTime().usesCalendar());
    const int infinity = session.getTime().getIntInf();
    IQXVariable& time = session.getProject()->createVariable(vkTime, vtIntervalInteger);

    // Sets the interval, lets the change act on the two date fields, confirms with Enter and
    // returns what the variable holds then. After a refusal that is the interval from before, so a
    // test for a refusal expects its own input back.
    const auto edit = [&](TIInt before, const std::function<void(DateField & lower, DateField & upper)>& change) {
        time.setValue(TIValue(before));
        boxes->said.clear();
        withDialog([&] { return runVariableValue(time, session, nullptr, false); },
                   [&](QDialog& dialog) {
                       const auto dates = findDates(dialog);
                       ASSERT_EQ(dates.size(), 2u);
                       change(*dates[0], *dates[1]);
                       // Enter goes to the widget the change left focused, not to a fixed field.
                       QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
                   });
        const TIInt after = time.getValue().asIInt();
        return std::pair(after.lo, after.hi);
    };
    // From its first part on, as somebody types a whole date.
    const auto retype = [&](DateField& field, const QDateTime& date) {
        // Home puts the cursor on the first part of the date; without it the digits would go into
        // whichever part was current. The pattern is the session's own, so the text has the form
        // the field expects.
        field.setFocus();
        QTest::keyClick(&field, Qt::Key_Home);
        QTest::keyClicks(&field, date.toString(session.getTime().getDateTimePattern()));
    };
    // Counts calendar days from the Monday and hours from midnight, not working time: at(1, 10) is
    // Tuesday at ten, which the project counts as 11.
    const auto at = [&](int days, int hour) { return monday.addDays(days).addSecs(hour * 3600); };
    using Times = std::pair<int, int>;

    // Confirming without a change must not move anything, though 9 is both the end of Monday and
    // the beginning of Tuesday.
    EXPECT_EQ(edit({-infinity, 9}, [](auto&, auto&) {}), Times(-infinity, 9));
    // Tuesday at ten: nine hours of Monday and two more.
    EXPECT_EQ(edit({-infinity, 9},
                   [&](auto& lower, auto& upper) {
                       EXPECT_EQ(lower.text(), "-INF");
                       retype(upper, at(1, 10));
                   }),
              Times(-infinity, 11));
    // Both keys go to whatever has the focus when the dialog opens. They make the lower bound
    // infinite and leave the 9 alone.
    EXPECT_EQ(edit({3, 9}, [](auto&, auto&) { press("\b "); }), Times(-infinity, 9));
    EXPECT_EQ(edit({3, infinity}, [&](auto& lower, auto&) { retype(lower, at(0, 9)); }), Times(1, infinity));

    // Who types on the mark means the date.
    const QString later = at(1, 10).toString(session.getTime().getDateTimePattern());
    // Tab leads to the upper bound, once while it is infinite and once while it shows a date. The
    // same keys must give 11 both times.
    EXPECT_EQ(edit({3, infinity}, [&](auto&, auto&) { press('\t' + later); }), Times(3, 11));
    EXPECT_EQ(edit({3, 9}, [&](auto&, auto&) { press('\t' + later); }), Times(3, 11));

    // The click goes to the window at the place of the field, so Qt itself finds the widget under
    // the mouse, as with a real one. Sent straight to the field, it would skip that search.
    const auto clickAndType = [&](auto&, DateField& upper) {
        QWidget& dialog = *upper.window();
        QTest::mouseClick(dialog.windowHandle(), Qt::LeftButton, {}, upper.mapTo(&dialog, upper.rect().center()));
        retype(upper, at(1, 10));
    };
    EXPECT_EQ(edit({3, infinity}, clickAndType), Times(3, 11)) << "also who clicks on it while it is infinite";

    // A bound that becomes finite begins at the other one.
    const auto mark = [](auto&, auto& upper) { upper.parentWidget()->template findChild<QCheckBox*>()->click(); };
    EXPECT_EQ(edit({3, infinity}, mark), Times(3, 3));
    // The order matters: the lower bound is typed first, so the mark has to take the 11 in the
    // field and not the 3 the variable still holds.
    EXPECT_EQ(edit({3, infinity},
                   [&](auto& lower, auto& upper) {
                       retype(lower, at(1, 10));
                       mark(lower, upper);
                   }),
              Times(11, 11))
        << "where that lies now";

    // Friday at nine is four days of nine hours and one more, 37, far above the upper bound 9.
    EXPECT_EQ(edit({3, 9}, [&](auto& lower, auto&) { retype(lower, at(4, 9)); }), Times(3, 9));
    EXPECT_EQ(boxes->said, QStringList(desktop::GetText(lowAboveHigh)));
    // The Friday before lies ahead of the project's first day, so there is no number for it. The
    // message names the day the project begins on.
    EXPECT_EQ(edit({3, 9}, [&](auto& lower, auto&) { retype(lower, at(-3, 9)); }), Times(3, 9));
    EXPECT_TRUE(boxes->said.join(' ').endsWith("begins on " + session.getTime().timeText(0, vkTime, true)));

    // One date moves as one, until its bounds are told apart.
    EXPECT_EQ(edit({9, 9}, [&](auto& lower, auto&) { retype(lower, at(1, 10)); }), Times(11, 11));
    // Typing into the upper field separates the two, so the lower one then moves to 1 alone and
    // the 11 stays.
    EXPECT_EQ(edit({9, 9},
                   [&](auto& lower, auto& upper) {
                       retype(upper, at(1, 10));
                       retype(lower, at(0, 9));
                   }),
              Times(1, 11));

    // What is due on Tuesday may take all of it, also when that is typed over everything.
    IQXJob& job = addJob(session, "Job", 9);
    // Only a date is typed, so the finish falls on the end of Tuesday's work, 2 * 9 = 18. The
    // lower bound stays at 0 or 3, but [5, 5] is one date and moves as a whole.
    for (const auto& [before, after] :
         {std::pair(Times(0, infinity), Times(0, 18)), {{3, 5}, {3, 18}}, {{5, 5}, {18, 18}}}) {
        job.getSlots().getAt(finishSlot)->setValue(TIValue(TIInt{before.first, before.second}));
        withDialog([&] { return runStructProperties(job, session, nullptr, finishSlot, false); },
                   [&, isOpen = before.second == infinity](QDialog&) {
                       // An infinite bound is typed on as it stands; a finite one is selected
                       // completely first, so the date replaces the hour as well.
                       if (!isOpen) QTest::keyClick(QApplication::focusWidget(), Qt::Key_A, Qt::ControlModifier);
                       // The first ten characters are the date without its hour.
                       press(later.left(10) + '\r');
                   });
        const TIInt finish = job.getSlots().getAt(finishSlot)->getValue().asIInt();
        EXPECT_EQ(Times(finish.lo, finish.hi), after);
    }

    // Until midnight, if people work so long.
    calendar.workingHours = {{8 * 60, endOfDay}};
    ASSERT_TRUE(calendar.OnSaveDocument(file("late.cld")));
    session.setCalendarUsage({true, file("late.cld"), monday, tuHour, 5});
    job.getSlots().getAt(finishSlot)->setValue(TIValue(TIInt{0, infinity}));
    withDialog([&] { return runStructProperties(job, session, nullptr, finishSlot, false); },
               [&](QDialog&) { press(later.left(10) + "\t\r"); });
    // Sixteen hours a day from eight to midnight, and Tuesday is the second day: 2 * 16 = 32.
    EXPECT_EQ(job.getSlots().getAt(finishSlot)->getValue().asIInt().hi, 32);
    boxes->said.clear();
    withDialog([&] { return runStructProperties(job, session, nullptr, finishSlot, false); },
               [&](QDialog&) { press(later.left(10) + " 10:30\r"); });
    // With value(0), a missing message is an empty text and a failed test, not an access beyond
    // the list.
    EXPECT_TRUE(boxes->said.value(0).contains("full hours")) << "nobody types minutes in vain";
    calendar.workingHours = {{8 * 60, 17 * 60}};
    // Only Tuesday works until midnight now, the other days end at 17:00 again. Its end is
    // therefore 9 + 16 = 25.
    calendar.exceptions = {{at(1, 0).date(), QXUIExceptionDate::OwnHours, true, {{8 * 60, endOfDay}}}};
    ASSERT_TRUE(calendar.OnSaveDocument(file("late.cld")));
    session.setCalendarUsage({true, file("late.cld"), monday, tuHour, 5});
    // 23:59 counts as the end of that day and gives 25, although other minutes such as 10:30 are
    // refused in a project of hours.
    const std::pair<const char*, bool> ways[] = {{" 23:59\r", false}, {"\r", false}, {"\r", true}};
    for (const auto& [rest, isTypedOver] : ways) { // a day has its own end, also when no time is typed
        job.getSlots().getAt(finishSlot)->setValue(TIValue(TIInt{0, 9}));
        withDialog([&] { return runStructProperties(job, session, nullptr, finishSlot, false); },
                   [&, rest = rest, isTypedOver = isTypedOver](QDialog&) {
                       if (isTypedOver) QTest::keyClick(QApplication::focusWidget(), Qt::Key_A, Qt::ControlModifier);
                       press(later.left(10) + rest);
                   });
        EXPECT_EQ(job.getSlots().getAt(finishSlot)->getValue().asIInt().hi, 25) << rest << isTypedOver;
    }
    // Starts from the 25 the loop left. Down takes the date from Tuesday to Monday, and the finish
    // becomes Monday's own end, 9.
    withDialog([&] { return runStructProperties(job, session, nullptr, finishSlot, false); },
               [&](QDialog&) {
                   QTest::keyClick(QApplication::focusWidget(), Qt::Key_Down);
                   press("\r");
               });
    EXPECT_EQ(job.getSlots().getAt(finishSlot)->getValue().asIInt().hi, 9) << "one day back";
    // Back to days of nine hours, on which the 18 below rests.
    session.setCalendarUsage({true, file("office.cld"), monday, tuHour, 5});

    // So it is for who goes there by the label's letter and types at once.
    job.getSlots().getAt(finishSlot)->setValue(TIValue(TIInt{0, infinity}));
    withDialog([&] { return runStructProperties(job, session, nullptr, -1, false); },
               [&](QDialog&) {
                   // With -1 the dialog opens at no particular slot, so Alt+F has to bring the
                   // focus to the finish.
                   QTest::keyClick(QApplication::focusWidget(), Qt::Key_F, Qt::AltModifier);
                   press(later.left(10));
                   // Lets the event loop run, so that anything delayed by the change of focus
                   // happens before Enter and would show in the result.
                   QTest::qWait(200);
                   press("\r");
               });
    EXPECT_EQ(job.getSlots().getAt(finishSlot)->getValue().asIInt().hi, 18);

    // A job starts when work goes on, like in the table, and finishes when it ended.
    job.getSlots().getAt(startSlot)->setValue(TIValue(iint(9)));
    job.getSlots().getAt(finishSlot)->setValue(TIValue(iint(18)));
    withDialog([&] { return runStructProperties(job, session, nullptr, -1, false); },
               [&](QDialog& dialog) {
                   const auto dates = findDates(dialog);
                   // The number 9 is Monday at 17:00 as well as Tuesday at eight: a start reads as
                   // the later, a finish of 18 as the earlier, Tuesday at 17:00. Each slot has two
                   // date fields, so index 2 is the lower bound of the finish.
                   EXPECT_EQ(dates[0]->read(), at(1, 8));
                   EXPECT_EQ(dates[2]->read(), at(1, 17));
               });
}

// "2 days" in a project of hours isn't two hours.
TEST_F(Program, DurationsAreTypedInTheUnitOfTheProject) {
    QXUICalendar calendar;
    calendar.workingDays.fill(true);
    calendar.workingHours = {{8 * 60, 17 * 60}};
    ASSERT_TRUE(calendar.OnSaveDocument(file("office.cld")));
    QXUISession& session = newProject();
    session.setCalendarUsage({true, file("office.cld"), plainDate({2024, 3, 4}), tuHour, 5});
    IQXVariable& duration = session.getProject()->createVariable(vkDuration, vtInteger);
    // The first digit tells the passes apart: 2 to 5 are accepted, 6 and 7 refused. The variable
    // is shared, so after a refusal it still holds the 5 of the fourth pass, and the order of the
    // texts matters.
    for (const char* typed : {"2", "3 h", "4 hours", "5 Hour(s)", "6 days", "7 h 30 min"}) {
        boxes->said.clear();
        const int number = typed[0] - '0';
        const bool accepted = withDialog([&] { return runVariableValue(duration, session, nullptr, false); },
                                         [&](QDialog&) { press(QLatin1String(typed) + "\r"); });
        EXPECT_EQ(accepted, number < 6) << typed;
        EXPECT_EQ(duration.getValue().asInt(), std::min(number, 5)) << typed;
        // A refusal has to name the unit that would have been right.
        EXPECT_EQ(boxes->said.join(' ').contains("hours"), number >= 6) << typed;
    }

    IQXStatement& order = *session.getProject()->addStatement(idJobOrderCC);
    withDialog([&] { return runStatementArgs(order, session, false, false); },
               [](QDialog& dialog) {
                   const auto labels = dialog.findChildren<QLabel*>();
                   EXPECT_TRUE(std::any_of(labels.begin(), labels.end(),
                                           [](QLabel* label) { return label->text().endsWith("ag (hours)"); }));
               });

    // Another unit would give all times another meaning.
    addJob(session, "Job", 8);
    // No comes first, because it leaves the project in hours. After Yes the unit is minutes, and
    // the question about 8 hours could not come up again.
    for (const desktop::BoxAnswer answer : {desktop::BoxAnswer::No, desktop::BoxAnswer::Yes}) {
        boxes->said.clear();
        boxes->answers = {answer};
        withDialog([&] { editing::editCalendarUsage(session); },
                   [answer](QDialog& dialog) {
                       // Has to be arranged before Enter is pressed, as the dialog that opens
                       // again needs somebody to close it.
                       if (answer == desktop::BoxAnswer::No) // it opens again
                           inNextDialog(&dialog, [] { QTest::keyClick(QApplication::focusWidget(), Qt::Key_Escape); });
                       // The entries stand in the order of TimeUnit, so the unit serves as the
                       // index.
                       dialog.findChild<QComboBox*>()->setCurrentIndex(tuMinute);
                       press("\r");
                   });
        // The number stays and only its meaning changes: 8 remains 8.
        EXPECT_TRUE(boxes->said.value(0).contains("8 hours become 8 minutes"));
        EXPECT_EQ(session.getTime().getUsage().unit, answer == desktop::BoxAnswer::Yes ? tuMinute : tuHour);
    }
}

TEST_F(Program, TheCalendarKnowsWhatAnotherProgramsPlanCounts) {
    // Minutes per unit as the other plan states them, and the unit the dialog should offer. A day
    // may be 480 or 510 minutes long; 0 stands for a project without the property, which shows
    // seconds and today's date.
    const std::pair<double, TimeUnit> cases[] = {
        {1, tuMinute}, {60, tuHour}, {480, tuDay}, {510, tuDay}, {0, tuSecond}};
    for (const auto& [minutes, unit] : cases) {
        QXUISession& session = newProject();
        if (minutes > 0) session.getProject()->addProperty(exchangeUnitProperty, TIValue(minutes));
        constexpr int day = 20'000; // 4 October 2024
        if (minutes > 0) session.getProject()->addProperty(exchangeStartProperty, TIValue(day));
        // No unit has this index, so the test fails if the dialog never shows up.
        int shown = -1;
        QDate start;
        withDialog([&] { editing::editCalendarUsage(session); },
                   [&](QDialog& dialog) {
                       shown = dialog.findChild<QComboBox*>()->currentIndex();
                       // Goes through all spin boxes of the dialog and lets the cast pick the date
                       // field among them.
                       for (QAbstractSpinBox* field : dialog.findChildren<QAbstractSpinBox*>())
                           if (auto* date = dynamic_cast<DateField*>(field)) start = date->read().date();
                   });
        EXPECT_EQ(shown, unit) << minutes;
        EXPECT_EQ(start, minutes > 0 ? QDate(2024, 10, 4) : QDate::currentDate());
        // The properties added above are a change to the project; without the mark, closing finds
        // nothing unsaved and the next pass can begin with a new one.
        session.SetModified(false);
        app().closeWorkspace();
    }
}
