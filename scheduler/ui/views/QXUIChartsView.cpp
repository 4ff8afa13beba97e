/*
 * Paints the rows of one chart pane and lets the user drag the bars of jobs in them. Painting and
 * tool tips both go from a row to the object it stands for, then to a bar for a job or to ranges
 * of time for a resource, a pool or a discrete. The mouse handlers share one state: hover() finds
 * the grip and the job, a press fixes the starting time, the first move creates the drag, and
 * endDrag() clears it all. The job itself is changed just at the end, when the left button is
 * released after a move.
 */
#include "scheduler/ui/views/QXUIChartsView.h"

#include "desktop/menus.h"
#include "scheduler/ui/common/commands.h"
#include "scheduler/ui/common/objectImages.h"
#include "scheduler/ui/common/text.h"
#include "scheduler/ui/views/PaneGrid.h"
#include "scheduler/ui/views/QXUIMultiViewFrm.h"
#include "scheduler/ui/views/diagramColours.h"
#include "scheduler/ui/views/visibleTime.h"

#include <QContextMenuEvent>
#include <QHelpEvent>
#include <QPainter>
#include <QScrollBar>
#include <QToolTip>

namespace {

const QColor barBody(128, 128, 255), barBand(0, 0, 255);
// The project's own values behind those of a schedule, fainter than these on light and dark paper
const QColor ownBody(195, 195, 255), ownBand(180, 180, 255), darkOwnBody(72, 72, 130), darkOwnBand(58, 58, 115);
const QColor cutMark(255, 0, 0);

// Indexed by the state of a range, as are the two tables below, so the order of the entries has to
// follow the numbers of the states. State 0 is not painted, which is why the first entry is empty.
const QColor resourceColours[] = {{},          {0, 0, 255},     {0, 204, 0}, {255, 0, 0}, {0, 204, 255},
                                  {0, 255, 0}, {255, 128, 128}, {255, 0, 0}};
const QColor discreteColours[] = {{}, {0, 255, 0}, {128, 128, 255}, {0, 0, 255}, {255, 128, 128}, {255, 0, 0}};
const QColor poolColours[] = {{}, {128, 128, 255}, {0, 0, 255}, {255, 128, 128}, {255, 0, 0}};

// Runs parallel to resourceColours, with the same state as index. Here entry 0 is used as well,
// for the tip of a resource.
constexpr int resourceTexts[] = {txUnused,    txUsed,        txShared,        txOverused,
                                 txMaybeUsed, txMaybeShared, txMaybeOverused, txOverused};

// The interval is in milliseconds, the widths are in pixels.
constexpr int scrollInterval = 75, markWidth = 3, arrowWidth = 4;

// A double arrow whose shaft tells what it moves: thin a whole job, with a ring an edge of it, thick an edge of a band.
QCursor dragCursor(int shape) {
    // Filled at the first call and not at program start, because pixmaps and cursors need a
    // running application.
    static QCursor cursors[3];
    static bool made = false;
    for (int i = 0; i < 3 && !made; ++i) {
        QPixmap picture(21, 15);
        picture.fill(Qt::transparent);
        QPainter painter(&picture);
        painter.setRenderHint(QPainter::Antialiasing);
        // The white strokes come first and are 2 wider, so the black ones on top leave a rim of 1
        // on either side: 3.2 below 1.2, or 5 below 3 for the thick shaft. The arrow thus shows on
        // light and dark ground.
        for (const auto& [colour, extra] : {std::pair(Qt::white, 2.0), std::pair(Qt::black, 0.0)}) {
            painter.setPen(QPen(colour, (i == 2 ? 3.0 : 1.2) + extra, Qt::SolidLine, Qt::RoundCap));
            painter.drawLine(QPointF(4, 7.5), QPointF(17, 7.5));
            painter.setPen(QPen(colour, 1.2 + extra, Qt::SolidLine, Qt::RoundCap));
            painter.drawPolyline(QPolygonF({{6, 3.5}, {2, 7.5}, {6, 11.5}}));
            painter.drawPolyline(QPolygonF({{15, 3.5}, {19, 7.5}, {15, 11.5}}));
            if (i == 1) painter.drawEllipse(QPointF(10.5, 7.5), 3, 3);
        }
        // The picture has to be finished before a cursor is made from it.
        painter.end();
        // The hot spot is the middle pixel of the 21 by 15 picture.
        cursors[i] = QCursor(picture, 10, 7);
    }
    made = true;
    return cursors[shape];
}

} // namespace

