/*
 * Draws random shapes, ties them with random relations and keeps only what passes IsTame. Draw and
 * DrawOutline start over with an empty figure until one will do. Relations come from the weighted
 * table through pickRelation, which takes the value from the figure as it lies. AddRelation,
 * ChangeValue and AddRigidSet work on a copy and move it back on success, so a failure leaves the
 * caller's figure as it was. All chance comes from the one member random, so an added or moved
 * draw changes what follows for the same seed.
 */
#include "solver/api/tests/support/FigureGenerator.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double Pi = 3.14159265358979323846;

// What a relation takes, and how often it is drawn.
struct Pattern {
    // Counts against the sum of all weights, 128: two points at a distance are drawn 12 times in
    // 128, before misfits are dropped.
    int weight;
    int32_t kind;
    // In the order in which the relation takes its shapes. pickRelation fills them from left to
    // right, so the mirror line of a symmetry has to stay first.
    std::vector<int32_t> shapes;
};
constexpr int32_t Point_ = DPK_POINT, Line_ = DPK_LINE, Circle_ = DPK_CIRCLE, Ellipse_ = DPK_ELLIPSE,
                  Curve_ = DPK_CURVE, Segment_ = DPK_SEGMENT;
// pickRelation walks down the rows with a number from 0 to 127: 0 to 11 stops at the first, 12 to
// 17 at the second. The sum is taken anew in each call, so a new row needs no other change.
const std::vector<Pattern> patterns{
    {12, DPK_DISTANCE, {Point_, Point_}},
    {6, DPK_DISTANCE, {Point_, Line_}},
    {2, DPK_DISTANCE, {Point_, Segment_}},
    {2, DPK_DISTANCE, {Point_, Circle_}},
    {2, DPK_DISTANCE, {Circle_, Line_}},
    {2, DPK_DISTANCE, {Line_, Line_}},
    {1, DPK_DISTANCE, {Circle_, Circle_}},
    {4, DPK_HORIZONTAL_DISTANCE, {Point_, Point_}},
    {4, DPK_VERTICAL_DISTANCE, {Point_, Point_}},
    {5, DPK_ANGLE, {Line_, Line_}},
    {1, DPK_ANGLE, {Line_, Segment_}},
    {1, DPK_ANGLE, {Line_, Ellipse_}},
    {2, DPK_ANGLE_OX, {Line_}},
    {1, DPK_ANGLE_OX, {Ellipse_}},
    {5, DPK_GIVEN_RADIUS, {Circle_}},
    {2, DPK_GIVEN_MAJOR_RADIUS, {Ellipse_}},
    {2, DPK_GIVEN_MINOR_RADIUS, {Ellipse_}},

    {3, DPK_INCIDENCE, {Point_, Point_}},
    {14, DPK_INCIDENCE, {Point_, Line_}},
    {3, DPK_INCIDENCE, {Point_, Circle_}},
    {2, DPK_INCIDENCE, {Point_, Ellipse_}},
    {2, DPK_INCIDENCE, {Point_, Curve_}},
    {1, DPK_INCIDENCE, {Line_, Line_}},
    {1, DPK_INCIDENCE, {Circle_, Circle_}},
    {3, DPK_HORIZONTALITY, {Line_}},
    {2, DPK_HORIZONTALITY, {Segment_}},
    {3, DPK_VERTICALITY, {Line_}},
    {2, DPK_VERTICALITY, {Segment_}},
    {4, DPK_PERPENDICULARITY, {Line_, Line_}},
    {2, DPK_PERPENDICULARITY, {Segment_, Line_}},
    {4, DPK_PARALLELITY, {Line_, Line_}},
    {2, DPK_PARALLELITY, {Line_, Segment_}},
    {4, DPK_TANGENCY, {Line_, Circle_}},
    {2, DPK_TANGENCY, {Circle_, Circle_}},
    {2, DPK_TANGENCY, {Ellipse_, Line_}},
    {2, DPK_TANGENCY, {Ellipse_, Circle_}},
    {1, DPK_TANGENCY, {Ellipse_, Ellipse_}},
    {1, DPK_TANGENCY, {Curve_, Line_}},
    {2, DPK_CONCENTRIC, {Point_, Circle_}},
    {1, DPK_CONCENTRIC, {Circle_, Ellipse_}},
    {2, DPK_MID_POINT, {Point_, Point_, Point_}},
    {2, DPK_EQUAL_DISTANCE, {Point_, Point_, Point_, Point_}},
    {2, DPK_EQUAL_RADIUS, {Circle_, Circle_}},
    {2, DPK_SYMMETRIC, {Line_, Point_, Point_}},
    {1, DPK_SYMMETRIC, {Line_, Circle_, Circle_}},
    {1, DPK_SYMMETRIC, {Line_, Line_, Line_}},
    {1, DPK_SYMMETRIC, {Line_, Ellipse_, Ellipse_}},
};

