/*
 * Finds the circles and ellipses that are seen as arcs, and tells which of them a solve or a drag
 * step has closed or turned inside out. The constructor fixes the list of arcs, Begin stores how
 * far each is open, and findBelow compares this with the saved and the present parameters. Begin
 * has to run before a search: until then the stored opening is zero, which counts as flat, and
 * nothing is reported.
 */
#include "solver/api/DPKArcs.h"

#include "solver/api/DPKExtConstraint.h"
#include "solver/api/DPKExtGeoObject.h"
#include "solver/core/DPKIntPoint.h"

#include <algorithm>
#include <cmath>

DPKArcs::DPKArcs(const DPKExtContext& context) {
    for (const int32_t kind : {DPK_CIRCLE, DPK_ELLIPSE})
        for (DPKHandle handle = context.Objects().First(kind, 0); handle;
             handle = context.Objects().Next(kind, 0, handle)) {
            const DPKExtGeoObject& shape = *context.GetGeoObject(handle);
            Arc arc{&shape, {}, {}};
            int points = 0;
            bool touches = false;
            for (const DPKExtConstraint* constraint : shape.GetConstraints()) {
                touches |= constraint->GetKind() == DPK_TANGENCY;
                if (constraint->GetKind() != DPK_INCIDENCE) continue;
                // Points after the second are counted but not stored, so a shape with three points
                // on it fails the test for exactly two below. A point that is incident twice
                // counts twice.
                for (int i = 0; i < constraint->GetRefCount(); ++i)
                    if (const DPKExtGeoObject* point = context.GetGeoObject(constraint->GetRef(i));
                        point && point->GetKind() == DPK_POINT && points++ < 2)
                        arc.ends[points - 1] = point;
            }
            if (touches && points == 2) arcs_.push_back(arc);
        }
}

double DPKArcs::Opening::Angle() const { return std::atan2(cross, dot); }

template <class Param>
DPKArcs::Opening DPKArcs::opening(const Arc& arc, const Param& param) {
    // With the centre at (0, 0) and ends at (1, 0) and (0, 1), cross is 1 and dot is 0, so the
    // angle is a quarter turn. Swapping the ends changes its sign.
    const double x = param(*arc.shape, 0), y = param(*arc.shape, 1);
    const double ax = param(*arc.ends[0], 0) - x, ay = param(*arc.ends[0], 1) - y;
    const double bx = param(*arc.ends[1], 0) - x, by = param(*arc.ends[1], 1) - y;
    return {ax * by - ay * bx, ax * bx + ay * by};
}

void DPKArcs::Begin() {
    for (Arc& arc : arcs_)
        arc.begun = opening(arc, [](const DPKExtGeoObject& part, int i) { return part.GetParam(i); });
}

std::vector<DPKIntDrag::Opening> DPKArcs::findBelow(double share) const {
    std::vector<DPKIntDrag::Opening> lost;
    const auto pointOf = [](const DPKExtGeoObject* part) { return part->GetIntPoint()->Representative(); };
    for (const Arc& arc : arcs_) {
        if (!isBelow(share, arc)) continue;
        const auto& [from, to] = arc.ends;
        const double size = std::hypot(from->GetSavedParam(0) - arc.shape->GetSavedParam(0),
                                       from->GetSavedParam(1) - arc.shape->GetSavedParam(1));
        lost.push_back({pointOf(arc.shape), pointOf(from), pointOf(to), LeastShare * arc.begun.Angle(), size});
    }
    return lost;
}

bool DPKArcs::isBelow(double share, const Arc& arc) {
    const DPKExtGeoObject* const parts[] = {arc.shape, arc.ends[0], arc.ends[1]};
    if (std::none_of(std::begin(parts), std::end(parts),
                     [](const DPKExtGeoObject* part) { return part->GetState() & DPK_STATE_CHANGED; }))
        return false;
    const Opening then = opening(arc, [](const DPKExtGeoObject& part, int i) { return part.GetSavedParam(i); });
    const Opening reached = opening(arc, [](const DPKExtGeoObject& part, int i) { return part.GetParam(i); });
    // Nearly all are open to the same side as before, by more than a tenth of half a turn: no angles are needed there.
    if (reached.cross * then.cross > 0 && std::abs(reached.cross) > reached.dot / 3) return false;

    // One that was opened by more than half a turn may close on the other side: that is its way home.
    constexpr double halfATurn = 3.14159265358979323846;
    const double begun = arc.begun.Angle(), before = then.Angle(), now = reached.Angle();
    // Multiplying by begun lets one comparison serve arcs of both signs. With begun at -1, now at
    // -0.05 and a share of 0.0999, 0.05 is less than 0.0999 and the arc is lost. With the share of
    // -0.001, now must have passed zero to count.
    return std::abs(begun) > Flat && before * begun > 0 && std::abs(now - before) < halfATurn &&
           now * begun < share * begun * begun;
}