QXUIChartsView::QXUIChartsView(QXUIMultiViewFrm& frame, PaneKind kind) : QXUIRowsView(frame, kind) {
    connectTimeBar(*horizontalBar_, frame);
    autoScroll_.setInterval(scrollInterval);
    // A pointer that rests outside of the window sends no more moves. The timer therefore repeats
    // the last one: after scrolling by a cell the same x means another time, and the drag goes on.
    connect(&autoScroll_, &QTimer::timeout, this, [this] {
        frame_.scrollCells(pointerX_ < 0 ? -1 : 1);
        drag(pointerX_);
    });
}

// One ruler is enough for the charts: that of the jobs has it, and the other one takes over when
// the jobs' chart is not shown.
bool QXUIChartsView::drawsRuler() const { return getPaneKind() == JobsRow || !frame_.getGrid().showsChart(JobsRow); }
int QXUIChartsView::getWantedHeader() const { return drawsRuler() ? frame_.getScale().getRulerHeight() : 0; }
bool QXUIChartsView::needsHorizontalBar() const { return frame_.getGrid().isLowestChart(getPaneKind()); }

void QXUIChartsView::onTimeAxisChanged() {
    updateTimeBar(*horizontalBar_, frame_);
    update();
}

void QXUIChartsView::OnUpdate(View*, const desktop::Hint& raw) {
    const ModelHint hint = ModelHint::of(raw);
    // dragged_ is a plain pointer, set by mere hovering too, so it must be dropped when its object
    // goes. News of a search also ends a drag, without storing.
    if ((dragged_ && hint.isGone() && hint.object == dragged_) || hint.news == News::Search) endDrag(false);
}

// Painting -----------------------------------------------------------------------------------------------------------

void QXUIChartsView::paintHeader(QPainter& painter, const QRect& strip) {
    if (!drawsRuler() || !getSession()) return QXView::paintHeader(painter, strip);
    const int ruler = frame_.getScale().getRulerHeight();
    // The header may be higher than the ruler, which then takes the lower part. Of a strip of 50
    // with a ruler of 30, the base class paints the upper 20.
    if (strip.height() > ruler) QXView::paintHeader(painter, strip.adjusted(0, 0, 0, -ruler));
    frame_.getScale().paintRuler(painter, strip.adjusted(0, strip.height() - ruler, 0, 0), getSession()->getTime(),
                                 frame_.getMarkedX());
}

// Gives null for a row without a record or object, which the callers must expect. A row that holds
// no usage shows its own object.
IQXObject* QXUIChartsView::getShownObject(int row) const {
    const QXUIViewsObject* record = getRows().getAt(row);
    if (!record || !record->object) return nullptr;
    const bool jobSide = getPaneKind() == JobsRow;
    if (auto* usage = dynamic_cast<IQXResourceUsage*>(record->object)) {
        if (!jobSide) return usage->getJob();
        // With a solution, a pool's usage shows the context kept in the record in place of the
        // resource named by the usage.
        return getSolution() && usage->getType() == rutPool ? record->context : usage->getResource();
    }
    if (auto* usage = dynamic_cast<IQXDiscreteUsage*>(record->object))
        return jobSide ? static_cast<IQXObject*>(usage->getDiscrete()) : usage->getJob();
    if (auto* usage = dynamic_cast<IQXQuantityUsage*>(record->object))
        return jobSide ? static_cast<IQXObject*>(usage->getQuantity()) : usage->getStruct();
    return record->object;
}

void QXUIChartsView::paintRow(QPainter& painter, int row, const QRect& place) {
    if (!getSession() || !getSession()->getProject()) return;
    // The selection goes below the bars, so it has to be painted first.
    if (isSelected(row)) painter.fillRect(place, selectionColour(palette(), hasFocus()));
    const IQXObject *own = getRows().getObject(row), *shown = getShownObject(row);
    const bool isConsumption = own && own->getObjectType() == otQuantityUsage;
    // The row of a quantity's usage is painted only if a job is at its other end; otherwise it
    // stays empty but for the selection.
    if (!isConsumption || dynamic_cast<const IQXJob*>(shown)) paintObject(painter, shown, place);
    // Compares the row's own object, not the shown one, so the outline appears in the job's own
    // row and not in rows of usages that merely show the job.
    if (drag_ && own == dragged_) paintDragged(painter, place);
}

