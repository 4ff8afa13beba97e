// Building an assembly: which bodies are rigid together, and by which steps they come together.
#include "solver/core/DPKGCAssembly.h"
#include "solver/core/DPKGCFlow.h"
#include "solver/core/DPKGCHinges.h"
#include "solver/core/DPKGCSurplus.h"
#include "solver/foundation/DPKGroups.h"

#include <algorithm>
#include <tuple>
#include <utility>

using Relation = DPKGCFigure::Relation;

// What only building needs.
struct DPKGCAssembly::Building {
    Building(const std::vector<char>& isLine, const DPKGCDirections& directions)
        : flow(isLine, directions), mark(isLine.size(), 0) {}

    DPKGCFlow flow;
    // Read as constraintOf[edge], so it has to grow with each AddEdge, whatever becomes of the
    // edge afterwards.
    std::vector<int> constraintOf; // by edge
    std::vector<int> open;         // edges that may show a larger rigid part
    // A body takes part in the merge at hand when its mark equals the stamp. Raising the stamp
    // clears all marks at once.
    std::vector<int> mark;
    int stamp = 0;
    std::vector<int> kept; // constraints that depend on others only in the present figure
    std::vector<int> rigid, inner, detached;
    bool directionsTied = false; // of bodies elsewhere, too
    bool isMeeting = false;      // the last refused merge was one of several bodies
};

DPKGCAssembly::DPKGCAssembly(DPKGCFigure figure, double tolerance, Options options)
    : givenObjects_(figure.ObjectCount()), tolerance_(tolerance), options_(options), directions_(0) {
    // Objects numbered from givenObjects_ on are copies made by the cut; copy i stands for
    // original_[i]. The count of the given objects is therefore taken before the figure is moved
    // away.
    if (options.cutHinges) {
        DPKGCHinges cut(std::move(figure));
        figure_ = std::move(cut.figure);
        original_ = std::move(cut.original);
    } else {
        figure_ = std::move(figure);
    }

    isAuxiliary_.assign(figure_.ObjectCount(), 0);
    for (const int object : figure_.auxiliary) isAuxiliary_[object] = true;
    const int constraints = static_cast<int>(figure_.constraints.size());
    surplus_.assign(constraints, 0);
    build();
    // When every constraint found its use in placing something, none can be surplus.
    if (maySurplusHide_ && options_.findParts) {
        const DPKGCSurplus surplus(figure_);
        // Overwrites the marks of the first build, which fall on whatever was entered last. The
        // second build then leaves out the constraints marked here from the start.
        for (int i = 0; i < constraints && surplus.IsAnySurplus(); ++i) surplus_[i] = surplus.IsSurplus(i);
        if (surplus.IsAnySurplus()) build();
    }
    // Released this late because build reads the drawing and may run twice.
    figure_.drawn = {};
}

DPKGCAssembly::~DPKGCAssembly() = default;

// Starts from empty lists, as it may run a second time, but leaves maySurplusHide_ and surplus_ as
// they are. Directions come first, since the flow is built on them; then the bodies that are given
// as rigid, then the constraints one by one, and in the end what no step could place.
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
        // A negative link means that the angle gave no new tie between directions, so it may
        // depend on the others.
        maySurplusHide_ |= angleLinks_[i] < 0;
    }

    building_ = std::make_unique<Building>(figure_.isLine, directions_);
    DPKGCFlow& flow = building_->flow;
    flow.ReserveEdges(figure_.constraints.size());
    building_->constraintOf.reserve(figure_.constraints.size());
    steps_.reserve(objects);
    DPKGCMergeBodies(figure_, flow);
    first_.resize(objects);
    size_.assign(objects, 0);
    // A body goes by the number of one of its objects, and its size stands there. If object 2 lies
    // in body 1, first_[2] is 1, size_[1] counts both and size_[2] stays 0.
    for (int i = 0; i < objects; ++i) ++size_[first_[i] = flow.Body(i)];
    home_ = first_;
    above_.assign(objects, -1);
    heading_.resize(objects);
    for (int i = 0; i < objects; ++i) heading_[i] = flow.Heading(i);
    for (const DPKGCFigure::Membership& member : figure_.memberships)
        if (member.body == figure_.heldBody) held_ = first_[member.object];

    begin({figure_.drawn.data(), static_cast<std::size_t>(givenObjects_)});
    // Angles get no edge: they already act through the tied directions. Without findParts nothing
    // is merged here, and all other constraints are left to be solved together.
    for (int i = 0; i < static_cast<int>(figure_.constraints.size()); ++i)
        if (!surplus_[i] && figure_.constraints[i].relation != Relation::LinesAngle)
            options_.findParts ? enter(i) : building_->kept.push_back(i);
    sweep();
    collectRest();
    building_.reset();
}

