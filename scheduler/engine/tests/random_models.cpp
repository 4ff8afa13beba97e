#include "scheduler/engine/engine.h"

#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <random>
#include <set>
#include <sstream>

// Small models of every kind, solved by the engine and by trying every moment for every job.
namespace {

constexpr int horizon = 6;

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
    int length = horizon;
    auto operator<=>(const Schedule&) const = default;
};

// ---- plainly

bool isComplex(const Model& m, int job) {
    return std::any_of(m.jobs.begin(), m.jobs.end(), [job](const Job& j) { return j.parent == job; });
}

bool inOrder(const Order& o, const Schedule& s) {
    const int left = (o.ends < 2 ? s.start : s.finish)[o.a] + o.lag;
    const int right = (o.ends % 2 == 0 ? s.start : s.finish)[o.b];
    const bool holds[] = {left <= right, left >= right, left<right, left> right, left == right};
    return holds[o.relation];
}

bool apart(const Schedule& s, int a, int b) { return s.finish[a] <= s.start[b] || s.finish[b] <= s.start[a]; }

bool allApart(const Schedule& s, const std::vector<int>& jobs) {
    for (std::size_t i = 0; i < jobs.size(); ++i)
        for (std::size_t j = i + 1; j < jobs.size(); ++j)
            if (!apart(s, jobs[i], jobs[j])) return false;
    return true;
}

// Which resource each use has: (job, resource, exclusive).
std::vector<std::tuple<int, int, bool>> holdings(const Model& m, const Schedule& s) {
    std::vector<std::tuple<int, int, bool>> all;
    for (std::size_t u = 0; u < m.uses.size(); ++u) {
        const Use& use = m.uses[u];
        if (use.resource >= 0) all.push_back({use.job, use.resource, use.exclusive});
        for (const int choice : s.choices[u])
            if (choice > 0) all.push_back({use.job, m.pools[use.pool][choice - 1], use.exclusive});
    }
    return all;
}

bool resourcesHold(const Model& m, const Schedule& s) {
    for (const auto& choices : s.choices)
        for (std::size_t i = 0; i < choices.size(); ++i)
            for (std::size_t j = i + 1; j < choices.size(); ++j)
                if (choices[i] == choices[j]) return false;
    const auto held = holdings(m, s);
    for (std::size_t i = 0; i < held.size(); ++i)
        for (std::size_t j = i + 1; j < held.size(); ++j) {
            const auto [jobA, resourceA, exclusiveA] = held[i];
            const auto [jobB, resourceB, exclusiveB] = held[j];
            if (resourceA != resourceB) continue;
            if (jobA == jobB) return false;
            if ((exclusiveA || exclusiveB) && !apart(s, jobA, jobB)) return false;
        }
    return true;
}

bool workHolds(const Model& m, const Schedule& s) {
    for (std::size_t u = 0; u < m.uses.size(); ++u) {
        const Use& use = m.uses[u];
        if (use.volume == 0) continue;
        int speed = use.resource >= 0 ? m.speeds[use.resource] : 0;
        for (const int choice : s.choices[u])
            if (choice > 0) speed += m.speeds[m.pools[use.pool][choice - 1]];
        if (speed * (s.finish[use.job] - s.start[use.job]) != use.volume) return false;
    }
    return true;
}

bool crewHolds(const Model& m, const Schedule& s) {
    for (int t = 0; t < horizon; ++t) {
        int taken = 0;
        for (const CrewUse& use : m.crew)
            if (s.start[use.job] <= t && t < s.finish[use.job]) taken += use.amount;
        if (taken > m.capacity) return false;
    }
    return true;
}

