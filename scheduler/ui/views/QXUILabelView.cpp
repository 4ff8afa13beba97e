/*
 * Paints the icon and name of one object and, for a discrete one, four colour samples with their
 * texts. setObject() stores the pointer, measure() works out how much room the content takes, and
 * layoutBars() turns that into scroll ranges. paintEvent() repeats the arithmetic of measure() and
 * shifts the content by the values of the bars, so the two must be changed together.
 */
#include "scheduler/ui/views/QXUILabelView.h"

#include "scheduler/ui/common/objectImages.h"
#include "scheduler/ui/common/text.h"
#include "scheduler/ui/common/usages.h"
#include "scheduler/ui/views/diagramColours.h"

#include <QContextMenuEvent>
#include <QPainter>
#include <QScrollBar>

namespace {

constexpr int margin = 7, nameLeft = 32, sampleLeft = 14, sampleWidth = 36, keyLeft = 57;
// The order matters: a key is added to txValueInterval to find its text, so the texts must follow
// each other in this order.
enum Key { ValueInterval, ValueBounds, CapacityInterval, CapacityBounds, keyCount };

} // namespace

QXUILabelView::QXUILabelView(QWidget* parent) : QAbstractScrollArea(parent) {
    setFrameShape(QFrame::NoFrame);
    setFocusPolicy(Qt::NoFocus);
    verticalScrollBar()->setSingleStep(20);
}

// The same object is laid out again too, because its name may have become longer; only a different
// one scrolls back to the start.
void QXUILabelView::setObject(const IQXObject* object) {
    if (object != object_) {
        horizontalScrollBar()->setValue(0);
        verticalScrollBar()->setValue(0);
    }
    object_ = object;
    layoutBars();
    viewport()->update();
}

QSize QXUILabelView::measure() const {
    const auto* component = dynamic_cast<const IQXComponent*>(object_);
    if (!component) return {};
    const QFontMetrics name(labelFont());
    QSize size(nameLeft + name.horizontalAdvance(nameOf(component)) + margin, 2 * margin + name.height());
    if (object_->getObjectType() != otDiscrete) return {size.width(), 0}; // its strip is as high as a row
    // Each key adds one line and a pixel of space. With a name 16 high and a font 15 high this
    // gives 30 + 4 * 19 = 106.
    for (int key = 0; key < keyCount; ++key) {
        const int width = keyLeft + fontMetrics().horizontalAdvance(desktop::GetText(txValueInterval + key)) + margin;
        size = {std::max(size.width(), width), size.height() + std::max(fontMetrics().height(), 18) + 1};
    }
    return size;
}

// Without an object measure() gives an invalid size, the differences are negative and both ranges
// end at 0. If a bar appears and narrows the viewport, resizeEvent() comes back here with the new
// size.
void QXUILabelView::layoutBars() {
    const QSize hidden = measure() - viewport()->size();
    horizontalScrollBar()->setRange(0, std::max(hidden.width(), 0));
    verticalScrollBar()->setRange(0, std::max(hidden.height(), 0));
    horizontalScrollBar()->setPageStep(viewport()->width());
    verticalScrollBar()->setPageStep(viewport()->height());
}

void QXUILabelView::resizeEvent(QResizeEvent*) { layoutBars(); }

void QXUILabelView::paintEvent(QPaintEvent*) {
    const auto* component = dynamic_cast<const IQXComponent*>(object_);
    if (!component) return;
    QPainter painter(viewport());
    painter.translate(-horizontalScrollBar()->value(), -verticalScrollBar()->value());
    const QFontMetrics name(labelFont());
    objectImage(getObjectImage(object_)).paint(&painter, margin, margin + (name.height() - 16) / 2, 16, 16);
    painter.setFont(labelFont());
    painter.drawText(nameLeft, margin + name.ascent(), nameOf(component));
    if (object_->getObjectType() != otDiscrete) return;

    painter.setFont(font());
    // Must be the same line height as in measure(), or the last key could not be scrolled into
    // sight.
    const int line = std::max(fontMetrics().height(), 18);
    int top = 2 * margin + name.height();
    for (int key = 0; key < keyCount; ++key, top += line + 1) {
        const QRect box(sampleLeft, top + 2, sampleWidth, line - 4);
        const int middle = top + line / 2;
        switch (key) {
        case ValueInterval:
            painter.fillRect(box, diagramColours::value);
            break;
        case CapacityInterval:
            painter.fillRect(box, QBrush(diagramColours::capacity, Qt::DiagCrossPattern));
            break;
        default:
            painter.setPen(key == ValueBounds ? QPen(diagramColours::valueBound(palette()), 2)
                                              : QPen(diagramColours::capacityBound));
            painter.drawLine(box.left(), middle, box.right(), middle);
        }
        painter.setPen(palette().color(QPalette::Text));
        painter.drawText(QRect(keyLeft, top, 1000, line), Qt::AlignVCenter, desktop::GetText(txValueInterval + key));
    }
}

void QXUILabelView::contextMenuEvent(QContextMenuEvent* event) { event->ignore(); } // the pane shows the object's menu
