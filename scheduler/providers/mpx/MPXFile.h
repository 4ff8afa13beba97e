#pragma once

#include "scheduler/providers/mpx/MPXCalendar.h"

#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

// An MPX file: one record a line, whose first cell tells its kind. This class knows how other planners write them:
// separators, field lists, numbers, durations and dates as the file's own records state them, and writes them so, too.
// All times are minutes of working time by the file's calendar.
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

    // What the cells of resource and task records hold; the file lists their order by these numbers.
    enum class ResourceField { name = 1, id = 40, maxUnits = 41, standardRate = 42 };
    enum class TaskField {
        name = 1,
        outlineLevel = 3,
        plannedDuration = 40,
        actualDuration = 42,
        plannedStart = 56,
        plannedFinish = 57,
        actualStart = 58,
        actualFinish = 59,
        predecessors = 70,
        id = 90,
    };

    static constexpr const char* rateSlot = "standartRate"; // of the resources that come from such files
    static constexpr const char* hourly = "/h";             // behind a rate

    struct Record {
        int kind;
        std::vector<std::string> cells; // the kind included
        const std::string& cell(int index) const;
    };

    // Nothing when the text doesn't begin like an MPX file.
    static std::optional<MPXFile> parse(std::string_view bytes);

    // The same file without its resources and tasks: the form in which a new one can be written.
    MPXFile getForm() const;
    // That of plans that come from nowhere else: hours, five days a week, or the records of a calendar of their own.
    static MPXFile getOwnForm(std::string_view workingTime);
    std::string asString() const;
    // The bytes of a file that begins like this one.
    std::string encode(const std::string& text) const;
    std::string getCodePage() const;
    std::string getName() const; // of the plan
    void setName(const std::string& name);

    const std::vector<Record>& getRecords() const { return records; }
    const std::string& getCurrency() const { return currencySymbol; }

    // A cell of a resource or task record; empty when the file doesn't list the field.
    const std::string& cell(const Record& record, ResourceField field) const;
    const std::string& cell(const Record& record, TaskField field) const;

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
    std::string numberText(double value) const;
    std::string moneyText(double amount) const;
    const std::string& getCalendarName() const { return calendarName; }
    char getSeparator() const { return separator; }

    // Time zero, for plans without any date.
    bool isDated() const { return dated; }
    long getFirstDay() const { return workingTime.getStart().day; } // since 1970
    void beginToday();
    // Makes the beginning of work on the first day time zero, and tells how many minutes later the plan begins.
    double beginWithWork();

private:
    using Places = std::unordered_map<int, int>; // of fields, by their number
    using Moment = MPXCalendar::Moment;

    const Record* find(int kind) const;
    template <class Field>
    static Places readFields(const Record* numbers, const Record* names,
                             std::initializer_list<std::pair<const char*, Field>> known);
    void readSettings();
    const Record* findCalendar() const;
    void readCalendar();
    void readStart();
    MPXCalendar::Hours readHours(const Record& record, int firstCell) const;
    int readTime(std::string_view text) const;
    std::optional<Moment> readDate(std::string_view text) const;

    std::string momentText(const Moment& moment) const;
    void writeStart();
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
    MPXCalendar workingTime;
    bool dated = false;
};
