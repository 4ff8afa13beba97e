/*
 * Makes a schedule by simple rules, gives the solver the jobs without it, and times how long the
 * solver needs to find one. addJob() continues the project that is free first with whoever is free
 * first, and notes start and duration. Constraints are derived from these notes, with some hours
 * of slack, so that the noted schedule keeps each of them. free_, jobs_ and projects_ carry that
 * schedule through the constructor, and limits on projects, halls and deliveries can follow only
 * when all jobs are placed.
 */
#include "scheduler/engine/bench/TimedPlan.h"

// Plans with little time to lose. Each is made around a schedule that is then forgotten: so there is one, though people
// are busy nearly all the time, and whoever plans may expect it at once. How long the first schedule takes, from the
// beginning of the generation on, and how many plans have none by then.
//
//     bench_scheduler_engine_tight [kind...] [jobs=N] [limit=SECONDS] [plans=N] [seed=FIRST] [each]
namespace {

// Times are in minutes, and a day has 480. `never` is negative because 0 has a meaning of its own:
// a limit without any slack.
constexpr int never = -1, hour = 60, day = 8 * hour;

// What the jobs of a kind of plan need: so many of ten. And what their times are limited by: so many hours at most are
// left beside what the forgotten schedule takes.
struct Kind {
    const char* name;
    int bound = 0; // to one certain person
    int pairs = 0, machines = 0, crews = 0, supplied = 0;
    int glued = 0;  // to the job before, if it can follow at once: then it has to
    int linked = 0; // to a job of another project, too
    bool away = false, halls = false;
    int promised = never; // when a project ends
    int ordered = never;  // when it can begin
    int agreed = never;   // when each job begins
    int phase = never;    // how long a project takes
    int waiting = never;  // from one job to the next
};

// Designated initializers have to follow the order of the fields in Kind; what is not named keeps
// its default.
constexpr Kind kinds[] = {
    {.name = "promised", .promised = 8},
    {.name = "promised-just-so", .promised = 0},
    {.name = "ordered", .promised = 8, .ordered = 8},
    {.name = "agreed", .agreed = 2},
    {.name = "agreed-just-so", .agreed = 0},
    {.name = "fresh", .phase = 0},
    {.name = "fresh-promised", .promised = 24, .phase = 8},
    {.name = "waiting", .promised = 24, .waiting = 2},
    {.name = "halls", .halls = true, .promised = 16},
    {.name = "bound", .bound = 8, .promised = 40},
    {.name = "bound-fresh", .bound = 5, .phase = 4},
    {.name = "away", .away = true, .promised = 8},
    {.name = "pairs", .pairs = 3, .promised = 8},
    {.name = "machines", .machines = 3, .promised = 16},
    {.name = "crews", .crews = 5, .promised = 8},
    {.name = "supplied", .supplied = 5, .promised = 8},
    {.name = "glued", .glued = 6, .promised = 8},
    {.name = "linked", .linked = 3, .promised = 8},
    {.name = "mixed",
     .bound = 2,
     .pairs = 1,
     .machines = 2,
     .crews = 2,
     .supplied = 2,
     .glued = 2,
     .linked = 1,
     .away = true,
     .promised = 40,
     .phase = 40},
};

// Keeps a reference to the kind, which therefore has to outlive the plan.
class TightPlan : public TimedPlan {
public:
    TightPlan(unsigned seed, const Kind& kind, int count) : TimedPlan(seed), kind_(kind) {
        makeResources(count);
        // As many projects run side by side as there are people.
        const int atOnce = people_;
        for (int i = 0; i < atOnce; ++i) projects_.push_back({pick(5, 10), {}, 0});
        while (int(jobs_.size()) < count) {
            // Projects before done_ are complete, the others are open. The open one that finishes
            // first goes on.
            const auto next = std::min_element(projects_.begin() + done_, projects_.end(), goesOnFirst);
            addJob(*next);
            if (next->left > 0) continue;
            // The complete project changes places with the first open one and done_ moves past it.
            // The new project may begin when that one ends, so the number of open ones stays the
            // same. `next` must not be used after push_back(), which can move the elements.
            std::swap(*next, projects_[done_++]);
            projects_.push_back({pick(5, 10), {}, projects_[done_ - 1].finish});
        }
        limitTimes();
        if (kind.halls) addHalls();
        if (kind.supplied) addDeliveries();
    }

private:
    struct Job {
        IQXEJob* job;
        int start, duration;
        int supplies;
    };
    struct Project { // its jobs come one after the other
        // Jobs still to be added. When the plan has enough jobs, open projects stop with some
        // left, or without a single job.
        int left;
        std::vector<int> jobs;
        // End of its last job so far; before the first one, the earliest time it may begin.
        int finish;
    };
    struct Skill {
        IQXEResourcePool* pool;
        std::vector<int> people;
    };

