/*
 * Decides whether a group of objects was carried by one turn and one shift, comparing saved
 * parameters with present ones. Sizes are compared first, then each object with parameters becomes
 * a before-and-after record. One or a few records yield a candidate motion, and the whole group is
 * then tested against it, so a poorly chosen candidate can reject a group but not wave it through.
 * Mirroring can't be expressed as such a motion.
 */
#include "solver/api/rigid_motion_check.h"

#include "solver/api/DPKExtGeoObject.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

struct Vector {
    double x = 0;
    double y = 0;
};
Vector operator+(Vector a, Vector b) { return {a.x + b.x, a.y + b.y}; }
Vector operator-(Vector a, Vector b) { return {a.x - b.x, a.y - b.y}; }
double Dot(Vector a, Vector b) { return a.x * b.x + a.y * b.y; }
double Cross(Vector a, Vector b) { return a.x * b.y - a.y * b.x; }
double Length(Vector a) { return std::hypot(a.x, a.y); }
// Signed angle between -Pi and Pi, positive counterclockwise. The vectors needn't be of unit
// length, since both arguments scale alike: (2, 0) to (0, 3) gives atan2(6, 0), a quarter turn.
double Turn(Vector from, Vector to) { return std::atan2(Cross(from, to), Dot(from, to)); }
// A zero vector becomes the x axis, which avoids dividing by zero.
Vector Unit(Vector a) {
    const double length = Length(a);
    return length > 0 ? Vector{a.x / length, a.y / length} : Vector{1, 0};
}

// A member before and after.
struct Member {
    int32_t kind;
    Vector oldPlace, newPlace;
    Vector oldDirection, newDirection; // of unit length, where there is one

    explicit Member(const DPKExtGeoObject& object) : kind(object.GetKind()) {
        oldPlace = {object.GetSavedParam(0), object.GetSavedParam(1)};
        newPlace = {object.GetParam(0), object.GetParam(1)};
        if (HasDirection()) {
            // Parameters 2 and 3 are a direction only for these kinds; a circle keeps its radius
            // in parameter 2.
            oldDirection = Unit({object.GetSavedParam(2), object.GetSavedParam(3)});
            newDirection = Unit({object.GetParam(2), object.GetParam(3)});
        }
    }
    bool IsPlace() const { return kind == DPK_POINT || kind == DPK_CIRCLE; }
    bool IsLine() const { return kind == DPK_LINE; }
    bool HasFrame() const { return kind == DPK_ELLIPSE || kind == DPK_CURVE; }
    bool HasDirection() const { return IsLine() || HasFrame(); }
};

// Turns by an angle about a pivot, then shifts.
struct Motion {
    double angle;
    Vector pivot;
    Vector shift;

    Vector Turned(Vector v) const {
        const double c = std::cos(angle), s = std::sin(angle);
        return {c * v.x - s * v.y, s * v.x + c * v.y};
    }
    // With a quarter turn about (1, 0) and a shift of (0, 2), the place (2, 0) goes to (1, 1) and
    // then to (1, 3).
    Vector operator()(Vector place) const { return pivot + Turned(place - pivot) + shift; }

    // The member's old place is the pivot, so the member lands exactly on its new place whatever
    // the angle.
    static Motion Of(const Member& member, double angle) {
        return {angle, member.oldPlace, member.newPlace - member.oldPlace};
    }
    static Motion OfFrame(const Member& member) { return Of(member, Turn(member.oldDirection, member.newDirection)); }
};

bool KeepsItsSize(const DPKExtGeoObject& object, double tolerance) {
    const int first = object.GetKind() == DPK_CIRCLE ? 2 : 4;
    // For kinds other than circle and ellipse the range is 4 to 0, so the loop doesn't run and
    // they pass.
    const int last = object.GetKind() == DPK_CIRCLE ? 2 : object.GetKind() == DPK_ELLIPSE ? 5 : 0;
    for (int i = first; i <= last; ++i)
        if (std::abs(object.GetParam(i) - object.GetSavedParam(i)) > tolerance) return false;
    return true;
}

// Crossing p + t * u = q + s * v with v removes s and leaves t. Parallel directions would divide
// by zero, so the caller rules them out before and after the move.
Vector Intersection(Vector p, Vector u, Vector q, Vector v) {
    const double t = Cross(q - p, v) / Cross(u, v);
    return {p.x + t * u.x, p.y + t * u.y};
}

