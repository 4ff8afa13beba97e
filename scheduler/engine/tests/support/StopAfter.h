#pragma once

#include "scheduler/base/TQXAbortProc.h"

// A user who loses patience: the same in each run, as questions are counted and not time.
struct StopAfter : TQXAbortProc {
    int questions;
    explicit StopAfter(int questions) : questions(questions) {}
    bool isAbortRequested() override { return --questions < 0; }
};