// A null object passes all the casts as null and leaves the row empty, as does a kind that has no
// branch here.
void QXUIChartsView::paintObject(QPainter& painter, const IQXObject* object, const QRect& place) const {
    const IQXSession& session = *getSession()->getSession();
    if (const auto* job = dynamic_cast<const IQXJob*>(object))
        paintJob(painter, *job, place);
    else if (const auto* resource = dynamic_cast<const IQXResource*>(object))
        paintRanges(painter, session.getResourceRanges(*resource, getSolution()), place, resourceColours,
                    [](const IQXResourceRange& range) { return range.getState(); });
    else if (const auto* discrete = dynamic_cast<const IQXDiscrete*>(object)) {
        // The first slot of a discrete holds its capacity, against which the state of each range
        // is judged.
        const TIValue& capacity = valueIn(getSolution(), *discrete->getSlots().getAt(0));
        paintRanges(painter, session.getDiscreteRanges(*discrete, getSolution()), place, discreteColours,
                    [&](const IQXDiscreteRange& range) { return range.getState(capacity); });
    } else if (const auto* pool = dynamic_cast<const IQXResourcePool*>(object)) {
        const int count = pool->getResources().getCount();
        paintRanges(painter, session.getPoolRanges(*pool), place, poolColours,
                    [&](const IQXPoolRange& range) { return range.getState(count); });
    }
}

// Where the bar would lie if it were dropped now.
void QXUIChartsView::paintDragged(QPainter& painter, const QRect& place) const {
    const TimeAxis axis = axisOf(frame_, place.width());
    // At the edge while the next work is out of sight
    const int left = std::clamp(axis.xOf(drag_->getLeft()), 0, std::max(place.width() - markWidth, 0));
    // Only the left edge is clamped, so the width needs a lower limit. With edges at -40 and -10,
    // left becomes 0 and right - left is -10; the outline is then markWidth wide at the left
    // border.
    const int right = axis.xOf(drag_->getRight());
    const QRect outline(left, place.top() + 1, std::max(right - left, markWidth), place.height() - 3);
    QColor inside = palette().color(QPalette::Text);
    inside.setAlpha(60);
    painter.fillRect(outline, inside);
    painter.setPen(QPen(palette().color(QPalette::Text), 1, Qt::DashLine));
    painter.setBrush(Qt::NoBrush);
    // A pen of width 1 draws one pixel beyond the rectangle at the right and below; the smaller
    // rectangle keeps the dashes on the filled area.
    painter.drawRect(outline.adjusted(0, 0, -1, -1));
}

// Of the place only width and height count, so the bar's coordinates start at the corner of the
// row. Painting has to move them by the row's origin, and hover() subtracts the row's top from the
// pointer's y.
JobBar QXUIChartsView::barOf(const IQXJob& job, const IQXSolution* solution, const QRect& place) const {
    const ProjectTime& time = getSession()->getTime();
    return {JobTimes::of(job, solution, time), axisOf(frame_, place.width()), place.height(), time};
}

void QXUIChartsView::paintBar(QPainter& painter, const JobBar& bar, const QPoint& origin, const QColor& body,
                              const QColor& bands) const {
    QRect whole = bar.whole.rect().translated(origin);
    // A bar without length would be invisible, so it becomes a mark of fixed width in the colour
    // of the bands.
    if (bar.whole.isEmpty()) {
        whole.setWidth(markWidth);
        painter.fillRect(whole, bands);
        return;
    }
    painter.fillRect(whole.adjusted(0, 0, 1, 0), body);
    painter.setPen(bands);
    painter.setBrush(bands);
    for (const BarPart* band : {&bar.starts, &bar.finishes}) {
        if (band->isEmpty()) continue;
        const QRect place = band->rect().translated(origin);
        painter.fillRect(place, bands);
        // The arrow at an open side is a right-angled triangle, level with the top for starts and
        // with the bottom for finishes. A band of starts from y 2 to 8 that opens left at x 50
        // gets the corners (50,2), (50,8) and (46,2).
        const int apex = band == &bar.starts ? place.top() : place.bottom();
        const int left = place.left(), right = place.right() + 1;
        if (band->opensLeft)
            painter.drawPolygon(QPolygon({{left, place.top()}, {left, place.bottom()}, {left - arrowWidth, apex}}));
        if (band->opensRight)
            painter.drawPolygon(QPolygon({{right, place.top()}, {right, place.bottom()}, {right + arrowWidth, apex}}));
    }
}

