// Real parts, drawn by hand and dimensioned: whatever is dropped elsewhere or gets another value, nothing jumps, and
// there is a way back.

#include "sketch/app/tests/support/SketchTest.h"

namespace {

// Draws a part whose edges only roughly meet, lets the solver pull it into shape, then disturbs it
// and measures how far its points travel. The Draw methods add shapes and constraints, and
// Dimension also remembers the constraints that hold a value. Work then solves once, drops points
// in several directions with undo after each drop, and varies the remembered values. Places are
// compared by index, so the set and order of points must stay the same between two measurements.
// The last two tests skip Work and drive the drag helpers themselves.
class Parts : public SketchTest {
protected:
    TDF_Label AddArc(const gp_Pnt2d& centre, double radius, double first, double last) {
        return Add(MakeCircleEdge(centre, radius, first, last, Face(*document)));
    }
    TDF_Label AddCircle(const gp_Pnt2d& centre, double radius) {
        return Add(MakeCircleEdge(centre, radius, 0, 2 * pi, Face(*document)), false);
    }
    // Only constraints added through here are varied later by ChangeEveryValue. Purely geometric
    // ones go straight to Constrain, as they have no value to scale.
    void Dimension(TDataXtd_ConstraintEnum code, const std::vector<TDF_Label>& objects, double value) {
        dimensions_.push_back(Constrain(code, objects, value));
    }
    // An outline, each edge of which ends where the next begins and touches it there.
    void JoinSmoothly(const std::vector<TDF_Label>& edges) {
        // The modulo closes the outline: with four edges, i = 3 pairs the last edge with edges[0].
        // Callers must list the edges in the direction they run, because part 1 of an edge is tied
        // to part 0 of the next.
        for (std::size_t i = 0; i < edges.size(); ++i) {
            const TDF_Label &edge = edges[i], &next = edges[(i + 1) % edges.size()];
            Constrain(TDataXtd_COINCIDENT, {Part(edge, 1), Part(next, 0)});
            Constrain(TDataXtd_TANGENT, {edge, next});
        }
    }

    // Rounded corners and a slot.
    void DrawBracket() {
        // The sides run counterclockwise like the arcs, so bottom goes left to right and top right
        // to left. Ends miss each other by a few tenths on purpose of the drawing: right starts at
        // x = 40.3, where the first corner ends at 35 + 5.3 = 40.3, but the next corner starts at
        // 35 + 5.2 = 40.2.
        const TDF_Label bottom = AddSegment({-36, -26}, {35, -26.4}), right = AddSegment({40.3, -21}, {40.5, 21}),
                        top = AddSegment({35.2, 26.2}, {-36, 26}), left = AddSegment({-41.5, 21}, {-41.2, -21.3});
        const TDF_Label corners[] = {AddArc({35, -21}, 5.3, -pi / 2, 0), AddArc({35, 21}, 5.2, 0, pi / 2),
                                     AddArc({-36, 21}, 5.4, pi / 2, pi), AddArc({-36, -21}, 5.1, pi, 1.5 * pi)};
        JoinSmoothly({bottom, corners[0], right, corners[1], top, corners[2], left, corners[3]});
        // One radius dimension is enough for four corners: the drawn radii 5.3, 5.2, 5.4 and 5.1
        // are tied together here and come to 5 through corners[0].
        for (int i = 1; i < 4; ++i) Constrain(TDataXtd_EQUAL_RADIUS, {corners[0], corners[i]});
        const TDF_Label lower = AddSegment({-24, 5}, {-4, 5.3}), upper = AddSegment({-4, 13}, {-24.3, 13.2}),
                        start = AddArc({-24, 9}, 4, pi / 2, 1.5 * pi), end = AddArc({-4, 9}, 4.1, -pi / 2, pi / 2);
        JoinSmoothly({lower, end, upper, start});
        for (const TDF_Label& side : {bottom, top, upper}) Constrain(horizontalCode, {side});
        for (const TDF_Label& side : {left, right}) Constrain(verticalCode, {side});
        Dimension(TDataXtd_RADIUS, {corners[0]}, 5);
        Dimension(TDataXtd_RADIUS, {start}, 4);
        Dimension(TDataXtd_DISTANCE, {Part(upper, 0), Part(upper, 1)}, 20);
        // The arc is centred near x = -24 with radius 4, so its leftmost place is near -28, and
        // the left side is drawn near -41. The gap is thus about 13 before solving.
        Dimension(TDataXtd_DISTANCE, {start, left}, 13);
    }

