/*
 * Prints a table and, if shown, its chart by dividing them into a grid of pages at one scale. The
 * constructor switches both views to paper, finds the range of time and works out the division;
 * print() then draws one page by moving the frame's time axis. Axis and views belong to the
 * window, so the destructor has to put them back. Pages run across first and then down, and each
 * repeats the names.
 */
#include "scheduler/ui/views/RowsPrint.h"

#include "scheduler/model/model.h"
#include "scheduler/ui/views/JobBar.h"
#include "scheduler/ui/views/PaneGrid.h"
#include "scheduler/ui/views/QXUIChartsView.h"
#include "scheduler/ui/views/QXUIMultiViewFrm.h"
#include "scheduler/ui/views/QXUITableView.h"

#include <QFontInfo>
#include <QPainter>
#include <QPrinter>

#include <algorithm>
#include <cmath>

RowsPrint::RowsPrint(QXUIMultiViewFrm& frame, PaneKind kind, const QPrinter& printer)
    : frame_(frame),
      table_(frame.getGrid().getTable(kind)),
      chart_(frame.getGrid().getChart(kind)),
      hasChart_(frame.getGrid().showsChart(kind)) {
    frame.bringUpToDate();
    // Saved before print() moves the axis.
    axisBefore_ = frame.getAxis();
    table_.setOnPaper(true);
    chart_.setOnPaper(true);
    // Comes before divide, which needs the number of cells. The views are already on paper, since
    // divide asks for their widths there.
    if (hasChart_) findCells();
    // At least one by one, so that an empty page rectangle doesn't lead to a scale of 0 and a
    // division by it.
    const QSizeF page = printer.pageRect(QPrinter::DevicePixel).size().expandedTo({1, 1});
    divide(page.width(), page.height(), double(printer.resolution()) / table_.logicalDpiX());
}

RowsPrint::~RowsPrint() {
    table_.setOnPaper(false);
    chart_.setOnPaper(false);
    frame_.setAxis(axisBefore_);
}

// A plan without an end, or one too long to be seen, is shown from where the window is. Jobs may be moved beyond its
// ends.
void RowsPrint::findCells() {
    constexpr int mostCells = 100'000;
    const TimeAxis& axis = frame_.getAxis();
    const QXUISession& session = *frame_.getSession();
    IQXProject& project = *session.getProject();
    const auto timesOf = [&](const IQXJob& job) { return JobTimes::of(job, frame_.getSolution(), session.getTime()); };
    std::optional<int> end = frame_.findPlanEnd();
    int start = timesOf(project.getMainJob()).start.lower.value_or(0);
    for (const IQXJob& job : project.getJobs()) {
        const JobTimes times = timesOf(job);
        start = std::min(start, times.start.upper.value_or(start));
        if (end) end = std::max(*end, times.finish.lower.value_or(*end));
    }
    begin_ = axis.position;
    if (!end) return;
    // The clamp keeps first within 0 and last, so there is at least one cell.
    const int last = std::max(*end, 0), first = std::clamp(start, 0, last); // charts begin at 0
    // Whole cells that cover both ends: with 10 units per cell, 25 to 58 gives first cell 2 and 5
    // - 2 + 1 = 4 cells, beginning at 20.
    const std::int64_t firstCell = first / axis.unitsPerCell, cells = last / axis.unitsPerCell - firstCell + 1;
    if (cells > mostCells) return;
    begin_ = firstCell * axis.unitsPerCell;
    cells_ = cells;
}

