/*
 * Builds figures of points and lines whose solution is known and checks which constraints are
 * named surplus and where solving puts the objects. TrueFigure reads each constraint's value from
 * the drawn places, so the drawing is itself a solution; tests then shake the places or change a
 * value. Worst() measures how badly constraints are missed, FarthestFromTrue() how far points have
 * strayed. Random figures are also compared with rankOf(), which counts independent constraints in
 * a separate way. Constraints are numbered in the order in which they are tied, and the expected
 * numbers rely on it.
 */
#include "solver/core/DPKGCAssembly.h"

#include "solver/core/DPKGCHinges.h"
#include "solver/core/DPKGCSurplus.h"

#include <gtest/gtest.h>

#include <random>

namespace {

using Relation = DPKGCFigure::Relation;
constexpr double Tolerance = 1e-9;

// A figure whose values are taken from where its objects are drawn, so that a solution exists.
struct TrueFigure : DPKGCFigure {
    // These are added first and so take the numbers 0 to 2; objects of a test start at 3. All
    // three belong to body 0, the one that is held.
    int frameX, frameY, origin;

    TrueFigure() {
        frameX = AddLine({{0, 1}, 0});
        frameY = AddLine({{1, 0}, 0});
        origin = AddPoint(0, 0);
        bodyCount = 1;
        heldBody = 0;
        for (int object : {frameX, frameY, origin}) Hold(object);
    }
    void Hold(int object) { memberships.push_back({object, 0}); }
    void Tie(Relation relation, int a, int b) {
        // With the value at 0 the residual is the measure itself, 5 for points that are 5 apart.
        // Stored as the value, it makes the residual at the drawn places 0.
        Add(relation, a, b, 0);
        constraints.back().value = Residual(constraints.back(), drawn[a], drawn[b]);
    }
    void Distance(int a, int b) { Tie(Relation::PointsDistance, a, b); }