    // Two ends of one size with a hole in each, a straight side and a flat arc, still of any length.
    void DrawGasket() {
        // The flat arc spans about 0.43 radians to either side of straight down. At radius 78 that
        // puts its ends near x = -32 and x = 33, close to the lower ends of the two round arcs.
        // The left arc is added first, and a test below relies on finding it as the first child of
        // the sketch.
        const TDF_Label left = AddArc({-30, 0}, 10, 1.6, 4.4), right = AddArc({30, 1}, 10.4, -1.3, 1.55),
                        flat = AddArc({0, 60}, 78, 1.5 * pi - 0.42, 1.5 * pi + 0.44),
                        side = AddSegment({30.4, 11}, {-30, 10.3});
        JoinSmoothly({left, flat, right, side});
        const TDF_Label holes[] = {AddCircle({-30, 0.4}, 4), AddCircle({30.2, 0.5}, 4.4)};
        Constrain(TDataXtd_CONCENTRIC, {left, holes[0]});
        Constrain(TDataXtd_CONCENTRIC, {right, holes[1]});
        Constrain(TDataXtd_EQUAL_RADIUS, {holes[0], holes[1]});
        Constrain(TDataXtd_EQUAL_RADIUS, {left, right});
        Constrain(horizontalCode, {side});
        Dimension(TDataXtd_RADIUS, {left}, 10);
        Dimension(TDataXtd_RADIUS, {holes[0]}, 4);
    }

    // Two sides bulge, and one corner is nearly straight. From where the end of its arc is dropped, the solver alone
    // would find the others far away.
    void DrawCover() {
        const TDF_Label corners[] = {AddArc({-8, 32}, 5, 1, 2.6), AddArc({-20, 2}, 9, 2.6, 3.6),
                                     AddArc({-9, -30}, 4, -2.7, -0.9), AddArc({37, 5}, 4, -0.9, 1)};
        // The braces evaluate from left to right, so the sides are added in outline order, but
        // after the corners, which already exist. The corners are drawn with radii 5, 9, 4 and 4
        // and have to become equal, so the second one shrinks most.
        JoinSmoothly({AddSegment({39, 8}, {-5, 36}), corners[0], AddSegment({-12, 35}, {-28, 7}), corners[1],
                      AddArc({0, -5}, 30, 3, 4.2), corners[2], AddArc({-69, 96}, 143, -1.1, -0.7), corners[3]});
        for (int i = 1; i < 4; ++i) Constrain(TDataXtd_EQUAL_RADIUS, {corners[0], corners[i]});
        Dimension(TDataXtd_RADIUS, {corners[0]}, 5);
    }

    // Points, ends and holes. The centre of a flat arc may go far.
    std::vector<TDF_Label> CollectPoints() const {
        std::vector<TDF_Label> points;
        for (const TDF_Label& object : CollectChildLabels(document->GetSketchLabel())) {
            // Constraints are children of the sketch too, but have no shape of their own and are
            // passed over.
            if (GetNamedShape(object).IsNull()) continue;
            const std::vector<TDF_Label> ends = CollectChildLabels(object);
            points.insert(points.end(), ends.begin(), ends.end());
            // An object without children, such as a full circle or a free point, stands for
            // itself. GetPlaces then takes its centre.
            if (ends.empty()) points.push_back(object);
        }
        return points;
    }
    std::vector<gp_Pnt2d> GetPlaces() const {
        std::vector<gp_Pnt2d> places;
        // Keeps the order of CollectPoints, so that places[i] belongs to points[i]. Each collected
        // shape must have a centre, since the result is dereferenced unchecked.
        for (const TDF_Label& point : CollectPoints())
            places.push_back(*FindCentre(GetLabelShape(point), Face(*document)));
        return places;
    }
    double FindLongestWay(const std::vector<gp_Pnt2d>& before) const {
        const std::vector<gp_Pnt2d> now = GetPlaces();
        double longest = 0;
        // The places given must come from the same sketch with the same objects, because they are
        // matched by index alone. Without points the answer is 0.
        for (std::size_t i = 0; i < now.size(); ++i) longest = std::max(longest, now[i].Distance(before[i]));
        return longest;
    }
    void SetValue(const TDF_Label& dimension, double value) {
        std::vector<ConstraintArgument> arguments;
        // EditConstraint takes the arguments along with the value, so they are rebuilt from the
        // copies kept below the dimension. Type and arguments stay as they were and only the value
        // changes.
        for (const TDF_Label& copy : CollectChildLabels(dimension))
            arguments.push_back({GetLabelShape(copy), GetLabelName(copy)});
        document->EditConstraint(dimension, *FindConstraintType(GetLabelConstraint(dimension)->GetType()), value,
                                 arguments);
        document->Calculate();
    }

