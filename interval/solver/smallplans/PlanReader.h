#pragma once
#include "interval/solver/smallplans/PlanDates.h"
#include "interval/solver/smallplans/SmallPlan.h"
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
    Lags lags;
    std::vector<char> stretches;    // by work: it may pay to take longer than it must
    bool hasOneCost = false;        // a single time
    Value lengthOfOthers = 0;       // that are left out, at most
    Value latestTied = -valueLimit; // so late may a task be of which rules say more than orders
    std::optional<PlanDates> dates;

    SmallPlan plan;

    bool findWorks();
    bool teamsVary() const;
    std::vector<char> findTied();
    bool leaveOutOthers();
    bool matters(int work) const;
    Value lengthOfAll() const;
    bool startsEarly(int work) const;
    bool finishesLate(int work) const;
    bool makesExtreme(int work, Extreme extreme) const;

    bool chooseSteps();
    void lookBesideSteps();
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
    bool isNeedless(int kind) const;
    void addBeginning();
    bool isLastEndLoose() const;
    void leaveOutLastEnd();
    void readRations();
};

} // namespace interval
