#pragma once
// What the cells and labels of a window's time axis count, and the ruler that shows them above the charts. Without a
// calendar the cells are numbered; with one they are units such as hours below labels of a larger unit such as days.

#include "scheduler/ui/session/ProjectTime.h"
#include "scheduler/ui/views/TimeAxis.h"

#include <optional>

class QFontMetrics;
class QPainter;

class Timescale {
public:
    explicit Timescale(const QFontMetrics& metrics);

    const TimeAxis& getAxis() const { return axis_; }
    void setAxis(const TimeAxis& axis) { axis_ = axis; } // as it was before
    int getRulerHeight() const { return rulerHeight_; }

    // The project may count its time in another way now, and plans end at another time.
    void reset(const ProjectTime& time, std::optional<int> planEnd);
    // Once, as soon as the plan has an end, the cells become such that it can be seen. True: they did.
    bool fit(const ProjectTime& time, std::optional<int> planEnd);
    bool isFitted() const { return isFitted_; }
    // Asks the user for other units. True: they are others now.
    bool edit(const ProjectTime& time, std::optional<int> planEnd);

    void extendTo(std::optional<int> planEnd); // so that one can scroll as far
    void setWidth(int pixels) { axis_.visibleCells = pixels / axis_.cellWidth; }
    bool setPosition(std::int64_t position, std::int64_t last); // false: it was there

    // With a mark below the mouse; -1: none.
    void paintRuler(QPainter& painter, const QRect& strip, const ProjectTime& time, int markedX) const;

private:
    void apply(const ProjectTime& time, std::optional<int> planEnd);
    void paintDates(QPainter& painter, const QRect& strip, const ProjectTime& time) const;
    void paintNumbers(QPainter& painter, const QRect& strip) const;

    TimeAxis axis_;
    TimeUnit cellUnit_ = tuNone, labelUnit_ = tuNone;
    qint64 unitSeconds_ = 0; // of the charts' time; without dates 0
    bool isFitted_ = false;  // from then on the scale is the user's
    const int rulerHeight_, dateWidth_, numberWidth_;
};
