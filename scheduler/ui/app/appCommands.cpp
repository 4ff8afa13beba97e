// The commands that need no window of their own: on files, the workspace, and whole projects.

#include "desktop/ChildFrame.h"
#include "desktop/DocumentTemplate.h"
#include "desktop/View.h"
#include "scheduler/ui/app/CMainFrame.h"
#include "scheduler/ui/app/QXUIApp.h"
#include "scheduler/ui/app/QXUIDoc.h"
#include "scheduler/ui/app/QXUITree.h"
#include "scheduler/ui/common/commands.h"
#include "scheduler/ui/common/text.h"
#include "scheduler/ui/dialogs/providerDialogs.h"
#include "scheduler/ui/session/QXUISession.h"
#include "scheduler/ui/session/dump.h"
#include "scheduler/ui/session/editing.h"

#include <QMessageBox>

#include <cstdio>
#include <fstream>

using desktop::CommandState;

QXUISession* QXUIApp::getSelectedProject() const {
    // The tree brings itself up to date before it answers, so asking for the state of a command
    // can already cause a refresh. Null means no workspace, or a selection outside the projects.
    return workspace_ ? getFrame()->getTree().getSelectedProject() : nullptr;
}

void QXUIApp::addSaving(desktop::CommandTarget& target) {
    // Both commands do the same. They are registered with the given target but work on the
    // application's workspace, which is looked up when they run, so they stay valid when another
    // workspace is opened.
    for (const int command : {int(cmdSaveWorkspace), int(desktop::FileSave)})
        target.OnCommand(
            command,
            [this] {
                if (workspace_) workspace_->DoFileSave();
            },
            [this](CommandState& state) { state.Enable(workspace_ && workspace_->IsModified()); });
}

void QXUIApp::addFileCommands() {
    const auto whenWorkspace = [this](CommandState& state) { state.Enable(workspace_); };

    OnCommand(desktop::FileNew, [this] { workspaceTemplate_->OpenDocumentFile(); });
    OnCommand(desktop::FileOpen, [this] { openDocument(*workspaceTemplate_); });
    OnCommand(cmdNewProject, [this] { multiviewTemplate_->OpenDocumentFile(); });
    // The constant stands in the place of a path and tells the template to open a project that
    // exists instead of making a new one.
    OnCommand(cmdOpenProject, [this] { multiviewTemplate_->OpenDocumentFile(QXUISession::existingProject); });
    OnCommand(cmdNewCalendar, [this] { calendarTemplate_->OpenDocumentFile(); });
    OnCommand(cmdOpenCalendar, [this] { openDocument(*calendarTemplate_); });
    OnCommand(
        cmdCloseWorkspace,
        [this] {
            // Saving comes first and can be refused; then the workspace stays open.
            if (workspaceTemplate_->SaveAllModified()) closeWorkspace();
        },
        whenWorkspace);
    addSaving(*this);
    OnCommand(
        cmdSaveWorkspaceAs, [this] { workspace_->DoSave({}); }, whenWorkspace);
    OnCommand(
        cmdSaveAll, [this] { workspace_->saveAll(); },
        [this](CommandState& state) {
            const auto isFree = [](const QXUISession* each) { return !each->isSearching(); };
            // One project that is searching blocks the command for all. A workspace without
            // projects passes this test, so it can be saved if it was itself modified.
            state.Enable(workspace_ && (workspace_->anyProjectModified() || workspace_->IsModified()) &&
                         std::all_of(workspace_->getSessions().begin(), workspace_->getSessions().end(), isFree));
        });
    OnCommand(
        cmdCloseAll, [this] { closeAllWindows(); }, [this](CommandState& state) { state.Enable(getActiveFrame()); });
    OnCommand(cmdDefaultProvider, [this] {
        // Without a choice the default stays as it was.
        if (const auto id = chooseDefaultProvider(vm_.getProviders(), getDefaultProviderId()))
            setDefaultProviderId(*id);
    });
    OnCommand(desktop::AppAbout, [this] { showAbout(); });
    OnCommand(
        cmdDumpModel, [this] { dumpModel(); },
        [this](CommandState& state) {
            // The dump goes through the whole model, so no project may be searching meanwhile.
            // Without a workspace there is none that could.
            state.Enable(!workspace_ || std::none_of(workspace_->getSessions().begin(), workspace_->getSessions().end(),
                                                     [](const QXUISession* each) { return each->isSearching(); }));
        });
    OnCommand(
        cmdTrace, [this] { toggleTrace(); }, [this](CommandState& state) { state.Enable(getActiveProject()); });
}

// The active project needn't be the one in front, and nobody shall change it without seeing it.
static void showActiveProject(QXUISession& project) {
    const QXUIApp& app = QXUIApp::get();
    const desktop::ChildFrame* front = app.getActiveFrame();
    const auto* shown = front ? dynamic_cast<const QXUISession*>(front->GetDocument()) : nullptr;
    // Nothing comes up if no project's window is in front, if the front one already shows this
    // project, or if it has no window to show. With a window of A in front and B active, adding a
    // job first brings up B.
    if (!shown || shown == &project || project.GetFrames().empty()) return;
    QXUITree& tree = app.getFrame()->getTree();
    // This is read before the window comes up, since that can take the focus away. Somebody
    // working in the tree can then go on there.
    const bool isInTree = tree.hasFocus();
    project.comeUp();
    if (isInTree) tree.setFocus();
}

