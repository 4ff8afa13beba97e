/*
 * Models a drawing a second time, in a plain and slow way, to tell whether relations hold, where a
 * solution near by lies and which relations follow from others. Misses turns a relation into
 * numbers that are 0 when it holds. rowsOf differentiates them by the ways in which shapes can go,
 * Basis makes the rows orthonormal, and Approach steps along them until the misses vanish;
 * Independence and DependenceOf read the same basis. Arm turns angles into lengths, so that both
 * can be compared. Relations and segments name shapes by index, which Append and Remove keep
 * right.
 */
#include "solver/api/tests/support/Figure.h"

#include "solver/foundation/DPKGroups.h"

#include <algorithm>
#include <cmath>
#include <ostream>

namespace {

constexpr double Pi = 3.14159265358979323846;

double Dot(const std::vector<double>& a, const std::vector<double>& b) {
    double sum = 0;
    for (std::size_t i = 0; i < a.size(); ++i) sum += a[i] * b[i];
    return sum;
}
void Add(std::vector<double>& a, double factor, const std::vector<double>& b) {
    for (std::size_t i = 0; i < a.size(); ++i) a[i] += factor * b[i];
}
// The sign is kept, since callers need to know from which side a shape comes. Of equals the first
// is taken.
double Least(double a, double b) { return std::abs(a) <= std::abs(b) ? a : b; }

// Where a function has no slope between the second and the third of four places at equal steps, as parts of the step.
// Those may be two: it is taken as the cubic through the four values.
std::vector<double> TurnsBetween(const double* values) {
    constexpr double atAnEnd = 0.2; // the cubic is near, not exact: better one twice than none
    // a, b and c make the slope a t² + b t + c of the cubic, with the four places at t = -1, 0, 1
    // and 2. The values 2.25, 0.25, 0.25, 2.25 give 0, 2 and -1, hence a turn at 0.5.
    const double a = (3 * (values[1] - values[2]) + values[3] - values[0]) / 2;
    const double b = values[0] - 2 * values[1] + values[2];
    const double c = (6 * values[2] - 2 * values[0] - 3 * values[1] - values[3]) / 6;
    // b and the root are added with the same sign, so that nothing cancels. The two solutions are
    // then sum / a and c / sum, and the second stays exact when a is nearly 0.
    const double root = std::sqrt(b * b - 4 * a * c), sum = -(b + std::copysign(root, b)) / 2;
    std::vector<double> turns;
    // Without a turn the root is not a number, and for a parabola sum / a is infinite. Both fail
    // the comparison, as do four equal values, so they need no case of their own.
    for (const double turn : {sum / a, c / sum})
        if (turn >= -atAnEnd && turn <= 1 + atAnEnd) turns.push_back(turn);
    return turns;
}

} // namespace

// Orthonormal, one for each row that isn't made of earlier ones.
struct Figure::Basis {
    std::vector<Row> directions;
    // A row is the sum of the directions, each times its entry here. The entries make a triangle:
    // a row that added a direction has that one as its last, which Approach uses to solve by
    // substitution.
    std::vector<Row> shares; // of the rows, by direction
    // 1 if each row stands at right angles to those before, near 0 if some row is made of earlier
    // ones.
    double least = 1;        // what any row adds of its own, by its length

    // What is left of a row, by its length, when the directions so far are taken out.
    double Reduce(Row& row, Row& share) const {
        const double length = std::sqrt(Dot(row, row));
        // A row of zeros asks for nothing, and dividing by its length has to be avoided.
        if (length == 0) return 0;
        share.assign(directions.size(), 0);
        for (int round = 0; round < 2; ++round) // rounding leaves something the first time
            for (std::size_t i = 0; i < directions.size(); ++i) {
                const double part = Dot(row, directions[i]);
                share[i] += part;
                Add(row, -part, directions[i]);
            }
        // As a share of the first length, so that limits on it don't depend on how large a row is.
        return std::sqrt(Dot(row, row)) / length;
    }
    void Take(Row row) {
        Row share;
        const double own = Reduce(row, share);
        least = std::min(least, own);
        // The length of what is left, not of the whole row. (3, 4) gives the direction (0.6, 0.8)
        // and the share 5; (6, 8) after it leaves nothing and has the share 10 alone.
        const double length = std::sqrt(Dot(row, row));
        // The rows come from differences and are not exact. A smaller remainder would be noise,
        // and making it a direction of length 1 would blow the noise up.
        if (own > 1e-7) {
            for (double& entry : row) entry /= length;
            directions.push_back(std::move(row));
            share.push_back(length);
        }
        // Also for a row that added nothing, because Approach counts shares and conditions in
        // step.
        shares.push_back(std::move(share));
    }
};

std::array<double, 6> Figure::Shape::Params() const {
    // The radius comes third here, where the other kinds have the cosine.
    if (kind == DPK_CIRCLE) return {x, y, radii[0]};
    return {x, y, std::cos(angle), std::sin(angle), radii[0], radii[1]};
}

// --- what relations ask for ------------------------------------------------------------------------------------------

