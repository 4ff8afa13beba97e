/*
 * Translates a project into a job shop, solves that and hands the schedule back as values for the
 * project's variables. Find numbers the jobs, copies their windows and lets the constraints,
 * resources, pools and stocks add themselves before the shop is started. The starts found fix the
 * times, and Assignment then looks for resources for the units that jobs take from pools. An open
 * duration or a missing schedule means no guide at all, while a failed assignment only leaves the
 * choices empty.
 */
#include "scheduler/engine/jobshop/ShopGuide.h"
#include "scheduler/engine/QXEScheduler.h"
#include "scheduler/engine/jobshop/JobNumbers.h"
#include "scheduler/engine/jobshop/QxConsum.h"

#include <algorithm>
#include <unordered_map>

void JobNumbers::Add(const QXEJob* job, int duration) {
    // The gaps are filled with -1, so jobs that were left out answer "none" as well.
    if (job->GetId() >= numbers_.size()) numbers_.resize(job->GetId() + 1, -1);
    numbers_[job->GetId()] = int(jobs_.size());
    jobs_.push_back(job);
    durations_.push_back(duration);
}

int JobNumbers::Of(const QXEJob* job) const { return job->GetId() < numbers_.size() ? numbers_[job->GetId()] : -1; }

namespace {

// Gives each unit, in the order of the starts, the first resource that is free for it. That is enough for a pool of its
// own; where pools share resources or jobs name them, it may fail.
class Assignment {
public:
    struct Need {
        QXEPoolUsage* usage;
        int start, finish;
    };

    void Take(const QXEResource* resource, const QXEJob* job, int start, int finish, bool exclusive) {
        taken_[resource].push_back({job, start, finish, exclusive});
    }

    ShopGuide::Values Assign(std::vector<Need> needs) {
        // Stable, so that needs with equal starts keep the order of the jobs.
        std::stable_sort(needs.begin(), needs.end(), [](const Need& a, const Need& b) { return a.start < b.start; });
        ShopGuide::Values choices;
        for (const Need& need : needs) {
            // A usage that isn't strong may leave one unit empty, and the exchange below uses up
            // that allowance. With two free resources, three units succeed but four make the whole
            // assignment fail.
            bool mayStayEmpty = !need.usage->IsStrong();
            for (const QXEIntVariable* unit : need.usage->GetVariables()) {
                const QXEResource* found = FindFree(need);
                if (!found && !std::exchange(mayStayEmpty, false)) return {};
                if (found) Take(found, need.usage->GetJob(), need.start, need.finish, need.usage->IsExclusive());
                // A unit left empty gets an entry too, so a complete answer covers all units.
                choices.push_back({unit->GetVarHandle(), int(need.usage->GetPool()->IndexOfResource(found))});
            }
        }
        return choices;
    }

private:
    struct Stay {
        const QXEJob* job;
        int start, finish;
        bool exclusive;
    };
    std::unordered_map<const QXEResource*, std::vector<Stay>> taken_;

    const QXEResource* FindFree(const Need& need) {
        for (const QXEResource* resource : need.usage->GetPool()->GetResources()) {
            const std::vector<Stay>& stays = taken_[resource];
            const bool free = std::none_of(stays.rbegin(), stays.rend(), [&need](const Stay& stay) {
                const bool apart = stay.finish <= need.start || need.finish <= stay.start;
                const bool shares = !stay.exclusive && !need.usage->IsExclusive();
                // A job never gets the same resource twice, not even to share it. For other jobs a
                // stay until 5 leaves the resource free from 5 on, because finishes are exclusive.
                return stay.job == need.usage->GetJob() || !(apart || shares);
            });
            if (free) return resource;
        }
        return nullptr;
    }
};

} // namespace

std::optional<ShopGuide> ShopGuide::Find(QXEScheduler& scheduler) {
    const auto value = [&scheduler](const QXEVariable* variable) {
        return RangeOf(scheduler.GetUir(), variable->GetVarHandle());
    };
    JobNumbers numbers;
    for (const QXEJob* job : scheduler.jobs) {
        // These get no number, so the parts that look them up below find -1.
        if (job->IsComplex() || job == scheduler.GetMainJob()) continue;
        const boxarith::int_ival duration = value(job->GetDuration());
        // The shop knows only fixed lengths, so a single open duration ends the attempt.
        if (duration.low != duration.high) return {};
        numbers.Add(job, duration.low);
    }
    const std::vector<int>& durations = numbers.GetDurations();
    if (durations.empty()) return {};

    QxConsum shop(int(durations.size()), durations.data());
    shop.SetAbortProc(scheduler.GetAbortProc());
    for (std::size_t i = 0; i < durations.size(); ++i) {
        const boxarith::int_ival start = value(numbers.GetJobs()[i]->GetStart());
        shop.SetEarliestStart(int(i), start.low);
        shop.SetLatestStart(int(i), start.high);
    }
    // Each part puts its own statements into the shop. This has to be done before Start, which
    // unfolds the model.
    const auto add = [&](const auto& parts) {
        for (const auto* part : parts) part->AddTo(shop, numbers);
    };
    add(scheduler.constraints);
    add(scheduler.resources);
    add(scheduler.pools);
    add(scheduler.discretes);
    add(scheduler.quantities);
    shop.SetHorizon(value(scheduler.GetMainJob()->GetFinish()).high);
    shop.Start();
    const int answer = shop.Optimise();
    // A stopped search passes too when it has left a schedule; `shortest` then tells that the
    // proof is missing.
    if (!shop.GetStarts()) return {};

    ShopGuide guide{shop.GetMakespan(), answer == JobShop::found, {}, {}};
    Assignment assignment;
    std::vector<Assignment::Need> needs;
    for (std::size_t i = 0; i < durations.size(); ++i) {
        const QXEJob* job = numbers.GetJobs()[i];
        const int start = shop.GetStarts()[i], finish = start + durations[i];
        guide.starts.push_back({job->GetStart()->GetVarHandle(), start});
        // Resources that jobs name themselves are all entered before Assign runs, so no pool unit
        // gets one that a later job holds at that time.
        for (const auto& usage : job->GetResourceUsages())
            assignment.Take(usage->resource, job, start, finish, usage->exclusive);
        for (QXEPoolUsage* usage : job->GetPoolUsages()) needs.push_back({usage, start, finish});
    }
    guide.choices = assignment.Assign(std::move(needs));
    return guide;
}
