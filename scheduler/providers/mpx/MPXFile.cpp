#include "scheduler/providers/mpx/MPXFile.h"

#include "scheduler/base/text.h"
#include "scheduler/providers/mpx/codePages.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <charconv>
#include <chrono>
#include <cmath>

static constexpr int minutesOfDay = 24 * 60;
static constexpr std::size_t codePage = 3;                                // cell of the first line
static constexpr int headerName = 1, headerCalendar = 4, headerStart = 5; // cells

const std::string& MPXFile::Record::cell(int index) const {
    static const std::string none;
    return index >= 0 && index < int(cells.size()) ? cells[index] : none;
}

static std::string_view trim(std::string_view text) {
    while (!text.empty() && std::isspace(static_cast<unsigned char>(text.front()))) text.remove_prefix(1);
    while (!text.empty() && std::isspace(static_cast<unsigned char>(text.back()))) text.remove_suffix(1);
    return text;
}

static int toInt(std::string_view text, int otherwise = 0) {
    text = trim(text);
    int value = otherwise;
    std::from_chars(text.data(), text.data() + text.size(), value);
    return value;
}

std::vector<std::string> MPXFile::split(std::string_view line) const {
    std::vector<std::string> cells;
    decodeFromCSV(line, cells, separator);
    return cells;
}

std::optional<MPXFile> MPXFile::parse(std::string_view bytes) {
    if (bytes.size() < 4 || !bytes.starts_with("MPX")) return std::nullopt;
    MPXFile file;
    const std::size_t mark = bytes.find_first_not_of(" \t", 3);
    if (mark == bytes.npos || !std::ispunct(static_cast<unsigned char>(bytes[mark]))) return std::nullopt;
    file.separator = bytes[mark];
    file.firstLine = file.split(bytes.substr(0, bytes.find_first_of("\r\n")));
    const std::string text = fromCodePage(bytes, file.getCodePage());

    for (std::size_t at = 0; at < text.size();) {
        // Lines end in LF, CR LF or, from old machines, CR alone.
        const std::size_t end = std::min(text.find_first_of("\r\n", at), text.size());
        if (end > at) {
            Record record{0, file.split(std::string_view(text).substr(at, end - at))};
            record.kind = toInt(record.cell(0));
            if (record.kind > 0) file.records.push_back(std::move(record));
        }
        at = end + 1;
    }
    file.readSettings();
    file.readCalendar();
    file.readStart();
    return file;
}

const MPXFile::Record* MPXFile::find(int kind) const {
    const auto found = std::find_if(records.begin(), records.end(), [=](const Record& r) { return r.kind == kind; });
    return found == records.end() ? nullptr : &*found;
}

static int placeOf(const std::unordered_map<int, int>& places, int number) {
    const auto found = places.find(number);
    return found == places.end() ? -1 : found->second;
}

const std::string& MPXFile::cell(const Record& record, ResourceField field) const {
    return record.cell(placeOf(resourcePlaces, int(field)));
}

const std::string& MPXFile::cell(const Record& record, TaskField field) const {
    return record.cell(placeOf(taskPlaces, int(field)));
}

// Fields are listed by number or, where a planner left that out, by name.
template <class Field>
MPXFile::Places MPXFile::readFields(const Record* numbers, const Record* names,
                                    std::initializer_list<std::pair<const char*, Field>> known) {
    Places places;
    for (int i = 1; numbers && i < int(numbers->cells.size()); ++i) places[toInt(numbers->cells[i], -1)] = i;
    if (numbers || !names) return places;
    for (int i = 1; i < int(names->cells.size()); ++i)
        for (const auto& [name, field] : known)
            if (trim(names->cells[i]) == name) places[int(field)] = i;
    return places;
}

void MPXFile::readSettings() {
    resourcePlaces = readFields<ResourceField>(find(resourceFields), find(resourceNames),
                                               {{"ID", ResourceField::id},
                                                {"Name", ResourceField::name},
                                                {"Max Units", ResourceField::maxUnits},
                                                {"Standard Rate", ResourceField::standardRate}});
    taskPlaces = readFields<TaskField>(find(taskFields), find(taskNames),
                                       {{"ID", TaskField::id},
                                        {"Name", TaskField::name},
                                        {"Duration", TaskField::plannedDuration},
                                        {"Predecessors", TaskField::predecessors},
                                        {"Outline Level", TaskField::outlineLevel}});
    if (const Record* money = find(currency)) {
        currencySymbol = money->cell(1);
        if (!money->cell(4).empty()) thousands = money->cell(4)[0];
        if (!money->cell(5).empty()) decimal = money->cell(5)[0];
    }
    if (decimal == thousands) thousands = 0;
    if (const Record* units = find(defaults)) {
        defaultUnit = std::clamp(toInt(units->cell(1), defaultUnit), 0, 3);
        if (const double hours = number(units->cell(4)); hours > 0) minutesPerDay = 60 * hours;
        if (const double hours = number(units->cell(5)); hours > 0) minutesPerWeek = 60 * hours;
    }
    if (const Record* form = find(dates)) {
        dateOrder = toInt(form->cell(1));
        defaultTime = toInt(form->cell(3), defaultTime);
    }
}

