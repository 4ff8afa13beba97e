// Solves a cluster of points, lines and rigid sets whose constraint values are all known, by taking it apart into rigid
// parts (DPKGCAssembly). Distances that follow from equations alone, such as those of touching circles with given
// radii, are found first.
//
// Surplus constraints are switched off: they are only checked in the end.
#pragma once

#include "solver/core/DPKGCDragging.h"
#include "solver/core/DPKIntDrag.h"
#include "solver/core/DPKIntPresolve.h"
#include "solver/core/DPKSBFigure.h"

#include <memory>

class DPKSBParts final : public DPKStaticBuffer {
public:
    // The presolve has solved, and the figure has the values it found.
    DPKSBParts(DPKCluster& cluster, std::unique_ptr<DPKIntPresolve> presolve, DPKSBFigure figure);

    int Prepare(DPKCluster& cluster) override;
    int Place(DPKCluster& cluster) override;
    int Move(DPKCluster& cluster, std::span<DPKIntGeoObject* const> objects, const Geo2DMotion& motion) override;
    void Changed(DPKCluster& cluster, DPKIntObject& object) override;

    // Deviations that are no reason to call values impossible: far below the tolerance.
    static double NegligibleDeviation(const DPKCluster& cluster);

private:
    void setSurplusAside();
    bool readValues(const DPKCluster& cluster);
    DPKGCAssembly::Result solveTogether(DPKCluster& cluster, const std::vector<DPKPlace>& drawn);
    bool doSurplusHold(const DPKCluster& cluster) const;
    bool isSolutionDrawn(const DPKCluster& cluster) const;
    void writePlaces(DPKCluster& cluster) const;
    std::vector<DPKGCDragging::Opening> openingsOf(const DPKIntDrag& drag) const;

    std::unique_ptr<DPKIntPresolve> presolve_;
    DPKSBFigure figure_;
    DPKGCAssembly assembly_;
    std::vector<DPKIntConstraint*> surplus_;
    std::unique_ptr<DPKGCAssembly> together_; // the same figure in one piece, made when it is needed
    std::vector<Geo2DMotion> bodyFrames_;     // where the rigid sets lay in the drawing before the solve
    bool isAsBuilt_ = true;                   // nothing has changed since the assembly read the drawing and the values
    bool isSolved_ = false;
    std::unique_ptr<DPKGCDragging> dragging_; // from the first step until something else changes
    uint64_t dragNumber_ = 0;                 // of the context
    uint64_t openingsNumber_ = 0;             // of the drag
};
