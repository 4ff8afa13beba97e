/*
 * Turns the drag of a few objects into a numeric problem over the poses of the bodies near them,
 * and writes each solved step back as body motions. The constructor picks the bodies that may
 * move, gathers the objects through which they touch others, and declares unknowns and equations
 * once. A step then loads start values from the current poses, sets the targets, solves, and
 * changes the poses only on success. The frames in parts_ are shared working state: start values
 * are read through them, so some methods set them to other poses for a moment and must put them
 * back.
 */
#include "solver/core/DPKGCDragging.h"

#include "solver/foundation/DPKGroups.h"

#include <algorithm>
#include <cmath>
#include <utility>

using Relation = DPKGCFigure::Relation;

// The order of the steps matters. Roles must be known before constraints are filtered, the ends
// must be noted before unknowns are declared for them, and home_ must be set before noteOutermost,
// which asks whether a body has turned.
DPKGCDragging::DPKGCDragging(DPKGCAssembly& assembly, const std::vector<int>& moved, std::vector<Opening> openings,
                             int reach, double precision, DPKNumericProblem::AbortCallback abort, void* user,
                             const DPKGCDragging* earlier)
    : assembly_(assembly), parts_(assembly.Bodies()), moved_(moved), openings_(std::move(openings)), reach_(reach) {
    const int objects = parts_.figure.ObjectCount();
    topOf_.resize(objects);
    for (int i = 0; i < objects; ++i) topOf_[i] = parts_.Top(i);

    std::vector<int> ties;
    for (int i = 0; i < static_cast<int>(parts_.figure.constraints.size()); ++i) {
        const DPKGCFigure::Constraint& constraint = parts_.figure.constraints[i];
        if (!assembly_.IsSurplus(i) && topOf_[constraint.a] != topOf_[constraint.b]) ties.push_back(i);
    }
    // Kept by spot, not by object, so that dragging one copy of a hinge point marks the point for
    // all its copies.
    isDragged_.assign(parts_.givenObjects, false);
    for (int object : moved_) isDragged_[spotOf(object)] = true;
    findBodies(ties);
    // Between objects of which one may move and neither lies beyond those that stay.
    const auto isPart = [&](int a, int b) {
        const Role first = roles_[topOf_[a]], second = roles_[topOf_[b]];
        return first != Role::Elsewhere && second != Role::Elsewhere && (first != Role::Held || second != Role::Held);
    };
    std::erase_if(ties, [&](int i) { return !isPart(parts_.figure.constraints[i].a, parts_.figure.constraints[i].b); });

    // Must come after the filter above: angles through a body that takes no part would otherwise
    // seem to tie two bodies together, and the one angle that the problem does contain could be
    // dropped.
    dropRepeatedAngles(ties);

    ends_.resize(objects);
    for (int tie : ties) {
        note(parts_.figure.constraints[tie].a);
        note(parts_.figure.constraints[tie].b);
    }
    for (const auto& joint : assembly_.Joints())
        if (isPart(joint.objects[0], joint.objects[1]))
            for (int object : joint.objects) note(object);
    for (int object : moved_) note(object);
    // One pair with a movable body is enough to keep an arc. findBodies links its three points to
    // each other, so the other two are then at least held and can get unknowns.
    std::erase_if(openings_, [&](const Opening& arc) {
        return !isPart(arc.centre, arc.from) && !isPart(arc.centre, arc.to) && !isPart(arc.from, arc.to);
    });
    // Arcs are noted last because note answers true only for a new object: what is collected here
    // are points that no constraint, hinge or dragged object has brought in before.
    std::vector<int> onlyOfArcs;
    for (const Opening& arc : openings_)
        for (int point : {arc.centre, arc.from, arc.to})
            if (note(point)) onlyOfArcs.push_back(point);
    // Has to run while Role::Body still means any movable body, since it tests for that role;
    // further down the role is narrowed to bodies with a pose of their own among the unknowns.
    const std::vector<int> resting = findRestingPoints(ties);

    // A drag that is taken over from an earlier one keeps that one's beginning, so turns are still
    // measured from where the user started and not from where the reach was changed.
    home_ = earlier ? earlier->home_ : motions();
    noteOutermost();

    // An upper bound: four unknowns for a pose and three for an end, though a point needs two and
    // a shared hinge point is declared once. A body with two points and a line counts 13 and needs
    // at most 11.
    std::size_t capacity = 0;
    for (int body : bodies_) {
        capacity += 4 + 3 * ends_[body].size();
        const auto isLine = [&](int object) { return parts_.figure.isLine[object] != 0; };
        // Two points fix the pose of a merged body, so it can do as a bar with a single distance.
        // A third end, or a line among the ends, needs the pose itself as unknowns.
        if (parts_.size[body] > 1 &&
            (ends_[body].size() > 2 || std::any_of(ends_[body].begin(), ends_[body].end(), isLine)))
            roles_[body] = Role::Body;
        else
            roles_[body] = parts_.size[body] > 1 ? Role::Bar : Role::Alone;
    }
    for (int body : heldBodies_) capacity += 3 * ends_[body].size();
    problem_ = std::make_unique<DPKNumericProblem>(static_cast<unsigned>(capacity), precision, abort, user);
    declare();
    addConstraints(ties);
    for (const auto& [centre, from, to, least, size] : openings_)
        problem_->KeepOpen(pointAt(centre), pointAt(from), pointAt(to), least, size);
    for (const int point : onlyOfArcs)
        for (const int coordinate : {pointAt(point).x, pointAt(point).y}) problem_->SetDerived(coordinate);
    for (const int point : resting) problem_->SetResting(pointAt(point));

    // Lets Undo work before the first step, and gives beginAtHome the poses to return to.
    before_ = motions();
    if (earlier) beginAtHome();
}

