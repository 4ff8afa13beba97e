// Splines with ends meet other shapes that are drawn anywhere near them. Judged by walking along the splines: they
// meet, and nothing went much farther for it than it had to.
#include "solver/api/tests/support/Sketch.h"

#include <algorithm>
#include <array>
#include <random>

namespace {

struct Place {
    double x, y;
};
double Between(const Place& a, const Place& b) { return std::hypot(a.x - b.x, a.y - b.y); }

// A uniform cubic spline over a parameter from 0 to `last`.
struct Spline {
    // At needs four controls or more: n of them make n - 3 spans, and each span blends four
    // neighbours. The curve begins and ends near the second and the second last, not at the
    // outermost.
    std::vector<Place> controls;
    double last;
    // When this is filled, Answer reads the controls anew from these points at each reset. While
    // it is empty, the controls stay as drawn.
    std::vector<DPKHandle> points = {}; // the controls, where the curve depends on them
    // Answer reports the range as 0 to share * last, but At still knows the whole curve. So
    // another share moves the end without moving the place that belongs to a parameter.
    double share = 1;                   // of all that the curve takes

    double HalfLength() const { return Between(controls[1], controls.end()[-2]) / 2; }
    // x and y of the place and three derivatives.
    std::array<double, 8> At(double t) const {
        const int spans = static_cast<int>(controls.size()) - 3;
        // A parameter outside the range gives the values of the nearer end. With 5 controls and
        // last = 10 there are 2 spans and speed is 0.2, so t = 5 gives all = 1, the start of the
        // second span.
        const double speed = spans / last, all = std::clamp(t * speed, 0.0, double(spans));
        // At the very end all equals spans, which would be one span too many. The last span is
        // taken there with u = 1.
        const int span = std::min(static_cast<int>(all), spans - 1);
        const double u = all - span, v = 1 - u;
        // Row d holds the derivative of order d of the four weights by u. The first row sums to 1
        // and the others to 0, so shifting the controls shifts the place and leaves the
        // derivatives alone.
        const double weights[4][4] = {
            {v * v * v / 6, (3 * u * u * u - 6 * u * u + 4) / 6, (3 * v * v * v - 6 * v * v + 4) / 6, u * u * u / 6},
            {-v * v / 2, (3 * u * u - 4 * u) / 2, (4 * v - 3 * v * v) / 2, u * u / 2},
            {v, 3 * u - 2, 3 * v - 2, u},
            {-1, 3, -3, 1}};
        std::array<double, 8> values{};
        double scale = 1;
        // The weights are differentiated by u, but callers want derivatives by t. As u grows by
        // speed for each unit of t, every further derivative takes one more factor of speed.
        for (int d = 0; d < 4; ++d, scale *= speed)
            for (int i = 0; i < 4; ++i) {
                values[2 * d] += scale * weights[d][i] * controls[span + i].x;
                values[2 * d + 1] += scale * weights[d][i] * controls[span + i].y;
            }
        return values;
    }
};

// The solver's questions about a curve arrive here. The user data must be the Spline, as Draw sets
// it, and the request tells what type data has. 0 means answered, 1 that the request is not
// served.
int32_t Answer(DPKContext context, DPKHandle curve, int32_t request, void* data) {
    auto* spline = static_cast<Spline*>(DPKGetObjectUserData(context, curve));
    if (request == DPK_REQUEST_RESET) {
        for (std::size_t i = 0; i < spline->points.size(); ++i)
            spline->controls[i] = {DPKGetObjectParam(context, spline->points[i], 0),
                                   DPKGetObjectParam(context, spline->points[i], 1)};
        // The frame is the origin with direction (1, 0), so the spline's own coordinates are those
        // of the drawing until the solver moves the curve.
        auto* frame = static_cast<DPKResetRequest*>(data);
        frame->point[0] = frame->point[1] = frame->direction[1] = 0;
        frame->direction[0] = 1;
        return 0;
    }
    if (request == DPK_REQUEST_RANGE) {
        *static_cast<DPKRangeRequest*>(data) = {0, spline->share * spline->last, 1};
        return 0;
    }
    if (request != DPK_REQUEST_CURVE_ALL) return 1;
    const auto values = spline->At(static_cast<DPKCurveRequest*>(data)->parameter);
    std::copy(values.begin(), values.end(), static_cast<DPKCurveRequest*>(data)->values);
    return 0;
}

// A random spline has at most 4 spans of at most 2 units each, so neighbouring places of a walk
// are at most about 0.07 apart.
constexpr int steps = 120; // of a walk along a spline

// An object in the drawing, as far as it can touch a spline.
struct Shape {
    int32_t kind;
    // For a line, an ellipse and a curve the third and fourth are the cosine and sine of the
    // direction. A circle has its radius in the third, and an ellipse its two radii in the last
    // two.
    std::array<double, 6> params; // x, y, and what else the kind has
    const Spline* spline = nullptr;
    double arm = 2; // what turns is measured there

