/*
 * Adds bodies to a base: first chooses how, then computes where they lie in the frame of the base.
 * Choose picks a closed form when a single body meets the base in one or two suitable constraints,
 * and otherwise files a group whose number the step carries. Try computes a new step and tells
 * whether it leaves something free. Settle records the result, ties directions and lets the base
 * absorb what was added. Replay places and settles again with the present values, so steps have to
 * be replayed in the order in which they were settled.
 */
#include "solver/core/DPKGCMerging.h"

#include "solver/core/Geo2DConstructions.h"

#include <algorithm>

using Relation = DPKGCFigure::Relation;

// The starts lie 360 / 24 = 15 degrees apart. The number is even, so that the last one is the half
// turn.
static constexpr int SampledTurns = 24;

// --- choosing --------------------------------------------------------------------------------------------------------

DPKGCMerging::Step DPKGCMerging::Choose(const std::vector<int>& bodies, int base, const std::vector<int>& inner,
                                        bool closedForms) {
    // Past this line inner[0] is read, so two bodies must come with at least one constraint
    // between them.
    if (!closedForms || bodies.size() != 2 || inner.size() > 2) return choosePoses(bodies, base, inner);
    const int body = bodies[0] == base ? bodies[1] : bodies[0];
    const bool tied = bodies_.heading[body] >= 0 && bodies_.heading[base] >= 0 &&
                      bodies_.directions.AreTied(bodies_.heading[body], bodies_.heading[base]);
    // With one constraint both entries hold the same number, so placePoint can look up both
    // without asking how many there are.
    Step step{Form::Poses, base, body, {inner[0], inner.back()}};

    // For a shift, a constraint counts by what it leaves to it: a circle or a line.
    const auto isToPoint = [&](int number) { return constraint(number).relation == Relation::PointsDistance; };
    // The mixed forms take the circle from the first entry and the line from the second, so a pair
    // given the other way round is swapped.
    if (inner.size() == 2 && !isToPoint(inner[0]) && isToPoint(inner[1]))
        std::swap(step.constraints[0], step.constraints[1]);
    const int points = isToPoint(inner[0]) + (inner.size() == 2 && isToPoint(inner[1]));

    if (bodies_.size[body] > 1) {
        // A part has three freedoms. The tie settles its turn, and two constraints use up the
        // shift. With one constraint, or free to turn, it goes to the poses.
        if (!tied || inner.size() != 2) return choosePoses(bodies, base, inner);
        step.form = points == 2 ? Form::ShiftPP : points == 1 ? Form::ShiftPL : Form::ShiftLL;
    } else if (bodies_.figure.isLine[body]) {
        // A line has two freedoms, direction and offset: tied it needs one constraint, untied two.
        // The comparison sends the other combinations to the poses, such as a tied line with two
        // constraints, which is one too many.
        if (tied != (inner.size() == 1)) return choosePoses(bodies, base, inner);
        step.form = tied ? Form::LineDirected : Form::LinePP;
    } else if (inner.size() == 2) {
        step.form = points == 2 ? Form::PointPP : points == 1 ? Form::PointPL : Form::PointLL;
    } else {
        // One constraint leaves a point movable against a part, which is for the poses to find
        // out. Against a single point or line it is enough to begin a part.
        if (bodies_.size[base] > 1) return choosePoses(bodies, base, inner);
        step.form = points == 1 ? Form::PointAtDistance : Form::PointOnLine;
    }
    return step;
}

DPKGCMerging::Step DPKGCMerging::choosePoses(const std::vector<int>& bodies, int base, const std::vector<int>& inner) {
    // The base stays put and must not be among the moved ones. MakeGroup looks the bodies up by
    // binary search, hence the sorting.
    std::vector<int> moved = bodies;
    std::erase(moved, base);
    std::sort(moved.begin(), moved.end());
    groups_.push_back(MakeGroup(std::move(moved), inner, base));
    // Here moved is an index into groups_, not a body, and the constraints are kept in the ties of
    // the group.
    return {Form::Poses, base, static_cast<int>(groups_.size()) - 1, {-1, -1}};
}

