#pragma once
#include "interval/solver/core/Core.h"

// Which literals do conflicts keep meeting? Those are worth a decision.
//
// A node is "x >= b", made when a conflict first meets it; its opposite is the same node. Each meeting adds to its
// activity, and what is added grows from conflict to conflict, so that old meetings fade. Time units cost nothing:
// a variable of 2^31 values has as many nodes as conflicts gave it.
//
// Where orders of tasks decide everything, the one with less room is worth a little more than another that is as
// active: one of its sides soon ends the descent.
namespace interval {

class Activity {
public:
    explicit Activity(const Core& core) : core(core) {}

    double fading = 0.98; // 1 / growth per conflict

    // By variable: the search need not decide on these, as others settle them.
    void ignore(std::vector<char> variables);
    void meet(Literal l, double weight);
    void endConflict() { gain /= fading; }
    bool byOrders() const { return ordersDecide; } // all else follows from the orders of tasks
    // Where orders decide everything: the best one to decide now, to the side with less room.
    Literal topOrder() const;
    // The most active orders that are open, best first.
    void topOrders(std::size_t count, std::vector<Variable>& best) const;
    // The most active other node that is neither true nor false, as "x >= b"; noLiteral: none is left.
    Literal top();
    void returnTo(int level); // nodes set aside as decided on higher levels are back
    void compact();           // at the root: forgets what is decided for good, or long faded

private:
    struct Node {
        Literal literal;
        double activity;
        int place; // in the heap, -1: set aside
    };

    const Core& core;
    std::vector<char> ignored;
    bool ordersDecide = false; // all times that they are about are ignored
    std::vector<Node> nodes;
    std::vector<int> booleans;   // by variable
    std::vector<int> orderNodes; // there may be far more nodes of times
    std::vector<int> table, heap;
    std::vector<std::vector<int>> aside; // nodes by the level that decided them
    double gain = 1;

    int nodeOf(Literal l);
    int addNode(Literal l);
    void enlargeTable();
    std::size_t slot(Literal l) const;
    void insert(int node);
    void rise(int place);
    void sink(int place);
    void popTop();
};

} // namespace interval
