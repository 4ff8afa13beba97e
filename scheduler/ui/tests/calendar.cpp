// Calendars against a plain count of minutes, and how a project writes and reads its time with one.

#include "scheduler/ui/tests/support/Program.h"

#include "desktop/Archive.h"
#include "scheduler/model/TQXUid.h"
#include "scheduler/ui/session/QXUICalendar.h"
#include "scheduler/ui/session/editing.h"
#include "scheduler/ui/views/BarDrag.h"

#include <QBuffer>
#include <QFile>
#include <QPlainTextEdit>

#include <random>

namespace {

QXUITimeInterval hours(int from, int to) { return {from * 60, to * 60}; }

// Nine hours on five days, so 45 a week; many of the numbers expected below follow from this.
// touch comes last, after the fields have been set directly.
void makeOfficeWeek(QXUICalendar& calendar) {
    calendar.workingDays = {true, true, true, true, true, false, false};
    calendar.workingHours = {hours(8, 17)};
    calendar.touch();
}

const QDateTime monday = plainDate({2024, 3, 4});

// Ten weeks of minutes, each marked when somebody works in it.
class Minutes {
public:
    // Ten weeks are 100800 minutes. The test looks at most at minute 19999 + 39999 = 59998, so
    // at() needs no check of its range.
    static constexpr int days = 70;

    // An independent model, minute by minute, that has to agree with the calendar's own
    // arithmetic. Rules apply from weak to strong: weekday, then holiday, then exception, and the
    // last one wins.
    Minutes(const QXUICalendar& calendar, const QDate& first) : first_(first), works_(days * 1440) {
        for (int day = 0; day < days; ++day) {
            const QDate date = first.addDays(day);
            bool working = calendar.workingDays[std::size_t(date.dayOfWeek() - 1)];
            // Holidays return each year, so the year of their date is ignored; the exceptions
            // below hold for one full date.
            for (const QXUIHoliday& holiday : calendar.holidays)
                if (holiday.date.month() == date.month() && holiday.date.day() == date.day()) working = false;
            const WorkingHours* used = &calendar.workingHours;
            for (const QXUIExceptionDate& exception : calendar.exceptions)
                if (exception.date == date) {
                    working = exception.working;
                    // An exception without hours of its own keeps the usual ones.
                    if (!exception.hours.empty()) used = &exception.hours;
                }
            if (!working) continue;
            for (const QXUITimeInterval& interval : *used)
                for (int minute = interval.from; minute < interval.to; ++minute)
                    works_[std::size_t(day * 1440 + minute)] = true;
        }
    }
    int size() const { return int(works_.size()); }
    bool at(int minute) const { return works_[std::size_t(minute)]; }
    QDateTime date(int minute) const { return plainDate(first_).addSecs(60LL * minute); }

private:
    QDate first_;
    std::vector<bool> works_;
};

void fillAtRandom(QXUICalendar& calendar, std::mt19937& random) {
    // Includes n itself, so upTo(1) is a coin toss and upTo(3) > 0 holds in about three of four
    // cases.
    const auto upTo = [&](int n) { return int(random() % unsigned(n + 1)); };
    const auto someHours = [&] {
        WorkingHours made;
        for (int left = 1 + upTo(2); left > 0; --left) {
            const int from = upTo(1400);
            // The end lies between from + 1 and endOfDay, so no interval is empty or reaches past
            // the day.
            addWorkingHours(made, {from, from + 1 + upTo(endOfDay - 1 - from)});
        }
        return made;
    };
    for (bool& day : calendar.workingDays) day = upTo(3) > 0;
    calendar.workingHours = someHours();
    calendar.holidays.clear();
    calendar.exceptions.clear();
    QDate date = monday.date();
    for (int i = 0; i < 5; ++i) {
        // A step is at least one day, so no two exceptions share a date. Five rounds go 40 days at
        // most, well within the 70 that Minutes covers.
        date = date.addDays(1 + upTo(6));
        // Only month and day count. 2004 is a leap year, so it has every day that a date can fall
        // on.
        calendar.holidays.push_back({{}, QDate(2004, date.month(), date.day())});
        date = date.addDays(upTo(1)); // some fall on the holiday
        QXUIExceptionDate exception;
        exception.date = date;
        exception.working = upTo(1);
        if (upTo(1)) exception.hours = someHours();
        calendar.exceptions.push_back(exception);
    }
    calendar.touch();
}

} // namespace

