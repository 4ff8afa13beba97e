/*
 * Checks that plans with hardly any slack are found with limited work. The fixture makes projects
 * around a schedule of its own, the tests derive dates, supplies or places from that schedule, and
 * find() then replaces its times with those of the plan that was found. So whatever a test wants
 * to compare with must be saved or passed to the engine before find(). The later tests build
 * single cases by hand, read them with readPlan() and ask a PlanSearch, or the scheduler itself,
 * for a schedule, its length or the news that there is none.
 */
#include "scheduler/engine/QXEScheduler.h"
#include "scheduler/engine/engine.h"
#include "scheduler/engine/plan/PlanBuilder.h"
#include "scheduler/engine/plan/PlanSearch.h"
#include "scheduler/engine/tests/support/ObjectNames.h"
#include "scheduler/engine/tests/support/StopAfter.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <map>
#include <random>

// Large plans with little time to lose. Each is made around a schedule that is then forgotten: so there is one, and
// whoever plans may expect it soon.
namespace {

// Nothing: the scheduler refuses the project.
std::optional<ProjectPlan> readPlan(IQXEScheduler& s) {
    // The first step that answers nonzero ends this with an empty result. The plan is built from a
    // calculated scheduler, so the steps can't come later.
    if (s.PreGenerate() || s.Generate() || s.PostGenerate() || s.Calculate()) return {};
    return PlanBuilder::Build(dynamic_cast<QXEScheduler&>(s));
}

// Small projects, one job after the other, each for somebody with one of six skills.
class TightTimes {
public:
    struct Job {
        IQXEJob* job;
        // Until find() succeeds these are the times of the made schedule; afterwards they are
        // those of the found one. The duration is fixed and stays.
        int start, duration;
        IQXEResource* person; // who does it, in the end
    };
    struct Project {
        // Indexes into the jobs of the fixture, in the order in which the work has to be done.
        std::vector<int> jobs;
        int start = 0, finish = 0;
    };

    TightTimes(unsigned seed, int projects, int hour = 1) : random_(seed), hour_(hour) {
        constexpr int people = 24, skills = 6, skilled = 8;
        std::vector<IQXEResource*> persons;
        for (int i = 0; i < people; ++i) persons.push_back(&IQXEResource::create("Person", &s, nullptr));
        std::vector<std::vector<int>> groups(skills);
        std::vector<IQXEResourcePool*> pools;
        for (std::vector<int>& group : groups) {
            pools.push_back(&IQXEResourcePool::create(&s));
            // Each person is taken with a chance of the places still open to the people still
            // left, so every group gets exactly 8 of the 24. If 8 places were open with 8 people
            // left, pick(0, 7) < 8 would take all of them. One person can be in several groups.
            for (int i = 0; i < people; ++i)
                if (int(group.size()) < skilled && pick(0, people - i - 1) < skilled - int(group.size())) {
                    group.push_back(i);
                    pools.back()->QXIAddResource(*persons[i]);
                }
        }
        // Whoever is done first goes on.
        std::vector<int> free(people), left(projects);
        // The parameter hides the member, hence this->. New projects have no jobs and a finish of
        // 0, so the first ones can start at once.
        this->projects.resize(projects);
        for (int& jobs : left) jobs = pick(5, 10);
        // As many projects run at first as there are people, so there must be at least 24 of them.
        // The loop ends when next() answers begun, which means that no begun project has jobs
        // left.
        for (int i = 0, begun = people; i < begun; i = next(left, begun)) {
            const int skill = pick(0, skills - 1);
            // Of those with the skill, the one who is free first does the job. The engine isn't
            // told this choice: it gets the whole group as a pool.
            const int person = *std::min_element(groups[skill].begin(), groups[skill].end(),
                                                 [&](int a, int b) { return free[a] < free[b]; });
            addJob(this->projects[i], persons[person], free[person])
                .QXIAttachPool(pools[skill], 1, true, true, nullptr, nullptr);
            // When a project is done, a new one may begin, but not earlier than that: if the old
            // one finishes at 30, the new one starts with a finish of 30, and its first job comes
            // at 30 or later.
            if (--left[i] == 0 && begun < projects) this->projects[begun++].finish = this->projects[i].finish;
        }
    }
    ~TightTimes() { IQXEScheduler::destroy(s); }

    // The times become those of a schedule, if one is found at once or with so much work.
    bool find(long work = 20'000'000) {
        const std::optional<ProjectPlan> plan = readPlan(s);
        if (!plan) return false;
        PlanSearch search(*plan, [] { return false; });
        // The larger effort is spent just when the first attempt gives no schedule. The search is
        // not interrupted from outside, so work is the limit that the caller sets.
        if (!search.FindFirst()) search.Improve(work, ProjectPlan::never);
        // The plan search answers whether there is a schedule, but the times below are read from
        // the scheduler, so it has to reach a solution as well.
        if (!search.HasSchedule() || s.SkipToNextSolution() != ssFound) return false;
        s.GetCurrentSolution();
        int high;
        for (Job& job : jobs) {
            job.job->GetStartValue(job.start, high);
            // Each resource of the job overwrites the one before, so person has a clear meaning
            // just where a job has a single resource. The tests that give jobs a bench or a leader
            // as well don't call expectOrder().
            job.job->ForEachResource(
                [](IQXEResource& person, void* found) { *static_cast<IQXEResource**>(found) = &person; }, &job.person);
        }
        for (Project& project : projects) {
            // The jobs of a project are chained, so its first and last one give its span.
            project.start = jobs[project.jobs.front()].start;
            project.finish = jobs[project.jobs.back()].start + jobs[project.jobs.back()].duration;
        }
        return true;
    }

    void expectOrder() {
        for (const Project& project : projects)
            for (std::size_t i = 1; i < project.jobs.size(); ++i) {
                const Job& before = jobs[project.jobs[i - 1]];
                EXPECT_LE(before.start + before.duration, jobs[project.jobs[i]].start);
            }
        // Sorted by person and then by start, jobs of one person are neighbours. Comparing
        // neighbours is enough: if each ends before the next begins, no two can overlap. The order
        // among the persons doesn't matter.
        std::vector<Job> byPerson = jobs;
        std::sort(byPerson.begin(), byPerson.end(), [](const Job& a, const Job& b) {
            return std::pair(a.person, a.start) < std::pair(b.person, b.start);
        });
        for (std::size_t i = 1; i < byPerson.size(); ++i)
            if (byPerson[i - 1].person == byPerson[i].person) {
                EXPECT_LE(byPerson[i - 1].start + byPerson[i - 1].duration, byPerson[i].start);
            }
    }

    // Both ends are included. Tests draw from the same sequence after the plan is made, so the
    // seed fixes their dates too.
    int pick(int low, int high) { return low + int(random_() % unsigned(high - low + 1)); }

    IQXEScheduler& s = IQXEScheduler::create("Project");
    std::vector<Job> jobs;
    std::vector<Project> projects;

private:
    std::mt19937 random_;
    const int hour_;

    // Of the projects that have begun, the one that can go on first.
    int next(const std::vector<int>& left, int begun) const {
        // The value begun stands for none found, and the constructor's loop ends with it. Of
        // projects that finish at the same time, the one with the lower index goes on.
        int first = begun;
        for (int i = 0; i < begun; ++i)
            if (left[i] > 0 && (first == begun || projects[i].finish < projects[first].finish)) first = i;
        return first;
    }

