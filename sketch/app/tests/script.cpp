// A recorded script is compiled and run, and comes to the same places.

#include "sketch/app/tests/support/SketchTest.h"

#include <QFile>
#include <QProcess>

#include <algorithm>

namespace {

// Records work on a sketch as a C++ program for the solver, builds and runs that program, and
// compares the points it prints with those in the sketch. A test records between RecordScript and
// EndScript, and Run may only follow the latter, when the file is complete. Run adds the printing
// to the script, and ExpectSamePoints pairs the output with the sketch regardless of order. Two
// tests look at the recording itself instead, at its text and at files that can't be written.
class Script : public SketchTest {
protected:
    static QString Read(const QString& path) {
        QFile file(path);
        // A file that doesn't open fails the test but doesn't end it, and the text is then empty.
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        return QString::fromUtf8(file.readAll());
    }

    // Runs the script and answers where its points are at the end.
    std::vector<gp_Pnt2d> Run(const QString& path) {
        QString text = Read(path);
        text.prepend("#include <cstdio>\n");
        // The points have to be printed before the context that owns them is removed, so the loop
        // goes in front of that call. The search text must match the recorder's line to the space,
        // or nothing is printed and Run answers no places. Seventeen significant digits carry a
        // double through text without loss.
        text.replace(
            "  DPKRemoveContext( ctx );",
            "  for (DPKHandle p = DPKGetFirstObject(ctx, DPK_POINT, 0); p; p = DPKGetNextObject(ctx, DPK_POINT, 0, "
            "p))\n"
            "    std::printf(\"%.17g %.17g\\n\", DPKGetObjectParam(ctx, p, 0), DPKGetObjectParam(ctx, p, 1));\n"
            "  DPKRemoveContext( ctx );");
        // The changed text replaces the recorded script, so a test that wants to see the original
        // has to read it before Run.
        QFile file(path);
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(text.toUtf8());
        // Closing writes out what is still buffered, which the compiler needs to find in the file.
        file.close();
        const QString program = path + ".run";
        QProcess process;
        // Compilers report errors on the error channel. Merged, they reach the failure message
        // below through readAll.
        process.setProcessChannelMode(QProcess::MergedChannels);
        QStringList arguments = QProcess::splitCommand(QStringLiteral(COMPILE_FLAGS));
        // The library comes after the source, because linkers commonly take from an archive only
        // what is already asked for.
        arguments << "-std=c++20"
                  << "-w"
                  << "-I" << SOLVER_HEADERS << path << SOLVER_LIBRARY << "-o" << program;
        process.start(COMPILER, arguments);
        // -1 waits without a limit, where the default would give up after 30 seconds.
        process.waitForFinished(-1);
        EXPECT_EQ(process.exitCode(), 0) << process.readAll().toStdString();
        process.start(program, {});
        process.waitForFinished(-1);
        EXPECT_EQ(process.exitCode(), 0) << "not solved";
        std::vector<gp_Pnt2d> places;
        // Each line holds x and y with a space between, as the inserted printf writes them.
        for (const QString& line : QString::fromLatin1(process.readAll()).split('\n', Qt::SkipEmptyParts))
            places.emplace_back(line.section(' ', 0, 0).toDouble(), line.section(' ', 1, 1).toDouble());
        return places;
    }

    void CollectPoints(const TDF_Label& label, std::vector<gp_Pnt2d>& points) const {
        const TopoDS_Shape shape = GetLabelShape(label);
        if (shape.IsNull()) return;
        if (shape.ShapeType() == TopAbs_VERTEX) points.push_back(At(label));
        // An edge isn't a point itself, but its ends are among its children, so the search goes
        // down. A label without a shape ends it.
        for (const TDF_Label& child : CollectChildLabels(label)) CollectPoints(child, points);
    }

    std::vector<gp_Pnt2d> GetPoints() const {
        std::vector<gp_Pnt2d> points;
        for (const TDF_Label& object : CollectChildLabels(document->GetSketchLabel()))
            if (!GetNamedShape(object).IsNull()) CollectPoints(object, points);
        return points;
    }

