// The calendar window and the dialogs for its entries.

#include "scheduler/ui/calendar/entryDialogs.h"
#include "scheduler/ui/dialogs/editors.h"
#include "scheduler/ui/tests/support/DialogUser.h"

#include <QMenuBar>
#include <QTreeWidget>

// Drives the calendar window by keystrokes and compares what its lists show with what the document
// holds afterwards. Each test gets a new calendar, whose document is closed before the program
// around it is torn down. Entries are typed either through the window's lists or into a dialog
// function called directly. A refusal shows up as a text in boxes->said, which the tests compare
// with the text numbers named here.
enum Refusal {
    reversedTimes = txReversedBounds,
    emptyInterval = txEmptyInterval,
    holidayTaken = txHolidayTaken,
    exceptionTaken = txExceptionTaken,
    noException = txNoException,
    badScales = txBadScales,
};

class CalendarWindow : public Program {
protected:
    // The values are indexes into the window's tree widgets in the order findChildren gives them,
    // so they must follow the order of the lists in the view.
    enum List { hours, holidays, exceptions };

    void SetUp() override {
        Program::SetUp();
        ASSERT_TRUE(app().Execute(cmdNewCalendar));
        settle();
        calendar = dynamic_cast<QXUICalendar*>(app().getActiveFrame()->GetDocument());
        ASSERT_TRUE(calendar);
    }
    void TearDown() override {
        calendar->OnCloseDocument();
        Program::TearDown();
    }
    QTreeWidget& list(List which) const { return *calendar->GetViews()[0]->findChildren<QTreeWidget*>()[which]; }
    // Opens the dialog for a new entry, or for the selected one, and says what it refused.
    QStringList enter(List which, Qt::Key key, const char* keys) {
        // Old messages are dropped first, so an empty result means that the entry was accepted. In
        // the keys, a tab goes to the next field and \r confirms.
        boxes->said.clear();
        withDialog([&] { QTest::keyClick(&list(which), key); }, [&](QDialog&) { press(keys); });
        return boxes->said;
    }
    QStringList rows(List which) const {
        QStringList texts;
        for (int i = 0; i < list(which).topLevelItemCount(); ++i) {
            const QTreeWidgetItem* item = list(which).topLevelItem(i);
            texts << item->text(0) + ' ' + item->text(1);
        }
        return texts;
    }
    static QStringList text(int number) { return {desktop::GetText(number)}; }

    QXUICalendar* calendar = nullptr;
};

TEST_F(CalendarWindow, WorkingHoursMerge) {
    EXPECT_FALSE(calendar->IsModified());
    EXPECT_EQ(enter(hours, Qt::Key_Insert, "08:00\t10:00\r"), QStringList());
    EXPECT_EQ(enter(hours, Qt::Key_Insert, "12:00\t13:00\r"), QStringList());
    EXPECT_TRUE(calendar->IsModified());
    EXPECT_EQ(rows(hours), (QStringList{"08:00 10:00", "12:00 13:00"}));
    // This refusal and the one for bad scales carry more text after the fixed part, so only the
    // beginning is compared.
    EXPECT_TRUE(enter(hours, Qt::Key_Insert, "12:00\t11:00\r").value(0).startsWith(desktop::GetText(reversedTimes)));
    EXPECT_EQ(enter(hours, Qt::Key_Insert, "12:00\t12:00\r"), text(emptyInterval));
    // 09:00 to 12:00 overlaps the first interval and just touches the second. Touching is enough
    // to join, so all three become 08:00 to 13:00, stored as minutes 480 to 780.
    EXPECT_EQ(enter(hours, Qt::Key_Insert, "09:00\t12:00\r"), QStringList());
    EXPECT_EQ(rows(hours), QStringList("08:00 13:00"));
    EXPECT_EQ(calendar->workingHours, (WorkingHours{{8 * 60, 13 * 60}}));
    // "09" is completed to 09:00, and the end stays as it was because only the first field is
    // typed in.
    EXPECT_EQ(enter(hours, Qt::Key_F2, "09\r"), QStringList());
    EXPECT_EQ(rows(hours), QStringList("09:00 13:00"));
    QTest::keyClick(&list(hours), Qt::Key_Delete);
    EXPECT_TRUE(calendar->workingHours.empty());
    // As an end, 00:00 stands for the end of the day. Taken as minute 0, it would lie before 20:00
    // and be refused as reversed.
    enter(hours, Qt::Key_Insert, "20:00\t00:00\r");
    EXPECT_EQ(calendar->workingHours, (WorkingHours{{20 * 60, endOfDay}})) << "until midnight";
}

TEST_F(CalendarWindow, ItsLettersLeaveTheMenusInReach) {
    QStringList letters;
    for (const QAction* menu : app().getFrame()->menuBar()->actions())
        letters << QKeySequence::mnemonic(menu->text()).toString();
    for (const auto* day : calendar->GetViews()[0]->findChildren<QCheckBox*>())
        letters << QKeySequence::mnemonic(day->text()).toString();
    // The count shows that all eight menus and seven day boxes were found. Two texts without a
    // letter would both give an empty string and fail as duplicates below.
    EXPECT_EQ(letters.size(), 8 + 7);
    EXPECT_EQ(letters.removeDuplicates(), 0) << letters.join(' ').toStdString();
}

