/*
 * Implements the boxes of the chart: jobs with a caption and a table of values, and round
 * junctions for other constraints. The common base handles size, place and dragging, and has the
 * attached links follow each change. A job measures its texts in refresh(), and painting, grips
 * and tips all work from the sizes found there. A press gives the box the focus and picks the
 * grip, which mouse moves then apply to the rectangle held since the press. Each box paints its
 * links last, over itself, because the links lie beneath the boxes.
 */
#include "scheduler/ui/pert/CPERTVertex.h"

#include "desktop/Application.h"
#include "scheduler/ui/common/commands.h"
#include "scheduler/ui/common/itemKinds.h"
#include "scheduler/ui/common/objectImages.h"
#include "scheduler/ui/common/text.h"
#include "scheduler/ui/pert/CPERTChartView.h"

#include <QCursor>
#include <QGraphicsSceneMouseEvent>
#include <QPainter>
#include <QStyleOptionGraphicsItem>

#include <utility>

namespace {

// The shadow counts as part of a job's size, so the visible box is 4 pixels smaller to the right
// and below. endAt() in CPERTLink.cpp allows for it with a number of its own, so the two must
// change together.
constexpr int shadow = 4, edge = 3, leastWidth = 90, firstWidth = 320, buttonSize = 13, junctionSize = 12;

// Makes a dark colour lighter and a light one darker, so that the focus stands out either way. (0,
// 120, 215) sums to 335 and becomes (32, 152, 247); (250, 240, 10) sums to 500 and becomes (218,
// 208, 0).
QColor focused(const QColor& caption) {
    const int step = caption.red() + caption.green() + caption.blue() <= 384 ? 32 : -32;
    const auto shift = [&](int part) { return std::clamp(part + step, 0, 255); };
    return {shift(caption.red()), shift(caption.green()), shift(caption.blue())};
}

} // namespace

// Any box ------------------------------------------------------------------------------------------------------------

CPERTVertex::CPERTVertex(CPERTChartView& chart, IQXObject& object) : chart_(chart), object_(&object) {
    setFlag(ItemIsFocusable);
    setFlag(ItemUsesExtendedStyleOption); // tells which part is to be painted
    setAcceptHoverEvents(true);
}

void CPERTVertex::setSize(const QSize& size) {
    if (size == size_) return update();
    // Qt has to be told before the geometry changes, and the links are routed after it, as they
    // read the new rectangle.
    prepareGeometryChange();
    size_ = size;
    for (CPERTLink* link : links) link->route();
}

void CPERTVertex::moveTo(const QPoint& place) {
    // Saves routing all links when a drag hasn't got as far as a whole pixel.
    if (place == pos().toPoint()) return;
    setPos(place);
    for (CPERTLink* link : links) link->route();
}

// Draws the stretches of the links that this box hides. Links draw in chart coordinates, so the
// painter is shifted back by the box's place: with the box at (300, 200), a link's end at (310,
// 220) lands on (10, 20) in the box. The clip keeps the drawing to the exposed part, and restore()
// takes clip and shift away again.
void CPERTVertex::paintLinks(QPainter& painter, const QRectF& exposed) const {
    const QRectF area = exposed & QRectF(QPointF(), size_);
    const QRectF inChart = area.translated(pos());
    painter.save();
    painter.setClipRect(area);
    painter.translate(-pos());
    for (const CPERTLink* link : links)
        if (link->isVisible() && link->boundingRect().intersects(inChart)) link->draw(painter, inChart);
    painter.restore();
}

void CPERTVertex::mousePressEvent(QGraphicsSceneMouseEvent* event) {
    chart_.focusBox(this);
    grip_ = event->button() == Qt::LeftButton ? gripAt(event->pos()) : Grip::None;
    // The whole drag is reckoned from this rectangle, not from the last mouse move, so roundings
    // don't add up.
    pressedRect_ = getRect();
}

