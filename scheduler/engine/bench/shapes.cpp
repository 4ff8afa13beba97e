#include "scheduler/engine/bench/TimedPlan.h"

#include <memory>
#include <numeric>
#include <set>

// Plans of a shape of their own: where nearly everything hangs on one person, one machine or one date, or short jobs
// lie beside long ones. When the first schedule is there, and how far the best is above a lower bound after some time.
//
//     bench_scheduler_engine_shapes [shape...] [jobs=N] [limit=SECONDS] [plans=N] [seed=FIRST] [each]
namespace {

// A plan that is being made, with what bounds its length: chains, and the work of people and machines.
class Plan : public TimedPlan {
public:
    using TimedPlan::TimedPlan;

    // A person, or a machine.
    int addPerson() {
        people_.push_back(&IQXEResource::create("Person", &s, nullptr));
        return int(people_.size()) - 1;
    }
    int addPool(int first, int count) {
        pools_.push_back({&IQXEResourcePool::create(&s), {first, first + count}});
        for (int i = first; i < first + count; ++i) pools_.back().pool->QXIAddResource(*people_[i]);
        return int(pools_.size()) - 1;
    }
    int addJob(int duration) {
        jobs_.push_back({&IQXEJob::create("Job", &s, nullptr), duration, {}});
        jobs_.back().job->SetDurationValue(duration);
        return int(jobs_.size()) - 1;
    }
    void order(int before, int after) {
        IQXEConstraintJobOrder::create(jobs_[before].job, jobs_[after].job, jspFinishStart, rtLessEqual, 0, &s);
        jobs_[after].before.push_back(before);
    }
    void bind(int job, int person) {
        jobs_[job].job->QXIAttachResource(people_[person], "", true, nullptr, nullptr);
        uses_.push_back({job, {person, person + 1}});
    }
    void usePool(int job, int pool) {
        jobs_[job].job->QXIAttachPool(pools_[pool].pool, 1, true, true, nullptr, nullptr);
        uses_.push_back({job, pools_[pool].people});
    }
    void finishBy(int job, int time) { jobs_[job].job->SetFinishValue(0, time); }
    // All from the first to the last of these jobs is done within this time.
    void limit(int first, int last, int time) {
        IQXEJob& phase = IQXEJob::create("Phase", &s, nullptr);
        for (int i = first; i <= last; ++i) phase.QXIAddSubjob(jobs_[i].job, true);
        phase.SetDurationValue(0, time);
    }
    // All from the first to the last of these jobs follow each other at once, and take one of the pool together.
    void takeTogether(int first, int last, int pool) {
        IQXEJob& stay = IQXEJob::create("Stay", &s, nullptr);
        for (int i = first; i <= last; ++i) {
            stay.QXIAddSubjob(jobs_[i].job, true);
            uses_.push_back({i, pools_[pool].people});
            if (i == first) continue;
            IQXEConstraintJobOrder::create(jobs_[i - 1].job, jobs_[i].job, jspFinishStart, rtEqual, 0, &s);
            jobs_[i].before.push_back(i - 1);
        }
        stay.QXIAttachPool(pools_[pool].pool, 1, true, true, nullptr, nullptr);
    }
    int duration(int job) const { return jobs_[job].duration; }

    // People have all tasks to do between them that nobody else can do: those that can't begin before some time, and
    // the shortest rest behind them.
    int bound() {
        std::vector<long> heads, tails(jobs_.size());
        for (const Job& job : jobs_) {
            long head = 0;
            for (const int before : job.before) head = std::max(head, heads[before] + jobs_[before].duration);
            heads.push_back(head);
        }
        long least = 0;
        for (std::size_t i = jobs_.size(); i-- > 0;) {
            for (const int before : jobs_[i].before)
                tails[before] = std::max(tails[before], tails[i] + jobs_[i].duration);
            least = std::max(least, heads[i] + jobs_[i].duration + tails[i]);
        }
        std::set<int> begins, ends; // of people in a row who have work of their own
        for (const Use& use : uses_) {
            begins.insert(use.people.begin);
            ends.insert(use.people.end);
        }
        std::sort(uses_.begin(), uses_.end(), [&](const Use& a, const Use& b) { return heads[a.job] > heads[b.job]; });
        for (const int begin : begins)
            for (const int end : ends) {
                long sum = 0, tail = 1L << 40;
                for (const Use& use : uses_) {
                    if (use.people.begin < begin || use.people.end > end) continue;
                    sum += jobs_[use.job].duration;
                    tail = std::min(tail, tails[use.job]);
                    least = std::max(least, heads[use.job] + (sum + end - begin - 1) / (end - begin) + tail);
                }
            }
        int unit = 0; // nothing ends in between
        for (const Job& job : jobs_) unit = std::gcd(unit, job.duration);
        return int((least + unit - 1) / unit * unit);
    }

private:
    struct Job {
        IQXEJob* job;
        int duration;
        std::vector<int> before;
    };
    struct Row { // of people
        int begin, end;
    };
    struct Pool {
        IQXEResourcePool* pool;
        Row people;
    };
    struct Use { // by one of them
        int job;
        Row people;
    };

