#pragma once

#include <vector>

class QXEJob;

// The jobs of a project that take part in a job shop, by their numbers there.
class JobNumbers {
public:
    void Add(const QXEJob* job, int duration); // gets the next number
    int Of(const QXEJob* job) const;           // -1: none
    const std::vector<const QXEJob*>& GetJobs() const { return jobs_; }
    const std::vector<int>& GetDurations() const { return durations_; } // as calculated

private:
    std::vector<const QXEJob*> jobs_;
    std::vector<int> durations_;
    std::vector<int> numbers_; // by the job's number in the scheduler
};
