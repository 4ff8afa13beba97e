#pragma once

#include "scheduler/providers/mpx/MPXCalendar.h"
#include "scheduler/providers/mpx/MPXNotation.h"

#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

// An MPX file: one record a line, whose first cell tells its kind. This class knows how other planners write them: the
// separator, the code page, the lists of fields and the calendar, by which all times are minutes of working time.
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

    using Record = MPXRecord;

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
    void setCurrency(const std::string& symbol); // in a form of our own

    const std::vector<Record>& getRecords() const { return records; }
    const MPXNotation& getNotation() const { return notation; }

    // A cell of a resource or task record; empty when the file doesn't list the field.
    const std::string& cell(const Record& record, ResourceField field) const;
    const std::string& cell(const Record& record, TaskField field) const;

    // Working time from the project's start to a date, and back; nothing for a text that is no date.
    std::optional<double> minutesUntil(std::string_view date) const;
    std::optional<MPXCalendar::Moment> momentAfter(double minutes, bool isFinish) const {
        return workingTime.momentAfter(minutes, isFinish);
    }
    std::string dateText(double minutes, bool isFinish) const;

    std::vector<std::string> split(std::string_view line) const;
    std::string line(const std::vector<std::string>& cells) const;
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
    void writeStart();
    void setHeader(std::size_t cell, const std::string& text);

    std::vector<Record> records;
    std::vector<std::string> firstLine;
    char separator = ',';
    std::string calendarName;
    MPXNotation notation;
    Places resourcePlaces, taskPlaces;
    MPXCalendar workingTime;
    bool dated = false;
};