// Counts the freedom that can be gathered at the ends of the new edge. With a RigidFreedom of 3,
// units is 4 and 5 are asked for: 3 found means that the ends are rigid already and the constraint
// is surplus; 4 means that taking the edge leaves just the freedom of one rigid body, so what was
// reached is merged; 5 means that something can still move.
void DPKGCAssembly::enter(int number) {
    DPKGCFlow& flow = building_->flow;
    const int edge = flow.AddEdge(constraint(number).a, constraint(number).b);
    building_->constraintOf.push_back(number);
    const int units = 1 + DPKGCFlow::RigidFreedom;
    const int found = flow.Find(edge, units + 1);
    if (found < units) {
        flow.Drop(edge);
        surplus_[number] = maySurplusHide_ = true;
        return;
    }
    flow.Take(edge);
    if (found > units) return;
    building_->rigid = flow.Reached();
    if (merge(building_->rigid)) {
        grow();
    } else {
        // Counted as rigid, but something can still move: what was entered last depends on the others. Where several
        // bodies meet that may be so in the solution only, as with circles that touch: then it is needed all the same.
        flow.Drop(edge);
        maySurplusHide_ = true;
        surplus_[number] = !building_->isMeeting;
        // Kept in either case, as its edge is gone from the flow and collectRest wouldn't find it
        // there.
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
        // If more than the freedom of a rigid body can be gathered at an edge, its ends still move
        // against each other and there is nothing to merge. A successful merge adds new edges to
        // the list, so the loop goes on until no part grows any more.
        if (flow.IsInner(edge) || flow.Find(edge, DPKGCFlow::RigidFreedom + 1) > DPKGCFlow::RigidFreedom) continue;
        building_->rigid = flow.Reached();
        merge(building_->rigid);
    }
}

// Directions that were tied on the way may have made parts rigid anywhere.
void DPKGCAssembly::sweep() {
    // The flag is cleared before the pass, so a merge during the pass can set it again and call
    // for another one.
    while (std::exchange(building_->directionsTied, false)) {
        for (int edge = 0; edge < building_->flow.EdgeCount(); ++edge) {
            building_->open.push_back(edge);
            grow();
        }
    }
}

int DPKGCAssembly::chooseBase(const std::vector<int>& bodies) const {
    // Compared from left to right: the held body wins, then the one with the most objects, then a
    // line over a point, then the lowest number. Of two single points 4 and 7, point 4 becomes the
    // base.
    const auto rank = [&](int body) { return std::tuple(body == held_, size_[body], figure_.isLine[body], -body); };
    return *std::max_element(bodies.begin(), bodies.end(), [&](int a, int b) { return rank(a) < rank(b); });
}