bool Figure::HasValue(int32_t kind) {
    constexpr int32_t kinds[] = {DPK_DISTANCE,
                                 DPK_ANGLE,
                                 DPK_ANGLE_OX,
                                 DPK_GIVEN_RADIUS,
                                 DPK_GIVEN_MAJOR_RADIUS,
                                 DPK_GIVEN_MINOR_RADIUS,
                                 DPK_HORIZONTAL_DISTANCE,
                                 DPK_VERTICAL_DISTANCE};
    return std::find(std::begin(kinds), std::end(kinds), kind) != std::end(kinds);
}

bool Figure::IsOfSegment(const Relation& relation) const {
    return std::any_of(relation.shapes.begin(), relation.shapes.end(),
                       [this](int shape) { return shapes[shape].kind == DPK_SEGMENT; });
}

bool Figure::isStraight(int shape) const { return shapes[shape].kind == DPK_LINE || shapes[shape].kind == DPK_SEGMENT; }

// A place on the shape or its centre, with a unit direction. A segment has no place or angle of
// its own: its ray runs from its first end to its second.
Figure::Ray Figure::rayOf(int shape) const {
    const Shape& s = shapes[shape];
    if (s.kind != DPK_SEGMENT) return {s.x, s.y, std::cos(s.angle), std::sin(s.angle)};
    const Shape &a = shapes[s.ends[0]], &b = shapes[s.ends[1]];
    // The ends must be apart. If they coincide, the direction is not a number.
    const double length = std::hypot(b.x - a.x, b.y - a.y);
    return {a.x, a.y, (b.x - a.x) / length, (b.y - a.y) / length};
}

double Figure::distance(int a, int b) const { return std::hypot(shapes[a].x - shapes[b].x, shapes[a].y - shapes[b].y); }

// From a to b, between -Pi and Pi. Callers take its sine or cosine where the way a line points
// doesn't matter.
double Figure::turnBetween(int a, int b) const {
    const Ray f = rayOf(a), g = rayOf(b);
    return std::atan2(f.dx * g.dy - f.dy * g.dx, f.dx * g.dx + f.dy * g.dy);
}

// Near the shape, how far a place lies to one side of it; 0 on it.
double Figure::sideOf(int shape, double px, double py) const {
    const Shape& s = shapes[shape];
    const Ray ray = rayOf(shape);
    // The place in the shape's own frame, u along the ray and v across it.
    const double u = (px - ray.x) * ray.dx + (py - ray.y) * ray.dy, v = ray.OffsetOf(px, py);
    switch (s.kind) {
    case DPK_CIRCLE:
        return std::hypot(u, v) - s.radii[0];
    case DPK_ELLIPSE: {
        // size is 1 on the edge and grows evenly from the centre. Divided by its slope, size - 1
        // becomes a distance near the edge: with radii 2 and 1, the place (3, 0) has size 1.5 and
        // gives 0.5 * 1.5 / 0.75 = 1. The lower bound keeps the divisor from being 0 at the
        // centre.
        const double a = s.radii[0], b = s.radii[1], size = std::hypot(u / a, v / b);
        return (size - 1) * size / std::max(std::hypot(u / (a * a), v / (b * b)), 1e-9);
    }
    case DPK_CURVE:
        // The curve is the parabola u = v² / 4 with v from -HalfCurve to HalfCurve. Past an end
        // the distance to that end counts, which has no sign.
        if (std::abs(v) > HalfCurve) return std::hypot(u - HalfCurve * HalfCurve / 4, std::abs(v) - HalfCurve);
        // Again the value divided by the length of its slope, here of (-1, v / 2).
        return (v * v / 4 - u) / std::sqrt(1 + v * v / 4);
    default:
        return v;
    }
}

bool Figure::mayBeArc(int shape) const {
    return std::any_of(relations.begin(), relations.end(), [&](const Relation& relation) {
        return relation.kind == DPK_INCIDENCE && (relation.shapes[0] == shape || relation.shapes[1] == shape);
    });
}

