// The steps of an assembly: how each merge places what it adds in the frame of its base.
#include "solver/core/DPKGCAssembly.h"
#include "solver/core/Geo2DConstructions.h"

#include <algorithm>

using Relation = DPKGCFigure::Relation;

// Full circle in steps of 15 degrees, counting the unturned start that placeGroup tries first.
static constexpr int SampledTurns = 24;

// Finds where a step puts what it adds, in the coordinates of step.base. For Form::Poses
// step.moved is an index into poseSteps_, for the other forms the number of the body itself.
// Whatever comes back, settle must follow, as it takes the result into the base.
DPKGCAssembly::Placement DPKGCAssembly::place(Step& step) {
    switch (step.form) {
    case Form::PointAtDistance:
    case Form::PointOnLine:
    case Form::PointPP:
    case Form::PointPL:
    case Form::PointLL:
        return placePoint(step);
    case Form::LinePP:
    case Form::LineDirected:
        return placeLine(step);
    case Form::ShiftPP:
    case Form::ShiftPL:
    case Form::ShiftLL:
        return placeShift(step);
    case Form::Poses:
        return placeGroup(poseSteps_[step.moved], step.base);
    }
    return Placement::Impossible;
}

// Places a point by one or two constraints to objects of the base. The constraints are met in the
// base's coordinates, while drawn_ tells which of two mirrored solutions is wanted.
DPKGCAssembly::Placement DPKGCAssembly::placePoint(const Step& step) {
    const DPKGCFigure::Constraint& first = constraint(step.constraints[0]);
    const DPKGCFigure::Constraint& second = constraint(step.constraints[1]);
    const int a = first.Other(step.moved), b = second.Other(step.moved);
    const DPKPlace first1 = at(a, step.base);
    const Geo2DPoint& drawn = drawn_[step.moved].point;
    Geo2DPoint& out = value_[step.moved].point;

    // The first two forms begin a part, whose frame still is the drawing.
    if (step.form == Form::PointAtDistance) {
        // Goes from the other point towards where this one was drawn, as far as the constraint
        // says. With the other at (0, 0), the point drawn at (3, 4) and a value of 10, the unit is
        // (0.6, 0.8) and the point lands on (6, 8). If both were drawn in one place there is no
        // way to follow, so it goes along x. The sign of the value doesn't matter.
        const Geo2DPoint way = drawn - first1.point;
        const double length = std::hypot(way.x, way.y), r = std::abs(first.value);
        const Geo2DPoint unit = length > Geo2DEpsilon ? Geo2DPoint{way.x / length, way.y / length} : Geo2DPoint{1, 0};
        out = {first1.point.x + r * unit.x, first1.point.y + r * unit.y};
        return Placement::Done;
    }
    if (step.form == Form::PointOnLine) {
        // Moves the point along the normal only, so it keeps its place along the line. With normal
        // (1, 0), d = 0, a value of 3 and the point drawn at (5, 2), the excess is 2 and the point
        // goes to (3, 2).
        const double excess = Geo2DPointLineDistance(&drawn, &first1.line) - first.value;
        out = {drawn.x - excess * first1.line.cos, drawn.y - excess * first1.line.sin};
        return Placement::Done;
    }

    const DPKPlace second1 = at(b, step.base);
    Geo2DResult result;
    if (step.form == Form::PointPP) {
        // The side is read from three drawn places, not from the solved ones: the base has its own
        // coordinates and may have changed its shape.
        const int side = Geo2DSideOfPointPP(&drawn, &drawn_[a].point, &drawn_[b].point);
        result = Geo2DPointFromPP(&out, &first1.point, &second1.point, first.value, second.value, side, tolerance_);
    } else if (step.form == Form::PointPL) {
        const int side = Geo2DSideOfPointPL(&drawn, &drawn_[a].point, &drawn_[b].line);
        result = Geo2DPointFromPL(&out, &first1.point, &second1.line, first.value, second.value, side, tolerance_);
    } else {
        // Two lines that cross leave one point, so there is no side to choose. A failure here
        // leaves the step open rather than impossible.
        result = Geo2DPointFromLL(&out, &first1.line, &second1.line, first.value, second.value, tolerance_);
        if (result != Geo2DPlaced) return Placement::Open;
    }
    return result == Geo2DPlaced       ? Placement::Done
           : result == Geo2DDegenerate ? Placement::Open
                                       : Placement::Impossible;
}

