#pragma once
// Points and centres that the user has put somewhere since the last solve: they shall be there after the next one, or
// as near as their constraints let them, and what is tied to them follows.
//
// What was moved as a whole in a solved sketch is dragged from where it was: so nothing jumps, wherever it was put.
// Otherwise, points that have to meet a placed one are taken along before the solve: a gap would draw the rest of the
// sketch along. Constraints may move placed points all the same, so the solver drags them back afterwards.

#include "sketch/app/SketchSolver.h"

#include <map>
#include <optional>

class CDPKTestDoc;
class ScriptRecorder;

class PlacedPoints {
public:
    explicit PlacedPoints(const CDPKTestDoc& document) : document_(document) {}

    struct Move {
        TDF_Label point;
        gp_Pnt2d from, to;
    };
    // How an edit moved points and centres; an edit of other things moves none. In a solved sketch, the constraints
    // held where they came from.
    void Add(const std::vector<Move>& moves, bool wasSolved);
    void ForgetOrigins(); // what is new was made for what is there now
    // Before the solve. What moves in the solver is written into the script, if there is one.
    void Prepare(SketchSolver& solver, ScriptRecorder* script);
    // Looks at the solver only, so any thread may do it. Answers how points had to be moved, step by step.
    std::vector<SketchSolver::Step> Bring(SketchSolver& solver) const;
    void OnSolved() { places_.clear(); }

    // Undo and Redo lead to states of the sketch where others wait.
    void Forget();
    void OnCommit(int state);
    void OnReturn(int state);

private:
    struct Placed {
        SketchSolver::Place put;
        std::optional<gp_Pnt2d> origin; // where the constraints held
    };
    std::vector<Placed>::const_iterator Find(const TDF_Label& point) const;
    void ForgetLeft();
    bool CanGoBack(const Placed& placed) const;
    bool WereMovedTogether() const;
    void TakeAlong(const SketchSolver::Place& put, SketchSolver& solver, ScriptRecorder* script) const;
    TDF_Label FindSet(const TDF_Label& point) const;
    bool CanFollow(const TDF_Label& follower, const TDF_Label& point) const;
    std::vector<TDF_Label> FindMeeting(const TDF_Label& point) const;
    void MoveInSolver(const TDF_Label& point, const SketchSolver::Places& places, SketchSolver& solver,
                      ScriptRecorder* script) const;

    const CDPKTestDoc& document_;
    std::vector<Placed> places_;
    bool areDragged_ = false;                           // in the solve that was prepared last
    std::map<int, std::vector<Placed>> placesOfStates_; // without those that have none
};
