// Changing single objects: new values for geometry, new and changed constraints.

#include "sketch/app/CDPKTestDoc.h"
#include "sketch/app/ScriptRecorder.h"
#include "sketch/app/moving_tools.h"
#include "sketch/app/texts.h"

#include <Standard_Failure.hxx>
#include <TDF_TagSource.hxx>
#include <TDataStd_Integer.hxx>
#include <TDataStd_Real.hxx>

#include <algorithm>

// Needs exactly one selected label. A spline is refused as a whole, but its points can be changed
// one at a time through EditVertex.
bool CDPKTestDoc::CanShowProperties() const {
    if (IsBusy() || selection_.size() != 1) return false;
    const TDF_Label& label = selection_.front();
    return !IsRigidSetLabel(label) && !IsReferenceLabel(label) && FindMembership(label).IsNull() &&
           !IsSplineEdge(GetLabelShape(label), face_);
}

// Geometry -----------------------------------------------------------------------------------------------------------

static bool IsSameWay(const PlacedPoints::Move& a, const PlacedPoints::Move& b) {
    // Compares how far and in which direction the two went, not where they are: (0,0) to (3,4) and
    // (10,0) to (13,4) are the same way.
    return ((a.to.XY() - a.from.XY()) - (b.to.XY() - b.from.XY())).Modulus() <= samePlace;
}

// The object itself, or its ends if it has some.
static std::vector<PlacedPoints::Move> FindMoved(const TDF_Label& object, const TopoDS_Shape& old,
                                                 const TopoDS_Shape& shape, const std::vector<TopoDS_Shape>& oldParts,
                                                 const TopoDS_Face& face) {
    std::vector<PlacedPoints::Move> moved;
    const auto compare = [&](const TDF_Label& label, const TopoDS_Shape& before, const TopoDS_Shape& after) {
        // What has no centre, before or after, isn't reported, nor is a shift of no more than
        // samePlace.
        const std::optional<gp_Pnt2d> from = FindCentre(before, face), to = FindCentre(after, face);
        if (from && to && from->Distance(*to) > samePlace) moved.push_back({label, *from, *to});
    };
    const std::vector<TDF_Label> labels = CollectChildLabels(object);
    if (labels.empty()) compare(object, old, shape); // whole circles have a vertex, too, but no end
    const std::vector<TopoDS_Shape> parts = CollectVertices(shape);
    // Labels, old and new vertices are paired by index, so they have to come in the same order.
    // The shortest list sets the limit.
    for (std::size_t i = 0; i < std::min({labels.size(), parts.size(), oldParts.size()}); ++i)
        compare(labels[i], oldParts[i], parts[i]);
    // The centre of an arc was put somewhere if the whole arc was.
    if (moved.size() == 2 && IsSameWay(moved[0], moved[1])) {
        compare(object, old, shape);
        // If both ends went by (5,0) and the centre, too, all three moves stay; if the centre went
        // by (5,2), only the ends do. When compare added nothing, back() is still the second end,
        // which passes the test, so no end is lost.
        if (!IsSameWay(moved[0], moved.back())) moved.pop_back();
    }
    return moved;
}

// The new shape goes everywhere the old one stood, into the script, and to a living solver. True: that one has
// something to solve now.
bool CDPKTestDoc::ReplaceEdited(const TDF_Label& object, const TopoDS_Shape& old, const TopoDS_Shape& shape,
                                const QString& name, const std::vector<TopoDS_Shape>& oldParts) {
    solving_.Put(FindMoved(object, old, shape, oldParts, face_), old);
    // A list of old parts that isn't empty also says that the object has ends to be replaced with
    // it, here and in UpdateObject below. EditShape and EditVertex leave it empty for splines and
    // points.
    ReplaceShapeInTree(sketch_, old, shape, name, !oldParts.empty(), object, oldParts, true);
    if (script_) script_->ModifyShape(object, old, shape, oldParts);
    SketchSolver* solver = solving_.GetSolver();
    // Without a living solver the answer is false, though the tree and the script have the new
    // shape.
    return solver && solver->UpdateObject(object, shape, !oldParts.empty());
}

