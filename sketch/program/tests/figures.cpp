// Several figures in one sketch: work on one leaves the others where they are, to the pixel.

#include "sketch/app/commands.h"
#include "sketch/program/tests/support/ProgramTest.h"

namespace {

// Builds plates and slider-cranks in separate fields of one sketch, changes one of them by its
// dimensions or by a drag, and compares pictures of the fields pixel by pixel. AddPlate and
// AddSliderCrank return a Figure with the corner, dimensions and handle that the tests work with;
// Picture cuts its field out of the view. The view is fitted before the first picture and must not
// shift afterwards, or the comparisons would fail for figures that stayed put.
class Figures : public ProgramTest {
protected:
    struct Figure {
        gp_XY corner; // of a field of 40 by 40
        std::vector<TDF_Label> dimensions;
        TDF_Label handle; // a point that the mouse may pull
    };

    static TDF_Label Segment(const gp_XY& from, const gp_XY& to) {
        return Add(MakeSegmentEdge(from, to, Sketch().GetSketchFace()));
    }

    // A plate with rounded corners and a hole, drawn by hand.
    static Figure AddPlate(const gp_XY& corner) {
        const auto at = [&](double x, double y) { return corner + gp_XY(x, y); };
        const TopoDS_Face& face = Sketch().GetSketchFace();
        // The sides run counterclockwise from the bottom one and are askew by 0.1 or 0.2, so the
        // solver has something to put right.
        const std::vector<TDF_Label> sides{Segment(at(9, 5), at(31, 5.1)), Segment(at(35.1, 9), at(35, 26)),
                                           Segment(at(31, 30), at(9, 30.2)), Segment(at(5, 26), at(5.1, 9))};
        const std::vector<gp_XY> centres{at(31, 9), at(31, 26), at(9, 26), at(9, 9)};
        std::vector<TDF_Label> corners;
        // Corner i covers the quarter from (i - 1) * 90 to i * 90 degrees: corner 0 goes from -90
        // to 0 about (31, 9), from (31, 5) to (35, 9), between the ends of sides 0 and 1.
        for (int i = 0; i < 4; ++i)
            corners.push_back(Add(MakeCircleEdge(centres[i], 4, (i - 1) * pi / 2, i * pi / 2, face)));
        for (int i = 0; i < 4; ++i) {
            const TDF_Label &side = sides[i], &next = sides[(i + 1) % 4], &arc = corners[i];
            Constrain(TDataXtd_COINCIDENT, {Part(side, 1), Part(arc, 0)});
            Constrain(TDataXtd_COINCIDENT, {Part(arc, 1), Part(next, 0)});
            Constrain(TDataXtd_TANGENT, {side, arc});
            Constrain(TDataXtd_TANGENT, {next, arc});
            if (i > 0) Constrain(TDataXtd_EQUAL_RADIUS, {corners[0], arc});
        }
        const TDF_Label hole = Add(MakeCircleEdge(at(14, 20), 3, 0, 2 * pi, face), false);
        Constrain(horizontalCode, {sides[0]});
        Constrain(TDataXtd_PERPENDICULAR, {sides[0], sides[1]});
        Constrain(TDataXtd_PARALLEL, {sides[0], sides[2]});
        Constrain(TDataXtd_PARALLEL, {sides[1], sides[3]});
        // The values fit the drawing but for its slant: the hole's lowest point is at 20 - 3 = 17,
        // which is 12 above the bottom side at 5.
        return {corner,
                {Constrain(TDataXtd_DISTANCE, {sides[1], sides[3]}, 30),
                 Constrain(TDataXtd_DISTANCE, {sides[0], sides[2]}, 25), Constrain(TDataXtd_RADIUS, {corners[0]}, 4),
                 Constrain(TDataXtd_RADIUS, {hole}, 3), Constrain(TDataXtd_DISTANCE, {hole, sides[0]}, 12)},
                Part(sides[0], 0)};
    }

    // A crank, a rod and what slides at its end.
    static Figure AddSliderCrank(const gp_XY& corner) {
        const auto at = [&](double x, double y) { return corner + gp_XY(x, y); };
        const TDF_Label guide = Segment(at(3, 10), at(37, 10)), crank = Segment(at(8, 10), at(13, 17)),
                        rod = Segment(at(13, 17), at(31, 10));
        Constrain(TDataXtd_COINCIDENT, {Part(crank, 0), guide});
        Constrain(TDataXtd_COINCIDENT, {Part(crank, 1), Part(rod, 0)});
        Constrain(TDataXtd_COINCIDENT, {Part(rod, 1), guide});
        Constrain(horizontalCode, {guide});
        // The values are rounded from the drawing: the crank's length is the root of 25 + 49,
        // about 8.60, the rod's the root of 324 + 49, about 19.31, and the angle atan(7 / 5),
        // about 0.95 radians.
        return {corner,
                {Constrain(TDataXtd_DISTANCE, {Part(crank, 0), Part(crank, 1)}, 8.6),
                 Constrain(TDataXtd_DISTANCE, {Part(rod, 0), Part(rod, 1)}, 19.3),
                 Constrain(TDataXtd_ANGLE, {guide, crank}, 0.95)},
                Part(crank, 1)};
    }

