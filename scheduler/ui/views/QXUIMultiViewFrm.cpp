#include "scheduler/ui/views/QXUIMultiViewFrm.h"

#include "desktop/Application.h"
#include "scheduler/ui/app/CMainFrame.h"
#include "scheduler/ui/common/commands.h"
#include "scheduler/ui/common/text.h"
#include "scheduler/ui/views/QXUIChartsView.h"
#include "scheduler/ui/views/QXUIQDiagramView.h"
#include "scheduler/ui/views/QXUISplitterWnd.h"
#include "scheduler/ui/views/QXUITableView.h"

#include <QCloseEvent>
#include <QStyle>

std::unique_ptr<desktop::ChildFrame> makeMultiviewFrame() { return std::make_unique<QXUIMultiViewFrm>(); }

// The first view of the window: it hears every hint before the panes do.
class QXUIMultiViewFrm::Listener : public desktop::View {
public:
    explicit Listener(QXUIMultiViewFrm& frame) : frame_(frame) {
        setFocusPolicy(Qt::NoFocus);
        hide();
    }
    void OnInitialUpdate() override { frame_.start(); }
    void OnUpdate(View*, const desktop::Hint& hint) override { frame_.follow(ModelHint::of(hint)); }

private:
    QXUIMultiViewFrm& frame_;
};

QXUIMultiViewFrm::QXUIMultiViewFrm() {
    refresh_.setSingleShot(true);
    connect(&refresh_, &QTimer::timeout, this, [this] {
        refresh_.start(); // it counts as open until it is done
        bringUpToDate();
    });
    const int textHeight = fontMetrics().height();
    rowHeight_ = std::max(textHeight + 5, 20);
    rulerHeight_ = 2 * textHeight + 4;
    addCommands();
}

QXUIMultiViewFrm::~QXUIMultiViewFrm() {
    // The panes go while what they share is still here.
    delete widget();
}

bool QXUIMultiViewFrm::OnCreateClient(desktop::Document& document, const desktop::DocumentTemplate&) {
    outer_ = new QXUISplitterWnd(Qt::Vertical, [this](int room) { return shareHeight(room); });
    listener_ = new Listener(*this);
    for (const PaneKind kind : {JobsRow, ResourcesRow}) {
        tables_[kind] = new QXUITableView(*this, kind);
        charts_[kind] = new QXUIChartsView(*this, kind);
    }
    diagramHeader_ = new QXUIQDiagramHeaderView(*this);
    diagram_ = new QXUIQDiagramView(*this);

    for (const PaneKind kind : {JobsRow, ResourcesRow, DiagramRow}) {
        QXUISplitterWnd* splitter = splitters_[kind] =
            new QXUISplitterWnd(Qt::Horizontal, [this](int room) { return shareWidth(room); });
        for (QXView* pane : getPanes(kind)) splitter->addWidget(pane);
        outer_->addWidget(splitter);
        // The time axis is one for all charts, so their left edges stand below each other.
        connect(splitter, &QSplitter::splitterMoved, this, [this, splitter] {
            for (QXUISplitterWnd* other : splitters_)
                if (other != splitter) other->choose(splitter->getShares());
        });
    }
    listener_->setParent(outer_->widget(0)); // beside the panes, but no pane
    listener_->hide();

    setWidget(outer_);
    listener_->Attach(document);
    for (const PaneKind kind : {JobsRow, ResourcesRow, DiagramRow})
        for (QXView* pane : getPanes(kind)) pane->Attach(document);
    arrangePanes();
    SetActiveView(tables_[JobsRow]);
    return true;
}

QXUISession* QXUIMultiViewFrm::getSession() const {
    return listener_ ? static_cast<QXUISession*>(listener_->GetDocument()) : nullptr;
}

void QXUIMultiViewFrm::OnActivate(bool active) {
    if (auto* main = dynamic_cast<CMainFrame*>(desktop::Application::Get().GetMainFrame()))
        main->showViewToolBar(active);
    if (!active) markCursor(-1, -1);
    ChildFrame::OnActivate(active);
}

QString QXUIMultiViewFrm::GetTitleDetail() const {
    return solution_ ? QStringLiteral(", ") + nameOf(solution_) : QString();
}

void QXUIMultiViewFrm::closeEvent(QCloseEvent* event) {
    ChildFrame::closeEvent(event);
    if (event->isAccepted()) forgetProject(); // no hint arrives from now on
}

// Model --------------------------------------------------------------------------------------------------------------

void QXUIMultiViewFrm::start() {
    QXUISession* session = getSession();
    solution_ = session->getSubject().solution;
    solutionKey_ = solution_;
    for (const PaneKind kind : {JobsRow, ResourcesRow}) {
        rows_[kind].fill(kind, session->getProject(), solution_);
        tables_[kind]->collectColumnsAnew();
    }
    resetTimescale();
    refresh_.start();
    bringUpToDate();
    refresh_.start(); // once more when the window has its size
}

