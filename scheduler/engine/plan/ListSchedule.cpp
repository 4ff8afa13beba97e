#include "scheduler/engine/plan/ListSchedule.h"

#include <algorithm>
#include <limits>
#include <tuple>

namespace {

bool isFixed(const ProjectPlan::Block& block) {
    return block.earliest == block.latest &&
           std::none_of(block.people.begin(), block.people.end(),
                        [](const ProjectPlan::PeopleUse& use) { return use.firstChoice >= 0; });
}

} // namespace

ListSchedule::ListSchedule(const ProjectPlan& plan, std::function<bool()> stops)
    : plan_(plan),
      stops_(std::move(stops)),
      placer_(plan, now_, dice_),
      tightEnds_(plan.knots.size()),
      pushed_(plan.blocks.size()),
      timesLast_(plan.blocks.size()),
      isTied_(plan.knots.size()) {
    for (const ProjectPlan::TightEnd& tight : plan.tightEnds)
        if (const int knot = plan.blocks[tight.end.block].knot; knot >= 0) tightEnds_[knot].push_back(&tight);
}

std::vector<int> ListSchedule::Begin(const std::vector<Time>& keys, Preference preference,
                                     const std::vector<int>& choices, bool tiesKnots) {
    pushed_.assign(plan_.blocks.size(), 0);
    timesLast_.assign(plan_.blocks.size(), 0);
    isTied_.assign(plan_.knots.size(), tiesKnots);
    placer_.GoForward(preference, choices);
    std::vector<int> order = InOrder(keys);
    placer_.NoteOwnStarts(order, keys);
    return order;
}

bool ListSchedule::Run(std::vector<Time> keys, Preference preference, const std::vector<int>& choices) {
    constexpr int mostRounds = 30, fewRounds = 5;
    constexpr std::size_t many = 1000;
    // Tied knots make a schedule at once, but leave gaps; without them one out of many rounds is better, or none is
    // one. In a large plan that takes too long.
    const bool ties = dice_.Below(2) || (plan_.holds.empty() && plan_.blocks.size() > many);
    const int patience = ties ? 0 : mostRounds / 3;
    std::vector<int> order = Begin(keys, preference, choices, ties);
    for (int round = 0; round < mostRounds; ++round, order = InOrder(keys)) {
        if (!PlaceAll(std::move(order))) return false;
        if (round < fewRounds && LetFirstBegin(keys)) continue;
        const bool isExcused = ExcuseLate(keys);
        MoveTightEnds(keys);
        if (round >= fewRounds) PutBehind(keys);
        if (PushLater(round >= patience) || isExcused) continue;
        Measure();
        return true;
    }
    return false;
}

bool ListSchedule::RunBackward(std::vector<Time> keys, std::vector<Time> latest, Time end) {
    placer_.GoBackward(std::move(latest), end);
    return PlaceAll(InOrder(std::move(keys)));
}

bool ListSchedule::RunLate(std::vector<Time> keys, Preference preference) {
    if (!PlaceAll(Begin(keys, preference, {}, false))) return false;
    Measure();
    std::vector<Time> latest;
    for (const ProjectPlan::Block& block : plan_.blocks) latest.push_back(block.latest);
    const Time end = now_.length;
    const auto pushBack = [&](const std::vector<Time>& starts) {
        for (std::size_t b = 0; b < keys.size(); ++b)
            keys[b] = -(starts[b] + plan_.blocks[b].length + now_.stretches[b]);
        if (!RunBackward(keys, latest, end)) return false;
        for (Time& start : now_.starts) start = end - start;
        return true;
    };
    if (!pushBack(now_.starts)) return false;
    return plan_.knots.empty() || pushBack(StartsInKnots());
}

// Not earlier than what is placed behind them allows.
std::vector<ListSchedule::Time> ListSchedule::StartsInKnots() const {
    constexpr int rounds = 3; // mostly enough
    std::vector<Time> starts = now_.starts;
    for (int round = 0; round < rounds; ++round)
        for (const std::vector<int>& knot : plan_.knots)
            for (const int b : knot)
                for (const ProjectPlan::Link& link : plan_.blocks[b].before)
                    starts[b] = std::max(starts[b], starts[link.block] + link.lag);
    return starts;
}