// The bodies are in ascending order. Notes which of them turn together, and where the constraints have their ends.
DPKGCMerging::Group DPKGCMerging::MakeGroup(std::vector<int> bodies, const std::vector<int>& constraints,
                                            int base) const {
    // Turn groups are numbered by first appearance: directions with the roots 7, 7 and 4 give 0, 0
    // and 1. startGroup and tieDirections count along and recognise the first body of a group by
    // that.
    Group group;
    std::vector<int> roots;
    for (const int body : bodies) {
        Moved& moved = group.bodies.emplace_back(Moved{body, -1, -1});
        const int heading = bodies_.heading[body];
        const int baseHeading = base >= 0 ? bodies_.heading[base] : -1;
        // Points have no heading, and what is tied to the base can't turn against it: both keep -1
        // and get no unknown for a turn. Without a base nothing counts as tied to it.
        if (heading < 0 || (baseHeading >= 0 && bodies_.directions.AreTied(heading, baseHeading))) continue;
        const int root = bodies_.directions.Root(heading);
        const auto found = std::find(roots.begin(), roots.end(), root);
        // For a new root this is the size of roots, the next free number. It must be read before
        // the root is added, which may invalidate the iterator.
        moved.turnGroup = static_cast<int>(found - roots.begin());
        if (found == roots.end()) roots.push_back(root);
    }
    const auto positionOf = [&](int object) {
        // An object may lie deep inside a part, so its outermost body is looked up. One that isn't
        // among the bodies gets -1.
        const int body = bodies_.Top(object);
        const auto found = std::lower_bound(bodies.begin(), bodies.end(), body);
        return found != bodies.end() && *found == body ? static_cast<int>(found - bodies.begin()) : -1;
    };
    for (const int number : constraints)
        group.ties.push_back({number, {positionOf(constraint(number).a), positionOf(constraint(number).b)}});
    return group;
}

DPKGCMerging::Placement DPKGCMerging::Try(Step& step) {
    const Placement placement = place(step, true);
    // choosePoses has put the group at the end, so popping it leaves the numbers in earlier steps
    // valid.
    if (placement == Placement::Open && step.form == Form::Poses) groups_.pop_back();
    return placement;
}

// --- placing ---------------------------------------------------------------------------------------------------------

DPKGCMerging::Placement DPKGCMerging::place(const Step& step, bool isNew) {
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
        return placeGroup(groups_[step.moved], step.base, isNew);
    }
    return Placement::Impossible;
}

