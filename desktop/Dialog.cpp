/*
 * Runs modal dialogs whose fields are checked on OK, and number fields that return an untouched
 * value unrounded. Dialog::accept calls OnOK, and Refuse breaks out of it with an exception that
 * accept catches to keep the dialog open. NumberField::Read uses this to refuse text that is no
 * number, so it belongs inside OnOK.
 */
#include "desktop/Dialog.h"

#include "desktop/Application.h"
#include "desktop/Boxes.h"
#include "desktop/MainFrame.h"

#include <QAbstractSpinBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QLocale>
#include <QRegularExpression>
#include <QShowEvent>

#include <charconv>
#include <cmath>
#include <numbers>

namespace desktop {

QWidget* GetDialogParent() {
    QWidget* active = QApplication::activeWindow();
    if (!active || active->windowType() != Qt::Popup) return active;
    QWidget* dialog = QApplication::activeModalWidget();
    return dialog ? dialog : Application::Get().GetMainFrame();
}

Dialog::Dialog(const QString& title, QWidget* parent) : QDialog(parent) { setWindowTitle(title); }

void Dialog::Refuse(QWidget* field, const QString& text) { throw Refusal{field, text}; }

// Typing then replaces what was refused.
static void SelectText(QWidget* field) {
    if (auto* edit = qobject_cast<QLineEdit*>(field)) edit->selectAll();
    if (auto* number = qobject_cast<QAbstractSpinBox*>(field)) number->selectAll();
}

// What is typed at once replaces the first value, as it does in a field that the tab key reaches.
void Dialog::showEvent(QShowEvent* event) {
    QDialog::showEvent(event);
    // A spontaneous event comes from the window system, as when a minimised window returns; the
    // user's selection then stays.
    if (event->spontaneous()) return;
    if (!focusWidget()) focusNextChild();
    auto* edit = qobject_cast<QLineEdit*>(focusWidget());
    if (edit && !edit->hasSelectedText()) edit->selectAll();
}

void Dialog::accept() {
    try {
        OnOK();
    } catch (const Refusal& refusal) {
        if (!refusal.text.isEmpty()) ShowBox(refusal.text);
        // The message comes first and the field may be gone by the time it closes, hence the
        // second look at the guarded pointer.
        if (refusal.field) {
            refusal.field->setFocus();
            SelectText(focusWidget()); // a field inside, if the refused one has several
        }
        return;
    }
    QDialog::accept();
}

QString NumberText(double value) {
    // 0.1 + 0.2 shows as 0.3 instead of 0.30000000000000004.
    constexpr int digits = 12; // the last ones are only what calculations leave
    char text[32];
    const auto end = std::to_chars(text, text + sizeof text, value, std::chars_format::general, digits).ptr;
    return QString::fromLatin1(text, static_cast<int>(end - text));
}

QString WithDecimalPoint(QString text) { return text.replace(QLocale().decimalPoint(), QStringLiteral(".")); }

static std::optional<double> ReadNumber(const QString& text) {
    const QByteArray bytes = text.trimmed().toUtf8();
    const char* first = bytes.constData();
    const char* const last = first + bytes.size();
    // std::from_chars takes no leading plus.
    if (first != last && *first == '+') ++first;
    double value = 0;
    const auto [end, error] = std::from_chars(first, last, value);
    // The whole text must be used up, so "2.5x" is refused. std::from_chars also reads "inf" and
    // "nan", which no field should return.
    if (error != std::errc() || end != last || !std::isfinite(value)) return std::nullopt;
    return value;
}

NumberField::NumberField(double value, QWidget* parent) : QLineEdit(parent) { SetValue(value); }

void NumberField::SetValue(double value) {
    value_ = value;
    setText(NumberText(value)); // also resets the "modified" mark
}

static std::optional<double> ReadAngle(QString text) {
    static const QRegularExpression sign(QStringLiteral("(deg|°)\\s*$"), QRegularExpression::CaseInsensitiveOption);
    const bool isInDegrees = text.contains(sign);
    // The unit has to be looked for before this removes it. "30 deg" leaves 30, which becomes
    // about 0.5236 radians.
    const std::optional<double> number = ReadNumber(text.remove(sign));
    return number && isInDegrees ? *number * std::numbers::pi / 180 : number;
}

std::optional<double> NumberField::GetValue() const {
    // The text has just 12 digits: a third shows as 0.333333333333, and reading that back would
    // change a value nobody touched.
    if (!isModified()) return value_;
    const QString typed = WithDecimalPoint(text());
    return isAngle_ ? ReadAngle(typed) : ReadNumber(typed);
}

double NumberField::Read() {
    if (const std::optional<double> value = GetValue()) return *value;
    Dialog::Refuse(this, QStringLiteral("Enter a number, such as 2.5."));
}

void NumberField::SetIsAngle(bool isAngle) {
    isAngle_ = isAngle;
    SetUnit(isAngle ? QStringLiteral("radians or deg") : QString());
}

void NumberField::SetUnit(const QString& unit) {
    constexpr int gap = 6;
    if (!unit_) {
        auto* inside = new QHBoxLayout(this);
        inside->setContentsMargins(0, 0, gap, 0);
        inside->addWidget(unit_ = new QLabel, 0, Qt::AlignRight);
        unit_->setForegroundRole(QPalette::PlaceholderText);
        unit_->setAttribute(Qt::WA_TransparentForMouseEvents);
    }
    unit_->setText(unit);
    // The margin keeps typed text from running beneath the label.
    setTextMargins(0, 0, unit.isEmpty() ? 0 : unit_->sizeHint().width() + gap, 0);
}

} // namespace desktop
