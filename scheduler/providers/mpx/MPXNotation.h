#pragma once

#include "scheduler/providers/mpx/MPXCalendar.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// One line of an MPX file.
struct MPXRecord {
    int kind = 0;
    std::vector<std::string> cells; // the kind included

    const std::string& cell(int index) const; // empty when there is none
    int number(int index, int otherwise = 0) const;
};

// How the texts of an MPX file stand for numbers, money, durations and dates. Each file says it in three records; what
// one doesn't say is as American planners have it. All texts that are written read again as the same.
class MPXNotation {
public:
    using Moment = MPXCalendar::Moment;

    MPXNotation() = default;
    MPXNotation(const MPXRecord& money, const MPXRecord& units, const MPXRecord& dates);

    double number(std::string_view text) const; // 0 when it doesn't begin with one
    // "3d", "2 weeks", "4,5eh", "6"; a percentage is part of the base.
    double minutes(std::string_view text, double percentageBase = 0) const;
    int time(std::string_view text) const;                     // minutes of the day
    std::optional<Moment> moment(std::string_view text) const; // nothing for a text that is no date

    std::string numberText(double value) const;
    std::string moneyText(double amount) const;
    // In the file's own unit where two digits behind the point are enough.
    std::string durationText(double minutes) const;
    std::string momentText(const Moment& moment) const;

    const std::string& getCurrency() const { return currency; }
    int getDefaultTime() const { return defaultTime; } // of dates without one
    // In minutes, what durations can be counted in, from the file's own unit downwards.
    std::vector<double> getUnits() const;

private:
    std::string currency;
    int moneyPosition = 0;
    char thousands = ',', decimal = '.';
    int defaultUnit = 2;
    double minutesPerDay = 480, minutesPerWeek = 2400;
    MPXRecord dates;
    int dateOrder = 0; // month, day and year; day, month and year; year, month and day
    int defaultTime = 480;
};
