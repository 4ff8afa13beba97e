/*
 * Draws small random scheduling plans, finds the least costs by trying out all placements, and
 * checks that the solver reaches the same. The constructor of the plan draws it and enumerates it
 * at once; solving then states the same rules a second time, as variables, clauses and sums, and
 * searches for one goal after another. Each rule therefore stands twice, once as a plain check and
 * once as a model, and a change to one needs the same change to the other. The later tests build
 * single models by hand or by seed and compare them with another enumeration or with numbers that
 * can be worked out on paper.
 */
#include "interval/solver/search/Search.h"
#include "interval/solver/statements/Largest.h"
#include "interval/solver/statements/statements.h"
#include "interval/solver/statements/tasks.h"
#include <array>
#include <gtest/gtest.h>
#include <numeric>
#include <random>
#include <set>

using namespace interval;

// Small plans whose objective adds up what each task costs, against every start and every choice. Some tasks need two
// people at once, take longer when a certain one does them, or as long as one likes, which a number may decide; some
// hold a conveyor when they start. Dates lie on the steps of the durations or beside them, and now and then the model
// knows something that its plan doesn't.
namespace {

enum class Kind { machine, pool, crew };
enum class Cost {
    start,
    lateStart,
    lateness,
    earliness,
    distance,
    brevity,
    end,
    phaseStart, // of all tasks from that one on
    phaseStartDistance,
    phaseFinish,
    phaseFinishDistance,
    after,
    notBefore,
    lasting,
    choice,
    choiceAfter
};
// Must equal the number of enumerators, whose order counts too: it gives the index into the table
// of values, and comparisons such as "from after on" or "between phaseStart and
// phaseFinishDistance" pick whole groups.
constexpr int costKinds = 16;

// Holds the drawn plan, the placement that the enumeration is trying at the moment, and the best
// costs it came across. Solving only reads the plan, so it may be run in either form on the same
// object.
class CostlyPlan {
public:
    // What a seed means hangs on the order of the draws: one more or one moved call of pick
    // changes all that is drawn after it, and with it the plan that a test asks for by its seed.
    explicit CostlyPlan(unsigned seed) : random(seed) {
        const Value unit = pick(1, 3);
        // Two dates of three are multiples of the unit, which the durations are made of: with unit
        // 2 these are 0, 2, 4, 6 and 8. The others may be anything from 0 to 9 and so often fall
        // between the steps.
        const auto date = [&] { return pick(0, 2) ? unit * pick(0, horizon / unit) : pick(0, horizon); };
        resources = kind == Kind::machine ? 1 : pick(2, 3);
        // There are at least two tasks, as some rules below name the first and the second one
        // without asking. Only a machine gets up to four, since the number of placements grows
        // with the power of the tasks.
        for (Value i = pick(2, resources == 1 ? 4 : 3); i > 0; --i) {
            const Value duration = unit * pick(1, 2);
            // The latest start lets the shortest duration end at the horizon. The longest one is
            // 6, which leaves starts up to 3; as the release is at most 3 too, the range of starts
            // is never empty. The braces also fix the order of the draws, from left to right.
            tasks.push_back({duration, pick(0, 3) ? 0 : std::min(date(), Value{3}), horizon - duration, 1, resources});
            Task& task = tasks.back();
            // One person only is allowed then. Numbers 1 and 2 exist in each pool, as it has two
            // or three people.
            if (kind == Kind::pool && pick(0, 3) == 0) task.firstChoice = task.lastChoice = pick(1, 2);
            // Only tasks of a pool get a delay and only the others a slack, so no task has both.
            if (kind == Kind::pool && pick(0, 3) == 0) task.delay = unit * pick(1, 2);
            task.mayHurry = pick(0, 2) == 0;
            task.isPair = kind == Kind::pool && pick(0, 3) == 0;
            task.onConveyor = pick(0, 4) == 0;
            if (kind != Kind::pool && pick(0, 4) == 0) task.slack = unit * pick(1, 3);
        }
        if (pick(0, 2) == 0) { // a break
            const Value begin = pick(0, 6), resource = kind == Kind::pool ? pick(1, resources) : 1;
            // Earliest and latest start are the same, which fixes it. In a crew it takes either
            // one person or all of them; in a pool it takes a certain one. It ends by 6 + 3 = 9,
            // within the horizon.
            tasks.push_back({pick(1, 3), begin, begin, resource, resource, pick(0, 1) ? 1 : resources});
        }
        for (int i = 0; i < size(); ++i)
            for (int j = 0; j < size(); ++j)
                if (i < j && pick(0, 2) == 0)
                    orders.push_back({i, j, pick(0, 2) ? tasks[i].duration : pick(0, 4)});
                else if (i > j && pick(0, 9) == 0)
                    orders.push_back({i, j, -pick(0, 4)}); // no later than that
        for (std::vector<Part>& terms : goals)
            for (Value i = pick(2, 5); i > 0; --i)
                terms.push_back({static_cast<Cost>(pick(0, costKinds - 1)), static_cast<int>(pick(0, size() - 1)),
                                 pick(1, 4), date(), pick(1, resources)});
        if (pick(0, 2) == 0) either = {{pick(0, 4), pick(3, 7)}};
        if (pick(0, 2) == 0) {
            for (Task& task : tasks) task.taken = pick(0, 2);
            delivery = {{date(), pick(1, 4)}};
        }
        if (pick(0, 3) == 0) farthest = pick(0, 4);
        if (pick(0, 3) == 0) unlucky = pick(0, 6);
        // Only now is the number of tasks final, break included. The enumeration writes to these
        // by index.
        starts.resize(tasks.size());
        choices.resize(tasks.size());
        partners.resize(tasks.size());
        lasting.resize(tasks.size());
        countsInner = pick(0, 3) == 0;
        if (kind != Kind::pool && pick(0, 2) == 0) {
            tasks[pick(0, size() - 1)].isAlone = true;
            for (Task& task : tasks) task.isAlone = task.isAlone || pick(0, 2) == 0;
        }
        // Has to come last, since it enumerates with everything drawn above.
        place(0);
    }

