// Sketches solved through the public interface, judged by their geometry.

#include "solver/api/DPKPublicAPI.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

class Sketch : public testing::Test {
protected:
    ~Sketch() override { DPKRemoveContext(context); }

    DPKHandle Point(double x, double y) {
        const double place[] = {x, y};
        return DPKCreatePoint(context, place);
    }
    double X(DPKHandle point) const { return DPKGetObjectParam(context, point, 0); }
    double Y(DPKHandle point) const { return DPKGetObjectParam(context, point, 1); }
    double Distance(DPKHandle a, DPKHandle b) const { return std::hypot(X(a) - X(b), Y(a) - Y(b)); }
    void ExpectSolved() {
        ASSERT_EQ(DPKApplyChanges(context), DPK_OK);
        EXPECT_EQ(DPKGetStatus(context), uint32_t{DPK_STATUS_SATISFIED});
    }

    DPKContext context = DPKCreateContext(1e-6, 1e-6);
};

TEST_F(Sketch, TriangleKeepsTheSideItWasDrawnOn) {
    for (const double side : {1.0, -1.0}) {
        const DPKHandle a = Point(0, 0), b = Point(4.2, 0), c = Point(0.3, 2.8 * side);
        DPKCreateFixation(context, a);
        const DPKHandle fixedB = DPKCreateFixation(context, b);
        DPKRemoveObject(context, fixedB);
        DPKCreateDistance(context, 4, a, b);
        DPKCreateDistance(context, 3, a, c);
        DPKCreateDistance(context, 5, b, c);
        ExpectSolved();
        EXPECT_NEAR(Distance(a, b), 4, 1e-6);
        EXPECT_NEAR(Distance(a, c), 3, 1e-6);
        EXPECT_NEAR(Distance(b, c), 5, 1e-6);
        EXPECT_EQ(X(a), 0);
        EXPECT_GT(side * ((X(b) - X(a)) * (Y(c) - Y(a)) - (Y(b) - Y(a)) * (X(c) - X(a))), 0);
    }
}

} // namespace
