#pragma once
// The boxes and links of a PERT chart: a box for the root and for each job nested in it, a junction for each other
// constraint of several jobs, and links that say who is nested where, who follows whom and who shares a constraint.
//
// It is compared with the model as a whole: boxes that are still wanted stay where they are, new ones get a place,
// links are made anew. Only objects that die or are exchanged are looked after at once.

#include "scheduler/ui/pert/CPERTLink.h"
#include "scheduler/ui/pert/layouters.h"

#include <QGraphicsScene>

#include <optional>
#include <unordered_map>

class PERTDiagram : public QGraphicsScene {
public:
    using Boxes = std::vector<std::unique_ptr<CPERTVertex>>;
    using Links = std::vector<std::unique_ptr<CPERTLink>>;
    enum Direction { Left, Right, Up, Down };

    explicit PERTDiagram(CPERTChartView& chart);
    ~PERTDiagram() override;

    const Boxes& getBoxes() const { return boxes_; } // in the order of the model, the root first
    const Links& getLinks() const { return links_; }
    const CPERTLinkFactory& getLinkClasses() const { return classes_; }
    CPERTVertex* findBox(const IQXObject* object) const;
    // The nearest box in that direction; of several as near, the one most in line. From nowhere one comes to the first.
    CPERTVertex* findNeighbour(const CPERTVertex* box, Direction direction) const;

    // Answers the link that takes the place of the one to be kept.
    CPERTLink* compare(IQXProject& project, IQXJob& root, const CPERTLink* kept);
    void remove(const IQXObject* object); // the box itself goes with the next comparison
    void exchange(const IQXObject* old, IQXObject* now);
    void removeAll();
    void updateVisibility();

    void layOut(int layouter);
    void placeNew(std::optional<QPoint> place); // nothing: where they fit best
    void growTo(const QRect& rect);

private:
    CPERTVertex& wantBox(IQXObject& object);
    void removeLinks();
    void collectJobs(IQXJob& root);
    void collectStatements(IQXProject& project);
    void addLink(IQXObject* object, PERTLinkClass& linkClass, CPERTVertex& first, CPERTVertex& second);
    PERTGraph makeGraph() const;

    CPERTChartView& chart_;
    CPERTLinkFactory classes_;
    Boxes boxes_;
    std::unordered_map<const IQXObject*, CPERTVertex*> byObject_;
    Links links_;
    std::unordered_map<const IQXObject*, CPERTLink*> linksByObject_; // but those of nested jobs
    std::unordered_map<const CPERTVertex*, std::unordered_map<const CPERTVertex*, int>> parallels_;
    int pass_ = 0;
};
