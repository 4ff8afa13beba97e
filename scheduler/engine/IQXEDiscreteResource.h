#pragma once

#include "scheduler/engine/IQXEStruct.h"

class IQXEQuantityResourceUsage;

class IQXEDiscreteResourceClass : public virtual IQXEClass {
public:
    static IQXEDiscreteResourceClass& create(const char* name, IQXEScheduler* scheduler);
};

// A crew or a park of equal machines: at no time do the running jobs need more than its capacity.
class IQXEDiscreteResource : public virtual IQXEStructObject {
public:
    // What each unit consumes while a job uses it.
    virtual int QXIAttachQuantityResource(IQXEQuantityResourceUsage* usage) = 0;
    virtual IQXEVariable* QXIGetCapacity() = 0;
    virtual void SetCapacityValue(int low, int high) = 0;
    virtual void GetCapacityValue(int& low, int& high) = 0;

    static IQXEDiscreteResource& create(const char* name, IQXEScheduler* scheduler,
                                        IQXEDiscreteResourceClass* resourceClass);
};

class IQXEDiscreteResourceUsage : public virtual IQXEObject {
public:
    virtual void GetConsumptionValue(double& low, double& high) = 0;

    static IQXEDiscreteResourceUsage& create(const char* name, IQXEDiscreteResource* resource, int low, int high,
                                             IQXEScheduler* scheduler);
    static IQXEDiscreteResourceUsage& create(const char* name, IQXEDiscreteResource* resource, IQXEVariable* amount,
                                             IQXEScheduler* scheduler);
};
