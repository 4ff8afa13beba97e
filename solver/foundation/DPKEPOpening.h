#pragma once

#include "solver/foundation/DPKEPFunction.h"

// Keeps an arc open: from one end to the other, seen from the centre, there is at least a given angle, whose sign is
// the way round. As long as there is more, the function is 0 and has no slopes, so the arc is free; below, it says
// about how far the ends are too close.
class DPKEPOpening : public DPKEPFunction {
public:
    struct Point {
        int x, y;
    };
    // The size is that of the arc, about.
    DPKEPOpening(Point centre, Point from, Point to, double least, double size);

    void CollectVariables(std::vector<int>& variables) const override;
    double Value(const double* x) const override;
    void AddGradient(const double* x, double factor, double* gradient) const override;
    void AddHessian(const double* x, double factor, std::vector<EPEntry>& entries) const override;

private:
    struct Arms {
        double ax, ay, bx, by;
    };
    Arms arms(const double* x) const;
    double miss(const Arms& arms) const;
    bool isTooClose(const Arms& arms) const;

    Point centre_, from_, to_;
    double cos_, sin_; // of the least angle, by the size; the cosine with its sign
};
