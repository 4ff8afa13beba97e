// Tools at work: creating and dragging shapes with the mouse.

#include "desktop/Boxes.h"
#include "desktop/Texts.h"
#include "sketch/app/CDPKTestDoc.h"
#include "sketch/app/DraggedParts.h"
#include "sketch/app/moving_tools.h"
#include "sketch/app/texts.h"

#include <Standard_Failure.hxx>

#include <algorithm>
#include <utility>

using desktop::CommandState;

namespace {

// Gives every tool type the same plain function signature, so that the table below can hold
// pointers to the instances. It fits tools built from a sketch label and a face alone.
template <class Tool>
std::unique_ptr<CDPKTestDraggingShape> MakeTool(const TDF_Label& sketch, const TopoDS_Face& face) {
    return std::make_unique<Tool>(sketch, face);
}

// The spline tool is missing here because its constructor takes two more arguments and
// AddToolCommands has to remember the tool in pendingSpline_.
constexpr struct {
    SketchCommand command;
    std::unique_ptr<CDPKTestDraggingShape> (*make)(const TDF_Label&, const TopoDS_Face&);
} creators[] = {
    {CreatePoint, MakeTool<CDPKTestDraggingVertex>},
    {CreateSegment, MakeTool<CDPKTestDraggingSegment>},
    {CreateCircle, MakeTool<CDPKTestDraggingCircle>},
    {CreateEllipse, MakeTool<CDPKTestDraggingEllipse>},
    {CreateCircularArc, MakeTool<CDPKTestDraggingCircularArc>},
    {CreateEllipticArc, MakeTool<CDPKTestDraggingEllipticArc>},
    {CreateLine, MakeTool<CDPKTestDraggingLine>},
    {CreateParabola, MakeTool<CDPKTestDraggingParabola>},
    {CreateHyperbola, MakeTool<CDPKTestDraggingHyperbola>},
};

} // namespace

void CDPKTestDoc::AddToolCommands() {
    const auto whenIdle = [this](CommandState& state) { state.Enable(!IsBusy()); };
    for (const auto& creator : creators)
        AddCommand(
            creator.command, [this, make = creator.make] { StartTool(make(sketch_, face_)); }, whenIdle);
    AddCommand(
        CreateSpline,
        [this] {
            // The command works as a switch: given again while a spline is pending, it finishes
            // that one instead of starting another.
            if (pendingSpline_) return FinishPendingSpline();
            auto tool = std::make_unique<CDPKTestDraggingSpline>(sketch_, face_, *this, true);
            CDPKTestDraggingSpline* spline = tool.get();
            StartTool(std::move(tool));
            // Set only after StartTool, which may run StopTools, and DropTools in there would
            // clear the pointer again. It doesn't own the tool: tools_ does.
            pendingSpline_ = spline;
        },
        whenIdle);
    AddCommand(
        FinishSpline, [this] { FinishPendingSpline(); },
        [this](CommandState& state) { state.Enable(!IsBusy() && pendingSpline_); });
    AddCommand(
        InsertPointIntoSpline, [this] { StartInsertingPoint(); },
        [this](CommandState& state) { state.Enable(CanInsertPointIntoSpline()); });
    OnCommand(
        StopToolsCommand, [this] { StopTools(); }, [this](CommandState& state) { state.Enable(HasTools()); });
    AddCommand(
        SnapToPoint, [this] { snap_ = !snap_; }, [this](CommandState& state) { state.Check(snap_); });
}

// Ends a spline the way a mouse release does: DragEnd takes the preview into the sketch, and
// DropTools clears pendingSpline_ on the way.
void CDPKTestDoc::FinishPendingSpline() {
    if (!pendingSpline_ || busy_) return;
    pendingSpline_->Finish();
    DragEnd();
}

