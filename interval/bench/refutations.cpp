/*
 * Measures the processor time that one call of the search needs to answer whether a random job
 * shop can end by a given time. `make` turns a row into steps, `refute` states them as precedences
 * up to a common end and one no-overlap per machine, and the bound on that end goes to the search
 * as a condition. `main` picks the table and the limit and gathers time and conflicts in one Sum.
 * The times fit only the shops that the seeds give here, so the order of the random draws must
 * stay.
 */
#include "interval/solver/search/Search.h"
#include "interval/solver/statements/statements.h"
#include <cstdio>
#include <ctime>
#include <numeric>
#include <random>
#include <span>
#include <string>

// How long the tree search alone takes to refute that a hard shop can be done in so much time:
//
//     bench_interval_refutations [many] [SECONDS]
//
// The times lie just below the shortest schedule, or a little further down where that would take minutes. The rows are
// sorted by difficulty; chance moves a single one by a fifth. To judge a rule, take `many`: 42 shops of a second each,
// whose sum chance moves by a twentieth.
namespace {

double now() { return static_cast<double>(std::clock()) / CLOCKS_PER_SEC; }

enum class Routes {
    halves, // each job visits all machines of one half, then all of the other
    free,   // in any order; and all machines have the same load, so that none of them decides alone
};

struct Row {
    Routes routes;
    int jobs;
    unsigned seed;
    int time;
};
constexpr int machines = 10;
constexpr Row rows[] = {
    {Routes::halves, 15, 2, 1328},  {Routes::free, 20, 4, 1121},   {Routes::free, 20, 2, 1134},
    {Routes::halves, 15, 10, 1193}, {Routes::free, 20, 1, 1068},   {Routes::free, 20, 22, 1181},
    {Routes::free, 20, 1, 1074},    {Routes::halves, 20, 9, 1385},
};
constexpr Row manyRows[] = {
    {Routes::free, 20, 100, 1163},   {Routes::free, 20, 101, 1012},   {Routes::halves, 15, 102, 1108},
    {Routes::free, 20, 103, 1183},   {Routes::halves, 15, 105, 1236}, {Routes::free, 20, 106, 1105},
    {Routes::free, 20, 107, 1144},   {Routes::halves, 15, 108, 1233}, {Routes::free, 20, 110, 1183},
    {Routes::halves, 15, 111, 1199}, {Routes::free, 20, 112, 1108},   {Routes::free, 20, 113, 1135},
    {Routes::halves, 15, 114, 1157}, {Routes::free, 20, 115, 1121},   {Routes::free, 20, 116, 1144},
    {Routes::halves, 15, 117, 1212}, {Routes::free, 20, 118, 1165},   {Routes::free, 20, 119, 1147},
    {Routes::halves, 15, 120, 1156}, {Routes::free, 20, 121, 1101},   {Routes::free, 20, 124, 1027},
    {Routes::free, 20, 125, 1186},   {Routes::halves, 15, 126, 1177}, {Routes::free, 20, 127, 1151},
    {Routes::free, 20, 128, 1105},   {Routes::halves, 15, 129, 1286}, {Routes::free, 20, 130, 1133},
    {Routes::free, 20, 131, 1128},   {Routes::halves, 15, 132, 1227}, {Routes::free, 20, 133, 1064},
    {Routes::halves, 15, 135, 1173}, {Routes::free, 20, 136, 1132},   {Routes::free, 20, 137, 1092},
    {Routes::halves, 15, 138, 1132}, {Routes::free, 20, 139, 1150},   {Routes::free, 20, 140, 1106},
    {Routes::halves, 15, 141, 1173}, {Routes::free, 20, 143, 1106},   {Routes::halves, 15, 144, 1143},
    {Routes::free, 20, 146, 1099},   {Routes::halves, 15, 147, 1062}, {Routes::free, 20, 148, 1098},
};

struct Step {
    int machine, duration;
};
using Shop = std::vector<Step>; // `machines` steps for each job

// Moves durations by single units at random steps until each machine carries the mean load. It
// ends because each job visits each machine once: all loads, and so their mean, lie between jobs *
// shortest and jobs * longest, and a machine off the mean still has a step with room to move.
void levelLoads(Shop& shop, int shortest, int longest, std::mt19937& random) {
    std::vector<int> load(machines);
    for (const Step& step : shop) load[step.machine] += step.duration;
    // Division rounds down, so a total of 10,007 gives 1,000 for each machine and the shop loses 7
    // units of work.
    const int mean = std::accumulate(load.begin(), load.end(), 0) / machines;
    for (int machine = 0; machine < machines; ++machine)
        while (load[machine] != mean) {
            Step& step = shop[random() % shop.size()];
            const int change = load[machine] < mean ? 1 : -1;
            if (step.machine != machine || step.duration == (change > 0 ? longest : shortest)) continue;
            step.duration += change;
            load[machine] += change;
        }
}

Shop make(const Row& row) {
    const bool halves = row.routes == Routes::halves;
    const int shortest = halves ? 1 : 5, longest = halves ? 100 : 99;
    std::mt19937 random(row.seed);
    std::vector<int> route(machines);
    const auto shuffle = [&](int from, int to) {
        // Shuffles the positions from `from` up to, but without, `to`. std::shuffle may order
        // differently in another standard library, which would give shops that the times in the
        // tables do not fit.
        for (int i = to - 1; i > from; --i) std::swap(route[i], route[from + random() % (i - from + 1)]);
    };
    Shop shop;
    for (int job = 0; job < row.jobs; ++job) {
        std::iota(route.begin(), route.end(), 0);
        // With halves, positions 0 to 4 are shuffled among themselves here and 5 to 9 below, so no
        // job reaches machine 7 before it has left machine 3.
        if (halves) shuffle(0, machines / 2);
        shuffle(halves ? machines / 2 : 0, machines);
        for (int machine : route)
            shop.push_back({machine, shortest + static_cast<int>(random() % (longest - shortest + 1))});
    }
    if (!halves) levelLoads(shop, shortest, longest, random);
    return shop;
}

struct Sum {
    double seconds = 0;
    long conflicts = 0;
};

void refute(const Row& row, double seconds, Sum& sum) {
    using namespace interval;
    const Shop shop = make(row);
    // All steps one after another fit into this, so the domains cut off no shortest schedule; only
    // the bound given to the search does.
    const int latest = std::accumulate(shop.begin(), shop.end(), 0, [](int sum, Step s) { return sum + s.duration; });
    Core core;
    const Variable end = core.newVariable(0, latest);
    std::vector<Variable> asked{end};
    std::vector<std::vector<Task>> users(machines);
    for (std::size_t i = 0; i < shop.size(); ++i) {
        const auto [machine, duration] = shop[i];
        const Variable start = core.newVariable(0, latest);
        core.addPrecedence(term(start), duration, term(end));
        // asked.back() is still the start of the step before, as this one's start is pushed only
        // afterwards. The first step of a job, at i = 0, 10, 20 and so on, has nobody to wait for.
        if (i % machines > 0) core.addPrecedence(term(asked.back()), shop[i - 1].duration, term(start));
        asked.push_back(start);
        users[machine].push_back({term(start), term(start) + duration, core.constant(duration)});
    }
    for (const auto& tasks : users) postNoOverlap(core, tasks);
    const double begin = now();
    core.onStopRequest([&] { return now() - begin > seconds; });
    Search search(core, end, asked, {atMost(end, row.time)});
    // The answer's number is the index, so the order and count of these words have to follow the
    // enum.
    const char* const answers[] = {"WRONG", "refuted", "open", "open"}; // as in Search::Answer
    const char* answer = answers[static_cast<int>(search.next())];
    const double taken = now() - begin;
    sum.seconds += taken;
    sum.conflicts += search.counts.conflicts;
    std::printf("%d x %d %s, seed %2u, in %4d: %-8s %8.2f s, %7ld conflicts\n", row.jobs, machines,
                row.routes == Routes::halves ? "in halves" : "free     ", row.seed, row.time, answer, taken,
                search.counts.conflicts);
    std::fflush(stdout);
}

} // namespace

int main(int count, char** arguments) {
    const bool many = count > 1 && std::string(arguments[1]) == "many";
    // The bool counts as 0 or 1 and skips the word `many`: for `many 5` the limit is arguments[2],
    // for `5` alone arguments[1], and for `many` alone it is 300. It applies to each row, not to
    // the sum.
    const double seconds = count > 1 + many ? std::stod(arguments[1 + many]) : 300;
    Sum sum;
    for (const Row& row : many ? std::span<const Row>(manyRows) : std::span<const Row>(rows)) refute(row, seconds, sum);
    std::printf("together %.2f s, %ld conflicts\n", sum.seconds, sum.conflicts);
}
