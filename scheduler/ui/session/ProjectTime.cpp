/*
 * Converts between the three ways in which a project tells time: working time in the project's
 * unit, elapsed time in the charts' unit, and dates, and writes them as text. Working time is
 * counted from midnight of the origin's day, elapsed time from workBegin(), the first moment of
 * work. toWorkingTime() and toElapsedTime() translate between the two, the latter by way of
 * timeToDate(). Without a calendar the numbers pass through unchanged apart from being bounded.
 * Whatever lies beyond the calendar's horizon becomes infinite, and the session, when there is
 * one, says which number that is.
 */
#include "scheduler/ui/session/ProjectTime.h"

#include "scheduler/model/model.h"
#include "scheduler/ui/common/text.h"

#include <QLocale>

#include <algorithm>
#include <cfloat>
#include <limits>
#include <utility>

namespace {

// Drops the time that the origin carries, so that counting begins with its whole day.
QDateTime midnight(const QDateTime& date) { return plainDate(date.date()); }

// How the user's desktop writes dates: "dd.MM.yyyy", in the order of its parts and with their separator.
struct DateStyle {
    enum Order { MonthFirst, DayFirst, YearFirst } order = DayFirst;
    QChar separator = QLatin1Char('.');
    QChar timeSeparator = QLatin1Char(':');
};

// Read from the locale once, at the first use; a later change of the locale is not seen by a
// running program.
DateStyle dateStyle() {
    static const DateStyle style = [] {
        DateStyle read;
        const QString date = QLocale().dateFormat(QLocale::ShortFormat);
        const qsizetype year = date.indexOf(QLatin1Char('y')), month = date.indexOf(QLatin1Char('M')),
                        day = date.indexOf(QLatin1Char('d'));
        // The positions of the letters tell the order: in "M/d/yy" the month is at 0 and the day
        // at 2, so it is MonthFirst; in "yyyy-MM-dd" the year is in front of both.
        read.order = year < month && year < day ? DateStyle::YearFirst
                     : month < day              ? DateStyle::MonthFirst
                                                : DateStyle::DayFirst;
        // An apostrophe quotes literal text in Qt's date formats, so it can't be the separator.
        // Without other punctuation the dot stays.
        const auto isSeparator = [](QChar c) { return c.isPunct() && c != QLatin1Char('\''); };
        const auto found = std::find_if(date.begin(), date.end(), isSeparator);
        if (found != date.end()) read.separator = *found;
        return read;
    }();
    return style;
}

// Day, month and year in the user's order.
QString arranged(const QString& day, const QString& month, const QString& year) {
    const DateStyle style = dateStyle();
    switch (style.order) {
    case DateStyle::MonthFirst:
        return month + style.separator + day + style.separator + year;
    case DateStyle::YearFirst:
        return year + style.separator + month + style.separator + day;
    default:
        return day + style.separator + month + style.separator + year;
    }
}

QString twoDigits(int number) { return QStringLiteral("%1").arg(number, 2, 10, QLatin1Char('0')); }

// Leaves as soon as the text is as fine as the unit. March 2024 reads "03, 2024", or "2024 03"
// where the year comes first. Hours are written with their minutes too, since work may begin
// between two hours.
QString dateText(const QDateTime& moment, TimeUnit unit) {
    const QDate date = moment.date();
    const QString year = QString::number(date.year()), month = twoDigits(date.month());
    if (unit == tuYear) return year;
    if (unit == tuMonth)
        return dateStyle().order == DateStyle::YearFirst ? year + QLatin1Char(' ') + month
                                                         : month + QStringLiteral(", ") + year;
    QString text = arranged(twoDigits(date.day()), month, year);
    if (unit == tuDay) return text;
    const QChar separator = dateStyle().timeSeparator;
    const QTime time = moment.time();
    text += QLatin1Char(' ') + twoDigits(time.hour()) + separator + twoDigits(time.minute());
    if (unit == tuSecond) text += separator + twoDigits(time.second());
    return text;
}

// "2 hour(s) 15 minute(s)": larger units only where there are any.
QString durationText(int count, TimeUnit unit) {
    QString text;
    // The unit's own number is passed with always, so that a duration of zero still reads "0
    // minute(s)" instead of nothing.
    const auto add = [&](int number, SchedulerText name, bool always = false) {
        if (number <= 0 && !always) return;
        if (!text.isEmpty()) text += QLatin1Char(' ');
        text += QString::number(number) + QLatin1Char(' ') + desktop::GetText(name);
    };
    switch (unit) {
    // 3725 seconds give 1 hour, 125 / 60 = 2 minutes and 5 seconds. Hours are not gathered into
    // days: 30 hours stay "30 hour(s)".
    case tuSecond:
        add(count / 3600, txHourCount);
        add(count % 3600 / 60, txMinuteCount);
        add(count % 60, txSecondCount, true);
        break;
    case tuMinute:
        add(count / 60, txHourCount);
        add(count % 60, txMinuteCount, true);
        break;
    case tuMonth:
        add(count / 12, txYearCount);
        add(count % 12, txMonthCount, true);
        break;
    case tuHour:
        add(count, txHourCount, true);
        break;
    case tuDay:
        add(count, txDayCount, true);
        break;
    default:
        add(count, txYearCount, true);
        break;
    }
    return text;
}

} // namespace