bool ListSchedule::Take(Schedule schedule) {
    now_ = std::move(schedule);
    pushed_.assign(plan_.blocks.size(), 0);
    timesLast_.assign(plan_.blocks.size(), 0);
    for (const ProjectPlan::TightEnd& tight : plan_.tightEnds) MoveTightEnd(tight);
    if (PushLater(false)) return false;
    Measure();
    return true;
}

// Blocks come behind those that they wait for, whatever their keys are. Those that can't move, like a person's
// holidays, come before all others.
std::vector<int> ListSchedule::InOrder(std::vector<Time> keys) const {
    std::vector<int> order = plan_.order;
    if (placer_.IsBackward()) std::reverse(order.begin(), order.end());
    std::vector<std::pair<Time, int>> byKey;
    for (std::size_t i = 0; i < order.size(); ++i) {
        const int b = order[i];
        if (isFixed(plan_.blocks[b])) keys[b] = -ProjectPlan::never;
        for (const ProjectPlan::Link& link : placer_.LinksBefore(plan_.blocks[b]))
            if (link.orders) keys[b] = std::max(keys[b], keys[link.block]);
        if (!IsTied(b)) continue;
        const std::vector<int>& knot = plan_.knots[plan_.blocks[b].knot];
        if (b == (placer_.IsBackward() ? knot.front() : knot.back()))
            KeepTogether({&order[i] + 1 - knot.size(), knot.size()}, keys);
    }
    for (std::size_t i = 0; i < order.size(); ++i) byKey.push_back({keys[order[i]], int(i)});
    std::sort(byKey.begin(), byKey.end());
    std::vector<int> sorted;
    for (const auto& [key, place] : byKey) sorted.push_back(order[place]);
    return sorted;
}

// A knot comes when its first block should, in the order of its keys.
void ListSchedule::KeepTogether(std::span<int> knot, std::vector<Time>& keys) const {
    std::stable_sort(knot.begin(), knot.end(), [&](int a, int b) { return keys[a] < keys[b]; });
    Time together = keys[knot.front()];
    for (const int b : knot)
        for (const ProjectPlan::Link& link : placer_.LinksBefore(plan_.blocks[b]))
            if (link.orders && plan_.blocks[link.block].knot != plan_.blocks[b].knot)
                together = std::max(together, keys[link.block]);
    for (const int b : knot) keys[b] = together;
}

// What a parent holds may keep others from beginning until it is done, and a stock may not suffice until somebody gives
// to it: these are tried again then. A parent that holds something and waits for one that can't have it would never be
// done: so it begins only when nothing outside has to come first, or when there is no other way.
bool ListSchedule::PlaceAll(std::vector<int> order) {
    constexpr int asksAfter = 256;
    placer_.Clear();
    int tried = 0;
    bool isPatient = true;
    for (std::vector<int> waiting; !order.empty(); order.swap(waiting)) {
        waiting.clear();
        for (std::size_t i = 0; i < order.size();) {
            if (++tried % asksAfter == 0 && stops_()) return false;
            const std::span<const int> next = NextOf({&order[i], order.size() - i});
            const bool isPlaced = next.size() > 1 ? PlaceKnot(next, isPatient) : PlaceOne(next[0], isPatient);
            if (!isPlaced) waiting.insert(waiting.end(), next.begin(), next.end());
            i += next.size();
            isPatient = isPatient || isPlaced; // one way out is enough
        }
        const bool isStuck = waiting.size() == order.size();
        if (!waiting.empty() && (!MayWait() || (isStuck && !isPatient))) return false;
        isPatient = !isStuck;
    }
    return true;
}

// One block, or all that is tied to it.
std::span<const int> ListSchedule::NextOf(std::span<const int> order) const {
    std::size_t count = 1;
    while (IsTied(order[0]) && count < order.size() && plan_.blocks[order[count]].knot == plan_.blocks[order[0]].knot)
        ++count;
    return order.first(count);
}

