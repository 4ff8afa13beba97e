/*
 * Distributes units of freedom among edges: an edge that has taken one holds it at a body or a
 * direction class it touches. Find gathers units at the ends of an edge, first what is spare
 * there, then what re-routing other edges sets free; Take hands one of them over and relies on the
 * ends and counts that this Find left behind. Merging goes through Detach, the caller's tying of
 * directions and Merge, in this order, because units are booked under the direction roots valid
 * before the tie.
 */
#include "solver/core/DPKGCFlow.h"

#include <algorithm>

DPKGCFlow::DPKGCFlow(const std::vector<char>& isLine, const DPKGCDirections& directions)
    : bodyCount_(static_cast<int>(isLine.size())),
      directions_(directions),
      bodies_(bodyCount_),
      heading_(bodyCount_),
      firstEnd_(bodyCount_, -1),
      lastEnd_(bodyCount_, -1),
      freedom_(2 * bodyCount_, 1),
      taken_(2 * bodyCount_, 0),
      takers_(2 * bodyCount_),
      visited_(2 * bodyCount_, 0),
      cameBy_(2 * bodyCount_) {
    for (int i = 0; i < bodyCount_; ++i) {
        heading_[i] = isLine[i] ? i : -1;
        // The direction vertices behind the bodies keep the 1 of the initializer. With three
        // objects, vertices 0 to 2 are bodies and 3 to 5 directions.
        freedom_[i] = isLine[i] ? 1 : 2;
    }
}

void DPKGCFlow::ReserveEdges(std::size_t count) {
    edges_.reserve(count);
    nextEnd_.reserve(2 * count);
}

int DPKGCFlow::AddEdge(int a, int b) {
    const int edge = EdgeCount();
    edges_.push_back({a, b, -1});
    // Edge 3 owns the ends 6 and 7, so halving an end gives its edge. A new end closes its list
    // with -1.
    nextEnd_.resize(2 * edge + 2, -1);
    for (int side = 0; side < 2; ++side) {
        const int body = End(edge, side), end = 2 * edge + side;
        if (lastEnd_[body] >= 0)
            nextEnd_[lastEnd_[body]] = end;
        else
            firstEnd_[body] = end;
        lastEnd_[body] = end;
    }
    return edge;
}

// Repeated vertices are left out: two parallel lines share one direction, whose unit would
// otherwise count twice.
int DPKGCFlow::collectEnds(int edge, std::array<int, 4>& ends) const {
    int count = 0;
    const auto add = [&](int vertex) {
        if (std::find(ends.begin(), ends.begin() + count, vertex) == ends.begin() + count) ends[count++] = vertex;
    };
    for (int side = 0; side < 2; ++side) {
        const int body = End(edge, side);
        add(body);
        if (heading_[body] >= 0) add(vertexOfDirection(heading_[body]));
    }
    return count;
}

int DPKGCFlow::Find(int edge, int units) {
    endCount_ = collectEnds(edge, ends_);
    // What the ends have themselves needs no search.
    int found = 0;
    // For two untouched points and 4 units this holds 2 and 2, and no search follows.
    for (int i = 0; i < endCount_; ++i) {
        held_[i] = std::min(spare(ends_[i]), units - found);
        found += held_[i];
    }
    while (found < units && findUnit()) ++found;
    if (found < units) {
        // The queue of the failed search holds all it visited. Direction vertices are dropped;
        // after a successful Find the old list remains.
        reachedBodies_.clear();
        for (int vertex : queue_)
            if (vertex < bodyCount_) reachedBodies_.push_back(vertex);
    }
    return found;
}

