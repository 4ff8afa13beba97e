// The solver works on a thread of its own while the program goes on.

#include "sketch/app/tests/support/SketchTest.h"

#include <QTimer>

namespace {

class Worker : public SketchTest {
protected:
    // A sketch that takes a while, on any machine: a long chain of tangent circles and lines.
    void FillSlowly() {
        TDF_Label last;
        for (int i = 0; i < 2000; ++i) {
            const TDF_Label circle = Add(MakeCircleEdge({5.0 * i, i % 7 * 1.0}, 2, 0, 2 * pi, Face(*document)), false);
            const TDF_Label ellipse =
                Add(MakeEllipseArcEdge({5.0 * i, 10 + i % 5 * 1.0}, 3, 2, 0.1 * i, 0, 2 * pi, Face(*document)), false);
            Constrain(TDataXtd_TANGENT, {circle, ellipse});
            // Ties this pair to the one before. The first pair has none, so 2000 pairs get 2000 +
            // 1999 = 3999 tangencies.
            if (!last.IsNull()) Constrain(TDataXtd_TANGENT, {last, circle});
            last = ellipse;
        }
    }
};

TEST_F(Worker, StopLeavesTheSketchAndSaysNothing) {
    FillSlowly();
    const QStringList before = Outline(*document);
    bool wasBusy = false;
    // Fires when events are handled next, which is inside Calculate below; wasBusy proves that it
    // ran while the solver was at work. Calculate and StartTool have to leave the sketch as it is,
    // and StopSolver comes last because the checks before it need a busy document.
    QTimer::singleShot(0, [&] {
        wasBusy = document->IsBusy();
        desktop::CommandState stop, undo, calculate;
        document->FindUpdater(StopSolving)->update(StopSolving, stop);
        document->FindUpdater(desktop::EditUndo)->update(desktop::EditUndo, undo);
        document->FindUpdater(CalculateCommand)->update(CalculateCommand, calculate);
        EXPECT_TRUE(stop.enabled);
        EXPECT_FALSE(undo.enabled);
        EXPECT_FALSE(calculate.enabled);
        document->Calculate();
        document->StartTool(nullptr);
        document->StopSolver();
    });
    document->Calculate();
    EXPECT_TRUE(wasBusy);
    EXPECT_FALSE(document->IsBusy());
    EXPECT_EQ(Outline(*document), before);
    EXPECT_TRUE(boxes->said.isEmpty()) << boxes->said.join("\n").toStdString();
}

TEST_F(Worker, AClosedDocumentWaitsForItsSolver) {
    FillSlowly();
    // Closing comes from inside Calculate, whose call is still open at that moment and goes on
    // with the document afterwards.
    QTimer::singleShot(0, [&] { document->OnCloseDocument(); });
    document->Calculate();
    EXPECT_FALSE(document->GetData().IsNull()) << "the command came back to a living sketch";
}

} // namespace
