/*
 * Finds what the pointer grips on a job's bar, moves it within the job's limits and turns the
 * result into new slot values. BarGrip::at works in pixels; BarDrag takes that grip with the job's
 * times and goes on in chart time. Each move() sets the shift and both edges afresh from the
 * original times, so calls don't add up. store() uses what the last move() left and writes working
 * time, to which toWork() converts. The ProjectTime is only referred to and has to outlive the
 * drag.
 */
#include "scheduler/ui/views/BarDrag.h"

#include "scheduler/model/model.h"
#include "scheduler/ui/session/ProjectTime.h"

namespace {

constexpr int arrowWidth = 4, edgeWidth = 2, markWidth = 3;

// The grip of one rectangle, whose ends reach a little outwards.
BarGrip::Part gripPart(const BarPart& part, int x, int y) {
    int left = part.left, right = part.right;
    const bool isMark = part.isEmpty();
    // A mark has no width of its own and gets three pixels, or it could hardly be hit.
    if (isMark) right = left + markWidth;
    if (part.opensLeft) left -= arrowWidth;
    if (part.opensRight) right += arrowWidth;
    if (x < left - edgeWidth || x > right + edgeWidth || y < part.top || y >= part.bottom) return BarGrip::Nothing;
    // With a mark from 100 to 103, pixels 100 to 102 grip the body, 98 and 99 the left edge, 103
    // to 105 the right one. Without this line the edges would cover the mark and it couldn't be
    // moved as a whole.
    if (right - left <= markWidth && !part.cutLeft && !part.cutRight && x >= left && x < right) return BarGrip::Body;
    // A cut end is only where the view stops, not a value, so it can't be gripped as an edge.
    if (x <= left + edgeWidth && !part.cutLeft) return BarGrip::LeftEdge;
    if (x < right - edgeWidth || part.cutRight) return BarGrip::Body;
    return BarGrip::RightEdge;
}

using Bound = std::optional<int>;

Bound orElse(const Bound& first, const Bound& second) { return first ? first : second; }

} // namespace

BarGrip BarGrip::at(const JobBar& bar, int x, int y) {
    if (bar.place != JobBar::Inside) return {};
    // The bands come first because they lie within the whole bar, which would otherwise take every
    // hit.
    const std::pair<const BarPart*, Band> parts[] = {
        {&bar.starts, Starts}, {&bar.finishes, Finishes}, {&bar.whole, Whole}};
    for (const auto& [part, band] : parts) {
        // An empty band belongs to an exact start or finish. The whole bar is tried even when
        // empty, since it is then a mark.
        if (band != Whole && part->isEmpty()) continue;
        const Part hit = gripPart(*part, x, y);
        if (hit != Nothing) return {hit, band, (hit == RightEdge ? part->right : part->left) - x};
    }
    return {};
}

BarDrag::BarDrag(const JobTimes& times, const BarGrip& grip, std::int64_t visibleEnd, const ProjectTime& projectTime)
    : projectTime_(projectTime),
      times_(times),
      grip_(grip),
      visibleEnd_(visibleEnd),
      step_(projectTime.getChartUnitsPerUnit()) {
    const auto& [start, finish, duration] = times;
    // An end that the gripped band lacks is taken from the bar, and a bar without an earliest
    // start gets one from the earliest finish less the longest duration. If that fails too, the
    // end stays unknown.
    if (grip.band == BarGrip::Finishes)
        knownLeft_ = orElse(finish.lower, start.lower);
    else
        knownLeft_ =
            start.lower || !duration.upper ? start.lower : addDuration(projectTime, finish.lower, -*duration.upper);
    if (grip.band == BarGrip::Starts)
        knownRight_ = orElse(start.upper, finish.upper);
    else
        knownRight_ = orElse(finish.upper, addDuration(projectTime, start.upper, duration.upper));
    // Fills the edges, so that they can be asked for before the pointer has moved.
    move(0);
}

std::int64_t BarDrag::toWork(std::int64_t time) const {
    // Keeps the time finite and not negative before it is converted.
    const std::int64_t kept = std::clamp<std::int64_t>(time, 0, projectTime_.getIntInf() - 1);
    return projectTime_.toWorkingTime(kept, projectTime_.getChartUnit());
}

// Bars move by working time, so that a job keeps its length when it is dragged across a weekend.
std::int64_t BarDrag::getMovedWork() const {
    // Measured at the edge that is dragged, or at the other one if the left is unknown. A drag
    // that crosses nothing but free time gives 0.
    const std::int64_t from = grip_.part == BarGrip::RightEdge || !knownLeft_ ? knownRight_.value_or(0) : *knownLeft_;
    return toWork(from + shift_) - toWork(from);
}

