#pragma once
// A link between two boxes of a PERT chart: a nested job, an order of two jobs, or a job of another constraint.

#include "scheduler/ui/pert/CPERTLinkFactory.h"
#include "scheduler/ui/pert/CPERTVertex.h"

#include <QLineF>

class CPERTLink : public QGraphicsItem {
public:
    // The object is a job order, an argument of another constraint, or null for a nested job. Links between the same
    // two boxes lie side by side: the lane is how far from the middle, in pixels.
    CPERTLink(CPERTChartView& chart, IQXObject* object, PERTLinkClass& linkClass, CPERTVertex& first,
              CPERTVertex& second, int lane);
    ~CPERTLink() override;

    void route();
    void setHighlighted(bool highlighted);
    const QLineF& getLine() const { return line_; }

    QRectF boundingRect() const override;
    QPainterPath shape() const override;
    void paint(QPainter* painter, const QStyleOptionGraphicsItem* option, QWidget*) override;
    void draw(QPainter& painter, const QRectF& visible) const; // in the chart's coordinates

    IQXObject* object;
    PERTLinkClass& linkClass;
    CPERTVertex &first, &second;

private:
    void updateEnds();

    CPERTChartView& chart_;
    QLineF line_;
    int lane_;
    bool highlighted_ = false;
};
