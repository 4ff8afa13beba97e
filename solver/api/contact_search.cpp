#include "solver/api/contact_search.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <tuple>
#include <vector>

namespace {

// What has to be done so that two things touch in these places: a shift in x and y, and a turn, by how far that moves
// the end of the shape.
using Ways = std::array<double, 3>;

double SquareOf(const Ways& ways) { return ways[0] * ways[0] + ways[1] * ways[1] + ways[2] * ways[2]; }

// With a direction of length 1, and how far the shape reaches from there: so far its end goes when it turns about the
// place.
struct Place : DPKContactPlace {
    double reach = 0;
};

// A shape at equal steps of its parameter; one place alone where that is given, or where there is no shape.
struct Samples {
    const DPKShapeContact* shape = nullptr;
    DPKShapeContact::Range range{};
    std::vector<double> parameters{0};
    std::vector<Place> places{{}};
    std::array<Geo2DPoint, 5> marks{}; // from end to end

    Samples() = default;
    explicit Samples(const DPKShapeContact& contact) : shape(&contact), range(contact.GetRange()) {
        for (std::size_t i = 0; i < marks.size(); ++i)
            marks[i] = DPKPlaceOf(contact, range.first + Width() * static_cast<double>(i) / (marks.size() - 1)).point;
        constexpr int steps = 64;
        const int count = contact.IsFree() ? steps : 0;
        // A closed shape begins between two steps: its ends would be a vertex, where much is touched.
        const double begin = range.isClosed ? 0.5 : 0;
        parameters.clear();
        places.clear();
        for (int i = 0; i <= count; ++i) {
            const double share = count ? (i + begin) / count : 0;
            parameters.push_back(count ? range.first + (range.last - range.first) * share : contact.Parameter());
            places.push_back(PlaceAt(parameters.back()));
        }
    }
    int Count() const { return static_cast<int>(parameters.size()); }
    bool IsFree() const { return Count() > 1; }
    double Width() const { return range.last - range.first; }
    double Clamp(double parameter) const {
        return range.isClosed || !IsFree() ? parameter : std::clamp(parameter, range.first, range.last);
    }
    Place PlaceAt(double parameter) const {
        if (!shape) return places.front();
        Place place{DPKPlaceOf(*shape, parameter)};
        if (const double speed = std::sqrt(place.dx * place.dx + place.dy * place.dy); speed > 0) {
            place.dx /= speed;
            place.dy /= speed;
        }
        double square = 0;
        for (const Geo2DPoint& mark : marks) {
            const Geo2DPoint way = mark - place.point;
            square = std::max(square, way.x * way.x + way.y * way.y);
        }
        place.reach = std::sqrt(square);
        return place;
    }
};

// Looks for the places with the least ways: first among the samples, then from each that has less than its neighbours
// by the method of Gauss and Newton, with slopes from small steps.
template <class WaysBetween> // of two places
class ContactSearch {
public:
    ContactSearch(Samples first, Samples second, WaysBetween waysBetween)
        : samples_{std::move(first), std::move(second)}, waysBetween_(std::move(waysBetween)) {}

    DPKFoundContact Run(const DPKIsWellPlaced& isWellPlaced) {
        const int rows = samples_[0].Count(), columns = samples_[1].Count();
        for (const Place& first : samples_[0].places)
            for (const Place& second : samples_[1].places) squares_.push_back(SquareOf(waysBetween_(first, second)));
        Candidate nearest;
        for (int i = 0; i < rows; ++i)
            for (int j = 0; j < columns; ++j)
                if (isLeast(i, j))
                    nearest = std::min(nearest, refined({samples_[0].parameters[i], samples_[1].parameters[j]}, false));
        const auto doesWell = [&](const Candidate& candidate) {
            const Ways ways = waysAt(candidate.at);
            return isWellPlaced(ways[0], ways[1]);
        };
        const auto tell = [&](const Candidate& candidate) {
            const Ways ways = waysAt(candidate.at);
            return DPKFoundContact{candidate.at[0], candidate.at[1], std::hypot(ways[0], ways[1])};
        };
        DPKFoundContact found = tell(nearest);
        if (!isWellPlaced || doesWell(nearest)) return found;

        // Then beside it. Places side by side do alike, so a few of them tell where to look closely.
        constexpr int stride = 4;
        Other other = findOther(0, rows - 1, stride, doesWell);
        found.isWellPlaced = other.row != None;
        if (!found.isWellPlaced) return found;
        other = findOther(other.row - stride + 1, other.row + stride - 1, 1, doesWell);
        found = tell(other);
        found.isNearest = false;
        return found;
    }

private:
    using Pair = std::array<double, 2>; // of parameters
    struct Candidate {
        Pair at{};
        double square = std::numeric_limits<double>::infinity();
        bool operator<(const Candidate& other) const { return square < other.square; }
    };

