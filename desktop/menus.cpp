/*
 * Builds Qt menus from tables of MenuEntry and ties their items to commands by number. FillMenu
 * makes the items and connects to aboutToShow; there, the lists of recent files and windows are
 * made anew, and UpdateItems asks Application::Query for the state of each command. A chosen item
 * or a pressed accelerator ends in Application::Execute. The text of the table is kept beside the
 * one shown, as the shown one changes with the state and the letters in use.
 */
#include "desktop/menus.h"

#include "desktop/Application.h"
#include "desktop/MainFrame.h"
#include "desktop/Texts.h"

#include <QAction>
#include <QMdiArea>
#include <QMenu>
#include <QMenuBar>
#include <QSet>
#include <QShortcut>

#include <algorithm>

namespace desktop {

static constexpr char label[] = "label"; // an item's text in its table

static void AddItem(QMenu& menu, const QString& text, int command) {
    QAction* action = menu.addAction(text);
    action->setData(command);
    action->setProperty(label, text);
    action->setStatusTip(GetPrompt(command));
    action->setIcon(Application::Get().GetCommandIcon(command));
    QObject::connect(action, &QAction::triggered, &menu, [command] { Application::Get().Execute(command); });
}

// Lines of a list have their last digit as a letter, as long as there is one for each.
static QString Numbered(int index, QString text) {
    // Index 0 gives "&1", 9 gives "1&0" and 10 gives "11". An ampersand in the text is doubled, or
    // it would mark a letter.
    const QString digits = QString::number(index + 1);
    const QString number = index < 10 ? digits.chopped(1) + '&' + digits.back() : digits;
    return number + ' ' + text.replace('&', QStringLiteral("&&"));
}

static void AddRecentFiles(QMenu& menu, const QString& none) {
    const QStringList files = Application::Get().GetProfile().RecentFiles();
    // This line carries no command, so UpdateItems leaves it disabled.
    if (files.isEmpty()) menu.addAction(none.isEmpty() ? QStringLiteral("No recent files") : none)->setEnabled(false);
    // The numbers up to FileRecentLast have room for 16 files, so the profile's limit must not be
    // higher.
    for (int i = 0; i < files.size(); ++i) AddItem(menu, Numbered(i, files[i]), FileRecentFirst + i);
}

static void AddWindows(QMenu& menu) {
    const MainFrame* frame = Application::Get().GetMainFrame();
    if (!frame) return; // it is just being made
    const auto windows = frame->GetFrames();
    for (std::size_t i = 0; i < windows.size(); ++i) {
        const int index = static_cast<int>(i);
        // The number is the window's place in GetFrames, so whoever carries the command out must
        // count in the same order. "[*]" is where Qt shows that a window is modified.
        AddItem(menu, Numbered(index, windows[i]->windowTitle().remove(QStringLiteral("[*]"))), WindowFirst + index);
    }
}

// A disabled item gives its letter up: another item of the menu may have the same.
static QString WithoutMnemonic(QString text) {
    // "&Save && &Quit" becomes "Save && Quit". After a removal, i steps back so that the search
    // goes on with the character that moved up.
    for (qsizetype i = text.indexOf('&'); i >= 0 && i + 1 < text.size(); i = text.indexOf('&', i + 1)) {
        if (text[i + 1] == '&')
            ++i;
        else
            text.remove(i--, 1);
    }
    return text;
}

static QChar LetterOf(const QString& text) {
    // The step of 2 passes over both signs of a "&&".
    for (qsizetype i = text.indexOf('&'); i >= 0 && i + 1 < text.size(); i = text.indexOf('&', i + 2))
        if (text[i + 1] != '&') return text[i + 1].toLower();
    return {};
}

// Two items with one letter could only be reached by pressing it again and again: the second takes another of its text.
static void ShareLetters(const QMenu& menu) {
    QList<QAction*> items = menu.actions();
    items.removeIf([](const QAction* action) { return action->isSeparator() || !action->isEnabled(); });
    QSet<QChar> taken, used;
    // The letters of all items are collected first, so that a replacement can't take the letter of
    // a later item. With "&Copy" and "&Close", c is taken and l is free: the second becomes
    // "C&lose".
    for (const QAction* action : items) taken << LetterOf(action->text());
    for (QAction* action : items) {
        const QChar letter = LetterOf(action->text());
        if (letter.isNull() || !used.contains(letter)) {
            used << letter;
            continue;
        }
        QString text = WithoutMnemonic(action->text());
        // The keys stand after a tab, and no letter is marked there. An item for which none is
        // free stays without one.
        for (qsizetype i = 0; i < text.size() && text[i] != '\t'; ++i) {
            if (!text[i].isLetterOrNumber() || taken.contains(text[i].toLower())) continue;
            taken << text[i].toLower();
            text.insert(i, '&');
            break;
        }
        action->setText(text);
    }
}

static void UpdateItems(QMenu& menu) {
    for (QAction* action : menu.actions()) {
        const int command = action->data().toInt();
        // Separators, submenus and the line for an empty list have no command to ask about.
        if (command == 0) continue;
        const CommandState state = Application::Get().Query(command);
        action->setEnabled(state.enabled);
        // This must come before setChecked, which can't check an item that is not checkable.
        action->setCheckable(state.checked);
        action->setChecked(state.checked);
        // Starting from the table's text brings back letters that were removed or moved when the
        // menu last opened.
        const QString text = state.text.isEmpty() ? action->property(label).toString() : state.text;
        action->setText(state.enabled ? text : WithoutMnemonic(text));
    }
    ShareLetters(menu);
}

static void AddEntries(QMenu& menu, const std::vector<MenuEntry>& entries) {
    for (const MenuEntry& entry : entries) {
        // An entry with entries of its own is a submenu, whatever its command. For the recent
        // files, the text is not a title but the line for an empty list.
        if (!entry.entries.empty())
            FillMenu(*menu.addMenu(entry.text), entry.entries);
        else if (entry.command == FileRecentFirst)
            AddRecentFiles(menu, entry.text);
        else if (entry.command == WindowFirst)
            AddWindows(menu);
        else if (entry.command != 0)
            AddItem(menu, entry.text, entry.command);
        else
            menu.addSeparator();
    }
}

void FillMenu(QMenu& menu, const std::vector<MenuEntry>& entries) {
    AddEntries(menu, entries);
    // Only direct entries count: a submenu goes through FillMenu itself and renews its own lists.
    const bool changes = std::any_of(entries.begin(), entries.end(), [](const MenuEntry& entry) {
        return entry.command == FileRecentFirst || entry.command == WindowFirst;
    });
    // The entries are captured as a copy, since the caller's table may be gone when the menu
    // opens.
    QObject::connect(&menu, &QMenu::aboutToShow, &menu, [&menu, entries, changes] {
        if (changes) {
            menu.clear();
            AddEntries(menu, entries);
        }
        UpdateItems(menu);
    });
}

void FillMenuBar(QMenuBar& bar, const std::vector<MenuEntry>& menus) {
    bar.clear();
    for (const MenuEntry& entry : menus) FillMenu(*bar.addMenu(entry.text), entry.entries);
}

void ShowPopup(const std::vector<MenuEntry>& entries, const QPoint& screenPosition) {
    QMenu menu;
    FillMenu(menu, entries);
    // exec returns when the menu has closed, so the menu can live on the stack.
    menu.exec(screenPosition);
}

void AddAccelerators(QWidget& owner, const std::vector<Accelerator>& accelerators, bool wholeWindow) {
    for (const Accelerator& accelerator : accelerators) {
        auto* shortcut = new QShortcut(accelerator.keys, &owner);
        shortcut->setContext(wholeWindow ? Qt::WindowShortcut : Qt::WidgetWithChildrenShortcut);
        const auto execute = [command = accelerator.command] { Application::Get().Execute(command); };
        QObject::connect(shortcut, &QShortcut::activated, &owner, execute);
        // Qt sends this signal instead of activated when several shortcuts in reach have the same
        // keys; without it, such keys would do nothing.
        QObject::connect(shortcut, &QShortcut::activatedAmbiguously, &owner, execute);
    }
}

} // namespace desktop
