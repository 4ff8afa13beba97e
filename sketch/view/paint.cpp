/*
 * Paints in two passes. PaintSketch fills the background and draws the grid and the displayed
 * objects that don't lie on top; PaintPassing adds those on top, the detected ones and the
 * previews, so on a shared surface it has to come second. Both hand lists of boxes with colours to
 * PaintObjects, where a Canvas first sorts lines and texts into layers by pen and then draws layer
 * after layer. Lists and layers only point into the boxes, which must stay unchanged until the
 * drawing is done. TextWidth measures with the font that the texts are painted in.
 */
#include "sketch/view/paint.h"

#include <QFontMetricsF>
#include <QGuiApplication>
#include <QPainter>
#include <QStaticText>

#include <algorithm>
#include <array>
#include <map>
#include <string>
#include <unordered_map>

namespace {

constexpr double thinLine = 0.13; // millimetres
constexpr double thickLine = 0.5;
constexpr double sharpness = 0.25; // pixels between a curve and what stands for it
constexpr float paleness = 0.45F;  // of what only shows where an edge would go on
// Fonts are measured at this size, and the results are then scaled by the height of a digit.
constexpr int measuredSize = 100;  // pixels

// Shades that read well on dark grey, and those for light backgrounds.
struct Shade {
    const char* onDark;
    const char* onLight;
};
// The index is the colour number, so rows must keep the order of the colour constants. A missing
// row would still compile and leave null strings at the end.
constexpr std::array<Shade, LastSetColor + 1> shades{{
    {"#f4f4f4", "#1c1c1c"}, // unused
    {"#f4f4f4", "#1c1c1c"}, // white
    {"#1c1c1c", "#f4f4f4"}, // black
    {"#ff5c57", "#c9211e"}, // red
    {"#5fd07a", "#1c7c36"}, // green
    {"#5cb0ff", "#0f5fd0"}, // blue
    {"#ffe05c", "#8f6b00"}, // yellow
    {"#c98252", "#8a4a22"}, // sienna
    {"#ffa136", "#c25f00"}, // orange
    {"#d3d3d3", "#5a5a5a"}, // light gray
    {"#20b2aa", "#0d736d"}, // light sea green
    {"#4a4a4a", "#d9d9d9"}, // gray 50: a grid stays in the background
    {"#626262", "#bcbcbc"}, // gray 70
    {"#ff6fb5", "#c4126f"}, // deep pink
    {"#d77a9c", "#8c1f4a"}, // maroon
    {"#ffc0cb", "#b45a6b"}, // pink
    {"#d08a5a", "#8a4a22"}, // sienna
    {"#7fffd4", "#128a66"}, // aquamarine
    {"#ff7bff", "#a812a8"}, // magenta
    {"#c9bd7a", "#6f662e"}, // khaki
    {"#8fb3bd", "#3f6470"}, // light blue
}};

QPointF ToPoint(const gp_XY& pixel) { return {pixel.X(), pixel.Y()}; }

QFont SymbolFont(int pixels) {
    QFont font = QGuiApplication::font();
    // Qt wants a pixel size above zero, but far reduced views can round it to 0.
    font.setPixelSize(std::max(pixels, 1));
    return font;
}

// Of a digit, in the measured size.
double DigitHeight() {
    // Measured once and kept, so a later change of the application's font has no effect here. The
    // application object must exist before the first call.
    static const double height =
        QFontMetricsF(SymbolFont(measuredSize)).tightBoundingRect(QStringLiteral("0")).height();
    return height;
}

// Collects everything by pen: one call draws thousands of lines.
class Canvas {
public:
    Canvas(const ViewMapping& view, const QColor& background) : view_(view), background_(background) {}