// The shapes touch where one that is walked along comes nearest to the other's edge, from whichever side. Arcs, which
// have points on them, and curves may do so where it is only nearer than right beside; curves also at an end, if they
// run the same way as the other there.
double Figure::extremeSide(int walked, int object) const {
    constexpr int steps = 96;
    const Shape& s = shapes[walked];
    const Ray ray = rayOf(walked);
    const bool isCurve = s.kind == DPK_CURVE;
    // A curve is walked from end to end by its v, an ellipse once around by its angle.
    const double first = isCurve ? -HalfCurve : 0, step = (isCurve ? 2 * HalfCurve : 2 * Pi) / steps;
    const auto at = [&](double t) {
        const double u = isCurve ? t * t / 4 : s.radii[0] * std::cos(t);
        const double v = isCurve ? t : s.radii[1] * std::sin(t);
        return sideOf(object, ray.x + u * ray.dx - v * ray.dy, ray.y + u * ray.dy + v * ray.dx);
    };
    const auto refined = [&](double t) { // by parabolas
        // Each round puts a parabola through three places and goes to its turn, by at most one
        // reach, so that it can't run off to another extreme. The reach then shrinks to a quarter.
        // Maxima are found as well as minima.
        for (double reach = step / 4; reach > 1e-5; reach /= 4) {
            const double before = at(t - reach), after = at(t + reach), bend = before - 2 * at(t) + after;
            if (bend != 0) t += std::clamp((before - after) / (2 * bend), -1.0, 1.0) * reach;
        }
        return t;
    };
    std::vector<double> sides, extremes; // from one step before the first to one after the last
    // The extra places give the first and the last step a neighbour on both sides, as TurnsBetween
    // needs four values to judge the step in the middle.
    for (int i = -1; i <= steps + 1; ++i) sides.push_back(at(first + i * step));
    for (int i = 0; i < steps; ++i)
        for (const double part : TurnsBetween(&sides[i]))
            if (const double t = refined(first + (i + part) * step); !isCurve || std::abs(t) <= HalfCurve)
                extremes.push_back(at(t));
    // Whole closed edges touch where the least or the greatest side is 0: the walked one is then
    // entirely on one side of the other. Sides from -1.5 to -0.2 mean that it lies inside and is
    // 0.2 short of touching.
    if (!isCurve && !mayBeArc(walked) && !mayBeArc(object)) {
        extremes.insert(extremes.end(), sides.begin(), sides.end()); // around a circle all are the same
        const auto [least, most] = std::minmax_element(extremes.begin(), extremes.end());
        extremes = {*least, *most};
    }
    // Stays infinite if there is no extreme at all, and Approach gives up on that.
    double nearest = INFINITY;
    for (const double side : extremes) nearest = Least(nearest, side);
    for (const double end : {-HalfCurve, HalfCurve}) {
        if (!isCurve) break;
        constexpr double small = 1e-4;
        // The slope of the side by the length along the curve, hence the division by the length of
        // (end / 2, 1). Together with the side at the end this is 0 only if the end lies on the
        // other shape and runs along it.
        const double turn = (at(end + small) - at(end - small)) / (2 * small * std::hypot(end / 2, 1));
        nearest = Least(nearest, std::hypot(at(end), Arm * turn));
    }
    return nearest;
}

// Of shapes that touch, a point that lies on both, if relations put one there; -1 for none and for other relations.
int Figure::sharedPoint(const Relation& tangency) const {
    if (tangency.kind != DPK_TANGENCY) return -1;
    const int a = tangency.shapes[0], b = tangency.shapes[1];
    const auto isOn = [this](int point, int shape) {
        const Shape& s = shapes[shape];
        // A segment's ends lie on it without any relation that says so.
        return s.ends[0] == point || s.ends[1] == point ||
               std::any_of(relations.begin(), relations.end(), [&](const Relation& relation) {
                   const std::vector<int>& of = relation.shapes;
                   return relation.kind == DPK_INCIDENCE &&
                          ((of[0] == point && of[1] == shape) || (of[0] == shape && of[1] == point));
               });
    };
    // If several points lie on both shapes, the one with the lowest index is taken.
    for (int i = 0; i < static_cast<int>(shapes.size()); ++i)
        if (shapes[i].kind == DPK_POINT && isOn(i, a) && isOn(i, b)) return i;
    return -1;
}

// Of the normal of the shape, or of one of the same kind through the point. In closed form: differences would be less
// exact than corners have to be.
double Figure::directionAt(int shape, int point) const {
    const Shape& s = shapes[shape];
    const Ray ray = rayOf(shape);
    const double x = shapes[point].x - ray.x, y = shapes[point].y - ray.y;
    // On a circle the normal points from the centre to the place, so u and v stay as they are. The
    // branches below replace them by the slope of what describes the other shapes: on the curve at
    // v = 2 this is (-1, 1), at a right angle to its direction (1, 1).
    double u = x * ray.dx + y * ray.dy, v = y * ray.dx - x * ray.dy;
    if (isStraight(shape)) {
        u = 0, v = 1;
    } else if (s.kind == DPK_ELLIPSE) {
        u /= s.radii[0] * s.radii[0], v /= s.radii[1] * s.radii[1];
    } else if (s.kind == DPK_CURVE) {
        u = -1, v /= 2;
    }
    // Turned from the shape's frame back into that of the drawing.
    return std::atan2(u * ray.dy + v * ray.dx, u * ray.dx - v * ray.dy);
}

double Figure::touch(int a, int b) const {
    const auto isWalked = [this](int shape) {
        return shapes[shape].kind == DPK_ELLIPSE || shapes[shape].kind == DPK_CURVE;
    };
    // Ellipses and curves are walked along, as there is no short formula for them. If both are of
    // that sort, a is walked.
    if (isWalked(a)) return extremeSide(a, b);
    if (isWalked(b)) return extremeSide(b, a);
    // From here on a straight shape is b, and a is a circle.
    if (isStraight(a)) std::swap(a, b);
    const double r = shapes[a].radii[0], other = shapes[b].radii[0];
    if (isStraight(b)) return std::abs(sideOf(b, shapes[a].x, shapes[a].y)) - r;
    // Touching from outside or one within the other, whichever is nearer to holding. With radii 3
    // and 1 at a distance of 2.1 these are -1.9 and -0.1, so the smaller circle counts as almost
    // touching from within.
    return Least(distance(a, b) - r - other, std::abs(r - other) - distance(a, b));
}