void QXUIChartsView::paintJob(QPainter& painter, const IQXJob& job, const QRect& place) const {
    bool goesOnBefore = false, goesOnAfter = false;
    // Both bars of a comparison add to the same two flags, so one dot per side serves for both. A
    // bar outside of the window is not painted but still counts for the dots.
    const auto paint = [&](const IQXSolution* solution, const QColor& body, const QColor& bands) {
        const JobBar bar = barOf(job, solution, place);
        goesOnBefore |= bar.goesOnBefore();
        goesOnAfter |= bar.goesOnAfter();
        if (bar.place == JobBar::Inside) paintBar(painter, bar, place.topLeft(), body, bands);
    };
    const bool dark = isDark(palette());
    // The project's own bar goes first, so that of the solution covers it where they overlap.
    // Without a solution, the call below paints the project's own values in the full colours.
    if (getSolution() && frame_.isComparing())
        paint(nullptr, dark ? darkOwnBody : ownBody, dark ? darkOwnBand : ownBand);
    paint(getSolution(), barBody, barBand);

    // A dot where a bar goes on outside of the window
    const int size = place.height() / 3, top = place.top() + (place.height() - size) / 2;
    painter.setPen(cutMark);
    painter.setBrush(cutMark);
    if (goesOnBefore) painter.drawEllipse(place.left(), top, size, size);
    if (goesOnAfter) painter.drawEllipse(place.right() - size, top, size, size);
}

// Relies on ranges in ascending order of time: the loop stops at the first one behind the visible
// part, and a mark pushes only what follows it.
template <class Ranges, class State>
void QXUIChartsView::paintRanges(QPainter& painter, const Ranges* ranges, const QRect& place, const QColor* colours,
                                 State stateOf) const {
    if (!ranges) return;
    const VisibleTime visible(axisOf(frame_, place.width()), getSession()->getTime());
    bool afterMark = false; // moments show as marks, beside which the next range begins
    for (const auto& range : *ranges) {
        if (visible.isBehind(range.getBegin())) break;
        const auto pixels = visible.place(range.getBegin(), range.getEnd());
        if (!pixels) continue;
        int left = pixels->left, right = pixels->right;
        if (range.getBegin() == range.getEnd()) {
            // A moment at pixel 10 gets right = 12 and so covers 10 to 12, which is markWidth. A
            // range that begins at the same pixel then starts at 13, or is skipped if nothing of
            // it remains.
            right += 2;
            afterMark = true;
        } else {
            if (std::exchange(afterMark, false)) left += markWidth;
            if (left >= right) continue;
        }
        if (const int state = stateOf(range); state != 0)
            painter.fillRect(QRect(left, place.top() + 3, right - left + 1, place.height() - 5), colours[state]);
    }
}

// Tool tips ----------------------------------------------------------------------------------------------------------

template <class Ranges>
auto QXUIChartsView::findRange(const Ranges* ranges, int x) const -> decltype(ranges->getAt(0)) {
    if (!ranges) return nullptr;
    const ProjectTime& projectTime = getSession()->getTime();
    const TimeAxis& axis = frame_.getAxis();
    bool isWork = true;
    const std::int64_t chartTime = axis.timeAt(x);
    // Ranges are kept in working time, so the time at x is converted first. isWork tells whether x
    // itself lies in working time.
    const int time = projectTime.toWorkingTime(chartTime, projectTime.getChartUnit(), &isWork);
    for (const auto& range : *ranges) {
        if (range.getBegin() > time) break;
        // A moment has no length, so the test against its end can never find it. It is hit only
        // within two pixels of where its time unit begins; further right, a range that starts at
        // the same time is found instead.
        const bool isMoment =
            range.getBegin() == range.getEnd() && time == range.getBegin() && x < axis.xOf(chartTime) + 2;
        // The end is exclusive. Outside of working time a range counts only if it began earlier:
        // for a range from 10 to 20, a pause at 15 belongs to it, but a pause at 10 gives no
        // range.
        if (isMoment || time < range.getEnd()) return isWork || time > range.getBegin() ? &range : nullptr;
    }
    return nullptr;
}

