/*
 * Draws over time how much of a discrete object is taken and what its capacity is, and beside it a
 * label with a ruler of amounts. DiagramPane holds the shown object for both panes, and each works
 * out AmountScale::of() when it paints. Ruler and curves line up as long as both bodies have the
 * same top and height. findSteps() turns ranges of time into steps in pixels, from which the
 * diagram makes its fills and, through drawBounds(), its lines.
 */
#include "scheduler/ui/views/QXUIQDiagramView.h"

#include "scheduler/ui/common/menus.h"
#include "scheduler/ui/views/PaneGrid.h"
#include "scheduler/ui/views/QXUILabelView.h"
#include "scheduler/ui/views/QXUIMultiViewFrm.h"
#include "scheduler/ui/views/diagramColours.h"
#include "scheduler/ui/views/visibleTime.h"

#include <QContextMenuEvent>
#include <QPainter>
#include <QScrollBar>
#include <QWheelEvent>

#include <cmath>

namespace {

constexpr int margin = 14, lineWidth = 2;

// The capacity is the value of slot 0, which must exist, as it is read without a check.
TIInt capacityOf(const IQXDiscrete& discrete, const IQXSolution* solution) {
    return valueIn(solution, *discrete.getSlots().getAt(0)).asIInt();
}

// What is taken for some time, between two amounts; in pixels.
struct Step {
    // Y grows downwards, so the greater amount, to, has the smaller y.
    int left, right, from, to;
};

// The ranges must be in order of time, as the loop ends at the first one behind the visible part.
// Ranges that place() finds no pixels for are passed over.
template <class YOf>
std::vector<Step> findSteps(const IQXDiscreteRanges& ranges, const VisibleTime& visible, YOf yOf) {
    std::vector<Step> steps;
    for (const IQXDiscreteRange& range : ranges) {
        if (visible.isBehind(range.getBegin())) break;
        const auto pixels = visible.place(range.getBegin(), range.getEnd());
        if (!pixels) continue;
        const int before = steps.empty() ? pixels->left : steps.back().right;
        // With the last step ending at 100, a range from 110 on gets a step at amount 0 between
        // them. One from 102 on doesn't: a gap no wider than the line would only look like a
        // smear.
        if (pixels->left - before > lineWidth) // nobody works in between
            steps.push_back({before, pixels->left, yOf(0), yOf(0)});
        steps.push_back({pixels->left, pixels->right, yOf(range.getFrom()), yOf(range.getTo())});
    }
    return steps;
}

// Two lines, of the least and the most.
void drawBounds(QPainter& painter, const std::vector<Step>& steps) {
    for (std::size_t i = 0; i < steps.size(); ++i) {
        const Step& step = steps[i];
        // The first step is compared with itself, so its upright lines have no length.
        const Step& before = steps[i > 0 ? i - 1 : 0];
        painter.drawLine(step.left, before.from, step.left, step.from);
        painter.drawLine(step.left, before.to, step.left, step.to);
        painter.drawLine(step.left, step.from, step.right, step.from);
        painter.drawLine(step.left, step.to, step.right, step.to);
    }
}

} // namespace

// Both limits start at 0, so zero is part of the scale whatever the amounts are: 2 to 5 with a
// capacity of 8 gives 0 to 8. Ranges outside the visible time count too, which keeps the scale
// steady while the time axis scrolls.
AmountScale AmountScale::of(const IQXDiscrete& shown, const IQXSolution* solution, const QXUISession& session,
                            QRect body) {
    AmountScale scale{0, 0, body.top() + margin, body.height() - 2 * margin};
    const ProjectTime& time = session.getTime();
    const auto include = [&](int amount) {
        // An infinite bound would squeeze the finite amounts into nothing.
        if (time.isMinusInf(amount) || time.isPlusInf(amount)) return;
        scale.lower = std::min<std::int64_t>(scale.lower, amount);
        scale.upper = std::max<std::int64_t>(scale.upper, amount);
    };
    if (const auto* ranges = session.getSession()->getDiscreteRanges(shown, solution))
        for (const IQXDiscreteRange& range : *ranges) {
            include(range.getFrom());
            include(range.getTo());
        }
    const TIInt capacity = capacityOf(shown, solution);
    include(capacity.lo);
    include(capacity.hi);
    // Keeps the span from being empty when there is nothing above zero.
    if (scale.upper == 0) scale.upper = 1;
    return scale;
}

