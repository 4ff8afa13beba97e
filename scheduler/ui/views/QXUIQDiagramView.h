#pragma once
// How much of a discrete resource is taken over time, between the least and the most that is possible, against its
// capacity. It shows what is selected among the resources; the pane at its left names that and has the scale of
// amounts.

#include "scheduler/ui/views/QXView.h"

class QXUILabelView;

// The amounts that the diagram shows, and where they lie.
struct AmountScale {
    std::int64_t lower = 0, upper = 1;
    int top = 0, height = 0; // pixels

    double pixelsPerUnit() const { return double(height) / double(upper - lower); }
    int yOf(std::int64_t amount) const { return top + int(double(upper - amount) * pixelsPerUnit()); }

    // Of everything that the object's ranges and capacity hold; infinite bounds don't count.
    static AmountScale of(const IQXDiscrete& shown, const IQXSolution* solution, const QXUISession& session,
                          QRect body);
};

class DiagramPane : public QXView {
public:
    explicit DiagramPane(QXUIMultiViewFrm& frame) : QXView(frame, DiagramRow) {}

    // Discretes and quantities; anything else shows nothing.
    void setShownObject(IQXObject* object);
    void exchangeObject(const IQXObject* old, IQXObject* now); // null: it is gone
    IQXObject* getSelectedObject() const override { return shown_; }

protected:
    virtual void onShownObject() {}
    void contextMenuEvent(QContextMenuEvent* event) override;

    IQXObject* shown_ = nullptr;
};

class QXUIQDiagramView : public DiagramPane {
public:
    explicit QXUIQDiagramView(QXUIMultiViewFrm& frame);

    bool needsHorizontalBar() const override;
    void onTimeAxisChanged() override;

protected:
    bool marksTime() const override { return true; }
    bool marksLevel() const override { return true; }
    void paintBody(QPainter& painter) override;
    void keyPressEvent(QKeyEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
};

class QXUIQDiagramHeaderView : public DiagramPane {
public:
    explicit QXUIQDiagramHeaderView(QXUIMultiViewFrm& frame);

    void layoutContent() override;

protected:
    void onShownObject() override;
    void paintBody(QPainter& painter) override;

private:
    int getScaleWidth(const AmountScale& scale) const;

    QXUILabelView* label_;
};
