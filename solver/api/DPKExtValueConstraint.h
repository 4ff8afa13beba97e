#pragma once

#include "solver/api/DPKExtConstraint.h"

// A constraint with one real value: a distance, an angle, a radius.
class DPKExtValueConstraint : public DPKExtConstraint {
public:
    DPKExtValueConstraint(DPKExtContext& context, const DPKObjectData& data)
        : DPKExtConstraint(context, data), value_(data.reals.front()) {}

    int GetParamCount() const override { return 1; }
    double GetParam(int index) const override { return index == 0 ? value_ : DPKNoValue; }
    // Keeps the old value when the new one is refused.
    int SetParam(int index, double value) override {
        if (index != 0) return DPK_INVALID_INDEX;
        if (IsTranslated())
            if (const int refused = ApplyValue(value)) return refused;
        value_ = value;
        return DPK_OK;
    }

protected:
    double Value() const { return value_; }
    // Brings the internal model after a new value. 0, or why it was refused, with the model as before.
    virtual int ApplyValue(double value) = 0;

private:
    double value_;
};
