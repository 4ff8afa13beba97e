// New shapes for what the solver moved.

#include "sketch/adapter/OCDPKSolver.h"

#include <ElCLib.hxx>
#include <Geom2d_Circle.hxx>
#include <Geom2d_Ellipse.hxx>
#include <Geom2d_Line.hxx>
#include <Standard_Failure.hxx>
#include <TopoDS.hxx>

#include <algorithm>

// Adds to what moved_ already holds; ReadBack empties it after a success, so moves from several
// solves can gather. Objects without a record are left out because Rebuild looks its objects up
// with at(), which would throw.
void OCDPKSolver::NoteMoved() {
    DPKHandle object = DPKGetFirstObject(context_, DPK_ANY_GEOMETRY, DPK_STATE_CHANGED);
    for (; object; object = DPKGetNextObject(context_, DPK_ANY_GEOMETRY, DPK_STATE_CHANGED, object))
        if (records_.contains(object)) moved_.insert(object);
}

// Works out all new shapes first, so that a place without a shape leaves the old ones together.
class OCDPKSolver::Rebuild {
public:
    explicit Rebuild(OCDPKSolver& solver) : solver_(solver), context_(solver.context_) {}

    // Vertices come first and edges last, since EndVertex takes a new vertex where there is one.
    // The records stay untouched here: on false, the finished shapes just go with this object.
    bool Run() {
        std::set<DPKHandle> edges;
        for (const DPKHandle object : solver_.moved_) {
            const Record& record = solver_.records_.at(object);
            if (record.shape.ShapeType() == TopAbs_EDGE)
                edges.insert(object);
            else if (!BuildVertex(object, edges))
                return false;
        }
        // An end that isn't where its vertex is takes along the other edges that end there.
        for (std::vector<DPKHandle> open(edges.begin(), edges.end()); !open.empty();) {
            // An edge gets onto the list only when it is new to the set, and a vertex built once
            // is no longer stale, so the loop ends even where edges form a ring.
            const DPKHandle edge = open.back();
            open.pop_back();
            for (const DPKHandle end : solver_.records_.at(edge).ends) {
                if (!IsStale(end)) continue;
                std::set<DPKHandle> others;
                if (!BuildVertex(end, others)) return false;
                for (const DPKHandle other : others)
                    if (edges.insert(other).second) open.push_back(other);
            }
        }
        return std::all_of(edges.begin(), edges.end(), [&](DPKHandle edge) { return BuildEdge(edge); });
    }

    // To be called only after Run has returned true, as it writes whatever built_ holds into the
    // records.
    void TakeOver() {
        for (auto& [object, shape] : built_) {
            Record& record = solver_.records_.at(object);
            solver_.ReplaceShape(object, record, shape);
            solver_.changed_.insert(object);
            // With the ends that stayed, so that whoever shows the edge has all of it from one moment.
            solver_.changed_.insert(record.ends.begin(), record.ends.end());
        }
    }

private:
    double Param(DPKHandle object, uint32_t index) const { return DPKGetObjectParam(context_, object, index); }

    // Stops NaN, infinities and values of 2e100 or more in size before they get into a shape, and
    // sets the status that tells why.
    bool AreUsable(DPKHandle object, std::initializer_list<uint32_t> indices) {
        const bool usable = std::all_of(indices.begin(), indices.end(), [&](uint32_t index) {
            return std::isfinite(Param(object, index)) && IsUsableValue(Param(object, index));
        });
        if (!usable) solver_.status_ = AdapterStatus::UnusableValue;
        return usable;
    }

    bool IsStale(DPKHandle point) const {
        if (built_.contains(point)) return false;
        const Record* record = solver_.Find(point);
        // The limit is far below samePlace, so an end that slid by just 1e-9 is still rebuilt. A
        // point without a record is never stale.
        return record && GetVertexPoint(record->shape, solver_.plane_).Distance(solver_.Place(point)) > 1e-12;
    }

