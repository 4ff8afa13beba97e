// Deleting objects with all that depends on them, and the points of splines.

#include "sketch/app/CDPKTestDoc.h"
#include "sketch/app/moving_tools.h"
#include "sketch/app/texts.h"

#include "desktop/Boxes.h"
#include "desktop/Texts.h"

#include <Standard_Failure.hxx>

#include <QRegularExpression>

#include <algorithm>

TopoDS_Shape CDPKTestDoc::RebuildSplineShape(const TDF_Label& spline, const TDF_Label& moved,
                                             const gp_Pnt2d& place) const {
    std::vector<gp_Pnt2d> points;
    for (const CDPKTestWeightedPoint& point : GetSplinePoints(spline, face_))
        if (point.label.HasAttribute()) points.push_back(point.label == moved ? place : point.point);
    return MakeSplineThrough(points, face_);
}

void CDPKTestDoc::DeleteLabel(const TDF_Label& label, bool notify) {
    const TopoDS_Shape shape = GetLabelShape(label);
    if (!shape.IsNull() && GetLabelConstraint(label.Father()).IsNull()) {
        const std::vector<TDF_Label> holders = FindLabelsOfShape(sketch_, shape);
        // A vertex in which another edge ends, too, stays with its constraints.
        const bool stays = std::any_of(holders.begin(), holders.end(), [&](const TDF_Label& holder) {
            return holder != label && GetLabelConstraint(holder.Father()).IsNull();
        });
        for (const TDF_Label& copy : stays ? std::vector<TDF_Label>() : holders)
            if (const TDF_Label user = copy.Father(); !GetLabelConstraint(user).IsNull()) DeleteLabel(user, notify);
    }
    if (!shape.IsNull() || IsRigidSetLabel(label))
        for (const TDF_Label& child : CollectChildLabels(label)) DeleteLabel(child, notify);
    if (const TDF_Label membership = FindMembership(label); !membership.IsNull()) DeleteLabel(membership, notify);

    Tell(Change::Removed, label);
    if (notify) Notify(HintRedraw);
    if (selected_.Remove(label)) std::erase(selection_, label);
    if (IsReferenceLabel(label)) GetIndex().memberships.erase(GetReferencedLabel(label));
    if (!GetLabelConstraint(label).IsNull()) --GetIndex().constraints;
    label.ForgetAllAttributes();
    SetModified();
}

// Who draws a rectangle around a part has the ends of its neighbours selected as well. Ends of segments and arcs only
// go with them, and points of a spline when nothing else is meant.
static std::vector<TDF_Label> LabelsToDelete(const CDPKTestDoc& document) {
    std::vector<TDF_Label> objects, splinePoints;
    for (const TDF_Label& label : document.GetSelection()) {
        if (document.IsObjectLabel(label))
            objects.push_back(label);
        else if (!document.IsLabelSelected(label.Father()) &&
                 IsSplineEdge(GetLabelShape(label.Father()), document.GetSketchFace()))
            splinePoints.push_back(label);
    }
    const auto isShape = [](const TDF_Label& label) { return !GetNamedShape(label).IsNull(); };
    if (std::ranges::none_of(objects, isShape)) objects.insert(objects.end(), splinePoints.begin(), splinePoints.end());
    return objects;
}

bool CDPKTestDoc::CanDeleteSelection() const {
    if (IsBusy()) return false;
    const std::vector<TDF_Label> labels = LabelsToDelete(*this);
    const auto isLeft = [this](const TDF_Label& point) { return !IsLabelSelected(point); };
    return !labels.empty() && std::ranges::all_of(labels, [&](const TDF_Label& label) {
        return IsObjectLabel(label) || std::ranges::count_if(CollectChildLabels(label.Father()), isLeft) > 1;
    });
}

void CDPKTestDoc::DeleteSelection() {
    if (!CanDeleteSelection()) return;
    // Splines that lose points are built first: one that can't be ends it before anything is gone.
    struct Shortened {
        TDF_Label spline;
        TopoDS_Shape shape;
    };
    std::vector<Shortened> splines;
    const std::vector<TDF_Label> labels = LabelsToDelete(*this);
    for (const TDF_Label& label : labels) {
        const TDF_Label spline = label.Father();
        if (IsObjectLabel(label) || std::ranges::find(splines, spline, &Shortened::spline) != splines.end()) continue;
        std::vector<gp_Pnt2d> rest;
        for (const CDPKTestWeightedPoint& point : GetSplinePoints(spline, face_))
            if (!IsLabelSelected(point.label)) rest.push_back(point.point);
        splines.push_back({spline, MakeSplineThrough(rest, face_)});
        if (splines.back().shape.IsNull()) {
            desktop::ShowBox(desktop::GetText(IncorrectValue));
            return;
        }
    }

    CommandScope command(*this);
    if (solving_.HasFaultyConstraints()) solving_.NoteChange(); // without one of them, the others may hold
    for (const TDF_Label& label : labels)
        if (label.HasAttribute()) DeleteLabel(label, false); // or it went with another object
    for (const Shortened& each : splines) {
        const TopoDS_Shape old = GetLabelShape(each.spline);
        if (old.IsNull()) continue;
        ReplaceEdited(each.spline, old, each.shape, GetLabelName(each.spline), {});
    }
    if (!splines.empty()) NotifyRigidSetMembers();
    solving_.SolveEdit();
    command.Commit();
    ClearSelection();
    Notify(HintRedraw);
}

bool CDPKTestDoc::CanInsertPointIntoSpline() const {
    return !IsBusy() && selection_.size() == 1 && IsSplineEdge(GetLabelShape(selection_.front()), face_) &&
           FindMembership(selection_.front()).IsNull();
}

// Two tools work together: one sets the new point, the other then rebuilds the spline through all of them.
void CDPKTestDoc::StartInsertingPoint() {
    if (!CanInsertPointIntoSpline()) return;
    const TDF_Label spline = selection_.front();
    const TopoDS_Shape edge = GetLabelShape(spline);
    const std::vector<CDPKTestWeightedPoint> points = GetSplinePoints(spline, face_);
    partCounter_ = 1;
    static const QRegularExpression digits(QStringLiteral("\\d+"));
    for (const CDPKTestWeightedPoint& point : points)
        partCounter_ = std::max(partCounter_, digits.match(GetLabelName(point.label)).captured().toInt() + 1);

    StartTool(std::make_unique<CDPKTestDraggingPointIntoSpline>(spline, edge, points, face_));
    tools_.Add(
        {std::make_unique<CDPKTestRebuildingSpline>(sketch_, spline, edge, *this), spline, GetLabelName(spline)});
}
