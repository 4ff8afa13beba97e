// Numbers that are joined step by step: a forest whose roots stand for the groups. Each search halves the way that it
// walks, which keeps the ways short.
#pragma once

#include <numeric>
#include <vector>

class DPKGroups {
public:
    explicit DPKGroups(int count = 0) : above_(count) { std::iota(above_.begin(), above_.end(), 0); }

    int Count() const { return static_cast<int>(above_.size()); }
    // A group of its own.
    int Add() {
        above_.push_back(Count());
        return above_.back();
    }

    // The number that stands for the group.
    int Find(int number) const {
        while (above_[number] != number) number = above_[number] = above_[above_[number]];
        return number;
    }
    // The number that stands for b's group then stands for both.
    void Join(int a, int b) { above_[Find(a)] = Find(b); }

private:
    mutable std::vector<int> above_;
};