// Both panes ---------------------------------------------------------------------------------------------------------

void DiagramPane::setShownObject(IQXObject* object) {
    const bool fits = object && (object->getObjectType() == otDiscrete || object->getObjectType() == otQuantity);
    shown_ = fits ? object : nullptr;
    onShownObject();
    update();
}

// Does nothing unless the old object is the one shown. The new one is taken over without the check
// of its type in setShownObject().
void DiagramPane::exchangeObject(const IQXObject* old, IQXObject* now) {
    if (shown_ && shown_ == old) {
        shown_ = now;
        onShownObject();
        update();
    }
}

void DiagramPane::contextMenuEvent(QContextMenuEvent* event) {
    if (!shown_) return;
    // From the keyboard there is no mouse position to go by, so the menu opens at the pane's upper
    // left corner.
    const bool byMouse = event->reason() == QContextMenuEvent::Mouse;
    setFocus();
    desktop::ShowPopup(objectMenu(shown_->getObjectType()), byMouse ? event->globalPos() : mapToGlobal(QPoint()));
}

// Diagram ------------------------------------------------------------------------------------------------------------

QXUIQDiagramView::QXUIQDiagramView(QXUIMultiViewFrm& frame) : DiagramPane(frame) {
    connectTimeBar(*horizontalBar_, frame);
}

bool QXUIQDiagramView::needsHorizontalBar() const { return frame_.getGrid().showsChart(DiagramRow); }

void QXUIQDiagramView::onTimeAxisChanged() {
    updateTimeBar(*horizontalBar_, frame_);
    update();
}

void QXUIQDiagramView::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Right)
        frame_.scrollCells(1);
    else if (event->key() == Qt::Key_Left)
        frame_.scrollCells(-1);
    else
        QXView::keyPressEvent(event);
}

void QXUIQDiagramView::wheelEvent(QWheelEvent* event) { scrollSideways(*event); }

void QXUIQDiagramView::paintBody(QPainter& painter) {
    const QRect body = getBody();
    painter.fillRect(body, palette().base());
    const auto* discrete = dynamic_cast<const IQXDiscrete*>(shown_);
    if (!discrete || !getSession() || !getSession()->getSession()) return;
    const QXUISession& session = *getSession();
    const AmountScale scale = AmountScale::of(*discrete, getSolution(), session, body);
    // A body of 28 pixels or less is used up by the two margins.
    if (scale.height <= 0) return;

    const TimeAxis axis = axisOf(frame_, body.width());
    const int end = axis.xOf(axis.getEnd());
    const ProjectTime& time = session.getTime();
    const auto yOf = [&](int amount) { // an infinite amount leaves the diagram
        return time.isPlusInf(amount)    ? body.top() - 10
               : time.isMinusInf(amount) ? body.bottom() + 10
                                         : scale.yOf(amount);
    };

    // What is painted later lies on top: the zero line, the amounts taken, the capacity's pattern,
    // then the bounds of both.
    painter.setPen(getGridColor());
    painter.drawLine(0, scale.yOf(0), end, scale.yOf(0));

    std::vector<Step> steps;
    if (const auto* ranges = session.getSession()->getDiscreteRanges(*discrete, getSolution()))
        steps = findSteps(*ranges, VisibleTime(axis, time), yOf);
    for (const Step& step : steps)
        if (step.from != step.to)
            painter.fillRect(QRect(QPoint(step.left, step.to), QPoint(step.right, step.from)), diagramColours::value);
    const TIInt capacity = capacityOf(*discrete, getSolution());
    const int high = yOf(capacity.hi), low = yOf(capacity.lo);
    if (high != low)
        painter.fillRect(QRect(QPoint(0, high), QPoint(end, low)),
                         QBrush(diagramColours::capacity, Qt::DiagCrossPattern));

    // Square caps reach half a line width past the ends and so close the corners between upright
    // and level lines.
    painter.setPen(QPen(diagramColours::valueBound(palette()), lineWidth, Qt::SolidLine, Qt::SquareCap));
    drawBounds(painter, steps);

    painter.setPen(diagramColours::capacityBound);
    painter.drawLine(0, high, end, high);
    painter.drawLine(0, low, end, low);
}

// Label and scale ----------------------------------------------------------------------------------------------------

