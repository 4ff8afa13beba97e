// Sketches as raw equations: no rigid parts, no closed forms, only the numerical solver.
#include "solver/foundation/DPKNumericProblem.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <memory>
#include <random>

namespace {

// Times the numerical solver on a strip of triangles, a polyline and a dragged chain, all given as
// start coordinates and wanted distances. The strips and the polyline are built anew in every
// iteration, so their times include the building; the chain is built once and only its steps are
// timed. Failed solves are counted in the loop and handed to report after it.
constexpr double Precision = 1e-8;

struct Sketch {
    // Each point takes two unknowns, x before y, so x of point i is variable 2 * i; the loops over
    // bare indices in strip and dragChain count on that order.
    explicit Sketch(int points) : problem(std::make_unique<DPKNumericProblem>(2 * points, Precision)) {
        for (int i = 0; i < points; ++i) {
            EPPointIndices p;
            p.x = problem->AddVariable();
            p.y = problem->AddVariable();
            at.push_back(p);
        }
    }
    void put(int i, double x, double y) {
        problem->SetStartValue(at[i].x, x);
        problem->SetStartValue(at[i].y, y);
    }
    void distance(int i, int j, double value) {
        problem->AddPointsDistanceEquation(at[i], at[j], EPOperand::Known(value));
    }
    std::unique_ptr<DPKNumericProblem> problem;
    std::vector<EPPointIndices> at;
};

// Points on a strip of unit triangles, drawn up to 0.05 off; the first `fixed` coordinates are known.
Sketch strip(int points, int fixed, double away) {
    Sketch s(points);
    std::mt19937 random(1);
    std::uniform_real_distribution<double> off(-0.05, 0.05);
    for (int i = 0; i < points; ++i) {
        // The first two points stay exact because with four known coordinates no equation corrects
        // the distance between them.
        double dx = i < 2 ? 0 : off(random), dy = i < 2 ? 0 : off(random);
        s.put(i, away + i * 0.5 + dx, away + i % 2 * std::sqrt(0.75) + dy);
    }
    for (int i = 0; i < fixed; ++i) s.problem->FixVariable(i, s.problem->StartValue(i));
    // For 300 points this makes 596 equations for 596 unknowns with four coordinates known, and
    // 597 for 600 with none, which leaves the strip free to shift and turn.
    if (fixed < 4) s.distance(0, 1, 1);
    for (int i = 2; i < points; ++i) {
        s.distance(i - 1, i, 1);
        s.distance(i - 2, i, 1);
    }
    return s;
}

// One failure in a run is enough to turn its time into an error.
void report(benchmark::State& state, int failures) {
    if (failures) state.SkipWithError("not solved");
}

void buildAndSolveStrip(benchmark::State& state, int fixed, double away) {
    int failures = 0;
    for (auto _ : state) failures += strip(int(state.range(0)), fixed, away).problem->Solve() != 0;
    report(state, failures);
}
// The goal for 300 points is 5 ms.
void anchoredStrip(benchmark::State& state) { buildAndSolveStrip(state, 4, 0); }
void anchoredStripFarAway(benchmark::State& state) { buildAndSolveStrip(state, 4, 1e5); }
void freeStrip(benchmark::State& state) { buildAndSolveStrip(state, 0, 0); }
BENCHMARK(anchoredStrip)->Arg(300)->Arg(3000)->Arg(10000)->Unit(benchmark::kMillisecond);
BENCHMARK(anchoredStripFarAway)->Arg(300)->Arg(3000)->Arg(10000)->Unit(benchmark::kMillisecond);
BENCHMARK(freeStrip)->Arg(30)->Arg(300)->Arg(3000)->Unit(benchmark::kMillisecond);

void freePolyline(benchmark::State& state) {
    int points = int(state.range(0)), failures = 0;
    for (auto _ : state) {
        Sketch s(points);
        for (int i = 0; i < points; ++i) s.put(i, i, std::sin(i * 0.7));
        for (int i = 1; i < points; ++i) s.distance(i - 1, i, i % 2 ? 1.1 : 1.4);
        failures += s.problem->Solve() != 0;
    }
    report(state, failures);
}
BENCHMARK(freePolyline)->Arg(2000)->Arg(10000)->Unit(benchmark::kMillisecond);

// One step of dragging the end of a chain, the problem kept from step to step.
void dragChain(benchmark::State& state) {
    int bars = int(state.range(0)), failures = 0;
    Sketch s(bars + 1);
    for (int i = 0; i <= bars; ++i) s.put(i, i * 0.8, i % 2 * 0.6);
    for (int i = 0; i < bars; ++i) s.distance(i, i + 1, 1);
    const EPPointIndices end = s.at[bars];
    const double x = s.problem->StartValue(end.x);
    double angle = 0;
    for (auto _ : state) {
        angle += 0.05;
        s.problem->SetTarget(end.x, x + 2 * std::sin(angle));
        // At angle 0 the target is the end's own start, whose y is 0 for an even number of bars;
        // from there it runs round a circle of radius 2.
        s.problem->SetTarget(end.y, 2 - 2 * std::cos(angle));
        failures += s.problem->SolveWithObjective() != 0;
        // The next step starts from the figure this one reached.
        for (int i = 0; i < 2 * bars + 2; ++i) s.problem->SetStartValue(i, s.problem->Solution(i));
    }
    report(state, failures);
}
BENCHMARK(dragChain)->Arg(30)->Arg(300)->Arg(3000)->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
