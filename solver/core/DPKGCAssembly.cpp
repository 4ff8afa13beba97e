#include "solver/core/DPKGCAssembly.h"

#include "solver/core/DPKGCFlow.h"
#include "solver/core/DPKGCHinges.h"
#include "solver/core/DPKGCSurplus.h"
#include "solver/core/Geo2DConstructions.h"

#include <algorithm>
#include <numeric>
#include <tuple>
#include <utility>

namespace {

using Relation = DPKGCFigure::Relation;

constexpr int SampledTurns = 24;

double angleOf(const Geo2DDirection& direction) { return std::atan2(direction.sin, direction.cos); }
Geo2DDirection directionOf(double angle) { return {std::cos(angle), std::sin(angle)}; }
Geo2DPoint operator-(const Geo2DPoint& a, const Geo2DPoint& b) { return {a.x - b.x, a.y - b.y}; }

Geo2DPoint moved(Geo2DPoint point, const Geo2DMotion& motion) { return *Geo2DApplyToPoint(&point, &motion); }

void transform(DPKValues& value, bool isLine, const Geo2DMotion& motion) {
    if (isLine)
        Geo2DApplyToLine(&value.line, &motion);
    else
        Geo2DApplyToPoint(&value.point, &motion);
}

Geo2DMotion compose(Geo2DMotion first, const Geo2DMotion& second) { return *Geo2DComposeMotion(&first, &second); }

// The motion with the given turn that carries one point onto another.
Geo2DMotion motionThrough(const Geo2DDirection& turn, const Geo2DPoint& from, const Geo2DPoint& to) {
    return {to.x - turn.cos * from.x + turn.sin * from.y, to.y - turn.sin * from.x - turn.cos * from.y, turn.cos,
            turn.sin};
}

} // namespace

// What only building needs.
struct DPKGCAssembly::Building {
    Building(const std::vector<char>& isLine, const DPKGCDirections& directions)
        : flow(isLine, directions), mark(isLine.size(), 0) {}

    DPKGCFlow flow;
    std::vector<int> constraintOf; // by edge
    std::vector<int> open;         // edges that may show a larger rigid part
    std::vector<int> mark;
    int stamp = 0;
    std::vector<int> kept; // constraints that depend on others only in the present figure
    std::vector<int> rigid, inner, detached;
    bool directionsTied = false; // of bodies elsewhere, too
};

DPKGCAssembly::DPKGCAssembly(DPKGCFigure figure, double tolerance, Options options)
    : givenObjects_(figure.ObjectCount()), tolerance_(tolerance), closedForms_(options.closedForms), directions_(0) {
    if (options.cutHinges) {
        DPKGCHinges cut(std::move(figure));
        figure_ = std::move(cut.figure);
        original_ = std::move(cut.original);
    } else {
        figure_ = std::move(figure);
    }

    const int constraints = static_cast<int>(figure_.constraints.size());
    surplus_.assign(constraints, 0);
    involved_.assign(constraints, 0);
    build();
    // Every constraint found its use in placing something: then none can be surplus.
    if (!maySurplusHide_) return;
    const DPKGCSurplus surplus(figure_);
    if (!surplus.IsAnySurplus()) return;
    for (int i = 0; i < constraints; ++i) {
        surplus_[i] = surplus.IsSurplus(i);
        involved_[i] = surplus.IsInvolved(i);
    }
    build();
}

DPKGCAssembly::~DPKGCAssembly() = default;

// ---------------------------------------------------------------------------------------------------- building

void DPKGCAssembly::build() {
    const int objects = figure_.ObjectCount();
    steps_.clear();
    poseSteps_.clear();
    groups_.clear();
    components_.clear();
    joints_.clear();
    topBodies_.clear();
    directions_ = DPKGCDirections(objects);
    DPKGCTieBodies(figure_, directions_);
    angleLinks_.assign(figure_.constraints.size(), -1);
    for (std::size_t i = 0; i < figure_.constraints.size(); ++i) {
        const DPKGCFigure::Constraint& angle = figure_.constraints[i];
        if (angle.relation != Relation::LinesAngle || surplus_[i]) continue;
        angleLinks_[i] = directions_.Join(angle.a, angle.b, angle.value);
        maySurplusHide_ |= angleLinks_[i] < 0;
    }

    building_ = std::make_unique<Building>(figure_.isLine, directions_);
    DPKGCFlow& flow = building_->flow;
    DPKGCMergeBodies(figure_, flow);
    first_.resize(objects);
    size_.assign(objects, 0);
    for (int i = 0; i < objects; ++i) ++size_[first_[i] = flow.Body(i)];
    home_ = first_;
    above_.assign(objects, -1);
    heading_.resize(objects);
    for (int i = 0; i < objects; ++i) heading_[i] = flow.Heading(i);
    for (const DPKGCFigure::Membership& member : figure_.memberships)
        if (member.body == figure_.heldBody) held_ = first_[member.object];

    begin(std::vector<DPKValues>(figure_.drawn.begin(), figure_.drawn.begin() + givenObjects_));
    for (int i = 0; i < static_cast<int>(figure_.constraints.size()); ++i)
        if (!surplus_[i] && figure_.constraints[i].relation != Relation::LinesAngle) enter(i);
    sweep();
    collectGroups();
    building_.reset();
}

