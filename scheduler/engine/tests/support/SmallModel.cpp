/*
 * Finds the schedules of a small model by brute force, to compare a scheduler with. One schedule
 * is filled in place, first with times and then with the resources chosen from pools, and holds()
 * judges each complete one against all rules of the model. If there are goals, the best ones are
 * kept. The file also makes random models from a seed, scales them to other units and prints them.
 * The number of tries grows exponentially with the jobs, so models for the full enumeration have
 * to stay small.
 */
#include "scheduler/engine/tests/support/SmallModel.h"
#include "scheduler/engine/IQXEQuantityResource.h"

#include <algorithm>
#include <functional>
#include <random>
#include <sstream>
#include <tuple>

namespace small {

namespace {

bool isComplex(const Model& m, int job) {
    return std::any_of(m.jobs.begin(), m.jobs.end(), [job](const Job& j) { return j.parent == job; });
}

bool inOrder(const Order& o, const Schedule& s) {
    // The number ends picks both moments: 0 start and start, 1 start and finish, 2 finish and
    // start, 3 finish and finish. The lag is added to the first job's moment. With ends 2, lag 1
    // and relation 0, a job that finishes at 3 lets the other start at 4 or later.
    const int left = (o.ends < 2 ? s.start : s.finish)[o.a] + o.lag;
    const int right = (o.ends % 2 == 0 ? s.start : s.finish)[o.b];
    // The relation is an index into this list. The Project in SmallProject.h casts the same
    // numbers to RelationType, and ends to JobSlotsPair, so the order must match those enums.
    const bool holds[] = {left <= right, left >= right, left<right, left> right, left == right};
    return holds[o.relation];
}

// Jobs that touch are apart: one may start at 3 when the other finishes at 3. A job without
// duration still collides inside another: 2..2 is not apart from 1..4.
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
        // A choice counts the pool's members from 1, and 0 is a unit left empty. In the pool {0,
        // 2} the choice 2 means resource 2. A use without a pool has no choices, so its pool index
        // of -1 is not looked up.
        for (const int choice : s.choices[u])
            if (choice > 0) all.push_back({use.job, m.pools[use.pool][choice - 1], use.exclusive});
    }
    return all;
}

bool resourcesHold(const Model& m, const Schedule& s) {
    // Units of one use need different choices. That includes 0, so at most one unit of a use can
    // stay empty.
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
            // A job can't hold one resource twice, not even through two different uses that are
            // both shared.
            if (jobA == jobB) return false;
            // Shared uses may overlap, but a single exclusive one among the two is enough to keep
            // the jobs apart.
            if ((exclusiveA || exclusiveB) && !apart(s, jobA, jobB)) return false;
        }
    return true;
}

bool workHolds(const Model& m, const Schedule& s) {
    for (std::size_t u = 0; u < m.uses.size(); ++u) {
        const Use& use = m.uses[u];
        if (use.volume == 0) continue;
        // The speeds of a direct resource and of the chosen ones add up, and the work must come
        // out exactly: speeds 1 and 2 for two hours do a volume of 6, not 5. Without a resource
        // the speed is 0, so a positive volume can't be done.
        int speed = use.resource >= 0 ? m.speeds[use.resource] : 0;
        for (const int choice : s.choices[u])
            if (choice > 0) speed += m.speeds[m.pools[use.pool][choice - 1]];
        if (speed * (s.finish[use.job] - s.start[use.job]) != use.volume) return false;
    }
    return true;
}

bool crewHolds(const Model& m, const Schedule& s) {
    // What is taken can rise just when a job starts, so the starts are the moments to look at. A
    // job without duration takes nothing, as its finish isn't after t.
    for (const int t : s.start) { // else nobody begins
        int taken = 0;
        for (const CrewUse& use : m.crew)
            if (s.start[use.job] <= t && t < s.finish[use.job]) taken += use.amount;
        if (taken > m.capacity) return false;
    }
    return true;
}

