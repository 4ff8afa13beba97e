#pragma once

#include "solver/foundation/DPKEPFunction.h"

// Keeps an arc open: from one end to the other, seen from the centre, there is at least a given angle, whose sign is
// the way round, and the arc doesn't vanish by getting small. The function says about how far the ends are too close;
// it is a limit, so more is as good.
class DPKEPOpening : public DPKEPFunction {
public:
    struct Point {
        int x, y;
    };
    // The size is that of the arc, about.
    DPKEPOpening(Point centre, Point from, Point to, double least, double size);

    void CollectVariables(std::vector<int>& variables) const override;
    double Value(const double* x) const override;
    bool IsLimit() const override { return true; }
    void AddGradient(const double* x, double factor, double* gradient) const override;
    void AddHessian(const double* x, double factor, std::vector<EPEntry>& entries) const override;

private:
    struct Arms {
        double ax, ay, bx, by;
    };
    Arms arms(const double* x) const;

    static constexpr double LeastSize = 0.1; // by that of the arc

    Point centre_, from_, to_;
    double margin_;
    double cos_, sin_; // of the least angle, by the size; the cosine with its sign
};
