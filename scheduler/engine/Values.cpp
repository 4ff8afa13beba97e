/*
 * Reads, sets and compares values of a model's variables, in the solver's current table or in
 * snapshots of it. The methods that set values write straight into the current table and propagate
 * nothing, so Narrow or Settle has to run afterwards to tell whether the values agree with the
 * model. Reals need more care than integers: copying them can leave a small margin for rounding,
 * and fixing them prefers a number with few decimals.
 */
#include "scheduler/engine/Values.h"
#include "scheduler/engine/nodes.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <limits>

boxarith::real_ival Meant(boxarith::real_ival value) {
    constexpr int many = 12;
    constexpr double rounding =
        16 * std::numeric_limits<double>::epsilon(); // of sums on the way, whose parts are larger
    constexpr double largestExact = 0x1p53;
    if (value.low != value.high || !std::isfinite(value.low)) return value;
    if (value.low == std::trunc(value.low) && std::fabs(value.low) < largestExact) return value; // nothing to round
    char text[32]{};
    // This is the shortest text that gives the same double back, so a number with few decimals has
    // few digits here. The last cell stays 0, which atoi needs as an end.
    std::to_chars(text, std::end(text) - 1, value.low, std::chars_format::scientific);
    char* const exponent = std::find(text, std::end(text) - 1, 'e');
    const auto digits = std::count_if(text, exponent, [](char c) { return c >= '0' && c <= '9'; });
    if (digits < many) return value;
    // 0.366666666666667 is written as 3.66666666666667e-01: 15 digits and the exponent -1 give
    // 1e-15 for the last digit. With about 3.6e-15 for rounding added, the range includes 11 / 30.
    const double lastDigit = std::pow(10.0, std::atoi(exponent + 1) - double(digits) + 1);
    const double doubt = lastDigit + rounding * std::max(1.0, std::fabs(value.low));
    return {value.low - doubt, value.high + doubt};
}

// The number with the fewest decimals; of a value that has many, all digits but the last are right.
static double shortestIn(boxarith::real_ival range) {
    constexpr double finest = 1e15;
    const double middle = range.low + (range.high - range.low) / 2;
    // For 0.24..0.33 the middle is 0.285. Without decimals it rounds to 0, which is outside; with
    // one it rounds to 0.3, which is taken.
    for (double places = 1; places <= finest; places *= 10) {
        const double number = std::round(middle * places) / places + 0.0; // never -0
        if (number >= range.low && number <= range.high) return number;
    }
    return range.low;
}

// The solver owns its current table: the snapshot goes on with a copy.
void Values::Use(const Snapshot& snapshot) const {
    uir_set_val_tbl(model_, snapshot->release());
    // The table is replaced inside the shared pointer, so all copies of this snapshot see the new
    // one and can be used again. The snapshot must not be null.
    snapshot->reset(uir_clone_val_tbl(model_));
}

bool Values::Fix(unsigned variable, int value) const {
    const boxarith::int_ival range = RangeOf(variable);
    // Outside the range nothing is written. True means just that the variable's own range allows
    // the value; other constraints are not asked here.
    if (value < range.low || value > range.high) return false;
    Limit(variable, value, value);
    return true;
}

void Values::FixLowest(unsigned variable) const {
    uir_value* place = PlaceOf(variable);
    switch (KindOf(variable)) {
    case kind_boolean:
        return uir_addr_set_bool(place, 0);
    case kind_integer:
        return uir_addr_set_int(place, uir_addr_get_int(place).low, uir_addr_get_int(place).low);
    case kind_real: {
        const boxarith::real_ival range = uir_addr_get_real(place);
        const bool hasEnd = range.low > -boxarith::first_infinite_real; // else it is next to zero
        // Without a low end, a range up to -3 gives -3, and one up to 7 gives 0.
        const double low = hasEnd ? range.low : std::min(range.high, 0.0);
        const double coarseness = 2 * environment_->accuracy; // the bound itself may lie the accuracy too low
        // If the accuracy were 1e-6, a low end of 2.9999995 would be searched up to 3.0000015 and
        // give 3. The variable's high end still caps the search.
        const double value = shortestIn({low, std::min(range.high, low + coarseness)});
        return uir_addr_set_real(place, {value, value});
    }
    default:
        return;
    }
}

