// Whole problems: what a designer would expect of the values found, judged by geometry.
#include "solver/foundation/DPKNumericProblem.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <random>

namespace {

// Builds small and large figures, solves them and checks the values by lengths, angles and offsets
// rather than by the solver's inner state. The tests share one pattern: draw a figure roughly
// through Sketch, which sets start values as it adds unknowns, state the equations, fix or target
// some unknowns, solve, then read the solution back through Sketch. One group solves equations
// alone, the Dragging group adds targets that pull on unknowns, and the last test asks what the
// analyzer finds without the numerical solver. Where equations have several solutions, many tests
// also demand the one that belongs to the drawing.
constexpr double Precision = 1e-8;

// Owns one problem and translates points, lines and frames into its variables. Adding methods
// return indices, which the reading methods at the end take to look up solved values. The capacity
// must cover every coordinate: two for a point, three for a line, four for a frame.
class Sketch {
public:
    explicit Sketch(unsigned capacity, DPKNumericProblem::AbortCallback abort = nullptr, void* data = nullptr)
        : problem(capacity, Precision, abort, data) {}

    // Sets the start at once, so that fix can later read it back. The tests that expect a radius
    // to stay pass tag 10 and forbid negative values.
    int number(double start, int tag = 0, bool nonNegative = false) {
        int i = problem.AddVariable(nonNegative);
        problem.SetStartValue(i, start);
        problem.SetVariableTag(i, tag);
        return i;
    }
    EPPointIndices point(double x, double y) {
        EPPointIndices p;
        p.x = number(x);
        p.y = number(y);
        return p;
    }
    // The line cos*x + sin*y = dist; the angle is that of its normal.
    EPLineIndices line(double angle, double dist) {
        // Three unknowns and one equation of unit length leave a line its two freedoms, direction
        // and distance from the origin. Without that equation, cos, sin and dist could shrink
        // together and satisfy any point lying on the line.
        EPLineIndices l;
        l.sin = number(std::sin(angle));
        l.cos = number(std::cos(angle));
        l.dist = number(dist);
        problem.AddUnitNormEquation(l.sin, l.cos);
        return l;
    }
    EPMotionIndices frame(double x, double y, double angle) {
        EPMotionIndices f;
        f.x = number(x);
        f.y = number(y);
        f.sin = number(std::sin(angle));
        f.cos = number(std::cos(angle));
        // Unlike line, this adds no unit norm equation of its own; PlacesHingedBodies checks that
        // sine and cosine still have length 1 after solving.
        problem.AddBody(f, 0, 0);
        return f;
    }
    void fix(EPPointIndices p) {
        // Holds the coordinates at the values they were drawn with.
        for (int i : {p.x, p.y}) problem.FixVariable(i, problem.StartValue(i));
    }
    void fix(EPLineIndices l) {
        for (int i : {l.sin, l.cos, l.dist}) problem.FixVariable(i, problem.StartValue(i));
    }
    void angle(EPLineIndices a, EPLineIndices b, double value) {
        // Giving both sine and cosine keeps the sign of the angle: pi / 3 and -pi / 3 share a
        // cosine and differ in the sine.
        problem.AddLinesAngleEquations(a, b, EPOperand::Known(std::sin(value)), EPOperand::Known(std::cos(value)));
    }
    void on(EPPointIndices p, EPLineIndices l, double distance = 0) {
        problem.AddPointLineDistanceEquation(p, l, EPOperand::Known(distance));
    }
    void distance(EPPointIndices a, EPPointIndices b, double value) {
        problem.AddPointsDistanceEquation(a, b, EPOperand::Known(value));
    }
    // An index of -1 means no variable, so {x, -1, 1.0} is x itself, {x, y, 1.0} is a product and
    // {-1, -1, -4.0} is the constant -4. The sum of the terms has to become 0.
    void equation(std::initializer_list<DPKEPPolynomial::Term> terms) {
        auto p = std::make_unique<DPKEPPolynomial>(problem.Capacity());
        for (const auto& t : terms) p->AddTerm(t.c, t.i, t.j);
        problem.AddEquation(std::move(p));
    }

    double operator[](int i) const { return problem.Solution(i); }
    double length(EPPointIndices a, EPPointIndices b) const {
        return std::hypot((*this)[a.x] - (*this)[b.x], (*this)[a.y] - (*this)[b.y]);
    }
    // The result lies between -pi and pi, so angles near pi must be compared modulo a full turn.
    double normal(EPLineIndices l) const { return std::atan2((*this)[l.sin], (*this)[l.cos]); }
    // Signed distance, positive on the side the normal points to; it is a true distance as long as
    // sine and cosine have unit length.
    double offset(EPPointIndices p, EPLineIndices l) const {
        return (*this)[l.cos] * (*this)[p.x] + (*this)[l.sin] * (*this)[p.y] - (*this)[l.dist];
    }

