/*
 * Finds the merges that put a figure together, by entering constraints one at a time into a flow
 * that counts the freedom left. When the count says that some bodies are rigid, the merge is tried
 * with real values, and only one that holds is recorded as a step. Each merge puts edges leading
 * out of the new part on a stack, from which larger parts are found. The tables of the bodies and
 * the flow must change together, as both say which body an object is in. What is left between the
 * top bodies goes out as ties.
 */
#include "solver/core/DPKGCBuilder.h"

#include "solver/core/DPKGCSurplus.h"

#include <algorithm>
#include <tuple>

using Relation = DPKGCFigure::Relation;
using Placement = DPKGCMerging::Placement;

namespace {

// Angles tie directions; they need no place in the flow.
bool tieDirections(DPKGCBodies& bodies, const std::vector<char>& surplus) {
    const DPKGCFigure& figure = bodies.figure;
    bool isAnyRepeated = false;
    bodies.directions = DPKGCDirections(figure.ObjectCount());
    // Rigid bodies are tied before the angles, so an angle inside one already counts as repeated.
    // The same goes for the last of three angles around three lines: its link is negative, and
    // something may be surplus.
    DPKGCTieBodies(figure, bodies.directions);
    bodies.angleLinks.assign(figure.constraints.size(), -1);
    for (std::size_t i = 0; i < figure.constraints.size(); ++i) {
        const DPKGCFigure::Constraint& angle = figure.constraints[i];
        if (angle.relation != Relation::LinesAngle || surplus[i]) continue;
        bodies.angleLinks[i] = bodies.directions.Join(angle.a, angle.b, angle.value);
        isAnyRepeated |= bodies.angleLinks[i] < 0;
    }
    return isAnyRepeated;
}

// Rigid sets are bodies from the start, and so is every other object.
void beginBodies(DPKGCBodies& bodies, const DPKGCFlow& flow) {
    const int objects = bodies.figure.ObjectCount();
    bodies.first.resize(objects);
    bodies.heading.resize(objects);
    bodies.size.assign(objects, 0);
    for (int i = 0; i < objects; ++i) {
        // If objects 0 and 2 form a rigid set that goes by the number 0, size[0] is 2 and size[2]
        // stays 0.
        ++bodies.size[bodies.first[i] = flow.Body(i)];
        bodies.heading[i] = flow.Heading(i);
    }
    bodies.home = bodies.first;
    bodies.above.assign(objects, -1);
    for (const DPKGCFigure::Membership& member : bodies.figure.memberships)
        if (member.body == bodies.figure.heldBody) bodies.held = bodies.first[member.object];
}

} // namespace

DPKGCBuilder::DPKGCBuilder(DPKGCBodies& bodies, DPKGCMerging& merging, std::vector<char>& surplus, bool closedForms)
    : bodies_(bodies),
      merging_(merging),
      surplus_(surplus),
      closedForms_(closedForms),
      maySurplusHide_(tieDirections(bodies, surplus)),
      flow_(bodies.figure.isLine, bodies.directions),
      mark_(bodies.figure.ObjectCount()) {
    flow_.ReserveEdges(bodies.figure.constraints.size());
    constraintOf_.reserve(bodies.figure.constraints.size());
    steps_.reserve(bodies.figure.ObjectCount());
    // Rigid sets must be joined in the flow first, since beginBodies reads from it which body each
    // object is in.
    DPKGCMergeBodies(bodies.figure, flow_);
    beginBodies(bodies, flow_);
}

void DPKGCBuilder::Build(bool findParts) {
    const std::vector<DPKGCFigure::Constraint>& constraints = bodies_.figure.constraints;
    bodies_.Begin({bodies_.figure.drawn.data(), static_cast<std::size_t>(bodies_.givenObjects)});
    merging_.Begin();
    // Angles are already in the directions, so they are kept out of the flow. Without findParts it
    // stays empty, and everything ends up among the ties.
    for (int i = 0; i < static_cast<int>(constraints.size()); ++i)
        if (!surplus_[i] && constraints[i].relation != Relation::LinesAngle) findParts ? enter(i) : kept_.push_back(i);
    sweep();
    collectRest();
}

void DPKGCBuilder::enter(int number) {
    const DPKGCFigure::Constraint& constraint = bodies_.figure.constraints[number];
    const int edge = flow_.AddEdge(constraint.a, constraint.b);
    constraintOf_.push_back(number);
    const int units = 1 + DPKGCFlow::RigidFreedom;
    // The constraint uses one unit, and a rigid part keeps RigidFreedom. If that is 3, fewer than
    // 4 means that the constraint depends on others, exactly 4 that the bodies reached become
    // rigid with it, and 5 that they can still move.
    const int found = flow_.Find(edge, units + 1);
    if (found < units) {
        flow_.Drop(edge);
        surplus_[number] = maySurplusHide_ = true;
        return;
    }
    flow_.Take(edge);
    if (found > units) return;
    rigid_ = flow_.Reached();
    if (merge(rigid_)) return grow();
    // Counted as rigid, but something can still move: what was entered last depends on the others. Where several bodies
    // meet that may be so in the solution only, as with circles that touch: then it is needed all the same.
    flow_.Drop(edge);
    maySurplusHide_ = true;
    surplus_[number] = !isMeeting_;
    kept_.push_back(number);
}

