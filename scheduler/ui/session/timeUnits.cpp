/*
 * Gives units their length in seconds and cuts dates down to whole units, relying on the order of
 * the TimeUnit values.
 */
#include "scheduler/ui/session/timeUnits.h"

qint64 secondsPerTimeUnit(TimeUnit unit, const QDateTime& reference) {
    switch (unit) {
    case tuSecond:
        return 1;
    case tuMinute:
        return 60;
    case tuHour:
        return 3600;
    case tuMonth:
        // A reference in February 2024 gives 29 * 86400 = 2505600.
        return reference.date().daysInMonth() * secondsPerDay;
    case tuYear:
        return reference.date().daysInYear() * secondsPerDay;
    default:
        return secondsPerDay;
    }
}

QDateTime truncateDate(const QDateTime& date, TimeUnit unit) {
    const QDate day = date.date();
    const QTime time = date.time();
    // Every part finer than the unit goes back to its start: 4 March with tuMonth becomes 1 March,
    // 0:00.
    if (unit >= tuDay)
        return plainDate(QDate(day.year(), unit >= tuYear ? 1 : day.month(), unit >= tuMonth ? 1 : day.day()));
    return plainDate(day, QTime(time.hour(), unit >= tuHour ? 0 : time.minute(), unit >= tuMinute ? 0 : time.second()));
}

QDateTime plainNow() {
    const QDateTime now = QDateTime::currentDateTime();
    return plainDate(now.date(), QTime(now.time().hour(), now.time().minute(), now.time().second()));
}
