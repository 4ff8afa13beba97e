/*
 * Arranges a frame's panes in rows for jobs, resources and the diagram, each a horizontal splitter
 * with a table or header at the left and a chart at the right. Commands change the flags in
 * shown_, and arrange() carries them out: it hides and shows panes, lays out their strips and then
 * shares the room. The splitters get their proportions by calling back shareWidth() and
 * shareHeight(). The frame holds the rows, the row height and the width of the time axis, and
 * layoutRow() reports back to it.
 */
#include "scheduler/ui/views/PaneGrid.h"

#include "scheduler/ui/common/commands.h"
#include "scheduler/ui/views/QXUIChartsView.h"
#include "scheduler/ui/views/QXUIMultiViewFrm.h"
#include "scheduler/ui/views/QXUIQDiagramView.h"
#include "scheduler/ui/views/QXUITableView.h"

#include <QStyle>

#include <algorithm>
#include <utility>

// From top to bottom. The splitters are added in this order, and stepping from pane to pane
// follows it.
static constexpr PaneKind allRows[] = {JobsRow, ResourcesRow, DiagramRow};

PaneGrid::PaneGrid(QXUIMultiViewFrm& frame)
    : QXUISplitterWnd(Qt::Vertical, [this](int room) { return shareHeight(room); }), frame_(frame) {
    // The diagram has no place in these two arrays; its header and chart are members of their own,
    // and getPanes() hides the difference.
    for (const PaneKind kind : {JobsRow, ResourcesRow}) {
        tables_[kind] = new QXUITableView(frame, kind);
        charts_[kind] = new QXUIChartsView(frame, kind);
    }
    diagramHeader_ = new QXUIQDiagramHeaderView(frame);
    diagram_ = new QXUIQDiagramView(frame);

    for (const PaneKind kind : allRows) {
        QXUISplitterWnd* splitter = splitters_[kind] =
            new QXUISplitterWnd(Qt::Horizontal, [this](int room) { return shareWidth(room); });
        for (QXView* pane : getPanes(kind)) splitter->addWidget(pane);
        addWidget(splitter);
        // The time axis is one for all charts, so their left edges stand below each other.
        connect(splitter, &QSplitter::splitterMoved, this, [this, splitter] {
            for (QXUISplitterWnd* other : splitters_)
                if (other != splitter) other->choose(splitter->getShares());
        });
    }
    addCommands();
}

void PaneGrid::attach(desktop::Document& document) {
    for (const PaneKind kind : allRows)
        for (QXView* pane : getPanes(kind)) pane->Attach(document);
}

std::array<QXView*, 2> PaneGrid::getPanes(PaneKind kind) const {
    // In each row the first pane is the left one and the second the one with the time axis. Code
    // that picks index 0 or 1 relies on that.
    if (kind == DiagramRow) return {diagramHeader_, diagram_};
    return {tables_[kind], charts_[kind]};
}

void PaneGrid::showInDiagram(IQXObject* object) {
    // Header and diagram have to be told together, or they would show different objects side by
    // side.
    diagramHeader_->setShownObject(object);
    diagram_->setShownObject(object);
}

void PaneGrid::exchangeInDiagram(const IQXObject* old, IQXObject* now) {
    diagram_->exchangeObject(old, now);
    diagramHeader_->exchangeObject(old, now);
}

void PaneGrid::onTimeAxisChanged() {
    for (const PaneKind kind : allRows) getPanes(kind)[1]->onTimeAxisChanged();
}

void PaneGrid::updateCharts() {
    for (QXUIChartsView* chart : charts_) chart->update();
}

void PaneGrid::updateMarks() {
    // Only the strip above the body is painted again, not the bars.
    for (QXUIChartsView* chart : charts_) chart->update(0, 0, chart->width(), chart->getBody().top());
    diagramHeader_->update();
}

// What is shown ------------------------------------------------------------------------------------------------------

bool PaneGrid::showsChart(PaneKind kind) const {
    // The diagram also needs the resource chart. Its own flag stays when that is hidden, so both
    // come back together.
    return kind == DiagramRow ? shown_.diagram && shown_.chart[ResourcesRow] : shown_.chart[kind];
}

bool PaneGrid::isLowestChart(PaneKind kind) const {
    // Relies on the kinds being numbered from top to bottom.
    for (int below = kind + 1; below < paneKindCount; ++below)
        if (showsChart(PaneKind(below))) return false;
    return showsChart(kind);
}

// The flags add up as 0 or 1. The diagram isn't counted, since it can't stand without the resource
// chart.
int PaneGrid::countShown() const { return shown_.table[0] + shown_.table[1] + shown_.chart[0] + shown_.chart[1]; }