    // Where a place of the drawing is when it moved along with the shape.
    Place Follow(const Shape& drawn, const Place& place) const {
        const double x = place.x - drawn.params[0], y = place.y - drawn.params[1];
        if (kind == DPK_POINT || kind == DPK_CIRCLE) return {x + params[0], y + params[1]};
        // Cosine and sine of the angle from the drawn direction to the present one. Points and
        // circles have returned before, because they hold no direction in these slots.
        const double c = params[2] * drawn.params[2] + params[3] * drawn.params[3];
        const double s = params[3] * drawn.params[2] - params[2] * drawn.params[3];
        return {params[0] + x * c - y * s, params[1] + x * s + y * c};
    }
    // How far it went, at the places that count.
    double WayFrom(const Shape& drawn, const Place& contact) const {
        if (kind == DPK_LINE) { // which may have slid along itself
            const double c = params[2], s = params[3];
            // Offsets of the contact from the line, as drawn and now. Their difference leaves out
            // any sliding along the line, and the sine below treats a half turn as no turn.
            const double before =
                (contact.y - drawn.params[1]) * drawn.params[2] - (contact.x - drawn.params[0]) * drawn.params[3];
            const double now = (contact.y - params[1]) * c - (contact.x - params[0]) * s;
            return std::abs(now - before) + arm * std::abs(c * drawn.params[3] - s * drawn.params[2]);
        }
        // Points, circles and ellipses are judged by their centres alone.
        if (kind != DPK_CURVE) return std::hypot(params[0] - drawn.params[0], params[1] - drawn.params[1]);
        double farthest = 0;
        // Nine places along the spline are carried from the drawn frame to the present one. The
        // one that went farthest counts, so a turn about any place shows.
        for (int i = 0; i <= 8; ++i) {
            const auto at = spline->At(spline->last * i / 8);
            const double c = drawn.params[2], s = drawn.params[3];
            const Place place{drawn.params[0] + at[0] * c - at[1] * s, drawn.params[1] + at[0] * s + at[1] * c};
            farthest = std::max(farthest, Between(place, Follow(drawn, place)));
        }
        return farthest;
    }

