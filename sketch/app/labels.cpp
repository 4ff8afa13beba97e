/*
 * Reads and writes what hangs on the labels of the document tree: shapes, names, numbers,
 * constraints and references. The getters go through Find, so a null label or a missing attribute
 * comes back as a null handle or label, an empty optional or an empty value instead of an error.
 * CollectChildLabels leads down the tree, and FindLabelsOfShape leads from a shape back to the
 * labels that hold it now, in the order set by ComesBefore. Nothing here opens a command or tells
 * the views: that is left to the callers.
 */
#include "sketch/app/labels.h"

#include <TDF_ChildIterator.hxx>
#include <TDF_LabelMap.hxx>
#include <TDF_Reference.hxx>
#include <TDataStd_Integer.hxx>
#include <TDataStd_Name.hxx>
#include <TDataStd_Real.hxx>
#include <TDataXtd_Placement.hxx>
#include <TNaming_Builder.hxx>
#include <TNaming_Iterator.hxx>
#include <TNaming_SameShapeIterator.hxx>
#include <TNaming_Tool.hxx>

#include <algorithm>

namespace {

// The attribute class supplies both the type and the GUID to search for. The getters rely on the
// null check and pass labels on unchecked.
template <class Attribute>
Handle(Attribute) Find(const TDF_Label& label) {
    Handle(Attribute) attribute;
    if (!label.IsNull()) label.FindAttribute(Attribute::GetID(), attribute);
    return attribute;
}

} // namespace

Handle(TNaming_NamedShape) GetNamedShape(const TDF_Label& label) { return Find<TNaming_NamedShape>(label); }

// Get puts a compound together to see whether it needs one. Here it never does.
TopoDS_Shape GetShape(const Handle(TNaming_NamedShape) & named) {
    if (named.IsNull()) return {};
    TNaming_Iterator shapes(named);
    if (!shapes.More()) return {};
    const TopoDS_Shape shape = shapes.NewShape();
    shapes.Next();
    // Only a second shape makes the compound necessary.
    return shapes.More() ? named->Get() : shape;
}

TopoDS_Shape GetLabelShape(const TDF_Label& label) { return GetShape(GetNamedShape(label)); }

// An empty result tells a missing number from a stored 0, which matters to EditConstraint when it
// compares values.
std::optional<double> GetLabelReal(const TDF_Label& label) {
    const Handle(TDataStd_Real) real = Find<TDataStd_Real>(label);
    return real.IsNull() ? std::nullopt : std::optional(real->Get());
}

std::optional<int> GetLabelInteger(const TDF_Label& label) {
    const Handle(TDataStd_Integer) integer = Find<TDataStd_Integer>(label);
    return integer.IsNull() ? std::nullopt : std::optional(integer->Get());
}

QString GetLabelName(const TDF_Label& label) {
    const Handle(TDataStd_Name) name = Find<TDataStd_Name>(label);
    return name.IsNull() ? QString() : QString::fromUtf16(name->Get().ToExtString(), name->Get().Length());
}

void SetLabelName(const TDF_Label& label, const QString& name) {
    // utf16 returns 16-bit units with a zero at the end, which is where the constructor stops
    // reading.
    TDataStd_Name::Set(label, TCollection_ExtendedString(reinterpret_cast<const char16_t*>(name.utf16())));
}

Handle(TDataXtd_Constraint) GetLabelConstraint(const TDF_Label& label) { return Find<TDataXtd_Constraint>(label); }

TDF_Label GetReferencedLabel(const TDF_Label& label) {
    const Handle(TDF_Reference) reference = Find<TDF_Reference>(label);
    return reference.IsNull() ? TDF_Label() : reference->Get();
}

// A placement attribute marks a rigid set. Its members are child labels that hold references to
// the real objects.
bool IsRigidSetLabel(const TDF_Label& label) {
    return !label.IsNull() && label.IsAttribute(TDataXtd_Placement::GetID());
}

bool IsReferenceLabel(const TDF_Label& label) { return !label.IsNull() && label.IsAttribute(TDF_Reference::GetID()); }

