#pragma once

#include "scheduler/engine/IQXEJob.h"
#include "scheduler/engine/QXEStruct.h"

class QXEDiscreteResourceUsage;
class QXEPoolUsage;
class QXEQuantityResourceUsage;
class QXEResource;
class QXEResourcePool;

class QXEJobClass : public QXEClass, public virtual IQXEJobClass {
public:
    QXEJobClass(const char* name, QXEScheduler* scheduler); // with Start, Finish and Duration
};

// One job's direct use of a resource.
struct QXEResourceUsage {
    QXEJob* job;
    QXEResource* resource;
    std::string name;
    bool exclusive;
    std::string powerName; // slot of the resource; empty: none
    QXEVariable* volume;   // null: none
};

class QXEJob : public QXEStructObject, public virtual IQXEJob {
public:
    QXEJob(const char* name, QXEScheduler* scheduler, QXEJobClass* jobClass);
    ~QXEJob() override;

    void SetStartValue(int value) override { SetStartValue(value, value); }
    void SetStartValue(int low, int high) override;
    void GetStartValue(int& low, int& high) override;
    void SetFinishValue(int value) override { SetFinishValue(value, value); }
    void SetFinishValue(int low, int high) override;
    void GetFinishValue(int& low, int& high) override;
    void SetDurationValue(int value) override { SetDurationValue(value, value); }
    void SetDurationValue(int low, int high) override;
    void GetDurationValue(int& low, int& high) override;
    IQXEIntVariable* QXIGetStart() override { return start_; }
    IQXEIntVariable* QXIGetFinish() override { return finish_; }
    IQXEIntVariable* QXIGetDuration() override { return duration_; }
    int QXIAddSubjob(IQXEJob* subjob, bool tight) override;
    void ForEachSubjob(void (*function)(IQXEJob&, void*), void* data) override;
    int QXIAttachResource(IQXEResource* resource, const char* name, bool exclusive, const char* powerName,
                          IQXEVariable* volume) override;
    int QXIAttachPool(IQXEResourcePool* pool, int units, bool exclusive, bool strong, const char* powerName,
                      IQXEVariable* volume) override;
    int QXIAttachPool(IQXEPoolUsage* usage) override;
    int QXIAttachDiscreteResource(IQXEDiscreteResourceUsage* usage) override;
    int QXIAttachQuantityResource(IQXEQuantityResourceUsage* usage) override;
    void ForEachResource(void (*function)(IQXEResource&, void*), void* data) override;

    // Null when the class gave no such slot.
    QXEIntVariable* GetStart() const { return start_; }
    QXEIntVariable* GetFinish() const { return finish_; }
    QXEIntVariable* GetDuration() const { return duration_; }

    int AddSubjob(QXEJob* subjob, bool tight);
    bool IsComplex() const { return !subjobs_.empty(); }
    const std::vector<QXEJob*>& GetSubjobs() const { return subjobs_; } // the tight ones included
    const std::vector<QXEJob*>& GetTightSubjobs() const { return tightSubjobs_; }
    std::vector<const QXEJob*> Inside() const; // the job itself, its sub-jobs, theirs and so on

    const std::vector<std::unique_ptr<QXEResourceUsage>>& GetResourceUsages() const { return resourceUsages_; }
    const std::vector<QXEPoolUsage*>& GetPoolUsages() const { return poolUsages_; }
    bool NeedsNobody() const { return resourceUsages_.empty() && poolUsages_.empty() && discreteUsages_.empty(); }
    bool Uses(const QXEResource* resource) const;       // directly
    bool SharesVolume(const QXEPoolUsage* usage) const; // with another usage

    void DetachSubjob(QXEJob* job);
    void DetachResource(QXEResource* resource);
    void DetachPoolUsage(QXEPoolUsage* usage);
    void DetachDiscreteUsage(QXEDiscreteResourceUsage* usage);

    void PreGenerate(); // the choices from pools, and what the resources consume for the job
    void Generate(unsigned model);
    uir_task Task() const;  // the job as the solver's native statements take it
    bool TakesTime() const; // surely, as far as generation knows

private:
    QXEIntVariable *start_ = nullptr, *finish_ = nullptr, *duration_ = nullptr;
    std::vector<QXEJob*> subjobs_, tightSubjobs_; // in the order of their numbers
    std::vector<std::unique_ptr<QXEResourceUsage>> resourceUsages_;
    std::vector<QXEPoolUsage*> poolUsages_;
    std::vector<QXEDiscreteResourceUsage*> discreteUsages_;

    void GenerateSubjobs(unsigned model);
    void GenerateWork(unsigned model);
};

// Jobs of which no two fit into the capacity together are apart like those of a machine. That follows from the
// capacity; but so the solver sees at once what their orders lead to, and not moment by moment.
void KeepMisfitsApart(unsigned model, std::vector<std::pair<const QXEJob*, int>> needs, int capacity);

// All jobs together work no more than there is room for from the beginning to the end of the project. Where durations
// are open, their sum tells that at once. `needs` begin with the largest.
void LimitWork(unsigned model, const std::vector<std::pair<const QXEJob*, int>>& needs, int capacity);

class QXEJobPool : public QXEObject, public virtual IQXEJobPool {
public:
    explicit QXEJobPool(QXEScheduler* scheduler);
    ~QXEJobPool() override;

    IQXEJob* QXIGetIthJob(unsigned index) const override { return index < jobs_.size() ? jobs_[index] : nullptr; }
    unsigned Count() override { return unsigned(jobs_.size()); }
    int QXIAddJob(const IQXEJob& job) override;
    int QXIDelJob(const IQXEJob& job) override;
    unsigned QXIIndexOfJob(IQXEJob* job) const override;
    void QXIForEach(void (*function)(IQXEJob&, void*), void* data) override;

    const std::vector<QXEJob*>& GetJobs() const { return jobs_; }

private:
    std::vector<QXEJob*> jobs_;
};
