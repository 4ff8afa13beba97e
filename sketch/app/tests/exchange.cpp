// Sketches through the solver's exchange file and back.

#include "sketch/app/tests/support/SketchTest.h"

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <Standard_Failure.hxx>

#include <QFile>

#include <map>

namespace {

// Exports sketches to the solver's own file, imports them into new or filled documents, and
// compares what comes back. Constraints are counted and shapes sorted by their description, since
// an import creates labels of its own and leaves splines out. Import and export also meet a
// running incremental solver, which must go on after success and be gone after a failure. Damaged
// files are imported as well, to see that the call returns and leaves a sketch that can be read.
class Exchange : public SketchTest {
protected:
    static int CountConstraints(const CDPKTestDoc& document) {
        int count = 0;
        for (const TDF_Label& label : CollectChildLabels(document.GetSketchLabel()))
            count += !GetLabelConstraint(label).IsNull();
        return count;
    }
};

TEST_F(Exchange, EveryKindComesBackAndStillHolds) {
    FillSketch();
    document->Calculate();
    ASSERT_TRUE(document->ExportTo(Path("all.dkx")));
    const QString lost = ".\nSplines left out: 1. Such a file keeps only their points.";
    const QString kept = ".\nSegments and arcs are kept as whole lines and circles, their ends as points";
    EXPECT_EQ(boxes->said, QStringList("Model was successfully exported" + kept + lost));

    CDPKTestDoc imported;
    ASSERT_TRUE(imported.OnNewDocument());
    ASSERT_TRUE(imported.ImportFrom(Path("all.dkx")));
    EXPECT_EQ(boxes->said.back(), "Model was successfully imported" + lost);
    // The ends of segments and arcs come as points with incidences of their own: two for each of five segments and
    // arcs.
    EXPECT_EQ(CountConstraints(imported), CountConstraints(*document) + 2 * 5);
    // Counts shapes by the part of their description after the first ": ". Labels without a
    // description are passed over, and asking for a kind that isn't there gives 0.
    std::map<QString, int> kinds;
    for (const TDF_Label& label : CollectChildLabels(imported.GetSketchLabel()))
        if (const QString text = imported.DescribeLabel(label); !text.isEmpty()) ++kinds[text.section(": ", 1)];
    EXPECT_EQ(kinds["Hyperbola"], 1);
    EXPECT_EQ(kinds["Parabola"], 1);
    EXPECT_EQ(kinds["Ellipse"], 2);
    EXPECT_EQ(kinds["Spline"], 0) << "splines don't come back";
    EXPECT_EQ(imported.GetRigidSetChoices().size(), 1u);

    imported.Calculate();
    // Still just the messages of the export and the import, so solving had nothing to complain
    // about.
    EXPECT_EQ(boxes->said.size(), 2) << boxes->said.back().toStdString();
    imported.Undo();
    // The first Undo takes back the solving if that left a step, and otherwise the import itself,
    // so a second one may not be there.
    if (imported.CanUndo()) imported.Undo();
    EXPECT_TRUE(CollectChildLabels(imported.GetSketchLabel()).empty()) << "the import is one step";
}

TEST_F(Exchange, IncrementalSolvingGoesOnAfterAnImport) {
    AddSegment({0, 0}, {3, 4});
    ASSERT_TRUE(document->ExportTo(Path("segment.dkx")));
    document->SetIncremental(true);
    ASSERT_TRUE(document->ImportFrom(Path("segment.dkx")));
    EXPECT_TRUE(document->IsIncremental());
    // Three for each segment, a line and two ends: those drawn here and those imported.
    EXPECT_EQ(document->GetSolver()->GetAdapter().GetGeometryCount(), 6);
}

TEST_F(Exchange, NoSolverOutlivesAFailure) {
    const TDF_Label segment = AddSegment({0, 0}, {3, 4});
    ASSERT_TRUE(document->ExportTo(Path("segment.dkx")));
    Constrain(TDataXtd_DISTANCE, {Part(segment, 0), Part(segment, 1)}, 10);
    document->SetIncremental(true);
    // An edge that leaves the sketch's plane can't be given to a solver.
    const TDF_Label upright = document->AddShapeLabel(
        document->GetSketchLabel(), BRepBuilderAPI_MakeEdge(gp_Pnt(0, 0, 0), gp_Pnt(0, 0, 1)).Edge(), "Upright", false);
    EXPECT_THROW(document->ImportFrom(Path("segment.dkx")), Standard_Failure);
    EXPECT_FALSE(document->IsIncremental());
    EXPECT_FALSE(document->GetSolver());
    // The edge is still there, so whatever has to build a solver fails again, and none may be left
    // half filled.
    EXPECT_THROW(document->ExportTo(Path("segment.dkx")), Standard_Failure);
    EXPECT_THROW(document->SetIncremental(true), Standard_Failure);
    EXPECT_FALSE(document->IsIncremental());
    EXPECT_FALSE(document->GetSolver());

    // Empties the label, so that the sketch can be given to a solver again.
    upright.ForgetAllAttributes();
    // From (-3, -4) to (3, 4) it is 10, just what the constraint asks. Calculate therefore has to
    // run without a failure and leave the length alone.
    document->EditVertex(Part(segment, 0), {-3, -4}, "moved");
    document->Calculate();
    EXPECT_NEAR(At(Part(segment, 0)).Distance(At(Part(segment, 1))), 10, 1e-5);
}

TEST_F(Exchange, WhatIsNoModelChangesNothing) {
    AddSegment({0, 0}, {3, 4});
    const QStringList before = Outline(*document);
    EXPECT_FALSE(document->ImportFrom(Path("missing.dkx")));
    FillSketch();
    ASSERT_TRUE(document->ExportTo(Path("good.dkx")));
    QFile file(Path("good.dkx"));
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QByteArray good = file.readAll();
    file.close();
    for (int round = 0; round < 300; ++round) {
        // Even rounds cut the file, from nothing at round 0 to half at 150 and nearly the whole at
        // 298. Odd rounds keep the length and change up to three bytes, at places computed from
        // the round, so that each can be repeated.
        QByteArray bytes = round % 2 ? good : good.left(good.size() * round / 300);
        for (int i = 0; round % 2 && i < 3; ++i)
            bytes[(round * 7919 + i * 104729) % bytes.size()] = static_cast<char>(round * 31 + i);
        QFile damaged(Path("damaged.dkx"));
        ASSERT_TRUE(damaged.open(QIODevice::WriteOnly));
        damaged.write(bytes);
        damaged.close();
        CDPKTestDoc other;
        ASSERT_TRUE(other.OnNewDocument());
        // The answer is left open, as a change may do no harm. Reading the outline afterwards
        // shows that whatever was imported can be used.
        other.ImportFrom(Path("damaged.dkx"));
        Outline(other);
    }
    EXPECT_FALSE(document->ExportTo(Path("missing/x.dkx")));
    EXPECT_EQ(boxes->said.back(), "Can not export model");
}

} // namespace
