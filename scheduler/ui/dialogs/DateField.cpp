#include "scheduler/ui/dialogs/DateField.h"

#include "desktop/Dialog.h"
#include "desktop/icons.h"

#include <QCalendarWidget>
#include <QKeyEvent>
#include <QLineEdit>
#include <QLocale>
#include <QMenu>
#include <QRegularExpression>
#include <QStyleOptionSpinBox>
#include <QWidgetAction>

#include <algorithm>

namespace {

constexpr char calendarDrawing[] =
    R"(<rect x="3" y="4" width="12" height="11" rx="1"/><path d="M3 7.5h12M6.5 2.500v3M11.5 2.500v3"/>)";

// In any form and any case, from three letters on unless the name is shorter; 0 for none.
int monthOf(const QString& word) {
    const QLocale locale;
    for (int month = 1; month <= 12; ++month)
        for (const QString& name : {locale.monthName(month), locale.standaloneMonthName(month),
                                    locale.monthName(month, QLocale::ShortFormat)})
            if (name.startsWith(word, Qt::CaseInsensitive) && (word.size() >= 3 || word.size() == name.size()))
                return month;
    return 0;
}

// Some languages write numbers with digits of their own; tables and other programs use these.
QString withPlainDigits(QString text) {
    for (QChar& letter : text)
        if (letter.isDigit()) letter = QChar('0' + letter.digitValue());
    return text;
}

} // namespace

DateField::DateField(const QDateTime& given, const QString& pattern) : pattern_(pattern), given_(given) {
    readPattern();
    if (!readsItsOwnTexts()) {
        const QStringList numbers = {QStringLiteral("dd"), QStringLiteral("MM"), QStringLiteral("yyyy")};
        QStringList shown;
        for (const Part part : parts_)
            if (part >= Part::Day && part <= Part::Year) shown << numbers[int(part) - int(Part::Day)];
        pattern_ = shown.join('/');
        readPattern();
    }
    shown_ = textOf(given);
    lineEdit()->setText(shown_);
    lineEdit()->installEventFilter(this);
    connect(lineEdit(), &QLineEdit::textEdited, this, [this] { followTyping(); });
    const auto noteCaret = [this] {
        caret_ = lineEdit()->hasSelectedText() ? lineEdit()->selectionStart() : lineEdit()->cursorPosition();
    };
    connect(lineEdit(), &QLineEdit::cursorPositionChanged, this, noteCaret);
    connect(lineEdit(), &QLineEdit::selectionChanged, this, noteCaret);
    if (!shows(Part::Day) || !shows(Part::Year)) return;
    QAction* calendar = lineEdit()->addAction(desktop::StrokeIcon(calendarDrawing), QLineEdit::TrailingPosition);
    calendar->setToolTip(QStringLiteral("Calendar (F4)"));
    connect(calendar, &QAction::triggered, this, [this] { openCalendar(); });
}

void DateField::readPattern() {
    parts_.clear();
    bool inWord = false; // letters that touch are one piece
    const auto add = [&](Part part, bool isWord) {
        if (!isWord || !inWord)
            parts_.push_back(part);
        else if (part != Part::Word)
            parts_.back() = part;
        inWord = isWord;
    };
    for (int i = 0; i < pattern_.size();) {
        const QChar letter = pattern_[i];
        int end = i + 1;
        while (end < pattern_.size() && pattern_[end] == letter) ++end;
        const int count = end - i;
        if (letter == '\'') {
            end = int(pattern_.indexOf('\'', i + 1)) + 1;
            const QString text = pattern_.mid(i + 1, end - i - 2);
            if (text.contains('0'))
                add(Part::Zeros, false);
            else
                for (std::size_t words = piecesOf(text).size(); words > 0; --words) add(Part::Word, true);
        } else if (letter == 'd') {
            add(count > 2 ? Part::Weekday : Part::Day, count > 2);
        } else if (letter == 'M' || letter == 'y') {
            add(letter == 'M' ? Part::Month : Part::Year, letter == 'M' && count > 2);
        } else if (letter == 'H' || letter == 'm' || letter == 's') {
            add(letter == 'H' ? Part::Hour : letter == 'm' ? Part::Minute : Part::Second, false);
        } else if (letter.isLetter()) {
            add(Part::Word, true);
        } else {
            inWord = false;
        }
        i = end;
    }
}