    static QImage Picture(const Figure& figure) {
        // Heights grow upwards in the sketch and downwards in the window, so the field's upper
        // left pixel comes from Y + 40.
        const QRectF field(Pixel(figure.corner.X(), figure.corner.Y() + 40),
                           Pixel(figure.corner.X() + 40, figure.corner.Y()));
        return View().grab(field.toRect().intersected(View().rect())).toImage();
    }

    // Edits the dimension with the arguments it already has, read back from its child labels, so
    // that just the value changes. Without incremental solving a calculation must follow, or the
    // shapes would keep their old size.
    static void SetValue(const TDF_Label& dimension, double value) {
        std::vector<ConstraintArgument> arguments;
        for (const TDF_Label& copy : CollectChildLabels(dimension))
            arguments.push_back({GetLabelShape(copy), GetLabelName(copy)});
        Sketch().EditConstraint(dimension, *FindConstraintType(GetLabelConstraint(dimension)->GetType()), value,
                                arguments);
        if (!Sketch().IsIncremental()) Do(CalculateCommand);
    }
};

TEST_F(Figures, WorkOnOneLeavesTheOtherWhereItWas) {
    const Figure figures[] = {AddPlate({0, 0}), AddSliderCrank({45, 0}), AddPlate({90, 0})};
    Do(CalculateCommand);
    Do(FitAll);
    ASSERT_TRUE(boxes->said.empty()) << boxes->said.join("\n").toStdString();
    for (const bool isIncremental : {false, true}) {
        if (isIncremental) Do(IncrementalSolving);
        for (const Figure& worked : figures) {
            std::vector<QImage> before;
            for (const Figure& figure : figures) before.push_back(Picture(figure));
            const auto expectOthersStay = [&](const char* work) {
                for (std::size_t i = 0; i < std::size(figures); ++i) {
                    if (&figures[i] == &worked) continue;
                    EXPECT_TRUE(Picture(figures[i]) == before[i]) << work << ": figure " << i;
                }
            };
            for (const TDF_Label& dimension : worked.dimensions) {
                const double value = *GetLabelReal(dimension);
                // A width of 30 becomes 33 and then 30 again. The pictures to compare with date
                // from before the first dimension, so small shifts would add up and show.
                SetValue(dimension, value * 1.1);
                expectOthersStay("another value");
                SetValue(dimension, value);
                expectOthersStay("the old value");
            }
            EXPECT_TRUE(boxes->said.empty()) << boxes->said.join("\n").toStdString();
        }
    }

    Do(MoveUnderconstrained);
    for (const Figure& worked : figures) {
        const gp_XY from = At(worked.handle).XY();
        std::vector<QImage> before;
        for (const Figure& figure : figures) before.push_back(Picture(figure));
        Drag(from.X(), from.Y(), from.X() + 1, from.Y() + 2);
        // Neither a lit selection nor what lies below the pointer may show in the pictures.
        Sketch().ClearSelection();
        Move(0, 39);
        // Both ways round: the figure that was dragged must look different, the others the same.
        for (std::size_t i = 0; i < std::size(figures); ++i)
            EXPECT_EQ(Picture(figures[i]) == before[i], &figures[i] != &worked) << "a drag: figure " << i;
        Do(desktop::EditUndo);
    }
}

TEST_F(Figures, EachStepOfADragDrawsOnlyWhatMoves) {
    const Figure dragged = AddPlate({0, 0}), other = AddPlate({45, 0});
    Do(CalculateCommand);
    Do(FitAll);
    Do(IncrementalSolving);
    Do(MoveUnderconstrained);
    const QImage before = Picture(dragged), otherBefore = Picture(other);
    const gp_XY from = At(dragged.handle).XY();
    Press(from.X(), from.Y());
    Move(from.X() + 1, from.Y() + 1);
    // Taken after the first move, which may still change the lasting part of the drawing; the
    // steps after it must leave that part alone and yet show the figure moving.
    const unsigned lasting = View().GetContext().GetRevision();
    QImage last = Picture(dragged);
    EXPECT_FALSE(last == before);
    for (int step = 2; step < 5; ++step) {
        Move(from.X() + step, from.Y() + 1);
        EXPECT_EQ(View().GetContext().GetRevision(), lasting);
        const QImage now = Picture(dragged);
        EXPECT_FALSE(now == last) << "it follows";
        last = now;
        EXPECT_TRUE(Picture(other) == otherBefore);
    }
    Release(from.X() + 4, from.Y() + 1);
    const QImage after = Picture(dragged);
    // Drawn afresh in full, the picture must be the same, or the drag has left something stale
    // behind.
    View().RedrawAll();
    EXPECT_TRUE(Picture(dragged) == after);
}

} // namespace