// pendingSpline_ points into tools_, so both have to go together. The hidden symbols are forgotten
// here, not shown again: where they should come back, ShowHiddenSymbols has to run first.
void CDPKTestDoc::DropTools() {
    pendingSpline_ = nullptr;
    tools_.clear();
    hiddenSymbols_.clear();
}

void CDPKTestDoc::StartTool(std::unique_ptr<CDPKTestDraggingShape> tool) {
    if (busy_) return;
    StopTools();
    ClearSelection();
    // Asked for now, since the tool is moved away in the next line.
    const int prompt = tool->GetPromptId();
    // The empty label marks a tool that makes something new: StopTools then has nothing to release
    // for it.
    tools_.push_back({std::move(tool), {}, {}});
    UpdateAllViews(nullptr, SketchHint(HintDragMode, true));
    ShowPrompt(prompt);
}

void CDPKTestDoc::StopTools() {
    if (tools_.empty()) return;
    // When Stop returns false, only StopSolver is called. The tools and the open command stay, and
    // the cleanup below is left undone by this call.
    if (solverDrag_ && !solverDrag_->Stop()) return StopSolver();
    Notify(HintToolShapesRemoved);
    UpdateAllViews(nullptr, SketchHint(HintDragMode, false));
    for (const LiveTool& live : tools_)
        if (!live.label.IsNull()) Notify(HintReleased, live.label);
    ShowHiddenSymbols();
    DropTools();
    // What a drag under constraints has moved so far goes back.
    if (std::exchange(solverDrag_, nullptr)) AbortCommand();
    UpdateAllViews(nullptr, SketchHint(HintSelection, selection_));
    Notify(HintRedraw);
    ShowPrompt(ReadyText);
}

// Dragging -----------------------------------------------------------------------------------------------------------

void CDPKTestDoc::DragBegin(const TDF_Label& label, double x, double y) {
    if (busy_ || HasTools() || GetNamedShape(label).IsNull()) return;
    // Pressing one of several selected objects takes the whole selection along. With A and B
    // selected, a press on B moves both, but a press on C moves C alone.
    const bool several = IsLabelSelected(label) && selection_.size() > 1;
    DraggedParts parts(*this, {x, y});
    for (const TDF_Label& each : several ? selection_ : std::vector<TDF_Label>{label}) parts.Add(each, several);
    tools_ = parts.TakeTools();
    if (tools_.empty()) return;

    for (const LiveTool& live : tools_) Notify(HintDragged, live.label);
    // Only the views drop their marks. selection_ keeps its labels, and HintSelection shows them
    // again when the drag ends or is stopped.
    Notify(HintSelectionCleared);
    UpdateAllViews(nullptr, SketchHint(HintDragMode, true));
    ShowPrompt(several ? int(ReleaseToPlace) : tools_.front().tool->GetPromptId());
    if (!moveUnderConstraints_) return HideSymbolsOfDragged();
    // The lambda carries its own flag: the first step passes true to MoveBySolver, later ones
    // false. It has to be mutable for that.
    const auto step = [this, isFirst = true](const auto& objects, const gp_XY& way) mutable {
        return MoveBySolver(objects, way, std::exchange(isFirst, false));
    };
    solverDrag_ = std::make_unique<SolverDrag>(*solver_, face_, step);
    solverDrag_->Begin(parts.TakeMovedHandles(), {x, y});
    // This command stays open over all the mouse moves, until EndSolverDrag commits it or
    // StopTools aborts it.
    NewCommand();
}

