/*
 * Edits a moment as text in a given form, part by part, with the selection showing which part
 * comes next. Keys pass through keyPressEvent(), which keeps the run of typed characters in typed_
 * and the text before it in typedOver_; the resulting edits arrive in followTyping(), which
 * adjusts the text and moves on. caret_ tells which part arrows, clicks and steps refer to.
 * Whenever the date changes, movedTo() decides about the time. Text that can't be read may stay in
 * the field until read() refuses it.
 */
#include "scheduler/ui/dialogs/DateField.h"

#include "desktop/Dialog.h"
#include "desktop/icons.h"

#include <QCalendarWidget>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMenu>
#include <QRegularExpression>
#include <QStyleOptionSpinBox>
#include <QWidgetAction>

#include <algorithm>
#include <utility>

namespace {

constexpr char calendarDrawing[] =
    R"(<rect x="3" y="4" width="12" height="11" rx="1"/><path d="M3 7.5h12M6.5 2.500v3M11.5 2.500v3"/>)";

} // namespace

DateField::DateField(const QDateTime& given, const QString& pattern, DateForm::TimeOfDay timeOn)
    : form_(pattern), given_(given), timeOn_(std::move(timeOn)), shown_(form_.write(given)) {
    // A form without hours can't show the time, so any date gets the time that was given, and
    // movedTo() carries it along unchanged.
    if (!form_.shows(Part::Hour)) timeOn_ = [time = given.time()](const QDate&) { return time; };
    lineEdit()->setText(shown_);
    lineEdit()->installEventFilter(this);
    // textEdited comes from the user's edits only, so the setText() calls in followTyping() don't
    // lead back into it.
    connect(lineEdit(), &QLineEdit::textEdited, this, [this] { followTyping(); });
    // The start of a selection counts, as typing will replace the text from there. During
    // textEdited caret_ still holds that place, while the cursor is already behind the new text;
    // followTyping() needs both.
    const auto noteCaret = [this] {
        caret_ = lineEdit()->hasSelectedText() ? lineEdit()->selectionStart() : lineEdit()->cursorPosition();
    };
    connect(lineEdit(), &QLineEdit::cursorPositionChanged, this, noteCaret);
    connect(lineEdit(), &QLineEdit::selectionChanged, this, noteCaret);
    if (!form_.shows(Part::Day) || !form_.shows(Part::Year)) return;
    QAction* calendar = lineEdit()->addAction(desktop::StrokeIcon(calendarDrawing), QLineEdit::TrailingPosition);
    calendar->setToolTip(QStringLiteral("Calendar (F4)"));
    connect(calendar, &QAction::triggered, this, [this] { openCalendar(); });
}

QDateTime DateField::read() {
    // Untouched, the moment comes back as it was given, including whatever the form doesn't show.
    if (!isTouched()) return given_;
    if (const std::optional<QDateTime> moment = parse(text())) return *moment;
    const QString inFullHours = form_.shows(Part::Zeros) ? QStringLiteral(", in full hours") : QString();
    // One arg() call takes all three, so that a "%2" somebody typed isn't taken for a placeholder.
    desktop::Dialog::Refuse(
        this, QStringLiteral("\"%1\" can't be read. Write it like this%2: %3").arg(text(), inFullHours, shown_));
}

void DateField::showInstead(const QString& text) {
    // Only the first of several calls saves the text, so showing "A" and then "B" still leads back
    // to what the field held before.
    if (hidden_.isEmpty()) hidden_ = this->text();
    lineEdit()->setText(text.isEmpty() ? hidden_ : text);
    if (text.isEmpty()) hidden_.clear();
}

void DateField::follow(const DateField& other) {
    // `followed` is the text last taken over, at first the field's own. Once the two differ, the
    // field was changed by itself and stays as it is, unless it comes to hold that text again.
    connect(other.lineEdit(), &QLineEdit::textChanged, this,
            [this, &other, followed = text()](const QString& now) mutable {
                if (text() == followed && isEnabled() && other.isEnabled()) lineEdit()->setText(followed = now);
            });
}

// Marking ------------------------------------------------------------------------------------------------------------

bool DateField::isFixed(int piece) const {
    const auto& parts = form_.getParts();
    // Pieces match the form's parts by number only in a complete text; otherwise none counts as
    // fixed. The check of the range also ends the loops in mark().
    return piece >= 0 && piece < int(parts.size()) && isComplete() && DateForm::isFixed(parts[std::size_t(piece)]);
}

