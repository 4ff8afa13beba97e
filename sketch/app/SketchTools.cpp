/*
 * Runs the mouse tools of a sketch, from the first click or press to the result in the document. A
 * drag takes one of two roads, chosen in DragBegin: the tools compute their own shapes and DragEnd
 * writes them in one command, or the solver moves the parts through SolverDrag inside a command
 * opened at the start. Events still arrive while the solver works on a step, so a release or stop
 * is kept by SolverDrag, and DragMove carries it out once the step is over. tools_ says whether
 * anything is going on, solverDrag_ which road it is.
 */
#include "sketch/app/SketchTools.h"

#include "desktop/Boxes.h"
#include "desktop/Texts.h"
#include "sketch/app/CDPKTestDoc.h"
#include "sketch/app/DraggedParts.h"
#include "sketch/app/moving_tools.h"
#include "sketch/app/texts.h"

#include <Standard_Failure.hxx>

#include <algorithm>
#include <utility>

CDPKTestDraggingSpline* SketchTools::FindDrawnSpline() const {
    return IsCreating() ? dynamic_cast<CDPKTestDraggingSpline*>(tools_.front().tool.get()) : nullptr;
}

// True from DragBegin until EndSolverDrag or Stop lets go of the drag, and only for labels that
// have a tool of their own.
bool SketchTools::IsMovedBySolver(const TDF_Label& label) const {
    return solverDrag_ && std::ranges::find(tools_, label, &LiveTool::label) != tools_.end();
}

void SketchTools::Start(std::unique_ptr<CDPKTestDraggingShape> tool) {
    if (document_.solving_.IsBusy()) return;
    Stop();
    document_.ClearSelection();
    // Asked before the tool is moved into tools_, as the pointer is null afterwards. The empty
    // label given to it there is what IsCreating looks for.
    const int prompt = tool->GetPromptId();
    tools_.push_back({std::move(tool), {}, {}});
    document_.Notify(HintDragMode, true);
    document_.ShowPrompt(prompt);
}

void SketchTools::Stop() {
    if (tools_.empty()) return;
    // In the middle of a step this only notes the stop and tells the solver to break off. When the
    // step returns, DragMove gets Ending::Stop and calls Stop again, which then runs to its end.
    if (solverDrag_ && !solverDrag_->Stop()) return document_.StopSolver();
    document_.Notify(HintToolShapesRemoved);
    document_.Notify(HintDragMode, false);
    for (const LiveTool& live : tools_)
        if (!live.label.IsNull()) document_.Notify(HintReleased, live.label);
    ShowHiddenSymbols();
    // Emptied before the command is taken back, so AreAtWork already answers false by then.
    tools_.clear();
    // What a drag under constraints has moved so far goes back.
    if (std::exchange(solverDrag_, nullptr)) document_.TakeBackCommand();
    document_.Notify(HintSelection, document_.GetSelection());
    document_.Notify(HintRedraw);
    document_.ShowReady();
}

void SketchTools::FinishSpline() {
    CDPKTestDraggingSpline* spline = FindDrawnSpline();
    if (!spline || document_.solving_.IsBusy()) return;
    // The spline belongs to tools_, which DragEnd may empty, so the pointer must not be used after
    // that call.
    spline->Finish();
    DragEnd();
}

// Dragging -----------------------------------------------------------------------------------------------------------

void SketchTools::DragBegin(const TDF_Label& label, double x, double y) {
    if (document_.solving_.IsBusy() || AreAtWork() || GetNamedShape(label).IsNull()) return;
    // The whole selection moves only if the pressed label is part of it. Pressing an unselected
    // part drags that part alone, whatever else is selected.
    const bool several = document_.IsLabelSelected(label) && document_.GetSelection().size() > 1;
    DraggedParts parts(document_, {x, y});
    for (const TDF_Label& each : several ? document_.GetSelection() : std::vector<TDF_Label>{label})
        parts.Add(each, several);
    tools_ = parts.TakeTools();
    if (tools_.empty()) return;
    reached_ = {x, y};

    for (const LiveTool& live : tools_) document_.Notify(HintDragged, live.label);
    document_.Notify(HintSelectionCleared);
    document_.Notify(HintDragMode, true);
    document_.ShowPrompt(several ? int(ReleaseToPlace) : tools_.front().tool->GetPromptId());
    if (!document_.MovesUnderConstraints()) return HideSymbolsOfDragged();
    // isFirst lives in the copy of the lambda that SolverDrag keeps, so it is true for one step of
    // each drag, even if that step fails.
    const auto step = [this, isFirst = true](const auto& objects, const gp_XY& way) mutable {
        return MoveBySolver(objects, way, std::exchange(isFirst, false));
    };
    // The solver must follow edits here, as the pointer is dereferenced. Begin makes no step yet,
    // so the command below is open before anything moves.
    solverDrag_ = std::make_unique<SolverDrag>(*document_.solving_.GetSolver(), document_.GetSketchFace(), step);
    solverDrag_->Begin(parts.TakeMovedHandles(), {x, y});
    document_.NewCommand();
}

