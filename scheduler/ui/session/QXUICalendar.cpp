/*
 * Keeps a calendar of working days, usual hours, yearly holidays and exceptional dates as a
 * document, and converts between dates and working time. The conversions use running totals per
 * day in sums_, which cover() extends as far as a question needs; a change to days or hours has to
 * be followed by touch(), or old totals answer. Intervals are minutes of the day without their
 * end, and are kept sorted and free of overlaps. Holidays and exceptions have to be sorted by
 * date, because they are found by binary search. The horizon bounds the searches, and what lies
 * beyond it has no result.
 */
#include "scheduler/ui/session/QXUICalendar.h"

#include "desktop/Archive.h"
#include "desktop/files.h"
#include "scheduler/ui/common/commands.h"
#include "scheduler/ui/common/text.h"

#include <QFile>

#include <algorithm>

namespace {

constexpr qint64 daysPerYear = 365; // the horizon counts plain years
constexpr int longestHorizon = 1000;

qint64 secondsBetween(const QDateTime& from, const QDateTime& to) { return from.secsTo(to); }

// Leaves Serialize() at once; read() catches the error and hands its text to the caller.
[[noreturn]] void reportDamage(const char* what) {
    throw desktop::ArchiveError(desktop::ArchiveError::Cause::BadIndex, what);
}

QXUITimeInterval readInterval(desktop::Archive& archive) {
    const auto readTime = [&] {
        // The two reads are declarators of one declaration and so run in this order. As arguments
        // of one call their order would be open.
        const int hour = archive.ReadInt(), minute = archive.ReadInt();
        if (hour < 0 || hour > 23 || minute < 0 || minute > 59) reportDamage("an hour is out of range");
        return hour * 60 + minute;
    };
    // An end stored as 23:59 becomes midnight here; writeHours() does the reverse.
    const int from = readTime(), to = endOfWork(readTime());
    // An interval that ends where it begins is accepted; it adds no seconds, and classifyTime()
    // skips it.
    if (to < from) reportDamage("working time ends before it begins");
    return {from, to};
}

WorkingHours readHours(desktop::Archive& archive) {
    WorkingHours hours;
    for (int left = archive.ReadInt(); left > 0; --left) hours.push_back(readInterval(archive));
    // Sorting comes first because the check below compares neighbours only. Intervals that just
    // meet, such as 08:00 to 12:00 and 12:00 to 17:00, pass and stay separate.
    std::stable_sort(hours.begin(), hours.end(), [](const auto& a, const auto& b) { return a.from < b.from; });
    for (std::size_t i = 1; i < hours.size(); ++i)
        if (hours[i].from < hours[i - 1].to) reportDamage("working times overlap");
    return hours;
}

void writeHours(desktop::Archive& archive, const WorkingHours& hours) {
    archive.WriteInt(int(hours.size()));
    for (const QXUITimeInterval& interval : hours)
        for (const QTime time : {timeOfDay(interval.from), timeOfDay(interval.to)}) {
            archive.WriteInt(time.hour());
            archive.WriteInt(time.minute());
        }
}

QDate readDay(desktop::Archive& archive) {
    const QDateTime date = archive.ReadDate();
    if (!date.isValid()) reportDamage("a date is missing");
    return date.date();
}

// The entries must be sorted by date. Of several with the same date the first is found. The
// pointer leads into the vector, so it ends with the next change to that; null means that there is
// no such date.
template <class Entry>
auto findDate(const std::vector<Entry>& entries, const QDate& date) {
    const auto found = std::lower_bound(entries.begin(), entries.end(), date,
                                        [](const Entry& entry, const QDate& wanted) { return entry.date < wanted; });
    return found != entries.end() && found->date == date ? &*found : nullptr;
}

// Stable, so that entries with the same date keep their order in the file and findDate() returns
// the earliest of them.
template <class Entry>
void sortByDate(std::vector<Entry>& entries) {
    std::stable_sort(entries.begin(), entries.end(), [](const auto& a, const auto& b) { return a.date < b.date; });
}

} // namespace

void addWorkingHours(WorkingHours& hours, QXUITimeInterval added) {
    // The added interval absorbs those that it touches and grows while the list is walked, which
    // the capture by reference makes visible to the next comparison. Adding 11:00 to 14:00 to
    // 08:00 to 12:00 and 13:00 to 17:00 first makes 08:00 to 14:00, then 08:00 to 17:00, and one
    // interval is left.
    std::erase_if(hours, [&](const QXUITimeInterval& other) {
        if (!other.touches(added)) return false;
        added = {std::min(other.from, added.from), std::max(other.to, added.to)};
        return true;
    });
    // Inserted by its beginning, since other methods take front() and back() for the earliest and
    // the latest work.
    hours.insert(std::upper_bound(hours.begin(), hours.end(), added,
                                  [](const auto& a, const auto& b) { return a.from < b.from; }),
                 added);
}

