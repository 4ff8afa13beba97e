// Saving and loading a project of 10,000 jobs with orders and usages.

#include "scheduler/model/TQXUid.h"
#include "scheduler/model/tests/support/StandInSession.h"
#include "scheduler/providers/odbc/TQXODBCProject.h"

#include <benchmark/benchmark.h>
#include <filesystem>

extern "C" TExtension* getExtension(const TExtensionData*);

static const std::string path =
    "Driver=SQLite3;Database=" + (std::filesystem::temp_directory_path() / "bench.db").string();

struct Store {
    Store() : provider(static_cast<IQXDataProvider*>(getExtension(nullptr))), session(provider.get()) {
        auto* param = new TQXParam;
        param->value = path.c_str();
        session.params.append(param);
        session.recording = false;
    }
    std::unique_ptr<IQXDataProvider> provider;
    StandInSession session;
};

static void fill(IQXProject& project) {
    IQXJob* previous = nullptr;
    IQXResource* resources[50];
    for (IQXResource*& resource : resources) resource = &project.createResource(nullptr);
    for (int i = 0; i < 10000; ++i) {
        IQXJob& job = project.createJob(nullptr);
        job.attachResource(*resources[i % 50], true, nullptr, nullptr);
        if (previous) {
            IQXStatement& order = *project.addStatement(idJobOrderCC);
            order.getArgs().getAt(0)->setObject(previous);
            order.getArgs().getAt(4)->setObject(&job);
        }
        previous = &job;
    }
}

static void Save(benchmark::State& state) {
    Store store;
    fill(store.session.getProject());
    for (auto _ : state) store.session.getProject().save(store.session.params);
}
BENCHMARK(Save)->Unit(benchmark::kMillisecond);

static void Load(benchmark::State& state) {
    Store store;
    for (auto _ : state) {
        store.session.loading = true;
        if (!store.session.getProject().load(store.session.params)) state.SkipWithError("not loaded");
        state.PauseTiming();
        store.session.getProject().init();
        state.ResumeTiming();
    }
}
BENCHMARK(Load)->Unit(benchmark::kMillisecond);

BENCHMARK_MAIN();