bool DateField::hasNames() const { return shows(Part::Weekday) || pattern_.contains(QLatin1String("MMM")); }

bool DateField::readsItsOwnTexts() const {
    if (!hasNames()) return true;
    for (int month = 1; month <= 12; ++month) {
        const QDateTime moment(QDate(given_.date().year(), month, 10 + month), given_.time(), Qt::UTC);
        const QString text = textOf(moment);
        if (piecesOf(text).size() != parts_.size() || parse(text) != moment) return false;
    }
    return true;
}

bool DateField::shows(Part part) const { return std::find(parts_.begin(), parts_.end(), part) != parts_.end(); }
QString DateField::textOf(const QDateTime& moment) const {
    const QLocale locale = hasNames() ? QLocale() : QLocale::c();
    return withPlainDigits(locale.toString(moment, pattern_));
}

// Reading ------------------------------------------------------------------------------------------------------------

std::vector<DateField::Piece> DateField::piecesOf(const QString& text) {
    static const QRegularExpression form(QStringLiteral("\\d+|[\\p{L}\\p{M}]+(?:[-'\u2019][\\p{L}\\p{M}]+)*"));
    std::vector<Piece> pieces;
    for (auto found = form.globalMatch(text); found.hasNext();) {
        const QRegularExpressionMatch piece = found.next();
        pieces.push_back({int(piece.capturedStart()), int(piece.capturedEnd())});
    }
    return pieces;
}

// The numbers in the pattern's order, or with the year first when only that has four digits. A month may be named;
// other words, as a weekday, say nothing. Times may be left out, and be written as "5:30 pm".
std::optional<QDateTime> DateField::parse(const QString& typed) const {
    static const QRegularExpression halfOfDay(QStringLiteral("\\d\\s*([ap])\\.?m\\b"),
                                              QRegularExpression::CaseInsensitiveOption);
    const QString text = withPlainDigits(typed);
    QStringList numbers;
    int month = 0;
    for (const Piece& piece : piecesOf(text)) {
        const QString word = text.mid(piece.start, piece.end - piece.start);
        if (word[0].isDigit())
            numbers << word;
        else if (const int named = monthOf(word))
            month = named;
    }
    std::vector<Part> order = parts_;
    std::erase_if(order, [&](Part part) { return part <= Part::Weekday || (part == Part::Month && month); });
    if (numbers.isEmpty() || numbers.size() > int(order.size())) return {};
    if (numbers[0].size() == 4 && shows(Part::Year) && order.front() != Part::Year) {
        const auto isDate = [](Part part) { return part <= Part::Year; };
        const auto times = std::stable_partition(order.begin(), order.end(), isDate);
        std::sort(order.begin(), times, std::greater<>()); // year, month, day
    }

    int year = given_.date().year(), day = given_.date().day();
    if (!month) month = given_.date().month();
    const bool hasTime = shows(Part::Hour);
    int hour = hasTime ? 0 : given_.time().hour(), minute = hasTime ? 0 : given_.time().minute(),
        second = hasTime ? 0 : given_.time().second();
    for (int i = 0; i < int(order.size()); ++i) {
        if (i >= numbers.size()) {
            if (order[std::size_t(i)] <= Part::Year) return {};
            break;
        }
        const int number = numbers[i].toInt();
        switch (order[std::size_t(i)]) {
        case Part::Year:
            if (numbers[i].size() != 2 && numbers[i].size() != 4) return {};
            year = numbers[i].size() == 2 ? 2000 + number : number;
            break;
        case Part::Month:
            month = number;
            break;
        case Part::Day:
            day = number;
            break;
        case Part::Hour:
            hour = number;
            if (const QString half = halfOfDay.match(text).captured(1).toLower(); !half.isEmpty() && hour <= 12)
                hour = hour % 12 + (half == QLatin1String("p") ? 12 : 0);
            break;
        case Part::Minute:
            minute = number;
            break;
        case Part::Second:
            second = number;
            break;
        default:
            if (number != 0) return {};
        }
    }
    if (!QDate::isValid(year, month, day) || !QTime::isValid(hour, minute, second)) return {};
    return QDateTime(QDate(year, month, day), QTime(hour, minute, second), Qt::UTC);
}

