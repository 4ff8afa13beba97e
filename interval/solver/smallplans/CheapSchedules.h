#pragma once
#include "interval/solver/smallplans/RestCosts.h"
#include <unordered_map>

// Goes through the schedules of a small plan that cost no more than a limit.
//
// Tasks are placed in the order of their starts: first all ways to place one task, from these all ways to place two,
// and so on. Where one way leaves the same to be done as another one, with nobody free later, no dearer and with no
// less room for the times that orders tie, only that one goes on (dynamic programming over sets of tasks, as M. Held
// and R. M. Karp did it). So does none that would cost too much with all that is left, says the least price of it.
//
// Of schedules that are equally good, few are looked at. Who could start earlier for the same, and leaves no more to
// others by waiting, doesn't wait; and tasks that start together are placed in the order of their numbers. No best
// schedule is lost by that: pull such tasks forward and sort them, and it costs the same. Each change makes some start
// earlier, or puts a lower number first, so that comes to an end.
//
// It goes in rounds. Each takes the most promising ways to place one task, then two, and so on, and goes on from these:
// so the first rounds soon find good schedules. The last one leaves nothing to go on from: then it has seen all.
namespace interval {

class CheapSchedules {
public:
    CheapSchedules(const SmallPlan& plan, const TimePrices& prices, const Refusals& refusals);

    void begin(); // anew
    // Some had no room, but that was while dearer ones were still to be seen, too: so it goes through all again. False:
    // that wouldn't help.
    bool makeRoom();
    // The next round: it goes on from so many ways to place each number of tasks. The limit never rises. Prices may be
    // better than in the last round.
    void beginRound(Value limit, std::size_t width, bool arePricesNew);
    // In whole steps none costs less, be it cheaper by a few moments for each task.
    void setLeastInSteps(Value least) { leastInSteps = least; }
    // False: paused, as the work is done. Takes off what it used.
    bool run(long& work);

    // The cheapest schedule since the beginning; impossible: there is none.
    Value cost = SmallPlan::impossible;
    std::vector<int> starts, ways;
    std::size_t left() const;      // so many steps from which it has yet to go on
    Value leftOut() const;         // at least so much cost those that it hasn't seen
    void end() { layers.clear(); } // no further round: this gives back the memory

private:
    static constexpr std::size_t mostStates = 30'000; // with as many tasks placed
    using Step = Beginning::Step;
    using Rest = RestCosts::Rest;
    struct Layer { // all ways to place so many tasks
        explicit Layer(const Beginnings& rules) : begun(rules) {}

        std::vector<Step> open;                             // from which it has yet to go on; the best ones come last
        Beginnings::List begun;                             // from which it went on
        std::unordered_map<Beginning::Set, Frontier> known; // these, by what is undone
        std::unordered_map<Beginning::Set, Frontier> knownInSteps;
    };

    const SmallPlan& plan;
    const TimePrices& prices;
    Beginnings rules;
    RestCosts rest;
    std::vector<Beginning::Set> before; // by task: those that start earlier in any case

    Value limit = 0;      // in fractions; cheaper than the cheapest schedule
    Value firstLimit = 0; // since it began
    std::optional<Value> leastInSteps;
    std::vector<Layer> layers;
    Value dropped = SmallPlan::impossible; // there was no room for states that cost so much at least

    std::size_t layersPriced = 0, stepsPriced = 0; // as the present prices are: these, and so many of the next one
    std::size_t width = 0;                         // of the present round
    int placed = 0;                                // tasks, in the present layer
    std::size_t inOrder = 0;                       // so many of its open steps, the last ones
    std::size_t position = 0;                      // the next state there from which the round goes on
    std::size_t until = 0;                         // so many states there are to be, at most
    Beginning here{}, next{};                      // from which it goes on, and with a task more
    Beginning::Set untried = 0;                    // tasks with which it has yet to go on from the former
    int latestNext = 0;                            // when one of them has to start
    RestCosts::View view;                          // of the former
    std::vector<std::optional<Rest>> rests;        // of the former, by time; only those that were asked for
    std::vector<int> asked;                        // these times

    void beginLayers();
    bool findFirst();
    void beginLayer();
    void choose(long& work);
    void sortBest(long& work);
    void dropOthers();
    void keep(const Beginning& beginning);
    bool isDearInSteps(const Beginning& beginning);
    bool priceAnew(long& work);
    bool expand(std::size_t number, long& work);
    void lookAt(std::size_t number, long& work);
    void tryStarts(Step step, long& work);
    const Rest& restAt(int time, long& work);
    int latestStart(long& work);
    void add(Step step, long& work);
    bool place(Beginning& beginning, const Step& step) const;
    Value spentBy(const Beginning::Head& before, const Step& step) const;
    void complete(const Beginning& last);
};

} // namespace interval
