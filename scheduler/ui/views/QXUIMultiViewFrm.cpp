/*
 * Keeps the rows, the time axis and the cursor marks for a grid of panes and brings them in line
 * with the model. Hints come through Listener to follow(), which deals with object pointers at
 * once and starts refresh_. The running timer is the sign that work is pending; bringUpToDate()
 * stops it and does that work. Opening, closing and the row commands call bringUpToDate() first,
 * so that row numbers fit the current rows. OnCreateClient() must have made the grid and the
 * listener before start() runs, as start() uses both.
 */
#include "scheduler/ui/views/QXUIMultiViewFrm.h"

#include "desktop/Application.h"
#include "desktop/MainFrame.h"
#include "scheduler/ui/common/commands.h"
#include "scheduler/ui/common/text.h"
#include "scheduler/ui/views/JobBar.h"
#include "scheduler/ui/views/PaneGrid.h"
#include "scheduler/ui/views/QXUITableView.h"

#include <QCloseEvent>

std::unique_ptr<desktop::ChildFrame> makeMultiviewFrame() { return std::make_unique<QXUIMultiViewFrm>(); }

// The first view of the window: it hears every hint before the panes do.
class QXUIMultiViewFrm::Listener : public desktop::View {
public:
    // It takes part as a view of the document but is neither seen nor focused.
    explicit Listener(QXUIMultiViewFrm& frame) : frame_(frame) {
        setFocusPolicy(Qt::NoFocus);
        hide();
    }
    void OnInitialUpdate() override { frame_.start(); }
    void OnUpdate(View*, const desktop::Hint& hint) override { frame_.follow(ModelHint::of(hint)); }

private:
    QXUIMultiViewFrm& frame_;
};

QXUIMultiViewFrm::QXUIMultiViewFrm() : scale_(fontMetrics()), rowHeight_(std::max(fontMetrics().height() + 5, 20)) {
    refresh_.setSingleShot(true);
    // A single-shot timer is no longer active when it fires, and bringUpToDate() does nothing
    // without an active one, hence the restart. The interval is 0, so it fires as soon as the
    // event loop gets round to it.
    connect(&refresh_, &QTimer::timeout, this, [this] {
        refresh_.start(); // it counts as open until it is done
        bringUpToDate();
    });
    addCommands();
}

// Members are destroyed before the base class deletes its child widgets, so the panes would
// otherwise outlive the rows and the scale they refer to.
QXUIMultiViewFrm::~QXUIMultiViewFrm() {
    // The panes go while what they share is still here.
    delete widget();
}

bool QXUIMultiViewFrm::OnCreateClient(desktop::Document& document, const desktop::DocumentTemplate&) {
    grid_ = new PaneGrid(*this);
    listener_ = new Listener(*this);
    listener_->setParent(grid_->widget(0)); // beside the panes, but no pane
    listener_->hide();

    setWidget(grid_);
    // The listener is attached before the panes, so that objects are forgotten or exchanged here
    // before a pane reacts to the same hint.
    listener_->Attach(document);
    grid_->attach(document);
    grid_->arrange();
    SetActiveView(&grid_->getTable(JobsRow));
    return true;
}

// Null until OnCreateClient() has made the listener. The cast relies on the document being a
// QXUISession.
QXUISession* QXUIMultiViewFrm::getSession() const {
    return listener_ ? static_cast<QXUISession*>(listener_->GetDocument()) : nullptr;
}

void QXUIMultiViewFrm::OnActivate(bool active) {
    if (!active) markCursor(-1, -1);
    // bringUpToDate() doesn't fit the scale while the window is hidden or covered; coming to the
    // front is the occasion to try again.
    if (active && !scale_.isFitted()) refresh_.start();
    ChildFrame::OnActivate(active);
}

QString QXUIMultiViewFrm::GetTitleDetail() const {
    return solution_ ? QStringLiteral(", ") + nameOf(getSolution()) : QString();
}

void QXUIMultiViewFrm::closeEvent(QCloseEvent* event) {
    ChildFrame::closeEvent(event);
    if (event->isAccepted()) forgetProject(); // no hint arrives from now on
}

