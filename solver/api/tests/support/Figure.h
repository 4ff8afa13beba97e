#pragma once

#include "solver/api/DPKPublicAPI.h"

#include <array>
#include <iosfwd>
#include <random>
#include <vector>

// A figure by its geometry alone: shapes, and relations that hold between them. It knows nothing of the solver and can
// judge it therefore: whether a drawing holds its relations, how far it has to go for them at least, and whether a
// relation follows from the others.
//
// Unknowns are ways: how far a place goes, or how far the end of an arm goes that turns with a line. The nearest figure
// is found by steps of least length that end where the tangents of all relations meet.
class Figure {
public:
    struct Shape {
        int32_t kind;
        double x = 0, y = 0;    // of a line, the place on it that is followed
        double angle = 0;       // of lines, ellipses and curves
        double radii[2] = {};   // of a circle only the first
        int ends[2] = {-1, -1}; // points, of a segment
        bool isFixed = false;
        std::array<double, 6> Params() const; // as the solver has them
    };
    struct Relation {
        int32_t kind;
        std::vector<int> shapes;
        double value = 0;
        std::vector<double> form = {}; // that a rigid set keeps
    };
    std::vector<Shape> shapes;
    std::vector<Relation> relations;

    static constexpr double Arm = 3;          // what turns is measured at this distance
    static constexpr double Tolerance = 5e-6; // with angles at the end of the arm
    static constexpr double HalfCurve = 4;    // a curve is x = u*u/4, y = u in its frame, with u up to here

    static bool HasValue(int32_t kind);
    bool IsOfSegment(const Relation& relation) const;
    // What its value would have to be.
    double Measure(const Relation& relation) const;
    // Lengths that are 0 where it holds.
    std::vector<double> Misses(const Relation& relation) const;
    double WorstMiss() const;
    // Of the members of a rigid set, the first two of which are points: their distance, then where the others lie in
    // the frame that these two make, how they are turned and how large they are.
    std::vector<double> FormOf(const std::vector<int>& members) const;
    // Where shapes touch in a point that both go through: how far the place is off in which they would touch exactly.
    double WorstCorner() const;
    bool Holds() const { return WorstMiss() <= Tolerance; }

    // Goes to the nearest place where everything holds; false when there seems to be none.
    bool Approach();
    // The smallest share of any condition that is its own, not that of earlier ones: 0 when one follows from others.
    double Independence() const;
    enum class Dependence { None, Follows, Unclear };
    Dependence DependenceOf(const Relation& relation, std::mt19937& random) const;

    // Follows lines where they pass what has a relation to them.
    void FollowLines();
    // How far a shape lies from the same one in another drawing, and the farthest of all.
    double WayOf(int shape, const Figure& other) const;
    double WayTo(const Figure& other) const;
    // Whether shapes that hang together lie the other way from each other in a solution, though the nearest one leaves
    // them nearly as they are here: a figure was mirrored or turned round.
    bool IsTurnedRound(const Figure& solution, const Figure& nearest) const;
    // Whether circles lie on the same sides of the lines that they touch.
    bool TouchesAlike(const Figure& other) const;
    // Moves everything at random, each way by at most so much.
    void Shake(double most, std::mt19937& random);

    // What relations connect has one number. Fixed shapes connect nothing; theirs is -1.
    std::vector<int> Parts() const;
    void Append(const Figure& other);
    void Remove(int shape); // with its relations

    friend std::ostream& operator<<(std::ostream& out, const Figure& figure);

private:
    struct Ray {
        double x, y, dx, dy;
        double OffsetOf(double px, double py) const { return (py - y) * dx - (px - x) * dy; }
    };
    using Row = std::vector<double>;
    struct Basis; // of the directions that conditions ask for

    bool isStraight(int shape) const;
    Ray rayOf(int shape) const;
    double distance(int a, int b) const;
    double sideOf(int shape, double px, double py) const;
    double turnBetween(int a, int b) const;
    // One length for each condition that the relation makes.
    Row conditions(const Relation& relation, int joint) const;
    double touch(int a, int b) const;
    bool mayBeArc(int shape) const;
    double extremeSide(int walked, int object) const;
    int sharedPoint(const Relation& tangency) const;
    double directionAt(int shape, int point) const;

    int wayCount(int shape) const;
    void go(int shape, int way, double length);
    std::vector<int> firstWays() const; // numbers of the unknowns
    std::vector<Row> rowsOf(const Relation& relation, const std::vector<int>& first);
    void goAlong(const Row& ways, const std::vector<int>& first);
    Basis basis();
};
