#include "solver/api/contact_search.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

namespace {

constexpr int sampleCount = 64;

// The places of a shape at equal steps of its parameter.
struct Samples {
    DPKShapeContact::Range range;
    std::vector<double> parameters;
    std::vector<DPKContactPlace> places;

    explicit Samples(const DPKShapeContact& shape) : range(shape.GetRange()) {
        const int count = shape.IsFree() ? sampleCount : 0;
        // A closed shape begins between two steps: its ends would be a vertex, where much is touched.
        const double begin = range.isClosed ? 0.5 : 0;
        for (int i = 0; i <= count; ++i) {
            const double share = count ? (i + begin) / count : 0;
            parameters.push_back(count ? range.first + (range.last - range.first) * share : shape.Parameter());
            places.push_back(DPKPlaceOf(shape, parameters.back()));
        }
    }
};

// How far the partner is from the place, and how fast that changes along the shape.
struct Gap {
    double size, slope;
};

Gap gapOf(const DPKContactPlace& place, const DPKContactPartner& partner) {
    if (partner.isLine)
        return {Geo2DPointLineDistance(&place.point, &partner.line),
                place.dx * partner.line.cos + place.dy * partner.line.sin};
    const double x = place.point.x - partner.centre.x, y = place.point.y - partner.centre.y;
    return {std::hypot(x, y) - partner.radius, x * place.dx + y * place.dy};
}

// Two conditions on a pair of places: parallel shapes, and nothing between the places along them. Both without size.
struct Misfit {
    double turn, shift, distance;
    double Size() const { return std::abs(turn) + std::abs(shift); }
};

Misfit misfitOf(const DPKContactPlace& a, const DPKContactPlace& b, double scale) {
    const double lengthA = std::hypot(a.dx, a.dy), lengthB = std::hypot(b.dx, b.dy);
    if (!(lengthA * lengthB > 0)) return {1, 1, std::numeric_limits<double>::infinity()};
    const double x = b.point.x - a.point.x, y = b.point.y - a.point.y;
    return {(a.dx * b.dy - a.dy * b.dx) / (lengthA * lengthB), (x * a.dx + y * a.dy) / (lengthA * scale),
            std::hypot(x, y)};
}

// Newton on both conditions, with slopes from small steps. Parameters stay in their ranges.
class PairSearch {
public:
    PairSearch(const DPKShapeContact& first, const DPKShapeContact& second)
        : first_(first), second_(second), a_(first), b_(second) {
        double size = 0;
        for (const DPKContactPlace& place : a_.places)
            size =
                std::max(size, std::hypot(place.point.x - a_.places[0].point.x, place.point.y - a_.places[0].point.y));
        scale_ = size > 0 ? size : 1;
    }

    std::pair<double, double> Run() {
        for (std::size_t i = 0; i < a_.places.size(); ++i)
            for (std::size_t j = 0; j < b_.places.size(); ++j)
                if (isPromising(i, j)) refine(a_.parameters[i], b_.parameters[j]);
        if (bestDistance_ == std::numeric_limits<double>::infinity()) takeNearest();
        return best_;
    }

private:
    double misfit(int i, int j) const { return misfitOf(a_.places[i], b_.places[j], scale_).Size(); }

    // A smallest misfit among its neighbours.
    bool isPromising(std::size_t i, std::size_t j) const {
        const double own = misfit(static_cast<int>(i), static_cast<int>(j));
        if (own > 0.5) return false;
        for (int di = -1; di <= 1; ++di)
            for (int dj = -1; dj <= 1; ++dj) {
                const int k = static_cast<int>(i) + di, l = static_cast<int>(j) + dj;
                if (k < 0 || l < 0 || k >= static_cast<int>(a_.places.size()) ||
                    l >= static_cast<int>(b_.places.size()))
                    continue;
                if (misfit(k, l) < own) return false;
            }
        return true;
    }

    Misfit at(double s, double t) const { return misfitOf(DPKPlaceOf(first_, s), DPKPlaceOf(second_, t), scale_); }

