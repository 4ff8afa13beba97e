/*
 * Turns a small model into a project of the engine, and reads the engine's answer back in the form
 * that the model's own enumeration uses. The constructor creates the jobs first, as orders, pools,
 * resources and goals refer to them by index. Then prepare() calculates the project, and read(),
 * describe() and allows() look at its present values. Choices keep the order of the model's uses
 * throughout, so both sides can be compared.
 */
#pragma once

#include "scheduler/engine/engine.h"
#include "scheduler/engine/tests/support/SmallModel.h"

#include <gtest/gtest.h>

namespace small {

// Chosen resources don't tell which unit stayed empty.
inline Schedule asRead(Schedule schedule) {
    // The engine lists the resources that were chosen, so zeros are taken out of the model's lists
    // too: {0, 2} becomes {2}.
    for (auto& choices : schedule.choices) std::erase(choices, 0);
    return schedule;
}

// A small model as a project of the engine.
struct Project {
    // The model is not copied, so it must outlive the project: read() and describe() don't need
    // it, but the constructor's helpers and callers go by its indexes.
    const Model& m;
    IQXEScheduler& s = IQXEScheduler::create("Project");
    std::vector<IQXEJob*> jobs;
    std::vector<IQXEPoolUsage*> poolUsages; // by use; null: none
    std::vector<IQXEResource*> resources;

    // Others work beside: jobs that have nothing to do with the model, and no choice.
    explicit Project(const Model& model, int others = 0) : m(model) {
        // Without goals the length is the horizon, exactly as allSchedules() sets it. With goals
        // it is left open, so that it can be made smaller.
        if (m.goals.empty())
            s.QXIGetMainJob()->SetFinishValue(m.horizon);
        else
            s.QXIGetMainJob()->SetFinishValue(0, m.horizon);
        for (const Job& job : m.jobs) {
            jobs.push_back(&IQXEJob::create("Job", &s, nullptr));
            jobs.back()->SetDurationValue(job.shortest, job.longest);
        }
        // This needs a loop of its own, since a parent may come after its children, as it does in
        // random models.
        for (std::size_t i = 0; i < jobs.size(); ++i)
            if (m.jobs[i].parent >= 0) jobs[m.jobs[i].parent]->QXIAddSubjob(jobs[i], m.jobs[i].tight);
        for (const Order& o : m.orders) order(o);
        for (const auto& [a, b] : m.eitherOrders) IQXEBoolConstraint::create(&order(a), 17, &order(b), &s);
        for (const auto& group : m.unsimultaneous) IQXEConstraintUnsimultJobs::create(&pool(group), &s);
        for (const auto& group : m.eitherUnsimultaneous)
            IQXEBoolConstraint::create(
                &IQXEConstraintUnsimultJobs::create(&pool(group), &s), 17,
                &IQXEComparison::create(jobs[group[0]]->QXIGetStart(), 9, &IQXEIntConstant::create(0, &s), &s), &s);
        for (const auto& group : m.conveyors) IQXEConstraintConveyorJobs::create(&pool(group), &s);
        makeResources();
        for (int i = 0; i < others; ++i) {
            IQXEJob& other = IQXEJob::create("Other", &s, nullptr);
            // These jobs take no time at the start and are not put into jobs, so the methods that
            // read schedules don't see them.
            other.SetDurationValue(0);
            other.SetStartValue(0);
        }
        for (auto [job, sign] : m.goals) {
            // The sign is not looked at for the project's length, which is made small in either
            // case.
            if (job < 0)
                IQXEMinimizeJobDuration::create(s.QXIGetMainJob(), &s);
            else if (sign > 0)
                IQXEMinimize::create(jobs[job]->QXIGetStart(), &s);
            else
                IQXEMaximize::create(jobs[job]->QXIGetStart(), &s);
        }
    }
    ~Project() { IQXEScheduler::destroy(s); }

    IQXEConstraintJobOrder& order(const Order& o) {
        return IQXEConstraintJobOrder::create(jobs[o.a], jobs[o.b], JobSlotsPair(o.ends), RelationType(o.relation),
                                              o.lag, &s);
    }
    IQXEJobPool& pool(const std::vector<int>& group) {
        IQXEJobPool& pool = IQXEJobPool::create(&s);
        for (const int job : group) pool.QXIAddJob(*jobs[job]);
        return pool;
    }

