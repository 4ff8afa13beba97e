// The way to the solver and back, and exchange files.

#include "desktop/Application.h"
#include "desktop/Boxes.h"
#include "desktop/Texts.h"
#include "sketch/app/CDPKTestDoc.h"
#include "sketch/app/ScriptRecorder.h"
#include "sketch/app/texts.h"

#include <Standard_Failure.hxx>
#include <TDataStd_Integer.hxx>
#include <TNaming_Builder.hxx>

#include <QScopeGuard>
#include <QScopedValueRollback>

#include <algorithm>
#include <array>
#include <utility>

using desktop::GetText;
using desktop::ShowBox;

namespace {

// States of constraints, which are colours at the same time.
constexpr int stateSurplus = 3;
// Also assumed for a constraint that has no state stored yet, so a first solve that finds nothing
// wrong with it writes nothing.
constexpr int stateHolds = 4;

// Turns the kind an imported solver reports into the code by which TakeImported looks up the
// constraint's type. The kinds listed by name don't fit the shift by one at the end: a kind
// numbered 5 that isn't listed becomes code 6.
TDataXtd_ConstraintEnum CodeOf(DPKTestConstraintKind kind) {
    using Kind = DPKTestConstraintKind;
    switch (kind) {
    case Kind::Radius:
        return TDataXtd_RADIUS;
    case Kind::Vertical:
        return verticalCode;
    case Kind::Horizontal:
        return horizontalCode;
    case Kind::AngleOX:
        return angleOXCode;
    case Kind::VerticalDistance:
        return verticalDistanceCode;
    case Kind::HorizontalDistance:
        return horizontalDistanceCode;
    default:
        // The others stand in the attribute's order, in which a diameter comes second.
        return static_cast<TDataXtd_ConstraintEnum>(static_cast<int>(kind) + 1);
    }
}

// Has the form the solver's abort callback needs. The untyped pointer has to be the address of a
// std::atomic<bool>, as the cast can't check it. Returns 1 once the flag is set, 0 before.
int32_t IsStopped(void* stop) { return static_cast<std::atomic<bool>*>(stop)->load(); }

} // namespace

// Handing the sketch over
// ----------------------------------------------------------------------------------------------

void CDPKTestDoc::MakeSolver() {
    // Handles mean something just to the solver that gave them, so the map is emptied before
    // another solver takes over.
    objects_.Clear();
    solver_.reset(OCDPKCreateSolver(face_));
    // The solver gets the address of the document's own flag, so RunOnWorker can reset it for each
    // run without registering the callback again.
    solver_->SetAbortCallback(IsStopped, &stop_);
}

// Solver and map go together: a handle left in the map would point into a solver that is gone.
void CDPKTestDoc::DropSolver() {
    objects_.Clear();
    solver_.reset();
}

// A sketch that can't be handed over leaves no half-filled solver behind.
void CDPKTestDoc::StartIncrementalMode() {
    // Set before the transfer, because FindHandle reads it to decide whether constraint arguments
    // are looked up by label first.
    incremental_ = true;
    try {
        MakeSolver();
        TransferSketch();
    } catch (...) {
        // Switches the mode off and drops the solver before the exception goes on, so the caller
        // finds the document as it is without incremental solving.
        LeaveIncrementalMode();
        throw;
    }
}

void CDPKTestDoc::TransferSketch() {
    // Collected once for both passes, which therefore see the same labels.
    const std::vector<TDF_Label> objects = CollectChildLabels(sketch_);
    for (const TDF_Label& object : objects) TransferLabel(object);
    // Members are added in a second pass, as a set may stand before its members in the sketch and
    // they have no handle until the first pass is through. A member without a handle is passed
    // over.
    for (const TDF_Label& set : objects) {
        if (!IsRigidSetLabel(set)) continue;
        for (const TDF_Label& member : CollectChildLabels(set))
            if (const DPKHandle handle = objects_.HandleOf(GetReferencedLabel(member)))
                solver_->AddToRigidSet(objects_.HandleOf(set), handle);
    }
}