// The motion that the members which fix it best have made; none when these contradict each other.
std::optional<Motion> ReferenceMotion(const std::vector<Member>& members, double linearTolerance,
                                      double angularTolerance) {
    const auto find = [&](auto&& fits) -> const Member* {
        const auto found = std::find_if(members.begin(), members.end(), fits);
        return found == members.end() ? nullptr : &*found;
    };

    if (const Member* frame = find([](const Member& m) { return m.HasFrame(); })) return Motion::OfFrame(*frame);

    const Member* point = find([](const Member& m) { return m.IsPlace(); });
    if (point) {
        // The farthest one gives the angle best.
        const Member* other = point;
        for (const Member& m : members)
            if (m.IsPlace() && Length(m.oldPlace - point->oldPlace) > Length(other->oldPlace - point->oldPlace))
                other = &m;
        if (Length(other->oldPlace - point->oldPlace) > linearTolerance) {
            const Vector before = other->oldPlace - point->oldPlace, after = other->newPlace - point->newPlace;
            // A rigid motion keeps distances, so a pair that moved apart or together settles the
            // answer at once.
            if (std::abs(Length(after) - Length(before)) > linearTolerance) return {};
            return Motion::Of(*point, Turn(before, after));
        }
    }

    const Member* line = find([](const Member& m) { return m.IsLine(); });
    if (point && line) return Motion::Of(*point, Turn(line->oldDirection, line->newDirection));
    if (line) {
        const double angle = Turn(line->oldDirection, line->newDirection);
        // The arcsine ignores which way a line points, so opposite directions count as parallel.
        // Clamping keeps rounding from pushing the sine past 1, where asin gives NaN.
        const Member* crossing = find([&](const Member& m) {
            return m.IsLine() && std::abs(std::asin(std::clamp(Cross(line->oldDirection, m.oldDirection), -1.0, 1.0))) >
                                     angularTolerance;
        });
        // Parallel lines leave the shift along them open; any choice will do, because Follows
        // ignores sliding.
        if (!crossing) return Motion::Of(*line, angle);
        if (std::abs(Cross(line->newDirection, crossing->newDirection)) <= angularTolerance) return {};
        // A line's own place may have slid, but the crossing of two lines can't, so its movement
        // gives the true shift.
        const Vector before =
            Intersection(line->oldPlace, line->oldDirection, crossing->oldPlace, crossing->oldDirection);
        const Vector after =
            Intersection(line->newPlace, line->newDirection, crossing->newPlace, crossing->newDirection);
        return Motion{angle, before, after - before};
    }
    // Places that coincide show no angle, so 0 serves. The list must not be empty here.
    return Motion::Of(members.front(), 0);
}

bool Follows(const Member& member, const Motion& motion, double linearTolerance, double angularTolerance) {
    // For a line only the part of this gap across its direction counts: direction (1, 0) and gap
    // (5, 0.2) give 0.2.
    const Vector off = motion(member.oldPlace) - member.newPlace;
    // A line may slide along itself.
    const double distance = member.IsLine() ? std::abs(Cross(member.newDirection, off)) : Length(off);
    if (distance > linearTolerance) return false;
    return !member.HasDirection() ||
           std::abs(Turn(motion.Turned(member.oldDirection), member.newDirection)) <= angularTolerance;
}

} // namespace

bool DPKMovedRigidly(const std::vector<const DPKExtGeoObject*>& objects, double linearTolerance,
                     double angularTolerance) {
    std::vector<Member> members;
    for (const DPKExtGeoObject* object : objects) {
        if (object->GetParamCount() == 0) continue; // sets, segments and polylines are judged by what they are made of
        if (!KeepsItsSize(*object, linearTolerance)) return false;
        members.emplace_back(*object);
    }
    // With nothing to judge the answer is yes, and ReferenceMotion is spared an empty list.
    if (members.empty()) return true;
    const auto motion = ReferenceMotion(members, linearTolerance, angularTolerance);
    return motion && std::all_of(members.begin(), members.end(), [&](const Member& member) {
               return Follows(member, *motion, linearTolerance, angularTolerance);
           });
}