DPKGCAssembly::Placement DPKGCAssembly::placeLine(Step& step) {
    const DPKGCFigure::Constraint& first = constraint(step.constraints[0]);
    const DPKGCFigure::Constraint& second = constraint(step.constraints[1]);
    const DPKPlace a = at(first.a, step.base);
    Geo2DLine& out = value_[step.moved].line;
    if (step.form == Form::LineDirected) {
        // The direction is known through the base's heading: its angle in the base plus the tied
        // turn from there to this line. One distance is then enough to fix the line.
        const double angle = headingAngle(step.base) + directions_.Turn(heading_[step.base], step.moved);
        const Geo2DDirection normal = Geo2DDirectionOf(angle);
        Geo2DLineFromDirection(&out, &a.point, &normal, first.value);
        return Placement::Done;
    }
    const DPKPlace b = at(second.a, step.base);
    // Up to four lines keep given distances from two points; the drawing tells which one is meant.
    const int side = Geo2DSideOfLinePP(&drawn_[step.moved].line, &drawn_[first.a].point, &drawn_[second.a].point);
    const Geo2DResult result = Geo2DLineFromPP(&out, &a.point, &b.point, first.value, second.value, side, tolerance_);
    if (result != Geo2DPlaced) return result == Geo2DDegenerate ? Placement::Open : Placement::Impossible;
    return Placement::Done;
}

// A part that can't turn against the base: each constraint leaves to its shift a circle or a line, so the shift is
// found like a point.
DPKGCAssembly::Placement DPKGCAssembly::placeShift(const Step& step) {
    const int body = step.moved;
    // The turn comes from tied directions and is final. The motion built from it has no shift, so
    // moving a point by it gives its place in the base before the unknown shift is added.
    const Geo2DDirection turn = Geo2DDirectionOf(frameTurn(body, step.base));
    const Geo2DMotion turned{0, 0, turn.cos, turn.sin};
    DPKPlace places[2];
    double distances[2];
    Geo2DPoint drawn[2]; // the way between the points of a distance: it tells the side, wherever the parts lie by now
    for (int i = 0; i < 2; ++i) {
        const DPKGCFigure::Constraint& tie = constraint(step.constraints[i]);
        // By now the ends are told apart by where they lie: those of the part come to the base through the part.
        bool aMoves = false;
        // Climbs from the frame that holds end a towards the outermost one. Meeting the part on
        // the way means that a moves with it; reaching the base first means that b does.
        for (int frame = home_[tie.a]; frame >= 0 && frame != step.base && !aMoves; frame = above_[frame])
            aMoves = frame == body;
        DPKPlace own = at(aMoves ? tie.a : tie.b, body);
        const DPKPlace other = at(aMoves ? tie.b : tie.a, step.base);
        distances[i] = tie.value;
        if (tie.relation == Relation::PointsDistance) {
            // The shift lies on a circle about the other point less the turned own point. With the
            // own point at (1, 0), the other at (4, 0) and a value of 2, the circle has its centre
            // at (3, 0) and radius 2.
            places[i] = other.point - Geo2DMoved(own.point, turned);
            drawn[i] = drawn_[aMoves ? tie.a : tie.b].point - drawn_[aMoves ? tie.b : tie.a].point;
        } else if (aMoves) { // n*(p + shift) - d = value
            places[i] = other;
            // The own point's share along the normal is known, so it goes over to the distance. If
            // that share is 4 and the value is 10, the shift must lie at distance 6 from the line.
            distances[i] -=
                other.line.cos * Geo2DMoved(own.point, turned).x + other.line.sin * Geo2DMoved(own.point, turned).y;
        } else { // n*p - (d + n*shift) = value
            // Here the line moves, so the equation is solved for n*shift = n*p - d - value. With n
            // = (1, 0), d = 2, a point at x = 7 and a value of 1, the shift is 4 along x: the line
            // comes to x = 6, 1 short of the point. What is left is a line through the origin,
            // hence d = 0.
            Geo2DApplyToLine(&own.line, &turned);
            distances[i] = Geo2DPointLineDistance(&other.point, &own.line) - tie.value;
            own.line.d = 0;
            places[i] = own;
        }
    }

    // Seen from the first circle's centre, the shift as drawn is drawn[0], and the second centre
    // is drawn[0] - drawn[1]. So the origin stands for the first centre when the side is asked
    // for.
    const Geo2DPoint origin{}, between = drawn[0] - drawn[1];
    Geo2DPoint shift;
    Geo2DResult result;
    if (step.form == Form::ShiftPP) {
        const int side = Geo2DSideOfPointPP(&drawn[0], &origin, &between);
        result =
            Geo2DPointFromPP(&shift, &places[0].point, &places[1].point, distances[0], distances[1], side, tolerance_);
    } else if (step.form == Form::ShiftPL) {
        // Relies on the order of the constraints: the distance between points comes first, the one
        // to a line second, with the line as its b.
        const int side = Geo2DSideOfPointPL(&drawn[0], &origin, &drawn_[constraint(step.constraints[1]).b].line);
        result =
            Geo2DPointFromPL(&shift, &places[0].point, &places[1].line, distances[0], distances[1], side, tolerance_);
    } else {
        result = Geo2DPointFromLL(&shift, &places[0].line, &places[1].line, distances[0], distances[1], tolerance_);
        if (result != Geo2DPlaced) return Placement::Open;
    }
    if (result != Geo2DPlaced) return result == Geo2DDegenerate ? Placement::Open : Placement::Impossible;
    frame(body).motion = {shift.x, shift.y, turn.cos, turn.sin};
    return Placement::Done;
}

