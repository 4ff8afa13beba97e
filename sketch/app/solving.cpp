// When to solve, and what to say then; exchange files.

#include "desktop/Application.h"
#include "desktop/Boxes.h"
#include "desktop/Texts.h"
#include "sketch/app/CDPKTestDoc.h"
#include "sketch/app/ScriptRecorder.h"
#include "sketch/app/texts.h"

#include <Standard_Failure.hxx>
#include <TDataStd_Integer.hxx>

#include <QScopeGuard>

#include <algorithm>
#include <array>
#include <utility>

using desktop::GetText;
using desktop::ShowBox;

// Solving ------------------------------------------------------------------------------------------------------------

static bool IsFaulty(const TDF_Label& label) {
    // The number is compared along with the constraint attribute, since other labels may hold an
    // integer too. A label without an integer compares unequal.
    return GetLabelInteger(label) == ConstraintFaulty && !GetLabelConstraint(label).IsNull();
}

// Reads the marks stored in the sketch, so it gives an answer after the solver is gone.
bool CDPKTestDoc::HasFaultyConstraints() const { return std::ranges::any_of(CollectChildLabels(sketch_), IsFaulty); }

void CDPKTestDoc::ShowReady() {
    if (IsCreating()) return;
    // Calculating is offered just while it could help: RunSolve sets isSolved_ after a failure
    // that left red constraints, too, and then the hint about those appears instead.
    if (!isSolved_ && CanCalculate()) return ShowPrompt(CalculateHint);
    ShowPrompt(HasFaultyConstraints() ? FaultyHint : ReadyText);
}

// In a large sketch all that is red may be out of sight.
static QString NameFaultyConstraints(const TDF_Label& sketch) {
    // With eight faulty constraints, six get a line each and the last line says "and 2 more".
    constexpr int named = 6;
    QStringList lines;
    for (const TDF_Label& label : CollectChildLabels(sketch)) {
        if (!IsFaulty(label)) continue;
        const int type = ConstraintTypeIndex(GetLabelConstraint(label)->GetType());
        QString line = QLatin1Char('\n') + GetConstraintTypes()[type].GetName();
        // Constraints without a stored value are listed by type and objects alone.
        if (const std::optional<double> value = GetLabelReal(label)) line += QStringLiteral(" %1").arg(*value);
        QStringList objects;
        for (const TDF_Label& copy : CollectChildLabels(label)) objects << GetLabelName(copy);
        lines << line + QStringLiteral(": ") + objects.join(QStringLiteral(", "));
    }
    // Negative for fewer than six lines, but used just when there are more.
    const QString others = QStringLiteral("\nand %1 more").arg(lines.size() - named);
    return lines.mid(0, named).join(QString()) + (lines.size() > named ? others : QString());
}

