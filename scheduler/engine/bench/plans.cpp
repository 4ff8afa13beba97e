/*
 * Translates plans that are read from files or drawn at random into the engine's jobs, orders and
 * resources, and measures how long the engine takes. The same shop can be stated in several ways,
 * which shows what each kind of constraint costs. The known plans are solved for the shortest
 * length and compared with a table of optima; the large ones only go through the first
 * calculation, without a search. Each plan has a scheduler of its own, destroyed before the next
 * is created.
 */
#include "interval/bench/Plan.h"
#include "scheduler/engine/engine.h"

#include <chrono>
#include <cstdio>
#include <map>

// Known shops and projects through the engine's interfaces, from the scheduler's creation to the proven optimum, and
// large plans up to the first calculation:
//
//     bench_scheduler_engine_plans [row...]      rows: unsimult exclusive discrete pairs guided goals large
namespace {

using Clock = std::chrono::steady_clock;
double since(Clock::time_point start) { return std::chrono::duration<double>(Clock::now() - start).count(); }

// How a plan's resources are stated. The last value and twoGoals use exclusive machines too, and
// differ in what solveAll adds afterwards.
enum class As { unsimultaneousJobs, exclusiveResources, discreteResources, pairs, twoGoals, guided };

// Jobs are created in the order of the tasks, so the indexes in links and amounts apply to both.
void build(IQXEScheduler& s, const Plan& plan, As as) {
    std::vector<IQXEJob*> jobs;
    for (const Plan::Task& task : plan.tasks) {
        jobs.push_back(&IQXEJob::create("Job", &s, s.QXIGetStandardJobClass()));
        jobs.back()->SetDurationValue(task.duration);
    }
    for (auto [a, b] : plan.links) IQXEConstraintJobOrder::create(jobs[a], jobs[b], jspFinishStart, rtLessEqual, 0, &s);
    for (std::size_t r = 0; r < plan.capacities.size(); ++r) {
        // Only what the chosen way needs is created for each resource; the other pointers stay
        // null, and the loop over the jobs goes by that.
        IQXEJobPool* pool = as == As::unsimultaneousJobs ? &IQXEJobPool::create(&s) : nullptr;
        const bool machines = as == As::exclusiveResources || as == As::twoGoals || as == As::guided;
        IQXEResource* machine = machines ? &IQXEResource::create("Machine", &s, nullptr) : nullptr;
        IQXEResourcePool* pair = nullptr; // two machines in place of one
        if (as == As::pairs) {
            pair = &IQXEResourcePool::create(&s);
            for (int i = 0; i < 2; ++i) pair->QXIAddResource(IQXEResource::create("Machine", &s, nullptr));
        }
        IQXEDiscreteResource* crew = nullptr;
        if (as == As::discreteResources) {
            crew = &IQXEDiscreteResource::create("Crew", &s, nullptr);
            crew->SetCapacityValue(plan.capacities[r], plan.capacities[r]);
        }
        for (std::size_t i = 0; i < jobs.size(); ++i) {
            // An amount of 0 means that the job doesn't need this resource. Apart from that the
            // size matters only to crews; a machine or pool is taken once, whatever the amount.
            const int amount = plan.tasks[i].amounts[r];
            if (amount == 0) continue;
            if (pool) pool->QXIAddJob(*jobs[i]);
            if (machine) jobs[i]->QXIAttachResource(machine, "", true, nullptr, nullptr);
            if (pair) jobs[i]->QXIAttachPool(pair, 1, true, true, nullptr, nullptr);
            if (crew)
                jobs[i]->QXIAttachDiscreteResource(&IQXEDiscreteResourceUsage::create("", crew, amount, amount, &s));
        }
        if (pool) IQXEConstraintUnsimultJobs::create(pool, &s);
    }
}

// Each call overwrites the pointer, so the sub-job visited last remains. There must be at least
// one.
IQXEJob& lastJob(IQXEScheduler& s) {
    IQXEJob* last = nullptr;
    s.QXIGetMainJob()->ForEachSubjob([](IQXEJob& job, void* found) { *static_cast<IQXEJob**>(found) = &job; }, &last);
    return *last;
}

// The steps build on each other: the first that answers other than 0 ends the row, and the result
// is then 1, else 0.
int calculate(IQXEScheduler& s) { return s.PreGenerate() || s.Generate() || s.PostGenerate() || s.Calculate(); }

std::vector<Plan> readAll(const char* folder, const char* ending, Plan (*read)(const std::filesystem::path&),
                          std::map<std::string, int>& optima) {
    const auto place = std::filesystem::path(BENCH_DATA) / folder;
    // The name is what stands before the first comma, the optimum what follows the last. From
    // "a,10,55" comes 55 for a. Lines without a digit after the last comma, such as a heading, are
    // passed over.
    std::ifstream in(place / "optimum.csv");
    for (std::string line; std::getline(in, line);)
        if (const auto last = line.rfind(','); last != std::string::npos && std::isdigit(line[last + 1]))
            optima[line.substr(0, line.find(','))] = std::stoi(line.substr(last + 1));
    std::vector<std::filesystem::path> files;
    for (const auto& entry : std::filesystem::directory_iterator(place))
        if (entry.path().extension() == ending) files.push_back(entry.path());
    // A directory is listed in no particular order; sorting keeps the rows of two runs comparable.
    std::sort(files.begin(), files.end());
    std::vector<Plan> plans;
    for (const auto& file : files) plans.push_back(read(file));
    return plans;
}

void solveAll(const char* folder, const char* ending, Plan (*read)(const std::filesystem::path&), As as, int unit) {
    std::map<std::string, int> optima;
    for (const Plan& plan : readAll(folder, ending, read, optima)) {
        // The time includes creating the scheduler and building the plan, but not destroying it.
        const auto start = Clock::now();
        IQXEScheduler& s = IQXEScheduler::create("Project");
        build(s, plan.inUnits(unit, false), as);
        IQXEMinimizeJobDuration::create(s.QXIGetMainJob(), &s);
        // Added after the length, as the second goal.
        if (as == As::twoGoals) IQXEMinimize::create(lastJob(s).QXIGetStart(), &s);
        if (as == As::guided) s.HeuristicsOn(hJobShop);
        // Stays -1 if the calculation fails or no schedule is found. That equals no optimum, so
        // the row is marked.
        int length = -1, high = -1;
        if (calculate(s) == 0 && s.SkipToNextSolution() == ssFound) {
            s.GetCurrentSolution();
            s.QXIGetMainJob()->GetDurationValue(length, high);
        }
        const double seconds = since(start);
        // The length is compared in the units of the plan but printed in those of the table. A
        // name missing from the table counts as 0 and is marked as well. Pairs are exempt, since
        // the optima are for one machine each, not two.
        std::printf("%-10s %6d  %7.3f s%s\n", plan.name.c_str(), length / unit, seconds,
                    length == optima[plan.name] * unit || as == As::pairs ? "" : "  WRONG");
        std::fflush(stdout);
        IQXEScheduler::destroy(s);
    }
}

// No goal is set and no solution searched for; each of the three times is measured from the end of
// the step before.
void large(const char* title, const Plan& plan, As as) {
    const auto start = Clock::now();
    IQXEScheduler& s = IQXEScheduler::create("Project");
    build(s, plan, as);
    const double built = since(start);
    const int answer = calculate(s);
    s.GetCurrentSolution();
    const double calculated = since(start);
    IQXEScheduler::destroy(s);
    std::printf("%-34s built %.3f s, calculated %.3f s%s, destroyed %.3f s\n", title, built, calculated - built,
                answer ? " CONTRADICTION" : "", since(start) - calculated);
}

} // namespace

