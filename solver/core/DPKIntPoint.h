// An internal point. Points that incidences make one form a class: one of them, the representative, stands for all in
// the model.
#pragma once

#include "solver/core/DPKIntGeoObject.h"
#include "solver/foundation/DPKNumericProblem.h"

class DPKIntIncidencePointPoint;
class DPKIntPointsDistance;

class DPKIntPoint : public DPKIntGeoObject {
public:
    explicit DPKIntPoint(DPKIntModel* context, Geo2DPoint place = {}) : DPKIntGeoObject(context) { values_ = place; }

    DPKIntKind GetKind() const override { return DPKIntKindPoint; }
    void NotifyChanged() override;

    const Geo2DPoint& Place() const { return values_.point; }
    // The whole class lies there then.
    void SetValues(const DPKValues& values) override;
    void Transform(DPKValues* values, const Geo2DMotion& motion) const override;

    // The distances that name this very point: when incidences make both ends one, they are 0.
    const DPKShortList<DPKIntPointsDistance*, 2>& Distances() const { return distances_; }
    void AddDistance(DPKIntPointsDistance* distance) { distances_.push_back(distance); }
    void RemoveDistance(DPKIntPointsDistance* distance) { distances_.remove(distance); }

    DPKIntPoint* Representative() const { return representative_ ? representative_ : const_cast<DPKIntPoint*>(this); }

    int VariableCount() const override { return 2; }
    void DeclareVariables(DPKNumericProblem* problem, const DPKValues& start, bool fixed) override;
    void SetStartValues(DPKNumericProblem* problem, const DPKValues& start) const override;
    void AddToProblem(DPKNumericProblem* problem, const DPKValues& values, const DPKCluster& frame) const override;
    DPKValues GetProblemValues(const DPKNumericProblem& problem) const override;
    void SetTarget(DPKNumericProblem* problem, const DPKValues& target) const override;
    EPPointIndices ProblemIndices() const { return {firstIndex_, firstIndex_ + 1}; }

private:
    friend class DPKIntIncidencePointPoint;

    DPKIntPoint* representative_ = nullptr;                  // null: stands for itself
    DPKShortList<DPKIntPoint*, 1> others_;                   // of a representative: whom else it stands for
    DPKShortList<DPKIntIncidencePointPoint*, 1> incidences_; // that name this very point
    DPKShortList<DPKIntPointsDistance*, 2> distances_;
    uint64_t visit_ = 0;
};
