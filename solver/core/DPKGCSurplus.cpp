/*
 * Marks constraints of a figure as surplus in three passes, all run by the constructor, and the
 * order of the passes matters. The angle pass completes directions_, from which the offset pass
 * learns which lines are parallel and which the freedom pass hands to the flow. The freedom pass
 * leaves out what the passes before it marked, so that surplus constraints use up no freedom.
 * Within a pass constraints are taken by index, so of several that depend on each other the last
 * one reached is marked.
 */
#include "solver/core/DPKGCSurplus.h"

#include "solver/core/DPKGCFlow.h"
#include "solver/foundation/DPKGroups.h"

#include <algorithm>

namespace {

using Relation = DPKGCFigure::Relation;

// In radians. It serves both for comparing neighbours and for the wrap at pi, so that turns of
// -1e-12 and pi - 1e-12 both end up at about 0, next to each other.
constexpr double SameDirection = 1e-9;

// Keeps the order of the memberships, which decides what front() is in DPKGCMergeBodies. A body
// without members gets an empty list.
std::vector<std::vector<int>> membersByBody(const DPKGCFigure& figure) {
    std::vector<std::vector<int>> members(figure.bodyCount);
    for (const DPKGCFigure::Membership& member : figure.memberships) members[member.body].push_back(member.object);
    return members;
}

} // namespace

// Joins every further line of a body to its first one, at the angle drawn, so a body with n lines
// needs n - 1 joins.
void DPKGCTieBodies(const DPKGCFigure& figure, DPKGCDirections& directions) {
    std::vector<int> first(figure.bodyCount, -1);
    for (const DPKGCFigure::Membership& member : figure.memberships) {
        if (!figure.isLine[member.object]) continue;
        int& line = first[member.body];
        if (line < 0)
            line = member.object;
        else
            directions.Join(line, member.object,
                            Geo2DDirectionsAngle(&figure.drawn[line].line, &figure.drawn[member.object].line));
    }
}

void DPKGCMergeBodies(const DPKGCFigure& figure, DPKGCFlow& flow) {
    for (const std::vector<int>& members : membersByBody(figure)) {
        if (members.size() < 2) continue;
        // A line among the members is preferred for the third argument; a body of points alone
        // passes its first member there too.
        const auto line = std::find_if(members.begin(), members.end(), [&](int i) { return figure.isLine[i]; });
        flow.Merge(members, members.front(), line == members.end() ? members.front() : *line, {});
    }
}

DPKGCSurplus::DPKGCSurplus(const DPKGCFigure& figure)
    : figure_(figure), directions_(figure.ObjectCount()), surplus_(figure.constraints.size(), 0) {
    // Before the angles are counted, so that an angle between two lines of one body already closes
    // a cycle and is marked.
    DPKGCTieBodies(figure, directions_);
    countAngles();
    countOffsets();
    countFreedoms();
}

// A negative answer of Join means that the two lines were tied before. With angles A-B, B-C and an
// auxiliary A-C, the first round joins A, B and C, and the second marks A-C.
void DPKGCSurplus::countAngles() {
    for (const bool isAuxiliary : {false, true}) // so that of a cycle with an auxiliary angle that one is left out
        for (int i = 0; i < static_cast<int>(figure_.constraints.size()); ++i) {
            const DPKGCFigure::Constraint& constraint = figure_.constraints[i];
            if (constraint.relation != Relation::LinesAngle || constraint.isAuxiliary != isAuxiliary) continue;
            if (directions_.Join(constraint.a, constraint.b, constraint.value) < 0) accuse(i);
        }
}

