#include "interval/solver/core/Clauses.h"
#include <algorithm>
#include <cstring>
#include <new>

namespace interval {

Clauses::Place Clauses::add(const Literals& anyOf, int levels, bool permanent) {
    static_assert(sizeof(Clause) == unit && alignof(Literal) <= alignof(std::max_align_t));
    const int size = static_cast<int>(anyOf.size());
    const auto place = static_cast<Place>(memory.size() / unit);
    memory.resize(memory.size() + sizeInUnits(size) * unit);
    auto* clause = new (memory.data() + place * unit) Clause{size, levels, permanent, false, 0, 0};
    std::copy(anyOf.begin(), anyOf.end(), clause->begin());
    clauses.push_back(place);
    used += sizeInBytes(size);
    if (!permanent) ++learnt;
    return place;
}

void Clauses::attach(Place place) {
    Clause& clause = (*this)[place];
    for (int i = 0; i < 2; ++i) watch(clause[i], place, clause[1 - i]);
}

void Clauses::watch(Literal falsified, Place clause, Literal other) {
    const Literal wakes = ~falsified;
    watches[wakes.side].push_back({wakes.bound, other.bound, other.side, clause});
}

void Clauses::drop(Place place) {
    Clause& clause = (*this)[place];
    if (clause.dropped) return;
    clause.dropped = true;
    used -= sizeInBytes(clause.size);
    if (!clause.permanent) --learnt;
}

void Clauses::sweep() {
    std::erase_if(clauses, [this](Place place) { return (*this)[place].dropped; });
    Place end = 0;
    for (Place place : clauses) {
        (*this)[place].movesTo = end;
        end += sizeInUnits((*this)[place].size);
    }
    for (auto& side : watches) {
        std::erase_if(side, [this](const Watch& w) { return (*this)[w.clause].dropped; });
        for (Watch& w : side) w.clause = (*this)[w.clause].movesTo;
    }
    for (Place& place : clauses) {
        Clause& clause = (*this)[place];
        const Place to = clause.movesTo;
        std::memmove(memory.data() + to * unit, &clause, sizeInUnits(clause.size) * unit);
        place = to;
    }
    memory.resize(end * unit);
}

} // namespace interval