    using Costs = std::array<Value, 3>; // each goal counts among the best for those before
    // Also stands for a plan without any solution: the enumeration then never improves on it, and
    // solving returns it unchanged, so both still agree.
    static constexpr Costs none{valueLimit, valueLimit, valueLimit};
    Costs best = none;
    // The limit cuts off nothing: five terms at most, with weights up to 4 and values up to 9, add
    // up to no more than 180. It can be changed between construction and solving.
    Value mostCost = 1000;

    // With one more task long after all others, so that steps of time would be too many for a small plan.
    Costs solveLong() const { return solve(true); }

    // States the plan as a model and minimises the goals in turn. Costs are mostly stated only as
    // lower bounds, "at least so much", and it is the minimising that presses them down to their
    // true values.
    Costs solve(bool isLong = false) const {
        Core core;
        // The starts of all tasks come first, then, only for a pool, their choices at an offset of
        // the number of tasks. Asking for a choice is therefore allowed for a pool alone.
        std::vector<Variable> asked;
        for (const Task& task : tasks) asked.push_back(core.newVariable(task.release, task.latest));
        for (const Task& task : tasks)
            if (kind == Kind::pool) asked.push_back(core.newVariable(task.firstChoice, task.lastChoice));
        std::vector<Term> finishes;
        std::vector<interval::Task> posted;
        const auto start = [&](int i) { return interval::term(asked[i]); };
        const auto choice = [&](int i) { return interval::term(asked[size() + i]); };
        // It stays -1 for tasks without such a number, which the cost of brevity asks for later.
        std::vector<Variable> modes(tasks.size(), -1); // that say how much longer it takes than it must
        // States for each mode: if the mode is this one, the literals hold. The clause says it as
        // "the mode is less, or it is more, or the literal is true". With duration 2 and mode 1
        // the literals are made for 3.
        const auto stateByMode = [&](int i, const auto& literalsOf) {
            for (Value mode = 0; mode <= tasks[i].slack; ++mode)
                for (const Literal l : literalsOf(tasks[i].duration + mode))
                    core.addClause({atMost(modes[i], mode - 1), atLeast(modes[i], mode + 1), l});
        };
        std::vector<interval::Task> onConveyor;
        for (int i = 0; i < size(); ++i) {
            // Bound by position, so these names have to follow the order and number of the fields
            // of Task.
            const auto& [duration, release, latest, first, last, amount, delay, slack, isPair, conveyor, mayHurry,
                         isAlone, taken] = tasks[i];
            posted.push_back(
                {start(i), start(i) + duration, core.constant(duration), noLiteral, core.constant(amount)});
            const Variable time = core.newVariable(duration, duration + delay + slack);
            // The finish gets a variable of its own here and may not pass the horizon, a limit
            // that the enumeration keeps as well. Nothing at this place ties start, duration and
            // finish together; that is left to the statement the task is posted to below.
            if (delay + slack > 0) {
                posted.back().duration = interval::term(time);
                posted.back().finish = interval::term(core.newVariable(0, horizon));
            }
            // Only the first choice decides about the delay, not the partner. If it is the
            // slowest, the whole delay is added, or anything up to it for a task that may hurry;
            // if the number is lower or higher, the last two clauses hold the time at the shortest
            // duration.
            if (delay > 0) {
                const Literal isOther = atMost(choice(i), slowest - 1), isFurther = atLeast(choice(i), slowest + 1);
                if (!mayHurry) core.addClause({isOther, isFurther, atLeast(time, duration + delay)});
                core.addClause({atLeast(choice(i), slowest), atMost(time, duration)});
                core.addClause({atMost(choice(i), slowest), atMost(time, duration)});
            }
            // An odd latest start serves as a coin that needs no further draw: half-way between
            // models, some let a number fix the duration exactly, while others leave it free
            // within its range.
            if (slack > 0 && latest % 2) {
                modes[i] = core.newVariable(0, slack);
                stateByMode(i, [time](Value lasts) { return Literals{atLeast(time, lasts), atMost(time, lasts)}; });
            }
            finishes.push_back(posted.back().finish);
            // It holds the conveyor for one moment, so two such tasks may overlap but not start at
            // the same time.
            if (conveyor) onConveyor.push_back({start(i), start(i) + 1, core.constant(1)});
        }
        postNoOverlap(core, onConveyor);
        // The extra task of long plans can't start before 10,000, when all others have ended by 9.
        // What it starts later than that is added to each goal; it can always be 0, so the least
        // costs stay those of the short plan.
        const Variable later = core.newVariable(longAfter, longAfter + horizon), late = core.newVariable(0, horizon);
        const interval::Task last{interval::term(later), interval::term(later) + 1, core.constant(1), noLiteral,
                                  core.constant(1)};
        core.addPrecedence(interval::term(later), -longAfter, interval::term(late));
        std::vector<interval::Task> together;
        if (isLong) together.push_back(last);
        // Tasks that need nobody are kept off the resource, yet their finish still has to follow
        // from start and duration, which is stated for them on its own. Without it a variable
        // finish could take any value.
        for (int i = 0; i < size(); ++i)
            if (tasks[i].isAlone)
                stateDuration(core, posted[i]);
            else
                together.push_back(posted[i]);
        if (kind == Kind::machine) postNoOverlap(core, together);
        if (kind == Kind::crew) postCapacity(core, together, core.constant(resources));
        if (kind == Kind::pool) {
            std::vector<int> everybody;
            for (int r = 0; r < resources; ++r) everybody.push_back(r);
            std::vector<PoolUse> uses;
            for (int i = 0; i < size(); ++i) {
                uses.push_back({posted[i], choice(i), 0});
                if (!tasks[i].isPair) continue;
                // People count from 1, so that 0 is free to say that there is no partner.
                const Term partner = interval::term(core.newVariable(tasks[i].leastPartner(), resources));
                uses.push_back({posted[i], partner, 0});
                // Forbids for each person to be both the choice and the partner. The value 0 needs
                // no clause, as a choice is never 0.
                for (Value r = 1; r <= resources; ++r)
                    core.addClause({atMost(choice(i), r - 1), atLeast(choice(i), r + 1), atMost(partner, r - 1),
                                    atLeast(partner, r + 1)});
            }
            if (isLong) uses.push_back({last, interval::term(core.newVariable(1, resources)), 0});
            postPools(core, {everybody}, uses);
        }
        for (const auto& [first, second, lag] : orders) core.addPrecedence(start(first), lag, start(second));
        if (delivery) {
            // Even tasks that take 0 are listed; the supply adds to the stock from its date on.
            std::vector<StockUse> uses;
            for (int i = 0; i < size(); ++i)
                uses.push_back({posted[i], {core.constant(tasks[i].taken)}, Taking::atStart});
            const Supply supply{core.constant(delivery->date), {core.constant(delivery->quantity)}};
            postStock(core, {core.constant(inStock)}, {supply}, uses);
        }
        if (farthest) {
            // A sum says "at most 0", so it takes both directions to make the distance equal to
            // the difference of the starts. Its range, from minus to plus the limit, is then what
            // keeps the two tasks near each other.
            const Variable distance = core.newVariable(-*farthest, *farthest);
            core.addSum({{1, asked[0]}, {-1, asked[1]}, {-1, distance}}, 0);
            core.addSum({{-1, asked[0]}, {1, asked[1]}, {1, distance}}, 0);
        }
        // Not equal, said as "before it or after it".
        if (unlucky) core.addClause({atMost(asked[0], *unlucky - 1), atLeast(asked[0], *unlucky + 1)});
        if (either) core.addClause({atMost(asked[0], either->first), atLeast(asked[1], either->second)});

        // Builds the time at which the tasks from this one to the last begin or end. A beginning
        // is the least of its times, got as the negated largest of the negated ones: from starts 5
        // and 7 the largest of -5 and -7 is -5, so the phase begins at 5.
        const auto phaseOf = [&](const Part& part) { // phases of phases where the weight is even
            const bool isLast = part.cost >= Cost::phaseFinish;
            std::vector<Term> times;
            for (int i = size() - 1; i >= part.task; --i) {
                times.push_back(isLast != countsInner ? finishes[i] : start(i));
                if (!isLast) times.back() = -times.back();
                // With an odd weight all times go into one statement. With an even one, two are
                // enough: for tasks 0 to 3 the phase of 3 and 2 is joined by 1, and the phase of
                // these by 0. The first task of the phase always closes it, even if it is alone.
                if (i != part.task && (part.weight % 2 != 0 || times.size() < 2)) continue;
                const Term phase = interval::term(core.newVariable(0, 100));
                Largest::post(core, std::exchange(times, {}), isLast ? phase : -phase);
                // The result takes the place of its members in the next group, with the same sign
                // as they have. At the end it is the only one left.
                times.push_back(isLast ? phase : -phase);
            }
            return isLast ? times[0] : -times[0];
        };
        // Turns a part into a weighted variable and states what that variable must at least be.
        // This is enough because the weights here are positive; only the late start needs a
        // negative one, and it uses the start itself.
        const auto costOf = [&](const Part& part) {
            const auto& [cost, task, weight, date, resource] = part;
            const bool isPhase = cost >= Cost::phaseStart && cost <= Cost::phaseFinishDistance;
            const Term finish = isPhase ? phaseOf(part) : finishes[task];
            if (cost == Cost::phaseStart || cost == Cost::phaseFinish) return Summand{weight, variableOf(finish.side)};
            const bool isDistance = cost == Cost::distance || isPhase;
            if (cost == Cost::start || cost == Cost::lateStart)
                return Summand{cost == Cost::start ? weight : -weight, asked[task]};
            // From here on the kinds are yes or no, so a Boolean carries the cost and the weight
            // is paid once.
            const bool counts = cost >= Cost::after;
            const Variable x = counts ? core.newBoolean() : core.newVariable(0, 100);
            // With a date of 5, a finish at 7 forces at least 2 by the first line and a finish at
            // 2 forces at least 3 by the second. Distance states both, and the larger one counts.
            if (cost == Cost::lateness || isDistance) core.addPrecedence(finish, -date, interval::term(x));
            if (cost == Cost::earliness || isDistance) core.addPrecedence(-finish, date, interval::term(x));
            const Term duration = posted[task].duration;
            // Where a number fixes the duration, the cost is stated by that number as well, not by
            // the duration: wished 4, lasting 3 gives at least 1.
            if (cost == Cost::brevity && modes[task] >= 0)
                stateByMode(task, [&, date = date](Value lasts) { return Literals{atLeast(x, date - lasts)}; });
            else if (cost == Cost::brevity)
                core.addPrecedence(-duration, date, interval::term(x));
            for (int i = 0; cost == Cost::end && i < size(); ++i) core.addPrecedence(finishes[i], 0, interval::term(x));
            // The Boolean must hold unless one of the literals added here does. Outside a pool
            // nothing is added for a choice, so that its cost is always paid, just as the
            // enumeration counts everybody as chosen there.
            Literals unless{holds(x)};
            if (cost == Cost::after || cost == Cost::choiceAfter) unless.push_back(atMost(finish, date));
            if (cost == Cost::notBefore) unless.push_back(atMost(finish, date - 1));
            if (cost == Cost::lasting) unless.push_back(atMost(duration, date - 1));
            if (cost >= Cost::choice && kind == Kind::pool)
                unless.insert(unless.end(), {atMost(choice(task), resource - 1), atLeast(choice(task), resource + 1)});
            if (counts) core.addClause(unless);
            return Summand{weight, x};
        };
        std::array<Variable, 3> objectives;
        for (std::size_t goal = 0; goal < goals.size(); ++goal) {
            const Value most = goal == 0 ? mostCost : 1000;
            objectives[goal] = core.newVariable(-1000, most);
            std::vector<Summand> sum{{-1, objectives[goal]}};
            // The gain is exactly the negated objective, by one order in each direction. The sum
            // then says that gain and costs together are at most 0, which means the same as an
            // objective no less than the costs.
            if (goals[goal].size() % 2) { // what it costs less is maximised
                const Variable gain = core.newVariable(-most, 1000);
                core.addPrecedence(interval::term(objectives[goal]), 0, -interval::term(gain));
                core.addPrecedence(-interval::term(gain), 0, interval::term(objectives[goal]));
                sum = {{1, gain}};
            }
            if (isLong) sum.push_back({1, late});
            for (const Part& part : goals[goal]) {
                const interval::Task& task = posted[part.task];
                if (part.cost == Cost::start && part.weight % 2 == 0 && variableOf(task.duration.side) != 0) {
                    // The start, written as the finish less the duration.
                    sum.push_back({part.weight, variableOf(task.finish.side)});
                    // With weight 2, finish 7 and duration 3 this gives 14 - 6 = 8, twice the
                    // start at 4.
                    sum.push_back({-part.weight, variableOf(task.duration.side)});
                } else {
                    sum.push_back(costOf(part));
                }
            }
            // All costs less the objective are at most 0, so the objective is at least their sum.
            core.addSum(sum, 0);
        }
        Costs found = none;
        Literals within; // what was reached before
        for (std::size_t goal = 0; goal < goals.size(); ++goal) {
            // Each goal gets a new search on the same model, with all goals before it held at what
            // they reached. The order matters: a later goal may choose only among the best for the
            // earlier ones.
            Search search(core, objectives[goal], asked, within);
            if (search.next() != Search::Answer::solution) break;
            found[goal] = search.low()[objectives[goal]];
            within.push_back(atMost(objectives[goal], found[goal]));
        }
        return found;
    }

private:
    static constexpr Value horizon = 9, longAfter = 10'000;
    struct Task {
        Value duration, release, latest, firstChoice, lastChoice;
        Value amount = 1; // of the crew
        Value delay = 0;  // when the slowest does it
        Value slack = 0;  // so much longer it may take
        bool isPair = false, onConveyor = false;
        bool mayHurry = false; // then the slowest takes any time up to the delay
        bool isAlone = false;  // it needs nobody
        Value taken = 0;       // from the stock, at the start

