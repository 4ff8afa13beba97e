/*
 * Calculates with costs that are made of straight lines over whole times. StartCosts::of splits
 * the costs of a task into pieces, and within() cuts a piece to a window. LeastCost::set puts one
 * such piece after the tasks before, and lowerTo() merges two results into the cheaper one at each
 * time. The costs in a LeastCost never rise with time, which the shortcuts in lowerTo() and the
 * search in soonest() count on.
 */
#include "interval/solver/smallplans/LeastCost.h"
#include <limits>

namespace interval {

namespace {
constexpr int never = std::numeric_limits<int>::max();

// Goes along lines; before the first one, all is impossible.
class Walk {
public:
    Walk(const std::vector<CostLine>& lines, int time) : lines(lines) { goTo(time); }

    // Times must come in ascending order, since next never goes back.
    void goTo(int time) {
        while (next < lines.size() && lines[next].begin <= time) ++next;
        now = next > 0 ? lines[next - 1].from(time) : CostLine{time, LeastCost::impossible, 0};
    }
    int nextBegin() const { return next < lines.size() ? lines[next].begin : never; }
    CostLine now{};

private:
    const std::vector<CostLine>& lines;
    std::size_t next = 0;
};
} // namespace

std::vector<StartCosts> StartCosts::of(const std::vector<SmallPlan::Bend>& bends, int duration) {
    std::vector<StartCosts> all;
    for (std::size_t i = 0; i + 1 < std::max<std::size_t>(bends.size(), 2); ++i) {
        const auto [start, cost] = bends[i];
        const Value slope = i + 1 < bends.size() ? (bends[i + 1].cost - cost) / (bends[i + 1].start - start) : 0;
        // Slopes of 0, 2 and 1 give two pieces: 0 and 2, then 1. The bend between them is the last
        // start of one and the first of the other.
        if (i == 0 || slope < all.back().lines.back().slope) all.push_back({{}, 0, duration});
        all.back().lines.push_back({start, cost, slope});
        all.back().last = bends[std::min(i + 1, bends.size() - 1)].start;
    }
    return all;
}

StartCosts StartCosts::within(SmallPlan::Window window) const {
    StartCosts result{{}, std::min(last, window.last), duration};
    for (std::size_t i = 0; i < lines.size(); ++i) {
        const int begin = std::max(lines[i].begin, window.first);
        const int end = i + 1 < lines.size() ? lines[i + 1].begin - 1 : last;
        if (begin <= std::min(end, result.last)) result.lines.push_back(lines[i].from(begin));
    }
    return result;
}

const CostLine& StartCosts::lineAt(int start) const {
    // The start must not lie before the first line, or the search would leave the front.
    std::size_t line = lines.size() - 1;
    while (lines[line].begin > start) --line;
    return lines[line];
}

Value StartCosts::leastWithin(int from, int to) const {
    // Slopes grow along a piece, so costs are least where the first line that doesn't fall begins,
    // or as near to it as the range allows. If all lines fall, the latest start is best.
    for (const CostLine& line : lines)
        if (line.slope >= 0) return at(std::clamp(line.begin, from, to));
    return at(to);
}

bool StartCosts::isParallelTo(const StartCosts& other) const {
    const Value more = lines[0].cost - other.lines[0].cost;
    const auto isSame = [more](const CostLine& a, const CostLine& b) {
        return a.begin == b.begin && a.slope == b.slope && a.cost == b.cost + more;
    };
    return last == other.last && duration == other.duration &&
           std::equal(lines.begin(), lines.end(), other.lines.begin(), other.lines.end(), isSame);
}

void LeastCost::add(CostLine line) {
    // A line that begins at the same time replaces the last one, such as the level line that set()
    // puts after each stretch.
    if (exists() && lines.back().begin == line.begin) lines.pop_back();
    if (!exists() || lines.back().slope != line.slope || lines.back().at(line.begin) != line.cost)
        lines.push_back(line);
}

void LeastCost::set(const LeastCost& before, const StartCosts& task) {
    clear();
    if (!before.exists() || task.lines.empty()) return;
    int start = std::max(before.lines.front().begin, task.lines.front().begin);
    Walk own(before.lines, start), more(task.lines, start);
    Value least = impossible;
    while (start <= task.last) {
        const int until = std::min({own.nextBegin(), more.nextBegin(), task.last + 1});
        const CostLine sum{start, own.now.cost + more.now.cost, own.now.slope + more.now.slope};
        // The first start in this stretch that is cheaper than all before. With a sum of 10, a
        // slope of -2 and a least of 7, it is 3 / 2 + 1 = 2 later, where the sum is 6; one later
        // it is still 8.
        int lower = until;
        if (sum.cost < least)
            lower = start;
        else if (sum.slope < 0)
            lower = static_cast<int>(std::min<Value>(until, start + (sum.cost - least) / -sum.slope + 1));
        if (lower < until) {
            least = sum.at(sum.slope < 0 ? until - 1 : lower);
            add({lower + task.duration, sum.at(lower), std::min<Value>(sum.slope, 0)});
            add({until + task.duration, least, 0});
        }
        start = until;
        own.goTo(start);
        more.goTo(start);
    }
}

void LeastCost::lowerTo(const LeastCost& other) {
    // If this costs no more when the other begins than the other ever will, there is nothing to
    // gain. The next check is the same the other way round.
    if (!other.exists() || by(other.lines.front().begin) <= other.ever()) return;
    if (!exists() || other.by(lines.front().begin) <= ever()) {
        lines = other.lines;
        return;
    }
    const std::vector<CostLine> before = std::exchange(lines, {});
    int time = std::min(before.front().begin, other.lines.front().begin);
    for (Walk one(before, time), two(other.lines, time); time != never;) {
        CostLine low = one.now, high = two.now;
        if (high.cost < low.cost || (high.cost == low.cost && high.slope < low.slope)) std::swap(low, high);
        add(low);
        const int until = std::min(one.nextBegin(), two.nextBegin());
        // The dearer line may fall below the other before either ends: from 9 with slope -2
        // against a level 4, this happens 5 / 2 + 1 = 3 later, at 3.
        if (high.slope < low.slope)
            if (const Value crossed = time + (high.cost - low.cost) / (low.slope - high.slope) + 1; crossed < until)
                add(high.from(static_cast<int>(crossed)));
        time = until;
        one.goTo(time);
        two.goTo(time);
    }
}

Value LeastCost::by(int time) const { return Walk(lines, time).now.cost; }

int LeastCost::soonest(int time) const {
    std::size_t line = lines.size() - 1;
    while (lines[line].begin > time) --line;
    if (lines[line].slope < 0) return time;
    // A level line may repeat what the one before reached a moment earlier: if that falls from 10
    // at 3 by 2 each time and the level 6 begins at 6, the answer is 5.
    const int begin = lines[line].begin;
    return line > 0 && lines[line - 1].at(begin - 1) == lines[line].cost ? begin - 1 : begin;
}

} // namespace interval