// Registers a label and what lies below it. A label with a shape is followed down to its parts, a
// constraint deals with its own copies in TransferConstraint, and a rigid set gets an empty set
// that TransferSketch fills later. Other labels are ignored. A nonzero curve is passed just for
// the points of a spline.
void CDPKTestDoc::TransferLabel(const TDF_Label& label, DPKHandle curve) {
    if (const TopoDS_Shape shape = GetLabelShape(label); !shape.IsNull()) {
        const DPKHandle handle = solver_->AddShape(shape);
        objects_.Add(label, handle);
        // Ties a spline's point to the spline's handle. Parts of other shapes are added without
        // such a tie.
        if (curve) solver_->CreateCurveDependency(curve, handle);
        if (IsSplineEdge(shape, face_))
            for (const CDPKTestWeightedPoint& point : GetSplinePoints(*this, label)) TransferLabel(point.label, handle);
        else
            for (const TDF_Label& part : CollectChildLabels(label)) TransferLabel(part);
    } else if (!GetLabelConstraint(label).IsNull()) {
        objects_.Add(label, TransferConstraint(label));
    } else if (IsRigidSetLabel(label)) {
        objects_.Add(label, solver_->CreateRigidSet());
    }
}

// By the object's label where one is known: a solver that lives on may not have heard of the shape's last change.
DPKHandle CDPKTestDoc::FindHandle(const TopoDS_Shape& shape) const {
    if (incremental_)
        for (const TDF_Label& label : FindLabelsOfShape(sketch_, shape))
            if (const DPKHandle handle = objects_.HandleOf(label)) return handle;
    // Reached if no label of the shape is known, or if the solver was made for a single run. Such
    // a solver is filled from the current shapes, so the shape itself will do.
    return solver_->AddShape(shape);
}

// Collects the handles of the constraint's arguments from the copies below its label, in their
// order, and creates the matching solver object. The order counts, since the calls below pick
// arguments by position.
DPKHandle CDPKTestDoc::TransferConstraint(const TDF_Label& label) {
    // Slots that aren't filled stay 0. A radius uses the first one, an equal distance all four.
    std::array<DPKHandle, 4> h{};
    std::size_t count = 0;
    for (const TDF_Label& copy : CollectChildLabels(label)) {
        const TopoDS_Shape shape = GetLabelShape(copy);
        // A copy without a shape takes no slot, so the next one moves up; after four arguments the
        // rest is ignored.
        if (shape.IsNull() || count == h.size()) continue;
        h[count] = FindHandle(shape);
        // The copy is listed under its argument's handle, so ReadBack finds it among the handle's
        // labels and updates it when the argument moves.
        objects_.Add(copy, h[count++]);
    }
    // Constraints without a value, such as a tangency, don't pass this 0 on.
    const double value = GetLabelReal(label).value_or(0);
    switch (GetLabelConstraint(label)->GetType()) {
    case TDataXtd_RADIUS:
        return solver_->CreateRadius(value, h[0]);
    case TDataXtd_MINOR_RADIUS:
        return solver_->CreateMinorRadius(value, h[0]);
    case TDataXtd_MAJOR_RADIUS:
        return solver_->CreateMajorRadius(value, h[0]);
    case TDataXtd_TANGENT:
        return solver_->CreateTangency(h[0], h[1]);
    case TDataXtd_PARALLEL:
        return solver_->CreateParallelity(h[0], h[1]);
    case TDataXtd_PERPENDICULAR:
        return solver_->CreatePerpendicularity(h[0], h[1]);
    case TDataXtd_CONCENTRIC:
        return solver_->CreateConcentric(h[0], h[1]);
    case TDataXtd_COINCIDENT:
        return solver_->CreateIncidence(h[0], h[1]);
    case TDataXtd_DISTANCE:
        return solver_->CreateDistance(value, h[0], h[1]);
    case TDataXtd_ANGLE:
        return solver_->CreateAngle(value, h[0], h[1]);
    case TDataXtd_EQUAL_RADIUS:
        return solver_->CreateEqualRadius(h[0], h[1]);
    case TDataXtd_SYMMETRY:
        // The third copy goes in first: copies A, B and C become the call with C, A, B. The
        // midpoint below does the same.
        return solver_->CreateSymmetric(h[2], h[0], h[1]);
    case TDataXtd_MIDPOINT:
        return solver_->CreateMidPoint(h[2], h[0], h[1]);
    case TDataXtd_EQUAL_DISTANCE:
        return solver_->CreateEqualDistance(h[0], h[1], h[2], h[3]);
    case TDataXtd_FIX:
        return solver_->CreateFixation(h[0]);
    case angleOXCode:
        return solver_->CreateAngleOX(value, h[0]);
    case horizontalCode:
        return solver_->CreateHorizontality(h[0]);
    case verticalCode:
        return solver_->CreateVerticality(h[0]);
    case horizontalDistanceCode:
        return solver_->CreateHorizontalDistance(value, h[0], h[1]);
    case verticalDistanceCode:
        return solver_->CreateVerticalDistance(value, h[0], h[1]);
    default:
        // Zero stands for no object, as elsewhere with handles.
        return 0;
    }
}