// A new part may complete larger ones. Only edges of what it absorbed can show them.
void DPKGCBuilder::grow() {
    while (!open_.empty()) {
        const int edge = open_.back();
        open_.pop_back();
        // This edge has already taken its unit, so the limit is one lower than in enter. A merge
        // that fails cuts the stack back to its former length, so the loop comes to an end.
        if (flow_.IsInner(edge) || flow_.Find(edge, DPKGCFlow::RigidFreedom + 1) > DPKGCFlow::RigidFreedom) continue;
        rigid_ = flow_.Reached();
        merge(rigid_);
    }
}

// Directions that were tied on the way may have made parts rigid anywhere.
void DPKGCBuilder::sweep() {
    while (merging_.TakeDirectionsTied())
        for (int edge = 0; edge < flow_.EdgeCount(); ++edge) {
            open_.push_back(edge);
            grow();
        }
}

// False when something in them can still move.
bool DPKGCBuilder::merge(const std::vector<int>& bodies) {
    if (bodies.size() < 2) return false;
    const int base = chooseBase(bodies);
    const std::size_t openBefore = open_.size();
    collectInner(bodies, base);
    // More constraints than there is freedom to take away means that at least one of them depends
    // on the others.
    maySurplusHide_ |= static_cast<int>(inner_.size()) > freedomBetween(bodies);

    DPKGCMerging::Step step = merging_.Choose(bodies, base, inner_, closedForms_);
    flow_.Detach(bodies, detached_);
    const Placement placement = merging_.Try(step);
    if (placement == Placement::Open) {
        // Undoes the detaching: each edge takes its unit again if the flow still finds one for it.
        for (int edge : detached_)
            if (flow_.Find(edge, 1) == 1) flow_.Take(edge);
        isMeeting_ = step.form == DPKGCMerging::Form::Poses;
        open_.resize(openBefore);
        return false;
    }
    // A lone point has no heading, but the part it becomes the base of can turn and needs one.
    if (bodies_.heading[base] < 0) bodies_.heading[base] = base;
    merging_.Settle(step, placement);
    steps_.push_back(step);
    for (int body : bodies) {
        // Merging point 4 and part 7 into 2 sets home[4] and above[7] to 2. The objects inside 7
        // keep their home and are reached through 7, so a merge costs the same however large its
        // parts are.
        if (body == base) continue;
        (bodies_.size[body] == 1 ? bodies_.home : bodies_.above)[body] = base;
        bodies_.size[base] += bodies_.size[body];
    }
    flow_.Merge(bodies, base, bodies_.heading[base], detached_);
    return true;
}

// The constraints between the bodies. Those that lead out of what is added to the base may show a larger part.
void DPKGCBuilder::collectInner(const std::vector<int>& bodies, int base) {
    const int stamp = ++stamp_;
    for (int body : bodies) mark_[body] = stamp;
    inner_.clear();
    for (int body : bodies) {
        if (body == base) continue;
        flow_.ForEachEdge(body, [&](int edge) {
            const int other = flow_.End(edge, 0) == body ? flow_.End(edge, 1) : flow_.End(edge, 0);
            // An edge between two added bodies is met from both ends and taken from the lower
            // number only. One to the base is met once, because the base is skipped.
            if (mark_[other] != stamp)
                open_.push_back(edge);
            else if (other == base || body < other)
                inner_.push_back(constraintOf_[edge]);
        });
    }
    std::sort(inner_.begin(), inner_.end());
}

int DPKGCBuilder::chooseBase(const std::vector<int>& bodies) const {
    const auto rank = [&](int body) {
        // The held body must be the base, since the base keeps its frame. After that come the
        // larger body, a line before a point, and the lower number, so the choice is always
        // definite.
        return std::tuple(body == bodies_.held, bodies_.size[body], bodies_.figure.isLine[body], -body);
    };
    return *std::max_element(bodies.begin(), bodies.end(), [&](int a, int b) { return rank(a) < rank(b); });
}

// How many constraints it takes to make the bodies one.
int DPKGCBuilder::freedomBetween(const std::vector<int>& bodies) const {
    const std::vector<int>& headings = bodies_.heading;
    int freedom = -DPKGCFlow::RigidFreedom;
    for (std::size_t i = 0; i < bodies.size(); ++i) {
        const int heading = headings[bodies[i]];
        // A lone line can be shifted in one way that matters, anything else in two, and each class
        // of tied directions adds one turn. Two points and a line have 2 + 2 + 1 + 1 = 6; if
        // RigidFreedom is 3, it takes 3 constraints to join them.
        freedom += bodies_.size[bodies[i]] == 1 && bodies_.figure.isLine[bodies[i]] ? 1 : 2;
        if (heading < 0) continue;
        const bool isTied = std::any_of(bodies.begin(), bodies.begin() + i, [&](int other) {
            return headings[other] >= 0 && bodies_.directions.AreTied(headings[other], heading);
        });
        freedom += !isTied;
    }
    return freedom;
}

void DPKGCBuilder::collectRest() {
    for (int i = 0; i < bodies_.figure.ObjectCount(); ++i)
        if (flow_.Body(i) == i) topBodies_.push_back(i);
    ties_ = kept_;
    for (int edge = 0; edge < flow_.EdgeCount(); ++edge)
        if (!flow_.IsInner(edge)) ties_.push_back(constraintOf_[edge]);
    // Constraints that were kept early may have had both their ends merged into one part since
    // then.
    std::erase_if(ties_, [this](int number) {
        const DPKGCFigure::Constraint& tie = bodies_.figure.constraints[number];
        return flow_.Body(tie.a) == flow_.Body(tie.b);
    });
    maySurplusHide_ |= !ties_.empty();
}
