// Segments and polylines: chains of points that the solver keeps joined.

#include "solver/api/DPKExtPolyline.h"
#include "solver/api/DPKExtSegment.h"
#include "solver/api/tests/support/Sketch.h"

#include <pthread.h>

namespace {

// Draws small sketches of segments and polylines, solves them, and checks places, distances and
// states afterwards. The helpers build a chain by making a segment between each two neighbouring
// points and then one object that refers to all the points followed by all the segments. In a
// chain of n points, references 0 to n - 1 are therefore points and n to 2n - 2 are segments, and
// the tests pick sides by these numbers. ExpectChain confirms after a solve that the pieces still
// fit together.
class Polylines : public Sketch {
protected:
    DPKHandle Create(int32_t kind, const std::vector<DPKHandle>& references, int32_t integer) {
        return DPKCreateObject(context, kind, 0, 0, nullptr, int32_t(references.size()), references.data(), 1,
                               &integer);
    }
    DPKHandle Segment(DPKHandle start, DPKHandle end, int32_t orientation = 0) {
        return Create(DPK_SEGMENT, {start, end}, orientation);
    }
    DPKHandle Polyline(const std::vector<DPKHandle>& points) {
        std::vector<DPKHandle> parts = points;
        // Comparing i + 1 with the size keeps an empty list from wrapping round to a huge unsigned
        // number. Points a, b, c give the parts a, b, c, ab, bc.
        for (std::size_t i = 0; i + 1 < points.size(); ++i) parts.push_back(Segment(points[i], points[i + 1]));
        return Create(DPK_POLYLINE, parts, 0);
    }
    // The cast isn't checked, so the handle must name a polyline.
    DPKExtPolyline& Get(DPKHandle polyline) { return static_cast<DPKExtPolyline&>(*context->GetObject(polyline)); }

