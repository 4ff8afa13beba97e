/*
 * Holds the document windows in an MDI area and shows what belongs to the one in front. The area's
 * signal leads to FollowActiveFrame, which tells the old and the new window, moves the modified
 * mark and changes the menu bar. Menus and tool bars know commands by number: a button passes its
 * number to the Application, and UpdateToolBars asks there whether it is enabled and checked.
 * Closing asks first, then closes all documents and ends the event loop.
 */
#include "desktop/MainFrame.h"

#include "desktop/Application.h"
#include "desktop/Document.h"
#include "desktop/LockKeys.h"
#include "desktop/Texts.h"
#include "desktop/View.h"

#include <QCloseEvent>
#include <QLabel>
#include <QMdiArea>
#include <QMenuBar>
#include <QStatusBar>
#include <QTimer>
#include <QToolBar>

#include <algorithm>
#include <utility>

namespace desktop {

// The constructor must enter this many lock key panes before a program adds its own, because
// AddPane tells them apart by their order.
static constexpr int lockPanes = 3;

MainFrame::MainFrame() : area_(new QMdiArea), prompt_(new QLabel) {
    setCentralWidget(area_);
    setAcceptDrops(true); // see InputRules
    setDockNestingEnabled(true);
    area_->setHorizontalScrollBarPolicy(Qt::ScrollBarAsNeeded);
    area_->setVerticalScrollBarPolicy(Qt::ScrollBarAsNeeded);
    // Next and previous window go by last use. GetFrames asks for the order of creation itself and
    // isn't touched by this.
    area_->setActivationOrder(QMdiArea::ActivationHistoryOrder);
    connect(area_, &QMdiArea::subWindowActivated, this, [this] { FollowActiveFrame(); });

    prompt_->setTextFormat(Qt::PlainText);
    statusBar()->addWidget(prompt_, 1);
    AddPane(CapsLockPane, QStringLiteral("CAP"));
    AddPane(NumLockPane, QStringLiteral("NUM"));
    AddPane(ScrollLockPane, QStringLiteral("SCRL"));
    SetPrompt();
    EnterCommands();
}

MainFrame::~MainFrame() {
    // Deleting a window can make the area activate another, and its signal would call
    // FollowActiveFrame in the middle of the teardown.
    area_->disconnect(this);
    // Windows leave their documents while the rest of the frame is still whole.
    for (ChildFrame* frame : GetFrames()) delete frame;
}

void MainFrame::EnterCommands() {
    const auto whenOpen = [this](CommandState& state) { state.Enable(!GetFrames().empty()); };
    OnCommand(
        WindowCascade, [this] { area_->cascadeSubWindows(); }, whenOpen);
    OnCommand(
        WindowTile, [this] { area_->tileSubWindows(); }, whenOpen);
    OnCommand(
        WindowArrange,
        [this] {
            // Minimised windows stand along the lower edge.
            int left = 0;
            for (ChildFrame* frame : GetFrames()) {
                if (!frame->isMinimized()) continue;
                // Starts again at the left edge when the next window would stick out. In an area
                // 500 wide, three windows of 200 go to 0, 200 and 0.
                if (left + frame->width() > area_->width()) left = 0;
                frame->move(left, area_->viewport()->height() - frame->height());
                left += frame->width();
            }
        },
        whenOpen);
    OnCommand(
        NextPane, [this] { area_->activateNextSubWindow(); }, whenOpen);
    OnCommand(
        PreviousPane, [this] { area_->activatePreviousSubWindow(); }, whenOpen);
    // The distance from WindowFirst is a place in GetFrames: WindowFirst + 2 is the third window
    // in order of creation.
    OnCommandRange(
        WindowFirst, WindowLast, [this](int command) { GetFrames()[command - WindowFirst]->Activate(); },
        [this](int command, CommandState& state) {
            const std::size_t place = command - WindowFirst;
            const auto frames = GetFrames();
            state.Enable(place < frames.size());
            // The test of enabled comes first and keeps the place within the list.
            state.Check(state.enabled && frames[place] == GetActiveFrame());
        });
    // isHidden tells whether the bar itself was hidden; isVisible would also be false while the
    // main window isn't shown.
    OnCommand(
        ViewToolBar, [this] { toolBars_.front()->setVisible(toolBars_.front()->isHidden()); },
        [this](CommandState& state) {
            state.Enable(!toolBars_.empty());
            state.Check(state.enabled && !toolBars_.front()->isHidden());
        });
    OnCommand(
        ViewStatusBar, [this] { statusBar()->setVisible(statusBar()->isHidden()); },
        [this](CommandState& state) { state.Check(!statusBar()->isHidden()); });
    OnCommand(AppExit, [this] { close(); });
}

void MainFrame::SetMenu(std::vector<MenuEntry> menus) {
    menus_ = std::move(menus);
    // FollowActiveFrame compares this address to see whether the menu bar must be filled anew.
    shownMenu_ = &menus_;
    FillMenuBar(*menuBar(), menus_);
}

QToolBar* MainFrame::AddToolBar(const QString& title, const std::vector<int>& commands) {
    QToolBar* bar = addToolBar(title);
    // QMainWindow finds bars by their object names when it saves and restores their places, so
    // titles should differ.
    bar->setObjectName(title);
    for (const int command : commands) {
        // Command 0 stands for a separator.
        if (command == 0) {
            bar->addSeparator();
            continue;
        }
        const QString tip = GetToolTip(command);
        QAction* action = bar->addAction(Application::Get().GetCommandIcon(command), tip);
        action->setData(command);
        action->setStatusTip(GetPrompt(command));
        action->setEnabled(false); // until UpdateToolBars asks for the first time
        connect(action, &QAction::triggered, this, [command] { Application::Get().Execute(command); });
    }
    toolBars_.push_back(bar);
    return bar;
}

// Behind a dialog they can't be used anyway, and needn't turn grey and back for each.
void MainFrame::UpdateToolBars() {
    if (QApplication::activeModalWidget()) return;
    for (const QToolBar* bar : toolBars_) {
        // Hidden bars cost no queries; they catch up with the first update after they are shown.
        if (!bar->isVisible()) continue;
        for (QAction* action : bar->actions()) {
            if (action->isSeparator() || action->data().toInt() == 0) continue;
            const CommandState state = Application::Get().Query(action->data().toInt());
            action->setEnabled(state.enabled);
            // An action must be checkable to show a check. It becomes so when its command is first
            // checked and stays so; as a click then flips it by itself, the next line puts it back
            // to what the command says.
            if (state.checked) action->setCheckable(true);
            action->setChecked(state.checked);
        }
    }
}

void MainFrame::AddPane(int pane, const QString& widest) {
    auto* label = new QLabel;
    label->setTextFormat(Qt::PlainText);
    label->setMinimumWidth(label->fontMetrics().horizontalAdvance(widest));
    label->setObjectName(QStringLiteral("pane%1").arg(pane));
    // The lock keys, entered first, keep the right end; a program's panes stand between the prompt and them, and leave
    // it their room while they are empty.
    const int place = int(panes_.size());
    QSizePolicy policy = label->sizePolicy();
    policy.setRetainSizeWhenHidden(place < lockPanes);
    label->setSizePolicy(policy);
    // The prompt has index 0. The lock panes go to 1, 2 and 3; a program's first pane goes to 1
    // and pushes them right, its second to 2.
    statusBar()->insertPermanentWidget(1 + (place < lockPanes ? place : place - lockPanes), label);
    label->hide();
    panes_[pane] = label;
}

// Unknown panes are ignored, and an unchanged text costs no new layout. An empty text hides the
// pane. The minimum width only grows, so that neighbours don't move back and forth as texts
// change.
void MainFrame::SetPaneText(int pane, const QString& text) {
    const auto found = panes_.find(pane);
    if (found == panes_.end() || found->second->text() == text) return;
    found->second->setText(text);
    found->second->setVisible(!text.isEmpty());
    found->second->setMinimumWidth(std::max(found->second->minimumWidth(), found->second->sizeHint().width()));
}

QString MainFrame::GetPaneText(int pane) const {
    const auto found = panes_.find(pane);
    return found == panes_.end() ? QString() : found->second->text();
}

// A temporary message covers the prompt, so a new one would stay out of sight until that is
// cleared.
void MainFrame::SetPrompt(const QString& prompt) {
    prompt_->setText(prompt);
    statusBar()->clearMessage(); // of the button that the mouse may still be on
}

void MainFrame::ShowLockKeys() {
    const LockKeys keys = ReadLockKeys();
    SetPaneText(CapsLockPane, keys.caps ? QStringLiteral("CAP") : QString());
    SetPaneText(NumLockPane, keys.num ? QStringLiteral("NUM") : QString());
    SetPaneText(ScrollLockPane, keys.scroll ? QStringLiteral("SCRL") : QString());
}

// From addSubWindow on, the area owns the frame as its parent; the pointer returned is only for
// use.
ChildFrame* MainFrame::AddFrame(std::unique_ptr<ChildFrame> frame) {
    ChildFrame* added = frame.release();
    area_->addSubWindow(added);
    added->resize(added->sizeHint());
    return added;
}

// A frame that has closed but isn't deleted yet doesn't count as active.
ChildFrame* MainFrame::GetActiveFrame() const {
    auto* frame = dynamic_cast<ChildFrame*>(activeFrame_.data());
    return frame && !frame->IsClosed() ? frame : nullptr;
}

// In order of creation, so that the numbers of the window commands don't change with every switch.
std::vector<ChildFrame*> MainFrame::GetFrames() const {
    std::vector<ChildFrame*> frames;
    for (QMdiSubWindow* window : area_->subWindowList(QMdiArea::CreationOrder))
        if (auto* frame = dynamic_cast<ChildFrame*>(window)) frames.push_back(frame);
    return frames;
}

// The area reports no active window while the program itself isn't in front; that is no change of documents.
void MainFrame::FollowActiveFrame() {
    auto* frame = dynamic_cast<ChildFrame*>(area_->activeSubWindow());
    // Null is believed only when the last window has closed or is out of sight; then the main
    // frame's own menu returns.
    if (!frame && GetActiveFrame() && activeFrame_->isVisible()) return;
    if (frame == activeFrame_) return;
    auto* before = dynamic_cast<ChildFrame*>(activeFrame_.data());
    // Set before the calls, so that whoever asks for the active frame during them gets the new
    // one. The old window is told first.
    activeFrame_ = frame;
    if (before) before->OnActivate(false);
    if (frame) frame->OnActivate(true);
    ShowModified();

    const std::vector<MenuEntry>* menu = frame && frame->GetMenu() ? frame->GetMenu() : &menus_;
    if (menu != shownMenu_) FillMenuBar(*menuBar(), *menu);
    shownMenu_ = menu;
    OnActivateFrame(frame);
}

// The title of a maximised window stands in this one's. Qt takes over later changes of its mark, but those of a window
// that is just closing, too.
void MainFrame::ShowModified() {
    const ChildFrame* frame = GetActiveFrame();
    const bool hasMark = windowTitle().contains(QLatin1String("[*]"));
    // Qt puts the mark in place of [*]; a title without that has nowhere to show it.
    const bool isModified = hasMark && frame && frame->isWindowModified();
    // Setting the mark sends ModifiedChange, which leads back here through event(); the comparison
    // ends the circle.
    if (isWindowModified() != isModified) setWindowModified(isModified);
}

void MainFrame::OnActivateFrame(ChildFrame*) {}

void MainFrame::closeEvent(QCloseEvent* event) {
    Application& application = Application::Get();
    // Closing the documents or quitting may send another close event. It passes without asking
    // again, which is why closed_ is set before both.
    if (closed_) return;
    // MayLeave is asked only if the close isn't postponed. An ignored event keeps the window open.
    if (application.PostponeClose(this) || !application.MayLeave()) {
        event->ignore();
        return;
    }
    closed_ = true;
    application.CloseAllDocuments();
    event->accept();
    QCoreApplication::quit();
}

// Programs open as large as the screen, and would stay so when they are no longer maximised.
void MainFrame::LeaveRoomOnceRestored() {
    // wasRestored_ is reached only in the normal state, so the first restoring sets the size and
    // later ones keep the user's. An available 1920 x 1040 gives 1440 x 780.
    if (isMaximized() || isMinimized() || isFullScreen() || std::exchange(wasRestored_, true)) return;
    resize(screen()->availableSize() * 3 / 4);
}

bool MainFrame::event(QEvent* event) {
    if (event->type() == QEvent::WindowStateChange) LeaveRoomOnceRestored();
    // The keys may have been switched while another program was in front.
    if (event->type() == QEvent::WindowActivate || event->type() == QEvent::Show) ShowLockKeys();
    // The state is read by a timer, once this event has been dealt with. Events are only watched
    // here: they all go on to QMainWindow.
    if (event->type() == QEvent::ShortcutOverride || event->type() == QEvent::KeyRelease) {
        const int key = static_cast<const QKeyEvent*>(event)->key();
        if (key == Qt::Key_CapsLock || key == Qt::Key_NumLock || key == Qt::Key_ScrollLock)
            QTimer::singleShot(0, this, [this] { ShowLockKeys(); });
    }
    if (event->type() == QEvent::ModifiedChange || event->type() == QEvent::WindowTitleChange) ShowModified();
    return QMainWindow::event(event);
}

} // namespace desktop
