/*
 * Builds random projects from seeds and checks that a found schedule can be confirmed. For each
 * seed the fixture makes jobs, orders, people, stock and a goal, all drawn from one generator, so
 * the sequence of the draws decides what a seed stands for. The test opens each schedule found as
 * a session of its own and searches again there. That search must succeed and reach the same goal.
 */
#include "scheduler/session/tests/support/OpenSession.h"

#include <cmath>
#include <random>

// Random projects as people make them. Whatever schedule is found, who confirms it can go on from there: it is still
// possible, and as good.
namespace {

class Confirmed : public OpenSession {
protected:
    // Every project needs some of these.
    void build(IQXSession& session, unsigned seed) {
        // A seed named in a failure brings back its project. An additional draw anywhere below
        // changes what comes after it.
        random_.seed(seed);
        IQXProject& project = session.getProject();
        std::vector<IQXJob*> jobs;
        for (int i = pick(5, 12); i > 0; --i) {
            // Times are in minutes, from 0 to 240 here, so jobs without a duration occur as well.
            jobs.push_back(&addJob(project, ("Job" + std::to_string(i)).c_str(), pick(0, 4) * hour));
            if (oneIn(4)) state(*jobs.back(), durationSlot, hour, pick(2, 5) * hour);
        }
        const auto anyJob = [&]() -> IQXJob& { return *jobs[std::size_t(pick(0, int(jobs.size()) - 1))]; };
        // Orders lead from a job to the next one in the list, so they can't form a circle. A third
        // of them have a lag of -120 to 120 minutes.
        for (std::size_t i = 1; i < jobs.size(); ++i)
            if (oneIn(2)) order(project, *jobs[i - 1], *jobs[i], oneIn(3) ? pick(-2, 2) * hour : 0);
        // Three of four projects on average get a limit of two hours per job, such as 600 minutes
        // for 5 jobs. Some can't be solved that way, which the test allows for.
        if (!oneIn(4)) finishBy(project, int(jobs.size()) * 2 * hour);
        addPeople(project, jobs);
        if (oneIn(2)) addStock(project, jobs);

        IQXVariable& cost = project.createVariable(vkCommon, oneIn(2) ? vtIntervalReal : vtIntervalInteger);
        cost.setName("Cost");
        // As wide as the session permits, so that the statement below decides what Cost is.
        cost.setValue(cost.getType() == vtIntervalReal ? TIValue(TIReal{-session.getRealInf(), session.getRealInf()})
                                                       : TIValue(TIInt{-session.getIntInf(), session.getIntInf()}));
        const std::string first = anyJob().getName().str(), second = anyJob().getName().str();
        // With a first job of 60 minutes and a second one that finishes at 300, Cost is 2 * 60 +
        // 60 = 180. Both may be the same job.
        const std::string text = "Cost = 2 * " + first + ".Duration + max(0, " + second + ".Finish - 240);";
        ASSERT_TRUE(project.addStatement(idPlandefCC)->setModel(text.c_str(), true));
        IQXProfile& profile = ownProfile(project, 2);
        if (oneIn(2))
            profile.addStatement(idMinimizeGC)->getArgs().getAt(0)->setObject(&cost);
        else
            profile.addStatement(idMinimizeJobDurationGC)->getArgs().getAt(0)->setObject(&project.getMainJob());
    }

    static double goalOf(const IQXProject& project, const IQXSolution& solution) {
        // The goal is looked up in the project that the solution belongs to. A copy has objects of
        // its own and must be passed with its own solution.
        const IQXObject* goal = project.getActiveProfile()->getStatements().getAt(0)->getArgs().getAt(0)->getObject();
        // For a job its duration is what gets minimised, and the solution holds values for slots.
        if (const auto* job = dynamic_cast<const IQXJob*>(goal)) goal = job->getSlots().getAt(durationSlot);
        return solution.findObject(*goal)->asIReal().lo;
    }

private:
    static constexpr int hour = 60;
    std::mt19937 random_;