int workingSeconds(const WorkingHours& hours) {
    int seconds = 0;
    for (const QXUITimeInterval& interval : hours) seconds += interval.seconds();
    return seconds;
}

// For ends of intervals only: as the end is not part of an interval, 23:59 taken literally would
// lose the last minute of the day.
int endOfWork(int shown) { return shown == lastMinute ? endOfDay : shown; }

QTime timeOfDay(int minutes) {
    // QTime has no 24:00, so the end of the day is shown as its last minute.
    const int shown = std::min(minutes, lastMinute);
    return QTime(shown / 60, shown % 60);
}

QString timeOfDayText(int minutes) { return timeOfDay(minutes).toString(QStringLiteral("HH:mm")); }

QXUICalendar::QXUICalendar() {
    // Both commands for saving are enabled only while there are changes.
    const auto whenModified = [this](desktop::CommandState& state) { state.Enable(IsModified()); };
    for (const int command : {int(cmdSaveCalendar), int(cmdSave)})
        OnCommand(
            command, [this] { DoFileSave(); }, whenModified);
    OnCommand(cmdSaveCalendarAs, [this] { DoSave({}); });
}

// Forgets the running totals; cover() builds them anew when they are next needed.
void QXUICalendar::touch() { sums_ = {}; }

// Days --------------------------------------------------------------------------------------------------------------

const QXUIExceptionDate* QXUICalendar::findException(const QDate& date) const { return findDate(exceptions, date); }

const QXUIHoliday* QXUICalendar::findHoliday(const QDate& date) const {
    // Holidays recur yearly and are kept under 2004, a leap year, so that 29 February has a place
    // too. 1 May 2025 is looked up as 1 May 2004.
    return findDate(holidays, QDate(2004, date.month(), date.day()));
}

bool QXUICalendar::isWorkingDay(const QDate& date, bool withExceptions) const {
    // An exception outranks both the holidays and the week: it can make a Sunday a working day or
    // a Monday a day off.
    if (withExceptions)
        if (const QXUIExceptionDate* exception = findException(date)) return exception->working;
    // Qt numbers the days from Monday = 1, so index 0 is Monday.
    return !findHoliday(date) && workingDays[std::size_t(date.dayOfWeek() - 1)];
}

const WorkingHours* QXUICalendar::getWorkingHours(const QDate& date) const {
    // Null stands for a day off, which callers use as the test for one. A working exception
    // without hours of its own has the usual ones.
    if (!isWorkingDay(date)) return nullptr;
    const QXUIExceptionDate* exception = findException(date);
    return exception && !exception->hours.empty() ? &exception->hours : &workingHours;
}

bool QXUICalendar::hasFullHours() const {
    // An empty list counts as full. That suits exceptions without their own hours, because the
    // usual hours are tested as well.
    const auto areFull = [](const WorkingHours& hours) {
        return std::all_of(hours.begin(), hours.end(),
                           [](const QXUITimeInterval& each) { return each.from % 60 == 0 && each.to % 60 == 0; });
    };
    return areFull(workingHours) && std::all_of(exceptions.begin(), exceptions.end(),
                                                [&](const QXUIExceptionDate& each) { return areFull(each.hours); });
}

bool QXUICalendar::lastsUntilMidnight() const {
    // Looking at the last interval is enough, because they are sorted and don't overlap.
    const auto isLate = [](const WorkingHours& hours) { return !hours.empty() && hours.back().to == endOfDay; };
    return isLate(workingHours) || std::any_of(exceptions.begin(), exceptions.end(),
                                               [&](const QXUIExceptionDate& each) { return isLate(each.hours); });
}

// A horizon of 5 years is 1825 days. The limits keep a negative or huge setting from breaking the
// searches that run up to it.
qint64 QXUICalendar::horizonDays() const { return daysPerYear * std::clamp(horizonYears_, 0, longestHorizon); }

bool QXUICalendar::exceedsHorizon(qint64 seconds) const { return seconds >= horizonDays() * secondsPerDay; }

// Sums --------------------------------------------------------------------------------------------------------------