QXUIQDiagramHeaderView::QXUIQDiagramHeaderView(QXUIMultiViewFrm& frame)
    : DiagramPane(frame), label_(new QXUILabelView(this)) {
    setFocusPolicy(Qt::NoFocus);
}

void QXUIQDiagramHeaderView::onShownObject() {
    label_->setObject(shown_);
    layoutContent();
}

// Room for the longest number and one more character, such as a minus. From -20 to 150 there are 3
// digits; with a ruler of 20 and digits 7 wide that is max(20, 10 + 28) = 38.
int QXUIQDiagramHeaderView::getScaleWidth(const AmountScale& scale) const {
    const int digits = int(QString::number(std::max(std::abs(scale.lower), scale.upper)).size());
    const int ruler = frame_.getScale().getRulerHeight();
    return std::max(ruler, ruler / 2 + fontMetrics().horizontalAdvance('0') * (digits + 1));
}

// The label gets what the ruler leaves, or the whole body if the object is not discrete.
// paintBody() puts its strip there with the same getScaleWidth().
void QXUIQDiagramHeaderView::layoutContent() {
    const QRect body = getBody();
    int scaleWidth = 0;
    if (const auto* discrete = dynamic_cast<const IQXDiscrete*>(shown_); discrete && getSession())
        scaleWidth = getScaleWidth(AmountScale::of(*discrete, getSolution(), *getSession(), body));
    label_->setGeometry(body.adjusted(0, 0, -scaleWidth, 0));
    label_->update();
}

void QXUIQDiagramHeaderView::paintBody(QPainter& painter) {
    const QRect body = getBody();
    painter.fillRect(body, palette().base());
    const auto* discrete = dynamic_cast<const IQXDiscrete*>(shown_);
    if (!discrete || !getSession() || !getSession()->getSession()) return;
    const AmountScale scale = AmountScale::of(*discrete, getSolution(), *getSession(), body);
    const int width = getScaleWidth(scale), ruler = frame_.getScale().getRulerHeight(), right = body.right();
    const QRect strip(right - width + 1, body.top(), width, body.height());
    painter.fillRect(strip, diagramColours::paper);
    painter.setPen(Qt::black);
    painter.drawLine(strip.topLeft(), strip.bottomLeft());
    if (scale.height <= 0) return;

    // The smallest power of ten that keeps the ticks at least 4 pixels apart: at half a pixel per
    // unit, 1 is too dense and 10 gives 5 pixels. It ends only if pixelsPerUnit() is positive.
    std::int64_t step = 1;
    while (scale.pixelsPerUnit() * double(step) < 4) step *= 10;
    const int textHeight = fontMetrics().height();
    const auto write = [&](std::int64_t amount) {
        painter.drawText(strip.left() + 3, scale.yOf(amount) - 2, QString::number(amount));
    };
    // Upwards from zero, then downwards from the first tick below it, so zero is drawn once.
    // Without negative amounts the second round draws nothing.
    for (const int direction : {1, -1}) {
        const std::int64_t last = direction > 0 ? scale.upper : -scale.lower;
        int labelY = scale.yOf(0);
        for (std::int64_t i = direction > 0 ? 0 : 1; i * step <= last; ++i) {
            const std::int64_t amount = direction * i * step;
            // Every tenth tick crosses the strip and gets a number, every fifth is half a ruler
            // long and the others a quarter.
            const int y = scale.yOf(amount), length = i % 10 == 0 ? width : i % 5 == 0 ? ruler / 2 : ruler / 4;
            painter.drawLine(right - length + 1, y, right, y);
            if (i % 10 != 0) continue;
            write(amount);
            labelY = y;
        }
        if (last == 0) continue;
        const std::int64_t edge = direction * last;
        painter.setPen(QColor(128, 128, 128));
        painter.drawLine(strip.left(), scale.yOf(edge), right, scale.yOf(edge));
        painter.setPen(Qt::black);
        // The limit gets its number only if it clears the last one written. With 137 as the limit,
        // 100 as the last number and half a pixel per unit they are about 18 pixels apart, enough
        // for text 16 high.
        if (std::abs(scale.yOf(edge) - labelY) > textHeight) write(edge);
    }
    if (const int level = frame_.getMarkedLevel(); level >= 0) {
        painter.setPen(diagramColours::cursor);
        painter.drawLine(strip.left(), level, right, level);
    }
}
