/*
 * Edits a whole number as free text, which is judged only when read() is called. The text the
 * field began with is kept beside the given number; as long as the field still shows it, the given
 * number is the answer, without parsing.
 */
#include "scheduler/ui/dialogs/CountField.h"

#include "desktop/Dialog.h"

#include <QLineEdit>
#include <QStyleOptionSpinBox>

#include <algorithm>

CountField::CountField(int lowest, int highest, int value)
    : lowest_(lowest), highest_(highest), given_(value), shown_(QString::number(value)) {
    lineEdit()->setText(shown_);
}

std::optional<int> CountField::parse() const {
    bool isNumber = false;
    const int number = text().trimmed().toInt(&isNumber);
    return isNumber && number >= lowest_ && number <= highest_ ? std::optional(number) : std::nullopt;
}

int CountField::read() {
    if (text() == shown_) return given_;
    if (const std::optional<int> number = parse()) return *number;
    // Refuse() doesn't come back, so no value follows it.
    desktop::Dialog::Refuse(this, QStringLiteral("Enter a whole number from %1 to %2.").arg(lowest_).arg(highest_));
}

void CountField::stepBy(int steps) {
    // Text that is no number counts as 0: in a range from 5 to 9 a step up gives 1, clamped to 5.
    const qint64 wanted = text().trimmed().toLongLong() + steps;
    lineEdit()->setText(QString::number(std::clamp<qint64>(wanted, lowest_, highest_)));
    selectAll();
}

QAbstractSpinBox::StepEnabled CountField::stepEnabled() const {
    if (isReadOnly()) return StepNone;
    const qint64 now = text().trimmed().toLongLong();
    return (now < highest_ ? StepUpEnabled : StepNone) | (now > lowest_ ? StepDownEnabled : StepNone);
}

QSize CountField::sizeHint() const {
    ensurePolished();
    QStyleOptionSpinBox option;
    initStyleOption(&option);
    // The given number may lie above the range and has to fit, too.
    const QString widest = QString::number(std::max(highest_, given_)) + QLatin1Char(' ');
    const QSize text(fontMetrics().horizontalAdvance(widest), lineEdit()->sizeHint().height());
    return style()->sizeFromContents(QStyle::CT_SpinBox, &option, text, this);
}
