#pragma once

#include <random>

// Random numbers that are the same ones each time: so equal calls give equal schedules.
class Dice {
public:
    int Below(int n) { return int(next_() % unsigned(n)); }

private:
    std::minstd_rand next_{1};
};
