#pragma once
#include "interval/bench/Plan.h"
#include <numeric>

// Projects with the features of the public collections, whose proofs are out of reach where resources are scarce
// (R. Kolisch, A. Sprecher, A. Drexl, Characterization and generation of a general class of resource-constrained
// project scheduling problems).
struct ProjectFeatures {
    double complexity; // precedences for each task, without those that follow from others
    double factor;     // share of the resources that a task needs
    double strength;   // 0: the largest task takes a whole resource; 1: no task ever waits for one
};

namespace tight {

inline int below(int limit, std::mt19937& random) { return static_cast<int>(random() % static_cast<unsigned>(limit)); }

// Precedences between random tasks, the earlier one first; none says what follows from others.
class Links {
public:
    Links(Plan& plan, std::mt19937& random)
        : plan(plan),
          random(random),
          count(static_cast<int>(plan.tasks.size()) - 2),
          precedes(count + 2, std::vector<char>(count + 2)),
          before(count + 2),
          behind(count + 2) {}

    // The first and last few tasks begin and end the project; all others have someone before and behind them.
    void make(int wanted) {
        const auto pick = [this](int first, int last) { return first + below(last - first + 1, random); };
        const int lastBegin = count - ends;
        for (int i = ends + 1; i <= count; ++i)
            linkAny([&] { return pick(1, std::min(i - 1, lastBegin)); }, [i] { return i; });
        for (int i = 1; i <= lastBegin; ++i)
            if (behind[i] == 0) linkAny([i] { return i; }, [&] { return pick(std::max(i, ends) + 1, count); });
        for (int tries = 0; tries < 100 * count && static_cast<int>(plan.links.size()) < wanted - 2 * ends; ++tries)
            linkAny([&] { return pick(1, lastBegin); }, [&] { return pick(ends + 1, count); });
        for (int i = 1; i <= count; ++i) {
            if (before[i] == 0) plan.links.push_back({0, i});
            if (behind[i] == 0) plan.links.push_back({i, count + 1});
        }
    }

private:
    static constexpr int ends = 3, most = 3; // before or behind one task
    Plan& plan;
    std::mt19937& random;
    const int count;
    std::vector<std::vector<char>> precedes; // also through others
    std::vector<int> before, behind;

    bool reaches(int from, int to) const { return from == to || precedes[from][to]; }
    bool fits(int from, int to) const {
        if (from >= to || precedes[from][to] || behind[from] == most || before[to] == most) return false;
        return std::none_of(plan.links.begin(), plan.links.end(),
                            [&](const auto& link) { return reaches(link.first, from) && reaches(to, link.second); });
    }
    template <class From, class To>
    void linkAny(From pickFrom, To pickTo) {
        for (int tries = 0; tries < 1000; ++tries) {
            const int from = pickFrom(), to = pickTo();
            if (!fits(from, to)) continue;
            plan.links.push_back({from, to});
            ++behind[from];
            ++before[to];
            for (int a = 0; a <= from; ++a)
                for (int b = to; b < count + 2; ++b)
                    if (reaches(a, from) && reaches(to, b)) precedes[a][b] = true;
            return;
        }
    }
};

// Each task needs one resource at least.
inline void makeNeeds(Plan& plan, int resources, double factor, std::mt19937& random) {
    constexpr int mostAmount = 10;
    const int count = static_cast<int>(plan.tasks.size()) - 2;
    const auto amount = [&](int i) -> int& { return plan.tasks[1 + i / resources].amounts[i % resources]; };
    for (int i = 0; i < count; ++i) {
        int& needed = amount(i * resources + below(resources, random));
        needed = 1 + below(mostAmount, random);
    }
    std::vector<int> all(count * resources);
    std::iota(all.begin(), all.end(), 0);
    std::shuffle(all.begin(), all.end(), random);
    int needs = count;
    for (int i : all) {
        if (needs >= factor * count * resources) return;
        if (amount(i) > 0) continue;
        amount(i) = 1 + below(mostAmount, random);
        ++needs;
    }
}

// Between what the largest task takes and what all take that run together when nobody waits.
inline int capacity(const Plan& plan, int resource, double strength, const std::vector<int>& start) {
    int largest = 0, peak = 0;
    for (std::size_t i = 0; i < start.size(); ++i) {
        largest = std::max(largest, plan.tasks[i].amounts[resource]);
        int together = 0;
        for (std::size_t j = 0; j < start.size(); ++j)
            if (start[j] <= start[i] && start[i] < start[j] + plan.tasks[j].duration)
                together += plan.tasks[j].amounts[resource];
        peak = std::max(peak, together);
    }
    return largest + static_cast<int>(strength * (peak - largest) + 0.5);
}

} // namespace tight

// The first and the last task are empty.
inline Plan tightProject(int count, const ProjectFeatures& features, unsigned seed) {
    constexpr int resources = 4, mostDuration = 10;
    std::mt19937 random(seed);
    Plan plan{"tight" + std::to_string(seed), {}, {}, {}, false};
    plan.tasks.resize(count + 2, {0, std::vector<int>(resources)});
    for (int i = 1; i <= count; ++i) plan.tasks[i].duration = 1 + tight::below(mostDuration, random);
    tight::Links(plan, random).make(static_cast<int>(features.complexity * (count + 2)));
    tight::makeNeeds(plan, resources, features.factor, random);

    std::vector<int> start(count + 2);
    std::sort(plan.links.begin(), plan.links.end());
    for (auto [from, to] : plan.links) start[to] = std::max(start[to], start[from] + plan.tasks[from].duration);
    for (int r = 0; r < resources; ++r) plan.capacities.push_back(tight::capacity(plan, r, features.strength, start));
    return plan;
}