    std::vector<Job> jobs_;
    std::vector<IQXEResource*> people_;
    std::vector<Pool> pools_;
    std::vector<Use> uses_;
};

int peopleFor(int jobs) { return std::clamp(jobs / 15, 3, 40); }

constexpr int hour = 3600;

// Nine of ten jobs have their person; orders lead from one to another.
void boundToPersons(Plan& plan, int jobs) {
    const int people = peopleFor(jobs);
    for (int i = 0; i < people; ++i) plan.addPerson();
    const int pool = plan.addPool(0, people);
    for (int i = 0; i < jobs; ++i) {
        const int job = plan.addJob(plan.pick(1, 8) * hour);
        if (plan.pick(0, 9))
            plan.bind(job, plan.pick(0, people - 1));
        else
            plan.usePool(job, pool);
        if (i > 0 && plan.pick(0, 1)) plan.order(plan.pick(std::max(0, i - 20), i - 1), job);
    }
}

// Everything is prepared by somebody, passes one machine and is finished by somebody; there are more people than
// needed.
void busyMachine(Plan& plan, int jobs) {
    const int people = std::max(3, jobs / 8);
    for (int i = 0; i < people; ++i) plan.addPerson();
    const int machine = plan.addPerson(), pool = plan.addPool(0, people);
    for (int i = 0; i < jobs / 3; ++i) {
        const int before = plan.addJob(plan.pick(1, 16) * hour), on = plan.addJob(plan.pick(1, 4) * hour),
                  after = plan.addJob(plan.pick(1, 16) * hour);
        plan.usePool(before, pool);
        plan.bind(on, machine);
        if (plan.pick(0, 1)) plan.usePool(on, pool);
        plan.usePool(after, pool);
        plan.order(before, on);
        plan.order(on, after);
    }
}

// Small projects of five to ten jobs, each with a due date that one plain schedule keeps, some just so.
void dueDates(Plan& plan, int jobs) {
    const int people = peopleFor(jobs);
    for (int i = 0; i < people; ++i) plan.addPerson();
    const int pool = plan.addPool(0, people);
    std::vector<int> free(people);
    for (int made = 0; made < jobs;) {
        int before = -1, end = 0;
        for (int left = plan.pick(5, 10); left > 0 && made < jobs; --left, ++made) {
            const int job = plan.addJob(plan.pick(1, 8) * hour);
            int person = plan.pick(0, people - 1);
            if (plan.pick(0, 2)) {
                person = int(std::min_element(free.begin(), free.end()) - free.begin());
                plan.usePool(job, pool);
            } else {
                plan.bind(job, person);
            }
            if (before >= 0) plan.order(before, job);
            before = job;
            end = free[person] = std::max(end, free[person]) + plan.duration(job);
        }
        plan.finishBy(before, end + plan.pick(0, 2) * 8 * hour);
    }
}

// Small projects whose jobs need certain skills. `add(first, last, begin, end)` hears of each, with the times of a
// plain schedule.
template <class Add>
void skilledProjects(Plan& plan, int jobs, const Add& add) {
    constexpr int skills = 6;
    const int people = std::max(6, peopleFor(jobs)), skilled = people / 3 + 1;
    for (int i = 0; i < people; ++i) plan.addPerson();
    std::vector<int> firsts, free(people);
    for (int i = 0; i < skills; ++i) {
        firsts.push_back(plan.pick(0, people - skilled));
        plan.addPool(firsts.back(), skilled);
    }
    for (int made = 0; made < jobs;) {
        const int first = made;
        int begin = 0, end = 0;
        for (int left = plan.pick(5, 10); left > 0 && made < jobs; --left, ++made) {
            const int job = plan.addJob(plan.pick(1, 8) * hour), skill = plan.pick(0, skills - 1);
            plan.usePool(job, skill);
            if (made > first) plan.order(job - 1, job);
            int& person = *std::min_element(free.begin() + firsts[skill], free.begin() + firsts[skill] + skilled);
            const int start = std::max(end, person);
            if (made == first) begin = start;
            end = person = start + plan.duration(job);
        }
        add(first, made - 1, begin, end);
    }
}

void skillsAndDates(Plan& plan, int jobs) {
    skilledProjects(plan, jobs, [&](int, int last, int, int end) { plan.finishBy(last, end); });
}

// What has begun must be done soon.
void freshFood(Plan& plan, int jobs) {
    skilledProjects(plan, jobs, [&](int first, int last, int begin, int end) { plan.limit(first, last, end - begin); });
}

// Chains of 50 jobs, each by somebody of two pools.
void longChains(Plan& plan, int jobs) {
    constexpr int length = 50;
    const int people = std::max(2, jobs / length * 2 / 3);
    for (int i = 0; i < people; ++i) plan.addPerson();
    const int one = plan.addPool(0, (people + 1) / 2), other = plan.addPool((people + 1) / 2, people / 2);
    for (int i = 0; i < jobs; ++i) {
        const int job = plan.addJob(plan.pick(1, 8) * hour);
        plan.usePool(job, plan.pick(0, 1) ? one : other);
        if (i % length) plan.order(job - 1, job);
    }
}

// Houses in phases: each trade begins when the ones before are done, and goes from house to house.
void houses(Plan& plan, int jobs) {
    constexpr int phases = 5, inPhase = 8;
    const int count = std::max(2, jobs / phases / inPhase), teams = count / 3 + 1;
    std::vector<int> trades;
    for (int i = 0; i <= phases; ++i) {
        const int first = plan.addPerson();
        for (int team = 1; team < teams; ++team) plan.addPerson();
        trades.push_back(plan.addPool(first, teams));
    }
    for (int house = 0; house < count; ++house)
        for (int phase = 0, before = -1; phase < phases; ++phase) {
            const int first = plan.addJob(0);
            if (before >= 0)
                for (int job = before + 1; job < first; ++job) plan.order(job, first);
            for (int i = 0; i < inPhase; ++i) {
                const int job = plan.addJob(plan.pick(1, 5) * 4 * hour);
                plan.usePool(job, trades[phase + plan.pick(0, 1)]);
                plan.order(i > 0 && plan.pick(0, 2) ? job - 1 : first, job);
            }
            before = first;
        }
}

// An operation takes a theatre from the preparation to the cleaning, and has to be done within some days.
void operations(Plan& plan, int jobs) {
    constexpr int quarter = hour / 4, day = 10 * hour;
    const int patients = jobs / 3, theatres = std::clamp(patients / 40, 2, 12);
    for (int i = 0; i < 5 * theatres; ++i) plan.addPerson();
    const int rooms = plan.addPool(0, theatres), surgeons = plan.addPool(theatres, theatres),
              nurses = plan.addPool(2 * theatres, 3 * theatres);
    for (int i = 0, work = 0; i < patients; ++i) {
        const int prepare = plan.addJob(plan.pick(1, 2) * quarter), operate = plan.addJob(plan.pick(2, 10) * quarter);
        const int clean = plan.addJob(quarter);
        plan.usePool(prepare, nurses);
        plan.usePool(operate, surgeons);
        plan.usePool(operate, nurses);
        plan.takeTogether(prepare, clean, rooms);
        for (const int job : {prepare, operate, clean}) work += plan.duration(job);
        plan.finishBy(clean, (work * 10 / 9 / theatres / day + plan.pick(1, 3)) * day);
    }
}

// Jobs of minutes beside jobs of weeks.
void minutesAndWeeks(Plan& plan, int jobs) {
    constexpr int minute = 60, week = 40 * hour;
    const int people = peopleFor(jobs);
    for (int i = 0; i < people; ++i) plan.addPerson();
    const int pool = plan.addPool(0, people);
    for (int i = 0; i < jobs; ++i) {
        const int kind = plan.pick(0, 9);
        const int job = plan.addJob(kind < 5   ? plan.pick(1, 12) * 5 * minute
                                    : kind < 9 ? plan.pick(1, 16) * hour
                                               : plan.pick(1, 3) * week);
        if (plan.pick(0, 3))
            plan.usePool(job, pool);
        else
            plan.bind(job, plan.pick(0, people - 1));
        if (i > 0 && plan.pick(0, 1)) plan.order(plan.pick(std::max(0, i - 20), i - 1), job);
    }
}

} // namespace

int main(int count, char** arguments) {
    const std::pair<const char*, void (*)(Plan&, int)> shapes[] = {
        {"bound", boundToPersons},
        {"busy-machine", busyMachine},
        {"due-dates", dueDates},
        {"long-chains", longChains},
        {"minutes-weeks", minutesAndWeeks},
        {"skills-dates", skillsAndDates},
        {"fresh-food", freshFood},
        {"houses", houses},
        {"operations", operations},
    };
    TimedOptions options{.plans = 10};
    options.read(count, arguments);
    if (options.jobs.empty()) options.jobs = {30, 100, 300, 1000, 3000};
    for (const auto& [name, make] : shapes)
        if (options.wants(name))
            for (const int jobs : options.jobs)
                timePlans(std::string(name) + ", " + std::to_string(jobs) + " jobs", options.plans, options,
                          [&](unsigned seed) {
                              auto plan = std::make_unique<Plan>(seed);
                              make(*plan, jobs);
                              return plan;
                          });
}
