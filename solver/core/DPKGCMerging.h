// The merges by which a figure comes together.
//
// Each merge places bodies in the frame of another, the base: a point, a line or a part that can't turn by a closed
// form, all others by a small Newton iteration on their poses. Which form it takes is chosen once, when the figure is
// taken apart (DPKGCBuilder). Solving replays the merges with the present values, a fraction of a microsecond each.
#pragma once

#include "solver/core/DPKGCBodies.h"
#include "solver/core/DPKGCPoses.h"

#include <utility>

class DPKGCMerging {
public:
    // How a merge places what it adds in the frame of the base.
    enum class Form : char {
        PointAtDistance, // of a point, in the direction drawn
        PointOnLine,     // nearest to where it was drawn
        PointPP,
        PointPL,
        PointLL,
        LinePP,
        LineDirected, // its direction is tied to that of the base
        ShiftPP,      // a part whose direction is tied to that of the base; P and L as for the shift
        ShiftPL,
        ShiftLL,
        Poses, // everything else
    };
    struct Step {
        Form form;
        int base;
        int moved;          // for Poses the number of a group
        int constraints[2]; // in the order of the form's letters
        int link = -1;      // of the directions: the turn that LinePP finds out
    };
    struct Moved {
        int body;
        int turnGroup; // bodies of one group have tied directions; -1 when tied to the base, or for a point
        int link;      // of the group's first body to the base
    };
    struct Tie {
        int constraint;
        int bodies[2]; // of its ends: -1 the base or the held body, else the position among the moved ones
    };
    // Bodies that are solved together.
    struct Group {
        std::vector<Moved> bodies;
        std::vector<Tie> ties;
    };
    enum class Placement { Done, Open, Impossible, NotConverged };

    // The tolerance is the deviation that counts as none.
    DPKGCMerging(DPKGCBodies& bodies, double tolerance) : bodies_(bodies), tolerance_(tolerance) {}

    // --- choosing ---
    void Clear() { groups_.clear(); }
    // The step that adds the bodies to the base, given the constraints between them.
    Step Choose(const std::vector<int>& bodies, int base, const std::vector<int>& inner, bool closedForms);
    // Bodies that hang together by constraints, with the turns that they share.
    Group MakeGroup(std::vector<int> bodies, const std::vector<int>& constraints, int base) const;
    // For a step that was chosen last: open when something can still move, and then the step is forgotten.
    Placement Try(Step& step);
    // Whether steps have tied directions that others have, too, since the last call.
    bool TakeDirectionsTied() { return std::exchange(areDirectionsTied_, false); }

    // --- solving ---
    void Begin() { outcome_ = Placement::Done; }
    void Replay(Step& step) { Settle(step, place(step, false)); }
    // What can't be placed stays where it was drawn, as seen from the base.
    void Settle(Step& step, Placement placement);
    // Parts that stay movable against each other: from where they lie in the drawing, with the least motion.
    void LayOut(const Group& group);
    // The worst of all since it began.
    Placement Outcome() const { return outcome_; }

private:
    Step choosePoses(const std::vector<int>& bodies, int base, const std::vector<int>& inner);
    Placement place(const Step& step, bool isNew);
    Placement placePoint(const Step& step);
    Placement placeLine(const Step& step);
    Placement placeShift(const Step& step);
    Placement placeGroup(const Group& group, int base, bool isNew);
    bool startGroup(const Group& group, int base, double extraTurn);
    void beginPoses();
    void addPoseBody(int body, const Geo2DDirection& turn, const Geo2DMotion& fromDrawing, int turnGroup);
    void addTies(const Group& group, int base);
    Geo2DMotion fitWhereTied(const Group& group, int base) const;
    void tieDirections(Step& step);
    void tie(int base, int body, int& link);
    const DPKGCFigure::Constraint& constraint(int number) const { return bodies_.figure.constraints[number]; }

    DPKGCBodies& bodies_;
    double tolerance_;
    std::vector<Group> groups_; // of the steps by poses
    DPKGCPoses poses_;
    Placement outcome_ = Placement::Done;
    bool areDirectionsTied_ = false;
};
