// The labels of the sketch: making, naming, replacing and selecting them.

#include "desktop/Texts.h"
#include "sketch/app/CDPKTestDoc.h"
#include "sketch/app/texts.h"

#include <TDF_TagSource.hxx>
#include <TDataStd_Real.hxx>

#include <algorithm>

namespace {

QString PartName(int number) { return QStringLiteral("Subshape%1").arg(number); }

// Names that come from lists end in the object's kind.
QString WithoutKind(const QString& name) {
    // Undoes what DescribeLabel adds: "Shape3: " with a kind behind it becomes "Shape3". The last
    // colon counts, so an earlier one in the name survives. If nothing is left, "Shape" steps in.
    const qsizetype colon = name.lastIndexOf(QLatin1Char(':'));
    const QString plain = colon < 0 ? name : name.left(colon);
    return plain.isEmpty() ? QStringLiteral("Shape") : plain;
}

int KindText(const EdgeCurve& edge) {
    // A full circle ends at the angle where it began, as with 0 and a whole turn, and so isn't an
    // arc.
    const bool isArc = AnglesDiffer(edge.first, edge.last);
    switch (edge.GetType()) {
    case GeomAbs_Line:
        return edge.IsBounded() ? SegmentText : LineText;
    case GeomAbs_Circle:
        return isArc ? CircularArcText : CircleText;
    case GeomAbs_Ellipse:
        return isArc ? EllipticArcText : EllipseText;
    case GeomAbs_Hyperbola:
        return HyperbolaText;
    case GeomAbs_Parabola:
        return ParabolaText;
    case GeomAbs_BSplineCurve:
        return SplineText;
    default:
        return 0;
    }
}

} // namespace

gp_Pnt2d CDPKTestDoc::GetVertexPoint2d(const TopoDS_Shape& vertex) const {
    return GetVertexPoint(vertex, GetFacePlane(face_));
}

gp_Pnt2d CDPKTestDoc::GetLabelPoint2d(const TDF_Label& label) const { return GetVertexPoint2d(GetLabelShape(label)); }

// The points in their order along the spline, which is that of their keys and not of their labels.
// Children without a shape are left out, and a point without a real number counts as 0.
std::vector<CDPKTestWeightedPoint> GetSplinePoints(const TDF_Label& spline, const TopoDS_Face& face) {
    const gp_Pln plane = GetFacePlane(face);
    std::vector<CDPKTestWeightedPoint> points;
    for (const TDF_Label& child : CollectChildLabels(spline))
        if (const TopoDS_Shape point = GetLabelShape(child); !point.IsNull())
            points.push_back({GetVertexPoint(point, plane), GetLabelReal(child).value_or(0), child});
    // Labels with keys 0, 1 and 0.5 give the first, the third, then the second, so a point can go
    // between others without new labels for them. Stable, so that equal keys stay in the order of
    // the tags.
    std::stable_sort(points.begin(), points.end(), [](const auto& a, const auto& b) { return a.key < b.key; });
    return points;
}

TDF_Label CDPKTestDoc::AddShapeLabel(const TDF_Label& parent, const TopoDS_Shape& shape, const QString& name,
                                     bool withParts) {
    const TDF_Label label = TDF_TagSource::NewChild(parent);
    BuildGenerated(label, shape);
    SetLabelName(label, WithoutKind(name));
    if (withParts) {
        int number = 1;
        // Children follow the order of CollectVertices. ReplaceShapeInTree relies on this when it
        // pairs the parts of a shape with the children by their index.
        for (const TopoDS_Shape& part : CollectVertices(shape)) AddShapeLabel(label, part, PartName(number++), true);
    }
    SetModified();
    return label;
}

TDF_Label CDPKTestDoc::CreateShapeLabel(const TDF_Label& parent, const TopoDS_Shape& shape, bool withParts) {
    QString name;
    // An object directly under the sketch takes the next number and starts the count of parts
    // again at 1. With shapeCounter_ at 4 it becomes "Shape5", and the next part created by this
    // method "Subshape1".
    if (parent == sketch_) {
        name = QStringLiteral("Shape%1").arg(++shapeCounter_);
        partCounter_ = 1;
    } else {
        name = PartName(partCounter_++);
    }
    const TDF_Label label = AddShapeLabel(parent, shape, name, withParts);
    // Told once, when the parts exist already; they aren't announced one by one.
    Tell(Change::Added, label);
    return label;
}

QString CDPKTestDoc::DescribeLabel(const TDF_Label& label) const {
    const TopoDS_Shape shape = GetLabelShape(label);
    if (shape.IsNull()) return {};
    const QString name = GetLabelName(label);
    QString kind;
    if (shape.ShapeType() == TopAbs_VERTEX) kind = desktop::GetText(PointText);
    if (shape.ShapeType() == TopAbs_EDGE) kind = desktop::GetText(KindText(GetEdgeCurve(shape, face_)));
    return name.isEmpty() ? kind : name + QStringLiteral(": ") + kind;
}

QString CDPKTestDoc::LabelPathText(const TDF_Label& label) const {
    QString text = DescribeLabel(label);
    if (text.isEmpty()) return {};
    // Climbs to the first father without a name. For an end of Shape1, "Subshape2: " and its kind
    // get "Shape1." in front.
    for (TDF_Label father = label.Father(); !father.IsNull() && !GetLabelName(father).isEmpty();
         father = father.Father())
        text.prepend(GetLabelName(father) + QLatin1Char('.'));
    return text;
}