const QXUICalendar::Sums& QXUICalendar::cover(qint64 from, qint64 to) const {
    // Entry i of the totals holds the work of the i days from sums_.first on, without day first +
    // i itself, so both lists start with 0. From a Friday on, in a week from Monday to Friday, the
    // days read 0, 1, 1, 1, 2. Sums can't grow to the front: an earlier day starts them anew, but
    // as far as they reached before.
    if (sums_.seconds.empty() || from < sums_.first) {
        to = std::max(to, sums_.seconds.empty() ? to : sums_.end());
        sums_ = {from, {0}, {0}};
    }
    // Grows by a year or more at a time, so that a row of questions about successive days doesn't
    // extend the totals day by day.
    if (to > sums_.end()) to = std::max(to, sums_.end() + daysPerYear);
    while (sums_.end() < to) {
        const QDate day = QDate::fromJulianDay(sums_.end());
        const WorkingHours* hours = getWorkingHours(day);
        sums_.seconds.push_back(sums_.seconds.back() + (hours ? ::workingSeconds(*hours) : 0));
        sums_.days.push_back(sums_.days.back() + (hours ? 1 : 0));
    }
    return sums_;
}

// Of a covered day: from the first covered one up to the moment.
qint64 QXUICalendar::secondsBefore(const QDateTime& moment, const Sums& sums) const {
    const QDate day = moment.date();
    // The days before this one come from the totals, its own hours from the loop. With work from
    // 08:00 to 12:00 and 13:00 to 17:00, 14:00 adds 14400 + 3600 seconds; the clamp gives 0 for
    // intervals still to come and the full length for those that are over.
    qint64 seconds = sums.seconds[std::size_t(day.toJulianDay() - sums.first)];
    const int time = moment.time().msecsSinceStartOfDay() / 1000;
    if (const WorkingHours* hours = time > 0 ? getWorkingHours(day) : nullptr)
        for (const QXUITimeInterval& interval : *hours)
            seconds += std::clamp(time - interval.from * 60, 0, interval.seconds());
    return seconds;
}

// Counts the first day but not the last: from Friday to Monday there is 1 in a week from Monday to
// Friday. Dates in reverse order give 0.
qint64 QXUICalendar::countWorkingDays(const QDate& from, const QDate& to) const {
    const qint64 first = from.toJulianDay(), end = to.toJulianDay();
    if (end <= first) return 0;
    const Sums& sums = cover(first, end);
    return sums.days[std::size_t(end - sums.first)] - sums.days[std::size_t(first - sums.first)];
}

std::optional<qint64> QXUICalendar::countWorkingSeconds(const QDateTime& start, qint64 seconds,
                                                        bool* endsInWork) const {
    // Leaves endsInWork as it was, so a caller that needs it has to set it beforehand.
    if (exceedsHorizon(seconds)) return std::nullopt;
    if (endsInWork) *endsInWork = true;
    if (seconds <= 0) return 0;
    const QDateTime end = start.addSecs(seconds);
    const Sums& sums = cover(start.date().toJulianDay(), end.date().toJulianDay() + 1);
    // Asks about the moment of the end itself: with work from 08:00 to 12:00 and 13:00 to 17:00,
    // 12:00 is outside work and 13:00 is within it.
    if (endsInWork) {
        const WorkingHours* hours = getWorkingHours(end.date());
        const int time = end.time().msecsSinceStartOfDay() / 1000;
        *endsInWork = hours && std::any_of(hours->begin(), hours->end(), [&](const QXUITimeInterval& interval) {
                          return interval.from * 60 <= time && time < interval.to * 60;
                      });
    }
    return secondsBefore(end, sums) - secondsBefore(start, sums);
}