// Without the solver they can't follow. Left behind, they would speak of shapes that are elsewhere.
void SketchTools::HideSymbolsOfDragged() {
    TDF_LabelMap seen;
    const auto hideSymbolsOf = [&](const TDF_Label& part) {
        // A constraint refers to shapes through child labels, hence the father. The map lets a
        // constraint between two dragged parts into the list once, so it is hidden and released
        // once.
        for (const TDF_Label& label : FindLabelsOfShape(document_.GetSketchLabel(), GetLabelShape(part)))
            if (const TDF_Label constraint = label.Father();
                !GetLabelConstraint(constraint).IsNull() && seen.Add(constraint))
                hiddenSymbols_.push_back(constraint);
    };
    for (const LiveTool& live : tools_) {
        hideSymbolsOf(live.label);
        for (const TDF_Label& part : CollectChildLabels(live.label)) hideSymbolsOf(part);
    }
    for (const TDF_Label& constraint : hiddenSymbols_) document_.Notify(HintDragged, constraint);
}

void SketchTools::ShowHiddenSymbols() {
    for (const TDF_Label& constraint : std::exchange(hiddenSymbols_, {})) document_.Notify(HintReleased, constraint);
}

void SketchTools::DragMove(double x, double y) {
    if (solverDrag_) {
        // The call lasts as long as there are new places to go to. Moves that arrive meanwhile
        // only leave their place there and answer None, so the outermost call carries out the
        // ending.
        const SolverDrag::Ending ending = solverDrag_->MoveTo({x, y});
        if (ending == SolverDrag::Ending::Release) DragEnd();
        if (ending == SolverDrag::Ending::Stop) Stop();
        return;
    }
    if (document_.solving_.IsBusy()) return;
    document_.Notify(HintToolShapesRemoved);
    // If one of several dragged parts can't follow, all of them go back to the last place that
    // suited everyone. A single tool just keeps its last shape.
    if (MoveTools({x, y}))
        reached_ = {x, y};
    else if (!IsCreating() && tools_.size() > 1)
        MoveTools(reached_); // a point would leave the spline that can't follow
    for (const LiveTool& live : tools_) document_.Notify(HintToolShapes, *live.tool);
}

bool SketchTools::MoveTools(const gp_XY& place) {
    bool canFollow = true;
    // Goes on after a refusal, so that every tool has been given the same place. A geometry
    // exception counts as a refusal.
    for (const LiveTool& live : tools_) {
        try {
            if (!live.tool->MouseMove(place.X(), place.Y())) canFollow = false;
        } catch (const Standard_Failure&) {
            canFollow = false;
        }
    }
    return canFollow;
}

bool SketchTools::MoveBySolver(const std::vector<DPKHandle>& objects, const gp_XY& way, bool isFirst) {
    SketchSolving& solving = document_.solving_;
    DPK_SolverEx& adapter = solving.GetSolver()->GetAdapter();
    const std::optional<int> moved = solving.RunOnWorker([&] {
        if (isFirst) adapter.MoveObjects(0, nullptr, 0, 0); // lets go of what the drag before held
        return adapter.MoveObjects(static_cast<int>(objects.size()), objects.data(), way.X(), way.Y());
    });
    // An exception on the worker and an answer of 0 both count as no movement. SolverDrag then
    // keeps its old held point: if the step from 0 to 3 fails and the pointer goes on to 5, the
    // next way is 5, not 2.
    if (!moved.value_or(0)) return false;
    solving.ReadBack(*solving.GetSolver(), true);
    ShowSolvedShapes();
    return true;
}

void SketchTools::ShowSolvedShapes() {
    document_.Notify(HintToolShapesRemoved);
    for (const LiveTool& live : tools_) {
        const TopoDS_Shape* shape = document_.solving_.GetSolver()->FindShape(live.label);
        // A tool whose label the solver has no shape for shows nothing in this step.
        if (!shape) continue;
        live.tool->ClearPreview();
        live.tool->AddPreview(*shape);
        document_.Notify(HintToolShapes, *live.tool);
    }
}

void SketchTools::LetGo() {
    if (solverDrag_) DragEnd();
}