// Takes a label out of the solver and the map, with all that lies below it. It reads the label's
// attributes to tell the cases apart, so it has to be called while they are still there.
void CDPKTestDoc::RemoveLabelFromSolver(const TDF_Label& label) {
    // A label that refers to another is an entry in a rigid set. Just the membership ends; the
    // object it refers to stays in the solver.
    if (const TDF_Label member = GetReferencedLabel(label); !member.IsNull()) {
        solver_->RemoveFromRigidSet(objects_.HandleOf(label.Father()), objects_.HandleOf(member));
        return;
    }
    const bool isConstraint = !GetLabelConstraint(label).IsNull();
    // Read before the label leaves the map, as it couldn't be found afterwards.
    const DPKHandle handle = objects_.HandleOf(label);
    objects_.Remove(label);
    // Another edge may end in the same point.
    if (handle && objects_.LabelsOf(handle).empty()) solver_->RemoveObject(handle);
    // The copies below a constraint stand for objects that stay.
    for (const TDF_Label& child : CollectChildLabels(label)) {
        // The copies leave the map, but their handles aren't removed from the solver.
        if (isConstraint)
            objects_.Remove(child);
        else
            RemoveLabelFromSolver(child);
    }
}

// Solving
// --------------------------------------------------------------------------------------------------------------

int CDPKTestDoc::RunOnWorker(const std::function<int()>& work) {
    // Stays 0 if the work throws, which RunSolve takes for a failed solve. The separate flag lets
    // ReportStatus tell an exception from a sketch without a solution.
    int result = 0;
    workerThrew_ = false;
    // Reset before the worker starts, or a stop left over from the last run would end this one at
    // once.
    stop_ = false;
    busy_ = true;
    desktop::Application::Get().RunAndWait(
        [&] {
            // Exceptions are caught inside the worker's function and become a flag.
            // Standard_Failure has its own handler because it doesn't derive from std::exception
            // in every release of Open CASCADE.
            try {
                result = work();
            } catch (const Standard_Failure&) {
                workerThrew_ = true;
            } catch (const std::exception&) {
                workerThrew_ = true;
            }
        },
        [this] { StopSolver(); });
    busy_ = false;
    return result;
}

bool CDPKTestDoc::RunSolve(int extraText) {
    if (script_) script_->ApplyChanges();
    // A failed solve changes no shapes in the sketch. The states are updated all the same, so that
    // the constraints in the way are marked before the message appears.
    if (!RunOnWorker([this] { return solver_->Solve(); })) {
        UpdateConstraintStates();
        ReportStatus(extraText);
        return false;
    }
    // With incremental solving the edit's own command is open.
    std::optional<CommandScope> command;
    // Without incremental solving no command is open here, so the new shapes and states get one
    // together and are undone in one step.
    if (!incremental_) command.emplace(*this);
    ReadBack(false);
    UpdateConstraintStates();
    if (command) command->Commit();
    return true;
}

