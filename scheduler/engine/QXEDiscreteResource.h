/*
 * Declares a resource with a capacity and the usages through which jobs take amounts of it. A
 * usage knows its resource from the start but its job only after being attached, and only then
 * does the resource list it. Generation and planning work from that list.
 */
#pragma once

#include "scheduler/engine/IQXEDiscreteResource.h"
#include "scheduler/engine/QXEConsumer.h"

class PlanBuilder;
class QXEJob;
class QXEDiscreteResourceUsage;

class QXEDiscreteResourceClass : public QXEClass, public virtual IQXEDiscreteResourceClass {
public:
    QXEDiscreteResourceClass(const char* name, QXEScheduler* scheduler); // with Capacity
};

class QXEDiscreteResource : public QXEConsumer, public virtual IQXEDiscreteResource {
public:
    QXEDiscreteResource(const char* name, QXEScheduler* scheduler, QXEDiscreteResourceClass* resourceClass);
    ~QXEDiscreteResource() override;

    int QXIAttachQuantityResource(IQXEQuantityResourceUsage* usage) override;
    IQXEVariable* QXIGetCapacity() override { return capacity_; }
    void SetCapacityValue(int low, int high) override;
    void GetCapacityValue(int& low, int& high) override;

    // Does not look for duplicates; attach() in QXEJob.cpp turns away a usage that already has a
    // job.
    void AddUsage(QXEDiscreteResourceUsage* usage) { usages_.push_back(usage); }
    void RemoveUsage(QXEDiscreteResourceUsage* usage) { std::erase(usages_, usage); }
    const std::vector<QXEDiscreteResourceUsage*>& GetUsages() const { return usages_; }

    void Generate(unsigned model);
    void AddTo(PlanBuilder& plan) const;

private:
    QXEIntVariable* capacity_;
    // Those attached to a job, so GetJob() is not null for them during generation.
    std::vector<QXEDiscreteResourceUsage*> usages_;

    // The tasks must be in the order of usages_, as the two are matched by index.
    void LimitNested(unsigned model, const std::vector<uir_task>& tasks) const;
};

class QXEDiscreteResourceUsage : public QXENamedObject, public virtual IQXEDiscreteResourceUsage {
public:
    // A null amount becomes the constant 0.
    QXEDiscreteResourceUsage(const char* name, QXEDiscreteResource* resource, QXEVariable* amount,
                             QXEScheduler* scheduler);
    ~QXEDiscreteResourceUsage() override;

    void GetConsumptionValue(double& low, double& high) override;

    QXEJob* GetJob() const { return job_; } // null until attached
    void SetJob(QXEJob* job) { job_ = job; }
    QXEDiscreteResource* GetResource() const { return resource_; }
    QXEVariable* GetAmount() const { return amount_; }

private:
    QXEJob* job_ = nullptr;
    QXEDiscreteResource* resource_;
    QXEVariable* amount_;
};
