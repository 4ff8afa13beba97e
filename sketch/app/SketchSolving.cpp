/*
 * Decides when the sketch is solved and what becomes of the result. Calculate solves on demand and
 * keeps its solver resting for the next time; in incremental mode solver_ stays and SolveEdit runs
 * after an edit. Both go through Solve, which works on another thread and then either reads the
 * shapes back into the document or marks the constraints that fail. Commits and undo are followed
 * by the data's time, under which unsolved states are remembered.
 */
#include "sketch/app/SketchSolving.h"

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
#include <ranges>
#include <utility>

using desktop::GetText;
using desktop::ShowBox;

static bool IsFaulty(const TDF_Label& label) {
    return GetLabelInteger(label) == ConstraintFaulty && !GetLabelConstraint(label).IsNull();
}

// The flag saves the search: false means that there are none, true that one has to look. A search
// that finds none clears it until a faulty constraint is marked or the document's state changes.
bool SketchSolving::HasFaultyConstraints() const {
    if (mayHaveFaulty_) mayHaveFaulty_ = std::ranges::any_of(CollectChildLabels(document_.GetSketchLabel()), IsFaulty);
    return mayHaveFaulty_;
}

int SketchSolving::GetPrompt() const {
    // After a failure with red constraints isSolved_ is true, so the prompt speaks of these and
    // doesn't ask to calculate again.
    if (!isSolved_ && document_.CanCalculate()) return CalculateHint;
    return HasFaultyConstraints() ? FaultyHint : ReadyText;
}

// In a large sketch all that is red may be out of sight. What was just changed is selected and comes first, then other
// values: they are the easiest to change.
static QString NameFaultyConstraints(const CDPKTestDoc& document) {
    constexpr int named = 6;
    std::vector<TDF_Label> faulty;
    std::ranges::copy_if(CollectChildLabels(document.GetSketchLabel()), std::back_inserter(faulty), IsFaulty);
    // Pairs are compared from the left: a selected constraint without a value comes before an
    // unselected one with a value. Equal ones keep the sketch's order.
    std::ranges::stable_sort(faulty, std::greater(), [&](const TDF_Label& label) {
        return std::pair(document.IsLabelSelected(label), GetLabelReal(label).has_value());
    });
    QStringList lines;
    for (const TDF_Label& label : faulty) {
        const int type = ConstraintTypeIndex(GetLabelConstraint(label)->GetType());
        QString line = QLatin1Char('\n') + GetConstraintTypes()[type].GetName();
        if (const std::optional<double> value = GetLabelReal(label)) line += QStringLiteral(" %1").arg(*value);
        QStringList objects;
        for (const TDF_Label& copy : CollectChildLabels(label)) objects << GetLabelName(copy);
        lines << line + QStringLiteral(": ") + objects.join(QStringLiteral(", "));
    }
    // Eight faulty constraints give six lines and "and 2 more". Up to six, the text is left out.
    const QString others = QStringLiteral("\nand %1 more").arg(lines.size() - named);
    return lines.mid(0, named).join(QString()) + (lines.size() > named ? others : QString());
}

// No status means that the work ended with an exception, which is told as an internal error. A
// status without a text of its own shows no box.
static void ReportStatus(std::optional<AdapterStatus> status, int extraText, const CDPKTestDoc& document) {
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
    if (!text) return;
    QString message = GetText(text);
    if (extraText) message += QStringLiteral(". \n") + GetText(extraText);
    if (text == SolutionNotFound)
        message += QStringLiteral(".\nConstraints that can't hold are red: change or delete one.") +
                   NameFaultyConstraints(document);
    ShowBox(message);
}

// The result stays empty if the work throws, which is different from the solver's own 0. The stop
// flag is cleared at the start, so afterwards it tells whether this run was stopped.
std::optional<int> SketchSolving::RunOnWorker(const std::function<int()>& work) {
    std::optional<int> result;
    stop_ = false;
    isBusy_ = true;
    desktop::Application::Get().RunAndWait(
        [&] {
            try {
                result = work();
            } catch (const Standard_Failure&) {
            } catch (const std::exception&) {
            }
        },
        [this] { StopSolver(); });
    isBusy_ = false;
    return result;
}

// The solver watches stop_ itself, not a copy.
std::unique_ptr<SketchSolver> SketchSolving::MakeSolver() {
    return std::make_unique<SketchSolver>(document_.GetSketchLabel(), document_.GetSketchFace(), stop_);
}

