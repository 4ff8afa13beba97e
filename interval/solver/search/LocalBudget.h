#pragma once
#include <algorithm>

// How long the local search may go on before the tree search has its turn; work as Core::work counts it.
//
// The local search begins, and until the tree does, it has as long again as its last gain took. Then it earns a share
// of the work that the tree does: half of all after a gain, and less after each turn without one.
namespace interval {

class LocalBudget {
public:
    long left() const { return work; }
    void spend(long used) { work -= used; }
    void extendTo(long least) { work = std::max(work, least); }

    void beginTurn(long workOfTree) {
        work += static_cast<long>(static_cast<double>(workOfTree - paidFor) * share / (1 - share));
        paidFor = workOfTree;
    }
    // Its share of all work from now on, but no less than `least`.
    void gain(double least) { share = std::max(least, 0.5); }
    void fade(double least) { share = std::max(least, 0.8 * share); }

private:
    long work = 200'000, paidFor = 0;
    double share = 0.5;
};

} // namespace interval
