/*
 * Owns one solver context from construction to destruction and passes its calls through, so a test
 * names only handles and numbers. Creating, editing and dragging go straight to the context; Solve
 * applies the changes, after which the measuring methods read the result. Tests use it as a base
 * through Sketch or as an object of its own.
 */
#pragma once

#include "solver/api/DPKPublicAPI.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

// A context and short ways to draw in it and to measure what became of the drawing.
class Drawing {
public:
    Drawing() = default;
    ~Drawing() { DPKRemoveContext(context); }
    // A copy would remove the same context a second time.
    Drawing(const Drawing&) = delete;
    Drawing& operator=(const Drawing&) = delete;

    DPKHandle Point(double x, double y) {
        const double place[] = {x, y};
        return DPKCreatePoint(context, place);
    }
    DPKHandle FixedPoint(double x, double y) {
        const DPKHandle point = Point(x, y);
        DPKCreateFixation(context, point);
        return point;
    }
    DPKHandle Line(double x, double y, double dx, double dy) {
        const double location[] = {x, y}, direction[] = {dx, dy};
        return DPKCreateLine(context, location, direction);
    }
    DPKHandle Circle(double x, double y, double radius) {
        const double centre[] = {x, y};
        return DPKCreateCircle(context, centre, radius);
    }
    DPKHandle Ellipse(double x, double y, double dx, double dy, double major, double minor) {
        const double centre[] = {x, y}, direction[] = {dx, dy};
        return DPKCreateEllipse(context, centre, direction, major, minor);
    }
    DPKHandle RigidSet(const std::vector<DPKHandle>& members) {
        return DPKCreateRigidSet(context, static_cast<int32_t>(members.size()), members.data());
    }

    double Param(DPKHandle object, uint32_t index) const { return DPKGetObjectParam(context, object, index); }
    double X(DPKHandle object) const { return Param(object, 0); }
    double Y(DPKHandle object) const { return Param(object, 1); }
    // Between the places of two objects.
    double Distance(DPKHandle a, DPKHandle b) const { return std::hypot(X(a) - X(b), Y(a) - Y(b)); }
    // How far the place of an object lies to the left of a line.
    double Offset(DPKHandle object, DPKHandle line) const {
        const double dx = Param(line, 2), dy = Param(line, 3);
        // Cross product over the length of the direction, which needn't be 1: for a line through
        // (0, 0) along (2, 0), a place at (5, 3) gives 3 * 2 / 2 = 3. To the right it is negative.
        return ((Y(object) - Y(line)) * dx - (X(object) - X(line)) * dy) / std::hypot(dx, dy);
    }
    void ExpectAt(DPKHandle object, double x, double y, double tolerance = 2e-6) const {
        EXPECT_NEAR(X(object), x, tolerance);
        EXPECT_NEAR(Y(object), y, tolerance);
    }

    int Edit(DPKHandle object, uint32_t index, double value) {
        return DPKModifyObjectParamValue(context, object, index, value);
    }
    int Drag(DPKHandle object, double dx, double dy) { return DPKMoveObjects(context, 1, &object, dx, dy); }
    uint32_t Solve() {
        // Expects rather than asserts, so the status is returned even after a failure.
        EXPECT_EQ(DPKApplyChanges(context), DPK_OK);
        return DPKGetStatus(context);
    }
    // Surplus constraints that agree with the others are fine.
    void ExpectSolved() { EXPECT_EQ(Solve() & ~uint32_t{DPK_STATUS_REJECTED}, uint32_t{DPK_STATUS_SATISFIED}); }

    // Created while the object is constructed, so settings meant for its creation have to be in
    // place before that.
    DPKContext context = DPKCreateContext(1e-6, 1e-6);
};

class Sketch : public testing::Test, public Drawing {};