bool SketchSolving::Solve(SketchSolver& solver, int extraText) {
    DPK_SolverEx& adapter = solver.GetAdapter();
    std::vector<SketchSolver::Step> brought;
    const auto solve = [&] {
        return RunOnWorker([&] {
            // A second try must not leave the steps of the first one to the script.
            brought.clear();
            const int result = adapter.Solve();
            if (result) brought = placed_.Bring(solver);
            return result;
        });
    };
    placed_.Prepare(solver);
    std::optional<int> solved = solve();
    // Only a solve that succeeded and wasn't stopped is tried again, and only if the placed points
    // ask for it.
    if (solved.value_or(0) && !stop_ && placed_.StartAnew(solver)) solved = solve();
    // The script is written before success is judged, so it has the failed attempts, too.
    if (document_.script_) {
        placed_.Write(*document_.script_);
        document_.script_->ApplyChanges(brought);
    }
    // Who stops a solve that is just done wants no change, either.
    hasFailed_ = !solved.value_or(0) || stop_;
    // Nothing is read back here: the labels keep their shapes, and Calculate and SolveEdit give up
    // the solver, whose shapes may differ from them. The marks have to be set before isSolved_ is,
    // as that depends on whether any constraint is red.
    if (hasFailed_) {
        placed_.ForgetOrigins(); // the next try begins where the user put them
        UpdateConstraintStates(solver);
        isSolved_ = !stop_ && HasFaultyConstraints(); // trying again leads nowhere
        ReportStatus(solved ? std::optional(adapter.GetStatus()) : std::nullopt, extraText, document_);
        return false;
    }
    isSolved_ = true;
    placed_.OnSolved();
    // With incremental solving the edit's own command is open.
    std::optional<CommandScope> command;
    if (!solver_) {
        TakeBackMarksOfFailure(); // the command has to hold all marks that stay
        command.emplace(document_);
    }
    ReadBack(solver, false);
    UpdateConstraintStates(solver);
    if (command) command->Commit();
    return true;
}

// Solve doesn't ask for a redraw, as Calculate and SetIncremental do that once at their end, also
// after a failure.
void SketchSolving::ReadBack(SketchSolver& solver, bool redraw) {
    if (solver.GetAdapter().GetChangedCount() == 0) return;
    const std::vector<TDF_Label> moved = solver.ReadBack();
    document_.Notify(HintSelectionCleared);
    for (const TDF_Label& label : moved)
        if (!document_.tools_.IsMovedBySolver(label)) document_.Notify(HintChanged, label);
    document_.NotifyRigidSetMembers();
    document_.Notify(HintSelection, document_.GetSelection());
    document_.SetModified();
    if (redraw) document_.Notify(HintRedraw);
}

// A constraint without a mark counts as one that holds, and unchanged marks are not written again.
// Marks set while no command is open can't be undone with one, so their old values are kept for
// TakeBackMarksOfFailure.
void SketchSolving::UpdateConstraintStates(const SketchSolver& solver) {
    solver.ForEachConstraint([this](const TDF_Label& label, bool isFaulty) {
        if (isFaulty) mayHaveFaulty_ = true;
        const int state = isFaulty ? ConstraintFaulty : ConstraintHolds;
        const int old = GetLabelInteger(label).value_or(ConstraintHolds);
        if (old == state) return;
        if (!document_.HasOpenCommand()) marksOfFailure_.emplace_back(label, old);
        TDataStd_Integer::Set(label, state);
        document_.Notify(isFaulty ? HintFaulty : HintHolds, label);
    });
}

void SketchSolving::TakeBackMarksOfFailure() {
    const auto marks = std::exchange(marksOfFailure_, {});
    // Backwards, because a constraint may be in the list twice. If it went from holding to faulty
    // and back, the list has "holds" and then "faulty"; only the reverse order ends with the first
    // state.
    for (const auto& [constraint, state] : std::views::reverse(marks)) {
        if (GetLabelConstraint(constraint).IsNull()) continue;
        TDataStd_Integer::Set(constraint, state);
        document_.Notify(state == ConstraintFaulty ? HintFaulty : HintHolds, constraint);
    }
}

// The resting solver is taken out for the solve and put back after success. After a failure it is
// gone, and the next call makes a new one from the labels.
void SketchSolving::Calculate() {
    if (solver_ || document_.IsBusy()) return;
    if (!document_.IsCreating()) document_.StopTools(); // the solver may move what the mouse holds
    const desktop::WaitCursor wait;
    std::unique_ptr<SketchSolver> solver = restingSolver_ ? std::move(restingSolver_) : MakeSolver();
    if (Solve(*solver, 0))
        restingSolver_ = std::move(solver);
    else
        document_.ShowReady();
    document_.Notify(HintRedraw);
}

