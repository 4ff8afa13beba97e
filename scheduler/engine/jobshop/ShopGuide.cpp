#include "scheduler/engine/jobshop/ShopGuide.h"
#include "scheduler/engine/QXEScheduler.h"
#include "scheduler/engine/jobshop/JobNumbers.h"
#include "scheduler/engine/jobshop/QxConsum.h"

void JobNumbers::Add(const QXEJob* job) {
    if (job->GetId() >= numbers_.size()) numbers_.resize(job->GetId() + 1, -1);
    numbers_[job->GetId()] = int(jobs_.size());
    jobs_.push_back(job);
}

int JobNumbers::Of(const QXEJob* job) const { return job->GetId() < numbers_.size() ? numbers_[job->GetId()] : -1; }

std::optional<ShopGuide> ShopGuide::Find(QXEScheduler& scheduler) {
    const auto value = [&scheduler](const QXEVariable* variable) {
        return uir_addr_get_int(uir_get_value(scheduler.GetUir(), variable->GetVarHandle()));
    };
    JobNumbers numbers;
    std::vector<int> durations;
    for (const QXEJob* job : scheduler.jobs) {
        if (job->IsComplex() || job == scheduler.GetMainJob()) continue;
        const boxarith::int_ival duration = value(job->GetDuration());
        if (duration.low != duration.high) return {};
        numbers.Add(job);
        durations.push_back(duration.low);
    }
    if (durations.empty()) return {};

    QxConsum shop(int(durations.size()), durations.data());
    shop.SetAbortProc(scheduler.GetAbortProc());
    for (std::size_t i = 0; i < durations.size(); ++i) {
        const boxarith::int_ival start = value(numbers.GetJobs()[i]->GetStart());
        shop.SetEarliestStart(int(i), start.low);
        shop.SetLatestStart(int(i), start.high);
    }
    const auto add = [&](const auto& parts) {
        for (const auto* part : parts) part->AddTo(shop, numbers);
    };
    add(scheduler.constraints);
    add(scheduler.resources);
    add(scheduler.discretes);
    add(scheduler.quantities);
    shop.SetHorizon(value(scheduler.GetMainJob()->GetFinish()).high);
    shop.Start();
    if (shop.Optimise() != JobShop::found) return {};

    ShopGuide guide{shop.GetMakespan(), {}};
    for (std::size_t i = 0; i < durations.size(); ++i)
        guide.starts.push_back({numbers.GetJobs()[i]->GetStart()->GetVarHandle(), shop.GetStarts()[i]});
    return guide;
}
