#include "interval/solver/core/AllSums.h"
#include "interval/solver/core/BalancedSums.h"
#include "interval/solver/core/Core.h"
#include "interval/solver/core/Inequality.h"
#include <algorithm>
#include <cmath>
#include <optional>

// x < y and y < x push each other one unit at a time: over 2^31 values that never ends. A side that moves again and
// again within one propagation is suspect, and the reasons of its last moves tell whether it runs in a circle, and
// where that ends.
namespace interval {

namespace {

// Sides that moved each other. The first one is that in question.
class Pushes {
public:
    // `places` is by side, with -1 everywhere; so it is left.
    Pushes(Side first, std::vector<int>& places) : places(places) { placeOf(first); }
    ~Pushes() {
        for (const Side side : sides) places[side] = -1;
    }
    Pushes(const Pushes&) = delete;
    Pushes& operator=(const Pushes&) = delete;

    std::size_t size() const { return sides.size(); }
    Side operator[](std::size_t place) const { return sides[place]; }
    bool isPushed(std::size_t place) const { return pushed[place]; }
    void add(Side from, Value lag, std::size_t to) {
        all.push_back({placeOf(from), to, lag});
        pushed[to] = true;
    }
    // The least sum of lags from each side to the first one; valueLimit: there is no way.
    std::vector<Value> leastWays() const;

private:
    struct Push {
        std::size_t from, to;
        Value lag;
    };
    std::vector<int>& places;
    std::vector<Side> sides; // by place
    std::vector<char> pushed;
    std::vector<Push> all;