    const Kind& kind_;
    int people_ = 0, machines_ = 0, crew_ = 0;
    std::vector<IQXEResource*> resources_; // people, then machines
    // With 10 people, 3 machines and a crew of 6, people have indices 0 to 9, machines 10 to 12
    // and members of the crew 13 to 18.
    std::vector<int> free_;                // from when on: they, then the members of the crew
    std::vector<int> leaves_;              // when people are away next
    std::vector<Skill> skills_;
    IQXEDiscreteResource* crewOf_ = nullptr;
    std::vector<Job> jobs_;
    std::vector<Project> projects_;
    int done_ = 0; // of the projects: they come first

    static bool goesOnFirst(const Project& a, const Project& b) { return a.finish < b.finish; }
    // With 3, the draws 0, 1 and 2 of ten count; 0 is never true and 10 would always be.
    bool isOneOf(int ofTen) { return pick(0, 9) < ofTen; }
    // Whole hours, in minutes: slack(8) lies between 0 and 480, slack(0) is 0.
    int slack(int hours) { return hour * pick(0, hours); }

    void makeResources(int count) {
        constexpr int skills = 6;
        // One person for 40 jobs, within limits: 30 jobs get 6 people, 1000 get 25 and 10000 get
        // 100.
        people_ = std::clamp(count / 40, 6, 100);
        machines_ = kind_.machines ? std::max(1, people_ / 3) : 0;
        // At least 4, as a job can take 3 members.
        crew_ = kind_.crews ? std::max(4, people_ * 2 / 3) : 0;
        for (int i = 0; i < people_ + machines_; ++i)
            resources_.push_back(&IQXEResource::create("Resource", &s, nullptr));
        free_.resize(people_ + machines_ + crew_);
        for (int i = 0; i < people_; ++i) leaves_.push_back(pick(1, 20) * day);
        // Person 8 has skill 8 % 6 = 2 for certain and each other one with a chance of one in
        // five. As there are 6 people or more, no skill is without somebody.
        for (int i = 0; i < skills; ++i) {
            skills_.push_back({&IQXEResourcePool::create(&s), {}});
            for (int person = 0; person < people_; ++person)
                if (person % skills == i || pick(0, 4) == 0) {
                    skills_.back().people.push_back(person);
                    skills_.back().pool->QXIAddResource(*resources_[person]);
                }
        }
        // Made even for kinds without crews; its capacity is 0 then, and no job uses it.
        crewOf_ = &IQXEDiscreteResource::create("Crew", &s, nullptr);
        crewOf_->SetCapacityValue(crew_, crew_);
    }

    // Whoever is free first.
    std::vector<int> firstFree(std::vector<int> units, int count) {
        // Equal times are decided by index, so the choice does not depend on the sort. `count`
        // must not exceed the number of units: pairs are drawn only for skills with two people or
        // more.
        std::partial_sort(units.begin(), units.begin() + count, units.end(),
                          [this](int a, int b) { return std::pair(free_[a], a) < std::pair(free_[b], b); });
        units.resize(count);
        return units;
    }
    std::vector<int> firstFree(int first, int end, int count) {
        std::vector<int> units;
        for (int i = first; i < end; ++i) units.push_back(i);
        return firstFree(units, count);
    }

