#pragma once
// The table of jobs or of resources: names, and a column for each slot name that occurs, edited in place. With names
// only it stands beside a chart whose table is hidden.

#include "scheduler/ui/views/QXUIRowsView.h"

#include <QPointer>
#include <QTimer>

class QXUIInPlaceEdit;
class TableColumns;

class QXUITableView : public QXUIRowsView {
public:
    QXUITableView(QXUIMultiViewFrm& frame, PaneKind kind);

    void setNamesOnly(bool namesOnly);
    void collectColumnsAnew() { columnsStale_ = true; }
    int getWantedHeader() const override;
    int getWantedWidth() const; // to show all columns
    bool needsHorizontalBar() const override;
    void layoutContent() override;
    void onScrolled() override;
    void setOnPaper(bool onPaper) override;
    int getWidthOnPaper() const;
    int getNamesOnPaper() const; // their part of it
    void printTitles(QPainter& painter, const QRect& strip) const;
    void OnUpdate(desktop::View* sender, const desktop::Hint& hint) override;

    int getColumnCount() const; // with the names
    QRect getCellRect(int row, int column) const;
    QString getCellText(int row, int column) const;
    // Opens an editor; a time that the calendar counts opens the dialog of its object instead.
    void edit(int row, int column);
    bool endEdit(); // false: the text was refused

protected:
    bool ownsVerticalBar() const override;
    void paintRow(QPainter& painter, int row, const QRect& place) override;
    bool event(QEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;

private:
    void collectColumns();
    int measure(int column) const;
    void fitNames();
    int columnAt(int x) const;
    int getMarkEnd() const;
    IQXSlot* findSlot(int row, int column) const;
    QRect getTextRect(int row, int column) const;
    int imageOf(const QXUIViewsObject& record) const;
    void showProperties(IQXSlot& slot); // of its object, with the focus on this value
    bool canEdit(int row, int column) const;
    void editNeighbour(int row, int column, int step);
    bool store(const QString& text);
    QRect getEditorRect(int row, int column) const;
    void placeEditor();

    TableColumns* columns_;
    bool namesOnly_ = false;
    bool columnsStale_ = true, widthsStale_ = true;

    QPointer<QXUIInPlaceEdit> editor_;
    IQXObject* edited_ = nullptr;
    int editedColumn_ = -1;
    QTimer clickTimer_; // a single click edits once it can't become a double click
    int clickedColumn_ = -1;
    bool focusedByClick_ = false; // which only leads to the table, whatever was selected there
};
