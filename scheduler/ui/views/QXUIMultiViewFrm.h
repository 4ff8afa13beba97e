#pragma once
// The window with tables, charts and the resource diagram of a project or solution. It owns what its panes share: the
// rows, their selection and scrolling, and the time axis.

#include "desktop/ChildFrame.h"
#include "scheduler/ui/session/QXUISession.h"
#include "scheduler/ui/views/QXUIViewsObject.h"

#include <array>

class QXView;

class QXUIMultiViewFrm : public desktop::ChildFrame {
public:
    QXUIMultiViewFrm();
    ~QXUIMultiViewFrm() override;

    bool OnCreateClient(desktop::Document& document, const desktop::DocumentTemplate& from) override;
    void OnActivate(bool active) override;

    QXUISession* getSession() const;
    IQXSolution* getSolution() const { return solution_; }
    bool isReadOnly() const { return solution_ != nullptr; }

    // Rows of a pane row
    const RowRecords& getRows(PaneKind kind) const { return rows_[kind].records; }
    void openRow(PaneKind kind, int row);
    void closeRow(PaneKind kind, int row);
    void selectRow(PaneKind kind, int row);
    int getSelectedRow(PaneKind kind) const { return rows_[kind].selected; }
    void setTopRow(PaneKind kind, int row);
    int getTopRow(PaneKind kind) const { return rows_[kind].top; }

private:
    struct PaneRow {
        RowRecords records;
        int selected = -1;
        int top = 0;
    };
    std::array<PaneRow, paneKindCount> rows_;
    IQXSolution* solution_ = nullptr;
};

std::unique_ptr<desktop::ChildFrame> makeMultiviewFrame();