// Each limit pulls its edge back once. The lower ones come last, so that they win when limits contradict.
std::int64_t BarDrag::limited(std::int64_t shift, std::int64_t left, std::int64_t right) const {
    const auto& [start, finish, duration] = times_;
    const bool movesLeft = grip_.part != BarGrip::RightEdge;
    // With an edge at 10, a limit of 15 and a shift of 8, the shift becomes 5. An open limit
    // changes nothing.
    const auto keepBelow = [&](std::int64_t edge, const Bound& limit) {
        if (limit && edge + shift > *limit) shift = *limit - edge;
    };
    const auto keepAbove = [&](std::int64_t edge, std::int64_t limit) {
        if (edge + shift < limit) shift = limit - edge;
    };
    // No finish may come before the earliest start, or before 0 if that is open.
    const std::int64_t earliestEnd = start.lower.value_or(0);
    switch (grip_.band) {
    case BarGrip::Starts:
        if (movesLeft) {
            // The body may go on until its left end meets the latest finish. The left edge alone
            // must also stop at the latest start, or the band would turn inside out.
            keepBelow(left, grip_.part == BarGrip::Body ? finish.upper : orElse(start.upper, finish.upper));
            keepAbove(left, 0);
        } else {
            keepBelow(right, finish.upper);
            keepAbove(right, earliestEnd);
        }
        break;
    case BarGrip::Finishes:
        if (grip_.part == BarGrip::LeftEdge) {
            keepBelow(left, finish.upper);
            keepAbove(left, earliestEnd);
        } else {
            // Dragged alone, the latest finish stops at the earliest finish; a moved body takes
            // that along and only has to stay behind the earliest start.
            keepAbove(right, grip_.part == BarGrip::RightEdge && finish.lower ? *finish.lower : earliestEnd);
            if (movesLeft) keepAbove(left, 0);
        }
        break;
    case BarGrip::Whole:
        if (grip_.part == BarGrip::LeftEdge) keepBelow(left, finish.upper);
        if (movesLeft)
            keepAbove(left, 0);
        else
            keepAbove(right, earliestEnd);
        break;
    }
    return shift;
}

void BarDrag::move(std::int64_t shift) {
    const bool movesLeft = grip_.part != BarGrip::RightEdge, movesRight = grip_.part != BarGrip::LeftEdge;
    const std::int64_t left = knownLeft_.value_or(0), right = knownRight_ ? *knownRight_ : visibleEnd_;
    // Rounds towards zero: with a step of 60, 130 becomes 120 and -130 becomes -120. The limits
    // come after the rounding, so an edge can reach them exactly. moved() below relies on the new
    // shift_.
    shift_ = limited(shift - shift % step_, left, right);
    const auto moved = [&](std::int64_t edge, const Bound& known, bool isStart) -> std::int64_t {
        // An open edge has no working time to count from and just follows the pointer.
        if (!known) return edge + shift_;
        const auto work = std::min<std::int64_t>(toWork(edge) + getMovedWork(), projectTime_.getIntInf());
        return projectTime_.toElapsedTime(int(work), isStart);
    };
    // The end of one working period and the start of the next are the same working time. Starts of
    // real work take the later place, finishes and milestones the earlier.
    const bool works = !projectTime_.isMilestone(times_.duration.upper);
    left_ = movesLeft ? moved(left, knownLeft_, works && grip_.band != BarGrip::Finishes) : left;
    // An open right end stays at the end of the visible stretch unless it is itself dragged.
    right_ = movesRight && (knownRight_ || grip_.part == BarGrip::RightEdge)
                 ? moved(right, knownRight_, works && grip_.band == BarGrip::Starts)
                 : right;
}

bool BarDrag::isKnown(int bound) const { return !projectTime_.isMinusInf(bound) && !projectTime_.isPlusInf(bound); }

TIInt BarDrag::shifted(TIInt value, std::int64_t by) const {
    // Shortens the shift for both bounds: 3 to 10 moved by -5 becomes 0 to 7 and keeps its width.
    if (isKnown(value.lo) && value.lo + by < 0) by = -std::int64_t(value.lo);
    if (isKnown(value.lo)) value.lo = int(value.lo + by);
    // Stops just short of infinity, or a known bound would turn into an open one.
    if (isKnown(value.hi)) value.hi = int(std::clamp<std::int64_t>(value.hi + by, 0, projectTime_.getIntInf() - 1));
    return value;
}

