// Brings a drawing after its edits, on the first road that leads to a solution in which everything holds.
//
// Each road begins from the drawing as it was. When none leads there, what the last one found is left standing as far
// as it has gained anything, or else the drawing. A solution that turns arcs inside out only counts if there is no
// other with everything at once.
#pragma once

#include "solver/api/DPKObjectTable.h"

#include <array>
#include <vector>

class DPKExtContext;
class DPKSolving;
class DPKWriteBack;

// In the order in which they are tried: the drawing in rigid parts; the same with constraints on the other of their two
// sides; everything at once; with circles that touch from another side than the drawing tells; without what follows
// from other constraints.
enum class DPKRoad { RigidParts, OtherSides, Whole, OtherContacts, WithoutSurplus };
inline constexpr std::size_t DPKRoadCount = 5;

class DPKRoads {
public:
    // Which roads are open whatever happens: the first two, or the third.
    static constexpr int FirstPass = 1;
    static constexpr int SecondPass = 2;

    DPKRoads(DPKExtContext& context, DPKSolving& solving, int solveMode);

    int ApplyChanges();
    // How often a road was walked since the context was made.
    int CountWalked(DPKRoad road) const { return walked_[static_cast<std::size_t>(road)]; }

private:
    using Constraints = std::vector<DPKExtConstraint*>;

    int walkUntilAllHolds();
    int keepArcsOpen();
    bool isOpen(DPKRoad road);
    int walk(DPKRoad road);
    int changeSides(const Constraints& leftOut);
    int changeSides(const Constraints& sided, const Constraints& leftOut);
    int changeContacts();
    int solveWithoutSurplus();
    Constraints collectSided() const;
    Constraints collectBesideMisses() const;
    bool doOthersHold() const;
    bool doesAllHold() const;
    bool isAnyMovedInVain() const;
    bool isAnyOutOfSight() const;
    bool isSolutionFar();
    double sizeDrawn() const;

    DPKExtContext& context_;
    DPKObjectTable& objects_;
    DPKSolving& solving_;
    DPKWriteBack& writeBack_;
    const int solveMode_;
    double size_ = 0; // of the drawing and its values, when it was last measured; 0 before
    DPKRoad lastRoad_ = DPKRoad::RigidParts;
    std::array<int, DPKRoadCount> walked_{};
};
