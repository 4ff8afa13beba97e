/*
 * Turns the bytes of an MPX file into records, each a list of cells, and back into text. Parsing
 * goes from the first line, which gives the separator and the code page, to the records, then to
 * the settings, the calendar and the start. That order is needed because hours and dates can be
 * read only once the notation is known. Cells are then found through the file's own lists of
 * fields, and dates become minutes of work through workingTime. A form for writing keeps the
 * records up to the header. The start lives both in workingTime and in the header's record, and
 * only writeStart carries it from the first to the second.
 */
#include "scheduler/providers/mpx/MPXFile.h"

#include "scheduler/base/text.h"
#include "scheduler/providers/mpx/codePages.h"

#include <algorithm>
#include <cctype>
#include <chrono>

static constexpr std::size_t codePage = 3;                                // cell of the first line
static constexpr int headerName = 1, headerCalendar = 4, headerStart = 5; // cells

std::vector<std::string> MPXFile::split(std::string_view line) const {
    std::vector<std::string> cells;
    decodeFromCSV(line, cells, separator);
    return cells;
}

std::optional<MPXFile> MPXFile::parse(std::string_view bytes) {
    if (bytes.size() < 4 || !bytes.starts_with("MPX")) return std::nullopt;
    MPXFile file;
    // Blanks may stand behind "MPX"; the next character must be punctuation and becomes the
    // separator. It has to be set before the first call of split, which uses it.
    const std::size_t mark = bytes.find_first_not_of(" \t", 3);
    if (mark == bytes.npos || !std::ispunct(static_cast<unsigned char>(bytes[mark]))) return std::nullopt;
    file.separator = bytes[mark];
    // Split from the raw bytes, since this line names the code page by which the whole text is
    // decoded next.
    file.firstLine = file.split(bytes.substr(0, bytes.find_first_of("\r\n")));
    const std::string text = fromCodePage(bytes, file.getCodePage());

    for (std::size_t at = 0; at < text.size();) {
        // Lines end in LF, CR LF or, from old machines, CR alone.
        const std::size_t end = std::min(text.find_first_of("\r\n", at), text.size());
        if (end > at) {
            Record record{0, file.split(std::string_view(text).substr(at, end - at))};
            // Lines whose first cell gives no positive number are dropped. So the first cell of a
            // kept record is never empty, on which getForm relies.
            record.kind = record.number(0);
            if (record.kind > 0) file.records.push_back(std::move(record));
        }
        // Steps over one character only. In "10;$" with CR LF behind it, the line ends at 4 and
        // the next search begins and ends at 5, so the empty line between CR and LF is skipped.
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

// Gives -1 for a field that the file doesn't list; both cell methods hand that on to the record
// and get an empty text.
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
    // A field stands in the records at the same cell as in the list, as cell 0 is the kind in
    // both. "61;90;1;40" puts the task's id in cell 1, its name in cell 2 and its duration in cell
    // 3. A number listed twice keeps its last place.
    for (int i = 1; numbers && i < int(numbers->cells.size()); ++i) places[numbers->number(i, -1)] = i;
    if (numbers || !names) return places;
    for (int i = 1; i < int(names->cells.size()); ++i)
        for (const auto& [name, field] : known)
            if (trimmed(names->cells[i]) == name) places[int(field)] = i;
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
    // Static because the lambda returns a reference to it. A file without one of the three records
    // hands the notation an empty record instead.
    static const Record none{};
    const auto found = [this](int kind) -> const Record& { return find(kind) ? *find(kind) : none; };
    notation = MPXNotation(found(currency), found(defaults), found(dates));
}

// ---- the calendar

MPXCalendar::Hours MPXFile::readHours(const Record& record, int firstCell) const {
    MPXCalendar::Hours hours;
    // Cells come in pairs of from and to. "25;2;8:00;12:00;13:00;17:00" read from cell 2 gives 480
    // to 720 and 780 to 1020. A pair with an empty half is skipped, and a last cell without a
    // partner is ignored.
    for (int i = firstCell; i + 1 < int(record.cells.size()); i += 2) {
        if (record.cells[i].empty() || record.cells[i + 1].empty()) continue;
        const int end = notation.time(record.cells[i + 1]);
        const MPXCalendar::Span span{notation.time(record.cells[i]),
                                     end > 0 ? end : MPXCalendar::minutesOfDay}; // work until midnight
        // Spans that are empty or run backwards are left out. The end is replaced before this
        // test, so 22:00 to 0:00 stays as work until midnight.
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
    // The result points into records, which lets readCalendar walk on from it; it is null when the
    // file has no calendar at all.
    const auto own = std::find_if(records.begin(), records.end(), isOwn);
    return own == records.end() ? first : &*own;
}

// Hours and exceptions stand behind the calendar's record, which names the days that are free.
void MPXFile::readCalendar() {
    const Record* chosen = findCalendar();
    if (!chosen) return;
    calendarName = chosen->cell(1);
    // Cells 2 to 8 belong to the days 0 to 6, while hours records count the same days from 1 to 7,
    // hence the number - 1 below.
    const auto isFree = [chosen](int day) { return chosen->cell(2 + day) == "0"; };
    for (int day = 0; day < 7; ++day)
        if (isFree(day)) workingTime.setWeekday(day, {});
    // Stops at the first record of another kind, so the hours of a calendar further down don't mix
    // with these. A working day without an hours record keeps what workingTime had for it.
    for (const Record* record = chosen + 1; record != records.data() + records.size(); ++record) {
        if (record->kind == calendarHours) {
            const int number = record->number(1);
            if (number >= 1 && number <= 7 && !isFree(number - 1))
                workingTime.setWeekday(number - 1, readHours(*record, 2));
        } else if (record->kind == calendarException) {
            // An exception without a readable last day covers its first day only; one without a
            // readable first day is ignored.
            const auto first = notation.moment(record->cell(1)), last = notation.moment(record->cell(2));
            const bool works = record->number(3) != 0;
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
    std::optional<Moment> start = project ? notation.moment(project->cell(headerStart)) : std::nullopt;
    if (!start) {
        for (const Record& record : records) {
            if (record.kind != task) continue;
            for (const TaskField field :
                 {TaskField::actualStart, TaskField::plannedStart, TaskField::actualFinish, TaskField::plannedFinish}) {
                const auto date = notation.moment(cell(record, field));
                if (date && (!start || *date < *start)) start = date;
            }
        }
    }
    // Without any date the calendar keeps its own start and the file stays undated, until
    // beginToday is called.
    if (!start) return;
    workingTime.setStart(*start);
    dated = true;
}

std::optional<double> MPXFile::minutesUntil(std::string_view date) const {
    const auto moment = notation.moment(date);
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
    // Parsing can't fail here, as the settings begin with "MPX;". Records that are handed in
    // replace the office week and its header too, so they must use semicolons and the notation of
    // these settings.
    return *parse(std::string(settings).append(workingTime.empty() ? officeWeek : workingTime));
}

MPXFile MPXFile::getForm() const {
    MPXFile form = *this;
    form.firstLine.resize(codePage + 1);
    form.firstLine[1] = "$arnolith"; // whoever writes the file now
    // Works because kinds are numbered in the order of the file: settings, calendars and header
    // are at most 30, the field lists, resources and tasks above it.
    std::erase_if(form.records, [](const Record& record) { return record.kind > header; });
    // Names the calendar in cell 4, where findCalendar looks for it when the form is parsed again.
    if (!form.find(header)) form.records.push_back({header, {std::to_string(header), "", "", "", calendarName}});
    if (dated) form.writeStart();
    for (Record& record : form.records) // empty cells at the end are lost when they are read
        while (record.cells.back().empty()) record.cells.pop_back();
    return form;
}

void MPXFile::beginToday() {
    // Whole days since 1970 by the system clock, thus the date in UTC and not the local one.
    const auto today = std::chrono::floor<std::chrono::days>(std::chrono::system_clock::now());
    workingTime.setStart({today.time_since_epoch().count(), notation.getDefaultTime()});
    dated = true;
    writeStart();
}

double MPXFile::beginWithWork() {
    const Moment start = workingTime.getStart();
    // Counts from midnight how much work lies before the start. With work from 8:00 and a start at
    // 10:00, 120 minutes are missed and the start moves to 8:00; with none missed it is put back.
    // The header isn't touched here, but getForm writes the new start into its copy.
    workingTime.setStart({start.day, 0});
    const double missed = *workingTime.minutesUntil(start);
    workingTime.setStart(missed > 0 ? *workingTime.momentAfter(0, false) : start);
    return missed;
}

// What the header says decides, whatever the dates of the tasks are.
void MPXFile::writeStart() { setHeader(headerStart, notation.momentText(workingTime.getStart())); }

std::string MPXFile::getName() const {
    const Record* record = find(header);
    return record ? record->cell(headerName) : std::string();
}

void MPXFile::setName(const std::string& name) { setHeader(headerName, name); }

void MPXFile::setHeader(std::size_t cell, const std::string& text) {
    for (Record& record : records) {
        if (record.kind != header) continue;
        // Grows a short record but never cuts a longer one. Without a header record nothing is
        // written.
        record.cells.resize(std::max(record.cells.size(), cell + 1));
        record.cells[cell] = text;
    }
}

void MPXFile::setCurrency(const std::string& symbol) {
    // These cells are written without growing the records, so the defaults need at least eight
    // cells, as those of getOwnForm have.
    constexpr std::size_t symbolCell = 1, standardRate = 6, overtimeRate = 7;
    for (Record& record : records) {
        if (record.kind == currency) record.cells[symbolCell] = symbol;
        if (record.kind == defaults) record.cells[standardRate] = record.cells[overtimeRate] = symbol + "0" + hourly;
    }
    // The notation was built from the old cells and must be built again to know the new symbol.
    readSettings();
}

std::string MPXFile::asString() const {
    std::string text = line(firstLine);
    for (const Record& record : records) text += line(record.cells);
    return text;
}

std::string MPXFile::getCodePage() const { return firstLine.size() > codePage ? firstLine[codePage] : std::string(); }

// In the file's own code page or, when that lacks a letter, in one that has it.
std::string MPXFile::encode(const std::string& text) const {
    // The text must begin with this file's first line. That line is cut off and written anew for
    // each page tried, so that it names the page in which the bytes really are. A "é" in a file of
    // page 1251 leads to 1252, and a text that mixes it with Cyrillic letters to 65001, which is
    // UTF-8.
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
        // Compares addresses, not contents, since a later cell may hold the same text as the
        // first.
        if (&cell != &cells.front()) text += separator;
        encodeToCSV(text, cell, separator);
    }
    return text += '\n';
}

std::string MPXFile::dateText(double minutes, bool isFinish) const {
    // A time without a moment gives an empty text, thus an empty cell.
    const auto moment = momentAfter(minutes, isFinish);
    return moment ? notation.momentText(*moment) : std::string();
}
