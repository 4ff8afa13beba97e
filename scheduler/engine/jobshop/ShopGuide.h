#pragma once

#include <optional>
#include <utility>
#include <vector>

class QXEScheduler;

// The plain part of a project as a job shop: fixed durations, machines, orders, crews and stocks, and pools as crews of
// as many units as they have resources.
//
// Every schedule of the project is one of the shop, so no project is shorter than its shop. Mostly the shop's shortest
// schedule fits the whole project; then it is the answer.
struct ShopGuide {
    int length;
    bool shortest;                                        // false: the search was stopped before the proof
    using Values = std::vector<std::pair<unsigned, int>>; // by the variable's handle
    Values starts;
    Values choices; // resources from the pools that fit the schedule; empty: none were found at once

    // Nothing when some duration is open, or no schedule was found.
    static std::optional<ShopGuide> Find(QXEScheduler& scheduler);
};