int ProjectTime::getIntInf() const { return session_ ? session_->getIntInf() : std::numeric_limits<int>::max(); }
double ProjectTime::getRealInf() const { return session_ ? session_->getRealInf() : DBL_MAX; }
const TIValueFormat* ProjectTime::getFormat() const { return session_ ? &session_->getFormat() : nullptr; }

// Both the language's limit and the session's infinity count as infinite. The two differ even
// without a session, because -max is one more than min.
bool ProjectTime::isMinusInf(int time) const { return time == std::numeric_limits<int>::min() || time == -getIntInf(); }

bool ProjectTime::isPlusInf(int time) const { return time == std::numeric_limits<int>::max() || time == getIntInf(); }

// A count in the range of times; beyond it is infinite.
int ProjectTime::bounded(qint64 count) const {
    // The count comes in as 64 bits so that sums and quotients can be compared before they are
    // narrowed to int.
    const qint64 infinity = getIntInf();
    return int(std::clamp(count, -infinity, infinity));
}

qint64 ProjectTime::projectUnitSeconds() const { return secondsPerTimeUnit(usage_.unit, usage_.origin); }
qint64 ProjectTime::getChartUnitSeconds() const { return secondsPerTimeUnit(getChartUnit(), usage_.origin); }

// Zero of the elapsed time. With a week from Monday to Friday and work from 08:00, an origin on
// Saturday gives Monday 08:00, or Monday 00:00 when the unit is a day or longer. Needs the
// calendar.
QDateTime ProjectTime::workBegin() const {
    return calendar_->startOfWork(midnight(usage_.origin), usage_.unit < tuDay);
}

// With work from 08:30 a chart in hours couldn't show where work begins, so it counts minutes.
TimeUnit ProjectTime::getChartUnit() const {
    return usage_.unit == tuHour && usesCalendar() && !calendar_->hasFullHours() ? tuMinute : usage_.unit;
}

// Takes elapsed units from workBegin() on and returns the working time among them. endsInWork
// stays true for infinite counts and without a calendar.
int ProjectTime::toWorkingTime(qint64 count, TimeUnit unit, bool* endsInWork) const {
    if (endsInWork) *endsInWork = true;
    const int infinity = getIntInf();
    // Infinity has to be caught before it is multiplied by the unit's seconds, which would make an
    // ordinary number of it.
    if (count >= infinity) return infinity;
    if (count <= -infinity) return -infinity;
    if (!usesCalendar()) return int(count);

    const qint64 seconds = count * secondsPerTimeUnit(unit, usage_.origin);
    if (usage_.unit < tuDay) {
        // No result means that the end is beyond the horizon. A unit that is not completely worked
        // is dropped by the division.
        const auto working = calendar_->countWorkingSeconds(workBegin(), seconds, endsInWork);
        return working ? bounded(*working / projectUnitSeconds()) : infinity;
    }
    if (calendar_->exceedsHorizon(seconds)) return infinity;
    // The day on which the count ends is not counted itself: from Monday on, 7 days end on the
    // next Monday and hold 5 working days in a week from Monday to Friday. Negative counts end on
    // the first day and give 0.
    const QDate first = workBegin().date(), end = first.addDays(std::max<qint64>(seconds / secondsPerDay, 0));
    if (endsInWork) *endsInWork = calendar_->isWorkingDay(end);
    return bounded(calendar_->countWorkingDays(first, end));
}

// With work from 08:00 to 12:00 and 13:00 to 17:00, 4 working hours end at 12:00, which is 4
// elapsed hours, but with preferStart they lead to 13:00, which is 5.
int ProjectTime::toElapsedTime(int workingTime, bool preferStart) const {
    if (!usesCalendar()) return workingTime;
    if (isMinusInf(workingTime)) return -getIntInf();
    const std::optional<QDateTime> date = timeToDate(workingTime, preferStart);
    return date ? bounded(workBegin().secsTo(*date) / getChartUnitSeconds()) : getIntInf();
}