    // The objects that aren't held, as somebody would sketch them.
    std::vector<DPKPlace> Sketched(double off, unsigned seed) const {
        std::mt19937 engine(seed);
        std::uniform_real_distribution<double> shake(-off, off);
        std::vector<DPKPlace> values = drawn;
        for (int i = 0; i < ObjectCount(); ++i) {
            if (std::any_of(memberships.begin(), memberships.end(), [i](const auto& m) { return m.object == i; }))
                continue;
            if (isLine[i]) {
                // The turn is a third of the shake, since its effect grows with the distance from
                // the origin: with off at 0.05 it is at most about 0.0167, which shifts something
                // 5 away by some 0.08, on top of the offsets.
                const double turn = shake(engine) / 3;
                const Geo2DMotion motion{shake(engine), shake(engine), std::cos(turn), std::sin(turn)};
                Geo2DApplyToLine(&values[i].line, &motion);
            } else {
                values[i].point.x += shake(engine);
                values[i].point.y += shake(engine);
            }
        }
        return values;
    }
    // Compares with the values in this figure, so a test that gives an assembly another value has
    // to store it here as well before it calls this.
    double Worst(const std::vector<DPKPlace>& places) const {
        double worst = 0;
        for (const Constraint& c : constraints) {
            const double miss = std::abs(Residual(c, places[c.a], places[c.b]));
            if (!(miss <= worst)) worst = miss;
        }
        return worst;
    }
    // Looks at points alone; a line that has moved doesn't show in the result.
    double FarthestFromTrue(const std::vector<DPKPlace>& places) const {
        double farthest = 0;
        for (int i = 0; i < ObjectCount(); ++i)
            if (!isLine[i]) farthest = std::max(farthest, Geo2DPointsDistance(&drawn[i].point, &places[i].point));
        return farthest;
    }
};

std::vector<int> surplusOf(const DPKGCFigure& figure) {
    // Building the assembly is enough to learn what is surplus; nothing is solved. The numbers
    // come out in ascending order.
    const DPKGCAssembly assembly(figure, Tolerance, {});
    std::vector<int> surplus;
    for (int i = 0; i < static_cast<int>(figure.constraints.size()); ++i)
        if (assembly.IsSurplus(i)) surplus.push_back(i);
    return surplus;
}

double directionOf(const std::vector<DPKPlace>& places, int a, int b) {
    return std::atan2(places[b].point.y - places[a].point.y, places[b].point.x - places[a].point.x);
}

// Random points, lines through them, and constraints, some of them surplus.
TrueFigure randomFigure(unsigned seed, bool withAxes) {
    std::mt19937 engine(seed);
    // Gives 0 to count - 1, so count has to be at least 1.
    const auto number = [&](int count) { return std::uniform_int_distribution<int>(0, count - 1)(engine); };
    std::uniform_real_distribution<double> place(-5, 5);
    TrueFigure f;
    std::vector<int> points{f.origin}, lines{f.frameX, f.frameY};
    for (int i = 3 + number(10); i > 0; --i) points.push_back(f.AddPoint(place(engine), place(engine)));
    for (int i = number(5); i > 0; --i) {
        // Both may turn out to be the same point. A line parallel to an axis needs just one, but a
        // line through two has no direction then and is skipped.
        const int a = points[number(points.size())], b = points[number(points.size())];
        const Geo2DPoint p = f.drawn[a].point, q = f.drawn[b].point;
        if (withAxes && number(2)) {
            const bool flat = number(2);
            // A flat line has the normal (0, 1) and is y = p.y, so its angle to frameX is tied at
            // 0; an upright one goes with frameY in the same way.
            lines.push_back(f.AddLine(flat ? Geo2DLine{{0, 1}, p.y} : Geo2DLine{{1, 0}, p.x}));
            f.Tie(Relation::LinesAngle, flat ? f.frameX : f.frameY, lines.back());
        } else if (a != b) {
            // The normal is the direction from p to q turned by a quarter. For p = (0, 0) and q =
            // (2, 0) it is (0, 1), with distance 0: the line y = 0.
            const double length = Geo2DPointsDistance(&p, &q), c = (p.y - q.y) / length, s = (q.x - p.x) / length;
            lines.push_back(f.AddLine({{c, s}, c * p.x + s * p.y}));
            f.Tie(Relation::PointLineDistance, b, lines.back());
        } else {
            continue;
        }
        f.Tie(Relation::PointLineDistance, a, lines.back());
    }
    // points[0] is the origin, which is held already, so in about half of the figures the first
    // random point is held too.
    if (number(2)) f.Hold(points[1]);
    const auto isHeld = [&](int i) {
        return std::any_of(f.memberships.begin(), f.memberships.end(), [i](const auto& m) { return m.object == i; });
    };
    for (int i = number(2 * points.size() + lines.size()); i > 0; --i) {
        // The sum is 0, 1 or 2 with odds of 3, 4 and 1 in 8.
        const auto relation = static_cast<Relation>(number(4) / 2 + (number(4) == 0));
        const int a = relation == Relation::LinesAngle ? lines[number(lines.size())] : points[number(points.size())];
        const int b =
            relation == Relation::PointsDistance ? points[number(points.size())] : lines[number(lines.size())];
        const auto joins = [&](const auto& c) { return (c.a == a && c.b == b) || (c.a == b && c.b == a); };
        // Skips what would tie an object to itself, two held objects that can't move, and pairs
        // that are tied already, whichever way round. Distances between a point and itself would
        // also make rankOf() divide by 0.
        if (a == b || (isHeld(a) && isHeld(b)) || std::any_of(f.constraints.begin(), f.constraints.end(), joins))
            continue;
        f.Tie(relation, a, b);
    }
    return f;
}

// How many constraints are independent, by elimination over the derivatives at the true figure.
int rankOf(const TrueFigure& f) {
    // Two columns for an object: x and y of a point, or the angle and the distance of a line.
    const int columns = 2 * f.ObjectCount();
    std::vector<std::vector<double>> rows;
    for (const DPKGCFigure::Constraint& c : f.constraints) {
        std::vector<double> row(columns, 0.0);
        const DPKPlace &a = f.drawn[c.a], &b = f.drawn[c.b];
        if (c.relation == Relation::PointsDistance) {
            // The value is the drawn length, so this is the unit vector from b to a: moving a
            // along it lengthens the distance at rate 1, and moving b shortens it.
            const double dx = (a.point.x - b.point.x) / c.value, dy = (a.point.y - b.point.y) / c.value;
            row[2 * c.a] = dx, row[2 * c.a + 1] = dy, row[2 * c.b] = -dx, row[2 * c.b + 1] = -dy;
        } else if (c.relation == Relation::PointLineDistance) {
            // Derivatives of x cos + y sin - d: by the point's x and y here, by the line's angle
            // and d below.
            row[2 * c.a] = b.line.cos, row[2 * c.a + 1] = b.line.sin;
            row[2 * c.b] = a.point.y * b.line.cos - a.point.x * b.line.sin, row[2 * c.b + 1] = -1;
        } else {
            row[2 * c.a] = -1, row[2 * c.b] = 1;
        }
        // What is held can't move, so its columns are cleared and add nothing to the rank. Without
        // this, constraints on held objects would look more independent than they are.
        for (const auto& member : f.memberships) row[2 * member.object] = row[2 * member.object + 1] = 0;
        rows.push_back(row);
    }
    int rank = 0;
    for (int column = 0; column < columns && rank < static_cast<int>(rows.size()); ++column) {
        const auto best = std::max_element(rows.begin() + rank, rows.end(), [column](const auto& x, const auto& y) {
            return std::abs(x[column]) < std::abs(y[column]);
        });
        // Dependent rows cancel down to rounding errors, not to exact zeros. A column whose
        // largest remaining entry is this small gives no pivot.
        if (std::abs((*best)[column]) < 1e-7) continue;
        std::swap(*best, rows[rank]);
        for (int i = rank + 1; i < static_cast<int>(rows.size()); ++i) {
            const double factor = rows[i][column] / rows[rank][column];
            for (int k = column; k < columns; ++k) rows[i][k] -= factor * rows[rank][k];
        }
        ++rank;
    }
    return rank;
}

} // namespace

