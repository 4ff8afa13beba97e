// Where projects come from and go to: opening, saving and appending them.

#include "desktop/Application.h"
#include "desktop/files.h"
#include "scheduler/base/TError.h"
#include "scheduler/ui/common/text.h"
#include "scheduler/ui/dialogs/providerDialogs.h"
#include "scheduler/ui/session/ProjectHost.h"
#include "scheduler/ui/session/QXUISession.h"
#include "scheduler/ui/session/editing.h"
#include "scheduler/ui/session/exchangeCalendar.h"
#include "scheduler/ui/session/stores.h"

#include <algorithm>
#include <utility>

// Stands in for a path. OnOpenDocument compares with it and then lets the user choose a provider
// instead of opening a file.
const QString QXUISession::existingProject = QStringLiteral("Existing");

// Opening -----------------------------------------------------------------------------------------------------------

IQXSession* QXUISession::chooseProvider(bool requireWrite) {
    // The default provider is only a suggestion. An identifier of -1 means that there is none. For
    // writing it is looked up with the flags for creating and writing, so a default that can't do
    // both isn't suggested.
    IQXProvider* preset = nullptr;
    if (const int id = host_.getDefaultProviderId(); id != -1)
        preset = host_.getVM().findProvider(id, requireWrite ? pfCreate | pfWrite : 0, 0);
    return chooseSession(host_.getVM().getProviders(), preset, requireWrite, requireWrite ? GetTitle() : QString());
}

// Finds the workspace, then the session; what was made for a project that doesn't open goes again.
bool QXUISession::openPlace(const std::function<IQXSession*()>& open) {
    // No value means that the user cancelled. True means that a workspace was made just for this
    // project, and only such a workspace is closed again if the project doesn't open.
    const std::optional<bool> created = host_.chooseWorkspaceForProject();
    if (!created) return false;
    IQXSession* session = open();
    if (!session) {
        if (*created) host_.closeWorkspace();
        return false;
    }
    adopt(*session);
    // This comes after adopting, so that a workspace made for the project starts out as
    // unmodified.
    if (*created) host_.setWorkspaceModified(false);
    return true;
}

// The project of the workspace that is stored at that place. Of two, the last one saved would win.
QXUISession* QXUISession::findOpen(IQXSession& place) const {
    // Values are the same if their texts are equal, or if both name one file in different ways.
    // The second test is for file parameters only.
    const auto isSame = [](IQXParam& a, IQXParam& b) {
        const QString one = toQString(a.getValue()), other = toQString(b.getValue());
        return one == other || (a.getType() == patFile && desktop::IsSameFile(one, other));
    };
    const auto isThere = [&](const QXUISession* project) {
        // A project without a place of its own yet can't be found, whatever its parameters say.
        IQXSession* open = project->unplaced_ ? nullptr : project->session_;
        // A place without parameters matches nothing, so several projects that have none can be
        // open together. Parameters are compared by position, which relies on sessions of one
        // provider having the same list of them.
        if (!open || &open->getProvider() != &place.getProvider() || place.getParams().getCount() == 0) return false;
        for (int i = 0; i < place.getParams().getCount(); ++i)
            if (!isSame(*place.getParams().getAt(i), *open->getParams().getAt(i))) return false;
        return true;
    };
    const std::vector<QXUISession*> projects = host_.getProjects();
    const auto found = std::find_if(projects.begin(), projects.end(), isThere);
    return found == projects.end() ? nullptr : *found;
}

bool QXUISession::OnNewDocument() {
    return openPlace([this]() -> IQXSession* {
        IQXSession* session = nullptr;
        // The first provider that keeps projects in memory is taken without a question. The user
        // is asked only if there is none.
        for (IQXProvider& provider : host_.getVM().getProviders())
            if (!session && provider.getType() == prtMemory) session = &createSession(provider);
        if (!session) session = chooseProvider(true);
        if (!session) return nullptr;
        // Only this function knows the session so far, so it has to destroy it on failure;
        // openPlace sees just the null.
        if (!session->load()) {
            showRefusal();
            session->getProvider().destroySession(*session);
            return nullptr;
        }
        // A refused name is shown but doesn't stop the project from opening.
        if (!session->getProject().getMainJob().setName(toDstring(GetTitle()))) showRefusal();
        // Naming the main job is a change. Without this line an untouched new project would count
        // as modified.
        session->getProject().setModified(false);
        return session;
    });
}

