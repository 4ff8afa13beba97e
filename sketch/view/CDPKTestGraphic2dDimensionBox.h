#pragma once
// What one presentation shows. Segments, curves and infinite lines grow with the view; strokes, marks and the text keep
// their size on the screen: they are given in millimetres around places of the sketch.
//
// Geometry needs one part of all this, symbols of constraints several.

#include "sketch/view/ViewMapping.h"

#include <Geom2d_Curve.hxx>

#include <array>
#include <optional>
#include <string>
#include <vector>

enum class LineType { Solid = 1, Dashed = 2 };
enum class LineWidth { Thin = 1, Thick = 5 };
enum class MarkKind { Point = 1, Plus = 2, Circle = 4 };

// Colours by number; those of the rigid sets follow from the first one on.
enum ColorIndex : int {
    White = 1,
    Black = 2,
    Red = 3, // constraints that are surplus or in conflict
    Green = 4,
    Blue = 5,   // under the pointer
    Yellow = 6, // previews
    Sienna = 7,
    Orange = 8, // selected
    LightGray = 9,
    LightSeaGreen = 10,
    Gray50 = 11, // grid
    Gray70 = 12,
    FirstSetColor = 13,
    LastSetColor = 20,
};

struct BoxSegment {
    gp_XY from, to;
};

// A part of a curve, followed as finely as the zoom asks for.
class BoxCurve {
public:
    // A continuation shows where an edge would go on.
    BoxCurve(const Handle(Geom2d_Curve) & curve, double first, double last, bool isContinuation = false);
    bool IsContinuation() const { return isContinuation_; }
    // No point of the curve is farther than this from the line through the answer.
    const std::vector<gp_XY>& Follow(double tolerance) const;
    const Bounds& GetBounds() const { return bounds_; }

private:
    Handle(Geom2d_Curve) curve_;
    double first_;
    double last_;
    bool isContinuation_;
    Bounds bounds_;
    mutable std::vector<gp_XY> points_;
    mutable double tolerance_ = 0;
};

struct BoxLine {
    gp_XY location, direction;
};

struct BoxMark {
    MarkKind kind;
    double size; // millimetres
    gp_XY place;
    gp_XY offset{0, 0}; // millimetres

    gp_XY InWindow(const ViewMapping& view) const {
        return view.ToWindow(place) + gp_XY(offset.X(), -offset.Y()) * view.PixelsPerMillimetre();
    }
    Bounds RoomInWindow(const ViewMapping& view) const {
        const double half = size / 2 * view.PixelsPerMillimetre();
        return Bounds::Around(InWindow(view), half, half);
    }
};

struct BoxText {
    std::string text;
    gp_XY place{0, 0};
    // 1: the text begins at the place, 0: its middle is there, -1: it ends there.
    int horizontal = 0;
    int vertical = 0;
    double width = 0;      // millimetres, as the font has it
    bool isLetter = false; // no value, and makes way for one
    int row = 0;           // away from the place, where another text lies there; less than 0: past it

    Bounds InWindow(const ViewMapping& view) const;
};
inline constexpr double textHeight = 3; // millimetres, of a digit

// Strokes around one place, in millimetres.
struct CDPKTestGraphic2dUnscalable {
    gp_XY anchor;
    std::vector<BoxSegment> strokes;

    void AddSegment(double x1, double y1, double x2, double y2) { strokes.push_back({{x1, y1}, {x2, y2}}); }
    void AddSegment(const gp_XY& from, const gp_XY& to) { strokes.push_back({from, to}); }
    // The strokes' ends, in pixels.
    std::vector<BoxSegment> InWindow(const ViewMapping& view) const;
};

struct CDPKTestGraphic2dDimensionBox {
    std::vector<BoxSegment> segments;
    std::vector<BoxCurve> curves;
    std::vector<BoxMark> marks;
    std::optional<BoxLine> line;
    std::optional<BoxText> text;
    // Two; where four are given, the second two stand in for the first when those come too close on the screen.
    std::vector<CDPKTestGraphic2dUnscalable> parts;

    int color = White;
    LineType type = LineType::Solid;
    LineWidth width = LineWidth::Thin;

    // Picked where the pointer meets nothing else: the surroundings of a small thing, the rest of an arc.
    std::optional<gp_XY> surroundings;
    std::optional<BoxCurve> undrawn;
    bool isSymbol = false;
    bool isWholeCircle = false; // an area that takes a part of it takes it all

    void AddSegment(const gp_XY& from, const gp_XY& to) { segments.push_back({from, to}); }
    std::array<const CDPKTestGraphic2dUnscalable*, 2> VisibleParts(const ViewMapping& view) const;
    // Where rings and strokes stand in the window that say all that a symbol without a text has to say.
    std::vector<Bounds> SmallSymbols(const ViewMapping& view) const;
    // Of what grows with the view. An infinite line counts by its location.
    const Bounds& GetBounds() const { return bounds_; }
    // Without continuations: the circle of a flat arc is many times as large as the sketch.
    Bounds GetOwnBounds() const;
    void UpdateBounds();
    // False when nothing of it can be seen.
    bool IsVisible(const ViewMapping& view, const Bounds& visible) const;

private:
    Bounds bounds_;
};

// Everything of one pen is drawn at once; greater pens cover smaller ones. A part stays visible among its symbols,
// however many there are, and what is wrong or selected lies over both.
struct BoxPen {
    enum class Layer { HoldingSymbols, Edges, Points, OtherSymbols };

    Layer layer;
    int color;
    LineType type;
    LineWidth width;
    bool isFaulty; // also while the selection gives it another colour

    BoxPen(const CDPKTestGraphic2dDimensionBox& box, int color)
        : layer(LayerOf(box, color)), color(color), type(box.type), width(box.width), isFaulty(box.color == Red) {}
    auto operator<=>(const BoxPen&) const = default;

private:
    static Layer LayerOf(const CDPKTestGraphic2dDimensionBox& box, int color) {
        if (box.isSymbol) return color == Green ? Layer::HoldingSymbols : Layer::OtherSymbols;
        return box.marks.size() == 1 ? Layer::Points : Layer::Edges;
    }
};