TEST(Calendar, AgreesWithACountOfMinutes) {
    // The seed is fixed and the generator's sequence is laid down by the standard, so a round that
    // fails does so again.
    std::mt19937 random(5);
    for (int round = 0; round < 60; ++round) {
        SCOPED_TRACE(round);
        QXUICalendar calendar;
        fillAtRandom(calendar, random);
        // Built after the filling, since the constructor reads the calendar once and sees no later
        // change.
        const Minutes minutes(calendar, monday.date());

        for (int i = 0; i < 200; ++i) {
            const int from = int(random() % 20'000), length = int(random() % 40000);
            qint64 expected = 0;
            for (int minute = from; minute < from + length; ++minute) expected += minutes.at(minute);
            // Compared with the minute that begins where the span ends, not with the last one
            // inside it. A span of no length is left out of that check.
            bool endsInWork = false;
            const auto counted = calendar.countWorkingSeconds(minutes.date(from), 60LL * length, &endsInWork);
            ASSERT_EQ(counted, 60 * expected) << from << " + " << length;
            if (length > 0) {
                ASSERT_EQ(endsInWork, minutes.at(from + length));
            }
        }
        // When the n-th minute is complete, and when the next one begins.
        int count = 0;
        for (int minute = 0; minute < 50000; ++minute) {
            if (!minutes.at(minute)) continue;
            if (count % 97 == 0) {
                // With true the answer is when work goes on after count minutes, with false when
                // the last of them ends. In an office week 540 minutes end on Monday at 17:00, and
                // work goes on on Tuesday at 8:00.
                ASSERT_EQ(calendar.workingTimeToDate(monday, 60, count, true), minutes.date(minute));
                ASSERT_EQ(calendar.workingTimeToDate(monday, 60, count + 1, false), minutes.date(minute + 1));
            }
            ++count;
        }
    }
}

TEST(Calendar, KnowsWhereAMomentLies) {
    QXUICalendar calendar;
    makeOfficeWeek(calendar);
    calendar.workingHours = {hours(8, 12), hours(13, 17)};
    calendar.touch();
    const QDate day = monday.date();
    // The unit is in seconds, and length counts how many units are left of the situation. From
    // 10:00 it is 120 minutes to noon, from 17:00 on Monday 15 hours to 8:00. The gap after Friday
    // 17:00 has only 7 hours, since Saturday begins a day off, and from Saturday noon 36 hours are
    // left of the weekend. Half a minute before a border counts as beyond it: 12:59:30 is work,
    // for 240 minutes.
    const struct {
        QDateTime moment;
        qint64 unit;
        TimeSituation situation;
        qint64 length;
    } cases[] = {
        {monday, 86400, TimeSituation::Working, 5},
        {monday.addDays(5), 86400, TimeSituation::DayOff, 2},
        {plainDate(day, {12, 0}), 60, TimeSituation::Gap, 60},
        {plainDate(day, {11, 59, 30}), 60, TimeSituation::Gap, 60},
        {plainDate(day, {12, 59, 30}), 60, TimeSituation::Working, 240},
        {plainDate(day, {10, 0}), 60, TimeSituation::Working, 120},
        {plainDate(day, {17, 0}), 3600, TimeSituation::Gap, 15},
        {plainDate(day.addDays(4), {17, 0}), 3600, TimeSituation::Gap, 7},
        {plainDate(day.addDays(5), {12, 0}), 3600, TimeSituation::DayOff, 36},
    };
    for (const auto& each : cases) {
        qint64 length = 0;
        EXPECT_EQ(calendar.classifyTime(each.moment, each.unit, length), each.situation)
            << each.moment.toString().toStdString();
        EXPECT_EQ(length, each.length) << each.moment.toString().toStdString();
    }
}

TEST(Calendar, EndsWhenNobodyEverWorks) {
    QXUICalendar calendar;
    calendar.workingHours = {{600, 600}};
    calendar.workingDays.fill(true);
    calendar.touch();
    // No date can be reached, so the calculation has to give up with nullopt instead of running
    // on.
    EXPECT_EQ(calendar.workingTimeToDate(monday, 60, 1, false), std::nullopt);
    EXPECT_EQ(calendar.countWorkingSeconds(monday, 86400 * 30), 0);
    calendar.workingDays.fill(false);
    calendar.touch();
    qint64 length = 0;
    EXPECT_EQ(calendar.classifyTime(monday, 60, length), TimeSituation::DayOff);
    EXPECT_EQ(calendar.startOfWork(monday, true), monday);
    EXPECT_EQ(calendar.workingTimeToDate(monday, 86400, 1, false), std::nullopt);
    // The limit itself is already beyond: 157680000 seconds exceed the horizon, one second less
    // doesn't.
    const qint64 horizon = 5LL * 365 * 86400;
    EXPECT_TRUE(calendar.exceedsHorizon(horizon));
    EXPECT_FALSE(calendar.exceedsHorizon(horizon - 1));
}

TEST(Calendar, ReadsWhatItWroteAndNoDamagedFile) {
    QXUICalendar calendar;
    std::mt19937 random(8);
    fillAtRandom(calendar, random);
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    desktop::Archive out(buffer, desktop::Archive::Mode::Store);
    calendar.Serialize(out);
    const QByteArray whole = buffer.data();

    QTemporaryDir folder;
    const QString path = folder.filePath("a.cld");
    // Closes the file before reading, so that the calendar finds all bytes in it. The failure text
    // has to be filled exactly when the file is refused.
    const auto read = [&](const QByteArray& content, QXUICalendar& into) {
        QFile file(path);
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
        file.close();
        QString failure;
        const bool accepted = into.read(path, failure);
        EXPECT_NE(accepted, !failure.isEmpty());
        return accepted;
    };
    QXUICalendar again;
    ASSERT_TRUE(read(whole, again));
    EXPECT_EQ(again.workingDays, calendar.workingDays);
    EXPECT_EQ(again.workingHours, calendar.workingHours);
    ASSERT_EQ(again.exceptions.size(), calendar.exceptions.size());
    EXPECT_EQ(again.exceptions.back().hours, calendar.exceptions.back().hours);
    // Every proper prefix is tried, from the empty file to one byte short, so an end in the middle
    // of any field must be noticed.
    for (int length = 0; length < whole.size(); ++length) EXPECT_FALSE(read(whole.left(length), again)) << length;
    QByteArray badHour = whole;
    // The offset depends on the layout that Serialize writes; a new field before the hours would
    // move it. 25 is no hour, so a file of full length is refused for its content.
    badHour[18] = 25; // hour of the first interval's start
    EXPECT_FALSE(read(badHour, again));
}

// A project's time --------------------------------------------------------------------------------------------------

class WorkingTime : public Program {
protected:
    // Writes the calendar to office.cld through a real document and returns a usage that refers to
    // this file. Each call writes to the same name, so an earlier usage in the same test then
    // means the new hours.
    static CalendarUsage officeWeek(TimeUnit unit, const WorkingHours& workingHours = {hours(8, 17)}) {
        auto* calendar = static_cast<QXUICalendar*>(app().getCalendarTemplate().CreateNewDocument());
        makeOfficeWeek(*calendar);
        calendar->workingHours = workingHours;
        EXPECT_TRUE(calendar->OnSaveDocument(file("office.cld")));
        calendar->OnCloseDocument();
        return {true, file("office.cld"), monday, unit, 5};
    }
    static ProjectTime officeTime(TimeUnit unit) {
        ProjectTime time;
        EXPECT_TRUE(time.setUsage(officeWeek(unit)));
        return time;
    }
    // A plan of another program, with a job of five hours.
    static QString writeTheirPlan(const char* unit = "1", const char* length = "5h") { // 1: hours, 2: days
        QFile theirs(file("theirs.mpx"));
        EXPECT_TRUE(theirs.open(QFile::WriteOnly));
        theirs.write(QByteArray("MPX;X;4.0\n11;") + unit + "\n30;;;;;03.04.2024\n61;90;1;40\n70;1;Roof;" + length +
                     '\n');
        // The destructor closes the file on return, so its text is complete before the caller
        // opens it.
        return theirs.fileName();
    }
};

TEST_F(WorkingTime, WithoutACalendarTimesAreNumbers) {
    const ProjectTime time;
    // Adding to infinity - 1 has to stop at infinity rather than run over, and -infinity plus 7
    // stays where it is.
    const int infinity = time.getIntInf();
    int end = 0;
    EXPECT_TRUE(time.addWorkingDuration(end, 5, 7, false));
    EXPECT_EQ(end, 12);
    EXPECT_TRUE(time.addWorkingDuration(end, infinity - 1, 7, false));
    EXPECT_EQ(end, infinity);
    EXPECT_TRUE(time.addWorkingDuration(end, -infinity, 7, false));
    EXPECT_EQ(end, -infinity);
    EXPECT_EQ(time.toWorkingTime(9, tuSecond), 9);
    EXPECT_EQ(time.timeText(INT_MAX, vkTime), "INF");
    EXPECT_EQ(time.timeText(INT_MIN, vkTime), "-INF");
    EXPECT_EQ(time.timeText(-infinity, vkDuration), "-INF");
    EXPECT_EQ(time.timeText(42, vkTime), "42");
}

TEST_F(WorkingTime, CountsWorkingDays) {
    const ProjectTime time = officeTime(tuDay);
    EXPECT_EQ(time.toWorkingTime(7, tuDay), 5);
    // Five days of work are over when Saturday begins, and the next one starts on Monday, two days
    // later. So one number has two dates, and the flag picks the one for a start.
    EXPECT_EQ(time.timeToDate(5, false), monday.addDays(5));
    EXPECT_EQ(time.timeToDate(5, true), monday.addDays(7));
    EXPECT_EQ(time.dateToWorkingTime(monday.addDays(8), true), 6);
    EXPECT_EQ(time.toElapsedTime(5, true), 7);
    EXPECT_EQ(time.timeText(3, vkDuration), "3 day(s)");
    EXPECT_EQ(time.toWorkingTime(time.getIntInf(), tuDay), time.getIntInf());
    EXPECT_EQ(time.toWorkingTime(-qint64(time.getIntInf()), tuDay), -time.getIntInf());
    EXPECT_EQ(time.toElapsedTime(-time.getIntInf(), true), -time.getIntInf());
}

TEST_F(WorkingTime, CountsWorkingHoursAcrossSummerTime) {
    const ProjectTime time = officeTime(tuHour);
    // Nine hours fill Monday, so hour 9 is 17:00 as an end and Tuesday 8:00 as a start.
    EXPECT_EQ(time.timeToDate(9, false), plainDate(monday.date(), {17, 0}));
    EXPECT_EQ(time.timeToDate(9, true), plainDate(monday.date().addDays(1), {8, 0}));
    // Four weeks later clocks have changed in most places; work still begins at eight.
    EXPECT_EQ(time.timeToDate(9 * 20, true), plainDate(monday.date().addDays(28), {8, 0}));
    for (int hour = 0; hour < 500; ++hour) {
        const QDateTime date = *time.timeToDate(hour, true);
        ASSERT_EQ(time.dateToWorkingTime(date, true), hour);
    }
    int end = 0;
    EXPECT_TRUE(time.addWorkingDuration(end, 0, 9, false));
    EXPECT_EQ(end, 9);
    // The tenth hour ends on Tuesday at 9:00, which is 25 hours after Monday 8:00: end counts
    // elapsed hours, not working ones.
    EXPECT_TRUE(time.addWorkingDuration(end, 0, 10, false));
    EXPECT_EQ(end, 25);
    EXPECT_EQ(time.timeToDate(1'000'000'000, true), std::nullopt);
    EXPECT_EQ(time.timeText(1'000'000'000, vkTime), "INF");
}

// Where work begins or ends between two hours, so do jobs that take whole ones.
TEST_F(WorkingTime, HoursAreWrittenAsTheCalendarHasThem) {
    ProjectTime time;
    ASSERT_TRUE(time.setUsage(officeWeek(tuHour, {hours(7, 12), {12 * 60 + 30, 16 * 60}})));
    // A day has 5 hours before the break and 3.5 after it. Hour 6 ends at 13:30; hour 9 uses up
    // Monday's 8.5 and half an hour of Tuesday, so it ends at 7:30.
    EXPECT_TRUE(time.timeText(5, vkTime).endsWith(" 12:00"));
    EXPECT_TRUE(time.timeText(6, vkTime).endsWith(" 13:30"));
    EXPECT_TRUE(time.timeText(9, vkTime).endsWith(" 07:30"));
    for (int hour = 0; hour < 100; ++hour) { // what a field shows is read as the same time
        const QString shown = time.timeToDate(hour, true)->toString(time.getDateTimePattern());
        const QDateTime read = plainDate(QDate::fromString(shown.left(10), ProjectTime::getDatePattern()),
                                         QTime::fromString(shown.mid(11), "HH:mm"));
        ASSERT_EQ(time.dateToWorkingTime(read, true), hour) << shown.toStdString();
    }
    const QDateTime tuesday = plainDate(monday.date().addDays(1), {7, 0}); // after eight hours and a half
    // Tuesday 7:00 comes after 8.5 hours, between two whole ones: a start is rounded up to 9, an
    // end down to 8.
    EXPECT_EQ(time.dateToWorkingTime(tuesday, true), 9) << "nobody starts on Monday who said Tuesday";
    EXPECT_EQ(time.dateToWorkingTime(tuesday, false), 8);
    EXPECT_TRUE(officeTime(tuHour).getDateTimePattern().endsWith("HH:'00'")) << "nobody types minutes in vain";
}

TEST_F(WorkingTime, WhatTakesNoTimeStartsAndFinishesAtOneDate) {
    const ProjectTime time = officeTime(tuHour);
    QXUISession& session = newProject();
    for (const int duration : {0, 1}) {
        IQXJob& job = addJob(session, "Handover", duration);
        auto& times = job.getSlots();
        // Hour 9 is both Monday 17:00 and Tuesday 8:00. With no duration, start and finish must
        // show the same one, 17:00; a job of one hour starts on Tuesday.
        times.getAt(startSlot)->setValue(TIValue(iint(9)));
        times.getAt(finishSlot)->setValue(TIValue(iint(9 + duration)));
        const QString start = time.getValueText(*times.getAt(startSlot), nullptr);
        EXPECT_TRUE(start.endsWith(duration == 0 ? " 17:00" : " 08:00")) << start.toStdString();
        EXPECT_EQ(start == time.getValueText(*times.getAt(finishSlot), nullptr), duration == 0);

        times.getAt(startSlot)->setValue(TIValue(iint(9, 18)));
        const JobTimes bar = JobTimes::of(job, nullptr, time);
        const BarDrag gripped(bar, {BarGrip::Body, BarGrip::Starts}, 1000, time);
        EXPECT_EQ(gripped.getLeft(), bar.start.lower) << "nothing jumps when it is gripped";
        EXPECT_EQ(gripped.getRight(), bar.start.upper);
    }
}

TEST_F(WorkingTime, ANightShiftGoesOnPastMidnight) {
    ProjectTime time;
    ASSERT_TRUE(time.setUsage(officeWeek(tuHour, {hours(0, 6), {22 * 60, lastMinute}})));
    // A day here has 6 hours until 6:00 and 2 from 22:00, as an interval up to lastMinute counts
    // to midnight. After 6 hours work goes on at 22:00; 14 hours are 6 + 2 + 6 and end on Tuesday
    // at 6:00.
    EXPECT_EQ(time.timeToDate(6, true), plainDate(monday.date(), {22, 0}));
    EXPECT_EQ(time.timeToDate(14, false), plainDate(monday.date().addDays(1), {6, 0}));
    EXPECT_EQ(time.getChartUnit(), tuHour);
}

TEST_F(WorkingTime, WritesDurationsInWords) {
    const ProjectTime time = officeTime(tuMinute);
    EXPECT_EQ(time.timeText(135, vkDuration), "2 hour(s) 15 minute(s)");
    EXPECT_EQ(time.timeText(15, vkDuration), "15 minute(s)");
    EXPECT_EQ(time.timeIntervalText(TIValue(TIInt{60, time.getIntInf()}), vkDuration), "1 hour(s) 0 minute(s) - INF");
}

TEST_F(WorkingTime, AChangedCalendarReachesTheProject) {
    QXUISession& session = newProject();
    ASSERT_TRUE(session.setCalendarUsage(officeWeek(tuHour)));
    auto* calendar = static_cast<QXUICalendar*>(app().getCalendarTemplate().CreateNewDocument());
    ASSERT_TRUE(calendar->OnOpenDocument(file("office.cld")));
    IQXJob& job = addJob(session, "Roof", 8);
    // Hour 8 is Monday 16:00 while work begins at 8:00. With two hours a day, from 10:00 to 12:00,
    // the same number means Thursday noon, and the box has to tell of this.
    job.getSlots().getAt(finishSlot)->setValue(TIValue(TIInt{0, 8}));
    calendar->workingHours = {hours(10, 12)};
    calendar->touch();
    // Saving is what makes the open project take up the new hours; nothing is passed to the
    // session directly.
    ASSERT_TRUE(calendar->OnSaveDocument(file("office.cld")));
    EXPECT_EQ(session.getTime().timeToDate(2, false), plainDate(monday.date(), {12, 0}));
    ASSERT_EQ(boxes->said.size(), 1);
    EXPECT_TRUE(boxes->said[0].contains("Roof: Finish ")) << "a deadline moves";
    EXPECT_TRUE(boxes->said[0].contains("16:00")) << "and can be corrected";
    boxes->said.clear();
    const CalendarUsage usage = session.getTime().getUsage();
    CalendarUsage later = usage;
    later.origin = usage.origin.addDays(7);
    ASSERT_TRUE(session.setCalendarUsage(later));
    EXPECT_TRUE(boxes->said.value(0).contains("Roof: Finish ")) << "so it does with the project's first day";
    ASSERT_TRUE(session.setCalendarUsage(usage));
    app().getWorkspace()->SetModified(false);
    ASSERT_TRUE(session.setCalendarUsage(usage));
    EXPECT_FALSE(app().getWorkspace()->IsModified()) << "who only looks isn't asked to save";
    // Without the job no deadline can move, so the single box expected next is about the calendar
    // itself.
    ASSERT_TRUE(session.getProject()->destroyJob(job));
    boxes->said.clear();
    calendar->workingHours.clear();
    ASSERT_TRUE(calendar->OnSaveDocument(file("office.cld")));
    ASSERT_EQ(boxes->said.size(), 1);
    EXPECT_TRUE(boxes->said[0].startsWith(desktop::GetText(txNoWorkingTime)));
    EXPECT_FALSE(session.getTime().usesCalendar());
    // Whoever saves between two changes finds the project's dates again.
    calendar->workingHours = {hours(10, 14)};
    // Hours in the file bring the calendar back without a new call of setCalendarUsage. The count
    // of boxes stays at 1, the one from before, so the return is silent.
    ASSERT_TRUE(calendar->OnSaveDocument(file("office.cld")));
    EXPECT_EQ(session.getTime().timeToDate(4, false), plainDate(monday.date(), {14, 0}));
    EXPECT_EQ(boxes->said.size(), 1);
    calendar->OnCloseDocument();
}

// In a confirmed plan each job has its dates, and not all of them are listed.
TEST_F(WorkingTime, DeliveriesAreToldBeforeJobsWhenDatesMove) {
    QXUISession& session = newProject();
    ASSERT_TRUE(session.setCalendarUsage(officeWeek(tuHour)));
    // Twenty fixed finishes compete for room in the box, and the delivery is created after them,
    // so it has to be put in front to be sure of a place.
    for (int i = 0; i < 20; ++i) addJob(session, "", 8).getSlots().getAt(finishSlot)->setValue(TIValue(TIInt{8, 8}));
    IQXQuantity& steel = session.getProject()->createQuantity(nullptr);
    steel.setName("Steel");
    steel.addBreak().setTime(TIValue(TIInt{8, 8}));
    CalendarUsage later = session.getTime().getUsage();
    later.origin = later.origin.addDays(7);
    ASSERT_TRUE(session.setCalendarUsage(later));
    EXPECT_TRUE(boxes->said.value(0).contains("Steel: ")) << boxes->said.join('|').toStdString();
}

TEST_F(WorkingTime, ADateInAConstraintIsToldAsTheNumberThatItIs) {
    QXUISession& session = newProject();
    ASSERT_TRUE(session.setCalendarUsage(officeWeek(tuHour)));
    addJob(session, "Weld", 2);
    IQXStatement& statement = *session.getProject()->addStatement(idFreeHandCC);
    editing::editStatement(session, statement);
    auto& editor = *app().getFrame()->GetFrames().back()->findChild<QPlainTextEdit*>();
    const auto compile = [&](const QString& text) {
        editor.setPlainText(text);
        // Set by hand, because setPlainText leaves the document marked as unmodified.
        editor.document()->setModified(true);
        boxes->said.clear();
        EXPECT_TRUE(app().Execute(cmdCompile));
        return boxes->said.join('|').toStdString();
    };
    for (const char* separator : {".", "/", "-"}) {
        const QString date = QStringList{"2024", "03", "06"}.join(separator);
        // 6 March is the third working day: 2 * 9 = 18 hours lie before it, and 3 * 9 = 27 are
        // done when it ends.
        const std::string said = compile("Weld_Start >= " + date + ";");
        EXPECT_NE(said.find(date.toStdString() + " begins at 18 and ends at 27."), said.npos) << said;
    }
    EXPECT_EQ(compile("Weld_Start >= 18; // 2024/03/06"), "");
}

TEST_F(WorkingTime, OtherPlanningProgramsFindTheSameDates) {
    app().setDefaultProviderId(exchangeProvider);
    boxes->files = {file("plan.mpx")};
    const WorkingHours early = {hours(7, 12), {12 * 60 + 30, 16 * 60}}, night = {hours(0, 6), hours(22, 24)};
    for (const WorkingHours& shifts : {early, night})
        for (const TimeUnit unit : {tuSecond, tuMinute, tuHour, tuDay}) {
            SCOPED_TRACE(testing::Message() << shifts[0].from << ' ' << unit);
            QXUISession& session = newProject();
            const CalendarUsage usage = officeWeek(unit, shifts);
            QXUICalendar calendar;
            ASSERT_TRUE(calendar.OnOpenDocument(usage.file));
            // The special days fall on Wednesday to Friday of the first week. In hours, the early
            // shift has 8.5 + 8.5 + 0 + 0 + 2 = 19 by Friday evening, so a start at 20 lies on the
            // next Monday, and its date is right only if each of the three was allowed for.
            calendar.holidays = {{"Spring", {2004, 3, 6}}};
            calendar.exceptions = {{{2024, 3, 7}, QXUIExceptionDate::DayOff, false, {}},
                                   {{2024, 3, 8}, QXUIExceptionDate::OwnHours, true, {hours(9, 11)}}};
            ASSERT_TRUE(calendar.OnSaveDocument(usage.file));
            ASSERT_TRUE(session.setCalendarUsage(usage));
            // Makes 20 and 38 mean hours in finer units as well: times 3600 for seconds, 60 for
            // minutes. For days the scale stays 1, so there they are 20 and 38 days.
            const int scale = unit < tuHour ? 3600 / int(secondsPerTimeUnit(unit, monday)) : 1;
            const int start = 20 * scale, length = 38 * scale;
            IQXJob& job = addJob(session, "Roof", length);
            job.getSlots().getAt(startSlot)->setValue(TIValue(TIInt{start, start}));
            job.getSlots().getAt(finishSlot)->setValue(TIValue(TIInt{start + length, start + length}));
            ASSERT_TRUE(session.saveProject(true));
            QFile written(file("plan.mpx"));
            ASSERT_TRUE(written.open(QFile::ReadOnly));
            const QString text = QString::fromUtf8(written.readAll());
            const auto shown = [&](int time, bool isStart) {
                return session.getTime().timeText(time, vkTime, isStart).left(16); // without the seconds
            };
            EXPECT_TRUE(text.contains(';' + shown(start, true))) << text.toStdString();
            if (unit < tuDay) { // which ends at midnight here
                EXPECT_TRUE(text.contains(';' + shown(start + length, false))) << text.toStdString();
            }
            // The file gives durations in hours. 38 days are 38 * 8.5 = 323 of them in the early
            // shift and 38 * 8 = 304 in the night one, so the division is exact for both.
            const int worked = unit == tuDay ? length * workingSeconds(shifts) / 3600 : 38;
            EXPECT_TRUE(text.contains(QStringLiteral(";%1;").arg(worked))) << "hours: " << text.toStdString();
            session.SetModified(false);
            app().closeWorkspace();
        }
    app().setDefaultProviderId(fileProvider);
}

TEST_F(WorkingTime, HoursOfAnotherProjectDontBecomeDaysUnasked) {
    const QString theirs = writeTheirPlan();
    // Their job has 5 hours. A project in hours takes it in without a box; one in days has to ask,
    // and the No given here must leave it without jobs.
    for (const TimeUnit unit : {tuHour, tuDay}) {
        QXUISession& session = newProject();
        ASSERT_TRUE(session.setCalendarUsage(officeWeek(unit, {hours(8, 16)})));
        app().setDefaultProviderId(exchangeProvider);
        boxes->files = {theirs};
        boxes->said.clear();
        boxes->answers = {desktop::BoxAnswer::No};
        session.appendProject(nullptr);
        EXPECT_EQ(session.getProject()->getJobs().getCount(), unit == tuHour ? 1 : 0);
        EXPECT_EQ(boxes->said.size(), unit == tuHour ? 0 : 1) << boxes->said.join('|').toStdString();
        session.SetModified(false);
        app().closeWorkspace();
    }
    app().setDefaultProviderId(fileProvider);
}

// In their form, unless that has another calendar.
TEST_F(WorkingTime, APlanOfAnotherProgramGoesBackWithTheDatesThatItHasHere) {
    QFile theirs(file("dated.mpx"));
    ASSERT_TRUE(theirs.open(QFile::WriteOnly));
    theirs.write("MPX,X,4.0\n10,Fr,1\n30,,,,,03/04/24 "
                 "8:00\n41,40,1,42\n50,1,Ann,Fr20/h\n61,90,1,40,56,57\n70,1,Roof,12h,03/04/24 8:00,03/05/24 12:00\n");
    theirs.close();
    app().setDefaultProviderId(exchangeProvider);
    boxes->files = {file("back.mpx")};
    // The job takes 12 hours: 8 on 4 March and 4 on the 5th, until noon. With the 5th a holiday,
    // the rest moves to the 6th. The file then gets the form of dates used here; with the same
    // hours it keeps theirs.
    for (const bool works : {true, false}) { // on the second day
        QXUICalendar calendar;
        calendar.workingDays = {true, true, true, true, true, false, false};
        calendar.workingHours = {hours(8, 12), hours(13, 17)};
        if (!works) calendar.holidays = {{"Fair", {2004, 3, 5}}};
        ASSERT_TRUE(calendar.OnSaveDocument(file("here.cld")));
        ASSERT_TRUE(app().OpenDocumentFile(theirs.fileName()));
        QXUISession& session = *app().getActiveProject();
        ASSERT_TRUE(session.setCalendarUsage({true, file("here.cld"), monday, tuHour, 5}));
        ASSERT_TRUE(session.saveProject(true));
        QFile written(file("back.mpx"));
        ASSERT_TRUE(written.open(QFile::ReadOnly));
        const QString text = QString::fromUtf8(written.readAll());
        EXPECT_TRUE(text.contains(works ? "03/05/2024" : "06.03.2024")) << text.toStdString();
        EXPECT_TRUE(text.contains("Fr20/h")) << "another currency: " << text.toStdString();
        app().closeWorkspace();
    }
    app().setDefaultProviderId(fileProvider);
}

TEST_F(WorkingTime, APlanOfAnotherProgramGoesBackInTheUnitThatItCountsNow) {
    app().setDefaultProviderId(exchangeProvider);
    boxes->files = {file("back.mpx")};
    // The unit of the project here, then unit and length in their file. In the second case their 5
    // hours become 5 days, as the number stays and only the unit changes.
    for (const auto& [unit, theirUnit, theirLength] :
         {std::tuple(tuHour, "1", "5h"), {tuDay, "1", "5h"}, {tuDay, "2", "5d"}}) {
        ASSERT_TRUE(app().OpenDocumentFile(writeTheirPlan(theirUnit, theirLength)));
        QXUISession& session = *app().getActiveProject();
        for (const int hoursOfDay : {9, 4}) { // first elsewhere, then at the same place again
            ASSERT_TRUE(session.setCalendarUsage(officeWeek(unit, {hours(8, 8 + hoursOfDay)})));
            ASSERT_TRUE(session.saveProject(hoursOfDay == 9));
            QFile written(file("back.mpx"));
            ASSERT_TRUE(written.open(QFile::ReadOnly));
            const QString text = QString::fromUtf8(written.readAll());
            // Days are written as hours: 5 * 9 = 45 with the long day, 5 * 4 = 20 with the short
            // one.
            const QString length = QString::number(unit == tuDay ? 5 * hoursOfDay : 5);
            EXPECT_TRUE(text.contains(";Roof;;;" + length + ';')) << text.toStdString();
            EXPECT_TRUE(unit == tuHour || text.contains("25;2;8:00;" + QString::number(8 + hoursOfDay) + ":00"))
                << "and days are as long: " << text.toStdString();
        }
        app().closeWorkspace();
    }
    app().setDefaultProviderId(fileProvider);
}
