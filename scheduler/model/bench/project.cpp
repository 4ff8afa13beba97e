// A large plan: 10,000 jobs, each after the one before it and each on one of 100 resources.

#include "scheduler/model/tests/support/StandInSession.h"

#include <benchmark/benchmark.h>

#include <memory>

namespace {

constexpr int jobCount = 10000;
constexpr int resourceCount = 100;

// Gives each benchmark run the same plan, owned by the returned session.
std::unique_ptr<StandInSession> makePlan() {
    auto session = std::make_unique<StandInSession>();
    session->recording = false;
    IQXProject& project = session->getProject();
    for (int i = 0; i < resourceCount; ++i) project.createResource(nullptr);
    IQXJob* previous = nullptr;
    for (int i = 0; i < jobCount; ++i) {
        IQXJob& job = project.createJob(nullptr);
        // Durations cycle from 1 to 5: job 7 gets 1 + 7 % 5 = 3.
        job.getSlots().getAt(durationSlot)->setValue(TIValue(1 + i % 5));
        // Resources are dealt out in turn, 100 jobs to each; job 250 gets the resource at 50.
        job.attachResource(*project.getResources().getAt(i % resourceCount), true, nullptr, nullptr);
        // The first job has none before it, so 9,999 order statements link the 10,000 jobs.
        if (previous) {
            IQXStatement& order = *project.addStatement(idJobOrderCC);
            order.getArgs().getAt(firstJobArg)->setObject(previous);
            order.getArgs().getAt(secondJobArg)->setObject(&job);
        }
        previous = &job;
    }
    return session;
}

void create(benchmark::State& state) {
    for (auto _ : state) {
        auto session = makePlan();
        // Tearing the plan down is kept out of the measured time.
        state.PauseTiming();
        session.reset();
        state.ResumeTiming();
    }
}

// With as many schedules found as the argument says.
void destroyEveryTenth(benchmark::State& state) {
    for (auto _ : state) {
        state.PauseTiming();
        auto session = makePlan();
        IQXProject& project = session->getProject();
        for (int i = 0; i < state.range(0); ++i) project.createSolution(true).createValues();
        // Gathered before the clock runs, since positions in the list may shift once jobs are
        // destroyed; the step of 10 gives 1,000 jobs.
        std::vector<IQXJob*> jobs;
        for (int i = 0; i < jobCount; i += 10) jobs.push_back(project.getJobs().getAt(i));
        state.ResumeTiming();
        for (IQXJob* job : jobs) project.destroyJob(*job);
        state.PauseTiming();
        session.reset();
        state.ResumeTiming();
    }
}

void empty(benchmark::State& state) {
    for (auto _ : state) {
        state.PauseTiming();
        auto session = makePlan();
        state.ResumeTiming();
        // Only emptying the project is timed, while the session stays alive.
        session->getProject().init();
        state.PauseTiming();
        session.reset();
        state.ResumeTiming();
    }
}

void close(benchmark::State& state) {
    for (auto _ : state) {
        state.PauseTiming();
        auto session = makePlan();
        state.ResumeTiming();
        // Destroys the session and its plan inside the measured time, the part that the other
        // benchmarks leave out.
        session.reset();
    }
}

BENCHMARK(create)->Unit(benchmark::kMillisecond);
// Runs twice, without solutions and with five.
BENCHMARK(destroyEveryTenth)->Arg(0)->Arg(5)->Unit(benchmark::kMillisecond);
BENCHMARK(empty)->Unit(benchmark::kMillisecond);
BENCHMARK(close)->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
