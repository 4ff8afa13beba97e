#pragma once
// The base of all panes of a multiview window. It knows the frame and what that shares among the panes, and carries out
// the commands on the selected object.
//
// A pane is a body between two strips: the header, as high as that of its neighbour, and the footer, which holds its
// horizontal scroll bar or leaves room beside that of its neighbour. So rows side by side begin and end at one line.

#include "desktop/View.h"
#include "scheduler/ui/session/objectCommands.h"
#include "scheduler/ui/views/QXUIViewsObject.h"

class QScrollBar;
class QXUIMultiViewFrm;

class QXView : public desktop::View {
public:
    QXView(QXUIMultiViewFrm& frame, PaneKind kind);

    QXUISession* getSession() const { return static_cast<QXUISession*>(GetDocument()); }
    PaneKind getPaneKind() const { return kind_; }
    IQXSolution* getSolution() const; // null: the project's own values
    virtual IQXObject* getSelectedObject() const;

    // The frame asks and tells.
    virtual int getWantedHeader() const { return 0; }
    virtual bool needsHorizontalBar() const { return false; }
    void setStrips(int header, int footer);
    virtual void layoutContent() {}     // size, strips or rows changed
    virtual void onScrolled() {}        // to another top row
    virtual void onTimeAxisChanged() {} // position, range or units
    QRect getBody() const;

    // Hints reach the frame once, which tells its panes; only what a pane alone knows is followed there.
    void OnUpdate(desktop::View*, const desktop::Hint&) override {}

    // Prints its row of panes, table and chart; the diagram belongs to the resources.
    int GetPageCount(QPrinter& printer) override;
    bool IsPrintable() override { return getSession() && getSession()->getProject(); }
    void OnPrint(QPainter& painter, QPrinter& printer, int page) override;

protected:
    virtual void paintHeader(QPainter& painter, const QRect& strip);
    virtual void paintBody(QPainter& painter) = 0;
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void leaveEvent(QEvent* event) override;
    bool focusNextPrevChild(bool next) override; // to the next pane

    // Position in the body, or outside of it to hide the cursor marks of other panes.
    virtual bool marksTime() const { return false; }
    virtual bool marksLevel() const { return false; }

    void scrollSideways(const QWheelEvent& event);
    void showMenu(const IQXObject* object, const QPoint& screenPosition);

    QColor getGridColor() const;

    QXUIMultiViewFrm& frame_;
    QScrollBar* horizontalBar_;
    int verticalBarWidth_ = 0; // of a bar that takes room at the right

private:
    std::optional<SelectedObject> getSelection() const;
    bool isSeenFromResource() const;

    PaneKind kind_;
    int header_ = 0, footer_ = 0;
};
