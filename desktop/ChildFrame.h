#pragma once
// One overlapping window inside the main frame: a document's views, arranged.

#include "desktop/CommandTarget.h"

#include <QMdiSubWindow>
#include <QPointer>

namespace desktop {

class Document;
class DocumentTemplate;
class View;
struct MenuEntry;

class ChildFrame : public QMdiSubWindow, public CommandTarget {
public:
    ChildFrame();
    ~ChildFrame() override;

    // Fills the window; by default with one view of the template. False: there will be no window.
    virtual bool OnCreateClient(Document& document, const DocumentTemplate& from);
    // It came to the front, or another one did.
    virtual void OnActivate(bool active);
    // The menu bar while this window is in front; null keeps the main frame's own.
    virtual const std::vector<MenuEntry>* GetMenu() const { return nullptr; }

    std::vector<View*> GetViews() const;
    View* GetActiveView() const;
    void SetActiveView(View* view);
    Document* GetDocument() const;

    // Stands in the title behind the document's name and the window's number.
    virtual QString GetTitleDetail() const { return {}; }

    void Activate();
    void UpdateTitle();
    // Closes without a question.
    void Destroy();
    // The same once the running event is over. Until then no command reaches the window: it would go while a dialog of
    // its own is open.
    void DestroySoon();
    // The widget outlives its window by a moment.
    bool IsClosed() const { return closingForGood_; }

    QSize sizeHint() const override;

protected:
    // Several windows of one document are numbered ":1", ":2"; a frame whose view sets the title itself is not.
    bool isNumbered = true;

    void changeEvent(QEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private:
    QString NumberedTitle(const Document& document) const;

    QPointer<View> activeView_;
    bool closingForGood_ = false;
};

} // namespace desktop