std::vector<Geo2DMotion> DPKGCDragging::motions() const {
    std::vector<Geo2DMotion> motions;
    for (const DPKGCBodies::Frame& frame : parts_.frames) motions.push_back(frame.motion);
    return motions;
}

// Motions are matched by frame number, so a saved list fits only as long as the frames keep their
// order.
void DPKGCDragging::goTo(const std::vector<Geo2DMotion>& motions) {
    for (std::size_t i = 0; i < motions.size(); ++i) parts_.frames[i].motion = motions[i];
}

void DPKGCDragging::Undo() { goTo(before_); }

// The problem learns where the drag began through its start values, and these are read from the
// frames. So the frames go home for a moment and then back; the next step loads its own start
// values again.
void DPKGCDragging::beginAtHome() {
    goTo(home_);
    setStart();
    problem_->BeginDragHere();
    goTo(before_);
}

// What the earlier one remembers is seen from its own unknowns.
void DPKGCDragging::GoOnFrom(const DPKGCDragging& earlier) {
    // The two problems number their unknowns differently, so each remembered place is translated
    // by way of the poses: the earlier one writes it to the shared frames, and setStart reads it
    // back in this one's numbering. Both must therefore work on the same assembly. The frames are
    // reset after each place because a body with one end keeps the turn it finds, which would
    // otherwise come from the place before.
    std::vector<DPKEPDragMemory::Place> way = earlier.problem_->Way();
    for (DPKEPDragMemory::Place& place : way) {
        earlier.take(place.values);
        setStart();
        place.values = problem_->StartValues();
        goTo(before_);
    }
    // The loop leaves the last remembered place in the start values; this brings back the present
    // one.
    setStart();
    problem_->SetWay(std::move(way));
}

