/*
 * Builds the same random plan in four ways, with and without the job shop heuristics, and expects
 * the same shortest length from all of them. Plan keeps the drawn jobs, their machines and their
 * orders; shortest turns them into a fresh scheduler, runs it and destroys it again. The plain
 * exclusive statement without heuristics is the reference for the others.
 */
#include "scheduler/engine/engine.h"

#include <gtest/gtest.h>

#include <random>

// A machine can be stated in many ways; the shortest plan is the same in all of them.
namespace {

enum class Machine { exclusive, unsimultaneous, pool, discrete };

struct Plan {
    std::vector<int> durations, machines;
    std::vector<std::pair<int, int>> orders;

    explicit Plan(unsigned seed) {
        std::mt19937 random(seed);
        const int count = 9 + int(random() % 4);
        for (int i = 0; i < count; ++i) {
            durations.push_back(1 + int(random() % 9));
            machines.push_back(int(random() % 3));
            // The predecessor has a smaller index than i, so the orders cannot form a cycle and
            // every plan has a solution. Job 0 has nobody to follow.
            if (i > 0 && random() % 2) orders.push_back({int(random() % unsigned(i)), i});
        }
    }

    int shortest(Machine kind, unsigned heuristics) const {
        IQXEScheduler& s = IQXEScheduler::create("Project");
        s.HeuristicsOn(heuristics);
        std::vector<IQXEJob*> jobs;
        for (const int duration : durations) {
            jobs.push_back(&IQXEJob::create("Job", &s, nullptr));
            jobs.back()->SetDurationValue(duration);
        }
        for (auto [a, b] : orders) IQXEConstraintJobOrder::create(jobs[a], jobs[b], jspFinishStart, rtLessEqual, 0, &s);
        // All four forms of a machine are created whatever the kind, but jobs are attached to one
        // of them; the others stay without jobs.
        for (int m = 0; m < 3; ++m) {
            IQXEJobPool& together = IQXEJobPool::create(&s);
            IQXEResource& resource = IQXEResource::create("Machine", &s, nullptr);
            IQXEResourcePool& pool = IQXEResourcePool::create(&s);
            pool.QXIAddResource(resource);
            IQXEDiscreteResource& discrete = IQXEDiscreteResource::create("Machine", &s, nullptr);
            // Capacity 1 and a usage of 1 for each job let one job run at a time, as on an
            // exclusive machine.
            discrete.SetCapacityValue(1, 1);
            for (std::size_t i = 0; i < jobs.size(); ++i) {
                if (machines[i] != m) continue;
                if (kind == Machine::exclusive) jobs[i]->QXIAttachResource(&resource, "", true, nullptr, nullptr);
                if (kind == Machine::unsimultaneous) together.QXIAddJob(*jobs[i]);
                if (kind == Machine::pool) jobs[i]->QXIAttachPool(&pool, 1, true, true, nullptr, nullptr);
                if (kind == Machine::discrete)
                    jobs[i]->QXIAttachDiscreteResource(&IQXEDiscreteResourceUsage::create("", &discrete, 1, 1, &s));
            }
            if (kind == Machine::unsimultaneous) IQXEConstraintUnsimultJobs::create(&together, &s);
        }
        IQXEMinimizeJobDuration::create(s.QXIGetMainJob(), &s);
        // Stays -1 if a step fails or no solution is found, which the caller's check for a
        // positive length notices.
        int length = -1, high = -1;
        // The chain stops at the first step that returns something other than 0, and the search is
        // then not asked.
        if ((s.PreGenerate() || s.Generate() || s.PostGenerate() || s.Calculate()) == 0 &&
            s.SkipToNextSolution() == ssFound) {
            s.GetCurrentSolution();
            s.QXIGetMainJob()->GetDurationValue(length, high);
        }
        // Reached on failure as well, since nothing returns earlier.
        IQXEScheduler::destroy(s);
        return length;
    }
};

TEST(Modellings, LeadToTheSameShortestPlan) {
    for (unsigned seed = 0; seed < 100; ++seed) {
        const Plan plan(seed);
        const int length = plan.shortest(Machine::exclusive, 0);
        ASSERT_GT(length, 0);
        // The reference combination is run once more too, so a result that changes from run to run
        // would also show.
        for (const Machine kind : {Machine::exclusive, Machine::unsimultaneous, Machine::pool, Machine::discrete})
            for (const unsigned heuristics : {0u, unsigned(hJobShop)})
                ASSERT_EQ(plan.shortest(kind, heuristics), length) << "seed " << seed << ", kind " << int(kind);
    }
}

} // namespace