void SketchTools::EndSolverDrag() {
    SketchSolver& solver = *document_.solving_.GetSolver();
    document_.solving_.ReadBack(solver, false); // a step that failed may have solved earlier edits
    document_.solving_.UpdateConstraintStates(solver);
    solverDrag_.reset();
    document_.CommitCommand();
    document_.Notify(HintDragMode, false);
    document_.Notify(HintToolShapesRemoved);
    // Taken out first, so that whoever hears of the changes below finds no tools at work.
    const std::vector<LiveTool> tools = std::exchange(tools_, {});
    for (const LiveTool& live : tools) document_.Notify(HintChanged, live.label);
    document_.NotifyRigidSetMembers();
    document_.Notify(HintSelection, document_.GetSelection());
    document_.Notify(HintRedraw);
    document_.ShowReady();
}

void SketchTools::DragEnd() {
    if (solverDrag_) {
        // False during a step; DragMove then calls DragEnd again with the release that was kept.
        if (solverDrag_->End()) EndSolverDrag();
        return;
    }
    if (document_.solving_.IsBusy()) return;
    // These point into tools_, which must stay as it is until all results are taken.
    const std::vector<const LiveTool*> finished = Click();
    if (finished.empty()) return;

    document_.Notify(HintDragMode, false);
    document_.Notify(HintToolShapesRemoved);
    CommandScope command(document_);
    if (!std::ranges::all_of(finished, [this](const LiveTool* live) { return TakeResult(*live); })) {
        tools_.clear();
        hiddenSymbols_.clear();
        document_.ShowReady();
        desktop::ShowBox(desktop::GetText(IncorrectValue));
        return;
    }
    ShowHiddenSymbols();
    tools_.clear();
    document_.NotifyRigidSetMembers();
    document_.Notify(HintSelection, document_.GetSelection());
    document_.SolveAfterEdit();
    // Committed after solving, so that the edit and what the solver makes of it are one command.
    // The return above leaves the scope without a commit.
    command.Commit();
}

std::vector<const LiveTool*> SketchTools::Click() {
    std::vector<const LiveTool*> finished;
    for (const LiveTool& live : tools_) {
        // A tool that rebuilds a spline has to wait for the point before it.
        const bool waits = live.tool->IsRebuildingSpline();
        // A click that doesn't finish the tool asks for the next one with a new prompt. A tool
        // that finishes with an empty preview isn't listed; if none is, DragEnd leaves the tools
        // at work.
        if (!waits && !live.tool->Click())
            document_.ShowPrompt(live.tool->GetPromptId());
        else if (waits || !live.tool->GetPreview().empty())
            finished.push_back(&live);
    }
    return finished;
}

bool SketchTools::TakeResult(const LiveTool& live) {
    // The click that Click held back. Results are taken in the order of tools_, so the points
    // listed before the spline are already in the document.
    if (live.tool->IsRebuildingSpline()) live.tool->Click();
    if (live.tool->GetPreview().empty()) return false;
    if (live.tool->GetMovedShape().IsNull())
        TakeCreated(*live.tool);
    else
        TakeMoved(live);
    return true;
}

void SketchTools::TakeCreated(CDPKTestDraggingShape& tool) {
    TDF_Label object;
    const std::vector<PreviewShape> shapes = tool.GetPreview();
    for (std::size_t i = 0; i < shapes.size(); ++i) {
        if (shapes[i].auxiliary) continue;
        // The first real shape becomes the object, later ones go below it. With an auxiliary
        // shape, A and B, A goes under the sketch and B under A; ContextCommand gets 1 and 2,
        // since auxiliary shapes count in the index.
        const TDF_Label label = document_.CreateShapeLabel(object.IsNull() ? tool.GetSketchLabel() : object,
                                                           shapes[i].shape, tool.CreatesEndVertices());
        tool.ContextCommand(label, static_cast<int>(i));
        if (object.IsNull()) object = label;
    }
}

void SketchTools::TakeMoved(const LiveTool& live) {
    const TopoDS_Shape old = live.tool->GetMovedShape(), shape = live.tool->GetPreview().front().shape;
    // IsSame compares the underlying shape and its location, not the orientation. Nothing is
    // replaced then, so the edit leaves this part untouched.
    if (shape.IsSame(old)) {
        document_.Notify(HintReleased, live.label); // it came back to where it was
        return;
    }
    const std::vector<TopoDS_Shape> oldParts = live.tool->GetPreviewShapes();
    document_.ReplaceEdited(live.label, old, shape, live.name, oldParts);
    SketchSolver* solver = document_.solving_.GetSolver();
    if (solver && live.tool->IsRebuildingSpline()) solver->TieSpline(live.label);
}