void QXUIMultiViewFrm::forgetProject() {
    refresh_.stop();
    solution_ = nullptr;
    solutionKey_ = nullptr;
    for (RowList& rows : rows_) rows.clear();
    diagram_->setShownObject(nullptr);
    diagramHeader_->setShownObject(nullptr);
}

void QXUIMultiViewFrm::follow(const ModelHint& hint) {
    const bool isShownSolution = solutionKey_ && hint.object == solutionKey_;
    if (isShownSolution && hint.news == News::Destroyed) {
        forgetProject();
        QTimer::singleShot(0, this, [this] { Destroy(); });
        return;
    }
    if (isShownSolution && hint.news == News::Replaced) {
        solutionKey_ = hint.other;
        solution_ = dynamic_cast<IQXSolution*>(hint.other);
    }
    if (hint.news == News::Replaced)
        for (const PaneKind kind : {JobsRow, ResourcesRow}) rows_[kind].attach(getSession()->getProject(), solution_);
    if (hint.news == News::Calendar) resetTimescale();
    if (hint.isGone()) {
        diagram_->exchangeObject(hint.object, hint.other);
        diagramHeader_->exchangeObject(hint.object, hint.other);
    }
    for (RowList& rows : rows_) rows.follow(hint);
    if (!refresh_.isActive()) refresh_.start();
    if (hint.news == News::Added) selectObject(*hint.object);
}

void QXUIMultiViewFrm::selectObject(const IQXObject& object) {
    bringUpToDate();
    for (const PaneKind kind : {JobsRow, ResourcesRow})
        for (int row = 0; row < rows_[kind].getCount(); ++row)
            if (rows_[kind].getObject(row) == &object) selectRow(kind, row);
}

void QXUIMultiViewFrm::bringUpToDate() {
    if (!refresh_.isActive()) return;
    refresh_.stop();
    if (!getSession() || !getSession()->getProject()) return;
    for (RowList& rows : rows_) rows.refresh();
    extendRange();
    for (const PaneKind kind : {JobsRow, ResourcesRow, DiagramRow}) layoutPaneRow(kind);
    for (QXUISplitterWnd* splitter : splitters_) splitter->share();
    outer_->share();
    fitTimescale();
    showSelectedObject();
    UpdateTitle();
}

// Rows ---------------------------------------------------------------------------------------------------------------

QColor QXUIMultiViewFrm::getGridColor() const {
    const QColor base = palette().color(QPalette::Base), text = palette().color(QPalette::Text);
    const auto mix = [](int a, int b) { return (a * 7 + b) / 8; };
    return {mix(base.red(), text.red()), mix(base.green(), text.green()), mix(base.blue(), text.blue())};
}

QColor QXUIMultiViewFrm::getSelectionColor(bool focused) const {
    QColor colour = palette().color(QPalette::Highlight);
    colour.setAlpha(focused ? 90 : 45);
    return colour;
}

void QXUIMultiViewFrm::openRow(PaneKind kind, int row) {
    bringUpToDate();
    rows_[kind].open(row);
    layoutPaneRow(kind);
    for (QXUISplitterWnd* splitter : splitters_) splitter->share(); // nested names may be longer
    showSelectedObject();
}

void QXUIMultiViewFrm::closeRow(PaneKind kind, int row) {
    bringUpToDate();
    rows_[kind].close(row);
    setTopRow(kind, rows_[kind].getTop());
    layoutPaneRow(kind);
    showSelectedObject();
}

void QXUIMultiViewFrm::selectRow(PaneKind kind, int row) {
    rows_[kind].select(row);
    const int page = tables_[kind]->getRowsPerPage(), top = rows_[kind].getTop();
    if (row >= 0 && row < top) setTopRow(kind, row);
    if (row >= top + page) setTopRow(kind, row - page + 1);
    for (QXView* pane : getPanes(kind)) pane->update();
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
    IQXObject* object = resources.getObject(row);
    diagramHeader_->setShownObject(object);
    diagram_->setShownObject(object);
}

void QXUIMultiViewFrm::setTopRow(PaneKind kind, int row) {
    const int last = rows_[kind].getCount() - tables_[kind]->getRowsPerPage();
    row = std::clamp(row, 0, std::max(last, 0));
    if (row == rows_[kind].getTop()) return;
    rows_[kind].setTop(row);
    for (QXView* pane : getPanes(kind)) pane->onScrolled();
}

void QXUIMultiViewFrm::scrollByWheel(PaneKind kind, int angle) {
    constexpr int anglePerRow = 40;
    wheelRest_[kind] += angle;
    const int rows = wheelRest_[kind] / anglePerRow;
    wheelRest_[kind] %= anglePerRow;
    setTopRow(kind, rows_[kind].getTop() - rows);
}

