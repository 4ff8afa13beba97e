/*
 * Ties a project's session to its windows, its calendar and the host. replaceSession() puts a
 * session in place with what hangs on it, the callbacks, the counting of time and the list of
 * solutions; DeleteContents() undoes this and has the session destroyed. openWindow() leaves a
 * subject for the new view to read, and tell() carries news to the host and the windows. Changes
 * of the calendar are framed by two lists of dates, whose differences are shown to the user.
 */
#include "scheduler/ui/session/QXUISession.h"

#include "desktop/Application.h"
#include "desktop/ChildFrame.h"
#include "desktop/DocumentTemplate.h"
#include "desktop/View.h"
#include "scheduler/model/IQXVM.h"
#include "scheduler/ui/common/commands.h"
#include "scheduler/ui/common/text.h"
#include "scheduler/ui/session/ProjectHost.h"
#include "scheduler/ui/session/QXUIConstrTextView.h"
#include "scheduler/ui/session/QXUIDescrView.h"
#include "scheduler/ui/session/editing.h"

#include <QFileInfo>
#include <QLineEdit>

#include <algorithm>
#include <utility>

QXUISession::QXUISession(ProjectHost& host) : host_(host) {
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
    // IsModified() counts a text still being typed in a cell, so Save is on before the cell is
    // left.
    OnCommand(
        cmdSave, [this] { saveProject(false); },
        [this](desktop::CommandState& state) { state.Enable(IsModified() && !isSearching()); });
}

// A document that never opened closes here; any other has given its session back long before.
QXUISession::~QXUISession() {
    // The search must have ended before its project is destroyed.
    stopSearch();
    QXUISession::DeleteContents();
}

bool QXUISession::isActive() const { return host_.getActiveProject() == this; }

// Sessions ----------------------------------------------------------------------------------------------------------

void QXUISession::adopt(IQXSession& session) {
    replaceSession(session);
    updateTitle();
    host_.addSessionToWorkspace(*this);
    // Last, so the document takes the project's own state whatever the steps before did to the
    // flag.
    SetModified(session.getProject().isModified());
}

// The title is the main job's name, wherever the project comes from.
void QXUISession::SetPathName(const QString&, bool) { updateTitle(); }

void QXUISession::updateTitle() {
    if (session_) SetTitle(nameOf(&getProject()->getMainJob()));
}

void QXUISession::setInfinityTexts() {
    TIValueFormat& format = session_->getFormat();
    format.minusInfinityText = "-INF";
    format.plusInfinityText = "INF";
    format.separator = " - ";
}

void QXUISession::replaceSession(IQXSession& session) {
    IQXProject* before = getProject();
    // Must come while session_ is still the old one, to which handler_ belongs.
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
    // Last, when everything here points to the new project. The old one must still exist, since it
    // is handed over by reference; with a first session there is none.
    if (before) remapObjects(*before, *getProject());
}

void QXUISession::registerCallbacks() { handler_ = session_->registerNotification(onNotification, this, true); }

void QXUISession::unregisterCallbacks() {
    // Without a session there is nothing to undo, which lets a first replaceSession() and a
    // repeated DeleteContents() pass.
    if (session_) session_->unregisterNotification(handler_);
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
    const desktop::WaitCursor waiting; // charts of thousands of jobs take their time
    subject_ = subject;
    from.InitialUpdateFrame(from.CreateNewFrame(*this), *this);
    // The view has read the subject by now; cleared, it can't hand a later reader an object that
    // is gone.
    subject_ = {};
}

void QXUISession::comeUp() {
    const std::vector<desktop::ChildFrame*> frames = GetFrames();
    frames.empty() ? openMultiview() : frames.front()->Activate();
}

void QXUISession::tell(const ModelHint& hint) {
    host_.follow(*this, hint);
    UpdateAllViews(nullptr, hint);
}