// The start and the end are elapsed times in the charts' unit, the duration is working time in the
// project's. With a calendar the result is false when the end is plus infinity, also because it
// passes the horizon.
bool ProjectTime::addWorkingDuration(int& end, int start, int duration, bool preferStart) const {
    const int infinity = getIntInf();
    // Plus infinity is tested first, so it wins when the other operand is minus infinity.
    if (isPlusInf(start) || isPlusInf(duration)) {
        end = infinity;
        return !usesCalendar();
    }
    if (isMinusInf(start) || isMinusInf(duration)) {
        end = -infinity;
        return true;
    }
    if (!usesCalendar()) {
        end = bounded(qint64(start) + duration);
        return true;
    }
    // The duration can only be added in working time, so the start is converted there and the sum
    // back. With work from 08:00 to 12:00 and 13:00 to 17:00, a start at 3 (11:00) and 2 hours
    // make 5 working hours, which end at 14:00, elapsed 6: the break is skipped.
    const int begin = toWorkingTime(start, getChartUnit());
    end = isPlusInf(begin) ? infinity : toElapsedTime(bounded(qint64(begin) + duration), preferStart);
    return end != infinity;
}

std::optional<QDateTime> ProjectTime::timeToDate(int workingTime, bool preferStart) const {
    if (!usesCalendar() || isMinusInf(workingTime) || isPlusInf(workingTime)) return std::nullopt;
    // Counts from midnight and not from workBegin(); no work lies between the two, so the counts
    // agree. The result is empty beyond the horizon too.
    return calendar_->workingTimeToDate(midnight(usage_.origin), projectUnitSeconds(), workingTime, preferStart);
}

// The offset is elapsed time, nights and days off included, in contrast to the working time that
// timeToDate() takes.
QDateTime ProjectTime::offsetToDate(qint64 offset, TimeUnit unit) const {
    const QDateTime start = usesCalendar() ? workBegin() : midnight(usage_.origin);
    return start.addSecs(offset * secondsPerTimeUnit(unit, usage_.origin));
}

int ProjectTime::dateToWorkingTime(const QDateTime& date, bool isStart) const {
    const QDateTime origin = midnight(usage_.origin);
    const qint64 seconds = origin.secsTo(date);
    if (!usesCalendar()) return bounded(seconds / projectUnitSeconds());
    if (usage_.unit < tuDay) {
        // An end entered as 23:59 stands for midnight, so the missing minute is added; otherwise
        // the last unit of such a day would be lost by the division.
        const bool isMidnight = !isStart && date.time() == timeOfDay(endOfDay); // no field shows 24:00
        const auto working = calendar_->countWorkingSeconds(origin, seconds + (isMidnight ? 60 : 0));
        // Rounds starts up and ends down: 2.5 working hours are 9000 seconds, which give (9000 +
        // 3599) / 3600 = 3 for a start and 2 for an end.
        const qint64 unit = projectUnitSeconds(), rest = isStart ? unit - 1 : 0;
        return working ? bounded((*working + rest) / unit) : getIntInf();
    }
    return calendar_->exceedsHorizon(seconds) ? getIntInf()
                                              : bounded(calendar_->countWorkingDays(origin.date(), date.date()));
}

// back() needs at least one usual interval. setUsage() takes a calendar only after canApply() has
// found working time in those hours.
QTime ProjectTime::endOfWork(const QDate& date) const {
    const WorkingHours* hours = calendar_->getWorkingHours(date);
    return timeOfDay((hours ? *hours : calendar_->workingHours).back().to);
}

TimeSituation ProjectTime::classifyDate(const QDateTime& date, TimeUnit unit, qint64& length) const {
    // Without a calendar there is one endless stretch of work.
    if (!usesCalendar()) {
        length = getIntInf();
        return TimeSituation::Working;
    }
    return calendar_->classifyTime(truncateDate(date, unit), secondsPerTimeUnit(unit, date), length);
}

// Texts -------------------------------------------------------------------------------------------------------------

QString ProjectTime::timeText(int time, TQXVariableKind kind, bool preferStart) const {
    // Infinite times have to be caught first, because timeToDate() has no date for them and would
    // lose the sign of minus infinity.
    if (isMinusInf(time)) return QStringLiteral("-INF");
    if (isPlusInf(time)) return QStringLiteral("INF");
    if (usesCalendar() && kind == vkTime) {
        const std::optional<QDateTime> date = timeToDate(time, preferStart);
        return date ? dateText(*date, usage_.unit) : QStringLiteral("INF");
    }
    if (usesCalendar() && kind == vkDuration) return durationText(time, usage_.unit);
    return QString::number(time);
}

QString ProjectTime::timeIntervalText(const TIValue& value, TQXVariableKind kind, bool preferStart) const {
    const TIInt bounds = value.asIInt();
    const QString low = timeText(bounds.lo, kind, preferStart);
    return bounds.lo == bounds.hi ? low : low + QStringLiteral(" - ") + timeText(bounds.hi, kind, preferStart);
}