    // The list is taken by value because matched places are struck off. Two segment ends that lie
    // together therefore need two printed places, and one can't serve for both. The equal sizes
    // asserted first ensure that a nearest place is there for each point.
    void ExpectSamePoints(std::vector<gp_Pnt2d> places) const {
        const std::vector<gp_Pnt2d> points = GetPoints();
        ASSERT_EQ(places.size(), points.size());
        for (const gp_Pnt2d& point : points) {
            const auto nearest = std::min_element(places.begin(), places.end(), [&](const auto& a, const auto& b) {
                return a.Distance(point) < b.Distance(point);
            });
            EXPECT_LT(nearest->Distance(point), 1e-4) << point.X() << " " << point.Y();
            places.erase(nearest);
        }
    }
};

TEST_F(Script, ASegmentTakesFiveNumbers) {
    AddSegment({1, 2}, {1, 6});
    ASSERT_TRUE(document->RecordScript(Path("segment.cpp")));
    document->EndScript();
    // Section 3 starts after the third blank line, which skips the opening of the script. The line
    // is written as a point and a unit direction: from (1, 2) to (1, 6) is (0, 4), hence {0, 1}.
    // Each end then follows as a point with its incidence on the line.
    EXPECT_EQ(Read(Path("segment.cpp")).section("\n\n", 3).toStdString(),
              "  DPKReal vect_1_1[2]={1, 2};\n"
              "  DPKReal vect_1_2[2]={0, 1};\n"
              "  _[1]=DPKCreateLine(ctx, vect_1_1, vect_1_2);\n"
              "  DPKReal vect_2[2]={1, 2};\n"
              "  _[2]=DPKCreatePoint(ctx, vect_2);\n"
              "  _[3]=DPKCreateIncidence(ctx, _[2], _[1]);\n"
              "  DPKReal vect_3[2]={1, 6};\n"
              "  _[4]=DPKCreatePoint(ctx, vect_3);\n"
              "  _[5]=DPKCreateIncidence(ctx, _[4], _[1]);\n"
              "  DPKRemoveContext( ctx );\n"
              "}\n");
    EXPECT_FALSE(document->RecordScript(Path("missing/x.cpp")));
    EXPECT_EQ(boxes->said, QStringList("Can not open script file"));
}

TEST_F(Script, AFileThatCantBeWrittenToTheEndIsReported) {
    // On Linux this device opens like a file but refuses each write for lack of space, so opening
    // alone can't reveal the trouble.
    EXPECT_FALSE(document->RecordScript("/dev/full"));
    EXPECT_EQ(boxes->said, QStringList("Can not open script file"));

    ASSERT_TRUE(QDir().mkpath(Path("scripts")));
    ASSERT_TRUE(document->RecordScript(Path("scripts/gone.cpp")));
    // The folder disappears while recording is under way, so the failure can only show up later.
    // It has to be reported at the end, and the recording must be over all the same.
    ASSERT_TRUE(QDir(Path("scripts")).removeRecursively());
    AddSegment({1, 2}, {1, 6});
    document->EndScript();
    EXPECT_TRUE(boxes->said.back().contains("scripts/gone.cpp can't be written")) << boxes->said.back().toStdString();
    EXPECT_FALSE(document->IsRecording());
}

TEST_F(Script, AnEditedPartlyDeletedAndCalculatedSketchComesToTheSamePlaces) {
    const TDF_Label a = AddSegment({0, 0}, {5, 1}), b = AddSegment({5, 1}, {6, 6}), c = AddSegment({0, 5}, {9, 9});
    // These shapes and this constraint exist before the recording starts, so the script has to
    // bring them in as well.
    Constrain(TDataXtd_FIX, {Part(a, 0)});
    ASSERT_TRUE(document->RecordScript(Path("work.cpp")));
    Constrain(TDataXtd_COINCIDENT, {Part(a, 1), Part(b, 0)});
    Constrain(horizontalCode, {a});
    Constrain(verticalCode, {b});
    const TDF_Label length = Constrain(TDataXtd_DISTANCE, {Part(a, 0), Part(a, 1)}, 6);
    Constrain(TDataXtd_DISTANCE, {Part(b, 0), Part(b, 1)}, 4);
    Constrain(TDataXtd_PARALLEL, {a, c});
    document->Calculate();
    document->EditConstraint(length, *FindConstraintType(TDataXtd_DISTANCE), 8,
                             {{GetLabelShape(Part(a, 0)), "a"}, {GetLabelShape(Part(a, 1)), "b"}});
    // The segment goes together with the parallel constraint that binds it, after both were
    // recorded and solved.
    Select({c});
    document->DeleteSelection();
    const TDF_Label circle = Add(MakeCircleEdge({3, 3}, 1, 0, 2 * pi, Face(*document)), false);
    Constrain(TDataXtd_RADIUS, {circle}, 2);
    Constrain(TDataXtd_TANGENT, {a, circle});
    Constrain(TDataXtd_TANGENT, {b, circle});
    document->Calculate();
    document->EditVertex(Part(b, 1), {9, 9}, "top");
    const TDF_Label point = Add(MakeVertex({20, 3}, Face(*document))),
                    other = Add(MakeVertex({22, 3}, Face(*document)));
    Select({point, other});
    document->AddSelectionToRigidSet({});
    document->Calculate();
    document->EndScript();
    ASSERT_TRUE(boxes->said.isEmpty()) << boxes->said.join("\n").toStdString();
    // The end of b was put at (9, 9), but a is horizontal from the fixed origin and b stands on
    // it, vertical and 4 long. Calculating brings it back to y = 4.
    EXPECT_NEAR(At(Part(b, 1)).Y(), 4, 1e-5);
    ExpectSamePoints(Run(Path("work.cpp")));
}

TEST_F(Script, WhatWasPutSomewhereGetsThereByTheScript) {
    const std::vector<TDF_Label> sides = AddRectangle();
    const TDF_Label circle = Add(MakeCircleEdge({5, 10}, 5, 0, 2 * pi, Face(*document)), false);
    Constrain(TDataXtd_TANGENT, {circle, sides[2]});
    ASSERT_TRUE(document->RecordScript(Path("put.cpp")));
    document->Calculate();
    document->EditVertex(Part(sides[1], 1), {14, 7}, "corner");
    document->Calculate();
    // From here on no Calculate is called: in incremental mode the edits themselves must move the
    // rest of the sketch.
    document->SetIncremental(true);
    document->EditVertex(Part(sides[0], 0), {-2, 1}, "corner");
    document->EditShape(circle, MakeCircleEdge({6, 14}, 5, 0, 2 * pi, Face(*document)), "circle");
    // The circle around (6, 14) with radius 5 reaches down to y = 9, and the side tangent to it
    // follows there, while x = 14 stays from the earlier edit. The sum is small only if both
    // distances are.
    EXPECT_LT(At(Part(sides[0], 0)).Distance({-2, 1}) + At(Part(sides[2], 0)).Distance({14, 9}), 1e-6);
    Constrain(TDataXtd_FIX, {Part(sides[0], 1)});
    document->EditVertex(Part(sides[1], 1), {30, 8}, "corner");
    // With a neighbouring corner fixed, x = 30 can't be reached and stays at 14, but y = 8 can.
    EXPECT_LT(At(Part(sides[1], 1)).Distance({14, 8}), 1e-3) << "as near as it can";
    document->EndScript();
    ASSERT_TRUE(boxes->said.isEmpty()) << boxes->said.join("\n").toStdString();
    ExpectSamePoints(Run(Path("put.cpp")));
}

// Much of this sketch is loose, so the solver may place it otherwise.
TEST_F(Script, EveryKindIsWrittenAndSolved) {
    FillSketch();
    ASSERT_TRUE(document->RecordScript(Path("all.cpp")));
    document->Calculate();
    document->EndScript();
    ASSERT_TRUE(boxes->said.isEmpty()) << boxes->said.join("\n").toStdString();
    // Only the number of points is compared. That the script compiles and ends without an error is
    // checked inside Run.
    EXPECT_EQ(Run(Path("all.cpp")).size(), GetPoints().size());
}

} // namespace