TEST_F(CalendarWindow, OneHolidayADate) {
    EXPECT_EQ(enter(holidays, Qt::Key_Insert, "New Year\r"), QStringList());
    // The date isn't typed, so both new entries carry the same suggested day and the second is
    // refused. Renaming by F2 keeps that day too, but an entry is no clash with itself.
    EXPECT_EQ(enter(holidays, Qt::Key_Insert, "Again\r"), text(holidayTaken));
    EXPECT_EQ(enter(holidays, Qt::Key_F2, "First Day\r"), QStringList());
    ASSERT_EQ(calendar->holidays.size(), 1u);
    EXPECT_EQ(calendar->holidays[0].name, "First Day");
    EXPECT_EQ(calendar->holidays[0].date, QDate(2004, 1, 1));
}

TEST_F(CalendarWindow, OnlyExceptionsAreExceptions) {
    calendar->workingHours = {{8 * 60, 17 * 60}};
    const QDate monday(2024, 3, 4), sunday(2024, 3, 3);
    using Exception = QXUIExceptionDate;
    const WorkingHours morning = {{8 * 60, 12 * 60}};
    struct Case {
        Exception entry;
        const char* keys;
        int refusal;
        Exception::Kind kind = Exception::OwnHours;
        bool hasHours = false;
    };
    // Each entry is confirmed untouched. What equals the standard schedule is refused, such as a
    // Monday with the usual 08:00 to 17:00 or a free Sunday. Otherwise the kind is worked out anew
    // from the date: all entries go in as OwnHours, but a free Monday comes out as DayOff and a
    // working Sunday as WorkingDay, with or without hours of its own.
    const Case cases[] = {
        {{monday, Exception::OwnHours, true, {}}, "\r", noException},
        {{monday, Exception::OwnHours, true, calendar->workingHours}, "\r", noException},
        {{monday, Exception::OwnHours, true, morning}, "\r", 0, Exception::OwnHours, true},
        {{monday, Exception::OwnHours, false, {}}, "\r", 0, Exception::DayOff},
        {{sunday, Exception::OwnHours, true, {}}, "\r", 0, Exception::WorkingDay},
        {{sunday, Exception::OwnHours, true, morning}, "\r", 0, Exception::WorkingDay, true},
        {{sunday, Exception::OwnHours, false, {}}, "\r", noException},
    };
    // The answer false lets the date pass, while true, as in the last call below, leads to the
    // refusal that the date has an exception already.
    const auto isFree = [](const QDate&) { return false; };
    for (const Case& each : cases) {
        SCOPED_TRACE(&each - cases);
        // The dialog writes into the object it is given, so it gets a copy and the table stays as
        // it is.
        Exception edited = each.entry;
        boxes->said.clear();
        const bool accepted =
            withDialog([&] { return runException(edited, *calendar, isFree); }, [&](QDialog&) { press(each.keys); });
        EXPECT_EQ(accepted, each.refusal == 0);
        EXPECT_EQ(boxes->said.size(), accepted ? 0 : 1);
        if (!accepted) {
            EXPECT_TRUE(boxes->said[0].startsWith(desktop::GetText(each.refusal)));
            continue;
        }
        EXPECT_EQ(edited.kind, each.kind);
        EXPECT_EQ(!edited.hours.empty(), each.hasHours);
    }

    // The standard schedule empties the own hours.
    Exception edited = {sunday, Exception::WorkingDay, true, morning};
    EXPECT_TRUE(withDialog([&] { return runException(edited, *calendar, isFree); },
                           [](QDialog& dialog) {
                               // The first radio button is the standard schedule. Choosing it must
                               // drop the morning hours that the entry came with.
                               dialog.findChildren<QRadioButton*>()[0]->click();
                               dialog.accept();
                           }));
    EXPECT_TRUE(edited.hours.empty());
    EXPECT_FALSE(withDialog([&] { return runException(edited, *calendar, [](const QDate&) { return true; }); },
                            [](QDialog& dialog) { dialog.accept(); }));
    EXPECT_EQ(boxes->said.back(), desktop::GetText(exceptionTaken));
}

TEST_F(CalendarWindow, MinorScalesAreFiner) {
    TimeUnit major = tuDay, minor = tuHour;
    const auto run = [&] { return runTimescale(tuHour, major, minor); };
    // The major unit stays at days and D picks days for the minor one too. Equal units are
    // refused, as the minor one must be smaller.
    EXPECT_FALSE(withDialog(run, [](QDialog&) { press("\tD\r"); }));
    EXPECT_TRUE(boxes->said.value(0).startsWith(desktop::GetText(badScales)));
    EXPECT_TRUE(withDialog(run, [](QDialog&) { press("M\tD\r"); }));
    EXPECT_EQ(major, tuMonth);
    EXPECT_EQ(minor, tuDay);
}
