#pragma once
#include "interval/solver/localsearch/Network.h"
#include "interval/solver/localsearch/Random.h"

// A first order of all tasks on machines, made as a foreman would.
//
// The task that could end first decides which machine goes on. Whoever could start there before that end competes for
// it, and the one with the longest way to go is taken: so no machine waits for a task while it could do another one
// (B. Giffler, G. L. Thompson). With some noise on the ways, each order is another one.
namespace interval {

class DispatchRule {
public:
    explicit DispatchRule(const Network& network);

    // Respects all links. `noise`: by how many percent a way may seem longer than it is.
    std::vector<int> order(int noise, Random& random);

private:
    struct Machine {
        std::vector<int> ready; // tasks that wait for nothing else
        Value freeFrom = Network::noWay, firstEnd = valueLimit;
    };

    const Network& network;
    std::vector<Machine> machines;
    std::vector<Value> start;
    std::vector<int> open;  // for how many others each moment waits still
    std::vector<int> ready; // moments without a machine
    std::vector<int> done;

    Machine* machineOf(int moment);
    Value endOn(const Machine& machine, int task) const;
    void begin();
    void arrive(int moment);
    void finish(int moment);
    void runNext(int noise, Random& random);
    int choose(const Machine& machine, int noise, Random& random) const;
};

} // namespace interval
