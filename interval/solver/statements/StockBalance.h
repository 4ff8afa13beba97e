#pragma once
#include "interval/solver/core/Inequality.h"
#include "interval/solver/statements/statements.h"

// What a stock says in sums, as far as it is known whether tasks come before a supply.
//
// Bounds look at one task at a time. Where one gives what another takes, or where two share what is left, a search that
// decides on times shifts them against each other moment by moment. But once it is known what comes first, all that a
// task takes before a supply is its amount times the difference of two times: so the sums tell whether the stock can be
// balanced. A boolean stands for each of these orders, so that a search decides on them.
namespace interval {

class StockBalance {
public:
    // These stay the stock's.
    StockBalance(const Quantity& initial, const std::vector<Supply>& supplies, const std::vector<StockUse>& uses,
                 const std::optional<Quantity>& total)
        : initial(initial), supplies(supplies), uses(uses), total(total) {}

    bool makeOrders(Core& core); // at the root
    void addRows(const Core& core, std::vector<Inequality>& rows) const;

private:
    class Row;
    struct Order { // of a task and a supply
        Literal startsBefore, endsBefore;
    };
    enum class Part { before, after }; // a supply

    const Quantity& initial;
    const std::vector<Supply>& supplies;
    const std::vector<StockUse>& uses;
    const std::optional<Quantity>& total;
    std::vector<Order> orders; // supply by supply; none: they would be too many

    Order orderOf(const StockUse& use, int supply, Part part) const;
    void addSupplied(Row& row, int before) const;
    void addLeast(Row& row, int supply, Part part, const StockUse& use, double amount) const;
};

} // namespace interval
