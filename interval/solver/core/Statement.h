#pragma once
#include "interval/solver/core/Literal.h"
#include <algorithm>
#include <optional>
#include <span>
#include <utility>

namespace interval {

class Core;
struct Inequality;
struct Summand;

// When queued statements run: all of one rank before the next.
enum class Rank : std::uint8_t { arithmetic, orders, capacity, sets };
inline constexpr int rankCount = 4;

// One rule of a model: it narrows bounds and explains each narrowing. It knows nothing of the search.
//
// A statement is a function of the current bounds. What it keeps between two runs must be valid at any node of the
// search, or be a mirrored bit (Core::mirror). `note` holds whatever it needs to recall a finding: the pair of jobs,
// the time point; so a precedence kept inside a statement explains itself at no cost.
class Statement {
public:
    virtual ~Statement() = default;

    // Narrows what follows from the current bounds, through Core::set; false as soon as one of those, or Core::fail,
    // answers false. Must not creep: one call moves a bound as far as this rule alone can, never unit by unit.
    virtual bool propagate(Core& core) = 0;

    // Why `needed` followed: literals that together imply it, all true before trail position `before`. `needed` is
    // weaker than or equal to what was set, so slack may weaken the answer. `note` is the number given to Core::set.
    // The answer adds to `because`. By default: the bounds of every watched side at that position.
    virtual void explain(const Core& core, Literal needed, int before, int note, Literals& because) const;

    // Whether that finding moved a time by `from + lag <= time`, whatever the bounds are: then these two, and on what
    // conditions. So the core sees when statements push each other in a circle. Several: it holds for one of them.
    struct Push {
        Side from;
        Value lag;
    };
    virtual std::vector<Push> pushesOf(const Core& /*core*/, int /*before*/, int /*note*/,
                                       Literals& /*conditions*/) const {
        return {};
    }

    // Precedences that this statement keeps to itself, as inequalities.
    virtual void addOrders(std::vector<Inequality>& /*rows*/) const {}

    // What a sum with such weights of starts comes to at least, as its tasks follow each other.
    virtual void addWork(const Core& /*core*/, std::span<const Summand> /*weights*/,
                         std::vector<Inequality>& /*rows*/) const {}

    // What it says within the present bounds, as planes: sums of factor * variable <= limit. The closer the bounds are,
    // the less that leaves out.
    struct Plane {
        std::vector<std::pair<Variable, double>> parts; // each variable once
        double limit;

        void add(Variable x, double factor) {
            const auto isSame = [x](const auto& part) { return part.first == x; };
            const auto same = std::find_if(parts.begin(), parts.end(), isSame);
            if (same == parts.end())
                parts.push_back({x, factor});
            else
                same->second += factor;
        }
    };
    virtual void addPlanes(const Core& /*core*/, std::vector<Plane>& /*planes*/) const {}

    // Variables that it multiplies by each other.
    virtual void addFactors(std::vector<Variable>& /*factors*/) const {}

    // Inequalities whose conditions hold now: others may take their place at the next rest.
    virtual void addPresentRows(const Core& /*core*/, std::vector<Inequality>& /*rows*/) const {}

    // A tree search is about to start: order booleans and the like are made here, at the root, not when posting.
    virtual bool prepareTree(Core& /*core*/) { return true; }

    // The search looks for the lowest value of this real variable. True: then this statement has something to say.
    virtual bool minimise(Core& /*core*/, Variable /*real*/) { return false; }

    // Called when no conflict says where to branch. If the point "every variable at its lowest" satisfies this
    // statement: noLiteral. Else a literal, neither true nor false now, whose decision resolves one violation there.
    // `best` is the best solution so far by variable, or null.
    virtual Literal branch(const Core& /*core*/, const std::vector<Value>* /*best*/) const { return noLiteral; }

    // Whether it only tells what one of its variables is: whatever the others are, that one has room for it.
    virtual bool isDefinition(const Core& /*core*/) const { return false; }

    // Others say the same; it only shows more of what follows from that.
    bool isImplied = false;
    // True when one run leaves nothing for a second: its own changes don't wake it again.
    bool restsAfterRun = false;
    // True when its order booleans say all that there is to decide about the times it watches.
    bool decidesByOrders = false;
    // Queued after each run of this one: saves it from watching the same sides.
    Statement* follower = nullptr;
    Rank rank = Rank::arithmetic;
    int cost = 0; // of a run, in units of Core::work; 0: one for each watched side

protected:
    // Tags of the watched sides (Core::watch) that moved since they were last taken off, each once. After posting, and
    // whenever all may have changed, every tag is in the list. It is emptied after each run; a statement that works
    // it off in an order of its own takes tags out with `untouch`, and may `touch` again what it moved itself.
    std::vector<int> touched;
    void touch(int tag) {
        if (isTouched[tag]) return;
        isTouched[tag] = true;
        touched.push_back(tag);
    }
    void touchAll() {
        for (int tag = 0; tag < static_cast<int>(isTouched.size()); ++tag) touch(tag);
    }
    void untouch(int tag) { isTouched[tag] = false; } // after taking it from `touched`
    void untouchAll() {
        for (int tag : touched) isTouched[tag] = false;
        touched.clear();
    }

private:
    friend class Core;
    int id = -1;
    bool queued = false;
    std::vector<Side> watched;
    std::vector<char> isTouched;
};

} // namespace interval
