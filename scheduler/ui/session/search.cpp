// Refining values and searching for schedules, on a thread of their own.
//
// The worker alone touches the session then. What it reports waits in the session and reaches the windows once a
// second, and when it has ended, on this thread.

#include "scheduler/ui/session/Search.h"
#include "scheduler/base/TError.h"
#include "scheduler/ui/app/CMainFrame.h"
#include "scheduler/ui/app/QXUIApp.h"
#include "scheduler/ui/app/QXUIDoc.h"
#include "scheduler/ui/app/QXUITree.h"
#include "scheduler/ui/text.h"

#include <QEventLoop>
#include <QThread>

#include <system_error>

#ifdef __linux__
#include <sys/resource.h>
#endif

namespace {

constexpr int tick = 1000; // milliseconds
constexpr int stopWait = 10;

// The windows go first. On Linux a priority belongs to the thread that asks for it.
void lowerPriority() {
#ifdef __linux__
    constexpr int belowNormal = 5;
    setpriority(PRIO_PROCESS, 0, belowNormal);
#endif
}

} // namespace

// With discrete resources the engine needs to know how far the plan can reach.
bool QXUISession::hasFinishEstimate() const {
    const IQXProject& project = *getProject();
    if (project.getDiscreteUsages().getCount() == 0) return true;
    const IQXSlot* finish = project.getMainJob().getSlots().getAt(finishSlot);
    if (finish && !isPlusInf(finish->getValue().asIInt().hi)) return true;
    showText(txFinishMissing);
    return false;
}

void QXUISession::startSearch(bool exact) { start(exact ? Work::Exact : Work::Subdefinite); }
void QXUISession::refine() { start(Work::Refine); }

void QXUISession::start(Work work) {
    if (!session_ || !mayChange()) return;
    tell(News::CommitEdits);
    if (!hasFinishEstimate()) return;
    // Windows may still show the old solutions, so these end on this thread.
    destroySolutions();
    getLastError();

    search_ = std::make_unique<Search>(work);
    Search& search = *search_;
    session_->setAbortProc(&search);
    session_->lockNotifications(-1);
    const auto run = [this, &search, session = session_] {
        lowerPriority();
        try {
            search.succeeded =
                search.work == Work::Refine ? session->calculate() : session->findSolutions(search.work == Work::Exact);
        } catch (...) {
            search.failure = std::current_exception();
        }
        search.done = true;
        QMetaObject::invokeMethod(this, &QXUISession::onSearchTick, Qt::QueuedConnection);
    };
    search.clock.start();
    searching_ = true;
    searchedBefore_ = true;
    try {
        search.worker = std::thread(run);
    } catch (const std::system_error&) {
        search.failure = std::current_exception();
        search.done = true;
        endSearch();
        return;
    }
    searchTimer_.start(tick);
    tell(News::Search);
    if (workspace_) workspace_->refreshTree();
    QXUIApp::get().getFrame()->showProgress();
}

void QXUISession::onSearchTick() {
    if (!search_) return;
    if (search_->done) {
        endSearch();
        return;
    }
    session_->checkNotifications(handler_);
    if (workspace_) workspace_->refreshTree();
    QXUIApp::get().getFrame()->showProgress();
}

void QXUISession::endSearch() {
    searchTimer_.stop();
    if (search_->worker.joinable()) search_->worker.join();
    session_->unlockNotifications(-1);
    session_->setAbortProc(nullptr);
    lastSearch_ = getSearchState();
    const std::unique_ptr<Search> ended = std::move(search_);
    searching_ = false;
    if (ended->work == Work::Refine) searchedBefore_ = false; // it leaves no schedules to count

    tell(News::Search);
    if (workspace_) workspace_->refreshTree();
    QXUIApp::get().getFrame()->showProgress();
    if (ignoring_) return;

    if (ended->failure) {
        QString reason = QStringLiteral("unknown error");
        try {
            std::rethrow_exception(ended->failure);
        } catch (const std::exception& error) {
            reason = QString::fromUtf8(error.what());
        } catch (...) {
        }
        desktop::ShowBox(QStringLiteral("The calculation of %1 ended early: %2").arg(GetTitle(), reason),
                         desktop::BoxIcon::Error);
        return;
    }
    if (ended->work != Work::Refine)
        QXUIApp::get().getFrame()->SetPrompt(
            GetTitle() + QStringLiteral(": ") +
            (lastSearch_.found > 0 ? getProgressText() : QStringLiteral("no schedule was found")));
    // Nobody should look for what was found.
    if (workspace_ && lastSearch_.found > 0) QXUIApp::get().getFrame()->getTree().reveal(*solutions_.back());
    if (ended->stopped) return;
    QApplication::beep();
    // A text that doesn't compile, or another thing that the user can mend.
    if (TErrorPtr error = ended->succeeded ? nullptr : getLastError()) {
        showLastError(std::move(error));
        return;
    }
    if (ended->work == Work::Refine)
        showText(ended->succeeded ? txRefined : txContradictory, {}, desktop::BoxIcon::Information);
}

void QXUISession::stopSearch() {
    if (!search_) return;
    search_->stopped = true;
    // Boxes of the worker and repaints still get their turn.
    QEventLoop loop;
    while (search_ && !search_->done) {
        loop.processEvents(QEventLoop::ExcludeUserInputEvents);
        QThread::msleep(stopWait);
    }
    if (search_) endSearch();
}

QXUISession::SearchState QXUISession::getSearchState() const {
    if (!search_) return lastSearch_;
    // The first solution holds the refined values.
    return {search_->clock.elapsed() / 1000, search_->steps, std::max(search_->created - 1, 0)};
}

QString QXUISession::getProgressText() const {
    if (!searchedBefore_) return {};
    const SearchState state = getSearchState();
    const auto two = [](qint64 number) { return QStringLiteral("%1").arg(number, 2, 10, QLatin1Char('0')); };
    return desktop::GetText(txProgress)
        .arg(two(state.seconds / 3600), two(state.seconds / 60 % 60), two(state.seconds % 60))
        .arg(state.iterations)
        .arg(state.found);
}

void QXUISession::noteCreatedSolution(IQXSolution& solution) {
    solutions_.push_back(&solution);
    if (search_) ++search_->created;
}

// Neither the tree nor the status bar counts schedules that are gone.
void QXUISession::forgetSearch() {
    if (std::exchange(searchedBefore_, false)) QXUIApp::get().getFrame()->SetPrompt();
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
    auto* made = static_cast<QXUISession*>(QXUIApp::get().getMultiviewTemplate().CreateNewDocument());
    IQXSession& session = session_->createSolution(solution);
    const dstring name = getProject()->getMainJob().getName() + "_" + solution.getName();
    if (!session.getProject().getMainJob().setName(name)) showRefusal();
    session.getFormat() = session_->getFormat();
    made->unplaced_ = true;
    made->usage_ = usage_;
    if (usage_.used && !made->loadCalendar(usage_.file)) made->usage_.used = false;
    made->adopt(session);
    made->SetModified();
    made->openMultiview();
}
