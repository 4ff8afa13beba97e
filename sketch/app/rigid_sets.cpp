// Rigid sets: objects that move as one body. A set may be a member of another one.

#include "sketch/app/CDPKTestDoc.h"

#include <TDF_Reference.hxx>
#include <TDF_TagSource.hxx>
#include <TDataStd_Integer.hxx>
#include <TDataXtd_Placement.hxx>

#include <algorithm>

namespace {

// Who draws a rectangle around a part has its constraints selected as well.
std::vector<TDF_Label> SelectedShapes(const CDPKTestDoc& document) {
    std::vector<TDF_Label> shapes = document.GetSelection();
    std::erase_if(shapes, [](const TDF_Label& label) { return !GetLabelConstraint(label).IsNull(); });
    return shapes;
}

// The selection as objects: a selected edge brings its ends.
std::vector<TDF_Label> SelectedObjects(const CDPKTestDoc& document) {
    std::vector<TDF_Label> objects;
    TDF_LabelMap seen;
    const auto add = [&](const TDF_Label& object) {
        // Add is true for a new label only, so an end that is selected along with its edge is
        // listed once.
        if (seen.Add(object)) objects.push_back(object);
    };
    for (const TDF_Label& label : SelectedShapes(document)) {
        const TDF_Label object = document.ResolveObjectLabel(label);
        add(object);
        // A rigid set has children too, but those are memberships, not parts. It holds no shape,
        // so they stay out.
        if (!GetNamedShape(object).IsNull())
            for (const TDF_Label& part : CollectChildLabels(object)) add(part);
    }
    return objects;
}

} // namespace

// Built on first use by one pass over the sketch's direct children, then kept. It maps an object
// to its membership, the label under the set that refers to it.
CDPKTestDoc::Index& CDPKTestDoc::GetIndex() const {
    if (index_) return *index_;
    index_.emplace();
    for (const TDF_Label& object : CollectChildLabels(sketch_)) {
        if (!GetLabelConstraint(object).IsNull()) ++index_->constraints;
        if (!IsRigidSetLabel(object)) continue;
        for (const TDF_Label& member : CollectChildLabels(object))
            index_->memberships.emplace(GetReferencedLabel(member), member);
    }
    return *index_;
}

TDF_Label CDPKTestDoc::FindMembership(const TDF_Label& label) const {
    const auto& memberships = GetIndex().memberships;
    const auto found = memberships.find(label);
    // The result is the membership, not the set; the set is its father. Parts of the object aren't
    // looked at.
    return found == memberships.end() ? TDF_Label() : found->second;
}

TDF_Label CDPKTestDoc::AddRigidSetLabel() {
    const TDF_Label set = TDF_TagSource::NewChild(sketch_);
    TDataXtd_Placement::Set(set);
    TDataStd_Integer::Set(set, setCounter_++);
    Tell(Change::Added, set);
    return set;
}

void CDPKTestDoc::CreateRigidSet() {
    CommandScope command(*this);
    AddRigidSetLabel();
    Notify(HintRedraw);
    SetModified();
    command.Commit();
}

bool CDPKTestDoc::CanAddToRigidSet() const {
    const std::vector<TDF_Label> shapes = SelectedShapes(*this);
    // all_of holds for an empty list, so an empty selection has to be turned down here.
    if (IsBusy() || shapes.empty()) return false;
    return std::all_of(shapes.begin(), shapes.end(), [this](const TDF_Label& label) {
        // A set passes even when it is already a member somewhere; AddSelectionToRigidSet then
        // skips it.
        if (IsRigidSetLabel(label)) return true;
        const TDF_Label object = ResolveObjectLabel(label);
        return !GetNamedShape(object).IsNull() && FindMembership(object).IsNull();
    });
}

std::vector<TDF_Label> CDPKTestDoc::GetRigidSetChoices() const {
    std::vector<TDF_Label> sets = CollectChildLabels(sketch_);
    std::erase_if(sets, [](const TDF_Label& label) { return !IsRigidSetLabel(label); });
    return sets;
}

void CDPKTestDoc::AddMember(const TDF_Label& set, const TDF_Label& member) {
    const TDF_Label membership = TDF_TagSource::NewChild(set);
    TDF_Reference::Set(membership, member);
    // If the index is first built by this very call, it finds the new reference by itself and
    // emplace changes nothing. Otherwise emplace adds it. Either way there is one entry.
    GetIndex().memberships.emplace(member, membership);
    Tell(Change::Added, membership);
}

// A null set asks for a new one. A free edge with two free ends makes three memberships: one for
// the edge and one for each end. An end that is in another set already stays there, while its edge
// is still added.
void CDPKTestDoc::AddSelectionToRigidSet(TDF_Label set) {
    if (!CanAddToRigidSet()) return;
    CommandScope command(*this);
    const std::vector<TDF_Label> objects = SelectedObjects(*this);
    if (set.IsNull()) set = AddRigidSetLabel();
    for (const TDF_Label& object : objects) {
        // A set around itself would never end, and an object moves with one set only.
        if (IsInRigidSet(set, object) || !FindMembership(object).IsNull()) continue;
        AddMember(set, object);
    }
    // Solving comes before the commit, so that what it moves belongs to the same command.
    SolveAfterEdit();
    SetModified();
    command.Commit();
}

bool CDPKTestDoc::CanRemoveFromRigidSet() const {
    const std::vector<TDF_Label> shapes = SelectedShapes(*this);
    if (IsBusy() || shapes.empty()) return false;
    return std::all_of(shapes.begin(), shapes.end(), [this](const TDF_Label& label) {
        // Either a membership itself is selected, or an object that has one. A single object
        // without one rules out the whole selection.
        return IsReferenceLabel(label) || !FindMembership(ResolveObjectLabel(label)).IsNull();
    });
}

void CDPKTestDoc::RemoveSelectionFromRigidSet() {
    if (!CanRemoveFromRigidSet()) return;
    CommandScope command(*this);
    // The list is complete before the first deletion, so deleting can't disturb the loop. A
    // selected membership has become its object here, which leads back to the membership. An edge
    // takes its ends out as well. The objects themselves stay.
    for (const TDF_Label& object : SelectedObjects(*this))
        if (const TDF_Label membership = FindMembership(object); !membership.IsNull()) DeleteLabel(membership, false);
    SolveAfterEdit();
    SetModified();
    command.Commit();
}
