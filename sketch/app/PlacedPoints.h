#pragma once
// Points and centres that the user has put somewhere since the last solve: they shall be there after the next one, or
// as near as their constraints let them, and what is tied to them follows.
//
// What was moved as a whole in a solved sketch is dragged from where it was: so nothing jumps, wherever it was put.
// Otherwise, points that have to meet a placed one are taken along before the solve: a gap would draw the rest of the
// sketch along. Constraints may move placed points all the same, so the solver drags them back afterwards. Where others
// would go far for that, they are dragged from where they were, too.

#include "sketch/app/SketchSolver.h"

#include <map>
#include <unordered_map>
#include <vector>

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
    // held the old shape where it was.
    void Add(const std::vector<Move>& moves, const TopoDS_Shape& old, bool wasSolved);
    void ForgetOrigins() { waiting_.heldAtOrigins = false; } // what is new was made for what is there now
    // Before the solve.
    void Prepare(SketchSolver& solver);
    // Looks at the solver only, so any thread may do it. Answers how points had to be moved, step by step.
    std::vector<SketchSolver::Step> Bring(SketchSolver& solver) const;
    // True: others went far for what was put somewhere. All is back where the constraints held, for another solve that
    // drags it from there.
    bool StartAnew(SketchSolver& solver);
    // What had to be moved in the solver before the solve.
    void Write(ScriptRecorder& script) const;
    void OnSolved() { waiting_ = {}; }

    // Undo and Redo lead to states of the sketch where others wait.
    void Forget();
    void OnCommit(int state);
    void OnReturn(int state);

private:
    struct Placed {
        gp_Pnt2d place, origin;
        TopoDS_Shape edge; // that ended at the origin
        int number;        // in the order of putting
    };
    struct Waiting {
        std::unordered_map<TDF_Label, Placed, LabelHash> points;
        bool heldAtOrigins = false; // the constraints did
    };
    SketchSolver::Places InOrder() const;
    const Placed* Find(const TDF_Label& point) const;
    const Placed* FindOnEdge(const TDF_Label& end) const;
    void ForgetLeft();
    bool CanGoBack() const;
    bool WereMovedTogether() const;
    void GoBack(SketchSolver& solver);
    void TakeAlong(const SketchSolver::Place& put, SketchSolver& solver);
    TDF_Label FindSet(const TDF_Label& point) const;
    bool CanFollow(const TDF_Label& follower, const TDF_Label& point) const;
    std::vector<TDF_Label> FindMeeting(const TDF_Label& point) const;
    void MoveInSolver(const SketchSolver::Place& put, SketchSolver& solver);
    void UpdateInSolver(const TDF_Label& object, const TopoDS_Shape& shape, SketchSolver& solver);

    const CDPKTestDoc& document_;
    Waiting waiting_;
    int nextNumber_ = 0;
    // In the solve that was prepared last.
    bool areDragged_ = false;
    struct Update {
        TDF_Label object;
        TopoDS_Shape old, shape;
    };
    std::vector<Update> updates_;
    std::map<int, Waiting> waitingInStates_; // without those where none wait
};
