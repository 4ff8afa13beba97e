/*
 * Cuts a figure at points that alone hold parts of it together. Constraints and memberships become
 * the links of one graph, with the objects and behind them the bodies as vertices. Blocks splits
 * the links where a single vertex separates them and rejoins the groups that meet at a vertex
 * which may not be cut. The constructor then gives each further group at a point a copy of its own
 * and redirects the group's constraints and memberships to it, while original remembers where each
 * copy came from.
 */
#include "solver/core/DPKGCHinges.h"

#include "solver/foundation/DPKGroups.h"

#include <algorithm>
#include <numeric>
#include <utility>

namespace {

struct Link {
    int ends[2]; // objects, then bodies
};

// The links of a graph, grouped so that two groups share no vertex but cut points.
class Blocks {
public:
    Blocks(const std::vector<Link>& links, int vertexCount, const std::vector<char>& mayBeCut)
        : links_(links), blockOf_(links.size(), -1), order_(vertexCount, 0), low_(vertexCount, 0) {
        buildAdjacency(vertexCount);
        for (int vertex = 0; vertex < vertexCount; ++vertex)
            if (!order_[vertex]) search(vertex);
        joinAcrossUncut(mayBeCut);
    }

    int GroupOf(int link) const { return groups_.Find(blockOf_[link]); }
    // The links at a vertex.
    const int* Begin(int vertex) const { return adjacent_.data() + start_[vertex]; }
    const int* End(int vertex) const { return adjacent_.data() + start_[vertex + 1]; }

private:
    // Counts shifted by one place become start positions by summing. Links {0, 1} and {1, 2} give
    // the starts 0, 1, 3, 4 and the adjacency 0, 0, 1, 1; at each vertex the links ascend.
    void buildAdjacency(int vertexCount) {
        start_.assign(vertexCount + 1, 0);
        for (const Link& link : links_)
            for (int end : link.ends) ++start_[end + 1];
        std::partial_sum(start_.begin(), start_.end(), start_.begin());
        adjacent_.resize(2 * links_.size());
        std::vector<int> next(start_.begin(), start_.end() - 1);
        for (std::size_t i = 0; i < links_.size(); ++i)
            for (int end : links_[i].ends) adjacent_[next[end]++] = static_cast<int>(i);
    }

    // A depth-first search with its own stack instead of recursion, so long chains don't use up
    // the call stack. low_ is the smallest visiting number known to be reachable from below a
    // vertex without the link that led there.
    void search(int root) {
        struct Visit {
            int vertex;
            int cameBy;
            int next;          // position in the adjacency
            std::size_t links; // on the stack when it began
        };
        std::vector<Visit> path{{root, -1, start_[root], 0}};
        std::vector<int> open;
        order_[root] = low_[root] = ++counter_;
        while (!path.empty()) {
            Visit& here = path.back();
            if (here.next < start_[here.vertex + 1]) {
                const int link = adjacent_[here.next++];
                // Comparing links rather than vertices lets a second link between the same two
                // vertices count as a way back, which keeps both in one block.
                if (link == here.cameBy || blockOf_[link] >= 0) continue;
                const Link& ends = links_[link];
                const int other = ends.ends[ends.ends[0] == here.vertex];
                if (order_[other]) {
                    // A closing link is stacked from its later vertex alone, so it enters a block
                    // once.
                    if (order_[other] < order_[here.vertex]) open.push_back(link);
                    low_[here.vertex] = std::min(low_[here.vertex], order_[other]);
                } else {
                    order_[other] = low_[other] = ++counter_;
                    const std::size_t size = open.size();
                    open.push_back(link);
                    // The size was taken before the link was stacked, so the link belongs to the
                    // block below it. The push may move the stack, and the reference here must not
                    // be used afterwards.
                    path.push_back({other, link, start_[other], size});
                }
                continue;
            }
            const Visit done = here;
            path.pop_back();
            if (path.empty()) break;
            const int parent = path.back().vertex;
            low_[parent] = std::min(low_[parent], low_[done.vertex]);
            // Nothing below reaches above the parent when low is at least its number, so the links
            // stacked since then form a block. In the chain 0-1-2 vertex 2 has low 3 against 2 and
            // its link is cut off; in a triangle low falls to 1, and all three links stay together
            // until the root.
            if (low_[done.vertex] < order_[parent]) continue;
            for (std::size_t i = done.links; i < open.size(); ++i) blockOf_[open[i]] = blockCount_;
            open.resize(done.links);
            ++blockCount_;
        }
    }

