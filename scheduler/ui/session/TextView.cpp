#include "scheduler/ui/session/TextView.h"

#include "desktop/ChildFrame.h"
#include "desktop/commands.h"

#include <QAbstractTextDocumentLayout>
#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>
#include <QPainter>
#include <QPlainTextEdit>
#include <QPrinter>
#include <QVBoxLayout>

namespace {

// The toolkit crashes when there is nothing at all to paste.
class TextEdit : public QPlainTextEdit {
    void insertFromMimeData(const QMimeData* source) override {
        if (source && !source->formats().isEmpty()) QPlainTextEdit::insertFromMimeData(source);
    }
};

} // namespace

TextView::TextView() : edit_(new TextEdit) {
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(edit_);
    setFocusProxy(edit_);
    addEditCommands();
}

TextView::~TextView() = default;

void TextView::addEditCommands() {
    OnCommand(
        desktop::EditUndo, [this] { edit_->undo(); },
        [this](desktop::CommandState& state) {
            state.Enable(!edit_->isReadOnly() && edit_->document()->isUndoAvailable());
        });
    OnCommand(
        desktop::EditCut, [this] { edit_->cut(); },
        [this](desktop::CommandState& state) {
            state.Enable(!edit_->isReadOnly() && edit_->textCursor().hasSelection());
        });
    OnCommand(
        desktop::EditCopy, [this] { edit_->copy(); },
        [this](desktop::CommandState& state) { state.Enable(edit_->textCursor().hasSelection()); });
    OnCommand(
        desktop::EditPaste, [this] { edit_->paste(); },
        [this](desktop::CommandState& state) { state.Enable(edit_->canPaste()); });
}

void TextView::show(IQXObject& object, const QString& text, bool readOnly) {
    object_ = &object;
    subject_ = &object;
    readOnly_ = readOnly;
    edit_->setPlainText(text);
    // What is typed here counts as a change before it is taken over.
    connect(edit_, &QPlainTextEdit::modificationChanged, this, [this](bool modified) {
        if (modified && getSession()) getSession()->SetModified();
    });
    edit_->setReadOnly(readOnly || getSession()->isSearching());
    edit_->moveCursor(QTextCursor::End);
    updateTitle();
    // What a solution holds ends without a hint of its own, and never changes: the window goes by the solution.
    if (auto* solution = dynamic_cast<IQXSolution*>(object.getOwner())) {
        object_ = solution;
        titleStays_ = true;
    }
}

bool TextView::comeUp(const IQXObject& shown, bool readOnly) {
    if (!object_ || subject_ != &shown) return false;
    if (readOnly_ && !readOnly) {
        readOnly_ = false;
        edit_->setReadOnly(getSession()->isSearching());
    }
    if (GetFrame()->isMinimized()) GetFrame()->showNormal();
    GetFrame()->Activate();
    return true;
}

void TextView::setTitle(const QString& title) {
    if (desktop::ChildFrame* frame = GetFrame()) frame->setWindowTitle(title + QStringLiteral("[*]"));
}

void TextView::OnUpdate(desktop::View*, const desktop::Hint& about) {
    if (!object_) return;
    const ModelHint hint = ModelHint::of(about);
    if (hint.news == News::CommitEdits) {
        if (!readOnly_) commit();
    } else if (hint.news == News::Search) {
        edit_->setReadOnly(readOnly_ || getSession()->isSearching());
    } else if (hint.news == News::Replaced) {
        if (hint.object == object_) object_ = hint.other;
        if (hint.object == subject_) subject_ = hint.other;
    } else if (hint.news == News::Destroyed) {
        if (hint.object != object_) return;
        object_ = nullptr;
        if (desktop::ChildFrame* frame = GetFrame()) frame->Destroy();
    } else if (!titleStays_) {
        updateTitle();
    }
}

int TextView::GetPageCount(QPrinter& printer) {
    pages_ = std::make_unique<QTextDocument>();
    pages_->setDefaultFont(edit_->font());
    pages_->documentLayout()->setPaintDevice(&printer);
    pages_->setPageSize(printer.pageRect(QPrinter::DevicePixel).size());
    pages_->setPlainText(edit_->toPlainText());
    return pages_->pageCount();
}

void TextView::OnPrint(QPainter& painter, QPrinter&, int page) {
    const QRectF part(QPointF(0, (page - 1) * pages_->pageSize().height()), pages_->pageSize());
    painter.translate(-part.topLeft());
    painter.setClipRect(part);
    QAbstractTextDocumentLayout::PaintContext paper;
    paper.clip = part;
    paper.palette.setColor(QPalette::Text, Qt::black); // whatever the theme on the screen
    pages_->documentLayout()->draw(&painter, paper);
}