bool stockHolds(const Model& m, const Schedule& s) {
    std::vector<Taking> takings; // by job alone
    for (const Taking& taking : m.takings) {
        if (taking.job >= 0) takings.push_back(taking);
        if (taking.crew)
            for (const CrewUse& use : m.crew) takings.push_back({taking.amount * use.amount, taking.type, use.job});
        if (taking.resource >= 0)
            for (auto [job, resource, exclusive] : holdings(m, s))
                if (resource == taking.resource) takings.push_back({taking.amount, taking.type, job});
    }
    const auto takenBefore = [&](int t) {
        int sum = 0;
        for (const Taking& taking : takings) {
            const int start = s.start[taking.job], finish = s.finish[taking.job];
            if (taking.type == consumedPerTime) sum += taking.amount * std::clamp(t - start, 0, finish - start);
            if (taking.type == consumedAtStart && start < t) sum += taking.amount;
            if (taking.type == consumedAtFinish && finish < t) sum += taking.amount;
        }
        return sum;
    };
    const auto givenBefore = [&](int t) {
        int sum = m.initial;
        for (auto [time, quantity] : m.intakes)
            if (time < t) sum += quantity;
        return sum;
    };
    constexpr int end = 1000;
    for (auto [time, quantity] : m.intakes)
        if (takenBefore(time) > givenBefore(time)) return false;
    return takenBefore(end) <= givenBefore(end);
}

bool holds(const Model& m, const Schedule& s) {
    for (std::size_t i = 0; i < m.jobs.size(); ++i) {
        if (s.start[i] < 0 || s.finish[i] > s.length) return false;
        if (!isComplex(m, int(i))) continue;
        int first = horizon + 1, last = -1;
        bool tight = false;
        for (std::size_t j = 0; j < m.jobs.size(); ++j)
            if (m.jobs[j].parent == int(i)) {
                first = std::min(first, s.start[j]);
                last = std::max(last, s.finish[j]);
                tight = m.jobs[j].tight;
            }
        if (tight ? s.start[i] != first || s.finish[i] != last : s.start[i] > first || s.finish[i] < last) return false;
    }
    for (const Order& o : m.orders)
        if (!inOrder(o, s)) return false;
    for (const auto& [a, b] : m.eitherOrders)
        if (!inOrder(a, s) && !inOrder(b, s)) return false;
    for (const auto& jobs : m.unsimultaneous)
        if (!allApart(s, jobs)) return false;
    for (const auto& jobs : m.eitherUnsimultaneous)
        if (!allApart(s, jobs) && s.start[jobs[0]] != 0) return false;
    for (const auto& jobs : m.conveyors)
        for (std::size_t i = 0; i < jobs.size(); ++i)
            for (std::size_t j = i + 1; j < jobs.size(); ++j)
                if (s.start[jobs[i]] == s.start[jobs[j]]) return false;
    return resourcesHold(m, s) && workHolds(m, s) && crewHolds(m, s) && stockHolds(m, s);
}

std::vector<int> values(const Model& m, const Schedule& s) {
    std::vector<int> all;
    for (auto [job, sign] : m.goals) all.push_back(sign * (job < 0 ? s.length : s.start[job]));
    return all;
}

// All schedules, or the best ones.
std::set<Schedule> allSchedules(const Model& m) {
    std::set<Schedule> found;
    Schedule s{std::vector<int>(m.jobs.size()), std::vector<int>(m.jobs.size()), {}};
    for (const Use& use : m.uses) s.choices.push_back(std::vector<int>(use.pool >= 0 ? use.units : 0));
    std::function<void(std::size_t, std::size_t)> choose = [&](std::size_t use, std::size_t unit) {
        if (use == m.uses.size()) {
            if (holds(m, s)) found.insert(s);
            return;
        }
        if (unit == s.choices[use].size()) return choose(use + 1, 0);
        const int count = int(m.pools[m.uses[use].pool].size());
        for (int c = m.uses[use].strong ? 1 : 0; c <= count; ++c) {
            s.choices[use][unit] = c;
            choose(use, unit + 1);
        }
    };
    std::function<void(std::size_t)> place = [&](std::size_t job) {
        if (job == m.jobs.size()) {
            const bool shortens = !m.goals.empty();
            if (shortens) s.length = *std::max_element(s.finish.begin(), s.finish.end());
            do choose(0, 0);
            while (shortens && ++s.length <= horizon);
            s.length = horizon;
            return;
        }
        for (int start = 0; start <= horizon; ++start)
            for (int d = m.jobs[job].shortest; d <= m.jobs[job].longest && start + d <= horizon; ++d) {
                s.start[job] = start;
                s.finish[job] = start + d;
                place(job + 1);
            }
    };
    place(0);
    if (m.goals.empty() || found.empty()) return found;
    std::vector<int> best = values(m, *found.begin());
    for (const Schedule& schedule : found) best = std::min(best, values(m, schedule));
    std::erase_if(found, [&](const Schedule& schedule) { return values(m, schedule) != best; });
    return found;
}

