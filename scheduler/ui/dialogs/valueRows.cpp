/*
 * Builds input widgets for one value of the model and turns their contents back into a value.
 * addVariableRow decides how a time reads as a date and hands on to addValueRow, which has
 * makeValueRow choose a row by the value's type and then labels it. Number rows hold one or two
 * bounds, typed or dated, which remember what they were given, and a row reads as nothing until
 * one of them is touched. Typed numbers pass through parseNumber. Input that will not do ends in a
 * refusal that does not return, so the code behind it can use the number unchecked.
 */
#include "scheduler/ui/dialogs/valueRows.h"

#include "desktop/Dialog.h"
#include "scheduler/ui/common/text.h"
#include "scheduler/ui/dialogs/DateField.h"
#include "scheduler/ui/session/ProjectTime.h"

#include <QApplication>
#include <QCheckBox>
#include <QFormLayout>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <utility>

namespace {

// parseNumber holds the whole trimmed text against these limits, so a sign and the word behind
// count too: "12 days" takes 7 of the 19.
constexpr int longestWhole = 19, longestReal = 39; // characters of a number
constexpr int numberWidth = 14;                    // characters in sight

QString shown(const TIValue& value, TIValueBound bound, const ProjectTime& projectTime) {
    return toQString(value.asString(bound, projectTime.getFormat()));
}

// A slot may be called "R&D".
QString plainLabel(QString text) { return text.replace(QLatin1Char('&'), QLatin1String("&&")); }

[[noreturn]] void refuseWith(QWidget* field, const QString& hint) {
    desktop::Dialog::Refuse(field, desktop::GetText(txIncorrectValue) + QLatin1Char('\n') + hint);
}

// Fields side by side
QHBoxLayout* beginFields(QWidget& row, QWidget& first) {
    auto* layout = new QHBoxLayout(&row);
    layout->setContentsMargins({});
    layout->addWidget(&first, qobject_cast<QCheckBox*>(&first) ? 0 : 1);
    return layout;
}

enum class Side { Only, Lower, Upper };

// One bound of an interval, or a single number. Until it is touched it answers exactly the number that it was given.
class Bound {
public:
    virtual ~Bound() = default;
    virtual QWidget* widget() = 0;
    virtual QWidget* field() { return widget(); } // in it, for the focus
    virtual QWidget* buddy() { return field(); }  // of its label
    virtual bool isTouched() const = 0;
    virtual std::optional<double> read() = 0; // nothing: blank
};

struct NumberKind {
    bool whole;
    // The model's number for infinity: what exceeds it is refused, and an open bound is read as
    // plus or minus this.
    double infinity;
    QString unit; // "hours", of a duration
};

// Whether a word may stand behind a number of these units: "h" and "hour(s)", but not "days".
bool isNameOf(const QString& unit, const QString& word) {
    // "hours" gives "hou", which starts with "h" and is the start of "hour(s)", while "days" fits
    // neither way. No word at all passes as well, since a text starts with the empty one.
    const QString stem = unit.chopped(2); // of "monthes", too
    return stem.startsWith(word, Qt::CaseInsensitive) || word.startsWith(stem, Qt::CaseInsensitive);
}

class TypedBound : public QLineEdit, public Bound {
public:
    TypedBound(const QString& text, double value, NumberKind kind, Side side)
        : QLineEdit(text), shown_(text), value_(value), kind_(kind), side_(side) {
        setMinimumWidth(numberWidth * fontMetrics().horizontalAdvance(QLatin1Char('0')));
    }
    QWidget* widget() override { return this; }
    bool isTouched() const override { return text() != shown_; }
    std::optional<double> read() override {
        // A number shown as 0.33 may be 0.3333 inside, and untouched it goes back in full. A field
        // that was blank from the start stays blank, so that readInterval can fill it from the
        // other bound.
        if (!isTouched()) return shown_.isEmpty() ? std::nullopt : std::optional(value_);
        // Infinity can be typed only for a bound of an interval, not for a single number.
        const TypedNumber typed = parseNumber(text(), kind_.whole, kind_.infinity, side_ != Side::Only);
        // Without a unit the word behind the number is ignored; with one it must fit, so that "3
        // days" is not taken for 3 hours.
        if (!typed.valid || (!kind_.unit.isEmpty() && !isNameOf(kind_.unit, typed.word))) {
            const QString example = (kind_.whole ? QStringLiteral("12 ") : QStringLiteral("1.5 ")) + kind_.unit;
            refuseWith(this, QStringLiteral("Write it like this: ") + example.trimmed());
        }
        return typed.present ? std::optional(typed.value) : std::nullopt;
    }
    // An open upper bound, until somebody types into it: it gives way to what is typed for the lower one, even if that
    // is the number that stood there.
    void follow(const TypedBound& lower) {
        // textEdited comes from typing, not from setText, and setText leaves this field
        // unmodified, so it goes on following until somebody types here. With 0 to infinity shown,
        // 8 typed into the lower field blanks this one, and the blank is read as 8 to 8. Once the
        // lower field has nothing left to undo, the first text returns.
        connect(&lower, &QLineEdit::textEdited, this, [this, &lower] {
            if (!isModified()) setText(lower.isUndoAvailable() ? QString() : shown_);
        });
    }

private:
    QString shown_;
    double value_;
    NumberKind kind_;
    Side side_;
};

// A time as a date; without its mark it is infinite, and once that is set it begins at the other bound. What is due on
// a day may take that whole day.
class DatedBound : public QWidget, public Bound {
public:
    // The dates are made from the whole numbers time and other; value is the exact bound, which
    // read gives back when nothing was touched.
    DatedBound(int time, int other, double value, NumberKind kind, Side side, const ProjectTime& projectTime,
               TimeRole role)
        : value_(value),
          kind_(kind),
          side_(side),
          projectTime_(projectTime),
          isStart_(role == TimeRole::Start || role == TimeRole::StartOfMilestone),
          isDue_(role == TimeRole::FinishOfJob && (side == Side::Upper || time == other)) {
        // A milestone's start is shown like an end, although read converts it as a start.
        const bool isShownAsStart = role == TimeRole::Start;
        const std::optional<QDateTime> date = projectTime.timeToDate(time, isShownAsStart);
        // Even an infinite bound needs a date to begin editing with: that of the other bound, or
        // the project's origin when neither has one.
        const QDateTime offered =
            date ? *date : offer(projectTime.timeToDate(other, isShownAsStart).value_or(projectTime.getUsage().origin));
        edit_ = isDue_ ? new DateField(offered, projectTime.getDateTimePattern(),
                                       [&projectTime](const QDate& date) { return projectTime.endOfWork(date); })
                       : new DateField(offered, projectTime.getDateTimePattern());
        mark_->setToolTip(QStringLiteral("Has a date"));
        // Set before the signal is connected, so that the first state does not run the handler
        // below.
        mark_->setChecked(date.has_value());
        marked_ = date.has_value();
        if (!date) showDate(false, projectTime.timeText(time, vkTime));
        connect(mark_, &QCheckBox::toggled, this, [this](bool on) {
            showDate(on, QLatin1String(side_ == Side::Lower ? "-INF" : "INF"));
            const bool isOtherSet = other_ && other_->mark_->isChecked();
            // The other field's present text is parsed, not its first value, so the date offered
            // here takes up what was typed there.
            const auto begin = isOtherSet ? other_->edit_->parse(other_->edit_->text()) : std::nullopt;
            if (on && !marked_ && begin) edit_->beginWith(offer(*begin));
            // When the lower mark sets this one through pair, the focus stays where the user is.
            if (on && mark_->hasFocus()) edit_->setFocus();
        });
        mark_->installEventFilter(this);
        setFocusPolicy(Qt::ClickFocus);

        beginFields(*this, *mark_)->addWidget(edit_, 1);
    }
    static void pair(DatedBound& lower, DatedBound& upper) {
        lower.other_ = &upper;
        upper.other_ = &lower;
        if (lower.value_ == upper.value_) upper.edit_->follow(*lower.edit_); // one date, so far
        if (lower.marked_ || upper.marked_) return;
        // Who gives a date where nothing was known means just that one.
        connect(lower.mark_, &QCheckBox::toggled, &upper, [&lower, &upper, isFirst = true](bool on) mutable {
            if (!on || upper.mark_->isChecked()) return;
            // The lower mark's own handler was connected first and has run by now, so its date is
            // ready when this mark's handler takes it over.
            upper.mark_->setChecked(true);
            // Connected once only; setting the mark again later must not add a second follower.
            if (std::exchange(isFirst, false)) upper.edit_->follow(*lower.edit_);
        });
    }
    QWidget* widget() override { return this; }
    QWidget* field() override { return mark_->isChecked() ? static_cast<QWidget*>(edit_) : mark_; }
    // As the buddy, the mark would be clicked a moment later, and take back what was typed meanwhile.
    QWidget* buddy() override { return this; }
    bool isTouched() const override { return mark_->isChecked() != marked_ || (marked_ && edit_->isTouched()); }
    std::optional<double> read() override {
        if (!isTouched()) return value_;
        // A single time without its mark is plus infinity, like an upper bound.
        if (!mark_->isChecked()) return side_ == Side::Lower ? -kind_.infinity : kind_.infinity;
        const QDateTime date = edit_->read();
        if (date < projectTime_.getUsage().origin)
            refuseWith(edit_, QStringLiteral("The project's time begins on ") + projectTime_.timeText(0, vkTime, true));
        const bool countsHours = projectTime_.getChartUnit() == tuHour;
        // In a project of hours 14:00 passes and 14:30 is refused.
        if (countsHours && date.time().minute() != 0 && date.time() != timeOfDay(endOfDay))
            refuseWith(edit_, QStringLiteral("The project counts full hours, and midnight as 23:59."));
        const int time = projectTime_.dateToWorkingTime(date, isStart_);
        return projectTime_.isPlusInf(time) ? kind_.infinity : time;
    }

protected:
    // By the letter of the label, or by a click on the date while it is infinite: both mean to change it.
    void focusInEvent(QFocusEvent*) override {
        if (mark_->isEnabled()) mark_->setChecked(true);
        // Asked after the mark is set, because field() answers the date only then.
        field()->setFocus();
    }
    // Tab leads to the mark first. Who types a date there means the field beside it.
    bool eventFilter(QObject* watched, QEvent* event) override {
        const auto* key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event) : nullptr;
        if (!key || key->text().isEmpty() || !key->text().front().isDigit())
            return QWidget::eventFilter(watched, event);
        mark_->setChecked(true);
        edit_->setFocus();
        // The digit is passed on too, or the first character typed would be lost. Other keys, such
        // as the space that toggles the mark, go their usual way.
        return QCoreApplication::sendEvent(edit_, event);
    }

private:
    QDateTime offer(const QDateTime& other) const {
        return isDue_ ? plainDate(other.date(), projectTime_.endOfWork(other.date())) : other;
    }
    void showDate(bool on, const QString& infinity) {
        edit_->setEnabled(on);
        edit_->showInstead(on ? QString() : infinity);
    }

