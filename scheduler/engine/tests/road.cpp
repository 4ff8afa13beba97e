/*
 * Plans five jobs in a small network for the shortest total duration and counts the best
 * schedules, twice on one scheduler, so that generating again has to give the same result.
 */
#include "scheduler/engine/engine.h"

#include <gtest/gtest.h>

TEST(Road, FiveJobs) {
    IQXEScheduler& s = IQXEScheduler::create("Project");
    const int durations[] = {3, 2, 4, 1, 5};
    std::vector<IQXEJob*> jobs;
    for (int d : durations) {
        jobs.push_back(&IQXEJob::create("Job", &s, s.QXIGetStandardJobClass()));
        jobs.back()->SetDurationValue(d);
    }
    const std::pair<int, int> orders[] = {{0, 1}, {0, 2}, {1, 3}, {2, 3}, {3, 4}};
    for (auto [a, b] : orders) IQXEConstraintJobOrder::create(jobs[a], jobs[b], jspFinishStart, rtLessEqual, 0, &s);
    IQXEMinimizeJobDuration::create(s.QXIGetMainJob(), &s);
    for (int round = 0; round < 2; ++round) {
        ASSERT_EQ(s.PreGenerate(), 0);
        ASSERT_EQ(s.Generate(), 0);
        ASSERT_EQ(s.PostGenerate(), 0);
        ASSERT_EQ(s.Calculate(), 0);
        s.GetCurrentSolution();
        int low, high;
        s.QXIGetMainJob()->GetDurationValue(low, high);
        // The longest chain is 3 + 4 + 1 + 5 = 13, and this bound is known before the first
        // solution.
        EXPECT_EQ(low, 13);
        int count = 0;
        while (s.SkipToNextSolution() == ssFound) {
            s.GetCurrentSolution();
            s.QXIGetMainJob()->GetDurationValue(low, high);
            EXPECT_EQ(low, 13);
            EXPECT_EQ(high, 13);
            ++count;
        }
        // The job of length 2 has room from 3 to 7 and can start at 3, 4 or 5.
        EXPECT_EQ(count, 3);
    }
    IQXEScheduler::destroy(s);
}
