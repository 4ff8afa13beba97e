#pragma once
// Where a job may lie in time, and the bar that shows it: the whole stretch from the earliest start to the latest
// finish, a band at its top for all possible starts and one at its bottom for all possible finishes.

#include "scheduler/ui/views/TimeAxis.h"

#include <QRect>

#include <optional>

class IQXJob;
class IQXSolution;
class ProjectTime;

struct TimeBounds {
    std::optional<int> lower, upper; // none: open

    bool isExact() const { return lower && upper && *lower == *upper; }
    bool operator==(const TimeBounds&) const = default;
};

// Start and finish in chart time, the duration in working time.
struct JobTimes {
    TimeBounds start, finish, duration;

    static JobTimes of(const IQXJob& job, const IQXSolution* solution, const ProjectTime& projectTime);
};

// The end of a job's work, when that can be told: with a negative duration its start.
std::optional<int> addDuration(const ProjectTime& projectTime, std::optional<int> time, std::optional<int> duration);

// Left and right in pixels from the chart's left edge, top and bottom from the row's top; right and bottom lie outside.
struct BarPart {
    int left = 0, top = 0, right = 0, bottom = 0;
    bool opensLeft = false, opensRight = false; // with an arrow: it may lie further out
    bool cutLeft = false, cutRight = false;     // its end isn't that of the values

    bool isEmpty() const { return right <= left; }
    QRect rect() const { return {left, top, right - left, bottom - top}; }
};

struct JobBar {
    enum Place { Before = -1, Inside = 0, After = 1 }; // the visible stretch

    Place place = Inside;
    BarPart whole, starts, finishes;

    JobBar(const JobTimes& times, const TimeAxis& axis, int rowHeight, const ProjectTime& projectTime);

    // Outside of the visible stretch
    bool goesOnBefore() const { return place == Before || (place == Inside && !whole.isEmpty() && whole.cutLeft); }
    bool goesOnAfter() const { return place == After || (place == Inside && !whole.isEmpty() && whole.cutRight); }

private:
    // Within the bar, which begins and ends there.
    void fitStarts(const JobTimes& times, const TimeAxis& axis, std::int64_t end);
    void fitFinishes(const JobTimes& times, const TimeAxis& axis, std::int64_t begin);
};
