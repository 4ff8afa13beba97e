#pragma once

#include <random>
#include <utility>

// Random numbers that are the same ones each time: so equal calls give equal schedules.
class Dice {
public:
    int Below(int n) { return int(next_() % unsigned(n)); }
    template <class List>
    void Shuffle(List& list) {
        for (int i = int(list.size()); i > 1; --i) std::swap(list[i - 1], list[Below(i)]);
    }

private:
    std::minstd_rand next_{1};
};
