#pragma once
// The tools at work: they create shapes click by click, or drag what the mouse holds until it lets go.
//
// A drag starts one tool for each part that moves. With "move under constraints" the solver moves the parts, the tools
// only show them, and the drag's command stays open until its end.

#include "sketch/app/CDPKTestDraggingShape.h"
#include "sketch/app/SolverDrag.h"

class CDPKTestDoc;
class CDPKTestDraggingSpline;

class SketchTools {
public:
    explicit SketchTools(CDPKTestDoc& document) : document_(document) {}

    bool AreAtWork() const { return !tools_.empty(); }
    bool IsCreating() const { return AreAtWork() && tools_.front().label.IsNull(); }
    bool IsDrawingSpline() const { return FindDrawnSpline(); }
    // Null while none is drawing.
    const CDPKTestDraggingShape* GetDrawing() const { return IsCreating() ? tools_.front().tool.get() : nullptr; }
    // The solver moves it, and its tool shows where.
    bool IsMovedBySolver(const TDF_Label& label) const;

    void Start(std::unique_ptr<CDPKTestDraggingShape> tool);
    // Works together with the one that was started.
    void Add(LiveTool tool) { tools_.push_back(std::move(tool)); }
    void FinishSpline();
    void Stop();

    // The pressed label, and the pointer in the sketch. Without anything to drag there are no tools afterwards.
    void DragBegin(const TDF_Label& label, double x, double y);
    void DragMove(double x, double y);
    // A click, or the end of a drag.
    void DragEnd();
    // What a drag moves through the solver stays where it is.
    void LetGo();

private:
    CDPKTestDraggingSpline* FindDrawnSpline() const;
    void HideSymbolsOfDragged();
    void ShowHiddenSymbols();
    // False: one of them has no shape for this place, and keeps its last one.
    bool MoveTools(const gp_XY& place);
    bool MoveBySolver(const std::vector<DPKHandle>& objects, const gp_XY& way, bool isFirst);
    void ShowSolvedShapes();
    void EndSolverDrag();
    // Every tool goes one step on. Answers those that have finished.
    std::vector<const LiveTool*> Click();
    bool TakeResult(const LiveTool& live); // false: there is none
    void TakeCreated(CDPKTestDraggingShape& tool);
    void TakeMoved(const LiveTool& live);

    CDPKTestDoc& document_;
    std::vector<LiveTool> tools_;
    gp_XY reached_;                          // where all that is dragged could follow
    std::vector<TDF_Label> hiddenSymbols_;   // constraints of what the tools drag
    std::unique_ptr<SolverDrag> solverDrag_; // its command stays open meanwhile
};