// A hidden table leaves a column of names beside the chart. Widths and heights stay, but not between a table and a
// column of names, nor when there are more or fewer rows of panes than before.
void PaneGrid::arrange() {
    int rows = 0;
    for (const PaneKind kind : allRows) {
        rows += showsRow(kind);
        splitters_[kind]->setVisible(showsRow(kind));
        // A row may stay for its table alone. The left pane isn't hidden here, as it turns into
        // the column of names.
        getPanes(kind)[1]->setVisible(showsChart(kind));
        if (kind == DiagramRow) continue;
        tables_[kind]->setNamesOnly(!shown_.table[kind]);
        if (!showsRow(kind)) frame_.resetRows(kind);
    }
    // exchange() stores the new state and returns the old one, so this is true only when the state
    // has changed.
    const bool otherWidth = std::exchange(hadFullTable_, hasFullTable()) != hasFullTable();
    // shownRows_ must be up to date before the heights are shared, because shareHeight() divides
    // by it.
    const bool otherRows = std::exchange(shownRows_, rows) != rows;
    // Comes before the sharing, as shareHeight() counts the strips around a pane's body.
    layoutRows();
    for (QXUISplitterWnd* splitter : splitters_) otherWidth ? splitter->shareAnew() : splitter->share();
    otherRows ? shareAnew() : share();
}

// Room ---------------------------------------------------------------------------------------------------------------

// What the tables need, as long as the charts keep room: a row with a deadline is long.
std::vector<double> PaneGrid::shareWidth(int room) const {
    // A fifth of the width for a column of names.
    double left = 0.2;
    if (hasFullTable()) {
        int wanted = 0;
        for (const PaneKind kind : {JobsRow, ResourcesRow})
            if (shown_.table[kind]) wanted = std::max(wanted, tables_[kind]->getWantedWidth());
        // In a room of 1000 pixels, a table that wants 300 gets 0.3 and one that wants 900 gets
        // 0.6. A room of 0 is taken as 1 to avoid dividing by zero.
        left = std::clamp(double(wanted) / std::max(room, 1), 0.2, 0.6);
    }
    return {left, 1 - left};
}

// Equal parts, but jobs or resources that lack room get what the others leave empty, and a diagram without a discrete
// resource is only a strip. Open rows don't count, so that nothing moves under the mouse.
std::vector<double> PaneGrid::shareHeight(int room) const {
    const auto wanted = [&](PaneKind kind, int rows) {
        const QXView& pane = *getPanes(kind)[0];
        // The strips around the body, the rows themselves and one more pixel, as a part of the
        // room.
        return double(pane.height() - pane.getBody().height() + rows * frame_.getRowHeight() + 1) / std::max(room, 1);
    };
    // A diagram that stands alone gets all the room, strip or not.
    const bool isStrip = showsRow(DiagramRow) && shownRows_ > 1 && frame_.findDiscrete() < 0;
    // With three rows and a strip of 0.1, the other two get 0.45 each. The lower limit of 1 keeps
    // the division valid when no row is left to share.
    const double strip = isStrip ? wanted(DiagramRow, 1) : 0, part = (1 - strip) / std::max(shownRows_ - isStrip, 1);
    std::vector<double> shares(paneKindCount, 0);
    for (const PaneKind kind : allRows)
        if (showsRow(kind)) shares[kind] = kind == DiagramRow && isStrip ? strip : part;
    if (!showsRow(JobsRow) || !showsRow(ResourcesRow)) return shares;

    // Above zero, the rows lack this much; below zero, they have it to spare.
    const double jobsLack = wanted(JobsRow, frame_.getRows(JobsRow).countTopRows()) - part;
    const double resourcesLack = wanted(ResourcesRow, frame_.getRows(ResourcesRow).countTopRows()) - part;
    // If jobs lack 0.2 and resources can spare 0.15, 0.15 moves to the jobs; the other way round
    // the sign is negative. If both lack room or both have enough, nothing moves. What one gains
    // the other loses, so the sum stays the same.
    const double moved =
        jobsLack > 0 ? std::clamp(-resourcesLack, 0.0, jobsLack) : -std::clamp(resourcesLack, 0.0, -jobsLack);
    shares[JobsRow] += moved;
    shares[ResourcesRow] -= moved;
    return shares;
}

void PaneGrid::shareWidths() {
    for (QXUISplitterWnd* splitter : splitters_) splitter->share();
}

void PaneGrid::shareRoom() {
    shareWidths();
    share();
}

void PaneGrid::layoutRows() {
    for (const PaneKind kind : allRows) layoutRow(kind);
}