QDateTime DateField::read() {
    if (!isTouched()) return given_;
    if (const std::optional<QDateTime> moment = parse(text())) return *moment;
    desktop::Dialog::Refuse(this, QStringLiteral("\"%1\" can't be read. Write it like this: %2").arg(text(), shown_));
}

void DateField::showInstead(const QString& text) {
    if (hidden_.isEmpty()) hidden_ = this->text();
    lineEdit()->setText(text.isEmpty() ? hidden_ : text);
    if (text.isEmpty()) hidden_.clear();
}

// Marking ------------------------------------------------------------------------------------------------------------

// A weekday follows from the date, and the words between its parts never change.
bool DateField::isFixed(int piece) const {
    return piece >= 0 && piece < int(parts_.size()) && isComplete() && parts_[std::size_t(piece)] <= Part::Weekday;
}

int DateField::getPiece() const {
    const std::vector<Piece> pieces = piecesOf(text());
    const int last = int(pieces.size()) - 1;
    int piece = 0;
    while (piece < last && caret_ > pieces[std::size_t(piece)].end) ++piece;
    const bool beginsNext = piece < last && caret_ == pieces[std::size_t(piece) + 1].start;
    return piece + (beginsNext && isFixed(piece));
}

bool DateField::mark(int piece, int direction) {
    const int wanted = piece;
    while (isFixed(piece)) piece += direction;
    const std::vector<Piece> pieces = piecesOf(text());
    const auto exists = [&] { return piece >= 0 && piece < int(pieces.size()); };
    if (!exists())
        for (piece = wanted; isFixed(piece);) piece -= direction;
    if (!exists()) return false;
    const auto [start, end] = pieces[std::size_t(piece)];
    lineEdit()->setSelection(start, end - start);
    return true;
}

void DateField::focusInEvent(QFocusEvent* event) {
    QAbstractSpinBox::focusInEvent(event);
    const Qt::FocusReason reason = event->reason();
    if (reason == Qt::TabFocusReason || reason == Qt::BacktabFocusReason || reason == Qt::ShortcutFocusReason ||
        reason == Qt::OtherFocusReason)
        mark(0);
}

// Shows how the text was understood.
void DateField::focusOutEvent(QFocusEvent* event) {
    QAbstractSpinBox::focusOutEvent(event);
    if (event->reason() == Qt::PopupFocusReason || event->reason() == Qt::ActiveWindowFocusReason) return;
    const std::optional<QDateTime> moment = isTouched() ? parse(text()) : std::nullopt;
    if (moment) lineEdit()->setText(textOf(*moment));
}

bool DateField::eventFilter(QObject* watched, QEvent* event) {
    const bool isClick = watched == lineEdit() && event->type() == QEvent::MouseButtonRelease;
    if (isClick && !lineEdit()->hasSelectedText()) mark(getPiece());
    return QAbstractSpinBox::eventFilter(watched, event);
}

// Typing -------------------------------------------------------------------------------------------------------------

