#include "scheduler/ui/session/QXUISession.h"

#include "desktop/ChildFrame.h"
#include "scheduler/ui/app/CMainFrame.h"
#include "scheduler/ui/app/QXUIApp.h"
#include "scheduler/ui/app/QXUIDoc.h"
#include "scheduler/ui/app/QXUITree.h"
#include "scheduler/ui/app/commands.h"
#include "scheduler/ui/app/providerDialogs.h"
#include "scheduler/ui/session/TextView.h"
#include "scheduler/ui/session/editing.h"
#include "scheduler/ui/text.h"

#include <cfloat>
#include <climits>

const QString QXUISession::existingProject = QStringLiteral("Existing");

QXUISession::QXUISession(QXUIApp& app) : app_(app) {
    livesWithoutViews = true;
    const auto whenIdle = [this](desktop::CommandState& state) { state.Enable(session_ && !isSearching()); };
    const auto add = [&](int command, void (*operation)(QXUISession&)) {
        OnCommand(
            command, [this, operation] { operation(*this); }, whenIdle);
    };
    add(cmdDocumentAddJob, editing::addJob);
    add(cmdDocumentAddResource, editing::addResource);
    add(cmdDocumentAddDiscrete, editing::addDiscrete);
    add(cmdDocumentAddQuantity, editing::addQuantity);
    OnCommand(
        cmdSave, [this] { saveProject(false); },
        [this](desktop::CommandState& state) { state.Enable(IsModified() && !isSearching()); });
    OnCommand(
        desktop::FileSave, [this] { app_.saveWorkspace(); },
        [this](desktop::CommandState& state) { state.Enable(app_.isWorkspaceModified()); });
}

// A document that never opened closes here; any other has given its session back long before.
QXUISession::~QXUISession() {
    stopSearch();
    QXUISession::DeleteContents();
}

bool QXUISession::isActive() const { return workspace_ && workspace_->getActive() == this; }

// Opening -----------------------------------------------------------------------------------------------------------

IQXSession* QXUISession::chooseProvider(bool requireWrite) {
    IQXProvider* preset = nullptr;
    if (const int id = app_.getDefaultProviderId(); id != -1)
        preset = app_.getVM().findProvider(id, requireWrite ? pfCreate | pfWrite : 0, 0);
    return chooseSession(app_.getVM().getProviders(), preset, requireWrite);
}

// Finds the workspace, then the session; what was made for a project that doesn't open goes again.
bool QXUISession::openPlace(const std::function<IQXSession*()>& open) {
    const std::optional<bool> created = app_.chooseWorkspaceForProject();
    if (!created) return false;
    IQXSession* session = open();
    if (!session) {
        if (*created) app_.closeWorkspace();
        return false;
    }
    adopt(*session);
    if (*created) workspace_->SetModified(false);
    return true;
}

bool QXUISession::OnNewDocument() {
    return openPlace([this]() -> IQXSession* {
        IQXSession* session = nullptr;
        for (IQXProvider& provider : app_.getVM().getProviders())
            if (!session && provider.getType() == prtMemory) session = &createSession(provider);
        if (!session) session = chooseProvider(true);
        if (!session) return nullptr;
        if (!session->load()) {
            showRefusal();
            session->getProvider().destroySession(*session);
            return nullptr;
        }
        if (!session->getProject().getMainJob().setName(toDstring(GetTitle()))) showRefusal();
        session->getProject().setModified(false);
        return session;
    });
}

bool QXUISession::OnOpenDocument(const QString& path) {
    return openPlace([&]() -> IQXSession* {
        const bool isSessionFile = path != existingProject;
        IQXSession* session = isSessionFile ? app_.getVM().openSession(toDstring(path)) : chooseProvider(false);
        if (session && isSessionFile) calculateRanges(*session);
        if (session && session->load()) return session;
        if (isSessionFile)
            showText(txSessionNotLoaded, QStringLiteral(" \"%1\".\n%2").arg(path, takeRefusal()),
                     desktop::BoxIcon::Information);
        else if (session)
            showRefusal();
        if (session) session->getProvider().destroySession(*session);
        return nullptr;
    });
}

void QXUISession::adopt(IQXSession& session) {
    replaceSession(session);
    updateTitle();
    app_.addSessionToWorkspace(*this);
    SetModified(session.getProject().isModified());
}

// The title is the main job's name, wherever the project comes from.
void QXUISession::SetPathName(const QString&, bool) { updateTitle(); }

void QXUISession::updateTitle() {
    if (session_) SetTitle(nameOf(&getProject()->getMainJob()));
}

// Saving ------------------------------------------------------------------------------------------------------------

bool QXUISession::saveProject(bool ask) {
    if (!session_) return false;
    stopSearch();
    tell(News::CommitEdits);
    takeRefusal(); // a text with a mistake is stored as it is

    IQXProvider& provider = session_->getProvider();
    const bool needsPlace = ask || unplaced_ || provider.getType() == prtMemory || !provider.canWrite();
    IQXSession* target = session_;
    if (needsPlace) {
        target = chooseProvider(true);
        if (!target) return false;
        const desktop::WaitCursor waiting;
        target->copyFrom(*session_);
    }
    if (!target->save()) {
        const QString reason = takeRefusal();
        if (needsPlace) target->getProvider().destroySession(*target);
        showText(txProjectNotSaved, QStringLiteral(" \"%1\".\n%2").arg(GetTitle(), reason));
        return false;
    }
    if (needsPlace) {
        IQXSession* before = session_;
        replaceSession(*target);
        before->getProvider().destroySession(*before);
        unplaced_ = false;
        if (workspace_) workspace_->SetModified();
    }
    getProject()->setModified(false);
    SetModified(false);
    return true;
}

