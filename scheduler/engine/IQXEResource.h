#pragma once

#include "scheduler/engine/IQXEStruct.h"

class IQXEJob;
class IQXEQuantityResourceUsage;

class IQXEResourceClass : public virtual IQXEClass {
public:
    static IQXEResourceClass& create(const char* name, IQXEScheduler* scheduler);
};

// A machine or a person. Exclusive users have it alone; the others may share it with each other.
class IQXEResource : public virtual IQXEStructObject {
public:
    // What the resource itself consumes while a job uses it.
    virtual int QXIAttachQuantityResource(IQXEQuantityResourceUsage* usage) = 0;

    // The users: as given, after a solution those of that solution.
    virtual void QXIForEachNonExclJob(void (*function)(IQXEJob&, void*), void* data) = 0;
    virtual void QXIForEachExclJob(void (*function)(IQXEJob&, void*), void* data) = 0;

    static IQXEResource& create(const char* name, IQXEScheduler* scheduler, IQXEResourceClass* resourceClass);
};

// A set of resources that can stand in for each other, in the order in which they were created.
class IQXEResourcePool : public virtual IQXEObject {
public:
    virtual IQXEResource* QXIGetIthResource(unsigned index) const = 0; // from 0; null beyond the end
    virtual unsigned Count() = 0;
    virtual int QXIAddResource(const IQXEResource& resource) = 0;
    virtual int QXIDelResource(const IQXEResource& resource) = 0;
    virtual unsigned QXIIndexOfResource(IQXEResource* resource) const = 0; // from 1; 0 when absent
    virtual void QXIForEach(void (*function)(IQXEResource&, void*), void* data) = 0;

    static IQXEResourcePool& create(IQXEScheduler* scheduler);
};

// A job's need of some units of a pool; the solver chooses which. A strong usage gets all its units, another one may
// leave one unit empty.
class IQXEPoolUsage : public virtual IQXEObject {
public:
    virtual IQXEJob* QXIGetJob() const = 0; // null until attached
    virtual IQXEResourcePool* QXIGetPool() const = 0;
    virtual IQXEVariable* QXIGetVolume() const = 0;
    virtual const char* GetPowerName() const = 0;
    virtual unsigned GetUnits() const = 0;
    virtual bool IsExclusive() const = 0;
    virtual bool IsStrong() const = 0;

    // The resources that the last solution chose; none before.
    virtual void ForEachResource(void (*function)(IQXEResource&, void*), void* data) = 0;

    static IQXEPoolUsage& create(IQXEResourcePool* pool, int units, bool exclusive, bool strong, const char* powerName,
                                 IQXEVariable* volume, IQXEScheduler* scheduler);
};