    std::size_t placeOf(Side side) {
        if (places[side] < 0) {
            places[side] = static_cast<int>(sides.size());
            sides.push_back(side);
            pushed.push_back(false);
        }
        return static_cast<std::size_t>(places[side]);
    }
};

std::vector<Value> Pushes::leastWays() const {
    std::vector<Value> ways(size(), valueLimit);
    ways[0] = 0;
    bool shorter = true;
    for (std::size_t round = 0; shorter && round < size(); ++round) {
        shorter = false;
        for (const auto& [from, to, lag] : all) {
            if (ways[to] == valueLimit || ways[to] + lag >= ways[from]) continue;
            ways[from] = ways[to] + lag;
            shorter = true;
        }
    }
    return ways;
}

} // namespace

// The sum or precedence that moved a side there, if it was one.
std::optional<Inequality> Core::rowAt(int move) const {
    const Entry& entry = trail[move];
    if (isPush(entry.reason)) {
        const auto& [from, to, lag, condition] = arcs[entry.reason.note];
        return inOrder(from, lag, to, condition.exists() ? Literals{condition} : Literals{});
    }
    if (entry.reason.cause != Cause::statement) return {};
    const Statement* statement = posted[entry.reason.source].get();
    if (const auto* sum = dynamic_cast<const InequalityStatement*>(statement))
        return sum->inequalityOf(*this, entry.side, move, entry.reason.note);
    Literals conditions;
    const std::vector<Statement::Push> pushes = statement->pushesOf(*this, move, entry.reason.note, conditions);
    if (pushes.size() != 1) return {};
    return inOrder(pushes[0].from, pushes[0].lag, entry.side, std::move(conditions));
}

// What pushed a side there; none: something else than an order. A sum in which one other variable moves is an order,
// too, as long as the rest stands still.
std::vector<Statement::Push> Core::pushesAt(int move, Literals& conditions) const {
    const Entry& entry = trail[move];
    if (entry.reason.cause == Cause::statement) {
        const Statement* statement = posted[entry.reason.source].get();
        std::vector<Statement::Push> pushes = statement->pushesOf(*this, move, entry.reason.note, conditions);
        if (!pushes.empty()) return pushes;
    }
    const std::optional<Inequality> row = rowAt(move);
    if (!row) return {};
    Literals still;
    Side from = -1;
    Value common = 0; // factor of both that move
    __int128 rest = -row->limit;
    for (const auto& [factor, x] : row->parts) {
        const Side side = factor > 0 ? lowSide(x) : highSide(x);
        const Value size = std::abs(factor);
        const bool isPushed = side == opposite(entry.side);
        if (isPushed || isCreeping(side)) {
            if ((common != 0 && size != common) || (!isPushed && from >= 0)) return {};
            common = size;
            if (!isPushed) from = side;
        } else {
            still.push_back({side, boundBefore(side, move)});
            rest += __int128{size} * still.back().bound;
        }
    }
    if (from < 0) return {};
    const __int128 lag = rest / common + (rest % common > 0);
    if (lag > valueLimit || lag < -valueLimit) return {};
    conditions.insert(conditions.end(), row->conditions.begin(), row->conditions.end());
    conditions.insert(conditions.end(), still.begin(), still.end());
    return {{from, static_cast<Value>(lag)}};
}

// Each side was last moved by others, and they again by others. Where that runs in a circle, the circle has a gain:
// else it would have come to rest. So nothing in it holds itself back, and the side rises to where the least of what
// stands still around the circle pushes it. If there is no such thing, it is impossible.
//
// A circle may be as long as the plan. So much is looked at as moved before: then it costs no more than the moves did.
bool Core::leaveCircle(Side side) {
    constexpr long alwaysAllowed = 100;
    const auto widest = static_cast<std::size_t>(std::max(alwaysAllowed, movesToLookAt));
    placesInCircle.resize(bounds.size(), -1);
    Pushes pushes(side, placesInCircle);
    Literals because;
    for (std::size_t i = 0; i < pushes.size() && pushes.size() <= widest; ++i) {
        if (!isCreeping(pushes[i])) continue;
        const int move = newest[pushes[i]];
        const std::vector<Statement::Push> orders = pushesAt(move, because);
        const auto explains = [&](const Statement::Push& push) { // and nothing else
            return trail[move].value <= boundBefore(push.from, move) + push.lag;
        };
        if (std::all_of(orders.begin(), orders.end(), explains))
            for (const auto& [from, lag] : orders) pushes.add(from, lag, i);
    }
    if (const long looked = static_cast<long>(pushes.size()); looked > alwaysAllowed) movesToLookAt -= looked;

    const std::vector<Value> ways = pushes.leastWays();
    Value least = valueLimit;
    for (std::size_t i = 0; i < pushes.size(); ++i)
        if (!pushes.isPushed(i)) least = std::min(least, bounds[pushes[i]] + ways[i]);
    if (least == valueLimit) return fail(because);
    if (least <= bounds[side]) return true;
    for (std::size_t i = 0; i < pushes.size(); ++i)
        if (!pushes.isPushed(i)) because.push_back({pushes[i], least - ways[i]});
    return set({side, least}, because);
}

// The same through sums in which several move: these have to be taken together.
bool Core::leaveSums(Side side) {
    constexpr std::size_t mostRows = 60;
    constexpr int latest = 3; // several may push one side in turns
    std::vector<Inequality> rows;
    std::vector<Side> sides{side};
    for (std::size_t i = 0; i < sides.size() && rows.size() < mostRows; ++i) {
        int move = newest[sides[i]];
        for (int back = 0; move >= 0 && back < latest; ++back, move = trail[move].previous) {
            std::optional<Inequality> row = rowAt(move);
            if (!row) continue;
            for (const auto& [factor, x] : row->parts) {
                const Side from = factor > 0 ? lowSide(x) : highSide(x);
                if (isCreeping(from) && std::find(sides.begin(), sides.end(), from) == sides.end())
                    sides.push_back(from);
            }
            rows.push_back(std::move(*row));
        }
    }
    const auto isOrder = [](const Inequality& row) { return row.parts.size() <= 2; };
    if (std::all_of(rows.begin(), rows.end(), isOrder)) return true;
    if (rows.size() >= mostRows) return leaveWideCircle(side);
    LinearSystem system(rows);
    return system.check(*this) && system.raise(*this, side);
}

// The same through more sums than that, all that moved taken together. It costs no more than the moves did: so many
// sides are looked at, and where that isn't all, it waits for twice as many moves.
bool Core::leaveWideCircle(Side side) {
    constexpr double widest = 1000;
    if (movesToLookAt < movesForWideCircle) return true;
    const auto most = static_cast<std::size_t>(std::min(widest, 2 * std::sqrt(movesToLookAt)));
    std::vector<Inequality> rows;
    std::vector<Side> sides{side};
    placesInCircle.resize(bounds.size(), -1);
    placesInCircle[side] = 0;
    for (std::size_t i = 0; i < sides.size() && sides.size() <= most; ++i) {
        rows.push_back(rowAt(newest[sides[i]]).value_or(Inequality{}));
        for (const auto& [factor, x] : rows.back().parts) {
            const Side from = factor > 0 ? lowSide(x) : highSide(x);
            if (moves[from] == 0 || placesInCircle[from] >= 0) continue;
            placesInCircle[from] = 0;
            sides.push_back(from);
        }
    }
    for (const Side each : sides) placesInCircle[each] = -1;
    if (sides.size() != rows.size()) {
        movesForWideCircle *= 2;
        return true;
    }
    movesToLookAt = 0;
    const auto size = static_cast<long>(sides.size());
    steps += size * size * size / 20; // as many equations, solved as often
    return BalancedSums(*this, sides, rows).raise();
}

std::vector<std::pair<Variable, Value>> Core::takeSolutionOfSums() { return allSums->takeSolution(); }

std::vector<std::pair<Variable, Value>> Core::improvedBySums(Variable objective) {
    const long before = allSums->work();
    auto values = allSums->improved(*this, objective);
    steps += allSums->work() - before;
    return values;
}

bool Core::sumsHold() {
    const long before = allSums->work();
    const bool hold = allSums->hold(*this, creeping);
    steps += allSums->work() - before;
    return hold;
}

} // namespace interval
