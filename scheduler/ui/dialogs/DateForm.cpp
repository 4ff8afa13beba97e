/*
 * Turns a date pattern into a list of parts, writes moments with it and reads typed text back. The
 * constructor scans the pattern and, if it shows names, tries it on a date in each month; one that
 * fails gives way to plain numbers. To read, take() collects the numbers and a named month,
 * orderOf() tells which part each number stands for, and read() fills the gaps from another date
 * and gives a UTC moment or nothing. pattern_ and parts_ have to match, so findParts() must run
 * after each change of the pattern.
 */
#include "scheduler/ui/dialogs/DateForm.h"

#include <QLocale>
#include <QRegularExpression>

#include <algorithm>
#include <array>

namespace {

using Part = DateForm::Part;

// In any form and any case, from three letters on unless the name is shorter; 0 for none.
int monthOf(const QString& word) {
    // Months are tried in order and the first match wins: in French "jui" gives 6 (juin), while
    // "juil" gives 7. Two letters give 0 unless they are a whole name.
    const QLocale locale;
    for (int month = 1; month <= 12; ++month)
        for (const QString& name : {locale.monthName(month), locale.standaloneMonthName(month),
                                    locale.monthName(month, QLocale::ShortFormat)})
            if (name.startsWith(word, Qt::CaseInsensitive) && (word.size() >= 3 || word.size() == name.size()))
                return month;
    return 0;
}

// What people write right beside a number, apart from what the language itself puts there: "5th", "17h", "T10:30"
bool isUsualBesideNumbers(const QString& word) {
    static const QRegularExpression usual(
        QStringLiteral("^(?:st|nd|rd|th|er|e|\u00BA|\u00AA|t|z|h|uhr|m|min|s|[ap]m?)$"),
        QRegularExpression::CaseInsensitiveOption);
    const QLocale locale;
    // In "3日水曜日" the word beside the 3 is "日水曜日", which holds a weekday's name without being equal
    // to it.
    for (int day = 1; day <= 7; ++day)
        if (word.contains(locale.dayName(day))) return true;
    return usual.match(word).hasMatch() || locale.dateFormat(QLocale::LongFormat).contains(word, Qt::CaseInsensitive);
}

// Some languages write numbers with digits of their own; tables and other programs use these.
QString withPlainDigits(QString text) {
    for (QChar& letter : text)
        if (letter.isDigit()) letter = QChar('0' + letter.digitValue());
    return text;
}

// "5:30 pm", "5:30p" or "5:30 p. m."; also "5:pm", as it looks when it is typed part by part
int hourOf(int hour, const QString& text) {
    static const QRegularExpression half(QStringLiteral("\\d\\W*([ap])(?:\\W{0,2}m)?\\b"),
                                         QRegularExpression::CaseInsensitiveOption);
    // With "p", 5 becomes 5 % 12 + 12 = 17 and 12 stays 12; with "a", 12 becomes 0. An hour above
    // 12 already counts to 24, so it is left alone.
    const QString letter = half.match(text).captured(1).toLower();
    if (letter.isEmpty() || hour > 12) return hour;
    return hour % 12 + (letter == QLatin1String("p") ? 12 : 0);
}

} // namespace

DateForm::DateForm(const QString& pattern) : pattern_(pattern) {
    findParts();
    if (readsItsOwnTexts()) return;
    // The substitute takes day, month and year in the order the pattern had them: "dddd, d MMMM
    // yyyy" becomes "dd/MM/yyyy". It has no names, so it needs no trial of its own.
    QStringList numbers;
    for (const Part part : parts_) {
        if (part == Part::Day) numbers << QStringLiteral("dd");
        if (part == Part::Month) numbers << QStringLiteral("MM");
        if (part == Part::Year) numbers << QStringLiteral("yyyy");
    }
    pattern_ = numbers.join('/');
    findParts();
}