// Each constraint leaves a circle or a line to the point, and the point is where the two meet, in
// the frame of the base. Where they meet twice, the side is read from the drawing, so that changed
// values don't make the point jump across.
DPKGCMerging::Placement DPKGCMerging::placePoint(const Step& step) {
    const DPKGCFigure::Constraint& first = constraint(step.constraints[0]);
    const DPKGCFigure::Constraint& second = constraint(step.constraints[1]);
    const int a = first.Other(step.moved), b = second.Other(step.moved);
    const DPKPlace first1 = bodies_.At(a, step.base);
    const Geo2DPoint& drawn = bodies_.drawn[step.moved].point;
    Geo2DPoint& out = bodies_.value[step.moved].point;

    // The first two forms begin a part, whose frame still is the drawing.
    if (step.form == Form::PointAtDistance) {
        // From a at (0, 0), a point drawn at (3, 4) with the value 10 has the unit way (0.6, 0.8)
        // and goes to (6, 8). Drawn on top of a it has no direction, and the x axis is taken.
        const Geo2DPoint way = drawn - first1.point;
        const double length = std::hypot(way.x, way.y), r = std::abs(first.value);
        const Geo2DPoint unit = length > Geo2DEpsilon ? Geo2DPoint{way.x / length, way.y / length} : Geo2DPoint{1, 0};
        out = {first1.point.x + r * unit.x, first1.point.y + r * unit.y};
        return Placement::Done;
    }
    if (step.form == Form::PointOnLine) {
        // The distance is signed, and the point goes back along the normal by the excess: drawn at
        // 7 with the value 5, it moves by 2.
        const double excess = Geo2DPointLineDistance(&drawn, &first1.line) - first.value;
        out = {drawn.x - excess * first1.line.cos, drawn.y - excess * first1.line.sin};
        return Placement::Done;
    }

    const DPKPlace second1 = bodies_.At(b, step.base);
    Geo2DResult result;
    if (step.form == Form::PointPP) {
        const int side = Geo2DSideOfPointPP(&drawn, &bodies_.drawn[a].point, &bodies_.drawn[b].point);
        result = Geo2DPointFromPP(&out, &first1.point, &second1.point, first.value, second.value, side, tolerance_);
    } else if (step.form == Form::PointPL) {
        const int side = Geo2DSideOfPointPL(&drawn, &bodies_.drawn[a].point, &bodies_.drawn[b].line);
        result = Geo2DPointFromPL(&out, &first1.point, &second1.line, first.value, second.value, side, tolerance_);
    } else {
        result = Geo2DPointFromLL(&out, &first1.line, &second1.line, first.value, second.value, tolerance_);
        // Two lines without a single crossing are parallel, which counts as open. With a circle
        // just the degenerate case does; a circle that isn't reached is impossible.
        if (result != Geo2DPlaced) return Placement::Open;
    }
    return result == Geo2DPlaced       ? Placement::Done
           : result == Geo2DDegenerate ? Placement::Open
                                       : Placement::Impossible;
}

// The line is end b of its constraints, so the points are read from end a.
DPKGCMerging::Placement DPKGCMerging::placeLine(const Step& step) {
    const DPKGCFigure::Constraint& first = constraint(step.constraints[0]);
    const DPKGCFigure::Constraint& second = constraint(step.constraints[1]);
    const DPKPlace a = bodies_.At(first.a, step.base);
    Geo2DLine& out = bodies_.value[step.moved].line;
    // The heading of the base and the known turn give the normal, so one distance settles the
    // offset: normal (0, 1), point (0, 5) and value 2 give d = 3.
    if (step.form == Form::LineDirected) {
        const double angle =
            bodies_.HeadingAngle(step.base) + bodies_.directions.Turn(bodies_.heading[step.base], step.moved);
        const Geo2DDirection normal = Geo2DDirectionOf(angle);
        Geo2DLineFromDirection(&out, &a.point, &normal, first.value);
        return Placement::Done;
    }
    const DPKPlace b = bodies_.At(second.a, step.base);
    const int side = Geo2DSideOfLinePP(&bodies_.drawn[step.moved].line, &bodies_.drawn[first.a].point,
                                       &bodies_.drawn[second.a].point);
    const Geo2DResult result = Geo2DLineFromPP(&out, &a.point, &b.point, first.value, second.value, side, tolerance_);
    if (result != Geo2DPlaced) return result == Geo2DDegenerate ? Placement::Open : Placement::Impossible;
    return Placement::Done;
}

