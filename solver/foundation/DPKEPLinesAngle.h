#pragma once

#include "solver/foundation/DPKEPFunction.h"

// The signed angle from one direction to another less a wanted angle, between -pi and pi. All three are given by
// cosine and sine. One equation that holds only for the right angle, where the cosine and the sine of the angle
// would be two of which one always follows from the other.
class DPKEPLinesAngle : public DPKEPFunction {
public:
    struct Direction {
        EPOperand cos, sin;
    };
    DPKEPLinesAngle(Direction first, Direction second, Direction angle)
        : first_(first), second_(second), angle_(angle) {}

    void CollectVariables(std::vector<int>& variables) const override;
    double Value(const double* x) const override;
    void AddGradient(const double* x, double factor, double* gradient) const override;
    void AddHessian(const double* x, double factor, std::vector<EPEntry>& entries) const override;

private:
    Direction first_, second_, angle_;
};
