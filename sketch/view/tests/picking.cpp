// Places in the window, grids, and what the pointer means.

#include "sketch/view/Grid.h"
#include "sketch/view/Picker.h"

#include <Geom2d_Circle.hxx>
#include <gp_Ax2d.hxx>
#include <gp_Dir2d.hxx>
#include <gp_Pnt2d.hxx>
#include <gtest/gtest.h>

#include <numbers>

namespace {

void ExpectNear(const gp_XY& a, const gp_XY& b) {
    EXPECT_NEAR(a.X(), b.X(), 1e-9);
    EXPECT_NEAR(a.Y(), b.Y(), 1e-9);
}

ViewMapping MakeView() {
    ViewMapping view;
    // The window is 800 by 600 pixels with 4 pixels to the millimetre. The size of 50 units spans
    // 300 pixels, half the height, which gives the 6 pixels per unit used throughout.
    view.SetWindow(800, 600, 4);
    view.Place({10, 20}, 50); // 6 pixels for each unit
    return view;
}

TEST(ViewMapping, PlacesZoomsAndFits) {
    ViewMapping view = MakeView();
    ExpectNear(view.ToWindow({10, 20}), {400, 300});
    // Window y grows downwards: 5 units up are 30 pixels less.
    ExpectNear(view.ToWindow({15, 25}), {430, 270});
    ExpectNear(view.ToSketch({430, 270}), {15, 25});

    view.SetWindow(400, 1200, 4);
    EXPECT_EQ(view.GetSize(), 50) << "resizing keeps centre and size";
    ExpectNear(view.GetCentre(), {10, 20});

    view = MakeView();
    // Only the longer of the two movements is expected to count: 20 pixels right at 0.01 each give
    // the factor 1.2, and the 5 pixels up change nothing.
    view.Zoom({100, 100}, {120, 95}, 0.01);
    EXPECT_NEAR(view.GetSize(), 50 / 1.2, 1e-9);
    view.Zoom({100, 100}, {95, 120}, 0.01);
    EXPECT_NEAR(view.GetSize(), 50, 1e-9) << "down takes back what right did";

    // This relies on the size being 50 again. The content follows the pointer, so 12 pixels right
    // move the centre 2 units left, and 6 down move it 1 up.
    view.Pan({12, 6});
    ExpectNear(view.GetCentre(), {8, 21});
    view.Fit(Bounds::Between({0, 0}, {80, 30}));
    // A width of 80 fills 800 pixels, so the left edge of the bounds meets that of the window.
    ExpectNear(view.ToWindow({0, 15}), {0, 300});
    const double size = view.GetSize();
    // A single point has no extent to fit, so the view only centres on it; empty bounds, below,
    // change nothing.
    view.Fit(Bounds::Between({3, 4}, {3, 4}));
    EXPECT_EQ(view.GetSize(), size);
    ExpectNear(view.GetCentre(), {3, 4});
    view.Fit({});
    ExpectNear(view.GetCentre(), {3, 4});
}

TEST(Grid, SnapsToItsCrossings) {
    Grid grid;
    grid.rectangular = {1, 0, 2, 3, std::numbers::pi / 2};
    ExpectNear(grid.Snap({0.3, 0.4}), {0.3, 0.4}); // not shown yet
    grid.Activate(Grid::Type::Rectangular, Grid::DrawMode::Lines);
    // The quarter turn puts the step of 2 along y and the step of 3 along x, counted from (1, 0):
    // crossings lie at x = 1, -2 and y = 0, 2.
    ExpectNear(grid.Snap({1.4, 2.3}), {1, 2});
    ExpectNear(grid.Snap({-1.9, 0.2}), {-2, 0});
    grid.circular = {0, 0, 10, 8, 0};
    grid.Activate(Grid::Type::Circular, Grid::DrawMode::Lines);
    // The point is 10.6 from the centre at about 49 degrees, which snaps to radius 10 at 45
    // degrees. The next one is only 2.2 away and falls to the centre.
    ExpectNear(grid.Snap({7, 8}), gp_XY(1, 1) * 10 / std::numbers::sqrt2);
    ExpectNear(grid.Snap({1, -2}), {0, 0});
}

TEST(Grid, IsNeverDenserThanTheEyeCanFollow) {
    ViewMapping view = MakeView();
    for (const Grid::Type type : {Grid::Type::Rectangular, Grid::Type::Circular})
        for (const Grid::DrawMode mode : {Grid::DrawMode::Lines, Grid::DrawMode::Points})
            for (const double size : {1e-3, 1.0, 1e3, 1e9})
                for (const gp_XY& centre : {gp_XY(0, 0), gp_XY(1e6, 1e6)}) {
                    // Sizes span twelve powers of ten, also far from the origin, and each round
                    // starts with a new grid, so no state carries over from another zoom.
                    view.Place(centre, size);
                    Grid grid;
                    grid.Activate(type, mode);
                    const GridPicture picture = grid.Show(view);
                    EXPECT_LT(picture.lines.size() + picture.circles.size(), 700u);
                    EXPECT_LT(picture.points.size(), 20000u);
                }
}

class Picking : public testing::Test {
protected:
    // Takes sketch coordinates and converts them with the current view, so a test may call Place
    // first and still name places in the sketch. The view is new for each test.
    PickedPart At(const CDPKTestGraphic2dDimensionBox& box, double x, double y) const {
        return PickAt(box, view, view.ToWindow({x, y})).part;
    }
    ViewMapping view = MakeView();
    Handle(Geom2d_Circle) circle = new Geom2d_Circle(gp_Ax2d(gp_Pnt2d(0, 0), gp_Dir2d(1, 0)), 10);
};

TEST_F(Picking, TheSmallerThingIsMeant) {
    CDPKTestGraphic2dDimensionBox point, segment, symbol;
    point.marks.push_back({MarkKind::Plus, 3, {0, 0}});
    point.surroundings = gp_XY(0, 0);
    segment.AddSegment({0, 0}, {10, 0});
    symbol.isSymbol = true;
    symbol.AddSegment({0, 0}, {10, 0});
    symbol.text = BoxText{"10", {5, 1}, 0, 1, 6};

    // 1.2 pixels from the point and exactly on both segments, so all three boxes are in reach and
    // only their rank decides. The smaller result of PickAt is the one meant.
    const gp_XY end = view.ToWindow({0.2, 0});
    EXPECT_LT(PickAt(point, view, end), PickAt(segment, view, end));
    EXPECT_LT(PickAt(segment, view, end), PickAt(symbol, view, end)) << "its leader";
    EXPECT_EQ(At(symbol, 5, 2), PickedPart::Mark) << "its text";
    CDPKTestGraphic2dDimensionBox horizontal;
    horizontal.text = BoxText{"H", {5, 1}, 0, 1, 2, true};
    EXPECT_LT(PickAt(symbol, view, view.ToWindow({5, 2})), PickAt(horizontal, view, view.ToWindow({5, 2})));
    CDPKTestGraphic2dDimensionBox beside;
    beside.marks.push_back({MarkKind::Plus, 3, {5, 1}});
    // The mark is 6 pixels away here and the text wins; in the next line it is 0.6 pixels away and
    // the mark wins.
    EXPECT_LT(PickAt(symbol, view, view.ToWindow({5, 2})), PickAt(beside, view, view.ToWindow({5, 2})));
    EXPECT_LT(PickAt(beside, view, view.ToWindow({5, 1.1})), PickAt(symbol, view, view.ToWindow({5, 1.1})));
    // Between mark and the end of its surroundings, anything else goes first.
    EXPECT_EQ(At(point, 1.45, 1.45), PickedPart::Surroundings);
    // The surroundings are not round: 1.45 both ways is 2.05 from the point and still counts,
    // while 1.6 straight along x doesn't.
    EXPECT_EQ(At(point, 1.6, 0), PickedPart::Nothing);
    EXPECT_EQ(At(segment, 5, 0.4), PickedPart::Curve) << "within 3 pixels";
    EXPECT_EQ(At(segment, 5, 0.6), PickedPart::Nothing);
}

TEST_F(Picking, APointAndTheRingBesideItAreBothWithinReach) {
    CDPKTestGraphic2dDimensionBox point, ring;
    point.marks.push_back({MarkKind::Plus, 3, {0, 0}});
    ring.isSymbol = true;
    // The ring has the same anchor as the point but is shifted from it, so its centre must come
    // from InWindow. Each of the two wins at its own middle.
    ring.marks.push_back({MarkKind::Circle, 3, {0, 0}, {1.6, 1.6}});
    const gp_XY pixel = view.ToWindow({0, 0}), centre = ring.marks[0].InWindow(view);
    EXPECT_LT(PickAt(point, view, pixel), PickAt(ring, view, pixel));
    EXPECT_LT(PickAt(ring, view, centre), PickAt(point, view, centre));
}

TEST_F(Picking, FollowsWhatIsDrawn) {
    CDPKTestGraphic2dDimensionBox arc, line;
    arc.curves.emplace_back(circle, 0, std::numbers::pi / 2);
    arc.undrawn.emplace(circle, std::numbers::pi / 2, 2 * std::numbers::pi);
    EXPECT_EQ(At(arc, 7.07, 7.07), PickedPart::Curve);
    // This lies on the circle at 135 degrees, in the part that is kept as undrawn: it is found,
    // but only as surroundings.
    EXPECT_EQ(At(arc, -7.07, 7.07), PickedPart::Surroundings);
    EXPECT_EQ(At(arc, 0, 0), PickedPart::Nothing) << "not inside";
    // A line without ends, given by a point and a direction; the place tested is a million units
    // along it.
    line.line = {{0, 0}, {0.6, 0.8}};
    view.Place({6e5, 8e5}, 50);
    EXPECT_EQ(At(line, 6e5, 8e5), PickedPart::Curve) << "wherever it is drawn";

    // Fixed sizes on the screen: four times as far in the sketch when it is shown four times smaller.
    CDPKTestGraphic2dDimensionBox fixed;
    fixed.isSymbol = true;
    fixed.parts.push_back({{0, 0}, {}});
    fixed.parts.back().AddSegment(5, -1, 5, 1);
    view.Place({0, 0}, 50);
    EXPECT_EQ(At(fixed, 5 * 4 / 6.0, 0), PickedPart::Symbol);
    view.Place({0, 0}, 200);
    // 5 mm are 20 pixels. At 1.5 pixels per unit that is 13.3 units from the anchor, and the
    // former place is now 15 pixels short of the stroke.
    EXPECT_EQ(At(fixed, 4 * 5 * 4 / 6.0, 0), PickedPart::Symbol);
    EXPECT_EQ(At(fixed, 5 * 4 / 6.0, 0), PickedPart::Nothing);
}

TEST_F(Picking, ACloseArrowPairGivesWayToTheOutwardOne) {
    CDPKTestGraphic2dDimensionBox box;
    // The same order as AddArrowPair makes: the inward pair, then the outward one. The parts need
    // no strokes, since only their addresses are compared.
    for (const double x : {0, 10, 0, 10}) box.parts.push_back({{x, 0}, {}});
    EXPECT_EQ(box.VisibleParts(view)[0], &box.parts[0]); // 60 pixels are 15 mm
    view.Place({0, 0}, 100);
    EXPECT_EQ(box.VisibleParts(view)[0], &box.parts[0]) << "at exactly 7.5 mm";
    view.Place({0, 0}, 101);
    EXPECT_EQ(box.VisibleParts(view)[0], &box.parts[2]);
}

TEST_F(Picking, CurvesAreSmoothAtEveryZoom) {
    const BoxCurve curve(circle, 0, 2 * std::numbers::pi);
    // The last tolerance is coarser than the one before, so the same curve is asked to go both
    // finer and back.
    for (const double tolerance : {1.0, 1e-2, 1e-5, 1e-1}) {
        const std::vector<gp_XY>& points = curve.Follow(tolerance);
        // The middle of a chord is where it strays furthest from the circle, so 10 minus its
        // distance from the centre is the largest error of that piece.
        for (std::size_t i = 1; i < points.size(); ++i)
            ASSERT_LT(10 - ((points[i - 1] + points[i]) / 2).Modulus(), tolerance);
    }
}

} // namespace
