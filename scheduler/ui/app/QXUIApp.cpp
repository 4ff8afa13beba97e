/*
 * Runs the program from start to end: the constructor connects the session layer to this program's
 * boxes and texts and registers the kinds of documents, start makes the window and opens the given
 * files, and the destructor takes it all down. The state in the middle is workspace_, which is
 * null while no workspace is open; calls about projects are passed on to it and are skipped or
 * give an empty result without it. OpenDocumentFile tries open projects first, then project files,
 * then workspaces, and leaves the rest to the base class.
 */
#include "scheduler/ui/app/QXUIApp.h"

#include "desktop/ChildFrame.h"
#include "desktop/DocumentTemplate.h"
#include "desktop/View.h"
#include "scheduler/base/TError.h"
#include "scheduler/base/boxes.h"
#include "scheduler/ui/app/CMainFrame.h"
#include "scheduler/ui/app/QXUIDoc.h"
#include "scheduler/ui/app/QXUITree.h"
#include "scheduler/ui/calendar/QXUICalendarEditView.h"
#include "scheduler/ui/common/itemKinds.h"
#include "scheduler/ui/common/objectImages.h"
#include "scheduler/ui/common/text.h"
#include "scheduler/ui/common/texts.h"
#include "scheduler/ui/dialogs/knownPlaces.h"
#include "scheduler/ui/dialogs/providerDialogs.h"
#include "scheduler/ui/pert/CPERTChartView.h"
#include "scheduler/ui/session/QXUIConstrTextView.h"
#include "scheduler/ui/session/QXUIDescrView.h"
#include "scheduler/ui/session/QXUISession.h"
#include "scheduler/ui/views/QXUIMultiViewFrm.h"

#include <QFileInfo>
#include <QScreen>

namespace {

constexpr int recentWorkspaces = 4;
const QString settings = QStringLiteral("Settings"), defaultProvider = QStringLiteral("DefaultProviderID");

// Each list has seven fields parted by line breaks, and their order counts. The session and
// calendar lists begin with a line break because their first field is empty; without it the others
// would move up by one.
const char workspaceTexts[] = "Scheduler\nNonameWS\nWorkspace\nScheduler Workspace (*.qxw)\n.qxw\nScheduler\n"
                              "Scheduler Workspace";
const char sessionTexts[] = "\nNoname\nProject\nScheduler Session (*.qxs)\n.qxs\nScheduler\nScheduler Session";
const char calendarTexts[] =
    "\nNonameCalendar\nProject\nScheduler Calendar (*.cld)\n.cld\nScheduler\nScheduler Calendar";

// The libraries below know no windows: their boxes and texts come from here.
int showLibraryBox(void*, const dstring& text, const dstring&, unsigned short style) {
    using namespace desktop;
    // The style packs two choices into one number: 0x24, for example, splits into 0x4 for the
    // buttons and 0x20 for the icon.
    constexpr unsigned short buttonBits = 0xF, iconBits = 0xF0;
    const BoxButtons buttons = [&] {
        switch (style & buttonBits) {
        case boxOkCancel:
            return BoxButtons::OkCancel;
        case boxYesNoCancel:
            return BoxButtons::YesNoCancel;
        case boxYesNo:
            return BoxButtons::YesNo;
        case boxRetryCancel:
        // This set is shown as Retry and Cancel, so its caller gets neither abort nor ignore as an
        // answer.
        case boxAbortRetryIgnore:
            return BoxButtons::RetryCancel;
        default:
            return BoxButtons::Ok;
        }
    }();
    const BoxIcon icon = [&] {
        switch (style & iconBits) {
        case boxStop:
            return BoxIcon::Error;
        case boxQuestion:
            return BoxIcon::Question;
        case boxExclamation:
            return BoxIcon::Warning;
        default:
            return BoxIcon::Information;
        }
    }();
    switch (ShowBox(toQString(text), icon, buttons)) {
    case BoxAnswer::Cancel:
        return boxPressedCancel;
    case BoxAnswer::Yes:
        return boxPressedYes;
    case BoxAnswer::No:
        return boxPressedNo;
    case BoxAnswer::Retry:
        return boxPressedRetry;
    // Whatever is none of the answers above counts as OK.
    default:
        return boxPressedOk;
    }
}

} // namespace

