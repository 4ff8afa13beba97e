#include "scheduler/ui/views/QXUIInPlaceEdit.h"

#include <QKeyEvent>
#include <QScopeGuard>
#include <QScopedValueRollback>

QXUIInPlaceEdit::QXUIInPlaceEdit(const QString& text, const QRect& cell, Owner owner, QWidget* parent)
    : QLineEdit(text, parent), owner_(std::move(owner)) {
    setGeometry(cell);
    setTextMargins(0, 0, 0, 0);
    selectAll();
    show();
    setFocus();
    desktop::Application::Get().SetOpenEditor(this);
}

QXUIInPlaceEdit::~QXUIInPlaceEdit() {
    if (desktop::Application::Get().GetOpenEditor() == this) desktop::Application::Get().SetOpenEditor(nullptr);
}

bool QXUIInPlaceEdit::end(End how) {
    if (ending_) return false;
    // The box of a refusal takes the focus away, which is no second attempt.
    QScopedValueRollback ending(ending_, true);
    if (how != End::Cancel && isModified()) {
        // After a refusal or a failure, what is typed next replaces it.
        auto back = qScopeGuard([this] {
            setFocus();
            selectAll();
        });
        refused_ = text();
        if (!owner_.store(text())) return false;
        back.dismiss();
    }
    ending.commit();
    if (desktop::Application::Get().GetOpenEditor() == this) desktop::Application::Get().SetOpenEditor(nullptr);
    if (hasFocus()) parentWidget()->setFocus();
    hide();
    deleteLater();
    owner_.ended(how);
    return true;
}

// Keys with Alt are commands, which end the editing themselves.
bool QXUIInPlaceEdit::event(QEvent* event) {
    const bool isKey = event->type() == QEvent::KeyPress;
    if (!isKey && event->type() != QEvent::ShortcutOverride) return QLineEdit::event(event);
    const auto& pressed = static_cast<const QKeyEvent&>(*event);
    if (pressed.modifiers() & Qt::AltModifier) return QLineEdit::event(event);
    std::optional<End> how;
    switch (pressed.key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
        how = End::Done;
        break;
    case Qt::Key_Escape:
        how = End::Cancel;
        break;
    case Qt::Key_Tab:
        how = End::Next;
        break;
    case Qt::Key_Backtab:
        how = End::Previous;
        break;
    default:
        return QLineEdit::event(event);
    }
    event->accept();
    if (isKey) end(*how);
    return true;
}

// The window takes the focus for itself when the box of a refusal closes.
void QXUIInPlaceEdit::focusInEvent(QFocusEvent* event) {
    QLineEdit::focusInEvent(event);
    if (text() == refused_) selectAll();
}

// Menus and other programs take the focus only for a while; the text stays marked, for Copy and Cut.
void QXUIInPlaceEdit::focusOutEvent(QFocusEvent* event) {
    const Qt::FocusReason reason = event->reason();
    if (reason == Qt::MenuBarFocusReason) {
        QFocusEvent popup(QEvent::FocusOut, Qt::PopupFocusReason);
        return QLineEdit::focusOutEvent(&popup);
    }
    QLineEdit::focusOutEvent(event);
    const bool returns = reason == Qt::PopupFocusReason || reason == Qt::ActiveWindowFocusReason;
    if (!returns && text() != refused_) end(End::Done); // nobody is told the same twice
}