// Whether two shapes have another distance already: one that reaches beyond the centre of a circle has two values.
bool hasOtherDistance(const Figure& figure, const Figure::Relation& distance) {
    return distance.kind == DPK_DISTANCE &&
           std::any_of(figure.relations.begin(), figure.relations.end(), [&](const Figure::Relation& other) {
               // The same value once more doesn't count. The shapes may come in either order; the
               // comparison reads as many from distance as other has, which fits because distances
               // in the table take two.
               return other.kind == DPK_DISTANCE && std::abs(other.value - distance.value) > Figure::Tolerance &&
                      std::is_permutation(other.shapes.begin(), other.shapes.end(), distance.shapes.begin());
           });
}

// Whether the youngest relation asks shapes to touch that do so by another one. In a second place they might, too, but
// nothing asks for that.
bool isTangencyRepeated(const Figure& figure) {
    const Figure::Relation& youngest = figure.relations.back();
    // Leaving out the last element keeps the youngest from matching itself.
    return youngest.kind == DPK_TANGENCY &&
           std::any_of(figure.relations.begin(), figure.relations.end() - 1, [&](const Figure::Relation& other) {
               return other.kind == DPK_TANGENCY &&
                      std::is_permutation(other.shapes.begin(), other.shapes.end(), youngest.shapes.begin());
           });
}

} // namespace

Figure FigureGenerator::Draw(double x, double y) {
    for (;;) {
        Figure figure;
        // Two to seven calls, but maybe more shapes, since a polyline adds five at once.
        for (int i = 2 + Below(6); i > 0; --i) addShape(figure, x, y);
        if (Below(2)) figure.shapes[0].isFixed = true;
        // Half, one or one and a half tries per shape, rounded down: 5 shapes give 2, 5 or 7. A
        // failed try isn't made up for, so there may be no relation at all, and then the figure is
        // drawn anew.
        for (int i = static_cast<int>(figure.shapes.size()) * (1 + Below(3)) / 2; i > 0; --i) AddRelation(figure);
        if (!figure.relations.empty() && IsTame(figure)) return figure;
    }
}

Figure FigureGenerator::DrawOutline(double x, double y) {
    for (;;) {
        Figure figure;
        addOutline(figure, x, y);
        for (int i = Below(3); i > 0; --i)
            if (const double u = x + Real(0, Size), v = y + Real(0, Size); Below(2))
                figure.shapes.push_back({DPK_CIRCLE, u, v, 0, {Real(0.4, 1)}});
            else
                figure.shapes.push_back({DPK_POINT, u, v});
        if (Below(2)) figure.shapes[Below(static_cast<int>(figure.shapes.size()))].isFixed = true;
        // The outline brings relations of its own, so it is judged before more are added.
        // AddRelation accepts only tame results, so nothing has to be judged after the loop.
        if (!IsTame(figure)) continue;
        for (int i = Below(10); i > 0; --i) AddRelation(figure);
        return figure;
    }
}

void FigureGenerator::addShape(Figure& figure, double x, double y) {
    x += Real(0, Size);
    y += Real(0, Size);
    const double angle = Real(-3, 3);
    // Of 14 numbers, 3 give a line, 2 a circle, 1 an ellipse, 1 a curve or a polyline, and the
    // other 7 a point.
    switch (Below(14)) {
    case 0:
    case 1:
    case 2:
        figure.shapes.push_back({DPK_LINE, x, y, angle});
        break;
    case 3:
    case 4:
        figure.shapes.push_back({DPK_CIRCLE, x, y, 0, {Real(0.5, 1.5)}});
        break;
    case 5:
        // The major radius comes first. The ranges keep the ratio at 1.3 / 1.1 = 1.18 or more,
        // above the 1.15 that IsTame asks for.
        figure.shapes.push_back({DPK_ELLIPSE, x, y, angle, {Real(1.3, 2), Real(0.6, 1.1)}});
        break;
    case 6:
        if (Below(2))
            figure.shapes.push_back({DPK_CURVE, x, y, angle});
        else
            addPolyline(figure, x, y);
        break;
    default:
        figure.shapes.push_back({DPK_POINT, x, y});
        break;
    }
}

