#pragma once
// The program's window: menu, two tool bars, the workspace bar with the tree, and the progress of the active project's
// search in status bar and title.

#include "desktop/MainFrame.h"

#include <memory>

class QToolBar;
class QXUIDoc;
class QXUITree;
namespace desktop {
class DockBar;
}

class CMainFrame : public desktop::MainFrame {
public:
    CMainFrame();
    ~CMainFrame() override;

    QXUITree& getTree() const { return *tree_; }
    void attachWorkspace(QXUIDoc* workspace); // null when it closed
    void showProgress();

    // A new window that has the whole area to itself takes it.
    void OnActivateFrame(desktop::ChildFrame* frame) override;

private:
    void addBars();
    void addWorkspaceCommands();
    void showTitle();

    QToolBar* viewToolBar_ = nullptr;
    desktop::DockBar* workspaceBar_ = nullptr;
    QXUITree* tree_ = nullptr;
    bool workspaceBarWanted_ = true;
};

// For windows whose view sets the whole title.
std::unique_ptr<desktop::ChildFrame> makeNumberlessFrame();
