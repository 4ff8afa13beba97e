#pragma once

#include <cstdint>
#include <utility>
#include <vector>

// Moments of which some are at fixed distances of each other. Each such set has one that all others are measured from.
class FixedDistances {
public:
    using Time = std::int64_t;

    int Add() {
        moments_.push_back({int(moments_.size()), 0, 1});
        return Count() - 1;
    }
    int Count() const { return int(moments_.size()); }

    // The one that its set is measured from, and how much later it is itself.
    std::pair<int, Time> Find(int moment) const {
        Time later = 0;
        for (; moments_[moment].from != moment; moment = moments_[moment].from) later += moments_[moment].later;
        return {moment, later};
    }

    bool IsAlone(int moment) const { return moments_[Find(moment).first].size == 1; }

    // `b` is so much later than `a`. It says nothing new about moments whose distance is known already.
    void Join(int a, int b, Time later) {
        auto [first, toA] = Find(a);
        auto [second, toB] = Find(b);
        if (first == second) return;
        Time apart = toA + later - toB;
        if (moments_[first].size < moments_[second].size) {
            std::swap(first, second);
            apart = -apart;
        }
        moments_[second].from = first;
        moments_[second].later = apart;
        moments_[first].size += moments_[second].size;
    }

private:
    struct Moment {
        int from; // itself: the set is measured from here
        Time later;
        int size; // of the set
    };
    std::vector<Moment> moments_;
};