void CPERTVertex::mouseMoveEvent(QGraphicsSceneMouseEvent* event) {
    // Measured in the scene, because the box's own coordinates travel with it during the drag.
    const QPoint shift = (event->scenePos() - event->buttonDownScenePos(Qt::LeftButton)).toPoint();
    const auto [least, greatest] = getWidths();
    const auto fit = [&, least = least, greatest = greatest](int width) { return std::clamp(width, least, greatest); };
    if (grip_ == Grip::Move) {
        chart_.moveBox(*this, pressedRect_.topLeft() + shift);
    } else if (grip_ == Grip::Right) {
        setSize({fit(pressedRect_.width() + shift.x()), size_.height()});
    } else if (grip_ == Grip::Left) {
        const int width = fit(pressedRect_.width() - shift.x());
        setSize({width, size_.height()});
        // Keeps the right border still. A box from 100 to 299, 200 wide, pulled 30 to the right
        // gets width 170 and its left side at 299 + 1 - 170 = 130. Working from the limited width,
        // the box doesn't slide once it is at its narrowest.
        moveTo({pressedRect_.right() + 1 - width, pressedRect_.top()});
    }
}

void CPERTVertex::cancelDrag() {
    // Clearing the grip also makes further mouse moves do nothing until the next press. Without a
    // drag, pressedRect_ may be out of date and isn't used.
    if (std::exchange(grip_, Grip::None) == Grip::None) return;
    setSize(pressedRect_.size());
    moveTo(pressedRect_.topLeft());
}

void CPERTVertex::mouseReleaseEvent(QGraphicsSceneMouseEvent*) { grip_ = Grip::None; }

void CPERTVertex::hoverMoveEvent(QGraphicsSceneHoverEvent* event) {
    const Grip grip = gripAt(event->pos());
    // Only the sides show a special cursor; over the caption, which moves the box, the arrow
    // stays.
    setCursor(grip == Grip::Left || grip == Grip::Right ? Qt::SizeHorCursor : Qt::ArrowCursor);
}

void CPERTVertex::focusInEvent(QFocusEvent*) { update(); }
void CPERTVertex::focusOutEvent(QFocusEvent*) { update(); }

// Jobs ---------------------------------------------------------------------------------------------------------------

CPERTJob::CPERTJob(CPERTChartView& chart, IQXJob& job) : CPERTVertex(chart, job) { refresh(); }

void CPERTJob::refresh() {
    const IQXJob* job = getJob();
    // When the job is gone, the box keeps what it last showed.
    if (!job) return;
    // This and the next flag are set before the early return below, whose update() is then enough
    // to show a change in them.
    hasNested_ = job->getJobs().getCount() > 0;
    isMain_ = job->isMainJob();
    std::vector<Row> rows;
    for (const IQXSlot& slot : job->getSlots())
        rows.push_back({nameOf(&slot), chart_.getSession()->getTime().getValueText(slot, chart_.getSolution())});
    const QString name = nameOf(job);
    const QFont& font = chart_.getLook().font;
    if (name == name_ && rows == rows_ && font == measuredFont_) return update(); // measuring takes longest
    name_ = name;
    rows_ = std::move(rows);
    measuredFont_ = font;

    const QFontMetrics text(font), caption(chart_.getLook().captionFont);
    int widestValue = 0;
    nameWidth_ = 0;
    for (const Row& row : rows_) {
        nameWidth_ = std::max(nameWidth_, text.horizontalAdvance(row.name) + 8);
        widestValue = std::max(widestValue, text.horizontalAdvance(row.value) + 8);
    }
    captionHeight_ = std::max(caption.height() + 4, 20);
    rowHeight_ = text.height() + 3;
    // The 47 covers what paintCaption() keeps free around the title: 23 for the image and 21 for
    // the button, with 3 to spare.
    const int captionWidth = caption.horizontalAdvance(name_) + 47;
    // Must be worked out before naturalWidth_ gets its new value, as it asks whether the box
    // showed everything until now.
    const bool isWhole = size_.isEmpty() || size_.width() >= naturalWidth_; // so it stays until the user narrows it
    naturalWidth_ = std::max({nameWidth_ + widestValue, captionWidth, leastWidth}) + shadow;
    // A box at its full 200 whose texts now need 250 grows to 250, while one narrowed to 150 stays
    // so. A new box that needs 400 starts at 320. The natural width is at least leastWidth plus
    // the shadow, so the limits below are in order.
    const int wanted = isWhole ? std::max(size_.width(), firstWidth) : size_.width();
    const int width = std::clamp(wanted, leastWidth, naturalWidth_);
    setSize({width, captionHeight_ + int(rows_.size()) * rowHeight_ + shadow + 1});
}