// Makes the bodies one around a base that stays where it is, and records the step that places the
// others against it. The step is chosen while the flow still knows the bodies apart, and it is
// tried before anything is joined. If the placement stays open, the edges, the pose step and the
// list of open edges are put back, and the answer is false.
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
            // An edge that leads out may show a larger part later. An inner edge is met from both
            // ends and must count once: with base 2 and bodies 5 and 9, the edge 5-9 is taken at 5
            // and the edge 2-9 at 9.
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
        building_->isMeeting = step.form == Form::Poses;
        // Matches the group that posesStep appended; the closed forms append none.
        if (building_->isMeeting) poseSteps_.pop_back();
        building_->open.resize(openBefore);
        return false;
    }
    // A single point has no direction of its own, but the body it grows into can turn and needs a
    // heading that others can be tied to.
    if (heading_[base] < 0) heading_[base] = base;
    settle(step, placement);
    steps_.push_back(step);
    for (int body : bodies) {
        if (body == base) continue;
        // A single object moves its home to the base. A larger body is hung below the base as a
        // whole, so the objects in it keep their home.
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
    // The closed forms place a single body by one or two constraints. Everything else is solved
    // for poses.
    if (!options_.closedForms || bodies.size() != 2 || inner.size() > 2) return posesStep(bodies, base, inner);
    const int body = bodies[0] == base ? bodies[1] : bodies[0];
    const bool tied = heading_[body] >= 0 && heading_[base] >= 0 && directions_.AreTied(heading_[body], heading_[base]);
    // With one constraint, both entries name it.
    Step step{Form::Poses, base, body, {inner[0], inner.back()}};

    // For a shift, a constraint counts by what it leaves to it: a circle or a line.
    const auto isToPoint = [&](int number) { return constraint(number).relation == Relation::PointsDistance; };
    // The mixed forms expect the distance between points first and the one from a line second.
    if (inner.size() == 2 && !isToPoint(inner[0]) && isToPoint(inner[1]))
        std::swap(step.constraints[0], step.constraints[1]);
    const int points = isToPoint(inner[0]) + (inner.size() == 2 && isToPoint(inner[1]));

    if (size_[body] > 1) {
        // Two constraints fix a shift, but not a turn as well, so the direction has to be tied to
        // that of the base.
        if (!tied || inner.size() != 2) return posesStep(bodies, base, inner);
        step.form = points == 2 ? Form::ShiftPP : points == 1 ? Form::ShiftPL : Form::ShiftLL;
    } else if (figure_.isLine[body]) {
        // A line whose direction is tied needs one distance, and one that is free to turn needs
        // two. Other combinations have no closed form here.
        if (tied != (inner.size() == 1)) return posesStep(bodies, base, inner);
        step.form = tied ? Form::LineDirected : Form::LinePP;
    } else if (inner.size() == 2) {
        step.form = points == 2 ? Form::PointPP : points == 1 ? Form::PointPL : Form::PointLL;
    } else {
        // One constraint makes a point rigid with a single other object. Against a larger base,
        // the point could still travel along a circle or a line.
        if (size_[base] > 1) return posesStep(bodies, base, inner);
        step.form = points == 1 ? Form::PointAtDistance : Form::PointOnLine;
    }
    return step;
}

DPKGCAssembly::Step DPKGCAssembly::posesStep(const std::vector<int>& bodies, int base, const std::vector<int>& inner) {
    Group group;
    for (int body : bodies)
        if (body != base) group.bodies.push_back({body, -1, -1});
    // groupBodies looks the bodies up by binary search and needs them in ascending order.
    std::sort(group.bodies.begin(), group.bodies.end(), [](const Moved& a, const Moved& b) { return a.body < b.body; });
    for (int number : inner) group.ties.push_back({number, {-1, -1}});
    groupBodies(group, base);
    poseSteps_.push_back(std::move(group));
    // For this form the third field is the index of the group in poseSteps_, not a body.
    return {Form::Poses, base, static_cast<int>(poseSteps_.size()) - 1, {-1, -1}};
}

