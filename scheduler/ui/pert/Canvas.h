#pragma once
// The scrolling surface of the PERT chart. It passes on what concerns the chart as a whole.

#include "scheduler/ui/pert/CPERTChartView.h"

#include <QGraphicsView>

class CPERTChartView::Canvas : public QGraphicsView {
public:
    Canvas(QGraphicsScene& scene, QWidget* parent);

    std::function<void(QKeyEvent&)> onKey;             // accepts what it uses
    std::function<void(std::optional<QPoint>)> onMenu; // without a place: by the keyboard
    std::function<void(const QPoint&)> onPress;
    std::function<void()> onResize;
    std::function<QString(const QPoint&)> getTip;

protected:
    bool event(QEvent* event) override;
    bool viewportEvent(QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
};
