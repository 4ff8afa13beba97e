/*
 * Builds small projects, calculates them and compares the schedules with results worked out by
 * hand. Most tests take the same path: they state jobs, resources and goals on s, call calculate,
 * then next for a schedule, and read values with range or at. Bounds can be read after calculate,
 * decided values after next. Texts of constraints are added between Generate and PostGenerate, so
 * tests with such texts make the engine's calls themselves. Many tests set a case that just fits
 * beside one that misses by a little.
 */
#include "scheduler/base/TError.h"
#include "scheduler/base/TQXAbortProc.h"
#include "scheduler/engine/engine.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <functional>
#include <random>
#include <set>

// The engine as the session uses it: one scheduler a test, everything through the interfaces.
namespace {

// Operations are passed to the engine as plain numbers, so a wrong one still compiles and states a
// different constraint.
constexpr int opTimes = 5, opGreater = 13, opAnd = 16;

// The scheduler is made for each test and destroyed after it. Tests hold plain references to what
// they create with it, and destroy an object themselves where it has to leave the model before the
// next calculation.
class Project : public testing::Test {
protected:
    IQXEScheduler& s = IQXEScheduler::create("Project");
    ~Project() override { IQXEScheduler::destroy(s); }

    IQXEJob& job(int duration, IQXEJobClass* jobClass = nullptr, const char* name = "Job") {
        IQXEJob& job = IQXEJob::create(name, &s, jobClass);
        job.SetDurationValue(duration);
        return job;
    }
    // Each job must end before the next one starts, and the remainder leads from the last back to
    // the first. With 3 jobs of length 1, the first would have to start 3 after its own start.
    void orderInACircle(int jobs) {
        std::vector<IQXEJob*> circle;
        for (int i = 0; i < jobs; ++i) circle.push_back(&job(1));
        for (std::size_t i = 0; i < circle.size(); ++i)
            IQXEConstraintJobOrder::create(circle[i], circle[(i + 1) % circle.size()], jspFinishStart, rtLessEqual, 0,
                                           &s);
    }
    void unsimultaneous(std::initializer_list<IQXEJob*> jobs) {
        IQXEJobPool& pool = IQXEJobPool::create(&s);
        for (IQXEJob* job : jobs) pool.QXIAddJob(*job);
        IQXEConstraintUnsimultJobs::create(&pool, &s);
    }
    // Speed is added to the class once, and each person then has a slot of that name with a value
    // of their own.
    IQXEResourcePool& people(std::initializer_list<int> speeds) {
        IQXEResourceClass& people = IQXEResourceClass::create("People", &s);
        people.QXIAddSlot(&IQXEIntVariable::create("Speed", &s));
        IQXEResourcePool& pool = IQXEResourcePool::create(&s);
        for (const int speed : speeds) {
            IQXEResource& person = IQXEResource::create("Person", &s, &people);
            person.QXIGetSlot("Speed")->SetValue(speed);
            pool.QXIAddResource(person);
        }
        return pool;
    }
    // Fixes the end of the project itself; its jobs may end earlier. Within 5, a job of 2 can
    // start at 0 to 3.
    void within(int horizon) { s.QXIGetMainJob()->SetFinishValue(horizon); }

