#pragma once
// New arcs for edges of which one end was moved.
//
// Circles and ellipses move their centre, and grow only when they must; parabolas and hyperbolas keep their shape and
// turn about the fixed end. The conic is read and written: a drag goes on from the conic that its last step left.

#include "sketch/adapter/shapes.h"

#include <array>

// The ends of an arc in their order. The moving one is at its new place already.
using ArcEnds = std::array<gp_Pnt2d, 2>;

// b - a, folded into one turn.
double AngleDifference(double a, double b);

TopoDS_Edge RefitCircularArc(gp_Circ2d& circle, const ArcEnds& ends, const TopoDS_Face& face);
TopoDS_Edge RefitEllipticArc(gp_Elips2d& ellipse, const ArcEnds& ends, const TopoDS_Face& face);
TopoDS_Edge RefitParabolicArc(gp_Parab2d& parabola, const ArcEnds& ends, int fixed, int moving,
                              const TopoDS_Face& face);
TopoDS_Edge RefitHyperbolicArc(gp_Hypr2d& hyperbola, const ArcEnds& ends, int fixed, int moving,
                               const TopoDS_Face& face);
