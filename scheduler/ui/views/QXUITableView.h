#pragma once
// The table of jobs or resources: names, and in the full table a column for each slot name, edited in place.

#include "scheduler/ui/views/QXView.h"

class QXUITableView : public QXView {
public:
    // With names only, when a chart stands beside it and the table is hidden.
    QXUITableView(QXUIMultiViewFrm& frame, PaneKind kind, bool namesOnly);

    void editName(int row);
};
