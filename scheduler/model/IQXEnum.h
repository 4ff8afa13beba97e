#pragma once

#include "scheduler/model/IQXContainer.h"
#include "scheduler/model/types.h"

// One choice of an enumeration: the code it stands for, its texts, and a switch that profiles use for heuristics.
class IQXEnumValue {
public:
    virtual ~IQXEnumValue() = default;

    virtual const dstring& getName() const = 0;
    virtual const dstring& getDescr() const = 0;
    virtual int getIndex() const = 0;
    virtual bool getDefaultState() const = 0;
    virtual void setState(bool on) = 0;
    virtual bool getState() const = 0;

    // Further choices below this one: a variable kind holds the variable types that it admits.
    virtual const IQXContainer<IQXEnumValue>& getValues() const = 0;
    virtual IQXContainer<IQXEnumValue>& getValues() = 0;
};

// A fixed vocabulary, ready to be shown as a list of choices.
class IQXEnum {
public:
    virtual ~IQXEnum() = default;

    virtual TQXEnumType getType() const = 0;
    virtual const IQXContainer<IQXEnumValue>& getValues() const = 0;
    virtual IQXContainer<IQXEnumValue>& getValues() = 0;

    // The index (not the position) of the value that is chosen at first.
    virtual int getDefaultIndex() const = 0;
};