    IQXEJob& addJob(Project& project, IQXEResource* person, int& free) {
        // The job waits for both the person and the project. With a person free at 12, a project
        // finished at 9 and a duration of 5 it runs from 12 to 17, and both are then free at 17.
        const int start = std::max(free, project.finish), duration = hour_ * pick(1, 8);
        IQXEJob& job = IQXEJob::create("Job", &s, nullptr);
        job.SetDurationValue(duration);
        // A new project's finish may already hold the time at which an older one ended, so the
        // real start is known just here. Later jobs are tied to the one before them.
        if (project.jobs.empty())
            project.start = start;
        else
            IQXEConstraintJobOrder::create(jobs[project.jobs.back()].job, &job, jspFinishStart, rtLessEqual, 0, &s);
        // The size before the next line is the index that the new job gets there.
        project.jobs.push_back(int(jobs.size()));
        jobs.push_back({&job, start, duration, person});
        free = project.finish = start + duration;
        return job;
    }
};

constexpr int week = 40;

// Each week brings just as much as is used in it. Answers how much has come by the end of each.
std::vector<int> supplyWeekly(IQXEQuantityResource& stock, const std::function<int(int)>& usedBefore, int end) {
    // The first week's need is there from the beginning, and later weeks arrive at their start. If
    // 30 are used before 40 and 55 before 80 and ever after, the stock starts with 30, gets 25 at
    // 40, and the result is {30, 55}. So given[i] belongs to the time (i + 1) * week.
    std::vector<int> given{usedBefore(week)};
    stock.SetInitialQuantityValue(given[0], given[0]);
    // Deliveries stop as soon as the whole need up to end has come. A week without any use adds a
    // delivery of 0, which keeps the weeks and the indexes together.
    for (int time = week; given.back() < usedBefore(end); time += week) {
        const int more = usedBefore(time + week) - given.back();
        stock.AddBreak(time, time, more, more);
        given.push_back(given.back() + more);
    }
    return given;
}

} // namespace

TEST(TightTimes, PromisedDatesAreKept) {
    for (unsigned seed = 0; seed < 10; ++seed) {
        SCOPED_TRACE(seed);
        // The first five seeds leave up to 8 hours after the made finish, while the other five
        // leave none: there the made dates must be met exactly or beaten.
        const int mostLeft = seed < 5 ? 8 : 0; // hours
        TightTimes plan(seed, 150);
        std::vector<int> promised;
        for (const auto& project : plan.projects) {
            promised.push_back(project.finish + plan.pick(0, mostLeft));
            // The date is set for the last job; the orders between the jobs pass it on to those
            // before.
            plan.jobs[project.jobs.back()].job->SetFinishValue(0, promised.back());
        }
        ASSERT_TRUE(plan.find());
        plan.expectOrder();
        for (std::size_t i = 0; i < promised.size(); ++i) EXPECT_LE(plan.projects[i].finish, promised[i]);
    }
}

// Whatever their times are counted in: one job that takes a minute makes all plans count in minutes.
TEST(TightTimes, AppointmentsAreKeptAlsoWhereMinutesCount) {
    // All durations of the fixture become multiples of 60, so the tests below shift appointments
    // by whole hours.
    constexpr int hour = 60;
    for (unsigned seed = 0; seed < 5; ++seed) {
        SCOPED_TRACE(seed);
        TightTimes plan(seed, 40, hour);
        std::vector<std::pair<int, int>> agreed;
        for (const auto& job : plan.jobs) {
            // The window reaches up to two hours to either side but not below 0: a start at 60
            // moved two hours back would be -60 and becomes 0. The made start lies in it, so a
            // schedule exists.
            agreed.push_back({std::max(0, job.start - hour * plan.pick(0, 2)), job.start + hour * plan.pick(0, 2)});
            job.job->SetStartValue(agreed.back().first, agreed.back().second);
        }
        // One minute isn't a multiple of 60, so times can no longer be counted in hours. The job
        // needs nobody and so takes no time from the others.
        IQXEJob::create("Call", &plan.s, nullptr).SetDurationValue(1);
        ASSERT_TRUE(plan.find());
        plan.expectOrder();
        for (std::size_t i = 0; i < agreed.size(); ++i) {
            EXPECT_GE(plan.jobs[i].start, agreed[i].first);
            EXPECT_LE(plan.jobs[i].start, agreed[i].second);
        }
    }
}

// Nothing can move: all depends on who does what, and people have to hand over to each other until it fits.
TEST(TightTimes, AppointmentsOfOneMomentFindTheirPeople) {
    for (unsigned seed = 0; seed < 5; ++seed) {
        SCOPED_TRACE(seed);
        TightTimes plan(seed, 150);
        std::vector<int> agreed;
        for (const auto& job : plan.jobs) {
            agreed.push_back(job.start);
            // Both ends are the same, which leaves just the choice of the person open. The made
            // schedule shows that one exists.
            job.job->SetStartValue(job.start, job.start);
        }
        // Five times the usual work is allowed here, as moving jobs in time can't help the search.
        ASSERT_TRUE(plan.find(100'000'000));
        plan.expectOrder();
        for (std::size_t i = 0; i < agreed.size(); ++i) EXPECT_EQ(plan.jobs[i].start, agreed[i]);
    }
}

// As food that has to be eaten fresh: what has begun must be done soon. Some is also promised for a date.
TEST(TightTimes, PhasesMayLastOnlySoLong) {
    for (unsigned seed = 0; seed < 10; ++seed) {
        SCOPED_TRACE(seed);
        const bool isPromised = seed >= 5;
        TightTimes plan(seed, 150);
        std::vector<int> longest, promised;
        for (const auto& project : plan.projects) {
            IQXEJob& phase = IQXEJob::create("Phase", &plan.s, nullptr);
            // The jobs are bound tightly, so the phase's duration is the time from its first start
            // to its last finish and can't hide a wait.
            for (const int i : project.jobs) phase.QXIAddSubjob(plan.jobs[i].job, true);
            // Without promised dates a phase may last just as long as in the made schedule. With
            // them it gets up to 8 hours more, and the date up to 24.
            longest.push_back(project.finish - project.start + (isPromised ? plan.pick(0, 8) : 0));
            phase.SetDurationValue(0, longest.back());
            // The engine's bound serves as no date at all, so the comparison at the end needs no
            // special case.
            promised.push_back(isPromised ? project.finish + plan.pick(0, 24) : plan.s.GetIntBound());
            if (isPromised) phase.SetFinishValue(0, promised.back());
        }
        ASSERT_TRUE(plan.find());
        plan.expectOrder();
        for (std::size_t i = 0; i < longest.size(); ++i) {
            EXPECT_LE(plan.projects[i].finish - plan.projects[i].start, longest[i]);
            EXPECT_LE(plan.projects[i].finish, promised[i]);
        }
    }
}

