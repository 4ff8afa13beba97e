#pragma once
// Sketches of any size, each with the figure that is meant: built through the public interface, drawn by a hand that is
// off by so much. The same call gives the same sketch everywhere.

#include "solver/api/DPKPublicAPI.h"

#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

class Family {
public:
    explicit Family(double off, unsigned seed = 1) : random_(seed), shake_(-off, off) {}
    ~Family() {
        if (context) DPKRemoveContext(context);
    }
    Family(const Family&) = delete;
    Family& operator=(const Family&) = delete;

    DPKContext context = DPKCreateContext(1e-6, 1e-6);
    std::vector<DPKHandle> points;
    std::vector<DPKHandle> dimensions; // distances and radii, in the order they were made

    struct Place {
        double x, y;
    };
    std::vector<Place> meant; // of the points

    bool Solve() { return DPKApplyChanges(context) == DPK_OK && (DPKGetStatus(context) & DPK_STATUS_SATISFIED) != 0; }
    Place PlaceOf(std::size_t point) const {
        return {DPKGetObjectParam(context, points[point], 0), DPKGetObjectParam(context, points[point], 1)};
    }
    // How far the points are from what is meant. Figures of `size` points that nothing fixes are compared apart from
    // their shift.
    double Missed(std::size_t size = 0) const {
        double farthest = 0;
        for (std::size_t i = 0; i < points.size(); ++i) {
            Place shift{0, 0};
            if (size) {
                const Place first = PlaceOf(i / size * size);
                shift = {first.x - meant[i / size * size].x, first.y - meant[i / size * size].y};
            }
            const Place place = PlaceOf(i);
            const double off = std::hypot(place.x - shift.x - meant[i].x, place.y - shift.y - meant[i].y);
            farthest = std::isfinite(off) ? std::max(farthest, off) : INFINITY;
        }
        return farthest;
    }

    // --- families ---

    // Triangles of side 1 in a row; the first `fixed` points stay.
    static void Strip(Family& f, int count, int fixed = 2) {
        for (int i = 0; i < count; ++i) f.AddPoint({i * 0.5, i % 2 * std::sqrt(0.75)}, i < 2);
        for (int i = 0; i < fixed; ++i) DPKCreateFixation(f.context, f.points[i]);
        if (fixed < 2) f.AddDistance(0, 1);
        for (int i = 2; i < count; ++i) {
            f.AddDistance(i - 1, i);
            f.AddDistance(i - 2, i);
        }
    }

    // Rectangles that may lie anywhere, of two horizontal and two vertical lines and two lengths.
    static void Rectangles(Family& f, int count) {
        const int columns = static_cast<int>(std::ceil(std::sqrt(count)));
        for (int i = 0; i < count; ++i) {
            const double x = 6.0 * (i % columns), y = 4.0 * (i / columns);
            const double width = 2 + i % 7 * 0.5, height = 1 + i % 5 * 0.5;
            const int first = static_cast<int>(f.points.size());
            for (const Place& corner : {Place{x, y}, {x + width, y}, {x + width, y + height}, {x, y + height}})
                f.AddPoint(corner);
            for (int k = 0; k < 4; ++k) {
                const DPKHandle line = f.AddLine(first + k, first + (k + 1) % 4);
                (k % 2 ? DPKCreateVerticality : DPKCreateHorizontality)(f.context, line);
            }
            f.AddDistance(first, first + 1);
            f.AddDistance(first + 3, first);
        }
    }