// Without the solver they can't follow. Left behind, they would speak of shapes that are elsewhere.
void CDPKTestDoc::HideSymbolsOfDragged() {
    TDF_LabelMap seen;
    const auto hideSymbolsOf = [&](const TDF_Label& part) {
        // FillConstraint keeps a copy of each argument's shape right below the constraint, so the
        // father of such a copy is the constraint. Other labels that hold the shape drop out
        // because their father has no constraint. The map keeps a constraint between two dragged
        // shapes from being listed twice.
        for (const TDF_Label& label : FindLabelsOfShape(sketch_, GetLabelShape(part)))
            if (const TDF_Label constraint = label.Father();
                !GetLabelConstraint(constraint).IsNull() && seen.Add(constraint))
                hiddenSymbols_.push_back(constraint);
    };
    for (const LiveTool& live : tools_) {
        hideSymbolsOf(live.label);
        // The ends are searched as well, since a constraint may refer to an end and not to the
        // edge.
        for (const TDF_Label& part : CollectChildLabels(live.label)) hideSymbolsOf(part);
    }
    for (const TDF_Label& constraint : hiddenSymbols_) Notify(HintDragged, constraint);
}

void CDPKTestDoc::ShowHiddenSymbols() {
    // The list is emptied before the hints go out, so a second call releases nothing twice.
    for (const TDF_Label& constraint : std::exchange(hiddenSymbols_, {})) Notify(HintReleased, constraint);
}

void CDPKTestDoc::DragMove(double x, double y) {
    if (solverDrag_) {
        // The solver drag can end from within a move. The answer is kept in a local because
        // DragEnd and StopTools may destroy solverDrag_.
        const SolverDrag::Ending ending = solverDrag_->MoveTo({x, y});
        if (ending == SolverDrag::Ending::Release) DragEnd();
        if (ending == SolverDrag::Ending::Stop) StopTools();
        return;
    }
    if (busy_) return;
    Notify(HintToolShapesRemoved);
    for (const LiveTool& live : tools_) {
        try {
            live.tool->MouseMove(x, y);
        } catch (const Standard_Failure&) {
            // No shape for this place: the last one stays.
        }
        // Sent after a failed move, too: the hint before the loop took all previews off the views,
        // so the last good shape has to be shown again.
        UpdateAllViews(nullptr, SketchHint(HintToolShapes, *live.tool));
    }
}

bool CDPKTestDoc::MoveBySolver(const std::vector<DPKHandle>& objects, const gp_XY& way, bool isFirst) {
    const std::optional<int> moved = RunOnWorker([&] {
        if (isFirst) solver_->GetAdapter().MoveObjects(0, nullptr, 0, 0); // lets go of what the drag before held
        return solver_->GetAdapter().MoveObjects(static_cast<int>(objects.size()), objects.data(), way.X(), way.Y());
    });
    // No result from the worker and a result of 0 both count as a failed step. The shapes on show
    // then stay as they are.
    if (!moved.value_or(0)) return false;
    ReadBack(*solver_, true);
    ShowSolvedShapes();
    return true;
}

void CDPKTestDoc::ShowSolvedShapes() {
    Notify(HintToolShapesRemoved);
    for (const LiveTool& live : tools_) {
        const TopoDS_Shape* shape = solver_->FindShape(live.label);
        if (!shape) continue;
        // What the solver made of the object replaces the tool's own preview, so the picture
        // follows the constraints and not just the mouse.
        live.tool->ClearPreview();
        live.tool->AddPreview(*shape);
        UpdateAllViews(nullptr, SketchHint(HintToolShapes, *live.tool));
    }
}

void CDPKTestDoc::LetGo() {
    if (solverDrag_) DragEnd();
}

// Called by DragEnd once the solver drag has really ended. The solver's last state is read back
// before the commit, so that it belongs to the command opened in DragBegin. hiddenSymbols_ needs
// no care, as DragBegin hides symbols only when it works without the solver.
void CDPKTestDoc::EndSolverDrag() {
    ReadBack(*solver_, false); // a step that failed may have solved earlier edits
    UpdateConstraintStates(*solver_);
    solverDrag_.reset();
    CommitCommand();
    UpdateAllViews(nullptr, SketchHint(HintDragMode, false));
    Notify(HintToolShapesRemoved);
    // The tools move to a local: their labels are still needed for the hints, while the document
    // already counts as having none.
    const std::vector<LiveTool> tools = std::exchange(tools_, {});
    for (const LiveTool& live : tools) Notify(HintChanged, live.label);
    NotifyRigidSetMembers();
    UpdateAllViews(nullptr, SketchHint(HintSelection, selection_));
    Notify(HintRedraw);
    ShowPrompt(ReadyText);
}

