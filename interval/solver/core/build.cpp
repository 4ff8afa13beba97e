#include "interval/solver/core/AllSums.h"
#include "interval/solver/core/Core.h"
#include "interval/solver/core/Sum.h"
#include <algorithm>
#include <array>
#include <numeric>

// How a model comes into the core: every fact is brought into the form that propagates best.
namespace interval {

namespace {

constexpr std::size_t asksAfter = 64; // sides: each may have thousands of precedences

// Each variable once, without 0; what all factors share goes into the limit.
std::vector<SidePart> partsOf(std::vector<Summand> sum, Value& limit) {
    std::sort(sum.begin(), sum.end(), [](const Summand& a, const Summand& b) { return a.variable < b.variable; });
    std::vector<SidePart> parts;
    for (std::size_t i = 0; i < sum.size();) {
        const Variable x = sum[i].variable;
        Value factor = 0;
        for (; i < sum.size() && sum[i].variable == x; ++i) factor += sum[i].factor;
        if (x == 0 || factor == 0) continue; // variable 0 is the number 0
        parts.push_back({std::abs(factor), factor > 0 ? lowSide(x) : highSide(x)});
    }
    Value divisor = 0;
    for (const auto& part : parts) divisor = std::gcd(divisor, part.factor);
    if (divisor > 1) {
        for (auto& part : parts) part.factor /= divisor;
        limit = limit / divisor - (limit % divisor < 0);
    }
    return parts;
}

} // namespace

Core::Core() : allSums(std::make_unique<AllSums>()) { newVariable(0, 0); }
Core::~Core() = default;

Variable Core::newVariable(Value low, Value high, Kind kind) {
    const Variable x = variableCount();
    kinds.push_back(kind);
    inSomeRule.push_back(false);
    followsOthers.push_back(false);
    lastSides.push_back(-1);
    orderNumbers.push_back(-1);
    for (Value bound : {low, -high}) {
        bounds.push_back(bound);
        rootBounds.push_back(bound);
    }
    newest.resize(bounds.size(), -1);
    following.resize(bounds.size());
    inPrecedence.resize(bounds.size());
    for (int i = 0; i < 2; ++i) {
        enabled.addRow();
        listeners.addRow();
    }
    mirrors.resize(bounds.size());
    moves.resize(bounds.size());
    store.addSides(2);
    if (kind == Kind::real) anyReals = true;
    if (low > high) contradictory = true;
    return x;
}

Variable Core::newOrder(const Order& order) {
    const Variable x = newBoolean();
    orderNumbers[x] = static_cast<int>(orders.size());
    orders.push_back(order);
    return x;
}

bool Core::tieOrders() {
    constexpr std::size_t most = 20'000; // in large plans it takes longer than it helps
    if (orders.size() == tiedOrders || orders.size() > most) return true;
    tiedOrders = orders.size();
    using Pair = std::array<Value, 8>;
    std::vector<std::pair<Pair, Literal>> all;
    for (Variable x = 0; x < variableCount(); ++x) {
        if (orderNumbers[x] < 0) continue;
        const auto& [start, finish, otherStart, otherFinish] = orders[orderNumbers[x]];
        const auto pairOf = [](Term a, Term b, Term c, Term d) -> Pair {
            return {a.side, a.offset, b.side, b.offset, c.side, c.offset, d.side, d.offset};
        };
        const Pair pair = pairOf(start, finish, otherStart, otherFinish);
        const Pair turned = pairOf(otherStart, otherFinish, start, finish);
        all.push_back(pair < turned ? std::pair{pair, holds(x)} : std::pair{turned, fails(x)});
    }
    std::sort(all.begin(), all.end(), [](const auto& a, const auto& b) {
        return std::pair(a.first, a.second.side) < std::pair(b.first, b.second.side);
    });
    for (std::size_t i = 1; i < all.size(); ++i) {
        const Literal a = all[i - 1].second, b = all[i].second;
        if (all[i - 1].first == all[i].first && !(addClause({a, ~b}) && addClause({~a, b}))) return false;
    }
    return true;
}

bool Core::addClause(Literals anyOf) {
    // Of two literals on one side the weaker one says it all; two on opposite sides that leave no gap always hold.
    std::sort(anyOf.begin(), anyOf.end(),
              [](Literal a, Literal b) { return a.side != b.side ? a.side < b.side : a.bound < b.bound; });
    Literals kept;
    for (Literal l : anyOf) {
        if (l.bound <= rootBounds[l.side]) return true;
        if (rootBounds[opposite(l.side)] > -l.bound) continue; // false for good
        if (!kept.empty() && kept.back().side == l.side) continue;
        if (!kept.empty() && kept.back().side == opposite(l.side) && kept.back().bound <= 1 - l.bound) return true;
        kept.push_back(l);
    }
    if (kept.empty()) {
        contradictory = true;
        return false;
    }
    if (kept.size() == 1) return set(kept[0], Reason{}) || refuteRoot();
    for (Literal l : kept) inSomeRule[variableOf(l.side)] = true;
    store.attach(store.add(kept, 1, true));
    return true;
}

bool Core::refuteRoot() {
    contradictory = true;
    return false;
}

bool Core::addSum(std::vector<Summand> sum, Value limit, Literal condition) {
    std::vector<SidePart> parts = partsOf(std::move(sum), limit);
    const auto orNot = [&](Literals literals) {
        if (condition.exists()) literals.push_back(~condition);
        return addClause(std::move(literals));
    };
    if (parts.empty()) return limit >= 0 || orNot({});
    if (parts.size() == 1) return orNot({{opposite(parts[0].side), -limit}});
    if (parts.size() == 2 && parts[0].factor == 1 && parts[1].factor == 1) {
        // a + b <= limit is a - limit <= -b
        const Term a{parts[0].side, 0}, b{parts[1].side, 0};
        return addArcs(a.side, -limit, opposite(b.side), condition);
    }
    if (!excludeOpposites(parts, limit, condition)) return false;

    __int128 reach = limit < 0 ? -static_cast<__int128>(limit) : limit;
    std::vector<Side> watched;
    for (const auto& [factor, side] : parts) {
        const Value size = std::max(std::abs(rootBounds[side]), std::abs(rootBounds[opposite(side)]));
        reach += static_cast<__int128>(factor) * size;
        watched.push_back(side);
    }
    if (condition.exists()) watched.push_back(condition.side);
    post(std::make_unique<Sum>(std::move(parts), limit, condition, reach > valueLimit), watched);
    return true;
}

bool Core::addPrecedence(Term a, Value lag, Term b, Literal condition) {
    if (variableOf(a.side) == variableOf(b.side) || variableOf(a.side) == 0 || variableOf(b.side) == 0) {
        const auto summand = [](Term t, Value sign) {
            return Summand{(t.side & 1) ? -sign : sign, variableOf(t.side)};
        };
        return addSum({summand(a, 1), summand(b, -1)}, b.offset - a.offset - lag, condition);
    }
    return addArcs(a.side, lag + a.offset - b.offset, b.side, condition);
}

bool Core::addArcs(Side from, Value lag, Side to, Literal condition) {
    constexpr std::size_t mostCompared = 16; // few precedences join the same two
    // Every statement about a task says again how long it takes.
    const std::vector<Arc>& known = following[from];
    const auto last = known.end() - static_cast<std::ptrdiff_t>(std::min(known.size(), mostCompared));
    const auto saysIt = [&](const Arc& arc) { return arc.to == to && arc.lag >= lag && arc.condition == condition; };
    if (std::any_of(last, known.end(), saysIt)) return true;
    // One before the other and the other before the one: not both.
    const bool mirrored = following[opposite(from)].size() < following[to].size();
    const std::vector<Arc>& back = mirrored ? following[opposite(from)] : following[to];
    for (std::size_t i = back.size(); i > 0 && back.size() - i < mostCompared; --i) {
        const Arc& other = back[i - 1];
        if (other.to != (mirrored ? opposite(to) : from) || lag + other.lag <= 0) continue;
        if (!excludeBoth(condition, other.condition)) return false;
    }
    for (auto [f, t] : {std::pair{from, to}, std::pair{opposite(to), opposite(from)}}) {
        const int id = static_cast<int>(arcs.size());
        inSomeRule[variableOf(f)] = true;
        arcs.push_back({f, t, lag, condition});
        following[f].push_back({t, id, lag, condition});
        inPrecedence[f] = true;
        if (!condition.exists()) continue;
        inPrecedence[condition.side] = true;
        enabled.add(condition.side, id);
        inSomeRule[variableOf(condition.side)] = true;
    }
    return true;
}

bool Core::excludeBoth(Literal a, Literal b) {
    Literals notBoth;
    for (Literal l : {a, b})
        if (l.exists()) notBoth.push_back(~l);
    return addClause(std::move(notBoth));
}

// Two sums that are each other's negative, like x + z < y and y < x + z, can't both be limited too far: known at once,
// so that no search has to find it out by bounds.
bool Core::excludeOpposites(const std::vector<SidePart>& parts, Value limit, Literal condition) {
    constexpr std::size_t mostCompared = 8;
    const Value sign = parts[0].side & 1 ? -1 : 1;
    std::vector<Value> key;
    for (const auto& [factor, side] : parts) {
        key.push_back(side & 1 ? -sign * factor : sign * factor);
        key.push_back(variableOf(side));
    }
    auto& [up, down] = limits[key];
    for (const Limit& other : sign > 0 ? down : up) {
        if (static_cast<__int128>(limit) + other.limit < 0 && !excludeBoth(condition, other.condition)) return false;
    }
    auto& own = sign > 0 ? up : down;
    if (own.size() < mostCompared) own.push_back({limit, condition});
    return true;
}

// New precedences have no move yet that would set them off. Each runs once, in the order of time: so a chain of any
// length, stated in any order, costs one look at each link. Circles, as equal times make them, cost little more.
bool Core::settlePrecedences() {
    if (settledArcs == arcs.size()) return true;
    std::vector<Side> latestFirst;
    if (!sortByTime(latestFirst)) return true;
    // The start and the finish of a task point at each other: whichever came first has to hear what the other learns.
    std::vector<char> hasRun(bounds.size());
    for (std::size_t i = latestFirst.size(); i-- > 0;) {
        if (i % asksAfter == 0 && stopped()) return true;
        const Side side = latestFirst[i];
        hasRun[side] = true;
        for (const Arc& arc : following[side]) {
            const Value before = bounds[arc.to];
            if (!follow(arc, side)) return false;
            if (!hasRun[arc.to] || bounds[arc.to] == before) continue;
            for (const Arc& next : following[arc.to])
                if (!follow(next, arc.to)) return false;
        }
    }
    settledArcs = arcs.size();
    return true;
}

// A depth-first walk leaves a side when it has left all that follow it. False: it was stopped.
bool Core::sortByTime(std::vector<Side>& latestFirst) {
    std::vector<char> visited(bounds.size());
    std::vector<std::pair<Side, std::size_t>> way; // and the next precedence to take
    for (Side root = 0; root < static_cast<Side>(bounds.size()); ++root) {
        if (visited[root] || following[root].empty()) continue;
        visited[root] = true;
        way.push_back({root, 0});
        while (!way.empty()) {
            auto& [side, next] = way.back();
            if (next == following[side].size()) {
                latestFirst.push_back(side);
                way.pop_back();
                if (latestFirst.size() % asksAfter == 0 && stopped()) return false;
            } else if (const Side to = following[side][next++].to; !visited[to]) {
                visited[to] = true;
                way.push_back({to, 0});
            }
        }
    }
    return true;
}

std::vector<char> Core::followingOrders() {
    listeners.settle();
    std::vector<char> follows(kinds.size());
    const auto decides = [](const auto& statement) { return statement->decidesByOrders; };
    if (std::none_of(posted.begin(), posted.end(), decides)) return follows;
    for (Variable x = 0; x < variableCount(); ++x) {
        follows[x] = kinds[x] == Kind::integer;
        for (Side side : {lowSide(x), highSide(x)}) {
            if (!store.watchesOf(side).empty()) follows[x] = false;
            for (const Listener& listener : listeners[side])
                if (!listener.statement->decidesByOrders) follows[x] = false;
        }
    }
    return follows;
}

Statement& Core::post(std::unique_ptr<Statement> statement, std::span<const Side> watched) {
    Statement& s = *statement;
    s.id = static_cast<int>(posted.size());
    posted.push_back(std::move(statement));
    for (Side side : watched) watch(s, side);
    queueStatement(s);
    return s;
}

void Core::watch(Statement& statement, Side side, int tag) {
    listeners.add(side, {&statement, statement.id, tag});
    inSomeRule[variableOf(side)] = true;
    statement.watched.push_back(side);
    if (tag < 0) return;
    if (tag >= static_cast<int>(statement.isTouched.size())) statement.isTouched.resize(tag + 1);
    statement.touch(tag);
}

void Core::minimise(Variable real) {
    if (std::exchange(realObjective, real) == real || real < 0) return;
    for (const auto& statement : posted)
        if (statement->minimise(*this, real)) queueStatement(*statement);
}

void Core::mirror(Literal boolean, std::uint64_t& word, std::uint64_t bit) {
    Mirror& mirror = mirrors[boolean.side];
    const int i = mirror.words[0] ? 1 : 0;
    mirror.words[i] = &word;
    mirror.bits[i] = bit;
    if (isTrue(boolean)) word |= bit;
}

} // namespace interval