    void Add(const PaintedObject& object) {
        const CDPKTestGraphic2dDimensionBox& box = *object.box;
        // Objects with equal pens share a layer, and the order of the pens in the map becomes the
        // order of painting.
        Layer& layer = layers_[BoxPen(box, object.color)];
        for (const BoxSegment& segment : box.segments) AddLine(layer, segment.from, segment.to);
        for (const BoxCurve& curve : box.curves) AddCurve(layer, curve);
        if (box.line) {
            // Long enough for both ends to fall outside the view, however far off the location is.
            // With a view of 40 by 30 and a location 100 from its centre, far is 170: at most 100
            // to come level with the centre, and 70 more to leave the view. AddLine then clips it.
            const double far =
                visible_.Width() + visible_.Height() + (box.line->location - visible_.Centre()).Modulus();
            AddLine(layer, box.line->location - far * box.line->direction,
                    box.line->location + far * box.line->direction);
        }
        for (const BoxMark& mark : box.marks) AddMark(layer, mark);
        for (const CDPKTestGraphic2dUnscalable* part : box.VisibleParts(view_))
            if (part) AddStrokes(layer, *part);
        if (!box.text) return;
        // Values without enough room are kept apart, because Draw paints them together with their
        // own lines and not over the edges.
        std::vector<const BoxText*>& values = HasRoomForText(box) ? layer.values : layer.crampedValues;
        (box.text->isLetter ? layer.letters : values).push_back(&*box.text);
    }

    // The lines of what holds lie behind the edges, its values over them. But where these are larger than what they
    // measure, a part would vanish beneath them.
    void Draw(QPainter& painter) const {
        const auto holds = [](const BoxPen& pen) { return pen.layer == BoxPen::Layer::HoldingSymbols; };
        const auto draw = [&](auto first, auto last) {
            for (; first != last; ++first) {
                const auto& [pen, layer] = *first;
                DrawLines(painter, pen, layer);
                DrawTexts(painter, layer.letters, pen);
                DrawTexts(painter, layer.crampedValues, pen);
                if (!holds(pen)) DrawTexts(painter, layer.values, pen);
            }
        };
        // Relies on the order of BoxPen: everything from the first pen of OtherSymbols onwards is
        // painted last. Without such a pen this is the end of the map, and the second round draws
        // nothing.
        const auto firstOverAll = std::find_if(layers_.begin(), layers_.end(), [](const auto& each) {
            return each.first.layer == BoxPen::Layer::OtherSymbols;
        });
        draw(layers_.begin(), firstOverAll);
        // The values that the first round left out. They come after the edges, but before the
        // symbols that go over all.
        for (const auto& [pen, layer] : layers_)
            if (holds(pen)) DrawTexts(painter, layer.values, pen);
        draw(firstOverAll, layers_.end());
    }

private:
    // What one pen draws. Lines, curves, rings and crosses are already in window pixels; texts are
    // pointers into the boxes and are placed only when drawn.
    struct Layer {
        QVector<QLineF> lines, fineLines;
        QVector<QLine> crosses;
        std::vector<QPolygonF> curves, continuations;
        std::vector<std::pair<QPointF, double>> rings;
        std::vector<const BoxText*> letters, crampedValues, values;
    };

    // What is selected or under the pointer. A thin cross would hardly show there.
    static bool IsPicked(const BoxPen& pen) { return pen.color == Orange || pen.color == Blue; }

