#pragma once

#include "scheduler/model/IQXContainer.h"

// How a resource, a pool or a discrete is taken over time: stretches that follow one another without gaps, each with
// its begin, its end (exclusive) and what holds in it.

enum TQXResourceState : int {
    rsFree = 0,
    rsExclusive = 1,
    rsShared = 2,
    rsOverused = 3,
    rsMaybeExclusive = 4,
    rsMaybeShared = 5,
    rsMaybeOverused = 6,
    rsSeverelyOverused = 7, // three or more exclusive uses at once
};

enum TQXPoolState : int { psFree = 0, psWithin = 1, psFull = 2, psMaybeOverused = 3, psOverused = 4 };

enum TQXDiscreteState : int {
    dsFree = 0,
    dsWithin = 1,
    dsMaybeFull = 2,
    dsFull = 3,
    dsMaybeOverused = 4,
    dsOverused = 5,
};

class IQXResourceRange {
public:
    virtual ~IQXResourceRange() = default;

    virtual TQXResourceState getState() const = 0;
    virtual int getBegin() const = 0;
    virtual int getEnd() const = 0;
};

// The amount taken is an interval.
class IQXDiscreteRange {
public:
    virtual ~IQXDiscreteRange() = default;

    virtual int getFrom() const = 0;
    virtual int getTo() const = 0;
    virtual TQXDiscreteState getState(const TIValue& capacity) const = 0;
    virtual int getBegin() const = 0;
    virtual int getEnd() const = 0;
};

class IQXPoolRange {
public:
    virtual ~IQXPoolRange() = default;

    virtual int getFrom() const = 0;
    virtual int getTo() const = 0;
    virtual TQXPoolState getState(int level) const = 0; // the level is the size of the pool
    virtual int getBegin() const = 0;
    virtual int getEnd() const = 0;
};

using IQXResourceRanges = IQXContainer<IQXResourceRange>;
using IQXDiscreteRanges = IQXContainer<IQXDiscreteRange>;
using IQXPoolRanges = IQXContainer<IQXPoolRange>;
