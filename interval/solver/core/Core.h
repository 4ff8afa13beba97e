#pragma once
#include "interval/solver/core/Clauses.h"
#include "interval/solver/core/Literal.h"
#include "interval/solver/core/Rows.h"
#include "interval/solver/core/Statement.h"
#include <chrono>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <span>

// The interval solver is made of three units that meet in this file and know nothing else of each other:
//
//   model, text (solver/model, solver/text, boxarith)   the tree of a model, its text language and its values.
//       Unfolding turns the tree into variables, clauses, linear sums, precedences and statements of a Core.
//       Arithmetic that is not linear, and all arithmetic on reals, are statements in solver/model.
//       A Model is a Problem (search/Problem.h): that is all the search methods see of it.
//   core, search (solver/core, solver/search)            bounds, trail, propagation, learning, tree search, and the
//       methods meth_* over a Problem. Clauses, linear sums and precedences are built in.
//   statements, localsearch, smallplans                  machines, capacities, pools and stocks: one file a statement,
//       each a Statement that is posted here; the local searches read them back through `statements()` and
//       `precedences()` and hand schedules to the search (search/LocalSearch.h). One of them, in smallplans, also
//       proves: by prices, where a small plan's objective adds up what single tasks cost.
//
// The contract: a bound only ever moves up on its side. Every move has a reason that was true before it, asked for
// only when a conflict needs it and only for the value needed. Positions on the trail say what was true before what.
namespace interval {

struct Inequality;
class AllSums;

enum class Kind : std::uint8_t { boolean, integer, real };

struct Summand {
    Value factor;
    Variable variable;
};
struct SidePart { // of a sum over sides: all factors are positive
    Value factor;
    Side side;
};

// from + lag <= to, whenever `condition` holds (noLiteral: always).
struct Precedence {
    Side from, to;
    Value lag;
    Literal condition;
};

// Two tasks that can't run at once: a boolean decides which comes first.
struct Order {
    Term firstStart, firstFinish, secondStart, secondFinish;
};

class Core {
public:
    Core();
    ~Core();
    Core(const Core&) = delete;
    Core& operator=(const Core&) = delete;

    // ---- building a model (at the root). False: the model has become inconsistent; more may be added all the same.
    Variable newVariable(Value low, Value high, Kind kind = Kind::integer);
    Variable newBoolean() { return newVariable(0, 1, Kind::boolean); }
    Term constant(Value v) const { return {lowSide(0), v}; } // variable 0 is the number 0

    bool addClause(Literals anyOf);
    // sum <= limit, whenever `condition` holds. Sums of two that are differences become precedences.
    bool addSum(std::vector<Summand> sum, Value limit, Literal condition = noLiteral);
    // a + lag <= b, whenever `condition` holds.
    bool addPrecedence(Term a, Value lag, Term b, Literal condition = noLiteral);
    // The statement is kept, watches these sides and runs at the next propagation.
    Statement& post(std::unique_ptr<Statement> statement, std::span<const Side> watched);
    void watch(Statement& statement, Side side, int tag = -1);
    // A bit that is set exactly while the literal of a boolean holds. Up to two bits a literal.
    void mirror(Literal boolean, std::uint64_t& word, std::uint64_t bit);
    // True when the first task comes first.
    Variable newOrder(const Order& order);
    // Several statements may have asked for the order of the same two tasks: from now on they get the same answer.
    bool tieOrders();

    // An equation gives the value of this real variable, once others are known.
    void letFollow(Variable real) { followsOthers[real] = true; }
    bool isFollowing(Variable real) const { return followsOthers[real]; }
    // The search looks for the lowest value of this real variable.
    void minimise(Variable real);
    Variable minimised() const { return realObjective; } // -1: none

    // Asked by `stopped`, now and then.
    void onStopRequest(std::function<bool()> requested) { stopRequested = std::move(requested); }

