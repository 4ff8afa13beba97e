/*
 * Finds pairs of tasks that compete for a machine while their order is undecided, and puts
 * constraints for them into the model. FindOpen merely reports such tasks, Make gives each pair
 * one boolean through makeOrder, and Follow instead posts the sequence of a known solution. All
 * three ask the stored callbacks for the machines again on each call. FindOpen and Make judge by
 * the model's current ranges, so values that are narrowed before the call leave fewer pairs.
 */
#include "scheduler/engine/TaskOrders.h"
#include "scheduler/engine/nodes.h"

#include <algorithm>
#include <tuple>
#include <unordered_map>

namespace {

using Use = TaskOrders::Use;

// The order is settled once one task must be over before the other can begin. With a's finish in
// 4..6 and b's start in 6..9, 6 > 6 fails and nothing is open. Could b start at 5, then 6 > 5
// would hold and the second test would decide.
bool isOpen(unsigned model, const uir_task& a, const uir_task& b) {
    return RangeOf(model, a.finish).high > RangeOf(model, b.start).low &&
           RangeOf(model, b.finish).high > RangeOf(model, a.start).low;
}

// Equal starts mean one and the same task, as when FindOpen compares a use with itself. Two uses
// that both allow sharing may overlap and need no order.
bool haveOpenOrder(unsigned model, const Use& a, const Use& b) {
    return a.task.start != b.task.start && (a.isExclusive || b.isExclusive) && isOpen(model, a.task, b.task);
}

// Two tasks that may meet on some machines.
struct Meeting {
    const Use *a, *b; // on the first of them
    // One machine that both use without a choice is enough; makeOrder then ignores `uses`.
    bool isCertain;
    std::vector<std::pair<const Use*, const Use*>> uses; // where it depends on choices
};

// Whether they do, as a node. Mostly both are chosen from the same pool: then they meet when the choices are equal.
unsigned meet(unsigned model, const Meeting& meeting) {
    const Nodes nodes{model};
    const auto isAlike = [](const auto& uses) {
        const auto& [a, b] = uses;
        return a->choices.size() == 1 && b->choices.size() == 1 && a->place == b->place;
    };
    // One comparison replaces a term for each machine, but only if the pairs cover every value:
    // with three pairs, both choices must range over exactly 1..3. Were 4 possible, two choices of
    // 4 would count as a meeting that no pair stands for.
    if (std::all_of(meeting.uses.begin(), meeting.uses.end(), isAlike)) {
        const unsigned a = meeting.a->choices[0], b = meeting.b->choices[0];
        const boxarith::int_ival everywhere{1, int(meeting.uses.size())};
        if (RangeOf(model, a) == everywhere && RangeOf(model, b) == everywhere) return nodes.apply(op_equal, a, b);
    }
    const auto isUsed = [&](const Use& use) {
        unsigned used = 0;
        for (const unsigned choice : use.choices)
            used = nodes.join(op_or, used, nodes.apply(op_equal, choice, nodes.number(use.place)));
        return used;
    };
    unsigned all = 0;
    for (const auto& [a, b] : meeting.uses) {
        // A use without choices always applies and adds no condition. Make stores no pair here in
        // which both lack choices, so this doesn't stay 0.
        unsigned both = 0;
        for (const Use* use : {a, b})
            if (!use->choices.empty()) both = nodes.join(op_and, both, isUsed(*use));
        all = nodes.join(op_or, all, both);
    }
    return all;
}

// A boolean that tells which of the two comes first. Those that don't meet have one order only, and so have empty ones
// at the same moment.
unsigned makeOrder(unsigned model, const Meeting& meeting) {
    const Nodes nodes{model};
    const uir_task &a = meeting.a->task, &b = meeting.b->task;
    const unsigned aFirst = nodes.variable(kind_boolean), bFirst = uir_create_unary_op(model, op_not, aFirst);
    const unsigned together = meeting.isCertain ? 0 : meet(model, meeting);
    // If a is first, b waits for it only where they meet. The opposite precedence needs no such
    // condition, as the requirement after it lets b be first only when they meet.
    nodes.require(uir_create_precedence(model, a.finish, 0, b.start, nodes.join(op_and, together, aFirst)));
    nodes.require(uir_create_precedence(model, b.finish, 0, a.start, bFirst));
    if (together) nodes.require(nodes.apply(op_or, together, aFirst));
    const auto mayBeEmpty = [model](const uir_task& task) { return RangeOf(model, task.duration).low <= 0; };
    // Two empty tasks at 5 satisfy both precedences. There 5 < 5 fails twice, so aFirst must be
    // true and one solution remains. If b runs from 3 to 5 instead, 3 < 5 holds and b may come
    // first.
    if (mayBeEmpty(a) && mayBeEmpty(b))
        nodes.require(nodes.apply(
            op_or, aFirst,
            nodes.apply(op_or, nodes.apply(op_less, b.start, a.finish), nodes.apply(op_less, a.start, b.finish))));
    return aFirst;
}

} // namespace

