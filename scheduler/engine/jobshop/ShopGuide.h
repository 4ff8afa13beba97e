#pragma once

#include <optional>
#include <utility>
#include <vector>

class QXEScheduler;

// The plain part of a project as a job shop: fixed durations, machines, orders, crews and stocks.
//
// Every schedule of the project is one of the shop, so no project is shorter than its shop. Mostly the shop's shortest
// schedule fits the whole project; then it is the answer.
struct ShopGuide {
    int length;
    std::vector<std::pair<unsigned, int>> starts; // by the handle of the start's variable

    // Nothing when some duration is open, or the shop has no schedule.
    static std::optional<ShopGuide> Find(QXEScheduler& scheduler);
};
