// Solves a cluster of points, lines and rigid sets whose constraint values are all known, by taking it apart into rigid
// parts (DPKGCAssembly). Distances that follow from equations alone, such as those of touching circles with given
// radii, are found first.
//
// Surplus constraints are switched off and marked, with those that imply them.
#pragma once

#include "solver/core/DPKGCDragging.h"
#include "solver/core/DPKIntPresolve.h"
#include "solver/core/DPKStaticBuffer.h"

#include <memory>
#include <unordered_map>

class DPKIntConstraint;

class DPKSBParts final : public DPKStaticBuffer {
public:
    DPKSBParts(DPKCluster& cluster, std::unique_ptr<DPKIntPresolve> presolve);

    int Place(DPKCluster& cluster) override;
    int Move(DPKCluster& cluster, std::span<DPKIntGeoObject* const> objects, const Geo2DMotion& motion) override;
    void Changed(DPKCluster& cluster, DPKIntObject& object) override;

private:
    DPKGCFigure buildFigure(const DPKCluster& cluster);
    int numberOf(const DPKCluster& cluster, const DPKIntGeoObject* object, DPKGCFigure& figure);
    int addNested(const DPKIntGeoObject* object, int body, DPKGCFigure& figure);
    void markSurplus(const DPKCluster& cluster);
    bool readValues(const DPKCluster& cluster);
    void readValue(const DPKCluster& cluster, const DPKIntConstraint& constraint);
    bool doSurplusHold(const DPKCluster& cluster) const;
    void readDrawing(const DPKCluster& cluster);
    void writePlaces(DPKCluster& cluster) const;

    std::unique_ptr<DPKIntPresolve> presolve_;
    std::vector<DPKIntConstraint*> constraints_; // by their number in the figure
    std::vector<int> numbers_;                   // in the figure, by their place in the cluster; -1 for none
    std::vector<int> surplus_;                   // numbers in the figure
    std::vector<const DPKIntGeoObject*> nested_; // members of rigid sets follow the cluster's own objects
    std::unordered_map<const DPKIntGeoObject*, int> nestedNumbers_;
    std::vector<DPKValues> drawn_;
    std::vector<Geo2DMotion> bodyFrames_; // where the rigid sets lay in the drawing before the solve
    std::unique_ptr<DPKGCAssembly> assembly_;
    bool isSolved_ = false;
    std::unique_ptr<DPKGCDragging> dragging_; // from the first step until something else changes
};