// The path is that of a project's own file, or of a session file that says where the project is.
IQXSession* QXUISession::openFile(const QString& path) const {
    // A provider that recognizes the file gets the path as its first parameter. Otherwise the file
    // is read as a session file, which may fail and give null.
    IQXProvider* provider = findFileProvider(host_.getVM().getProviders(), path);
    IQXSession* session = provider ? &provider->createSession() : host_.getVM().openSession(toDstring(path));
    if (provider) session->getParams().getAt(0)->setValue(toDstring(path));
    if (session) calculateRanges(*session);
    return session;
}

// Makes a session and loads it, in a loop, because the user may correct a database's parameters
// and try again. Success is the only way out that keeps the session. The others leave the loop,
// destroy the session if there is one, and let openPlace undo its workspace.
bool QXUISession::OnOpenDocument(const QString& path) {
    const desktop::WaitCursor waiting; // boxes bring their own
    return openPlace([&]() -> IQXSession* {
        const bool isFile = path != existingProject;
        IQXSession* session = isFile ? openFile(path) : chooseProvider(false);
        if (!session && !isFile) return nullptr; // cancelled
        for (;;) {
            // This is checked in each round, since corrected parameters may now point to a project
            // that is open. That one comes to the front and this document isn't opened.
            if (QXUISession* open = session ? findOpen(*session) : nullptr) {
                open->comeUp();
                break;
            }
            // A missing session counts as a refusal, so a file that couldn't be opened gets the
            // same message as one that couldn't be loaded.
            const StoreAnswer answer = session ? loadFromStore(*session) : StoreAnswer::Refused;
            if (answer == StoreAnswer::Done) return session;
            // The user stopped the loading and needs no message.
            if (answer == StoreAnswer::Stopped) break;
            if (isFile) {
                showText(txSessionNotLoaded, QStringLiteral(" \"%1\".\n%2").arg(path, takeRefusal()),
                         desktop::BoxIcon::Information);
                break;
            }
            showRefusal();
            // With corrected parameters the loop starts again. If the user gives up, it ends here.
            // A file never gets this far.
            if (!correctDatabase(*session, false)) break;
        }
        if (session) session->getProvider().destroySession(*session);
        return nullptr;
    });
}

// Collects what open needs to bring the project back. It needs a session, which it doesn't check
// for. Parameters are kept by name, because open looks them up that way.
ProjectRecord QXUISession::getRecord() const {
    const TIValueFormat& format = session_->getFormat();
    const IQXProvider& provider = session_->getProvider();
    ProjectRecord record;
    record.usage = time_.getUsage();
    record.title = GetTitle();
    record.absoluteDigits = format.getAbsoluteDigits();
    record.relativeDigits = format.getRelativeDigits();
    record.providerId = provider.getID();
    record.providerName = toQString(provider.getName());
    for (IQXParam& param : session_->getParams())
        record.params.push_back({toQString(param.getName()), toQString(param.getValue()), param.getType() == patFile});
    return record;
}

// Opens a project from its record. With tells unset it fails without a message. A session that
// doesn't make it is destroyed here, so the document is left without one.
bool QXUISession::open(const ProjectRecord& record, bool tells) {
    IQXProvider* provider = host_.getVM().findProvider(record.providerId, 0, 0);
    if (!provider) {
        if (tells) showText(txProviderMissing, record.providerName);
        return false;
    }
    IQXSession& session = createSession(*provider);
    bool isAccepted = true;
    // Stored values are matched by name, and a name that the provider doesn't know is passed over.
    // After the first refused value no other is set, because the condition is tested before
    // setValue is called.
    for (const ProjectRecord::Param& stored : record.params)
        for (IQXParam& param : session.getParams())
            if (param.getName() == toDstring(stored.name))
                isAccepted = isAccepted && param.setValue(toDstring(stored.value));
    session.setName({});
    const QXUISession* const listed = findOpen(session);
    // Loading is tried only if the place isn't open already and its parameters were accepted.
    const StoreAnswer answer = listed || !isAccepted ? StoreAnswer::Refused : loadFromStore(session);
    if (answer != StoreAnswer::Done) {
        if (!tells)
            takeRefusal();
        else if (listed)
            desktop::ShowBox(
                QStringLiteral("%1 stands in this workspace twice. It opens once.").arg(listed->GetTitle()));
        else if (const QString refusal = takeRefusal(); !refusal.isEmpty())
            desktop::ShowBox(QStringLiteral("%1 isn't opened.\n%2").arg(record.title, refusal));
        provider->destroySession(session);
        return false;
    }
    // A project in memory has nothing stored to read its name from, so the title comes from the
    // record. That isn't a change by the user, hence the reset.
    if (provider->getType() == prtMemory) {
        session.getProject().getMainJob().setName(toDstring(record.title));
        session.getProject().setModified(false);
    }
    session.getFormat().setAbsoluteDigits(record.absoluteDigits);
    session.getFormat().setRelativeDigits(record.relativeDigits);
    adopt(session);
    // The calendar's usage belongs to the adopted project, so it is restored after adopt.
    time_.restoreUsage(record.usage);
    return true;
}