// A finish from 0 on says nothing. It stays so, or it would forbid earlier starts from now on.
TIInt BarDrag::shiftedFinish(const TIInt& finish, std::int64_t by) const {
    if (finish.lo != 0 || finish.hi == 0) return shifted(finish, by);
    // The lower bound is passed as open, so that its 0 doesn't block the shift: 0 to 40 moved by
    // -10 gives 0 to 30.
    return {0, shifted({-projectTime_.getIntInf(), finish.hi}, by).hi};
}

BarDrag::Values BarDrag::findMoved(const Values& was) const {
    Values now = was;
    const std::int64_t moved = getMovedWork();
    const bool movesLeft = grip_.part == BarGrip::LeftEdge;
    if (grip_.band == BarGrip::Whole) {
        if (grip_.part != BarGrip::RightEdge) now.start = shifted(was.start, moved);
        if (grip_.part != BarGrip::LeftEdge) now.finish = shiftedFinish(was.finish, moved);
    } else {
        // Dragging a band's body shifts both bounds; dragging an edge replaces just that bound
        // with the place where the edge now stands.
        TIInt& changed = grip_.band == BarGrip::Starts ? now.start : now.finish;
        if (grip_.part == BarGrip::Body)
            changed = grip_.band == BarGrip::Starts ? shifted(was.start, moved) : shiftedFinish(was.finish, moved);
        else
            (movesLeft ? changed.lo : changed.hi) = int(toWork(movesLeft ? left_ : right_));
    }
    // A changed latest start may not pass the latest finish, nor fall below its own lower bound.
    // The next step does the same for the earliest finish.
    if (grip_.band != BarGrip::Finishes && now.start.hi != was.start.hi && isKnown(was.finish.hi))
        now.start.hi = std::max(now.start.lo, std::min(now.start.hi, now.finish.hi));
    if (grip_.band != BarGrip::Starts && now.finish.lo != was.finish.lo && isKnown(was.start.lo))
        now.finish.lo = std::min(now.finish.hi, std::max(now.finish.lo, now.start.lo));
    return now;
}

// A job that fills its bar is stretched with it. One that only moves, or has room to move, lasts as long as before.
TIInt BarDrag::findDuration(const Values& was, const Values& now) const {
    // 2 to 5 becoming 4 to 7 is an even shift of 2. If only one bound moved, the job has gained or
    // lost room instead, and that counts as 0.
    const auto evenShift = [&](const TIInt& before, const TIInt& after) -> std::int64_t {
        const bool even = isKnown(before.lo) && isKnown(before.hi) && after.lo - before.lo == after.hi - before.hi;
        return even ? after.lo - before.lo : 0;
    };
    const auto& [start, finish, duration] = was;
    const bool endIsOpen = !isKnown(finish.hi);
    // Added in 64 bits, since the latest start may be infinite.
    const std::int64_t end = endIsOpen ? std::int64_t(start.hi) + duration.hi : finish.hi;
    // Starting at 0 with a latest finish of 8 and a duration of 8 fills the bar; a duration of 6
    // leaves room.
    const bool fillsBar = isKnown(duration.lo) && isKnown(duration.hi) && end - start.lo == duration.hi;
    if (!fillsBar || (grip_.band == BarGrip::Whole && grip_.part == BarGrip::Body)) return duration;
    const bool movesOpenEnd = endIsOpen && grip_.part == BarGrip::RightEdge;
    const std::int64_t endMoved = movesOpenEnd ? getMovedWork() : evenShift(finish, now.finish);
    // For that job of 8, a start dragged on by 2 leaves 6, and a finish dragged on by 3 makes it
    // 11.
    return shifted(duration, endMoved - evenShift(start, now.start));
}

bool BarDrag::store(IQXJob& job) const {
    if (shift_ == 0) return true;
    const auto valueOf = [&](JobSlot slot) { return job.getSlots().getAt(slot)->getValue().asIInt(); };
    const Values was{valueOf(startSlot), valueOf(finishSlot), valueOf(durationSlot)};
    Values now = findMoved(was);
    now.duration = findDuration(was, now);

    const TQXAutoUpdate bracket(job);
    const auto write = [&](JobSlot slot, const TIInt& before, const TIInt& after) {
        // Unchanged values aren't written, and the first refusal ends the chain below.
        return (before.lo == after.lo && before.hi == after.hi) || job.getSlots().getAt(slot)->setValue(TIValue(after));
    };
    return write(durationSlot, was.duration, now.duration) && write(startSlot, was.start, now.start) &&
           write(finishSlot, was.finish, now.finish);
}
