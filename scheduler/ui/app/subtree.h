#pragma once
// What stands below each item of the workspace tree. Computed from the project whenever it is asked for, so the tree
// never keeps more than what is open.

#include "scheduler/ui/common/itemKinds.h"
#include "scheduler/ui/session/QXUISession.h"

#include <vector>

struct TreeNode {
    ItemKind kind = ikWorkspace;
    IQXObject* object = nullptr;  // null for folders
    IQXObject* context = nullptr; // the resource that a solution chose from a pool
    QString text;
    bool isFolder = false;
    bool hasChildren = false;

    bool isSame(const TreeNode& other) const {
        return object == other.object && context == other.context && (object || kind == other.kind);
    }
};

// Where a node stands: what its children depend on.
struct TreePlace {
    QXUISession& session;
    const TreeNode& node;
    IQXObject* owner;      // the nearest object at or above a folder
    IQXSolution* solution; // that it stands in, or null
};

std::vector<TreeNode> childrenOf(const TreePlace& place);
