// Finds rigid parts and surplus constraints by counting freedoms locally.
//
// Every body (a point, a line, or a part that was found rigid) is a vertex with the freedom of its position: 2, or 1
// for a line, whose offset alone counts. Every class of tied directions is a vertex with freedom 1, shared by all lines
// and parts whose directions belong to it. A constraint is an edge that takes one unit from one of the vertices it
// touches: its two bodies and their directions.
//
// A set of constraints is independent when each finds a unit, and a rigid body in the plane keeps 3. So a new
// constraint asks for 1 + 3 units: when they can't be had, it depends on the others; when they can and a fifth can't,
// then the vertices that the search reached form a rigid part. Units are found by re-routing what other edges took,
// along shortest ways. This is the flow distribution of geometric constraint graphs; counting directions by class is
// what makes it right for horizontal, vertical and parallel lines.
//
// Merging a rigid part keeps the units of the edges that lead out of it. Searches stop as soon as enough is found, so a
// constraint visits a handful of vertices, however large the figure is.
#pragma once

#include "solver/core/DPKGCDirections.h"

#include <array>
#include <span>
#include <vector>

class DPKGCFlow {
public:
    static constexpr int RigidFreedom = 3;

    // The directions belong to the caller, who ties them; every line has its own.
    DPKGCFlow(const std::vector<char>& isLine, const DPKGCDirections& directions);

    int Body(int object) const { return bodies_.Find(object); }
    // The object whose direction the body turns with; -1 for a point.
    int Heading(int body) const { return heading_[body]; }

    void ReserveEdges(std::size_t count);
    int AddEdge(int a, int b);
    int EdgeCount() const { return static_cast<int>(edges_.size()); }
    int End(int edge, int side) const { return Body(side ? edges_[edge].b : edges_[edge].a); }
    bool IsInner(int edge) const { return End(edge, 0) == End(edge, 1); }

    // Looks for so many units at the ends of the edge; answers how many there are. When they are fewer, Reached holds
    // the bodies that the search went through.
    int Find(int edge, int units);
    const std::vector<int>& Reached() const { return reachedBodies_; }
    // The edge takes one of the units that the last search found.
    void Take(int edge);
    // Takes the edge out again.
    void Drop(int edge);

    // Makes one body of those given, which keeps the number of `base`. First Detach, then the caller ties the
    // directions of what was merged, then Merge with what Detach answered.
    void Detach(std::span<const int> bodies, std::vector<int>& detached);
    void Merge(std::span<const int> bodies, int base, int heading, std::span<const int> detached);

    // The edges at a body, inner ones left out.
    template <class Visit>
    void ForEachEdge(int body, Visit visit) {
        int* link = &firstEnd_[body];
        int last = -1;
        while (*link >= 0) {
            const int end = *link;
            if (IsInner(end / 2)) {
                *link = nextEnd_[end];
                continue;
            }
            visit(end / 2);
            last = end;
            link = &nextEnd_[end];
        }
        lastEnd_[body] = last;
    }

private:
    struct Edge {
        int a, b;
        int into; // the vertex whose unit it has, -1 for none
    };

    int vertexOfDirection(int object) const { return bodyCount_ + directions_.Root(object); }
    int collectEnds(int edge, std::array<int, 4>& ends) const;
    bool findUnit();
    void bringFrom(int vertex);
    int spare(int vertex) const { return freedom_[vertex] - taken_[vertex]; }
    void give(int vertex, int edge);
    void takeBack(int edge);

    int bodyCount_;
    const DPKGCDirections& directions_;
    std::vector<Edge> edges_;

    DPKGroups bodies_;
    std::vector<int> heading_;
    std::vector<int> firstEnd_, lastEnd_, nextEnd_; // lists of edge ends, 2 * edge + side

    // Vertices: bodies, then directions.
    std::vector<char> freedom_, taken_;
    std::vector<std::array<int, 2>> takers_;

    // The search: units held for the caller at the ends, visited vertices, and the edge each was reached by.
    std::array<int, 4> ends_{};
    int endCount_ = 0;
    std::array<int, 4> held_{};
    int visit_ = 0;
    std::vector<int> visited_, cameBy_, queue_, reachedBodies_;
};
