// What a window waits for in a project of 10,000 jobs.

#include "scheduler/model/IQXVM.h"
#include "scheduler/model/TQXUid.h"
#include "scheduler/model/model.h"

#include <benchmark/benchmark.h>

#include <filesystem>

static constexpr int jobs = 10000, resources = 50;

// A chain: job i can't start before job i - 1 has finished. With lengths of 5, job 50 starts at
// least 250 after job 0. Both need resource 0, as the 50 resources are dealt out in turn, 200 jobs
// to each.
struct LargeProject {
    LargeProject() : vm(IQXVM::create()) {
        // The plug-ins are looked for beside the executable, whatever the current directory is.
        // The link in /proc exists on Linux.
        vm.initProviders(std::filesystem::read_symlink("/proc/self/exe").parent_path().c_str());
        session = &vm.findProvider(1, 0, 0)->createSession();
        project = &session->getProject();
        for (int i = 0; i < resources; ++i) project->createResource(nullptr);
        for (int i = 0; i < jobs; ++i) {
            IQXJob& job = project->createJob(nullptr);
            job.getSlots().getAt(durationSlot)->setValue(TIValue(5));
            job.attachResource(*project->getResources().getAt(i % resources), false, nullptr, nullptr);
            if (i == 0) continue;
            auto& args = project->addStatement(idJobOrderCC)->getArgs();
            args.getAt(firstJobArg)->setObject(project->getJobs().getAt(i - 1));
            args.getAt(firstSlotArg)->setValue(TIValue(finishSlot));
            args.getAt(relationArg)->setValue(TIValue(cmLessEqual));
            args.getAt(secondJobArg)->setObject(&job);
            args.getAt(secondSlotArg)->setValue(TIValue(startSlot));
        }
    }
    ~LargeProject() {
        vm.finiProviders();
        IQXVM::destroy(vm);
    }

    IQXVM& vm;
    IQXSession* session;
    IQXProject* project;
};

// Each start edited, with the ranges of a resource read now and then.
static void EditAll(benchmark::State& state) {
    LargeProject large;
    // Outside the measured loop, like the building of the project.
    large.session->calculateResourceRanges(true);
    for (auto _ : state) {
        for (int i = 0; i < jobs; ++i) {
            // The new bounds contradict nothing: the chain keeps job i from starting before 5 * i
            // anyhow, and 1000000 lies far beyond the 50000 that all lengths add up to.
            large.project->getJobs().getAt(i)->getSlots().getAt(startSlot)->setValue(TIValue(TIInt{i, 1000000}));
            // Ten reads in a pass, at jobs 0, 1000 and so on to 9000.
            if (i % 1000 == 0) large.session->getResourceRanges(*large.project->getResources().getAt(0), nullptr);
        }
    }
}
BENCHMARK(EditAll)->Unit(benchmark::kMillisecond);

static void Calculate(benchmark::State& state) {
    LargeProject large;
    for (auto _ : state)
        if (!large.session->calculate()) state.SkipWithError("contradictory");
}
BENCHMARK(Calculate)->Unit(benchmark::kMillisecond);

BENCHMARK_MAIN();