std::optional<QDateTime> QXUICalendar::workingTimeToDate(const QDateTime& origin, qint64 secondsPerUnit, qint64 count,
                                                         bool preferStart) const {
    const qint64 first = origin.date().toJulianDay(), limit = first + horizonDays();
    // Times before the origin are treated as the origin, since nothing is counted there.
    count = std::max<qint64>(count, 0);
    const bool wholeDays = secondsPerUnit >= secondsPerDay;
    const qint64 wanted = wholeDays ? count : count * secondsPerUnit;
    // A count of zero has no work in front of it that could have ended, so it leads to where work
    // begins.
    const bool next = preferStart || wanted == 0; // where work goes on behind the count, not where the count is full

    // The sums are extended as far as the answer needs them.
    for (qint64 end = std::min(limit, first + daysPerYear);; end = std::min(limit, end + 4 * daysPerYear)) {
        const Sums& sums = cover(first, end);
        const std::vector<qint64>& totals = wholeDays ? sums.days : sums.seconds;
        // The totals may begin before the origin because of earlier questions, so the target is
        // measured from the origin's entry.
        const auto begin = totals.begin() + (first - sums.first);
        const qint64 target = *begin + wanted;
        const auto last = totals.begin() + (end - sums.first) + 1;
        // The first total behind the day on which the count is full.
        const auto full = next ? std::upper_bound(begin, last, target) : std::lower_bound(begin, last, target);
        // The totals end before the count is reached: either the horizon is exhausted or the next
        // round covers more. The references are taken again then, because cover() may replace the
        // lists.
        if (full == last) {
            if (end == limit) return std::nullopt;
            continue;
        }
        // A total counts the days in front of its own position, hence the -1. Five working days
        // from a Monday on, in a week from Monday to Friday, are full at entry 5, so on Friday,
        // while the first larger total is entry 8, so work goes on next Monday.
        const QDate day = QDate::fromJulianDay(first + (full - begin) - 1);
        // Work that fills its last day ends at the midnight after it: Friday's work reads as
        // Saturday 00:00.
        if (wholeDays) return plainDate(next ? day : day.addDays(1));

        // What remains to be worked on the day itself. The day has hours, because the totals rise
        // on working days only.
        qint64 left = target - *(full - 1);
        for (const QXUITimeInterval& interval : *getWorkingHours(day)) {
            // At the border of two intervals the two readings differ: with work from 08:00 to
            // 12:00 and 13:00 to 17:00, 4 hours end at 12:00, but work goes on at 13:00.
            if (next ? left < interval.seconds() : left <= interval.seconds() && left > 0)
                return plainDate(day).addSecs(interval.from * 60 + left);
            left -= interval.seconds();
        }
        return std::nullopt;
    }
}

QDateTime QXUICalendar::startOfWork(const QDateTime& origin, bool atFirstInterval) const {
    // The origin has to be a midnight, because the beginning of work is added to it as an offset
    // into the day. If no working day lies within the horizon, the origin itself is returned.
    for (qint64 days = 0; days < horizonDays(); ++days) {
        const QDateTime moment = origin.addDays(days);
        const WorkingHours* hours = getWorkingHours(moment.date());
        if (!hours) continue;
        return atFirstInterval && !hours->empty() ? moment.addSecs(hours->front().from * 60) : moment;
    }
    return origin;
}

TimeSituation QXUICalendar::classifyTime(const QDateTime& moment, qint64 secondsPerUnit, qint64& length) const {
    const QDate day = moment.date();
    const WorkingHours* hours = getWorkingHours(day);

    // Counts the days of the same sort from this one on, up to 8: a Monday gives 5 in a week from
    // Monday to Friday. The length may be shorter than the whole stretch.
    if (secondsPerUnit == secondsPerDay) {
        for (length = 1; length < 8 && isWorkingDay(day.addDays(length)) == (hours != nullptr);) ++length;
        return hours ? TimeSituation::Working : TimeSituation::DayOff;
    }
    // A day off lasts until the midnight at which the next working day begins: in hours, Saturday
    // 10:00 gives 38 when Monday is the next one.
    if (!hours) {
        qint64 days = 1;
        while (days < horizonDays() && !isWorkingDay(day.addDays(days))) ++days;
        length = secondsBetween(moment, plainDate(day.addDays(days))) / secondsPerUnit;
        return TimeSituation::DayOff;
    }

    const int time = moment.time().msecsSinceStartOfDay() / 1000;
    for (const QXUITimeInterval& interval : *hours) {
        // Intervals that are over or empty say nothing about this moment.
        if (interval.seconds() == 0 || interval.to * 60 <= time) continue;
        if (interval.from * 60 <= time) {
            length = (interval.to * 60 - time) / secondsPerUnit;
            // Less than a unit of work is left, such as 30 minutes when counting hours, so what
            // follows the interval decides.
            if (length > 0) return TimeSituation::Working;
            continue;
        }
        length = (interval.from * 60 - time) / secondsPerUnit;
        if (length > 0) return TimeSituation::Gap;
        // A gap shorter than a unit belongs to what follows it.
        length = interval.seconds() / secondsPerUnit;
        return TimeSituation::Working;
    }
    // After the last interval the gap lasts until work begins on the next day, or until midnight
    // if that is a day off, which is then classified as such. In hours, with work from 08:00 to
    // 17:00, Monday 17:00 gives 15 and Friday 17:00 gives 7.
    const QDate next = day.addDays(1);
    const WorkingHours* nextHours = getWorkingHours(next);
    const int start = nextHours && !nextHours->empty() ? nextHours->front().from * 60 : 0;
    length = secondsBetween(moment, plainDate(next).addSecs(start)) / secondsPerUnit;
    return TimeSituation::Gap;
}

