#pragma once

#include "scheduler/engine/IQXEQuantityResource.h"
#include "scheduler/engine/QXEStruct.h"

class PlanBuilder;
class QXEJob;
class QXEPoolUsage;
class QXEQuantityResourceUsage;
class QXEResource;
struct Nodes;

class QXEQuantityResourceClass : public QXEClass, public virtual IQXEQuantityResourceClass {
public:
    QXEQuantityResourceClass(const char* name, QXEScheduler* scheduler); // with its three quantities
};

class QXEBreak : public virtual IQXEBreak {
public:
    QXEBreak(int timeLow, int timeHigh, double quantityLow, double quantityHigh, QXEScheduler* scheduler);

    IQXEVariable* QXIGetTime() override { return time_; }
    IQXEVariable* QXIGetQuantity() override { return quantity_; }
    QXEIntVariable* GetTime() const { return time_; }
    QXERealVariable* GetQuantity() const { return quantity_; }

private:
    QXEIntVariable* time_;
    QXERealVariable* quantity_;
};

class QXEQuantityResource : public QXEStructObject, public virtual IQXEQuantityResource {
public:
    QXEQuantityResource(const char* name, QXEScheduler* scheduler, QXEQuantityResourceClass* resourceClass);
    ~QXEQuantityResource() override;

    IQXEVariable* QXIGetQuantity() override { return quantity_; }
    void SetQuantityValue(double low, double high) override;
    void GetQuantityValue(double& low, double& high) override;
    IQXEVariable* QXIGetInitialQuantity() override { return initial_; }
    void SetInitialQuantityValue(double low, double high) override;
    void GetInitialQuantityValue(double& low, double& high) override;
    IQXEVariable* QXIGetConsumption() override { return consumption_; }
    void SetConsumptionValue(double low, double high) override;
    void GetConsumptionValue(double& low, double& high) override;
    IQXEBreak* AddBreak(int timeLow, int timeHigh, double quantityLow, double quantityHigh) override;

    void AddUsage(QXEQuantityResourceUsage* usage) { usages_.push_back(usage); }
    void RemoveUsage(QXEQuantityResourceUsage* usage) { std::erase(usages_, usage); }
    const std::vector<QXEQuantityResourceUsage*>& GetUsages() const { return usages_; }
    QXEQuantityResourceUsage* GetUsageByJob(const QXEJob* job) const; // null: none

    void Generate(unsigned model);
    void AddTo(PlanBuilder& plan) const; // what there is at most, and what is taken at least

private:
    QXEVariable *initial_, *quantity_, *consumption_;
    std::vector<QXEQuantityResourceUsage*> usages_;
    std::vector<std::unique_ptr<QXEBreak>> breaks_;

    std::vector<unsigned> FindRises(const Nodes& nodes) const;
};

// What one job takes from a stock. Resources and discretes keep usages without a job; each of their users gets a copy,
// times the number of units, and only if the resource is chosen.
class QXEQuantityResourceUsage : public QXENamedObject, public virtual IQXEQuantityResourceUsage {
public:
    QXEQuantityResourceUsage(const char* name, QXEQuantityResource* resource, QXEVariable* amount, ConsumptionType type,
                             QXEScheduler* scheduler);
    ~QXEQuantityResourceUsage() override;

    void GetConsumptionValue(double& low, double& high) const override;
    void GetConsumptionPerTimeValue(double& low, double& high) const override;

    QXEJob* GetJob() const { return job_; } // null until attached
    void SetJob(QXEJob* job) { job_ = job; }
    QXEQuantityResource* GetResource() const { return resource_; }
    ConsumptionType GetType() const { return type_; }
    bool IsByChoice() const { return pool_ != nullptr; } // taken only if the resource is chosen
    double MostGiven() const;                            // by a job that produces: a negative amount
    QXEVariable* GetAmount() const { return amount_; }   // as stated: in all or per time, of one unit

    // A copy for a user of the resource that consumes: for each of `units` (null: one), and only when the pool usage
    // (null: always) chooses the resource.
    void CopyFor(QXEJob* job, QXEVariable* units, QXEPoolUsage* pool, const QXEResource* chosen) const;

    // What the job takes in all, or for each unit of time, as a node: as if the resource were chosen. And whether it is
    // (0: always).
    unsigned AmountNode(unsigned model, bool perTime) const;
    unsigned UsedNode(unsigned model) const;

private:
    QXEQuantityResource* resource_;
    QXEVariable* amount_;
    ConsumptionType type_;
    QXEJob* job_ = nullptr;
    QXEVariable* units_ = nullptr;
    QXEPoolUsage* pool_ = nullptr;
    const QXEResource* chosen_ = nullptr;

    boxarith::real_ival Value() const; // the amount times the units, if chosen
};
