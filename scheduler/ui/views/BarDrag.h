#pragma once
// Dragging a job's bar, or one of its bands: what the pointer grips, where the edges may go, and the new values.

#include "scheduler/base/intervals.h"
#include "scheduler/ui/views/JobBar.h"

struct BarGrip {
    enum Part { Nothing, Body, LeftEdge, RightEdge };
    enum Band { Starts, Finishes, Whole };

    Part part = Nothing;
    Band band = Whole;
    int offset = 0; // from the pointer to the edge, in pixels

    static BarGrip at(const JobBar& bar, int x, int y);
};

class BarDrag {
public:
    BarDrag(const JobTimes& times, const BarGrip& grip, std::int64_t visibleEnd, const ProjectTime& projectTime);

    // Moves what is gripped by that much chart time, from where it was in the beginning, as far as it may go.
    void move(std::int64_t shift);
    // Where the bar will stand
    std::int64_t getLeft() const { return left_; }
    std::int64_t getRight() const { return right_; }

    // Writes the new start, finish and duration. False: the model refused, and says why.
    bool store(IQXJob& job) const;

private:
    // Of the job's slots, in working time.
    struct Values {
        TIInt start, finish, duration;
    };

    bool isKnown(int bound) const;
    TIInt shifted(TIInt value, std::int64_t by) const;
    TIInt shiftedFinish(const TIInt& finish, std::int64_t by) const;
    Values findMoved(const Values& was) const;
    TIInt findDuration(const Values& was, const Values& now) const;
    std::int64_t toWork(std::int64_t time) const;
    std::int64_t limited(std::int64_t shift, std::int64_t left, std::int64_t right) const;
    std::int64_t getMovedWork() const;

    const ProjectTime& projectTime_;
    JobTimes times_;
    BarGrip grip_;
    std::optional<int> knownLeft_, knownRight_;
    std::int64_t visibleEnd_;
    std::int64_t step_; // bars move by whole units of the project
    std::int64_t left_ = 0, right_ = 0, shift_ = 0;
};
