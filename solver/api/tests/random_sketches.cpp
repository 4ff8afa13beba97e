// The same random sketch solved by different roads: as a whole, taken apart into rigid parts, and taken apart another
// way. Each must end with every constraint holding, and may not claim so when one doesn't.
//
// A sketch is drawn first as it is meant, so that its dimensions can be measured and fit together. Then every number of
// it is disturbed by up to a twentieth of the sketch's size.

#include "solver/api/tests/support/Sketch.h"

#include <array>
#include <cstdlib>
#include <random>

namespace {

constexpr double Size = 10;

struct Shape {
    int32_t kind;
    std::vector<double> params;

    double X() const { return params[0]; }
    double Y() const { return params[1]; }
    double Radius() const { return kind == DPK_CIRCLE ? params[2] : 0; }
    double Angle() const { return std::atan2(params[3], params[2]); }
};

struct Relation {
    int32_t kind;
    std::vector<int> shapes;
    double value = 0;
};

struct Figure {
    std::vector<Shape> shapes; // the first two are fixed points
    std::vector<int> points, lines;
    std::vector<Relation> relations;
};

// How far a point, or a circle's centre, lies to the left of a line.
double Offset(const Shape& a, const Shape& line) {
    return std::cos(line.Angle()) * (a.Y() - line.Y()) - std::sin(line.Angle()) * (a.X() - line.X());
}
double Gap(const Shape& a, const Shape& b) {
    return std::hypot(a.X() - b.X(), a.Y() - b.Y()) - a.Radius() - b.Radius();
}

// What a constraint of the kind measures, as the solver defines it.
double Measure(const std::vector<Shape>& shapes, const Relation& relation) {
    const Shape &a = shapes[relation.shapes.front()], &b = shapes[relation.shapes.back()];
    switch (relation.kind) {
    case DPK_DISTANCE:
        return b.kind == DPK_LINE ? Offset(a, b) : Gap(a, b);
    case DPK_INCIDENCE:
        return Offset(a, b);
    case DPK_TANGENCY:
        return std::abs(Offset(a, b)) - a.Radius();
    case DPK_GIVEN_RADIUS:
        return a.Radius();
    case DPK_ANGLE_OX:
        return a.Angle();
    default:
        return b.Angle() - a.Angle();
    }
}
double Error(const std::vector<Shape>& shapes, const Relation& relation) {
    const double error = Measure(shapes, relation) - relation.value;
    const bool isAngle = relation.kind == DPK_ANGLE || relation.kind == DPK_ANGLE_OX;
    return std::abs(isAngle ? std::remainder(error, 2 * std::acos(-1.0)) : error);
}

class Generator {
public:
    explicit Generator(unsigned seed) : random_(seed) {}

    Figure Draw() {
        Figure figure;
        for (int i = 3 + Below(8); i > 0; --i) AddPoint(figure);
        for (int i = Below(3); i > 0; --i) AddLine(figure);
        for (int i = Below(4); i > 0; --i) AddRay(figure);
        for (int i = Below(2); i > 0; --i) AddCircle(figure);
        if (!figure.lines.empty())
            for (int i = Below(3); i > 0; --i) AddWheel(figure);
        return figure;
    }

    std::vector<Shape> Disturb(std::vector<Shape> shapes) {
        for (std::size_t i = 2; i < shapes.size(); ++i)
            for (std::size_t p = 0; p < shapes[i].params.size(); ++p)
                shapes[i].params[p] += (p < 2 ? 0.05 * Size : 0.05) * (2 * Real() - 1);
        return shapes;
    }

private:
    int Below(int n) { return std::uniform_int_distribution<int>(0, n - 1)(random_); }
    double Real() { return std::uniform_real_distribution<double>(0, 1)(random_); }
    int OneOf(const std::vector<int>& shapes) { return shapes[Below(static_cast<int>(shapes.size()))]; }
    Shape SomePoint() { return {DPK_POINT, {Size * Real(), Size * Real()}}; }