void DPKGCAssembly::enter(int number) {
    DPKGCFlow& flow = building_->flow;
    const int edge = flow.AddEdge(constraint(number).a, constraint(number).b);
    building_->constraintOf.push_back(number);
    const int units = 1 + DPKGCFlow::RigidFreedom;
    const int found = flow.Find(edge, units + 1);
    if (found < units) {
        flow.Drop(edge);
        surplus_[number] = involved_[number] = maySurplusHide_ = true;
        return;
    }
    flow.Take(edge);
    if (found > units) return;
    building_->rigid = flow.Reached();
    if (merge(building_->rigid)) {
        grow();
    } else {
        // Counted as rigid, but something can still move: what was entered last depends on the others, here at least.
        flow.Drop(edge);
        surplus_[number] = involved_[number] = maySurplusHide_ = true;
        building_->kept.push_back(number);
    }
}

// A new part may complete larger ones. Only edges of what it absorbed can show them.
void DPKGCAssembly::grow() {
    DPKGCFlow& flow = building_->flow;
    std::vector<int>& open = building_->open;
    while (!open.empty()) {
        const int edge = open.back();
        open.pop_back();
        if (flow.IsInner(edge) || flow.Find(edge, DPKGCFlow::RigidFreedom + 1) > DPKGCFlow::RigidFreedom) continue;
        building_->rigid = flow.Reached();
        merge(building_->rigid);
    }
}

// Directions that were tied on the way may have made parts rigid anywhere.
void DPKGCAssembly::sweep() {
    while (std::exchange(building_->directionsTied, false)) {
        for (int edge = 0; edge < building_->flow.EdgeCount(); ++edge) {
            building_->open.push_back(edge);
            grow();
        }
    }
}

int DPKGCAssembly::chooseBase(const std::vector<int>& bodies) const {
    const auto rank = [&](int body) { return std::tuple(body == held_, size_[body], figure_.isLine[body], -body); };
    return *std::max_element(bodies.begin(), bodies.end(), [&](int a, int b) { return rank(a) < rank(b); });
}

bool DPKGCAssembly::merge(const std::vector<int>& bodies) {
    DPKGCFlow& flow = building_->flow;
    if (bodies.size() < 2) return false;
    const int base = chooseBase(bodies);
    const int stamp = ++building_->stamp;
    for (int body : bodies) building_->mark[body] = stamp;

    std::vector<int>&inner = building_->inner, &detached = building_->detached;
    inner.clear();
    const std::size_t openBefore = building_->open.size();
    for (int body : bodies) {
        if (body == base) continue;
        flow.ForEachEdge(body, [&](int edge) {
            const int other = flow.End(edge, 0) == body ? flow.End(edge, 1) : flow.End(edge, 0);
            if (building_->mark[other] != stamp)
                building_->open.push_back(edge);
            else if (other == base || body < other)
                inner.push_back(building_->constraintOf[edge]);
        });
    }
    std::sort(inner.begin(), inner.end());
    maySurplusHide_ |= static_cast<int>(inner.size()) > freedomBetween(bodies);

    Step step = chooseStep(bodies, base, inner);
    flow.Detach(bodies, detached);
    const Placement placement = place(step);
    if (placement == Placement::Open) {
        for (int edge : detached)
            if (flow.Find(edge, 1) == 1) flow.Take(edge);
        if (step.form == Form::Poses) poseSteps_.pop_back();
        building_->open.resize(openBefore);
        return false;
    }
    if (heading_[base] < 0) heading_[base] = base;
    settle(step, placement);
    steps_.push_back(step);
    for (int body : bodies) {
        if (body == base) continue;
        if (size_[body] == 1)
            home_[body] = base;
        else
            above_[body] = base;
        size_[base] += size_[body];
    }
    flow.Merge(bodies, base, heading_[base], detached);
    return true;
}

// How many constraints it takes to make the bodies one.
int DPKGCAssembly::freedomBetween(const std::vector<int>& bodies) const {
    int freedom = -DPKGCFlow::RigidFreedom;
    for (std::size_t i = 0; i < bodies.size(); ++i) {
        const int heading = heading_[bodies[i]];
        freedom += size_[bodies[i]] == 1 && figure_.isLine[bodies[i]] ? 1 : 2;
        if (heading < 0) continue;
        const bool isTied = std::any_of(bodies.begin(), bodies.begin() + i, [&](int other) {
            return heading_[other] >= 0 && directions_.AreTied(heading_[other], heading);
        });
        freedom += !isTied;
    }
    return freedom;
}

DPKGCAssembly::Step DPKGCAssembly::chooseStep(const std::vector<int>& bodies, int base, const std::vector<int>& inner) {
    if (!closedForms_ || bodies.size() != 2 || inner.size() > 2) return posesStep(bodies, base, inner);
    const int body = bodies[0] == base ? bodies[1] : bodies[0];
    const bool tied = heading_[body] >= 0 && heading_[base] >= 0 && directions_.AreTied(heading_[body], heading_[base]);
    Step step{Form::Poses, base, body, {inner[0], inner.back()}};

    // For a shift, a constraint counts by what it leaves to it: a circle or a line.
    const auto isToPoint = [&](int number) { return constraint(number).relation == Relation::PointsDistance; };
    if (inner.size() == 2 && !isToPoint(inner[0]) && isToPoint(inner[1]))
        std::swap(step.constraints[0], step.constraints[1]);
    const int points = isToPoint(inner[0]) + (inner.size() == 2 && isToPoint(inner[1]));

    if (size_[body] > 1) {
        if (!tied || inner.size() != 2) return posesStep(bodies, base, inner);
        step.form = points == 2 ? Form::ShiftPP : points == 1 ? Form::ShiftPL : Form::ShiftLL;
    } else if (figure_.isLine[body]) {
        if (tied != (inner.size() == 1)) return posesStep(bodies, base, inner);
        step.form = tied ? Form::LineDirected : Form::LinePP;
    } else if (inner.size() == 2) {
        step.form = points == 2 ? Form::PointPP : points == 1 ? Form::PointPL : Form::PointLL;
    } else {
        if (size_[base] > 1) return posesStep(bodies, base, inner);
        step.form = points == 1 ? Form::PointAtDistance : Form::PointOnLine;
    }
    return step;
}

