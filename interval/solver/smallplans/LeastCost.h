#pragma once
#include "interval/solver/smallplans/SmallPlan.h"

// What tasks that one person does one after the other cost at least, if all are over by a time: the later, the less.
//
// Only whole times count. So a line tells the costs of its own moments, and the next one may begin anywhere below it.
namespace interval {

struct CostLine {
    int begin;
    Value cost, slope;

    Value at(int time) const { return cost + slope * (time - begin); }
    CostLine from(int time) const { return {time, at(time), slope}; }
};

struct StartCosts { // of a task
    std::vector<CostLine> lines;
    int last;
    int duration;

    // Costs rise ever faster in each of these.
    static std::vector<StartCosts> of(const std::vector<SmallPlan::Bend>& bends, int duration);
    StartCosts within(SmallPlan::Window window) const; // no lines: there is no start
    const CostLine& lineAt(int start) const;
    Value at(int start) const { return lineAt(start).at(start); }
    Value leastWithin(int from, int to) const;        // where there is a start
    bool isParallelTo(const StartCosts& other) const; // at any time, they differ by the same
};

class LeastCost {
public:
    static constexpr Value impossible = Value{1} << 61;

    void clear() { lines.clear(); }
    void setNothing() { lines = {{0, 0, 0}}; } // to do
    // That of the tasks before, and then one more.
    void set(const LeastCost& before, const StartCosts& task);
    void lowerTo(const LeastCost& other); // where that is cheaper

    bool exists() const { return !lines.empty(); }
    long length() const { return static_cast<long>(lines.size()); }
    Value ever() const { return exists() ? lines.back().cost : impossible; }
    Value by(int time) const;
    int soonest(int time) const; // for what it costs by then

private:
    std::vector<CostLine> lines; // none: they can't be done; the last one is level

    void add(CostLine line);
};

} // namespace interval
