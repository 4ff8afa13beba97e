// Commands, Undo and Redo. Both tell only what they change: in a large sketch they take no longer than in a small one.

#include "desktop/Application.h"
#include "sketch/app/CDPKTestDoc.h"

#include <TDF_AttributeDelta.hxx>
#include <TDF_ChildIterator.hxx>
#include <TDF_Delta.hxx>

#include <algorithm>
#include <ranges>

// Commands -----------------------------------------------------------------------------------------------------------

void CDPKTestDoc::NewCommand() {
    solving_.OnNewCommand();
    data_->NewCommand();
}
bool CDPKTestDoc::HasOpenCommand() const { return data_->HasOpenCommand(); }

// States are counted, and Undo counts back: a change after it would get the number of the one that was saved.
void CDPKTestDoc::CommitCommand() {
    constexpr int never = -1;
    const int before = data_->GetData()->Time();
    data_->CommitCommand();
    const int now = data_->GetData()->Time();
    if (before < now && now <= data_->GetSavedTime()) data_->SetSavedTime(never);
    solving_.OnCommit();
    ShowReady();
}

void CDPKTestDoc::AbortCommand() {
    StartAnew([this] { data_->AbortCommand(); });
    SetModified(data_->IsChanged());
}

// Views drop everything while the labels still hold what they show. A living solver takes the sketch over without
// solving: a solve would change it, and end Redo. The next edit or drag solves inside its own command.
void CDPKTestDoc::StartAnew(const std::function<void()>& change) {
    ClearSelection();
    Notify(HintSketchClosing);
    change();
    index_.reset();
    solving_.OnReturn();
    Notify(HintSketchOpened);
    ShowReady();
    if (IsIncremental()) solving_.StartIncremental();
}

// Undo and Redo ------------------------------------------------------------------------------------------------------

namespace {

// Those below the sketch that the command has touched, in the order of the document.
std::vector<TDF_Label> FindTouched(const TDF_Label& sketch, const TDF_Delta& command) {
    TDF_LabelMap seen;
    std::vector<TDF_Label> touched;
    for (const Handle(TDF_AttributeDelta) & each : command.AttributeDeltas())
        if (const TDF_Label label = each->Label(); label != sketch && label.IsDescendant(sketch) && seen.Add(label))
            touched.push_back(label);
    std::ranges::sort(touched, ComesBefore);
    return touched;
}

// The same for the open command.
std::vector<TDF_Label> FindTouched(const TDF_Label& sketch) {
    std::vector<TDF_Label> touched;
    for (TDF_ChildIterator each(sketch, true); each.More(); each.Next())
        if (each.Value().AttributesModified()) touched.push_back(each.Value());
    return touched;
}

// An object, or a member of a rigid set.
struct Returned {
    TDF_Label label;
    bool isBack;
    bool hasOtherParts = false;

    // What others refer to has to be there first.
    int Rank() const {
        return !GetLabelConstraint(label).IsNull() ? 3 : IsReferenceLabel(label) ? 2 : IsRigidSetLabel(label) ? 1 : 0;
    }
};

std::vector<Returned> FindReturned(const std::vector<TDF_Label>& touched, const TDF_LabelMap& old,
                                   const TDF_Label& sketch) {
    std::vector<Returned> returned;
    for (const TDF_Label& label : touched) {
        const bool isPart = label.Father() != sketch && !IsReferenceLabel(label);
        const TDF_Label whole = isPart ? label.Father() : label;
        if (!whole.HasAttribute()) continue;
        const bool isBack = label.HasAttribute() && !old.Contains(label);
        if (returned.empty() || returned.back().label != whole) returned.push_back({whole, isBack && !isPart});
        if (isPart && (isBack || !label.HasAttribute())) returned.back().hasOtherParts = true;
    }
    std::ranges::stable_sort(returned, {}, &Returned::Rank);
    return returned;
}

} // namespace

void CDPKTestDoc::Return(const std::vector<TDF_Label>& touched, const std::function<void()>& apply) {
    const desktop::WaitCursor wait; // a whole drawing may come or go
    ClearSelection();
    TDF_LabelMap old;
    for (const TDF_Label& label : touched) {
        if (label.HasAttribute()) old.Add(label);
        if (IsReferenceLabel(label)) Tell(Change::Removed, label); // later nobody knows what it refers to
    }
    apply();
    index_.reset();

    for (const TDF_Label& label : std::views::reverse(touched))
        if (!label.HasAttribute() && old.Contains(label)) Tell(Change::Removed, label);
    const std::vector<Returned> returned = FindReturned(touched, old, sketch_);
    for (const Returned& each : returned) {
        if (each.isBack) {
            Tell(Change::Added, each.label);
            continue;
        }
        Notify(HintChanged, each.label);
        if (SketchSolver* solver = solving_.GetSolver()) solver->TakeAnew(each.label, each.hasOtherParts);
    }
    if (std::ranges::any_of(returned, &Returned::isBack)) Notify(HintInOrder);
    solving_.OnReturn();
    ShowReady();
}

void CDPKTestDoc::TakeBackCommand() {
    const std::vector<TDF_Label> selection = selection_;
    Return(FindTouched(sketch_), [this] { data_->AbortCommand(); });
    for (const TDF_Label& label : selection) SelectLabel(label); // ready for another try
    SetModified(data_->IsChanged());
}

bool CDPKTestDoc::CanUndo() const {
    return !IsBusy() && !IsRecording() && (IsCreating() || data_->GetAvailableUndos() > 0);
}
bool CDPKTestDoc::CanRedo() const { return !IsBusy() && !IsRecording() && data_->GetAvailableRedos() > 0; }

void CDPKTestDoc::Undo() {
    if (!CanUndo()) return;
    if (IsCreating()) return StopTools(); // what is half drawn goes first, and alone
    StopTools();
    const bool hadEndedIncremental = solving_.HasJustEndedIncremental();
    Return(FindTouched(sketch_, *data_->GetUndos().Last()), [this] { data_->Undo(); });
    if (hadEndedIncremental) {
        solving_.ResumeIncremental();
        ShowReady();
    }
    SetModified(data_->IsChanged());
}

void CDPKTestDoc::Redo() {
    if (!CanRedo()) return;
    StopTools();
    Return(FindTouched(sketch_, *data_->GetRedos().First()), [this] {
        data_->Redo();
        if (solving_.HasJustEndedIncremental()) solving_.LeaveIncremental();
    });
    SetModified(data_->IsChanged());
}
