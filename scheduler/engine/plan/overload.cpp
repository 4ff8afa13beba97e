#include "scheduler/engine/plan/overload.h"

#include <algorithm>
#include <bit>
#include <numeric>

namespace {

using Time = ProjectPlan::Time;

struct Span {
    Time begin, end; // at the earliest and at the latest
    Time duration, amount;

    Time Work() const { return duration * amount; }
    // What is done from `first` to `last` at least, wherever the task lies.
    Time Within(Time first, Time last) const {
        return std::min({duration, last - first, begin + duration - first, last - end + duration});
    }
};

// In the order of their beginnings.
std::vector<Span> spansOf(const ProjectPlan& plan, const Workload::Group& group) {
    std::vector<Span> spans;
    for (const Workload::Task& task : group.tasks) {
        const ProjectPlan::Block& block = plan.blocks[task.block];
        spans.push_back(
            {block.earliest + task.delay, block.latest + task.delay + task.duration, task.duration, Time(task.amount)});
    }
    std::sort(spans.begin(), spans.end(), [](const Span& a, const Span& b) { return a.begin < b.begin; });
    return spans;
}

// Of five at work, one stays idle where all tasks take two.
Time usableCapacity(const Workload::Group& group) {
    int step = 0;
    for (const Workload::Task& task : group.tasks) step = std::gcd(step, task.amount);
    return step == 0 ? 0 : group.capacity / step * step;
}

// Of some tasks in the order of their beginnings: what they take together, and how much the group will have done, or
// missed, at least when all of them are over.
struct Sum {
    Time work = 0, done = -ProjectPlan::never;
};

Sum operator+(const Sum& first, const Sum& second) {
    return {first.work + second.work, std::max(first.done + second.work, second.done)};
}

// The tasks come in one by one, those that have to end first before others: so all that are in have to end by then. A
// tree keeps the sums of neighbours, so that each costs only one way to its root.
bool isTooMuchWork(const std::vector<Span>& spans, Time capacity) {
    std::vector<std::size_t> byEnd(spans.size());
    std::iota(byEnd.begin(), byEnd.end(), std::size_t{0});
    std::sort(byEnd.begin(), byEnd.end(), [&](std::size_t a, std::size_t b) { return spans[a].end < spans[b].end; });
    const std::size_t leaves = std::bit_ceil(spans.size());
    std::vector<Sum> tree(2 * leaves);
    return std::any_of(byEnd.begin(), byEnd.end(), [&](std::size_t i) {
        const Time work = spans[i].Work();
        std::size_t node = leaves + i;
        tree[node] = {work, capacity * spans[i].begin + work};
        while (node /= 2) tree[node] = tree[2 * node] + tree[2 * node + 1];
        return tree[1].done > capacity * spans[i].end;
    });
}

// Nobody does two tasks that take more than half of the time, nor three that take more than a third. In general: where
// the time has k + 1 equal parts, and each task counts for as many as it is longer than, what one person does never
// counts for more than k.
bool areTooLong(const std::vector<Span>& spans, Time first, Time last, Time capacity) {
    constexpr Time most = 20;
    std::vector<std::pair<Time, Time>> parts; // lengths and amounts
    Time work = 0;
    for (const Span& span : spans)
        if (const Time length = span.Within(first, last); length > 0) {
            parts.push_back({length, span.amount});
            work += length * span.amount;
        }
    // Parts count for no more than (k + 1) / k of what they take.
    for (Time k = 1; k <= most && (k + 1) * work > k * capacity * (last - first); ++k) {
        Time taken = 0;
        for (const auto& [length, amount] : parts) taken += ((k + 1) * length - 1) / (last - first) * amount;
        if (taken > k * capacity) return true;
    }
    return false;
}

// Some times in which a task has to be done are looked at, and all that has to be done then: in a large plan, fewer.
bool cantBeArranged(const std::vector<Span>& spans, Time capacity) {
    constexpr std::size_t most = 10'000; // tasks in all
    std::vector<std::pair<Time, Time>> times{{spans.front().begin, 0}};
    for (const Span& span : spans) {
        times.push_back({span.begin, span.end});
        times[0].second = std::max(times[0].second, span.end);
    }
    std::sort(times.begin() + 1, times.end());
    times.erase(std::unique(times.begin() + 1, times.end()), times.end());
    const std::size_t step = times.size() * spans.size() / most + 1;
    for (std::size_t i = 0; i < times.size(); i += step) {
        const auto [first, last] = times[i];
        if (first < last && areTooLong(spans, first, last, capacity)) return true;
    }
    return false;
}

} // namespace

bool IsOverloaded(const ProjectPlan& plan, const Workload::Group& group) {
    const Time capacity = usableCapacity(group);
    if (capacity <= 0) return false;
    const std::vector<Span> spans = spansOf(plan, group);
    return isTooMuchWork(spans, capacity) || cantBeArranged(spans, capacity);
}
