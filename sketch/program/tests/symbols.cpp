// Symbols of constraints in the window.

#include "sketch/adapter/shapes.h"
#include "sketch/program/tests/support/ProgramTest.h"

#include <algorithm>
#include <random>

namespace {

class Symbols : public ProgramTest {};

TEST_F(Symbols, EveryKindHasOneThatCanBePicked) {
    const std::vector<TDF_Label> constraints = FillGallery();
    for (std::size_t i = 0; i < constraints.size(); ++i) {
        // FillGallery keeps the order of the types, so the index names the kind.
        SCOPED_TRACE(GetConstraintTypes()[i].GetName().toStdString());
        const CDPKTestAISShape* symbol = View().GetContext().FindLabel(constraints[i]);
        ASSERT_TRUE(symbol);
        const CDPKTestGraphic2dDimensionBox& box = symbol->GetBox();
        EXPECT_EQ(box.color, Green);

        // Somewhere on what keeps its size.
        const ViewMapping& view = View().GetMapping();
        gp_XY pixel;
        // Text, marks and strokes keep their size in the window whatever the zoom, so the place to
        // click is worked out in pixels: the middle of the text, else the last mark, else the end
        // of the last stroke.
        if (box.text) {
            pixel = box.text->InWindow(view).Centre();
        } else if (!box.marks.empty()) {
            pixel = box.marks.back().InWindow(view);
        } else {
            const CDPKTestGraphic2dUnscalable& part = *box.VisibleParts(view)[0];
            const gp_XY end = part.strokes.back().to * view.PixelsPerMillimetre();
            // Strokes are in millimetres with y upwards, while y in the window goes down. At 4
            // pixels per millimetre, a stroke that ends at (2, 1) ends 8 pixels right of the
            // anchor and 4 above it.
            pixel = view.ToWindow(part.anchor) + gp_XY(end.X(), -end.Y());
        }
        // Click takes places of the sketch, so the pixel is mapped back first.
        const gp_XY place = view.ToSketch(pixel);
        Click(place.X(), place.Y());
        EXPECT_TRUE(IsLit(constraints[i]));
        // One selected object means that the click replaced the selection of the turn before.
        EXPECT_EQ(Sketch().GetSelection().size(), 1u);
    }
}

TEST_F(Symbols, WhatIsInConflictLiesOnTopOfWhatHolds) {
    const TDF_Label left = Add(MakeCircleEdge({0, 0}, 3, 0, 2 * pi, Sketch().GetSketchFace()), false);
    const TDF_Label right = Add(MakeCircleEdge({40, 0}, 3, 0, 2 * pi, Sketch().GetSketchFace()), false);
    const TDF_Label distance = Constrain(TDataXtd_DISTANCE, {left, right}, 40);
    Constrain(TDataXtd_DISTANCE, {left, right}, 40);
    // Two constraints with the same objects and value compete here. The older one turns red, and
    // the click on its value must light it and not the later one.
    View().GetContext().SetLabelColor(distance, Red);
    const ViewMapping& view = View().GetMapping();
    const gp_XY text = view.ToSketch(View().GetContext().FindLabel(distance)->GetBox().text->InWindow(view).Centre());
    Click(text.X(), text.Y());
    EXPECT_TRUE(IsLit(distance));
}

TEST_F(Symbols, WhatIsSelectedStillShowsThatItCantHold) {
    const TDF_Label a = Add(MakeVertex({0, 0}, Sketch().GetSketchFace())),
                    b = Add(MakeVertex({20, 0}, Sketch().GetSketchFace()));
    const TDF_Label distance = Constrain(TDataXtd_DISTANCE, {a, b}, 20);
    // Selected before the first picture, so that the colour set afterwards is all that differs
    // between the two. If the look of a selection hid that colour, the pictures would be equal.
    Sketch().SelectLabel(distance);
    const QImage holds = View().grab().toImage();
    View().GetContext().SetLabelColor(distance, Red);
    EXPECT_NE(View().grab().toImage(), holds);
}

// Each column of pixels over the middle shows as much of the line.
TEST_F(Symbols, ACircleHasNoDots) {
    const QPoint centre = View().rect().center();
    const ViewMapping& view = View().GetMapping();
    const gp_XY place = view.ToSketch({1.0 * centre.x(), 1.0 * centre.y()});
    // Radii are meant in pixels, 20 to 180 in steps of 20, and divided by the scale to get those
    // of the sketch. That makes nine circles about the middle of the view.
    for (int radius = 20; radius < 200; radius += 20)
        Add(MakeCircleEdge(place, radius / view.PixelsPerUnit(), 0, 2 * pi, Sketch().GetSketchFace()), false);
    const QImage picture = View().grab().toImage();
    // The corner shows the bare background. Taking its grey from each pixel leaves only what the
    // lines add.
    const int ground = qGray(picture.pixel(0, 0));
    std::vector<int> columns;
    for (int x = centre.x() - 3; x < centre.x() + 3; ++x) {
        columns.push_back(0);
        // Runs from 190 to 11 pixels above the centre, so each column crosses the top of all nine
        // circles and leaves out the centre itself.
        for (int y = centre.y() - 190; y < centre.y() - 10; ++y) columns.back() += qGray(picture.pixel(x, y)) - ground;
    }
    const auto [least, most] = std::minmax_element(columns.begin(), columns.end());
    // Near its top a circle is almost level, so the six neighbouring columns should collect nearly
    // the same light. Gaps in a line would make some of them darker.
    EXPECT_LT(*most - *least, 40) << "of some 3000";
}

TEST_F(Symbols, EdgesLieOverLinesOfWhatHoldsAndUnderItsValues) {
    const TopoDS_Face& face = Sketch().GetSketchFace();
    Add(MakeSegmentEdge({-20, 0}, {20, 0}, face));
    const TDF_Label above = Add(MakeVertex({0, 14}, face)), below = Add(MakeVertex({0, -6}, face));
    // The value is the second height less the first, -6 - 14 = -20. The dimension line stands 1.35
    // beside the points and so crosses the edge at x = 1.35, while its text is at half height, y =
    // 4, away from the edge. The second dimension has its middle at y = 0, which puts its text
    // right on the edge.
    const TDF_Label distance = Constrain(verticalDistanceCode, {above, below}, -20);
    Constrain(verticalDistanceCode, {Add(MakeVertex({-15, 10}, face)), Add(MakeVertex({-15, -10}, face))}, -20);
    // Every column of pixels around the place shows it.
    const auto isEdgeWhole = [](double place) {
        // Looks at seven columns about the place, two pixels up and down from the edge. A column
        // where no pixel reaches a blue of 200 means that something covers the edge there.
        const QImage picture = View().grab().toImage();
        for (int x = -3; x <= 3; ++x) {
            int lightest = 0;
            for (int y = -2; y <= 2; ++y)
                lightest = std::max(lightest, qBlue(picture.pixel(Pixel(place, 0).toPoint() + QPoint(x, y))));
            if (lightest < 200) return false;
        }
        return true;
    };
    EXPECT_TRUE(isEdgeWhole(1.35));
    EXPECT_FALSE(isEdgeWhole(-12)) << "a value stands there";
    // In conflict, the same line moves above the edge, so the place that was whole before is now
    // interrupted.
    View().GetContext().SetLabelColor(distance, Red);
    EXPECT_FALSE(isEdgeWhole(1.35));
}

// Values nearest to the line, the older one first, and each in its row while the mouse moves them.
TEST_F(Symbols, TextsAtOnePlaceStandAboveEachOther) {
    const TDF_Label side = Add(MakeSegmentEdge({-10, 0}, {10, 0}, Sketch().GetSketchFace()));
    // All three belong to the same level segment and would put their text over its middle.
    std::vector<TDF_Label> symbols{Constrain(TDataXtd_DISTANCE, {Part(side, 0), Part(side, 1)}, 20),
                                   Constrain(horizontalDistanceCode, {Part(side, 0), Part(side, 1)}, 20),
                                   Constrain(horizontalCode, {side})};
    // Measures in pixels from the segment up to the lower edge of each text. In the window y grows
    // downwards, so the lower edge is high.Y() and a text further up gives a larger number. The
    // symbols are captured by reference, so the list can shrink later.
    const auto heights = [&] {
        // Grabbing paints the view, so the boxes are read as they were last drawn.
        View().grab();
        std::vector<double> heights;
        for (const TDF_Label& symbol : symbols) {
            const CDPKTestGraphic2dDimensionBox& box = View().GetContext().FindLabel(symbol)->GetBox();
            heights.push_back(View().GetMapping().ToWindow({0, At(Part(side, 0)).Y()}).Y() -
                              box.text->InWindow(View().GetMapping()).high.Y());
        }
        return heights;
    };
    const std::vector<double> before = heights();
    const double textSize = textHeight * View().GetMapping().PixelsPerMillimetre();
    EXPECT_GT(before[0], 0);
    // More than one text height above the row below means that the two don't overlap.
    EXPECT_GT(before[1], before[0] + textSize);
    EXPECT_GT(before[2], before[1] + textSize);

    Do(IncrementalSolving);
    Do(MoveUnderconstrained);
    // The button stays down over both moves, so the rows are also checked in the middle of the
    // drag and not just after it.
    Press(5, 0);
    for (const double y : {2.0, 5.0}) {
        Move(5, y);
        for (std::size_t i = 0; i < symbols.size(); ++i) EXPECT_NEAR(heights()[i], before[i], 1e-3);
    }
    Release(5, 5);
    for (std::size_t i = 0; i < symbols.size(); ++i) EXPECT_NEAR(heights()[i], before[i], 1e-3);
    Sketch().SelectLabel(symbols[0]);
    Do(DeleteSelected);
    symbols.erase(symbols.begin());
    // The list has lost its first entry but before has not, so the second symbol is compared with
    // the place of the first and the third with that of the second. Both must have moved down a
    // row.
    for (std::size_t i = 0; i < symbols.size(); ++i) EXPECT_NEAR(heights()[i], before[i], 1e-3) << "no gap is left";
}

TEST_F(Symbols, ALetterMakesWayForTheValueOfANeighbour) {
    const TopoDS_Face& face = Sketch().GetSketchFace();
    const TDF_Label bottom = Add(MakeSegmentEdge({0, 0}, {10, 0}, face));
    const TDF_Label side = Add(MakeSegmentEdge({10, 0}, {10, 10}, face));
    const TDF_Label letter = Constrain(horizontalCode, {bottom});
    Constrain(TDataXtd_DISTANCE, {Part(bottom, 0), Part(bottom, 1)}, 10);
    const TDF_Label value = Constrain(TDataXtd_DISTANCE, {Part(side, 0), Part(side, 1)}, 10);
    const auto place = [](const TDF_Label& symbol) {
        return View().GetContext().FindLabel(symbol)->GetBox().text->InWindow(View().GetMapping());
    };
    for (int zoom = 0; zoom < 10; ++zoom) {
        View().grab();
        EXPECT_FALSE(place(letter).Meets(place(value))) << View().GetMapping().GetSize();
        // The drag with Ctrl changes the view for the next turn. Its length is taken from the
        // current size, so each step is the same share of the window.
        Drag(0, 0, 0.15 * View().GetMapping().GetSize(), 0, Qt::ControlModifier);
    }
}

TEST_F(Symbols, AValueStandsBesideTheMarkOfConcentricCircles) {
    const TopoDS_Face& face = Sketch().GetSketchFace();
    const TDF_Label hub = Add(MakeCircleEdge({0, 0}, 8, 0, 2 * pi, face), false);
    const TDF_Label bore = Add(MakeCircleEdge({0, 0}, 5, 0, 2 * pi, face), false);
    const TDF_Label mark = Constrain(TDataXtd_CONCENTRIC, {hub, bore}), radius = Constrain(TDataXtd_RADIUS, {bore}, 5);
    const ViewMapping& view = View().GetMapping();
    // Returns a copy of the box. The loop over its marks binds to a member of that temporary,
    // which keeps the whole box alive until the loop ends.
    const auto box = [](const TDF_Label& symbol) { return View().GetContext().FindLabel(symbol)->GetBox(); };
    for (int zoom = 0; zoom < 10; ++zoom) {
        View().grab();
        // A mark may be made of several rings, and the value has to keep clear of the room of
        // each.
        for (const BoxMark& ring : box(mark).marks)
            EXPECT_FALSE(box(radius).text->InWindow(view).Meets(ring.RoomInWindow(view))) << view.GetSize();
        Drag(0, 0, 0.15 * view.GetSize(), 0, Qt::ControlModifier);
    }
}

TEST_F(Symbols, RadiiAboutOneCentreCanBeRead) {
    std::vector<TDF_Label> radii;
    // The first two differ by only 0.5, so from far away their values want nearly the same place.
    for (const double radius : {10.0, 10.5, 14.0, 30.0}) {
        const TDF_Label circle = Add(MakeCircleEdge({0, 0}, radius, 0, 2 * pi, Sketch().GetSketchFace()), false);
        radii.push_back(Constrain(TDataXtd_RADIUS, {circle}, radius));
    }
    const ViewMapping& view = View().GetMapping();
    for (int zoom = 0; zoom < 20; ++zoom) {
        View().grab();
        std::vector<Bounds> texts;
        for (const TDF_Label& radius : radii) {
            const BoxText& text = *View().GetContext().FindLabel(radius)->GetBox().text;
            // Compared with the texts before it in the list, so the four values give six pairs in
            // each turn, each checked once.
            for (const Bounds& other : texts) EXPECT_FALSE(other.Meets(text.InWindow(view))) << view.GetSize();
            texts.push_back(text.InWindow(view));
        }
        Drag(0, 0, 0.15 * view.GetSize(), 0, Qt::ControlModifier);
    }
    View().grab();
    // Row 0 is the place a text has when it needn't make way for another. After the last step
    // there is room, so none may still be pushed aside.
    for (const TDF_Label& radius : radii)
        EXPECT_EQ(View().GetContext().FindLabel(radius)->GetBox().text->row, 0) << "on its line, where there is room";
}

// Where the parts of dimensions stand.
class Dimensions : public ProgramTest {
protected:
    // Adds the shapes as objects, edges together with their ends, and constrains them in the order
    // given. The value is taken as it is and needn't fit the shapes. What comes back refers to the
    // box of the symbol in the view and is no copy.
    static const CDPKTestGraphic2dDimensionBox& Show(int code, const std::vector<TopoDS_Shape>& shapes, double value) {
        std::vector<TDF_Label> objects;
        for (const TopoDS_Shape& shape : shapes) objects.push_back(Add(shape, shape.ShapeType() == TopAbs_EDGE));
        return View().GetContext().FindLabel(Constrain(code, objects, value))->GetBox();
    }
    static TopoDS_Shape Point(double x, double y) { return MakeVertex({x, y}, Sketch().GetSketchFace()); }
    static TopoDS_Shape Segment(double x1, double y1, double x2, double y2) {
        return MakeSegmentEdge({x1, y1}, {x2, y2}, Sketch().GetSketchFace());
    }
    // Takes the segment in either direction, as it makes no difference to the picture.
    static bool HasSegment(const CDPKTestGraphic2dDimensionBox& box, const gp_XY& a, const gp_XY& b) {
        return std::any_of(box.segments.begin(), box.segments.end(), [&](const BoxSegment& segment) {
            return (segment.from - a).Modulus() + (segment.to - b).Modulus() < 1e-9 ||
                   (segment.from - b).Modulus() + (segment.to - a).Modulus() < 1e-9;
        });
    }
    // The last two numbers tell to which side of its place the text extends: -1 is left, 1 is
    // right or up, and 0 is centred.
    static void ExpectText(const CDPKTestGraphic2dDimensionBox& box, const char* text, const gp_XY& place,
                           int horizontal, int vertical) {
        ASSERT_TRUE(box.text);
        EXPECT_EQ(box.text->text, text);
        EXPECT_LT((box.text->place - place).Modulus(), 1e-9) << box.text->place.X() << ", " << box.text->place.Y();
        EXPECT_EQ(box.text->horizontal, horizontal);
        EXPECT_EQ(box.text->vertical, vertical);
    }
};

TEST_F(Dimensions, StandBesideWhatTheyMeasure) {
    const auto& slanted = Show(TDataXtd_DISTANCE, {Point(0, 0), Point(3, -4)}, 5);
    // The points are 5 apart, and the unit vector across them is (0.8, 0.6). The dimension line
    // lies 1.35 along it, which shifts both ends by (1.08, 0.81).
    EXPECT_TRUE(HasSegment(slanted, {1.08, 0.81}, {4.08, -3.19}));
    // The text shows the value given, to six significant digits, though the points are 4 apart.
    ExpectText(Show(TDataXtd_DISTANCE, {Point(0, 0), Point(0, 4)}, 1234567), "1.23457e+06", {-1.5, 2}, -1, 0);
    // Points in the same place give no direction, so the text goes straight up by 0.15.
    ExpectText(Show(TDataXtd_DISTANCE, {Point(7, 7), Point(7, 7)}, 0), "0", {7, 7.15}, 0, 1);

    const auto& wide = Show(horizontalDistanceCode, {Point(0, 0), Point(4, 2)}, 4);
    // The line is 1.35 above the higher point, at 2 + 1.35, and the text another 0.15 above the
    // line.
    EXPECT_TRUE(HasSegment(wide, {4, 3.35}, {0, 3.35}));
    ExpectText(wide, "4", {2, 3.5}, 0, 1);
    const auto& high = Show(verticalDistanceCode, {Point(0, 0), Point(4, 2)}, 2);
    EXPECT_TRUE(HasSegment(high, {0, 0}, {5.5, 0}));
    ExpectText(high, "2", {5.5, 1}, 1, 0);
    // The other order of the points turns the sign but leaves the dimension where it was.
    ExpectText(Show(verticalDistanceCode, {Point(4, 2), Point(0, 0)}, -2), "-2", {5.5, 1}, 1, 0);
    ExpectText(Show(horizontalCode, {Segment(0, 0, 10, 0)}, 0), "H", {5, 1.5}, 0, 1);
    ExpectText(Show(verticalCode, {Segment(0, 0, 0, 10)}, 0), "V", {-1.5, 5}, -1, 0);
}

TEST_F(Dimensions, AnglesTakeTheArcThatTheirValueMeans) {
    // Adds up the chords between the points of the curve, which comes out slightly shorter than
    // the arc itself. The tolerance of 0.1 below allows for that.
    const auto length = [](const CDPKTestGraphic2dDimensionBox& box) {
        const std::vector<gp_XY>& arc = box.curves.at(0).Follow(0.01);
        double sum = 0;
        for (std::size_t i = 1; i < arc.size(); ++i) sum += (arc[i] - arc[i - 1]).Modulus();
        return sum;
    };
    // The same two sides with both ways round: about 15.7 for a quarter turn at radius 10 and 47.1
    // for the other three quarters.
    for (const double value : {pi / 2, 3 * pi / 2}) {
        const auto& box = Show(TDataXtd_ANGLE, {Segment(0, 0, 10, 0), Segment(0, 0, 0, 5)}, value);
        EXPECT_NEAR(length(box), 10 * value, 0.1) << "as far out as the longer side";
        // The arc is at 10 but this side ends at 5, so a line continues it to the arc.
        EXPECT_TRUE(HasSegment(box, {0, 5}, {0, 10}));
    }
    // From side to side of a triangle, the direction turns by the outer angle.
    const double outer = 3 * pi / 4;
    // The first side runs towards the corner, in direction pi, and the second leaves it at pi / 4,
    // so the turn is -3 pi / 4. The radius is half of the shorter side, sqrt(50) / 2, about 3.54.
    // That is also the length of the line that continues the second side backwards through the
    // corner.
    const auto& box = Show(TDataXtd_ANGLE, {Segment(10, 0, 0, 0), Segment(0, 0, 5, 5)}, -outer);
    EXPECT_NEAR(length(box), std::sqrt(50) / 2 * outer, 0.1);
    EXPECT_TRUE(HasSegment(box, {0, 0}, {-2.5, -2.5}));
    // One angle in each quadrant, so those above pi must go the long way round from the axis.
    for (const double value : {0.5, 2.5, 3.5, 5.5}) {
        const TopoDS_Shape side = Segment(0, 0, 10 * std::cos(value), 10 * std::sin(value));
        EXPECT_NEAR(length(Show(angleOXCode, {side}, value)), 10 * value, 0.1);
    }
}

TEST_F(Dimensions, AnArcIsCompletedWhereADimensionNeedsIt) {
    const TopoDS_Shape arc = MakeCircleEdge({0, 0}, 5, 0, 1, Sketch().GetSketchFace());
    // The point of the full circle nearest to (-9, 0) is (-5, 0), 4 away, but the arc covers only
    // angles from 0 to 1. So the box has to add the missing piece, which reaches x = -5.
    const auto& distance = Show(TDataXtd_DISTANCE, {Point(-9, 0), arc}, 4);
    ASSERT_EQ(distance.curves.size(), 1u);
    EXPECT_TRUE(distance.curves[0].IsContinuation());
    EXPECT_NEAR(distance.curves[0].GetBounds().low.X(), -5, 0.05);
    EXPECT_TRUE(Show(TDataXtd_RADIUS, {arc}, 5).curves.empty()) << "its radius ends on the arc";
}

TEST_F(Dimensions, ATangentLineIsMarkedWhereItTouches) {
    const TopoDS_Face& face = Sketch().GetSketchFace();
    const TopoDS_Shape wave = MakeSplineEdge({{0, 9}, {5, 0}, {10, 9}, {15, -5}}, face);
    // It touches the wave's valley and crosses its end.
    const Handle(Geom2d_Curve) curve = GetEdgeCurve(wave, face).curve;
    // Starts higher than the curve gets, so the first point checked replaces it. Only x below 10
    // counts, because the curve ends at y = -5, lower than the valley.
    gp_Pnt2d valley(0, 99);
    for (double t = curve->FirstParameter(); t < curve->LastParameter(); t += 1e-5)
        if (const gp_Pnt2d point = curve->Value(t); point.X() < 10 && point.Y() < valley.Y()) valley = point;
    const auto& mark = Show(TDataXtd_TANGENT, {MakeLineEdge({30, valley.Y()}, gp_Dir2d(1, 0), face), wave}, 0);
    // The line at this height also crosses the falling end of the wave, so a mark there would be
    // far from the valley.
    EXPECT_LT((mark.parts.front().anchor - valley.XY()).Modulus(), 0.1);
}

// A solve leaves places some 1e-9 beside where they were, and straightens what was drawn by hand. Symbols between
// level, upright and equally long things stay on their side all the same.
TEST_F(Dimensions, KeepTheirSides) {
    using Places = std::vector<gp_XY>; // two for each segment, one for each point
    struct Case {
        int code;
        double value;
        std::vector<Places> objects;
        bool touches = false; // drawn apart, it has a side of its own
    };
    // The slants are both 10 long and cross at (3, 4). The angle between their directions is 2 *
    // atan(8 / 6), about 1.8546, which is the value given for them below.
    const Places low{{0, 0}, {10, 0}}, high{{0, 5}, {10, 5}}, highBack{{10, 5}, {0, 5}}, up{{0, 0}, {0, 10}},
        down{{0, 10}, {0, 0}}, slant{{0, 0}, {6, 8}}, otherSlant{{0, 8}, {6, 0}};
    const Case cases[] = {
        {TDataXtd_DISTANCE, 4, {{{0, 0}}, {{0, 4}}}},
        {TDataXtd_DISTANCE, 0, {{{3, 3}}, {{3, 3}}}, true},
        {TDataXtd_DISTANCE, 5, {low, high}},
        {TDataXtd_DISTANCE, 5, {low, highBack}},
        {TDataXtd_DISTANCE, 4, {{{0, 4}}, low}},
        {TDataXtd_DISTANCE, 4, {{{10, 4}}, low}},
        {TDataXtd_PARALLEL, 0, {low, high}},
        {TDataXtd_PARALLEL, 0, {low, highBack}},
        {TDataXtd_COINCIDENT, 0, {{{3, 3}}, {{3, 3}}}, true},
        {TDataXtd_COINCIDENT, 0, {{{10, 0}}, low}, true},
        {TDataXtd_CONCENTRIC, 0, {{{3, 3}}, {{3, 3}}}, true},
        {TDataXtd_PERPENDICULAR, 0, {low, up}},
        {TDataXtd_PERPENDICULAR, 0, {low, down}},
        {TDataXtd_ANGLE, pi / 2, {low, up}},
        {TDataXtd_ANGLE, 1.854590436, {slant, otherSlant}},
        {TDataXtd_EQUAL_DISTANCE, 0, {{{0, 0}}, {{0, 4}}, {{7, 0}}, {{7, 4}}}},
        {TDataXtd_EQUAL_DISTANCE, 0, {low, high, {{0, 9}, {10, 9}}, {{0, 14}, {10, 14}}}},
        {TDataXtd_MIDPOINT, 0, {low, high, {{5, 2.5}}}},
        {TDataXtd_SYMMETRY, 0, {low, high, {{0, 2.5}, {10, 2.5}}}},
        {verticalCode, 0, {up}},
        {verticalCode, 0, {down}},
        {horizontalCode, 0, {low}},
        {angleOXCode, 0, {low}},
        {angleOXCode, pi / 2, {up}},
        {horizontalDistanceCode, 0, {{{0, 0}}, {{0, 4}}}, true},
        {verticalDistanceCode, 4, {{{0, 0}}, {{0, 4}}}},
    };
    // A fixed seed, so that a failure can be repeated.
    std::mt19937 random(5);
    for (const Case& each : cases) {
        const std::string name = GetConstraintTypes()[ConstraintTypeIndex(each.code)].GetName().toStdString();
        // Draws the objects of the case with each coordinate off by up to the given amount, and
        // returns where the parts of the symbol stand in the window. Zero gives the exact drawing.
        const auto show = [&](double unsteadiness) {
            std::uniform_real_distribution<double> hand(-unsteadiness, unsteadiness);
            std::vector<TopoDS_Shape> shapes;
            // A copy, since the case is drawn again with other deviations.
            for (Places places : each.objects) {
                for (gp_XY& place : places) place += {hand(random), hand(random)};
                shapes.push_back(places.size() == 1
                                     ? Point(places[0].X(), places[0].Y())
                                     : Segment(places[0].X(), places[0].Y(), places[1].X(), places[1].Y()));
            }
            const CDPKTestGraphic2dDimensionBox& box = Show(each.code, shapes, each.value);
            const ViewMapping& view = View().GetMapping();
            Places shown;
            if (box.text) shown.push_back(box.text->InWindow(view).low);
            for (const BoxMark& mark : box.marks) shown.push_back(mark.InWindow(view));
            for (const CDPKTestGraphic2dUnscalable* part : box.VisibleParts(view))
                if (part) shown.insert(shown.end(), {view.ToWindow(part->anchor), part->strokes.back().to});
            // For a part it holds two entries: the anchor in the window and the end of the last
            // stroke, which is relative to the anchor and so shows which way the part points.
            return shown;
        };
        const Places exact = show(0);
        for (const double unsteadiness : {1e-9, 0.05}) {
            // With 0.05, points meant to coincide lie visibly apart, and the symbol may rightly
            // choose a side by them. Such cases are tried only with the tiny deviation.
            if (each.touches && unsteadiness > 1e-6) continue;
            // The deviations fall to either side at random, so several turns are needed to tip a
            // level line both ways.
            for (int turn = 0; turn < 12; ++turn) {
                for (const gp_XY& place : show(unsteadiness)) {
                    double way = 1e9;
                    for (const gp_XY& before : exact) way = std::min(way, (place - before).Modulus());
                    // Each place must be near some place of the exact drawing, whichever part that
                    // belongs to. The limit is about 0.01 pixels for 1e-9 and 2.01 for 0.05, while
                    // a symbol that changes sides jumps much further.
                    EXPECT_LT(way, 0.01 + 40 * unsteadiness) << name << ' ' << each.objects.front()[0].Y();
                }
            }
        }
    }
}

// One that can't be drawn leaves the others alone.
TEST_F(Dimensions, GeometryThatGivesNoSymbolDoesNoHarm) {
    const TopoDS_Face& face = Sketch().GetSketchFace();
    const TDF_Label line = Add(MakeLineEdge({0, 0}, gp_Dir2d(1, 0), face), false);
    const TDF_Label parabola = Add(MakeParabolaEdgeByFocus({0, 20}, {0, 19}, -3, 3, face), false);
    const TDF_Label hyperbola = Add(MakeHyperbolaEdgeByFocus({40, 0}, {30, 0}, {35, 0}, -1, 1, face), false);
    const TDF_Label spline = Add(MakeSplineEdge({{50, 0}, {55, 5}, {60, 0}}, face), false);
    // Open curves without end points as objects of their own, so the count below has just these
    // four besides the constraints.
    const std::vector<TDF_Label> all{line, parabola, hyperbola, spline};
    for (const TDF_Label& a : all)
        for (const TDF_Label& b : all)
            for (const int code : {int(TDataXtd_TANGENT), int(TDataXtd_DISTANCE), int(TDataXtd_PARALLEL),
                                   int(TDataXtd_PERPENDICULAR), int(TDataXtd_ANGLE)})
                Constrain(code, {a, b}, 1);
    // Each of the 4 * 4 ordered pairs, a curve with itself included, gets 5 kinds of constraint,
    // which makes 80. They must all be created, even where no symbol can be drawn.
    EXPECT_EQ(CountObjects(), 4u + 80u);
    EXPECT_TRUE(boxes->said.empty());
    // Has no expectation of its own; painting all of them must simply come to an end.
    View().grab();
}

} // namespace
