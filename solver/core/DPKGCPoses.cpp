/*
 * Finds poses at which bodies fulfil their distance constraints, by Newton iteration. The caller
 * clears, adds the bodies, then the constraints that name them by number, and calls Solve. Solve
 * numbers the unknowns once and then repeats three steps: linearise turns the present poses into
 * residuals and scaled derivatives, findStep solves for a step, and move unscales and applies it.
 * Bodies of one turn group share a single unknown for their turn.
 */
#include "solver/core/DPKGCPoses.h"

#include <algorithm>
#include <cmath>
#include <functional>

namespace {

constexpr int MaxIterations = 40;
constexpr int Patience = 8;         // iterations without progress: the constraints contradict each other
constexpr double LargestTurn = 0.8; // of one step: linear steps say nothing about larger ones
// Up to here a dense solve also finds the rank; above, a sparse one is used that doesn't.
constexpr int LargestDense = 40;    // unknowns

// Writes normal for a line and leaves it alone for a point; between two points linearise works it
// out itself.
Geo2DPoint pointOf(const DPKPlace& value, bool isLine, const Geo2DMotion& pose, Geo2DDirection& normal) {
    if (!isLine) {
        Geo2DPoint point = value.point;
        return *Geo2DApplyToPoint(&point, &pose);
    }
    // A line is followed by the point on it that lies nearest to the origin of its body's frame.
    Geo2DPoint foot{value.line.cos * value.line.d, value.line.sin * value.line.d};
    normal = {value.line.cos * pose.cos - value.line.sin * pose.sin,
              value.line.sin * pose.cos + value.line.cos * pose.sin};
    return *Geo2DApplyToPoint(&foot, &pose);
}

} // namespace

void DPKGCPoses::Clear() {
    bodies_.clear();
    rows_.clear();
}

int DPKGCPoses::AddBody(const Body& body) {
    bodies_.push_back(body);
    return static_cast<int>(bodies_.size()) - 1;
}

void DPKGCPoses::AddConstraint(DPKGCFigure::Relation relation, double value, int bodyA, const DPKPlace& a, int bodyB,
                               const DPKPlace& b) {
    rows_.push_back({relation, value, {bodyA, bodyB}, {a, b}});
}

bool DPKGCPoses::Solve() {
    numberColumns();
    double size = 1;
    for (const Body& body : bodies_) size = std::max({size, std::abs(body.centre.x), std::abs(body.centre.y)});
    // Rounding grows with the coordinates, and the limits with it: a centre at 1000 makes them
    // 1e-12 and 1e-7.
    const double exact = 1e-15 * size, enough = 1e-10 * size;

    double last = INFINITY, best = INFINITY;
    for (int iteration = 0, bestIteration = 0; iteration < MaxIterations; ++iteration) {
        const double worst = linearise(true);
        if (!std::isfinite(worst)) return false;
        // A gain of less than a tenth isn't progress, so creeping towards a residual that can't
        // vanish ends by Patience.
        if (worst < 0.9 * best) {
            best = worst;
            bestIteration = iteration;
        }
        if (iteration - bestIteration > Patience) return false;
        // Go on as long as it pays: the last steps cost little and take rounding out.
        const bool isDone = worst <= exact || (worst <= enough && worst > 0.3 * last);
        // In the last round the step isn't applied: the solve is there for the rank at the final
        // poses.
        if (!isDone || columnCount_ <= LargestDense) findStep(); // a small one tells the rank
        if (isDone) return true;
        last = worst;
        move();
    }
    return false;
}

void DPKGCPoses::numberColumns() {
    int groups = 0;
    for (const Body& body : bodies_) groups = std::max(groups, body.turnGroup + 1);
    std::vector<double> inertia(groups, 0.0);
    shiftColumn_.clear();
    scale_.clear();
    for (const Body& body : bodies_) {
        // A held base, a free part and a lone line, the latter two in turn group 0, get no column,
        // columns 0 and 1, and column 2. Their common turn follows as column 3.
        const int columns = body.freedom == Held ? 0 : body.freedom == AlongNormal ? 1 : 2;
        shiftColumn_.push_back(columns ? static_cast<int>(scale_.size()) : -1);
        // A weight of 4 gives the scale 0.5, so a unit of the solved step moves the body half as
        // far as one of weight 1. The floor keeps the scale at 1000 or below.
        scale_.insert(scale_.end(), columns, 1 / std::sqrt(std::max(1e-6, body.weight)));
        if (body.turnGroup >= 0) inertia[body.turnGroup] += body.inertia;
    }
    turnColumn_.resize(groups);
    for (int group = 0; group < groups; ++group) {
        turnColumn_[group] = static_cast<int>(scale_.size());
        scale_.push_back(1 / std::sqrt(std::max(1e-6, inertia[group])));
    }
    columnCount_ = static_cast<int>(scale_.size());
    rank_ = std::min(static_cast<int>(rows_.size()), columnCount_); // of what is so large that it was counted before
}