    // How far it has to go at least to touch a place where something runs along (dx, dy), a unit vector.
    double WayTo(const Place& place, double dx, double dy) const {
        const double x = place.x - params[0], y = place.y - params[1], c = params[2], s = params[3];
        double least = INFINITY;
        switch (kind) {
        case DPK_POINT:
            return std::hypot(x, y);
        case DPK_LINE:
            // 0 when the line goes through the place in the given direction or against it.
            // Otherwise the offset and the turn, made a length by arm, are added.
            return std::abs(y * c - x * s) + arm * std::abs(c * dy - s * dx);
        case DPK_CIRCLE:
            // To touch, the centre must lie one radius from the place, at a right angle to (dx,
            // dy), on either side. With radius 1, the place at (3, 0) from the centre and
            // direction (0, 1), the ways are 2 and 4, and 2 is the answer.
            for (const double r : {params[2], -params[2]}) least = std::min(least, std::hypot(x - r * dy, y + r * dx));
            return least;
        case DPK_ELLIPSE: { // at the two places where it runs the same way
            // The direction in the ellipse's own frame. The edge runs along (-a sin, b cos) there,
            // which is parallel to (u, v) where sine and cosine are as -u / a to v / b. The
            // opposite place runs the same way too, hence both sides.
            const double a = params[4], b = params[5], u = dx * c + dy * s, v = dy * c - dx * s;
            const double angle = std::atan2(-u / a, v / b), onX = a * std::cos(angle), onY = b * std::sin(angle);
            for (const int side : {1, -1})
                least = std::min(least, std::hypot(x - side * (onX * c - onY * s), y - side * (onX * s + onY * c)));
            return least;
        }
        default:
            for (int i = 0; i <= steps; ++i) {
                const auto at = spline->At(spline->last * i / steps);
                const double alongX = at[2] * c - at[3] * s, alongY = at[2] * s + at[3] * c;
                // The sine of the angle between both directions. It is divided by the length of
                // the derivative, which depends on how fast the parameter runs.
                const double turn = (alongX * dy - alongY * dx) / std::hypot(alongX, alongY);
                const double away = std::hypot(x - (at[0] * c - at[1] * s), y - (at[0] * s + at[1] * c));
                least = std::min(least, away + arm * std::abs(turn));
            }
            return least;
        }
    }
};

class SplineContacts : public Sketch {
protected:
    // Handles must be made anew after this, because the context that held them is gone. The new
    // one asks Answer about its curves.
    void Restart() {
        DPKRemoveContext(context);
        context = DPKCreateContextWithCallback(1e-6, 1e-6, Answer);
    }
    double Real(double from, double to) { return std::uniform_real_distribution<double>(from, to)(random); }

    // A gently winding one, some 2 to 9 units long. Its parameter may run much faster or slower than its length.
    Spline RandomSpline() {
        Spline spline;
        Place place{0, 0};
        double angle = Real(-3, 3);
        // 4 to 7 controls, so 1 to 4 spans. They are 2 units apart and the direction changes by at
        // most 0.8 radians from one to the next, which keeps sharp bends out.
        for (int i = 4 + static_cast<int>(Real(0, 4)); i > 0; --i) {
            spline.controls.push_back(place);
            place = {place.x + 2 * std::cos(angle), place.y + 2 * std::sin(angle)};
            angle += Real(-0.8, 0.8);
        }
        // From 0.001 to 1000, evenly spread over the powers of ten.
        spline.last = std::pow(10, Real(-3, 3));
        return spline;
    }
    Shape RandomShape(int32_t kind, const Place& near) {
        const double turn = Real(-3, 3);
        Shape shape{kind, {near.x + Real(-2, 2), near.y + Real(-2, 2), std::cos(turn), std::sin(turn)}};
        // This replaces the cosine, since a circle has its radius in that slot.
        if (kind == DPK_CIRCLE) shape.params[2] = Real(0.3, 2);
        if (kind != DPK_ELLIPSE) return shape;
        shape.params[4] = Real(1, 2);
        shape.params[5] = Real(0.5, 1);
        return shape;
    }

