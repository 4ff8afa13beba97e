#pragma once

#include "scheduler/engine/Method.h"

#include <vector>

// Values of all variables of a model at some moment. Copies are the same ones.
using Snapshot = std::shared_ptr<Table>; // null: none

// All that a real value may stand for: 0.366666666666667 means 11 / 30, too, as a number with so many digits was
// rounded at the last one.
boxarith::real_ival Meant(boxarith::real_ival value);

// The current values of a model, which the solver's methods read and write, and snapshots of them.
class Values {
public:
    Values(unsigned model, const boxarith::env* environment) : model_(model), environment_(environment) {}

    Snapshot Take() const { return std::make_shared<Table>(uir_clone_val_tbl(model_)); }
    void Use(const Snapshot& snapshot) const; // makes them the current ones

    boxarith::int_ival RangeOf(unsigned variable) const { return ::RangeOf(model_, variable); }
    bool IsExact(unsigned variable) const { return uir_is_exact_value(model_, environment_, variable) != 0; }
    uir_kind KindOf(unsigned variable) const { return uir_kind(uir_get_value_type(model_, variable)); }
    bool Fix(unsigned variable, int value) const; // false: it can't be that
    void FixLowest(unsigned variable) const;
    bool FixShortest(unsigned real) const; // one that is exact gets few decimals; false: it has only one value
    void SetTrue(unsigned boolean) const { uir_addr_set_bool(PlaceOf(boolean), 1); }
    void Limit(unsigned variable, int low, int high) const { uir_addr_set_int(PlaceOf(variable), low, high); }
    void LimitHigh(unsigned real, const Snapshot& to) const;
    void Copy(unsigned variable, const Snapshot& from) const;
    void CopyRoughly(unsigned real, const Snapshot& from) const;    // up to its last digits
    bool FitRuns() const { return uir_fits_runs(model_) != 0; }     // else whatever is calculated now ends them
    bool Narrow() const { return Propagate(model_, environment_); } // false: they contradict the model, or it stopped
    bool Settle() const { return Propagate(model_, environment_, true); } // true: what is exact now is a solution

    boxarith::int_ival RangeOf(unsigned variable, const Snapshot& snapshot) const; // also of a boolean
    bool AreSame(const std::vector<unsigned>& variables, const Snapshot& a, const Snapshot& b) const;
    // A new boolean of the model: while it is true, one of the variables has another value than there.
    unsigned MakeDiffer(const std::vector<unsigned>& variables, const Snapshot& from) const;

private:
    const unsigned model_;
    const boxarith::env* const environment_;

    uir_value* PlaceOf(unsigned variable) const { return uir_get_value(model_, variable); }
    boxarith::real_ival RoughlyOf(unsigned real, const Snapshot& snapshot) const;
};
