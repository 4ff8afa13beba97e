#pragma once
#include "interval/solver/model/KeyTable.h"
#include "interval/solver/model/Operand.h"
#include <unordered_map>

// Products of whole numbers. While a model is unfolded they are kept as they stand, in sums that are put together, so
// that what cancels out is gone. Each sum with products then becomes one variable; its rule comes at the end
// (SecondLook).
namespace interval {

class JoinedProducts {
public:
    explicit JoinedProducts(Core& core) : core(core) {}

    // The variable that stands for the sum, or for its negative. The sum has products, and no constant.
    Summand variableFor(WholeSum sum);
    // Such a variable is taken apart again: in another sum more of it may cancel out.
    WholeSum opened(Term t) const;

    struct Joined { // value = sum
        WholeSum sum;
        Variable value;
    };
    // Those that are new since the last call.
    std::vector<Joined> takeNew() { return std::exchange(fresh, {}); }
    bool hasNew() const { return !fresh.empty(); }

private:
    Core& core;
    KeyTable<Variable> known;
    std::unordered_map<Variable, WholeSum> sums;
    std::vector<Joined> fresh;
};

} // namespace interval