// Phases end with some of their jobs, and others only lie in them. Whoever plans job by job finds a schedule at once.
TEST(TightTimes, PhasesOfJobsForTheSamePeopleAreSoonPlanned) {
    constexpr int people = 20, phases = 400, mostJobs = 8, longest = 8, day = 8;
    for (unsigned seed = 0; seed < 5; ++seed) {
        SCOPED_TRACE(seed);
        std::mt19937 random(seed);
        IQXEScheduler& s = IQXEScheduler::create("Project");
        IQXEResourcePool& all = IQXEResourcePool::create(&s);
        std::vector<IQXEResource*> persons;
        for (int i = 0; i < people; ++i) {
            persons.push_back(&IQXEResource::create("Person", &s, nullptr));
            all.QXIAddResource(*persons.back());
        }
        // A schedule is built here on the side, person by person, and it provides the dates and
        // lengths. Nobody is told of it, but it proves that there is one.
        std::vector<int> free(people);
        for (int i = 0; i < phases; ++i) {
            IQXEJob& phase = IQXEJob::create("Phase", &s, nullptr);
            // The span starts out reversed, so the first job lies outside it on either side and is
            // counted as outermost.
            int start = s.GetIntBound(), finish = 0;
            // This gives 2 to 8 jobs for each phase.
            for (int left = 2 + int(random() % (mostJobs - 1)); left > 0; --left) {
                const bool isBound = random() % 4 == 0;
                const auto first = std::min_element(free.begin(), free.end());
                // One job in four is bound to a certain person. The others go to whoever is free
                // first, and the engine may choose anybody for them.
                const std::size_t person = isBound ? random() % people : std::size_t(first - free.begin());
                const int duration = 1 + int(random() % longest);
                IQXEJob& job = IQXEJob::create("Job", &s, nullptr);
                job.SetDurationValue(duration);
                if (isBound)
                    job.QXIAttachResource(persons[person], "", true, nullptr, nullptr);
                else
                    job.QXIAttachPool(&all, 1, true, true, nullptr, nullptr);
                // A job that widens the phase is bound tightly. So in the made schedule the phase
                // begins and ends with tight jobs, however the dice fall for those inside.
                const bool isOutermost = free[person] < start || free[person] + duration > finish;
                phase.QXIAddSubjob(&job, isOutermost || random() % 2);
                start = std::min(start, free[person]);
                // The addition moves the person's time on and at the same time gives the finish of
                // this job.
                finish = std::max(finish, free[person] += duration);
                // One job in four gets a date, 24 to 31 hours after its finish in the made
                // schedule.
                if (random() % 4 == 0) job.SetFinishValue(0, free[person] + 3 * day + int(random() % day));
            }
            // Half of the phases may not last longer than they did in the made schedule.
            if (random() % 2) phase.SetDurationValue(0, finish - start);
        }
        const std::optional<ProjectPlan> plan = readPlan(s);
        ASSERT_TRUE(plan);
        // The first attempt must succeed by itself; no improving work is allowed here.
        EXPECT_TRUE(PlanSearch(*plan, [] { return false; }).FindFirst());
        IQXEScheduler::destroy(s);
    }
}

// As paint that has to dry, but not for too long.
TEST(TightTimes, NothingWaitsTooLongForWhatComesNext) {
    constexpr int day = 8;
    for (unsigned seed = 0; seed < 8; ++seed) {
        SCOPED_TRACE(seed);
        TightTimes plan(seed, 150);
        // The longest waits are kept by job index. The entries of first jobs stay 0 and aren't
        // read.
        std::vector<int> promised, longest(plan.jobs.size());
        for (const auto& project : plan.projects) {
            promised.push_back(project.finish + plan.pick(0, 8 * day));
            plan.jobs[project.jobs.back()].job->SetFinishValue(0, promised.back());
            for (std::size_t i = 1; i < project.jobs.size(); ++i) {
                const auto &before = plan.jobs[project.jobs[i - 1]], &job = plan.jobs[project.jobs[i]];
                // The wait of the made schedule plus up to 3 hours: a job from 10 to 14 followed
                // by one at 16 waits 2, and with 1 drawn the limit is 3.
                longest[project.jobs[i]] = job.start - before.start - before.duration + plan.pick(0, 3);
                // The lag is added to the earlier job's finish, so this says that finish + longest
                // is not before the next start. With the fixture's own order the next start is
                // held between finish and finish + longest.
                IQXEConstraintJobOrder::create(before.job, job.job, jspFinishStart, rtGreaterEqual,
                                               longest[project.jobs[i]], &plan.s);
            }
        }
        ASSERT_TRUE(plan.find());
        plan.expectOrder();
        for (std::size_t p = 0; p < promised.size(); ++p) {
            const std::vector<int>& jobs = plan.projects[p].jobs;
            EXPECT_LE(plan.projects[p].finish, promised[p]);
            for (std::size_t i = 1; i < jobs.size(); ++i) {
                const auto &before = plan.jobs[jobs[i - 1]], &job = plan.jobs[jobs[i]];
                EXPECT_LE(job.start - before.start - before.duration, longest[jobs[i]]);
            }
        }
    }
}

// Glue is spread and pressed on one bench, without a break.
TEST(TightTimes, OnePersonGoesOnAtOnce) {
    TightTimes plan(1, 50);
    IQXEResource& bench = IQXEResource::create("Bench", &plan.s, nullptr);
    std::vector<std::pair<int, int>> glued;
    for (const auto& project : plan.projects) {
        // Every project has at least five jobs, so its second and third ones exist.
        glued.push_back({project.jobs[1], project.jobs[2]});
        for (const int job : {glued.back().first, glued.back().second})
            plan.jobs[job].job->QXIAttachResource(&bench, "", true, nullptr, nullptr);
        // The fixture already wants the later job not to begin before the first is done; equality
        // also forbids a gap.
        IQXEConstraintJobOrder::create(plan.jobs[glued.back().first].job, plan.jobs[glued.back().second].job,
                                       jspFinishStart, rtEqual, 0, &plan.s);
    }
    // The made schedule knows nothing of the bench and may break its rule. But no dates are set
    // here, so jobs can move to a later time.
    ASSERT_TRUE(plan.find());
    std::vector<std::pair<int, int>> taken;
    for (const auto& [spread, pressed] : glued) {
        EXPECT_EQ(plan.jobs[spread].start + plan.jobs[spread].duration, plan.jobs[pressed].start);
        // The pair counts as one stay at the bench, from the start of the spreading to the end of
        // the pressing.
        taken.push_back({plan.jobs[spread].start, plan.jobs[pressed].start + plan.jobs[pressed].duration});
    }
    std::sort(taken.begin(), taken.end());
    // Sorted by start, each stay must be over before the next begins. So no other pair can slip in
    // between the two jobs of one.
    for (std::size_t i = 1; i < taken.size(); ++i) EXPECT_LE(taken[i - 1].second, taken[i].first);
}

// Each project needs a hall from its first job to its last, and there are no more than just enough.
TEST(TightTimes, HallsAreSoonFreeAgain) {
    for (unsigned seed = 0; seed < 5; ++seed) {
        SCOPED_TRACE(seed);
        TightTimes plan(seed, 150);
        IQXEResourcePool& halls = IQXEResourcePool::create(&plan.s);
        std::vector<int> promised;
        for (const auto& project : plan.projects) {
            // The number of projects at work can rise only where one starts, so counting at each
            // start finds the peak. The project itself is counted, and one that ends at just this
            // moment is not.
            const auto needsHall = [&](const auto& other) {
                return other.start <= project.start && project.start < other.finish;
            };
            const auto taken = std::count_if(plan.projects.begin(), plan.projects.end(), needsHall);
            // The pool grows to the highest count met so far and doesn't shrink, so at the end it
            // has just as many halls as the made schedule needs.
            while (halls.Count() < unsigned(taken))
                halls.QXIAddResource(IQXEResource::create("Hall", &plan.s, nullptr));
            promised.push_back(project.finish + 16);
        }
        for (std::size_t i = 0; i < promised.size(); ++i) {
            IQXEJob& phase = IQXEJob::create("Phase", &plan.s, nullptr);
            // The jobs are bound loosely: the phase must contain them, but it may also last
            // longer.
            for (const int job : plan.projects[i].jobs) phase.QXIAddSubjob(plan.jobs[job].job, false);
            phase.QXIAttachPool(&halls, 1, true, true, nullptr, nullptr);
            phase.SetFinishValue(0, promised[i]);
        }
        ASSERT_TRUE(plan.find());
        plan.expectOrder();
        std::vector<std::pair<int, int>> changes; // of how many halls are taken
        for (std::size_t i = 0; i < promised.size(); ++i) {
            EXPECT_LE(plan.projects[i].finish, promised[i]);
            changes.push_back({plan.projects[i].start, 1});
            changes.push_back({plan.projects[i].finish, -1});
        }
        // At equal times the -1 sorts before the +1, so a hall given back at 20 can be taken at 20
        // without being counted twice.
        std::sort(changes.begin(), changes.end());
        int taken = 0;
        // The macro evaluates its arguments once, so the sum may be updated inside it.
        for (const auto& [time, change] : changes) EXPECT_LE(taken += change, int(halls.Count()));
    }
}

