// The environment decides which passes a context solves in.

#include "solver/api/tests/support/Sketch.h"

#include <cstdlib>

namespace {

// Solves a triangle in a context made under a given DPKThread value and returns the status. The
// variable is set only while DPKCreateContext runs, so the mode has to be taken up there and not
// at the solve. ModeChoosesThem calls it with a side that fits and one that doesn't.
uint32_t SolveInMode(const char* mode, double value) {
    setenv("DPKThread", mode, 1);
    const DPKContext context = DPKCreateContext(1e-6, 1e-6);
    unsetenv("DPKThread");
    const double places[][2] = {{0, 0}, {5, 0}, {1, 2}};
    DPKHandle points[3];
    for (int i = 0; i < 3; ++i) points[i] = DPKCreatePoint(context, places[i]);
    DPKCreateFixation(context, points[0]);
    DPKCreateDistance(context, value, points[0], points[1]);
    DPKCreateDistance(context, 3, points[0], points[2]);
    DPKCreateDistance(context, 4, points[1], points[2]);
    EXPECT_EQ(DPKApplyChanges(context), DPK_OK);
    const uint32_t status = DPKGetStatus(context);
    if (status & DPK_STATUS_SATISFIED) {
        // points[0] is fixed at the origin, so the distance of points[1] from there is the
        // constrained one.
        EXPECT_NEAR(std::hypot(DPKGetObjectParam(context, points[1], 0), DPKGetObjectParam(context, points[1], 1)),
                    value, 2e-6);
    }
    DPKRemoveContext(context);
    return status;
}

TEST(Passes, ModeChoosesThem) {
    for (const char* mode : {"1", "2", "3"}) {
        EXPECT_EQ(SolveInMode(mode, 5), uint32_t{DPK_STATUS_SATISFIED}) << mode;
        // The other two sides are 3 and 4 and reach 7 at most, so 10 can't be met.
        EXPECT_EQ(SolveInMode(mode, 10) & (DPK_STATUS_SATISFIED | DPK_STATUS_VIOLATED | DPK_STATUS_CHECK_FAILED),
                  uint32_t{DPK_STATUS_VIOLATED | DPK_STATUS_CHECK_FAILED})
            << mode;
    }
    for (const char* mode : {"0", "", "x"}) EXPECT_EQ(SolveInMode(mode, 5), 0u) << "no pass, nothing solved";
}

} // namespace
