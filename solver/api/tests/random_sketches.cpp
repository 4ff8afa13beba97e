// The same random sketch solved by different roads: as a whole, taken apart into rigid parts, and taken apart another
// way. Each must end with every constraint holding, and may not claim so when one doesn't.
//
// A sketch is drawn first as it is meant, so that its dimensions can be measured and fit together. Then every number of
// it is disturbed by up to a twentieth of the sketch's size.

#include "solver/api/tests/support/Sketch.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <random>

namespace {

constexpr double Size = 10;

struct Shape {
    int32_t kind;
    std::vector<double> params;
};
struct Dimension {
    int32_t first, second;
    double value;
};
struct Figure {
    std::vector<Shape> shapes; // the first two points are fixed
    std::vector<Dimension> distances;
};

// The signed distance as the solver defines it: from a point to the left of a line, to the outside of a circle.
double Measure(const Shape& a, const Shape& b) {
    const double dx = b.params[0] - a.params[0], dy = b.params[1] - a.params[1];
    if (b.kind == DPK_LINE) return (dx * b.params[3] - dy * b.params[2]) / std::hypot(b.params[2], b.params[3]);
    return std::hypot(dx, dy) - (b.kind == DPK_CIRCLE ? b.params[2] : 0);
}

class Generator {
public:
    explicit Generator(unsigned seed) : random_(seed) {}

    Figure Draw() {
        Figure figure;
        const int points = 3 + Below(10);
        for (int i = 0; i < points; ++i) AddPoint(figure);
        for (int i = Below(3); i > 0; --i) AddLine(figure, points);
        for (int i = Below(2); i > 0; --i) AddCircle(figure, points);
        return figure;
    }

    double Disturbed(double value, double by) { return value + by * (2 * Real() - 1); }

private:
    int Below(int n) { return std::uniform_int_distribution<int>(0, n - 1)(random_); }
    double Real() { return std::uniform_real_distribution<double>(0, 1)(random_); }

    // Where the two directions from a new point to its partners cross well.
    static bool IsTame(const Shape& p, const Shape& a, const Shape& b) {
        const double ax = a.params[0] - p.params[0], ay = a.params[1] - p.params[1];
        const double bx = b.params[0] - p.params[0], by = b.params[1] - p.params[1];
        const double lengths = std::hypot(ax, ay) * std::hypot(bx, by);
        return std::hypot(ax, ay) > 0.2 * Size && std::hypot(bx, by) > 0.2 * Size &&
               std::abs(ax * by - ay * bx) > 0.5 * lengths;
    }

    void Connect(Figure& figure, int point, int other) {
        figure.distances.push_back({point, other, Measure(figure.shapes[point], figure.shapes[other])});
    }

    void AddPoint(Figure& figure) {
        auto& shapes = figure.shapes;
        const int index = static_cast<int>(shapes.size());
        if (index < 2) {
            shapes.push_back({DPK_POINT, {index * 0.6 * Size, 0.1 * Size}});
            return;
        }
        for (;;) {
            const Shape point{DPK_POINT, {Size * Real(), Size * Real()}};
            const int a = Below(index), b = Below(index);
            if (a == b || !IsTame(point, shapes[a], shapes[b])) continue;
            shapes.push_back(point);
            Connect(figure, index, a);
            Connect(figure, index, b);
            return;
        }
    }

    void AddLine(Figure& figure, int points) {
        for (;;) {
            const int a = Below(points), b = Below(points);
            const double angle = 6.28 * Real();
            const Shape line{DPK_LINE, {Size * Real(), Size * Real(), std::cos(angle), std::sin(angle)}};
            const double apart = std::hypot(figure.shapes[a].params[0] - figure.shapes[b].params[0],
                                            figure.shapes[a].params[1] - figure.shapes[b].params[1]);
            if (apart < 0.3 * Size ||
                std::abs(Measure(figure.shapes[a], line) - Measure(figure.shapes[b], line)) > 0.7 * apart)
                continue;
            figure.shapes.push_back(line);
            Connect(figure, a, static_cast<int>(figure.shapes.size()) - 1);
            Connect(figure, b, static_cast<int>(figure.shapes.size()) - 1);
            return;
        }
    }

    // Its radius stays open; the distance from one point settles it with the place that it has.
    void AddCircle(Figure& figure, int points) {
        figure.shapes.push_back({DPK_CIRCLE, {Size * Real(), Size * Real(), 0.1 * Size * (1 + Real())}});
        Connect(figure, Below(points), static_cast<int>(figure.shapes.size()) - 1);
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
std::pair<double, uint32_t> SolveOn(const Road& road, const Figure& meant, const Figure& start) {
    const DPKContext context = ContextOn(road);
    std::vector<DPKHandle> handles;
    for (const Shape& shape : start.shapes)
        handles.push_back(DPKCreateObject(context, shape.kind, 0, int32_t(shape.params.size()), shape.params.data(), 0,
                                          nullptr, 0, nullptr));
    DPKCreateFixation(context, handles[0]);
    DPKCreateFixation(context, handles[1]);
    for (const Dimension& distance : meant.distances)
        EXPECT_NE(DPKCreateDistance(context, distance.value, handles[distance.first], handles[distance.second]), 0u);

    EXPECT_EQ(DPKApplyChanges(context), DPK_OK);
    double worst = 0;
    const auto solved = [&](int index) {
        Shape shape = start.shapes[index];
        for (uint32_t i = 0; i < shape.params.size(); ++i)
            shape.params[i] = DPKGetObjectParam(context, handles[index], i);
        return shape;
    };
    for (const Dimension& distance : meant.distances) {
        const double error = std::abs(Measure(solved(distance.first), solved(distance.second)) - distance.value);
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
        Figure start = meant;
        for (std::size_t i = 2; i < start.shapes.size(); ++i)
            for (std::size_t p = 0; p < start.shapes[i].params.size(); ++p)
                start.shapes[i].params[p] = generator.Disturbed(start.shapes[i].params[p], p < 2 ? 0.05 * Size : 0.05);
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