QString RigidSetName(const TDF_Label& set) {
    return QStringLiteral("Rigid set %1").arg(GetLabelInteger(set).value_or(0));
}

// True also for the set itself and for members of sets within it. If set A holds set B and B holds
// an edge, the search takes A, then B, then the edge.
bool IsInRigidSet(const TDF_Label& label, const TDF_Label& set) {
    TDF_LabelMap seen;
    std::vector<TDF_Label> open{set};
    while (!open.empty()) {
        const TDF_Label next = open.back();
        open.pop_back();
        if (next == label) return true;
        // Objects that aren't sets lead no further. The map stops the search from going round
        // forever if sets contain each other.
        if (next.IsNull() || !IsRigidSetLabel(next) || !seen.Add(next)) continue;
        for (const TDF_Label& member : CollectChildLabels(next)) open.push_back(GetReferencedLabel(member));
    }
    return false;
}

void BuildGenerated(const TDF_Label& label, const TopoDS_Shape& shape) { TNaming_Builder(label).Generated(shape); }

std::vector<TDF_Label> CollectChildLabels(const TDF_Label& label) {
    std::vector<TDF_Label> children;
    // Labels can't be deleted from the tree, only emptied, so those without attributes count as
    // removed. Grandchildren aren't listed.
    for (TDF_ChildIterator child(label); child.More(); child.Next())
        if (child.Value().HasAttribute()) children.push_back(child.Value());
    return children;
}

bool ComesBefore(TDF_Label a, TDF_Label b) {
    // Both depths are taken before the climb, since a and b change on the way up to the same
    // level.
    const int depthOfA = a.Depth(), depthOfB = b.Depth();
    while (a.Depth() > depthOfB) a = a.Father();
    while (b.Depth() > depthOfA) b = b.Father();
    // One label lies above the other, and the upper one comes first. Equal labels give false,
    // which sorting requires.
    if (a == b) return depthOfA < depthOfB;
    while (a.Father() != b.Father()) {
        a = a.Father();
        b = b.Father();
    }
    // Now both are children of one father. For 0:1:2 and 0:1:1:5, the second climbs to 0:1:1, and
    // tag 1 puts it first.
    return a.Tag() < b.Tag();
}

bool HasAttributedChildren(const TDF_Label& label) { return !label.IsNull() && !CollectChildLabels(label).empty(); }

std::vector<TDF_Label> FindLabelsOfShape(const TDF_Label& parent, const TopoDS_Shape& shape) {
    std::vector<TDF_Label> labels;
    if (shape.IsNull() || !TNaming_Tool::HasLabel(parent, shape)) return labels;
    for (TNaming_SameShapeIterator user(shape, parent); user.More(); user.Next()) {
        const TDF_Label label = user.Label();
        // The iterator also gives labels that held the shape at some time, so the present shape is
        // compared. IsDescendant is true for the parent itself, which has to be left out
        // separately.
        const bool holdsItNow = label != parent && label.IsDescendant(parent) && GetLabelShape(label).IsSame(shape);
        if (holdsItNow && std::find(labels.begin(), labels.end(), label) == labels.end()) labels.push_back(label);
    }
    // Puts the result in tree order, so that FindLabelOfShape, which takes the first, doesn't
    // depend on the order of the iterator.
    std::ranges::sort(labels, ComesBefore);
    return labels;
}

TDF_Label FindLabelOfShape(const TDF_Label& parent, const TopoDS_Shape& shape) {
    const std::vector<TDF_Label> labels = FindLabelsOfShape(parent, shape);
    return labels.empty() ? TDF_Label() : labels.front();
}

// Looks for a copy of the shape right below a fixed constraint. For a spline fixed through
// AddConstraint, this holds for its points and not for the spline, as only the points were given
// constraints.
bool IsFixed(const TDF_Label& sketch, const TDF_Label& object) {
    return std::ranges::any_of(FindLabelsOfShape(sketch, GetLabelShape(object)), [](const TDF_Label& copy) {
        const Handle(TDataXtd_Constraint) constraint = GetLabelConstraint(copy.Father());
        return !constraint.IsNull() && constraint->GetType() == TDataXtd_FIX;
    });
}
