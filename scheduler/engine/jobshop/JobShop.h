#pragma once

class TQXAbortProc;

// A scheduler for the plain case: jobs of fixed length with windows for their starts, machines that take one job at a
// time, precedences, crews of a capacity, and stocks. Jobs are numbered from 0; a job takes [start, start + duration).
//
// Load it, Start, then ask NextSolution again and again, or Optimise. A horizon may be set at any time.
class JobShop {
public:
    enum Answer : int { none = 0, found = 1, stopped = 2 };

    virtual void AddMachine(int count, const int* jobs) = 0;
    // start(to) >= start(from) + duration(from) + lag. Answers the number of precedences.
    virtual int AddPrecedence(int from, int to, int lag) = 0;
    // What the jobs take from a stock at their starts, for each unit of time, and at their finishes (null: nothing);
    // each quantity is what the stock has been given in all from that time on. Answers the number of stocks.
    virtual int AddProfile(int usages, const int* jobs, const double* atStart, const double* perTime,
                           const double* atFinish, int points, const int* times, const double* quantities) = 0;
    // Narrow a job's window; non-zero: the problem has no solution any more.
    virtual int SetEarliestStart(int job, int value) = 0;
    virtual int SetLatestStart(int job, int value) = 0;

    virtual int Start() = 0;
    virtual int Optimise() = 0;     // finds the shortest schedule
    virtual int NextSolution() = 0; // another schedule within the horizon
    virtual void SetHorizon(int latestFinish) = 0;
    virtual const int* GetStarts() = 0;    // by job; null before the first solution
    virtual const int* RefineStarts() = 0; // the earliest start that each job can have at all; null before a solution
    virtual int GetMakespan() = 0;         // -1 before the first solution
    virtual void Print() = 0;
    virtual void SetAbortProc(TQXAbortProc* abortProc) = 0;
    virtual int GetDirection() = 0; // 1: places jobs early
    virtual int IsAbortRequested() = 0;
    virtual ~JobShop() = default;

    // At no time do the running jobs take more than the capacity.
    virtual void AddCumulative(int count, const int* jobs, const int* amounts, int capacity) = 0;
};
