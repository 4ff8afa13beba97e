// Throws selected objects about, so that a user can try the solver on a disturbed sketch.

#include "sketch/app/CDPKTestDoc.h"

#include <BRepBuilderAPI_Transform.hxx>
#include <gp_Trsf.hxx>
#include <gp_Trsf2d.hxx>

#include <algorithm>
#include <random>

namespace {

// Objects move once, and members of a rigid set together.
class Shaker {
public:
    // One Shaker serves one run, since done_ remembers what has moved. The same seed and the same
    // order of calls give the same random numbers.
    Shaker(CDPKTestDoc& document, const ShakeMaxima& maxima, unsigned seed)
        : document_(document), maxima_(maxima), random_(seed) {}

    void Shake(TDF_Label label) {
        // The outermost set or object that it is part of. A point set in one set may end an edge in another.
        for (TDF_LabelMap seen; seen.Add(label);) {
            // Climbing ends when a round leaves the label as it was, because Add then fails; a
            // circle would end it too. An end of edge E, with E in set S, goes to E, then to S,
            // and stops there. If an earlier call has moved S, this one does nothing.
            if (done_.Contains(label)) return;
            if (const TDF_Label member = FindMembership(label); !member.IsNull())
                label = member.Father();
            else if (IsPart(label))
                label = label.Father();
        }
        // A fixed object leaves before any number is drawn, so it doesn't shift the random
        // sequence for those behind it.
        if (IsFixed(label)) return;

        // The draws come in a set order: x, y, rotation, then scale if the object can scale.
        // Another order would give another result for the same seed.
        const double dx = Random(maxima_.translation), dy = Random(maxima_.translation);
        const gp_Pnt2d centre = ReferencePoint(label);
        gp_Trsf2d motion;
        motion.SetRotation(centre, Random(maxima_.rotation));
        if (CanScale(label)) {
            // The sign is dropped, because a negative factor would mirror the shape. With a
            // maximum of 2, a draw of -40 gives 0.8. A draw of 0 would shrink the shape to a
            // point, so the next line makes it 2.
            double factor = std::abs(Random(maxima_.scale));
            if (factor < samePlace) factor += maxima_.scale;
            gp_Trsf2d scaling;
            scaling.SetScale(centre, factor);
            // PreMultiply puts the new step behind those already there: rotation, then scaling,
            // then the shift. The first two leave the centre in place, so it ends up moved by
            // exactly dx and dy.
            motion.PreMultiply(scaling);
        }
        gp_Trsf2d shift;
        shift.SetTranslation(gp_Vec2d(dx, dy));
        motion.PreMultiply(shift);

        done_.Add(label);
        for (const TDF_Label& object : MovedObjects(label)) Move(object, motion);
    }

private:
    // One of 200 steps from minus the maximum to nearly the maximum.
    double Random(double maximum) { return std::uniform_int_distribution<int>(-100, 99)(random_) * maximum * 0.01; }

    // Its own, or that of one of its parts, which can't move without it.
    TDF_Label FindMembership(const TDF_Label& label) const {
        // A membership of its own comes first, then that of the first part that has one. The test
        // for a shape keeps the children of a set out of this.
        if (const TDF_Label member = document_.FindMembership(label); !member.IsNull()) return member;
        if (!GetNamedShape(label).IsNull())
            for (const TDF_Label& part : CollectChildLabels(label))
                if (const TDF_Label member = document_.FindMembership(part); !member.IsNull()) return member;
        return {};
    }

    bool IsPart(const TDF_Label& label) const {
        // Memberships under a set and copies under a constraint aren't parts, since their fathers
        // hold no shape.
        return label.Father() != document_.GetSketchLabel() && !GetNamedShape(label.Father()).IsNull();
    }

    // Climbs to the direct child of the sketch, so the label has to lie somewhere below the
    // sketch.
    TDF_Label ObjectOf(TDF_Label label) const {
        while (label.Father() != document_.GetSketchLabel()) label = label.Father();
        return label;
    }

