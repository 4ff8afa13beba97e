/*
 * Splits the search around a known solution into growing parts: the jobs that start last there are
 * free, the others keep their start and choices. Each part excludes what earlier ones covered, and
 * the last fixes no job.
 */
#include "scheduler/engine/Surroundings.h"

#include <algorithm>

Surroundings::Surroundings(const SearchTask& task, const Values& values, const Snapshot& center)
    : task_(task), values_(values), center_(center) {
    for (const SearchTask::Job& job : task.jobs) jobs_.push_back(&job);
    const auto startOf = [&](const SearchTask::Job* job) { return values.RangeOf(job->start, center).low; };
    std::stable_sort(jobs_.begin(), jobs_.end(), [&](const auto* a, const auto* b) { return startOf(a) > startOf(b); });
}

Snapshot Surroundings::Next(const Snapshot& all) {
    constexpr std::size_t fewest = 4;
    if (free_ >= jobs_.size()) return nullptr;
    // Must come before free_ grows, which still tells what the last part had fixed.
    if (free_ > 0) ExcludeLast();
    // With 10 jobs, 4 are free, then 8, then all, as 16 exceeds 10; the next call returns null.
    free_ = std::max(fewest, 2 * free_);
    values_.Use(all);
    for (const unsigned outside : excluded_) values_.SetTrue(outside);
    for (std::size_t i = free_; i < jobs_.size(); ++i) {
        values_.Copy(jobs_[i]->start, center_);
        for (const unsigned choice : jobs_[i]->choices) values_.Copy(choice, center_);
    }
    return values_.Take();
}

// Some job that was fixed differs.
void Surroundings::ExcludeLast() {
    std::vector<unsigned> fixed;
    for (std::size_t i = free_; i < jobs_.size(); ++i) {
        fixed.push_back(jobs_[i]->start);
        fixed.insert(fixed.end(), jobs_[i]->choices.begin(), jobs_[i]->choices.end());
    }
    excluded_.push_back(values_.MakeDiffer(fixed, center_));
}