    DPKHandle Draw(const Shape& shape) {
        // How many parameters each kind has, in the order of the kinds' numbers from DPK_POINT on.
        // A kind beyond the fifth has no entry here.
        constexpr int counts[] = {2, 4, 3, 6, 4};
        const DPKHandle drawn = DPKCreateObject(context, shape.kind, 0, counts[shape.kind - DPK_POINT],
                                                shape.params.data(), 0, nullptr, 0, nullptr);
        // Answer gets the spline back from here and writes its controls at a reset, so it must
        // live as long as the solver may ask about the curve.
        DPKSetObjectUserData(context, drawn, const_cast<Spline*>(shape.spline));
        return drawn;
    }
    Shape Now(DPKHandle object, const Shape& drawn) const {
        // Kind, spline and arm stay as drawn, and so does each slot that the object has no
        // parameter for.
        Shape now = drawn;
        for (uint32_t i = 0; i < 6 && drawn.kind != DPK_SEGMENT; ++i)
            if (static_cast<int>(i) < DPKGetObjectParamCount(context, object)) now.params[i] = Param(object, i);
        return now;
    }

    // How far the other shape is from the place that the contact tells, which is its last parameter.
    double GapAt(DPKHandle contact, const Shape& curve, const Shape& curveNow, const Shape& otherNow) const {
        const auto index = static_cast<uint32_t>(DPKGetObjectParamCount(context, contact) - 1);
        const auto at = curve.spline->At(Param(contact, index));
        const Place here = curveNow.Follow(curve, {at[0], at[1]});
        // The tip of the tangent goes through Follow like the place itself. The difference of the
        // two is then the tangent as the curve lies now, made a unit vector for WayTo below.
        const Place ahead = curveNow.Follow(curve, {at[0] + at[2], at[1] + at[3]});
        const double speed = Between(here, ahead);
        return otherNow.WayTo(here, (ahead.x - here.x) / speed, (ahead.y - here.y) / speed);
    }
    // That the other shape has to go to touch the spline anywhere, and where that is.
    static std::pair<double, Place> LeastWay(const Spline& spline, const Shape& other) {
        std::pair<double, Place> least{INFINITY, {}};
        for (int i = 0; i <= steps; ++i) {
            const auto at = spline.At(spline.last * i / steps);
            const double speed = std::hypot(at[2], at[3]);
            const double way = other.WayTo({at[0], at[1]}, at[2] / speed, at[3] / speed);
            // Of places that are equally near the first one stays.
            if (way < least.first) least = {way, {at[0], at[1]}};
        }
        return least;
    }

