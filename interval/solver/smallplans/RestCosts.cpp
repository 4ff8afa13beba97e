/*
 * Reckons what a beginning costs at least in the end: what is spent, less the prices of people's
 * time, plus the least for each undone task and for each end. The constructor reads what stays the
 * same for all beginnings: groups for the ends, teams for the crews, people and crowds for the
 * limits. For one beginning, `look` gathers what doesn't hang on the time, and `from` sums up for
 * a time, so a view can serve several times. Prices are held by reference and pointer and have to
 * outlive this.
 */
#include "interval/solver/smallplans/RestCosts.h"
#include <bit>

namespace interval {

// The places of all people of these kinds.
static std::vector<int> peopleOf(const Beginnings& rules, SmallPlan::Kinds kinds) {
    std::vector<int> people;
    for (; kinds != 0; kinds &= kinds - 1) {
        const int kind = std::countr_zero(kinds);
        for (int i = rules.firstOf(kind); i < rules.firstOf(kind + 1); ++i) people.push_back(i);
    }
    return people;
}

RestCosts::RestCosts(const SmallPlan& plan, const TimePrices& prices, const Beginnings& rules)
    : plan(plan), prices(prices), groups(plan.ends.size()) {
    readGroups(rules);
    readPeople(rules);
}

// For each end, finds the tasks that it waits for and those that wait for it, and how much work
// has to be done before it.
void RestCosts::readGroups(const Beginnings& rules) {
    for (int end = 0; end < static_cast<int>(groups.size()); ++end) {
        Group& group = groups[end];
        SmallPlan::Kinds all = 0;
        for (int i = 0; i < plan.size(); ++i) {
            if (plan.lags[plan.timeOf(end)][SmallPlan::startOf(i)] != SmallPlan::noOrder)
                group.after |= Beginning::Set{1} << i;
            const auto& [crews, ways, isOpen] = plan.tasks[i];
            // Starts with values that the ways can only lower. Both least values are taken by
            // themselves, perhaps from different ways: two people for 3 or one for 5 give a
            // shortest of 3 and a work of 5.
            Member member{i, plan.length, plan.length * SmallPlan::mostPeople};
            SmallPlan::Kinds kinds = 0;
            for (const SmallPlan::Way& way : ways) {
                int count = 0;
                for (const Need& need : crews[way.crew]) {
                    // These kinds are left out of the work and, through `kinds`, out of the people
                    // who share it. Both have to go together, or the bound would be wrong.
                    if (plan.holds[need.kind] != 0) continue;
                    count += need.count;
                    kinds |= SmallPlan::Kinds{1} << need.kind;
                }
                member.shortest = std::min(member.shortest, way.duration);
                member.work = std::min(member.work, count * way.duration);
            }
            const int lag = plan.lags[isOpen ? SmallPlan::finishOf(i) : SmallPlan::startOf(i)][plan.timeOf(end)];
            if (lag == SmallPlan::noOrder) continue;
            // The distance from a finish to the end. A lag that counts from the start loses the
            // shortest duration: 7 less 4 leaves 3. The least of all members is kept, as any of
            // them may be the last to finish.
            group.distance = std::min(group.distance, isOpen ? lag : lag - member.shortest);
            group.members.push_back(member);
            group.before |= Beginning::Set{1} << i;
            all |= kinds;
        }
        group.people = peopleOf(rules, all);
    }
}

// Equal teams are entered once, so that `look` works out when each is free only once, however many
// crews share it.
void RestCosts::readPeople(const Beginnings& rules) {
    for (int task = 0; task < plan.size(); ++task) {
        crews.emplace_back();
        for (int crew = 0; crew < static_cast<int>(plan.tasks[task].crews.size()); ++crew) {
            std::vector<int> team;
            // Names only the last person needed of each kind: for two of a kind whose places begin
            // at 4, that is place 5. This relies on the people of a kind standing in the order in
            // which they are free.
            for (const auto& [kind, count] : plan.tasks[task].crews[crew])
                team.push_back(rules.firstOf(kind) + count - 1);
            const auto same = std::find(teams.begin(), teams.end(), team);
            crews.back().push_back({static_cast<int>(same - teams.begin()), &prices.from(task, crew)});
            if (same == teams.end()) teams.push_back(std::move(team));
        }
    }
    for (int limit = 0; limit < static_cast<int>(prices.limits().size()); ++limit) {
        const WorkLimit& own = prices.limits()[limit];
        std::vector<int> all = peopleOf(rules, own.kinds);
        if (own.together == 1)
            for (const int person : all) people.push_back({person, limit});
        else
            crowds.push_back({limit, std::move(all)});
    }
}

// ---- a beginning

Value RestCosts::leastOf(const Beginning& beginning) {
    look(beginning, own);
    return from(beginning, own, beginning.head.last()).sum;
}

// Fills the view from the beginning alone. The view is used again and again, so `groups` has to be
// cleared, while the other lists are overwritten.
void RestCosts::look(const Beginning& beginning, View& view) const {
    view.free.resize(teams.size());
    for (std::size_t team = 0; team < teams.size(); ++team) {
        int start = 0;
        for (const int person : teams[team]) start = std::max<int>(start, beginning.free[person]);
        view.free[team] = start;
    }
    view.rooms.resize(groups.size());
    for (int end = 0; end < static_cast<int>(groups.size()); ++end) view.rooms[end] = roomOf(beginning, end);
    view.groups.clear();
    for (const auto& [limit, all] : crowds) {
        std::array<std::int16_t, SmallPlan::mostPeople> free;
        for (std::size_t i = 0; i < all.size(); ++i) free[i] = beginning.free[all[i]];
        std::sort(free.begin(), free.begin() + static_cast<std::ptrdiff_t>(all.size()));
        const std::size_t together = prices.limits()[limit].together;
        // Takes the time when each group is complete: with two together and people free at 3, 5, 8
        // and 9, these are 5 and 9. People left over who don't fill a group are dropped.
        for (std::size_t i = together - 1; i < all.size(); i += together) view.groups.push_back({limit, free[i]});
    }
}

// Nothing more starts before `time`, so earlier free times and starts are lifted to it. The least
// of each undone task is also kept by itself. Ends come last, since addPhase needs these values
// and changes them.
RestCosts::Rest RestCosts::from(const Beginning& beginning, const View& view, int time) const {
    Rest rest;
    rest.sum = beginning.head.spent;
    for (const auto& [person, limit] : people)
        rest.sum -= prices.ofTime(limit, std::max<int>(beginning.free[person], time));
    for (const auto& [limit, free] : view.groups) rest.sum -= prices.ofTime(limit, std::max(free, time));
    for (Beginning::Set left = beginning.head.undone; left != 0; left &= left - 1) {
        const int task = std::countr_zero(left);
        const int start = std::max<int>(beginning.windows[SmallPlan::startOf(task)].first, time);
        Value least = TimePrices::impossible;
        for (const auto& [team, costs] : crews[task])
            least = std::min(least, (*costs)[std::max(view.free[team], start)]);
        rest.least[task] = least;
        rest.sum += least;
    }
    for (int end = 0; end < static_cast<int>(groups.size()); ++end) {
        const Window room = view.rooms[end];
        const std::vector<int>& tasks = plan.ends[end].tasks;
        const auto isUndone = [&](int task) { return beginning.head.isUndone(task); };
        rest.sum += prices.ofEnd(end, room.first, room.last);
        if (!tasks.empty() && std::all_of(tasks.begin(), tasks.end(), isUndone)) addPhase(end, room, time, rest);
    }
    return rest;
}

// None of its tasks has started yet. With them, the end may cost more than each by itself. And who starts now fixes it.
void RestCosts::addPhase(int end, Window room, int time, Rest& rest) const {
    const std::vector<int>& tasks = plan.ends[end].tasks;
    const int now = std::min<int>(time, room.last);
    const Value alone = prices.ofEnd(end, room.first, room.last);
    Value sum = alone;
    for (const int task : tasks) sum += rest.least[task];
    // Only what the phase costs beyond its parts is added: if the end alone costs 10, its tasks 20
    // and 30, and the phase 75, that is 15.
    const Value more = std::max<Value>(prices.ofPhase(end, now) - sum, 0);
    rest.sum += more;
    // Taking a task's least from the sum then leaves the other tasks and the end at its price for
    // now. If that price is 12 in the example, each least rises by 10 + 15 - 12 = 13.
    for (const int task : tasks) rest.least[task] += alone + more - prices.ofEnd(end, now, now);
}

// ---- ends

// When it can be. The first or last of some tasks is no other time than theirs.
Beginning::Window RestCosts::roomOf(const Beginning& beginning, int end) const {
    const int time = plan.timeOf(end);
    const Beginning::Set undone = beginning.head.undone;
    const std::int16_t last = beginning.windows[time].last;
    // Kept from going past `last`, so that the room isn't turned round where the work takes longer
    // than the window allows.
    const std::int16_t first = static_cast<std::int16_t>(std::min<int>(earliestEnd(beginning, end), last));
    // Nothing is left that could push the end further back, so it is a single moment.
    if (plan.ends[end].extreme == Extreme::last && (groups[end].before & undone) == 0) return {first, first};
    if (plan.ends[end].extreme != Extreme::first) return {first, last};
    int earliest = last;
    // The first can't come before the earliest of those that are undone: starts from 12 and 15
    // with lags 0 and 2 allow 12 and 13, so 12 counts. With none undone, `last` stays and is the
    // only moment.
    for (Beginning::Set left = groups[end].after & undone; left != 0; left &= left - 1) {
        const int task = std::countr_zero(left);
        earliest = std::min(earliest, beginning.earliestStart(task) - plan.lags[time][SmallPlan::startOf(task)]);
    }
    return {std::max(first, static_cast<std::int16_t>(earliest)), last};
}

// All that it waits for has to be worked off by then.
int RestCosts::earliestEnd(const Beginning& beginning, int end) const {
    const auto& [members, all, distance, before, after] = groups[end];
    int earliest = beginning.windows[plan.timeOf(end)].first, work = 0;
    for (const auto& [task, shortest, own] : members) {
        if (!beginning.head.isUndone(task)) continue;
        work += own;
        earliest = std::max(earliest, beginning.earliestStart(task) + shortest + distance);
    }
    // The work has to be done by this moment. If the people can't manage that, the finish is
    // worked out from their free times, and the distance is added again. Without undone members
    // the work is zero and the first value stands.
    const int finish = earliest - distance;
    return isWorkedOff(beginning, all, work, finish) ? earliest : workedOff(beginning, all, work) + distance;
}

bool RestCosts::isWorkedOff(const Beginning& beginning, const std::vector<int>& people, int work, int finish) {
    // Adds up the time that each person has until the finish. Who is free only later counts for
    // nothing instead of taking from the others.
    for (auto person = people.begin(); work > 0 && person != people.end(); ++person)
        work -= std::max(finish - beginning.freeFrom(*person), 0);
    return work <= 0;
}

// Shared by all who are free before: each round leaves out those who aren't, until nobody is.
int RestCosts::workedOff(const Beginning& beginning, const std::vector<int>& people, int work) {
    // For 6 units of work and people free at 0, 2 and 10, the first round gives 18 / 3 = 6, which
    // leaves out the third. The next gives 8 / 2 = 4, and as the same two help then, 4 is the
    // result.
    int finish = 1 << 30, helpers = 0;
    for (;;) {
        int sum = work, count = 0;
        for (const int person : people) {
            const int free = beginning.freeFrom(person);
            if (free >= finish) continue;
            sum += free;
            ++count;
        }
        // Also ends the first round if there are no people, before it would divide by zero; the
        // huge finish is returned then.
        if (count == helpers) return finish;
        helpers = count;
        // Rounded up, as the work isn't done before a whole moment has passed.
        finish = (sum + count - 1) / count;
    }
}

} // namespace interval
