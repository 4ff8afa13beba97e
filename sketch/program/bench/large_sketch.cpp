// A window with 10,000 segments: what the user waits for.

#include "sketch/adapter/shapes.h"
#include "sketch/app/CDPKTestDoc.h"
#include "sketch/program/CDPKTest2DView.h"
#include "sketch/program/CMainFrame.h"
#include "sketch/program/CSplittedChildFrame.h"
#include "sketch/program/bench/MeasureWindow.h"
#include "sketch/program/program_commands.h"

#include <QMouseEvent>
#include <QTest>

namespace {

// Looked up at each call; the active frame must be that of a sketch, as the cast isn't checked.
CDPKTest2DView& View() {
    return *static_cast<CSplittedChildFrame*>(desktop::Application::Get().GetMainFrame()->GetActiveFrame())
                ->Get2DView();
}

// From sketch coordinates to whole pixels, by the mapping of the moment.
QPoint Pixel(double x, double y) {
    const gp_XY pixel = View().GetMapping().ToWindow({x, y});
    return {qRound(pixel.X()), qRound(pixel.Y())};
}

void FillWindow(CDPKTestApp& program) {
    auto& sketch = static_cast<CDPKTestDoc&>(*View().GetDocument());
    // All 10,000 segments are made within one command, which is committed once at the end.
    CommandScope command(sketch);
    // Segments lie 3 apart and are 2 wide and 1 high, so they never touch. The one for i = 50 and
    // j = 50 runs from (150, 150) to (152, 151); the places used below rest on this layout.
    for (int i = 0; i < 100; ++i)
        for (int j = 0; j < 100; ++j)
            sketch.CreateShapeLabel(
                sketch.GetSketchLabel(),
                MakeSegmentEdge({3.0 * i, 3.0 * j}, {3.0 * i + 2, 3.0 * j + 1}, sketch.GetSketchFace()), true);
    command.Commit();
    QTest::qWait(100);
    program.Execute(FitAll);
    // The first picture is painted here, so that its cost isn't counted in a benchmark.
    View().grab();
}

void RepaintAfterZoom(benchmark::State& state) {
    for (auto _ : state) {
        // Without it the view could show again what it had drawn before.
        View().RedrawAll();
        benchmark::DoNotOptimize(View().grab());
    }
}

void Hover(benchmark::State& state) {
    bool there = false;
    for (auto _ : state) {
        // Both places are the middle of a segment, (31, 30.5) for i = j = 10 and (151, 150.5) for
        // i = j = 50. Going to and fro puts another one under the pointer at each turn.
        View().GetContext().MoveTo(View().GetMapping().ToWindow({there ? 31.0 : 151.0, there ? 30.5 : 150.5}));
        there = !there;
        benchmark::DoNotOptimize(View().grab());
    }
}

void Pick(benchmark::State& state) {
    // The search alone: the place stays the same and no picture is taken.
    for (auto _ : state) View().GetContext().MoveTo(View().GetMapping().ToWindow({151, 150.5}));
}

void SelectAllAndClear(benchmark::State& state) {
    const auto drag = [](const QPointF& from, const QPointF& to) {
        // Both button arguments follow Qt's rules: a move has no button of its own but one held,
        // and at a release the button is no longer held.
        const auto send = [](QEvent::Type type, const QPointF& place, Qt::MouseButton button, Qt::MouseButtons held) {
            QMouseEvent event(type, place, View().mapToGlobal(place), button, held, Qt::NoModifier);
            QCoreApplication::sendEvent(&View(), &event);
        };
        send(QEvent::MouseButtonPress, from, Qt::LeftButton, Qt::LeftButton);
        send(QEvent::MouseMove, to, Qt::NoButton, Qt::LeftButton);
        send(QEvent::MouseButtonRelease, to, Qt::LeftButton, Qt::NoButton);
        benchmark::DoNotOptimize(desktop::Application::Get().GetMainFrame()->grab());
    };
    for (auto _ : state) {
        // The segments reach from (0, 0) to (299, 298), so this rectangle holds them all. The
        // second drag begins and ends at one empty place, a mere click that clears the selection.
        // Each turn thus takes two pictures of the main window.
        drag(Pixel(-20, -20), Pixel(320, 320));
        drag(Pixel(-20, -20), Pixel(-20, -20));
    }
}

// Of one moved end, up to the new picture.
void UndoAndRedo(benchmark::State& state) {
    auto& sketch = static_cast<CDPKTestDoc&>(*View().GetDocument());
    // Set only where it differs from what this run asks for.
    if (sketch.IsIncremental() != bool(state.range(0))) sketch.SetIncremental(state.range(0));
    const TDF_Label end = CollectChildLabels(CollectChildLabels(sketch.GetSketchLabel())[5050]).back();
    // The edit to be undone and redone, made outside the timed loop. As each turn ends with the
    // redo, the next one starts from the same state.
    sketch.EditVertex(end, sketch.GetLabelPoint2d(end).XY() + gp_XY(0.5, 0.5), GetLabelName(end));
    for (auto _ : state) {
        sketch.Undo();
        benchmark::DoNotOptimize(desktop::Application::Get().GetMainFrame()->grab());
        sketch.Redo();
        benchmark::DoNotOptimize(desktop::Application::Get().GetMainFrame()->grab());
    }
}

BENCHMARK(RepaintAfterZoom)->Unit(benchmark::kMillisecond);
BENCHMARK(Hover)->Unit(benchmark::kMillisecond);
BENCHMARK(Pick)->Unit(benchmark::kMillisecond);
BENCHMARK(SelectAllAndClear)->Unit(benchmark::kMillisecond);
// Runs twice, with incremental solving off and on.
BENCHMARK(UndoAndRedo)->ArgName("incremental")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

} // namespace

int main(int argc, char** argv) { MeasureWindow(argc, argv, FillWindow); }
