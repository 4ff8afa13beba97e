#pragma once
// Which days are working days, and which hours of them. A document with a window of its own, and, loaded privately,
// what a project counts its time with.
//
// Questions about long stretches use sums of working time by day, made when they are first needed and forgotten by
// touch(); so every change through the fields below ends with touch().

#include "desktop/Document.h"
#include "scheduler/ui/session/timeUnits.h"

#include <QString>

#include <array>
#include <functional>
#include <optional>
#include <vector>

// Files and dialogs know no later time of day than 23:59. Who works until then works until midnight: otherwise the
// shifts of a night would be a minute apart, and no day had 24 hours.
inline constexpr int lastMinute = 23 * 60 + 59, endOfDay = 24 * 60;

// Minutes of a day, up to its end; `from` lies before `to`.
struct QXUITimeInterval {
    int from = 0;
    int to = 0;

    int seconds() const { return (to - from) * 60; }
    bool touches(const QXUITimeInterval& other) const { return from <= other.to && other.from <= to; }
    bool operator==(const QXUITimeInterval&) const = default;
};
using WorkingHours = std::vector<QXUITimeInterval>; // sorted by start

// Adds an interval and merges it with those that it overlaps or touches.
void addWorkingHours(WorkingHours& hours, QXUITimeInterval added);
int workingSeconds(const WorkingHours& hours);
int endOfWork(int shown);           // what a file or dialog means by that time
QTime timeOfDay(int minutes);       // as they show it
QString timeOfDayText(int minutes); // "08:30"

// Recurs every year; the date lies in 2004, a leap year.
struct QXUIHoliday {
    QString name;
    QDate date{2004, 1, 1};
};

struct QXUIExceptionDate {
    enum Kind : int { OwnHours = 0, DayOff = 1, WorkingDay = 2 };

    QDate date;
    Kind kind = OwnHours;
    bool working = false;
    WorkingHours hours; // empty: the standard ones
};

// How a moment lies to working time.
enum class TimeSituation { Working = 0, Gap = 1, DayOff = 2 };

class QXUICalendar : public desktop::Document {
public:
    QXUICalendar();

    std::array<bool, 7> workingDays{}; // Monday first
    WorkingHours workingHours;
    std::vector<QXUIHoliday> holidays;         // sorted by date, one a date
    std::vector<QXUIExceptionDate> exceptions; // sorted by date, one a date

    // After every change of the fields above.
    void touch();

    bool isWorkingDay(const QDate& date, bool withExceptions = true) const;
    const QXUIExceptionDate* findException(const QDate& date) const;
    const QXUIHoliday* findHoliday(const QDate& date) const; // in any year
    // The hours of a day; null on a day off.
    const WorkingHours* getWorkingHours(const QDate& date) const;
    bool hasFullHours() const;       // work begins and ends on the hour, every day
    bool lastsUntilMidnight() const; // on some day

    void setHorizon(int years) { horizonYears_ = years; }
    bool exceedsHorizon(qint64 seconds) const;

    // The first working day from the origin on, at the time of day of the origin, or, when asked, advanced by the start
    // of its first interval.
    QDateTime startOfWork(const QDateTime& origin, bool atFirstInterval) const;
    // Where the moment lies, and how many whole units that lasts.
    TimeSituation classifyTime(const QDateTime& moment, qint64 secondsPerUnit, qint64& length) const;
    // Working seconds in that stretch; nothing beyond the horizon.
    std::optional<qint64> countWorkingSeconds(const QDateTime& start, qint64 seconds, bool* endsInWork = nullptr) const;
    // Working days d with from <= d < to.
    qint64 countWorkingDays(const QDate& from, const QDate& to) const;
    // When that many units of working time are complete; a count that ends with a working period ends there, or, with
    // preferStart, where the next one begins. Nothing beyond the horizon.
    std::optional<QDateTime> workingTimeToDate(const QDateTime& origin, qint64 secondsPerUnit, qint64 count,
                                               bool preferStart) const;

    bool hasWorkingTime() const;
    // Whether a project can use it; says why not.
    bool canApply() const;

    bool OnNewDocument() override;
    bool OnSaveDocument(const QString& path) override;
    void DeleteContents() override;
    void Serialize(desktop::Archive& archive) override;
    // Reads a file for a project: without a word to the user, but with the reason when it fails.
    bool read(const QString& path, QString& failure);

    std::function<void()> onSaved;

private:
    // Working time before each day, from the first one that somebody asked about.
    struct Sums {
        qint64 first = 0;            // Julian day
        std::vector<qint64> seconds; // one more than days are covered
        std::vector<qint64> days;
        qint64 end() const { return first + qint64(seconds.size()) - 1; }
    };
    const Sums& cover(qint64 from, qint64 to) const;
    qint64 secondsBefore(const QDateTime& moment, const Sums& sums) const;
    qint64 horizonDays() const;
    bool hasWorkingDays() const;

    int horizonYears_ = 5;
    mutable Sums sums_;
};
