/*
 * Looks for solutions with a lower goal value than the best one known, by breeding list schedules
 * that count what late jobs lose. The constructor reads a plan from the root, and ReadLosses
 * compares the plans that PlanFor gets for two goal values to see what delay costs. GoOn then runs
 * the search in portions and adopts what it finds. Without losses there is no search, and GoOn
 * answers null.
 */
#include "scheduler/engine/LossSearch.h"

#include <algorithm>

LossSearch::LossSearch(const SearchTask& task, const Values& values, const Adoption& adoption, unsigned objective,
                       const Snapshot& root, const Snapshot& best)
    : values_(values),
      adoption_(adoption),
      objective_(objective),
      root_(root),
      best_(values.RangeOf(objective, best).high) {
    values_.Use(root_);
    plan_ = task.readPlan();
    if (plan_) ReadLosses(task);
    if (!plan_ || plan_->losses.empty()) return;
    // The search starts from the wanted times and losses in the plan, so ReadLosses has to come
    // first.
    search_.emplace(*plan_, task.stops);
    adoption_.Show(best, *plan_, *search_);
}

Snapshot LossSearch::GoOn(unsigned work) {
    constexpr double falls = 0.7;
    constexpr long steps = 1000; // a unit
    constexpr int fewJobs = 14;  // for these, the solver itself soon finds the best schedules
    if (!search_) return nullptr;
    const double least = std::clamp(plan_->jobs / 100.0, 0.1, 3.0); // in large plans the solver finds less
    if (plan_->jobs <= fewJobs) share_ = least;
    const bool isBetter = search_->Improve(long(work * share_) * steps, 0) && search_->HasSchedule();
    // With 50 jobs least is 0.5: failures take the share from 1 to 0.7 and then 0.5, until a
    // success restores 1.
    share_ = isBetter ? 1 : std::max(least, falls * share_);
    const Snapshot found = isBetter ? adoption_.Adopt(*plan_, search_->Best(), root_) : nullptr;
    if (!found || values_.RangeOf(objective_, found).high >= best_) return nullptr;
    best_ = values_.RangeOf(objective_, found).high;
    return found;
}

// What would have to be for such a value; nothing: it can't be reached.
std::optional<ProjectPlan> LossSearch::PlanFor(std::int64_t value, const SearchTask& task) const {
    values_.Use(root_);
    values_.Limit(objective_, values_.RangeOf(objective_).low, int(value));
    return values_.Narrow() ? task.readPlan() : std::nullopt;
}

void LossSearch::ReadLosses(const SearchTask& task) {
    std::vector<ProjectPlan::Block>& blocks = plan_->blocks;
    const std::int64_t low = values_.RangeOf(objective_, root_).low, little = 1000 * plan_->unit;
    std::int64_t value = low;
    std::optional<ProjectPlan> wanted;
    // The step doubles: from low 10 with unit 1 the tries are 10, 11, 13 and 17, as long as they
    // stay below best_.
    for (std::int64_t step = plan_->unit; !wanted && value < best_; step *= 2) {
        wanted = PlanFor(value, task);
        if (!wanted) value += step;
    }
    const std::int64_t most = values_.RangeOf(objective_, root_).high;
    const std::optional<ProjectPlan> worse = wanted ? PlanFor(std::min(value + little, most), task) : std::nullopt;
    // Blocks are matched by index, so plans with different numbers of blocks give no losses.
    if (!worse || wanted->blocks.size() != blocks.size() || worse->blocks.size() != blocks.size()) return;

    // Each job could still have all that the value is above the best one.
    const double unshared = double(value - low) / double(little);
    for (std::size_t b = 0; b < blocks.size(); ++b) {
        const ProjectPlan::Time latest = wanted->blocks[b].latest, later = worse->blocks[b].latest - latest;
        // With little 1000, a value 500 above low and later 20, the wanted time is 10 before
        // latest, and each unit of time loses 50.
        if (latest < blocks[b].latest) blocks[b].wanted = latest - ProjectPlan::Time(unshared * double(later));
        if (later > 0) plan_->losses.push_back({int(b), double(little) / double(later)});
    }
    std::erase_if(plan_->losses, [&](const ProjectPlan::Loss& loss) { // it is only wanted for others' sake
        const ProjectPlan::Block& block = blocks[loss.block];
        return std::any_of(block.after.begin(), block.after.end(), [&](const ProjectPlan::Link& link) {
            return blocks[link.block].wanted - link.lag <= block.wanted;
        });
    });
}
