#pragma once
// How a project counts and writes time. Without a calendar times are plain numbers; with one they count working time
// from the origin on, in the project's unit. Infinite times keep their sign everywhere and are written "INF" and
// "-INF".

#include "scheduler/model/IQXJob.h"
#include "scheduler/model/types.h"
#include "scheduler/ui/session/QXUICalendar.h"

#include <memory>

class IQXSession;
class IQXSolution;
class IQXVariable;
struct TIValue;
struct TIValueFormat;

struct CalendarUsage {
    bool used = false;
    QString file;
    QDateTime origin = plainNow();
    TimeUnit unit = tuSecond;
    int horizonYears = 5;
    bool missed = false; // it would be used, but can't be read for now

    bool operator==(const CalendarUsage&) const = default;
};

class ProjectTime {
public:
    // It says what is infinite and how numbers are written. Without one these are the language's own.
    void setSession(const IQXSession* session) { session_ = session; }
    int getIntInf() const;
    double getRealInf() const;
    const TIValueFormat* getFormat() const;
    bool isMinusInf(int time) const;
    bool isPlusInf(int time) const;

    const CalendarUsage& getUsage() const { return usage_; }
    bool usesCalendar() const { return usage_.used; }
    const QXUICalendar* getCalendar() const { return usage_.used ? calendar_.get() : nullptr; }
    // Loads the calendar that it names. False, and nothing changed, when that fails: the user knows why.
    bool setUsage(const CalendarUsage& usage);
    // The same for one that the project has already: while its calendar is missed the project counts in plain numbers.
    void restoreUsage(CalendarUsage usage);

    // What charts count elapsed time in: the project's unit, or minutes where work begins or ends between two hours.
    TimeUnit getChartUnit() const;
    qint64 getChartUnitSeconds() const;
    qint64 getChartUnitsPerUnit() const { return projectUnitSeconds() / getChartUnitSeconds(); }
    int toWorkingTime(qint64 count, TimeUnit unit, bool* endsInWork = nullptr) const;
    int toElapsedTime(int workingTime, bool preferStart) const; // in the charts' unit
    bool addWorkingDuration(int& end, int start, int duration, bool preferStart) const;
    std::optional<QDateTime> timeToDate(int workingTime, bool preferStart) const; // nothing for infinite times
    QDateTime offsetToDate(qint64 offset, TimeUnit unit) const;
    // Between two units work starts with the later one, and has ended with the earlier.
    int dateToWorkingTime(const QDateTime& date, bool isStart) const;
    QTime endOfWork(const QDate& date) const; // on that day, or usually; the calendar is in use
    TimeSituation classifyDate(const QDateTime& date, TimeUnit unit, qint64& length) const;

    // With the calendar a time reads as a date and a duration as "3 hour(s) 5 minute(s)".
    QString timeText(int time, TQXVariableKind kind, bool preferStart = false) const;
    QString timeIntervalText(const TIValue& value, TQXVariableKind kind, bool preferStart = false) const;
    QString getValueText(const IQXVariable& variable, const IQXSolution* solution) const;
    // As the date at which work goes on (preferStart). Other times read as that at which it ended.
    bool readsAsStart(const IQXVariable& variable, const IQXSolution* solution) const;
    bool isMilestone(std::optional<int> duration) const;
    static bool isTimeOfJob(const IQXVariable& variable, JobSlot time);
    // Of a field for dates, in the user's order of day, month and year.
    static QString getDatePattern();
    QString getDateTimePattern() const; // and as fine as the project's unit
    QString getTimeUnitName() const;    // "hours"

private:
    int bounded(qint64 count) const;
    qint64 projectUnitSeconds() const;
    QDateTime workBegin() const;

    const IQXSession* session_ = nullptr;
    CalendarUsage usage_;
    std::unique_ptr<QXUICalendar> calendar_; // while it is used
};
