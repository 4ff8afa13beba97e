#include "interval/solver/solver.h"
#include "scheduler/engine/engine.h"
#include "scheduler/engine/tests/support/StopAfter.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

// Goals that no search proves within a lunch break: what a user has who stops it.
namespace {

class Goals : public testing::Test {
protected:
    IQXEScheduler& s = IQXEScheduler::create("Project");
    std::mt19937 random{1};

    ~Goals() override { IQXEScheduler::destroy(s); }

    int pick(int low, int high) { return low + int(random() % unsigned(high - low + 1)); }

    IQXEJob& job(IQXEResourcePool& pool, int duration) {
        IQXEJob& made = IQXEJob::create("Job", &s, nullptr);
        made.SetDurationValue(duration);
        made.QXIAttachPool(&pool, 1, true, true, nullptr, nullptr);
        return made;
    }
    IQXEResourcePool& people(int count) {
        IQXEResourcePool& pool = IQXEResourcePool::create(&s);
        for (int i = 0; i < count; ++i) pool.QXIAddResource(IQXEResource::create("Person", &s, nullptr));
        return pool;
    }
    bool search(int questions) {
        if (s.PreGenerate() || s.Generate() || s.PostGenerate() || s.Calculate()) return false;
        StopAfter impatient(questions);
        s.SetAbortProc(&impatient);
        if (s.SkipToNextSolution() == ssFound)
            s.GetCurrentSolution();
        else if (!s.GetBestSoFarSolution())
            return false;
        s.SetAbortProc(nullptr);
        return true;
    }
    static int valueOf(IQXEVariable* variable) {
        int low, high;
        variable->GetValue(low, high);
        return low;
    }
};

} // namespace

// One person works for many customers, and each waits. The best order is known (W. E. Smith, 1956): by duration and
// weight.
TEST_F(Goals, CustomersWaitAsLittleAsCanBe) {
    constexpr int customers = 40;
    IQXEResourcePool& person = people(1);
    std::vector<std::pair<int, int>> jobs; // durations and weights
    IQXEIntVariable* sum = &IQXEIntConstant::create(0, &s);
    for (int i = 0; i < customers; ++i) {
        const auto [duration, weight] = jobs.emplace_back(pick(1, 20), pick(1, 5));
        IQXEIntVariable &waiting = IQXEIntVariable::create("Waiting", &s), &next = IQXEIntVariable::create("Sum", &s);
        IQXEArithmExpr::create(&waiting, job(person, duration).QXIGetFinish(), op_times,
                               &IQXEIntConstant::create(weight, &s), &s);
        IQXEArithmExpr::create(&next, sum, op_plus, &waiting, &s);
        sum = &next;
    }
    IQXEMinimize::create(sum, &s);
    std::sort(jobs.begin(), jobs.end(),
              [](const auto& a, const auto& b) { return a.first * b.second < b.first * a.second; });
    int best = 0, now = 0;
    for (const auto& [duration, weight] : jobs) best += weight * (now += duration);

    ASSERT_TRUE(search(20'000));
    EXPECT_GE(valueOf(sum), best);
    EXPECT_LE(valueOf(sum), best + best / 100);
}

// Three projects share all people, and the first matters most. Whoever stops before that is proven still wants a good
// end for the last: nobody should stand idle for long.
TEST_F(Goals, TheLastProjectIsNotForgotten) {
    constexpr int persons = 6, skilled = 3, jobsEach = 40;
    std::vector<IQXEResource*> staff;
    for (int i = 0; i < persons; ++i) staff.push_back(&IQXEResource::create("Person", &s, nullptr));
    std::vector<IQXEResourcePool*> skills; // any three in a row
    for (int i = 0; i < persons; ++i) {
        skills.push_back(&IQXEResourcePool::create(&s));
        for (int k = 0; k < skilled; ++k) skills.back()->QXIAddResource(*staff[(i + k) % persons]);
    }
    int work = 0;
    std::vector<IQXEJob*> projects;
    for (int p = 0; p < 3; ++p) {
        projects.push_back(&IQXEJob::create("Project", &s, nullptr));
        std::vector<IQXEJob*> jobs;
        for (int i = 0; i < jobsEach; ++i) {
            const int duration = pick(1, 8);
            work += duration;
            jobs.push_back(&job(*skills[pick(0, persons - 1)], duration));
            projects.back()->QXIAddSubjob(jobs.back(), false);
            if (i >= 10)
                IQXEConstraintJobOrder::create(jobs[i - pick(5, 10)], jobs[i], jspFinishStart, rtLessEqual, 0, &s);
        }
        IQXEMinimize::create(projects.back()->QXIGetFinish(), &s);
    }
    ASSERT_TRUE(search(3000));
    EXPECT_LE(valueOf(projects.back()->QXIGetFinish()), work / persons * 11 / 10);
}

// Only one order of the jobs is the best. All other solutions as good differ in when their phase is said to be over.
TEST_F(Goals, TheOnlyBestScheduleIsFollowedByLaterEndsOfItsPhase) {
    constexpr int hour = 3600, fewRuns = 20; // of the solver
    IQXEResourcePool& person = people(1);
    IQXEJob& phase = IQXEJob::create("Phase", &s, nullptr);
    const std::pair<int, int> jobs[] = {{3, 5}, {2, 3}, {5, 6}, {4, 4}, {7, 5}, {6, 1}}; // hours and weights
    IQXEIntVariable* sum = &IQXEIntConstant::create(0, &s);
    for (const auto& [hours, weight] : jobs) {
        IQXEJob& made = job(person, hours * hour);
        phase.QXIAddSubjob(&made, false);
        IQXEIntVariable &waiting = IQXEIntVariable::create("Waiting", &s), &next = IQXEIntVariable::create("Sum", &s);
        IQXEArithmExpr::create(&waiting, made.QXIGetFinish(), op_times, &IQXEIntConstant::create(weight, &s), &s);
        IQXEArithmExpr::create(&next, sum, op_plus, &waiting, &s);
        sum = &next;
    }
    IQXEMinimize::create(sum, &s);
    ASSERT_TRUE(search(1'000'000));
    const int best = valueOf(sum);
    for (int i = 0; i < 5; ++i) {
        ASSERT_EQ(s.SkipToNextSolution(), ssFound);
        s.GetCurrentSolution();
        EXPECT_EQ(valueOf(sum), best);
        EXPECT_LE(s.GetChoicePoints(), fewRuns);
    }
}
