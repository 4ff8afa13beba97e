// Going through long lists of internal objects. A large drawing doesn't fit into the processor's cache, so memory is
// asked for each object some steps before its turn.
#pragma once

#include "solver/core/DPKIntEngConstraint.h"

#include <type_traits>

// For visits that look at the objects alone.
template <class Item, class Visit>
void DPKVisitAhead(const std::vector<Item*>& items, Visit visit) {
    constexpr std::size_t ahead = 12;
    for (std::size_t i = 0; i < items.size(); ++i) {
        if (i + ahead < items.size()) items[i + ahead]->Prefetch();
        visit(items[i]);
    }
}

// For visits that look at what constraints speak of, too.
template <class Constraint, class Visit>
void DPKVisitWithArguments(const std::vector<Constraint*>& constraints, Visit visit) {
    constexpr std::size_t ahead = 24, argumentsAhead = 16, variablesAhead = 8;
    const std::size_t count = constraints.size();
    for (std::size_t i = 0; i < count; ++i) {
        if (i + ahead < count) constraints[i + ahead]->Prefetch();
        if (i + argumentsAhead < count) constraints[i + argumentsAhead]->PrefetchArguments();
        // Equations list theirs elsewhere.
        if constexpr (std::is_same_v<Constraint, DPKIntEngConstraint>)
            if (i + variablesAhead < count) {
                const DPKIntEngConstraint& next = *constraints[i + variablesAhead];
                for (int k = 0; k < next.VariableCount(); ++k) next.Variable(k)->Prefetch();
            }
        visit(constraints[i]);
    }
}
