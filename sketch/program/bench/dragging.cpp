// Dragging a truss of 300 points under its constraints, from the mouse to the picture.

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

constexpr int points = 300;

// The casts aren't checked: a sketch's frame must be the active one.
CSplittedChildFrame& Frame() {
    return *static_cast<CSplittedChildFrame*>(desktop::Application::Get().GetMainFrame()->GetActiveFrame());
}

void SendMouse(QEvent::Type type, const gp_XY& place, Qt::MouseButton button) {
    CDPKTest2DView& view = *Frame().Get2DView();
    // The place is in sketch coordinates and is mapped anew for each event, so it stays right
    // after the view was fitted.
    const gp_XY at = view.GetMapping().ToWindow(place);
    const QPointF pixel(at.X(), at.Y());
    QMouseEvent event(type, pixel, view.mapToGlobal(pixel), button, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(&view, &event);
}

void FillWindow(CDPKTestApp& program) {
    auto& sketch = static_cast<CDPKTestDoc&>(*Frame().GetDocument());
    std::vector<TDF_Label> labels;
    for (int i = 0; i < points; ++i)
        labels.push_back(sketch.CreateShapeLabel(sketch.GetSketchLabel(),
                                                 MakeVertex({2.0 * i, i % 2 * 3.0}, sketch.GetSketchFace()), false));
    const auto constrain = [&](TDataXtd_ConstraintEnum code, const std::vector<TDF_Label>& objects, double value) {
        std::vector<ConstraintArgument> arguments;
        for (const TDF_Label& object : objects) arguments.push_back({GetLabelShape(object), GetLabelName(object)});
        sketch.AddConstraint(*FindConstraintType(code), value, arguments);
    };
    constrain(TDataXtd_FIX, {labels.front()}, 0);
    // Each point is tied to the next two, which makes a chain of triangles. That gives 299 + 298 =
    // 597 distances; with the first point fixed, 600 coordinates less 2 and 597 leave one freedom,
    // to turn about that point. The values are measured from the points as they lie, so all
    // constraints hold at the start.
    for (int i = 0; i < points; ++i)
        for (const int next : {i + 1, i + 2})
            if (next < points)
                constrain(TDataXtd_DISTANCE, {labels[i], labels[next]},
                          sketch.GetLabelPoint2d(labels[i]).Distance(sketch.GetLabelPoint2d(labels[next])));
    // Lets the event loop run, so that what is pending is done before the view is fitted.
    QTest::qWait(100);
    program.Execute(FitAll);
    program.Execute(IncrementalSolving);
    program.Execute(MoveUnderconstrained);
}

void DragStep(benchmark::State& state) {
    // The last point, at (598, 3), where the press has to find it.
    const gp_XY end(2.0 * (points - 1), (points - 1) % 2 * 3.0);
    SendMouse(QEvent::MouseButtonPress, end, Qt::LeftButton);
    int step = 0;
    for (auto _ : state) {
        ++step;
        // No step repeats a place, so each gives the solver a new aim: the first is (597.9, 34),
        // the 200th (578, 233).
        SendMouse(QEvent::MouseMove, end + gp_XY(-0.1 * step, 30 + step), Qt::NoButton);
        // Painting the whole frame is part of the time taken.
        benchmark::DoNotOptimize(Frame().grab());
    }
    SendMouse(QEvent::MouseButtonRelease, end, Qt::LeftButton);
}

// The count is fixed because the path depends on it: each run drags equally far.
BENCHMARK(DragStep)->Unit(benchmark::kMillisecond)->Iterations(200);

} // namespace

int main(int argc, char** argv) { MeasureWindow(argc, argv, FillWindow); }
