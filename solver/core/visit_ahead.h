// Going through a long list of internal objects. A large drawing doesn't fit into the processor's cache, so memory is
// asked for each object some steps before its turn, and then for what a constraint speaks of. A visit that answers a
// bool ends it all with false.
#pragma once

#include "solver/core/DPKIntConstraint.h"

#include <type_traits>

template <class Item, class Visit>
void DPKVisitAhead(const std::vector<Item*>& items, Visit visit) {
    constexpr std::size_t ahead = 12, argumentsAhead = 6;
    for (std::size_t i = 0; i < items.size(); ++i) {
        if (i + ahead < items.size()) items[i + ahead]->Prefetch();
        if constexpr (std::is_base_of_v<DPKIntGenericConstraint, Item>)
            if (i + argumentsAhead < items.size()) items[i + argumentsAhead]->PrefetchArguments();
        if constexpr (std::is_same_v<std::invoke_result_t<Visit&, Item*>, bool>) {
            if (!visit(items[i])) return;
        } else {
            visit(items[i]);
        }
    }
}
