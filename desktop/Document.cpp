/*
 * Carries a document from opening through changes and saving to its close, and keeps its windows'
 * titles in step. Commands and closing windows go through SaveModified, which leads to DoFileSave
 * and DoSave when the user wants to save. DoSave settles the target, checks for conflicts, has
 * OnSaveDocument write it and then notes the new path or file time. Views enter and leave through
 * AddView and RemoveView, and when the last one goes the document closes itself unless
 * livesWithoutViews is set.
 */
#include "desktop/Document.h"

#include "desktop/Application.h"
#include "desktop/Archive.h"
#include "desktop/Boxes.h"
#include "desktop/ChildFrame.h"
#include "desktop/DocumentTemplate.h"
#include "desktop/MainFrame.h"
#include "desktop/View.h"
#include "desktop/files.h"

#include <QBuffer>
#include <QFile>
#include <QFileInfo>

#include <algorithm>

namespace desktop {

Document::Document() {
    OnCommand(FileClose, [this] {
        if (SaveModified()) OnCloseDocument();
    });
    OnCommand(FileSave, [this] { DoFileSave(); });
    // An empty path makes DoSave ask for a name.
    OnCommand(FileSaveAs, [this] { DoSave({}); });
}

Document::~Document() = default;

void Document::SetTitle(const QString& title) {
    title_ = title;
    for (ChildFrame* frame : GetFrames()) frame->UpdateTitle();
}

void Document::SetPathName(const QString& path, bool addToRecent) {
    path_ = path;
    // MayReplaceFile compares this with the file's time at the next save to notice a change from
    // outside.
    fileTime_ = QFileInfo(path).lastModified();
    SetTitle(QFileInfo(path).fileName());
    if (addToRecent) Application::Get().GetProfile().AddRecentFile(path);
}

void Document::SetModified(bool modified) {
    if (modified_ == modified) return;
    modified_ = modified;
    for (ChildFrame* frame : GetFrames()) frame->UpdateTitle();
}

std::vector<ChildFrame*> Document::GetFrames() const {
    std::vector<ChildFrame*> frames;
    for (const View* view : views_) {
        ChildFrame* frame = view->GetFrame();
        // Several views may share a frame, which is listed once, at the place of its first view.
        // ChildFrame numbers its titles by this order.
        if (frame && std::find(frames.begin(), frames.end(), frame) == frames.end()) frames.push_back(frame);
    }
    return frames;
}

void Document::UpdateAllViews(View* sender, const Hint& hint) {
    // A view may open or close others while it follows.
    const std::vector<View*> views = views_;
    for (View* view : views)
        if (view != sender && std::find(views_.begin(), views_.end(), view) != views_.end())
            view->OnUpdate(sender, hint);
}

void Document::AddView(View* view) {
    views_.push_back(view);
    view->document_ = this;
    OnChangedViewList();
}

void Document::RemoveView(View* view) {
    // A view that has left already changes nothing, so a repeated call can't set off the closing
    // in OnChangedViewList again.
    if (std::erase(views_, view) > 0) OnChangedViewList();
}

void Document::OnChangedViewList() {
    if (views_.empty() && !closing_ && !livesWithoutViews) {
        OnCloseDocument();
        return;
    }
    for (ChildFrame* frame : GetFrames()) frame->UpdateTitle();
}

bool Document::OnNewDocument() {
    DeleteContents();
    // Without a path the next save asks for a name.
    path_.clear();
    SetModified(false);
    return true;
}

static QString WhyNot(const ArchiveError& error) {
    switch (error.cause) {
    case ArchiveError::Cause::BadIndex:
        return QStringLiteral("It has another format.");
    case ArchiveError::Cause::EndOfFile:
        return QStringLiteral("It is damaged: it ends too early.");
    default:
        return QString::fromStdString(error.what());
    }
}

bool Document::OnOpenDocument(const QString& path) {
    QFile file(path);
    if (const QString reason = OpenForReading(file); !reason.isEmpty()) {
        ShowBox(QStringLiteral("%1 can't be opened. %2").arg(path, reason));
        return false;
    }
    // Comes after the file has been opened, so one that can't be opened leaves the present
    // contents alone.
    DeleteContents();
    try {
        Archive archive(file, Archive::Mode::Load, path);
        Serialize(archive);
    } catch (const ArchiveError& error) {
        // Reading may have stopped halfway; what was loaded until then must not remain as a
        // document.
        DeleteContents();
        // Without a cause the reader has already told the user.
        if (error.cause != ArchiveError::Cause::None)
            ShowBox(QStringLiteral("%1 can't be opened. %2").arg(path, WhyNot(error)));
        return false;
    }
    SetModified(false);
    return true;
}

bool Document::OnSaveDocument(const QString& path) {
    // Everything is serialized into memory first, so an error in Serialize comes before the file
    // on disk is touched.
    QBuffer content;
    content.open(QIODevice::WriteOnly);
    Archive archive(content, Archive::Mode::Store, path);
    Serialize(archive);
    if (const QString reason = WriteFile(path, content.data()); !reason.isEmpty()) {
        ShowBox(QStringLiteral("%1 can't be saved. %2").arg(path, reason));
        return false;
    }
    // Runs only after a successful write; a failed one leaves the document modified, and closing
    // it will ask again.
    SetModified(false);
    return true;
}

void Document::Serialize(Archive&) {}

void Document::OnCloseDocument() {
    if (closing_) return;
    // Must be set before the frames go: destroying them removes the views, and the last removal
    // would otherwise start a second close from OnChangedViewList.
    closing_ = true;
    for (ChildFrame* frame : GetFrames()) frame->Destroy();
    DeleteContents();
    if (template_) template_->RemoveDocument(this);
}

bool Document::CanCloseFrame(ChildFrame& frame) {
    const std::vector<ChildFrame*> frames = GetFrames();
    // Also true when there are no frames at all, so the document is then treated as having its
    // last window closed.
    const bool isLast = std::all_of(frames.begin(), frames.end(), [&](ChildFrame* other) { return other == &frame; });
    // The order matters: with two windows open, closing one asks nothing. The question comes just
    // with the last one, and a cancelled or failed save keeps it open.
    return !isLast || livesWithoutViews || SaveModified();
}

// Its window comes up first, so that one sees what is asked about.
bool Document::SaveModified() {
    if (!IsModified()) return true;
    const std::vector<ChildFrame*> frames = GetFrames();
    const MainFrame* main = Application::Get().GetMainFrame();
    const bool isInFront = main && std::find(frames.begin(), frames.end(), main->GetActiveFrame()) != frames.end();
    if (!frames.empty() && !isInFront) frames.front()->Activate();
    const QString name = path_.isEmpty() ? title_ : path_, stake = GetStake();
    const QString question = QStringLiteral("Save changes to %1?").arg(name) + (stake.isEmpty() ? stake : '\n' + stake);
    switch (ShowBox(question, BoxIcon::Question, BoxButtons::YesNoCancel)) {
    case BoxAnswer::Yes:
        // Cancelling the file box makes this false too, so whoever wanted to close the document
        // stops as well.
        return DoFileSave();
    case BoxAnswer::No:
        return true;
    default:
        return false;
    }
}

// A file that may only be read, or whose folder may, is left alone: the changes go elsewhere.
bool Document::DoFileSave() {
    const QFileInfo file(path_);
    const bool isReadOnly = file.exists() && !(file.isWritable() && QFileInfo(file.path()).isWritable());
    // A document without a path gets here too, as no such file exists, and DoSave then asks for a
    // name.
    if (!isReadOnly) return DoSave(path_);
    ShowBox(
        QStringLiteral("You may only read %1. Save your changes under another name or in another folder.").arg(path_));
    return DoSave({});
}

// On a shared disk somebody else may have saved the same file.
bool Document::MayReplaceFile() const {
    const QFileInfo file(path_);
    // A file that has vanished holds nobody's changes, so it is written again without a question.
    if (!file.exists() || file.lastModified() == fileTime_) return true;
    const QString question = QStringLiteral("Somebody else has changed %1 since you opened it. Your save would undo "
                                            "those changes. Save all the same?");
    return ShowBox(question.arg(path_), BoxIcon::Warning, BoxButtons::YesNo) == BoxAnswer::Yes;
}

// An empty path asks the user for a name. The document's own path is taken without asking whether
// to replace it, and another path is settled first. False means that nothing was saved, be it
// through cancelling, a conflict or a failed write.
bool Document::DoSave(const QString& path) {
    FileQuestion question{QStringLiteral("Save As"), {}, {}, path_.isEmpty() ? title_ : path_};
    if (template_) {
        question.filter = template_->GetTexts().FileFilter();
        question.extension = template_->GetTexts().extension;
    }
    QString target = path;
    if (path.isEmpty())
        target = AskSaveFile(question);
    else if (path != path_)
        target = SettleFileName(path, question);
    if (target.isEmpty()) return false;
    // Two open documents on one path would overwrite each other's changes. Choosing the document's
    // own file finds this very document, which is allowed.
    if (const Document* other = template_ ? template_->FindDocument(target) : nullptr; other && other != this) {
        ShowBox(QStringLiteral("%1 is open in another window. Close that first, or choose another name.").arg(target));
        return false;
    }
    // Applies as well when Save As leads back to the document's own file.
    if (target == path_ && !MayReplaceFile()) return false;
    if (!OnSaveDocument(target)) return false;
    // Takes over the time of our own write; with the old one, the next save would blame somebody
    // else for it. A new path goes through SetPathName, which also updates the title and the
    // recent files.
    if (target == path_)
        fileTime_ = QFileInfo(path_).lastModified();
    else
        SetPathName(target);
    return true;
}

} // namespace desktop