// Panes --------------------------------------------------------------------------------------------------------------

std::array<QXView*, 2> QXUIMultiViewFrm::getPanes(PaneKind kind) const {
    if (kind == DiagramRow) return {diagramHeader_, diagram_};
    return {tables_[kind], charts_[kind]};
}

bool QXUIMultiViewFrm::showsTable(PaneKind kind) const { return kind != DiagramRow && shown_.table[kind]; }

bool QXUIMultiViewFrm::showsChart(PaneKind kind) const {
    return kind == DiagramRow ? shown_.diagram && shown_.chart[ResourcesRow] : shown_.chart[kind];
}

bool QXUIMultiViewFrm::showsRow(PaneKind kind) const { return showsChart(kind) || showsTable(kind); }

bool QXUIMultiViewFrm::isLowestChart(PaneKind kind) const {
    for (int below = kind + 1; below < paneKindCount; ++below)
        if (showsChart(PaneKind(below))) return false;
    return showsChart(kind);
}

bool QXUIMultiViewFrm::hasFullTable() const { return shown_.table[JobsRow] || shown_.table[ResourcesRow]; }

// Half for the tables, unless they need less.
std::vector<double> QXUIMultiViewFrm::shareWidth(int room) const {
    double left = 0.2;
    if (hasFullTable()) {
        int wanted = 0;
        for (const PaneKind kind : {JobsRow, ResourcesRow})
            if (shown_.table[kind]) wanted = std::max(wanted, tables_[kind]->getWantedWidth());
        left = std::clamp(double(wanted) / std::max(room, 1), 0.2, 0.5);
    }
    return {left, 1 - left};
}

// Equal parts, but jobs or resources that lack room get what the others leave empty, and a diagram without a discrete
// resource is only a strip. Open rows don't count, so that nothing moves under the mouse.
std::vector<double> QXUIMultiViewFrm::shareHeight(int room) const {
    const auto wanted = [&](PaneKind kind, int rows) {
        const QXView& pane = *getPanes(kind)[0];
        return double(pane.height() - pane.getBody().height() + rows * rowHeight_ + 1) / std::max(room, 1);
    };
    const bool isStrip = showsRow(DiagramRow) && shownRows_ > 1 && findDiscrete() < 0;
    const double strip = isStrip ? wanted(DiagramRow, 1) : 0, part = (1 - strip) / std::max(shownRows_ - isStrip, 1);
    std::vector<double> shares(paneKindCount, 0);
    for (const PaneKind kind : {JobsRow, ResourcesRow, DiagramRow})
        if (showsRow(kind)) shares[kind] = kind == DiagramRow && isStrip ? strip : part;
    if (!showsRow(JobsRow) || !showsRow(ResourcesRow)) return shares;

    const double jobsLack = wanted(JobsRow, rows_[JobsRow].countTopRows()) - part;
    const double resourcesLack = wanted(ResourcesRow, rows_[ResourcesRow].countTopRows()) - part;
    const double moved =
        jobsLack > 0 ? std::clamp(-resourcesLack, 0.0, jobsLack) : -std::clamp(resourcesLack, 0.0, -jobsLack);
    shares[JobsRow] += moved;
    shares[ResourcesRow] -= moved;
    return shares;
}

// A hidden table leaves a column of names beside the chart. Widths and heights stay, but not between a table and a
// column of names, nor when there are more or fewer rows of panes than before.
void QXUIMultiViewFrm::arrangePanes() {
    int rows = 0;
    for (const PaneKind kind : {JobsRow, ResourcesRow, DiagramRow}) {
        rows += showsRow(kind);
        splitters_[kind]->setVisible(showsRow(kind));
        getPanes(kind)[1]->setVisible(showsChart(kind));
        if (kind != DiagramRow) {
            tables_[kind]->setNamesOnly(!shown_.table[kind]);
            if (!showsRow(kind)) { // it begins anew when it comes back
                for (int row = rows_[kind].getCount() - 1; row >= 0; --row) rows_[kind].close(row);
                rows_[kind].select(-1);
                rows_[kind].setTop(0);
            }
        }
    }
    const bool otherWidth = std::exchange(hadFullTable_, hasFullTable()) != hasFullTable();
    const bool otherRows = std::exchange(shownRows_, rows) != rows;
    for (const PaneKind kind : {JobsRow, ResourcesRow, DiagramRow}) layoutPaneRow(kind);
    for (QXUISplitterWnd* splitter : splitters_) otherWidth ? splitter->shareAnew() : splitter->share();
    otherRows ? outer_->shareAnew() : outer_->share();
}