// A part that can't turn against the base: each constraint leaves to its shift a circle or a line, so the shift is
// found like a point.
DPKGCMerging::Placement DPKGCMerging::placeShift(const Step& step) {
    const int body = step.moved;
    // The turn between the frames is known beforehand. Applying it to the ends of the part first
    // leaves the shift as the one unknown.
    const Geo2DDirection turn = Geo2DDirectionOf(bodies_.FrameTurn(body, step.base));
    const Geo2DMotion turned{0, 0, turn.cos, turn.sin};
    DPKPlace places[2];
    double distances[2];
    Geo2DPoint drawn[2]; // the way between the points of a distance: it tells the side, wherever the parts lie by now
    for (int i = 0; i < 2; ++i) {
        const DPKGCFigure::Constraint& tie = constraint(step.constraints[i]);
        // By now the ends are told apart by where they lie: those of the part come to the base through the part.
        bool aMoves = false;
        // Climbs from the frame that holds a to the outer ones. Meeting body means that a belongs
        // to the part; meeting the base first, or running out of frames, means that it doesn't.
        for (int frame = bodies_.home[tie.a]; frame >= 0 && frame != step.base && !aMoves; frame = bodies_.above[frame])
            aMoves = frame == body;
        DPKPlace own = bodies_.At(aMoves ? tie.a : tie.b, body);
        const DPKPlace other = bodies_.At(aMoves ? tie.b : tie.a, step.base);
        distances[i] = tie.value;
        if (tie.relation == Relation::PointsDistance) {
            // |own + shift - other| = value puts the shift on a circle around other - own. With
            // own turned to (1, 0), other at (4, 0) and the value 2, the centre is (3, 0), and (1,
            // 0) is one possible shift.
            places[i] = other.point - Geo2DMoved(own.point, turned);
            drawn[i] = bodies_.drawn[aMoves ? tie.a : tie.b].point - bodies_.drawn[aMoves ? tie.b : tie.a].point;
        } else if (aMoves) { // n*(p + shift) - d = value
            // The known n*p goes to the other side: n = (0, 1), d = 1, p = (0, 3) and the value 4
            // leave a distance of 1, so the shift has y = 2 and the point ends at y = 5.
            places[i] = other;
            distances[i] -=
                other.line.cos * Geo2DMoved(own.point, turned).x + other.line.sin * Geo2DMoved(own.point, turned).y;
        } else { // n*p - (d + n*shift) = value
            Geo2DApplyToLine(&own.line, &turned);
            // If p lies 7 from the turned line and the value is 5, the line has to go 2 along its
            // normal: the shift lies at 2 from a parallel through the origin. So d becomes zero,
            // but not before this distance has used it.
            distances[i] = Geo2DPointLineDistance(&other.point, &own.line) - tie.value;
            own.line.d = 0;
            places[i] = own;
        }
    }

    // Seen from the first centre, the drawn shift lies at drawn[0] and the second centre at
    // drawn[0] - drawn[1]: ways of (2, 1) and (-3, 1) put that centre at (5, 0).
    const Geo2DPoint origin{}, between = drawn[0] - drawn[1];
    Geo2DPoint shift;
    Geo2DResult result;
    if (step.form == Form::ShiftPP) {
        const int side = Geo2DSideOfPointPP(&drawn[0], &origin, &between);
        result =
            Geo2DPointFromPP(&shift, &places[0].point, &places[1].point, distances[0], distances[1], side, tolerance_);
    } else if (step.form == Form::ShiftPL) {
        const int side = Geo2DSideOfPointPL(&drawn[0], &origin, &bodies_.drawn[constraint(step.constraints[1]).b].line);
        result =
            Geo2DPointFromPL(&shift, &places[0].point, &places[1].line, distances[0], distances[1], side, tolerance_);
    } else {
        result = Geo2DPointFromLL(&shift, &places[0].line, &places[1].line, distances[0], distances[1], tolerance_);
        if (result != Geo2DPlaced) return Placement::Open;
    }
    if (result != Geo2DPlaced) return result == Geo2DDegenerate ? Placement::Open : Placement::Impossible;
    // Reached on success alone; after a failure Settle sets the motion.
    bodies_.FrameOf(body).motion = {shift.x, shift.y, turn.cos, turn.sin};
    return Placement::Done;
}

