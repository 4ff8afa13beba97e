#pragma once
// The closed forms: one point or line placed against two known objects, like with ruler and compasses.
//
// Distances of points are given by their size, distances from lines with their sign (positive on the side the normal
// points to), angles from the reference's normal to the new line's normal. Two mirror solutions are told apart by a
// side, 0 or 1; the functions after the constructions read the side off a drawing, so that what was above a line stays
// above it.
//
// Values that miss a solution by no more than the slack get the flat one that lies nearest, so three points on one line
// can be dimensioned. Nothing is written unless the answer is Geo2DPlaced.

#include "solver/core/Geo2D.h"

enum Geo2DResult : int {
    Geo2DPlaced = 0,
    Geo2DNoSolution = 2, // no figure has these values
    Geo2DDegenerate = 3  // the references coincide and leave a direction or a position open
};

// |out p1| = r1, |out p2| = r2. Side 0 lies left of the way from p1 to p2.
Geo2DResult Geo2DPointFromPP(Geo2DPoint* out, const Geo2DPoint* p1, const Geo2DPoint* p2, double r1, double r2,
                             int side, double slack = Geo2DEpsilon);
// |out p| = r, at distance s from the line. Side 0 lies in the direction of the normal turned left.
Geo2DResult Geo2DPointFromPL(Geo2DPoint* out, const Geo2DPoint* p, const Geo2DLine* line, double r, double s, int side,
                             double slack = Geo2DEpsilon);
// At distances s1 and s2 from two lines.
Geo2DResult Geo2DPointFromLL(Geo2DPoint* out, const Geo2DLine* l1, const Geo2DLine* l2, double s1, double s2,
                             double slack = Geo2DEpsilon);
// The line from which p1 lies at distance a and p2 at distance b. Side 0 has the normal left of the way from p1 to p2.
Geo2DResult Geo2DLineFromPP(Geo2DLine* out, const Geo2DPoint* p1, const Geo2DPoint* p2, double a, double b, int side,
                            double slack = Geo2DEpsilon);
// The line whose normal has the given direction and from which p lies at distance a.
void Geo2DLineFromDirection(Geo2DLine* out, const Geo2DPoint* p, const Geo2DDirection* normal, double a);

// The side on which x lies in a drawing.
int Geo2DSideOfPointPP(const Geo2DPoint* x, const Geo2DPoint* p1, const Geo2DPoint* p2);
int Geo2DSideOfPointPL(const Geo2DPoint* x, const Geo2DPoint* p, const Geo2DDirection* normal);
int Geo2DSideOfLinePP(const Geo2DDirection* x, const Geo2DPoint* p1, const Geo2DPoint* p2);
