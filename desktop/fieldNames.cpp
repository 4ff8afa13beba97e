/*
 * Names the fields of a dialog from the texts around them. NameFields goes through the child
 * widgets, and NeedsName picks the fields. The text comes from a button itself, else from
 * TextBeside, else from TextAround. Labels are compared by where they are at the time of the call,
 * so the layout must have placed the widgets before.
 */
#include "desktop/fieldNames.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QAbstractSpinBox>
#include <QComboBox>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QRegularExpression>

#include <limits>
#include <set>

namespace desktop {

// Parts of a field, as the line in a spin box, have names from Qt.
static bool NeedsName(const QWidget& widget) {
    const bool isField = qobject_cast<const QLineEdit*>(&widget) || qobject_cast<const QAbstractSpinBox*>(&widget) ||
                         qobject_cast<const QComboBox*>(&widget) || qobject_cast<const QAbstractButton*>(&widget) ||
                         qobject_cast<const QPlainTextEdit*>(&widget) ||
                         qobject_cast<const QAbstractItemView*>(&widget);
    // A line edit directly inside a combo box is a part of it, not a field of its own.
    return isField && widget.objectName().isEmpty() && !qobject_cast<const QComboBox*>(widget.parentWidget());
}

// Without the mark of the key and the colon; empty for a mere dash between two fields.
static QString Plain(QString text) {
    static const QRegularExpression letter(QStringLiteral("\\w"));
    // "&Start:" becomes "Start", and "..." becomes empty.
    text.remove('&');
    while (text.endsWith(':') || text.endsWith('.')) text.chop(1);
    return text.contains(letter) ? text.simplified() : QString();
}

// The label that belongs to the field, else the nearest one before it in its row, else the nearest one above.
static QString TextBeside(const QWidget& field, const QWidget& dialog) {
    const auto place = [&](const QWidget& widget) { return QRect(widget.mapTo(&dialog, QPoint()), widget.size()); };
    const QRect own = place(field);
    // Added for labels above, so that one in the row wins however far off it is: a label 300 to
    // the left counts 300, one 5 above counts 100005.
    constexpr int fartherThanAnyRow = 100'000;
    int nearest = std::numeric_limits<int>::max();
    QString text;
    for (const auto* label : dialog.findChildren<const QLabel*>()) {
        const QString candidate = Plain(label->text());
        if (candidate.isEmpty()) continue;
        // A buddy settles it at once, whatever the distances.
        if (label->buddy() == &field) return candidate;
        const QRect other = place(*label);
        // Stays at nearest when the label is neither in the row nor above, and the comparison
        // below then skips it.
        int distance = nearest;
        // In the row means that the label ends left of the field and spans the middle of its
        // height.
        if (other.right() <= own.left() && other.top() <= own.center().y() && own.center().y() <= other.bottom())
            distance = own.left() - other.right();
        else if (other.bottom() <= own.top() && other.left() <= own.right() && own.left() <= other.right())
            distance = fartherThanAnyRow + own.top() - other.bottom();
        if (distance >= nearest) continue;
        nearest = distance;
        text = candidate;
    }
    return text;
}

// The innermost group box with a title counts, else the title of the window.
static QString TextAround(const QWidget& field) {
    for (const QWidget* widget = field.parentWidget(); widget; widget = widget->parentWidget()) {
        const auto* group = qobject_cast<const QGroupBox*>(widget);
        if (group && !group->title().isEmpty()) return Plain(group->title());
        if (widget->isWindow()) return Plain(widget->windowTitle());
    }
    return {};
}

void NameFields(QWidget& dialog) {
    std::set<QString> taken;
    // Names in use are collected first, so that a new one can't repeat that of a widget further
    // on.
    for (const auto* widget : dialog.findChildren<const QWidget*>()) taken.insert(widget->objectName());
    for (auto* field : dialog.findChildren<QWidget*>()) {
        if (!NeedsName(*field)) continue;
        const auto* button = qobject_cast<const QAbstractButton*>(field);
        const QString own = button ? Plain(button->text()) : QString();
        QString text = own.isEmpty() ? TextBeside(*field, dialog) : own;
        if (text.isEmpty()) text = TextAround(*field);
        QString name = text;
        // insert tells whether the name was free and takes it in the same step. A third "Start"
        // finds "Start" and "Start 2" taken and becomes "Start 3".
        for (int number = 2; !taken.insert(name).second; ++number) name = QStringLiteral("%1 %2").arg(text).arg(number);
        field->setObjectName(name);
        // A button with a text is read out by that text, so it needs no other name for screen
        // readers.
        if (own.isEmpty() && field->accessibleName().isEmpty()) field->setAccessibleName(name);
    }
}

} // namespace desktop
