// Tools at work: creating and dragging shapes with the mouse.

#include "desktop/Boxes.h"
#include "desktop/Texts.h"
#include "sketch/app/CDPKTestDoc.h"
#include "sketch/app/moving_tools.h"
#include "sketch/app/texts.h"

#include <Standard_Failure.hxx>

#include <algorithm>
#include <utility>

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
    const auto whenIdle = [this](CommandState& state) { state.Enable(!IsBusy()); };
    for (const auto& creator : creators)
        AddCommand(
            creator.command, [this, make = creator.make] { StartTool(make(sketch_, face_)); }, whenIdle);
    AddCommand(
        CreateSpline,
        [this] {
            if (pendingSpline_) return FinishPendingSpline();
            auto tool = std::make_unique<CDPKTestDraggingSpline>(sketch_, face_, *this, true);
            CDPKTestDraggingSpline* spline = tool.get();
            StartTool(std::move(tool));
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

void CDPKTestDoc::FinishPendingSpline() {
    if (!pendingSpline_ || busy_) return;
    pendingSpline_->Finish();
    DragEnd();
}

void CDPKTestDoc::DropTools() {
    pendingSpline_ = nullptr;
    tools_.clear();
    hiddenSymbols_.clear();
}

void CDPKTestDoc::StartTool(std::unique_ptr<CDPKTestDraggingShape> tool) {
    if (busy_) return;
    StopTools();
    ClearSelection();
    const int prompt = tool->GetPromptId();
    tools_.push_back({std::move(tool), {}, {}});
    UpdateAllViews(nullptr, SketchHint(HintDragMode, true));
    ShowPrompt(prompt);
}

void CDPKTestDoc::StopTools() {
    if (tools_.empty()) return;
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

// Finds the tools for a pressed label: what is selected, or held together by rigid sets, moves along.
class CDPKTestDoc::DragBuilder {
public:
    DragBuilder(CDPKTestDoc& document, double x, double y)
        : document_(document),
          sketch_(document.sketch_),
          face_(document.face_),
          constrained_(document.moveUnderConstraints_),
          x_(x),
          y_(y) {}

    // Solver objects to move in a drag under constraints.
    std::vector<DPKHandle> TakeMovedHandles() { return std::move(movedHandles_); }

    // How a label came into the drag.
    enum class Origin { Selected, InRigidSet, OfSpline };

    void Add(const TDF_Label& label, bool several, Origin origin) {
        if (!constrained_) {
            if (const TDF_Label member = document_.FindMembership(label); !member.IsNull()) {
                several = true;
                Add(member.Father(), true, Origin::Selected);
            }
        }
        if (IsRigidSetLabel(label)) {
            if (!sets_.Add(label)) return;
            for (const TDF_Label& member : CollectChildLabels(label))
                Add(GetReferencedLabel(member), true, Origin::InRigidSet);
            return;
        }
        const TopoDS_Shape shape = GetLabelShape(label);
        if (shape.IsNull() || IsHeld(label)) return;
        if (shape.ShapeType() == TopAbs_EDGE)
            AddEdge(label, shape);
        else if (shape.ShapeType() == TopAbs_VERTEX && (document_.IsObjectLabel(label) || origin == Origin::OfSpline))
            Hold(label, label, several || constrained_ ? Translate(shape) : Follow(shape));
        else if (shape.ShapeType() == TopAbs_VERTEX && origin != Origin::InRigidSet)
            AddEnd(label, several);
    }

private:
    using Tool = std::unique_ptr<CDPKTestDraggingShape>;

    Tool Translate(const TopoDS_Shape& shape) const {
        return std::make_unique<CDPKTestMovingShape>(sketch_, shape, x_, y_, face_);
    }
    Tool Follow(const TopoDS_Shape& vertex) const {
        return std::make_unique<CDPKTestMovingVertex>(sketch_, vertex, x_, y_, face_);
    }

    bool IsHeld(const TDF_Label& label) const { return held_.Contains(label); }

    void MoveInSolver(const TDF_Label& label) {
        if (!constrained_) return;
        if (const DPKHandle handle = document_.solver_->HandleOf(label)) movedHandles_.push_back(handle);
    }

    // The tool shows one label; in a drag under constraints the solver moves another, or several.
    void Hold(const TDF_Label& shown, const TDF_Label& moved, Tool tool) {
        MoveInSolver(moved);
        document_.tools_.push_back({std::move(tool), shown, GetLabelName(shown)});
        held_.Add(shown);
        document_.Notify(HintDragged, shown);
    }

    void AddEdge(const TDF_Label& label, const TopoDS_Shape& edge) {
        if (!IsSplineEdge(edge, face_)) {
            for (const TDF_Label& end : CollectChildLabels(label)) MoveInSolver(end);
            Hold(label, label, Translate(edge));
            return;
        }
        auto tool = std::make_unique<CDPKTestMovingSpline>(sketch_, edge, x_, y_, face_);
        for (const CDPKTestWeightedPoint& point : GetSplinePoints(label, face_)) {
            tool->AddPoint(point.point);
            Add(point.label, true, Origin::OfSpline);
        }
        Hold(label, label, std::move(tool));
    }

    // An end of an edge or a point of a spline: the rest stays, unless all of it is selected.
    void AddEnd(const TDF_Label& label, bool several) {
        const TDF_Label edge = label.Father();
        if (IsHeld(edge) || (several && document_.IsLabelSelected(edge))) return;
        const TopoDS_Shape shape = GetLabelShape(edge);
        const EdgeCurve curve = GetEdgeCurve(shape, face_);
        const bool isSpline = curve.GetType() == GeomAbs_BSplineCurve;
        std::vector<TDF_Label> labels = CollectChildLabels(edge);
        if (isSpline) {
            labels.clear();
            for (const CDPKTestWeightedPoint& point : GetSplinePoints(edge, face_)) labels.push_back(point.label);
        }
        const auto isSelected = [this](const TDF_Label& each) { return document_.IsLabelSelected(each); };
        if (several && std::all_of(labels.begin(), labels.end(), isSelected))
            Add(edge, true, Origin::Selected);
        else if (constrained_)
            Hold(edge, label, Translate(shape));
        else if (isSpline)
            AddSplinePoints(edge, shape, labels, label, several);
        else if (labels.size() == 2)
            Hold(edge, label, MoveEnd(shape, curve.Adaptor(), labels, label, several));
    }

    Tool MoveEnd(const TopoDS_Shape& edge, const Geom2dAdaptor_Curve& curve, const std::vector<TDF_Label>& labels,
                 const TDF_Label& moved, bool several) const {
        const ArcEnds ends{document_.GetLabelPoint2d(labels[0]), document_.GetLabelPoint2d(labels[1])};
        const int moving = moved == labels[1];
        const auto onConic = [&]<class Conic>(const Conic& conic) -> Tool {
            return std::make_unique<MovingVertexOnConic<Conic>>(sketch_, edge, conic, x_, y_, ends, moving, !several,
                                                                face_);
        };
        switch (curve.GetType()) {
        case GeomAbs_Circle:
            return onConic(curve.Circle());
        case GeomAbs_Ellipse:
            return onConic(curve.Ellipse());
        case GeomAbs_Hyperbola:
            return onConic(curve.Hyperbola());
        case GeomAbs_Parabola:
            return onConic(curve.Parabola());
        default:
            return std::make_unique<CDPKTestMovingVertexOnSegment>(sketch_, edge, x_, y_, ends, moving, !several,
                                                                   face_);
        }
    }

    // Each moved point has a tool of its own before the spline's.
    void AddSplinePoints(const TDF_Label& spline, const TopoDS_Shape& shape, const std::vector<TDF_Label>& labels,
                         const TDF_Label& picked, bool several) {
        std::vector<gp_Pnt2d> points;
        std::vector<int> selected;
        int pickedIndex = 0;
        for (const TDF_Label& label : labels) {
            const int index = static_cast<int>(points.size());
            points.push_back(document_.GetLabelPoint2d(label));
            if (document_.IsLabelSelected(label)) selected.push_back(index);
            if (label == picked) pickedIndex = index;
        }
        const bool pickedIsSelected = std::find(selected.begin(), selected.end(), pickedIndex) != selected.end();
        const std::vector<int> moving = pickedIsSelected ? selected : std::vector<int>{pickedIndex};
        several = several || moving.size() > 1;
        for (const int index : moving) {
            const TopoDS_Shape vertex = GetLabelShape(labels[index]);
            Hold(labels[index], labels[index], several ? Translate(vertex) : Follow(vertex));
        }
        Hold(spline, spline,
             std::make_unique<CDPKTestMovingVertexOnSpline>(sketch_, shape, x_, y_, points, moving, !several, face_,
                                                            document_));
    }

    CDPKTestDoc& document_;
    const TDF_Label sketch_;
    const TopoDS_Face face_;
    const bool constrained_;
    const double x_, y_;
    TDF_LabelMap sets_, held_; // that are in the drag already
    std::vector<DPKHandle> movedHandles_;
};

void CDPKTestDoc::DragBegin(const TDF_Label& label, double x, double y) {
    if (busy_ || HasTools() || GetNamedShape(label).IsNull()) return;
    const bool several = IsLabelSelected(label) && selection_.size() > 1;
    DragBuilder builder(*this, x, y);
    for (const TDF_Label& each : several ? selection_ : std::vector<TDF_Label>{label})
        builder.Add(each, several, DragBuilder::Origin::Selected);
    if (tools_.empty()) return;

    Notify(HintSelectionCleared);
    UpdateAllViews(nullptr, SketchHint(HintDragMode, true));
    ShowPrompt(several ? int(ReleaseToPlace) : tools_.front().tool->GetPromptId());
    if (!moveUnderConstraints_) return HideSymbolsOfDragged();
    const auto step = [this, isFirst = true](const auto& objects, const gp_XY& way) mutable {
        return MoveBySolver(objects, way, std::exchange(isFirst, false));
    };
    solverDrag_ = std::make_unique<SolverDrag>(*solver_, face_, step);
    solverDrag_->Begin(builder.TakeMovedHandles(), {x, y});
    NewCommand();
}

// Without the solver they can't follow. Left behind, they would speak of shapes that are elsewhere.
void CDPKTestDoc::HideSymbolsOfDragged() {
    TDF_LabelMap seen;
    const auto hideSymbolsOf = [&](const TDF_Label& part) {
        for (const TDF_Label& label : FindLabelsOfShape(sketch_, GetLabelShape(part)))
            if (const TDF_Label constraint = label.Father();
                !GetLabelConstraint(constraint).IsNull() && seen.Add(constraint))
                hiddenSymbols_.push_back(constraint);
    };
    for (const LiveTool& live : tools_) {
        hideSymbolsOf(live.label);
        for (const TDF_Label& part : CollectChildLabels(live.label)) hideSymbolsOf(part);
    }
    for (const TDF_Label& constraint : hiddenSymbols_) Notify(HintDragged, constraint);
}

void CDPKTestDoc::ShowHiddenSymbols() {
    for (const TDF_Label& constraint : std::exchange(hiddenSymbols_, {})) Notify(HintReleased, constraint);
}

void CDPKTestDoc::DragMove(double x, double y) {
    if (solverDrag_) {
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
        UpdateAllViews(nullptr, SketchHint(HintToolShapes, *live.tool));
    }
}

bool CDPKTestDoc::MoveBySolver(const std::vector<DPKHandle>& objects, const gp_XY& way, bool isFirst) {
    const std::optional<int> moved = RunOnWorker([&] {
        if (isFirst) solver_->GetAdapter().MoveObjects(0, nullptr, 0, 0); // lets go of what the drag before held
        return solver_->GetAdapter().MoveObjects(static_cast<int>(objects.size()), objects.data(), way.X(), way.Y());
    });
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
        live.tool->ClearPreview();
        live.tool->AddPreview(*shape);
        UpdateAllViews(nullptr, SketchHint(HintToolShapes, *live.tool));
    }
}

void CDPKTestDoc::LetGo() {
    if (solverDrag_) DragEnd();
}

void CDPKTestDoc::EndSolverDrag() {
    ReadBack(*solver_, false); // a step that failed may have solved earlier edits
    UpdateConstraintStates(*solver_);
    solverDrag_.reset();
    CommitCommand();
    UpdateAllViews(nullptr, SketchHint(HintDragMode, false));
    Notify(HintToolShapesRemoved);
    const std::vector<LiveTool> tools = std::exchange(tools_, {});
    for (const LiveTool& live : tools) Notify(HintChanged, live.label);
    NotifyRigidSetMembers();
    UpdateAllViews(nullptr, SketchHint(HintSelection, selection_));
    Notify(HintRedraw);
    ShowPrompt(ReadyText);
}

void CDPKTestDoc::DragEnd() {
    if (solverDrag_) {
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
    ShowHiddenSymbols();
    DropTools();
    NotifyRigidSetMembers();
    UpdateAllViews(nullptr, SketchHint(HintSelection, selection_));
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
}

void CDPKTestDoc::TakeMoved(const LiveTool& live) {
    const TopoDS_Shape old = live.tool->GetMovedShape(), shape = live.tool->GetPreview().front().shape;
    if (shape.IsSame(old)) {
        Notify(HintReleased, live.label); // it came back to where it was
        return;
    }
    const std::vector<TopoDS_Shape> oldParts = live.tool->GetPreviewShapes();
    ReplaceEdited(live.label, old, shape, live.name, oldParts);
    if (solver_ && live.tool->IsRebuildingSpline()) solver_->TieSpline(live.label);
}
