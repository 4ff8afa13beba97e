// From an empty window to a solved sketch in a file and back, by mouse and keys.

#include "sketch/app/commands.h"
#include "sketch/program/tests/support/ProgramTest.h"

namespace {

class Road : public ProgramTest {
protected:
    // Leaves one path in the test's temporary folder as the whole of boxes->files. It stays there
    // until the next call, so the save and the later open in the first test both work on road.dpk.
    void Answer(const char* file) { boxes->files = {folder.filePath(QString::fromLatin1(file))}; }
};

TEST_F(Road, DrawConstrainCalculateDragSaveReopen) {
    Do(CreateSegment);
    Click(-10, 0);
    Click(15, 5);
    ASSERT_EQ(CountObjects(), 1u);
    const TDF_Label segment = Object(0), first = Part(segment, 0), last = Part(segment, 1);
    EXPECT_LT(At(last).Distance({15, 5}), 1e-9);

    Constrain(TDataXtd_FIX, {first});
    // The clicks left the ends about 25.5 apart (25² + 5² = 650). As first is fixed, a distance of
    // 30 can be met only by moving last.
    Constrain(TDataXtd_DISTANCE, {first, last}, 30);
    QTest::keyClick(&View(), Qt::Key_F5);
    EXPECT_NEAR(At(first).Distance(At(last)), 30, 1e-5);

    const gp_Pnt2d end = At(last);
    // The target is about 22.4 from first, not 30, so a plain drag follows the mouse and not the
    // constraint. Undo must then bring back the solved place.
    Drag(end.X(), end.Y(), 0, 20);
    EXPECT_LT(At(last).Distance({0, 20}), 1e-6);
    QTest::keyClick(&View(), Qt::Key_Z, Qt::ControlModifier);
    EXPECT_LT(At(last).Distance(end), 1e-9);

    Answer("road.dpk");
    QTest::keyClick(&View(), Qt::Key_S, Qt::ControlModifier);
    EXPECT_TRUE(QFile::exists(boxes->files.back()));
    Do(desktop::FileClose);
    Settle();
    EXPECT_TRUE(Main().GetFrames().empty());
    QTest::keyClick(&Main(), Qt::Key_O, Qt::ControlModifier);
    Settle();
    // The segment and its two constraints are all children of the sketch label. Labels taken
    // before the close belong to the old document, so they are looked up anew.
    ASSERT_EQ(CountObjects(), 3u);
    EXPECT_LT(At(Part(Object(0), 1)).Distance(end), 1e-9);
    EXPECT_TRUE(View().GetMapping().VisiblePart().Contains(end.XY())) << "it comes into view";

    Answer("road.cpp");
    Do(RecordScriptCommand);
    Do(RecordScriptCommand);
    EXPECT_GT(QFileInfo(boxes->files.back()).size(), 500);
    EXPECT_TRUE(boxes->said.empty()) << boxes->said.join("\n").toStdString();

    Answer("road.dkx");
    Do(ExportExchangeFile);
    Do(desktop::FileNew);
    Settle();
    Do(ImportExchangeFile);
    EXPECT_EQ(boxes->said.join("; ").toStdString(),
              "Model was successfully exported.\nSegments and arcs are kept as whole lines and circles, their ends as "
              "points.; Model was successfully imported");
    // The segment comes back as a line and two points, which makes three.
    EXPECT_GE(CountObjects(), 3u);
}

TEST_F(Road, ADrawingImportedIntoAnEmptySketchComesIntoView) {
    Add(MakeSegmentEdge({9000, 9000}, {9100, 9050}, Sketch().GetSketchFace()));
    Answer("far.dkx");
    Do(ExportExchangeFile);
    Do(desktop::FileNew);
    Settle();
    Do(ImportExchangeFile);
    ASSERT_GE(CountObjects(), 1u);
    EXPECT_TRUE(View().GetMapping().VisiblePart().Contains({9000, 9000}));
    EXPECT_TRUE(View().GetMapping().VisiblePart().Contains({9100, 9050}));
}

TEST_F(Road, ReadingAFileAgainAsksBeforeChangesAreLost) {
    Add(MakeVertex({1, 2}, Face()));
    Answer("plan.dpk");
    Do(desktop::FileSave);
    Add(MakeVertex({3, 4}, Face()));
    QFile file(boxes->files.back()); // somebody else saves it, too
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    // Five seconds ahead makes the file newer than the save above, however coarse the clock of the
    // file system is. The content stays that of the save, with one vertex.
    ASSERT_TRUE(file.setFileTime(QDateTime::currentDateTime().addSecs(5), QFileDevice::FileModificationTime));
    file.close();

    // No keeps both vertices, Yes goes back to the one in the file. Each question adds an entry to
    // said.
    boxes->answers = {desktop::BoxAnswer::No, desktop::BoxAnswer::Yes};
    Do(ReloadCommand);
    EXPECT_EQ(CountObjects(), 2u);
    Do(ReloadCommand);
    EXPECT_EQ(CountObjects(), 1u);
    EXPECT_EQ(boxes->said.size(), 2);

    Add(MakeVertex({3, 4}, Face()));
    Do(desktop::FileSave);
    EXPECT_EQ(boxes->said.size(), 2) << "what the other saved is in the sketch";
    EXPECT_FALSE(Sketch().IsModified());
}

TEST_F(Road, ADragUnderConstraintsKeepsEveryLengthAndIsOneStep) {
    const TDF_Label segment = Add(MakeSegmentEdge({0, 0}, {10, 0}, Sketch().GetSketchFace()));
    const TDF_Label first = Part(segment, 0), last = Part(segment, 1);
    Constrain(TDataXtd_FIX, {first});
    Constrain(TDataXtd_DISTANCE, {first, last}, 10);
    Do(IncrementalSolving);
    Do(MoveUnderconstrained);
    ASSERT_TRUE(Sketch().MovesUnderConstraints());
    Move(10, 0);
    Press(10, 0);
    // The mouse runs along a circle of radius 10 about first, up to 1 radian, so every target
    // agrees with the fixed length.
    for (int i = 1; i <= 20; ++i) {
        const double angle = 0.05 * i;
        Move(10 * std::cos(angle), 10 * std::sin(angle));
        EXPECT_NEAR(At(first).Distance(At(last)), 10, 1e-5);
    }
    // The last move may come with the release.
    Release(10 * std::cos(1.2), 10 * std::sin(1.2));
    EXPECT_LT(At(last).Distance({10 * std::cos(1.2), 10 * std::sin(1.2)}), 1e-3);
    EXPECT_FALSE(Sketch().HasTools());
    Do(desktop::EditUndo);
    EXPECT_LT(At(last).Distance({10, 0}), 1e-9);

    Press(10, 0);
    Move(9, 3);
    // Escape ends the drag while the button is still down, so the release that follows must
    // neither move the end nor leave a command open.
    QTest::keyClick(&View(), Qt::Key_Escape);
    Release(9, 3);
    EXPECT_LT(At(last).Distance({10, 0}), 1e-9);
    EXPECT_FALSE(Sketch().HasOpenCommand());
}

} // namespace
