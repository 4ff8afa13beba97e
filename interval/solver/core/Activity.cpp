/*
 * Ranks literals by how much conflicts met them and offers the best open one. meet finds or makes
 * a node, raises its activity and moves it up in a heap with the largest on top. top takes decided
 * nodes off the heap and parks them by level until returnTo puts them back. Where orders decide
 * everything, insert keeps their nodes out of the heap, and topOrder scans them instead. The lists
 * refer to nodes by index, so compact has to rebuild them all together.
 */
#include "interval/solver/core/Activity.h"
#include <algorithm>
#include <cmath>
#include <utility>

namespace interval {

// Returns the place of the literal, or the free place where it belongs. The mask needs a table
// whose size is a power of two, and the search ends only because some place is free; nodeOf
// ensures both by enlarging first.
std::size_t Activity::slot(Literal l) const {
    std::uint64_t hash = static_cast<std::uint64_t>(l.bound) * 0x9E3779B97F4A7C15u +
                         static_cast<std::uint64_t>(l.side) * 0xC2B2AE3D27D4EB4Fu;
    hash ^= hash >> 29;
    std::size_t place = hash & (table.size() - 1);
    while (table[place] >= 0 && !(nodes[table[place]].literal == l)) place = (place + 1) & (table.size() - 1);
    return place;
}

void Activity::enlargeTable() {
    // Starts at 1024 and doubles. Places depend on the size, so the old entries are dropped and
    // filled in again from nodes.
    table.assign(std::max<std::size_t>(1024, 2 * table.size()), -1);
    for (std::size_t i = 0; i < nodes.size(); ++i)
        if (core.kind(variableOf(nodes[i].literal.side)) != Kind::boolean)
            table[slot(nodes[i].literal)] = static_cast<int>(i);
}

int Activity::nodeOf(Literal l) {
    const std::size_t x = variableOf(l.side);
    if (core.kind(variableOf(l.side)) == Kind::boolean) { // its only literal needs no table
        if (x >= booleans.size()) booleans.resize(core.variableCount(), -1);
        if (booleans[x] < 0) booleans[x] = addNode(l);
        return booleans[x];
    }
    // Enlarging comes before slot, as it moves the entries. Nodes of booleans count here without
    // using the table, so it is at most half full.
    if (2 * nodes.size() >= table.size()) enlargeTable();
    // The reference stays valid, since addNode does not touch the table.
    int& node = table[slot(l)];
    if (node < 0) node = addNode(l);
    return node;
}

int Activity::addNode(Literal l) {
    const int node = static_cast<int>(nodes.size());
    nodes.push_back({l, 0, -1});
    if (core.orderOf(variableOf(l.side))) orderNodes.push_back(node);
    return node;
}

void Activity::meet(Literal l, double weight) {
    constexpr double tooLarge = 1e100;
    if (const std::size_t x = variableOf(l.side); x < ignored.size() && ignored[x]) return;
    // An odd side is turned into its opposite, so that both directions share one node.
    const int node = nodeOf(l.side & 1 ? ~l : l);
    // Dividing all activities and the gain by the same number keeps their order, so the heap needs
    // no repair. Moving up is enough afterwards as long as the weight is not negative.
    if ((nodes[node].activity += weight * gain) > tooLarge) {
        for (Node& n : nodes) n.activity /= tooLarge;
        gain /= tooLarge;
    }
    if (nodes[node].place >= 0)
        rise(nodes[node].place);
    else
        insert(node);
}

void Activity::ignore(std::vector<char> variables) {
    ignored = std::move(variables);
    // The list needs an entry for each start time of an order, since this lookup does not check
    // its size.
    const auto follows = [this](Term time) { return ignored[variableOf(time.side)] || core.fixed(time); };
    bool any = false, all = true;
    for (Variable x = 0; x < core.variableCount(); ++x) {
        const Order* order = core.orderOf(x);
        if (!order) continue;
        any = true;
        all = all && follows(order->firstStart) && follows(order->secondStart);
    }
    // Without any order, all would be true for no reason; any prevents that.
    ordersDecide = any && all;
}

Literal Activity::topOrder() const {
    if (!ordersDecide) return noLiteral;
    const auto roomFor = [this](Term finish, Term start) { // times may be infinite
        // Converting before subtracting avoids integer overflow for infinite bounds.
        return std::max(0.0, static_cast<double>(core.high(start)) - static_cast<double>(core.low(finish)));
    };
    double most = 0;
    Literal best;
    for (const int i : orderNodes) {
        const Node& node = nodes[i];
        const Variable x = variableOf(node.literal.side);
        // The divisor below is at least 1, so worth cannot exceed activity.
        if (node.activity <= most || core.fixed(x)) continue; // room only makes it worth less
        const Order* order = core.orderOf(x);
        const double firstLeads = roomFor(order->firstFinish, order->secondStart);
        const double secondLeads = roomFor(order->secondFinish, order->firstStart);
        const double room = std::min(firstLeads, secondLeads);
        // The eighth root makes room a mild factor: a room of 255 halves the worth, as 256^(1/8) =
        // 2.
        const double worth = node.activity / std::sqrt(std::sqrt(std::sqrt(1 + room)));
        if (worth <= most) continue;
        most = worth;
        best = firstLeads <= secondLeads ? holds(x) : fails(x);
    }
    return best;
}

void Activity::topOrders(std::size_t count, std::vector<Variable>& best) const {
    std::vector<std::pair<double, Variable>> open;
    // Negated activities sort the most active first; equal ones go by variable.
    for (const int i : orderNodes)
        if (const Variable x = variableOf(nodes[i].literal.side); !core.fixed(x))
            open.push_back({-nodes[i].activity, x});
    count = std::min(count, open.size());
    std::partial_sort(open.begin(), open.begin() + static_cast<std::ptrdiff_t>(count), open.end());
    best.clear();
    for (std::size_t i = 0; i < count; ++i) best.push_back(open[i].second);
}

Literal Activity::top() {
    while (!heap.empty()) {
        const int node = heap[0];
        const Literal l = nodes[node].literal;
        const bool isTrue = core.isTrue(l);
        if (!isTrue && !core.isFalse(l)) return l;
        popTop();
        // levelSince gets the side that is true, so a false literal is passed as its opposite.
        const std::size_t level = core.levelSince(isTrue ? l : ~l);
        if (aside.size() <= level) aside.resize(level + 1);
        aside[level].push_back(node);
    }
    return noLiteral;
}

void Activity::returnTo(int level) {
    for (std::size_t above = level + 1; above < aside.size(); ++above) {
        // A node may be back in the heap already, because meet inserts decided nodes too; the
        // place tells, and prevents a second entry.
        for (const int node : aside[above])
            if (nodes[node].place < 0) insert(node);
        aside[above].clear();
    }
}

void Activity::compact() {
    constexpr double faded = 1e-30;
    const std::vector<Node> old = std::exchange(nodes, {});
    table.clear();
    booleans.clear();
    orderNodes.clear();
    heap.clear();
    aside.clear();
    for (const Node& node : old) {
        // Drops decided nodes and those below 1e-30 of the current gain. Call this at the root
        // only: elsewhere, nodes that are decided for the moment would be lost as well.
        if (core.isTrue(node.literal) || core.isFalse(node.literal) || node.activity < gain * faded) continue;
        const int kept = nodeOf(node.literal);
        nodes[kept].activity = node.activity;
        insert(kept);
    }
}

void Activity::insert(int node) {
    if (ordersDecide && core.orderOf(variableOf(nodes[node].literal.side))) return; // see topOrder
    heap.push_back(node);
    nodes[node].place = static_cast<int>(heap.size()) - 1;
    rise(nodes[node].place);
}

// Moves parents down into the gap and writes the node once at the end. Each move also updates
// place, which meet and returnTo rely on.
void Activity::rise(int place) {
    const int node = heap[place];
    while (place > 0) {
        const int parent = (place - 1) / 2;
        if (nodes[heap[parent]].activity >= nodes[node].activity) break;
        heap[place] = heap[parent];
        nodes[heap[place]].place = place;
        place = parent;
    }
    heap[place] = node;
    nodes[node].place = place;
}

void Activity::sink(int place) {
    const int node = heap[place], size = static_cast<int>(heap.size());
    for (int child; (child = 2 * place + 1) < size; place = child) {
        // The larger child must move up, or it would end below its smaller sibling.
        if (child + 1 < size && nodes[heap[child + 1]].activity > nodes[heap[child]].activity) ++child;
        if (nodes[heap[child]].activity <= nodes[node].activity) break;
        heap[place] = heap[child];
        nodes[heap[place]].place = place;
    }
    heap[place] = node;
    nodes[node].place = place;
}

// The last entry fills the top and sinks. If the top was the last entry, nothing is left to move.
void Activity::popTop() {
    nodes[heap[0]].place = -1;
    const int last = heap.back();
    heap.pop_back();
    if (heap.empty()) return;
    heap[0] = last;
    sink(0);
}

} // namespace interval
