#include "scheduler/engine/plan/overload.h"

#include <algorithm>
#include <bit>
#include <numeric>

namespace {

using Time = ProjectPlan::Time;

struct Span {
    Time begin, end; // at the earliest and at the latest
    Time work;
};

std::vector<Span> spansOf(const ProjectPlan& plan, const Workload::Group& group) {
    std::vector<Span> spans;
    for (const Workload::Task& task : group.tasks) {
        const ProjectPlan::Block& block = plan.blocks[task.block];
        spans.push_back({block.earliest + task.delay, block.latest + task.delay + task.duration,
                         task.duration * Time(task.amount)});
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

} // namespace

// The tasks come in one by one, those that have to end first before others: so all that are in have to end by then. A
// tree keeps the sums of neighbours, so that each costs only one way to its root.
bool IsOverloaded(const ProjectPlan& plan, const Workload::Group& group) {
    const Time capacity = usableCapacity(group);
    if (capacity <= 0) return false;
    const std::vector<Span> spans = spansOf(plan, group);
    std::vector<std::size_t> byEnd(spans.size());
    std::iota(byEnd.begin(), byEnd.end(), std::size_t{0});
    std::sort(byEnd.begin(), byEnd.end(), [&](std::size_t a, std::size_t b) { return spans[a].end < spans[b].end; });
    const std::size_t leaves = std::bit_ceil(spans.size());
    std::vector<Sum> tree(2 * leaves);
    return std::any_of(byEnd.begin(), byEnd.end(), [&](std::size_t i) {
        const auto [begin, end, work] = spans[i];
        std::size_t node = leaves + i;
        tree[node] = {work, capacity * begin + work};
        while (node /= 2) tree[node] = tree[2 * node] + tree[2 * node + 1];
        return tree[1].done > capacity * end;
    });
}
