/*
 * Builds the main window once and then keeps its title, bars and panes in step with the active
 * frame and project. The constructor makes menu, keys, bars and commands, and the command handlers
 * rely on the pointers that addBars fills. Later calls come from outside: attachWorkspace when a
 * workspace opens or closes, OnActivateFrame when another child window comes to the front,
 * showProgress when a search moves. They end in showTitle, which reads the progress back from the
 * status pane, so the pane has to be set first.
 */
#include "scheduler/ui/app/CMainFrame.h"

#include "desktop/DockBar.h"
#include "desktop/Texts.h"
#include "desktop/commands.h"
#include "scheduler/ui/app/QXUIApp.h"
#include "scheduler/ui/app/QXUIDoc.h"
#include "scheduler/ui/app/QXUITree.h"
#include "scheduler/ui/common/commands.h"
#include "scheduler/ui/common/menus.h"
#include "scheduler/ui/common/texts.h"
#include "scheduler/ui/session/QXUISession.h"
#include "scheduler/ui/views/QXUIMultiViewFrm.h"

#include <QTimer>
#include <QToolBar>

CMainFrame::CMainFrame() {
    setWindowTitle(QStringLiteral("Scheduler"));
    setContextMenuPolicy(Qt::NoContextMenu); // Qt's would show bars that belong to other windows
    SetMenu(mainMenu());
    desktop::AddAccelerators(*this, programKeys(), true);
    addBars();
    addWorkspaceCommands();
}

void CMainFrame::addBars() {
    AddToolBar(QStringLiteral("Toolbar"), {cmdNewProject,
                                           cmdOpenProject,
                                           cmdSave,
                                           0,
                                           desktop::EditCut,
                                           desktop::EditCopy,
                                           desktop::EditPaste,
                                           0,
                                           cmdRefine,
                                           cmdSubdefiniteSolutions,
                                           cmdExactSolutions,
                                           0,
                                           cmdStopSearch,
                                           0,
                                           cmdCompile,
                                           0,
                                           desktop::FilePrint,
                                           0,
                                           desktop::AppAbout,
                                           cmdContextHelp});
    viewToolBar_ = AddToolBar(QStringLiteral("Panes"),
                              {cmdJobsTable, cmdGanttChart, cmdResourceTable, cmdResourceChart, cmdDiagram});
    viewToolBar_->hide();
    AddPane(ProgressPane, QString());
    AddPane(CaretPane, desktop::GetText(txCaretPlace).arg(999).arg(99));

    tree_ = new QXUITree;
    workspaceBar_ = new desktop::DockBar(QStringLiteral("Workspace"), tree_, Qt::AllDockWidgetAreas);
    // The main window becomes the bar's parent here and deletes it with itself, so workspaceBar_
    // can be a plain pointer.
    addDockWidget(Qt::LeftDockWidgetArea, workspaceBar_);
    workspaceBar_->hide();
}

void CMainFrame::addWorkspaceCommands() {
    OnCommand(
        cmdWorkspaceBar,
        [this] {
            // The wish is kept apart from what is visible: closing a workspace hides the bar too,
            // and that must not count as the user's choice.
            workspaceBarWanted_ = !workspaceBar_->isVisible();
            workspaceBar_->setVisible(workspaceBarWanted_);
        },
        [this](desktop::CommandState& state) {
            state.Enable(QXUIApp::get().getWorkspace());
            // Enable has to come first, since the check mark reads state.enabled.
            state.Check(state.enabled && workspaceBar_->isVisible());
        });
    OnCommand(
        cmdFocusWorkspace,
        [this] {
            tree_->activateWindow(); // it may float beside the main window
            tree_->setFocus();
        },
        [this](desktop::CommandState& state) { state.Enable(workspaceBar_->isVisible()); });
    // The tree keeps commands from the window in front, but nobody shall be caught there.
    for (const int command :
         {cmdFocusJobsTable, cmdFocusGanttChart, cmdFocusResourceTable, cmdFocusResourceChart, cmdFocusDiagram})
        OnCommand(command, [this, command] {
            // Outside the tree, or with no frame to go to, the command does nothing here.
            if (!tree_->hasFocus() || !GetActiveFrame()) return;
            // Runs the same command again once the focus has left the tree. If it were still
            // there, Execute could land in this handler again, without end.
            const auto goOn = [this, command] {
                if (!tree_->hasFocus()) QXUIApp::get().Execute(command);
            };
            GetActiveFrame()->Activate();
            // A floating bar is a window of its own, so the focus moves only when the main window
            // really becomes active. The connection serves one focus change and is then gone.
            if (workspaceBar_->isFloating()) // this window comes up later
                connect(qApp, &QApplication::focusChanged, this, goOn,
                        Qt::ConnectionType(Qt::AutoConnection | Qt::SingleShotConnection));
            else
                goOn();
        });
}

CMainFrame::~CMainFrame() = default;

// Null hides the bar whatever the user wants; a workspace shows it only if it is wanted. The
// progress follows because the active project is found through the workspace.
void CMainFrame::attachWorkspace(QXUIDoc* workspace) {
    tree_->showWorkspace(workspace);
    workspaceBar_->setVisible(workspace && workspaceBarWanted_);
    showProgress();
}

void CMainFrame::OnActivateFrame(desktop::ChildFrame* frame) {
    // The cast gives null for another kind of frame and for no frame, and both hide the bar.
    viewToolBar_->setVisible(dynamic_cast<QXUIMultiViewFrm*>(frame));
    static constexpr char placed[] = "placed";
    // A maximised window brings its title along and takes it back when it is restored, so this comes after it.
    const auto followTitle = [this] { QTimer::singleShot(0, this, [this] { showTitle(); }); };
    followTitle();
    // The mark lets each frame through once. Otherwise every activation would add two more
    // connections, and a lone frame that the user had restored would be maximised again.
    if (!frame || frame->property(placed).toBool()) return;
    frame->setProperty(placed, true);
    connect(frame, &QWidget::windowTitleChanged, this, followTitle);
    connect(frame, &QMdiSubWindow::windowStateChanged, this, followTitle);
    if (GetFrames().size() == 1) frame->showMaximized();
}

void CMainFrame::showProgress() {
    const QXUISession* project = QXUIApp::get().getActiveProject();
    // Without a running search the text is empty, which clears the pane and drops out of the
    // title.
    const QString progress = project && project->isSearching() ? project->getProgressText() : QString();
    SetPaneText(ProgressPane, progress);
    showTitle();
}

void CMainFrame::showTitle() {
    QStringList parts{QStringLiteral("Scheduler"), GetPaneText(ProgressPane)};
    const desktop::ChildFrame* frame = GetActiveFrame();
    // Qt adds the title of a maximised child to the main window's by itself, so only a restored
    // one is added here. "[*]" is Qt's place for the modified mark and no part of the name.
    if (frame && !frame->isMaximized()) parts << frame->windowTitle().remove(QStringLiteral("[*]"));
    // Empty parts would leave double dashes: with no search and a restored frame "Plan", the
    // result is "Scheduler - Plan".
    parts.removeAll(QString());
    setWindowTitle(parts.join(QStringLiteral(" - ")));
}

namespace {

class NumberlessFrame : public desktop::ChildFrame {
public:
    NumberlessFrame() { isNumbered = false; }
};

} // namespace

std::unique_ptr<desktop::ChildFrame> makeNumberlessFrame() { return std::make_unique<NumberlessFrame>(); }