    double value_;
    NumberKind kind_;
    Side side_;
    const ProjectTime& projectTime_;
    bool isStart_, isDue_;
    QCheckBox* mark_ = new QCheckBox;
    DateField* edit_;
    const DatedBound* other_ = nullptr; // of an interval
    bool marked_;
};

// One number or an interval. Both bounds are dated or both are typed, depending on isTime alone,
// and the casts in the constructor rely on that.
class NumberRow : public ValueRow {
public:
    NumberRow(const QString& label, const TIValue& value, TQXVariableKind kind, const ProjectTime& projectTime,
              TimeRole role)
        : label_(label) {
        const bool isTime = kind == vkTime && projectTime.usesCalendar();
        const TIValue::TType type = value.getType();
        isInterval_ = type == TIValue::ttIInt || type == TIValue::ttIReal;
        // kind_ has to be complete before make is called, because the bounds keep a copy of it.
        kind_.whole = type == TIValue::ttInt || type == TIValue::ttIInt;
        kind_.infinity = kind_.whole ? projectTime.getIntInf() : projectTime.getRealInf();
        if (kind == vkDuration && projectTime.usesCalendar()) kind_.unit = projectTime.getTimeUnitName();

        const TIInt times = value.asIInt();
        // Dates come from the whole numbers in times, while bounds keeps the real ones, so a
        // fraction survives in a bound that nobody touched.
        const TIReal bounds = kind_.whole ? TIReal{double(times.lo), double(times.hi)} : value.asIReal();
        const auto make = [&](Side side) -> Bound* {
            const bool upper = side == Side::Upper;
            const double bound = upper ? bounds.hi : bounds.lo;
            if (isTime)
                return new DatedBound(upper ? times.hi : times.lo, upper ? times.lo : times.hi, bound, kind_, side,
                                      projectTime, role);
            // One number says it all when both bounds are the same.
            const QString text =
                upper && value.isExact() ? QString() : shown(value, upper ? vbUpper : vbLower, projectTime);
            // For 5 to 5 the fields show 5 and a blank; 7 typed over the 5 then gives 7 to 7.
            return new TypedBound(text, bound, kind_, side);
        };
        lower_ = make(isInterval_ ? Side::Lower : Side::Only);
        QHBoxLayout* layout = beginFields(*this, *lower_->widget());
        if (isInterval_) {
            upper_ = make(Side::Upper);
            if (isTime) DatedBound::pair(static_cast<DatedBound&>(*lower_), static_cast<DatedBound&>(*upper_));
            // Who types a date for a finish means when it is due.
            isDue_ = role == TimeRole::FinishOfJob && !value.isExact();
            // Who types 8 where nothing was known means 8. A time may well be the earliest one.
            if (kind != vkTime && bounds.lo <= 0 && bounds.hi >= kind_.infinity)
                static_cast<TypedBound&>(*upper_).follow(static_cast<TypedBound&>(*lower_));
            layout->addWidget(new QLabel(QStringLiteral("\u2013")));
            layout->addWidget(upper_->widget(), 1);
        } else {
            layout->addStretch(1);
        }
    }

