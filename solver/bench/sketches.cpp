// How long the solver takes for sketches of growing size. Only the solve itself counts, not building the sketch.
// "goal_ms" is what we promise; "growth" the power of the size by which the time grew since the size before.

#include "solver/bench/families.h"

#include <benchmark/benchmark.h>
#include <malloc.h>

#include <chrono>
#include <functional>
#include <limits>
#include <map>
#include <string>

namespace {

constexpr double Off = 0.05;

using Build = std::function<void(Family&, int)>;

double secondsOf(const std::function<void()>& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

void report(benchmark::State& state, const std::string& family, int size, double best, double goal) {
    static std::map<std::string, std::map<int, double>> results;
    std::map<int, double>& sizes = results[family];
    double& known = sizes.emplace(size, best).first->second;
    known = std::min(known, best);
    if (const auto here = sizes.find(size); here != sizes.begin()) {
        const auto before = std::prev(here);
        state.counters["growth"] = std::log(known / before->second) / std::log(double(size) / before->first);
    }
    state.counters["best_ms"] = known * 1e3;
    state.counters["goal_ms"] = goal;
}

void solve(benchmark::State& state, const std::string& name, const Build& build, int size, double goal) {
    double best = INFINITY;
    for (auto _ : state) {
        Family family(Off);
        build(family, size);
        bool solved = false;
        const double seconds = secondsOf([&] { solved = family.Solve(); });
        if (!solved) return state.SkipWithError("not solved");
        state.SetIterationTime(seconds);
        best = std::min(best, seconds);
    }
    report(state, name, size, best, goal);
}

void editValue(benchmark::State& state, int size, double goal) {
    Family family(Off);
    Family::Strip(family, size);
    family.Solve();
    double best = INFINITY;
    int turn = 0;
    for (auto _ : state) {
        // At the start, where everything hangs on it.
        DPKModifyObjectParamValue(family.context, family.dimensions[1], 0, ++turn % 2 ? 1.001 : 1);
        bool solved = false;
        const double seconds = secondsOf([&] { solved = family.Solve(); });
        if (!solved) return state.SkipWithError("not solved");
        state.SetIterationTime(seconds);
        best = std::min(best, seconds);
    }
    report(state, "edit", size, best, goal);
}

void drag(benchmark::State& state, const std::string& name, const Build& build, int size, double goal) {
    Family family(name == "drag chain" ? 0 : Off);
    build(family, size);
    family.Solve();
    const std::size_t last = family.points.size() - 1;
    const auto step = [&](double dx, double dy) {
        return secondsOf([&] { DPKMoveObjects(family.context, 1, &family.points[last], dx, dy); });
    };
    state.counters["first_ms"] = step(0.01, 0.02) * 1e3;
    double best = INFINITY;
    int turn = 0;
    for (auto _ : state) {
        const double way = ++turn / 20 % 2 ? -1 : 1;
        const double seconds = step(way * 0.02, way * 0.05);
        state.SetIterationTime(seconds);
        best = std::min(best, seconds);
    }
    report(state, name, size, best, goal);
}

struct Row {
    const char* name;
    Build build;
    std::vector<std::pair<int, double>> goals; // size, milliseconds
};

template <Family::Corner corner>
void outline(Family& f, int corners) {
    Family::Outline(f, corners, corner);
}

const Row rows[] = {
    {"strip",
     [](Family& f, int n) { Family::Strip(f, n); },
     {{10, 0.1}, {100, 0.6}, {1000, 6}, {3000, 18}, {10000, 60}}},
    {"rectangles", Family::Rectangles, {{10, 0.2}, {100, 1.5}, {1000, 15}, {10000, 150}}},
    {"profile", Family::Profile, {{10, 0.3}, {100, 3}, {1000, 30}}},
    {"circles", Family::Circles, {{5, 0.1}, {50, 0.4}, {500, 4}}},
    {"grid", Family::Grid, {{40, 50}}},
};
const Row dragRows[] = {
    {"drag strip", [](Family& f, int n) { Family::Strip(f, n, 1); }, {{100, 0.2}, {300, 0.3}, {3000, 2}}},
    {"drag chain", Family::Chain, {{30, 1}, {300, 3}, {3000, 20}}},
    {"drag outline", outline<Family::Corner::Equal>, {{199, 0.3}, {999, 1}}},
    {"drag outline, free radii", outline<Family::Corner::Free>, {{199, 0.3}, {999, 3}}},
    {"drag outline, symmetric", outline<Family::Corner::Symmetric>, {{199, 0.3}, {999, 1}}},
    {"drag outline, elliptic", outline<Family::Corner::Elliptic>, {{199, 0.3}, {999, 1}}},
};

template <class Run>
void enter(const std::string& name, int size, Run run) {
    auto* benchmark = benchmark::RegisterBenchmark((name + "/" + std::to_string(size)).c_str(), run);
    benchmark->UseManualTime()->Unit(benchmark::kMillisecond);
    // The best of many tells more than the mean. A large sketch needs as many tries as a small one.
    benchmark->MinTime(size < 10000 ? 0.2 : 1);
}

// Sizes are compared alike: memory that a sketch gives back stays with the process. Otherwise only the large ones would
// fetch theirs from the system again for each solve. (First solves in processes of their own grow no faster either.)
void keepMemory() {
    mallopt(M_MMAP_MAX, 0);
    mallopt(M_TRIM_THRESHOLD, std::numeric_limits<int>::max());
}

} // namespace

int main(int argc, char** argv) {
    keepMemory();
    for (const Row& row : rows)
        for (const auto& [size, goal] : row.goals)
            enter(row.name, size, [&row, size = size, goal = goal](benchmark::State& state) {
                solve(state, row.name, row.build, size, goal);
            });
    for (const auto& [size, goal] : {std::pair{100, 0.2}, {300, 0.3}, {3000, 2.0}})
        enter("edit", size, [size = size, goal = goal](benchmark::State& state) { editValue(state, size, goal); });
    for (const Row& row : dragRows)
        for (const auto& [size, goal] : row.goals)
            enter(row.name, size, [&row, size = size, goal = goal](benchmark::State& state) {
                drag(state, row.name, row.build, size, goal);
            });
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
