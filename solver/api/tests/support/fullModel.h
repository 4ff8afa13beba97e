/*
 * Fills a context with points, lines, circles, an ellipse, a polyline and the constraints between
 * them, then solves, edits a width, solves again and drags a point. The order of the calls
 * matters, as it decides which handles are given out and which change is applied when. The caller
 * owns the context and has to remove it.
 */
#pragma once

#include "solver/api/DPKPublicAPI.h"

// Creates one object of every kind but application curves, through a function of its own each. Some objects refer to
// ones with higher handles.
inline void CreateFullModel(DPKContext context) {
    const auto point = [&](double x, double y) {
        const double place[] = {x, y};
        return DPKCreatePoint(context, place);
    };
    const auto line = [&](double x, double y, double dx, double dy) {
        const double location[] = {x, y}, direction[] = {dx, dy};
        return DPKCreateLine(context, location, direction);
    };
    // Created before all others and removed once they exist, which leaves a gap in front of their
    // handles.
    const DPKHandle removed = point(99, 99);
    const DPKHandle a = point(0, 0), b = point(4.1, 0.2), c = point(1.9, 3.3), d = point(7, 7);
    const DPKHandle base = line(0, 0, 1, 0.02), side = line(4, 0, 0.01, 1), free = line(0, 9, 3, 1);
    const double centre[] = {10, 10}, other[] = {15, 10}, axis[] = {1, 0.1};
    const DPKHandle circle = DPKCreateCircle(context, centre, 2), second = DPKCreateCircle(context, other, 2.5);
    const DPKHandle ellipse = DPKCreateEllipse(context, other, axis, 4, 2);
    DPKRemoveObject(context, removed);

    DPKCreateFixation(context, a);
    DPKCreateIncidence(context, a, base);
    DPKCreateIncidence(context, b, base);
    DPKCreateIncidence(context, b, side);
    DPKCreateHorizontality(context, base);
    // Kept because its value goes from 4 to 5 after the first solve.
    const DPKHandle width = DPKCreateDistance(context, 4, a, b);
    DPKCreatePerpendicularity(context, base, side);
    DPKCreateHorizontalDistance(context, 2, a, c);
    DPKCreateVerticalDistance(context, 3, a, c);
    DPKCreateAngle(context, 0.5, base, free);
    DPKCreateRadius(context, 2, circle);
    // The circles are drawn with radii 2 and 2.5, so this one has work to do: the second has to
    // come down to 2.
    DPKCreateEqualRadius(context, circle, second);
    DPKCreateTangency(context, circle, second);
    DPKCreateConcentric(context, ellipse, second);
    DPKCreateMajorRadius(context, 4, ellipse);
    DPKCreateMinorRadius(context, 2.5, ellipse);
    DPKCreateAngleOX(context, 0.25, ellipse);
    const DPKHandle e = point(-3, -3), f = point(-5, -3.2), g = point(-4, -3), h = point(-3, -7), i = point(-5, -7);
    DPKCreateMidPoint(context, g, e, f);
    DPKCreateEqualDistance(context, e, f, h, i);
    const DPKHandle mirror = line(-4, -10, 0, 1);
    DPKCreateVerticality(context, mirror);
    DPKCreateSymmetric(context, mirror, h, i);
    DPKCreateParallelity(context, mirror, side);
    const DPKHandle chain[] = {point(20, 0), point(24, 1), point(25, 5)};
    const int32_t along = 0, against = 1;
    // The two segments share chain[1]: this one takes chain[0] and chain[1], the next chain[1] and
    // chain[2]. They differ in the number that is passed last.
    const DPKHandle start = DPKCreateObject(context, DPK_SEGMENT, 0, 0, nullptr, 2, chain, 1, &along);
    const DPKHandle end = DPKCreateObject(context, DPK_SEGMENT, 0, 0, nullptr, 2, chain + 1, 1, &against);
    // Points first, in their order along the chain, then the segments that join them.
    const DPKHandle parts[] = {chain[0], chain[1], chain[2], start, end};
    DPKCreateObject(context, DPK_POLYLINE, 0, 0, nullptr, 5, parts, 1, &along);
    DPKCreateHorizontality(context, start);
    // The point is created inside the call, so its handle comes before that of the distance.
    DPKCreateDistance(context, 3, end, point(20, 5));
    const DPKHandle set = DPKCreateRigidSet(context, 1, &d);
    const DPKHandle late = point(8, 8); // takes the lowest free handle or the next one; joins the set afterwards
    DPKAddObjectsToRigidSet(context, set, 1, &late);
    DPKApplyChanges(context);
    DPKModifyObjectParamValue(context, width, 0, 5);
    DPKApplyChanges(context);
    // No DPKApplyChanges follows, so the caller gets the context right after a move.
    DPKMoveObjects(context, 1, &late, 0.5, 0);
}