void FigureGenerator::addPolyline(Figure& figure, double x, double y) {
    // Segments name their ends by index, so the points go in first: with first = 4 they are 4, 5
    // and 6, and the segments join 4 to 5 and 5 to 6.
    const int first = static_cast<int>(figure.shapes.size());
    double angle = Real(-3, 3);
    for (int i = 0; i < 3; ++i) {
        figure.shapes.push_back({DPK_POINT, x, y});
        const double length = Real(1.5, 3);
        x += length * std::cos(angle);
        y += length * std::sin(angle);
        // Turning left by at least 0.5 keeps the three points off one line.
        angle += Real(0.5, 1.5);
    }
    for (int i = 0; i < 2; ++i) {
        // Only the ends are set, no place. Code that compares places has to leave segments out, as
        // isFar does.
        Figure::Shape segment{DPK_SEGMENT};
        segment.ends[0] = first + i;
        segment.ends[1] = first + i + 1;
        figure.shapes.push_back(segment);
    }
}

void FigureGenerator::addOutline(Figure& figure, double x, double y) {
    struct Place {
        double x, y;
    };
    const double width = Real(0.7, 1.3) * Size, height = Real(0.6, 1) * Size, part = Real(0.4, 0.6);
    // Corners in a box of 1 by 1, counterclockwise, so that the inside lies to the left of each
    // edge. Only the second outline has a corner that turns right, at (part, part).
    const std::vector<Place> outlines[] = {
        {{0, 0}, {1, 0}, {1, 1}, {0, 1}},
        {{0, 0}, {1, 0}, {1, part}, {part, part}, {part, 1}, {0, 1}},
        {{0, 0}, {1, 0}, {1, part}, {part, 1}, {0, 1}},
        {{0, 0}, {1, 0}, {0.8, 1}, {0.2, 1}},
        {{0, 0}, {1, 0.1}, {part, 1}},
    };
    std::vector<Place> corners = outlines[Below(static_cast<int>(std::size(outlines)))];
    // Two of three outlines stay unturned. All arcs of an outline share one radius.
    const double turn = Below(3) ? 0 : Real(-3, 3), radius = Real(0.4, 0.7);
    for (Place& corner : corners) {
        const double u = corner.x * width, v = corner.y * height;
        // Scaled first, then turned, then moved: scaling after the turn would skew the right
        // angles.
        corner = {x + u * std::cos(turn) - v * std::sin(turn), y + u * std::sin(turn) + v * std::cos(turn)};
    }
    const auto add = [&](const Figure::Shape& shape) {
        figure.shapes.push_back(shape);
        return static_cast<int>(figure.shapes.size()) - 1;
    };
    const auto relate = [&](int32_t kind, int a, int b) { figure.relations.push_back({kind, {a, b}}); };
    const std::size_t count = corners.size();
    std::vector<int> lines;
    for (std::size_t i = 0; i < count; ++i) {
        const Place &from = corners[i], &to = corners[(i + 1) % count];
        const double dx = to.x - from.x, dy = to.y - from.y;
        // Line i runs from corner i to the next one, the last back to corner 0. The loop over the
        // corners relies on that order.
        lines.push_back(add({DPK_LINE, from.x, from.y, std::atan2(dy, dx)}));
        // In an unturned outline a level edge has the same y at both ends, so dy is 0; slanted
        // edges get neither relation.
        if (std::abs(dy) < 1e-9) figure.relations.push_back({DPK_HORIZONTALITY, {lines.back()}});
        if (std::abs(dx) < 1e-9) figure.relations.push_back({DPK_VERTICALITY, {lines.back()}});
    }
    for (std::size_t i = 0; i < count; ++i) {
        const Place& corner = corners[i];
        const int before = lines[(i + count - 1) % count], after = lines[i];
        const double in = figure.shapes[before].angle, out = figure.shapes[after].angle;
        // The remainder brings the bend between -Pi and Pi, positive to the left: from 3 to -3 is
        // a bend of 0.28, not -6. The cut is how far from the corner the arc touches: a right
        // angle with radius 0.5 gives 0.5 * tan(Pi / 4) = 0.5.
        const double bend = std::remainder(out - in, 2 * Pi), cut = radius * std::tan(std::abs(bend) / 2);
        const Place &last = corners[(i + count - 1) % count], &next = corners[(i + 1) % count];
        const double shorter = std::min(std::hypot(corner.x - last.x, corner.y - last.y),
                                        std::hypot(next.x - corner.x, next.y - corner.y));
        // Three of five corners stay sharp. An arc may take a third of the shorter edge at most,
        // so two arcs on one edge don't meet.
        if (Below(5) < 3 || cut > shorter / 3) {
            const int point = add({DPK_POINT, corner.x, corner.y});
            relate(DPK_INCIDENCE, point, before);
            relate(DPK_INCIDENCE, point, after);
            continue;
        }
        // The centre lies square to the incoming line, on the side to which it bends. For a left
        // turn from angle 0 to Pi / 2 at (3, 0) with radius 0.5, the arc starts at (2.5, 0), has
        // its centre at (2.5, 0.5) and ends at (3, 0.5).
        const double side = bend > 0 ? radius : -radius;
        const int start = add({DPK_POINT, corner.x - cut * std::cos(in), corner.y - cut * std::sin(in)});
        const int end = add({DPK_POINT, corner.x + cut * std::cos(out), corner.y + cut * std::sin(out)});
        // Good only until the next add, which may move the shapes; the argument is complete before
        // that happens.
        const Figure::Shape& from = figure.shapes[start];
        const int arc = add({DPK_CIRCLE, from.x - side * std::sin(in), from.y + side * std::cos(in), 0, {radius}});
        relate(DPK_INCIDENCE, start, before);
        relate(DPK_INCIDENCE, end, after);
        relate(DPK_INCIDENCE, start, arc);
        relate(DPK_INCIDENCE, end, arc);
        relate(DPK_TANGENCY, before, arc);
        relate(DPK_TANGENCY, arc, after);
    }
}

