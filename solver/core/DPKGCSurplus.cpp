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

class DPKGCSurplus::Forest {
public:
    explicit Forest(int nodes) : edges_(nodes) {}

    void Add(int a, int b, int constraint) {
        edges_[a].push_back({b, constraint});
        edges_[b].push_back({a, constraint});
        rooted_ = false;
    }
    // Calls visit with each constraint on the way from a to b; those of bodies are left out.
    template <class Visit>
    void Walk(int a, int b, Visit visit) {
        if (!rooted_) root();
        while (a != b) {
            int& deeper = depth_[a] >= depth_[b] ? a : b;
            if (above_[deeper].node < 0) return;
            if (above_[deeper].constraint >= 0) visit(above_[deeper].constraint);
            deeper = above_[deeper].node;
        }
    }

private:
    struct Edge {
        int node;
        int constraint;
    };

    void root() {
        rooted_ = true;
        const int nodes = static_cast<int>(edges_.size());
        above_.assign(nodes, {-1, -1});
        depth_.assign(nodes, -1);
        std::vector<int> open;
        for (int start = 0; start < nodes; ++start) {
            if (depth_[start] >= 0) continue;
            depth_[start] = 0;
            open.push_back(start);
            while (!open.empty()) {
                const int node = open.back();
                open.pop_back();
                for (const Edge& edge : edges_[node]) {
                    if (depth_[edge.node] >= 0) continue;
                    depth_[edge.node] = depth_[node] + 1;
                    above_[edge.node] = {node, edge.constraint};
                    open.push_back(edge.node);
                }
            }
        }
    }

    std::vector<std::vector<Edge>> edges_;
    std::vector<Edge> above_;
    std::vector<int> depth_;
    bool rooted_ = false;
};

DPKGCSurplus::DPKGCSurplus(const DPKGCFigure& figure)
    : figure_(figure),
      directions_(figure.ObjectCount()),
      surplus_(figure.constraints.size(), 0),
      involved_(figure.constraints.size(), 0) {
    Forest angles(figure.ObjectCount());
    DPKGCTieBodies(figure, directions_);
    countAngles(angles);
    countOffsets();
    countFreedoms(angles);
}

void DPKGCSurplus::countAngles(Forest& angles) {
    for (const std::vector<int>& members : membersByBody(figure_)) {
        int last = -1;
        for (int object : members) {
            if (!figure_.isLine[object]) continue;
            if (last >= 0) angles.Add(last, object, -1);
            last = object;
        }
    }
    std::vector<int> closing;
    for (const bool isAuxiliary : {false, true}) // so that of a cycle with an auxiliary angle that one is left out
        for (int i = 0; i < static_cast<int>(figure_.constraints.size()); ++i) {
            const DPKGCFigure::Constraint& constraint = figure_.constraints[i];
            if (constraint.relation != Relation::LinesAngle || constraint.isAuxiliary != isAuxiliary) continue;
            if (directions_.Join(constraint.a, constraint.b, constraint.value) >= 0)
                angles.Add(constraint.a, constraint.b, i);
            else if (isAuxiliary)
                surplus_[i] = anySurplus_ = true;
            else
                closing.push_back(i);
        }
    for (int i : closing) {
        accuse(i);
        angles.Walk(figure_.constraints[i].a, figure_.constraints[i].b, [&](int other) { involved_[other] = true; });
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
    std::vector<int> closing;
    for (int f = 0; f < families; ++f) {
        groups.Clear();
        closing.clear();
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
                closing.push_back(i);
            else
                groups.Join(a, b);
        }
        if (closing.empty()) continue;
        Forest forest(groups.Count());
        const auto end = [&](int i, bool second) {
            const DPKGCFigure::Constraint& constraint = figure_.constraints[i];
            return node(second ? constraint.b : constraint.a, constraint.b);
        };
        for (int i : distances[f])
            if (!std::binary_search(closing.begin(), closing.end(), i)) forest.Add(end(i, false), end(i, true), i);
        for (int i : closing) {
            accuse(i);
            forest.Walk(end(i, false), end(i, true), [&](int other) { involved_[other] = true; });
        }
    }
}

void DPKGCSurplus::countFreedoms(Forest& angles) {
    DPKGCFlow flow(figure_.isLine, directions_);
    DPKGCMergeBodies(figure_, flow);
    std::vector<int> constraintOf;
    for (int i = 0; i < static_cast<int>(figure_.constraints.size()); ++i) {
        const DPKGCFigure::Constraint& constraint = figure_.constraints[i];
        if (surplus_[i] || constraint.relation == Relation::LinesAngle) continue;
        const int edge = flow.AddEdge(constraint.a, constraint.b);
        constraintOf.push_back(i);
        if (flow.Find(edge, 1 + DPKGCFlow::RigidFreedom) == 1 + DPKGCFlow::RigidFreedom) {
            flow.Take(edge);
            continue;
        }
        accuse(i);
        // What the search met, with the angles that tie the directions of its lines.
        std::vector<int> lines;
        for (int other : flow.ReachedEdges()) {
            involved_[constraintOf[other]] = true;
            if (const int line = figure_.constraints[constraintOf[other]].b; figure_.isLine[line])
                lines.push_back(line);
        }
        if (figure_.isLine[constraint.b]) lines.push_back(constraint.b);
        std::sort(lines.begin(), lines.end(),
                  [&](int a, int b) { return std::pair(directions_.Root(a), a) < std::pair(directions_.Root(b), b); });
        for (std::size_t k = 1; k < lines.size(); ++k)
            if (directions_.AreTied(lines[k - 1], lines[k]))
                angles.Walk(lines[k - 1], lines[k], [&](int other) { involved_[other] = true; });
        flow.Drop(edge);
    }
}
