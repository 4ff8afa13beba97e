#pragma once
// The window with tables, charts and the resource diagram of a project or of one schedule. It owns what its panes
// share: the rows with their selection and scrolling, the time axis and the marks of the cursor. Where the panes stand,
// and which of them are shown, is the grid's matter.
//
// Changes of the model reach the frame once, by a listener that is the first of its views. It forgets objects at once;
// everything else waits for the next round of events, however many hints there were.

#include "desktop/ChildFrame.h"
#include "scheduler/ui/session/QXUISession.h"
#include "scheduler/ui/session/ShownObject.h"
#include "scheduler/ui/views/RowList.h"
#include "scheduler/ui/views/Timescale.h"

#include <QTimer>

#include <array>

class PaneGrid;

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
    PaneGrid& getGrid() const { return *grid_; }

    // Rows
    const RowList& getRows(PaneKind kind) const { return rows_[kind]; }
    void bringUpToDate(); // before rows are used, unless only to paint them
    void openRow(PaneKind kind, int row);
    void closeRow(PaneKind kind, int row);
    void selectRow(PaneKind kind, int row); // and brings it into sight
    void setTopRow(PaneKind kind, int row);
    void scrollByWheel(PaneKind kind, int angle);
    void resetRows(PaneKind kind); // closed and from the first one on
    int getRowHeight() const { return rowHeight_; }
    int findDiscrete() const;  // the first row of one, or -1
    void showSelectedObject(); // in the diagram

    // Time axis
    const Timescale& getScale() const { return scale_; }
    const TimeAxis& getAxis() const { return scale_.getAxis(); }
    void setTimePosition(std::int64_t position);
    void setAxis(const TimeAxis& before);
    void scrollCells(int cells) { setTimePosition(getAxis().position + std::int64_t(cells) * getAxis().unitsPerCell); }
    void setAxisWidth(int pixels);
    std::optional<int> findPlanEnd() const;
    bool isComparing() const { return comparing_; } // a schedule with the project's own values

    // Where the mouse is over a chart: x shows in the rulers, y at the diagram's scale; -1: nowhere.
    void markCursor(int x, int y);
    int getMarkedX() const { return markedX_; }
    int getMarkedLevel() const { return markedLevel_; }

protected:
    void closeEvent(QCloseEvent* event) override;

private:
    class Listener;

    void addCommands();
    void start();
    void follow(const ModelHint& hint);
    void showAdded(const IQXObject& object);
    void forgetProject();
    void resetScale();

    Listener* listener_ = nullptr;
    ShownObject<IQXSolution> solution_;
    std::array<RowList, paneKindCount> rows_;
    std::array<int, paneKindCount> wheelRest_{};
    QTimer refresh_;

    Timescale scale_;
    const int rowHeight_;
    int markedX_ = -1, markedLevel_ = -1;
    bool comparing_ = true;
    PaneGrid* grid_ = nullptr;
};

std::unique_ptr<desktop::ChildFrame> makeMultiviewFrame();
