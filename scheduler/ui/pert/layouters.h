#pragma once
// Places for the boxes of a PERT chart.
//
// Hierarchy and job order share one idea. Every job stands in the level of the longest chain that leads to it, below
// (or beside) the first job of the level before that leads there. That gives trees: a job without followers takes one
// place, any other the places of its followers, over which it is centred. Constraints then stand near the jobs that
// they join.

#include <QRect>
#include <QString>

#include <vector>

struct PERTNode {
    QRect place; // its size is given
    bool isJob = true;
    std::vector<int> nested;    // jobs inside this one
    std::vector<int> followers; // jobs ordered after this one
    std::vector<int> joined;    // of a constraint: its jobs
};

// In the order of the model, which decides what ties leave open. The root comes first.
using PERTGraph = std::vector<PERTNode>;

struct PERTLayouter {
    const char* name;
    bool (*layOut)(PERTGraph& graph); // false: there is nothing it could go by
};
inline constexpr int layouterCount = 3;
extern const PERTLayouter layouters[layouterCount];

// Lays out with that one, or, while one refuses, with the one before it.
void layOut(PERTGraph& graph, int layouter);

// Nodes that come to a chart laid out already: constraints near their jobs, jobs beside the others.
void placeAdded(PERTGraph& graph, const std::vector<int>& added);