// One angle tells how two bodies are turned, however many of their lines have one. What is held is one body.
void DPKGCDragging::dropRepeatedAngles(std::vector<int>& ties) const {
    // Bodies whose turns are already tied form one group. With angles between A and B and between
    // B and C, one between A and C joins nothing new and is dropped. The held bodies are one group
    // from the start, so a body keeps a single angle to all of them.
    DPKGroups turnedTogether(parts_.figure.ObjectCount());
    for (int body : heldBodies_) turnedTogether.Join(body, heldBodies_.front());
    std::erase_if(ties, [&](int number) {
        const DPKGCFigure::Constraint& tie = parts_.figure.constraints[number];
        if (tie.relation != Relation::LinesAngle) return false;
        const int a = turnedTogether.Find(topOf_[tie.a]), b = turnedTogether.Find(topOf_[tie.b]);
        if (a != b) turnedTogether.Join(a, b);
        return a == b;
    });
}

// The dragged bodies, what may have to follow them, and what these are tied to.
void DPKGCDragging::findBodies(const std::vector<int>& ties) {
    const int objects = parts_.figure.ObjectCount(), held = parts_.held;
    std::vector<std::pair<int, int>> links;
    const auto link = [&](int a, int b) {
        // The fixed body passes no reach on. Otherwise two parts that are tied only to it would
        // count as neighbours, though neither can push the other through it.
        if (topOf_[a] == held || topOf_[b] == held) return;
        links.emplace_back(topOf_[a], topOf_[b]);
        links.emplace_back(topOf_[b], topOf_[a]);
    };
    for (int tie : ties) link(parts_.figure.constraints[tie].a, parts_.figure.constraints[tie].b);
    for (const auto& joint : assembly_.Joints()) link(joint.objects[0], joint.objects[1]);
    for (const Opening& arc : openings_) {
        link(arc.centre, arc.from);
        link(arc.centre, arc.to);
        link(arc.from, arc.to);
    }
    // Sorting puts the neighbours of a body side by side, where the binary search below finds the
    // first of them.
    std::sort(links.begin(), links.end());

    roles_.assign(objects, Role::Elsewhere);
    if (held >= 0) {
        roles_[held] = Role::Held;
        heldBodies_.push_back(held);
    }
    // The first role stays. So repeated links and several dragged objects on one body enter it
    // once, and a body that was reached as movable isn't held later.
    const auto enter = [&](int body, Role role, std::vector<int>& bodies) {
        if (roles_[body] != Role::Elsewhere) return;
        roles_[body] = role;
        bodies.push_back(body);
    };
    for (int object : moved_) enter(topOf_[object], Role::Body, bodies_);
    std::size_t next = 0;
    // Goes outwards ring by ring; end is fixed before a ring is walked because bodies_ grows
    // meanwhile. The extra round moves nothing but holds what lies just beyond. With a reach of 1
    // and a chain A-B-C dragged at A, B may move and C is held.
    for (int distance = 1; distance <= reach_ + 1 && next < bodies_.size(); ++distance)
        for (const std::size_t end = bodies_.size(); next < end; ++next) {
            auto neighbour = std::lower_bound(links.begin(), links.end(), std::pair(bodies_[next], 0));
            for (; neighbour != links.end() && neighbour->first == bodies_[next]; ++neighbour)
                if (distance <= reach_)
                    enter(neighbour->second, Role::Body, bodies_);
                else
                    enter(neighbour->second, Role::Held, heldBodies_);
        }
    // The fixed body is in the list whenever there is one, so only further entries mean that the
    // reach has cut something off.
    reachesAll_ = heldBodies_.size() == (held >= 0 ? 1u : 0u);
}

