// Charts and tables with 10,000 jobs, plain and with a calendar, a PERT chart of them, and one with 500 boxes and 1,000
// links.

#include "desktop/Boxes.h"
#include "scheduler/model/TQXUid.h"
#include "scheduler/ui/app/CMainFrame.h"
#include "scheduler/ui/app/QXUIApp.h"
#include "scheduler/ui/bench/Silent.h"
#include "scheduler/ui/common/commands.h"
#include "scheduler/ui/pert/CPERTChartView.h"
#include "scheduler/ui/views/QXUIMultiViewFrm.h"

#include <QTemporaryDir>
#include <benchmark/benchmark.h>

namespace {

constexpr int manyJobs = 10'000;

// Closes the workspace of the benchmark before, so that windows and jobs do not add up. Job i may
// start from i to i + 3 and finish from i + 5 to i + 8: job 10 starts in 10 to 13 and finishes in
// 15 to 18. All jobs share one resource.
QXUISession& newProject(int jobs) {
    QXUIApp::get().closeWorkspace();
    QXUIApp::get().Execute(cmdNewProject);
    QXUISession& session = *QXUIApp::get().getActiveProject();
    IQXProject& project = *session.getProject();
    IQXResource& resource = project.createResource(nullptr);
    for (int i = 0; i < jobs; ++i) {
        IQXJob& job = project.createJob(nullptr);
        job.getSlots().getAt(startSlot)->setValue(TIValue(iint(i, i + 3)));
        job.getSlots().getAt(finishSlot)->setValue(TIValue(iint(i + 5, i + 8)));
        job.attachResource(resource, true, nullptr, nullptr);
    }
    // Handles what the new jobs have set off, so that it is not counted in the first iteration.
    QApplication::processEvents();
    return session;
}

template <class Frame>
Frame& lastFrame(QXUISession& session) {
    // The window opened last is expected at the back of the list. One of another type makes the
    // cast throw std::bad_cast.
    auto& frame = dynamic_cast<Frame&>(*session.GetFrames().back());
    frame.showMaximized();
    QApplication::processEvents();
    return frame;
}

void useCalendar(QXUISession& session) {
    const QTemporaryDir folder;
    QXUICalendar calendar;
    calendar.workingDays = {true, true, true, true, true, false, false};
    // In minutes since midnight, 480 to 720 and 780 to 1020. That is eight hours a day and, with
    // Monday to Friday on, forty a week.
    calendar.workingHours = {{8 * 60, 12 * 60}, {13 * 60, 17 * 60}};
    calendar.touch();
    calendar.OnSaveDocument(folder.filePath("office.cld"));
    session.setCalendarUsage({true, folder.filePath("office.cld"), plainDate({2024, 3, 4}), tuHour, 50});
}

// One step down and one to the right; all panes are painted anew.
void chartsScroll(benchmark::State& state) {
    QXUISession& session = newProject(manyJobs);
    if (state.range(0)) useCalendar(session);
    auto& frame = lastFrame<QXUIMultiViewFrm>(session);
    int step = 0;
    for (auto _ : state) {
        // Wraps at 9,900, so that at least 100 rows follow the top one. Row and time move by the
        // same step, which keeps to the diagonal that the jobs of newProject form.
        step = (step + 1) % (manyJobs - 100);
        frame.setTopRow(JobsRow, step);
        frame.setTimePosition(step);
        for (desktop::View* view : frame.GetViews())
            if (view->isVisible()) view->repaint();
    }
}

void chartsOpen(benchmark::State& state) {
    QXUISession& session = newProject(manyJobs);
    for (auto _ : state) {
        // The windows stay open from one iteration to the next, so the registration below fixes
        // their number at 10.
        session.openMultiview();
        QApplication::processEvents();
    }
}

void pertChartOpens(benchmark::State& state) {
    QXUISession& session = newProject(manyJobs);
    for (auto _ : state) {
        session.openPERT();
        QApplication::processEvents();
        // Closing is kept out of the measured time, and its events are handled before the next
        // chart opens.
        state.PauseTiming();
        session.GetFrames().back()->Destroy();
        QApplication::processEvents();
        state.ResumeTiming();
    }
}

void boxIsDragged(benchmark::State& state) {
    const int boxes = int(state.range(0));
    QXUISession& session = newProject(boxes);
    IQXProject& project = *session.getProject();
    for (int i = 0; i < boxes; ++i) { // with the links from the main job 1,000
        auto& arguments = project.addStatement(idJobOrderCC)->getArgs();
        arguments.getAt(firstJobArg)->setObject(project.getJobs().getAt(i));
        // Spreads the links over the chart: with 500 boxes job 0 is paired with job 13, and job
        // 100 with 713 % 500 = 213. No job is paired with itself while the number of boxes is
        // even, because 6 * i + 13 is odd.
        arguments.getAt(secondJobArg)->setObject(project.getJobs().getAt((i * 7 + 13) % boxes));
    }
    session.openPERT();
    auto& chart = dynamic_cast<CPERTChartView&>(*lastFrame<desktop::ChildFrame>(session).GetActiveView());
    CPERTVertex& box = *chart.getDiagram().findBox(project.getJobs().getAt(0));
    int step = 0;
    for (auto _ : state) {
        // Each step differs from the last, so the box moves in every iteration, within 200 to 599
        // across and 100 to 499 down.
        step = (step + 3) % 400;
        chart.moveBox(box, {200 + step, 100 + step});
        QApplication::processEvents();
    }
}

} // namespace

BENCHMARK(chartsScroll)->ArgName("calendar")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK(chartsOpen)->Iterations(10)->Unit(benchmark::kMillisecond);
BENCHMARK(pertChartOpens)->Unit(benchmark::kMillisecond);
BENCHMARK(boxIsDragged)->Arg(500)->Arg(manyJobs)->Unit(benchmark::kMillisecond);

int main(int argc, char** argv) {
    // A platform set from outside wins, so the charts can also be watched on a screen.
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
    // Takes out the benchmark library's own flags before the application sees the arguments.
    benchmark::Initialize(&argc, argv);
    QXUIApp app(argc, argv);
    desktop::InstallBoxes(std::make_unique<Silent>());
    app.start({});
    app.getFrame()->resize(1920, 1080);
    benchmark::RunSpecifiedBenchmarks();
    app.closeWorkspace();
    QApplication::processEvents();
}
