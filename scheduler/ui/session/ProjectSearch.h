#pragma once
// One calculation of a project at a time, on a thread of its own: refining its values, or searching for schedules.
//
// The worker alone touches the session then. What it reports waits in the session and reaches the windows once a
// second, and when it has ended, on this thread.

#include "scheduler/base/TQXAbortProc.h"
#include "scheduler/model/TQXOutcome.h"

#include <QElapsedTimer>
#include <QObject>
#include <QString>
#include <QTimer>

#include <algorithm>
#include <atomic>
#include <functional>
#include <thread>
#include <utility>
#include <vector>

class IQXObject;
class IQXSession;

class ProjectSearch : private QObject, private TQXAbortProc {
public:
    enum class Work { Refine, Subdefinite, Exact };

    struct Outcome {
        Work work = Work::Refine;
        TQXOutcome result;
        int found = 0;                          // schedules
        std::vector<const IQXObject*> conflict; // what leaves none
    };
    struct Listener {
        std::function<void()> onTick;                // it goes on
        std::function<void(const Outcome&)> onEnded; // everything that it reported has arrived
    };

    explicit ProjectSearch(Listener listener);
    ~ProjectSearch() override;

    void start(IQXSession& session, Work work);
    void stop(); // returns when the worker has ended
    bool isRunning() const { return session_; }

    void countSolution() { ++created_; }
    // "00:01:07 ...", of the running or the last search; empty before the first, and once its schedules are gone.
    QString getProgressText() const;
    // False: there was nothing to forget.
    bool forgetProgress() { return std::exchange(hasProgress_, false); }

private:
    bool isAbortRequested() override;
    void calculate(Work work);
    void tick();
    void end();
    int getFound() const { return std::max(created_ - 1, 0); } // the first solution holds the refined values

    Listener listener_;
    IQXSession* session_ = nullptr; // while it is calculated
    QTimer timer_;
    std::thread worker_;
    std::atomic<bool> stopped_ = false;
    std::atomic<bool> done_ = false;
    std::atomic<int> steps_ = 0;
    Outcome outcome_; // the worker's until it is done

    bool hasProgress_ = false;
    QElapsedTimer clock_;
    qint64 seconds_ = 0; // of the last search
    int created_ = 0;
};
