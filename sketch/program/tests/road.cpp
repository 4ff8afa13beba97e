// From an empty window to a solved sketch in a file, by mouse and keys.

#include "sketch/program/tests/support/ProgramTest.h"

#include "sketch/app/commands.h"

namespace {

class Road : public ProgramTest {};

TEST_F(Road, DrawConstrainCalculateDragSave) {
    Do(CreateSegment);
    Click(-10, 0);
    Click(15, 5);
    ASSERT_EQ(CountObjects(), 1u);
    const TDF_Label segment = Object(0), first = Part(segment, 0), last = Part(segment, 1);
    EXPECT_LT(At(last).Distance({15, 5}), 1e-9);
    EXPECT_FALSE(Sketch().HasTools());

    Click(-10, 0);
    EXPECT_TRUE(IsLit(first));
    Constrain(TDataXtd_FIX, {first});
    Constrain(TDataXtd_DISTANCE, {first, last}, 30);
    QTest::keyClick(&View(), Qt::Key_F5);
    EXPECT_NEAR(At(first).Distance(At(last)), 30, 1e-5);

    const gp_Pnt2d end = At(last);
    Drag(end.X(), end.Y(), 0, 20);
    EXPECT_LT(At(last).Distance({0, 20}), 1e-6);
    QTest::keyClick(&View(), Qt::Key_Z, Qt::ControlModifier);
    EXPECT_LT(At(last).Distance(end), 1e-9);

    boxes->file = folder.filePath("road.dpk");
    QTest::keyClick(&View(), Qt::Key_S, Qt::ControlModifier);
    EXPECT_TRUE(QFile::exists(boxes->file));
    EXPECT_TRUE(boxes->said.empty()) << boxes->said.join("\n").toStdString();
}

} // namespace
