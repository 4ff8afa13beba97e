#pragma once
// The rows of a table and the chart beside them on paper: the whole plan on as few pages as can still be read. What is
// too long goes on below, what is too wide beside it; each page has its titles, and names at the left. While this
// lives, the panes are laid out for paper; afterwards they are as before.

#include "scheduler/ui/views/QXUIViewsObject.h"
#include "scheduler/ui/views/TimeAxis.h"

#include <cstdint>

class QPainter;
class QPrinter;
class QRect;
class QXUIChartsView;
class QXUIMultiViewFrm;
class QXUITableView;

class RowsPrint {
public:
    RowsPrint(QXUIMultiViewFrm& frame, PaneKind kind, const QPrinter& printer);
    ~RowsPrint();
    RowsPrint(const RowsPrint&) = delete;
    RowsPrint& operator=(const RowsPrint&) = delete;

    int countPages() const { return across_ * down_; }
    void print(QPainter& painter, int page); // from 1 on

private:
    void findCells();
    void divide(double pageWidth, double pageHeight, double onScreen);
    void printTitles(QPainter& painter, int page, const QRect& table, const QRect& chart);

    QXUIMultiViewFrm& frame_;
    QXUITableView& table_;
    QXUIChartsView& chart_;
    const bool hasChart_;
    TimeAxis axisBefore_;

    std::int64_t begin_ = 0; // of the plan, in the chart's time
    std::int64_t cells_ = 0; // 0: the plan has no end, and fills the page
    double scale_ = 1;       // dots for a pixel of the screen
    int width_ = 0;          // of a page, in pixels
    int firstCells_ = 0, nextCells_ = 1, rowsPerPage_ = 1;
    int across_ = 1, down_ = 1; // pages
};
