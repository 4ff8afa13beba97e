/*
 * Keeps the projects of a workspace, stores them as a list of records and tells the tree what
 * changes. QXUIWSTemplate closes the old workspace, Serialize then opens project after project and
 * puts records that fail into missing_, and at the end the template attaches the workspace to the
 * window and opens the project windows. Projects report back through addSession, follow and
 * removeSession, so sessions_ can change during a loop; loops that open, save or close projects
 * therefore use a copy or take from the end.
 */
#include "scheduler/ui/app/QXUIDoc.h"

#include "desktop/Application.h"
#include "desktop/Archive.h"
#include "desktop/files.h"
#include "scheduler/ui/app/CMainFrame.h"
#include "scheduler/ui/app/QXUIApp.h"
#include "scheduler/ui/app/QXUITree.h"
#include "scheduler/ui/common/commands.h"
#include "scheduler/ui/common/text.h"
#include "scheduler/ui/session/QXUISession.h"

#include <QFile>

#include <algorithm>
#include <utility>

using desktop::ArchiveError;

namespace {

// These bytes begin the file. isWorkspace tests them before an open workspace is closed, and
// Serialize tests them again while reading.
const QByteArray magic = "SCHD";
constexpr int currentVersion = 6;
constexpr int versionWithExtraNumber = 5;
// The first is the highest count accepted from a file, the second the number of failed projects
// told singly before the rest are summed up.
constexpr int mostProjects = 1000, mostTold = 3;

} // namespace

// The template makes no view for a workspace, so it has to stay open with none.
QXUIDoc::QXUIDoc() { livesWithoutViews = true; }

void QXUIDoc::refreshTree() { QXUIApp::get().getFrame()->getTree().refreshSoon(); }

void QXUIDoc::SetTitle(const QString& title) {
    Document::SetTitle(title);
    refreshTree();
}

// Projects ----------------------------------------------------------------------------------------------------------

void QXUIDoc::setActive(QXUISession* session) {
    // Null is allowed, for a workspace whose last project has gone. Status bar and title show the
    // active project's search, so they follow.
    active_ = session;
    refreshTree();
    QXUIApp::get().getFrame()->showProgress();
}

void QXUIDoc::addSession(QXUISession& session) {
    // A project that is already listed changes nothing: neither the active project nor the
    // modified mark.
    if (std::find(sessions_.begin(), sessions_.end(), &session) != sessions_.end()) return;
    sessions_.push_back(&session);
    setActive(&session);
    SetModified();
    QXUIApp::get().getFrame()->getTree().revealProject(session);
}

// Called by a project that closes.
void QXUIDoc::removeSession(QXUISession& session) {
    // A project that isn't listed, or no longer, is ignored.
    if (std::erase(sessions_, &session) == 0) return;
    QXUIApp::get().getFrame()->getTree().forgetProject(session);
    // The first one left takes over: of A, B and C with B active, closing B makes A active.
    if (active_ == &session) setActive(sessions_.empty() ? nullptr : sessions_.front());
    refreshTree();
}

void QXUIDoc::follow(QXUISession& session, const ModelHint& hint) {
    // Projects of no interest here are those outside this workspace, since the tree doesn't list
    // them.
    if (hint.news == News::CommitEdits || std::find(sessions_.begin(), sessions_.end(), &session) == sessions_.end())
        return;
    QXUITree& tree = QXUIApp::get().getFrame()->getTree();
    // The tree lets go of an object, or takes the other in its place, before it is refreshed, so
    // that it doesn't go back to one that is gone.
    if (hint.news == News::Destroyed) tree.forget(*hint.object);
    if (hint.news == News::Replaced) tree.exchange(*hint.object, *hint.other);
    if (hint.news == News::Search) QXUIApp::get().getFrame()->showProgress();
    refreshTree();
    // focusWidget also names the tree when its window isn't active at the moment, for example
    // behind a dialog; hasFocus would be false then.
    if (hint.news == News::Added && tree.window()->focusWidget() == &tree) tree.select(*hint.object); // who adds there
}

