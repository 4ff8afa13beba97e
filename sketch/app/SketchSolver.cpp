/*
 * Keeps a sketch's labels and the solver's objects matched through two maps, one from label to
 * handle and one from handle to the labels that share it. The constructor hands the whole sketch
 * over; later edits update, add or remove single objects. Solving and dragging change shapes in
 * the solver alone, and the labels keep what was last drawn until ReadBack writes the moved shapes
 * into them. FindLongestWay and GoBack live on that difference, so they have to come before
 * ReadBack.
 */
#include "sketch/app/SketchSolver.h"

#include "sketch/adapter/shapes.h"
#include "sketch/app/constraint_types.h"
#include "sketch/app/spline_points.h"

#include <TDF_LabelMap.hxx>
#include <TNaming_Builder.hxx>

#include <algorithm>
#include <array>
#include <ranges>

// Gets the address of the owner's flag back as a plain pointer, so the flag has to live for as
// long as the solver may solve.
static int32_t IsStopped(void* stop) { return static_cast<std::atomic<bool>*>(stop)->load(); }

SketchSolver::SketchSolver(const TDF_Label& sketch, const TopoDS_Face& face, std::atomic<bool>& stop)
    : sketch_(sketch), face_(face), adapter_(OCDPKCreateSolver(face)) {
    adapter_->SetAbortCallback(IsStopped, &stop);
    const std::vector<TDF_Label> objects = CollectChildLabels(sketch);
    for (const TDF_Label& object : objects) TransferLabel(object);
    // A set may stand before its members.
    for (const TDF_Label& set : objects)
        if (IsRigidSetLabel(set))
            for (const TDF_Label& member : CollectChildLabels(set)) TransferLabel(member);
    // From now on FindHandle asks the labels first. During the loops above, labels further on have
    // no handle yet, and a constraint's objects go to the solver by their shapes.
    isWhole_ = true;
}

// Labels and objects -------------------------------------------------------------------------------------------------

void SketchSolver::Add(const TDF_Label& label, DPKHandle handle) {
    // A label handed over again first leaves its old handle. Without this, emplace would keep the
    // old entry, and the label would stand in the lists of two handles.
    Forget(label);
    handles_.emplace(label, handle);
    labels_[handle].push_back(label);
}

// Keeps both maps in step. A list that runs empty goes with its last label, so every handle in
// labels_ has at least one label, and CollectDrawn may take the front one.
void SketchSolver::Forget(const TDF_Label& label) {
    const auto found = handles_.find(label);
    if (found == handles_.end()) return;
    std::vector<TDF_Label>& labels = labels_[found->second];
    std::erase(labels, label);
    if (labels.empty()) labels_.erase(found->second);
    handles_.erase(found);
}

// 0 stands for a label that is not known and also for a constraint that the solver refused; the
// latter is still listed in labels_ under 0.
DPKHandle SketchSolver::HandleOf(const TDF_Label& label) const {
    const auto found = handles_.find(label);
    return found == handles_.end() ? 0 : found->second;
}

// The reference is into the map, so it must not be used after an Add or Forget that touches the
// same handle.
const std::vector<TDF_Label>& SketchSolver::LabelsOf(DPKHandle handle) const {
    static const std::vector<TDF_Label> none;
    const auto found = labels_.find(handle);
    return found == labels_.end() ? none : found->second;
}

// Handing over -------------------------------------------------------------------------------------------------------

void SketchSolver::TransferLabel(const TDF_Label& label) {
    if (const TopoDS_Shape shape = GetLabelShape(label); !shape.IsNull()) {
        TransferShape(label, shape);
    } else if (!GetLabelConstraint(label).IsNull()) {
        Add(label, TransferConstraint(label));
    } else if (IsRigidSetLabel(label)) {
        Add(label, adapter_->CreateRigidSet());
    } else if (const DPKHandle member = HandleOf(GetReferencedLabel(label))) {
        // The set has to have its handle by now, which is why the constructor takes members in a
        // second round. A member whose object has no handle is passed over.
        adapter_->AddToRigidSet(HandleOf(label.Father()), member);
    }
}

