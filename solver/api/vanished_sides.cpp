/*
 * Judges a finished solve by comparing the current parameters of lines and points with their saved
 * ones, so the saved ones must still describe the state before it. Three questions are asked in
 * turn, and the first no ends the matter: did a changed line turn much, did the ends of a side
 * fall together, and did a constraint on directions see its lines turn. The answers may come from
 * different lines.
 */
#include "solver/api/vanished_sides.h"

#include "solver/api/DPKExtConstraint.h"
#include "solver/api/DPKExtGeoObject.h"
#include "solver/api/shared_points.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

// Up to half a turn, where a line looks the same.
double TurnOf(const DPKExtGeoObject& line) {
    double dx, dy;
    line.GetDirection(dx, dy);
    const double x = line.GetSavedParam(2), y = line.GetSavedParam(3);
    return std::atan2(x * dy - y * dx, x * dx + y * dy);
}
bool IsMuch(double turn) {
    // In radians, about 3 degrees. Whole multiples of Geo2DPi are taken out first, so a turn close
    // to one counts as little.
    constexpr double little = 0.05;
    return std::abs(std::remainder(turn, Geo2DPi)) > little;
}

// Whether lines were turned, against each other or the axes, by a constraint on their directions.
bool IsAnyDirectionNew(const DPKExtContext& context) {
    const DPKObjectTable& objects = context.Objects();
    for (const int32_t kind :
         {DPK_ANGLE, DPK_ANGLE_OX, DPK_HORIZONTALITY, DPK_VERTICALITY, DPK_PERPENDICULARITY, DPK_PARALLELITY})
        for (DPKHandle handle = objects.First(kind, 0); handle; handle = objects.Next(kind, 0, handle)) {
            // With one line this ends as its own turn, with two as the difference of theirs. Two
            // lines that both turned by 0.3 give 0, so a figure turned as a whole doesn't count;
            // 0.3 and -0.1 give -0.4.
            double turn = 0;
            for (int i = 0; i < objects.Get(handle)->GetRefCount(); ++i)
                if (const DPKHandle line = objects.Get(handle)->GetRef(i); objects.KindOf(line) == DPK_LINE)
                    turn = TurnOf(*objects.GetGeometry(line)) - turn;
            if (IsMuch(turn)) return true;
        }
    return false;
}

bool HaveMet(const DPKExtGeoObject& end, const DPKExtGeoObject& other) {
    constexpr double nearly = 1e-4; // by the way between them before
    const double way = std::hypot(end.GetParam(0) - other.GetParam(0), end.GetParam(1) - other.GetParam(1));
    // Points once 50 apart must now be within 0.005. If they shared a spot before, the strict
    // comparison with 0 fails, so a side that had no length isn't reported.
    return way < nearly * std::hypot(end.GetSavedParam(0) - other.GetSavedParam(0),
                                     end.GetSavedParam(1) - other.GetSavedParam(1));
}

bool IsAnyBetween(const DPKExtGeoObject& end, const DPKExtGeoObject& other) {
    return std::ranges::any_of(end.GetConstraints(), [&](const DPKExtConstraint* constraint) {
        // The two may be referred to in either order. Kind and value don't matter, but a
        // constraint on three objects doesn't count.
        return constraint->GetRefCount() == 2 &&
               (constraint->GetRef(0) == other.GetHandle() || constraint->GetRef(1) == other.GetHandle());
    });
}

bool IsGone(const DPKExtContext& context, const DPKExtGeoObject& line) {
    const std::vector<const DPKExtGeoObject*> ends = DPKFindMeeting(context, line);
    // The count comes first, since the tests after it need both ends.
    if (ends.size() != 2 || !HaveMet(*ends[0], *ends[1]) || IsAnyBetween(*ends[0], *ends[1])) return false;
    const auto here = DPKFindMeeting(context, *ends[0]), there = DPKFindMeeting(context, *ends[1]);
    // The line itself is among the objects found at each end, hence more than 1. An end pair that
    // shares another object is left out: two points on the same two crossing lines have to meet.
    return here.size() > 1 && there.size() > 1 && std::ranges::none_of(here, [&](const DPKExtGeoObject* other) {
               return other != &line && std::ranges::find(there, other) != there.end();
           });
}

} // namespace

bool DPKIsAnySideGone(const DPKExtContext& context) {
    if (!context.WasEverSolved()) return false; // sides may as well be drawn the wrong way
    const auto isAnyLine = [&](uint32_t state, const auto& is) {
        const DPKObjectTable& objects = context.Objects();
        DPKHandle line = objects.First(DPK_LINE, state);
        while (line && !is(*objects.GetGeometry(line))) line = objects.Next(DPK_LINE, state, line);
        return line != 0;
    };
    // The first walk visits only changed lines, so the search for meeting objects, done line by
    // line, starts only after a real turn.
    return isAnyLine(DPK_STATE_CHANGED, [](const DPKExtGeoObject& line) { return IsMuch(TurnOf(line)); }) &&
           isAnyLine(0, [&](const DPKExtGeoObject& line) { return IsGone(context, line); }) &&
           IsAnyDirectionNew(context);
}
