/*
 * Builds literals for logical combinations and adds the clauses that tie them to their parts.
 * Known truths, duplicates and contradictions are settled first, so a new boolean is made just for
 * what remains, and tables keep the answers by a sorted key.
 */
#include "interval/solver/model/Truths.h"
#include <algorithm>
#include <utility>

namespace interval {

Literal Truths::all(Literals literals, Literal wanted) {
    std::sort(literals.begin(), literals.end(),
              [](Literal a, Literal b) { return a.side != b.side ? a.side < b.side : a.bound > b.bound; });
    Literals kept;
    for (const Literal l : literals) {
        if (core.isTrue(l)) continue;
        if (core.isFalse(l)) return never;
        if (!kept.empty() && kept.back().side == l.side) continue; // the stronger one came first
        // Both literals bound the same variable from opposite ends. At least 5 and at most 3 are
        // the bounds 5 and -3, whose sum 2 is above 0, so they exclude each other.
        if (!kept.empty() && kept.back().side == opposite(l.side) && kept.back().bound + l.bound > 0) return never;
        kept.push_back(l);
    }
    if (kept.empty()) return always;
    if (kept.size() == 1) return kept[0];
    Key key;
    // Sorted literals make the key independent of the order in which they were passed.
    for (const Literal l : kept) key.insert(key.end(), {l.side, l.bound});
    if (const Literal* known = conjunctions.find(key)) return *known;
    const Literal b = wanted.exists() ? wanted : holds(core.newBoolean());
    Literals back{b};
    for (const Literal l : kept) {
        core.addClause({~b, l});
        back.push_back(~l);
    }
    core.addClause(std::move(back));
    return conjunctions[std::move(key)] = b;
}

Literal Truths::any(Literals literals, Literal wanted) {
    // One holds unless all opposites hold, so the wanted literal is turned round too. For an empty
    // list this gives never.
    return ~all(opposites(std::move(literals)), wanted.exists() ? ~wanted : noLiteral);
}

Literal Truths::same(Literal a, Literal b) {
    if (core.isTrue(a)) return b;
    if (core.isFalse(a)) return ~b;
    if (core.isTrue(b)) return a;
    if (core.isFalse(b)) return ~a;
    if (a == b) return always;
    if (a == ~b) return never;
    // Both orders of a pair share one key.
    if (b.side < a.side || (b.side == a.side && b.bound < a.bound)) std::swap(a, b);
    const Key key{a.side, a.bound, b.side, b.bound};
    if (const Literal* known = equalities.find(key)) return *known;
    const Literal e = holds(core.newBoolean());
    core.addClause({~e, ~a, b});
    core.addClause({~e, a, ~b});
    core.addClause({e, a, b});
    core.addClause({e, ~a, ~b});
    return equalities[key] = e;
}

void Truths::require(Literal truth, Literal condition) {
    if (condition.exists())
        core.addClause({truth, ~condition});
    else
        core.addClause({truth});
}

} // namespace interval
