/*
 * Moves tasks at random on the machines of small random shops, and compares ShopSchedule with a
 * plain computation from scratch. Each round posts tasks, links and machines to a Core, reads a
 * Network from it and arranges the schedule in the network's order. The test keeps its own copy of
 * the task order on each machine in lines, which must follow each move, because earliestStarts
 * computes the expected starts from it. Moves without focus are checked on every start, moves in
 * focus on the length alone, until a new arrange makes all starts comparable again.
 */
#include "interval/solver/localsearch/ShopSchedule.h"
#include "interval/solver/statements/statements.h"
#include <gtest/gtest.h>
#include <random>

using namespace interval;

// Tasks move at random on their machines; what the schedule says then must be what the links and the lines give when
// all is computed anew. With empty tasks, pauses, earliest times, and links that begin before their task ends.
namespace {

using Lines = std::vector<std::vector<int>>; // the tasks of each machine

Value durationOf(const Network& network, int x) { return network.uses(x).empty() ? 0 : network.uses(x)[0].duration; }

// Nothing: they wait for each other in a circle.
std::vector<Value> earliestStarts(const Network& network, const Lines& lines) {
    // A task becomes ready when its last incoming link has been followed, so its start is final
    // before it is passed on. Tasks in a circle never get there: ready stays shorter than the
    // network, and the result is empty.
    std::vector<std::vector<Network::Link>> after(network.size());
    std::vector<int> open(network.size()), ready;
    const auto link = [&](int from, int to, Value lag) {
        after[from].push_back({to, lag});
        ++open[to];
    };
    for (int x = 0; x < network.size(); ++x)
        for (const auto& [to, lag] : network.after(x)) link(x, to, lag);
    // Links between neighbours are enough, since each one carries the whole duration and the chain
    // adds them up.
    for (const std::vector<int>& line : lines)
        for (std::size_t i = 1; i < line.size(); ++i) link(line[i - 1], line[i], durationOf(network, line[i - 1]));
    for (int x = 0; x < network.size(); ++x)
        if (open[x] == 0) ready.push_back(x);
    std::vector<Value> start = network.release;
    // The list grows while it is read, so it is walked by index.
    for (std::size_t i = 0; i < ready.size(); ++i)
        for (const auto& [to, lag] : after[ready[i]]) {
            start[to] = std::max(start[to], start[ready[i]] + lag);
            if (--open[to] == 0) ready.push_back(to);
        }
    return static_cast<int>(ready.size()) == network.size() ? start : std::vector<Value>{};
}

} // namespace

TEST(ShopSchedule, FollowsEveryMove) {
    int moved = 0, refused = 0, movedInFocus = 0;
    for (unsigned seed = 1; seed <= 300; ++seed) {
        std::mt19937 random(seed);
        const auto pick = [&](int low, int high) { return std::uniform_int_distribution<int>(low, high)(random); };
        Core core;
        const Variable end = core.newVariable(0, 1000);
        std::vector<Task> tasks;
        std::vector<std::vector<Task>> machines(pick(1, 3));
        for (int i = pick(4, 12); i > 0; --i) {
            const Term start = term(core.newVariable(pick(0, 3) ? 0 : pick(1, 20), 1000));
            const int duration = pick(0, 9);
            tasks.push_back({start, start + duration, core.constant(duration)});
            core.addPrecedence(start, duration, term(end));
            // Links run only from earlier tasks to the new one, so they can't form a circle by
            // themselves. A refused move is thus due to the order on the machines.
            for (const Task& task : tasks)
                if (pick(0, 4) == 0 && task.start.side != start.side)
                    core.addPrecedence(task.start, pick(0, 12), start);
            if (pick(0, 5)) machines[pick(0, static_cast<int>(machines.size()) - 1)].push_back(tasks.back());
        }
        for (const std::vector<Task>& users : machines)
            if (!users.empty()) postNoOverlap(core, users);
        const std::optional<Network> network = Network::read(core, end);
        if (!network) continue;
        ASSERT_TRUE(ShopSchedule::knows(*network));

        ShopSchedule schedule(*network);
        schedule.arrange(network->order);
        Lines lines(network->capacities.size());
        for (int x : network->order)
            if (schedule.machineOf(x) >= 0) lines[schedule.machineOf(x)].push_back(x);
        for (int i = 0; i < 40; ++i) {
            const int machine = pick(0, static_cast<int>(lines.size()) - 1);
            const int last = static_cast<int>(lines[machine].size()) - 1;
            // An empty line gives last = -1. Both places are then 0, and the round is skipped
            // before anything is read from the line.
            const int from = pick(0, std::max(last, 0)), to = pick(0, std::max(last, 0));
            if (from == to) continue;
            Lines next = lines;
            const int task = lines[machine][from], target = lines[machine][to];
            // Erasing first shifts the later tasks, so the same index puts the task behind its
            // target on the way forward and before it on the way back. In A B C D, moving 0 to 2
            // gives B C A D, and moving 2 to 0 gives C A B D.
            next[machine].erase(next[machine].begin() + from);
            next[machine].insert(next[machine].begin() + to, task);
            const std::vector<Value> starts = earliestStarts(*network, next);
            const auto direction = from < to ? forward : backward;
            ASSERT_EQ(schedule.canMove(task, target, direction), !starts.empty()) << "seed " << seed;
            ++(starts.empty() ? refused : moved);
            if (starts.empty()) continue;
            schedule.move(task, target, direction);
            lines = next;
            for (int x = 0; x < network->size(); ++x) ASSERT_EQ(schedule.start(x), starts[x]) << "seed " << seed;
            ASSERT_EQ(schedule.length(), starts[network->objective]);
        }

        // In focus, along the path: the length stays right, though not all ways do.
        schedule.focus({pick(0, network->size() - 1)});
        for (int i = 0; i < 20; ++i) {
            const auto path = schedule.findPath(random());
            // The duration is part of both ways, so it is taken off once: 7 + 8 - 3 = 12.
            for (const ShopSchedule::Stop& stop : path)
                ASSERT_EQ(stop.way[forward] + stop.way[backward] - stop.duration, schedule.length()) << "seed " << seed;
            const auto stop = std::find_if(path.begin(), path.end(), [](const auto& each) { return each.leadsOn; });
            if (stop == path.end()) break;
            const int task = stop->task, target = (stop + 1)->task;
            if (!schedule.canMove(task, target, forward)) break;
            schedule.move(task, target, forward);
            std::vector<int>& line = lines[schedule.machineOf(task)];
            // Swapping the two in the line equals the move as long as they are neighbours there,
            // as a stop that leads on and the next one are taken to be.
            std::iter_swap(std::find(line.begin(), line.end(), task), std::find(line.begin(), line.end(), target));
            ASSERT_EQ(schedule.length(), earliestStarts(*network, lines)[network->objective]) << "seed " << seed;
            ++movedInFocus;
        }
        schedule.arrange(schedule.inOrder());
        const std::vector<Value> starts = earliestStarts(*network, lines);
        for (int x = 0; x < network->size(); ++x) ASSERT_EQ(schedule.start(x), starts[x]) << "seed " << seed;
    }
    // These counts keep the test from passing idly, with hardly any move tried.
    EXPECT_GT(moved, 1000);
    EXPECT_GT(refused, 100);
    EXPECT_GT(movedInFocus, 200);
}
