#pragma once
// A drag under constraints: the solver brings what the mouse holds after the pointer, one step at a time. While it
// works on a step, the newest place of the pointer waits for the next one; so does a release or a stop.

#include "sketch/app/SketchSolver.h"

#include <gp_XY.hxx>

#include <functional>
#include <optional>
#include <vector>

class SolverDrag {
public:
    // Moves the objects by as much as the constraints let them, and shows it. False: nothing moved.
    using Step = std::function<bool(const std::vector<DPKHandle>& objects, const gp_XY& way)>;
    enum class Ending { None, Release, Stop };

    SolverDrag(const SketchSolver& solver, const TopoDS_Face& face, Step step);

    // The objects that the mouse holds, and where.
    void Begin(std::vector<DPKHandle> objects, const gp_XY& pointer);
    // Answers the ending that came meanwhile, for the caller to carry out.
    Ending MoveTo(const gp_XY& pointer);
    // False: the solver is at work, and MoveTo will answer it.
    bool End() { return CanEnd(Ending::Release); }
    bool Stop() { return CanEnd(Ending::Stop); }

private:
    bool CanEnd(Ending ending);
    std::optional<gp_XY> Grip() const;

    const SketchSolver& solver_;
    const TopoDS_Face face_;
    const Step step_;
    std::vector<DPKHandle> objects_;
    gp_XY held_;                   // where the pointer holds them
    gp_XY gripOffset_;             // from a point or centre dragged alone to there
    std::optional<gp_XY> pointer_; // where they have to go next
    bool isStepping_ = false;
    Ending ending_ = Ending::None;
};
