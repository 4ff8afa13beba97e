/*
 * Keeps one term equal to the largest of several by their bounds. Posting gives the core a
 * precedence from each term to the largest and watches the bounds that the precedences leave out.
 * `propagate` then lowers the largest to the highest upper bound and lifts a term that alone still
 * reaches. The note given with each change lets `explain` and `pushesOf` rebuild its reasons
 * later. For a tree search `prepareTree` adds the booleans once, and `branch` picks a term to
 * lift.
 */
#include "interval/solver/statements/Largest.h"
#include <algorithm>

namespace interval {

namespace {
constexpr int boundsLargest = -1; // the note; others are the place of the only term that reaches
}

void Largest::post(Core& core, std::vector<Term> terms, Term largest) {
    std::vector<Side> watched{largest.side};
    for (const Term& term : terms) {
        core.addPrecedence(term, 0, largest);
        watched.push_back(opposite(term.side));
    }
    core.post(std::unique_ptr<Statement>(new Largest(std::move(terms), largest)), watched);
}

bool Largest::settle(Core& core, const NeverAbove& neverAbove) const {
    constexpr std::size_t mostCompared = 8;
    std::vector<Term> needed;
    for (const Term& term : terms) {
        if (core.high(term) < core.low(largest)) continue;
        if (terms.size() <= mostCompared) {
            const auto coversIt = [&](Term other) { return neverAbove(term, other); };
            // Of two terms that are never above each other the earlier one stays, as the later is
            // skipped here before it could erase it. So equal terms count once.
            if (std::any_of(needed.begin(), needed.end(), coversIt)) continue;
            std::erase_if(needed, [&](Term other) { return neverAbove(other, term); });
        }
        needed.push_back(term);
    }
    return needed.size() != 1 || core.addPrecedence(largest, 0, needed[0]);
}

bool Largest::propagate(Core& core) {
    const Value low = core.low(largest);
    Value highest = -valueLimit * 2;
    int reaching = 0, only = 0;
    for (int i = 0; i < static_cast<int>(terms.size()); ++i) {
        const Value high = core.high(terms[i]);
        highest = std::max(highest, high);
        if (high < low) continue;
        ++reaching;
        only = i;
    }
    // When no term reaches, `highest` is below `low` and this fails. With the largest from 5 to 20
    // and upper bounds 3, 9 and 4, it falls to 9 and the second term rises to 5.
    if (!core.set(atMost(largest, highest), *this, boundsLargest)) return false;
    return reaching != 1 || core.set(atLeast(terms[only], low), *this, only);
}

void Largest::explain(const Core& core, Literal needed, int before, int note, Literals& because) const {
    if (note == boundsLargest) { // all terms are at most what the largest is
        const Value most = largest.offset - needed.bound;
        for (const Term& term : terms) because.push_back(atMost(term, most));
        return;
    }
    // Nothing else reached this value, which may be above what was needed.
    Value least = needed.bound + terms[note].offset;
    // If the term needs only 5 but another could be 6, `least` becomes 7: the largest is at least
    // 7 and the others at most 6.
    for (int i = 0; i < static_cast<int>(terms.size()); ++i)
        if (i != note) least = std::max(least, terms[i].offset - core.boundBefore(opposite(terms[i].side), before) + 1);
    because.push_back(atLeast(largest, least));
    for (int i = 0; i < static_cast<int>(terms.size()); ++i)
        if (i != note) because.push_back(atMost(terms[i], least - 1));
}

std::vector<Statement::Push> Largest::pushesOf(const Core& core, int before, int note, Literals& conditions) const {
    if (note == boundsLargest) { // one of the terms is no less
        std::vector<Push> pushes;
        for (const Term& term : terms) pushes.push_back({opposite(term.side), largest.offset - term.offset});
        return pushes;
    }
    explain(core, {terms[note].side, core.boundAt(terms[note].side, before)}, before, note, conditions);
    return {{largest.side, largest.offset - terms[note].offset}};
}

bool Largest::prepareTree(Core& core) {
    if (!isLargest.empty()) return true;
    for (const Term& term : terms) {
        isLargest.push_back(holds(core.newBoolean()));
        if (!core.addPrecedence(largest, 0, term, isLargest.back())) return false;
    }
    return core.addClause(isLargest);
}

// The lowest largest is the largest of the lows, unless something else holds it up: then some term has to reach it.
Literal Largest::branch(const Core& core, const std::vector<Value>*) const {
    const Value low = core.low(largest);
    Literal choice = noLiteral;
    for (const Term& term : terms) {
        // A later term may already reach `low`, so the loop goes on after a choice is found.
        if (core.low(term) >= low) return noLiteral;
        if (!choice.exists() && core.high(term) >= low) choice = atLeast(term, low);
    }
    return choice;
}

} // namespace interval