    QWidget* getField() const override { return (isDue_ ? upper_ : lower_)->field(); }
    QWidget* getBuddy() const override { return (isDue_ ? upper_ : lower_)->buddy(); }
    std::optional<TIValue> read() const override {
        // Nothing means unchanged. The bounds are not even read then, so an untouched row cannot
        // refuse.
        if (!lower_->isTouched() && !(upper_ && upper_->isTouched())) return std::nullopt;
        const std::optional<double> low = lower_->read();
        if (isInterval_) return readInterval(low, upper_->read());
        // A single number must not be blank, and since refusing does not return, low holds a
        // number below.
        if (!low)
            desktop::Dialog::Refuse(lower_->field(), desktop::GetText(txValueMissing) + label_ + QLatin1Char('"'));
        return kind_.whole ? TIValue(int(*low)) : TIValue(*low);
    }

private:
    // One filled field is a point; a blank one beside an infinity, or two of them, leave everything open.
    TIValue readInterval(std::optional<double> low, std::optional<double> high) const {
        const double infinity = kind_.infinity;
        if (low && high && *low > *high) desktop::Dialog::Refuse(lower_->field(), desktop::GetText(txReversedBounds));
        // 3 and a blank give 3 to 3, a blank and 9 give 9 to 9. With a blank and INF, high is not
        // below infinity, so the lower bound becomes -INF; two blanks give -INF to INF.
        const double lower = low ? *low : high && *high < infinity ? *high : -infinity;
        const double upper = high ? *high : low && *low > -infinity ? *low : infinity;
        return kind_.whole ? TIValue(TIInt{int(lower), int(upper)}) : TIValue(TIReal{lower, upper});
    }