    void DropEverything() {
        const QStringList outline = Outline(*document);
        // Taken once, before the first drop. They stay valid for the whole loop because each round
        // must end with the starting outline.
        const std::vector<gp_Pnt2d> places = GetPlaces();
        const std::vector<TDF_Label> points = CollectPoints();
        for (std::size_t i = 0; i < points.size(); ++i)
            for (const gp_XY& way : {gp_XY(1, 0.3), gp_XY(-1, -1.7), gp_XY(-2, 6), gp_XY(4, -15)}) {
                SCOPED_TRACE(testing::Message()
                             << document->LabelPathText(points[i]).toStdString() << " by " << way.X());
                Drop(points[i], places[i], way);
                // The limit grows with the drop: for (1, 0.3) the way is about 1.04 long and no
                // point may go 2.6 or further, for (4, -15) it is about 15.5 and the limit 38.8.
                EXPECT_LT(FindLongestWay(places), 2.5 * way.Modulus());
                while (document->CanUndo() && Outline(*document) != outline) document->Undo();
                ASSERT_EQ(Outline(*document), outline);
            }
    }
    void ChangeEveryValue() {
        const std::vector<gp_Pnt2d> places = GetPlaces();
        for (const TDF_Label& dimension : dimensions_) {
            const double value = *GetLabelReal(dimension);
            for (const double factor : {0.7, 1.5}) {
                SCOPED_TRACE(testing::Message() << value << " times " << factor);
                SetValue(dimension, factor * value);
                // For a value of 20, the factor 0.7 asks for 14 and allows less than 3 * 0.3 * 20
                // = 18 of movement, and 1.5 asks for 30 and allows less than 30.
                EXPECT_LT(FindLongestWay(places), 3 * std::abs(factor - 1) * value);
                // The way back is a second edit and solve, not an undo, so the solver itself has
                // to return to the old places.
                SetValue(dimension, value);
                EXPECT_LT(FindLongestWay(places), 1e-5);
            }
        }
    }
    // A whole drag in a single move, without a Calculate afterwards. Drop adds that, and a test
    // that needs the state in between calls Put alone.
    void Put(const TDF_Label& label, const gp_Pnt2d& from, const gp_XY& way) {
        document->DragBegin(label, from.X(), from.Y());
        document->DragMove(from.X() + way.X(), from.Y() + way.Y());
        document->DragEnd();
    }
    void Drop(const TDF_Label& point, const gp_Pnt2d& from, const gp_XY& way) {
        Put(point, from, way);
        document->Calculate();
    }
    void Work() {
        // The drawing has to settle before the places are noted, or closing its gaps would count
        // as movement in the checks that follow.
        document->Calculate();
        DropEverything();
        ChangeEveryValue();
        EXPECT_TRUE(boxes->said.isEmpty()) << boxes->said.join("\n").toStdString();
    }

private:
    std::vector<TDF_Label> dimensions_;
};

TEST_F(Parts, ABracketWithASlot) {
    DrawBracket();
    Work();
}

TEST_F(Parts, AGasketWithAFlatArc) {
    DrawGasket();
    Work();
}

TEST_F(Parts, ACoverWithBulgingSides) {
    DrawCover();
    Work();
}

// The first step moves the centre of the arc as well.
TEST_F(Parts, NothingJumpsWhenAnArcFollowsItsEnd) {
    DrawGasket();
    document->Calculate();
    const std::vector<gp_Pnt2d> places = GetPlaces();
    const TDF_Label arc = CollectChildLabels(document->GetSketchLabel()).front(), end = Part(arc, 0);
    // Left without a Calculate, so that the next drag starts from whatever this one leaves.
    // At(end) is read again there, as the end has moved by then.
    Put(end, At(end), {-1, 1.5});
    Drop(arc, At(end), {1.1, -0.25});
    // The two drags add up to (0.1, 1.25), a way of about 1.25, so a point that moves 2 has
    // jumped.
    EXPECT_LT(FindLongestWay(places), 2);
}

TEST_F(Parts, TheSameWorkGivesTheSameDrawingToTheLastDigit) {
    std::vector<std::unique_ptr<CDPKTestDoc>> others; // take their room in memory with them
    std::vector<gp_Pnt2d> first;
    for (int i = 0; i < 8; ++i) {
        // The old document is kept alive while the new one takes its place, so the new one can't
        // reuse its memory. A result that depends on addresses would then be free to differ
        // between rounds.
        others.push_back(std::exchange(document, std::make_unique<CDPKTestDoc>()));
        ASSERT_TRUE(document->OnNewDocument());
        DrawGasket();
        document->Calculate();
        // Points and places are collected anew for each drop, because the one before has moved
        // them.
        for (std::size_t k = 0; k < CollectPoints().size(); ++k) Drop(CollectPoints()[k], GetPlaces()[k], {4, -9});
        if (first.empty()) first = GetPlaces();
        // Exact equality is meant here, with no tolerance. The first round compares with itself
        // and sets the measure for the other seven.
        EXPECT_EQ(FindLongestWay(first), 0) << i;
    }
}

} // namespace
