#include "sketch/app/SolverDrag.h"

#include "sketch/adapter/shapes.h"

#include <utility>

SolverDrag::SolverDrag(const SketchSolver& solver, const TopoDS_Face& face, Step step)
    : solver_(solver), face_(face), step_(std::move(step)) {}

void SolverDrag::Begin(std::vector<DPKHandle> objects, const gp_XY& pointer) {
    objects_ = std::move(objects);
    held_ = pointer;
    gripOffset_ = {0, 0};
    gripOffset_ = held_ - Grip().value_or(held_);
}

// Where a point or circle dragged alone is held now. Constraints may keep it away from the pointer; counted from here,
// the next step brings it as near as they let it. Several objects go by as much as the pointer goes.
std::optional<gp_XY> SolverDrag::Grip() const {
    if (objects_.size() != 1) return {};
    const TopoDS_Shape* shape = solver_.GetAdapter().FindShape(objects_.front());
    const std::optional<gp_Pnt2d> centre = shape ? FindCentre(*shape, face_) : std::nullopt;
    if (!centre) return {};
    return centre->XY() + gripOffset_;
}

SolverDrag::Ending SolverDrag::MoveTo(const gp_XY& pointer) {
    pointer_ = pointer;
    if (isStepping_) return Ending::None;
    isStepping_ = true;
    while (pointer_ && ending_ != Ending::Stop) {
        const gp_XY target = *std::exchange(pointer_, {});
        const gp_XY way = target - held_;
        // The way of a failed step is made up for with the next one.
        if (way.Modulus() > 0 && step_(objects_, way)) held_ = Grip().value_or(target);
    }
    isStepping_ = false;
    return std::exchange(ending_, Ending::None);
}

bool SolverDrag::CanEnd(Ending ending) {
    if (isStepping_) ending_ = ending;
    return !isStepping_;
}