double Figure::Measure(const Relation& relation) const {
    int a = relation.shapes.front(), b = relation.shapes.back();
    const auto isCircle = [this](int shape) { return shapes[shape].kind == DPK_CIRCLE; };
    switch (relation.kind) {
    case DPK_DISTANCE:
        // Between circles the distance is the difference of their radii. That they share a centre
        // is asked for by Misses.
        if (isCircle(a) && isCircle(b)) return shapes[b].radii[0] - shapes[a].radii[0];
        if (isStraight(a) && isStraight(b)) return rayOf(a).OffsetOf(rayOf(b).x, rayOf(b).y);
        // Brings the straight shape into b, and for a point and a circle the circle, so that fewer
        // cases are left below.
        if (isStraight(a) || (isCircle(a) && !isStraight(b))) std::swap(a, b);
        // From a point to the edge of a circle, negative inside: 3 for a point 5 from the centre
        // when the radius is 2, and -1 for one that is 1 from it.
        if (!isStraight(b)) return distance(a, b) - (isCircle(b) ? shapes[b].radii[0] : 0);
        // A circle may be on either side of a line, while for a point the side is part of the
        // value.
        return isCircle(a) ? std::abs(sideOf(b, shapes[a].x, shapes[a].y)) - shapes[a].radii[0]
                           : sideOf(b, shapes[a].x, shapes[a].y);
    case DPK_ANGLE:
        return turnBetween(a, b);
    case DPK_ANGLE_OX:
        return std::atan2(rayOf(a).dy, rayOf(a).dx);
    case DPK_GIVEN_RADIUS:
    case DPK_GIVEN_MAJOR_RADIUS:
        return shapes[a].radii[0];
    case DPK_GIVEN_MINOR_RADIUS:
        return shapes[a].radii[1];
    case DPK_HORIZONTAL_DISTANCE:
        return shapes[b].x - shapes[a].x;
    case DPK_VERTICAL_DISTANCE:
        return shapes[b].y - shapes[a].y;
    default:
        return 0;
    }
}

std::vector<double> Figure::FormOf(const std::vector<int>& members) const {
    // The first two members make the frame that the others are told in, so they must be apart.
    // Only their places count, not their angles or radii.
    const Shape &origin = shapes[members[0]], &end = shapes[members[1]];
    const double length = distance(members[0], members[1]);
    const Ray frame{origin.x, origin.y, (end.x - origin.x) / length, (end.y - origin.y) / length};
    const double turn = std::atan2(frame.dy, frame.dx);
    // None of these numbers changes when the whole set moves or turns. Two forms can be compared
    // entry by entry only if their members come in the same order.
    Row form{length};
    for (std::size_t i = 2; i < members.size(); ++i) {
        const Shape& member = shapes[members[i]];
        const bool isLine = member.kind == DPK_LINE;
        const double x = member.x - frame.x, y = member.y - frame.y;
        // A line has no place along itself that would count, so it gets an offset and a turn but
        // no first coordinate.
        if (!isLine) form.push_back(x * frame.dx + y * frame.dy);
        form.push_back(isLine ? rayOf(members[i]).OffsetOf(frame.x, frame.y) : y * frame.dx - x * frame.dy);
        if (isLine || member.kind == DPK_ELLIPSE || member.kind == DPK_CURVE)
            form.push_back(Arm * std::remainder(member.angle - turn, 2 * Pi));
        const int radii = member.kind == DPK_CIRCLE ? 1 : member.kind == DPK_ELLIPSE ? 2 : 0;
        form.insert(form.end(), member.radii, member.radii + radii);
    }
    return form;
}