DPKGCAssembly::Step DPKGCAssembly::posesStep(const std::vector<int>& bodies, int base, const std::vector<int>& inner) {
    Group group;
    for (int body : bodies)
        if (body != base) group.bodies.push_back({body, -1, -1});
    std::sort(group.bodies.begin(), group.bodies.end(), [](const Moved& a, const Moved& b) { return a.body < b.body; });
    for (int number : inner) group.ties.push_back({number, {-1, -1}});
    groupBodies(group, base);
    poseSteps_.push_back(std::move(group));
    return {Form::Poses, base, static_cast<int>(poseSteps_.size()) - 1, {-1, -1}};
}

// Notes which bodies turn together, and where the constraints have their ends.
void DPKGCAssembly::groupBodies(Group& group, int base) {
    std::vector<int> roots;
    for (Moved& moved : group.bodies) {
        const int heading = heading_[moved.body];
        if (heading < 0 || (base >= 0 && heading_[base] >= 0 && directions_.AreTied(heading, heading_[base]))) continue;
        const int root = directions_.Root(heading);
        const auto found = std::find(roots.begin(), roots.end(), root);
        moved.turnGroup = static_cast<int>(found - roots.begin());
        if (found == roots.end()) roots.push_back(root);
    }
    for (Tie& tie : group.ties) {
        for (int side = 0; side < 2; ++side) {
            const int body = building_->flow.Body(side ? constraint(tie.constraint).b : constraint(tie.constraint).a);
            const auto found = std::lower_bound(group.bodies.begin(), group.bodies.end(), body,
                                                [](const Moved& moved, int number) { return moved.body < number; });
            const bool isMoved = found != group.bodies.end() && found->body == body;
            tie.bodies[side] = isMoved ? static_cast<int>(found - group.bodies.begin()) : -1;
        }
    }
}

void DPKGCAssembly::collectGroups() {
    const DPKGCFlow& flow = building_->flow;
    const int objects = figure_.ObjectCount();
    for (int i = 0; i < objects; ++i)
        if (flow.Body(i) == i) topBodies_.push_back(i);

    // Two partitions of the bodies: with the held body as a link, and without.
    std::vector<int> connected(objects), movable(objects);
    std::iota(connected.begin(), connected.end(), 0);
    std::iota(movable.begin(), movable.end(), 0);
    const auto find = [](std::vector<int>& up, int i) {
        while (up[i] != i) i = up[i] = up[up[i]];
        return i;
    };
    const auto join = [&](std::vector<int>& up, int a, int b) {
        up[std::max(find(up, a), find(up, b))] = std::min(find(up, a), find(up, b));
    };

    const int heldDirection = held_ >= 0 && heading_[held_] >= 0 ? directions_.Root(heading_[held_]) : -1;
    std::vector<int> firstOfDirection(objects, -1);
    for (int body : topBodies_) {
        if (heading_[body] < 0) continue;
        const int root = directions_.Root(heading_[body]);
        if (firstOfDirection[root] < 0) firstOfDirection[root] = body;
        join(connected, firstOfDirection[root], body);
        if (root != heldDirection) join(movable, firstOfDirection[root], body);
    }
    std::vector<int> ties = building_->kept;
    for (int edge = 0; edge < flow.EdgeCount(); ++edge)
        if (!flow.IsInner(edge)) ties.push_back(building_->constraintOf[edge]);
    std::erase_if(ties, [&](int i) { return flow.Body(constraint(i).a) == flow.Body(constraint(i).b); });
    for (int number : ties) {
        const int a = flow.Body(constraint(number).a), b = flow.Body(constraint(number).b);
        join(connected, a, b);
        if (a != held_ && b != held_) join(movable, a, b);
    }

    maySurplusHide_ |= !ties.empty();
    std::vector<int> groupOf(objects, -1);
    for (int number : ties) {
        const int a = flow.Body(constraint(number).a), free = a == held_ ? flow.Body(constraint(number).b) : a;
        int& group = groupOf[find(movable, free)];
        if (group < 0) {
            group = static_cast<int>(groups_.size());
            groups_.emplace_back();
        }
        groups_[group].ties.push_back({number, {-1, -1}});
    }
    for (int body : topBodies_)
        if (const int group = groupOf[find(movable, body)]; group >= 0 && body != held_)
            groups_[group].bodies.push_back({body, -1, -1});
    for (Group& group : groups_) groupBodies(group, held_);

    if (original_.empty()) return;
    componentOf_.assign(objects, -1);
    for (int body : topBodies_) {
        int& component = componentOf_[find(connected, body)];
        if (component < 0) {
            component = static_cast<int>(components_.size());
            components_.emplace_back();
        }
        componentOf_[body] = component;
        components_[component].bodies.push_back(body);
    }
    firstPoints_.assign(objects, {-1, -1});
    const auto notePoint = [&](int object) {
        const int body = top(object);
        ++components_[componentOf_[body]].points;
        auto& points = firstPoints_[body];
        if (points[1] < 0) points[points[0] >= 0] = object;
    };
    // A copy counts where its original stands.
    for (int i = 0, copy = 0; i < givenObjects_; ++i) {
        if (!figure_.isLine[i]) notePoint(i);
        for (; copy < static_cast<int>(original_.size()) && original_[copy] == i; ++copy)
            notePoint(givenObjects_ + copy);
    }
    for (std::size_t i = 0; i < original_.size(); ++i) {
        const Joint joint{{original_[i], givenObjects_ + static_cast<int>(i)}};
        for (int object : joint.objects)
            components_[componentOf_[top(object)]].joints.push_back(static_cast<int>(joints_.size()));
        joints_.push_back(joint);
    }
}