QString QXUIChartsView::getTip(int row, int x) const {
    const IQXObject* object = getShownObject(row);
    if (!object) return desktop::GetText(txEmptyLine);
    const IQXSession& session = *getSession()->getSession();
    if (const auto* job = dynamic_cast<const IQXJob*>(object)) {
        QString text;
        for (const JobSlot place : {startSlot, finishSlot, durationSlot}) {
            const IQXSlot& slot = *job->getSlots().getAt(place);
            text += nameOf(&slot) + ": " + getSession()->getTime().getValueText(slot, getSolution()) + "; ";
        }
        return text;
    }
    if (const auto* resource = dynamic_cast<const IQXResource*>(object)) {
        const auto* range = findRange(session.getResourceRanges(*resource, getSolution()), x);
        // Where no range is found the resource is unused, whereas pools and discretes below give
        // an empty tip.
        return desktop::GetText(range ? resourceTexts[range->getState()] : txUnused);
    }
    const auto amount = [&](const auto& range) {
        return toQString(ii2s({range.getFrom(), range.getTo()}, &session.getFormat()));
    };
    if (const auto* pool = dynamic_cast<const IQXResourcePool*>(object)) {
        const auto* range = findRange(session.getPoolRanges(*pool), x);
        if (!range) return {};
        return QStringLiteral("Contains %1 resource(s); Used: %2")
            .arg(pool->getResources().getCount())
            .arg(amount(*range));
    }
    if (const auto* discrete = dynamic_cast<const IQXDiscrete*>(object)) {
        const auto* range = findRange(session.getDiscreteRanges(*discrete, getSolution()), x);
        if (!range) return {};
        const QString capacity = getSession()->getTime().getValueText(*discrete->getSlots().getAt(0), getSolution());
        return QStringLiteral("Capacity: %1; Usage: %2").arg(capacity, amount(*range));
    }
    return desktop::GetText(object->getObjectType() == otQuantity ? txQuantity : txNotUnary);
}

bool QXUIChartsView::event(QEvent* event) {
    if (event->type() == QEvent::ToolTip && getSession() && getSession()->getProject()) {
        const auto* help = static_cast<QHelpEvent*>(event);
        // Comes before the row is looked up, so that the tip belongs to what the row holds now.
        frame_.bringUpToDate();
        // The tip depends on x as well as on the row, so its area is a single pixel and it goes as
        // soon as the pointer leaves that. None appears while a bar is held.
        if (getBody().contains(help->pos()) && !pressed_)
            QToolTip::showText(help->globalPos(), desktop::PlainTip(getTip(rowAt(help->pos()), help->pos().x())), this,
                               QRect(help->pos(), QSize(1, 1)));
        return true;
    }
    // Without the grab the release may never arrive, so the drag ends here and nothing is stored.
    if (event->type() == QEvent::UngrabMouse) endDrag(false);
    return QXUIRowsView::event(event);
}

// Dragging and following ---------------------------------------------------------------------------------------------

std::optional<std::int64_t> QXUIChartsView::findBarBehindDot(const QPoint& position) const {
    const int row = rowAt(position);
    const auto* job = row < 0 ? nullptr : dynamic_cast<const IQXJob*>(getShownObject(row));
    if (!job) return {};
    const QRect place = getRowRect(row);
    const JobBar bar = barOf(*job, getSolution(), place);
    // In a row of height 20 the dot is 6 wide and the reach is 10. In a width of 300, x from 0 to
    // 9 hits the left dot and x from 290 on the right one.
    const int reach = place.height() / 2; // the dot and a little beside it
    const bool isOnDot = (bar.place == JobBar::Before && position.x() < reach) ||
                         (bar.place == JobBar::After && position.x() >= place.width() - reach);
    if (!isOnDot) return {};
    const JobTimes times = JobTimes::of(*job, getSolution(), getSession()->getTime());
    // The earliest start is preferred; a job without one gives its latest finish, and one without
    // either gives 0.
    return times.start.lower ? *times.start.lower : times.finish.upper.value_or(0);
}

void QXUIChartsView::hover(const QPoint& position) {
    grip_ = {};
    const int row = rowAt(position);
    auto* job = dynamic_cast<IQXJob*>(getRows().getObject(row));
    // Only the project's own values can be dragged, and not during a search. The row must hold the
    // job itself, so a bar in the row of a usage gives no grip.
    if (job && !getSolution() && !getSession()->isSearching()) {
        const QRect place = getRowRect(row);
        grip_ = BarGrip::at(barOf(*job, nullptr, place), position.x(), position.y() - place.top());
        dragged_ = job;
    }
    if (grip_.part == BarGrip::Nothing) {
        // Keeps the rule that dragged_ is set after hover() only if something is gripped; the
        // press and the first move build on it.
        dragged_ = nullptr;
        findBarBehindDot(position) ? setCursor(Qt::PointingHandCursor) : unsetCursor();
    } else {
        // The sum picks the cursor: 0 for the body of the whole bar, 1 for an edge of the whole, 2
        // for an edge of a band.
        setCursor(dragCursor((grip_.part != BarGrip::Body) + (grip_.band != BarGrip::Whole)));
    }
}

