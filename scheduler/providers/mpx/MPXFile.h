#pragma once

#include "scheduler/base/dstring.h"

#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

// An MPX file: one record a line, whose first cell tells its kind. This class knows how other planners write them:
// separators, field lists, numbers, durations and dates as the file's own records state them, and writes them so, too.
// All times are minutes of working time.
class MPXFile {
public:
    enum Kind {
        currency = 10,
        defaults = 11,
        dates = 12,
        calendar = 20,
        calendarHours = 25,
        calendarException = 26,
        header = 30,
        resourceNames = 40,
        resourceFields = 41,
        resource = 50,
        taskNames = 60,
        taskFields = 61,
        task = 70,
        assignment = 75,
    };

    static constexpr const char* rateSlot = "standartRate"; // of the resources that come from such files

    struct Record {
        int kind;
        std::vector<std::string> cells; // the kind included
        const std::string& cell(int index) const;
    };

    // Nothing when the text doesn't begin like an MPX file.
    static std::optional<MPXFile> parse(std::string_view text);

    // The same file without its resources and tasks: the form in which a new one can be written.
    MPXFile getForm() const;
    // That of plans that come from nowhere else: hours, five days a week.
    static MPXFile getOwnForm();
    std::string asString() const;
    void setName(const std::string& name); // of the plan

    const std::vector<Record>& getRecords() const { return records; }
    const std::string& getCurrency() const { return currencySymbol; }

    // Where a field of the resource or task records stands; -1 when the file doesn't list it.
    int resourceField(int number) const { return placeOf(resourcePlaces, number); }
    int taskField(int number) const { return placeOf(taskPlaces, number); }

    double number(std::string_view text) const; // 0 when it doesn't begin with one
    // "3d", "2 weeks", "4,5eh", "6"; a percentage is part of the base.
    double minutes(std::string_view text, double percentageBase = 0) const;
    // Working time from the project's start to a date; nothing for a text that is no date.
    std::optional<double> minutesUntil(std::string_view date) const;

    // The units that durations can be counted in, from the file's own downwards.
    std::vector<double> getUnits() const;

    std::vector<std::string> split(std::string_view line) const;

    // The texts that the functions above read again as the same. Durations stand in the file's own unit where two
    // digits behind the point are enough.
    std::string line(const std::vector<std::string>& cells) const;
    std::string durationText(double minutes) const;
    std::string dateText(double minutes, bool isFinish) const;
    std::string moneyText(double amount) const;
    const std::string& getCalendarName() const { return calendarName; }
    char getSeparator() const { return separator; }

    // Time zero, for plans without any date.
    bool isDated() const { return dated; }
    void beginToday();

private:
    using Places = std::unordered_map<int, int>;
    struct Moment {
        long day;
        int minute;
        auto operator<=>(const Moment&) const = default;
    };
    struct Span {
        int from, to; // minutes of the day
    };
    struct Exception {
        long first, last;
        std::vector<Span> hours;
    };

    static int placeOf(const Places& places, int number);
    const Record* find(int kind) const;
    static Places readFields(const Record* numbers, const Record* names,
                             std::initializer_list<std::pair<const char*, int>> known);
    void readSettings();
    void readCalendar();
    std::vector<Span> readHours(const Record& record, int firstCell) const;
    int readTime(std::string_view text) const;
    std::optional<Moment> readDate(std::string_view text) const;
    const std::vector<Span>& hoursOf(long day) const;
    double workBefore(const Moment& moment) const; // counted from the origin's midnight

    std::string numberText(double value) const;
    std::string momentText(const Moment& moment) const;
    void setOrigin(const Moment& moment);
    void setStart();
    void setHeader(std::size_t cell, const std::string& text);

    std::vector<Record> records;
    std::vector<std::string> firstLine;
    char separator = ',';
    std::string calendarName;
    std::string currencySymbol;
    char thousands = ',';
    char decimal = '.';
    Places resourcePlaces, taskPlaces;
    int defaultUnit = 2;
    double minutesPerDay = 480, minutesPerWeek = 2400;
    int dateOrder = 0; // month, day and year; day, month and year; year, month and day
    int defaultTime = 480;
    std::vector<Span> weekdays[7];
    std::vector<Exception> exceptions;
    Moment origin{0, 0};
    bool dated = false;
    mutable std::vector<double> workedBy; // working time from the origin's midnight to that of each later day
};
