/*
 * Makes and frees environments and integer sets, and does the set and 32-bit interval work. `add`
 * is the one place that merges runs and refreshes `low` and `high`; `keep` and `new_set` build
 * their results through it. What `env_create` and `new_set` return belongs to the caller until
 * `env_destroy` or `free_set`.
 */
#include "interval/boxarith/boxarith.h"

#include <algorithm>
#include <cmath>

namespace boxarith {

namespace {

// NaN, infinity, zero and negative numbers give way to the default accuracy of a fresh `env`,
// 1e-4.
double usable(double accuracy) { return std::isfinite(accuracy) && accuracy > 0 ? accuracy : env().accuracy; }

} // namespace

env* env_create(double accuracy) { return new env{usable(accuracy)}; }

void set_accuracy(env* environment, double accuracy) { environment->accuracy = usable(accuracy); }

void env_destroy(env* environment) { delete environment; }

void set::add(std::int32_t first, std::int32_t last) {
    if (first > last) return;
    // All runs that touch [first, last] melt into one.
    auto begin = std::lower_bound(runs.begin(), runs.end(), first, [](const int_ival& run, std::int32_t value) {
        // 64 bits, as high + 1 would overflow at 2147483647. Adding 4..6 to {1..3, 7..9} starts at
        // 1..3, since 3 + 1 is not below 4, and yields {1..9}.
        return std::int64_t{run.high} + 1 < value;
    });
    auto end = begin;
    for (; end != runs.end() && end->low <= std::int64_t{last} + 1; ++end) {
        first = std::min(first, end->low);
        last = std::max(last, end->high);
    }
    runs.insert(runs.erase(begin, end), {first, last});
    low = runs.front().low;
    high = runs.back().high;
}

void set::keep(const set& other) {
    set shared;
    for (auto mine = runs.cbegin(), yours = other.runs.cbegin(); mine != runs.cend() && yours != other.runs.cend();) {
        // Runs that do not meet give first > last, which `add` ignores.
        shared.add(std::max(mine->low, yours->low), std::min(mine->high, yours->high));
        // The run that ends first can meet nothing further on the other side.
        mine->high < yours->high ? ++mine : ++yours;
    }
    *this = std::move(shared);
}

bool set::contains(std::int64_t value) const {
    auto run = std::partition_point(runs.begin(), runs.end(), [&](const int_ival& r) { return r.high < value; });
    return run != runs.end() && run->low <= value;
}

set* new_set(int low, int high, unsigned filling) {
    set* elements = new set;
    if (filling == set_full) elements->add(low, high);
    return elements;
}

void cp_set(set* target, const set* source) { *target = *source; }

void free_set(set* elements) { delete elements; }

unsigned assign(const env*, int_ival* target, const int_ival* value) {
    const int_ival shared{std::max(target->low, value->low), std::min(target->high, value->high)};
    if (shared.low > shared.high) return assigned_empty;
    if (shared == *target) return assigned_same;
    *target = shared;
    return assigned_narrowed;
}

} // namespace boxarith