// Two need the same hall, one right after the other. Both fit in if what is done there comes close together.
TEST(TightTimes, ProjectsFollowEachOtherInTheSameHall) {
    for (unsigned seed = 0; seed < 5; ++seed) {
        SCOPED_TRACE(seed);
        TightTimes plan(seed, 150);
        const int count = int(plan.projects.size());
        // The -1 marks a project that nobody follows in its hall.
        std::vector<int> promised, next(count, -1);
        std::vector<char> hasHall(count);
        for (int i = 0; i < count; ++i) {
            promised.push_back(plan.projects[i].finish + plan.pick(0, 8));
            plan.jobs[plan.projects[i].jobs.back()].job->SetFinishValue(0, promised.back());
        }
        const auto use = [&](IQXEResource& hall, int project) {
            IQXEJob& phase = IQXEJob::create("Phase", &plan.s, nullptr);
            for (const int job : plan.projects[project].jobs) phase.QXIAddSubjob(plan.jobs[job].job, false);
            phase.QXIAttachResource(&hall, "", true, nullptr, nullptr);
            hasHall[project] = true;
        };
        // A project is paired with one that begins 0 to 2 hours after it ends. Each belongs to one
        // pair at most: the inner loop stops once i has a hall, and a j that has one is passed
        // over. A project can't be paired with itself, as it ends after it starts.
        for (int i = 0; i < count; ++i)
            for (int j = 0; j < count && !hasHall[i]; ++j) {
                const int between = plan.projects[j].start - plan.projects[i].finish;
                if (hasHall[j] || between < 0 || between > 2) continue;
                IQXEResource& hall = IQXEResource::create("Hall", &plan.s, nullptr);
                use(hall, i);
                use(hall, j);
                next[i] = j;
            }
        ASSERT_TRUE(plan.find());
        plan.expectOrder();
        for (int i = 0; i < count; ++i) {
            EXPECT_LE(plan.projects[i].finish, promised[i]);
            if (next[i] >= 0) {
                EXPECT_LE(plan.projects[i].finish, plan.projects[next[i]].start);
            }
        }
    }
}

// Whoever leads a project is there with all its jobs, also with those of several projects at the same time. But nobody
// works while their leader is away.
TEST(TightTimes, LeadersCanBeAway) {
    constexpr int leaders = 24, day = 8;
    for (unsigned seed = 0; seed < 5; ++seed) {
        SCOPED_TRACE(seed);
        TightTimes plan(seed, 150);
        // Kept by leader: the jobs of the projects that they lead. A leader may have none.
        std::vector<std::vector<int>> led(leaders);
        std::vector<int> promised, away;
        for (const auto& project : plan.projects) {
            std::vector<int>& jobs = led[plan.pick(0, leaders - 1)];
            jobs.insert(jobs.end(), project.jobs.begin(), project.jobs.end());
            // The date is the made finish itself, without any slack.
            promised.push_back(project.finish);
            plan.jobs[project.jobs.back()].job->SetFinishValue(0, promised.back());
        }
        const auto worksIn = [&](int job, int begin) {
            // True if the job shares some time with the day that begins at begin. A job that ends
            // exactly then, or starts just when the day is over, doesn't count.
            return plan.jobs[job].start < begin + day && begin < plan.jobs[job].start + plan.jobs[job].duration;
        };
        const auto isBusy = [&](const std::vector<int>& jobs, int begin) {
            return std::any_of(jobs.begin(), jobs.end(), [&](int job) { return worksIn(job, begin); });
        };
        for (const std::vector<int>& jobs : led) {
            IQXEResource& leader = IQXEResource::create("Leader", &plan.s, nullptr);
            // The leader is shared among the jobs, so they may overlap each other. The absence
            // takes the leader exclusively and so can't overlap any of them.
            for (const int job : jobs) plan.jobs[job].job->QXIAttachResource(&leader, "", false, nullptr, nullptr);
            // The absence is the first free stretch of 8 hours from hour 8 on. With jobs from 6 to
            // 10 and from 20 to 25, the hours 8 and 9 are passed over and it begins at 10. After
            // the leader's last job there is time in any case, so the search ends.
            away.push_back(day);
            while (isBusy(jobs, away.back())) ++away.back();
            IQXEJob& absence = IQXEJob::create("Away", &plan.s, nullptr);
            absence.SetDurationValue(day);
            // The absence is fixed, so the jobs have to make way for it.
            absence.SetStartValue(away.back());
            absence.QXIAttachResource(&leader, "", true, nullptr, nullptr);
        }
        ASSERT_TRUE(plan.find());
        for (std::size_t i = 0; i < promised.size(); ++i) EXPECT_LE(plan.projects[i].finish, promised[i]);
        // isBusy() reads the fixture's jobs, which by now hold the found times, so this tests the
        // new plan against the absence chosen from the old one.
        for (std::size_t i = 0; i < led.size(); ++i) EXPECT_FALSE(isBusy(led[i], away[i]));
    }
}

// Each week brings just as much as is used up in it, hour by hour.
TEST(TightTimes, MaterialIsUsedUpWhileItComes) {
    for (unsigned seed = 0; seed < 5; ++seed) {
        SCOPED_TRACE(seed);
        TightTimes plan(seed, 150);
        IQXEQuantityResource& stock = IQXEQuantityResource::create("Stock", &plan.s, nullptr);
        std::vector<int> using_;
        // About half of the jobs use the material.
        for (std::size_t i = 0; i < plan.jobs.size(); ++i)
            if (plan.pick(0, 1)) using_.push_back(int(i));
        // This reads the times of the jobs whenever it is called: before find() it tells the need
        // of the made schedule, afterwards that of the found one.
        const auto usedBefore = [&](int time) {
            int used = 0;
            // One unit goes for each hour worked. A job that starts at 38 and lasts 5 has used 2
            // before 40 and 5 from 43 on.
            for (const int i : using_) used += std::clamp(time - plan.jobs[i].start, 0, plan.jobs[i].duration);
            return used;
        };
        for (const int i : using_)
            plan.jobs[i].job->QXIAttachQuantityResource(
                &IQXEQuantityResourceUsage::create("", &stock, 1, 1, consumedPerTime, &plan.s));
        for (const auto& project : plan.projects) plan.jobs[project.jobs.back()].job->SetFinishValue(0, project.finish);
        // The supply has to be made before find(), while the need is still that of the made
        // schedule.
        const std::vector<int> given = supplyWeekly(stock, usedBefore, plan.s.GetIntBound());
        ASSERT_TRUE(plan.find());
        plan.expectOrder();
        // At the end of each week the new plan may not have used more than had come by then, which
        // is given[0] at 40, given[1] at 80 and so on.
        for (std::size_t i = 0; i < given.size(); ++i) EXPECT_LE(usedBefore(int(i + 1) * week), given[i]);
    }
}