void TaskOrders::Follow(unsigned model, const Values& values, const Snapshot& solution, unsigned condition,
                        const Starts* without) const {
    const Nodes nodes{model};
    const auto valueOf = [&](unsigned variable) { return values.RangeOf(variable, solution).low; };
    const auto order = [&](const Use* a, const Use* b) {
        if (!a->isExclusive && !b->isExclusive) return;
        nodes.require(uir_create_precedence(model, a->task.finish, 0, b->task.start, condition));
    };
    // Neighbours in time are tied together and the rest follows from them: of two shared uses, an
    // exclusive one and another shared one, the pairs 1-3, 2-3 and 3-4 are posted, and 1-4 follows
    // through 3.
    for (const auto& find : machines_) {
        const Machine machine = find();
        std::vector<const Use*> uses;
        for (const Use& use : machine) {
            if (without && without->count(use.task.start)) continue;
            const auto isChosen = [&](unsigned choice) { return valueOf(choice) == use.place; };
            if (use.choices.empty() || std::any_of(use.choices.begin(), use.choices.end(), isChosen))
                uses.push_back(&use);
        }
        const auto placeOf = [&](const Use* use) {
            // The start node decides between equal times. This agrees with Make, where the task
            // with the smaller start node is the first of the pair.
            return std::tuple{valueOf(use->task.start), valueOf(use->task.finish), use->task.start};
        };
        std::sort(uses.begin(), uses.end(), [&](const Use* a, const Use* b) { return placeOf(a) < placeOf(b); });
        std::vector<const Use*> before; // the last exclusive one, with all since then
        for (auto first = uses.begin(), next = first; first != uses.end(); first = next) {
            // Empty ones at the same moment go together, a few at a time, as each is compared with each. Where either
            // could come first, the order is as in makeOrder.
            constexpr std::ptrdiff_t mostTogether = 10;
            const auto [start, finish, node] = placeOf(*first);
            const auto end = first + std::min(mostTogether, uses.end() - first);
            do ++next;
            while (next != end && start == finish && valueOf((*next)->task.finish) == start);
            bool isOver = false; // for those before
            for (auto use = first; use != next; ++use) {
                for (const Use* other : before) order(other, *use);
                for (auto other = first; other != use; ++other)
                    if (isOpen(model, (*other)->task, (*use)->task)) order(*other, *use);
                isOver = isOver || (*use)->isExclusive;
            }
            // What came before an exclusive use is now ordered before it, so later uses need ties
            // only to this group.
            if (isOver) before.clear();
            before.insert(before.end(), first, next);
        }
    }
}

TaskOrders::Starts TaskOrders::FindOpen(unsigned model, const std::function<bool()>& stops) const {
    Starts open;
    for (const auto& find : machines_) {
        const Machine machine = find();
        for (const Use& use : machine) {
            if (stops()) return open;
            const auto isOpenTo = [&](const Use& other) { return haveOpenOrder(model, use, other); };
            if (std::any_of(machine.begin(), machine.end(), isOpenTo)) open.insert(use.task.start);
        }
    }
    return open;
}

std::optional<std::vector<unsigned>> TaskOrders::Make(unsigned model, const std::function<bool()>& stops,
                                                      const Starts* only) const {
    // The meetings point into these lists, which therefore must stay alive and unchanged until the
    // last makeOrder.
    std::vector<Machine> machines;
    std::vector<Meeting> meetings;
    std::unordered_map<std::uint64_t, std::size_t> numbers; // by the two starts
    for (const auto& find : machines_) machines.push_back(find());
    for (const Machine& machine : machines)
        for (std::size_t i = 0; i < machine.size(); ++i) {
            // The last use of a machine has no partner after it, so its check sees all pairs found
            // so far, and more than `most` are refused before anything is put into the model.
            if (stops() || meetings.size() > most) return {};
            for (std::size_t j = i + 1; j < machine.size(); ++j) {
                const Use *a = &machine[i], *b = &machine[j];
                // With the smaller start first, a pair that is found on several machines has the
                // same key each time and gets one boolean for all of them.
                if (a->task.start > b->task.start) std::swap(a, b);
                if (only && !only->count(a->task.start) && !only->count(b->task.start)) continue;
                if (!haveOpenOrder(model, *a, *b)) continue;
                const std::uint64_t starts = std::uint64_t(a->task.start) << 32 | b->task.start;
                const auto [number, isNew] = numbers.try_emplace(starts, meetings.size());
                if (isNew) meetings.push_back({a, b, false, {}});
                Meeting& meeting = meetings[number->second];
                if (a->choices.empty() && b->choices.empty())
                    meeting.isCertain = true;
                else
                    meeting.uses.push_back({a, b});
            }
        }
    constexpr std::size_t asksAfter = 100;
    std::vector<unsigned> orders;
    for (const Meeting& meeting : meetings) {
        // Asked at 0, 100, 200 and so on. After a stop here, the booleans made so far stay in the
        // model with their constraints.
        if (orders.size() % asksAfter == 0 && stops()) return {};
        orders.push_back(makeOrder(model, meeting));
    }
    return orders;
}