void SketchSolver::TransferShape(const TDF_Label& label, const TopoDS_Shape& shape) {
    const DPKHandle handle = adapter_->AddShape(shape);
    // Comes before the parts: they are transferred from here in turn and look up this handle as
    // their father's, to be tied to a spline.
    Add(label, handle);
    if (const TDF_Label spline = label.Father(); IsSplineEdge(GetLabelShape(spline), face_))
        adapter_->CreateCurveDependency(HandleOf(spline), handle);
    if (IsSplineEdge(shape, face_))
        for (const CDPKTestWeightedPoint& point : GetSplinePoints(label, face_)) TransferLabel(point.label);
    else
        for (const TDF_Label& part : CollectChildLabels(label)) TransferLabel(part);
}

// Collects the handles of up to four objects from the copies below the constraint. With two
// objects, the first two places are filled and the others stay 0. An unknown type answers 0, which
// Add keeps, so that ForEachConstraint can report the label as faulty.
DPKHandle SketchSolver::TransferConstraint(const TDF_Label& label) {
    std::array<DPKHandle, 4> arguments{};
    std::size_t count = 0;
    for (const TDF_Label& copy : CollectChildLabels(label)) {
        const TopoDS_Shape shape = GetLabelShape(copy);
        if (shape.IsNull() || count == arguments.size()) continue;
        arguments[count] = FindHandle(shape);
        // The copy shares the handle of the object it stands for, so ReadBack moves it along.
        Add(copy, arguments[count++]);
    }
    const CDPKTestConstrProp* type = FindConstraintType(GetLabelConstraint(label)->GetType());
    return type ? type->create(*adapter_, GetLabelReal(label).value_or(0), arguments.data()) : 0;
}

// By the object's label where one is known: a solver that lives on may not have heard of the shape's last change.
DPKHandle SketchSolver::FindHandle(const TopoDS_Shape& shape) const {
    if (isWhole_)
        for (const TDF_Label& label : FindLabelsOfShape(sketch_, shape))
            if (const DPKHandle handle = HandleOf(label)) return handle;
    return adapter_->AddShape(shape);
}

// The label leaves the maps before its handle is looked at, so what LabelsOf still finds are other
// users. A shared corner point therefore stays in the solver until the last of its labels is
// removed.
void SketchSolver::RemoveLabel(const TDF_Label& label) {
    if (const TDF_Label member = GetReferencedLabel(label); !member.IsNull()) {
        adapter_->RemoveFromRigidSet(HandleOf(label.Father()), HandleOf(member));
        return;
    }
    const bool isConstraint = !GetLabelConstraint(label).IsNull();
    const DPKHandle handle = HandleOf(label);
    Forget(label);
    // Another edge may end in the same point.
    if (handle && LabelsOf(handle).empty()) adapter_->RemoveObject(handle);
    // The copies below a constraint stand for objects that stay.
    for (const TDF_Label& child : CollectChildLabels(label)) {
        // If the copy kept its entry, the object it stands for would still count as used when its
        // own label goes, and would stay in the solver.
        if (isConstraint)
            Forget(child);
        else
            RemoveLabel(child);
    }
}

void SketchSolver::TransferValue(const TDF_Label& constraint) {
    adapter_->SetConstraintValue(HandleOf(constraint), GetLabelReal(constraint).value_or(0));
}

bool SketchSolver::UpdateObject(const TDF_Label& object, const TopoDS_Shape& shape, bool withParts) {
    bool changed = adapter_->UpdateObject(HandleOf(object), shape);
    if (!withParts) return changed;
    const std::vector<TopoDS_Shape> parts = CollectVertices(shape);
    const std::vector<TDF_Label> children = CollectChildLabels(object);
    // Vertices and labels are paired by their order, so the labels have to stand in the order in
    // which CollectVertices finds them. What is left over in the longer list is not touched.
    for (std::size_t i = 0; i < std::min(parts.size(), children.size()); ++i)
        if (adapter_->UpdateObject(HandleOf(children[i]), parts[i])) changed = true;
    return changed;
}

