#pragma once
// What stands below each item of the workspace tree. Computed from the project whenever it is asked for, so the tree
// never keeps more than what is open.

#include "scheduler/ui/common/itemKinds.h"
#include "scheduler/ui/session/QXUISession.h"

#include <vector>

struct TreeNode {
    ItemKind kind = ikWorkspace;
    IQXObject* object = nullptr; // null for folders
    QString text;
    bool hasChildren = false;
    IQXObject* context = nullptr; // the resource that a solution chose from a pool

    bool isSame(const TreeNode& other) const {
        return object == other.object && context == other.context && (object || kind == other.kind);
    }
};

// A node in its surroundings: what its children depend on.
struct TreePlace {
    QXUISession& session;
    ItemKind kind;
    IQXObject* owner;      // the node's object, or the nearest one above a folder
    IQXSolution* solution; // that it stands in, or null

    template <class T>
    T* as() const {
        return dynamic_cast<T*>(owner);
    }
};

std::vector<TreeNode> childrenOf(const TreePlace& place);
