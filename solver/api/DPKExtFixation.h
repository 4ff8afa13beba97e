#pragma once

#include "solver/api/DPKExtConstraint.h"

#include <vector>

// Keeps an object where it is, by making it part of the global frame.
class DPKExtFixation final : public DPKExtConstraint {
public:
    using DPKExtConstraint::DPKExtConstraint;

    int Translate() override;
    void ReleaseInternal() override;
    // Judges points, lines, circles, ellipses and curves; all else is judged by what it is made of.
    bool IsSatisfied(double linearTolerance, double angularTolerance) override;

private:
    std::vector<DPKHandle> ends() const;

    bool fixed_ = false;
};