// ---- by the engine

// Chosen resources don't tell which unit stayed empty.
Schedule asRead(Schedule schedule) {
    for (auto& choices : schedule.choices) std::erase(choices, 0);
    return schedule;
}

struct Engine {
    const Model& m;
    IQXEScheduler& s = IQXEScheduler::create("Project");
    std::vector<IQXEJob*> jobs;
    std::vector<IQXEPoolUsage*> poolUsages; // by use; null: none
    std::vector<IQXEResource*> resources;

    explicit Engine(const Model& model) : m(model) {
        if (m.goals.empty())
            s.QXIGetMainJob()->SetFinishValue(horizon);
        else
            s.QXIGetMainJob()->SetFinishValue(0, horizon);
        for (const Job& job : m.jobs) {
            jobs.push_back(&IQXEJob::create("Job", &s, nullptr));
            jobs.back()->SetDurationValue(job.shortest, job.longest);
        }
        for (std::size_t i = 0; i < jobs.size(); ++i)
            if (m.jobs[i].parent >= 0) jobs[m.jobs[i].parent]->QXIAddSubjob(jobs[i], m.jobs[i].tight);
        for (const Order& o : m.orders) order(o);
        for (const auto& [a, b] : m.eitherOrders) IQXEBoolConstraint::create(&order(a), 17, &order(b), &s);
        for (const auto& group : m.unsimultaneous) IQXEConstraintUnsimultJobs::create(&pool(group), &s);
        for (const auto& group : m.eitherUnsimultaneous)
            IQXEBoolConstraint::create(
                &IQXEConstraintUnsimultJobs::create(&pool(group), &s), 17,
                &IQXEComparison::create(jobs[group[0]]->QXIGetStart(), 9, &IQXEIntConstant::create(0, &s), &s), &s);
        for (const auto& group : m.conveyors) IQXEConstraintConveyorJobs::create(&pool(group), &s);
        makeResources();
        for (auto [job, sign] : m.goals) {
            if (job < 0)
                IQXEMinimizeJobDuration::create(s.QXIGetMainJob(), &s);
            else if (sign > 0)
                IQXEMinimize::create(jobs[job]->QXIGetStart(), &s);
            else
                IQXEMaximize::create(jobs[job]->QXIGetStart(), &s);
        }
    }
    ~Engine() { IQXEScheduler::destroy(s); }

    IQXEConstraintJobOrder& order(const Order& o) {
        return IQXEConstraintJobOrder::create(jobs[o.a], jobs[o.b], JobSlotsPair(o.ends), RelationType(o.relation),
                                              o.lag, &s);
    }
    IQXEJobPool& pool(const std::vector<int>& group) {
        IQXEJobPool& pool = IQXEJobPool::create(&s);
        for (const int job : group) pool.QXIAddJob(*jobs[job]);
        return pool;
    }

    void makeResources() {
        IQXEQuantityResource& stock = IQXEQuantityResource::create("Stock", &s, nullptr);
        stock.SetInitialQuantityValue(m.initial / 10.0, m.initial / 10.0);
        if (m.takings.empty()) stock.SetConsumptionValue(0, 0);
        for (auto [time, quantity] : m.intakes) stock.AddBreak(time, time, quantity / 10.0, quantity / 10.0);
        const auto taking = [&](const Taking& t) {
            return &IQXEQuantityResourceUsage::create("", &stock, t.amount / 10.0, t.amount / 10.0,
                                                      ConsumptionType(t.type), &s);
        };
        IQXEDiscreteResource& crew = IQXEDiscreteResource::create("Crew", &s, nullptr);
        crew.SetCapacityValue(m.capacity, m.capacity);
        IQXEResourceClass& people = IQXEResourceClass::create("People", &s);
        people.QXIAddSlot(&IQXEIntVariable::create("Speed", &s));
        for (int i = 0; i < m.resources; ++i) {
            resources.push_back(&IQXEResource::create("Resource", &s, &people));
            resources.back()->QXIGetSlot("Speed")->SetValue(m.speeds[i]);
        }
        for (const Taking& t : m.takings) {
            if (t.job >= 0) jobs[t.job]->QXIAttachQuantityResource(taking(t));
            if (t.crew) crew.QXIAttachQuantityResource(taking(t));
            if (t.resource >= 0) resources[t.resource]->QXIAttachQuantityResource(taking(t));
        }
        for (const CrewUse& use : m.crew)
            jobs[use.job]->QXIAttachDiscreteResource(
                &IQXEDiscreteResourceUsage::create("", &crew, use.amount, use.amount, &s));
        std::vector<IQXEResourcePool*> pools;
        for (const auto& members : m.pools) {
            pools.push_back(&IQXEResourcePool::create(&s));
            for (const int resource : members) pools.back()->QXIAddResource(*resources[resource]);
        }
        for (const Use& use : m.uses) {
            poolUsages.push_back(nullptr);
            IQXEIntVariable* volume = use.volume > 0 ? &IQXEIntVariable::create("Work", &s) : nullptr;
            if (volume) volume->SetValue(use.volume);
            if (use.resource >= 0) {
                jobs[use.job]->QXIAttachResource(resources[use.resource], "", use.exclusive, "Speed", volume);
                continue;
            }
            poolUsages.back() =
                &IQXEPoolUsage::create(pools[use.pool], use.units, use.exclusive, use.strong, "Speed", volume, &s);
            jobs[use.job]->QXIAttachPool(poolUsages.back());
        }
    }