// A membership stands for its member, and a constraint's copy for the object with the same shape
// outside constraints. If there is none, or the label is neither of these, it stands for itself.
TDF_Label CDPKTestDoc::ResolveObjectLabel(const TDF_Label& label) const {
    if (const TDF_Label member = GetReferencedLabel(label); !member.IsNull()) return member;
    if (GetLabelConstraint(label.Father()).IsNull()) return label;
    for (const TDF_Label& object : FindLabelsOfShape(sketch_, GetLabelShape(label)))
        if (GetLabelConstraint(object.Father()).IsNull()) return object;
    return label;
}

// Puts a new shape wherever the old one is held below the parent: in the object and in its copies
// in constraints. oldParts are the old shape's vertices, in the order of the children, and bring
// the ends along. The object's own label is replaced even if its father holds a shape, which is
// how ends are reached.
void CDPKTestDoc::ReplaceShapeInTree(const TDF_Label& parent, const TopoDS_Shape& old, const TopoDS_Shape& shape,
                                     const QString& name, bool withParts, const TDF_Label& object,
                                     const std::vector<TopoDS_Shape>& oldParts, bool notify) {
    solving_.DropRestingSolver();
    std::vector<TDF_Label> constraints;
    for (const TDF_Label& label : FindLabelsOfShape(parent, old)) {
        const TDF_Label holder = label.Father();
        QString fullName = name;
        if (holder != sketch_ && label != object) {
            // A vertex that belongs to another edge, too, stays with that one.
            if (!GetNamedShape(holder).IsNull()) continue;
            // A copy in a constraint is named with its owner, as in "Shape1.Subshape2", since its
            // own father doesn't tell whose part it is.
            const QString owner = GetLabelName(object.Father());
            if (!owner.isEmpty()) fullName.prepend(owner + QLatin1Char('.'));
        }
        SetLabelName(label, fullName);
        BuildGenerated(label, shape);
        if (notify) Notify(HintChanged, label);
        SetModified();
        // Labels come in the order of their tags, so those of one constraint follow each other,
        // and comparing with the last entry is enough to list it once.
        if (!GetLabelConstraint(holder).IsNull() && (constraints.empty() || constraints.back() != holder))
            constraints.push_back(holder);

        if (!withParts || oldParts.empty()) continue;
        const std::vector<TopoDS_Shape> parts = CollectVertices(shape);
        const std::vector<TDF_Label> children = CollectChildLabels(label);
        // The three lists may differ in length, as when the new shape has fewer vertices. What has
        // no partner stays untouched.
        const std::size_t count = std::min({parts.size(), children.size(), oldParts.size()});
        // Starts from the sketch again, because constraints may hold copies of the ends too.
        // Without parts of its own, this call goes no deeper.
        for (std::size_t i = 0; i < count; ++i)
            ReplaceShapeInTree(sketch_, oldParts[i], parts[i], GetLabelName(children[i]), false, children[i], {},
                               notify);
    }
    // IsSame ignores orientation, so a shape that was merely reversed doesn't count as a change
    // for the solver.
    if (!constraints.empty() && !shape.IsSame(old)) solving_.NoteChange();
    // Constraints are announced when all the labels hold their new shapes, so that a view doesn't
    // draw one from a mixture of old and new.
    if (notify)
        for (const TDF_Label& constraint : constraints) Notify(HintArgumentsChanged, constraint);
}

void CDPKTestDoc::NotifyRigidSetMembers() {
    // Without memberships there is nothing to tell, and the walk over the sketch is spared.
    if (GetIndex().memberships.empty()) return;
    for (const TDF_Label& set : CollectChildLabels(sketch_))
        if (IsRigidSetLabel(set))
            for (const TDF_Label& member : CollectChildLabels(set)) Notify(HintReleased, member);
}

// Selection ----------------------------------------------------------------------------------------------------------

bool CDPKTestDoc::IsLabelSelected(const TDF_Label& label) const { return selected_.Contains(label); }

void CDPKTestDoc::SelectLabel(const TDF_Label& label, desktop::View* sender) {
    // selected_ answers quickly whether a label is in, selection_ keeps the order of selecting;
    // both must change together. A label that is selected already causes no second message.
    if (!selected_.Add(label)) return;
    selection_.push_back(label);
    if (listener_) listener_->LabelSelected(label);
    UpdateAllViews(sender, SketchHint(HintSelected, label));
}

void CDPKTestDoc::DeselectLabel(const TDF_Label& label, desktop::View* sender) {
    if (!selected_.Remove(label)) return;
    std::erase(selection_, label);
    if (listener_) listener_->LabelDeselected(label);
    UpdateAllViews(sender, SketchHint(HintDeselected, label));
    // Its copies in constraints lose their light with it.
    for (const TDF_Label& copy : FindLabelsOfShape(sketch_, GetLabelShape(label)))
        if (copy != label && !GetLabelConstraint(copy.Father()).IsNull())
            UpdateAllViews(sender, SketchHint(HintDeselected, copy));
}

void CDPKTestDoc::ClearSelection() {
    // Both are emptied before anyone is told, so a view that asks during the message finds nothing
    // selected.
    selection_.clear();
    selected_.Clear();
    Notify(HintSelectionCleared);
    if (listener_) listener_->SelectionCleared();
}
