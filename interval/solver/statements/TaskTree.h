#pragma once
#include "interval/solver/core/Literal.h"
#include <algorithm>

// How early can a set of tasks be finished on one machine? The tasks are the leaves, by earliest start; joining two
// neighbours lets the left ones run first. The root answers for all; a task that joins or leaves costs one way up.
namespace interval {

constexpr Value noTime = -valueLimit;

struct Work {
    Value work = 0, finish = noTime;

    Work() = default;
    Work(Value start, Value duration) : work(duration), finish(start + duration) {}
    Work(const Work& left, const Work& right)
        : work(left.work + right.work), finish(std::max(right.finish, left.finish + right.work)) {}
};

// Without a branch: in the tree it is anyone's guess which side wins.
inline Value pick(bool first, Value a, Value b) { return b ^ ((a ^ b) & -static_cast<Value>(first)); }

// The same with one more task of those that are only candidates: the one that makes the finish latest.
struct WorkAndOne : Work {
    Value workWithOne = 0, finishWithOne = noTime;
    Value inWork = -1, inFinish = -1; // the candidate, -1: none

    WorkAndOne() = default;
    WorkAndOne(Value start, Value duration) : Work(start, duration), workWithOne(work), finishWithOne(finish) {}
    static WorkAndOne candidate(int task, Value start, Value duration) {
        WorkAndOne leaf;
        leaf.workWithOne = duration;
        leaf.finishWithOne = start + duration;
        leaf.inWork = leaf.inFinish = task;
        return leaf;
    }
    WorkAndOne(const WorkAndOne& left, const WorkAndOne& right) : Work(left, right) {
        const Value withLeft = left.workWithOne + right.work, withRight = left.work + right.workWithOne;
        workWithOne = std::max(withLeft, withRight);
        inWork = pick(withLeft > withRight, left.inWork, right.inWork);

        const Value before = left.finish + right.workWithOne, inLeft = left.finishWithOne + right.work;
        finishWithOne = std::max(right.finishWithOne, before);
        inFinish = pick(before > right.finishWithOne, right.inWork, right.inFinish);
        inFinish = pick(inLeft > finishWithOne, left.inFinish, inFinish);
        finishWithOne = std::max(finishWithOne, inLeft);
    }
};

template <class Node>
class TaskTree {
public:
    explicit TaskTree(int size) {
        while (leaves < size) leaves *= 2;
        nodes.resize(2 * leaves);
    }

    void clear() { std::fill(nodes.begin(), nodes.end(), Node{}); }
    Node& leaf(int place) { return nodes[leaves + place]; } // then `joinAll`
    void joinAll() {
        for (int i = leaves - 1; i > 0; --i) nodes[i] = Node(nodes[2 * i], nodes[2 * i + 1]);
    }
    void set(int place, const Node& node) {
        int i = leaves + place;
        nodes[i] = node;
        for (i /= 2; i > 0; i /= 2) nodes[i] = Node(nodes[2 * i], nodes[2 * i + 1]);
    }
    const Node& root() const { return nodes[leaves > 1 ? 1 : leaves]; }

private:
    int leaves = 1;
    std::vector<Node> nodes;
};

} // namespace interval