void QXUISession::openMultiview(IQXSolution* solution) {
    openWindow(host_.getMultiviewTemplate(), {solution, nullptr, solution != nullptr});
}

void QXUISession::openPERT(IQXSolution* solution, IQXJob* root) {
    openWindow(host_.getPERTTemplate(), {solution, root, solution != nullptr});
}

template <class Window>
void QXUISession::openText(desktop::DocumentTemplate& from, IQXObject& object, bool readOnly) {
    // Only views of the wanted kind are asked, so an open description doesn't stand in for a
    // constraint text. The first that agrees to show the object ends the loop.
    for (desktop::View* view : GetViews())
        if (auto* window = dynamic_cast<Window*>(view); window && window->comeUp(object, readOnly)) return;
    openWindow(from, {nullptr, &object, readOnly});
}

void QXUISession::openDescription(IQXObject& object, bool readOnly) {
    openText<QXUIDescrView>(host_.getDescriptionTemplate(), object, readOnly);
}

void QXUISession::openConstraintText(IQXStatement& statement, bool readOnly) {
    openText<QXUIConstrTextView>(host_.getConstraintTextTemplate(), statement, readOnly);
}

// A text that will not do keeps its window open.
bool QXUISession::CanCloseFrame(desktop::ChildFrame& frame) {
    desktop::OpenEditor* editor = desktop::Application::Get().GetOpenEditor();
    const auto* cell = dynamic_cast<const QWidget*>(editor);
    // The open editor belongs to the application, so only one inside this frame has to finish, and
    // its refusal keeps the frame open.
    if (cell && frame.isAncestorOf(cell) && !editor->EndEdit()) return false;
    auto* text = dynamic_cast<TextView*>(frame.GetActiveView());
    return !text || text->canCloseFrame();
}

// Working time -------------------------------------------------------------------------------------------------------

bool QXUISession::setCalendarUsage(const CalendarUsage& usage) {
    CalendarUsage chosen = usage;
    chosen.missed = false;
    chosen.origin = plainDate(usage.origin.date());
    if (!usage.file.isEmpty()) { // wherever it was typed; the name alone will do
        const QString whole = usage.file + QStringLiteral(".cld");
        // For "team", team.cld is taken when only that exists. If both exist, "team" wins; if
        // neither does, the name stays as typed and setUsage() decides.
        const bool isShort = !QFileInfo::exists(usage.file) && QFileInfo::exists(whole);
        chosen.file = QFileInfo(isShort ? whole : usage.file).absoluteFilePath();
    }
    const bool isUnitNew = chosen.unit != time_.getUsage().unit; // it has been agreed that all dates change
    // Compared before setUsage(), after which old and new would be equal. An equal usage is still
    // loaded and announced, but doesn't mark the workspace.
    const bool isNew = chosen != time_.getUsage();               // otherwise its file is read anew
    // An empty list makes sayWhatMoved() silent.
    const QStringList before = isUnitNew ? QStringList() : listPromisedDates();
    if (!time_.setUsage(chosen)) return false;
    if (isNew) host_.setWorkspaceModified(true);
    tell(News::Calendar);
    sayWhatMoved(before);
    return true;
}

// When consumable resources come, and what jobs may not change freely. In a confirmed plan that is each of their dates:
// not all are shown.
QStringList QXUISession::listPromisedDates() const {
    QStringList dates;
    if (!time_.usesCalendar()) return dates;
    const auto add = [&](const IQXJob& job, JobSlot time) {
        const IQXSlot& slot = *job.getSlots().getAt(time);
        const TIInt value = slot.getValue().asIInt();
        // A slot from 0 to infinity promises nothing and is left out; 0 to 40 and 5 to infinity
        // are listed.
        if (value.lo > 0 || !time_.isPlusInf(value.hi))
            dates << QStringLiteral("%1: %2 %3").arg(nameOf(&job), nameOf(&slot), time_.getValueText(slot, nullptr));
    };
    add(getProject()->getMainJob(), finishSlot); // it starts with the calendar
    for (const IQXQuantity& quantity : getProject()->getQuantities())
        for (const IQXBreak& intake : quantity.getBreaks())
            dates << nameOf(&quantity) + QStringLiteral(": ") + time_.timeIntervalText(intake.getTime(), vkTime, true);
    for (const IQXJob& job : getProject()->getJobs())
        for (const JobSlot time : {startSlot, finishSlot}) add(job, time);
    return dates;
}

