/*
 * Builds projects from seeded random numbers, lets the engine schedule them and checks the times
 * it shows against what was asked for. Everyday makes the engine's objects and keeps its own notes
 * about the jobs, with which expectValid() compares a solution. The order of calls matters: jobs
 * and goals come first, then the four preparing calls, then SkipToNextSolution() and
 * GetCurrentSolution(), and only then are starts and finishes read. Some tests build projects of
 * their own by hand, and some use StopAfter to limit or interrupt a search.
 */
#include "scheduler/engine/engine.h"
#include "scheduler/engine/tests/support/StopAfter.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <map>
#include <random>
#include <set>

// Plans as people make them every day, too large to try all schedules: each one found has to keep to all that was said.
namespace {

// Jobs for people from two pools that share some, or for one certain person, in orders, with a crew and deliveries.
class Everyday {
public:
    // A before of -1 means that the job waits for nobody. The person is known from the start only
    // if the plan names one; otherwise expectValid() fills it in from the solution. Durations
    // already include the unit.
    struct Job {
        IQXEJob* job;
        int duration, before = -1, crew = 0, parts = 0;
        IQXEPoolUsage* pool = nullptr;
        IQXEResource* person = nullptr;
    };
    static constexpr int crewSize = 5;

    // The same seed, count and unit give the same plan, as the random numbers are drawn in a fixed
    // order; a pick added in between changes what is drawn behind it.
    Everyday(unsigned seed, int count, int unit) : random_(seed), unit_(unit) {
        for (int i = 0; i < 7; ++i) people_.push_back(&IQXEResource::create("Person", &s, nullptr));
        std::array<IQXEResourcePool*, 2> pools{&IQXEResourcePool::create(&s), &IQXEResourcePool::create(&s)};
        for (int i = 0; i < 7; ++i) {
            if (i < 5) pools[0]->QXIAddResource(*people_[i]);
            if (i > 2) pools[1]->QXIAddResource(*people_[i]);
        }
        IQXEDiscreteResource& crew = IQXEDiscreteResource::create("Crew", &s, nullptr);
        crew.SetCapacityValue(crewSize, crewSize);
        IQXEQuantityResource& stock = IQXEQuantityResource::create("Parts", &s, nullptr);
        for (int i = 0; i < count; ++i) {
            Job& job = jobs.emplace_back(Job{&IQXEJob::create("Job", &s, nullptr), pick(1, 8) * unit});
            job.job->SetDurationValue(job.duration);
            // The test of i comes first because pick(0, -1) would divide by zero. A job waits only
            // for one with a smaller index, which rules out circles: job 3 picks from 0 to 2, job
            // 25 from 15 to 24.
            if (i > 0 && pick(0, 2) == 0) {
                job.before = pick(std::max(0, i - 10), i - 1);
                IQXEConstraintJobOrder::create(jobs[job.before].job, job.job, jspFinishStart, rtLessEqual, 0, &s);
            }
            if (pick(0, 3) == 0) {
                job.person = people_[pick(0, 6)];
                job.job->QXIAttachResource(job.person, "", true, nullptr, nullptr);
            } else {
                job.pool = &IQXEPoolUsage::create(pools[pick(0, 1)], 1, true, true, nullptr, nullptr, &s);
                job.job->QXIAttachPool(job.pool);
            }
            if (pick(0, 4) == 0) {
                // At most 3 of the crew of 5, so a job alone fits in, but two with 3 each cannot
                // overlap.
                job.crew = pick(1, 3);
                job.job->QXIAttachDiscreteResource(
                    &IQXEDiscreteResourceUsage::create("", &crew, job.crew, job.crew, &s));
            }
            if (pick(0, 5) == 0) {
                job.parts = pick(1, 4);
                job.job->QXIAttachQuantityResource(
                    &IQXEQuantityResourceUsage::create("", &stock, job.parts, job.parts, consumedAtStart, &s));
            }
            parts_ += job.parts;
        }
        makePhases();
        delivered_ = 10 * unit;
        // Stock and delivery together are just what the jobs need. With 7 parts in total, 3 are
        // there at first and 4 come later; the subtraction keeps the odd one.
        stock.SetInitialQuantityValue(parts_ / 2, parts_ / 2);
        stock.AddBreak(delivered_, delivered_, parts_ - parts_ / 2, parts_ - parts_ / 2);
    }
    ~Everyday() { IQXEScheduler::destroy(s); }