        // The parity of the latest start decides whether a pair really needs two: with an odd one
        // the partner begins at 1, with an even one the task may also go without.
        Value leastPartner() const { return isPair && latest % 2 ? 1 : 0; } // 0: one is enough
    };
    struct Delivery {
        Value date, quantity;
    };
    static constexpr Value inStock = 2; // before that
    static constexpr Value slowest = 2;
    struct Order {
        int first, second;
        Value lag;
    };
    struct Part {
        Cost cost;
        int task;
        Value weight, date, resource;
    };

    // Has to be declared before the kind, whose initialiser already draws from it; members are
    // initialised in the order of their declaration.
    std::mt19937 random;
    Value pick(Value low, Value high) { return std::uniform_int_distribution<Value>(low, high)(random); }
    const Kind kind = static_cast<Kind>(pick(0, 2));
    Value resources = 1;
    std::vector<Task> tasks;
    std::vector<Order> orders;
    std::array<std::vector<Part>, 3> goals;
    bool countsInner = false; // phases begin with their first finish, and end with their last start
    std::optional<Delivery> delivery;
    std::optional<Value> farthest;                         // that the first two tasks may start from each other
    std::optional<Value> unlucky;                          // when the first one can't start
    std::optional<std::pair<Value, Value>> either;         // the first task starts so early, or the second one so late
    std::vector<Value> starts, choices, partners, lasting; // 0: no partner, no longer than it must