// Saving ------------------------------------------------------------------------------------------------------------

bool QXUISession::saveProject(bool ask) {
    // Saves to the project's own place, or to one the user chooses. The search is stopped and open
    // edits are taken over first, because both still change what is to be stored.
    if (!session_) return false;
    stopSearch();
    tell(News::CommitEdits);
    takeRefusal(); // a text with a mistake is stored as it is

    IQXProvider& provider = session_->getProvider();
    // Asking can't be avoided if the project has no place, lives in memory or came from a provider
    // that can't write. A plain save of a new project in memory therefore behaves like Save As.
    const bool needsPlace = ask || unplaced_ || provider.getType() == prtMemory || !provider.canWrite();
    // The warning comes before anything is written, and only when the project goes back into its
    // own exchange file. For a newly chosen one sayWhatIsLeftOut explains it afterwards.
    if (!needsPlace && provider.getID() == exchangeProvider && !mayLeaveOut()) return false;
    IQXSession* target = session_;
    if (needsPlace) {
        target = chooseProvider(true);
        if (!target) return false;
        const desktop::WaitCursor waiting;
        // The new place gets a copy; session_ stays in use until storing has succeeded.
        target->copyFrom(*session_);
    }
    const bool isExchange = target->getProvider().getID() == exchangeProvider;
    if (isExchange) describeCalendar(target->getProject(), time_);
    if (!store(*target)) {
        // Only a session made for this save is destroyed. The project keeps its old session and
        // stays modified.
        if (needsPlace) target->getProvider().destroySession(*target);
        return false;
    }
    // An export: the copy has served its purpose and the project keeps its session and its
    // modified state. The result is true for Save As, but false for a plain save, so that closing
    // doesn't go on as if the project were stored.
    if (needsPlace && isExchange && provider.getID() != exchangeProvider) { // so the project itself stays where it is
        target->getProvider().destroySession(*target);
        sayWhatIsLeftOut();
        return ask; // who closes the project still has to save it
    }
    if (needsPlace) {
        IQXSession* before = session_;
        // The windows are moved to the new session's objects first. Destroying the old session
        // before that would leave them with pointers to dead objects.
        replaceSession(*target);
        before->getProvider().destroySession(*before);
        unplaced_ = false;
        // The workspace records where its projects are, and this one has moved.
        host_.setWorkspaceModified(true);
    }
    getProject()->setModified(false);
    SetModified(false);
    if (isExchange) sayWhatIsLeftOut();
    return true;
}

// Tries until it succeeds, the user stops it or there is nothing to correct. It returns true only
// when the project was stored.
bool QXUISession::store(IQXSession& target) {
    const bool isElsewhere = &target != session_;
    for (;;) {
        // Another open project at the chosen place would be overwritten and could later overwrite
        // this one in turn, so it counts as a refusal. Its own place is allowed.
        const QXUISession* open = isElsewhere ? findOpen(target) : nullptr;
        if (open == this) open = nullptr;
        const StoreAnswer answer = open ? StoreAnswer::Refused : saveInStore(target);
        if (answer != StoreAnswer::Refused) return answer == StoreAnswer::Done;
        TErrorPtr refusal = getLastError();
        if (open)
            desktop::ShowBox(QStringLiteral("%1 is stored there, and open. Close it first, or choose another place.")
                                 .arg(open->GetTitle()));
        else if (!refusal || refusal->type != errMessage) // who chose to replace nothing knows it
            showText(txProjectNotSaved,
                     QStringLiteral(" \"%1\".\n%2").arg(GetTitle(), toQString(parseLastError(std::move(refusal)))));
        // Parameters can be corrected only for a newly chosen place. A refusal at the project's
        // own place ends the attempt.
        if (!isElsewhere || !correctDatabase(target, true)) return false;
    }
}