bool QXUISession::OnSaveDocument(const QString& path) {
    if (!session_) return false;
    const dstring before = session_->getName();
    session_->setName(toDstring(path));
    if (!session_->save()) {
        session_->setName(before);
        showText(txSessionNotSaved, QStringLiteral(" \"%1\".\n%2").arg(path, takeRefusal()));
        return false;
    }
    SetModified(false);
    return true;
}

// Open texts count as changes.
bool QXUISession::SaveModified() {
    if (!isSearching()) tell(News::CommitEdits);
    return Document::SaveModified();
}

// Sessions ----------------------------------------------------------------------------------------------------------

void QXUISession::setInfinityTexts() {
    TIValueFormat& format = session_->getFormat();
    format.minusInfinityText = "-INF";
    format.plusInfinityText = "INF";
    format.separator = " - ";
}

void QXUISession::replaceSession(IQXSession& session) {
    IQXProject* before = getProject();
    unregisterCallbacks();
    if (session_) {
        const TIValueFormat& chosen = session_->getFormat();
        session.getFormat().setAbsoluteDigits(chosen.getAbsoluteDigits());
        session.getFormat().setRelativeDigits(chosen.getRelativeDigits());
    }
    session_ = &session;
    time_.setSession(session_);
    setInfinityTexts();
    registerCallbacks();
    solutions_.clear();
    for (IQXSolution& solution : getProject()->getSolutions()) solutions_.push_back(&solution);
    if (before) remapObjects(*before, *getProject());
}

void QXUISession::registerCallbacks() { handler_ = session_->registerNotification(onNotification, this, true); }

void QXUISession::unregisterCallbacks() {
    if (session_) session_->unregisterNotification(handler_);
}

void QXUISession::appendProject(IQXJob* target) {
    if (!mayChange()) return;
    IQXSession* other = chooseProvider(false);
    if (!other) return;
    {
        const desktop::WaitCursor waiting;
        if (!other->load() || !session_->appendFrom(*other, target)) showRefusal();
    }
    other->getProvider().destroySession(*other);
    refreshViews();
}

bool QXUISession::mayChange() {
    if (!session_) return false;
    if (!isSearching()) return true;
    desktop::ShowBox(
        QStringLiteral("A calculation of %1 is running. Stop it first, or wait until it has ended.").arg(GetTitle()));
    return false;
}

// Windows -----------------------------------------------------------------------------------------------------------

void QXUISession::openWindow(desktop::DocumentTemplate& from, const WindowSubject& subject) {
    subject_ = subject;
    from.InitialUpdateFrame(from.CreateNewFrame(*this), *this);
    subject_ = {};
}

void QXUISession::openMultiview(IQXSolution* solution) {
    openWindow(app_.getMultiviewTemplate(), {solution, nullptr, solution != nullptr});
}

void QXUISession::openPERT(IQXSolution* solution, IQXJob* root) {
    openWindow(app_.getPERTTemplate(), {solution, root, solution != nullptr});
}

void QXUISession::openDescription(IQXObject& object, bool readOnly) {
    openWindow(app_.getDescriptionTemplate(), {nullptr, &object, readOnly});
}

// A text has a window of its own; one that shows the statement already comes to the front.
void QXUISession::openConstraintText(IQXStatement& statement, bool readOnly) {
    statementOpened_ = false;
    tell({News::EditStatement, statement});
    if (!statementOpened_) openWindow(app_.getConstraintTextTemplate(), {nullptr, &statement, readOnly});
}

bool QXUISession::CanCloseFrame(desktop::ChildFrame& frame) {
    auto* text = dynamic_cast<TextView*>(frame.GetActiveView());
    return !text || text->canCloseFrame();
}

// Working time -------------------------------------------------------------------------------------------------------

bool QXUISession::setCalendarUsage(const CalendarUsage& usage) {
    CalendarUsage chosen = usage;
    chosen.origin = plainDate(usage.origin.date());
    if (!time_.setUsage(chosen)) return false;
    if (workspace_) workspace_->SetModified();
    onCalendarChanged();
    return true;
}

void QXUISession::reloadCalendar() {
    if (!time_.usesCalendar()) return;
    time_.restoreUsage(time_.getUsage());
    onCalendarChanged();
}

void QXUISession::onCalendarChanged() {
    tell(News::Calendar);
    if (workspace_) workspace_->refreshTree();
}

// Closing -----------------------------------------------------------------------------------------------------------

void QXUISession::OnCloseDocument() {
    stopSearch();
    forgetSearch();
    ignoring_ = true;
    if (QXUIDoc* workspace = std::exchange(workspace_, nullptr)) workspace->removeSession(*this);
    Document::OnCloseDocument();
}

void QXUISession::DeleteContents() {
    unregisterCallbacks();
    solutions_.clear();
    time_.setSession(nullptr);
    if (IQXSession* session = std::exchange(session_, nullptr)) session->getProvider().destroySession(*session);
}
