#pragma once
#include "interval/solver/core/Inequality.h"
#include "interval/solver/statements/statements.h"
#include <span>

// What the statements of plans have in common.
namespace interval {

inline bool isConstant(Term t) { return variableOf(t.side) == 0; }

// start + duration = finish, unless the terms say so themselves.
bool stateDuration(Core& core, const Task& task);

// The sides whose moves concern a statement over these tasks.
void addSides(std::vector<Side>& watched, Term t);
void addSides(std::vector<Side>& watched, const Task& task);
void post(Core& core, std::unique_ptr<Statement> statement, std::vector<Side> watched);
// A statement that wants to know which of its parts moved watches the sides of each with a tag.
void watch(Core& core, Statement& statement, std::vector<Side> sides, int tag);

// What a sum that weighs the starts of tasks comes to at least, as they need time one after the other: rows that hold
// in any order. They are the tightest for the largest weights per time.
void addWork(const Core& core, const std::vector<Task>& tasks, Term capacity, std::span<const Summand> weights,
             std::vector<Inequality>& rows);

inline bool surelyUsed(const Core& core, const Task& task) { return !task.used.exists() || core.isTrue(task.used); }

// At the point where every variable is at its lowest value.
inline Value atLowest(const Core& core, Term t) {
    const Value x = core.low(variableOf(t.side));
    return t.offset + (t.side & 1 ? -x : x);
}
inline bool holdsAtLowest(const Core& core, Literal l) { return !l.exists() || atLowest(core, {l.side, 0}) >= l.bound; }
// In a solution that is known, by variable.
inline bool isKnown(const std::vector<Value>* solution, Term t) {
    return solution && variableOf(t.side) < static_cast<Variable>(solution->size());
}
inline Value valueIn(const std::vector<Value>& solution, Term t) {
    const Value x = solution[variableOf(t.side)];
    return t.offset + (t.side & 1 ? -x : x);
}

// Sorts again what is almost sorted, as it was at the last run.
inline void sortAgain(std::vector<int>& order, const std::vector<Value>& key) {
    for (std::size_t i = 1; i < order.size(); ++i) {
        const int moving = order[i];
        const Value itsKey = key[moving];
        std::size_t place = i;
        for (; place > 0 && key[order[place - 1]] > itsKey; --place) order[place] = order[place - 1];
        order[place] = moving;
    }
}

} // namespace interval
