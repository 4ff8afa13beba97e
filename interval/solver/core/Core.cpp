#include "interval/solver/core/Core.h"
#include "interval/solver/core/reals.h"
#include <algorithm>

// Bounds, the trail, and propagation. Building a model is in build.cpp.
namespace interval {

namespace {
constexpr int cycleCheck = 16;  // a side that moved so often in one call may run in a circle
constexpr int sumCheck = 32;    // the same through sums; costs more, so it is asked at 32, 64, 128 ... moves
constexpr int creepLimit = 200; // beyond one for each variable; then the search had better split
constexpr int steadyMoves = 8;  // reals: so many moves count in full, later ones only if they gain something
constexpr double leastGain = 0.05;
constexpr int stepsPerMove = 10, stepsPerWatch = 4;       // measured, in units of 10 nanoseconds
constexpr std::size_t mostPerRun = std::size_t{64} << 20; // bytes of the trail: what creeps goes on after a split
constexpr auto askEvery = std::chrono::milliseconds(10);
} // namespace

// ---- reading the trail

int Core::lastMove(Side side, int before) const {
    int i = newest[side];
    while (i >= before) i = trail[i].previous;
    return i;
}

int Core::entryOf(Literal l, int move) const {
    if (l.bound <= rootBounds[l.side]) return -1;
    while (trail[move].old >= l.bound) move = trail[move].previous;
    return move;
}

int Core::levelSince(Literal l) const {
    constexpr int farthest = 100; // moves
    if (l.bound <= rootBounds[l.side]) return 0;
    int move = newest[l.side];
    for (int i = 0; i < farthest && trail[move].old >= l.bound; ++i) move = trail[move].previous;
    return entryLevels[move];
}

void Core::explain(const Reason& reason, Literal needed, int before, Literals& because) const {
    switch (reason.cause) {
    case Cause::decision:
        break;
    case Cause::clause: {
        const Clause& clause = store[reason.note];
        for (int i = 1; i < clause.size; ++i) because.push_back(~clause[i]);
        break;
    }
    case Cause::stored: {
        const auto first = storedReasons.begin() + reason.note + 1;
        because.insert(because.end(), first, first + storedReasons[reason.note].side);
        break;
    }
    case Cause::precedence:
    case Cause::conditionalPrecedence: {
        const Precedence& arc = arcs[reason.note];
        because.push_back({arc.from, needed.bound - arc.lag});
        if (arc.condition.exists()) because.push_back(arc.condition);
        break;
    }
    case Cause::brokenPrecedence: {
        const Precedence& arc = arcs[reason.note];
        const Value latest = boundBefore(opposite(arc.to), before);
        because.push_back({arc.from, 1 - arc.lag - latest});
        because.push_back({opposite(arc.to), latest});
        break;
    }
    case Cause::statement:
        posted[reason.source]->explain(*this, needed, before, reason.note, because);
        break;
    }
}

void Statement::explain(const Core& core, Literal, int before, int, Literals& because) const {
    for (Side side : watched) because.push_back({side, core.boundBefore(side, before)});
}

// ---- moving bounds

bool Core::set(Literal l, Reason reason) {
    if (isTrue(l)) return true;
    if (isFalse(l)) {
        contradiction.clear();
        explain(reason, l, position(), contradiction);
        contradiction.push_back(~l);
        return false;
    }
    trail.emplace_back(l.bound, bounds[l.side], l.side, newest[l.side], reason);
    entryLevels.push_back(level());
    newest[l.side] = position() - 1;
    bounds[l.side] = l.bound;
    if (levels.empty()) rootBounds[l.side] = l.bound;
    Mirror& mirror = mirrors[l.side];
    for (int i = 0; i < 2 && mirror.words[i]; ++i) *mirror.words[i] |= mirror.bits[i];
    return true;
}

bool Core::set(Literal l, const Statement& by, int note) {
    if (anyReals && kinds[variableOf(l.side)] == Kind::real && moves[l.side] > steadyMoves && !isTrue(l) &&
        !isFalse(l)) {
        const double low = cellLow(bounds[l.side]), width = cellHigh(-bounds[opposite(l.side)]) - low;
        if (cellLow(l.bound) - low < leastGain * width) return true;
    }
    return set(l, {Cause::statement, note, by.id});
}

bool Core::set(Literal l, std::span<const Literal> because) {
    if (isTrue(l)) return true;
    if (levels.empty()) return set(l, Reason{}); // nobody asks why the root is as it is
    const int place = static_cast<int>(storedReasons.size());
    storedReasons.push_back({static_cast<Side>(because.size()), 0});
    storedReasons.insert(storedReasons.end(), because.begin(), because.end());
    return set(l, {Cause::stored, place});
}

bool Core::fail(std::span<const Literal> because) {
    contradiction.assign(because.begin(), because.end());
    return false;
}

bool Core::enter(const void* visitor) {
    if (visitor == lastVisitor) return true;
    backTo(0);
    lastVisitor = visitor;
    return false;
}

bool Core::assume(std::span<const Literal> all) {
    if (!resting()) noteUnfinished();
    levels.push_back({position(), storedReasons.size()});
    for (Literal l : all)
        if (!set(l, Reason{})) return false;
    return true;
}

void Core::backTo(int target) {
    if (target >= level()) return;
    ++returnCount;
    const Level to = levels[target];
    for (int i = position() - 1; i >= to.trail; --i) {
        const Entry& entry = trail[i];
        bounds[entry.side] = entry.old;
        newest[entry.side] = entry.previous;
        lastSides[variableOf(entry.side)] = entry.side;
        const Mirror& mirror = mirrors[entry.side];
        for (int k = 0; k < 2 && mirror.words[k]; ++k) *mirror.words[k] &= ~mirror.bits[k];
    }
    trail.resize(to.trail);
    entryLevels.resize(to.trail);
    ownMovesEnd = 0;
    storedReasons.resize(to.storedReasons);
    levels.resize(target);
    emptyQueues();
    head = position();
    if (unfinishedLevel > target) unfinishedLevel = -1;
    if (unfinishedLevel >= 0) {
        head = std::min(head, unfinishedHead);
        queueAll();
    }
}

void Core::settleRoot() {
    if (!levels.empty() || !resting()) return;
    for (const Entry& entry : trail) newest[entry.side] = -1;
    trail.clear();
    entryLevels.clear();
    storedReasons.clear();
    head = ownMovesEnd = 0;
}

bool Core::learn(const Literals& clause, int spannedLevels, long conflictNumber) {
    if (clause.size() == 1) return set(clause[0], Reason{});
    const Clauses::Place learnt = store.add(clause, spannedLevels, false);
    store[learnt].lastUse = static_cast<std::uint32_t>(conflictNumber);
    store.attach(learnt);
    return set(clause[0], {Cause::clause, static_cast<int>(learnt)});
}

void Core::reduceLearnt(std::size_t keep, long conflictNumber) {
    std::vector<Clauses::Place> candidates;
    for (Clauses::Place place : store.all()) {
        const Clause& clause = store[place];
        if (std::any_of(clause.begin(), clause.end(), [this](Literal l) { return isTrue(l); }))
            store.drop(place);
        else if (!clause.permanent && clause.levels > 2)
            candidates.push_back(place);
    }
    if (candidates.size() > keep) {
        const auto staleness = [this, now = static_cast<std::uint32_t>(conflictNumber)](Clauses::Place place) {
            const Clause& clause = store[place];
            return std::uint64_t{now - clause.lastUse} * clause.levels;
        };
        std::stable_sort(candidates.begin(), candidates.end(),
                         [&](Clauses::Place a, Clauses::Place b) { return staleness(a) < staleness(b); });
        std::for_each(candidates.begin() + static_cast<std::ptrdiff_t>(keep), candidates.end(),
                      [this](Clauses::Place place) { store.drop(place); });
    }
    store.sweep();
}

// ---- propagation

bool Core::propagate() {
    if (contradictory) return fail({});
    creeping = false;
    movesToLookAt = 0;
    movesForWideCircle = 1000;
    trailLimit = trailBytes() + mostPerRun;
    const bool consistent = run();
    for (Side side : moved) moves[side] = 0;
    moved.clear();
    if (!consistent) {
        if (levels.empty()) contradictory = true;
        return false;
    }
    if (!resting())
        noteUnfinished();
    else if (unfinishedLevel == level())
        unfinishedLevel = -1;
    return true;
}

// What follows from this level's bounds may only come out on higher ones: whoever returns here has to look again.
void Core::noteUnfinished() {
    if (unfinishedLevel >= 0) return;
    unfinishedLevel = level();
    unfinishedHead = head;
}

bool Core::run() {
    enabled.settle();
    listeners.settle();
    if (!settlePrecedences()) return false;
    for (;;) {
        if (trailBytes() > trailLimit) creeping = true;
        while (head < position()) {
            if (creeping) return sumsHold();
            if ((++polls & 1023) == 0 && stopped()) return true;
            const int dontWake = head < ownMovesEnd ? restsAfter : -1;
            const Entry entry = trail[head++];
            if (head + 1 < position()) store.fetchWatches(trail[head + 1].side);
            steps += stepsPerMove;
            if (!follow(entry, dontWake)) return false;
        }
        auto* queue = std::find_if(std::begin(queues), std::end(queues), [](const auto& q) { return !q.empty(); });
        if (creeping || queue == std::end(queues)) return sumsHold();
        if ((++polls & 15) == 0 && stopped()) return true;

        Statement& statement = *queue->front();
        queue->pop_front();
        if (!run(statement)) return false;
        if (stopRequest) { // it may have left its work half done
            queueStatement(statement);
            statement.touchAll();
            return true;
        }
    }
}

bool Core::run(Statement& statement) {
    statement.queued = false;
    steps += statement.cost > 0 ? statement.cost : static_cast<long>(statement.watched.size());
    const bool consistent = statement.propagate(*this);
    restsAfter = statement.restsAfterRun ? statement.id : -1;
    ownMovesEnd = position();
    statement.untouchAll();
    if (consistent && statement.follower) queueStatement(*statement.follower);
    return consistent;
}

// What one move sets off: precedences at once, then clauses; other statements are queued.
bool Core::follow(const Entry& entry, int dontWake) {
    const Side side = entry.side;
    if (kinds[variableOf(side)] != Kind::boolean && !countMove(side)) return false;
    if (inPrecedence[side] && !followPrecedences(entry)) return false;
    if (!visitClauses(side, entry.old, entry.value)) return false;
    for (const Listener& listener : listeners[side]) {
        if (listener.id == dontWake) continue;
        if (listener.tag >= 0) listener.statement->touch(listener.tag);
        queueStatement(*listener.statement);
    }
    return true;
}

// A side that moves again and again is asked whether it runs in a circle (creep.cpp).
bool Core::countMove(Side side) {
    const int count = ++moves[side];
    ++movesToLookAt;
    if (count == 1) moved.push_back(side);
    if (count % cycleCheck == 0 && !leaveCircle(side)) return false;
    const bool isPowerOfTwo = (count & (count - 1)) == 0;
    if (count >= sumCheck && isPowerOfTwo && !leaveSums(side)) return false;
    if (creeping || count <= variableCount() + creepLimit) return true;
    // The project's end moves with each task: when it has moved so often, the tasks of a long circle have hardly begun.
    creeping = true;
    fewMoves = 1;
    const bool consistent = leaveCircle(side);
    fewMoves = usualMoves;
    return consistent;
}

// Those that start at this side, and those whose condition now holds.
bool Core::followPrecedences(const Entry& entry) {
    if (entry.value == bounds[entry.side]) // else a later entry brings more
        for (const Arc& arc : following[entry.side])
            if (!follow(arc, entry.side)) return false;
    for (int id : enabled[entry.side]) {
        const Precedence& arc = arcs[id];
        if (arc.condition.bound > entry.old && arc.condition.bound <= entry.value &&
            !set({arc.to, bounds[arc.from] + arc.lag}, {Cause::conditionalPrecedence, id, newest[arc.from]}))
            return false;
    }
    return true;
}

bool Core::follow(const Arc& arc, Side from) {
    const Value earliest = bounds[from] + arc.lag;
    if (!arc.condition.exists()) return set({arc.to, earliest}, {Cause::precedence, arc.id, newest[from]});
    if (isTrue(arc.condition)) return set({arc.to, earliest}, {Cause::conditionalPrecedence, arc.id, newest[from]});
    if (earliest > -bounds[opposite(arc.to)] && !isFalse(arc.condition))
        return set(~arc.condition, {Cause::brokenPrecedence, arc.id});
    return true;
}

// Which watches of a side have something to say, at the front of `woken`. Most haven't. Two passes that never guess
// what comes next: a wrong guess costs more than ten watches.
std::size_t Core::findWoken(const std::vector<Clauses::Watch>& watches, Clauses::Passed passed) {
    if (woken.size() < watches.size()) woken.resize(2 * watches.size());
    std::size_t reached = 0, open = 0;
    for (std::size_t i = 0; i < watches.size(); ++i) {
        woken[reached] = static_cast<int>(i);
        reached += passed.contains(watches[i]);
    }
    for (std::size_t i = 0; i < reached; ++i) {
        woken[open] = woken[i];
        open += !isTrue(watches[woken[i]].other());
    }
    steps += stepsPerWatch * static_cast<long>(reached);
    return open;
}

// The clauses lie scattered in memory: they are fetched ahead.
bool Core::visitClauses(Side side, Value old, Value now) {
    constexpr std::size_t ahead = 4;
    auto& watches = store.watchesOf(side);
    std::size_t left = findWoken(watches, {old, now});
    for (std::size_t i = left; i > 0 && left - i < ahead; --i) store.fetch(watches[woken[i - 1]].clause);
    // From the end: a watch that moves to another side leaves its place to the last one, which is done.
    while (left-- > 0) {
        if (left >= ahead) store.fetch(watches[woken[left - ahead]].clause);
        Clauses::Watch& watch = watches[woken[left]];
        if (isTrue(watch.other())) continue; // by now
        const Clauses::Place place = watch.clause;
        Clause& clause = store[place];
        if (!putFalseSecond(clause, opposite(side))) continue; // woken in vain
        const Literal first = clause[0];
        if (!isTrue(first)) {
            if (watchAnother(clause, place)) {
                watch = watches.back();
                watches.pop_back();
                continue;
            }
            if (!set(first, {Cause::clause, static_cast<int>(place)})) return false;
        }
        watch.setOther(first);
    }
    return true;
}

// Of the two watched literals that on this side, if it is false.
bool Core::putFalseSecond(Clause& clause, Side side) const {
    const bool isFirst = clause[0].side == side;
    if (!isFalse(clause[isFirst ? 0 : 1])) return false;
    if (isFirst) clause.swap(0, 1);
    return true;
}

// In place of the second literal one that isn't false. False: there is none.
bool Core::watchAnother(Clause& clause, Clauses::Place place) {
    int k = 2;
    while (k < clause.size && isFalse(clause[k])) ++k;
    if (k == clause.size) return false;
    clause.swap(1, k);
    store.watch(clause[1], place, clause[0]);
    return true;
}

// ---- the queue

void Core::queueStatement(Statement& statement) {
    if (statement.queued) return;
    statement.queued = true;
    queues[static_cast<int>(statement.rank)].push_back(&statement);
}

void Core::queueAll() {
    for (const auto& statement : posted) {
        statement->touchAll();
        queueStatement(*statement);
    }
}

bool Core::anythingQueued() const {
    return std::any_of(std::begin(queues), std::end(queues), [](const auto& queue) { return !queue.empty(); });
}

void Core::emptyQueues() {
    for (auto& queue : queues) {
        for (Statement* statement : queue) {
            statement->queued = false;
            statement->untouchAll();
        }
        queue.clear();
    }
}

bool Core::stopped() {
    if (stopRequest || !stopRequested) return stopRequest;
    const auto now = std::chrono::steady_clock::now();
    if (now - lastAsked < askEvery) return false;
    lastAsked = now;
    return stopRequest = stopRequested();
}

} // namespace interval
