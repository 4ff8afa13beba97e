#pragma once
#include "interval/solver/core/LinearSystem.h"
#include <map>
#include <memory>

// Whether all sums and orders of a small model can hold together.
//
// Bounds at rest don't tell, and a search that decides on times finds out moment by moment. So they are asked together:
// at every rest as long as that refutes something, else now and then. Precedences alone need it only where bounds
// creep. A product is more than the lowest value of one factor times the other one, and so on: that tells which of two
// products is the larger one.
namespace interval {

// Of whole numbers: precedences, also those that statements keep to themselves, and sums.
std::vector<Inequality> ordersOf(const Core& core);
std::vector<Inequality> sumsOf(const Core& core);

// What always adds up to the same: a + b <= 5 and a + b >= 5, also where one precedence is the opposite of another.
using Weighted = std::vector<std::pair<Variable, Value>>; // with their factors; the first one is positive
std::map<Weighted, Value> knownSumsOf(const Core& core);

class AllSums {
public:
    bool hold(Core& core, bool creeping);
    // Values with which they held when last asked, for the search to try; each is given once.
    std::vector<std::pair<Variable, Value>> takeSolution() { return std::exchange(solution, {}); }
    // At a solution: a better one with the same orders and choices, to be tried.
    std::vector<std::pair<Variable, Value>> improved(const Core& core, Variable objective) {
        return system ? system->improved(core, objective) : decltype(solution){};
    }
    long work() const {
        long sum = earlierWork;
        for (const auto* each : {&system, &withWork}) sum += *each ? (*each)->work() : 0;
        return sum;
    }

private:
    std::unique_ptr<LinearSystem> system;
    std::unique_ptr<LinearSystem> withWork; // also what costs come to at least; none: there is no such sum
    std::vector<Inequality> rows;           // of all; others are added as they hold at present
    long earlierWork = 0;                   // of systems that are gone
    std::vector<std::pair<Variable, Value>> solution;
    int rules = 0;                   // of the core when the system was made
    bool areOrders = false;          // all of them
    long nextReturn = 20, pause = 0; // of the search, until they are asked again

    void read(const Core& core);
    bool holdAtPresent(Core& core, std::vector<Inequality> present);
};

} // namespace interval