    // Every segment joins its neighbours and its line runs through both.
    void ExpectChain(DPKHandle handle, int points) {
        DPKExtPolyline& polyline = Get(handle);
        // A failed ASSERT leaves only this helper, and the calling test goes on. It keeps the loop
        // below from reading references by a wrong count.
        ASSERT_EQ(polyline.GetPointCount(), points);
        ASSERT_EQ(polyline.GetRefCount(), 2 * points - 1);
        for (int i = 0; i + 1 < points; ++i) {
            const DPKHandle segment = polyline.GetRef(points + i);
            EXPECT_EQ(DPKGetObjectRef(context, segment, 0), polyline.GetRef(i));
            EXPECT_EQ(DPKGetObjectRef(context, segment, 1), polyline.GetRef(i + 1));
            // Matching references don't show that the solver's own line has followed the points,
            // so that line is measured against both ends.
            const Geo2DLine& line = polyline.GetSegment(i).GetIntLine()->Place();
            for (const int end : {i, i + 1}) {
                const Geo2DPoint place{X(polyline.GetRef(end)), Y(polyline.GetRef(end))};
                EXPECT_NEAR(Geo2DPointLineDistance(&place, &line), 0, 2e-6);
            }
        }
    }
};

TEST_F(Polylines, SegmentTellsWhichWayItsLineRuns) {
    const DPKHandle a = Point(0, 0), b = Point(2, 0);
    for (const int32_t orientation : {0, 1, 5}) {
        const DPKHandle segment = Segment(a, b, orientation);
        const Geo2DLine& line = static_cast<DPKExtSegment*>(context->GetObject(segment))->GetIntLine()->Place();
        // A line along +x has sin 1 here, so sin belongs to its normal and not to its direction.
        // The other orientation turns the normal over.
        EXPECT_EQ(line.sin, orientation == 0 ? 1 : -1);
        EXPECT_EQ(DPKGetObjectInt(context, segment, 0), orientation);
        ExpectSolved();
        // An orientation of 5 is taken like 1. It reads back as 5 until a solve, which leaves 1 in
        // its place.
        EXPECT_EQ(DPKGetObjectInt(context, segment, 0), orientation == 0 ? 0 : 1);
    }
}

TEST_F(Polylines, AFixedSegmentKeepsItsEndsUntilItIsLetGo) {
    const DPKHandle a = Point(0, 0), b = Point(4, 0), c = Point(4, 3), beyond = FixedPoint(10, 0);
    const DPKHandle side = DPKGetObjectRef(context, Polyline({a, b, c}), 3);
    // The same segment is fixed twice, and the loop takes one fixation away per round. In the
    // second round a single one must still hold it.
    const DPKHandle fixations[] = {DPKCreateFixation(context, side), DPKCreateFixation(context, side)};
    // b is 6 from beyond and would have to move to come within 3, which the fixed segment forbids.
    const DPKHandle pull = DPKCreateDistance(context, 3, b, beyond);
    DPKCreateDistance(context, 5, b, c);
    for (const DPKHandle fixation : fixations) {
        EXPECT_EQ(Solve() & DPK_STATUS_SATISFIED, 0u);
        EXPECT_EQ(DPKGetObjectState(context, pull) & DPK_STATE_SATISFIED, 0u);
        ExpectAt(a, 0, 0, 0);
        ExpectAt(b, 4, 0, 0);
        // c is free, so this distance goes from 3 to 5 although the sketch as a whole can't be
        // satisfied.
        EXPECT_NEAR(Distance(b, c), 5, 2e-6);
        DPKRemoveObject(context, fixation);
    }
    ExpectSolved();
    EXPECT_NEAR(Distance(b, beyond), 3, 2e-6);
}

TEST_F(Polylines, DistancesToSegmentsMoveThePolyline) {
    const DPKHandle points[] = {FixedPoint(0, 0), Point(4, 0), Point(4, 3)};
    const DPKHandle polyline = Polyline({points[0], points[1], points[2]});
    const DPKHandle outside = FixedPoint(6, 1);
    DPKCreateDistance(context, 4, points[0], points[1]);
    DPKCreateDistance(context, 3, points[1], points[2]);
    // Distances to a segment have a sign. outside starts at -2, to the right of the side that runs
    // from (4, 0) up to (4, 3), and has to end at -1 on the same side.
    DPKCreateDistance(context, -1, outside, Get(polyline).GetRef(4));
    ExpectSolved();
    ExpectChain(polyline, 3);
    EXPECT_NEAR(Distance(points[0], points[1]), 4, 2e-6);
    const double dx = X(points[2]) - X(points[1]), dy = Y(points[2]) - Y(points[1]);
    // The cross product divided by the length of the side, held at 3, gives the signed distance.
    // As drawn it is (1 * 0 - 2 * 3) / 3 = -2.
    EXPECT_NEAR(((Y(outside) - Y(points[1])) * dx - (X(outside) - X(points[1])) * dy) / 3, -1, 5e-6);
}

TEST_F(Polylines, WhatCantHoldOnASegmentIsTold) {
    const DPKHandle a = FixedPoint(0, 0), b = FixedPoint(4, 0);
    const DPKHandle segment = DPKGetObjectRef(context, Polyline({a, b}), 2);
    const DPKHandle near = Point(1, 1);
    DPKCreateDistance(context, 2, near, a);
    // near is 2 away from a, which lies on the segment's line, so it can't be farther than 2 from
    // that line. 5 is out of reach, while the 1 set below is not.
    const DPKHandle offset = DPKCreateDistance(context, 5, near, segment);
    EXPECT_FALSE(Solve() & DPK_STATUS_SATISFIED);
    EXPECT_FALSE(DPKGetObjectState(context, offset) & DPK_STATE_SATISFIED);
    Edit(offset, 0, 1);
    ExpectSolved();
    EXPECT_NEAR(std::abs(Y(near)), 1, 2e-6);
}

// Where the corner is kept off the line, its two sides can't lie on one.
TEST_F(Polylines, SidesThatCantBeOneLineAreTold) {
    const DPKHandle end = Point(11.6, -1), polyline = Polyline({Point(3.4, 1), Point(10, 11), end});
    const DPKHandle sides[] = {DPKGetObjectRef(context, polyline, 3), DPKGetObjectRef(context, polyline, 4)};
    // As drawn, end is about 7.95 to the right of the first side, so -8 asks for a small move
    // only. It keeps end off the line on which the corner lies.
    DPKCreateDistance(context, -8, end, sides[0]);
    ExpectSolved();
    const DPKHandle none = DPKCreateDistance(context, 0, sides[1], sides[0]);
    EXPECT_FALSE(Solve() & DPK_STATUS_SATISFIED);
    EXPECT_FALSE(DPKGetObjectState(context, none) & DPK_STATE_SATISFIED);
}

// It has no direction, so it can't be parallel to anything, whichever of the two is named first.
TEST_F(Polylines, NothingHoldsOnASegmentWithoutLength) {
    const DPKHandle ends[] = {Point(1, 3), Point(2, 4)};
    const DPKHandle whole = DPKGetObjectRef(context, Polyline({FixedPoint(0, 0), FixedPoint(10, 0)}), 2);
    const DPKHandle collapsed = DPKGetObjectRef(context, Polyline({ends[0], ends[1]}), 2);
    // The incidence pulls both ends into one place, which leaves the second segment without
    // length.
    DPKCreateIncidence(context, ends[0], ends[1]);
    for (const auto& [first, second] : {std::pair(whole, collapsed), std::pair(collapsed, whole)}) {
        const DPKHandle parallel = DPKCreateParallelity(context, first, second);
        EXPECT_FALSE(Solve() & DPK_STATUS_SATISFIED);
        // Each order is tried alone; a relation left over from the first round would make the
        // second fail by itself.
        DPKRemoveObject(context, parallel);
    }
}

TEST_F(Polylines, TurnsAboutAFixedPointAfterTheHand) {
    const DPKHandle first = FixedPoint(0, 0), last = Point(10, 0), polyline = Polyline({first, last});
    // With one end fixed and the length held, last can only run round a circle of radius 10. The
    // chain can follow the hand only by turning, and must rise by more than 0.2 for each drag.
    DPKCreateDistance(context, 10, first, last);
    ExpectSolved();
    for (int step = 0; step < 8; ++step) {
        const double before = Y(last);
        ASSERT_EQ(Drag(polyline, 0, 1), DPK_OK);
        EXPECT_GT(Y(last), before + 0.2) << step;
    }
}

TEST_F(Polylines, PointsComeAndGo) {
    const DPKHandle first = Point(0, 0), last = Point(9, 0), polyline = Polyline({first, last});
    // With two points, 0 to 2 are places to insert at. 3 is past the end and gives the handle 0.
    EXPECT_EQ(Get(polyline).InsertPoint(3, 0, 0, nullptr), 0u);
    const DPKHandle middle = Get(polyline).InsertPoint(1, 4, 2, this);
    EXPECT_EQ(DPKGetObjectUserData(context, middle), this);
    // An index equal to the number of points appends. The chain is now front, first, middle, last,
    // end.
    const DPKHandle end = Get(polyline).InsertPoint(3, 12, 2, nullptr),
                    front = Get(polyline).InsertPoint(0, -1, 1, nullptr);
    ExpectSolved();
    ExpectChain(polyline, 5);
    EXPECT_EQ(DPKGetObjectCount(context, DPK_SEGMENT, 0), 4);

    EXPECT_EQ(Get(polyline).RemovePoint(5), DPK_INVALID_INDEX);
    // Each removal shifts the later points down: 2 is middle, then 3 is end, then 0 is front.
    for (const int index : {2, 3, 0}) EXPECT_EQ(Get(polyline).RemovePoint(index), DPK_OK);
    ExpectSolved();
    ExpectChain(polyline, 2);
    EXPECT_EQ(Get(polyline).GetRef(0), first);
    EXPECT_EQ(Get(polyline).GetRef(1), last);
    // Two points are the least a polyline keeps.
    EXPECT_EQ(Get(polyline).RemovePoint(0), DPK_REFUSED);
    for (const DPKHandle gone : {middle, end, front}) EXPECT_EQ(DPKGetObjectType(context, gone), 0);
}

// Nobody has asked for the direction of the segment that ends there, too.
TEST_F(Polylines, CornersDontSlideAlongTheirNeighbours) {
    const DPKHandle ends[] = {Point(121.5, 64.8), Point(121.5, 64.8)}, axis = Line(93.5, 60.3, -0.36, -0.93),
                    start = Point(119.6, 63.4), other = Point(119.2, 61.4);
    const DPKHandle turned = Polyline({ends[0], start, Point(116.4, 62.7)});
    Polyline({other, Point(120.9, 64.9), ends[1]});
    DPKCreateIncidence(context, ends[0], ends[1]);
    DPKCreateDistance(context, 2, start, other);
    const DPKHandle beside[] = {Point(93.5, 60.3), Point(97, 63.4)};
    DPKCreateIncidence(context, beside[0], axis);
    DPKCreateHorizontalDistance(context, 3.5, beside[0], beside[1]);
    DPKCreateAngleOX(context, -1.94, axis);
    ExpectSolved();
    DPKCreatePerpendicularity(context, Get(turned).GetRef(3), axis);
    ExpectSolved();
    // The side is about 2.36 long and has to turn by some 58 degrees. Turning about start moves
    // its end by about 2.3, so 3 leaves room for that but not for a long slide.
    EXPECT_LT(std::hypot(X(ends[0]) - 121.5, Y(ends[0]) - 64.8), 3);
}

TEST_F(Polylines, EditedPointLeavesTheOthersAlone) {
    const DPKHandle points[] = {Point(0, 0), Point(4, 0), Point(6, 3)}, tip = Point(4, 0.1);
    const DPKHandle polyline = Polyline({points[0], points[1], points[2]});
    // tip is drawn 0.1 off the corner, and the first solve joins them. The edits below then reach
    // the corner only through this incidence.
    DPKCreateIncidence(context, tip, points[1]);
    ExpectSolved();
    Edit(tip, 0, 4);
    Edit(tip, 1, 2);
    ExpectSolved();
    ExpectAt(points[0], 0, 0);
    ExpectAt(points[1], 4, 2);
    ExpectAt(points[2], 6, 3);
    ExpectChain(polyline, 3);
}

TEST_F(Polylines, RigidSetKeepsTheirShape) {
    const DPKHandle points[] = {Point(0, 0), Point(4, 0), Point(4, 3)};
    const DPKHandle polyline = Polyline({points[0], points[1], points[2]}), anchor = FixedPoint(9, 9);
    RigidSet({polyline});
    DPKCreateDistance(context, 2, anchor, points[2]);
    // The two corners are 3 apart and 5 = 2 + 3, so this can just be reached, with points[2] on
    // the straight way from points[1] to the anchor.
    DPKCreateDistance(context, 5, anchor, points[1]);
    ExpectSolved();
    EXPECT_NEAR(Distance(points[0], points[1]), 4, 5e-6);
    EXPECT_NEAR(Distance(points[0], points[2]), 5, 5e-6);
    ExpectChain(polyline, 3);
}

// Worker threads have small stacks.
TEST_F(Polylines, LongOnesSolveOnASmallStack) {
    std::vector<DPKHandle> points{FixedPoint(0, 0)};
    for (int i = 1; i <= 2000; ++i) {
        // Neighbours are drawn about 1.04 or 1.17 apart, so every distance of the chain has
        // something to correct.
        points.push_back(Point(i, i % 3 * 0.3));
        DPKCreateDistance(context, 1.1, points[i - 1], points[i]);
    }
    const DPKHandle polyline = Polyline(points);
    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    // 1 << 20 bytes are 1 MiB. Recursion that goes one level deeper for each of the 2000 links
    // could use this up.
    pthread_attr_setstacksize(&attributes, 1 << 20);
    pthread_t thread;
    const auto work = [](void* context) -> void* {
        const int result = DPKApplyChanges(static_cast<DPKContext>(context));
        // The int travels in the pointer that the thread returns, so the result 0 arrives as
        // nullptr.
        return reinterpret_cast<void*>(static_cast<std::intptr_t>(result));
    };
    void* result;
    ASSERT_EQ(pthread_create(&thread, &attributes, work, context), 0);
    // The context is read again only after the join, so two threads don't use it at once.
    pthread_join(thread, &result);
    pthread_attr_destroy(&attributes);
    EXPECT_EQ(result, nullptr);
    EXPECT_EQ(DPKGetStatus(context) & DPK_STATUS_SATISFIED, uint32_t{DPK_STATUS_SATISFIED});
    for (int i = 1; i <= 2000; ++i) ASSERT_NEAR(Distance(points[i - 1], points[i]), 1.1, 2e-6);
    ExpectChain(polyline, 2001);
}

} // namespace
