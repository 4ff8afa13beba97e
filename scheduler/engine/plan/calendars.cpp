/*
 * Keeps what is left of people, crews and stocks while a schedule is made, as lists in the order
 * of time. A search changes nothing; what it finds has to be taken with the same values before the
 * next search can see it. People's times are merged into stretches, crews' are cut into steps, and
 * a stock's steps carry what may still be taken before they end.
 */
#include "scheduler/engine/plan/calendars.h"

#include <algorithm>
#include <cmath>

// ---- people

ProjectPlan::Time BusyTimes::FirstGap(Time from, Time duration) const {
    auto next = std::upper_bound(stretches_.begin(), stretches_.end(), from,
                                 [](Time time, const Stretch& stretch) { return time < stretch.end; });
    // With 2 to 4 and 5 to 9 busy, a duration of 2 from 1 on moves to 4, then to 9. No duration
    // fits even where a stretch begins, but not inside it.
    for (; next != stretches_.end() && next->begin < from + duration; ++next) from = next->end;
    return from;
}

void BusyTimes::Take(Time begin, Time end) {
    // Stretches that only touch count too, so that none do afterwards: 2 to 4 and 6 to 8 become 2
    // to 8 when 4 to 6 is taken.
    const auto first = std::lower_bound(stretches_.begin(), stretches_.end(), begin,
                                        [](const Stretch& stretch, Time time) { return stretch.end < time; });
    auto last = first;
    for (; last != stretches_.end() && last->begin <= end; ++last) {
        begin = std::min(begin, last->begin);
        end = std::max(end, last->end);
    }
    if (first == last) {
        stretches_.insert(first, {begin, end});
        return;
    }
    *first = {begin, end};
    stretches_.erase(first + 1, last);
}

void BusyTimes::Shorten(Time begin, Time first, Time last) {
    // The endless stretch has to be the last one. It may have merged with work that ended at
    // `begin`: 2 to 5, taken on from 5, goes back to 2 to 5 and isn't removed.
    stretches_.back().end = begin;
    if (stretches_.back().begin == begin) stretches_.pop_back();
    Take(first, last);
}

ProjectPlan::Time BusyTimes::LastEnd(Time before) const {
    const auto next = std::upper_bound(stretches_.begin(), stretches_.end(), before,
                                       [](Time time, const Stretch& stretch) { return time < stretch.end; });
    return next == stretches_.begin() ? -ProjectPlan::never : std::prev(next)->end;
}

ProjectPlan::Time BusyTimes::NextEnd(Time after) const {
    const auto next = std::upper_bound(stretches_.begin(), stretches_.end(), after,
                                       [](Time time, const Stretch& stretch) { return time < stretch.end; });
    return next == stretches_.end() ? ProjectPlan::never : next->end;
}

// ---- crews

std::size_t CrewTimes::StepAt(Time time) const {
    const auto next =
        std::upper_bound(steps_.begin(), steps_.end(), time, [](Time at, const Step& step) { return at < step.time; });
    return std::size_t(next - steps_.begin()) - 1;
}

ProjectPlan::Time CrewTimes::FirstFree(Time from, Time duration, int amount) const {
    if (duration == 0) return from;
    // The end of the search moves along with `from`. If 3 of 5 are taken from 0 to 4, a need of 3
    // from 1 on goes to 4; if even the last step has too few, the answer is never.
    for (std::size_t i = StepAt(from); i < steps_.size() && steps_[i].time < from + duration; ++i)
        if (steps_[i].free < amount) from = i + 1 < steps_.size() ? steps_[i + 1].time : ProjectPlan::never;
    return from;
}

std::size_t CrewTimes::Cut(Time time) {
    const std::size_t step = StepAt(time);
    if (steps_[step].time == time) return step;
    steps_.insert(steps_.begin() + std::ptrdiff_t(step) + 1, {time, steps_[step].free});
    return step + 1;
}

void CrewTimes::Take(Time begin, Time end, int amount) {
    if (begin == end) return;
    // The earlier cut comes first: made second, it could push the step at `last` one place on.
    const std::size_t first = Cut(begin), last = Cut(end);
    for (std::size_t i = first; i < last; ++i) steps_[i].free -= amount;
}

// ---- stocks

void StockLevels::Reset(const std::vector<ProjectPlan::Supply>& supplies) {
    constexpr double rounding = 1e-9;
    slack_ = rounding * std::max(1.0, supplies.back().quantity);
    steps_.clear();
    for (const ProjectPlan::Supply& supply : supplies) steps_.push_back({supply.time, supply.quantity});
}

ProjectPlan::Time StockLevels::FirstFit(Time from, Time duration, double amount, ProjectPlan::Taking taking) const {
    const bool isEven = taking == ProjectPlan::Taking::evenly;
    const double all = isEven ? amount * double(duration) : amount;
    if (steps_.back().left + slack_ < all) return ProjectPlan::never;
    const Time delay = taking == ProjectPlan::Taking::atFinish ? duration : 0;
    from += delay;
    for (std::size_t i = steps_.size() - 1; i-- > 0 && EndOf(i) > from;) {
        // Not below zero, or an even taking could be sent past the supply it waits for.
        const double left = std::max(0.0, steps_[i].left + slack_);
        if (!isEven && all > left) from = EndOf(i);
        // At 2 per time, with 6 left until 10, work of 5 from 4 on would use 10 by then; it has to
        // wait until 10 - 3 = 7.
        if (isEven && std::min(all, amount * double(EndOf(i) - from)) > left)
            from = std::max(from, EndOf(i) - Time(std::floor(left / amount)));
    }
    return from - delay;
}

void StockLevels::Take(Time begin, Time duration, double amount, ProjectPlan::Taking taking) {
    const bool isEven = taking == ProjectPlan::Taking::evenly;
    if (amount < 0) // evenly: as if all came at the end
        return Give(taking == ProjectPlan::Taking::atStart ? begin : begin + duration,
                    isEven ? -amount * double(duration) : -amount);
    if (taking == ProjectPlan::Taking::atFinish) begin += duration;
    for (std::size_t i = steps_.size(); i-- > 0 && EndOf(i) > begin;) {
        // At 2 per time, 5 from 7 on costs a step that ends at 10 only 6, and those that end at 12
        // or later the full 10.
        const double worked = double(std::min(duration, EndOf(i) - begin));
        steps_[i].left -= isEven ? amount * worked : amount;
    }
}

void StockLevels::Give(Time time, double amount) {
    if (!(amount > 0)) return; // no time times no limit is no number
    std::size_t i = steps_.size();
    while (i > 0 && steps_[i - 1].begin >= time) steps_[--i].left += amount;
    // In the middle of a step, a new one begins: with 4 left from 0 and 9 from 10, 3 given at 5
    // make 4, 7 and 12.
    if (i > 0 && EndOf(i - 1) > time)
        steps_.insert(steps_.begin() + std::ptrdiff_t(i), {time, steps_[i - 1].left + amount});
}