    QString label_;
    bool isInterval_;
    NumberKind kind_;
    // Qt owns the widgets behind both pointers: the layout makes them children of this row, which
    // deletes them.
    Bound* lower_;
    Bound* upper_ = nullptr;
    bool isDue_ = false; // the upper bound is what one edits
};

class TextRow : public ValueRow {
public:
    // Later text is compared with the field's own, not with the argument, since a line edit cuts
    // what exceeds its maximum length. edit_ has to stay declared before shown_, which is read
    // from it.
    explicit TextRow(const QString& text) : edit_(new QLineEdit(text)), shown_(edit_->text()) {
        beginFields(*this, *edit_);
    }
    QWidget* getField() const override { return edit_; }
    std::optional<TIValue> read() const override {
        if (edit_->text() == shown_) return std::nullopt;
        return TIValue(toDstring(edit_->text()), TIValue::ttString);
    }

private:
    QLineEdit* edit_;
    QString shown_;
};

class MarkRow : public ValueRow {
public:
    MarkRow(const QString& label, const TIValue& value) : box_(new QCheckBox(plainLabel(label))) {
        hasThird_ = value.getType() == TIValue::ttIBool;
        box_->setTristate(hasThird_);
        const TIBool state = hasThird_ ? value.asIBool() : value.asBool() ? ibTrue : ibFalse;
        // Only an interval value can get past both tests and leave the box partly checked, which
        // read turns into ibUndefined.
        box_->setCheckState(state == ibFalse ? Qt::Unchecked : state == ibTrue ? Qt::Checked : Qt::PartiallyChecked);
        shown_ = box_->checkState();
        beginFields(*this, *box_);
    }
    QWidget* getField() const override { return box_; }
    std::optional<TIValue> read() const override {
        const Qt::CheckState state = box_->checkState();
        if (state == shown_) return std::nullopt;
        if (!hasThird_) return TIValue(state == Qt::Checked);
        return TIValue(state == Qt::Checked ? ibTrue : state == Qt::Unchecked ? ibFalse : ibUndefined);
    }

private:
    QCheckBox* box_;
    bool hasThird_;
    Qt::CheckState shown_;
};

} // namespace

