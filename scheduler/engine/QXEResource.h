#pragma once

#include "scheduler/engine/IQXEResource.h"
#include "scheduler/engine/QXEConsumer.h"
#include "scheduler/engine/TaskOrders.h"

class QXEJob;
class QXEPoolUsage;
class QXEResourcePool;
struct QXEResourceUsage;

class QXEResourceClass : public QXEClass, public virtual IQXEResourceClass {
public:
    using QXEClass::QXEClass;
};

class QXEResource : public QXEConsumer, public virtual IQXEResource {
public:
    QXEResource(const char* name, QXEScheduler* scheduler, QXEResourceClass* resourceClass);
    ~QXEResource() override;

    int QXIAttachQuantityResource(IQXEQuantityResourceUsage* usage) override;
    void QXIForEachNonExclJob(void (*function)(IQXEJob&, void*), void* data) override;
    void QXIForEachExclJob(void (*function)(IQXEJob&, void*), void* data) override;

    void AddUser(QXEResourceUsage* usage) { users_.push_back(usage); }
    void RemoveUser(QXEResourceUsage* usage) { std::erase(users_, usage); }
    void AddPool(QXEResourcePool* pool) { pools_.push_back(pool); }
    void RemovePool(QXEResourcePool* pool) { std::erase(pools_, pool); }
    const std::vector<QXEResourceUsage*>& GetUsers() const { return users_; }

    void PreGenerate(); // the main job takes no less time than its users one after the other
    void Generate(unsigned model);
    bool IsInPool() const { return !pools_.empty(); }
    // The tasks that it keeps apart, those included that may choose it from a pool.
    TaskOrders::Machine AllUses() const;

private:
    std::vector<QXEResourceUsage*> users_;
    std::vector<QXEResourcePool*> pools_;

    std::vector<QXEJob*> Users(bool exclusive) const;
};
