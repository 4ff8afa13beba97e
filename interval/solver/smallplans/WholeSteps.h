#pragma once
#include "interval/solver/core/Core.h"
#include <optional>

// Whether some best solution of a model has all its times at whole steps, but for a few moments.
//
// Once it is decided who does what and in which order, most rules say by how much a time comes before another one, or
// before a date. Where all that is whole steps, the corners of what these rules leave lie at steps, too, and one of
// them is best. Only tasks that may not start at the same moment push each other by one: so times lie beside the steps
// by as many moments, at most, as there are such tasks.
//
// Tasks that take evenly from a stock may have to start late, so that enough is left when something arrives there: at a
// step, if it is one task. Several that are at work then can share what is left in any way: these are exceptions.
namespace interval {

class Stock;
class Sum;

class WholeSteps {
public:
    // No time has to be later than `end`.
    WholeSteps(const Core& core, const std::vector<SidePart>& objective, Value step, Value end);

    std::optional<Value> momentsBeside() const; // none: there are other rules
    // Where all bounds of one of these hold, the best solution may lie anywhere between the steps.
    std::vector<Literals> exceptions;

private:
    struct Length { // from one time to another, as a variable of its own
        Variable start = 0, finish = 0;

        bool exists() const { return finish != 0; }
        bool operator==(const Length&) const = default;
    };
    const Core& core;
    const Value step, end;
    std::vector<char> isGoal, isOfTask, isTime, isPushed; // by variable
    std::vector<Length> lengths;                          // the same
    Value farthest = 0;                                   // from a step, of all dates
    bool areAllKnown = true;                              // rules

    void findTimes();
    void findLengths();
    Length lengthIn(const Sum& sum, Variable& length) const;
    bool knows(const Precedence& order);
    bool knows(const Statement& statement);
    bool knowsStock(const Stock& stock);
    bool countsInSteps(const Stock& stock) const;
    void addExceptions(const Stock& stock, Value date);
    bool knowsTime(Term time);
    bool knowsSum(const Sum& sum) const;
    bool isDefinedBy(const Sum& sum, const SidePart& part) const;
    bool isTiedToOne(Variable x) const;
    bool isBefore(Variable first, Variable second) const;
    bool canBeLater(Variable time) const;
    Value behindStep(Value time) const;
    bool addDistance(Value distance, Variable first, Variable second);
    void addDates();
};

} // namespace interval
