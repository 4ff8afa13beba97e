#pragma once

#include "scheduler/engine/IQXEStruct.h"

class IQXEDiscreteResourceUsage;
class IQXEPoolUsage;
class IQXEQuantityResourceUsage;
class IQXEResource;
class IQXEResourcePool;

class IQXEJobClass : public virtual IQXEClass {
public:
    static IQXEJobClass& create(const char* name, IQXEScheduler* scheduler);
};

// A piece of work: start + duration = finish. Every job is a sub-job of the scheduler's main job.
class IQXEJob : public virtual IQXEStructObject {
public:
    virtual void SetStartValue(int value) = 0;
    virtual void SetStartValue(int low, int high) = 0;
    virtual void GetStartValue(int& low, int& high) = 0;
    virtual void SetFinishValue(int value) = 0;
    virtual void SetFinishValue(int low, int high) = 0;
    virtual void GetFinishValue(int& low, int& high) = 0;
    virtual void SetDurationValue(int value) = 0;
    virtual void SetDurationValue(int low, int high) = 0;
    virtual void GetDurationValue(int& low, int& high) = 0;
    virtual IQXEIntVariable* QXIGetStart() = 0;
    virtual IQXEIntVariable* QXIGetFinish() = 0;
    virtual IQXEIntVariable* QXIGetDuration() = 0;

    // A sub-job runs within its parent; a parent with tight sub-jobs begins with the first and ends with the last.
    // Answers 1, or 0 for null and for a job that contains this one.
    virtual int QXIAddSubjob(IQXEJob* subjob, bool tight) = 0;
    virtual void ForEachSubjob(void (*function)(IQXEJob&, void*), void* data) = 0;

    // What the job needs while it runs. Answers: 1 attached, 0 nothing to attach, 2 the job has that resource already,
    // 3 the pool is empty. Given a volume of work, the duration follows from the power slots of the resources:
    // (sum of the powers) * duration = volume.
    virtual int QXIAttachResource(IQXEResource* resource, const char* name, bool exclusive, const char* powerName,
                                  IQXEVariable* volume) = 0;
    virtual int QXIAttachPool(IQXEResourcePool* pool, int units, bool exclusive, bool strong, const char* powerName,
                              IQXEVariable* volume) = 0;
    virtual int QXIAttachPool(IQXEPoolUsage* usage) = 0;
    virtual int QXIAttachDiscreteResource(IQXEDiscreteResourceUsage* usage) = 0;
    virtual int QXIAttachQuantityResource(IQXEQuantityResourceUsage* usage) = 0;

    // The resources that the job has, those chosen from pools included.
    virtual void ForEachResource(void (*function)(IQXEResource&, void*), void* data) = 0;

    static IQXEJob& create(const char* name, IQXEScheduler* scheduler, IQXEJobClass* jobClass);
};

// A set of jobs, in the order in which they were created.
class IQXEJobPool : public virtual IQXEObject {
public:
    virtual IQXEJob* QXIGetIthJob(unsigned index) const = 0; // from 0; null beyond the end
    virtual unsigned Count() = 0;
    virtual int QXIAddJob(const IQXEJob& job) = 0;
    virtual int QXIDelJob(const IQXEJob& job) = 0;
    virtual unsigned QXIIndexOfJob(IQXEJob* job) const = 0; // from 1; 0 when absent
    virtual void QXIForEach(void (*function)(IQXEJob&, void*), void* data) = 0;

    static IQXEJobPool& create(IQXEScheduler* scheduler);
};
