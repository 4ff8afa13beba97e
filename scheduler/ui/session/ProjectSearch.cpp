/*
 * Runs a session's search on a worker thread while the user interface stays alive. start() locks
 * notifications and launches calculate(), which stores the outcome and sets done_; tick() then
 * calls end() on the interface thread, where the worker is joined, the session released and the
 * listener told. Until done_ is set, the result belongs to the worker. Stopping only raises a
 * flag, which takes effect when the session next asks isAbortRequested().
 */
#include "scheduler/ui/session/ProjectSearch.h"

#include "scheduler/model/IQXSession.h"
#include "scheduler/ui/common/text.h"

#include <QEventLoop>
#include <QThread>

#include <exception>
#include <system_error>
#include <utility>

#ifdef __linux__
#include <sys/resource.h>
#endif

namespace {

constexpr int tickInterval = 1000, stopWait = 10; // milliseconds

// The windows go first. On Linux a priority belongs to the thread that asks for it.
void lowerPriority() {
#ifdef __linux__
    constexpr int belowNormal = 5;
    setpriority(PRIO_PROCESS, 0, belowNormal);
#endif
}

TQXOutcome failed(const char* reason) { return {TQXOutcome::End::Failed, reason, {}}; }

} // namespace

ProjectSearch::ProjectSearch(Listener listener) : listener_(std::move(listener)) {
    connect(&timer_, &QTimer::timeout, this, [this] { tick(); });
}

ProjectSearch::~ProjectSearch() {
    // The flag comes first, so that the join need not wait for a full search. Destroying a thread
    // that is still joinable would terminate the program.
    stopped_ = true;
    if (worker_.joinable()) worker_.join();
}

void ProjectSearch::start(IQXSession& session, Work work) {
    session_ = &session;
    stopped_ = done_ = false;
    steps_ = created_ = 0;
    outcome_ = {};
    outcome_.work = work;
    hasProgress_ = true;
    clock_.start();
    session.setAbortProc(this);
    session.lockNotifications(-1);
    try {
        worker_ = std::thread([this, work] { calculate(work); });
    } catch (const std::system_error& error) {
        // If no thread can be had, the search ends at once, and the listener hears of it before
        // start() returns.
        outcome_.result = failed(error.what());
        done_ = true;
        end();
        return;
    }
    timer_.start(tickInterval);
}

bool ProjectSearch::isAbortRequested() {
    ++steps_;
    return stopped_;
}

void ProjectSearch::calculate(Work work) {
    lowerPriority();
    // An exception that left the thread's function would terminate the program, so each becomes a
    // failed outcome.
    try {
        session_->setPreviews(true);
        if (work == Work::Refine)
            session_->calculate();
        else
            session_->findSolutions(work == Work::Exact);
        outcome_.result = session_->getOutcome();
        if (outcome_.result.end == TQXOutcome::End::Contradictory)
            outcome_.conflict = session_->findConflict(work == Work::Exact);
    } catch (const std::exception& error) {
        outcome_.result = failed(error.what());
    } catch (...) {
        outcome_.result = failed("unknown error");
    }
    // Set only after the outcome is complete. The queued call spares the wait for the next timer
    // tick.
    done_ = true;
    QMetaObject::invokeMethod(
        this, [this] { tick(); }, Qt::QueuedConnection);
}

void ProjectSearch::tick() {
    // The queued call may arrive after stop() has already ended the search.
    if (!isRunning()) return;
    if (done_)
        end();
    else
        listener_.onTick();
}

void ProjectSearch::end() {
    timer_.stop();
    if (worker_.joinable()) worker_.join();
    session_->unlockNotifications(-1);
    session_->setAbortProc(nullptr);
    seconds_ = clock_.elapsed() / 1000;
    // A failure is still reported as one, even after a stop.
    if (stopped_ && outcome_.result.end != TQXOutcome::End::Failed) outcome_.result.end = TQXOutcome::End::Stopped;
    if (outcome_.result.preview != TUid()) --created_;
    outcome_.found = getFound();
    session_ = nullptr;
    listener_.onEnded(outcome_);
}

void ProjectSearch::stop() {
    stopped_ = true;
    // Boxes of the worker and repaints still get their turn.
    QEventLoop loop;
    // The queued tick may end the search inside this loop; if done_ is seen first, the line after
    // it does.
    while (isRunning() && !done_) {
        loop.processEvents(QEventLoop::ExcludeUserInputEvents);
        QThread::msleep(stopWait);
    }
    if (isRunning()) end();
}

QString ProjectSearch::getProgressText() const {
    if (!hasProgress_) return {};
    const auto two = [](qint64 number) { return QStringLiteral("%1").arg(number, 2, 10, QLatin1Char('0')); };
    const qint64 seconds = isRunning() ? clock_.elapsed() / 1000 : seconds_;
    // 3725 seconds read as 01, 02 and 05.
    return desktop::GetText(txProgress)
        .arg(two(seconds / 3600), two(seconds / 60 % 60), two(seconds % 60))
        .arg(steps_)
        .arg(getFound());
}