    bool isLeast(int i, int j) const {
        const int rows = samples_[0].Count(), columns = samples_[1].Count();
        for (int k = std::max(i - 1, 0); k <= std::min(i + 1, rows - 1); ++k)
            for (int l = std::max(j - 1, 0); l <= std::min(j + 1, columns - 1); ++l)
                if (squares_[k * columns + l] < squares_[i * columns + j]) return false;
        return true;
    }

    static constexpr int None = -1;
    struct Other : Candidate {
        int row = None;
    };
    // The nearest place that does well, among what samples of the first shape can touch while they stay, be it from
    // inside or outside. Both shapes are closed: their last samples are the first ones again.
    template <class DoesWell>
    Other findOther(int first, int last, int stride, const DoesWell& doesWell) const {
        const int rows = samples_[0].Count() - 1, columns = samples_[1].Count();
        std::vector<Other> others;
        std::vector<double> squares(columns);
        for (int i = first; i <= last; i += stride) {
            const int row = rows > 0 ? (i + rows) % rows : 0;
            for (int j = 0; j < columns; ++j)
                squares[j] = SquareOf(againstTurns(waysBetween_(samples_[0].places[row], samples_[1].places[j])));
            for (int j = 0; j < columns; ++j)
                if (squares[j] <= squares[(j + 1) % columns] && squares[j] <= squares[(j + columns - 1) % columns])
                    others.push_back({{{samples_[0].parameters[row], samples_[1].parameters[j]}, squares[j]}, row});
        }
        std::sort(others.begin(), others.end());
        for (const Other& other : others)
            if (const Candidate candidate = refined(other.at, true); doesWell(candidate)) return {candidate, other.row};
        return {};
    }

    struct Spot {
        Pair at;
        std::array<Place, 2> places;
        Ways ways;
    };
    Spot spotAt(const Pair& at, bool firstStays) const {
        const std::array<Place, 2> places{samples_[0].PlaceAt(at[0]), samples_[1].PlaceAt(at[1])};
        return {at, places, waysOf(places, firstStays)};
    }
    Ways waysAt(const Pair& at) const { return spotAt(at, false).ways; }
    Ways waysOf(const std::array<Place, 2>& places, bool firstStays) const {
        const Ways ways = waysBetween_(places[0], places[1]);
        return firstStays ? againstTurns(ways) : ways;
    }
    // For a place of the first shape that stays: then they should touch by a shift alone.
    static Ways againstTurns(Ways ways) {
        constexpr double stiffness = 20;
        ways[2] *= stiffness;
        return ways;
    }

    Candidate refined(const Pair& from, bool firstStays) const {
        constexpr int mostSteps = 20, mostHalvings = 6;
        Spot here = spotAt(from, firstStays);
        double square = SquareOf(here.ways);
        for (int step = 0; step < mostSteps; ++step) {
            Pair way = stepFrom(here, firstStays);
            bool isNearer = false;
            for (int i = 0; i < mostHalvings && !isNearer && isWorthwhile(way); ++i) {
                const Pair next{samples_[0].Clamp(here.at[0] + way[0]), samples_[1].Clamp(here.at[1] + way[1])};
                const Spot there = spotAt(next, firstStays);
                isNearer = SquareOf(there.ways) < square;
                if (isNearer) std::tie(here, square) = std::pair(there, SquareOf(there.ways));
                way = {way[0] / 2, way[1] / 2};
            }
            if (!isNearer) break;
        }
        return {here.at, square};
    }
    bool isWorthwhile(const Pair& way) const {
        constexpr double fineness = 1e-10;
        return std::abs(way[0]) > fineness * samples_[0].Width() || std::abs(way[1]) > fineness * samples_[1].Width();
    }

    // To where the ways would be least if they were linear. What stands at an end and would leave it stays.
    Pair stepFrom(const Spot& here, bool firstStays) const {
        std::array<Ways, 2> slopes{};
        for (int i = 0; i < 2; ++i) {
            if (!samples_[i].IsFree() || (i == 0 && firstStays)) continue;
            const double small = 1e-6 * samples_[i].Width();
            const double beside = here.at[i] + (samples_[i].Clamp(here.at[i] + small) > here.at[i] ? small : -small);
            std::array<Place, 2> places = here.places;
            places[i] = samples_[i].PlaceAt(beside);
            const Ways there = waysOf(places, firstStays);
            for (int k = 0; k < 3; ++k) slopes[i][k] = (there[k] - here.ways[k]) / (beside - here.at[i]);
        }
        Pair step = shortest(slopes, here.ways);
        for (int i = 0; i < 2; ++i)
            if (samples_[i].Clamp(here.at[i] + step[i]) == here.at[i] && step[i] != 0) {
                slopes[i] = {};
                step = shortest(slopes, here.ways);
            }
        return step;
    }

    static Pair shortest(const std::array<Ways, 2>& slopes, const Ways& now) {
        const auto dot = [](const Ways& a, const Ways& b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; };
        const double a = dot(slopes[0], slopes[0]), b = dot(slopes[0], slopes[1]), c = dot(slopes[1], slopes[1]);
        const double p = dot(slopes[0], now), q = dot(slopes[1], now), determinant = a * c - b * b;
        if (determinant > 1e-9 * a * c) return {(b * q - c * p) / determinant, (b * p - a * q) / determinant};
        return a >= c ? Pair{a > 0 ? -p / a : 0, 0} : Pair{0, -q / c};
    }