    static int Add(Figure& figure, Shape shape) {
        figure.shapes.push_back(std::move(shape));
        const int index = static_cast<int>(figure.shapes.size()) - 1;
        if (figure.shapes.back().kind == DPK_POINT) figure.points.push_back(index);
        if (figure.shapes.back().kind == DPK_LINE) figure.lines.push_back(index);
        return index;
    }
    static void Relate(Figure& figure, int32_t kind, std::vector<int> shapes) {
        Relation relation{kind, std::move(shapes)};
        relation.value = Measure(figure.shapes, relation);
        figure.relations.push_back(std::move(relation));
    }

    // Where the directions from a new point to its partners cross well.
    static bool IsTame(const Shape& p, const Shape& a, const Shape& b) {
        const double ax = a.X() - p.X(), ay = a.Y() - p.Y(), bx = b.X() - p.X(), by = b.Y() - p.Y();
        return Gap(a, p) > 0.2 * Size && Gap(b, p) > 0.2 * Size &&
               std::abs(ax * by - ay * bx) > 0.5 * Gap(a, p) * Gap(b, p);
    }

    void AddPoint(Figure& figure) {
        const auto& shapes = figure.shapes;
        if (shapes.size() < 2) {
            Add(figure, {DPK_POINT, {0.6 * Size * static_cast<double>(shapes.size()), 0.1 * Size}});
            return;
        }
        Shape point;
        int a, b;
        do {
            point = SomePoint();
            a = OneOf(figure.points);
            b = OneOf(figure.points);
        } while (!IsTame(point, shapes[a], shapes[b]));
        const int added = Add(figure, point);
        Relate(figure, DPK_DISTANCE, {added, a});
        Relate(figure, DPK_DISTANCE, {b, added});
    }

    // By its distances from two points.
    void AddLine(Figure& figure) {
        const auto& shapes = figure.shapes;
        Shape line;
        int a, b;
        double apart;
        do {
            const double angle = 6.28 * Real();
            line = {DPK_LINE, {Size * Real(), Size * Real(), std::cos(angle), std::sin(angle)}};
            a = OneOf(figure.points);
            b = OneOf(figure.points);
            apart = Gap(shapes[a], shapes[b]);
        } while (apart < 0.3 * Size || std::abs(Offset(shapes[a], line) - Offset(shapes[b], line)) > 0.7 * apart);
        const int added = Add(figure, line);
        Relate(figure, DPK_DISTANCE, {a, added});
        Relate(figure, DPK_DISTANCE, {b, added});
    }

    // A line through a point at an angle to another line or to the x axis, and a point on it.
    void AddRay(Figure& figure) {
        const int from = OneOf(figure.points);
        const Shape& start = figure.shapes[from];
        const double angle = 6.28 * Real(), length = Size * (0.3 + 0.4 * Real());
        const double dx = std::cos(angle), dy = std::sin(angle), x = start.X(), y = start.Y();
        const int reference = figure.lines.empty() || Below(2) ? -1 : OneOf(figure.lines);
        const int line = Add(figure, {DPK_LINE, {x, y, dx, dy}});
        const int end = Add(figure, {DPK_POINT, {x + length * dx, y + length * dy}});
        Relate(figure, DPK_INCIDENCE, {from, line});
        Relate(figure, DPK_INCIDENCE, {end, line});
        Relate(figure, DPK_DISTANCE, {from, end});
        if (reference < 0)
            Relate(figure, DPK_ANGLE_OX, {line});
        else
            Relate(figure, DPK_ANGLE, {reference, line});
    }

    // Its radius stays open; the distance from one point settles it with the place that it has.
    void AddCircle(Figure& figure) {
        const int circle = Add(figure, {DPK_CIRCLE, {Size * Real(), Size * Real(), 0.1 * Size * (1 + Real())}});
        Relate(figure, DPK_DISTANCE, {OneOf(figure.points), circle});
    }