// Solves for all parts of a group at once. Each try starts poses_ afresh, so what is read below
// belongs to the last one.
DPKGCAssembly::Placement DPKGCAssembly::placeGroup(Group& group, int base) {
    // From where the parts lie first. Only when that fails are two parts turned against each other until a start leads
    // to a figure, nearest turns first.
    bool converged = startGroup(group, base, 0);
    // Other starts are tried for a single part whose turn is free.
    const bool mayTurn = group.bodies.size() == 1 && group.bodies[0].turnGroup >= 0;
    // The extra turns go +15, -15, +30, -30 and so on to -165 and +180 degrees, so each multiple
    // of 15 comes up once.
    for (int i = 1; !converged && mayTurn && i < SampledTurns; ++i)
        converged = startGroup(group, base, (i % 2 ? 1 : -1) * ((i + 1) / 2) * 2 * Geo2DPi / SampledTurns);
    if (!converged) return Placement::NotConverged;
    // While building_ is set, a solution that could still move leaves the step open; otherwise it
    // is accepted.
    if (building_ && !poses_.IsDetermined()) return Placement::Open;

    for (std::size_t i = 0; i < group.bodies.size(); ++i) {
        const int body = group.bodies[i].body;
        // Pose 0 is the base, so the group's bodies count from 1.
        const Geo2DMotion& pose = poses_.Pose(static_cast<int>(i) + 1);
        // An object alone is carried from its drawn place straight into value_. A larger part
        // keeps its inner coordinates and only gets a motion.
        if (size_[body] == 1) {
            value_[body] = drawn_[body];
            DPKGCFigure::Transform(value_[body], figure_.isLine[body], pose);
        } else {
            frame(body).motion = pose;
        }
    }
    return Placement::Done;
}

