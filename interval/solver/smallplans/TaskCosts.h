#pragma once
#include "interval/solver/core/Core.h"
#include "interval/solver/smallplans/Crews.h"

// An objective as a sum of what single tasks cost: each by when it starts, how long it takes and who does it.
//
// Sums lead from the objective to what it adds up; precedences and clauses tell what a task's times imply for that, and
// the model itself what its team does. Whatever other rules say is left out: the objective is never less than this sum.
namespace interval {

// What a task costs by its start, with one team and one duration.
class CostCurve {
public:
    // A cost that jumps counts only if it is as high within `margin` on both sides: so who looks only at some moments
    // misses no lower one between them. For the same reason the cost goes on in a straight line where the task can't
    // start any more.
    Value at(Value start, Value margin) const;
    // Between two neighbours of these starts the cost is a straight line.
    std::vector<Value> bends() const;
    std::vector<Value> jumps() const; // first and last starts of costs that don't begin at such a bend

private:
    friend class TaskCosts;
    static constexpr Value noWay = -valueLimit;

    struct Step { // while the start lies there
        Value value, first = -valueLimit, last = valueLimit;
    };
    struct Part {                             // factor * the largest of: least, start + rising, falling - start, steps
        Value factor, least, rising, falling; // noWay: no such line
        std::vector<Step> steps;
    };
    Value earliest, latest;
    bool stretches = false;
    std::vector<Part> parts;
};

// Sums of two times and what lies within fixed bounds, like a duration or a distance.
std::vector<Precedence> ordersInSums(const Core& core);

class TaskCosts {
public:
    // The last works are no tasks, but so many ends.
    TaskCosts(const Core& core, const std::vector<SidePart>& objective, const std::vector<Work>& works,
              std::size_t ends = 0);

    Value constant() const { return itsConstant; } // what no task has a part in
    int tasksThatCost() const;
    bool hasPart(int work) const { return !parts[work].empty(); }
    // All that counts is how long one takes: then all can be later by as much.
    bool isLengthOfPhase() const { return isOnlyLength; }
    // Variables that several tasks have a part in, like the end of all: they cost by themselves, as tasks that take no
    // time and follow those.
    const std::vector<Variable>& ends() const { return itsEnds; }
    // Times of jobs that need nobody, but have to agree with each other or with several tasks: they want to be late,
    // and others must follow.
    std::vector<Variable> freeTimes() const;
    // Whether the variable is the first start of several tasks, or the last of times at distances of whole steps; also
    // of a phase that consists of phases.
    Extreme extremeOf(Variable x, Value step) const {
        return extremes[x].unit % step == 0 ? extremes[x].which : Extreme::none;
    }
    bool isOneOf(Variable x, int task) const { return (extremes[x].tasks >> task & 1) != 0; } // of those several
    // The task may take longer or shorter by `stretch`: jumps count only if that changes nothing.
    CostCurve of(int work, const Team& team, Value duration, Value stretch = 0) const;
    std::vector<Value> bentDurations(int work, const Team& team) const;
    // Whether some cost may be lower when that time of the task is late (or else early).
    enum class Time { start, finish, duration };
    bool favours(int work, Time time, bool late) const;

private:
    // A side that is, or is at least, a time of a task or its negative, shifted; work < 0: none.
    struct Link {
        int work = -1;
        Time time = Time::start;
        bool rises = true;
        Value shift = 0;
    };
    struct Part { // factor * side
        Value factor;
        Side side;
        std::vector<Link> links;
    };

    const Core& core;
    const std::vector<Work>& works;
    const int taskCount;
    std::vector<std::vector<Part>> parts; // by work
    std::vector<char> isExpanded;         // by variable
    bool isBounded = true, isOnlyLength = false;
    Value itsConstant = 0;
    std::vector<Variable> itsEnds;
    std::vector<Variable> wantedLate; // of no task

    std::vector<std::vector<std::pair<Side, Value>>> before; // by side: others that are less by so much at least
    std::vector<Link> exact;                                 // by side
    struct Phase {
        Extreme which = Extreme::none;
        Value unit = 0;          // divides the distances from the times of the tasks
        std::uint32_t tasks = 0; // a bit each
    };
    std::vector<char> isDate;                         // by variable
    std::vector<Phase> extremes;                      // by variable
    std::vector<char> isLargest;                      // or smallest of others, by variable: mostly a cost
    std::vector<std::vector<Clauses::Place>> clauses; // by side: those that may raise it

    void add(const SidePart& goal);
    bool isLength(Side side) const;
    void joinParts(std::vector<SidePart>& open);
    void readRules();
    void followTimes();
    void findDates();
    void findExtremes();
    template <class Visit>
    void goBack(Side from, const Visit& visit) const;
    std::vector<Link> linksTo(Side side) const;
    void addEnds(Side side, const std::vector<Link>& links);
    void addWantedLate(Side side);
    bool isWantedLate(Variable x) const;
    bool expand(const SidePart& summand, std::vector<SidePart>& open, bool isGoal = false);
    bool expandTwin(const SidePart& goal, std::vector<SidePart>& open);
    bool attribute(const SidePart& summand);
    std::vector<CostCurve::Step> stepsOf(int work, const Team& team, Value duration, Value stretch, Side side) const;
};

} // namespace interval