    void joinAcrossUncut(const std::vector<char>& mayBeCut) {
        groups_ = DPKGroups(blockCount_);
        for (std::size_t vertex = 0; vertex < mayBeCut.size(); ++vertex) {
            if (mayBeCut[vertex]) continue;
            // At a vertex without links Begin equals End, and nothing is read.
            const int* first = Begin(static_cast<int>(vertex));
            for (const int* link = first; link != End(static_cast<int>(vertex)); ++link)
                groups_.Join(blockOf_[*link], blockOf_[*first]);
        }
    }

    const std::vector<Link>& links_;
    std::vector<int> start_, adjacent_;
    std::vector<int> blockOf_;
    DPKGroups groups_;
    std::vector<int> order_, low_;
    int counter_ = 0, blockCount_ = 0;
};

} // namespace

DPKGCHinges::DPKGCHinges(DPKGCFigure input) : figure(std::move(input)) {
    const int objects = figure.ObjectCount();
    const std::size_t constraints = figure.constraints.size();
    std::vector<Link> links;
    links.reserve(constraints + figure.memberships.size());
    for (const DPKGCFigure::Constraint& constraint : figure.constraints)
        links.push_back({{constraint.a, constraint.b}});
    for (const DPKGCFigure::Membership& member : figure.memberships)
        links.push_back({{member.object, objects + member.body}});

    // Bodies keep 0, as cutting one would tear apart what it holds rigid. Of the objects, just
    // points that aren't auxiliary may be cut.
    std::vector<char> mayBeCut(objects + figure.bodyCount, 0);
    for (int i = 0; i < objects; ++i) mayBeCut[i] = !figure.isLine[i];
    for (const int object : figure.auxiliary) mayBeCut[object] = false;
    Blocks blocks(links, objects + figure.bodyCount, mayBeCut);

    // The point itself stays with the group that comes first: with its rigid body, when it has one.
    std::vector<std::pair<int, int>> copies; // group, object
    // The count from before the loop keeps new copies from being examined themselves.
    for (int object = 0; object < objects; ++object) {
        if (figure.isLine[object]) continue;
        copies.clear();
        // Memberships are numbered after the constraints, so walking backwards meets them first.
        for (const int* link = blocks.End(object); link != blocks.Begin(object);) {
            const int group = blocks.GroupOf(*--link);
            auto copy = std::find_if(copies.begin(), copies.end(), [&](const auto& c) { return c.first == group; });
            if (copy == copies.end()) {
                int number = object;
                if (!copies.empty()) {
                    number = figure.AddPoint(figure.drawn[object].point.x, figure.drawn[object].point.y);
                    // Copies and entries grow in step: with 5 objects and point 2 in three groups,
                    // copies 5 and 6 arise and original holds {2, 2}. As objects are visited
                    // upwards, original stays sorted.
                    original.push_back(object);
                }
                copies.push_back({group, number});
                // The push may have moved the elements, so the iterator is taken anew.
                copy = copies.end() - 1;
            }
            if (copy->second == object) continue;
            const std::size_t at = static_cast<std::size_t>(*link);
            if (at < constraints) {
                DPKGCFigure::Constraint& constraint = figure.constraints[at];
                (constraint.a == object ? constraint.a : constraint.b) = copy->second;
            } else {
                figure.memberships[at - constraints].object = copy->second;
            }
        }
    }
}
