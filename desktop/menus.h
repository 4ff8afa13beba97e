#pragma once
// Menus, tool bars and accelerators as tables. What an item shows is asked when its menu opens.

#include <QKeySequence>
#include <QString>

#include <initializer_list>
#include <vector>

class QMenu;
class QMenuBar;
class QPoint;
class QWidget;

namespace desktop {

// An item, a submenu or, without a text, a separator. "&Copy\tCtrl+C" shows its key.
struct MenuEntry {
    QString text;
    int command = 0;
    std::vector<MenuEntry> entries;
};

struct Accelerator {
    QKeySequence keys;
    int command;
};

// The entry of FileRecentFirst stands for the recent files, that of WindowFirst for the open windows.
void FillMenu(QMenu& menu, const std::vector<MenuEntry>& entries);
void FillMenuBar(QMenuBar& bar, const std::vector<MenuEntry>& menus);
void ShowPopup(const std::vector<MenuEntry>& entries, const QPoint& screenPosition);

// Keys of the owner's window, or only of the owner and what is inside it. A key asks whether its command is enabled at
// that moment.
void AddAccelerators(QWidget& owner, const std::vector<Accelerator>& accelerators, bool wholeWindow);

} // namespace desktop
