#include "scheduler/base/TQXAbortProc.h"
#include "scheduler/engine/engine.h"

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <functional>
#include <map>
#include <random>
#include <string>

// Plans of a shape of their own: where nearly everything hangs on one person, one machine or one date, or short jobs
// lie beside long ones. When the first schedule is there, and how far the best is above a lower bound after some time.
//
//     bench_scheduler_engine_shapes [shape...] [jobs=N] [limit=SECONDS] [plans=N] [seed=FIRST] [each]
namespace {

// Of the processor, so that other programs don't count.
double seconds() { return double(std::clock()) / CLOCKS_PER_SEC; }

struct Timer : TQXAbortProc {
    double start = seconds(), limit = 1;
    bool isAbortRequested() override { return seconds() > start + limit; }
};

// A plan that is being made, with what bounds its length: chains, and the work of people and machines.
class Plan {
public:
    explicit Plan(unsigned seed) : random_(seed) { s.SetAbortProc(&timer); }
    ~Plan() { IQXEScheduler::destroy(s); }

    int pick(int low, int high) { return low + int(random_() % unsigned(high - low + 1)); }

    // A person, or a machine.
    int addPerson() {
        people_.push_back(&IQXEResource::create("Person", &s, nullptr));
        work_.push_back({1, {}});
        return int(people_.size()) - 1;
    }
    int addPool(int first, int count) {
        pools_.push_back(&IQXEResourcePool::create(&s));
        for (int i = first; i < first + count; ++i) pools_.back()->QXIAddResource(*people_[i]);
        work_.push_back({count, {}});
        poolWork_.push_back(int(work_.size()) - 1);
        members_.push_back({first, count});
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
        work_[personWork(person)].tasks.push_back(job);
        for (std::size_t i = 0; i < pools_.size(); ++i)
            if (person >= members_[i].first && person < members_[i].first + members_[i].second)
                work_[poolWork_[i]].tasks.push_back(job);
    }
    void usePool(int job, int pool) {
        jobs_[job].job->QXIAttachPool(pools_[pool], 1, true, true, nullptr, nullptr);
        work_[poolWork_[pool]].tasks.push_back(job);
    }
    void finishBy(int job, int time) { jobs_[job].job->SetFinishValue(0, time); }
    int duration(int job) const { return jobs_[job].duration; }

    // Seconds to the first schedule without a goal; -1: none.
    double first() {
        timer.start = seconds();
        const bool found = prepare() && s.SkipToNextSolution() == ssFound;
        return found ? seconds() - timer.start : -1;
    }
    // The length that was found in the time; -1: none.
    int shortest(bool& proven) {
        IQXEMinimizeJobDuration::create(s.QXIGetMainJob(), &s);
        timer.start = seconds();
        if (!prepare()) return -1;
        proven = s.SkipToNextSolution() == ssFound;
        if (proven)
            s.GetCurrentSolution();
        else if (!s.GetBestSoFarSolution())
            return -1;
        int length, high;
        s.QXIGetMainJob()->GetFinishValue(length, high);
        return length;
    }

    // Each person or pool has all tasks to do that can't begin before some time, and the shortest rest behind them.
    int bound() const {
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
        for (const Work& work : work_) {
            std::vector<int> tasks = work.tasks;
            std::sort(tasks.begin(), tasks.end(), [&](int a, int b) { return heads[a] > heads[b]; });
            long sum = 0, tail = 1L << 40;
            for (const int task : tasks) {
                sum += jobs_[task].duration;
                tail = std::min(tail, tails[task]);
                least = std::max(least, heads[task] + (sum + work.people - 1) / work.people + tail);
            }
        }
        return int(least);
    }

    Timer timer;

private:
    struct Job {
        IQXEJob* job;
        int duration;
        std::vector<int> before;
    };
    struct Work {
        int people;
        std::vector<int> tasks;
    };

    IQXEScheduler& s = IQXEScheduler::create("Project");
    std::mt19937 random_;
    std::vector<Job> jobs_;
    std::vector<IQXEResource*> people_;
    std::vector<IQXEResourcePool*> pools_;
    std::vector<std::pair<int, int>> members_; // of the pools: first, count
    std::vector<Work> work_;
    std::vector<int> poolWork_;

    bool prepare() { return !(s.PreGenerate() || s.Generate() || s.PostGenerate() || s.Calculate()); }
    int personWork(int person) const {
        int skipped = 0;
        for (std::size_t i = 0; i < poolWork_.size(); ++i) skipped += poolWork_[i] <= person + skipped;
        return person + skipped;
    }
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

struct Options {
    double limit = 1;
    int plans = 10;
    unsigned seed = 0;
    std::vector<int> jobs;
    bool each = false;
};

void run(const char* name, void (*make)(Plan&, int), int jobs, const Options& options) {
    double slowest = 0, sum = 0, worst = 0;
    int withoutFirst = 0, without = 0, proven = 0;
    for (int i = 0; i < options.plans; ++i) {
        const unsigned seed = options.seed + unsigned(i);
        Plan alone(seed), plan(seed);
        make(alone, jobs);
        alone.timer.limit = 10;
        const double first = alone.first();
        withoutFirst += first < 0;
        slowest = std::max(slowest, first);

        make(plan, jobs);
        plan.timer.limit = options.limit;
        bool isProven = false;
        const int length = plan.shortest(isProven);
        without += length < 0;
        proven += isProven;
        const double above = isProven || length < 0 ? 0 : 100. * (length - plan.bound()) / plan.bound();
        sum += above;
        worst = std::max(worst, above);
        if (options.each)
            std::printf("  seed %6u: first schedule after %.3f s, length %.2f h, bound %.2f h, %s after %.3f s\n", seed,
                        first, length / 3600., plan.bound() / 3600., isProven ? "proven" : "open",
                        seconds() - plan.timer.start);
        std::fflush(stdout);
    }
    std::printf(
        "%-16s %5d jobs, %2d plans: first within %.3f s%s, proven %d, above the bound %.2f %%, at most %.2f %%%s\n",
        name, jobs, options.plans, slowest, withoutFirst ? " (NOT ALL)" : "", proven,
        sum / std::max(1, options.plans - without), worst, without ? " (NOT ALL)" : "");
    std::fflush(stdout);
}

} // namespace

int main(int count, char** arguments) {
    const std::pair<const char*, void (*)(Plan&, int)> shapes[] = {
        {"bound", boundToPersons},   {"busy-machine", busyMachine},      {"due-dates", dueDates},
        {"long-chains", longChains}, {"minutes-weeks", minutesAndWeeks},
    };
    Options options;
    std::vector<std::string> chosen;
    for (const std::string& argument : std::vector<std::string>(arguments + 1, arguments + count)) {
        const std::string value = argument.substr(argument.find('=') + 1);
        if (argument.starts_with("jobs="))
            options.jobs.push_back(std::stoi(value));
        else if (argument.starts_with("limit="))
            options.limit = std::stod(value);
        else if (argument.starts_with("plans="))
            options.plans = std::stoi(value);
        else if (argument.starts_with("seed="))
            options.seed = unsigned(std::stoul(value));
        else if (argument == "each")
            options.each = true;
        else
            chosen.push_back(argument);
    }
    if (options.jobs.empty()) options.jobs = {30, 100, 300, 1000, 3000};
    for (const auto& [name, make] : shapes)
        if (chosen.empty() || std::find(chosen.begin(), chosen.end(), name) != chosen.end())
            for (const int jobs : options.jobs) run(name, make, jobs, options);
}