std::vector<double> Figure::Misses(const Relation& relation) const {
    const std::vector<int>& of = relation.shapes;
    const int a = of.front(), b = of.back();
    const Shape &first = shapes[a], &second = shapes[b];
    const double dx = second.x - first.x, dy = second.y - first.y;
    switch (relation.kind) {
    case DPK_DISTANCE: {
        double miss = Measure(relation) - relation.value;
        // Parallel lines have two conditions: the offset and the turn. The sine lets them point
        // opposite ways.
        if (isStraight(a) && isStraight(b)) return {miss, Arm * std::sin(turnBetween(a, b))};
        if (first.kind == second.kind) return first.kind == DPK_CIRCLE ? Row{miss, dx, dy} : Row{miss};
        // As do segments that are turned far: their sides change places.
        if (first.kind == DPK_SEGMENT || second.kind == DPK_SEGMENT)
            miss = Least(miss, Measure(relation) + relation.value);
        // A value that reaches beyond the centre of a circle begins the way back.
        for (const Shape* shape : {&first, &second})
            if (shape->kind == DPK_CIRCLE) miss += 2 * std::min(shape->radii[0] + relation.value, 0.0);
        // Example for the centre: with radius 1 and value -1.5 the miss has become distance - 0.5,
        // so the point ends up half a unit past the centre. Without the correction it would be
        // distance + 0.5, which can't be 0.
        return {miss};
    }
    case DPK_ANGLE:
    case DPK_ANGLE_OX: {
        // A segment that is turned far may come to point the other way along its line.
        const bool isRound = first.kind != DPK_SEGMENT && second.kind != DPK_SEGMENT;
        // The difference is taken to the nearest turn: 3.1 measured against -3.1 is off by about
        // -0.08, not by 6.2.
        return {Arm * std::remainder(Measure(relation) - relation.value, isRound ? 2 * Pi : Pi)};
    }
    case DPK_RIGID_SET: {
        Row misses = FormOf(of);
        for (std::size_t i = 0; i < misses.size(); ++i) // a whole turn is none
            misses[i] = std::remainder(misses[i] - relation.form[i], 2 * Pi * Arm);
        return misses;
    }
    case DPK_INCIDENCE:
        if (isStraight(a) && isStraight(b))
            return {rayOf(a).OffsetOf(rayOf(b).x, rayOf(b).y), Arm * std::sin(turnBetween(a, b))};
        // Two points coincide if both coordinates do; round shapes need the same radius as well.
        if (first.kind == second.kind)
            return first.kind == DPK_POINT ? Row{dx, dy} : Row{dx, dy, second.radii[0] - first.radii[0]};
        return {first.kind == DPK_POINT ? sideOf(b, first.x, first.y) : sideOf(a, second.x, second.y)};
    case DPK_TANGENCY:
        return {touch(a, b)};
    case DPK_HORIZONTALITY:
        return {Arm * rayOf(a).dy};
    case DPK_VERTICALITY:
        return {Arm * rayOf(a).dx};
    case DPK_PERPENDICULARITY:
        return {Arm * std::cos(turnBetween(a, b))};
    case DPK_PARALLELITY:
        return {Arm * std::sin(turnBetween(a, b))};
    case DPK_CONCENTRIC:
        return {dx, dy};
    case DPK_MID_POINT:
        return {distance(a, of[1]) - distance(a, b)};
    case DPK_EQUAL_DISTANCE:
        return {distance(a, of[1]) - distance(of[2], b)};
    case DPK_EQUAL_RADIUS:
        return {second.radii[0] - first.radii[0]};
    case DPK_SYMMETRIC: {
        const Ray axis = rayOf(a);
        const Shape& original = shapes[of[1]];
        // Twice the offset leads through the axis to the other side. With the x axis as axis, (3,
        // 2) has the offset 2 and goes to (3, -2).
        const double off = 2 * axis.OffsetOf(original.x, original.y);
        const double x = original.x + off * axis.dy, y = original.y - off * axis.dx; // its mirror image
        // Mirrored directions have opposite turns from the axis, so the sum of both is 0, or a
        // half turn, which the sine ignores.
        const double turn = Arm * std::sin(turnBetween(a, of[1]) + turnBetween(a, b));
        // The mirrored place has to lie on the other line but may be anywhere along it.
        if (original.kind == DPK_LINE) return {rayOf(b).OffsetOf(x, y), turn};
        Row misses{second.x - x, second.y - y};
        if (original.kind == DPK_ELLIPSE) misses.push_back(turn);
        if (original.kind != DPK_POINT) misses.push_back(second.radii[0] - original.radii[0]);
        if (original.kind == DPK_ELLIPSE) misses.push_back(second.radii[1] - original.radii[1]);
        return misses;
    }
    default:
        return {Measure(relation) - relation.value};
    }
}

// Shapes that meet in a point touch when they run the same way there. That they come near each other would follow from
// the point to first order, and the nearest figure would be hard to find.
Figure::Row Figure::conditions(const Relation& relation, int joint) const {
    if (joint < 0) return Misses(relation);
    // The normals are parallel there, in the same or in opposite directions. Whether the shapes go
    // through the joint is left to the incidences.
    return {Arm * std::sin(directionAt(relation.shapes[0], joint) - directionAt(relation.shapes[1], joint))};
}

// WorstMiss measures touching by nearness, which hardly notices a small corner at a common point.
// Approach therefore asks for both.
double Figure::WorstCorner() const {
    double worst = 0;
    for (const Relation& relation : relations)
        if (const int joint = sharedPoint(relation); joint >= 0)
            worst = std::max(worst, std::abs(conditions(relation, joint)[0]));
    return worst;
}

double Figure::WorstMiss() const {
    double worst = 0;
    for (const Relation& relation : relations)
        for (const double miss : Misses(relation))
            worst = std::abs(miss) <= worst ? worst : std::abs(miss); // not a number is the worst of all
    return worst;
}

// --- moving ----------------------------------------------------------------------------------------------------------

int Figure::wayCount(int shape) const {
    // The counts must fit the numbering in go. Fixed shapes have no ways, and a segment has none
    // because it goes with its ends. A line has two, across itself and turning, since sliding
    // along itself changes nothing.
    if (shapes[shape].isFixed) return 0;
    switch (shapes[shape].kind) {
    case DPK_POINT:
    case DPK_LINE:
        return 2;
    case DPK_CIRCLE:
    case DPK_CURVE:
        return 3;
    case DPK_ELLIPSE:
        return 5;
    default:
        return 0;
    }
}

// The first two ways shift, the third turns and the ones after that change radii, except that a
// line has just a shift across and a turn, and that the third of a circle is its radius. Turning
// by length / Arm moves what is Arm away by about length, so that steps of different sorts weigh
// alike.
void Figure::go(int shape, int way, double length) {
    Shape& s = shapes[shape];
    if (s.kind == DPK_LINE && way == 0) {
        s.x -= length * std::sin(s.angle);
        s.y += length * std::cos(s.angle);
    } else if (s.kind == DPK_CIRCLE && way == 2) {
        s.radii[0] += length;
    } else if (way == 2 || s.kind == DPK_LINE) {
        s.angle += length / Arm;
    } else {
        (way == 0 ? s.x : way == 1 ? s.y : s.radii[way - 3]) += length;
    }
}