double MPXFile::number(std::string_view text) const {
    std::string plain;
    for (const char c : trim(text)) {
        if (c == decimal)
            plain += '.';
        else if (c != thousands && (c & 0x80) == 0) // some separate thousands by blanks beyond ASCII
            plain += c;
    }
    double value = 0;
    const char* first = plain.c_str() + (plain.starts_with('+') ? 1 : 0);
    std::from_chars(first, plain.c_str() + plain.size(), value);
    return std::isfinite(value) ? value : 0;
}

std::vector<double> MPXFile::getUnits() const {
    const std::array<double, 4> all{1, 60, minutesPerDay, minutesPerWeek};
    std::vector<double> units(all.begin(), all.begin() + defaultUnit + 1);
    std::reverse(units.begin(), units.end());
    return units;
}

double MPXFile::minutes(std::string_view text, double percentageBase) const {
    const double value = number(text);
    std::string unit;
    for (const char c : text)
        if (std::isalpha(static_cast<unsigned char>(c)) || c == '%') unit += char(std::tolower(c));
    if (unit == "%") return value / 100 * percentageBase;
    if (unit.size() > 1 && unit[0] == 'e') unit.erase(0, 1); // elapsed time counts like the other
    if (unit.starts_with("mo")) return value * 4 * minutesPerWeek;
    switch (unit.empty() ? 0 : unit[0]) {
    case 'm':
        return value;
    case 'h':
        return value * 60;
    case 'd':
        return value * minutesPerDay;
    case 'w':
        return value * minutesPerWeek;
    case 'y':
        return value * 52 * minutesPerWeek;
    default:
        return value * getUnits().front();
    }
}

// ---- the calendar

int MPXFile::readTime(std::string_view text) const {
    int parts[2] = {0, 0}, count = 0;
    bool inNumber = false, afternoon = false, morning = false;
    for (const char c : text) {
        const char lower = char(std::tolower(static_cast<unsigned char>(c)));
        afternoon |= lower == 'p';
        morning |= lower == 'a';
        if (!std::isdigit(static_cast<unsigned char>(c))) {
            inNumber = false;
            continue;
        }
        if (!inNumber && ++count > 2) break;
        inNumber = true;
        parts[count - 1] = std::min(parts[count - 1] * 10 + (c - '0'), minutesOfDay);
    }
    if (afternoon && parts[0] < 12) parts[0] += 12;
    if (morning && parts[0] == 12) parts[0] = 0;
    return std::min(parts[0] * 60 + parts[1], minutesOfDay);
}

MPXCalendar::Hours MPXFile::readHours(const Record& record, int firstCell) const {
    MPXCalendar::Hours hours;
    for (int i = firstCell; i + 1 < int(record.cells.size()); i += 2) {
        if (record.cells[i].empty() || record.cells[i + 1].empty()) continue;
        const int end = readTime(record.cells[i + 1]);
        const MPXCalendar::Span span{readTime(record.cells[i]), end > 0 ? end : minutesOfDay}; // work until midnight
        if (span.from < span.to) hours.push_back(span);
    }
    return hours;
}

// The project's own, else the first.
const MPXFile::Record* MPXFile::findCalendar() const {
    const Record *project = find(header), *first = find(calendar);
    if (!project) return first;
    const auto isOwn = [&](const Record& record) {
        return record.kind == calendar && record.cell(1) == project->cell(headerCalendar);
    };
    const auto own = std::find_if(records.begin(), records.end(), isOwn);
    return own == records.end() ? first : &*own;
}

