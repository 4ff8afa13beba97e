#pragma once

#include "scheduler/engine/IQXEResource.h"
#include "scheduler/engine/QXEVariable.h"

#include <algorithm>
#include <vector>

class QXEJob;
class QXEPoolUsage;
class QXEResource;

class QXEResourcePool : public QXEObject, public virtual IQXEResourcePool {
public:
    explicit QXEResourcePool(QXEScheduler* scheduler);
    ~QXEResourcePool() override;

    IQXEResource* QXIGetIthResource(unsigned index) const override;
    unsigned Count() override { return unsigned(resources_.size()); }
    int QXIAddResource(const IQXEResource& resource) override;
    int QXIDelResource(const IQXEResource& resource) override;
    unsigned QXIIndexOfResource(IQXEResource* resource) const override;
    void QXIForEach(void (*function)(IQXEResource&, void*), void* data) override;

    const std::vector<QXEResource*>& GetResources() const { return resources_; }
    unsigned IndexOfResource(const QXEResource* resource) const; // from 1, as choices name them; 0: none
    void DelResource(QXEResource* resource);

    void Generate(unsigned model); // no more units at a time than resources

    void AddUsage(QXEPoolUsage* usage) { usages_.push_back(usage); }
    void RemoveUsage(QXEPoolUsage* usage) { std::erase(usages_, usage); }
    const std::vector<QXEPoolUsage*>& GetUsages() const { return usages_; }

private:
    std::vector<QXEResource*> resources_; // in the order of their numbers
    std::vector<QXEPoolUsage*> usages_;

    std::vector<std::pair<const QXEJob*, int>> Needs() const; // jobs and their exclusive units
    void GenerateWork(unsigned model, const char* slot) const;
};

// Each unit is a variable that holds the place of its resource in the pool, or 0.
class QXEPoolUsage : public QXEObject, public virtual IQXEPoolUsage {
public:
    QXEPoolUsage(QXEResourcePool* pool, unsigned units, bool exclusive, bool strong, const char* powerName,
                 QXEVariable* volume, QXEScheduler* scheduler);
    ~QXEPoolUsage() override;

    IQXEJob* QXIGetJob() const override;
    IQXEResourcePool* QXIGetPool() const override { return pool_; }
    IQXEVariable* QXIGetVolume() const override { return volume_; }
    const char* GetPowerName() const override { return powerName_.c_str(); }
    unsigned GetUnits() const override { return units_; }
    bool IsExclusive() const override { return exclusive_; }
    bool IsStrong() const override { return strong_; }
    void ForEachResource(void (*function)(IQXEResource&, void*), void* data) override;

    int FewestUnits() const { return std::max(int(units_) - !strong_, 0); } // that hold a resource
    QXEJob* GetJob() const { return job_; }
    void SetJob(QXEJob* job) { job_ = job; }
    QXEResourcePool* GetPool() const { return pool_; }
    QXEVariable* GetVolume() const { return volume_; }

    void GenerateVariables();
    const std::vector<QXEIntVariable*>& GetVariables() const { return choices_; } // empty before generation
    void GenerateAllDiff(unsigned model);

    // "Some unit is that resource" as a node; 0: it isn't in the pool.
    unsigned ChosenNode(unsigned model, const QXEResource* resource);
    bool HasChosen(const QXEResource* resource) const; // in the solution that shows
    void Reset() override;

private:
    QXEResourcePool* pool_;
    QXEJob* job_ = nullptr;
    unsigned units_;
    bool exclusive_, strong_;
    std::string powerName_;
    QXEVariable* volume_;
    std::vector<QXEIntVariable*> choices_;
    std::vector<unsigned> chosen_; // nodes, by the resource's place in the pool
};