// The residuals and their derivatives by every column, scaled. Answers the largest residual.
double DPKGCPoses::linearise(bool withDerivatives) {
    // The entries of row i run from entryStart_[i] to entryStart_[i + 1]. A column can occur twice
    // in a row, when both ends turn with the same group, so the solvers must add up.
    entries_.clear();
    entryStart_.assign(1, 0);
    residuals_.clear();
    double worst = 0;
    for (const Row& row : rows_) {
        const bool toLine = row.relation == DPKGCFigure::Relation::PointLineDistance;
        Geo2DDirection normal;
        const Body& bodyA = bodies_[row.bodies[0]];
        const Body& bodyB = bodies_[row.bodies[1]];
        const Geo2DPoint a = pointOf(row.ends[0], false, bodyA.pose, normal);
        const Geo2DPoint b = pointOf(row.ends[1], toLine, bodyB.pose, normal);
        const double dx = a.x - b.x, dy = a.y - b.y;

        double residual;
        if (toLine) {
            residual = normal.cos * dx + normal.sin * dy - row.value;
        } else {
            const double length = std::hypot(dx, dy);
            residual = length - std::abs(row.value);
            if (length > Geo2DEpsilon) normal = {dx / length, dy / length};
        }
        residuals_.push_back(residual);
        // std::max would drop a NaN here. Once infinite, worst stays so, and Solve gives up.
        worst = std::isfinite(residual) ? std::max(worst, std::abs(residual)) : INFINITY;
        if (!withDerivatives) continue;

        const auto add = [&](int column, double value) { entries_.push_back({column, value * scale_[column]}); };
        for (int side = 0; side < 2; ++side) {
            const Body& body = side ? bodyB : bodyA;
            const Geo2DPoint& end = side ? b : a;
            const double sign = side ? -1 : 1;
            if (body.freedom == Free) {
                add(shiftColumn_[row.bodies[side]], sign * normal.cos);
                add(shiftColumn_[row.bodies[side]] + 1, sign * normal.sin);
            } else if (body.freedom == AlongNormal) {
                // A line that moves one unit along its normal lowers the signed distance by one.
                add(shiftColumn_[row.bodies[side]], -1);
            }
            if (body.turnGroup < 0) continue;
            // A turn moves the end at right angles to its way from the centre, and the share along
            // the normal counts: way (2, 0) and normal (0, 1) give 2.
            double turn = sign * (normal.sin * (end.x - body.centre.x) - normal.cos * (end.y - body.centre.y));
            if (side == 1 && toLine) turn += normal.cos * dy - normal.sin * dx; // the normal turns too
            add(turnColumn_[body.turnGroup], turn);
        }
        entryStart_.push_back(static_cast<int>(entries_.size()));
    }
    return worst;
}

void DPKGCPoses::findStep() {
    step_.assign(columnCount_, 0.0);
    if (columnCount_ == 0) return;
    if (columnCount_ <= LargestDense)
        findSmallStep();
    else
        findLargeStep();
}

// Sparse, and without looking for dependent constraints.
void DPKGCPoses::findLargeStep() {
    sparseRows_.Clear(columnCount_);
    for (std::size_t row = 0; row < rows_.size(); ++row) {
        for (int i = entryStart_[row]; i < entryStart_[row + 1]; ++i) {
            // The search starts at the entries of this row, so equal columns of earlier rows
            // aren't mixed in.
            const auto first = sparseRows_.column.begin() + sparseRows_.starts.back();
            const auto known = std::find(first, sparseRows_.column.end(), entries_[i].column);
            if (known != sparseRows_.column.end()) {
                sparseRows_.value[known - sparseRows_.column.begin()] += entries_[i].value;
                continue;
            }
            sparseRows_.column.push_back(entries_[i].column);
            sparseRows_.value.push_back(entries_[i].value);
        }
        sparseRows_.starts.push_back(static_cast<int>(sparseRows_.column.size()));
    }
    missing_.resize(rows_.size());
    std::transform(residuals_.begin(), residuals_.end(), missing_.begin(), std::negate<>());
    // After a failure the poses stay as they are, and the missing progress makes Solve give up in
    // the end.
    if (!stepSolver_.Solve(sparseRows_, missing_, nullptr, step_)) step_.assign(columnCount_, 0.0);
}

void DPKGCPoses::findSmallStep() {
    shortestStep_.Begin(static_cast<int>(rows_.size()), columnCount_);
    for (int row = 0; row < static_cast<int>(rows_.size()); ++row)
        for (int i = entryStart_[row]; i < entryStart_[row + 1]; ++i)
            shortestStep_.Factor(row, entries_[i].column) += entries_[i].value;
    // Replaces the full rank that numberColumns assumed.
    rank_ = shortestStep_.Solve(residuals_, step_);
}

void DPKGCPoses::move() {
    for (int column = 0; column < columnCount_; ++column) step_[column] *= scale_[column];
    for (std::size_t i = 0; i < bodies_.size(); ++i) {
        Body& body = bodies_[i];
        // The limit applies to the shared unknown, so all bodies of a group still turn by the same
        // angle.
        const double turn =
            body.turnGroup < 0 ? 0 : std::clamp(step_[turnColumn_[body.turnGroup]], -LargestTurn, LargestTurn);
        Geo2DPoint shift;
        if (body.freedom == Free) {
            shift = {step_[shiftColumn_[i]], step_[shiftColumn_[i] + 1]};
        } else if (body.freedom == AlongNormal) {
            const double along = step_[shiftColumn_[i]];
            // The normal is kept in the body's own frame and is turned by the present pose to give
            // the shift in the common one.
            shift = {along * (body.normal.cos * body.pose.cos - body.normal.sin * body.pose.sin),
                     along * (body.normal.sin * body.pose.cos + body.normal.cos * body.pose.sin)};
        }
        const double c = std::cos(turn), s = std::sin(turn);
        // Turns about the centre, then shifts: the translation is centre - R * centre + shift, so
        // the turn alone leaves the centre in place. The centre then has to follow the shift, as
        // linearise measures its levers from there.
        const Geo2DMotion motion{body.centre.x - c * body.centre.x + s * body.centre.y + shift.x,
                                 body.centre.y - s * body.centre.x - c * body.centre.y + shift.y, c, s};
        Geo2DComposeMotion(&body.pose, &motion);
        body.centre.x += shift.x;
        body.centre.y += shift.y;
    }
}
