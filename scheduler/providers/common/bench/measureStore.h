/*
 * Registers two benchmarks on one place and runs them: the first fills a project and saves it
 * again and again, the second loads it into a project of its own. Loading relies on what saving
 * left there, so the order of registration matters.
 */
#pragma once

#include "scheduler/base/boxes.h"
#include "scheduler/model/TQXUid.h"
#include "scheduler/providers/common/tests/support/Store.h"

#include <benchmark/benchmark.h>

// Saves and loads a project of 10,000 jobs with orders and usages.
inline void measureStore(const std::string& place) {
    setBoxFunction([](auto...) { return boxPressedYes; }); // what the last run left there may go
    const auto fill = [](IQXProject& project) {
        constexpr int jobs = 10000, resources = 50;
        for (int i = 0; i < resources; ++i) project.createResource(nullptr);
        IQXJob* previous = nullptr;
        for (int i = 0; i < jobs; ++i) {
            IQXJob& job = project.createJob(nullptr);
            // Deals the resources out in turn: job 53 gets resource 3, and each of the 50 ends up
            // with 200 jobs.
            job.attachResource(*project.getResources().getAt(i % resources), true, nullptr, nullptr);
            // The first job has no predecessor, which makes 9,999 orders in a single chain.
            if (previous) {
                IQXStatement& order = *project.addStatement(idJobOrderCC);
                order.getArgs().getAt(firstJobArg)->setObject(previous);
                order.getArgs().getAt(secondJobArg)->setObject(&job);
            }
            previous = &job;
        }
    };
    benchmark::RegisterBenchmark("Save", [=](benchmark::State& state) {
        Store store(place);
        // Otherwise the record of notifications would grow and count in the measurement.
        store.session.recording = false;
        fill(store.project());
        for (auto _ : state)
            if (!store.save()) state.SkipWithError("not saved");
    })->Unit(benchmark::kMillisecond);
    benchmark::RegisterBenchmark("Load", [=](benchmark::State& state) {
        Store store(place);
        store.session.recording = false;
        for (auto _ : state) {
            if (!store.load()) state.SkipWithError("not loaded");
            state.PauseTiming();
            // Prepares the project for the next round with the clock stopped.
            store.project().init();
            state.ResumeTiming();
        }
    })->Unit(benchmark::kMillisecond);
    benchmark::RunSpecifiedBenchmarks();
}
