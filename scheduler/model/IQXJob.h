#pragma once

#include "scheduler/model/IQXStruct.h"

// Where the standard slots stand among those of a job.
enum JobSlot : int { startSlot, finishSlot, durationSlot };

// A piece of work that the scheduler places in time. Every job stays a sub-job of the main job, also when it is nested
// under another one. Usages and sub-jobs belong to the project and are only listed here.
class IQXJob : public virtual IQXStruct {
public:
    // A temporary copy, to be released with destroy.
    virtual IQXJob& clone() const = 0;
    virtual void destroy() const = 0;
    virtual IQXJob& copy(const IQXJob& other) = 0;

    virtual bool isMainJob() const = 0;

    // Whether every slot still holds what a new job of the standard class has.
    virtual bool isDefault() const = 0;

    // Not nested under any job but the main job.
    virtual bool isForemost() const = 0;

    virtual const IQXObjectContainer<IQXJob>& getJobs() const = 0;
    virtual IQXObjectContainer<IQXJob>& getJobs() = 0;
    virtual const IQXObjectContainer<IQXDiscreteUsage>& getDiscretes() const = 0;
    virtual IQXObjectContainer<IQXDiscreteUsage>& getDiscretes() = 0;
    virtual const IQXObjectContainer<IQXResourceUsage>& getResources() const = 0;
    virtual IQXObjectContainer<IQXResourceUsage>& getResources() = 0;

    virtual void setTightSubjobs(bool tight) = 0;
    virtual bool isTightSubjobs() const = 0;

    // A job that holds this one at any depth, or this job itself, is not attached: nothing happens.
    virtual void attachJob(IQXJob& job) = 0;
    virtual void detachJob(const IQXJob& job) = 0;

    virtual IQXDiscreteUsage& attachDiscrete(IQXDiscrete& discrete, const TIValue& consumption) = 0;
    virtual IQXDiscreteUsage& attachDiscrete(IQXDiscrete& discrete, const IQXVariable& consumption) = 0;
    virtual void attachDiscrete(IQXDiscreteUsage& usage) = 0;
    virtual void detachDiscrete(const IQXDiscreteUsage& usage) = 0;

    // Power and volume may be null.
    virtual IQXResourceUsage& attachResource(IQXResourcePool& pool, int quantity, bool exclusive, bool arbitrary,
                                             IQXClassSlot* power, IQXVariable* volume) = 0;
    virtual IQXResourceUsage& attachResource(IQXResource& resource, bool exclusive, IQXClassSlot* power,
                                             IQXVariable* volume) = 0;
    virtual void attachResource(IQXResourceUsage& usage) = 0;
    virtual void detachResource(const IQXResourceUsage& usage) = 0;

    virtual bool isDirectSubjob(const IQXJob& job) const = 0;
    virtual bool isSubjob(const IQXJob& job) const = 0;

    // Whether the job uses that very resource, not through a pool.
    virtual bool isAttached(const IQXResource& resource) const = 0;
};