bool FigureGenerator::pickRelation(const Figure& figure, bool isDimension, Figure::Relation& relation) {
    int sum = 0;
    for (const Pattern& pattern : patterns) sum += pattern.weight;
    // Each try overwrites relation, so it holds leftovers when the answer is false.
    for (int tries = 0; tries < 50; ++tries) {
        int choice = Below(sum);
        auto pattern = patterns.begin();
        while ((choice -= pattern->weight) >= 0) ++pattern;
        if (isDimension && !Figure::HasValue(pattern->kind)) continue;
        relation = {pattern->kind, {}};
        for (const int32_t kind : pattern->shapes) {
            // Shapes of the wanted kind that the relation doesn't have yet, so that none is
            // related to itself.
            std::vector<int> fitting;
            for (int i = 0; i < static_cast<int>(figure.shapes.size()); ++i)
                if (figure.shapes[i].kind == kind &&
                    std::find(relation.shapes.begin(), relation.shapes.end(), i) == relation.shapes.end())
                    fitting.push_back(i);
            if (fitting.empty()) break;
            relation.shapes.push_back(fitting[Below(static_cast<int>(fitting.size()))]);
        }
        // The loop above stopped early for want of a fitting shape.
        if (relation.shapes.size() < pattern->shapes.size()) continue;
        const auto isFar = [&](int shape) {
            const Figure::Shape &a = figure.shapes[relation.shapes[0]], &b = figure.shapes[shape];
            return b.kind != DPK_SEGMENT && a.kind != DPK_SEGMENT && std::hypot(a.x - b.x, a.y - b.y) > 1.5 * Size;
        };
        // Shapes more than 9 away from the first one are mostly passed over; one in five such
        // picks stays.
        if (std::any_of(relation.shapes.begin(), relation.shapes.end(), isFar) && Below(5)) continue;
        // Has to come before the next check, which compares this value.
        relation.value = figure.Measure(relation);
        if (hasOtherDistance(figure, relation)) continue;
        return true;
    }
    return false;
}

bool FigureGenerator::PickDimension(const Figure& figure, Figure::Relation& dimension) {
    for (int tries = 0; tries < 20; ++tries) {
        if (!pickRelation(figure, true, dimension)) return false;
        // Takes only a relation for which Misses has a single entry.
        if (figure.Misses(dimension).size() == 1) return true;
    }
    return false;
}

