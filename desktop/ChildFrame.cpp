#include "desktop/ChildFrame.h"

#include "desktop/Application.h"
#include "desktop/Document.h"
#include "desktop/DocumentTemplate.h"
#include "desktop/MainFrame.h"
#include "desktop/View.h"

#include <QCloseEvent>
#include <QMdiArea>
#include <QMenu>
#include <QTimer>

#include <algorithm>

namespace desktop {

ChildFrame::ChildFrame() {
    setAttribute(Qt::WA_DeleteOnClose);
    // Some desktops know only Ctrl+W for this.
    const QList<QKeySequence> closing = QKeySequence::keyBindings(QKeySequence::Close);
    const QKeySequence usual(Qt::CTRL | Qt::Key_F4);
    for (QAction* action : systemMenu()->actions())
        if (action->shortcuts() == closing && !closing.contains(usual)) action->setShortcuts(closing + QList{usual});
}

ChildFrame::~ChildFrame() {
    // Views leave their document while this window is still whole.
    delete widget();
}

bool ChildFrame::OnCreateClient(Document& document, const DocumentTemplate& from) {
    std::unique_ptr<View> view = from.CreateView();
    if (!view) return false;
    View* shown = view.release();
    setWidget(shown);
    shown->Attach(document);
    activeView_ = shown;
    return true;
}

void ChildFrame::OnActivate(bool active) {
    if (View* view = GetActiveView()) view->OnActivateView(active);
}

std::vector<View*> ChildFrame::GetViews() const {
    std::vector<View*> views;
    for (QWidget* child : findChildren<QWidget*>())
        if (auto* view = dynamic_cast<View*>(child)) views.push_back(view);
    return views;
}

View* ChildFrame::GetActiveView() const {
    if (activeView_) return activeView_;
    const std::vector<View*> views = GetViews();
    return views.empty() ? nullptr : views.front();
}

void ChildFrame::SetActiveView(View* view) {
    if (activeView_ == view) return;
    if (activeView_) activeView_->OnActivateView(false);
    activeView_ = view;
    if (view) view->OnActivateView(true);
}

Document* ChildFrame::GetDocument() const {
    const View* view = GetActiveView();
    return view ? view->GetDocument() : nullptr;
}

void ChildFrame::Activate() {
    // The keys may belong to a bar that floats beside the main window.
    if (const QWidget* active = QApplication::activeWindow(); active && active->windowType() == Qt::Tool)
        activateWindow();
    show();
    if (QMdiArea* area = mdiArea()) area->setActiveSubWindow(this);
    if (View* view = GetActiveView()) view->setFocus();
}

// The title of a frame whose view sets it has a place for the mark, too, as soon as it is set.
void ChildFrame::UpdateTitle() {
    const Document* document = GetDocument();
    if (!document) return;
    if (isNumbered) setWindowTitle(NumberedTitle(*document) + GetTitleDetail() + QStringLiteral("[*]"));
    if (windowTitle().contains(QLatin1String("[*]"))) setWindowModified(document->IsModified());
}

QString ChildFrame::NumberedTitle(const Document& document) const {
    std::vector<ChildFrame*> frames = document.GetFrames();
    std::erase_if(frames, [](const ChildFrame* frame) { return !frame->isNumbered; });
    if (frames.size() < 2) return document.GetTitle();
    const auto place = std::find(frames.begin(), frames.end(), this) - frames.begin();
    return document.GetTitle() + ':' + QString::number(place + 1);
}

// The window that comes up then takes the focus, though the user may be at work in another place.
void ChildFrame::Destroy() {
    closingForGood_ = true;
    const QPointer<QWidget> focused = QApplication::focusWidget();
    close();
    if (focused && focused->isVisible()) focused->setFocus();
}

void ChildFrame::DestroySoon() {
    closingForGood_ = true;
    QTimer::singleShot(0, this, [this] { Destroy(); });
}

// Large enough to work in: cascading gives every window this size.
QSize ChildFrame::sizeHint() const {
    const QMdiArea* area = mdiArea();
    return area ? QSize(area->width() * 2 / 3, area->height() * 2 / 3) : QSize(640, 480);
}

// Another window that comes to the front maximised restores this one, and hides it for a moment. Its focus would go on
// to the next view meanwhile.
void ChildFrame::changeEvent(QEvent* event) {
    const QPointer<QWidget> focused = QApplication::focusWidget();
    QMdiSubWindow::changeEvent(event);
    if (focused && !closingForGood_ && isAncestorOf(focused) && focused->isVisible()) focused->setFocus();
}

void ChildFrame::closeEvent(QCloseEvent* event) {
    if (!closingForGood_) {
        Document* document = GetDocument();
        if (Application::Get().PostponeClose(this) || (document && !document->CanCloseFrame(*this))) {
            event->ignore();
            return;
        }
    }
    closingForGood_ = true;
    QMdiSubWindow::closeEvent(event);
    event->accept();
    // The document hears at once that these views are gone; they themselves may still be in the middle of an event.
    for (View* view : GetViews())
        if (Document* document = view->GetDocument()) document->RemoveView(view);
}

} // namespace desktop
