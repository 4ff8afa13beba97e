#pragma once

#include "scheduler/engine/IQXEStruct.h"

class IQXEQuantityResourceClass : public virtual IQXEClass {
public:
    static IQXEQuantityResourceClass& create(const char* name, IQXEScheduler* scheduler);
};

// An intake of a stock.
class IQXEBreak : public virtual IQXEObject {
public:
    virtual IQXEVariable* QXIGetTime() = 0;
    virtual IQXEVariable* QXIGetQuantity() = 0;
};

// A stock: what it holds at the beginning, what comes in, what the jobs consume. It never runs below zero.
class IQXEQuantityResource : public virtual IQXEStructObject {
public:
    // Everything that there is, the intakes included.
    virtual IQXEVariable* QXIGetQuantity() = 0;
    virtual void SetQuantityValue(double low, double high) = 0;
    virtual void GetQuantityValue(double& low, double& high) = 0;
    virtual IQXEVariable* QXIGetInitialQuantity() = 0;
    virtual void SetInitialQuantityValue(double low, double high) = 0;
    virtual void GetInitialQuantityValue(double& low, double& high) = 0;
    virtual IQXEVariable* QXIGetConsumption() = 0;
    virtual void SetConsumptionValue(double low, double high) = 0;
    virtual void GetConsumptionValue(double& low, double& high) = 0;
    virtual IQXEBreak* AddBreak(int timeLow, int timeHigh, double quantityLow, double quantityHigh) = 0;

    static IQXEQuantityResource& create(const char* name, IQXEScheduler* scheduler,
                                        IQXEQuantityResourceClass* resourceClass);
};

enum ConsumptionType : int { consumedPerTime = 0, consumedAtStart = 1, consumedAtFinish = 2 };

// The amount is what is consumed in all, with consumedPerTime what is consumed in each unit of time.
class IQXEQuantityResourceUsage : public virtual IQXEObject {
public:
    virtual void GetConsumptionValue(double& low, double& high) const = 0;
    virtual void GetConsumptionPerTimeValue(double& low, double& high) const = 0;

    static IQXEQuantityResourceUsage& create(const char* name, IQXEQuantityResource* resource, double low, double high,
                                             ConsumptionType type, IQXEScheduler* scheduler);
    static IQXEQuantityResourceUsage& create(const char* name, IQXEQuantityResource* resource, IQXEVariable* amount,
                                             ConsumptionType type, IQXEScheduler* scheduler);
};
