// An internal line.
#pragma once

#include "solver/core/DPKIntGeoObject.h"
#include "solver/foundation/DPKNumericProblem.h"

#include <algorithm>

class DPKIntLine : public DPKIntGeoObject {
public:
    explicit DPKIntLine(DPKIntModel* context, Geo2DLine place = {}) : DPKIntGeoObject(context) { values_ = place; }

    DPKIntKind GetKind() const override { return DPKIntKindLine; }

    const Geo2DLine& Place() const { return values_.line; }
    // A line lies everywhere, but was drawn somewhere: it turns near that place when no point lies on it. Where it
    // passes it now.
    Geo2DPoint DrawnAt() const;
    void SetDrawnAt(const Geo2DPoint& point) { drawnAt_ = point; }
    // How far from there the points lie that constraints tie to it: the longer it is, the more it tells about a turn.
    double Reach() const { return reach_; }
    void ReachTo(const Geo2DPoint& point) { reach_ = std::max(reach_, Geo2DPointsDistance(&drawnAt_, &point)); }
    void ForgetReach() { reach_ = 0; }
    // Passes both points from now on, and goes on pointing the same way. False when it did so already, or they are one.
    bool FollowEnds(const Geo2DPoint& from, const Geo2DPoint& to, double tolerance);
    void Transform(DPKValues* values, const Geo2DMotion& motion) const override;

    int VariableCount() const override { return 3; }
    void DeclareVariables(DPKNumericProblem* problem, const DPKValues& start, bool fixed) override;
    void SetStartValues(DPKNumericProblem* problem, const DPKValues& start) const override;
    void AddToProblem(DPKNumericProblem* problem, const DPKValues& values, const DPKCluster& frame) const override;
    DPKValues GetProblemValues(const DPKNumericProblem& problem) const override;
    void SetTarget(DPKNumericProblem* problem, const DPKValues& target) const override;
    EPLineIndices ProblemIndices() const { return {firstIndex_, firstIndex_ + 1, firstIndex_ + 2}; }

private:
    Geo2DPoint drawnAt_;
    double reach_ = 0;
};