// Some take more than others for what they do.
TEST(TightTimes, WhoeverWorksFindsTheirMaterial) {
    for (unsigned seed = 0; seed < 5; ++seed) {
        SCOPED_TRACE(seed);
        TightTimes plan(seed, 150);
        IQXEQuantityResource& stock = IQXEQuantityResource::create("Stock", &plan.s, nullptr);
        std::map<IQXEResource*, int> needs;
        // People need 0, 1 or 2 in the order in which they first appear. A person met again keeps
        // the first amount.
        for (const auto& job : plan.jobs) needs.try_emplace(job.person, int(needs.size() % 3));
        for (const auto& [person, amount] : needs)
            if (amount > 0)
                person->QXIAttachQuantityResource(
                    &IQXEQuantityResourceUsage::create("", &stock, amount, amount, consumedAtStart, &plan.s));
        const auto usedBefore = [&](int time) {
            int used = 0;
            // A job takes its whole amount when it starts, and how much that is depends on the
            // person. So after find() both new times and new persons change the sum. Somebody who
            // isn't in the map counts as 0.
            for (const auto& job : plan.jobs) used += job.start < time ? needs[job.person] : 0;
            return used;
        };
        for (const auto& project : plan.projects)
            plan.jobs[project.jobs.back()].job->SetFinishValue(0, project.finish + 8);
        const std::vector<int> given = supplyWeekly(stock, usedBefore, plan.s.GetIntBound());
        ASSERT_TRUE(plan.find());
        plan.expectOrder();
        for (std::size_t i = 0; i < given.size(); ++i) EXPECT_LE(usedBefore(int(i + 1) * week), given[i]);
    }
}

// A job needs two of three people, and beside them one of the last two.
TEST(TightTimes, SomebodyIsLeftForTheOtherWork) {
    constexpr int jobs = 20, people = 3, most = 20, few = 4;
    for (unsigned seed = 0; seed < 20; ++seed) {
        SCOPED_TRACE(seed);
        std::mt19937 random(seed);
        IQXEScheduler& s = IQXEScheduler::create("Project");
        IQXEQuantityResource& stock = IQXEQuantityResource::create("Stock", &s, nullptr);
        // Each job takes two people and then a third, so all three at once, and each takes one
        // unit. For 20 jobs that makes the 60 that are there.
        stock.SetInitialQuantityValue(people * jobs, people * jobs);
        IQXEResourcePool &all = IQXEResourcePool::create(&s), &last = IQXEResourcePool::create(&s);
        for (int i = 0; i < people; ++i) {
            IQXEResource& person = IQXEResource::create("Person", &s, nullptr);
            person.QXIAttachQuantityResource(&IQXEQuantityResourceUsage::create("", &stock, 1, 1, consumedAtStart, &s));
            all.QXIAddResource(person);
            // The first person isn't in the second pool. So if the first pool gave the job both of
            // the others, nobody would be left for the second: one of its two must be the first
            // person.
            if (i > 0) last.QXIAddResource(person);
        }
        // Everybody is needed for each job, so the jobs run one after the other, and time is the
        // start of job i in that row.
        for (int i = 0, time = 0; i < jobs; ++i) {
            IQXEJob& job = IQXEJob::create("Job", &s, nullptr);
            const int duration = 1 + int(random() % 8);
            job.SetDurationValue(duration);
            // The window reaches from up to 19 hours before that start to up to 3 hours after it,
            // and so it contains the start.
            job.SetStartValue(std::max(0, time - int(random() % most)), time + int(random() % few));
            job.QXIAttachPool(&all, 2, true, true, nullptr, nullptr);
            job.QXIAttachPool(&last, 1, true, true, nullptr, nullptr);
            time += duration;
        }
        const std::optional<ProjectPlan> plan = readPlan(s);
        ASSERT_TRUE(plan);
        PlanSearch search(*plan, [] { return false; });
        if (!search.FindFirst()) search.Improve(20'000'000, ProjectPlan::never);
        EXPECT_TRUE(search.HasSchedule());
        IQXEScheduler::destroy(s);
    }
}

// An operation takes a theatre from the preparation to the cleaning. The days are agreed, and nearly full.
void planOperations(bool areTight) {
    // Times are in minutes. Three theatres for 600 minutes give 1800, and operations are agreed
    // for at most 97 % of that, which is 1746.
    constexpr int theatres = 3, days = 60, day = 600, cleaning = 15, mostWork = day * theatres * 97 / 100;
    IQXEScheduler& s = IQXEScheduler::create("Project");
    const auto makePool = [&s](const char* name, int count) {
        IQXEResourcePool& pool = IQXEResourcePool::create(&s);
        for (int i = 0; i < count; ++i) pool.QXIAddResource(IQXEResource::create(name, &s, nullptr));
        return &pool;
    };
    // There are two nurses for each theatre, so operating in all three at once takes all six.
    IQXEResourcePool *rooms = makePool("Theatre", theatres), *nurses = makePool("Nurse", 2 * theatres);
    std::mt19937 random(1);
    struct Operation {
        IQXEJob* stay;
        int day, length;
    };
    std::vector<Operation> operations;
    // Each day begins with no work. Operations are added until the next one would go beyond the
    // limit; that one is dropped and the day is done.
    for (int d = 0, work = 0; d < days; ++d, work = 0)
        for (;;) {
            // Preparing takes 15 to 30 minutes in steps of 5, and operating 30 to 150 in steps of
            // 15.
            const int preparing = 15 + 5 * int(random() % 4), operating = 30 + 15 * int(random() % 9);
            const int length = preparing + operating + cleaning;
            if ((work += length) > mostWork) break;
            IQXEJob& stay = IQXEJob::create("Stay", &s, nullptr);
            stay.QXIAttachPool(rooms, 1, true, true, nullptr, nullptr);
            IQXEJob* before = nullptr;
            for (const int duration : {preparing, operating, cleaning}) {
                IQXEJob& job = IQXEJob::create("Job", &s, nullptr);
                job.SetDurationValue(duration);
                stay.QXIAddSubjob(&job, areTight);
                if (duration != cleaning)
                    job.QXIAttachPool(nurses, duration == operating ? 2 : 1, true, true, nullptr, nullptr);
                // The later jobs follow without a gap, so a window for the first one is enough to
                // place all three. With a length of 105, an operation of day 0 has to start by 495
                // to be done at 600.
                if (before)
                    IQXEConstraintJobOrder::create(before, &job, jspFinishStart, rtEqual, 0, &s);
                else
                    job.SetStartValue(d * day, (d + 1) * day - length);
                before = &job;
            }
            operations.push_back({&stay, d, length});
        }
    const std::optional<ProjectPlan> plan = readPlan(s);
    ASSERT_TRUE(plan);
    PlanSearch search(*plan, [] { return false; });
    // An improving search follows if the first attempt fails, with much less work than the
    // fixture's find() allows by default.
    EXPECT_TRUE(search.FindFirst() || search.Improve(1'000'000, ProjectPlan::never));
    ASSERT_EQ(s.SkipToNextSolution(), ssFound);
    s.GetCurrentSolution();
    std::vector<std::pair<int, int>> changes; // of how many theatres are taken
    for (const Operation& operation : operations) {
        int start, high;
        operation.stay->GetStartValue(start, high);
        // The stay must begin and, counted from its start with the length of its three jobs, end
        // on the agreed day.
        EXPECT_GE(start, operation.day * day);
        EXPECT_LE(start + operation.length, (operation.day + 1) * day);
        changes.push_back({start, 1});
        changes.push_back({start + operation.length, -1});
    }
    // Here too a theatre that is given back sorts before one that is taken at the same minute.
    std::sort(changes.begin(), changes.end());
    int taken = 0;
    for (const auto& [time, change] : changes) EXPECT_LE(taken += change, theatres);
    IQXEScheduler::destroy(s);
}