    void addJob(Project& project) {
        const int duration = hour * pick(1, 8);
        IQXEJob& job = IQXEJob::create("Job", &s, nullptr);
        job.SetDurationValue(duration);
        // Comes before the start is found, since people who go away first are free later.
        std::vector<int> units = addPeople(job);
        if (isOneOf(kind_.machines)) {
            units.push_back(firstFree(people_, people_ + machines_, 1)[0]);
            job.QXIAttachResource(resources_[units.back()], "", true, nullptr, nullptr);
        }
        if (isOneOf(kind_.crews)) {
            const int amount = pick(1, 3);
            // Single members are tracked here only; the solver gets their number. As no member
            // does two jobs at once, the noted schedule never needs more than the capacity.
            for (const int member : firstFree(people_ + machines_, int(free_.size()), amount)) units.push_back(member);
            job.QXIAttachDiscreteResource(&IQXEDiscreteResourceUsage::create("", crewOf_, amount, amount, &s));
        }
        // The latest of all decides: if the project is free at 300, the person at 420 and the
        // machine at 360, the job starts at 420.
        int start = project.finish;
        for (const int unit : units) start = std::max(start, free_[unit]);
        for (const int unit : units) free_[unit] = start + duration;
        // Has to come before the job is entered below, because link() takes the last entry of the
        // project for the job before.
        link(project, job, start);
        project.jobs.push_back(int(jobs_.size()));
        project.finish = start + duration;
        --project.left;
        jobs_.push_back({&job, start, duration, isOneOf(kind_.supplied) ? pick(1, 5) : 0});
    }

    std::vector<int> addPeople(IQXEJob& job) {
        const Skill& skill = skills_[pick(0, int(skills_.size()) - 1)];
        const int count = skill.people.size() > 1 && isOneOf(kind_.pairs) ? 2 : 1;
        // Everybody with the skill whose absence is due goes now, so that the choice below sees
        // when they are back.
        if (kind_.away)
            for (const int person : skill.people)
                if (free_[person] >= leaves_[person]) leave(person);
        const std::vector<int> people = firstFree(skill.people, count);
        // Bound jobs name the people of the noted schedule; the others leave the solver to choose
        // from the whole skill.
        if (isOneOf(kind_.bound))
            for (const int person : people) job.QXIAttachResource(resources_[person], "", true, nullptr, nullptr);
        else
            job.QXIAttachPool(skill.pool, count, true, true, nullptr, nullptr);
        return people;
    }

    void leave(int person) {
        IQXEJob& absence = IQXEJob::create("Away", &s, nullptr);
        absence.SetDurationValue(day);
        // Begins when the person's last job ends and has a fixed start, so it fits the noted
        // schedule. Free at 960, they are away until 1440 and leave again after 5 to 20 more days.
        absence.SetStartValue(free_[person], free_[person]);
        absence.QXIAttachResource(resources_[person], "", true, nullptr, nullptr);
        free_[person] += day;
        leaves_[person] = free_[person] + pick(5, 20) * day;
    }

    // To what has to come first.
    void link(const Project& project, IQXEJob& job, int start) {
        const auto follow = [&](const Job& before, RelationType relation, int lag) {
            IQXEConstraintJobOrder::create(before.job, &job, jspFinishStart, relation, lag, &s);
        };
        if (!project.jobs.empty()) {
            const Job& before = jobs_[project.jobs.back()];
            const int waited = start - before.start - before.duration;
            // Only jobs that follow without a gap are glued; equality would rule out the noted
            // schedule otherwise.
            if (waited == 0 && isOneOf(kind_.glued))
                follow(before, rtEqual, 0);
            else
                follow(before, rtLessEqual, 0);
            // Limits the wait from above: 120 minutes in the noted schedule, with up to 2 hours of
            // slack, allow between 120 and 240.
            if (kind_.waiting != never) follow(before, rtGreaterEqual, waited + slack(kind_.waiting));
        }
        if (jobs_.empty() || !isOneOf(kind_.linked)) return;
        // Drawn from the latest jobs, two for each person, so that it lies near in time. It may
        // belong to the same project.
        const Job& other = jobs_[pick(std::max(0, int(jobs_.size()) - 2 * people_), int(jobs_.size()) - 1)];
        // A job that ends after this start cannot be a predecessor in the noted schedule, so no
        // link is made then.
        if (other.start + other.duration <= start) follow(other, rtLessEqual, 0);
    }

    void limitTimes() {
        std::vector<int> promises;
        for (const Project& project : projects_) {
            // Projects opened last may have got no job, and front() and back() need one.
            if (project.jobs.empty()) continue;
            const Job &first = jobs_[project.jobs.front()], &last = jobs_[project.jobs.back()];
            if (kind_.promised != never) last.job->SetFinishValue(0, project.finish + slack(kind_.promised));
            // Slack may reach back beyond the beginning, so the start is kept from going below 0.
            if (kind_.ordered != never)
                first.job->SetStartValue(std::max(0, first.start - slack(kind_.ordered)), s.GetIntBound());
            // From the start of the first job to the end of the last: 60 to 1500 allows 1440
            // minutes and the slack.
            if (kind_.phase != never) {
                IQXEJob& phase = IQXEJob::create("Phase", &s, nullptr);
                for (const int job : project.jobs) phase.QXIAddSubjob(jobs_[job].job, true);
                phase.SetDurationValue(0, project.finish - first.start + slack(kind_.phase));
            }
        }
        // Applies to jobs rather than projects. Each side of the start has its own slack; with 0
        // hours the start is fixed.
        if (kind_.agreed == never) return;
        for (const Job& job : jobs_)
            job.job->SetStartValue(std::max(0, job.start - slack(kind_.agreed)), job.start + slack(kind_.agreed));
    }