void QXUISession::sayWhatIsLeftOut() {
    // The exchange sets the flag and gives its former value at once, so the message appears once
    // for this project, and not at all after mayLeaveOut got a yes.
    if (std::exchange(knowsWhatIsLeftOut_, true)) return;
    desktop::ShowBox(QStringLiteral("Other planning programs read this file. It holds the jobs, their durations and "
                                    "order, and who does them.\nDeadlines, pools, goals and the like are left out: "
                                    "save the project in a file of its own, too."),
                     desktop::BoxIcon::Information);
}

// The file may come from another program, which keeps more in it than goes back.
bool QXUISession::mayLeaveOut() {
    // Only a yes is remembered. After a no the flag stays false, and the next save asks again.
    if (!knowsWhatIsLeftOut_)
        knowsWhatIsLeftOut_ =
            desktop::ShowBox(
                QStringLiteral("Other planning programs read this file. Your save leaves only the jobs in it, "
                               "their durations and order, and who does them: notes, progress, deadlines, "
                               "pools, goals and the like are lost.\n\nSave all the same? Otherwise use "
                               "Save As, and give the project a file of its own."),
                desktop::BoxIcon::Warning, desktop::BoxButtons::YesNo) == desktop::BoxAnswer::Yes;
    return knowsWhatIsLeftOut_;
}

bool QXUISession::isStoredIn(const QString& file) const {
    // Only a place described by a single parameter can be one file; a database with several is
    // never taken for one.
    if (!session_ || unplaced_ || session_->getParams().getCount() != 1) return false;
    const QString own = toQString(session_->getParams().getAt(0)->getValue());
    return !own.isEmpty() && desktop::IsSameFile(own, file);
}

// Writes the session under the given path. The name is set first because saving uses it, and the
// former one returns if saving doesn't succeed.
bool QXUISession::OnSaveDocument(const QString& path) {
    if (!session_) return false;
    const dstring before = session_->getName();
    session_->setName(toDstring(path));
    if (const StoreAnswer answer = saveInStore(*session_); answer != StoreAnswer::Done) {
        session_->setName(before);
        if (answer == StoreAnswer::Refused)
            showText(txSessionNotSaved, QStringLiteral(" \"%1\".\n%2").arg(path, takeRefusal()));
        return false;
    }
    SetModified(false);
    return true;
}

// Appending ---------------------------------------------------------------------------------------------------------

// What a project counts its times in, as far as that is known.
static std::optional<TimeUnit> unitOf(const IQXProject& project, const ProjectTime* time) {
    // With a calendar in use its unit counts. Otherwise it is what the project itself tells, which
    // may be nothing.
    return time && time->usesCalendar() ? time->getUsage().unit : getExchangeUnit(project);
}

// One that is open comes as its windows show it, whatever is stored.
void QXUISession::appendProject(IQXJob* target) {
    if (!mayChange()) return;
    IQXSession* other = chooseProvider(false);
    if (!other) return;
    QXUISession* const open = findOpen(*other);
    // A closed project is loaded from its store. An open one is copied from its session after its
    // windows have handed over their edits, so unsaved changes come along.
    const auto read = [&] {
        const desktop::WaitCursor waiting;
        if (!open) return loadFromStore(*other);
        open->tell(News::CommitEdits);
        return other->copyFrom(*open->session_) ? StoreAnswer::Done : StoreAnswer::Refused;
    };
    const auto isAgreed = [&] {
        const auto theirs = unitOf(other->getProject(), open ? &open->time_ : nullptr),
                   ours = unitOf(session_->getProject(), &time_);
        // An unknown unit on either side counts as agreement. The user is asked only if both are
        // known and differ, say hours against days, since numbers would then change their meaning.
        return !theirs || !ours || *theirs == *ours ||
               editing::agreesToUnit(nameOf(&other->getProject().getMainJob()), *theirs, *ours,
                                     QStringLiteral("Append it all the same?"));
    };
    const auto append = [&] {
        const desktop::WaitCursor waiting;
        return session_->appendFrom(*other, target);
    };
    // An open source must be changeable as well, because taking over its edits changes it.
    if (!open || open->mayChange()) {
        const StoreAnswer answer = read();
        // The order matters: units can be compared only once the other project has been read, and
        // nothing is appended before the user agrees. A failed read or append shows its refusal;
        // stopping or disagreeing says nothing.
        if (answer == StoreAnswer::Refused || (answer == StoreAnswer::Done && isAgreed() && !append())) showRefusal();
    }
    // The other session was only a source and is destroyed on every path that gets here. An open
    // project keeps its own session, which is a different one.
    other->getProvider().destroySession(*other);
    refreshViews();
}
