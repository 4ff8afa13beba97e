// The bodies of a figure while it is put together, and where everything lies in them.
//
// A body is a rigid set, an object that belongs to none, or a part that was made of others. A merge puts bodies below
// another one, which keeps its number, and gives each its motion into the frame there; what lies inside of them isn't
// touched. So an object has its place in the frame of one body, its home, and on the way up from there its place in any
// other, and at last in the drawing.
//
// Plain data in flat arrays: others build the bodies (DPKGCBuilder) and find their motions (DPKGCMerging,
// DPKGCHanging).
#pragma once

#include "solver/core/DPKGCDirections.h"
#include "solver/core/DPKGCFigure.h"
#include "solver/core/DPKGCFit.h"
#include "solver/core/DPKGCPointsOnLine.h"

#include <span>
#include <vector>

struct DPKGCBodies {
    struct Frame {
        Geo2DMotion motion; // into the frame above, or into the drawing
        double angle;       // of its heading, in the frame itself
        DPKGCFit fit;
    };

    DPKGCBodies(DPKGCFigure figure, bool cutHinges);
    // Begins a solve: all lies where it is drawn, one place for each object of the figure given.
    void Begin(std::span<const DPKPlace> drawing);

    // --- objects ---
    // Where one lies in the frame of a body that holds it, in that of the body it belongs to itself, and in the
    // drawing.
    DPKPlace At(int object, int frame) const;
    DPKPlace InOwnFrame(int object, int body) const { return size[body] == 1 ? drawn[object] : At(object, body); }
    DPKPlace Solved(int object) const;
    // The middle of the points on a line, and their squared distances from there.
    Geo2DPoint MiddleOf(int line) const { return pointsOnLines[line].Middle(drawn[line].line); }
    double SpreadOf(int line) const;

    // --- bodies ---
    int Top(int object) const;
    // Objects that are placed in a larger part need no frame of their own: it is made when somebody asks for it.
    Frame& FrameOf(int body);
    Frame FrameOfObject(int object) const;
    double HeadingAngle(int body) const;
    // The turn of a body's frame in that of another whose direction is tied to it.
    double FrameTurn(int body, int inFrameOf) const;
    // The motion that brings a body nearest to the drawing.
    Geo2DMotion Fit(int body) const;
    // The fit of the base knows the body that was merged into it.
    void Absorb(int base, int body);

    // --- what the figure is ---
    DPKGCFigure figure;        // with copies of the points at hinges
    std::vector<int> original; // of each copy
    int givenObjects;
    std::vector<char> isAuxiliary; // by object
    DPKGCDirections directions;
    std::vector<int> angleLinks; // by constraint, -1 for none

    // --- how it is put together ---
    std::vector<int> first;   // the body that an object belongs to from the start
    std::vector<int> size;    // objects in a body
    std::vector<int> heading; // the object whose direction tells how a body's frame is turned; -1 for a point
    std::vector<int> home;    // the body in whose frame an object is placed
    std::vector<int> above;   // the body that a body was merged into
    int held = -1;

    // --- one solve ---
    Geo2DPoint origin;  // everything is computed near the middle of the figure
    double spacing = 0; // about how far apart the points were drawn
    std::vector<DPKPlace> drawn, value;
    std::vector<Frame> frames;
    std::vector<int> frameNumber;                 // by body, -1 for none
    std::vector<DPKGCPointsOnLine> pointsOnLines; // by object

private:
    void measureLines();
    double weightOf(int object) const { return isAuxiliary[object] ? 1e-6 : 1; }
};
