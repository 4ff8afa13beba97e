#pragma once
// A pane of a window that shows one document. Views only listen: the document tells them what changed.

#include "desktop/CommandTarget.h"
#include "desktop/Document.h"

#include <QPointer>
#include <QWidget>

class QPainter;
class QPrinter;

namespace desktop {

class View : public QWidget, public CommandTarget {
public:
    explicit View(QWidget* parent = nullptr);
    ~View() override;

    // Null once the document is gone: a closed window outlives it by a moment.
    Document* GetDocument() const { return document_; }
    ChildFrame* GetFrame() const;
    void Attach(Document& document);

    CommandTarget* NextTarget() override { return document_; }

    virtual void OnInitialUpdate();
    virtual void OnUpdate(View* sender, const Hint& hint);
    // It became, or ceased to be, the view that commands go to.
    virtual void OnActivateView(bool active);

    // Printing and its preview come with the answer "at least one page". The painter's origin is the corner of the
    // printable area, its unit a point of the printer.
    virtual int GetPageCount(QPrinter&) { return 0; }
    virtual bool IsPrintable(); // asked after events: quick, even where the pages take long to lay out
    virtual void OnPrint(QPainter&, QPrinter&, int /*page*/) {}

private:
    friend class Document;
    void Print(QPrinter& printer);
    void OnFilePrint();
    void OnFilePrintPreview();

    QPointer<Document> document_;
};

} // namespace desktop
