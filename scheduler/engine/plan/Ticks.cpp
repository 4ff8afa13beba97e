#include "scheduler/engine/plan/Ticks.h"

#include <algorithm>
#include <limits>

namespace {

ProjectPlan::Time wholes(ProjectPlan::Time time, ProjectPlan::Time unit) {
    return time / unit - (time % unit < 0 ? 1 : 0);
}

} // namespace

Ticks::Ticks(const ProjectPlan& plan) : unit_(plan.unit) {
    bool takesEvenly = false; // then units are as fine as it gets
    for (const ProjectPlan::Block& block : plan.blocks) {
        for (const ProjectPlan::Link& link : block.after) moments_ += link.isStrict;
        for (const ProjectPlan::PeopleUse& use : block.people) moments_ += !use.isWhole;
        for (const ProjectPlan::StockUse& use : block.stocks) takesEvenly |= use.taking == ProjectPlan::Taking::evenly;
    }
    if (moments_ > 0 && !takesEvenly) perUnit_ = std::min(unit_, 2 * moments_ + 2);
}

int Ticks::Of(Time time) const {
    constexpr Time farthest = std::numeric_limits<int>::max() - 1; // no time of a model is later
    const Time units = wholes(time, unit_), more = time - units * unit_, less = unit_ - more;
    Time ticks = units * perUnit_;
    if (perUnit_ == unit_)
        ticks = time;
    else if (perUnit_ > 1)
        ticks += less <= moments_ ? perUnit_ - less : std::min(more, moments_);
    return int(std::clamp(ticks, -farthest, farthest));
}

Ticks::Time Ticks::TimeOf(int ticks) const {
    const Time units = wholes(ticks, perUnit_), more = ticks - units * perUnit_;
    return more <= perUnit_ / 2 ? units * unit_ + more : (units + 1) * unit_ - (perUnit_ - more);
}
