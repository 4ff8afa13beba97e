// What is no number, or far too large, never reaches the drawing, whichever way it comes.
#include "solver/api/DPKAuxilary.h"
#include "solver/api/tests/support/Sketch.h"
#include "solver/api/tests/support/fullModel.h"

#include <cstring>
#include <limits>
#include <string>

namespace {

// The last two are finite, so a test for NaN and infinity alone wouldn't keep them out.
constexpr double wrong[] = {std::numeric_limits<double>::quiet_NaN(), std::numeric_limits<double>::infinity(), -1e300,
                            1e13};

// The tests take a copy of the parameters, offer something wrong and compare exactly. A NaN that
// got in would also be noticed, because it isn't equal even to itself.
class Numbers : public Sketch {
protected:
    // Lists the parameters object by object in the order of the context. An object too many
    // changes the length, so comparing two lists also shows whether something was made in between.
    std::vector<double> AllParams() const {
        std::vector<double> all;
        for (DPKHandle object = DPKGetFirstObject(context, DPK_ANY_OBJECT, 0); object;
             object = DPKGetNextObject(context, DPK_ANY_OBJECT, 0, object))
            for (int32_t i = 0; i < DPKGetObjectParamCount(context, object); ++i)
                all.push_back(Param(object, static_cast<uint32_t>(i)));
        return all;
    }
};

TEST_F(Numbers, WrongOnesMakeNoObjects) {
    const DPKHandle a = Point(0, 0), b = Point(1, 0), line = Line(0, 0, 1, 0), circle = Circle(0, 0, 1);
    const std::vector<double> before = AllParams();
    for (const double value : wrong) {
        // One vector is spoiled in its second coordinate and the other is sound, so that each call
        // below has a single wrong argument and is refused for that one.
        const double place[] = {1, value}, sound[] = {1, 1};
        EXPECT_EQ(Point(value, 0), 0u);
        EXPECT_EQ(Line(0, 0, value, 1), 0u);
        EXPECT_EQ(Circle(0, 0, value), 0u);
        EXPECT_EQ(Ellipse(0, 0, 1, 0, 2, value), 0u);
        EXPECT_EQ(DPKCreateObject(context, DPK_POINT, 0, 2, place, 0, nullptr, 0, nullptr), 0u);
        EXPECT_EQ(DPKCreateDistance(context, value, a, b), 0u);
        EXPECT_EQ(DPKCreateAngleOX(context, value, line), 0u);
        EXPECT_EQ(DPKCreateRadius(context, value, circle), 0u);
        EXPECT_EQ(DPKCreateCurveParabola(context, 1, place, sound, 0, 1), 0u);
        EXPECT_EQ(DPKCreateCurveParabola(context, 1, sound, place, 0, 1), 0u);
        EXPECT_EQ(DPKCreateCurveParabola(context, value, sound, sound, 0, 1), 0u);
        EXPECT_EQ(DPKCreateCurveHyperbola(context, 2, value, sound, sound, 0, 1), 0u);
    }
    const double sound[] = {1, 1};
    // Each number is acceptable by itself. What is too large is the point that the curve reaches
    // at the end of its range.
    EXPECT_EQ(DPKCreateCurveHyperbola(context, 2, 1.5, sound, sound, 0, 1000), 0u) << "its end is out of reach";
    ExpectSolved();
    EXPECT_EQ(AllParams(), before);
}

TEST_F(Numbers, WrongTolerancesBecomeTheUsualOne) {
    // Each round makes a context of its own in the same member, so the one from the fixture has to
    // go first.
    DPKRemoveContext(context);
    for (const double tolerance : {wrong[0], wrong[1], wrong[2], wrong[3], 0.0, -1.0}) {
        context = DPKCreateContext(tolerance, tolerance);
        EXPECT_EQ(DPKGetPrecision(context), 1e-6);
        EXPECT_EQ(DPKSetPrecision(context, tolerance), DPK_REFUSED);
        const DPKHandle a = FixedPoint(0, 0), b = Point(1, 0);
        DPKCreateDistance(context, 2, a, b);
        // Moving b from 1 to 2 shows that the replaced tolerance really serves for solving and
        // isn't just what is reported.
        ExpectSolved();
        ExpectAt(b, 2, 0);
        DPKRemoveContext(context);
    }
    // The last round has removed its context, and the member mustn't go on pointing to it.
    context = nullptr;
}

TEST_F(Numbers, WrongEditsAndDragsChangeNothing) {
    CreateFullModel(context);
    const double place[] = {1, 1};
    const DPKHandle curve = DPKCreateCurveParabola(context, 1, place, place, 0, 1);
    // Solved before the copy is taken, so that a later difference can only come from the wrong
    // values and not from settling the model.
    Solve();
    const std::vector<double> before = AllParams();
    for (const double value : wrong) {
        const double bad[] = {1, value};
        for (DPKHandle object = DPKGetFirstObject(context, DPK_ANY_OBJECT, 0); object;
             object = DPKGetNextObject(context, DPK_ANY_OBJECT, 0, object)) {
            for (int32_t i = 0; i < DPKGetObjectParamCount(context, object); ++i)
                EXPECT_NE(Edit(object, static_cast<uint32_t>(i), value), DPK_OK);
            // The result of a drag isn't looked at here. The comparison at the end of the round
            // shows whether it moved anything.
            Drag(object, 0, value);
        }
        EXPECT_EQ(DPKModifyCurveParabola(context, curve, 1, bad, place, 0, 1), DPK_REFUSED);
        // Here the vectors are sound and the end of the range is wrong, so each part of the call
        // has to be checked.
        EXPECT_EQ(DPKModifyCurveParabola(context, curve, 1, place, place, 0, value), DPK_REFUSED);
        EXPECT_EQ(DPKSetPrecision(context, value), DPK_REFUSED);
        EXPECT_EQ(AllParams(), before);
    }
}

TEST_F(Numbers, SizesHaveNoSign) {
    const DPKHandle circle = Circle(0, 0, 1), ellipse = Ellipse(9, 0, 1, 0, 2, 1);
    ExpectSolved();
    // An edit to a negative size is taken by its amount. No constraint changes these sizes
    // afterwards, so they can be compared exactly.
    Edit(circle, 2, -3);
    Edit(ellipse, 4, -5);
    Edit(ellipse, 5, -4);
    ExpectSolved();
    EXPECT_EQ(Param(circle, 2), 3);
    EXPECT_EQ(Param(ellipse, 4), 5);
    EXPECT_EQ(Param(ellipse, 5), 4);
}

TEST_F(Numbers, NewSizesHaveNoSignEither) {
    const DPKHandle fixed = Circle(0, 0, -1), touching = Circle(3, 0, 1), ellipse = Ellipse(9, 0, 1, 0, -2, -1);
    DPKCreateFixation(context, fixed);
    // The contact shows that the sign is dropped before the radius is used: a radius of -1 would
    // put the centres 2 too close.
    DPKCreateTangency(context, fixed, touching);
    RigidSet({Circle(20, 0, -1), ellipse});
    ExpectSolved();
    EXPECT_NEAR(Distance(fixed, touching), 1 + Param(touching, 2), 1e-6);
    EXPECT_EQ(Param(fixed, 2), 1);
    EXPECT_EQ(Param(ellipse, 4), 2);
}

TEST_F(Numbers, WrongOnesInFilesAreLeftOut) {
    // The value 0.25 serves as a mark to find in the saved bytes. The second point stays sound and
    // must be the one that is left.
    Point(0.25, 0);
    Point(0, 0);
    int32_t length = 0;
    const char* bytes = static_cast<const char*>(DPKGetContextBuffer(context, &length));
    for (const double value : wrong) {
        // A fresh copy for each value, made with its length because the stream may contain zero
        // bytes.
        std::string stream(bytes, static_cast<std::size_t>(length));
        const double known = 0.25;
        // The size is given because the bytes of 0.25 are mostly zeros, and a string made from the
        // pointer alone would end at the first of them.
        const std::size_t at = stream.find(std::string(reinterpret_cast<const char*>(&known), sizeof known));
        ASSERT_NE(at, std::string::npos);
        std::memcpy(&stream[at], &value, sizeof value);
        DPKContext read = DPKCreateContextFromBuffer(stream.data(), nullptr);
        EXPECT_EQ(DPKGetObjectCount(read, DPK_POINT, 0), 1);
        DPKRemoveContext(read);
    }
}

// A curve that the application can't compute everywhere.
TEST_F(Numbers, WrongAnswersOfTheApplicationMoveNothing) {
    DPKRemoveContext(context);
    context = DPKCreateContextWithCallback(1e-6, 1e-6, [](DPKContext, DPKHandle, int32_t request, void* data) {
        if (request == DPK_REQUEST_RANGE) *static_cast<DPKRangeRequest*>(data) = {0, 1, 1};
        if (request == DPK_REQUEST_RESET) *static_cast<DPKResetRequest*>(data)->point = NAN;
        // For this request the function returns 0, as the test below does with its sound answers.
        // The NaNs thus arrive as a success, and the solver has to look at the values themselves.
        if (request == DPK_REQUEST_CURVE_ALL) std::fill_n(static_cast<DPKCurveRequest*>(data)->values, 8, NAN);
        return int32_t{request != DPK_REQUEST_CURVE_ALL && request <= DPK_REQUEST_CURVE_LAST};
    });
    const double place[] = {1, 2}, direction[] = {1, 0};
    const DPKHandle curve = DPKCreateCurve(context, place, direction), points[] = {Point(0, 0), Point(3, 0)};
    DPKCreateCurveDependency(context, curve, 1, points);
    DPKCreateIncidence(context, points[1], curve);
    DPKCreateTangency(context, Circle(5, 5, 1), curve);
    Solve();
    // The drag moves a point the curve depends on, after the incidence and the tangency have
    // already asked for the curve in Solve.
    Drag(points[0], 1, 0);
    for (const double value : AllParams()) EXPECT_TRUE(std::isfinite(value)) << value;
}

// An application that knew its curve when it was drawn, and then computes something beyond all size.
TEST_F(Numbers, EndlessAnswersOfTheApplicationMoveNothing) {
    // Static because a lambda that serves as a plain callback can't capture anything. It outlives
    // the test, so it is set anew at the start.
    static double height;
    height = 0;
    DPKRemoveContext(context);
    context = DPKCreateContextWithCallback(1e-6, 1e-6, [](DPKContext, DPKHandle, int32_t request, void* data) {
        if (request == DPK_REQUEST_RANGE) *static_cast<DPKRangeRequest*>(data) = {-4, 4, 0};
        if (request != DPK_REQUEST_CURVE_ALL) return int32_t{request != DPK_REQUEST_RANGE};
        const auto& asked = *static_cast<DPKCurveRequest*>(data);
        // The point (t, t² + height) is followed by its first three derivatives, a pair each: (1,
        // 2t), (0, 2) and (0, 0). With the huge height only the point goes wrong, the derivatives
        // stay sound.
        const double t = asked.parameter, parabola[] = {t, t * t + height, 1, 2 * t, 0, 2, 0, 0};
        std::copy(std::begin(parabola), std::end(parabola), asked.values);
        return int32_t{0};
    });
    const double place[] = {0, 0}, direction[] = {1, 0};
    const DPKHandle curve = DPKCreateCurve(context, place, direction), line = Line(1, -1, 1, 0);
    const DPKHandle beside = Line(5, -2, 1, 0);
    DPKCreateTangency(context, line, curve);
    DPKCreateDistance(context, 3, beside, line);
    // The distance keeps the lines parallel, so this angle turns the tangent too. Its contact has
    // to move to where 2t = tan 0.3, at t of about 0.155, and for that the curve must be computed
    // again.
    DPKCreateAngleOX(context, 0.3, beside);
    const std::vector<double> drawn = AllParams();
    height = 1e300;
    EXPECT_EQ(Solve() & DPK_STATUS_SATISFIED, 0u);
    // Exactly as drawn: a failed attempt must not leave half a step behind.
    EXPECT_EQ(AllParams(), drawn);
    height = 0;
    // The solver can't see that the height has changed back, so it has to be told that the curve
    // is a different one now.
    DPKObjectModified(context, curve);
    ExpectSolved();
}

} // namespace
