#pragma once
#include "interval/solver/statements/Ramps.h"
#include "interval/solver/statements/StockBalance.h"

// What tasks take from a stock has to be there: the initial quantity and the supplies up to then.
//
// It is balanced just before each supply, and at the end of time: in between, a stock mostly shrinks. There the least
// that the tasks can have taken is set against the most that can have come. What is left tells how late a task has to
// take its part, how much it may take and for how long, and whether there is room for it at all. A task that takes
// evenly takes its amount in each unit of time. A task with a negative amount gives it: that may come as soon as the
// task can begin.
//
// What is taken in all is no more than what there was before a supply and what can be taken behind it. Without that, a
// search for the most that can be taken would shift it from one open amount to another, crumb by crumb.
//
// Costs n log n steps a run where there is plenty, and else supplies times tasks, whatever the times and quantities
// are. A finding is explained by the tasks that have surely taken something by then, and by the quantities.
namespace interval {

class Stock final : public Statement {
public:
    Stock(Quantity initial, std::vector<Supply> supplies, std::vector<StockUse> uses, std::optional<Quantity> total);

    bool propagate(Core& core) override;
    void explain(const Core& core, Literal needed, int before, int note, Literals& because) const override;
    bool prepareTree(Core& core) override { return balance.makeOrders(core); }
    void addPresentRows(const Core& core, std::vector<Inequality>& rows) const override { balance.addRows(core, rows); }
    const std::vector<Supply>& arrivals() const { return supplies; }
    const std::vector<StockUse>& users() const { return uses; }
    // Of what there can be before that time, if nobody takes or gives.
    double mostBefore(const Core& core, Value time) const { return mostSupplied({core, core.position()}, time); }
    Literal branch(const Core& core, const std::vector<Value>* best) const override;

private:
    const Quantity initial;
    const std::vector<Supply> supplies;
    const std::vector<StockUse> uses;
    const std::optional<Quantity> total;
    StockBalance balance{initial, supplies, uses, total};
    double rounding = 0;       // of sums of quantities
    std::vector<double> taken; // at the present point in time, at least

    // Of the present run: what tasks surely take, and what they can't take any more.
    Ramps surelyTaken, missed;
    double mostOpen = 0, mostInAll = 0; // that one task may take beyond what it surely does, and all together

    // Bounds as they were before a position of the trail. The supply behind the last is the end of time.
    struct View {
        const Core& core;
        int before;

        Value low(Term t) const { return t.offset + core.boundBefore(t.side, before); }
        Value high(Term t) const { return t.offset - core.boundBefore(opposite(t.side), before); }
        double least(const Quantity& q) const { return q.lowAt(low(q.term)); }
        double most(const Quantity& q) const { return q.highAt(high(q.term)); }
        bool holds(Literal l) const { return !l.exists() || core.boundBefore(l.side, before) >= l.bound; }
    };
    bool isLast(int supply) const { return supply == static_cast<int>(supplies.size()); }
    Value timeOf(const View& view, int supply) const;
    bool lookWhereScarce(Core& core);
    bool addUp(const Core& core);
    bool hasPlenty(const Core& core, int supply);
    bool lookBefore(Core& core, int supply);
    Value leastTimes(const View& view, const StockUse& use, Value time) const;
    Value mostTimes(const View& view, const StockUse& use, Value time) const;
    double leastTaken(const View& view, const StockUse& use, Value time) const;
    double mostGiven(const View& view, const StockUse& use, int supply) const;
    double mostSupplied(const View& view, Value time) const;
    Value mostTimesFrom(const View& view, const StockUse& use, Value time) const;
    bool limitTotal(Core& core, int supply, Value time, double supplied);
    bool narrow(Core& core, int j, int supply, Value time, double left);
    void explainTimes(const View& view, const StockUse& use, Value time, Literals& because) const;
    void explainGiven(const View& view, const StockUse& use, int supply, Literals& because) const;
    void explainSupplied(const View& view, Value time, Literals& because) const;
    void explainShortage(const View& view, int supply, int except, Literals& because) const;
    void explainTotal(const View& view, Value time, Literals& because) const;
    static const Term& momentOf(const StockUse& use) { // from which on it takes
        return use.taking == Taking::atFinish ? use.task.finish : use.task.start;
    }
};

} // namespace interval