// ---------------------------------------------------------------------------------------------------- solving

DPKGCAssembly::Result DPKGCAssembly::Solve(const std::vector<DPKValues>& drawn) {
    begin(drawn);
    for (Step& step : steps_) settle(step, place(step));
    layOut();
    if (!joints_.empty()) hangUp();
    UpdatePlaces();
    if (anyFailed_) keepDrawnFigures();
    return result_;
}

void DPKGCAssembly::UpdatePlaces() {
    const Geo2DMotion back{origin_.x, origin_.y, 1, 0};
    places_.resize(givenObjects_);
    for (int i = 0; i < givenObjects_; ++i) {
        places_[i] = solvedValue(i);
        transform(places_[i], figure_.isLine[i], back);
    }
}

void DPKGCAssembly::begin(const std::vector<DPKValues>& drawn) {
    const int objects = figure_.ObjectCount();
    origin_ = {};
    int points = 0;
    for (int i = 0; i < givenObjects_; ++i) {
        if (figure_.isLine[i]) continue;
        origin_.x += drawn[i].point.x;
        origin_.y += drawn[i].point.y;
        ++points;
    }
    if (points) origin_ = {origin_.x / points, origin_.y / points};
    const Geo2DMotion toOrigin{-origin_.x, -origin_.y, 1, 0};
    drawn_.resize(objects);
    for (int i = 0; i < objects; ++i) {
        drawn_[i] = drawn[i < givenObjects_ ? i : original_[i - givenObjects_]];
        transform(drawn_[i], figure_.isLine[i], toOrigin);
    }
    measureLines();

    value_ = drawn_;
    motion_.resize(objects);
    headingAngle_.assign(objects, 0);
    fits_.assign(objects, {});
    failed_.assign(objects, 0);
    anyFailed_ = false;
    result_ = Solved;
    for (int i = 0; i < objects; ++i) {
        DPKGCFit& fit = fits_[first_[i]];
        if (figure_.isLine[i])
            fit.AddLine(drawn_[i].line, drawn_[i].line, extents_[i].spread);
        else
            fit.AddPoint(drawn_[i].point, drawn_[i].point);
        if (first_[i] == i && heading_[i] >= 0 && figure_.isLine[heading_[i]])
            headingAngle_[i] = angleOf(drawn_[heading_[i]].line);
    }
    // A rigid set of lines alone is found again by the middle of one of them.
    for (const DPKGCFigure::Membership& member : figure_.memberships)
        if (fits_[first_[member.object]].count == 0)
            fits_[first_[member.object]].AddPoint(extents_[member.object].middle, extents_[member.object].middle);
    for (std::size_t i = 0; i < figure_.constraints.size(); ++i)
        if (angleLinks_[i] >= 0) directions_.SetTurn(angleLinks_[i], figure_.constraints[i].value);
}

void DPKGCAssembly::measureLines() {
    const int objects = figure_.ObjectCount();
    struct Sum {
        double count = 0, along = 0, square = 0;
    };
    std::vector<Sum> sums(objects);
    for (const DPKGCFigure::Constraint& distance : figure_.constraints) {
        if (distance.relation != Relation::PointLineDistance) continue;
        const Geo2DPoint& point = drawn_[distance.a].point;
        const Geo2DLine& line = drawn_[distance.b].line;
        const double along = point.y * line.cos - point.x * line.sin;
        sums[distance.b].count += 1;
        sums[distance.b].along += along;
        sums[distance.b].square += along * along;
    }
    extents_.resize(objects);
    for (int i = 0; i < objects; ++i) {
        if (!figure_.isLine[i]) continue;
        const Geo2DLine& line = drawn_[i].line;
        const Sum& sum = sums[i];
        // A line without points keeps its distance from the origin of the drawing when it turns.
        const double along = sum.count ? sum.along / sum.count : origin_.x * line.sin - origin_.y * line.cos;
        const double spread = sum.count ? sum.square - along * sum.along : 0;
        extents_[i] = {{line.cos * line.d - line.sin * along, line.sin * line.d + line.cos * along},
                       std::max(spread, 1e-9)};
    }
}

DPKValues DPKGCAssembly::at(int object, int frame) const {
    DPKValues value = value_[object];
    for (int body = home_[object]; body != frame; body = above_[body])
        transform(value, figure_.isLine[object], motion_[body]);
    return value;
}

int DPKGCAssembly::top(int object) const {
    int body = home_[object];
    while (above_[body] >= 0) body = above_[body];
    return body;
}