    // A closed toothed outline by lengths and angles; the first segment is fixed.
    static void Profile(Family& f, int count) {
        const double tooth = 0.8, radius = std::max(1.2, count * tooth / (2 * Pi));
        for (int i = 0; i < count; ++i) {
            const double angle = 2 * Pi * i / count, r = radius + (i % 2 ? tooth / 2 : -tooth / 2);
            f.AddPoint({r * std::cos(angle), r * std::sin(angle)}, i < 2);
        }
        std::vector<DPKHandle> lines;
        for (int i = 0; i < count; ++i) lines.push_back(f.AddLine(i, (i + 1) % count));
        for (int i = 0; i < 2; ++i) DPKCreateFixation(f.context, f.points[i]);
        for (int i = 1; i < count - 1; ++i) f.AddDistance(i, i + 1);
        const auto way = [&](int i) {
            const Place &a = f.meant[i], &b = f.meant[(i + 1) % count];
            return std::atan2(b.y - a.y, b.x - a.x);
        };
        for (int i = 0; i < count - 2; ++i)
            DPKCreateAngle(f.context, std::remainder(way(i + 1) - way(i), 2 * Pi), lines[i], lines[i + 1]);
    }

    // Circles that stand on a fixed line, each touching the next.
    static void Circles(Family& f, int count) {
        const double origin[2] = {0, 0}, along[2] = {1, 0};
        const DPKHandle ground = DPKCreateLine(f.context, origin, along);
        DPKCreateFixation(f.context, ground);
        double x = 0, last = 0;
        for (int i = 0; i < count; ++i) {
            const double radius = 0.6 + i * 3 % 5 * 0.2;
            if (i) x += 2 * std::sqrt(last * radius);
            last = radius;
            f.meant.push_back({x, radius});
            const double centre[2] = {i ? f.Shaken(x) : x, f.Shaken(radius)};
            f.points.push_back(DPKCreateCircle(f.context, centre, f.Shaken(radius)));
            f.dimensions.push_back(DPKCreateRadius(f.context, radius, f.points.back()));
            DPKCreateTangency(f.context, ground, f.points.back());
            if (i) DPKCreateTangency(f.context, f.points[i - 1], f.points[i]);
        }
        // The first stands above the origin.
        const DPKHandle start = DPKCreatePoint(f.context, origin), centre = DPKCreatePoint(f.context, origin);
        DPKCreateFixation(f.context, start);
        DPKCreateConcentric(f.context, centre, f.points.front());
        DPKCreateHorizontalDistance(f.context, 0, start, centre);
    }

    // Bars of length 1 from joint to joint, held by nothing.
    static void Chain(Family& f, int bars) {
        Place place{0, 0};
        for (int i = 0; i <= bars; ++i) {
            f.AddPoint(place, true);
            const double way = 0.9 * std::sin(i * 0.7);
            place = {place.x + std::cos(way), place.y + std::sin(way)};
        }
        for (int i = 0; i < bars; ++i) f.AddDistance(i, i + 1);
    }

    // Points with whole coordinates, tied along a tree by horizontal and vertical distances from one fixed corner.
    static void Grid(Family& f, int side) {
        for (int i = 0; i < side * side; ++i)
            f.AddPoint({static_cast<double>(i % side), static_cast<double>(i / side)}, i == 0);
        DPKCreateFixation(f.context, f.points[0]);
        for (int i = 1; i < side * side; ++i) {
            // Along the rows, which hang on the first column.
            const int from = i % side ? i - 1 : i - side;
            const Place &a = f.meant[from], &b = f.meant[i];
            f.dimensions.push_back(DPKCreateHorizontalDistance(f.context, b.x - a.x, f.points[from], f.points[i]));
            f.dimensions.push_back(DPKCreateVerticalDistance(f.context, b.y - a.y, f.points[from], f.points[i]));
        }
    }