// As few pages side by side as can be read, which are then filled.
void RowsPrint::divide(double pageWidth, double pageHeight, double onScreen) {
    constexpr double smallest = 0.55, mostForTable = 0.7; // of the size on the screen, of the page
    constexpr int mostInLine = 12;
    const int cell = frame_.getAxis().cellWidth, table = table_.getWidthOnPaper(), names = table_.getNamesOnPaper();
    const auto scaleFor = [&](int pages) { // that don't cut a cell
        // Each further page repeats the names and may lose up to a cell at its edge.
        const double repeated = (pages - 1) * double(names + cell);
        return pages * pageWidth / (table + double(cells_ * cell) + repeated);
    };
    int pages = 1;
    while (scaleFor(pages) < smallest * onScreen && pages < mostInLine) ++pages;
    // The smallest limit wins: what fits the pages, the size on the screen, and a table no wider
    // than 0.7 of the page beside a chart, or the full page without one.
    scale_ = std::min({scaleFor(pages), onScreen, pageWidth * (hasChart_ ? mostForTable : 1) / table});

    constexpr double rounding = 1e-6; // which would leave one cell for a page of its own
    width_ = int(pageWidth / scale_ + rounding);
    if (hasChart_) {
        firstCells_ = (width_ - table) / cell;
        // At least one, as it divides below and each further page must make progress.
        nextCells_ = std::max((width_ - names) / cell, 1);
        // Without a known end the chart takes what fits on the first page, so no pages are added
        // across.
        if (cells_ == 0) cells_ = firstCells_;
        // Rounded up: 100 cells with 40 on the first page and 25 on the next ones add (60 + 24) /
        // 25 = 3 pages.
        across_ += int((std::max<std::int64_t>(cells_ - firstCells_, 0) + nextCells_ - 1) / nextCells_);
    }
    const int row = frame_.getRowHeight(), titles = row + frame_.getScale().getRulerHeight();
    // The title line and the ruler are taken off on each page, and even a very low page gets one
    // row.
    rowsPerPage_ = std::max(int(pageHeight / scale_ - titles) / row, 1);
    down_ = std::max((frame_.getRows(table_.getPaneKind()).getCount() + rowsPerPage_ - 1) / rowsPerPage_, 1);
}

void RowsPrint::print(QPainter& painter, int page) {
    // Pages count from 1. With 3 across and 20 rows each, page 5 is column 1 from row 20 on; with
    // 40 cells on the first page its chart begins at cell 40.
    const int column = (page - 1) % across_, firstRow = (page - 1) / across_ * rowsPerPage_;
    const std::int64_t firstCell = column == 0 ? 0 : firstCells_ + std::int64_t(column - 1) * nextCells_;
    const int cells = int(std::min<std::int64_t>(column == 0 ? firstCells_ : nextCells_, cells_ - firstCell));
    // The chart draws from the frame's axis, so it must be moved before titles and rows are
    // printed.
    if (hasChart_) frame_.setTimePosition(begin_ + firstCell * frame_.getAxis().unitsPerCell);

    painter.save();
    painter.scale(scale_, scale_);
    QFont font = table_.font();
    font.setPixelSize(QFontInfo(font).pixelSize()); // points would be scaled to the printer once more
    painter.setFont(font);

    const int height = frame_.getRowHeight(), ruler = frame_.getScale().getRulerHeight();
    // Only the first column of pages has the full table; the others repeat the names alone.
    QRect table(0, height, column == 0 ? table_.getWidthOnPaper() : table_.getNamesOnPaper(), ruler);
    QRect chart(table.right() + 1, height, hasChart_ ? cells * frame_.getAxis().cellWidth : 0, ruler);
    printTitles(painter, page, table, chart);
    // The rectangles served for the ruler line and now become one row high, to be moved down row
    // by row.
    table.setHeight(height);
    chart.setHeight(height);
    const int end = std::min(firstRow + rowsPerPage_, frame_.getRows(table_.getPaneKind()).getCount());
    for (int row = firstRow; row < end; ++row) {
        const int y = height + ruler + (row - firstRow) * height;
        table.moveTop(y);
        chart.moveTop(y);
        table_.printRow(painter, row, table);
        if (hasChart_) chart_.printRow(painter, row, chart);
    }
    painter.restore();
}

void RowsPrint::printTitles(QPainter& painter, int page, const QRect& table, const QRect& chart) {
    const QRect line(0, 0, width_, frame_.getRowHeight());
    const QString pages = QStringLiteral("%1 / %2").arg(page).arg(countPages());
    painter.setPen(Qt::black);
    painter.drawText(line, Qt::AlignVCenter | Qt::TextSingleLine,
                     frame_.getSession()->GetTitle() + frame_.GetTitleDetail());
    painter.drawText(line, Qt::AlignVCenter | Qt::AlignRight, pages);
    table_.printTitles(painter, table);
    if (!hasChart_) return;
    painter.save();
    // The ruler is painted from the origin, so the painter is moved to the chart's corner and
    // restored afterwards.
    painter.translate(chart.topLeft());
    frame_.getScale().paintRuler(painter, {{0, 0}, chart.size()}, frame_.getSession()->getTime(), -1);
    painter.restore();
}