    void DrawLines(QPainter& painter, const BoxPen& pen, const Layer& layer) const {
        // In pixels, and at least 1 for the pen below. At 4 pixels per millimetre a thick line
        // gets 2, while a thin one would get 0.52 and is raised to 1.
        const double width = (pen.width == LineWidth::Thick ? thickLine : thinLine) * view_.PixelsPerMillimetre();
        const QColor color = ShadeOf(pen.color, background_);
        const Qt::PenStyle style = pen.type == LineType::Dashed ? Qt::DashLine : Qt::SolidLine;
        // Round joins would leave dots on curves: they cover the lines that they join.
        QPen strokes(color, std::max(width, 1.0), style, Qt::FlatCap, Qt::MiterJoin);
        painter.setBrush(Qt::NoBrush);
        painter.setPen(strokes);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.drawLines(layer.lines);
        for (const QPolygonF& curve : layer.curves) painter.drawPolyline(curve);
        QColor pale = color;
        pale.setAlphaF(paleness);
        // Continuations are dashed whatever the pen says, and only as strong as the paleness
        // allows, so they can't be taken for the edge itself.
        painter.setPen(QPen(pale, strokes.widthF(), Qt::DashLine, Qt::FlatCap));
        for (const QPolygonF& curve : layer.continuations) painter.drawPolyline(curve);

        // Constraints in conflict differ in more than their colour: marks are thick and texts underlined.
        strokes.setWidthF(pen.isFaulty || IsPicked(pen) ? 2 : 1);
        strokes.setStyle(Qt::SolidLine);
        painter.setPen(strokes);
        painter.drawLines(layer.fineLines);
        for (const auto& [centre, radius] : layer.rings) painter.drawEllipse(centre, radius, radius);
        strokes.setWidthF(IsPicked(pen) ? 3 : 1);
        painter.setPen(strokes);
        // Crosses lie on whole pixels, and smoothing would blur them. It is switched on again
        // afterwards for what follows.
        painter.setRenderHint(QPainter::Antialiasing, false);
        painter.drawLines(layer.crosses);
        painter.setRenderHint(QPainter::Antialiasing);
    }

    bool HasRoomForText(const CDPKTestGraphic2dDimensionBox& box) const {
        // Compares the longer side of the symbol with twice the text's width, both in pixels. A
        // text of 5 mm at 4 pixels per millimetre takes 20, so the symbol must be larger than 40.
        const double size = std::max(box.GetBounds().Width(), box.GetBounds().Height()) * view_.PixelsPerUnit();
        return size > 2 * box.text->width * view_.PixelsPerMillimetre();
    }