    // Adds the edges that use the point to the set, as they have to be built anew around the new
    // vertex, which keeps the orientation of the old one.
    bool BuildVertex(DPKHandle point, std::set<DPKHandle>& edges) {
        if (!AreUsable(point, {0, 1})) return false;
        const Record& record = solver_.records_.at(point);
        edges.insert(record.users.begin(), record.users.end());
        const TopoDS_Vertex vertex = MakeVertex(solver_.Place(point), solver_.face_);
        built_[point] = vertex.Oriented(record.shape.Orientation());
        return true;
    }

    // A vertex built in this run goes before the recorded one. Looking it up by the point, instead
    // of making one for the edge, is what keeps neighbouring edges joined.
    TopoDS_Vertex EndVertex(DPKHandle point) const {
        const auto built = built_.find(point);
        return TopoDS::Vertex(built != built_.end() ? built->second : solver_.records_.at(point).shape);
    }

    bool BuildEdge(DPKHandle object) {
        const Record& record = solver_.records_.at(object);
        switch (DPKGetObjectType(context_, object)) {
        case DPK_LINE:
            return BuildLine(object, record);
        case DPK_CIRCLE:
            return BuildCircle(object, record);
        case DPK_ELLIPSE:
            return BuildEllipse(object, record);
        default:
            return BuildCurve(object, record);
        }
    }

    bool BuildCurve(DPKHandle object, const Record& record) {
        if (!AreUsable(object, {0, 1})) return false;
        // An Open CASCADE failure becomes a status and a false here, so Run gives up with the old
        // shapes still in place.
        try {
            built_[object] = record.curve->MakeEdge(context_, object, solver_.face_);
        } catch (const Standard_Failure&) {
            solver_.status_ = AdapterStatus::EdgeNotBuilt; // no spline passes through its points now
            return false;
        }
        return true;
    }

    bool BuildLine(DPKHandle object, const Record& record) {
        if (!AreUsable(object, {0, 1, 2, 3})) return false;
        const gp_Dir2d direction(Param(object, 2), Param(object, 3));
        if (record.ends.size() != 2) {
            // Its dimensions stand by its location. The solver's is the foot seen from the origin, which may be far
            // off.
            const gp_Lin2d line(solver_.Place(object), direction);
            // The old location is dropped onto the solved line: with the line y = 5 and a location
            // that was (40, 3), the new one is (40, 5), not the foot (0, 5).
            const gp_Pnt2d before = GetEdgeCurve(record.shape, solver_.face_).Adaptor().Line().Location();
            built_[object] =
                MakeLineEdge(ElCLib::Value(ElCLib::Parameter(line, before), line), direction, solver_.face_);
            return true;
        }
        const gp_Pnt2d first = solver_.Place(record.ends[0]), last = solver_.Place(record.ends[1]);
        const double length = first.Distance(last);
        // With direction (1, 0), first at (10, 0) and last at (4, 0), the product below is -6: the
        // line then starts in last, and first gets the parameter 6 and last 0.
        if (length > samePlace) {
            // The line goes on pointing the same way when its ends have changed places.
            if (direction.XY() * (last.XY() - first.XY()) < 0)
                return Join(object, record, new Geom2d_Line(MakeAxis2d(last, first)), length, 0);
            return Join(object, record, new Geom2d_Line(MakeAxis2d(first, last)), 0, length);
        }
        // Too short for an edge: it gets the shortest length along the solved line, and an end of its own.
        const double shortest = 2 * samePlace;
        const gp_Pnt2d end(first.XY() + shortest * direction.XY());
        built_[record.ends[1]] =
            MakeVertex(end, solver_.face_).Oriented(solver_.records_.at(record.ends[1]).shape.Orientation());
        return Join(object, record, new Geom2d_Line(first, direction), 0, shortest);
    }

    bool BuildCircle(DPKHandle object, const Record& record) {
        if (!AreUsable(object, {0, 1, 2})) return false;
        const gp_Pnt2d centre = solver_.Place(object);
        const double radius = Param(object, 2);
        if (record.ends.size() != 2) {
            built_[object] = MakeCircleEdge(centre, radius, 0, 2 * pi, solver_.face_);
            return true;
        }
        // An arc drops the sign of the radius and never gets below 2e-7. Ends that lie beside the
        // circle are bridged by JoinVertices with a larger tolerance.
        const gp_Circ2d circle(gp_Ax2d(centre, gp::DX2d()), std::max(std::abs(radius), 2 * samePlace));
        const auto [first, last] = ArcRange(record, centre, 0, [](double angle) { return angle; });
        return Join(object, record, new Geom2d_Circle(circle), first, last);
    }

