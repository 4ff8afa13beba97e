#include "sketch/adapter/arc_refits.h"

#include <ElCLib.hxx>
#include <Geom2dAPI_InterCurveCurve.hxx>
#include <Geom2d_Circle.hxx>
#include <Geom2d_Ellipse.hxx>
#include <Geom2d_Hyperbola.hxx>
#include <Geom2d_Parabola.hxx>

#include <algorithm>
#include <optional>

namespace {

Handle(Geom2d_Curve) ToCurve(const gp_Elips2d& ellipse) { return new Geom2d_Ellipse(ellipse); }
Handle(Geom2d_Curve) ToCurve(const gp_Parab2d& parabola) { return new Geom2d_Parabola(parabola); }
Handle(Geom2d_Curve) ToCurve(const gp_Hypr2d& hyperbola) { return new Geom2d_Hyperbola(hyperbola); }

// The point by which turned conics are told apart.
gp_Pnt2d Mark(const gp_Elips2d& ellipse) { return ellipse.Location(); }
gp_Pnt2d Mark(const gp_Parab2d& parabola) { return parabola.Focus(); }
gp_Pnt2d Mark(const gp_Hypr2d& hyperbola) { return hyperbola.Focus1(); }

gp_Dir2d Towards(const gp_Pnt2d& from, const gp_Pnt2d& to) { return gp_Dir2d(to.XY() - from.XY()); }

// Turns the conic about a point on it until it passes through the target: each point of the conic that is as far from
// the pivot as the target could land there. The turn that leaves the conic nearest to the reference wins.
template <class Conic>
std::optional<Conic> RotateOntoPoint(const Conic& conic, const gp_Pnt2d& pivot, const gp_Pnt2d& target,
                                     const gp_Pnt2d& reference) {
    const Handle(Geom2d_Curve) reach = new Geom2d_Circle(gp_Ax2d(pivot, gp::DX2d()), pivot.Distance(target));
    const Geom2dAPI_InterCurveCurve crossings(reach, ToCurve(conic), 1e-6);
    std::optional<Conic> best;
    for (int i = 1; i <= crossings.NbPoints(); ++i) {
        const double angle = Towards(pivot, crossings.Point(i)).Angle(Towards(pivot, target));
        const Conic turned = conic.Rotated(pivot, angle);
        if (!best || Mark(turned).Distance(reference) < Mark(*best).Distance(reference)) best = turned;
    }
    return best;
}

struct Crossings {
    bool majorAxis; // somewhere between the two points
    double beyond;  // how far from the first point the line leaves the ellipse behind the second; 0: it doesn't
};

// Where the line from one point through another crosses the ellipse and its major axis.
Crossings Cross(const gp_Elips2d& ellipse, const gp_Pnt2d& from, const gp_Pnt2d& through) {
    const gp_XY x = ellipse.XAxis().Direction().XY(), y(-x.Y(), x.X());
    const gp_XY start = from.XY() - ellipse.Location().XY();
    const gp_XY along = Towards(from, through).XY();
    const double length = from.Distance(through);
    const double x0 = start.Dot(x), y0 = start.Dot(y), dx = along.Dot(x), dy = along.Dot(y);

    const double atAxis = dy == 0 ? 0 : -y0 / dy;
    Crossings result{atAxis > 0 && atAxis < length, 0};
    const double a2 = ellipse.MajorRadius() * ellipse.MajorRadius(), b2 = ellipse.MinorRadius() * ellipse.MinorRadius();
    const double square = dx * dx / a2 + dy * dy / b2;
    const double half = x0 * dx / a2 + y0 * dy / b2;
    const double rest = x0 * x0 / a2 + y0 * y0 / b2 - 1;
    const double root = half * half - square * rest;
    if (root < 0) return result;
    const double last = (-half + std::sqrt(root)) / square;
    if (last > length) result.beyond = last;
    return result;
}

// Both ends become apexes of the ellipse.
gp_Elips2d StretchBetween(gp_Elips2d ellipse, const gp_Pnt2d& fixed, const gp_Pnt2d& moving, const gp_Pnt2d& nearApex,
                          const gp_Pnt2d& farApex) {
    ellipse.Translate(nearApex, moving);
    ellipse.Rotate(moving, Towards(nearApex, farApex).Angle(Towards(moving, fixed)));
    ellipse.Scale(moving, fixed.Distance(moving) / nearApex.Distance(farApex));
    return ellipse;
}

// A drag that stretched the ellipse leaves it with its old radii, beside the fixed end.
void BringBackOnto(const gp_Pnt2d& end, gp_Elips2d& ellipse) {
    if (ElCLib::Value(ElCLib::Parameter(ellipse, end), ellipse).Distance(end) < 1e-6) return;
    const gp_Pnt2d apexes[] = {ElCLib::Value(0, ellipse), ElCLib::Value(pi, ellipse)};
    ellipse.Translate(apexes[end.Distance(apexes[1]) < end.Distance(apexes[0])], end);
}

TopoDS_Edge ArcOf(const gp_Elips2d& ellipse, const ArcEnds& ends, const TopoDS_Face& face) {
    return MakeEllipseArcEdge(ellipse.Location(), ellipse.MajorRadius(), ellipse.MinorRadius(),
                              gp::DX2d().Angle(ellipse.XAxis().Direction()), ElCLib::Parameter(ellipse, ends[0]),
                              ElCLib::Parameter(ellipse, ends[1]), face);
}

} // namespace