// A line gives way before the points on it do: who drags one end of it doesn't mean the other. One of these points may
// be one body with the line. Where much may move, the attempt costs more than it brings.
std::vector<int> DPKGCDragging::findRestingPoints(const std::vector<int>& ties) {
    constexpr std::size_t mostBodies = 100;
    if (bodies_.size() > mostBodies) return {};
    std::vector<int> resting;
    const auto rest = [&](int point) {
        if (!isDragged_[spotOf(point)]) resting.push_back(point);
    };
    for (int number : ties)
        if (const auto& tie = parts_.figure.constraints[number];
            tie.relation == Relation::PointLineDistance && tie.value == 0)
            rest(tie.a);
    // The other kind is a point that shares a body of two with a line, where the line was noted
    // first. No constraint names such a point, so it must be noted here to get unknowns before it
    // can be marked as resting.
    for (int object = 0; object < static_cast<int>(topOf_.size()); ++object) {
        const int body = topOf_[object];
        if (parts_.figure.isLine[object] || parts_.size[body] != 2 || roles_[body] != Role::Body ||
            ends_[body].empty() || !parts_.figure.isLine[ends_[body][0]])
            continue;
        note(object);
        rest(object);
    }
    return resting;
}

// False when it has been noted before.
bool DPKGCDragging::note(int object) {
    std::vector<int>& ends = ends_[topOf_[object]];
    if (std::find(ends.begin(), ends.end(), object) != ends.end()) return false;
    // The order is kept and matters: take places a bar or a lone object by its first end.
    ends.push_back(object);
    return true;
}

// Since the drag began.
bool DPKGCDragging::isTurned(int body) const {
    // Comparing cosine and sine avoids any wrapping of angles. For small turns the value is the
    // angle itself in radians; half a turn gives 2.
    constexpr double slightly = 1e-9;
    const Geo2DMotion &now = parts_.FrameOf(body).motion, &home = home_[parts_.frameNumber[body]];
    return std::hypot(now.cos - home.cos, now.sin - home.sin) > slightly;
}

// Of a body also the point that its turns send farthest takes part: or no step would heed how far that goes.
void DPKGCDragging::noteOutermost() {
    struct Outermost {
        int pivot = -1, point = -1;
        double distance = 0;
    };
    std::vector<Outermost> found(ends_.size());
    const auto look = [&](int object) {
        Outermost& outermost = found[topOf_[object]];
        if (parts_.figure.isLine[object] || parts_.isAuxiliary[object]) return;
        if (outermost.pivot < 0) outermost.pivot = object;
        const Geo2DPoint pivot = placeOf(outermost.pivot).point, place = placeOf(object).point;
        constexpr double clearly = 1.01;
        // A point replaces the farthest so far only when it is over one percent farther: after
        // 100, one at 100.5 is passed over and one at 102 is taken. As the ends are looked at
        // first, a point that already takes part wins over others about as far away, and the
        // problem doesn't grow.
        if (const double distance = Geo2DPointsDistance(&pivot, &place); distance > clearly * outermost.distance)
            outermost = {outermost.pivot, object, distance};
    };
    for (const int body : bodies_) std::ranges::for_each(ends_[body], look);
    // Only movable bodies have got a pivot by now, so the inside of held ones is passed over.
    for (int object = 0; object < parts_.givenObjects; ++object)
        if (found[topOf_[object]].pivot >= 0) look(object);
    // Held by one point, it would keep its turn.
    const auto turns = [this](int body) { return ends_[body].size() > 1 || isTurned(body); };
    // A body with one end that has turned since the drag began gets a second one, since with one
    // alone take could shift it but not turn it back.
    for (const int body : bodies_)
        if (found[body].point >= 0 && turns(body)) note(found[body].point);
}

// Copies of a point at a hinge are one unknown.
int DPKGCDragging::spotOf(int object) const {
    // Numbers from givenObjects on belong to added objects: with 10 given ones, object 12 is
    // looked up as original[2].
    return object < parts_.givenObjects ? object : parts_.original[object - parts_.givenObjects];
}

// Holds only after declare and for objects that were noted; for others the first index is -1.
EPPointIndices DPKGCDragging::pointAt(int object) const {
    const int first = firstUnknown_[spotOf(object)];
    return {first, first + 1};
}