// Notes which bodies turn together, and where the constraints have their ends.
void DPKGCAssembly::groupBodies(Group& group, int base) {
    std::vector<int> roots;
    for (Moved& moved : group.bodies) {
        const int heading = heading_[moved.body];
        // Such a body keeps the turn group -1: a point has no turn, and a direction tied to the
        // base has none of its own.
        if (heading < 0 || (base >= 0 && heading_[base] >= 0 && directions_.AreTied(heading, heading_[base]))) continue;
        const int root = directions_.Root(heading);
        const auto found = std::find(roots.begin(), roots.end(), root);
        // The index is taken before push_back, which may invalidate the iterator. Roots 8, 3, 8
        // give the turn groups 0, 1, 0.
        moved.turnGroup = static_cast<int>(found - roots.begin());
        if (found == roots.end()) roots.push_back(root);
    }
    for (Tie& tie : group.ties) {
        for (int side = 0; side < 2; ++side) {
            // Asks the flow for the bodies as they are before the merge, so this has to run ahead
            // of flow.Merge. An end that isn't among the moved bodies, such as one in the base,
            // gets -1.
            const int body = building_->flow.Body(side ? constraint(tie.constraint).b : constraint(tie.constraint).a);
            const auto found = std::lower_bound(group.bodies.begin(), group.bodies.end(), body,
                                                [](const Moved& moved, int number) { return moved.body < number; });
            const bool isMoved = found != group.bodies.end() && found->body == body;
            tie.bodies[side] = isMoved ? static_cast<int>(found - group.bodies.begin()) : -1;
        }
    }
}

// What the steps leave: bodies that constraints still hold to each other, and the hinges between what they connect.
void DPKGCAssembly::collectRest() {
    const DPKGCFlow& flow = building_->flow;
    for (int i = 0; i < figure_.ObjectCount(); ++i)
        if (flow.Body(i) == i) topBodies_.push_back(i);

    std::vector<int> ties = building_->kept;
    for (int edge = 0; edge < flow.EdgeCount(); ++edge)
        if (!flow.IsInner(edge)) ties.push_back(building_->constraintOf[edge]);
    // A later merge may have brought both ends of a kept constraint into one body, where it no
    // longer ties anything.
    std::erase_if(ties, [&](int i) { return flow.Body(constraint(i).a) == flow.Body(constraint(i).b); });
    maySurplusHide_ |= !ties.empty();

    collectGroups(ties);
    if (original_.empty()) return; // no hinges
    collectComponents(ties);
    notePoints();
    for (std::size_t i = 0; i < original_.size(); ++i) {
        const Joint joint{{original_[i], givenObjects_ + static_cast<int>(i)}};
        for (int object : joint.objects)
            components_[componentOf_[top(object)]].joints.push_back(static_cast<int>(joints_.size()));
        joints_.push_back(joint);
    }
}

// The bodies that ties or a shared direction connect. `without`: one that connects nothing, nor does its direction.
DPKGroups DPKGCAssembly::connect(const std::vector<int>& ties, int without) const {
    const int objects = figure_.ObjectCount();
    // The direction of the body left out is ignored along with the body; otherwise all bodies
    // parallel to it would still count as connected.
    const int leftOut = without >= 0 && heading_[without] >= 0 ? directions_.Root(heading_[without]) : -1;
    DPKGroups connected(objects);
    std::vector<int> firstOfDirection(objects, -1);
    for (int body : topBodies_) {
        const int root = heading_[body] < 0 ? -1 : directions_.Root(heading_[body]);
        if (root < 0 || root == leftOut) continue;
        // The first body found for a direction stands for all that share it, so each later one is
        // joined to that one.
        if (firstOfDirection[root] < 0) firstOfDirection[root] = body;
        connected.Join(firstOfDirection[root], body);
    }
    for (int number : ties) {
        const DPKGCFigure::Constraint& tie = figure_.constraints[number];
        const int a = building_->flow.Body(tie.a), b = building_->flow.Body(tie.b);
        if (a != without && b != without) connected.Join(a, b);
    }
    return connected;
}