    // The objects under the sketch that a label stands for, each once.
    std::vector<TDF_Label> MovedObjects(const TDF_Label& label) const {
        // Works through nested sets with a list of open labels instead of recursion. If an edge
        // and both its ends are members, all three lead to the edge by ObjectOf, and seen lets it
        // through once; otherwise the motion would be applied three times.
        std::vector<TDF_Label> objects, open{label};
        TDF_LabelMap seen;
        while (!open.empty()) {
            const TDF_Label next = ObjectOf(open.back());
            open.pop_back();
            if (!seen.Add(next)) continue;
            if (!IsRigidSetLabel(next)) {
                objects.push_back(next);
                continue;
            }
            for (const TDF_Label& member : CollectChildLabels(next)) open.push_back(GetReferencedLabel(member));
        }
        return objects;
    }

    bool IsFixed(const TDF_Label& label) const {
        if (IsRigidSetLabel(label)) {
            const std::vector<TDF_Label> members = CollectChildLabels(label);
            // One fixed member, even in a nested set, holds the whole set still.
            return std::any_of(members.begin(), members.end(),
                               [this](const TDF_Label& member) { return IsFixed(GetReferencedLabel(member)); });
        }
        // The method hides the free function of the same name, hence the colons.
        return ::IsFixed(document_.GetSketchLabel(), label);
    }

    bool CanScale(const TDF_Label& label) const {
        const TopoDS_Shape shape = GetLabelShape(label);
        if (shape.IsNull() || shape.ShapeType() != TopAbs_EDGE) return false;
        const GeomAbs_CurveType type = GetEdgeCurveType(shape, document_.GetSketchFace());
        // The enumeration starts with line, circle and ellipse, so the comparison covers these
        // three. Hyperbolas and parabolas keep their size.
        return type <= GeomAbs_Ellipse || type == GeomAbs_BSplineCurve;
    }

    // The point that rotation and scaling leave in place. Vertices give their position and curves
    // without points their location. Segments, splines and sets give the mean of their children's
    // points: ends at (0, 0) and (4, 2) make (2, 1). A set without members gives the origin.
    gp_Pnt2d ReferencePoint(const TDF_Label& label) const {
        if (const TDF_Label member = GetReferencedLabel(label); !member.IsNull()) return ReferencePoint(member);
        const TopoDS_Shape shape = GetLabelShape(label);
        if (!shape.IsNull()) {
            if (shape.ShapeType() == TopAbs_VERTEX) return document_.GetVertexPoint2d(shape);
            const EdgeCurve curve = GetEdgeCurve(shape, document_.GetSketchFace());
            const bool hasPoints =
                curve.GetType() == GeomAbs_BSplineCurve || (curve.GetType() == GeomAbs_Line && curve.IsBounded());
            if (!hasPoints) return CurveLocation(curve.Adaptor());
        }
        gp_XY sum;
        const std::vector<TDF_Label> parts = CollectChildLabels(label);
        for (const TDF_Label& part : parts) sum += ReferencePoint(part).XY();
        return parts.empty() ? gp_Pnt2d() : gp_Pnt2d(sum / static_cast<double>(parts.size()));
    }

    // The label must hold a shape.
    void Move(const TDF_Label& label, const gp_Trsf2d& motion) {
        const TopoDS_Shape old = GetLabelShape(label);
        const TopoDS_Face& face = document_.GetSketchFace();
        if (old.ShapeType() == TopAbs_VERTEX) {
            Replace(label, MakeVertex(document_.GetVertexPoint2d(old).Transformed(motion), face), {});
            return;
        }
        if (IsSplineEdge(old, face)) {
            // The points go first, since the spline is rebuilt through them and would otherwise
            // come out where it was.
            for (const TDF_Label& point : CollectChildLabels(label)) Move(point, motion);
            const TopoDS_Shape spline = document_.RebuildSplineShape(label);
            if (!spline.IsNull()) Replace(label, spline, {});
            return;
        }
        // Passing the old vertices makes Replace take the ends along with the edge.
        Replace(label, MoveEdge(old, motion), CollectVertices(old));
    }

