// What a drawing says twice: the constraints that follow from others, and those from which they follow.
//
// They are found once for each structure, in its first solution; where there is none, the drawing shows them as well.
// A large drawing has hundreds of figures (DPKIntFigures), and an edit changes one or two of them. So what a solution
// has shown is kept for each figure as long as it consists of the same parts.
#pragma once

#include <cstdint>
#include <vector>

class DPKExtConstraint;
class DPKExtContext;
class DPKIntFigures;
class DPKIntGenericConstraint;

class DPKSurplus {
public:
    explicit DPKSurplus(DPKExtContext& context) : context_(context) {}

    // The model gets another structure.
    void Forget();
    // Geometry was edited. What is fixed or in a rigid set may make other constraints follow from each other now.
    void ForgetFigures() { memory_.clear(); }
    // Everything holds. Only the first solution of a structure is looked at.
    void LookAtSolution(const DPKIntFigures& figures);
    // Something misses, and the drawing is as the user left it.
    void LookAtDrawing();
    bool IsKnown() const { return isKnown_; }

    // The youngest of those that follow from each other.
    const std::vector<DPKExtConstraint*>& Constraints() const { return constraints_; }
    bool IsAnyInvolved() const { return isAnyInvolved_; }

private:
    void search(std::vector<DPKExtConstraint*> constraints, std::vector<DPKIntGenericConstraint*> parts,
                bool doesAnythingMiss);

    DPKExtContext& context_;
    bool isKnown_ = false;
    bool isAnyInvolved_ = false;
    std::vector<DPKExtConstraint*> constraints_;

    // By constraint, from the last solution that was looked at.
    struct Memory {
        uint64_t figure = 0; // its mark
        uint32_t state = 0;
    };
    std::vector<Memory> memory_;
};
