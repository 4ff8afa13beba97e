#pragma once
// The base of all panes of a multiview window: it knows the frame and its rows, the shown solution, the selected object
// and the commands on it. What the frame tells a pane are the virtual operations below.

#include "desktop/View.h"
#include "scheduler/ui/session/QXUISession.h"
#include "scheduler/ui/views/QXUIViewsObject.h"

class QXUIMultiViewFrm;

class QXView : public desktop::View {
public:
    QXView(QXUIMultiViewFrm& frame, PaneKind kind);

    QXUISession* getSession() const { return static_cast<QXUISession*>(GetDocument()); }
    PaneKind getPaneKind() const { return kind_; }
    IQXSolution* getSolution() const; // null: the project's own values

    // Rows were opened, closed, added or removed; the first changed one.
    virtual void onRowsChanged(int /*from*/) {}
    virtual void onRowChanged(int /*row*/) {}
    virtual void onSelected(int /*row*/) {}
    virtual void onTopRow(int /*row*/) {}
    virtual void onTimeAxisChanged() {}
    virtual void onComparisonChanged() {}
    virtual int getRowHeight() const { return 0; } // 0: the others decide

    virtual IQXObject* getSelectedObject() const;

    void OnUpdate(desktop::View* sender, const desktop::Hint& hint) override;

protected:
    void showRowMenu(const QPoint& screenPosition);

    QXUIMultiViewFrm& frame_;

private:
    void addObjectCommands();

    PaneKind kind_;
};
