#pragma once

#include "interval/solver/solver.h"
#include "scheduler/engine/plan/FixedDistances.h"
#include "scheduler/engine/plan/ProjectPlan.h"

#include <map>
#include <optional>
#include <set>
#include <unordered_map>

class QXEJob;
class QXEObject;
class QXEResource;
class QXEScheduler;
class QXEVariable;

// Reads a project into a plan, once its model has been calculated: the scheduler's objects add what they know. What no
// plan can say, like texts, is left out: the whole model checks every schedule.
class PlanBuilder {
public:
    using Time = ProjectPlan::Time;

    static std::optional<ProjectPlan> Build(QXEScheduler& scheduler); // nothing without jobs

    struct End { // of a job
        const QXEJob* job;
        bool isFinish;
    };
    // The second comes at least `lag` after the first; strictly: later than that.
    void AddOrder(End first, Time lag, End second, bool strictly = false);
    void AddDistance(End first, Time lag, End second); // exactly
    void KeepApart(const std::vector<QXEJob*>& jobs) { apart_.push_back(jobs); }
    void KeepStartsDifferent(const std::vector<QXEJob*>& jobs) { different_.push_back(jobs); }
    void Name(const QXEVariable* variable) { named_.insert(variable); } // in what no plan can say

    int AddCrew(int capacity); // answers its number
    void AddCrewUse(const QXEJob* job, int crew, int amount);
    void AddStock(const QXEObject* stock, std::vector<ProjectPlan::Supply> supplies); // each with what it adds
    // False: the plan can't tell.
    bool AddStockUse(const QXEJob* job, const QXEObject* stock, double amount, ProjectPlan::Taking taking);
    void RaiseStock(const QXEObject* stock, double amount); // from the beginning on

private:
    struct Job {
        const QXEJob* job = nullptr;
        int node = 0; // a parent's finish is the next one
        Time shortest = 0, longest = 0;
        bool isSpan = false; // a parent that may last shorter or longer, as its sub-jobs do
        std::vector<ProjectPlan::Team> teams;
        int hold = -1; // of a parent; -1: it needs nothing itself
    };
    struct Moment { // a node, or the finish of its job
        int node;
        Time delay, doubt;
        bool isEnd; // of a job whose duration depends on who works
    };
    struct Arc {
        End first, second;
        Time lag;
        bool isStrict;
    };

    QXEScheduler& scheduler_;
    ProjectPlan plan_;
    std::vector<Job> jobs_;
    std::vector<int> numbers_;               // of the jobs, by the object's number; -1: it takes no part
    FixedDistances distances_;               // of the nodes: simple jobs, and the two ends of parents
    std::vector<ProjectPlan::Place> places_; // of the nodes
    std::vector<Arc> arcs_;
    std::vector<int> ranks_;              // of the blocks, in the plan's order
    std::vector<char> isAwaited_, waits_; // by node: something comes after it, or before it
    std::vector<std::vector<QXEJob*>> apart_, different_;
    std::set<const QXEVariable*> named_;
    // By the object: places in the plan's lists, for the usage of a pool that of its first choice.
    std::unordered_map<const QXEObject*, int> people_, groups_, stocks_, choices_;

    explicit PlanBuilder(QXEScheduler& scheduler) : scheduler_(scheduler) {}

    boxarith::int_ival RangeOf(const QXEVariable* variable) const;
    const Job* Find(const QXEJob* job) const; // null: it takes no part
    Job* Find(const QXEJob* job) { return const_cast<Job*>(std::as_const(*this).Find(job)); }
    Moment MomentOf(End end) const;
    void Divide(Time time); // into whole units

    void NumberPeople();
    void ReadJobs();
    void ReadDuration(Job& job);
    void ReadSubjobs();
    void NoteAwaited(std::size_t firstArc);
    void JoinParents();
    bool MayBeShortest(const Job& parent) const;
    bool Join(Job& parent);
    void LengthenJobs();
    std::map<std::pair<int, int>, Time> FindLagsBehindOpenJobs() const;
    void MakeBlocks();
    void LimitStarts(const Job& job);
    bool IsNamed(const QXEJob& job) const;
    void MakeLinks();
    void ReadUsers(Job& job);
    void ReadTightEnds(const Job& parent);
    int AddPerson(); // answers the group of that person alone
    void AddPerson(const std::vector<QXEJob*>& jobs, bool wholeJobs);
    void SpaceEmptyJobs();
    ProjectPlan::Hold& HoldOf(Job& parent);
    void AddPeopleUse(Job& job, ProjectPlan::PeopleUse use);
    static void AddUp(std::vector<ProjectPlan::CrewUse>& uses);
    static void ShareOut(std::vector<ProjectPlan::StockUse>& uses);
    void ReadTakings();
    void Sort();
    void FindNeighbours(const Job& parent);
    Time ShortestTime(const ProjectPlan::Hold& hold, const std::set<int>& inside) const;
    void Measure();
};
