#pragma once
// The chart beside a table. For jobs: when each may run; for resources: when each is taken, or, in the rows of jobs
// that use them, the bars of those. Bars of the project itself can be dragged.

#include "scheduler/ui/views/BarDrag.h"
#include "scheduler/ui/views/QXUIRowsView.h"

#include <QTimer>

class VisibleTime;

class QXUIChartsView : public QXUIRowsView {
public:
    QXUIChartsView(QXUIMultiViewFrm& frame, PaneKind kind);

    int getWantedHeader() const override;
    bool needsHorizontalBar() const override;
    void onTimeAxisChanged() override;
    void OnUpdate(desktop::View* sender, const desktop::Hint& hint) override;

    // What holds at that place: the job's values, or the state of what the row shows.
    QString getTip(int row, int x) const;

protected:
    bool ownsVerticalBar() const override { return true; }
    bool marksTime() const override { return !pressed_; }
    void paintHeader(QPainter& painter, const QRect& strip) override;
    void paintRow(QPainter& painter, int row, const QRect& place) override;

    bool event(QEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    bool drawsRuler() const;
    // A usage's row shows the job or the resource at its other end.
    IQXObject* getShownObject(int row) const;
    JobBar barOf(const IQXJob& job, const IQXSolution* solution, const QRect& place) const;
    void paintObject(QPainter& painter, const IQXObject* object, const QRect& place) const;
    void paintDragged(QPainter& painter, const QRect& place) const;
    void paintJob(QPainter& painter, const IQXJob& job, const QRect& place) const;
    void paintBar(QPainter& painter, const JobBar& bar, const QPoint& origin, const QColor& body,
                  const QColor& bands) const;
    template <class Ranges, class State>
    void paintRanges(QPainter& painter, const Ranges* ranges, const QRect& place, const QColor* colours,
                     State stateOf) const;
    template <class Ranges>
    auto findRange(const Ranges* ranges, int x) const -> decltype(ranges->getAt(0));

    // The time of a bar outside of the window, whose dot is at that place.
    std::optional<std::int64_t> findBarBehindDot(const QPoint& position) const;
    void hover(const QPoint& position);
    void drag(int x);
    void endDrag(bool store);

    BarGrip grip_;                 // below the pointer
    IQXObject* dragged_ = nullptr; // the job whose bar is gripped
    std::optional<BarDrag> drag_;  // from the first move on
    bool pressed_ = false;
    std::int64_t dragStart_ = 0;
    int pointerX_ = 0;
    QTimer autoScroll_;
};
