#include "scheduler/engine/plan/PlanSearch.h"

#include <algorithm>
#include <tuple>
#include <utility>

namespace {

// A large plan takes long for each schedule: fewer of them, more often chosen, are better then.
std::size_t populationSize(std::size_t blocks) { return blocks > 2000 ? 10 : blocks > 300 ? 30 : 60; }

constexpr double growth = 1.5; // of the patience with what is mended next

} // namespace

PlanSearch::PlanSearch(const ProjectPlan& plan, std::function<bool()> stops)
    : plan_(plan),
      stops_(stops),
      list_(plan, stops),
      size_(populationSize(plan.blocks.size())),
      offspring_(plan, dice_) {
    if (PartialSchedule::Knows(plan)) repair_.emplace(plan, stops);
}

// In the order in which the blocks have to start: for an end at the aim, for their own latest times, or for any end at
// all. Where late ones can be mended soon, two are enough.
bool PlanSearch::FindFirst(Time aim) {
    const bool areTwoEnough = repair_ && plan_.holds.empty();
    std::vector<Time> before;
    for (const Time end : {aim, ProjectPlan::never, -ProjectPlan::never}) {
        const std::vector<Time> starts = StartsFor(end);
        if (plan_.knots.empty() && starts == std::exchange(before, starts)) continue; // it would be the same again
        for (const Preference preference : {Preference::ownWork, Preference::waiting}) {
            if (HasSchedule()) return true;
            if (areTwoEnough && (preference != Preference::ownWork || end < 0)) continue;
            if (!list_.Run(starts, preference, {})) continue;
            Schedule first = list_.Result();
            if (first.lateness > 0 && !areTwoEnough) Tighten(first, {});
            Keep(std::move(first));
            if (stops_()) return HasSchedule();
        }
    }
    return HasSchedule();
}

// When the blocks have to start for an end like that.
std::vector<PlanSearch::Time> PlanSearch::StartsFor(Time end) const {
    std::vector<Time> starts;
    for (const ProjectPlan::Block& block : plan_.blocks)
        starts.push_back(std::min({block.latest, block.wanted, end - block.tail}));
    return starts;
}

bool PlanSearch::Improve(long work, Time aim) {
    const auto before = Value();
    aim_ = aim;
    list_.AimAt(aim);
    offspring_.AimAt(aim);
    turnEnd_ = Work() + work;
    while (HasTime() && !IsGoodEnough()) TakeTurn();
    return Value() < before;
}

// Breeds or mends: whoever had a gain goes on, and else they share the time.
void PlanSearch::TakeTurn() {
    const bool isSoonest = !HasSchedule() && plan_.holds.empty();
    const double share = ShareOfMending();
    const double first = isSoonest ? 5000 * double(plan_.blocks.size()) : 0;
    const bool mends =
        repair_ && (!HasSchedule() || plan_.losses.empty()) && double(mended_) <= first + share * double(bred_);
    const long work = Work();
    const auto before = Value();
    const bool isCloser = mends && Mend();
    if (!mends) Breed();
    long& fruitless = mends ? mended_ : bred_;
    if (Value() < before)
        fruitless = 0;
    else if (!isCloser) // no gain yet, as mending always comes closer at first: but it may go on
        fruitless += Work() - work;
}

// Of the time for breeding. Mending finds schedules soonest, and is best at shortening what has to follow soon. But
// what parents hold is mended slowly.
double PlanSearch::ShareOfMending() const {
    if (!plan_.holds.empty()) return HasSchedule() ? 0.125 : 1;
    return HasSchedule() && plan_.knots.empty() ? 1 : 10;
}

