/*
 * Appends points and lines to parallel arrays whose common index is the object's number, and
 * measures by how much given places miss a constraint.
 */
#include "solver/core/DPKGCFigure.h"

int DPKGCFigure::AddPoint(double x, double y) {
    isLine.push_back(0);
    drawn.push_back(Geo2DPoint{x, y});
    return ObjectCount() - 1;
}

int DPKGCFigure::AddLine(const Geo2DLine& line) {
    isLine.push_back(1);
    drawn.push_back(line);
    return ObjectCount() - 1;
}

double DPKGCFigure::Residual(const Constraint& constraint, const DPKPlace& a, const DPKPlace& b) {
    switch (constraint.relation) {
    case Relation::PointsDistance:
        // This distance is never negative, so the sign of the value is dropped; the distance to a
        // line keeps its side.
        return Geo2DPointsDistance(&a.point, &b.point) - std::abs(constraint.value);
    case Relation::PointLineDistance:
        return Geo2DPointLineDistance(&a.point, &b.line) - constraint.value;
    case Relation::LinesAngle:
        return Geo2DFoldAngle(Geo2DDirectionsAngle(&a.line, &b.line) - constraint.value);
    }
    return 0;
}
