#pragma once

#include "solver/foundation/DPKEPDragMemory.h"
#include "solver/foundation/DPKEPFigure.h"
#include "solver/foundation/DPKEPTarget.h"

#include <memory>
#include <vector>

// Where a hand wants variables to be.
class DPKEPTargets {
public:
    using Values = std::vector<double>;
    using List = std::vector<std::unique_ptr<DPKEPTarget>>;
    // From where the variables are to where they are wanted.
    struct Way {
        Values from, to;
        double Length() const;
    };

    explicit DPKEPTargets(unsigned variableCount) : targetOf_(variableCount) {}

    // True when the variable had no target yet.
    bool Set(int variable, double target);
    List::const_iterator begin() const { return list_.begin(); }
    List::const_iterator end() const { return list_.end(); }
    int Count() const { return static_cast<int>(list_.size()); }

    // Of all lines these may be dragged with points, such as the axes of an ellipse: they are wanted where what lies on
    // them is. A line that is dragged alone has to turn when a point on it can't follow: it is drawn by its foot seen
    // from the origin.
    void FindLines(const std::vector<DPKEPFigure::Line>& lines);
    // Where each line turns, by its distance.
    void PlaceLines(const std::vector<DPKEPFigure::Middle>& turns);

    // To the farthest target.
    double MissingWay(const Values& values) const;
    Way WayFrom(const Values& start) const;
    // At what lies on the way, after this share of it.
    void AimAt(const Way& way, double share);
    // A hand that nobody tells of holds what has targets.
    DPKEPDragMemory::HandStep HandFrom(const Values& start, const Values& home) const;

private:
    List list_;
    std::vector<DPKEPTarget*> targetOf_; // by variable, null for none
    std::vector<EPLineIndices> lines_;   // that are dragged with points
};