bool FigureGenerator::AddRelation(Figure& figure) {
    for (int tries = 0; tries < 10; ++tries) {
        Figure tried = figure;
        // Picks from figure, not from tried, which already holds the empty relation that is being
        // filled.
        if (!pickRelation(figure, false, tried.relations.emplace_back())) return false;
        if (isTangencyRepeated(tried)) continue;
        // Approach moves the shapes, so it has to come first: the other checks judge where they
        // end up. A way of more than 2 counts as another figure.
        if (!tried.Approach() || figure.WayTo(tried) > Size / 3 || !figure.TouchesAlike(tried) || !IsTame(tried))
            continue;
        figure = std::move(tried);
        return true;
    }
    return false;
}

bool FigureGenerator::AddRigidSet(Figure& figure) {
    std::vector<int> points, others;
    const Figure::Shape& centre = figure.shapes[Below(static_cast<int>(figure.shapes.size()))];
    for (int i = 0; i < static_cast<int>(figure.shapes.size()); ++i) {
        const Figure::Shape& shape = figure.shapes[i];
        const bool isNear = std::hypot(shape.x - centre.x, shape.y - centre.y) < Size;
        // Fixed shapes stay out, and points are kept apart from the rest so that they can lead the
        // set.
        if (isNear && !shape.isFixed && shape.kind != DPK_SEGMENT)
            (shape.kind == DPK_POINT ? points : others).push_back(i);
    }
    if (points.size() < 2) return false;
    std::shuffle(points.begin(), points.end(), random);
    std::shuffle(others.begin(), others.end(), random);
    // Two or three points, then up to two others. The first two members have to be points, as
    // IsTame looks at how far apart they are.
    points.resize(std::min<std::size_t>(points.size(), 2 + Below(2)));
    points.insert(points.end(), others.begin(), others.begin() + std::min<std::ptrdiff_t>(others.size(), Below(3)));
    Figure tried = figure;
    // The form is taken from the shapes as they lie, so nothing has to move.
    tried.relations.push_back({DPK_RIGID_SET, points, 0, figure.FormOf(points)});
    if (!IsTame(tried)) return false;
    figure = std::move(tried);
    return true;
}

bool FigureGenerator::ChangeValue(Figure& figure, std::size_t relation) {
    Figure tried = figure;
    double& value = tried.relations[relation].value;
    constexpr int steps = 4; // so that the figure stays the one that is meant
    // 3 to 30 percent up or down, of a size held between 0.5 and 5: a value of 0 changes by 0.015
    // to 0.15, one of 10 by at most 1.5.
    const double change = Real(0.03, 0.3) * (Below(2) ? 1 : -1) * std::clamp(std::abs(value), 0.5, 5.0);
    for (int i = 0; i < steps; ++i) {
        value += change / steps;
        if (!tried.Approach()) return false;
    }
    if (figure.WayTo(tried) > Size / 2 || !figure.TouchesAlike(tried) || !IsTame(tried)) return false;
    figure = std::move(tried);
    return true;
}

bool FigureGenerator::IsTame(const Figure& figure) {
    for (const Figure::Shape& shape : figure.shapes) {
        const double *radii = shape.radii, least = 0.3, most = Size;
        if (shape.kind == DPK_CIRCLE && (radii[0] < least || radii[0] > most)) return false;
        // The radii have to differ clearly, as a nearly round ellipse has hardly a direction: 1.2
        // beside 1.1 fails, because 1.15 * 1.1 = 1.265.
        if (shape.kind == DPK_ELLIPSE && (radii[1] < least || radii[0] < 1.15 * radii[1] || radii[0] > most))
            return false;
        if (shape.kind != DPK_SEGMENT) continue;
        const Figure::Shape &a = figure.shapes[shape.ends[0]], &b = figure.shapes[shape.ends[1]];
        if (std::hypot(a.x - b.x, a.y - b.y) < least) return false;
    }
    // Places apart have to stay apart, also the first two of a rigid set, which say how it is turned. Nothing is
    // measured from just where a circle has its centre.
    constexpr double leastApart = 0.2;
    for (const Figure::Relation& relation : figure.relations) {
        if (relation.kind == DPK_RIGID_SET && relation.form[0] < leastApart) return false;
        if (relation.kind != DPK_DISTANCE) continue;
        if (std::abs(relation.value) < leastApart) return false;
        // A value near minus the radius is refused: radius 1.5 with -1.45 leaves 0.05.
        for (const int shape : relation.shapes)
            if (figure.shapes[shape].kind == DPK_CIRCLE &&
                std::abs(figure.shapes[shape].radii[0] + relation.value) < 0.1)
                return false;
    }
    return figure.Independence() > 0.05;
}