    int size() const { return static_cast<int>(tasks.size()); }

    Value delayOf(int i) const { return choices[i] == slowest ? tasks[i].delay : 0; }
    // A task of 2 with delay 1, done by the slowest, ends after 3. If it may hurry, the delay
    // isn't added here but is open as extra time, so that it ends after 2 or 3.
    Value finishOf(int i) const {
        return starts[i] + tasks[i].duration + lasting[i] + (tasks[i].mayHurry ? 0 : delayOf(i));
    }
    Value longestLasting(int i) const { return tasks[i].slack + (tasks[i].mayHurry ? delayOf(i) : 0); }
    // Mirrors the model: only a finish that is a variable is held to the horizon. For the others
    // 100 is no limit, as their starts already are.
    Value longest(int i) const { return tasks[i].delay + tasks[i].slack > 0 ? horizon : 100; }
    // Tests task i against those placed before it only, which is why the enumeration can drop a
    // branch early. Times are half open: one task may start at the very moment another finishes.
    bool fits(int i) const {
        if (partners[i] == choices[i]) return false;
        for (int j = 0; j < i; ++j) {
            if (tasks[i].onConveyor && tasks[j].onConveyor && starts[i] == starts[j]) return false;
            if (kind == Kind::crew || tasks[i].isAlone || tasks[j].isAlone || starts[i] >= finishOf(j) ||
                starts[j] >= finishOf(i))
                continue;
            if (kind == Kind::machine || choices[i] == choices[j] || choices[i] == partners[j]) return false;
            // Needs the test for a partner first, since two tasks without one both have 0 and
            // would seem to share somebody.
            if (partners[i] > 0 && (partners[i] == choices[j] || partners[i] == partners[j])) return false;
        }
        return kind != Kind::crew || tasks[i].isAlone || !isOverloaded(i);
    }
    // Counts who is at work at each moment from 0 to 8, among the tasks placed so far. As amounts
    // are never negative, a crew that is overloaded now stays so with further tasks.
    bool isOverloaded(int last) const {
        for (Value t = 0; t < horizon; ++t) {
            Value running = 0;
            for (int j = 0; j <= last; ++j)
                if (!tasks[j].isAlone && starts[j] <= t && t < finishOf(j)) running += tasks[j].amount;
            if (running > resources) return true;
        }
        return false;
    }
    // A task that starts at the date itself can already use the delivery. With 1 arriving at 4,
    // tasks that take 2 and 1 may start at 3 and 4, but not both at 3, when only 2 are there.
    bool isInStock() const {
        Value early = 0, all = 0;
        for (int i = 0; i < size(); ++i) {
            all += tasks[i].taken;
            if (starts[i] < delivery->date) early += tasks[i].taken;
        }
        return early <= inStock && all <= inStock + delivery->quantity;
    }
    Value costOf(const Part& part) const {
        const auto& [cost, task, weight, date, resource] = part;
        const Value start = starts[task], finish = finishOf(task);
        const bool chosen = kind != Kind::pool || choices[task] == resource;
        Value end = 0, phaseStart = horizon, phaseFinish = 0;
        for (int i = 0; i < size(); ++i) end = std::max(end, finishOf(i));
        // Counting from this task to the last one, break included, as the phases of the model do.
        for (int i = task; i < size(); ++i) {
            phaseStart = std::min(phaseStart, countsInner ? finishOf(i) : starts[i]);
            phaseFinish = std::max(phaseFinish, countsInner ? starts[i] : finishOf(i));
        }
        // All values are worked out and one is picked by the number of its kind, so their order
        // has to be that of Cost.
        const Value values[costKinds] = {start,
                                         -start,
                                         std::max<Value>(finish - date, 0),
                                         std::max<Value>(date - finish, 0),
                                         std::abs(finish - date),
                                         std::max<Value>(date - (finish - start), 0),
                                         end,
                                         phaseStart,
                                         std::abs(phaseStart - date),
                                         phaseFinish,
                                         std::abs(phaseFinish - date),
                                         finish > date,
                                         finish >= date,
                                         finish - start >= date,
                                         chosen,
                                         chosen && finish > date};
        return weight * values[static_cast<int>(cost)];
    }
    // Tries all values for task i and goes on with the next one. The members serve as loop
    // variables, so that the checks always see the placement as it stands; how long a task may
    // last depends on the choice and is therefore the innermost loop.
    void place(int i) {
        if (i == size()) {
            // Rules that need more than the tasks placed so far are tested only here, with all of
            // them in place.
            for (const auto& [first, second, lag] : orders)
                if (starts[first] + lag > starts[second]) return;
            if (delivery && !isInStock()) return;
            if (farthest && std::abs(starts[0] - starts[1]) > *farthest) return;
            if (unlucky && starts[0] == *unlucky) return;
            if (either && starts[0] > either->first && starts[1] < either->second) return;
            Costs costs{};
            for (std::size_t goal = 0; goal < goals.size(); ++goal)
                for (const Part& part : goals[goal]) costs[goal] += costOf(part);
            // Arrays compare from the first element on, which is just the ranking of the goals.
            best = std::min(best, costs);
            return;
        }
        for (starts[i] = tasks[i].release; starts[i] <= tasks[i].latest; ++starts[i])
            for (choices[i] = tasks[i].firstChoice; choices[i] <= (kind == Kind::pool ? tasks[i].lastChoice : 1);
                 ++choices[i])
                for (partners[i] = tasks[i].leastPartner(); partners[i] <= (tasks[i].isPair ? resources : 0);
                     ++partners[i])
                    for (lasting[i] = 0; lasting[i] <= longestLasting(i); ++lasting[i])
                        if (finishOf(i) <= longest(i) && fits(i)) place(i + 1);
    }
};

void expectLeast(unsigned seed) {
    CostlyPlan plan(seed);
    // One plan of five is solved without a useful upper bound for the first goal, which changes
    // how it is stated but not what is least.
    if (seed % 5 == 0) plan.mostCost = valueLimit; // any
    EXPECT_EQ(plan.solve(), plan.best) << "seed " << seed;
}

TEST(Costs, AreLeast) {
    for (unsigned seed = 1; seed <= 10'000; ++seed) expectLeast(seed);
}

TEST(Costs, AreLeastInLongPlans) {
    for (unsigned seed = 1; seed <= 3000; ++seed) {
        CostlyPlan plan(seed);
        if (seed % 5 == 0) plan.mostCost = valueLimit;
        EXPECT_EQ(plan.solveLong(), plan.best) << "seed " << seed;
    }
}

// A machine does one task at a time, whatever each takes of something else meanwhile. Few models tell.
TEST(Costs, AreLeastOnAMachineWhoseTasksHaveAmounts) { expectLeast(186'262); }

// The finish has a wished date that no start leads to with the shortest or the longest duration.
TEST(Costs, AreLeastBetweenTheShortestAndTheLongestDuration) {
    for (Value latest = 0; latest <= 3; ++latest) {
        Core core;
        const Variable start = core.newVariable(0, latest), finish = core.newVariable(0, 20);
        const Variable other = core.newVariable(0, 20), objective = core.newVariable(0, 1000);
        const Variable late = core.newVariable(0, 20), early = core.newVariable(0, 20);
        postNoOverlap(core, {{term(start), term(finish), term(core.newVariable(2, 10))},
                             {term(other), term(other) + 2, core.constant(2)}});
        core.addPrecedence(term(finish), -9, term(late));
        core.addPrecedence(-term(finish), 9, term(early));
        // A finish beside 9 never pays. With the other task behind, 9 costs 9 + 0 = 9, while 8
        // costs 8 + 4 = 12 and 10 costs 10 + 5 = 15. With the other one first, the start at 2
        // costs 2, but that needs a latest start of 2 or more.
        core.addSum({{-1, objective}, {1, start}, {1, other}, {5, late}, {4, early}}, 0);
        Search search(core, objective, {start, finish, other});
        ASSERT_EQ(search.next(), Search::Answer::solution);
        EXPECT_EQ(search.low()[objective], latest < 2 ? 9 : 2) << latest; // the other one comes after it, or before
    }
}

// How long a phase takes is all that counts. It may lie anywhere, and tasks that don't belong to it before, behind or
// between.
TEST(Costs, AreLeastForTheLengthOfAPhase) {
    constexpr int count = 4, plans = 400;
    constexpr Value horizon = 12, farAway = 1000;
    struct Order {
        int first, second;
        Value lag;
    };
    for (unsigned seed = 1; seed <= plans; ++seed) {
        std::mt19937 random(seed);
        const auto pick = [&](Value low, Value high) {
            return std::uniform_int_distribution<Value>(low, high)(random);
        };
        std::array<Value, count> durations{}, releases{}, starts{};
        // The first two always belong to the phase, the others by chance.
        std::array<bool, count> belongs{true, true};
        for (int i = 0; i < count; ++i) {
            durations[i] = pick(1, 2);
            releases[i] = pick(0, 1) * pick(0, 3);
            belongs[i] = belongs[i] || pick(0, 1);
        }
        std::vector<Order> orders;
        for (Value i = pick(2, 5); i > 0; --i) {
            const int first = static_cast<int>(pick(0, count - 1)), second = static_cast<int>(pick(0, count - 1));
            if (first != second) orders.push_back({first, second, pick(0, 1) ? pick(0, 4) : -pick(0, 4)});
        }

        Value best = valueLimit;
        const auto fits = [&] {
            for (int i = 0; i < count; ++i)
                for (int j = 0; j < i; ++j)
                    if (starts[i] < starts[j] + durations[j] && starts[j] < starts[i] + durations[i]) return false;
            return std::all_of(orders.begin(), orders.end(), [&](const Order& order) {
                return starts[order.first] + order.lag <= starts[order.second];
            });
        };
        // Gets itself as an argument, as a lambda can't call itself by name. At most 13 starts for
        // each of four tasks make 28,561 placements for a plan.
        const auto place = [&](const auto& next, int i) -> void {
            if (i == count) {
                Value begin = horizon, end = 0;
                for (int j = 0; j < count; ++j) {
                    if (!belongs[j]) continue;
                    begin = std::min(begin, starts[j]);
                    end = std::max(end, starts[j] + durations[j]);
                }
                // The length is compared first, which spares most placements the test of all pairs
                // and orders.
                if (end - begin < best && fits()) best = end - begin;
                return;
            }
            for (starts[i] = releases[i]; starts[i] <= horizon; ++starts[i]) next(next, i + 1);
        };
        place(place, 0);

        Core core;
        const Variable begin = core.newVariable(0, farAway), end = core.newVariable(0, farAway);
        const Variable length = core.newVariable(0, farAway);
        // Two sums make the length equal to end less begin.
        core.addSum({{1, end}, {-1, begin}, {-1, length}}, 0);
        core.addSum({{-1, end}, {1, begin}, {1, length}}, 0);
        std::vector<Variable> asked;
        std::vector<interval::Task> tasks;
        for (int i = 0; i < count; ++i) {
            const Variable start = core.newVariable(releases[i], farAway);
            asked.push_back(start);
            tasks.push_back({term(start), term(start) + durations[i], core.constant(durations[i])});
            // The others get no share in begin and end, but they stay on the machine and can stand
            // in the way.
            if (!belongs[i]) continue;
            // Begin may lie before the first start and end behind the last finish; only minimising
            // the length draws both up to the tasks.
            core.addPrecedence(term(begin), 0, term(start));
            core.addPrecedence(term(start), durations[i], term(end));
        }
        postNoOverlap(core, tasks);
        for (const auto& [first, second, lag] : orders)
            core.addPrecedence(term(asked[first]), lag, term(asked[second]));
        Search search(core, length, asked);
        const bool isFound = search.next() == Search::Answer::solution;
        EXPECT_EQ(isFound ? search.low()[length] : valueLimit, best) << "seed " << seed;
    }
}

// Tasks of one moment each, and many machines that two of them share. At each moment some go on that share none; what
// is left then waits.
TEST(Costs, AreLeastWithManyMachines) {
    using Set = unsigned;
    constexpr int count = 12, plans = 10;
    for (unsigned seed = 1; seed <= plans; ++seed) {
        std::mt19937 random(seed);
        Core core;
        const Variable cost = core.newVariable(0, 10'000);
        std::vector<Summand> sum{{-1, cost}};
        std::vector<Variable> starts;
        std::vector<interval::Task> tasks;
        // Bit j of entry i says that both share a machine. Only smaller j are entered, which is
        // enough because a set is tested for each of its members.
        std::array<Set, count> others{};
        std::vector<Value> waiting(Set{1} << count), least(waiting.size(), valueLimit);
        for (int i = 0; i < count; ++i) {
            const Value weight = 1 + random() % 9;
            // Even if all twelve had to go one by one, the last would start at 11.
            starts.push_back(core.newVariable(0, count));
            tasks.push_back({term(starts[i]), term(starts[i]) + 1, core.constant(1)});
            sum.push_back({weight, starts[i]});
            // What one moment of waiting costs for the tasks of a set: the sum of their weights.
            for (Set set = 0; set < waiting.size(); ++set) waiting[set] += set >> i & 1 ? weight : 0;
            for (int j = 0; j < i; ++j) {
                if (random() % 3 == 0) continue;
                others[i] |= Set{1} << j;
                postNoOverlap(core, {tasks[j], tasks[i]});
            }
        }
        core.addSum(sum, 0);

        const auto canGoOn = [&](Set now) {
            for (int i = 0; i < count; ++i)
                if ((now >> i & 1) && (now & others[i])) return false;
            return true;
        };
        least[0] = 0;
        // Chooses which tasks go on now; the rest pays one more moment and then its own least
        // cost, which is known already because a subset is a smaller number. Stepping down and
        // masking visits each subset once: from 101 to 100 to 001.
        for (Set left = 1; left < least.size(); ++left)
            for (Set now = left; now != 0; now = (now - 1) & left)
                if (canGoOn(now)) least[left] = std::min(least[left], waiting[left & ~now] + least[left & ~now]);

        Search search(core, cost, starts);
        ASSERT_EQ(search.next(), Search::Answer::solution);
        EXPECT_EQ(search.low()[cost], least.back()) << "seed " << seed;
    }
}

// Somebody whom tasks may share can take both places of one. Then the other one is free for the next task.
TEST(Costs, AreLeastWhereOneTakesTwoPlaces) {
    Core core;
    const Variable first = core.newVariable(0, 20), second = core.newVariable(0, 20), cost = core.newVariable(0, 40);
    const interval::Task shared{term(first), term(first) + 3, core.constant(3)};
    const interval::Task alone{term(second), term(second) + 3, core.constant(3)};
    // Each call makes a new variable, so that the two places of the shared task are chosen
    // independently.
    const auto choice = [&] { return term(core.newVariable(1, 2)); };
    postPools(core, {{0, 1}}, {{shared, choice(), 0, true}, {shared, choice(), 0, true}, {alone, choice(), 0}});
    core.addSum({{-1, cost}, {1, first}, {1, second}}, 0);
    Search search(core, cost, {first, second});
    ASSERT_EQ(search.next(), Search::Answer::solution);
    // Both start at 0 only if one person takes both places. With two people on the shared task,
    // one of the tasks would have to wait 3.
    EXPECT_EQ(search.low()[cost], 0);
}

// Latest starts were reached before: the sum of both can't get as low as it is looked for then.
TEST(Costs, AreNotSoughtBelowWhatReachedGoalsAllow) {
    Core core;
    const Variable first = core.newVariable(0, 5), second = core.newVariable(0, 5);
    const Variable late = core.newVariable(-9, 0), early = core.newVariable(0, 10);
    postNoOverlap(
        core, {{term(first), term(first) + 1, core.constant(1)}, {term(second), term(second) + 1, core.constant(1)}});
    core.addSum({{-1, late}, {-1, first}, {-1, second}}, 0);
    core.addSum({{-1, early}, {1, first}, {1, second}}, 0);
    for (Value limit = 1; limit <= 10; ++limit) {
        // The starts differ and are at most 5, so their sum is at most 5 + 4 = 9, and holding the
        // first goal at -9 demands just that. The second goal can then be no less than 9, and only
        // a limit of 10 leaves room for it.
        Search search(core, early, {first, second}, {atMost(late, -9)});
        search.lookBelow(limit);
        EXPECT_EQ(search.next() == Search::Answer::solution, limit > 9) << limit;
    }
}

// Orders that run in a circle can't be kept. When one is long, it takes time to see that; a pause must still be
// possible.
TEST(Costs, AreNotSoughtRoundALongCircle) {
    constexpr int count = 120;
    // If the bounds are pushed along the orders, one round raises each by 120, so that it would
    // take more than eight million rounds to reach the end.
    constexpr Value end = 1'000'000'000;
    Core core;
    const Variable first = core.newVariable(0, end), second = core.newVariable(0, end);
    const Variable objective = core.newVariable(0, 2 * end);
    postNoOverlap(
        core, {{term(first), term(first) + 2, core.constant(2)}, {term(second), term(second) + 3, core.constant(3)}});
    core.addSum({{-1, objective}, {1, first}, {1, second}}, 0);
    std::vector<Variable> circle;
    for (int i = 0; i < count; ++i) circle.push_back(core.newVariable(0, end));
    // The remainder closes the circle: each variable would have to be at least 120 more than
    // itself.
    for (int i = 0; i < count; ++i) core.addPrecedence(term(circle[i]), 1, term(circle[(i + 1) % count]));
    core.addPrecedence(term(first), 2, term(circle[0]));
    Search search(core, objective, {first, second});
    // Both an answer that there is none and a pause pass; only a solution would be wrong.
    EXPECT_NE(search.next(100'000), Search::Answer::solution);
}

// Each task waits for one of two people. As a later start always costs more, in each of the best schedules all begin,
// in some order, as soon as they can.
TEST(Costs, ListAllSchedulesThatAreAsGood) {
    struct Task {
        Value duration, weight;
    };
    constexpr int count = 9;
    constexpr std::array<Task, count> tasks{{{8, 4}, {3, 2}, {5, 3}, {6, 2}, {6, 3}, {9, 4}, {5, 3}, {7, 3}, {4, 2}}};
    using Starts = std::vector<Value>;
    std::set<Starts> expected, found;
    Value least = valueLimit;
    std::array<int, count> order;
    // The permutations have to begin with the sorted order, or those before it would be left out.
    // There are 362,880 of them.
    std::iota(order.begin(), order.end(), 0);
    do {
        std::array<Value, 2> free{};
        Starts starts(count);
        Value sum = 0;
        for (const int task : order) {
            // A reference, so that adding the duration below moves on the time of the one who was
            // free first. Which of two equally early ones it is makes no difference, since only
            // starts are kept.
            Value& first = *std::min_element(free.begin(), free.end());
            starts[task] = first;
            sum += tasks[task].weight * first;
            first += tasks[task].duration;
        }
        // Has to come before the new least is stored: schedules collected for a higher sum are
        // dropped, while those for an equal one stay. Different orders can lead to the same
        // starts, which the set keeps once.
        if (sum < least) expected.clear();
        least = std::min(least, sum);
        if (sum == least) expected.insert(starts);
    } while (std::next_permutation(order.begin(), order.end()));

    Core core;
    std::vector<Variable> asked;
    std::vector<interval::Task> posted;
    const Variable cost = core.newVariable(0, 10'000);
    std::vector<Summand> sum{{-1, cost}};
    for (const auto& [duration, weight] : tasks) {
        asked.push_back(core.newVariable(0, 200));
        posted.push_back(
            {term(asked.back()), term(asked.back()) + duration, core.constant(duration), noLiteral, core.constant(1)});
        sum.push_back({weight, asked.back()});
    }
    // The two people are alike, so a crew of two is enough, and schedules that differ only in who
    // does what count as one.
    postCapacity(core, posted, core.constant(2));
    core.addSum(sum, 0);
    Search search(core, cost, asked, {}, {.patience = 0});
    // Each further call gives another schedule of the same least cost, until there are no more.
    while (search.next() == Search::Answer::solution) {
        Starts starts;
        // In the order of the tasks, as in the enumeration, so that both sets can be compared.
        for (const Variable start : asked) starts.push_back(search.low()[start]);
        ASSERT_TRUE(found.insert(starts).second) << "it came twice";
    }
    EXPECT_EQ(found, expected);
}

} // namespace