int DateField::getPiece() const {
    const std::vector<DateForm::Piece> pieces = DateForm::piecesOf(text());
    const int last = int(pieces.size()) - 1;
    int piece = 0;
    while (piece < last && caret_ > pieces[std::size_t(piece)].end) ++piece;
    // With pieces at 0 to 2 and 3 to 5, a caret at 2 still belongs to the first, at 3 to the
    // second. Where two pieces touch, the second gets the caret only if the first is fixed.
    const bool beginsNext = piece < last && caret_ == pieces[std::size_t(piece) + 1].start;
    return piece + (beginsNext && isFixed(piece));
}

bool DateField::mark(int piece, int direction) {
    const int wanted = piece;
    while (isFixed(piece)) piece += direction;
    const std::vector<DateForm::Piece> pieces = DateForm::piecesOf(text());
    const auto exists = [&] { return piece >= 0 && piece < int(pieces.size()); };
    // Nothing left in this direction, so it turns back: Left from piece 1 with a fixed piece 0
    // runs to -1, then from 0 up to 1 again. A `wanted` outside of the text gives false, and the
    // arrow key keeps its usual effect.
    if (!exists())
        for (piece = wanted; isFixed(piece);) piece -= direction;
    if (!exists()) return false;
    const auto [start, end] = pieces[std::size_t(piece)];
    lineEdit()->setSelection(start, end - start);
    return true;
}

void DateField::focusInEvent(QFocusEvent* event) {
    QAbstractSpinBox::focusInEvent(event);
    typed_.clear();
    // A click is left to eventFilter(), and coming back from a popup or another window keeps the
    // selection.
    const Qt::FocusReason reason = event->reason();
    if (reason == Qt::TabFocusReason || reason == Qt::BacktabFocusReason || reason == Qt::ShortcutFocusReason ||
        reason == Qt::OtherFocusReason)
        mark(0);
}

// Shows how the text was understood.
void DateField::focusOutEvent(QFocusEvent* event) {
    QAbstractSpinBox::focusOutEvent(event);
    // The focus is expected back, so a half-typed text isn't touched.
    if (event->reason() == Qt::PopupFocusReason || event->reason() == Qt::ActiveWindowFocusReason) return;
    const std::optional<QDateTime> moment = isTouched() ? parse(text()) : std::nullopt;
    if (moment) lineEdit()->setText(form_.write(*moment));
}

bool DateField::eventFilter(QObject* watched, QEvent* event) {
    const bool isClick = watched == lineEdit() && event->type() == QEvent::MouseButtonRelease;
    if (isClick) typed_.clear();
    // The press has placed the cursor by now; a selection dragged with the mouse is kept.
    if (isClick && !lineEdit()->hasSelectedText()) mark(getPiece());
    return QAbstractSpinBox::eventFilter(watched, event);
}

// Typing -------------------------------------------------------------------------------------------------------------

void DateField::keyPressEvent(QKeyEvent* event) {
    const bool isPlain = !(event->modifiers() & ~Qt::KeypadModifier);
    const bool isText = !(event->modifiers() & ~(Qt::KeypadModifier | Qt::ShiftModifier));
    const int last = int(DateForm::piecesOf(text()).size()) - 1;
    const QString typed = event->text();
    const bool isPrinted = isText && typed.size() == 1 && typed[0].isPrint();
    // Taken before the first character of a run changes the text; later ones would find the date
    // half typed.
    if (typed_.isEmpty() && isComplete()) typedOver_ = text();
    if (event->key() != Qt::Key_Shift) typed_ = isPrinted ? typed_ + typed : QString(); // some separators need it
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
        if (!isPrinted || typed[0].isLetterOrNumber() || !isComplete()) break;
        // After "5" the caret stands behind the day and the separator leads to the month; after
        // "05" the month is marked already and the separator is swallowed.
        if (!lineEdit()->hasSelectedText()) mark(getPiece() + 1);
        return;
    }
    QAbstractSpinBox::keyPressEvent(event);
    takeYearFirst();
}

// Who types 2027-02-05 part by part means that date, whatever comes first here, and no other time. "2027 10:30" is a
// year and a time.
void DateField::takeYearFirst() {
    static const QRegularExpression yearFirst(QStringLiteral("^\\d{4}([^\\d\\s:])\\d\\d\\1\\d\\d$"));
    if (isReadOnly() || text() == typed_ || !yearFirst.match(typed_).hasMatch()) return;
    const std::optional<QDateTime> typed = parse(typed_), before = parse(typedOver_);
    if (!typed) return;
    lineEdit()->setText(form_.write(before ? movedTo(typed->date(), *before) : *typed));
    const auto& parts = form_.getParts();
    mark(int(std::find(parts.begin(), parts.end(), Part::Hour) - parts.begin()));
}

