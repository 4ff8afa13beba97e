#pragma once
#include "interval/solver/localsearch/Network.h"
#include "interval/solver/search/LocalSearch.h"

// What the local searches for plans share: the network, the bound taken from it, and the best schedule so far.
namespace interval {

class ScheduleSearch : public LocalSearch {
public:
    explicit ScheduleSearch(Network all) : network(std::move(all)), lowest(network.lowestObjective()) {}

    Value bound() const final { return lowest; }
    bool improve(Core& core, Value best, long& work, std::vector<std::pair<Variable, Value>>& found) final {
        const Value aim = std::max(lowest, core.low(network.objectiveVariable)) - network.objectiveDelay;
        Value length = best - network.objectiveDelay;
        bool better = false;
        while (work > 0 && length > aim && !better && !core.stopped()) better = searchRound(core, aim, length, work);
        if (better) found = network.valuesOf(moments);
        return better;
    }
    void learn(const std::vector<Value>& solution) final { take(network.momentsOf(solution)); }

protected:
    const Network network;
    std::vector<Value> moments; // of the schedule that the last round found

    // One round of the search; true: `moments` is a schedule shorter than `length`. `aim` is the shortest possible one.
    virtual bool searchRound(Core& core, Value aim, Value length, long& work) = 0;
    virtual void take(const std::vector<Value>& schedule) = 0;

private:
    const Value lowest;
};

} // namespace interval