// As early as they can all follow each other in time: in the order of their keys, or else in any. Where they hardly
// ever can, whoever comes too early stays there.
bool ListSchedule::PlaceKnot(std::span<const int> knot, bool isPatient) {
    constexpr int mostRounds = 100, patience = 10; // with an order
    std::vector<int> order(knot.begin(), knot.end());
    std::vector<Time> pushed;
    for (const int b : knot) pushed.push_back(pushed_[b]);
    Dice dice; // the same orders each time: else others would have to move, too
    placer_.NoteChanges(true);
    const auto place = [&](int b) { return PlaceOne(b, isPatient); };
    bool isPlaced = true;
    for (int round = 1; isPlaced; ++round) {
        if (round % patience == 0) dice.Shuffle(order);
        isPlaced = std::all_of(order.begin(), order.end(), place);
        if (isPlaced && (placer_.IsBackward() || round == mostRounds || !PushInside(knot))) break;
        placer_.Unplace(knot);
    }
    placer_.NoteChanges(false);
    for (std::size_t i = 0; i < knot.size(); ++i) pushed_[knot[i]] = pushed[i];
    return isPlaced;
}

// True: some block has to begin later than it did, for others in the knot.
bool ListSchedule::PushInside(std::span<const int> knot) {
    const int number = plan_.blocks[knot[0]].knot;
    bool isPushed = false;
    for (const ProjectPlan::TightEnd* tight : tightEnds_[number]) isPushed |= MoveTightEnd(*tight) >= 0;
    for (const int b : knot)
        for (const ProjectPlan::Link& link : plan_.blocks[b].after)
            if (plan_.blocks[link.block].knot == number) isPushed |= PushBehind(b, link);
    return isPushed;
}

bool ListSchedule::IsReady(int b, bool isPatient) const {
    if (!MayWait()) return true;
    const auto isPlaced = [this](int other) { return now_.starts[other] != ProjectPlan::never; };
    for (const ProjectPlan::Link& link : placer_.LinksBefore(plan_.blocks[b]))
        if (link.orders && !isPlaced(link.block)) return false;
    for (const int hold : placer_.Opening(plan_.blocks[b])) {
        const std::vector<int>& first = placer_.IsBackward() ? plan_.holds[hold].after : plan_.holds[hold].before;
        if (isPatient && !std::all_of(first.begin(), first.end(), isPlaced)) return false;
    }
    return true;
}

// ---- what the list couldn't see

// Where a parent begins with some of its sub-jobs, one of these comes before all others in it: else those that have to
// be done soon would wait for it. True: the order has changed.
bool ListSchedule::LetFirstBegin(std::vector<Time>& keys) const {
    bool isChanged = false;
    for (const ProjectPlan::TightEnd& tight : plan_.tightEnds) {
        if (tight.isFinish) continue;
        const auto [first, start] = FindFirst(tight);
        Time soonest = keys[first];
        for (const ProjectPlan::Link& link : plan_.blocks[tight.end.block].after)
            if (link.orders && now_.starts[link.block] < start) soonest = std::min(soonest, keys[link.block] - 1);
        isChanged |= soonest < keys[first];
        keys[first] = soonest;
    }
    return isChanged;
}

// The block of the sub-jobs that the parent begins with, and when they do.
std::pair<int, ListSchedule::Time> ListSchedule::FindFirst(const ProjectPlan::TightEnd& tight) const {
    std::pair first{-1, ProjectPlan::never};
    for (const auto& [b, delay] : tight.moments)
        if (const Time start = now_.starts[b] + delay; start < first.second) first = {b, start};
    return first;
}

// Whoever was to end with its parent, and became late by that, goes back to where it was: then another one does. True:
// there is one.
bool ListSchedule::ExcuseLate(std::vector<Time>& keys) {
    constexpr int excused = 1000;
    bool isExcused = false;
    for (const ProjectPlan::TightEnd& tight : plan_.tightEnds)
        for (const auto& [b, delay] : tight.moments) {
            if (plan_.blocks[b].knot >= 0) continue; // that would take too many rounds
            const Time latest = plan_.blocks[b].latest;
            if (timesLast_[b] == 0 || timesLast_[b] >= excused || now_.starts[b] <= latest) continue;
            timesLast_[b] = excused;
            pushed_[b] = 0;
            keys[b] = latest;
            isExcused = true;
        }
    return isExcused;
}

// Whoever has to end with its parent comes behind the others in it: else it could keep them from ending by then, and
// have to wait for them again and again.
void ListSchedule::MoveTightEnds(std::vector<Time>& keys) {
    for (const ProjectPlan::TightEnd& tight : plan_.tightEnds) {
        const int pushed = MoveTightEnd(tight);
        if (pushed < 0 || !tight.isFinish) continue;
        for (const ProjectPlan::Link& link : plan_.blocks[tight.end.block].before)
            if (link.orders && link.block != pushed) keys[pushed] = std::max(keys[pushed], keys[link.block] + 1);
    }
}