// Letters that touch are one piece, as in "3日水曜日".
void DateForm::findParts() {
    parts_.clear();
    bool inWord = false;
    const auto addNumber = [&](Part part) {
        parts_.push_back(part);
        inWord = false;
    };
    const auto addWord = [&](Part part) {
        // A word that touches the one before adds no part, but can give it a more telling kind.
        // "d'日'dddd" makes Day and Word, then the weekday turns Word into Weekday: two parts, for
        // the two pieces that piecesOf() finds.
        if (!inWord)
            parts_.push_back(part);
        else if (part != Part::Word)
            parts_.back() = part;
        inWord = true;
    };
    for (int i = 0; i < pattern_.size();) {
        const QChar letter = pattern_[i];
        int end = i + 1;
        while (end < pattern_.size() && pattern_[end] == letter) ++end;
        const bool isName = end - i > 2;
        if (letter == '\'') {
            // Quoted text is taken whole, so its letters don't count as pattern letters. A 0 in
            // it, as in "H:'00'", makes it a number that has to stay zero.
            end = int(pattern_.indexOf('\'', i + 1)) + 1;
            pattern_.mid(i + 1, end - i - 2).contains('0') ? addNumber(Part::Zeros) : addWord(Part::Word);
        } else if (letter == 'd') {
            isName ? addWord(Part::Weekday) : addNumber(Part::Day);
        } else if (letter == 'M') {
            isName ? addWord(Part::Month) : addNumber(Part::Month);
        } else if (letter == 'y') {
            addNumber(Part::Year);
        } else if (letter == 'H' || letter == 'm' || letter == 's') {
            addNumber(letter == 'H' ? Part::Hour : letter == 'm' ? Part::Minute : Part::Second);
        } else if (letter.isLetter()) {
            addWord(Part::Word);
        } else {
            inWord = false;
        }
        i = end;
    }
}

bool DateForm::shows(Part part) const { return std::find(parts_.begin(), parts_.end(), part) != parts_.end(); }
bool DateForm::hasNames() const { return shows(Part::Weekday) || pattern_.contains(QLatin1String("MMM")); }

bool DateForm::readsItsOwnTexts() const {
    if (!hasNames()) return true;
    for (int month = 1; month <= 12; ++month) {
        // The days run from 11 in January to 22 in December, so a day and a month that change
        // places give another date or none. Midnight in UTC is what read() returns when no time is
        // told.
        const QDateTime moment(QDate(2028, month, 10 + month), QTime(0, 0), Qt::UTC);
        const QString text = write(moment);
        if (piecesOf(text).size() != parts_.size() || read(text, moment.date()) != moment) return false;
    }
    return true;
}

std::vector<DateForm::Piece> DateForm::piecesOf(const QString& text) {
    // \d matches only 0 to 9 here, so other digits have to go through withPlainDigits() first.
    // "5th" gives two pieces; a hyphen or apostrophe between letters joins them into one.
    static const QRegularExpression form(QStringLiteral("\\d+|[\\p{L}\\p{M}]+(?:[-'\u2019][\\p{L}\\p{M}]+)*"));
    std::vector<Piece> pieces;
    for (auto found = form.globalMatch(text); found.hasNext();) {
        const QRegularExpressionMatch piece = found.next();
        pieces.push_back({int(piece.capturedStart()), int(piece.capturedEnd())});
    }
    return pieces;
}

QString DateForm::write(const QDateTime& moment) const {
    const QLocale locale = hasNames() ? QLocale() : QLocale::c();
    return withPlainDigits(locale.toString(moment, pattern_));
}