// Compares the slot itself with the one at that position of its job, so a time slot elsewhere in
// the job doesn't match.
bool ProjectTime::isTimeOfJob(const IQXVariable& variable, JobSlot time) {
    const auto* slot = variable.getKind() == vkTime ? dynamic_cast<const IQXSlot*>(&variable) : nullptr;
    return slot && slot->getStruct().getObjectType() == otJob && slot->getStruct().getSlots().getAt(time) == slot;
}

// What takes no time is over as soon as it begins, which is when the work before it ended.
bool ProjectTime::isMilestone(std::optional<int> duration) const { return usage_.unit < tuDay && duration == 0; }

bool ProjectTime::readsAsStart(const IQXVariable& variable, const IQXSolution* solution) const {
    // Apart from the starts of jobs, the type decides: intervals read as the moment at which work
    // ended, other types as that at which it goes on.
    if (!isTimeOfJob(variable, startSlot)) return variable.getType() != vtIntervalInteger;
    const auto& job = dynamic_cast<const IQXSlot&>(variable).getStruct();
    // The upper bound decides: a duration of 0 to 3 may still take time, so its job reads as a
    // start; only an upper bound of 0 makes a milestone.
    return !isMilestone(valueIn(solution, *job.getSlots().getAt(durationSlot)).asIInt().hi);
}

QString ProjectTime::getValueText(const IQXVariable& variable, const IQXSolution* solution) const {
    const TIValue& value = valueIn(solution, variable);
    const TQXVariableKind kind = variable.getKind();
    const bool isTime = kind == vkTime || kind == vkDuration, preferStart = readsAsStart(variable, solution);
    switch (variable.getType()) {
    case vtIntervalInteger:
        return timeIntervalText(value, kind, preferStart);
    case vtInteger:
    case vtReal:
        // Undefined and null values hold no number to convert, so they fall through to the value's
        // own text below.
        if (usesCalendar() && isTime && !value.isUndefined() && !value.isNull())
            return timeText(value.asInt(), kind, preferStart);
        break;
    default:
        break;
    }
    return toQString(value.asString(vbBoth, getFormat()));
}

QString ProjectTime::getDatePattern() {
    return arranged(QStringLiteral("dd"), QStringLiteral("MM"), QStringLiteral("yyyy"));
}

QString ProjectTime::getDateTimePattern() const {
    QString pattern = getDatePattern();
    if (usage_.unit >= tuDay) return pattern;
    const QChar separator = dateStyle().timeSeparator;
    // Work that lasts until midnight is shown as ending at 23:59, so the field needs its minutes
    // although the calendar has full hours.
    const bool endsLate = usesCalendar() && calendar_->lastsUntilMidnight(); // at 23:59
    const bool hasFullHours = getChartUnit() == tuHour && !endsLate;
    // The quotes make the zeros literal text, as in "HH:'00'", so that the minutes can't be
    // edited.
    pattern += QStringLiteral(" HH") + separator + (hasFullHours ? QStringLiteral("'00'") : QStringLiteral("mm"));
    return usage_.unit == tuSecond ? pattern + separator + QStringLiteral("ss") : pattern;
}

QString ProjectTime::getTimeUnitName() const {
    // Relies on the names of the units standing in the texts in the same order as in TimeUnit,
    // from txSeconds on.
    return usage_.unit <= tuYear ? desktop::GetText(txSeconds + int(usage_.unit)) : QString();
}

// The calendar -------------------------------------------------------------------------------------------------------

bool ProjectTime::setUsage(const CalendarUsage& usage) {
    // Loaded aside and moved in at the end, so that a failure leaves the former usage and its
    // calendar in force. Without a calendar this stays null and the former one is released.
    std::unique_ptr<QXUICalendar> loaded;
    if (usage.used) {
        loaded = std::make_unique<QXUICalendar>();
        QString failure;
        if (!loaded->read(usage.file, failure)) {
            showText(txCalendarNotLoaded, QStringLiteral(" \"%1\".\n%2").arg(usage.file, failure));
            return false;
        }
        if (!loaded->canApply()) return false;
        // The horizon belongs to the project's usage and is not read from the calendar's file.
        loaded->setHorizon(usage.horizonYears);
    }
    usage_ = usage;
    calendar_ = std::move(loaded);
    return true;
}

void ProjectTime::restoreUsage(CalendarUsage usage) {
    // A calendar that was missed before is tried again.
    usage.used = usage.used || std::exchange(usage.missed, false);
    if (setUsage(usage)) return;
    // Keeps the file and the other settings but counts in plain numbers. This second call loads
    // nothing, so it can't fail.
    usage.used = false;
    usage.missed = true;
    setUsage(usage);
}
