// Refining values and searching for schedules, and what becomes of these.

#include "scheduler/ui/app/CMainFrame.h"
#include "scheduler/ui/app/QXUIApp.h"
#include "scheduler/ui/app/QXUIDoc.h"
#include "scheduler/ui/app/QXUITree.h"
#include "scheduler/ui/session/QXUISession.h"
#include "scheduler/ui/text.h"

#include <algorithm>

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

namespace {

// Texts of constraints that the calculation had to do without; the first ones, in a long list.
QString leftOutText(const std::vector<TQXOutcome::LeftOut>& leftOut) {
    constexpr std::size_t most = 10;
    if (leftOut.empty()) return {};
    QString text = QStringLiteral("\n\nThese texts can't be used and were left out:");
    for (std::size_t i = 0; i < std::min(leftOut.size(), most); ++i)
        text += QStringLiteral("\n%1: %2").arg(toQString(leftOut[i].name), toQString(leftOut[i].reason).trimmed());
    if (leftOut.size() > most) text += QStringLiteral("\nand %1 more").arg(leftOut.size() - most);
    return text;
}

// For the status bar, after a search
QString resultOf(const ProjectSearch::Outcome& outcome) {
    if (outcome.result.end == TQXOutcome::End::Undecided)
        return QStringLiteral("there is nothing to search for; Refine says all");
    return QStringLiteral("no schedule was found");
}

} // namespace

void QXUISession::onSearchEnded(const ProjectSearch::Outcome& outcome) {
    using End = TQXOutcome::End;
    const auto& [end, reason, leftOut, preview] = outcome.result;
    const bool refined = outcome.work == ProjectSearch::Work::Refine;
    if (refined) search_.forgetProgress(); // it leaves no schedules to count
    onSearchChanged();
    if (ignoring_) return;
    dropPreview(preview);

    if (end == End::Failed) {
        const QString title = QStringLiteral("The calculation of %1 ended early: ").arg(GetTitle());
        desktop::ShowBox(title + toQString(reason) + leftOutText(leftOut), desktop::BoxIcon::Error);
        return;
    }
    if (!refined)
        app_.getFrame()->SetPrompt(GetTitle() + QStringLiteral(": ") +
                                   (outcome.found > 0 ? getProgressText() : resultOf(outcome)));
    // Nobody should look for what was found.
    if (workspace_ && !solutions_.empty()) app_.getFrame()->getTree().reveal(*solutions_.back());
    if (end == End::Stopped) return;
    QApplication::beep();
    if (refined || end == End::Contradictory) // who waited for a schedule shouldn't have to look for the reason
        showText(end == End::Contradictory ? txContradictory : txRefined, leftOutText(leftOut),
                 desktop::BoxIcon::Information);
    else if (!leftOut.empty())
        desktop::ShowBox(QStringLiteral("The search of %1 has ended.").arg(GetTitle()) + leftOutText(leftOut));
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
