#pragma once

#include <cmath>
#include <vector>

class DPKEPSystem;

// Where the unknowns of a point, a line and a rigid motion stand in a problem. A line is cos*x + sin*y = dist, a
// motion turns by (cos, sin) and then shifts by (x, y).
struct EPPointIndices {
    int x = -1, y = -1;
};
struct EPLineIndices {
    int sin = -1, cos = -1, dist = -1;
};
struct EPMotionIndices {
    int x = -1, y = -1, sin = -1, cos = -1;
};

// What the variables of a problem are in the drawing: points, lines, and bodies with what lies in them. The equations
// hold without that, but only who knows it finds the shortest steps: each line and each body turns about its own
// middle, and not about the origin.
struct DPKEPFigure {
    struct PointOnLine {
        EPLineIndices line;
        EPPointIndices point;
    };
    struct PlacedPoint {
        EPMotionIndices frame;
        EPPointIndices point;
        double x, y; // in the frame
    };
    struct PlacedLine {
        EPMotionIndices frame;
        EPLineIndices line;
        double cos, sin, dist; // in the frame
    };
    struct Line {
        EPLineIndices line;
        double x, y; // where it was drawn
    };
    struct Body {
        EPMotionIndices frame;
        double x, y; // its middle in the frame
    };

    // The middle of some points, and how far from it they lie in the root mean square.
    struct Middle {
        double count = 0, x = 0, y = 0, squares = 0;

        void Add(double px, double py) {
            count += 1;
            // Running means: sums of squares would lose all digits far from the origin.
            double dx = px - x, dy = py - y;
            x += dx / count;
            y += dy / count;
            squares += dx * (px - x) + dy * (py - y);
        }
        double Radius() const { return count > 0 ? std::sqrt(squares / count) : 0.0; }
        // How far apart they lie from each other, about.
        double Spacing() const { return count > 0 ? std::sqrt(squares) / count : 0.0; }
    };

    explicit DPKEPFigure(unsigned variableCount) : isDerived(variableCount), axes_(variableCount) {}

    // Something is measured from the point.
    void NoteMeasured(EPPointIndices point) {
        axes_[point.x] = Axis::X;
        axes_[point.y] = Axis::Y;
    }
    bool IsMeasured(int variable) const { return axes_[variable] != Axis::None; }
    // The farthest that such a point goes, along an axis.
    double WayBetween(const std::vector<double>& one, const std::vector<double>& other) const;
    // From the first such point to the last, along an axis.
    double SizeOf(const std::vector<double>& values) const;

    // Lines turn about the middle of their own points or where they were drawn, bodies with all that they hold about
    // theirs. Answers where each line turns, by its distance.
    std::vector<Middle> SetLevers(DPKEPSystem& system) const;
    // Bodies may have been seen from other frames when the values were noted: each goes where its parts lie.
    void FitBodies(std::vector<double>& values) const;

    std::vector<PointOnLine> pointsOnLines;
    std::vector<PlacedPoint> placedPoints;
    std::vector<PlacedLine> placedLines;
    std::vector<Line> lines;
    std::vector<Body> bodies;
    std::vector<char> isDerived; // by variable: it only relates others, and has no place of its own

private:
    enum class Axis : char { None, X, Y };

    std::vector<Middle> findMiddlesOfBodies(const std::vector<double>& x,
                                            const std::vector<Middle>& turnsOfLines) const;
    void setLeversOfBodies(DPKEPSystem& system, const std::vector<Middle>& middles, double reach) const;

    std::vector<Axis> axes_; // by variable
};
