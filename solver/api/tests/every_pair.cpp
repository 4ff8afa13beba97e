// Every kind of constraint with every kind of geometry that takes it. Solved drawings are judged by their geometry.
#include "solver/api/tests/support/Sketch.h"

#include <functional>
#include <string>

namespace {

// The application's curve is the bowl y = x*x/4 in its own frame.
int32_t Bowl(DPKContext, DPKHandle, int32_t request, void* data) {
    // The range from -4 to 4 is also the stretch of the bowl that Overlap walks, so a change here
    // must be made there too.
    if (request == DPK_REQUEST_RANGE) {
        *static_cast<DPKRangeRequest*>(data) = {-4, 4, 1};
        return 0;
    }
    // Requests other than the two handled here return 1 and leave the data untouched.
    if (request != DPK_REQUEST_CURVE_ALL) return 1;
    const double t = static_cast<DPKCurveRequest*>(data)->parameter;
    // The pairs are the place and its first, second and third derivatives by t. At t = 2 they are
    // (2, 1), (1, 1), (0, 0.5) and (0, 0).
    const double values[] = {t, t * t / 4, 1, t / 2, 0, 0.5, 0, 0};
    std::copy(std::begin(values), std::end(values), static_cast<DPKCurveRequest*>(data)->values);
    return 0;
}

constexpr int32_t Point_ = DPK_POINT, Line_ = DPK_LINE, Circle_ = DPK_CIRCLE, Ellipse_ = DPK_ELLIPSE,
                  Curve_ = DPK_CURVE, Segment_ = DPK_SEGMENT;
const std::vector<int32_t> AllKinds{Point_, Line_, Circle_, Ellipse_, Curve_, Segment_};
const std::vector<int32_t> Directed{Line_, Ellipse_, Curve_, Segment_};

// Works for kinds whose constant lies 0 to 6 above DPK_POINT. The empty name holds the place of
// the one constant in between that these tests do not draw, so the order of the names must follow
// the constants.
std::string NameOf(int32_t kind) {
    constexpr const char* names[] = {"point", "line", "circle", "ellipse", "curve", "", "segment"};
    return names[kind - DPK_POINT];
}

class EveryPair : public Sketch {
protected:
    // The context that the base class made knows no callback, so it is replaced before a test
    // draws anything.
    EveryPair() { Restart(); }

    // Handles belong to the context they were made in, so whatever was drawn before is lost here
    // and must be drawn again.
    void Restart() {
        DPKRemoveContext(context);
        context = DPKCreateContextWithCallback(1e-6, 1e-6, Bowl);
    }

    // Two places to draw: an object round the origin, and one above it that nearly touches the first.
    DPKHandle Draw(int32_t kind, bool above) {
        // The tilts of 0.1 and -0.15 leave 0.25 radians between the two objects, and the shift of
        // 0.3 keeps their centres off one vertical. A pair thus starts near a solution but not on
        // it: two circles of radius 2 have centres about 4.21 apart, which leaves a gap of 0.21.
        const double x = above ? 0.3 : 0, turn = above ? 0.1 : -0.15;
        switch (kind) {
        case DPK_POINT:
            return Point(x, above ? 2.5 : 0.2);
        case DPK_LINE:
            return Line(x, above ? 2.3 : 0, std::cos(turn), std::sin(turn));
        case DPK_CIRCLE:
            return Circle(x, above ? 4.2 : 0, 2);
        case DPK_ELLIPSE:
            return Ellipse(x, above ? 3.4 : 0, std::cos(turn), std::sin(turn), 2.5, above ? 1.5 : 1.8);
        case DPK_CURVE: {
            // The lower bowl stands on its head.
            const double origin[] = {x, above ? 2.3 : 1.9}, angle = above ? turn : M_PI + turn;
            const double direction[] = {std::cos(angle), std::sin(angle)};
            return DPKCreateCurve(context, origin, direction);
        }
        default: {
            const double y = above ? 2.3 : 0;
            // The ends lie 2 to each side of x and rise by the tilt. Above, that gives (-1.7, 2.1)
            // and (2.3, 2.5); the fixation case in Alone relies on that -1.7.
            const DPKHandle ends[] = {Point(x - 2, y - 2 * turn), Point(x + 2, y + 2 * turn)};
            const int32_t forward = 0;
            // The handles of the segment and its polyline are chosen here and not by the context,
            // so the two numbers after the second end must still be free.
            const DPKHandle segment =
                DPKCreateObject(context, DPK_SEGMENT, ends[1] + 1, 0, nullptr, 2, ends, 1, &forward);
            // A polyline ties the line that carries it to the end points.
            const DPKHandle parts[] = {ends[0], ends[1], segment};
            DPKCreateObject(context, DPK_POLYLINE, segment + 1, 0, nullptr, 3, parts, 1, &forward);
            return segment;
        }
        }
    }

