#pragma once
// The grid under a sketch: a net of lines, or circles with rays. Places snap to its crossings while it is shown.

#include "sketch/view/ViewMapping.h"

#include <vector>

struct RectangularGridValues {
    double x = 0;
    double y = 0;
    double xStep = 1;
    double yStep = 1;
    double angle = 0; // radians, as below

    bool IsUsable() const { return xStep > 0 && yStep > 0; }
};

struct CircularGridValues {
    double x = 0;
    double y = 0;
    double radiusStep = 10;
    int divisions = 8; // of a full turn
    double angle = 0;

    bool IsUsable() const { return radiusStep > 0 && divisions >= 1; }
};

// What a view shows of a grid.
struct GridPicture {
    struct Line {
        gp_XY from, to;
        bool isTenth;
    };
    struct Circle {
        gp_XY centre;
        double radius;
        bool isTenth;
    };
    std::vector<Line> lines;
    std::vector<Circle> circles;
    std::vector<gp_XY> points;
};

class Grid {
public:
    enum class Type { Rectangular, Circular };
    enum class DrawMode { Lines, Points };

    RectangularGridValues rectangular;
    CircularGridValues circular;

    void Activate(Type type, DrawMode mode);
    void Deactivate() { isActive_ = false; }
    bool IsActive() const { return isActive_; }
    Type GetType() const { return type_; }

    // Without a grid, a place snaps to itself.
    gp_XY Snap(const gp_XY& place) const;
    // Where the lines would stand too close, only every tenth, hundredth ... is left.
    GridPicture Show(const ViewMapping& view) const;

private:
    GridPicture ShowNet(const ViewMapping& view) const;
    GridPicture ShowCircles(const ViewMapping& view) const;

    bool isActive_ = false;
    Type type_ = Type::Rectangular;
    DrawMode mode_ = DrawMode::Lines;
};