bool stockHolds(const Model& m, const Schedule& s) {
    // Takings of the crew or of a resource are rewritten as takings of the jobs that use them. If
    // the crew takes 2 per member and a job uses 3 members, that job takes 6.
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
            // The elapsed part of the job counts: with 3 per hour and a job from 2 to 5, 6 are
            // taken before 4. After the finish the clamp keeps it at 9.
            if (taking.type == consumedPerTime) sum += taking.amount * std::clamp(t - start, 0, finish - start);
            if (taking.type == consumedAtStart && start < t) sum += taking.amount;
            if (taking.type == consumedAtFinish && finish < t) sum += taking.amount;
        }
        return sum;
    };
    const auto givenBefore = [&](int t) {
        int sum = m.initial;
        // An intake at t counts from t + 1 on, just as a taking at t does, so what arrives at a
        // moment can be used at that same moment.
        for (auto [time, quantity] : m.intakes)
            if (time < t) sum += quantity;
        return sum;
    };
    // Between two events the stock given stays the same and the amount taken grows evenly, so the
    // worst cases lie at the events. Looking at t and t + 1 covers both sides of a jump.
    std::vector<int> events{m.horizon};
    for (auto [time, quantity] : m.intakes) events.push_back(time);
    for (const Taking& taking : takings) events.insert(events.end(), {s.start[taking.job], s.finish[taking.job]});
    const auto suffices = [&](int t) { return takenBefore(t) <= givenBefore(t); };
    return std::all_of(events.begin(), events.end(), [&](int t) { return suffices(t) && suffices(t + 1); });
}

std::vector<int> values(const Model& m, const Schedule& s) {
    std::vector<int> all;
    // Goals become numbers of which less is better. For a length of 6 and a wish that job 2, which
    // starts at 3, starts late, the result is {6, -3}.
    for (auto [job, sign] : m.goals) all.push_back(sign * (job < 0 ? s.length : s.start[job]));
    return all;
}

} // namespace

bool holds(const Model& m, const Schedule& s) {
    for (std::size_t i = 0; i < m.jobs.size(); ++i) {
        // The schedule's own length is the limit here, not the horizon, as the length may itself
        // be a goal.
        if (s.start[i] < 0 || s.finish[i] > s.length) return false;
        if (!isComplex(m, int(i))) continue;
        int first = m.horizon + 1, last = -1;
        bool tight = false;
        for (std::size_t j = 0; j < m.jobs.size(); ++j)
            if (m.jobs[j].parent == int(i)) {
                first = std::min(first, s.start[j]);
                last = std::max(last, s.finish[j]);
                // The last child's flag decides for the whole parent, so the children of one
                // parent need the same one, as addParent() gives them.
                tight = m.jobs[j].tight;
            }
        // A tight parent spans exactly from its first child's start to its last child's finish.
        // Otherwise it must merely contain them.
        if (tight ? s.start[i] != first || s.finish[i] != last : s.start[i] > first || s.finish[i] < last) return false;
    }
    for (const Order& o : m.orders)
        if (!inOrder(o, s)) return false;
    for (const auto& [a, b] : m.eitherOrders)
        if (!inOrder(a, s) && !inOrder(b, s)) return false;
    for (const auto& jobs : m.unsimultaneous)
        if (!allApart(s, jobs)) return false;
    // The first job of the group is looked at, so a group here must not be empty.
    for (const auto& jobs : m.eitherUnsimultaneous)
        if (!allApart(s, jobs) && s.start[jobs[0]] != 0) return false;
    for (const auto& jobs : m.conveyors)
        for (std::size_t i = 0; i < jobs.size(); ++i)
            for (std::size_t j = i + 1; j < jobs.size(); ++j)
                if (s.start[jobs[i]] == s.start[jobs[j]]) return false;
    return resourcesHold(m, s) && workHolds(m, s) && crewHolds(m, s) && stockHolds(m, s);
}

