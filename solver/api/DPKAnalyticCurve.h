#pragma once

#include "solver/api/DPKPublicAPI.h"

#include <array>
#include <cstddef>
#include <optional>
#include <span>

// A parabola or hyperbola that the solver evaluates itself. It answers the requests that otherwise go to the
// application, its data included, so that a saved model can be read by a program with curves of its own.
//
//   parabola, focal length f:                  x = u*u / (4*f), y = u
//   hyperbola, radii a and b:                  x = a*cosh(u),   y = b*sinh(u)
class DPKAnalyticCurve {
public:
    static DPKAnalyticCurve Parabola(double focalLength, double first, double last);
    // By the distance from the centre to a focus and the eccentricity, which is above 1.
    static DPKAnalyticCurve Hyperbola(double focalDistance, double eccentricity, double first, double last);

    // From the data that a saved model has with the curve; nothing when they are no such curve's.
    static std::optional<DPKAnalyticCurve> FromData(std::span<const char> data);

    // False when no such curve exists, or when a drawing couldn't hold it.
    bool IsValid() const;
    // 0, or 1 for a request that it doesn't know.
    int Answer(int32_t request, void* data);

private:
    enum class Type : int32_t { Parabola = 1, Hyperbola = 4 }; // as in the data

    DPKAnalyticCurve(Type type, double size, double eccentricity, double first, double last)
        : type_(type), size_(size), eccentricity_(eccentricity), first_(first), last_(last) {}

    // x, y and three derivatives of each.
    std::array<double, 8> Evaluate(double u) const;
    void FillData();

    enum Offset : std::size_t { TypeAt = 0, FirstAt = 8, LastAt = 16, SizeAt = 24, EccentricityAt = 32, FlagAt = 40 };

    Type type_;
    double size_; // focal length or focal distance
    double eccentricity_;
    double first_;
    double last_;
    std::array<std::byte, 48> data_{};
};