double AngleDifference(double a, double b) {
    double difference = b - a;
    while (difference > 2 * pi) difference -= 2 * pi;
    while (difference < 0) difference += 2 * pi;
    return difference;
}

TopoDS_Edge RefitCircularArc(gp_Circ2d& circle, const ArcEnds& ends, const TopoDS_Face& face) {
    const double chord = ends[0].Distance(ends[1]);
    const gp_Pnt2d middle((ends[0].XY() + ends[1].XY()) / 2);
    double radius = circle.Radius();
    gp_Pnt2d centre = circle.Location();
    if (chord >= 2 * radius) {
        centre = middle;
        radius = chord / 2;
    } else if (chord > samePlace) {
        // On the perpendicular bisector, on the side where it was.
        const gp_XY along = Towards(ends[0], ends[1]).XY();
        const gp_XY across(-along.Y(), along.X());
        const double before = (centre.XY() - middle.XY()).Dot(across);
        const double height = std::sqrt(radius * radius - chord * chord / 4);
        centre = middle.XY() + across * (before >= 0 ? height : -height);
    }
    circle.SetLocation(centre);
    const gp_Circ2d fitted(gp_Ax2d(centre, gp::DX2d()), radius);
    return MakeCircleEdge(centre, radius, ElCLib::Parameter(fitted, ends[0]), ElCLib::Parameter(fitted, ends[1]), face);
}

TopoDS_Edge RefitEllipticArc(gp_Elips2d& ellipse, const ArcEnds& ends, int fixed, int moving, const TopoDS_Face& face) {
    const gp_Pnt2d pf = ends[fixed], pm = ends[moving];
    const double chord = pf.Distance(pm);
    BringBackOnto(pf, ellipse);
    const gp_Pnt2d centre = ellipse.Location();
    const gp_XY halfAxis = ellipse.XAxis().Direction().XY() * ellipse.MajorRadius();
    gp_Pnt2d nearApex(centre.XY() - halfAxis), farApex(centre.XY() + halfAxis);
    if (pm.Distance(farApex) < pm.Distance(nearApex)) std::swap(nearApex, farApex);

    gp_Elips2d fitted = ellipse;
    if (2 * ellipse.MajorRadius() < chord) {
        fitted = StretchBetween(ellipse, pf, pm, nearApex, farApex);
    } else if (chord >= samePlace) {
        if (pf.Distance(nearApex) < pm.Distance(nearApex)) std::swap(nearApex, farApex);
        std::optional<gp_Elips2d> turned;
        if (chord > pf.Distance(nearApex)) {
            turned = RotateOntoPoint(ellipse.Translated(nearApex, pm), pm, pf, centre);
        } else {
            const Crossings crossings = Cross(ellipse, pf, pm);
            if (2 * ellipse.MinorRadius() > chord && crossings.majorAxis && crossings.beyond > 0)
                // The drag goes on from the ellipse as it was.
                return ArcOf(ellipse.Scaled(pf, chord / crossings.beyond), ends, face);
            turned = RotateOntoPoint(ellipse, pf, pm, centre);
        }
        fitted = turned ? *turned : StretchBetween(ellipse, pf, pm, nearApex, farApex);
    }
    ellipse.Rotate(centre, ellipse.XAxis().Direction().Angle(fitted.XAxis().Direction()));
    ellipse.SetLocation(fitted.Location());
    return ArcOf(fitted, ends, face);
}

TopoDS_Edge RefitParabolicArc(gp_Parab2d& parabola, const ArcEnds& ends, int fixed, int moving,
                              const TopoDS_Face& face) {
    parabola = RotateOntoPoint(parabola, ends[fixed], ends[moving], parabola.Focus()).value_or(parabola);
    return MakeParabolaEdge(parabola, ElCLib::Parameter(parabola, ends[0]), ElCLib::Parameter(parabola, ends[1]), face);
}

TopoDS_Edge RefitHyperbolicArc(gp_Hypr2d& hyperbola, const ArcEnds& ends, int fixed, int moving,
                               const TopoDS_Face& face) {
    hyperbola = RotateOntoPoint(hyperbola, ends[fixed], ends[moving], hyperbola.Focus1()).value_or(hyperbola);
    return MakeHyperbolaEdge(hyperbola, ElCLib::Parameter(hyperbola, ends[0]), ElCLib::Parameter(hyperbola, ends[1]),
                             face);
}
