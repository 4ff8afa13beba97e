#pragma once
#include "interval/solver/core/Literal.h"
#include <cstddef>

// Facts of the form "one of these literals holds": those of the model, and those learnt from dead ends.
//
// Two literals of each clause are watched: it wakes when one of them becomes false. On a side with many thresholds a
// bound that moves from a to b wakes only the clauses whose threshold lies in (a, b]: they lie in buckets, sorted.
namespace interval {

class Clause {
public:
    int size;
    int levels;     // decisions that it spanned when it was learnt
    long lastUse;   // number of the conflict that used it last
    bool permanent; // part of the model
    bool dropped;

    Literal* begin() { return reinterpret_cast<Literal*>(this + 1); }
    Literal* end() { return begin() + size; }
    Literal& operator[](int i) { return begin()[i]; }
};

class Clauses {
public:
    struct Watch {
        Clause* clause;
        Literal other; // if this holds, the clause needs no look
    };
    struct Bucket {
        Value threshold;
        std::vector<Watch> watches;
    };

    ~Clauses();
    Clauses() = default;
    Clauses(const Clauses&) = delete;
    Clauses& operator=(const Clauses&) = delete;

    void addSides(int count) { buckets.resize(buckets.size() + count); }
    Clause* add(const Literals& anyOf, int levels, bool permanent);
    void attach(Clause* clause); // watches its first two literals
    void watch(Literal wakeWhenTrue, Watch watch);
    std::vector<Bucket>& bucketsOf(Side side) { return buckets[side]; }
    const std::vector<Bucket>& bucketsOf(Side side) const { return buckets[side]; }

    const std::vector<Clause*>& all() const { return clauses; }
    std::size_t learntCount() const { return learnt; }
    std::size_t bytes() const { return used; }
    void drop(Clause* clause); // gone at the next sweep
    void sweep();

private:
    std::vector<std::vector<Bucket>> buckets;
    std::vector<Clause*> clauses;
    std::size_t learnt = 0, used = 0;

    static std::size_t sizeInBytes(int literals);
};

} // namespace interval
