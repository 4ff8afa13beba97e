/*
 * Keeps a job shop in two halves: the solver's model with its statements, and plain numbers for
 * windows, horizon and the last schedule. The Add methods change the first half, the Set methods
 * the second, and the private Narrow, Search and Run bring them together for each search. Since
 * the object owns its model and environment, both live exactly as long as it does.
 */
#pragma once

#include "scheduler/engine/Method.h"
#include "scheduler/engine/jobshop/JobShop.h"

#include <climits>
#include <vector>

// The job shop on the solver's native statements: one for each machine, crew and stock.
class QxConsum : public JobShop {
public:
    QxConsum(int count, const int* durations, int direction = 1);
    ~QxConsum() override;

    void AddMachine(int count, const int* jobs) override;
    int AddPrecedence(int from, int to, int lag) override;
    int AddProfile(int usages, const int* jobs, const double* atStart, const double* perTime, const double* atFinish,
                   int points, const int* times, const double* quantities) override;
    int SetEarliestStart(int job, int value) override;
    int SetLatestStart(int job, int value) override;

    int Start() override;
    int Optimise() override;
    int NextSolution() override;
    void SetHorizon(int latestFinish) override;
    const int* GetStarts() override { return makespan_ < 0 ? nullptr : starts_.data(); }
    const int* RefineStarts() override;
    int GetMakespan() override { return makespan_; }
    void Print() override;
    void SetAbortProc(TQXAbortProc* abortProc) override { abortProc_ = abortProc; }
    int GetDirection() override { return direction_; }
    int IsAbortRequested() override;
    void AddCumulative(int count, const int* jobs, const int* amounts, int capacity) override;

private:
    struct Job {
        int duration;
        // Holds handles of the model's nodes; the duration beside it is the same length as a plain
        // number.
        uir_task task;
    };

    const int direction_;
    boxarith::env* const environment_;
    const unsigned model_;
    const unsigned end_, nothing_; // the schedule's end; a variable that is 0
    std::vector<Job> jobs_;
    std::vector<int> earliest_, latest_; // starts
    int precedences_ = 0, profiles_ = 0;
    // Never cleared again: from then on no search begins.
    bool impossible_ = false;
    // One below INT_MAX, so that finishes stay within int.
    int horizon_ = INT_MAX - 1;
    Method list_; // goes through all schedules; none: it has to begin anew
    // By job; the first is valid only while the makespan isn't -1.
    std::vector<int> starts_, refined_;
    int makespan_ = -1;
    // Not owned; null means that nobody can stop the search.
    TQXAbortProc* abortProc_ = nullptr;

    bool Narrow(const std::vector<int>& earliest, const std::vector<int>& latest);
    Method Search(unsigned objective);
    int Run(const Method& search);
};
