#pragma once
// What recorded sketch programs use beside the public interface: a growing table of handles, names for the parameters
// of geometry, and analytic curves that need no request callback of the application.

#include "DPKPublicAPI.h"

#include <cmath>
#include <cstddef>
#include <deque>

inline constexpr double DPK_DEFAULT_LINEAR_TOLERANCE = 1e-6;
inline constexpr double DPK_DEFAULT_ANGULAR_TOLERANCE = 1e-6;

// Parameters of geometry for DPKModifyObjectParamValue and DPKGetObjectParam.
enum DPKParameter : uint32_t {
    DPK_LOCATION_X = 0,
    DPK_LOCATION_Y = 1,
    DPK_DIRECTION_X = 2,
    DPK_DIRECTION_Y = 3,
    DPK_RADIUS = 2,
    DPK_MAJOR_RADIUS = 4,
    DPK_MINOR_RADIUS = 5
};

// Handles by number. An element that was never set is 0, and references to elements stay good while the table grows.
class DPKObjects {
public:
    DPKHandle& operator[](std::size_t number) {
        if (number >= handles_.size()) handles_.resize(number + 1, 0);
        return handles_[number];
    }

private:
    std::deque<DPKHandle> handles_;
};

// A parabola with its apex at the location and its axis along the direction.
DPKHandle DPKCreateCurveParabola(DPKContext context, double focalLength, const double location[2],
                                 const double direction[2], double first, double last);
// A hyperbola by the distance from its centre to a focus and its eccentricity; the branch opens along the direction.
DPKHandle DPKCreateCurveHyperbola(DPKContext context, double focalDistance, double eccentricity,
                                  const double location[2], const double direction[2], double first, double last);
int32_t DPKModifyCurveParabola(DPKContext context, DPKHandle curve, double focalLength, const double location[2],
                               const double direction[2], double first, double last);
int32_t DPKModifyCurveHyperbola(DPKContext context, DPKHandle curve, double focalDistance, double eccentricity,
                                const double location[2], const double direction[2], double first, double last);
