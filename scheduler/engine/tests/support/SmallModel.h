#pragma once

#include <compare>
#include <set>
#include <string>
#include <utility>
#include <vector>

// Small models of every kind, and all their schedules, by trying every moment for every job.
namespace small {

struct Job {
    int shortest, longest;
    int parent = -1; // a complex job
    bool tight = false;
};
struct Order {
    int a, b, ends, relation, lag;
};
struct Use { // of one resource, or of units of a pool
    int job, resource = -1, pool = -1, units = 1;
    bool exclusive = true, strong = true;
    int volume = 0; // of work, which the chosen resources do at their speeds; 0: none
};
struct CrewUse {
    int job, amount;
};
struct Taking { // of a stock, in tenths; by a job, a resource or the crew
    int amount, type, job = -1, resource = -1;
    bool crew = false;
};
struct Model {
    int horizon = 6; // no job ends later
    std::vector<Job> jobs;
    std::vector<Order> orders;
    std::vector<std::vector<int>> unsimultaneous, conveyors;
    std::vector<std::pair<Order, Order>> eitherOrders;
    std::vector<std::vector<int>> eitherUnsimultaneous; // or the first of them starts at 0
    int resources = 0;
    std::vector<int> speeds;
    std::vector<std::vector<int>> pools;
    std::vector<Use> uses;
    int capacity = 0;
    std::vector<CrewUse> crew;
    int initial = 0;
    std::vector<std::pair<int, int>> intakes;
    std::vector<Taking> takings;
    // What is to be made small: the project's length (-1), or the start of a job; negative: large.
    std::vector<std::pair<int, int>> goals; // (job, sign)
};

struct Schedule {
    std::vector<int> start, finish; // by job, the complex ones included
    std::vector<std::vector<int>> choices;
    int length = 0;
    auto operator<=>(const Schedule&) const = default;
};

// All schedules, or the best ones.
std::set<Schedule> allSchedules(const Model& m);
bool holds(const Model& m, const Schedule& s);

Model randomModel(unsigned seed, int fewestJobs = 2, int mostJobs = 4);
// The same model with times that are so much longer, and more to take from stocks for it.
Model inUnits(Model m, int unit);

std::string describe(const Model& m);
std::string describe(const Schedule& s);

} // namespace small
