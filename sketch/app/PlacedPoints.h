#pragma once
// Points and centres that the user has put somewhere since the last solve: they shall be there after the next one, or
// as near as their constraints let them, and what is tied to them follows.
//
// Before the solve, points that have to meet a placed one are taken along: a gap would draw the rest of the sketch
// along. Constraints may move placed points all the same, so the solver drags them back afterwards.

#include "sketch/app/SketchSolver.h"

#include <map>

class CDPKTestDoc;
class ScriptRecorder;

class PlacedPoints {
public:
    using Places = SketchSolver::Places;

    explicit PlacedPoints(const CDPKTestDoc& document) : document_(document) {}

    void Add(const Places& places) { places_.insert(places_.end(), places.begin(), places.end()); }
    // All that follows is written into the script, if there is one.
    void TakeAlong(SketchSolver& solver, ScriptRecorder* script);
    // Looks at the solver only, so any thread may do it. Answers those that had to be moved.
    Places Bring(SketchSolver& solver) const;
    void OnSolved() { places_.clear(); }

    // Undo and Redo lead to states of the sketch where others wait.
    void Forget();
    void OnCommit(int state);
    void OnReturn(int state);

private:
    void ForgetLeft();
    TDF_Label FindSet(const TDF_Label& point) const;
    bool CanFollow(const TDF_Label& follower, const TDF_Label& point) const;
    std::vector<TDF_Label> FindMeeting(const TDF_Label& point) const;
    void MoveEnd(const TDF_Label& end, const gp_Pnt2d& place, SketchSolver& solver, ScriptRecorder* script) const;

    const CDPKTestDoc& document_;
    Places places_;
    std::map<int, Places> placesOfStates_; // without those that have none
};
