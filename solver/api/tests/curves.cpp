// Curves of the application: what is asked of it, what happens when it doesn't answer, and curves that need no
// application.

#include "solver/api/DPKAuxilary.h"
#include "solver/api/DPKExtContext.h"
#include "solver/api/tests/support/Sketch.h"

#include <algorithm>

namespace {

// A circle of radius 2 as an application would give it.
struct Application {
    // Requests are noted in the order they arrive, refused ones too, so a test can check what was
    // asked and what wasn't.
    std::vector<int32_t> requests;
    int32_t answers = ~0; // a bit for each request that is served

    static Application& Instance() {
        static Application application;
        return application;
    }
    static int32_t Answer(DPKContext, DPKHandle, int32_t request, void* data) {
        Application& self = Instance();
        self.requests.push_back(request);
        // No other path here returns 7, so a test that gets 7 back knows that the application's
        // own code was passed on.
        if (!(self.answers & (1 << request))) return 7;
        if (request <= DPK_REQUEST_CURVE_LAST) {
            auto& curve = *static_cast<DPKCurveRequest*>(data);
            const double c = 2 * std::cos(curve.parameter), s = 2 * std::sin(curve.parameter);
            // Pairs of x and y: the point, then its first, second and third derivative. A single
            // request n reads all[n - 1]: at parameter 0 request 4 gives all[3] = 2 cos 0 = 2.
            const double all[] = {c, s, -s, c, -c, -s, s, -c};
            if (request == DPK_REQUEST_CURVE_ALL)
                std::copy(std::begin(all), std::end(all), curve.values);
            else
                *curve.values = all[request - 1];
            return 0;
        }
        if (request == DPK_REQUEST_RANGE) {
            *static_cast<DPKRangeRequest*>(data) = {0, 6, 1};
            return 0;
        }
        if (request == DPK_REQUEST_RESET) {
            // The record's pointers are replaced here, not written through, so these arrays must
            // outlive the call.
            static double point[] = {3, 4}, direction[] = {0, 1};
            *static_cast<DPKResetRequest*>(data) = {point, direction}; // records of its own
            return 0;
        }
        return 1;
    }
};

class Curves : public testing::Test {
protected:
    // The members below are initialised before this body runs, so it also forgets what was asked
    // while the curve was made. The references stay good, as the object is assigned to and not
    // replaced.
    Curves() { Application::Instance() = {}; }
    ~Curves() override { DPKRemoveContext(context); }