TEST(TightTimes, OperationsFindATheatreOnTheirDay) {
    planOperations(true);
    planOperations(false);
}

// All jobs of a machine wait for each other: their times are found in one go along its line.
TEST(TightTimes, ABusyMachinesTimesAreFoundInOneGo) {
    // The limit is 300000 steps of work for 3000 jobs. Looking at every pair of them would take
    // millions, so the test fails if the effort grows with the square of the jobs.
    constexpr int jobs = 3000, mostForEach = 100; // work
    IQXEScheduler& s = IQXEScheduler::create("Project");
    IQXEResource& machine = IQXEResource::create("Machine", &s, nullptr);
    for (int i = 0; i < jobs; ++i) {
        IQXEJob& job = IQXEJob::create("Job", &s, nullptr);
        job.SetDurationValue(1 + i % 7);
        job.QXIAttachResource(&machine, "", true, nullptr, nullptr);
    }
    const std::optional<ProjectPlan> plan = readPlan(s);
    ASSERT_TRUE(plan);
    const auto neverStops = [] { return false; };
    PlanSearch search(*plan, neverStops);
    ASSERT_TRUE(search.FindFirst());
    PlanRepair repair(*plan, neverStops);
    // The repair gets a schedule that is already complete, with its own length as the limit, so
    // the work counted is that of finding the times and not of a search.
    ASSERT_TRUE(repair.Take(search.Best(), search.Best().length));
    EXPECT_LT(repair.Work(), long(mostForEach) * jobs);
    IQXEScheduler::destroy(s);
}

// Whoever should begin earlier asks for room; jobs that need nobody pass that on to all that come before them.
TEST(TightTimes, PhasesOfManyJobsThatNeedNobodyAreSoonPlanned) {
    constexpr int phases = 6, alone = 30, busy = 20, people = 3;
    IQXEScheduler& s = IQXEScheduler::create("Project");
    IQXEResourcePool& pool = IQXEResourcePool::create(&s);
    for (int i = 0; i < people; ++i) pool.QXIAddResource(IQXEResource::create("Person", &s, nullptr));
    std::mt19937 random(1);
    std::vector<IQXEJob*> phase;
    int work = 0;
    for (int i = 0; i < phases; ++i) {
        // A job without duration stands between two phases: 50 orders lead to it and 50 away from
        // it, where linking each job to each would take 2500.
        IQXEJob& begin = IQXEJob::create("Begin", &s, nullptr);
        begin.SetDurationValue(0);
        for (IQXEJob* job : phase) IQXEConstraintJobOrder::create(job, &begin, jspFinishStart, rtLessEqual, 0, &s);
        phase.clear();
        // The first 30 jobs of a phase need nobody, and the last 20 share the three people.
        for (int j = 0; j < alone + busy; ++j) {
            IQXEJob& job = IQXEJob::create("Job", &s, nullptr);
            const int duration = 1 + int(random() % 8);
            job.SetDurationValue(duration);
            IQXEConstraintJobOrder::create(&begin, &job, jspFinishStart, rtLessEqual, 0, &s);
            phase.push_back(&job);
            if (j < alone) continue;
            job.QXIAttachPool(&pool, 1, true, true, nullptr, nullptr);
            // Just the jobs that need somebody are added up, as they determine how long three
            // people are busy.
            work += duration;
        }
    }
    const std::optional<ProjectPlan> plan = readPlan(s);
    ASSERT_TRUE(plan);
    PlanSearch search(*plan, [] { return false; });
    ASSERT_TRUE(search.FindFirst());
    search.Improve(10'000'000, 0);
    // The people's hours shared out evenly, plus one hour for each phase, as a phase seldom
    // divides by three without a rest.
    EXPECT_LE(search.Best().length, work / people + phases);
    IQXEScheduler::destroy(s);
}

// A deadline may leave enough hours, and still nobody can share them out: then the search ends, and soon.
TEST(TightTimes, HoursThatNobodyCanShareOutAreTold) {
    constexpr int patience = 1000; // questions
    // The deadline leaves room for 62 / 4 = 15 jobs for each person, so 300 jobs fit and 301
    // don't. Yet the 301 take 1204 hours of the 1240 there are: adding up the hours doesn't show
    // it.
    constexpr int people = 20, duration = 4, deadline = 62, rounds = deadline / duration, inRow = 5;
    for (const int jobs : {people * rounds, people * rounds + 1}) {
        SCOPED_TRACE(jobs);
        IQXEScheduler& s = IQXEScheduler::create("Project");
        // It must live as long as the scheduler that asks it; each round destroys the scheduler
        // before this goes out of scope. A new one for each round starts counting again.
        StopAfter stop(patience);
        s.SetAbortProc(&stop);
        IQXEResourcePool& pool = IQXEResourcePool::create(&s);
        for (int i = 0; i < people; ++i) pool.QXIAddResource(IQXEResource::create("Person", &s, nullptr));
        IQXEJob* before = nullptr;
        for (int i = 0; i < jobs; ++i) {
            IQXEJob& job = IQXEJob::create("Job", &s, nullptr);
            job.SetDurationValue(duration);
            job.SetFinishValue(0, deadline);
            job.QXIAttachPool(&pool, 1, true, true, nullptr, nullptr);
            // Every five jobs form a chain of 20 hours, well within the deadline. The first job of
            // a chain has i % 5 == 0, so the null pointer of the first round isn't used.
            if (i % inRow) IQXEConstraintJobOrder::create(before, &job, jspFinishStart, rtLessEqual, 0, &s);
            before = &job;
        }
        ASSERT_FALSE(s.PreGenerate() || s.Generate() || s.PostGenerate() || s.Calculate());
        // The smaller number must give a schedule, the larger one a definite no. The questions are
        // limited, so the answer has to come before patience ends.
        EXPECT_EQ(jobs == people * rounds ? ssFound : ssNone, s.SkipToNextSolution());
        IQXEScheduler::destroy(s);
    }
}

