#pragma once
// The window with tables, charts and the resource diagram of a project or of one schedule. It owns what its panes
// share: the rows with their selection and scrolling, the time axis and the marks of the cursor.
//
// Changes of the model reach the frame once, by a listener that is the first of its views. It forgets objects at once;
// everything else waits for the next round of events, however many hints there were.

#include "desktop/ChildFrame.h"
#include "scheduler/ui/session/QXUISession.h"
#include "scheduler/ui/views/RowList.h"
#include "scheduler/ui/views/TimeAxis.h"

#include <QTimer>

#include <array>

class QPainter;
class QXView;
class QXUIChartsView;
class QXUIQDiagramHeaderView;
class QXUIQDiagramView;
class QXUISplitterWnd;
class QXUITableView;

class QXUIMultiViewFrm : public desktop::ChildFrame {
public:
    QXUIMultiViewFrm();
    ~QXUIMultiViewFrm() override;

    bool OnCreateClient(desktop::Document& document, const desktop::DocumentTemplate& from) override;
    void OnActivate(bool active) override;
    QString GetTitleDetail() const override;

    QXUISession* getSession() const;
    IQXSolution* getSolution() const { return solution_; }
    bool isReadOnly() const { return solution_ != nullptr; }

    // Rows
    const RowList& getRows(PaneKind kind) const { return rows_[kind]; }
    void bringUpToDate(); // before rows are used, unless only to paint them
    void openRow(PaneKind kind, int row);
    void closeRow(PaneKind kind, int row);
    void selectRow(PaneKind kind, int row); // and brings it into sight
    void setTopRow(PaneKind kind, int row);
    void scrollByWheel(PaneKind kind, int angle);
    int getRowHeight() const { return rowHeight_; }
    QColor getGridColor() const;
    QColor getSelectionColor(bool focused) const; // light enough for everything that is drawn over it

    // Time axis
    const TimeAxis& getAxis() const { return axis_; }
    void setTimePosition(std::int64_t position);
    void scrollCells(int cells) { setTimePosition(axis_.position + std::int64_t(cells) * axis_.unitsPerCell); }
    int getRulerHeight() const { return rulerHeight_; }
    void paintRuler(QPainter& painter, const QRect& strip) const;

    // Panes
    bool showsTable(PaneKind kind) const;
    bool showsChart(PaneKind kind) const;
    bool showsRow(PaneKind kind) const;
    bool isLowestChart(PaneKind kind) const; // it has the time axis' scroll bar
    bool isComparing() const { return comparing_; }
    void layoutPaneRow(PaneKind kind);
    void goToPane(int step); // in the order from top left to bottom right, round and round

    // Where the mouse is over a chart: x shows in the rulers, y at the diagram's scale; -1: nowhere.
    void markCursor(int x, int y);
    int getMarkedLevel() const { return markedLevel_; }

protected:
    void closeEvent(QCloseEvent* event) override;

private:
    class Listener;
    struct Shown {
        bool table[2] = {true, true}, chart[2] = {true, true}, diagram = true;
    };

    void addCommands();
    void addToggle(int command, bool& shown);
    void start();
    void follow(const ModelHint& hint);
    void selectObject(const IQXObject& object);
    void forgetProject();
    void arrangePanes();
    bool hasFullTable() const;
    std::vector<double> shareWidth(int room) const;
    std::vector<double> shareHeight(int room) const;
    int findDiscrete() const; // the first row of one, or -1
    void showSelectedObject();
    void resetTimescale();
    void fitTimescale();
    void applyTimescale();
    std::optional<int> findPlanEnd() const;
    void extendRange();
    void editTimescale();
    void paintCalendarRuler(QPainter& painter, const QRect& strip) const;
    void paintPlainRuler(QPainter& painter, const QRect& strip) const;
    int countShownPanes() const;
    std::array<QXView*, 2> getPanes(PaneKind kind) const;
    std::vector<QXView*> getPanesInOrder() const;

    Listener* listener_ = nullptr;
    IQXSolution* solution_ = nullptr;
    const IQXObject* solutionKey_ = nullptr; // the same, for comparing only
    std::array<RowList, paneKindCount> rows_;
    std::array<int, paneKindCount> wheelRest_{};
    QTimer refresh_;

    TimeAxis axis_;
    TimeUnit cellUnit_ = tuNone, labelUnit_ = tuNone;
    qint64 unitSeconds_ = 0; // of the charts' time; without dates 0
    bool fitsScale_ = true; // once the plan has an end
    int rowHeight_ = 20;
    int rulerHeight_ = 36;
    int markedX_ = -1, markedLevel_ = -1;

    Shown shown_;
    bool comparing_ = true;
    bool hadFullTable_ = false;
    int shownRows_ = 0;
    QXUISplitterWnd* outer_ = nullptr;
    std::array<QXUISplitterWnd*, paneKindCount> splitters_{};
    std::array<QXUITableView*, 2> tables_{};
    std::array<QXUIChartsView*, 2> charts_{};
    QXUIQDiagramHeaderView* diagramHeader_ = nullptr;
    QXUIQDiagramView* diagram_ = nullptr;
};

std::unique_ptr<desktop::ChildFrame> makeMultiviewFrame();
