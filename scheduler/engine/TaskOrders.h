#pragma once

#include "interval/solver/solver.h"

#include <functional>
#include <optional>
#include <vector>

// The orders of tasks that a model keeps apart. With the choices of resources, they are what a narrowed solution
// decides.
class TaskOrders {
public:
    using Machines = std::vector<std::vector<uir_task>>;

    void Add(std::function<Machines()> machines) { machines_.push_back(std::move(machines)); } // asked by Make alone
    void Clear() { machines_.clear(); }
    bool IsEmpty() const { return machines_.empty(); }

    // Puts a boolean into the model for each order that its current values leave open, and answers them. Nothing:
    // stopped.
    std::optional<std::vector<unsigned>> Make(unsigned model, const std::function<bool()>& stops) const;

private:
    std::vector<std::function<Machines()>> machines_;
};
