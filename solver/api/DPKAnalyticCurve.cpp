/*
 * Describes an arc of a parabola or hyperbola by its size, eccentricity and parameter range, and
 * computes points and derivatives from these. Answer serves numbered requests for values, the
 * range or the data to save, and FromData rebuilds a curve from such data, accepting it only if
 * IsValid agrees.
 */
#include "solver/api/DPKAnalyticCurve.h"

#include "solver/api/DPKExtObject.h"

#include <cmath>
#include <cstring>

DPKAnalyticCurve DPKAnalyticCurve::Parabola(double focalLength, double first, double last) {
    return {Type::Parabola, focalLength, 0, first, last};
}

DPKAnalyticCurve DPKAnalyticCurve::Hyperbola(double focalDistance, double eccentricity, double first, double last) {
    return {Type::Hyperbola, focalDistance, eccentricity, first, last};
}

bool DPKAnalyticCurve::IsValid() const {
    // The eccentricity must exceed 1 because Evaluate would otherwise get b = 0 or the root of a
    // negative number. Finite inputs alone aren't enough: cosh can overflow, so both ends are
    // evaluated too.
    return size_ > 0 && first_ <= last_ && (type_ == Type::Parabola || eccentricity_ > 1) &&
           DPKAreUsable(std::array{size_, eccentricity_, first_, last_}) && DPKAreUsable(Evaluate(first_)) &&
           DPKAreUsable(Evaluate(last_));
}

std::array<double, 8> DPKAnalyticCurve::Evaluate(double u) const {
    // Pairs of x and y: the point, then its first, second and third derivatives by `u`.
    if (type_ == Type::Parabola) return {u * u / (4 * size_), u, u / (2 * size_), 1, 1 / (2 * size_), 0, 0, 0};
    // A focal distance of 5 and an eccentricity of 1.25 give a = 4 and b = 3.
    const double a = size_ / eccentricity_;
    const double b = std::sqrt(size_ * size_ - a * a);
    const double c = std::cosh(u), s = std::sinh(u);
    return {a * c, b * s, a * s, b * c, a * c, b * s, a * s, b * c};
}

int DPKAnalyticCurve::Answer(int32_t request, void* data) {
    if (request >= DPK_REQUEST_CURVE_ALL && request <= DPK_REQUEST_CURVE_LAST) {
        auto& curve = *static_cast<DPKCurveRequest*>(data);
        const auto values = Evaluate(curve.parameter);
        if (request == DPK_REQUEST_CURVE_ALL)
            std::memcpy(curve.values, values.data(), sizeof values);
        else
            *curve.values = values[request - 1];
        return 0;
    }
    switch (request) {
    case DPK_REQUEST_RANGE:
        *static_cast<DPKRangeRequest*>(data) = {first_, last_, 1};
        return 0;
    case DPK_REQUEST_SAVE_DATA: {
        // The answer points into `data_`, so it must be filled first, and the bytes last only as
        // long as this object and its next filling.
        FillData();
        auto& saved = *static_cast<DPKDataRequest*>(data);
        saved.length = static_cast<int32_t>(data_.size());
        saved.bytes = data_.data();
        return 0;
    }
    default:
        return 1;
    }
}

void DPKAnalyticCurve::FillData() {
    const auto put = [this](std::size_t offset, auto value) { std::memcpy(&data_[offset], &value, sizeof value); };
    put(TypeAt, type_);
    put(FirstAt, first_);
    put(LastAt, last_);
    put(SizeAt, size_);
    put(EccentricityAt, eccentricity_);
    put(FlagAt, int32_t{1});
}

std::optional<DPKAnalyticCurve> DPKAnalyticCurve::FromData(std::span<const char> data) {
    // `get` copies from fixed offsets without checking them, so the exact length has to be settled
    // first.
    if (data.size() != std::tuple_size_v<decltype(data_)>) return std::nullopt;
    const auto get = [&]<class Value>(std::size_t offset, Value value) {
        std::memcpy(&value, &data[offset], sizeof value);
        return value;
    };
    const auto type = static_cast<Type>(get(TypeAt, int32_t{}));
    if (type != Type::Parabola && type != Type::Hyperbola) return std::nullopt;
    const DPKAnalyticCurve curve(type, get(SizeAt, 0.0), get(EccentricityAt, 0.0), get(FirstAt, 0.0), get(LastAt, 0.0));
    return curve.IsValid() ? std::optional(curve) : std::nullopt;
}
