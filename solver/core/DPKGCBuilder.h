// Takes a figure apart: finds its rigid parts and the merges by which they come together (DPKGCMerging).
//
// The constraints are entered one by one into a flow network, which tells when a set of bodies has become rigid. These
// are merged, and the new part may complete larger ones. What a constraint adds nothing to is surplus. In the end a few
// bodies are left, and the constraints that hold them to each other without making them rigid.
#pragma once

#include "solver/core/DPKGCFlow.h"
#include "solver/core/DPKGCMerging.h"

class DPKGCBuilder {
public:
    // Constraints that are marked as surplus are left out, and others may be marked.
    DPKGCBuilder(DPKGCBodies& bodies, DPKGCMerging& merging, std::vector<char>& surplus, bool closedForms);
    // All at once, surplus constraints included, unless parts are wanted.
    void Build(bool findParts);

    std::vector<DPKGCMerging::Step> TakeSteps() { return std::move(steps_); }
    // What the steps leave.
    std::vector<int> TakeTopBodies() { return std::move(topBodies_); }
    // Constraints between these.
    const std::vector<int>& Ties() const { return ties_; }
    // Whether it took more than counting to see that no constraint is surplus, or some may be.
    bool MaySurplusHide() const { return maySurplusHide_; }

private:
    void enter(int constraint);
    bool merge(const std::vector<int>& bodies);
    void collectInner(const std::vector<int>& bodies, int base);
    int freedomBetween(const std::vector<int>& bodies) const;
    int chooseBase(const std::vector<int>& bodies) const;
    void grow();
    void sweep();
    void collectRest();

    DPKGCBodies& bodies_;
    DPKGCMerging& merging_;
    std::vector<char>& surplus_;
    bool closedForms_, maySurplusHide_ = false;
    std::vector<DPKGCMerging::Step> steps_;
    std::vector<int> topBodies_, ties_;

    DPKGCFlow flow_;
    std::vector<int> constraintOf_; // by edge
    std::vector<int> open_;         // edges that may show a larger rigid part
    std::vector<int> kept_;         // constraints that depend on others only in the present figure
    bool isMeeting_ = false;        // the last refused merge was one of several bodies
    // Of the merge at hand
    std::vector<int> mark_;
    int stamp_ = 0;
    std::vector<int> rigid_, inner_, detached_;
};