// Where the ways of each shape begin in a row, with the total at the end. A point, a fixed line
// and a circle give 0, 2, 2, 5.
std::vector<int> Figure::firstWays() const {
    std::vector<int> first{0};
    for (std::size_t i = 0; i < shapes.size(); ++i) first.push_back(first.back() + wayCount(static_cast<int>(i)));
    return first;
}

std::vector<Figure::Row> Figure::rowsOf(const Relation& relation, const std::vector<int>& first) {
    std::vector<int> involved = relation.shapes;
    // Found once, before anything is moved, so that both differences below ask for the same
    // conditions.
    const int joint = sharedPoint(relation);
    if (joint >= 0) involved.push_back(joint);
    // A segment has no ways of its own, so the rows must tell what its ends do to it.
    for (const int shape : relation.shapes)
        if (shapes[shape].kind == DPK_SEGMENT)
            involved.insert(involved.end(), shapes[shape].ends, shapes[shape].ends + 2);
    std::sort(involved.begin(), involved.end());
    involved.erase(std::unique(involved.begin(), involved.end()), involved.end());

    constexpr double step = 1e-5;
    std::vector<Row> rows(conditions(relation, joint).size(), Row(first.back()));
    for (const int shape : involved)
        for (int way = 0; way < wayCount(shape); ++way) {
            // The copy is put back after each move. Going back by the opposite step would leave
            // rounding errors behind.
            const Shape here = shapes[shape];
            go(shape, way, step);
            const Row after = conditions(relation, joint);
            shapes[shape] = here;
            go(shape, way, -step);
            const Row before = conditions(relation, joint);
            shapes[shape] = here;
            for (std::size_t i = 0; i < rows.size(); ++i)
                rows[i][first[shape] + way] = (after[i] - before[i]) / (2 * step);
        }
    return rows;
}

Figure::Basis Figure::basis() {
    const std::vector<int> first = firstWays();
    Basis basis;
    // The order of rows, relation by relation, is the one in which Approach reads the shares
    // again.
    for (const Relation& relation : relations)
        for (Row& row : rowsOf(relation, first)) basis.Take(std::move(row));
    return basis;
}

void Figure::goAlong(const Row& ways, const std::vector<int>& first) {
    for (int shape = 0; shape < static_cast<int>(shapes.size()); ++shape)
        for (int way = 0; way < wayCount(shape); ++way) go(shape, way, ways[first[shape] + way]);
}

// Moves the place that a line turns about, but not the line: it becomes the foot of the mean of
// the shapes that are related to it. A line whose place is far away would otherwise sweep past
// them at a small turn. A shape in several relations counts once for each.
void Figure::FollowLines() {
    for (int line = 0; line < static_cast<int>(shapes.size()); ++line) {
        Shape& shape = shapes[line];
        if (shape.kind != DPK_LINE) continue;
        double x = 0, y = 0;
        int count = 0;
        for (const Relation& relation : relations) {
            if (std::find(relation.shapes.begin(), relation.shapes.end(), line) == relation.shapes.end()) continue;
            for (const int other : relation.shapes) {
                if (isStraight(other)) continue;
                x += shapes[other].x;
                y += shapes[other].y;
                ++count;
            }
        }
        // A line that is related to nothing but straight shapes keeps its place.
        if (count == 0) continue;
        const double off = rayOf(line).OffsetOf(x / count, y / count);
        shape.x = x / count + off * std::sin(shape.angle);
        shape.y = y / count - off * std::cos(shape.angle);
    }
}

// Newton steps, each the shortest that meets the conditions to first order, so that the figure
// found lies near the one it started from. Returns whether all relations hold at the end; the
// figure is changed in either case.
bool Figure::Approach() {
    constexpr int rounds = 30;
    constexpr double exact = 1e-11, longest = 1;
    FollowLines();
    const std::vector<int> first = firstWays();
    for (int round = 0; round < rounds; ++round) {
        const double worst = std::max(WorstMiss(), WorstCorner());
        // Happens when a segment has shrunk to a point or when no place to touch was found.
        if (!std::isfinite(worst)) return false;
        if (worst < exact) return true;
        const Basis known = basis();
        Row ways(first.back()), lengths;
        std::size_t row = 0;
        for (const Relation& relation : relations)
            for (double miss : conditions(relation, sharedPoint(relation))) {
                const Row& share = known.shares[row++];
                // A row that added no direction is skipped, as the others settle it. If it
                // contradicts them, its miss stays and the last line returns false.
                if (share.size() != lengths.size() + 1) continue; // made of others
                // What the earlier directions already do to this condition is added to its miss,
                // and the new direction makes up for the rest. With the share (3, 4), a first
                // length of 2 and a miss of 1 this is 1 + 6 = 7, so the new length is -1.75.
                for (std::size_t i = 0; i < lengths.size(); ++i) miss += share[i] * lengths[i];
                lengths.push_back(-miss / share.back());
            }
        for (std::size_t i = 0; i < lengths.size(); ++i) Add(ways, lengths[i], known.directions[i]);
        const double length = std::sqrt(Dot(ways, ways));
        // Far from a solution the slopes tell little, so a longer step is cut to 1 and keeps its
        // direction.
        if (length > longest)
            for (double& way : ways) way *= longest / length;
        goAlong(ways, first);
    }
    // Rounding may keep the misses just above the exact limit, so after the last round a little
    // more is let through.
    return WorstMiss() < 1e-8;
}

