#include "interval/solver/core/Clauses.h"
#include <algorithm>
#include <new>

namespace interval {

std::size_t Clauses::sizeInBytes(int literals) {
    return sizeof(Clause) + literals * sizeof(Literal) + 2 * sizeof(Watch);
}

Clauses::~Clauses() {
    for (Clause* clause : clauses) ::operator delete(clause);
}

Clause* Clauses::add(const Literals& anyOf, int levels, bool permanent) {
    static_assert(sizeof(Clause) % alignof(Literal) == 0);
    const int size = static_cast<int>(anyOf.size());
    void* room = ::operator new(sizeof(Clause) + size * sizeof(Literal));
    auto* clause = new (room) Clause{size, levels, 0, permanent, false};
    std::copy(anyOf.begin(), anyOf.end(), clause->begin());
    clauses.push_back(clause);
    used += sizeInBytes(size);
    if (!permanent) ++learnt;
    return clause;
}

void Clauses::attach(Clause* clause) {
    for (int i = 0; i < 2; ++i) watch(~(*clause)[i], {clause, (*clause)[1 - i]});
}

void Clauses::watch(Literal wakeWhenTrue, Watch watch) {
    auto& side = buckets[wakeWhenTrue.side];
    auto place = std::lower_bound(side.begin(), side.end(), wakeWhenTrue.bound,
                                  [](const Bucket& bucket, Value bound) { return bucket.threshold < bound; });
    if (place == side.end() || place->threshold != wakeWhenTrue.bound)
        place = side.insert(place, Bucket{wakeWhenTrue.bound, {}});
    place->watches.push_back(watch);
}

void Clauses::drop(Clause* clause) {
    if (clause->dropped) return;
    clause->dropped = true;
    used -= sizeInBytes(clause->size);
    if (!clause->permanent) --learnt;
}

void Clauses::sweep() {
    for (auto& side : buckets) {
        for (Bucket& bucket : side) std::erase_if(bucket.watches, [](const Watch& w) { return w.clause->dropped; });
        std::erase_if(side, [](const Bucket& bucket) { return bucket.watches.empty(); });
    }
    std::erase_if(clauses, [](Clause* clause) {
        if (!clause->dropped) return false;
        ::operator delete(clause);
        return true;
    });
}

} // namespace interval
