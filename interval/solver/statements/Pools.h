#pragma once
#include "interval/solver/statements/LastEnds.h"
#include "interval/solver/statements/statements.h"

// Tasks choose their resources from pools; of two that take the same one, the first is over before the second starts.
// Tasks that share a resource may run together, but not beside one that needs it alone.
//
// Needs no boolean for each pair of task and resource: thousands of tasks may choose among hundreds. Once two choices
// are the same, an order that no longer fits moves the tasks as on a machine. While a task surely overlaps one whose
// choice is known, it can't take that resource: the choice moves on where this is the end of its range. A task that
// moved is compared with all others; when many have moved, each resource tells in n log n steps who is pushed.
//
// A tree search learns more from orders. So when one starts, and there aren't too many tasks, each resource becomes a
// machine of those that may choose it (NoOverlap), and those take over; so does each pair of which one shares it.
namespace interval {

class Pools final : public Statement {
public:
    Pools(std::vector<std::vector<int>> pools, std::vector<PoolUse> uses);
    void watchAll(Core& core); // after posting

    bool propagate(Core& core) override;
    bool prepareTree(Core& core) override;
    Literal branch(const Core& core, const std::vector<Value>* best) const override;

    static constexpr int nobody = -1;
    const std::vector<PoolUse>& members() const { return uses; }
    int resourceCount() const { return resources; }
    int resourceAt(const PoolUse& use, Value choice) const {
        const std::vector<int>& pool = pools[use.pool];
        return choice > 0 && choice <= static_cast<Value>(pool.size()) ? pool[static_cast<std::size_t>(choice) - 1]
                                                                       : nobody;
    }
    // The choices that name a resource: first and last.
    std::pair<Value, Value> placesOf(const Core& core, const PoolUse& use) const {
        return {std::max<Value>(core.low(use.choice), 1),
                std::min(core.high(use.choice), static_cast<Value>(pools[use.pool].size()))};
    }

private:
    const std::vector<std::vector<int>> pools;
    const std::vector<PoolUse> uses;
    int resources = 0;
    bool someShare = false; // and are still kept apart from others here
    bool hasRun = false;
    bool hasMachines = false; // they keep apart all that don't share
    struct Ends {
        LastEnds alone, all;
    };
    std::vector<Ends> ends; // by resource

    int resourceOf(const Core& core, const PoolUse& use) const { // nobody: open, or none
        return core.fixed(use.choice) ? resourceAt(use, core.low(use.choice)) : nobody;
    }
    bool mayMeet(const PoolUse& a, const PoolUse& b) const {
        return hasMachines ? a.shares != b.shares : !a.shares || !b.shares;
    }
    bool takesOneAlone(const Core& core, const PoolUse& use) const; // surely
    bool haveRoomInPhases(const Core& core) const;
    void postFullPool(Core& core) const;
    bool compareAll(Core& core, bool backward);
    bool compare(Core& core, const PoolUse& a, const PoolUse& b) const;
    bool follow(Core& core, const Task& first, const Task& second, const Literals& same) const;
    bool chooseAnother(Core& core, const PoolUse& known, const PoolUse& other) const;
};

} // namespace interval