void CDPKTestDoc::DragEnd() {
    if (solverDrag_) {
        // As long as End returns false, the drag isn't over, and the tools and the command stay.
        if (solverDrag_->End()) EndSolverDrag();
        return;
    }
    if (busy_) return;

    std::vector<LiveTool*> finished;
    for (LiveTool& live : tools_) {
        // A tool that rebuilds a spline has to wait for the point before it.
        if (live.tool->IsRebuildingSpline() || live.tool->Click())
            finished.push_back(&live);
        else
            ShowPrompt(live.tool->GetPromptId());
    }
    // A finished tool without a preview has nothing to give to the sketch. Rebuilding tools stay
    // in the list, as they haven't been clicked yet.
    std::erase_if(finished, [](const LiveTool* live) {
        return !live->tool->IsRebuildingSpline() && live->tool->GetPreview().empty();
    });
    // Nothing is done yet, so the tools stay alive and wait for the next click.
    if (finished.empty()) return;

    UpdateAllViews(nullptr, SketchHint(HintDragMode, false));
    Notify(HintToolShapesRemoved);
    // One command for everything that was dragged together, so one undo takes it all back.
    CommandScope command(*this);
    for (const LiveTool* live : finished) {
        // The point that comes before the spline in tools_ has gone through TakeMoved by now, so
        // the spline is built on its new place.
        if (live->tool->IsRebuildingSpline()) live->tool->Click();
        if (live->tool->GetPreview().empty()) {
            DropTools();
            desktop::ShowBox(desktop::GetText(IncorrectValue));
            return;
        }
        // A tool without a moved shape has created something.
        if (live->tool->GetMovedShape().IsNull())
            TakeCreated(*live->tool);
        else
            TakeMoved(*live);
    }
    ShowHiddenSymbols();
    DropTools();
    NotifyRigidSetMembers();
    UpdateAllViews(nullptr, SketchHint(HintSelection, selection_));
    // Solved before the commit, so that what the solver moves is undone along with the edit.
    SolveAfterEdit();
    command.Commit();
    ShowPrompt(ReadyText);
}

void CDPKTestDoc::TakeCreated(CDPKTestDraggingShape& tool) {
    TDF_Label object;
    const std::vector<PreviewShape> shapes = tool.GetPreview();
    // The first shape that isn't auxiliary becomes the object below the sketch, later ones become
    // its children. The index counts auxiliary shapes, too: for a preview of auxiliary, edge and
    // vertex, the edge gets ContextCommand with 1, and the vertex, below the edge, with 2.
    for (std::size_t i = 0; i < shapes.size(); ++i) {
        if (shapes[i].auxiliary) continue;
        const TDF_Label label = CreateShapeLabel(object.IsNull() ? tool.GetSketchLabel() : object, shapes[i].shape,
                                                 tool.CreatesEndVertices());
        tool.ContextCommand(label, static_cast<int>(i));
        if (object.IsNull()) object = label;
    }
}

void CDPKTestDoc::TakeMoved(const LiveTool& live) {
    const TopoDS_Shape old = live.tool->GetMovedShape(), shape = live.tool->GetPreview().front().shape;
    if (shape.IsSame(old)) {
        Notify(HintReleased, live.label); // it came back to where it was
        return;
    }
    const std::vector<TopoDS_Shape> oldParts = live.tool->GetPreviewShapes();
    // The answer isn't needed, since DragEnd calls SolveAfterEdit once for all objects.
    ReplaceEdited(live.label, old, shape, live.name, oldParts);
    if (solver_ && live.tool->IsRebuildingSpline()) solver_->TieSpline(live.label);
}
