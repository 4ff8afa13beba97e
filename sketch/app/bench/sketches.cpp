// How long a sketch takes on its way to the solver and back.

#include "desktop/Application.h"
#include "sketch/app/CDPKTestDoc.h"
#include "sketch/app/texts.h"

#include <benchmark/benchmark.h>

namespace {

// Loose segments, each of which has to turn.
void AddSegments(CDPKTestDoc& document, int count) {
    CommandScope command(document);
    const CDPKTestConstrProp& horizontal = *FindConstraintType(horizontalCode);
    for (int i = 0; i < count; ++i) {
        // A grid with 100 segments in a row, 10 apart: number 250 starts at (500, 20) and ends at
        // (505, 21). The rise of 1 is what the horizontal constraint has to remove.
        const gp_Pnt2d start(10 * (i % 100), 10 * (i / 100)), end(start.X() + 5, start.Y() + 1);
        const TDF_Label label = document.CreateShapeLabel(document.GetSketchLabel(),
                                                          MakeSegmentEdge(start, end, document.GetSketchFace()), true);
        document.AddConstraint(horizontal, 0, {{GetLabelShape(label), GetLabelName(label)}}, false);
    }
    command.Commit();
}

void Calculate(benchmark::State& state) {
    CDPKTestDoc document;
    document.OnNewDocument();
    AddSegments(document, static_cast<int>(state.range(0)));
    for (auto _ : state) {
        document.Calculate();
        // Undo runs with the clock stopped, so its cost stays out of the result.
        state.PauseTiming();
        document.Undo();
        state.ResumeTiming();
    }
}
// Real time, because solving happens on a worker thread, and the CPU time measured by default is
// that of the main thread.
BENCHMARK(Calculate)->Arg(3000)->Arg(6000)->Unit(benchmark::kMillisecond)->UseRealTime();

// The solver's own part of it.
void SolveAlone(benchmark::State& state) {
    for (auto _ : state) {
        state.PauseTiming();
        const DPKContext context = DPKCreateContext(1e-6, 1e-6);
        for (int i = 0; i < state.range(0); ++i) {
            // The same grid as in AddSegments, so both results speak of equal geometry. The
            // direction (5, 1) leads from start to end, so both points lie on the line from the
            // beginning.
            const double start[] = {10.0 * (i % 100), 10.0 * (i / 100)}, end[] = {start[0] + 5, start[1] + 1};
            const double along[] = {5, 1};
            const DPKHandle line = DPKCreateLine(context, start, along);
            DPKCreateIncidence(context, DPKCreatePoint(context, start), line);
            DPKCreateIncidence(context, DPKCreatePoint(context, end), line);
            DPKCreateHorizontality(context, line);
        }
        state.ResumeTiming();
        DPKApplyChanges(context);
        state.PauseTiming();
        // Every round builds a context of its own, as a solved one would leave nothing to do.
        DPKRemoveContext(context);
        state.ResumeTiming();
    }
}
BENCHMARK(SolveAlone)->Arg(3000)->Arg(6000)->Unit(benchmark::kMillisecond);

} // namespace

int main(int argc, char** argv) {
    // Has to be set before the application object exists, because Qt chooses its platform plugin
    // while constructing it.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    desktop::Application application(argc, argv, "Tests", "Sketches", 4);
    AddSketchTexts();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