    bool prepare() { return !(s.PreGenerate() || s.Generate() || s.PostGenerate() || s.Calculate()); }

    // The starts in the solution that shows.
    std::vector<int> starts() const {
        std::vector<int> all;
        for (const Job& job : jobs) {
            int low, high;
            job.job->GetStartValue(low, high);
            EXPECT_EQ(low, high);
            all.push_back(low);
        }
        return all;
    }

    // Needs a solution made current by GetCurrentSolution(). The checks use EXPECT, so one broken
    // rule does not hide the others. The noted person of a job is replaced by what the engine
    // reports.
    void expectValid() {
        const std::vector<int> start = starts();
        const auto finish = [&](std::size_t i) { return start[i] + jobs[i].duration; };
        std::map<IQXEResource*, std::vector<std::size_t>> work;
        int early = 0;
        for (std::size_t i = 0; i < jobs.size(); ++i) {
            if (jobs[i].before >= 0) {
                EXPECT_LE(finish(jobs[i].before), start[i]);
            }
            // Jobs that start before the delivery share the first half of the parts; one that
            // starts at that very moment may use the new ones. Later starts need no check, since
            // the total covers all jobs.
            if (start[i] < delivered_) early += jobs[i].parts;
            // The crew in use grows only when a job starts, so looking at the starts finds the
            // peak. The end is exclusive: work from 0 to 5 does not count for a job starting at 5.
            int crew = 0;
            for (std::size_t j = 0; j < jobs.size(); ++j)
                if (start[j] <= start[i] && start[i] < finish(j)) crew += jobs[j].crew;
            EXPECT_LE(crew, crewSize);
            jobs[i].job->ForEachResource(
                [](IQXEResource& person, void* found) { *static_cast<IQXEResource**>(found) = &person; },
                &jobs[i].person);
            work[jobs[i].person].push_back(i);
        }
        EXPECT_LE(early, parts_ / 2);
        expectHalls(start);
        for (auto& [person, mine] : work) {
            // Once sorted by start, comparing neighbours is enough: if each finish is no later
            // than the next start, no two jobs of a person overlap.
            std::sort(mine.begin(), mine.end(), [&](auto a, auto b) { return start[a] < start[b]; });
            for (std::size_t k = 1; k < mine.size(); ++k) EXPECT_LE(finish(mine[k - 1]), start[mine[k]]);
        }
    }

    IQXEScheduler& s = IQXEScheduler::create("Project");
    std::vector<Job> jobs;

private:
    // Covers jobs[first] up to but without jobs[end].
    struct Phase {
        IQXEJob* job;
        std::size_t first, end;
    };

    std::mt19937 random_;
    const int unit_;
    std::vector<Phase> phases_;
    std::vector<IQXEResource*> people_;
    int parts_ = 0, delivered_ = 0;

    // Some jobs in a row are a phase, which needs a hall until the last of them is done.
    void makePhases() {
        constexpr std::size_t size = 8;
        IQXEResourcePool& halls = IQXEResourcePool::create(&s);
        for (int i = 0; i < 3; ++i) halls.QXIAddResource(IQXEResource::create("Hall", &s, nullptr));
        // Blocks of 8 jobs take turns: 0 to 7 form a phase, 8 to 15 do not. With 60 jobs this
        // gives 4 phases for 3 halls. The strict comparison keeps the last job out of the phases.
        for (std::size_t first = 0; first + size < jobs.size(); first += 2 * size) {
            IQXEJob& phase = IQXEJob::create("Phase", &s, nullptr);
            for (std::size_t i = first; i < first + size; ++i) phase.QXIAddSubjob(jobs[i].job, false);
            phase.QXIAttachPool(&halls, 1, true, true, nullptr, nullptr);
            phases_.push_back({&phase, first, first + size});
        }
    }

