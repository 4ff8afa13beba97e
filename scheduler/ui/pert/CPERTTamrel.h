#pragma once
// The key of a PERT chart: the classes of its links, each with a sample. It lies over the chart and can be dragged.

#include "scheduler/ui/pert/CPERTLinkFactory.h"

#include <QWidget>

class CPERTTamrel : public QWidget {
public:
    CPERTTamrel(const CPERTLinkFactory& factory, QWidget* parent);

    void fitSize();       // after a change of the classes
    void placeInCorner(); // unless the user has moved it
    void stay();          // after the chart below was scrolled
    void beginMove();     // by the arrow keys, until Enter or Escape

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    void moveInside(const QPoint& place);

    const CPERTLinkFactory& factory_;
    QPoint place_;
    QPoint grip_;
    std::optional<QPoint> movedFrom_;
    bool movedByUser_ = false;
};