void QXUISession::sayWhatMoved(const QStringList& before) const {
    const QStringList now = listPromisedDates(); // none without a calendar
    QStringList moved;
    // Entries are compared by position, which works because both lists are built in the same
    // order. With the calendar switched off the second is empty and nothing is reported.
    for (qsizetype i = 0; i < std::min(before.size(), now.size()); ++i)
        if (before[i] != now[i]) moved << before[i];
    if (moved.isEmpty()) return;
    const QString text = QStringLiteral("The times of %1 count working time, so dates have moved with the calendar. "
                                        "Correct those that were promised.");
    desktop::ShowBox(text.arg(GetTitle()) + listText("Before, they were:", moved), desktop::BoxIcon::Information);
}

void QXUISession::reloadCalendar() {
    const CalendarUsage& usage = time_.getUsage();
    if (!usage.used && !usage.missed) return;
    if (usage.missed) { // the user knows that already
        // A calendar that was missing is first tried on the side; while it can't be read or has no
        // working time, nothing changes and nothing is said.
        QXUICalendar calendar;
        QString failure;
        if (!calendar.read(usage.file, failure) || !calendar.hasWorkingTime()) return;
    }
    const QStringList before = listPromisedDates();
    // The usage itself stays as it was, so the workspace isn't marked as modified.
    time_.restoreUsage(usage);
    tell(News::Calendar);
    sayWhatMoved(before);
}

void QXUISession::setDigits(int absolute, int relative) {
    TIValueFormat& format = session_->getFormat();
    if (format.getAbsoluteDigits() == absolute && format.getRelativeDigits() == relative) return;
    format.setAbsoluteDigits(absolute);
    format.setRelativeDigits(relative);
    tell(News::Format);
    host_.setWorkspaceModified(true);
}

// Closing -----------------------------------------------------------------------------------------------------------

bool QXUISession::hasTypedCell() const {
    const auto* cell = dynamic_cast<const QLineEdit*>(desktop::Application::Get().GetOpenEditor());
    const std::vector<desktop::ChildFrame*> frames = GetFrames();
    // The editor may belong to another document, so one of this document's frames must hold it.
    return cell && cell->isModified() &&
           std::any_of(frames.begin(), frames.end(), [&](const auto* frame) { return frame->isAncestorOf(cell); });
}

// Open texts count as changes. One that will not do stays open, to be corrected.
bool QXUISession::SaveModified() {
    if (!isSearching()) {
        // Open editors get to store their text during this call. A cell that still holds a typed
        // one afterwards stops the closing; the base class comes last, when the stored texts
        // already count as changes.
        tell(News::CommitEdits);
        if (hasTypedCell()) return false;
    }
    return Document::SaveModified();
}

void QXUISession::OnCloseDocument() {
    stopSearch();
    forgetSearch();
    // From here on notifications are ignored, while the host and then the base class let go of the
    // document.
    ignoring_ = true;
    host_.removeSessionFromWorkspace(*this);
    Document::OnCloseDocument();
}

void QXUISession::DeleteContents() {
    // Done while session_ is still set, since without it the handler would stay registered.
    unregisterCallbacks();
    solutions_.clear();
    time_.setSession(nullptr);
    // session_ is null before the provider destroys the session, so whoever asks meanwhile gets no
    // project instead of a dying one.
    if (IQXSession* session = std::exchange(session_, nullptr)) session->getProvider().destroySession(*session);
}
