#pragma once
// The points through which a spline passes: children of its label, ordered by the real number that each carries.

#include <TDF_Label.hxx>
#include <gp_Pnt2d.hxx>

#include <vector>

class CDPKTestDoc;

struct CDPKTestWeightedPoint {
    gp_Pnt2d point;
    double key = 0;
    TDF_Label label;
};

inline constexpr double splineKeyStep = 1024;

// Points of equal keys keep the order of their labels.
std::vector<CDPKTestWeightedPoint> GetSplinePoints(const CDPKTestDoc& document, const TDF_Label& spline);