    // ---- reading
    int variableCount() const { return static_cast<int>(kinds.size()); }
    Kind kind(Variable x) const { return kinds[x]; }
    Value bound(Side side) const { return bounds[side]; }
    Value low(Variable x) const { return bounds[lowSide(x)]; }
    Value high(Variable x) const { return -bounds[highSide(x)]; }
    Value low(Term t) const { return bounds[t.side] + t.offset; }
    Value high(Term t) const { return t.offset - bounds[opposite(t.side)]; }
    bool mentioned(Variable x) const { return inSomeRule[x]; } // else it may keep any value
    int orderCount() const { return static_cast<int>(orders.size()); }
    const Order* orderOf(Variable boolean) const { // null: it decides no order
        const int order = orderNumbers[boolean];
        return order < 0 ? nullptr : &orders[order];
    }
    bool fixed(Variable x) const { return low(x) == high(x); }
    bool fixed(Term t) const { return fixed(variableOf(t.side)); }
    bool isTrue(Literal l) const { return bounds[l.side] >= l.bound; }
    bool isFalse(Literal l) const { return bounds[opposite(l.side)] > -l.bound; }
    Value rootBound(Side side) const { return rootBounds[side]; }
    // For explanations, by positions on the trail; -1: the root.
    Value boundBefore(Side side, int position) const { return boundAt(side, lastMove(side, position)); }
    int lastMove(Side side, int before) const;
    Value boundAt(Side side, int move) const { return move < 0 ? rootBounds[side] : trail[move].value; }
    int entryOf(Literal l) const { return entryOf(l, newest[l.side]); } // where it became true
    int entryOf(Literal l, int move) const; // the same, known to be true at this move of its side
    int levelSince(Literal l) const;        // the level of that entry, or a later one where the side has moved often
    int position() const { return static_cast<int>(trail.size()); }
    int level() const { return static_cast<int>(levels.size()); }
    // Grows whenever the search goes back: what a statement remembers of bounds is then void.
    long returns() const { return returnCount; }
    // How it stood when the search last went back over it; noLiteral: it never did.
    Literal lastStand(Variable boolean) const {
        const Side side = lastSides[boolean];
        return side < 0 ? noLiteral : side == lowSide(boolean) ? holds(boolean) : fails(boolean);
    }
    bool consistent() const { return !contradictory; } // false: the root itself is refuted
    const std::vector<std::unique_ptr<Statement>>& statements() const { return posted; }
    std::span<const Precedence> precedences() const { return arcs; } // each appears twice, once for each side
    // True for times that follow once all order booleans are known. None where no statement decides by orders.
    std::vector<char> followingOrders();

    // ---- narrowing, for statements. Each answers false on a contradiction: return false at once.
    bool set(Literal l, const Statement& by, int note = 0); // explained by by.explain when asked
    bool set(Literal l, std::span<const Literal> because);  // explained here; for rare or costly findings
    bool fail(std::span<const Literal> because);
    // Long loops ask now and then; true: return from propagate with `true`, the search ends.
    bool stopped();

    // ---- for the search
    // Runs everything that has something to say; false: `conflict` holds literals that can't be true together, and the
    // only way on is `backTo`; none: the root itself is refuted. When sides creep it stops early, see `resting`.
    bool propagate();
    bool resting() const { return head == position() && !anythingQueued(); }
    // Values that satisfy all sums and orders together, now and then; for the search to try.
    std::vector<std::pair<Variable, Value>> takeSolutionOfSums();
    // What a statement would decide next, the first step last. Not exact: the values are only near a solution.
    void propose(Literals way, bool isExact = true) {
        proposed = std::move(way);
        proposedExactly = isExact;
        ++proposals;
    }
    const Literals& lastProposal() const { return proposed; }
    bool lastProposalIsExact() const { return proposedExactly; }
    int proposalCount() const { return proposals; }
    // At a solution: what all sums and orders leave to be gained while the same conditions hold, to be tried.
    std::vector<std::pair<Variable, Value>> improvedBySums(Variable objective);
    const Literals& conflict() const { return contradiction; }
    bool stopping() const { return stopRequest; } // what was left undone is kept for a later run
    void resume() { stopRequest = false; }
    std::size_t trailBytes() const {
        return trail.size() * (sizeof(Entry) + sizeof(int)) + storedReasons.size() * sizeof(Literal);
    }
    long work() const { return steps; } // done so far, in units of some 10 nanoseconds

    // Whoever is about to decide says who it is. True: the levels are as it left them; else another one was here, and
    // they are gone.
    bool enter(const void* visitor);
    void decide(Literal l) { assume({&l, 1}); }
    bool assume(std::span<const Literal> all); // on a new level; false: one of them contradicts the bounds
    void backTo(int level);
    void settleRoot(); // at the root and resting: its trail is no longer needed

    // The first literal follows from the clause; the others are false, the second one since last.
    bool learn(const Literals& clause, int spannedLevels, long conflictNumber);
    void reduceLearnt(std::size_t keep, long conflictNumber); // at the root
    const Clauses& clauses() const { return store; }

private:
    friend class Analysis;

    enum class Cause : std::uint8_t {
        decision,
        clause,
        stored,
        precedence,            // that always holds
        conditionalPrecedence, // whose condition held
        brokenPrecedence,      // whose condition can't hold
        statement
    };
    struct Reason {
        int note = 0;        // number of the clause, precedence or reason stored, or the statement's own note
        int source : 28 = 0; // the statement; of a precedence the entry that set it off, -1: the root
        Cause cause : 4 = Cause::decision;

