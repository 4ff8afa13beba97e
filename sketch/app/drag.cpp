// Tools at work: creating and dragging shapes with the mouse.

#include "desktop/Boxes.h"
#include "desktop/Texts.h"
#include "sketch/app/CDPKTestDoc.h"
#include "sketch/app/ScriptRecorder.h"
#include "sketch/app/moving_tools.h"
#include "sketch/app/texts.h"

using desktop::CommandState;

namespace {

template <class Tool>
std::unique_ptr<CDPKTestDraggingShape> MakeTool(const TDF_Label& sketch, const TopoDS_Face& face) {
    return std::make_unique<Tool>(sketch, face);
}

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
    const auto whenIdle = [this](CommandState& state) { state.Enable(!busy_); };
    for (const auto& creator : creators)
        OnCommand(
            creator.command, [this, make = creator.make] { StartTool(make(sketch_, face_)); }, whenIdle);
    OnCommand(
        CreateSpline,
        [this] {
            if (pendingSpline_) return FinishPendingSpline();
            auto tool = std::make_unique<CDPKTestDraggingSpline>(sketch_, face_, *this, true);
            CDPKTestDraggingSpline* spline = tool.get();
            StartTool(std::move(tool));
            pendingSpline_ = spline;
        },
        whenIdle);
    OnCommand(
        FinishSpline, [this] { FinishPendingSpline(); },
        [this](CommandState& state) { state.Enable(!busy_ && pendingSpline_); });
    OnCommand(
        InsertPointIntoSpline, [this] { StartInsertingPoint(); },
        [this](CommandState& state) { state.Enable(CanInsertPointIntoSpline()); });
    OnCommand(
        StopToolsCommand, [this] { StopTools(); }, [this](CommandState& state) { state.Enable(HasTools()); });
    OnCommand(
        SnapToPoint, [this] { snap_ = !snap_; }, [this](CommandState& state) { state.Check(snap_); });
}

void CDPKTestDoc::FinishPendingSpline() {
    if (!pendingSpline_ || busy_) return;
    pendingSpline_->Finish();
    DragEnd();
}

void CDPKTestDoc::DropTools() {
    pendingSpline_ = nullptr;
    tools_.clear();
    creating_ = false;
}

void CDPKTestDoc::StartTool(std::unique_ptr<CDPKTestDraggingShape> tool) {
    if (busy_) return;
    StopTools();
    ClearSelection();
    const int prompt = tool->GetPromptId();
    tools_.push_back({std::move(tool), {}, {}});
    creating_ = true;
    UpdateAllViews(nullptr, SketchHint(HintDragMode, true));
    ShowPrompt(prompt);
}

void CDPKTestDoc::StopTools() {
    if (tools_.empty() || busy_) return;
    Notify(HintToolShapesRemoved);
    UpdateAllViews(nullptr, SketchHint(HintDragMode, false));
    for (const LiveTool& live : tools_)
        if (!live.label.IsNull() && !live.tool->GetMovedShape().IsNull()) Notify(HintReleased, live.label);
    DropTools();
    UpdateAllViews(nullptr, SketchHint(HintSelectAgain, selection_));
    Notify(HintRedraw);
    ShowPrompt(ReadyText);
}

void CDPKTestDoc::DragBegin(const TDF_Label&, double, double) {}

void CDPKTestDoc::DragMove(double x, double y) {
    if (busy_) return;
    Notify(HintToolShapesRemoved);
    for (const LiveTool& live : tools_) {
        live.tool->MouseMove(x, y);
        UpdateAllViews(nullptr, SketchHint(HintToolShapes, *live.tool));
    }
}

void CDPKTestDoc::DragEnd() {
    if (busy_) return;
    std::vector<LiveTool*> finished;
    for (LiveTool& live : tools_) {
        // A tool that rebuilds a spline has to wait for the point before it.
        if (live.tool->IsRebuildingSpline() || live.tool->Click())
            finished.push_back(&live);
        else
            ShowPrompt(live.tool->GetPromptId());
    }
    std::erase_if(finished, [](const LiveTool* live) {
        return !live->tool->IsRebuildingSpline() && live->tool->GetPreview().empty();
    });
    if (finished.empty()) return;

    UpdateAllViews(nullptr, SketchHint(HintDragMode, false));
    Notify(HintToolShapesRemoved);
    CommandScope command(*this);
    for (const LiveTool* live : finished) {
        if (live->tool->IsRebuildingSpline()) live->tool->Click();
        if (live->tool->GetPreview().empty()) {
            DropTools();
            desktop::ShowBox(desktop::GetText(IncorrectValue));
            return;
        }
        if (live->tool->GetMovedShape().IsNull())
            TakeCreated(*live->tool);
        else
            TakeMoved(*live);
    }
    DropTools();
    NotifyRigidSetMembers();
    UpdateAllViews(nullptr, SketchHint(HintSelectAgain, selection_));
    SolveAfterEdit();
    command.Commit();
    ShowPrompt(ReadyText);
}

void CDPKTestDoc::TakeCreated(CDPKTestDraggingShape& tool) {
    TDF_Label object;
    const std::vector<PreviewShape> shapes = tool.GetPreview();
    for (std::size_t i = 0; i < shapes.size(); ++i) {
        if (shapes[i].auxiliary) continue;
        const TDF_Label label = CreateShapeLabel(object.IsNull() ? tool.GetSketchLabel() : object, shapes[i].shape,
                                                 tool.CreatesEndVertices());
        tool.ContextCommand(label, static_cast<int>(i));
        if (object.IsNull()) object = label;
    }
    if (incremental_ && !object.IsNull()) TransferLabel(object);
}

void CDPKTestDoc::TakeMoved(const LiveTool& live) {
    const TopoDS_Shape old = live.tool->GetMovedShape(), shape = live.tool->GetPreview().front().shape;
    const std::vector<TopoDS_Shape> oldParts = live.tool->GetPreviewShapes();
    ReplaceEdited(live.label, old, shape, live.name, oldParts);
    UpdateAdapterObject(live.label, old, shape, oldParts, false);
    if (incremental_ && live.tool->IsRebuildingSpline()) live.tool->RebuildSpline(*solver_, live.label, *this);
}