    // A place on the object and its unit direction; for a segment, those of its ends.
    struct Frame {
        double x, y, dx, dy;
    };
    // Points and circles have no direction of their own and get (1, 0), which lets Side and
    // Overlap treat them like the other kinds. A segment needs two different ends, or the division
    // by the length has no meaning.
    Frame FrameOf(DPKHandle object) const {
        double x = X(object), y = Y(object), dx = 1, dy = 0;
        const int32_t kind = DPKGetObjectType(context, object);
        if (kind == DPK_SEGMENT) {
            const DPKHandle a = DPKGetObjectRef(context, object, 0), b = DPKGetObjectRef(context, object, 1);
            // The assignments run from left to right, so dx and dy already subtract the x and y of
            // the first end.
            x = X(a), y = Y(a), dx = X(b) - x, dy = Y(b) - y;
        } else if (kind == DPK_LINE || kind == DPK_ELLIPSE || kind == DPK_CURVE) {
            dx = Param(object, 2), dy = Param(object, 3);
        }
        const double length = std::hypot(dx, dy);
        return {x, y, dx / length, dy / length};
    }
    // The signed angle from a to b, between -pi and pi and positive anticlockwise, from the cross
    // and dot products of the two directions. From (1, 0) to (0, 1) it is pi / 2; with the
    // arguments swapped it is -pi / 2.
    double Turn(DPKHandle a, DPKHandle b) const {
        const Frame f = FrameOf(a), g = FrameOf(b);
        return std::atan2(f.dx * g.dy - f.dy * g.dx, f.dx * g.dx + f.dy * g.dy);
    }

    // 0 on the object, with different signs on its two sides.
    double Side(DPKHandle object, double px, double py) const {
        const Frame f = FrameOf(object);
        // The place in the object's own frame: u runs along its direction and v to the left of it.
        // For a line through the origin along (1, 0), the place (3, 1) has u = 3 and v = 1.
        const double u = (px - f.x) * f.dx + (py - f.y) * f.dy, v = (py - f.y) * f.dx - (px - f.x) * f.dy;
        switch (DPKGetObjectType(context, object)) {
        case DPK_POINT:
            // A point has no sides, so this is a plain distance that never falls below 0.
            return std::hypot(u, v);
        case DPK_CIRCLE:
            return std::hypot(u, v) - Param(object, 2);
        case DPK_ELLIPSE:
            // This is a ratio and not a length: with radii 2.5 and 1.8, a place 5 out along the
            // major axis gives 5 / 2.5 - 1 = 1.
            return std::hypot(u / Param(object, 4), v / Param(object, 5)) - 1;
        case DPK_CURVE:
            return v - u * u / 4;
        default:
            // A segment is judged as the endless line through its ends; where it stops does not
            // count.
            return v;
        }
    }
    // Between the object and a walk round another one: 0 when they touch without crossing.
    double Overlap(DPKHandle walked, DPKHandle object) const {
        // Walks a circle or ellipse by angle and the bowl by t, turns each step into the drawing's
        // frame and keeps the extremes of Side there. The walked object must be one of these three
        // kinds, since a line has no radii to walk by.
        constexpr int steps = 20000;
        const Frame f = FrameOf(walked);
        const int32_t kind = DPKGetObjectType(context, walked);
        const double a = kind == DPK_CIRCLE ? Param(walked, 2) : Param(walked, 4);
        const double b = kind == DPK_CIRCLE ? a : Param(walked, 5);
        double least = 1e300, most = -1e300;
        for (int i = 0; i <= steps; ++i) {
            const double angle = 2 * M_PI * i / steps, t = 8.0 * i / steps - 4;
            const double u = kind == DPK_CURVE ? t : a * std::cos(angle);
            const double v = kind == DPK_CURVE ? t * t / 4 : b * std::sin(angle);
            const double side = Side(object, f.x + u * f.dx - v * f.dy, f.y + u * f.dy + v * f.dx);
            least = std::min(least, side);
            most = std::max(most, side);
        }
        // Objects that touch without crossing stay on one side, so one extreme is 0: sides from 0
        // to 4 give 0. Crossing ones have extremes of both signs, as -0.5 and 3, which give 0.5.
        // Objects apart give the smallest gap, as Side measures it.
        return std::min(std::abs(least), std::abs(most));
    }