// The count never accuses a constraint that is independent, and misses next to nothing.
TEST(DPKGCAssembly, SurplusAgreesWithTheRank) {
    int missed = 0, surplusFigures = 0;
    for (const bool withAxes : {false, true})
        for (unsigned seed = 0; seed < 1500; ++seed) {
            const TrueFigure figure = randomFigure(seed, withAxes);
            // With 8 constraints of rank 7, one is surplus. Which one is open, so the test
            // compares how many are named and not their numbers.
            const int surplus = static_cast<int>(figure.constraints.size()) - rankOf(figure);
            const DPKGCHinges hinges(figure);
            const DPKGCSurplus counted(hinges.figure);
            int named = 0;
            for (std::size_t i = 0; i < figure.constraints.size(); ++i) named += counted.IsSurplus(static_cast<int>(i));
            EXPECT_LE(named, surplus) << "seed " << seed << " with axes " << withAxes;
            // Counts figures, not constraints: one that misses two adds 1. There are 3000 figures
            // in all, and fewer than 30 may fall short.
            missed += named < surplus;
            surplusFigures += surplus > 0;
        }
    // Makes sure that enough figures have something surplus; otherwise the comparisons above could
    // hold with nothing to find.
    EXPECT_GT(surplusFigures, 300);
    EXPECT_LT(missed, 30);
}

TEST(DPKGCAssembly, SolvesRandomFigures) {
    // The total ends at 3000, so at least 2941 figures have to be solved.
    int solved = 0, total = 0;
    for (const bool withAxes : {false, true})
        for (unsigned seed = 0; seed < 1500; ++seed) {
            const TrueFigure figure = randomFigure(seed, withAxes);
            const std::vector<DPKPlace> sketched = figure.Sketched(0.05, seed);
            DPKGCFigure drawn = figure;
            // The values stay those of the true figure while the places become the shaken ones, so
            // a solution exists but isn't where the solver starts.
            drawn.drawn = sketched;
            DPKGCAssembly assembly(drawn, Tolerance, {});
            const bool answered = assembly.Solve(sketched) == DPKGCAssembly::Solved;
            ++total;
            if (!answered || figure.Worst(assembly.Places()) > 1e-7) continue;
            ++solved;
            // Solved again, it stays where it is.
            const std::vector<DPKPlace> places = assembly.Places();
            // places is a copy, so it still holds the first answer when the second is compared
            // with it.
            assembly.Solve(places);
            for (int i = 0; i < figure.ObjectCount(); ++i) {
                if (figure.isLine[i]) continue;
                EXPECT_LT(Geo2DPointsDistance(&places[i].point, &assembly.Places()[i].point), 1e-6) << seed;
            }
        }
    // In a few of them a flat triangle is sketched folded, and a surplus constraint tells.
    EXPECT_GT(solved, total * 98 / 100);
}