        Reason() = default;
        Reason(Cause cause, int note, int source = 0) : note(note), source(source), cause(cause) {}
    };
    static bool isPush(const Reason& reason) {
        return reason.cause == Cause::precedence || reason.cause == Cause::conditionalPrecedence;
    }
    // A conflict walks hundreds of them: two lie in one cache line.
    struct alignas(32) Entry {
        Value value, old;
        Side side;
        int previous; // entry of the same side, -1: the root
        Reason reason;
    };
    static_assert(sizeof(Entry) == 32);
    struct Arc { // a precedence, where it starts
        Side to;
        int id;
        Value lag;
        Literal condition;
    };
    struct Listener {
        Statement* statement;
        int id, tag;
    };
    struct Mirror {
        std::uint64_t* words[2] = {nullptr, nullptr};
        std::uint64_t bits[2] = {0, 0};
    };
    struct Limit { // of a sum, or of its negative
        Value limit;
        Literal condition;
    };
    struct Level {
        int trail;
        std::size_t storedReasons;
    };

    // By side.
    std::vector<Value> bounds, rootBounds;
    std::vector<int> newest; // entry, -1: the root
    std::vector<std::vector<Arc>> following;
    std::vector<char> inPrecedence; // as the one that pushes, or as its condition; most sides aren't
    Rows<int> enabled;              // precedences whose condition lies on this side
    Rows<Listener> listeners;
    std::vector<Mirror> mirrors;
    std::vector<int> moves; // within one call of propagate
    static constexpr int usualMoves = 7;
    int fewMoves = usualMoves;       // what moves no more often soon rests
    std::vector<int> placesInCircle; // of what leaveCircle looks at, while it runs; -1: nothing else is there
    // By variable.
    std::vector<Kind> kinds;
    std::vector<char> inSomeRule, followsOthers;
    std::vector<Side> lastSides;   // that moved when the search last went back over it, -1: none
    std::vector<int> orderNumbers; // -1: none
    std::vector<Order> orders;
    std::size_t tiedOrders = 0;

    std::vector<Entry> trail;
    std::vector<int> entryLevels; // by entry; apart, as only conflicts ask
    std::vector<Level> levels;
    int head = 0; // what lies before is done
    const void* lastVisitor = nullptr;
    Literals storedReasons;
    Literals contradiction;
    bool contradictory = false;

    Clauses store;
    std::vector<int> woken; // places of watches on one side
    std::vector<Precedence> arcs;
    std::size_t settledArcs = 0;
    std::map<std::vector<Value>, std::pair<std::vector<Limit>, std::vector<Limit>>> limits; // by factors and variables
    std::vector<std::unique_ptr<Statement>> posted;
    std::deque<Statement*> queues[rankCount]; // first come, first served: so each run finds more to do at once
    int restsAfter = -1, ownMovesEnd = 0; // this statement need not hear of entries before that one: they are its own
    std::vector<Side> moved;
    bool anyReals = false, creeping = false;
    std::size_t trailLimit = 0;                   // bytes, in this run
    long movesToLookAt = 0;                       // in this run: so wide may the next circle be
    long movesForWideCircle = 0;                  // fewer than that aren't worth it
    int unfinishedLevel = -1, unfinishedHead = 0; // where propagation stopped early, or has yet to begin

    std::unique_ptr<AllSums> allSums;
    Variable realObjective = -1;
    Literals proposed;
    bool proposedExactly = true;
    int proposals = 0;

    std::function<bool()> stopRequested;
    std::chrono::steady_clock::time_point lastAsked;
    unsigned polls = 0;
    bool stopRequest = false;
    long steps = 0, returnCount = 0;

    bool set(Literal l, Reason reason);
    void explain(const Reason& reason, Literal needed, int before, Literals& because) const;
    bool refuteRoot();
    bool addArcs(Side from, Value lag, Side to, Literal condition);
    bool excludeBoth(Literal a, Literal b);
    bool excludeOpposites(const std::vector<SidePart>& parts, Value limit, Literal condition);

    bool run();
    bool run(Statement& statement);
    bool follow(const Entry& entry, int dontWake);
    bool countMove(Side side);
    bool followPrecedences(const Entry& entry);
    bool follow(const Arc& arc, Side from);
    std::size_t findWoken(const std::vector<Clauses::Watch>& watches, Clauses::Passed passed);
    bool visitClauses(Side side, Value old, Value now);
    bool putFalseSecond(Clause& clause, Side side) const;
    bool watchAnother(Clause& clause, Clauses::Place place);
    bool isCreeping(Side side) const { return moves[side] > fewMoves; }
    std::optional<Inequality> rowAt(int move) const;
    std::vector<Statement::Push> pushesAt(int move, Literals& conditions) const;
    bool leaveCircle(Side side);
    bool leaveSums(Side side);
    bool leaveWideCircle(Side side);
    bool sumsHold();
    bool settlePrecedences();
    bool sortByTime(std::vector<Side>& latestFirst);
    void queueStatement(Statement& statement);
    void noteUnfinished();
    void queueAll();
    bool anythingQueued() const;
    void emptyQueues();
};

} // namespace interval