// Model --------------------------------------------------------------------------------------------------------------

void QXUIMultiViewFrm::start() {
    // The solution is set first, because filling the rows and finding the end of the plan both
    // depend on it. refresh_ is started before bringUpToDate() only to get past the check there.
    QXUISession* session = getSession();
    solution_ = session->getSubject().solution;
    for (const PaneKind kind : {JobsRow, ResourcesRow}) {
        rows_[kind].fill(kind, session->getProject(), solution_);
        grid_->getTable(kind).collectColumnsAnew();
    }
    resetScale();
    refresh_.start();
    bringUpToDate();
    refresh_.start(); // once more when the window has its size
}

// Stopping the timer first keeps a pending refresh from running on rows that have been cleared.
void QXUIMultiViewFrm::forgetProject() {
    refresh_.stop();
    solution_ = nullptr;
    for (RowList& rows : rows_) rows.clear();
    grid_->showInDiagram(nullptr);
}

// The order counts. A destroyed solution ends the window and nothing else is looked at. A replaced
// one is exchanged before the rows are attached to it, and the diagram lets go of a vanished
// object before the rows follow the hint. A timer that already runs is left alone, so many hints
// lead to one refresh.
void QXUIMultiViewFrm::follow(const ModelHint& hint) {
    if (hint.news == News::Destroyed && solution_.is(hint.object)) {
        forgetProject();
        DestroySoon();
        return;
    }
    if (hint.news == News::Replaced) {
        solution_.exchange(hint.object, hint.other);
        for (const PaneKind kind : {JobsRow, ResourcesRow}) rows_[kind].attach(getSession()->getProject(), solution_);
    }
    if (hint.news == News::Calendar) resetScale();
    if (hint.isGone()) grid_->exchangeInDiagram(hint.object, hint.other);
    for (RowList& rows : rows_) rows.follow(hint);
    if (!refresh_.isActive()) refresh_.start();
    if (hint.news == News::Added && !isReadOnly()) showAdded(*hint.object);
}

// Selected. A schedule's window in front doesn't have it, so this one comes up instead.
void QXUIMultiViewFrm::showAdded(const IQXObject& object) {
    // follow() has just started the timer, so this runs the refresh now and the new object can
    // have its row. An object without a row leaves table null, and the window in front stays
    // there.
    bringUpToDate();
    QXUITableView* table = nullptr;
    for (const PaneKind kind : {JobsRow, ResourcesRow})
        for (int row = 0; row < rows_[kind].getCount(); ++row)
            if (rows_[kind].getObject(row) == &object) {
                selectRow(kind, row);
                table = &grid_->getTable(kind);
            }
    const desktop::MainFrame& window = *desktop::Application::Get().GetMainFrame();
    const auto* front = dynamic_cast<const QXUIMultiViewFrm*>(window.GetActiveFrame());
    if (!table || !front || !front->isReadOnly()) return;
    QWidget* focused = window.focusWidget();
    // A focused widget outside the front window keeps the focus after the change of windows;
    // otherwise the table with the new row gets it.
    const bool isInTree = focused && !front->isAncestorOf(focused);
    Activate();
    (isInTree ? focused : table)->setFocus();
}

// Does nothing unless refresh_ is active, so it is cheap to call before each use of rows. The
// timer is stopped first, which makes nested calls return at once.
void QXUIMultiViewFrm::bringUpToDate() {
    if (!refresh_.isActive()) return;
    refresh_.stop();
    if (!getSession() || !getSession()->getProject()) return;
    for (RowList& rows : rows_) rows.refresh();
    const std::optional<int> planEnd = findPlanEnd();
    scale_.extendTo(planEnd);
    grid_->layoutRows();
    grid_->shareRoom();
    // Behind a maximised window this one has another size than it will have in front.
    const desktop::ChildFrame* front = desktop::Application::Get().GetMainFrame()->GetActiveFrame();
    const bool isCovered = front && front != this && front->isMaximized();
    // Fitting comes after the panes have got their room, and the rows are laid out a second time
    // only if fit() returns true.
    if (isVisible() && !isCovered && scale_.fit(getSession()->getTime(), planEnd)) grid_->layoutRows();
    showSelectedObject();
    UpdateTitle();
}

