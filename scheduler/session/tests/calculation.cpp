/*
 * Runs calculations on small projects whose results can be worked out by hand. The tests build
 * jobs, resources and limits through the fixture's project, then narrow them with calculate or
 * search with findSolutions, and read the times from the project's solutions. Solution 0 is the
 * refined one, with the ranges that are still possible, and found schedules follow from 1 on.
 * Other tests ask findConflict for the objects that can't hold together, or go on from a solution
 * by choosing it or opening it as a session.
 */
#include "scheduler/base/TError.h"
#include "scheduler/session/tests/support/OpenSession.h"

#include <algorithm>
#include <climits>
#include <fstream>
#include <set>
#include <unistd.h>

namespace {

class Calculation : public OpenSession {
protected:
    // Declared before the project, which is taken from it: members are initialised in this order.
    IQXSession& session = open();
    IQXProject& project = session.getProject();
};

TEST_F(Calculation, NarrowsWhatIsStillPossible) {
    IQXJob& a = addJob(project, "A", 5);
    IQXJob& b = addJob(project, "B", 3);
    order(project, a, b);
    finishBy(project, 20);
    ASSERT_TRUE(session.calculate());
    ASSERT_EQ(project.getSolutions().getCount(), 1);
    const IQXSolution& refined = *project.getSolutions().getAt(0);
    EXPECT_TRUE(refined.isRefined());
    // A may start at 12 at the latest, because 5 for itself and 3 for B must fit before 20. B
    // starts between 5, when A can be done, and 20 - 3 = 17.
    EXPECT_EQ(time(refined, a, 0), "[0, 12]");
    EXPECT_EQ(time(refined, b, 0), "[5, 17]");
    EXPECT_EQ(time(refined, project.getMainJob(), 1), "[8, 20]");
    EXPECT_EQ(a.getSlots().getAt(startSlot)->getValue().asIInt().lo, 0) << "the project's own values stay";

    // Both jobs together take 8, so 7 is out of reach, and the solution of the first calculation
    // has to be gone as well.
    finishBy(project, 7);
    EXPECT_FALSE(session.calculate());
    EXPECT_EQ(project.getSolutions().getCount(), 0);
}

TEST_F(Calculation, OneMachineTakesThemInTurn) {
    IQXResource& machine = project.createResource(nullptr);
    std::vector<IQXJob*> jobs;
    for (const int duration : {3, 4, 5}) {
        jobs.push_back(&addJob(project, ("J" + std::to_string(duration)).c_str(), duration));
        jobs.back()->attachResource(machine, true, nullptr, nullptr);
    }
    // The jobs take 3 + 4 + 5 = 12 on the one machine: 11 is too short, and 12 leaves no gap
    // between them.
    finishBy(project, 11);
    EXPECT_FALSE(session.findSolutions(true));

    finishBy(project, 12);
    ownProfile(project, 1);
    ASSERT_TRUE(session.findSolutions(true));
    ASSERT_EQ(project.getSolutions().getCount(), 2);
    const IQXSolution& found = *project.getSolutions().getAt(1);
    std::vector<std::pair<int, int>> taken;
    for (const IQXJob* job : jobs) taken.push_back({std::stoi(time(found, *job, 0)), std::stoi(time(found, *job, 1))});
    // Their sequence is open, so they are sorted by start before the checks that one begins where
    // the one before it ends.
    std::sort(taken.begin(), taken.end());
    EXPECT_EQ(taken[0].first, 0);
    EXPECT_EQ(taken[0].second, taken[1].first);
    EXPECT_EQ(taken[1].second, taken[2].first);
    EXPECT_EQ(taken[2].second, 12);
}

// Each case among many jobs that have nothing to do with it.
TEST_F(Calculation, NamesWhatCantHoldTogether) {
    IQXResource& machine = project.createResource(nullptr);
    machine.setName("Lathe");
    IQXJob *before = nullptr, &saw = addJob(project, "Saw", 5), &weld = addJob(project, "Weld", 3);
    for (int i = 0; i < 40; ++i) {
        IQXJob& other = addJob(project, ("J" + std::to_string(i)).c_str(), 1);
        if (before) order(project, *before, other);
        if (i % 3 == 0) other.attachResource(machine, true, nullptr, nullptr);
        before = &other;
    }
    // Searches, expects a contradiction and returns the names of what takes part. Statements have
    // no name here and count as "order", so that several of them make one entry.
    const auto conflict = [&] {
        EXPECT_FALSE(session.findSolutions(true));
        EXPECT_EQ(session.getOutcome().end, TQXOutcome::End::Contradictory);
        std::set<std::string> names;
        for (const IQXObject* object : session.findConflict(true)) {
            const auto* statement = dynamic_cast<const IQXStatement*>(object);
            names.insert(statement ? "order" : dynamic_cast<const IQXComponent*>(object)->getName().str());
        }
        return names;
    };
    using Names = std::set<std::string>;

    // From 2 to 6 there are 4, but Saw takes 5.
    saw.getSlots().getAt(startSlot)->setValue(TIValue(2));
    saw.getSlots().getAt(finishSlot)->setValue(TIValue(6));
    EXPECT_EQ(conflict(), Names{"Saw"}) << "it takes longer than there is between start and finish";

    // Saw now fits exactly, from 2 to 7. Weld takes 3 and comes after it, so it can't finish
    // before 10, and 9 is its limit. Without the order there would be no conflict, so the order
    // belongs to it.
    saw.getSlots().getAt(finishSlot)->setValue(TIValue(7));
    weld.getSlots().getAt(finishSlot)->setValue(TIValue(TIInt{0, 9}));
    order(project, saw, weld);
    EXPECT_EQ(conflict(), (Names{"Saw", "Weld", "order"}));

    // Takes back the limit of the case before, so that the next conflict has one cause.
    weld.getSlots().getAt(finishSlot)->setValue(TIValue(TIInt{0, 60}));
    finishBy(project, 60);
    IQXJob &spring = addJob(project, "Spring", 5), &march = addJob(project, "March", 5);
    spring.attachJob(march);
    march.attachJob(saw);
    // The wide durations leave only the bounds of the phases to matter: Spring begins at 3, but
    // Saw, inside March inside Spring, begins at 2. March merely passes the bound on and isn't
    // expected among the names.
    for (IQXJob* phase : {&spring, &march}) phase->getSlots().getAt(durationSlot)->setValue(TIValue(TIInt{0, 90}));
    spring.getSlots().getAt(startSlot)->setValue(TIValue(3));
    EXPECT_EQ(conflict(), (Names{"Saw", "Spring"})) << "two phases further out";
    spring.getSlots().getAt(startSlot)->setValue(TIValue(0));
    IQXJob& june = addJob(project, "June", 10);
    june.setTightSubjobs(true);
    // The parts run from 0 to 5 and from 5 to 10, which makes just the 10 that June lasts. June is
    // consistent and must stay out of the conflict.
    for (int start : {0, 5}) {
        IQXJob& part = addJob(project, start ? "Second" : "First", 5);
        part.getSlots().getAt(startSlot)->setValue(TIValue(start));
        june.attachJob(part);
    }
    // Saw is still fixed from 2 to 7, so a duration of 6 contradicts its own times.
    saw.getSlots().getAt(durationSlot)->setValue(TIValue(6));
    EXPECT_EQ(conflict(), Names{"Saw"}) << "not what lasts as long as both its parts";
    saw.getSlots().getAt(durationSlot)->setValue(TIValue(5));
    // Shows that the project as a whole can be solved again; otherwise the conflicts below could
    // stem from an earlier case.
    ASSERT_TRUE(session.findSolutions(true));
    IQXResourcePool& crew = project.createResourcePool();
    crew.setName("Crew");
    crew.attachResource(project.createResource(nullptr));
    IQXJob& lift = project.createJob(nullptr);
    lift.setName("Lift");
    // The pool has one member and Lift asks for two at once.
    IQXResourceUsage& lifters = lift.attachResource(crew, 2, true, false, nullptr, nullptr);
    // Holds anyway, since Saw starts at 2. As a statement it would add "order" to the names if it
    // were blamed.
    project.addStatement(idFreeHandCC)->setModel("Saw_Start >= 0;", true);
    EXPECT_EQ(conflict(), (Names{"Crew", "Lift"})) << "one for two, whenever it is, and not the text";
    lifters.setQuantity(2'000'000'000);
    EXPECT_EQ(conflict(), (Names{"Crew", "Lift"})) << "nor for a crowd, which takes no memory";
    lifters.setQuantity(1);
    // Weld is on the machine from 10 to 13. Drill takes 6 and starts between 6 and 11: before Weld
    // it would end at 12 or later, and after Weld it would have to start at 13.
    weld.getSlots().getAt(startSlot)->setValue(TIValue(10));
    IQXJob& drill = addJob(project, "Drill", 6);
    drill.getSlots().getAt(startSlot)->setValue(TIValue(TIInt{6, 11}));
    for (IQXJob* job : {&weld, &drill}) job->attachResource(machine, true, nullptr, nullptr);
    EXPECT_EQ(conflict(), (Names{"Drill", "Lathe", "Weld"})) << "one machine for both";
}

// The three jobs need 15 in turn, and 12 are there. That suffices for the conflict, so Clean and
// its order must not appear in it.
TEST_F(Calculation, NamesNobodyWhoIsntNeededForTheConflict) {
    IQXJob &saw = addJob(project, "Saw", 5), &weld = addJob(project, "Weld", 5), &paint = addJob(project, "Paint", 5);
    paint.getSlots().getAt(startSlot)->setValue(TIValue(TIInt{2, 5}));
    IQXStatement& apart = *project.addStatement(idUnsimultCC);
    for (IQXJob* job : {&saw, &weld, &paint}) apart.addArg()->setObject(job);
    finishBy(project, 12);
    // Clean takes 5 and waits 2 after Weld, so Weld must end by 12 - 5 - 2 = 5 and starts at 0.
    // Paint can then start at 5 only, and nothing is left for Saw.
    order(project, weld, addJob(project, "Clean", 5), 2); // with it narrowing alone shows the conflict
    EXPECT_FALSE(session.calculate());
    EXPECT_EQ(session.findConflict(true).size(), 5u) << "three jobs, one after the other, until 12";
}

TEST_F(Calculation, ChoicesFromAPoolReturnToTheJobs) {
    IQXResourcePool& pool = project.createResourcePool();
    for (int i = 0; i < 2; ++i) pool.attachResource(project.createResource(nullptr));
    std::vector<IQXJob*> jobs;
    for (int i = 0; i < 3; ++i) {
        jobs.push_back(&addJob(project, ("P" + std::to_string(i)).c_str(), 4));
        jobs.back()->attachResource(pool, 1, true, false, nullptr, nullptr);
    }
    // Two resources have to do three jobs of 4, so one of them does two in a row: that takes 8,
    // and 7 is too short.
    finishBy(project, 7);
    EXPECT_FALSE(session.findSolutions(true));
    finishBy(project, 8);
    ownProfile(project, 1);
    ASSERT_TRUE(session.findSolutions(true));
    // The choice is expected to fill in the job's existing usage, not to put another in its place,
    // so its ID is compared afterwards.
    const TUid usageID = jobs[0]->getResources().getAt(0)->getID();
    // Read before the choice so that the check behind it speaks of the choice alone.
    getLastError();
    session.chooseSolution(*project.getSolutions().getAt(1));
    EXPECT_EQ(getLastError(), nullptr);
    EXPECT_EQ(project.getSolutions().getCount(), 0);
    EXPECT_EQ(jobs[0]->getResources().getAt(0)->getID(), usageID);

    // Pairs of resource and start. The usage still refers to the pool, and its own list names the
    // member that was chosen.
    std::set<std::pair<const IQXResource*, int>> places;
    for (const IQXJob* job : jobs) {
        ASSERT_EQ(job->getResources().getCount(), 1);
        const IQXResourceUsage& usage = *job->getResources().getAt(0);
        EXPECT_EQ(usage.getResource(), &pool);
        ASSERT_EQ(usage.getResources().getCount(), 1);
        places.insert({usage.getResources().getAt(0), job->getSlots().getAt(startSlot)->getValue().asInt()});
    }
    EXPECT_EQ(places.size(), 3u) << "nobody shares a resource at the same time";
}

// A and B can't overlap, so the main job lasts at least 3 + 4 = 7, far from the limit of 100.
// Found schedules must reach that and differ from each other.
TEST_F(Calculation, MinimisesTheGoalAndKeepsEquallyGoodSchedules) {
    IQXJob& a = addJob(project, "A", 3);
    IQXJob& b = addJob(project, "B", 4);
    IQXStatement& apart = *project.addStatement(idUnsimultCC);
    for (IQXJob* job : {&a, &b}) apart.addArg()->setObject(job);
    finishBy(project, 100);
    ownProfile(project, 0).addStatement(idMinimizeJobDurationGC)->getArgs().getAt(0)->setObject(&project.getMainJob());
    ASSERT_TRUE(session.findSolutions(true));
    ASSERT_GE(project.getSolutions().getCount(), 2);
    std::set<std::string> schedules;
    for (int i = 1; i < project.getSolutions().getCount(); ++i) {
        const IQXSolution& found = *project.getSolutions().getAt(i);
        EXPECT_EQ(time(found, project.getMainJob(), 2), "7");
        // The insertion fails for a pair of starts that was there before, which would be the same
        // schedule twice.
        EXPECT_TRUE(schedules.insert(time(found, a, 0) + time(found, project.getMainJob(), 0)).second);
    }
}

TEST_F(Calculation, StocksCrewsAndClassesReachTheEngine) {
    IQXQuantity& steel = project.createQuantity(nullptr);
    // There are 10 at first, and First takes 8 of them. The 2 that are left don't do for Second
    // until the delivery at 20 makes them 12.
    steel.getSlots().getAt(0)->setValue(TIValue(10.0));
    steel.addBreak(TIValue(20), TIValue(10.0));
    IQXJob& first = addJob(project, "First", 2);
    IQXJob& second = addJob(project, "Second", 2);
    first.attachQuantity(steel, TIValue(8), ctAllAtStart);
    second.attachQuantity(steel, TIValue(8), ctAllAtStart);
    order(project, first, second);
    finishBy(project, 50);

    IQXDiscrete& crew = project.createDiscrete(nullptr);
    // Two jobs that need 2 each would take 4 of 3 if they overlapped, so Third and Fourth run in
    // turn; 30 + 20 just fits into the 50.
    crew.getSlots().getAt(0)->setValue(TIValue(3));
    IQXJob& third = addJob(project, "Third", 30);
    IQXJob& fourth = addJob(project, "Fourth", 20);
    third.attachDiscrete(crew, TIValue(2));
    fourth.attachDiscrete(crew, TIValue(2));

    IQXClass& costly = project.createClass(*project.findClass(idStandardJC));
    costly.addSlot(vkCommon, vtInteger).setName("Cost");
    IQXJob& paid = project.createJob(&costly);
    project.findSlot(paid, "Cost")->setValue(TIValue(7));

    ownProfile(project, 1);
    ASSERT_TRUE(session.findSolutions(true));
    const IQXSolution& found = *project.getSolutions().getAt(1);
    EXPECT_GE(std::stoi(time(found, second, 0)), 20) << "waits for the delivery";
    const int a = std::stoi(time(found, third, 0)), b = std::stoi(time(found, fourth, 0));
    EXPECT_TRUE(a + 30 <= b || b + 20 <= a) << a << " " << b;
    // The slot that the class adds comes back from the solution with the value given to the job.
    EXPECT_EQ(found.findObject(*project.findSlot(paid, "Cost"))->asInt(), 7);
}

TEST_F(Calculation, AJobThatNeedsMoreThanThereIsHasNoTime) {
    IQXDiscrete& workers = project.createDiscrete(nullptr);
    addJob(project, "Foundation", 5).attachDiscrete(workers, TIValue(4));
    finishBy(project, 40);
    // The job needs 4: with 3 narrowing alone has to show that it is impossible, with 4 it must
    // succeed.
    for (const int capacity : {3, 4}) {
        workers.getSlots().getAt(0)->setValue(TIValue(capacity));
        EXPECT_EQ(session.calculate(), capacity == 4) << capacity;
    }
}

// A damaged plan may hold any number of digits.
TEST_F(Calculation, NoAccuracyTurnsAPriceIntoAnother) {
    IQXVariable& price = project.createVariable(vkCommon, vtIntervalReal);
    price.setValue(TIValue(TIReal{7, 900}));
    // Counts of digits far beyond what a number can hold, and negative ones down to the smallest
    // int. The least price is 7 for each of them.
    for (const int digits : {4, 400, -3, INT_MIN}) {
        IQXProfile& profile = ownProfile(project, 1);
        profile.setAccuracyDigits(digits);
        profile.addStatement(*project.findStatementClass(idMinimizeGC)).getArgs().getAt(0)->setObject(&price);
        ASSERT_TRUE(session.findSolutions(true)) << digits;
        EXPECT_NEAR(project.getSolutions().getAt(1)->findObject(price)->asReal(), 7, 1) << digits;
    }
}

// A plan of another tool, read from its file and calculated.
TEST_F(Calculation, PlansOfOtherToolsCalculate) {
    // The process ID keeps test runs at the same time from sharing the file.
    const auto path = std::filesystem::temp_directory_path() / ("house" + std::to_string(getpid()) + ".mpx");
    std::ofstream(path) << "MPX,Planner,4.0,ANSI\n11,2,0,1,8.00,40.00\n61,90,1,40,70,3\n70,1,Build,8d,,1\n"
                           "70,2,Dig,5d,,2\n70,3,Pour,3d,2,2\n70,4,Inspect,16h,1FS+1d,1\n";
    IQXSession& plan = open(exchangeProvider);
    plan.getParams().getAt(0)->setValue(path.c_str());
    ASSERT_TRUE(plan.load());
    std::filesystem::remove(path);
    IQXProject& read = plan.getProject();
    // The limit leaves no play: Dig 5 and Pour 3 make Build 8 days long, Inspect waits one more
    // and begins at 9, and its 16 hours are 2 days of 8, which ends at 11.
    finishBy(read, 11);
    ASSERT_TRUE(plan.calculate());
    const IQXSolution& refined = *read.getSolutions().getAt(0);
    const std::pair<const char*, const char*> starts[] = {
        {"Dig", "0"}, {"Pour", "5"}, {"Build", "0"}, {"Inspect", "9"}};
    for (const auto& [name, start] : starts) EXPECT_EQ(time(refined, *read.findJob(name), 0), start) << name;
}

TEST_F(Calculation, AStoppedSearchAnswersAtOnce) {
    struct Stop : TQXAbortProc {
        bool isAbortRequested() override { return true; }
    } stop;
    for (int i = 0; i < 20; ++i) addJob(project, ("S" + std::to_string(i)).c_str(), 5);
    session.setAbortProc(&stop);
    // The result doesn't matter here, since the search is told to stop whenever it asks.
    session.findSolutions(true);
    // Also takes the local object out of the session, which lives longer than it.
    EXPECT_EQ(session.setAbortProc(nullptr), &stop);
}

TEST_F(Calculation, AStoredSolutionOpensAsASessionOfItsOwn) {
    addJob(project, "A", 5);
    finishBy(project, 10);
    ownProfile(project, 2);
    ASSERT_TRUE(session.findSolutions(true));
    // A dump of the whole project, compared at the end to show that opening the copy has changed
    // nothing in it.
    const std::string before = TQXDump::of(project);
    const IQXSolution& last = *project.getSolutions().getAt(2);
    const std::string start = time(last, *project.findJob("A"), 0);
    IQXSession& copy = session.createSolution(last);
    EXPECT_EQ(copy.getProject().getSolutions().getCount(), 0);
    // The time that the search found is a value of the job itself in the copy, which has no
    // solutions yet.
    EXPECT_EQ(copy.getProject().findJob("A")->getSlots().getAt(startSlot)->getValue().asInt(), std::stoi(start));
    EXPECT_EQ(TQXDump::of(project), before);
}

} // namespace
