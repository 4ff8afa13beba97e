// Solves a figure of points, lines, distances and angles by taking it apart into rigid parts.
//
// Built once for a figure: hinges are cut, surplus constraints set aside, and the merges found by which rigid parts
// come together (DPKGCBuilder).
//
// Solving replays these merges with the present values. That takes a fraction of a microsecond a step, so an edited
// value needs no bookkeeping of what depends on it. Then the parts are laid onto the drawing by best fit, the
// constraints that are left between them are solved with the least motion, and hinged parts are hung up on each other.
//
// Which of two mirror solutions is meant is read off the drawing each time. Where values admit no figure, the result
// comes as near as it can.
#pragma once

#include "solver/core/DPKGCHanging.h"
#include "solver/core/DPKGCMerging.h"

#include <optional>

class DPKGCAssembly {
public:
    struct Options {
        bool cutHinges = true;   // otherwise every object belongs to one part
        bool closedForms = true; // otherwise every merge is solved by iteration
        bool findParts = true;   // otherwise everything is solved at once, surplus constraints included
    };
    // The tolerance is the deviation that counts as none.
    DPKGCAssembly(DPKGCFigure figure, double tolerance, Options options);
    DPKGCAssembly(const DPKGCAssembly&) = delete;
    DPKGCAssembly& operator=(const DPKGCAssembly&) = delete;

    // Whether it took more than counting to see that no constraint is surplus, or some may be.
    bool MaySurplusHide() const { return maySurplusHide_; }
    bool IsSurplus(int constraint) const { return surplus_[constraint]; }
    // The rigid part that an object belongs to, by the number of one of its objects.
    int PartOf(int object) const { return bodies_.Top(object); }

    enum Result { Solved, Impossible, NotConverged };
    // As the figure was drawn, with the values it had: most of that was done while it was taken apart.
    Result SolveAsBuilt();
    // New values for the next solve. `drawn` has one entry for each object of the figure given.
    void SetValue(int constraint, double value) { bodies_.figure.constraints[constraint].value = value; }
    Result Solve(std::span<const DPKPlace> drawn);

    // After a solve: where an object lies now.
    DPKPlace Place(int object) const;
    std::vector<DPKPlace> Places() const;
    // The motion that carries a rigid body from where it was drawn to where it lies now.
    Geo2DMotion BodyMotion(int body) const;

    // --- for who moves the parts themselves (DPKGCDragging) ---
    DPKGCBodies& Bodies() { return bodies_; }
    std::span<const DPKGCHanging::Joint> Joints() const {
        return hanging_ ? hanging_->Joints() : std::span<const DPKGCHanging::Joint>();
    }

private:
    void takeApart(const Options& options);
    void collectGroups(const std::vector<int>& ties);
    void layOut();
    std::vector<Geo2DPoint> findTurns();
    double turnFromDirection(int body) const;

    DPKGCBodies bodies_;
    double tolerance_;
    std::vector<char> surplus_;   // by constraint
    bool maySurplusHide_ = false; // after a first look that takes none for surplus

    DPKGCMerging merging_;
    std::vector<DPKGCMerging::Step> steps_;
    std::vector<int> topBodies_;
    std::vector<DPKGCMerging::Group> groups_; // what stays movable against each other
    std::optional<DPKGCHanging> hanging_;     // none without hinges
};
