#include "solver/core/DPKGCSurplus.h"

#include "solver/core/DPKGCFlow.h"
#include "solver/foundation/DPKGroups.h"

#include <algorithm>

namespace {

using Relation = DPKGCFigure::Relation;

constexpr double SameDirection = 1e-9;

std::vector<std::vector<int>> membersByBody(const DPKGCFigure& figure) {
    std::vector<std::vector<int>> members(figure.bodyCount);
    for (const DPKGCFigure::Membership& member : figure.memberships) members[member.body].push_back(member.object);
    return members;
}

} // namespace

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
        const auto line = std::find_if(members.begin(), members.end(), [&](int i) { return figure.isLine[i]; });
        flow.Merge(members, members.front(), line == members.end() ? members.front() : *line, {});
    }
}

DPKGCSurplus::DPKGCSurplus(const DPKGCFigure& figure)
    : figure_(figure), directions_(figure.ObjectCount()), surplus_(figure.constraints.size(), 0) {
    DPKGCTieBodies(figure, directions_);
    countAngles();
    countOffsets();
    countFreedoms();
}

void DPKGCSurplus::countAngles() {
    for (const bool isAuxiliary : {false, true}) // so that of a cycle with an auxiliary angle that one is left out
        for (int i = 0; i < static_cast<int>(figure_.constraints.size()); ++i) {
            const DPKGCFigure::Constraint& constraint = figure_.constraints[i];
            if (constraint.relation != Relation::LinesAngle || constraint.isAuxiliary != isAuxiliary) continue;
            if (directions_.Join(constraint.a, constraint.b, constraint.value) < 0) accuse(i);
        }
}

void DPKGCSurplus::countOffsets() {
    // Lines of one direction, whichever way they point, form a family. A single line can't close a cycle.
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
        if (turn < -SameDirection) turn += Geo2DPi;
        if (turn > Geo2DPi - SameDirection) turn -= Geo2DPi;
        directions.push_back({root, turn, i});
    }
    std::sort(directions.begin(), directions.end(), [](const Direction& a, const Direction& b) {
        return a.root != b.root ? a.root < b.root : a.turn != b.turn ? a.turn < b.turn : a.line < b.line;
    });
    std::vector<int> family(figure_.ObjectCount(), -1);
    int families = 0;
    for (std::size_t first = 0, next; first < directions.size(); first = next) {
        for (next = first + 1; next < directions.size() && directions[next].root == directions[first].root &&
                               directions[next].turn - directions[next - 1].turn < SameDirection;)
            ++next;
        if (next - first < 2) continue;
        for (std::size_t i = first; i < next; ++i) family[directions[i].line] = families;
        ++families;
    }
    if (families == 0) return;

    std::vector<std::vector<int>> distances(families);
    for (int i = 0; i < static_cast<int>(figure_.constraints.size()); ++i) {
        const DPKGCFigure::Constraint& constraint = figure_.constraints[i];
        if (constraint.relation == Relation::PointLineDistance && family[constraint.b] >= 0)
            distances[family[constraint.b]].push_back(i);
    }

    // The members of a body whose direction belongs to the family have known positions along its axis: they are one.
    std::vector<int> bodyOf(figure_.ObjectCount(), -1), firstLine(figure_.bodyCount, -1);
    for (const DPKGCFigure::Membership& member : figure_.memberships) {
        bodyOf[member.object] = member.body;
        if (figure_.isLine[member.object]) firstLine[member.body] = member.object;
    }

    const int objects = figure_.ObjectCount();
    std::vector<int> local(objects + figure_.bodyCount), seen(local.size(), -1); // numbers within the family at hand
    DPKGroups groups;
    for (int f = 0; f < families; ++f) {
        groups.Clear();
        const auto node = [&](int object, int line) {
            const int body = bodyOf[object];
            const bool isKnown = body >= 0 && firstLine[body] >= 0 && directions_.AreTied(firstLine[body], line);
            const int number = isKnown ? objects + body : object;
            if (seen[number] != f) {
                seen[number] = f;
                local[number] = groups.Add();
            }
            return local[number];
        };
        for (int i : distances[f]) {
            const DPKGCFigure::Constraint& constraint = figure_.constraints[i];
            const int a = node(constraint.a, constraint.b), b = node(constraint.b, constraint.b);
            if (groups.Find(a) == groups.Find(b))
                accuse(i);
            else
                groups.Join(a, b);
        }
    }
}

void DPKGCSurplus::countFreedoms() {
    DPKGCFlow flow(figure_.isLine, directions_);
    DPKGCMergeBodies(figure_, flow);
    for (int i = 0; i < static_cast<int>(figure_.constraints.size()); ++i) {
        const DPKGCFigure::Constraint& constraint = figure_.constraints[i];
        if (surplus_[i] || constraint.relation == Relation::LinesAngle) continue;
        const int edge = flow.AddEdge(constraint.a, constraint.b);
        if (flow.Find(edge, 1 + DPKGCFlow::RigidFreedom) == 1 + DPKGCFlow::RigidFreedom) {
            flow.Take(edge);
        } else {
            accuse(i);
            flow.Drop(edge);
        }
    }
}