int main(int count, char** arguments) {
    const std::vector<std::string> rows(arguments + 1, arguments + count);
    // Without arguments every row is asked for.
    const auto asked = [&rows](const char* row) {
        return rows.empty() || std::find(rows.begin(), rows.end(), row) != rows.end();
    };
    constexpr int days = 86'400;
    // The second round has the same plans with durations 86,400 times as long, which shows whether
    // the engine's speed depends on the size of the numbers.
    for (const int unit : {1, days}) {
        const char* suffix = unit == 1 ? "" : ", in seconds";
        if (asked("unsimult")) {
            std::printf("-- unsimultaneous jobs%s\n", suffix);
            solveAll("jobshop", ".txt", readShop, As::unsimultaneousJobs, unit);
        }
        if (asked("exclusive")) {
            std::printf("-- exclusive resources%s\n", suffix);
            solveAll("jobshop", ".txt", readShop, As::exclusiveResources, unit);
        }
        if (asked("discrete")) {
            std::printf("-- discrete resources%s\n", suffix);
            solveAll("rcpsp", ".sm", readProject, As::discreteResources, unit);
        }
    }
    if (asked("pairs")) {
        std::printf("-- each machine twice, as a pool\n");
        solveAll("jobshop", ".txt", readShop, As::pairs, 1);
    }
    if (asked("guided")) {
        std::printf("-- exclusive resources with the job-shop heuristic\n");
        solveAll("jobshop", ".txt", readShop, As::guided, 1);
    }
    if (asked("goals")) {
        std::printf("-- the shortest schedule, and in it the last job as early as possible\n");
        solveAll("jobshop", ".txt", readShop, As::twoGoals, 1);
    }
    if (!asked("large")) return 0;
    large("1,000 jobs on 50 machines", randomShop(1000, 50, 1, 1), As::exclusiveResources);
    large("1,000 jobs of 5 steps each", randomShop(1000, 50, 5, 1), As::exclusiveResources);
    large("the same as unsimultaneous jobs", randomShop(1000, 50, 5, 1), As::unsimultaneousJobs);
    large("1,000 jobs of 5 steps, from pools", randomShop(1000, 10, 5, 1), As::pairs);
    Plan network{"network", {}, {}, {}, false};
    // The fixed seed gives the same network in each run.
    std::mt19937 random(1);
    for (int i = 0; i < 10'000; ++i) {
        // The amounts can stay empty because the network has no capacities, so the loop over
        // resources in build never looks at them. For the same reason the way of stating them
        // makes no difference.
        network.tasks.push_back({1 + int(random() % 20), {}});
        // Links lead only from earlier jobs to later ones, so there can be no circle. The first
        // job has none before it, and i > 0 also keeps the remainder from dividing by zero. Both
        // links of a job may come from the same one.
        for (int k = 0; k < 2 && i > 0; ++k) network.links.push_back({int(random() % unsigned(i)), i});
    }
    large("10,000 jobs with precedences", network, As::unsimultaneousJobs);
}
