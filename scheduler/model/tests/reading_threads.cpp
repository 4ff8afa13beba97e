// While a search files its schedule on a worker, the window goes on reading the project and opens dialogs.

#include "scheduler/model/tests/support/StandInSession.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

namespace {

TEST(Reading, GoesOnWhileAScheduleIsFiled) {
    StandInSession session;
    IQXProject& project = session.getProject();
    session.recording = false;
    IQXClass& machines = project.createClass(*project.findClass(idStandardRC));
    machines.addSlot(vkPower, vtReal);
    IQXResourcePool& pool = project.createResourcePool();
    for (int i = 0; i < 5; ++i) pool.attachResource(project.createResource(&machines));
    for (int i = 0; i < 50; ++i) project.createJob(nullptr).attachResource(pool, 2, true, false, nullptr, nullptr);
    pool.getPowerSlots();
    IQXSolution& solution = project.createSolution(false);

    std::atomic<bool> done = false;
    // The worker fills the solution while this thread looks up jobs, reads the pool and clones
    // jobs. Both read the same project, so a lookup that changes it without protection would show
    // here.
    std::thread search([&] {
        for (int round = 0; round < 20; ++round) {
            solution.createValues();
            solution.createUsages();
            for (IQXSolutionUsage& usage : solution.getUsages())
                usage.addUsage(*usage.getJob()->getResources().getAt(0)).attachResource(*pool.getResources().getAt(1));
            solution.linkUsages();
        }
        done = true;
    });
    int read = 0;
    while (!done) {
        for (IQXJob& job : project.getJobs()) {
            read += project.findJob(job.getName()) == &job && project.getMainJob().isSubjob(job);
            read += pool.getPowerSlots().getCount();
            job.clone().destroy();
        }
    }
    // The solution is read only after the worker has ended.
    search.join();
    EXPECT_GT(read, 0);
    // Each round adds 50 usages to those already there and then gives every one a further record:
    // 50 in the first round, 100 in the second, 1000 in the last, which makes 10500.
    EXPECT_EQ(solution.findUsages(*pool.getResources().getAt(1))->getCount(), 50 * (20 * 21) / 2);
}

} // namespace