// Rows ---------------------------------------------------------------------------------------------------------------

void QXUIMultiViewFrm::openRow(PaneKind kind, int row) {
    bringUpToDate();
    const int before = rows_[kind].getCount();
    rows_[kind].open(row);
    grid_->layoutRow(kind);
    grid_->shareWidths(); // nested names may be longer
    // The row after the last nested one. Opening row 5 with 3 nested rows gives 9; with a page of
    // 8 and top 0 the new top is min(5, 1) = 1. With 20 nested rows it is min(5, 18) = 5, so the
    // opened row itself stays in sight.
    const int end = row + 1 + rows_[kind].getCount() - before, page = grid_->getTable(kind).getRowsPerPage();
    if (end > rows_[kind].getTop() + page) setTopRow(kind, std::min(row, end - page)); // they come into sight
    showSelectedObject();
}

void QXUIMultiViewFrm::closeRow(PaneKind kind, int row) {
    bringUpToDate();
    rows_[kind].close(row);
    // Looks idle, but setTopRow() limits the value anew: a top of 20 with 22 rows left and a page
    // of 10 becomes 12.
    setTopRow(kind, rows_[kind].getTop());
    grid_->layoutRow(kind);
    showSelectedObject();
}

// A negative row scrolls nothing. With top 0 and a page of 10, row 12 moves the top to 3 and so
// becomes the last one in sight.
void QXUIMultiViewFrm::selectRow(PaneKind kind, int row) {
    rows_[kind].select(row);
    const int page = grid_->getTable(kind).getRowsPerPage(), top = rows_[kind].getTop();
    if (row >= 0 && row < top) setTopRow(kind, row);
    if (row >= top + page) setTopRow(kind, row - page + 1);
    for (QXView* pane : grid_->getPanes(kind)) pane->update();
    showSelectedObject();
}

int QXUIMultiViewFrm::findDiscrete() const {
    const RowList& resources = rows_[ResourcesRow];
    for (int row = 0; row < resources.getCount(); ++row)
        if (const IQXObject* object = resources.getObject(row); object && object->getObjectType() == otDiscrete)
            return row;
    return -1;
}

// While no resource is selected, the diagram shows the first one that it has something to say about.
void QXUIMultiViewFrm::showSelectedObject() {
    const RowList& resources = rows_[ResourcesRow];
    const int row = resources.getSelected() < 0 ? findDiscrete() : resources.getSelected();
    grid_->showInDiagram(resources.getObject(row));
}

// Takes any number and limits it, so callers needn't check. With fewer rows than fit on a page the
// top is 0. The panes hear of it only if the top really changes.
void QXUIMultiViewFrm::setTopRow(PaneKind kind, int row) {
    const int last = rows_[kind].getCount() - grid_->getTable(kind).getRowsPerPage();
    row = std::clamp(row, 0, std::max(last, 0));
    if (row == rows_[kind].getTop()) return;
    rows_[kind].setTop(row);
    for (QXView* pane : grid_->getPanes(kind)) pane->onScrolled();
}

void QXUIMultiViewFrm::scrollByWheel(PaneKind kind, int angle) {
    constexpr int anglePerRow = 40;
    // Small turns add up until they make a row: 30 and 30 give one row and leave 20. Division and
    // remainder both round towards zero, so -50 gives -1 and leaves -10. A positive angle moves
    // towards the first row.
    wheelRest_[kind] += angle;
    const int rows = wheelRest_[kind] / anglePerRow;
    wheelRest_[kind] %= anglePerRow;
    setTopRow(kind, rows_[kind].getTop() - rows);
}

// They begin anew when they come back.
void QXUIMultiViewFrm::resetRows(PaneKind kind) {
    // Backwards, because nested rows stand right after their parent: closing one shifts only rows
    // that have been dealt with.
    for (int row = rows_[kind].getCount() - 1; row >= 0; --row) rows_[kind].close(row);
    rows_[kind].select(-1);
    rows_[kind].setTop(0);
}

// Time axis ----------------------------------------------------------------------------------------------------------