    // A circle that stands on a line, at a distance from a point that lies well to its side.
    void AddWheel(Figure& figure) {
        const int line = OneOf(figure.lines), point = OneOf(figure.points);
        const double dx = std::cos(figure.shapes[line].Angle()), dy = std::sin(figure.shapes[line].Angle());
        const double radius = 0.1 * Size * (1 + Real());
        for (int tries = 0; tries < 50; ++tries) {
            const double along = Size * (2 * Real() - 1), side = Below(2) ? radius : -radius;
            const Shape& base = figure.shapes[line];
            const Shape wheel{DPK_CIRCLE,
                              {base.X() + along * dx - side * dy, base.Y() + along * dy + side * dx, radius}};
            const Shape& from = figure.shapes[point];
            const double away = std::hypot(from.X() - wheel.X(), from.Y() - wheel.Y());
            const double aside = std::abs((from.X() - wheel.X()) * dx + (from.Y() - wheel.Y()) * dy);
            if (away < 0.4 * Size || aside < 0.7 * away) continue;
            const int circle = Add(figure, wheel);
            Relate(figure, DPK_TANGENCY, {circle, line});
            Relate(figure, DPK_GIVEN_RADIUS, {circle});
            Relate(figure, DPK_DISTANCE, {point, circle});
            return;
        }
    }

    std::mt19937 random_;
};

// A way through the solver, chosen by environment variables when a context is made.
struct Road {
    const char* name;
    std::vector<std::pair<const char*, const char*>> variables;
};
const std::array roads = {
    Road{"whole", {{"DPKThread", "2"}, {"DPKNOVD", "1"}, {"DPKNOWD", "1"}}},
    Road{"parts", {}},
    Road{"AG parts", {{"DPKAGD", "1"}}},
};

DPKContext ContextOn(const Road& road) {
    for (const auto& [name, value] : road.variables) setenv(name, value, 1);
    const DPKContext context = DPKCreateContext(1e-6, 1e-6);
    for (const auto& [name, value] : road.variables) unsetenv(name);
    return context;
}

// The largest error of any dimension, with the status that the solver reports.
std::pair<double, uint32_t> SolveOn(const Road& road, const Figure& meant, std::vector<Shape> shapes) {
    const DPKContext context = ContextOn(road);
    const auto create = [context](int32_t kind, const std::vector<double>& reals, const std::vector<DPKHandle>& refs) {
        const DPKHandle handle = DPKCreateObject(context, kind, 0, int32_t(reals.size()), reals.data(),
                                                 int32_t(refs.size()), refs.data(), 0, nullptr);
        EXPECT_NE(handle, 0u);
        return handle;
    };
    std::vector<DPKHandle> handles;
    for (const Shape& shape : shapes) handles.push_back(create(shape.kind, shape.params, {}));
    DPKCreateFixation(context, handles[0]);
    DPKCreateFixation(context, handles[1]);
    for (const Relation& relation : meant.relations) {
        std::vector<DPKHandle> references;
        for (const int shape : relation.shapes) references.push_back(handles[shape]);
        const bool hasValue = relation.kind != DPK_INCIDENCE && relation.kind != DPK_TANGENCY;
        create(relation.kind, std::vector<double>(hasValue, relation.value), references);
    }

    EXPECT_EQ(DPKApplyChanges(context), DPK_OK);
    for (std::size_t i = 0; i < shapes.size(); ++i)
        for (uint32_t p = 0; p < shapes[i].params.size(); ++p)
            shapes[i].params[p] = DPKGetObjectParam(context, handles[i], p);
    double worst = 0;
    for (const Relation& relation : meant.relations) {
        const double error = Error(shapes, relation);
        worst = error <= worst ? worst : error; // not a number is the worst of all
    }
    const uint32_t status = DPKGetStatus(context);
    DPKRemoveContext(context);
    return {worst, status};
}

TEST(RandomSketches, EveryRoadSatisfiesTheConstraints) {
    constexpr int sketches = 1000;
    std::array<int, roads.size()> solved{};
    for (unsigned seed = 0; seed < sketches; ++seed) {
        Generator generator(seed);
        const Figure meant = generator.Draw();
        const std::vector<Shape> start = generator.Disturb(meant.shapes);
        for (std::size_t r = 0; r < roads.size(); ++r) {
            const auto [error, status] = SolveOn(roads[r], meant, start);
            const bool claimed = status & DPK_STATUS_SATISFIED;
            EXPECT_EQ(claimed, error < 3e-6) << "seed " << seed << ", " << roads[r].name << ": error " << error;
            solved[r] += claimed;
        }
    }
    for (std::size_t r = 0; r < roads.size(); ++r) EXPECT_GE(solved[r], sketches * 98 / 100) << roads[r].name;
}

} // namespace