// Tries a number first and looks for INF only when that gives no finite one. A blank is valid but
// not present, so callers can tell it from 0.
TypedNumber parseNumber(const QString& text, bool whole, double infinity, bool allowInf) {
    const QString word = desktop::WithDecimalPoint(text.trimmed());
    if (word.isEmpty()) return {};
    const TypedNumber wrong{false, true, 0};
    if (word.size() > (whole ? longestWhole : longestReal)) return wrong;

    const QByteArray bytes = word.toUtf8();
    const char* const last = bytes.constData() + bytes.size();
    const char* first = bytes.constData();
    // std::from_chars takes a minus but not a plus.
    if (*first == '+') ++first;
    double value = 0;
    std::from_chars_result read{};
    if (whole) {
        int integer = 0;
        read = std::from_chars(first, last, integer);
        value = integer;
    } else {
        read = std::from_chars(first, last, value);
    }
    // 99999999999 does not fit a 32-bit int and is refused here, before the search for INF.
    if (read.ec == std::errc::result_out_of_range) return wrong;
    // For real numbers from_chars accepts "inf" and "nan" too. Not being finite, they go on to the
    // search below, where the first becomes the model's infinity and the second is refused.
    if (read.ec == std::errc() && std::isfinite(value)) {
        // As a whole number "1.5" stops after the 1, and the 5 left over shows that it went on. In
        // "12 days" no digit is left, and "days" becomes the word.
        const bool goesOn = std::any_of(read.ptr, last, [](char c) { return c >= '0' && c <= '9'; });
        if (goesOn || std::abs(value) > infinity) return wrong;
        return {true, true, value, QString::fromUtf8(read.ptr, last - read.ptr).trimmed()};
    }
    const qsizetype at = word.indexOf(QLatin1String("INF"), 0, Qt::CaseInsensitive);
    if (!allowInf || at < 0) return wrong;
    return {true, true, word.left(at).contains(QLatin1Char('-')) ? -infinity : infinity};
}

ValueRow* makeValueRow(const QString& label, const TIValue& value, TQXVariableKind kind, const ProjectTime& projectTime,
                       TimeRole role) {
    switch (value.getType()) {
    case TIValue::ttBool:
    case TIValue::ttIBool:
        return new MarkRow(label, value);
    case TIValue::ttInt:
    case TIValue::ttIInt:
    case TIValue::ttReal:
    case TIValue::ttIReal:
        return new NumberRow(label, value, kind, projectTime, role);
    default:
        return new TextRow(toQString(value.asString()));
    }
}

ValueRow* addValueRow(QFormLayout& form, QString label, const TIValue& value, TQXVariableKind kind,
                      const ProjectTime& projectTime, TimeRole role) {
    // The row gets the label without the unit, which is added for the form only.
    ValueRow* row = makeValueRow(label, value, kind, projectTime, role);
    if (kind == vkDuration && projectTime.usesCalendar())
        label += QStringLiteral(" (%1)").arg(projectTime.getTimeUnitName());
    const bool isMark = value.getType() == TIValue::ttBool || value.getType() == TIValue::ttIBool;
    // A check box bears its caption itself. For an empty text the form makes no label, and the
    // cast below yields null.
    form.addRow(isMark ? QString() : plainLabel(label), row);
    // The form has made the row itself the label's buddy; this puts the row's own choice in its
    // place.
    if (auto* shown = qobject_cast<QLabel*>(form.labelForField(row))) shown->setBuddy(row->getBuddy());
    return row;
}

ValueRow* addVariableRow(QFormLayout& form, const IQXVariable& variable, const IQXSolution* solution,
                         const ProjectTime& projectTime) {
    // The order matters: a finish is recognised first, and a job's start counts as a milestone's
    // only when it does not read as a start.
    const TimeRole role = ProjectTime::isTimeOfJob(variable, finishSlot)  ? TimeRole::FinishOfJob
                          : projectTime.readsAsStart(variable, solution)  ? TimeRole::Start
                          : ProjectTime::isTimeOfJob(variable, startSlot) ? TimeRole::StartOfMilestone
                                                                          : TimeRole::End;
    return addValueRow(form, nameOf(&variable), valueIn(solution, variable), variable.getKind(), projectTime, role);
}