    Schedule read() {
        Schedule schedule;
        const auto exact = [](auto read) {
            int low = 0, high = -1;
            read(low, high);
            EXPECT_EQ(low, high);
            return low;
        };
        for (IQXEJob* job : jobs) {
            schedule.start.push_back(exact([job](int& a, int& b) { job->GetStartValue(a, b); }));
            schedule.finish.push_back(exact([job](int& a, int& b) { job->GetFinishValue(a, b); }));
        }
        schedule.length = exact([this](int& a, int& b) { s.QXIGetMainJob()->GetFinishValue(a, b); });
        schedule.choices = readChoices();
        return schedule;
    }

    std::vector<std::vector<int>> readChoices() {
        std::vector<std::vector<int>> all;
        for (std::size_t u = 0; u < poolUsages.size(); ++u) {
            all.emplace_back();
            if (!poolUsages[u]) continue;
            std::pair<IQXEResourcePool*, std::vector<int>*> data{poolUsages[u]->QXIGetPool(), &all[u]};
            poolUsages[u]->ForEachResource(
                [](IQXEResource& resource, void* all) {
                    auto& [pool, places] = *static_cast<decltype(data)*>(all);
                    places->push_back(int(pool->QXIIndexOfResource(&resource)));
                },
                &data);
        }
        return all;
    }

    // Whether the present ranges hold the schedule.
    bool allows(const Schedule& schedule) {
        for (std::size_t i = 0; i < jobs.size(); ++i) {
            int startLow, startHigh, finishLow, finishHigh;
            jobs[i]->GetStartValue(startLow, startHigh);
            jobs[i]->GetFinishValue(finishLow, finishHigh);
            if (schedule.start[i] < startLow || schedule.start[i] > startHigh || schedule.finish[i] < finishLow ||
                schedule.finish[i] > finishHigh)
                return false;
        }
        return readChoices() == asRead(schedule).choices;
    }

    int prepare() { return s.PreGenerate() || s.Generate() || s.PostGenerate() || s.Calculate(); }
};

// ---- models

class Maker {
public:
    explicit Maker(unsigned seed) : random_(seed) {}

    Model make() {
        Model m;
        const int count = pick(2, 4);
        for (int i = 0; i < count; ++i) {
            const int shortest = pick(0, 5) ? pick(1, 3) : 0;
            m.jobs.push_back({shortest, shortest + (pick(0, 5) ? 0 : 1)});
        }
        for (int i = pick(0, 2); i > 0; --i) m.orders.push_back(order(count));
        if (chance(4)) m.unsimultaneous.push_back(group(count));
        if (chance(8)) m.conveyors.push_back(group(count));
        if (chance(8)) m.eitherOrders.push_back({order(count), order(count)});
        if (chance(8)) m.eitherUnsimultaneous.push_back(group(count));
        if (chance(2)) addResources(m, count);
        if (chance(3)) {
            m.capacity = pick(2, 4);
            for (const int job : group(count)) m.crew.push_back({job, pick(1, 3)});
        }
        if (chance(3)) addStock(m, count);
        if (count <= 3 && chance(4)) addParent(m, count);
        if (chance(2)) {
            m.goals.push_back({-1, 1});
            if (chance(3)) m.goals.push_back({pick(0, count - 1), pick(0, 1) ? 1 : -1});
        }
        return m;
    }

private:
    std::mt19937 random_;