EPLineIndices DPKGCDragging::lineAt(int object) const {
    const int first = firstUnknown_[object];
    return {first, first + 1, first + 2};
}

DPKPlace DPKGCDragging::placeOf(int object) const { return parts_.Solved(object); }

void DPKGCDragging::declare() {
    firstUnknown_.assign(parts_.figure.ObjectCount(), -1);
    firstMotion_.assign(parts_.figure.ObjectCount(), -1);
    const auto declareEnds = [&](int body) {
        for (int object : ends_[body]) {
            int& first = firstUnknown_[spotOf(object)];
            const bool isNew = first < 0;
            if (isNew) {
                first = static_cast<int>(problem_->VariableCount());
                unknowns_.push_back({object, first});
                for (int i = parts_.figure.isLine[object] ? 3 : 2; i > 0; --i) problem_->AddVariable();
                if (parts_.figure.isLine[object]) {
                    const Geo2DPoint middle = parts_.MiddleOf(object);
                    problem_->AddLine(lineAt(object), middle.x, middle.y);
                }
            }
            // Fixing stands outside the test for new unknowns, so a spot that is already declared
            // is fixed too when a held body has it.
            if (roles_[body] != Role::Held) continue;
            const DPKPlace place = placeOf(object);
            if (parts_.figure.isLine[object]) {
                problem_->FixVariable(first, place.line.sin);
                problem_->FixVariable(first + 1, place.line.cos);
                problem_->FixVariable(first + 2, place.line.d);
            } else {
                problem_->FixVariable(first, place.point.x);
                problem_->FixVariable(first + 1, place.point.y);
            }
        }
    };
    // Held bodies go first, so a hinge point between a held and a movable body is recorded by its
    // copy in the held one, and its start value comes from there.
    for (int body : heldBodies_) declareEnds(body);
    for (int body : bodies_) declareEnds(body);
    for (int body : bodies_) {
        if (roles_[body] != Role::Body) continue;
        const int first = firstMotion_[body] = static_cast<int>(problem_->VariableCount());
        for (int i = 0; i < 4; ++i) problem_->AddVariable();
        problem_->AddBody({first, first + 1, first + 2, first + 3}, 0, 0); // its own places are seen from its middle
    }
}

void DPKGCDragging::addConstraints(const std::vector<int>& ties) {
    for (int number : ties) {
        const DPKGCFigure::Constraint& tie = parts_.figure.constraints[number];
        // A distance between points loses its sign, while one from a line keeps it, as it tells
        // the side. An angle goes in as sine and cosine, so whole turns make no difference.
        if (tie.relation == Relation::PointsDistance)
            problem_->AddPointsDistanceEquation(pointAt(tie.a), pointAt(tie.b), EPOperand::Known(std::abs(tie.value)));
        else if (tie.relation == Relation::PointLineDistance)
            problem_->AddPointLineDistanceEquation(pointAt(tie.a), lineAt(tie.b), EPOperand::Known(tie.value));
        else
            problem_->AddLinesAngleEquations(lineAt(tie.a), lineAt(tie.b), EPOperand::Known(std::sin(tie.value)),
                                             EPOperand::Known(std::cos(tie.value)));
    }
    for (int body : bodies_) {
        const std::vector<int>& ends = ends_[body];
        // With one end no equation is needed: the body just follows that point.
        if (roles_[body] == Role::Bar && ends.size() == 2) {
            const DPKPlace a = parts_.At(ends[0], body), b = parts_.At(ends[1], body);
            problem_->AddPointsDistanceEquation(pointAt(ends[0]), pointAt(ends[1]),
                                                EPOperand::Known(Geo2DPointsDistance(&a.point, &b.point)));
        }
        if (roles_[body] != Role::Body) continue;
        const int first = firstMotion_[body];
        const EPMotionIndices frame{first, first + 1, first + 2, first + 3};
        const Geo2DPoint middle = middleOf(body);
        for (int object : ends) {
            DPKPlace own = parts_.At(object, body);
            // Shifts the place to the body's middle: with the middle at (100, 20), a point at
            // (105, 20) goes in as (5, 0). setStart and take must allow for the same shift.
            DPKGCFigure::Transform(own, parts_.figure.isLine[object], Geo2DMotion{-middle.x, -middle.y, 1, 0});
            if (parts_.figure.isLine[object])
                problem_->AddLinePlacement(lineAt(object), own.line.cos, own.line.sin, own.line.d, frame);
            else
                problem_->AddPointPlacement(pointAt(object), own.point.x, own.point.y, frame);
        }
    }
}

