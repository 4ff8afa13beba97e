#pragma once
// The units in which a project counts its time. Dates are plain clock times without a zone (Qt::UTC), so that a plan
// keeps its hours when summer time begins.

#include <QDateTime>

inline constexpr qint64 secondsPerDay = 86400;

enum TimeUnit : int { tuSecond = 0, tuMinute = 1, tuHour = 2, tuDay = 3, tuMonth = 4, tuYear = 5, tuNone = 6 };

// Months and years are as long as the one that holds the reference date.
qint64 secondsPerTimeUnit(TimeUnit unit, const QDateTime& reference);
QDateTime truncateDate(const QDateTime& date, TimeUnit unit);

inline QDateTime plainDate(const QDate& date, const QTime& time = QTime(0, 0)) {
    return QDateTime(date, time, Qt::UTC);
}
// The present clock time, whole seconds.
QDateTime plainNow();