// One more unit for the ends: from the nearest vertex with a free one, over edges that can do without theirs.
bool DPKGCFlow::findUnit() {
    // A new visit number makes all earlier marks stale without clearing the array.
    ++visit_;
    queue_.clear();
    const auto reach = [this](int vertex, int edge) {
        if (visited_[vertex] == visit_) return false;
        visited_[vertex] = visit_;
        cameBy_[vertex] = edge;
        queue_.push_back(vertex);
        // The ends are reached with edge -1 and never answer true, as their spare units are
        // already held.
        return edge >= 0 && spare(vertex) > 0;
    };
    for (int i = 0; i < endCount_; ++i) reach(ends_[i], -1);
    for (std::size_t next = 0; next < queue_.size(); ++next) {
        const int vertex = queue_[next];
        for (int i = 0; i < taken_[vertex]; ++i) {
            const int edge = takers_[vertex][i];
            for (int side = 0; side < 2; ++side) {
                const int body = End(edge, side), heading = heading_[body];
                // The first success ends the condition, so the vertex with the spare unit is the
                // last in the queue.
                if (reach(body, edge) || (heading >= 0 && reach(vertexOfDirection(heading), edge))) {
                    bringFrom(queue_.back());
                    return true;
                }
            }
        }
    }
    return false;
}

// Each edge on the way takes its unit one vertex further on, which leaves one at an end.
void DPKGCFlow::bringFrom(int vertex) {
    while (cameBy_[vertex] >= 0) {
        // The old vertex must be read before takeBack clears it. If an edge holds its unit at A
        // and also touches B with a spare one, it moves to B and A becomes free.
        const int edge = cameBy_[vertex], from = edges_[edge].into;
        takeBack(edge);
        give(vertex, edge);
        vertex = from;
    }
    ++held_[std::find(ends_.begin(), ends_.end(), vertex) - ends_.begin()];
}

void DPKGCFlow::Take(int edge) {
    for (int i = 0; i < endCount_; ++i)
        if (held_[i] > 0) return give(ends_[i], edge);
}

void DPKGCFlow::Drop(int edge) {
    takeBack(edge);
    // Inner edges leave the lists by themselves.
    edges_[edge].b = edges_[edge].a;
}

void DPKGCFlow::give(int vertex, int edge) {
    takers_[vertex][taken_[vertex]++] = edge;
    edges_[edge].into = vertex;
}

void DPKGCFlow::takeBack(int edge) {
    const int vertex = edges_[edge].into;
    if (vertex < 0) return;
    auto& takers = takers_[vertex];
    // Of two takers the second moves up when the first goes; when the second goes, lowering the
    // count is enough.
    if (takers[0] == edge) takers[0] = takers[1];
    --taken_[vertex];
    edges_[edge].into = -1;
}

void DPKGCFlow::Detach(std::span<const int> bodies, std::vector<int>& detached) {
    detached.clear();
    const auto empty = [&](int vertex) {
        while (taken_[vertex] > 0) {
            detached.push_back(takers_[vertex][0]);
            takeBack(takers_[vertex][0]);
        }
    };
    for (int body : bodies) {
        empty(body);
        if (heading_[body] >= 0) empty(vertexOfDirection(heading_[body]));
    }
}

void DPKGCFlow::Merge(std::span<const int> bodies, int base, int heading, std::span<const int> detached) {
    for (int body : bodies) {
        if (body == base) continue;
        bodies_.Join(body, base);
        // A body without edges has no last end, and splicing its -1 would lose the tail of the
        // base's list.
        if (firstEnd_[body] < 0) continue;
        if (lastEnd_[base] >= 0)
            nextEnd_[lastEnd_[base]] = firstEnd_[body];
        else
            firstEnd_[base] = firstEnd_[body];
        lastEnd_[base] = lastEnd_[body];
    }
    heading_[base] = heading;
    // A line as base had 1 here. The position's 2 and the direction's 1 make the 3 that a rigid
    // body keeps.
    freedom_[base] = 2;
    // What is inside now needs no unit any more; the others find theirs again at the new body or beyond.
    for (int edge : detached)
        if (!IsInner(edge) && Find(edge, 1) == 1) Take(edge);
}
