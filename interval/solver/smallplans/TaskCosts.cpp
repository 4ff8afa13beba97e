/*
 * Splits an objective into costs that hang on single tasks, and tells what these are for a task, a
 * team and a duration at each start. The constructor reads orders and clauses, ties sides to the
 * times of tasks and finds dates and phases. Then `add` puts summands in the place of sums until a
 * task takes them or their bound joins the constant. From the parts of a task, `of` makes a curve
 * of rising and falling lines, a least value and steps, which can be asked without the core.
 */
#include "interval/solver/smallplans/TaskCosts.h"
#include "interval/solver/core/Sum.h"
#include "interval/solver/smallplans/SmallPlan.h"
#include "interval/solver/statements/Largest.h"
#include <algorithm>
#include <numeric>
#include <set>

namespace interval {

static constexpr Value farAway = Value{1} << 32, largestCost = Value{1} << 60; // a few of these add up

std::vector<Precedence> ordersInSums(const Core& core) {
    constexpr std::size_t longest = 3;
    constexpr Value tooFar = Value{1} << 50;
    std::vector<Precedence> all;
    for (const auto& statement : core.statements()) {
        const auto* sum = dynamic_cast<const Sum*>(statement.get());
        if (!sum || sum->summands().size() != longest || (sum->onlyIf().exists() && !core.isTrue(sum->onlyIf())))
            continue;
        const std::vector<SidePart>& parts = sum->summands();
        for (std::size_t i = 0; i < longest; ++i) {
            const auto& [factor, between] = parts[i];
            const SidePart &first = parts[(i + 1) % longest], &second = parts[(i + 2) % longest];
            // Dividing the limit by the factor keeps the product below from overflowing.
            if (first.factor != second.factor || std::abs(core.bound(between)) > tooFar / factor) continue;
            // What the third one is at least keeps the two others apart. From start + duration -
            // finish <= 0 and a duration of at least 5 follows start + 5 <= finish. With other
            // factors the lag is rounded up, as times are whole: 7 / 3 gives 3.
            const Value lag = ceilOf(factor * core.bound(between) - sum->upperLimit(), first.factor);
            if (std::abs(lag) > tooFar) continue;
            // The same order twice, once as seen from each end, since `before` is looked up by the
            // side that is limited.
            all.push_back({first.side, opposite(second.side), lag, noLiteral});
            all.push_back({second.side, opposite(first.side), lag, noLiteral});
        }
    }
    return all;
}

TaskCosts::TaskCosts(const Core& core, const std::vector<SidePart>& objective, const std::vector<Work>& works,
                     std::size_t ends)
    : core(core), works(works), taskCount(static_cast<int>(works.size() - ends)), parts(works.size()) {
    // The order matters: `followTimes` needs the orders, `findDates` and `findExtremes` need the
    // sides that `followTimes` tied to tasks, and `isLength` and `add` need all of these.
    readRules();
    followTimes();
    findDates();
    findExtremes();
    isOnlyLength = objective.size() == 1 && isLength(objective[0].side);
    for (const SidePart& goal : objective) add(goal);
}

void TaskCosts::add(const SidePart& goal) {
    if (core.fixed(variableOf(goal.side)) && isLength(goal.side)) { // orders tell it
        itsConstant += goal.factor * core.bound(goal.side);
        return;
    }
    // For each goal anew: a variable is replaced by its sum at most once, so that sums which
    // define each other don't lead round in a circle.
    isExpanded.assign(core.variableCount(), false);
    std::vector<SidePart> open;
    const bool isEnd = !linksTo(goal.side).empty() && !isLength(goal.side); // and no sum, though some may limit it
    if (isEnd || !(expand(goal, open, true) || expandTwin(goal, open))) open.push_back(goal);
    joinParts(open);
    while (!open.empty()) {
        const SidePart next = open.back();
        open.pop_back();
        const Value low = core.bound(next.side), high = -core.bound(opposite(next.side));
        // Factor times distance has to stay below 2^60. A side that gets no farther than 2^20 from
        // 0 may have a factor below 2^40. Once this fails, the objective is given up as a whole,
        // and `tasksThatCost` answers 0.
        const Value farthest = std::min(std::max({-low, high, Value{1}}), farAway);
        isBounded = isBounded && low > -farAway && next.factor < largestCost / farthest;
        if (!isBounded) return;
        addWantedLate(next.side);
        // First a task is asked, then a sum. What neither explains still costs its bound at least,
        // so the total remains a lower bound.
        if (!attribute(next) && !expand(next, open)) itsConstant += next.factor * core.bound(next.side);
    }
}

// At least the distance from one time to another, as that of a phase. Times of its tasks say less of it.
bool TaskCosts::isLength(Side side) const {
    const auto isOpenTime = [&](Side time) { return !core.fixed(variableOf(time)) && isDate[variableOf(time)]; };
    return exact[side].work < 0 && extremes[variableOf(side)].which == Extreme::none &&
           std::any_of(core.statements().begin(), core.statements().end(), [&](const auto& statement) {
               const auto* sum = dynamic_cast<const Sum*>(statement.get());
               if (!sum || sum->onlyIf().exists() || sum->summands().size() != 3) return false;
               int rising = 0, falling = 0;
               // The sum has to read later time - earlier time - length <= limit, with factors of
               // 1: one time on its low side, one on its high side, and the length itself on the
               // opposite side.
               for (const auto& [factor, part] : sum->summands()) {
                   if (factor != 1) return false;
                   if (part == opposite(side)) continue;
                   if (!isOpenTime(part)) return false;
                   ++(part == lowSide(variableOf(part)) ? rising : falling);
               }
               return rising == 1 && falling == 1;
           });
}

int TaskCosts::tasksThatCost() const {
    if (!isBounded) return 0;
    return static_cast<int>(std::count_if(parts.begin(), parts.end(), [](const auto& own) { return !own.empty(); }));
}

// ---- what the times of a task say of other variables

void TaskCosts::readRules() {
    before.resize(2 * core.variableCount());
    std::vector<char> isTime(core.variableCount()); // no later than another one; a cost has no such limit
    for (const Precedence& order : core.precedences()) {
        if (order.condition.exists()) continue;
        before[order.to].push_back({order.from, order.lag});
        if (order.to == highSide(variableOf(order.to))) isTime[variableOf(order.to)] = true;
    }
    const std::vector<Precedence> sums = ordersInSums(core);
    for (const Precedence& order : sums) { // what limits a start may be only how long its task takes at most
        const auto isLongest = [&](const auto& limit) { return limit.first == order.to; };
        const auto& limits = before[order.from];
        if (std::any_of(limits.begin(), limits.end(), isLongest)) isTime[variableOf(order.from)] = true;
    }
    // These join only after the loop above has marked the times. It looks for orders in `before`,
    // and would otherwise find the ones that come from the sums themselves.
    for (const Precedence& order : sums)
        if (isTime[variableOf(order.from)] && isTime[variableOf(order.to)])
            before[order.to].push_back({order.from, order.lag});
    clauses.resize(2 * core.variableCount());
    // A clause is listed under each side that it may raise. A literal that the present bounds
    // already fulfil raises nothing.
    for (const Clauses::Place place : core.clauses().all())
        for (const Literal l : core.clauses()[place])
            if (core.clauses()[place].permanent && l.bound > core.bound(l.side)) clauses[l.side].push_back(place);
}

// Its start, finish and duration, and all else that lies at a fixed distance.
void TaskCosts::followTimes() {
    exact.resize(2 * core.variableCount());
    std::vector<Side> reached;
    // A term is its side plus an offset, so the side is the time less the offset, and the opposite
    // side is the negative of that. A link thus says: side = time + shift if it rises, or shift -
    // time if it falls.
    const auto begin = [&](int work, Term term, Time time) {
        exact[term.side] = {work, time, true, -term.offset};
        exact[opposite(term.side)] = {work, time, false, term.offset};
        reached.insert(reached.end(), {term.side, opposite(term.side)});
    };
    for (int work = 0; work < static_cast<int>(works.size()); ++work) {
        begin(work, works[work].start, Time::start);
        if (!works[work].isOpen()) continue;
        begin(work, works[work].finish, Time::finish);
        if (!core.fixed(works[work].duration)) begin(work, works[work].duration, Time::duration);
    }
    while (!reached.empty()) {
        const Side side = reached.back();
        reached.pop_back();
        // Two orders that meet make an equation. With d + 3 <= f and f - 3 <= d, d is f - 3, so
        // its shift is 3 less than that of f. A side that already belongs to a task keeps it.
        for (const auto& [other, lag] : before[side]) { // other + lag <= side
            if (exact[other].work >= 0 || variableOf(other) == 0) continue;
            const bool isExact = std::any_of(before[other].begin(), before[other].end(), [&](const auto& back) {
                return back.first == side && back.second == -lag;
            });
            if (!isExact) continue;
            exact[other] = exact[side];
            exact[other].shift -= lag;
            reached.push_back(other);
        }
    }
}

// All that comes before or after a start or a finish. What only a sum ties to them may be how far they lie apart.
void TaskCosts::findDates() {
    isDate.resize(core.variableCount());
    for (Variable x = 1; x < core.variableCount(); ++x)
        isDate[x] = exact[lowSide(x)].work >= 0 && exact[lowSide(x)].time != Time::duration;
    // An order with a date at one end makes the other end a date, too. This is repeated until
    // nothing changes, as the orders come in no particular sequence.
    for (bool changed = true; std::exchange(changed, false);)
        for (const Precedence& order : core.precedences()) {
            const Variable first = variableOf(order.from), second = variableOf(order.to);
            if (order.condition.exists() || first == 0 || second == 0 || isDate[first] == isDate[second]) continue;
            isDate[first] = isDate[second] = changed = true;
        }
}

// The first start or the last finish of a phase, and of a phase of phases. The first finish and the last start of tasks
// that may take longer are no such times: what the other end of a task says of them isn't exact.
void TaskCosts::findExtremes() {
    extremes.resize(core.variableCount());
    isLargest.resize(core.variableCount());
    // Repeated, since a phase of phases can only be recognised after the phases in it.
    for (bool changed = true; std::exchange(changed, false);)
        for (const auto& statement : core.statements()) {
            const auto* largest = dynamic_cast<const Largest*>(statement.get());
            if (!largest) continue;
            const Variable x = variableOf(largest->result().side);
            isLargest[x] = true;
            // The largest of some low sides is the last time. The largest of some high sides is
            // the first one: of -4 and -7 it is -4, which stands for 4.
            const bool isLast = largest->result().side == lowSide(x);
            Phase found{isLast ? Extreme::last : Extreme::first};
            const auto isTime = [&](const Term& term) {
                const Link& link = exact[term.side];
                const Phase& inner = extremes[variableOf(term.side)];
                const Value distance = term.offset - largest->result().offset;
                const bool isOfTask = link.work >= 0 && link.work < taskCount;
                // The greatest common divisor of the distances between the members' times and the
                // result. It stays 0 only if none of them is shifted, which a first start requires
                // below.
                found.unit = std::gcd(found.unit, isOfTask ? link.shift + distance : std::gcd(inner.unit, distance));
                // One bit for each task, so a task's number has to be below 32.
                found.tasks |= isOfTask ? std::uint32_t{1} << link.work : inner.tasks;
                if (!isOfTask) return inner.which == found.which;
                if (isLast && variableOf(term.side) == 0) return false; // no order ties it to a fixed finish
                const bool isOuter = link.time == (isLast ? Time::finish : Time::start);
                // For a last time the members have to rise with their tasks, for a first one to
                // fall. If the duration isn't open, start and finish lie at a fixed distance, and
                // either will do.
                return link.rises == isLast && (isOuter || !works[link.work].isOpen());
            };
            const std::vector<Term>& members = largest->members();
            if (extremes[x].which != Extreme::none || !std::all_of(members.begin(), members.end(), isTime)) continue;
            if (!isLast && found.unit != 0) continue;
            extremes[x] = found;
            changed = true;
        }
}

// Goes through all sides that this one is no less than, by how much. `visit` tells whether to go on from there.
template <class Visit>
void TaskCosts::goBack(Side from, const Visit& visit) const {
    // The lags add up on the way, so that `from` is at least `next` plus `lag`. A side that is
    // reached in several ways may be visited more than once, with other lags, but its own limits
    // are followed only once, which also ends circles of orders. From variable 0 it doesn't go on.
    std::vector<char> seen(before.size());
    std::vector<std::pair<Side, Value>> open{{from, 0}};
    while (!open.empty()) {
        const auto [next, lag] = open.back();
        open.pop_back();
        // Even at its highest, `next` would leave `from` below the bound that it already has.
        const bool saysNothing = lag - core.bound(opposite(next)) < core.bound(from); // however high that is
        if (saysNothing || !visit(next, lag) || std::exchange(seen[next], true) || variableOf(next) == 0) continue;
        for (const auto& [other, between] : before[next]) open.push_back({other, lag + between});
    }
}

// Over variables that belong to no task.
std::vector<TaskCosts::Link> TaskCosts::linksTo(Side side) const {
    // If a lateness is at least the finish less 20, it gets a link to the finish with a shift of
    // -20. The search stops at a side that belongs to a task. The same time may appear twice with
    // different shifts; `of` takes the higher one.
    std::vector<Link> links;
    goBack(side, [&](Side next, Value lag) {
        if (exact[next].work < 0) return true;
        links.push_back(exact[next]);
        links.back().shift += lag;
        return false;
    });
    return links;
}

// The first or last of some times, if the side follows from that; else its variable, if several tasks have a part in
// it.
void TaskCosts::addEnds(Side side, const std::vector<Link>& links) {
    std::vector<Variable> found;
    goBack(side, [&](Side next, Value) {
        if (exact[next].work >= 0) return false;
        if (extremes[variableOf(next)].which == Extreme::none) return true;
        found.push_back(variableOf(next));
        return false;
    });
    // The first link is only read if there is one, as `any_of` calls this for no element of an
    // empty list.
    const auto isOther = [&](const Link& link) { return link.work != links[0].work; };
    if ((found.empty() || isOnlyLength) && std::any_of(links.begin(), links.end(), isOther)) found = {variableOf(side)};
    for (const Variable x : found)
        if (core.kind(x) == Kind::integer && std::find(itsEnds.begin(), itsEnds.end(), x) == itsEnds.end())
            itsEnds.push_back(x);
}

// ---- jobs that need nobody

// What costs more the earlier it is, and is no cost itself.
void TaskCosts::addWantedLate(Side side) {
    const auto add = [&](Side next) {
        // A cost on the high side, which is the negative of the variable, falls as the variable
        // grows. It has to be a time that is still open and that neither a task nor a phase
        // explains.
        const Variable x = variableOf(next);
        if (next == highSide(x) && exact[next].work < 0 && core.kind(x) == Kind::integer && !core.fixed(x) &&
            core.low(x) >= 0 && !isWantedLate(x) && !isLargest[x]) // a distance isn't a time
            wantedLate.push_back(x);
    };
    if (exact[side].work >= 0) return;
    add(side);
    // One step back is enough here: sums are taken apart by `add`, which calls this again for each
    // summand.
    for (const auto& [next, lag] : before[side]) add(next);
}

bool TaskCosts::isWantedLate(Variable x) const {
    return std::find(wantedLate.begin(), wantedLate.end(), x) != wantedLate.end();
}

std::vector<Variable> TaskCosts::freeTimes() const {
    const auto isTied = [&](Variable x) {
        // A time is tied if it reaches two tasks, or another time that is wanted late. Both of its
        // sides are followed, as what limits it from above and from below counts alike.
        std::set<int> tasks; // with only one, the cost is that task's
        bool meetsOther = false;
        for (const Side side : {lowSide(x), highSide(x)})
            goBack(side, [&](Side next, Value) {
                const Variable other = variableOf(next);
                meetsOther = meetsOther || (other != x && isWantedLate(other));
                if (exact[next].work >= 0) tasks.insert(exact[next].work);
                return exact[next].work < 0 && !meetsOther;
            });
        return meetsOther || tasks.size() > 1;
    };
    std::vector<Variable> tied;
    std::copy_if(wantedLate.begin(), wantedLate.end(), std::back_inserter(tied), isTied);
    return tied;
}

// ---- the sum

// What is added and taken off again costs nothing: a phase's start may be written as its finish less its duration.
static void push(std::vector<SidePart>& open, SidePart summand) {
    // If 5 x are open and 3 of -x come, 2 x remain and nothing is added. Without this, both would
    // be bounded on their own, and their sum would seem cheaper than it can be.
    const auto isTakenOff = [&](const SidePart& other) { return other.side == opposite(summand.side); };
    const auto found = std::find_if(open.begin(), open.end(), isTakenOff);
    if (found != open.end()) {
        const Value both = std::min(found->factor, summand.factor);
        summand.factor -= both;
        found->factor -= both;
        if (found->factor == 0) open.erase(found);
    }
    if (summand.factor > 0) open.push_back(summand);
}

// A time may stand in the sum as its day and its hour, or a start as its finish less its duration: then it takes their
// place again.
void TaskCosts::joinParts(std::vector<SidePart>& open) {
    const auto factorOf = [&](Side side) {
        const auto found =
            std::find_if(open.begin(), open.end(), [side](const SidePart& part) { return part.side == side; });
        return found == open.end() ? 0 : found->factor;
    };
    for (const auto& [start, finish, duration, teams] : works) {
        // So often the sum holds a finish less its duration, which is a start. From 3 finish - 5
        // duration comes 3 start - 2 duration. Pushing the opposite sides takes the old summands
        // off, and the offsets of the three terms go to the constant.
        const Value often = std::min(factorOf(finish.side), factorOf(opposite(duration.side)));
        if (often == 0) continue;
        for (const Side side : {opposite(finish.side), duration.side, start.side}) push(open, {often, side});
        itsConstant += often * (start.offset + duration.offset - finish.offset);
    }
    for (const auto& statement : core.statements()) {
        const auto* sum = dynamic_cast<const Sum*>(statement.get());
        if (!sum || sum->onlyIf().exists() || sum->summands().size() != 3 || std::abs(sum->upperLimit()) > farAway)
            continue;
        const std::vector<SidePart>& parts = sum->summands(); // time - day - hour <= limit
        const auto isTime = [&](const SidePart& part) { return exact[part.side].work >= 0; };
        const auto time = std::find_if(parts.begin(), parts.end(), isTime);
        if (std::count_if(parts.begin(), parts.end(), isTime) != 1 || time->factor != 1) continue;
        // Begins at 2^28, so that its product with a limit of up to 2^32 stays within 2^60. With
        // time - 24 day - hour <= 0, costs of 48 day + 3 hour hold the time twice: 2 time + 1 hour
        // remain.
        Value often = largestCost / farAway;
        for (const SidePart& part : parts)
            if (&part != &*time) often = std::min(often, factorOf(opposite(part.side)) / part.factor);
        if (often == 0) continue;
        for (SidePart& part : open)
            for (const SidePart& own : parts)
                if (&own != &*time && part.side == opposite(own.side)) part.factor -= often * own.factor;
        std::erase_if(open, [](const SidePart& part) { return part.factor == 0; });
        push(open, {often, time->side});
        itsConstant -= often * sum->upperLimit();
    }
}

// In place of a variable what it adds up; of others than goals only if that tells more than their own bound.
bool TaskCosts::expand(const SidePart& summand, std::vector<SidePart>& open, bool isGoal) {
    const Sum* longest = nullptr;
    for (const auto& statement : core.statements()) {
        const auto* sum = dynamic_cast<const Sum*>(statement.get());
        if (!sum || sum->onlyIf().exists()) continue;
        const std::vector<SidePart>& all = sum->summands();
        bool isDefined = false, leadsBack = false, isKnown = true;
        // What the sum says of the variable at least. It is counted in 128 bits, as factors times
        // bounds may exceed 64.
        __int128 least = -sum->upperLimit();
        for (const auto& [factor, side] : all) {
            leadsBack = leadsBack || isExpanded[variableOf(side)];
            if (side == opposite(summand.side)) {
                isDefined = factor == 1;
                continue;
            }
            least += static_cast<__int128>(factor) * core.bound(side);
            isKnown = isKnown && !linksTo(side).empty();
        }
        // A sum has to hold the variable with a factor of 1 on the opposite side, and none that
        // was expanded before. For a summand that isn't the goal, either all of its parts must
        // lead to tasks, or the sum has to give at least the bound that is known anyway.
        if (!isDefined || leadsBack || (!isKnown && !isGoal && least < core.bound(summand.side))) continue;
        if (!longest || all.size() > longest->summands().size()) longest = sum;
    }
    if (!longest) return false;
    isExpanded[variableOf(summand.side)] = true;
    const auto isSmall = [most = largestCost / summand.factor](Value x) { return std::abs(x) <= most; };
    const std::vector<SidePart>& summands = longest->summands();
    isBounded =
        isBounded && isSmall(longest->upperLimit()) &&
        std::all_of(summands.begin(), summands.end(), [&](const SidePart& part) { return isSmall(part.factor); });
    // True although nothing was added: the summand is dealt with, and `isBounded` tells that the
    // costs are of no use.
    if (!isBounded) return true;
    itsConstant -= summand.factor * longest->upperLimit();
    for (const auto& [factor, side] : summands)
        if (side != opposite(summand.side)) push(open, {summand.factor * factor, side});
    return true;
}

// What is maximised is minimised as its negative.
bool TaskCosts::expandTwin(const SidePart& goal, std::vector<SidePart>& open) {
    // Two orders with opposite lags say that the goal is exactly its twin plus the lag, so the lag
    // is a constant cost.
    for (const auto& [twin, lag] : before[goal.side]) {
        const auto isBack = [&, lag = lag](const auto& back) { return back.first == goal.side && back.second == -lag; };
        if (std::none_of(before[twin].begin(), before[twin].end(), isBack)) continue;
        if (!expand({goal.factor, twin}, open, true)) continue;
        itsConstant += goal.factor * lag;
        return true;
    }
    return false;
}

// To the task whose times or team say most of it.
bool TaskCosts::attribute(const SidePart& summand) {
    const Side side = summand.side;
    const std::vector<Link> links = linksTo(side);
    // Points for each task: one for each team that alone raises the bound, one for each step, and
    // a million for each link. So a task whose times limit the side comes before one that merely
    // has steps. With no points at all, `add` has to try something else.
    std::vector<std::size_t> says(works.size());
    for (std::size_t i = 0; i < works.size(); ++i)
        for (const Team& team : works[i].teams) {
            says[i] += team.bounds[side] > core.bound(side);
            says[i] += stepsOf(static_cast<int>(i), team, team.low(works[i].duration), 0, side).size();
        }
    constexpr std::size_t moreThanSteps = 1'000'000;
    for (const Link& link : links) says[link.work] += moreThanSteps;
    addEnds(side, links);
    const auto most = std::max_element(says.begin(), says.end());
    if (most == says.end() || *most == 0) return false;
    const int work = static_cast<int>(most - says.begin());
    Part part{summand.factor, side, links};
    // A summand belongs to one task alone, else it would be paid twice. What other tasks say of it
    // is dropped, which can only make the costs lower.
    std::erase_if(part.links, [&](const Link& link) { return link.work != work; });
    parts[work].push_back(std::move(part));
    return true;
}

// Clauses whose other literals all fail while the task runs at certain times.
std::vector<CostCurve::Step> TaskCosts::stepsOf(int work, const Team& team, Value duration, Value stretch,
                                                Side side) const {
    // The duration may still differ by `stretch`. A step counts only if its literals on the
    // duration fail for the whole range, so the shortest is tested where they rise with it, and
    // the longest where they fall.
    const Value shortest = std::max(duration - stretch, team.low(works[work].duration));
    const Value longest = std::min(duration + stretch, team.high(works[work].duration));
    std::vector<CostCurve::Step> steps;
    if (exact[side].work >= 0) return steps; // where it can't lie is no cost
    for (const Clauses::Place place : clauses[side]) {
        CostCurve::Step step{};
        bool isKnown = true;
        for (const Literal l : core.clauses()[place]) {
            if (l.side == side) step.value = l.bound;
            if (l.side == side || team.makesFalse(l)) continue;
            const Literal fails = ~l;
            const Link& link = exact[fails.side];
            // A literal that hangs on something else, or that the team makes true, may save the
            // clause, and then no step is certain.
            isKnown = isKnown && link.work == work && !team.makesTrue(l);
            if (!isKnown) break;
            // With a cost of at least 50 unless the finish is at most 20, and a duration of 4, the
            // literal fails from a finish of 21 on. So the step begins at a start of 17.
            const Value later = link.time == Time::start ? 0 : duration;
            if (link.time == Time::duration)
                isKnown = (link.rises ? shortest : -longest) + link.shift >= fails.bound;
            else if (link.rises)
                step.first = std::max(step.first, fails.bound - link.shift - later);
            else
                step.last = std::min(step.last, link.shift - fails.bound - later);
        }
        if (isKnown && step.value > team.bounds[side]) steps.push_back(step);
    }
    return steps;
}

CostCurve TaskCosts::of(int work, const Team& team, Value duration, Value stretch) const {
    CostCurve curve;
    curve.stretches = stretch > 0;
    curve.earliest = team.low(works[work].start);
    curve.latest = team.high(works[work].start);
    for (const auto& [factor, side, links] : parts[work]) {
        CostCurve::Part part{factor, team.bounds[side], CostCurve::noWay, CostCurve::noWay,
                             stepsOf(work, team, duration, stretch, side)};
        for (const Link& link : links) {
            // Everything is written by the start, so a finish moves the line by the duration. Of
            // several lines with the same slope only the highest counts. A link to the duration
            // doesn't depend on the start and raises the least value.
            const Value later = link.time == Time::start ? 0 : duration;
            const Value shift = link.rises ? link.shift + later : link.shift - later;
            Value& line = link.time == Time::duration ? part.least : link.rises ? part.rising : part.falling;
            line = std::max(line, shift);
        }
        // Where a rising and a falling line cross between two moments, one of them gives way.
        if (part.rising > CostCurve::noWay && part.falling > CostCurve::noWay && (part.falling - part.rising) % 2 != 0)
            --part.rising;
        curve.parts.push_back(std::move(part));
    }
    return curve;
}

// Where costs that grow or fall with the duration begin to.
std::vector<Value> TaskCosts::bentDurations(int work, const Team& team) const {
    // With a bound of 10 and a shift of 4, costs grow with the duration from 6 on. Where they fall
    // with it, they reach the bound at shift less bound.
    std::vector<Value> result;
    for (const auto& [factor, side, links] : parts[work])
        for (const Link& link : links)
            if (link.time == Time::duration)
                result.push_back(link.rises ? team.bounds[side] - link.shift : link.shift - team.bounds[side]);
    return result;
}

bool TaskCosts::favours(int work, Time time, bool late) const {
    // Being late helps where a side falls as the time grows, being early where it rises. For
    // clauses it is the failing of a literal that counts: what makes it less likely may save the
    // cost. The other literals aren't looked at, so true means that it may help.
    const auto isOne = [&](const Link& link) { return link.work == work && link.time == time && link.rises != late; };
    for (const Part& part : parts[work]) {
        if (std::any_of(part.links.begin(), part.links.end(), isOne)) return true;
        for (const Clauses::Place place : clauses[part.side])
            for (const Literal l : core.clauses()[place])
                if (isOne(exact[(~l).side])) return true;
    }
    return false;
}

// ---- one task's costs

Value CostCurve::at(Value start, Value margin) const {
    // Outside the window the costs go on in a straight line from its nearer end, so that a search
    // may compare such starts, too.
    const Value within = std::clamp(start, earliest, latest);
    // At the end of the window the finish can still be another one.
    const Value first = stretches ? start - margin : std::max(start - margin, earliest);
    // A step is charged only if it holds for all starts within the margin.
    const Value last = stretches ? start + margin : std::min(start + margin, latest);
    Value sum = 0;
    for (const Part& part : parts) {
        Value highest = -valueLimit, value = 0;
        // Beyond the window that line goes on which was the highest at its end.
        const auto add = [&](Value there, Value slope) {
            // With a window that ends at 10 and a rising line without shift, a start at 12 costs
            // 12. If a flat line is just as high at 10, the lower one wins, and it costs 10.
            const Value here = there + slope * (start - within);
            if (there >= highest) value = there > highest ? here : std::min(value, here);
            highest = std::max(highest, there);
        };
        add(part.least, 0);
        if (part.rising > noWay) add(within + part.rising, 1);
        if (part.falling > noWay) add(part.falling - within, -1);
        for (const Step& step : part.steps)
            if (step.first <= first && last <= step.last) add(step.value, 0);
        sum += part.factor * value;
    }
    return sum;
}

std::vector<Value> CostCurve::bends() const {
    std::vector<Value> result;
    for (const Part& part : parts) {
        const bool rises = part.rising > noWay, falls = part.falling > noWay;
        // The level where both lines meet. The division leaves no rest, as `of` lowers the rising
        // line by 1 if need be: 3 and 8 become 2 and 8, which meet at level 5, at a start of 3.
        const Value crossing = rises && falls ? (part.rising + part.falling) / 2 : -valueLimit;
        if (crossing > part.least) result.push_back(crossing - part.rising);
        const auto add = [&](Value level) {
            // Below the crossing one of the lines is higher, so a flat piece at this level isn't
            // seen. Otherwise the costs bend where a line leaves that level or comes down to it.
            if (level < crossing) return;
            if (rises) result.push_back(level - part.rising);
            if (falls) result.push_back(part.falling - level);
        };
        add(part.least);
        for (const Step& step : part.steps) add(step.value);
    }
    return result;
}

// Costs that are lower before the first start of a step, or after the last one.
std::vector<Value> CostCurve::jumps() const {
    // A step from 17 to 30 gives 16 and 31, the nearest starts that escape it. An end at the limit
    // of values is open, and there is nothing beyond it.
    std::vector<Value> result;
    for (const Part& part : parts)
        for (const Step& step : part.steps) {
            if (step.first > -valueLimit) result.push_back(step.first - 1);
            if (step.last < valueLimit) result.push_back(step.last + 1);
        }
    return result;
}

} // namespace interval
