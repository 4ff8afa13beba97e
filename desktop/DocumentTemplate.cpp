/*
 * Makes, opens and keeps the documents of one kind. OpenDocumentFile leads the way: it looks for a
 * document that has the file open, else adds an empty one to documents_, fills it from the file or
 * as a new one, and only then builds a window and gives its views their first update. documents_
 * owns the documents until RemoveDocument takes one out and leaves its deletion to the event loop.
 */
#include "desktop/DocumentTemplate.h"

#include "desktop/Application.h"
#include "desktop/ChildFrame.h"
#include "desktop/MainFrame.h"
#include "desktop/View.h"
#include "desktop/files.h"

#include <QFileInfo>
#include <QStringList>

#include <algorithm>
#include <utility>

namespace desktop {

// Missing lines become empty fields, and what follows the seventh is dropped. The lines must stand
// in the order of the struct's members.
DocumentTexts DocumentTexts::Parse(const QString& text) {
    QStringList fields = text.split('\n');
    while (fields.size() < 7) fields.append(QString());
    return {fields[0], fields[1], fields[2], fields[3], fields[4], fields[5], fields[6]};
}

// "Sketches (*.dpk)" becomes "Sketches (*.dpk);;All files (*)"; Qt's file dialogs part their
// filters at the two semicolons.
QString DocumentTexts::FileFilter() const {
    return filterName.isEmpty() ? QStringLiteral("All files (*)") : filterName + QStringLiteral(";;All files (*)");
}

DocumentTemplate::DocumentTemplate(DocumentTexts texts, MakeDocument makeDocument, MakeView makeView,
                                   MakeFrame makeFrame)
    : texts_(std::move(texts)),
      makeDocument_(std::move(makeDocument)),
      makeView_(std::move(makeView)),
      makeFrame_(std::move(makeFrame)) {}

DocumentTemplate::~DocumentTemplate() = default;

// A list of its own, so that callers can close documents while they walk through it.
std::vector<Document*> DocumentTemplate::GetDocuments() const {
    std::vector<Document*> documents;
    for (const auto& document : documents_) documents.push_back(document.get());
    return documents;
}

Document* DocumentTemplate::CreateNewDocument() {
    documents_.push_back(makeDocument_());
    documents_.back()->template_ = this;
    return documents_.back().get();
}

bool DocumentTemplate::Fill(Document& document, const QString& path) {
    const WaitCursor waiting;
    if (path.isEmpty()) {
        const auto isTaken = [this](const QString& title) { // by a document that was opened
            return std::any_of(documents_.begin(), documents_.end(),
                               [&](const auto& each) { return each->GetTitle() == title; });
        };
        QString title;
        // The counter only goes up, so numbers of closed documents don't come back. After Noname2
        // comes Noname3, or Noname4 if an open file has the title Noname3.
        do title = texts_.documentName + QString::number(++newDocuments_);
        while (isTaken(title));
        document.SetTitle(title);
        return document.OnNewDocument();
    }
    const QDateTime before = QFileInfo(path).lastModified(); // somebody else may save it while it loads
    if (!document.OnOpenDocument(path)) return false;
    // Only after reading succeeded, so that a file that failed to load doesn't get among the
    // recent ones.
    document.SetPathName(path);
    document.fileTime_ = before;
    return true;
}

Document* DocumentTemplate::OpenDocumentFile(const QString& path, bool visible) {
    // A second document of the same file would overwrite what the first one saves.
    if (Document* open = BringUp(path)) return open;
    Document* document = CreateNewDocument();
    try {
        if (Fill(*document, path)) {
            InitialUpdateFrame(CreateNewFrame(*document), *document, visible);
            return document;
        }
    } catch (...) {
        // The window may exist already when something throws, so the document closes together with
        // it. When Fill merely returns false there is no window yet, and removing the document is
        // enough.
        document->OnCloseDocument();
        throw;
    }
    RemoveDocument(document);
    return nullptr;
}

// The frame gets its content before the main frame takes it over. If that fails it is deleted
// here, and InitialUpdateFrame accepts the null.
ChildFrame* DocumentTemplate::CreateNewFrame(Document& document) {
    std::unique_ptr<ChildFrame> frame = makeFrame_ ? makeFrame_() : std::make_unique<ChildFrame>();
    if (!frame->OnCreateClient(document, *this)) return nullptr;
    return Application::Get().GetMainFrame()->AddFrame(std::move(frame));
}

void DocumentTemplate::InitialUpdateFrame(ChildFrame* frame, Document& document, bool visible) {
    if (!frame) return;
    // A copy, since a first update may add or remove views. Views in other windows of the document
    // are passed over: they had theirs.
    const std::vector<View*> views = document.GetViews();
    for (View* view : views)
        if (view->GetFrame() == frame) view->OnInitialUpdate();
    frame->UpdateTitle();
    if (visible) frame->Activate();
}

Document* DocumentTemplate::FindDocument(const QString& path) const {
    for (const auto& document : documents_)
        if (!document->GetPathName().isEmpty() && IsSameFile(document->GetPathName(), path)) return document.get();
    return nullptr;
}

// A document without a window is returned too; there is just nothing to activate.
Document* DocumentTemplate::BringUp(const QString& path) const {
    Document* open = path.isEmpty() ? nullptr : FindDocument(path);
    const std::vector<ChildFrame*> frames = open ? open->GetFrames() : std::vector<ChildFrame*>();
    if (!frames.empty()) frames.front()->Activate();
    return open;
}

// The test for an empty extension is needed because every path ends with an empty string.
bool DocumentTemplate::MatchesPath(const QString& path) const {
    return !texts_.extension.isEmpty() && path.endsWith(texts_.extension, Qt::CaseInsensitive);
}

// Stops at the first refusal; what was saved before that stays saved.
bool DocumentTemplate::SaveAllModified() {
    for (Document* document : GetDocuments())
        if (!document->SaveModified()) return false;
    return true;
}

void DocumentTemplate::CloseAllDocuments() {
    for (Document* document : GetDocuments()) document->OnCloseDocument();
}

void DocumentTemplate::RemoveDocument(Document* document) {
    const auto found = std::find_if(documents_.begin(), documents_.end(),
                                    [&](const std::unique_ptr<Document>& own) { return own.get() == document; });
    if (found == documents_.end()) return;
    // Erasing alone would delete the document at once, while callers may still be using it.
    found->release();
    documents_.erase(found);
    // Its windows were given up before and go first.
    QMetaObject::invokeMethod(
        document, [document] { document->deleteLater(); }, Qt::QueuedConnection);
}

} // namespace desktop
