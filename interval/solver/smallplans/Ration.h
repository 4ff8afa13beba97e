#pragma once
#include "interval/solver/smallplans/Crews.h"
#include "interval/solver/statements/statements.h"

// What a stock leaves to the tasks of a small plan: until something arrives, they can't take more than is there.
namespace interval {

class Stock;

class Ration {
public:
    // One for each arrival that some tasks may have to wait for. Time is counted in steps from the origin on. A task
    // may take `longest` steps, even where the plan says less.
    static std::vector<Ration> read(const Core& core, const std::vector<Work>& works, const std::vector<int>& longest,
                                    Value origin, Value step);

    int until() const { return arrival; }
    int whole() const { return shares; }                  // all that is there
    int takenBy(int task, int start, int duration) const; // at least, in shares

private:
    static constexpr int mostShares = 8000;
    struct Part {
        double amount = 0; // in shares; evenly: in each step
        Taking taking = Taking::atStart;
        int shortest = 0, longest = 0;
    };
    int arrival;
    int shares = mostShares;
    bool areRough;           // the steps: each time may in truth lie less than one of them earlier or later
    bool isCounted = false;  // all amounts are so many of one unit
    std::vector<Part> parts; // by task

    Ration(int arrival, bool areRough, std::vector<Part> all, double available);
    bool count(double available);
    static Part partOf(const Core& core, const Work& work, const Stock& stock, Value step);
};

} // namespace interval