void QXUIApp::addPair(int active, int selected, ProjectAction run, ProjectTest enabled) {
    // The inner functions copy find, run and enabled because they live on in the command table
    // after addPair has returned. The project isn't among the copies: it is looked up anew for
    // each run and each state.
    const auto add = [&](int command, QXUISession* (QXUIApp::*find)() const) {
        // Zero says that the action has no command for this side.
        if (command == 0) return;
        OnCommand(
            command,
            [this, find, run] {
                QXUISession* project = (this->*find)();
                if (!project) return;
                // A selected project needs no window in front, as the user sees it marked in the
                // tree.
                if (find == &QXUIApp::getActiveProject) showActiveProject(*project);
                run(*project);
            },
            [this, find, enabled](CommandState& state) {
                const QXUISession* project = (this->*find)();
                // An empty test lets every project pass. The tests themselves are never called
                // without a project.
                state.Enable(project && (!enabled || enabled(*project)));
            });
    };
    add(active, &QXUIApp::getActiveProject);
    add(selected, &QXUIApp::getSelectedProject);
}

void QXUIApp::addProjectCommands() {
    // The first of these is left empty on purpose, which addPair reads as no condition beyond
    // there being a project.
    const ProjectTest always, idle = [](const QXUISession&project) { return !project.isSearching(); };
    const ProjectTest searching = [](const QXUISession& project) { return project.isSearching(); };
    const ProjectTest hasSolutions = [](const QXUISession& project) {
        return !project.isSearching() && !project.getSolutions().empty();
    };
    const ProjectTest modified = [](const QXUISession& project) {
        return project.IsModified() && !project.isSearching();
    };
    // Turns an operation of the session that takes no arguments into the action that addPair
    // expects.
    const auto call = [](void (QXUISession::*operation)()) {
        return [operation](QXUISession& project) { (project.*operation)(); };
    };

    addPair(
        cmdSaveProject, 0, [](QXUISession& project) { project.saveProject(false); }, modified);
    addPair(
        cmdSave, 0, [](QXUISession& project) { project.saveProject(false); }, modified);
    addPair(
        cmdSaveProjectAs, 0, [](QXUISession& project) { project.saveProject(true); }, idle);
    addPair(
        cmdMultiview, cmdMultiviewSelected, [](QXUISession& project) { project.openMultiview(); }, always);
    addPair(
        cmdPERT, cmdPERTSelected, [](QXUISession& project) { project.openPERT(); }, always);
    // There is no command for the active project, for which this would change nothing.
    addPair(
        0, cmdSetActive, [this](QXUISession& project) { workspace_->setActive(&project); }, always);
    // The project handed over is ignored because detachProject asks the tree for the selected one
    // itself.
    addPair(
        0, cmdDetachProject, [this](QXUISession&) { detachProject(); }, always);

    // From here on most actions change the project, and these wait until no search is running in
    // it.
    addPair(cmdAddJob, cmdAddJobSelected, editing::addJob, idle);
    addPair(cmdAddResource, cmdAddResourceSelected, editing::addResource, idle);
    addPair(cmdAddDiscrete, cmdAddDiscreteSelected, editing::addDiscrete, idle);
    addPair(cmdAddQuantity, cmdAddQuantitySelected, editing::addQuantity, idle);
    addPair(cmdAddPool, cmdAddPoolSelected, editing::addResourcePool, idle);
    // The second argument is what the constraint is added to, here the project as a whole.
    addPair(
        cmdAddConstraint, cmdAddConstraintSelected,
        [](QXUISession& project) { editing::addConstraint(project, *project.getProject()); }, idle);
    addPair(cmdAddProfile, cmdAddProfileSelected, editing::addProfile, idle);
    addPair(cmdAddJobClass, cmdAddJobClassSelected, editing::addJobClass, idle);
    addPair(cmdAddResourceClass, cmdAddResourceClassSelected, editing::addResourceClass, idle);
    addPair(cmdAddDiscreteClass, cmdAddDiscreteClassSelected, editing::addDiscreteClass, idle);
    addPair(cmdAddQuantityClass, cmdAddQuantityClassSelected, editing::addQuantityClass, idle);
    addPair(cmdAddConstraintClass, cmdAddConstraintClassSelected, editing::addConstraintClass, idle);
    addPair(cmdAddVariable, cmdAddVariableSelected, editing::addVariable, idle);
    addPair(
        cmdAppendProject, cmdAppendProjectSelected, [](QXUISession& project) { project.appendProject(nullptr); }, idle);

    addPair(cmdRefine, cmdRefineSelected, call(&QXUISession::refine), idle);
    // The flag tells the two searches apart: false for subdefinite solutions, true for exact ones.
    addPair(
        cmdSubdefiniteSolutions, cmdSubdefiniteSolutionsSelected,
        [](QXUISession& project) { project.startSearch(false); }, idle);
    addPair(
        cmdExactSolutions, cmdExactSolutionsSelected, [](QXUISession& project) { project.startSearch(true); }, idle);
    // The reverse of the others: it can be chosen only while a search is running, so starting and
    // stopping are never both enabled for one project.
    addPair(cmdStopSearch, cmdStopSearchSelected, call(&QXUISession::stopSearch), searching);
    addPair(cmdDestroySolutions, cmdDestroySolutionsSelected, call(&QXUISession::destroySolutions), hasSolutions);

    addPair(cmdValuesFormat, cmdValuesFormatSelected, editing::editValuesFormat, idle);
    addPair(cmdCalendarUsage, cmdCalendarUsageSelected, editing::editCalendarUsage, always);
    // A project has its description and its properties in its main job, so both commands pass that
    // on. They stay available during a search.
    addPair(
        cmdProjectDescription, cmdProjectDescriptionSelected,
        [](QXUISession& project) { project.openDescription(project.getProject()->getMainJob()); }, always);
    addPair(
        cmdProjectProperties, cmdProjectPropertiesSelected,
        [](QXUISession& project) { editing::editProperties(project, &project.getProject()->getMainJob()); }, always);
}

