#include "scheduler/ui/views/JobBar.h"

#include "scheduler/ui/session/QXUISession.h"

namespace {

TimeBounds boundsOf(const IQXSlot& slot, const IQXSolution* solution, const QXUISession& session) {
    const TIInt value = valueIn(solution, slot).asIInt();
    TimeBounds bounds;
    if (!session.isMinusInf(value.lo)) bounds.lower = value.lo;
    if (!session.isPlusInf(value.hi)) bounds.upper = value.hi;
    return bounds;
}

void toChartTime(TimeBounds& bounds, bool preferStart, const QXUISession& session) {
    if (!session.usesCalendar()) return;
    for (std::optional<int>* bound : {&bounds.lower, &bounds.upper})
        if (*bound) {
            const int elapsed = session.toElapsedTime(**bound, preferStart);
            *bound = session.isPlusInf(elapsed) ? std::nullopt : std::optional(elapsed);
        }
}

} // namespace

JobTimes JobTimes::of(const IQXJob& job, const IQXSolution* solution, const QXUISession& session) {
    const auto& own = job.getSlots();
    JobTimes times{boundsOf(*own.getAt(startSlot), solution, session),
                   boundsOf(*own.getAt(finishSlot), solution, session),
                   boundsOf(*own.getAt(durationSlot), solution, session)};
    toChartTime(times.start, true, session);
    toChartTime(times.finish, false, session);
    return times;
}

std::optional<int> addDuration(const QXUISession& session, std::optional<int> time, std::optional<int> duration) {
    int end = 0;
    if (!time || !duration || !session.addWorkingDuration(end, *time, *duration, false)) return {};
    return end;
}

JobBar::JobBar(const JobTimes& times, const TimeAxis& axis, int rowHeight, const QXUISession& session) {
    const auto& [start, finish, duration] = times;
    const std::int64_t origin = axis.position, end = axis.getEnd();

    std::optional<int> earliest = start.lower, latest = finish.upper;
    if (!earliest && duration.upper) earliest = addDuration(session, finish.lower, -*duration.upper);
    if (!latest) latest = addDuration(session, start.upper, duration.upper);
    whole.cutLeft = !earliest;
    whole.cutRight = !latest;
    std::int64_t from = earliest ? *earliest : origin;
    std::int64_t to = latest ? *latest : end;
    if (earliest && latest) to = std::max(from, to); // contradictory bounds: a mark where the job would start

    const bool isMark = earliest && latest && from == to;
    if (from >= end || to < origin || (to == origin && !isMark)) {
        place = from >= end ? After : Before;
        return;
    }
    if (from < origin) {
        from = origin;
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
    const int band = (rowHeight - (rowHeight - 4) / 3 - 3) / 2;

    starts = finishes = whole;
    starts.bottom = whole.top + band;
    if (start.isExact()) {
        starts.right = starts.left;
    } else {
        if (start.upper) {
            starts.right = axis.xOf(std::min<std::int64_t>(*start.upper, to));
            starts.cutRight = *start.upper > to;
        }
        starts.opensLeft = !start.lower;
        starts.opensRight = !start.upper && !finish.upper;
        starts.left = std::min(starts.left, starts.right);
    }

    finishes.top = whole.bottom - band;
    if (finish.isExact()) {
        finishes.left = finishes.right;
    } else {
        if (finish.lower) {
            finishes.left = axis.xOf(std::max<std::int64_t>(*finish.lower, from));
            finishes.cutLeft = *finish.lower < from;
        }
        finishes.opensLeft = !finish.lower && !start.lower;
        finishes.opensRight = !finish.upper;
        finishes.right = std::max(finishes.left, finishes.right);
    }
}