// Puts a finished shape in place of the old one, solves and commits, all in one command. The
// result is always 0, which EditVertex hands on as "no error"; its other results are numbers of
// texts.
int CDPKTestDoc::EditShape(const TDF_Label& object, const TopoDS_Shape& shape, const QString& name) {
    CommandScope command(*this);
    const TopoDS_Shape old = GetLabelShape(object);
    // A whole circle has a vertex but no child labels, so it counts as having no ends.
    const bool hasEnds = shape.ShapeType() == TopAbs_EDGE && !IsSplineEdge(old, face_) && HasAttributedChildren(object);
    const std::vector<TopoDS_Shape> oldParts = hasEnds ? CollectVertices(old) : std::vector<TopoDS_Shape>();
    const bool isOpen = ReplaceEdited(object, old, shape, name, oldParts);
    NotifyRigidSetMembers();
    // SolveEdit runs only if the solver has something to solve. If it doesn't run or returns
    // false, the redraw has to be asked for here.
    if (!isOpen || !solving_.SolveEdit()) Notify(HintRedraw);
    command.Commit();
    if (listener_) listener_->NameChanged();
    return 0;
}

// The edge through its ends or points, one of them moved. Null when there is none.
static TopoDS_Shape RebuildEdge(const CDPKTestDoc& document, const TDF_Label& edge, const TDF_Label& moved,
                                const gp_Pnt2d& place) {
    const TopoDS_Face& face = document.GetSketchFace();
    const TopoDS_Shape shape = GetLabelShape(edge);
    if (IsSplineEdge(shape, face)) return document.RebuildSplineShape(edge, moved, place);

    const std::vector<TDF_Label> labels = CollectChildLabels(edge);
    // Edges other than splines can be rebuilt only from exactly two ends. A whole circle, for one,
    // gives a null shape.
    if (labels.size() != 2) return {};
    const ArcEnds ends{document.GetLabelPoint2d(labels[0]), document.GetLabelPoint2d(labels[1])};
    // A dragging tool does the work: it gets both ends as they are now and the one to move, then a
    // single MouseMove to the new place. What it previews first is the new edge.
    const auto tool = MakeEndTool(document.GetSketchLabel(), shape, 0, 0, ends, moved == labels[1], true, face);
    if (!tool || !tool->MouseMove(place.X(), place.Y())) return {};
    return tool->GetPreview().front().shape;
}

int CDPKTestDoc::EditVertex(const TDF_Label& vertex, const gp_Pnt2d& place, const QString& name) {
    const TopoDS_Shape moved = MakeVertex(place, face_);
    // A point that stands by itself is an object and needs no edge rebuilt. Otherwise the father
    // of the vertex is the edge it belongs to.
    if (IsObjectLabel(vertex)) return EditShape(vertex, moved, name);

    const TDF_Label edge = vertex.Father();
    const TopoDS_Shape old = GetLabelShape(edge);
    const GeomAbs_CurveType type = GetEdgeCurveType(old, face_);
    const bool isSpline = type == GeomAbs_BSplineCurve;
    // A new name alone leaves the edge as it is; an ellipse could be fitted to the same ends in another way.
    const bool isMoved = place.Distance(GetLabelPoint2d(vertex)) > 0;
    TopoDS_Shape shape = old;
    try {
        if (isMoved) shape = RebuildEdge(*this, edge, vertex, place);
    } catch (const Standard_Failure&) {
        shape.Nullify(); // no such edge ends there
    }
    // Left before the command opens, so a refused place changes nothing in the sketch, not even
    // the name.
    if (shape.IsNull()) return type == GeomAbs_Line ? VerticesMustDiffer : IncorrectValue;

    CommandScope command(*this);
    SetLabelName(vertex, name);
    Notify(HintSelectionCleared);
    const std::vector<TopoDS_Shape> oldParts = isSpline ? std::vector<TopoDS_Shape>() : CollectVertices(old);
    const TopoDS_Shape oldVertex = GetLabelShape(vertex);
    // For a spline the old parts are empty, so replacing the edge wouldn't replace its point: that
    // takes a call of its own. The ends of other edges go along through oldParts.
    if (isSpline) ReplaceEdited(vertex, oldVertex, moved, name, {});
    const bool isOpen = ReplaceEdited(edge, old, shape, GetLabelName(edge), oldParts);
    NotifyRigidSetMembers();
    const bool solved = isOpen && solving_.SolveEdit();
    // Brings back the marks that were cleared above. selection_ itself was not touched.
    Notify(HintSelection, selection_);
    if (!solved) Notify(HintRedraw);
    command.Commit();
    if (listener_) listener_->NameChanged();
    return 0;
}

// Constraints --------------------------------------------------------------------------------------------------------