    // Each project needs one from its first job to its last, and there are just enough.
    void addHalls() {
        IQXEResourcePool& halls = IQXEResourcePool::create(&s);
        std::vector<std::pair<int, int>> changes; // of how many are taken
        for (const Project& project : projects_) {
            if (project.jobs.empty()) continue;
            IQXEJob& phase = IQXEJob::create("Phase", &s, nullptr);
            for (const int job : project.jobs) phase.QXIAddSubjob(jobs_[job].job, false);
            changes.push_back({jobs_[project.jobs.front()].start, 1});
            changes.push_back({project.finish, -1});
            phase.QXIAttachPool(&halls, 1, true, true, nullptr, nullptr);
        }
        // Pairs sort by time, then by change, so -1 comes before 1: a hall given back at 300 can
        // be taken again at 300.
        std::sort(changes.begin(), changes.end());
        int taken = 0;
        // Adds a hall whenever more are taken than there are, which ends at the peak. Projects
        // from 0 to 300, 100 to 400 and 300 to 500 need two.
        for (const auto& [time, change] : changes)
            if ((taken += change) > int(halls.Count())) halls.QXIAddResource(IQXEResource::create("Hall", &s, nullptr));
    }

    // Each week brings what is needed in it.
    void addDeliveries() {
        constexpr int week = 5 * day;
        IQXEQuantityResource& stock = IQXEQuantityResource::create("Stock", &s, nullptr);
        // One entry from the beginning, so needed[0] exists even if no job takes anything.
        std::vector<int> needed(1);
        for (const Job& job : jobs_) {
            if (job.supplies == 0) continue;
            // A week has 2400 minutes, so a start at 5040 belongs to week 2, and the vector grows
            // to three entries. Weeks between stay at 0.
            needed.resize(std::max<std::size_t>(needed.size(), job.start / week + 1));
            needed[job.start / week] += job.supplies;
            job.job->QXIAttachQuantityResource(
                &IQXEQuantityResourceUsage::create("", &stock, job.supplies, job.supplies, consumedAtStart, &s));
        }
        stock.SetInitialQuantityValue(needed[0], needed[0]);
        // Each amount comes when its week begins, before any job of that week starts in the noted
        // schedule, and is used up by its end.
        for (int i = 1; i < int(needed.size()); ++i) stock.AddBreak(i * week, i * week, needed[i], needed[i]);
    }
};

void timeKind(const Kind& kind, int jobs, const TimedOptions& options) {
    double slowest = 0, sum = 0;
    int found = 0;
    for (int i = 0; i < options.plans; ++i) {
        TightPlan plan(options.seed + unsigned(i), kind, jobs);
        plan.timer.limit = options.limit;
        // Negative if no schedule was found; such plans count neither in the average nor in the
        // maximum.
        const double first = plan.first();
        if (options.each) std::printf("  seed %u: %.3f s\n", options.seed + unsigned(i), first);
        if (first < 0) continue;
        ++found;
        sum += first;
        slowest = std::max(slowest, first);
    }
    // With none found, the divisor is 1 and the average 0.
    std::printf("%-16s %6d jobs: %2d of %2d plans have a schedule, after %.3f s, at most %.3f s\n", kind.name, jobs,
                found, options.plans, sum / std::max(1, found), slowest);
    std::fflush(stdout);
}

} // namespace

int main(int count, char** arguments) {
    TimedOptions options{.plans = 4};
    options.read(count, arguments);
    // Default sizes apply only if the command line names none; each chosen kind then runs with
    // every size.
    if (options.jobs.empty()) options.jobs = {30, 100, 300, 1000, 3000, 10'000};
    for (const Kind& kind : kinds)
        if (options.wants(kind.name))
            for (const int jobs : options.jobs) timeKind(kind, jobs, options);
}