QXUIApp::QXUIApp(int& argc, char** argv)
    : Application(argc, argv, QStringLiteral("Kelpmark"), QStringLiteral("Scheduler"), recentWorkspaces),
      vm_(IQXVM::create()) {
    addSchedulerTexts();
    setWindowIcon(objectImage(ikProject));
    // Both hooks are set before providers and messages are loaded, so that a box or text wanted
    // during loading already comes from here.
    setBoxFunction(showLibraryBox);
    setStringTable([](LibraryHandle, int id) { return toDstring(desktop::GetText(id)); });
    const dstring folder = toDstring(applicationDirPath());
    vm_.initProviders(folder);
    vm_.setPlaceQuestion(mayOpenPlace);
    loadMessages(folder, 0);
    addTemplates();
    addFileCommands();
    addProjectCommands();
}

QXUIApp::~QXUIApp() {
    // The workspace closes while window and session layer still stand, because closing it detaches
    // it from the main window and closes its projects.
    if (workspace_) workspace_->OnCloseDocument();
    // Documents give their sessions back before the session layer goes.
    sendPostedEvents();
    // Qt holds back objects that wait in deleteLater from the plain call at this point, so they
    // are asked for by type.
    sendPostedEvents(nullptr, QEvent::DeferredDelete);
    SetMainFrame(nullptr);
    setBoxFunction({});
    setStringTable({});
    vm_.finiProviders();
    // vm_ is a reference to what create gave, so nothing may use it after this. That is why it
    // comes last.
    IQXVM::destroy(vm_);
}

void QXUIApp::addTemplates() {
    using desktop::DocumentTemplate;
    using desktop::DocumentTexts;
    // One maker serves the description, constraint text, PERT and multiview templates: they show
    // the same kind of document and differ in view and frame.
    const auto session = [this] {
        auto made = std::make_unique<QXUISession>(*this);
        addSaving(*made);
        return made;
    };
    const auto calendar = [this] {
        auto made = std::make_unique<QXUICalendar>();
        // The open projects take over a calendar as soon as it has been saved, not while it is
        // being edited.
        made->onSaved = [this] { reloadCalendars(); };
        addSaving(*made);
        return made;
    };
    const auto sessionTemplate = [&](DocumentTemplate::MakeView view, DocumentTemplate::MakeFrame frame) {
        return &AddTemplate(std::make_unique<DocumentTemplate>(DocumentTexts::Parse(QString::fromLatin1(sessionTexts)),
                                                               session, std::move(view), std::move(frame)),
                            false);
    };
    // A workspace gets no view, as the tree shows it; QXUIDoc sets livesWithoutViews to match.
    workspaceTemplate_ = &AddTemplate(std::make_unique<QXUIWSTemplate>(
        DocumentTexts::Parse(QString::fromLatin1(workspaceTexts)), [] { return std::make_unique<QXUIDoc>(); },
        nullptr));
    descriptionTemplate_ = sessionTemplate([] { return std::make_unique<QXUIDescrView>(); }, makeNumberlessFrame);
    constraintTextTemplate_ =
        sessionTemplate([] { return std::make_unique<QXUIConstrTextView>(); }, makeNumberlessFrame);
    pertTemplate_ = sessionTemplate(makePERTChartView, makeNumberlessFrame);
    multiviewTemplate_ = sessionTemplate([] { return std::make_unique<desktop::View>(); }, makeMultiviewFrame);
    calendarTemplate_ = &AddTemplate(std::make_unique<DocumentTemplate>(
        DocumentTexts::Parse(QString::fromLatin1(calendarTexts)), calendar, makeCalendarEditView));
}

// A word that begins with "-d" asks for descriptions; a slash begins a path here.
bool QXUIApp::start(const QStringList& arguments) {
    QStringList files;
    for (const QString& argument : arguments) {
        // Case doesn't count, so "-D" works as well. Other words with a hyphen in front are passed
        // over silently; a file "-plan.qxs" has to be given as "./-plan.qxs".
        if (argument.startsWith(QLatin1String("-d"), Qt::CaseInsensitive))
            showsDescriptions_ = true;
        else if (!argument.startsWith(QLatin1Char('-')))
            files << argument;
    }
    // The window has to exist before a file is opened, since opening a workspace attaches it to
    // the window.
    SetMainFrame(std::make_unique<CMainFrame>());
    // Without a window manager nobody maximises it.
    getFrame()->resize(getFrame()->screen()->availableSize());
    getFrame()->showMaximized();
    // No files count as success. Otherwise one file that opens is enough for true, and |= doesn't
    // stop early, so the others are still tried.
    bool isReady = files.isEmpty();
    for (const QString& file : files) isReady |= OpenDocumentFile(file) != nullptr;
    return isReady;
}

