// Refining values and searching for schedules, and what becomes of these.

#include "scheduler/base/TError.h"
#include "scheduler/ui/app/CMainFrame.h"
#include "scheduler/ui/app/QXUIApp.h"
#include "scheduler/ui/app/QXUIDoc.h"
#include "scheduler/ui/app/QXUITree.h"
#include "scheduler/ui/session/QXUISession.h"
#include "scheduler/ui/text.h"

// With discrete resources the engine needs to know how far the plan can reach.
bool QXUISession::hasFinishEstimate() const {
    const IQXProject& project = *getProject();
    if (project.getDiscreteUsages().getCount() == 0) return true;
    const IQXSlot* finish = project.getMainJob().getSlots().getAt(finishSlot);
    if (finish && !time_.isPlusInf(finish->getValue().asIInt().hi)) return true;
    showText(txFinishMissing);
    return false;
}

void QXUISession::startSearch(bool exact) {
    start(exact ? ProjectSearch::Work::Exact : ProjectSearch::Work::Subdefinite);
}
void QXUISession::refine() { start(ProjectSearch::Work::Refine); }
void QXUISession::stopSearch() {
    if (isSearching()) search_.stop();
}

void QXUISession::start(ProjectSearch::Work work) {
    if (!session_ || !mayChange()) return;
    tell(News::CommitEdits);
    if (!hasFinishEstimate()) return;
    // Windows may still show the old solutions, so these end on this thread.
    destroySolutions();
    getLastError();
    search_.start(*session_, work);
    if (isSearching()) onSearchChanged();
}

void QXUISession::onSearchTick() {
    session_->checkNotifications(handler_);
    if (workspace_) workspace_->refreshTree();
    app_.getFrame()->showProgress();
}

void QXUISession::onSearchChanged() {
    tell(News::Search);
    if (workspace_) workspace_->refreshTree();
    app_.getFrame()->showProgress();
}

void QXUISession::onSearchEnded(const ProjectSearch::Outcome& outcome) {
    const bool refined = outcome.work == ProjectSearch::Work::Refine;
    if (refined) search_.forgetProgress(); // it leaves no schedules to count
    onSearchChanged();
    if (ignoring_) return;

    if (!outcome.failure.isEmpty()) {
        desktop::ShowBox(QStringLiteral("The calculation of %1 ended early: %2").arg(GetTitle(), outcome.failure),
                         desktop::BoxIcon::Error);
        return;
    }
    if (!refined)
        app_.getFrame()->SetPrompt(GetTitle() + QStringLiteral(": ") +
                                   (outcome.found > 0 ? getProgressText() : QStringLiteral("no schedule was found")));
    // Nobody should look for what was found.
    if (workspace_ && outcome.found > 0) app_.getFrame()->getTree().reveal(*solutions_.back());
    if (outcome.stopped) return;
    QApplication::beep();
    // A text that doesn't compile, or another thing that the user can mend.
    if (TErrorPtr error = outcome.succeeded ? nullptr : getLastError()) {
        showLastError(std::move(error));
        return;
    }
    if (refined) showText(outcome.succeeded ? txRefined : txContradictory, {}, desktop::BoxIcon::Information);
}

void QXUISession::noteCreatedSolution(IQXSolution& solution) {
    solutions_.push_back(&solution);
    if (isSearching()) search_.countSolution();
}

// Neither the tree nor the status bar counts schedules that are gone.
void QXUISession::forgetSearch() {
    if (search_.forgetProgress()) app_.getFrame()->SetPrompt();
}

// Solutions ---------------------------------------------------------------------------------------------------------

void QXUISession::destroySolutions() {
    if (!session_ || !mayChange()) return;
    const TQXAutoUpdate update(*getProject());
    forgetSearch();
    getProject()->initSolutions();
}

void QXUISession::chooseSolution(IQXSolution& solution) {
    if (!mayChange()) return;
    const desktop::WaitCursor waiting;
    forgetSearch();
    session_->chooseSolution(solution);
}

void QXUISession::openSolutionAsProject(IQXSolution& solution) {
    if (!mayChange()) return;
    const desktop::WaitCursor waiting;
    auto* made = static_cast<QXUISession*>(app_.getMultiviewTemplate().CreateNewDocument());
    IQXSession& session = session_->createSolution(solution);
    const dstring name = getProject()->getMainJob().getName() + "_" + solution.getName();
    if (!session.getProject().getMainJob().setName(name)) showRefusal();
    session.getFormat() = session_->getFormat();
    made->unplaced_ = true;
    made->time_.restoreUsage(time_.getUsage());
    made->adopt(session);
    made->SetModified();
    made->openMultiview();
}
