// The road of a sketch: draw, constrain, solve, undo, save, open.

#include "sketch/app/tests/support/SketchTest.h"

namespace {

class Road : public SketchTest {};

TEST_F(Road, ADrawnSegmentIsSolvedUndoneSavedAndOpened) {
    document->FindRunner(CreateSegment)->run(CreateSegment);
    document->DragMove(1, 1);
    document->DragEnd();
    document->DragEnd(); // without a move it isn't finished
    EXPECT_TRUE(document->HasTools());
    document->DragMove(4, 5);
    document->DragEnd();
    EXPECT_FALSE(document->HasTools());
    ASSERT_EQ(CollectChildLabels(document->GetSketchLabel()).size(), 1u);

    const TDF_Label segment = CollectChildLabels(document->GetSketchLabel()).front();
    const TDF_Label first = Part(segment, 0), last = Part(segment, 1);
    Constrain(TDataXtd_FIX, {first});
    Constrain(TDataXtd_DISTANCE, {first, last}, 10);
    document->Calculate();
    EXPECT_TRUE(boxes->said.empty()) << boxes->said.join("\n").toStdString();
    EXPECT_LT(At(first).Distance({1, 1}), 1e-6);
    EXPECT_NEAR(At(first).Distance(At(last)), 10, 1e-5);
    const QStringList solved = Outline(*document);

    document->Undo();
    EXPECT_LT(At(last).Distance({4, 5}), 1e-9);
    document->Redo();
    EXPECT_EQ(Outline(*document), solved);

    ASSERT_TRUE(document->DoSave(Path("road")));
    EXPECT_EQ(document->GetPathName(), Path("road.dpk"));
    EXPECT_FALSE(document->IsModified());
    CDPKTestDoc opened;
    ASSERT_TRUE(opened.OnOpenDocument(Path("road.dpk"))) << boxes->said.join("\n").toStdString();
    EXPECT_EQ(Outline(opened), solved);
    opened.Calculate();
    EXPECT_EQ(Outline(opened), solved);
}

} // namespace