// An end of a parent that is an end of its sub-jobs goes where theirs are. Answers a block that has to begin later for
// that; -1: none.
int ListSchedule::MoveTightEnd(const ProjectPlan::TightEnd& tight) {
    return tight.isFinish ? DelayLast(tight) : DelayStart(tight);
}

int ListSchedule::DelayStart(const ProjectPlan::TightEnd& tight) {
    const int parent = tight.end.block;
    const Time start = FindFirst(tight).second - tight.end.delay;
    if (start <= now_.starts[parent]) return -1;
    const ProjectPlan::Block& block = plan_.blocks[parent];
    const bool isFree = block.people.empty() && block.crews.empty() && block.stocks.empty();
    (isFree ? now_.starts : pushed_)[parent] = start;
    return isFree ? -1 : parent;
}

// One of the sub-jobs ends with its parent: the last one, or one that may still end by then. If the parent ends later
// for that, again and again, it had better be another one.
int ListSchedule::DelayLast(const ProjectPlan::TightEnd& tight) {
    constexpr int patience = 4;
    const Time end = now_.starts[tight.end.block] + tight.end.delay;
    // Whether it is late then, how often that has been in vain, and how much later it is.
    std::tuple least{true, std::numeric_limits<int>::max(), ProjectPlan::never};
    int last = -1;
    for (const auto& [b, delay] : tight.moments) {
        const Time missing = end - now_.starts[b] - delay - now_.stretches[b];
        if (missing <= 0) return -1;
        const std::tuple wait{now_.starts[b] + missing > plan_.blocks[b].latest, timesLast_[b] / patience, missing};
        if (wait >= least) continue;
        least = wait;
        last = b;
    }
    ++timesLast_[last];
    pushed_[last] = std::max(pushed_[last], now_.starts[last] + std::get<2>(least));
    return last;
}

// Who is pushed by a block again and again, as it takes something that both need, comes behind it.
void ListSchedule::PutBehind(std::vector<Time>& keys) {
    for (std::size_t b = 0; b < plan_.blocks.size(); ++b)
        for (const ProjectPlan::Link& link : plan_.blocks[b].after)
            if (!link.orders && PushBehind(int(b), link)) keys[link.block] = std::max(keys[link.block], keys[b] + 1);
}

// True: some block has to begin later than it did.
bool ListSchedule::PushLater(bool ties) {
    for (std::size_t b = 0; b < plan_.blocks.size(); ++b)
        for (const ProjectPlan::Link& link : plan_.blocks[b].after) PushBehind(int(b), link);
    bool isPushed = false;
    for (std::size_t b = 0; b < plan_.blocks.size(); ++b) {
        if (pushed_[b] <= now_.starts[b]) continue;
        isPushed = true;
        const int knot = plan_.blocks[b].knot;
        if (!ties || knot < 0 || isTied_[knot]) continue;
        isTied_[knot] = true;
        for (const int tied : plan_.knots[knot]) pushed_[tied] = 0;
    }
    return isPushed;
}

// True: what has to wait for the block came too early.
bool ListSchedule::PushBehind(int b, const ProjectPlan::Link& link) {
    const Time start = now_.starts[b] + link.lag + (link.fromEnd ? now_.stretches[b] : 0) -
                       (link.toEnd ? now_.stretches[link.block] : 0);
    if (now_.starts[link.block] >= start) return false;
    pushed_[link.block] = std::max(pushed_[link.block], start);
    return true;
}

void ListSchedule::Measure() {
    now_.lateness = now_.length = now_.excess = 0;
    now_.loss = 0;
    for (const ProjectPlan::Loss& loss : plan_.losses)
        now_.loss += loss.weight * double(std::max<Time>(0, now_.starts[loss.block] - plan_.blocks[loss.block].wanted));
    for (std::size_t b = 0; b < plan_.blocks.size(); ++b) {
        now_.lateness += std::max<Time>(0, now_.starts[b] - plan_.blocks[b].latest);
        const Time end = now_.starts[b] + plan_.blocks[b].length + now_.stretches[b];
        now_.length = std::max(now_.length, end);
        now_.excess += std::clamp<Time>(end - placer_.Aim(), 0, plan_.blocks[b].length);
    }
}
