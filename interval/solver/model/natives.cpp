// Statements with algorithms of their own: tasks on machines, of crews, of pools, and what they take from stocks.
#include "interval/solver/model/Unfolding.h"
#include "interval/solver/statements/statements.h"

namespace interval {

// Reads their arguments, which stand in one list: each task takes `taskSize` of them, and some say more behind it.
class Unfolding::NativeReader {
public:
    // Only references are kept, so the statement must outlive the reader.
    NativeReader(Unfolding& unfolding, const Task& statement)
        : unfolding(unfolding),
          core(unfolding.core),
          statement(statement),
          given(unfolding.model[statement.node].arguments) {}

    Term term(std::size_t i) const { return unfolding.rules.termOf(unfolding.rules.whole(valueOf(i))); }
    Literal truth(std::size_t i) const; // with the condition of the statement itself
    std::vector<interval::Task> tasksFrom(std::size_t first) const;
    void postPoolUses() const; // number of pools; each with its size and resources; tasks with choice, pool and sharing
    void postStockUses() const; // initial quantity, total, number of supplies, the supplies, tasks with their taking

private:
    Unfolding& unfolding;
    Core& core;
    const Task& statement;
    const std::vector<Handle>& given;

    Operand valueOf(std::size_t i) const { return unfolding.evaluate(given[i], statement.turn, nullptr, nullptr); }
    bool isReal(std::size_t i) const { return unfolding.model[given[i]].type == Type::real; }
    // Takes the lower bound, which is the argument's value only when that is fixed.
    int number(std::size_t i) const { return static_cast<int>(core.low(term(i))); }
    Quantity quantity(std::size_t i) const;
    interval::Task task(std::size_t i) const;
};

// Handle 0 marks an argument left out: then the statement's condition alone decides, otherwise
// both must hold.
Literal Unfolding::NativeReader::truth(std::size_t i) const {
    if (given[i] == 0) return statement.condition;
    const Literal own = valueOf(i).truth;
    return statement.condition.exists() ? unfolding.rules.truths.all({own, statement.condition}) : own;
}

// An argument left out counts as 1. For a real one, `whole` of its place is passed on, as the term
// alone does not tell how to read it.
Quantity Unfolding::NativeReader::quantity(std::size_t i) const {
    if (given[i] == 0) return {core.constant(1)};
    if (!isReal(i)) return {term(i)};
    const Place place = unfolding.rules.placeOf(unfolding.rules.real(valueOf(i)));
    return {place.term, place.whole};
}

// The statement's condition enters each task through `truth`; the functions that post tasks get it
// in no other way. A real amount stays at 1 here, and `postStockUses` reads it by `quantity`
// instead.
interval::Task Unfolding::NativeReader::task(std::size_t i) const {
    interval::Task result{term(i + taskStart), {}, term(i + taskDuration), truth(i + taskUsed), core.constant(1)};
    result.finish = term(i + taskFinish);
    if (given[i + taskAmount] != 0 && !isReal(i + taskAmount)) result.amount = term(i + taskAmount);
    // With a duration still open, start, duration and finish remain three terms.
    if (!core.fixed(result.duration)) return result;
    // One variable is enough for both ends.
    const Value duration = core.low(result.duration);
    // Together these two make the finish equal to start plus duration: with start 3 and duration 5
    // it is at least 8 by the first and at most 8 by the second. They hold under the statement's
    // condition, whether or not the task is used.
    core.addPrecedence(result.start, duration, result.finish, statement.condition);
    core.addPrecedence(result.finish, -duration, result.start, statement.condition);
    result.finish = result.start + duration;
    return result;
}

std::vector<interval::Task> Unfolding::NativeReader::tasksFrom(std::size_t first) const {
    std::vector<interval::Task> result;
    // What follows `first` must be a multiple of `taskSize`, or the last task would read past the
    // end.
    for (std::size_t i = first; i < given.size(); i += taskSize) {
        unfolding.poll();
        result.push_back(task(i));
    }
    return result;
}

// The arguments 2, 2, 5, 6, 1, 7 give the pools {5, 6} and {7}; `i` is then 6, where the tasks
// begin. The counts must be read in this order, since each size decides where the next pool
// starts.
void Unfolding::NativeReader::postPoolUses() const {
    std::vector<std::vector<int>> pools(static_cast<std::size_t>(number(0)));
    std::size_t i = 1;
    for (std::vector<int>& pool : pools) {
        pool.resize(static_cast<std::size_t>(number(i++)));
        for (int& resource : pool) resource = number(i++);
    }
    std::vector<PoolUse> uses;
    // Three arguments stand behind each task, hence the longer step.
    for (; i < given.size(); i += taskSize + 3) {
        unfolding.poll();
        const std::size_t rest = i + taskSize;
        uses.push_back({task(i), term(rest), number(rest + 1), number(rest + 2) != 0});
    }
    postPools(core, pools, std::move(uses));
}

void Unfolding::NativeReader::postStockUses() const {
    std::vector<Supply> supplies;
    std::vector<StockUse> uses;
    // Supplies are pairs from place 3 on: two of them fill places 3 to 6, and the tasks begin at
    // 7.
    std::size_t i = 3;
    for (int count = number(2); count > 0; --count, i += 2) supplies.push_back({term(i), quantity(i + 1)});
    // The amount is read again as a quantity, so that real amounts count too.
    for (; i < given.size(); i += taskSize + 1)
        uses.push_back({task(i), quantity(i + taskAmount), static_cast<Taking>(number(i + taskSize))});
    const auto total = given[1] == 0 ? std::nullopt : std::optional(quantity(1));
    postStock(core, quantity(0), std::move(supplies), std::move(uses), total);
}

void Unfolding::requireNative(const Task& task) {
    const NativeReader given(*this, task);
    switch (static_cast<Native>(model[task.node].code)) {
    case Native::precedence: // a, lag, b, condition
        // The lag becomes part of the first term, by its lower bound: with a = 4 and lag 3, b is
        // at least 7.
        core.addPrecedence(given.term(0) + core.low(given.term(1)), 0, given.term(2), given.truth(3));
        break;
    case Native::noOverlap:
        postNoOverlap(core, given.tasksFrom(0));
        break;
    case Native::capacity:
        // The capacity comes first in the list, so tasks start at 1.
        postCapacity(core, given.tasksFrom(1), given.term(0));
        break;
    case Native::poolUses:
        given.postPoolUses();
        break;
    case Native::stock:
        given.postStockUses();
        break;
    }
}

} // namespace interval