void QXUIDoc::openProjectWindows() {
    for (QXUISession* session : std::vector(sessions_)) {
        session->openMultiview();
        IQXJob& mainJob = session->getProject()->getMainJob();
        if (QXUIApp::get().showsDescriptions() && !mainJob.getDescr().isEmpty()) session->openDescription(mainJob);
    }
}

bool QXUIDoc::anyProjectModified() const {
    return std::any_of(sessions_.begin(), sessions_.end(), [](const QXUISession* each) { return each->IsModified(); });
}

// Who leaves one project as it is still wants the others saved.
void QXUIDoc::saveAll() {
    for (QXUISession* session : std::vector(sessions_))
        if (session->IsModified() && !session->isSearching()) session->saveProject(false);
    // The workspace's own file comes last, so that its records can hold the places where the
    // projects have just been saved.
    if (IsModified()) DoFileSave();
}

// The file ----------------------------------------------------------------------------------------------------------

bool QXUIDoc::OnNewDocument() {
    QXUIApp::get().setWorkspace(this);
    return Document::OnNewDocument();
}

bool QXUIDoc::isWorkspace(const QString& path) {
    QFile file(path);
    // OpenForReading gives an empty text on success. A file shorter than the magic yields fewer
    // bytes and so doesn't match.
    return desktop::OpenForReading(file).isEmpty() && file.read(magic.size()) == magic;
}

bool QXUIDoc::OnOpenDocument(const QString& path) {
    missing_.clear();
    keepsMissing_ = false;
    if (!Document::OnOpenDocument(path)) return false;
    // Adding projects while reading sets the modified mark, so it is set anew here: what is open
    // differs from the file only if some project was left out.
    SetModified(!missing_.empty());
    return true;
}

bool QXUIDoc::OnSaveDocument(const QString& path) {
    // A project that failed at first may have been opened since; kept here as well, it would be
    // written twice.
    std::erase_if(missing_, [this](const ProjectRecord& record) {
        return std::any_of(sessions_.begin(), sessions_.end(),
                           [&](const QXUISession* open) { return open->getRecord().hasPlaceOf(record); });
    });
    if (!missing_.empty() && !keepsMissing_) {
        QStringList titles;
        for (const ProjectRecord& record : missing_) titles << record.title;
        const QString question = QStringLiteral("Take the projects that couldn't be opened out of the workspace? "
                                                "Otherwise it tries again next time.");
        // Only Yes drops the records. The answer holds for later saves too, until a file is opened
        // into this document again.
        keepsMissing_ = desktop::ShowBox(question + listText("They are:", titles), desktop::BoxIcon::Warning,
                                         desktop::BoxButtons::YesNo) != desktop::BoxAnswer::Yes;
        if (!keepsMissing_) missing_.clear();
    }
    return Document::OnSaveDocument(path);
}