    // The fixture is made anew for each test, so each begins with the same series of numbers. One
    // more draw in a test changes the figures that follow in it.
    std::mt19937 random{4};
};

TEST_F(SplineContacts, GoNoFartherThanTheyMust) {
    constexpr int placements = 500;
    // The values index heldNames, so both must keep the same order.
    enum Held { TheSpline, Nothing, ItsPoints, TheOther };
    constexpr const char* heldNames[] = {"the spline is fixed", "nothing is fixed", "the spline follows its points",
                                         "the other is fixed"};
    constexpr struct {
        int32_t kind;
        const char* name;
    } kinds[] = {{DPK_POINT, "point"},
                 {DPK_LINE, "line"},
                 {DPK_CIRCLE, "circle"},
                 {DPK_ELLIPSE, "ellipse"},
                 {DPK_CURVE, "spline"}};
    for (const auto& [kind, name] : kinds)
        for (const Held held : {TheSpline, Nothing, ItsPoints, TheOther}) {
            SCOPED_TRACE(std::string(name) + ", " + heldNames[held]);
            int failures = 0, jumps = 0;
            for (int i = 0; i < placements; ++i) {
                Restart();
                Spline spline = RandomSpline(), otherSpline = RandomSpline();
                const auto somewhere = spline.At(Real(0, spline.last));
                const Shape curve{DPK_CURVE, {0, 0, 1, 0}, &spline};
                Shape other = RandomShape(kind, {somewhere[0], somewhere[1]});
                // Has to be set before Draw, which hands the pointer on to the solver.
                other.spline = &otherSpline;
                // Turning is measured at half the length of the other spline when that one may
                // turn, else at half the length of the first.
                other.arm = kind == DPK_CURVE && held != TheOther ? otherSpline.HalfLength() : spline.HalfLength();

                const DPKHandle drawn = Draw(curve), drawnOther = Draw(other);
                if (held == TheSpline) DPKCreateFixation(context, drawn);
                if (held == TheOther) DPKCreateFixation(context, drawnOther);
                if (held == ItsPoints) {
                    // The list must be complete before the solver resets the curve, because Answer
                    // takes the controls from it.
                    for (const Place& control : spline.controls) spline.points.push_back(Point(control.x, control.y));
                    DPKCreateCurveDependency(context, drawn, static_cast<int32_t>(spline.points.size()),
                                             spline.points.data());
                }
                const DPKHandle contact =
                    (kind == DPK_POINT ? DPKCreateIncidence : DPKCreateTangency)(context, drawnOther, drawn);
                ASSERT_NE(contact, 0u);
                const bool isSolved = Solve() & DPK_STATUS_SATISFIED;

                const Shape curveNow = Now(drawn, curve), otherNow = Now(drawnOther, other);
                // A second spline is measured by a walk in steps, which may miss the touching
                // place by half a step and some turn. The other kinds are measured in closed form,
                // so they have to be far closer.
                failures += !isSolved || GapAt(contact, curve, curveNow, otherNow) > (kind == DPK_CURVE ? 0.1 : 2e-5);
                const auto [least, nearest] = LeastWay(spline, other);
                const double went = std::max(curveNow.WayFrom(curve, nearest), otherNow.WayFrom(other, nearest));
                // The least way is itself an estimate, hence the allowance. If 0.5 would do, up to
                // 1.52 is accepted.
                jumps += went > 3 * least + 0.02;
            }
            EXPECT_EQ(failures, 0);
            EXPECT_EQ(jumps, 0);
        }
}

// Drawn beyond an end, but kept by a distance where only a place within the spline will do.
TEST_F(SplineContacts, LeaveTheirEndsWhenTheyMust) {
    for (int i = 0; i < 200; ++i) {
        Restart();
        Spline spline = RandomSpline();
        const Shape curve{DPK_CURVE, {0, 0, 1, 0}, &spline};
        const auto end = spline.At(0), meant = spline.At(Real(0.05, 0.5) * spline.last);
        const double speed = std::hypot(end[2], end[3]), beyond = Real(0.1, 1);
        const DPKHandle drawn = Draw(curve);
        DPKCreateFixation(context, drawn);
        // Behind the start, against the direction in which the spline sets out.
        const DPKHandle point = Point(end[0] - beyond * end[2] / speed, end[1] - beyond * end[3] / speed);
        const DPKHandle from = FixedPoint(end[0] - 4 * end[2] / speed, end[1] - 4 * end[3] / speed);
        // The fixed point is 4 behind the start. On a straight spline, a meant place 1 unit along
        // asks for a distance of 5, which the end at 4 cannot give, so the point has to go on
        // along the spline.
        DPKCreateDistance(context, std::hypot(meant[0] - X(from), meant[1] - Y(from)), from, point);
        DPKCreateIncidence(context, point, drawn);
        ExpectSolved();
        EXPECT_LT(std::hypot(X(point) - meant[0], Y(point) - meant[1]), 1e-3) << i;
    }
}

// A line or an arc that ends where a spline does goes on smoothly, though it could touch the spline elsewhere with less
// turning. The point that both have in common may be one that the spline is drawn through, or one that lies on it.
TEST_F(SplineContacts, JointsAreSmooth) {
    constexpr double radius = 1.3;
    for (const bool isDrawnThrough : {true, false})
        for (const bool isArc : {true, false}) {
            SCOPED_TRACE(testing::Message() << "drawn through " << isDrawnThrough << ", arc " << isArc);
            int failures = 0;
            for (int i = 0; i < 200; ++i) {
                Restart();
                Spline spline = RandomSpline();
                const auto end = spline.At(0);
                // Off by up to half a radian, and every second time pointing backwards, which is
                // just as smooth.
                const double along = std::atan2(end[3], end[2]), turn = along + Real(-0.5, 0.5) + (i % 2 ? M_PI : 0);
                const double dx = std::cos(turn), dy = std::sin(turn);
                const DPKHandle drawn = Draw({DPK_CURVE, {0, 0, 1, 0}, &spline}), joint = Point(end[0], end[1]);
                // The centre lies one radius to the side of (dx, dy), so the circle goes through
                // the joint from the start and runs along that direction there.
                const DPKHandle other =
                    isArc ? Circle(end[0] - radius * dy, end[1] + radius * dx, radius) : Line(end[0], end[1], dx, dy);
                DPKCreateFixation(context, isDrawnThrough ? joint : drawn);
                if (isDrawnThrough)
                    DPKCreateCurveDependency(context, drawn, 1, &joint);
                else
                    DPKCreateIncidence(context, joint, drawn);
                DPKCreateIncidence(context, joint, other);
                // Without a given radius the circle could also change its size instead of only
                // turning about the joint.
                if (isArc) DPKCreateRadius(context, radius, other);
                DPKCreateTangency(context, other, drawn);
                const bool isSolved = Solve() & DPK_STATUS_SATISFIED;
                // The placing of the centre read backwards: joint minus centre is radius * (dy,
                // -dx), and the angle follows from that.
                const double runs = isArc ? std::atan2(X(joint) - X(other), Y(other) - Y(joint))
                                          : std::atan2(Param(other, 3), Param(other, 2));
                // The sine is 0 for both ways of running along the spline.
                failures += !isSolved || std::abs(std::sin(runs - along)) > 1e-8 ||
                            std::hypot(X(joint) - end[0], Y(joint) - end[1]) > 1e-5;
            }
            EXPECT_EQ(failures, 0);
        }
}

TEST_F(SplineContacts, ChangedEndsCount) {
    Restart();
    // x is 0.4 times the parameter, so a share moves the end to 4 * share.
    Spline spline{{{-2, 0}, {0, 0}, {2, 0}, {4, 0}, {6, 0}}, 10}; // from 0 to 4 on the x axis
    const Shape curve{DPK_CURVE, {0, 0, 1, 0}, &spline};
    const DPKHandle drawn = Draw(curve), point = Point(3, 0.5);
    DPKCreateFixation(context, drawn);
    DPKCreateIncidence(context, point, drawn);
    // The share is known to Answer alone, so the solver has to be told each time that the curve
    // has changed.
    const auto changeEnd = [&](double share) {
        spline.share = share;
        DPKObjectModified(context, drawn);
    };
    ExpectSolved();
    ExpectAt(point, 3, 0);
    // The end comes back to 2. The point at 3 is past it and has to follow, and dragging it
    // outwards must not get it over the end.
    changeEnd(0.5);
    ExpectSolved();
    ExpectAt(point, 2, 0);
    for (int i = 0; i < 5; ++i) Drag(point, 0.2, 0);
    ExpectAt(point, 2, 0, 1e-4);

    changeEnd(0.75); // past the old end, up to the new one
    ExpectSolved();
    ExpectAt(point, 2, 0, 1e-4);
    // Ten steps of 0.2 would lead from 2 to 4, but the end is now at 3.
    for (int i = 0; i < 10; ++i) Drag(point, 0.2, 0);
    ExpectAt(point, 3, 0, 1e-4);
    for (int i = 0; i < 5; ++i) Drag(point, -0.2, 0);
    ExpectAt(point, 2, 0, 1e-4);

    DPKCreateFixation(context, point);
    ExpectSolved();
    // The end goes to 1 while the point is fixed at 2, so no solution is left and the solver has
    // to say so.
    changeEnd(0.25);
    EXPECT_FALSE(Solve() & DPK_STATUS_SATISFIED);
}

} // namespace
