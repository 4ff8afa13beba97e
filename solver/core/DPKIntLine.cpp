/*
 * Describes an endless line by its unit normal and its offset d, so that cos * x + sin * y = d,
 * and carries it into numerical problems and back. Its three unknowns stand in the order sin, cos,
 * d, which SetStartValues, GetProblemValues and SetTarget all have to keep.
 */
#include "solver/core/DPKIntLine.h"

#include "solver/core/DPKCluster.h"

Geo2DPoint DPKIntLine::DrawnAt() const {
    // The distance has a sign, so subtracting it along the normal leads back to the line from
    // either side. For the line x = 5 drawn at (8, 3) it is 3, which gives (5, 3).
    const double off = Geo2DPointLineDistance(&drawnAt_, &Place());
    return {drawnAt_.x - off * Place().cos, drawnAt_.y - off * Place().sin};
}

bool DPKIntLine::FollowEnds(const Geo2DPoint& from, const Geo2DPoint& to, double tolerance) {
    const auto isOnLine = [&](const Geo2DPoint& point) {
        return std::abs(Geo2DPointLineDistance(&point, &Place())) <= tolerance;
    };
    const double length = Geo2DPointsDistance(&from, &to);
    // Points this close give no usable direction, and the division by their distance below relies
    // on this exit.
    if (length <= tolerance || (isOnLine(from) && isOnLine(to))) return false;
    Geo2DDirection normal{(from.y - to.y) / length, (to.x - from.x) / length};
    // Keeps the sense of the old normal, so that signed distances from the line don't change
    // sides. From (0, 0) to (4, 0) the normal is (0, 1); if it was (0, -1) before, it is turned
    // round.
    if (normal.cos * Place().cos + normal.sin * Place().sin < 0) normal = {-normal.cos, -normal.sin};
    SetValues(Geo2DLine{normal, normal.cos * from.x + normal.sin * from.y});
    NotifyChanged();
    return true;
}

void DPKIntLine::Transform(DPKValues* values, const Geo2DMotion& motion) const {
    Geo2DApplyToLine(&values->line, &motion);
}

void DPKIntLine::DeclareVariables(DPKNumericProblem* problem, const DPKValues& start, bool fixed) {
    declare(problem, start, fixed);
    if (!fixed) problem->AddLine(ProblemIndices(), DrawnAt().x, DrawnAt().y);
}

void DPKIntLine::SetStartValues(DPKNumericProblem* problem, const DPKValues& start) const {
    setStart(problem, {start.line.sin, start.line.cos, start.line.d});
}

void DPKIntLine::AddToProblem(DPKNumericProblem* problem, const DPKValues& values, const DPKCluster& frame) const {
    const Geo2DLine& line = values.line;
    problem->AddLinePlacement(ProblemIndices(), line.cos, line.sin, line.d, frame.ProblemIndices());
}

// The solver holds the normal's length to its precision only.
DPKValues DPKIntLine::GetProblemValues(const DPKNumericProblem& problem) const {
    const double sin = problem.Solution(firstIndex_), cos = problem.Solution(firstIndex_ + 1);
    const double length = std::hypot(cos, sin);
    // Written as a negation so that a length that isn't a number ends here too. The line's own
    // values stand in then.
    if (!(length > Geo2DEpsilon)) return values_;
    Geo2DLine line;
    line.cos = cos / length;
    line.sin = sin / length;
    // d is divided by the same length, or the line would shift: cos 1.001 and d 5.005 become 1 and
    // 5.
    line.d = problem.Solution(firstIndex_ + 2) / length;
    return line;
}

void DPKIntLine::SetTarget(DPKNumericProblem* problem, const DPKValues& target) const {
    problem->SetTarget(firstIndex_, target.line.sin);
    problem->SetTarget(firstIndex_ + 1, target.line.cos);
    problem->SetTarget(firstIndex_ + 2, target.line.d);
}
