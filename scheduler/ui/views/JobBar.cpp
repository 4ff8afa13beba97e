/*
 * Turns a job's slot values into times on the chart and those into the rectangles of its bar.
 * JobTimes::of reads the slots, makes infinite bounds empty and converts start and finish to chart
 * time. The JobBar constructor fills in missing ends by way of the duration, clips the bar to the
 * visible stretch and only then fits the two bands into it.
 */
#include "scheduler/ui/views/JobBar.h"

#include "scheduler/model/model.h"
#include "scheduler/ui/session/ProjectTime.h"

namespace {

TimeBounds boundsOf(const IQXSlot& slot, const IQXSolution* solution, const ProjectTime& projectTime) {
    const TIInt value = valueIn(solution, slot).asIInt();
    TimeBounds bounds;
    if (!projectTime.isMinusInf(value.lo)) bounds.lower = value.lo;
    if (!projectTime.isPlusInf(value.hi)) bounds.upper = value.hi;
    return bounds;
}

void toChartTime(TimeBounds& bounds, bool preferStart, const ProjectTime& projectTime) {
    // Without a calendar both kinds of time are the same numbers.
    if (!projectTime.usesCalendar()) return;
    for (std::optional<int>* bound : {&bounds.lower, &bounds.upper})
        if (*bound) {
            // A time past what the calendar can convert counts as open.
            const int elapsed = projectTime.toElapsedTime(**bound, preferStart);
            *bound = projectTime.isPlusInf(elapsed) ? std::nullopt : std::optional(elapsed);
        }
}

} // namespace

JobTimes JobTimes::of(const IQXJob& job, const IQXSolution* solution, const ProjectTime& projectTime) {
    const auto& own = job.getSlots();
    JobTimes times{boundsOf(*own.getAt(startSlot), solution, projectTime),
                   boundsOf(*own.getAt(finishSlot), solution, projectTime),
                   boundsOf(*own.getAt(durationSlot), solution, projectTime)};
    // The start of real work moves on to where work begins, while a milestone stays at the end of
    // the work before it.
    toChartTime(times.start, !projectTime.isMilestone(times.duration.upper), projectTime);
    toChartTime(times.finish, false, projectTime);
    return times;
}

std::optional<int> addDuration(const ProjectTime& projectTime, std::optional<int> time, std::optional<int> duration) {
    int end = 0;
    if (!time || !duration || !projectTime.addWorkingDuration(end, *time, *duration, false)) return {};
    return end;
}

JobBar::JobBar(const JobTimes& times, const TimeAxis& axis, int rowHeight, const ProjectTime& projectTime) {
    const auto& [start, finish, duration] = times;
    const std::int64_t origin = axis.position, end = axis.getEnd();

    std::optional<int> earliest = start.lower, latest = finish.upper;
    // An earliest finish of 10 and a longest duration of 4 put the earliest start at 6, if no free
    // time lies between.
    if (!earliest && duration.upper) earliest = addDuration(projectTime, finish.lower, -*duration.upper);
    if (!latest) latest = addDuration(projectTime, start.upper, duration.upper);
    whole.cutLeft = !earliest;
    whole.cutRight = !latest;
    std::int64_t from = earliest ? *earliest : origin;
    std::int64_t to = latest ? *latest : end;
    if (earliest && latest) to = std::max(from, to); // contradictory bounds: a mark where the job would start

    const bool isMark = earliest && latest && from == to;
    // A bar that ends exactly at the left border has no visible part, but a mark there does.
    // Outside, the parts keep no size, and only the place tells where the job is.
    if (from >= end || to < origin || (to == origin && !isMark)) {
        place = from >= end ? After : Before;
        return;
    }
    if (from < origin) {
        from = origin;
        // A clipped end is no longer that of the values, so it is marked as cut like an open one.
        whole.cutLeft = true;
    }
    if (to > end) {
        to = end;
        whole.cutRight = true;
    }

    whole.left = axis.xOf(from);
    whole.right = axis.xOf(to);
    whole.top = 3;
    whole.bottom = rowHeight - 2;
    starts = finishes = whole;
    // A row of 20 pixels gives bands of 6: starts from 3 to 9, finishes from 12 to 18.
    const int bandHeight = (rowHeight - (rowHeight - 4) / 3 - 3) / 2;
    starts.bottom = whole.top + bandHeight;
    finishes.top = whole.bottom - bandHeight;
    fitStarts(times, axis, to);
    fitFinishes(times, axis, from);
}

void JobBar::fitStarts(const JobTimes& times, const TimeAxis& axis, std::int64_t end) {
    const TimeBounds& start = times.start;
    if (start.isExact()) {
        // An exact start needs no band and leaves an empty one.
        starts.right = starts.left;
        return;
    }
    if (start.upper) {
        starts.right = axis.xOf(std::min<std::int64_t>(*start.upper, end));
        starts.cutRight = *start.upper > end;
    }
    starts.opensLeft = !start.lower;
    // No arrow if the latest finish is known, as the starts can't go beyond that.
    starts.opensRight = !start.upper && !times.finish.upper;
    // A latest start left of the bar would turn the band around; this makes it empty instead.
    starts.left = std::min(starts.left, starts.right);
}

void JobBar::fitFinishes(const JobTimes& times, const TimeAxis& axis, std::int64_t begin) {
    const TimeBounds& finish = times.finish;
    if (finish.isExact()) {
        finishes.left = finishes.right;
        return;
    }
    if (finish.lower) {
        finishes.left = axis.xOf(std::max<std::int64_t>(*finish.lower, begin));
        finishes.cutLeft = *finish.lower < begin;
    }
    finishes.opensLeft = !finish.lower && !times.start.lower;
    finishes.opensRight = !finish.upper;
    // Likewise for an earliest finish that lies beyond the bar's right end.
    finishes.right = std::max(finishes.left, finishes.right);
}
