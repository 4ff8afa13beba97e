#pragma once

#include "scheduler/model/IQXStruct.h"

// Something that jobs occupy while they run.
class IQXResource : public virtual IQXStruct {
public:
    // A temporary copy, to be released with destroy.
    virtual IQXResource& clone() const = 0;
    virtual void destroy() const = 0;
    virtual IQXResource& copy(const IQXResource& other) = 0;

    // The slots of its class that can measure a use, as they are now.
    virtual IQXObjectContainer<IQXClassSlot>& getPowerSlots() = 0;

    // Every usage that can reach the resource: its own and those of its pools.
    virtual const IQXObjectContainer<IQXResourceUsage>& getResourceUsages() const = 0;
    virtual IQXObjectContainer<IQXResourceUsage>& getResourceUsages() = 0;
};

// A set of interchangeable resources, from which a usage takes as many as it wants.
class IQXResourcePool : public virtual IQXComponent {
public:
    // A temporary copy, to be released with destroy.
    virtual IQXResourcePool& clone() const = 0;
    virtual void destroy() const = 0;
    virtual IQXResourcePool& copy(const IQXResourcePool& other) = 0;

    virtual const IQXObjectContainer<IQXResource>& getResources() const = 0;
    virtual IQXObjectContainer<IQXResource>& getResources() = 0;
    virtual void attachResource(IQXResource& resource) = 0;
    virtual void detachResource(const IQXResource& resource) = 0;
    virtual void initResources() = 0;

    // The power slots that all its resources have, as they are now.
    virtual IQXObjectContainer<IQXClassSlot>& getPowerSlots() = 0;

    virtual const IQXObjectContainer<IQXResourceUsage>& getResourceUsages() const = 0;
    virtual IQXObjectContainer<IQXResourceUsage>& getResourceUsages() = 0;
};

// A job's use of one resource, or of some resources of a pool.
class IQXResourceUsage : public virtual IQXComponent {
public:
    virtual TQXResourceUsageType getType() const = 0;

    // The target, a pool or a resource; null for none.
    virtual void setResource(IQXResourcePool* pool) = 0;
    virtual void setResource(IQXResource* resource) = 0;
    virtual const IQXComponent* getResource() const = 0;
    virtual IQXComponent* getResource() = 0;

    virtual void setExclusive(bool exclusive) = 0;
    virtual bool isExclusive() const = 0;

    // For a pool: how many resources, and whether any choice will do.
    virtual void setQuantity(int quantity) = 0;
    virtual int getQuantity() const = 0;
    virtual void setArbitrary(bool arbitrary) = 0;
    virtual bool isArbitrary() const = 0;

    // The power slot that measures the use and the amount; null for none.
    virtual void setPower(IQXClassSlot* power) = 0;
    virtual const IQXClassSlot* getPower() const = 0;
    virtual IQXClassSlot* getPower() = 0;
    virtual void setVolume(IQXVariable* volume) = 0;
    virtual const IQXVariable* getVolume() const = 0;
    virtual IQXVariable* getVolume() = 0;

    // The resources that a schedule chose from the pool.
    virtual const IQXObjectContainer<IQXResource>& getResources() const = 0;
    virtual IQXObjectContainer<IQXResource>& getResources() = 0;
    virtual void attachResource(IQXResource& resource) = 0;
    virtual void detachResource(const IQXResource& resource) = 0;
    virtual void initResources() = 0;

    virtual void setJob(IQXJob* job) = 0;
    virtual const IQXJob* getJob() const = 0;
    virtual IQXJob* getJob() = 0;
};
