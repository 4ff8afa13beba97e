// Constraints that follow from others, however a drawing is solved: who is named, and what becomes of the rest when one
// contradicts them.

#include "solver/api/tests/support/Sketch.h"

#include <cstdlib>
#include <functional>
#include <memory>

namespace {

// A context that solves as the variable of the environment asks.
std::unique_ptr<Drawing> DrawingWith(const char* variable, const char* value) {
    // Set only while the context is created, which happens in the constructor of Drawing. Later
    // drawings don't see it.
    if (variable) setenv(variable, value, 1);
    auto drawing = std::make_unique<Drawing>();
    if (variable) unsetenv(variable);
    return drawing;
}
// Name and setting; the pair of nulls leaves the environment alone.
constexpr const char* modes[][2] = {{nullptr, nullptr}, {"DPKAGD", "1"}, {"DPKThread", "2"}, {"DPKNOVD", "1"}};

struct Figure {
    const char* name;
    // Draws a little beside the figure that is meant, and answers all dimensions and relations, the youngest last.
    std::function<std::vector<DPKHandle>(Drawing&)> draw;
    // 0 also stands for none: the tests that falsify the value by a tenth skip such figures, as a
    // tenth more than 0 is still 0.
    double value = 0; // of the youngest, if it has one
};

// Slightly off level, so that the solver has to turn it.
DPKHandle HorizontalLine(Drawing& d, double y) { return d.Line(0.3, y, 1, 0.02); }

// In each of them the last constraint follows from those before it. Braces are evaluated from left
// to right, so the order in the list is also the order of creation, and the last is the youngest.
const Figure surplusFigures[] = {
    {"total of a chain of widths",
     [](Drawing& d) {
         // Lines with a distance are parallel, so the widths add up: 3 + 4 = 7.
         const DPKHandle a = HorizontalLine(d, 0), b = HorizontalLine(d, 3.1), c = HorizontalLine(d, 7.2);
         DPKCreateFixation(d.context, a);
         return std::vector{DPKCreateDistance(d.context, 3, a, b), DPKCreateDistance(d.context, 4, b, c),
                            DPKCreateDistance(d.context, 7, a, c)};
     },
     7},
    {"three angles of a triangle",
     [](Drawing& d) {
         const DPKHandle a = d.Line(0, 0, 1, 0.1), b = d.Line(4, 0, -0.5, 1), c = d.Line(0, 0.2, 0.6, 1);
         // A third of Pi, 60 degrees. From a to c and on to b makes 120 degrees, the 2.094 that is
         // given as the value.
         const double sharp = std::acos(-1.0) / 3;
         return std::vector{DPKCreateAngle(d.context, sharp, a, c), DPKCreateAngle(d.context, sharp, c, b),
                            DPKCreateAngle(d.context, 2 * sharp, a, b)};
     },
     2.0943951023931953},
    {"distance beside its two parts",
     [](Drawing& d) {
         // 3 across and 4 up leave only the root of 9 + 16 = 25, which is 5.
         const DPKHandle a = d.Point(0, 0), b = d.Point(3.1, 4.2);
         return std::vector{DPKCreateHorizontalDistance(d.context, 3, a, b),
                            DPKCreateVerticalDistance(d.context, 4, a, b), DPKCreateDistance(d.context, 5, a, b)};
     },
     5},
    {"second length of a rectangle",
     [](Drawing& d) {
         const DPKHandle points[] = {d.Point(0, 0), d.Point(5.1, 0.1), d.Point(5, 3.1), d.Point(0.1, 2.9)};
         std::vector<DPKHandle> made;
         for (int i = 0; i < 4; ++i) {
             // Side i goes through points i and i + 1, the last back to point 0. Even sides are
             // drawn nearly level, odd ones nearly upright, each starting from a coordinate of its
             // first point.
             const DPKHandle side = i % 2 ? d.Line(d.X(points[i]), 1, 0.1, 1) : d.Line(1, d.Y(points[i]), 1, 0.1);
             made.push_back(DPKCreateIncidence(d.context, points[i], side));
             made.push_back(DPKCreateIncidence(d.context, points[(i + 1) % 4], side));
             made.push_back((i % 2 ? DPKCreateVerticality : DPKCreateHorizontality)(d.context, side));
         }
         // Points 0 and 1 span the bottom, 2 and 3 the top. With all sides level or upright both
         // have the same length.
         made.push_back(DPKCreateDistance(d.context, 5, points[0], points[1]));
         made.push_back(DPKCreateDistance(d.context, 5, points[2], points[3]));
         return made;
     },
     5},
    {"radius of the second of two equal circles",
     [](Drawing& d) {
         // Drawn with two radii that are both wrong, so each circle has to change.
         const DPKHandle a = d.Circle(0, 0, 1.1), b = d.Circle(5, 1, 1.9);
         return std::vector{DPKCreateEqualRadius(d.context, a, b), DPKCreateRadius(d.context, 1.5, a),
                            DPKCreateRadius(d.context, 1.5, b)};
     },
     1.5},
    {"parallel lines at an angle of 0",
     [](Drawing& d) {
         const DPKHandle a = d.Line(0, 0, 1, 0.1), b = d.Line(0, 3, 1, -0.1);
         return std::vector{DPKCreateParallelity(d.context, a, b), DPKCreateAngle(d.context, 0, a, b)};
     }},
    {"slope of the second of two lines with a distance",
     [](Drawing& d) {
         // The distance makes the lines parallel, so the slope of the first is that of the second
         // as well.
         const DPKHandle a = d.Line(0, 0, 1, 0.3), b = d.Line(0, 3, 1, 0.4);
         return std::vector{DPKCreateDistance(d.context, 3, a, b), DPKCreateAngleOX(d.context, 0.3, a),
                            DPKCreateAngleOX(d.context, 0.3, b)};
     },
     0.3},
    {"distance of a point on an axis from its mirror image",
     [](Drawing& d) {
         // The axis rises by 0.5, so it passes through (2, 1), where the point is fixed. A point
         // on the axis is its own image, hence the distance of 0.
         const DPKHandle axis = d.Line(0, 0, 1, 0.5), point = d.FixedPoint(2, 1), image = d.Point(2.2, 0.9);
         return std::vector{
             DPKCreateAngleOX(d.context, std::atan(0.5), axis), DPKCreateIncidence(d.context, point, axis),
             DPKCreateSymmetric(d.context, axis, point, image), DPKCreateDistance(d.context, 0, point, image)};
     }},
    {"distance of points that are one",
     [](Drawing& d) {
         const DPKHandle a = d.Point(1, 1), b = d.Point(1.2, 1.1);
         return std::vector{DPKCreateIncidence(d.context, a, b), DPKCreateDistance(d.context, 0, a, b)};
     }},
};

// Nothing here follows from the rest, though several look as if it did where they are solved. The
// tests expect no complaint at all.
const Figure soundFigures[] = {
    {"triangle",
     [](Drawing& d) {
         // The same 3, 4 and 5 as above, but between three points: here the third length is free
         // until it is given.
         const DPKHandle a = d.Point(0, 0), b = d.Point(3.1, 0), c = d.Point(0, 4.1);
         return std::vector{DPKCreateDistance(d.context, 3, a, b), DPKCreateDistance(d.context, 4, a, c),
                            DPKCreateDistance(d.context, 5, b, c)};
     }},
    // Its corners lie on one line, but only for these values.
    {"flat triangle",
     [](Drawing& d) {
         // 3 + 4 = 7 as in the chain of widths, but between points. Near the flat place a small
         // move of b across the line hardly changes a length, so to first order the third distance
         // seems to follow from the other two.
         const DPKHandle a = d.Point(0, 0), b = d.Point(3, 0.1), c = d.Point(7, 0);
         return std::vector{DPKCreateDistance(d.context, 3, a, b), DPKCreateDistance(d.context, 4, b, c),
                            DPKCreateDistance(d.context, 7, a, c)};
     }},
    {"rounded corner",
     [](Drawing& d) {
         // Where the circle touches the line, both hold the point only square to the line, so one
         // incidence seems to repeat the other. Together they still keep it from sliding along.
         const DPKHandle line = d.Line(0, 0.1, 1, 0), circle = d.Circle(3, 1.1, 1), end = d.Point(3.1, 0.1);
         return std::vector{DPKCreateIncidence(d.context, end, line), DPKCreateIncidence(d.context, end, circle),
                            DPKCreateTangency(d.context, circle, line), DPKCreateRadius(d.context, 1, circle)};
     }},
    // There the iteration ends a little beside the corner. What it leaves of the lines' turns must not pass for a
    // condition on the others.
    {"two lines that touch a circle in one point",
     [](Drawing& d) {
         const DPKHandle corner = d.Point(15.6036, 5.34058), middle = d.Point(16.7686, 7.17046),
                         top = d.Point(15.7867, 9.77407), ends[] = {corner, middle, top};
         const int32_t forward = 0;
         // Joins the point at of to the one after it, so ends + 1 gives the segment from middle to
         // top.
         const auto join = [&](const DPKHandle* of) {
             return DPKCreateObject(d.context, DPK_SEGMENT, 0, 0, nullptr, 2, of, 1, &forward);
         };
         const DPKHandle slanted = join(ends), parts[] = {corner, middle, top, slanted, join(ends + 1)};
         // Directions are given as cosine and sine of an angle. The places are close to the
         // solution but not on it.
         const DPKHandle touching = d.Line(14.952, 5.62706, std::cos(2.67208), std::sin(2.67208)),
                         upright = d.Line(17.8364, 5.35562, std::cos(1.56406), -std::sin(1.56406)),
                         far = d.Point(18.9099, 2.85799),
                         other = d.Line(16.4976, 4.34613, std::cos(2.72162), std::sin(2.72162)),
                         circle = d.Circle(14.6434, 4.08754, 1.11496);
         DPKCreateObject(d.context, DPK_POLYLINE, 0, 0, nullptr, 5, parts, 1, &forward);
         // The signs tell sides: far lies below top, so their vertical distance is negative, and
         // top lies to the right of touching, where Offset would give about -4.08 as drawn.
         return std::vector{DPKCreateIncidence(d.context, corner, touching),
                            DPKCreateRadius(d.context, 1.01077, circle),
                            DPKCreateIncidence(d.context, corner, other),
                            DPKCreateIncidence(d.context, far, other),
                            DPKCreateIncidence(d.context, corner, circle),
                            DPKCreateAngle(d.context, 2.49712, upright, slanted),
                            DPKCreateTangency(d.context, other, circle),
                            DPKCreateVerticalDistance(d.context, -6.44246, top, far),
                            DPKCreateTangency(d.context, touching, circle),
                            DPKCreateDistance(d.context, 4.44841, corner, top),
                            DPKCreateDistance(d.context, -4.16085, top, touching),
                            DPKCreateAngle(d.context, 2.08117, touching, upright),
                            DPKCreateVerticality(d.context, upright)};
     }},
    // Two and two of them lie in one place, but needn't.
    {"equal distances between points on a line",
     [](Drawing& d) {
         // Drawn where all of it holds already: a to b and e to c are both 0, a to e and b to c
         // both the root of 5.
         const DPKHandle line = d.Line(0, 0, 1, 2), a = d.FixedPoint(0, 0), b = d.Point(0, 0), c = d.Point(1, 2),
                         e = d.Point(1, 2);
         return std::vector{
             DPKCreateIncidence(d.context, a, line),        DPKCreateIncidence(d.context, b, line),
             DPKCreateIncidence(d.context, c, line),        DPKCreateIncidence(d.context, e, line),
             DPKCreateEqualDistance(d.context, a, b, e, c), DPKCreateEqualDistance(d.context, a, e, b, c)};
     }},
    // Their directions are equal by the distance already: nobody says that twice.
    {"level lines with a distance",
     [](Drawing& d) {
         // The counterpart of the chain of widths: the distance repeats that the lines are
         // parallel, but also says how far apart they are, which nothing else does.
         const DPKHandle a = HorizontalLine(d, 0), b = HorizontalLine(d, 3);
         return std::vector{DPKCreateHorizontality(d.context, a), DPKCreateHorizontality(d.context, b),
                            DPKCreateDistance(d.context, 3, a, b)};
     }},
    {"mirrored lines",
     [](Drawing& d) {
         // The image of a line through (2, 0) along (1, 1) passes through (-2, 0) along (-1, 1); b
         // is drawn a little off that.
         const DPKHandle axis = d.Line(0, 0, 0, 1), a = d.Line(2, 0, 1, 1), b = d.Line(-2.1, 0, -1, 1.1);
         return std::vector{DPKCreateVerticality(d.context, axis), DPKCreateSymmetric(d.context, axis, a, b)};
     }},
};

// A surplus constraint is rejected in both cases; what differs is whether it holds. The tests
// compare the whole status, so a further flag would fail them too.
constexpr uint32_t Agrees = DPK_STATUS_SATISFIED | DPK_STATUS_REJECTED;
constexpr uint32_t Contradicts = DPK_STATUS_VIOLATED | DPK_STATUS_REJECTED | DPK_STATUS_CHECK_FAILED;

// All parameters of all geometry in the order of the handles, so two lists can be compared only
// while no geometry is added or removed between them.
std::vector<double> PlacesIn(const Drawing& drawing) {
    std::vector<double> places;
    for (DPKHandle h = DPKGetFirstObject(drawing.context, DPK_ANY_GEOMETRY, 0); h;
         h = DPKGetNextObject(drawing.context, DPK_ANY_GEOMETRY, 0, h))
        for (int i = 0; i < DPKGetObjectParamCount(drawing.context, h); ++i) places.push_back(drawing.Param(h, i));
    return places;
}

// Expects the youngest to be last in the list. With holds false only that one may be unsatisfied;
// the others have to hold in either case.
void ExpectOnlyTheYoungestSurplus(const Drawing& drawing, const std::vector<DPKHandle>& constraints, bool holds) {
    for (const DPKHandle constraint : constraints) {
        const bool isYoungest = constraint == constraints.back();
        const uint32_t state = DPKGetObjectState(drawing.context, constraint);
        EXPECT_EQ((state & DPK_STATE_ABSORBED) != 0, isYoungest) << constraint;
        EXPECT_EQ((state & DPK_STATE_SATISFIED) != 0, holds || !isYoungest) << constraint;
    }
}

TEST(Surplus, TheYoungestIsNamedAndTheOthersHoldWhateverItSays) {
    for (const auto& [variable, setting] : modes)
        for (const Figure& figure : surplusFigures) {
            SCOPED_TRACE(std::string(figure.name) + ", " + (variable ? variable : "as usual"));
            // A new drawing for each pair of mode and figure, as the mode is settled when the
            // context is created.
            const auto drawing = DrawingWith(variable, setting);
            const std::vector<DPKHandle> constraints = figure.draw(*drawing);
            EXPECT_EQ(drawing->Solve(), Agrees);
            ExpectOnlyTheYoungestSurplus(*drawing, constraints, true);
            if (figure.value == 0) continue;

            const std::vector<double> solved = PlacesIn(*drawing);
            // A tenth more than what follows from the others: 7 becomes 7.7, and no place can
            // satisfy that.
            drawing->Edit(constraints.back(), 0, figure.value * 1.1);
            EXPECT_EQ(drawing->Solve(), Contradicts);
            ExpectOnlyTheYoungestSurplus(*drawing, constraints, false);
            // Compared without tolerance: a contradicting value must not shift anything, not even
            // by rounding.
            EXPECT_EQ(PlacesIn(*drawing), solved) << "nothing moves";
            // With the old value back, the status has to recover without a trace of the edit.
            drawing->Edit(constraints.back(), 0, figure.value);
            EXPECT_EQ(drawing->Solve(), Agrees);
            EXPECT_EQ(PlacesIn(*drawing), solved) << "at home";
        }
}

TEST(Surplus, AWrongOneIsNamedFromTheFirstSolve) {
    for (const Figure& figure : surplusFigures) {
        if (figure.value == 0) continue;
        SCOPED_TRACE(figure.name);
        Drawing drawing;
        const std::vector<DPKHandle> constraints = figure.draw(drawing);
        // Edited before any solve, so the solver has no earlier solution to fall back on.
        drawing.Edit(constraints.back(), 0, figure.value * 1.1);
        EXPECT_EQ(drawing.Solve(), Contradicts);
        ExpectOnlyTheYoungestSurplus(drawing, constraints, false);
    }
}

// It would reach around the other circle's centre.
TEST(Surplus, AWrongRadiusDoesntPutTouchingCirclesIntoEachOther) {
    Drawing drawing;
    // Radii of 1.5 and centres 3 apart: they touch from outside already. With a radius of 4 the
    // second would enclose the centre of the first.
    const DPKHandle a = drawing.Circle(0, 0, 1.5), b = drawing.Circle(3, 0, 1.5);
    DPKCreateFixation(drawing.context, a);
    const DPKHandle touching = DPKCreateTangency(drawing.context, a, b);
    const DPKHandle equal = DPKCreateEqualRadius(drawing.context, a, b);
    drawing.ExpectSolved();
    const std::vector<double> solved = PlacesIn(drawing);
    // Added only after a good solve, whose places have to survive it.
    const DPKHandle wrong = DPKCreateRadius(drawing.context, 4, b);
    EXPECT_EQ(drawing.Solve(), Contradicts);
    ExpectOnlyTheYoungestSurplus(drawing, {touching, equal, wrong}, false);
    EXPECT_EQ(PlacesIn(drawing), solved);
}

// What is known of one figure outlives edits of another, but none of its own.
TEST(Surplus, IsKnownForEachFigureByItself) {
    for (const Figure& figure : surplusFigures) {
        SCOPED_TRACE(figure.name);
        Drawing drawing;
        const std::vector<DPKHandle> changed = figure.draw(drawing);
        EXPECT_EQ(drawing.Solve(), Agrees);
        // The same figure again in the same places, but with objects of its own. Each has one
        // surplus constraint, and drawing the second must not disturb what was found in the first.
        const std::vector<DPKHandle> other = figure.draw(drawing);
        EXPECT_EQ(drawing.Solve(), Agrees);
        ExpectOnlyTheYoungestSurplus(drawing, changed, true);
        ExpectOnlyTheYoungestSurplus(drawing, other, true);

        // Takes away the one before the youngest, on which the youngest depended. The status stays
        // as it was only because the other figure still has its surplus.
        DPKRemoveObject(drawing.context, changed[changed.size() - 2]);
        EXPECT_EQ(drawing.Solve(), Agrees);
        EXPECT_EQ(DPKGetObjectState(drawing.context, changed.back()), uint32_t{DPK_STATE_SATISFIED})
            << "it says something new now";
        ExpectOnlyTheYoungestSurplus(drawing, other, true);
    }
}

// A point lies on two lines that keep their places to each other. As long as they are one line, that is said twice.
TEST(Surplus, FollowsEditsOfWhatIsFixedOrRigid) {
    for (const bool isFixed : {true, false}) {
        SCOPED_TRACE(isFixed ? "fixed" : "rigid");
        Drawing drawing;
        // A figure with a surplus of its own stays in the drawing throughout.
        surplusFigures[0].draw(drawing);
        // Both lie on y = 50, so they are one line to begin with, and the second incidence says
        // what the first does.
        const DPKHandle one = drawing.Line(0, 50, 1, 0), other = drawing.Line(5, 50, 1, 0);
        if (isFixed)
            for (const DPKHandle line : {one, other}) DPKCreateFixation(drawing.context, line);
        else
            drawing.RigidSet({one, other});
        const DPKHandle point = drawing.Point(2, 50);
        const DPKHandle ties[] = {DPKCreateIncidence(drawing.context, point, one),
                                  DPKCreateIncidence(drawing.context, point, other)};
        // At slope 1 the lines cross in (5, 50), so both incidences count and the second must not
        // be absorbed. The return to 0 shows that the finding is made anew in both directions.
        for (const double slope : {0.0, 1.0, 0.0}) {
            for (const auto& [line, rise] : {std::pair(one, 0.0), {other, slope}})
                for (const auto& [index, value] : {std::pair(1, 50.0), {2, 1.0}, {3, rise}})
                    drawing.Edit(line, index, value);
            // Tied to nothing; each solve then meets a new object besides the edits.
            drawing.Point(99, 99);
            drawing.Solve();
            EXPECT_EQ((DPKGetObjectState(drawing.context, ties[1]) & DPK_STATE_ABSORBED) != 0, slope == 0) << slope;
        }
    }
}

TEST(Surplus, NothingIsAccusedWithoutReason) {
    for (const auto& [variable, setting] : modes)
        for (const Figure& figure : soundFigures) {
            SCOPED_TRACE(std::string(figure.name) + ", " + (variable ? variable : "as usual"));
            const auto drawing = DrawingWith(variable, setting);
            const std::vector<DPKHandle> constraints = figure.draw(*drawing);
            // Satisfied and nothing else: unlike ExpectSolved, this doesn't let a rejected
            // constraint pass.
            EXPECT_EQ(drawing->Solve(), uint32_t{DPK_STATUS_SATISFIED});
            for (const DPKHandle constraint : constraints)
                EXPECT_EQ(DPKGetObjectState(drawing->context, constraint) & (DPK_STATE_ACTIVE | DPK_STATE_ABSORBED), 0u)
                    << constraint;
        }
}

} // namespace
