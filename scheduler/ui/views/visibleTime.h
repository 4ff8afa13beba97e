#pragma once
// The stretch of time that a chart shows, in chart time and in working time, and the scroll bar that moves it.

#include "scheduler/ui/session/ProjectTime.h"
#include "scheduler/ui/views/TimeAxis.h"

#include <optional>

class QScrollBar;
class QXUIMultiViewFrm;

// The axis of a chart that wide; a cell that is cut at its right edge counts.
TimeAxis axisOf(const QXUIMultiViewFrm& frame, int width);

void connectTimeBar(QScrollBar& bar, QXUIMultiViewFrm& frame);
void updateTimeBar(QScrollBar& bar, const QXUIMultiViewFrm& frame);

class VisibleTime {
public:
    VisibleTime(const TimeAxis& axis, const ProjectTime& projectTime);

    struct Pixels {
        int left, right;
    };
    // Of working time from begin to end. A first range begins at minus infinity; a last one, which ends at 0, is none.
    std::optional<Pixels> place(int begin, int end) const;
    bool isBehind(int begin) const { return begin > last_; }

private:
    TimeAxis axis_;
    const ProjectTime& projectTime_;
    int first_, last_; // working time at the edges
};