void QXUIMultiViewFrm::layoutPaneRow(PaneKind kind) {
    const auto needsFooter = [&] {
        const auto panes = getPanes(kind);
        return std::any_of(panes.begin(), panes.end(),
                           [](const QXView* pane) { return !pane->isHidden() && pane->needsHorizontalBar(); });
    };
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
    if (kind != DiagramRow) setTopRow(kind, rows_[kind].getTop());
    if (showsChart(kind)) {
        axis_.visibleCells = getPanes(kind)[1]->getBody().width() / axis_.cellWidth;
        for (const PaneKind other : {JobsRow, ResourcesRow, DiagramRow}) getPanes(other)[1]->onTimeAxisChanged();
    }
}

int QXUIMultiViewFrm::countShownPanes() const {
    return shown_.table[0] + shown_.table[1] + shown_.chart[0] + shown_.chart[1];
}

std::vector<QXView*> QXUIMultiViewFrm::getPanesInOrder() const {
    std::vector<QXView*> panes;
    for (const PaneKind kind : {JobsRow, ResourcesRow, DiagramRow}) {
        if (!showsRow(kind)) continue;
        if (kind != DiagramRow) panes.push_back(tables_[kind]);
        if (showsChart(kind)) panes.push_back(getPanes(kind)[1]);
    }
    return panes;
}

void QXUIMultiViewFrm::goToPane(int step) {
    const std::vector<QXView*> panes = getPanesInOrder();
    const auto now = std::find(panes.begin(), panes.end(), GetActiveView());
    const int count = int(panes.size()), place = now == panes.end() ? -1 : int(now - panes.begin());
    panes[place < 0 ? 0 : (place + step + count) % count]->setFocus();
}

void QXUIMultiViewFrm::markCursor(int x, int y) {
    if (x == markedX_ && y == markedLevel_) return;
    markedX_ = x;
    markedLevel_ = y;
    for (QXUIChartsView* chart : charts_) chart->update(0, 0, chart->width(), chart->getBody().top());
    diagramHeader_->update();
}

// Commands -----------------------------------------------------------------------------------------------------------

void QXUIMultiViewFrm::addToggle(int command, bool& shown) {
    OnCommand(
        command,
        [this, &shown] {
            if (shown && countShownPanes() == 1) return;
            shown = !shown;
            bringUpToDate();
            arrangePanes();
            showSelectedObject();
            if (GetActiveView() && GetActiveView()->isHidden()) getPanesInOrder().front()->setFocus();
        },
        [this, &shown](desktop::CommandState& state) {
            state.Check(shown);
            state.Enable(!shown || countShownPanes() > 1);
        });
}

void QXUIMultiViewFrm::addCommands() {
    addToggle(cmdJobsTable, shown_.table[JobsRow]);
    addToggle(cmdResourceTable, shown_.table[ResourcesRow]);
    addToggle(cmdGanttChart, shown_.chart[JobsRow]);
    addToggle(cmdResourceChart, shown_.chart[ResourcesRow]);
    OnCommand(
        cmdDiagram,
        [this] {
            if (!shown_.chart[ResourcesRow]) return;
            shown_.diagram = !shown_.diagram;
            arrangePanes();
        },
        [this](desktop::CommandState& state) {
            state.Check(showsChart(DiagramRow));
            state.Enable(shown_.chart[ResourcesRow]);
        });
    OnCommand(
        cmdComparison,
        [this] {
            comparing_ = !comparing_;
            charts_[JobsRow]->update();
            charts_[ResourcesRow]->update();
        },
        [this](desktop::CommandState& state) {
            const bool hasChart = shown_.chart[JobsRow] || shown_.chart[ResourcesRow];
            state.Check(comparing_ && hasChart);
            state.Enable(solution_ && hasChart);
        });
    OnCommand(
        cmdTimescale, [this] { editTimescale(); },
        [this](desktop::CommandState& state) { state.Enable(getSession() && getSession()->getTime().usesCalendar()); });

    OnCommand(cmdNextPane, [this] { goToPane(1); });
    OnCommand(cmdPreviousPane, [this] { goToPane(-1); });
    const auto addGoTo = [this](int command, PaneKind kind, int pane) {
        OnCommand(command, [this, kind, pane] {
            if (pane == 0 ? showsRow(kind) : showsChart(kind)) getPanes(kind)[pane]->setFocus();
        });
    };
    addGoTo(cmdFocusJobsTable, JobsRow, 0);
    addGoTo(cmdFocusGanttChart, JobsRow, 1);
    addGoTo(cmdFocusResourceTable, ResourcesRow, 0);
    addGoTo(cmdFocusResourceChart, ResourcesRow, 1);
    addGoTo(cmdFocusDiagram, DiagramRow, 1);

    using OnRow = void (QXUIMultiViewFrm::*)(PaneKind, int);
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
            state.Enable(!isReadOnly() && getSession() && !getSession()->isSearching());
        });
    OnUpdateCommand(cmdCloseAll, [](desktop::CommandState& state) { state.Enable(true); });
}