// The directions of the base and of what was merged into it are known to each other from now on.
void DPKGCAssembly::tieDirections(Step& step) {
    // A line laid by two points brings a direction that wasn't tied to the base yet. LineDirected
    // already used a tied one.
    if (step.form == Form::LinePP) tie(step.base, step.moved, step.link);
    if (step.form != Form::Poses) return;
    int groups = 0;
    for (Moved& moved : poseSteps_[step.moved].bodies) {
        // Ties one body for each turn group, as the others in it are tied to that one. Groups 0,
        // 0, 1 tie the first and the third body; -1 is skipped. This needs the groups numbered in
        // the order they first appear.
        if (moved.turnGroup < groups) continue;
        ++groups;
        tie(step.base, moved.body, moved.link);
    }
}

// Makes one try at solving the group, with the base held as body 0. The extra turn is added to
// every turn group, but not to bodies whose direction is already tied to the base.
bool DPKGCAssembly::startGroup(const Group& group, int base, double extraTurn) {
    poses_.Clear();
    DPKGCPoses::Body held{};
    held.freedom = DPKGCPoses::Held;
    held.turnGroup = -1;
    poses_.AddBody(held);
    const Geo2DMotion drawing = fitWhereTied(group, base);
    const Geo2DMotion fromDrawing = Geo2DInverseMotion(&drawing);
    std::vector<std::pair<int, double>> leaders; // the first body of each turn group, and its turn
    for (const Moved& moved : group.bodies) {
        double turn = 0;
        if (moved.turnGroup >= 0) {
            // The first body of a new turn group leads it and starts as it was drawn, seen from
            // the base. The rest follow at their tied angle, so they start in agreement with each
            // other.
            if (moved.turnGroup == static_cast<int>(leaders.size())) {
                const Geo2DMotion start = Geo2DComposed(fit(moved.body), fromDrawing);
                leaders.push_back({moved.body, std::atan2(start.sin, start.cos) + extraTurn});
            }
            const auto& [leader, leaderTurn] = leaders[moved.turnGroup];
            turn = leaderTurn + (leader == moved.body ? 0 : frameTurn(moved.body, leader));
        } else if (heading_[moved.body] >= 0) {
            turn = frameTurn(moved.body, base);
        }
        addPoseBody(moved.body, Geo2DDirectionOf(turn), fromDrawing, moved.turnGroup);
    }
    for (const Tie& tie : group.ties) {
        const DPKGCFigure::Constraint& distance = constraint(tie.constraint);
        const auto end = [&](int object, int position) {
            return position < 0 ? at(object, base) : inOwnFrame(object, group.bodies[position].body);
        };
        // Positions count the group's bodies from 0 and are -1 for the base, so adding 1 gives the
        // solver's number. Each end is given in the coordinates of its own body.
        poses_.AddConstraint(distance.relation, distance.value, tie.bodies[0] + 1, end(distance.a, tie.bodies[0]),
                             tie.bodies[1] + 1, end(distance.b, tie.bodies[1]));
    }
    return poses_.Solve();
}

// The base may have changed its shape. Where the group is tied to it tells best where that was drawn.
Geo2DMotion DPKGCAssembly::fitWhereTied(const Group& group, int base) const {
    DPKGCFit ends;
    for (const Tie& tie : group.ties)
        for (const int side : {0, 1}) {
            const int object = side ? figure_.constraints[tie.constraint].b : figure_.constraints[tie.constraint].a;
            // Ends on the group's own bodies say nothing about the base. An object of the base
            // that is tied twice counts twice.
            if (tie.bodies[side] >= 0) continue;
            if (figure_.isLine[object])
                ends.AddLine(at(object, base).line, drawn_[object].line, spreadOf(object));
            else
                ends.AddPoint(at(object, base).point, drawn_[object].point);
        }
    const Geo2DMotion whole = fit(base);
    // A single point tells no turn, so the direction of the whole base is handed in as well.
    return ends.count == 0 ? whole : ends.Motion({whole.cos, whole.sin});
}

