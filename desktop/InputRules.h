#pragma once
// What people expect of every window and Qt's widgets do otherwise, for a whole program at once:
// - The wheel changes a number, date or drop-down list only while that has the focus; else it scrolls what is around.
//   It never moves the focus.
// - A drop-down list opens below its field, with at most twelve entries and a scroll bar. A name with a blank can be
//   typed to choose it.
// - Shift+F10 opens the context menu. Alt and a letter that nothing answers to type nothing.
// - Alt and the letter of a button press it before whatever is typed next.
// - Files that are dropped anywhere onto the main window open.
// - The buttons of windows and bars can be seen on light and dark desktops.

#include <QElapsedTimer>
#include <QObject>

class QApplication;
class QDropEvent;
class QKeyEvent;
class QShortcutEvent;
class QWidget;

namespace desktop {

class InputRules : public QObject {
public:
    explicit InputRules(QApplication& application);

    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    static bool IsUnknownShortcut(const QWidget& widget, const QKeyEvent& event);
    static bool PressButton(QWidget& widget, const QShortcutEvent& event);
    static void Prepare(QWidget& widget);
    static bool OpenMenu(QWidget& widget, const QKeyEvent& event);
    bool TypeBlank(QWidget& widget, const QKeyEvent& event);
    static bool TakeFiles(QWidget& widget, QDropEvent& event);

    QElapsedTimer sinceLetter_; // typed in a drop-down list
};

} // namespace desktop
