// Decides how the parts of a cluster are solved.
//
// Wherever all constraint values are known, or follow from equations alone, the geometry is taken apart into rigid
// parts (DPKSBParts). What hangs together with an unknown value, such as a radius that nobody gave, is solved
// numerically. When both occur, the result is a cluster that holds the first as one body; the two meet only in the
// frame of the drawing.
#pragma once

#include "solver/core/DPKIntDecomposer.h"

class DPKIntPresolve;

class DPKIntClustering final : public DPKIntDecomposer {
public:
    using DPKIntDecomposer::DPKIntDecomposer;

    // Always DPKDone.
    int Run() override;

private:
    // For every member whether it hangs together with an unknown value.
    std::vector<char> findOpenMembers() const;
    void separate(const std::vector<char>& isOpen, DPKIntPresolve& presolve);
};