std::pair<int, int> CPERTJob::getWidths() const { return {leastWidth, naturalWidth_}; }

// The sides come first and so work along the whole height, caption included. In a box 200 wide the
// right grip begins beyond 193, left of the shadow, and the button takes 179 to 191, so they don't
// meet. A press on the button doesn't start a move.
CPERTVertex::Grip CPERTJob::gripAt(const QPointF& place) const {
    if (place.x() < edge) return Grip::Left;
    if (place.x() > size_.width() - shadow - edge) return Grip::Right;
    return isCaption(place) && !isButton(place) ? Grip::Move : Grip::None;
}

QRect CPERTJob::getButton() const {
    return {size_.width() - shadow - buttonSize - 4, (captionHeight_ - buttonSize) / 2, buttonSize, buttonSize};
}

bool CPERTJob::isButton(const QPointF& place) const { return hasNested_ && getButton().contains(place.toPoint()); }

QString CPERTJob::getTip(const QPointF& place) const {
    if (isCaption(place)) return name_;
    // With a caption of 20 and rows of 18, y = 60 gives 40 / 18 = 2, the third row. Below the last
    // row there is no tip.
    const std::size_t row = std::size_t((place.y() - captionHeight_) / rowHeight_);
    if (row >= rows_.size()) return {};
    return place.x() < nameWidth_ ? rows_[row].name : rows_[row].value;
}

void CPERTJob::mousePressEvent(QGraphicsSceneMouseEvent* event) {
    // Goes first because it gives this box the focus: the command is sent without naming a job.
    CPERTVertex::mousePressEvent(event);
    if (event->button() == Qt::LeftButton && isButton(event->pos()))
        desktop::Application::Get().Execute(cmdToggleNestedJobs);
}

void CPERTJob::mouseDoubleClickEvent(QGraphicsSceneMouseEvent* event) {
    // A double click on the caption is left alone, as presses there move the box or work the
    // button.
    if (!isCaption(event->pos())) desktop::Application::Get().Execute(cmdSubdiagram);
}

void CPERTJob::paint(QPainter* painter, const QStyleOptionGraphicsItem* option, QWidget*) {
    const QPalette& palette = chart_.getLook().palette;
    const QRect box(0, 0, size_.width() - shadow, size_.height() - shadow);
    QColor dark = Qt::black;
    dark.setAlpha(60);
    // The right strip includes the lower corner and the bottom one stops short of it. The colour
    // is translucent, so an overlap would show as a darker patch.
    painter->fillRect(QRect(box.right() + 1, shadow, shadow, box.height()), dark);
    painter->fillRect(QRect(shadow, box.bottom() + 1, box.width() - shadow, shadow), dark);
    painter->fillRect(box, palette.base());

    paintCaption(*painter, box.width());
    paintValues(*painter, box.adjusted(0, captionHeight_, 0, 0));
    painter->setPen(hasFocus() ? palette.color(QPalette::Text) : frameColour(palette));
    painter->setBrush(Qt::NoBrush);
    painter->drawRect(box.adjusted(0, 0, -1, -1));
    // Has to come last, or the box's own background would cover the arrows again.
    paintLinks(*painter, option->exposedRect);
}

