// The arcs of a drawing: circles and ellipses on which two points lie, and which touch something.
//
// To the solver these are whole, and their ends may pass each other. Whoever draws an arc sees it vanish there, and
// come back as nearly the whole shape. So each solve, and each step of a drag, that has done this is tried again, and
// keeps such an arc as open as it may get at least.
#pragma once

#include "solver/api/DPKPublicAPI.h"
#include "solver/core/DPKIntDrag.h"

#include <vector>

class DPKExtContext;
class DPKExtGeoObject;

class DPKArcs {
public:
    explicit DPKArcs(const DPKExtContext& context);

    // A solve or a drag begins.
    void Begin();
    // Those that the solve, or the last step, has turned inside out.
    std::vector<DPKIntDrag::Opening> FindTurned() const { return findBelow(-Rounding); }
    // Also those that it has all but made vanish.
    std::vector<DPKIntDrag::Opening> FindLost() const { return findBelow((1 - Rounding) * LeastShare); }

private:
    // Of what an arc was open when the solve or the drag began.
    static constexpr double LeastShare = 0.1, Rounding = 1e-3;
    static constexpr double Flat = 1e-3; // less open than this angle, there is no arc to be seen, and none to be lost

    // From one end to the other as seen from the centre, the short way.
    struct Opening {
        double cross, dot;
        double Angle() const;
    };
    struct Arc {
        const DPKExtGeoObject *shape, *ends[2];
        Opening begun; // when that began
    };

    template <class Param>
    static Opening opening(const Arc& arc, const Param& param);
    std::vector<DPKIntDrag::Opening> findBelow(double share) const;
    static bool isBelow(double share, const Arc& arc);

    std::vector<Arc> arcs_;
};