    bool BuildEllipse(DPKHandle object, const Record& record) {
        if (!AreUsable(object, {0, 1, 2, 3, 4, 5})) return false;
        const gp_Pnt2d centre = solver_.Place(object);
        double major = Param(object, 4), minor = Param(object, 5);
        double angle = std::atan2(Param(object, 3), Param(object, 2));
        // Has to come before the angle is used, since swapped radii turn the axis by a quarter.
        // SeparateRadii follows because raising both to the smallest radius can make them equal.
        NormaliseEllipseRadii(major, minor, angle);
        SeparateRadii(minor, major);
        if (record.ends.size() != 2) {
            built_[object] = MakeEllipseArcEdge(centre, major, minor, angle, 0, 2 * pi, solver_.face_);
            return true;
        }
        const gp_Elips2d ellipse(gp_Ax2d(centre, gp_Dir2d(std::cos(angle), std::sin(angle))), major, minor);
        // Taking off the axis angle makes the polar angles relative to the major axis; only then
        // can they become parameters of the ellipse.
        const auto [first, last] = ArcRange(
            record, centre, angle, [&](double polarAngle) { return EllipseParameterAtAngle(ellipse, polarAngle); });
        return Join(object, record, new Geom2d_Ellipse(ellipse), first, last);
    }

    // Where an arc begins and ends, counter-clockwise. Ends on one place make it almost a whole turn.
    template <class Parameter>
    std::pair<double, double> ArcRange(const Record& record, const gp_Pnt2d& centre, double axisAngle,
                                       const Parameter& parameter) const {
        const auto at = [&](DPKHandle end) {
            const gp_XY spoke = solver_.Place(end).XY() - centre.XY();
            return parameter(std::atan2(spoke.Y(), spoke.X()) - axisAngle);
        };
        // atan2 jumps at pi: with first = 3 and last = -3, last goes up by a turn to about 3.283,
        // and the arc is the short piece across the jump.
        double first = at(record.ends[0]), last = at(record.ends[1]);
        // With both ends at angle 1, first becomes 1 + 2e-12. As last is then below it, it goes up
        // by a turn, and the arc covers 2 pi - 2e-12.
        if (solver_.Place(record.ends[0]).Distance(solver_.Place(record.ends[1])) < samePlace) first = last + 2e-12;
        while (last <= first) last += 2 * pi;
        while (last - first > 2 * pi) last -= 2 * pi;
        return {first, last};
    }

    bool Join(DPKHandle object, const Record& record, const Handle(Geom2d_Curve) & curve, double first, double last) {
        built_[object] =
            JoinVertices(curve, first, last, EndVertex(record.ends[0]), EndVertex(record.ends[1]), solver_.face_);
        return true;
    }

    OCDPKSolver& solver_;
    DPKContext context_;
    std::map<DPKHandle, TopoDS_Shape> built_;
};

// Returns 1 on success, also when nothing had moved. On 0, moved_ stays as it was, so the next
// call takes the same objects again.
int OCDPKSolver::ReadBack() {
    Rebuild rebuild(*this);
    if (!rebuild.Run()) return 0;
    rebuild.TakeOver();
    moved_.clear();
    return 1;
}

int OCDPKSolver::GetChangedCount() { return static_cast<int>(changed_.size()); }
DPKHandle OCDPKSolver::GetFirstChanged() {
    changedCursor_ = changed_.begin();
    return HasMoreChanged() ? *changedCursor_ : 0;
}
DPKHandle OCDPKSolver::GetNextChanged() {
    if (HasMoreChanged()) ++changedCursor_;
    return HasMoreChanged() ? *changedCursor_ : 0;
}
// Tells whether the cursor stands on an object, not whether another one follows it.
bool OCDPKSolver::HasMoreChanged() { return changedCursor_ != changed_.end(); }
void OCDPKSolver::ClearChanged() {
    changed_.clear();
    // Clearing has made the old cursor invalid; at the end it can be compared again.
    changedCursor_ = changed_.end();
}
