#pragma once
#include <algorithm>

// How prices move to raise a bound: to where the cheapest starts break the rules, and a little on where they went
// before, as this cuts corners. But then both may cancel out, so the length goes by what is broken, too: prices would
// grow beyond all measure. When more steps in a row gained little than patience allows, the next ones are half as long.
namespace interval {

class PriceSteps {
public:
    PriceSteps(double memory, int patience) : memory(memory), patience(patience) {}

    bool areOver() const { return stride < shortest; }

    void begin() { square = squareOfBroken = 0; }
    // Turns the direction of one price; none falls below nothing.
    void turn(double& direction, double broken, bool isNothing) {
        direction = broken + memory * direction;
        if (isNothing) {
            direction = std::max(direction, 0.0);
            broken = std::max(broken, 0.0);
        }
        square += direction * direction;
        squareOfBroken += broken * broken;
    }
    bool areBest() const { return squareOfBroken < nothing; } // the prices
    double length(double missing) const { return stride * missing / std::max(square, squareOfBroken); }
    void end(double gain, double missing) {
        vain = gain > noticeable * missing ? 0 : vain + 1;
        if (vain <= patience) return;
        stride /= 2;
        vain = 0;
    }

private:
    static constexpr double shortest = 0.02, noticeable = 0.005, nothing = 1e-9;

    double memory;
    int patience;
    double stride = 1, square = 0, squareOfBroken = 0;
    int vain = 0;
};

} // namespace interval
