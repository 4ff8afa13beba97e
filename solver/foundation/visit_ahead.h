// Going through a long list of objects. A large drawing doesn't fit into the processor's cache, so memory is asked for
// each object some steps before its turn.
#pragma once

#include <cstddef>
#include <vector>

template <class Item, class Visit>
void DPKVisitAhead(const std::vector<Item*>& items, Visit visit) {
    constexpr std::size_t ahead = 12, lineSize = 64;
    for (std::size_t i = 0; i < items.size(); ++i) {
        if (i + ahead < items.size()) {
            const char* next = reinterpret_cast<const char*>(items[i + ahead]);
            __builtin_prefetch(next);
            __builtin_prefetch(next + lineSize);
        }
        visit(items[i]);
    }
}