// Also a little beside, where shapes that touch in two places do so in one: between them a condition has no slope.
double Figure::Independence() const {
    constexpr double nearBy = 1e-4;
    Figure here = *this, beside = *this;
    // Begins with the same seed at each call, so the same figure gets the same answer.
    std::mt19937 random;
    beside.Shake(nearBy, random);
    return std::min(here.basis().least, beside.basis().least);
}

// Tells whether the relation adds something to those in the figure. It must not be in the list
// itself, or it would follow trivially.
Figure::Dependence Figure::DependenceOf(const Relation& relation, std::mt19937& random) const {
    Figure figure = *this;
    const std::vector<int> first = figure.firstWays();
    const Basis known = figure.basis();
    double own = 0;
    for (Row& row : figure.rowsOf(relation, first)) {
        Row share;
        own = std::max(own, known.Reduce(row, share));
    }
    // One row that is clearly its own is enough. Between the two limits it can't be told from a
    // figure that is merely close to a special position.
    if (own > 1e-2) return Dependence::None;
    if (own > 1e-6) return Dependence::Unclear;
    // To first order it follows. It does indeed when it stays as it is wherever the others let the figure go.
    for (int tries = 0; tries < 2; ++tries) {
        Figure other = *this;
        Row ways(first.back()), share;
        for (double& way : ways) way = std::uniform_real_distribution<double>(-0.1, 0.1)(random);
        // Takes out of the random ways what would break the relations to first order. What is left
        // are moves that the figure is free to make, and Approach below mends the rest.
        known.Reduce(ways, share);
        other.goAlong(ways, first);
        if (!other.Approach()) return Dependence::Unclear;
        // The limit is wider than the one that Approach ends with, so that its remaining error
        // isn't taken for a difference.
        for (const double miss : other.Misses(relation))
            if (std::abs(miss) > 1e-7) return Dependence::Unclear;
    }
    return Dependence::Follows;
}

// Each way goes by up to most, turns measured at Arm. Fixed shapes stay, and segments follow their
// ends.
void Figure::Shake(double most, std::mt19937& random) {
    for (int shape = 0; shape < static_cast<int>(shapes.size()); ++shape)
        for (int way = 0; way < wayCount(shape); ++way)
            go(shape, way, std::uniform_real_distribution<double>(-most, most)(random));
}

double Figure::WayOf(int shape, const Figure& other) const {
    const Shape &here = shapes[shape], &there = other.shapes[shape];
    if (here.kind == DPK_SEGMENT) return 0;                    // its ends tell
    const double round = here.kind == DPK_CURVE ? 2 * Pi : Pi; // others look the same then
    const double turn = std::abs(std::remainder(there.angle - here.angle, round));
    // The offset is taken at this figure's place of the line, so sliding along itself counts for
    // nothing.
    if (here.kind == DPK_LINE) return std::max(std::abs(other.rayOf(shape).OffsetOf(here.x, here.y)), Arm * turn);
    double way = std::hypot(there.x - here.x, there.y - here.y);
    for (int i = 0; i < 2; ++i) way = std::max(way, std::abs(there.radii[i] - here.radii[i]));
    // For points and circles the angle has no meaning and is left out.
    return here.kind == DPK_ELLIPSE || here.kind == DPK_CURVE ? std::max(way, Arm * turn) : way;
}

// The way of the shape that goes farthest, not a sum. Both figures must have the same shapes in
// the same order.
double Figure::WayTo(const Figure& other) const {
    double farthest = 0;
    for (int shape = 0; shape < static_cast<int>(shapes.size()); ++shape)
        farthest = std::max(farthest, WayOf(shape, other));
    return farthest;
}

bool Figure::IsTurnedRound(const Figure& solution, const Figure& nearest) const {
    constexpr double kept = 0.7, turned = -0.2;                  // shares of the way between two
    // Where the nearest solution already moves shapes by some amount, two that are closer than
    // twice that may swap sides for good reason and are not compared.
    const double leastApart = std::max(0.2, 2 * WayTo(nearest)); // closer ones may have to pass each other
    const std::vector<int> parts = Parts();
    for (std::size_t a = 0; a < shapes.size(); ++a)
        for (std::size_t b = 0; b < a; ++b) {
            const auto isPlace = [&](std::size_t i) { return !isStraight(static_cast<int>(i)) && parts[i] >= 0; };
            // Only pairs of one part are compared, since parts without a relation between them may
            // move apart or past each other freely.
            if (!isPlace(a) || !isPlace(b) || parts[a] != parts[b]) continue;
            const auto wayIn = [&](const Figure& figure) {
                return std::array{figure.shapes[b].x - figure.shapes[a].x, figure.shapes[b].y - figure.shapes[a].y};
            };
            const auto [x, y] = wayIn(*this);
            const auto along = [&](const Figure& figure) {
                const auto [dx, dy] = wayIn(figure);
                // The way from a to b in that figure, as a share of the way here and along it: 1
                // is unchanged, -1 reversed. From (2, 0) to (-1, 3) it is -0.5, which counts as
                // turned round if the nearest solution keeps more than 0.7.
                return (dx * x + dy * y) / (x * x + y * y);
            };
            if (std::hypot(x, y) > leastApart && along(solution) < turned && along(nearest) > kept) return true;
        }
    return false;
}