// A body starts where it was drawn, with the given turn.
void DPKGCAssembly::addPoseBody(int body, const Geo2DDirection& turn, const Geo2DMotion& fromDrawing, int turnGroup) {
    const DPKGCFit sums = frameOf_[body] < 0 ? frameOfObject(body).fit : frames_[frameOf_[body]].fit;
    const bool isLineAlone = size_[body] == 1 && figure_.isLine[body];
    const Geo2DPoint centre = isLineAlone ? middleOf(body) : sums.Centre();
    const Geo2DPoint drawn = isLineAlone ? centre : Geo2DPoint{sums.px / sums.count, sums.py / sums.count};
    const Geo2DPoint start = Geo2DMoved(drawn, fromDrawing);

    DPKGCPoses::Body pose;
    // Turns the body about its centre and puts that centre where it was drawn, so the choice of
    // turn doesn't throw the body aside.
    pose.pose = Geo2DMotionThrough(turn, centre, start);
    pose.centre = start;
    // Sliding along itself doesn't change a line, so a lone one is only moved across.
    pose.freedom = isLineAlone ? DPKGCPoses::AlongNormal : DPKGCPoses::Free;
    pose.turnGroup = turnGroup;
    // A line gives way before the points on it do: these are what the drawing shows.
    constexpr double share = 1e-3;
    const double spread = isLineAlone ? spreadOf(body) : std::hypot(sums.lineDot, sums.lineCross);
    pose.weight = !isLineAlone ? sums.count : spread > 0 ? share : 1;
    const double inertia = isLineAlone ? 0 : sums.Inertia();
    pose.inertia = inertia + share * spread;
    if (spread > 0) {
        // But it doesn't swing round to spare them a short way, where they lie close together.
        constexpr double stiffness = 0.1;
        const double count = isLineAlone ? std::max(1.0, pointsOnLines_[body].count) : sums.count;
        // Adds inertia where the mean squared spread is below the squared spacing. With spacing_
        // 10, no inertia, a spread of 50 and a count of 2, that is 0.1 * (100 - 25) = 7.5; wider
        // bodies get nothing. For a lone line the count is at least 1, which keeps the division
        // valid without points on it.
        pose.inertia += stiffness * std::max(0.0, spacing_ * spacing_ - (inertia + spread) / count);
    }
    if (isLineAlone) pose.normal = drawn_[body].line;
    poses_.AddBody(pose);
}

// Ends a step whatever place returned, so that later steps find the base complete even after a
// failure.
void DPKGCAssembly::settle(Step& step, Placement placement) {
    const bool isGroup = step.form == Form::Poses;
    if (placement != Placement::Done) {
        // Stays where it was drawn, as seen from the base.
        const Geo2DMotion drawing = fit(step.base);
        const Geo2DMotion toBase = Geo2DInverseMotion(&drawing);
        const auto keep = [&](int body) {
            if (size_[body] > 1) {
                // Goes from the part to the drawing by its own fit, then from there to the base.
                frame(body).motion = Geo2DComposed(fit(body), toBase);
                return;
            }
            value_[body] = drawn_[body];
            DPKGCFigure::Transform(value_[body], figure_.isLine[body], toBase);
        };
        if (isGroup)
            for (const Moved& moved : poseSteps_[step.moved].bodies) keep(moved.body);
        else
            keep(step.moved);
        // NotConverged replaces any earlier result, Impossible only Solved. A step still open
        // counts as impossible here.
        if (placement == Placement::NotConverged || result_ == Solved)
            result_ = placement == Placement::NotConverged ? NotConverged : Impossible;
    }
    tieDirections(step);
    if (isGroup)
        for (const Moved& moved : poseSteps_[step.moved].bodies) absorb(step.base, moved.body);
    else
        absorb(step.base, step.moved);
}

// Adds the body to the sums that compare the base with the drawing. It reads the final value or
// motion, so it must come after placing. A part of several objects is added by its sums, moved
// into the base, without visiting its objects again.
void DPKGCAssembly::absorb(int base, int body) {
    DPKGCFit& fit = frame(base).fit;
    if (size_[body] > 1)
        fit.Add(frames_[frameOf_[body]].fit, frames_[frameOf_[body]].motion);
    else if (figure_.isLine[body])
        fit.AddLine(value_[body].line, drawn_[body].line, spreadOf(body));
    else
        fit.AddPoint(value_[body].point, drawn_[body].point, weightOf(body));
}