bool Values::FixShortest(unsigned real) const {
    uir_value* place = PlaceOf(real);
    const boxarith::real_ival range = uir_addr_get_real(place);
    // A real that isn't exact yet keeps its range, and the answer is false for it, too.
    if (range.low == range.high || !IsExact(real)) return false;
    const double value = shortestIn(range);
    uir_addr_set_real(place, {value, value});
    return true;
}

// 11.9999998 may turn out to be 12, and 9999999999999998 to be 1e16.
boxarith::real_ival Values::RoughlyOf(unsigned real, const Snapshot& snapshot) const {
    const boxarith::real_ival value = uir_addr_get_real(uir_get_value_from_tbl(model_, real, snapshot->get()));
    constexpr double lastDigits = 16 * std::numeric_limits<double>::epsilon();
    // The larger margin counts: with an accuracy of 1e-6 it is 1e-8 for small values, but about
    // 3.6e-5 at 1e10, where doubles lie further apart.
    const double leeway = std::max(environment_->accuracy / 100, lastDigits * std::fabs(value.high));
    return {value.low - leeway, value.high + leeway};
}

void Values::LimitHigh(unsigned real, const Snapshot& to) const {
    uir_value* place = PlaceOf(real);
    uir_addr_set_real(place, {uir_addr_get_real(place).low, RoughlyOf(real, to).high});
}

void Values::CopyRoughly(unsigned real, const Snapshot& from) const {
    uir_addr_set_real(PlaceOf(real), RoughlyOf(real, from));
}

void Values::Copy(unsigned variable, const Snapshot& from) const {
    uir_value* place = PlaceOf(variable);
    const uir_value* value = uir_get_value_from_tbl(model_, variable, from->get());
    // A variable that has no value in one of the two tables is left as it is.
    if (!place || !value) return;
    switch (KindOf(variable)) {
    case kind_boolean:
        return uir_addr_set_bool(place, uir_addr_get_bool(value));
    case kind_integer:
        return uir_addr_set_int(place, uir_addr_get_int(value).low, uir_addr_get_int(value).high);
    case kind_real:
        // Meant can turn a single value into a small range, so a copied real isn't necessarily
        // fixed.
        return uir_addr_set_real(place, Meant(uir_addr_get_real(value)));
    default:
        return;
    }
}

boxarith::int_ival Values::RangeOf(unsigned variable, const Snapshot& snapshot) const {
    const uir_value* value = uir_get_value_from_tbl(model_, variable, snapshot->get());
    if (KindOf(variable) != kind_boolean) return uir_addr_get_int(value);
    // From 2 on a boolean is undecided and becomes 0..1, so callers can treat it like an integer.
    constexpr unsigned open = 2;
    const unsigned truth = uir_addr_get_bool(value);
    return truth >= open ? boxarith::int_ival{0, 1} : boxarith::int_ival{int(truth), int(truth)};
}

bool Values::AreSame(const std::vector<unsigned>& variables, const Snapshot& a, const Snapshot& b) const {
    return std::all_of(variables.begin(), variables.end(), [&](unsigned variable) {
        const bool counts = KindOf(variable) == kind_boolean || KindOf(variable) == kind_integer;
        // Reals don't count as a difference, nor does a variable that `a` lacks. Those that `a`
        // has must be in `b`, too.
        return !counts || !uir_get_value_from_tbl(model_, variable, a->get()) ||
               RangeOf(variable, a) == RangeOf(variable, b);
    });
}

unsigned Values::MakeDiffer(const std::vector<unsigned>& variables, const Snapshot& from) const {
    const Nodes nodes{model_};
    unsigned differs = 0;
    for (const unsigned variable : variables) {
        // The low end stands for the whole value, so the variables should be fixed in the
        // snapshot: one with 2..5 would be compared with 2.
        const unsigned value = nodes.number(RangeOf(variable, from).low);
        differs = nodes.join(op_or, differs, nodes.apply(op_not_equal, variable, value));
    }
    const unsigned truth = nodes.variable(kind_boolean);
    // The implication goes one way. While the boolean is false, the variables may have the old
    // values again, so the exclusion can be lifted.
    nodes.require(nodes.apply(op_implies, truth, differs));
    uir_unfold(model_, environment_);
    return truth;
}
