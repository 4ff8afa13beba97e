/*
 * Keeps two tasks apart if they chose the same resource. If both choices are fixed and equal,
 * propagate lets follow push the tasks into the order that still fits, or leaves out an optional
 * one. If just one is fixed and the tasks surely overlap, chooseAnother takes its value off the
 * end of the other's range. For the search, branch offers a delay or another choice where the
 * lowest values clash. postSameResource posts the statement unless the two choices can't meet.
 */
#include "interval/solver/statements/SameResource.h"
#include "interval/solver/statements/tasks.h"

namespace interval {

namespace {

void addUse(Literals& because, const Task& task) {
    if (task.used.exists()) because.push_back(task.used);
}

// Why the first can't be over when the second starts.
void addMisfit(const Core& core, Literals& because, const Task& first, const Task& second) {
    // Cites the least that rules this order out: for a start by 10, a finish of at least 11, even
    // where it is later.
    const Value latest = core.high(second.start);
    because.push_back(atMost(second.start, latest));
    because.push_back(atLeast(first.finish, latest + 1));
}

} // namespace

bool SameResource::propagate(Core& core) {
    const auto& [a, b] = usages;
    const auto surelyUsed = [&core](const Task& t) { return !t.used.exists() || core.isTrue(t.used); };
    for (const Usage& usage : usages)
        if (usage.task.used.exists() && core.isFalse(usage.task.used)) return true;
    const bool usedA = surelyUsed(a.task), usedB = surelyUsed(b.task);
    // One sure task is enough to go on, as it can force the other out.
    if (!usedA && !usedB) return true;

    const Value choice = core.low(a.choice);
    const bool fixedA = core.fixed(a.choice), fixedB = core.fixed(b.choice);
    const bool overlap = !fits(core, a.task, b.task) && !fits(core, b.task, a.task);
    if (fixedA && fixedB) {
        if (choice != core.low(b.choice) || choice == 0) return true;
        Literals same;
        for (const Usage& usage : usages)
            same.insert(same.end(), {atLeast(usage.choice, choice), atMost(usage.choice, choice)});
        // If neither order fits, the first follow asks for a start past the latest one, which
        // fails.
        if (usedA && usedB) return follow(core, a.task, b.task, same) && follow(core, b.task, a.task, same);
        if (!overlap) return true;
        addMisfit(core, same, a.task, b.task);
        addMisfit(core, same, b.task, a.task);
        addUse(same, usedA ? a.task : b.task);
        return core.set(~(usedA ? b : a).task.used, same);
    }
    if (!overlap || !usedA || !usedB) return true;
    if (fixedA) return chooseAnother(core, a, b);
    // With both choices open no value is known to be taken, so nothing follows.
    return !fixedB || chooseAnother(core, b, a);
}

// If the second no longer fits before the first, it follows it.
bool SameResource::follow(Core& core, const Task& first, const Task& second, const Literals& same) const {
    if (fits(core, second, first)) return true;
    Literals because = same;
    addUse(because, first);
    addUse(because, second);
    addMisfit(core, because, second, first);
    // These reasons serve both conclusions; the bound that pushes is exchanged in between. If the
    // first ends at 8 at the earliest and the second starts by 20, the second starts at 8 or later
    // and the first ends by 20.
    const std::size_t common = because.size();
    const Value end = core.low(first.finish), start = core.high(second.start);
    because.push_back(atLeast(first.finish, end));
    if (!core.set(atLeast(second.start, end), because)) return false;
    because.resize(common);
    because.push_back(atMost(second.start, start));
    return core.set(atMost(first.finish, start), because);
}

bool SameResource::chooseAnother(Core& core, const Usage& known, const Usage& other) const {
    const Value taken = core.low(known.choice);
    // A value inside the range can't be removed: with 3 taken, 1 to 5 stays as it is, while 3 to 5
    // becomes 4 to 5.
    if (taken == 0 || (core.low(other.choice) != taken && core.high(other.choice) != taken)) return true;
    Literals because{atLeast(known.choice, taken), atMost(known.choice, taken)};
    addUse(because, known.task);
    addUse(because, other.task);
    addMisfit(core, because, known.task, other.task);
    addMisfit(core, because, other.task, known.task);
    if (core.low(other.choice) == taken) {
        because.push_back(atLeast(other.choice, taken));
        return core.set(atLeast(other.choice, taken + 1), because);
    }
    because.push_back(atMost(other.choice, taken));
    return core.set(atMost(other.choice, taken - 1), because);
}

Literal SameResource::branch(const Core& core, const std::vector<Value>* best) const {
    const auto& [a, b] = usages;
    const Value choice = atLowest(core, a.choice);
    if (choice == 0 || choice != atLowest(core, b.choice)) return noLiteral;
    if (!holdsAtLowest(core, a.task.used) || !holdsAtLowest(core, b.task.used)) return noLiteral;
    const Value endA = atLowest(core, a.task.finish), endB = atLowest(core, b.task.finish);
    // Tasks that merely touch don't clash, so there is nothing to decide.
    if (endA <= atLowest(core, b.task.start) || endB <= atLowest(core, a.task.start)) return noLiteral;

    const auto preferred = [&](const Task& t) {
        return isKnown(best, t.start) ? valueIn(*best, t.start) : core.low(t.start) + core.high(t.start);
    };
    const bool inOrder = preferred(a.task) <= preferred(b.task);
    const Literal delays[] = {atLeast(b.task.start, endA), atLeast(a.task.start, endB)};
    const Literal others[] = {atLeast(b.choice, choice + 1), atLeast(a.choice, choice + 1)};
    // If the best solution gave both the same resource, it was their order that kept them apart,
    // so delays are tried first; otherwise other choices are.
    const bool apart =
        isKnown(best, a.choice) && isKnown(best, b.choice) && valueIn(*best, a.choice) == valueIn(*best, b.choice);
    const Literal order[] = {delays[!inOrder], delays[inOrder], others[0], others[1]};
    const Literal choose[] = {others[0], others[1], delays[!inOrder], delays[inOrder]};
    // Literals already decided are passed over, as choosing them would change nothing.
    for (Literal l : apart ? order : choose)
        if (!core.isTrue(l) && !core.isFalse(l)) return l;
    return noLiteral;
}

bool postSameResource(Core& core, const Task& a, Term choiceA, const Task& b, Term choiceB) {
    if (!stateDuration(core, a) || !stateDuration(core, b)) return false;
    // Ranges like 1 to 3 and 4 to 6 have no value in common, so no statement is needed. The
    // durations are stated before this, as they have to hold either way.
    if (core.low(choiceA) > core.high(choiceB) || core.low(choiceB) > core.high(choiceA)) return true;
    std::vector<Side> watched;
    for (const Task* task : {&a, &b}) addSides(watched, *task);
    for (Term choice : {choiceA, choiceB}) addSides(watched, choice);
    post(core, std::make_unique<SameResource>(SameResource::Usage{a, choiceA}, SameResource::Usage{b, choiceB}),
         std::move(watched));
    return true;
}

} // namespace interval
