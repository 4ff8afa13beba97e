// Two points that are one. It has no equation: the points form a class, and one of them stands for all.
#pragma once

#include <vector>

class DPKIntModel;
class DPKIntPoint;

class DPKIntIncidencePointPoint {
public:
    DPKIntIncidencePointPoint(DPKIntModel* context, DPKIntPoint* first, DPKIntPoint* second);
    ~DPKIntIncidencePointPoint();
    DPKIntIncidencePointPoint(const DPKIntIncidencePointPoint&) = delete;
    DPKIntIncidencePointPoint& operator=(const DPKIntIncidencePointPoint&) = delete;

    // The class of the first point joins that of the second, whose representative stays. Fine, too, when other
    // incidences have joined them before; DPKRejected when a distance between them has a value other than 0.
    int Apply();
    // Points that other incidences still join stay together.
    void Release();
    // Released for the time that a rigid set holds both points: the context applies it again at the next root build.
    void Suspend();
    bool IsApplied() const { return applied_; }
    // Others join the two points without it.
    bool IsSurplus() const { return surplus_; }
    void SetSurplus(bool surplus) { surplus_ = surplus; }

    DPKIntPoint* First() const { return first_; }
    DPKIntPoint* Second() const { return second_; }

private:
    static int absorbDistances(const std::vector<DPKIntPoint*>& points);

    DPKIntModel* context_;
    DPKIntPoint* first_;
    DPKIntPoint* second_;
    bool applied_ = false;
    bool surplus_ = false;
};
