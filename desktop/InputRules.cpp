#include "desktop/InputRules.h"

#include "desktop/Application.h"
#include "desktop/MainFrame.h"
#include "desktop/icons.h"

#include <QAbstractButton>
#include <QAbstractSpinBox>
#include <QComboBox>
#include <QContextMenuEvent>
#include <QDropEvent>
#include <QMenuBar>
#include <QMimeData>
#include <QProxyStyle>
#include <QTimer>
#include <QUrl>

namespace desktop {

namespace {

constexpr int shownEntries = 12;

class ProgramStyle : public QProxyStyle {
public:
    // Some styles lay a list over its field instead, as long as the screen is high.
    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* data) const override {
        return hint == SH_ComboBox_Popup ? 0 : QProxyStyle::styleHint(hint, option, widget, data);
    }
    // Those of the styles are grey, whatever is behind them.
    QIcon standardIcon(StandardPixmap which, const QStyleOption* option, const QWidget* widget) const override {
        switch (which) {
        case SP_TitleBarMinButton:
            return StrokeIcon("<path d='M4.5 13h9'/>");
        case SP_TitleBarNormalButton:
            return StrokeIcon("<path d='M4 7.5h6.5V14H4zM7.5 7.5V4H14v6.5h-3.5'/>");
        case SP_TitleBarCloseButton:
            return StrokeIcon("<path d='M4.5 4.5l9 9M13.5 4.5l-9 9'/>");
        default:
            return QProxyStyle::standardIcon(which, option, widget);
        }
    }
};

bool HasValue(const QWidget& widget) {
    return qobject_cast<const QAbstractSpinBox*>(&widget) || qobject_cast<const QComboBox*>(&widget);
}

} // namespace

InputRules::InputRules(QApplication& application) : QObject(&application) {
    QApplication::setStyle(new ProgramStyle);
    application.installEventFilter(this);
}

bool InputRules::eventFilter(QObject* receiver, QEvent* event) {
    auto* widget = receiver->isWidgetType() ? static_cast<QWidget*>(receiver) : nullptr;
    if (!widget) return false;
    switch (event->type()) {
    case QEvent::Polish:
        Prepare(*widget);
        return false;
    case QEvent::Wheel:
        if (!HasValue(*widget) || widget->hasFocus()) return false;
        event->ignore(); // goes on to what is around it
        return true;
    case QEvent::Shortcut:
        return PressButton(*widget, static_cast<const QShortcutEvent&>(*event));
    case QEvent::KeyPress:
        return IsUnknownShortcut(*widget, static_cast<const QKeyEvent&>(*event)) ||
               OpenMenu(*widget, static_cast<const QKeyEvent&>(*event)) ||
               TypeBlank(*widget, static_cast<const QKeyEvent&>(*event));
    case QEvent::DragEnter:
    case QEvent::DragMove:
    case QEvent::Drop:
        return TakeFiles(*widget, static_cast<QDropEvent&>(*event));
    default:
        return false;
    }
}

// Those that something answers don't come as pressed keys, but in menus they do. Qt would type the letter.
bool InputRules::IsUnknownShortcut(const QWidget& widget, const QKeyEvent& event) {
    if (qobject_cast<const QMenu*>(&widget) || qobject_cast<const QMenuBar*>(&widget)) return false;
    const bool hasAlt = (event.modifiers() & ~Qt::ShiftModifier) == Qt::AltModifier;
    return hasAlt && !event.text().isEmpty() && event.text().front().isPrint();
}

// Qt would do so a tenth of a second later: too late for who goes on with Enter.
bool InputRules::PressButton(QWidget& widget, const QShortcutEvent& event) {
    auto* button = qobject_cast<QAbstractButton*>(&widget);
    if (!button || event.isAmbiguous()) return false;
    if (button->isCheckable()) button->setFocus(Qt::ShortcutFocusReason);
    button->click();
    return true;
}

void InputRules::Prepare(QWidget& widget) {
    if (widget.focusPolicy() == Qt::WheelFocus) widget.setFocusPolicy(Qt::StrongFocus);
    if (auto* list = qobject_cast<QComboBox*>(&widget)) list->setMaxVisibleItems(shownEntries);
}

// Where the caret or the selected entry is, as with the menu key.
bool InputRules::OpenMenu(QWidget& widget, const QKeyEvent& event) {
    if (event.key() != Qt::Key_F10 || event.modifiers() != Qt::ShiftModifier) return false;
    const QPoint place = widget.inputMethodQuery(Qt::ImCursorRectangle).toRect().center();
    QContextMenuEvent request(QContextMenuEvent::Keyboard, place, widget.mapToGlobal(place));
    QCoreApplication::sendEvent(&widget, &request);
    return true;
}

// Qt would open the list instead, also in the middle of a name.
bool InputRules::TypeBlank(QWidget& widget, const QKeyEvent& event) {
    const auto* list = qobject_cast<const QComboBox*>(&widget);
    if (!list || list->isEditable() || event.text().isEmpty() || !event.text().front().isPrint()) return false;
    const bool goesOn = sinceLetter_.isValid() && !sinceLetter_.hasExpired(QApplication::keyboardInputInterval());
    const bool isFirstBlank = event.key() == Qt::Key_Space && !goesOn;
    if (!isFirstBlank) sinceLetter_.start();
    if (event.key() != Qt::Key_Space || isFirstBlank) return false;
    QKeyEvent letter(QEvent::KeyPress, Qt::Key_unknown, Qt::NoModifier, event.text());
    QCoreApplication::sendEvent(&widget, &letter);
    return true;
}

bool InputRules::TakeFiles(QWidget& widget, QDropEvent& event) {
    if (widget.window() != Application::Get().GetMainFrame()) return false;
    QStringList files;
    for (const QUrl& url : event.mimeData()->urls())
        if (url.isLocalFile()) files << url.toLocalFile();
    if (files.isEmpty()) return false;
    event.acceptProposedAction();
    // The other program waits until the drop is over; questions come after that.
    if (event.type() == QEvent::Drop)
        QTimer::singleShot(0, qApp, [files] {
            for (const QString& file : files) Application::Get().OpenDocumentFile(file);
        });
    return true;
}

} // namespace desktop