    std::vector<int32_t>& requests = Application::Instance().requests;
    int32_t& answers = Application::Instance().answers;
    DPKContext context = DPKCreateContextWithCallback(1e-6, 1e-6, Application::Answer);
    const double origin[2] = {1, 1}, direction[2] = {0, 3};
    DPKHandle curve = DPKCreateCurve(context, origin, direction);
};

TEST_F(Curves, SingleValuesFallBackToAskingForAll) {
    double value = 0, all[8];
    EXPECT_EQ(context->RequestCurveValue(curve, 0, &value, 3), 0);
    EXPECT_EQ(value, 2);
    // Now index 0 is first asked for as request 1, refused, and then taken from request 0. A
    // fallback that works doesn't count as a failure.
    answers = 1 << DPK_REQUEST_CURVE_ALL;
    requests.clear();
    EXPECT_EQ(context->RequestCurveValue(curve, 0, &value, 0), 0);
    EXPECT_EQ(value, 2);
    EXPECT_EQ(requests, (std::vector<int32_t>{1, 0}));
    EXPECT_FALSE(context->TakeRequestFailure());

    answers = 0;
    EXPECT_EQ(context->RequestCurveValue(curve, 0, all, -1), 7);
    EXPECT_TRUE(std::all_of(all, all + 8, [](double v) { return v == 0; }));
    EXPECT_TRUE(context->TakeRequestFailure());
    // Taking the failure clears it, so it is reported once.
    EXPECT_FALSE(context->TakeRequestFailure());
}

TEST_F(Curves, UnknownValuesAreNotAskedFor) {
    // -1 stands for all values and 0 to 7 for single ones, so -2 and 8 are the nearest numbers
    // without a meaning. The value is zeroed and a failure noted, though the application hears
    // nothing.
    for (const int index : {-2, 8}) {
        double value = 5;
        requests.clear();
        EXPECT_EQ(context->RequestCurveValue(curve, 0, &value, index), 1);
        EXPECT_EQ(value, 0);
        EXPECT_TRUE(requests.empty());
        EXPECT_TRUE(context->TakeRequestFailure());
    }
}

TEST_F(Curves, FailedRequestsLeaveDefinedAnswers) {
    double first = 5, last = 5, point[2], direction[2];
    int32_t flag = 5;
    EXPECT_EQ(context->RequestCurveReset(curve, point, direction), 0);
    EXPECT_EQ(point[0], 3);
    EXPECT_EQ(direction[1], 1);
    answers = 0;
    EXPECT_EQ(context->RequestCurveRange(curve, first, last, flag), 7);
    EXPECT_EQ(first, 0);
    EXPECT_EQ(last, 0);
    EXPECT_EQ(flag, 0);
    EXPECT_EQ(context->RequestCurveReset(curve, point, direction), 7);
    EXPECT_EQ(point[0], 0);
    // The direction falls back to one along x and not to zero, which would point nowhere.
    EXPECT_EQ(direction[0], 1);
}

TEST_F(Curves, AnApplicationThatAnswersAgainIsHeard) {
    const double place[] = {5, 2}, beside[] = {9, 9};
    DPKCreateFixation(context, curve);
    const DPKHandle point = DPKCreatePoint(context, place), line = DPKCreateLine(context, beside, direction);
    DPKCreateIncidence(context, point, curve);
    DPKCreateTangency(context, line, curve);
    const auto solveWithCurveAt = [&](double x) {
        DPKModifyObjectParamValue(context, curve, 0, x);
        return DPKApplyChanges(context);
    };
    solveWithCurveAt(1);
    answers = 0;
    // Position 2 is set twice, first with all requests refused, then with all served. What failed
    // must be asked again, though the curve's place is the same.
    solveWithCurveAt(2);
    answers = ~0;
    EXPECT_EQ(solveWithCurveAt(2), DPK_OK);
    EXPECT_TRUE(DPKGetStatus(context) & DPK_STATUS_SATISFIED);
    const double x = DPKGetObjectParam(context, point, 0), y = DPKGetObjectParam(context, point, 1);
    // The given direction turns the circle about its centre (2, 1) without scaling it, so the
    // distance to the centre is enough to check.
    EXPECT_NEAR(std::hypot(x - 2, y - 1), 2, 1e-6);
}

TEST_F(Curves, DirectionIsKeptAsGiven) {
    EXPECT_EQ(DPKGetObjectParam(context, curve, DPK_DIRECTION_Y), 3);
    // The direction goes from (0, 3) through (1, 3), (1, 0) and (0, 0) to (0, 1). The zero vector
    // on the way must do no harm, as the changes are applied after the last one.
    for (const auto& [index, value] : {std::pair{2u, 1.0}, {3u, 0.0}, {2u, 0.0}, {3u, 1.0}})
        DPKModifyObjectParamValue(context, curve, index, value);
    ASSERT_EQ(DPKApplyChanges(context), DPK_OK);
    EXPECT_EQ(DPKGetObjectParam(context, curve, DPK_DIRECTION_X), 0);
    EXPECT_EQ(DPKGetObjectParam(context, curve, DPK_DIRECTION_Y), 1);
}

TEST(AnalyticCurves, NeedNoApplication) {
    const DPKContext context = DPKCreateContext(DPK_DEFAULT_LINEAR_TOLERANCE, DPK_DEFAULT_ANGULAR_TOLERANCE);
    const double location[] = {1, 2}, direction[] = {1, 0};
    DPKObjects _;
    _[1] = DPKCreateCurveParabola(context, 0.5, location, direction, -3, 3);
    // 5 is the distance from the centre to a focus and 1.25 the eccentricity, which makes the
    // major radius 5 / 1.25 = 4.
    _[2] = DPKCreateCurveHyperbola(context, 5, 1.25, location, direction, -1, 1);
    for (const DPKHandle curve : {_[1], _[2]}) {
        ASSERT_NE(curve, 0u);
        for (const double u : {-0.9, 0.0, 0.4}) {
            double at[8], ahead[8], back[8];
            const double h = 1e-5;
            ASSERT_EQ(context->RequestCurveValue(curve, u, at, -1), 0);
            ASSERT_EQ(context->RequestCurveValue(curve, u + h, ahead, -1), 0);
            ASSERT_EQ(context->RequestCurveValue(curve, u - h, back, -1), 0);
            // Each pair must be the derivative of the pair before it, so value i is compared with
            // the central difference of value i - 2.
            for (int i = 2; i < 8; ++i) EXPECT_NEAR(at[i], (ahead[i - 2] - back[i - 2]) / (2 * h), 1e-6);
            if (curve == _[1]) // as far from the focus as from the directrix
                EXPECT_NEAR(std::hypot(at[0] - 0.5, at[1]), at[0] + 0.5, 1e-12);
            else // the distances to the foci differ by twice the major radius
                EXPECT_NEAR(std::hypot(at[0] + 5, at[1]) - std::hypot(at[0] - 5, at[1]), 8, 1e-12);
        }
    }
    const double elsewhere[] = {4, 4};
    EXPECT_EQ(DPKModifyCurveParabola(context, _[1], 2, elsewhere, direction, 0, 1), DPK_OK);
    EXPECT_EQ(DPKGetObjectParam(context, _[1], DPK_LOCATION_X), 4);
    // A hyperbola needs an eccentricity above 1. With 0.5 the change is refused, with 1 the
    // creation gives handle 0.
    EXPECT_EQ(DPKModifyCurveHyperbola(context, _[2], 5, 0.5, location, direction, 0, 1), DPK_REFUSED);
    EXPECT_EQ(DPKCreateCurveHyperbola(context, 5, 1, location, direction, 0, 1), 0u);
    EXPECT_EQ(_[17], 0u);
    DPKRemoveContext(context);
}

} // namespace