void CPERTJob::paintCaption(QPainter& painter, int width) const {
    const auto& [palette, font, captionFont] = chart_.getLook();
    const QRect caption(0, 0, width, captionHeight_);
    const QColor colour = palette.color(QPalette::Highlight);
    painter.fillRect(caption, hasFocus() ? focused(colour) : colour);
    objectImage(isMain_ ? ikProject : ikJob).paint(&painter, 4, (captionHeight_ - 16) / 2, 16, 16);
    painter.setFont(captionFont);
    painter.setPen(palette.color(QPalette::HighlightedText));
    const QRect title = caption.adjusted(23, 0, hasNested_ ? -buttonSize - 8 : -4, 0);
    // Shortened in the middle, so that both the beginning and the end of a long name can be read.
    painter.drawText(title, Qt::AlignCenter | Qt::TextSingleLine,
                     QFontMetrics(captionFont).elidedText(name_, Qt::ElideMiddle, title.width()));
    if (!hasNested_) return;
    const QRect button = getButton();
    const QPoint middle = button.center();
    painter.setBrush(Qt::NoBrush);
    painter.drawRect(button.adjusted(0, 0, -1, -1));
    painter.drawLine(middle.x() - 3, middle.y(), middle.x() + 3, middle.y());
    // The upright stroke turns the minus into a plus while the nested jobs are hidden.
    if (!nestedShown) painter.drawLine(middle.x(), middle.y() - 3, middle.x(), middle.y() + 3);
}

void CPERTJob::paintValues(QPainter& painter, const QRect& place) const {
    const auto& [palette, font, captionFont] = chart_.getLook();
    const QFontMetrics metrics(font);
    // Names get two thirds at most, so values keep some room in a narrow box: of 196 pixels, names
    // that need 160 get 130.
    const int split = std::min(nameWidth_, place.width() * 2 / 3);
    painter.setFont(font);
    int top = place.top();
    for (const Row& row : rows_) {
        const auto write = [&](int left, int right, const QString& shown) {
            const QRect cell(left, top, right - left, rowHeight_);
            painter.drawText(cell, Qt::AlignLeft | Qt::AlignVCenter | Qt::TextSingleLine,
                             metrics.elidedText(shown, Qt::ElideRight, cell.width()));
        };
        painter.setPen(palette.color(QPalette::Text));
        write(4, split - 2, row.name);
        write(split + 4, place.right() - 2, row.value);
        painter.setPen(frameColour(palette));
        // Drawn at the top of each row, so the first line parts the table from the caption. Its
        // pen also serves the upright line after the loop.
        painter.drawLine(0, top, place.right(), top);
        top += rowHeight_;
    }
    painter.drawLine(split, place.top(), split, place.bottom());
}

// Junctions ----------------------------------------------------------------------------------------------------------

CPERTJunction::CPERTJunction(CPERTChartView& chart, IQXStatement& statement) : CPERTVertex(chart, statement) {
    // A junction has no text to measure, so its size is set once, here.
    setSize({junctionSize, junctionSize});
}

QString CPERTJunction::getTip(const QPointF&) const {
    const IQXStatement* statement = getStatement();
    // The statement may be gone by the time the tip is asked for.
    return statement ? nameOf(&statement->getBaseClass()) : QString();
}

void CPERTJunction::paint(QPainter* painter, const QStyleOptionGraphicsItem* option, QWidget*) {
    const QPalette& palette = chart_.getLook().palette;
    const QColor colour = palette.color(QPalette::Highlight);
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(QPen(hasFocus() ? palette.color(QPalette::Text) : frameColour(palette), hasFocus() ? 2 : 1));
    painter->setBrush(hasFocus() ? focused(colour) : colour);
    // One pixel in from each side: the focused outline, 2 wide, then just fits into the 12 by 12
    // box.
    painter->drawEllipse(QRectF(1, 1, junctionSize - 2, junctionSize - 2));
    painter->setRenderHint(QPainter::Antialiasing, false);
    // Links end in the middle of a junction, so they are drawn over the circle.
    paintLinks(*painter, option->exposedRect);
}