// The distances of points from lines, one list for all lines of one direction, whichever way they point. A single line
// can't close a cycle and has none.
std::vector<std::vector<int>> DPKGCSurplus::offsetsByDirection() const {
    struct Direction {
        int root;
        double turn;
        int line;
    };
    std::vector<Direction> directions;
    for (int i = 0; i < figure_.ObjectCount(); ++i) {
        if (!figure_.isLine[i] || directions_.ClassSize(i) < 2) continue;
        const int root = directions_.Root(i);
        double turn = directions_.Turn(root, i);
        // Lines that point opposite ways share one axis, so a half turn is taken off or added:
        // -pi/2 becomes pi/2, and pi becomes 0.
        if (turn < -SameDirection) turn += Geo2DPi;
        if (turn > Geo2DPi - SameDirection) turn -= Geo2DPi;
        directions.push_back({root, turn, i});
    }
    // Brings parallel lines of one class next to each other; the line number breaks ties, so that
    // the result is the same each time.
    std::sort(directions.begin(), directions.end(), [](const Direction& a, const Direction& b) {
        return a.root != b.root ? a.root < b.root : a.turn != b.turn ? a.turn < b.turn : a.line < b.line;
    });
    std::vector<int> place(figure_.ObjectCount(), -1); // of a line's list
    int count = 0;
    for (std::size_t first = 0, next; first < directions.size(); first = next) {
        for (next = first + 1; next < directions.size() && directions[next].root == directions[first].root &&
                               directions[next].turn - directions[next - 1].turn < SameDirection;)
            ++next;
        // A run of one line keeps -1 in place, and its distances are passed over below.
        if (next - first < 2) continue;
        for (std::size_t i = first; i < next; ++i) place[directions[i].line] = count;
        ++count;
    }

    std::vector<std::vector<int>> offsets(count);
    for (int i = 0; count > 0 && i < static_cast<int>(figure_.constraints.size()); ++i) {
        const DPKGCFigure::Constraint& constraint = figure_.constraints[i];
        if (constraint.relation == Relation::PointLineDistance && place[constraint.b] >= 0)
            offsets[place[constraint.b]].push_back(i);
    }
    return offsets;
}

// Per direction, a distance joins the groups of its point and its line. With P-L, P-M and Q-M
// joined, Q-L finds both ends in one group and is marked.
void DPKGCSurplus::countOffsets() {
    const std::vector<std::vector<int>> offsets = offsetsByDirection();
    if (offsets.empty()) return;

    // The members of a body that has a line of the direction have known positions along the axis: they are one.
    const int objects = figure_.ObjectCount();
    // The last line listed stays in firstLine. Any line of the body will do, since all of them are
    // tied to each other.
    std::vector<int> bodyOf(objects, -1), firstLine(figure_.bodyCount, -1);
    for (const DPKGCFigure::Membership& member : figure_.memberships) {
        bodyOf[member.object] = member.body;
        if (figure_.isLine[member.object]) firstLine[member.body] = member.object;
    }

    std::vector<int> number(objects + figure_.bodyCount, -1); // along the axis at hand
    std::vector<int> numbered;
    for (const std::vector<int>& distances : offsets) {
        DPKGroups tied;
        const auto numberOf = [&](int object, int line) {
            const int body = bodyOf[object];
            const bool isKnown = body >= 0 && firstLine[body] >= 0 && directions_.AreTied(firstLine[body], line);
            // Bodies are numbered behind the objects: with 5 objects, body 0 is thing 5. A
            // distance within one such body gets the same number twice and is marked at once.
            const int thing = isKnown ? objects + body : object;
            if (number[thing] < 0) {
                number[thing] = tied.Add();
                numbered.push_back(thing);
            }
            return number[thing];
        };
        for (int i : distances) {
            const DPKGCFigure::Constraint& constraint = figure_.constraints[i];
            const int point = numberOf(constraint.a, constraint.b), line = numberOf(constraint.b, constraint.b);
            if (tied.Find(point) == tied.Find(line))
                accuse(i);
            else
                tied.Join(point, line);
        }
        // The numbers belong to this list's groups only. Resetting just those used spares a pass
        // over the whole figure for each direction.
        for (const int thing : numbered) number[thing] = -1;
        numbered.clear();
    }
}

void DPKGCSurplus::countFreedoms() {
    DPKGCFlow flow(figure_.isLine, directions_);
    DPKGCMergeBodies(figure_, flow);
    for (int i = 0; i < static_cast<int>(figure_.constraints.size()); ++i) {
        const DPKGCFigure::Constraint& constraint = figure_.constraints[i];
        if (surplus_[i] || constraint.relation == Relation::LinesAngle) continue;
        const int edge = flow.AddEdge(constraint.a, constraint.b);
        // Asks for one unit more than RigidFreedom. If less is found, the edge is dropped again,
        // so that a surplus constraint doesn't burden those after it.
        if (flow.Find(edge, 1 + DPKGCFlow::RigidFreedom) == 1 + DPKGCFlow::RigidFreedom) {
            flow.Take(edge);
        } else {
            accuse(i);
            flow.Drop(edge);
        }
    }
}
