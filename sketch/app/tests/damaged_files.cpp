// Files that aren't what they should be are refused or repaired, and never end the program.

#include "sketch/app/tests/support/SketchTest.h"

#include <BRep_Builder.hxx>
#include <QFile>
#include <TDF_Reference.hxx>
#include <TDF_TagSource.hxx>
#include <TDataStd_Real.hxx>

#include <random>

namespace {

// Spoils saved sketches, or the sketch before it is saved, and checks what opening makes of them.
// The good bytes come from a filled sketch saved by the fixture's document; tests cut or alter a
// copy, write it under another name and open it in a new document. Opening counts as success only
// when describing and solving the sketch return as well. What the program tells the user gathers
// in boxes->said, whose order the tests rely on.
class DamagedFiles : public SketchTest {
protected:
    QByteArray Saved() {
        FillSketch();
        EXPECT_TRUE(document->DoSave(Path("good.dpk")));
        QFile file(Path("good.dpk"));
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        return file.readAll();
    }

    // The file is closed when the function returns, so its bytes are on disk before Opens reads
    // them. A failed ASSERT leaves just this function; the calling test goes on.
    void Write(const char* name, const QByteArray& bytes) {
        QFile file(Path(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(bytes);
    }

    // Opens the file and, where that works, uses the sketch.
    bool Opens(const char* name) {
        CDPKTestDoc opened;
        if (!opened.OnOpenDocument(Path(name))) return false;
        // The results are dropped on purpose: damage that the reader let through must still not
        // bring down the description or the solver.
        Outline(opened);
        opened.Calculate();
        return true;
    }
};

TEST_F(DamagedFiles, CutAndChangedBytes) {
    const QByteArray good = Saved();
    // Without this, a file that can't be opened even when whole would make the refusals below pass
    // for the wrong reason.
    ASSERT_TRUE(Opens("good.dpk")) << boxes->said.join("\n").toStdString();
    // Gives about 60 cuts whatever the size: 6000 bytes make steps of 101, from 0 to 5959. The
    // added 1 keeps the step above zero for files of less than 60 bytes.
    for (int length = 0; length < good.size(); length += 1 + static_cast<int>(good.size()) / 60) {
        Write("cut.dpk", good.left(length));
        EXPECT_FALSE(Opens("cut.dpk")) << length;
    }
    // A fixed seed repeats the same changes on each run, so a failing round can be found again.
    std::mt19937 random(11);
    int opened = 0;
    for (int round = 0; round < 250; ++round) {
        QByteArray bytes = good;
        for (int i = 0; i < 3; ++i) bytes[static_cast<int>(random() % bytes.size())] = static_cast<char>(random());
        Write("changed.dpk", bytes);
        // Either answer is fine for a single round; what counts is that the call returns.
        opened += Opens("changed.dpk");
    }
    EXPECT_GT(opened, 0) << "some changes do no harm";
    EXPECT_TRUE(Opens("good.dpk"));
}

TEST_F(DamagedFiles, WhatIsWrongIsTold) {
    Write("text.dpk", "This is a text.");
    Write("empty.dpk", "");
    EXPECT_FALSE(Opens("missing.dpk"));
    EXPECT_FALSE(Opens("text.dpk"));
    EXPECT_FALSE(Opens("empty.dpk"));
    // One message for each refusal, in the order of the calls. It must be an ASSERT because the
    // next lines index the list.
    ASSERT_EQ(boxes->said.size(), 3);
    EXPECT_EQ(boxes->said[0], "Unknown document:\n" + Path("missing.dpk"));
    EXPECT_TRUE(boxes->said[1].endsWith(Path("text.dpk") + "\nThe file is damaged, or it is no sketch."));
}

TEST_F(DamagedFiles, NoArcTurnsForEver) {
    for (const double turns : {0.5, 1.0, 1.01, 160'000.0}) {
        TopoDS_Edge arc = MakeCircleEdge({20, 0}, 5, 0, 1, Face(*document));
        // Overwrites the range of the finished edge, without moving its vertices: 0.5 gives half a
        // circle, 1.01 a little more than a whole one.
        BRep_Builder().Range(arc, 0, turns * 2 * pi);
        document->OnNewDocument();
        Add(arc);
        ASSERT_TRUE(document->OnSaveDocument(Path("turning.dpk")));
        EXPECT_EQ(Opens("turning.dpk"), turns <= 1) << turns;
    }
}

TEST_F(DamagedFiles, IncompleteSketchesAreRepaired) {
    const TDF_Label sketch = document->GetSketchLabel();
    const TopoDS_Face& face = Face(*document);
    const TDF_Label spline = AddSpline({{0, 0}, {2, 3}, {5, 1}});
    Part(spline, 0).ForgetAttribute(TDataStd_Real::GetID());
    Part(spline, 1).ForgetAttribute(TDataStd_Real::GetID());
    // Ends that are no longer those of the arc.
    const TDF_Label arc = Add(MakeCircleEdge({20, 0}, 5, 1, 2, face));
    // The new vertex has the same place but is another shape, so IsSame with the vertex in the
    // arc's edge fails until opening joins them again.
    BuildGenerated(Part(arc, 0), MakeVertex(At(Part(arc, 0)), face));
    // A set within itself, and a member that is gone.
    document->CreateRigidSet();
    const TDF_Label set = CollectChildLabels(sketch).back();
    TDF_Reference::Set(TDF_TagSource::NewChild(set), set);
    TDF_Reference::Set(TDF_TagSource::NewChild(set), TDF_TagSource::NewChild(sketch));
    TDF_Reference::Set(TDF_TagSource::NewChild(set), arc);
    ASSERT_TRUE(document->DoSave(Path("incomplete.dpk")));

    CDPKTestDoc opened;
    ASSERT_TRUE(opened.OnOpenDocument(Path("incomplete.dpk")));
    // A repair has to be saved, but there is no step back to the broken state.
    EXPECT_TRUE(opened.IsModified());
    EXPECT_FALSE(opened.CanUndo());
    const std::vector<TDF_Label> objects = CollectChildLabels(opened.GetSketchLabel());
    ASSERT_EQ(objects.size(), 3u);
    const std::vector<CDPKTestWeightedPoint> points = GetSplinePoints(objects[0], opened.GetSketchFace());
    EXPECT_EQ(points[0].key, 0);
    // The lost keys come back as 0 and 1 * splineKeyStep, below the 3 * 1024 of the third point,
    // so the order of the points holds.
    EXPECT_EQ(points[1].key, 1024);
    EXPECT_EQ(points[2].key, 3072);
    // Of the references to the set itself, to the empty label and to the arc, the arc remains.
    EXPECT_EQ(CollectChildLabels(objects[2]).size(), 1u);
    opened.SetIncremental(true);
    EXPECT_TRUE(CollectVertices(GetLabelShape(objects[1]))[0].IsSame(GetLabelShape(Part(objects[1], 0))));
}

} // namespace
