/*
 * Relates the shared time axis to a chart's width, its scroll bar and stretches of working time.
 * The bar counts cells while the axis counts units, so both directions convert by unitsPerCell.
 * VisibleTime takes the window's edges in working time once, and place compares with them before
 * it converts anything to chart time.
 */
#include "scheduler/ui/views/visibleTime.h"

#include "scheduler/ui/views/QXUIMultiViewFrm.h"

#include <QScrollBar>
#include <QSignalBlocker>

TimeAxis axisOf(const QXUIMultiViewFrm& frame, int width) {
    TimeAxis axis = frame.getAxis();
    // Rounds up: 100 pixels with cells of 12 give 9, where Timescale::setWidth counts 8 whole
    // ones.
    axis.visibleCells = (width + axis.cellWidth - 1) / axis.cellWidth;
    return axis;
}

void connectTimeBar(QScrollBar& bar, QXUIMultiViewFrm& frame) {
    QObject::connect(&bar, &QScrollBar::valueChanged, &bar,
                     [&frame](int cell) { frame.setTimePosition(std::int64_t(cell) * frame.getAxis().unitsPerCell); });
    // Steps lead beyond the present range, which grows.
    QObject::connect(&bar, &QScrollBar::actionTriggered, &bar, [&bar, &frame](int action) {
        // The signal comes before the value changes, so only a step from the very end counts;
        // valueChanged wouldn't fire there.
        if (action == QScrollBar::SliderSingleStepAdd && bar.value() == bar.maximum()) frame.scrollCells(1);
    });
}

void updateTimeBar(QScrollBar& bar, const QXUIMultiViewFrm& frame) {
    const TimeAxis& axis = frame.getAxis();
    // Otherwise setValue could call setTimePosition back and round the position down to a whole
    // cell.
    const QSignalBlocker quiet(bar);
    bar.setRange(0, int(std::clamp<std::int64_t>(axis.range - axis.visibleCells, 0, INT_MAX)));
    bar.setPageStep(std::max(axis.visibleCells, 1));
    bar.setValue(int(axis.position / axis.unitsPerCell));
}

VisibleTime::VisibleTime(const TimeAxis& axis, const ProjectTime& projectTime)
    : axis_(axis), projectTime_(projectTime) {
    const auto toWork = [&](std::int64_t time) { return projectTime.toWorkingTime(time, projectTime.getChartUnit()); };
    first_ = toWork(axis.position);
    last_ = toWork(axis.getEnd());
}

std::optional<VisibleTime::Pixels> VisibleTime::place(int begin, int end) const {
    if (isBehind(begin) || projectTime_.isPlusInf(begin) || end < first_) return {};
    const auto toChart = [&](int time, bool preferStart) -> std::int64_t {
        return projectTime_.toElapsedTime(time, preferStart);
    };
    // An end beyond the window, even an infinite one, takes its edge and isn't converted.
    const std::int64_t right = end > last_ ? axis_.getEnd() : toChart(end, false);
    std::int64_t left = axis_.position;
    // All of the window may be free time; then what was going on before it goes on.
    if (begin >= first_) left = std::max(left, toChart(begin, first_ != last_));
    return Pixels{axis_.xOf(left), axis_.xOf(std::max(left, right))};
}