    using Make = std::function<DPKHandle(DPKHandle, DPKHandle)>;
    using Miss = std::function<double(DPKHandle, DPKHandle)>;
    // Draws every pair in both orders, and solves it on both roads.
    void Check(const char* name, const std::vector<int32_t>& first, const std::vector<int32_t>& second,
               const Make& make, const Miss& miss, double tolerance = 3e-6) {
        // A failed ASSERT leaves this function at once, so the remaining pairs of the call are not
        // tried; a failed EXPECT lets them go on.
        for (const int32_t a : first)
            for (const int32_t b : second)
                for (const bool reversed : {false, true}) {
                    SCOPED_TRACE(std::string(name) + ": " + NameOf(a) + ", " + NameOf(b) +
                                 (reversed ? " reversed" : ""));
                    Restart();
                    // Reversing swaps the places and not the roles: x is of kind a and y of kind b
                    // either way. So make and miss may rely on the kinds of their arguments, while
                    // the object that is fixed first changes.
                    const DPKHandle below = Draw(reversed ? b : a, false), above = Draw(reversed ? a : b, true);
                    const DPKHandle x = reversed ? above : below, y = reversed ? below : above;
                    // With the lower object held, the solver has to bring the upper one to it.
                    DPKCreateFixation(context, below);
                    ASSERT_NE(make(x, y), 0u);
                    ExpectSolved();
                    EXPECT_NEAR(miss(x, y), 0, tolerance);
                    // Between fixed objects it is judged as they stand. What is asked of segments counts as holding.
                    DPKCreateFixation(context, above);
                    ExpectSolved();
                    // The comparison below would not fit segments, so they stop after the second
                    // solve.
                    if (a == Segment_ || b == Segment_) continue;
                    // The fixed object is shifted without being turned. That breaks most places
                    // and distances but leaves directions alone, so an angle should still hold
                    // after it.
                    Edit(above, 0, X(above) + 0.7);
                    Edit(above, 1, Y(above) + 0.9);
                    const bool holds = Solve() & DPK_STATUS_SATISFIED;
                    // The solver's verdict has to agree with the geometry in both directions: it
                    // must not report a broken constraint as satisfied, nor a kept one as broken.
                    // The bound of 1e-4 is wider than the tolerance of a solved drawing.
                    EXPECT_EQ(holds, std::abs(miss(x, y)) < 1e-4) << miss(x, y);
                }
    }
};

TEST_F(EveryPair, Distance) {
    const Make make = [this](DPKHandle a, DPKHandle b) { return DPKCreateDistance(context, 1.25, a, b); };
    Check("distance", {Point_}, {Point_}, make, [this](DPKHandle a, DPKHandle b) { return Distance(a, b) - 1.25; });
    // Side is taken with its sign here: the point must end outside the circle, or to the left of
    // the line. With the line drawn above, the point starts about 2.06 to its right and has to
    // cross over to reach 1.25 on the left.
    Check("distance", {Point_}, {Circle_, Line_, Segment_}, make,
          [this](DPKHandle a, DPKHandle b) { return Side(b, X(a), Y(a)) - 1.25; });
    // Here either side of the line will do, as long as the gap between the line and the rim is
    // 1.25. A circle of radius 2 needs its centre 3.25 away.
    Check("distance", {Circle_}, {Line_, Segment_}, make,
          [this](DPKHandle a, DPKHandle b) { return std::abs(Side(b, X(a), Y(a))) - Param(a, 2) - 1.25; });
    // Two circles at a distance share their centre, and the second is the larger by 1.25, so
    // radius 2 goes with 3.25. Both terms are at least 0, so neither can hide the other's error.
    Check("distance", {Circle_}, {Circle_}, make,
          [this](DPKHandle a, DPKHandle b) { return Distance(a, b) + std::abs(Param(b, 2) - Param(a, 2) - 1.25); });
    Check("distance", {Line_, Segment_}, {Line_, Segment_}, make, [this](DPKHandle a, DPKHandle b) {
        const Frame f = FrameOf(b);
        // The second line lies 1.25 to the left of the first. The sine is 0 for equal and for
        // opposite directions, so both pass.
        return std::abs(Side(a, f.x, f.y) - 1.25) + std::abs(std::sin(Turn(a, b)));
    });
}

TEST_F(EveryPair, Incidence) {
    const Make make = [this](DPKHandle a, DPKHandle b) { return DPKCreateIncidence(context, a, b); };
    // For two points Side is their distance, so incidence means that they coincide.
    Check("incidence", {Point_}, AllKinds, make, [this](DPKHandle a, DPKHandle b) { return Side(b, X(a), Y(a)); });
    // Circles on each other are the same circle, with one centre and one radius.
    Check("incidence", {Circle_}, {Circle_}, make,
          [this](DPKHandle a, DPKHandle b) { return Distance(a, b) + std::abs(Param(a, 2) - Param(b, 2)); });
    Check("incidence", {Line_}, {Line_}, make,
          [this](DPKHandle a, DPKHandle b) { return std::abs(Side(a, X(b), Y(b))) + std::abs(std::sin(Turn(a, b))); });
}

TEST_F(EveryPair, Directions) {
    // A segment that is turned far may come to point the other way along its line.
    const auto isSegment = [this](DPKHandle a) { return DPKGetObjectType(context, a) == DPK_SEGMENT; };
    // The angle of 0 tells this constraint apart from parallelity below: it refuses opposite
    // directions, at least between objects other than segments.
    for (const double angle : {1.0, 0.0})
        Check(
            angle > 0 ? "angle" : "angle of 0", Directed, Directed,
            [&](DPKHandle a, DPKHandle b) { return DPKCreateAngle(context, angle, a, b); },
            [&](DPKHandle a, DPKHandle b) {
                // The remainder folds whole turns away, or half turns when a segment takes part. A
                // turn of 1 - pi misses the angle 1 by -pi: that folds to 0 for a segment, but
                // stays a miss for two lines.
                return std::remainder(Turn(a, b) - angle, isSegment(a) || isSegment(b) ? M_PI : 2 * M_PI);
            });
    Check(
        "perpendicularity", Directed, Directed,
        [this](DPKHandle a, DPKHandle b) { return DPKCreatePerpendicularity(context, a, b); },
        [this](DPKHandle a, DPKHandle b) { return std::cos(Turn(a, b)); });
    Check(
        "parallelity", Directed, Directed,
        [this](DPKHandle a, DPKHandle b) { return DPKCreateParallelity(context, a, b); },
        [this](DPKHandle a, DPKHandle b) { return std::sin(Turn(a, b)); });
}

TEST_F(EveryPair, Tangency) {
    // The first object is the one that Overlap walks, so lines and segments may stand in the
    // second list only.
    const Make make = [this](DPKHandle a, DPKHandle b) { return DPKCreateTangency(context, a, b); };
    Check(
        "tangency", {Circle_, Ellipse_, Curve_}, {Circle_, Ellipse_, Curve_, Line_, Segment_}, make,
        [this](DPKHandle a, DPKHandle b) { return Overlap(a, b); }, 1e-5);
}

TEST_F(EveryPair, Centres) {
    const std::vector<int32_t> centred{Point_, Circle_, Ellipse_};
    // The make step draws this point and the miss step measures to it, so it has to outlive both.
    // Each pair sets it anew, because Restart discards the context that the last one was in.
    DPKHandle third = 0;
    Check(
        "concentric", centred, centred, [this](DPKHandle a, DPKHandle b) { return DPKCreateConcentric(context, a, b); },
        [this](DPKHandle a, DPKHandle b) { return Distance(a, b); });
    Check(
        "equal radius", {Circle_}, {Circle_},
        [this](DPKHandle a, DPKHandle b) {
            DPKCreateRadius(context, 1.7, b);
            // The fixation is the one that Check put on the lower circle. Both circles are drawn
            // with radius 2, so in either order the lower one must be free to shrink to 1.7.
            DPKRemoveObject(context, DPKGetFirstObject(context, DPK_FIXATION, 0));
            return DPKCreateEqualRadius(context, a, b);
        },
        [this](DPKHandle a, DPKHandle b) { return std::abs(Param(a, 2) - 1.7) + std::abs(Param(b, 2) - 1.7); });
    Check(
        "mid point", {Point_}, {Point_},
        [&](DPKHandle a, DPKHandle b) { return DPKCreateMidPoint(context, a, b, third = Point(5, 5)); },
        [&](DPKHandle a, DPKHandle b) { return Distance(a, b) - Distance(a, third); });
    Check(
        "horizontal distance", {Point_}, {Point_},
        [this](DPKHandle a, DPKHandle b) { return DPKCreateHorizontalDistance(context, -2, a, b); },
        [this](DPKHandle a, DPKHandle b) { return X(b) - X(a) + 2; });
    Check(
        "vertical distance", {Point_}, {Point_},
        [this](DPKHandle a, DPKHandle b) { return DPKCreateVerticalDistance(context, 3, a, b); },
        [this](DPKHandle a, DPKHandle b) { return Y(b) - Y(a) - 3; });
}

// One object, against the frame of the drawing.
TEST_F(EveryPair, Alone) {
    // One constraint on a single object: make adds it, and miss gives 0 when the geometry fulfils
    // it.
    struct Case {
        const char* name;
        std::vector<int32_t> kinds;
        std::function<DPKHandle(DPKHandle)> make;
        std::function<double(DPKHandle)> miss;
    };
    // Nothing is folded here, so the direction itself must be at 0.7 radians; the opposite one
    // fails, for segments too.
    const auto angle = [this](DPKHandle a) { return std::atan2(FrameOf(a).dy, FrameOf(a).dx); };
    const Case cases[] = {
        {"horizontality", Directed, [this](DPKHandle a) { return DPKCreateHorizontality(context, a); },
         [this](DPKHandle a) { return FrameOf(a).dy; }},
        {"verticality", Directed, [this](DPKHandle a) { return DPKCreateVerticality(context, a); },
         [this](DPKHandle a) { return FrameOf(a).dx; }},
        {"angle to the x axis", Directed, [this](DPKHandle a) { return DPKCreateAngleOX(context, 0.7, a); },
         [angle](DPKHandle a) { return angle(a) - 0.7; }},
        {"radius",
         {Circle_},
         [this](DPKHandle a) { return DPKCreateRadius(context, 3, a); },
         [this](DPKHandle a) { return Param(a, 2) - 3; }},
        {"major radius",
         {Ellipse_},
         [this](DPKHandle a) { return DPKCreateMajorRadius(context, 3, a); },
         [this](DPKHandle a) { return Param(a, 4) - 3; }},
        {"minor radius",
         {Ellipse_},
         [this](DPKHandle a) { return DPKCreateMinorRadius(context, 1, a); },
         [this](DPKHandle a) { return Param(a, 5) - 1; }},
        {"fixation", AllKinds, [this](DPKHandle a) { return DPKCreateFixation(context, a); },
         [this](DPKHandle a) { return FrameOf(a).x - (DPKGetObjectType(context, a) == DPK_SEGMENT ? -1.7 : 0.3); }},
    };
    for (const Case& test : cases)
        for (const int32_t kind : test.kinds) {
            SCOPED_TRACE(std::string(test.name) + ": " + NameOf(kind));
            Restart();
            // The upper place has a tilt of 0.1 and radii other than those asked for, so apart
            // from the fixation each case starts unfulfilled and the solver has to act.
            const DPKHandle object = Draw(kind, true);
            ASSERT_NE(test.make(object), 0u);
            ExpectSolved();
            EXPECT_NEAR(test.miss(object), 0, 3e-6);
        }
}

} // namespace