// Solves for all bodies of a group at once. None of them is written before the solve has converged
// and, for a new step, has proved determined.
DPKGCMerging::Placement DPKGCMerging::placeGroup(const Group& group, int base, bool isNew) {
    // From where the parts lie first. Only when that fails are two parts turned against each other until a start leads
    // to a figure, nearest turns first.
    bool converged = startGroup(group, base, 0);
    // Further starts are tried for a single body that is free to turn. In other cases the first
    // start has to do.
    const bool mayTurn = group.bodies.size() == 1 && group.bodies[0].turnGroup >= 0;
    // The extra turns run +15, -15, +30, -30 degrees and so on, up to +180 for i = 23.
    for (int i = 1; !converged && mayTurn && i < SampledTurns; ++i)
        converged = startGroup(group, base, (i % 2 ? 1 : -1) * ((i + 1) / 2) * 2 * Geo2DPi / SampledTurns);
    if (!converged) return Placement::NotConverged;
    // Asked once, when the step is new; a replay doesn't repeat the question.
    if (isNew && !poses_.IsDetermined()) return Placement::Open;

    for (std::size_t i = 0; i < group.bodies.size(); ++i) {
        const int body = group.bodies[i].body;
        // Pose 0 is the base, so the body at position i has pose i + 1.
        const Geo2DMotion& pose = poses_.Pose(static_cast<int>(i) + 1);
        // A single object is moved from its drawn value itself. For a part the motion of its frame
        // carries all that lies inside.
        if (bodies_.size[body] == 1) {
            bodies_.value[body] = bodies_.drawn[body];
            DPKGCFigure::Transform(bodies_.value[body], bodies_.figure.isLine[body], pose);
        } else {
            bodies_.FrameOf(body).motion = pose;
        }
    }
    return Placement::Done;
}

// Sets the poses up from scratch for each start. The bodies go in by their order in the group,
// because addTies and placeGroup find them by position.
bool DPKGCMerging::startGroup(const Group& group, int base, double extraTurn) {
    beginPoses();
    const Geo2DMotion drawing = fitWhereTied(group, base);
    const Geo2DMotion fromDrawing = Geo2DInverseMotion(&drawing);
    std::vector<std::pair<int, double>> leaders; // the first body of each turn group, and its turn
    for (const Moved& moved : group.bodies) {
        double turn = 0;
        if (moved.turnGroup >= 0) {
            // A number equal to the count of leaders hasn't been met yet, so this body leads its
            // group. The extra turn reaches the others through it.
            if (moved.turnGroup == static_cast<int>(leaders.size())) {
                const Geo2DMotion start = Geo2DComposed(bodies_.Fit(moved.body), fromDrawing);
                leaders.push_back({moved.body, std::atan2(start.sin, start.cos) + extraTurn});
            }
            // One unknown turns the whole group, so the iteration can't correct a difference
            // between its members. Their known turns against the leader must be right from the
            // start.
            const auto& [leader, leaderTurn] = leaders[moved.turnGroup];
            turn = leaderTurn + (leader == moved.body ? 0 : bodies_.FrameTurn(moved.body, leader));
        } else if (bodies_.heading[moved.body] >= 0) {
            turn = bodies_.FrameTurn(moved.body, base);
        }
        addPoseBody(moved.body, Geo2DDirectionOf(turn), fromDrawing, moved.turnGroup);
    }
    addTies(group, base);
    return poses_.Solve();
}

// The base is the first of the poses, and stays.
void DPKGCMerging::beginPoses() {
    poses_.Clear();
    DPKGCPoses::Body held{};
    held.freedom = DPKGCPoses::Held;
    held.turnGroup = -1;
    poses_.AddBody(held);
}

void DPKGCMerging::addTies(const Group& group, int base) {
    // A position plus one is the number of a pose, so -1 becomes the base. Ends there are given in
    // the frame of the base, the others in that of their own body, from which its pose carries
    // them over.
    for (const Tie& tie : group.ties) {
        const DPKGCFigure::Constraint& distance = constraint(tie.constraint);
        const auto end = [&](int object, int position) {
            return position < 0 ? bodies_.At(object, base) : bodies_.InOwnFrame(object, group.bodies[position].body);
        };
        poses_.AddConstraint(distance.relation, distance.value, tie.bodies[0] + 1, end(distance.a, tie.bodies[0]),
                             tie.bodies[1] + 1, end(distance.b, tie.bodies[1]));
    }
}

