#pragma once
// A running calculation: the worker and what both threads know of it.

#include "scheduler/base/TQXAbortProc.h"
#include "scheduler/ui/session/QXUISession.h"

#include <QElapsedTimer>

#include <atomic>
#include <exception>
#include <thread>

struct QXUISession::Search : TQXAbortProc {
    explicit Search(Work work) : work(work) {}
    ~Search() override {
        if (worker.joinable()) worker.join();
    }
    bool isAbortRequested() override {
        ++steps;
        return stopped;
    }

    const Work work;
    std::atomic<bool> stopped = false;
    std::atomic<bool> done = false;
    std::atomic<int> steps = 0;
    bool succeeded = false; // these two are read when it is done
    std::exception_ptr failure;
    int created = 0;
    QElapsedTimer clock;
    std::thread worker;
};
