#include "solver/foundation/DPKEPFigure.h"

#include "solver/foundation/DPKEPSystem.h"

#include <algorithm>
#include <complex>

namespace {

using Middle = DPKEPFigure::Middle;

// Where a rigid body turns with the least ways for what lies in it. Its points may go nowhere; a line slides along
// itself for free, so the places where something is measured from it count only across it. Its foot seen from the
// origin may be far away, and a turn about that would throw the body off.
class Pivot {
public:
    explicit Pivot(const Middle& points) : points_(points), xx_(points.count), yy_(points.count) {}

    // A line along (dx, dy), and the middle of the places on it, which is (x, y) in the frame of the body. It counts
    // double, so that two lines at right angles say as much as if these places were their points.
    void Add(const Middle& places, double x, double y, double dx, double dy) {
        const double weight = 2 * places.count, off = (x - points_.x) * dx + (y - points_.y) * dy;
        xx_ += weight * dx * dx;
        xy_ += weight * dx * dy;
        yy_ += weight * dy * dy;
        x_ += weight * off * dx;
        y_ += weight * off * dy;
        squares_ += places.squares + weight * off * off;
        count_ += places.count;
    }
    Middle Find() const {
        const double determinant = xx_ * yy_ - xy_ * xy_;
        const double x = (yy_ * x_ - xy_ * y_) / determinant, y = (xx_ * y_ - xy_ * x_) / determinant;
        const double squares = points_.squares + squares_ - x * x_ - y * y_;
        return {points_.count + count_, points_.x + x, points_.y + y, std::max(squares, 0.0)};
    }

private:
    Middle points_;
    // The sums of the least squares, seen from the middle of the points.
    double xx_, xy_ = 0, yy_, x_ = 0, y_ = 0, squares_ = 0, count_ = 0;
};

} // namespace

double DPKEPFigure::WayBetween(const std::vector<double>& one, const std::vector<double>& other) const {
    double farthest = 0;
    for (std::size_t i = 0; i < axes_.size(); ++i)
        if (axes_[i] != Axis::None) farthest = std::max(farthest, std::fabs(one[i] - other[i]));
    return farthest;
}

double DPKEPFigure::SizeOf(const std::vector<double>& values) const {
    double size = 0;
    for (const Axis axis : {Axis::X, Axis::Y}) {
        double least = HUGE_VAL, most = -HUGE_VAL;
        for (std::size_t i = 0; i < values.size(); ++i) {
            if (axes_[i] != axis) continue;
            least = std::min(least, values[i]);
            most = std::max(most, values[i]);
        }
        size = std::max(size, most - least);
    }
    return size;
}

std::vector<Middle> DPKEPFigure::SetLevers(DPKEPSystem& system) const {
    const std::vector<double>& x = system.Values();

    // Lines are long, though the points on one may lie close together: their turns would be cheap by that, and it would
    // swing round to spare one of them a short way.
    constexpr double spacings = 4;
    std::vector<Middle> turns(x.size());
    Middle all;
    for (const PointOnLine& p : pointsOnLines) {
        turns[p.line.dist].Add(x[p.point.x], x[p.point.y]);
        all.Add(x[p.point.x], x[p.point.y]);
    }
    for (const Line& l : lines) all.Add(l.x, l.y);
    const double reach = spacings * all.Spacing();

    constexpr double samePlace = 1e-6;
    for (const Line& l : lines) system.SetLine(l.line.cos, reach, turns[l.line.dist].Radius() < samePlace);
    for (const Body& body : bodies) system.SetLine(body.frame.cos, reach, false); // it may hold such a line
    for (const auto& [line, point] : pointsOnLines) {
        const Middle& m = turns[line.dist];
        system.SetLever(line.dist, line.cos, m.x, m.y);
        system.SetRadius(line.cos, std::max(m.Radius(), reach));
    }

    const std::vector<Middle> middles = findMiddlesOfBodies(x, turns);
    for (const PlacedLine& p : placedLines) {
        const Middle& m = middles[p.frame.cos];
        const double c = x[p.frame.cos], s = x[p.frame.sin];
        turns[p.line.dist] = {};
        turns[p.line.dist].Add(m.x * c - m.y * s + x[p.frame.x], m.x * s + m.y * c + x[p.frame.y]);
    }
    for (const auto& [line, drawnX, drawnY] : lines) {
        Middle& m = turns[line.dist];
        if (m.count == 0) {
            const double c = x[line.cos], s = x[line.sin], d = x[line.dist], along = drawnY * c - drawnX * s;
            m.Add(c * d - s * along, s * d + c * along);
        }
        system.SetLever(line.dist, line.cos, m.x, m.y);
    }
    setLeversOfBodies(system, middles, reach);
    return turns;
}

