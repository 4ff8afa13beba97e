#pragma once

#include "scheduler/engine/plan/ProjectPlan.h"

#include <vector>

// What is still free while a schedule is made. Each tells the first moment from which on something fits, and takes it
// then.

// One person's time, in stretches that neither touch nor overlap.
class BusyTimes {
public:
    using Time = ProjectPlan::Time;

    Time FirstFree(Time from, Time duration) const {
        if (stretches_.empty()) return from;
        const auto& [begin, end] = stretches_.back(); // mostly nothing comes behind
        if (from >= end) return from;
        return from >= begin && duration > 0 ? end : FirstGap(from, duration);
    }
    void Take(Time begin, Time end);
    // What was taken last, from `begin` on without an end, is only needed from one time to another.
    void Shorten(Time begin, Time first, Time last);
    Time LastEnd(Time before) const; // when the last stretch before ended; -never: there was none
    Time NextEnd(Time after) const;  // never: there is none
    void Clear() { stretches_.clear(); }
    bool IsEmpty() const { return stretches_.empty(); }

private:
    struct Stretch {
        Time begin, end;
    };
    std::vector<Stretch> stretches_;

    Time FirstGap(Time from, Time duration) const;
};

// How many of a crew are free.
class CrewTimes {
public:
    using Time = ProjectPlan::Time;

    void Reset(int capacity) { steps_.assign(1, {-ProjectPlan::never, capacity}); }
    Time FirstFree(Time from, Time duration, int amount) const;
    void Take(Time begin, Time end, int amount);

private:
    struct Step { // from that time on
        Time time;
        int free;
    };
    std::vector<Step> steps_;

    std::size_t StepAt(Time time) const;
    std::size_t Cut(Time time); // the step that begins then
};

// What a stock has left for the time before each supply: what is taken at the very moment of a supply comes behind it.
// Who gives something (a negative amount) is one more supply.
class StockLevels {
public:
    using Time = ProjectPlan::Time;

    void Reset(const std::vector<ProjectPlan::Supply>& supplies);
    Time FirstFit(Time from, Time duration, double amount,
                  ProjectPlan::Taking taking) const; // never: there isn't enough
    void Take(Time begin, Time duration, double amount, ProjectPlan::Taking taking);

private:
    struct Step {
        Time begin;
        double left;
    };
    std::vector<Step> steps_;
    double slack_ = 0;

    Time EndOf(std::size_t step) const {
        return step + 1 < steps_.size() ? steps_[step + 1].begin : ProjectPlan::never;
    }
    void Give(Time time, double amount);
};
