#pragma once

#include "scheduler/model/IQXStruct.h"

// A resource with a capacity, of which jobs take a part while they run.
class IQXDiscrete : public virtual IQXStruct {
public:
    // A temporary copy, to be released with destroy.
    virtual IQXDiscrete& clone() const = 0;
    virtual void destroy() const = 0;
    virtual IQXDiscrete& copy(const IQXDiscrete& other) = 0;

    virtual const IQXObjectContainer<IQXDiscreteUsage>& getDiscreteUsages() const = 0;
    virtual IQXObjectContainer<IQXDiscreteUsage>& getDiscreteUsages() = 0;
};

// A job's use of a discrete: an amount or the variable that gives it.
class IQXDiscreteUsage : public virtual IQXComponent {
public:
    virtual TQXDiscreteUsageType getType() const = 0;

    virtual void setDiscrete(IQXDiscrete* discrete) = 0;
    virtual const IQXDiscrete* getDiscrete() const = 0;
    virtual IQXDiscrete* getDiscrete() = 0;

    // Setting one of the two makes it the one that counts and keeps the other.
    virtual void setConsumptionVariable(const IQXVariable& variable) = 0;
    virtual const IQXVariable* getConsumptionVariable() const = 0; // null for none
    virtual void setConsumptionValue(const TIValue& value) = 0;
    virtual const TIValue& getConsumptionValue() const = 0;
    virtual TIValue& getConsumptionValue() = 0;

    virtual void setJob(IQXJob* job) = 0;
    virtual const IQXJob* getJob() const = 0;
    virtual IQXJob* getJob() = 0;
};
