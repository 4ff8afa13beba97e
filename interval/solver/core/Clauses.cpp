/*
 * Keeps the clauses packed in one buffer, together with the lists that say which of them to wake.
 * Adding appends a clause but doesn't watch it; that takes a separate call. Dropping only marks it
 * and corrects the counts, so its memory and watches stay until a sweep closes the gaps and gives
 * the others new places.
 */
#include "interval/solver/core/Clauses.h"
#include <cstring>
#include <new>

namespace interval {

std::size_t Clauses::sizeInUnits(int literals, bool wide) {
    return (sizeof(Clause) + literals * (wide ? sizeof(Literal) : sizeof(Clause::ShortLiteral))) / unit;
}

Clauses::Place Clauses::add(const Literals& anyOf, int levels, bool permanent) {
    static_assert(sizeof(Clause) % unit == 0 && alignof(Literal) <= unit);
    const int size = static_cast<int>(anyOf.size());
    const bool wide = !std::all_of(anyOf.begin(), anyOf.end(), [](Literal l) { return fits(l.bound); });
    const auto place = static_cast<Place>(memory.size() / unit);
    memory.resize(memory.size() + sizeInUnits(size, wide) * unit);
    auto* clause = new (memory.data() + place * unit) Clause{size, levels, permanent, false, wide, 0, 0};
    if (wide)
        std::copy(anyOf.begin(), anyOf.end(), clause->wideLiterals());
    else
        std::transform(anyOf.begin(), anyOf.end(), clause->literals(), [](Literal l) {
            return Clause::ShortLiteral{l.side, static_cast<std::int32_t>(l.bound)};
        });
    clauses.push_back(place);
    used += sizeInBytes(*clause);
    if (!permanent) ++learnt;
    return place;
}

// Needs at least two literals. Each watch carries the other watched one as its hint.
void Clauses::attach(Place place) {
    const Clause& clause = (*this)[place];
    for (int i = 0; i < 2; ++i) watch(clause[i], place, clause[1 - i]);
}

void Clauses::watch(Literal falsified, Place clause, Literal other) {
    const Literal wakes = ~falsified;
    Watch& watch = watches[wakes.side].emplace_back();
    watch.threshold = cut(wakes.bound);
    watch.clause = clause;
    watch.setOther(other);
}

void Clauses::drop(Place place) {
    Clause& clause = (*this)[place];
    // A second drop must not lower the counts again.
    if (clause.dropped) return;
    clause.dropped = true;
    used -= sizeInBytes(clause);
    if (!clause.permanent) --learnt;
}

void Clauses::sweep() {
    std::erase_if(clauses, [this](Place place) { return (*this)[place].dropped; });
    Place end = 0;
    for (Place place : clauses) {
        (*this)[place].movesTo = end;
        end += sizeInUnits((*this)[place]);
    }
    // Watches are cleared and redirected before anything moves, since both steps read the clauses
    // at their old places.
    for (auto& side : watches) {
        std::erase_if(side, [this](const Watch& w) { return (*this)[w.clause].dropped; });
        for (Watch& w : side) w.clause = (*this)[w.clause].movesTo;
    }
    for (Place& place : clauses) {
        Clause& clause = (*this)[place];
        const Place to = clause.movesTo;
        // Places ascend, so a clause moves only towards the front and never over one still to be
        // moved, though it may overlap itself.
        std::memmove(memory.data() + to * unit, &clause, sizeInUnits(clause) * unit);
        place = to;
    }
    memory.resize(end * unit);
}

} // namespace interval
