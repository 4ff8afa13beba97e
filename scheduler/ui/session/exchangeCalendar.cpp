/*
 * Stores a session's calendar in the project as MPX lines, and reads back what a project says of
 * its own unit and first day. describeCalendar() writes two properties, the length of a time unit
 * in minutes and the calendar's text. getExchangeUnit() reads the first of these;
 * getExchangeStart() reads a third one, which is not written here.
 */
#include "scheduler/ui/session/exchangeCalendar.h"

#include "scheduler/model/model.h"
#include "scheduler/ui/common/text.h"
#include "scheduler/ui/session/ProjectTime.h"

#include <algorithm>

// The lines of the published MPX 4.0 format: 20 names a calendar and its working days, 25 has the hours of a day of the
// week, 26 those of single days, and 30 the day on which the project begins. Weeks begin on Sunday.
namespace {

constexpr int mostYears = 10; // of holidays
const QString calendarName = QStringLiteral("Standard");

QString dateText(const QDate& date) { return date.toString(QStringLiteral("dd.MM.yyyy")); }

// Working from minute 480 to 1020 gives ";8:00;17:00"; only the minutes are padded to two digits.
QString hoursText(const WorkingHours& hours) {
    QString text;
    for (const QXUITimeInterval& each : hours)
        for (const int minute : {each.from, each.to % endOfDay}) // who works until midnight ends at 0:00
            text += QStringLiteral(";%1:%2").arg(minute / 60).arg(minute % 60, 2, 10, QLatin1Char('0'));
    return text;
}

// Null hours make it a day off, with 0 and no times.
QString dayText(const QDate& date, const WorkingHours* hours) {
    const QString day = dateText(date);
    return QStringLiteral("26;%1;%1;%2%3\n").arg(day).arg(hours ? 1 : 0).arg(hours ? hoursText(*hours) : QString());
}

QString calendarText(const QXUICalendar& calendar, const QDateTime& start, int years, bool countsDays) {
    QString flags, week;
    for (int day = 0; day < 7; ++day) {
        // The calendar's week begins on Monday, the format's on Sunday: day 0 reads entry 6, day 1
        // entry 0.
        const bool works = calendar.workingDays[std::size_t((day + 6) % 7)];
        flags += works ? QStringLiteral(";1") : QStringLiteral(";0");
        week += QStringLiteral("25;%1%2\n").arg(day + 1).arg(works ? hoursText(calendar.workingHours) : QString());
    }
    QString days;
    for (const QXUIExceptionDate& each : calendar.exceptions) {
        const WorkingHours* hours = calendar.getWorkingHours(each.date);
        // Where days are counted, a shorter working day must still last one whole unit, so it gets
        // the usual hours.
        days += dayText(each.date, hours && countsDays ? &calendar.workingHours : hours); // each counts as one
    }
    // Both ends are included: from 2024 with 20 years, holidays are written for 2024 to 2034.
    for (int year = start.date().year(); year <= start.date().year() + std::min(years, mostYears); ++year)
        for (const QXUIHoliday& each : calendar.holidays) {
            const QDate date(year, each.date.month(), each.date.day());
            // 29 February exists only in leap years, and an exception on the same date has its
            // line already.
            if (date.isValid() && !calendar.findException(date)) days += dayText(date, nullptr);
        }
    return QStringLiteral("20;") + calendarName + flags + QLatin1Char('\n') + week + days +
           QStringLiteral("30;;;;%1;%2 %3\n")
               .arg(calendarName, dateText(start.date()), start.time().toString(QStringLiteral("HH:mm")));
}

} // namespace

void describeCalendar(IQXProject& project, const ProjectTime& time) {
    const QXUICalendar* calendar = time.getCalendar();
    const CalendarUsage& usage = time.getUsage();
    std::optional<QDateTime> start = time.timeToDate(0, true);
    // The check for working hours also protects the calls of front() below.
    if (!calendar || calendar->workingHours.empty() || !start || usage.unit > tuDay) return;
    const bool countsDays = usage.unit == tuDay;
    if (countsDays) start->setTime(timeOfDay(calendar->workingHours.front().from));
    // A day is as long as its working hours: 8:00 to 12:00 and 13:00 to 17:00 make 480 minutes.
    const qint64 unit =
        countsDays ? workingSeconds(calendar->workingHours) : secondsPerTimeUnit(usage.unit, usage.origin);
    const QString text = calendarText(*calendar, *start, usage.horizonYears, countsDays);
    project.addProperty(exchangeUnitProperty, TIValue(double(unit) / 60));
    project.addProperty(exchangeCalendarProperty, TIValue(toDstring(text), TIValue::ttString));
}

std::optional<TimeUnit> getExchangeUnit(const IQXProject& project) {
    constexpr double minute = 1, hour = 60, longestDay = 24 * hour;
    const TIValue* found = project.findProperty(exchangeUnitProperty);
    const double unit = found ? found->asReal() : 0;
    // So 480 is read as days, while 10080, a full week, gives nothing.
    if (unit == minute) return tuMinute;
    if (unit == hour) return tuHour;
    return unit > hour && unit <= longestDay ? std::optional(tuDay) : std::nullopt;
}

std::optional<QDateTime> getExchangeStart(const IQXProject& project) {
    const TIValue* found = project.findProperty(exchangeStartProperty);
    // The property counts days from 1 January 1970, so 31 is 1 February 1970.
    return found ? std::optional(plainDate(QDate(1970, 1, 1).addDays(found->asInt()))) : std::nullopt;
}