// Who chooses a project or a calendar there gets it all the same.
void QXUIApp::openDocument(desktop::DocumentTemplate& kind) {
    const QString path =
        desktop::AskOpenFile({QStringLiteral("Open"), kind.GetTexts().FileFilter(), kind.GetTexts().extension, {}});
    if (path.isEmpty()) return;
    // The path decides here and not the command, so a calendar picked in the dialog for workspaces
    // goes to the application, which opens it as what it is. All other files go to the template
    // whose command was chosen.
    if (isProjectFile(path) || calendarTemplate_->MatchesPath(path))
        OpenDocumentFile(path);
    else
        kind.OpenDocumentFile(path);
}

void QXUIApp::detachProject() {
    // Needs a selected project. The command sees to that, since addPair runs nothing without one.
    QXUISession* project = getSelectedProject();
    if (desktop::ShowBox(desktop::GetText(txDetachProject) + project->GetTitle() + QStringLiteral("\"?"),
                         desktop::BoxIcon::Question, desktop::BoxButtons::YesNo) != desktop::BoxAnswer::Yes)
        return;
    // The search ends before the question about saving. If the user then refuses, the project
    // stays in the workspace, but its search doesn't go on.
    project->stopSearch();
    if (!project->SaveModified()) return;
    project->OnCloseDocument();
    // The workspace's list of projects is now another one, so it has to be saved too.
    if (workspace_) workspace_->SetModified();
}

// A window that refuses ends it.
void QXUIApp::closeAllWindows() {
    // Windows closed before the refusal stay closed.
    for (desktop::ChildFrame* frame : getFrame()->GetFrames())
        if (!frame->close()) return;
}

void QXUIApp::showAbout() {
    QMessageBox::about(getFrame(), QStringLiteral("About Scheduler"), QStringLiteral("Scheduler Version 2.4"));
}

void QXUIApp::dumpModel() {
    // The name is relative, so the dump lands in the current directory and replaces an earlier
    // one.
    std::ofstream out("tree.h");
    dumpVM(out, 0, vm_);
}

// One line for each notification on the standard error stream.
static void traceNotification(TQXActionType action, const IQXObject* object, TQXObjectType type, const IQXObject* other,
                              TQXObjectType otherType, void* data) {
    // The pointer is the session that toggleTrace passed when it registered this function.
    const auto& session = *static_cast<const IQXSession*>(data);
    std::fputs("--> ", stderr);
    // The widths keep the columns in line: a name of four letters gets ten blanks before it, and a
    // longer one than 14 isn't cut. A session without a name leaves the column out.
    if (!session.getName().isEmpty()) std::fprintf(stderr, "%14s", session.getName().str());
    std::fprintf(stderr, "%16s <%p> %s", session.getObjectTypeString(type).str(), static_cast<const void*>(object),
                 session.getActionTypeString(action).str());
    // Not every notification concerns a second object.
    if (other)
        std::fprintf(stderr, "%16s <%p>", session.getObjectTypeString(otherType).str(),
                     static_cast<const void*>(other));
    std::fputc('\n', stderr);
}

void QXUIApp::toggleTrace() {
    const bool wasOn = traced_;
    // The traced session may have ended meanwhile.
    for (IQXSession& session : vm_.getSessions())
        if (&session == traced_) session.unregisterNotification(traceHandler_);
    // If tracing was on, this only ends it, even when another project has become active; a second
    // call starts it there.
    traced_ = wasOn ? nullptr : getActiveProject()->getSession();
    // The session is passed along as the data that traceNotification casts back, and the handler
    // is kept because unregistering needs it.
    if (traced_) traceHandler_ = traced_->registerNotification(traceNotification, traced_, true);
}