std::set<Schedule> allSchedules(const Model& m) {
    std::set<Schedule> found;
    Schedule s{std::vector<int>(m.jobs.size()), std::vector<int>(m.jobs.size()), {}, m.horizon};
    // A direct use gets an empty list, whatever its units say, so choose() passes on to the next
    // use at once.
    for (const Use& use : m.uses) s.choices.push_back(std::vector<int>(use.pool >= 0 ? use.units : 0));
    std::function<void(std::size_t, std::size_t)> choose = [&](std::size_t use, std::size_t unit) {
        if (use == m.uses.size()) {
            if (holds(m, s)) found.insert(s);
            return;
        }
        if (unit == s.choices[use].size()) return choose(use + 1, 0);
        const int count = int(m.pools[m.uses[use].pool].size());
        // A strong use has to fill each unit and so starts at 1. A weak use of 2 units in a pool
        // of 3 tries 4 * 4 = 16 combinations, and holds() sorts out the equal ones.
        for (int c = m.uses[use].strong ? 1 : 0; c <= count; ++c) {
            s.choices[use][unit] = c;
            choose(use, unit + 1);
        }
    };
    std::function<void(std::size_t)> place = [&](std::size_t job) {
        if (job == m.jobs.size()) {
            const bool shortens = !m.goals.empty();
            // With goals, each length from the latest finish to the horizon is tried: for a finish
            // of 4 and a horizon of 6 these are 4, 5 and 6. This needs at least one job, as there
            // is no latest finish otherwise.
            if (shortens) s.length = *std::max_element(s.finish.begin(), s.finish.end());
            do choose(0, 0);
            while (shortens && ++s.length <= m.horizon);
            s.length = m.horizon;
            return;
        }
        for (int start = 0; start <= m.horizon; ++start)
            for (int d = m.jobs[job].shortest; d <= m.jobs[job].longest && start + d <= m.horizon; ++d) {
                s.start[job] = start;
                s.finish[job] = start + d;
                place(job + 1);
            }
    };
    place(0);
    if (m.goals.empty() || found.empty()) return found;
    // Vectors are compared from the front, so the first goal decides and later ones break ties.
    // All schedules that reach the best values are kept, not just one.
    std::vector<int> best = values(m, *found.begin());
    for (const Schedule& schedule : found) best = std::min(best, values(m, schedule));
    std::erase_if(found, [&](const Schedule& schedule) { return values(m, schedule) != best; });
    return found;
}

// ---- random ones

namespace {

// Draws a model from one random sequence. The same seed gives the same model as long as the draws
// keep their number and order; one more draw changes whatever is drawn after it.
class Maker {
public:
    explicit Maker(unsigned seed) : random_(seed) {}

