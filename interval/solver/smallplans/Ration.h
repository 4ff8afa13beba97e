#pragma once
#include "interval/solver/smallplans/Crews.h"
#include "interval/solver/statements/statements.h"

// What a stock leaves to the tasks of a small plan: until something arrives, they can't take more than is there.
namespace interval {

class Stock;

class Ration {
public:
    struct Steps { // in which time is counted from the origin on, each in some parts: moments before it and behind it
        Value origin, length;
        int parts;

        int number(int time) const { return (time + parts / 2 - (time + parts / 2 < 0 ? parts - 1 : 0)) / parts; }
    };
    // One for each arrival that some tasks may have to wait for. A task may last for `longest`, even where the plan
    // says less.
    static std::vector<Ration> read(const Core& core, const std::vector<Work>& works, const std::vector<int>& longest,
                                    Steps steps);

    int until() const { return arrival; }
    int whole() const { return shares; }                  // all that is there
    int takenBy(int task, int start, int duration) const; // at least, in shares
    // Of all that is there, if the task isn't a moment early or late.
    double partTakenBy(int task, int start, int duration) const;
    void allowNoMore() { areRough = false; } // than there is, if tasks start at steps

private:
    static constexpr int mostShares = 8000;
    struct Part {
        double amount = 0; // in shares; evenly: in each step
        Taking taking = Taking::atStart;
        int shortest = 0, longest = 0; // in steps, and as the plan counts
    };
    Steps steps;
    int arrival;
    int shares = mostShares;
    bool areRough;           // the steps: each time may in truth lie less than one of them earlier or later
    bool isCounted = false;  // all amounts are so many of one unit
    std::vector<Part> parts; // by task

    Ration(Steps steps, int arrival, bool areRough, std::vector<Part> all, double available);
    bool count(double available);
    static Part partOf(const Core& core, const Work& work, const Stock& stock, Value step);
};

} // namespace interval
