#include "scheduler/engine/tests/support/SmallProject.h"
#include "scheduler/engine/tests/support/StopAfter.h"

#include <limits>
#include <optional>
#include <random>

// Small models of every kind, solved by the engine and by trying every moment for every job.
namespace {

using namespace small;

class RandomModels : public testing::TestWithParam<int> {};

TEST_P(RandomModels, AgreeWithBruteForce) {
    constexpr int models = 300, mostSchedules = 3000;
    for (int i = 0; i < models; ++i) {
        const unsigned seed = unsigned(GetParam() * models + i);
        Model m = randomModel(seed);
        if (seed % 5 == 3) // some give to the stock what others take
            for (std::size_t t = 0; t < m.takings.size(); t += 2) m.takings[t].amount *= -1;
        const std::set<Schedule> expected = allSchedules(m);
        if (expected.size() > mostSchedules) continue;
        SCOPED_TRACE("seed " + std::to_string(seed) + "\n" + describe(m));
        std::multiset<Schedule> left;
        for (const Schedule& schedule : expected) left.insert(asRead(schedule));

        const bool isLarge = seed % 4 == 1; // then solutions near the first one come first
        Project engine(m, isLarge ? 30 : 0);
        engine.s.SetOptStrategy(seed % 5);
        if (seed % 3 == 0) engine.s.HeuristicsOn(hJobShop);
        const bool possible = engine.prepare() == 0;
        std::size_t count = 0;
        while (possible && engine.s.SkipToNextSolution() == ssFound) {
            engine.s.GetCurrentSolution();
            const Schedule schedule = engine.read();
            const auto place = left.find(schedule);
            ASSERT_TRUE(place != left.end()) << "wrong or repeated, the " << count + 1 << "th: " << describe(schedule);
            left.erase(place);
            ++count;
        }
        ASSERT_EQ(count, expected.size());
    }
}

// Each narrowed solution is one set of decisions: every schedule lies within exactly one that has its orders, and each
// holds at least one schedule.
void expectAllNarrowed(Project& engine, const std::set<Schedule>& schedules) {
    engine.s.SetSolutionOption(IQXEScheduler::soNarrowed);
    ASSERT_EQ(engine.prepare() == 0 || schedules.empty(), true);
    SolutionState state;
    std::set<Schedule> seen;
    while ((state = engine.s.SkipToNextSolution()) == ssFound) {
        engine.s.GetCurrentSolution();
        const std::size_t before = seen.size();
        bool holdsOne = false;
        for (const Schedule& schedule : schedules)
            if (engine.allows(schedule)) {
                holdsOne = true;
                seen.insert(schedule);
            }
        ASSERT_TRUE(holdsOne) << "after " << before;
    }
    if (state == ssNotStarted) return;
    EXPECT_EQ(state, ssNone);
    EXPECT_EQ(seen.size(), schedules.size());
}

TEST_P(RandomModels, NarrowedSolutionsHoldAllSchedules) {
    constexpr int models = 60, mostSchedules = 1000;
    for (int i = 0; i < models; ++i) {
        const unsigned seed = unsigned(GetParam() * models + i);
        Model m = randomModel(seed);
        m.goals.resize(std::min<std::size_t>(m.goals.size(), seed % 2));
        std::set<Schedule> schedules = allSchedules(m);
        if (schedules.size() > mostSchedules) continue;
        SCOPED_TRACE("seed " + std::to_string(seed) + "\n" + describe(m));
        Project engine(m, seed % 8 == 1 ? 30 : 0);
        expectAllNarrowed(engine, schedules);
        if (HasFatalFailure()) return;
    }
}

// Whether every schedule stays one when its times are rounded down to whole units.
bool keepsUnits(const Model& m) {
    const auto isStrict = [](const Order& order) { return order.relation == rtLess || order.relation == rtGreater; };
    return m.conveyors.empty() && m.eitherOrders.empty() && m.eitherUnsimultaneous.empty() &&
           std::none_of(m.orders.begin(), m.orders.end(), isStrict) &&
           std::none_of(m.uses.begin(), m.uses.end(), [](const Use& use) { return use.volume > 0; }) &&
           std::none_of(m.takings.begin(), m.takings.end(),
                        [](const Taking& taking) { return taking.type == consumedPerTime; });
}

// Hours counted in seconds have many more schedules. But the shortest takes as many hours, or less where something
// needs no whole ones.
TEST_P(RandomModels, AreAsShortInFinerUnits) {
    constexpr int models = 100, hour = 3600;
    for (int i = 0; i < models; ++i) {
        const unsigned seed = unsigned(GetParam() * models + i);
        Model m = randomModel(seed);
        m.goals = {{-1, 1}};
        SCOPED_TRACE("seed " + std::to_string(seed) + "\n" + describe(m));
        const std::set<Schedule> shortest = allSchedules(m);
        const Model inSeconds = inUnits(m, hour);
        Project engine(inSeconds);
        const bool found = engine.prepare() == 0 && engine.s.SkipToNextSolution() == ssFound;
        if (!found) {
            ASSERT_TRUE(shortest.empty());
            continue;
        }
        engine.s.GetCurrentSolution();
        const Schedule schedule = engine.read();
        ASSERT_TRUE(holds(inSeconds, schedule)) << describe(schedule);
        if (keepsUnits(m)) {
            ASSERT_FALSE(shortest.empty());
            ASSERT_EQ(schedule.length, shortest.begin()->length * hour);
        } else if (!shortest.empty()) {
            ASSERT_LE(schedule.length, shortest.begin()->length * hour);
        }
    }
}

// Some jobs have to start at a certain moment, or within a few.
TEST_P(RandomModels, AreAsShortAsStatedStartsAllow) {
    constexpr int models = 150, sometime = 20;
    for (int i = 0; i < models; ++i) {
        const unsigned seed = unsigned(GetParam() * models + i);
        Model m = randomModel(seed);
        m.goals.clear();
        const std::set<Schedule> schedules = allSchedules(m);
        m.goals = {{-1, 1}};
        SCOPED_TRACE("seed " + std::to_string(seed) + "\n" + describe(m));
        Project engine(m);
        std::mt19937 random(seed);
        std::vector<std::pair<int, int>> starts;
        for (IQXEJob* job : engine.jobs) {
            const int earliest = random() % 3 ? 0 : int(random() % 4);
            starts.push_back({earliest, random() % 2 ? earliest + int(random() % 3) : sometime});
            job->SetStartValue(earliest, starts.back().second);
        }
        std::optional<int> shortest;
        for (const Schedule& schedule : schedules) {
            bool fits = true;
            for (std::size_t j = 0; j < starts.size(); ++j)
                fits = fits && schedule.start[j] >= starts[j].first && schedule.start[j] <= starts[j].second;
            const int length = *std::max_element(schedule.finish.begin(), schedule.finish.end());
            if (fits) shortest = std::min(length, shortest.value_or(length));
        }
        const bool found = engine.prepare() == 0 && engine.s.SkipToNextSolution() == ssFound;
        ASSERT_EQ(found, shortest.has_value());
        if (!found) continue;
        engine.s.GetCurrentSolution();
        ASSERT_EQ(engine.read().length, *shortest);
    }
}

// Whenever a list is stopped, it goes on where it was.
TEST_P(RandomModels, AreListedTheSameWhenStopped) {
    constexpr int models = 60, mostSolutions = 100, others = 30;
    for (int i = 0; i < models; ++i) {
        const unsigned seed = unsigned(GetParam() * models + i);
        const Model m = randomModel(seed);
        SCOPED_TRACE("seed " + std::to_string(seed) + "\n" + describe(m));
        std::mt19937 random(seed);
        std::size_t most = mostSolutions;
        const auto list = [&](bool isStopped) {
            Project engine(m, seed % 3 == 0 ? others : 0);
            if (seed % 2) engine.s.SetSolutionOption(IQXEScheduler::soNarrowed);
            std::multiset<std::string> solutions;
            SolutionState state = engine.prepare() == 0 ? ssAborted : ssNone;
            for (int patience = 0; state == ssAborted || state == ssFound;) {
                StopAfter stop(patience + int(random() % 10));
                engine.s.SetAbortProc(isStopped ? &stop : nullptr);
                state = engine.s.SkipToNextSolution();
                patience = state == ssAborted ? 2 * patience + 1 : 0;
                if (state == ssAborted) engine.s.GetBestSoFarSolution(); // whoever looks at it may go on, too
                if (state != ssFound) continue;
                engine.s.GetCurrentSolution();
                solutions.insert(engine.describe());
                if (solutions.size() > most) break;
            }
            return solutions;
        };
        const std::multiset<std::string> expected = list(false);
        if (expected.size() > mostSolutions) continue;
        most = expected.size();
        ASSERT_EQ(list(true), expected);
    }
}

// Two moments of each hour are enough to count in where some jobs may only begin at half past.
TEST_P(RandomModels, AreAsShortWhenSomeBeginOffTheHour) {
    constexpr int models = 200, hour = 3600, late = 1234;
    for (int i = 0; i < models; ++i) {
        const unsigned seed = unsigned(GetParam() * models + i);
        Model m = randomModel(seed, 2, 3);
        if (!keepsUnits(m)) continue;
        m.horizon = 5;
        m.goals.clear();
        std::mt19937 random(seed);
        std::vector<int> earliest; // by job, in halves
        for (std::size_t j = 0; j < m.jobs.size(); ++j) earliest.push_back(int(random() % 4));
        std::set<Schedule> schedules = allSchedules(inUnits(m, 2));
        std::erase_if(schedules, [&](const Schedule& s) {
            return !std::equal(earliest.begin(), earliest.end(), s.start.begin(), std::less_equal<>());
        });
        const auto lengthOf = [](const Schedule& s) { return *std::max_element(s.finish.begin(), s.finish.end()); };
        int shortest = std::numeric_limits<int>::max();
        for (const Schedule& schedule : schedules) shortest = std::min(shortest, lengthOf(schedule));

        SCOPED_TRACE("seed " + std::to_string(seed) + "\n" + describe(m));
        const auto inSeconds = [](int halves) { return halves / 2 * hour + halves % 2 * late; };
        m.goals = {{-1, 1}};
        const Model fine = inUnits(m, hour);
        Project engine(fine);
        for (std::size_t j = 0; j < m.jobs.size(); ++j)
            engine.jobs[j]->SetStartValue(inSeconds(earliest[j]), m.horizon * hour);
        const bool found = engine.prepare() == 0 && engine.s.SkipToNextSolution() == ssFound;
        ASSERT_EQ(found, !schedules.empty());
        if (!found) continue;
        engine.s.GetCurrentSolution();
        ASSERT_EQ(engine.read().length, inSeconds(shortest));
    }
}

TEST(SmallModel, WhoIsNeededAloneCantBeSharedByFixedJobs) {
    Model m;
    m.jobs = {{1, 1}, {2, 2}};
    m.resources = 1;
    m.speeds = {1};
    m.uses = {{.job = 0, .resource = 0}, {.job = 1, .resource = 0, .exclusive = false}};
    Project engine(m);
    for (IQXEJob* job : engine.jobs) job->SetStartValue(3);
    EXPECT_FALSE(engine.prepare() == 0 && engine.s.SkipToNextSolution() == ssFound);
}

// Either all start at different times, or the first two don't overlap.
TEST(SmallModel, OneOfTwoGroupsIsKeptApart) {
    Model m;
    m.jobs = {{1, 1}, {2, 2}, {2, 2}};
    std::set<Schedule> expected = allSchedules(m);
    std::erase_if(expected, [](const Schedule& s) {
        const bool areDifferent = s.start[0] != s.start[1] && s.start[0] != s.start[2] && s.start[1] != s.start[2];
        return !areDifferent && s.finish[0] > s.start[1] && s.finish[1] > s.start[0];
    });
    Project engine(m);
    IQXEBoolConstraint::create(&IQXEConstraintConveyorJobs::create(&engine.pool({0, 1, 2}), &engine.s), 17,
                               &IQXEConstraintUnsimultJobs::create(&engine.pool({0, 1}), &engine.s), &engine.s);
    ASSERT_EQ(engine.prepare(), 0);
    std::set<Schedule> found;
    while (engine.s.SkipToNextSolution() == ssFound) {
        engine.s.GetCurrentSolution();
        found.insert(engine.read());
    }
    EXPECT_EQ(found, expected);
}

// Amounts that jobs give are compared as times are, but are none.
TEST(SmallModel, QuantitiesDontTakePartInAShop) {
    Model m;
    m.jobs = {{2, 2}, {3, 3}, {1, 1}, {0, 0}};
    m.orders = {{2, 1, jspFinishFinish, rtEqual, 1}};
    m.unsimultaneous = {{0, 2, 3}};
    m.initial = 5;
    m.intakes = {{4, 5}, {4, 1}};
    m.takings = {{-2, consumedAtStart, 0}, {3, consumedAtStart, 1}, {-1, consumedAtStart, 2}};
    m.goals = {{-1, 1}};
    Project engine(m);
    ASSERT_EQ(engine.prepare(), 0);
    std::size_t count = 0;
    while (engine.s.SkipToNextSolution() == ssFound) ++count;
    EXPECT_EQ(count, allSchedules(m).size());
}

// Whoever is chosen for a job takes from the same stock as the job itself: together with the other one just what there
// is. Or the job gives back at once what it takes.
TEST(SmallModel, AJobTakesFromAStockInSeveralWays) {
    Model chosen, givesBack;
    chosen.jobs = {{1, 1}, {1, 1}, {0, 0}};
    chosen.orders = {{0, 2, jspFinishStart, rtEqual, -1}};
    chosen.resources = 1;
    chosen.speeds = {1};
    chosen.pools = {{0}};
    chosen.uses = {{.job = 0, .pool = 0}};
    chosen.initial = 2;
    chosen.intakes = {{0, 4}};
    chosen.takings = {{3, consumedPerTime, 0}, {2, consumedAtFinish, 2}, {1, consumedAtFinish, -1, 0}};
    givesBack.jobs = {{3, 3}, {1, 1}};
    givesBack.initial = 2;
    givesBack.takings = {{-2, consumedPerTime, 0}, {2, consumedPerTime, 0}};
    for (const Model& m : {chosen, givesBack}) {
        SCOPED_TRACE(describe(m));
        Project engine(m);
        ASSERT_EQ(engine.prepare(), 0);
        EXPECT_EQ(engine.s.SkipToNextSolution(), ssFound);
    }
}

// The first job takes all: two parts at once and one evenly. Nothing is left for the second one, nor for the first
// resource. But that job may last for no time, and the other resource needs nothing.
TEST(SmallModel, WhatJustSufficesIsEnoughForSomeResource) {
    for (const int part : {1, 30, 60, 3600}) {
        Model m;
        m.horizon = 6 * part;
        m.jobs = {{part, part}, {0, part}};
        m.resources = 2;
        m.speeds = {1, 1};
        m.pools = {{0, 1}};
        m.uses = {{.job = 1, .pool = 0}};
        m.initial = 3 * part;
        m.takings = {{2 * part, consumedAtStart, 0},
                     {1, consumedPerTime, 0},
                     {1, consumedPerTime, 1},
                     {part, consumedAtFinish, -1, 0}};
        m.goals = {{-1, 1}};
        Project engine(m);
        EXPECT_TRUE(engine.prepare() == 0 && engine.s.SkipToNextSolution() == ssFound) << part;
    }
}

// One that takes what is delivered only when it is finished may last until then.
TEST(SmallModel, WorkLastsUntilADelivery) {
    Model m;
    m.jobs = {{1, 1}, {1, 2}};
    m.orders = {{1, 0, jspStartStart, rtLess, 0}};
    m.initial = 4;
    m.intakes = {{3, 5}};
    m.takings = {{3, consumedAtStart, 0}, {2, consumedAtFinish, 1}};
    m.goals = {{-1, 1}};
    Project engine(m);
    ASSERT_EQ(engine.prepare(), 0);
    ASSERT_EQ(engine.s.SkipToNextSolution(), ssFound);
    engine.s.GetCurrentSolution();
    EXPECT_EQ(engine.read().length, 3);
}

// Two milestones that are kept apart: the fixed one comes first, and leaves the other all the time behind it.
TEST(SmallModel, AMilestoneStaysOpenBehindAFixedOne) {
    Model m;
    m.jobs = {{0, 0}, {0, 0}};
    m.unsimultaneous = {{0, 1}};
    Project engine(m);
    engine.jobs[1]->SetStartValue(0);
    engine.s.SetSolutionOption(IQXEScheduler::soNarrowed);
    ASSERT_EQ(engine.prepare(), 0);
    ASSERT_EQ(engine.s.SkipToNextSolution(), ssFound);
    engine.s.GetCurrentSolution();
    int low, high;
    engine.jobs[0]->GetStartValue(low, high);
    EXPECT_EQ(std::pair(low, high), std::pair(0, m.horizon));
}

// Who comes first of empty jobs at the same moment, and where parents begin and end, is decided once and for all.
TEST(SmallModel, NarrowedSolutionsHoldEmptyJobsAtTheSameMoment) {
    struct Case {
        const char* name;
        std::vector<Job> jobs;
        std::vector<Order> orders;
        std::vector<int> unsimultaneous;
        std::vector<int> conveyor;
        std::vector<std::pair<int, int>> starts; // from, to
    };
    constexpr int always = 20;
    const Case cases[] = {
        {"one ends there at the latest",
         {{0, 0}, {0, 2}},
         {{1, 0, jspFinishStart, rtGreaterEqual, 0}},
         {0, 1},
         {},
         {{1, 2}, {0, always}}},
        {"a parent and its milestone", {{0, 0, 1}, {0, 3}}, {}, {0, 1}, {}, {{0, always}, {2, 3}}},
        {"two start together",
         {{1, 1}, {0, 0}, {2, 2}},
         {{1, 0, jspStartStart, rtEqual, 0}},
         {0, 1, 2},
         {1, 2},
         {{0, always}, {2, always}, {0, 1}}},
    };
    for (const Case& given : cases) {
        SCOPED_TRACE(given.name);
        Model m;
        m.horizon = 4;
        m.jobs = given.jobs;
        m.orders = given.orders;
        m.unsimultaneous = {given.unsimultaneous};
        m.conveyors = {given.conveyor};
        std::set<Schedule> schedules = allSchedules(m);
        Project engine(m);
        for (std::size_t i = 0; i < m.jobs.size(); ++i) {
            const auto [from, to] = given.starts[i];
            engine.jobs[i]->SetStartValue(from, to);
            std::erase_if(schedules, [=](const Schedule& s) { return s.start[i] < from || s.start[i] > to; });
        }
        EXPECT_FALSE(schedules.empty());
        expectAllNarrowed(engine, schedules);
    }
}

// Large plans are listed part by part.
TEST(SmallModel, AllOrdersComeBesideManyOtherJobs) {
    Model m;
    m.jobs = {{1, 1}, {1, 1}, {1, 1}, {1, 1}, {1, 1}};
    m.unsimultaneous = {{0, 1, 2, 3, 4}};
    Project engine(m, 30);
    engine.s.SetSolutionOption(IQXEScheduler::soNarrowed);
    ASSERT_EQ(engine.prepare(), 0);
    int orders = 0;
    SolutionState state;
    while ((state = engine.s.SkipToNextSolution()) == ssFound) ++orders;
    EXPECT_EQ(state, ssNone);
    EXPECT_EQ(orders, 5 * 4 * 3 * 2);
}

// Few jobs with few orders: it makes no difference that times have thousands of values. Else the search goes through
// them one by one, and doesn't come back.
TEST(SmallModel, IsSettledAtOnceInSeconds) {
    constexpr int hour = 3600;
    struct Case {
        const char* name;
        std::optional<int> length; // none: there is no schedule
        std::vector<Job> jobs;
        std::vector<Order> orders;
        std::vector<CrewUse> crew; // of three
        std::vector<Taking> takings;
    };
    const std::vector<Job> inPhase(5, {hour, hour, 5});
    const auto phaseOf = [&](int longest) {
        std::vector<Job> jobs = inPhase;
        jobs.push_back({0, longest});
        return jobs;
    };
    const std::vector<CrewUse> crew{{0, 1}, {1, 1}, {2, 1}, {3, 1}, {4, 1}, {5, 1}};
    const Case cases[] = {
        {"a phase is long enough for what is done in it", 3 * hour, phaseOf(3 * hour), {}, crew, {}},
        {"a phase is a second too short", {}, phaseOf(3 * hour - 1), {}, crew, {}},
        {"both end together and need all people, but one of them may last for no time",
         {},
         {{0, hour}, {2 * hour, 2 * hour}},
         {{1, 0, jspStartStart, rtGreater, 2 * hour}, {1, 0, jspFinishFinish, rtEqual, 0}},
         {{0, 3}, {1, 3}},
         {}},
        // 6 hours' worth are there, and more comes after 6 hours. Until then, the two take 4: 80 minutes each.
        {"taken evenly before and after a delivery",
         6 * hour + 100 * 60,
         {{2 * hour, 2 * hour}, {3 * hour, 4 * hour}, {3 * hour, 4 * hour}},
         {},
         {},
         {{2 * hour, consumedAtStart, 0}, {2, consumedPerTime, 1}, {1, consumedPerTime, 2}}},
    };
    for (const Case& given : cases) {
        SCOPED_TRACE(given.name);
        Model m;
        m.horizon = 20 * hour;
        m.jobs = given.jobs;
        m.orders = given.orders;
        m.capacity = 3;
        m.crew = given.crew;
        m.takings = given.takings;
        m.initial = 6 * hour;
        m.intakes = {{6 * hour, 6 * hour}};
        m.goals = {{-1, 1}};
        Project engine(m);
        const bool found = engine.prepare() == 0 && engine.s.SkipToNextSolution() == ssFound;
        ASSERT_EQ(found, given.length.has_value());
        if (!found) continue;
        engine.s.GetCurrentSolution();
        const Schedule schedule = engine.read();
        EXPECT_EQ(schedule.length, *given.length);
        EXPECT_TRUE(holds(m, schedule)) << describe(schedule);
    }
}

INSTANTIATE_TEST_SUITE_P(All, RandomModels, testing::Range(0, 10));

} // namespace