    // Both ends are included: pick(-2, 2) adds 0 to 4 to -2. High must not be below low.
    int pick(int low, int high) { return low + int(random_() % unsigned(high - low + 1)); }
    bool oneIn(int n) { return pick(1, n) == 1; }
    static void state(IQXJob& job, int slot, int low, int high) {
        job.getSlots().getAt(slot)->setValue(TIValue(TIInt{low, high}));
    }

    void addPeople(IQXProject& project, const std::vector<IQXJob*>& jobs) {
        IQXClass& people = project.createClass(*project.getResourceClasses().getAt(0));
        IQXClassSlot& speed = people.addSlot(vkPower, vtInteger);
        speed.setName("Speed");
        IQXResourcePool& pool = project.createResourcePool();
        for (int i = pick(2, 4); i > 0; --i) {
            IQXResource& person = project.createResource(&people);
            project.findSlot(person, "Speed")->setValue(TIValue(pick(1, 3)));
            pool.attachResource(person);
        }
        for (IQXJob* job : jobs) {
            if (oneIn(2)) continue;
            IQXVariable* work = oneIn(5) ? &project.createVariable(vkVolume, vtInteger) : nullptr;
            if (work) {
                work->setValue(TIValue(pick(1, 6) * hour));
                // Replaces the duration drawn before. A fixed one could contradict the work, which
                // is drawn independently.
                state(*job, durationSlot, 0, 12 * hour);
            }
            // The pool has at least two members, so a demand for 2 can be met.
            job->attachResource(pool, oneIn(6) ? 2 : 1, !oneIn(4), oneIn(4), work ? &speed : nullptr, work);
        }
    }
    void addStock(IQXProject& project, const std::vector<IQXJob*>& jobs) {
        IQXQuantity& stock = project.createQuantity(nullptr);
        stock.getSlots().getAt(0)->setValue(TIValue(pick(20, 90) * hour / 10.0));
        // The time of the delivery is open, between 240 and 540 minutes, and so is part of what
        // the search finds.
        stock.addBreak(TIValue(TIInt{4 * hour, 9 * hour}), TIValue(pick(10, 60) * hour / 10.0));
        for (IQXJob* job : jobs) {
            if (!oneIn(3)) continue;
            const auto type = TQXConsumptionType(pick(0, 2));
            // Consumption per time is 0.1 to 2 for a minute, otherwise 6 to 120 at once; an hour
            // at the lowest rate also uses 6.
            const double least = pick(1, 20) * (type == ctPerTime ? 1 : hour) / 10.0;
            job->attachQuantity(stock, oneIn(2) ? TIValue(TIReal{least, 1.25 * least}) : TIValue(least), type);
        }
    }
};

TEST_F(Confirmed, SchedulesStayPossible) {
    constexpr unsigned projects = 500;
    int confirmed = 0;
    for (unsigned seed = 0; seed < projects; ++seed) {
        SCOPED_TRACE("seed " + std::to_string(seed));
        IQXSession& session = open();
        build(session, seed);
        // A project without a solution is no failure. The count at the end makes sure that enough
        // schedules were confirmed for the test to mean something.
        if (!session.findSolutions(true)) continue;
        const IQXProject& project = session.getProject();
        for (int i = 1; i < project.getSolutions().getCount(); ++i) {
            const IQXSolution& solution = *project.getSolutions().getAt(i);
            for (const IQXJob& job : project.getJobs())
                EXPECT_LT(solution.findObject(*job.getSlots().getAt(finishSlot))->asInt(), 100'000) << "in ample time";
            IQXSession& copy = session.createSolution(solution);
            ASSERT_TRUE(copy.findSolutions(true));
            const double goal = goalOf(project, solution);
            // A small tolerance, because Cost may be a real number.
            EXPECT_NEAR(goalOf(copy.getProject(), *copy.getProject().getSolutions().getAt(1)), goal, 1e-3);
            ++confirmed;
        }
    }
    EXPECT_GT(confirmed, 300);
}

} // namespace