void SketchSolver::TakeAnew(const TDF_Label& object, bool hasOtherParts) {
    if (const TopoDS_Shape shape = GetLabelShape(object); !shape.IsNull()) {
        for (const TDF_Label& part : CollectChildLabels(object))
            if (HandleOf(part))
                adapter_->UpdateObject(HandleOf(part), GetLabelShape(part));
            else
                TransferLabel(part);
        adapter_->UpdateObject(HandleOf(object), shape);
        if (hasOtherParts && IsSplineEdge(shape, face_)) TieSpline(object);
    } else if (!GetLabelConstraint(object).IsNull() && hasOtherParts) {
        // The objects of a constraint are given when it is created, so other objects need a new
        // constraint. A mere change of value takes the branch below and keeps the handle.
        RemoveLabel(object);
        TransferLabel(object);
    } else if (GetLabelReal(object)) {
        TransferValue(object);
    }
}

// It was moved, not changed in size.
static bool IsAsLarge(const TopoDS_Shape& old, const TopoDS_Shape& shape, const TopoDS_Face& face) {
    // For edges, the way from the centre to the curve's point at parameter 1 is compared. Moving a
    // circle leaves it the same; growing its radius from 5 to 6 changes it by 1. Turning an
    // ellipse changes it as well. An edge without a centre must not come here.
    if (shape.ShapeType() == TopAbs_VERTEX) return true;
    const auto size = [&](const TopoDS_Shape& edge) {
        return gp_Vec2d(*FindCentre(edge, face), GetEdgeCurve(edge, face).curve->Value(1));
    };
    return (size(shape) - size(old)).Magnitude() <= samePlace;
}

SketchSolver::Shapes SketchSolver::CollectShapes() const {
    Shapes shapes;
    for (const auto& [handle, labels] : labels_)
        if (const TopoDS_Shape* shape = adapter_->FindShape(handle)) shapes.emplace_back(handle, *shape);
    return shapes;
}

// Of all points and centres.
double SketchSolver::FindLongestWay(const Shapes& old) const {
    // Each handle of the old list must still have its shape in the solver. Only centres and points
    // are measured: a circle that grows in place counts as 0.
    double longest = 0;
    for (const auto& [handle, shape] : old) {
        const TopoDS_Shape& now = *adapter_->FindShape(handle);
        if (now.IsSame(shape)) continue;
        const std::optional<gp_Pnt2d> from = FindCentre(shape, face_), to = FindCentre(now, face_);
        if (from && to) longest = std::max(longest, from->Distance(*to));
    }
    return longest;
}

// As the sketch still has them.
SketchSolver::Shapes SketchSolver::CollectDrawn() const {
    // One label is enough for each handle, as ReadBack writes the same shape into all of them.
    Shapes shapes;
    for (const auto& [handle, labels] : labels_)
        if (adapter_->FindShape(handle)) shapes.emplace_back(handle, GetLabelShape(labels.front()));
    return shapes;
}

double SketchSolver::FindLongestWay() const { return FindLongestWay(CollectDrawn()); }

void SketchSolver::GoBack() {
    for (const auto& [handle, shape] : CollectDrawn()) adapter_->UpdateObject(handle, shape);
}

