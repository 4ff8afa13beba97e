/*
 * Fills a sketch with the gallery of constraints and saves two pictures of the main window, before
 * and after grid and quick constraint commands.
 */
#include "sketch/program/tests/support/ProgramTest.h"
#include "sketch/app/commands.h"
class Scratch : public ProgramTest {};
static void Shot(const char* name) { QTest::qWait(100); desktop::Application::Get().GetMainFrame()->grab().save(QString("/tmp/shot_%1.png").arg(name)); }
TEST_F(Scratch, Gallery) {
    FillGallery();
    Shot("gallery");
    Do(ShowQuickConstraints);
    Do(RectangularGridLines);
    Settle();
    Do(FitAll);
    Move(30, 30);
    Shot("grid");
}