    void AddLine(Layer& layer, gp_XY from, gp_XY to) const {
        // The ends are copies, because Clip moves them to the border of the visible part. It
        // answers false if nothing of the line is inside.
        if (visible_.Clip(from, to)) layer.lines.append({ToPoint(view_.ToWindow(from)), ToPoint(view_.ToWindow(to))});
    }
    void AddCurve(Layer& layer, const BoxCurve& curve) const {
        // Spares the work of following a curve that lies wholly outside.
        if (!curve.GetBounds().Meets(visible_)) return;
        // Far enlarged, most of a curve lies outside.
        QPolygonF inside;
        std::vector<QPolygonF>& pieces = curve.IsContinuation() ? layer.continuations : layer.curves;
        const auto finish = [&] {
            if (inside.size() > 1) pieces.push_back(inside);
            inside.clear();
        };
        // The tolerance goes from pixels to sketch units, so a curve gets finer points as the view
        // is enlarged: at 50 pixels per unit it is 0.005.
        const std::vector<gp_XY>& points = curve.Follow(sharpness / view_.PixelsPerUnit());
        for (std::size_t i = 1; i < points.size(); ++i) {
            gp_XY from = points[i - 1], to = points[i];
            // A chord outside ends the piece. The next visible one starts a new polyline, so no
            // line is drawn across the gap.
            if (!visible_.Clip(from, to)) {
                finish();
                continue;
            }
            // Neighbouring chords share a point, so the start is needed only for the first chord
            // of a piece.
            if (inside.isEmpty()) inside << ToPoint(view_.ToWindow(from));
            inside << ToPoint(view_.ToWindow(to));
        }
        finish();
    }
    void AddMark(Layer& layer, const BoxMark& mark) const {
        const QPointF centre = ToPoint(mark.InWindow(view_));
        const double half = mark.size / 2 * view_.PixelsPerMillimetre();
        if (mark.kind == MarkKind::Circle) {
            layer.rings.emplace_back(centre, half);
            return;
        }
        // Rounded down to whole pixels for drawing without smoothing. A plus of 3 mm at 4 pixels
        // per millimetre gets arms of 6 pixels; marks of other kinds get arms of 0 and shrink to
        // the middle.
        const QPoint middle(qFloor(centre.x()), qFloor(centre.y()));
        const int arm = mark.kind == MarkKind::Plus ? qRound(half) : 0;
        layer.crosses.append({middle - QPoint(arm, 0), middle + QPoint(arm, 0)});
        layer.crosses.append({middle - QPoint(0, arm), middle + QPoint(0, arm)});
    }
    void AddStrokes(Layer& layer, const CDPKTestGraphic2dUnscalable& part) const {
        for (const BoxSegment& stroke : part.InWindow(view_))
            layer.fineLines.append({ToPoint(stroke.from), ToPoint(stroke.to)});
    }
    // Lines behind a text are dimmed, so that it can be read.
    void DrawTexts(QPainter& painter, const std::vector<const BoxText*>& texts, const BoxPen& pen) const {
        if (texts.empty()) return;
        const double height = textHeight * view_.PixelsPerMillimetre();
        // Picks the font size at which a digit is as high as wanted. If a digit is 72 pixels high
        // at size 100 and 9 are wanted, 12.5 is rounded to 13.
        QFont font = SymbolFont(qRound(measuredSize * height / DigitHeight()));
        font.setUnderline(pen.isFaulty);
        painter.setFont(font);
        const double ascent = QFontMetricsF(painter.font()).ascent();
        QColor dimmed = background_;
        dimmed.setAlphaF(0.7F);
        std::unordered_map<std::string, QStaticText> layouts; // many are equal
        painter.setPen(ShadeOf(pen.color, background_));
        // Texts beyond the window are skipped. The margin matches the pixel by which the dimmed
        // rectangle exceeds the text.
        const Bounds window = Bounds::Between({0, 0}, {view_.GetWidth(), view_.GetHeight()}).Grown(1);
        for (const BoxText* text : texts) {
            const Bounds place = text->InWindow(view_);
            if (!place.Meets(window)) continue;
            painter.fillRect(QRectF(ToPoint(place.low), ToPoint(place.high)).adjusted(-1, -1, 1, 1).toRect(), dimmed);
            // Equal texts share one layout, which is prepared when the text first turns up in this
            // call.
            const auto [layout, isNew] = layouts.try_emplace(text->text);
            if (isNew) {
                layout->second.setTextFormat(Qt::PlainText);
                layout->second.setText(QString::fromStdString(text->text));
            }
            // Static texts are placed by their upper left corner. The lower edge of the place
            // serves as the baseline, so the ascent leads up from there.
            painter.drawStaticText(QPointF(place.low.X(), place.high.Y() - ascent), layout->second);
        }
    }

    const ViewMapping& view_;
    const QColor background_;
    // Has to be declared after view_, which it reads while the canvas is being built. The margin
    // of 4 pixels, turned into sketch units, keeps the cut ends of clipped lines out of sight.
    const Bounds visible_ = view_.VisiblePart().Grown(4 / view_.PixelsPerUnit());
    std::map<BoxPen, Layer> layers_;
};

void PaintGrid(QPainter& painter, const ViewMapping& view, const Grid& grid, const QColor& background) {
    const GridPicture picture = grid.Show(view);
    const double scale = view.PixelsPerUnit();
    // Every tenth line and circle comes in the second round, so it lies over the ordinary ones
    // where they cross.
    for (const bool isTenth : {false, true}) {
        painter.setPen(QPen(ShadeOf(isTenth ? Gray70 : Gray50, background), 1));
        QVector<QLineF> lines;
        for (const GridPicture::Line& line : picture.lines)
            if (line.isTenth == isTenth)
                lines.append({ToPoint(view.ToWindow(line.from)), ToPoint(view.ToWindow(line.to))});
        painter.drawLines(lines);
        // Only circles are smoothed. It is switched off before the next round, so the grid's
        // straight lines stay sharp.
        painter.setRenderHint(QPainter::Antialiasing);
        for (const GridPicture::Circle& circle : picture.circles)
            if (circle.isTenth == isTenth)
                painter.drawEllipse(ToPoint(view.ToWindow(circle.centre)), circle.radius * scale,
                                    circle.radius * scale);
        painter.setRenderHint(QPainter::Antialiasing, false);
    }
    constexpr double pointSize = 2; // a single pixel is lost among the strokes of a sketch
    painter.setPen(QPen(ShadeOf(Gray70, background), pointSize));
    QPolygonF points;
    for (const gp_XY& point : picture.points) points << ToPoint(view.ToWindow(point));
    painter.drawPoints(points);
}

} // namespace

