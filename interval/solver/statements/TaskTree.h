#pragma once
#include "interval/solver/core/Literal.h"
#include <algorithm>
#include <vector>

// How early can a set of tasks be finished on one machine, and how late does one more make it? The tasks are the leaves
// of a tree, by earliest start; joining two neighbours lets the left ones run first. The root answers for all; a task
// that joins or leaves costs one way up.
namespace interval {

constexpr Value noTime = -valueLimit;

// The work of some tasks, and when it can be done; the same with one more task out of those that are only candidates,
// the one that makes it most.
struct Work {
    Value work = 0, finish = noTime;
    Value workWithOne = 0, finishWithOne = noTime;

    static Work of(Value start, Value duration) { return {duration, start + duration, duration, start + duration}; }
    static Work candidate(Value start, Value duration) { return {0, noTime, duration, start + duration}; }
    static Work join(const Work& left, const Work& right) {
        const Value oneIsLeft = left.finishWithOne + right.work, oneIsRight = left.finish + right.workWithOne;
        return {left.work + right.work, std::max(right.finish, left.finish + right.work),
                std::max(left.workWithOne + right.work, left.work + right.workWithOne),
                std::max(right.finishWithOne, std::max(oneIsLeft, oneIsRight))};
    }
};

class TaskTree {
public:
    void clear(int size) {
        leaves = 1;
        while (leaves < size) leaves *= 2;
        nodes.assign(2 * leaves, {});
    }
    Work& leaf(int place) { return nodes[leaves + place]; } // then `joinAll`
    void joinAll() {
        for (int i = leaves - 1; i > 0; --i) join(i);
    }
    void set(int place, const Work& work) {
        int i = leaves + place;
        nodes[i] = work;
        for (i /= 2; i > 0; i /= 2) join(i);
    }
    const Work& root() const { return nodes[1]; }

    // The place of the one that makes the root's finish latest; only where that is later than without it.
    int latestCandidate() const {
        int i = 1;
        bool byFinish = true; // else it is the one with the most work
        while (i < leaves) {
            const Work &left = nodes[2 * i], &right = nodes[2 * i + 1];
            if (!byFinish) {
                i = 2 * i + (left.work + right.workWithOne >= left.workWithOne + right.work);
            } else if (nodes[i].finishWithOne == right.finishWithOne) {
                i = 2 * i + 1;
            } else if (nodes[i].finishWithOne == left.finish + right.workWithOne) {
                i = 2 * i + 1;
                byFinish = false;
            } else {
                i = 2 * i;
            }
        }
        return i - leaves;
    }

private:
    int leaves = 1;
    std::vector<Work> nodes;

    void join(int i) { nodes[i] = Work::join(nodes[2 * i], nodes[2 * i + 1]); }
};

} // namespace interval
