/*
 * Turns the cells of a file into numbers, minutes and days and back again, by the marks and sizes
 * that the constructor takes from three records. Minutes are the common measure: durations and
 * rates of conversion meet in them, and a moment is a day since 1 January 1970 with a minute of
 * that day. Reading is lenient and falls back to zero or a default, except for a date, which is
 * refused as a whole. Writing leaves out just what reading puts back, such as the letter of the
 * default unit, so the two halves have to be changed together.
 */
#include "scheduler/providers/mpx/MPXNotation.h"

#include "scheduler/base/text.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <charconv>
#include <chrono>
#include <cmath>

static constexpr int minutesOfDay = MPXCalendar::minutesOfDay;

const std::string& MPXRecord::cell(int index) const {
    static const std::string none;
    return index >= 0 && index < int(cells.size()) ? cells[index] : none;
}

// from_chars leaves its target alone when the text begins with no number or one too large, so the
// fallback passes through. Text behind a number is ignored.
int MPXRecord::number(int index, int otherwise) const {
    const std::string_view text = trimmed(cell(index));
    std::from_chars(text.data(), text.data() + text.size(), otherwise);
    return otherwise;
}

MPXNotation::MPXNotation(const MPXRecord& money, const MPXRecord& units, const MPXRecord& dates)
    : currency(money.cell(1)), moneyPosition(money.number(2)), dates(dates) {
    // The marks come first because the hours below are read with them: "8,00" is 8 only once the
    // comma is known as decimal.
    if (!money.cell(4).empty()) thousands = money.cell(4)[0];
    if (!money.cell(5).empty()) decimal = money.cell(5)[0];
    // With one mark for both, the decimal meaning wins.
    if (decimal == thousands) thousands = 0;
    // The unit is an index into the four sizes of getUnits() and durationText(), so it mustn't
    // leave 0 to 3.
    defaultUnit = std::clamp(units.number(1, defaultUnit), 0, 3);
    if (const double hours = number(units.cell(4)); hours > 0) minutesPerDay = 60 * hours;
    if (const double hours = number(units.cell(5)); hours > 0) minutesPerWeek = 60 * hours;
    dateOrder = dates.number(1);
    defaultTime = dates.number(3, defaultTime);
}

// ---- reading

double MPXNotation::number(std::string_view text) const {
    std::string plain;
    for (const char c : trimmed(text)) {
        if (c == decimal)
            plain += '.';
        else if (c != thousands && (c & 0x80) == 0) // some separate thousands by blanks beyond ASCII
            plain += c;
    }
    // Stays 0 when nothing can be read. from_chars knows no leading plus, so that is skipped, and
    // it would accept "inf" or "nan", which the last line turns into 0.
    double value = 0;
    const char* first = plain.c_str() + (plain.starts_with('+') ? 1 : 0);
    std::from_chars(first, plain.c_str() + plain.size(), value);
    return std::isfinite(value) ? value : 0;
}

// With days as the default and 8 hours a day this gives 480, 60, 1. The first one is always the
// default unit, on which minutes() relies.
std::vector<double> MPXNotation::getUnits() const {
    const std::array<double, 4> all{1, 60, minutesPerDay, minutesPerWeek};
    std::vector<double> units(all.begin(), all.begin() + defaultUnit + 1);
    std::reverse(units.begin(), units.end());
    return units;
}

double MPXNotation::minutes(std::string_view text, double percentageBase) const {
    const double value = number(text);
    // Letters are gathered from the whole text, so "2 weeks" gives "weeks" and "480m0" gives "m"
    // while number() reads the 480.
    std::string unit;
    for (const char c : text)
        if (std::isalpha(static_cast<unsigned char>(c)) || c == '%') unit += char(std::tolower(c));
    if (unit == "%") return value / 100 * percentageBase;
    if (unit.size() > 1 && unit[0] == 'e') unit.erase(0, 1); // elapsed time counts like the other
    // Must come before the switch, where an "m" means minutes. A month is four weeks: "1.5mon" is
    // 6 weeks, or 14400 minutes at 2400 a week.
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

int MPXNotation::time(std::string_view text) const {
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
        // A third group of digits, such as seconds, ends the reading, which also keeps the index
        // within the two parts.
        if (!inNumber && ++count > 2) break;
        inNumber = true;
        // The cap keeps a long row of digits from overflowing.
        parts[count - 1] = std::min(parts[count - 1] * 10 + (c - '0'), minutesOfDay);
    }
    // "1:30 pm" becomes 13:30, or 810 minutes; 12 pm stays noon and 12 am becomes 0.
    if (afternoon && parts[0] < 12) parts[0] += 12;
    if (morning && parts[0] == 12) parts[0] = 0;
    return std::min(parts[0] * 60 + parts[1], minutesOfDay);
}

std::optional<MPXNotation::Moment> MPXNotation::moment(std::string_view text) const {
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
    // A first number above 31 can only be a year, whatever order the file names. All three are set
    // anew, which undoes the swap above.
    if (dateOrder == 2 || parts[0] > 31) year = parts[0], month = parts[1], day = parts[2];
    // 98 is 1998, 29 is 2029 and 30 is 1930.
    if (year < 100) year += year < 30 ? 2000 : 1900;
    const std::chrono::year_month_day date{std::chrono::year(year), std::chrono::month(month), std::chrono::day(day)};
    if (!date.ok()) return std::nullopt;
    const std::string_view time = trimmed(text.substr(at));
    return Moment{std::chrono::sys_days(date).time_since_epoch().count(),
                  time.empty() ? defaultTime : this->time(time)};
}

// ---- writing

std::string MPXNotation::numberText(double value) const {
    // Fixed notation without a precision gives the fewest digits that read back as the same
    // double. The largest ones need over 300 digits, hence the size.
    std::array<char, 400> digits;
    std::string text(digits.data(),
                     std::to_chars(digits.data(), digits.data() + digits.size(), value, std::chars_format::fixed).ptr);
    std::replace(text.begin(), text.end(), '.', decimal);
    return text;
}

std::string MPXNotation::durationText(double minutes) const {
    const std::array<double, 4> sizes{1, 60, minutesPerDay, minutesPerWeek};
    int unit = defaultUnit;
    const auto rounded = [&] { return std::round(100 * minutes / sizes[unit]) / 100; };
    while (unit > 0 && std::abs(rounded() * sizes[unit] - minutes) > 1e-6) --unit;
    std::string text = numberText(rounded());
    if (unit != defaultUnit) text += "mhdw"[unit];
    return text;
}

std::string MPXNotation::moneyText(double amount) const {
    enum Position { after, before, afterBlank, beforeBlank };
    const std::string number = numberText(amount);
    switch (moneyPosition) {
    case before:
        return currency + number;
    case beforeBlank:
        return currency + ' ' + number;
    case afterBlank:
        return number + ' ' + currency;
    default:
        return number + currency;
    }
}

std::string MPXNotation::momentText(const Moment& moment) const {
    if (moment.minute == minutesOfDay) return momentText({moment.day + 1, 0}); // clocks know no 24:00
    const std::chrono::year_month_day date{std::chrono::sys_days(std::chrono::days(moment.day))};
    const auto cell = [this](int index, const char* otherwise) {
        return dates.cell(index).empty() ? otherwise : dates.cell(index);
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
    // Hour 0 gives 12, 13 gives 1, and 12 stays 12.
    return text + ' ' + std::to_string((hour + 11) % 12 + 1) + minute + ' ' +
           (hour < 12 ? cell(6, "AM") : cell(7, "PM"));
}