// Carries the solver's changed shapes over to each label registered under their handles, then
// tells the views. All labels are written before the first hint about a changed object goes out,
// so no view sees a half-updated sketch.
void CDPKTestDoc::ReadBack(bool redraw) {
    if (solver_->GetChangedCount() == 0) return;
    std::vector<TDF_Label> told;
    // Keeps an object from being reported twice: a segment that moved with both its ends gives
    // three changed labels but one entry.
    TDF_LabelMap seen;
    for (DPKHandle handle = solver_->GetFirstChanged(); solver_->HasMoreChanged(); handle = solver_->GetNextChanged()) {
        const TopoDS_Shape* shape = solver_->FindShape(handle);
        if (!shape) continue;
        for (const TDF_Label& label : objects_.LabelsOf(handle)) {
            const TopoDS_Shape old = GetLabelShape(label);
            // IsSame ignores orientation, so a shape that differs in nothing else gets no new
            // entry in the naming history.
            if (old.IsSame(*shape)) continue;
            TNaming_Builder(label).Modify(old, *shape);
            // Parts are shown by their object or constraint.
            const TDF_Label father = label.Father();
            const bool isPart = !GetNamedShape(father).IsNull() || !GetLabelConstraint(father).IsNull();
            const TDF_Label shown = !IsObjectLabel(label) && isPart ? father : label;
            if (seen.Add(shown)) told.push_back(shown);
        }
    }
    // Done after the loop has read the list, so that the next call sees just what changes from
    // here on.
    solver_->ClearChanged();
    Notify(HintSelectionCleared);
    for (const TDF_Label& label : told) {
        // What a tool moves under constraints gets no hint while it is being dragged, unless the
        // tools are creating something new.
        const bool isDragged =
            moveUnderConstraints_ && !creating_ &&
            std::any_of(tools_.begin(), tools_.end(), [&](const LiveTool& tool) { return tool.label == label; });
        if (!isDragged) Notify(HintChanged, label);
    }
    NotifyRigidSetMembers();
    UpdateAllViews(nullptr, SketchHint(HintSelection, selection_));
    SetModified();
    if (redraw) Notify(HintRedraw);
}

void CDPKTestDoc::UpdateConstraintStates() {
    // A handle of 0 ends the walk.
    for (DPKHandle constraint = solver_->GetFirstConstraint(); constraint; constraint = solver_->GetNextConstraint()) {
        for (const TDF_Label& label : objects_.LabelsOf(constraint)) {
            const int state = solver_->GetObjectFlag(constraint) ? stateSurplus : stateHolds;
            const int old = GetLabelInteger(label).value_or(stateHolds);
            // Just real changes are stored and reported; a sketch that stays as it was sends no
            // hints.
            if (old == state) continue;
            // With no command open, as after a failed Calculate, the old state is noted beside the
            // label.
            if (!HasOpenCommand()) marksOfFailure_.emplace_back(label, old);
            TDataStd_Integer::Set(label, state);
            Notify(state == stateSurplus ? HintSurplus : HintHolds, label);
        }
    }
}

// Shows a message for a failed solve. An exception is checked first, since the solver's status
// needn't describe a run that was cut short.
void CDPKTestDoc::ReportStatus(int extraText) {
    const auto text = [this] {
        if (workerThrew_) return InternalError;
        switch (solver_->GetStatus()) {
        case AdapterStatus::NotSatisfied:
            return SolutionNotFound;
        case AdapterStatus::UnusableValue:
        case AdapterStatus::EdgeNotBuilt:
            return ResultsNotUsable;
        case AdapterStatus::InvalidRequest:
            return InternalError;
        default:
            return SketchText(0);
        }
    }();
    // Any status not listed above gives 0 and no box, even if there is an extra text.
    if (!text) return;
    QString message = GetText(text);
    if (extraText) message += QStringLiteral(". \n") + GetText(extraText);
    ShowBox(message);
}

// Without constraints there is nothing to solve, and incremental mode solves as part of the edits.
bool CDPKTestDoc::CanCalculate() const { return !incremental_ && !IsBusy() && GetIndex().constraints > 0; }

void CDPKTestDoc::Calculate() {
    // A solver that exists belongs to incremental mode or to a run still under way, and mustn't be
    // replaced.
    if (solver_) return;
    if (!creating_) StopTools(); // the solver may move what the mouse holds
    const desktop::WaitCursor wait;
    {
        // Drops the solver however the block is left, by an exception too. The handles would be
        // out of date after the next edit.
        const auto drop = qScopeGuard([this] { DropSolver(); });
        MakeSolver();
        TransferSketch();
        RunSolve(0);
    }
    Notify(HintRedraw);
}

void CDPKTestDoc::SetIncremental(bool on) {
    if (IsBusy() || on == incremental_) return;
    // Leaving the mode changes nothing in the sketch, so it needs no command.
    if (!on) return LeaveIncrementalMode();
    const desktop::WaitCursor wait;
    // Has to be open before the solve, because RunSolve opens none of its own while the mode is
    // on.
    CommandScope command(*this);
    StartIncrementalMode();
    SolveIncremental();
    // Committed even if the solve failed and the mode is off again: the states it marked are part
    // of this command.
    command.Commit();
    Notify(HintRedraw);
}

