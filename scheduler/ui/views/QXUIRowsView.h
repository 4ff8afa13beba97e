#pragma once
// A pane that shows the rows of its pane row: scrolling, selection, keys and menu of tables and charts.

#include "scheduler/ui/views/QXView.h"

#include <QElapsedTimer>

class RowList;

class QXUIRowsView : public QXView {
public:
    QXUIRowsView(QXUIMultiViewFrm& frame, PaneKind kind);

    int getRowsPerPage() const; // whole rows
    void layoutContent() override;
    void onScrolled() override;

    // Paper has its own colours, and nothing on it is selected.
    virtual void setOnPaper(bool onPaper);
    void printRow(QPainter& painter, int row, const QRect& place);

protected:
    // The rightmost pane of a row has the vertical scroll bar.
    virtual bool ownsVerticalBar() const = 0;
    virtual void paintRow(QPainter& painter, int row, const QRect& place) = 0;
    void paintBody(QPainter& painter) override;

    int rowAt(const QPoint& position) const; // -1: none
    QRect getRowRect(int row) const;
    bool isSelected(int row) const;
    const RowList& getRows() const;

    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;

private:
    void search(const QString& letter);

    QScrollBar* verticalBar_;
    bool onPaper_ = false;
    QString typed_; // letters in a row
    QElapsedTimer sinceLetter_;
};
