#pragma once
#include "interval/solver/core/Direction.h"
#include "interval/solver/statements/statements.h"

// The tasks of one machine and what is known of their order; the statements of the machine share it.
//
// Time runs in both directions: what a rule says of starts that move up holds for finishes that move down.
//
// Orders are booleans, one for each pair, made when a tree search starts. What is known of them lies in bit rows as
// well, which the core keeps up to date: a rule runs over the known successors of a task without a look at the others.
namespace interval {

class Machine {
public:
    using Word = std::uint64_t;
    static constexpr int wordBits = 64;

    explicit Machine(std::vector<Task> all)
        : tasks(std::move(all)),
          size(static_cast<int>(tasks.size())),
          words((size + wordBits - 1) / wordBits),
          present(words) {
        for (const Task& task : tasks) {
            starts[forward].push_back(task.start);
            starts[backward].push_back(-task.finish);
            finishes[forward].push_back(task.finish);
            finishes[backward].push_back(-task.start);
        }
    }

    const std::vector<Task> tasks;
    const int size, words;

    Term start(int task, Direction d) const { return starts[d][task]; }
    Term finish(int task, Direction d) const { return finishes[d][task]; }

    bool hasOrders() const { return !orders.empty(); }
    Literal order(int first, int second) const { return orders[first * size + second]; }
    Literal order(int first, int second, Direction d) const {
        return d == forward ? order(first, second) : order(second, first);
    }
    // One bit for each task that is known to come after this one.
    const Word* following(int task, Direction d) const { return rows[d].data() + task * words; }
    const Word* preceding(int task, Direction d) const { return following(task, reverse(d)); }
    static bool contains(const Word* row, unsigned task) { return row[task / wordBits] >> (task % wordBits) & 1; }

    void makeOrders(Core& core) {
        orders.assign(static_cast<std::size_t>(size) * size, noLiteral);
        for (auto& row : rows) row.assign(static_cast<std::size_t>(size) * words, 0);
        for (int i = 0; i < size; ++i)
            for (int j = i + 1; j < size; ++j) {
                const Variable first =
                    core.newOrder({tasks[i].start, tasks[i].finish, tasks[j].start, tasks[j].finish});
                know(core, i, j, holds(first));
                know(core, j, i, fails(first));
            }
    }

    // Tasks that surely take part, one bit each.
    const std::vector<Word>& readPresent(const Core& core) {
        for (int i = 0; i < size; ++i) {
            const Word bit = Word{1} << (i % wordBits);
            const Literal used = tasks[i].used;
            Word& word = present[i / wordBits];
            word = !used.exists() || core.isTrue(used) ? word | bit : word & ~bit;
        }
        return present;
    }

private:
    std::vector<Term> starts[2], finishes[2];
    std::vector<Literal> orders; // "i before j" at i * size + j
    std::vector<Word> rows[2];
    std::vector<Word> present;

    void know(Core& core, int first, int second, Literal order) {
        orders[first * size + second] = order;
        core.mirror(order, rows[forward][first * words + second / wordBits], Word{1} << (second % wordBits));
        core.mirror(order, rows[backward][second * words + first / wordBits], Word{1} << (first % wordBits));
    }
};

} // namespace interval
