#include "interval/solver/core/AllSums.h"
#include "interval/solver/core/Sum.h"
#include <algorithm>

namespace interval {

bool AllSums::hold(Core& core, bool creeping) {
    constexpr int mostRules = 1000;
    constexpr long longestPause = 64;
    if (core.returns() < nextReturn && !creeping) return true;
    const int rulesNow = static_cast<int>(core.precedences().size() + core.statements().size()) + core.orderCount();
    if (rulesNow > mostRules) return true;
    if (!system || rules != rulesNow) {
        read(core);
        rules = rulesNow;
    }
    if (areOrders && !creeping) return true;
    const bool possible = system->check(core) && (!withProducts || withProducts->check(core));
    solution = possible ? system->solution() : decltype(solution){};
    pause = possible ? std::min(2 * pause + 1, longestPause) : 0;
    nextReturn = core.returns() + pause;
    return possible;
}

void AllSums::read(const Core& core) {
    std::vector<Inequality> rows;
    const auto only = [](Literal condition) { return condition.exists() ? Literals{condition} : Literals{}; };
    for (std::size_t i = 0; i < core.precedences().size(); i += 2) { // each stands there for both directions
        const auto& [from, to, lag, condition] = core.precedences()[i];
        if (core.kind(variableOf(from)) != Kind::real) rows.push_back(inOrder(from, lag, to, only(condition)));
    }
    for (const auto& statement : core.statements()) statement->addOrders(rows);
    const std::size_t orders = rows.size();
    for (const auto& statement : core.statements()) {
        const auto* sum = dynamic_cast<const Sum*>(statement.get());
        if (!sum) continue;
        rows.push_back({{}, sum->upperLimit(), only(sum->onlyIf())});
        for (const auto& [factor, side] : sum->summands())
            rows.back().parts.push_back({side & 1 ? -factor : factor, variableOf(side)});
    }
    areOrders = rows.size() == orders;
    system = std::make_unique<LinearSystem>(rows);
    const std::size_t sums = rows.size();
    for (const auto& statement : core.statements()) statement->addEnvelopes(core, rows);
    if (rows.size() > sums) withProducts = std::make_unique<LinearSystem>(rows);
}

} // namespace interval
