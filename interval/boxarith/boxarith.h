// Interval environment, integer sets and 32-bit intervals: what a program needs to talk to the interval solver.
//
// An environment says how exact real numbers are to be and which bounds stand for "open". Every solver call takes
// one. Sets hold whole numbers as sorted runs, so {1..1000000} costs as much as {7}.
#pragma once

#include <cstdint>
#include <vector>

namespace boxarith {

struct env {
    double accuracy = 1e-4;
    double real_infinity = 1e308;
    std::int32_t int_infinity = 2147483647;
    double real_bound = 1e307;
    std::int32_t int_bound = 2147483646;
};

inline constexpr double first_infinite_real = 0x1p255; // from there on, numbers are not told apart

struct int_ival {
    std::int32_t low;
    std::int32_t high;
    bool operator==(const int_ival&) const = default;
};

struct real_ival {
    double low;
    double high;
    bool operator==(const real_ival&) const = default;
};

// How a new set is filled: with all numbers between its bounds, or with none yet.
enum set_filling : unsigned { set_full = 1, set_empty = 3 };

struct set {
    std::int32_t low = 1; // smallest and largest element; low > high: no element
    std::int32_t high = 0;
    std::vector<int_ival> runs; // sorted, apart from each other by at least one missing number

    void add(std::int32_t first, std::int32_t last);
    void keep(const set& other); // drops what the other set lacks
    bool contains(std::int64_t value) const;
    bool operator==(const set& other) const { return runs == other.runs; }
};

env* env_create(double accuracy);
void set_accuracy(env* environment, double accuracy);
void env_destroy(env* environment);

set* new_set(int low, int high, unsigned filling);
void cp_set(set* target, const set* source);
void free_set(set* elements);

// What `assign` did to its target.
enum assigned : unsigned { assigned_same = 0, assigned_narrowed = 1, assigned_empty = 3 };

// Narrows the target to what it shares with the value; an empty result leaves the target as it was.
unsigned assign(const env* environment, int_ival* target, const int_ival* value);

} // namespace boxarith