// Made before the value changes, the solver starts from the sketch as it is and is then told the
// new value alone.
void SketchSolving::ExpectValue() {
    if (!solver_ && !restingSolver_) restingSolver_ = MakeSolver();
}

// With no solver at all there is nothing to tell: the next one reads the value from the label.
void SketchSolving::TransferValue(const TDF_Label& constraint) {
    if (SketchSolver* solver = solver_ ? solver_.get() : restingSolver_.get()) solver->TransferValue(constraint);
}

// Incremental solving ------------------------------------------------------------------------------------------------

void SketchSolving::SetIncremental(bool on) {
    if (document_.IsBusy() || on == (solver_ != nullptr)) return;
    endOfIncremental_.reset();
    if (!on) {
        LeaveIncremental();
        return document_.ShowReady();
    }
    const desktop::WaitCursor wait;
    // Open before the solve, because Solve makes no command of its own while solver_ is set.
    CommandScope command(document_);
    StartIncremental();
    if (!SolveEdit()) endOfIncremental_.reset(); // it has never begun
    command.Commit();
    document_.Notify(HintRedraw);
}

// A sketch that can't be handed over leaves the mode.
void SketchSolving::StartIncremental() {
    // LeaveIncremental clears this, so it is carried over. It is set again only once the new
    // solver exists.
    const bool moves = movesUnderConstraints_;
    LeaveIncremental();
    solver_ = MakeSolver();
    movesUnderConstraints_ = moves;
}

void SketchSolving::LeaveIncremental() {
    movesUnderConstraints_ = false;
    solver_.reset();
    DropRestingSolver();
}

bool SketchSolving::SolveEdit() {
    if (!solver_) return false;
    if (Solve(*solver_, SwitchedToNonIncremental)) return true;
    // A commit raises the time by one, and the edit's command is still open: an edit that fails at
    // 7 will be state 8. The flag has to be read before LeaveIncremental clears it.
    endOfIncremental_ = {document_.GetData()->GetData()->Time() + 1, movesUnderConstraints_};
    LeaveIncremental();
    return false;
}

// Runs the edit as if the mode were off and puts the solver back even if the edit throws. That
// solver hasn't heard of the edit, so a new one is made afterwards.
void SketchSolving::EditApart(const std::function<void()>& edit) {
    {
        std::unique_ptr<SketchSolver> paused = std::move(solver_);
        const auto resume = qScopeGuard([&] { solver_ = std::move(paused); });
        edit();
    }
    if (!solver_) return;
    StartIncremental();
    SolveEdit();
}

// Undo and redo ------------------------------------------------------------------------------------------------------

void SketchSolving::Forget() {
    DropRestingSolver();
    marksOfFailure_.clear();
    // Nothing is known of the marks yet, so the next question searches for them.
    mayHaveFaulty_ = true;
    isSolved_ = true;
    hasFailed_ = false;
    placed_.Forget();
    unsolvedStates_.clear();
}

void SketchSolving::OnCommit() {
    // After an undo the same time can be reached by another edit, so an entry is erased as well as
    // added.
    const int state = document_.GetData()->GetData()->Time();
    if (isSolved_ && marksOfFailure_.empty()) // whoever comes back finds none of these
        unsolvedStates_.erase(state);
    else
        unsolvedStates_.insert(state);
    placed_.OnCommit(state);
}

void SketchSolving::OnReturn() {
    // The resting solver still has the sketch from before the undo or redo.
    DropRestingSolver();
    mayHaveFaulty_ = true;
    const int state = document_.GetData()->GetData()->Time();
    placed_.OnReturn(state);
    isSolved_ = !unsolvedStates_.contains(state);
    hasFailed_ = false;
    TakeBackMarksOfFailure();
}

// True right after the edit that ended the mode; a further commit or an undo makes it false.
bool SketchSolving::HasJustEndedIncremental() const {
    return endOfIncremental_ && endOfIncremental_->state == document_.GetData()->GetData()->Time();
}

// Needs endOfIncremental_, so HasJustEndedIncremental has to be true before. The flag comes from
// there, as it was cleared when the mode ended.
void SketchSolving::ResumeIncremental() {
    StartIncremental();
    movesUnderConstraints_ = endOfIncremental_->movedUnderConstraints;
}
