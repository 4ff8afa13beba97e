#pragma once
#include "interval/solver/smallplans/Crews.h"
#include <map>

// What the rules of a model say about times of tasks, beside who comes before whom: x * y >= 3 * z, or x = 2 * y.
namespace interval {

// factor * time + ... + constant, by numbers of times: the start and the finish of each task.
struct TimeSum {
    struct Part {
        int time;
        double factor;
        double latest = 0; // that this time can be
    };
    std::vector<Part> parts;
    double constant = 0;

    void add(const TimeSum& other, double times);
};

class TimeRules {
public:
    // The first works are the tasks.
    TimeRules(const Core& core, const std::vector<Work>& works, int tasks);

    // Times of which they speak, and lengths of tasks. Others follow from these.
    const std::vector<Variable>& variables() const { return tied; }
    const TimeSum& sumOf(Variable x) const { return known.at(x); }

    Value earliestOf(const Core& core, int time) const { return core.low(times[time]); }
    Value latestOf(const Core& core, int time) const { return core.high(times[time]); }

    // Sums that are never above zero within the present bounds, each once. Their largest factors are 1.
    std::vector<TimeSum> sumsAt(const Core& core) const;

private:
    std::vector<Term> times; // by number
    std::map<Variable, TimeSum> known;
    std::vector<Variable> tied;

    void followSums(const Core& core);
    std::optional<TimeSum> sumOf(const Core& core, const Statement::Plane& plane) const;
    void tie(Variable x);
};

} // namespace interval