// Four points have 8 freedoms, 3 of them for moving as a whole, so 5 lengths fix the shape and the
// sixth, number 5, is surplus. The separate triangle has its 3 lengths as numbers 6 to 8 and must
// not be named.
TEST(DPKGCAssembly, SquareWithBothDiagonalsNamesOneOfSix) {
    TrueFigure f;
    const int p[] = {f.AddPoint(0, 0), f.AddPoint(1, 0), f.AddPoint(1, 1), f.AddPoint(0, 1)};
    for (int i = 0; i < 4; ++i) f.Distance(p[i], p[(i + 1) % 4]);
    f.Distance(p[0], p[2]);
    f.Distance(p[1], p[3]);
    const int q[] = {f.AddPoint(5, 0), f.AddPoint(7, 0), f.AddPoint(6, 2)};
    for (int i = 0; i < 3; ++i) f.Distance(q[i], q[(i + 1) % 3]);
    EXPECT_EQ(surplusOf(f), std::vector<int>{5});
}

// Horizontal and vertical lines leave their points one direction only: a length too many shows by directions alone.
TEST(DPKGCAssembly, RectangleNamesTheThirdLength) {
    TrueFigure f;
    const int p[] = {f.AddPoint(1, 1), f.AddPoint(4, 1), f.AddPoint(4, 3), f.AddPoint(1, 3)};
    // Each side adds three constraints, which take the numbers 0 to 11. The lengths follow as 12,
    // 13 and 14, and the last repeats what the opposite side already says.
    for (int i = 0; i < 4; ++i) {
        const Geo2DPoint at = f.drawn[p[i]].point;
        const int side = f.AddLine(i % 2 ? Geo2DLine{{1, 0}, at.x} : Geo2DLine{{0, 1}, at.y});
        f.Tie(Relation::LinesAngle, i % 2 ? f.frameY : f.frameX, side);
        f.Tie(Relation::PointLineDistance, p[i], side);
        f.Tie(Relation::PointLineDistance, p[(i + 1) % 4], side);
    }
    f.Distance(p[0], p[1]);
    f.Distance(p[1], p[2]);
    EXPECT_TRUE(surplusOf(f).empty());
    f.Distance(p[2], p[3]);
    EXPECT_EQ(surplusOf(f), std::vector<int>{14});

    const std::vector<DPKPlace> sketched = f.Sketched(0.2, 3);
    DPKGCAssembly assembly(f, Tolerance, {});
    EXPECT_EQ(assembly.Solve(sketched), DPKGCAssembly::Solved);
    EXPECT_LT(f.Worst(assembly.Places()), 1e-12);
}

// Nine lengths between three points and three others: rigid, and no triangle anywhere.
TEST(DPKGCAssembly, ThreeToThreeIsOnePart) {
    // Six points have 12 freedoms, less 3 for moving as a whole: just the nine that the lengths
    // take away. Each length joins a point of a to one of b, so no three points are tied to each
    // other.
    TrueFigure f;
    const int a[] = {f.AddPoint(0, 0), f.AddPoint(4, 0.5), f.AddPoint(1.5, 3)};
    const int b[] = {f.AddPoint(1, 5), f.AddPoint(5, 4), f.AddPoint(3, -2)};
    f.Hold(a[0]);
    for (int i : a)
        for (int j : b) f.Distance(i, j);
    EXPECT_TRUE(surplusOf(f).empty());
    for (unsigned seed = 0; seed < 20; ++seed) {
        DPKGCAssembly assembly(f, Tolerance, {});
        EXPECT_EQ(assembly.Solve(f.Sketched(0.1, seed)), DPKGCAssembly::Solved);
        EXPECT_LT(f.Worst(assembly.Places()), 1e-10);
    }
}