// A month may be named; other words, as a weekday, say nothing, but not in a number or time: "1O:30" and "IO:30" are
// slips.
std::optional<DateForm::Typed> DateForm::take(const QString& text) const {
    const auto isDigit = [&](int at, int onwards) {
        // Steps over a colon, away from the word, so that "IO" in "IO:30" counts as touching the
        // 3.
        if (text.mid(at, 1) == QLatin1String(":")) at += onwards;
        return at >= 0 && at < text.size() && text[at].isDigit();
    };
    const auto touchesDigit = [&](const Piece& piece) {
        return (piece.start > 0 && isDigit(piece.start - 1, -1)) || isDigit(piece.end, 1);
    };
    Typed typed;
    for (const Piece& piece : piecesOf(text)) {
        const QString word = text.mid(piece.start, piece.end - piece.start);
        if (word[0].isDigit())
            typed.numbers << word;
        else if (const int named = monthOf(word))
            typed.month = named;
        else if (touchesDigit(piece) && !isUsualBesideNumbers(word) && !pattern_.contains(word))
            return {};
    }
    // A named month alone isn't enough. orderOf() and read() rely on there being at least one
    // number.
    return typed.numbers.isEmpty() ? std::nullopt : std::optional(typed);
}

// The parts that the numbers stand for: those of the form, or with the year first when only that has four digits.
std::vector<Part> DateForm::orderOf(const Typed& typed) const {
    std::vector<Part> order = parts_;
    // A named month uses up no number: "5 March 2027" under M/d/yyyy leaves Day and Year for 5 and
    // 2027.
    std::erase_if(order, [&](Part part) { return isFixed(part) || (part == Part::Month && typed.month > 0); });
    if (typed.numbers[0].size() == 4 && shows(Part::Year) && order.front() != Part::Year) {
        // Under d/M/yyyy H:mm, "2027-03-05 10:30" needs Year, Month, Day, which is the falling
        // order of their enum values. Hour and Minute stay out of the sort and keep their order
        // behind them.
        const auto times = std::stable_partition(order.begin(), order.end(), isOfDate);
        std::sort(order.begin(), times, std::greater<>()); // year, month, day
    }
    return order;
}

std::optional<QDateTime> DateForm::read(const QString& text, const QDate& other, const TimeOfDay& timeOn) const {
    const QString plain = withPlainDigits(text);
    const std::optional<Typed> typed = take(plain);
    if (!typed) return {};
    const std::vector<Part> order = orderOf(*typed);
    const std::size_t count = std::size_t(typed->numbers.size());
    // Numbers may run out only where a time part would be next. Under d/M/yyyy H:mm, "5/3/2027 10"
    // passes as 10:00, but "5/3" lacks its year.
    if (count > order.size() || (count < order.size() && isOfDate(order[count]))) return {};

    // Zeros has to stay the last enumerator, since it sets the size. Time parts that get no number
    // stay 0.
    std::array<int, std::size_t(Part::Zeros) + 1> values{};
    const auto value = [&](Part part) -> int& { return values[std::size_t(part)]; };
    value(Part::Year) = other.year();
    value(Part::Month) = typed->month ? typed->month : other.month();
    value(Part::Day) = other.day();
    for (std::size_t i = 0; i < count; ++i) {
        const QString& number = typed->numbers[qsizetype(i)];
        // "27" becomes 2027; a year of three digits, or of one, is refused.
        const bool isShortYear = order[i] == Part::Year && number.size() == 2;
        if (order[i] == Part::Year && number.size() != 4 && !isShortYear) return {};
        value(order[i]) = number.toInt() + (isShortYear ? 2000 : 0);
    }
    const QDate date(value(Part::Year), value(Part::Month), value(Part::Day));
    // 30 February ends here, and so does "10:30" where the form has fixed zeros for the minutes.
    if (!date.isValid() || value(Part::Zeros) != 0) return {};
    const bool isTimeTold = !isOfDate(order[count - 1]);
    const QTime time =
        isTimeTold ? QTime(hourOf(value(Part::Hour), plain), value(Part::Minute), value(Part::Second)) : timeOn(date);
    return time.isValid() ? std::optional(QDateTime(date, time, Qt::UTC)) : std::nullopt;
}
