#pragma once
// One row of a multiview window. The frame owns one list for each pane row; tables and charts only show it, so they
// always agree.

#include "scheduler/model/forward.h"

struct QXUIViewsObject {
    enum State : int { NoRows = 0, Closed = 1, Open = 2 };

    IQXObject* object = nullptr;  // null once it is destroyed, until the list is brought up to date
    IQXObject* context = nullptr; // the resource that a schedule chose from a pool
    int level = 0;                // 1: nested
    int kind = -1;                // image; -1: the object's own
    bool open = false;
};

// The panes that stand side by side share their rows. The diagram shows one object and has none.
enum PaneKind : int { JobsRow = 0, ResourcesRow = 1, DiagramRow = 2, paneKindCount = 3 };