DPKValues DPKGCAssembly::solvedValue(int object) const {
    DPKValues value = value_[object];
    for (int body = home_[object]; body >= 0; body = above_[body])
        transform(value, figure_.isLine[object], motion_[body]);
    return value;
}

double DPKGCAssembly::frameTurn(int body, int inFrameOf) const {
    return headingAngle_[inFrameOf] + directions_.Turn(heading_[inFrameOf], heading_[body]) - headingAngle_[body];
}

Geo2DMotion DPKGCAssembly::fit(int body) const {
    if (body == held_) return {};
    const DPKGCFit& sums = fits_[body];
    if (sums.count == 0) return {}; // a line alone, whose frame is the drawing
    const Geo2DPoint turn = sums.Turn();
    const double weight = std::hypot(turn.x, turn.y);
    return sums.MotionWith(weight > Geo2DEpsilon ? Geo2DDirection{turn.x / weight, turn.y / weight} : Geo2DDirection{});
}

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

DPKGCAssembly::Placement DPKGCAssembly::placePoint(const Step& step) {
    const DPKGCFigure::Constraint& first = constraint(step.constraints[0]);
    const DPKGCFigure::Constraint& second = constraint(step.constraints[1]);
    const int a = first.Other(step.moved), b = second.Other(step.moved);
    const DPKValues first1 = at(a, step.base);
    const Geo2DPoint& drawn = drawn_[step.moved].point;
    Geo2DPoint& out = value_[step.moved].point;

    // The first two forms begin a part, whose frame still is the drawing.
    if (step.form == Form::PointAtDistance) {
        const Geo2DPoint way = drawn - first1.point;
        const double length = std::hypot(way.x, way.y), r = std::abs(first.value);
        const Geo2DPoint unit = length > Geo2DEpsilon ? Geo2DPoint{way.x / length, way.y / length} : Geo2DPoint{1, 0};
        out = {first1.point.x + r * unit.x, first1.point.y + r * unit.y};
        return Placement::Done;
    }
    if (step.form == Form::PointOnLine) {
        const double excess = Geo2DPointLineDistance(&drawn, &first1.line) - first.value;
        out = {drawn.x - excess * first1.line.cos, drawn.y - excess * first1.line.sin};
        return Placement::Done;
    }

    const DPKValues second1 = at(b, step.base);
    Geo2DResult result;
    if (step.form == Form::PointPP) {
        const int side = Geo2DSideOfPointPP(&drawn, &drawn_[a].point, &drawn_[b].point);
        result = Geo2DPointFromPP(&out, &first1.point, &second1.point, first.value, second.value, side, tolerance_);
    } else if (step.form == Form::PointPL) {
        const int side = Geo2DSideOfPointPL(&drawn, &drawn_[a].point, &drawn_[b].line);
        result = Geo2DPointFromPL(&out, &first1.point, &second1.line, first.value, second.value, side, tolerance_);
    } else {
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
    const DPKValues a = at(first.a, step.base);
    Geo2DLine& out = value_[step.moved].line;
    if (step.form == Form::LineDirected) {
        const double angle = headingAngle_[step.base] + directions_.Turn(heading_[step.base], step.moved);
        const Geo2DDirection normal = directionOf(angle);
        Geo2DLineFromDirection(&out, &a.point, &normal, first.value);
        return Placement::Done;
    }
    const DPKValues b = at(second.a, step.base);
    const int side = Geo2DSideOfLinePP(&drawn_[step.moved].line, &drawn_[first.a].point, &drawn_[second.a].point);
    const Geo2DResult result = Geo2DLineFromPP(&out, &a.point, &b.point, first.value, second.value, side, tolerance_);
    if (result != Geo2DPlaced) return result == Geo2DDegenerate ? Placement::Open : Placement::Impossible;
    return Placement::Done;
}

// A part that can't turn against the base: each constraint leaves to its shift a circle or a line, so the shift is
// found like a point.
DPKGCAssembly::Placement DPKGCAssembly::placeShift(const Step& step) {
    const int body = step.moved;
    const Geo2DDirection turn = directionOf(frameTurn(body, step.base));
    const Geo2DMotion turned{0, 0, turn.cos, turn.sin};
    DPKValues places[2];
    double distances[2];
    for (int i = 0; i < 2; ++i) {
        const DPKGCFigure::Constraint& tie = constraint(step.constraints[i]);
        // By now the ends are told apart by where they lie: those of the part come to the base through the part.
        bool aMoves = false;
        for (int frame = home_[tie.a]; frame >= 0 && frame != step.base && !aMoves; frame = above_[frame])
            aMoves = frame == body;
        DPKValues own = at(aMoves ? tie.a : tie.b, body);
        const DPKValues other = at(aMoves ? tie.b : tie.a, step.base);
        distances[i] = tie.value;
        if (tie.relation == Relation::PointsDistance) {
            places[i] = other.point - moved(own.point, turned);
        } else if (aMoves) { // n*(p + shift) - d = value
            places[i] = other;
            distances[i] -= other.line.cos * moved(own.point, turned).x + other.line.sin * moved(own.point, turned).y;
        } else { // n*p - (d + n*shift) = value
            Geo2DApplyToLine(&own.line, &turned);
            distances[i] = Geo2DPointLineDistance(&other.point, &own.line) - tie.value;
            own.line.d = 0;
            places[i] = own;
        }
    }

    const Geo2DMotion toBase = Geo2DInverseMotion(&static_cast<const Geo2DMotion&>(fit(step.base)));
    const Geo2DPoint centre = fits_[body].Centre();
    const Geo2DPoint drawn = moved(moved(centre, fit(body)), toBase) - moved(centre, turned);
    Geo2DPoint shift;
    Geo2DResult result;
    if (step.form == Form::ShiftPP) {
        const int side = Geo2DSideOfPointPP(&drawn, &places[0].point, &places[1].point);
        result =
            Geo2DPointFromPP(&shift, &places[0].point, &places[1].point, distances[0], distances[1], side, tolerance_);
    } else if (step.form == Form::ShiftPL) {
        const int side = Geo2DSideOfPointPL(&drawn, &places[0].point, &places[1].line);
        result =
            Geo2DPointFromPL(&shift, &places[0].point, &places[1].line, distances[0], distances[1], side, tolerance_);
    } else {
        result = Geo2DPointFromLL(&shift, &places[0].line, &places[1].line, distances[0], distances[1], tolerance_);
        if (result != Geo2DPlaced) return Placement::Open;
    }
    if (result != Geo2DPlaced) return result == Geo2DDegenerate ? Placement::Open : Placement::Impossible;
    motion_[body] = {shift.x, shift.y, turn.cos, turn.sin};
    return Placement::Done;
}

DPKGCAssembly::Placement DPKGCAssembly::placeGroup(Group& group, int base) {
    // From where the parts lie first. Only when that fails are two parts turned against each other until a start leads
    // to a figure, nearest turns first.
    bool converged = startGroup(group, base, 0);
    const bool mayTurn = group.bodies.size() == 1 && group.bodies[0].turnGroup >= 0;
    for (int i = 1; !converged && mayTurn && i < SampledTurns; ++i)
        converged = startGroup(group, base, (i % 2 ? 1 : -1) * ((i + 1) / 2) * 2 * Geo2DPi / SampledTurns);
    if (!converged) return Placement::NotConverged;
    if (building_ && !poses_.IsDetermined()) return Placement::Open;

    for (std::size_t i = 0; i < group.bodies.size(); ++i) {
        const int body = group.bodies[i].body;
        const Geo2DMotion& pose = poses_.Pose(static_cast<int>(i) + 1);
        if (size_[body] == 1) {
            value_[body] = drawn_[body];
            transform(value_[body], figure_.isLine[body], pose);
        } else {
            motion_[body] = pose;
        }
    }
    return Placement::Done;
}

// The directions of the base and of what was merged into it are known to each other from now on.
void DPKGCAssembly::tieDirections(Step& step) {
    if (step.form == Form::LinePP) tie(step.base, step.moved, step.link);
    if (step.form != Form::Poses) return;
    int groups = 0;
    for (Moved& moved : poseSteps_[step.moved].bodies) {
        if (moved.turnGroup < groups) continue;
        ++groups;
        tie(step.base, moved.body, moved.link);
    }
}

void DPKGCAssembly::tie(int base, int body, int& link) {
    const double direction = size_[body] == 1 ? angleOf(value_[body].line)
                                              : headingAngle_[body] + std::atan2(motion_[body].sin, motion_[body].cos);
    const double turn = direction - headingAngle_[base];
    if (link >= 0) return directions_.SetTurn(link, turn);
    building_->directionsTied |= directions_.ClassSize(heading_[body]) > 1;
    link = directions_.Join(heading_[base], heading_[body], turn);
}

bool DPKGCAssembly::startGroup(const Group& group, int base, double extraTurn) {
    poses_.Clear();
    DPKGCPoses::Body held{};
    held.freedom = DPKGCPoses::Held;
    held.turnGroup = -1;
    poses_.AddBody(held);
    const Geo2DMotion drawing = fit(base);
    const Geo2DMotion fromDrawing = Geo2DInverseMotion(&drawing);
    std::vector<std::pair<int, double>> leaders; // the first body of each turn group, and its turn
    for (const Moved& moved : group.bodies) {
        double turn = 0;
        if (moved.turnGroup >= 0) {
            if (moved.turnGroup == static_cast<int>(leaders.size())) {
                const Geo2DMotion start = compose(fit(moved.body), fromDrawing);
                leaders.push_back({moved.body, std::atan2(start.sin, start.cos) + extraTurn});
            }
            const auto& [leader, leaderTurn] = leaders[moved.turnGroup];
            turn = leaderTurn + (leader == moved.body ? 0 : frameTurn(moved.body, leader));
        } else if (heading_[moved.body] >= 0) {
            turn = frameTurn(moved.body, base);
        }
        addPoseBody(moved.body, directionOf(turn), fromDrawing, moved.turnGroup);
    }
    for (const Tie& tie : group.ties) {
        const DPKGCFigure::Constraint& distance = constraint(tie.constraint);
        const auto end = [&](int object, int position) {
            return position < 0 ? at(object, base) : inOwnFrame(object, group.bodies[position].body);
        };
        poses_.AddConstraint(distance.relation, distance.value, tie.bodies[0] + 1, end(distance.a, tie.bodies[0]),
                             tie.bodies[1] + 1, end(distance.b, tie.bodies[1]));
    }
    return poses_.Solve();
}

// A body starts where it was drawn, with the given turn.
void DPKGCAssembly::addPoseBody(int body, const Geo2DDirection& turn, const Geo2DMotion& fromDrawing, int turnGroup) {
    const DPKGCFit& sums = fits_[body];
    const bool isLineAlone = size_[body] == 1 && figure_.isLine[body];
    const Geo2DPoint centre = isLineAlone ? extents_[body].middle : sums.Centre();
    const Geo2DPoint drawn = isLineAlone ? centre : Geo2DPoint{sums.px / sums.count, sums.py / sums.count};
    const Geo2DPoint start = moved(drawn, fromDrawing);

    DPKGCPoses::Body pose;
    pose.pose = motionThrough(turn, centre, start);
    pose.centre = start;
    pose.freedom = isLineAlone ? DPKGCPoses::AlongNormal : DPKGCPoses::Free;
    pose.turnGroup = turnGroup;
    pose.weight = isLineAlone ? 1 : sums.count;
    pose.inertia = isLineAlone ? extents_[body].spread : sums.Inertia() + std::hypot(sums.lineDot, sums.lineCross);
    if (isLineAlone) pose.normal = drawn_[body].line;
    poses_.AddBody(pose);
}

void DPKGCAssembly::settle(Step& step, Placement placement) {
    const bool isGroup = step.form == Form::Poses;
    if (placement != Placement::Done) {
        // Stays where it was drawn, as seen from the base.
        const Geo2DMotion drawing = fit(step.base);
        const Geo2DMotion toBase = Geo2DInverseMotion(&drawing);
        const auto keep = [&](int body) {
            motion_[body] = compose(fit(body), toBase);
            if (size_[body] > 1) return;
            value_[body] = drawn_[body];
            transform(value_[body], figure_.isLine[body], toBase);
        };
        if (isGroup)
            for (const Moved& moved : poseSteps_[step.moved].bodies) keep(moved.body);
        else
            keep(step.moved);
        failed_[step.base] = anyFailed_ = true;
        if (placement == Placement::NotConverged || result_ == Solved)
            result_ = placement == Placement::NotConverged ? NotConverged : Impossible;
    }
    tieDirections(step);
    if (isGroup)
        for (const Moved& moved : poseSteps_[step.moved].bodies) absorb(step.base, moved.body);
    else
        absorb(step.base, step.moved);
}

void DPKGCAssembly::absorb(int base, int body) {
    failed_[base] |= failed_[body];
    if (size_[body] > 1)
        fits_[base].Add(fits_[body], motion_[body]);
    else if (figure_.isLine[body])
        fits_[base].AddLine(value_[body].line, drawn_[body].line, extents_[body].spread);
    else
        fits_[base].AddPoint(value_[body].point, drawn_[body].point);
}

// ------------------------------------------------------------------------------------------- laying out the parts

void DPKGCAssembly::layOut() {
    // Bodies whose directions are tied find their turn together. The direction of a class is that of its root.
    std::vector<Geo2DPoint> turns(figure_.ObjectCount());
    const auto ownTurn = [&](int body) {
        return directions_.Turn(directions_.Root(heading_[body]), heading_[body]) - headingAngle_[body];
    };
    for (int body : topBodies_) {
        if (heading_[body] < 0 || body == held_) continue;
        const Geo2DPoint turn = fits_[body].Turn();
        const Geo2DDirection own = directionOf(-ownTurn(body));
        Geo2DPoint& sum = turns[directions_.Root(heading_[body])];
        sum.x += turn.x * own.cos - turn.y * own.sin;
        sum.y += turn.y * own.cos + turn.x * own.sin;
    }
    if (held_ >= 0 && heading_[held_] >= 0) {
        const Geo2DDirection fixed = directionOf(-ownTurn(held_));
        turns[directions_.Root(heading_[held_])] = {fixed.cos, fixed.sin};
    }
    for (int body : topBodies_) {
        if (body == held_) {
            motion_[body] = {};
            continue;
        }
        double turn = 0;
        if (heading_[body] >= 0) {
            const Geo2DPoint& root = turns[directions_.Root(heading_[body])];
            turn = std::atan2(root.y, root.x) + ownTurn(body);
        }
        const Geo2DDirection direction = directionOf(turn);
        if (size_[body] == 1 && figure_.isLine[body])
            motion_[body] = motionThrough(direction, extents_[body].middle, extents_[body].middle);
        else
            motion_[body] = fits_[body].MotionWith(direction);
    }
    for (Group& group : groups_) layOutGroup(group);
}

// Solves what is left between the parts, from where they were laid.
void DPKGCAssembly::layOutGroup(Group& group) {
    poses_.Clear();
    DPKGCPoses::Body held{};
    held.freedom = DPKGCPoses::Held;
    held.turnGroup = -1;
    poses_.AddBody(held);
    for (const Moved& moved : group.bodies) {
        const Geo2DMotion& motion = motion_[moved.body];
        addPoseBody(moved.body, {motion.cos, motion.sin}, {}, moved.turnGroup);
    }
    for (const Tie& tie : group.ties) {
        const DPKGCFigure::Constraint& distance = constraint(tie.constraint);
        const auto end = [&](int object, int position) {
            return position < 0 ? at(object, held_) : inOwnFrame(object, group.bodies[position].body);
        };
        poses_.AddConstraint(distance.relation, distance.value, tie.bodies[0] + 1, end(distance.a, tie.bodies[0]),
                             tie.bodies[1] + 1, end(distance.b, tie.bodies[1]));
    }
    if (!poses_.Solve()) {
        for (const Moved& moved : group.bodies) failed_[moved.body] = true;
        anyFailed_ = true;
        result_ = NotConverged;
    }
    for (std::size_t i = 0; i < group.bodies.size(); ++i)
        motion_[group.bodies[i].body] = poses_.Pose(static_cast<int>(i) + 1);
}

// ------------------------------------------------------------------------------------------- hinges

// Hangs every component on one that is placed already. What hinges on a part follows its turn, so that the angle
// between them stays; the first two points of each tell how they are turned.
void DPKGCAssembly::hangUp() {
    std::vector<char> changed(components_.size(), 0), placed(components_.size(), 0);
    for (std::size_t i = 0; i < figure_.constraints.size(); ++i) {
        const DPKGCFigure::Constraint& c = figure_.constraints[i];
        if (!surplus_[i] && isViolated(c, drawn_[c.a], drawn_[c.b])) changed[componentOf_[top(c.a)]] = true;
    }
    // What is held stays, then the largest of those that needn't change.
    std::vector<int> order(components_.size());
    std::iota(order.begin(), order.end(), 0);
    const int held = held_ >= 0 ? componentOf_[held_] : -1;
    std::stable_sort(order.begin(), order.end(), [&](int a, int b) {
        return std::tuple(a != held, changed[a], -components_[a].points) <
               std::tuple(b != held, changed[b], -components_[b].points);
    });

    std::vector<int> open;
    for (int start : order) {
        if (placed[start]) continue;
        placed[start] = true;
        open.assign(1, start);
        for (std::size_t next = 0; next < open.size(); ++next) {
            const int component = open[next];
            for (int number : components_[component].joints) {
                const auto& ends = joints_[number].objects;
                const bool firstIsHere = componentOf_[top(ends[0])] == component;
                const int here = ends[!firstIsHere], there = ends[firstIsHere];
                const int other = componentOf_[top(there)];
                if (placed[other]) continue;
                placed[other] = true;
                open.push_back(other);
                const Geo2DDirection turn = directionOf(directionChange(top(here)) - directionChange(top(there)));
                moveComponent(other, motionThrough(turn, solvedValue(there).point, solvedValue(here).point));
            }
        }
    }
}

void DPKGCAssembly::moveComponent(int component, const Geo2DMotion& motion) {
    for (int body : components_[component].bodies) Geo2DComposeMotion(&motion_[body], &motion);
}

// By how much a body is turned against the drawing.
double DPKGCAssembly::directionChange(int body) const {
    const auto& [a, b] = firstPoints_[body];
    if (body == held_ || a < 0) return 0;
    if (b < 0) return heading_[body] < 0 ? 0 : std::atan2(motion_[body].sin, motion_[body].cos);
    const Geo2DPoint drawn = drawn_[b].point - drawn_[a].point;
    const Geo2DPoint solved = solvedValue(b).point - solvedValue(a).point;
    return std::atan2(drawn.x * solved.y - drawn.y * solved.x, drawn.x * solved.x + drawn.y * solved.y);
}

// ------------------------------------------------------------------------------------------- impossible values

bool DPKGCAssembly::isViolated(const DPKGCFigure::Constraint& c, const DPKValues& a, const DPKValues& b) const {
    return !(std::abs(DPKGCFigure::Residual(c, a, b)) <= 10 * tolerance_);
}

// A figure that can't be built stays as it was drawn, unless the attempt made more constraints hold.
void DPKGCAssembly::keepDrawnFigures() {
    const int objects = figure_.ObjectCount();
    // Figures by number of a top body's component, or by connected bodies when there are no hinges.
    std::vector<int> up(objects);
    std::iota(up.begin(), up.end(), 0);
    const auto find = [&](int i) {
        while (up[i] != i) i = up[i] = up[up[i]];
        return i;
    };
    const auto join = [&](int a, int b) { up[find(a)] = find(b); };
    std::vector<int> topOf(objects);
    for (int i = 0; i < objects; ++i) topOf[i] = top(i);
    for (const DPKGCFigure::Constraint& c : figure_.constraints) join(topOf[c.a], topOf[c.b]);
    for (const Joint& joint : joints_) join(topOf[joint.objects[0]], topOf[joint.objects[1]]);

    std::vector<int> gained(objects, 0);
    std::vector<char> failed(objects, 0);
    for (int body : topBodies_)
        if (failed_[body]) failed[find(body)] = true;
    for (const DPKGCFigure::Constraint& c : figure_.constraints) {
        const int figure = find(topOf[c.a]);
        if (!failed[figure]) continue;
        gained[figure] += isViolated(c, drawn_[c.a], drawn_[c.b]);
        gained[figure] -= isViolated(c, solvedValue(c.a), solvedValue(c.b));
    }
    for (int i = 0; i < givenObjects_; ++i) {
        const int figure = find(topOf[i]);
        if (!failed[figure] || gained[figure] > 0) continue;
        places_[i] = drawn_[i];
        transform(places_[i], figure_.isLine[i], Geo2DMotion{origin_.x, origin_.y, 1, 0});
    }
}

Geo2DMotion DPKGCAssembly::BodyMotion(int body) const {
    for (const DPKGCFigure::Membership& member : figure_.memberships) {
        if (member.body != body) continue;
        Geo2DMotion motion;
        motion.tx = -origin_.x, motion.ty = -origin_.y;
        for (int frame = first_[member.object]; frame >= 0; frame = above_[frame])
            Geo2DComposeMotion(&motion, &motion_[frame]);
        const Geo2DMotion back{origin_.x, origin_.y, 1, 0};
        return compose(motion, back);
    }
    return {};
}
