#pragma once
#include "interval/solver/core/Core.h"

// Where do some sums lie within their limits, and which of these points is the best? The simplex method, in doubles:
// its numbers don't grow, however many sums there are.
//
// So what it says is only nearly true. A point is a proposal. A refutation comes as a combination of whole numbers, and
// whoever asks can check it without rounding, like that of Simplex, where quantities and the method are explained.
namespace interval {

class RoundedSimplex {
public:
    struct Span {
        double low, high;
    };
    static double endAt(Value limit); // infinite where that is none

    // Quantities: first the variables, then the sums over them.
    RoundedSimplex(int variables, std::vector<std::vector<Summand>> sums);

    void add(std::vector<Summand> sum); // as the last quantity

    // False: there is no point within the limits, or it wasn't found.
    bool ask(std::vector<Span> within);
    // Factors by quantity: after "false", this combination is 0, but within the limits it is always more. They count
    // sums in parts of 2^places: few forget what was rounded, many tell more of sums with large factors.
    std::vector<Value> proof(int places) const;
    // After "true": goes on to a point where the quantity is as low as it can be.
    void minimise(int quantity);
    std::vector<double> point() const; // by quantity
    long work() const { return steps; }

private:
    // own = sum of factors times the free quantities, in their order
    struct Equation {
        int own;
        std::vector<double> factors;
    };

    const int variables;
    std::vector<std::vector<Summand>> sums;
    std::vector<double> sizes; // the largest factor of each sum: its quantity is that part of it
    std::vector<Equation> equations;
    std::vector<int> free;      // quantities that are no equation's own
    std::vector<double> values; // by quantity
    std::vector<Span> limits;
    int refuted = -1; // equation
    bool mustRise = false;
    int exchanges = 0; // since the equations were computed from the sums
    long steps = 0;

    Equation equationOf(std::size_t sum) const;
    void begin();
    void renew();
    void moveWithinLimits();
    void computeOwn();
    double distance(int quantity) const;
    int findOutside(bool farthest) const;
    int helper(const Equation& equation, double direction, bool strongest) const;
    bool canMove(int quantity, double direction) const;
    bool improve(int quantity, bool fastest);
    void exchange(int equation, int place);
};

} // namespace interval
