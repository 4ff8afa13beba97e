// Every kind of constraint on every kind of geometry that takes it, judged by the geometry: drawn straight and turned,
// with either argument held in place, in either order.

#include "solver/api/tests/support/Sketch.h"

#include <functional>
#include <string>

namespace {

constexpr double Pi = 3.14159265358979323846;
// Brings an angle into -Pi to Pi, so that angles a full turn apart compare equal: 3 * Pi / 2
// becomes -Pi / 2, and 2 * Pi becomes 0.
double Fold(double angle) { return std::remainder(angle, 2 * Pi); }

using Handles = std::vector<DPKHandle>;

// Takes unturned coordinates and passes turned ones to the drawing calls of the base. The turn is
// applied as each object is created, so it has to be set before the first one is drawn.
struct TurnedDrawing : Drawing {
    // Everything is drawn turned by this about the origin.
    double turn = 0;

    DPKHandle P(double x, double y) {
        const auto [tx, ty] = Turned(x, y);
        return Point(tx, ty);
    }
    DPKHandle L(double x, double y, double dx, double dy) {
        const auto [tx, ty] = Turned(x, y);
        // A direction can go through the same function as a place because the rotation is about
        // the origin and adds no shift.
        const auto [tdx, tdy] = Turned(dx, dy);
        return Line(tx, ty, tdx, tdy);
    }
    DPKHandle C(double x, double y, double radius) {
        const auto [tx, ty] = Turned(x, y);
        return Circle(tx, ty, radius);
    }
    DPKHandle E(double x, double y, double dx, double dy) {
        const auto [tx, ty] = Turned(x, y);
        const auto [tdx, tdy] = Turned(dx, dy);
        // Each ellipse starts with 2 and 1, so the cases that set a radius ask for other values,
        // 3.5 and 0.5.
        return Ellipse(tx, ty, tdx, tdy, 2, 1);
    }

    // Reads the present direction from parameters 2 and 3. It has no meaning for a circle, whose
    // parameter 2 is the radius.
    double Angle(DPKHandle object) const { return std::atan2(Param(object, 3), Param(object, 2)); }
    // 0 when the angle is a multiple of the step.
    static double OffStep(double angle, double step) { return std::abs(std::remainder(angle, step)); }
    double Radius(DPKHandle circle) const { return Param(circle, 2); }