// Hours and exceptions stand behind the calendar's record, which names the days that are free.
void MPXFile::readCalendar() {
    const Record* chosen = findCalendar();
    if (!chosen) return;
    calendarName = chosen->cell(1);
    const auto isFree = [chosen](int day) { return chosen->cell(2 + day) == "0"; };
    for (int day = 0; day < 7; ++day)
        if (isFree(day)) workingTime.setWeekday(day, {});
    for (const Record* record = chosen + 1; record != records.data() + records.size(); ++record) {
        if (record->kind == calendarHours) {
            const int day = toInt(record->cell(1)) - 1;
            if (day >= 0 && day < 7 && !isFree(day)) workingTime.setWeekday(day, readHours(*record, 2));
        } else if (record->kind == calendarException) {
            const auto first = readDate(record->cell(1)), last = readDate(record->cell(2));
            const bool works = toInt(record->cell(3)) != 0;
            if (first)
                workingTime.addException(first->day, last.value_or(*first).day,
                                         works ? readHours(*record, 4) : MPXCalendar::Hours());
        } else {
            break;
        }
    }
}

// The project's start, else the earliest date of a task.
void MPXFile::readStart() {
    const Record* project = find(header);
    std::optional<Moment> start = project ? readDate(project->cell(headerStart)) : std::nullopt;
    if (!start) {
        for (const Record& record : records) {
            if (record.kind != task) continue;
            for (const TaskField field :
                 {TaskField::actualStart, TaskField::plannedStart, TaskField::actualFinish, TaskField::plannedFinish}) {
                const auto date = readDate(cell(record, field));
                if (date && (!start || *date < *start)) start = date;
            }
        }
    }
    if (!start) return;
    workingTime.setStart(*start);
    dated = true;
}

std::optional<MPXFile::Moment> MPXFile::readDate(std::string_view text) const {
    int parts[3], count = 0;
    std::size_t at = 0;
    while (count < 3) {
        while (at < text.size() && !std::isdigit(static_cast<unsigned char>(text[at]))) ++at;
        if (at == text.size()) return std::nullopt;
        const char* end = text.data() + text.size();
        const auto [next, error] = std::from_chars(text.data() + at, end, parts[count]);
        if (error != std::errc()) return std::nullopt;
        ++count;
        at = next - text.data();
    }
    int year = parts[2], month = parts[0], day = parts[1];
    if (dateOrder == 1) std::swap(month, day);
    if (dateOrder == 2 || parts[0] > 31) year = parts[0], month = parts[1], day = parts[2];
    if (year < 100) year += year < 30 ? 2000 : 1900;
    const std::chrono::year_month_day date{std::chrono::year(year), std::chrono::month(month), std::chrono::day(day)};
    if (!date.ok()) return std::nullopt;
    const std::string_view time = trim(text.substr(at));
    return Moment{std::chrono::sys_days(date).time_since_epoch().count(), time.empty() ? defaultTime : readTime(time)};
}

std::optional<double> MPXFile::minutesUntil(std::string_view date) const {
    const auto moment = readDate(date);
    return moment ? workingTime.minutesUntil(*moment) : std::nullopt;
}

// ---- writing

MPXFile MPXFile::getOwnForm(std::string_view workingTime) {
    static constexpr std::string_view settings = "MPX;$arnolith;4,0;1251\n"
                                                 "10;$;1;0; ;,\n"
                                                 "11;1;0;1;8,00;40,00;$0/h;$0/h;1;1\n"
                                                 "12;1;1;480;.;:;;;9\n";
    static constexpr std::string_view officeWeek = "20;Standard;0;1;1;1;1;1;0\n"
                                                   "25;1\n"
                                                   "25;2;8:00;12:00;13:00;17:00\n"
                                                   "25;3;8:00;12:00;13:00;17:00\n"
                                                   "25;4;8:00;12:00;13:00;17:00\n"
                                                   "25;5;8:00;12:00;13:00;17:00\n"
                                                   "25;6;8:00;12:00;13:00;17:00\n"
                                                   "25;7\n"
                                                   "30;;;;Standard\n";
    return *parse(std::string(settings).append(workingTime.empty() ? officeWeek : workingTime));
}

MPXFile MPXFile::getForm() const {
    MPXFile form = *this;
    form.firstLine.resize(codePage + 1);
    form.firstLine[1] = "$arnolith"; // whoever writes the file now
    std::erase_if(form.records, [](const Record& record) { return record.kind > header; });
    if (!form.find(header)) form.records.push_back({header, {std::to_string(header), "", "", "", calendarName}});
    if (dated) form.writeStart();
    for (Record& record : form.records) // empty cells at the end are lost when they are read
        while (record.cells.back().empty()) record.cells.pop_back();
    return form;
}

void MPXFile::beginToday() {
    const auto today = std::chrono::floor<std::chrono::days>(std::chrono::system_clock::now());
    workingTime.setStart({today.time_since_epoch().count(), defaultTime});
    dated = true;
    writeStart();
}

