#pragma once

#include "scheduler/model/IQXStruct.h"

// A replenishment of a stock: when it grows, and by how much. Changes are silent.
class IQXBreak : public virtual IQXObject {
public:
    virtual void setTime(const TIValue& time) = 0;
    virtual const TIValue& getTime() const = 0;
    virtual TIValue& getTime() = 0;
    virtual void setAddition(const TIValue& addition) = 0;
    virtual const TIValue& getAddition() const = 0;
    virtual TIValue& getAddition() = 0;
};

// A stock that jobs, resources and discretes consume, and that its breaks replenish.
class IQXQuantity : public virtual IQXStruct {
public:
    // A temporary copy, to be released with destroy.
    virtual IQXQuantity& clone() const = 0;
    virtual void destroy() const = 0;
    virtual IQXQuantity& copy(const IQXQuantity& other) = 0;

    virtual const IQXObjectContainer<IQXBreak>& getBreaks() const = 0;
    virtual IQXObjectContainer<IQXBreak>& getBreaks() = 0;
    virtual IQXBreak& addBreak() = 0;
    virtual IQXBreak& addBreak(const TIValue& time, const TIValue& addition) = 0;
    virtual bool delBreak(const IQXBreak& item) = 0;
    virtual void initBreaks() = 0;
};

// The consumption of a quantity by a struct: an amount or the variable that gives it.
class IQXQuantityUsage : public virtual IQXComponent {
public:
    virtual TQXQuantityUsageType getType() const = 0;

    virtual void setQuantity(IQXQuantity* quantity) = 0;
    virtual const IQXQuantity* getQuantity() const = 0;
    virtual IQXQuantity* getQuantity() = 0;

    virtual void setConsumptionType(TQXConsumptionType type) = 0;
    virtual TQXConsumptionType getConsumptionType() const = 0;

    // Setting one of the two makes it the one that counts and keeps the other.
    virtual void setConsumptionVariable(const IQXVariable& variable) = 0;
    virtual const IQXVariable* getConsumptionVariable() const = 0; // null for none
    virtual void setConsumptionValue(const TIValue& value) = 0;
    virtual const TIValue& getConsumptionValue() const = 0;
    virtual TIValue& getConsumptionValue() = 0;

    virtual void setStruct(IQXStruct* consumer) = 0;
    virtual const IQXStruct* getStruct() const = 0;
    virtual IQXStruct* getStruct() = 0;
};
