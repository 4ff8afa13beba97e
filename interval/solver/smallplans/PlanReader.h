#pragma once
#include "interval/solver/smallplans/SmallPlan.h"
#include "interval/solver/smallplans/TaskCosts.h"
#include <optional>

// Makes a small plan of a model: its tasks, who can do them, what they cost, and the steps in which to count time.
namespace interval {

class PlanReader {
public:
    PlanReader(Core& core, std::vector<SidePart> objective, SmallPlan::Extent extent);

    std::optional<SmallPlan> read(); // once

private:
    Core& core;
    const std::vector<SidePart> objective;
    const SmallPlan::Extent extent;
    Crews crews;
    std::vector<Work>& works; // the tasks, then the ends
    std::optional<TaskCosts> costs;
    std::vector<std::vector<Value>> lags; // by times, as the plan counts them; the ends have a finish, too
    std::vector<char> stretches;          // by work: it may pay to take longer than it must
    bool hasOneCost = false;              // a single time

    // That matter for what tasks cost.
    Value firstDate = valueLimit, lastDate = -valueLimit;
    Value end = -valueLimit; // of all work
    std::vector<Value> bends, others;
    std::vector<Value> longestDurations; // of tasks that may take longer: mostly other times limit them
    Value lengthOfOthers = 0;            // that are left out, at most
    Value roomBefore = 0;                // the phase whose length counts

    SmallPlan plan;

    bool findWorks();
    bool teamsVary() const;
    std::vector<Precedence> precedences() const;
    bool readLags();
    bool leaveOutOthers();
    bool matters(int work) const;
    Value lengthOfAll() const;
    bool startsEarly(int work) const;
    bool finishesLate(int work) const;
    bool makesExtreme(int work, Extreme extreme) const;

    void readDates();
    template <class ForAll>
    void waitForFallingCosts(const ForAll& forAll);
    std::vector<Value> datesToWaitFor(const Work& work) const;
    Value longestWait(int from) const;
    void beginAnywhere();
    bool isWantedLate(int end) const;
    void addDates(const std::vector<Value>& dates, Value earliest, Value latest, std::vector<Value>& to);
    bool chooseSteps();
    bool hasMoments(Value date) const;
    int inParts(Value time) const;

    Value countStarts() const;
    bool readTasks();
    std::vector<SmallPlan::Way> waysOf(int work) const;
    std::vector<Value> costsOf(int work, const Team& team, Value duration) const;
    std::vector<SmallPlan::Window> startsOf(int work, const Team& team) const;
    std::vector<SmallPlan::Bend> bendsOf(int work, const Team& team, SmallPlan::Window starts) const;
    bool chooseUnit();
    void readOrders();
    void readPhases();
    void addBeginning();
    void readRations();
};

} // namespace interval