    Samples samples_[2];
    WaysBetween waysBetween_;
    std::vector<double> squares_; // of the ways between the samples
};

// How far out of the second oval a place on the first lies, as a part of the second's size.
double SideOf(const DPKOval& a, double cosine, double sine, const DPKOval& b) {
    const double u = a.first * cosine, v = a.second * sine;
    const double x = a.x + u * a.dx - v * a.dy - b.x, y = a.y + u * a.dy + v * a.dx - b.y;
    const double p = (x * b.dx + y * b.dy) / b.first, q = (y * b.dx - x * b.dy) / b.second;
    return std::sqrt(p * p + q * q) - 1;
}

constexpr double Touches = 2e-6; // the same for what only touches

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

DPKFoundContact DPKFindContact(const DPKShapeContact& shape, const DPKContactPartner& partner,
                               const DPKIsWellPlaced& isWellPlaced) {
    if (!shape.IsFree()) return {shape.Parameter()};
    const auto waysTo = [&](const Place& place, const Place&) -> Ways {
        if (partner.isLine)
            return {Geo2DPointLineDistance(&place.point, &partner.line), 0,
                    place.reach * (place.dx * partner.line.cos + place.dy * partner.line.sin)};
        double x = place.point.x - partner.centre.x, y = place.point.y - partner.centre.y;
        if (partner.radius > 0) {
            // The centre goes to where the circle touches, mostly on the side that it is on.
            const bool isLeft = (x * place.dy - y * place.dx > 0) != partner.changesSide;
            const double side = isLeft ? partner.radius : -partner.radius;
            x -= side * place.dy;
            y += side * place.dx;
        }
        return {x, y, 0};
    };
    DPKFoundContact found = ContactSearch(Samples(shape), {}, waysTo).Run(isWellPlaced);
    found.changesSide = partner.changesSide;
    return found;
}

DPKFoundContact DPKFindContact(const DPKShapeContact& first, const DPKShapeContact& second,
                               const DPKIsWellPlaced& isWellPlaced) {
    // What is held doesn't turn, and of two free shapes the older one stays.
    const bool doesFirstTurn = first.IsShapeHeld() == second.IsShapeHeld()
                                   ? first.Shape().GetHandle() > second.Shape().GetHandle()
                                   : second.IsShapeHeld();
    const auto waysBetween = [&](const Place& here, const Place& there) -> Ways {
        return {here.point.x - there.point.x, here.point.y - there.point.y,
                (doesFirstTurn ? here : there).reach * (here.dx * there.dy - here.dy * there.dx)};
    };
    return ContactSearch(Samples(first), Samples(second), waysBetween).Run(isWellPlaced);
}

// Otherwise the edge of the first one lies on one side of the second's.
double DPKReachThrough(const DPKOval& a, const DPKOval& b) {
    constexpr int steps = 64;
    constexpr double fineness = 1e-4;
    const auto sideAt = [&](double angle) { return SideOf(a, std::cos(angle), std::sin(angle), b); };
    const auto refined = [&](double angle) { // by parabolas
        for (double step = 2 * Geo2DPi / steps; step > fineness; step /= 4) {
            const double before = sideAt(angle - step), after = sideAt(angle + step);
            const double bend = before - 2 * sideAt(angle) + after;
            if (bend != 0) angle += std::clamp((before - after) / (2 * bend), -1.0, 1.0) * step;
        }
        return sideAt(angle);
    };
    std::array<double, steps> sides;
    for (int i = 0; i < steps; ++i) sides[i] = sideAt(2 * Geo2DPi * i / steps);
    double least = sides[0], most = sides[0];
    for (int i = 0; i < steps; ++i) {
        const double before = sides[(i + steps - 1) % steps], after = sides[(i + 1) % steps];
        if ((sides[i] - before) * (after - sides[i]) > 0) continue;
        const double extreme = refined(2 * Geo2DPi * i / steps);
        least = std::min(least, extreme);
        most = std::max(most, extreme);
    }
    if (least >= -Touches || most <= Touches) return 0;
    return -least < most ? least : most;
}

// Mostly a few places tell.
bool DPKDoCross(const DPKOval& a, const DPKOval& b) {
    constexpr double diagonal = 0.70710678118654752;
    constexpr double places[][2] = {{1, 0},
                                    {0, 1},
                                    {-1, 0},
                                    {0, -1},
                                    {diagonal, diagonal},
                                    {-diagonal, diagonal},
                                    {-diagonal, -diagonal},
                                    {diagonal, -diagonal}};
    bool isInside = false, isOutside = false;
    for (const auto& [cosine, sine] : places) {
        const double side = SideOf(a, cosine, sine, b);
        isInside |= side < -Touches;
        isOutside |= side > Touches;
        if (isInside && isOutside) return true;
    }
    return DPKReachThrough(a, b) != 0;
}
