/*
 * Declares a job that groups subjobs, discrete usages and resource usages in three lists, which
 * the getters expose through their interfaces and which are also public members. The attach
 * methods come in two forms: one takes a discrete, pool or resource and answers with a usage, the
 * other takes a usage that exists already. Three flags beside the lists hold the state that
 * belongs to the job alone.
 */
#pragma once

#include "scheduler/model/IQXJob.h"
#include "scheduler/model/TQXStruct.h"

class TQXDiscreteUsage;
class TQXResourceUsage;

class TQXJob : public TQXStruct, public virtual IQXJob {
public:
    TQXJob(TQXProject* project, TQXClass& jobClass, bool main);
    TQXJob(const TQXJob& other);
    ~TQXJob() override;

    /* The result is a heap object marked temporary, so sendNotification stays silent for it; it
       lives until someone calls destroy. */
    IQXJob& clone() const override { return makeWorkingCopy(*this); }
    /* The object must have been made with new, and no reference to it may be used afterwards. */
    void destroy() const override { delete this; }
    IQXJob& copy(const IQXJob& other) override;
    bool isMainJob() const override { return main; }
    bool isDefault() const override;
    bool isForemost() const override { return foremost; }
    /* Both forms hand out the job's own list, not a snapshot, so the reference is valid only while
       the job lives. */
    const IQXObjectContainer<IQXJob>& getJobs() const override { return jobs; }
    IQXObjectContainer<IQXJob>& getJobs() override { return jobs; }
    const IQXObjectContainer<IQXDiscreteUsage>& getDiscretes() const override { return discretes; }
    IQXObjectContainer<IQXDiscreteUsage>& getDiscretes() override { return discretes; }
    const IQXObjectContainer<IQXResourceUsage>& getResources() const override { return resources; }
    IQXObjectContainer<IQXResourceUsage>& getResources() override { return resources; }
    void setTightSubjobs(bool on) override;
    bool isTightSubjobs() const override { return tight; }
    void attachJob(IQXJob& job) override;
    void detachJob(const IQXJob& job) override;
    IQXDiscreteUsage& attachDiscrete(IQXDiscrete& discrete, const TIValue& consumption) override;
    IQXDiscreteUsage& attachDiscrete(IQXDiscrete& discrete, const IQXVariable& consumption) override;
    void attachDiscrete(IQXDiscreteUsage& usage) override;
    void detachDiscrete(const IQXDiscreteUsage& usage) override;
    IQXResourceUsage& attachResource(IQXResourcePool& pool, int quantity, bool exclusive, bool arbitrary,
                                     IQXClassSlot* power, IQXVariable* volume) override;
    IQXResourceUsage& attachResource(IQXResource& resource, bool exclusive, IQXClassSlot* power,
                                     IQXVariable* volume) override;
    void attachResource(IQXResourceUsage& usage) override;
    void detachResource(const IQXResourceUsage& usage) override;
    bool isDirectSubjob(const IQXJob& job) const override;
    bool isSubjob(const IQXJob& job) const override;
    bool isAttached(const IQXResource& resource) const override;

    /* Destruction runs against the order of declaration: resources empty first, then discretes,
       then jobs, and the base part goes last. */
    TQXObjectContainer<IQXJob, TQXJob> jobs;
    TQXObjectContainer<IQXDiscreteUsage, TQXDiscreteUsage> discretes;
    TQXObjectContainer<IQXResourceUsage, TQXResourceUsage> resources;

private:
    bool holds(const TQXJob& job) const;

    bool main;
    bool foremost = true;
    bool tight = false;
};