// The base may have changed its shape. Where the group is tied to it tells best where that was drawn.
Geo2DMotion DPKGCMerging::fitWhereTied(const Group& group, int base) const {
    // Answers the motion from the frame of the base to the drawing, fitted to the ends that lie in
    // the base. One point says nothing of a turn, so the direction of the whole fit goes in too.
    // Without such ends the whole fit is the answer.
    DPKGCFit ends;
    for (const Tie& tie : group.ties)
        for (const int side : {0, 1}) {
            const int object = side ? constraint(tie.constraint).b : constraint(tie.constraint).a;
            if (tie.bodies[side] >= 0) continue;
            if (bodies_.figure.isLine[object])
                ends.AddLine(bodies_.At(object, base).line, bodies_.drawn[object].line, bodies_.SpreadOf(object));
            else
                ends.AddPoint(bodies_.At(object, base).point, bodies_.drawn[object].point);
        }
    const Geo2DMotion whole = bodies_.Fit(base);
    return ends.count == 0 ? whole : ends.Motion({whole.cos, whole.sin});
}

// A body starts where it was drawn, with the given turn.
void DPKGCMerging::addPoseBody(int body, const Geo2DDirection& turn, const Geo2DMotion& fromDrawing, int turnGroup) {
    const DPKGCFit sums =
        bodies_.frameNumber[body] < 0 ? bodies_.FrameOfObject(body).fit : bodies_.frames[bodies_.frameNumber[body]].fit;
    const bool isLineAlone = bodies_.size[body] == 1 && bodies_.figure.isLine[body];
    // The same middle twice, in the body's own frame and in the drawing. For a lone line the two
    // frames are one. Otherwise the count must not be zero.
    const Geo2DPoint centre = isLineAlone ? bodies_.MiddleOf(body) : sums.Centre();
    const Geo2DPoint drawn = isLineAlone ? centre : Geo2DPoint{sums.px / sums.count, sums.py / sums.count};
    const Geo2DPoint start = Geo2DMoved(drawn, fromDrawing);

    DPKGCPoses::Body pose;
    pose.pose = Geo2DMotionThrough(turn, centre, start);
    pose.centre = start;
    // Sliding along itself changes nothing about a line. An unknown for that would keep the group
    // from ever being determined.
    pose.freedom = isLineAlone ? DPKGCPoses::AlongNormal : DPKGCPoses::Free;
    pose.turnGroup = turnGroup;
    // A line gives way before the points on it do: these are what the drawing shows.
    constexpr double share = 1e-3;
    const double spread = isLineAlone ? bodies_.SpreadOf(body) : std::hypot(sums.lineDot, sums.lineCross);
    // A body weighs as much as it has points. A lone line weighs 0.001 when points spread along
    // it, and 1 when none do.
    pose.weight = !isLineAlone ? sums.count : spread > 0 ? share : 1;
    const double inertia = isLineAlone ? 0 : sums.Inertia();
    pose.inertia = inertia + share * spread;
    if (spread > 0) {
        // But it doesn't swing round to spare them a short way, where they lie close together.
        constexpr double stiffness = 0.1;
        const double count = isLineAlone ? std::max(1.0, bodies_.pointsOnLines[body].count) : sums.count;
        // With a spacing of 10 and a mean square of 40 this adds 0.1 * (100 - 40) = 6. From a mean
        // square of 100 on it adds nothing.
        pose.inertia += stiffness * std::max(0.0, bodies_.spacing * bodies_.spacing - (inertia + spread) / count);
    }
    if (isLineAlone) pose.normal = bodies_.drawn[body].line;
    poses_.AddBody(pose);
}

// --- what becomes of it ----------------------------------------------------------------------------------------------

