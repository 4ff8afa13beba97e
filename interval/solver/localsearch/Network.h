#pragma once
#include "interval/solver/core/Core.h"
#include <optional>

// What a local search sees of a model: moments tied by precedences, the resources that tasks need from a moment on, and
// the moment that is to come early.
//
// Moments at a fixed distance, like the start and finish of a task, are one. All that doesn't fit this picture (open
// amounts, other statements, latest times) is left out: so a bound taken from the network holds for the model, and a
// schedule made from it has to be checked by the model.
namespace interval {

class Network {
public:
    struct Link {
        int moment;
        Value lag;
    };
    struct Use { // of a resource, over [moment + delay, moment + delay + duration)
        int resource;
        Value delay, duration, amount;
    };
    struct Member { // variable = moment + delay
        Variable variable;
        Value delay;
    };

    // Nothing when no precedence leads to the objective, no task needs a resource, who takes part is open, or the
    // search is stopped.
    static std::optional<Network> read(Core& core, Variable objective);

    int size() const { return static_cast<int>(release.size()); }
    std::span<const Link> before(int moment) const { return predecessors.of(moment); }
    std::span<const Link> after(int moment) const { return successors.of(moment); }
    std::span<const Use> uses(int moment) const { return allUses.of(moment); }

    std::vector<Value> release;    // the earliest that each moment can be
    std::vector<Value> capacities; // of the resources
    int objective = -1;
    Variable objectiveVariable = -1; // to minimise: the moment + delay
    Value objectiveDelay = 0;
    std::vector<int> order; // each moment behind those it waits for

    // Longest ways, without regard to resources: to a moment from the beginning, and from it to the objective (noWay:
    // it doesn't matter).
    std::vector<Value> heads, tails;
    static constexpr Value noWay = -valueLimit / 4;

    // The objective's variable can't be lower: each resource alone, with the heads and tails of its tasks. On a machine
    // tasks may be interrupted; on others only their work counts.
    Value lowestObjective() const;

    std::vector<std::pair<Variable, Value>> valuesOf(const std::vector<Value>& moments) const;
    std::vector<Value> momentsOf(const std::vector<Value>& solution) const;

private:
    template <class Item>
    struct Lists {
        std::vector<int> begins;
        std::vector<Item> items;

        std::span<const Item> of(int i) const {
            return {items.data() + begins[i], static_cast<std::size_t>(begins[i + 1] - begins[i])};
        }
        void fill(int size, std::vector<std::pair<int, Item>>& all) {
            begins.assign(size + 1, 0);
            for (const auto& [owner, item] : all) ++begins[owner + 1];
            for (int i = 0; i < size; ++i) begins[i + 1] += begins[i];
            items.resize(all.size());
            std::vector<int> next(begins.begin(), begins.end() - 1);
            for (const auto& [owner, item] : all) items[next[owner]++] = item;
        }
    };

    Lists<Link> predecessors, successors;
    Lists<Use> allUses;
    Lists<Member> members;

    class Reader;

    bool sort();
    void measure();
    void dropImplied(std::vector<std::pair<int, Link>>& before, std::vector<std::pair<int, Link>>& after);

    struct Part { // a task as the bound sees it
        Value head, duration, tail, amount;
    };
    static Value interrupted(std::vector<Part>& parts);
    static Value loaded(std::vector<Part>& parts, Value capacity);
};

} // namespace interval