    // The || stops at the first step that fails and turns its answer into 1. So calculate gives 0
    // or 1 too, whatever number the engine had.
    int generate() { return s.PreGenerate() || s.Generate() || s.PostGenerate(); }
    int calculate() {
        const int answer = generate() || s.Calculate();
        // Puts the narrowed bounds into the variables, so that tests can read what is known before
        // any search, such as the shortest duration.
        if (answer == 0) s.GetCurrentSolution();
        return answer;
    }
    // False stands for each answer but ssFound, so also for a stop or a search that didn't start.
    // Tests that care about the difference ask SkipToNextSolution themselves.
    bool next() {
        if (s.SkipToNextSolution() != ssFound) return false;
        s.GetCurrentSolution();
        return true;
    }
    // Counts the schedules from the current position on, not from the first, and leaves the values
    // of the last one in the variables. The limit ends the loop if the search would go on and on.
    int count() {
        int solutions = 0;
        while (solutions < 100'000 && next()) ++solutions;
        return solutions;
    }
    static std::pair<int, int> range(IQXEVariable* variable) {
        std::pair<int, int> value;
        variable->GetValue(value.first, value.second);
        return value;
    }
    static int at(IQXEVariable* variable) {
        const auto [low, high] = range(variable);
        EXPECT_EQ(low, high);
        return low;
    }
};

TEST_F(Project, FiveJobsInSequenceTwice) {
    // The longest chain is a, c, d, e: 3 + 4 + 1 + 5 = 13. Then d starts at 7, and b, which is 2
    // long, may start at 3, 4 or 5 between a and d.
    IQXEJob &a = job(3), &b = job(2), &c = job(4), &d = job(1), &e = job(5);
    for (auto [first, second] : {std::pair{&a, &b}, {&a, &c}, {&b, &d}, {&c, &d}, {&d, &e}})
        IQXEConstraintJobOrder::create(first, second, jspFinishStart, rtLessEqual, 0, &s);
    IQXEMinimizeJobDuration::create(s.QXIGetMainJob(), &s);
    // The second run has to give the same, although the variables still hold the values of the
    // last schedule.
    for (int run = 0; run < 2; ++run) {
        ASSERT_EQ(calculate(), 0);
        EXPECT_EQ(range(s.QXIGetMainJob()->QXIGetDuration()).first, 13);
        std::set<int> starts;
        while (next()) {
            EXPECT_EQ(at(s.QXIGetMainJob()->QXIGetDuration()), 13);
            starts.insert(at(b.QXIGetStart()));
        }
        EXPECT_EQ(starts, (std::set{3, 4, 5}));
    }
}

TEST_F(Project, OrdersOfEveryKindHaveExactlyTheirSchedules) {
    constexpr int horizon = 8, a = 3, b = 2;
    // Below 2, ends takes the start of the first job, otherwise its finish; odd numbers take the
    // finish of the second job, even ones its start. This has to match the order of JobSlotsPair,
    // as holds has to match RelationType.
    for (int ends = 0; ends < 4; ++ends)
        for (int relation = 0; relation < 5; ++relation)
            for (const int lag : {-3, 0, 2}) {
                // Tries all 6 * 7 = 42 pairs of starts. With ends 0, lag 2 and equality, i + 2 = j
                // leaves i from 0 to 4, because j ends at 6, so 5 schedules are expected.
                int expected = 0;
                for (int i = 0; i + a <= horizon; ++i)
                    for (int j = 0; j + b <= horizon; ++j) {
                        const int left = (ends < 2 ? i : i + a) + lag, right = ends % 2 ? j + b : j;
                        const bool holds[] = {left <= right, left >= right, left<right, left> right, left == right};
                        expected += holds[relation];
                    }
                // Each case needs a project without the orders of the cases before it, so the one
                // of the fixture isn't used.
                IQXEScheduler& scheduler = IQXEScheduler::create("Project");
                scheduler.QXIGetMainJob()->SetFinishValue(horizon);
                IQXEJob &first = IQXEJob::create("A", &scheduler, nullptr),
                        &second = IQXEJob::create("B", &scheduler, nullptr);
                first.SetDurationValue(a);
                second.SetDurationValue(b);
                IQXEConstraintJobOrder::create(&first, &second, JobSlotsPair(ends), RelationType(relation), lag,
                                               &scheduler);
                int found = 0;
                // Some cases have no schedule: with ends 1, relation 3 and lag -3, i - 3 > j + 2
                // needs an i above 5. Whether the engine notices it here or in the search, found
                // stays 0.
                if ((scheduler.PreGenerate() || scheduler.Generate() || scheduler.PostGenerate() ||
                     scheduler.Calculate()) == 0)
                    while (scheduler.SkipToNextSolution() == ssFound) ++found;
                EXPECT_EQ(found, expected) << "ends " << ends << ", relation " << relation << ", lag " << lag;
                IQXEScheduler::destroy(scheduler);
            }
}

TEST_F(Project, APartThatAlwaysHoldsLeavesTheOtherPart) {
    IQXEJob &a = job(2), &b = job(3);
    IQXEJobPool& alone = IQXEJobPool::create(&s);
    alone.QXIAddJob(a);
    // A pool with one job can't be violated, so the conjunction says as much as the order alone.
    // Then a fills 0 to 2 and b, which is 3 long, has to start at 2 to end by 5; calculate must
    // find that without a search.
    IQXEBoolConstraint::create(&IQXEConstraintUnsimultJobs::create(&alone, &s), opAnd,
                               &IQXEConstraintJobOrder::create(&a, &b, jspFinishStart, rtLessEqual, 0, &s), &s);
    within(5);
    ASSERT_EQ(calculate(), 0);
    EXPECT_EQ(at(b.QXIGetStart()), 2);
}

TEST_F(Project, TooMuchWorkForOneMachineIsAContradictionAtOnce) {
    IQXEResource& machine = IQXEResource::create("Machine", &s, nullptr);
    // 12 jobs of 10 need 120 on one machine. For 119, calculate itself has to say no, before any
    // order is tried.
    for (int i = 0; i < 12; ++i) job(10).QXIAttachResource(&machine, "", true, nullptr, nullptr);
    within(119);
    EXPECT_EQ(calculate(), 1);
    within(120);
    EXPECT_EQ(calculate(), 0);
}

// So many jobs that nobody could try their orders, in the middle of a long project.
TEST_F(Project, TooMuchWorkBetweenTwoDatesHasNoSchedule) {
    constexpr int jobs = 600, duration = 3, begin = 1000;
    IQXEResource& machine = IQXEResource::create("Machine", &s, nullptr);
    IQXEResourcePool& pair = people({1, 1});
    IQXEDiscreteResource& crew = IQXEDiscreteResource::create("Crew", &s, nullptr);
    // With 2 people for a job, one of the 5 is left over, so 2 jobs at once are the most. Adding
    // up the work wouldn't show it: 600 * 3 * 2 = 3600 is less than 5 * 899 = 4495.
    crew.SetCapacityValue(5, 5);
    struct {
        std::function<void(IQXEJob&)> use;
        int atOnce;
        std::vector<IQXEJob*> jobs{};
    } users[] = {
        {[&](IQXEJob& job) { job.QXIAttachResource(&machine, "", true, nullptr, nullptr); }, 1},
        {[&](IQXEJob& job) { job.QXIAttachPool(&pair, 1, true, true, nullptr, nullptr); }, 2},
        {[&](IQXEJob& job) { job.QXIAttachDiscreteResource(&IQXEDiscreteResourceUsage::create("", &crew, 2, 2, &s)); },
         2},
    };
    within(10'000);
    for (auto& user : users)
        for (int i = 0; i < jobs; ++i) {
            user.jobs.push_back(&job(duration));
            user.use(*user.jobs.back());
            user.jobs.back()->SetStartValue(begin, 10'000);
        }
    // It may be calculate or the search that finds out there is no schedule; both count as
    // impossible.
    const auto isPossible = [&] { return calculate() == 0 && s.SkipToNextSolution() == ssFound; };
    for (auto& user : users) {
        // 600 jobs of 3 are 1800 units of time: the machine is done at 2800, the pair and the crew
        // at 1900.
        const int end = begin + jobs * duration / user.atOnce;
        for (const int last : {end - 1, end}) {
            // The 0 adds nothing, as the start is bound to 1000 or later already. After its turn a
            // group keeps the date that is possible, so it doesn't disturb the next one.
            for (IQXEJob* job : user.jobs) job->SetFinishValue(0, last);
            EXPECT_EQ(isPossible(), last == end) << user.atOnce << " at once";
        }
    }
}

// Each group needs the room from its first job to its last, however long the second waits.
TEST_F(Project, TooManyGroupsForOneRoomHaveNoSchedule) {
    constexpr int groups = 200, first = 3, second = 2, begin = 1000;
    IQXEResource& room = IQXEResource::create("Room", &s, nullptr);
    std::vector<IQXEJob*> all;
    for (int i = 0; i < groups; ++i) {
        all.push_back(&IQXEJob::create("Group", &s, nullptr));
        IQXEJob &a = job(first), &b = job(second);
        // The group gets no duration of its own but spans its parts, so it takes 3 + 2 at least.
        // 200 of them one after the other end at 2000.
        for (IQXEJob* part : {&a, &b}) all.back()->QXIAddSubjob(part, true);
        IQXEConstraintJobOrder::create(&a, &b, jspFinishStart, rtLessEqual, 0, &s);
        all.back()->QXIAttachResource(&room, "", true, nullptr, nullptr);
        all.back()->SetStartValue(begin, 10'000);
    }
    within(10'000);
    const int end = begin + groups * (first + second);
    for (const int last : {end - 1, end}) {
        for (IQXEJob* group : all) group->SetFinishValue(0, last);
        EXPECT_EQ(calculate() == 0 && next(), last == end);
    }
}

// The second job may begin a day before the first one at most, but takes two and needs the whole crew.
TEST_F(Project, WhatACrewMakesImpossibleIsNotTriedSecondBySecond) {
    constexpr int day = 86'400;
    IQXEJob &first = job(3 * day), &second = job(2 * day);
    IQXEDiscreteResource& crew = IQXEDiscreteResource::create("Crew", &s, nullptr);
    crew.SetCapacityValue(3, 3);
    first.QXIAttachDiscreteResource(&IQXEDiscreteResourceUsage::create("", &crew, 1, 1, &s));
    second.QXIAttachDiscreteResource(&IQXEDiscreteResourceUsage::create("", &crew, 3, 3, &s));
    // 1 + 3 is more than the crew of 3, so the jobs can't overlap. This order forbids the second
    // job after the first. Before it, the second would have to start two days earlier, but the
    // next order allows one.
    IQXEConstraintJobOrder::create(&first, &second, jspFinishStart, rtGreater, 0, &s);
    IQXEConstraintJobOrder::create(&second, &first, jspStartStart, rtGreaterEqual, day, &s);
    within(6 * day);
    // The contradiction isn't expected here yet. The search has to find it without stepping
    // through the 518,400 seconds of the six days.
    ASSERT_EQ(calculate(), 0);
    EXPECT_EQ(s.SkipToNextSolution(), ssNone);
}

TEST_F(Project, OrdersInACircleAreAContradictionAtOnce) {
    orderInACircle(3);
    EXPECT_EQ(calculate(), 1);
}

TEST_F(Project, SoAreThoseInACircleOfHundreds) {
    orderInACircle(300);
    EXPECT_EQ(calculate(), 1);
}

TEST_F(Project, SumsBeyondTheLargestIntAreNoOverflow) {
    IQXEResource& machine = IQXEResource::create("Machine", &s, nullptr);
    // Together the jobs need 6,000,000,000, far above 2,147,483,647. Cut to 32 bits the sum would
    // be 1,705,032,704, which looks as if it fitted.
    for (int i = 0; i < 4; ++i) job(1'500'000'000).QXIAttachResource(&machine, "", true, nullptr, nullptr);
    EXPECT_EQ(calculate(), 1);
}

TEST_F(Project, ASlotAndAVariableOfTheSameNameStayApart) {
    IQXEJob& j = job(2, nullptr, "J");
    // Texts reach the slot of a job with an underscore, like Job_Start in a later test, so this
    // variable has just the name that belongs to the start of J.
    IQXEIntVariable& other = IQXEIntVariable::create("J_Start", &s);
    other.SetValue(7);
    within(5);
    ASSERT_EQ(calculate(), 0);
    EXPECT_EQ(range(j.QXIGetStart()), std::pair(0, 3));
    EXPECT_EQ(at(&other), 7);
}

TEST_F(Project, EachObjectOfAClassHasItsOwnSlotsAndConstraints) {
    IQXEJobClass& costly = IQXEJobClass::create("Costly", &s);
    IQXEIntVariable& cost = IQXEIntVariable::create("Cost", &s);
    EXPECT_EQ(costly.QXIAddSlot(&cost), 1);
    // A name that the class has already is answered with 2. The slot added first stays in use, as
    // the constraint on cost below still decides what Cost is.
    EXPECT_EQ(costly.QXIAddSlot(&IQXEIntVariable::create("Cost", &s)), 2);
    // States Cost = Duration * 2: the result comes first, then the left side, the operation and
    // the right side. It is written once for the class but holds for the slots of each object, 3 *
    // 2 for a and 4 * 2 for b.
    costly.QXIAddConstraint(
        &IQXEArithmExpr::create(&cost, costly.QXIGetSlot("Duration"), opTimes, &IQXEIntConstant::create(2, &s), &s));
    IQXEJob &a = job(3, &costly), &b = job(4, &costly);
    ASSERT_EQ(calculate(), 0);
    EXPECT_EQ(at(a.QXIGetSlot("Cost")), 6);
    EXPECT_EQ(at(b.QXIGetSlot("Cost")), 8);
}

TEST_F(Project, FreeHandTextsOfClassesReachEachObjectsSlots) {
    IQXEJobClass& first = IQXEJobClass::create("First", &s);
    IQXEJobClass& second = IQXEJobClass::create("Second", &s);
    first.QXIAddSlot(&IQXEIntVariable::create("my cost", &s));
    IQXEJob &a = job(3, &first), &b = job(4, &first), &c = job(5, &second);
    s.PreGenerate();
    s.Generate();
    // The blank in the name of the slot is written as an underscore in texts. Both classes use the
    // same title for their texts, and neither may replace the other.
    first.AddFHC("Free hand 1", "my_cost = 10 * Duration;");
    // TryFHC answers with the message itself; the second = stands in column 11.
    EXPECT_EQ(s.TryFHC("my_cost = = 1;", &first, "Wrong").substr(0, 17), "line 1, column 11");
    second.AddFHC("Free hand 1", "Start >= 7;");
    s.AddFHC("int x = 5;");
    s.PostGenerate();
    ASSERT_EQ(s.Calculate(), 0);
    s.GetCurrentSolution();
    EXPECT_EQ(at(a.QXIGetSlot("my cost")), 30);
    EXPECT_EQ(at(b.QXIGetSlot("my cost")), 40);
    EXPECT_EQ(range(c.QXIGetStart()).first, 7);
    EXPECT_EQ(range(a.QXIGetStart()).first, 0);
}

TEST_F(Project, FreeHandTextsAreCheckedBeforeTheyAreUsed) {
    // Names in a text can't be looked up until the variables are generated, so even a correct text
    // is refused here.
    EXPECT_EQ(s.CheckFHC("true;"), 1);
    EXPECT_EQ(getLastError()->text, dstring("Bad uir handle"));
    IQXEJob& j = job(3);
    s.PreGenerate();
    s.GenerateVariables();
    EXPECT_EQ(j.CheckFHC("Right", "Start + 2 < Finish;"), 0);
    EXPECT_TRUE(getLastError() == nullptr);
    EXPECT_EQ(j.CheckFHC("Wrong", "Begin = 3;"), 1);
    const TErrorPtr error = getLastError();
    ASSERT_TRUE(error != nullptr);
    EXPECT_EQ(error->type, errWarning);
    EXPECT_EQ(error->text.view().substr(0, 16), "line 1, column 1") << error->text;
}

TEST_F(Project, SetVariablesTakePart) {
    IQXEJob& j = job(1);
    within(9);
    s.PreGenerate();
    s.Generate();
    // days is a variable with one value and must not multiply the schedules. The next text leaves
    // the starts 2, 5 and 6, so there are three.
    s.AddFHC("set days = {2, 5..6};");
    s.AddFHC("Job_Start in {2, 5..6};");
    ASSERT_EQ(s.PostGenerate(), 0);
    ASSERT_EQ(s.Calculate(), 0);
    EXPECT_EQ(count(), 3);
    EXPECT_EQ(at(j.QXIGetDuration()), 1);
}

TEST_F(Project, TheDurationFollowsFromWorkAndPower) {
    IQXEResourcePool& pool = people({2, 3, 5});
    // Somebody without the slot Speed can't do the painting. That leaves 30 / 2, 30 / 3 and 30 /
    // 5, so durations of 15, 10 and 6.
    pool.QXIAddResource(IQXEResource::create("Without speed", &s, nullptr));
    IQXEIntVariable& work = IQXEIntVariable::create("Work", &s);
    work.SetValue(30);
    IQXEJob& painting = IQXEJob::create("Painting", &s, nullptr);
    ASSERT_EQ(painting.QXIAttachPool(&pool, 1, true, true, "Speed", &work), 1);
    job(4).QXIAttachPool(&pool, 1, true, true, nullptr, &work); // no power: no part in the work
    painting.SetStartValue(0);
    painting.SetFinishValue(0, 100);
    within(100);
    ASSERT_EQ(calculate(), 0);
    std::set<int> durations;
    // The free times of the other job multiply the schedules, so the loop ends after 1000 of them;
    // all three durations have to turn up by then.
    for (int i = 0; i < 1000 && next(); ++i) durations.insert(at(painting.QXIGetDuration()));
    EXPECT_EQ(durations, (std::set{6, 10, 15}));
}

TEST_F(Project, ARefusedResourceChangesNothing) {
    IQXEResource& machine = IQXEResource::create("Machine", &s, nullptr);
    IQXEJob& j = job(3);
    // The answer is 1 for a resource that was attached, 2 for one that the job has already and 0
    // for null.
    EXPECT_EQ(j.QXIAttachResource(&machine, "", true, nullptr, nullptr), 1);
    EXPECT_EQ(j.QXIAttachResource(&machine, "", false, nullptr, nullptr), 2);
    EXPECT_EQ(j.QXIAttachResource(nullptr, "", false, nullptr, nullptr), 0);
    EXPECT_EQ(j.QXIAttachPool(&IQXEResourcePool::create(&s), 1, true, true, nullptr, nullptr), 3);
    int users = 0;
    machine.QXIForEachNonExclJob([](IQXEJob&, void* count) { ++*static_cast<int*>(count); }, &users);
    EXPECT_EQ(users, 0);
    // users is still 0 from the check above, so it can be used again. The job must appear once, as
    // attached first, and not a second time from the refused call.
    machine.QXIForEachExclJob([](IQXEJob&, void* count) { ++*static_cast<int*>(count); }, &users);
    EXPECT_EQ(users, 1);
}

TEST_F(Project, EveryUnitCountsInTheShortestSchedule) {
    IQXEResourcePool& pool = people({1, 2, 3});
    IQXEIntVariable& work = IQXEIntVariable::create("Work", &s);
    work.SetValue(6);
    job(1).QXIAttachPool(&pool, 2, true, true, nullptr, nullptr);
    // The jobs need two people each out of three, so they can't overlap. Any pair has a speed of
    // 3, 4 or 5 together and needs 2 units of time for the work of 6, rounded up.
    IQXEJob::create("Painting", &s, nullptr).QXIAttachPool(&pool, 2, false, true, "Speed", &work);
    IQXEMinimizeJobDuration::create(s.QXIGetMainJob(), &s);
    ASSERT_EQ(calculate(), 0);
    ASSERT_TRUE(next());
    EXPECT_EQ(at(s.QXIGetMainJob()->QXIGetDuration()), 1 + 2);
}

// With a speed of 5, the work ends within a unit of time; 4 does it.
TEST_F(Project, HowFastSomebodyWorksMayBeOpen) {
    IQXEResourcePool& pool = people({0});
    // The 0 given to people is replaced by a range. Three units of time at speed 4 give exactly
    // 12, while two would need a speed of 6.
    pool.QXIGetIthResource(0)->QXIGetSlot("Speed")->SetValue(1, 5);
    IQXEIntVariable& work = IQXEIntVariable::create("Work", &s);
    work.SetValue(12);
    IQXEJob::create("Painting", &s, nullptr).QXIAttachPool(&pool, 1, true, true, "Speed", &work);
    IQXEMinimizeJobDuration::create(s.QXIGetMainJob(), &s);
    ASSERT_EQ(calculate(), 0);
    ASSERT_TRUE(next());
    EXPECT_EQ(at(s.QXIGetMainJob()->QXIGetDuration()), 3);
}

// To end at 4 or later, it may begin at once and last longer than it has to.
TEST_F(Project, WorkMayTakeLongerThanTheShortestTime) {
    // The variable has the name of the method and hides it, hence this->.
    IQXEResourcePool& people = this->people({4, 2, 3});
    IQXEIntVariable& work = IQXEIntVariable::create("Work", &s);
    work.SetValue(0);
    IQXEJob& watching = job(0);
    watching.SetDurationValue(0, 9);
    watching.SetFinishValue(4, 6);
    watching.QXIAttachResource(people.QXIGetIthResource(1), "", true, nullptr, nullptr);
    watching.QXIAttachPool(&people, 1, true, false, "Speed", &work);
    for (const int duration : {1, 2}) job(duration).QXIAttachPool(&people, 1, true, true, nullptr, nullptr);
    // With no work to do, the shortest time is 0. If watching were held to that, it would begin at
    // 4 and this job, which may not start before it, would end at 5 instead of 4.
    IQXEConstraintJobOrder::create(&watching, &job(1), jspStartStart, rtLessEqual, 0, &s);
    IQXEMinimizeJobDuration::create(s.QXIGetMainJob(), &s);
    ASSERT_EQ(calculate(), 0);
    ASSERT_TRUE(next());
    EXPECT_EQ(at(s.QXIGetMainJob()->QXIGetDuration()), 4);
}

// Each of two rooms is six hours of work, and somebody has to do something else for four.
TEST_F(Project, WhoDoesSomethingElseLeavesWorkToTheOthers) {
    IQXEResourcePool& painters = people({2, 2});
    IQXEIntVariable& room = IQXEIntVariable::create("Room", &s);
    room.SetValue(12);
    for (int i = 0; i < 2; ++i)
        IQXEJob::create("Painting", &s, nullptr).QXIAttachPool(&painters, 1, true, true, "Speed", &room);
    job(4).QXIAttachPool(&painters, 1, true, true, nullptr, nullptr);
    ASSERT_EQ(calculate(), 0); // before any search
    int shortest, longest;
    s.QXIGetMainJob()->GetDurationValue(shortest, longest);
    // The paintings are 24 of work, and the other job keeps somebody with speed 2 busy for 4,
    // which costs 8 more. 32 / 4 = 8, where the work alone would suggest 6.
    EXPECT_EQ(shortest, (12 + 12 + 2 * 4) / (2 + 2));
}

TEST_F(Project, WhoNeedsNoUnitsOfAPoolTakesNone) {
    IQXEResourcePool& pool = IQXEResourcePool::create(&s);
    pool.QXIAddResource(IQXEResource::create("Machine", &s, nullptr));
    // Both jobs fill the whole time of 3. If the one with 0 units claimed the only machine, they
    // would have to follow each other and need 6.
    for (const int units : {0, 1}) job(3).QXIAttachPool(&pool, units, true, true, nullptr, nullptr);
    within(3);
    EXPECT_EQ(calculate(), 0);
}

TEST_F(Project, AJobWaitsForTheSecondDelivery) {
    IQXEQuantityResource& paint = IQXEQuantityResource::create("Paint", &s, nullptr);
    paint.SetInitialQuantityValue(0.1, 0.1);
    paint.AddBreak(9, 9, 0.2, 0.2); // not in the order of time
    paint.AddBreak(4, 4, 0.1, 0.1);
    IQXEJob &small = job(2), &large = job(2);
    // This job needs 0.3 at once. The stock is 0.1 until 4 and 0.2 until 9, then 0.4 in total. The
    // small job takes 0.05 * 2 = 0.1 of that, so exactly 0.3 is left and rounding must not make it
    // less.
    IQXEQuantityResourceUsage& taken = IQXEQuantityResourceUsage::create("", &paint, 0.3, 0.3, consumedAtStart, &s);
    EXPECT_EQ(large.QXIAttachQuantityResource(&taken), 1);
    small.QXIAttachQuantityResource(&IQXEQuantityResourceUsage::create("", &paint, 0.05, 0.05, consumedPerTime, &s));
    IQXEMinimizeJobDuration::create(s.QXIGetMainJob(), &s);
    ASSERT_EQ(calculate(), 0);
    ASSERT_TRUE(next());
    EXPECT_EQ(at(large.QXIGetStart()), 9);
    EXPECT_EQ(at(s.QXIGetMainJob()->QXIGetFinish()), 11);
    double low, high;
    paint.GetConsumptionValue(low, high);
    EXPECT_NEAR(low, 0.4, 1e-9);
    taken.GetConsumptionValue(low, high);
    EXPECT_EQ(low, 0.3);
}

// Either may come first.
TEST_F(Project, AJobWaitsForTheFirstOfOpenDeliveries) {
    constexpr int hour = 3600;
    IQXEQuantityResource& sand = IQXEQuantityResource::create("Sand", &s, nullptr);
    sand.SetInitialQuantityValue(1, 1);
    // The first two numbers are the earliest and latest time, the others the least and most that
    // arrives. The entry below may come at 7 and is enough alone, so the one written first must
    // not decide the start.
    sand.AddBreak(8 * hour, 13 * hour, 3, 3);
    sand.AddBreak(7 * hour, 9 * hour, 4, 5);
    IQXEJob& filling = job(hour);
    filling.QXIAttachQuantityResource(&IQXEQuantityResourceUsage::create("", &sand, 2, 2, consumedAtStart, &s));
    within(20 * hour);
    IQXEMinimize::create(filling.QXIGetStart(), &s);
    ASSERT_EQ(calculate(), 0);
    EXPECT_EQ(range(filling.QXIGetStart()).first, 7 * hour);
    ASSERT_TRUE(next());
    EXPECT_EQ(at(filling.QXIGetStart()), 7 * hour);
}

TEST_F(Project, WhatIsTakenMayBeOpen) {
    IQXEQuantityResource& sand = IQXEQuantityResource::create("Sand", &s, nullptr);
    sand.SetInitialQuantityValue(1, 1);
    sand.AddBreak(5, 6, 2, 3);
    IQXERealVariable& amount = IQXERealVariable::create("Amount", &s);
    amount.SetValue(2.5, 10.0);
    IQXEJob& filling = job(2);
    filling.QXIAttachQuantityResource(&IQXEQuantityResourceUsage::create("", &sand, &amount, consumedAtStart, &s));
    // Without the delivery there is 1, less than the 2.5 needed, so the start is 5 at the
    // earliest. If the delivery brings its most, 1 + 3 = 4 can be taken, and both goals are met
    // together.
    IQXEMinimize::create(filling.QXIGetStart(), &s);
    IQXEMaximize::create(&amount, &s);
    ASSERT_EQ(calculate(), 0);
    ASSERT_TRUE(next());
    double low, high;
    amount.GetValue(low, high);
    EXPECT_EQ(at(filling.QXIGetStart()), 5);
    EXPECT_NEAR(low, 4, 1e-3);
}

// Decimals that the schedule needs are told as they are, not as 39.99998.
TEST_F(Project, AScheduleTellsWhatHasToBeThereAtFirst) {
    IQXEQuantityResource& stock = IQXEQuantityResource::create("Stock", &s, nullptr);
    stock.SetInitialQuantityValue(0, 1e19);
    // A delivery before time 0 is there from the beginning. The jobs need 3 * 30 = 90, so 39.5 is
    // missing, and that least amount is told out of the wide range allowed.
    stock.AddBreak(-1, -1, 50.5, 50.5);
    for (int i = 0; i < 3; ++i)
        job(3).QXIAttachQuantityResource(&IQXEQuantityResourceUsage::create("", &stock, 30, 30, consumedAtStart, &s));
    within(10);
    ASSERT_EQ(calculate(), 0);
    ASSERT_TRUE(next());
    double low = 0, high = 0;
    stock.GetInitialQuantityValue(low, high);
    EXPECT_EQ(std::pair(low, high), std::pair(39.5, 39.5));
}

TEST_F(Project, TheLeastStockIsToldWithoutRests) {
    within(6);
    IQXEQuantityResource& stock = IQXEQuantityResource::create("Stock", &s, nullptr);
    stock.SetInitialQuantityValue(0, 6);
    stock.AddBreak(2, 2, 0.3, 0.3);
    job(2).QXIAttachQuantityResource(&IQXEQuantityResourceUsage::create("", &stock, 0.2, 0.2, consumedAtStart, &s));
    job(3).QXIAttachQuantityResource(&IQXEQuantityResourceUsage::create("", &stock, 0.1, 0.1, consumedPerTime, &s));
    // The jobs take 0.2 + 3 * 0.1 = 0.5 and 0.3 arrives, so 0.2 has to be there. In doubles, 3 *
    // 0.1 is 0.30000000000000004; the comparison below is exact and lets no such rest through.
    IQXEMinimize::create(stock.QXIGetInitialQuantity(), &s);
    for (const auto option : {IQXEScheduler::soExact, IQXEScheduler::soNarrowed}) {
        s.SetSolutionOption(option);
        ASSERT_EQ(calculate(), 0);
        ASSERT_TRUE(next());
        double low = 0, high = 0;
        stock.GetInitialQuantityValue(low, high);
        EXPECT_EQ(std::pair(low, high), std::pair(0.2, 0.2)) << option;
    }
}

TEST_F(Project, WhatIsTrueCanBeAGoal) {
    within(10);
    IQXEBoolVariable& late = IQXEBoolVariable::create("Late", &s);
    // States late = (start > 3). The job is 4 long, so it starts at 6 at the latest. All schedules
    // that reach the goal have to be given, not just the first.
    IQXEArithmExpr::create(&late, job(4).QXIGetStart(), opGreater, &IQXEIntConstant::create(3, &s), &s);
    IQXEMaximize::create(&late, &s);
    ASSERT_EQ(calculate(), 0);
    EXPECT_EQ(count(), 3) << "it begins at 4, 5 or 6";
}

// Its values go back into the project as they were read.
TEST_F(Project, AConfirmedScheduleStaysPossible) {
    IQXEQuantityResource& sand = IQXEQuantityResource::create("Sand", &s, nullptr);
    sand.SetInitialQuantityValue(5.7, 5.7);
    IQXERealVariable& amount = IQXERealVariable::create("", &s);
    amount.SetValue(2.5, 2.7);
    job(1).QXIAttachQuantityResource(&IQXEQuantityResourceUsage::create("", &sand, &amount, consumedPerTime, &s));
    // A negative amount adds to the stock instead of taking from it.
    job(4).QXIAttachQuantityResource(&IQXEQuantityResourceUsage::create("", &sand, -2.2, -2.2, consumedAtStart, &s));
    IQXEMinimizeJobDuration::create(s.QXIGetMainJob(), &s);
    ASSERT_EQ(calculate(), 0);
    ASSERT_TRUE(next());
    // SetValue turns the values that were read into statements for the next calculation. Whatever
    // rounding they carry, they must not contradict each other. The cast gives the list one common
    // type.
    for (IQXEVariable* value : {sand.QXIGetQuantity(), sand.QXIGetConsumption(), (IQXEVariable*)&amount}) {
        double low, high;
        value->GetValue(low, high);
        value->SetValue(low, high);
    }
    ASSERT_EQ(calculate(), 0);
    EXPECT_TRUE(next());
}

// Each second one to 1.2 litres, two hours' worth of them until the delivery after five hours: both wait four hours.
TEST_F(Project, OpenAmountsTakenEvenlyArePlannedInSeconds) {
    constexpr int hour = 3600;
    IQXEQuantityResource& water = IQXEQuantityResource::create("Water", &s, nullptr);
    water.SetInitialQuantityValue(2 * hour, 2 * hour);
    water.AddBreak(5 * hour, 5 * hour, 20 * hour, 20 * hour);
    for (int i = 0; i < 2; ++i)
        job(4 * hour).QXIAttachQuantityResource(
            &IQXEQuantityResourceUsage::create("", &water, 1, 1.2, consumedPerTime, &s));
    // At 1 a second, both jobs use 2 * 3600 = 7200 between four and five o'clock, which is all
    // there is. If one began at three, the other would have to wait until five and end at nine.
    IQXEMinimizeJobDuration::create(s.QXIGetMainJob(), &s);
    ASSERT_EQ(calculate(), 0);
    ASSERT_TRUE(next());
    EXPECT_EQ(at(s.QXIGetMainJob()->QXIGetFinish()), 8 * hour);
}

// Two thirds of a day's worth are left over at the delivery, whoever takes them. Behind it, the pump has to run on
// until enough is taken: it must be seen as one, although it takes in two ways.
TEST_F(Project, WhatAJobTakesInTwoWaysIsOneAmount) {
    constexpr int day = 86'400;
    IQXEQuantityResource& water = IQXEQuantityResource::create("Water", &s, nullptr);
    water.SetInitialQuantityValue(1.3 * day, 1.3 * day);
    // At least 1.9 days' worth has to be taken, but only 1.3 is there until the delivery. So 0.6
    // is left for the time after it.
    water.SetConsumptionValue(1.9 * day, 10.0 * day);
    water.AddBreak(5 * day, 5 * day, 4 * day, 4 * day);
    const auto take = [&](IQXEJob& job, double least, double most, ConsumptionType type) {
        job.QXIAttachQuantityResource(&IQXEQuantityResourceUsage::create("", &water, least, most, type, &s));
    };
    IQXEJob& pump = job(0);
    pump.SetDurationValue(0, 4 * day);
    take(pump, 0.1, 0.1, consumedPerTime);
    take(pump, 1, 1, consumedPerTime);
    take(job(day), 0.6 * day, 0.9 * day, consumedAtStart);
    IQXEMinimizeJobDuration::create(s.QXIGetMainJob(), &s);
    s.QXIGetMainJob()->SetFinishValue(0, 9 * day);
    ASSERT_EQ(calculate(), 0);
    ASSERT_TRUE(next());
    // 0.6 * 86,400 = 51,840, and divided by 1.1 that is 47,127.3, rounded up to whole seconds.
    // Counting just the larger of the two rates would give 51,840 seconds.
    EXPECT_EQ(at(s.QXIGetMainJob()->QXIGetFinish()), 5 * day + 47'128); // 0.6 days' worth at 1.1
}

// All that is there before a delivery that comes too late. Who takes how much of it is open.
TEST_F(Project, TheMostIsTakenAtOnce) {
    constexpr int day = 86'400;
    IQXEQuantityResource& water = IQXEQuantityResource::create("Water", &s, nullptr);
    water.SetInitialQuantityValue(3 * day, 3 * day);
    water.AddBreak(10 * day, 10 * day, 4 * day, 4 * day);
    const auto take = [&](IQXEJob& job, double least, double most, ConsumptionType type) {
        job.QXIAttachQuantityResource(&IQXEQuantityResourceUsage::create("", &water, least, most, type, &s));
    };
    IQXEJob& pump = job(0);
    pump.SetDurationValue(2 * day, 3 * day);
    take(pump, 0.2, 0.2, consumedPerTime);
    take(job(day), 0.5, 0.9, consumedPerTime);
    take(job(day), 1.7 * day, 2 * day, consumedAtStart);
    s.QXIGetMainJob()->SetFinishValue(0, 10 * day);
    // The jobs take 0.4 + 0.5 + 1.7 = 2.6 days' worth at least and 0.6 + 0.9 + 2 = 3.5 at most, so
    // it is the stock of 3 that sets the limit.
    IQXEMaximize::create(water.QXIGetConsumption(), &s);
    ASSERT_EQ(calculate(), 0);
    ASSERT_TRUE(next());
    double low, high;
    water.GetConsumptionValue(low, high);
    EXPECT_NEAR(high, 3 * day, 1e-3);
}

TEST_F(Project, ThreeTenthsAreEnoughForThreeTimesATenthOrMore) {
    IQXEQuantityResource& sand = IQXEQuantityResource::create("Sand", &s, nullptr);
    sand.SetInitialQuantityValue(0.3, 0.3);
    for (int i = 0; i < 3; ++i)
        job(1).QXIAttachQuantityResource(&IQXEQuantityResourceUsage::create("", &sand, 0.1, 0.2, consumedAtStart, &s));
    // In doubles, 0.1 + 0.1 + 0.1 comes out slightly above 0.3. The engine has to forgive that,
    // but not the hundredth that is missing below.
    EXPECT_EQ(calculate(), 0);
    sand.SetInitialQuantityValue(0.29, 0.29);
    EXPECT_EQ(calculate(), 1);
}

// As decimals, 2.3 + 4.6 is 6.9, and 6 + 3.7 is 9.7; the doubles next to them miss each other.
TEST_F(Project, ADeliveryFillsAStockUpToTheTenth) {
    struct Case {
        double initial, least, most, limit, taken;
    };
    // The first case takes all of 6.9 at once, the second has a limit equal to stock plus least
    // delivery, and the third brings both together at 0.9.
    for (const auto& [initial, least, most, limit, taken] :
         {Case{2.3, 4.6, 4.6, 100, 6.9}, Case{6, 3.7, 4, 9.7, 1}, Case{0.3, 0, 0.6, 0.9, 0.9}}) {
        IQXEQuantityResource& paint = IQXEQuantityResource::create("Paint", &s, nullptr);
        paint.SetInitialQuantityValue(initial, initial);
        paint.SetQuantityValue(0, limit);
        paint.AddBreak(1, 1, least, most);
        job(1).QXIAttachQuantityResource(
            &IQXEQuantityResourceUsage::create("", &paint, taken, taken, consumedAtStart, &s));
        EXPECT_EQ(calculate(), 0) << initial;
        // A hundredth less than what is taken can't work: the stock never holds enough for the job
        // or, in the second case, 0.99 is below the 6 it begins with.
        paint.SetQuantityValue(0, taken - 0.01);
        EXPECT_EQ(calculate(), 1) << initial;
        // The limit just set contradicts this resource for good, which would make the next round
        // fail as well.
        IQXEObject::destroy(paint);
    }
}

TEST_F(Project, ACrewsAmountsMayBeVariablesOfTheProject) {
    IQXEDiscreteResource& crew = IQXEDiscreteResource::create("Crew", &s, nullptr);
    crew.SetCapacityValue(3, 5);
    IQXERealVariable& half = IQXERealVariable::create("Half", &s);
    half.SetValue(2.0, 2.9);
    for (int i = 0; i < 2; ++i)
        job(4).QXIAttachDiscreteResource(&IQXEDiscreteResourceUsage::create("", &crew, &half, &s));
    // The goal stated first counts more. A crew of 3 can't give 2 + 2 at once, so the jobs follow
    // each other and take 8, although a crew of 4 could be done after 4.
    IQXEMinimize::create(crew.QXIGetCapacity(), &s);
    IQXEMinimizeJobDuration::create(s.QXIGetMainJob(), &s);
    ASSERT_EQ(calculate(), 0);
    ASSERT_TRUE(next());
    EXPECT_EQ(at(crew.QXIGetCapacity()), 3);
    EXPECT_EQ(at(s.QXIGetMainJob()->QXIGetDuration()), 8);
}

// Whenever that is: a project without an end has billions of seconds to try.
TEST_F(Project, TheSmallestCrewIsFoundForWhoWorksTogether) {
    IQXEDiscreteResource& crew = IQXEDiscreteResource::create("Crew", &s, nullptr);
    crew.SetCapacityValue(4, 100);
    const auto need = [&](IQXEJob& job, int people) {
        job.QXIAttachDiscreteResource(&IQXEDiscreteResourceUsage::create("", &crew, people, people, &s));
    };
    IQXEJob &phase = job(0), &inside = job(60), &first = job(60), &second = job(60);
    phase.SetDurationValue(0, 1'000'000);
    phase.QXIAddSubjob(&inside, false);
    need(phase, 3);
    need(inside, 4);
    // first and second run together for 50 of their 60, which needs 3 + 5 = 8. inside lies within
    // phase, which needs 3 + 4 = 7. The two pairs can be kept apart in time, so the larger number
    // is enough.
    IQXEConstraintJobOrder::create(&first, &second, jspStartStart, rtEqual, 10, &s);
    need(first, 3);
    need(second, 5);
    IQXEMinimize::create(crew.QXIGetCapacity(), &s);
    ASSERT_EQ(calculate(), 0);
    ASSERT_TRUE(next());
    EXPECT_EQ(at(crew.QXIGetCapacity()), 3 + 5);
}

TEST_F(Project, APhaseWithNothingButAMilestoneNeedsNoRoom) {
    IQXEDiscreteResource& crew = IQXEDiscreteResource::create("Crew", &s, nullptr);
    crew.SetCapacityValue(1, 1);
    IQXEJob &building = job(13), &phase = job(0), &milestone = job(0);
    phase.SetDurationValue(0, 9);
    phase.QXIAddSubjob(&milestone, true);
    building.SetStartValue(0);
    phase.SetStartValue(6);
    for (IQXEJob* user : {&building, &phase})
        user->QXIAttachDiscreteResource(&IQXEDiscreteResourceUsage::create("", &crew, 1, 1, &s));
    s.QXIGetMainJob()->SetFinishValue(0, 16);
    // This goal pulls the milestone to a later time, and phase would grow with it. But building
    // holds the only place until 13, so phase can't have any length after its start at 6.
    IQXEMaximize::create(milestone.QXIGetStart(), &s);
    ASSERT_EQ(calculate(), 0);
    ASSERT_TRUE(next());
    EXPECT_EQ(at(phase.QXIGetFinish()), 6);
}

TEST_F(Project, GoalsOfEveryKindAndStrategyAgree) {
    for (const unsigned strategy : {1u, 2u, 3u, 4u})
        for (const unsigned bits : {0u, unsigned(hJobShop), unsigned(hPoolsFirst)}) {
            IQXEScheduler& scheduler = IQXEScheduler::create("Project");
            IQXEIntVariable& x = IQXEIntVariable::create("x", &scheduler);
            IQXEIntVariable& negative = IQXEIntVariable::create("n", &scheduler);
            x.SetValue(0, 10);
            negative.SetValue(-3, -2);
            IQXEMaximize::create(&x, &scheduler);
            IQXEMinimize::create(&negative, &scheduler);
            scheduler.SetOptStrategy(strategy);
            scheduler.HeuristicsOn(bits);
            // The project has no jobs and no length, so nothing but the two variables is left to
            // decide. Their best values, 10 and -3, don't depend on each other and have to come
            // out under each strategy and heuristic.
            scheduler.QXIGetMainJob()->SetFinishValue(0);
            ASSERT_EQ(scheduler.PreGenerate() || scheduler.Generate() || scheduler.PostGenerate(), 0);
            ASSERT_EQ(scheduler.Calculate(), 0);
            ASSERT_EQ(scheduler.SkipToNextSolution(), ssFound);
            scheduler.GetCurrentSolution();
            EXPECT_EQ(at(&x), 10);
            EXPECT_EQ(at(&negative), -3);
            EXPECT_EQ(scheduler.SkipToNextSolution(), ssNone);
            // Asking again after the end gives the same answer, and the best schedule can still be
            // fetched.
            EXPECT_EQ(scheduler.SkipToNextSolution(), ssNone);
            EXPECT_TRUE(scheduler.GetBestSoFarSolution());
            IQXEScheduler::destroy(scheduler);
        }
}

TEST_F(Project, VariablesThatDecideNothingDoNotRepeatSchedules) {
    IQXEIntVariable::create("Remark", &s).SetValue(0, 5);
    IQXEQuantityResource::create("Unused", &s, nullptr).SetInitialQuantityValue(9, 9);
    IQXEJob& j = job(1);
    within(6);
    ASSERT_EQ(calculate(), 0);
    std::set<int> starts;
    // 6 starts and 6 remarks make 36 schedules. The first six must already show all the starts
    // from 0 to 5, instead of one start with six remarks.
    for (int i = 0; i < 6; ++i) {
        ASSERT_TRUE(next());
        starts.insert(at(j.QXIGetStart()));
    }
    EXPECT_EQ(starts.size(), 6u);
    EXPECT_EQ(count(), 5 * 6); // the other remarks
}

TEST_F(Project, NarrowedSolutionsTellOrdersAndLeaveTimesOpen) {
    IQXEJob &a = job(2), &b = job(3), &c = job(1);
    unsimultaneous({&a, &b, &c});
    within(8);
    s.SetSolutionOption(IQXEScheduler::soNarrowed);
    ASSERT_EQ(calculate(), 0);
    // The earliest starts tell the order: a, b, c gives 0, 2, 5 and c, b, a gives 4, 1, 0. Six
    // different entries therefore mean that no order came twice.
    std::set<std::vector<int>> orders;
    int solutions = 0;
    for (; next(); ++solutions) {
        std::vector<int> earliest;
        for (IQXEJob* job : {&a, &b, &c}) {
            const auto [low, high] = range(job->QXIGetStart());
            EXPECT_EQ(high, low + 2); // the slack of 8 - 6
            earliest.push_back(low);
        }
        orders.insert(earliest);
    }
    EXPECT_EQ(solutions, 6);
    EXPECT_EQ(orders.size(), 6u);
}

TEST_F(Project, WhatLeavesNoChoiceIsOneNarrowedSolution) {
    IQXEJob &a = job(2), &b = job(5);
    s.SetSolutionOption(IQXEScheduler::soNarrowed);
    IQXEMinimizeJobDuration& goal = IQXEMinimizeJobDuration::create(s.QXIGetMainJob(), &s);
    ASSERT_EQ(calculate(), 0);
    ASSERT_TRUE(next());
    EXPECT_EQ(range(a.QXIGetStart()), std::pair(0, 3));
    // The goal sets the end to 5, and a may float between 0 and 3. No order has to be chosen, so
    // nothing follows the first solution.
    EXPECT_EQ(count(), 0);

    IQXEObject::destroy(goal);
    IQXEConstraintJobOrder::create(&a, &b, jspFinishStart, rtLessEqual, 0, &s);
    // Jobs that exclude each other usually leave a choice of order, but the constraint above has
    // made it already. 2 + 5 = 7 just fits.
    unsimultaneous({&a, &b});
    within(7);
    ASSERT_EQ(calculate(), 0);
    EXPECT_EQ(count(), 1);
}

TEST_F(Project, ANarrowedSearchNeedsSomethingToDecide) {
    job(2);
    s.SetSolutionOption(IQXEScheduler::soNarrowed);
    ASSERT_EQ(calculate(), 0);
    // There is neither a goal nor a pair of jobs to put in order. That is told as a search that
    // didn't start, not as a project without a schedule.
    EXPECT_EQ(s.SkipToNextSolution(), ssNotStarted);
}

TEST_F(Project, TheSecondCalculationStartsFromWhatWasStated) {
    IQXEResource &first = IQXEResource::create("A", &s, nullptr), &second = IQXEResource::create("B", &s, nullptr);
    IQXEResourcePool& pool = IQXEResourcePool::create(&s);
    pool.QXIAddResource(second);
    pool.QXIAddResource(first);
    EXPECT_EQ(pool.QXIIndexOfResource(&first), 1u);
    IQXEJob& j = job(2);
    j.QXIAttachPool(&pool, 1, true, true, nullptr, nullptr);
    within(4);
    int before = 0;
    for (int run = 0; run < 3; ++run) {
        ASSERT_EQ(calculate(), 0);
        // The variables keep the values of the last schedule after this. If the next run took them
        // as stated, it would find fewer than 3 starts * 2 resources = 6.
        const int found = count();
        if (run > 0) {
            EXPECT_EQ(found, before);
        }
        before = found;
    }
    EXPECT_EQ(before, 6);
    // A shorter project has to take effect in the next calculation: the starts 0 and 1 with 2
    // resources make 4.
    within(3);
    ASSERT_EQ(calculate(), 0);
    EXPECT_EQ(count(), 4);
}

// ---- stopping

struct StopAfter : TQXAbortProc {
    // The time counts from construction, so the object has to be made right before the search.
    // steady_clock doesn't jump when the system's time is changed.
    std::chrono::steady_clock::time_point end;
    explicit StopAfter(int milliseconds)
        : end(std::chrono::steady_clock::now() + std::chrono::milliseconds(milliseconds)) {}
    bool isAbortRequested() override { return std::chrono::steady_clock::now() > end; }
};

TEST_F(Project, AStoppedSearchKeepsItsBestSchedule) {
    // More than can be proven in the time: 20 jobs of 15 operations on 15 machines.
    constexpr int machineCount = 15;
    std::vector<IQXEResource*> machines;
    for (int i = 0; i < machineCount; ++i) machines.push_back(&IQXEResource::create("Machine", &s, nullptr));
    std::mt19937 random(1);
    for (int i = 0; i < 20; ++i) {
        IQXEJob* last = nullptr;
        // Each job visits all 15 machines in an order of its own. std::shuffle may give other
        // orders with another library, so the test expects no particular duration at the end.
        std::shuffle(machines.begin(), machines.end(), random);
        for (IQXEResource* machine : machines) {
            IQXEJob& operation = job(int(random() % 99) + 1);
            operation.QXIAttachResource(machine, "", true, nullptr, nullptr);
            if (last) IQXEConstraintJobOrder::create(last, &operation, jspFinishStart, rtLessEqual, 0, &s);
            last = &operation;
        }
    }
    IQXEMinimizeJobDuration::create(s.QXIGetMainJob(), &s);
    ASSERT_EQ(calculate(), 0);
    // A slow machine needs some rounds to its first schedule.
    for (int milliseconds = 200; !s.GetBestSoFarSolution() && milliseconds < 60'000; milliseconds *= 2) {
        StopAfter stop(milliseconds);
        s.SetAbortProc(&stop);
        // A schedule that isn't proven to be the best doesn't count as found, so the answer is
        // ssAborted even when there is one by now.
        EXPECT_EQ(s.SkipToNextSolution(), ssAborted);
        // stop ends with this round, so the scheduler must not keep its address.
        s.SetAbortProc(nullptr);
    }
    EXPECT_GT(at(s.QXIGetMainJob()->QXIGetDuration()), 0);
}

} // namespace