void DateField::followTyping() {
    const int start = caret_, end = lineEdit()->cursorPosition();
    constexpr int longestPart = 4;
    // Keys add one character at a time, so more than four at once were pasted. If they can be read
    // by themselves, they replace the whole text, not only the selection.
    if (end - start > longestPart) {
        const std::optional<QDateTime> pasted = parse(text().mid(start, end - start));
        if (!pasted) return;
        lineEdit()->setText(form_.write(*pasted));
        mark(0);
        return;
    }
    if (!isComplete()) return; // everything is typed anew
    const std::vector<DateForm::Piece> pieces = DateForm::piecesOf(text());
    const auto typed = std::find_if(pieces.begin(), pieces.end(), [end](auto& piece) { return piece.end == end; });
    if (typed == pieces.end()) return;
    const Part part = form_.getParts()[std::size_t(typed - pieces.begin())];
    if (DateForm::isOfDate(part)) moveTimeAlong();
    const int digits = part == Part::Year ? 4 : 2;
    // "5" waits for a second digit or a separator, "05" leads on at once; a name never does,
    // whatever its length.
    const bool isFull = text()[typed->start].isDigit() && typed->end - typed->start == digits;
    if (!isFull) return;
    const std::optional<QDateTime> moment = form_.shows(Part::Weekday) ? parse(text()) : std::nullopt;
    if (moment) lineEdit()->setText(form_.write(*moment)); // its weekday is another one
    // By number, not by position: the new weekday may be longer or shorter.
    mark(int(typed - pieces.begin()) + 1);
}

// Who had the whole of a day means the whole of the other, too, which may be longer.
QDateTime DateField::movedTo(const QDate& date, const QDateTime& before) const {
    // If timeOn_ gives 17:00 for Monday and 14:00 for Friday, Monday 17:00 moves to Friday 14:00,
    // but Monday 10:30 to Friday 10:30.
    const bool isWhole = before.time() == timeOn_(before.date());
    return QDateTime(date, isWhole ? timeOn_(date) : before.time(), before.timeSpec());
}

// While a date is typed part by part.
void DateField::moveTimeAlong() {
    // Starts from typedOver_ at each key, not from the present text: on the way to 12 the day
    // passes 1, whose time would otherwise be carried on.
    const std::optional<QDateTime> before = parse(typedOver_), typed = parse(text());
    if (!before || !typed) return;
    const QString moved = form_.write(movedTo(typed->date(), *before));
    const auto& parts = form_.getParts();
    const auto time = std::size_t(std::find(parts.begin(), parts.end(), Part::Hour) - parts.begin());
    if (time == parts.size()) return;
    const int caret = lineEdit()->cursorPosition();
    // Only the part from the hour on is replaced; rewriting the date would disturb what is being
    // typed. setText() moves the cursor to the end, so it has to be put back.
    lineEdit()->setText(text().left(DateForm::piecesOf(text())[time].start) +
                        moved.mid(DateForm::piecesOf(moved)[time].start));
    lineEdit()->setCursorPosition(caret);
}

void DateField::stepBy(int steps) {
    const int piece = std::clamp(getPiece(), 0, int(form_.getParts().size()) - 1);
    // Unreadable text is given up here: the step starts from the given moment.
    QDateTime moment = parse(text()).value_or(given_);
    switch (form_.getParts()[std::size_t(piece)]) {
    case Part::Weekday:
    case Part::Day:
        moment = movedTo(moment.date().addDays(steps), moment);
        break;
    case Part::Month:
        moment = movedTo(moment.date().addMonths(steps), moment);
        break;
    case Part::Year:
        moment = movedTo(moment.date().addYears(steps), moment);
        break;
    case Part::Hour:
        // Past midnight the date moves along: 23:30 becomes 0:30 of the next day.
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
    lineEdit()->setText(form_.write(moment));
    // setText() dropped the selection; with the part marked again, the next step changes the same
    // one.
    mark(piece);
}

void DateField::openCalendar() {
    QMenu menu;
    auto* calendar = new QCalendarWidget;
    calendar->setSelectedDate(parse(text()).value_or(given_).date());
    auto* holder = new QWidgetAction(&menu);
    // The menu owns the action and the action the calendar, so both go with the menu at the end of
    // this method.
    holder->setDefaultWidget(calendar);
    menu.addAction(holder);
    const auto take = [&](const QDate& date) {
        lineEdit()->setText(form_.write(movedTo(date, parse(text()).value_or(given_))));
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
    const int width = fontMetrics().horizontalAdvance(form_.write(longest) + QStringLiteral("  "));
    // Room for the calendar's button is needed only where the constructor added one.
    const int button = lineEdit()->actions().isEmpty() ? 0 : lineEdit()->sizeHint().height();
    return style()->sizeFromContents(QStyle::CT_SpinBox, &option, {width + button, lineEdit()->sizeHint().height()},
                                     this);
}
