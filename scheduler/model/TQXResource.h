/*
 * Declares resources, pools of them, and the usages by which jobs claim either. The links run both
 * ways: a usage points to its target, and the target lists the usage, as do all resources of a
 * targeted pool. The containers refer to objects and do not own them. Whoever changes a target or
 * the content of a pool must therefore use the methods for it, since these update the lists on the
 * other side.
 */
#pragma once

#include "scheduler/model/IQXResource.h"
#include "scheduler/model/TQXStruct.h"

class TQXJob;
class TQXResourceUsage;

// Power slots of a resource or pool: the class slots that can measure its use.
using TQXPowerSlots = TQXObjectContainer<IQXClassSlot, TQXClassSlot>;

class TQXResource : public TQXStruct, public virtual IQXResource {
public:
    TQXResource(TQXProject* project, TQXClass& resourceClass);
    TQXResource(const TQXResource& other);
    ~TQXResource() override;

    IQXResource& clone() const override { return makeWorkingCopy(*this); }
    // The object must come from new and is gone after the call, including for the caller.
    void destroy() const override { delete this; }
    IQXResource& copy(const IQXResource& other) override;
    // Not const, since it brings the stored list up to date. The reference leads to the same
    // container each time, so a later call can change what an earlier caller sees.
    IQXObjectContainer<IQXClassSlot>& getPowerSlots() override;
    const IQXObjectContainer<IQXResourceUsage>& getResourceUsages() const override { return usages; }
    IQXObjectContainer<IQXResourceUsage>& getResourceUsages() override { return usages; }

    // Works the slots out anew from the class and leaves the stored list alone, so a pool can use
    // it as the start of its own search.
    std::vector<TQXClassSlot*> findPowerSlots() const;

    // Each usage of this resource, and each usage of each pool that holds it.
    TQXObjectContainer<IQXResourceUsage, TQXResourceUsage> usages;

private:
    // Holds what the last getPowerSlots() found, and nothing before the first call.
    TQXPowerSlots powerSlots;
};

// A group of resources of which a usage can claim some without naming them. Outside working
// copies, each entry in its usages also stands in the list of each of its resources.
class TQXResourcePool : public TQXComponent, public virtual IQXResourcePool {
public:
    explicit TQXResourcePool(TQXProject* project);
    TQXResourcePool(const TQXResourcePool& other);
    ~TQXResourcePool() override;

    IQXResourcePool& clone() const override { return makeWorkingCopy(*this); }
    void destroy() const override { delete this; }
    IQXResourcePool& copy(const IQXResourcePool& other) override;
    const IQXObjectContainer<IQXResource>& getResources() const override { return resources; }
    IQXObjectContainer<IQXResource>& getResources() override { return resources; }
    void attachResource(IQXResource& resource) override;
    void detachResource(const IQXResource& resource) override;
    void initResources() override;
    IQXObjectContainer<IQXClassSlot>& getPowerSlots() override;
    const IQXObjectContainer<IQXResourceUsage>& getResourceUsages() const override { return usages; }
    IQXObjectContainer<IQXResourceUsage>& getResourceUsages() override { return usages; }

    // To be changed through attachResource(), detachResource(), initResources() or copy(). A
    // resource put in directly would not learn of the pool's usages.
    TQXObjectContainer<IQXResource, TQXResource> resources;
    TQXObjectContainer<IQXResourceUsage, TQXResourceUsage> usages;

private:
    // Enter the pool's usages in the resource's list, or take them out. A working copy leaves the lists alone.
    void enterUsages(TQXResource& resource);
    void leaveUsages(TQXResource& resource);

    TQXPowerSlots powerSlots;
};

// A claim of a job on a resource or a pool. For a pool, the resources actually chosen are kept
// apart from the target, so the claim stays the same whatever the choice. Records of a solution
// are objects of this class too, but marked as temporary.
class TQXResourceUsage : public TQXComponent, public virtual IQXResourceUsage {
public:
    TQXResourceUsage(TQXProject* project, TQXJob* job);
    TQXResourceUsage(const TQXResourceUsage& other);
    ~TQXResourceUsage() override;

    TQXResourceUsageType getType() const override { return type; }
    void setResource(IQXResourcePool* pool) override;
    void setResource(IQXResource* resource) override;
    const IQXComponent* getResource() const override { return target.get(); }
    IQXComponent* getResource() override { return target.get(); }
    void setExclusive(bool on) override { change(exclusive, on); }
    bool isExclusive() const override { return exclusive; }
    void setQuantity(int count) override { change(quantity, count); }
    int getQuantity() const override { return quantity; }
    void setArbitrary(bool on) override { change(arbitrary, on); }
    bool isArbitrary() const override { return arbitrary; }
    void setPower(IQXClassSlot* slot) override;
    const IQXClassSlot* getPower() const override;
    IQXClassSlot* getPower() override;
    void setVolume(IQXVariable* variable) override;
    const IQXVariable* getVolume() const override { return volume.get(); }
    IQXVariable* getVolume() override { return volume.get(); }
    const IQXObjectContainer<IQXResource>& getResources() const override { return resources; }
    IQXObjectContainer<IQXResource>& getResources() override { return resources; }
    void attachResource(IQXResource& resource) override;
    void detachResource(const IQXResource& resource) override;
    // Drops the choice of resources; the target and its lists of usages stay.
    void initResources() override { resources.TQXObjectList::clear(false); }
    void setJob(IQXJob* newJob) override;
    const IQXJob* getJob() const override;
    IQXJob* getJob() override;

    // Of the common base type, because it can be a pool or a resource. It should be set through
    // setResource(), as assigning to the link alone leaves the lists of usages and the type
    // behind.
    TQXLink<TQXComponent> target;
    TQXLink<TQXClassSlot> power;
    TQXLink<TQXVariable> volume;
    TQXLink<TQXJob> job;
    TQXObjectContainer<IQXResource, TQXResource> resources; // chosen from the pool

private:
    // Notifies even when the value is the same as before: setQuantity(3) called twice sends
    // atChange twice.
    template <class T>
    void change(T& field, T value) {
        field = value;
        sendNotification(atChange);
    }

    void retarget(TQXResourceUsageType newType, TQXComponent* newTarget);

    // The lists of usages in which the target wants this one: its own and, of a pool, those of all its resources.
    std::vector<TQXObjectContainer<IQXResourceUsage, TQXResourceUsage>*> listsOfTarget() const;

    // Says rutResource in a new usage too, although that has no target yet, so the target must be
    // checked as well.
    TQXResourceUsageType type = rutResource;
    bool exclusive = true;
    int quantity = 0;
    bool arbitrary = false;
};