    int pick(int low, int high) { return low + int(random_() % unsigned(high - low + 1)); }
    bool chance(int oneIn) { return pick(1, oneIn) == 1; }

    Order order(int count) {
        const int a = pick(0, count - 1), b = (a + pick(1, count - 1)) % count;
        return {a, b, pick(0, 3), pick(0, 4), pick(-3, 2)};
    }
    std::vector<int> group(int count) {
        std::vector<int> jobs;
        for (int i = 0; i < count; ++i)
            if (pick(0, 3)) jobs.push_back(i);
        if (jobs.empty()) jobs.push_back(0);
        return jobs;
    }
    void addResources(Model& m, int count) {
        m.resources = pick(1, 3);
        for (int i = 0; i < m.resources; ++i) m.speeds.push_back(pick(1, 3));
        const int pools = pick(0, 2);
        for (int p = 0; p < pools; ++p) {
            std::vector<int> members;
            for (int r = 0; r < m.resources; ++r)
                if (pick(0, 3)) members.push_back(r);
            if (!members.empty()) m.pools.push_back(members);
        }
        std::set<std::pair<int, int>> direct;
        for (int i = pick(1, 3); i > 0; --i) {
            Use use{pick(0, count - 1)};
            use.exclusive = pick(0, 2) > 0;
            if (m.pools.empty() || chance(3)) {
                use.resource = pick(0, m.resources - 1);
                if (!direct.insert({use.job, use.resource}).second) continue;
            } else {
                use.pool = pick(0, int(m.pools.size()) - 1);
                use.units = chance(4) ? pick(0, 3) : 1;
                use.strong = pick(0, 2) > 0;
            }
            if (chance(4)) {
                use.volume = pick(1, 6);
                m.jobs[use.job].shortest = 0;
                m.jobs[use.job].longest = 4;
            }
            m.uses.push_back(use);
        }
    }
    void addStock(Model& m, int count) {
        m.initial = pick(0, 6);
        for (int i = pick(0, 2); i > 0; --i) m.intakes.push_back({pick(0, horizon), pick(1, 5)});
        for (const int job : group(count)) m.takings.push_back({pick(1, 3), pick(0, 2), job});
        if (m.resources > 0 && chance(2)) m.takings.push_back({pick(1, 3), pick(0, 2), -1, pick(0, m.resources - 1)});
        if (!m.crew.empty() && chance(2)) m.takings.push_back({1, pick(0, 2), -1, -1, true});
    }
    void addParent(Model& m, int count) {
        const bool tight = pick(0, 1);
        m.jobs.push_back({0, horizon});
        for (const int job : group(count)) {
            m.jobs[job].parent = count;
            m.jobs[job].tight = tight;
        }
        if (chance(2)) m.orders.push_back(order(count + 1));
        if (chance(4)) m.unsimultaneous.push_back(group(count + 1));
        if (m.capacity > 0 && chance(3)) m.crew.push_back({count, 1});
    }
};