void DPKGCMerging::Settle(Step& step, Placement placement) {
    // A step that failed is absorbed like the others, so that later steps still find the base they
    // were chosen for.
    const bool isGroup = step.form == Form::Poses;
    if (placement != Placement::Done) {
        // Stays where it was drawn, as seen from the base.
        const Geo2DMotion drawing = bodies_.Fit(step.base);
        const Geo2DMotion toBase = Geo2DInverseMotion(&drawing);
        const auto keep = [&](int body) {
            if (bodies_.size[body] > 1) {
                bodies_.FrameOf(body).motion = Geo2DComposed(bodies_.Fit(body), toBase);
                return;
            }
            bodies_.value[body] = bodies_.drawn[body];
            DPKGCFigure::Transform(bodies_.value[body], bodies_.figure.isLine[body], toBase);
        };
        if (isGroup)
            for (const Moved& moved : groups_[step.moved].bodies) keep(moved.body);
        else
            keep(step.moved);
        // NotConverged replaces what was noted before and stays. Other failures, Open included,
        // are noted as Impossible if all went well so far.
        if (placement == Placement::NotConverged || outcome_ == Placement::Done)
            outcome_ = placement == Placement::NotConverged ? placement : Placement::Impossible;
    }
    // Comes before the absorbing, since tie reads size, heading and frame of the moved body as one
    // that stands for itself.
    tieDirections(step);
    if (isGroup)
        for (const Moved& moved : groups_[step.moved].bodies) bodies_.Absorb(step.base, moved.body);
    else
        bodies_.Absorb(step.base, step.moved);
}

// The directions of the base and of what was merged into it are known to each other from now on.
void DPKGCMerging::tieDirections(Step& step) {
    // Of the closed forms this one finds a new direction. The others place a point, which has
    // none, or start from a tied one.
    if (step.form == Form::LinePP) tie(step.base, step.moved, step.link);
    if (step.form != Form::Poses) return;
    int groups = 0;
    for (Moved& moved : groups_[step.moved].bodies) {
        // Passes over bodies tied to the base and groups that have their link: of the turn groups
        // 0, 0, -1, 1 the first and the last body are tied.
        if (moved.turnGroup < groups) continue;
        ++groups;
        tie(step.base, moved.body, moved.link);
    }
}

void DPKGCMerging::tie(int base, int body, int& link) {
    // Both directions are needed in the frame of the base. The value of a lone line is there
    // already; the heading of a part is in its own frame and needs the turn of its motion.
    const double direction = bodies_.size[body] == 1
                                 ? Geo2DAngleOf(bodies_.value[body].line)
                                 : bodies_.HeadingAngle(body) +
                                       std::atan2(bodies_.FrameOf(body).motion.sin, bodies_.FrameOf(body).motion.cos);
    const double turn = direction - bodies_.HeadingAngle(base);
    // On a replay the link exists, and its angle alone is renewed.
    if (link >= 0) return bodies_.directions.SetTurn(link, turn);
    // Asked before the join, after which the class would hold at least two. More than one means
    // that directions elsewhere become tied to the base as well.
    areDirectionsTied_ |= bodies_.directions.ClassSize(bodies_.heading[body]) > 1;
    link = bodies_.directions.Join(bodies_.heading[base], bodies_.heading[body], turn);
}

void DPKGCMerging::LayOut(const Group& group) {
    // The bodies start from the present motions of their frames, and pose 0 stands for the held
    // body.
    beginPoses();
    for (const Moved& moved : group.bodies) {
        const Geo2DMotion& motion = bodies_.FrameOf(moved.body).motion;
        addPoseBody(moved.body, {motion.cos, motion.sin}, {}, moved.turnGroup);
    }
    addTies(group, bodies_.held);
    // Freedom may remain here, so IsDetermined isn't asked. The poses are taken over even without
    // convergence.
    if (!poses_.Solve()) outcome_ = Placement::NotConverged;
    for (std::size_t i = 0; i < group.bodies.size(); ++i)
        bodies_.FrameOf(group.bodies[i].body).motion = poses_.Pose(static_cast<int>(i) + 1);
}
