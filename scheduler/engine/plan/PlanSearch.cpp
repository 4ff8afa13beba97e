#include "scheduler/engine/plan/PlanSearch.h"

#include <algorithm>

namespace {

// A large plan takes long for each schedule: fewer of them, more often chosen, are better then.
std::size_t populationSize(std::size_t blocks) { return blocks > 2000 ? 10 : blocks > 300 ? 30 : 60; }

} // namespace

PlanSearch::PlanSearch(const ProjectPlan& plan, std::function<bool()> stops)
    : plan_(plan), stops_(stops), list_(plan, stops), size_(populationSize(plan.blocks.size())) {
    double sum = 0;
    for (const ProjectPlan::Block& block : plan.blocks)
        for (const ProjectPlan::PeopleUse& use : block.people) sum += double(use.duration);
    mean_ = sum / double(std::max<std::size_t>(plan.blocks.size(), 1)) + double(plan.unit);
}

bool PlanSearch::FindFirst() {
    for (const bool byLatest : {true, false})
        for (const Preference preference : {Preference::ownWork, Preference::waiting}) {
            if (HasSchedule()) return true;
            keys_.clear();
            for (const ProjectPlan::Block& block : plan_.blocks) keys_.push_back(byLatest ? block.latest : -block.tail);
            if (list_.Run(keys_, preference, {})) Keep(list_.Result());
            if (stops_()) return HasSchedule();
        }
    return HasSchedule();
}

bool PlanSearch::Improve(long work, Time aim) {
    const Schedule before = {best_.lateness, best_.length, {}, {}, {}, {}};
    const long end = list_.Work() + work;
    while (list_.Work() < end && !(HasSchedule() && best_.length <= aim) && !stops_()) Breed();
    return best_.IsBetterThan(before);
}

// ---- what the next child has from its parents

void PlanSearch::Inherit(const Schedule& parent) {
    constexpr int outOfTen = 6; // follow the parent's choices of people
    keys_ = parent.starts;
    if (Below(10) < outOfTen) choices_ = parent.choices;
    preference_ = Below(3) ? parent.preference : Preference(Below(3));
}

void PlanSearch::PrepareChild() {
    choices_.clear();
    preference_ = Preference(Below(3));
    if (!given_.empty()) {
        keys_ = std::move(given_);
        given_.clear();
    } else if (population_.empty()) {
        keys_.clear();
        for (const ProjectPlan::Block& block : plan_.blocks) keys_.push_back(Noise(3 * mean_) - block.tail);
    } else if (population_.size() >= 3 && Below(2)) {
        MoveSome(AnyParent());
    } else if (population_.size() < size_ || Below(10) == 0) {
        Shake(AnyParent());
    } else {
        const Schedule& first = AnyParent();
        Cross(first, AnyParent());
    }
}

// A few single blocks, or all in one stretch of time.
void PlanSearch::MoveSome(const Schedule& parent) {
    Inherit(parent);
    const int count = int(keys_.size());
    if (Below(2)) {
        for (int left = 1 + Below(8); left > 0; --left) keys_[Below(count)] += Noise(16 * mean_) - Time(8 * mean_);
        return;
    }
    const Time begin = Noise(double(parent.length)), end = begin + Time(mean_ * (2 + Below(6)));
    for (Time& key : keys_)
        if (key >= begin && key < end) key += Noise(6 * mean_) - Time(3 * mean_);
}

void PlanSearch::Shake(const Schedule& parent) {
    Inherit(parent);
    const double most = mean_ * (1 + Below(12)) / 2;
    for (Time& key : keys_) key += Noise(most);
}

// One stretch of time from the first, the rest from the second.
void PlanSearch::Cross(const Schedule& first, const Schedule& second) {
    Inherit(first);
    const double length = double(first.length), scale = length / double(std::max<Time>(second.length, 1));
    const Time begin = Noise(length), end = begin + Time(length * (20 + Below(41)) / 100);
    const double most = mean_ * Below(4) / 4;
    for (std::size_t b = 0; b < keys_.size(); ++b) {
        if (keys_[b] < begin || keys_[b] >= end) keys_[b] = Time(double(second.starts[b]) * scale);
        keys_[b] += Noise(most);
    }
}

// ---- children

void PlanSearch::Breed() {
    constexpr int mostFruitless = 2000; // then the population has nothing more to give
    if (++fruitless_ > mostFruitless) {
        fruitless_ = 0;
        population_.clear();
    }
    PrepareChild();
    if (!list_.Run(std::move(keys_), preference_, choices_)) return;
    Schedule child = list_.Result();
    constexpr int mostTimes = 5;
    for (int i = 0; i < mostTimes && Tighten(child); ++i) {
    }
    Keep(std::move(child));
}

// Pushes a schedule against its end and back. True: that made it better.
bool PlanSearch::Tighten(Schedule& child) {
    std::vector<Time> keys;
    for (std::size_t b = 0; b < plan_.blocks.size(); ++b)
        keys.push_back(-(list_.Result().starts[b] + plan_.blocks[b].length + list_.Result().stretches[b]));
    if (!list_.RunBackward(std::move(keys))) return false;
    keys = list_.Result().starts;
    for (Time& key : keys) key = -key;
    if (!list_.Run(std::move(keys), child.preference, choices_)) return false;
    const bool better = list_.Result().IsBetterThan(child);
    if (!child.IsBetterThan(list_.Result())) child = list_.Result();
    return better;
}

void PlanSearch::Keep(Schedule child) {
    const auto isBetter = [](const Schedule& a, const Schedule& b) { return a.IsBetterThan(b); };
    if (child.IsBetterThan(best_)) best_ = child;
    const bool isFull = population_.size() >= size_;
    if (isFull && population_.back().IsBetterThan(child)) return;
    const auto [first, last] = std::equal_range(population_.begin(), population_.end(), child, isBetter);
    if (std::any_of(first, last, [&child](const Schedule& other) { return other.starts == child.starts; })) return;
    if (population_.empty() || child.IsBetterThan(population_.back())) fruitless_ = 0;
    population_.insert(last, std::move(child));
    if (isFull) population_.pop_back();
}