// There is less than an hour missing for all that has to be done, but everything takes whole hours.
TEST(TightTimes, AProjectThatNeedsAnotherHourIsTold) {
    constexpr int patience = 1000; // questions
    constexpr int people = 20, jobs = 200, hour = 60, mostHours = 8;
    std::mt19937 random(1);
    IQXEScheduler& s = IQXEScheduler::create("Project");
    StopAfter stop(patience);
    s.SetAbortProc(&stop);
    IQXEResourcePool& pool = IQXEResourcePool::create(&s);
    for (int i = 0; i < people; ++i) pool.QXIAddResource(IQXEResource::create("Person", &s, nullptr));
    int work = 0; // in hours
    for (int i = 0; i < jobs; ++i) {
        IQXEJob& job = IQXEJob::create("Job", &s, nullptr);
        const int hours = 1 + int(random() % mostHours);
        job.SetDurationValue(hours * hour);
        job.QXIAttachPool(&pool, 1, true, true, nullptr, nullptr);
        work += hours;
    }
    // The need is rounded up to whole hours, and one minute is taken off. For 905 hours and 20
    // people that is 46 * 60 - 1 = 2759 minutes: enough for the sum of the work, but each person
    // can do just 45 whole hours, 900 together.
    s.QXIGetMainJob()->SetFinishValue(0, (work + people - 1) / people * hour - 1);
    ASSERT_FALSE(s.PreGenerate() || s.Generate() || s.PostGenerate() || s.Calculate());
    // Running out of patience is not what is asked for here: the search must find out that there
    // is no schedule.
    EXPECT_EQ(ssNone, s.SkipToNextSolution());
    IQXEScheduler::destroy(s);
}

// Each job begins before any other ends, and nobody has said how long they take: the shortest durations can't do that.
TEST(TightTimes, JobsOfOpenDurationsMeet) {
    // There are as many people as jobs, so everybody can work at the same time and the pool
    // doesn't stand in the way.
    constexpr int count = 45, deadline = 60;
    IQXEScheduler& s = IQXEScheduler::create("Project");
    s.QXIGetMainJob()->SetFinishValue(0, deadline);
    IQXEResourcePool& pool = IQXEResourcePool::create(&s);
    std::vector<IQXEJob*> jobs;
    for (int i = 0; i < count; ++i) {
        pool.QXIAddResource(IQXEResource::create("Person", &s, nullptr));
        jobs.push_back(&IQXEJob::create("Job", &s, nullptr));
        // Zero is allowed as a duration, but a job of no length that starts and ends at t can't
        // begin strictly before another such job ends at t.
        jobs.back()->SetDurationValue(0, deadline);
        jobs.back()->QXIAttachPool(&pool, 1, true, true, nullptr, nullptr);
    }
    // Both directions are needed for each pair: 45 * 44 = 1980 orders.
    for (IQXEJob* first : jobs)
        for (IQXEJob* second : jobs)
            if (first != second) IQXEConstraintJobOrder::create(first, second, jspStartFinish, rtLess, 0, &s);
    ASSERT_FALSE(s.PreGenerate() || s.Generate() || s.PostGenerate() || s.Calculate());
    ASSERT_EQ(ssFound, s.SkipToNextSolution());
    s.GetCurrentSolution();
    // If the latest start is before the earliest finish, every pair meets, so one comparison is
    // enough. The values begin at the outer ends, 0 and the deadline, and move inwards.
    int lastStart = 0, firstFinish = deadline;
    for (IQXEJob* job : jobs) {
        int start, finish, high;
        job->GetStartValue(start, high);
        job->GetFinishValue(finish, high);
        lastStart = std::max(lastStart, start);
        firstFinish = std::min(firstFinish, finish);
    }
    EXPECT_LT(lastStart, firstFinish);
    IQXEScheduler::destroy(s);
}

// What texts want of some jobs leaves all others where they are.
TEST(TightTimes, TextsAboutSomeJobsAreSoonKept) {
    constexpr int patience = 5000; // questions
    constexpr int people = 20, jobs = 3000, duration = 4, near = 300;
    IQXEScheduler& s = IQXEScheduler::create("Project");
    StopAfter stop(patience);
    s.SetAbortProc(&stop);
    IQXEResourcePool& pool = IQXEResourcePool::create(&s);
    for (int i = 0; i < people; ++i) pool.QXIAddResource(IQXEResource::create("Person", &s, nullptr));
    ObjectNames names;
    std::vector<IQXEJob*> all;
    for (int i = 0; i < jobs; ++i) {
        all.push_back(&IQXEJob::create("Job", &s, nullptr));
        all.back()->SetDurationValue(duration);
        all.back()->QXIAttachPool(&pool, 1, true, true, nullptr, nullptr);
        // The names in this map are what the text below uses; for the scheduler all these jobs are
        // called the same.
        names.names["J" + std::to_string(i)] = all.back();
    }
    std::string text;
    // The first 300 jobs are paired with the last 300 from the outside in: J0 with J2999, then J1
    // with J2998, up to J299 with J2700. The 2400 between them appear in no text.
    for (int i = 0; i < near; ++i)
        text += "abs(J" + std::to_string(i) + ".Start - J" + std::to_string(jobs - 1 - i) + ".Start) <= 1; ";
    // The text is read after PreGenerate() and before Generate(), so that its constraints are
    // there when the project is generated.
    ASSERT_FALSE(s.PreGenerate());
    ASSERT_TRUE(PDParse(text.c_str(), names, &s, nullptr));
    ASSERT_FALSE(s.Generate() || s.PostGenerate() || s.Calculate());
    ASSERT_EQ(ssFound, s.SkipToNextSolution());
    s.GetCurrentSolution();
    for (int i = 0; i < near; ++i) {
        int first, last, high;
        all[i]->GetStartValue(first, high);
        all[jobs - 1 - i]->GetStartValue(last, high);
        // The order of the two doesn't matter, just that at most one hour lies between their
        // starts.
        EXPECT_LE(std::abs(first - last), 1);
    }
    IQXEScheduler::destroy(s);
}

// The first job has to last until the other one has begun, but both need all of a crew: so it can't be the first.
TEST(TightTimes, WhoeverWaitsForTheNextOneComesBehindIt) {
    IQXEScheduler& s = IQXEScheduler::create("Project");
    IQXEDiscreteResource& crew = IQXEDiscreteResource::create("Crew", &s, nullptr);
    crew.SetCapacityValue(1, 1);
    const auto add = [&](int duration) {
        IQXEJob& job = IQXEJob::create("Job", &s, nullptr);
        job.SetDurationValue(duration);
        job.QXIAttachDiscreteResource(&IQXEDiscreteResourceUsage::create("", &crew, 1, 1, &s));
        return &job;
    };
    IQXEJob *first = add(70), *other = add(50);
    // The other job has to start before the first one finishes. If the first ran from 0 to 70, the
    // crew would be free again at 70, which is too late. So the other one runs from 0 to 50 and
    // the first from 50 to 120.
    IQXEConstraintJobOrder::create(other, first, jspStartFinish, rtLess, 0, &s);
    const std::optional<ProjectPlan> plan = readPlan(s);
    ASSERT_TRUE(plan);
    PlanSearch search(*plan, [] { return false; });
    ASSERT_TRUE(search.FindFirst());
    EXPECT_EQ(120, search.Best().length);
    IQXEScheduler::destroy(s);
}