void QXUIDoc::Serialize(desktop::Archive& archive) {
    if (archive.IsStoring()) {
        archive.WriteBytes(magic);
        archive.WriteInt(currentVersion);
        // The count covers both lists, because reading relies on it to know how many records
        // follow.
        archive.WriteInt(int(sessions_.size() + missing_.size()));
        for (const QXUISession* session : sessions_) session->getRecord().write(archive);
        for (const ProjectRecord& record : missing_) record.write(archive);
        return;
    }
    if (archive.ReadBytes(magic.size()) != magic)
        throw ArchiveError(ArchiveError::Cause::BadIndex, "this is no workspace file");
    const int version = archive.ReadInt();
    // This comes before the count is read, as nothing is known about the layout of a newer file.
    if (version > currentVersion) {
        showText(txWorkspaceTooNew);
        throw ArchiveError(ArchiveError::Cause::None, "the file is too new");
    }
    const int count = archive.ReadInt();
    // 1000 projects still pass, 1001 don't. The test stands before the loop, so a damaged count
    // can't start it.
    if (version < 1 || count < 0 || count > mostProjects)
        throw ArchiveError(ArchiveError::Cause::BadIndex, "the number of projects is out of range");
    // Only version 5 has this number; left unread, it would be taken for the start of the first
    // record.
    if (version == versionWithExtraNumber) archive.ReadInt();

    // Projects join through QXUIApp, which passes them to the current workspace, so this one has
    // to be set before the loop. The template sets it again afterwards, to null if opening failed.
    QXUIApp::get().setWorkspace(this);
    desktop::DocumentTemplate& projects = QXUIApp::get().getMultiviewTemplate();
    for (int i = 0; i < count; ++i) {
        const ProjectRecord record = ProjectRecord::read(archive, version);
        auto* session = static_cast<QXUISession*>(projects.CreateNewDocument());
        // The flag is true while fewer than three projects have failed. With five failures it is
        // false for the last two, and the box below reports 2.
        if (session->open(record, int(missing_.size()) < mostTold)) continue;
        projects.RemoveDocument(session);
        missing_.push_back(record);
    }
    if (const int untold = int(missing_.size()) - mostTold; untold > 0)
        desktop::ShowBox(
            QStringLiteral("%1 more projects of this workspace are left out: they can't be opened, or stand "
                           "in it twice.")
                .arg(untold));
}

// Closing -----------------------------------------------------------------------------------------------------------

bool QXUIDoc::SaveModified() {
    // The first refusal stops the closing; what was saved before it stays saved.
    for (QXUISession* session : std::vector(sessions_))
        if (!session->SaveModified()) return false;
    return Document::SaveModified();
}

// The projects' own files know nothing of calendars.
QString QXUIDoc::GetStake() const {
    QStringList dated;
    for (const QXUISession* session : sessions_)
        if (session->getTime().usesCalendar()) dated << session->GetTitle();
    if (dated.isEmpty()) return {};
    return QStringLiteral("It keeps the calendar usage of %1.").arg(dated.join(QStringLiteral(", ")));
}

void QXUIDoc::DeleteContents() {
    // A closing project may take itself out through removeSession or not, so its entry is erased
    // here in any case, or the loop wouldn't end. After OnCloseDocument the pointer is only
    // compared, since the project may be gone.
    while (!sessions_.empty()) {
        QXUISession* session = sessions_.back();
        session->OnCloseDocument();
        std::erase(sessions_, session);
    }
    active_ = nullptr;
}

void QXUIDoc::OnCloseDocument() {
    QXUIApp& app = QXUIApp::get();
    // Another workspace may have taken this one's place already, and that one must stay attached.
    if (app.getWorkspace() == this) {
        // This comes before attachWorkspace, which looks up the active project through the current
        // workspace. From here on closing projects find no workspace to leave, so DeleteContents
        // clears the list itself.
        app.setWorkspace(nullptr);
        app.getFrame()->attachWorkspace(nullptr);
    }
    Document::OnCloseDocument();
}

// The template ------------------------------------------------------------------------------------------------------

desktop::Document* QXUIWSTemplate::OpenDocumentFile(const QString& path, bool visible) {
    // A file that is none says so, and the open one stays.
    if (!path.isEmpty() && !QXUIDoc::isWorkspace(path)) return DocumentTemplate::OpenDocumentFile(path, visible);
    // Cancelling leaves the open workspace as it was. An empty path gets here too and makes a new
    // one.
    if (!SaveAllModified()) return nullptr;
    CloseAllDocuments();
    QXUIApp& app = QXUIApp::get();
    auto* workspace = static_cast<QXUIDoc*>(DocumentTemplate::OpenDocumentFile(path, visible));
    // Null after a failure, so that the program and the window don't hold on to a workspace that
    // never opened.
    app.setWorkspace(workspace);
    app.getFrame()->attachWorkspace(workspace);
    if (workspace) workspace->openProjectWindows();
    return workspace;
}
