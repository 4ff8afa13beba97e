/*
 * Holds the line that joins two boxes and keeps it in step with them. The constructor enters the
 * link in the lists of both boxes, which call route() whenever they move or change size. The link
 * lies under the boxes, so each box paints again what it hides, through draw(), and updateEnds()
 * asks them to do so.
 */
#include "scheduler/ui/pert/CPERTLink.h"

#include "scheduler/ui/pert/CPERTChartView.h"

#include <QCursor>
#include <QPainter>
#include <QStyleOptionGraphicsItem>

#include <cmath>

CPERTLink::CPERTLink(CPERTChartView& chart, IQXObject* object, PERTLinkClass& linkClass, CPERTVertex& first,
                     CPERTVertex& second, int lane)
    : object(object), linkClass(linkClass), first(first), second(second), chart_(chart), lane_(lane) {
    // Boxes left at Qt's default height of 0 thus cover the link and take the mouse first.
    setZValue(-1);
    setCursor(Qt::CrossCursor);
    setFlag(ItemUsesExtendedStyleOption);
    first.links.push_back(this);
    // A link from a box to itself is listed once, or the box would route and draw it twice.
    if (&first != &second) second.links.push_back(this);
    route();
}

// Both boxes must still exist here. Since this changes their lists, code that deletes links must
// not be iterating over such a list.
CPERTLink::~CPERTLink() {
    for (CPERTVertex* box : {&first, &second}) std::erase(box->links, this);
}

// An end at a job lies just inside its border, so that the arrow stands on the box; one at a junction in its middle.
static QPointF endAt(const CPERTVertex& box, const QPointF& centre, const QPointF& other) {
    if (!dynamic_cast<const CPERTJob*>(&box)) return centre;
    // The right and bottom give up 5 pixels: the shadow's 4 and one for the border.
    const QRectF inside = QRectF(box.getRect()).adjusted(1, 1, -5, -5);
    if (!inside.contains(centre) || inside.contains(other)) return centre;
    const QPointF way = other - centre;
    double share = 1;
    // The nearer border wins. In a box of 100 by 60 at the origin, with the other end 200 right
    // and 100 down of the centre, the shares are 45/200 = 0.225 and 25/100 = 0.25, so the line
    // ends at (95, 52.5).
    if (way.x() != 0) share = std::min(share, ((way.x() > 0 ? inside.right() : inside.left()) - centre.x()) / way.x());
    if (way.y() != 0) share = std::min(share, ((way.y() > 0 ? inside.bottom() : inside.top()) - centre.y()) / way.y());
    return centre + way * share;
}

void CPERTLink::route() {
    prepareGeometryChange();
    // Called before and after the change, so that the boxes wipe the old end and paint the new
    // one.
    updateEnds();
    QPointF from = QRectF(first.getRect()).center(), to = QRectF(second.getRect()).center();
    // The lanes don't depend on which end a link begins at.
    const bool forward = std::pair(from.x(), from.y()) <= std::pair(to.x(), to.y());
    const QPointF way = forward ? to - from : from - to;
    if (const double length = std::hypot(way.x(), way.y()); length > 0) {
        // Centres at (0, 0) and (100, 0) with lane 6 give (0, -6), whichever box is first.
        const QPointF aside = QPointF(way.y(), -way.x()) / length * lane_;
        from += aside;
        to += aside;
    }
    line_ = {endAt(first, from, to), endAt(second, to, from)};
    updateEnds();
}

// What the boxes paint of this link
void CPERTLink::updateEnds() {
    constexpr double reach = 2 * arrowLength;
    const QPointF corner(reach, reach);
    first.update(QRectF(line_.p1() - corner, line_.p1() + corner).translated(-first.pos()));
    second.update(QRectF(line_.p2() - corner, line_.p2() + corner).translated(-second.pos()));
}

void CPERTLink::setHighlighted(bool highlighted) {
    highlighted_ = highlighted;
    update();
    updateEnds();
}

QRectF CPERTLink::boundingRect() const { return QRectF(line_.p1(), line_.p2()).normalized().adjusted(-6, -6, 6, 6); }

// Without this, Qt would take the whole bounding rectangle of a slanting link as hit by the mouse.
QPainterPath CPERTLink::shape() const {
    QPainterPath path(line_.p1());
    path.lineTo(line_.p2());
    QPainterPathStroker stroker;
    stroker.setWidth(5);
    return stroker.createStroke(path);
}

void CPERTLink::paint(QPainter* painter, const QStyleOptionGraphicsItem* option, QWidget*) {
    draw(*painter, option->exposedRect);
}

void CPERTLink::draw(QPainter& painter, const QRectF& visible) const {
    painter.setRenderHint(QPainter::Antialiasing);
    paintLink(painter, linkClass, chart_.getLook().palette, line_, visible);
    if (highlighted_) {
        const QColor& colour = linkClass.line;
        const QColor inverse(255 - colour.red(), 255 - colour.green(), 255 - colour.blue());
        for (const QPointF& end : {line_.p1(), line_.p2()}) {
            painter.fillRect(QRectF(end - QPointF(4, 4), QSizeF(8, 8)), inverse);
            painter.setPen(colour);
            painter.setBrush(Qt::NoBrush);
            painter.drawRect(QRectF(end - QPointF(4, 4), QSizeF(8, 8)));
        }
    }
    painter.setRenderHint(QPainter::Antialiasing, false);
}
