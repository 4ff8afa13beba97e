#pragma once
// The points through which a spline passes: children of its label, ordered by the real number that each carries.

#include <TDF_Label.hxx>
#include <TopoDS_Face.hxx>
#include <gp_Pnt2d.hxx>

#include <vector>

struct CDPKTestWeightedPoint {
    gp_Pnt2d point;
    double key = 0;
    TDF_Label label;
};

inline constexpr double splineKeyStep = 1024;

// Points of equal keys keep the order of their labels.
std::vector<CDPKTestWeightedPoint> GetSplinePoints(const TDF_Label& spline, const TopoDS_Face& face);