double MPXFile::beginWithWork() {
    const Moment start = workingTime.getStart();
    workingTime.setStart({start.day, 0});
    const double missed = *workingTime.minutesUntil(start);
    workingTime.setStart(missed > 0 ? *workingTime.momentAfter(0, false) : start);
    return missed;
}

// What the header says decides, whatever the dates of the tasks are.
void MPXFile::writeStart() { setHeader(headerStart, momentText(workingTime.getStart())); }

std::string MPXFile::getName() const {
    const Record* record = find(header);
    return record ? record->cell(headerName) : std::string();
}

void MPXFile::setName(const std::string& name) { setHeader(headerName, name); }

void MPXFile::setHeader(std::size_t cell, const std::string& text) {
    for (Record& record : records) {
        if (record.kind != header) continue;
        record.cells.resize(std::max(record.cells.size(), cell + 1));
        record.cells[cell] = text;
    }
}

std::string MPXFile::asString() const {
    std::string text = line(firstLine);
    for (const Record& record : records) text += line(record.cells);
    return text;
}

std::string MPXFile::getCodePage() const { return firstLine.size() > codePage ? firstLine[codePage] : std::string(); }

// In the file's own code page or, when that lacks a letter, in one that has it.
std::string MPXFile::encode(const std::string& text) const {
    std::vector<std::string> head = firstLine;
    head.resize(std::max(head.size(), codePage + 1));
    for (const std::string& page : {getCodePage(), std::string("1252"), std::string("65001")}) {
        if (!page.empty()) head[codePage] = page;
        if (const auto bytes = toCodePage(line(head) + text.substr(line(firstLine).size()), page)) return *bytes;
    }
    return text;
}

std::string MPXFile::line(const std::vector<std::string>& cells) const {
    std::string text;
    for (const std::string& cell : cells) {
        if (&cell != &cells.front()) text += separator;
        encodeToCSV(text, cell, separator);
    }
    return text += '\n';
}

std::string MPXFile::numberText(double value) const {
    std::array<char, 400> digits;
    std::string text(digits.data(),
                     std::to_chars(digits.data(), digits.data() + digits.size(), value, std::chars_format::fixed).ptr);
    std::replace(text.begin(), text.end(), '.', decimal);
    return text;
}

std::string MPXFile::durationText(double minutes) const {
    const std::array<double, 4> sizes{1, 60, minutesPerDay, minutesPerWeek};
    int unit = defaultUnit;
    const auto rounded = [&] { return std::round(100 * minutes / sizes[unit]) / 100; };
    while (unit > 0 && std::abs(rounded() * sizes[unit] - minutes) > 1e-6) --unit;
    std::string text = numberText(rounded());
    if (unit != defaultUnit) text += "mhdw"[unit];
    return text;
}

std::string MPXFile::moneyText(double amount) const {
    enum Position { after, before, afterBlank, beforeBlank };
    const Record* money = find(currency);
    const std::string number = numberText(amount);
    switch (money ? toInt(money->cell(2)) : after) {
    case before:
        return currencySymbol + number;
    case beforeBlank:
        return currencySymbol + ' ' + number;
    case afterBlank:
        return number + ' ' + currencySymbol;
    default:
        return number + currencySymbol;
    }
}

std::string MPXFile::momentText(const Moment& moment) const {
    if (moment.minute == minutesOfDay) return momentText({moment.day + 1, 0}); // clocks know no 24:00
    const std::chrono::year_month_day date{std::chrono::sys_days(std::chrono::days(moment.day))};
    const Record* form = find(dates);
    const auto cell = [form](int index, const char* otherwise) {
        return form && !form->cell(index).empty() ? form->cell(index) : std::string(otherwise);
    };
    const auto two = [](unsigned number) { return (number < 10 ? "0" : "") + std::to_string(number); };
    const std::string day = two(unsigned(date.day())), month = two(unsigned(date.month())),
                      year = std::to_string(int(date.year())), mark = cell(4, "/");
    std::string text = dateOrder == 1   ? day + mark + month + mark + year
                       : dateOrder == 2 ? year + mark + month + mark + day
                                        : month + mark + day + mark + year;
    const int hour = moment.minute / 60;
    const std::string minute = cell(5, ":") + two(moment.minute % 60);
    if (cell(2, "0") != "0") return text + ' ' + two(hour) + minute;
    return text + ' ' + std::to_string((hour + 11) % 12 + 1) + minute + ' ' +
           (hour < 12 ? cell(6, "AM") : cell(7, "PM"));
}

std::string MPXFile::dateText(double minutes, bool isFinish) const {
    const auto moment = workingTime.momentAfter(minutes, isFinish);
    return moment ? momentText(*moment) : std::string();
}
