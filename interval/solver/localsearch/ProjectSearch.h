#pragma once
#include "interval/solver/core/Direction.h"
#include "interval/solver/localsearch/Random.h"
#include "interval/solver/localsearch/ScheduleSearch.h"
#include "interval/solver/localsearch/Timeline.h"
#include <unordered_set>

// Capacities, and machines beside them: breeds short schedules from a population of them.
//
// A child wishes a time for each task: those in one busy stretch of time as in one parent, the rest as in another, with
// a little noise. All tasks are pushed against its end, latest first, and then back to the beginning (double
// justification; V. Valls, F. Ballestin, S. Quintanilla): each goes to the first time where its resources are free.
// The child replaces the longest schedule, the oldest of these, if it is new and no longer. A population that no longer
// improves has become one family and hardly ever will: another one starts from nothing. It is twice as large: that
// takes longer to become a family, and is the better one then.
namespace interval {

class ProjectSearch final : public ScheduleSearch {
public:
    explicit ProjectSearch(Network network);

protected:
    bool searchRound(Core& core, Value aim, Value length, long& work) override;
    void take(const std::vector<Value>& schedule) override { given = schedule; }

private:
    using Link = Network::Link;
    struct Lane { // where a resource lies
        int timeline, shift;
    };
    struct Need { // over [moment + delay, moment + delay + duration)
        int timeline;
        Value delay, duration;
        Timeline::Amounts amounts;
    };
    struct Schedule {
        Value length;
        long born;
        std::uint64_t fingerprint;
        std::vector<Value> times;
        bool operator<(const Schedule& other) const {
            return length != other.length ? length < other.length : born > other.born;
        }
    };

    std::vector<Timeline> timelines;
    std::vector<Need> needs[2]; // by direction, those of a moment side by side
    std::vector<int> firstNeed; // by moment
    std::vector<Value> longest; // from the moment to the end of its tasks
    std::vector<double> effort; // by moment: shares of resources, by how long its tasks need them
    double meanDuration = 0;
    Random random;

    std::vector<Schedule> population;               // a heap, whom the next child replaces first
    std::unordered_set<std::uint64_t> fingerprints; // of it
    std::size_t room;                               // for so many
    long children = 0, lastGain = 0;
    std::vector<Value> given; // a schedule of the tree search

    std::vector<Value> times, keys;              // of the child, by moment; backward, minus its times
    std::vector<std::pair<Value, int>> sequence; // keys and moments, in the order of placing
    std::vector<Timeline::Place> places;

    std::span<const Link> before(int moment, Direction d) const {
        return d == forward ? network.before(moment) : network.after(moment);
    }
    std::span<const Need> needsOf(int moment, Direction d) const {
        return {needs[d].data() + firstNeed[moment], needs[d].data() + firstNeed[moment + 1]};
    }
    const Schedule& anyone() { return population[random.below(static_cast<int>(population.size()))]; }
    std::vector<Lane> makeTimelines(); // by resource
    void addNeed(int moment, const Network::Use& use, const Lane& lane);
    void wish();
    void mutate();
    void cross();
    double effortWithin(const Schedule& schedule, Value begin, Value end) const;
    void schedule(long& work);
    void place(Direction d, long& work);
    void placeOne(int moment, Direction d, long& work);
    void keep();
};

} // namespace interval
