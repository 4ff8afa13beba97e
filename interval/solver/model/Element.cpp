/*
 * Narrows the bounds of an index, the terms it may select and the selected element against each
 * other. The index shrinks first, the element then shrinks to the span of the entries still
 * possible, and a single remaining entry takes over the element's bounds.
 */
#include "interval/solver/model/Element.h"
#include <algorithm>

namespace interval {

void Element::post(Core& core, std::vector<Term> elements, Term index, Term element) {
    std::vector<Side> watched;
    const auto watch = [&](Term term) {
        // A term on variable 0 has no bounds that could move, so it isn't watched.
        if (variableOf(term.side) == 0) return;
        watched.push_back(term.side);
        watched.push_back(opposite(term.side));
    };
    watch(index);
    watch(element);
    std::for_each(elements.begin(), elements.end(), watch);
    std::sort(watched.begin(), watched.end());
    watched.erase(std::unique(watched.begin(), watched.end()), watched.end());
    core.post(std::unique_ptr<Statement>(new Element(std::move(elements), index, element)), watched);
}

bool Element::propagate(Core& core) {
    const auto possible = [&](Value i) {
        return core.low(elements[i]) <= core.high(element) && core.high(elements[i]) >= core.low(element);
    };
    // The clamp to the array's ends comes before any entry is read, so possible() never gets an
    // index outside.
    Value first = std::max<Value>(core.low(index), 0);
    Value last = std::min<Value>(core.high(index), static_cast<Value>(elements.size()) - 1);
    while (first <= last && !possible(first)) ++first;
    while (first < last && !possible(last)) --last;
    // With nothing left `first` lies beyond the highest index, and setting it fails.
    if (!core.set(atLeast(index, first), *this) || !core.set(atMost(index, last), *this)) return false;

    // The span starts inverted so that min and max only gather. With element in 0..10 and entries
    // 3..5 and 8..20, low becomes 3 and high 20.
    Value low = core.high(element), high = core.low(element);
    for (Value i = first; i <= last; ++i) {
        if (!possible(i)) continue;
        low = std::min(low, core.low(elements[i]));
        high = std::max(high, core.high(elements[i]));
    }
    if (!core.set(atLeast(element, low), *this) || !core.set(atMost(element, high), *this)) return false;
    return first != last || (core.set(atLeast(elements[first], core.low(element)), *this) &&
                             core.set(atMost(elements[first], core.high(element)), *this));
}

} // namespace interval
