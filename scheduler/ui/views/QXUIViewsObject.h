#pragma once
// One row of a multiview window. The frame owns one list for each pane row; tables and charts only show it, so they
// always agree.

#include "scheduler/model/forward.h"

#include <memory>
#include <vector>

struct QXUIViewsObject {
    enum State : int { NoRows = 0, Closed = 1, Open = 2 };

    IQXObject* object = nullptr;
    IQXObject* context = nullptr; // the resource that a schedule chose from a pool
    int level = 0;                // 1: nested
    int kind = -1;                // image; -1: the object's own
    State state = NoRows;
};
using RowRecords = std::vector<std::unique_ptr<QXUIViewsObject>>;

// The rows of panes that share records.
enum PaneKind : int { JobsRow = 0, ResourcesRow = 1, DiagramRow = 2, paneKindCount = 3 };