void CDPKTestDoc::FillConstraint(const TDF_Label& label, const CDPKTestConstrProp& type, double value,
                                 const std::vector<ConstraintArgument>& arguments) {
    const Handle(TDataXtd_Constraint) constraint = TDataXtd_Constraint::Set(label);
    // EditConstraint fills a label that is already in use, so the old arguments have to go first.
    constraint->ClearGeometries();
    constraint->SetType(type.code);
    constraint->SetPlane(GetNamedShape(sketch_));
    int number = 1;
    for (const ConstraintArgument& argument : arguments) {
        // The constraint refers to a copy below its own label, not to the object's label.
        // HideSymbolsOfDragged and IsFixed rely on this when they go from a shape to the father of
        // a label. Geometries are numbered from 1.
        const TDF_Label copy = AddShapeLabel(label, argument.shape, argument.name, false);
        constraint->SetGeometry(number++, GetNamedShape(copy));
    }
    constraint->SetValue(type.hasValue ? TDataStd_Real::Set(label, value) : Handle(TDataStd_Real)());
    TDataStd_Integer::Set(label, ConstraintHolds);
}

TDF_Label CDPKTestDoc::AddConstraint(const CDPKTestConstrProp& type, double value,
                                     const std::vector<ConstraintArgument>& arguments, bool ownCommand) {
    // With its own command, the method calls itself again inside EditTogether, which solves and
    // commits. Callers that pass false have to do both themselves.
    if (ownCommand) {
        TDF_Label label;
        EditTogether([&] { label = AddConstraint(type, value, arguments, false); });
        return label;
    }
    // A fixed spline is stored as one fixed constraint for each of its points, named as spline,
    // dot, point. With four points, four constraints are added and counted. No single label stands
    // for them, so the result is null.
    if (type.code == TDataXtd_FIX && IsSplineEdge(arguments.front().shape, face_)) {
        const TDF_Label spline = FindLabelOfShape(sketch_, arguments.front().shape);
        for (const TDF_Label& point : CollectChildLabels(spline))
            AddConstraint(type, value,
                          {{GetLabelShape(point), GetLabelName(spline) + QLatin1Char('.') + GetLabelName(point)}},
                          false);
        return {};
    }
    const TDF_Label label = TDF_TagSource::NewChild(sketch_);
    FillConstraint(label, type, value, arguments);
    ++GetIndex().constraints;
    Tell(Change::Added, label);
    return label;
}

void CDPKTestDoc::EditConstraint(const TDF_Label& label, const CDPKTestConstrProp& type, double value,
                                 const std::vector<ConstraintArgument>& arguments) {
    const Handle(TDataXtd_Constraint) constraint = GetLabelConstraint(label);
    // The objects count as the same only if type, number and order of the shapes agree. Then a new
    // value is enough, and the constraint keeps its arguments.
    bool sameObjects =
        constraint->GetType() == type.code && constraint->NbGeometries() == static_cast<int>(arguments.size());
    for (int i = 0; sameObjects && i < constraint->NbGeometries(); ++i)
        sameObjects = GetShape(constraint->GetGeometry(i + 1)).IsSame(arguments[i].shape);

    // Nothing has changed, so no command is opened and no empty undo step arises.
    if (sameObjects && (!type.hasValue || GetLabelReal(label) == value)) return;
    if (sameObjects) solving_.ExpectValue();

    EditTogether([&] {
        if (sameObjects) {
            constraint->SetValue(TDataStd_Real::Set(label, value));
            return Tell(Change::Valued, label);
        }
        // Told while the label still has its attributes, as HintRemoved promises. The label itself
        // is used again for the new constraint.
        Tell(Change::Removed, label);
        for (const TDF_Label& copy : CollectChildLabels(label)) copy.ForgetAllAttributes();
        // Otherwise a type without a value would keep the number of the one before.
        label.ForgetAttribute(TDataStd_Real::GetID());
        FillConstraint(label, type, value, arguments);
        Tell(Change::Added, label);
    });
}

// Runs the edits, solves once for all of them and commits. The solve comes before the commit, so
// that one undo takes back the edits and what they moved.
void CDPKTestDoc::EditTogether(const std::function<void()>& edits) {
    CommandScope command(*this);
    edits();
    SolveAfterEdit();
    SetModified();
    command.Commit();
}

// A redraw is asked for only when SolveEdit returns false.
void CDPKTestDoc::SolveAfterEdit() {
    if (!solving_.SolveEdit()) Notify(HintRedraw);
}