    void makeResources() {
        IQXEQuantityResource& stock = IQXEQuantityResource::create("Stock", &s, nullptr);
        // The model counts its stock in tenths: an initial 25 becomes 2.5.
        stock.SetInitialQuantityValue(m.initial / 10.0, m.initial / 10.0);
        if (m.takings.empty()) stock.SetConsumptionValue(0, 0);
        for (auto [time, quantity] : m.intakes) stock.AddBreak(time, time, quantity / 10.0, quantity / 10.0);
        const auto taking = [&](const Taking& t) {
            return &IQXEQuantityResourceUsage::create("", &stock, t.amount / 10.0, t.amount / 10.0,
                                                      ConsumptionType(t.type), &s);
        };
        IQXEDiscreteResource& crew = IQXEDiscreteResource::create("Crew", &s, nullptr);
        crew.SetCapacityValue(m.capacity, m.capacity);
        IQXEResourceClass& people = IQXEResourceClass::create("People", &s);
        // The slot belongs to the class, and each resource made with that class is asked for it by
        // name below. The uses name it too, so "Speed" must be the same word in all these places.
        people.QXIAddSlot(&IQXEIntVariable::create("Speed", &s));
        for (int i = 0; i < m.resources; ++i) {
            resources.push_back(&IQXEResource::create("Resource", &s, &people));
            resources.back()->QXIGetSlot("Speed")->SetValue(m.speeds[i]);
        }
        for (const Taking& t : m.takings) {
            if (t.job >= 0) jobs[t.job]->QXIAttachQuantityResource(taking(t));
            if (t.crew) crew.QXIAttachQuantityResource(taking(t));
            if (t.resource >= 0) resources[t.resource]->QXIAttachQuantityResource(taking(t));
        }
        for (const CrewUse& use : m.crew)
            jobs[use.job]->QXIAttachDiscreteResource(
                &IQXEDiscreteResourceUsage::create("", &crew, use.amount, use.amount, &s));
        std::vector<IQXEResourcePool*> pools;
        for (const auto& members : m.pools) {
            pools.push_back(&IQXEResourcePool::create(&s));
            for (const int resource : members) pools.back()->QXIAddResource(*resources[resource]);
        }
        for (const Use& use : m.uses) {
            // Each use gets an entry, null for a direct one. So the index here is the index of the
            // use in the model, and read() gives an empty list where the model has one.
            poolUsages.push_back(nullptr);
            IQXEIntVariable* volume = use.volume > 0 ? &IQXEIntVariable::create("Work", &s) : nullptr;
            if (volume) volume->SetValue(use.volume);
            if (use.resource >= 0) {
                jobs[use.job]->QXIAttachResource(resources[use.resource], "", use.exclusive, "Speed", volume);
                continue;
            }
            poolUsages.back() =
                &IQXEPoolUsage::create(pools[use.pool], use.units, use.exclusive, use.strong, "Speed", volume, &s);
            jobs[use.job]->QXIAttachPool(poolUsages.back());
        }
    }

    Schedule read() {
        Schedule schedule;
        const auto exact = [](auto read) {
            // The ends begin as 0 and -1, so a getter that writes nothing fails the comparison
            // instead of passing as 0. The times must be settled before this: an open range fails
            // the test.
            int low = 0, high = -1;
            read(low, high);
            EXPECT_EQ(low, high);
            return low;
        };
        for (IQXEJob* job : jobs) {
            schedule.start.push_back(exact([job](int& a, int& b) { job->GetStartValue(a, b); }));
            schedule.finish.push_back(exact([job](int& a, int& b) { job->GetFinishValue(a, b); }));
        }
        schedule.length = exact([this](int& a, int& b) { s.QXIGetMainJob()->GetFinishValue(a, b); });
        schedule.choices = readChoices();
        return schedule;
    }

    std::vector<std::vector<int>> readChoices() {
        std::vector<std::vector<int>> all;
        for (std::size_t u = 0; u < poolUsages.size(); ++u) {
            all.emplace_back();
            if (!poolUsages[u]) continue;
            // The callback can't capture anything, so the pool and the list to fill travel through
            // its void pointer. The pointer into all is used up before the next round makes the
            // vector grow.
            std::pair<IQXEResourcePool*, std::vector<int>*> data{poolUsages[u]->QXIGetPool(), &all[u]};
            poolUsages[u]->ForEachResource(
                [](IQXEResource& resource, void* all) {
                    auto& [pool, places] = *static_cast<decltype(data)*>(all);
                    // The index goes in without a shift, so it has to count from 1 as the model's
                    // choices do.
                    places->push_back(int(pool->QXIIndexOfResource(&resource)));
                },
                &data);
        }
        return all;
    }

    // The present ranges and choices.
    std::string describe() {
        std::string text;
        const auto add = [&text](int value) { text += std::to_string(value) + " "; };
        for (IQXEJob* job : jobs) {
            int startLow, startHigh, finishLow, finishHigh;
            job->GetStartValue(startLow, startHigh);
            job->GetFinishValue(finishLow, finishHigh);
            for (const int time : {startLow, startHigh, finishLow, finishHigh}) add(time);
        }
        for (const auto& choices : readChoices()) {
            text += "; ";
            for (const int choice : choices) add(choice);
        }
        return text;
    }

    // Whether the present ranges hold the schedule.
    bool allows(const Schedule& schedule) {
        for (std::size_t i = 0; i < jobs.size(); ++i) {
            int startLow, startHigh, finishLow, finishHigh;
            jobs[i]->GetStartValue(startLow, startHigh);
            jobs[i]->GetFinishValue(finishLow, finishHigh);
            if (schedule.start[i] < startLow || schedule.start[i] > startHigh || schedule.finish[i] < finishLow ||
                schedule.finish[i] > finishHigh)
                return false;
        }
        // Times may still be ranges, but the choices have to be the same ones in the same order.
        return readChoices() == asRead(schedule).choices;
    }

    // As programs do, it shows what is known before the search.
    int prepare() {
        // The steps stop at the first failure. The || makes the answer 0 or 1, so it doesn't tell
        // which step failed.
        const int answer = s.PreGenerate() || s.Generate() || s.PostGenerate() || s.Calculate();
        if (answer == 0) s.GetCurrentSolution();
        return answer;
    }
};

} // namespace small