bool QXUICalendar::hasWorkingDays() const {
    return std::find(workingDays.begin(), workingDays.end(), true) != workingDays.end();
}

// Only the usual hours count here. Exceptions with hours of their own don't make a calendar
// usable, because days without them fall back on the usual ones.
bool QXUICalendar::hasWorkingTime() const { return hasWorkingDays() && ::workingSeconds(workingHours) > 0; }

bool QXUICalendar::canApply() const {
    if (hasWorkingTime()) return true;
    // Tells the user what is missing, so callers need no message of their own.
    showText(hasWorkingDays() ? txNoWorkingTime : txNoWorkingDays,
             QStringLiteral("\nOpen it with File > Open > Calendar and add that."));
    return false;
}

// The document ------------------------------------------------------------------------------------------------------

bool QXUICalendar::OnNewDocument() {
    if (!Document::OnNewDocument()) return false;
    // Monday to Friday. Set here because DeleteContents() leaves the days of the week as they are.
    workingDays = {true, true, true, true, true, false, false};
    touch();
    return true;
}

bool QXUICalendar::OnSaveDocument(const QString& path) {
    if (!Document::OnSaveDocument(path)) return false;
    // Reported after a successful save only, and optional: without a listener nothing is called.
    if (onSaved) onSaved();
    return true;
}

void QXUICalendar::DeleteContents() {
    workingHours.clear();
    holidays.clear();
    exceptions.clear();
    touch();
}

void QXUICalendar::Serialize(desktop::Archive& archive) {
    // The order and the widths of the writes are the file's format, so a change here needs the
    // same change in the reading half below.
    if (archive.IsStoring()) {
        for (const bool working : workingDays) archive.WriteShort(working);
        writeHours(archive, workingHours);
        archive.WriteInt(int(holidays.size()));
        for (const QXUIHoliday& holiday : holidays) {
            archive.WriteDate(plainDate(holiday.date));
            archive.WriteText(holiday.name.toUtf8());
        }
        archive.WriteInt(int(exceptions.size()));
        for (const QXUIExceptionDate& exception : exceptions) {
            archive.WriteInt(exception.kind);
            archive.WriteInt(exception.working);
            archive.WriteDate(plainDate(exception.date));
            writeHours(archive, exception.hours);
        }
        return;
    }
    for (bool& working : workingDays) working = archive.ReadShort() != 0;
    workingHours = readHours(archive);
    // Entries are appended to what is there, so the lists have to be empty before loading, as
    // read() sees to. A count of zero or less reads none.
    for (int left = archive.ReadInt(); left > 0; --left) {
        // The date precedes the name in the file but follows it in the struct, so it is read on
        // its own first.
        const QDate date = readDay(archive);
        holidays.push_back({fromFile(archive.ReadText()), QDate(2004, date.month(), date.day())});
    }
    for (int left = archive.ReadInt(); left > 0; --left) {
        QXUIExceptionDate exception;
        const int kind = archive.ReadInt();
        if (kind < QXUIExceptionDate::OwnHours || kind > QXUIExceptionDate::WorkingDay)
            reportDamage("an exception day is of no known kind");
        exception.kind = QXUIExceptionDate::Kind(kind);
        // Any number other than 1 makes it a day off.
        exception.working = archive.ReadInt() == 1;
        exception.date = readDay(archive);
        exception.hours = readHours(archive);
        exceptions.push_back(std::move(exception));
    }
    // The order in the file is not relied upon; findDate() needs the entries sorted.
    sortByDate(holidays);
    sortByDate(exceptions);
    touch();
}

bool QXUICalendar::read(const QString& path, QString& failure) {
    QFile file(path);
    // An empty text means success. If the file can't be opened, the present contents stay.
    failure = desktop::OpenForReading(file);
    if (!failure.isEmpty()) return false;
    DeleteContents();
    try {
        desktop::Archive archive(file, desktop::Archive::Mode::Load, path);
        Serialize(archive);
        return true;
    } catch (const desktop::ArchiveError& error) {
        failure = QString::fromUtf8(error.what());
        // Damage may show up halfway, so the hours and dates read until then are dropped again.
        DeleteContents();
        return false;
    }
}