    // Sides of one length that wind along, joined by arcs that touch them; every fifth angle is free. The arcs belong
    // to circles of one radius or of any, or to ellipses; or each free angle is symmetric.
    enum class Corner { Equal, Free, Symmetric, Elliptic };
    static void Outline(Family& f, int corners, Corner kind) {
        constexpr double side = 8, turn = 0.8;
        const double a = kind == Corner::Elliptic ? 1.5 : 1, b = 1;
        // Where an arc begins, seen along its chord from the centre: there it runs at half the turn to the chord.
        const double t = std::atan2(b, a * std::tan(turn / 2)), along = a * std::cos(t), off = b * std::sin(t);
        Place place{0, 0};
        double way = 0;
        DPKHandle lastLine = 0, firstArc = 0;
        for (int i = 0; i <= corners; ++i) {
            f.AddPoint(place, true);
            place = {place.x + side * std::cos(way), place.y + side * std::sin(way)};
            f.AddPoint(place, true);
            const DPKHandle line = f.AddLine(2 * i, 2 * i + 1), before = lastLine;
            f.AddDistance(2 * i, 2 * i + 1);
            lastLine = line;
            if (i == 0) {
                DPKCreateFixation(f.context, f.points[0]);
                DPKCreateHorizontality(f.context, line);
            } else {
                const double bend = bendAt(i) * turn, chord = way - bend / 2, c = std::cos(chord), s = std::sin(chord);
                const double inwards = bendAt(i) * off;
                const Place& start = f.meant[2 * i];
                const double centre[2] = {start.x - along * c - inwards * s, start.y - along * s + inwards * c};
                const double axis[2] = {c, s}, across[2] = {-s, c};
                const DPKHandle arc = kind == Corner::Elliptic ? DPKCreateEllipse(f.context, centre, axis, a, b)
                                                               : DPKCreateCircle(f.context, centre, b);
                for (const int end : {2 * i - 1, 2 * i}) DPKCreateIncidence(f.context, f.points[end], arc);
                for (const DPKHandle touched : {before, line}) DPKCreateTangency(f.context, arc, touched);
                if (kind == Corner::Elliptic) {
                    DPKCreateMajorRadius(f.context, a, arc);
                    DPKCreateMinorRadius(f.context, b, arc);
                } else if (kind != Corner::Free) {
                    firstArc ? DPKCreateEqualRadius(f.context, firstArc, arc) : DPKCreateRadius(f.context, b, arc);
                    if (!firstArc) firstArc = arc;
                }
                if (i % 5) {
                    DPKCreateAngle(f.context, bend, before, line);
                } else if (kind == Corner::Symmetric) {
                    DPKCreateSymmetric(f.context, DPKCreateLine(f.context, centre, across), f.points[2 * i - 1],
                                       f.points[2 * i]);
                }
            }
            const double bend = bendAt(i + 1) * turn;
            place = {place.x + 2 * along * std::cos(way + bend / 2), place.y + 2 * along * std::sin(way + bend / 2)};
            way += bend;
        }
    }

    void AddPoint(Place place, bool exact = false) {
        meant.push_back(place);
        const double drawn[2] = {exact ? place.x : Shaken(place.x), exact ? place.y : Shaken(place.y)};
        points.push_back(DPKCreatePoint(context, drawn));
    }
    void AddDistance(int a, int b) {
        const double length = std::hypot(meant[a].x - meant[b].x, meant[a].y - meant[b].y);
        dimensions.push_back(DPKCreateDistance(context, length, points[a], points[b]));
    }
    // Through two points, as they are drawn.
    DPKHandle AddLine(int a, int b) {
        const Place from = PlaceOf(a), to = PlaceOf(b);
        const double length = std::hypot(to.x - from.x, to.y - from.y);
        const double location[2] = {from.x, from.y}, along[2] = {(to.x - from.x) / length, (to.y - from.y) / length};
        const DPKHandle line = DPKCreateLine(context, location, along);
        DPKCreateIncidence(context, points[a], line);
        DPKCreateIncidence(context, points[b], line);
        return line;
    }

private:
    static int bendAt(int corner) { return corner % 4 < 2 ? 1 : -1; }

    static constexpr double Pi = 3.14159265358979323846;

    double Shaken(double value) { return value + shake_(random_); }

    std::mt19937 random_;
    std::uniform_real_distribution<double> shake_;
};
