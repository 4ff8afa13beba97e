#pragma once
// The program's window: menu, tool bars, status bar, docked bars and the area with the document windows.

#include "desktop/ChildFrame.h"
#include "desktop/CommandTarget.h"
#include "desktop/menus.h"

#include <QMainWindow>

#include <map>
#include <memory>
#include <vector>

class QLabel;
class QMdiArea;
class QToolBar;

namespace desktop {

class MainFrame : public QMainWindow, public CommandTarget {
public:
    MainFrame();
    ~MainFrame() override;

    void SetMenu(std::vector<MenuEntry> menus);
    // 0 among the commands is a separator.
    QToolBar* AddToolBar(const QString& title, const std::vector<int>& commands);
    // Asks for every visible button whether its command is enabled; the application calls it after events.
    void UpdateToolBars();

    // Panes at the right end of the status bar, as wide as their widest text so far.
    void AddPane(int pane, const QString& widest);
    void SetPaneText(int pane, const QString& text);
    QString GetPaneText(int pane) const;
    // The prompt stands until a menu or button shows its own.
    void SetPrompt(const QString& prompt = QStringLiteral("Ready"));

    ChildFrame* AddFrame(std::unique_ptr<ChildFrame> frame);
    ChildFrame* GetActiveFrame() const;
    std::vector<ChildFrame*> GetFrames() const; // in order of creation
    QMdiArea* GetArea() const { return area_; }

    // Called when another window came to the front, also when none is left.
    virtual void OnActivateFrame(ChildFrame* frame);

protected:
    void closeEvent(QCloseEvent* event) override;
    bool event(QEvent* event) override;

private:
    void EnterCommands();
    void ShowLockKeys();
    void LeaveRoomOnceRestored();
    void FollowActiveFrame();
    void ShowModified();

    QMdiArea* area_;
    QLabel* prompt_;
    QPointer<QWidget> activeFrame_; // no ChildFrame any more while it goes, and this one's title changes
    std::vector<MenuEntry> menus_;
    const std::vector<MenuEntry>* shownMenu_ = nullptr;
    std::vector<QToolBar*> toolBars_;
    std::map<int, QLabel*> panes_;
    bool wasRestored_ = false; // since it opened
    bool closed_ = false;
};

} // namespace desktop