bool Figure::TouchesAlike(const Figure& other) const {
    return std::all_of(relations.begin(), relations.end(), [&](const Relation& relation) {
        if (relation.kind != DPK_TANGENCY) return true;
        const auto side = [&](const Figure& figure) {
            int circle = relation.shapes[0], line = relation.shapes[1];
            if (figure.isStraight(circle)) std::swap(circle, line);
            const Shape& centre = figure.shapes[circle];
            // On which side of the line the centre lies. Touching of other kinds gives true for
            // both figures and so never makes a difference.
            return centre.kind != DPK_CIRCLE || !figure.isStraight(line) || figure.sideOf(line, centre.x, centre.y) > 0;
        };
        return side(*this) == side(other);
    });
}

// --- parts -----------------------------------------------------------------------------------------------------------

std::vector<int> Figure::Parts() const {
    DPKGroups groups;
    for (std::size_t i = 0; i < shapes.size(); ++i) groups.Add();
    const auto join = [&](int a, int b) {
        // Nothing passes through a fixed shape, so two shapes that are both related to it alone
        // stay in different parts.
        if (!shapes[a].isFixed && !shapes[b].isFixed) groups.Join(groups.Find(a), groups.Find(b));
    };
    const auto joinAll = [&](const std::vector<int>& all) {
        for (const int a : all)
            for (const int b : all) join(a, b);
    };
    for (const Relation& relation : relations) joinAll(relation.shapes);
    std::vector<int> parts;
    for (int i = 0; i < static_cast<int>(shapes.size()); ++i)
        if (shapes[i].kind == DPK_SEGMENT) joinAll({i, shapes[i].ends[0], shapes[i].ends[1]});
    // The numbers only tell which shapes belong together; their size means nothing.
    for (int i = 0; i < static_cast<int>(shapes.size()); ++i) parts.push_back(shapes[i].isFixed ? -1 : groups.Find(i));
    return parts;
}

void Figure::Append(const Figure& other) {
    // Has to be read before the loop, while it is still the index that the first new shape gets.
    const int offset = static_cast<int>(shapes.size());
    for (Shape shape : other.shapes) {
        // Shapes that are not segments have negative ends, which must stay as they are.
        for (int& end : shape.ends)
            if (end >= 0) end += offset;
        shapes.push_back(shape);
    }
    for (Relation relation : other.relations) {
        for (int& shape : relation.shapes) shape += offset;
        relations.push_back(std::move(relation));
    }
}

void Figure::Remove(int removed) {
    // Goes first, while the relations still use the old numbers.
    std::erase_if(relations, [&](const Relation& relation) {
        return std::find(relation.shapes.begin(), relation.shapes.end(), removed) != relation.shapes.end();
    });
    shapes.erase(shapes.begin() + removed);
    // Shapes behind the removed one move up by one. When 2 is removed, 3 becomes 2, while 1 and
    // the negative ends of other shapes stay.
    const auto renumber = [&](int& shape) { shape -= shape > removed; };
    for (Relation& relation : relations) std::for_each(relation.shapes.begin(), relation.shapes.end(), renumber);
    for (Shape& shape : shapes) std::for_each(shape.ends, shape.ends + 2, renumber);
}

std::ostream& operator<<(std::ostream& out, const Figure& figure) {
    // Indexed by the kind's number from DPK_POINT on. The empty entry keeps the place of a number
    // between curve and segment.
    constexpr const char* shapes[] = {"point", "line", "circle", "ellipse", "curve", "", "segment"};
    // In the order of the numbers from DPK_FIXATION on. A rigid set is not in this list and is
    // named separately below.
    constexpr const char* relations[] = {"fixation",
                                         "incidence",
                                         "distance",
                                         "angle",
                                         "angle to x",
                                         "tangency",
                                         "horizontality",
                                         "verticality",
                                         "perpendicular",
                                         "parallel",
                                         "concentric",
                                         "mid point",
                                         "symmetric",
                                         "equal distance",
                                         "radius",
                                         "major radius",
                                         "minor radius",
                                         "equal radius",
                                         "horizontal distance",
                                         "vertical distance"};
    for (std::size_t i = 0; i < figure.shapes.size(); ++i) {
        const Figure::Shape& shape = figure.shapes[i];
        out << "  " << i << ' ' << shapes[shape.kind - DPK_POINT] << (shape.isFixed ? ", fixed:" : ":");
        if (shape.kind == DPK_SEGMENT)
            out << " from " << shape.ends[0] << " to " << shape.ends[1] << '\n';
        else
            out << " at " << shape.x << ", " << shape.y << " angle " << shape.angle << " radii " << shape.radii[0]
                << ", " << shape.radii[1] << '\n';
    }
    for (const Figure::Relation& relation : figure.relations) {
        out << "  " << (relation.kind == DPK_RIGID_SET ? "rigid set" : relations[relation.kind - DPK_FIXATION])
            << " of";
        for (const int shape : relation.shapes) out << ' ' << shape;
        if (Figure::HasValue(relation.kind)) out << " = " << relation.value;
        // The misses come from the same code that judges the figure, so a printout shows at once
        // which relation is broken.
        out << ", off by";
        for (const double miss : figure.Misses(relation)) out << ' ' << miss;
        out << '\n';
    }
    return out;
}