std::vector<Middle> DPKEPFigure::findMiddlesOfBodies(const std::vector<double>& x,
                                                     const std::vector<Middle>& turnsOfLines) const {
    std::vector<Middle> middles(bodies.empty() ? 0 : x.size());
    for (const PlacedPoint& p : placedPoints)
        if (!isDerived[p.point.x]) middles[p.frame.cos].Add(p.x, p.y);
    if (placedLines.empty()) return middles;
    // Without a point of its own, the middle of the body decides along its lines.
    constexpr double slight = 1e-3;
    for (const PlacedLine& p : placedLines)
        if (middles[p.frame.cos].count == 0) middles[p.frame.cos].count = slight;
    for (const auto& [frame, bodyX, bodyY] : bodies)
        if (Middle& middle = middles[frame.cos]; middle.count == slight) middle.x = bodyX, middle.y = bodyY;

    std::vector<Pivot> pivots(middles.begin(), middles.end());
    for (const PlacedLine& p : placedLines) {
        const Middle& places = turnsOfLines[p.line.dist];
        const double c = x[p.frame.cos], s = x[p.frame.sin];
        const double dx = places.x - x[p.frame.x], dy = places.y - x[p.frame.y];
        pivots[p.frame.cos].Add(places, dx * c + dy * s, dy * c - dx * s, -p.sin, p.cos);
    }
    for (const PlacedLine& p : placedLines) middles[p.frame.cos] = pivots[p.frame.cos].Find();
    return middles;
}

void DPKEPFigure::setLeversOfBodies(DPKEPSystem& system, const std::vector<Middle>& middles, double reach) const {
    // Shifts are straight, turns bend: where a body may as well do one as the other, steps of shifts come true.
    constexpr double stiffness = 10;
    std::vector<double> squares(middles.size()); // of what the parts of a body add
    for (const PlacedPoint& p : placedPoints)
        if (!isDerived[p.point.x]) squares[p.frame.cos] += std::pow(middles[p.frame.cos].Radius(), 2);
    for (const PlacedLine& p : placedLines)
        squares[p.frame.cos] += std::pow(std::max(middles[p.frame.cos].Radius(), reach), 2);
    for (const auto& [frame, bodyX, bodyY] : bodies) {
        const Middle& m = middles[frame.cos];
        system.SetLever(frame.x, frame.cos, -m.x, m.y);
        system.SetLever(frame.y, frame.cos, -m.y, -m.x);
        system.SetRadius(frame.cos, std::sqrt(std::pow(stiffness * m.Radius(), 2) + squares[frame.cos]));
    }
}

void DPKEPFigure::FitBodies(std::vector<double>& values) const {
    using Complex = std::complex<double>; // a motion turns by one and shifts by another
    struct Fit {
        Middle own, placed;
        Complex turn;
        double xx = 0, xy = 0, yy = 0;
        Complex shift; // the right sides of the normal equations
    };
    std::vector<Fit> fits(bodies.empty() ? 0 : values.size()); // by the cosine of the frame
    const auto at = [&](const EPPointIndices& point) { return Complex(values[point.x], values[point.y]); };
    const auto normalOf = [&](const EPLineIndices& line) { return Complex(values[line.cos], values[line.sin]); };
    for (const PlacedPoint& p : placedPoints) {
        if (isDerived[p.point.x]) continue;
        fits[p.frame.cos].own.Add(p.x, p.y);
        fits[p.frame.cos].placed.Add(values[p.point.x], values[p.point.y]);
    }
    for (const PlacedPoint& p : placedPoints) {
        if (isDerived[p.point.x]) continue;
        Fit& fit = fits[p.frame.cos];
        fit.turn +=
            (at(p.point) - Complex(fit.placed.x, fit.placed.y)) * std::conj(Complex(p.x - fit.own.x, p.y - fit.own.y));
    }
    for (const PlacedLine& p : placedLines)
        fits[p.frame.cos].turn += normalOf(p.line) * std::conj(Complex(p.cos, p.sin));
    for (const Body& body : bodies)
        if (Complex& turn = fits[body.frame.cos].turn; std::abs(turn) > 0) turn /= std::abs(turn);

    for (const PlacedPoint& p : placedPoints) {
        if (isDerived[p.point.x]) continue;
        Fit& fit = fits[p.frame.cos];
        fit.xx += 1;
        fit.yy += 1;
        fit.shift += at(p.point) - fit.turn * Complex(p.x, p.y);
    }
    for (const PlacedLine& p : placedLines) {
        Fit& fit = fits[p.frame.cos];
        const Complex normal = normalOf(p.line);
        fit.xx += normal.real() * normal.real();
        fit.xy += normal.real() * normal.imag();
        fit.yy += normal.imag() * normal.imag();
        fit.shift += normal * (values[p.line.dist] - p.dist);
    }
    for (const auto& [frame, middleX, middleY] : bodies) {
        const auto& [own, placed, turn, xx, xy, yy, shift] = fits[frame.cos];
        const double determinant = xx * yy - xy * xy;
        constexpr double parallel = 1e-9;
        if (turn == Complex() || determinant < parallel) continue; // one line says too little
        values[frame.cos] = turn.real();
        values[frame.sin] = turn.imag();
        values[frame.x] = (yy * shift.real() - xy * shift.imag()) / determinant;
        values[frame.y] = (xx * shift.imag() - xy * shift.real()) / determinant;
    }
}
