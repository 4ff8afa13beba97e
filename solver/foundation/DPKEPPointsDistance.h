#pragma once

#include "solver/foundation/DPKEPFunction.h"

// The distance of two points less a wanted distance, of which the sign doesn't matter. A true length instead of a
// polynomial of squares: it is accurate wherever the points lie, and a step towards it goes all the way.
class DPKEPPointsDistance : public DPKEPFunction {
public:
    DPKEPPointsDistance(int x1, int y1, int x2, int y2, EPOperand distance)
        : x1_(x1), y1_(y1), x2_(x2), y2_(y2), distance_(distance) {}

    void CollectVariables(std::vector<int>& variables) const override;
    double Value(const double* x) const override;
    void AddGradient(const double* x, double factor, double* gradient) const override;
    void AddHessian(const double* x, double factor, std::vector<EPEntry>& entries) const override;

private:
    int x1_, y1_, x2_, y2_;
    EPOperand distance_;
};