    // Counterclockwise for a positive turn: at a quarter turn (1, 0) becomes (0, 1).
    std::pair<double, double> Turned(double x, double y) const {
        return {x * std::cos(turn) - y * std::sin(turn), x * std::sin(turn) + y * std::cos(turn)};
    }
};

// The handles that draw returns go in the same order to constrain and to error, which pick them by
// index. Changing the order in a drawing therefore means changing each case that uses it.
struct Case {
    const char* name;
    std::function<Handles(TurnedDrawing&)> draw;
    std::function<DPKHandle(DPKContext, const Handles&)> constrain;
    // Zero when the constraint holds. It must not be negative, as the test only checks that it is
    // small; hence the absolute values in the cases.
    std::function<double(const TurnedDrawing&, const Handles&)> error;
};

// Most constraints take two objects in either order.
using TwoObjects = DPKHandle (*)(DPKContext, DPKHandle, DPKHandle);
auto Two(TwoObjects create) {
    return [create](DPKContext context, const Handles& h) { return create(context, h[0], h[1]); };
}
// Only the constraint sees the other order. The error function and the choice of the fixed object
// still go by the drawing's order.
auto Swapped(TwoObjects create) {
    return [create](DPKContext context, const Handles& h) { return create(context, h[1], h[0]); };
}
auto One(DPKHandle (*create)(DPKContext, DPKHandle)) {
    return [create](DPKContext context, const Handles& h) { return create(context, h[0]); };
}
// The signature of the function passed in picks between this overload for one object and the next
// for two.
auto Valued(DPKHandle (*create)(DPKContext, double, DPKHandle), double value) {
    return [=](DPKContext context, const Handles& h) { return create(context, value, h[0]); };
}
auto Valued(DPKHandle (*create)(DPKContext, double, DPKHandle, DPKHandle), double value) {
    return [=](DPKContext context, const Handles& h) { return create(context, value, h[0], h[1]); };
}

std::vector<Case> Cases() {
    using C = TurnedDrawing;
    const auto points = [](C& s) { return Handles{s.P(0, 0), s.P(1, 0.5)}; };
    const auto pointAndLine = [](C& s) { return Handles{s.P(2, 1.5), s.L(-1, 0, 3, 0.5)}; };
    // The point starts 2.5 from the centre of a circle of radius 2, so neither incidence nor
    // concentricity holds beforehand.
    const auto pointAndCircle = [](C& s) { return Handles{s.P(2, 1.5), s.C(0, 0, 2)}; };
    // The centres are about 4.61 apart and the radii add up to 3.5, so the circles start outside
    // each other with a gap.
    const auto circles = [](C& s) { return Handles{s.C(0, 0, 2), s.C(4.5, 1, 1.5)}; };
    // The centres are about 1.41 apart. Touching from inside needs 3 - 1 = 2 with these radii, so
    // the small circle starts clear of the big one.
    const auto nestedCircles = [](C& s) { return Handles{s.C(0, 0, 3), s.C(1, 1, 1)}; };
    const auto circleAndLine = [](C& s) { return Handles{s.C(0, 3, 2), s.L(-1, 0, 3, 0.5)}; };
    // Offset is signed, and here it starts negative. The matching error adds the radius, so an
    // offset of -2 with a radius of 2 passes while the mirrored position at 2 would not.
    const auto circleBelowLine = [](C& s) { return Handles{s.C(0, -3, 2), s.L(-1, 0, 3, 0.5)}; };
    const auto lines = [](C& s) { return Handles{s.L(0, 0, 1, 0.2), s.L(0, 2, 3, 0)}; };
    // The directions start about 1.22 apart, so Pi / 3 needs a small turn and -Pi / 3 a much
    // larger one through zero.
    const auto crossing = [](C& s) { return Handles{s.L(0, 0, 1, 0.2), s.L(0, 2, 0.3, 2)}; };
    const auto lineAndEllipse = [](C& s) { return Handles{s.L(0, 0, 1, 0.2), s.E(4, 2, 1, 0.4)}; };

    const auto apart = [](const C& s, const Handles& h) { return s.Distance(h[0], h[1]); };
    // Goes from the first object to the second with its sign, so Pi / 3 and -Pi / 3 are different
    // goals. Folding lets a straight angle that comes out as -Pi pass: -Pi - Pi is a full turn,
    // which folds to 0.
    const auto turnOff = [](double value) {
        return [=](const C& s, const Handles& h) { return std::abs(Fold(s.Angle(h[1]) - s.Angle(h[0]) - value)); };
    };
    // A step of Pi accepts opposite directions too, since a difference of Pi leaves no remainder.
    const auto parallel = [](const C& s, const Handles& h) { return C::OffStep(s.Angle(h[1]) - s.Angle(h[0]), Pi); };
    const auto perpendicular = [](const C& s, const Handles& h) {
        // Either sense of the right angle passes: a difference of -Pi / 2 becomes -Pi, a whole
        // step.
        return C::OffStep(s.Angle(h[1]) - s.Angle(h[0]) - Pi / 2, Pi);
    };

    return {
        {"two points", points, Two(DPKCreateIncidence), apart},
        {"point on line", pointAndLine, Two(DPKCreateIncidence),
         [](const C& s, const Handles& h) { return std::abs(s.Offset(h[0], h[1])); }},
        {"point on circle", pointAndCircle, Swapped(DPKCreateIncidence),
         [](const C& s, const Handles& h) { return std::abs(s.Distance(h[0], h[1]) - s.Radius(h[1])); }},
        {"circle on circle", circles, Two(DPKCreateIncidence),
         [](const C& s, const Handles& h) {
             // The same circle needs the same centre and the same radius. Neither term can be
             // negative, so one can't cancel the other.
             return s.Distance(h[0], h[1]) + std::abs(s.Radius(h[0]) - s.Radius(h[1]));
         }},
        {"line on line", lines, Two(DPKCreateIncidence),
         [=](const C& s, const Handles& h) { return std::abs(s.Offset(h[0], h[1])) + parallel(s, h); }},

        {"concentric circles", circles, Two(DPKCreateConcentric), apart},
        {"point in circle's centre", pointAndCircle, Swapped(DPKCreateConcentric), apart},
        {"ellipse round point",
         [](C& s) {
             return Handles{s.P(0, 1), s.E(3, 1, 1, 2)};
         },
         Two(DPKCreateConcentric), apart},

        {"angle", crossing, Valued(DPKCreateAngle, Pi / 3), turnOff(Pi / 3)},
        {"negative angle", crossing, Valued(DPKCreateAngle, -Pi / 3), turnOff(-Pi / 3)},
        {"obtuse angle", lines, Valued(DPKCreateAngle, 2.5), turnOff(2.5)},
        {"angle of 0", lines, Valued(DPKCreateAngle, 0.0), turnOff(0)},
        {"straight angle", lines, Valued(DPKCreateAngle, Pi), turnOff(Pi)},
        {"angle of ellipse", lineAndEllipse, Valued(DPKCreateAngle, 1.0), turnOff(1)},
        {"perpendicular", crossing, Two(DPKCreatePerpendicularity), perpendicular},
        {"perpendicular ellipse", lineAndEllipse, Two(DPKCreatePerpendicularity), perpendicular},
        {"parallel", lines, Two(DPKCreateParallelity), parallel},
        {"parallel ellipse", lineAndEllipse, Swapped(DPKCreateParallelity), parallel},
        {"angle to x axis", crossing, Valued(DPKCreateAngleOX, 0.7),
         [](const C& s, const Handles& h) { return std::abs(Fold(s.Angle(h[0]) - 0.7)); }},
        {"angle of 0 to x axis", crossing, Valued(DPKCreateAngleOX, 0.0),
         [](const C& s, const Handles& h) { return std::abs(Fold(s.Angle(h[0]))); }},
        {"horizontal line", crossing, One(DPKCreateHorizontality),
         [](const C& s, const Handles& h) { return C::OffStep(s.Angle(h[0]), Pi); }},
        {"vertical line", crossing, One(DPKCreateVerticality),
         [](const C& s, const Handles& h) { return C::OffStep(s.Angle(h[0]) - Pi / 2, Pi); }},
        {"horizontal ellipse", [](C& s) { return Handles{s.E(3, 1, 1, 2)}; }, One(DPKCreateHorizontality),
         [](const C& s, const Handles& h) { return C::OffStep(s.Angle(h[0]), Pi); }},

        {"circles side by side", circles, Two(DPKCreateTangency),
         [](const C& s, const Handles& h) {
             // Touching from outside means that the distance equals the sum of the radii. Circles
             // that ended up one inside the other would fail.
             return std::abs(s.Distance(h[0], h[1]) - s.Radius(h[0]) - s.Radius(h[1]));
         }},
        {"circle in circle", nestedCircles, Two(DPKCreateTangency),
         [](const C& s, const Handles& h) {
             // The first circle drawn is the outer one: its radius must equal the distance plus
             // the inner radius, as in 3 = 2 + 1.
             return std::abs(s.Radius(h[0]) - s.Distance(h[0], h[1]) - s.Radius(h[1]));
         }},
        {"circle in circle, swapped", nestedCircles, Swapped(DPKCreateTangency),
         [](const C& s, const Handles& h) {
             // The formula is the same as in the case before, because swapping the arguments
             // leaves the handles in drawing order.
             return std::abs(s.Radius(h[0]) - s.Distance(h[0], h[1]) - s.Radius(h[1]));
         }},
        {"circle above line", circleAndLine, Two(DPKCreateTangency),
         [](const C& s, const Handles& h) { return std::abs(s.Offset(h[0], h[1]) - s.Radius(h[0])); }},
        {"circle below line", circleBelowLine, Swapped(DPKCreateTangency),
         [](const C& s, const Handles& h) { return std::abs(s.Offset(h[0], h[1]) + s.Radius(h[0])); }},

        {"radius", circles, Valued(DPKCreateRadius, 2.5),
         [](const C& s, const Handles& h) { return std::abs(s.Radius(h[0]) - 2.5); }},
        {"major radius", [](C& s) { return Handles{s.E(3, 1, 1, 2)}; }, Valued(DPKCreateMajorRadius, 3.5),
         [](const C& s, const Handles& h) { return std::abs(s.Param(h[0], 4) - 3.5); }},
        {"minor radius", [](C& s) { return Handles{s.E(3, 1, 1, 2)}; }, Valued(DPKCreateMinorRadius, 0.5),
         [](const C& s, const Handles& h) { return std::abs(s.Param(h[0], 5) - 0.5); }},
        {"equal radii", circles, Two(DPKCreateEqualRadius),
         [](const C& s, const Handles& h) { return std::abs(s.Radius(h[0]) - s.Radius(h[1])); }},

        {"equal distances of points",
         [](C& s) {
             // The two distances start at 3 and about 2.24.
             return Handles{s.P(0, 0), s.P(3, 0), s.P(1, 2), s.P(2, 4)};
         },
         [](DPKContext context, const Handles& h) { return DPKCreateEqualDistance(context, h[0], h[1], h[2], h[3]); },
         [](const C& s, const Handles& h) { return std::abs(s.Distance(h[0], h[1]) - s.Distance(h[2], h[3])); }},
        {"as far from a line as two points",
         [](C& s) {
             return Handles{s.P(1, -1), s.L(0, 0, 1, 0), s.P(1, 2), s.P(2, 4)};
         },
         [](DPKContext context, const Handles& h) { return DPKCreateEqualDistance(context, h[0], h[1], h[2], h[3]); },
         [](const C& s, const Handles& h) {
             // The inner absolute value drops the side of the line, as the point starts below it
             // and only its distance matters.
             return std::abs(std::abs(s.Offset(h[0], h[1])) - s.Distance(h[2], h[3]));
         }},
        {"between two points",
         [](C& s) {
             // Judged by equal distance to both points, which starts at about 3.16 against 1.41.
             return Handles{s.P(0, 1), s.P(3, 0), s.P(-1, 2)};
         },
         [](DPKContext context, const Handles& h) { return DPKCreateMidPoint(context, h[0], h[1], h[2]); },
         [](const C& s, const Handles& h) { return std::abs(s.Distance(h[0], h[1]) - s.Distance(h[0], h[2])); }},
        {"between two lines",
         [](C& s) {
             // The point starts between the lines, 1 from the first and about 2.12 from the
             // second.
             return Handles{s.P(4, 1), s.L(0, 0, 1, 0), s.L(0, 0, 1, 1)};
         },
         [](DPKContext context, const Handles& h) { return DPKCreateMidPoint(context, h[0], h[1], h[2]); },
         [](const C& s, const Handles& h) {
             // A point between the two lines lies to the left of one and to the right of the
             // other, so the offsets differ in sign and are compared by size.
             return std::abs(std::abs(s.Offset(h[0], h[1])) - std::abs(s.Offset(h[0], h[2])));
         }},
    };
}

TEST(ConstraintKinds, HoldInEveryPosition) {
    // Each case runs at four turns, with nothing held or with the first or second object held. The
    // turn of -1.5707 falls just short of a quarter, which brings directions close to the axes
    // without reaching them.
    for (const Case& item : Cases())
        for (const double turn : {0.0, 0.4, 2.9, -1.5707})
            for (const int fixed : {-1, 0, 1}) {
                // Names the combination in the failure message, which the loops would otherwise
                // leave unclear.
                SCOPED_TRACE(std::string(item.name) + ", turned by " + std::to_string(turn) + ", fixed " +
                             std::to_string(fixed));
                // A new drawing for each combination keeps earlier solutions and fixations from
                // affecting the next one.
                TurnedDrawing drawing;
                drawing.turn = turn;
                const Handles handles = item.draw(drawing);
                const DPKHandle constraint = item.constrain(drawing.context, handles);
                // Stands before the skip below, so creation is checked even for combinations that
                // aren't solved. A failure here ends the whole test, not just this case.
                ASSERT_NE(constraint, 0u);
                // What concerns a single object can't change it when it is fixed.
                if (fixed >= static_cast<int>(handles.size()) ||
                    (fixed == 0 && DPKGetObjectRefCount(drawing.context, constraint) == 1))
                    continue;
                // With -1 nothing is held. Objects after the second, as in the equal distance
                // cases, are never the held one.
                if (fixed >= 0) DPKCreateFixation(drawing.context, handles[fixed]);
                drawing.ExpectSolved();
                // One bound serves lengths and angles alike. Solving is checked just before, but
                // the geometry is measured here independently of what the solver reports.
                EXPECT_LT(item.error(drawing, handles), 3e-6);
            }
}

} // namespace