// A phase ends with one of its two jobs. If that were the first one, others would have to come later, and so the end.
TEST(TightTimes, PhasesEndWithTheJobThatLetsThem) {
    IQXEScheduler& s = IQXEScheduler::create("Project");
    const auto add = [&](int duration) {
        IQXEJob& job = IQXEJob::create("Job", &s, nullptr);
        job.SetDurationValue(duration);
        return &job;
    };
    IQXEJob &phase = IQXEJob::create("Phase", &s, nullptr), *first = add(1), *next = add(2), *other = add(7);
    for (IQXEJob* job : {first, add(1)}) phase.QXIAddSubjob(job, true);
    IQXEConstraintJobOrder::create(first, next, jspStartStart, rtLessEqual, 0, &s);
    // If the first job ended the phase at F, it would start at F - 1, the next one not before
    // that, and the job of 7 hours at F - 4 or later. That one would finish at F + 3 at the
    // earliest, after the phase. So the other subjob has to come last.
    IQXEConstraintJobOrder::create(next, other, jspStartStart, rtLessEqual, -3, &s);
    // The lag of -3 above lets this long job start up to 3 hours before the next one, and it must
    // be done when the phase is.
    IQXEConstraintJobOrder::create(other, &phase, jspFinishFinish, rtLessEqual, 0, &s);
    const std::optional<ProjectPlan> plan = readPlan(s);
    ASSERT_TRUE(plan);
    PlanSearch search(*plan, [] { return false; });
    EXPECT_TRUE(search.FindFirst());
    IQXEScheduler::destroy(s);
}

// A phase lasts until something else is done. Its longer job would have to end with it next, but would come too late
// then, as the same person has more to do.
TEST(TightTimes, PhasesDontEndWithAJobThatIsTooLateThen) {
    constexpr int due = 12;
    IQXEScheduler& s = IQXEScheduler::create("Project");
    IQXEResource& person = IQXEResource::create("Person", &s, nullptr);
    const auto add = [&](int duration, bool needsPerson) {
        IQXEJob& job = IQXEJob::create("Job", &s, nullptr);
        job.SetDurationValue(duration);
        if (needsPerson) job.QXIAttachResource(&person, "", true, nullptr, nullptr);
        return &job;
    };
    // If this job came first, the same person could finish the dated one at 22 at the earliest,
    // but it is due at 12. So the dated job has to go before it.
    add(20, true);
    IQXEJob &phase = IQXEJob::create("Phase", &s, nullptr), *dated = add(2, true);
    dated->SetFinishValue(0, due);
    for (IQXEJob* job : {dated, add(1, false)}) phase.QXIAddSubjob(job, true);
    // This job takes 10 hours, so the phase can't end before 10. The dated job may still run from
    // 0 to 2 if the short one, which needs nobody, ends the phase.
    IQXEConstraintJobOrder::create(add(due - 2, false), &phase, jspFinishFinish, rtLessEqual, 0, &s);
    const std::optional<ProjectPlan> plan = readPlan(s);
    ASSERT_TRUE(plan);
    PlanSearch search(*plan, [] { return false; });
    EXPECT_TRUE(search.FindFirst());
    IQXEScheduler::destroy(s);
}

// The next job begins at least ten hours later, and at most five after the first one is over: so that can't be as short
// as it might be.
TEST(TightTimes, JobsOfOpenDurationsLastUntilTheNextOneCanBegin) {
    IQXEScheduler& s = IQXEScheduler::create("Project");
    IQXEJob &first = IQXEJob::create("Job", &s, nullptr), &next = IQXEJob::create("Job", &s, nullptr);
    first.SetDurationValue(1, 8);
    next.SetDurationValue(2);
    IQXEConstraintJobOrder::create(&first, &next, jspStartStart, rtLessEqual, 10, &s);
    // Together with the order above, start + duration + 5 must reach start + 10, so the first job
    // lasts at least 5 hours and not just 1. The next one then runs from 10 to 12, which is the
    // length expected below.
    IQXEConstraintJobOrder::create(&first, &next, jspFinishStart, rtGreaterEqual, 5, &s);
    const std::optional<ProjectPlan> plan = readPlan(s);
    ASSERT_TRUE(plan);
    PlanSearch search(*plan, [] { return false; });
    ASSERT_TRUE(search.FindFirst());
    EXPECT_EQ(12, search.Best().length);
    IQXEScheduler::destroy(s);
}

// Two jobs at a fixed distance need as much of a crew and of a stock as both: there is so much from the tenth hour on.
TEST(TightTimes, WhatBelongsTogetherFindsEnoughForAll) {
    constexpr int duration = 3, busy = 10, crewSize = 4, half = crewSize / 2;
    for (const bool takesFromStock : {false, true}) {
        SCOPED_TRACE(takesFromStock);
        IQXEScheduler& s = IQXEScheduler::create("Project");
        IQXEDiscreteResource& crew = IQXEDiscreteResource::create("Crew", &s, nullptr);
        crew.SetCapacityValue(crewSize, crewSize);
        IQXEQuantityResource& stock = IQXEQuantityResource::create("Stock", &s, nullptr);
        stock.SetInitialQuantityValue(half, half);
        // The second half of the stock comes at 10. What is taken at a finish at 10 can use it, so
        // the two jobs may run from 6 to 9 and from 7 to 10.
        stock.AddBreak(busy, busy, half, half);
        const auto add = [&](int length, int members) {
            IQXEJob& job = IQXEJob::create("Job", &s, nullptr);
            job.SetDurationValue(length);
            if (takesFromStock)
                job.QXIAttachQuantityResource(
                    &IQXEQuantityResourceUsage::create("", &stock, members, members, consumedAtFinish, &s));
            else
                job.QXIAttachDiscreteResource(&IQXEDiscreteResourceUsage::create("", &crew, members, members, &s));
            return &job;
        };
        // One of the four is busy until 10, and the two jobs need all four while they overlap. The
        // first may start at 9, when three are enough, and the second runs from 10 to 13.
        if (!takesFromStock) add(busy, 1)->SetStartValue(0);
        IQXEJob *first = add(duration, half), *second = add(duration, half);
        // Equality ties the starts: neither job can move without the other, so room has to be
        // found for both together.
        IQXEConstraintJobOrder::create(first, second, jspStartStart, rtEqual, 1, &s);
        const std::optional<ProjectPlan> plan = readPlan(s);
        ASSERT_TRUE(plan);
        PlanSearch search(*plan, [] { return false; });
        ASSERT_TRUE(search.FindFirst());
        EXPECT_EQ(takesFromStock ? busy : busy + duration, search.Best().length);
        IQXEScheduler::destroy(s);
    }
}

// Somebody watches a test from its start to its end, however short watching could be, and has something else to do,
// too.
TEST(TightTimes, WhoeverWatchesStaysToTheEnd) {
    constexpr int test = 30, other = 20;
    IQXEScheduler& s = IQXEScheduler::create("Project");
    IQXEResource& person = IQXEResource::create("Person", &s, nullptr);
    const auto add = [&](int shortest, int longest, bool needsPerson) {
        IQXEJob& job = IQXEJob::create("Job", &s, nullptr);
        job.SetDurationValue(shortest, longest);
        if (needsPerson) job.QXIAttachResource(&person, "", true, nullptr, nullptr);
        return &job;
    };
    // By its own range the watching could be done in 10 hours, and 10 + 20 would fit beside the
    // test in 30. The two orders below make it last as long as the test.
    IQXEJob *tested = add(test, test, false), *watched = add(10, 100, true);
    add(other, other, true);
    IQXEConstraintJobOrder::create(tested, watched, jspStartStart, rtEqual, 0, &s);
    IQXEConstraintJobOrder::create(tested, watched, jspFinishFinish, rtLessEqual, 0, &s);
    const std::optional<ProjectPlan> plan = readPlan(s);
    ASSERT_TRUE(plan);
    PlanSearch search(*plan, [] { return false; });
    ASSERT_TRUE(search.FindFirst());
    // The person watches for 30 hours and does the other job before or after, so 50 is the least.
    // A plan that reckoned with the shortest watching would answer less.
    EXPECT_EQ(test + other, search.Best().length);
    IQXEScheduler::destroy(s);
}
