// The arcs of a drawing: circles and ellipses on which two points lie, and which touch something.
//
// To the solver these are whole, and their ends may pass each other. Whoever draws an arc sees it vanish there, and
// come back as nearly the whole shape. So a drag asks after each step whether that has happened, and from then on keeps
// such an arc as open as it may get at least.
#pragma once

#include "solver/api/DPKPublicAPI.h"
#include "solver/core/DPKIntDrag.h"

#include <vector>

class DPKExtContext;
class DPKExtGeoObject;

class DPKArcs {
public:
    explicit DPKArcs(const DPKExtContext& context);

    // A drag begins.
    void Begin();
    // Those that the last step has turned inside out, or all but made vanish.
    std::vector<DPKIntDrag::Opening> FindLost() const;

private:
    // From one end to the other as seen from the centre, the short way.
    struct Opening {
        double cross, dot;
        double Angle() const;
    };
    struct Arc {
        const DPKExtGeoObject *shape, *ends[2];
        Opening begun; // when the drag began
    };

    template <class Param>
    static Opening opening(const Arc& arc, const Param& param);
    static bool isLost(const Arc& arc);

    std::vector<Arc> arcs_;
};