Geo2DPoint DPKGCDragging::middleOf(int body) const { return parts_.FrameOf(body).fit.Centre(); }

void DPKGCDragging::setStart() {
    const auto set = [&](int first, std::initializer_list<double> values) {
        for (double value : values) problem_->SetStartValue(first++, value);
    };
    // Reads the poses in the frames as they are now, so callers that want other start values set
    // the frames first.
    for (const Unknown& unknown : unknowns_) {
        const DPKPlace place = placeOf(unknown.object);
        if (parts_.figure.isLine[unknown.object])
            set(unknown.first, {place.line.sin, place.line.cos, place.line.d});
        else
            set(unknown.first, {place.point.x, place.point.y});
    }
    for (int body : bodies_) {
        if (firstMotion_[body] < 0) continue;
        const Geo2DPoint middle = middleOf(body);
        // The unknown shift is where the middle lies, not the body's own origin: an unturned body
        // shifted by (3, 0) with its middle at (100, 20) starts at (103, 20).
        const Geo2DMotion motion = Geo2DComposed({middle.x, middle.y, 1, 0}, parts_.FrameOf(body).motion);
        set(firstMotion_[body], {motion.tx, motion.ty, motion.sin, motion.cos});
    }
}

DPKNumericProblem::Result DPKGCDragging::Move(const std::vector<DPKPlace>& targets) {
    // Saved before solving, so that Undo leads back to here whether or not the step succeeds.
    before_ = motions();
    setStart();
    bool anyMoves = false;
    for (std::size_t i = 0; i < moved_.size(); ++i) {
        // Objects on a held body have fixed unknowns and can't follow a target. If that goes for
        // all of them, the step counts as solved and nothing changes.
        if (roles_[topOf_[moved_[i]]] == Role::Held) continue;
        anyMoves = true;
        const int first = firstUnknown_[spotOf(moved_[i])];
        const Geo2DPoint& origin = parts_.origin;
        if (parts_.figure.isLine[moved_[i]]) {
            const Geo2DLine& line = targets[i].line;
            problem_->SetTarget(first, line.sin);
            problem_->SetTarget(first + 1, line.cos);
            // Poses are relative to the origin of the parts, so the line's distance loses the
            // origin's share along its normal. With the origin at (100, 0), the line x = 105 gets
            // the distance 5.
            problem_->SetTarget(first + 2, line.d - line.cos * origin.x - line.sin * origin.y);
        } else {
            problem_->SetTarget(first, targets[i].point.x - origin.x);
            problem_->SetTarget(first + 1, targets[i].point.y - origin.y);
        }
    }
    if (!anyMoves) return DPKNumericProblem::Solved;
    DPKNumericProblem::Result result = reachesAll_ ? problem_->SolveWithObjective() : problem_->ReachTargets();
    // Must be asked before take, because it compares the solution with the places in the frames.
    // The answer makes a solved step fail, so that the caller can try a longer reach.
    if (result == DPKNumericProblem::Solved && !reachesAll_ && isStretched()) result = DPKNumericProblem::NotConverged;
    if (result == DPKNumericProblem::Solved) {
        take(problem_->Solution());
        problem_->NoteStep();
    }
    return result;
}

