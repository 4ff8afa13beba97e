/*
 * Computes places on a plain graph of nodes, without touching the boxes themselves. The hierarchy
 * and the order layouter share one path: links that close circles are left out, jobs are sorted
 * into levels, the levels are spread out, and constraints come last because they take their place
 * from their jobs. A layouter may refuse a graph, and then the one before it in the table has its
 * turn. Adding nodes works differently: what already stands keeps its place, and room is sought
 * around it.
 */
#include "scheduler/ui/pert/layouters.h"

#include <algorithm>
#include <set>

namespace {

constexpr int boxWidth = 140, boxHeight = 90, sideGap = 15, rowGap = 10, firstTop = 10, levelHeight = 100;

using Neighbours = std::vector<int> PERTNode::*;

// The links that don't close a circle: those to a node that the walk is still inside of are left out.
std::vector<std::vector<int>> withoutCircles(const PERTGraph& graph, Neighbours next) {
    enum State : char { New, Inside, Done };
    std::vector<std::vector<int>> kept(graph.size());
    std::vector<State> states(graph.size(), New);
    // The walk goes depth first with its own stack of nodes and the next link to follow in each,
    // so long chains don't deepen the call stack.
    std::vector<std::pair<int, std::size_t>> path;
    for (int start = 0; start < int(graph.size()); ++start) {
        if (states[start] != New) continue;
        path.push_back({start, 0});
        states[start] = Inside;
        while (!path.empty()) {
            auto& [node, link] = path.back();
            const std::vector<int>& links = graph[node].*next;
            if (link == links.size()) {
                states[node] = Done;
                path.pop_back();
                continue;
            }
            const int to = links[link++];
            // With A to B and B back to A, the walk from A is still inside A when it looks at B's
            // link; that one is dropped and A to B is kept.
            if (states[to] == Inside) continue;
            kept[node].push_back(to);
            if (states[to] == New) {
                states[to] = Inside;
                // This may move the elements of the path, after which the references node and link
                // are no longer valid; nothing may use them below it.
                path.push_back({to, 0});
            }
        }
    }
    return kept;
}

struct Levels {
    std::vector<std::vector<int>> nodes;
    std::vector<std::vector<int>> followers; // in the level after, each node below one
};

Levels findLevels(const PERTGraph& graph, Neighbours next, const std::vector<int>& first) {
    const auto links = withoutCircles(graph, next);
    // A node's level is its longest way from a start. waiting counts the links that lead to it
    // from reached nodes, and it passes its level on only when the count is zero. With A to B, B
    // to C and A to C, C gets level 2 and hangs below B. This needs links without circles, or some
    // counts would never reach zero.
    std::vector<int> level(graph.size(), -1), waiting(graph.size(), 0);

    // Only what the first nodes lead to takes part.
    std::vector<int> reached = first;
    for (const int node : first) level[node] = 0;
    for (std::size_t i = 0; i < reached.size(); ++i)
        for (const int to : links[reached[i]]) {
            ++waiting[to];
            if (level[to] < 0) {
                level[to] = 0;
                reached.push_back(to);
            }
        }
    std::vector<int> order;
    for (const int node : reached)
        if (waiting[node] == 0) order.push_back(node);
    for (std::size_t i = 0; i < order.size(); ++i)
        for (const int to : links[order[i]]) {
            level[to] = std::max(level[to], level[order[i]] + 1);
            if (--waiting[to] == 0) order.push_back(to);
        }

    Levels levels{{{}}, std::vector<std::vector<int>>(graph.size())};
    // A first node that others lead to has moved to a deeper level and is not a start any more.
    // This lets the order layouter pass in all jobs.
    for (const int node : first)
        if (level[node] == 0) levels.nodes[0].push_back(node);
    std::vector<bool> placed(graph.size(), false);
    for (int i = 0; !levels.nodes[i].empty(); ++i) {
        std::vector<int> nextLevel;
        for (const int node : levels.nodes[i])
            for (const int to : links[node])
                if (level[to] == i + 1 && !placed[to]) {
                    placed[to] = true;
                    levels.followers[node].push_back(to);
                    nextLevel.push_back(to);
                }
        levels.nodes.push_back(std::move(nextLevel));
    }
    levels.nodes.pop_back();
    return levels;
}

// Measures across and along the levels; rows run from left to right and follow one another downwards, columns the other
// way round.
void placeLevels(PERTGraph& graph, const Levels& levels, bool inRows) {
    const int cell = inRows ? boxWidth : boxHeight, gap = inRows ? sideGap : rowGap;
    const auto extent = [&](int node) {
        return std::max(cell, inRows ? graph[node].place.width() : graph[node].place.height());
    };

    // Spans are summed from the deepest level upwards, since a node needs those of its followers.
    // Two followers of width 140 take 140 + 2 * 15 = 170 each, so their parent gets 340 and stands
    // at 100, centred above them at 15 and 185.
    std::vector<int> span(graph.size(), 0), begin(graph.size(), 0);
    for (auto level = levels.nodes.rbegin(); level != levels.nodes.rend(); ++level)
        for (const int node : *level) {
            int inside = 0;
            for (const int follower : levels.followers[node]) inside += span[follower];
            span[node] = std::max(inside, extent(node) + 2 * gap);
        }

    int cursor = 0, along = inRows ? firstTop : sideGap;
    for (const int node : levels.nodes[0]) {
        begin[node] = cursor;
        cursor += span[node];
    }
    for (const auto& level : levels.nodes) {
        // The least depth keeps levels evenly apart: rows start at 10, 110, 210 while no box is
        // higher than 90. A box of 120 moves the next row from 110 to 140.
        int deepest = inRows ? levelHeight - firstTop : boxWidth;
        for (const int node : level) {
            int inside = begin[node];
            for (const int follower : levels.followers[node]) {
                begin[follower] = inside;
                inside += span[follower];
            }
            const int across = begin[node] + (span[node] - extent(node)) / 2;
            QRect& place = graph[node].place;
            place.moveTopLeft(inRows ? QPoint(across, along) : QPoint(along, across));
            deepest = std::max(deepest, inRows ? place.height() : place.width());
        }
        along += deepest + (inRows ? firstTop : sideGap);
    }
}

// In the middle of its jobs, or, when a box is there, as near as a look around finds room.
void placeConstraint(PERTGraph& graph, int node) {
    const std::vector<int>& joined = graph[node].joined;
    if (joined.empty()) return;
    // Sums are wide enough for many jobs. The size is cast before dividing because an unsigned
    // divisor would turn a negative sum into a huge number.
    qint64 x = 0, y = 0;
    for (const int job : joined) {
        x += (graph[job].place.left() + graph[job].place.right() + 1) / 2;
        y += (graph[job].place.top() + graph[job].place.bottom() + 1) / 2;
    }
    QPoint centre(int(x / qint64(joined.size())), int(y / qint64(joined.size())));

    const auto isTaken = [&] {
        // Only the centre point is tested. Constraints that have yet to be placed count with the
        // place they had before.
        for (int other = 0; other < int(graph.size()); ++other)
            if (other != node && graph[other].place.contains(centre)) return true;
        return false;
    };
    static constexpr QPoint directions[] = {{0, 1}, {0, -1}, {1, 0}, {-1, 0}, {1, 1}, {1, -1}, {-1, 1}, {-1, -1}};
    int step = 5;
    // Steps add up, but the eight directions cancel out, so each round begins in the middle again,
    // with a step of 10, then 20, up to 5120. If 80 tries find nothing, the centre is back where
    // it began.
    for (int k = 0; k < 80 && isTaken(); ++k) {
        if (k % 8 == 0) step *= 2;
        centre += directions[k % 8] * step;
    }
    QRect& place = graph[node].place;
    place.moveTopLeft(centre - QPoint(place.width() / 2, place.height() / 2));
}

void placeConstraints(PERTGraph& graph) {
    for (int node = 0; node < int(graph.size()); ++node)
        if (!graph[node].isJob) placeConstraint(graph, node);
}

// Five places a row; a box that is larger than one takes several.
bool layOutSamples(PERTGraph& graph) {
    constexpr int margin = 10, placeWidth = 200, placeHeight = 100, rowEnd = 1000;
    QPoint corner(margin, margin);
    int deepest = 0;
    for (PERTNode& node : graph) {
        // A width of 140 takes one place, 250 takes two.
        const int wanted = (node.place.width() / placeWidth + 1) * placeWidth;
        // A box wider than a whole row stays in an empty one instead of starting yet another.
        if (corner.x() > margin && corner.x() + wanted > margin + rowEnd) {
            corner = {margin, corner.y() + (deepest / placeHeight + 1) * placeHeight};
            deepest = 0;
        }
        node.place.moveTopLeft(corner);
        corner.rx() += wanted;
        deepest = std::max(deepest, node.place.height());
    }
    return true;
}

bool layOutHierarchy(PERTGraph& graph) {
    // Node 0 is the root. The search for circles starts there too, so no link kept among its
    // descendants leads back to it and it stays in level 0.
    placeLevels(graph, findLevels(graph, &PERTNode::nested, {0}), true);
    placeConstraints(graph);
    return true;
}

bool layOutOrder(PERTGraph& graph) {
    std::vector<int> jobs;
    bool ordered = false;
    for (int node = 0; node < int(graph.size()); ++node)
        if (graph[node].isJob) {
            jobs.push_back(node);
            ordered |= !graph[node].followers.empty();
        }
    // Without a single follower there is nothing to sort by; refusing makes layOut() fall back to
    // the hierarchy.
    if (!ordered) return false;
    placeLevels(graph, findLevels(graph, &PERTNode::followers, jobs), false);
    placeConstraints(graph);
    return true;
}

} // namespace

