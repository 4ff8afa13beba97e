/*
 * Ties a pane to its document and prints it page by page. Attach hands the view to the document,
 * and the destructor takes it off again if the document still lives. Both print commands use the
 * application's one printer: they name the job after the document, then open a dialog that leads
 * to Print, which asks GetPageCount and calls OnPrint for each page of the range.
 */
#include "desktop/View.h"

#include "desktop/Application.h"
#include "desktop/ChildFrame.h"

#include <QDir>
#include <QFileInfo>
#include <QPainter>
#include <QPrintDialog>
#include <QPrintPreviewDialog>
#include <QPrinter>

#include <algorithm>

namespace desktop {

View::View(QWidget* parent) : QWidget(parent) {
    setFocusPolicy(Qt::StrongFocus);
    const auto whenPrintable = [this](CommandState& state) { state.Enable(IsPrintable()); };
    OnCommand(
        FilePrint, [this] { OnFilePrint(); }, whenPrintable);
    OnCommand(
        FilePrintPreview, [this] { OnFilePrintPreview(); }, whenPrintable);
}

View::~View() {
    if (document_) document_->RemoveView(this);
}

// Null for a view outside a ChildFrame, and also while its frame is being destroyed: once
// ~ChildFrame is done, the cast finds none.
ChildFrame* View::GetFrame() const {
    for (QWidget* widget = parentWidget(); widget; widget = widget->parentWidget())
        if (auto* frame = dynamic_cast<ChildFrame*>(widget)) return frame;
    return nullptr;
}

void View::Attach(Document& document) { document.AddView(this); }

void View::OnInitialUpdate() { OnUpdate(nullptr, {}); }

void View::OnUpdate(View*, const Hint&) { update(); }

void View::OnActivateView(bool) {}

bool View::IsPrintable() { return GetPageCount(Application::Get().GetPrinter()) > 0; }

void View::Print(QPrinter& printer) {
    const int pages = GetPageCount(printer);
    // A 0 from the printer sets no limit. Of 5 pages, a range of 3 to 9 prints 3 to 5, and one of
    // 7 to 9 prints nothing.
    const int first = printer.fromPage() > 0 ? printer.fromPage() : 1;
    const int last = printer.toPage() > 0 ? std::min(printer.toPage(), pages) : pages;
    QPainter painter;
    if (!painter.begin(&printer)) {
        const QString file = printer.outputFileName();
        ShowBox(
            file.isEmpty()
                ? QStringLiteral("Nothing was printed: the printer \"%1\" can't be used.").arg(printer.printerName())
                : QStringLiteral("Nothing was printed: %1 can't be written.").arg(file));
        return;
    }
    for (int page = first; page <= last; ++page) {
        // Only between pages: a call after the last one would add an empty sheet.
        if (page > first) printer.newPage();
        // OnPrint may change the pen, the clipping or the transformation, and the next page must
        // not inherit that.
        painter.save();
        OnPrint(painter, printer, page);
        painter.restore();
    }
}

// In the printer's queue, and of a PDF file: that of another document lies beside the last one.
static void NamePrint(QPrinter& printer, const Document& document) {
    const QString title = document.GetTitle(), before = printer.docName(), file = printer.outputFileName();
    printer.setDocName(title);
    // The first print and a repeat under the same title keep the file that is set. If the last
    // document went to /a/Plan.pdf, the file Road.txt goes to /a/Road.pdf.
    if (before.isEmpty() || before == title || file.isEmpty()) return;
    // Only the title of a file has an extension: "Phase 1.2" has none.
    QString name = document.GetPathName().isEmpty() ? title : QFileInfo(title).completeBaseName();
    // A slash in a title would otherwise be taken for a folder.
    name.replace(QLatin1Char('/'), QLatin1Char('-'));
    printer.setOutputFileName(QFileInfo(file).dir().filePath(name + QStringLiteral(".pdf")));
}

void View::OnFilePrint() {
    QPrinter& printer = Application::Get().GetPrinter();
    if (document_) NamePrint(printer, *document_);
    QPrintDialog dialog(&printer, this);
    dialog.setMinMax(1, GetPageCount(printer));
    if (dialog.exec() == QDialog::Accepted) Print(printer);
}

void View::OnFilePrintPreview() {
    QPrinter& shared = Application::Get().GetPrinter();
    if (document_) NamePrint(shared, *document_);
    QPrintPreviewDialog dialog(&shared, this);
    // The dialog sends this again when its pages have to be drawn anew, as after a change of
    // paper, so Print can run several times for one preview.
    QObject::connect(&dialog, &QPrintPreviewDialog::paintRequested, this,
                     [this](QPrinter* printer) { Print(*printer); });
    dialog.exec();
}

} // namespace desktop
