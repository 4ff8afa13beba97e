// What an assembly does with its rigid parts: lays them onto the drawing, solves what is left between them, and hangs
// hinged ones on each other.
#include "solver/core/DPKGCAssembly.h"

#include <algorithm>
#include <numeric>
#include <tuple>

void DPKGCAssembly::layOut() {
    // Bodies whose directions are tied find their turn together. The direction of a class is that of its root.
    std::vector<Geo2DPoint> turns(figure_.ObjectCount());
    const auto ownTurn = [&](int body) {
        return directions_.Turn(directions_.Root(heading_[body]), heading_[body]) - headingAngle(body);
    };
    for (int body : topBodies_) {
        if (heading_[body] < 0 || body == held_) continue;
        const Geo2DPoint turn = frame(body).fit.Turn();
        const Geo2DDirection own = Geo2DDirectionOf(-ownTurn(body));
        Geo2DPoint& sum = turns[directions_.Root(heading_[body])];
        sum.x += turn.x * own.cos - turn.y * own.sin;
        sum.y += turn.y * own.cos + turn.x * own.sin;
    }
    if (held_ >= 0 && heading_[held_] >= 0) {
        const Geo2DDirection fixed = Geo2DDirectionOf(-ownTurn(held_));
        turns[directions_.Root(heading_[held_])] = {fixed.cos, fixed.sin};
    }
    for (int body : topBodies_) {
        if (body == held_) {
            frame(body).motion = {};
            continue;
        }
        double turn = 0;
        if (heading_[body] >= 0) {
            const Geo2DPoint& root = turns[directions_.Root(heading_[body])];
            turn = std::atan2(root.y, root.x) + ownTurn(body);
        }
        const Geo2DDirection direction = Geo2DDirectionOf(turn);
        if (size_[body] == 1 && figure_.isLine[body]) {
            const Geo2DPoint middle = middleOf(body);
            frame(body).motion = Geo2DMotionThrough(direction, middle, middle);
        } else {
            frame(body).motion = frame(body).fit.MotionWith(direction);
        }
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
        const Geo2DMotion& motion = frame(moved.body).motion;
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
    if (!poses_.Solve()) result_ = NotConverged;
    for (std::size_t i = 0; i < group.bodies.size(); ++i)
        frame(group.bodies[i].body).motion = poses_.Pose(static_cast<int>(i) + 1);
}

// ------------------------------------------------------------------------------------------- hinges

// Hangs every component on one that is placed already. What hinges on what is held turns no more than it must. What
// hinges on another part follows its turn, so that the angle between them stays; the first two points of each tell how
// they are turned, but lines have a say where they belong to it.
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
                const double turn = (component == held ? 0 : directionChange(top(here))) +
                                    (component == held || components_[other].hasLines ? turnAbout(there, other)
                                                                                      : -directionChange(top(there)));
                moveComponent(other, Geo2DMotionThrough(Geo2DDirectionOf(turn), solvedValue(there).point,
                                                        solvedValue(here).point));
            }
        }
    }
}

// The turn about one of its points that brings a component nearest to how it was drawn around that point.
double DPKGCAssembly::turnAbout(int hinge, int component) const {
    DPKGCFit fit;
    for (int body : components_[component].bodies) {
        const Frame& frame = frames_[frameOf_[body]];
        fit.Add(frame.fit, frame.motion);
    }
    return fit.TurnAbout(solvedValue(hinge).point, drawn_[hinge].point);
}

void DPKGCAssembly::moveComponent(int component, const Geo2DMotion& motion) {
    for (int body : components_[component].bodies) Geo2DComposeMotion(&frame(body).motion, &motion);
}

// By how much a body is turned against the drawing.
double DPKGCAssembly::directionChange(int body) const {
    const auto& [a, b] = firstPoints_[body];
    if (body == held_ || a < 0) return 0;
    const Geo2DMotion& motion = frames_[frameOf_[body]].motion;
    if (b < 0) return heading_[body] < 0 ? 0 : std::atan2(motion.sin, motion.cos);
    const Geo2DPoint drawn = drawn_[b].point - drawn_[a].point;
    const Geo2DPoint solved = solvedValue(b).point - solvedValue(a).point;
    if (!areApart(drawn, {}) || !areApart(solved, {})) return 0;
    return std::atan2(drawn.x * solved.y - drawn.y * solved.x, drawn.x * solved.x + drawn.y * solved.y);
}

bool DPKGCAssembly::isViolated(const DPKGCFigure::Constraint& c, const DPKPlace& a, const DPKPlace& b) const {
    return !(std::abs(DPKGCFigure::Residual(c, a, b)) <= 10 * tolerance_);
}
