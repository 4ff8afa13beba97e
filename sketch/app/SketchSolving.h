#pragma once
// When a sketch is solved, and what becomes known by that: what moved, the states of constraints, messages.
//
// With incremental solving on, one solver lives on and follows every edit. Otherwise one rests until Calculate, and
// lives as long as only values of constraints change: who gives a dimension its old value again finds the old drawing.
// While the solver works on its thread, nothing else touches it or the sketch.

#include "sketch/app/PlacedPoints.h"
#include "sketch/app/SketchSolver.h"

#include <optional>
#include <unordered_set>

class CDPKTestDoc;

class SketchSolving {
public:
    explicit SketchSolving(CDPKTestDoc& document) : document_(document), placed_(document) {}

    bool IsBusy() const { return isBusy_; }
    void StopSolver() { stop_ = true; }
    // The windows go on answering while the solver works. Nothing: it threw, which counts as an internal error.
    std::optional<int> RunOnWorker(const std::function<int()>& work);
    std::unique_ptr<SketchSolver> MakeSolver();

    void Calculate();
    void ReadBack(SketchSolver& solver, bool redraw);
    void UpdateConstraintStates(const SketchSolver& solver);

    // Incremental solving --------------------------------------------------------------------------------------------
    SketchSolver* GetSolver() const { return solver_.get(); } // follows every edit; null without incremental solving
    void SetIncremental(bool on);
    // Hands the whole sketch over anew, without solving it.
    void StartIncremental();
    void LeaveIncremental();
    // Within the edit's command. False: it can't be solved, or nothing follows edits.
    bool SolveEdit();
    // The solver takes all of it over afterwards, at once.
    void EditApart(const std::function<void()>& edit);
    bool MovesUnderConstraints() const { return movesUnderConstraints_; }
    void SetMovesUnderConstraints(bool on) { movesUnderConstraints_ = on; }

    // What is known --------------------------------------------------------------------------------------------------
    // Constraints or what they hold have changed, and wait for a solve.
    void NoteChange() { isSolved_ = false; }
    void NoteNewConstraint() { placed_.ForgetOrigins(); }
    void ExpectValue(); // before a constraint gets another one
    void TransferValue(const TDF_Label& constraint);
    // Something else than a value has changed, and not by a solve.
    void DropRestingSolver() { restingSolver_.reset(); }
    // The user has put these points and centres there, parts of a shape that was another before.
    void Put(const std::vector<PlacedPoints::Move>& moves, const TopoDS_Shape& old) {
        placed_.Add(moves, old, isSolved_ && !hasFailed_);
    }
    bool HasFaultyConstraints() const;
    int GetPrompt() const; // the text that says what to do next

    // Undo and redo --------------------------------------------------------------------------------------------------
    void Forget(); // another sketch takes this one's place
    void OnNewCommand() { endOfIncremental_.reset(); }
    void OnCommit();
    void OnReturn(); // to another state of the data
    // Undo takes the end of incremental solving back, too, and Redo does it again.
    bool HasJustEndedIncremental() const;
    void ResumeIncremental();

private:
    bool Solve(SketchSolver& solver, int extraText);
    void TakeBackMarksOfFailure();

    CDPKTestDoc& document_;
    bool isBusy_ = false;
    std::atomic<bool> stop_ = false;
    std::unique_ptr<SketchSolver> solver_;
    std::unique_ptr<SketchSolver> restingSolver_;
    bool movesUnderConstraints_ = false;
    // States that a failed solve changed, with the old ones: no command holds them, so the next undo or solution
    // takes them back.
    std::vector<std::pair<TDF_Label, int>> marksOfFailure_;
    PlacedPoints placed_;
    mutable bool mayHaveFaulty_ = true; // else nobody needs to look through the whole sketch
    // Nothing that constraints ask for has changed since the last solve. Undo and Redo lead to states where it has.
    bool isSolved_ = true;
    std::unordered_set<int> unsolvedStates_;
    bool hasFailed_ = false; // the last solve: the constraints hold nowhere that is known
    // The last command couldn't be solved and has ended incremental solving.
    struct EndOfIncremental {
        int state; // of the data, to which the command leads
        bool movedUnderConstraints;
    };
    std::optional<EndOfIncremental> endOfIncremental_;
};