void PaneGrid::layoutRow(PaneKind kind) {
    const auto needsFooter = [&] {
        const auto panes = getPanes(kind);
        return std::any_of(panes.begin(), panes.end(),
                           [](const QXView* pane) { return !pane->isHidden() && pane->needsHorizontalBar(); });
    };
    // Both panes get the taller header and the same footer, so that table rows and bars stay
    // level.
    int header = 0;
    for (const QXView* pane : getPanes(kind))
        if (!pane->isHidden()) header = std::max(header, pane->getWantedHeader());
    // New columns, or a vertical bar, may call for a horizontal bar that wasn't needed before.
    for (int pass = 0; pass < 2; ++pass) {
        const bool withFooter = needsFooter();
        const int footer = withFooter ? style()->pixelMetric(QStyle::PM_ScrollBarExtent) : 0;
        for (QXView* pane : getPanes(kind)) pane->setStrips(header, footer);
        if (needsFooter() == withFooter) break;
    }
    // The strips have changed the height of the body, so the frame gets the present top row once
    // more.
    if (kind != DiagramRow) frame_.setTopRow(kind, frame_.getRows(kind).getTop());
    // Read after the strips are set, when the body has its new width.
    if (showsChart(kind)) frame_.setAxisWidth(getPanes(kind)[1]->getBody().width());
}

// Commands -----------------------------------------------------------------------------------------------------------

std::vector<QXView*> PaneGrid::getPanesInOrder() const {
    std::vector<QXView*> panes;
    for (const PaneKind kind : allRows) {
        if (!showsRow(kind)) continue;
        // The left pane counts even when it shows names only.
        if (kind != DiagramRow) panes.push_back(tables_[kind]);
        if (showsChart(kind)) panes.push_back(getPanes(kind)[1]);
    }
    return panes;
}

void PaneGrid::goToPane(int step) {
    const std::vector<QXView*> panes = getPanesInOrder();
    const auto now = std::find(panes.begin(), panes.end(), frame_.GetActiveView());
    // The active view may be missing or none of these panes; then the first one gets the focus.
    const int count = int(panes.size()), place = now == panes.end() ? -1 : int(now - panes.begin());
    // Adding the count keeps the number from going negative: from place 0 of 4, a step of -1 leads
    // to 3.
    panes[place < 0 ? 0 : (place + step + count) % count]->setFocus();
}

// One pane stays.
void PaneGrid::addToggle(int command, bool& shown) {
    frame_.OnCommand(
        command,
        [this, &shown] {
            // The command itself refuses to hide the last pane, whatever state its menu entry
            // shows.
            if (shown && countShown() == 1) return;
            // The flag has to change first, as arrange() and the list of panes go by it.
            shown = !shown;
            frame_.bringUpToDate();
            arrange();
            frame_.showSelectedObject();
            const desktop::View* active = frame_.GetActiveView();
            // A hidden pane can't keep the focus, so the first visible one takes it.
            if (active && active->isHidden()) getPanesInOrder().front()->setFocus();
        },
        [this, &shown](desktop::CommandState& state) {
            state.Check(shown);
            state.Enable(!shown || countShown() > 1);
        });
}

void PaneGrid::addCommands() {
    // The flags are passed by reference and kept by the commands, so they have to live as long as
    // those do.
    addToggle(cmdJobsTable, shown_.table[JobsRow]);
    addToggle(cmdResourceTable, shown_.table[ResourcesRow]);
    addToggle(cmdGanttChart, shown_.chart[JobsRow]);
    addToggle(cmdResourceChart, shown_.chart[ResourcesRow]);
    frame_.OnCommand(
        cmdDiagram,
        [this] {
            // Depends on the resource chart instead of the number of panes, hence no ordinary
            // toggle.
            if (!shown_.chart[ResourcesRow]) return;
            shown_.diagram = !shown_.diagram;
            arrange();
        },
        [this](desktop::CommandState& state) {
            // Checked when the diagram is really seen, which its flag alone doesn't tell.
            state.Check(showsChart(DiagramRow));
            state.Enable(shown_.chart[ResourcesRow]);
        });

    frame_.OnCommand(cmdNextPane, [this] { goToPane(1); });
    frame_.OnCommand(cmdPreviousPane, [this] { goToPane(-1); });
    const auto addGoTo = [this](int command, PaneKind kind, int pane) {
        frame_.OnCommand(command, [this, kind, pane] {
            // The left pane is there whenever its row is, the right one only with its chart.
            // Otherwise the command does nothing.
            if (pane == 0 ? showsRow(kind) : showsChart(kind)) getPanes(kind)[pane]->setFocus();
        });
    };
    addGoTo(cmdFocusJobsTable, JobsRow, 0);
    addGoTo(cmdFocusGanttChart, JobsRow, 1);
    addGoTo(cmdFocusResourceTable, ResourcesRow, 0);
    addGoTo(cmdFocusResourceChart, ResourcesRow, 1);
    addGoTo(cmdFocusDiagram, DiagramRow, 1);
}