std::optional<int> QXUIMultiViewFrm::findPlanEnd() const {
    const QXUISession& session = *getSession();
    if (!session.getProject()) return {};
    const JobTimes times = JobTimes::of(session.getProject()->getMainJob(), solution_, session.getTime());
    // Without an upper bound for the finish, the latest start plus the longest duration serves as
    // the end.
    return times.finish.upper ? times.finish.upper
                              : addDuration(session.getTime(), times.start.upper, times.duration.upper);
}

void QXUIMultiViewFrm::resetScale() {
    scale_.reset(getSession()->getTime(), findPlanEnd());
    grid_->layoutRows();
}

void QXUIMultiViewFrm::setTimePosition(std::int64_t position) {
    if (scale_.setPosition(position, getSession() ? getSession()->getTime().getIntInf() : 0))
        grid_->onTimeAxisChanged();
}

void QXUIMultiViewFrm::setAxis(const TimeAxis& before) {
    scale_.setAxis(before);
    grid_->onTimeAxisChanged();
}

void QXUIMultiViewFrm::setAxisWidth(int pixels) {
    scale_.setWidth(pixels);
    grid_->onTimeAxisChanged();
}

void QXUIMultiViewFrm::markCursor(int x, int y) {
    // Mouse moves that change nothing cost no repaint.
    if (x == markedX_ && y == markedLevel_) return;
    markedX_ = x;
    markedLevel_ = y;
    grid_->updateMarks();
}

// Commands -----------------------------------------------------------------------------------------------------------

void QXUIMultiViewFrm::addCommands() {
    OnCommand(
        cmdComparison,
        [this] {
            comparing_ = !comparing_;
            grid_->updateCharts();
        },
        [this](desktop::CommandState& state) {
            const bool hasChart = grid_->showsChart(JobsRow) || grid_->showsChart(ResourcesRow);
            // The choice itself is kept while no chart is shown; just the check mark goes.
            state.Check(comparing_ && hasChart);
            state.Enable(solution_ && hasChart);
        });
    OnCommand(
        cmdTimescale,
        [this] {
            if (scale_.edit(getSession()->getTime(), findPlanEnd())) grid_->layoutRows();
        },
        [this](desktop::CommandState& state) { state.Enable(getSession() && getSession()->getTime().usesCalendar()); });

    using OnRow = void (QXUIMultiViewFrm::*)(PaneKind, int);
    // Opening and closing differ in the state that the selected row must have and in the method to
    // run. The same selected() decides whether the command is enabled and which row it gets; the
    // diagram has no rows and gives none.
    const auto addRowCommand = [this](int command, QXUIViewsObject::State from, OnRow run) {
        const auto selected = [this, from]() -> std::optional<std::pair<PaneKind, int>> {
            const auto* pane = dynamic_cast<const QXView*>(GetActiveView());
            if (!pane || pane->getPaneKind() == DiagramRow) return {};
            const PaneKind kind = pane->getPaneKind();
            if (rows_[kind].getState(rows_[kind].getSelected()) != from) return {};
            return std::pair(kind, rows_[kind].getSelected());
        };
        OnCommand(
            command,
            [this, selected, run] {
                // Before selected(), since a pending refresh could move the selection to another
                // row number.
                bringUpToDate();
                if (const auto row = selected()) (this->*run)(row->first, row->second);
            },
            [selected](desktop::CommandState& state) { state.Enable(selected().has_value()); });
    };
    addRowCommand(cmdOpenRow, QXUIViewsObject::Closed, &QXUIMultiViewFrm::openRow);
    addRowCommand(cmdCloseRow, QXUIViewsObject::Open, &QXUIMultiViewFrm::closeRow);

    for (const int command :
         {cmdDocumentAddJob, cmdDocumentAddResource, cmdDocumentAddDiscrete, cmdDocumentAddQuantity})
        OnUpdateCommand(command, [this](desktop::CommandState& state) {
            // A schedule's window offers no additions, nor does any window while the session is
            // searching.
            state.Enable(!isReadOnly() && getSession() && !getSession()->isSearching());
        });
    OnUpdateCommand(cmdCloseAll, [](desktop::CommandState& state) { state.Enable(true); });
}
