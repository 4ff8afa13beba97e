/*
 * Each range is a stretch of time with a begin, an end and what is taken in it, all set at
 * construction and without a way to change it later. A resource range carries its finished state;
 * the other two carry only the least and greatest amount and judge it against the capacity or
 * level that the caller passes. So one set of ranges can be asked again with another limit, and
 * nothing is calculated anew.
 */
#pragma once

#include "scheduler/base/TIValue.h"
#include "scheduler/model/IQXRange.h"
#include "scheduler/model/TQXContainer.h"

class TQXResourceRange : public IQXResourceRange {
public:
    TQXResourceRange(TQXResourceState state, int begin, int end) : state(state), begin(begin), end(end) {}
    TQXResourceState getState() const override { return state; }
    int getBegin() const override { return begin; }
    int getEnd() const override { return end; }

private:
    TQXResourceState state;
    int begin, end;
};

class TQXDiscreteRange : public IQXDiscreteRange {
public:
    TQXDiscreteRange(TIInt amount, int begin, int end) : amount(amount), begin(begin), end(end) {}
    int getFrom() const override { return amount.lo; }
    int getTo() const override { return amount.hi; }
    TQXDiscreteState getState(const TIValue& capacity) const override;
    int getBegin() const override { return begin; }
    int getEnd() const override { return end; }

private:
    /* The least and greatest amount taken, as lo and hi; the two are equal when it is certain. */
    TIInt amount;
    int begin, end;
};

class TQXPoolRange : public IQXPoolRange {
public:
    TQXPoolRange(TIInt amount, int begin, int end) : amount(amount), begin(begin), end(end) {}
    int getFrom() const override { return amount.lo; }
    int getTo() const override { return amount.hi; }
    TQXPoolState getState(int level) const override;
    int getBegin() const override { return begin; }
    int getEnd() const override { return end; }

private:
    TIInt amount;
    int begin, end;
};

using TQXResourceRanges = TQXContainer<IQXResourceRange, TQXResourceRange>;
using TQXDiscreteRanges = TQXContainer<IQXDiscreteRange, TQXDiscreteRange>;
using TQXPoolRanges = TQXContainer<IQXPoolRange, TQXPoolRange>;