    Model make(int fewest, int most) {
        Model m;
        const int count = pick(fewest, most);
        for (int i = 0; i < count; ++i) {
            // About one job in six has no shortest duration, and one in six may last an hour
            // longer than its shortest.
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
        // The parent can have any duration, which at a horizon of 6 means 28 placements for it
        // alone. So beyond three jobs it comes in just when at least five were asked for.
        if ((count <= 3 || fewest > 4) && chance(4)) addParent(m, count);
        if (chance(2)) {
            m.goals.push_back({-1, 1});
            if (chance(3)) m.goals.push_back({pick(0, count - 1), pick(0, 1) ? 1 : -1});
        }
        return m;
    }

private:
    std::mt19937 random_;

    // Both ends are included. The range must not be empty, as high = low - 1 would divide by zero.
    int pick(int low, int high) { return low + int(random_() % unsigned(high - low + 1)); }
    bool chance(int oneIn) { return pick(1, oneIn) == 1; }

    Order order(int count) {
        // The second job is found by a step of 1 to count - 1 around the circle, so it differs
        // from the first: with 4 jobs, 3 and a step of 2 give 1. This needs at least two jobs.
        const int a = pick(0, count - 1), b = (a + pick(1, count - 1)) % count;
        return {a, b, pick(0, 3), pick(0, 4), pick(-3, 2)};
    }
    std::vector<int> group(int count) {
        std::vector<int> jobs;
        for (int i = 0; i < count; ++i)
            if (pick(0, 3)) jobs.push_back(i);
        // Each job joins with a chance of three in four, and job 0 steps in when none did. Callers
        // rely on a group that isn't empty.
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
            // Empty pools are dropped, so there may be fewer than were drawn, or none. That is why
            // uses look at the pools themselves and not at this count.
            if (!members.empty()) m.pools.push_back(members);
        }
        std::set<std::pair<int, int>> direct;
        for (int i = pick(1, 3); i > 0; --i) {
            Use use{pick(0, count - 1)};
            use.exclusive = pick(0, 2) > 0;
            if (m.pools.empty() || chance(3)) {
                use.resource = pick(0, m.resources - 1);
                // The same job and resource twice could not hold, as resourcesHold() forbids it,
                // so the repeated use is left out.
                if (!direct.insert({use.job, use.resource}).second) continue;
            } else {
                use.pool = pick(0, int(m.pools.size()) - 1);
                use.units = chance(4) ? pick(0, 3) : 1;
                use.strong = pick(0, 2) > 0;
            }
            if (chance(4)) {
                use.volume = pick(1, 6);
                // The duration now follows from the work and the speeds, so the job gets the range
                // 0..4 in place of the one drawn before.
                m.jobs[use.job].shortest = 0;
                m.jobs[use.job].longest = 4;
            }
            m.uses.push_back(use);
        }
    }
    void addStock(Model& m, int count) {
        m.initial = pick(0, 6);
        for (int i = pick(0, 2); i > 0; --i) m.intakes.push_back({pick(0, m.horizon), pick(1, 5)});
        for (const int job : group(count)) m.takings.push_back({pick(1, 3), pick(0, 2), job});
        if (m.resources > 0 && chance(2)) m.takings.push_back({pick(1, 3), pick(0, 2), -1, pick(0, m.resources - 1)});
        if (!m.crew.empty() && chance(2)) m.takings.push_back({1, pick(0, 2), -1, -1, true});
    }
    void addParent(Model& m, int count) {
        const bool tight = pick(0, 1);
        // The parent is appended and so gets the index count. This is right as long as the model
        // has exactly count jobs up to here.
        m.jobs.push_back({0, m.horizon});
        // The group is drawn from the jobs before the parent, so it can't become its own child.
        // The orders and groups below may include it.
        for (const int job : group(count)) {
            m.jobs[job].parent = count;
            m.jobs[job].tight = tight;
        }
        if (chance(2)) m.orders.push_back(order(count + 1));
        if (chance(4)) m.unsimultaneous.push_back(group(count + 1));
        if (m.capacity > 0 && chance(3)) m.crew.push_back({count, 1});
        if (m.resources > 0 && chance(2)) {
            Use use{count};
            use.resource = pick(0, m.resources - 1);
            m.uses.push_back(use);
        }
    }
};

} // namespace

Model randomModel(unsigned seed, int fewestJobs, int mostJobs) { return Maker(seed).make(fewestJobs, mostJobs); }

Model inUnits(Model m, int unit) {
    m.horizon *= unit;
    for (Job& job : m.jobs) {
        job.shortest *= unit;
        job.longest *= unit;
    }
    for (Order& order : m.orders) order.lag *= unit;
    for (auto& [a, b] : m.eitherOrders) {
        a.lag *= unit;
        b.lag *= unit;
    }
    for (Use& use : m.uses) use.volume *= unit;
    m.initial *= unit;
    for (auto& [time, quantity] : m.intakes) {
        time *= unit;
        quantity *= unit;
    }
    // Amounts per time stay as they are, because the longer time already multiplies them: 2 per
    // hour for 3 hours take 6, and in units of 60 they take 2 * 180 = 360, which is 6 * 60.
    for (Taking& taking : m.takings)
        if (taking.type != consumedPerTime) taking.amount *= unit;
    return m;
}

std::string describe(const Model& m) {
    std::ostringstream out;
    // Parent and tightness are printed without a gap: "in -10" is parent -1 and not tight, "in 31"
    // is parent 3 and tight.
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
    // The order is printed by the lambda itself, which returns nothing, so commas and not << join
    // the parts and keep them in sequence.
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

} // namespace small