    void refine(double s, double t) {
        const auto smallStep = [](const auto& range) { return std::max(1e-6 * (range.last - range.first), 1e-12); };
        const double stepS = smallStep(a_.range), stepT = smallStep(b_.range);
        Misfit now = at(s, t);
        for (int i = 0; i < 20 && now.Size() > 1e-10; ++i) {
            const Misfit alongS = at(s + stepS, t), alongT = at(s, t + stepT);
            double a = (alongS.turn - now.turn) / stepS, b = (alongT.turn - now.turn) / stepT;
            double c = (alongS.shift - now.shift) / stepS, d = (alongT.shift - now.shift) / stepT;
            if (!first_.IsFree()) a = c = 0;
            if (!second_.IsFree()) b = d = 0;
            // The shortest step: a given parameter leaves one unknown for two conditions.
            const double e = a * a + c * c + 1e-14, f = a * b + c * d, g = b * b + d * d + 1e-14;
            const double p = a * now.turn + c * now.shift, q = b * now.turn + d * now.shift;
            const double determinant = e * g - f * f;
            if (!(std::abs(determinant) > 0)) break;
            s = clampTo(a_.range, s - (g * p - f * q) / determinant);
            t = clampTo(b_.range, t - (e * q - f * p) / determinant);
            now = at(s, t);
        }
        const bool isFound = now.Size() < (first_.IsFree() && second_.IsFree() ? 1e-6 : 0.5);
        if (isFound && now.distance < bestDistance_) {
            bestDistance_ = now.distance;
            best_ = {s, t};
        }
    }

    static double clampTo(const DPKShapeContact::Range& range, double parameter) {
        return range.isClosed ? parameter : std::clamp(parameter, range.first, range.last);
    }

    void takeNearest() {
        for (std::size_t i = 0; i < a_.places.size(); ++i)
            for (std::size_t j = 0; j < b_.places.size(); ++j) {
                const double distance = Geo2DPointsDistance(&a_.places[i].point, &b_.places[j].point);
                if (!(distance < bestDistance_)) continue;
                bestDistance_ = distance;
                best_ = {a_.parameters[i], b_.parameters[j]};
            }
    }

    const DPKShapeContact& first_;
    const DPKShapeContact& second_;
    Samples a_, b_;
    double scale_;
    std::pair<double, double> best_{0, 0};
    double bestDistance_ = std::numeric_limits<double>::infinity();
};

} // namespace

DPKContactPlace DPKPlaceOf(const DPKShapeContact& contact, double parameter) {
    const DPKShapeContact::Point local = contact.Evaluate(parameter);
    const Geo2DPoint& origin = contact.Shape().GetIntPoint()->Representative()->Place();
    const Geo2DLine& axis = contact.Shape().GetIntLine()->Place();
    const double ux = axis.sin, uy = -axis.cos; // along the shape's frame; its normal is a quarter turn further
    return {{origin.x + local.x * ux - local.y * uy, origin.y + local.x * uy + local.y * ux},
            local.dx * ux - local.dy * uy,
            local.dx * uy + local.dy * ux};
}

double DPKFindContact(const DPKShapeContact& shape, const DPKContactPartner& partner) {
    if (!shape.IsFree()) return shape.Parameter();
    const Samples samples(shape);
    double best = samples.parameters.front(), bestGap = std::numeric_limits<double>::infinity();
    const auto consider = [&](double parameter, double gap) {
        if (!(std::abs(gap) < bestGap)) return;
        best = parameter;
        bestGap = std::abs(gap);
    };
    for (std::size_t i = 1; i < samples.places.size(); ++i) {
        double low = samples.parameters[i - 1], high = samples.parameters[i];
        const double slopeLow = gapOf(samples.places[i - 1], partner).slope;
        if ((slopeLow > 0) == (gapOf(samples.places[i], partner).slope > 0)) continue;
        for (int step = 0; step < 50; ++step) {
            const double middle = (low + high) / 2;
            const double slope = gapOf(DPKPlaceOf(shape, middle), partner).slope;
            ((slope > 0) == (slopeLow > 0) ? low : high) = middle;
        }
        consider(low, gapOf(DPKPlaceOf(shape, low), partner).size);
    }
    if (bestGap < std::numeric_limits<double>::infinity()) return best;
    for (std::size_t i = 0; i < samples.places.size(); ++i)
        consider(samples.parameters[i], gapOf(samples.places[i], partner).size);
    return best;
}

std::pair<double, double> DPKFindContact(const DPKShapeContact& first, const DPKShapeContact& second) {
    return PairSearch(first, second).Run();
}
