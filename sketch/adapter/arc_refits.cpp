#include "sketch/adapter/arc_refits.h"

#include <ElCLib.hxx>
#include <Geom2dAPI_InterCurveCurve.hxx>
#include <Geom2d_Circle.hxx>
#include <Geom2d_Hyperbola.hxx>
#include <Geom2d_Parabola.hxx>

#include <optional>

namespace {

Handle(Geom2d_Curve) ToCurve(const gp_Parab2d& parabola) { return new Geom2d_Parabola(parabola); }
Handle(Geom2d_Curve) ToCurve(const gp_Hypr2d& hyperbola) { return new Geom2d_Hyperbola(hyperbola); }

// The point by which turned conics are told apart.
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

// On the perpendicular bisector of the ends, on the side where the centre was. A chord longer than the diameter gets a
// half circle, and the circle stays for a drag that comes back.
TopoDS_Edge RefitCircularArc(gp_Circ2d& circle, const ArcEnds& ends, const TopoDS_Face& face) {
    const double chord = ends[0].Distance(ends[1]);
    const gp_Pnt2d middle((ends[0].XY() + ends[1].XY()) / 2);
    double radius = circle.Radius();
    gp_Pnt2d centre = circle.Location();
    if (chord >= 2 * radius) {
        centre = middle;
        radius = chord / 2;
    } else if (chord > samePlace) {
        const gp_XY along = Towards(ends[0], ends[1]).XY();
        const gp_XY across(-along.Y(), along.X());
        const double before = (centre.XY() - middle.XY()).Dot(across);
        const double height = std::sqrt(radius * radius - chord * chord / 4);
        centre = middle.XY() + across * (before >= 0 ? height : -height);
        circle.SetLocation(centre);
    }
    const gp_Circ2d fitted(gp_Ax2d(centre, gp::DX2d()), radius);
    return MakeCircleEdge(centre, radius, ElCLib::Parameter(fitted, ends[0]), ElCLib::Parameter(fitted, ends[1]), face);
}

// Measured in its radii along its axes, the ellipse is a circle, and does as that does.
TopoDS_Edge RefitEllipticArc(gp_Elips2d& ellipse, const ArcEnds& ends, const TopoDS_Face& face) {
    const gp_XY x = ellipse.XAxis().Direction().XY() * ellipse.MajorRadius();
    const gp_XY y = ellipse.YAxis().Direction().XY() * ellipse.MinorRadius();
    const auto measure = [&](const gp_XY& way) {
        return gp_XY(way * x / x.SquareModulus(), way * y / y.SquareModulus());
    };
    const gp_XY middle = (ends[0].XY() + ends[1].XY()) / 2;
    const gp_XY along = measure(ends[1].XY() - ends[0].XY()), before = measure(ellipse.Location().XY() - middle);
    const double chord = along.Modulus();
    if (chord >= 2) {
        gp_Elips2d grown = ellipse.Scaled(ellipse.Location(), chord / 2);
        grown.SetLocation(middle);
        return ArcOf(grown, ends, face);
    }
    if (ends[0].Distance(ends[1]) > samePlace) {
        const gp_XY across = gp_XY(-along.Y(), along.X()) / chord;
        const double height = std::copysign(std::sqrt(1 - chord * chord / 4), before * across);
        ellipse.SetLocation(middle + height * (across.X() * x + across.Y() * y));
    }
    return ArcOf(ellipse, ends, face);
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
