/*
 * Converts between dates and minutes worked, by means of running totals: workedBy[n] is the work
 * from the midnight before the start to that n days later. workBefore lengthens the table as
 * needed, and both conversions rely on it. Only setStart empties it, so hours and exceptions have
 * to be set before the first count.
 */
#include "scheduler/providers/mpx/MPXCalendar.h"

#include <algorithm>
#include <cmath>

static constexpr long longestPlan = 400 * 366; // days

MPXCalendar::MPXCalendar() {
    for (int day = 1; day <= 5; ++day) weekdays[day] = {{8 * 60, 12 * 60}, {13 * 60, 17 * 60}};
}

void MPXCalendar::setStart(const Moment& moment) {
    start = moment;
    workedBy.clear();
}

const MPXCalendar::Hours& MPXCalendar::hoursOf(long day) const {
    for (const Exception& exception : exceptions)
        if (exception.firstDay <= day && day <= exception.lastDay) return exception.hours;
    // The remainder is negative for days long before 1970, hence the second one: day -5 gives (-1
    // + 7) % 7 = 6, a Saturday.
    return weekdays[((day + 4) % 7 + 7) % 7]; // day 0 was a Thursday
}

// Since the midnight before the start.
double MPXCalendar::workBefore(const Moment& moment) const {
    if (workedBy.empty()) workedBy.push_back(0);
    const long days = moment.day - start.day;
    while (long(workedBy.size()) <= days) {
        double worked = workedBy.back();
        for (const Span& span : hoursOf(start.day + long(workedBy.size()) - 1)) worked += span.to - span.from;
        workedBy.push_back(worked);
    }
    double worked = workedBy[days];
    for (const Span& span : hoursOf(moment.day)) worked += std::clamp(moment.minute, span.from, span.to) - span.from;
    return worked;
}

std::optional<double> MPXCalendar::minutesUntil(const Moment& moment) const {
    if (moment.day - start.day > longestPlan) return std::nullopt;
    if (moment <= start) return 0;
    return workBefore(moment) - workBefore(start);
}

std::optional<MPXCalendar::Moment> MPXCalendar::momentAfter(double minutes, bool isFinish) const {
    const double wanted = minutes + workBefore(start);
    while (workedBy.back() <= wanted && long(workedBy.size()) <= longestPlan)
        workBefore({start.day + long(workedBy.size()), 0});
    if (workedBy.back() <= wanted) return std::nullopt;
    const bool isLate = isFinish && wanted > 0;
    // From Monday at 8 with the default hours, 480 minutes are a full day. As a finish, the lower
    // bound picks Monday and gives 17:00; as a start, the upper bound picks Tuesday and gives
    // 8:00.
    const auto next = isLate ? std::lower_bound(workedBy.begin(), workedBy.end(), wanted)
                             : std::upper_bound(workedBy.begin(), workedBy.end(), wanted);
    const long day = start.day + (next - workedBy.begin()) - 1;
    double left = wanted - *(next - 1);
    for (const Span& span : hoursOf(day)) {
        const int length = span.to - span.from;
        if (left < length || (isLate && left == length)) return Moment{day, span.from + int(std::lround(left))};
        left -= length;
    }
    return std::nullopt;
}