    TopoDS_Shape MoveEdge(const TopoDS_Shape& edge, const gp_Trsf2d& motion) const {
        const TopoDS_Face& face = document_.GetSketchFace();
        const EdgeCurve curve = GetEdgeCurve(edge, face);
        const auto moved = Handle(Geom2d_Curve)::DownCast(curve.curve->Transformed(motion));
        // Scaling can change what a parameter means: on a line scaled by 2, parameter 3 becomes 6.
        const double first = curve.curve->TransformedParameter(curve.first, motion);
        const double last = curve.curve->TransformedParameter(curve.last, motion);
        const Geom2dAdaptor_Curve adaptor(moved);
        if (adaptor.GetType() == GeomAbs_Line) {
            if (!curve.IsBounded()) return MakeLineEdge(adaptor.Line().Location(), adaptor.Line().Direction(), face);
            const std::vector<TopoDS_Shape> ends = CollectVertices(edge);
            return MoveSegmentEdge(edge, document_.GetVertexPoint2d(ends.front()).Transformed(motion),
                                   document_.GetVertexPoint2d(ends.back()).Transformed(motion), face);
        }
        const bool isArc = AnglesDiffer(first, last);
        if (adaptor.GetType() == GeomAbs_Circle) {
            // Its parameters go on counting from the sketch's x axis.
            const double turn = isArc ? gp::DX2d().Angle(adaptor.Circle().XAxis().Direction()) : 0;
            // After a turn by 30 degrees, an arc from 0 to 90 still has these parameters on its
            // own turned axis. Measured from the sketch's x axis it runs from 30 to 120. A full
            // circle needs no such turn.
            return MakeCircleEdge(adaptor.Circle().Location(), adaptor.Circle().Radius(), first + turn, last + turn,
                                  face);
        }
        if (adaptor.GetType() == GeomAbs_Ellipse) {
            const gp_Elips2d ellipse = adaptor.Ellipse();
            // The angle of the axis goes in separately here, so the parameters stay as they are.
            return MakeEllipseArcEdge(ellipse.Location(), ellipse.MajorRadius(), ellipse.MinorRadius(),
                                      gp::DX2d().Angle(ellipse.XAxis().Direction()), first, last, face);
        }
        return MakeOpenArc({moved, first, last}, face);
    }

    void Replace(const TDF_Label& label, const TopoDS_Shape& shape, const std::vector<TopoDS_Shape>& oldParts) {
        // The search starts at the sketch, so copies of the shape in constraints change as well.
        // The old shape is read from the label, which must not have been overwritten before. An
        // empty oldParts leaves the parts alone.
        document_.ReplaceShapeInTree(document_.GetSketchLabel(), GetLabelShape(label), shape, GetLabelName(label),
                                     !oldParts.empty(), label, oldParts, true);
    }

    CDPKTestDoc& document_;
    const ShakeMaxima maxima_;
    std::mt19937 random_;
    TDF_LabelMap done_;
};

} // namespace

bool CDPKTestDoc::CanShake() const { return !IsBusy() && !selection_.empty(); }

void CDPKTestDoc::Shake(const ShakeMaxima& maxima, unsigned seed) {
    if (IsBusy()) return;
    shake_ = maxima;
    CommandScope command(*this);
    // Views drop the selection before shapes change and get it back below. selection_ itself stays
    // as it is, so the loop can run over it.
    Notify(HintSelectionCleared);
    Shaker shaker(*this, maxima, seed);
    for (const TDF_Label& label : selection_)
        if (!GetNamedShape(label).IsNull() || IsRigidSetLabel(label)) shaker.Shake(label);
    NotifyRigidSetMembers();
    Notify(HintSelection, selection_);
    Notify(HintRedraw);
    if (IsIncremental()) solving_.StartIncremental(); // or the next edit would put some of it back
    command.Commit();
}
