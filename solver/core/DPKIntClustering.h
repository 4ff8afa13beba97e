// Decides how the parts of a cluster are solved.
//
// Wherever all constraint values are known, or follow from equations alone, the geometry is taken apart into rigid
// parts (DPKSBParts) and nothing else is needed. What hangs together with an unknown value, such as a radius that
// nobody gave, is solved numerically. Then the result holds, in the order of solving: one cluster with all that needs
// no unknown value, the frame of the drawing and what is rigid with it included; a cluster for every other rigid part,
// which takes part in the numerical solve as one body; and the rest.
#pragma once

#include "solver/core/DPKIntDecomposer.h"

class DPKIntPresolve;
class DPKSBFigure;

class DPKIntClustering final : public DPKIntDecomposer {
public:
    using DPKIntDecomposer::DPKIntDecomposer;

    // Always DPKDone.
    int Run() override;

private:
    void separate(DPKIntPresolve& presolve, const DPKSBFigure& figure);
    std::vector<DPKCluster*> assignMembers(const DPKSBFigure& figure);
};