    void expectHalls(const std::vector<int>& start) {
        std::map<IQXEResource*, std::vector<std::pair<int, int>>> taken;
        for (const Phase& phase : phases_) {
            int from, to, high;
            // The lower bounds of start and finish count here; the upper ones are read only
            // because the calls return both.
            phase.job->GetStartValue(from, high);
            phase.job->GetFinishValue(to, high);
            for (std::size_t i = phase.first; i < phase.end; ++i) {
                EXPECT_LE(from, start[i]);
                EXPECT_LE(start[i] + jobs[i].duration, to);
            }
            IQXEResource* hall = nullptr;
            phase.job->ForEachResource(
                [](IQXEResource& found, void* hall) { *static_cast<IQXEResource**>(hall) = &found; }, &hall);
            taken[hall].push_back({from, to});
        }
        for (auto& [hall, times] : taken) {
            std::sort(times.begin(), times.end());
            for (std::size_t k = 1; k < times.size(); ++k) EXPECT_LE(times[k - 1].second, times[k].first);
        }
    }

    // Both ends are included: pick(1, 8) takes a remainder from 0 to 7 and adds 1. The low end
    // must not exceed the high one, or the divisor becomes zero or wraps around.
    int pick(int low, int high) { return low + int(random_() % unsigned(high - low + 1)); }
};

// Seeds divisible by 3 get 300 jobs, the others 60, and odd seeds count in steps of 3600 instead
// of 1. Three solutions in a row are checked, not just the first.
TEST(Everyday, SchedulesKeepToThePlan) {
    for (unsigned seed = 0; seed < 12; ++seed) {
        SCOPED_TRACE(seed);
        Everyday plan(seed, seed % 3 ? 60 : 300, seed % 2 ? 3600 : 1);
        ASSERT_TRUE(plan.prepare());
        for (int i = 0; i < 3; ++i) {
            ASSERT_EQ(plan.s.SkipToNextSolution(), ssFound);
            plan.s.GetCurrentSolution();
            plan.expectValid();
        }
    }
}

// What is tied together at fixed distances knows all the same who is fast, and whether it matters.
TEST(Everyday, TiedJobsLastAsLongAsTheirPeopleNeed) {
    constexpr int pairs = 40, hour = 3600, work = 4 * hour;
    // With 2, all four people are equally fast and a job lasts 14400 / 2 = 7200; with 1, it lasts
    // 7200 or 14400, depending on who gets it.
    for (const int otherSpeed : {2, 1}) {
        SCOPED_TRACE(otherSpeed);
        IQXEScheduler& s = IQXEScheduler::create("Project");
        IQXEResourceClass& person = IQXEResourceClass::create("Person", &s);
        person.QXIAddSlot(&IQXEIntVariable::create("Speed", &s));
        IQXEResourcePool& people = IQXEResourcePool::create(&s);
        for (const int speed : {2, 2, otherSpeed, otherSpeed}) {
            IQXEResource& one = IQXEResource::create("Person", &s, &person);
            one.QXIGetSlot("Speed")->SetValue(speed);
            people.QXIAddResource(one);
        }
        std::vector<std::array<IQXEJob*, 2>> jobs(pairs);
        for (auto& [first, second] : jobs) {
            for (IQXEJob** job : {&first, &second}) {
                IQXEIntVariable& volume = IQXEIntVariable::create("Work", &s);
                volume.SetValue(work);
                *job = &IQXEJob::create("Job", &s, nullptr);
                (*job)->QXIAttachPool(&people, 1, true, true, "Speed", &volume);
            }
            // The second job starts exactly 3600 after the first, which lasts at least 7200, so
            // the two overlap and need two people.
            IQXEConstraintJobOrder::create(first, second, jspStartStart, rtEqual, hour, &s);
        }
        // The scheduler gets only the address, so this has to live until the search is over.
        // Finding a solution may take no more than 2000 questions.
        StopAfter patience(2000);
        s.SetAbortProc(&patience);
        ASSERT_FALSE(s.PreGenerate() || s.Generate() || s.PostGenerate() || s.Calculate());
        ASSERT_EQ(s.SkipToNextSolution(), ssFound);
        s.GetCurrentSolution();
        for (const auto& [first, second] : jobs) {
            int start, next, high;
            first->GetStartValue(start, high);
            second->GetStartValue(next, high);
            EXPECT_EQ(next, start + hour);
            for (IQXEJob* job : {first, second}) {
                IQXEResource* worker = nullptr;
                job->ForEachResource([](IQXEResource& one, void* found) { *static_cast<IQXEResource**>(found) = &one; },
                                     &worker);
                int duration, speed;
                job->GetDurationValue(duration, high);
                worker->QXIGetSlot("Speed")->GetValue(speed, high);
                EXPECT_EQ(duration * speed, work);
            }
        }
        IQXEScheduler::destroy(s);
    }
}

// One job and those it waits for can have whom they need at once, if all others stand back.
TEST(Everyday, OneJobCanComeFirst) {
    for (unsigned seed = 0; seed < 6; ++seed) {
        SCOPED_TRACE(seed);
        Everyday plan(seed, 100, 3600);
        int chain = 0;
        // Walks back from the last job over what each one waits for until -1 ends the chain. An
        // equal finish below shows that nothing else held these jobs up.
        for (int i = int(plan.jobs.size()) - 1; i >= 0; i = plan.jobs[i].before) chain += plan.jobs[i].duration;
        IQXEMinimize::create(plan.jobs.back().job->QXIGetFinish(), &plan.s);
        ASSERT_TRUE(plan.prepare());
        ASSERT_EQ(plan.s.SkipToNextSolution(), ssFound);
        plan.s.GetCurrentSolution();
        plan.expectValid();
        EXPECT_EQ(plan.starts().back() + plan.jobs.back().duration, chain);
    }
}

// Nothing is timed: a search that is done gives the same schedule each time.
TEST(Everyday, EqualSearchesFindEqualSchedules) {
    for (unsigned seed = 0; seed < 4; ++seed) {
        std::vector<std::vector<int>> found;
        for (int run = 0; run < 2; ++run) {
            Everyday plan(seed, 25, 60);
            IQXEMinimizeJobDuration::create(plan.s.QXIGetMainJob(), &plan.s);
            ASSERT_TRUE(plan.prepare());
            ASSERT_EQ(plan.s.SkipToNextSolution(), ssFound);
            plan.s.GetCurrentSolution();
            plan.expectValid();
            found.push_back(plan.starts());
        }
        EXPECT_EQ(found[0], found[1]) << seed;
    }
}

// Work that just fits in between one person's appointments: plain lists are late, and yet no longer than the right
// plan.
TEST(Everyday, WorkFitsInBetweenAppointments) {
    for (unsigned seed = 0; seed < 12; ++seed) {
        SCOPED_TRACE(seed);
        constexpr int count = 20, farAway = 100'000, decades = 1'500'000'000; // seconds
        // Odd seeds move the plan far up in the range of int, which ends at 2,147,483,647; begin
        // plus farAway, 1,500,100,000, still fits.
        const int begin = seed % 2 ? decades : 0;
        std::mt19937 random(seed);
        IQXEScheduler& s = IQXEScheduler::create("Project");
        IQXEResource& person = IQXEResource::create("Person", &s, nullptr);
        std::vector<std::pair<IQXEJob*, int>> jobs, work;
        int end = begin;
        for (int i = 0; i < count; ++i) {
            const bool isAppointment = random() % 3 == 0;
            const int duration = isAppointment ? 1 : 3 + int(random() % 28);
            jobs.push_back({&IQXEJob::create("Job", &s, nullptr), duration});
            jobs.back().first->SetDurationValue(duration);
            jobs.back().first->QXIAttachResource(&person, "", true, nullptr, nullptr);
            // Jobs are laid end to end and an appointment is fixed where it falls, so a plan
            // without gaps surely exists. With durations 5, 1 and 7 it starts at begin + 5, and
            // end becomes begin + 13.
            if (isAppointment)
                jobs.back().first->SetStartValue(end);
            else
                work.push_back(jobs.back());
            end += duration;
        }
        // Has to wait until end is final: the work may go anywhere between begin and end, which is
        // exactly as long as all these jobs together.
        for (const auto& [job, duration] : work) job->SetStartValue(begin, end - duration);
        // The person's 20 jobs last at most 30 each, so end is at most begin + 600. This job far
        // behind them decides how late the project ends, whatever the person's plan.
        IQXEJob::create("Something else", &s, nullptr).SetStartValue(begin + farAway);

        EXPECT_EQ(s.PreGenerate() || s.Generate() || s.PostGenerate() || s.Calculate(), false);
        EXPECT_EQ(s.SkipToNextSolution(), ssFound);
        s.GetCurrentSolution();
        std::vector<std::pair<int, int>> taken;
        for (const auto& [job, duration] : jobs) {
            int low, high;
            job->GetStartValue(low, high);
            taken.push_back({low, low + duration});
        }
        std::sort(taken.begin(), taken.end());
        // The jobs fill their time completely, so neighbours have to touch: a gap anywhere would
        // push something past end.
        for (int i = 1; i < count; ++i) EXPECT_EQ(taken[i - 1].second, taken[i].first);
        IQXEScheduler::destroy(s);
    }
}

// The stock is empty at first: some make parts, and as many others use them, perhaps just an hour later.
TEST(Everyday, NobodyUsesWhatIsStillToBeMade) {
    constexpr int patience = 1000; // questions
    constexpr int workers = 6, pairs = 200;
    for (unsigned seed = 0; seed < 4; ++seed) {
        SCOPED_TRACE(seed);
        const bool areTied = seed % 2;
        std::mt19937 random(seed);
        IQXEScheduler& s = IQXEScheduler::create("Project");
        StopAfter later(patience);
        s.SetAbortProc(&later);
        std::vector<IQXEResource*> people;
        for (int i = 0; i < workers; ++i) people.push_back(&IQXEResource::create("Worker", &s, nullptr));
        IQXEQuantityResource& parts = IQXEQuantityResource::create("Parts", &s, nullptr);
        parts.SetInitialQuantityValue(0, 0);
        std::vector<std::pair<IQXEJob*, int>> uses;
        for (int i = 0; i < pairs; ++i)
            for (const int sign : {1, -1}) {
                // A positive amount is used up and a negative one adds to the stock, from 1 to 4
                // parts. The user of a pair is pushed first and its maker right behind.
                const int amount = sign * (1 + i % 4);
                uses.push_back({&IQXEJob::create("Job", &s, nullptr), amount});
                IQXEJob& job = *uses.back().first;
                job.SetDurationValue(1 + int(random() % 9));
                job.QXIAttachResource(people[random() % workers], "", true, nullptr, nullptr);
                job.QXIAttachQuantityResource(&IQXEQuantityResourceUsage::create(
                    "", &parts, amount, amount, sign > 0 ? consumedAtStart : consumedAtFinish, &s));
                // The entry before the last one is the user that belongs to this maker; if tied,
                // it starts exactly 1 after the maker's finish.
                if (areTied && sign < 0)
                    IQXEConstraintJobOrder::create(&job, uses[uses.size() - 2].first, jspFinishStart, rtEqual, 1, &s);
            }
        EXPECT_FALSE(s.PreGenerate() || s.Generate() || s.PostGenerate() || s.Calculate());
        EXPECT_EQ(s.SkipToNextSolution(), ssFound);
        s.GetCurrentSolution();
        std::map<int, int> taken; // by time
        for (const auto& [job, amount] : uses) {
            int start, finish, latest;
            job->GetStartValue(start, latest);
            job->GetFinishValue(finish, latest);
            // Users take at their start, makers give at their finish. Both cancel out at the same
            // moment: 3 made and 3 used at time 8 leave 0.
            taken[amount > 0 ? start : finish] += amount;
        }
        int sum = 0;
        // The map goes through the times in order. A sum above zero means that more was used by
        // then than had been made.
        for (const auto& [time, amount] : taken) EXPECT_LE(sum += amount, 0) << "at " << time;
        IQXEScheduler::destroy(s);
    }
}

// Zero questions stop the search at once, which must not look like having no more solutions.
// Resetting the pointer lets the search go on and matters because atOnce is destroyed before plan.
TEST(Everyday, AStopBetweenTwoSolutionsIsNoEnd) {
    Everyday plan(1, 40, 1);
    ASSERT_TRUE(plan.prepare());
    ASSERT_EQ(plan.s.SkipToNextSolution(), ssFound);
    StopAfter atOnce(0);
    plan.s.SetAbortProc(&atOnce);
    EXPECT_EQ(plan.s.SkipToNextSolution(), ssAborted);
    plan.s.SetAbortProc(nullptr);
    EXPECT_EQ(plan.s.SkipToNextSolution(), ssFound);
}

// Stopped again and again, a search still ends with the shortest schedule.
TEST(Everyday, AStoppedSearchGoesOn) {
    const auto shortest = [](int questions) {
        Everyday plan(2, 25, 60);
        IQXEMinimizeJobDuration::create(plan.s.QXIGetMainJob(), &plan.s);
        EXPECT_TRUE(plan.prepare());
        // Each round gets twice the questions of the one before, 1, 2, 4 and so on, on the same
        // scheduler. The first state other than ssAborted ends the loop.
        for (SolutionState state = ssAborted; state == ssAborted;) {
            StopAfter stop(questions);
            plan.s.SetAbortProc(&stop);
            state = plan.s.SkipToNextSolution();
            questions *= 2;
        }
        plan.s.GetCurrentSolution();
        int low, high;
        plan.s.QXIGetMainJob()->GetFinishValue(low, high);
        return low;
    };
    EXPECT_EQ(shortest(1), shortest(1'000'000'000));
}

// Of more orders than anybody could list, those of the last jobs are. Milestones behind them have none.
TEST(Everyday, ListsOfVeryManyOrdersGoOn) {
    constexpr int milestones = 50;
    for (const auto& [count, solutions] : {std::pair{460, 3}, std::pair{16'000, 2}}) {
        SCOPED_TRACE(count);
        IQXEScheduler& s = IQXEScheduler::create("Project");
        IQXEResource& machine = IQXEResource::create("Machine", &s, nullptr);
        std::vector<IQXEJob*> jobs;
        for (int i = 0; i < count; ++i) {
            jobs.push_back(&IQXEJob::create("Job", &s, nullptr));
            jobs.back()->SetDurationValue(1);
            jobs.back()->QXIAttachResource(&machine, "", true, nullptr, nullptr);
        }
        for (int i = 0; i < milestones; ++i) {
            IQXEJob& milestone = IQXEJob::create("Milestone", &s, nullptr);
            milestone.SetDurationValue(0);
            // The jobs fill the time from 0 to count, so a milestone may lie anywhere from their
            // end to twice as late.
            milestone.SetStartValue(count, 2 * count);
        }
        s.SetSolutionOption(IQXEScheduler::soNarrowed);
        ASSERT_FALSE(s.PreGenerate() || s.Generate() || s.PostGenerate() || s.Calculate());
        std::set<std::vector<int>> orders;
        for (int i = 0; i < solutions; ++i) {
            ASSERT_EQ(s.SkipToNextSolution(), ssFound);
            s.GetCurrentSolution();
            std::vector<int> earliest;
            int latest;
            for (IQXEJob* job : jobs) job->GetStartValue(earliest.emplace_back(), latest);
            // Stored before sorting, since the sorted starts are the same for each order: 0, 1, 2
            // and so on, without gap or overlap on the one machine.
            orders.insert(earliest);
            std::sort(earliest.begin(), earliest.end());
            for (int place = 0; place < count; ++place) ASSERT_EQ(earliest[place], place);
        }
        EXPECT_EQ(orders.size(), std::size_t(solutions));
        IQXEScheduler::destroy(s);
    }
}

} // namespace