const PERTLayouter layouters[layouterCount] = {
    {"Sample layouter", layOutSamples}, {"Job hierarchy", layOutHierarchy}, {"Job order", layOutOrder}};

// The number must be below layouterCount. Going down ends at 0 at the latest, which is run without
// asking for its answer.
void layOut(PERTGraph& graph, int layouter) {
    if (graph.empty()) return;
    while (layouter > 0 && !layouters[layouter].layOut(graph)) --layouter;
    if (layouter == 0) layouters[0].layOut(graph);
}

void placeAdded(PERTGraph& graph, const std::vector<int>& added) {
    constexpr int step = boxWidth + sideGap;
    QSize largest(0, 0);
    std::vector<bool> isAdded(graph.size());
    for (const int node : added) {
        isAdded[node] = true;
        if (graph[node].isJob) largest = largest.expandedTo(graph[node].place.size());
    }
    // Columns of the row below the root where even the largest meets nothing
    std::set<int> taken;
    for (std::size_t node = 0; node < graph.size(); ++node) {
        const QRect& other = graph[node].place;
        // The strip is one wide at the node's own left edge, so this only asks whether the node
        // overlaps the row in height.
        if (isAdded[node] || !other.intersects({other.left(), levelHeight, 1, largest.height()})) continue;
        // The first column where the largest new box, with its gap, would reach this node. With a
        // largest width of 140 and a node from 200 to 339, it is 200 / 155 = 1; columns 1 and 2,
        // at 170 and 325, are taken and column 3, at 480, is free. The bound of 0 keeps columns
        // from becoming negative.
        const int from = std::max(other.left() - sideGap - largest.width() + step, 0) / step;
        for (int column = from; sideGap + column * step <= other.right(); ++column) taken.insert(column);
    }
    int column = 0;
    for (const int node : added) {
        if (!graph[node].isJob) continue;
        while (taken.contains(column)) ++column;
        graph[node].place.moveTopLeft({sideGap + column * step, levelHeight});
        // A box wider than the step covers further columns: at 200 the next box starts two columns
        // on.
        column += 1 + graph[node].place.width() / step;
    }
    // Only now, since a new constraint may join jobs that have just got their places.
    for (const int node : added)
        if (!graph[node].isJob) placeConstraint(graph, node);
}
