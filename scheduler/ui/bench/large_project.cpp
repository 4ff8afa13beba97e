// What a planner waits for with 10,000 jobs and 20 found schedules: the tree, "Confirm", and times by a calendar.

#include "desktop/Boxes.h"
#include "desktop/ChildFrame.h"
#include "scheduler/ui/app/CMainFrame.h"
#include "scheduler/ui/app/QXUIApp.h"
#include "scheduler/ui/app/QXUIDoc.h"
#include "scheduler/ui/app/QXUITree.h"
#include "scheduler/ui/bench/Silent.h"
#include "scheduler/ui/common/commands.h"
#include "scheduler/ui/session/QXUISession.h"

#include <QTemporaryDir>
#include <benchmark/benchmark.h>

#include <memory>

namespace {

constexpr int jobs = 10'000, schedules = 20, conversions = 100'000;

QXUISession& project() { return *QXUIApp::get().getActiveProject(); }
QXUITree& tree() { return QXUIApp::get().getFrame()->getTree(); }

// Also called between the rounds of scheduleIsConfirmed, so that each round has 20 new schedules.
// Handling the events here keeps the work they cause out of the next measured step.
void addSchedules() {
    for (int i = 0; i < schedules; ++i) {
        IQXSolution& made = project().getProject()->createSolution(i == 0);
        made.createValues();
        made.createUsages();
    }
    QApplication::processEvents();
}

void treeAppears(benchmark::State& state) {
    for (auto _ : state) {
        tree().showWorkspace(QXUIApp::get().getWorkspace());
        QApplication::processEvents();
    }
}

void jobIsRenamed(benchmark::State& state) {
    IQXJob& job = *project().getProject()->getJobs().getAt(jobs / 2);
    // Two names take turns, so each iteration gives the job a name other than the one it has.
    bool odd = false;
    for (auto _ : state) {
        job.setName((odd = !odd) ? "Odd" : "Even");
        QApplication::processEvents();
    }
}

// With every window that a project has.
void scheduleIsConfirmed(benchmark::State& state) {
    project().openMultiview();
    for (auto _ : state) {
        state.PauseTiming();
        addSchedules();
        state.ResumeTiming();
        project().chooseSolution(*project().getSolutions().back());
        QApplication::processEvents();
    }
    for (desktop::ChildFrame* frame : project().GetFrames()) frame->Destroy();
    // All benchmarks here share one project, so it gets schedules again for the one that runs
    // next.
    addSchedules();
}

void timesBecomeDates(benchmark::State& state) {
    const QTemporaryDir folder;
    QXUICalendar calendar;
    calendar.workingDays = {true, true, true, true, true, false, false};
    calendar.workingHours = {{8 * 60, 12 * 60}, {13 * 60, 17 * 60}};
    calendar.touch();
    calendar.OnSaveDocument(folder.filePath("office.cld"));
    project().setCalendarUsage(
        {true, folder.filePath("office.cld"), plainDate({2024, 3, 4}), TimeUnit(state.range(0)), 5});
    // One iteration makes 100,000 conversions, so 1 ms stands for 10 ns each. The times run
    // through 0 to 999 a hundred times, and DoNotOptimize keeps the compiler from dropping results
    // that nobody reads.
    for (auto _ : state)
        for (int i = 0; i < conversions; ++i) benchmark::DoNotOptimize(project().getTime().timeToDate(i % 1000, true));
    // The next unit runs on the same project and must not start with this calendar.
    project().setCalendarUsage({});
}

BENCHMARK(treeAppears)->Unit(benchmark::kMillisecond);
BENCHMARK(jobIsRenamed)->Unit(benchmark::kMillisecond);
// The number of rounds is fixed because the library would choose it by the measured time alone,
// and the costly making of schedules is outside that.
BENCHMARK(scheduleIsConfirmed)->Unit(benchmark::kMillisecond)->Iterations(5);
BENCHMARK(timesBecomeDates)->Unit(benchmark::kMillisecond)->Arg(tuMinute)->Arg(tuHour)->Arg(tuDay);

} // namespace

int main(int argc, char** argv) {
    benchmark::Initialize(&argc, argv);
    qputenv("QT_QPA_PLATFORM", "offscreen");
    desktop::InstallBoxes(std::make_unique<Silent>());
    QXUIApp app(argc, argv);
    app.start({});
    app.Execute(cmdNewProject);
    // The tree and the renaming are measured without project windows; scheduleIsConfirmed opens
    // its own. Closing them first also spares them the 10,000 jobs created next.
    for (desktop::ChildFrame* frame : project().GetFrames()) frame->Destroy();
    for (int i = 0; i < jobs; ++i) project().getProject()->createJob(nullptr);
    addSchedules();
    benchmark::RunSpecifiedBenchmarks();
}
