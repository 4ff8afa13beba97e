// Drags objects of a solved assembly: its rigid parts move as they are, only their poses are solved.
//
// The problem holds what the constraints between the parts, the hinges and the dragged objects speak of, and of the
// inside of a part only the point that its turns send farthest. A part that is touched in no more than two points is a
// bar: its pose follows from them, so a strip of thousands of points on a hinge is a problem of one point, and a chain
// one of its joints.
//
// Who drags a point doesn't mean what lies far away: only the parts within a reach move, counted in constraints from
// the dragged objects, and of these the points on a line stay as long as the line can give way. A drag begins with a
// short reach, which doubles when the targets can't be met like that.
//
// Bodies are placed by their own middle: seen from far away, a turn is hard to tell from a shift.
//
// Made once for a drag and a reach, since the structure stays the same from step to step.
#pragma once

#include "solver/core/DPKGCAssembly.h"
#include "solver/foundation/DPKNumericProblem.h"

#include <memory>

class DPKGCDragging {
public:
    // Of an arc (DPKIntDrag::Opening), by its points.
    struct Opening {
        int centre, from, to;
        double least, size;
    };
    // The objects are numbers of the assembly's figure. A drag begins where the assembly is, or where an earlier one
    // began.
    DPKGCDragging(DPKGCAssembly& assembly, const std::vector<int>& moved, std::vector<Opening> openings, int reach,
                  double precision, DPKNumericProblem::AbortCallback abort, void* user, const DPKGCDragging* earlier);

    // The way that the drag has come by the earlier one.
    void GoOnFrom(const DPKGCDragging& earlier);

    bool IsFor(const std::vector<int>& moved) const { return moved_ == moved; }
    int Reach() const { return reach_; }
    DPKNumericProblem& Problem() { return *problem_; }
    // Whether nothing would move that doesn't now if the reach were longer.
    bool ReachesAll() const { return reachesAll_; }
    // Moves the parts so that the dragged objects come as near to their targets as the constraints let them. Not
    // converged when that needs a longer reach.
    DPKNumericProblem::Result Move(const std::vector<DPKPlace>& targets);
    // Puts the parts back to where the last step found them.
    void Undo();

private:
    enum class Role : char { Elsewhere, Held, Alone, Bar, Body };
    struct Unknown {
        int object;
        int first; // index in the problem: x, y of a point; sin, cos, distance of a line
    };

    void findBodies(const std::vector<int>& ties);
    bool note(int object);
    bool isTurned(int body) const;
    void noteOutermost();
    std::vector<int> findRestingPoints(const std::vector<int>& ties);
    void declare();
    void addConstraints(const std::vector<int>& ties);
    void dropRepeatedAngles(std::vector<int>& ties) const;
    Geo2DPoint middleOf(int body) const;
    void setStart();
    std::vector<Geo2DMotion> motions() const;
    void goTo(const std::vector<Geo2DMotion>& motions);
    void beginAtHome();
    bool isStretched() const;
    void take(const std::vector<double>& values) const;

    int spotOf(int object) const;
    EPPointIndices pointAt(int object) const;
    EPLineIndices lineAt(int object) const;
    DPKPlace placeOf(int object) const;

    const DPKGCAssembly& assembly_;
    DPKGCBodies& parts_;
    std::vector<int> moved_;
    std::vector<Opening> openings_;
    std::vector<char> isDragged_; // by spot
    int reach_;
    bool reachesAll_ = true;
    std::vector<int> topOf_;             // by object
    std::vector<Role> roles_;            // by body
    std::vector<int> bodies_;            // that may move
    std::vector<int> heldBodies_;        // that others are tied to
    std::vector<std::vector<int>> ends_; // the objects of a body that take part
    std::vector<int> firstUnknown_;      // by spot or line, -1 for none
    std::vector<Unknown> unknowns_;
    std::vector<int> firstMotion_; // by body, -1 for none
    // Of all bodies, where the drag and its last step began.
    std::vector<Geo2DMotion> home_, before_;
    std::unique_ptr<DPKNumericProblem> problem_;
};
