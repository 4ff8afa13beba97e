#pragma once

#include <array>
#include <compare>
#include <optional>
#include <vector>

// When a plan works: hours for each day of the week, and stretches of days with hours of their own. It counts the
// minutes worked from the plan's start to a date, and finds the date at which so many are worked.
class MPXCalendar {
public:
    static constexpr int minutesOfDay = 24 * 60;

    struct Moment {
        long day; // since 1970
        int minute;
        auto operator<=>(const Moment&) const = default;
    };
    struct Span { // minutes of the day
        int from, to;
    };
    using Hours = std::vector<Span>;

    MPXCalendar(); // Monday to Friday, from 8 to 12 and from 13 to 17

    void setWeekday(int day, Hours hours) { weekdays[day] = std::move(hours); } // 0 is Sunday
    void addException(long firstDay, long lastDay, Hours hours) {
        exceptions.push_back({firstDay, lastDay, std::move(hours)});
    }
    void setStart(const Moment& moment);
    const Moment& getStart() const { return start; }

    // What lies before the start counts as the start. Nothing for a date beyond every plan: a slip of the pen.
    std::optional<double> minutesUntil(const Moment& moment) const;
    // The first working moment from which on the rest is done; of a finish, the last one before which all of it is.
    std::optional<Moment> momentAfter(double minutes, bool isFinish) const;

private:
    struct Exception {
        long firstDay, lastDay;
        Hours hours;
    };

    const Hours& hoursOf(long day) const;
    double workBefore(const Moment& moment) const;

    std::array<Hours, 7> weekdays;
    std::vector<Exception> exceptions;
    Moment start{0, 0};
    mutable std::vector<double> workedBy; // minutes from the midnight before the start to that before each later day
};