// Clears both flags, as moving under constraints needs the living solver.
void CDPKTestDoc::LeaveIncrementalMode() {
    incremental_ = moveUnderConstraints_ = false;
    DropSolver();
}

bool CDPKTestDoc::SolveIncremental() {
    const bool solved = RunSolve(SwitchedToNonIncremental);
    if (!solved) LeaveIncrementalMode();
    return solved;
}

// Exchange files
// -------------------------------------------------------------------------------------------------------

bool CDPKTestDoc::ExportTo(const QString& path) {
    const desktop::WaitCursor wait;
    const std::string file = path.toStdString();
    const bool saved = [&]() -> bool {
        // The living solver already holds the sketch. Otherwise one is filled just for the file
        // and dropped again, even if the transfer throws.
        if (incremental_) return solver_->SaveToFile(file.c_str());
        const auto drop = qScopeGuard([this] { DropSolver(); });
        MakeSolver();
        TransferSketch();
        return solver_->SaveToFile(file.c_str());
    }();
    // The script is saved whether or not the solver could write its file.
    if (script_) script_->SaveToFile(file);
    ShowBox(GetText(saved ? ExportSucceeded : ExportFailed),
            saved ? desktop::BoxIcon::Information : desktop::BoxIcon::Warning);
    return saved;
}

bool CDPKTestDoc::ImportFrom(const QString& path) {
    const desktop::WaitCursor wait;
    // The file goes into a solver of its own, so a failed load leaves the sketch and a living
    // solver untouched.
    const SolverPointer imported(OCDPKCreateSolver(face_));
    if (!imported->LoadFromFile(path.toStdString().c_str())) {
        ShowBox(GetText(ImportFailed));
        return false;
    }
    // A file that loads but holds no geometry changes nothing and still counts as imported.
    if (imported->GetGeometryCount() > 0) {
        CommandScope command(*this);
        {
            // A living solver takes everything over at once afterwards.
            const QScopedValueRollback pause(incremental_, false);
            TakeImported(*imported);
        }
        SetModified();
        if (incremental_) {
            // Builds a new solver from the whole sketch, imported objects included; solving
            // follows within the same command.
            StartIncrementalMode();
            SolveIncremental();
        }
        command.Commit();
        Notify(HintRedraw);
    }
    ShowBox(GetText(ImportSucceeded), desktop::BoxIcon::Information);
    return true;
}

// Objects without a shape are left out, and what refers to them.
void CDPKTestDoc::TakeImported(DPK_SolverEx& imported) {
    // Keyed by the imported solver's handles, which have nothing to do with those in objects_.
    std::unordered_map<DPKHandle, TDF_Label> labels;
    for (DPKHandle object = imported.GetFirstGeometry(); object; object = imported.GetNextGeometry())
        if (const TopoDS_Shape* shape = imported.FindShape(object))
            labels[object] = CreateShapeLabel(sketch_, *shape, false);
    // The sets are created empty here and filled in the last loop, once each has its label.
    for (DPKHandle set = imported.GetFirstRigidSet(); set; set = imported.GetNextRigidSet())
        labels[set] = AddRigidSetLabel();

    DPKTestConstraintKind kind{};
    double value = 0;
    std::array<DPKHandle, 4> objects{};
    for (DPKHandle constraint = imported.GetFirstConstraint(); constraint; constraint = imported.GetNextConstraint()) {
        if (!imported.GetConstraintInfo(constraint, kind, value, objects[0], objects[1], objects[2], objects[3]))
            continue;
        const CDPKTestConstrProp& type = *FindConstraintType(CodeOf(kind));
        std::vector<ConstraintArgument> arguments;
        for (int i = 0; i < type.argumentCount; ++i)
            if (const auto label = labels.find(objects[i]); label != labels.end())
                arguments.push_back({GetLabelShape(label->second), GetLabelName(label->second)});
        // A constraint is added just with all its arguments: if one of two has no label, it is
        // left out.
        if (static_cast<int>(arguments.size()) == type.argumentCount) AddConstraint(type, value, arguments, false);
    }
    for (DPKHandle set = imported.GetFirstRigidSet(); set; set = imported.GetNextRigidSet())
        for (int i = 0; i < imported.GetRigidSetSize(set); ++i)
            if (const auto member = labels.find(imported.GetRigidSetMember(set, i)); member != labels.end())
                AddMember(labels[set], member->second);
}