QIcon QXUIApp::GetCommandIcon(int command) const { return commandIcon(command); }

// The cast holds because start sets a CMainFrame as the main frame.
CMainFrame* QXUIApp::getFrame() const { return static_cast<CMainFrame*>(GetMainFrame()); }
desktop::ChildFrame* QXUIApp::getActiveFrame() const { return GetMainFrame()->GetActiveFrame(); }
QXUISession* QXUIApp::getActiveProject() const { return workspace_ ? workspace_->getActive() : nullptr; }

// -1 stands for no provider chosen so far.
int QXUIApp::getDefaultProviderId() { return GetProfile().GetInt(settings, defaultProvider, -1); }
void QXUIApp::setDefaultProviderId(int id) { GetProfile().WriteInt(settings, defaultProvider, id); }

// Workspaces --------------------------------------------------------------------------------------------------------

std::optional<bool> QXUIApp::chooseWorkspaceForProject() {
    // False keeps the open workspace, true means a new one was made, and no value means it was
    // called off or failed. An open workspace without projects is used without a question.
    if (workspace_) {
        if (workspace_->getSessions().empty()) return false;
        const std::optional<bool> wantsNew = askNewWorkspace();
        if (!wantsNew || !*wantsNew) return wantsNew;
    }
    // Without a path this makes a new workspace. QXUIWSTemplate first asks about unsaved changes
    // and closes the old one; null comes back when the user cancels there.
    if (!workspaceTemplate_->OpenDocumentFile()) return std::nullopt;
    return true;
}

void QXUIApp::addSessionToWorkspace(QXUISession& session) {
    if (workspace_) workspace_->addSession(session);
}

void QXUIApp::closeWorkspace() { workspaceTemplate_->CloseAllDocuments(); }

void QXUIApp::removeSessionFromWorkspace(QXUISession& session) {
    if (workspace_) workspace_->removeSession(session);
}

void QXUIApp::setWorkspaceModified(bool modified) {
    if (workspace_) workspace_->SetModified(modified);
}

// The caller gets a list of its own, which stays whole when projects join or leave the workspace
// during a loop.
std::vector<QXUISession*> QXUIApp::getProjects() const {
    return workspace_ ? workspace_->getSessions() : std::vector<QXUISession*>();
}

void QXUIApp::follow(QXUISession& session, const ModelHint& hint) {
    if (workspace_) workspace_->follow(session, hint);
}

void QXUIApp::showProgress() {
    // The tree is refreshed only with a workspace, but the window is told in either case, so that
    // an old progress text goes away.
    if (workspace_) workspace_->refreshTree();
    getFrame()->showProgress();
}

void QXUIApp::reveal(const IQXObject& found) { getFrame()->getTree().reveal(found); }

void QXUIApp::reloadCalendars() {
    for (QXUISession* session : getProjects()) session->reloadCalendar();
}

bool QXUIApp::isProjectFile(const QString& path) const {
    return multiviewTemplate_->MatchesPath(path) || findFileProvider(vm_.getProviders(), path);
}

desktop::Document* QXUIApp::OpenDocumentFile(const QString& path) {
    // A project that is already open comes to the front instead of being opened twice.
    for (QXUISession* project : getProjects())
        if (project->isStoredIn(path)) {
            project->comeUp();
            return project;
        }
    // The absolute path keeps a relative one from the command line valid if the current folder
    // changes later.
    if (isProjectFile(path)) return multiviewTemplate_->OpenDocumentFile(QFileInfo(path).absoluteFilePath());
    // Cancelled is not the same as a file that can't be opened: that leaves the recent ones.
    if (workspaceTemplate_->MatchesPath(path) && QXUIDoc::isWorkspace(path) &&
        !workspaceTemplate_->FindDocument(path)) {
        // QXUIWSTemplate would ask as well, but its null would look like a file that can't be
        // opened. After this it finds nothing left to ask about or close. A workspace that is
        // already open skips this step.
        if (!workspaceTemplate_->SaveAllModified()) return nullptr;
        workspaceTemplate_->CloseAllDocuments();
    }
    return Application::OpenDocumentFile(path);
}

// Projects belong to the workspace, which asks for each of them.
bool QXUIApp::SaveAllModified() {
    // If the user cancels at the workspace, the calendars aren't asked about.
    return workspaceTemplate_->SaveAllModified() && calendarTemplate_->SaveAllModified();
}

void QXUIApp::CloseAllDocuments() {
    workspaceTemplate_->CloseAllDocuments();
    calendarTemplate_->CloseAllDocuments();
}
