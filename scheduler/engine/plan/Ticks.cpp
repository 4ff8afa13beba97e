/*
 * Turns times and spans into coarse ticks that fit into an int, and ticks back into times. The
 * constructor settles the unit, the places within it and the ticks for each unit, and all
 * conversions rely on these.
 */
#include "scheduler/engine/plan/Ticks.h"

#include <algorithm>
#include <limits>
#include <numeric>

namespace {

constexpr ProjectPlan::Time farthest = std::numeric_limits<int>::max() - 1; // no time of a model is later

// Rounds down below zero, too: with a unit of 60, -1 gives -1, not 0.
ProjectPlan::Time wholes(ProjectPlan::Time time, ProjectPlan::Time unit) {
    return time / unit - (time % unit < 0 ? 1 : 0);
}

} // namespace

Ticks::Ticks(const ProjectPlan& plan) : unit_(plan.unit) {
    bool takesEvenly = false;
    for (const ProjectPlan::Block& block : plan.blocks) {
        for (const ProjectPlan::Link& link : block.after) moments_ += link.isStrict;
        for (const ProjectPlan::PeopleUse& use : block.people) moments_ += !use.isWhole;
        for (const ProjectPlan::StockUse& use : block.stocks) takesEvenly |= use.taking == ProjectPlan::Taking::evenly;
    }
    FindPlaces(plan);
    constexpr std::size_t mostPlaces = 10;
    // Many places, or places beside anything finer, make the unit smaller instead: 0, 15 and 30 in
    // units of 60 become units of 15 with one place.
    if (places_.size() > 1 && (moments_ > 0 || takesEvenly || places_.size() > mostPlaces)) {
        for (const Time place : places_) unit_ = std::gcd(unit_, place);
        places_ = {0};
    }
    // Has to be noted before the count is cleared.
    leavesMoments_ = takesEvenly && moments_ > 0;
    if (takesEvenly) moments_ = 0; // then units are as fine as it gets
    // Leaves room for the moments behind a whole unit and before the next: 2 moments in units of
    // 60 take 6 ticks, for 0 to 3, 58 and 59.
    perUnit_ = moments_ > 0 ? std::min(unit_, 2 * moments_ + 2) : Time(places_.size());
}

void Ticks::FindPlaces(const ProjectPlan& plan) {
    for (const ProjectPlan::Block& block : plan.blocks) places_.push_back(block.stated % unit_);
    for (const auto& supplies : plan.stocks)
        for (const ProjectPlan::Supply& supply : supplies) places_.push_back(supply.time % unit_);
    std::sort(places_.begin(), places_.end());
    places_.erase(std::unique(places_.begin(), places_.end()), places_.end());
}

int Ticks::At(Time time) const {
    if (places_.size() == 1) return Of(time);
    // With places 0, 20 and 45 in units of 60, both 80 and 90 are tick 3 + 2 - 1 = 4.
    const Time units = wholes(time, unit_);
    const auto behind = std::upper_bound(places_.begin(), places_.end(), time - units * unit_);
    return int(std::clamp(units * perUnit_ + (behind - places_.begin()) - 1, -farthest, farthest));
}

// With 2 moments in units of 60, 61 is tick 7, 62 to 117 are tick 8, and 118 is tick 10.
int Ticks::Of(Time span) const {
    const Time units = wholes(span, unit_), more = span - units * unit_, less = unit_ - more;
    Time ticks = units * perUnit_;
    if (perUnit_ == unit_)
        ticks = span;
    else if (moments_ > 0)
        ticks += less <= moments_ ? perUnit_ - less : std::min(more, moments_);
    return int(std::clamp(ticks, -farthest, farthest));
}

Ticks::Time Ticks::TimeOf(int ticks) const {
    const Time units = wholes(ticks, perUnit_), more = ticks - units * perUnit_;
    if (places_.size() > 1) return units * unit_ + places_[std::size_t(more)];
    return more <= perUnit_ / 2 ? units * unit_ + more : (units + 1) * unit_ - (perUnit_ - more);
}

Ticks::Time Ticks::FirstPlace(Time time) const {
    // One tick behind that of the moment before: with places 0, 20 and 45 in units of 60, 70 gives
    // 80, and 80 stays.
    return leavesMoments_ ? time : std::max(time, TimeOf(At(time - 1) + 1));
}