TEST(DPKGCAssembly, HingedTriangleKeepsItsShapeAndTurn) {
    TrueFigure f;
    const int a = f.AddPoint(0, 0), b = f.AddPoint(3, 0), hinge = f.AddPoint(1, 2);
    const int c = f.AddPoint(4, 4), d = f.AddPoint(0, 5);
    f.Distance(a, b);
    f.Distance(b, hinge);
    f.Distance(hinge, a);
    f.Distance(hinge, c);
    f.Distance(c, d);
    f.Distance(d, hinge);
    DPKGCAssembly assembly(f, Tolerance, {});
    // Constraint 0 is the length from a to b. The second triangle shares just the hinge with the
    // first, so it has no reason to change its shape.
    assembly.SetValue(0, 3.5);
    ASSERT_EQ(assembly.Solve(f.drawn), DPKGCAssembly::Solved);
    const std::vector<DPKPlace>& places = assembly.Places();
    f.constraints[0].value = 3.5;
    EXPECT_LT(f.Worst(places), 1e-12);
    // The figure as a whole is free to turn, so the direction from the hinge to c is taken
    // relative to that from a to b. It starts at about 0.59, well away from the jump of atan2 at
    // Pi.
    const double before = directionOf(f.drawn, hinge, c) - directionOf(f.drawn, a, b);
    const double after = directionOf(places, hinge, c) - directionOf(places, a, b);
    EXPECT_NEAR(after, before, 1e-12);
}

TEST(DPKGCAssembly, PartsTiedByOneFittingBarStay) {
    TrueFigure f;
    const int p[] = {f.AddPoint(0, 0), f.AddPoint(2, 0), f.AddPoint(1, 1),
                     f.AddPoint(4, 1), f.AddPoint(6, 1), f.AddPoint(5, 3)};
    // i is where a triangle's points start in p, and the remainder closes each triangle within its
    // own three.
    for (int i : {0, 3})
        for (int k = 0; k < 3; ++k) f.Distance(p[i + k], p[i + (k + 1) % 3]);
    // The bar leaves the two parts free to move against each other, but its value fits the
    // drawing, so solving must not use that freedom.
    f.Distance(p[1], p[3]);
    DPKGCAssembly assembly(f, Tolerance, {});
    ASSERT_EQ(assembly.Solve(f.drawn), DPKGCAssembly::Solved);
    EXPECT_LT(f.FarthestFromTrue(assembly.Places()), 1e-12);
}

TEST(DPKGCAssembly, ImpossibleValuesLeaveTheFigureAlone) {
    TrueFigure f;
    const int a = f.AddPoint(0, 0), b = f.AddPoint(4, 0), c = f.AddPoint(0, 3);
    f.Hold(a);
    f.Distance(a, b);
    f.Distance(a, c);
    f.Distance(b, c);
    DPKGCAssembly assembly(f, Tolerance, {});
    // The other sides are 4 and 3, so b and c can be 7 apart at most.
    assembly.SetValue(2, 10);
    EXPECT_EQ(assembly.Solve(f.drawn), DPKGCAssembly::Impossible);
    EXPECT_LT(f.FarthestFromTrue(assembly.Places()), 1e-12);
    // 7 is exactly the limit: the triangle is flat, where a rounding error could turn a computed
    // height into something that isn't a number. Hence the check that the places are finite.
    assembly.SetValue(2, 7);
    EXPECT_EQ(assembly.Solve(f.drawn), DPKGCAssembly::Solved);
    for (const DPKPlace& place : assembly.Places()) EXPECT_TRUE(std::isfinite(place.point.x));
}

// A long strip, edited at its start: every point finds its new place, and the deepest structures need no stack.
TEST(DPKGCAssembly, LongStripFollowsAnEdit) {
    TrueFigure f;
    const int count = 20000, first = f.ObjectCount();
    // Neighbours are 1 apart, as are points two steps apart, which makes a strip of equilateral
    // triangles almost 10000 long.
    for (int i = 0; i < count; ++i) f.AddPoint(i * 0.5, i % 2 * std::sqrt(0.75));
    f.Hold(first);
    f.Hold(first + 1);
    for (int i = 2; i < count; ++i)
        for (int back : {1, 2}) f.Distance(first + i - back, first + i);
    DPKGCAssembly assembly(f, Tolerance, {});
    // Constraint 1 joins the first and the third point. Lengthening it by 0.001 turns the strip
    // behind the two held points by about 0.00115, which moves the far end by more than 10.
    assembly.SetValue(1, 1.001);
    f.constraints[1].value = 1.001;
    ASSERT_EQ(assembly.Solve(f.drawn), DPKGCAssembly::Solved);
    EXPECT_LT(f.Worst(assembly.Places()), 1e-9);
    EXPECT_GT(f.FarthestFromTrue(assembly.Places()), 1);
}