// Takes no status for a solve that threw, and treats it like an invalid request, which gives the
// internal error text.
static void ReportStatus(std::optional<AdapterStatus> status, int extraText, const TDF_Label& sketch) {
    const auto text = [&] {
        switch (status.value_or(AdapterStatus::InvalidRequest)) {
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
    // A status not listed above, with text 0, ends here without a box.
    if (!text) return;
    QString message = GetText(text);
    if (extraText) message += QStringLiteral(". \n") + GetText(extraText);
    if (text == SolutionNotFound)
        message += QStringLiteral(".\nConstraints that can't hold are red: change or delete one.") +
                   NameFaultyConstraints(sketch);
    ShowBox(message);
}

// Runs the work on the worker and waits for it. An empty result means that it threw, which differs
// from a 0 the work returned itself.
std::optional<int> CDPKTestDoc::RunOnWorker(const std::function<int()>& work) {
    std::optional<int> result;
    // Cleared before the start; RunSolve reads it again afterwards to learn whether this run was
    // stopped.
    stop_ = false;
    busy_ = true;
    desktop::Application::Get().RunAndWait(
        [&] {
            // Both handlers are empty on purpose: the result simply stays without a value, and the
            // exception doesn't leave the worker's function.
            try {
                result = work();
            } catch (const Standard_Failure&) {
            } catch (const std::exception&) {
            }
        },
        [this] { StopSolver(); });
    busy_ = false;
    return result;
}

// Solves with the given solver, which is either the living one or one made for a single
// calculation, and takes the results into the sketch just on success. Returns false if the solve
// failed, threw or was stopped.
bool CDPKTestDoc::RunSolve(SketchSolver& solver, int extraText) {
    if (script_) script_->ApplyChanges();
    DPK_SolverEx& adapter = solver.GetAdapter();
    const std::optional<int> solved = RunOnWorker([&] { return adapter.Solve(); });
    // Who stops a solve that is just done wants no change, either.
    if (!solved.value_or(0) || stop_) {
        // The marks have to be set before the next two steps: isSolved_ is derived from them, and
        // the message names the constraints marked red.
        UpdateConstraintStates(solver);
        isSolved_ = HasFaultyConstraints(); // trying again leads nowhere
        ReportStatus(solved ? std::optional(adapter.GetStatus()) : std::nullopt, extraText, sketch_);
        return false;
    }
    // Set before the results are read back, so hints sent from there already meet a solved sketch.
    isSolved_ = true;
    // With incremental solving the edit's own command is open.
    std::optional<CommandScope> command;
    // Opened after the solve, so a failed one leaves no command behind.
    if (!IsIncremental()) {
        TakeBackMarksOfFailure(); // the command has to hold all marks that stay
        command.emplace(*this);
    }
    ReadBack(solver, false);
    UpdateConstraintStates(solver);
    if (command) command->Commit();
    return true;
}

void CDPKTestDoc::ReadBack(SketchSolver& solver, bool redraw) {
    // With nothing moved, the selection stays and the document isn't marked as modified.
    if (solver.GetAdapter().GetChangedCount() == 0) return;
    // The shapes are all in the sketch before the first hint goes out.
    const std::vector<TDF_Label> moved = solver.ReadBack();
    Notify(HintSelectionCleared);
    for (const TDF_Label& label : moved)
        if (!tools_.IsMovedBySolver(label)) Notify(HintChanged, label);
    NotifyRigidSetMembers();
    // Puts back the selection cleared above, now that the views know the new shapes.
    Notify(HintSelection, selection_);
    SetModified();
    if (redraw) Notify(HintRedraw);
}

// Compares the solver's verdict on each constraint with the stored mark and writes just the
// differences. A constraint without a mark counts as holding.
void CDPKTestDoc::UpdateConstraintStates(const SketchSolver& solver) {
    solver.ForEachConstraint([this](const TDF_Label& label, bool isFaulty) {
        const int state = isFaulty ? ConstraintFaulty : ConstraintHolds;
        const int old = GetLabelInteger(label).value_or(ConstraintHolds);
        if (old == state) return;
        // Outside a command the old mark is kept, so that TakeBackMarksOfFailure can undo it
        // before the next successful solve opens its command.
        if (!HasOpenCommand()) marksOfFailure_.emplace_back(label, old);
        TDataStd_Integer::Set(label, state);
        Notify(isFaulty ? HintFaulty : HintHolds, label);
    });
}

bool CDPKTestDoc::CanCalculate() const { return !IsIncremental() && !IsBusy() && GetIndex().constraints > 0; }

void CDPKTestDoc::Calculate() {
    if (IsIncremental() || IsBusy()) return;
    if (!IsCreating()) StopTools(); // the solver may move what the mouse holds
    const desktop::WaitCursor wait;
    // Lives for this call alone and goes with it, even if something throws, so no handles outlast
    // the calculation.
    SketchSolver solver(sketch_, face_, stop_);
    // A failed run may have changed both isSolved_ and the red marks, on which the prompt depends.
    if (!RunSolve(solver, 0)) ShowReady();
    Notify(HintRedraw);
}

void CDPKTestDoc::SetIncremental(bool on) {
    if (IsBusy() || on == IsIncremental()) return;
    // Switching by hand, on or off, overrides what was noted when a failed solve ended the mode.
    endOfIncremental_.reset();
    if (!on) return LeaveIncrementalMode();
    const desktop::WaitCursor wait;
    CommandScope command(*this);
    StartIncrementalMode();
    if (!SolveIncremental()) endOfIncremental_.reset(); // it has never begun
    command.Commit();
    Notify(HintRedraw);
}

// A sketch that can't be handed over leaves the mode.
void CDPKTestDoc::StartIncrementalMode() {
    // Kept aside because LeaveIncrementalMode clears it. It is restored after the new solver
    // stands, so it stays off if building that solver throws.
    const bool moves = moveUnderConstraints_;
    LeaveIncrementalMode();
    solver_ = std::make_unique<SketchSolver>(sketch_, face_, stop_);
    moveUnderConstraints_ = moves;
}

// The mode is on as long as solver_ exists, so dropping the solver ends it.
void CDPKTestDoc::LeaveIncrementalMode() {
    moveUnderConstraints_ = false;
    solver_.reset();
}

bool CDPKTestDoc::SolveIncremental() {
    const bool solved = RunSolve(*solver_, SwitchedToNonIncremental);
    if (!solved) {
        // Notes when the mode ended and whether moving under constraints was on, before the next
        // call clears that. At a data time of 7, 8 is stored: the edit's command is still open,
        // and committing it counts the time up.
        endOfIncremental_ = {data_->GetData()->Time() + 1, moveUnderConstraints_};
        LeaveIncrementalMode();
    }
    return solved;
}

// Exchange files -----------------------------------------------------------------------------------------------------

static void SayDone(SketchText text, bool partsAreWhole, int splines) {
    QString message = GetText(text);
    if (partsAreWhole)
        message += QStringLiteral(".\nSegments and arcs are kept as whole lines and circles, their ends as points");
    if (splines) message += QStringLiteral(".\nSplines left out: %1. Such a file keeps only their points").arg(splines);
    // The short text alone gets no full stop; the sentences added above need one at the end.
    if (partsAreWhole || splines) message += QLatin1Char('.');
    ShowBox(message, desktop::BoxIcon::Information);
}

bool CDPKTestDoc::ExportTo(const QString& path) {
    const desktop::WaitCursor wait;
    const std::string file = path.toStdString();
    // Filled just if there is no living solver, which would already hold the sketch.
    std::optional<SketchSolver> own;
    if (!solver_) own.emplace(sketch_, face_, stop_);
    const bool saved = (own ? *own : *solver_).GetAdapter().SaveToFile(file.c_str());
    // Comes before the check, so the script is saved even if the solver's file failed.
    if (script_) script_->SaveToFile(file);
    if (!saved) {
        ShowBox(GetText(ExportFailed));
        return false;
    }
    // Looks through the sketch for what the file can't keep as it is, for the message. Splines are
    // counted; for other shapes one with parts below it is enough.
    int splines = 0;
    bool hasEnds = false;
    for (const TDF_Label& object : CollectChildLabels(sketch_)) {
        const TopoDS_Shape shape = GetLabelShape(object);
        if (IsSplineEdge(shape, face_))
            ++splines;
        else if (!shape.IsNull() && HasAttributedChildren(object))
            hasEnds = true;
    }
    SayDone(ExportSucceeded, hasEnds, splines);
    return true;
}

bool CDPKTestDoc::ImportFrom(const QString& path) {
    const desktop::WaitCursor wait;
    const AdapterPointer imported(OCDPKCreateSolver(face_));
    if (!imported->LoadFromFile(path.toStdString().c_str())) {
        ShowBox(GetText(ImportFailed));
        return false;
    }
    // Has to be asked before anything is taken over. It decides at the end whether the views are
    // told of a filled sketch or just redraw.
    const bool wasEmpty = CollectChildLabels(sketch_).empty();
    int lost = 0;
    if (imported->GetGeometryCount() > 0) {
        CommandScope command(*this);
        {
            // A living solver takes everything over at once afterwards.
            std::unique_ptr<SketchSolver> paused = std::move(solver_);
            // Puts the living solver back at the end of the block, by an exception too, so that
            // the check for incremental mode below finds it again.
            const auto resume = qScopeGuard([&] { solver_ = std::move(paused); });
            lost = TakeImported(*imported);
        }
        SetModified();
        if (IsIncremental()) {
            // The solver put back knows nothing of the imported objects, so it is replaced by one
            // built from the whole sketch.
            StartIncrementalMode();
            SolveIncremental();
        }
        command.Commit();
        Notify(wasEmpty ? HintFilled : HintRedraw);
    }
    // Also reached with no geometry in the file; the count is then 0 and no splines are mentioned.
    SayDone(ImportSucceeded, false, lost);
    return true;
}

// Splines have no shape: they are left out, and what refers to them.
int CDPKTestDoc::TakeImported(DPK_SolverEx& imported) {
    // Counts geometry that has no shape. The loop can meet rigid sets as well, which have none
    // either and mustn't be counted.
    int lost = 0;
    std::unordered_map<DPKHandle, TDF_Label> labels;
    for (DPKHandle object = imported.GetFirstGeometry(); object; object = imported.GetNextGeometry())
        if (const TopoDS_Shape* shape = imported.FindShape(object))
            labels[object] = CreateShapeLabel(sketch_, *shape, false);
        else if (imported.IsGeometry(object)) // and no rigid set
            ++lost;
    // Gives each set an empty label; the members follow in the last loop.
    for (DPKHandle set = imported.GetFirstRigidSet(); set; set = imported.GetNextRigidSet())
        labels[set] = AddRigidSetLabel();

    DPKTestConstraintKind kind{};
    double value = 0;
    std::array<DPKHandle, 4> objects{};
    for (DPKHandle constraint = imported.GetFirstConstraint(); constraint; constraint = imported.GetNextConstraint()) {
        if (!imported.GetConstraintInfo(constraint, kind, value, objects[0], objects[1], objects[2], objects[3]))
            continue;
        const CDPKTestConstrProp& type = GetConstraintType(kind);
        std::vector<ConstraintArgument> arguments;
        // An argument whose handle has no label is skipped, which leaves the list shorter than the
        // type asks for.
        for (int i = 0; i < type.argumentCount; ++i)
            if (const auto label = labels.find(objects[i]); label != labels.end())
                arguments.push_back({GetLabelShape(label->second), GetLabelName(label->second)});
        // So a distance between a point and a spline that was left out gets one argument instead
        // of two and isn't added.
        if (static_cast<int>(arguments.size()) == type.argumentCount) AddConstraint(type, value, arguments, false);
    }
    // Members without a label are passed over, so a set may end up smaller than in the file, or
    // empty.
    for (DPKHandle set = imported.GetFirstRigidSet(); set; set = imported.GetNextRigidSet())
        for (int i = 0; i < imported.GetRigidSetSize(set); ++i)
            if (const auto member = labels.find(imported.GetRigidSetMember(set, i)); member != labels.end())
                AddMember(labels[set], member->second);
    return lost;
}