void QXUIChartsView::mousePressEvent(QMouseEvent* event) {
    QXUIRowsView::mousePressEvent(event);
    if (event->button() != Qt::LeftButton || !getSession()) return;
    // Looked up afresh, since the row or the bar below the pointer may have changed since the last
    // move.
    hover(event->pos());
    if (grip_.part == BarGrip::Nothing) {
        const int cell = frame_.getAxis().unitsPerCell;
        // Scrolls to a cell border with at least one cell before the bar. With 60 units per cell
        // and a bar at 430, 430 / 60 gives 7, and the window starts at 6 * 60 = 360.
        if (const auto bar = findBarBehindDot(event->pos())) frame_.setTimePosition((*bar / cell - 1) * cell);
        return;
    }
    pressed_ = true;
    // drag() adds the same offset, so a pointer that has not moved gives a shift of 0.
    dragStart_ = frame_.getAxis().timeAt(event->pos().x() + grip_.offset);
    frame_.markCursor(-1, -1);
}

void QXUIChartsView::mouseMoveEvent(QMouseEvent* event) {
    QXUIRowsView::mouseMoveEvent(event);
    if (!getSession()) return;
    if (!pressed_) {
        // With another button held, the grip stays as it was.
        if (event->buttons() == Qt::NoButton) hover(event->pos());
        return;
    }
    // Created by the first move, so a mere click leaves drag_ empty and endDrag() has nothing to
    // store. The cast needs no test, as pressed_ is set only with a job gripped and endDrag()
    // clears both.
    if (!drag_) {
        const auto* job = dynamic_cast<const IQXJob*>(dragged_);
        const ProjectTime& time = getSession()->getTime();
        drag_.emplace(JobTimes::of(*job, nullptr, time), grip_, axisOf(frame_, getBody().width()).getEnd(), time);
    }
    const int x = event->pos().x();
    if (x >= 0 && x < getBody().width())
        autoScroll_.stop();
    else if (!autoScroll_.isActive())
        autoScroll_.start();
    drag(x);
}

void QXUIChartsView::drag(int x) {
    if (!drag_) return;
    pointerX_ = x;
    // The shift is measured from the start of the drag, not from the last move, so rounding does
    // not add up.
    drag_->move(frame_.getAxis().timeAt(x + grip_.offset) - dragStart_);
    update();
}

void QXUIChartsView::endDrag(bool store) {
    autoScroll_.stop();
    // All state is taken out before anything is stored or reported. If storing or the box of a
    // refusal leads back here, through a hint or the loss of focus, the inner call finds pressed_
    // false and returns.
    const auto finished = std::exchange(drag_, std::nullopt);
    IQXObject* object = std::exchange(dragged_, nullptr);
    if (!std::exchange(pressed_, false)) return;
    unsetCursor();
    update();
    // Nothing is stored after a click without a move, or when the drag was given up by Escape,
    // loss of focus or a search.
    if (!finished || !store || !getSession()) return;
    auto* job = dynamic_cast<IQXJob*>(object);
    if (job && !finished->store(*job)) showRefusal();
}

void QXUIChartsView::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() == Qt::LeftButton) endDrag(true);
}

void QXUIChartsView::keyPressEvent(QKeyEvent* event) {
    // Escape belongs to the drag only while a bar is held; otherwise the base class gets it.
    if (event->key() == Qt::Key_Escape && pressed_)
        endDrag(false);
    else
        QXUIRowsView::keyPressEvent(event);
}

void QXUIChartsView::focusOutEvent(QFocusEvent* event) {
    endDrag(false);
    QXUIRowsView::focusOutEvent(event);
}

void QXUIChartsView::contextMenuEvent(QContextMenuEvent* event) {
    const int header = getBody().top();
    // The ruler lies above the body, so a click there asks for the time scale. A menu called by
    // the keyboard has no such place and goes to the rows.
    if (event->reason() == QContextMenuEvent::Mouse && drawsRuler() && event->pos().y() < header)
        desktop::ShowPopup({{"&Timescale", cmdTimescale, {}}}, event->globalPos());
    else
        QXUIRowsView::contextMenuEvent(event);
}
