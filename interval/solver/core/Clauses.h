#pragma once
#include "interval/solver/core/Literal.h"
#include <cstddef>

// Facts of the form "one of these literals holds": those of the model, and those learnt from dead ends.
//
// Two literals of each clause are watched: it wakes when one of them becomes false. The watches of a side lie in one
// array, in no order: a bound that moves from a to b runs over it and wakes the clauses whose threshold lies in (a, b].
// Watches move so often that keeping them sorted costs more.
//
// All clauses lie one behind the other in one piece of memory, each known by its place there: half the size of an
// address. References hold until the next `add`, places until the next `sweep`.
namespace interval {

class Clause {
public:
    using Place = std::uint32_t;

    int size;
    int levels : 30;    // decisions that it spanned when it was learnt
    bool permanent : 1; // part of the model
    bool dropped : 1;
    std::uint32_t lastUse; // number of the conflict that used it last
    Place movesTo;         // in a sweep

    Literal* begin() { return reinterpret_cast<Literal*>(this + 1); }
    const Literal* begin() const { return reinterpret_cast<const Literal*>(this + 1); }
    const Literal* end() const { return begin() + size; }
    Literal& operator[](int i) { return begin()[i]; }
};

class Clauses {
public:
    using Place = Clause::Place;
    struct Watch {
        Value threshold;  // wakes when the side's bound reaches it
        Value otherBound; // if this other literal holds, the clause needs no look
        Side otherSide;
        Place clause;
    };

    void addSides(int count) { watches.resize(watches.size() + count); }
    Place add(const Literals& anyOf, int levels, bool permanent);
    Clause& operator[](Place place) { return *reinterpret_cast<Clause*>(memory.data() + place * unit); }
    const Clause& operator[](Place place) const {
        return *reinterpret_cast<const Clause*>(memory.data() + place * unit);
    }
    void fetch(Place place) const { __builtin_prefetch(memory.data() + place * unit); } // it will be read soon
    void fetchWatches(Side side) const { __builtin_prefetch(&watches[side]); }
    void attach(Place place); // watches its first two literals
    void watch(Literal falsified, Place clause, Literal other);
    std::vector<Watch>& watchesOf(Side side) { return watches[side]; }
    const std::vector<Watch>& watchesOf(Side side) const { return watches[side]; }

    const std::vector<Place>& all() const { return clauses; }
    std::size_t learntCount() const { return learnt; }
    std::size_t bytes() const { return used; }
    void drop(Place place); // gone at the next sweep
    void sweep();

private:
    static constexpr std::size_t unit = sizeof(Literal);

    std::vector<std::byte> memory;
    std::vector<Place> clauses;
    std::vector<std::vector<Watch>> watches; // by side
    std::size_t learnt = 0, used = 0;

    static std::size_t sizeInUnits(int literals) { return literals + 1; }
    static std::size_t sizeInBytes(int literals) { return sizeInUnits(literals) * unit + 2 * sizeof(Watch); }
};

} // namespace interval