    DPKNumericProblem problem;
};

TEST(NumericProblem, SolvesLongChainsBothWays) {
    const int count = 5000;
    for (bool byAnalyzer : {true, false}) {
        Sketch s(count);
        for (int i = 0; i < count; ++i) s.number(0);
        for (int i = 1; i < count; ++i) s.equation({{i, -1, 1.0}, {i - 1, -1, -1.0}, {-1, -1, -1.0}});
        // The only equation that gives a number comes last, so nothing can be evaluated in the
        // order of adding. From x0 = 3 each variable is one more than the one before.
        s.equation({{0, -1, 1.0}, {-1, -1, -3.0}});
        if (byAnalyzer) {
            EXPECT_EQ(s.problem.SolveByAnalyzer(), DPKNumericProblem::AllDetermined);
        } else {
            EXPECT_EQ(s.problem.Solve(), DPKNumericProblem::Solved);
        }
        for (int i = 0; i < count; ++i) ASSERT_NEAR(s[i], i + 3, 1e-9);
    }
}

// What is solved after a point that has passed it by still lies on the side where it was drawn.
TEST(NumericProblem, TakesAlongWhatFollowsAPoint) {
    // The row is drawn at 10 to 14. With length 40 the first point passes all the others, and the
    // second must go to 41, not to the nearer 39; with 5 the row moves back instead.
    for (const double length : {40.0, 20.0, 5.0}) {
        Sketch s(30);
        const EPLineIndices rail = s.line(std::numbers::pi / 2, 0);
        EPPointIndices last = s.point(0, 0);
        s.fix(rail);
        s.fix(last);
        std::vector<EPPointIndices> row;
        for (int i = 0; i < 5; ++i) {
            row.push_back(s.point(10 + i, 0));
            s.on(row[i], rail);
            s.distance(last, row[i], i == 0 ? length : 1);
            last = row[i];
        }
        ASSERT_EQ(s.problem.Solve(), DPKNumericProblem::Solved);
        for (int i = 0; i < 5; ++i) EXPECT_NEAR(s.problem.Solution(row[i].x), length + i, 1e-7);
    }
}

TEST(NumericProblem, SaysWhatCannotHold) {
    Sketch s(2);
    int x = s.number(0), y = s.number(0);
    s.equation({{x, -1, 1.0}, {y, -1, 1.0}, {-1, -1, -3.0}});
    s.equation({{x, -1, 1.0}, {y, -1, -1.0}, {-1, -1, -1.0}});
    // The first two equations give x = 2 and y = 1, whose product is 2 and not 3.
    s.equation({{x, y, 1.0}, {-1, -1, -3.0}});
    EXPECT_EQ(s.problem.Solve(), DPKNumericProblem::NotConverged);

    Sketch fixedTwice(1);
    int z = fixedTwice.number(0);
    fixedTwice.problem.FixVariable(z, 1);
    // Two different values for one variable contradict each other even without any equation.
    fixedTwice.problem.FixVariable(z, 2);
    EXPECT_EQ(fixedTwice.problem.Solve(), DPKNumericProblem::NotConverged);
}

TEST(NumericProblem, GetsAwayFromAStartWithoutSlope) {
    Sketch s(1);
    int x = s.number(0);
    // The slope of x * x - 4 is 0 at the start 0, so a plain Newton step has no direction. The
    // test also settles which root is expected: 2, not -2.
    s.equation({{x, x, 1.0}, {-1, -1, -4.0}});
    EXPECT_EQ(s.problem.Solve(), DPKNumericProblem::Solved);
    EXPECT_NEAR(s[x], 2, 1e-9);

    Sketch t(4);
    // Two points drawn on the same spot give the distance no direction in which to grow.
    EPPointIndices p = t.point(1, 1), q = t.point(1, 1);
    t.fix(p);
    t.distance(p, q, 5);
    EXPECT_EQ(t.problem.Solve(), DPKNumericProblem::Solved);
    EXPECT_NEAR(t.length(p, q), 5, 1e-9);
}

// A circle touches the x axis when its centre is as far from it as the radius says. Radii stay.
TEST(NumericProblem, MovesACircleRatherThanItsRadius) {
    for (int others : {0, 30}) { // alone, and in a problem large enough for the sparse way
        // The line takes three unknowns, the centre two and the radius one; every further point
        // adds two.
        Sketch s(6 + 2 * others);
        EPLineIndices axis = s.line(std::numbers::pi / 2, 0);
        s.fix(axis);
        EPPointIndices centre = s.point(5, 3), last = centre;
        int radius = s.number(2, 10, true);
        s.problem.AddPointLineDistanceEquation(centre, axis, EPOperand::Free(radius));
        for (int i = 0; i < others; ++i) {
            EPPointIndices next = s.point(6 + i, 3);
            s.distance(last, next, 1);
            last = next;
        }
        EXPECT_EQ(s.problem.Solve(), DPKNumericProblem::Solved);
        EXPECT_NEAR(s[centre.y], 2, 1e-9);
        // Compared exactly: the radius must not move even by a rounding error, although shifting
        // it would satisfy the equation just as well.
        EXPECT_EQ(s[radius], 2);
        if (!others) {
            // The move runs along the axis normal, whose cosine is about 6e-17, too little to
            // alter 5. With a chain attached the neighbours may pull x, so this holds only for the
            // circle alone.
            EXPECT_EQ(s[centre.x], 5);
        }
    }
}

TEST(NumericProblem, KeepsRadiiFromBecomingNegative) {
    Sketch s(2);
    // The first starts at -1, nearer to the root -3 of its equation, but must end at 3. The second
    // could only be -3, so it makes the whole problem fail while the first is still solved.
    int possible = s.number(-1, 0, true), impossible = s.number(1, 0, true);
    s.equation({{possible, possible, 1.0}, {-1, -1, -9.0}});
    s.equation({{impossible, -1, 1.0}, {-1, -1, 3.0}});
    EXPECT_EQ(s.problem.Solve(), DPKNumericProblem::NotConverged);
    EXPECT_NEAR(s[possible], 3, 1e-9);
    EXPECT_GE(s[impossible], 0);
}

TEST(NumericProblem, SolvesALineOfWhichHalfTheDirectionIsFixed) {
    Sketch s(20);
    EPLineIndices flat = s.line(1.4, 1), tilted = s.line(0.9, 1);
    // With the cosine held at 0, only the unit norm equation is left to determine the sine, which
    // goes from about 0.985 to 1. The line then reads y = dist and passes through (3, 2), hence
    // dist 2; the tilted normal lies pi / 4 below pi / 2.
    s.problem.FixVariable(flat.cos, 0);
    s.angle(flat, tilted, -std::numbers::pi / 4);
    EPPointIndices p = s.point(3, 2);
    s.fix(p);
    s.on(p, flat);
    s.on(p, tilted);
    EXPECT_EQ(s.problem.Solve(), DPKNumericProblem::Solved);
    EXPECT_NEAR(s[flat.dist], 2, 1e-9);
    EXPECT_NEAR(s.normal(tilted), std::numbers::pi / 4, 1e-9);
    EXPECT_NEAR(s.offset(p, tilted), 0, 1e-9);
}

TEST(NumericProblem, TurnsALineToTheSignedAngle) {
    for (double start : {-1.0, 0.1, 2.0, 3.0})
        for (double wanted : {std::numbers::pi / 3, -std::numbers::pi / 3, std::numbers::pi}) {
            Sketch s(8);
            EPLineIndices a = s.line(0, 1), b = s.line(start, 2);
            s.fix(a);
            s.angle(a, b, wanted);
            EXPECT_EQ(s.problem.Solve(), DPKNumericProblem::Solved);
            // A normal at pi may be read back as -pi; remainder maps their difference of a full
            // turn to 0.
            EXPECT_NEAR(std::remainder(s.normal(b) - wanted, 2 * std::numbers::pi), 0, 1e-9) << start;
        }
}

TEST(NumericProblem, AbortChangesNothing) {
    // Any result other than 0 from the callback asks the solver to stop. The start values 7 and -1
    // do not satisfy x * y = 4, so an accepted step would show in the checks.
    Sketch s(2, [](void*) { return 1; });
    int x = s.number(7), y = s.number(-1);
    s.equation({{x, y, 1.0}, {-1, -1, -4.0}});
    EXPECT_EQ(s.problem.Solve(), DPKNumericProblem::Aborted);
    EXPECT_EQ(s[x], 7);
    EXPECT_EQ(s[y], -1);
}

TEST(NumericProblem, NeverTakesAValueThatIsNoNumber) {
    Sketch s(2);
    int x = s.number(0), y = s.number(1);
    class Nowhere : public DPKEPFunction { // as a curve whose request fails
        // Index 0 is x, the first variable added to this problem. The root of a negative number
        // makes the value NaN for every real x, so no step can improve it.
        void CollectVariables(std::vector<int>& v) const override { v.push_back(0); }
        double Value(const double* x) const override { return std::sqrt(-1 - x[0] * x[0]); }
        void AddGradient(const double*, double, double* g) const override { g[0] = NAN; }
        void AddHessian(const double*, double, std::vector<EPEntry>&) const override {}
    };
    s.problem.AddEquation(std::make_unique<Nowhere>());
    // Shares no variable with the function above, which is why it can be solved on its own.
    s.equation({{y, -1, 1.0}, {-1, -1, -5.0}});
    EXPECT_EQ(s.problem.Solve(), DPKNumericProblem::NotConverged);
    EXPECT_TRUE(std::isfinite(s[x]));
    EXPECT_NEAR(s[y], 5, 1e-9); // what has nothing to do with it is solved all the same
}

// Four lines, perpendicular neighbours, two widths, corners on them; the surplus perpendicularity is harmless.
TEST(NumericProblem, SolvesARectangleAnywhere) {
    for (double away : {0.0, 1e3, 1e5, 1e6})
        for (int perpendicular : {3, 4}) {
            Sketch s(100);
            const double pi = std::numbers::pi, width = 4, height = 3;
            EPLineIndices side[4];
            EPPointIndices corner[4];
            const double x[4] = {0, 4.2, 3.9, 0.1}, y[4] = {0, 0.1, 2.7, 3.1};
            for (int i = 0; i < 4; ++i) corner[i] = s.point(away + x[i], away + y[i]);
            for (int i = 0; i < 4; ++i) {
                double angle = i * pi / 2 - pi / 2 + 0.05 * (i % 2);
                // The distance is chosen so that the drawn line passes exactly through corner i;
                // corner i + 1 lies a little off it. The normals stand at -90, 0, 90 and 180
                // degrees, the odd ones turned by a further 0.05.
                side[i] = s.line(angle, std::cos(angle) * (away + x[i]) + std::sin(angle) * (away + y[i]));
                s.on(corner[i], side[i]);
                s.on(corner[(i + 1) % 4], side[i]);
            }
            for (int i = 0; i < perpendicular; ++i) s.angle(side[i], side[(i + 1) % 4], pi / 2);
            s.distance(corner[0], corner[1], width);
            s.distance(corner[1], corner[2], height);
            EXPECT_EQ(s.problem.Solve(), DPKNumericProblem::Solved) << away << " " << perpendicular;
            // Doubles near 1e6 are about 1e-10 apart, so the tolerance grows with the distance
            // from the origin: 1.1e-8 at 1e6.
            double near = 1e-9 + away * 1e-14;
            EXPECT_NEAR(s.length(corner[2], corner[3]), width, near);
            // The diagonal is 5 for sides 4 and 3 only if the corner is square, so this checks the
            // angle as well.
            EXPECT_NEAR(s.length(corner[0], corner[2]), 5, near);
            EXPECT_LT(std::hypot(s[corner[0].x] - away, s[corner[0].y] - away), 0.5); // stays where it was drawn
        }
}

TEST(NumericProblem, MovesAFreePolylineAsLittleAsPossible) {
    const int bars = 2000;
    Sketch s(2 * bars + 2);
    std::vector<EPPointIndices> p;
    for (int i = 0; i <= bars; ++i) p.push_back(s.point(i, std::sin(i * 0.7)));
    std::vector<double> wanted;
    for (int i = 0; i < bars; ++i) {
        // Takes the drawn length of each bar and shortens or lengthens it by a fifth in turn. The
        // changes nearly cancel over neighbouring bars, so a solution exists in which no point
        // moves far, and the limit of 1.0 below asks for it even after 2000 bars.
        wanted.push_back(std::hypot(1, std::sin(i * 0.7) - std::sin(i * 0.7 + 0.7)) * (i % 2 ? 1.2 : 0.8));
        s.distance(p[i], p[i + 1], wanted[i]);
    }
    EXPECT_EQ(s.problem.Solve(), DPKNumericProblem::Solved);
    for (int i = 0; i < bars; ++i) {
        ASSERT_NEAR(s.length(p[i], p[i + 1]), wanted[i], 1e-8);
        ASSERT_LT(std::hypot(s[p[i].x] - i, s[p[i].y] - std::sin(i * 0.7)), 1.0);
    }
}

// Hundreds of equations share the line's two unknowns.
TEST(NumericProblem, PutsManyPointsOnOneFreeLine) {
    for (int points : {5, 400}) {
        Sketch s(2 * points + 3);
        EPLineIndices l = s.line(1.0, 3);
        std::vector<EPPointIndices> p;
        for (int i = 0; i < points; ++i) {
            // Starts at the foot of the normal, 3 from the origin, and goes one unit along the
            // line per point, with a wobble of up to 0.2 in each coordinate.
            p.push_back(s.point(3 * std::cos(1.0) - i * std::sin(1.0) + 0.2 * std::sin(i),
                                3 * std::sin(1.0) + i * std::cos(1.0) + 0.2 * std::cos(3 * i)));
            s.on(p[i], l, i % 2 * 0.5);
            // Offsets alternate between 0 and 0.5, so a length of 1.1 needs a step of about 0.98
            // along the line, close to the drawn 1.
            if (i) s.distance(p[i - 1], p[i], 1.1);
        }
        EXPECT_EQ(s.problem.Solve(), DPKNumericProblem::Solved);
        for (int i = 0; i < points; ++i) {
            ASSERT_NEAR(s.offset(p[i], l), i % 2 * 0.5, 1e-8);
            if (i) {
                ASSERT_NEAR(s.length(p[i - 1], p[i]), 1.1, 1e-8);
            }
        }
    }
}

// Rigid bodies hinged to each other: their points and lines follow, keep their shape, and meet.
TEST(NumericProblem, PlacesHingedBodies) {
    Sketch s(60);
    EPMotionIndices a = s.frame(0, 0, 0), b = s.frame(10.4, 0.3, 0.2);
    // Body a stays at the origin without rotation, so its own coordinates are those of the plane;
    // b alone has to move.
    for (int i : {a.x, a.y, a.sin, a.cos}) s.problem.FixVariable(i, s.problem.StartValue(i));
    EPPointIndices hinge = s.point(10, 0), onB = s.point(10.4, 0.3), end = s.point(13, 1);
    EPLineIndices top = s.line(std::numbers::pi / 2, 2);
    s.problem.AddPointPlacement(hinge, 10, 0, a);
    s.problem.AddPointPlacement(onB, 0, 0, b);
    s.problem.AddPointPlacement(end, 4, 0, b);
    s.problem.AddLinePlacement(top, 0, 1, 2, a);
    // Distance 0 makes the two points coincide, which is the hinge.
    s.distance(hinge, onB, 0);
    s.on(end, top);
    EXPECT_EQ(s.problem.Solve(), DPKNumericProblem::Solved);
    EXPECT_NEAR(s.length(hinge, onB), 0, 1e-9);
    EXPECT_NEAR(s[end.y], 2, 1e-9);
    // The end lies 4 from the hinge at (10, 0) and at height 2, so its x is 10 plus or minus the
    // root of 16 - 4; the plus belongs to the end drawn at (13, 1).
    EXPECT_NEAR(s[end.x], 10 + std::sqrt(12), 1e-9);
    EXPECT_NEAR(std::hypot(s[b.cos], s[b.sin]), 1, 1e-12);
}

// Linear systems have one shortest change of the start values; elimination on J*J' gives it the plain way.
std::vector<double> shortestChange(std::vector<std::vector<double>> rows, std::vector<double> right) {
    // The rows must be independent and at least one must be given; dependent rows would leave a
    // pivot of 0 to divide by.
    const size_t m = rows.size(), n = rows[0].size();
    std::vector<std::vector<double>> a(m, std::vector<double>(m + 1));
    for (size_t i = 0; i < m; ++i) {
        for (size_t j = 0; j < m; ++j)
            for (size_t k = 0; k < n; ++k) a[i][j] += rows[i][k] * rows[j][k];
        a[i][m] = right[i];
    }
    for (size_t c = 0; c < m; ++c) {
        size_t pivot = c;
        for (size_t i = c; i < m; ++i)
            if (std::fabs(a[i][c]) > std::fabs(a[pivot][c])) pivot = i;
        std::swap(a[c], a[pivot]);
        // Clears the column above and below the pivot, so that in the end each row holds a single
        // unknown and needs no substitution backwards.
        for (size_t i = 0; i < m; ++i) {
            if (i == c) continue;
            double f = a[i][c] / a[c][c];
            for (size_t k = c; k <= m; ++k) a[i][k] -= f * a[c][k];
        }
    }
    std::vector<double> d(n);
    // The change is a combination of the rows, weighted by the solved unknowns a[i][m] / a[i][i];
    // a part outside the rows would lengthen it without helping an equation.
    for (size_t i = 0; i < m; ++i)
        for (size_t k = 0; k < n; ++k) d[k] += rows[i][k] * a[i][m] / a[i][i];
    return d;
}

TEST(NumericProblem, AgreesWithPlainElimination) {
    std::mt19937 random(11);
    std::uniform_real_distribution<double> number(-3, 3);
    for (int round = 0; round < 400; ++round) {
        // There are 2 to 71 unknowns and never more independent equations than unknowns, as row i
        // needs a column i for its 4. The surplus of 0 to 2 equations comes on top.
        const int n = 2 + int(random() % 70), m = 1 + int(random() % n), surplus = int(random() % 3);
        Sketch s(n);
        for (int i = 0; i < n; ++i) s.number(number(random));
        std::vector<std::vector<double>> rows(m, std::vector<double>(n));
        std::vector<double> right(m);
        for (int i = 0; i < m; ++i) {
            rows[i][i] = 4; // keeps the equations well apart
            // Each addition is at most 0.6 in size, so the entry on the diagonal stays at 2.8 or
            // more and outweighs the rest of its row. This keeps the rows independent.
            for (int k = 0; k < 2; ++k) rows[i][random() % n] += number(random) / 5;
            right[i] = number(random);
        }
        // Takes the right side as the wanted change from the start and shifts it to absolute
        // values: the polynomial is row * x - (constant + row * start). The solved change can then
        // be compared directly with shortestChange.
        auto add = [&](const std::vector<double>& row, double constant) {
            auto p = std::make_unique<DPKEPPolynomial>(n);
            for (int k = 0; k < n; ++k) {
                if (row[k] != 0) p->AddLinearTerm(row[k], k);
                constant += row[k] * s.problem.StartValue(k);
            }
            p->AddConstant(-constant);
            s.problem.AddEquation(std::move(p));
        };
        for (int i = 0; i < m; ++i) add(rows[i], right[i]);
        for (int i = 0; i < surplus; ++i) { // sums of others, which hold when those do
            int p = int(random() % m), q = int(random() % m);
            std::vector<double> sum(n);
            // Also consistent when p and q are the same row: the sum is then minus that row, with
            // minus its right side.
            for (int k = 0; k < n; ++k) sum[k] = rows[p][k] - 2 * rows[q][k];
            add(sum, right[p] - 2 * right[q]);
        }
        ASSERT_EQ(s.problem.Solve(), DPKNumericProblem::Solved);
        if (surplus) continue; // solved, but not always by the shortest way
        std::vector<double> expected = shortestChange(rows, right);
        for (int k = 0; k < n; ++k)
            ASSERT_NEAR(s[k] - s.problem.StartValue(k), expected[k], 1e-7) << n << " unknowns, " << m << " equations";
    }
}

// Points placed by two lengths each, some of them exchanged so that blocks of many sizes arise.
TEST(NumericProblem, FindsTheDrawnFigureInRandomSketches) {
    std::mt19937 random(7);
    std::uniform_real_distribution<double> off(-1, 1);
    const int sketches = 1000;
    int solved = 0, intended = 0;
    for (int round = 0; round < sketches; ++round) {
        const int points = 4 + int(random() % 9);
        std::vector<double> x, y;
        while (int(x.size()) < points) {
            double px = 4 * off(random), py = 4 * off(random);
            bool apart = true;
            // Points nearer to each other than 0.8 are drawn again, so no bar is very short.
            for (size_t i = 0; i < x.size(); ++i) apart &= std::hypot(x[i] - px, y[i] - py) > 0.8;
            if (!apart) continue;
            x.push_back(px);
            y.push_back(py);
        }
        auto flat = [&](int a, int b, int c) {
            double ux = x[a] - x[c], uy = y[a] - y[c], vx = x[b] - x[c], vy = y[b] - y[c];
            // True when the sine of the angle at c between a and b is below 0.3, about 17 degrees
            // from a straight line. There the two places c could take lie close together, and
            // small errors in length move it far.
            return std::fabs(ux * vy - uy * vx) < 0.3 * std::hypot(ux, uy) * std::hypot(vx, vy);
        };
        std::vector<std::pair<int, int>> bars{{0, 1}};
        for (int c = 2; c < points; ++c) {
            int a = int(random() % c), b = int(random() % c);
            // For the third point only 0 and 1 can be chosen, and they may be flat with it however
            // often they are drawn; the limit of 100 ends the search. A flat pair is then
            // accepted, an equal one is repaired below.
            for (int tries = 0; (a == b || flat(a, b, c)) && tries < 100; ++tries) {
                a = int(random() % c);
                b = int(random() % c);
            }
            if (a == b) a = (b + 1) % c;
            // Ranges from 1 to the number of bars: bar 0 joins the two fixed points and is never
            // exchanged, and the highest value means no exchange.
            size_t split = 1 + random() % bars.size();
            if (split < bars.size() && bars[split].first != a && bars[split].second != a) {
                int freed = bars[split].second;
                // Bar u-v is replaced by u-c and v-c, and a-c joins them below. The new point has
                // three bars and can no longer be placed from two known points, yet the total
                // still grows by two. The test for a avoids adding the same bar twice.
                bars[split].second = c;
                bars.push_back({freed, c});
            } else {
                bars.push_back({b, c});
            }
            bars.push_back({a, c});
        }
        Sketch s(2 * points);
        std::vector<EPPointIndices> p;
        for (int i = 0; i < points; ++i)
            p.push_back(i < 2 ? s.point(x[i], y[i]) : s.point(x[i] + 0.05 * off(random), y[i] + 0.05 * off(random)));
        s.fix(p[0]);
        s.fix(p[1]);
        // Lengths come from the undisturbed figure, so each sketch has at least one solution.
        for (auto [a, b] : bars) s.distance(p[a], p[b], std::hypot(x[a] - x[b], y[a] - y[b]));
        if (s.problem.Solve() != DPKNumericProblem::Solved) continue;
        ++solved;
        double worst = 0;
        for (auto [a, b] : bars)
            worst = std::max(worst, std::fabs(s.length(p[a], p[b]) - std::hypot(x[a] - x[b], y[a] - y[b])));
        EXPECT_LE(worst, Precision);
        bool same = true;
        // A figure with a point on the other side of a bar fulfils all lengths too; it counts as
        // solved, but not as intended.
        for (int i = 0; i < points; ++i) same &= std::hypot(s[p[i].x] - x[i], s[p[i].y] - y[i]) < 1e-5;
        intended += same;
    }
    EXPECT_GE(solved, sketches * 99 / 100);
    EXPECT_GE(intended, sketches * 95 / 100);
}

TEST(Dragging, MovesAPointThatNothingHolds) {
    Sketch s(2);
    EPPointIndices p = s.point(1, 2);
    // Without equations the targets alone decide, and both must be met.
    s.problem.SetTarget(p.x, 5);
    s.problem.SetTarget(p.y, 6);
    EXPECT_EQ(s.problem.SolveWithObjective(), DPKNumericProblem::Solved);
    EXPECT_NEAR(s[p.x], 5, 1e-12);
    EXPECT_NEAR(s[p.y], 6, 1e-12);
}

// An anchored chain follows as far as it reaches, then stretches towards the target.
TEST(Dragging, StretchesAChainTowardsWhatItCannotReach) {
    for (int bars : {1, 3, 40})
        for (double away : {0.7, 1.5, 100.0}) {
            Sketch s(2 * bars + 2);
            std::vector<EPPointIndices> p;
            for (int i = 0; i <= bars; ++i) p.push_back(s.point(i * 0.8, i % 2 * 0.6));
            s.fix(p[0]);
            for (int i = 0; i < bars; ++i) s.distance(p[i], p[i + 1], 1);
            // The target lies away * bars from the anchor, in the direction (0.6, 0.8). The drawn
            // bars already have length 1, as 0.8 and 0.6 are the sides of such a triangle.
            const double x = 0.6 * away * bars, y = 0.8 * away * bars;
            s.problem.SetTarget(p[bars].x, x);
            s.problem.SetTarget(p[bars].y, y);
            EXPECT_EQ(s.problem.SolveWithObjective(), DPKNumericProblem::Solved);
            for (int i = 0; i < bars; ++i) ASSERT_NEAR(s.length(p[i], p[i + 1]), 1, 1e-8);
            // A chain too short for its target ends at distance bars, the target scaled by 1 /
            // away. A single bar cannot fold, so its end is at distance 1 even for a target at
            // 0.7; the longer chains reach that one.
            double reach = away > 1 || bars == 1 ? 1.0 / away : 1.0;
            EXPECT_NEAR(s[p[bars].x], x * reach, 1e-4 * bars) << bars << " bars, target at " << away;
            EXPECT_NEAR(s[p[bars].y], y * reach, 1e-4 * bars) << bars << " bars, target at " << away;
        }
}

TEST(Dragging, LeavesTheFarthestPlace) {
    Sketch s(4);
    EPPointIndices centre = s.point(0, 0), p = s.point(1, 0);
    s.fix(centre);
    s.distance(centre, p, 1);
    // The target pulls straight through the centre, at right angles to the only direction in which
    // p can move. The slope along the circle is 0 there although p is as far from the target as it
    // can be.
    s.problem.SetTarget(p.x, -5);
    s.problem.SetTarget(p.y, 0);
    EXPECT_EQ(s.problem.SolveWithObjective(), DPKNumericProblem::Solved);
    EXPECT_NEAR(s[p.x], -1, 1e-6);
    EXPECT_NEAR(s[p.y], 0, 1e-6);
}

// The slider always stands where a search over all crank angles near the present one puts it.
TEST(Dragging, TurnsACrankWithoutJumps) {
    Sketch s(12);
    EPPointIndices axis = s.point(0, 0), pin = s.point(1, 0), slider = s.point(4, 0);
    EPLineIndices rail = s.line(std::numbers::pi / 2, 0);
    s.fix(axis);
    s.fix(rail);
    s.distance(axis, pin, 1);
    s.distance(pin, slider, 3);
    s.on(slider, rail);
    double angle = 0;
    for (int step = 1; step <= 80; ++step) {
        // The nearest point of the circle has the same angle as the target, so the expected pin is
        // known exactly. Eighty steps of 0.1 make more than a full turn.
        const double x = 1.3 * std::cos(step * 0.1), y = 1.3 * std::sin(step * 0.1); // off the pin's circle
        s.problem.SetTarget(pin.x, x);
        s.problem.SetTarget(pin.y, y);
        ASSERT_EQ(s.problem.SolveWithObjective(), DPKNumericProblem::Solved);
        angle = step * 0.1;
        EXPECT_NEAR(s[pin.x], std::cos(angle), 1e-6);
        EXPECT_NEAR(s[pin.y], std::sin(angle), 1e-6);
        // The other solution has the root subtracted and puts the slider left of the pin; a jump
        // to it fails here.
        EXPECT_NEAR(s[slider.x], std::cos(angle) + std::sqrt(9 - std::sin(angle) * std::sin(angle)), 1e-6);
        // Nine variables: three points with two each and the rail with three. Starting from the
        // last solution is what carries the slider's side on to the next step.
        for (int i = 0; i < 9; ++i) s.problem.SetStartValue(i, s[i]);
    }
}

TEST(Dragging, TurnsALineThatPassesThroughAFixedPoint) {
    Sketch s(5);
    EPLineIndices l = s.line(0.3, 2);
    EPPointIndices p = s.point(2, 1);
    s.fix(p);
    s.on(p, l);
    // The distance at which a line with this normal passes through (2, 1), so the three targets
    // agree with the equations and can all be met.
    const double angle = 2.0, dist = 2 * std::cos(angle) + std::sin(angle);
    s.problem.SetTarget(l.cos, std::cos(angle));
    s.problem.SetTarget(l.sin, std::sin(angle));
    s.problem.SetTarget(l.dist, dist);
    EXPECT_EQ(s.problem.SolveWithObjective(), DPKNumericProblem::Solved);
    EXPECT_NEAR(s.normal(l), angle, 1e-6);
    EXPECT_NEAR(s[l.dist], dist, 1e-6);
}

TEST(Dragging, AbortChangesNothing) {
    Sketch s(2, [](void*) { return 1; });
    EPPointIndices p = s.point(1, 2);
    // The point is free to reach 5, so a value of 1 shows that the abort came before any change.
    s.problem.SetTarget(p.x, 5);
    EXPECT_EQ(s.problem.SolveWithObjective(), DPKNumericProblem::Aborted);
    EXPECT_EQ(s[p.x], 1);
}

// Pulling the middle of a free rod far away moves the rod; its length and the circle on it stay.
TEST(Dragging, KeepsRadii) {
    Sketch s(10);
    EPPointIndices a = s.point(0, 0), b = s.point(2, 0);
    int radius = s.number(2, 10, true);
    // The rod's length is the radius variable itself. Stretching it would also bring b to the
    // target, but a has to follow instead.
    s.problem.AddPointsDistanceEquation(a, b, EPOperand::Free(radius));
    s.problem.SetTarget(b.x, 7);
    s.problem.SetTarget(b.y, 3);
    EXPECT_EQ(s.problem.SolveWithObjective(), DPKNumericProblem::Solved);
    EXPECT_NEAR(s[b.x], 7, 1e-8);
    EXPECT_EQ(s[radius], 2);
    EXPECT_NEAR(s.length(a, b), 2, 1e-8);
}

TEST(Analyzer, TellsWhatFollowsFromTheForm) {
    // One row of the table: the equations in variables 0 and 1, the expected result as a number,
    // and the values to be found. For an inconsistent row the values are not looked at.
    struct Case {
        const char* name;
        std::vector<std::vector<DPKEPPolynomial::Term>> equations;
        int result;
        std::vector<double> determined; // NAN: open
    };
    const double open = NAN;
    // The second row needs elimination, as neither equation alone gives a value: x + y = 10 and x
    // = y make 5 and 5. In the fourth, 1e-9 is below Precision, and variables that no equation
    // mentions count as determined at their start 1. Squares that sum to 0 determine both
    // variables; squares that sum to 1 leave both open.
    const Case cases[] = {
        {"one after another", {{{0, -1, 1}, {1, -1, 1}, {-1, -1, -5}}, {{0, -1, 1}, {-1, -1, -3}}}, 8, {3, 2}},
        {"by elimination", {{{0, -1, 1}, {1, -1, 1}, {-1, -1, -10}}, {{0, -1, 1}, {1, -1, -1}}}, 8, {5, 5}},
        {"never equal", {{{-1, -1, 2}}}, 4, {open, open}},
        {"equal within the tolerance", {{{-1, -1, 1e-9}}}, 8, {1, 1}},
        {"impossible squares", {{{0, 0, 1}, {1, 1, 1}, {-1, -1, 1}}}, 4, {open, open}},
        {"squares that vanish", {{{0, 0, 1}, {1, 1, 1}}}, 8, {0, 0}},
        {"a circle", {{{0, 0, 1}, {1, 1, 1}, {-1, -1, -1}}}, 1, {open, open}},
        {"tied to each other", {{{0, -1, 1}, {1, -1, -1}}}, 0, {open, open}},
    };
    for (const Case& c : cases) {
        Sketch s(2);
        for (int i = 0; i < 2; ++i) s.number(1);
        for (const auto& terms : c.equations) {
            auto p = std::make_unique<DPKEPPolynomial>(2);
            for (const auto& t : terms) p->AddTerm(t.c, t.i, t.j);
            s.problem.AddEquation(std::move(p));
        }
        EXPECT_EQ(int(s.problem.SolveByAnalyzer()), c.result) << c.name;
        if (c.result == DPKNumericProblem::Inconsistent) continue;
        for (int i = 0; i < 2; ++i) {
            EXPECT_EQ(s.problem.IsDetermined(i), !std::isnan(c.determined[i])) << c.name;
            if (s.problem.IsDetermined(i)) {
                EXPECT_NEAR(s[i], c.determined[i], 1e-12) << c.name;
            }
        }
    }
}

} // namespace