void DateField::keyPressEvent(QKeyEvent* event) {
    const bool isPlain = !(event->modifiers() & ~Qt::KeypadModifier);
    const bool isText = !(event->modifiers() & ~(Qt::KeypadModifier | Qt::ShiftModifier));
    const int last = int(piecesOf(text()).size()) - 1;
    const QString typed = event->text();
    switch (isPlain ? event->key() : 0) {
    case Qt::Key_Left:
        if (mark(getPiece() - 1, -1)) return;
        break;
    case Qt::Key_Right:
        if (mark(getPiece() + 1)) return;
        break;
    case Qt::Key_Home:
        if (mark(0)) return;
        break;
    case Qt::Key_End:
        if (mark(last, -1)) return;
        break;
    case Qt::Key_F4:
        if (!lineEdit()->actions().isEmpty() && !isReadOnly()) openCalendar();
        return;
    default:
        // A separator leads on; after a full number it has done so already.
        if (!isText || typed.size() != 1 || !typed[0].isPrint() || typed[0].isLetterOrNumber() || !isComplete()) break;
        if (!lineEdit()->hasSelectedText()) mark(getPiece() + 1);
        return;
    }
    QAbstractSpinBox::keyPressEvent(event);
}

void DateField::followTyping() {
    const int start = caret_, end = lineEdit()->cursorPosition();
    constexpr int longestPart = 4;
    if (end - start > longestPart) {
        const std::optional<QDateTime> pasted = parse(text().mid(start, end - start));
        if (!pasted) return;
        lineEdit()->setText(textOf(*pasted));
        mark(0);
        return;
    }
    const std::vector<Piece> pieces = piecesOf(text());
    if (pieces.size() != parts_.size()) return; // everything is typed anew
    for (std::size_t i = 0; i < pieces.size(); ++i) {
        const int digits = parts_[i] == Part::Year ? 4 : 2;
        const bool isFull = text()[pieces[i].start].isDigit() && pieces[i].end - pieces[i].start == digits;
        if (pieces[i].end == end && isFull) mark(int(i) + 1);
    }
}

void DateField::stepBy(int steps) {
    const int piece = std::clamp(getPiece(), 0, int(parts_.size()) - 1);
    QDateTime moment = parse(text()).value_or(given_);
    switch (parts_[std::size_t(piece)]) {
    case Part::Weekday:
    case Part::Day:
        moment = moment.addDays(steps);
        break;
    case Part::Month:
        moment = moment.addMonths(steps);
        break;
    case Part::Year:
        moment = moment.addYears(steps);
        break;
    case Part::Hour:
        moment = moment.addSecs(3600 * steps);
        break;
    case Part::Minute:
        moment = moment.addSecs(60 * steps);
        break;
    case Part::Second:
        moment = moment.addSecs(steps);
        break;
    case Part::Word:
    case Part::Zeros:
        return;
    }
    lineEdit()->setText(textOf(moment));
    mark(piece);
}

void DateField::openCalendar() {
    QMenu menu;
    auto* calendar = new QCalendarWidget;
    calendar->setSelectedDate(parse(text()).value_or(given_).date());
    auto* holder = new QWidgetAction(&menu);
    holder->setDefaultWidget(calendar);
    menu.addAction(holder);
    const auto take = [&](const QDate& date) {
        QDateTime moment = parse(text()).value_or(given_);
        moment.setDate(date);
        lineEdit()->setText(textOf(moment));
        menu.close();
    };
    connect(calendar, &QCalendarWidget::clicked, &menu, take);
    connect(calendar, &QCalendarWidget::activated, &menu, take);
    calendar->setFocus();
    menu.exec(mapToGlobal(rect().bottomLeft()));
    mark(0);
}

QSize DateField::sizeHint() const {
    ensurePolished();
    QStyleOptionSpinBox option;
    initStyleOption(&option);
    // As wide as the longest names of months and days, and room for the calendar's button.
    const QDateTime longest(QDate(2028, 9, 27), QTime(23, 59, 59), Qt::UTC); // a Wednesday in September
    const int width = fontMetrics().horizontalAdvance(textOf(longest) + QStringLiteral("  "));
    const int button = lineEdit()->actions().isEmpty() ? 0 : lineEdit()->sizeHint().height();
    return style()->sizeFromContents(QStyle::CT_SpinBox, &option, {width + button, lineEdit()->sizeHint().height()},
                                     this);
}