// Tries the whole way in one step and then, from the start again, in four. A try that brings all
// to their places is taken at once; one that only comes nearer is taken after the four steps. The
// steps are answered so that a script can repeat them.
SketchSolver::Brought SketchSolver::Bring(const Places& wanted, const Places& kept) {
    constexpr double noticeable = 0.01; // of the distance: for less, nothing else need move
    constexpr double mostAlong = 4;     // times their way: others that go farther would seem to jump
    const auto placeOf = [this](const TDF_Label& label) { return *FindCentre(*FindShape(label), face_); };
    const auto isThere = [&](const Place& each) {
        return !FindShape(each.first) || placeOf(each.first).Distance(each.second) <= samePlace;
    };
    if (std::ranges::all_of(wanted, isThere)) return {true, {}};

    // The first one leads: the way, the distance and the test for size are taken from it, and the
    // others are moved by the same vector.
    const auto& [first, place] = wanted.front();
    std::vector<TDF_Label> objects;
    std::vector<DPKHandle> handles;
    for (const TDF_Label& label : std::views::keys(wanted)) {
        objects.push_back(label);
        handles.push_back(HandleOf(label));
    }
    const Shapes oldShapes = CollectShapes();
    const TopoDS_Shape old = *FindShape(first);
    const gp_Pnt2d before = placeOf(first);
    const double distance = before.Distance(place);
    gp_Pnt2d hand = before;
    // A single object makes up for what it lagged behind: if it stands at 1.5 instead of 2 and the
    // next stop is 4, it is moved by 2.5. Several are moved by 2, as the hand went from 2 to 4.
    const auto moveTo = [&](const gp_Pnt2d& to) {
        // Several go by as much as the hand does, a single one from where it is.
        const gp_XY way = to.XY() - (wanted.size() > 1 ? hand : placeOf(first)).XY();
        hand = to;
        adapter_->MoveObjects(static_cast<int>(handles.size()), handles.data(), way.X(), way.Y());
        return Step{objects, way};
    };
    // With 10 to go, the first object has to have moved more than 0.1 and be less than 10 away
    // from its place. If it moved 2, no point or centre may have moved more than 8.
    const auto areNearer = [&] {
        const double way = before.Distance(placeOf(first));
        return placeOf(first).Distance(place) < distance && way > noticeable * distance &&
               FindLongestWay(oldShapes) <= mostAlong * way && std::ranges::all_of(kept, isThere);
    };
    // Where a single step doesn't lead there, several may: the others follow more closely then.
    constexpr int mostSteps = 4;
    for (const int count : {1, mostSteps}) {
        std::vector<Step> steps;
        adapter_->MoveObjects(0, nullptr, 0, 0); // lets go of what was dragged before
        // Over a distance of 8, the first try goes to 8 directly and the second stops at 2, 4, 6
        // and 8.
        for (int i = 1; i <= count; ++i) steps.push_back(moveTo(before.XY() + (place.XY() - before.XY()) * i / count));
        if (IsAsLarge(old, *FindShape(first), face_)) {
            if (std::ranges::all_of(wanted, isThere)) return {true, steps};
            if (count == mostSteps && areNearer()) return {false, steps};
        }
        // The hand is at the wanted place by now, so several go the whole way back in one move.
        moveTo(before);
    }
    return {false, {}};
}

// All ties are dropped first, so points that left the spline don't hold it any longer, and the
// rest are tied in the order of GetSplinePoints. New points need their handles before this;
// TakeAnew sees to that.
void SketchSolver::TieSpline(const TDF_Label& spline) {
    const DPKHandle curve = HandleOf(spline);
    adapter_->RemoveDependencies(curve);
    for (const CDPKTestWeightedPoint& point : GetSplinePoints(spline, face_))
        adapter_->CreateCurveDependency(curve, HandleOf(point.label));
}

// Reading back -------------------------------------------------------------------------------------------------------

std::vector<TDF_Label> SketchSolver::ReadBack() {
    std::vector<TDF_Label> shown;
    TDF_LabelMap seen;
    DPK_SolverEx& adapter = *adapter_;
    for (DPKHandle handle = adapter.GetFirstChanged(); adapter.HasMoreChanged(); handle = adapter.GetNextChanged()) {
        const TopoDS_Shape* shape = adapter.FindShape(handle);
        if (!shape) continue;
        for (const TDF_Label& label : LabelsOf(handle)) {
            // Taken before the builder is made, as that clears what the label has recorded.
            const TopoDS_Shape old = GetLabelShape(label);
            if (old.IsSame(*shape)) continue;
            TNaming_Builder(label).Modify(old, *shape);
            // Parts are shown by their object or constraint.
            const TDF_Label father = label.Father();
            // When a line moves with its end points and one of these has a copy in a constraint,
            // the line and the constraint are listed, once each.
            const bool isPart =
                father != sketch_ && (!GetNamedShape(father).IsNull() || !GetLabelConstraint(father).IsNull());
            const TDF_Label object = isPart ? father : label;
            if (seen.Add(object)) shown.push_back(object);
        }
    }
    // Otherwise the next call would go through the same objects again.
    adapter.ClearChanged();
    return shown;
}

// The visitor must not add or forget labels, as the lists are being walked.
void SketchSolver::ForEachConstraint(const std::function<void(const TDF_Label&, bool)>& visit) const {
    for (DPKHandle each = adapter_->GetFirstConstraint(); each; each = adapter_->GetNextConstraint()) {
        const bool isFaulty = adapter_->GetObjectFlag(each) || adapter_->IsMissed(each);
        for (const TDF_Label& label : LabelsOf(each)) visit(label, isFaulty);
    }
    // What the solver refused doesn't hold anything.
    for (const TDF_Label& label : LabelsOf(0))
        if (!GetLabelConstraint(label).IsNull()) visit(label, true);
}