// Whether something would go much further than what is dragged: then more had better move, each by less. What comes
// home (DPKEPDragStep) counts from there.
bool DPKGCDragging::isStretched() const {
    // If the dragged point goes 3, another point may go up to 6. Undragged lines aren't measured,
    // and when no dragged object has shifted, as when a line only turns about the origin, nothing
    // counts as stretched.
    constexpr double most = 2;
    double dragged = 0, following = 0;
    for (const auto& [object, first] : unknowns_) {
        const DPKPlace drawn = placeOf(object);
        const auto wayFrom = [&](double x, double y) {
            return std::hypot(problem_->Solution(first) - x, problem_->Solution(first + 1) - y);
        };
        if (parts_.figure.isLine[object]) {
            if (isDragged_[spotOf(object)])
                dragged = std::max(dragged, std::abs(problem_->Solution(first + 2) - drawn.line.d));
        } else if (isDragged_[spotOf(object)]) {
            dragged = std::max(dragged, wayFrom(drawn.point.x, drawn.point.y));
        } else {
            following = std::max(following, wayFrom(problem_->StartValue(first), problem_->StartValue(first + 1)));
        }
    }
    return dragged > 0 && following > most * dragged;
}

// Changes the poses although it is const, since parts_ is a reference to the assembly's own
// bodies.
void DPKGCDragging::take(const std::vector<double>& values) const {
    const auto point = [&](int object) {
        const EPPointIndices at = pointAt(object);
        return Geo2DPoint{values[at.x], values[at.y]};
    };
    for (int body : bodies_) {
        Geo2DMotion& motion = parts_.FrameOf(body).motion;
        const std::vector<int>& ends = ends_[body];
        if (roles_[body] == Role::Body) {
            const int first = firstMotion_[body];
            // The unknowns have the sine before the cosine, a motion the other way round, hence
            // the crossed indices.
            motion = {values[first], values[first + 1], values[first + 3], values[first + 2]};
            // The solver meets the unit length of cosine and sine only within its precision;
            // without this, bodies would slowly change size over many steps.
            Geo2DNormaliseMotion(&motion);
            const Geo2DPoint middle = middleOf(body);
            motion = Geo2DComposed({-middle.x, -middle.y, 1, 0}, motion);
        } else if (ends.empty()) {
            continue;
        } else if (parts_.figure.isLine[ends[0]]) {
            // A line alone: only where it lies counts.
            const EPLineIndices at = lineAt(ends[0]);
            const Geo2DLine line{{values[at.cos], values[at.sin]}, values[at.dist]};
            const Geo2DLine own = parts_.value[body].line;
            // The feet of the perpendiculars from the origin are matched, which settles the shift
            // along the line that its unknowns leave open.
            const Geo2DPoint from{own.cos * own.d, own.sin * own.d}, to{line.cos * line.d, line.sin * line.d};
            Geo2DMotionFromFrames(&from, &own, &to, &line, &motion);
            Geo2DNormaliseMotion(&motion);
        } else {
            // With two points the turn follows from them, with one it stays.
            const Geo2DPoint to = point(ends[0]);
            if (ends.size() == 2) {
                const DPKPlace a = parts_.At(ends[0], body), b = parts_.At(ends[1], body);
                const Geo2DPoint other = point(ends[1]);
                // Two points that coincide give no direction, so the turn stays as it was.
                if (Geo2DPointsDistance(&a.point, &b.point) > Geo2DEpsilon)
                    Geo2DMotionFromPointPairs(&a.point, &b.point, &to, &other, &motion);
                Geo2DNormaliseMotion(&motion);
            }
            // Reads the place under the motion just written, turn included, and shifts by what is
            // left. The first end thus lands on its solved place, and any small error in the bar's
            // length falls on the second.
            const Geo2DPoint now = placeOf(ends[0]).point;
            motion.tx += to.x - now.x;
            motion.ty += to.y - now.y;
        }
    }
}
