#pragma once
// The panes of a multiview window in their rows: a table and a chart for the jobs, the same for the resources, and the
// diagram with its scale. It knows which of them the user wants to see, shares the room among them, and carries out the
// commands that show and focus them.

#include "scheduler/ui/views/QXUISplitterWnd.h"
#include "scheduler/ui/views/QXUIViewsObject.h"

#include <array>

namespace desktop {
class Document;
}
class QXUIChartsView;
class QXUIMultiViewFrm;
class QXUIQDiagramHeaderView;
class QXUIQDiagramView;
class QXUITableView;
class QXView;

class PaneGrid : public QXUISplitterWnd {
public:
    explicit PaneGrid(QXUIMultiViewFrm& frame);
    void attach(desktop::Document& document);

    std::array<QXView*, 2> getPanes(PaneKind kind) const; // left and right
    QXUITableView& getTable(PaneKind kind) const { return *tables_[kind]; }
    QXUIChartsView& getChart(PaneKind kind) const { return *charts_[kind]; }
    void showInDiagram(IQXObject* object);
    void exchangeInDiagram(const IQXObject* old, IQXObject* now);

    bool showsTable(PaneKind kind) const { return kind != DiagramRow && shown_.table[kind]; }
    bool showsChart(PaneKind kind) const;
    bool showsRow(PaneKind kind) const { return showsChart(kind) || showsTable(kind); }
    bool isLowestChart(PaneKind kind) const; // it has the time axis' scroll bar

    void arrange();   // shows what is to be shown, and shares the room
    void shareRoom(); // again, as the panes want other room now
    void shareWidths();
    void layoutRow(PaneKind kind); // the strips around the bodies of its panes
    void layoutRows();

    void goToPane(int step); // in the order from top left to bottom right, round and round
    void onTimeAxisChanged();
    void updateCharts();
    void updateMarks();

private:
    struct Shown {
        bool table[2] = {true, true}, chart[2] = {true, true}, diagram = true;
    };

    void addCommands();
    void addToggle(int command, bool& shown);
    int countShown() const;
    bool hasFullTable() const { return shown_.table[JobsRow] || shown_.table[ResourcesRow]; }
    std::vector<double> shareWidth(int room) const;
    std::vector<double> shareHeight(int room) const;
    std::vector<QXView*> getPanesInOrder() const;

    QXUIMultiViewFrm& frame_;
    Shown shown_;
    bool hadFullTable_ = false;
    int shownRows_ = 0;
    std::array<QXUISplitterWnd*, paneKindCount> splitters_{};
    std::array<QXUITableView*, 2> tables_{};
    std::array<QXUIChartsView*, 2> charts_{};
    QXUIQDiagramHeaderView* diagramHeader_ = nullptr;
    QXUIQDiagramView* diagram_ = nullptr;
};