bool PlanSearch::IsGoodEnough() const {
    return HasSchedule() && (plan_.losses.empty() ? best_.length <= aim_ : best_.loss == 0);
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

// ---- children

void PlanSearch::Breed() {
    constexpr int mostFruitless = 2000; // then the population has nothing more to give
    if (++fruitless_ > mostFruitless) {
        fruitless_ = 0;
        population_.clear();
    }
    Offspring::Recipe recipe = NextRecipe();
    if (!list_.Run(std::move(recipe.keys), recipe.preference, recipe.choices)) return;
    Schedule child = list_.Result();
    Tighten(child, recipe.choices);
    const bool isPromising = population_.size() < size_ || child.IsBetterThan(population_.back());
    if (isPromising && plan_.losses.empty() && dice_.Below(3) == 0) TightenLong(child);
    Keep(std::move(child));
}

Offspring::Recipe PlanSearch::NextRecipe() {
    const Preference any = PlanSchedule::AnyPreference(dice_);
    if (!given_.empty()) return {std::exchange(given_, {}), std::exchange(givenChoices_, {}), any};
    if (plainRules_ < PlanSchedule::preferences) return {StartsFor(aim_), {}, Preference(plainRules_++)};
    if (population_.empty()) return {offspring_.Scatter(), {}, any};
    if (CanStagger() && dice_.Below(2)) return {offspring_.Stagger(best_.length), {}, any};
    if (population_.size() >= 3 && dice_.Below(2)) return offspring_.Change(AnyParent());
    if (population_.size() < size_ || dice_.Below(10) == 0) return offspring_.Shake(AnyParent());
    const Schedule& first = AnyParent();
    return offspring_.Cross(first, AnyParent());
}

bool PlanSearch::CanStagger() const {
    return offspring_.AreProjects() && HasSchedule() && plan_.losses.empty() && population_.size() < size_;
}

// With anybody free to do anything again, until nothing comes of it: large plans, where all have to be busy from the
// first to the last hour, gain most from this.
void PlanSearch::TightenLong(Schedule& child) {
    constexpr int mostFruitless = 10;
    for (int fruitless = 0; fruitless < mostFruitless && HasTime();) fruitless = Tighten(child, {}) ? 0 : fruitless + 1;
}

// Pushes a schedule against its end and back. True: it is better.
bool PlanSearch::Tighten(Schedule& child, const std::vector<int>& choices) {
    std::vector<Time> keys, latest;
    for (std::size_t b = 0; b < plan_.blocks.size(); ++b) {
        const ProjectPlan::Block& block = plan_.blocks[b];
        keys.push_back(-(list_.Result().starts[b] + block.length + list_.Result().stretches[b]));
        latest.push_back(std::min(block.latest, std::max(block.wanted, child.starts[b]))); // so the goal loses no more
    }
    if (!list_.RunBackward(std::move(keys), std::move(latest), child.length)) return false;
    keys = list_.Result().starts;
    const Time first = *std::max_element(keys.begin(), keys.end()); // counted from the end
    for (Time& key : keys) key = first - key;
    if (!list_.Run(std::move(keys), child.preference, choices)) return false;
    const bool isBetter = list_.Result().IsBetterThan(child);
    if (!child.IsBetterThan(list_.Result())) child = list_.Result();
    return isBetter;
}

// ---- mending

// Goes on with one schedule for some time, then with another. True: it isn't done, but less is left to be placed.
bool PlanSearch::Mend() {
    if (patience_ <= 0 && !TakeToMend()) {
        Breed();
        return false;
    }
    const long before = repair_->Work();
    const std::size_t fewest = repair_->Fewest();
    const bool isDone = repair_->GoOn(std::min(patience_, turnEnd_ - Work()));
    patience_ -= repair_->Work() - before;
    const bool isCloser = repair_->Fewest() < fewest;
    if (isCloser) patience_ = mostPatience_;
    if (isDone) {
        if (list_.Take(repair_->Result())) KeepForward(list_.Result());
        patience_ = 0;
        longer_ = 1;
    } else if (patience_ <= 0) {
        if (!HasSchedule() || step_ <= plan_.unit) longer_ *= growth;
        step_ /= 2;
    }
    return isCloser && !isDone;
}

// What makes room for others is put back wherever there is some, perhaps much later than it could be done: so all are
// pulled forward once more, mostly with the same people, and if that loses nothing. Where there are knots, it would
// take too long.
void PlanSearch::KeepForward(Schedule mended) {
    const bool isAsGood = plan_.knots.empty() && list_.Run(mended.starts, mended.preference, mended.choices) &&
                          !mended.IsBetterThan(list_.Result());
    Keep(isAsGood ? list_.Result() : std::move(mended));
}

// The best one, if it is in time, so that it ends earlier; or one that isn't.
bool PlanSearch::TakeToMend() {
    constexpr double toFind = 6000, toShorten = 2000; // work for each block
    if (HasSchedule()) {
        const Time most = std::min(best_.length - aim_, best_.length / 10) / 2;
        step_ = std::clamp(step_, plan_.unit, std::max(plan_.unit, most));
        if (!repair_->Take(best_, best_.length - step_)) {
            step_ /= 2;
            return false;
        }
    } else if (!TakeLate()) {
        longer_ = std::max(longer_, growth); // so the next one is another
        return false;
    }
    patience_ = mostPatience_ = long(longer_ * (HasSchedule() ? toShorten : toFind)) * long(plan_.blocks.size());
    return true;
}

// One that leaves as much time as can be before each block. But that tears apart what has to follow soon: there, and if
// no parent holds anything, the best one so far.
bool PlanSearch::TakeLate() {
    const bool isFirst = longer_ == 1 || population_.empty();
    if (isFirst && !population_.empty() && !plan_.knots.empty() && plan_.holds.empty())
        return repair_->Take(population_.front(), ProjectPlan::never);
    return list_.RunLate(isFirst ? StartsFor(ProjectPlan::never) : AnyParent().starts,
                         isFirst ? Preference::ownWork : PlanSchedule::AnyPreference(dice_)) &&
           repair_->Take(list_.Result(), ProjectPlan::never);
}
