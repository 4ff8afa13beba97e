/*
 * Turns the linear limits of a model into sums over the starts and finishes of tasks. The
 * constructor numbers these times, records which variables are such sums, follows equations to
 * further variables and lastly collects the variables that the limits speak of. The order counts,
 * since a later stage reads what an earlier one put into `known`. Afterwards sumsAt rewrites the
 * planes of the present bounds through `known`.
 */
#include "interval/solver/smallplans/TimeRules.h"
#include "interval/solver/core/AllSums.h"
#include <cmath>
#include <utility>

namespace interval {

void TimeSum::add(const TimeSum& other, double times) {
    constant += times * other.constant;
    for (const auto& [time, factor, latest] : other.parts) {
        // A time occurs once in a sum, so equal ones merge: start + 5 plus twice start + 1 gives 3
        // * start + 7.
        const auto same = std::find_if(parts.begin(), parts.end(), [&](const Part& part) { return part.time == time; });
        if (same == parts.end())
            parts.push_back({time, times * factor, latest});
        else
            same->factor += times * factor;
    }
    // Cancelled times must go, as sumOf counts the parts: finish - start plus start leaves finish
    // alone.
    std::erase_if(parts, [](const Part& part) { return part.factor == 0; });
}

static std::vector<Statement::Plane> planesAt(const Core& core) {
    std::vector<Statement::Plane> planes;
    for (const auto& statement : core.statements()) statement->addPlanes(core, planes);
    return planes;
}

TimeRules::TimeRules(const Core& core, const std::vector<Work>& works, int tasks) {
    // Solves for the variable, which is negated on an odd side: -x + 5 = finish is kept as x =
    // -finish + 5. The first sum of a variable stays, as insert doesn't replace it.
    const auto add = [&](Term term, std::vector<TimeSum::Part> parts) { // the term is that sum
        if (variableOf(term.side) == 0) return;
        const double sign = term.side & 1 ? -1 : 1;
        for (TimeSum::Part& part : parts) part.factor *= sign;
        known.insert({variableOf(term.side), {std::move(parts), -sign * static_cast<double>(term.offset)}});
    };
    for (int i = 0; i < tasks; ++i) {
        // So time / 2 gives the task back, which tie relies on.
        const int start = 2 * i, finish = start + 1;
        times.insert(times.end(), {works[i].start, works[i].finish});
        add(works[i].start, {{start, 1}});
        if (!works[i].isOpen()) continue;
        add(works[i].finish, {{finish, 1}});
        add(works[i].duration, {{finish, 1}, {start, -1}});
    }
    followSums(core);
    for (const Statement::Plane& plane : planesAt(core))
        if (sumOf(core, plane))
            for (const auto& [x, factor] : plane.parts) tie(x);
}

// What is a sum of known times. First those that lie at some distance from one: else a rule would only tell what such a
// time is.
void TimeRules::followSums(const Core& core) {
    const std::map<Weighted, Value> sums = knownSumsOf(core);
    const auto isUnknown = [this](const auto& part) { return !known.contains(part.first); };
    const auto follow = [&](const Weighted& sum, Value value) {
        const auto open = std::find_if(sum.begin(), sum.end(), isUnknown);
        // Just one variable may be unknown, with a factor of 1 or -1, so that solving needs no
        // division: x + 2 * y = 10 with y known gives x = 10 - 2 * y.
        if (open == sum.end() || std::abs(open->second) != 1 || std::any_of(open + 1, sum.end(), isUnknown))
            return false;
        const auto sign = static_cast<double>(open->second);
        TimeSum same{{}, sign * static_cast<double>(value)};
        for (const auto& [x, factor] : sum)
            if (x != open->first) same.add(known.at(x), -sign * static_cast<double>(factor));
        known.insert({open->first, std::move(same)});
        return true;
    };
    // A variable found late can open up a sum already passed, so passes repeat until one finds
    // nothing.
    for (const bool isPlain : {true, false})
        for (bool changed = true; std::exchange(changed, false);)
            for (const auto& [sum, value] : sums) {
                const bool isDistance = sum.size() == 2 && sum[0].second == -sum[1].second;
                // follow stands first, or a change earlier in the pass would skip it.
                if (isDistance || !isPlain) changed = follow(sum, value) || changed;
            }
}

// None: it speaks of something else, too, or only of an order.
std::optional<TimeSum> TimeRules::sumOf(const Core& core, const Statement::Plane& plane) const {
    TimeSum sum{{}, -plane.limit};
    for (const auto& [x, factor] : plane.parts) {
        const auto own = known.find(x);
        if (own != known.end())
            sum.add(own->second, factor);
        else if (core.fixed(x))
            sum.constant += factor * static_cast<double>(core.low(x));
        else
            return {};
    }
    const bool isOrder = sum.parts.size() == 2 && sum.parts[0].factor == -sum.parts[1].factor;
    return sum.parts.empty() || isOrder ? std::nullopt : std::optional(std::move(sum));
}

void TimeRules::tie(Variable x) {
    const auto found = known.find(x);
    if (found == known.end()) return;
    const std::vector<TimeSum::Part>& parts = found->second.parts;
    const auto isOfSame = [&](const TimeSum::Part& part) { return part.time / 2 == parts[0].time / 2; };
    // A variable that spans several tasks gives way to the times it is made of.
    if (!std::all_of(parts.begin(), parts.end(), isOfSame)) {
        for (const TimeSum::Part& part : parts) tie(variableOf(times[part.time].side));
        return;
    }
    const auto says = [&](Variable other) { // the same
        // Factors and constants don't count: once start is tied, 2 * start + 3 adds nothing.
        const std::vector<TimeSum::Part>& its = known.at(other).parts;
        return std::equal(parts.begin(), parts.end(), its.begin(), its.end(),
                          [](const auto& a, const auto& b) { return a.time == b.time; });
    };
    if (std::none_of(tied.begin(), tied.end(), says)) tied.push_back(x);
}

std::vector<TimeSum> TimeRules::sumsAt(const Core& core) const {
    constexpr double rounding = 1e-9;
    const auto isLike = [](const TimeSum::Part& a, const TimeSum::Part& b) {
        return a.time == b.time && std::abs(a.factor - b.factor) < rounding;
    };
    std::vector<TimeSum> sums;
    for (const Statement::Plane& plane : planesAt(core)) {
        std::optional<TimeSum> sum = sumOf(core, plane);
        if (!sum) continue;
        // Without a common scale, 2 * a + 4 * b - 12 and a + 2 * b - 6 would pass for different
        // sums; both become 0.5 * a + b - 3. The divisor isn't zero, as sumOf returns no empty sum
        // and add drops zero factors.
        double largest = 0;
        for (const TimeSum::Part& part : sum->parts) largest = std::max(largest, std::abs(part.factor));
        sum->constant /= largest;
        for (TimeSum::Part& part : sum->parts) {
            part.factor /= largest;
            part.latest = static_cast<double>(latestOf(core, part.time));
        }
        std::sort(sum->parts.begin(), sum->parts.end(), [](const auto& a, const auto& b) { return a.time < b.time; });
        const auto same = std::find_if(sums.begin(), sums.end(), [&](const TimeSum& other) {
            return std::equal(sum->parts.begin(), sum->parts.end(), other.parts.begin(), other.parts.end(), isLike);
        });
        // Of two sums with like factors the higher constant is the tighter limit: a + b - 2 <= 0
        // implies a + b - 3 <= 0.
        if (same == sums.end())
            sums.push_back(std::move(*sum));
        else
            same->constant = std::max(same->constant, sum->constant);
    }
    return sums;
}

} // namespace interval
