/*
 * Prices items by length, room and a random factor; the random factors outlast a reset.
 */
#include "scheduler/engine/plan/Prices.h"

namespace {

// Beside the length, whatever times are counted in.
double weightOf(const ProjectPlan& plan, int block, ProjectPlan::Time latest) {
    constexpr double most = 10, noRoom = 0.125; // as a part of the length
    const double length = double(plan.blocks[block].length);
    const ProjectPlan::Time room = std::max<ProjectPlan::Time>(0, latest - plan.blocks[block].earliest);
    // Without room, a block of length 80 in units of 1 weighs 1 + 800 / 10 = 81; with a room of
    // 80, about 9.9.
    return 1 + most * length / (double(room) + std::max(double(plan.unit), noRoom * length));
}

} // namespace

Prices::Prices(Dice& dice) {
    constexpr int moods = 1021;
    constexpr double most = 0.3;
    for (int i = 0; i < moods; ++i) moods_.push_back(1 + most * dice.Below(1000) / 1000);
}

void Prices::Reset(const ProjectPlan& plan, const PartialSchedule& schedule) {
    weights_.clear();
    prices_.clear();
    for (int i = 0; i < int(schedule.Items().size()); ++i) {
        const int block = schedule.Items()[i].first;
        weights_.push_back(weightOf(plan, block, schedule.Latest(block)));
        // No factor is below 1, so a fixed item alone makes a place impossible.
        prices_.push_back(schedule.IsFixed(i) ? impossible : firstPrice);
    }
}
