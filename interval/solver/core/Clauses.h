#pragma once
#include "interval/solver/core/Literal.h"
#include <algorithm>
#include <cstddef>
#include <iterator>
#include <limits>
#include <utility>

// Facts of the form "one of these literals holds": those of the model, and those learnt from dead ends.
//
// Two literals of each clause are watched: it wakes when one of them becomes false. The watches of a side lie in one
// array, in no order: a bound that moves from a to b runs over it and wakes the clauses whose threshold lies in (a, b].
// Watches move so often that keeping them sorted costs more.
//
// All clauses lie one behind the other in one piece of memory, each known by its place there: half the size of an
// address. References hold until the next `add`, places until the next `sweep`.
//
// A long search spends its time waiting for that memory. So clauses and watches keep bounds in 32 bits: nearly all fit.
// A clause where one doesn't is wide. A watch cuts its threshold off there, and may wake its clause in vain.
namespace interval {

class Clause {
public:
    using Place = std::uint32_t;

    int size;
    int levels : 29;    // decisions that it spanned when it was learnt
    bool permanent : 1; // part of the model
    bool dropped : 1;
    bool wide : 1;
    std::uint32_t lastUse; // number of the conflict that used it last
    Place movesTo;         // in a sweep

    Literal operator[](int i) const {
        return wide ? wideLiterals()[i] : Literal{literals()[i].side, literals()[i].bound};
    }
    void swap(int i, int j) {
        if (wide)
            std::swap(wideLiterals()[i], wideLiterals()[j]);
        else
            std::swap(literals()[i], literals()[j]);
    }

    class Iterator {
    public:
        using iterator_category = std::input_iterator_tag;
        using value_type = Literal;
        using difference_type = std::ptrdiff_t;
        using pointer = const Literal*;
        using reference = Literal;

        Iterator(const Clause& clause, int i) : clause(&clause), i(i) {}
        Literal operator*() const { return (*clause)[i]; }
        Iterator& operator++() {
            ++i;
            return *this;
        }
        Iterator operator++(int) { return {*clause, i++}; }
        bool operator==(const Iterator& other) const { return i == other.i; }

    private:
        const Clause* clause;
        int i;
    };
    Iterator begin() const { return {*this, 0}; }
    Iterator end() const { return {*this, size}; }

private:
    friend class Clauses;
    struct ShortLiteral {
        Side side;
        std::int32_t bound;
    };

    ShortLiteral* literals() { return reinterpret_cast<ShortLiteral*>(this + 1); }
    const ShortLiteral* literals() const { return reinterpret_cast<const ShortLiteral*>(this + 1); }
    Literal* wideLiterals() { return reinterpret_cast<Literal*>(this + 1); }
    const Literal* wideLiterals() const { return reinterpret_cast<const Literal*>(this + 1); }
};

class Clauses {
public:
    using Place = Clause::Place;
    struct Watch {
        std::int32_t threshold;  // wakes when the side's bound reaches it
        std::int32_t otherBound; // if this other literal holds, the clause needs no look
        Side otherSide;
        Place clause;

        Literal other() const { return {otherSide, otherBound}; }
        void setOther(Literal l) {
            const Literal hint = fits(l.bound) ? l : Literal{0, 1}; // which never holds
            otherSide = hint.side;
            otherBound = static_cast<std::int32_t>(hint.bound);
        }
    };
    // The thresholds that a bound passes on its way, and where they are cut off perhaps some more. Counted from the
    // first one in numbers without a sign, those before it lie far behind the last: one comparison tells both ends.
    class Passed {
    public:
        Passed(Value old, Value now) : first(unsignedOf(cut(old) + fits(old))), reach(unsignedOf(cut(now)) - first) {}
        bool contains(const Watch& watch) const { return unsignedOf(watch.threshold) - first <= reach; }

    private:
        std::uint32_t first, reach;
        static std::uint32_t unsignedOf(std::int32_t v) { return static_cast<std::uint32_t>(v); }
    };

    void addSides(int count) { watches.resize(watches.size() + count); }
    Place add(const Literals& anyOf, int levels, bool permanent);
    Clause& operator[](Place place) { return *reinterpret_cast<Clause*>(memory.data() + place * unit); }
    const Clause& operator[](Place place) const {
        return *reinterpret_cast<const Clause*>(memory.data() + place * unit);
    }
    void attach(Place place); // watches its first two literals
    void watch(Literal falsified, Place clause, Literal other);
    std::vector<Watch>& watchesOf(Side side) { return watches[side]; }
    const std::vector<Watch>& watchesOf(Side side) const { return watches[side]; }
    // They will be read soon.
    void fetch(Place place) const { __builtin_prefetch(memory.data() + place * unit); }
    void fetchWatches(Side side) const { __builtin_prefetch(&watches[side]); }

    const std::vector<Place>& all() const { return clauses; }
    std::size_t learntCount() const { return learnt; }
    std::size_t bytes() const { return used; }
    void drop(Place place); // gone at the next sweep
    void sweep();

private:
    static constexpr std::size_t unit = sizeof(Clause::ShortLiteral);
    using Limits = std::numeric_limits<std::int32_t>;

    std::vector<std::byte> memory;
    std::vector<Place> clauses;
    std::vector<std::vector<Watch>> watches; // by side
    std::size_t learnt = 0, used = 0;

    static std::int32_t cut(Value v) {
        return static_cast<std::int32_t>(std::clamp<Value>(v, Limits::min(), Limits::max()));
    }
    static bool fits(Value v) { return v > Limits::min() && v < Limits::max(); } // what is cut off lies at the ends
    static std::size_t sizeInUnits(int literals, bool wide);
    static std::size_t sizeInUnits(const Clause& clause) { return sizeInUnits(clause.size, clause.wide); }
    static std::size_t sizeInBytes(const Clause& clause) { return sizeInUnits(clause) * unit + 2 * sizeof(Watch); }
};

} // namespace interval
