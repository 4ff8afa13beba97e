#pragma once
// The boxes of a PERT chart: one for each job, and a small junction for each constraint of several jobs. A box paints
// its own links last; all others lie below it.

#include "scheduler/model/model.h"

#include <QFont>
#include <QGraphicsItem>
#include <QPalette>

#include <vector>

class CPERTChartView;
class CPERTLink;

// How boxes look: that of the screen, or, while it prints, that of paper.
struct PERTLook {
    QPalette palette;
    QFont font, captionFont;
};

class CPERTVertex : public QGraphicsItem {
public:
    CPERTVertex(CPERTChartView& chart, IQXObject& object);

    IQXObject* getObject() const { return object_; }
    void setObject(IQXObject* object) { object_ = object; } // null: it is gone and only the box is left

    QRect getRect() const { return QRect(pos().toPoint(), size_); }
    QRectF boundingRect() const override { return QRectF(QPointF(), size_).adjusted(-1, -1, 1, 1); }
    virtual void refresh() = 0; // texts, and the size that they need
    virtual bool isCaption(const QPointF& place) const = 0;
    virtual QString getTip(const QPointF& place) const = 0;
    void moveTo(const QPoint& place);
    void cancelDrag(); // it stands again as before the mouse took it

    std::vector<CPERTLink*> links;
    bool hiddenByUser = false;
    int seen = 0; // the last pass over the model that found it

protected:
    enum class Grip { None, Move, Left, Right };

    void setSize(const QSize& size);
    void paintLinks(QPainter& painter, const QRectF& exposed) const;
    virtual Grip gripAt(const QPointF& place) const = 0;
    virtual std::pair<int, int> getWidths() const { return {size_.width(), size_.width()}; } // least and greatest

    void mousePressEvent(QGraphicsSceneMouseEvent* event) override;
    void mouseMoveEvent(QGraphicsSceneMouseEvent* event) override;
    void mouseReleaseEvent(QGraphicsSceneMouseEvent* event) override;
    void hoverMoveEvent(QGraphicsSceneHoverEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;

    CPERTChartView& chart_;
    IQXObject* object_;
    QSize size_;

private:
    Grip grip_ = Grip::None;
    QRect pressedRect_;
};

class CPERTJob : public CPERTVertex {
public:
    CPERTJob(CPERTChartView& chart, IQXJob& job);

    IQXJob* getJob() const { return dynamic_cast<IQXJob*>(object_); }
    bool hasNested() const { return hasNested_; }
    bool isButton(const QPointF& place) const;

    void refresh() override;
    bool isCaption(const QPointF& place) const override { return place.y() < captionHeight_; }
    QString getTip(const QPointF& place) const override;
    void paint(QPainter* painter, const QStyleOptionGraphicsItem*, QWidget*) override;

    bool nestedShown = true;

protected:
    Grip gripAt(const QPointF& place) const override;
    std::pair<int, int> getWidths() const override;
    void mousePressEvent(QGraphicsSceneMouseEvent* event) override;
    void mouseDoubleClickEvent(QGraphicsSceneMouseEvent* event) override;

private:
    struct Row {
        QString name, value;
        bool operator==(const Row&) const = default;
    };
    QRect getButton() const;
    void paintCaption(QPainter& painter, int width) const;
    void paintValues(QPainter& painter, const QRect& place) const;

    QString name_;
    std::vector<Row> rows_;
    QFont measuredFont_;
    bool hasNested_ = false, isMain_ = false;
    int captionHeight_ = 20, rowHeight_ = 18;
    int naturalWidth_ = 0, nameWidth_ = 0;
};

class CPERTJunction : public CPERTVertex {
public:
    CPERTJunction(CPERTChartView& chart, IQXStatement& statement);

    IQXStatement* getStatement() const { return dynamic_cast<IQXStatement*>(object_); }
    void refresh() override {}
    bool isCaption(const QPointF&) const override { return true; }
    QString getTip(const QPointF&) const override;
    void paint(QPainter* painter, const QStyleOptionGraphicsItem*, QWidget*) override;

protected:
    Grip gripAt(const QPointF&) const override { return Grip::Move; }
};
