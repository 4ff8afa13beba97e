#pragma once
// What users do with an object of a project wherever they have selected it: in the tree, a table, a chart or a PERT
// chart. The window only says which object that is. What it does in a way of its own it enters afterwards.

#include "scheduler/ui/session/QXUISession.h"

#include <functional>
#include <optional>

struct SelectedObject {
    QXUISession& session;
    IQXObject& object;
    IQXSolution* solution = nullptr; // that the window shows; null: the project's own values
    IQXObject* chosen = nullptr;     // the resource that the solution took from a pool

    template <class T>
    T* as() const {
        return dynamic_cast<T*>(&object);
    }
};

// Nothing selected, or nothing for that command: no object.
using FindSelected = std::function<std::optional<SelectedObject>(int command)>;

void addObjectCommands(desktop::CommandTarget& window, const FindSelected& find);