// What hangs together by the held body alone can be solved apart.
void DPKGCAssembly::collectGroups(const std::vector<int>& ties) {
    DPKGroups movable = connect(ties, held_);
    std::vector<int> groupOf(figure_.ObjectCount(), -1);
    for (int number : ties) {
        const int a = building_->flow.Body(constraint(number).a), b = building_->flow.Body(constraint(number).b);
        // At most one end is the held body, since ties within one body were removed before. The
        // other end decides the group. With the held body 0 and ties 0-1, 0-2 and 2-3, the groups
        // are {1} and {2, 3}.
        int& group = groupOf[movable.Find(a == held_ ? b : a)];
        if (group < 0) {
            group = static_cast<int>(groups_.size());
            groups_.emplace_back();
        }
        groups_[group].ties.push_back({number, {-1, -1}});
    }
    // topBodies_ is in ascending order, which gives groupBodies its sorted list. Bodies without
    // ties get no group.
    for (int body : topBodies_)
        if (const int group = groupOf[movable.Find(body)]; group >= 0 && body != held_)
            groups_[group].bodies.push_back({body, -1, -1});
    for (Group& group : groups_) groupBodies(group, held_);
}

void DPKGCAssembly::collectComponents(const std::vector<int>& ties) {
    // Here the held body connects like any other, so one component may hold several groups. A body
    // without ties forms a component, too.
    DPKGroups connected = connect(ties, -1);
    componentOf_.assign(figure_.ObjectCount(), -1);
    for (int body : topBodies_) {
        int& component = componentOf_[connected.Find(body)];
        if (component < 0) {
            component = static_cast<int>(components_.size());
            components_.emplace_back();
        }
        componentOf_[body] = component;
        components_[component].bodies.push_back(body);
    }
}

// Of each component the number of its points, and of each body the first one with the point farthest from it. A copy
// counts where its original stands.
void DPKGCAssembly::notePoints() {
    firstPoints_.assign(figure_.ObjectCount(), {-1, -1});
    const auto note = [&](int object) {
        const int body = top(object);
        ++components_[componentOf_[body]].points;
        auto& [first, farthest] = firstPoints_[body];
        const auto wayTo = [&](int other) {
            // The distance to a farthest point that isn't known yet is 0, so the first point that
            // lies apart is accepted. Later ones replace it only if they are farther.
            return other < 0 ? 0 : Geo2DPointsDistance(&drawn_[first].point, &drawn_[other].point);
        };
        if (first < 0)
            first = object;
        else if (areApart(drawn_[first].point, drawn_[object].point) && wayTo(object) > wayTo(farthest))
            farthest = object;
    };
    for (int i = 0, copy = 0; i < givenObjects_; ++i) {
        if (!isAuxiliary_[i]) {
            if (figure_.isLine[i])
                components_[componentOf_[top(i)]].hasLines = true;
            else
                note(i);
        }
        // Walks through the copies in step with the objects and so needs original_ in ascending
        // order; an entry out of order would hold up those behind it.
        for (; copy < static_cast<int>(original_.size()) && original_[copy] == i; ++copy) note(givenObjects_ + copy);
    }
}

// Ties the direction of the body to that of the base by the turn between them as they lie now. A
// link that exists gets the new turn and nothing else changes. Both bodies need a heading, which
// merge has given to the base beforehand.
void DPKGCAssembly::tie(int base, int body, int& link) {
    const double direction = size_[body] == 1
                                 ? Geo2DAngleOf(value_[body].line)
                                 : headingAngle(body) + std::atan2(frame(body).motion.sin, frame(body).motion.cos);
    const double turn = direction - headingAngle(base);
    if (link >= 0) return directions_.SetTurn(link, turn);
    // Asked before Join, which makes the class larger. If the body already shared its direction
    // with others, the new tie reaches them too, and sweep has to look at all edges again.
    building_->directionsTied |= directions_.ClassSize(heading_[body]) > 1;
    link = directions_.Join(heading_[base], heading_[body], turn);
}
