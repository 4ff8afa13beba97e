/*
 * Exercises the scheduler's objects through a fixture that gives each test its own project. Some
 * tests read values and return codes directly; others build a small model, destroy or leave out
 * parts of it, and then run PreGenerate, Generate, PostGenerate and Calculate in that order before
 * they ask for a solution. The duration of the main job then tells which constraints still
 * counted. GetCurrentSolution comes before reading values that a search has decided.
 */
#include "scheduler/base/TError.h"
#include "scheduler/engine/engine.h"
#include "scheduler/engine/tests/support/StopAfter.h"

#include <gtest/gtest.h>

// What objects keep and answer, without a calculation.
namespace {

class Objects : public testing::Test {
protected:
    IQXEScheduler& s = IQXEScheduler::create("Project");
    ~Objects() override { IQXEScheduler::destroy(s); }

    // Starts from -7, which no test sets, so that a variable that writes no answer can be told
    // from one that does.
    static std::pair<int, int> whole(IQXEVariable& variable) {
        std::pair<int, int> value{-7, -7};
        variable.GetValue(value.first, value.second);
        return value;
    }
    static std::pair<double, double> real(IQXEVariable& variable) {
        std::pair<double, double> value{-7, -7};
        variable.GetValue(value.first, value.second);
        return value;
    }
};

TEST_F(Objects, VariablesTakeWhatFitsTheirKind) {
    // The least int cannot be written as -2147483648: 2147483648 does not fit an int, and the
    // minus would be applied to a wider type.
    constexpr int least = -2147483647 - 1, greatest = 2147483647;
    IQXEVariable& n = IQXEIntVariable::create("n", &s);
    EXPECT_EQ(whole(n), std::pair(least, greatest));
    // Fractions are cut off towards zero: 2.9 becomes 2, and below -2.9 becomes -2 rather than -3.
    n.SetValue(2.9);
    EXPECT_EQ(whole(n), std::pair(2, 2));
    n.SetValue(-2.9, 3.9);
    EXPECT_EQ(real(n), std::pair(-2.0, 3.0));
    // An end of a range that lies beyond int is moved to the greatest int, whereas a single number
    // beyond it is refused below and the old range 5 to greatest stays.
    n.SetValue(5.0, 3e9);
    EXPECT_EQ(whole(n), std::pair(5, greatest));
    for (const double beyond : {3e9, -1e300}) {
        n.SetValue(beyond);
        EXPECT_EQ(whole(n), std::pair(5, greatest)) << "no other number takes its place";
        const TErrorPtr error = getLastError();
        EXPECT_TRUE(error && error->module == "ITYPES" && error->messageId == (beyond > 0 ? 3 : 2));
    }

    IQXEVariable& x = IQXERealVariable::create("x", &s);
    // An open real variable that is read as whole numbers answers with the full range of int.
    EXPECT_EQ(whole(x), std::pair(least, greatest));
    x.SetValue(1, 2);
    EXPECT_EQ(real(x), std::pair(1.0, 2.0));

    IQXEVariable& b = IQXEBoolVariable::create("b", &s);
    unsigned truth = 9;
    // This is the overload for whole numbers, which does not make a bool variable true: the truth
    // value reads 2 afterwards, and 1 only after the unsigned 1. Reading it as whole numbers
    // leaves the -7 in place.
    b.SetValue(1);
    EXPECT_EQ(whole(b), std::pair(-7, -7));
    b.GetValue(truth);
    EXPECT_EQ(truth, 2u);
    b.SetValue(1u);
    b.GetValue(truth);
    EXPECT_EQ(truth, 1u);

    IQXEVariable& constant = IQXERealConstant::create(5, &s);
    // A constant has one value, so it takes the lower end of the range for both.
    constant.SetValue(1.5, 2.5);
    EXPECT_EQ(real(constant), std::pair(1.5, 1.5));
}

TEST_F(Objects, CallersMayReuseTheirNames) {
    char name[] = "Speed";
    IQXEResourceClass& people = IQXEResourceClass::create("People", &s);
    people.QXIAddSlot(&IQXEIntVariable::create("Speed", &s));
    IQXEResource& person = IQXEResource::create("Person", &s, &people);
    person.QXIGetSlot("Speed")->SetValue(2);
    IQXEIntVariable& work = IQXEIntVariable::create("Work", &s);
    work.SetValue(8);
    IQXEJob& job = IQXEJob::create("Job", &s, nullptr);
    job.QXIAttachResource(&person, name, true, name, &work);
    // The buffer served as both names in the call above. Had the job kept the pointer, it would
    // now look for a slot "xpeed" and miss the speed.
    name[0] = 'x';
    ASSERT_EQ(s.PreGenerate() || s.Generate() || s.PostGenerate() || s.Calculate(), 0);
    s.GetCurrentSolution();
    // Work of 8 at a speed of 2 takes 4.
    EXPECT_EQ(whole(*job.QXIGetDuration()), std::pair(4, 4));
}

TEST_F(Objects, WhatAnOpenDurationTakesOrGivesIsARange) {
    IQXEQuantityResource& stock = IQXEQuantityResource::create("Stock", &s, nullptr);
    IQXEJob& job = IQXEJob::create("Job", &s, nullptr);
    // With a duration of 1 to 3, the end of the total that lies further from zero comes from the
    // longest duration. 2 to 4 per time give 2 * 1 to 4 * 3, that is 2 to 12; -4 to -2 give -4 * 3
    // to -2 * 1; and -4 to 2 give -4 * 3 to 2 * 3, since both ends then grow with the time.
    job.SetDurationValue(1, 3);
    const std::pair<double, double> amounts[] = {{2, 4}, {-4, -2}, {-4, 2}},
                                    expected[] = {{2, 12}, {-12, -2}, {-12, 6}};
    for (std::size_t i = 0; i < std::size(amounts); ++i) {
        const auto [least, most] = amounts[i];
        auto& usage = IQXEQuantityResourceUsage::create("", &stock, least, most, consumedPerTime, &s);
        job.QXIAttachQuantityResource(&usage);
        std::pair<double, double> all;
        usage.GetConsumptionValue(all.first, all.second);
        EXPECT_EQ(all, expected[i]);
    }
}

TEST_F(Objects, DestroyedOnesLeaveNothingBehind) {
    std::vector<IQXEJob*> jobs;
    for (int i = 0; i < 3; ++i) {
        jobs.push_back(&IQXEJob::create("Job", &s, nullptr));
        jobs.back()->SetDurationValue(2);
    }
    IQXEResource &a = IQXEResource::create("A", &s, nullptr), &b = IQXEResource::create("B", &s, nullptr);
    IQXEResourcePool &both = IQXEResourcePool::create(&s), &one = IQXEResourcePool::create(&s);
    for (IQXEResource* resource : {&a, &b}) both.QXIAddResource(*resource);
    one.QXIAddResource(a);
    IQXEDiscreteResource& crew = IQXEDiscreteResource::create("Crew", &s, nullptr);
    IQXEQuantityResource& stock = IQXEQuantityResource::create("Stock", &s, nullptr);
    for (IQXEJob* job : jobs) {
        job->QXIAttachPool(&both, 1, true, true, nullptr, nullptr);
        job->QXIAttachResource(&b, "", true, nullptr, nullptr);
        job->QXIAttachDiscreteResource(&IQXEDiscreteResourceUsage::create("", &crew, 1, 1, &s));
        job->QXIAttachQuantityResource(&IQXEQuantityResourceUsage::create("", &stock, 1, 1, consumedAtStart, &s));
    }
    // This usage hangs on a resource instead of a job, so destroying the stock has to reach it
    // there as well. Attaching it a second time answers 2 instead of 1.
    IQXEQuantityResourceUsage& own = IQXEQuantityResourceUsage::create("", &stock, 1, 1, consumedAtFinish, &s);
    EXPECT_EQ(a.QXIAttachQuantityResource(&own), 1);
    EXPECT_EQ(a.QXIAttachQuantityResource(&own), 2);
    jobs[2]->QXIAttachPool(&one, 1, true, true, nullptr, nullptr);
    IQXEConstraintJobOrder& order =
        IQXEConstraintJobOrder::create(jobs[0], jobs[1], jspFinishStart, rtLessEqual, 0, &s);
    // Refers to the order, which in turn refers to jobs[0]: destroying that job concerns this
    // constraint through two steps.
    IQXEBoolConstraint::create(&order, 19, nullptr, &s);

    // From here on, objects go while others still refer to them: a job in an order, a resource in
    // a pool and on jobs, a pool, and both resources that usages draw on. Jobs 1 and 2 remain, and
    // so does the pool with A alone.
    IQXEObject::destroy(*jobs[0]);
    IQXEObject::destroy(b);
    EXPECT_EQ(both.Count(), 1u);
    IQXEObject::destroy(one);
    IQXEObject::destroy(crew);
    IQXEObject::destroy(stock);
    IQXEMinimizeJobDuration::create(s.QXIGetMainJob(), &s);
    ASSERT_EQ(s.PreGenerate() || s.Generate() || s.PostGenerate() || s.Calculate(), 0);
    ASSERT_EQ(s.SkipToNextSolution(), ssFound);
    s.GetCurrentSolution();
    EXPECT_EQ(whole(*s.QXIGetMainJob()->QXIGetDuration()), std::pair(4, 4)); // both on the one resource that is left
}

TEST_F(Objects, StatementsThatLackAPartSayNothing) {
    IQXEJob& job = IQXEJob::create("Job", &s, nullptr);
    job.SetDurationValue(2);
    IQXEConstraintJobOrder::create(&job, nullptr, jspFinishStart, rtLessEqual, 0, &s);
    IQXEConstraintJobOrder::create(nullptr, &job, jspStartStart, rtEqual, 3, &s);
    // Both ends are the same job. Taken as an order from finish to start, it would ask a job of
    // duration 2 to end before it begins, and no solution would be found.
    IQXEConstraintJobOrder::create(&job, &job, jspFinishStart, RelationType(17), 0, &s);
    IQXEComparison::create(job.QXIGetStart(), 9, nullptr, &s);
    IQXEBoolConstraint::create(nullptr, 19, nullptr, &s);
    IQXEConstraintUnsimultJobs::create(nullptr, &s);
    IQXEMinimize::create(nullptr, &s);
    IQXEQuantityResource& stock = IQXEQuantityResource::create("Stock", &s, nullptr);
    IQXEDiscreteResource& crew = IQXEDiscreteResource::create("Crew", &s, nullptr);
    // These usages have no amount, yet they are attached like complete ones.
    job.QXIAttachQuantityResource(&IQXEQuantityResourceUsage::create("", &stock, nullptr, consumedAtStart, &s));
    job.QXIAttachDiscreteResource(&IQXEDiscreteResourceUsage::create("", &crew, nullptr, &s));
    IQXEMinimizeJobDuration::create(s.QXIGetMainJob(), &s);
    ASSERT_EQ(s.PreGenerate() || s.Generate() || s.PostGenerate() || s.Calculate(), 0);
    ASSERT_EQ(s.SkipToNextSolution(), ssFound);
    s.GetCurrentSolution();
    // The job's own duration is all that counts; none of the incomplete statements has moved or
    // lengthened anything.
    EXPECT_EQ(whole(*s.QXIGetMainJob()->QXIGetDuration()), std::pair(2, 2));
}

TEST_F(Objects, UnsimultaneousJobsStayApartWhenOneOfThemGoes) {
    IQXEJobPool& together = IQXEJobPool::create(&s);
    std::vector<IQXEJob*> jobs;
    for (int i = 0; i < 3; ++i) {
        jobs.push_back(&IQXEJob::create("Job", &s, nullptr));
        jobs.back()->SetDurationValue(2);
        together.QXIAddJob(*jobs.back());
    }
    IQXEConstraintUnsimultJobs::create(&together, &s);
    // Destroyed after the constraint was made from the pool. The two jobs left must still follow
    // each other, 2 + 2 = 4; a lost constraint would give 2, and a job still counted would give 6.
    IQXEObject::destroy(*jobs[1]);
    EXPECT_EQ(together.Count(), 2u);
    IQXEMinimizeJobDuration::create(s.QXIGetMainJob(), &s);
    ASSERT_EQ(s.PreGenerate() || s.Generate() || s.PostGenerate() || s.Calculate(), 0);
    ASSERT_EQ(s.SkipToNextSolution(), ssFound);
    s.GetCurrentSolution();
    EXPECT_EQ(whole(*s.QXIGetMainJob()->QXIGetDuration()), std::pair(4, 4));
}

TEST_F(Objects, NoJobIsPartOfItself) {
    IQXEJob &house = IQXEJob::create("House", &s, nullptr), &roof = IQXEJob::create("Roof", &s, nullptr);
    // 1 means that the subjob was taken, 0 that it was refused. The refused ones would close a
    // circle: the house in its own roof, the roof in itself, and the main job in one of its parts.
    EXPECT_EQ(house.QXIAddSubjob(&roof, true), 1);
    EXPECT_EQ(roof.QXIAddSubjob(&house, false), 0);
    EXPECT_EQ(roof.QXIAddSubjob(&roof, false), 0);
    EXPECT_EQ(roof.QXIAddSubjob(s.QXIGetMainJob(), false), 0);
    ASSERT_EQ(s.PreGenerate() || s.Generate() || s.PostGenerate() || s.Calculate(), 0);
    EXPECT_EQ(s.SkipToNextSolution(), ssFound);
}

// What comes after the generation counts with the next one. Until then, a search would look for half of it in vain.
TEST_F(Objects, ChangesWaitForTheNextGeneration) {
    IQXEJob& job = IQXEJob::create("Job", &s, nullptr);
    // True means that a step failed, and the steps after it were not run.
    const auto generate = [&] { return s.PreGenerate() || s.Generate() || s.PostGenerate() || s.Calculate(); };
    ASSERT_FALSE(generate());
    ASSERT_EQ(s.SkipToNextSolution(), ssFound);
    IQXEResourcePool& people = IQXEResourcePool::create(&s);
    people.QXIAddResource(IQXEResource::create("Ann", &s, nullptr));
    ASSERT_EQ(job.QXIAttachPool(&people, 1, true, true, nullptr, nullptr), 1);
    // The earlier calculation had a solution, but it knows nothing of the pool. The answer is that
    // no search has started, not that there is no solution.
    EXPECT_EQ(s.SkipToNextSolution(), ssNotStarted);
    ASSERT_FALSE(generate());
    EXPECT_EQ(s.SkipToNextSolution(), ssFound);
    EXPECT_EQ(s.CheckFHC("int n; n > 3;"), 0); // the model is unfolded anew, and the search begins again
    EXPECT_EQ(s.SkipToNextSolution(), ssFound);
}

TEST_F(Objects, AStoppedGenerationLeavesTheCallersObjects) {
    // Stops at the first opportunity, so that the very first PreGenerate is already cut short.
    StopAfter stop(0);
    s.SetAbortProc(&stop);
    ASSERT_EQ(s.PreGenerate(), 1);
    IQXEJob& job = IQXEJob::create("Job", &s, nullptr);
    job.SetDurationValue(3);
    // Without this the next generation would be stopped too. It also takes the pointer to the
    // local object away before the fixture destroys the scheduler.
    s.SetAbortProc(nullptr);
    ASSERT_EQ(s.PreGenerate() || s.Generate() || s.PostGenerate() || s.Calculate(), 0);
    EXPECT_EQ(whole(*job.QXIGetDuration()), std::pair(3, 3));
}

} // namespace
