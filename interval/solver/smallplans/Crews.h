#pragma once
#include "interval/solver/statements/statements.h"
#include <algorithm>
#include <compare>
#include <numeric>
#include <optional>

// Who can do what in a small plan: the tasks of all machines, crews and pools, and who may do each of them together.
namespace interval {

// Kinds of people and machines are numbered from 0. Who has a name is a kind of his own; a crew is one kind.
struct Need {
    int kind, count;
    auto operator<=>(const Need&) const = default;
};

inline int countOf(int kind, const std::vector<Need>& crew) {
    const auto need = std::find_if(crew.begin(), crew.end(), [kind](const Need& own) { return own.kind == kind; });
    return need == crew.end() ? 0 : need->count;
}
inline int peopleOf(const std::vector<Need>& crew) {
    return std::accumulate(crew.begin(), crew.end(), 0, [](int sum, const Need& need) { return sum + need.count; });
}

// Those who do a task together.
struct Team {
    std::vector<Need> needs; // by kind
    struct Choice {
        Term term;
        Value value;
    };
    std::vector<Choice> choices; // that say so in the model
    std::vector<Value> bounds;   // by side: what the model knows while they are chosen

    bool needsKind(int kind) const {
        return std::any_of(needs.begin(), needs.end(), [kind](const Need& need) { return need.kind == kind; });
    }
    Value low(Term t) const { return bounds[t.side] + t.offset; }
    Value high(Term t) const { return t.offset - bounds[opposite(t.side)]; }
    bool makesTrue(Literal l) const { return bounds[l.side] >= l.bound; }
    bool makesFalse(Literal l) const { return bounds[opposite(l.side)] > -l.bound; }
};

struct Work {
    Term start, finish, duration;
    std::vector<Team> teams;

    // The finish is a time of its own, not only the start and so much.
    bool isOpen() const { return variableOf(finish.side) != variableOf(start.side); }
    bool mayLast() const { // longer than the team needs
        return std::any_of(teams.begin(), teams.end(),
                           [this](const Team& team) { return team.high(duration) > team.low(duration); });
    }
};

// Whether a time is that of the first or the last of several tasks, neither earlier nor later.
enum class Extreme : char { none, first, last };

// Something whose time is known keeps somebody busy.
struct Absence {
    Value begin, end;
};

// Only tasks that surely take part are here.
class Crews {
public:
    explicit Crews(const Core& core);

    // What follows from each team, asked of the model itself. False: there are too many, or some task has none.
    bool ask(Core& core);
    void add(const Core& core, Variable end); // as a task that takes no time and needs nobody

    std::vector<Work> works;                    // more than a small plan has: not all of them
    std::vector<int> counts;                    // by kind
    std::vector<char> areHeldAtStart;           // by kind: for a moment only; else up to the finish
    std::vector<std::vector<Absence>> absences; // by kind, one after the other
    // One of the team has no time for a task that starts no later than that and finishes no earlier.
    bool isAway(const Team& team, Value start, Value finish) const;

private:
    struct Place { // for one of these
        Term choice;
        Value first;
        std::vector<int> kinds; // by choice; the first may be nobody
        bool shares;
    };
    std::vector<std::vector<Place>> places; // by work
    std::vector<std::vector<Need>> always;  // by work: of crews and machines
    struct Mode {                           // how a task is done, beside by whom
        Variable variable;
        Value first, last;
    };
    std::vector<std::optional<Mode>> modes; // by work

    std::optional<int> find(const Task& task);
    void add(const Core& core, const class Pools& pools);
    void countSharers(const Core& core, const Pools& pools, int before);
    void add(const Core& core, const std::vector<Task>& tasks, Value capacity);
    bool addHeldAtStart(const Core& core, const std::vector<Task>& tasks);
    bool isKnown(const std::vector<std::pair<int, Value>>& amounts, Value capacity) const;
    std::vector<Variable> possibleModes(const Core& core) const;
    void findModes(Core& core);
    bool formTeams(int work);
    void sortAbsences();
};

} // namespace interval