std::string describe(const Model& m) {
    std::ostringstream out;
    for (const Job& j : m.jobs)
        out << "job " << j.shortest << ".." << j.longest << " in " << j.parent << j.tight << "\n";
    const auto order = [&](const Order& o) {
        out << "order " << o.a << " " << o.b << " ends " << o.ends << " rel " << o.relation << " lag " << o.lag << "\n";
    };
    const auto group = [&](const char* title, const std::vector<int>& jobs) {
        out << title;
        for (const int job : jobs) out << " " << job;
        out << "\n";
    };
    for (const Order& o : m.orders) order(o);
    for (const auto& [a, b] : m.eitherOrders) out << "either ", order(a), out << " or ", order(b);
    for (const auto& jobs : m.unsimultaneous) group("unsimultaneous", jobs);
    for (const auto& jobs : m.eitherUnsimultaneous) group("either unsimultaneous", jobs);
    for (const auto& jobs : m.conveyors) group("conveyor", jobs);
    for (const auto& pool : m.pools) group("pool", pool);
    for (const Use& u : m.uses)
        out << "job " << u.job << " uses " << u.resource << " pool " << u.pool << " units " << u.units << " exclusive "
            << u.exclusive << " strong " << u.strong << " volume " << u.volume << "\n";
    for (const CrewUse& u : m.crew) out << "job " << u.job << " takes " << u.amount << " of " << m.capacity << "\n";
    if (!m.takings.empty()) out << "stock " << m.initial << "\n";
    for (auto [time, quantity] : m.intakes) out << "intake " << quantity << " at " << time << "\n";
    for (const Taking& t : m.takings)
        out << "taken " << t.amount << " type " << t.type << " job " << t.job << " resource " << t.resource << " crew "
            << t.crew << "\n";
    for (auto [job, sign] : m.goals) out << "goal " << job << " " << sign << "\n";
    return out.str();
}

std::string describe(const Schedule& s) {
    std::ostringstream out;
    for (std::size_t i = 0; i < s.start.size(); ++i) out << s.start[i] << ".." << s.finish[i] << "  ";
    for (const auto& choices : s.choices) {
        out << "[";
        for (const int choice : choices) out << " " << choice;
        out << " ]";
    }
    out << " length " << s.length;
    return out.str();
}

class RandomModels : public testing::TestWithParam<int> {};

TEST_P(RandomModels, AgreeWithBruteForce) {
    constexpr int models = 300, mostSchedules = 3000;
    for (int i = 0; i < models; ++i) {
        const unsigned seed = unsigned(GetParam() * models + i);
        const Model m = Maker(seed).make();
        const std::set<Schedule> expected = allSchedules(m);
        if (expected.size() > mostSchedules) continue;
        SCOPED_TRACE("seed " + std::to_string(seed) + "\n" + describe(m));
        std::multiset<Schedule> left;
        for (const Schedule& schedule : expected) left.insert(asRead(schedule));

        Engine engine(m);
        engine.s.SetOptStrategy(seed % 5);
        if (seed % 3 == 0) engine.s.HeuristicsOn(hJobShop);
        const bool possible = engine.prepare() == 0;
        std::size_t count = 0;
        while (possible && engine.s.SkipToNextSolution() == ssFound) {
            engine.s.GetCurrentSolution();
            const Schedule schedule = engine.read();
            const auto place = left.find(schedule);
            ASSERT_TRUE(place != left.end()) << "wrong or repeated, the " << count + 1 << "th: " << describe(schedule);
            left.erase(place);
            ++count;
        }
        ASSERT_EQ(count, expected.size());
    }
}

// Each narrowed solution is one set of decisions: every schedule lies within exactly one that has its orders, and each
// holds at least one schedule.
TEST_P(RandomModels, NarrowedSolutionsHoldAllSchedules) {
    constexpr int models = 60, mostSchedules = 1000;
    for (int i = 0; i < models; ++i) {
        const unsigned seed = unsigned(GetParam() * models + i);
        Model m = Maker(seed).make();
        m.goals.resize(std::min<std::size_t>(m.goals.size(), seed % 2));
        std::set<Schedule> schedules = allSchedules(m);
        if (schedules.size() > mostSchedules) continue;
        SCOPED_TRACE("seed " + std::to_string(seed) + "\n" + describe(m));
        Engine engine(m);
        engine.s.SetSolutionOption(IQXEScheduler::soNarrowed);
        ASSERT_EQ(engine.prepare() == 0 || schedules.empty(), true);
        SolutionState state;
        std::set<Schedule> seen;
        while ((state = engine.s.SkipToNextSolution()) == ssFound) {
            engine.s.GetCurrentSolution();
            const std::size_t before = seen.size();
            bool holdsOne = false;
            for (const Schedule& schedule : schedules)
                if (engine.allows(schedule)) {
                    holdsOne = true;
                    seen.insert(schedule);
                }
            ASSERT_TRUE(holdsOne) << "after " << before;
        }
        if (state != ssNotStarted) {
            ASSERT_EQ(seen.size(), schedules.size());
        }
    }
}

INSTANTIATE_TEST_SUITE_P(All, RandomModels, testing::Range(0, 10));

} // namespace
