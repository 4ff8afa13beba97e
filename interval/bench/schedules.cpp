/*
 * Solves groups of shops and projects and prints a row of figures for each group. `main` reads
 * options and names and calls the functions of the rows; these mostly hand their plans to `row`,
 * which counts proofs, or to `rowAboveBest`, which measures the distance from known lengths. Both
 * go through `solve`, which builds a fresh model, searches until a proof or the limit and has
 * `holds` check the schedule without the solver. `crews` calls `solve` directly, and `precedences`
 * builds a model of its own. Known optima reach `row` through the global `optima`, which `readAll`
 * has to fill first.
 */
#include "interval/bench/Plan.h"
#include "interval/bench/tightProject.h"
#include "interval/solver/solver.h"
#include <cstdio>
#include <ctime>
#include <map>
#include <span>
#include <sys/resource.h>

// Shops and projects from the first call to the proof of the shortest schedule, one row a group:
//
//     bench_interval_schedules [row...] [limit=SECONDS] [seeds=N] [each] [write=FOLDER]
//
// Without names all rows run. `each` prints every plan; `write` puts the random ones into files, for other programs.
namespace {

// Processor time: what else runs on the machine matters little.
double now() { return static_cast<double>(std::clock()) / CLOCKS_PER_SEC; }

struct Options {
    // Processor seconds for each plan, model building included; not for a whole row.
    double limit = 20;
    int seeds = 20;
    bool each = false;
    std::string folder;
};

enum class Machines { noOverlap, asCapacities };

// Without a schedule, length stays -1 and valid stays true, since valid speaks only of a schedule
// that was found.
struct Result {
    double seconds = 0;
    bool proven = false, valid = true;
    int length = -1;
};

// Whether the schedule keeps to the plan; plainly, moment by moment.
bool holds(const Plan& plan, const std::vector<int>& start, int length, int crew) {
    const int count = static_cast<int>(plan.tasks.size());
    const auto end = [&](int i) { return start[i] + plan.tasks[i].duration; };
    for (auto [from, to] : plan.links)
        if (start[to] < end(from)) return false;
    // Use of a resource rises only where a task starts, so looking at the starts finds each peak.
    for (int i = 0; i < count; ++i) {
        if (start[i] < 0 || end(i) > length) return false;
        std::vector<int> taken(plan.capacities.size());
        int working = 0;
        for (int j = 0; j < count; ++j) {
            // A task holds its resources from its start up to, but not including, its end: one
            // that ends at 5 makes room for one that starts at 5.
            if (start[j] > start[i] || end(j) <= start[i]) continue;
            ++working;
            for (std::size_t r = 0; r < taken.size(); ++r) taken[r] += plan.tasks[j].amounts[r];
        }
        if (crew > 0 && working > crew) return false;
        for (std::size_t r = 0; r < taken.size(); ++r)
            if (taken[r] > plan.capacities[r]) return false;
    }
    return true;
}

// A crew of 0 means no crew. Asking for no-overlaps has an effect only on a plan whose machines
// flag is set; others get capacities either way.
Result solve(const Plan& plan, double limit, Machines machines = Machines::noOverlap, int crew = 0) {
    const auto begin = now();
    boxarith::env* environment = boxarith::env_create(1e-4);
    const unsigned u = uir_create(), system = uir_get_main_system(u);
    const auto number = [u](int n) { return uir_create_literal_int(u, n, n); };
    const auto variable = [&] { return uir_scope_create_var(u, system, "", kind_integer); };
    const auto require = [&](unsigned statement) { uir_add_arg(u, system, statement); };

    std::vector<uir_task> tasks;
    const unsigned end = variable();
    for (const Plan::Task& task : plan.tasks) {
        const unsigned start = variable(), duration = number(task.duration);
        tasks.push_back({start, duration, uir_create_binary_op(u, op_plus, start, duration), 0, 0});
        // The end is held behind each task, so the smallest end is the length of the shortest
        // schedule.
        require(uir_create_precedence(u, start, task.duration, end, 0));
    }
    for (auto [from, to] : plan.links)
        require(uir_create_precedence(u, tasks[from].start, plan.tasks[from].duration, tasks[to].start, 0));
    for (std::size_t r = 0; r < plan.capacities.size(); ++r) {
        std::vector<uir_task> users;
        for (std::size_t i = 0; i < tasks.size(); ++i)
            if (const int amount = plan.tasks[i].amounts[r]; amount > 0) {
                // A copy, so the amount for this resource does not carry over into the next one or
                // into the crew's capacity below.
                users.push_back(tasks[i]);
                users.back().amount = number(amount);
            }
        if (users.empty()) continue;
        require(plan.machines && machines == Machines::noOverlap
                    ? uir_create_no_overlap(u, users.data(), users.size())
                    : uir_create_capacity(u, users.data(), users.size(), number(plan.capacities[r])));
    }
    if (crew > 0) require(uir_create_capacity(u, tasks.data(), tasks.size(), number(crew)));

    // The callback is a plain function pointer and can capture nothing, so the start and the limit
    // reach it through this pair. It must stay a pair of two doubles, as the cast there says, and
    // live until the search is over.
    std::pair stop{begin, limit};
    uir_set_abort(
        u,
        [](void* data) {
            const auto& [start, seconds] = *static_cast<std::pair<double, double>*>(data);
            return now() - start > seconds;
        },
        &stop);
    Result result;
    if (uir_unfold(u, environment) != 0) std::printf("%s: %s\n", plan.name.c_str(), uir_get_error(u));
    uir_addr_set_int(uir_get_value(u, end), 0, plan.totalDuration());
    for (const uir_task& task : tasks) uir_addr_set_int(uir_get_value(u, task.start), 0, plan.totalDuration());
    const unsigned m = meth_create_b_and_b();
    meth_set_uir(m, u);
    meth_set_env(m, environment);
    meth_set_param(m, param_objective, &end);
    meth_init(m);
    result.proven = meth_run(m) == bound_found;
    // Taken before the schedule is checked, so the work of `holds` is not in the times.
    result.seconds = now() - begin;

    if (uir_table* table = meth_b_and_b_get_first_solution(m)) {
        const auto value = [&](unsigned x) { return uir_addr_get_int(uir_get_value_from_tbl(u, x, table)).low; };
        std::vector<int> starts;
        for (const uir_task& task : tasks) starts.push_back(value(task.start));
        result.length = value(end);
        result.valid = holds(plan, starts, result.length, crew);
        uir_free_val_tbl(table);
    }
    meth_destroy(m);
    uir_destroy(u);
    boxarith::env_destroy(environment);
    return result;
}

// By plan name, over all groups. `row` looks names up with [], so a plan without an entry is
// compared with 0.
std::map<std::string, int> optima;

// The name stands before the first comma and the optimum after the last, whatever is between:
// `ft06,6,6,55` stores 55 for ft06. Lines without a digit right after the last comma, such as a
// heading, are passed over.
void readOptima(const std::filesystem::path& file) {
    std::ifstream in(file);
    for (std::string line; std::getline(in, line);)
        if (const auto last = line.rfind(','); last != std::string::npos && std::isdigit(line[last + 1]))
            optima[line.substr(0, line.find(','))] = std::stoi(line.substr(last + 1));
}

// Solves a group and prints its row; known optima are compared.
void row(const char* title, const std::vector<Plan>& plans, const Options& options, bool known = false) {
    double sum = 0, longest = 0;
    int proven = 0;
    long length = 0;
    std::string faults;
    for (const Plan& plan : plans) {
        const Result result = solve(plan, options.limit);
        // In a group with known optima, a valid schedule that the limit has left above the optimum
        // is also listed after WRONG.
        const bool right = result.valid && (!known || result.length == optima[plan.name]);
        if (!right) faults += " " + plan.name;
        sum += result.seconds;
        longest = std::max(longest, result.seconds);
        proven += result.proven;
        length += result.length;
        if (options.each)
            std::printf("  %-12s %9d  %8.3f s%s\n", plan.name.c_str(), result.length, result.seconds,
                        result.proven ? "" : "  open");
        std::fflush(stdout);
    }
    std::printf("%-34s %3d of %3zu proven  %8.3f s, longest %7.3f s, lengths %ld%s%s\n", title, proven, plans.size(),
                sum, longest, length, faults.empty() ? "" : "  WRONG:", faults.c_str());
    std::fflush(stdout);
}

// Fills `optima` on the way, so that `row` can compare the plans afterwards. The ending includes
// the dot, as extension() returns it.
std::vector<Plan> readAll(const char* folder, Plan (*read)(const std::filesystem::path&), const char* ending) {
    const std::filesystem::path place = std::filesystem::path(BENCH_DATA) / folder;
    readOptima(place / "optimum.csv");
    std::vector<std::filesystem::path> files;
    for (const auto& entry : std::filesystem::directory_iterator(place))
        if (entry.path().extension() == ending) files.push_back(entry.path());
    // A directory is listed in no particular order; sorting keeps the output of two runs
    // comparable line by line.
    std::sort(files.begin(), files.end());
    std::vector<Plan> plans;
    for (const auto& file : files) plans.push_back(read(file));
    return plans;
}

std::vector<Plan> random(int count, const Options& options, Plan (*make)(unsigned seed)) {
    std::vector<Plan> plans;
    for (int seed = 1; seed <= count; ++seed) {
        plans.push_back(make(seed));
        if (!options.folder.empty()) write(plans.back(), options.folder);
    }
    return plans;
}

std::vector<Plan> inUnits(std::vector<Plan> plans, bool odd) {
    for (Plan& plan : plans) plan = plan.inUnits(86'400, odd);
    return plans;
}

// ---- rows

void manyJobs(const Options& options) {
    // ru_maxrss is the highest use since the process began and never falls, so the figure from
    // before tells whether this row raised it at all. Linux counts in kilobytes, and the shift by
    // 10 makes megabytes: 204,800 becomes 200.
    rusage before{}, after{};
    getrusage(RUSAGE_SELF, &before);
    row("1,000 jobs of 5 on 50 machines", {randomShop(1000, 50, 5, 1)}, options);
    getrusage(RUSAGE_SELF, &after);
    std::printf("%-34s %ld MB at most, %ld before\n", "  its memory", after.ru_maxrss >> 10, before.ru_maxrss >> 10);
}

void shops(const Options& options) {
    std::vector<Plan> plans = readAll("jobshop", readShop, ".txt"), hard;
    for (std::size_t i = 0; i < plans.size(); ++i)
        if (plans[i].name == "ft10") {
            hard.push_back(plans[i]);
            plans.erase(plans.begin() + static_cast<std::ptrdiff_t>(i));
        }
    row("shops", plans, options, true);
    row("shop ft10", hard, options, true);
    // Back in the list, now at its end, so both rows below cover ft10 too. The folder has to hold
    // a plan of that name, or there is no hard[0].
    plans.push_back(hard[0]);
    // The optima are in the units of the files, so converted plans are only checked for validity.
    row("shops, in seconds", inUnits(plans, false), options);
    row("shops, in odd seconds", inUnits(plans, true), options);
}

void projects(const Options& options) {
    const std::vector<Plan> plans = readAll("rcpsp", readProject, ".sm");
    row("projects of 30 tasks", plans, options, true);
    row("projects of 30, in seconds", inUnits(plans, false), options);
    row("projects of 30, in odd seconds", inUnits(plans, true), options);
}

void randomShops(const Options& options) {
    row("random shops 15 x 15", random(options.seeds, options, [](unsigned s) { return randomShop(15, 15, 15, s); }),
        options);
}

// Too large for a proof: how far the schedules are above the best that anybody has found.
void rowAboveBest(const char* title, const std::vector<std::pair<Plan, int>>& plans, const Options& options) {
    double sum = 0;
    for (const auto& [plan, best] : plans) {
        const Result result = solve(plan, options.limit);
        // A length of 1,700 against 1,600 gives 6.25; below zero means better than the best
        // listed. The row prints the mean of these shares, in which short and long plans weigh the
        // same.
        const double above = 100.0 * (result.length - best) / best;
        sum += above;
        if (options.each || !result.valid)
            std::printf("  %-12s %9d  %8.2f %% above %d%s\n", plan.name.c_str(), result.length, above, best,
                        result.valid ? "" : "  WRONG");
        std::fflush(stdout);
    }
    std::printf("%-34s %.2f %% above the best known after %g s\n", title, sum / static_cast<double>(plans.size()),
                options.limit);
}

struct KnownShop {
    const char* name;
    long durationSeed, routeSeed;
    int best;
};

void rowAboveBest(const char* title, std::span<const KnownShop> shops, const Options& options) {
    std::vector<std::pair<Plan, int>> plans;
    for (const auto& [name, durationSeed, routeSeed, best] : shops)
        plans.push_back({publicShop(name, 20, 20, durationSeed, routeSeed), best});
    rowAboveBest(title, plans, options);
}

void largeShops(const Options& options) {
    constexpr KnownShop known[] = {
        {"ta21", 1035939303, 773961798, 1642},  {"ta22", 5997802, 1872541150, 1600},
        {"ta23", 1357503601, 722225039, 1557},  {"ta24", 806159563, 1166962073, 1644},
        {"ta25", 1902815253, 1879990068, 1595}, {"ta26", 1503184031, 1850351876, 1643},
        {"ta27", 1032645967, 99711329, 1680},   {"ta28", 229894219, 1158117804, 1603},
        {"ta29", 823349822, 108033225, 1625},   {"ta30", 1297900341, 489486403, 1584},
    };
    rowAboveBest("shops 20 x 20, ta21 to ta30", known, options);
}

// Made in the same way; the best lengths known are our own.
void otherShops(const Options& options) {
    constexpr KnownShop known[] = {
        {"other1", 1000020, 7000032, 1668},    {"other2", 2000023, 14000035, 1566}, {"other3", 3000026, 21000038, 1601},
        {"other4", 4000029, 28000041, 1652},   {"other5", 5000032, 35000044, 1571}, {"other6", 6000035, 42000047, 1548},
        {"other7", 7000038, 49000050, 1598},   {"other8", 8000041, 56000053, 1641}, {"other9", 9000044, 63000056, 1548},
        {"other10", 10000047, 70000059, 1592},
    };
    rowAboveBest("other shops 20 x 20", known, options);
}

// The best lengths known are our own, mostly from runs of two minutes and more; they hold for the projects that the GNU
// library's std::shuffle makes.
void largeProjects(const Options& options) {
    struct Known {
        unsigned seed;
        ProjectFeatures features;
        int best;
    };
    constexpr Known all[] = {
        {6, {1.5, 0.5, 0.1}, 141},   {11, {1.5, 0.75, 0.1}, 162}, {12, {1.5, 0.75, 0.2}, 116},
        {13, {1.5, 0.75, 0.3}, 93},  {16, {1.5, 1, 0.1}, 205},    {17, {1.5, 1, 0.2}, 131},
        {18, {1.5, 1, 0.3}, 95},     {26, {1.8, 0.5, 0.1}, 154},  {31, {1.8, 0.75, 0.1}, 186},
        {32, {1.8, 0.75, 0.2}, 115}, {33, {1.8, 0.75, 0.3}, 132}, {36, {1.8, 1, 0.1}, 252},
        {37, {1.8, 1, 0.2}, 157},    {38, {1.8, 1, 0.3}, 122},    {51, {2.1, 0.75, 0.1}, 205},
        {52, {2.1, 0.75, 0.2}, 162}, {53, {2.1, 0.75, 0.3}, 104}, {56, {2.1, 1, 0.1}, 237},
        {57, {2.1, 1, 0.2}, 185},    {58, {2.1, 1, 0.3}, 139},
    };
    std::vector<std::pair<Plan, int>> plans;
    for (const auto& [seed, features, best] : all) plans.push_back({tightProject(120, features, seed), best});
    rowAboveBest("projects of 120, scarce resources", plans, options);
}

void randomProjects(const Options& options) {
    row("random projects of 60", random(options.seeds, options, [](unsigned s) { return randomProject(60, 4, s); }),
        options);
    row("random projects of 120", random(options.seeds, options, [](unsigned s) { return randomProject(120, 4, s); }),
        options);
}

// Machines and a capacity in one model, against the same with each machine as a capacity of 1.
void crews(const Options& options) {
    for (Machines machines : {Machines::noOverlap, Machines::asCapacities}) {
        double sum = 0;
        int proven = 0, wrong = 0, count = 0;
        long length = 0;
        // Each shop is solved with a crew of 3 and of 4, fewer than its 6 machines, so the crew
        // can hold back work on machines that are free. Twenty seeds make 40 plans, and both
        // passes get the same ones, so where all are proven the two sums of lengths must agree.
        for (int seed = 1; seed <= options.seeds; ++seed)
            for (int crew : {3, 4}) {
                const Result result = solve(randomShop(6, 6, 6, seed), options.limit, machines, crew);
                ++count;
                sum += result.seconds;
                proven += result.proven;
                wrong += !result.valid;
                length += result.length;
            }
        std::printf("%-34s %3d of %3d proven  %8.3f s, lengths %ld%s\n",
                    machines == Machines::noOverlap ? "shops 6 x 6 with a crew" : "  machines as capacities of 1",
                    proven, count, sum, length, wrong ? "  WRONG" : "");
        std::fflush(stdout);
    }
}

// 10,000 tasks in chains that cross: only the bounds.
void precedences(const Options&) {
    constexpr int count = 10'000;
    std::mt19937 random(1);
    boxarith::env* environment = boxarith::env_create(1e-4);
    const unsigned u = uir_create(), system = uir_get_main_system(u);
    std::vector<unsigned> starts;
    for (int i = 0; i < count; ++i) starts.push_back(uir_scope_create_var(u, system, "", kind_integer));
    for (int i = 1; i < count; ++i)
        for (int k = 0; k < 2; ++k) {
            // Task i waits for two draws from the 50 tasks before it: task 100 for two among 50 to
            // 99. Near the beginning, max turns what would be negative into task 0. Waiting only
            // for smaller numbers rules out cycles; the same task may be drawn twice.
            const int before = std::max(0, i - 1 - static_cast<int>(random() % 50));
            uir_add_arg(u, system, uir_create_precedence(u, starts[before], 3600, starts[i], 0));
        }
    const auto begin = now();
    uir_unfold(u, environment);
    // Wide enough for the longest chain there can be: 9,999 waits of 3,600 come to 35,996,400.
    for (unsigned x : starts) uir_addr_set_int(uir_get_value(u, x), 0, 1'000'000'000);
    const unsigned m = meth_create_cp();
    meth_set_uir(m, u);
    meth_set_env(m, environment);
    meth_init(m);
    meth_run(m);
    const boxarith::int_ival last = uir_addr_get_int(uir_get_value(u, starts.back()));
    std::printf("%-34s %8.3f s, the last from %d\n", "10,000 tasks: all bounds", now() - begin, last.low);
    meth_destroy(m);
    uir_destroy(u);
    boxarith::env_destroy(environment);
}

} // namespace

int main(int count, char** arguments) {
    // Rows run in this order, however the names are given. `many` comes first, so in a full run no
    // other row has raised the peak of memory before it.
    const std::pair<const char*, void (*)(const Options&)> rows[] = {
        {"many", manyJobs},
        {"shops", shops},
        {"projects", projects},
        {"precedences", precedences},
        {"crews", crews},
        {"random-shops", randomShops},
        {"large-shops", largeShops},
        {"more-large-shops", otherShops},
        {"large-projects", largeProjects},
        {"random-projects", randomProjects},
    };
    Options options;
    std::vector<std::string> chosen;
    for (const std::string& argument : std::vector<std::string>(arguments + 1, arguments + count)) {
        // Without a `=`, find returns npos, and npos + 1 wraps round to 0: value is then the whole
        // argument and goes unused.
        const std::string value = argument.substr(argument.find('=') + 1);
        if (argument.starts_with("limit="))
            options.limit = std::stod(value);
        else if (argument.starts_with("seeds="))
            options.seeds = std::stoi(value);
        else if (argument.starts_with("write="))
            options.folder = value;
        else if (argument == "each")
            options.each = true;
        else
            chosen.push_back(argument);
    }
    slv_init();
    // Whatever is no option counts as the name of a row, so a misspelt word matches none and keeps
    // the full set from running.
    for (const auto& [name, run] : rows)
        if (chosen.empty() || std::find(chosen.begin(), chosen.end(), name) != chosen.end()) run(options);
}
