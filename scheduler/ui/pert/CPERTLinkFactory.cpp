/*
 * Keeps the link classes sorted by identifier and draws links in their colours. Four classes are
 * there from the start; classOf() adds others as constraints turn up, and dropMissing() takes out
 * those whose constraint class has left the project. Links refer to these objects directly, so a
 * class may only be dropped once no link uses it. paintLink() serves chart and key alike, and fits
 * the line to the palette and to the visible part.
 */
#include "scheduler/ui/pert/CPERTLinkFactory.h"

#include "scheduler/model/TQXUid.h"
#include "scheduler/model/model.h"
#include "scheduler/ui/common/text.h"

#include <QLineF>
#include <QPainter>

#include <algorithm>
#include <optional>

CPERTLinkFactory::CPERTLinkFactory() {
    // attachedJobs() returns the front of the list, so this identifier has to sort before the
    // others.
    add({TQXUid<otConstraintClass>(0), "Attached job", {0, 64, 255}, {0, 64, 255}});
    add({idJobOrderCC, "Job order", {0, 0, 0}, {255, 255, 255}});
    add({idConveyorCC, "Conveyor jobs", {0, 128, 0}, {0, 255, 0}});
    add({idUnsimultCC, "Unsimultaneous jobs", {212, 64, 128}, {255, 128, 212}});
}

// Doesn't look for a duplicate; classOf() searches before it adds.
PERTLinkClass& CPERTLinkFactory::add(PERTLinkClass added) {
    const auto place = std::lower_bound(classes_.begin(), classes_.end(), added.id,
                                        [](const auto& one, const TUid& id) { return one->id < id; });
    return **classes_.insert(place, std::make_unique<PERTLinkClass>(std::move(added)));
}

PERTLinkClass& CPERTLinkFactory::classOf(const IQXStatementClass& statementClass) {
    const TUid id = statementClass.getID();
    const auto found = std::find_if(classes_.begin(), classes_.end(), [&](const auto& one) { return one->id == id; });
    PERTLinkClass& linkClass = found == classes_.end() ? add({id, {}, {0, 0, 128}, {0, 0, 128}}) : **found;
    // A class of the project's own is named anew at each call, so a renaming shows. A predefined
    // one keeps the name given in the constructor, and takes the model's only when it has none.
    if (!statementClass.isPredefined() || linkClass.name.isEmpty()) linkClass.name = nameOf(&statementClass);
    return linkClass;
}

void CPERTLinkFactory::dropMissing(const IQXProject& project) {
    std::erase_if(classes_,
                  [&](const auto& one) { return !one->id.isNamed() && !project.findStatementClass(one->id); });
}

QColor frameColour(const QPalette& palette) {
    const QColor base = palette.color(QPalette::Base), text = palette.color(QPalette::Text);
    // Two parts background to one part text: white 255 and black 0 give 170, a light grey.
    const auto mix = [](int a, int b) { return (2 * a + b) / 3; };
    return {mix(base.red(), text.red()), mix(base.green(), text.green()), mix(base.blue(), text.blue())};
}

// A dark line on a dark background turns light.
static QColor lineColour(const QColor& colour, const QPalette& palette) {
    constexpr int bright = 110, lightened = 170; // a full blue is dark to the eye
    const int background = palette.color(QPalette::Base).lightness();
    if (background > 127 || qGray(colour.rgb()) > bright) return colour;
    // Black, of lightness 0, becomes white; a blue of lightness 127 would only reach 128 and is
    // raised to 170. The hue of black and greys is -1, for which 0 stands in.
    return QColor::fromHsl(std::max(colour.hslHue(), 0), colour.hslSaturation(),
                           std::max(255 - colour.lightness(), lightened));
}

// The part of the line inside the rectangle; nothing when it passes by. Charts are far longer than what is seen of
// them.
static std::optional<QLineF> clipped(const QLineF& line, const QRectF& rect) {
    double from = 0, to = 1;
    // Narrows the shares of the line, from 0 to 1, that lie between two bounds. A line from x = 0
    // to 1000 with bounds 200 and 300 keeps 0.2 to 0.3. One that runs parallel to the bounds is
    // wholly in or out, and would divide by zero.
    const auto cut = [&](double start, double change, double low, double high) {
        if (change == 0) return start >= low && start <= high;
        const double enter = ((change > 0 ? low : high) - start) / change,
                     leave = ((change > 0 ? high : low) - start) / change;
        from = std::max(from, enter);
        to = std::min(to, leave);
        return from <= to;
    };
    if (!cut(line.x1(), line.dx(), rect.left(), rect.right()) || !cut(line.y1(), line.dy(), rect.top(), rect.bottom()))
        return {};
    return QLineF(line.pointAt(from), line.pointAt(to));
}

void paintLink(QPainter& painter, const PERTLinkClass& style, const QPalette& palette, const QLineF& line,
               const QRectF& visible) {
    // Wider by an arrow's length, so that an arrow whose tip is just out of sight still shows its
    // rear part.
    const QRectF around = visible.adjusted(-arrowLength, -arrowLength, arrowLength, arrowLength);
    painter.setPen(lineColour(style.line, palette));
    painter.setBrush(style.fill);
    if (const auto seen = clipped(line, around)) painter.drawLine(*seen);
    if (around.contains(line.p1())) painter.drawEllipse(line.p1(), circleRadius, circleRadius);
    // A line shorter than a pixel has no usable direction, so it gets no arrow.
    if (line.length() < 1 || !around.contains(line.p2())) return;
    const QPointF along = (line.p2() - line.p1()) / line.length(), aside(-along.y(), along.x());
    const QPointF back = line.p2() - along * arrowLength;
    // For a line from (0, 0) to (100, 0) the corners are (100, 0), (90, 3) and (90, -3).
    painter.drawPolygon(QPolygonF({line.p2(), back + aside * arrowHalfWidth, back - aside * arrowHalfWidth}));
}