QColor ShadeOf(int color, const QColor& background) {
    // Numbers below White are shown as White, and those past the table as its last colour, so no
    // number reads outside it.
    const Shade& shade = shades[std::clamp<int>(color, White, LastSetColor)];
    return QColor(QLatin1String(background.lightnessF() > 0.5 ? shade.onLight : shade.onDark));
}

// Letter by letter, which is much faster than laying out the text. Numbers have no kerning.
double TextWidth(const std::string& text) {
    // Widths by letter, at the measured size. They are kept for as long as the program runs, like
    // the height of the digit that they are divided by.
    static std::unordered_map<char16_t, double> widths;
    double width = 0;
    for (const QChar letter : QString::fromStdString(text)) {
        const auto [known, isNew] = widths.try_emplace(letter.unicode());
        if (isNew) known->second = QFontMetricsF(SymbolFont(measuredSize)).horizontalAdvance(letter);
        width += known->second;
    }
    // The ratio to a digit's height doesn't depend on the font size, so it leads straight to
    // millimetres: letters 144 pixels wide with digits 72 high make twice textHeight.
    return width / DigitHeight() * textHeight;
}

void PaintObjects(QPainter& painter, const ViewMapping& view, const std::vector<PaintedObject>& objects,
                  const QColor& background) {
    // All visible objects are added before anything is drawn, because the layers mix the parts of
    // different objects.
    Canvas canvas(view, background);
    const Bounds visible = view.VisiblePart();
    for (const PaintedObject& object : objects)
        if (object.box->IsVisible(view, visible)) canvas.Add(object);
    canvas.Draw(painter);
}

// PaintSketch and PaintPassing call this with opposite values of onTop, so each displayed object
// is listed in just one of the two passes.
static std::vector<PaintedObject> CollectDisplayed(const ISession2D_InteractiveContext& context, bool onTop) {
    std::vector<PaintedObject> objects;
    for (const auto& object : context.GetDisplayed())
        if (ISession2D_InteractiveContext::IsOnTop(*object) == onTop)
            objects.push_back({&object->GetBox(), ISession2D_InteractiveContext::ShownColor(*object)});
    return objects;
}

void PaintSketch(QPainter& painter, const ViewMapping& view, const Grid& grid,
                 const ISession2D_InteractiveContext& context, const QColor& background) {
    painter.fillRect(QRectF(0, 0, view.GetWidth(), view.GetHeight()), background);
    PaintGrid(painter, view, grid, background);
    PaintObjects(painter, view, CollectDisplayed(context, false), background);
}

void PaintPassing(QPainter& painter, const ViewMapping& view, const CDPKTestSession2DInteractiveContext& context,
                  const QColor& background) {
    std::vector<PaintedObject> objects = CollectDisplayed(context, true);
    for (const CDPKTestAISShape* object : context.GetDetected())
        if (!ISession2D_InteractiveContext::IsSelected(*object)) objects.push_back({&object->GetBox(), Blue});
    for (const auto& preview : context.GetTemporaries())
        objects.push_back({&preview->GetBox(), preview->GetBox().color});
    PaintObjects(painter, view, objects, background);
}
