/*
 * Builds schedules one task at a time, in layers by the number of tasks placed. A step waits in
 * the open list of its layer until choose rebuilds its beginning and keep adds that to begun,
 * unless it is covered. From there expand tries further tasks, and add puts what is cheap enough
 * into the next layer's open list, or hands a full plan to complete, which lowers the limit for
 * all that follows. beginRound comes before run; when the work is used up, run stops, and placed,
 * position and untried hold where it was.
 */
#include "interval/solver/smallplans/CheapSchedules.h"
#include <algorithm>
#include <bit>

namespace interval {

static constexpr int stepsPerState = 40;
// Two scales meet here: limit, spent and atLeast are in fractions, but cost, dropped and the cost
// of a step are in whole units. One has to be converted before they are compared.
static constexpr Value impossible = TimePrices::impossible, fractions = TimePrices::fractions;

CheapSchedules::CheapSchedules(const SmallPlan& plan, const TimePrices& prices, const Refusals& refusals)
    : plan(plan), prices(prices), rules(plan, refusals), rest(plan, prices, rules), before(plan.size()) {
    rests.resize(plan.length);
    // A positive lag between two starts makes the first strictly earlier, so it has to be placed
    // before the second. With a lag of 0 they may start together, and either may come first.
    for (int first = 0; first < plan.size(); ++first)
        for (int second = 0; second < plan.size(); ++second)
            if (plan.lags[SmallPlan::startOf(first)][SmallPlan::startOf(second)] > 0)
                before[second] |= Beginning::Set{1} << first;
    begin();
}

// ---- rounds

void CheapSchedules::begin() {
    beginLayers();
    cost = SmallPlan::impossible;
}

bool CheapSchedules::makeRoom() {
    // What was dropped matters only if it could cost as little as the limit. And the limit must
    // have sunk since the first layer was filled, so that fewer states compete for the same room.
    if (dropped > limit / fractions || limit == firstLimit) return false;
    beginLayers();
    return true;
}

void CheapSchedules::beginLayers() {
    layers.assign(plan.size(), Layer(rules));
    dropped = SmallPlan::impossible;
    untried = 0;
}

void CheapSchedules::beginRound(Value most, std::size_t widest, bool arePricesNew) {
    limit = most * fractions;
    width = widest;
    placed = 0;
    if (arePricesNew) layersPriced = stepsPriced = 0;
    Beginnings::List& none = layers[0].begun;
    position = none.size();
    // The empty beginning is expanded only in the round that adds it, as position is past it later
    // on. Its windows fit the limit of that round; a lower limit narrows them only after
    // beginLayers.
    if (none.size() > 0) return;
    firstLimit = limit;
    if (findFirst()) none.add(here);
}

// False: no schedule is so cheap.
bool CheapSchedules::findFirst() {
    const std::vector<SmallPlan::Window> windows = prices.cheapWindows(limit / fractions);
    if (std::any_of(windows.begin(), windows.end(), [](const auto& window) { return window.first > window.last; }))
        return false;
    here = rules.begin(windows);
    here.head.spent = prices.ofRules();
    return true;
}

bool CheapSchedules::run(long& work) {
    // This overwrites here, so it has to be finished before any state is expanded. When a paused
    // run goes on after that, it does nothing.
    if (!priceAnew(work)) return false;
    for (;;) {
        Layer& layer = layers[placed];
        // keep may refuse a state, so this counts what was added, not what was tried.
        while (layer.begun.size() < until && !layer.open.empty()) {
            if (work <= 0) return false;
            choose(work);
        }
        if (layer.begun.size() == mostStates) dropOthers();
        for (; position < layer.begun.size(); ++position) {
            if (work <= 0) return false;
            if (layer.begun[position].step.atLeast <= limit && !expand(position, work)) return false;
        }
        // There is no layer for full plans: from the last one, with one task undone, they go
        // straight to complete.
        if (++placed == plan.size()) return true;
        beginLayer();
    }
}

void CheapSchedules::beginLayer() {
    auto& [open, begun, known, knownInSteps] = layers[placed];
    std::erase_if(open, [this](const Step& step) { return step.atLeast > limit; });
    inOrder = 0;
    position = begun.size();
    // With 29,990 states begun, a width of 50 and 100 open steps, only 10 more are let in, as
    // mostStates is 30,000.
    until = std::min(position + std::min(width, open.size()), mostStates);
    begun.reserve(until);
}

// From where to go on in this layer: the best ones first.
void CheapSchedules::choose(long& work) {
    std::vector<Step>& open = layers[placed].open;
    if (inOrder == 0) sortBest(work);
    --inOrder;
    // An open step holds no state, only the number of the beginning before it. So begun may grow,
    // but its entries must keep their numbers.
    layers[placed - 1].begun.read(open.back().from, here);
    place(here, open.back());
    keep(here);
    open.pop_back();
    work -= stepsPerState;
}

// Who covers another one costs no more: so it comes first.
void CheapSchedules::sortBest(long& work) {
    constexpr std::size_t atOnce = 2000, stepsInWork = 8;
    std::vector<Step>& open = layers[placed].open;
    const auto isWorse = [](const Step& a, const Step& b) { return b < a; };
    inOrder = std::min(open.size(), atOnce);
    const auto best = open.end() - static_cast<std::ptrdiff_t>(inOrder);
    // Only the best 2,000 are moved to the end and sorted, the best one last, where choose takes
    // it off cheaply. The others stay unsorted until these are used up.
    std::nth_element(open.begin(), best, open.end(), isWorse);
    std::sort(best, open.end(), isWorse);
    work -= static_cast<long>(open.size() / stepsInWork);
}

void CheapSchedules::dropOthers() {
    // Costs are whole, so a step that costs at least 12.3 units counts as 13.
    for (const Step& step : layers[placed].open) dropped = std::min(dropped, ceilOf(step.atLeast, fractions));
    layers[placed].open.clear();
}

// Unless it is covered.
void CheapSchedules::keep(const Beginning& beginning) {
    Beginnings::List& begun = layers[placed].begun;
    Frontier& known = layers[placed].known[beginning.head.undone];
    const std::vector<Times>& room = rules.roomOf(beginning);
    const Value own = beginning.head.step.cost;
    if (known.anyOf(own, room, [&](int other) { return begun.covers(other, beginning); })) return;
    if (leastInSteps && isDearInSteps(beginning)) return;
    // The room is asked for again, since isDearInSteps asks for it in whole steps and both answers
    // come by reference. The number is the one that begun gives to the state on the next line, so
    // the two belong together.
    known.add(own, rules.roomOf(beginning), static_cast<int>(begun.size()));
    begun.add(beginning);
}

// Another beginning leaves as much room in whole steps, and costs less by more than what moments can make up for: if
// the cheapest schedules came from this one, there would be cheaper ones in whole steps.
bool CheapSchedules::isDearInSteps(const Beginning& beginning) {
    // Say the limit is 103 and no schedule in whole steps costs less than 100: then this is 4. If
    // this state led to a schedule for 103, one that is cheaper by 4 would lead to one for 99 in
    // whole steps, which can't be.
    const Value cheaperBy = limit / fractions - *leastInSteps + 1, own = beginning.head.step.cost;
    const Beginnings::List& begun = layers[placed].begun;
    Frontier& known = layers[placed].knownInSteps[beginning.head.undone];
    const std::vector<Times>& room = rules.roomOf(beginning, true);
    const auto isCheaper = [&](int other) { return begun.covers(other, beginning, cheaperBy); };
    if (known.anyOf(own - cheaperBy, room, isCheaper)) return true;
    known.add(own, room, static_cast<int>(begun.size()));
    return false;
}

// What was known to cost so much still does, even where the new prices tell less. False: paused.
bool CheapSchedules::priceAnew(long& work) {
    // Layers go upwards, because what a state has spent builds on its predecessor in the layer
    // before, which must have its new prices by then.
    for (; layersPriced < layers.size(); ++layersPriced, stepsPriced = 0) {
        auto& [open, begun, known, knownInSteps] = layers[layersPriced];
        for (; stepsPriced < open.size(); ++stepsPriced) {
            if (work <= 0) return false;
            Step& step = open[stepsPriced];
            if (step.atLeast > limit) continue; // this round drops it
            layers[layersPriced - 1].begun.read(step.from, here);
            place(here, step);
            // Old and new prices both give a true lower bound, so the higher one holds.
            step.atLeast = std::max(step.atLeast, rest.leastOf(here));
            work -= stepsPerState;
        }
        for (std::size_t i = 0; i < begun.size(); ++i)
            begun[i].spent = layersPriced == 0
                                 ? prices.ofRules()
                                 : spentBy(layers[layersPriced - 1].begun[begun[i].step.from], begun[i].step);
    }
    return true;
}

std::size_t CheapSchedules::left() const {
    std::ptrdiff_t sum = 0;
    for (const auto& [open, begun, known, knownInSteps] : layers)
        sum += std::count_if(open.begin(), open.end(), [this](const Step& step) { return step.atLeast <= limit; });
    return static_cast<std::size_t>(sum);
}

Value CheapSchedules::leftOut() const {
    Value least = impossible;
    for (const Layer& layer : layers)
        for (const Step& step : layer.open) least = std::min(least, step.atLeast);
    // Steps that were discarded for costing more than the limit aren't counted here.
    return std::min(dropped, least == impossible ? SmallPlan::impossible : ceilOf(least, fractions));
}

// ---- one task more

// False: paused. One task may have thousands of starts.
bool CheapSchedules::expand(std::size_t number, long& work) {
    if (untried == 0) lookAt(number, work);
    for (; untried != 0; untried &= untried - 1) {
        if (work <= 0) return false;
        const int task = std::countr_zero(untried);
        // Some task that must start earlier is still undone.
        if ((before[task] & here.head.undone) != 0) continue;
        for (int way = 0; way < static_cast<int>(plan.tasks[task].ways.size()); ++way)
            tryStarts(
                {0, 0, static_cast<int>(number), static_cast<std::int16_t>(task), static_cast<std::int16_t>(way), 0},
                work);
    }
    return true;
}

void CheapSchedules::lookAt(std::size_t number, long& work) {
    layers[placed].begun.read(number, here);
    rest.look(here, view);
    // Only the times asked for are cleared, not the whole length of the plan. It has to happen
    // before latestStart, which fills in rests for the new state.
    for (const int start : asked) rests[start].reset();
    asked.clear();
    latestNext = latestStart(work);
    untried = here.head.undone;
}

void CheapSchedules::tryStarts(Step step, long& work) {
    const auto& [crew, duration, costs, teams, bends] = plan.tasks[step.task].ways[step.way];
    int earliest = rest.earliestStart(here, view, step.task, crew), latest = latestNext;
    if (plan.tasks[step.task].isOpen) {
        // The finish has a window of its own: if it may lie from 20 to 30 and the task takes 8, it
        // can start from 12 to 22.
        const auto [first, last] = here.windows[SmallPlan::finishOf(step.task)];
        earliest = std::max(earliest, first - duration);
        latest = std::min(latest, last - duration);
    }
    const int soonest = std::max(earliest, here.head.last());
    if (soonest > latest) return;
    const int useful = rules.latestUseful(here, step.task, step.way);
    Value lowest = SmallPlan::impossible; // of earlier starts that leave as much room to others
    const auto forgetThem = [&](int start) {
        if (rules.isWorthWaiting(here, step.task, step.way, start)) lowest = SmallPlan::impossible;
    };
    for (int start = std::max(earliest, useful); start < here.head.last(); ++start) {
        forgetThem(start);
        lowest = std::min(lowest, costs[start]);
    }
    if (lowest != SmallPlan::impossible) ++lowest; // who starts earlier for the same comes another way
    // A later start has to be cheaper than the useful ones before it. If all are useful, none is
    // worth waiting for and they cost 7, 5, 5 and 4, the second 5 is passed over.
    for (int start = soonest; start <= latest; ++start) {
        forgetThem(start);
        if (costs[start] >= lowest) continue;
        if (start >= useful) lowest = costs[start];
        if (start == here.head.last() && step.task < here.head.step.task) continue; // the two come in order, too
        const Rest& all = restAt(start, work);
        // The least price of this task is replaced by its real one here. With a sum of 90, a least
        // price of 12 and a real one of 25 it makes 103, too much for a limit of 100. This spares
        // add the dearer work of placing it.
        if (all.sum - all.least[step.task] + prices.of(step.task, step.way, start) > limit) continue;
        step.start = static_cast<std::int16_t>(start);
        step.cost = here.head.step.cost + costs[start];
        add(step, work);
    }
    work -= 1 + (latest - earliest) / 16;
}

const CheapSchedules::Rest& CheapSchedules::restAt(int time, long& work) {
    // The reference stays good until lookAt goes to another state, as rests keeps its size after
    // the constructor.
    std::optional<Rest>& found = rests[time];
    if (!found) {
        found = rest.from(here, view, time);
        asked.push_back(time);
        work -= stepsPerState;
    }
    return *found;
}

// Of the next task: if none starts by then, some of them come too late, or all together cost too much.
int CheapSchedules::latestStart(long& work) {
    int cheap = here.head.last(), dear = plan.length;
    for (Beginning::Set left = here.head.undone; left != 0; left &= left - 1)
        dear = std::min(dear, here.windows[SmallPlan::startOf(std::countr_zero(left))].last + 1);
    // Halves the gap between a start taken as cheap enough and one that is too late, which relies
    // on the sum not falling as time goes on. If nothing later is cheap enough, the start of the
    // last task comes back.
    while (dear - cheap > 1) {
        const int middle = (cheap + dear) / 2;
        (restAt(middle, work).sum <= limit ? cheap : dear) = middle;
    }
    return cheap;
}

void CheapSchedules::add(Step step, long& work) {
    constexpr std::size_t most = 200'000;
    work -= stepsPerState;
    next = here;
    if (!place(next, step)) return;
    if (next.head.undone == 0) return complete(next);
    step.atLeast = rest.leastOf(next);
    if (step.atLeast > limit) return;
    std::vector<Step>& open = layers[placed + 1].open;
    // A full list takes no more, even if the new step is better than some in it; its cost is only
    // noted in dropped.
    if (open.size() < most)
        open.push_back(step);
    else
        dropped = std::min(dropped, ceilOf(step.atLeast, fractions));
}

// False: it can't be.
bool CheapSchedules::place(Beginning& beginning, const Step& step) const {
    // This needs the cost of the step before, so it comes before the new step is placed.
    beginning.head.spent = spentBy(beginning.head, step);
    return rules.place(beginning, step);
}

Value CheapSchedules::spentBy(const Beginning::Head& before, const Step& step) const {
    return before.spent + (step.cost - before.step.cost) * fractions + prices.ofRules(step.task, step.way, step.start);
}

// Only the ends are still open.
void CheapSchedules::complete(const Beginning& last) {
    Value sum = last.head.step.cost;
    for (int end = 0; end < static_cast<int>(plan.ends.size()); ++end) {
        const auto [first, latest] = rest.roomOf(last, end);
        sum += std::max(plan.ends[end].early[first], plan.ends[end].late[latest]);
    }
    if (sum >= cost) return;
    cost = sum;
    // From now on only strictly cheaper schedules count, even for the starts still to be tried in
    // the present loop.
    limit = std::min(limit, (cost - 1) * fractions);
    starts.resize(plan.size());
    std::vector<Step> steps(plan.size());
    steps.back() = last.head.step;
    // Follows the numbers back: with three tasks, the last step is at hand, the second comes from
    // layer 2 and the first from layer 1. Layer 0 holds no task.
    for (int left = placed; left > 0; --left) steps[left - 1] = layers[left].begun[steps[left].from].step;
    for (const Step& step : steps) starts[step.task] = step.start;
    // The ways in the steps aren't final, because people who can stand in for each other may have
    // changed places. waysOf places all steps again to tell who has which task.
    ways = rules.waysOf(steps);
}

} // namespace interval
