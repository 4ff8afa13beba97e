/*
 * Drives symmetry constraints and signed horizontal and vertical distances through the public
 * calls, then checks the solved coordinates. The solving tests draw a figure that misses its
 * constraints, add these, call ExpectSolved and read the parameters back. Objects go into the
 * fixture's context, which one test replaces for each combination, while another gives each round
 * a Drawing of its own. The random engines have constant seeds, so a round number in a failure
 * message leads back to the same sketch on the same standard library.
 */
#include "solver/api/tests/support/Sketch.h"

#include <random>

namespace {

class Symmetry : public Sketch {
protected:
    // The image of a place in the axis.
    std::pair<double, double> Mirror(DPKHandle axis, double x, double y) const {
        // Despite its name, length is the squared length of the direction, so the axis needn't
        // have a unit direction, only a nonzero one. For an axis through (5, 0) along (0, 2) and
        // the place (3, 4), along is 8 / 4 = 2, the foot is (5, 4) and the image (7, 4).
        const double dx = Param(axis, 2), dy = Param(axis, 3), length = dx * dx + dy * dy;
        const double along = ((x - X(axis)) * dx + (y - Y(axis)) * dy) / length;
        return {2 * (X(axis) + along * dx) - x, 2 * (Y(axis) + along * dy) - y};
    }
};

// Every kind, about axes in all directions, near the origin and far from it. Some of the three objects are fixed.
TEST_F(Symmetry, ObjectsBecomeMirrorImages) {
    std::mt19937 random(5);
    std::uniform_real_distribution<> off(-0.5, 0.5), angle(0, 2 * M_PI);
    for (int i = 0; i < 80; ++i) {
        // The remainders by 3, 4 and 5 choose the place, the kind and what is fixed. They have no
        // common factor, so the first 60 rounds already meet every combination.
        const double turn = angle(random), x = i % 3 ? 0 : 1000, u = std::cos(turn), v = std::sin(turn);
        const DPKHandle axis = Line(x, x, u, v);
        // About 3 to the left and to the right of the axis, with directions 0.6 from it.
        const auto draw = [&](int side) {
            const double px = x - 3 * side * v + off(random), py = x + 3 * side * u + off(random);
            // Directions at turn + 0.6 and turn - 0.6 are images of each other, but for the
            // shaking. In rounds with bit 16 set the first object points the opposite way, so a
            // line there is drawn against the direction of its image.
            const double direction = turn + side * 0.6 + 0.2 * off(random) + (i & 16 && side > 0 ? M_PI : 0);
            switch (i % 4) {
            case 0:
                return Point(px, py);
            case 1:
                return Circle(px, py, 1 + off(random));
            case 2:
                return Line(px, py, std::cos(direction), std::sin(direction));
            default:
                return Ellipse(px, py, std::cos(direction), std::sin(direction), 2 + off(random), 1);
            }
        };
        const DPKHandle first = draw(1), second = draw(-1);
        ASSERT_NE(DPKCreateSymmetric(context, axis, first, second), 0u);
        // Every fifth round holds the second object and leaves the axis free to move. In the
        // others the axis is held, and for odd i the first object too, so only the second can give
        // way. Odd i are circles and ellipses.
        DPKCreateFixation(context, i % 5 == 0 ? second : axis);
        if (i % 2 && i % 5) DPKCreateFixation(context, first);
        ExpectSolved();

        const auto [imageX, imageY] = Mirror(axis, X(first), Y(first));
        // The location of a line may be any place on it, so locations are compared only for the
        // other kinds.
        if (i % 4 != 2) {
            EXPECT_LT(std::hypot(imageX - X(second), imageY - Y(second)), 3e-6) << i;
            // The radius is parameter 2 of a circle and the major radius parameter 4 of an
            // ellipse; a point has none and compares 0 with 0.
            EXPECT_NEAR(i % 4 ? Param(first, i % 4 == 1 ? 2 : 4) : 0, i % 4 ? Param(second, i % 4 == 1 ? 2 : 4) : 0,
                        2e-6);
        } else {
            const auto [farX, farY] = Mirror(axis, X(first) + Param(first, 2), Y(first) + Param(first, 3));
            const double dx = Param(second, 2), dy = Param(second, 3);
            // Two places of the first line, once mirrored, must both lie on the second. The cross
            // product is the distance from it if its direction has length 1, and comparing with 0
            // makes the sense of the direction irrelevant.
            for (const auto& [px, py] : {std::pair{imageX, imageY}, {farX, farY}})
                EXPECT_NEAR((py - Y(second)) * dx - (px - X(second)) * dy, 0, 5e-6) << i;
        }
        // All rounds share one context, so the figure has to go before the next is drawn.
        for (const DPKHandle object : {first, second, axis}) DPKRemoveObject(context, object);
    }
}

// A box and its image. After a solve, lines and axes are level or upright only to within the tolerances.
TEST_F(Symmetry, LevelFiguresHaveImagesInAnUprightAxis) {
    const double xs[] = {0, 3, 3, 0}, ys[] = {0, 0, 2, 2};
    for (const double tilt : {0.0, 1e-16, 1e-12, 1e-7, 4e-7})
        for (int choice = 0; choice < 16; ++choice) {
            // The bits of choice: 1 fixes the axis instead of making it vertical, 2 levels the
            // lines of the box, 4 those of its image, and 8 mirrors the corners instead of the
            // lines. So choice 5 has a fixed axis, a levelled image and mirrored lines.
            SCOPED_TRACE(testing::Message() << "tilt " << tilt << ", choice " << choice);
            DPKRemoveContext(context);
            context = DPKCreateContext(1e-6, 1e-6);
            const DPKHandle axis = Line(5, 0, tilt, 1);
            (choice & 1 ? DPKCreateFixation : DPKCreateVerticality)(context, axis);
            std::vector<DPKHandle> points, lines;
            for (int i = 0; i < 8; ++i) {
                const int corner = i % 4, next = (corner + 1) % 4;
                // The axis stands at x = 5, so the image of x is 10 - x, and horizontal directions
                // are reversed. The corner at 3 gives 7. The tilt inclines only the upright sides;
                // on a level one it merely alters the length of the direction.
                const double x = i < 4 ? xs[corner] : 10 - xs[corner], dx = xs[next] - xs[corner];
                points.push_back(Point(x, ys[corner]));
                lines.push_back(Line(x, ys[corner], (i < 4 ? dx : -dx) + tilt, ys[next] - ys[corner]));
                if (choice & (i < 4 ? 2 : 4))
                    (i % 2 ? DPKCreateVerticality : DPKCreateHorizontality)(context, lines[i]);
            }
            for (int i = 0; i < 8; ++i) {
                DPKCreateIncidence(context, points[i], lines[i]);
                // The next corner wraps within its own box: side 3 ends at point 0, side 7 at
                // point 4.
                DPKCreateIncidence(context, points[i / 4 * 4 + (i + 1) % 4], lines[i]);
            }
            const DPKHandle width = DPKCreateDistance(context, 3.1, points[0], points[1]);
            const auto& mirrored = choice & 8 ? points : lines;
            for (int i = 0; i < 4; ++i) DPKCreateSymmetric(context, axis, mirrored[i], mirrored[i + 4]);
            ExpectSolved();
            Edit(width, 0, 3.5);
            ExpectSolved();
            // Only the first box has a width, so its image can reach 3.5 only through the
            // symmetries.
            EXPECT_NEAR(Distance(points[4], points[5]), 3.5, 1e-5);
        }
}

// Only the axis is held, and only its direction. So the figure could lie anywhere along it; it stays where it was
// drawn.
TEST_F(Symmetry, GrooveAboutAnUprightAxisStaysNearItsDrawing) {
    std::mt19937 random(3);
    std::uniform_real_distribution<> off(-0.3, 0.3), half(0.3, 1.2), way(2, 6);
    for (int i = 0; i < 300; ++i) {
        Drawing groove;
        // The sides leave (50, 80) at the angle turn to either side of the upright axis, so the
        // angle between them is 2 * turn.
        const double turn = half(random), u = std::sin(turn), v = std::cos(turn), along = way(random);
        const auto draw = [&](double x, double y, double dx, double dy) {
            // Adding a multiple of the normal turns the direction slightly, by at most about 0.06.
            const double bend = 0.2 * off(random);
            return groove.Line(50 + x + off(random), 80 + y + off(random), dx - bend * dy, dy + bend * dx);
        };
        const DPKHandle axis = draw(0, 2, 0, -1), right = draw(3 * u, 3 * v, u, v), left = draw(-3 * u, 3 * v, u, -v);
        const double x = 50 + along * u + off(random), y = 80 + along * v + off(random);
        const DPKHandle point = groove.Point(x, y);
        DPKCreateVerticality(groove.context, axis);
        DPKCreateIncidence(groove.context, point, right);
        DPKCreateSymmetric(groove.context, axis, left, right);
        const auto keep = [&](DPKHandle line, double distance) {
            // The distance is signed, so it takes the sign of the side on which the point was
            // drawn; the other sign would ask for the point across the line.
            DPKCreateDistance(groove.context, std::copysign(distance, groove.Offset(point, line)), point, line);
        };
        keep(axis, along * u);
        // The point lies on the right side, along away from the apex. With turn 0.5 and along 4 it
        // is 4 * sin(0.5) = 1.92 from the axis and 4 * sin(1) = 3.37 from the left side.
        keep(left, along * std::sin(2 * turn));
        groove.ExpectSolved();
        EXPECT_LT(std::hypot(groove.X(point) - x, groove.Y(point) - y), 8) << i;
    }
}

// A refusal is the handle 0. The cases are a pair of different kinds, an axis that is a point, and
// an axis that is itself one of the pair.
TEST_F(Symmetry, RefusesWhatHasNoMirrorImage) {
    const DPKHandle axis = Line(0, 0, 0, 1), point = Point(1, 0), circle = Circle(2, 0, 1);
    EXPECT_EQ(DPKCreateSymmetric(context, axis, point, circle), 0u);
    EXPECT_EQ(DPKCreateSymmetric(context, point, axis, axis), 0u);
    EXPECT_EQ(DPKCreateSymmetric(context, axis, axis, Line(1, 0, 0, 1)), 0u);
}

TEST_F(Symmetry, DistancesAlongTheAxesAreSigned) {
    const DPKHandle corner = FixedPoint(1, 1), point = Point(2, 4);
    const DPKHandle right = DPKCreateHorizontalDistance(context, 5, corner, point);
    ExpectSolved();
    ExpectAt(point, 6, 4);
    // The sign counts from the first point to the second: y becomes 1 - 2 = -1, while x keeps its
    // 6. The later edit to -7.5 takes the point across the corner, to 1 - 7.5 = -6.5.
    DPKCreateVerticalDistance(context, -2, corner, point);
    ExpectSolved();
    ExpectAt(point, 6, -1);
    Edit(right, 0, -7.5);
    ExpectSolved();
    ExpectAt(point, -6.5, -1);
}

// A field of points tied along a tree from one corner: every coordinate is a whole number.
TEST_F(Symmetry, FieldOfAxisDistancesIsExact) {
    constexpr int size = 40;
    std::mt19937 random(6);
    std::uniform_real_distribution<> off(-0.3, 0.3);
    std::vector<DPKHandle> field;
    for (int i = 0; i < size * size; ++i) {
        field.push_back(i ? Point(i % size + off(random), i / size + off(random)) : FixedPoint(0, 0));
        if (i == 0) continue;
        // A point hangs on its left neighbour, and one in the first column on the row before: 41
        // on 40, but 40 on 0. The last point is thus 39 + 39 = 78 links from the fixed corner, and
        // small errors in the links could add up.
        const int before = i % size ? i - 1 : i - size;
        DPKCreateHorizontalDistance(context, i % size ? 1 : 0, field[before], field[i]);
        DPKCreateVerticalDistance(context, i % size ? 0 : 1, field[before], field[i]);
    }
    ExpectSolved();
    for (int i = 0; i < size * size; ++i) ExpectAt(field[i], i % size, i / size, 1e-6);
}

} // namespace
