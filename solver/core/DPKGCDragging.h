// Drags objects of a solved assembly: its rigid parts move as they are, only their poses are solved.
//
// The problem holds what the constraints between the parts, the hinges and the dragged objects speak of, and nothing of
// the inside of a part. A part that is touched in no more than two points is a bar: its pose follows from them, so a
// strip of thousands of points on a hinge is a problem of one point, and a chain one of its joints.
//
// Made once for a drag, since the structure stays the same from step to step.
#pragma once

#include "solver/core/DPKGCAssembly.h"
#include "solver/foundation/DPKNumericProblem.h"

#include <memory>

class DPKGCDragging {
public:
    // The objects are numbers of the assembly's figure.
    DPKGCDragging(DPKGCAssembly& assembly, const std::vector<int>& moved, double precision,
                  DPKNumericProblem::AbortCallback abort, void* user);

    bool IsFor(const std::vector<int>& moved) const { return moved_ == moved; }
    // Moves the parts so that the dragged objects come as near to their targets as the constraints let them.
    DPKNumericProblem::Result Move(const std::vector<DPKPlace>& targets);

private:
    enum class Role : char { Elsewhere, Held, Alone, Bar, Body };
    struct Unknown {
        int object;
        int first; // index in the problem: x, y of a point; sin, cos, distance of a line
    };

    void findBodies(const std::vector<int>& ties);
    void note(int object);
    void declare();
    void addConstraints(const std::vector<int>& ties);
    void setStart();
    void takeSolution();

    int spotOf(int object) const;
    EPPointIndices pointAt(int object) const;
    EPLineIndices lineAt(int object) const;
    DPKPlace placeOf(int object) const;

    DPKGCAssembly& assembly_;
    std::vector<int> moved_;
    std::vector<int> topOf_;             // by object
    std::vector<Role> roles_;            // by body
    std::vector<int> bodies_;            // that may move
    std::vector<std::vector<int>> ends_; // the objects of a body that take part
    std::vector<int> firstUnknown_;      // by spot or line, -1 for none
    std::vector<Unknown> unknowns_;
    std::vector<int> firstMotion_; // by body, -1 for none
    std::unique_ptr<DPKNumericProblem> problem_;
};
