/*
 * Builds the main window with its menus, keys and tool bars, and keeps the state of the bars
 * between two runs in the application's profile. The dock with the quick constraints is made when
 * it is first shown and from then on merely hidden and shown again, so dock_ and quickConstraints_
 * are null until then. The active sketch is therefore kept in activeDocument_ as well, for a bar
 * that comes later.
 */
#include "sketch/program/CMainFrame.h"

#include "desktop/Application.h"
#include "desktop/ChildFrame.h"
#include "desktop/DockBar.h"
#include "sketch/app/CDPKTestDoc.h"
#include "sketch/program/CDPKTestConstrDlgBar.h"
#include "sketch/program/menus.h"
#include "sketch/program/program_commands.h"

#include <QCloseEvent>
#include <QKeyEvent>
#include <QScrollArea>
#include <QToolBar>

using desktop::CommandState;

static constexpr QSize buttonSize(20, 20);
static const QString barSection = QStringLiteral("Bars"), places = QStringLiteral("Places"),
                     quickConstraints = QStringLiteral("QuickConstraints");

CMainFrame::CMainFrame() {
    setWindowTitle(QStringLiteral("Tamrel"));
    SetMenu(ProgramMenus());
    desktop::AddAccelerators(*this, ProgramKeys(), true);
    AddToolBar(QStringLiteral("Toolbar"), MainToolBar())->setIconSize(buttonSize);
    viewToolBar_ = AddToolBar(QStringLiteral("2D Toolbar"), ViewToolBar2D());
    viewToolBar_->setIconSize(buttonSize);
    addToolBar(Qt::RightToolBarArea, viewToolBar_);

    // isHidden() rather than !isVisible(): a bar whose main window isn't shown yet is invisible
    // without being hidden, and would be toggled the wrong way.
    OnCommand(
        Show2DToolBar, [this] { viewToolBar_->setVisible(viewToolBar_->isHidden()); },
        [this](CommandState& state) { state.Check(!viewToolBar_->isHidden()); });
    OnCommand(
        ShowQuickConstraints, [this] { ToggleQuickConstraints(); },
        [this](CommandState& state) { state.Check(dock_ && !dock_->isHidden()); });
}

void CMainFrame::RestoreBars() {
    const desktop::Profile& profile = desktop::Application::Get().GetProfile();
    // The dock has to exist before restoreState(), which can place only the bars it finds.
    if (profile.GetInt(barSection, quickConstraints, 0)) ToggleQuickConstraints();
    restoreState(QByteArray::fromBase64(profile.GetString(barSection, places).toLatin1()));
}

// While there is nothing to stop, Escape is a key like others: the drawing and the bars have a use for it.
bool CMainFrame::event(QEvent* event) {
    // An accepted ShortcutOverride makes Qt deliver the key as an ordinary key press instead of
    // triggering a shortcut.
    const bool isFree = event->type() == QEvent::ShortcutOverride &&
                        static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape &&
                        !desktop::Application::Get().Query(StopToolsCommand).enabled;
    if (!isFree) return desktop::MainFrame::event(event);
    event->accept();
    return true;
}

void CMainFrame::closeEvent(QCloseEvent* event) {
    // The base class decides first whether the window may close; a refused close saves nothing.
    desktop::MainFrame::closeEvent(event);
    if (event->isAccepted()) SaveBars();
}

void CMainFrame::SaveBars() const {
    desktop::Profile& profile = desktop::Application::Get().GetProfile();
    profile.WriteInt(barSection, quickConstraints, dock_ && !dock_->isHidden());
    // saveState() gives raw bytes; Base64 turns them into plain text that fits a string entry.
    profile.WriteString(barSection, places, QString::fromLatin1(saveState().toBase64()));
}

// A sketch that opens alone gets all the room; later ones are as large as the one in front.
void CMainFrame::OnActivateFrame(desktop::ChildFrame* frame) {
    static constexpr char placed[] = "placed";
    // The property marks a frame that has been dealt with, so its size is left alone when it comes
    // to the front again.
    if (!frame || frame->property(placed).toBool()) return;
    frame->setProperty(placed, true);
    if (GetFrames().size() == 1) frame->showMaximized();
}

void CMainFrame::ToggleQuickConstraints() {
    if (dock_) return dock_->setVisible(dock_->isHidden());
    quickConstraints_ = new CDPKTestConstrDlgBar;
    auto* page = new QScrollArea; // for windows that are too low
    page->setFrameShape(QFrame::NoFrame);
    page->setWidgetResizable(true);
    page->setWidget(quickConstraints_);
    dock_ = new desktop::DockBar(QStringLiteral("Quick Constraint"), page,
                                 Qt::LeftDockWidgetArea | Qt::RightDockWidgetArea);
    addDockWidget(Qt::LeftDockWidgetArea, dock_);
    // A sketch may have come to the front long before the bar was made.
    if (activeDocument_) quickConstraints_->AttachDocument(*activeDocument_);
}

void CMainFrame::SetActiveDocument(CDPKTestDoc* sketch) {
    activeDocument_ = sketch;
    if (quickConstraints_ && sketch) quickConstraints_->AttachDocument(*sketch);
}

void CMainFrame::ClearActiveDocument() {
    activeDocument_ = nullptr;
    if (quickConstraints_) quickConstraints_->ClearDocument();
}
